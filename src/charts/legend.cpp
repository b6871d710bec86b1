#include "charts/legend.h"

GType ovg_legend_get_type()
{
    static const GType type = object_class_register<OvgLegend, OvgLegendFields, OvgLegendClass>(
        "OvgLegend", ovg_outlined_object_get_type(), nullptr);
    return type;
}
