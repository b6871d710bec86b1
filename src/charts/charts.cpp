/*
 * Connects the charts to the office library by filling in the table of functions through which it
 * starts and ends them.
 */
#include "charts/charts.h"

#include "charts/axis.h"
#include "charts/chart.h"
#include "charts/error_bar.h"
#include "charts/graph.h"
#include "charts/grid.h"
#include "charts/label.h"
#include "charts/legend.h"
#include "charts/plot_registry.h"
#include "charts/series.h"
#include "charts/theme.h"
#include "office/office.h"

// Roles, files and themes know classes by their names.
static void register_classes()
{
    // The calls are made for their side effect: a class is registered when its type is first asked
    // for, and until then a lookup by name would not find it.
    for (GType (*get_type)() :
         {ovg_graph_get_type, ovg_chart_get_type, ovg_legend_get_type, ovg_label_get_type, ovg_grid_get_type,
          ovg_grid_line_get_type, ovg_axis_get_type, ovg_plot_get_type, ovg_series_get_type,
          ovg_series_element_get_type, ovg_error_bar_get_type, ovg_style_get_type, ov_data_scalar_val_get_type,
          ov_data_scalar_str_get_type, ov_data_vector_val_get_type, ov_data_vector_str_get_type})
        get_type();
}

void charts_enter()
{
    // Stores the functions without running them, so nothing of the charts is set up yet on return.
    ov_chart_engine = {.plugin_services_init = ovg_plugin_services_init,
                       .register_classes = register_classes,
                       .themes_init = ovg_themes_init,
                       .themes_shutdown = ovg_themes_shutdown,
                       .plugin_services_shutdown = ovg_plugin_services_shutdown};
}
