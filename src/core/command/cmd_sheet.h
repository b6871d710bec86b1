// Commands that change sheets as a whole.

#pragma once

#include "core/command/command.h"
#include "core/format/style_color.h"

#include <optional>

// What is to happen to the sheets of a workbook, all at once. Sheets are named by their places before the change; -1 is a
// sheet that comes in. Lists that belong together have the same length.
struct SheetReorganisation {
    std::vector<int> new_order; // empty: as it is
    std::vector<int> changed_names;
    std::vector<std::optional<std::string>> new_names; // none: a free name
    std::vector<int> deleted_sheets;
    std::vector<int> color_changed;
    std::vector<OwnedColor> new_colors_back, new_colors_fore;
    std::vector<int> protection_changed;
    std::vector<bool> new_locks;
    std::vector<int> visibility_changed;
    std::vector<bool> new_visibility;
};
Outcome cmd_reorganize_sheets(WorkbookControl *wbc, SheetReorganisation change);

// Without a sheet: the one that is called `old_name`.
Outcome cmd_rename_sheet(WorkbookControl *wbc, Sheet *sheet, const char *old_name, const char *new_name);
Outcome cmd_clone_sheet(WorkbookControl *wbc, Sheet *sheet);
