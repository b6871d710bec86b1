// What a chart over a full column costs: a line through 65,536 values, drawn anew after a recalculation of any of them. With
// X values in no order it crosses the whole chart from each point to the next.

#include "charts/chart.h"
#include "charts/charts.h"
#include "charts/persist.h"
#include "charts/renderer_pixbuf.h"
#include "charts/series.h"
#include "core/start.h"

#include <benchmark/benchmark.h>

#include <cmath>

extern "C" void plugin_init(); // of the module with the plots, which is built into this program

static void start_once()
{
    static bool started;
    if (std::exchange(started, true))
        return;
    charts_enter();
    qdl_common_init(true);
    plugin_init();
}

static void draw_a_full_column(benchmark::State &state)
{
    start_once();
    std::vector<double> values(65536);
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = std::sin(double(i) / 3000) * 100 + double(i * 7919 % 101);

    const Ref graph(ovg_graph_new());
    OvgObject *chart = ovg_object_add_by_name(graph.get(), "Chart", nullptr);
    auto *plot = reinterpret_cast<OvgPlot *>(ovg_instance_of("OvgXYPlot", ovg_plot_get_type()));
    g_object_set(plot, "default-style-has-markers", FALSE, nullptr);
    ovg_object_add_by_name(chart, "Plot", plot);
    OvData *data = ov_data_vector_val_new(values.data(), unsigned(values.size()));
    OvgSeries *series = ovg_plot_new_series(plot);
    std::vector<double> places(values.size());
    for (size_t i = 0; i < places.size(); ++i)
        places[i] = double(i * 7919 % 65537);
    if (state.range(0))
        ovg_series_set_dim(series, 0, ov_data_vector_val_new(places.data(), unsigned(places.size())));
    ovg_series_set_dim(series, 1, data);

    const Ref renderer(ovg_renderer_pixbuf_new(graph.get()));
    for (auto _ : state) {
        for (int changes = 0; changes < 100; ++changes)
            ov_data_emit_changed(data);
        ovg_graph_force_update(graph.get());
        if (!ovg_renderer_pixbuf_update(renderer.get(), 800, 500, 1))
            state.SkipWithError("nothing was drawn");
    }
}

BENCHMARK(draw_a_full_column)->ArgName("tangled")->Arg(false)->Arg(true)->Unit(benchmark::kMillisecond);
