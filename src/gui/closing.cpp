#include "gui/closing.h"

#include "core/base/text.h"
#include "core/workbook/application.h"
#include "core/workbook/session.h"
#include "core/workbook/workbook.h"
#include "gui/chart_guru.h"
#include "gui/file_dialogs.h"
#include "office/uri.h"
#include "widgets/dialog.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

namespace
{
struct Answer {
    const char *text, *icon;
    int response; // below 0
};
} // namespace

// Asks what to do with unsaved changes. The last answer is what Enter does.
static int ask(WorkbookControlGUI *wbcg, const char *question, const char *explanation,
               const std::vector<Answer> &answers)
{
    GtkDialog *dialog = GTK_DIALOG(quadrel_message_dialog_new(wbcg_toplevel(wbcg), GTK_DIALOG_DESTROY_WITH_PARENT,
                                                              GTK_MESSAGE_WARNING, question, explanation));
    atk_object_set_role(gtk_widget_get_accessible(GTK_WIDGET(dialog)), ATK_ROLE_ALERT);
    for (const auto &[text, icon, response] : answers)
        quadrel_dialog_add_button(dialog, text, icon, response);
    gtk_dialog_set_default_response(dialog, answers.back().response);
    return quadrel_dialog_run(wbcg_toplevel(wbcg), dialog);
}

// ---- Closing

enum { RESPONSE_SAVE_ALL = -1000, RESPONSE_DISCARD_ALL = -1001 };

// What becomes of the changes; the workbook is clean afterwards unless it is kept.
static CloseResult ask_about_changes(WorkbookControlGUI *wbcg, WorkbookView *wbv, bool exiting)
{
    Workbook *wb = wbv->wb;
    const auto name = ov_basename_from_uri(workbook_get_uri(wb));
    const std::string question = name ? text_printf(_("Save changes to workbook '%s' before closing?"), name->c_str())
                                      : _("Save changes to workbook before closing?");
    const bool several = exiting && qdl_app_workbook_list().size() > 1;
    std::vector<Answer> answers;
    if (several)
        answers.push_back({_("Discard all"), "gtk-delete", RESPONSE_DISCARD_ALL});
    answers.push_back({_("Discard"), "gtk-delete", GTK_RESPONSE_NO});
    if (several)
        answers.push_back({_("Save all"), "gtk-save", RESPONSE_SAVE_ALL});
    answers.push_back({exiting ? _("Don't quit") : _("Don't close"), "gtk-cancel", GTK_RESPONSE_CANCEL});
    answers.push_back({_("_Save"), "gtk-save", GTK_RESPONSE_YES});

    while (workbook_is_dirty(wb)) {
        const int answer =
            ask(wbcg, question.c_str(), _("If you close without saving, changes will be discarded."), answers);
        switch (answer) {
        case RESPONSE_SAVE_ALL:
        case GTK_RESPONSE_YES:
            if (gui_file_save(wbcg, wbv))
                return answer == RESPONSE_SAVE_ALL ? CLOSE_SAVE_ALL : CLOSE_DONE;
            break;
        case RESPONSE_DISCARD_ALL:
        case GTK_RESPONSE_NO:
            workbook_set_dirty(wb, false);
            return answer == RESPONSE_DISCARD_ALL ? CLOSE_DISCARD_ALL : CLOSE_DONE;
        default:
            return CLOSE_KEPT;
        }
    }
    return CLOSE_DONE;
}

CloseResult wbcg_close_if_user_permits(WorkbookControlGUI *wbcg, WorkbookView *wbv, bool close_clean, bool exiting,
                                       bool ask_user)
{
    static bool is_asking = false; // one question at a time, whatever window it is about
    Workbook *wb = wbv->wb;
    g_return_val_if_fail(IS_WORKBOOK(wb), CLOSE_KEPT);
    if (!close_clean && !workbook_is_dirty(wb))
        return CLOSE_WAS_CLEAN;
    if (is_asking)
        return CLOSE_KEPT;
    is_asking = true;
    const CloseResult result = !ask_user && workbook_is_dirty(wb) && gui_file_save(wbcg, wbv)
                                   ? CLOSE_SAVE_ALL
                                   : ask_about_changes(wbcg, wbv, exiting);
    is_asking = false;
    if (result != CLOSE_KEPT)
        workbook_unref(wb);
    return result;
}

