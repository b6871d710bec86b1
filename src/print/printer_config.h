// Printer configurations: what a printer is told of a sheet's pages, as a text that the sheet keeps.
//
// A configuration is a key file. The group "Settings" has what the print settings of a sheet know as well: paper, margins,
// copies and orientation. The other groups belong to GTK, whose dialogs remember there the printer, its trays and more.
// Where the two differ, "Settings" holds.
//
// The top margin of a configuration is the distance to the header, and its bottom margin that to the footer.

#pragma once

#include "base/own.h"
#include "core/sheet/print_info.h"

#include <gtk/gtk.h>

#include <vector>

using PrinterConfig = Owned<GKeyFile, g_key_file_unref>;

PrinterConfig print_info_make_config(const PrintInformation *pi);
// What the configuration doesn't say stays as it was, but for copies (1) and paper (none).
void print_info_load_config(PrintInformation *pi, GKeyFile *config);

// In which unit a person reads its lengths, when it says so.
std::optional<PrintUnitKind> printer_config_unit(GKeyFile *config);
void printer_config_set_unit(GKeyFile *config, PrintUnitKind unit);

// The papers to choose from: as settings name them, and as a person knows them.
struct PaperName {
    std::string name, title;
};
std::vector<PaperName> printer_papers();

// The same for GTK's dialogs and jobs.
struct PrinterSetup {
    Ref<GtkPrintSettings> settings;
    Ref<GtkPageSetup> page;
};
PrinterSetup printer_config_to_gtk(GKeyFile *config);
void printer_config_from_gtk(GKeyFile *config, GtkPrintSettings *settings, GtkPageSetup *page);

// A new sheet has no margins for its header, footer and sides: it gets the usual ones when it is first printed.
void print_info_take_usual_margins(PrintInformation *pi);

void print_info_save(const PrintInformation *pi); // from now on, new sheets begin with these settings
