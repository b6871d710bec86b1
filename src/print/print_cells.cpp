#include "print/print_cells.h"

#include "core/prefs/prefs.h"
#include "core/sheet/cell_draw.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/sheet_update.h"
#include "core/sheet/text_span.h"
#include "core/style/border_draw.h"
#include "core/style/fill_pattern.h"
#include "core/style/style_font.h"

#include <algorithm>
#include <cmath>

static constexpr double most_condensed = 0.9; // nobody sees less
static constexpr double most_marks = 512;
static constexpr double hairline = 0.5; // seen on every printer

namespace
{

struct Box {
    double x, y, width, height;
};

class CellPrinter {
public:
    CellPrinter(cairo_t *cr, Sheet *sheet, const Range &range, double x, double y, const PrintCellsOptions &options);
    void print();

private:
    Box place(const Range &cells) const;
    void clip_to_own() const;
    void text(Cell *cell, const Box &cells, double centre);
    void background(const QdlStyle *style, const Box &box);
    void merged_region(const Range &region);
    void close_edge(const StyleBorder *&line, bool is_cols, int before, int after, int across) const;
    void enter_row(StyleRow &lines, int row) const;
    bool flows_from_repeated(const CellSpanInfo &text) const;
    bool stands_here(const CellSpanInfo &text) const;
    double centre_of(const CellSpanInfo &text) const;
    void text_from_repeated(StyleRow &lines, const ColRowInfo *info, double y, double height);
    void texts(StyleRow &lines, int row, double y, double height);

    cairo_t *cr;
    Sheet *sheet;
    const Range &range;
    const double first_x, first_y;
    const Box own;      // what is seen of the range
    const Range beyond; // the visible columns and rows next to the range; past the sheet's edge where there are none
    const PrintCellsOptions &options;
    const RGB16 *const ink; // for all lines; null: each has its own
    const Ref<PangoContext> context;
    ByColumn<double> widths; // -1 for a hidden column
    ByColumn<char> covered;  // by a merged region, in the current row
    const std::vector<Range> merged;
};

} // namespace

static Range visible_around(const Sheet *sheet, const Range &range)
{
    const auto next = [sheet](bool is_cols, int from, int step) {
        const int count = is_cols ? SHEET_MAX_COLS : SHEET_MAX_ROWS;
        int i = from + step;
        while (i >= 0 && i < count && (is_cols ? sheet_col_is_hidden(sheet, i) : sheet_row_is_hidden(sheet, i)))
            i += step;
        return i;
    };
    return {{next(true, range.start.col, -1), next(false, range.start.row, -1)},
            {next(true, range.end.col, 1), next(false, range.end.row, 1)}};
}

CellPrinter::CellPrinter(cairo_t *cr, Sheet *sheet, const Range &range, double x, double y,
                         const PrintCellsOptions &options)
    : cr(cr), sheet(sheet), range(range), first_x(x - options.across.from),
      first_y(y - options.down.from), own{x, y, options.across.size > 0 ? options.across.size : place(range).width,
                                          options.down.size > 0 ? options.down.size : place(range).height},
      beyond(visible_around(sheet, range)), options(options), ink(options.black_and_white ? &gs_black : nullptr),
      context(print_pango_context(cr, sheet->last_zoom_factor_used)), widths(range.start.col, range.end.col, 0),
      covered(range.start.col, range.end.col, false), merged(sheet_merge_get_overlap(sheet, &range))
{
    for (int col = range.start.col; col <= range.end.col; ++col) {
        const ColRowInfo *info = sheet_col_get_info(sheet, col);
        widths[col] = info->is_seen() ? info->size_pts : -1;
    }
}

// Where cells lie, which may reach out of the range.
Box CellPrinter::place(const Range &cells) const
{
    return {first_x + sheet_col_get_distance_pts(sheet, range.start.col, cells.start.col),
            first_y + sheet_row_get_distance_pts(sheet, range.start.row, cells.start.row),
            sheet_col_get_distance_pts(sheet, cells.start.col, cells.end.col + 1),
            sheet_row_get_distance_pts(sheet, cells.start.row, cells.end.row + 1)};
}

// For all but texts: merged regions may begin on another page. The lines at the right and at the bottom belong to the range.
void CellPrinter::clip_to_own() const
{
    cairo_rectangle(cr, own.x - 1, own.y - 1, own.width + 3, own.height + 3);
    cairo_clip(cr);
}

