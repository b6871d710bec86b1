// Building and solving a plan at the size of a small factory: 200 products, each limited by 200 machines.

#include "base/text.h"
#include "core/sheet/cell_store.h"
#include "core/value/cell_name.h"
#include "core/workbook/workbook.h"
#include "started_core.h"
#include "tools/solver.h"

#include <benchmark/benchmark.h>

constexpr int SIZE = 200;

static void type(Sheet *sheet, int col, int row, const std::string &text)
{
    sheet_cell_set_text(sheet_cell_fetch(sheet, col, row), text.c_str(), nullptr);
}

// Row 1 holds the amounts; each further row what they need of a machine, the sum of it, and what there is.
static void Solve200By200(benchmark::State &state)
{
    start_core();
    Workbook *wb = workbook_new_with_sheets(1);
    Sheet *sheet = wb->sheets.front();
    const std::string last = col_name(SIZE - 1), sums = col_name(SIZE), rooms = col_name(SIZE + 1);
    for (int row = 1; row <= SIZE; ++row) {
        std::string sum = "=0";
        for (int col = 0; col < SIZE; ++col) {
            type(sheet, col, row, std::to_string(1 + (col * 7 + row * 13 + col * row) % 23));
            sum += text_printf("+%s$1*%s", col_name(col), cell_coord_name(col, row));
        }
        type(sheet, SIZE, row, sum);
        type(sheet, SIZE + 1, row, std::to_string(1000 + row * 37 % 500));
    }
    type(sheet, SIZE, 0, text_printf("=SUM(A1:%s1)", last.c_str()));
    SolverParameters &params = *sheet->solver_parameters;
    params.target_cell = {SIZE, 0};
    params.input_entry_str = text_printf("A1:%s1", last.c_str());
    params.constraints = {{{SIZE, 1}, {SIZE + 1, 1}, SIZE, 1, SOLVER_LE, {}}};
    params.algorithm = int(state.range(0));
    params.max_time_sec = 30;
    params.max_iter = 200;
    for (auto _ : state) {
        std::string error;
        const auto results = solver(nullptr, sheet, &error);
        if (!results || results->status != SOLVER_OPTIMAL)
            state.SkipWithError(error.c_str());
    }
    workbook_unref(wb);
}
BENCHMARK(Solve200By200)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
