/*
 * Keeps the registry of the data in use, the one pending update, and the grid cells of the charts.
 * Holders pass data through ovg_graph_ref_data, which swaps it for an equal registered object, and
 * give it back through ovg_graph_unref_data; the list, the text index and the use counts must
 * agree on what is registered. Update requests collect in one idle handler, which
 * ovg_graph_force_update can run early. Adding, removing or reordering charts rewrites their
 * cells.
 */
#include "charts/graph.h"

#include "base/property.h"
#include "charts/chart.h"
#include "charts/label.h"
#include "charts/persist.h"
#include "charts/theme.h"
#include "charts/view.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <tuple>

static guint add_data_signal, remove_data_signal;

OvgGraph *ovg_graph_new()
{
    return static_cast<OvgGraph *>(g_object_new(ovg_graph_get_type(), nullptr));
}

OvgGraph *ovg_graph_dup(const OvgGraph *graph)
{
    return static_cast<OvgGraph *>(ovg_object_dup(graph, nullptr));
}

OvgTheme *ovg_graph_get_theme(const OvgGraph *graph)
{
    g_return_val_if_fail(IS_OVG_GRAPH(graph), nullptr);
    return graph->theme.get();
}

void ovg_graph_set_theme(OvgGraph *graph, OvgTheme *theme)
{
    g_return_if_fail(IS_OVG_GRAPH(graph));
    g_return_if_fail(IS_OVG_THEME(theme));
}

// ---- Data

const std::vector<OvData *> &ovg_graph_get_data(const OvgGraph *graph)
{
    // This is the live list, so registering or dropping data while going through it invalidates
    // the iterators.
    return graph->data;
}

OvData *ovg_graph_ref_data(OvgGraph *graph, OvData *data)
{
    g_return_val_if_fail(IS_OVG_GRAPH(graph), nullptr);
    if (!data)
        return nullptr;
    if (!graph->data_uses.contains(data)) {
        // The text only narrows the search: different data can share one, so ov_data_eq decides
        // among the entries found.
        const auto [first, last] = graph->data_by_text.equal_range(ov_data_as_str(data));
        const auto equal =
            std::find_if(first, last, [data](const auto &known) { return ov_data_eq(data, known.second); });
        if (equal != last)
            data = equal->second;
        else {
            // Handlers run before the data is in the list, so ovg_graph_get_data does not show it
            // to them yet.
            g_signal_emit(graph, add_data_signal, 0, data);
            graph->data.insert(graph->data.begin(), static_cast<OvData *>(g_object_ref(data)));
            // The entry's place is kept because several entries may share a text, and
            // unregistering must erase just this one. The count is 0 here and raised below.
            graph->data_uses[data].place = graph->data_by_text.emplace(ov_data_as_str(data), data);
        }
    }
    // Two holders of equal data bring the count to 2. The graph has a single reference of its own,
    // and each holder gets another.
    ++graph->data_uses[data].count;
    return static_cast<OvData *>(g_object_ref(data));
}

void ovg_graph_unref_data(OvgGraph *graph, OvData *data)
{
    if (!data)
        return;
    // Takes over the caller's reference and drops it on every return; it also keeps the data alive
    // through the signal and the g_object_unref below.
    const Ref held(data);
    if (!graph || graph->data.empty())
        return;
    const auto uses = graph->data_uses.find(data);
    g_return_if_fail(uses != graph->data_uses.end());
    if (--uses->second.count > 0)
        return;
    graph->data_by_text.erase(uses->second.place);
    graph->data_uses.erase(uses);
    // Unlike on adding, the data is still in the list while the handlers run.
    g_signal_emit(graph, remove_data_signal, 0, data);
    std::erase(graph->data, data);
    g_object_unref(data);
}

// ---- Updates

// High enough to come before redraws.
static const int update_priority = G_PRIORITY_HIGH_IDLE;

static gboolean update_at_idle(void *data)
{
    auto *graph = static_cast<OvgGraph *>(data);
    // Cleared before the update, so that a request made during it schedules another pass instead
    // of being turned away as already pending.
    graph->idle_handler = {};
    ovg_object_update(graph);
    return G_SOURCE_REMOVE;
}

