#include "gui/cursor_item.h"

#include "gui/scrolling.h"

struct ItemCursorFields {
    SheetControlGUI *scg = nullptr;
    ItemCursorStyle style = ITEM_CURSOR_SELECTION;
    Range bound = {};
    cairo_rectangle_int_t place = {};
};
struct ItemCursor : OvCanvasItem, ItemCursorFields {};

static void update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    static_cast<OvCanvasItemClass *>(g_type_class_peek(ov_canvas_item_get_type()))->update(item, i2w_dx, i2w_dy, flags);
    auto *ic = static_cast<ItemCursor *>(item);
    const auto &[start, end] = ic->bound;
    ic->place = {scg_colrow_distance_get(ic->scg, true, 0, start.col), scg_colrow_distance_get(ic->scg, false, 0, start.row),
                 scg_colrow_distance_get(ic->scg, true, start.col, end.col + 1),
                 scg_colrow_distance_get(ic->scg, false, start.row, end.row + 1)};
    ov_canvas_update_bbox(item, ic->place.x - 2, ic->place.y - 2, ic->place.x + ic->place.width + 3,
                          ic->place.y + ic->place.height + 3);
}

static void draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *)
{
    const cairo_rectangle_int_t &place = static_cast<ItemCursor *>(item)->place;
    cairo_set_line_width(cr, 2);
    cairo_rectangle(cr, place.x, place.y, place.width, place.height);
    cairo_stroke(cr);
}

GType item_cursor_get_type()
{
    static const GType type = object_class_register<ItemCursor, ItemCursorFields, OvCanvasItemClass>(
        "ItemCursor", ov_canvas_item_get_type(), [](OvCanvasItemClass *klass) {
            klass->update = update;
            klass->draw = draw;
            klass->point = [](OvCanvasItem *, double, double, int, int, OvCanvasItem **) { return 1e9; };
        });
    return type;
}

ItemCursor *item_cursor_new(OvCanvasGroup *group, SheetControlGUI *scg, ItemCursorStyle style, int, const char *)
{
    auto *ic = static_cast<ItemCursor *>(ov_canvas_item_new(group, item_cursor_get_type(), "visible", true, nullptr));
    ic->scg = scg;
    ic->style = style;
    return ic;
}

bool item_cursor_bound_set(ItemCursor *ic, const Range *bound)
{
    if (range_equal(&ic->bound, bound))
        return false;
    ic->bound = *bound;
    ov_canvas_item_request_update(ic);
    return true;
}

void item_cursor_reposition(ItemCursor *ic)
{
    ov_canvas_item_request_update(ic);
}
