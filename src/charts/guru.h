// The chart guru: the dialog in which a person makes a chart, or changes one.
//
// It has two steps: choosing a kind of plot, which takes its data from the selection at once, and going through all that the
// chart consists of. An existing chart begins with the second. The guru works on a copy, which it hands over in the end.

#pragma once

#include "charts/dataset.h"
#include "charts/graph.h"

#include <gtk/gtk.h>

#include <functional>

// `graph`: what to change; null: a new one. `dalloc`, which may be null, provides the data. `done` gets the finished graph,
// of which it takes its own reference. The answer is the dialog, which is shown, or null.
GtkWidget *ovg_guru(OvgGraph *graph, OvgDataAllocator *dalloc, QdlCmdContext *cc, GtkWindow *toplevel,
                    std::function<void(OvgGraph *graph)> done);
OvgGraph *ovg_guru_get_graph(GtkWidget *guru); // the one that it makes or changes, until the dialog is destroyed
// What is changed from now on is something to lose.
void ovg_guru_guard(GtkWidget *guru);
