/*
 * Finds the order in which the rows or columns of a range belong, then moves them there.
 * `sort_contents` joins the two steps: `sort_order` reads one key per clause for each visible line
 * and fills a permutation, which `sort_position` inverts and hands to `sheet_rearrange` as a
 * mapping of places. As the permutation is returned, the move can be repeated or taken back
 * without comparing again. Apart from that, `sort_table` and `sort_heading_rows` guess which rows
 * of a chosen range are a title or headings; neither moves anything.
 */
#include "core/sheet/sort.h"

#include "base/text.h"
#include "core/format/early_day.h"
#include "core/format/named_day.h"
#include "core/formula/dependent.h"
#include "core/formula/range_text.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/merge.h"
#include "core/style/sheet_style.h"
#include "core/workbook/workbook.h"

#include <algorithm>
#include <cstring>
#include <numeric>

int sort_data_length(const SortData *data)
{
    const auto &[start, end] = data->range;
    return std::max(0, 1 + (data->top ? end.row - start.row : end.col - start.col));
}

// Turns "where from" into "where to". With {2, 0, 1} the line at 2 goes to 0, that at 0 to 1 and
// that at 1 to 2, which gives {1, 2, 0}.
SortPermutation sort_permute_invert(const SortPermutation &perm)
{
    SortPermutation inverse(perm.size());
    for (size_t i = 0; i < perm.size(); ++i)
        inverse[perm[i]] = int(i);
    return inverse;
}

// ---- Finding the order

namespace
{

// What is compared of one cell, read once: collating two texts anew for each comparison costs far more.
struct Key {
    // The numbers matter: ranks are subtracted, so errors follow values, and precede them when
    // descending.
    enum Rank { VALUE, ERROR, EMPTY } rank = EMPTY;
    const Value *value = nullptr;
    std::string collated; // of a text
    int early_day = 0;    // below nothing, of a text that is a day before 1900
    OwnedValue named_day; // which is the value then
};

struct Item {
    int index;
    // Points into the vector of all keys, so sorting moves only these small items.
    const Key *keys; // one for each clause
};

} // namespace

static Key make_key(const Value *v, bool case_sensitive, const QdlDateConventions *conv)
{
    if (!v || v->type == VALUE_EMPTY)
        return {};
    if (v->type == VALUE_ERROR)
        return {Key::ERROR, v, {}};
    if (v->type != VALUE_STRING)
        return {Key::VALUE, v, {}};
    if (OwnedValue day(named_day_read(v->v_str->str, conv)); day) {
        // Taken before the move: the key then owns the day that its `value` points to.
        const Value *value = day.get();
        return {Key::VALUE, value, {}, 0, std::move(day)};
    }
    return {Key::VALUE, v, qdl_utf8_collate_key(v->v_str->str, case_sensitive), early_day_place(v->v_str->str, conv)};
}

// Less than 0: a comes first. Empty cells come last in both directions.
static int compare_keys(const Key &a, const Key &b, const SortClause &clause)
{
    // Returned before the direction is applied, or descending order would bring the empty cells to
    // the top.
    if (a.rank == Key::EMPTY || b.rank == Key::EMPTY)
        return (a.rank == Key::EMPTY) - (b.rank == Key::EMPTY);
    int order = a.rank - b.rank;
    // This is 0 for all but the early days, so their negative places put them ahead of numbers and
    // other texts.
    if (!order)
        order = a.early_day - b.early_day;
    if (!order && a.value->type == VALUE_STRING && b.value->type == VALUE_STRING)
        order = a.collated.compare(b.collated);
    // Decides between numbers, mixed types and texts that collate alike. Anything but less or
    // greater gives 0, and the next clause is asked.
    if (!order) {
        const ValueCompareResult result = value_compare(a.value, b.value, clause.case_sensitive);
        order = result == VALUE_COMPARE_LESS ? -1 : result == VALUE_COMPARE_GREATER;
    }
    return clause.descending ? -order : order;
}

