// The root of a chart's tree: it places the charts in a grid, registers their data, and updates what changed.

#pragma once

#include "charts/data.h"
#include "charts/styled_object.h"

#include <map>
#include <unordered_map>

struct OvgChart;

// By their texts, so that equal data is found among thousands.
using OvgDataByText = std::multimap<std::string, OvData *>;
struct OvgDataUses {
    unsigned count = 0;
    OvgDataByText::const_iterator place;
};

struct OvgGraphFields {
    Ref<OvgTheme> theme;            // the one it began with
    std::vector<OvgChart *> charts; // not owned; the newest first
    std::vector<OvData *> data;     // a reference each; the newest first
    OvgDataByText data_by_text;
    std::unordered_map<const OvData *, OvgDataUses> data_uses;
    unsigned num_cols = 0, num_rows = 0;
    Timer idle_handler; // the next update
};
struct OvgGraph : OvgOutlinedObject, OvgGraphFields {};
// Signals: "add-data" and "remove-data" (OvData *).
struct OvgGraphClass : OvgOutlinedObjectClass {
    void (*add_data)(OvgGraph *graph, OvData *data);
    void (*remove_data)(OvgGraph *graph, OvData *data);
};

G_BEGIN_DECLS

GType ovg_graph_get_type();
inline bool IS_OVG_GRAPH(const void *object)
{
    return object_is_a(object, ovg_graph_get_type());
}

OvgGraph *ovg_graph_new(); // the caller owns these two
OvgGraph *ovg_graph_dup(const OvgGraph *graph);

OvgTheme *ovg_graph_get_theme(const OvgGraph *graph);
void ovg_graph_set_theme(OvgGraph *graph, OvgTheme *theme); // changes nothing: a graph keeps its theme
unsigned ovg_graph_num_cols(const OvgGraph *graph);
unsigned ovg_graph_num_rows(const OvgGraph *graph);
bool ovg_graph_validate_chart_layout(OvgGraph *graph); // closes gaps; whether anything changed

// The objects that hold data register it. They get the object to use, with a reference: an equal one if there is one.
const std::vector<OvData *> &ovg_graph_get_data(const OvgGraph *graph);
OvData *ovg_graph_ref_data(OvgGraph *graph, OvData *data);
void ovg_graph_unref_data(OvgGraph *graph, OvData *data); // also gives back the reference; `graph` may be null

bool ovg_graph_request_update(OvgGraph *graph); // whether one was newly scheduled
// Does at once what is due. Whoever reads computed state without waiting for idle time calls it first.
void ovg_graph_force_update(OvgGraph *graph);

G_END_DECLS
