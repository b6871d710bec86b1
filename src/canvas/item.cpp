/*
 * Runs the life of canvas items: making, placing in a group, showing, ordering, grabbing, updating
 * and ending them. The state flags steer it: an item is realized before it is mapped, and requests
 * for redrawing act on mapped items only. A request for an update marks the item and its groups up
 * to the root and then asks the canvas, whose pass comes back down through
 * ov_canvas_item_invoke_update. The parent group owns a reference to each child, so an item that
 * leaves its group may be freed there. Pointers that the canvas holds to an item are dropped when
 * it is disposed of.
 */
#include "canvas/item.h"

#include "base/property.h"
#include "canvas/access.h"
#include "canvas/canvas.h"
#include "canvas/events.h"
#include "canvas/geometry.h"

static constexpr auto parent_class = object_parent_class<OvCanvasItem, GObjectClass>;
static guint event_signal;
static guint destroy_signal;

static OvCanvasItemClass *item_class(const OvCanvasItem *item)
{
    return object_class<OvCanvasItemClass>(item);
}

// Paints the item's place again, and finds out anew what lies under the pointer.
static void repaint_if_mapped(OvCanvasItem *item)
{
    if (item->item_state & OV_CANVAS_ITEM_MAPPED) {
        ov_canvas_item_request_redraw(item);
        item->canvas->repick_needed = true;
    }
}

// The children of a group

// Puts a child that is in no list into its group's list, above `before` or, where that is null, at the bottom.
static void link_after(OvCanvasGroup *group, OvCanvasItem *child, OvCanvasItem *before)
{
    // The child takes its own links first, as `before->next_sibling` is overwritten next. Putting
    // C after A in A, B gives C the neighbours A and B, then points A forward and B back to C. The
    // head or tail of the group stands in for a missing neighbour.
    child->previous_sibling = before;
    child->next_sibling = before ? before->next_sibling : group->first_child;
    (before ? before->next_sibling : group->first_child) = child;
    (child->next_sibling ? child->next_sibling->previous_sibling : group->last_child) = child;
    // The boxes follow the order of the list, so each `box_index` may now be wrong.
    group->boxes.clear();
}

static void take_out(OvCanvasGroup *group, OvCanvasItem *child)
{
    (child->previous_sibling ? child->previous_sibling->next_sibling : group->first_child) = child->next_sibling;
    (child->next_sibling ? child->next_sibling->previous_sibling : group->last_child) = child->previous_sibling;
    // Leaves `parent` as it is, so that place_item_after can link the child into the same group
    // again.
    child->next_sibling = child->previous_sibling = nullptr;
    group->boxes.clear();
}

// Marks an item, and enters it in its group's list.
static void mark_due(OvCanvasItem *item, OvCanvasItemFlags need)
{
    item->item_state |= need;
    // An index below zero means that the item is not entered, which keeps it from being entered
    // twice. The root has no list to be in and only gets the mark.
    if (item->parent && item->due_index < 0) {
        item->due_index = int(item->parent->due.size());
        item->parent->due.push_back(item);
    }
}

// This and the next three helpers ask the flags first, so a class method runs only when there is
// something to change, and always in the order realize, map, unmap, unrealize.
static void realize(OvCanvasItem *item)
{
    if (!(item->item_state & OV_CANVAS_ITEM_REALIZED))
        item_class(item)->realize(item);
}

static void realize_and_map(OvCanvasItem *item)
{
    realize(item);
    if (!(item->item_state & OV_CANVAS_ITEM_MAPPED))
        item_class(item)->map(item);
}

static void unmap(OvCanvasItem *item)
{
    if (item->item_state & OV_CANVAS_ITEM_MAPPED)
        item_class(item)->unmap(item);
}

static void unmap_and_unrealize(OvCanvasItem *item)
{
    unmap(item);
    if (item->item_state & OV_CANVAS_ITEM_REALIZED)
        item_class(item)->unrealize(item);
}

