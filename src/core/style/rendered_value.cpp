/*
 * Gives a cell's value as text or, where it has an expression, "=" and that expression printed
 * from the cell's own position.
 */
#include "core/style/rendered_value.h"

#include "core/formula/print.h"
#include "core/sheet/cell.h"

std::string cell_get_entered_text(const Cell *cell)
{
    g_return_val_if_fail(cell != nullptr, "");
    if (!cell->base.expression)
        return value_peek_string(cell->value);
    ParsePos pos;
    parse_pos_init_cell(&pos, cell);
    return "=" + qdl_expr_as_string(cell->base.expression, &pos, qdl_expr_conventions_default);
}
