// Writes a graph as an SVG document.

#pragma once

#include "charts/graph.h"

#include <gsf/gsf-output.h>

// `width` and `height` in points; `scale`: units in a point. False when the output refused it.
bool ovg_graph_export_to_svg(OvgGraph *graph, GsfOutput *output, double width, double height, double scale);
GType ovg_renderer_svg_get_type();