static void group_append_item(OvCanvasGroup *group, OvCanvasItem *item)
{
    // Takes over the floating reference of a new item, or adds one to an item that comes from
    // another group.
    g_object_ref_sink(item);
    item->parent = group;
    link_after(group, item, group->last_child);
    // In a group that is not mapped the item waits for group_map.
    if ((item->item_state & OV_CANVAS_ITEM_VISIBLE) && (group->item_state & OV_CANVAS_ITEM_MAPPED))
        realize_and_map(item);
    // An item that comes with its mark set would stop its own requests before they reach the new groups.
    if (item->item_state & (OV_CANVAS_ITEM_NEED_UPDATE | OV_CANVAS_ITEM_NEED_DEEP_UPDATE)) {
        // No new mark is needed, only the entry in the list. The request then starts at the group,
        // since one from the item would stop at its own mark.
        mark_due(item, OvCanvasItemFlags(0));
        ov_canvas_item_request_update(group);
    }
}

static void group_remove_item(OvCanvasGroup *group, OvCanvasItem *item)
{
    unmap_and_unrealize(item);
    take_out(group, item);
    // Leaves a hole rather than closing the gap: taking B out of A, B, C gives A, null, C, and C's
    // index 2 still holds.
    if (item->due_index >= 0)
        group->due[std::exchange(item->due_index, -1)] = nullptr;
    // Widening alone can never make the extent smaller.
    group->extent_outdated = true;
    item->parent = nullptr;
    // This may free the item, so nothing may touch it afterwards unless the caller holds a
    // reference.
    g_object_unref(item);
}

// Making and ending items

OvCanvasItem *ov_canvas_item_new(OvCanvasGroup *parent, GType type, const char *first_property, ...)
{
    g_return_val_if_fail(OV_IS_CANVAS_GROUP(parent), nullptr);
    g_return_val_if_fail(g_type_is_a(type, ov_canvas_item_get_type()), nullptr);
    // Made without properties, because their setters may need the parent and canvas that
    // ov_canvas_item_construct sets first. The pointer returned is not a reference for the caller:
    // the group owns the item.
    auto *item = static_cast<OvCanvasItem *>(g_object_new(type, nullptr));
    va_list properties;
    va_start(properties, first_property);
    ov_canvas_item_construct(item, parent, first_property, properties);
    va_end(properties);
    return item;
}

static void place_in_group(OvCanvasItem *item, OvCanvasGroup *parent)
{
    group_append_item(parent, item);
    repaint_if_mapped(item);
}

void ov_canvas_item_construct(OvCanvasItem *item, OvCanvasGroup *parent, const char *first_property, va_list properties)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    g_return_if_fail(OV_IS_CANVAS_GROUP(parent));
    // Both are set before the properties, so that setters can already request updates; the item
    // joins the group's list of children only afterwards. A "parent" among the properties
    // therefore only brings a warning.
    item->parent = parent;
    item->canvas = parent->canvas;
    ov_canvas_item_set_valist(item, first_property, properties);
    place_in_group(item, parent);
}

void ov_canvas_item_destroy(OvCanvasItem *item)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    // g_object_run_dispose holds a reference while it runs, so the item outlives the moment when
    // its group lets go of it.
    if (!(item->item_state & OV_CANVAS_ITEM_DESTROYED))
        g_object_run_dispose(G_OBJECT(item));
    else if (item->parent) // something that heard of its end is destroying its group, which waits for it to leave
        group_remove_item(item->parent, item);
}

// Clears each pointer that the canvas has to the item, without telling the item that it lost the
// pointer or the keys.
static void forget_item(OvCanvas *canvas, OvCanvasItem *item)
{
    // Has to be asked before the two pointers are cleared below.
    if (item == canvas->pointer_item || item == canvas->picked_item)
        canvas->repick_needed = true;
    if (item == canvas->pointer_item)
        canvas->pointer_item = nullptr;
    if (item == canvas->picked_item)
        canvas->picked_item = nullptr;
    if (item == canvas->grab_item)
        ov_canvas_item_ungrab(item, GDK_CURRENT_TIME);
    if (item == canvas->focus_item)
        canvas->focus_item = nullptr;
}

