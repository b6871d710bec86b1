// The button box: Desk, Docs, and the class slots with their launchers and running programs.

#pragma once

#include "panel/button.h"
#include "panel/slots.h"
#include "panel/tvl/launch.h"

#include <map>

enum PanelPlace {
    PANEL_WINDOW, // a window of its own
    PANEL_DOCKED, // in the panel's system tray
    PANEL_TRAY,   // a window of its own that also stands in for the system tray
};

// A button that is held down and whose release or window menu is still to come. It is forgotten with its button.
struct PendingPress {
    GtkWidget *button = nullptr;
    ButtonGroup *group = nullptr;
    Owned<GdkEvent, gdk_event_free> event;
    guint timer = 0;
};

struct Panel {
    GtkWidget *window = nullptr;
    GtkWidget *box = nullptr; // the places of all buttons
    GtkWidget *other = nullptr;
    Owned<GtkWidget, gtk_widget_destroy> menu; // the last that was popped up
    PendingPress press;
    Ref<TvlWindowList> windows;
    std::map<gulong, guint> arriving; // windows that appeared a moment ago, with the timers that will add them
    guint moving = 0;                 // the timer that runs until the box has its place
    Slots slots;

    Panel() = default;
    ~Panel();
    Panel(const Panel &) = delete;
};

// Loads the pictures; false when one is missing. Comes before panel_open.
bool panel_load_icons();

// Builds the box with the launchers and the windows that there are, and shows it. `geometry` may be null.
void panel_open(Panel &panel, PanelPlace place, const char *geometry);
