// The elements of an array, for code that runs over many of them.
//
// An array holds its plain numbers and booleans itself, row by row, in nine bytes each. All else (a text, an error, a
// number with a format) is a value of its own that the array owns.

#pragma once

#include "core/value/value.h"

inline size_t value_array_place(const Value *array, int col, int row)
{
    return size_t(row) * size_t(array->v_array.x) + size_t(col);
}

// An element, or null. A plain number is written to `number`, where it stands until the next call.
inline const Value *value_array_peek(const Value *array, int col, int row, Value *number)
{
    const size_t place = value_array_place(array, col, row);
    const ArrayElement &element = array->v_array.elements[place];
    const auto type = ValueType(array->v_array.types[place]);
    if (!type)
        return element.value;
    number->type = type;
    number->fmt = nullptr;
    if (type == VALUE_FLOAT)
        number->v_float = element.number;
    else
        number->v_int = int(element.number);
    return number;
}

// The same for callers that keep it as long as the array. The number takes as much as any other value from then on.
const Value *value_array_get(const Value *array, int col, int row);

// Takes over `v`, which may be null.
void value_array_put(Value *array, int col, int row, Value *v);

inline void value_array_put_number(Value *array, int col, int row, ValueType type, double number)
{
    const size_t place = value_array_place(array, col, row);
    if (!array->v_array.types[place] && array->v_array.elements[place].value)
        value_release(array->v_array.elements[place].value);
    array->v_array.types[place] = type;
    array->v_array.elements[place].number = number;
}

// An array in the making, of a size that the machine may lack the memory for. What texts take shows only as they come.
struct GrowingArray {
    GrowingArray(int cols, int rows);
    explicit GrowingArray(OwnedValue array) : array(std::move(array)) {} // whose elements are replaced

    void put(int col, int row, Value *v); // takes over `v`, which may be null

    OwnedValue array;     // null from when the memory runs short
    size_t unchecked = 0; // bytes taken since the machine was last asked
};
