/*
 * Paints a grid of sample cells on a canvas without a sheet behind them. For sizes, styles and
 * values the class is asked first, and the item's defaults fill the gaps. `draw` turns the area to
 * be repainted into a range of cells with `find`, and `PreviewPainter` makes a short-lived cell
 * for each text in that range. Nothing about single cells is stored between two paintings, so a
 * derived class must be able to answer again whenever a part is redrawn.
 */
#include "widgets/preview_grid.h"

#include "base/property.h"
#include "canvas/canvas.h"
#include "canvas/geometry.h"
#include "core/sheet/cell.h"
#include "core/sheet/cell_draw.h"
#include "core/sheet/colrow.h"
#include "widgets/cell_painter.h"

#include <algorithm>

static int size_of(PreviewGrid *pg, bool is_cols, int index)
{
    const auto *klass = object_class<PreviewGridClass>(pg);
    const auto get = is_cols ? klass->get_col_width : klass->get_row_height;
    const int own = get ? get(pg, index) : 0;
    // A size of 0 or less from the class means the default, so a class can't hide a column this
    // way. The default is limited while still unsigned, because a huge one could turn negative as
    // an int.
    return own > 0 ? own : int(std::min(is_cols ? pg->default_col_width : pg->default_row_height, guint(PIXEL_LIMIT)));
}

// The style is lent in both cases; the caller must not release it.
static const QdlStyle *style_of(PreviewGrid *pg, int col, int row)
{
    const auto *klass = object_class<PreviewGridClass>(pg);
    const QdlStyle *own = klass->get_style ? klass->get_style(pg, col, row) : nullptr;
    return own ? own : pg->default_style.get();
}

// The caller owns the result in both cases. The default is duplicated for that reason: the cell
// that receives it frees its value, and the item's own must survive.
static Value *value_of(PreviewGrid *pg, int col, int row)
{
    const auto *klass = object_class<PreviewGridClass>(pg);
    Value *own = klass->get_value ? klass->get_value(pg, col, row) : nullptr;
    return own ? own : value_dup(pg->default_value.get());
}

// ---- Drawing

namespace
{

class PreviewPainter final : public CellPainter {
public:
    PreviewPainter(cairo_t *cr, PreviewGrid *pg, const Range &cells, int x, int y)
        : CellPainter(cr, cells, x, y, !pg->gridlines), pg(pg)
    {
    }

private:
    int size(bool is_cols, int index) const override { return size_of(pg, is_cols, index); }
    void enter_styles(int row) override
    {
        // Columns are entered one at a time, since neighbours can have different styles.
        for (int col = cells.start.col; col <= cells.end.col; ++col)
            style_row_add(&lines, style_of(pg, col, row), col, col);
    }
    void texts(int row, int y) override;

    PreviewGrid *pg;
};

void PreviewPainter::texts(int row, int y)
{
    // Room that the text can't use: two pixels at either side and one for the grid line. A column
    // of 64 leaves 64 - 4 - 1 = 59 pixels, and a row of 17 leaves 16. Sizes too small for this are
    // held at 0 below.
    static constexpr int col_margins = 2 + 2, line = 1;
    PangoContext *context = gtk_widget_get_pango_context(GTK_WIDGET(pg->canvas));
    int x = first_x;
    // `x` moves on in the loop's header, so that an empty cell, which is skipped by `continue`,
    // still takes its width.
    for (int col = cells.start.col; col <= cells.end.col; x += int(widths[col++])) {
        // The cell lives for one turn of the loop and takes the value that `value_of` hands over.
        const Owned<Cell, cell_destroy> cell(cell_new());
        cell->pos = {col, row};
        cell->value = value_of(pg, col, row);
        if (cell_is_empty(cell.get()))
            continue;
        cell->rendered_value = rendered_value_new(cell.get(), lines.styles[col], true, context);
        cell_draw(cell.get(), cr, x, y, std::max(int(widths[col]) - col_margins - line, 0),
                  std::max(size(false, row) - line, 0), -1);
    }
}

} // namespace

