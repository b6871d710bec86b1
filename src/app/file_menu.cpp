#include "app/actions.h"
#include "app/unbuilt.h"

#include "core/file/open_save.h"
#include "core/prefs/prefs.h"
#include "core/workbook/application.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "print/sheet_print.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

static void file_new(WorkbookControlGUI *wbcg)
{
    WorkbookControlGUI *made =
        workbook_control_gui_new(nullptr, workbook_new_with_sheets(qdl_app_prefs->workbook_n_sheet));
    wbcg_copy_toolbar_visibility(made, wbcg);
}

static void print(WorkbookControlGUI *wbcg, bool preview)
{
    sheet_print(wbcg_toplevel(wbcg), wbcg, wbcg_cur_sheet(wbcg), preview, PRINT_ACTIVE_SHEET);
}

// ---- Quit

// What is being typed in any window is stored; false when one of them refuses.
static bool finish_all_editing()
{
    bool finished = true;
    for (const Workbook *wb : std::vector(qdl_app_workbook_list()))
        workbook_each_control(wb, [&](WorkbookControl *wbc) {
            if (finished && IS_WORKBOOK_CONTROL_GUI(wbc))
                finished = wbcg_edit_finish(WORKBOOK_CONTROL_GUI(wbc), WBC_EDIT_ACCEPT);
        });
    return finished;
}

static void discard(Workbook *wb)
{
    workbook_set_dirty(wb, false);
    workbook_unref(wb);
}

// This window's workbook is closed last, since its window asks the questions. Workbooks without changes stay until it is
// certain that nobody keeps one.
static void quit(WorkbookControlGUI *wbcg)
{
    if (!initial_workbook_open_complete) { // files are still being opened: the program ends by itself
        initial_workbook_open_complete = true;
        return;
    }
    if (!finish_all_editing())
        return;
    Workbook *own = wb_control_workbook(wbcg);
    std::vector<Workbook *> others = qdl_app_workbook_list(), clean;
    std::erase(others, own);
    bool ask_user = true;
    for (size_t i = 0; i < others.size(); ++i) {
        g_return_if_fail(IS_WORKBOOK(others[i]));
        g_return_if_fail(!others[i]->wb_views.empty());
        switch (wbcg_close_if_user_permits(wbcg, others[i]->wb_views.front(), false, true, ask_user)) {
        case CLOSE_KEPT:
            return;
        case CLOSE_DONE:
            break;
        case CLOSE_WAS_CLEAN:
            clean.push_back(others[i]);
            break;
        case CLOSE_SAVE_ALL:
            ask_user = false;
            break;
        case CLOSE_DISCARD_ALL:
            std::for_each(others.begin() + i + 1, others.end(), discard);
            discard(own);
            std::for_each(clean.begin(), clean.end(), workbook_unref);
            return;
        }
    }
    if (wbcg_close_if_user_permits(wbcg, wb_control_view(wbcg), true, true, ask_user) != CLOSE_KEPT)
        std::for_each(clean.begin(), clean.end(), workbook_unref);
}

ActionTable file_actions()
{
    return {{
        {"FileNew", "document-new", N_("_New"), "<control>n", N_("Create a new workbook"), file_new},
        {"FileOpen", "document-open", N_("_Open"), "<control>o", N_("Open a file"), with(gui_file_open, nullptr)},
        {"FileSave", "document-save", N_("_Save"), "<control>s", N_("Save this workbook"),
         [](WorkbookControlGUI *wbcg) { gui_file_save(wbcg, wb_control_view(wbcg)); }},
        {"FileSaveAs", "document-save-as", N_("Save _As"), "<control><shift>s",
         N_("Save the current workbook with a different name"),
         needs(gui_file_save_as, [](WorkbookControlGUI *wbcg) { gui_file_save_as(wbcg, wb_control_view(wbcg)); })},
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
         with(dialog_preferences, 0)},
        {"FileClose", "window-close", N_("_Close"), "<control>w", N_("Close this window"),
         [](WorkbookControlGUI *wbcg) { gtk_window_close(wbcg_toplevel(wbcg)); }},
        {"FileQuit", "application-exit", N_("_Quit"), "<control>q", N_("Close all windows"),
         needs(wbcg_close_if_user_permits, quit)},
    }, {}};
}
