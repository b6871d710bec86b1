// Views: the tree that lays a chart out and draws it. Each view shows one chart object, its model, in one renderer, and
// follows it: views of children come and go with them, and "changed" leads to a new layout or a new drawing.
//
// Lengths and places are in the renderer's units, y downwards. A view is given an area; what its own decoration and the
// children at its sides leave of it is the residual, in which it places the others.

#pragma once

#include "charts/object.h"

struct OvgRenderer;
struct OvgView;

struct OvgViewAllocation {
    double w = 0, h = 0, x = 0, y = 0;
};
struct OvgViewRequisition {
    double w = 0, h = 0;
};
struct OvgViewPadding {
    double wr = 0, hb = 0, wl = 0, ht = 0; // right, bottom, left, top
};

struct OvgViewFields {
    OvgObject *model = nullptr; // these three are not owned; the first two are there once the view is set up
    OvgRenderer *renderer = nullptr;
    OvgView *parent = nullptr;
    std::vector<OvgView *> children; // a reference each, in the order of the model's children
    OvgViewAllocation allocation, residual;
    bool allocation_valid = false, child_allocations_valid = false, being_updated = false;
    Connection notices[4]; // of the model
};
struct OvgView : GObject, OvgViewFields {};

// A class that replaces an operation may call its parent class's.
struct OvgViewClass : GObjectClass {
    bool clip;                                                    // it draws only within its area
    void (*model_attached)(OvgView *view);                        // model and renderer are there; may be null
    void (*size_request)(OvgView *view, OvgViewRequisition *req); // adds what the view needs
    void (*size_allocate)(OvgView *view, const OvgViewAllocation *allocation); // lays out the children
    void (*render)(OvgView *view, const OvgViewAllocation *bbox);              // `bbox`: what must be drawn; null: all
    // What is at a point, of which no child knows; may be null.
    bool (*info_at_point)(OvgView *view, double x, double y, const OvgObject *cur_selection, OvgObject **obj,
                          std::string *name);
};

// Of an OvgOutlinedObject: it draws outline and background, and leaves room for them.
struct OvgOutlinedView : OvgView {};
struct OvgOutlinedViewClass : OvgViewClass {
    bool call_parent_render; // and then draws the children
};

struct OvgGraphView : OvgOutlinedView {}; // made with "renderer" and then "model"
struct OvgGraphViewClass : OvgOutlinedViewClass {};

struct OvgChartViewFields {
    OvgViewAllocation plot_area;
};
struct OvgChartView : OvgOutlinedView, OvgChartViewFields {};
struct OvgChartViewClass : OvgOutlinedViewClass {};

G_BEGIN_DECLS

GType ovg_view_get_type();          // abstract
GType ovg_outlined_view_get_type(); // abstract
GType ovg_graph_view_get_type();
GType ovg_chart_view_get_type();
inline bool IS_OVG_VIEW(const void *object)
{
    return object_is_a(object, ovg_view_get_type());
}
inline bool IS_OVG_CHART_VIEW(const void *object)
{
    return object_is_a(object, ovg_chart_view_get_type());
}

OvgObject *ovg_view_get_model(const OvgView *view);
void ovg_view_queue_redraw(OvgView *view);
void ovg_view_queue_resize(OvgView *view);

OvgViewRequisition ovg_view_size_request(OvgView *view);
void ovg_view_size_child_request(OvgView *view, OvgViewRequisition *req); // adds what the children at its sides need
void ovg_view_size_allocate(OvgView *view, const OvgViewAllocation *allocation);
bool ovg_view_update_sizes(OvgView *view); // whether anything was laid out anew
void ovg_view_render(OvgView *view, const OvgViewAllocation *bbox);

// The object at a point, and its name; each may be null. `cur_selection`: what is chosen now, or null.
bool ovg_view_info_at_point(OvgView *view, double x, double y, const OvgObject *cur_selection, OvgObject **obj,
                            std::string *name);
OvgView *ovg_view_find_child_view(OvgView *container, const OvgObject *target_model); // or null

// Where the plots are drawn; the lines of the grid and the axes follow it.
const OvgViewAllocation *ovg_chart_view_get_plot_area(const OvgView *view);

G_END_DECLS
