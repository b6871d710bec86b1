// A chart on a sheet. It keeps the chart's data attached to the sheet on which it lies, and tells the chart its size.

#pragma once

#include "charts/graph.h"
#include "charts/renderer_pixbuf.h"
#include "core/sheet/sheet_object.h"
#include "objects/chart_data.h"

struct SheetObjectGraphFields {
    Ref<OvgGraph> graph;               // null only when a file had none
    Ref<OvgRendererPixbuf> renderer;   // of all its views
    std::optional<AttachedGraph> data; // while it lies on a sheet, or waits for its place there
};
struct SheetObjectGraph : SheetObject, SheetObjectGraphFields {};
struct SheetObjectGraphClass : SheetObjectClass {};

GType sheet_object_graph_get_type();
inline bool IS_SHEET_OBJECT_GRAPH(const void *object)
{
    return object_is_a(object, sheet_object_graph_get_type());
}

SheetObject *sheet_object_graph_new(OvgGraph *graph); // the caller owns it; null: an empty chart
OvgGraph *sheet_object_graph_get_ovg(const SheetObject *so);
void sheet_object_graph_set_ovg(SheetObject *so, OvgGraph *graph); // null: an empty one

// Opens the guru for the object's chart. The window's floor fills it in.
extern void (*sheet_object_graph_edit)(SheetObject *so, SheetControl *sc);

void sheet_object_graph_init();