static void item_dispose(GObject *object)
{
    auto *item = reinterpret_cast<OvCanvasItem *>(object);
    // GObject may dispose of an object more than once; the flag lets the ending run a single time.
    // Setting it first also makes later property changes and update requests return at once.
    if (!(item->item_state & OV_CANVAS_ITEM_DESTROYED)) {
        item->item_state |= OV_CANVAS_ITEM_DESTROYED;
        if (item->canvas) {
            // Comes before the unmapping, since an unmapped item requests no redraw and its
            // picture would stay on the screen.
            ov_canvas_item_request_redraw(item);
            forget_item(item->canvas, item);
        }
        unmap_and_unrealize(item);
        if (item->parent)
            group_remove_item(item->parent, item);
        // Comes last, when the item has left its group. For a group, the class handler of this
        // signal destroys the children.
        g_signal_emit(item, destroy_signal, 0);
    }
    parent_class()->dispose(object);
}

void ov_canvas_item_set(OvCanvasItem *item, const char *first_property, ...)
{
    va_list properties;
    va_start(properties, first_property);
    ov_canvas_item_set_valist(item, first_property, properties);
    va_end(properties);
}

void ov_canvas_item_set_valist(OvCanvasItem *item, const char *first_property, va_list properties)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    if (item->item_state & OV_CANVAS_ITEM_DESTROYED)
        return;
    if (first_property)
        g_object_set_valist(G_OBJECT(item), first_property, properties);
    // Properties may change the item's shape or place, so the item under the pointer has to be
    // found again.
    if (item->canvas)
        item->canvas->repick_needed = true;
}

// Being seen

void ov_canvas_item_show(OvCanvasItem *item)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    if (item->item_state & (OV_CANVAS_ITEM_VISIBLE | OV_CANVAS_ITEM_DESTROYED))
        return;
    item->item_state |= OV_CANVAS_ITEM_VISIBLE;
    if (!item->canvas)
        return; // still being made
    // Where nothing is mapped yet, the item waits: it would realize the whole canvas before its page is shown.
    const bool above_mapped = item->parent ? bool(item->parent->item_state & OV_CANVAS_ITEM_MAPPED)
                                           : gtk_widget_get_mapped(GTK_WIDGET(item->canvas));
    // Asking the direct parent is enough, as a group is mapped only from above.
    if (above_mapped)
        realize_and_map(item);
    repaint_if_mapped(item);
}

void ov_canvas_item_hide(OvCanvasItem *item)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    if (!(item->item_state & OV_CANVAS_ITEM_VISIBLE))
        return;
    item->item_state &= ~OV_CANVAS_ITEM_VISIBLE;
    // Has to come before the unmapping, or the request would be ignored. The item stays realized,
    // so showing it again only maps it.
    repaint_if_mapped(item);
    unmap(item);
}

// Place

void ov_canvas_item_move(OvCanvasItem *item, double dx, double dy)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    if (!item_class(item)->translate) {
        g_warning("Item type %s does not implement translate method.\n", G_OBJECT_TYPE_NAME(item));
        return;
    }
    // Changes the item's coordinates only; its pixel box follows with the deep update requested
    // below.
    item_class(item)->translate(item, dx, dy);
    if (item->item_state & OV_CANVAS_ITEM_MAPPED)
        item->canvas->repick_needed = true;
    ov_canvas_item_request_deep_update(item);
}

// Counts the siblings below the item, so 0 is the bottom. The cost grows with the position.
int ov_canvas_item_get_position(const OvCanvasItem *item)
{
    g_return_val_if_fail(OV_IS_CANVAS_ITEM(item), -1);
    int position = 0;
    while ((item = item->previous_sibling))
        ++position;
    return position;
}

