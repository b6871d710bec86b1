// Commands that change what belongs to the workbook: its names, its summary, and how its sheets are shown and printed.

#pragma once

#include "base/outcome.h"
#include "core/value/position.h"

#include <vector>

struct PrintInformation;
struct QdlExpr;
struct QdlNamedExpr;
struct SummaryItem;
struct WorkbookControl;

Outcome cmd_define_name(WorkbookControl *wbc, const char *name, const ParsePos *pp, QdlExpr *expr); // takes it over
// The name's formulas give #NAME? from then on.
Outcome cmd_remove_name(WorkbookControl *wbc, const QdlNamedExpr *nexpr);
Outcome cmd_rescope_name(WorkbookControl *wbc, const QdlNamedExpr *nexpr, Sheet *sheet); // null: to the workbook
Outcome cmd_zoom(WorkbookControl *wbc, const std::vector<Sheet *> &sheets, double factor);
Outcome cmd_change_summary(WorkbookControl *wbc, std::vector<SummaryItem *> changes);    // takes them over
Outcome cmd_print_setup(WorkbookControl *wbc, Sheet *sheet, const PrintInformation *pi); // null: all sheets
// All sheets get what a person changed from one record to the other, and keep the rest.
Outcome cmd_print_setup_changes(WorkbookControl *wbc, const PrintInformation *before, const PrintInformation *after);
