#include "gui/sheet_control_gui.h"

#include "core/formula/reference_text.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/workbook/sheet_view.h"

#include <algorithm>

// The narrow sheet of this window: its columns and rows are all of the default size.
static int column_width(const Sheet *sheet)
{
    return sheet->cols.default_info.size_pixels;
}

static int row_height(const Sheet *sheet)
{
    return sheet->rows.default_info.size_pixels + 4;
}

static void show_text(cairo_t *cr, GtkWidget *widget, const char *text, const cairo_rectangle_int_t &box, double align)
{
    Ref layout(gtk_widget_create_pango_layout(widget, text));
    int width, height;
    pango_layout_get_pixel_size(layout.get(), &width, &height);
    cairo_save(cr);
    cairo_rectangle(cr, box.x, box.y, box.width, box.height);
    cairo_clip(cr);
    cairo_move_to(cr, box.x + 3 + (box.width - 6 - width) * align, box.y + (box.height - height) / 2);
    pango_cairo_show_layout(cr, layout.get());
    cairo_restore(cr);
}

// ---- The cells, as a canvas item

struct GridItemFields {
    SheetControlGUI *scg = nullptr;
};
struct GridItem : OvCanvasItem, GridItemFields {};

static void grid_item_update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    static_cast<OvCanvasItemClass *>(g_type_class_peek(ov_canvas_item_get_type()))->update(item, i2w_dx, i2w_dy, flags);
    const Sheet *sheet = static_cast<GridItem *>(item)->scg->sheet;
    item->x1 = item->y1 = 0;
    item->x2 = SHEET_MAX_COLS * column_width(sheet);
    item->y2 = SHEET_MAX_ROWS * row_height(sheet);
}

static void draw_cell(cairo_t *cr, GtkWidget *widget, Cell *cell, const cairo_rectangle_int_t &box)
{
    const double align = cell_is_number(cell) ? 1 : 0;
    show_text(cr, widget, value_peek_string(cell->value), box, align);
}

static void grid_item_draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *region)
{
    const SheetControlGUI *scg = static_cast<GridItem *>(item)->scg;
    const Sheet *sheet = scg->sheet;
    const int width = column_width(sheet), height = row_height(sheet);
    cairo_rectangle_int_t area;
    cairo_region_get_extents(region, &area);
    const int last_col = std::min((area.x + area.width) / width, SHEET_MAX_COLS - 1);
    const int last_row = std::min((area.y + area.height) / height, SHEET_MAX_ROWS - 1);

    cairo_set_source_rgb(cr, 1, 1, 1);
    cairo_paint(cr);
    cairo_set_source_rgb(cr, 0.78, 0.78, 0.78);
    cairo_set_line_width(cr, 1);
    for (int col = area.x / width; col <= last_col; ++col) {
        cairo_move_to(cr, (col + 1) * width - 0.5, area.y);
        cairo_rel_line_to(cr, 0, area.height);
    }
    for (int row = area.y / height; row <= last_row; ++row) {
        cairo_move_to(cr, area.x, (row + 1) * height - 0.5);
        cairo_rel_line_to(cr, area.width, 0);
    }
    cairo_stroke(cr);

    cairo_set_source_rgb(cr, 0, 0, 0);
    const auto box = [&](const CellPos &pos) {
        return cairo_rectangle_int_t{pos.col * width, pos.row * height, width - 1, height - 1};
    };
    sheet_each_cell(sheet, {{area.x / width, area.y / height}, {last_col, last_row}},
                    [&](Cell *cell) { draw_cell(cr, GTK_WIDGET(item->canvas), cell, box(cell->pos)); });
    const cairo_rectangle_int_t cursor = box(scg->view->edit_pos);
    cairo_set_line_width(cr, 2);
    cairo_rectangle(cr, cursor.x, cursor.y, cursor.width, cursor.height);
    cairo_stroke(cr);
}

static double grid_item_point(OvCanvasItem *item, double, double, int, int, OvCanvasItem **actual_item)
{
    *actual_item = item;
    return 0;
}

static gboolean grid_item_event(OvCanvasItem *item, GdkEvent *event)
{
    if (event->type != GDK_BUTTON_PRESS)
        return false;
    SheetControlGUI *scg = static_cast<GridItem *>(item)->scg;
    scg_cursor_move_to(scg, int(event->button.x) / column_width(scg->sheet), int(event->button.y) / row_height(scg->sheet));
    return true;
}

static GType grid_item_get_type()
{
    static const GType type = object_class_register<GridItem, GridItemFields, OvCanvasItemClass>(
        "GridItem", ov_canvas_item_get_type(), [](OvCanvasItemClass *klass) {
            klass->update = grid_item_update;
            klass->draw = grid_item_draw;
            klass->point = grid_item_point;
            klass->event = grid_item_event;
        });
    return type;
}

// ---- The headers

