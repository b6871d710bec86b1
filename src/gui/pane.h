// A pane of the grid: one canvas of cells, with the headers beside it, the cursors on it, the cell editor while this pane
// shows the edited cell, and the views of the sheet's objects.
//
// Panes are records within their grid (sheet_control_gui.h) and come and go as columns and rows are frozen; only of an active
// one do the other fields mean something. A pane owns its canvases, and through them every item.

#pragma once

#include "base/own.h"
#include "canvas/geometry.h"
#include "gui/cursor_item.h"
#include "objects/object_view.h"
#include "widgets/tooltip.h"

#include <array>
#include <unordered_map>
#include <vector>

struct ItemBar;
struct ItemEdit;
struct ItemGrid;
struct QdlCanvas;
struct QdlSimpleCanvas;
struct SheetControlGUI;

struct PaneHeader {
    QdlSimpleCanvas *canvas = nullptr; // null in a pane without this header
    ItemBar *bar = nullptr;
};

// By what a selected object is taken: a handle on its frame sizes it, the object itself is moved.
enum ObjectHandle {
    HANDLE_TOP_LEFT,
    HANDLE_TOP,
    HANDLE_TOP_RIGHT,
    HANDLE_LEFT,
    HANDLE_RIGHT,
    HANDLE_BOTTOM_LEFT,
    HANDLE_BOTTOM,
    HANDLE_BOTTOM_RIGHT,
    WHOLE_OBJECT
};

// What there is to take, in that order, and the frame.
using ControlPoints = std::array<OvCanvasItem *, 10>;

struct QdlPane final : ObjectPane {
    int index = 0;
    bool is_active = false;
    QdlCanvas *gcanvas = nullptr;
    PaneHeader col_header, row_header;
    struct {
        OvCanvasItem *guide = nullptr, *start = nullptr; // lines that show the new size of a column or row
        Owned<OvCanvasPoints, ov_canvas_points_free> points;
    } colrow_resize;
    ItemGrid *grid_item = nullptr;
    ItemEdit *editor = nullptr;
    struct {
        ItemCursor *selection = nullptr;
        ItemCursor *rangesel = nullptr;  // what is picked for a formula
        ItemCursor *special = nullptr;   // what a drag would fill or cover
        std::vector<ItemCursor *> marks; // what was copied
    } cursor;
    struct {
        int button = 0; // that began the drag of an object; 0: there is none
        ObjectHandle handle = WHOLE_OBJECT;
        SheetObject *so = nullptr;
        bool duplicates = false; // copies are made once the pointer moves
        bool is_creation = false;
        bool is_beside = false; // it began within reach of the selected object, but not on it
        bool moved = false;
        double prev_x = 0, prev_y = 0;
        std::unordered_map<SheetObject *, ControlPoints> ctrl_pts;
    } drag;
    bool cells_pressed = false;  // by the last press; otherwise the cursor's frame was
    Ref<GdkCursor> mouse_cursor; // the shape that the cells under the pointer ask for
    OwnedTip size_tip;           // tells an object's size

    void place(SheetObjectView *view) override;
    int distance(bool is_cols, int from, int to) const override;
    void make_selectable(SheetObject *so, OvCanvasItem *item, GtkWidget *widget) override;
    void comment_select(QdlComment *cc) override;
    void comment_display(QdlComment *cc) override;
    void comment_unselect(QdlComment *cc) override;
};

inline SheetControlGUI *pane_scg(const QdlPane *pane)
{
    return reinterpret_cast<SheetControlGUI *>(pane->control);
}

void qdl_pane_init(QdlPane *pane, SheetControlGUI *scg, bool col_headers, bool row_headers, int index);
void qdl_pane_release(QdlPane *pane);
void qdl_pane_set_zoom(QdlPane *pane); // to the sheet's

void qdl_pane_bound_set(QdlPane *pane, int start_col, int start_row, int end_col, int end_row); // what it may show
bool qdl_pane_cursor_bound_set(QdlPane *pane, const Range *r);
void qdl_pane_reposition_cursors(QdlPane *pane);
void qdl_pane_mouse_cursor_set(QdlPane *pane, GdkCursor *cursor);

void qdl_pane_rangesel_start(QdlPane *pane, const Range *r);
void qdl_pane_rangesel_bound_set(QdlPane *pane, const Range *r);
void qdl_pane_rangesel_stop(QdlPane *pane);

void qdl_pane_edit_start(QdlPane *pane); // nothing when the edited cell lies in another pane
void qdl_pane_edit_stop(QdlPane *pane);

// The same for all panes of a grid.
void scg_special_cursor_start(SheetControlGUI *scg, ItemCursorStyle style, int button);
bool scg_special_cursor_bound_set(SheetControlGUI *scg, const Range *r); // whether it moved
void scg_special_cursor_stop(SheetControlGUI *scg);
void scg_colrow_resize_start(SheetControlGUI *scg, bool is_cols, int index);
void scg_colrow_resize_move(SheetControlGUI *scg, bool is_cols, int position); // in canvas pixels
void scg_colrow_resize_stop(SheetControlGUI *scg);
void scg_edit_start(SheetControlGUI *scg);
void scg_edit_stop(SheetControlGUI *scg);