// The column or row at a pixel, and where it begins.
static int find(PreviewGrid *pg, bool is_cols, int pixel, int origin, int *start)
{
    // The last index bounds the walk, so a pixel far beyond the grid gives the last column or row.
    // A pixel before the origin gives index 0.
    const int last = colrow_count(is_cols) - 1;
    int index = 0;
    // Passes over whatever ends before the pixel. With sizes of 64 from origin 0, pixel 100 passes
    // column 0 and gives index 1 with start 64. Pixel 64 still gives index 0, as an end that
    // equals the pixel isn't passed.
    for (int size; index < last && origin + (size = size_of(pg, is_cols, index)) < pixel; ++index)
        origin += size;
    if (start)
        *start = origin;
    return index;
}

static void draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *region)
{
    auto *pg = static_cast<PreviewGrid *>(item);
    cairo_rectangle_int_t area;
    cairo_region_get_extents(region, &area);
    cairo_set_source_rgb(cr, 1, 1, 1); // paper, in every theme
    cairo_paint(cr);

    double world_x = pg->offset_x, world_y = pg->offset_y;
    ov_canvas_item_i2w(item, &world_x, &world_y);
    int left, top, x, y;
    // The pixel where the first column and row begin; `find` adds up sizes from there.
    ov_canvas_w2c(pg->canvas, world_x, world_y, &left, &top);
    Range cells;
    // Two pixels more on every side, so that a cell that ends or begins just outside the area is
    // painted along with its border. `update` widens the bounds by as much.
    cells.start = {find(pg, true, area.x - 2, left, &x), find(pg, false, area.y - 2, top, &y)};
    cells.end = {find(pg, true, area.x + area.width + 2, left, nullptr),
                 find(pg, false, area.y + area.height + 2, top, nullptr)};
    style_border_none_set_color(style_color_grid());
    PreviewPainter(cr, pg, cells, x, y).paint();
}

// ---- The item

static constexpr auto parent_class = object_parent_class<PreviewGrid, OvCanvasItemClass>;

// The parent's update goes first, because the bounds it leaves are replaced below.
static void update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    parent_class()->update(item, i2w_dx, i2w_dy, flags);
    const auto *group = static_cast<OvCanvasGroup *>(item);
    double x, y;
    ov_canvas_w2c_d(item->canvas, i2w_dx + group->offset_x, i2w_dy + group->offset_y, &x, &y);
    item->x1 = x - 2;
    item->y1 = y - 2;
    // The grid goes on to the right and downwards without a computed end. Half of the largest int
    // leaves room for adding to it.
    item->x2 = item->y2 = G_MAXINT / 2;
    ov_canvas_item_request_redraw(item);
}

static void preview_grid_fill(PreviewGridClass *klass)
{
    using P = Property<PreviewGrid>;
    using F = PreviewGridFields;
    const auto only_written = [](P property) {
        property.read = nullptr;
        return property;
    };
    const auto pointer = [](const char *name) { return g_param_spec_pointer(name, nullptr, nullptr, GParamFlags(0)); };
    klass->update = update;
    klass->draw = draw;
    // The grid claims any point at distance 0 and names itself as the item hit, so items inside
    // the group are not reported.
    klass->point = [](OvCanvasItem *item, double, double, int, int, OvCanvasItem **actual_item) {
        *actual_item = item;
        return 0.0;
    };
    object_class_properties<PreviewGrid>(
        klass,
        {only_written(P::field<&F::gridlines>(property_boolean("render-gridlines"))),
         only_written(P::field<&F::default_col_width>(property_uint("default-col-width"))),
         only_written(P::field<&F::default_row_height>(property_uint("default-row-height"))),
         {pointer("default-style"),
          [](PreviewGrid *pg, const GValue *value) {
              const auto *style = static_cast<QdlStyle *>(g_value_get_pointer(value));
              g_return_if_fail(style != nullptr);
              // The new reference is taken before the old one is dropped, so setting the same
              // style again does no harm.
              pg->default_style.reset(mstyle_ref(style));
          },
          nullptr},
         {pointer("default-value"),
          [](PreviewGrid *pg, const GValue *value) {
              auto *val = static_cast<Value *>(g_value_get_pointer(value));
              g_return_if_fail(val != nullptr);
              // Resetting to the pointer already held would free the value and then keep it.
              if (val != pg->default_value.get())
                  pg->default_value.reset(val);
          },
          nullptr}},
        [](PreviewGrid *pg) { ov_canvas_item_request_update(pg); });
}

GType preview_grid_get_type()
{
    static const GType type = object_class_register<PreviewGrid, PreviewGridFields, PreviewGridClass>(
        "PreviewGrid", ov_canvas_group_get_type(), preview_grid_fill);
    return type;
}
