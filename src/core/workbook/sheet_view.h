// How one sheet stands in one view of its workbook: selection, cursor, panes. The grids that show it are its controls.

#pragma once

#include "base/object.h"
#include "base/own.h"
#include "core/value/range.h"
#include "core/workbook/workbook_view.h"

#include <vector>

struct QdlFilter;
struct SheetControl;

struct SheetViewFields {
    Sheet *sheet = nullptr;
    WorkbookView *wbv = nullptr;
    std::vector<SheetControl *> controls;               // not owned: a window owns its grids
    std::vector<Range> ants;                            // what shows a moving border
    std::vector<Range> selections;                      // the current one first; never empty
    CellPos edit_pos = {0, 0};                          // the cell to be edited: the corner, within a merged region
    CellPos edit_pos_real = {0, 0};                     // where the cursor went
    CellPos base_corner = {0, 0}, move_corner = {0, 0}; // of the current selection: the fixed and the moving one
    CellPos initial_top_left = {0, 0};
    CellPos frozen_top_left = {-1, -1}, unfrozen_top_left = {-1, -1}; // -1: the panes aren't frozen
    bool enable_insert_rows = true, enable_insert_cols = true, enable_insert_cells = true;
    // What sv_update still has to tell.
    bool reselect_pending = true;
    bool selection_changed = true;
    bool edit_pos_moved = true;
    bool edit_content_changed = true;
    bool edit_format_changed = true;
    Timer auto_expr_timer;
};
struct SheetView : GObject, SheetViewFields {};
struct SheetViewClass : GObjectClass {};

GType sheet_view_get_type();
inline bool IS_SHEET_VIEW(const void *object)
{
    return object_is_a(object, sheet_view_get_type());
}

// Every grid that shows the view, the last first. One may leave while it is told.
template <class Function>
void sv_each_control(const SheetView *sv, Function &&function)
{
    const std::vector<SheetControl *> controls = sv->controls;
    for (size_t i = controls.size(); i-- > 0;)
        function(controls[i]);
}

SheetView *sheet_view_new(Sheet *sheet, WorkbookView *wbv);
Sheet *sv_sheet(const SheetView *sv);
WorkbookView *sv_wbv(const SheetView *sv);
// A slot that becomes null when the view ends.
void sv_weak_ref(SheetView *sv, SheetView **slot);
void sv_weak_unref(SheetView **slot);

void sv_attach_control(SheetView *sv, SheetControl *sc);
void sv_detach_control(SheetControl *sc);
void sv_init_control(SheetControl *sc); // tells it all that it shows; attaching does, too

void sv_update(SheetView *sv);
void sv_redraw_range(SheetView *sv, const Range *r);
void sv_redraw_headers(SheetView *sv, bool col, bool row, const Range *r); // null: all
void sv_make_cell_visible(SheetView *sv, int col, int row, bool couple_panes);
void sv_ant(SheetView *sv, const std::vector<Range> &ranges);
void sv_unant(SheetView *sv);

bool sv_selection_copy(SheetView *sv, struct WorkbookControl *wbc);
bool sv_selection_cut(SheetView *sv, struct WorkbookControl *wbc);

void sv_set_edit_pos(SheetView *sv, const CellPos *pos);
void sv_cursor_set(SheetView *sv, const CellPos *edit, int base_col, int base_row, int move_col, int move_row,
                   const Range *bound); // null: the two corners

// A cell, or everything when the range is null, has changed.
bool sv_flag_status_update_pos(SheetView *sv, const CellPos *pos);
void sv_flag_status_update_range(SheetView *sv, const Range *range);
void sv_flag_format_update_range(SheetView *sv, const Range *range);
void sv_flag_selection_change(SheetView *sv);
void sv_queue_auto_expr(SheetView *sv); // the status bar's expression is computed anew in a moment

QdlFilter *sv_first_selection_in_filter(const SheetView *sv); // or null
bool sv_is_region_empty_or_selected(SheetView *sv, const Range *r);

bool sv_is_frozen(const SheetView *sv);
void sv_freeze_panes(SheetView *sv, const CellPos *frozen, const CellPos *unfrozen); // null: thaw
void sv_panes_insdel_colrow(SheetView *sv, bool is_cols, bool is_insert, int start, int count);
void sv_set_initial_top_left(SheetView *sv, int col, int row);
