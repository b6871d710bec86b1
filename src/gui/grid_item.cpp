#include "gui/grid_item.h"

#include "core/sheet/cell_draw.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/text_span.h"
#include "core/style/border_draw.h"
#include "core/style/fill_pattern.h"
#include "core/workbook/selection.h"
#include "gui/cell_editing.h"
#include "gui/grid_canvas.h"
#include "gui/scrolling.h"
#include "core/sheet/sheet_update.h"

#include <algorithm>

struct ItemGridFields {
    SheetControlGUI *scg = nullptr;
    Range bound = {{0, 0}, {SHEET_MAX_COLS - 1, SHEET_MAX_ROWS - 1}};
};
struct ItemGrid : OvCanvasItem, ItemGridFields {};

static int shown_size(const ColRowInfo *info)
{
    return info->visible ? info->size_pixels : 0;
}

// ---- Drawing

namespace
{

// The visible part of the sheet, drawn row by row.
class GridPainter
{
  public:
    GridPainter(cairo_t *cr, const QdlCanvas *gcanvas, const cairo_rectangle_int_t &area);
    int grid_distance(const Sheet *, bool is_cols, int from, int to) const { return scg_colrow_distance_get(gcanvas->scg, is_cols, from, to); }
    void paint();

  private:
    void backgrounds(const StyleRow &row_styles, int row, int y, int height);
    void texts(int row, int y);
    void text(Cell *cell, int left, int right, int y, int height);
    void merged_regions();
    cairo_rectangle_int_t place(const Range &range) const;

    cairo_t *cr;
    const QdlCanvas *gcanvas;
    const SheetView *sv;
    Sheet *sheet;
    Range visible;
    ByColumn<double> widths; // -1 for a hidden column
    int first_x, first_y;
};

Range cells_in(const QdlCanvas *gcanvas, const cairo_rectangle_int_t &area)
{
    return {{qdl_canvas_find_col(gcanvas, area.x, nullptr), qdl_canvas_find_row(gcanvas, area.y, nullptr)},
            {qdl_canvas_find_col(gcanvas, area.x + area.width, nullptr),
             qdl_canvas_find_row(gcanvas, area.y + area.height, nullptr)}};
}

GridPainter::GridPainter(cairo_t *cr, const QdlCanvas *gcanvas, const cairo_rectangle_int_t &area)
    : cr(cr), gcanvas(gcanvas), sv(gcanvas->scg->view), sheet(sv->sheet), visible(cells_in(gcanvas, area)),
      widths(visible.start.col, visible.end.col, 0)
{
    first_x = grid_distance(sheet, true, 0, visible.start.col);
    first_y = grid_distance(sheet, false, 0, visible.start.row);
    for (int col = visible.start.col; col <= visible.end.col; ++col) {
        const ColRowInfo *info = sheet_col_get_info(sheet, col);
        widths[col] = info->visible ? info->size_pixels : -1;
    }
}

cairo_rectangle_int_t GridPainter::place(const Range &range) const
{
    return {grid_distance(sheet, true, 0, range.start.col), grid_distance(sheet, false, 0, range.start.row),
            grid_distance(sheet, true, range.start.col, range.end.col + 1),
            grid_distance(sheet, false, range.start.row, range.end.row + 1)};
}

void GridPainter::backgrounds(const StyleRow &row_styles, int row, int y, int height)
{
    int x = first_x;
    for (int col = visible.start.col; col <= visible.end.col; ++col) {
        if (widths[col] < 0)
            continue;
        const bool selected = sv_is_pos_selected(sv, col, row) && (col != sv->edit_pos.col || row != sv->edit_pos.row);
        if (quadrel_background_set_gc(row_styles.styles[col], cr, selected) || selected) {
            cairo_rectangle(cr, x, y, widths[col], height);
            cairo_fill(cr);
        }
        x += int(widths[col]);
    }
}

// Draws a text that has the columns from `left` to `right`.
void GridPainter::text(Cell *cell, int left, int right, int y, int height)
{
    if (!cell->rendered_value)
        cell_render_value(cell, true);
    const ColRowInfo *col = cell_col_info(cell), *row = cell_row_info(cell);
    const int width = grid_distance(sheet, true, left, right + 1) - int(col->margin_a + col->margin_b) - 1;
    const int centre = left == right ? -1 : grid_distance(sheet, true, left, cell->pos.col) + col->size_pixels / 2;
    cell_draw(cell, cr, grid_distance(sheet, true, 0, left), y, width, height - int(row->margin_a + row->margin_b) - 1,
              centre);
}

void GridPainter::texts(int row, int y)
{
    ColRowInfo *info = sheet_row_get(sheet, row);
    if (!info)
        return;
    if (info->needs_respan)
        row_calc_spans(info, sheet);
    for (int col = visible.start.col; col <= visible.end.col; ++col) {
        if (const CellSpanInfo *span = row_span_get(info, col)) {
            text(span->cell, span->left, span->right, y, info->size_pixels);
            col = span->right;
            continue;
        }
        Cell *cell = sheet_cell_get(sheet, col, row);
        if (cell && !cell_is_empty(cell) && widths[col] > 0 && !sheet_merge_contains_pos(sheet, &cell->pos))
            text(cell, col, col, y, info->size_pixels);
    }
}

void GridPainter::merged_regions()
{
    for (const Range &region : sheet_merge_get_overlap(sheet, &visible)) {
        const cairo_rectangle_int_t box = place(region);
        const bool selected = sv_is_pos_selected(sv, region.start.col, region.start.row);
        cairo_set_source_rgb(cr, 1, 1, 1);
        cairo_rectangle(cr, box.x, box.y, box.width - 1, box.height - 1);
        cairo_fill_preserve(cr);
        const bool has_background =
            quadrel_background_set_gc(sheet_style_get(sheet, region.start.col, region.start.row), cr, selected);
        if (has_background || (selected && !range_contains(&region, sv->edit_pos.col, sv->edit_pos.row)))
            cairo_fill(cr);
        cairo_new_path(cr);
        Cell *cell = sheet_cell_get(sheet, region.start.col, region.start.row);
        if (cell && !cell_is_empty(cell))
            text(cell, region.start.col, region.end.col, box.y, box.height);
    }
}

void GridPainter::paint()
{
    cairo_set_source_rgb(cr, 1, 1, 1);
    cairo_paint(cr);

    // Texts reach over the cells beside them, so they come after all backgrounds and lines.
    StyleRow row_styles(visible.start.col, visible.end.col, sheet->hide_grid);
    sheet_style_get_row(sheet, visible.start.row, &row_styles);
    int y = first_y;
    for (int row = visible.start.row; row <= visible.end.row; ++row) {
        style_row_step(&row_styles);
        if (row + 1 < SHEET_MAX_ROWS)
            sheet_style_get_row(sheet, row + 1, &row_styles);
        const int height = shown_size(sheet_row_get_info(sheet, row));
        if (height == 0)
            continue;
        backgrounds(row_styles, row, y, height);
        style_borders_row_draw(row_styles, cr, first_x - 1, y - 1, y + height - 1, widths, true);
        y += height;
    }
    merged_regions();
    y = first_y;
    for (int row = visible.start.row; row <= visible.end.row; ++row) {
        const int height = shown_size(sheet_row_get_info(sheet, row));
        if (height > 0)
            texts(row, y);
        y += height;
    }
}

} // namespace

