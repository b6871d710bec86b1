// The positions of what there is: cells, sheets, whatever depends on cells.
//
// Included by modules: plain C.

#pragma once

#include "core/value/position.h"

G_BEGIN_DECLS

// These fill a position and return it, or null after a failed check.
EvalPos *eval_pos_init(EvalPos *ep, Sheet *sheet, const CellPos *pos);
EvalPos *eval_pos_init_dep(EvalPos *ep, Dependent *dep);
EvalPos *eval_pos_init_cell(EvalPos *ep, Cell *cell);
EvalPos *eval_pos_init_sheet(EvalPos *ep, Sheet *sheet);

// Null, and `pp` untouched, when neither a workbook nor a sheet is given.
ParsePos *parse_pos_init(ParsePos *pp, Workbook *wb, Sheet *sheet, int col, int row);
ParsePos *parse_pos_init_dep(ParsePos *pp, const Dependent *dep);
ParsePos *parse_pos_init_cell(ParsePos *pp, const Cell *cell);
ParsePos *parse_pos_init_evalpos(ParsePos *pp, const EvalPos *ep);
ParsePos *parse_pos_init_editpos(ParsePos *pp, const SheetView *sv);
ParsePos *parse_pos_init_sheet(ParsePos *pp, Sheet *sheet);

G_END_DECLS
