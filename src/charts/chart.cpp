/*
 * Keeps a chart's place in its graph, its plots, axes and grid, and the number of its elements.
 * The table of roles ties this together: its callbacks run as children come and go, and keep the
 * lists of plots and axes and the pointer to the grid in step with the children. The first plot
 * decides which types of axes the chart has, so a change among the plots can add or drop axes and
 * the grid. The number of elements is counted when it is asked for and marked as outdated when the
 * plots change.
 */
#include "charts/chart.h"

#include "base/property.h"
#include "charts/axis.h"
#include "charts/graph.h"
#include "charts/grid.h"
#include "charts/view.h"

#include <glib/gi18n-lib.h>

static OvgChart *chart_of(const OvgObject *obj)
{
    return static_cast<OvgChart *>(const_cast<OvgObject *>(obj));
}

// ---- Place

bool ovg_chart_get_position(const OvgChart *chart, unsigned *x, unsigned *y, unsigned *cols, unsigned *rows)
{
    g_return_val_if_fail(IS_OVG_CHART(chart), false);
    // Without columns or rows the chart has no place of its own, and the results stay untouched.
    if (chart->cols == 0 || chart->rows == 0)
        return false;
    const auto leave = [](unsigned *result, unsigned value) {
        if (result)
            *result = value;
    };
    leave(x, chart->x);
    leave(y, chart->y);
    leave(cols, chart->cols);
    leave(rows, chart->rows);
    return true;
}

void ovg_chart_set_position(OvgChart *chart, unsigned x, unsigned y, unsigned cols, unsigned rows)
{
    g_return_if_fail(IS_OVG_CHART(chart));
    // Setting the same place again neither checks the layout nor reports a change.
    if (chart->x == x && chart->y == y && chart->cols == cols && chart->rows == rows)
        return;
    chart->x = x;
    chart->y = y;
    chart->cols = cols;
    chart->rows = rows;
    if (OvgGraph *graph = ovg_object_get_graph(chart))
        ovg_graph_validate_chart_layout(graph);
    ovg_object_emit_changed(chart, true);
}

// ---- Elements

void ovg_chart_get_cardinality(OvgChart *chart, unsigned *full, unsigned *visible)
{
    g_return_if_fail(IS_OVG_CHART(chart));
    if (!chart->cardinality_valid) {
        // Each plot numbers its elements from the sum of those before it, so that no two have the same colours.
        chart->cardinality_valid = true;
        chart->full_cardinality = chart->visible_cardinality = 0;
        for (OvgPlot *plot : chart->plots) {
            unsigned plot_full = 0, plot_visible = 0;
            // A plot must count again if its numbers no longer start where those before it end.
            // With plots of 3 and 2 elements the second starts at 3; if the first grows to 4, the
            // second is outdated too, though its own data is the same.
            if (plot->index_num != chart->full_cardinality)
                plot->cardinality_valid = false;
            ovg_plot_get_cardinality(plot, &plot_full, &plot_visible);
            chart->full_cardinality += plot_full;
            chart->visible_cardinality += plot_visible;
        }
    }
    if (full)
        *full = chart->full_cardinality;
    if (visible)
        *visible = chart->visible_cardinality;
}

void ovg_chart_request_cardinality_update(OvgChart *chart)
{
    g_return_if_fail(IS_OVG_CHART(chart));
    // Only the first call after a count requests an update; further ones find the flag already
    // cleared.
    if (std::exchange(chart->cardinality_valid, false))
        ovg_object_request_update(chart);
}

void ovg_chart_foreach_elem(OvgChart *chart, bool only_visible, const OvgElemFunc &func)
{
    g_return_if_fail(IS_OVG_CHART(chart));
    // The plots must have been counted before, or their elements could still carry old numbers. A
    // plot that answers false ends the walk for those behind it too.
    g_return_if_fail(chart->cardinality_valid);
    for (OvgPlot *plot : chart->plots)
        if (!ovg_plot_foreach_elem(plot, only_visible, func))
            return;
}

// Legends are told when there are more or fewer elements than they were last told of.
static void update(OvgObject *obj)
{
    OvgChart *chart = chart_of(obj);
    unsigned full, visible;
    ovg_chart_get_cardinality(chart, &full, &visible);
    if (chart->notified_full == full && chart->notified_visible == visible)
        return;
    chart->notified_full = full;
    chart->notified_visible = visible;
    // The property serves as a signal here: the call above has already made it true, so listeners
    // can read the new numbers at once.
    g_object_notify(chart, "cardinality-valid");
}

