#include "core/sheet/autofit.h"

#include "core/format/format.h"
#include "core/format/format_render.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_draw.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/merge.h"
#include "core/sheet/rendered_value.h"
#include "core/style/sheet_style.h"
#include "core/style/style_font.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <map>
#include <set>
#include <tuple>

// ---- What is measured

// Every cell of a range that isn't in a hidden column. Of a filling, one cell stands for those below it that look alike.
// `function(cell, last_row)` may neither change cells nor keep them.
static void each_look(Sheet *sheet, const Range &range, bool also_hidden_rows, auto &&function)
{
    int row = -1;
    bool is_passed_over = false;
    sheet_each_record(sheet, range, [&](Cell *cell) {
        if (cell->pos.row != row) {
            row = cell->pos.row;
            is_passed_over = !also_hidden_rows && sheet_row_is_hidden(sheet, row);
        }
        if (!is_passed_over && !sheet_col_is_hidden(sheet, cell->pos.col))
            function(cell, row);
    });
    PassingCell passing;
    for (const auto &[filled, constant] : sheet_fillings(sheet, range)) {
        const int col = filled.start.col;
        if (sheet_col_is_hidden(sheet, col))
            continue;
        sheet_style_each_piece(sheet, &filled, [&](const QdlStyle *, const Range &piece) {
            Range alike;
            range_intersection(&alike, &piece, &filled);
            int first = alike.start.row;
            while (!also_hidden_rows && first <= alike.end.row && sheet_row_is_hidden(sheet, first))
                ++first;
            if (first <= alike.end.row)
                function(passing.show(sheet, col, first, constant), alike.end.row);
        });
    }
}

// ---- Widths

namespace
{
// Measuring a text takes a hundred times as long as writing it. Texts that are alike but for their digits are equally wide in
// the fonts whose digits are.
class TextWidths {
public:
    int width_of(Cell *cell)
    {
        const QdlStyle *style = cell_get_mstyle(cell);
        const StyleFormat *format = cell->value->fmt;
        if ((cell->rendered_value && !cell_is_number(cell)) || cell->base.flags & CELL_EXPR_PENDING ||
            (format && format->family == FMT_MARKUP))
            return measure(cell);
        std::string text = cell_get_shown_text(cell);
        if (digits_are_alike(cell, style))
            std::ranges::replace_if(
                text, [](char c) { return g_ascii_isdigit(c); }, '0');
        text += char('A' + cell->value->type); // which decides how it is aligned, and so indented
        const auto [known, is_new] = widths.try_emplace({style, std::move(text)});
        return is_new ? known->second = measure(cell) : known->second;
    }

