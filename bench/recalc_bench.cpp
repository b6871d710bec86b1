// Who reads whom, and bringing up to date, at the size of a full sheet.

#include "base/text.h"
#include "core/formula/recalc.h"
#include "core/sheet/sheet_edit.h"
#include "core/value/cell_name.h"
#include "core/workbook/workbook.h"
#include "started_core.h"

#include <benchmark/benchmark.h>

constexpr int ROWS = 65000;

// A workbook of one sheet; `text(col, row)` fills the columns up to `cols`, none where it is empty.
template <class Function>
static Workbook *filled(int cols, Function &&text)
{
    start_core();
    Workbook *wb = workbook_new_with_sheets(1);
    for (int row = 0; row < ROWS; ++row)
        for (int col = 0; col < cols; ++col)
            if (const std::string typed = text(col, row); !typed.empty())
                sheet_cell_set_text(sheet_cell_fetch(wb->sheets.front(), col, row), typed.c_str(), nullptr);
    workbook_recalc(wb);
    return wb;
}

// Seven formulas a row, each the double of the cell to its left and a number.
static Workbook *doublings()
{
    return filled(8, [](int col, int row) {
        return col ? text_printf("=%s*2+%d", cell_coord_name(col - 1, row), row) : std::to_string(row);
    });
}

static void change(Workbook *wb, int col, int row, int value)
{
    Cell *input = sheet_cell_get(wb->sheets.front(), col, row);
    cell_set_value(input, value_new_int(value));
    cell_queue_recalc(input);
}

static void Recalculate455000(benchmark::State &state)
{
    Workbook *wb = doublings();
    for (auto _ : state) {
        workbook_queue_all_recalc(wb);
        workbook_recalc(wb);
    }
    workbook_unref(wb);
}
BENCHMARK(Recalculate455000)->Unit(benchmark::kMillisecond);

// Prices: each result also finds out how it looks.
static void RecalculateAmounts195000(benchmark::State &state)
{
    Workbook *wb = filled(4, [](int col, int row) {
        return col ? text_printf("=%s*2+$A$1", cell_coord_name(col - 1, row)) : text_printf("$%d.50", row);
    });
    for (auto _ : state) {
        workbook_queue_all_recalc(wb);
        workbook_recalc(wb);
    }
    workbook_unref(wb);
}
BENCHMARK(RecalculateAmounts195000)->Unit(benchmark::kMillisecond);

static void ChangeOneInputOf65000(benchmark::State &state)
{
    Workbook *wb = filled(2, [](int col, int row) { return std::string(col ? "=$A$1*2+1" : row ? "" : "1"); });
    int i = 0;
    for (auto _ : state) {
        change(wb, 0, 0, ++i);
        workbook_recalc(wb);
    }
    workbook_unref(wb);
}
BENCHMARK(ChangeOneInputOf65000)->Unit(benchmark::kMillisecond);

// Formulas that each read a whole column: taken out of the container and entered again.
static void LinkReadersOfWholeColumns(benchmark::State &state)
{
    Workbook *wb = filled(3, [](int col, int row) {
        return std::string(col == 2 ? "=SUM(A1:A65536)" : row < 2 ? "1" : "");
    });
    for (auto _ : state) {
        const std::vector<Dependent *> formulas = sheet_dependents(wb->sheets.front());
        for (Dependent *dep : formulas)
            dependent_unlink(dep);
        for (Dependent *dep : formulas)
            dependent_link(dep);
    }
    workbook_unref(wb);
}
BENCHMARK(LinkReadersOfWholeColumns)->Unit(benchmark::kMillisecond);

// Column B adds up column A from the top, C and D go on from there; all of A reads one cell.
static Workbook *running_totals()
{
    return filled(5, [](int col, int row) {
        switch (col) {
        case 0:
            return std::string("=$E$1");
        case 1:
            return text_printf("=SUM($A$1:A%d)", row + 1);
        case 4:
            return std::string(row ? "" : "1");
        default:
            return text_printf("=%s+1", cell_coord_name(col - 1, row));
        }
    });
}

// The totals of what is left of a column below each row.
static void RecalculateTotalsOfTheRest(benchmark::State &state)
{
    Workbook *wb = filled(
        2, [](int col, int row) { return col ? text_printf("=SUM(A%d:A$%d)", row + 1, ROWS) : std::to_string(row); });
    for (auto _ : state) {
        workbook_queue_all_recalc(wb);
        workbook_recalc(wb);
    }
    workbook_unref(wb);
}
BENCHMARK(RecalculateTotalsOfTheRest)->Unit(benchmark::kMillisecond);

static void RecalculateRunningTotals(benchmark::State &state)
{
    Workbook *wb = running_totals();
    for (auto _ : state) {
        workbook_queue_all_recalc(wb);
        workbook_recalc(wb);
    }
    workbook_unref(wb);
}
BENCHMARK(RecalculateRunningTotals)->Unit(benchmark::kMillisecond);

static void ChangeInputOfRunningTotals(benchmark::State &state)
{
    Workbook *wb = running_totals();
    int i = 0;
    for (auto _ : state) {
        change(wb, 4, 0, ++i);
        workbook_recalc(wb);
    }
    workbook_unref(wb);
}
BENCHMARK(ChangeInputOfRunningTotals)->Unit(benchmark::kMillisecond);

// A row comes in above 455,000 formulas that all read one cell, too, and goes again as an undo does it.
static void InsertARowAndUndo(benchmark::State &state)
{
    Workbook *wb = filled(8, [](int col, int row) {
        return col ? text_printf("=%s*2+$A$1", cell_coord_name(col - 1, row)) : std::to_string(row);
    });
    Sheet *sheet = wb->sheets.front();
    for (auto _ : state) {
        OwnedRelocationUndo undo, reverse;
        (void)sheet_insert_rows(sheet, 0, 1, {}, &undo, nullptr);
        (void)sheet_delete_rows(sheet, 0, 1, {}, &reverse, nullptr);
        dependents_unrelocate(std::move(undo));
    }
    workbook_unref(wb);
}
BENCHMARK(InsertARowAndUndo)->Unit(benchmark::kMillisecond);
