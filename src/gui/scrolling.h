// Where the grid is scrolled to, and how the cursor moves. The first cell of the main pane is kept with the sheet's view, so
// that a file opens at the place where it was left.

#pragma once

#include "gui/sheet_control_gui.h"

// In pixels at the sheet's zoom, from the start of one column or row to the start of the other; negative backwards.
int scg_colrow_distance_get(const SheetControlGUI *scg, bool is_cols, int from, int to);

void scg_set_left_col(SheetControlGUI *scg, int col);
void scg_set_top_row(SheetControlGUI *scg, int row);
// Or as soon as the grid has its size. `couple_panes`: the panes are brought back beside each other.
void scg_make_cell_visible(SheetControlGUI *scg, int col, int row, bool force_scroll, bool couple_panes);
void scg_fill_page(SheetControlGUI *scg);
void scg_scrollbar_config(SheetControlGUI *scg);
// While the window is laid out: what a scrollbar asks for then is forgotten, and with it all that it asks for later.
void scg_scrollbar_config_later(SheetControlGUI *scg);
void scg_scrollbars_connect(SheetControlGUI *scg);

void qdl_canvas_set_left_col(QdlCanvas *gcanvas, int col);
void qdl_canvas_set_top_row(QdlCanvas *gcanvas, int row);
void qdl_canvas_set_origin(QdlCanvas *gcanvas, int col, int row, bool force_scroll);
void qdl_canvas_make_cell_visible(QdlCanvas *gcanvas, int col, int row, bool force_scroll);

void scg_cursor_move(SheetControlGUI *scg, int count, bool jump, bool horizontal);
void scg_cursor_extend(SheetControlGUI *scg, int count, bool jump, bool horizontal);

// Movements that come faster than they can be shown become one. Whoever does something else first runs what waits.
void scg_queue_movement(SheetControlGUI *scg, MovementFunction func, int count, bool jump, bool horizontal);
void scg_run_queued_movement(SheetControlGUI *scg);
