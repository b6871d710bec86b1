// What the steps of the chart guru share. Only they use it.

#pragma once

#include "charts/chart.h"
#include "charts/control_canvas.h"
#include "charts/guru.h"
#include "charts/plot_registry.h"

struct GuruTypeSelector;
struct GuruTree;

struct GuruState {
    Ref<OvgGraph> graph;
    OvgChart *chart = nullptr; // where the type selector puts its plot; not owned, as the next
    OvgPlot *plot = nullptr;   // which the type selector replaces
    QdlCmdContext *cc = nullptr;
    OvgDataAllocator *dalloc = nullptr; // or null
    std::function<void(OvgGraph *)> done;
    Ref<GtkBuilder> gui;
    GtkWidget *dialog = nullptr, *button_navigate = nullptr, *steps = nullptr;
    bool editing = false; // there was a chart: no first step
    int current_page = -1;
    std::unique_ptr<GuruTypeSelector> types; // null while editing
    std::unique_ptr<GuruTree> tree;          // null until the second step is first shown

    GuruState();
    ~GuruState();
};

// The sample picture of a family or type of plots, for a screen of that scale. It is read once; null when there is none.
GdkPixbuf *guru_sample_image(const std::string &file, int scale);
Owned<cairo_surface_t, cairo_surface_destroy> guru_sample_surface(const std::string &file, int scale);

// A graph on a canvas, laid out as on a page twice as large as the canvas and shown at half that size.
OvgControlCanvas *guru_sample_new(OvCanvasGroup *parent, OvgGraph *graph);
void guru_sample_fit(OvgControlCanvas *sample, const GtkAllocation *canvas);

// ---- The first step

GtkWidget *guru_types_new(GuruState *state); // its page, or null

// ---- The second step

void guru_tree_fill(GuruState *state);
void guru_tree_show(GuruState *state); // goes to what was added meanwhile
// What is typed but not yet in the graph. False when it can't be read: the person was told.
bool guru_tree_apply(GuruState *state);
