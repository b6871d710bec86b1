/*
 * Draws a graph of one chart and one stub plot on a page of 200 by 100 and looks for a path in the
 * text that the stub renderer returns.
 */
#include "charts/chart.h"
#include "charts/series.h"
#include "support/stub_renderer.h"
#include "support/test_book.h"

#include <gmock/gmock.h>

static OvgPlot *add_plot(OvgChart *chart)
{
    return static_cast<OvgPlot *>(
        ovg_object_add_by_name(chart, "Plot", static_cast<OvgObject *>(g_object_new(stub_plot_get_type(), nullptr))));
}

TEST(Graph, IsLaidOutAndDrawn)
{
    core_start();
    const Ref graph(ovg_graph_new());
    auto *chart = static_cast<OvgChart *>(ovg_object_add_by_name(graph.get(), "Chart", nullptr));
    OvgPlot *plot = add_plot(chart);
    // Static, so that the numbers outlive the graph, whose data reads them in place.
    static const double values[] = {0, 10, 5};
    ovg_series_set_dim(ovg_plot_new_series(plot), 1, ov_data_vector_val_new(values, 3));
    const Ref renderer = stub_renderer(graph.get());
    EXPECT_THAT(stub_draw(renderer.get(), 200, 100), testing::HasSubstr("\npath 7.56661,92.4334 "));
}
