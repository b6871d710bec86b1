/*
 * Builds, names, compares, moves and cuts rectangles of cells whose corners both belong to them,
 * which is why a 1 is added or taken away wherever sizes or neighbours are worked out. The makers
 * store corners as they come; range_normalize sorts them, and the functions that combine or split
 * ranges rely on that order. Moving never stops at the edge of the sheet but reports it through
 * off_sheet, leaving the caller to undo the move or clip the result with range_ensure_sanity.
 */
#include "core/value/range.h"

#include "core/value/cell_name.h"
#include "core/value/value.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

Range *range_init_full_sheet(Range *r)
{
    return range_init(r, 0, 0, SHEET_MAX_COLS - 1, SHEET_MAX_ROWS - 1);
}

Range *range_init(Range *r, int start_col, int start_row, int end_col, int end_row)
{
    g_return_val_if_fail(r != nullptr, nullptr);
    *r = {{start_col, start_row}, {end_col, end_row}};
    return r;
}

Range *range_init_cellpos(Range *r, const CellPos *start, const CellPos *end)
{
    g_return_val_if_fail(r != nullptr, nullptr);
    *r = {*start, *end};
    return r;
}

Range *range_init_rangeref(Range *r, const RangeRef *ref)
{
    g_return_val_if_fail(r != nullptr && ref != nullptr, nullptr);
    return range_init(r, ref->a.col, ref->a.row, ref->b.col, ref->b.row);
}

// The flags of the corners are dropped: a relative corner yields its bare offset, so resolve such
// a value with rangeref_normalize instead.
Range *range_init_value(Range *r, const Value *v)
{
    g_return_val_if_fail(r != nullptr && v != nullptr && v->type == VALUE_CELLRANGE, nullptr);
    return range_init_rangeref(r, &v->v_range);
}

const char *range_name(const Range *r)
{
    g_return_val_if_fail(r != nullptr, "");
    // Holds the longest name on the sheet, its end mark and 16 bytes to spare; longer text is cut
    // off. All calls share it, so two names in one printf need a copy of the first.
    static char name[sizeof "IV65536:IV65536" + 16];
    g_strlcpy(name, cellpos_as_string(&r->start), sizeof name);
    if (!range_is_singleton(r)) {
        g_strlcat(name, ":", sizeof name);
        g_strlcat(name, cellpos_as_string(&r->end), sizeof name);
    }
    return name;
}

char *global_range_name(const Sheet *sheet, const Range *r)
{
    // Both branches return a fresh string, so the caller frees it in either case.
    if (!sheet)
        return g_strdup(range_name(r));
    return g_strdup_printf("%s!%s", sheet_quoted_name(sheet), range_name(r));
}

void range_dump(const Range *r, const char *suffix)
{
    fprintf(stderr, "%s%s", range_name(r), suffix);
}

bool range_is_singleton(const Range *r)
{
    return r->start.col == r->end.col && r->start.row == r->end.row;
}

bool range_is_full(const Range *r, bool is_cols)
{
    // With is_cols the range must reach from the first column to the last, as A3:IV3 does,
    // whatever its rows. Corners beyond the sheet count as reaching its edge.
    return is_cols ? r->start.col <= 0 && r->end.col >= SHEET_MAX_COLS - 1
                   : r->start.row <= 0 && r->end.row >= SHEET_MAX_ROWS - 1;
}

bool range_is_infinite(const Range *r)
{
    return range_is_full(r, true) || range_is_full(r, false);
}

bool range_contained(const Range *a, const Range *b)
{
    // Edges may coincide, so a range is contained in itself.
    return a->start.row >= b->start.row && b->end.row >= a->end.row && a->start.col >= b->start.col &&
           b->end.col >= a->end.col;
}

