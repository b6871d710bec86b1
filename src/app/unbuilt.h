// What is declared and not yet defined. An action that calls it can't be chosen until then; the line here goes with the
// definition.

#pragma once

#include "gui/closing.h"
#include "gui/file_dialogs.h"
#include "gui/sheet_tabs.h"

#include <functional>

#define UNBUILT [[gnu::weak]]

UNBUILT void gui_file_open(WorkbookControlGUI *wbcg, const char *opener_id);
UNBUILT bool gui_file_save_as(WorkbookControlGUI *wbcg, WorkbookView *wbv);
UNBUILT std::optional<std::string> gui_image_file_select(GtkWindow *parent, const char *initial_uri);
UNBUILT void wbcg_insert_sheet(WorkbookControlGUI *wbcg);
UNBUILT void wbcg_append_sheet(WorkbookControlGUI *wbcg);
UNBUILT void scg_delete_sheet_if_possible(SheetControlGUI *scg);
UNBUILT CloseResult wbcg_close_if_user_permits(WorkbookControlGUI *wbcg, WorkbookView *wbv, bool close_clean, bool exiting,
                                               bool ask_user);

#undef UNBUILT

// The function, or nothing when what it needs isn't there yet.
template <class Needed, class Function>
auto needs(Needed *needed, Function function) -> std::function<void(WorkbookControlGUI *)>
{
    return needed ? std::function<void(WorkbookControlGUI *)>(function) : nullptr;
}
