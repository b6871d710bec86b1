/*
 * Builds, sizes, redraws and takes down the grid that shows one sheet in one window.
 * sheet_control_gui_new makes an empty page tied to a view, and scg_make_grid later fills it with
 * the corner, the main pane and the scrollbars. The model's calls come in through the class's
 * function table, where if_made drops nearly all of them until the main pane is there. The work
 * itself is mostly a walk over the active panes; set_panes adds the frozen ones or lets them go,
 * and scg_resize then makes headers, corner and frozen panes fit each other. The end may start
 * from the page or from the control, and both ways pass through leave_page once.
 */
#include "gui/sheet_control_gui.h"

#include "core/command/cmd_group.h"
#include "core/command/object_actions.h"
#include "core/style/style.h"
#include "core/workbook/selection.h"
#include "gui/comment_popup.h"
#include "gui/grid_canvas.h"
#include "gui/grid_item.h"
#include "gui/grid_objects.h"
#include "gui/header_bar.h"
#include "gui/range_selection.h"
#include "gui/scrolling.h"
#include "gui/workbook_control_gui.h"
#include "widgets/compact.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

QdlCanvas *scg_pane(const SheetControlGUI *scg, int index)
{
    g_return_val_if_fail(IS_SHEET_CONTROL_GUI(scg), nullptr);
    g_return_val_if_fail(index >= 0, nullptr);
    g_return_val_if_fail(index < 4, nullptr);
    return scg->pane[index].gcanvas;
}

WorkbookControlGUI *scg_get_wbcg(const SheetControlGUI *scg)
{
    g_return_val_if_fail(IS_SHEET_CONTROL_GUI(scg), nullptr);
    return static_cast<WorkbookControlGUI *>(scg->wbc);
}

GtkWidget *scg_toplevel(const SheetControlGUI *scg)
{
    g_return_val_if_fail(IS_SHEET_CONTROL_GUI(scg), nullptr);
    return scg->outer_table;
}

void scg_take_focus(SheetControlGUI *scg)
{
    // The keys go to the main pane whichever panes are there, as it is the one that always exists.
    // leave_page relies on this: it looks for the focus on that canvas alone.
    if (const WorkbookControlGUI *wbcg = scg_get_wbcg(scg); wbcg && wbcg->toplevel)
        gtk_window_set_focus(wbcg_toplevel(wbcg), GTK_WIDGET(scg->pane[0].gcanvas));
}

StyleFont *scg_get_style_font(PangoContext *context, const Sheet *sheet, const QdlStyle *style)
{
    // Without a sheet the font is made at zoom 1, its plain size.
    return mstyle_get_font(style, context, sheet ? sheet->last_zoom_factor_used : 1);
}

// ---- Redrawing

static void redraw_canvas(OvCanvas *canvas)
{
    // A pane may lack a header, so a null canvas is let pass here and callers needn't ask.
    if (canvas)
        ov_canvas_request_redraw(canvas, 0, 0, G_MAXINT, G_MAXINT);
}

void scg_redraw_all(SheetControlGUI *scg, bool headers)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    scg_each_pane(scg, [&](const QdlPane *pane) {
        redraw_canvas(pane->gcanvas);
        item_grid_texts_changed(pane->grid_item);
        if (headers) {
            redraw_canvas(pane->col_header.canvas);
            redraw_canvas(pane->row_header.canvas);
        }
    });
}

// A range of a few columns or rows needs only its own part of the header.
static void redraw_header(const SheetControlGUI *scg, const QdlPane *pane, bool is_cols, const Range *r)
{
    QdlSimpleCanvas *canvas = is_cols ? pane->col_header.canvas : pane->row_header.canvas;
    if (!canvas)
        return;
    const int first = r ? (is_cols ? r->start.col : r->start.row) : 0,
              last = r ? (is_cols ? r->end.col : r->end.row) : 0;
    // A null range, or one that is long, redraws the whole header. The difference of the ends is
    // compared, not the count: columns 3 to 22 differ by 19 and are redrawn in part, 3 to 23
    // differ by 20 and take the whole.
    if (!r || std::abs(last - first) >= (is_cols ? 20 : 50)) {
        redraw_canvas(canvas);
        return;
    }
    const QdlCanvas *gcanvas = pane->gcanvas;
    // The start is the pixel of the first visible column or row plus the distance from there to
    // the range. With column 5 at pixel 400 and columns 64 wide, a range of columns 7 to 8 starts
    // at 400 + 128 = 528.
    const int start =
        is_cols ? gcanvas->top_left_px.col + scg_colrow_distance_get(scg, true, gcanvas->top_left.col, first)
                : gcanvas->top_left_px.row + scg_colrow_distance_get(scg, false, gcanvas->top_left.row, first);
    // The distance leaves out its second end, hence last + 1; one more pixel is added beyond it.
    // For columns 7 to 8 from above, the end is 528 + 128 + 1 = 657.
    const int end = start + scg_colrow_distance_get(scg, is_cols, first, last + 1) + 1;
    ov_canvas_request_redraw(canvas, is_cols ? start : 0, is_cols ? 0 : start, is_cols ? end : G_MAXINT,
                             is_cols ? G_MAXINT : end);
}

