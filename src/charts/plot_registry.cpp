#include "charts/plot_registry.h"

#include "charts/persist.h"

void ovg_plugin_services_init() {}

void ovg_plugin_services_shutdown() {}

OvgPlot *ovg_plot_new_by_name(const char *type_name)
{
    return reinterpret_cast<OvgPlot *>(ovg_instance_of(type_name, ovg_plot_get_type()));
}
