#include "print/page_layout.h"

#include "core/format/format.h"
#include "core/prefs/prefs.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/sheet_object.h"
#include "core/sheet/text_span.h"
#include "core/style/sheet_style.h"
#include "core/style/style_row.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>
#include <unordered_map>

namespace
{

// Columns or rows that stand on a page.
struct Group {
    int shown_from; // the page is the first to show those from here on: some may be among those that repeat
    int first, last;
    bool repeats; // others repeat before them
    PrintPart part = {};
};

// Of a column or row that is larger than a page. The last part has room for a number, which stands at the right.
constexpr double least_part = 72, most_parts = 100;

// The columns of a sheet as pages see them, or the rows.
class Axis {
public:
    Axis(const Sheet *sheet, bool is_cols, const PrintInformation &pi, double room);

    double fit_scale(int first, int last, int pages) const;
    std::vector<Group> cut(int first, int last, double scale) const;

private:
    double size(int index) const // 0 for a hidden one
    {
        const ColRowInfo *info = sheet_colrow_get_info(sheet, index, is_cols);
        return info->is_seen() ? info->size_pts : 0;
    }
    int count_that_fit(int first, int last, double available) const; // 0 when the first one is too large
    bool may_repeat(int first, int last) const;

    const Sheet *sheet;
    bool is_cols;
    const PrintRepeat &repeat;
    int repeat_first, repeat_last;
    double room;        // on a page on which nothing repeats
    double repeat_size; // 0 when nothing does
};

} // namespace

Axis::Axis(const Sheet *sheet, bool is_cols, const PrintInformation &pi, double room)
    : sheet(sheet), is_cols(is_cols), repeat(is_cols ? pi.repeat_left : pi.repeat_top),
      repeat_first(is_cols ? repeat.range.start.col : repeat.range.start.row),
      repeat_last(is_cols ? repeat.range.end.col : repeat.range.end.row), room(room), repeat_size(0)
{
    if (pi.print_titles)
        this->room -= is_cols ? sheet_col_get_default_size_pts(sheet) : sheet_row_get_default_size_pts(sheet);
    if (repeat.use)
        repeat_size =
            (is_cols ? sheet_col_get_distance_pts : sheet_row_get_distance_pts)(sheet, repeat_first, repeat_last + 1);
}

// A page has a point for the line at its edge.
int Axis::count_that_fit(int first, int last, double available) const
{
    double total = 1;
    int count = 0;
    for (int i = first; i <= last; ++i, ++count)
        if (const double own = size(i); own > 0 && (total += own) > available * (1 + 1e-9)) // a fitted scale fills it
            break;
    return count;
}

// What repeats isn't shown twice. Where nothing else is left, it stands for itself.
bool Axis::may_repeat(int first, int last) const
{
    return repeat.use && first > repeat_first && last > repeat_last;
}

double Axis::fit_scale(int first, int last, int pages) const
{
    if (pages <= 0 || room <= 0)
        return 1;
    const bool on_first = may_repeat(first, last);
    double total = pages, largest = 0;
    for (int i = on_first ? std::max(first, repeat_last + 1) : first; i <= last; ++i) {
        total += size(i);
        largest = std::max(largest, size(i));
    }
    // At each break, room for less than one of them may stay empty.
    total += (pages - 1.0) * (largest + repeat_size) + (on_first ? repeat_size : 0);
    return std::min(pages * room / total, 1.0);
}

std::vector<Group> Axis::cut(int first, int last, double scale) const
{
    std::vector<Group> groups;
    while (first <= last) {
        // What repeats is left out where there is room for something only without it.
        const double whole = room / scale, beside = whole - repeat_size;
        const int behind = std::max(first, repeat_last + 1);
        const bool repeats =
            may_repeat(first, last) && (count_that_fit(behind, last, beside) > 0 ||
                                        (count_that_fit(first, last, whole) == 0 && beside > least_part));
        Group group = {first, repeats ? behind : first, last, repeats};
        const double free = repeats ? beside : whole;
        const int count = count_that_fit(group.first, last, free);
        group.last = group.first + std::max(count, 1) - 1;
        first = group.last + 1;
        const double part = free - 1;
        if (count > 0 || part < least_part) { // less is no page to read on
            groups.push_back(group);
            continue;
        }
        double rest = std::min(size(group.first), part * most_parts); // a file may say anything
        for (double from = 0; rest > 0; from += group.part.size, rest -= group.part.size) {
            group.part = {from, rest > part ? std::min(part, rest - least_part) : rest};
            groups.push_back(group);
        }
    }
    return groups;
}

