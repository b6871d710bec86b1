/*
 * A combo whose button shows the current colour, drawn over an icon or as a plain square, and
 * whose popup is a colour palette. The palette holds the colour; the setters and getters here pass
 * through to it, and its signals are sent on as the combo's own. The button exists from
 * construction, but the palette only once ov_combo_color_new has made it, so combos must be
 * created there.
 */
#include "widgets/color_combo.h"

#include "core/format/style_color.h"
#include "widgets/gdk_color.h"

// ---- The shown colour

constexpr int PLAIN_SIZE = 20;

static gboolean draw_color(GtkWidget *image, cairo_t *cr, OvComboColor *combo)
{
    int width = PLAIN_SIZE, height = PLAIN_SIZE, strip = PLAIN_SIZE;
    if (combo->preview_is_icon) {
        int size;
        g_object_get(image, "icon-size", &size, nullptr);
        gtk_icon_size_lookup(GtkIconSize(size), &width, &height);
        // The strip covers the lowest quarter of the icon. With a 16 pixel icon in a 24 by 24
        // allocation it is 4 high, x is 4 and y is (24 + 16) / 2 - 4 = 16, so it ends at 20 like
        // the icon. Without an icon it fills the whole square of 20.
        strip = height / 4;
    }
    const int x = (gtk_widget_get_allocated_width(image) - width) / 2;
    const int y = (gtk_widget_get_allocated_height(image) + height) / 2 - strip;
    const OvColor color = combo->palette->current_color;
    cairo_rectangle(cr, x, y, width, strip);
    ov_color_set_source(color, cr);
    cairo_fill(cr);
    GdkRGBA frame; // dark in a light theme; faint, but for a colour that is hardly to be seen itself
    gtk_style_context_get_color(gtk_widget_get_style_context(image), gtk_widget_get_state_flags(image), &frame);
    // A colour with alpha 0xff gets a faint frame; one with alpha 0 keeps the full text colour, so
    // that the empty area can be seen.
    if (ov_color_alpha(color) > 0x7f)
        frame.alpha = 0.25;
    gdk_cairo_set_source_rgba(cr, &frame);
    cairo_set_line_width(cr, 1);
    // Moved by half a pixel, since cairo centres a line on its path; the one pixel line then fills
    // whole pixels inside the strip.
    cairo_rectangle(cr, x + 0.5, y + 0.5, width - 1, strip - 1);
    cairo_stroke(cr);
    return false;
}

// ---- Choosing

static void color_changed(OvColorPalette *, OvColor color, gboolean is_custom, gboolean by_user, gboolean is_default,
                          OvComboColor *combo)
{
    const auto kept = Ref<OvComboColor>::share(combo); // whoever is told may destroy the combo
    gtk_widget_queue_draw(combo->preview_image);
    g_signal_emit_by_name(combo, "color_changed", color, is_custom, by_user, is_default);
    ov_combo_box_popup_hide(combo);
}

// The dialog stands over the window of the combo, and can be used also when that one lets no other be.
static void display_custom_dialog(OvColorPalette *, GtkWindow *dialog, OvComboColor *combo)
{
    ov_combo_box_popup_hide(combo);
    GtkWidget *window = gtk_widget_get_toplevel(GTK_WIDGET(combo));
    // gtk_widget_get_toplevel returns the topmost widget even when that isn't a window, as for a
    // combo not yet placed in one.
    if (GTK_IS_WINDOW(window)) {
        gtk_window_set_transient_for(dialog, GTK_WINDOW(window));
        gtk_window_set_modal(dialog, gtk_window_get_modal(GTK_WINDOW(window)));
    }
    g_signal_emit_by_name(combo, "display-custom-dialog", dialog);
}

static void preview_clicked(GtkWidget *, OvComboColor *combo)
{
    // A toggle button also sends "clicked" when its state is set by code; such clicks must not
    // choose or open anything.
    if (_ov_combo_is_updating(combo))
        return;
    if (!combo->instant_apply) {
        ov_combo_box_popup_display(combo);
        return;
    }
    const OvColorPalette *palette = combo->palette;
    const auto kept = Ref<OvComboColor>::share(combo);
    // Reported as the user's choice although the colour stays the same, so that listeners apply it
    // again.
    g_signal_emit_by_name(combo, "color_changed", palette->current_color, palette->current_is_custom, true,
                          palette->current_is_default);
    ov_combo_box_popup_hide(combo);
}

// ---- The class

