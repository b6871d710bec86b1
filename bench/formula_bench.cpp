#include "core/quadrel.h"

#include <benchmark/benchmark.h>

// A column of 65,000 formulas that each read the first cell.
static void ChangeOneInput(benchmark::State &state)
{
    static const bool started = (qdl_common_init(false), true);
    benchmark::DoNotOptimize(started);
    Workbook *wb = workbook_new_with_sheets(1);
    Sheet *sheet = wb->sheets.front();
    Cell *input = sheet_cell_fetch(sheet, 0, 0);
    for (int row = 0; row < 65000; ++row)
        sheet_cell_set_text(sheet_cell_fetch(sheet, 1, row), "=$A$1*2+1", nullptr);
    int i = 0;
    for (auto _ : state) {
        cell_set_value(input, value_new_int(++i));
        cell_queue_recalc(input);
        workbook_recalc(wb);
    }
    workbook_unref(wb);
}
BENCHMARK(ChangeOneInput)->Unit(benchmark::kMillisecond);
