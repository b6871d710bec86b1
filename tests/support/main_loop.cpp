#include "support/main_loop.h"

#include <glib.h>

void run_pending()
{
    while (g_main_context_iteration(nullptr, false))
        ;
}

void run_until_quiet(double seconds)
{
    const gint64 latest = g_get_monotonic_time() + 2 * G_USEC_PER_SEC; // something may move for ever
    gint64 last_event = g_get_monotonic_time(), now = last_event;
    for (; double(now - last_event) < seconds * G_USEC_PER_SEC && now < latest; now = g_get_monotonic_time())
        if (g_main_context_iteration(nullptr, false))
            last_event = g_get_monotonic_time();
        else
            g_usleep(1000);
}

bool run_until(const std::function<bool()> &holds, double seconds)
{
    const gint64 latest = g_get_monotonic_time() + gint64(seconds * G_USEC_PER_SEC);
    while (!holds()) {
        if (g_get_monotonic_time() > latest)
            return false;
        if (!g_main_context_iteration(nullptr, false))
            g_usleep(1000);
    }
    return true;
}

void run_for(double seconds)
{
    run_until([] { return false; }, seconds);
}