// The one move behind all changes of the order: `child` comes to lie directly above `before`, or at the bottom.
static void place_item_after(OvCanvasItem *child, OvCanvasItem *before)
{
    // Nothing changes if the item already lies there, which includes the bottom item with a null
    // `before`. Raising the top item gives the item itself as `before`, and going on would link it
    // to itself.
    if (child == before || child->previous_sibling == before)
        return;
    take_out(child->parent, child);
    link_after(child->parent, child, before);
    repaint_if_mapped(child);
    // Called only after a real change of order; classes may leave it unset.
    if (item_class(child)->restacked)
        item_class(child)->restacked(child);
}

void ov_canvas_item_raise(OvCanvasItem *item, int positions)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    g_return_if_fail(positions >= 0);
    if (!item->parent)
        return;
    OvCanvasItem *before = item;
    // Stops at the top when `positions` is larger than what lies above. Raising A by 2 in A, B, C,
    // D ends at C and gives B, C, A, D.
    while (positions-- > 0 && before->next_sibling)
        before = before->next_sibling;
    place_item_after(item, before);
}

void ov_canvas_item_lower(OvCanvasItem *item, int positions)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    g_return_if_fail(positions >= 1);
    if (!item->parent)
        return;
    // Starts one below the item because the result is what it will lie above. Lowering D by 2 in
    // A, B, C, D goes from C to A and gives A, D, B, C. Running off the bottom leaves null, which
    // means the lowest place.
    OvCanvasItem *before = item->previous_sibling;
    while (positions-- > 0 && before)
        before = before->previous_sibling;
    place_item_after(item, before);
}

void ov_canvas_item_raise_to_top(OvCanvasItem *item)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    if (item->parent)
        place_item_after(item, item->parent->last_child);
}

void ov_canvas_item_lower_to_bottom(OvCanvasItem *item)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    if (item->parent)
        place_item_after(item, nullptr);
}

void ov_canvas_item_send_behind(OvCanvasItem *item, OvCanvasItem *behind_item)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    // Behind nothing means in front of all the siblings.
    if (!behind_item) {
        ov_canvas_item_raise_to_top(item);
        return;
    }
    g_return_if_fail(OV_IS_CANVAS_ITEM(behind_item));
    g_return_if_fail(item->parent == behind_item->parent);
    g_return_if_fail(item != behind_item);
    // Sending C behind B in A, B, C puts it above A. If `behind_item` is the lowest, its null
    // neighbour sends the item to the bottom.
    if (item->parent)
        place_item_after(item, behind_item->previous_sibling);
}

void ov_canvas_item_reparent(OvCanvasItem *item, OvCanvasGroup *new_group)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    g_return_if_fail(OV_IS_CANVAS_GROUP(new_group));
    g_return_if_fail(item->canvas == new_group->canvas);
    // A group placed inside itself or its own descendants would make a ring, and walks up the
    // parents would never end.
    g_return_if_fail(!ov_canvas_item_is_descendant(new_group, item));
    g_return_if_fail(item->parent != nullptr);
    // The old group may hold the last reference; this one bridges the gap until the new group
    // takes its own.
    const auto kept = Ref<OvCanvasItem>::share(item);
    // The old place has to be repainted while the item is still mapped there.
    ov_canvas_item_request_redraw(item);
    group_remove_item(item->parent, item);
    place_in_group(item, new_group);
    ov_canvas_item_request_deep_update(item); // the new group may stand elsewhere, or be out of sight for now
}

// An item counts as its own descendant. Without an ancestor the walk runs off the root and gives
// false.
bool ov_canvas_item_is_descendant(const OvCanvasItem *item, const OvCanvasItem *ancestor)
{
    while (item && item != ancestor)
        item = item->parent;
    return item;
}

void ov_canvas_item_i2w(const OvCanvasItem *item, double *x, double *y)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    g_return_if_fail(x != nullptr);
    g_return_if_fail(y != nullptr);
    // Starts at the parent, so a group's own offset is not added to its own position. With groups
    // at 10 and 5 above the item, x = 2 becomes 17.
    for (const OvCanvasGroup *group = item->parent; group; group = group->parent) {
        *x += group->offset_x;
        *y += group->offset_y;
    }
}

