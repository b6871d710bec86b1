/*
 * Times text on its way into a workbook and out of it: opening a CSV file from memory, guessing
 * the options for a configurable import, and exporting a sheet. All of them get their text from
 * csv_file before the measured loop starts. The argument picks plain or mixed data for Import and
 * Discover, and for Export whether the text is converted to another character set.
 */
#include "base/text.h"
#include "core/file/open_save.h"
#include "core/file/text_cells.h"
#include "core/file/text_export.h"
#include "core/workbook/workbook.h"
#include "started_core.h"

#include <benchmark/benchmark.h>
#include <gsf/gsf-input-memory.h>

#include <sys/resource.h>

// 65,000 rows: of 16 numbers, or of a word, a date, a sentence in quotes and an amount.
static std::string csv_file(bool mixed)
{
    std::string text;
    // Row 5 of the mixed kind is: item 5,2024-06-06,"one, ""two"" and 5",$5.50. The day goes no
    // further than 28, so it exists in every month, and the sentence has both a comma and doubled
    // quotes that a reader must not split at.
    for (int row = 0; row < 65000; ++row)
        if (mixed)
            text += text_printf("item %d,2024-%02d-%02d,\"one, \"\"two\"\" and %d\",$%d.50\n", row, row % 12 + 1,
                                row % 28 + 1, row, row % 1000);
        else
            for (int col = 0; col < 16; ++col)
                text += text_printf("%g%c", row * 7919 % 65537 + col * 0.37, col < 15 ? ',' : '\n');
    return text;
}

static void Import(benchmark::State &state)
{
    start_core();
    const std::string data = csv_file(state.range(0));
    IOContext *ioc = quadrel_io_context_new(QDL_CMD_CONTEXT(cmd_context_stderr_new()));
    for (auto _ : state) {
        GsfInput *input = gsf_input_memory_new(reinterpret_cast<const guint8 *>(data.data()), data.size(), FALSE);
        // Input from memory has no file name, so it gets one that ends as a CSV file does.
        gsf_input_set_name(input, "numbers.csv");
        WorkbookView *wbv = wb_view_new_from_input(input, nullptr, ioc, nullptr);
        // Taking the workbook down again isn't part of the import's time.
        state.PauseTiming();
        g_object_unref(input);
        Workbook *wb = wb_view_workbook(wbv);
        wb->file_format_level = FILE_FL_NEW; // else it joins the recent files
        workbook_unref(wb);
        state.ResumeTiming();
    }
    // Linux gives the peak in kilobytes, for the whole process since its start. It never falls, so
    // a later run also shows the peak of those before it.
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    state.counters["peak_MB"] = double(usage.ru_maxrss) / 1024;
}
BENCHMARK(Import)->ArgName("mixed")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();

// What the configurable import shows and proposes first.
static void Discover(benchmark::State &state)
{
    start_core();
    const std::string data = csv_file(state.range(0));
    for (auto _ : state) {
        // New options each time, so that no iteration starts with what the last one found.
        OwnedParseOptions po(stf_parse_options_guess(data));
        stf_parse_options_fixed_autodiscover(po.get(), data);
    }
}
BENCHMARK(Discover)->ArgName("mixed")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();

// 65,000 rows of 16 numbers, in UTF-8 or another character set.
static void Export(benchmark::State &state)
{
    start_core();
    Workbook *wb = workbook_new_with_sheets(1);
    const std::string data = csv_file(false);
    const OwnedParseOptions po(stf_parse_options_guess(data));
    // Fills the sheet once, through the import, before the measuring.
    stf_parse_sheet(po.get(), data, wb->sheets.front(), 0, 0);
    StfExportOptions options;
    options.terminator_type = TERMINATOR_LF;
    options.cell_separator = ',';
    options.quoting_mode = QUOTING_WHEN_NEEDED;
    options.quoting_char = '"';
    options.sheet_list = {wb->sheets.front()};
    if (state.range(0))
        options.charset = "ISO-8859-1";
    size_t size = 0;
    // The text is only counted, so that no disk takes part in the time. The function holds a
    // reference to size, which must live as long as it is called.
    options.write_func = [&](std::string_view text) { return size += text.size(); };
    for (auto _ : state)
        stf_export(options);
    workbook_unref(wb);
}
BENCHMARK(Export)->ArgName("converted")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();
