#include "gui/closing.h"

#include "base/text.h"
#include "core/file/open_save.h"
#include "core/formula/past_moves.h"
#include "core/workbook/application.h"
#include "core/workbook/workbook.h"
#include "gui/file_dialogs.h"
#include "gui/grid_objects.h"
#include "gui/keyboard.h"
#include "objects/graph_object.h"
#include "widgets/dialog.h"
#include "widgets/unaccepted.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// ---- The question

namespace
{
// Why windows go, and what is said then. Names of buttons that aren't offered are null.
struct Occasion {
    const char *named_question, *question, *explanation;
    const char *discard_all = nullptr, *discard, *save_all = nullptr, *stay;
    // Then the question is seen on every desktop, and a file that can't be saved keeps the windows.
    bool is_logout = false;
};

enum { RESPONSE_SAVE_ALL = -1000, RESPONSE_DISCARD_ALL = -1001 };
} // namespace

static constexpr Occasion closing = {
    .named_question = N_("Save changes to workbook '%s' before closing?"),
    .question = N_("Save changes to workbook before closing?"),
    .explanation = N_("If you close without saving, changes will be discarded."),
    .discard = N_("Discard"),
    .stay = N_("Don't close"),
};
static constexpr Occasion quitting = {
    .named_question = closing.named_question,
    .question = closing.question,
    .explanation = closing.explanation,
    .discard_all = N_("Discard all"),
    .discard = closing.discard,
    .save_all = N_("Save all"),
    .stay = N_("Don't quit"),
};
static constexpr Occasion logging_out = {
    .named_question = N_("Save changes to workbook '%s' before logging out?"),
    .question = N_("Save changes to workbook before logging out?"),
    .explanation = N_("If you do not save, changes may be discarded."),
    .discard_all = N_("Do not save any"),
    .discard = N_("Do not save"),
    .stay = N_("Do not log out"),
    .is_logout = true,
};

static int ask(WorkbookControlGUI *wbcg, const Workbook *wb, const Occasion &occasion, bool others_follow)
{
    const std::string name = workbook_shown_name(wb);
    const std::string question =
        name.empty() ? _(occasion.question) : text_printf(_(occasion.named_question), name.c_str());
    std::string explanation = _(occasion.explanation);
    if (wb->has_followed) // a person may have changed nothing there
        (explanation += ' ') +=
            _("Some of its formulas follow cells that were moved in another workbook: they will read other cells.");
    if (const std::string follower = past_moves_follower(wb, PLACES_IN_FILE);
        !follower.empty() && past_moves_follower(wb, PLACES_NOW).empty())
        (explanation += ' ') += text_printf(_("'%s' was saved with formulas that follow cells moved here: without "
                                              "these changes they read other cells."),
                                            follower.c_str());
    GtkWindow *window = wbcg_toplevel(wbcg);
    GtkDialog *dialog = GTK_DIALOG(quadrel_message_dialog_new(
        window, GTK_DIALOG_DESTROY_WITH_PARENT, GTK_MESSAGE_WARNING, question.c_str(), explanation.c_str()));
    atk_object_set_role(gtk_widget_get_accessible(GTK_WIDGET(dialog)), ATK_ROLE_ALERT);
    const struct {
        const char *text, *icon;
        int response;
    } answers[] = {
        {others_follow ? occasion.discard_all : nullptr, "gtk-delete", RESPONSE_DISCARD_ALL},
        {occasion.discard, "gtk-delete", GTK_RESPONSE_NO},
        {others_follow ? occasion.save_all : nullptr, "gtk-save", RESPONSE_SAVE_ALL},
        {occasion.stay, "gtk-cancel", GTK_RESPONSE_CANCEL},
        {N_("_Save"), "gtk-save", GTK_RESPONSE_YES},
    };
    for (const auto &[text, icon, response] : answers)
        if (text)
            quadrel_dialog_add_button(dialog, _(text), icon, response);
    gtk_dialog_set_default_response(dialog, GTK_RESPONSE_YES);
    if (occasion.is_logout)
        gtk_window_stick(window);
    const Weak<GtkWidget> asker(wbcg->toplevel);
    const int answer = quadrel_dialog_run(window, dialog);
    if (occasion.is_logout && asker)
        gtk_window_unstick(window);
    return answer;
}

