// A widget on the canvas: a form control, or a button over the cells. It moves and, unless told otherwise, grows with
// the zoom. It is drawn in its item's place among the others. Item and widget go together: destroying one destroys the other.
//
// Properties: "widget"; "x", "y" and "anchor", which point of the widget stands there; "width" and "height", in units,
// or in pixels when "size_pixels" is set. A widget that is replaced is taken off the canvas, not destroyed.

#pragma once

#include "base/own.h"
#include "canvas/geometry.h"
#include "canvas/item.h"

struct OvCanvasWidgetFields {
    GtkWidget *widget = nullptr; // a child of the canvas, which owns it; may be null
    Connection destroyed;        // tells of the widget's end
    double x = 0, y = 0, width = 0, height = 0;
    bool size_pixels = false;
    GtkAnchorType anchor = GTK_ANCHOR_NORTH_WEST;
    GdkRectangle place = {}; // of the widget, in canvas pixels
};
struct OvCanvasWidget : OvCanvasItem, OvCanvasWidgetFields {};
struct OvCanvasWidgetClass : OvCanvasItemClass {};
GType ov_canvas_widget_get_type();