bool ovg_graph_request_update(OvgGraph *graph)
{
    g_return_val_if_fail(IS_OVG_GRAPH(graph), false);
    if (graph->idle_handler)
        return false;
    graph->idle_handler = Timer::idle(update_at_idle, graph, update_priority);
    return true;
}

// Repeats as long as a pass has requested another. The limit of 10 stops objects that keep
// requesting updates from blocking the program; what is still pending then waits for idle time.
void ovg_graph_force_update(OvgGraph *graph)
{
    g_return_if_fail(IS_OVG_GRAPH(graph));
    // Axes are updated before the plots whose ranges they show, so that one pass may lead to another.
    for (int passes = 0; graph->idle_handler && passes < 10; ++passes)
        update_at_idle(graph);
}

// ---- The grid of charts

unsigned ovg_graph_num_cols(const OvgGraph *graph)
{
    g_return_val_if_fail(IS_OVG_GRAPH(graph), 1);
    return graph->num_cols;
}

unsigned ovg_graph_num_rows(const OvgGraph *graph)
{
    g_return_val_if_fail(IS_OVG_GRAPH(graph), 1);
    return graph->num_rows;
}

// Closes the gaps in one direction; gives how many columns or rows there are then.
static unsigned close_gaps(std::vector<OvgChart *> charts, unsigned OvgChartFields::*start,
                           unsigned OvgChartFields::*length, bool *moved)
{
    // The vector is a copy, so sorting it by position leaves the newest-first order of the graph's
    // own list alone.
    std::ranges::sort(charts, {}, start);
    unsigned end = 0, closed = 0; // of what is covered so far, and how much was missing
    for (OvgChart *chart : charts) {
        const unsigned first = chart->*start;
        // Positions are compared as they were before the shift. With charts at 1 (length 1) and 4
        // (length 2), closed becomes 1 and then 3, the starts become 0 and 1, and 6 - 3 = 3 is
        // returned. The test keeps the unsigned difference from wrapping where charts overlap.
        closed += first > end ? first - end : 0;
        end = std::max(end, first + chart->*length);
        chart->*start -= closed;
    }
    *moved |= closed > 0;
    return end - closed;
}

bool ovg_graph_validate_chart_layout(OvgGraph *graph)
{
    g_return_val_if_fail(IS_OVG_GRAPH(graph), false);
    bool changed = false;
    const unsigned cols = close_gaps(graph->charts, &OvgChartFields::x, &OvgChartFields::cols, &changed);
    const unsigned rows = close_gaps(graph->charts, &OvgChartFields::y, &OvgChartFields::rows, &changed);
    // The size can change though no chart moves, as when the only chart in the last row is
    // removed.
    changed |= cols != graph->num_cols || rows != graph->num_rows;
    graph->num_cols = cols;
    graph->num_rows = rows;
    if (changed)
        ovg_object_emit_changed(graph, true);
    return changed;
}

// Charts that change places in the tree change them on the page.
static void children_reordered(OvgObject *obj)
{
    auto *graph = static_cast<OvgGraph *>(obj);
    // Comparing y before x sorts the places row by row. The size belongs to the place, not to the
    // chart.
    const auto place = [](const OvgChart *chart) { return std::tuple(chart->y, chart->x, chart->rows, chart->cols); };
    std::vector<decltype(place(nullptr))> places;
    std::vector<OvgChart *> charts;
    for (OvgObject *child : graph->children)
        if (IS_OVG_CHART(child)) {
            charts.push_back(static_cast<OvgChart *>(child));
            places.push_back(place(charts.back()));
        }
    std::ranges::sort(places);
    // The first chart in the tree gets the first place: if A has row 0 and B row 1, moving B
    // before A gives B row 0 and A row 1.
    for (size_t i = 0; i < charts.size(); ++i)
        std::tie(charts[i]->y, charts[i]->x, charts[i]->rows, charts[i]->cols) = places[i];
    // The list runs opposite to the tree, in keeping with the insertion at the front when a chart
    // is added.
    graph->charts.assign(charts.rbegin(), charts.rend());
}

