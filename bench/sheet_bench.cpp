/*
 * Times three jobs on a sheet of 62,500 rows and 16 columns: putting numbers into it, walking over
 * its cells and sorting its rows. They share new_workbook, which starts the core before it makes a
 * workbook with one sheet, and fill, which puts the same numbers in. SetNumbers measures the
 * filling itself and needs a new workbook for each iteration. The other two fill one sheet before
 * their loop and release its workbook after it.
 */
#include "core/sheet/sort.h"
#include "core/workbook/workbook.h"
#include "started_core.h"

#include <benchmark/benchmark.h>

#include <malloc.h>

static Workbook *new_workbook()
{
    start_core();
    return workbook_new_with_sheets(1);
}

static constexpr int rows = 62500, cols = 16; // a million cells

static void fill(Sheet *sheet)
{
    // 65537 is a prime above the number of rows, so no number comes twice in a column, and they
    // stand out of order: rows 0, 1 and 9 of column 0 hold 0, 7919 and 5734. The largest product,
    // 62499 * 7919, still fits an int.
    for (int row = 0; row < rows; ++row)
        for (int col = 0; col < cols; ++col)
            cell_set_value(sheet_cell_fetch(sheet, col, row), value_new_float(row * 7919 % 65537 + col * 0.5));
}

// Numbers into a new sheet: time and memory for each.
static void SetNumbers(benchmark::State &state)
{
    size_t bytes = 0;
    for (auto _ : state) {
        Workbook *wb = new_workbook();
        // Taken once the workbook exists, so that only what the cells need is counted.
        const struct mallinfo2 before = mallinfo2();
        fill(wb->sheets.front());
        const struct mallinfo2 after = mallinfo2();
        // Large blocks that malloc maps on their own are in hblkhd and not in uordblks, so both
        // are needed.
        bytes = after.uordblks + after.hblkhd - before.uordblks - before.hblkhd;
        // Releasing a million cells isn't part of the time, though making the workbook is.
        state.PauseTiming();
        workbook_unref(wb);
        state.ResumeTiming();
    }
    state.counters["bytes"] = double(bytes) / (rows * cols);
    // The count holds for each iteration, and the inverted rate turns cells per second into
    // seconds per cell.
    state.counters["time"] =
        benchmark::Counter(rows * cols, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(SetNumbers)->Unit(benchmark::kMillisecond);

// What a sum over a whole sheet does before it adds anything.
static void WalkAMillionCells(benchmark::State &state)
{
    Workbook *wb = new_workbook();
    fill(wb->sheets.front());
    for (auto _ : state) {
        int count = 0;
        // The range goes far beyond the 16 columns and 62,500 rows that are filled.
        sheet_foreach_cell_in_range(wb->sheets.front(), CELL_WALK_EXISTING | CELL_WALK_SKIP_EMPTY, 0, 0, 255, 65535,
                                    [&](Sheet *, int, int, Cell *) -> Value * {
                                        ++count;
                                        return nullptr;
                                    });
        benchmark::DoNotOptimize(count);
    }
    workbook_unref(wb);
}
BENCHMARK(WalkAMillionCells)->Unit(benchmark::kMillisecond);

static void SortRows(benchmark::State &state)
{
    Workbook *wb = new_workbook();
    Sheet *sheet = wb->sheets.front();
    fill(sheet);
    SortData data = {sheet, {{0, 0}, {cols - 1, rows - 1}}, {{0, false, false}}, true, true};
    for (auto _ : state) {
        sort_contents(&data);
        // Without the change of direction, every sort after the first would find its rows in order
        // already.
        data.clauses[0].descending = !data.clauses[0].descending;
    }
    workbook_unref(wb);
}
BENCHMARK(SortRows)->Unit(benchmark::kMillisecond);