static gboolean draw_bar(GtkWidget *bar, cairo_t *cr, SheetControlGUI *scg)
{
    const bool is_cols = bar == scg->column_bar;
    const int size = is_cols ? column_width(scg->sheet) : row_height(scg->sheet);
    const int width = gtk_widget_get_allocated_width(bar), height = gtk_widget_get_allocated_height(bar);
    int x, y;
    ov_canvas_get_scroll_offsets(scg->canvas, &x, &y);
    const int offset = is_cols ? x : y;
    gtk_render_background(gtk_widget_get_style_context(bar), cr, 0, 0, width, height);
    cairo_set_source_rgb(cr, 0.25, 0.25, 0.25);
    const int last = is_cols ? SHEET_MAX_COLS : SHEET_MAX_ROWS;
    for (int i = offset / size; i < last && i * size - offset < (is_cols ? width : height); ++i) {
        const int start = i * size - offset;
        show_text(cr, bar, is_cols ? col_name(i) : row_name(i),
                  is_cols ? cairo_rectangle_int_t{start, 0, size, height} : cairo_rectangle_int_t{0, start, width, size},
                  0.5);
    }
    return true;
}

static void redraw_bars(SheetControlGUI *scg)
{
    gtk_widget_queue_draw(scg->column_bar);
    gtk_widget_queue_draw(scg->row_bar);
}

// ---- The control

static void redraw_range(SheetControl *sc, const Range *r)
{
    const int width = column_width(sc->sheet), height = row_height(sc->sheet);
    ov_canvas_request_redraw(static_cast<SheetControlGUI *>(sc)->canvas, r->start.col * width - 2,
                             r->start.row * height - 2, (r->end.col + 1) * width + 2, (r->end.row + 1) * height + 2);
}

static void redraw_all(SheetControl *sc, bool)
{
    const Range all = {{0, 0}, {SHEET_MAX_COLS - 1, SHEET_MAX_ROWS - 1}};
    redraw_range(sc, &all);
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
            klass->redraw_all = redraw_all;
            klass->redraw_range = redraw_range;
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
    gtk_widget_set_size_request(scg->column_bar, -1, row_height(scg->sheet));
    gtk_widget_set_size_request(scg->row_bar, column_width(scg->sheet), -1);
    g_signal_connect(scg->column_bar, "draw", G_CALLBACK(draw_bar), scg);
    g_signal_connect(scg->row_bar, "draw", G_CALLBACK(draw_bar), scg);

    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_container_add(GTK_CONTAINER(scrolled), GTK_WIDGET(scg->canvas));
    gtk_widget_set_hexpand(scrolled, true);
    gtk_widget_set_vexpand(scrolled, true);
    for (GtkAdjustment *adjustment : {gtk_scrolled_window_get_hadjustment(GTK_SCROLLED_WINDOW(scrolled)),
                                      gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scrolled))})
        g_signal_connect_swapped(adjustment, "value-changed", G_CALLBACK(redraw_bars), scg);
    scg->toplevel = Ref(GTK_WIDGET(g_object_ref_sink(gtk_grid_new())));
    auto *place = GTK_GRID(scg->toplevel.get());
    gtk_grid_attach(place, scg->column_bar, 1, 0, 1, 1);
    gtk_grid_attach(place, scg->row_bar, 0, 1, 1, 1);
    gtk_grid_attach(place, scrolled, 1, 1, 1, 1);

    scg->grid = ov_canvas_item_new(ov_canvas_root(scg->canvas), grid_item_get_type(), "visible", true, nullptr);
    static_cast<GridItem *>(scg->grid)->scg = scg;
    ov_canvas_set_scroll_region(scg->canvas, 0, 0, SHEET_MAX_COLS * column_width(scg->sheet),
                                SHEET_MAX_ROWS * row_height(scg->sheet));
    return scg;
}

static void scroll_to(GtkAdjustment *adjustment, int start, int size)
{
    gtk_adjustment_clamp_page(adjustment, start, start + size);
}

void scg_cursor_move_to(SheetControlGUI *scg, int col, int row)
{
    const CellPos old = scg->view->edit_pos;
    const CellPos pos = {std::clamp(col, 0, SHEET_MAX_COLS - 1), std::clamp(row, 0, SHEET_MAX_ROWS - 1)};
    scg->view->edit_pos = scg->view->edit_pos_real = pos;
    scg->view->selections.front() = {pos, pos};
    for (const CellPos &changed : {old, pos}) {
        const Range range = {changed, changed};
        sc_redraw_range(scg, &range);
    }
    const int width = column_width(scg->sheet), height = row_height(scg->sheet);
    scroll_to(gtk_scrollable_get_hadjustment(GTK_SCROLLABLE(scg->canvas)), pos.col * width, width);
    scroll_to(gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(scg->canvas)), pos.row * height, height);
}
