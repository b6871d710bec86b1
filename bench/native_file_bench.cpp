/*
 * Measures saving and opening a workbook in the program's own XML format, and turning a copied
 * sheet into text. A `File` is a workbook in memory with one of three contents; save() writes it
 * to a memory output, and open() reads such bytes into a new workbook and recalculates it. Open
 * gets its bytes from save(), while OpenManyAlike puts its XML together from the table `alike`. No
 * disk takes part, so the times are those of the program's own work.
 */
#include "base/text.h"
#include "core/file/xml_format.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_region.h"
#include "core/value/cell_name.h"
#include "core/workbook/workbook.h"
#include "started_core.h"

#include <benchmark/benchmark.h>
#include <gsf/gsf-input-memory.h>
#include <gsf/gsf-output-memory.h>

#include <sys/resource.h>

static constexpr int rows = 65000;

// The values are also the arguments of the benchmarks. DenseRange runs from the first to the last,
// so they must stay consecutive.
enum Contents { NUMBERS, FORMULAS, ONE_CONSTANT };

// A file of 16 numbers a row, of 7 formulas, or with a whole sheet of sevens.
struct File {
    explicit File(int64_t contents)
    {
        start_core();
        wbv = workbook_view_new(workbook_new_with_sheets(1));
        Sheet *sheet = wb_view_workbook(wbv)->sheets.front();
        ioc = quadrel_io_context_new(QDL_CMD_CONTEXT(cmd_context_stderr_new()));
        // One call fills the whole sheet; the condition of the loop below then keeps it from
        // running at all.
        if (contents == ONE_CONSTANT)
            sheet_fill(sheet, whole_sheet, OwnedValue(value_new_int(7)).get());
        const bool formulas = contents == FORMULAS;
        for (int row = 0; contents != ONE_CONSTANT && row < rows; ++row)
            for (int col = 0; col < (formulas ? 8 : 16); ++col) {
                Cell *cell = sheet_cell_fetch(sheet, col, row);
                // Column 0 holds a number to start from, so 8 columns give 7 formulas. Column 2 of
                // row 4 gets "=B5*2+$A$1"; all formulas also read A1.
                if (formulas && col)
                    cell_set_text(cell, text_printf("=%s%d*2+$A$1", col_name(col - 1), row + 1).c_str());
                else
                    cell_set_value(cell, value_new_float(row * 7919 % 65537 + col * 0.37));
            }
    }
    ~File() { workbook_unref(wb_view_workbook(wbv)); }

    // The caller owns the output. It is closed here, so its size is final, and its bytes last
    // until it is released.
    GsfOutput *save() const
    {
        GsfOutput *output = gsf_output_memory_new();
        quadrel_xml_write_workbook(nullptr, ioc, wbv, output);
        gsf_output_close(output);
        return output;
    }

    WorkbookView *wbv;
    IOContext *ioc;
};

static void Save(benchmark::State &state)
{
    const File file(state.range(0));
    for (auto _ : state) {
        GsfOutput *output = file.save();
        state.counters["bytes"] = double(gsf_output_size(output));
        g_object_unref(output);
    }
}
// Real time also counts work on other threads and waiting, which the processor time of the main
// thread would leave out.
BENCHMARK(Save)->ArgName("contents")->DenseRange(NUMBERS, ONE_CONSTANT)->Unit(benchmark::kMillisecond)->UseRealTime();

static Workbook *open(const std::string &data, IOContext *ioc)
{
    // FALSE leaves the bytes with the caller: `data` must outlive the input, which is released
    // before the return.
    GsfInput *input = gsf_input_memory_new(reinterpret_cast<const guint8 *>(data.data()), data.size(), FALSE);
    WorkbookView *wbv = workbook_view_new(nullptr);
    Workbook *wb = wb_view_workbook(wbv);
    // Has to come before the reading, which fills the workbook; the recalculation follows when all
    // cells are in.
    workbook_enable_recursive_dirty(wb, false);
    quadrel_xml_read_workbook(nullptr, nullptr, ioc, wbv, input);
    workbook_recalc(wb);
    g_object_unref(input);
    wb->file_format_level = FILE_FL_NEW; // else it joins the recent files
    return wb;
}