static void redraw_headers(SheetControlGUI *scg, bool cols, bool rows, const Range *r)
{
    scg_each_pane(scg, [&](const QdlPane *pane) {
        if (cols)
            redraw_header(scg, pane, true, r);
        if (rows)
            redraw_header(scg, pane, false, r);
    });
}

void scg_show_cursors(SheetControlGUI *scg, bool visible)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    // Switching the cursor items isn't enough, because the selection also shows in the cells and
    // in the headers. Each selected range is therefore redrawn in both, for this grid alone.
    scg_each_pane(scg, [&](const QdlPane *pane) { item_cursor_set_visibility(pane->cursor.selection, visible); });
    for (const Range &r : scg->view->selections) {
        sc_redraw_range(scg, &r);
        sc_redraw_headers(scg, true, true, &r);
    }
}

// ---- The frames around what was copied

void scg_unant(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    scg_each_pane(scg, [](QdlPane *pane) {
        // The list is emptied before its items are destroyed, so the pane never holds a pointer to
        // a mark that is gone, and a second call finds nothing to do.
        for (ItemCursor *mark : std::exchange(pane->cursor.marks, {}))
            ov_canvas_item_destroy(reinterpret_cast<OvCanvasItem *>(mark));
    });
}

void scg_ant(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    // Old frames go first, or a repeated call would stack new ones over them. Each range then gets
    // a mark of its own in every active pane: two ranges with four panes make eight marks.
    scg_unant(scg);
    for (const Range &r : scg->view->ants)
        scg_each_pane(scg, [&](QdlPane *pane) {
            ItemCursor *mark = item_cursor_new(pane->gcanvas->cell_layer, scg, ITEM_CURSOR_ANTED);
            item_cursor_bound_set(mark, &r);
            pane->cursor.marks.push_back(mark);
        });
}

// ---- The corner

static void outline_chosen(GtkWidget *button, SheetControlGUI *scg)
{
    // Only the buttons for columns carry this datum; for those of the rows it is null, which reads
    // as false.
    const bool is_cols = g_object_get_data(G_OBJECT(button), "is_cols");
    const auto &buttons = is_cols ? scg->col_outline.buttons : scg->row_outline.buttons;
    // The level isn't stored with the button but follows from its place in the list: the first one
    // gives level 1, the third level 3. The list must therefore stay in the order of the levels.
    const auto chosen = std::ranges::find(buttons, button);
    g_return_if_fail(chosen != buttons.end());
    // What is being typed is stored first, since the change may hide the cell it belongs to. If
    // that fails, the outline stays as it is.
    if (wbcg_edit_store_before_hiding(scg_get_wbcg(scg)))
        (void)cmd_global_outline_change(scg->wbc, is_cols, int(chosen - buttons.begin()) + 1);
}

static void corner_button_looks(GtkWidget *button)
{
    // A click here must not take the keys away from the cells. The style then removes the theme's
    // padding and least size, so that the button can be as small as scg_resize asks.
    gtk_widget_set_can_focus(button, false);
    widget_add_css(button,
                   "* { padding: 0; margin: 0; min-width: 0; min-height: 0; border-radius: 0; box-shadow: none; }");
}