const std::vector<OvgPlot *> &ovg_chart_get_plots(const OvgChart *chart)
{
    return chart->plots;
}

// ---- Axes

static constexpr unsigned all_axes = (1 << OVG_AXIS_TYPES) - 1;

OvgAxisSet ovg_chart_axis_set(const OvgChart *chart)
{
    g_return_val_if_fail(IS_OVG_CHART(chart), OVG_AXIS_SET_UNKNOWN);
    return chart->axis_set;
}

bool ovg_chart_axis_set_is_valid(const OvgChart *chart, OvgAxisSet axis_set)
{
    g_return_val_if_fail(IS_OVG_CHART(chart), false);
    // A chart without plots accepts any set.
    return std::all_of(chart->plots.begin(), chart->plots.end(),
                       [=](const OvgPlot *plot) { return ovg_plot_axis_set_is_valid(plot, axis_set); });
}

std::vector<OvgAxis *> ovg_chart_get_axis(const OvgChart *chart, OvgAxisType type)
{
    g_return_val_if_fail(IS_OVG_CHART(chart), std::vector<OvgAxis *>());
    // They come in the order of the chart's children, so front() is the first of its type. In
    // chart->axes the newest comes first instead.
    std::vector<OvgAxis *> axes;
    for (OvgObject *child : chart->children)
        if (IS_OVG_AXIS(child) && ovg_axis_get_atype(static_cast<OvgAxis *>(child)) == type)
            axes.push_back(static_cast<OvgAxis *>(child));
    return axes;
}

OvgGrid *ovg_chart_get_grid(const OvgChart *chart)
{
    g_return_val_if_fail(IS_OVG_CHART(chart), nullptr);
    return chart->grid;
}

static void drop(OvgObject *child)
{
    // The reference is given up only if the child has really left its parent.
    if (ovg_object_clear_parent(child))
        g_object_unref(child);
}

void ovg_chart_drop_grid(OvgChart *chart)
{
    g_return_if_fail(IS_OVG_CHART(chart));
    if (chart->grid)
        drop(chart->grid);
}

static bool may_add_axis(const OvgObject *parent, OvgAxisType type)
{
    // While the set is unknown, no axis of any type may be added.
    return ovg_axis_set_has(chart_of(parent)->axis_set, type);
}

template <OvgAxisType type>
static bool may_remove_axis(const OvgObject *axis)
{
    return ovg_axis_contributors(static_cast<const OvgAxis *>(axis)).empty() ||
           ovg_chart_get_axis(chart_of(axis->parent), type).size() > 1;
}

// On the other side, where it has room, and for the newest plot, where others stay with the first one.
template <OvgAxisType type>
static void axis_begins(OvgObject *parent, OvgObject *child)
{
    auto *axis = static_cast<OvgAxis *>(child);
    const std::vector<OvgAxis *> axes = ovg_chart_get_axis(chart_of(parent), type);
    if (axes.size() == 2 && axes[0]->pos == OVG_AXIS_AT_LOW)
        axis->pos = OVG_AXIS_AT_HIGH;
    // The first axis must have at least two plots, so that it keeps one when the new axis takes
    // another.
    if (const auto &plots = ovg_axis_contributors(axes[0]); plots.size() > 1)
        ovg_plot_set_axis(plots.front(), axis);
}

// Another one serves its plots from then on.
template <OvgAxisType type>
static void axis_leaves(OvgObject *parent, OvgObject *child)
{
    auto *axis = static_cast<OvgAxis *>(child);
    std::erase(chart_of(parent)->axes, axis);
    // The axis is still among the children here, so more than one means that another can take
    // over: the second if this is the first, otherwise the first. The plots are copied because the
    // list may change while they move.
    if (const std::vector<OvgAxis *> axes = ovg_chart_get_axis(chart_of(parent), type); axes.size() > 1)
        for (OvgPlot *plot : std::vector(ovg_axis_contributors(axis)))
            ovg_plot_set_axis(plot, axes[axes[0] == axis]);
    ovg_axis_clear_contributors(axis);
}