bool range_adjacent(const Range *a, const Range *b)
{
    g_return_val_if_fail(a != nullptr && b != nullptr, false);
    // Equal columns leave only rows to compare: A1:B2 ends in row index 1 and A3:B5 starts at 2,
    // so they touch. Overlapping ranges and those that meet only at a corner give false.
    if (a->start.col == b->start.col && a->end.col == b->end.col)
        return a->end.row + 1 == b->start.row || b->end.row + 1 == a->start.row;
    if (a->start.row == b->start.row && a->end.row == b->end.row)
        return a->end.col + 1 == b->start.col || b->end.col + 1 == a->start.col;
    return false;
}

bool range_is_sane(const Range *range)
{
    // Each failed check logs its own condition, so this is for states that should not occur, not
    // for testing user input.
    g_return_val_if_fail(range != nullptr, false);
    g_return_val_if_fail(range->start.col >= 0, false);
    g_return_val_if_fail(range->end.col >= range->start.col, false);
    g_return_val_if_fail(range->end.col < SHEET_MAX_COLS, false);
    g_return_val_if_fail(range->start.row >= 0, false);
    g_return_val_if_fail(range->end.row >= range->start.row, false);
    g_return_val_if_fail(range->end.row < SHEET_MAX_ROWS, false);
    return true;
}

int range_width(const Range *r)
{
    g_return_val_if_fail(r != nullptr, 0);
    // The absolute difference makes this work for corners in either order: columns 3 to 1 are 3
    // wide.
    return std::abs(r->end.col - r->start.col) + 1;
}

int range_height(const Range *r)
{
    g_return_val_if_fail(r != nullptr, 0);
    return std::abs(r->end.row - r->start.row) + 1;
}

// The smallest rectangle around both, which may hold cells of neither: A1 and C3 give A1:C3. The
// result is complete before it is stored, so r may be a or b.
void range_union(Range *r, const Range *a, const Range *b)
{
    *r = {{std::min(a->start.col, b->start.col), std::min(a->start.row, b->start.row)},
          {std::max(a->end.col, b->end.col), std::max(a->end.row, b->end.row)}};
}

Range range_merge(const Range *a, const Range *b)
{
    const Range none = {};
    g_return_val_if_fail(a != nullptr && b != nullptr, none);
    // In each direction the end comes from the range that starts later, or from a when they start
    // together. That is the far end only because the ranges are adjacent; use range_union for
    // others.
    return {
        {std::min(a->start.col, b->start.col), std::min(a->start.row, b->start.row)},
        {a->start.col < b->start.col ? b->end.col : a->end.col, a->start.row < b->start.row ? b->end.row : a->end.row}};
}

bool range_intersection(Range *r, const Range *a, const Range *b)
{
    // Callers test for overlap first; without it a message is logged and r is left as it was.
    g_return_val_if_fail(range_overlap(a, b), false);
    *r = {{std::max(a->start.col, b->start.col), std::max(a->start.row, b->start.row)},
          {std::min(a->end.col, b->end.col), std::min(a->end.row, b->end.row)}};
    return true;
}

Range *range_normalize(Range *r)
{
    // Each direction is swapped on its own, so B1:A3 becomes A1:B3.
    if (r->end.col < r->start.col)
        std::swap(r->start.col, r->end.col);
    if (r->end.row < r->start.row)
        std::swap(r->start.row, r->end.row);
    return r;
}

Range *range_dup(const Range *r)
{
    auto *copy = g_new(Range, 1);
    *copy = *r;
    return copy;
}

static bool off_sheet(const Range *r)
{
    const auto outside = [](int index, int count) { return index < 0 || index >= count; };
    return outside(r->start.col, SHEET_MAX_COLS) || outside(r->end.col, SHEET_MAX_COLS) ||
           outside(r->start.row, SHEET_MAX_ROWS) || outside(r->end.row, SHEET_MAX_ROWS);
}

bool range_translate(Range *r, int col_offset, int row_offset)
{
    r->start.col += col_offset;
    r->end.col += col_offset;
    r->start.row += row_offset;
    r->end.row += row_offset;
    return off_sheet(r);
}

