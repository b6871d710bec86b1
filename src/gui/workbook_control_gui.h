// The main window: a workbook view with its edit line and a page for each sheet.
//
// The window owns its control: closing it asks about unsaved changes, then ends the control and, with the last window of
// the workbook, the workbook.

#pragma once

#include "core/workbook/workbook_control.h"
#include "gui/sheet_control_gui.h"

#include <string>
#include <vector>

struct WorkbookControlGUIFields {
    GtkWidget *toplevel = nullptr; // ends the control when it is closed
    // These belong to `toplevel`.
    GtkWidget *place = nullptr; // the name of the selection
    GtkWidget *edit_line = nullptr;
    GtkWidget *pages = nullptr;
    GtkWidget *sum = nullptr; // what is computed of the selection
    std::vector<Ref<SheetControlGUI>> grids; // in the order of the pages
};
struct WorkbookControlGUI : WorkbookControl, WorkbookControlGUIFields {};
struct WorkbookControlGUIClass : WorkbookControlClass {};

// Shows a window on the view; without a view, on a new one of the workbook, whose reference it takes over.
WorkbookControlGUI *workbook_control_gui_new(WorkbookView *optional_view, Workbook *optional_wb);

extern std::string x_geometry; // of the first window; empty for the usual one

// Saves under the workbook's own name, or asks for one. False when it failed or the person gave up.
bool gui_file_save(WorkbookControlGUI *wbcg);

// Gives the desktop's session its questions.
void workbook_control_gui_init();
