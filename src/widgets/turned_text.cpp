/*
 * Draws a canvas text turned by an angle, leaving layout and drawing to the parent class. Updating
 * widens the parent's bounding box to one that holds the text at any angle; drawing turns the
 * cairo context and hands it on. Both take the pivot from the same function, so box and picture
 * agree.
 */
#include "widgets/turned_text.h"

#include "base/property.h"
#include "canvas/canvas.h"

static constexpr auto parent_class = object_parent_class<TurnedText, OvCanvasItemClass>;

static GdkPoint pivot_of(const TurnedText *text)
{
    double x = text->x, y = text->y;
    ov_canvas_item_i2w(text, &x, &y);
    GdkPoint pivot;
    ov_canvas_w2c(text->canvas, x + text->x_offset, y + text->y_offset, &pivot.x, &pivot.y);
    return pivot;
}

// Whatever the angle, no corner gets farther from the pivot.
static void update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    parent_class()->update(item, i2w_dx, i2w_dy, flags);
    const auto [x, y] = pivot_of(static_cast<TurnedText *>(item));
    // A box from (0, 0) to (30, 40) with its pivot at (0, 0) reaches 50, so the new one goes from
    // -50 to 50 both ways.
    const double reach =
        std::ceil(std::hypot(std::max(x - item->x1, item->x2 - x), std::max(y - item->y1, item->y2 - y)));
    ov_canvas_update_bbox(item, int(x - reach), int(y - reach), int(x + reach), int(y + reach));
}

static void draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *region)
{
    const auto *text = static_cast<TurnedText *>(item);
    const auto [x, y] = pivot_of(text);
    // Cairo applies these last to first: the pivot moves to the origin, the text turns, the pivot
    // moves back. With y pointing down, a positive angle would turn clockwise, hence the minus.
    cairo_translate(cr, x, y);
    cairo_rotate(cr, -text->angle * G_PI / 180);
    cairo_translate(cr, -x, -y);
    parent_class()->draw(item, cr, region);
}

GType turned_text_get_type()
{
    static const GType type = object_class_register<TurnedText, TurnedTextFields, TurnedTextClass>(
        "TurnedText", ov_canvas_text_get_type(), [](TurnedTextClass *klass) {
            klass->update = update;
            klass->draw = draw;
            object_class_properties<TurnedText>(
                klass, {Property<TurnedText>::field<&TurnedTextFields::angle>(property_double("angle", -360, 360))},
                [](TurnedText *text) { ov_canvas_item_request_update(text); });
        });
    return type;
}
