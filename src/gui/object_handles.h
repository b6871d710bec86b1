// What is seen of a selected object in each pane: its frame with eight handles, and an invisible area, a little larger than the
// object, by which it is moved.

#pragma once

#include "gui/sheet_control_gui.h"

void qdl_pane_object_update_bbox(QdlPane *pane, SheetObject *so); // made when they aren't there yet
void qdl_pane_object_unselect(QdlPane *pane, SheetObject *so);

void qdl_pane_size_tip_show(QdlPane *pane, SheetObject *so); // which tells the size of the object that is changed
void qdl_pane_size_tip_hide(QdlPane *pane);

void object_handle_set_pointer(const QdlPane *pane, SheetObject *so, ObjectHandle handle);
gboolean object_handle_event(OvCanvasItem *item, GdkEvent *event, QdlPane *pane);
