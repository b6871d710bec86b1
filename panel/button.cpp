/*
 * Draws a button as one widget in three layers: the ground, the picture and the label. The state
 * lies in the fields of PanelButton; panel_button_show and panel_button_set_pressed change it and
 * ask for a redraw, and draw only reads it. Clicks aren't handled here: make_button just lets the
 * widget receive them, and the pressed look changes only when panel_button_set_pressed is called.
 */
#include "panel/button.h"

#include "base/object.h"
#include "panel/tvl/application.h"

static constexpr int picture_height = 24, picture_top = 4, label_top = 30;

static gboolean draw(GtkWidget *widget, cairo_t *cr)
{
    const auto *button = reinterpret_cast<PanelButton *>(widget);
    const char *ground =
        button->yellow ? (button->pressed ? "yellow-down" : "yellow-up") : (button->pressed ? "blue-down" : "blue-up");
    gdk_cairo_set_source_pixbuf(cr, tvl_find_icon(ground), 0, 0);
    cairo_paint(cr);

    // A picture 24 wide starts at (64 - 24) / 2 = 20; one wider than the button gets a negative
    // start and loses both edges.
    gdk_cairo_set_source_pixbuf(cr, button->picture.get(),
                                (button_width - gdk_pixbuf_get_width(button->picture.get())) / 2, picture_top);
    cairo_paint(cr);

    const Ref layout(gtk_widget_create_pango_layout(widget, button->label.c_str()));
    // Pango counts in units of 1/PANGO_SCALE pixel. Without a width it could neither centre the
    // label nor shorten it.
    pango_layout_set_width(layout.get(), button_width * PANGO_SCALE);
    pango_layout_set_alignment(layout.get(), PANGO_ALIGN_CENTER);
    pango_layout_set_ellipsize(layout.get(), PANGO_ELLIPSIZE_END);
    pango_layout_set_single_paragraph_mode(layout.get(), true);
    gtk_render_layout(gtk_widget_get_style_context(widget), cr, 0, label_top, layout.get());
    // False lets other handlers of the draw signal run.
    return false;
}

static GType panel_button_get_type()
{
    // GObject takes a type name only once, so the static keeps the registration to the first call.
    static const GType type = object_class_register<PanelButton, PanelButtonFields, PanelButtonClass>(
        "PanelButton", GTK_TYPE_DRAWING_AREA, [](PanelButtonClass *klass) { GTK_WIDGET_CLASS(klass)->draw = draw; });
    return type;
}

GtkWidget *make_button(const char *label, GdkPixbuf *icon, bool yellow)
{
    auto *button = static_cast<PanelButton *>(g_object_new(panel_button_get_type(), nullptr));
    button->yellow = yellow;
    auto *widget = reinterpret_cast<GtkWidget *>(button);
    // A new button has no picture yet and draw measures one, so the icon must not be null here.
    panel_button_show(widget, label, icon);
    gtk_widget_set_size_request(widget, button_width, button_height);
    // A drawing area gets no mouse button events unless it asks for them.
    gtk_widget_add_events(widget, GDK_BUTTON_PRESS_MASK | GDK_BUTTON_RELEASE_MASK);
    return widget;
}

void panel_button_show(GtkWidget *widget, const std::string &label, GdkPixbuf *icon)
{
    auto *button = reinterpret_cast<PanelButton *>(widget);
    // Scaling is done again only for another pixbuf object; a changed label alone keeps the
    // picture.
    if (button->icon.get() != icon) {
        button->icon = Ref<GdkPixbuf>::share(icon);
        // The proportions are kept: an icon of 48 by 32 becomes 24 * 48 / 32 = 36 wide. A very
        // narrow one could round down to 0, which can't be scaled to, hence at least 1.
        const int width = picture_height * gdk_pixbuf_get_width(icon) / gdk_pixbuf_get_height(icon);
        button->picture = Ref(gdk_pixbuf_scale_simple(icon, std::max(width, 1), picture_height, GDK_INTERP_BILINEAR));
    }
    button->label = label;
    gtk_widget_queue_draw(widget);
}

void panel_button_set_pressed(GtkWidget *button, bool pressed)
{
    reinterpret_cast<PanelButton *>(button)->pressed = pressed;
    gtk_widget_queue_draw(button);
}

void panel_button_destroy(GtkWidget *button)
{
    gtk_widget_destroy(button);
}
