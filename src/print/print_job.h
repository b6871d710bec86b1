// A print job: the pages of one or several sheets, laid out once, and drawing them.
//
// Each sheet is printed with its own settings, on its own paper. Whoever makes a job draws its pages onto whatever cairo draws
// on: a printer, a file, or a window. Lengths are points; the origin is the paper's top left corner.

#pragma once

#include "print/header_footer.h"
#include "print/page_layout.h"

#include <cairo.h>

#include <memory>

enum PrintRange { PRINT_ACTIVE_SHEET, PRINT_ALL_SHEETS, PRINT_SHEET_RANGE, PRINT_SHEET_SELECTION };

struct PrintForm {
    PrintInformation pi;
    double width, height; // of the paper, as the pages lie on it
};

struct PrintJobPage : PrintPage {
    std::shared_ptr<const PrintForm> form;
};

struct SheetPrintJob {
    OwnedValue date_time = hf_render_info_new().date_time; // that all pages show
    std::vector<PrintJobPage> pages = {};
};

// Adds the pages of a sheet, or of a range of it.
void print_job_add(SheetPrintJob *job, Sheet *sheet, const Range *range, const std::shared_ptr<const PrintForm> &form);
void print_one_page(const SheetPrintJob *job, cairo_t *cr, size_t index);
