// What the dialogs of search and of replace ask alike: the pattern, where to look, and for what.

#pragma once

#include "core/sheet/search.h"
#include "dialogs/window_dialog.h"

struct SearchFields : WindowDialog {
    GtkWidget *search_text = nullptr, *replace_text = nullptr; // the second one only where something is replaced
    QdlExprEntry *range = nullptr;

    std::string known_selection; // one that has said where to look, or that the search itself has made

    void make_entries();
    // Several selected cells say where to look, and later on whole columns; otherwise it is a sheet.
    void take_selection();
    // Reads the fields. False, after saying what is wrong beside the field, when that can't be searched for.
    bool read(SearchReplace &request, bool replace);
};
