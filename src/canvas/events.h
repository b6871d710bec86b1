// How the canvas hands events to its items. Only the canvas itself and the items' base use this.

#pragma once

#include "canvas/canvas.h"

// The widget's handlers of pointer, key and focus events.
void ov_canvas_class_fill_events(GtkWidgetClass *klass);

// Sends an event of the drawing window to the item that it belongs to, then up its groups until one answers it. True
// when one did.
bool ov_canvas_deliver_event(OvCanvas *canvas, const GdkEvent *event);

// Tells the focused item that it has the keys, or has them no more.
void ov_canvas_deliver_focus_change(OvCanvas *canvas, bool in);

// Finds the item under the pointer, where `event` says that it is, and tells the items that it left and entered. True
// when the last one told answered.
bool ov_canvas_pick_current_item(OvCanvas *canvas, const GdkEvent *event);