SortPermutation sort_order(const SortData *data)
{
    const auto &clauses = data->clauses;
    const CellPos &start = data->range.start;
    SortPermutation perm(sort_data_length(data));
    // Starts with everything in its own place, which is where hidden lines remain.
    std::iota(perm.begin(), perm.end(), 0);
    std::vector<int> places; // of what takes part
    for (const int i : perm)
        if (!(data->top ? sheet_row_is_hidden(data->sheet, start.row + i)
                        : sheet_col_is_hidden(data->sheet, start.col + i)))
            places.push_back(i);

    const QdlDateConventions *conv = workbook_date_conv(data->sheet->workbook);
    std::vector<Key> keys;
    // Room for all keys at once: if the vector grew later, the pointers in `items` would dangle.
    keys.reserve(places.size() * clauses.size());
    std::vector<Item> items;
    for (const int i : places) {
        items.push_back({i, keys.data() + keys.size()});
        for (const SortClause &clause : clauses)
            keys.push_back(make_key(data->top
                                        ? sheet_cell_get_value(data->sheet, start.col + clause.offset, start.row + i)
                                        : sheet_cell_get_value(data->sheet, start.col + i, start.row + clause.offset),
                                    clause.case_sensitive, conv));
    }
    std::sort(items.begin(), items.end(), [&](const Item &a, const Item &b) {
        for (size_t i = 0; i < clauses.size(); ++i)
            if (const int order = compare_keys(a.keys[i], b.keys[i], clauses[i]))
                return order < 0;
        // `std::sort` may swap equals, so the old position decides. Lines that tie keep their
        // order, also when descending.
        return a.index < b.index;
    });
    // Sorted lines fill the visible places from the top. With 30, a hidden row, 10 and 20, the
    // places are 0, 2, 3 and the items come as 2, 3, 0, so `perm` is {2, 1, 3, 0}.
    for (size_t i = 0; i < places.size(); ++i)
        perm[places[i]] = items[i].index;
    return perm;
}

// ---- Moving

// A link is for what stands in its cell: it goes along with its looks, though other formats stay. All cells of a column or row
// with a link take their colours and underlines along, so that sorting back restores them.
static void move_links(const SortData *data, const SortPermutation &to)
{
    Sheet *sheet = data->sheet;
    const int lines = data->top ? range_width(&data->range) : range_height(&data->range);
    for (int line = 0; line < lines; ++line) {
        const auto place = [&](int i) {
            const CellPos &start = data->range.start;
            return data->top ? CellPos{start.col + line, start.row + i} : CellPos{start.col + i, start.row + line};
        };
        const Range cells = {place(0), place(int(to.size()) - 1)};
        bool has_link = false;
        sheet_style_each_piece(sheet, &cells,
                               [&](const QdlStyle *style, const Range &) { has_link |= !!mstyle_get_hlink(style); });
        // All styles are gathered before any is applied, since a cell that receives one may be the
        // source of another.
        std::vector<std::pair<CellPos, OwnedStyle>> moving;
        for (size_t i = 0; has_link && i < to.size(); ++i) {
            if (to[i] == int(i))
                continue;
            const auto [col, row] = place(int(i));
            OwnedStyle style(mstyle_new());
            for (const MStyleElementType element : {MSTYLE_HLINK, MSTYLE_COLOR_FORE, MSTYLE_FONT_UNDERLINE})
                mstyle_replace_element(sheet_style_get(sheet, col, row), style.get(), element);
            moving.emplace_back(place(to[i]), std::move(style));
        }
        for (auto &[pos, style] : moving) {
            const Range cell = {pos, pos};
            sheet_style_apply_range(sheet, &cell, style.release());
        }
    }
}

void sort_position(SortData *data, const SortPermutation &perm)
{
    // A permutation that ascends is the identity. An empty one ends here too, so `move_links` can
    // count on a last place.
    if (std::is_sorted(perm.begin(), perm.end()))
        return;
    const SortPermutation to = sort_permute_invert(perm);
    const CellPos &start = data->range.start;
    const auto place = [&](CellPos pos) {
        if (data->top)
            pos.row = start.row + to[pos.row - start.row];
        else
            pos.col = start.col + to[pos.col - start.col];
        return pos;
    };
    if (data->retain_formats)
        move_links(data, to);
    // A size, not a place: one row as wide as the range, or one column as high.
    const CellPos strip = data->top ? CellPos{range_width(&data->range), 1} : CellPos{1, range_height(&data->range)};
    sheet_rearrange(data->sheet, data->range, place, data->before, data->retain_formats ? nullptr : &strip);
}

SortPermutation sort_contents(SortData *data)
{
    SortPermutation perm = sort_order(data);
    sort_position(data, perm);
    return perm;
}

