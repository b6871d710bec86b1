// The preview window: a job's pages as they will lie on paper.
//
// It is modal, because its pages are drawn from the sheets whenever they are looked at.

#pragma once

#include "print/print_job.h"

#include <gtk/gtk.h>

// Returns when the window is closed, and says whether a person then wants to print. The parent may be null.
bool print_preview_run(GtkWindow *parent, const SheetPrintJob *job);
