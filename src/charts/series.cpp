#include "charts/series.h"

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

GType ovg_series_get_type()
{
    static const GType type = [] {
        const GType made = object_class_register<OvgSeries, OvgSeriesFields, OvgSeriesClass>(
            "OvgSeries", ovg_styled_object_get_type(), [](OvgSeriesClass *klass) { klass->notify_via_parent = true; },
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
        [](OvgSeriesElementClass *klass) { klass->notify_via_parent = true; });
    return type;
}
