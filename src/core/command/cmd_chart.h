// The command that gives a chart object another chart.

#pragma once

#include "base/outcome.h"

#include <glib-object.h>

struct SheetObject;
struct WorkbookControl;

Outcome cmd_so_graph_config(WorkbookControl *wbc, SheetObject *so, GObject *new_graph, GObject *old_graph);
extern void (*cmd_so_graph_set)(SheetObject *so, GObject *graph); // the objects' floor says how