// ---- Texts

// A page's end between the lines of a text: one that it would cut stands on the page where it begins.
static double end_between_lines(PangoLayout *layout, double text_top, double end)
{
    double result = end;
    cell_each_line(layout, [&](PangoLayoutLine *, const PangoRectangle &area, int) {
        const double top = text_top + double(area.y) / PANGO_SCALE, height = double(area.height) / PANGO_SCALE;
        if (top < end && end < top + height)
            result = end - top > height * 0.15 ? top + height : top; // letters don't reach up to a line's top
    });
    return result;
}

// Draws the style's own lines under and through a text whose top left corner is (x, 0).
static void draw_decoration(cairo_t *cr, PangoLayout *layout, double x, const QdlStyle *style)
{
    const StyleUnderlineType underline = mstyle_get_font_uline(style);
    cell_each_line(layout, [&](PangoLayoutLine *, const PangoRectangle &area, int line_base) {
        const double baseline = double(line_base) / PANGO_SCALE, ascent = baseline - double(area.y) / PANGO_SCALE;
        const auto draw = [&](double offset) {
            cairo_move_to(cr, x + double(area.x) / PANGO_SCALE, baseline + offset);
            cairo_rel_line_to(cr, double(area.width) / PANGO_SCALE, 0);
        };
        if (underline == UNDERLINE_SINGLE)
            draw(1);
        if (underline == UNDERLINE_DOUBLE) {
            draw(0);
            draw(2);
        }
        if (mstyle_get_font_strike(style))
            draw(-0.5 * ascent);
    });
    cairo_set_line_width(cr, hairline);
    cairo_stroke(cr);
}

static void remove_decoration(PangoLayout *layout)
{
    const Owned<PangoAttrList, pango_attr_list_unref> attrs(pango_attr_list_copy(pango_layout_get_attributes(layout)));
    const auto is_of_style = [](PangoAttribute *attr, void *) -> gboolean { // those of rich text cover a part
        return (attr->klass->type == PANGO_ATTR_UNDERLINE || attr->klass->type == PANGO_ATTR_STRIKETHROUGH) &&
               attr->start_index == PANGO_ATTR_INDEX_FROM_TEXT_BEGINNING &&
               attr->end_index == PANGO_ATTR_INDEX_TO_TEXT_END;
    };
    if (PangoAttrList *removed = pango_attr_list_filter(attrs.get(), is_of_style, nullptr))
        pango_attr_list_unref(removed);
    pango_layout_set_attributes(layout, attrs.get());
}

// As many marks as fit in place of a number that doesn't.
static void replace_by_marks(RenderedValue *rv, double width)
{
    pango_layout_set_text(rv->layout.get(), "##########", 10);
    rendered_value_remeasure(rv);
    const double mark = rv->layout_natural_width / 10.0 / PANGO_SCALE;
    const std::string marks(size_t(std::clamp(width / mark, 1.0, most_marks)), '#');
    pango_layout_set_text(rv->layout.get(), marks.c_str(), int(marks.size()));
    rendered_value_remeasure(rv);
    rv->effective_halign = HALIGN_CENTER;
    rv->numeric_overflow = true;
}

// How narrow the letters must be for the text to fit; 1 where it fits anyway, or where that wouldn't do.
static double condensed(RenderedValue *rv, double width, double height)
{
    const auto width_of = [&] { return double(rv->layout_natural_width) / PANGO_SCALE; };
    if (!rv->wrap_text)
        return width_of() > width && width_of() * most_condensed <= width ? width / width_of() : 1;
    const auto fits_at = [&](double factor) {
        rendered_value_wrap(rv, int(width / factor * PANGO_SCALE));
        return rv->layout_natural_height <= height * PANGO_SCALE;
    };
    const auto breaks_word = [&] { return pango_layout_get_wrap(rv->layout.get()) != PANGO_WRAP_WORD; };
    const bool fits = fits_at(1);
    if (fits && !breaks_word())
        return 1;
    return fits_at(most_condensed) && (!fits || !breaks_word()) ? most_condensed : 1;
}

