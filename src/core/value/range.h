// Rectangles of cells, and rectangles on a sheet.
//
// Included by modules: plain C. Functions that take two ranges expect their corners in order.

#pragma once

#include "core/value/position.h"

G_BEGIN_DECLS

typedef struct Value Value;

typedef struct GlobalRange {
    Sheet *sheet; // not owned
    Range range;
} GlobalRange;

static inline bool range_overlap(const Range *a, const Range *b)
{
    return a->end.row >= b->start.row && b->end.row >= a->start.row && a->end.col >= b->start.col &&
           b->end.col >= a->start.col;
}
static inline bool range_equal(const Range *a, const Range *b)
{
    return a->start.row == b->start.row && a->start.col == b->start.col && a->end.row == b->end.row &&
           a->end.col == b->end.col;
}
static inline bool range_valid(const Range *r)
{
    return r->start.col <= r->end.col && r->start.row <= r->end.row;
}
static inline bool range_contains(const Range *r, int col, int row)
{
    return r->start.row <= row && row <= r->end.row && r->start.col <= col && col <= r->end.col;
}

// These fill a range and return it, or null after a failed check.
Range *range_init_full_sheet(Range *r);
Range *range_init(Range *r, int start_col, int start_row, int end_col, int end_row);
Range *range_init_cellpos(Range *r, const CellPos *start, const CellPos *end);
// The corners as they are stored: neither resolved nor put in order.
Range *range_init_rangeref(Range *r, const RangeRef *ref);
Range *range_init_value(Range *r, const Value *v);

// "A1" or "A1:B2". The text is valid until the next call.
const char *range_name(const Range *r);
// With the sheet's name in front; for g_free. `sheet` may be null.
char *global_range_name(const Sheet *sheet, const Range *r);
void range_dump(const Range *r, const char *suffix);

bool range_is_singleton(const Range *r);
bool range_is_full(const Range *r, bool is_cols); // all columns, or all rows
bool range_is_infinite(const Range *r);
bool range_contained(const Range *a, const Range *b); // a lies in b
bool range_adjacent(const Range *a, const Range *b);  // they share one full edge
bool range_is_sane(const Range *r);                   // in order and on the sheet; says what is wrong
int range_width(const Range *r);
int range_height(const Range *r);

void range_union(Range *r, const Range *a, const Range *b);
Range range_merge(const Range *a, const Range *b); // of two adjacent ranges
bool range_intersection(Range *r, const Range *a, const Range *b);
Range *range_normalize(Range *r);
Range *range_dup(const Range *r); // for g_free

// Move a range in place. True when it no longer lies on the sheet; it is moved all the same.
bool range_translate(Range *r, int col_offset, int row_offset);
bool range_transpose(Range *r, const CellPos *origin);
void range_ensure_sanity(Range *r);

GlobalRange *global_range_new(Sheet *sheet, const Range *r);
GlobalRange *global_range_dup(const GlobalRange *gr);
void global_range_free(GlobalRange *gr);
bool global_range_overlap(const GlobalRange *a, const GlobalRange *b);
bool value_to_global_range(const Value *v, GlobalRange *gr);

G_END_DECLS

#ifdef __cplusplus
#include <vector>

constexpr Range whole_sheet = {{0, 0}, {SHEET_MAX_COLS - 1, SHEET_MAX_ROWS - 1}};

inline bool operator==(const CellPos &a, const CellPos &b)
{
    return cellpos_equal(&a, &b);
}
inline bool operator==(const Range &a, const Range &b)
{
    return range_equal(&a, &b);
}

// The part of `soft` that lies in `hard`, then the pieces of `soft` around it. The two must overlap.
std::vector<Range> range_split_ranges(const Range &hard, const Range &soft);
// Both ranges in pieces that don't overlap; what they share comes first.
std::vector<Range> range_fragment(const Range &a, const Range &b);
#endif
