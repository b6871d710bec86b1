// The events that a program has yet to look at, for whoever changes where they go or lets others come before them.

#pragma once

#include "base/own.h"

#include <gdk/gdk.h>

#include <vector>

using OwnedEvent = Owned<GdkEvent, gdk_event_free>;

inline std::vector<OwnedEvent> take_waiting_events(GdkDisplay *display)
{
    std::vector<OwnedEvent> waiting;
    while (GdkEvent *event = gdk_display_get_event(display))
        waiting.emplace_back(event);
    return waiting;
}

inline void put_events_first(GdkDisplay *display, const std::vector<OwnedEvent> &events)
{
    const std::vector<OwnedEvent> waiting = take_waiting_events(display);
    for (const auto *some : {&events, &waiting})
        for (const OwnedEvent &event : *some)
            gdk_display_put_event(display, event.get());
}

inline void event_set_window(GdkEvent *event, GdkWindow *window)
{
    g_set_object(&event->any.window, window); // a new event has none yet
}