    // A number without a format of its own is cut to the room that there is, but six characters are due to it. In the usual
    // font they fit the usual column; so this is measured as if nothing were zoomed.
    int least_width_of(const Cell *cell, int room)
    {
        const QdlStyle *style = cell_get_mstyle(cell);
        if (const int digits = digits_of_code(cell))
            return unzoomed_width(cell, style, std::string(size_t(digits) + 1, '0')); // the format wants some air
        const int longest = unzoomed_width(cell, style, "-00000");
        return longest <= room
                   ? longest
                   : unzoomed_width(cell, style, format_value(nullptr, cell->value, nullptr, 6, cell_date_conv(cell)));
    }

private:
    // People look at every digit of a long whole number that was typed or read, such as the "4006381333931" of an article. 0 for
    // others: what a formula gives is a size.
    static int digits_of_code(const Cell *cell)
    {
        constexpr double SHORTEST = 1e6, LONGEST = 1e15;
        const double size = std::fabs(value_get_as_float(cell->value));
        return !cell_has_expr(cell) && size >= SHORTEST && size < LONGEST && size == std::floor(size)
                   ? int(std::to_string(int64_t(size)).size()) + (value_get_as_float(cell->value) < 0)
                   : 0;
    }
    int unzoomed_width(const Cell *cell, const QdlStyle *style, const std::string &text)
    {
        const auto [known, is_new] = unzoomed.try_emplace({style, text});
        if (!is_new)
            return known->second;
        PangoContext *context = cell->base.sheet->context.get();
        const Ref layout(pango_layout_new(context));
        PangoAttrList *attrs = mstyle_get_pango_attrs(style, context, 1);
        pango_layout_set_attributes(layout.get(), attrs);
        pango_attr_list_unref(attrs);
        pango_layout_set_text(layout.get(), text.c_str(), -1);
        int width;
        pango_layout_get_size(layout.get(), &width, nullptr);
        return known->second = PANGO_PIXELS_CEIL(width);
    }
    static int measure(Cell *cell)
    {
        const RenderedValue *rv = cell->rendered_value;
        OwnedRendered whole; // what the cell shows may be cut to its column
        if (!rv || rv->variable_width || rv->hfilled) {
            whole.reset(rendered_value_new(cell, cell_get_mstyle(cell), false, cell->base.sheet->context.get()));
            rv = whole.get();
        }
        const int offset = rv->indent_left + rv->indent_right;
        const int width = PANGO_PIXELS_CEIL(rv->layout_natural_width) + offset;
        return cell_is_number(cell) ? std::max(width, width_for_all_zooms(cell, rv, offset)) : width;
    }
    // Letters take whole pixels, and margins stay as wide: what fits at one zoom is a little too wide at another.
    static int width_for_all_zooms(const Cell *cell, const RenderedValue *rv, int offset)
    {
        const Sheet *sheet = cell->base.sheet;
        const Ref layout(pango_layout_new(sheet->context.get()));
        pango_layout_set_text(layout.get(), rendered_value_get_text(rv), -1);
        const ColRowInfo *ci = cell_col_info(cell);
        const int around = int(ci->margin_a + ci->margin_b) + 1 + offset;
        double widest = 0;
        for (const double zoom : {0.5, 0.75, 1.0, 1.5, 2.0}) {
            PangoAttrList *attrs = mstyle_get_pango_attrs(cell_get_mstyle(cell), sheet->context.get(), zoom);
            pango_layout_set_attributes(layout.get(), attrs);
            pango_attr_list_unref(attrs);
            int width;
            pango_layout_get_size(layout.get(), &width, nullptr);
            widest = std::max(widest, (PANGO_PIXELS_CEIL(width) + around) / zoom);
        }
        return int(std::ceil(widest * sheet->last_zoom_factor_used)) - around + offset;
    }
    bool digits_are_alike(const Cell *cell, const QdlStyle *style)
    {
        const auto [known, is_new] = even_styles.try_emplace(style);
        if (!is_new)
            return known->second;
        const Sheet *sheet = cell->base.sheet;
        const Ref layout(pango_layout_new(sheet->context.get()));
        PangoAttrList *attrs = mstyle_get_pango_attrs(style, sheet->context.get(), sheet->last_zoom_factor_used);
        pango_layout_set_attributes(layout.get(), attrs);
        pango_attr_list_unref(attrs);
        std::set<int> found;
        for (char digit = '0'; digit <= '9'; digit++) {
            int width;
            pango_layout_set_text(layout.get(), &digit, 1);
            pango_layout_get_size(layout.get(), &width, nullptr);
            found.insert(width);
        }
        return known->second = found.size() == 1;
    }

    std::map<std::pair<const QdlStyle *, std::string>, int> widths, unzoomed;
    std::map<const QdlStyle *, bool> even_styles;
};
} // namespace

static int with_margins(const ColRowInfo *ci, int width)
{
    return width + int(ci->margin_a + ci->margin_b) + 1;
}

static bool is_plain_fraction(const Cell *cell)
{
    const double number = cell_is_number(cell) ? value_get_as_float(cell->value) : 0;
    return number != std::floor(number) && format_is_plain_for(cell_get_format(cell), cell->value);
}

static int filter_button_width(const Cell *cell)
{
    const auto heads = [&](const QdlFilter *filter) {
        return filter->r.start.row == cell->pos.row && range_contains(&filter->r, cell->pos.col, cell->pos.row);
    };
    const Sheet *sheet = cell->base.sheet;
    return std::ranges::any_of(sheet->filters, heads)
               ? std::min(sheet_row_get_info(sheet, cell->pos.row)->size_pixels, LARGEST_FILTER_BUTTON)
               : 0;
}

