#include "charts/axis.h"

#include "charts/axis_view.h"
#include "charts/plot.h"
#include "charts/renderer.h"
#include "core/base/property.h"
#include "office/maths.h"

static OvgAxis *axis_of(const OvgDataset *set)
{
    return reinterpret_cast<OvgAxis *>(const_cast<OvgDataset *>(set));
}

OvgAxisType ovg_axis_get_atype(const OvgAxis *axis)
{
    g_return_val_if_fail(IS_OVG_AXIS(axis), OVG_AXIS_UNKNOWN);
    return axis->type;
}

const std::vector<OvgPlot *> &ovg_axis_contributors(const OvgAxis *axis)
{
    return axis->contributors;
}

void ovg_axis_add_contributor(OvgAxis *axis, OvgPlot *plot)
{
    g_return_if_fail(IS_OVG_AXIS(axis));
    axis->contributors.insert(axis->contributors.begin(), plot);
    ovg_object_request_update(axis);
}

void ovg_axis_del_contributor(OvgAxis *axis, OvgPlot *plot)
{
    g_return_if_fail(IS_OVG_AXIS(axis));
    std::erase(axis->contributors, plot);
    ovg_object_request_update(axis);
}

void ovg_axis_clear_contributors(OvgAxis *axis)
{
    g_return_if_fail(IS_OVG_AXIS(axis));
    for (OvgPlot *plot : std::vector(axis->contributors))
        ovg_plot_axis_clear(plot, 1 << axis->type);
}

bool ovg_axis_get_bounds(const OvgAxis *axis, double *minima, double *maxima)
{
    g_return_val_if_fail(IS_OVG_AXIS(axis), false);
    *minima = axis->auto_values[AXIS_ELEM_MIN];
    *maxima = axis->auto_values[AXIS_ELEM_MAX];
    return *minima < *maxima;
}

struct OvgAxisMap {
    double a, b;
};

OvgAxisMap *ovg_axis_map_new(OvgAxis *axis, double offset, double length)
{
    double min = 0, max = 1;
    ovg_axis_get_bounds(axis, &min, &max);
    const double a = length / (max - min);
    return new OvgAxisMap{a, offset - a * min};
}

void ovg_axis_map_free(OvgAxisMap *map)
{
    delete map;
}

double ovg_axis_map_to_canvas(const OvgAxisMap *map, double value)
{
    return map->a * value + map->b;
}

static void update(OvgObject *obj)
{
    auto *axis = static_cast<OvgAxis *>(obj);
    double min = DBL_MAX, max = -DBL_MAX;
    for (OvgPlot *plot : axis->contributors) {
        OvgPlotBoundInfo bounds;
        ovg_plot_get_axis_bounds(plot, axis->type, &bounds);
        min = std::min(min, bounds.minimum);
        max = std::max(max, bounds.maximum);
    }
    axis->auto_values[AXIS_ELEM_MIN] = min;
    axis->auto_values[AXIS_ELEM_MAX] = max;
    ovg_object_emit_changed(axis, true);
}

static void fill_dataset(OvgDatasetIface *iface)
{
    iface->get_elem = [](const OvgDataset *set, int dim_i) -> OvgDatasetElement * {
        return 0 <= dim_i && dim_i < AXIS_ELEM_MAX_ENTRY ? &axis_of(set)->source[dim_i] : nullptr;
    };
    iface->dims = [](const OvgDataset *, int *first, int *last) {
        *first = AXIS_ELEM_MIN;
        *last = AXIS_ELEM_MAX_ENTRY - 1;
    };
}

GType ovg_axis_get_type()
{
    static const GType type = [] {
        const GType made = object_class_register<OvgAxis, OvgAxisFields, OvgAxisClass>(
            "OvgAxis", ovg_styled_object_get_type(),
            [](OvgAxisClass *klass) {
                klass->view_type = ovg_axis_view_get_type();
                klass->update = update;
                object_class_properties<OvgAxis>(
                    klass, {{property_int("type", -1, 5, -1),
                             [](OvgAxis *axis, const GValue *value) { axis->type = OvgAxisType(g_value_get_int(value)); },
                             [](OvgAxis *axis, GValue *value) { g_value_set_int(value, axis->type); }}});
            },
            [](OvgAxis *axis) {
                ovg_axis_clear_contributors(axis);
                ovg_dataset_finalize(OVG_DATASET(axis));
            });
        object_class_implement<OvgDatasetIface>(made, ovg_dataset_get_type(), fill_dataset);
        return made;
    }();
    return type;
}
