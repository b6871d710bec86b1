/*
 * Passes updating, mapping, drawing and hit testing from a group on to its children. Children lie
 * in a linked list from bottom to top, and `boxes` mirrors their pixel boxes in that order, to be
 * rebuilt when the list has changed. An update visits the children entered in `due`, or all of
 * them when it is deep, and then gives the group a box around theirs. Drawing and hit testing read
 * those boxes first and so depend on a finished update.
 */
#include "base/property.h"
#include "canvas/canvas.h"
#include "canvas/geometry.h"

static constexpr auto parent_class = object_parent_class<OvCanvasGroup, OvCanvasItemClass>;

static OvCanvasGroup *as_group(OvCanvasItem *item)
{
    return static_cast<OvCanvasGroup *>(item);
}

using ChildBox = OvCanvasGroupFields::ChildBox;

static ChildBox box_of(OvCanvasItem *child)
{
    return {child->x1, child->y1, child->x2, child->y2, child};
}

static void widen(ChildBox &extent, const ChildBox &box)
{
    extent = {std::min(extent.x1, box.x1), std::min(extent.y1, box.y1), std::max(extent.x2, box.x2),
              std::max(extent.y2, box.y2)};
}

// The boxes of all children side by side: reading them is many times faster than going from child to child.
static const std::vector<ChildBox> &child_boxes(OvCanvasGroup *group)
{
    // An empty vector means out of date: linking or taking out a child clears it. `box_index`
    // holds good only while the vector is filled.
    if (group->boxes.empty())
        for (OvCanvasItem *child = group->first_child; child; child = child->next_sibling) {
            child->box_index = int(group->boxes.size());
            group->boxes.push_back(box_of(child));
        }
    return group->boxes;
}

static void update_child(OvCanvasGroup *group, OvCanvasItem *child, double i2w_dx, double i2w_dy,
                         OvCanvasUpdateFlags flags)
{
    ChildBox &extent = group->extent;
    // A child that touches or passes the extent's edge may be what holds that edge, and the extent
    // may have to shrink when it moves. With an extent of 0 to 100, a child at 80 to 100 forces a
    // rebuild, while one at 20 to 30 can only widen it. This has to be asked before the update
    // changes the child's box.
    if (child->x1 <= extent.x1 || child->y1 <= extent.y1 || child->x2 >= extent.x2 || child->y2 >= extent.y2)
        group->extent_outdated = true;
    ov_canvas_item_invoke_update(child, i2w_dx, i2w_dy, flags);
    widen(extent, box_of(child));
    // Refreshes the one entry in place, so that an update of a single child does not cost a new
    // list.
    if (!group->boxes.empty())
        group->boxes[child->box_index] = box_of(child);
}

static void group_update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    OvCanvasGroup *group = as_group(item);
    // The base clears the group's own marks.
    parent_class()->update(item, i2w_dx, i2w_dy, flags);
    // From here on the sums are the origin of the children, not of the group.
    i2w_dx += group->offset_x;
    i2w_dy += group->offset_y;

    const bool deep = flags & OV_CANVAS_UPDATE_DEEP;
    if (deep)
        for (OvCanvasItem *child = group->first_child; child; child = child->next_sibling)
            update_child(group, child, i2w_dx, i2w_dy, flags);
    // Walks by index and reads the size at each turn, since mark_due may append to this vector.
    // Entries are null where a child has left the group since it was entered.
    for (size_t i = 0; i < group->due.size(); ++i)
        if (OvCanvasItem *child = group->due[i]) {
            // Reset before the update, so that a new request can enter the child again. After a
            // deep pass this is all that is left to do.
            child->due_index = -1;
            if (!deep)
                update_child(group, child, i2w_dx, i2w_dy, flags);
        }
    group->due.clear();

    if (std::exchange(group->extent_outdated, false)) {
        // Starts from a real child: starting from zeros would pull the origin into the extent. A
        // group without children gets a box of zeros.
        group->extent = group->first_child ? box_of(group->first_child) : ChildBox{};
        for (const ChildBox &box : child_boxes(group))
            widen(group->extent, box);
    }
    // The group above reads these fields as the box of this child as soon as this update returns.
    group->x1 = group->extent.x1;
    group->y1 = group->extent.y1;
    group->x2 = group->extent.x2;
    group->y2 = group->extent.y2;
}

