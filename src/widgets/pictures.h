// The program's own pictures: those that pointers, pickers and previews ask for by name. They are drawn when they are
// needed, from a few strokes each. What stands on buttons and in menus are icons: stock_image.h.

#pragma once

#include <gtk/gtk.h>

#include <string>

// A picture by its name; null for a name that there isn't. It stays with this module. `scale`: how many pixels it has in the
// place of one, for screens of that scale.
GdkPixbuf *qdl_app_get_pixbuf(const char *name, int scale = 1);
void pictures_shutdown();

// Draws strokes into a square of that many pixels. The words, with their numbers on a square of 24 units:
//     ink blue light green red yellow grey white        the colour of what follows
//     w N, dash, solid                                  the width of lines, dotted or not
//     box X Y W H, frame X Y W H, disc X Y R, ring X Y R
//     line X Y X Y ..., poly X Y X Y ...                open, or filled
//     text X Y SIZE WORD                                with its bottom left corner there
//     use NAME                                          a drawing that several share
GdkPixbuf *strokes_draw(const std::string &strokes, int size);