// ---- What there is to print

namespace
{

// A text that flows over into the empty cells beside it.
struct Overflow {
    Cell *cell;
    int left, right;
};

// Which group is the first to show each column or row of a range.
class GroupOf {
public:
    GroupOf(const Sheet *sheet, bool is_cols, const std::vector<Group> &groups)
        : groups(groups), first(groups.front().shown_from), numbers(groups.back().last - first + 1, -1)
    {
        for (size_t i = 0; i < groups.size(); ++i)
            for (int index = groups[i].shown_from; index <= groups[i].last; ++index)
                if (numbers[index - first] < 0 && sheet_colrow_get_info(sheet, index, is_cols)->is_seen())
                    numbers[index - first] = int(i);
    }
    // -1 for one that is hidden or on no page
    int operator[](int index) const
    {
        return index < first || index >= first + int(numbers.size()) ? -1 : numbers[index - first];
    }
    // Calls the function for each group that these columns or rows touch, be they hidden or not.
    template <class Function>
    void each(int from, int to, Function &&function) const
    {
        auto group = std::ranges::lower_bound(groups, from, {}, &Group::last);
        for (; group != groups.end() && group->shown_from <= to; ++group)
            function(int(group - groups.begin()));
    }

private:
    const std::vector<Group> &groups;
    int first;
    std::vector<int> numbers;
};

} // namespace

namespace
{

// Plain texts of one look.
struct PlainTexts {
    OwnedRendered measured;
    std::array<int, 128> letters = {}; // how wide they are; 0: not measured yet

    void measure(const char *text)
    {
        pango_layout_set_text(measured->layout.get(), text, -1);
        rendered_value_remeasure(measured.get());
    }
    int width_of_letters(const char *text); // -1 when there are others than those of English
};

// Finds the columns that texts cover. Rows that nobody has looked at yet aren't laid out for this alone: a big sheet has many.
// Mostly the widths of a text's letters say enough.
class SpanFinder {
public:
    void find(Cell *cell, int *left, int *right);

private:
    std::unordered_map<const QdlStyle *, PlainTexts> plain_texts;
};

} // namespace

int PlainTexts::width_of_letters(const char *text)
{
    int width = 0;
    for (; *text; ++text) {
        if (!g_ascii_isprint(*text))
            return -1;
        int &letter = letters[size_t(*text)];
        if (!letter) {
            measure(std::string(1, *text).c_str());
            letter = measured->layout_natural_width;
        }
        width += letter;
    }
    return width;
}

static bool is_plain_text(const Cell *cell, const QdlStyle *style)
{
    return cell->value->type == VALUE_STRING && !cell->value->fmt && !cell_has_expr(cell) &&
           style_format_is_general(mstyle_get_format(style));
}

// With a rendered value that is lent to the cell.
static std::pair<int, int> span_at_width(Cell *cell, RenderedValue *rv, int width)
{
    rv->layout_natural_width = width;
    cell->rendered_value = rv;
    std::pair<int, int> span;
    cell_calc_span(cell, &span.first, &span.second);
    cell->rendered_value = nullptr;
    return span;
}