// Draws a cell's text over the cells that it covers. `centre`: the middle of centred text, from their left edge, or -1.
void CellPrinter::text(Cell *cell, const Box &cells, double centre)
{
    if (!cell->value) {
        g_warning("Serious cell error at '%s'", cell_name(cell));
        return;
    }
    const ColRowInfo *col = cell_col_info(cell), *row = cell_row_info(cell);
    Box box = {cells.x + 1 + col->margin_a, cells.y + 1 + row->margin_a,
               cells.width - col->margin_a - col->margin_b - 1, cells.height - row->margin_a - row->margin_b - 1};
    if (box.width <= 0 || box.height <= 0)
        return;

    // The cell's own rendered value is the screen's and stays as it is: there it may have been replaced by marks.
    const QdlStyle *style = cell_get_mstyle(cell);
    const OwnedRendered on_screen(
        rendered_value_new(cell, style, true, sheet->context.get(), !options.black_and_white));
    const OwnedRendered rv(rendered_value_recontext(on_screen.get(), context.get()));
    PangoLayout *layout = rv->layout.get();
    if (!*rendered_value_get_text(rv.get()))
        return;
    const bool is_decorated = mstyle_get_font_uline(style) != UNDERLINE_NONE || mstyle_get_font_strike(style);
    if (is_decorated)
        remove_decoration(layout);

    const bool is_number = cell_is_number(cell) && !rv->display_formula && !rv->wrap_text;
    const double pixel = 72 / (qdl_app_display_dpi_get(true) * sheet->last_zoom_factor_used);
    if (is_number && rv->layout_natural_width > box.width * PANGO_SCALE) {
        // The margins are pixels on the screen. A number that fits between them there doesn't become marks here.
        const double spare = std::max(1 - pixel, 0.0) * (col->margin_a + col->margin_b + 1);
        box.x -= spare;
        box.width += spare;
    }
    const Box whole = box;
    box.x += rv->indent_left * pixel;
    box.width -= (rv->indent_left + rv->indent_right) * pixel;
    rv->indent_left = rv->indent_right = 0;

    const double factor = condensed(rv.get(), box.width, box.height);
    if (factor == 1 && is_number && rv->layout_natural_width > box.width * PANGO_SCALE)
        replace_by_marks(rv.get(), box.width);
    RGB16 color;
    int x, y;
    if (!cell_calc_layout(cell, rv.get(), 1, int(std::ceil(box.width / factor * PANGO_SCALE)),
                          int(box.height * PANGO_SCALE),
                          centre < 0 || rv->numeric_overflow ? -1 : int(centre / factor * PANGO_SCALE), &color, &x, &y))
        return;
    if (options.black_and_white)
        color = gs_black;

    // The text's place is counted from the cell's corner, the box begins after the margins.
    const double left = double(x) / PANGO_SCALE - col->margin_a - 1, top = double(y) / PANGO_SCALE - row->margin_a - 1;
    double from = own.y, to = own.y + own.height; // what goes on beyond stands on another page, or beside
    if (cells.y < from - 0.01)
        from = end_between_lines(layout, box.y + top, from);
    if (cells.y + cells.height > to + 0.01)
        to = end_between_lines(layout, box.y + top, to);
    cairo_save(cr);
    cairo_rectangle(cr, whole.x - 1, whole.y - 1, whole.width + 3, whole.height + 3);
    cairo_clip(cr);
    cairo_rectangle(cr, own.x, from, own.width, to - from);
    cairo_clip(cr);
    rgb16_set_source(color, cr);
    cairo_translate(cr, box.x, box.y + top);
    cairo_scale(cr, factor, 1);
    cairo_move_to(cr, left, 0);
    cell_draw_text(cr, layout);
    if (is_decorated)
        draw_decoration(cr, layout, left, style);
    cairo_restore(cr);
}

// ---- Rows

void CellPrinter::background(const QdlStyle *style, const Box &box)
{
    if (!options.black_and_white && quadrel_background_set_pc(style, cr)) {
        cairo_rectangle(cr, box.x, box.y, box.width, box.height);
        cairo_fill(cr);
    }
    style_border_draw_diag(style, cr, box.x, box.y, box.x + box.width, box.y + box.height, ink);
}