static GtkWidget *outline_button_new(SheetControlGUI *scg, bool is_cols, int level)
{
    GtkWidget *button = gtk_button_new(), *label = gtk_label_new(nullptr);
    corner_button_looks(button);
    const OwnedText markup(g_strdup_printf("<small>%d</small>", level));
    gtk_label_set_markup(GTK_LABEL(label), markup.get());
    gtk_container_add(GTK_CONTAINER(button), label);
    if (is_cols)
        g_object_set_data(G_OBJECT(button), "is_cols", GINT_TO_POINTER(1));
    g_signal_connect(button, "clicked", G_CALLBACK(outline_chosen), scg);
    gtk_widget_show_all(button);
    return button;
}

// One button for each level, and one for what is in no group.
static void update_outline_buttons(SheetControlGUI *scg, bool is_cols, int width, int height)
{
    const Sheet *sheet = scg->sheet;
    const ItemBar *bar = is_cols ? scg->pane[0].col_header.bar : scg->pane[0].row_header.bar;
    auto &buttons = is_cols ? scg->col_outline.buttons : scg->row_outline.buttons;
    GtkWidget *box = is_cols ? scg->col_outline.box : scg->row_outline.box;
    const int level = (is_cols ? sheet->cols : sheet->rows).max_outline_level;
    // A deepest level of 2 gives three buttons, a level of 0 none at all. None are wanted either
    // while the sheet doesn't display its outlines.
    const size_t wanted = sheet->display_outlines && level > 0 ? size_t(level) + 1 : 0;
    // Buttons are added and removed at the end only, so those that stay keep their place in the
    // list, and with it the level that outline_chosen reads from it.
    while (buttons.size() > wanted) {
        gtk_widget_destroy(buttons.back());
        buttons.pop_back();
    }
    while (buttons.size() < wanted) {
        buttons.push_back(outline_button_new(scg, is_cols, int(buttons.size()) + 1));
        gtk_box_pack_start(GTK_BOX(box), buttons.back(), true, true, 0);
    }
    const Owned<PangoAttrList, pango_attr_list_unref> font(pango_attr_list_new());
    if (wanted)
        pango_attr_list_insert(font.get(), pango_attr_font_desc_new(item_bar_normal_font(bar)));
    // Buttons that were already there are gone through as well, because the header's font and the
    // sizes may have changed while the number of levels did not.
    for (GtkWidget *button : buttons) {
        gtk_label_set_attributes(GTK_LABEL(gtk_bin_get_child(GTK_BIN(button))), font.get());
        gtk_widget_set_size_request(button, width, height);
    }
}

// ---- Sizes

// Gives a pane's headers their thickness; the results are that of the column header and of the row header.
static std::pair<int, int> size_headers(const QdlPane *pane, double zoom)
{
    // A header the pane doesn't have counts as 0 in the result.
    int height = 0, width = 0;
    if (QdlSimpleCanvas *canvas = pane->col_header.canvas) {
        height = item_bar_calc_size(pane->col_header.bar);
        gtk_widget_set_size_request(GTK_WIDGET(canvas), -1, height);
        // The widget is sized in pixels but the scroll region in the canvas's own units, so the
        // thickness is divided by the zoom: 30 pixels at a zoom of 1.5 are 20 units.
        ov_canvas_set_scroll_region(canvas, 0, 0, canvas->scroll_x2, height / zoom);
    }
    if (QdlSimpleCanvas *canvas = pane->row_header.canvas) {
        width = item_bar_calc_size(pane->row_header.bar);
        gtk_widget_set_size_request(GTK_WIDGET(canvas), width, -1);
        ov_canvas_set_scroll_region(canvas, 0, 0, width / zoom, canvas->scroll_y2);
    }
    return {height, width};
}

