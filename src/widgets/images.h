// Images from the program's folder of icons, images made to fit, and pointer shapes.

#pragma once

#include "base/own.h"

#include <gtk/gtk.h>

#include <string>

std::string quadrel_icondir(const char *name); // in the program's folder of icons, or anywhere

// Null when the file can't be read.
GtkWidget *quadrel_load_image(const char *name);                     // shown
Ref<GdkPixbuf> quadrel_load_pixbuf(const char *name, int scale = 1); // for a screen of that scale

Ref<GdkPixbuf> qdl_pixbuf_tile(const GdkPixbuf *tile, int width, int height); // copies of it, centred

// The picture itself when it fits, otherwise as large as fits, at least one pixel on each side.
Ref<GdkPixbuf> qdl_pixbuf_intelligent_scale(GdkPixbuf *picture, int width, int height);

// Widgets that aren't realized have no pointer.
void qdl_widget_set_cursor(GtkWidget *widget, GdkCursor *cursor); // null: the parent's
void qdl_widget_set_cursor_type(GtkWidget *widget, GdkCursorType type);
Ref<GdkCursor> qdl_fat_cross_cursor(GdkDisplay *display); // the grid's own