static void draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *region)
{
    cairo_rectangle_int_t area;
    cairo_region_get_extents(region, &area);
    GridPainter(cr, reinterpret_cast<QdlCanvas *>(item->canvas), area).paint();
}

// ---- The item

static void update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    static_cast<OvCanvasItemClass *>(g_type_class_peek(ov_canvas_item_get_type()))->update(item, i2w_dx, i2w_dy, flags);
    item->x1 = item->y1 = 0;
    item->x2 = item->y2 = G_MAXINT / 2;
}

static double point(OvCanvasItem *item, double, double, int, int, OvCanvasItem **actual_item)
{
    *actual_item = item;
    return 0;
}

// A press moves the cursor.
static gboolean event(OvCanvasItem *item, GdkEvent *event)
{
    if (event->type != GDK_BUTTON_PRESS || event->button.button != 1)
        return false;
    auto *gcanvas = reinterpret_cast<QdlCanvas *>(item->canvas);
    SheetControlGUI *scg = static_cast<ItemGrid *>(item)->scg;
    scg_take_focus(scg);
    if (!wbcg_edit_finish(scg_get_wbcg(scg), WBC_EDIT_ACCEPT))
        return true;
    int x, y;
    ov_canvas_w2c(gcanvas, event->button.x, event->button.y, &x, &y);
    sv_selection_reset(scg->view);
    sv_selection_add_pos(scg->view, qdl_canvas_find_col(gcanvas, x, nullptr), qdl_canvas_find_row(gcanvas, y, nullptr));
    sheet_update(scg->sheet);
    return true;
}

GType item_grid_get_type()
{
    static const GType type = object_class_register<ItemGrid, ItemGridFields, OvCanvasItemClass>(
        "ItemGrid", ov_canvas_item_get_type(), [](OvCanvasItemClass *klass) {
            klass->update = update;
            klass->draw = draw;
            klass->point = point;
            klass->event = event;
        });
    return type;
}

ItemGrid *item_grid_new(OvCanvasGroup *group, SheetControlGUI *scg)
{
    auto *ig = static_cast<ItemGrid *>(ov_canvas_item_new(group, item_grid_get_type(), "visible", true, nullptr));
    ig->scg = scg;
    return ig;
}

void item_grid_set_bound(ItemGrid *ig, const Range *bound)
{
    ig->bound = *bound;
    ov_canvas_item_request_update(ig);
}