static void Open(benchmark::State &state)
{
    std::string data;
    {
        // The block ends the life of the workbook and the output before the clock starts; only the
        // copied bytes remain.
        const File file(state.range(0));
        GsfOutput *output = file.save();
        data.assign(reinterpret_cast<const char *>(gsf_output_memory_get_bytes(GSF_OUTPUT_MEMORY(output))),
                    size_t(gsf_output_size(output)));
        g_object_unref(output);
    }
    IOContext *ioc = quadrel_io_context_new(QDL_CMD_CONTEXT(cmd_context_stderr_new()));
    for (auto _ : state) {
        Workbook *wb = open(data, ioc);
        state.PauseTiming();
        workbook_unref(wb);
        state.ResumeTiming();
    }
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    // Linux gives ru_maxrss in kilobytes. It is the peak since the process began, including the
    // saving above and earlier benchmarks, so it compares well only between separate runs.
    state.counters["peak_MB"] = double(usage.ru_maxrss) / 1024;
}
BENCHMARK(Open)->ArgName("contents")->DenseRange(NUMBERS, ONE_CONSTANT)->Unit(benchmark::kMillisecond)->UseRealTime();

// Files with very many of one kind, opened and closed again.
static const struct {
    const char *name;
    int count;
    const char *before, *each, *after; // `each` has its number and the one before it
    // clang-format off
} alike[] = {
    {"filters", 3000, "<q:Sheets><q:Sheet><q:Name>One</q:Name><q:Filters>", "<q:Filter Area='A%d:AD65000'/><!-- %d -->",
     "</q:Filters></q:Sheet></q:Sheets>"},
    {"names", 20000, "<q:Names><q:Name><q:name>n_0</q:name><q:value>1</q:value></q:Name>",
     "<q:Name><q:name>n_%d</q:name><q:value>n_%d+1</q:value></q:Name>",
     "</q:Names><q:Sheets><q:Sheet><q:Name>One</q:Name></q:Sheet></q:Sheets>"},
    {"selections", 100000, "<q:Sheets><q:Sheet><q:Name>One</q:Name><q:Selections>",
     "<q:Selection startCol='1' endCol='1' startRow='7' endRow='7'/><!-- %d %d -->", "</q:Selections></q:Sheet></q:Sheets>"},
    {"sheets", 10000, "<q:Sheets>", "<q:Sheet><q:Name>One</q:Name></q:Sheet><!-- %d %d -->", "</q:Sheets>"},
    {"objects", 100000, "<q:Sheets><q:Sheet><q:Name>One</q:Name><q:Objects>",
     "<q:CellComment ObjectBound='B2:B2' Text='%d %d'/>", "</q:Objects></q:Sheet></q:Sheets>"},
};
// clang-format on

static void OpenManyAlike(benchmark::State &state)
{
    start_core();
    const auto &kind = alike[state.range(0)];
    state.SetLabel(kind.name);
    std::string data =
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?><q:Workbook xmlns:q=\"http://www.quadrel.example/v10.dtd\">";
    data += kind.before;
    // Starts at 1, so the first name refers to n_0, which `before` defines.
    for (int i = 1; i <= kind.count; ++i)
        data += text_printf(kind.each, i, i - 1);
    data += std::string(kind.after) + "</q:Workbook>";
    IOContext *ioc = quadrel_io_context_new(QDL_CMD_CONTEXT(cmd_context_stderr_new()));
    // Closing counts here, unlike in Open.
    for (auto _ : state)
        workbook_unref(open(data, ioc));
}
BENCHMARK(OpenManyAlike)->DenseRange(0, int(std::size(alike)) - 1)->Unit(benchmark::kMillisecond)->Iterations(1);

// What other programs get of a copy.
static void CopyAsText(benchmark::State &state)
{
    const File file(state.range(0));
    // The copy is made once, outside the loop; only its conversion to text is timed.
    const OwnedRegion copy(clipboard_copy_range(wb_view_workbook(file.wbv)->sheets.front(), &whole_sheet));
    for (auto _ : state)
        benchmark::DoNotOptimize(cellregion_to_string(copy.get()));
}
BENCHMARK(CopyAsText)
    ->ArgName("contents")
    ->Arg(NUMBERS)
    ->Arg(ONE_CONSTANT)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