void scg_resize(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    const Sheet *sheet = scg->sheet;
    const double zoom = sheet->last_zoom_factor_used;
    const QdlPane *main = &scg->pane[0], *cols = &scg->pane[1], *corner = &scg->pane[2], *rows = &scg->pane[3];
    // The main pane has both headers, so its measures serve for the corner too. The frozen panes
    // size theirs separately below.
    const auto [height, width] = size_headers(main, zoom);
    const int above = item_bar_indent(main->col_header.bar), beside = item_bar_indent(main->row_header.bar);
    // The button gets what the two indents leave over, and the outline boxes lie beside and above
    // it. With a row header 44 wide and indented by 12, it is 32 wide.
    gtk_widget_set_size_request(scg->select_all_button, width - beside, height - above);
    const int group = item_bar_group_size(main->col_header.bar, sheet->cols.max_outline_level);
    update_outline_buttons(scg, true, group, group);
    // The width of -1 sets no least width, so these buttons take what their box gives them; only
    // their height is fixed, to match the button beside them.
    update_outline_buttons(scg, false, -1, height - above);

    // Frozen panes are as large as what they show.
    const CellPos from = scg->view->frozen_top_left, to = scg->view->unfrozen_top_left;
    const bool is_frozen = sv_is_frozen(scg->view);
    // The distance runs from the first frozen column up to the first one that isn't: from column 1
    // to column 3 it is the widths of columns 1 and 2.
    const int frozen_width = is_frozen ? scg_colrow_distance_get(scg, true, from.col, to.col) : 0;
    const int frozen_height = is_frozen ? scg_colrow_distance_get(scg, false, from.row, to.row) : 0;
    // The 0 stands for the direction in which the pane scrolls along with the main one. There it
    // has no size of its own and expands with its cell of the table, as attach was told.
    if (cols->is_active) {
        size_headers(cols, zoom);
        qdl_simple_canvas_set_size(cols->gcanvas, frozen_width, 0);
        qdl_simple_canvas_set_size(cols->col_header.canvas, frozen_width, 0);
    }
    if (rows->is_active) {
        size_headers(rows, zoom);
        qdl_simple_canvas_set_size(rows->gcanvas, 0, frozen_height);
        qdl_simple_canvas_set_size(rows->row_header.canvas, 0, frozen_height);
    }
    if (corner->is_active)
        qdl_simple_canvas_set_size(corner->gcanvas, frozen_width, frozen_height);
    scg_each_pane(scg, [](const QdlPane *pane) { qdl_canvas_compute_visible_region(pane->gcanvas, true); });
}

void scg_set_zoom_factor(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    // The panes take the new zoom before the sizes are worked out, because scg_resize measures the
    // headers as they are then.
    scg_each_pane(scg, qdl_pane_set_zoom);
    scg_resize(scg);
}

void scg_adjust_preferences(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    const Sheet *sheet = scg->sheet;
    scg_each_pane(scg, [&](const QdlPane *pane) {
        if (pane->col_header.canvas)
            gtk_widget_set_visible(GTK_WIDGET(pane->col_header.canvas), !sheet->hide_col_header);
        if (pane->row_header.canvas)
            gtk_widget_set_visible(GTK_WIDGET(pane->row_header.canvas), !sheet->hide_row_header);
    });
    // The corner lies where both headers meet, so it goes as soon as either of them is hidden.
    gtk_widget_set_visible(scg->corner_table, !sheet->hide_col_header && !sheet->hide_row_header);
    // The control can outlast its window, and `wbc` is null from then on; the scrollbars are then
    // left as they are.
    if (scg->wbc) {
        const WorkbookView *wbv = scg->view->wbv;
        gtk_widget_set_visible(scg->hscrollbar, wbv->show_horizontal_scrollbar);
        gtk_widget_set_visible(scg->vscrollbar, wbv->show_vertical_scrollbar);
    }
}

// ---- Frozen panes

static void attach(GtkWidget *grid, void *child, int col, int row, bool hexpand, bool vexpand)
{
    GtkWidget *widget = GTK_WIDGET(child);
    gtk_widget_set_hexpand(widget, hexpand);
    gtk_widget_set_vexpand(widget, vexpand);
    // Whoever shows the whole page must not bring back what the sheet hides.
    gtk_widget_show(widget);
    gtk_widget_set_no_show_all(widget, true);
    gtk_grid_attach(GTK_GRID(grid), widget, col, row, 1, 1);
}

static void add_pane(SheetControlGUI *scg, int index)
{
    // A pane that is already there is kept, so set_panes may call this each time the frozen area
    // changes.
    QdlPane *pane = &scg->pane[index];
    if (pane->is_active)
        return;
    // Panes 0 and 3 move sideways with the scrollbar, 0 and 1 up and down. A direction that
    // scrolls puts the pane in column or row 2 of the table, a frozen one in 1, and the headers
    // take 0: pane 1 stands in column 1, row 2.
    const bool scrolls_across = index == 0 || index == 3, scrolls_down = index < 2;
    qdl_pane_init(pane, scg, scrolls_down, scrolls_across, index);
    attach(scg->grid_table, pane->gcanvas, scrolls_across ? 2 : 1, scrolls_down ? 2 : 1, scrolls_across, scrolls_down);
    if (pane->col_header.canvas)
        attach(scg->grid_table, pane->col_header.canvas, scrolls_across ? 2 : 1, 0, scrolls_across, false);
    if (pane->row_header.canvas)
        attach(scg->grid_table, pane->row_header.canvas, 0, scrolls_down ? 2 : 1, false, scrolls_down);
}

