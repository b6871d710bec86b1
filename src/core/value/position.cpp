/*
 * Resolves references against the cell that holds them, and compares, hashes and copies them.
 * cellref_get_abs_pos does the resolving for all other functions here that need it and looks at no
 * sheet; only rangeref_normalize fills in a missing one. A field that joins an equality function
 * matters to the hash beside it: equal things must hash alike.
 */
#include "core/value/position.h"

#include "core/value/range.h"

bool cellpos_equal(const CellPos *a, const CellPos *b)
{
    return a->row == b->row && a->col == b->col;
}

guint cellpos_hash(const CellPos *pos)
{
    // Columns on the sheet fit in the low 8 bits, so no two cells share a hash: column 2, row 3
    // gives 3 * 256 + 2 = 770.
    return guint(pos->col) | guint(pos->row) << 8;
}

void cellref_init(CellRef *ref, Sheet *sheet, int col, int row, bool relative)
{
    *ref = {sheet, col, row, relative, relative};
}

bool cellref_equal(const CellRef *a, const CellRef *b)
{
    return a->col == b->col && a->col_relative == b->col_relative && a->row == b->row &&
           a->row_relative == b->row_relative && a->sheet == b->sheet;
}

guint cellref_hash(const CellRef *ref)
{
    // The sheet is left out: the same place on two sheets collides, and cellref_equal tells them
    // apart.
    return (guint(ref->col) ^ guint(ref->row) << 8) << 2 | (ref->col_relative ? 1 : 0) | (ref->row_relative ? 2 : 0);
}

static int wrapped(int index, int count)
{
    // The remainder keeps the sign of the index: with a count of 256, 300 becomes 44, but -1 stays
    // -1 until the count is added, giving 255.
    index %= count;
    return index < 0 ? index + count : index;
}

void cellref_get_abs_pos(const CellRef *ref, const CellPos *pos, CellPos *res)
{
    g_return_if_fail(ref != nullptr);
    g_return_if_fail(res != nullptr);
    res->col = ref->col_relative ? wrapped(pos->col + ref->col, SHEET_MAX_COLS) : ref->col;
    res->row = ref->row_relative ? wrapped(pos->row + ref->row, SHEET_MAX_ROWS) : ref->row;
}

int cellref_get_abs_col(const CellRef *ref, const EvalPos *ep)
{
    g_return_val_if_fail(ref != nullptr, 0);
    g_return_val_if_fail(ep != nullptr, 0);
    CellPos pos;
    cellref_get_abs_pos(ref, &ep->eval, &pos);
    return pos.col;
}

int cellref_get_abs_row(const CellRef *ref, const EvalPos *ep)
{
    g_return_val_if_fail(ref != nullptr, 0);
    g_return_val_if_fail(ep != nullptr, 0);
    CellPos pos;
    cellref_get_abs_pos(ref, &ep->eval, &pos);
    return pos.row;
}

void cellref_make_abs(CellRef *dest, const CellRef *src, const EvalPos *ep)
{
    g_return_if_fail(dest != nullptr);
    g_return_if_fail(src != nullptr);
    g_return_if_fail(ep != nullptr);
    CellPos pos;
    // Resolved before dest is written, so dest and src may be the same reference.
    cellref_get_abs_pos(src, &ep->eval, &pos);
    *dest = {src->sheet, pos.col, pos.row, false, false};
}

bool rangeref_equal(const RangeRef *a, const RangeRef *b)
{
    return cellref_equal(&a->a, &b->a) && cellref_equal(&a->b, &b->b);
}

guint rangeref_hash(const RangeRef *ref)
{
    return cellref_hash(&ref->a) << 16 | cellref_hash(&ref->b);
}

RangeRef *rangeref_dup(const RangeRef *ref)
{
    g_return_val_if_fail(ref != nullptr, nullptr);
    auto *copy = g_new(RangeRef, 1);
    *copy = *ref;
    return copy;
}

void rangeref_normalize(const RangeRef *ref, const EvalPos *ep, Sheet **start_sheet, Sheet **end_sheet, Range *range)
{
    g_return_if_fail(ref != nullptr);
    g_return_if_fail(ep != nullptr);
    cellref_get_abs_pos(&ref->a, &ep->eval, &range->start);
    cellref_get_abs_pos(&ref->b, &ep->eval, &range->end);
    // Columns and rows are sorted separately, so the corners may be new pairs; the sheets keep
    // their written order.
    range_normalize(range);
    *start_sheet = ref->a.sheet ? ref->a.sheet : ep->sheet;
    *end_sheet = ref->b.sheet ? ref->b.sheet : *start_sheet;
}
