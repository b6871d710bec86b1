/*
 * Ties a GTK widget to a canvas item so that the two share one place, one stacking order and one
 * end. Changed properties and canvas updates both lead to place_widget, which turns the item's
 * units into a pixel rectangle, kept in place; the item's box, drawing and hit testing all read
 * that rectangle. Mapping the item decides whether the widget is shown. Whichever of the two is
 * destroyed first, release_widget runs before the other is touched, so that the end of one does
 * not come back round to it.
 */
#include "canvas/widget.h"

#include "base/property.h"
#include "canvas/canvas.h"

#include <algorithm>

static constexpr auto parent_class = object_parent_class<OvCanvasWidget, OvCanvasItemClass>;

// The cast is unchecked. The class's own callbacks get items of this type; code that walks over
// siblings has to test the type first.
static OvCanvasWidget *as_holder(OvCanvasItem *item)
{
    return static_cast<OvCanvasWidget *>(item);
}

// Themes keep controls from being as small as a cell. On a canvas the given size counts, and the ground is paper: what has no
// ground of its own is black in every theme.
static void fit_to_paper(GtkWidget *widget)
{
    // The initialiser runs once, for the first widget, so one provider serves every widget on the
    // screen and later calls only add the style class.
    static const bool styled = [] {
        const auto provider = Ref(gtk_css_provider_new());
        gtk_css_provider_load_from_data(
            provider.get(),
            "button.on-canvas, button.image-button.on-canvas, .on-canvas button, entry.on-canvas, .on-canvas entry, "
            "spinbutton.on-canvas { min-width: 0; min-height: 0; padding: 0 1px; }"
            "spinbutton.on-canvas button { padding: 0; border-width: 0; }"
            "scrollbar.on-canvas slider, .on-canvas scrollbar slider { min-width: 8px; min-height: 8px; }"
            "scrollbar.horizontal.wide slider { min-width: 24px; }" // to be seen and taken
            "scrollbar.vertical.high slider { min-height: 24px; }"
            "scale.on-canvas { min-width: 0; min-height: 0; padding: 6px; }"
            "scale.on-canvas slider { min-width: 12px; min-height: 12px; margin: -6px; }"
            "scale.horizontal.on-canvas value { margin-right: 8px; }" // the slider may stand at the beginning
            "checkbutton.on-canvas, radiobutton.on-canvas { padding: 0; }"
            ".on-canvas check, .on-canvas radio { min-width: 12px; min-height: 12px; }"
            "checkbutton.on-canvas, radiobutton.on-canvas, frame.on-canvas > label, scale.on-canvas value { color: "
            "black; }",
            -1, nullptr);
        // Application priority goes over the theme's rules, which would otherwise bring back their
        // minimum sizes.
        gtk_style_context_add_provider_for_screen(gdk_screen_get_default(), GTK_STYLE_PROVIDER(provider.get()),
                                                  GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
        return true;
    }();
    if (styled)
        gtk_style_context_add_class(gtk_widget_get_style_context(widget), "on-canvas");
}

static void show_widget(OvCanvasWidget *holder)
{
    // The child-visible flag is used because it leaves the widget's own show or hide state alone.
    if (holder->widget)
        gtk_widget_set_child_visible(holder->widget, bool(holder->item_state & OV_CANVAS_ITEM_MAPPED));
}

static void place_widget(OvCanvasWidget *holder)
{
    GdkRectangle &place = holder->place;
    const double scale = holder->size_pixels ? 1 : holder->canvas->pixels_per_unit;
    // The added half rounds to the nearest pixel: 20.4 units at 1.5 pixels per unit make 30.6,
    // then 31.1, which is cut to 31.
    place.width = pixel_cut(holder->width * scale + 0.5);
    place.height = pixel_cut(holder->height * scale + 0.5);
    double x = holder->x, y = holder->y;
    ov_canvas_item_i2w(holder, &x, &y);
    ov_canvas_w2c(holder->canvas, x, y, &place.x, &place.y);
    // The anchor is taken off last, in pixels and from the rounded size, so that the anchored
    // point stays put whatever the rounding did.
    place.x -= anchor_from_left(holder->anchor, place.width);
    place.y -= anchor_from_top(holder->anchor, place.height);

    if (holder->widget) {
        // From this many pixels on, a scrollbar has room for the longer slider of the style sheet.
        // At 47 pixels across the class "wide" goes, at 48 it comes.
        constexpr int ample = 48;
        GtkStyleContext *style = gtk_widget_get_style_context(holder->widget);
        (place.width < ample ? gtk_style_context_remove_class : gtk_style_context_add_class)(style, "wide");
        (place.height < ample ? gtk_style_context_remove_class : gtk_style_context_add_class)(style, "high");
        gtk_widget_set_size_request(holder->widget, place.width, place.height);
        gtk_layout_move(holder->canvas, holder->widget, place.x, place.y);
    }
}

static void widget_update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    // The parent goes first; the box written below is this class's own, in canvas pixels, and has
    // to stand when the update ends.
    parent_class()->update(item, i2w_dx, i2w_dy, flags);
    place_widget(as_holder(item));
    const GdkRectangle &place = as_holder(item)->place;
    item->x1 = place.x;
    item->y1 = place.y;
    item->x2 = place.x + place.width;
    item->y2 = place.y + place.height;
}

