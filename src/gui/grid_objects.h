// Objects on the grid: drawn, selected, and pressed. Selected ones have handles (object_handles.h), by which they are dragged
// (object_drag.h).

#pragma once

#include "gui/sheet_control_gui.h"

void scg_mode_edit(SheetControlGUI *scg);       // back to cells; a dialog on the edit line ends
void scg_leave_objects(SheetControlGUI *scg);   // the same, but the dialog stays
void scg_leave_for_cells(SheetControlGUI *scg); // the same for who presses headers: a new chart gets its place first
// The next press places the object. Takes over the reference.
void scg_mode_create_object(SheetControlGUI *scg, SheetObject *so);
void scg_place_new_object(SheetControlGUI *scg); // or it gets its place at the cursor, as by a click there
void scg_set_display_cursor(SheetControlGUI *scg);

void scg_object_select(SheetControlGUI *scg, SheetObject *so);
void scg_object_unselect(SheetControlGUI *scg, SheetObject *so); // null: all

ObjectCoords scg_object_anchor_to_coords(const SheetControlGUI *scg, const SheetObjectAnchor *anchor);
void scg_object_coords_to_anchor(const SheetControlGUI *scg, const ObjectCoords &coords, SheetObjectAnchor *in_out);
ObjectCoords object_coords_box(const ObjectCoords &c); // the left and the upper edge first

// A press on the area of a selected object means another one where that is seen. False: it is for this one.
bool object_pressed_above(QdlPane *pane, const SheetObject *selected, const GdkEventButton *event);

// The object that waits for its place begins here, and the drag that goes on makes it as large as it shall be.
void qdl_pane_object_place(QdlPane *pane, const GdkEventButton *event);