namespace
{
// What goes with the windows of one workbook.
struct Ending {
    Workbook *wb;
    std::vector<WorkbookControlGUI *> windows;
    bool is_shown_elsewhere; // then the workbook stays
    bool is_discarded = false;

    // A dialog over one of them that holds what isn't stored yet; or null.
    GtkWindow *unfinished_dialog() const
    {
        for (const WorkbookControlGUI *wbcg : windows)
            if (GtkWindow *dialog = dialog_with_changes(wbcg_toplevel(wbcg)))
                return dialog;
        return nullptr;
    }
    // The grid on which a new chart waits for its place; or null. Other objects are quickly chosen again.
    SheetControlGUI *with_new_chart() const
    {
        for (const WorkbookControlGUI *wbcg : windows)
            if (SheetControlGUI *scg = wbcg_cur_scg(wbcg); scg && IS_SHEET_OBJECT_GRAPH(scg->new_object.get()))
                return scg;
        return nullptr;
    }
    bool loses_something() const
    {
        return (!is_shown_elsewhere && workbook_is_dirty(wb)) || unfinished_dialog() || with_new_chart();
    }
};
} // namespace

// Does what the dialogs are for. False when one of them stays, having said why.
static bool finish_dialogs(const Ending &ending)
{
    while (GtkWindow *dialog = ending.unfinished_dialog()) {
        dialog_accept(dialog);
        if (ending.unfinished_dialog() == dialog) {
            gtk_window_present(dialog);
            return false;
        }
    }
    while (SheetControlGUI *scg = ending.with_new_chart()) {
        scg_place_new_object(scg);
        if (ending.with_new_chart() == scg)
            return false;
    }
    return true;
}

// Whether what would be lost may go or is saved. `for_all` is the answer that was given for all workbooks, or 0.
static bool may_end(Ending &ending, WorkbookControlGUI *wbcg, const Occasion &occasion, bool others_follow,
                    int &for_all)
{
    while (ending.loses_something()) {
        const int answer = for_all ? for_all : ask(wbcg, ending.wb, occasion, others_follow);
        switch (answer) {
        case RESPONSE_DISCARD_ALL:
            for_all = answer;
            [[fallthrough]];
        case GTK_RESPONSE_NO:
            ending.is_discarded = true;
            return true;
        case RESPONSE_SAVE_ALL:
        case GTK_RESPONSE_YES:
            if (!finish_dialogs(ending))
                return false;
            if (!ending.loses_something())
                return true;
            if (gui_file_save(wbcg, ending.wb->wb_views.front(), SAVE_BEFORE_CLOSING)) {
                for_all = answer == RESPONSE_SAVE_ALL ? answer : 0;
                return true;
            }
            for_all = 0;
            if (occasion.is_logout)
                return false;
            break;
        default:
            return false;
        }
    }
    return true;
}

// Another workbook would find its cells again if it were opened beside this one.
static bool may_leave_reader(const Ending &ending, const WorkbookControlGUI *asker)
{
    const std::string reader = past_moves_follower(ending.wb, PLACES_NOW);
    if (reader.empty() || ending.is_shown_elsewhere ||
        (ending.is_discarded && past_moves_follower(ending.wb, PLACES_IN_FILE).empty()))
        return true;
    const std::string question = text_printf(
        _("'%s' was saved while cells of '%s' stood elsewhere. Unless you open and save it before you close "
          "this workbook, its formulas will read other cells. Close nevertheless?"),
        reader.c_str(), workbook_shown_name(ending.wb).c_str());
    return quadrel_dialog_question_yes_no(wbcg_toplevel(asker ? asker : ending.windows.front()), question.c_str(),
                                          false);
}

