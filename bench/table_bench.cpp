// What a person waits for with a table of 65,000 rows: everyday steps with all that follows them, up to the window's next picture.

#include "core/command/cmd_format.h"
#include "core/command/cmd_paste.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/filter.h"
#include "core/start.h"
#include "core/style/style.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "gui/workbook_control_gui.h"

#include <benchmark/benchmark.h>

#include <malloc.h>

constexpr int ROWS = 65000, COLS = 8;
constexpr Range everything = {{0, 0}, {COLS - 1, ROWS - 1}};

// Handles events until none is waiting, without blocking for new ones, and then has the windows
// draw what is still due. A benchmark that ends its step with this includes the picture in its
// time.
static void settle()
{
    while (g_main_context_iteration(nullptr, false))
        ;
    // GTK 3 marks the call as deprecated; the macros keep the compiler from warning of it.
    G_GNUC_BEGIN_IGNORE_DEPRECATIONS
    gdk_window_process_all_updates();
    G_GNUC_END_IGNORE_DEPRECATIONS
}

namespace
{
// Numbers below 1,000, in a window.
struct Table {
    Table()
    {
        // Each benchmark makes its own Table, but the core may start only once.
        static const bool started = (qdl_common_init(false), true);
        benchmark::DoNotOptimize(started);
        Workbook *wb = workbook_new_with_sheets(1);
        sheet = wb->sheets.front();
        for (int row = 0; row < ROWS; ++row)
            for (int col = 0; col < COLS; ++col)
                cell_set_value(sheet_cell_fetch(sheet, col, row), value_new_int((row * 7919 + col) % 1000));
        wbc = reinterpret_cast<WorkbookControl *>(workbook_control_gui_new(nullptr, wb));
        // settle returns as soon as nothing is waiting, yet a new window gets more events a little
        // later. A hundred rounds with a millisecond between them let these come before anything
        // is measured.
        for (int i = 0; i < 100; ++i, g_usleep(1000))
            settle();
    }

    // Goes through the paste command, as a person's paste does, so undo has its part in the cost.
    // The copied region is made anew for each paste and freed on return.
    void paste(const Range &from, const Range &to) const
    {
        const OwnedRegion copy(clipboard_copy_range(sheet, &from));
        const PasteTarget target = {sheet, to, PASTE_ALL};
        (void)cmd_paste_copy(wbc, &target, copy.get());
        settle();
    }

    Sheet *sheet;
    WorkbookControl *wbc;
};
} // namespace

static double megabytes()
{
    const struct mallinfo2 used = mallinfo2();
    return double(used.uordblks + used.hblkhd) / 1e6;
}

// All rows but 65 of them get hidden, in turn others.
static void filter_a_table(benchmark::State &state)
{
    const Table table;
    QdlFilter *filter = qdl_filter_new(table.sheet, &everything);
    int chosen = 0;
    for (auto _ : state) {
        // 7919 and 1000 have no common divisor, so column 0 holds each number from 0 to 999 once
        // in every 1,000 rows, and 65 of the 65,000 rows match. The next iteration chooses the
        // next number, so other rows show.
        auto condition = qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_int(chosen++ % 1000));
        qdl_filter_set_condition(filter, 0, std::move(condition), true);
        sheet_update(table.sheet);
        settle();
    }
}

// A column of formulas that each add up all numbers above.
static void paste_running_totals(benchmark::State &state)
{
    const Table table;
    const Range first = {{COLS, 1}, {COLS, 1}};
    // This is I2, right beside the table. D$2 stays fixed in the copies while the other end moves
    // along: I10 gets "=sum(D$2:D10)".
    sheet_cell_set_text(sheet_cell_fetch(table.sheet, COLS, 1), "=sum(D$2:D2)", nullptr);
    for (auto _ : state)
        table.paste(first, {first.start, {COLS, ROWS - 1}});
}

// What undo keeps of each paste. It may not go beyond the budget.
static void paste_over_a_table(benchmark::State &state)
{
    const Table table;
    // Taken when the table and its window exist, so that only what the pastes leave behind is
    // counted.
    const double before = megabytes();
    for (auto _ : state)
        table.paste(everything, everything);
    // The growth over all pastes together, not for each.
    state.counters["MB"] = megabytes() - before;
    // Fewer commands than iterations means that older pastes have been dropped from undo.
    state.counters["kept"] = double(table.sheet->workbook->undo_commands.size());
}

static void wrap_a_table(benchmark::State &state)
{
    const Table table;
    SheetView *sv = wb_control_cur_sheet_view(table.wbc);
    // The command formats what is selected, so the whole table takes the place of the selection
    // that the view began with.
    sv_selection_reset(sv);
    sv_selection_add_range(sv, 0, 0, 0, 0, COLS - 1, ROWS - 1);
    for (auto _ : state) {
        // Each command gets a style of its own, as it is handed over with the call.
        QdlStyle *style = mstyle_new();
        mstyle_set_wrap_text(style, true);
        (void)cmd_selection_format(table.wbc, style, nullptr, nullptr);
        settle();
    }
}

// Where there is no display, there is nothing to measure.
static const bool registered = [] {
    const std::pair<const char *, void (*)(benchmark::State &)> benchmarks[] = {
        {"filter_a_table", filter_a_table},
        {"paste_running_totals", paste_running_totals},
        {"paste_over_a_table", paste_over_a_table},
        {"wrap_a_table", wrap_a_table},
    };
    // gtk_init_check returns false where gtk_init would end the program, so the list just stays
    // empty without a display.
    if (gtk_init_check(nullptr, nullptr))
        for (const auto &[name, function] : benchmarks)
            benchmark::RegisterBenchmark(name, function)->Unit(benchmark::kMillisecond)->Iterations(5);
    return true;
}();
