// Dragging a range by the frame around it (cursor_item.h): by its handle to fill the neighbours, elsewhere to move the cells or
// to copy them. How objects are dragged is in object_drag.h.

#pragma once

#include "gui/sheet_control_gui.h"

// From the first motion to where the button is released. Meanwhile the grid shows a frame of its own for the drag
// (scg_special_cursor_start), and drop takes that away once it is decided what becomes of the cells.
class RangeDrag {
public:
    virtual ~RangeDrag() = default;
    virtual void follow(int col, int row) = 0; // the pointer is over that cell
    virtual void drop(const GdkEventButton &event) = 0;
};

// On the canvas where the frame was pressed; `taken` is the cell by which the range was taken.
std::unique_ptr<RangeDrag> fill_drag_new(QdlCanvas *gcanvas, const Range &source);
std::unique_ptr<RangeDrag> move_drag_new(QdlCanvas *gcanvas, const Range &source, const CellPos &taken);

// Fills as far as the data beside the range goes: what a double click on the handle does. False when nothing is to be filled.
bool fill_along_neighbours(SheetControlGUI *scg, const Range &r, bool down, bool may_replace = true);
