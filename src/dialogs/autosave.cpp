/*
 * Lets a person set how often a workbook saves itself, and asks yes or no whether a workbook
 * should be saved. Changes in the widgets run through one check that greys out what does not
 * apply, so OK opens only for settings that may be stored. Accepting hands them to the workbook
 * control and closes.
 */
#include "base/text.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "gui/file_dialogs.h"
#include "gui/status_area.h"
#include "office/uri.h"
#include "widgets/dialog.h"
#include "widgets/fields.h"

#include <glib/gi18n-lib.h>

namespace
{

struct AutosaveDialog : WindowDialog {
    void changed();
    void switched();
    void accept();
    GtkEntry *minutes() const { return GTK_ENTRY(widget("minutes")); }
};

} // namespace

void AutosaveDialog::changed()
{
    const bool on = is_active("autosave_on_off");
    int number;
    gtk_widget_set_sensitive(widget("minutes"), on);
    gtk_widget_set_sensitive(widget("prompt_on_off"), on);
    // entry_to_int returns true when the text cannot be used. With autosave off, OK is open
    // whatever the field holds; with it on, 5 passes while 0, -3 and "abc" do not.
    gtk_widget_set_sensitive(widget("ok_button"), !on || (!entry_to_int(minutes(), &number, false) && number > 0));
}

void AutosaveDialog::switched()
{
    int number;
    if (is_active("autosave_on_off") && !entry_to_int(minutes(), &number, false) && number == 0)
        int_to_entry(minutes(), 10); // it is 0 while nothing is saved
    changed();
}

void AutosaveDialog::accept()
{
    // With autosave off the field is not read, so 0 minutes and no prompt are passed on.
    int number = 0;
    const bool on = is_active("autosave_on_off");
    if (on && entry_to_int(minutes(), &number, true))
        return;
    wbcg_autosave_set(wbcg, number, on && is_active("prompt_on_off"));
    close();
}

void dialog_autosave(WorkbookControlGUI *wbcg)
{
    auto *dialog = window_dialog_new<AutosaveDialog>(
        wbcg, {"autosave-setup-dialog", "autosave.ui", "AutoSave", "sect-files-autosave", false});
    if (!dialog)
        return;
    int_to_entry(dialog->minutes(), wbcg->autosave.minutes);
    dialog->set_active("autosave_on_off", wbcg->autosave.enabled);
    dialog->set_active("prompt_on_off", wbcg->autosave.prompt);
    dialog->set_shown("not_yet", !gui_file_has_place(wb_control_workbook(wbcg)));
    // The handlers are connected only after the filling, so the first check has to be called by
    // hand.
    dialog->changed();
    dialog->on<&AutosaveDialog::switched>(dialog->widget("autosave_on_off"), "toggled");
    dialog->on<&AutosaveDialog::changed>(dialog->widget("minutes"), "changed");
    dialog->clicked<&AutosaveDialog::accept>("ok_button");
    dialog->show();
}

bool dialog_autosave_prompt(WorkbookControlGUI *wbcg)
{
    const std::string file = ov_uri_shown(workbook_get_uri(wb_control_workbook(wbcg)));
    return quadrel_dialog_question_yes_no(
        wbcg_toplevel(wbcg), text_printf(_("Do you want to save the workbook %s ?"), file.c_str()).c_str(), true);
}