// Whether what is being typed in the windows could be stored, and nobody keeps a workbook that goes with them.
static bool all_may_go(const std::vector<WorkbookControlGUI *> &windows, const Occasion &occasion,
                       WorkbookControlGUI *asker)
{
    for (WorkbookControlGUI *wbcg : windows) {
        if (!wbcg_finish_typing(wbcg))
            return false;
        if (G_OBJECT(wbcg)->ref_count > 1) { // something is at work for it: there people see what they wait for
            gtk_window_present(wbcg_toplevel(wbcg));
            return false;
        }
    }

    std::vector<Ending> endings;
    for (WorkbookControlGUI *wbcg : windows) {
        Workbook *wb = wb_control_workbook(wbcg);
        if (const auto known = std::ranges::find(endings, wb, &Ending::wb); known != endings.end()) {
            known->windows.push_back(wbcg);
            continue;
        }
        bool stays = false;
        workbook_each_control(wb, [&](const WorkbookControl *other) {
            stays |= IS_WORKBOOK_CONTROL_GUI(other) && std::ranges::find(windows, other) == windows.end();
        });
        endings.push_back({wb, {wbcg}, stays});
    }
    std::erase_if(endings, [](const Ending &ending) { return ending.is_shown_elsewhere && !ending.loses_something(); });
    int for_all = 0;
    const auto unchanged = std::ranges::stable_partition(endings, &Ending::loses_something);
    for (auto ending = endings.begin(); ending != unchanged.begin(); ++ending)
        if (!may_end(*ending, asker ? asker : ending->windows.front(), occasion, ending + 1 != unchanged.begin(),
                     for_all))
            return false;
    if (!std::ranges::all_of(endings, [&](const Ending &ending) { return may_leave_reader(ending, asker); }))
        return false;
    // Files that were saved before another workbook got its place name that one as it was called before.
    return std::ranges::none_of(endings, [](const Ending &ending) {
        return !ending.is_discarded && gui_file_has_place(ending.wb) && ending.loses_something() &&
               !gui_file_save(ending.windows.front(), ending.wb->wb_views.front(), SAVE_BEFORE_CLOSING);
    });
}

// May these windows go together? `asker` asks the questions; null: a window of the workbook that they are about.
static Outcome may_go(const std::vector<WorkbookControlGUI *> &windows, const Occasion &occasion,
                      WorkbookControlGUI *asker = nullptr)
{
    static bool is_asking = false; // one question at a time, whatever window it is about
    if (is_asking)
        return Outcome::REFUSED;
    is_asking = true;
    const bool may = all_may_go(windows, occasion, asker);
    is_asking = false;
    return done_if(may);
}

Outcome wbcg_close_control(WorkbookControlGUI *wbcg)
{
    return may_go({wbcg}, closing);
}

// ---- All windows

static std::vector<WorkbookControlGUI *> all_windows()
{
    std::vector<WorkbookControlGUI *> windows;
    for (const Workbook *wb : qdl_app_workbook_list())
        workbook_each_control(wb, [&](WorkbookControl *wbc) {
            if (IS_WORKBOOK_CONTROL_GUI(wbc))
                windows.push_back(WORKBOOK_CONTROL_GUI(wbc));
        });
    return windows;
}

// The changes that it was saved with went with a discarded workbook, and it reads again what that one's file has.
static bool is_to_be_saved_again(const Workbook *wb)
{
    return workbook_is_dirty(wb) && gui_file_has_place(wb) && workbook_file_state(wb) == WORKBOOK_FILE_SAME;
}

void wbcg_close_all()
{
    std::vector<WorkbookControlGUI *> windows = all_windows();
    const auto saved = std::ranges::stable_partition(
        windows, [](WorkbookControlGUI *wbcg) { return workbook_is_dirty(wb_control_workbook(wbcg)); });
    for (WorkbookControlGUI *discarded : std::ranges::subrange(windows.begin(), saved.begin()))
        gtk_widget_destroy(discarded->toplevel);
    for (WorkbookControlGUI *wbcg : saved)
        if (!is_to_be_saved_again(wb_control_workbook(wbcg)) || wb_view_save(wbcg->wb_view, QDL_CMD_CONTEXT(wbcg)))
            gtk_widget_destroy(wbcg->toplevel); // else it has said why it stays
}

Outcome wbcg_may_log_out()
{
    return may_go(all_windows(), logging_out);
}

// The workbook that people see is asked about last.
Outcome wbcg_quit(WorkbookControlGUI *wbcg)
{
    std::vector<WorkbookControlGUI *> windows = all_windows();
    std::ranges::stable_partition(windows, [own = wb_control_workbook(wbcg)](WorkbookControlGUI *other) {
        return wb_control_workbook(other) != own;
    });
    const Outcome outcome = may_go(windows, quitting, wbcg);
    if (!refused(outcome))
        wbcg_close_all();
    return outcome;
}
