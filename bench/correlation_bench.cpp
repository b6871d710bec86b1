// The correlations of a table of measurements: 20 columns of 10,000 rows, with all formulas calculated.

#include "core/formula/function.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/start.h"
#include "core/workbook/workbook.h"
#include "tools/correlation.h"

#include <benchmark/benchmark.h>

constexpr int COLS = 20, ROWS = 10000;

extern "C" const QdlFuncDescriptor stat_functions[];

static void Correlate20Columns(benchmark::State &state)
{
    qdl_common_init(false);
    // The table has no count; an entry with a null name ends it.
    for (const QdlFuncDescriptor *desc = stat_functions; desc->name; ++desc)
        qdl_func_add(qdl_func_group_fetch("Statistics"), desc);
    Workbook *wb = workbook_new_with_sheets(2);
    Sheet *data = wb->sheets[0];
    // The product of row and column keeps the columns from being mere shifts of one another modulo
    // 1009. Row 1 of column 1 gets 112649 % 1009 = 650.
    for (int col = 0; col < COLS; ++col)
        for (int row = 0; row < ROWS; ++row)
            cell_set_value(sheet_cell_fetch(data, col, row),
                           value_new_float((row * 7919 + col * 104729 + row * col) % 1009));
    AnalysisToolSpecs specs;
    specs.input = {{data, {{0, 0}, {COLS - 1, ROWS - 1}}}};
    for (auto _ : state) {
        AnalysisOutput dao;
        dao.kind = DAO_RANGE;
        dao.sheet = wb->sheets[1];
        dao.put_formulas = true;
        // The steps share one output description and must run in this order: the size, then the
        // place, then the contents.
        for (const AnalysisEngineStep step : {ENGINE_STEP_SIZE_OUTPUT, ENGINE_STEP_PREPARE_OUTPUT, ENGINE_STEP_COMPUTE})
            analysis_tool_correlation_engine(&dao, &specs, step, nullptr);
        workbook_recalc(wb);
    }
    // Counted from 0, this is the 21st cell of the 21st row. Without the check, a run that
    // computed nothing would pass for a fast one.
    if (!cell_is_number(sheet_cell_get(wb->sheets[1], COLS, COLS)))
        state.SkipWithError("There is no result.");
    workbook_unref(wb);
}
// A fixed count spares the trial runs by which the library finds one; each would start the core
// and fill the table again.
BENCHMARK(Correlate20Columns)->Iterations(5)->Unit(benchmark::kMillisecond);
