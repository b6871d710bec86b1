// The first step of the chart guru: families of plots in a list, the types of the chosen one as pictures. Choosing a type makes
// a plot of it in the chart at once.

#pragma once

#include "canvas/canvas.h"
#include "canvas/pixbuf.h"
#include "charts/guru_state.h"

struct GuruTypeSelector {
    GuruState *state;
    Ref<GtkBuilder> gui;
    OvCanvas *canvas = nullptr;
    GtkWidget *sample_button = nullptr, *description = nullptr;
    GtkListStore *list_model = nullptr; // owned by its view
    OvCanvasItem *selector = nullptr;   // the frame around the chosen picture
    OvCanvasGroup *sample_group = nullptr;
    OvgControlCanvas *sample = nullptr; // null until it is first looked at
    const OvgPlotType *current_type = nullptr;
    OvCanvasGroup *current_family = nullptr; // these three belong to the canvas
    OvCanvasItem *current_item = nullptr;
    const OvgObject *own_legend = nullptr; // which the guru added; only compared, as it may be gone
    std::vector<Connection> connections;
};