template <OvgAxisType type>
static constexpr OvgObjectRole axis_role(const char *id, unsigned priority)
{
    return {.id = id,
            .child_type = "OvgAxis",
            .priority = priority,
            .allowed_positions = OVG_POS_SPECIAL,
            .initial_position = OVG_POS_SPECIAL,
            .naming_rule = OVG_NAMING_BY_ROLE,
            .may_add = [](const OvgObject *parent) { return may_add_axis(parent, type); },
            .may_remove = may_remove_axis<type>,
            .post_add =
                [](OvgObject *parent, OvgObject *child) {
                    auto &axes = chart_of(parent)->axes;
                    // From here on ovg_chart_get_axis() finds the axis under its type, which
                    // axis_begins() relies on.
                    g_object_set(child, "type", int(type), nullptr);
                    axes.insert(axes.begin(), static_cast<OvgAxis *>(child));
                },
            .begin = axis_begins<type>,
            .pre_remove = axis_leaves<type>,
            .user = type};
}

static constexpr OvgObjectRole title_role(const char *id, const char *child_type, unsigned priority, OvgObjectPos pos)
{
    return {.id = id,
            .child_type = child_type,
            .priority = priority,
            .allowed_positions = OVG_POS_COMPASS,
            .initial_position = pos | OVG_POS_ALIGN_CENTER,
            .naming_rule = OVG_NAMING_BY_ROLE,
            .user = -1};
}

// One that can't use the chart's axes stands without any.
static bool take_axes(OvgPlot *plot, OvgAxisSet axis_set)
{
    const bool taken = ovg_plot_axis_set_assign(plot, axis_set);
    if (!taken)
        ovg_plot_axis_clear(plot, all_axes);
    return taken;
}

static void drop_other_axes(OvgChart *chart)
{
    // With the set NONE or UNKNOWN no type belongs, and all axes would go. The chart's set must
    // therefore be up to date before this runs.
    for (OvgObject *child : ovg_object_get_children(chart))
        if (IS_OVG_AXIS(child) && !ovg_axis_set_has(chart->axis_set, ovg_axis_get_atype(static_cast<OvgAxis *>(child))))
            drop(child);
}

// The first plot chooses the axes, whatever stood before it: copies and files know no other rule. Without a plot, those
// that there are wait for the next one.
static void follow_first_plot(OvgChart *chart)
{
    // Only the set is forgotten, not the axes: the next first plot gets its set assigned anew, and
    // axes of a fitting type are then used again.
    if (chart->plots.empty()) {
        chart->axis_set = OVG_AXIS_SET_UNKNOWN;
        return;
    }
    if (ovg_chart_axis_set_assign(chart, ovg_plot_axis_set_pref(chart->plots[0])))
        return;
    // The assignment stops at the first plot that refuses, so those behind it haven't been asked.
    // This asks each one and takes the axes from those that can't use them, before unneeded axes
    // are dropped.
    for (OvgPlot *plot : chart->plots)
        take_axes(plot, chart->axis_set);
    drop_other_axes(chart);
}

static void children_reordered(OvgObject *obj)
{
    OvgChart *chart = chart_of(obj);
    // The order of the children decides which plot is first and how the elements are numbered, so
    // both are worked out again.
    chart->plots.clear();
    for (OvgObject *child : chart->children)
        if (IS_OVG_PLOT(child))
            chart->plots.push_back(static_cast<OvgPlot *>(child));
    ovg_chart_request_cardinality_update(chart);
    follow_first_plot(chart);
}

static void plot_added(OvgObject *parent, OvgObject *child)
{
    OvgChart *chart = chart_of(parent);
    auto *plot = static_cast<OvgPlot *>(child);
    // Has to be read before the plot joins the list. The plot must be in it before the assignment
    // below, which goes through all plots of the chart.
    const bool is_first = chart->plots.empty();
    chart->plots.push_back(plot);
    ovg_chart_request_cardinality_update(chart);
    const bool assigned = is_first && ovg_chart_axis_set_assign(chart, ovg_plot_axis_set_pref(plot));
    const bool ok = take_axes(plot, chart->axis_set) || assigned;
    // A later plot that can't use the axes is no error, it just stands without them.
    g_return_if_fail(ok || !is_first);
}

// An axis that none uses is waiting for it.
static void plot_begins(OvgObject *parent, OvgObject *child)
{
    for (OvgAxis *axis : chart_of(parent)->axes) // the newest first, so that the oldest is taken in the end
        if (ovg_axis_contributors(axis).empty())
            ovg_plot_set_axis(static_cast<OvgPlot *>(child), axis);
}

