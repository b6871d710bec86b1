#include "core/sheet/cell.h"

#include "core/base/record_pool.h"
#include "core/formula/reference_text.h"
#include "core/sheet/sheet.h"

#include <cstring>

static QdlMemChunk *pool;

void cell_init()
{
    pool = qdl_mem_chunk_new("cell pool", sizeof(Cell), 128 * 1024);
}

void cell_shutdown()
{
    qdl_mem_chunk_foreach_leak(
        pool,
        [](void *record, void *) {
            fprintf(stderr, "Leaking cell %p at %s\n", record, cell_name(static_cast<Cell *>(record)));
        },
        nullptr);
    qdl_mem_chunk_destroy(pool, false);
    pool = nullptr;
}

Cell *cell_new()
{
    auto *cell = static_cast<Cell *>(qdl_mem_chunk_alloc0(pool));
    cell->base.flags = DependentFlags(DEPENDENT_CELL);
    return cell;
}

static void cell_cleanout(Cell *cell)
{
    if (cell->base.expression) {
        if (dependent_is_linked(&cell->base))
            dependent_unlink(&cell->base);
        qdl_expr_unref(cell->base.expression);
        cell->base.expression = nullptr;
    }
    if (cell->value) {
        value_release(cell->value);
        cell->value = nullptr;
    }
}

Cell *cell_copy(const Cell *cell)
{
    g_return_val_if_fail(cell != nullptr, nullptr);
    Cell *copy = cell_new();
    copy->pos = cell->pos;
    copy->base.expression = cell->base.expression ? qdl_expr_ref(cell->base.expression) : nullptr;
    copy->value = cell->value ? value_dup(cell->value) : value_new_empty();
    return copy;
}

void cell_destroy(Cell *cell)
{
    g_return_if_fail(cell != nullptr);
    cell_cleanout(cell);
    qdl_mem_chunk_free(pool, cell);
}

static void set_dirty(Cell *cell)
{
    if (cell->base.sheet)
        sheet_set_dirty(cell->base.sheet, true);
}

void cell_set_expr_unsafe(Cell *cell, QdlExpr *expr)
{
    g_return_if_fail(cell != nullptr);
    g_return_if_fail(expr != nullptr);
    qdl_expr_ref(expr);
    cell_cleanout(cell);
    cell->base.expression = expr;
    cell->base.flags |= CELL_EXPR_PENDING;
    cell->value = value_new_empty();
    set_dirty(cell);
}

void cell_set_expr(Cell *cell, QdlExpr *expr)
{
    cell_set_expr_unsafe(cell, expr);
    dependent_link(&cell->base);
}

void cell_set_value(Cell *cell, Value *v)
{
    g_return_if_fail(cell != nullptr);
    g_return_if_fail(v != nullptr);
    cell_cleanout(cell);
    cell->value = v;
    set_dirty(cell);
}

void cell_assign_value(Cell *cell, Value *v)
{
    g_return_if_fail(cell);
    g_return_if_fail(v);
    if (cell->value)
        value_release(cell->value);
    cell->value = v;
}

bool cell_is_number(const Cell *cell)
{
    return cell->value && (cell->value->type == VALUE_INTEGER || cell->value->type == VALUE_FLOAT ||
                           cell->value->type == VALUE_BOOLEAN);
}