static void set_panes(SheetControlGUI *scg)
{
    const CellPos from = scg->view->frozen_top_left, to = scg->view->unfrozen_top_left;
    constexpr int last_col = SHEET_MAX_COLS - 1, last_row = SHEET_MAX_ROWS - 1;
    const bool is_frozen = sv_is_frozen(scg->view);
    // Nothing was frozen and nothing is to be. Pane 2 needn't be asked about, as it is only ever
    // added together with 1 and 3.
    if (!is_frozen && !scg->pane[1].is_active && !scg->pane[3].is_active)
        return;
    // What is picked, selected or edited must not hold on to a pane that goes, nor be missing from one that comes.
    if (scg->rangesel.active)
        scg_rangesel_stop(scg, false);
    // Editing stops in all panes before any of them changes, and the flag remembers to start it
    // again at the end, once the new panes are in place.
    bool is_edited = false;
    scg_each_pane(scg, [&](QdlPane *pane) {
        is_edited |= pane->editor != nullptr;
        qdl_pane_edit_stop(pane);
    });
    if (is_frozen) {
        QdlCanvas *main = scg->pane[0].gcanvas;
        // The bounds share out the cells without overlap. With `from` at column 0, row 0 and `to`
        // at column 2, row 3, pane 0 starts at column 2, row 3; pane 1 has columns 0 to 1 from row
        // 3 down, pane 2 columns 0 to 1 of rows 0 to 2, and pane 3 those rows from column 2 on.
        qdl_pane_bound_set(&scg->pane[0], to.col, to.row, last_col, last_row);
        // The main pane is moved only if it shows cells that are now frozen: with `to` at column
        // 3, a left column of 1 becomes 3, while 10 stays.
        qdl_canvas_set_origin(main, std::max(main->top_left.col, to.col), std::max(main->top_left.row, to.row), false);
        if (to.col > from.col) {
            add_pane(scg, 1);
            qdl_pane_bound_set(&scg->pane[1], from.col, to.row, to.col - 1, last_row);
        }
        if (to.col > from.col && to.row > from.row) {
            add_pane(scg, 2);
            qdl_pane_bound_set(&scg->pane[2], from.col, from.row, to.col - 1, to.row - 1);
        }
        if (to.row > from.row) {
            add_pane(scg, 3);
            qdl_pane_bound_set(&scg->pane[3], to.col, from.row, last_col, to.row - 1);
        }
    } else {
        // This comes before the release, while the panes it may touch are all still there.
        scg_mode_edit(scg);
        for (QdlPane *pane : {&scg->pane[1], &scg->pane[2], &scg->pane[3]})
            if (pane->is_active)
                qdl_pane_release(pane);
        qdl_pane_bound_set(&scg->pane[0], 0, 0, last_col, last_row);
    }
    // attach has shown the headers of any new pane, so this has to hide them again where the sheet
    // wants none. The sizes follow, and only then are the frozen panes scrolled to their first
    // cells.
    scg_adjust_preferences(scg);
    scg_set_zoom_factor(scg);
    if (scg->pane[1].is_active)
        qdl_canvas_set_left_col(scg->pane[1].gcanvas, from.col);
    if (scg->pane[2].is_active)
        qdl_canvas_set_origin(scg->pane[2].gcanvas, from.col, from.row, true);
    if (scg->pane[3].is_active)
        qdl_canvas_set_top_row(scg->pane[3].gcanvas, from.row);
    if (is_edited) {
        scg_each_pane(scg, qdl_pane_edit_stop); // scrolling may have brought it to where it doesn't stay
        scg_edit_start(scg);
    }
}

// ---- Its life

// What the model tells before the grid is made, its view knows by then.
template <auto operation, class... Arguments>
static void if_made(SheetControl *sc, Arguments... arguments)
{
    // The main pane being active is what marks the grid as made; scg_make_grid asks the same. The
    // operation is a template argument, so each use becomes a plain function that fits into the
    // class's table.
    if (SheetControlGUI *scg = SHEET_CONTROL_GUI(sc); scg->pane[0].is_active)
        operation(scg, arguments...);
}

