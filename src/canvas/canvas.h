// The canvas: a scrolled widget that shows a tree of items.
//
// A rectangle of the world, the scroll region, is mapped onto the scrollable area at a zoom factor. The pixels of that
// area are the canvas pixels: (0, 0) is its top left corner, wherever the canvas is scrolled to. An area may be many
// millions of pixels high; nothing here costs more than what can be seen of it.
//
// Requests for updates and repaints are gathered: one pass at idle time, or just before the next painting, serves them
// all. The canvas finds the item under the pointer, tells items of the pointer's coming and going, and hands them
// pointer, key and focus events; what an item doesn't answer goes to the group above it.

#pragma once

#include "base/own.h"
#include "canvas/item.h"

constexpr double OV_CANVAS_EPSILON = 1e-10;

struct OvCanvasFields {
    OvCanvasGroup *root = nullptr;        // owned, until the widget is destroyed
    OvCanvasItem *pointer_item = nullptr; // the item that was told that the pointer is in it; receives pointer events
    OvCanvasItem *picked_item = nullptr;  // the item that the last pick found
    OvCanvasItem *grab_item = nullptr;    // holds the pointer
    OvCanvasItem *focus_item = nullptr;   // receives the keys
    Owned<GdkEvent, gdk_event_free> last_pick_event; // a crossing event: where the pointer was last seen
    double scroll_x1 = 0, scroll_y1 = 0, scroll_x2 = 0, scroll_y2 = 0; // the scroll region, in the world
    double pixels_per_unit = 1.0;
    int centre_dx = 0, centre_dy = 0; // the canvas pixel at which a centred small region begins; otherwise 0
    int pick_tolerance = 0;           // how far, in pixels, the pointer may be off an item; for derived canvases to set
    GdkEventMask grab_event_mask = GdkEventMask(0);
    unsigned pointer_state = 0; // modifiers and buttons at the last pointer event
    Timer update_pass;          // to come
    Connection frames;          // while mapped: tells when a frame is about to be painted
    Connection root_guard;      // the root ends with the canvas alone
    bool center_scroll_region = false;
    bool need_update = false;       // a pass is due
    bool doing_update = false;      // a pass is running: no update may be requested
    bool repick_needed = true;      // items moved below the pointer
    bool pointer_left_grab = false; // the pointer left the item in which a button was pressed, and is still held
    bool repicking = false;         // an item is being told that the pointer left it
};
struct OvCanvas : GtkLayout, OvCanvasFields {};

struct OvCanvasClass : GtkLayoutClass {
    // Paints what lies under all items, in canvas pixels, within the rectangle. The base fills it as the style says.
    void (*draw_background)(OvCanvas *canvas, cairo_t *cr, int x, int y, int width, int height);
    // Schedules the update pass.
    void (*request_update)(OvCanvas *canvas);
};

// Signal: "draw_background" (cairo context, x, y, width, height), for whoever wants to paint under the items.
GType ov_canvas_get_type();
inline bool OV_IS_CANVAS(const void *canvas)
{
    return object_is_a(canvas, ov_canvas_get_type());
}

GtkWidget *ov_canvas_new();
OvCanvasGroup *ov_canvas_root(OvCanvas *canvas);

// The part of the world that can be scrolled to. A change leaves the world's point at the view's top left corner there.
void ov_canvas_set_scroll_region(OvCanvas *canvas, double x1, double y1, double x2, double y2);
void ov_canvas_get_scroll_region(const OvCanvas *canvas, double *x1, double *y1, double *x2, double *y2);

// Whether a region smaller than the window stands in its middle; otherwise it begins at the top left corner.
void ov_canvas_set_center_scroll_region(OvCanvas *canvas, bool center);

// The zoom, above OV_CANVAS_EPSILON. The world's point in the middle of the window stays there.
void ov_canvas_set_pixels_per_unit(OvCanvas *canvas, double n);

// Scrolls so that a canvas pixel comes to the window's top left corner, as far as the region allows.
void ov_canvas_scroll_to(OvCanvas *canvas, int cx, int cy);
void ov_canvas_get_scroll_offsets(const OvCanvas *canvas, int *cx, int *cy);

// Runs an update pass that is due, now.
void ov_canvas_update_now(OvCanvas *canvas);

// Has the canvas pixels from (x1, y1) up to but not including (x2, y2) painted again. What can't be seen costs nothing.
void ov_canvas_request_redraw(OvCanvas *canvas, int x1, int y1, int x2, int y2);

// The topmost item at a point of the world, or null.
OvCanvasItem *ov_canvas_get_item_at(OvCanvas *canvas, double x, double y);

// Between the world and canvas pixels. Each result may be null. `w2c` rounds to the nearest pixel, halves up.
void ov_canvas_w2c(const OvCanvas *canvas, double wx, double wy, int *cx, int *cy);
void ov_canvas_w2c_d(const OvCanvas *canvas, double wx, double wy, double *cx, double *cy);
void ov_canvas_w2c_rect_d(const OvCanvas *canvas, double *x1, double *y1, double *x2, double *y2); // in place
void ov_canvas_c2w(const OvCanvas *canvas, int cx, int cy, double *wx, double *wy);

// The same for positions in the drawing window, such as those of events: its pixels are the canvas pixels.
void ov_canvas_window_to_world(const OvCanvas *canvas, double winx, double winy, double *worldx, double *worldy);
void ov_canvas_world_to_window(const OvCanvas *canvas, double worldx, double worldy, double *winx, double *winy);
void ov_canvas_screen_to_window(const OvCanvas *canvas, double rootx, double rooty, double *winx, double *winy);

// Colours by name. False when there is no such colour, which leaves `color` alone, or no name, which makes it black.
bool ov_canvas_get_color(OvCanvas *canvas, const char *spec, GdkColor *color);
guint32 ov_canvas_get_color_pixel(OvCanvas *canvas, guint32 rgba); // 0xRRGGBBAA as GdkColor's pixel, 0xRRGGBB
