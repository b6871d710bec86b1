// Formulas over large areas: arithmetic cell by cell, and what an array takes.

#include "core/formula/eval.h"
#include "core/formula/expr.h"
#include "core/formula/parser.h"
#include "core/sheet/cell_store.h"
#include "core/start.h"
#include "core/workbook/workbook.h"

#include <benchmark/benchmark.h>

#include <malloc.h>

constexpr int ROWS = SHEET_MAX_ROWS, COLS = 16; // a million cells, of which every other one holds a whole number

// Built on the first call and shared by all benchmarks here, so none of them may change it. Even
// rows, counted from 0, hold a fraction and odd rows a whole number: row 2 holds 2.5, row 3 holds
// 3.
static Sheet *numbers()
{
    static Sheet *const sheet = [] {
        qdl_common_init(false);
        Sheet *filled = workbook_new_with_sheets(1)->sheets.front();
        for (int col = 0; col < COLS; ++col)
            for (int row = 0; row < ROWS; ++row)
                cell_set_value(sheet_cell_fetch(filled, col, row),
                               row % 2 ? value_new_int(row) : value_new_float(row + 0.5));
        return filled;
    }();
    return sheet;
}

static size_t memory_in_use()
{
    // malloc takes large blocks from mmap and counts them in hblkhd, not in uordblks; without the
    // sum a big array could seem to take nothing.
    const struct mallinfo2 info = mallinfo2();
    return info.uordblks + info.hblkhd;
}

static void Formula(benchmark::State &state, const char *formula)
{
    // The formula stands in Q1, just right of the filled columns A to P, and so outside the area
    // that it reads.
    const ParsePos pos = {{COLS, 0}, numbers(), numbers()->workbook};
    const EvalPos here = {pos.eval, pos.sheet, nullptr};
    const OwnedExpr expr(qdl_expr_parse_str_simple(formula, &pos));
    size_t taken = 0;
    for (auto _ : state) {
        const size_t before = memory_in_use();
        const OwnedValue result(qdl_expr_eval(expr.get(), &here, QDL_EXPR_EVAL_ALLOW_AREA));
        // Read while the result still lives; it is released at the end of the round, so the
        // counter shows one result and not a total.
        taken = memory_in_use() - before;
    }
    state.counters["MB_of_result"] = double(taken) / 1e6;
}
BENCHMARK_CAPTURE(Formula, AddOne, "A1:P65536+1")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Formula, Multiply, "A1:P65536*A1:P65536")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Formula, Compare, "A1:P65536>1000")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Formula, Negate, "-A1:P65536")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Formula, SumOfProducts, "SUM((A1:P65536+1)*(A1:P65536+1))")->Unit(benchmark::kMillisecond);
// R to IV are 239 columns that numbers() leaves empty, as it stops at P.
BENCHMARK_CAPTURE(Formula, SumOfProductsOverAnEmptySheet, "SUM((R1:IV65536+1)*(R1:IV65536+1))")
    ->Unit(benchmark::kMillisecond);
