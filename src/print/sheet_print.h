// Printing for people: the print dialog with its choice of sheets, and the preview.

#pragma once

#include "base/file_successor.h"
#include "core/workbook/workbook_control.h"
#include "print/print_job.h"
#include "print/print_progress.h"
#include "print/printer_config.h"

// What is to be printed, and how. The settings begin as a copy of the sheet's; what a person chooses in the dialog goes into
// them, and from there to the sheet. Other sheets are printed with their own settings, but on the paper that was chosen.
struct PrintRequest {
    PrintRequest(WorkbookControl *wbc, Sheet *sheet, PrintRange range);

    WorkbookControl *wbc; // it is told what went wrong, and its view has the selection
    Sheet *sheet;
    PrintRange range;
    int start_sheet, end_sheet; // for PRINT_SHEET_RANGE; both belong to it. Counted from 0, without hidden sheets
    PrintInformation pi;
    Ref<GtkPageSetup> offered, chosen = {}; // the paper before the dialog, and after it
    SheetPrintJob job = {};                 // of the last run
    bool was_previewed = false;
    GtkWindow *parent = nullptr;
    std::unique_ptr<PrintProgress> progress = {};             // from the end of the dialog until all pages are drawn
    Owned<cairo_surface_t, cairo_surface_destroy> paper = {}; // that GTK hands over; it knows whether all was written
    std::unique_ptr<FileSuccessor> output = {};               // of the file into which is printed
    gulong output_hook = 0;                                   // by which GTK finds it
};

// Shows the dialog, or with `preview` the pages at once. Returns when all is done. The parent may be null.
void sheet_print(GtkWindow *parent, WorkbookControl *wbc, Sheet *sheet, bool preview, PrintRange range);

// The operation that sheet_print runs. The request outlives it.
Ref<GtkPrintOperation> print_operation_new(PrintRequest *request);
// Says what goes wrong. A file that was there is replaced only by a whole one.
GtkPrintOperationResult print_operation_run(GtkPrintOperation *operation, GtkPrintOperationAction action,
                                            PrintRequest *request);