bool wbcg_close_control(WorkbookControlGUI *wbcg)
{
    const WorkbookView *wbv = wbcg->wb_view;
    g_return_val_if_fail(IS_WORKBOOK_VIEW(wbv), true);
    g_return_val_if_fail(!wbv->controls.empty(), true);
    if (!wbcg_edit_finish(wbcg, WBC_EDIT_ACCEPT))
        return true;
    if (reinterpret_cast<GObject *>(wbcg)->ref_count > 1) // something is still at work for this window
        return true;
    if (wbv->controls.size() > 1 || wbv->wb->wb_views.size() > 1)
        return false; // the workbook stays
    return wbcg_close_if_user_permits(wbcg, wbcg->wb_view, true, false, true) == CLOSE_KEPT;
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
void wbcg_quit(WorkbookControlGUI *wbcg)
{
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

// ---- Values that validation refuses

ValidationStatus wbcg_validation_msg(WorkbookControl *wbc, ValidationStyle style, const char *title, const char *msg)
{
    static const struct {
        GtkMessageType type;
        const char *first, *second; // the second is the default
        ValidationStatus otherwise, at_second;
        // clang-format off
    } kinds[] = {
        {GTK_MESSAGE_ERROR, N_("_Re-Edit"), N_("_Discard"), VALIDATION_STATUS_INVALID_EDIT, VALIDATION_STATUS_INVALID_DISCARD},
        {GTK_MESSAGE_WARNING, N_("_Accept"), N_("_Discard"), VALIDATION_STATUS_VALID, VALIDATION_STATUS_INVALID_DISCARD},
        {GTK_MESSAGE_INFO, N_("_OK"), nullptr, VALIDATION_STATUS_VALID, VALIDATION_STATUS_VALID},
        {GTK_MESSAGE_ERROR, N_("_Re-Edit"), N_("_Accept"), VALIDATION_STATUS_INVALID_EDIT, VALIDATION_STATUS_VALID},
    };
    // clang-format on
    g_return_val_if_fail(style >= VALIDATION_STYLE_STOP && style <= VALIDATION_STYLE_PARSE_ERROR,
                         VALIDATION_STATUS_INVALID_DISCARD);
    const auto &kind = kinds[style - VALIDATION_STYLE_STOP];
    GtkWindow *window = wbcg_toplevel(WORKBOOK_CONTROL_GUI(wbc));
    GtkWidget *dialog = quadrel_message_dialog_new(window, GTK_DIALOG_DESTROY_WITH_PARENT, kind.type, nullptr, msg);
    gtk_dialog_add_button(GTK_DIALOG(dialog), _(kind.first), GTK_RESPONSE_YES);
    if (kind.second)
        gtk_dialog_add_button(GTK_DIALOG(dialog), _(kind.second), GTK_RESPONSE_NO);
    gtk_dialog_set_default_response(GTK_DIALOG(dialog), kind.second ? GTK_RESPONSE_NO : GTK_RESPONSE_YES);
    if (title)
        gtk_window_set_title(GTK_WINDOW(dialog), title);
    return quadrel_dialog_run(window, GTK_DIALOG(dialog)) == GTK_RESPONSE_NO ? kind.at_second : kind.otherwise;
}

// ---- The desktop's session

static SessionAnswer ask_at_logout(WorkbookControl *wbc, const char *question, const char *explanation, bool offer_none)
{
    // Responses of 0 and above would keep the dialog open.
    const auto response = [](SessionAnswer answer) { return -1000 - answer; };
    std::vector<Answer> answers = {{_("Do not save any"), "gtk-delete", response(SESSION_DO_NOT_SAVE_ANY)},
                                   {_("Do not save"), "gtk-delete", response(SESSION_DO_NOT_SAVE)},
                                   {_("Do not log out"), "gtk-cancel", response(SESSION_DO_NOT_LOG_OUT)},
                                   {_("_Save"), "gtk-save", response(SESSION_SAVE)}};
    if (!offer_none)
        answers.erase(answers.begin());
    GtkWindow *window = wbcg_toplevel(WORKBOOK_CONTROL_GUI(wbc));
    gtk_window_stick(window); // the question must be seen on every desktop
    const int answer = ask(WORKBOOK_CONTROL_GUI(wbc), question, explanation, answers);
    gtk_window_unstick(window);
    return answer > -1000 ? SESSION_DO_NOT_LOG_OUT : SessionAnswer(-1000 - answer);
}

void workbook_control_gui_init()
{
    chart_guru_init();
    qdl_session_set_windows({
        [](const WorkbookControl *wbc) { return IS_WORKBOOK_CONTROL_GUI(wbc); },
        [](WorkbookControl *wbc) { wb_view_edit_line_set(wbc->wb_view, wbc); },
        ask_at_logout,
        [](WorkbookControl *wbc) { return gui_file_save(WORKBOOK_CONTROL_GUI(wbc), wbc->wb_view); },
    });
}
