// Canvas items: the tree of things that a canvas draws, picks and sends events to.
//
// Every canvas has one root group, and every other item hangs below it. A group owns its children and destroys them
// with itself. They are drawn first to last, so the last child lies on top of its siblings and is picked before them.
//
// Three systems of coordinates:
// - the world: the canvas's own units, as doubles;
// - an item's coordinates: the system in which its geometry is given. A group shifts its children's by its offset,
//   so an item's point plus the offsets of all groups above it is a point of the world;
// - canvas pixels: pixels of the whole scrollable area, however the canvas is scrolled. Drawing happens in these.
//
// Nothing is computed or painted at once. Whoever changes an item requests an update; the canvas then runs one pass at
// idle time, in which each item that asked computes its box and says what must be repainted.
//
// A new kind of item derives from OvCanvasItem or one of its classes, and fills the operations that it needs:
//
//     struct MarkerFields { double size = 4; };
//     struct Marker : OvCanvasItem, MarkerFields {};
//     struct MarkerClass : OvCanvasItemClass {};

#pragma once

#include "base/flags.h"
#include "base/object.h"

#include <gtk/gtk.h>

#include <vector>

struct OvCanvas;
struct OvCanvasItem;
struct OvCanvasGroup;

enum OvCanvasItemFlags : unsigned {
    OV_CANVAS_ITEM_DESTROYED = 0x1,          // it has left its group and its canvas for good
    OV_CANVAS_ITEM_REALIZED = 0x10,          // it has its window resources
    OV_CANVAS_ITEM_MAPPED = 0x20,            // it is drawn and can be picked; implies realized
    OV_CANVAS_ITEM_VISIBLE = 0x80,           // it is wanted; mapped once all groups above it are
    OV_CANVAS_ITEM_NEED_UPDATE = 0x100,      // it, or something below it, is due in the next update pass
    OV_CANVAS_ITEM_NEED_DEEP_UPDATE = 0x200, // it and everything below it are due
};
FLAG_OPERATORS(OvCanvasItemFlags)

// Why an item is updated.
enum OvCanvasUpdateFlags : unsigned {
    OV_CANVAS_UPDATE_REQUESTED = 1, // the item, or something below it, asked for it
    OV_CANVAS_UPDATE_DEEP = 2,      // the place or the zoom changed: everything must be computed anew
};
FLAG_OPERATORS(OvCanvasUpdateFlags)

struct OvCanvasItemFields {
    OvCanvas *canvas = nullptr;      // not owned; valid until the item is destroyed
    OvCanvasGroup *parent = nullptr; // not owned; null only for a root group and for a destroyed item
    OvCanvasItem *previous_sibling = nullptr, *next_sibling = nullptr; // the next one lies above this item
    OvCanvasItemFlags item_state = OV_CANVAS_ITEM_VISIBLE;
    int due_index = -1, box_index = -1; // its places in its group's lists

    // Its box in canvas pixels, written by its update. Painting the item covers x1 to x2 + 1 and y1 to y2 + 1.
    double x1 = 0, y1 = 0, x2 = 0, y2 = 0;
};
struct OvCanvasItem : GInitiallyUnowned, OvCanvasItemFields {};

// The operations of an item. A class that replaces update, realize, unrealize, map, unmap or destroy calls its parent
// class's operation too.
struct OvCanvasItemClass : GInitiallyUnownedClass {
    // Computes the box anew and requests the repaints. (i2w_dx, i2w_dy) leads from the item's coordinates to the world.
    // The base operation comes first: it marks the item as up to date. No update may be requested in here.
    void (*update)(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags);

    // Take and give back what the item needs while its canvas has windows.
    void (*realize)(OvCanvasItem *item);
    void (*unrealize)(OvCanvasItem *item);

    // Begin and end being drawn and picked.
    void (*map)(OvCanvasItem *item);
    void (*unmap)(OvCanvasItem *item);

    // Paints the item. The user space of `cr` is canvas pixels, and it is clipped to `region`, which holds whole pixels
    // and tells what needs painting. What the item changes in `cr` is undone after it. Only called for mapped items
    // whose box meets the region.
    void (*draw)(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *region);

    // The distance, in world units, from a point to the item; `actual_item` receives what was hit, which is the item or
    // something below it. (x, y) is in the item's coordinates, (cx, cy) the same point in canvas pixels.
    double (*point)(OvCanvasItem *item, double x, double y, int cx, int cy, OvCanvasItem **actual_item);

    // Moves the geometry, in the item's coordinates. The update follows by itself.
    void (*translate)(OvCanvasItem *item, double dx, double dy);

    // The extent in the coordinates of the parent group.
    void (*bounds)(OvCanvasItem *item, double *x1, double *y1, double *x2, double *y2);

    // Its place among its siblings changed. For what has windows of its own; null otherwise.
    void (*restacked)(OvCanvasItem *item);

    // Answers an event. TRUE ends it; otherwise the group above is asked.
    gboolean (*event)(OvCanvasItem *item, GdkEvent *event);

    // Lets go of what the item holds. Runs once, when it has left its group, while the canvas still exists.
    void (*destroy)(OvCanvasItem *item);
};