void SpanFinder::find(Cell *cell, int *left, int *right)
{
    const ColRowInfo *row = cell_row_info(cell);
    *left = *right = cell->pos.col;
    if (!row->needs_respan) {
        if (const CellSpanInfo *span = row_span_get(row, cell->pos.col); span && span->cell == cell) {
            *left = span->left;
            *right = span->right;
        }
        return;
    }
    if (cell->rendered_value) {
        cell_calc_span(cell, left, right);
        return;
    }
    const QdlStyle *style = cell_get_mstyle(cell);
    PangoContext *context = cell->base.sheet->context.get();
    if (!is_plain_text(cell, style)) {
        const OwnedRendered rv(rendered_value_new(cell, style, true, context));
        std::tie(*left, *right) = span_at_width(cell, rv.get(), rv->layout_natural_width);
        return;
    }
    PlainTexts &alike = plain_texts[style];
    if (!alike.measured)
        alike.measured.reset(rendered_value_new(cell, style, true, context));
    RenderedValue *rv = alike.measured.get();
    const char *text = value_peek_string(cell->value);
    // Letters stand a little closer together in a text, or further apart.
    if (const int width = alike.width_of_letters(text); width >= 0) {
        const auto span = span_at_width(cell, rv, int(width * 0.85));
        if (span == span_at_width(cell, rv, int(width * 1.1) + PANGO_SCALE)) {
            std::tie(*left, *right) = span;
            return;
        }
    }
    alike.measure(text);
    std::tie(*left, *right) = span_at_width(cell, rv, rv->layout_natural_width);
}

static std::vector<Overflow> find_overflows(const Sheet *sheet, const Range &range)
{
    std::vector<Overflow> result;
    Cell *before = nullptr;    // the last one that isn't empty; null when its text stays in its place
    bool has_room = false;     // on its left
    CellPos filled = {-1, -1}; // where it stands
    SpanFinder spans;
    const auto finish = [&](const Cell *after) {
        if (!before || (!sheet->display_formulas && cell_is_number(before)))
            return;
        const bool is_beside = after && after->pos.row == before->pos.row && after->pos.col == before->pos.col + 1;
        if (!has_room && is_beside)
            return;
        Overflow text = {before};
        spans.find(before, &text.left, &text.right);
        if (text.left != text.right)
            result.push_back(text);
    };
    sheet_look_at_cells(sheet, {{0, range.start.row}, {SHEET_MAX_COLS - 1, range.end.row}}, [&](Cell *cell) {
        if (cell_is_empty(cell) || sheet_col_is_hidden(sheet, cell->pos.col))
            return;
        finish(cell);
        has_room = cell->pos.col > (filled.row == cell->pos.row ? filled.col + 1 : 0);
        filled = cell->pos;
        before = cell_that_may_overflow(cell);
    });
    finish(nullptr);
    return result;
}

// The cells and objects of a sheet. What stands in a hidden column needs no rows, and in a hidden row no columns.
static Range seen_extent(const Sheet *sheet)
{
    Range extent = sheet_get_extent(sheet, false);
    CellPos end = extent.start;
    sheet_look_at_cells(sheet, extent, [&](const Cell *cell) {
        if (cell_is_empty(cell))
            return;
        const auto [col, row] = cell->pos;
        if (row > end.row && sheet_colrow_get_info(sheet, col, true)->is_seen())
            end.row = row;
        if (col > end.col && sheet_colrow_get_info(sheet, row, false)->is_seen())
            end.col = col;
    });
    for (const SheetObject *so : sheet->sheet_objects) {
        const CellPos &own = sheet_object_get_range(so)->end;
        end = {std::max(end.col, own.col), std::max(end.row, own.row)};
    }
    extent.end = end;
    return extent;
}

// All that is used of the sheet, with the texts that flow over and the merged regions.
static Range used_range(const Sheet *sheet, const std::vector<Overflow> &overflows, bool with_styles)
{
    Range used = seen_extent(sheet);
    const auto widen = [&](const Range &r) { range_union(&used, &used, &r); };
    for (const Overflow &text : overflows)
        widen({{text.left, text.cell->pos.row}, {text.right, text.cell->pos.row}});
    for (const Range &region : sheet_merge_get_all(sheet))
        if (!sheet_is_cell_empty(sheet, region.start.col, region.start.row))
            widen(region);
    if (with_styles)
        sheet_style_each_piece(sheet, nullptr, [&](const QdlStyle *style, const Range &piece) {
            if (mstyle_visible_in_blank(style))
                widen(piece);
        });
    return used;
}

// The cells that are printed. `range` null: those that are used.
static Range printed_range(const Sheet *sheet, const Range *range, const PrintInformation &pi,
                           const std::vector<Overflow> &overflows)
{
    const bool fits_pages = pi.scaling.type == PRINT_SCALE_FIT_PAGES;
    if (range && !fits_pages)
        return *range;
    const Range used = used_range(sheet, overflows, pi.print_even_if_only_styles);
    if (!range)
        return used;
    // Of whole columns, only the filled part is fitted.
    return {range->start,
            {std::max(range->start.col, std::min(range->end.col, used.end.col)),
             std::max(range->start.row, std::min(range->end.row, used.end.row))}};
}