static void sheet_control_gui_fill(SheetControlGUIClass *klass)
{
    // The flag that comes with the call is dropped: every resize works out all sizes.
    klass->resize = if_made<[](SheetControlGUI *scg, bool) { scg_resize(scg); }>;
    klass->set_zoom_factor = if_made<scg_set_zoom_factor>;
    klass->redraw_all = if_made<scg_redraw_all>;
    klass->redraw_range = if_made<[](SheetControlGUI *scg, const Range *r) {
        scg_each_pane(scg, [&](const QdlPane *pane) { qdl_canvas_redraw_range(pane->gcanvas, r); });
    }>;
    klass->redraw_headers = if_made<redraw_headers>;
    klass->ant = if_made<scg_ant>;
    klass->unant = if_made<scg_unant>;
    klass->adjust_preferences = if_made<scg_adjust_preferences>;
    klass->scrollbar_config = if_made<scg_scrollbar_config>;
    klass->set_top_left = if_made<[](SheetControlGUI *scg, int col, int row) {
        scg_set_left_col(scg, col);
        scg_set_top_row(scg, row);
    }>;
    klass->compute_visible_region = if_made<[](SheetControlGUI *scg, bool full_recompute) {
        scg_each_pane(scg,
                      [&](const QdlPane *pane) { qdl_canvas_compute_visible_region(pane->gcanvas, full_recompute); });
    }>;
    // This one isn't wrapped in if_made, so a wish to see a cell reaches scg_make_cell_visible
    // even before the grid is made.
    klass->make_cell_visible = [](SheetControl *sc, int col, int row, bool couple_panes) {
        scg_make_cell_visible(SHEET_CONTROL_GUI(sc), col, row, false, couple_panes);
    };
    klass->fill_page = if_made<scg_fill_page>;
    klass->cursor_bound = if_made<[](SheetControlGUI *scg, const Range *r) {
        scg_each_pane(scg, [&](QdlPane *pane) { qdl_pane_cursor_bound_set(pane, r); });
    }>;
    klass->set_panes = if_made<set_panes>;
    klass->mode_edit = if_made<scg_leave_objects>;
    klass->object_create_view = if_made<[](SheetControlGUI *scg, SheetObject *so) {
        scg_each_pane(scg, [&](QdlPane *pane) { sheet_object_new_view(so, pane); });
    }>;
    // This is no member of the class but a function pointer outside it, set when the class is
    // filled. The objects come in no particular order, since they are kept in an unordered map.
    objects_selected_on = [](const SheetControl *sc) {
        std::vector<SheetObject *> objects;
        for (const auto &[so, selected] : static_cast<const SheetControlGUI *>(sc)->selected_objects)
            objects.push_back(so);
        return objects;
    };
}

// Lets go of the page and of everything on it.
static void leave_page(SheetControlGUI *scg)
{
    // These two work on the view's cells and ranges, so they must run before the control is
    // detached from it at the end.
    if (scg->view) {
        scg_mode_edit(scg);
        scg_unant(scg);
    }
    if (scg->comment.current)
        scg_comment_unselect(scg, scg->comment.current);
    // No timer may fire into a grid whose panes are gone, so all of them stop before the release,
    // and the waiting movement is forgotten.
    scg->movement_queue.timer.stop();
    scg->movement_queue.func = nullptr;
    scg->scroll_delay.stop();
    scg->laying_out.stop();
    if (const WorkbookControlGUI *wbcg = scg_get_wbcg(scg);
        wbcg && wbcg->toplevel && gtk_window_get_focus(wbcg_toplevel(wbcg)) == GTK_WIDGET(scg->pane[0].gcanvas))
        gtk_window_set_focus(wbcg_toplevel(wbcg), nullptr);
    // Null tells sheet_control_gui_end that the page has been left already, so the work isn't done
    // twice.
    scg->outer_table = nullptr;
    scg_each_pane(scg, qdl_pane_release);
    if (scg->view)
        sv_detach_control(scg);
}

static void page_destroyed(GtkWidget *, SheetControlGUI *scg)
{
    // The page holds the reference that sheet_control_gui_new created, and gives it up here.
    // Leaving comes first, as the control may end with that reference.
    leave_page(scg);
    g_object_unref(scg);
}

