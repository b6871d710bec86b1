// A formula in every row of a long table that asks about a whole column, or about the column down to its row: the time that
// an entry takes. Each is measured at two lengths, of which the second one may take twice as long.

#include "base/text.h"
#include "core/formula/function.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/value/cell_name.h"
#include "core/workbook/workbook.h"
#include "started_core.h"

#include <benchmark/benchmark.h>

#include <cstring>

// The list ends with an entry that has no name, where the loop in EnterANumber stops.
extern "C" const QdlFuncDescriptor stat_functions[];

// Rows count from 1 here, as in formulas. For row 3 of 20000, "=A{row}-AVERAGE(A$1:A${last})"
// becomes "=A3-AVERAGE(A$1:A$20000)".
static std::string formula_in(int row, int last, std::string formula)
{
    // Each search starts from the front again and ends when the name is gone; the digits put in
    // can't form a new one.
    for (const auto &[name, number] : {std::pair("{row}", row), std::pair("{last}", last)})
        for (size_t at; (at = formula.find(name)) != formula.npos;)
            formula.replace(at, strlen(name), std::to_string(number));
    return formula;
}

// Column A holds the numbers that change, B a second series and C the formula in each row. What
// gets measured is one new number in A6 with the recalculation that it causes.
static void EnterANumber(benchmark::State &state, const char *formula)
{
    start_core();
    // This function runs for each formula and length, but the functions may be added only once in
    // a program, hence the static.
    [[maybe_unused]] static const bool added = [] {
        for (const QdlFuncDescriptor *desc = stat_functions; desc->name; ++desc)
            qdl_func_add(qdl_func_group_fetch("Statistics"), desc);
        return true;
    }();
    const int rows = int(state.range(0));
    Workbook *wb = workbook_new_with_sheets(1);
    Sheet *sheet = wb->sheets.front();
    for (int row = 0; row < rows; ++row) {
        cell_set_value(sheet_cell_fetch(sheet, 0, row), value_new_float(row * 7919 % 100003 / 7.0));
        cell_set_value(sheet_cell_fetch(sheet, 1, row), value_new_int(row * 104729 % 100003));
        sheet_cell_set_text(sheet_cell_fetch(sheet, 2, row), formula_in(row + 1, rows, formula).c_str(), nullptr);
    }
    // Works out all formulas before the loop, so that the first iteration doesn't pay for them.
    workbook_recalc(wb);
    // Row 5 from 0 is A6. It lies in the range of each formula that asks about the whole column,
    // but a running formula has it only from row 6 down.
    Cell *input = sheet_cell_get(sheet, 0, 5);
    int number = 0;
    for (auto _ : state) {
        // Counting up gives the cell another number than in the iteration before.
        cell_set_value(input, value_new_int(++number));
        cell_queue_recalc(input);
        workbook_recalc(wb);
    }
    // A formula that gives an error or a text would still yield a time, so the last row's result
    // has to be a number. It is checked once, outside the measured loop.
    if (!cell_is_number(sheet_cell_get(sheet, 2, rows - 1)))
        state.SkipWithError("There is no result.");
    workbook_unref(wb);
}

// Two lengths show how the cost grows: from 20,000 to 40,000 rows, work that follows the length
// doubles, and work that follows its square takes four times as long.
#define BENCH(name, formula) \
    BENCHMARK_CAPTURE(EnterANumber, name, formula)->Arg(20000)->Arg(40000)->Unit(benchmark::kMillisecond)

BENCH(Average, "=A{row}-AVERAGE(A$1:A${last})");
BENCH(StandardScore, "=(A{row}-AVERAGE(A$1:A${last}))/STDEV(A$1:A${last})");
BENCH(Forecast, "=FORECAST(A{row},B$1:B${last},A$1:A${last})");
// TREND gives an array, which SUM makes into one number for the cell.
BENCH(Trend, "=SUM(TREND(B$1:B${last},A$1:A${last},A{row}))");
BENCH(Subtotal, "=SUBTOTAL(9,A$1:A${last})");
BENCH(Max, "=MAX(A$1:A${last})");
BENCH(Count, "=COUNT(A$1:A${last})");
BENCH(Rank, "=RANK(A{row},A$1:A${last})");
BENCH(Median, "=MEDIAN(A$1:A${last})");
BENCH(Quartile, "=QUARTILE(A$1:A${last},1)");
// Each row asks for another share, from 1/{last} in the first row to 1 in the last.
BENCH(Percentile, "=PERCENTILE(A$1:A${last},{row}/{last})");
BENCH(PercentRank, "=PERCENTRANK(A$1:A${last},A{row})");
BENCH(Large, "=LARGE(A$1:A${last},{row})");
BENCH(Frequency, "=SUM(FREQUENCY(A$1:A${last},A{row}))");
BENCH(Correlation, "=CORREL(A$1:A${last},B$1:B${last})");
// From here on the range ends at the formula's own row: row 3 asks about A1:A3. Added up over
// 20,000 rows that is 200,010,000 cells, if each formula reads its range anew.
BENCH(RunningAverage, "=AVERAGE(A$1:A{row})");
BENCH(RunningSubtotal, "=SUBTOTAL(9,A$1:A{row})");
BENCH(RunningSumOfTwoColumns, "=SUM(A$1:A{row},B$1:B{row})");
BENCH(RunningMax, "=MAX(A$1:A{row})");
BENCH(RunningCount, "=COUNT(A$1:A{row})");
BENCH(RunningRank, "=RANK(A{row},A$1:A{row})");
BENCH(RunningMedian, "=MEDIAN(A$1:A{row})");

// Each cell's share of its column.
static void ShareOfEachColumn(benchmark::State &state)
{
    start_core();
    const int cols = int(state.range(0)), rows = 5000;
    Workbook *wb = workbook_new_with_sheets(1);
    Sheet *sheet = wb->sheets.front();
    for (int row = 0; row < rows; ++row)
        for (int col = 0; col < cols; ++col) {
            cell_set_value(sheet_cell_fetch(sheet, col, row), value_new_int(row + 1));
            const std::string name = col_name(col);
            // The formulas stand to the right of the numbers: with 15 columns, A3 in column 0 gets
            // its share in column 15, as "=A3/SUM(A$1:A$5000)". The 5,000 formulas of a column all
            // have the same sum in them.
            sheet_cell_set_text(
                sheet_cell_fetch(sheet, cols + col, row),
                text_printf("=%s%d/SUM(%s$1:%s$%d)", name.c_str(), row + 1, name.c_str(), name.c_str(), rows).c_str(),
                nullptr);
        }
    for (auto _ : state) {
        // Here everything is worked out again, not just what one entry touches.
        workbook_queue_all_recalc(wb);
        workbook_recalc(wb);
    }
    workbook_unref(wb);
}
BENCHMARK(ShareOfEachColumn)->Arg(15)->Arg(17)->Arg(100)->Unit(benchmark::kMillisecond);