namespace
{

// The text of a cell, laid out when somebody first asks where it stands, and once for all pages: it may go on over many.
class PlacedText {
public:
    explicit PlacedText(Cell *cell) : cell(cell) {}
    std::pair<double, double> place(double whole, bool is_cols);
    bool reaches(const PrintPart &part, bool is_cols);

private:
    Cell *cell;
    OwnedRendered rv;
};

} // namespace

// Where it stands in its cell or merged region, which is so large: from its left edge, or from its top.
std::pair<double, double> PlacedText::place(double whole, bool is_cols)
{
    const Sheet *sheet = cell->base.sheet;
    if (!rv) {
        rv.reset(rendered_value_new(cell, cell_get_mstyle(cell), true, sheet->context.get()));
        if (rv->wrap_text)
            rendered_value_wrap(rv.get(), (rv->room - rv->indent_left - rv->indent_right) * PANGO_SCALE);
    }
    const double pixels = is_cols ? double(rv->layout_natural_width) / PANGO_SCALE + rv->indent_left + rv->indent_right
                                  : double(rv->layout_natural_height) / PANGO_SCALE;
    constexpr double on_paper = 1.1; // letters are a little wider there
    const double size =
        std::min(pixels * on_paper * 72 / (qdl_app_display_dpi_get(is_cols) * sheet->last_zoom_factor_used), whole);
    const int align = is_cols ? rv->effective_halign : rv->effective_valign;
    if (is_cols ? align == HALIGN_FILL || align == HALIGN_JUSTIFY : align == VALIGN_JUSTIFY)
        return {0, whole};
    if (align == (is_cols ? int(HALIGN_LEFT) : int(VALIGN_TOP)))
        return {0, size};
    if (align == (is_cols ? int(HALIGN_RIGHT) : int(VALIGN_BOTTOM)))
        return {whole - size, whole};
    return {(whole - size) / 2, (whole + size) / 2};
}

// Whether the cell has something to show in a part of its column or row.
bool PlacedText::reaches(const PrintPart &part, bool is_cols)
{
    if (part.size == 0 || sheet_merge_is_corner(cell->base.sheet, &cell->pos))
        return true;
    if (cell_is_empty(cell))
        return part.from == 0;
    const auto [from, to] = place((is_cols ? cell_col_info(cell) : cell_row_info(cell))->size_pts, is_cols);
    return from < part.from + part.size && part.from < to;
}

// The columns, or the rows, of a merged region where its text stands.
static std::pair<int, int> text_in_region(const Sheet *sheet, PlacedText &text, const Range &region, bool is_cols)
{
    const auto distance = [&](int from, int to) {
        return (is_cols ? sheet_col_get_distance_pts : sheet_row_get_distance_pts)(sheet, from, to);
    };
    int first = is_cols ? region.start.col : region.start.row, last = is_cols ? region.end.col : region.end.row;
    double before = 0, rest = distance(first, last + 1);
    const auto [from, to] = text.place(rest, is_cols);
    while (first < last && (before += distance(first, first + 1)) <= from)
        ++first;
    while (last > first && (rest -= distance(last, last + 1)) >= to)
        --last;
    return {first, last};
}

