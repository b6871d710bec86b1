/*
 * Asks whether something is meant for columns or rows and passes the answer to an action given by
 * the caller. The action runs once, after OK has closed the dialog.
 */
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "gui/cell_editing.h"

namespace
{

struct ColRowDialog : WindowDialog {
    std::function<void(WorkbookControlGUI *wbcg, bool is_cols)> action;

    void accept()
    {
        // The action, the window and the answer are taken out before close(), since the dialog's
        // members must not be relied on afterwards.
        const auto act = std::move(action);
        WorkbookControlGUI *window = wbcg;
        const bool is_cols = is_active("cols");
        close();
        act(window, is_cols);
    }
};

} // namespace

GtkWidget *dialog_col_row(WorkbookControlGUI *wbcg, const char *title,
                          std::function<void(WorkbookControlGUI *wbcg, bool is_cols)> action)
{
    auto *dialog =
        window_dialog_new<ColRowDialog>(wbcg, {"col-row-dialog", "colrow.ui", "dialog", "sect-worksheets-viewing"});
    // Without a dialog the action is dropped unused and the caller gets null.
    if (!dialog)
        return nullptr;
    dialog->action = std::move(action);
    gtk_window_set_title(dialog->window(), title);
    gtk_label_set_text(GTK_LABEL(dialog->widget("frame")), title);
    dialog->clicked<&ColRowDialog::accept>("ok_button");
    gtk_widget_show_all(gtk_dialog_get_content_area(GTK_DIALOG(dialog->dialog)));
    wbcg_edit_attach_guru(wbcg, dialog->dialog);
    return dialog->dialog;
}
