#include "gui/header_bar.h"

#include "core/formula/reference_text.h"
#include "core/sheet/colrow_store.h"
#include "gui/grid_canvas.h"
#include "gui/scrolling.h"

struct ItemBarFields {
    QdlCanvas *gcanvas = nullptr;
    bool is_col_header = false;
};
struct ItemBar : OvCanvasItem, ItemBarFields {};

static void update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    static_cast<OvCanvasItemClass *>(g_type_class_peek(ov_canvas_item_get_type()))->update(item, i2w_dx, i2w_dy, flags);
    item->x1 = item->y1 = 0;
    item->x2 = item->y2 = G_MAXINT / 2;
}

static void draw_name(cairo_t *cr, GtkWidget *widget, const char *name, const cairo_rectangle_int_t &box)
{
    const Ref layout(gtk_widget_create_pango_layout(widget, name));
    int width, height;
    pango_layout_get_pixel_size(layout.get(), &width, &height);
    gtk_render_frame(gtk_widget_get_style_context(widget), cr, box.x, box.y, box.width, box.height);
    gtk_render_layout(gtk_widget_get_style_context(widget), cr, box.x + (box.width - width) / 2,
                      box.y + (box.height - height) / 2, layout.get());
}

static void draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *)
{
    const auto *ib = static_cast<ItemBar *>(item);
    const QdlCanvas *gcanvas = ib->gcanvas;
    const bool is_cols = ib->is_col_header;
    GtkWidget *widget = GTK_WIDGET(item->canvas);
    int index = is_cols ? gcanvas->top_left.col : gcanvas->top_left.row;
    int start = is_cols ? gcanvas->top_left_px.col : gcanvas->top_left_px.row;
    const int last = is_cols ? gcanvas->last_partial.col : gcanvas->last_partial.row;
    for (; index <= last; ++index) {
        const int size = scg_colrow_distance_get(gcanvas->scg, is_cols, index, index + 1);
        if (is_cols)
            draw_name(cr, widget, col_name(index), {start, 0, size, gtk_widget_get_allocated_height(widget)});
        else
            draw_name(cr, widget, row_name(index), {0, start, gtk_widget_get_allocated_width(widget), size});
        start += size;
    }
}

GType item_bar_get_type()
{
    static const GType type = object_class_register<ItemBar, ItemBarFields, OvCanvasItemClass>(
        "ItemBar", ov_canvas_item_get_type(), [](OvCanvasItemClass *klass) {
            klass->update = update;
            klass->draw = draw;
        });
    return type;
}

ItemBar *item_bar_new(OvCanvasGroup *group, QdlCanvas *gcanvas, bool is_col_header)
{
    auto *ib = static_cast<ItemBar *>(ov_canvas_item_new(group, item_bar_get_type(), "visible", true, nullptr));
    ib->gcanvas = gcanvas;
    ib->is_col_header = is_col_header;
    return ib;
}

int item_bar_calc_size(ItemBar *ib)
{
    const Sheet *sheet = ib->gcanvas->scg->sheet;
    return ib->is_col_header ? sheet_row_get_default_size_pixels(sheet) + 4 : sheet_col_get_default_size_pixels(sheet) * 3 / 4;
}
