// What views draw with: lines, areas, texts and markers, in the style that was pushed last.
//
// A renderer draws one graph, whose view it owns. The screen, paper and SVG files each have a class of their own, which
// fills the operations. Lengths are in its units, y downwards; the pt2r functions make them from points.

#pragma once

#include "canvas/geometry.h"
#include "charts/graph.h"
#include "charts/path.h"
#include "charts/view.h"

struct OvgRendererFields {
    OvgGraph *model = nullptr; // not owned: whoever holds the renderer keeps it
    Ref<OvgView> view;
    double logical_width_pts = 340.15748031496065;  // 12 cm
    double logical_height_pts = 226.77165354330708; // 8 cm
    float scale = 1, scale_x = 1, scale_y = 1;      // units in a point
    float zoom = 1;                                 // of texts
    std::vector<OvgViewAllocation> clip_stack;      // the innermost last
    std::vector<Ref<OvgStyle>> style_stack;         // the current one last
    std::vector<double> line_dash, outline_dash;    // of the current style, in units; empty: unbroken
    bool update_pending = false;                    // asked for and not done yet
    int font_watcher = 0;
};
// Properties: "model", "view", "logical_width_pts", "logical_height_pts", "zoom". Signal: "request-update".
struct OvgRenderer : GObject, OvgRendererFields {};

struct OvgRendererClass : GObjectClass {
    // These may be null.
    void (*font_removed)(OvgRenderer *renderer, const OvFont *font);
    void (*push_style)(OvgRenderer *renderer, OvgStyle *style);
    void (*pop_style)(OvgRenderer *renderer);
    void (*sharp_path)(OvgRenderer *renderer, OvgPath *path, double line_width); // moves it to whole pixels
    double (*line_size)(const OvgRenderer *renderer, double width);
    void (*request_update)(OvgRenderer *renderer); // of the signal
    // Each class fills these.
    void (*clip_push)(OvgRenderer *renderer, const OvgViewAllocation *clip);
    void (*clip_pop)(OvgRenderer *renderer);
    void (*draw_path)(OvgRenderer *renderer, const OvgPath &path, const OvgViewAllocation *bounds);
    void (*draw_polygon)(OvgRenderer *renderer, const OvgPath &path, bool narrow, const OvgViewAllocation *bounds);
    void (*draw_text)(OvgRenderer *renderer, const char *text, double x, double y, GtkAnchorType anchor,
                      OvgViewAllocation *result);
    void (*draw_marker)(OvgRenderer *renderer, double x, double y);
    OvgViewRequisition (*measure_text)(OvgRenderer *renderer, const char *text);
};

G_BEGIN_DECLS

GType ovg_renderer_get_type();
inline bool IS_OVG_RENDERER(const void *object)
{
    return object_is_a(object, ovg_renderer_get_type());
}

// Whoever pushes pops. What follows needs a current style.
void ovg_renderer_push_style(OvgRenderer *renderer, OvgStyle *style);
void ovg_renderer_pop_style(OvgRenderer *renderer);
void ovg_renderer_clip_push(OvgRenderer *renderer, const OvgViewAllocation *clip);
void ovg_renderer_clip_pop(OvgRenderer *renderer);

// Paths are stroked with the style's line; polygons and rectangles are filled and outlined. The sharp forms first move the
// points so that lines fill whole pixels. `bounds`, which may be null, limits this one drawing. A narrow shape has no room
// for its outline.
void ovg_renderer_draw_path(OvgRenderer *renderer, const OvgPath &path, const OvgViewAllocation *bounds = nullptr);
void ovg_renderer_draw_sharp_path(OvgRenderer *renderer, const OvgPath &path,
                                  const OvgViewAllocation *bounds = nullptr);
void ovg_renderer_draw_polygon(OvgRenderer *renderer, const OvgPath &path, bool narrow,
                               const OvgViewAllocation *bounds = nullptr);
void ovg_renderer_draw_sharp_polygon(OvgRenderer *renderer, const OvgPath &path, bool narrow,
                                     const OvgViewAllocation *bounds = nullptr);
void ovg_renderer_draw_rectangle(OvgRenderer *renderer, const OvgViewAllocation *rect,
                                 const OvgViewAllocation *bounds = nullptr);
void ovg_renderer_draw_sharp_rectangle(OvgRenderer *renderer, const OvgViewAllocation *rect,
                                       const OvgViewAllocation *bounds = nullptr);

// The anchor is the text's corner, side or middle that lies at (x, y). `result`, which may be null, receives its box.
void ovg_renderer_draw_text(OvgRenderer *renderer, const char *text, double x, double y, GtkAnchorType anchor,
                            OvgViewAllocation *result = nullptr);
// The text, or as much of each line as that width has room for, with dots behind it.
std::string ovg_renderer_fit_text(OvgRenderer *renderer, const std::string &text, double width);
// The same for names that stand together: those that would read alike lose what they have in common instead.
std::vector<std::string> ovg_renderer_fit_names(OvgRenderer *renderer, const std::vector<std::string> &names,
                                                double width);
OvgViewRequisition ovg_renderer_measure_text(OvgRenderer *renderer, const char *text);
void ovg_renderer_draw_marker(OvgRenderer *renderer, double x, double y);

double ovg_renderer_line_size(const OvgRenderer *renderer, double width); // of a line that is so many points wide
double ovg_renderer_pt2r_x(const OvgRenderer *renderer, double d);
double ovg_renderer_pt2r_y(const OvgRenderer *renderer, double d);
double ovg_renderer_pt2r(const OvgRenderer *renderer, double d);

void ovg_renderer_request_update(OvgRenderer *renderer);
void ovg_renderer_invalidate_size_requests(OvgRenderer *renderer);

G_END_DECLS
