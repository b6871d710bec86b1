// The abstract grid that shows a sheet view: the table of operations through which the model drives it. An operation that
// a class leaves out does nothing.

#pragma once

#include "base/object.h"
#include "core/value/range.h"

struct SheetObject;
struct WorkbookControl;

struct SheetControlFields {
    Sheet *sheet = nullptr;
    SheetView *view = nullptr;
    WorkbookControl *wbc = nullptr; // the window to which the grid belongs
};
struct SheetControl : GObject, SheetControlFields {};
struct SheetControlClass : GObjectClass {
    void (*resize)(SheetControl *sc, bool force_scroll);
    void (*set_zoom_factor)(SheetControl *sc);
    void (*redraw_all)(SheetControl *sc, bool headers);
    void (*redraw_range)(SheetControl *sc, const Range *r);
    void (*redraw_headers)(SheetControl *sc, bool col, bool row, const Range *r); // null: all
    void (*ant)(SheetControl *sc);
    void (*unant)(SheetControl *sc);
    void (*adjust_preferences)(SheetControl *sc);
    void (*scrollbar_config)(SheetControl *sc);
    void (*mode_edit)(SheetControl *sc);
    void (*set_top_left)(SheetControl *sc, int col, int row);
    void (*compute_visible_region)(SheetControl *sc, bool full_recompute);
    void (*make_cell_visible)(SheetControl *sc, int col, int row, bool couple_panes);
    void (*fill_page)(SheetControl *sc);
    void (*cursor_bound)(SheetControl *sc, const Range *r);
    void (*set_panes)(SheetControl *sc);
    void (*object_create_view)(SheetControl *sc, SheetObject *so);
};

GType sheet_control_get_type();
inline bool IS_SHEET_CONTROL(const void *object)
{
    return object_is_a(object, sheet_control_get_type());
}

WorkbookControl *sc_wbc(const SheetControl *sc);
Sheet *sc_sheet(const SheetControl *sc);
SheetView *sc_view(const SheetControl *sc);

void sc_resize(SheetControl *sc, bool force_scroll);
void sc_set_zoom_factor(SheetControl *sc);
void sc_redraw_all(SheetControl *sc, bool headers);
void sc_redraw_range(SheetControl *sc, const Range *r);
void sc_redraw_headers(SheetControl *sc, bool col, bool row, const Range *r);
void sc_ant(SheetControl *sc);
void sc_unant(SheetControl *sc);
void sc_adjust_preferences(SheetControl *sc);
void sc_scrollbar_config(SheetControl *sc);
void sc_mode_edit(SheetControl *sc);
void sc_set_top_left(SheetControl *sc, int col, int row);
void sc_compute_visible_region(SheetControl *sc, bool full_recompute);
void sc_make_cell_visible(SheetControl *sc, int col, int row, bool couple_panes);
// Rows above come into sight where the page would stay empty below its last cells. What was seen stays.
void sc_fill_page(SheetControl *sc);
void sc_cursor_bound(SheetControl *sc, const Range *r);
void sc_set_panes(SheetControl *sc);
void sc_object_create_view(SheetControl *sc, SheetObject *so);
