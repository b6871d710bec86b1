// Actions whose dialogs may not be there: they can't be chosen then.

#pragma once

#include "gui/closing.h"
#include "gui/file_dialogs.h"
#include "gui/sheet_tabs.h"

#include <functional>

// The function, or nothing when what it needs isn't there yet.
template <class Needed, class Function>
auto needs(Needed *needed, Function function) -> std::function<void(WorkbookControlGUI *)>
{
    return needed ? std::function<void(WorkbookControlGUI *)>(function) : nullptr;
}
