// Commands that change sheets as a whole, and what belongs to the workbook.

#pragma once

#include "core/command/command.h"
#include "core/format/style_color.h"

#include <optional>

struct PrintInformation;
struct QdlExpr;
struct QdlNamedExpr;
struct SummaryItem;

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
bool cmd_reorganize_sheets(WorkbookControl *wbc, SheetReorganisation change);

// Without a sheet: the one that is called `old_name`.
bool cmd_rename_sheet(WorkbookControl *wbc, Sheet *sheet, const char *old_name, const char *new_name);
bool cmd_clone_sheet(WorkbookControl *wbc, Sheet *sheet);
bool cmd_zoom(WorkbookControl *wbc, const std::vector<Sheet *> &sheets, double factor);
bool cmd_change_summary(WorkbookControl *wbc, std::vector<SummaryItem *> changes); // takes them over
bool cmd_define_name(WorkbookControl *wbc, const char *name, const ParsePos *pp, QdlExpr *expr); // takes it over
// The name's formulas give #NAME? from then on.
bool cmd_remove_name(WorkbookControl *wbc, const QdlNamedExpr *nexpr);
bool cmd_rescope_name(WorkbookControl *wbc, const QdlNamedExpr *nexpr, Sheet *sheet); // null: to the workbook
bool cmd_print_setup(WorkbookControl *wbc, Sheet *sheet, const PrintInformation *pi); // null: all sheets
