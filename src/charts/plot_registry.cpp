#include "charts/plot_registry.h"

void ovg_plugin_services_init() {}

void ovg_plugin_services_shutdown() {}
