// The panel's system tray.

#pragma once

#include <gtk/gtk.h>

// Docks a realised plug into the tray: at once, or as soon as there is one.
void tvl_system_tray_dock(GtkWidget *plug);

// Takes the place of a tray that embeds nothing: it reports each request to dock on standard error. Does nothing when
// there is a tray already.
void tvl_system_tray_own(GtkWidget *window);
