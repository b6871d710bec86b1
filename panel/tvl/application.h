// The start of a panel program, and its pictures.

#pragma once

#include <gtk/gtk.h>

#include <vector>

// Starts the toolkit. False when there is no X display.
bool tvl_application_init(int *argc, char ***argv);

struct TvlIcon {
    const char *name;
    const char *file; // below the data directory's icons/, without ".png"
};

// Loads a table of pictures. False when one of them can't be loaded. A picture that the data directory lacks comes from
// the program itself.
bool tvl_load_icons(const std::vector<TvlIcon> &icons);

// A loaded picture, owned by the table; null when there is none of that name.
GdkPixbuf *tvl_find_icon(const char *name);