static void constructed(GObject *object)
{
    object_parent_class<OvComboColor, GObjectClass>()->constructed(object);
    auto *combo = reinterpret_cast<OvComboColor *>(object);
    combo->preview_button = gtk_toggle_button_new();
    combo->preview_image = gtk_image_new();
    gtk_container_add(GTK_CONTAINER(combo->preview_button), combo->preview_image);
    g_signal_connect(combo->preview_button, "clicked", G_CALLBACK(preview_clicked), combo);
    // Connected after the default handler, so the colour is painted on top of the icon.
    g_signal_connect_after(combo->preview_image, "draw", G_CALLBACK(draw_color), combo);
    gtk_widget_show_all(combo->preview_button);
}

GType ov_combo_color_get_type()
{
    static const GType type = object_class_register<OvComboColor, OvComboColorFields, OvComboColorClass>(
        "OvComboColor", ov_combo_box_get_type(), [](OvComboColorClass *klass) {
            G_OBJECT_CLASS(klass)->constructed = constructed;
            klass->set_title = [](OvComboBox *combo, const char *title) {
                ov_color_palette_set_title(static_cast<OvComboColor *>(combo)->palette, title);
            };
            color_chooser_signals(klass);
        });
    return type;
}

GtkWidget *ov_combo_color_new(const char *icon_name, const char *no_color_label, OvColor default_color,
                              OvColorGroup *group)
{
    auto *combo = static_cast<OvComboColor *>(g_object_new(ov_combo_color_get_type(), nullptr));
    combo->preview_is_icon = icon_name;
    if (icon_name)
        gtk_image_set_from_icon_name(GTK_IMAGE(combo->preview_image), icon_name, GTK_ICON_SIZE_BUTTON);
    else
        gtk_widget_set_size_request(combo->preview_image, PLAIN_SIZE, PLAIN_SIZE);
    GtkWidget *palette = ov_color_palette_new(no_color_label, default_color, group);
    combo->palette = reinterpret_cast<OvColorPalette *>(palette);
    g_signal_connect(palette, "color_changed", G_CALLBACK(color_changed), combo);
    g_signal_connect(palette, "display-custom-dialog", G_CALLBACK(display_custom_dialog), combo);
    ov_combo_box_construct(combo, combo->preview_button, palette);
    return GTK_WIDGET(combo);
}

OvColor ov_combo_color_get_color(const OvComboColor *combo, bool *is_default)
{
    g_return_val_if_fail(IS_OV_COMBO_COLOR(combo), OV_COLOR_BLACK);
    return ov_color_palette_get_current_color(combo->palette, is_default, nullptr);
}

StyleColor *ov_combo_color_get_style_color(const OvComboColor *combo)
{
    const OvColor color = ov_combo_color_get_color(combo, nullptr);
    // Tests the highest bit of the lowest byte: a value ending in 0xff or 0x80 gives a StyleColor,
    // one ending in 0x7f or 0x00 gives null.
    return color & 0x80 ? style_color_new_ov(color) : nullptr;
}

void ov_combo_color_set_color(OvComboColor *combo, OvColor color)
{
    g_return_if_fail(IS_OV_COMBO_COLOR(combo));
    // The combo stores nothing itself: the palette's "color_changed" brings about the redrawing,
    // the combo's own signal and the closing of the popup.
    ov_color_palette_set_current_color(combo->palette, color);
}

void ov_combo_color_set_color_gdk(OvComboColor *combo, const GdkColor *color)
{
    g_return_if_fail(IS_OV_COMBO_COLOR(combo));
    if (color)
        ov_combo_color_set_color(combo, ov_color_from_gdk(*color));
    else
        ov_combo_color_set_color_to_default(combo);
}

void ov_combo_color_set_color_to_default(OvComboColor *combo)
{
    g_return_if_fail(IS_OV_COMBO_COLOR(combo));
    ov_color_palette_set_color_to_default(combo->palette);
}

void ov_combo_color_set_instant_apply(OvComboColor *combo, bool instant_apply)
{
    g_return_if_fail(IS_OV_COMBO_COLOR(combo));
    // Read at the next click on the preview, so it can be switched at any time.
    combo->instant_apply = instant_apply;
}

void ov_combo_color_set_allow_alpha(OvComboColor *combo, bool allow_alpha)
{
    g_return_if_fail(IS_OV_COMBO_COLOR(combo));
    ov_color_palette_set_allow_alpha(combo->palette, allow_alpha);
}