static int col_size_fit_pixels(Sheet *sheet, int col, bool with_all_digits)
{
    const ColRowInfo *ci = sheet_col_get(sheet, col);
    if (!ci)
        return 0;
    const double zoom = sheet->last_zoom_factor_used;
    const int usual_room = int(sheet_col_get_default_size_pixels(sheet) / zoom) - with_margins(ci, 0);
    const Range column = {{col, 0}, {col, SHEET_MAX_ROWS - 1}};
    sheet_ranges_recalc(sheet, {column}, true);
    int widest = 0;
    TextWidths widths;
    each_look(sheet, column, false, [&](Cell *cell, int) {
        if (cell->base.flags & CELL_MERGE_CORNER)
            return;
        const int width = with_all_digits || !is_plain_fraction(cell)
                              ? widths.width_of(cell)
                              : int(std::ceil(std::max(usual_room, widths.least_width_of(cell, usual_room)) * zoom));
        widest = std::max(widest, width + filter_button_width(cell));
    });
    return widest ? with_margins(ci, widest) : 0;
}

int sheet_col_size_fit_pixels(Sheet *sheet, int col)
{
    return col_size_fit_pixels(sheet, col, true);
}

int sheet_col_size_for_results_pixels(Sheet *sheet, int col)
{
    return col_size_fit_pixels(sheet, col, false);
}

// "12345678901234567" is a text, since no number holds it. Cut off, it would read as another one.
static bool is_text_of_digits(const Cell *cell)
{
    const char *text = cell->value && cell->value->type == VALUE_STRING ? cell->value->v_str->str : "";
    return *text && !text[strspn(text, "0123456789")];
}

static void widen_for_numbers(Sheet *sheet, const std::vector<Range> &ranges)
{
    sheet_ranges_recalc(sheet, ranges, false);
    TextWidths widths;
    std::array<int, SHEET_MAX_COLS> wanted = {};
    const double zoom = sheet->last_zoom_factor_used;
    const auto note = [&](Cell *cell, int) {
        const bool is_number = cell_is_number(cell);
        if (cell->base.flags & CELL_MERGE_CORNER || !(is_number || is_text_of_digits(cell)))
            return;
        const ColRowInfo *ci = cell_col_info(cell);
        int width;
        if (is_number && format_is_plain_for(cell_get_format(cell), cell->value)) {
            const int room = int(ci->size_pixels / zoom) - with_margins(ci, 0);
            const int least = widths.least_width_of(cell, room);
            width = least <= room ? 0 : int(std::ceil(with_margins(ci, least) * zoom));
        } else {
            width = with_margins(ci, widths.width_of(cell));
        }
        int &widest = wanted[size_t(cell->pos.col)];
        widest = std::max(widest, width);
    };
    for (const Range &range : ranges)
        each_look(sheet, range, false, note);
    colrow_foreach(sheet->cols, 0, SHEET_MAX_COLS - 1, [&](const ColRowInfo *ci) {
        if (!ci->hard_size && wanted[size_t(ci->pos)] > ci->size_pixels)
            sheet_col_set_size_pixels(sheet, ci->pos, wanted[size_t(ci->pos)], false);
        return false;
    });
}

void sheet_cols_widen_for_numbers(Sheet *sheet, const Range *range)
{
    widen_for_numbers(sheet, {*range});
}

// ---- Heights

