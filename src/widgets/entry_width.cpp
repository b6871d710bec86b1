/*
 * Measures text in a widget's own font and makes an entry fit such a width; padding and border are
 * added because a size request covers the widget as a whole.
 */
#include "widgets/entry_width.h"

#include "base/own.h"

int text_width(GtkWidget *widget, const char *text)
{
    const Ref layout(gtk_widget_create_pango_layout(widget, text));
    int width;
    pango_layout_get_pixel_size(layout.get(), &width, nullptr);
    return width;
}

void entry_set_text_width(GtkWidget *entry, int width)
{
    GtkStyleContext *style = gtk_widget_get_style_context(entry);
    GtkBorder padding, border;
    gtk_style_context_get_padding(style, gtk_style_context_get_state(style), &padding);
    gtk_style_context_get_border(style, gtk_style_context_get_state(style), &border);
    // The request is only a minimum, so the entry's own demand has to shrink first.
    gtk_entry_set_width_chars(GTK_ENTRY(entry), 1);
    gtk_widget_set_size_request(entry, width + padding.left + padding.right + border.left + border.right, -1);
}