static void group_map(OvCanvasItem *item)
{
    // Hidden children are passed over; ov_canvas_item_show maps them later if the group is mapped
    // by then.
    for (OvCanvasItem *child = as_group(item)->first_child; child; child = child->next_sibling)
        if ((child->item_state & (OV_CANVAS_ITEM_VISIBLE | OV_CANVAS_ITEM_MAPPED)) == OV_CANVAS_ITEM_VISIBLE) {
            if (!(child->item_state & OV_CANVAS_ITEM_REALIZED))
                object_class<OvCanvasItemClass>(child)->realize(child);
            object_class<OvCanvasItemClass>(child)->map(child);
        }
    parent_class()->map(item);
}

static void group_unmap(OvCanvasItem *item)
{
    for (OvCanvasItem *child = as_group(item)->first_child; child; child = child->next_sibling)
        if (child->item_state & OV_CANVAS_ITEM_MAPPED)
            object_class<OvCanvasItemClass>(child)->unmap(child);
    parent_class()->unmap(item);
}

static void group_unrealize(OvCanvasItem *item)
{
    // Unmapping comes first, while the children are still realized.
    if (item->item_state & OV_CANVAS_ITEM_MAPPED)
        object_class<OvCanvasItemClass>(item)->unmap(item);
    for (OvCanvasItem *child = as_group(item)->first_child; child; child = child->next_sibling)
        if (child->item_state & OV_CANVAS_ITEM_REALIZED)
            object_class<OvCanvasItemClass>(child)->unrealize(child);
    parent_class()->unrealize(item);
}

static void group_draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *region)
{
    GdkRectangle extents;
    cairo_region_get_extents(region, &extents);
    // Runs from bottom to top, so later children paint over earlier ones. A draw method must not
    // add, remove or restack children of this group, because that clears the vector being walked.
    for (const ChildBox &box : child_boxes(as_group(item))) {
        // The far edges belong to the box, hence the added 1: a box from 10 to 19 is ten pixels
        // wide and is skipped when the region starts at 20.
        if (box.x1 >= extents.x + extents.width || box.y1 >= extents.y + extents.height || box.x2 + 1 <= extents.x ||
            box.y2 + 1 <= extents.y)
            continue;
        OvCanvasItem *child = box.child;
        if (!(child->item_state & OV_CANVAS_ITEM_MAPPED) || !object_class<OvCanvasItemClass>(child)->draw)
            continue;
        const GdkRectangle place = {pixel_cut(box.x1), pixel_cut(box.y1), pixel_cut(box.x2 - box.x1 + 1),
                                    pixel_cut(box.y2 - box.y1 + 1)};
        // The region may consist of several rectangles with gaps between them; a child that lies
        // in a gap passed the test above but needs no painting.
        if (cairo_region_contains_rectangle(region, &place) == CAIRO_REGION_OVERLAP_OUT)
            continue;
        cairo_save(cr);
        object_class<OvCanvasItemClass>(child)->draw(child, cr, region);
        cairo_restore(cr);
        // Cairo does not save the path with the rest of its state, so what a child left of one
        // would run into the next child's drawing.
        cairo_new_path(cr);
    }
}

