// Charts of what is selected.

#pragma once

#include "charts/plot.h"

struct SheetView;

// Gives a new plot its series, with data from the selected cells (objects/plot_series.h).
void sv_selection_to_plot(const SheetView *sv, OvgPlot *plot);
