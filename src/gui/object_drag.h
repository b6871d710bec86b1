// Selected objects are moved, sized and copied, with the mouse or the keys. All of them go together.

#pragma once

#include "gui/sheet_control_gui.h"

void scg_objects_drag(SheetControlGUI *scg, double dx, double dy, ObjectHandle handle, bool symmetric);
void scg_objects_nudge(SheetControlGUI *scg, ObjectHandle handle, int dx, int dy, bool symmetric);
void scg_objects_drag_commit(SheetControlGUI *scg, ObjectHandle handle, bool created); // as one command

// A drag begins with a press, and holds the pointer until the button is released. `placing`: the object has just been put on
// the sheet by this press.
void qdl_pane_object_start_resize(QdlPane *pane, const GdkEventButton *event, SheetObject *so, ObjectHandle handle,
                                  bool placing);
void object_drag_motion(QdlPane *pane, const GdkEventMotion *event);
void object_drag_end(QdlPane *pane, guint32 time);
void object_drag_give_up(QdlPane *pane, guint32 time); // all are where they were; what was being made is gone

void object_configure(SheetControlGUI *scg, SheetObject *so); // opens its dialog, if it has one