struct OvCanvasGroupFields {
    double offset_x = 0, offset_y = 0;                          // of the children's coordinates within the group's own
    OvCanvasItem *first_child = nullptr, *last_child = nullptr; // bottom and top; one reference is held to each child

    // A group may hold tens of thousands of items, of which one moves and one is pointed at. These spare it from
    // visiting all of them. Only the group itself uses them.
    struct ChildBox {
        double x1, y1, x2, y2;
        OvCanvasItem *child;
    };
    std::vector<OvCanvasItem *> due; // children with a need flag; null where one has left since
    std::vector<ChildBox> boxes;     // of all children, bottom first; empty when they must be gathered anew
    ChildBox extent = {};            // around all children
    bool extent_outdated = true;     // a child that made it as large as it is has changed
};
struct OvCanvasGroup : OvCanvasItem, OvCanvasGroupFields {};
struct OvCanvasGroupClass : OvCanvasItemClass {};

// Properties: "parent" (written once) and "visible". Signals: "event" (GdkEvent -> boolean; the first handler that
// returns TRUE ends it; pointer positions in it are world coordinates) and "destroy".
GType ov_canvas_item_get_type();
inline bool OV_IS_CANVAS_ITEM(const void *item)
{
    return object_is_a(item, ov_canvas_item_get_type());
}

// Properties: "x" and "y", the offset.
GType ov_canvas_group_get_type();
inline bool OV_IS_CANVAS_GROUP(const void *item)
{
    return object_is_a(item, ov_canvas_group_get_type());
}

// A new item on top of a group, with properties given as names and values up to a null name. The group owns it.
OvCanvasItem *ov_canvas_item_new(OvCanvasGroup *parent, GType type, const char *first_property,
                                 ...) G_GNUC_NULL_TERMINATED;

// The second half of making an item, for one that was created without a canvas.
void ov_canvas_item_construct(OvCanvasItem *item, OvCanvasGroup *parent, const char *first_property,
                              va_list properties);

// Takes the item, with everything below it, off its canvas. It stays in memory while others hold references.
void ov_canvas_item_destroy(OvCanvasItem *item);

// Sets properties, given as names and values up to a null name.
void ov_canvas_item_set(OvCanvasItem *item, const char *first_property, ...) G_GNUC_NULL_TERMINATED;
void ov_canvas_item_set_valist(OvCanvasItem *item, const char *first_property, va_list properties);

void ov_canvas_item_show(OvCanvasItem *item);
void ov_canvas_item_hide(OvCanvasItem *item);

// Moves by a distance in the item's coordinates.
void ov_canvas_item_move(OvCanvasItem *item, double dx, double dy);

// The order among the siblings. Positions beyond either end mean that end.
int ov_canvas_item_get_position(const OvCanvasItem *item); // 0 is the bottom
void ov_canvas_item_raise(OvCanvasItem *item, int positions);
void ov_canvas_item_lower(OvCanvasItem *item, int positions);
void ov_canvas_item_raise_to_top(OvCanvasItem *item);
void ov_canvas_item_lower_to_bottom(OvCanvasItem *item);
void ov_canvas_item_send_behind(OvCanvasItem *item, OvCanvasItem *behind_item); // directly below it; null: to the top

// Moves the item to the top of another group of its canvas, which must not lie below it.
void ov_canvas_item_reparent(OvCanvasItem *item, OvCanvasGroup *new_group);

// Sends all pointer events of the kinds in the mask to the item, until it ungrabs or is destroyed.
GdkGrabStatus ov_canvas_item_grab(OvCanvasItem *item, GdkEventMask event_mask, GdkCursor *cursor, guint32 etime);
void ov_canvas_item_ungrab(OvCanvasItem *item, guint32 etime);

// Sends key and focus events to the item, and gives the canvas the keyboard focus.
void ov_canvas_item_grab_focus(OvCanvasItem *item);

// Convert a point in place. A group's own offset plays no part: it belongs to the children's coordinates.
void ov_canvas_item_w2i(const OvCanvasItem *item, double *x, double *y);
void ov_canvas_item_i2w(const OvCanvasItem *item, double *x, double *y);

// The extent in the parent group's coordinates. Each result may be null.
void ov_canvas_item_get_bounds(OvCanvasItem *item, double *x1, double *y1, double *x2, double *y2);

// Has the item updated in the next pass: its own geometry or looks changed. The deep form is for what changes
// everything below the item as well, such as its place.
void ov_canvas_item_request_update(OvCanvasItem *item);
void ov_canvas_item_request_deep_update(OvCanvasItem *item);

// Has the item's box painted again.
void ov_canvas_item_request_redraw(OvCanvasItem *item);

// For update operations: repaints the old box, takes the new one (canvas pixels) and repaints that.
void ov_canvas_update_bbox(OvCanvasItem *item, int x1, int y1, int x2, int y2);
void ov_canvas_item_reset_bounds(OvCanvasItem *item); // an empty box, without a repaint

// What the canvas and the groups call on their items.
void ov_canvas_item_invoke_update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags);
double ov_canvas_item_invoke_point(OvCanvasItem *item, double x, double y, int cx, int cy, OvCanvasItem **actual_item);
bool ov_canvas_item_is_descendant(const OvCanvasItem *item, const OvCanvasItem *ancestor); // also true of itself