static void widget_draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *)
{
    if (!as_holder(item)->widget)
        return;
    // The clip comes before the translation, since place is counted in canvas pixels.
    gdk_cairo_rectangle(cr, &as_holder(item)->place);
    cairo_clip(cr);
    int x, y; // GTK counts from the corner of what is seen
    gdk_window_get_position(gtk_layout_get_bin_window(item->canvas), &x, &y);
    // GTK adds the offset of the bin window itself when it passes drawing on to a child, so that
    // offset is taken off here. Scrolled 100 pixels to the right, x is -100 and the drawing is
    // moved by +100.
    cairo_translate(cr, -x, -y);
    gtk_container_propagate_draw(GTK_CONTAINER(item->canvas), as_holder(item)->widget, cr);
}

static void raise_windows(GtkWidget *widget)
{
    // There is no such window until the canvas is realized, and then there is nothing to put in
    // order.
    GdkWindow *canvas_window = gtk_widget_get_parent_window(widget);
    if (!canvas_window)
        return;
    const Owned<GList, g_list_free> windows(gdk_window_get_children(canvas_window)); // the topmost first
    // Going from the lowest to the topmost and raising each in turn keeps the order among the
    // widget's own windows. The list is a copy, so raising does not disturb the walk.
    for (const GList *link = g_list_last(windows.get()); link; link = link->prev) {
        gpointer owner = nullptr;
        gdk_window_get_user_data(GDK_WINDOW(link->data), &owner);
        // A widget without a window of its own leaves those of its children directly in the
        // canvas's window, so descendants count as well.
        if (owner == widget || (owner && gtk_widget_is_ancestor(GTK_WIDGET(owner), widget)))
            gdk_window_raise(GDK_WINDOW(link->data));
    }
}

// What is seen on top is pressed.
static void widget_restacked(OvCanvasItem *item)
{
    // Siblings further on are drawn later, so their windows are raised later too and end up above.
    // Starting at the item is enough: those before it stay below.
    for (; item; item = item->next_sibling)
        if (object_is_a(item, ov_canvas_widget_get_type()) && as_holder(item)->widget)
            raise_windows(as_holder(item)->widget);
}

static void widget_bounds(OvCanvasItem *item, double *x1, double *y1, double *x2, double *y2)
{
    // Reckoned from the fields and not from place, so the answer is in the item's units. With x at
    // 100, a width of 40 and a centred anchor it spans 80 to 120.
    const OvCanvasWidget *holder = as_holder(item);
    *x1 = holder->x - anchor_from_left(holder->anchor, holder->width);
    *y1 = holder->y - anchor_from_top(holder->anchor, holder->height);
    *x2 = *x1 + holder->width;
    *y2 = *y1 + holder->height;
}

static double widget_point(OvCanvasItem *item, double x, double y, int, int, OvCanvasItem **actual_item)
{
    const GdkRectangle &place = as_holder(item)->place;
    *actual_item = item;
    double x1, y1, x2, y2;
    ov_canvas_c2w(item->canvas, place.x, place.y, &x1, &y1);
    // The last pixel inside the rectangle, as place.x + place.width is already the first one
    // beyond it.
    ov_canvas_c2w(item->canvas, place.x + place.width - 1, place.y + place.height - 1, &x2, &y2);
    ov_canvas_item_i2w(item, &x, &y);
    // Zero inside, otherwise the distance to the nearest edge or corner in world units. For a box
    // from (10, 10) to (30, 20), the point (34, 23) is 4 and 3 away, so 5.
    return std::hypot(std::max({x1 - x, x - x2, 0.0}), std::max({y1 - y, y - y2, 0.0}));
}

