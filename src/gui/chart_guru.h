// The window in which a chart is made or changed: it opens the guru, fills new plots from the selection, and gives the fields
// in which people pick the cells of a series.

#pragma once

#include "charts/guru.h"

struct WorkbookControlGUI;

// `graph`: what to change; null: a new one. `done` gets the finished graph.
void sheet_object_graph_guru(WorkbookControlGUI *wbcg, OvgGraph *graph, std::function<void(OvgGraph *graph)> done);

void chart_data_allocator_fill(OvgDataAllocatorIface *iface);
void chart_guru_init(); // gives charts on sheets their guru
