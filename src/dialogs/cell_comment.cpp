#include "core/command/cmd_object.h"
#include "core/sheet/cell.h"
#include "core/sheet/comment.h"
#include "core/sheet/sheet.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/fields.h"

namespace
{

struct CommentDialog : WindowDialog {
    CellPos pos = {};

    void accept();
};

} // namespace

void CommentDialog::accept()
{
    if (refused(
            cmd_set_comment(wbcg, sheet, &pos, quadrel_textview_get_text(GTK_TEXT_VIEW(widget("textview"))).c_str())))
        return; // it stays open, with its text
    close();
}

void dialog_cell_comment(WorkbookControlGUI *wbcg, Sheet *sheet, const CellPos *pos)
{
    g_return_if_fail(sheet != nullptr);
    g_return_if_fail(pos != nullptr);
    auto *dialog = window_dialog_new<CommentDialog>(
        wbcg, {"cell-comment-dialog", "cell-comment.ui", "comment_dialog", "sect-data-comment"});
    if (!dialog)
        return;
    dialog->ends_with(sheet);
    dialog->pos = *pos;
    GtkWidget *text = dialog->widget("textview");
    if (const auto *comment = static_cast<QdlComment *>(cell_has_comment_pos(sheet, pos))) {
        quadrel_textview_set_text(GTK_TEXT_VIEW(text), cell_comment_text_get(comment));
        GtkTextBuffer *buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(text));
        GtkTextIter start;
        gtk_text_buffer_get_start_iter(buffer, &start);
        gtk_text_buffer_place_cursor(buffer, &start);
    }
    dialog->clicked<&CommentDialog::accept>("ok_button");
    dialog->show();
    gtk_widget_grab_focus(text);
}
