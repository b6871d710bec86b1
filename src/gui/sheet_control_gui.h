// The grid: what shows one sheet in one window, as a page of its notebook.
//
// It has up to four panes (pane.h), so that frozen columns and rows stay while the rest scrolls:
//
//     2 | 3      0 scrolls both ways and is always there; 1 holds the frozen columns,
//     --+--      3 the frozen rows, 2 the corner of both.
//     1 | 0
//
// A workbook may have thousands of sheets, and most are never looked at: the page is empty until it is turned to. Whatever the
// grid is told before that, it takes from its view when it is made.
//
// The grid belongs to its page: when `outer_table` is destroyed, it ends. The window may end before it; `wbc` is null then.
//
// Most of the time the grid shows a cell cursor. While an object is drawn (`new_object`) or selected (`selected_objects`)
// it shows no selection of cells: grid_objects.h. While a formula is typed, pointing at cells picks a range instead of
// moving the cursor: range_selection.h.

#pragma once

#include "core/sheet/sheet.h"
#include "core/sheet/sheet_object.h"
#include "core/workbook/sheet_control.h"
#include "gui/pane.h"

#include <array>
#include <optional>
#include <unordered_map>
#include <vector>

struct QdlStyle;
struct StyleFont;
struct WorkbookControlGUI;

// Moves the cursor, or what is being picked, by `count` cells, or with `jump` to the edge of the data.
using MovementFunction = void (*)(SheetControlGUI *scg, int count, bool jump, bool horizontal);

// An object's two points in the world of the grid's canvases: x0, y0, x1, y1. The second one may lie left of the first, or
// above it.
using ObjectCoords = std::array<double, 4>;

struct SelectedObject {
    Ref<SheetObject> so;
    ObjectCoords coords;
    Connection unrealized;
};

struct SheetControlGUIFields {
    // These belong to the page.
    GtkWidget *outer_table =
        nullptr;                     // the page itself: the grid area and the scrollbars. The others come with the grid
    GtkWidget *grid_table = nullptr; // the corner, the headers and the panes
    GtkWidget *corner_table = nullptr;
    GtkWidget *select_all_button = nullptr;
    GtkWidget *vscrollbar = nullptr, *hscrollbar = nullptr;
    GtkAdjustment *vadjustment = nullptr, *hadjustment = nullptr;
    Connection vscrolled, hscrolled; // to scrolling.h
    Timer scroll_delay;              // runs while the cells are to follow the scrollbars later
    Timer laying_out;                // and while the scrollbars are to follow the cells
    GtkWidget *label = nullptr;      // the tab's, which the window makes with the page
    struct {
        std::vector<GtkWidget *> buttons; // one for each level of the outline
        GtkWidget *box = nullptr;
    } col_outline, row_outline;

    QdlPane pane[4];
    struct {
        int first = 0, last = -1;
    } laid_out;                     // the rows whose texts may have been laid out to be seen here
    std::optional<CellPos> awaited; // is to be seen as soon as the grid has its size
    int grab_depth = 0;             // while an item holds the pointer, keys wait; Escape ends its drag
    std::vector<Owned<GdkEvent, gdk_event_free>> waiting_keys;

    Ref<SheetObject> new_object; // waits for its place
    std::unordered_map<SheetObject *, SelectedObject> selected_objects;

    struct {
        bool active = false;
        CellPos fixed_corner = {}, moving_corner = {};
        Range shown = {};
    } rangesel;
    struct {
        QdlComment *current = nullptr; // under the pointer
        GtkWidget *popup = nullptr;
        Timer timer;
    } comment;
    struct {
        Timer timer; // runs while a movement waits
        int merged = 0, count = 0;
        bool horizontal = false;
        MovementFunction func = nullptr;
    } movement_queue;
};
struct SheetControlGUI : SheetControl, SheetControlGUIFields {};
struct SheetControlGUIClass : SheetControlClass {};

// The keys and menus are for objects then, not for cells.
inline bool scg_is_among_objects(const SheetControlGUI *scg)
{
    return scg->new_object || !scg->selected_objects.empty();
}

GType sheet_control_gui_get_type();
inline bool IS_SHEET_CONTROL_GUI(const void *object)
{
    return object_is_a(object, sheet_control_gui_get_type());
}
inline SheetControlGUI *SHEET_CONTROL_GUI(void *control)
{
    return static_cast<SheetControlGUI *>(static_cast<GObject *>(control));
}

// Its page, scg_toplevel, is still to be put somewhere, and owns it from then on.
SheetControlGUI *sheet_control_gui_new(SheetView *sv, WorkbookControlGUI *wbcg);
void scg_make_grid(SheetControlGUI *scg); // once: the window does it before it turns to the page

// Every pane that is there, the last first.
template <class Function>
void scg_each_pane(SheetControlGUI *scg, Function &&function)
{
    for (int i = 4; i-- > 0;)
        if (scg->pane[i].is_active)
            function(&scg->pane[i]);
}

QdlCanvas *scg_pane(const SheetControlGUI *scg, int index);   // null when the pane isn't there
WorkbookControlGUI *scg_get_wbcg(const SheetControlGUI *scg); // null once the window is gone
GtkWidget *scg_toplevel(const SheetControlGUI *scg);
void scg_take_focus(SheetControlGUI *scg);
StyleFont *scg_get_style_font(PangoContext *context, const Sheet *sheet, const QdlStyle *style); // at the sheet's zoom

void scg_resize(SheetControlGUI *scg); // after anything that changes the size of headers or panes
void scg_set_zoom_factor(SheetControlGUI *scg);
void scg_redraw_all(SheetControlGUI *scg, bool headers);
void scg_adjust_preferences(SheetControlGUI *scg);
void scg_ant(SheetControlGUI *scg); // frames what was copied
void scg_unant(SheetControlGUI *scg);
void scg_show_cursors(SheetControlGUI *scg, bool visible);