namespace
{
// Most cells are as high as their font. Others have several lines, or letters of several sizes, and equal ones are laid out
// once.
class TextHeights {
public:
    int height_of(Cell *cell)
    {
        const QdlStyle *style = cell_get_mstyle(cell);
        const Value *value = cell->value;
        const bool is_text = value->type == VALUE_STRING; // numbers don't wrap
        const bool wraps = is_text && mstyle_get_effective_wrap_text(style);
        if (!wraps && cell->rendered_value)
            return cell_rendered_height(cell);
        const bool has_markup = value->fmt && value->fmt->family == FMT_MARKUP;
        if (has_markup)
            return measure(cell, style);
        if (!wraps && !(is_text && strchr(value->v_str->str, '\n')))
            return std::max(font_height(cell->base.sheet, style), is_text ? foreign_height(cell, style) : 0);
        const auto [known, is_new] = texts.try_emplace({style, wraps ? cell_text_room(cell) : -1, value->v_str->str});
        return is_new ? known->second = measure(cell, style) : known->second;
    }

private:
    int font_height(const Sheet *sheet, const QdlStyle *style)
    {
        if (style != last_style) {
            last_style = style;
            const OwnedFont font(mstyle_get_font(style, sheet->context.get(), sheet->last_zoom_factor_used));
            last_height = int(font->height);
        }
        return last_height;
    }
    // Of the letters that the cell's font may lack: others draw them, and may be higher. One text tells it for all of its scripts.
    int foreign_height(Cell *cell, const QdlStyle *style)
    {
        constexpr gunichar FIRST = 0x250; // behind the letters of Europe
        std::u32string scripts;
        for (const char *p = cell->value->v_str->str; *p; p = g_utf8_next_char(p)) {
            const gunichar c = *p & 0x80 ? g_utf8_get_char(p) : 0;
            if (c < FIRST)
                continue;
            const GUnicodeScript script = g_unichar_get_script(c);
            constexpr gunichar BLOCK = 0x100, NO_SCRIPT = 0x10000;
            const bool is_shared = script <= G_UNICODE_SCRIPT_INHERITED || script == G_UNICODE_SCRIPT_LATIN;
            if (const char32_t id = is_shared ? NO_SCRIPT + c / BLOCK : char32_t(script);
                scripts.find(id) == scripts.npos)
                scripts += id;
        }
        if (scripts.empty())
            return 0;
        const auto [known, is_new] = foreign.try_emplace({style, scripts});
        return is_new ? known->second = measure(cell, style) : known->second;
    }
    // What the cell shows stays as it is: thousands of texts that nobody sees would fill the memory.
    static int measure(Cell *cell, const QdlStyle *style)
    {
        const OwnedRendered rv(rendered_value_new(cell, style, true, cell->base.sheet->context.get()));
        if (rv->wrap_text) { // it has its lines only when it knows its width
            RGB16 color;
            int x, y;
            cell_calc_layout(cell, rv.get(), 1, cell_text_room(cell) * PANGO_SCALE, 1, -1, &color, &x, &y);
        }
        return pango_to_pixels(rv->layout_natural_height);
    }

    const QdlStyle *last_style = nullptr;
    int last_height = 0;
    std::map<std::tuple<const QdlStyle *, int, std::string>, int> texts;
    std::map<std::pair<const QdlStyle *, std::u32string>, int> foreign;
};
} // namespace

// At some zooms plain letters are a pixel or two higher than a row. That is no reason to make it higher than its neighbours.
constexpr int ZOOM_ROUNDING = 2;

static int height_of_plain_line(const Sheet *sheet)
{
    const OwnedStyle plain(mstyle_new_default());
    const OwnedFont font(mstyle_get_font(plain.get(), sheet->context.get(), sheet->last_zoom_factor_used));
    const ColRowInfo *ri = sheet_colrow_get_default(sheet, false);
    return int(font->height) + int(ri->margin_a + ri->margin_b) + 1;
}

// What each row needs, from the first one on; 0 where nothing asks for a height.
static std::vector<int> needed_heights(Sheet *sheet, int first_row, int last_row)
{
    const Range rows = {{0, first_row}, {SHEET_MAX_COLS - 1, last_row}};
    sheet_ranges_recalc(sheet, {rows}, true);
    std::vector<int> heights(size_t(last_row - first_row + 1));
    TextHeights texts;
    each_look(sheet, rows, true, [&](Cell *cell, int last_alike) {
        const Range *merged = cell->base.flags & CELL_MERGE_CORNER ? sheet_merge_is_corner(sheet, &cell->pos) : nullptr;
        if (merged && range_height(merged) > 1) // it has room in other rows
            return;
        const ColRowInfo *ri = cell_row_info(cell);
        const int height = texts.height_of(cell) + int(ri->margin_a + ri->margin_b) + 1; // with the grid line below
        for (int row = cell->pos.row; row <= last_alike; ++row) {
            int &highest = heights[size_t(row - first_row)];
            highest = std::max(highest, height);
        }
    });
    const int usual = sheet_row_get_default_size_pixels(sheet), plain = height_of_plain_line(sheet);
    if (usual < plain && plain <= usual + ZOOM_ROUNDING)
        for (int &height : heights)
            if (usual < height && height <= plain)
                height = usual;
    return heights;
}

