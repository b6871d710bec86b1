/*
 * Measures printing a sheet of a million cells, as numbers or as texts: first the division into
 * pages, then the drawing of single pages. Both benchmarks fill a workbook with big_workbook() and
 * pass it to new_job(), which lays out its only sheet. The first repeats that layout in each
 * round, the second does it once before the clock starts and draws page after page into a PDF.
 */
#include "core/sheet/cell_store.h"
#include "core/sheet/print_info.h"
#include "core/workbook/workbook.h"
#include "print/print_job.h"
#include "started_core.h"

#include <benchmark/benchmark.h>

#include <cairo-pdf.h>
#include <string>

// A sheet with a million cells: numbers, or texts that a person has just read from a file.
static Workbook *big_workbook(bool with_texts)
{
    start_core();
    Workbook *wb = workbook_new_with_sheets(1);
    Sheet *sheet = wb->sheets.front();
    // 62,500 rows by 16 columns. Each text has its own number, so no two are equal: row 2, column
    // 3 gets "word 35".
    for (int row = 0; row < 62500; ++row)
        for (int col = 0; col < 16; ++col)
            cell_set_value(sheet_cell_fetch(sheet, col, row),
                           with_texts ? value_new_string(("word " + std::to_string(row * 16 + col)).c_str())
                                      : value_new_float(row * 7919 % 65537 + col * 0.5));
    return wb;
}

static SheetPrintJob new_job(const Workbook *wb)
{
    Sheet *sheet = wb->sheets.front();
    SheetPrintJob job;
    // The form is A4 upright, in points of 1/72 inch.
    print_job_add(&job, sheet, nullptr, std::make_shared<PrintForm>(*sheet->print_info, 595.276, 841.89));
    return job;
}

static void LayOutAMillionCells(benchmark::State &state)
{
    Workbook *wb = big_workbook(state.range(0));
    size_t pages = 0;
    for (auto _ : state) {
        // The job lives only for this statement, so its release is timed with the layout.
        pages = new_job(wb).pages.size();
    }
    state.counters["pages"] = double(pages);
    workbook_unref(wb);
}
BENCHMARK(LayOutAMillionCells)->ArgName("texts")->Arg(false)->Arg(true)->Unit(benchmark::kMillisecond);

// A page from the middle of the sheet, into a file.
static void DrawAPage(benchmark::State &state)
{
    Workbook *wb = big_workbook(state.range(0));
    const SheetPrintJob job = new_job(wb);
    // The stream function drops the bytes and reports success, so the PDF is produced without the
    // cost of a disk.
    const Owned<cairo_surface_t, cairo_surface_destroy> file(cairo_pdf_surface_create_for_stream(
        [](void *, const unsigned char *, unsigned) { return CAIRO_STATUS_SUCCESS; }, nullptr, 595.276, 841.89));
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(file.get()));
    size_t page = job.pages.size() / 2;
    for (auto _ : state) {
        print_one_page(&job, cr.get(), page);
        // Ends the page in the PDF and leaves an empty one for the next round.
        cairo_show_page(cr.get());
        // Wraps to the first page after the last, since there may be more rounds than pages.
        page = (page + 1) % job.pages.size();
    }
    workbook_unref(wb);
}
BENCHMARK(DrawAPage)->ArgName("texts")->Arg(false)->Arg(true)->Unit(benchmark::kMillisecond);