// Takes `x` and `y` in units of the group's parent, but `cx` and `cy` in canvas pixels, which is
// what the boxes are in. On a miss it returns 0 as well, so callers have to look at `actual_item`
// and not at the distance.
static double group_point(OvCanvasItem *item, double x, double y, int cx, int cy, OvCanvasItem **actual_item)
{
    OvCanvasGroup *group = as_group(item);
    const double pixels_per_unit = group->canvas->pixels_per_unit;
    const int tolerance = group->canvas->pick_tolerance;
    const double left = double(cx) - tolerance, right = double(cx) + tolerance;
    const double top = double(cy) - tolerance, bottom = double(cy) + tolerance;
    x -= group->offset_x;
    y -= group->offset_y;

    // Topmost first: the first hit is the one that counts.
    *actual_item = nullptr;
    const std::vector<ChildBox> &boxes = child_boxes(group);
    for (auto box = boxes.rbegin(); box != boxes.rend(); ++box) {
        if (box->x1 > right || box->y1 > bottom || box->x2 < left || box->y2 < top)
            continue;
        if (!(box->child->item_state & OV_CANVAS_ITEM_MAPPED))
            continue;
        OvCanvasItem *hit = nullptr;
        const double distance = ov_canvas_item_invoke_point(box->child, x, y, cx, cy, &hit);
        // The distance is in units and the tolerance in pixels: 1.5 units at 2 pixels per unit
        // round to 3, a hit with a tolerance of 3.
        if (hit && pixel_cut(distance * pixels_per_unit + 0.5) <= tolerance) {
            *actual_item = hit;
            return distance;
        }
    }
    return 0;
}

static void group_translate(OvCanvasItem *item, double dx, double dy)
{
    // Moves only the origin. The children's pixel boxes are stale until the deep update that
    // ov_canvas_item_move requests.
    as_group(item)->offset_x += dx;
    as_group(item)->offset_y += dy;
}

static void group_bounds(OvCanvasItem *item, double *x1, double *y1, double *x2, double *y2)
{
    OvCanvasGroup *group = as_group(item);
    bool empty = true;
    // Gathers the children's bounds in the group's own units; unmapped children do not count.
    // Children at 0 to 10 and 5 to 30 in a group at 100 give 100 to 130.
    for (OvCanvasItem *child = group->first_child; child; child = child->next_sibling) {
        if (!(child->item_state & OV_CANVAS_ITEM_MAPPED))
            continue;
        double left, top, right, bottom;
        ov_canvas_item_get_bounds(child, &left, &top, &right, &bottom);
        *x1 = empty ? left : std::min(*x1, left);
        *y1 = empty ? top : std::min(*y1, top);
        *x2 = empty ? right : std::max(*x2, right);
        *y2 = empty ? bottom : std::max(*y2, bottom);
        empty = false;
    }
    // The offset leads to the parent's units. The root has no parent and reports its own.
    if (group->parent) {
        *x1 += group->offset_x;
        *x2 += group->offset_x;
        *y1 += group->offset_y;
        *y2 += group->offset_y;
    }
}

// The children go while the group is still there for them to leave.
static void group_destroy(OvCanvasItem *item)
{
    // The loop ends because ov_canvas_item_destroy takes the child out of the list even if it is
    // already marked as destroyed.
    while (as_group(item)->first_child)
        ov_canvas_item_destroy(as_group(item)->first_child);
    parent_class()->destroy(item);
}

template <double OvCanvasGroupFields::*offset>
static Property<OvCanvasGroup> offset_property(const char *name)
{
    return {property_double(name),
            [](OvCanvasGroup *group, const GValue *value) {
                // Setting the same value again costs no update. A new one moves each child's pixel
                // box, so the update has to be deep.
                const double old = std::exchange(group->*offset, g_value_get_double(value));
                if (group->*offset != old)
                    ov_canvas_item_request_deep_update(group);
            },
            [](OvCanvasGroup *group, GValue *value) { g_value_set_double(value, group->*offset); }};
}

static void group_class_fill(OvCanvasGroupClass *klass)
{
    // The base's realize stays in place: group_map realizes children when they are about to be
    // mapped.
    klass->update = group_update;
    klass->unrealize = group_unrealize;
    klass->map = group_map;
    klass->unmap = group_unmap;
    klass->draw = group_draw;
    klass->point = group_point;
    klass->translate = group_translate;
    klass->bounds = group_bounds;
    klass->destroy = group_destroy;
    object_class_properties<OvCanvasGroup>(klass, {offset_property<&OvCanvasGroupFields::offset_x>("x"),
                                                   offset_property<&OvCanvasGroupFields::offset_y>("y")});
}

GType ov_canvas_group_get_type()
{
    static const GType type = object_class_register<OvCanvasGroup, OvCanvasGroupFields, OvCanvasGroupClass>(
        "OvCanvasGroup", ov_canvas_item_get_type(), group_class_fill);
    return type;
}
