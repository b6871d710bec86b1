// A value seen as a rectangle of elements, for the evaluator: resolved once, then read element by element.

#pragma once

#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/value/array.h"

// A reference to a sheet that was deleted; it gives #REF!.
inline bool rangeref_is_gone(const RangeRef &ref)
{
    return (ref.a.sheet && !IS_SHEET(ref.a.sheet)) || (ref.b.sheet && !IS_SHEET(ref.b.sheet));
}

// The value of a cell, brought up to date; null for a missing one. It is valid until the cell is evaluated again.
inline const Value *cell_content(const Sheet *sheet, int col, int row)
{
    Cell *cell = sheet_record_get(sheet, col, row);
    if (!cell)
        return sheet_filled_value(sheet, col, row);
    cell_bring_up_to_date(cell);
    return cell->value;
}

struct Area {
    // The value must outlive the area. Of a range over several sheets it sees the first.
    Area(const Value *v, const EvalPos *pos) : v(v)
    {
        if (v && v->type == VALUE_CELLRANGE) {
            Sheet *last;
            rangeref_normalize(&v->v_range, pos, &sheet, &last, &range);
            width = range_width(&range);
            height = range_height(&range);
        } else if (v && v->type == VALUE_ARRAY) {
            width = v->v_array.x;
            height = v->v_array.y;
        }
    }

    bool is_scalar() const { return width == 0; }

    // Null for an empty cell, and outside of the area. A scalar is the same everywhere.
    // It is valid until the next call.
    const Value *element(int x, int y) const
    {
        if (is_scalar())
            return v;
        if (x >= width || y >= height)
            return nullptr;
        return sheet ? cell_content(sheet, range.start.col + x, range.start.row + y)
                     : value_array_peek(v, x, y, &number);
    }

    const Value *v;
    int width = 0, height = 0;
    Sheet *sheet = nullptr; // null for an array
    Range range = {};

private:
    mutable Value number; // an element that is no value of its own
};
