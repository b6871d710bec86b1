// What the dialogs of search and of replace ask alike: the pattern, where to look, and for what.

#pragma once

#include "core/sheet/search.h"
#include "dialogs/window_dialog.h"

struct SearchFields : WindowDialog {
    GtkWidget *search_text = nullptr, *replace_text = nullptr; // the second one only where something is replaced
    QdlExprEntry *range = nullptr;

    // Makes the entries; `range` begins with the selection.
    void make_entries();
    // Reads the fields. False, after saying what is wrong beside the field, when that can't be searched for.
    bool read(SearchReplace &request, bool replace);
};