void ov_canvas_item_w2i(const OvCanvasItem *item, double *x, double *y)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    g_return_if_fail(x != nullptr);
    g_return_if_fail(y != nullptr);
    // Sends the origin through the other conversion to get the sum of the offsets, and subtracts
    // it: 17 becomes 2 again.
    double origin_x = 0, origin_y = 0;
    ov_canvas_item_i2w(item, &origin_x, &origin_y);
    *x -= origin_x;
    *y -= origin_y;
}

void ov_canvas_item_get_bounds(OvCanvasItem *item, double *x1, double *y1, double *x2, double *y2)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    // A class without a bounds method reports zeros. Callers may pass null for edges they do not
    // need.
    double left = 0, top = 0, right = 0, bottom = 0;
    if (item_class(item)->bounds)
        item_class(item)->bounds(item, &left, &top, &right, &bottom);
    if (x1)
        *x1 = left;
    if (y1)
        *y1 = top;
    if (x2)
        *x2 = right;
    if (y2)
        *y2 = bottom;
}

// The pointer and the keys

GdkGrabStatus ov_canvas_item_grab(OvCanvasItem *item, GdkEventMask event_mask, GdkCursor *cursor, guint32 etime)
{
    g_return_val_if_fail(OV_IS_CANVAS_ITEM(item), GDK_GRAB_NOT_VIEWABLE);
    g_return_val_if_fail(gtk_widget_get_mapped(GTK_WIDGET(item->canvas)), GDK_GRAB_NOT_VIEWABLE);
    OvCanvas *canvas = item->canvas;
    // Here the status means that an item of this canvas holds the grab and nothing changed. The
    // same status from the seat below still records this item, so `grab_item` tells the two cases
    // apart.
    if (canvas->grab_item)
        return GDK_GRAB_ALREADY_GRABBED;
    if (!(item->item_state & OV_CANVAS_ITEM_MAPPED))
        return GDK_GRAB_NOT_VIEWABLE;

    GdkSeat *seat = gdk_display_get_default_seat(gtk_widget_get_display(GTK_WIDGET(canvas)));
    Owned<GdkEvent, gdk_event_free> since(gdk_event_new(GDK_BUTTON_PRESS)); // it only tells the time
    since->button.time = etime;
    const GdkGrabStatus status = gdk_seat_grab(seat, gtk_layout_get_bin_window(canvas), GDK_SEAT_CAPABILITY_POINTER,
                                               FALSE, cursor, since.get(), nullptr, nullptr);
    // While another program holds the pointer, the press that asks for the grab still brings its motions and its release.
    if (status == GDK_GRAB_SUCCESS || status == GDK_GRAB_ALREADY_GRABBED) {
        // The item also becomes the one under the pointer. The mask is only stored on the canvas;
        // the seat is not given it.
        canvas->grab_item = canvas->pointer_item = item;
        canvas->grab_event_mask = event_mask;
    }
    return status;
}

// Does nothing unless this item holds the grab, so an item cannot end another's. The time is not
// used.
void ov_canvas_item_ungrab(OvCanvasItem *item, guint32)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    if (item->canvas->grab_item != item)
        return;
    item->canvas->grab_item = nullptr;
    gdk_seat_ungrab(gdk_display_get_default_seat(gtk_widget_get_display(GTK_WIDGET(item->canvas))));
}

void ov_canvas_item_grab_focus(OvCanvasItem *item)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    g_return_if_fail(gtk_widget_get_can_focus(GTK_WIDGET(item->canvas)));
    OvCanvas *canvas = item->canvas;
    const bool was_focused = canvas->focus_item;
    // The old item has to hear of its loss while `focus_item` still points to it. An item that
    // takes the keys again is not told that it lost them, but is told once more that it has them.
    if (was_focused && canvas->focus_item != item)
        ov_canvas_deliver_focus_change(canvas, false);
    canvas->focus_item = item;
    gtk_widget_grab_focus(GTK_WIDGET(canvas));
    if (was_focused)
        ov_canvas_deliver_focus_change(canvas, true);
}

