// The context in which the program opens the files of its command line. It collects errors and warnings as every context of
// files does. When the work takes long, a window shows how far it is, with a second bar that counts the files.
//
// Closing that window ends the program as long as no file has begun; later it keeps the files that are left from being
// opened.

#pragma once

#include "core/io/io_context.h"

#include <gtk/gtk.h>

struct IOContextGtkFields {
    Weak<GtkWidget> window, parent;
    Weak<GtkWidget> files_bar, work_bar; // in the window; files_bar is null for a single file
    Owned<GTimer, g_timer_destroy> timer{g_timer_new()};
    unsigned files_total = 0, files_done = 0; // those done have at least begun
    // Until there is a window:
    float progress = 0;
    std::string progress_message;
    double latency = 0; // seconds that went by before anything was reported
    bool interrupted = false;
};
struct IOContextGtk : IOContext, IOContextGtkFields {};
struct IOContextGtkClass : IOContextClass {};

GType io_context_gtk_get_type();
IOContextGtk *io_context_gtk_new();

void icg_set_transient_for(IOContextGtk *icg, GtkWindow *parent); // null: none
bool icg_get_interrupted(const IOContextGtk *icg);

extern bool quadrel_no_splash; // the window never shows

// Whether work that has taken so many seconds is worth a window. `latency` of them went by before anything was reported.
bool splash_is_worth_it(double elapsed, double latency, float progress, unsigned files_done, unsigned files_total);
// A file's name, short enough for a bar.
std::string splash_file_label(const std::string &name);
