#include "support/main_loop.h"

#include <gdk/gdk.h>

void run_pending()
{
    while (g_main_context_iteration(nullptr, false))
        ;
}

static bool look()
{
    const bool found = g_main_context_iteration(nullptr, false);
    if (!found)
        g_usleep(1000);
    return found;
}

// A busy machine keeps this program from looking for a while, and the display server from telling. So it is quiet only when a look
// after that time finds nothing, and the server has nothing more to tell.
void run_until_quiet(double seconds)
{
    GdkDisplay *display = gdk_display_get_default();
    const gint64 latest = g_get_monotonic_time() + 2 * G_USEC_PER_SEC; // something may move for ever
    gint64 last_event = g_get_monotonic_time(), now = last_event;
    do {
        while (now < latest) {
            now = g_get_monotonic_time();
            if (look())
                last_event = g_get_monotonic_time();
            else if (double(now - last_event) >= seconds * G_USEC_PER_SEC)
                break;
        }
        if (display)
            gdk_display_sync(display);
    } while (now < latest && display && gdk_events_pending());
}

// The limit is for what never comes: it counts looks, because on a busy machine everything takes longer.
bool run_until(const std::function<bool()> &holds, double seconds)
{
    for (double left = seconds * 1000; !holds();)
        if (!look() && --left < 0)
            return false;
    return true;
}

void run_for(double seconds)
{
    const gint64 end = g_get_monotonic_time() + gint64(seconds * G_USEC_PER_SEC);
    while (g_get_monotonic_time() < end)
        look();
}