// Whether formulas read all rows of a table but the first one, which holds texts alone: "Guest" above names that are counted.
static bool is_read_below_first(const Sheet *sheet, const Range &table)
{
    const auto &[start, end] = table;
    // Set the wrong way round, so that without any reader the test below fails.
    int first = end.row, last = start.row;
    const auto look = [&](const Range &read) {
        if (range_overlap(&read, &table) && range_height(&read) > 1) {
            first = std::min(first, read.start.row);
            last = std::max(last, read.end.row);
        }
        return false;
    };
    range_each_reader(sheet, table, [&](const Cell *reader) { (void)cell_reads(reader, look, sheet); });
    const auto is_other = [](const Cell *cell) { return !cell_is_empty(cell) && cell->value->type != VALUE_STRING; };
    // For a table in rows 0 to 9 the reads together must start at row 1 and reach row 9. One that
    // takes in row 0 shows that the first row is data.
    return first == start.row + 1 && last >= end.row && !sheet_has_cell(sheet, {start, {end.col, start.row}}, is_other);
}

// The headings may have been left out: then a text stands right above each number of the first row.
static std::optional<int> lines_below_headings(const Sheet *sheet, const Range &range)
{
    if (range.start.row == 0)
        return std::nullopt;
    bool has_number = false, are_named = true;
    sheet_each_cell(sheet, {range.start, {range.end.col, range.start.row}}, [&](Cell *cell) {
        if (!cell_is_number(cell))
            return;
        const Cell *above = sheet_cell_get(sheet, cell->pos.col, cell->pos.row - 1);
        are_named &= above && above->value && above->value->type == VALUE_STRING;
        has_number = true;
    });
    // Taken one row higher, the count includes the row outside the range, hence the 1 taken off
    // below. A single heading line thus gives 0 within the range, which is an answer, unlike
    // `nullopt`.
    const Range table = {{range.start.col, range.start.row - 1}, range.end};
    const int lines = has_number && are_named ? range_heading_lines(sheet, table, true) : 0;
    return lines ? std::optional(lines - 1) : std::nullopt;
}

int sort_heading_rows(const Sheet *sheet, const Range &range)
{
    if (const auto lines = lines_below_headings(sheet, range))
        return *lines;
    const int own = range_heading_lines(sheet, range, true), first = range.start.row;
    if (own)
        return own;
    // The range's own cells didn't tell, so the region around its first cell is asked, provided
    // that nothing stands above it.
    Range table = {range.start, range.start};
    sheet_filter_guess_region(sheet, &table);
    const Range above = {{table.start.col, std::max(first - 1, 0)}, {table.end.col, std::max(first - 1, 0)}};
    const bool is_top = first == 0 || sheet_is_region_empty(sheet, &above);
    if (!is_top || table.end.row <= first)
        return 0;
    const int lines = range_heading_lines(sheet, table, true);
    // Where the texts don't tell, formulas that skip the first row make it one heading.
    return lines ? lines : is_read_below_first(sheet, table);
}

// The first row of a range holds nothing, or one title: in merged cells, or above an empty row.
static int rows_above_table(const Sheet *sheet, const Range &range)
{
    const Range first = {range.start, {range.end.col, range.start.row}};
    int filled = 0;
    sheet_look_at_cells(sheet, first, [&](const Cell *cell) { filled += !cell_is_blank(cell); });
    if (filled == 0)
        return 1;
    // Several filled cells are a row of the table, and in a single column a title looks like any
    // other cell.
    if (filled > 1 || range_width(&range) == 1)
        return 0;
    for (const Range &merged : sheet_merge_get_overlap(sheet, &first))
        if (range_width(&merged) > 1)
            return merged.end.row - range.start.row + 1;
    Range next = first;
    range_translate(&next, 0, 1);
    // Drops the title and the empty row below it.
    return sheet_is_region_empty(sheet, &next) ? 2 : 0;
}

Range sort_table(const Sheet *sheet, const Range &chosen)
{
    Range table = chosen;
    // Goes on until a row belongs to the table or only one is left. With a title in row 0, row 1
    // empty and headings in row 2, the first pass drops 2 rows and the second none.
    for (int rows = 1; rows > 0 && table.start.row < table.end.row; table.start.row += rows)
        rows = rows_above_table(sheet, table);
    // Without headings there, people may have left out a line; but merged cells can't be sorted.
    const Range above = {chosen.start, {chosen.end.col, std::max(table.start.row - 1, chosen.start.row)}};
    const bool is_table = table.start.row < table.end.row &&
                          (sort_heading_rows(sheet, table) > 0 || !sheet_merge_get_overlap(sheet, &above).empty());
    return is_table ? table : chosen;
}
