#include "gui/sheet_control_gui.h"

#include "core/formula/reference_text.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/selection.h"
#include "gui/grid_item.h"

#include <algorithm>

// ---- The headers

static void draw_name(cairo_t *cr, GtkWidget *bar, const char *name, const cairo_rectangle_int_t &box)
{
    const Ref layout(gtk_widget_create_pango_layout(bar, name));
    int width, height;
    pango_layout_get_pixel_size(layout.get(), &width, &height);
    gtk_render_layout(gtk_widget_get_style_context(bar), cr, box.x + (box.width - width) / 2,
                      box.y + (box.height - height) / 2, layout.get());
}

static gboolean draw_bar(GtkWidget *bar, cairo_t *cr, SheetControlGUI *scg)
{
    const bool is_cols = bar == scg->column_bar;
    const int width = gtk_widget_get_allocated_width(bar), height = gtk_widget_get_allocated_height(bar);
    int x, y;
    ov_canvas_get_scroll_offsets(scg->canvas, &x, &y);
    const int offset = is_cols ? x : y, count = is_cols ? SHEET_MAX_COLS : SHEET_MAX_ROWS;
    gtk_render_background(gtk_widget_get_style_context(bar), cr, 0, 0, width, height);
    int index = grid_index_at(scg->sheet, is_cols, offset);
    int start = grid_distance(scg->sheet, is_cols, 0, index) - offset;
    for (; index < count && start < (is_cols ? width : height); ++index) {
        const int size = grid_distance(scg->sheet, is_cols, index, index + 1);
        if (size == 0)
            continue;
        if (is_cols)
            draw_name(cr, bar, col_name(index), {start, 0, size, height});
        else
            draw_name(cr, bar, row_name(index), {0, start, width, size});
        start += size;
    }
    return true;
}

static void redraw_bars(SheetControlGUI *scg)
{
    gtk_widget_queue_draw(scg->column_bar);
    gtk_widget_queue_draw(scg->row_bar);
}

// ---- What the sheet tells its grid

static SheetControlGUI *grid(SheetControl *sc)
{
    return static_cast<SheetControlGUI *>(sc);
}

static void redraw_range(SheetControl *sc, const Range *r)
{
    // The cursor and wide lines reach a little further, and texts to the cells beside.
    const int x = grid_distance(sc->sheet, true, 0, r->start.col), y = grid_distance(sc->sheet, false, 0, r->start.row);
    ov_canvas_request_redraw(grid(sc)->canvas, x - 3, y - 3,
                             x + grid_distance(sc->sheet, true, r->start.col, r->end.col + 1) + 3,
                             y + grid_distance(sc->sheet, false, r->start.row, r->end.row + 1) + 3);
}

static void redraw_all(SheetControl *sc, bool headers)
{
    gtk_widget_queue_draw(GTK_WIDGET(grid(sc)->canvas));
    if (headers)
        redraw_bars(grid(sc));
}

static void resize(SheetControl *sc, bool)
{
    ov_canvas_set_scroll_region(grid(sc)->canvas, 0, 0, grid_distance(sc->sheet, true, 0, SHEET_MAX_COLS),
                                grid_distance(sc->sheet, false, 0, SHEET_MAX_ROWS));
    redraw_all(sc, true);
}

static void scroll_to(GtkAdjustment *adjustment, const Sheet *sheet, bool is_cols, int index)
{
    const int start = grid_distance(sheet, is_cols, 0, index);
    gtk_adjustment_clamp_page(adjustment, start, start + grid_distance(sheet, is_cols, index, index + 1));
}

static void make_cell_visible(SheetControl *sc, int col, int row, bool)
{
    auto *scrollable = GTK_SCROLLABLE(grid(sc)->canvas);
    scroll_to(gtk_scrollable_get_hadjustment(scrollable), sc->sheet, true, col);
    scroll_to(gtk_scrollable_get_vadjustment(scrollable), sc->sheet, false, row);
}

static void sheet_control_gui_end(SheetControlGUI *scg)
{
    if (scg->view)
        sv_detach_control(scg);
    gtk_widget_destroy(scg->toplevel.get());
}

static GType sheet_control_gui_get_type()
{
    static const GType type = object_class_register<SheetControlGUI, SheetControlGUIFields, SheetControlGUIClass>(
        "SheetControlGUI", sheet_control_get_type(),
        [](SheetControlGUIClass *klass) {
            klass->resize = resize;
            klass->redraw_all = redraw_all;
            klass->redraw_range = redraw_range;
            klass->redraw_headers = [](SheetControl *sc, bool, bool, const Range *) { redraw_bars(grid(sc)); };
            klass->set_zoom_factor = [](SheetControl *sc) { resize(sc, true); };
            klass->make_cell_visible = make_cell_visible;
        },
        sheet_control_gui_end);
    return type;
}

SheetControlGUI *sheet_control_gui_new(SheetView *sv, WorkbookControl *wbc)
{
    auto *scg = static_cast<SheetControlGUI *>(g_object_new(sheet_control_gui_get_type(), nullptr));
    scg->wbc = wbc;
    scg->canvas = reinterpret_cast<OvCanvas *>(ov_canvas_new());
    scg->column_bar = gtk_drawing_area_new();
    scg->row_bar = gtk_drawing_area_new();
    sv_attach_control(sv, scg);
    gtk_widget_set_size_request(scg->column_bar, -1, sheet_row_get_default_size_pixels(scg->sheet) + 4);
    gtk_widget_set_size_request(scg->row_bar, sheet_col_get_default_size_pixels(scg->sheet) * 3 / 4, -1);
    g_signal_connect(scg->column_bar, "draw", G_CALLBACK(draw_bar), scg);
    g_signal_connect(scg->row_bar, "draw", G_CALLBACK(draw_bar), scg);

    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_container_add(GTK_CONTAINER(scrolled), GTK_WIDGET(scg->canvas));
    gtk_widget_set_hexpand(scrolled, true);
    gtk_widget_set_vexpand(scrolled, true);
    for (GtkAdjustment *adjustment : {gtk_scrolled_window_get_hadjustment(GTK_SCROLLED_WINDOW(scrolled)),
                                      gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scrolled))})
        g_signal_connect_swapped(adjustment, "value-changed", G_CALLBACK(redraw_bars), scg);
    scg->toplevel = Ref<GtkWidget>::sink(gtk_grid_new());
    auto *place = GTK_GRID(scg->toplevel.get());
    gtk_grid_attach(place, scg->column_bar, 1, 0, 1, 1);
    gtk_grid_attach(place, scg->row_bar, 0, 1, 1, 1);
    gtk_grid_attach(place, scrolled, 1, 1, 1, 1);

    scg->grid = grid_item_new(scg);
    resize(scg, true);
    return scg;
}

void scg_cursor_move_to(SheetControlGUI *scg, int col, int row)
{
    const CellPos pos = {std::clamp(col, 0, SHEET_MAX_COLS - 1), std::clamp(row, 0, SHEET_MAX_ROWS - 1)};
    sv_selection_reset(scg->view);
    sv_selection_add_pos(scg->view, pos.col, pos.row);
    sv_make_cell_visible(scg->view, pos.col, pos.row, false);
    sheet_update(scg->sheet);
}
