// What styling costs on a full sheet: whole sheets and columns, rows in two colours, and reading it all back.

#include "core/formula/dep_container.h"
#include "core/style/style_row.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "started_core.h"

#include <benchmark/benchmark.h>

// All sheets join one workbook that is never released, so each call leaves one more sheet in
// memory.
static Sheet *new_sheet()
{
    start_core();
    static Workbook *wb = workbook_new();
    return workbook_sheet_add(wb, nullptr, false);
}

// The callers hand the style straight to sheet_style_apply_range and keep no pointer to it.
static QdlStyle *fill(int pattern)
{
    QdlStyle *pstyle = mstyle_new();
    mstyle_set_pattern(pstyle, pattern);
    return pstyle;
}

static void color_every_second_row(Sheet *sheet)
{
    for (int row = 0; row < SHEET_MAX_ROWS; row += 2) {
        const Range r = {{0, row}, {SHEET_MAX_COLS - 1, row}};
        sheet_style_apply_range(sheet, &r, fill(1));
    }
}

static void style_a_range(benchmark::State &state, const Range &r, bool on_striped_rows)
{
    Sheet *sheet = new_sheet();
    if (on_striped_rows)
        color_every_second_row(sheet);
    // The loop flips the lowest bit, which gives 3, 2, 3 and so on. Thus each round changes the
    // style that the last one left, and neither number is the 1 of the striped rows.
    int pattern = 2;
    for (auto _ : state)
        sheet_style_apply_range(sheet, &r, fill(pattern ^= 1));
}
static constexpr Range one_column = {{6, 0}, {6, SHEET_MAX_ROWS - 1}};
BENCHMARK_CAPTURE(style_a_range, whole_sheet, whole_sheet, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(style_a_range, one_column, one_column, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(style_a_range, one_column_of_striped_rows, one_column, true)->Unit(benchmark::kMicrosecond);

// The program's own memory, in bytes.
static double memory_in_use()
{
    long pages = 0, resident = 0;
    // The second number is the resident memory in pages. If the file can't be opened or read, the
    // result is 0.
    if (FILE *file = fopen("/proc/self/statm", "r")) {
        if (fscanf(file, "%ld %ld", &pages, &resident) != 2)
            resident = 0;
        fclose(file);
    }
    // Takes a page to have 4096 bytes.
    return double(resident) * 4096;
}

static void stripe_a_sheet(benchmark::State &state)
{
    const double before = memory_in_use();
    for (auto _ : state)
        color_every_second_row(new_sheet());
    // The sheets stay in their workbook, so the growth since the start, shared among the
    // iterations, is what one sheet keeps.
    state.counters["bytes_a_sheet"] = (memory_in_use() - before) / double(state.iterations());
}
// A fixed count, because every iteration leaves a striped sheet behind.
BENCHMARK(stripe_a_sheet)->Unit(benchmark::kMillisecond)->Iterations(10);

static void read_cells(benchmark::State &state)
{
    Sheet *sheet = new_sheet();
    color_every_second_row(sheet);
    // Lays a column across the stripes, so that styles change along the rows as well as down the
    // columns.
    sheet_style_apply_range(sheet, &one_column, fill(3));
    int i = 0;
    for (auto _ : state) {
        // The shift binds before the mask. For i = 7919 this reads column 239 of row 989, and the
        // next step goes to column 222 of row 1979, so neighbouring reads are far apart.
        benchmark::DoNotOptimize(sheet_style_get(sheet, i & 255, i >> 3 & 65535));
        i += 7919;
    }
}
BENCHMARK(read_cells);

static void describe_a_striped_sheet(benchmark::State &state)
{
    Sheet *sheet = new_sheet();
    color_every_second_row(sheet);
    for (auto _ : state) {
        // The style and the borders are handed out anew in each iteration, and the lines below
        // release them again within the measured time.
        QdlStyle *style = nullptr;
        StyleBorder *borders[STYLE_BORDER_EDGE_MAX];
        sheet_style_get_uniform(sheet, &whole_sheet, &style, borders);
        mstyle_unref(style);
        for (StyleBorder *border : borders)
            style_border_unref(border);
    }
}
BENCHMARK(describe_a_striped_sheet)->Unit(benchmark::kMillisecond);