int sheet_row_size_fit_pixels(Sheet *sheet, int row)
{
    return sheet_row_get(sheet, row) ? needed_heights(sheet, row, row).front() : 0;
}

// No lower than usual, or than the row is already.
static int fitting_height(const ColRowInfo *ri, int needed, int usual)
{
    return std::max(needed, std::min(usual, ri->size_pixels));
}

// `height(ri, needed)` for each row that nobody has sized; 0 leaves it as it is.
static void set_heights(Sheet *sheet, int first_row, int last_row, auto &&height)
{
    last_row = std::min(last_row, sheet->rows.max_used);
    if (first_row > last_row)
        return;
    const std::vector<int> needed = needed_heights(sheet, first_row, last_row);
    colrow_foreach(sheet->rows, first_row, last_row, [&](const ColRowInfo *ri) {
        const int pixels = ri->hard_size ? 0 : height(ri, needed[size_t(ri->pos - first_row)]);
        if (pixels > 0 && pixels != ri->size_pixels)
            sheet_row_set_size_pixels(sheet, ri->pos, pixels, false);
        return false;
    });
}

void rows_height_update(Sheet *sheet, const Range *range, bool shrink)
{
    const int usual = sheet_row_get_default_size_pixels(sheet);
    set_heights(sheet, range->start.row, range->end.row,
                [&](const ColRowInfo *, int needed) { return shrink || needed > usual ? needed : 0; });
}

void sheet_fit_moved(Sheet *sheet, const Range &range)
{
    sheet_cols_widen_for_numbers(sheet, &range);
    const int usual = sheet_row_get_default_size_pixels(sheet), first = range.start.row, last = range.end.row;
    const bool are_alike = !colrow_foreach(
        sheet->rows, first, last, [&](const ColRowInfo *ri) { return !ri->hard_size && ri->size_pixels != usual; });
    if (!are_alike) // else whatever stands in them has room in each
        set_heights(sheet, first, last,
                    [&](const ColRowInfo *ri, int needed) { return fitting_height(ri, needed, usual); });
}

void sheet_rows_follow_widths(Sheet *sheet, int first_col, int last_col)
{
    std::vector<bool> is_wrapped(SHEET_MAX_ROWS);
    const auto note = [&](const Range &range) {
        sheet_style_each_piece(sheet, &range, [&](const QdlStyle *style, const Range &piece) {
            Range part;
            if (mstyle_get_effective_wrap_text(style) && range_intersection(&part, &piece, &range))
                sheet_look_at_cells(sheet, part, [&](const Cell *cell) {
                    if (cell->value->type == VALUE_STRING)
                        is_wrapped[size_t(cell->pos.row)] = true;
                });
        });
    };
    const Range columns = {{first_col, 0}, {last_col, SHEET_MAX_ROWS - 1}};
    note(columns);
    for (const Range &merged : sheet_merge_get_overlap(sheet, &columns)) // its text may stand further left
        note({merged.start, merged.start});
    const auto first = std::ranges::find(is_wrapped, true);
    if (first == is_wrapped.end())
        return;
    const int usual = sheet_row_get_default_size_pixels(sheet);
    set_heights(sheet, int(first - is_wrapped.begin()), SHEET_MAX_ROWS - 1, [&](const ColRowInfo *ri, int needed) {
        return is_wrapped[size_t(ri->pos)] ? fitting_height(ri, needed, usual) : 0;
    });
}

// ---- Both

void sheet_autofit(Sheet *sheet, const Range *range)
{
    sheet_autofit(sheet, std::vector{*range});
}

void sheet_autofit(Sheet *sheet, const std::vector<Range> &ranges)
{
    widen_for_numbers(sheet, ranges); // first: lines break at the width
    std::vector<bool> has_changed(SHEET_MAX_ROWS);
    int first = SHEET_MAX_ROWS, last = -1;
    for (const auto &[start, end] : ranges) {
        std::fill(has_changed.begin() + start.row, has_changed.begin() + end.row + 1, true);
        first = std::min(first, start.row);
        last = std::max(last, end.row);
    }
    const int usual = sheet_row_get_default_size_pixels(sheet);
    set_heights(sheet, first, last, [&](const ColRowInfo *ri, int needed) {
        return has_changed[size_t(ri->pos)] ? fitting_height(ri, needed, usual) : 0;
    });
}
