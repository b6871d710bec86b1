#include "gui/grid_item.h"

#include "core/sheet/cell_draw.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/text_span.h"
#include "core/style/border_draw.h"
#include "core/style/fill_pattern.h"
#include "core/workbook/selection.h"
#include "gui/sheet_control_gui.h"

#include <algorithm>

struct GridItemFields {
    SheetControlGUI *scg = nullptr;
};
struct GridItem : OvCanvasItem, GridItemFields {
};

// ---- Places

static int shown_size(const ColRowInfo *info)
{
    return info->visible ? info->size_pixels : 0;
}

static const ColRowCollection &collection(const Sheet *sheet, bool is_cols)
{
    return is_cols ? sheet->cols : sheet->rows;
}

int grid_distance(const Sheet *sheet, bool is_cols, int from, int to)
{
    const ColRowCollection &infos = collection(sheet, is_cols);
    const int usual = shown_size(&infos.default_info);
    int distance = (to - from) * usual;
    colrow_foreach(infos, from, to - 1, [&](const ColRowInfo *info) {
        distance += shown_size(info) - usual;
        return false;
    });
    return distance;
}

int grid_index_at(const Sheet *sheet, bool is_cols, int distance)
{
    const int last = (is_cols ? SHEET_MAX_COLS : SHEET_MAX_ROWS) - 1;
    int index = 0;
    for (int end = 0; index < last; ++index) {
        end += shown_size(sheet_colrow_get_info(sheet, index, is_cols));
        if (distance < end)
            break;
    }
    return index;
}

// ---- Drawing

namespace
{

// The visible part of the sheet, drawn row by row.
class GridPainter
{
  public:
    GridPainter(cairo_t *cr, const SheetView *sv, const cairo_rectangle_int_t &area);
    void paint();

  private:
    void backgrounds(const StyleRow &row_styles, int row, int y, int height);
    void texts(int row, int y);
    void text(Cell *cell, int left, int right, int y, int height);
    void merged_regions();
    void cursor();
    cairo_rectangle_int_t place(const Range &range) const;

    cairo_t *cr;
    const SheetView *sv;
    Sheet *sheet;
    Range visible;
    ByColumn<double> widths; // -1 for a hidden column
    int first_x, first_y;
};

Range cells_in(const Sheet *sheet, const cairo_rectangle_int_t &area)
{
    return {{grid_index_at(sheet, true, area.x), grid_index_at(sheet, false, area.y)},
            {grid_index_at(sheet, true, area.x + area.width), grid_index_at(sheet, false, area.y + area.height)}};
}

GridPainter::GridPainter(cairo_t *cr, const SheetView *sv, const cairo_rectangle_int_t &area)
    : cr(cr), sv(sv), sheet(sv->sheet), visible(cells_in(sheet, area)), widths(visible.start.col, visible.end.col, 0)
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

void GridPainter::cursor()
{
    const Range *merged = sheet_merge_is_corner(sheet, &sv->edit_pos);
    const cairo_rectangle_int_t box = place(merged ? *merged : Range{sv->edit_pos, sv->edit_pos});
    cairo_set_source_rgb(cr, 0, 0, 0);
    cairo_set_line_width(cr, 2);
    cairo_rectangle(cr, box.x, box.y, box.width - 1, box.height - 1);
    cairo_stroke(cr);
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
    cursor();
}

} // namespace

static void grid_item_draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *region)
{
    cairo_rectangle_int_t area;
    cairo_region_get_extents(region, &area);
    GridPainter(cr, static_cast<GridItem *>(item)->scg->view, area).paint();
}

// ---- The item

static void grid_item_update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    static_cast<OvCanvasItemClass *>(g_type_class_peek(ov_canvas_item_get_type()))->update(item, i2w_dx, i2w_dy, flags);
    const Sheet *sheet = static_cast<GridItem *>(item)->scg->sheet;
    item->x1 = item->y1 = 0;
    item->x2 = grid_distance(sheet, true, 0, SHEET_MAX_COLS);
    item->y2 = grid_distance(sheet, false, 0, SHEET_MAX_ROWS);
}

static double grid_item_point(OvCanvasItem *item, double, double, int, int, OvCanvasItem **actual_item)
{
    *actual_item = item;
    return 0;
}

// A click moves the cursor; with Shift, or when the pointer is dragged, the selection grows.
static gboolean grid_item_event(OvCanvasItem *item, GdkEvent *event)
{
    SheetControlGUI *scg = static_cast<GridItem *>(item)->scg;
    const bool pressed = event->type == GDK_BUTTON_PRESS && event->button.button == 1;
    const bool dragged = event->type == GDK_MOTION_NOTIFY && event->motion.state & GDK_BUTTON1_MASK;
    if (!pressed && !dragged)
        return false;
    const int x = int(pressed ? event->button.x : event->motion.x),
              y = int(pressed ? event->button.y : event->motion.y);
    const int col = grid_index_at(scg->sheet, true, x), row = grid_index_at(scg->sheet, false, y);
    if (dragged || event->button.state & GDK_SHIFT_MASK)
        sv_selection_extend_to(scg->view, col, row);
    else
        scg_cursor_move_to(scg, col, row);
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

OvCanvasItem *grid_item_new(SheetControlGUI *scg)
{
    OvCanvasItem *item =
        ov_canvas_item_new(ov_canvas_root(scg->canvas), grid_item_get_type(), "visible", true, nullptr);
    static_cast<GridItem *>(item)->scg = scg;
    return item;
}
