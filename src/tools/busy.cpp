/*
 * Directs input to an invisible widget for as long as the object lives, and shows progress at most
 * ten times a second.
 */
#include "tools/busy.h"

#include "core/io/cmd_context.h"

#include <algorithm>

Busy::Busy(WorkbookControlGUI *wbcg)
    : wbcg(wbcg), started(g_get_monotonic_time()), last(started), grabber(Ref<GtkWidget>::sink(gtk_invisible_new()))
{
    gtk_grab_add(grabber.get());
}

Busy::~Busy()
{
    gtk_grab_remove(grabber.get());
    gtk_widget_destroy(grabber.get());
    cmd_context_progress_set(QDL_CMD_CONTEXT(wbcg), 0);
}

double Busy::seconds() const
{
    return double(g_get_monotonic_time() - started) / G_USEC_PER_SEC;
}

void Busy::operator()(double done)
{
    const gint64 now = g_get_monotonic_time();
    // In microseconds: after an update at 1.00 s, a call at 1.05 s returns at once, which keeps
    // frequent calls cheap.
    if (now - started < G_USEC_PER_SEC || now - last < G_USEC_PER_SEC / 10)
        return;
    last = now;
    cmd_context_progress_set(QDL_CMD_CONTEXT(wbcg), float(std::clamp(done, 0.0, 1.0)));
    while (gtk_events_pending())
        gtk_main_iteration();
}
