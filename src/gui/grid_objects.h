// Objects on the grid: drawn, selected, moved, sized and copied with the mouse and the keys.
//
// Selected objects have a frame with eight control points in every pane. They are numbered from the top left, row by row;
// 8 means the whole object.

#pragma once

#include "gui/sheet_control_gui.h"

constexpr int DRAG_WHOLE_OBJECT = 8;

void scg_mode_edit(SheetControlGUI *scg); // back to cells
void scg_mode_create_object(SheetControlGUI *scg,
                            SheetObject *so); // takes over the reference; the next press places it
void scg_set_display_cursor(SheetControlGUI *scg);

void scg_object_select(SheetControlGUI *scg, SheetObject *so);
void scg_object_unselect(SheetControlGUI *scg, SheetObject *so); // null: all

ObjectCoords scg_object_anchor_to_coords(const SheetControlGUI *scg, const SheetObjectAnchor *anchor);
void scg_object_coords_to_anchor(const SheetControlGUI *scg, const ObjectCoords &coords, SheetObjectAnchor *in_out);

void scg_objects_drag(SheetControlGUI *scg, double dx, double dy, int drag_type, bool symmetric);
void scg_objects_nudge(SheetControlGUI *scg, int drag_type, int dx, int dy, bool symmetric);
void scg_objects_drag_commit(SheetControlGUI *scg, int drag_type, bool created); // as one command

void qdl_pane_object_update_bbox(QdlPane *pane, SheetObject *so);
void qdl_pane_object_unselect(QdlPane *pane, SheetObject *so);
void qdl_pane_size_tip_hide(QdlPane *pane); // which tells the size of the object that is changed
// `placing`: the object has just been put on the sheet by this press.
void qdl_pane_object_start_resize(QdlPane *pane, const GdkEventButton *event, SheetObject *so, int drag_type,
                                  bool placing);
// The object that waits for its place begins here, and the drag that goes on makes it as large as it shall be.
void qdl_pane_object_place(QdlPane *pane, const GdkEventButton *event);
