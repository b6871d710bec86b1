// Delimited text as a file format.
//
// Separated values are read and written without a question. Where blanks line up columns, which may be meant otherwise, people see
// them before a file opens. What can be configured goes through wizards, which the floor of the dialogs fills in.

#pragma once

#include "core/file/text_cells.h"
#include "core/file/text_export.h"
#include "core/io/cmd_context.h"
#include "core/workbook/workbook_control.h"

struct IOContext;

void stf_init(); // registers the openers and savers

// What a person made of a text.
struct StfImport {
    std::string text; // in UTF-8
    int rowcount;
    OwnedParseOptions parseoptions;
    int lines_before = 0; // that were left out
};

// Both get the window over which they stand, as the context of the operation knows it, and give nothing when there is
// no such window or the person gives up.
struct StfWizards {
    std::optional<StfImport> (*import)(QdlCmdContext *window, const char *encoding, bool fixed_encoding,
                                       const char *locale, const char *source, std::string_view data);
    std::optional<StfExportOptions> (*export_sheets)(QdlCmdContext *window, Workbook *wb);
    // Shows the columns that were found in a file that is being opened, also before there is a window.
    std::optional<StfImport> (*look)(QdlCmdContext *window, const char *encoding, const char *source,
                                     std::string_view data);
};
void stf_set_wizards(const StfWizards &wizards);
const StfWizards &stf_get_wizards();
// Asks how a text from elsewhere is to be read; without a wizard, guesses.
std::optional<StfImport> stf_import(QdlCmdContext *window, const char *encoding, bool fixed_encoding,
                                    const char *source, std::string_view data);

// After parsing: says what a sheet has no room for.
void stf_warn_of_dropped(IOContext *ioc, const StfParseOptions *po);

// Gives the region's columns the formats that the person chose for them. The others keep those of their cells.
void stf_dialog_result_attach_formats_to_cr(const StfImport &import, CellRegion *cr);