// The field user holds the type of an axis, or -1 for children that are none;
// ovg_chart_axis_set_assign() finds the axes to add by it.
static const OvgObjectRole roles[] = {
    title_role(N_("Legend"), "OvgLegend", 0, OVG_POS_EAST),
    title_role(N_("Title"), "OvgLabel", 1, OVG_POS_NORTH),
    {.id = N_("Grid"),
     .child_type = "OvgGrid",
     .priority = 0,
     .allowed_positions = OVG_POS_SPECIAL,
     .initial_position = OVG_POS_SPECIAL,
     .naming_rule = OVG_NAMING_BY_ROLE,
     .may_add =
         [](const OvgObject *parent) {
             return !chart_of(parent)->grid && chart_of(parent)->axis_set == OVG_AXIS_SET_XY;
         },
     .post_add =
         [](OvgObject *parent, OvgObject *child) {
             g_return_if_fail(chart_of(parent)->grid == nullptr);
             chart_of(parent)->grid = static_cast<OvgGrid *>(child);
         },
     .pre_remove =
         [](OvgObject *parent, OvgObject *child) {
             g_return_if_fail(chart_of(parent)->grid == child);
             chart_of(parent)->grid = nullptr;
         },
     .user = -1},
    axis_role<OVG_AXIS_X>(N_("X-Axis"), 1),
    axis_role<OVG_AXIS_Y>(N_("Y-Axis"), 2),
    axis_role<OVG_AXIS_Z>(N_("Z-Axis"), 3),
    axis_role<OVG_AXIS_CIRCULAR>(N_("Circular-Axis"), 1),
    axis_role<OVG_AXIS_RADIAL>(N_("Radial-Axis"), 2),
    {.id = N_("Plot"),
     .child_type = "OvgPlot",
     .priority = 4,
     .allowed_positions = OVG_POS_SPECIAL,
     .initial_position = OVG_POS_SPECIAL,
     .naming_rule = OVG_NAMING_BY_TYPE,
     .post_add = plot_added,
     .begin = plot_begins,
     .pre_remove =
         [](OvgObject *parent, OvgObject *child) {
             auto *plot = static_cast<OvgPlot *>(child);
             // The plot lets go of its axes before it leaves the list. Who is first now is settled
             // after the removal, when the list no longer holds it.
             ovg_plot_axis_clear(plot, all_axes);
             std::erase(chart_of(parent)->plots, plot);
             ovg_chart_request_cardinality_update(chart_of(parent));
         },
     .post_remove = [](OvgObject *parent, OvgObject *) { follow_first_plot(chart_of(parent)); },
     .user = -1},
};

bool ovg_chart_axis_set_assign(OvgChart *chart, OvgAxisSet axis_set)
{
    g_return_val_if_fail(IS_OVG_CHART(chart), false);
    if (chart->axis_set == axis_set)
        return true;
    // Set before anything is added, because the roles of the grid and the axes check it in
    // may_add.
    chart->axis_set = axis_set;
    // The grid is settled before the axes are added below: an X axis that is already there is the
    // sign that the chart has had this set before.
    if (axis_set != OVG_AXIS_SET_XY)
        ovg_chart_drop_grid(chart);
    else if (!chart->grid && ovg_chart_get_axis(chart, OVG_AXIS_X).empty()) // else a person has removed it
        ovg_object_add_by_name(chart, "Grid", nullptr);

    // Adds one axis for each type that is missing and keeps those already there. The set 24 has
    // the bits 3 and 4, so it brings a circular and a radial axis.
    for (const OvgObjectRole &role : roles)
        if (role.user >= 0 && ovg_axis_set_has(axis_set, role.user) &&
            ovg_chart_get_axis(chart, OvgAxisType(role.user)).empty())
            ovg_object_add_by_role(chart, &role, nullptr);
    // On a refusal the new set stays in place and the old axes are still there;
    // follow_first_plot() then sorts out the rest.
    for (OvgPlot *plot : chart->plots)
        if (!ovg_plot_axis_set_assign(plot, axis_set))
            return false;
    // The old axes go last, when each plot has accepted the new set.
    drop_other_axes(chart);
    return true;
}

// ---- The class

GType ovg_chart_get_type()
{
    static const GType type = object_class_register<OvgChart, OvgChartFields, OvgChartClass>(
        "OvgChart", ovg_outlined_object_get_type(), [](OvgChartClass *klass) {
            klass->view_type = ovg_chart_view_get_type();
            klass->update = update;
            klass->children_reordered = children_reordered;
            ovg_object_register_roles(klass, roles, std::size(roles));
            // The property has no setter, so it can only be read and watched.
            object_class_properties<OvgChart>(
                klass, {{property_boolean("cardinality-valid"), nullptr, [](OvgChart *chart, GValue *value) {
                             g_value_set_boolean(value, chart->cardinality_valid);
                         }}});
        });
    return type;
}
