// The selected ranges of a sheet view, and the cursor that moves through them.

#pragma once

#include "core/workbook/sheet_view.h"

#include <functional>
#include <string>

struct QdlCmdContext;

void sv_selection_set(SheetView *sv, const CellPos *edit, int base_col, int base_row, int move_col, int move_row);
void sv_selection_add_range(SheetView *sv, int edit_col, int edit_row, int base_col, int base_row, int move_col,
                            int move_row);
void sv_selection_add_pos(SheetView *sv, int col, int row);
void sv_selection_extend_to(SheetView *sv, int col, int row); // a negative one: whole rows, or whole columns
void sv_selection_reset(SheetView *sv);                       // empty: the caller adds a range at once
void sv_selection_restore(SheetView *sv, const std::vector<Range> &selections, const CellPos &edit_pos); // as they were
void sv_selection_free(SheetView *sv);
void sv_go_to(SheetView *sv, const Range &range); // selects it alone and shows it; a selected drawing is let go
void sv_selection_walk_step(SheetView *sv, bool forward, bool horizontal); // Tab goes horizontally, Enter vertically

const CellPos *sv_is_singleton_selected(const SheetView *sv); // or null
bool sv_is_pos_selected(const SheetView *sv, int col, int row);
bool sv_is_range_selected(const SheetView *sv, const Range *r);
bool sv_is_full_range_selected(const SheetView *sv, const Range *r);
bool sv_is_colrow_selected(const SheetView *sv, int colrow, bool is_col);
bool sv_is_full_colrow_selected(const SheetView *sv, bool is_cols, int index);
enum ColRowSelectionType { COL_ROW_NO_SELECTION, COL_ROW_PARTIAL_SELECTION, COL_ROW_FULL_SELECTION };
ColRowSelectionType sv_selection_col_type(const SheetView *sv, int col);
ColRowSelectionType sv_selection_row_type(const SheetView *sv, int row);

// The current range. With a command context: null when several are selected, after saying that `cmd_name` wants one.
const Range *selection_first_range(const SheetView *sv, QdlCmdContext *cc, const char *cmd_name);
// Until the function answers false.
bool selection_foreach_range(SheetView *sv, bool from_start, const std::function<bool(SheetView *, const Range *)> &f);
// Without intersections no cell lies in two of them.
std::vector<Range> selection_get_ranges(const SheetView *sv, bool allow_intersection);
void selection_apply(SheetView *sv, const std::function<void(SheetView *, const Range *)> &f, bool allow_intersection);
std::string selection_to_string(const SheetView *sv, bool include_sheet_name);
