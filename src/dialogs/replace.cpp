/*
 * Collects what is to be searched for and replaced into a request, closes the dialog, and then
 * hands the request to the function the caller gave. A second dialog shows a single replacement
 * with its old and new text and returns whether to make it, skip it or stop. The request's query
 * flag is set in the first dialog and can be changed in the second.
 */
#include "dialogs/dialogs.h"
#include "dialogs/search_fields.h"
#include "widgets/dialog.h"
#include "widgets/fields.h"
#include "widgets/screen_fit.h"

#include <glib/gi18n-lib.h>

namespace
{

using ReplaceFunction = void (*)(WorkbookControlGUI *wbcg, SearchReplace &request);

// The function must be set before the OK button can be pressed, as accept calls it without a test.
struct ReplaceDialog : SearchFields {
    ReplaceFunction run = nullptr;

    void accept();
};

} // namespace

void ReplaceDialog::accept()
{
    SearchReplace request;
    request.replace_text = gtk_entry_get_text(GTK_ENTRY(replace_text));
    request.query = is_active("query");
    request.preserve_case = is_active("preserve_case");
    // The number of the chosen button becomes the enumerator as it is, so the names must stand in
    // the order of SearchErrorBehaviour. A negative result, for no choice, becomes 0.
    const int behaviour = quadrel_glade_group_value(
        layout.get(), {"error_fail", "error_skip", "error_query", "error_error", "error_string"});
    request.error_behaviour = SearchErrorBehaviour(std::max(behaviour, 0));
    // On failure the dialog stays open, with everything that was entered.
    if (!read(request, true))
        return;
    // Closing may destroy the dialog, so what is needed afterwards is copied first. From close()
    // on, no member may be touched; the request is a local and lives on.
    WorkbookControlGUI *window = wbcg;
    const ReplaceFunction function = run;
    close();
    function(window, request);
}

void dialog_search_replace(WorkbookControlGUI *wbcg, ReplaceFunction run)
{
    auto *dialog = window_dialog_new<ReplaceDialog>(
        wbcg, {"search-replace-dialog", "search-replace.ui", "search_replace_dialog", "sect-data-modify"});
    if (!dialog)
        return;
    dialog->run = run;
    dialog->make_entries();
    if (!screen_is_wide(dialog->dialog)) { // two groups beside each other are too much there
        // On a narrow screen the first group takes both columns, and the one about errors moves
        // below it, to column 0 of row 2.
        auto *groups = GTK_CONTAINER(dialog->widget("groups"));
        gtk_container_child_set(groups, dialog->widget("where_group"), "width", 2, nullptr);
        gtk_container_child_set(groups, dialog->widget("error_group"), "left-attach", 0, "top-attach", 2, "width", 2,
                                nullptr);
    }
    // This entry isn't in the layout: it is made here and put into column 1 of row 1 of the table.
    dialog->replace_text = gtk_entry_new();
    gtk_grid_attach(GTK_GRID(dialog->widget("search_table")), dialog->replace_text, 1, 1, 1, 1);
    quadrel_editable_enters(dialog->window(), dialog->replace_text);
    dialog->clicked<&ReplaceDialog::accept>("ok_button");
    dialog->show();
    gtk_widget_grab_focus(dialog->search_text);
}

static void add_button(GtkDialog *dialog, const char *text, int response, const char *tip)
{
    gtk_widget_set_tooltip_text(gtk_dialog_add_button(dialog, text, response), tip);
}

// Where two texts that begin alike are shown from, so that their difference is seen: a little before it.
static size_t first_to_show(const char *a, const char *b)
{
    // Counted in bytes, so the difference may lie inside a character: "é" and "è" share their
    // first byte. The first step back then leads to the start of that character.
    size_t difference = 0;
    while (a[difference] && a[difference] == b[difference])
        ++difference;
    const char *place = a + difference;
    constexpr int BEFORE = 12;
    for (int letters = 0; place > a && letters < BEFORE; ++letters)
        place = g_utf8_prev_char(place);
    // Everything before the difference is equal, so the offset fits both texts. With 30 equal
    // ASCII letters it is 18; with 12 or fewer it is 0, and nothing is cut.
    return size_t(place - a);
}

// Returns 0 to replace, 1 to skip this one and -1 to stop. A layout that can't be loaded counts as
// stopping too.
int dialog_search_replace_query(WorkbookControlGUI *wbcg, SearchReplace &request, const char *location,
                                const char *old_text, const char *new_text)
{
    const Ref<GtkBuilder> layout =
        qdl_glade_xml_new(QDL_CMD_CONTEXT(wbcg), "search-replace.ui", "query_dialog", nullptr);
    GtkWidget *window = layout ? layout_widget(layout.get(), "query_dialog") : nullptr;
    if (!window)
        return -1;
    auto *dialog = GTK_DIALOG(window);
    gtk_label_set_text(GTK_LABEL(layout_widget(layout.get(), "qd_location")), location);
    const size_t from = first_to_show(old_text, new_text);
    // Both texts are cut at the same place, with an ellipsis only if something was cut.
    for (const auto &[field, text] : {std::pair("qd_old_text", old_text), std::pair("qd_new_text", new_text)})
        gtk_entry_set_text(GTK_ENTRY(layout_widget(layout.get(), field)),
                           ((from ? "…" : "") + std::string(text + from)).c_str());
    auto *ask = GTK_TOGGLE_BUTTON(layout_widget(layout.get(), "qd_query"));
    gtk_toggle_button_set_active(ask, request.query);
    add_button(dialog, _("_Cancel"), GTK_RESPONSE_CANCEL, _("Perform no more replacements"));
    add_button(dialog, _("_No"), GTK_RESPONSE_NO, _("Do not perform this replacement"));
    add_button(dialog, _("_Yes"), GTK_RESPONSE_YES, _("Perform this replacement"));
    gtk_dialog_set_default_response(dialog, GTK_RESPONSE_YES);
    gtk_widget_grab_focus(gtk_dialog_get_widget_for_response(dialog, GTK_RESPONSE_YES));
    // Follows the check button while the dialog runs, so that the widget needn't be read
    // afterwards, when it may be gone.
    bool asks = request.query;
    g_signal_connect(ask, "toggled",
                     G_CALLBACK(+[](GtkToggleButton *ask, bool *asks) { *asks = gtk_toggle_button_get_active(ask); }),
                     &asks);
    gtk_widget_show_all(window);
    const int response = quadrel_dialog_run(wbcg_toplevel(wbcg), dialog);
    // Anything but Yes and No stops, closing the window included, and leaves the request as it
    // was.
    if (response != GTK_RESPONSE_YES && response != GTK_RESPONSE_NO)
        return -1;
    request.query = asks;
    return response == GTK_RESPONSE_YES ? 0 : 1;
}