// The update pass

void ov_canvas_item_request_update(OvCanvasItem *item)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    if (!item->canvas || (item->item_state & OV_CANVAS_ITEM_DESTROYED))
        return;
    OvCanvas *canvas = item->canvas;
    // Marks set while the pass runs could be cleared by it unseen, so requests from within an
    // update are refused.
    g_return_if_fail(!canvas->doing_update);
    for (; item; item = item->parent) {
        // Rests on the rule that a marked item has marked groups up to the root. The first request
        // from an item in a group under the root marks all three and asks the canvas; a second one
        // stops at the item.
        if (item->item_state & OV_CANVAS_ITEM_NEED_UPDATE)
            return; // and so do all groups above it
        mark_due(item, OV_CANVAS_ITEM_NEED_UPDATE);
    }
    object_class<OvCanvasClass>(canvas)->request_update(canvas);
}

void ov_canvas_item_request_deep_update(OvCanvasItem *item)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    if (item->item_state & (OV_CANVAS_ITEM_NEED_DEEP_UPDATE | OV_CANVAS_ITEM_DESTROYED))
        return;
    // Only the item gets the deep mark. Its groups get the plain one, so the pass finds its way
    // here without updating all their other children.
    mark_due(item, OV_CANVAS_ITEM_NEED_DEEP_UPDATE);
    if (item->parent)
        ov_canvas_item_request_update(item->parent);
    else if (item->canvas)
        object_class<OvCanvasClass>(item->canvas)->request_update(item->canvas);
}

void ov_canvas_item_invoke_update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    // What was requested of the group does not count for the child, whose own mark decides. The
    // deep flag is kept and so reaches everything below. Without any flag the item is skipped with
    // all that it holds.
    flags &= ~OV_CANVAS_UPDATE_REQUESTED;
    if (item->item_state & OV_CANVAS_ITEM_NEED_UPDATE)
        flags |= OV_CANVAS_UPDATE_REQUESTED;
    if (item->item_state & OV_CANVAS_ITEM_NEED_DEEP_UPDATE)
        flags |= OV_CANVAS_UPDATE_DEEP;
    if (flags && item_class(item)->update)
        item_class(item)->update(item, i2w_dx, i2w_dy, flags);
    // A class's update has to reach item_update, which clears the marks. With a mark left over,
    // later requests would stop at this item and never get to the canvas.
    g_return_if_fail(!(item->item_state & OV_CANVAS_ITEM_NEED_UPDATE));
}

double ov_canvas_item_invoke_point(OvCanvasItem *item, double x, double y, int cx, int cy, OvCanvasItem **actual_item)
{
    // A class without a point method is reported as too far to be hit, and `actual_item` stays as
    // the caller set it.
    return item_class(item)->point ? item_class(item)->point(item, x, y, cx, cy, actual_item) : 1e18;
}

void ov_canvas_item_request_redraw(OvCanvasItem *item)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    // The far edges belong to the box, so a box from 10 to 19 asks for 10 to 20.
    if (item->item_state & OV_CANVAS_ITEM_MAPPED)
        ov_canvas_request_redraw(item->canvas, pixel_cut(item->x1), pixel_cut(item->y1), pixel_cut(item->x2 + 1),
                                 pixel_cut(item->y2 + 1));
}

void ov_canvas_update_bbox(OvCanvasItem *item, int x1, int y1, int x2, int y2)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    // Requests the old place before the fields change and the new one after, so the picture
    // vanishes from the one and appears in the other.
    ov_canvas_item_request_redraw(item);
    item->x1 = x1;
    item->y1 = y1;
    item->x2 = x2;
    item->y2 = y2;
    ov_canvas_item_request_redraw(item);
}

void ov_canvas_item_reset_bounds(OvCanvasItem *item)
{
    g_return_if_fail(OV_IS_CANVAS_ITEM(item));
    // Requests no redraw, so the old place is not repainted by this alone.
    item->x1 = item->y1 = item->x2 = item->y2 = 0;
}

