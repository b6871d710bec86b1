// The canvases of a pane: a simple one for each header, and the one of the cells, which knows what it shows and where.
//
// Canvas pixels count from the sheet's first column and row at the current zoom. A drag beyond the edge of the cells scrolls
// them by itself: whoever drags hands each motion to qdl_canvas_handle_motion and is told the cell that it reached.

#pragma once

#include "canvas/canvas.h"
#include "core/value/range.h"

struct QdlPane;
struct SheetControlGUI;

struct QdlSimpleCanvasFields {
    SheetControlGUI *scg = nullptr; // not owned: it lives longer
    int width = 0, height = 0;      // what it would like to have
};
struct QdlSimpleCanvas : OvCanvas, QdlSimpleCanvasFields {};
struct QdlSimpleCanvasClass : OvCanvasClass {};

// True lets the canvas scroll that cell into view.
using QdlCanvasSlideFunc = bool (*)(struct QdlCanvas *gcanvas, int col, int row, void *user_data);

enum QdlSlideFlags {
    QDL_SLIDE_HORIZONTAL = 1,
    QDL_SLIDE_VERTICAL = 2,
    QDL_SLIDE_OUTSIDE_ONLY = 4 // the handler isn't called while the pointer is inside
};
FLAG_OPERATORS(QdlSlideFlags)

struct QdlCanvasFields {
    QdlPane *pane = nullptr;
    CellPos top_left = {0, 0};
    CellPos last_whole = {0, 0};   // the last column and row that are wholly visible
    CellPos last_partial = {0, 0}; // and that are visible at all
    struct {
        int col, row;
    } top_left_px = {0, 0};                // where `top_left` begins
    OvCanvasGroup *cell_layer = nullptr;   // the cells and their cursors
    OvCanvasGroup *object_layer = nullptr; // views of objects
    OvCanvasGroup *handle_layer = nullptr; // control points and guides

    struct {
        QdlCanvasSlideFunc handler = nullptr;
        void *user_data = nullptr;
        Timer timer;
        int last_x = -1, last_y = -1;          // the pointer, in canvas pixels
        int beyond_x = -1, beyond_y = -1;      // how far it is outside; negative: left or above
        bool cross_h = false, cross_v = false; // frozen columns or rows lie beside this pane: the drag may go on there
    } slide;

    Ref<GtkIMContext> input_method;
    int preedit_chars = 0; // of a text that is being composed; they stand in the edit line
    int preedit_start = 0;
    Owned<PangoAttrList, pango_attr_list_unref> preedit_attributes;
};
struct QdlCanvas : QdlSimpleCanvas, QdlCanvasFields {};
struct QdlCanvasClass : QdlSimpleCanvasClass {};

GType qdl_simple_canvas_get_type();
GType qdl_canvas_get_type();
inline bool IS_QDL_CANVAS(const void *object)
{
    return object_is_a(object, qdl_canvas_get_type());
}

QdlSimpleCanvas *qdl_simple_canvas_new(SheetControlGUI *scg);
QdlCanvas *qdl_canvas_new(SheetControlGUI *scg, QdlPane *pane);

// The size that it gets where there is room. A smaller window leaves it less.
void qdl_simple_canvas_set_size(QdlSimpleCanvas *canvas, int width, int height);

// Hold the pointer for an item; keys do nothing meanwhile.
GdkGrabStatus qdl_simple_canvas_grab(OvCanvasItem *item, GdkEventMask event_mask, GdkCursor *cursor, guint32 etime);
void qdl_simple_canvas_ungrab(OvCanvasItem *item, guint32 etime);

// The column or row at a canvas pixel, and the pixel where it begins (may be null).
int qdl_canvas_find_col(const QdlCanvas *gcanvas, int x, int *col_origin);
int qdl_canvas_find_row(const QdlCanvas *gcanvas, int y, int *row_origin);

// After scrolling or a new size; with `full_recompute` also after columns or rows changed theirs.
void qdl_canvas_compute_visible_region(QdlCanvas *gcanvas, bool full_recompute);
void qdl_canvas_redraw_range(QdlCanvas *gcanvas, const Range *r);

// True while the pointer is inside; false when the canvas scrolls by itself.
bool qdl_canvas_handle_motion(QdlCanvas *gcanvas, OvCanvas *canvas, const GdkEventMotion *event, QdlSlideFlags flags,
                              QdlCanvasSlideFunc handler, void *user_data);
void qdl_canvas_slide_init(QdlCanvas *gcanvas);
void qdl_canvas_slide_stop(QdlCanvas *gcanvas);