// ---- The class

static const OvgObjectRole roles[] = {
    {.id = N_("Chart"),
     .child_type = "OvgChart",
     .priority = 0,
     .allowed_positions = OVG_POS_SPECIAL,
     .initial_position = OVG_POS_SPECIAL,
     .naming_rule = OVG_NAMING_BY_ROLE,
     .post_add =
         [](OvgObject *parent, OvgObject *child) {
             auto *graph = static_cast<OvgGraph *>(parent);
             auto *chart = static_cast<OvgChart *>(child);
             graph->charts.insert(graph->charts.begin(), chart);
             chart->y = graph->num_rows++; // below the others, where it leaves no gap
             chart->cols = chart->rows = 1;
             graph->num_cols = std::max(graph->num_cols, 1u);
             ovg_object_emit_changed(graph, true);
         },
     .pre_remove =
         [](OvgObject *parent, OvgObject *child) {
             auto *graph = static_cast<OvgGraph *>(parent);
             // Taken out first, so that the cells it leaves count as a gap when the layout is
             // checked.
             std::erase(graph->charts, static_cast<OvgChart *>(child));
             ovg_graph_validate_chart_layout(graph);
         }},
    {.id = N_("Title"),
     .child_type = "OvgLabel",
     .priority = 0,
     .allowed_positions = OVG_POS_COMPASS,
     .initial_position = OVG_POS_NORTH | OVG_POS_ALIGN_CENTER,
     .naming_rule = OVG_NAMING_BY_ROLE},
};

static void end(OvgGraph *graph)
{
    // The handler holds a bare pointer to the graph, so it must not run once the graph is gone.
    graph->idle_handler.stop();
    for (OvData *data : graph->data)
        g_object_unref(data);
}

static void fill_class(OvgGraphClass *klass)
{
    klass->constructed = [](GObject *object) {
        auto *graph = static_cast<OvgGraph *>(object);
        graph->theme = Ref<OvgTheme>::share(ovg_theme_lookup(nullptr));
        graph->given_name = _("Graph");
        ovg_theme_fillin_style(graph->theme.get(), graph->style.get(), graph, 0, true);
        ovg_styled_object_apply_theme(graph, graph->style.get());
    };
    klass->view_type = ovg_graph_view_get_type();
    klass->children_reordered = children_reordered;
    klass->type_name = [](const OvgObject *) { return N_("Graph"); };
    ovg_object_register_roles(klass, roles, std::size(roles));

    // The slot is the offset of a handler in the class struct. With G_SIGNAL_RUN_LAST, a handler
    // set there runs after those connected in the ordinary way.
    const auto signal = [klass](const char *name, size_t slot) {
        return g_signal_new(name, G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, guint(slot), nullptr, nullptr, nullptr,
                            G_TYPE_NONE, 1, ov_data_get_type());
    };
    add_data_signal = signal("add-data", offsetof(OvgGraphClass, add_data));
    remove_data_signal = signal("remove-data", offsetof(OvgGraphClass, remove_data));

    object_class_properties<OvgGraph>(
        klass,
        {{property_object("theme", ovg_theme_get_type()),
          [](OvgGraph *graph, const GValue *value) {
              ovg_graph_set_theme(graph, static_cast<OvgTheme *>(g_value_get_object(value)));
          },
          [](OvgGraph *graph, GValue *value) { g_value_set_object(value, graph->theme.get()); }},
         {persistent(g_param_spec_string("theme-name", nullptr, nullptr, "default", GParamFlags(0))),
          [](OvgGraph *graph, const GValue *value) {
              ovg_graph_set_theme(graph, ovg_theme_lookup(g_value_get_string(value)));
          },
          [](OvgGraph *graph, GValue *value) { g_value_set_string(value, ovg_theme_get_name(graph->theme.get())); }}});
}

GType ovg_graph_get_type()
{
    static const GType type = object_class_register<OvgGraph, OvgGraphFields, OvgGraphClass>(
        "OvgGraph", ovg_outlined_object_get_type(), fill_class, end);
    return type;
}