// The base class

static void item_update(OvCanvasItem *item, double, double, OvCanvasUpdateFlags)
{
    item->item_state &= ~(OV_CANVAS_ITEM_NEED_UPDATE | OV_CANVAS_ITEM_NEED_DEEP_UPDATE);
}

static void item_realize(OvCanvasItem *item)
{
    // Realizes from the root down, as each group asks its own parent first; the root makes sure of
    // the widget.
    if (item->parent)
        realize(item->parent);
    else if (!gtk_widget_get_realized(GTK_WIDGET(item->canvas)))
        gtk_widget_realize(GTK_WIDGET(item->canvas));
    item->item_state |= OV_CANVAS_ITEM_REALIZED;
    // Asks for a pass now that the item is realized.
    ov_canvas_item_request_update(item);
}

static void item_unrealize(OvCanvasItem *item)
{
    unmap(item);
    item->item_state &= ~OV_CANVAS_ITEM_REALIZED;
}

static void write_parent(OvCanvasItem *item, const GValue *value)
{
    auto *parent = static_cast<OvCanvasGroup *>(g_value_get_object(value));
    // The parent can be given once, to an item that has none; ov_canvas_item_reparent moves it
    // later. Null for an item without a parent is ignored.
    if (item->parent) {
        g_warning("Cannot set `parent' argument after item has already been constructed.");
    } else if (parent) {
        g_return_if_fail(OV_IS_CANVAS_GROUP(parent));
        item->canvas = parent->canvas;
        place_in_group(item, parent);
    }
}

static void item_class_fill(OvCanvasItemClass *klass)
{
    klass->dispose = item_dispose;
    klass->update = item_update;
    klass->realize = item_realize;
    klass->unrealize = item_unrealize;
    klass->map = [](OvCanvasItem *item) { item->item_state |= OV_CANVAS_ITEM_MAPPED; };
    klass->unmap = [](OvCanvasItem *item) { item->item_state &= ~OV_CANVAS_ITEM_MAPPED; };
    // Does nothing, but lets group_destroy call its parent's method without a test.
    klass->destroy = [](OvCanvasItem *) {};

    object_class_properties<OvCanvasItem>(
        klass, {{property_object("parent", ov_canvas_item_get_type()), write_parent,
                 [](OvCanvasItem *item, GValue *value) { g_value_set_object(value, item->parent); }},
                {property_boolean("visible", true),
                 [](OvCanvasItem *item, const GValue *value) {
                     g_value_get_boolean(value) ? ov_canvas_item_show(item) : ov_canvas_item_hide(item);
                 },
                 [](OvCanvasItem *item, GValue *value) {
                     g_value_set_boolean(value, bool(item->item_state & OV_CANVAS_ITEM_VISIBLE));
                 }}});

    // Connected handlers run before the class's own, and the first to return true ends the
    // emission. The event is passed without a copy, so a handler must not keep the pointer.
    event_signal = g_signal_new("event", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST,
                                G_STRUCT_OFFSET(OvCanvasItemClass, event), g_signal_accumulator_true_handled, nullptr,
                                nullptr, G_TYPE_BOOLEAN, 1, GDK_TYPE_EVENT | G_SIGNAL_TYPE_STATIC_SCOPE);
    // The class's handler runs in the last stage, so listeners hear of a group's end while it
    // still has its children.
    destroy_signal =
        g_signal_new("destroy", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_CLEANUP,
                     G_STRUCT_OFFSET(OvCanvasItemClass, destroy), nullptr, nullptr, nullptr, G_TYPE_NONE, 0);
    canvas_item_accessible_register();
}

GType ov_canvas_item_get_type()
{
    // The type is abstract, so only derived items can be made. They start with a floating
    // reference, which group_append_item takes over.
    static const GType type = object_class_register<OvCanvasItem, OvCanvasItemFields, OvCanvasItemClass>(
        "OvCanvasItem", G_TYPE_INITIALLY_UNOWNED, item_class_fill, nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}
