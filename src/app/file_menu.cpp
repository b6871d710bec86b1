/*
 * Supplies the actions that create, open, save, send, print and close workbooks, as the table that
 * file_actions() returns. Most entries only pass the window's control, or the view behind it, to
 * the function that does the work. Quitting also leaves word in a shared flag for the time when
 * the first workbooks are still being opened.
 */
#include "app/actions.h"

#include "core/file/open_save.h"
#include "core/prefs/prefs.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "gui/closing.h"
#include "gui/file_dialogs.h"
#include "print/sheet_print.h"

#include <glib/gi18n-lib.h>

static void file_new(WorkbookControlGUI *wbcg)
{
    // The new window gets a workbook of its own, with as many sheets as the preferences say.
    WorkbookControlGUI *made =
        workbook_control_gui_new(nullptr, workbook_new_with_sheets(qdl_app_prefs->workbook_n_sheet));
    // Done after the window exists, so that it shows the same toolbars as the one the action came
    // from.
    wbcg_copy_toolbar_visibility(made, wbcg);
}

// Serves both the preview and the printing itself; they differ in this one flag.
static void print(WorkbookControlGUI *wbcg, bool preview)
{
    sheet_print(wbcg_toplevel(wbcg), wbcg, wbcg_cur_sheet(wbcg), preview, PRINT_ACTIVE_SHEET);
}

static void quit(WorkbookControlGUI *wbcg)
{
    // A refused quit leaves the flag untouched. Otherwise it becomes true while the initial
    // workbooks are still being opened, and false once that is complete.
    if (!refused(wbcg_quit(wbcg)))
        quit_while_opening = !initial_workbook_open_complete;
}

// FileClose asks GTK to close the window, as its close button would, while FileQuit goes through
// wbcg_quit() for all windows.
ActionTable file_actions()
{
    // clang-format off
    return {of_group(ACTIONS_FILE, {
        {"FileNew", "document-new", N_("_New"), "<control>n", N_("Create a new workbook"), file_new},
        {"FileOpen", "document-open", N_("_Open"), "<control>o", N_("Open a file"), with(gui_file_open, nullptr)},
        {"FileSave", "document-save", N_("_Save"), "<control>s", N_("Save this workbook"),
         [](WorkbookControlGUI *wbcg) { gui_file_save(wbcg, wb_control_view(wbcg)); }},
        {"FileSaveAs", "document-save-as", N_("Save _As"), "<control><shift>s",
         N_("Save the current workbook with a different name"),
         [](WorkbookControlGUI *wbcg) { gui_file_save_as(wbcg, wb_control_view(wbcg)); }},
        {"FileSend", "document-send", N_("Sen_d To..."), nullptr, N_("Mail a copy of this workbook"),
         [](WorkbookControlGUI *wbcg) { wb_view_sendto(wb_control_view(wbcg), QDL_CMD_CONTEXT(wbcg)); }},
        {"FilePageSetup", "document-page-setup", N_("Page Set_up..."), nullptr, N_("Choose paper, margins and headers"),
         on_sheet(dialog_printer_setup)},
        {"FilePrintPreview", "document-print-preview", N_("Print Pre_view"), nullptr, N_("See the pages as they will be printed"),
         [](WorkbookControlGUI *wbcg) { print(wbcg, true); }},
        {"FilePrint", "document-print", N_("_Print"), "<control>p", N_("Print this sheet, or several"),
         [](WorkbookControlGUI *wbcg) { print(wbcg, false); }},
        {"FileSummary", "document-properties", N_("Proper_ties..."), nullptr, N_("Title, author and other notes about this workbook"),
         with(dialog_summary_update, true)},
        {"FilePreferences", "preferences-system", N_("Pre_ferences..."), nullptr, N_("Change how Quadrel looks and works"),
         with(dialog_preferences, PREFERENCES_COPYING)},
        {"FileClose", "window-close", N_("_Close"), "<control>w", N_("Close this window"),
         [](WorkbookControlGUI *wbcg) { gtk_window_close(wbcg_toplevel(wbcg)); }},
        {"FileQuit", "application-exit", N_("_Quit"), "<control>q", N_("Close all windows"), quit},
    }), {}};
    // clang-format on
}