bool range_transpose(Range *r, const CellPos *origin)
{
    g_return_val_if_fail(r != nullptr, true);
    // Distances from the origin change places, so both are read from a copy. Around A1, B1:B3
    // becomes A2:C2. Corners in order stay in order.
    const Range old = *r;
    *r = {{origin->col + old.start.row - origin->row, origin->row + old.start.col - origin->col},
          {origin->col + old.end.row - origin->row, origin->row + old.end.col - origin->col}};
    return off_sheet(r);
}

// Clips starts only at 0 and ends only at the last index, so it expects a range that touches the
// sheet: columns -2 to 300 become 0 to 255.
void range_ensure_sanity(Range *r)
{
    r->start.col = std::max(r->start.col, 0);
    r->start.row = std::max(r->start.row, 0);
    r->end.col = std::min(r->end.col, SHEET_MAX_COLS - 1);
    r->end.row = std::min(r->end.row, SHEET_MAX_ROWS - 1);
}

GlobalRange *global_range_new(Sheet *sheet, const Range *r)
{
    g_return_val_if_fail(sheet != nullptr, nullptr);
    g_return_val_if_fail(r != nullptr, nullptr);
    auto *gr = g_new(GlobalRange, 1);
    *gr = {sheet, *r};
    return gr;
}

GlobalRange *global_range_dup(const GlobalRange *gr)
{
    g_return_val_if_fail(gr != nullptr, nullptr);
    return global_range_new(gr->sheet, &gr->range);
}

void global_range_free(GlobalRange *gr)
{
    g_return_if_fail(gr != nullptr);
    g_free(gr);
}

bool global_range_overlap(const GlobalRange *a, const GlobalRange *b)
{
    g_return_val_if_fail(a != nullptr && b != nullptr, false);
    // Sheets are compared by address, so two ranges without a sheet count as being on the same
    // one.
    return a->sheet == b->sheet && range_overlap(&a->range, &b->range);
}

bool value_to_global_range(const Value *v, GlobalRange *gr)
{
    g_return_val_if_fail(v->type == VALUE_CELLRANGE, false);
    // The first corner alone decides the sheet, which is null when the reference names none.
    gr->sheet = v->v_range.a.sheet;
    range_init_value(&gr->range, v);
    return true;
}

// Cuts `soft` along the edges of `hard`, shrinking `middle` with each cut until only the shared
// part is left. With hard B2:C3 and soft A1:D4 the result is B2:C3, B4:C4, B1:C1, D1:D4, A1:A4.
std::vector<Range> range_split_ranges(const Range &hard, const Range &soft)
{
    g_return_val_if_fail(range_overlap(&hard, &soft), std::vector<Range>());
    Range middle = soft;
    std::vector<Range> around;
    // The side pieces take the full height of `soft`. The pieces above and below are cut
    // afterwards from the narrowed `middle`, so no corner cell lands in two pieces.
    if (soft.start.col < hard.start.col) {
        around.push_back({soft.start, {hard.start.col - 1, soft.end.row}});
        middle.start.col = hard.start.col;
    }
    if (hard.end.col < soft.end.col) {
        around.push_back({{hard.end.col + 1, soft.start.row}, soft.end});
        middle.end.col = hard.end.col;
    }
    if (soft.start.row < hard.start.row) {
        around.push_back({middle.start, {middle.end.col, hard.start.row - 1}});
        middle.start.row = hard.start.row;
    }
    if (hard.end.row < soft.end.row) {
        around.push_back({{middle.start.col, hard.end.row + 1}, middle.end});
        middle.end.row = hard.end.row;
    }
    around.push_back(middle);
    // The shared part was pushed last; reversing puts it first, where range_fragment counts on
    // finding it.
    std::reverse(around.begin(), around.end());
    return around;
}

std::vector<Range> range_fragment(const Range &a, const Range &b)
{
    std::vector<Range> pieces = range_split_ranges(a, b);
    const std::vector<Range> rest = range_split_ranges(b, a);
    // The first piece of the second split is the shared part again, already in `pieces`, so it is
    // skipped. Without overlap both splits are empty, and so is the result.
    if (!rest.empty())
        pieces.insert(pieces.end(), rest.begin() + 1, rest.end());
    return pieces;
}
