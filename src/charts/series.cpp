#include "charts/series.h"

#include "charts/persist.h"
#include "core/base/property.h"

#include <glib/gi18n-lib.h>

static OvgSeries *series_of(const OvgDataset *set)
{
    return reinterpret_cast<OvgSeries *>(const_cast<OvgDataset *>(set));
}

void ovg_series_set_dim(OvgSeries *series, int dim_i, OvData *value)
{
    ovg_dataset_set_dim(OVG_DATASET(series), dim_i, value);
}

static void fill_dataset(OvgDatasetIface *iface)
{
    iface->get_elem = [](const OvgDataset *set, int dim_i) -> OvgDatasetElement * {
        g_return_val_if_fail(dim_i >= -1 && dim_i + 1 < int(series_of(set)->values.size()), nullptr);
        return &series_of(set)->values[dim_i + 1];
    };
    iface->dims = [](const OvgDataset *set, int *first, int *last) {
        *first = -1;
        *last = int(series_of(set)->values.size()) - 2;
    };
}

static void insert_override(OvgSeries *series, OvgSeriesElement *element)
{
    auto &overrides = series->overrides;
    overrides.insert(std::upper_bound(overrides.begin(), overrides.end(), element->index,
                                      [](int index, const OvgSeriesElement *other) { return index < other->index; }),
                     element);
}

static const OvgObjectRole roles[] = {
    {.id = N_("Point"),
     .child_type = "OvgSeriesElement",
     .priority = 0,
     .allowed_positions = OVG_POS_SPECIAL,
     .initial_position = OVG_POS_SPECIAL,
     .naming_rule = OVG_NAMING_BY_ROLE,
     .post_add =
         [](OvgObject *parent, OvgObject *child) {
             insert_override(static_cast<OvgSeries *>(parent), static_cast<OvgSeriesElement *>(child));
         },
     .pre_remove =
         [](OvgObject *parent, OvgObject *child) {
             std::erase(static_cast<OvgSeries *>(parent)->overrides, static_cast<OvgSeriesElement *>(child));
         }},
};

static void set_index(OvgSeriesElement *element, const GValue *value)
{
    element->index = g_value_get_int(value);
    if (IS_OVG_SERIES(element->parent)) {
        auto *series = static_cast<OvgSeries *>(element->parent);
        std::erase(series->overrides, element);
        insert_override(series, element);
    }
    ovg_object_emit_changed(element, false);
}

GType ovg_series_get_type()
{
    static const GType type = [] {
        const GType made = object_class_register<OvgSeries, OvgSeriesFields, OvgSeriesClass>(
            "OvgSeries", ovg_styled_object_get_type(), 
            [](OvgSeriesClass *klass) {
                klass->notify_via_parent = true;
                ovg_object_register_roles(klass, roles, std::size(roles));
            },
            [](OvgSeries *series) { ovg_dataset_finalize(OVG_DATASET(series)); });
        object_class_implement<OvgDatasetIface>(made, ovg_dataset_get_type(), fill_dataset);
        return made;
    }();
    return type;
}

GType ovg_series_element_get_type()
{
    static const GType type = object_class_register<OvgSeriesElement, OvgSeriesElementFields, OvgSeriesElementClass>(
        "OvgSeriesElement", ovg_styled_object_get_type(),
        [](OvgSeriesElementClass *klass) {
            klass->notify_via_parent = true;
            object_class_properties<OvgSeriesElement>(
                klass, {{persistent(property_int("index", 0), OVG_PARAM_SAVE_ALWAYS), set_index,
                         [](OvgSeriesElement *element, GValue *value) { g_value_set_int(value, element->index); }}});
        });
    return type;
}
