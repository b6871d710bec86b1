#include "gui/closing.h"

#include "core/base/text.h"
#include "core/workbook/session.h"
#include "core/workbook/workbook.h"
#include "gui/file_dialogs.h"
#include "office/uri.h"

#include <glib/gi18n-lib.h>

// Asks what to do with unsaved changes. `buttons` are texts with their responses, the default last.
static int ask(WorkbookControlGUI *wbcg, const char *question, const char *explanation,
               const std::vector<std::pair<const char *, int>> &buttons)
{
    GtkWidget *dialog =
        gtk_message_dialog_new(wbcg_toplevel(wbcg), GtkDialogFlags(GTK_DIALOG_MODAL | GTK_DIALOG_DESTROY_WITH_PARENT),
                               GTK_MESSAGE_WARNING, GTK_BUTTONS_NONE, "%s", question);
    gtk_message_dialog_format_secondary_text(GTK_MESSAGE_DIALOG(dialog), "%s", explanation);
    for (const auto &[text, response] : buttons)
        gtk_dialog_add_button(GTK_DIALOG(dialog), text, response);
    gtk_dialog_set_default_response(GTK_DIALOG(dialog), buttons.back().second);
    const int answer = gtk_dialog_run(GTK_DIALOG(dialog));
    gtk_widget_destroy(dialog);
    return answer;
}

bool wbcg_close_control(WorkbookControlGUI *wbcg)
{
    Workbook *wb = wbcg->wb_view->wb;
    if (!workbook_is_dirty(wb) || wb->wb_views.size() > 1 || wbcg->wb_view->controls.size() > 1)
        return false;
    const auto name = ov_basename_from_uri(workbook_get_uri(wb));
    const std::string question =
        text_printf(_("Save changes to workbook '%s' before closing?"), name ? name->c_str() : workbook_get_uri(wb));
    switch (ask(
        wbcg, question.c_str(), _("If you do not save, changes may be discarded."),
        {{_("Discard"), GTK_RESPONSE_NO}, {_("Don't close"), GTK_RESPONSE_CANCEL}, {_("_Save"), GTK_RESPONSE_YES}})) {
    case GTK_RESPONSE_YES:
        return !gui_file_save(wbcg, wbcg->wb_view);
    case GTK_RESPONSE_NO:
        return false;
    default:
        return true;
    }
}

// ---- The desktop's session

static SessionAnswer ask_at_logout(WorkbookControl *wbc, const char *question, const char *explanation, bool offer_none)
{
    std::vector<std::pair<const char *, int>> buttons = {{_("Do not save any"), SESSION_DO_NOT_SAVE_ANY},
                                                         {_("Do not save"), SESSION_DO_NOT_SAVE},
                                                         {_("Do not log out"), SESSION_DO_NOT_LOG_OUT},
                                                         {_("_Save"), SESSION_SAVE}};
    if (!offer_none)
        buttons.erase(buttons.begin());
    gtk_window_stick(wbcg_toplevel(WORKBOOK_CONTROL_GUI(wbc))); // the question must be seen on every desktop
    const int answer = ask(WORKBOOK_CONTROL_GUI(wbc), question, explanation, buttons);
    gtk_window_unstick(wbcg_toplevel(WORKBOOK_CONTROL_GUI(wbc)));
    return answer < 0 ? SESSION_DO_NOT_LOG_OUT : SessionAnswer(answer);
}

void workbook_control_gui_init()
{
    qdl_session_set_windows({
        [](const WorkbookControl *wbc) { return IS_WORKBOOK_CONTROL_GUI(wbc); },
        [](WorkbookControl *wbc) { wb_view_edit_line_set(wbc->wb_view, wbc); },
        ask_at_logout,
        [](WorkbookControl *wbc) { return gui_file_save(WORKBOOK_CONTROL_GUI(wbc), wbc->wb_view); },
    });
}
