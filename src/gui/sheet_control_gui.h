// The grid: a canvas that shows the cells of one sheet view, with the cursor, between its column and row headers.

#pragma once

#include "canvas/canvas.h"
#include "core/workbook/sheet_control.h"

struct SheetControlGUIFields {
    OvCanvas *canvas = nullptr;         // these four belong to `toplevel`
    OvCanvasItem *grid = nullptr;
    GtkWidget *column_bar = nullptr, *row_bar = nullptr;
    Ref<GtkWidget> toplevel;            // all of it, for the window to place
};
struct SheetControlGUI : SheetControl, SheetControlGUIFields {};
struct SheetControlGUIClass : SheetControlClass {};

// The caller owns the reference.
SheetControlGUI *sheet_control_gui_new(SheetView *sv, WorkbookControl *wbc);

// Moves the cursor and scrolls to it. Positions beyond the sheet stop at its edge.
void scg_cursor_move_to(SheetControlGUI *scg, int col, int row);