void CellPrinter::merged_region(const Range &region)
{
    if (sheet_col_is_hidden(sheet, region.start.col))
        return;
    const Box box = place(region);
    cairo_save(cr);
    clip_to_own();
    background(sheet_style_get(sheet, region.start.col, region.start.row), box);
    cairo_restore(cr);
    Cell *cell = sheet_cell_get(sheet, region.start.col, region.start.row);
    if (cell && !cell_is_empty(cell) && stands_here({cell, region.start.col, region.end.col}))
        text(cell, box, -1);
}

bool CellPrinter::flows_from_repeated(const CellSpanInfo &text) const
{
    const auto &[first, last, own, goes_on] = *options.repeated;
    return first <= text.left && text.cell->pos.col <= last && !(goes_on && text.right >= own);
}

// Where columns repeat, their own texts; elsewhere all others.
bool CellPrinter::stands_here(const CellSpanInfo &text) const
{
    return !options.repeated || flows_from_repeated(text) == (range.start.col <= options.repeated->last);
}

// Of centred text, from the left edge of all that it covers.
double CellPrinter::centre_of(const CellSpanInfo &text) const
{
    return sheet_col_get_distance_pts(sheet, text.left, text.cell->pos.col) + cell_col_info(text.cell)->size_pts / 2;
}

// What flows over from the columns that repeat.
void CellPrinter::text_from_repeated(StyleRow &lines, const ColRowInfo *info, double y, double height)
{
    const int last = options.repeated->last;
    const CellSpanInfo *span = row_span_get(info, last);
    if (!span || !flows_from_repeated(*span))
        return;
    const double before = sheet_col_get_distance_pts(sheet, span->left, last + 1);
    const double rest = sheet_col_get_distance_pts(sheet, last + 1, span->right + 1);
    double room = 0;
    for (int col = range.start.col; col <= range.end.col && room < rest; ++col) {
        if (widths[col] < 0)
            continue;
        const CellSpanInfo *other = row_span_get(info, col);
        if (covered[col] || (other && other != span) || !sheet_is_cell_empty(sheet, col, info->pos))
            break;
        lines.vertical[col] = nullptr;
        room += widths[col];
    }
    cairo_save(cr);
    cairo_rectangle(cr, first_x, y, room, height);
    cairo_clip(cr);
    text(span->cell, {first_x - before, y, before + rest, height}, centre_of(*span));
    cairo_restore(cr);
}

// The texts of a row. Between the columns that one text covers there are no lines.
void CellPrinter::texts(StyleRow &lines, int row, double y, double height)
{
    ColRowInfo *info = sheet_row_get(sheet, row);
    if (!info)
        return;
    std::vector<Cell *> laid_out; // for paper alone: pages after pages would fill the memory with texts
    if (info->needs_respan) {
        sheet_each_record(sheet, {{0, row}, {SHEET_MAX_COLS - 1, row}}, [&](Cell *cell) {
            if (!cell_is_rendered(cell))
                laid_out.push_back(cell);
        });
        row_calc_spans(info, sheet);
    }
    if (options.repeated && range.start.col > options.repeated->last)
        text_from_repeated(lines, info, y, height);
    PassingCell passing;
    const Cell *drawn = nullptr; // over several columns
    double x = first_x;
    for (int col = range.start.col; col <= range.end.col; ++col) {
        if (widths[col] < 0)
            continue;
        Cell *cell = sheet_cell_look(sheet, col, row, passing);
        if (const CellSpanInfo *span = row_span_get(info, col); span && stands_here(*span)) {
            if (col > span->left)
                lines.vertical[col] = nullptr;
            if (col == range.end.col && span->right > col && options.repeated && options.repeated->last == col)
                lines.vertical[col + 1] = nullptr; // the page's own columns have it where the text ends
            if (span->cell != drawn)
                text(span->cell, place({{span->left, row}, {span->right, row}}), centre_of(*span));
            drawn = span->cell;
        } else if (!span && cell && !cell_is_empty(cell) && !covered[col])
            text(cell, {x, y, widths[col], height}, -1);
        x += widths[col];
    }
    if (laid_out.empty())
        return;
    std::ranges::for_each(laid_out, cell_drop_rendered_value);
    sheet_queue_respan(sheet, row, row);
}