// Which pages show a cell, a text from beside them or an object, one row of pages after the other.
static std::vector<bool> filled_pages(const Sheet *sheet, const Range &used, const std::vector<Overflow> &overflows,
                                      const std::vector<Group> &across, const std::vector<Group> &down)
{
    std::vector<bool> filled(across.size() * down.size());
    const auto fill = [&](int col_group, int row_group) {
        filled[size_t(row_group) * across.size() + size_t(col_group)] = true;
    };
    const GroupOf col_group(sheet, true, across), row_group(sheet, false, down);
    const auto last_part = [](const std::vector<Group> &groups, int i) {
        while (i + 1 < int(groups.size()) && groups[size_t(i) + 1].part.from > 0)
            ++i;
        return i;
    };
    sheet_look_at_cells(sheet, used, [&](Cell *cell) {
        const int first_col = col_group[cell->pos.col], first_row = row_group[cell->pos.row];
        if (first_col < 0 || first_row < 0)
            return;
        const int last_col = last_part(across, first_col), last_row = last_part(down, first_row);
        PlacedText text(cell);
        for (int r = first_row; r <= last_row; ++r)
            for (int c = first_col; c <= last_col; ++c)
                if (!filled[size_t(r) * across.size() + size_t(c)] && text.reaches(down[size_t(r)].part, false) &&
                    text.reaches(across[size_t(c)].part, true))
                    fill(c, r);
    });
    for (const auto &[cell, left, right] : overflows)
        if (const int first = row_group[cell->pos.row]; first >= 0) {
            PlacedText text(cell);
            for (int r = first; r <= last_part(down, first); ++r)
                if (text.reaches(down[size_t(r)].part, false))
                    col_group.each(left, right, [&, r](int c) { fill(c, r); });
        }
    for (const Range &region : sheet_merge_get_all(sheet))
        if (Cell *cell = sheet_cell_get(sheet, region.start.col, region.start.row); cell && !cell_is_empty(cell)) {
            PlacedText text(cell);
            const auto cols = text_in_region(sheet, text, region, true),
                       rows = text_in_region(sheet, text, region, false);
            row_group.each(rows.first, rows.second,
                           [&](int r) { col_group.each(cols.first, cols.second, [&](int c) { fill(c, r); }); });
        }
    for (const SheetObject *so : sheet->sheet_objects) {
        const Range &place = *sheet_object_get_range(so);
        row_group.each(place.start.row, place.end.row,
                       [&](int r) { col_group.each(place.start.col, place.end.col, [&](int c) { fill(c, r); }); });
    }
    return filled;
}

std::vector<PrintPage> print_lay_out_sheet(Sheet *sheet, const Range *range, const PrintInformation &pi,
                                           double room_width, double room_height)
{
    g_return_val_if_fail(IS_SHEET(sheet), std::vector<PrintPage>());
    const std::vector<Overflow> overflows =
        find_overflows(sheet, range ? *range : Range{{0, 0}, {0, SHEET_MAX_ROWS - 1}});
    const Range used = printed_range(sheet, range, pi, overflows);

    const Axis cols(sheet, true, pi, room_width), rows(sheet, false, pi, room_height);
    const auto scale_of = [](double percentage) { // a file may say anything
        return percentage >= 1 ? std::min(percentage, 1000.0) / 100 : 1;
    };
    double scale_x = scale_of(pi.scaling.percentage.x), scale_y = scale_of(pi.scaling.percentage.y);
    if (pi.scaling.type == PRINT_SCALE_FIT_PAGES)
        scale_x = scale_y = std::min(cols.fit_scale(used.start.col, used.end.col, pi.scaling.dim.cols),
                                     rows.fit_scale(used.start.row, used.end.row, pi.scaling.dim.rows));
    const std::vector<Group> across = cols.cut(used.start.col, used.end.col, scale_x),
                             down = rows.cut(used.start.row, used.end.row, scale_y);
    if (across.empty() || down.empty())
        return {};

    const std::vector<bool> filled = filled_pages(sheet, used, overflows, across, down);
    std::vector<PrintPage> pages;
    const auto add = [&](size_t c, size_t r) {
        const Range own = {{across[c].first, down[r].first}, {across[c].last, down[r].last}};
        const Range shown = {{across[c].shown_from, down[r].shown_from}, own.end};
        if (filled[r * across.size() + c] ||
            (pi.print_even_if_only_styles && sheet_style_has_visible_content(sheet, &shown)))
            pages.push_back({sheet, own, down[r].repeats, across[c].repeats, c > 0, scale_x, scale_y, across[c].part,
                             down[r].part});
    };
    if (pi.print_order == PRINT_RIGHT_THEN_DOWN) {
        for (size_t r = 0; r < down.size(); ++r)
            for (size_t c = 0; c < across.size(); ++c)
                add(c, r);
    } else {
        for (size_t c = 0; c < across.size(); ++c)
            for (size_t r = 0; r < down.size(); ++r)
                add(c, r);
    }
    return pages;
}