// The view may end first, while the page still stands in its notebook.
static void sheet_control_gui_end(SheetControlGUI *scg)
{
    if (GtkWidget *page = scg->outer_table) {
        // The handler has to go before the page is destroyed: page_destroyed would otherwise leave
        // the page again and give up a reference of a control that is already ending.
        g_signal_handlers_disconnect_by_data(page, scg);
        leave_page(scg);
        gtk_widget_destroy(page);
    }
    // The window's set holds a bare pointer, entered by sheet_control_gui_new, which must not
    // outlive the control.
    if (WorkbookControlGUI *wbcg = scg_get_wbcg(scg))
        wbcg->grids.erase(scg);
}

GType sheet_control_gui_get_type()
{
    static const GType type = object_class_register<SheetControlGUI, SheetControlGUIFields, SheetControlGUIClass>(
        "SheetControlGUI", sheet_control_get_type(), sheet_control_gui_fill, sheet_control_gui_end);
    return type;
}

static void make_corner(SheetControlGUI *scg)
{
    scg->select_all_button = gtk_button_new();
    corner_button_looks(scg->select_all_button);
    atk_object_set_name(gtk_widget_get_accessible(scg->select_all_button), _("Select all cells"));
    g_signal_connect_swapped(scg->select_all_button, "clicked", G_CALLBACK(scg_select_all), scg);
    scg->col_outline.box = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
    scg->row_outline.box = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 0);
    for (GtkWidget *box : {scg->col_outline.box, scg->row_outline.box})
        gtk_box_set_homogeneous(GTK_BOX(box), true);
    scg->corner_table = gtk_grid_new();
    // The boxes lie above and to the left of the button, which has the inner place next to both
    // headers. The outer place at 0, 0 stays empty.
    attach(scg->corner_table, scg->col_outline.box, 1, 0, false, true);
    attach(scg->corner_table, scg->row_outline.box, 0, 1, true, false);
    attach(scg->corner_table, scg->select_all_button, 1, 1, false, false);
}

void scg_make_grid(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    if (scg->pane[0].is_active)
        return;
    make_corner(scg);
    scg->grid_table = gtk_grid_new();
    attach(scg->grid_table, scg->corner_table, 0, 0, false, false);
    // From here on if_made lets the model's calls through.
    add_pane(scg, 0);
    scg->vadjustment = gtk_adjustment_new(0, 0, 0, 1, 1, 1);
    scg->hadjustment = gtk_adjustment_new(0, 0, 0, 1, 1, 1);
    scg->vscrollbar = gtk_scrollbar_new(GTK_ORIENTATION_VERTICAL, scg->vadjustment);
    scg->hscrollbar = gtk_scrollbar_new(GTK_ORIENTATION_HORIZONTAL, scg->hadjustment);
    scg_scrollbars_connect(scg);
    attach(scg->outer_table, scg->grid_table, 0, 0, true, true);
    attach(scg->outer_table, scg->vscrollbar, 1, 0, false, true);
    attach(scg->outer_table, scg->hscrollbar, 0, 1, true, false);
    // The view's state is taken over only now, because what it sets off may reach the panes as
    // well as the scrollbars, and all of them have to exist. The preferences then hide what attach
    // has shown.
    sv_init_control(scg);
    scg_adjust_preferences(scg);
}

SheetControlGUI *sheet_control_gui_new(SheetView *sv, WorkbookControlGUI *wbcg)
{
    g_return_val_if_fail(IS_SHEET_VIEW(sv), nullptr);
    auto *scg = static_cast<SheetControlGUI *>(g_object_new(sheet_control_gui_get_type(), nullptr));
    scg->wbc = wbcg;
    wbcg->grids.insert(scg);
    scg->outer_table = gtk_grid_new();
    // A notebook turns only to pages whose widget is visible, so the page is shown even while it
    // is empty.
    gtk_widget_show(scg->outer_table);
    // The tabs find the control of a page by this key, so both places must use the same name.
    g_object_set_data(G_OBJECT(scg->outer_table), "SheetControl", scg);
    // No reference is handed to the caller: the first one belongs to the page and ends with its
    // "destroy".
    g_signal_connect(scg->outer_table, "destroy", G_CALLBACK(page_destroyed), scg);
    sv_attach_control(sv, scg);
    return scg;
}