// The line at an edge of the range lies between two columns, or rows, that are seen. It may belong to the cell beyond, which
// stands on another page, or to those that are hidden between the two.
void CellPrinter::close_edge(const StyleBorder *&line, bool is_cols, int before, int after, int across) const
{
    const auto is_drawn = [](const StyleBorder *border) { return border && border != style_border_none(); };
    const auto take = [&](int index, MStyleElementType side) {
        if (is_drawn(line) || index < 0 || index >= (is_cols ? SHEET_MAX_COLS : SHEET_MAX_ROWS))
            return;
        const QdlStyle *style = is_cols ? sheet_style_get(sheet, index, across) : sheet_style_get(sheet, across, index);
        if (const StyleBorder *other = mstyle_get_border(style, side); is_drawn(other))
            line = other;
    };
    const MStyleElementType first = is_cols ? MSTYLE_BORDER_LEFT : MSTYLE_BORDER_TOP,
                            last = is_cols ? MSTYLE_BORDER_RIGHT : MSTYLE_BORDER_BOTTOM;
    take(before, last);
    take(after, first);
    take(before + 1, first);
    take(after - 1, last);
}

void CellPrinter::enter_row(StyleRow &lines, int row) const
{
    sheet_style_get_row(sheet, row, &lines);
    const StyleBorder *&left = lines.next.vertical[range.start.col];
    if (options.col_before >= 0)
        close_edge(left, true, options.col_before, options.col_before + 1, row);
    close_edge(left, true, beyond.start.col, range.start.col, row);
    style_row_join_hidden_cols(&lines, widths);
    close_edge(lines.next.vertical[range.end.col + 1], true, range.end.col, beyond.end.col, row);
}

void CellPrinter::print()
{
    const auto next_visible = [&](int row) {
        while (row <= range.end.row && sheet_row_is_hidden(sheet, row))
            ++row;
        return row;
    };
    int row = next_visible(range.start.row);
    if (row > range.end.row)
        return;
    sheet_style_update_grid_color(sheet);
    for (const Range &region : merged)
        merged_region(region);

    StyleRow lines(range.start.col, range.end.col, options.hide_grid);
    if (options.row_before >= 0) {
        enter_row(lines, options.row_before);
        style_row_step(&lines);
    }
    for (int col = range.start.col; col <= range.end.col; ++col)
        close_edge(lines.bottom[col], false, beyond.start.row, row, col);
    enter_row(lines, row);
    int before = row - 1;
    double y = first_y;
    while (row <= range.end.row) {
        const int after = next_visible(row + 1);
        style_row_step(&lines);
        if (after <= range.end.row)
            enter_row(lines, after);
        else
            for (int col = range.start.col; col <= range.end.col; ++col)
                close_edge(lines.bottom[col], false, row, beyond.end.row, col);
        covered = {range.start.col, range.end.col, false};
        for (const Range &region : merged)
            if (region.start.row <= row && row <= region.end.row) {
                for (int col = std::max(region.start.col, range.start.col);
                     col <= std::min(region.end.col, range.end.col); ++col)
                    covered[col] = true;
                style_row_clear_inside(&lines, region, before, after);
            }

        const double height = sheet_row_get_info(sheet, row)->size_pts;
        double x = first_x;
        cairo_save(cr);
        clip_to_own();
        for (int col = range.start.col; col <= range.end.col; ++col) {
            if (widths[col] < 0)
                continue;
            if (!covered[col])
                background(lines.styles[col], {x, y, widths[col], height});
            x += widths[col];
        }
        cairo_restore(cr);
        texts(lines, row, y, height);
        cairo_save(cr);
        clip_to_own();
        style_borders_row_draw(lines, cr, first_x, y, y + height, widths, true, ink);
        cairo_restore(cr);
        y += height;
        before = row;
        row = after;
    }
    style_row_step(&lines); // what is left are the lines below the last row
    clip_to_own();
    style_borders_row_draw(lines, cr, first_x, y, y, widths, false, ink);
}

void print_cell_range(cairo_t *cr, Sheet *sheet, const Range &range, double x, double y,
                      const PrintCellsOptions &options)
{
    g_return_if_fail(cr != nullptr);
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(range.start.col <= range.end.col);
    g_return_if_fail(range.start.row <= range.end.row);
    cairo_save(cr);
    cairo_set_antialias(cr, CAIRO_ANTIALIAS_GOOD); // at any scale, no line vanishes
    CellPrinter(cr, sheet, range, x, y, options).print();
    cairo_restore(cr);
}
