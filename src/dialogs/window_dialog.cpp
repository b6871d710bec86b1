/*
 * Gives dialogs over a main window a common life. window_dialog_load builds the window from its
 * layout and ties the record to it: destroying the window, by a button, by close() or from
 * outside, deletes the record, and the destructor then frees the edit line. show() claims that
 * line when the dialog takes ranges, and ends_with() closes the dialog when its sheet goes.
 */
#include "dialogs/window_dialog.h"

#include "core/workbook/workbook.h"
#include "gui/range_selection.h"
#include "gui/sheet_tabs.h"
#include "widgets/dialog.h"

#include <algorithm>

bool window_dialog_load(WindowDialog *dialog, WorkbookControlGUI *wbcg, const WindowDialogKind &kind)
{
    g_return_val_if_fail(wbcg != nullptr, false);
    if (kind.key && (quadrel_dialog_raise_if_exists(wbcg_toplevel(wbcg), kind.key) ||
                     (kind.takes_ranges && wbcg_edit_get_guru(wbcg))))
        return false;
    Ref<GtkBuilder> layout = qdl_glade_xml_new(QDL_CMD_CONTEXT(wbcg), kind.layout, nullptr, nullptr);
    if (!layout)
        return false;
    GtkWidget *window = layout_widget(layout.get(), kind.window);
    g_return_val_if_fail(GTK_IS_WINDOW(window), false);
    // As long as dialog->dialog is null, the destructor of a refused record doesn't touch the edit
    // line, so it is set only once nothing can fail.
    dialog->wbcg = wbcg;
    dialog->layout = std::move(layout);
    dialog->dialog = window;
    dialog->takes_ranges = kind.takes_ranges;
    for (const char *id : {"cancel_button", "close_button"})
        if (GtkWidget *button = layout_widget(dialog->layout.get(), id))
            g_signal_connect_swapped(button, "clicked", G_CALLBACK(gtk_widget_destroy), window);
    if (GtkWidget *help = kind.help ? layout_widget(dialog->layout.get(), "help_button") : nullptr)
        quadrel_init_help_button(help, kind.help);
    if (kind.key)
        quadrel_keyed_dialog(wbcg_toplevel(wbcg), GTK_WINDOW(window), kind.key);
    else
        quadrel_non_modal_dialog(wbcg_toplevel(wbcg), GTK_WINDOW(window));
    // From here the window owns the record. On false, window_dialog_new deletes the record itself,
    // so no failing step may follow this one.
    g_signal_connect_swapped(window, "destroy", G_CALLBACK(+[](WindowDialog *dialog) { delete dialog; }), dialog);
    return true;
}

WindowDialog::~WindowDialog()
{
    // guru_close detaches before it destroys, so then nothing is left to do here.
    if (dialog && wbcg_edit_get_guru(wbcg) == dialog) {
        wbcg_edit_detach_guru(wbcg);
        wbcg_stay_on_page(wbcg);
    }
}

void WindowDialog::show()
{
    // Of several open dialogs of one kind, the first takes the line and later ones go without.
    if (takes_ranges && !wbcg_edit_get_guru(wbcg))
        wbcg_edit_attach_guru(wbcg, dialog);
    gtk_widget_show_all(gtk_bin_get_child(GTK_BIN(dialog)));
    gtk_widget_show(dialog);
}

void WindowDialog::close()
{
    gtk_widget_destroy(dialog);
}

void WindowDialog::set_shown(const char *id, bool shown) const
{
    GtkWidget *part = widget(id);
    // gtk_widget_show_all passes over a widget that has this flag, so it is off while the part is
    // shown.
    gtk_widget_set_no_show_all(part, false);
    shown ? gtk_widget_show_all(part) : gtk_widget_hide(part);
    gtk_widget_set_no_show_all(part, true); // showing the dialog leaves it as it is
}

GtkWidget *WindowDialog::widget(const char *id) const
{
    GtkWidget *found = layout_widget(layout.get(), id);
    if (!found)
        g_error("A dialog lacks \"%s\".", id);
    return found;
}

void WindowDialog::ends_with(Sheet *its_sheet)
{
    sheet = its_sheet;
    Workbook *wb = wb_control_workbook(wbcg);
    // A sheet that only changed its place is still found, and the dialog stays.
    static constexpr auto deleted = +[](Workbook *wb, WindowDialog *self) {
        if (std::ranges::find(wb->sheets, self->sheet) == wb->sheets.end())
            self->close();
    };
    // Commands that take sheets away tell of the new order alone.
    sheet_watch[0] = Connection(wb, "sheet_deleted", G_CALLBACK(deleted), this);
    sheet_watch[1] = Connection(wb, "sheet_order_changed", G_CALLBACK(deleted), this);
}

void WindowDialog::return_to_sheet() const
{
    if (wbcg->rangesel) // what was picked stays in its field
        scg_rangesel_stop(wbcg->rangesel, false);
    wb_view_sheet_focus(wbcg->wb_view, sheet);
    wb_control_sheet_focus(wbcg, sheet); // while cells are picked, the page turns alone
}
