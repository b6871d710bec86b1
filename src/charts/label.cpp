#include "charts/label.h"

static void fill_dataset(OvgDatasetIface *iface)
{
    iface->get_elem = [](const OvgDataset *set, int) {
        return &reinterpret_cast<OvgLabel *>(const_cast<OvgDataset *>(set))->text;
    };
    iface->dims = [](const OvgDataset *, int *first, int *last) { *first = *last = 0; };
    iface->dim_changed = [](OvgDataset *set, int) {
        ovg_object_emit_changed(reinterpret_cast<OvgLabel *>(set), true);
    };
}

GType ovg_label_get_type()
{
    static const GType type = [] {
        const GType made = object_class_register<OvgLabel, OvgLabelFields, OvgLabelClass>(
            "OvgLabel", ovg_outlined_object_get_type(), nullptr,
            [](OvgLabel *label) { ovg_dataset_finalize(OVG_DATASET(label)); });
        object_class_implement<OvgDatasetIface>(made, ovg_dataset_get_type(), fill_dataset);
        return made;
    }();
    return type;
}
