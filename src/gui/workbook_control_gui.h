// The main window: a workbook view with its edit line and the grid of the current sheet.

#pragma once

#include "core/workbook/workbook_control.h"
#include "gui/sheet_control_gui.h"

#include <string>

struct WorkbookControlGUIFields {
    GtkWidget *toplevel = nullptr; // ends the control when it is closed
    GtkWidget *edit_line = nullptr;
    Ref<SheetControlGUI> grid;
    std::string file_name; // where the workbook is saved
};
struct WorkbookControlGUI : WorkbookControl, WorkbookControlGUIFields {};
struct WorkbookControlGUIClass : WorkbookControlClass {};

// Shows a window on the view.
WorkbookControlGUI *workbook_control_gui_new(WorkbookView *view, const char *file_name);
