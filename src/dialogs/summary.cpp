/*
 * Lets a person change the title, author and other descriptive items of a workbook in a window
 * that follows the workbook while it is open. refresh() fills the fields at the start and again
 * whenever the summary or the file name changes, but leaves alone what is being edited. apply()
 * compares the fields with the workbook and sends all differences as one command.
 */
#include "core/command/cmd_workbook.h"
#include "core/workbook/summary.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "office/uri.h"
#include "widgets/fields.h"
#include "widgets/unaccepted.h"

#include <algorithm>
#include <map>

namespace
{

struct SummaryDialog : WindowDialog {
    Connection summary_changed, filename_changed;
    // The keys are views of the literals in items, which last as long as the program.
    std::map<std::string_view, std::string> shown; // what the workbook had last, of each item

    GtkTextView *comments() const { return GTK_TEXT_VIEW(widget("comments")); }
    std::string text_of(const char *item) const;
    bool has_changes() const;
    void refresh();
    bool apply(); // true: it failed
    void apply_only() { apply(); }
    void accept();
};

// Each name is both the id of a widget and the name of a summary item, so it has to match in the
// layout and in the workbook.
const char *const items[] = {"title", "author", "category", "keywords", "manager", "company", "comments"};

} // namespace

std::string SummaryDialog::text_of(const char *item) const
{
    GtkWidget *field = widget(item);
    return GTK_IS_TEXT_VIEW(field) ? quadrel_textview_get_text(GTK_TEXT_VIEW(field)) : text(item);
}

// Compares with the workbook as it is now and not with shown, so edits that were applied no longer
// count as changes.
bool SummaryDialog::has_changes() const
{
    const SummaryInfo *summary = workbook_metadata(wb_control_workbook(wbcg));
    return std::ranges::any_of(
        items, [&](const char *item) { return text_of(item) != summary_item_as_text_by_name(item, summary); });
}

// What a person is changing stays.
void SummaryDialog::refresh()
{
    const Workbook *wb = wb_control_workbook(wbcg);
    const char *uri = workbook_get_uri(wb);
    gtk_entry_set_text(GTK_ENTRY(widget("doc_name")), ov_filename_from_uri(uri).value_or(uri).c_str());
    for (const char *item : items) {
        const std::string now = summary_item_as_text_by_name(item, workbook_metadata(wb));
        // Stores the new value and compares the field with the old one; if they differ, the person
        // has edited it. With "A" shown and "C" new, a field with "A" becomes "C", while one with
        // "B" stays. At the first call both sides are empty, so untouched fields are filled.
        if (std::exchange(shown[item], now) != text_of(item))
            continue;
        GtkWidget *field = widget(item);
        if (GTK_IS_TEXT_VIEW(field))
            quadrel_textview_set_text(GTK_TEXT_VIEW(field), now.c_str());
        else
            gtk_entry_set_text(GTK_ENTRY(field), now.c_str());
    }
}

bool SummaryDialog::apply()
{
    const SummaryInfo *summary = workbook_metadata(wb_control_workbook(wbcg));
    std::vector<SummaryItem *> changes;
    for (const char *item : items)
        if (const std::string now = text_of(item); now != summary_item_as_text_by_name(item, summary))
            changes.push_back(summary_item_new_string(item, now.c_str()));
    // Without a difference no command is made, and that counts as success.
    return !changes.empty() && refused(cmd_change_summary(wbcg, std::move(changes)));
}

void SummaryDialog::accept()
{
    // After a failure the window stays open, so that what was typed is not lost.
    if (!apply())
        close();
}

void dialog_summary_update(WorkbookControlGUI *wbcg, bool open)
{
    if (!open)
        return; // one that is open hears of every change
    auto *dialog = window_dialog_new<SummaryDialog>(
        wbcg, {"summary-dialog", "summary.ui", "SummaryInformation", "sect-workbooks-docsummary", false});
    if (!dialog)
        return;
    // Comes before the signals are connected and the window is shown, so the person first sees it
    // filled.
    dialog->refresh();
    // Connected swapped, so the dialog comes first; one function serves both signals, as refresh()
    // reads everything anew.
    static constexpr auto changed = +[](SummaryDialog *dialog) { dialog->refresh(); };
    Workbook *wb = wb_control_workbook(wbcg);
    dialog->summary_changed = Connection(wb, "summary_changed", G_CALLBACK(changed), dialog, G_CONNECT_SWAPPED);
    dialog->filename_changed = Connection(wb, "filename_changed", G_CALLBACK(changed), dialog, G_CONNECT_SWAPPED);
    dialog->clicked<&SummaryDialog::apply_only>("apply_button");
    dialog->clicked<&SummaryDialog::accept>("ok_button");
    dialog_guard(dialog->window(), [dialog] { return dialog->has_changes(); });
    dialog->show();
    gtk_widget_grab_focus(dialog->widget("title"));
}