// Takes the widget out of the item's hands.
static GtkWidget *release_widget(OvCanvasWidget *holder)
{
    // The connection goes before the caller removes or destroys the widget, so that the handler
    // does not run for it. The null left behind makes a second release harmless.
    holder->destroyed = {};
    return std::exchange(holder->widget, nullptr);
}

static void write_widget(OvCanvasWidget *holder, const GValue *value)
{
    if (GtkWidget *old = release_widget(holder))
        gtk_container_remove(GTK_CONTAINER(holder->canvas), old);
    // The pointer is borrowed; the canvas takes its reference when the widget is put on it below.
    holder->widget = static_cast<GtkWidget *>(g_value_get_object(value));
    if (!holder->widget)
        return;
    const auto destroyed = +[](OvCanvasWidget *holder) {
        // Without this the item's destroy would find the widget still here and destroy it again,
        // in the middle of its own destruction.
        release_widget(holder);
        ov_canvas_item_destroy(holder);
    };
    holder->destroyed = Connection(holder->widget, "destroy", G_CALLBACK(destroyed), holder, G_CONNECT_SWAPPED);
    fit_to_paper(holder->widget);
    gtk_layout_put(holder->canvas, holder->widget, holder->place.x, holder->place.y);
    // A new child counts as visible, so one given to an unmapped item has to be hidden at once.
    show_widget(holder);
}

static void widget_class_fill(OvCanvasWidgetClass *klass)
{
    klass->update = widget_update;
    klass->draw = widget_draw;
    klass->restacked = widget_restacked;
    klass->point = widget_point;
    // Only the fields change; the widget itself moves when place_widget next runs.
    klass->translate = [](OvCanvasItem *item, double dx, double dy) {
        as_holder(item)->x += dx;
        as_holder(item)->y += dy;
    };
    klass->bounds = widget_bounds;
    klass->map = [](OvCanvasItem *item) {
        // The parent goes first because show_widget reads the mapped flag from the item's state.
        // The same holds for unmap.
        parent_class()->map(item);
        show_widget(as_holder(item));
    };
    klass->unmap = [](OvCanvasItem *item) {
        parent_class()->unmap(item);
        show_widget(as_holder(item));
    };
    klass->destroy = [](OvCanvasItem *item) {
        // Destroying the widget after its release keeps it from calling for the destruction of
        // this item again.
        if (GtkWidget *widget = release_widget(as_holder(item)))
            gtk_widget_destroy(widget);
        parent_class()->destroy(item);
    };

    using P = Property<OvCanvasWidget>;
    using F = OvCanvasWidgetFields;
    // The widget is moved at once; its box, and those of the groups above, follow in the update.
    object_class_properties<OvCanvasWidget>(
        klass,
        {{property_object("widget", GTK_TYPE_WIDGET), write_widget,
          [](OvCanvasWidget *holder, GValue *value) { g_value_set_object(value, holder->widget); }},
         P::field<&F::x>(property_double("x")),
         P::field<&F::y>(property_double("y")),
         P::field<&F::width>(property_double("width")),
         P::field<&F::height>(property_double("height")),
         P::field<&F::anchor>(property_enum("anchor", gtk_anchor_type_get_type(), GTK_ANCHOR_NORTH_WEST)),
         P::field<&F::size_pixels>(property_boolean("size_pixels"))},
        [](OvCanvasWidget *holder) {
            // A negative size counts by its amount, so -30 becomes 30 and the rectangle is never
            // turned inside out.
            holder->width = std::abs(holder->width);
            holder->height = std::abs(holder->height);
            place_widget(holder);
            ov_canvas_item_request_update(holder);
        });
}

GType ov_canvas_widget_get_type()
{
    static const GType type = object_class_register<OvCanvasWidget, OvCanvasWidgetFields, OvCanvasWidgetClass>(
        "OvCanvasWidget", ov_canvas_item_get_type(), widget_class_fill);
    return type;
}
