// Draws a graph on paper, or on any other context of cairo whose unit is the point.

#pragma once

#include "charts/graph.h"

// With its top left corner at the origin.
void ovg_graph_print(OvgGraph *graph, cairo_t *cr, double width, double height);
GType ovg_renderer_print_get_type();
