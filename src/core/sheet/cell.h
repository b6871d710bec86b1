// Cells: a constant, or a formula with its last result.
//
// A cell belongs to its sheet's store, or to whoever made it while it is in none. It owns its value and its rendered form,
// and holds a reference to its expression. The setters here change the cell alone; those of cell_store.h also redraw it
// and queue its readers. A formula over a block of cells stands in the block's top-left cell, the corner; the others hold
// their place in the block and can't be changed by themselves.

#pragma once

#include "core/formula/dependent.h"

#include <optional>
#include <string>

struct ColRowInfo;
struct QdlStyle;
struct RenderedValue;
struct SheetObject;

struct Cell {
    Dependent base; // first: a cell is a dependent
    CellPos pos;    // changed only while the cell stands in no store
    Value *value;
    RenderedValue *rendered_value; // null until somebody looks at the cell
};

Cell *cell_new(); // empty, in no sheet
Cell *cell_copy(const Cell *cell);
// Makes a copy follow what it refers to, as the kind says: DEPENDENT_SAVED_CELL or DEPENDENT_COPIED_CELL.
void cell_copy_follow(Cell *copy, Sheet *sheet, DependentType kind);
// For a dependent that leaves its sheet and may come back: unlinks it, and answers a copy whose formula goes on to follow the
// cells of other workbooks. Null when it reads none.
Cell *dependent_leave_sheet(Dependent *dep);
void cell_destroy(Cell *cell);
// Rewrites the formula for a move, and links it.
void cell_relocate(Cell *cell, const struct QdlExprRewriteInfo *rwinfo);

// As if it were typed where a value looks like `look`, if any does.
void cell_set_text(Cell *cell, const char *text, StyleFormat *look = nullptr);
void cell_set_expr(Cell *cell, QdlExpr *expr);        // with a reference of its own; linked
void cell_set_expr_unsafe(Cell *cell, QdlExpr *expr); // not linked; also in the middle of an array
void cell_set_expr_and_value(Cell *cell, QdlExpr *expr, Value *v, bool link_expr); // takes over the known result
void cell_set_value(Cell *cell, Value *v);    // takes over the value; the formula goes
void cell_assign_value(Cell *cell, Value *v); // takes over a new result of the same formula
void cell_set_array_formula(Sheet *sheet, int col_a, int row_a, int col_b, int row_b, QdlExpr *expr); // takes it over
void cell_convert_expr_to_value(Cell *cell);

// What was kept for drawing it is worked out anew when somebody looks.
void cell_drop_rendered_value(Cell *cell);
const QdlDateConventions *
cell_date_conv(const Cell *cell); // of its workbook; null, the usual ones, while it is in none

bool cell_is_empty(const Cell *cell); // these three also for null
bool cell_is_blank(const Cell *cell);
const QdlExpr *cell_is_array(const Cell *cell); // its part of an array formula, or null
const Value *cell_is_error(const Cell *cell);   // the error, or null
bool cell_is_number(const Cell *cell);
bool cell_is_zero(const Cell *cell);
bool cell_is_partial_array(const Cell *cell); // one of several cells
inline bool cell_has_expr(const Cell *cell)
{
    return cell->base.expression;
}

// The result of the whole block, kept with the corner cell. Null when it isn't known.
const Value *cell_array_result(const Cell *corner);
void cell_set_array_result(Cell *corner, Value *result); // takes it over; null forgets the old one

const char *cell_name(const Cell *cell); // valid until the next call
const ColRowInfo *cell_col_info(const Cell *cell);
ColRowInfo *cell_row_info(const Cell *cell); // null while the cell is in no sheet

const QdlStyle *cell_get_mstyle(const Cell *cell);
StyleFormat *cell_get_format(const Cell *cell); // the value's own where the style has none
// In which other numbers are shown that belong to this one: "$18" was typed without cents, and they may have some. A new reference.
StyleFormat *cell_get_format_of_series(const Cell *cell);
void cell_set_format(Cell *cell, const char *format);

void cell_render_value(Cell *cell, bool dynamic_width);
std::string cell_get_rendered_text(Cell *cell);

SheetObject *cell_has_comment_pos(const Sheet *sheet, const CellPos *pos);
SheetObject *cell_has_comment(const Cell *cell);

void cell_init();
void cell_shutdown();
