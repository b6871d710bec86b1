// The kinds of plots that modules offer: the catalogue that a person chooses from, and the classes behind it.
//
// A module's description names them by three kinds of services: "plot_engine", whose id is the name of a class that the
// module registers when it is loaded; "plot_type", with files that describe families and types; "chart_theme". Files and
// modules are read when they are first needed. plugins/plots has all three; pictures lie beside the files that name them.

#pragma once

#include "charts/plot.h"

#include <map>
#include <memory>

struct OvgPlotFamily;

// Texts are as in the file: whoever shows them translates them.
struct OvgPlotType {
    OvgPlotFamily *family;
    std::string engine; // the class
    std::string name, sample_image_file, description;
    int col, row;                                  // from 1, in the family's table
    std::map<std::string, std::string> properties; // that a new plot gets
};
struct OvgPlotFamily {
    std::string name, sample_image_file;
    std::map<std::string, std::unique_ptr<OvgPlotType>> types;
};
using OvgPlotFamilies = std::vector<std::unique_ptr<OvgPlotFamily>>; // in the order in which their files name them

G_BEGIN_DECLS

void ovg_plugin_services_init();
void ovg_plugin_services_shutdown();

OvgPlot *ovg_plot_new_by_name(const char *type_name); // the caller owns it; null when nothing provides the class
bool ovg_plot_can_be_made(const char *type_name);     // not while its module is switched off
const OvgPlotFamilies &ovg_plot_families();
OvgPlotFamily *ovg_plot_family_by_name(const char *name);                                 // or null
OvgPlotFamily *ovg_plot_family_register(const char *name, const char *sample_image_file); // null: there is one
OvgPlotType *ovg_plot_type_register(OvgPlotFamily *family, int col, int row, const char *name,
                                    const char *sample_image_file, const char *description, const char *engine);

G_END_DECLS
