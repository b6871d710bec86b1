// What a formula makes of a value that it reads: a rectangle of values, or a number.
//
// Included by modules: plain C.

#pragma once

#include "core/value/value.h"

G_BEGIN_DECLS

// A value as a rectangle: an array, a range of cells, or anything else as one element. Elements stay with their owner.
int value_area_get_width(const Value *v, const EvalPos *pos);
int value_area_get_height(const Value *v, const EvalPos *pos);
const Value *value_area_get_x_y(const Value *v, int x, int y, const EvalPos *pos);   // null for a missing cell
const Value *value_area_fetch_x_y(const Value *v, int x, int y, const EvalPos *pos); // zero for a missing cell
// A result other than null ends the walk and is returned. An element of an array is valid during the call alone.
typedef Value *(*ValueAreaFunc)(const Value *element, const EvalPos *pos, int x, int y, void *user_data);
Value *value_area_foreach(const Value *v, const EvalPos *pos, CellWalkFlags flags, ValueAreaFunc callback,
                          void *user_data);

// Takes `v` and gives a number, or an error with `valid` false.
Value *value_coerce_to_number(Value *v, bool *valid, const EvalPos *pos);

G_END_DECLS
