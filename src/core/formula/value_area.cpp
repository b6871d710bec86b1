/*
 * Lets a formula treat a value as a rectangle: an array by its own size, a cell range by its
 * corners, and a single value as one element. The size functions work from the corners alone,
 * while reading and walking first resolve a range against `pos` and bring an existing cell up to
 * date before handing out its value. Elements are borrowed, whereas the coercion at the end
 * consumes its argument.
 */
#include "core/formula/value_area.h"

#include "core/format/recognise.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/value/array.h"
#include "core/workbook/workbook.h"

// The distance of two corners, of which one may be relative to `eval`.
static int distance(int a, bool a_relative, int b, bool b_relative, int eval)
{
    int d = b - a;
    // A relative corner is an offset from `eval`, so `eval` matters only when one corner is
    // relative; with two it cancels out. For a = -2 relative, b = 7 absolute and `eval` = 5, d is
    // 9 - 5 = 4: columns 3 to 7, five in all.
    if (a_relative && !b_relative)
        d -= eval;
    else if (b_relative && !a_relative)
        d += eval;
    // The corners may come in either order, and both ends count.
    return std::abs(d) + 1;
}

int value_area_get_width(const Value *v, const EvalPos *pos)
{
    g_return_val_if_fail(v, 0);
    if (v->type == VALUE_ARRAY)
        return v->v_array.x;
    if (v->type != VALUE_CELLRANGE)
        return 1;
    const CellRef &a = v->v_range.a, &b = v->v_range.b;
    return distance(a.col, a.col_relative, b.col, b.col_relative, pos ? pos->eval.col : 0);
}

int value_area_get_height(const Value *v, const EvalPos *pos)
{
    g_return_val_if_fail(v, 0);
    if (v->type == VALUE_ARRAY)
        return v->v_array.y;
    if (v->type != VALUE_CELLRANGE)
        return 1;
    const CellRef &a = v->v_range.a, &b = v->v_range.b;
    return distance(a.row, a.row_relative, b.row, b.row_relative, pos ? pos->eval.row : 0);
}

const Value *value_area_get_x_y(const Value *v, int x, int y, const EvalPos *pos)
{
    g_return_val_if_fail(v, nullptr);
    if (v->type == VALUE_ARRAY) {
        g_return_val_if_fail(x < v->v_array.x && y < v->v_array.y, nullptr);
        return value_array_get(v, x, y);
    }
    if (v->type != VALUE_CELLRANGE)
        return v;

    Sheet *sheet, *last;
    Range area;
    // Offsets count from `area.start`, whichever corner was written first. The second sheet is not
    // used: elements come from the first.
    rangeref_normalize(&v->v_range, pos, &sheet, &last, &area);
    const int col = area.start.col + x, row = area.start.row + y;
    g_return_val_if_fail(row <= area.end.row, nullptr);
    g_return_val_if_fail(col <= area.end.col, nullptr);
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    Cell *cell = sheet_record_get(sheet, col, row);
    if (!cell)
        return sheet_filled_value(sheet, col, row);
    // This must come before the read, as recalculation may replace the value.
    cell_bring_up_to_date(cell);
    return cell->value;
}

const Value *value_area_fetch_x_y(const Value *v, int x, int y, const EvalPos *pos)
{
    const Value *element = value_area_get_x_y(v, x, y, pos);
    // An index outside the area also ends up here as null, and so as zero.
    return element && element->type != VALUE_EMPTY ? element : value_zero;
}

Value *value_area_foreach(const Value *v, const EvalPos *pos, CellWalkFlags flags, ValueAreaFunc callback,
                          void *user_data)
{
    g_return_val_if_fail(callback != nullptr, nullptr);
    if (v->type == VALUE_CELLRANGE) {
        Sheet *start_sheet, *end_sheet;
        Range area;
        rangeref_normalize(&v->v_range, pos, &start_sheet, &end_sheet, &area);
        return workbook_foreach_cell_in_range(
            pos, v, flags | CELL_WALK_LOOK, [&](Sheet *, int col, int row, Cell *cell) {
                if (cell)
                    cell_bring_up_to_date(cell);
                return callback(cell ? cell->value : nullptr, pos, col - area.start.col, row - area.start.row,
                                user_data);
            });
    }
    if (v->type != VALUE_ARRAY)
        return callback(v, pos, 0, 0, user_data);
    Value number;
    // Arrays are walked backwards, column by column: a 2 by 2 array gives (1,1), (1,0), (0,1),
    // (0,0). A callback that needs the first match can't simply stop at the first call.
    for (int x = v->v_array.x; x-- > 0;)
        for (int y = v->v_array.y; y-- > 0;)
            if (Value *result = callback(value_array_peek(v, x, y, &number), pos, x, y, user_data))
                return result;
    return nullptr;
}

Value *value_coerce_to_number(Value *v, bool *valid, const EvalPos *pos)
{
    g_return_val_if_fail(v != nullptr, nullptr);
    *valid = false;
    if (v->type == VALUE_ERROR)
        return v;
    if (v->type == VALUE_STRING) {
        // The text belongs to `v`, so it is parsed before `v` is released. Strings need a `pos`
        // with a sheet, for the date convention of its workbook.
        Value *number = format_match_number(v->v_str->str, nullptr, workbook_date_conv(pos->sheet->workbook));
        value_release(v);
        if (!number)
            return value_new_error_VALUE(pos);
        v = number;
    }
    if (value_is_numeric(v)) {
        *valid = true;
        return v;
    }
    value_release(v);
    return value_new_error_VALUE(pos);
}
