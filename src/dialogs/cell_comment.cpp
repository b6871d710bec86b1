/*
 * Writes or edits the comment of one cell in a window that stays open while the sheet may change.
 * The text view is filled from the comment already there, if any, and the cell is followed when it
 * moves. Accepting asks where the cell is now, stores the text there by a command and closes only
 * when that was not refused.
 */
#include "core/command/cmd_comment.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/sheet/cell.h"
#include "core/sheet/comment.h"
#include "core/sheet/followed_range.h"
#include "core/sheet/sheet.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/fields.h"
#include "widgets/unaccepted.h"

#include <glib/gi18n-lib.h>

namespace
{

struct CommentDialog : WindowDialog {
    std::unique_ptr<FollowedRange> cell; // rows may come in above it while the dialog is open

    void accept();
};

} // namespace

void CommentDialog::accept()
{
    // The cell may have moved to another sheet of the same workbook, hence place->sheet below. One
    // that now lies in another workbook is refused like a deleted one.
    const auto place = cell->get();
    if (!place || place->sheet->workbook != wb_control_workbook(wbcg))
        return qdl_cmd_context_refuse(
            QDL_CMD_CONTEXT(wbcg),
            _("The cell of this comment was deleted, overwritten or moved away in another window.\n\n"
              "Undo that to get it back, or copy the text and press Cancel."));
    if (refused(cmd_set_comment(wbcg, place->sheet, &place->range.start,
                                quadrel_textview_get_text(GTK_TEXT_VIEW(widget("textview"))).c_str())))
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
    // The position is copied into the range, so `pos` need only live through this call.
    dialog->cell = std::make_unique<FollowedRange>(sheet, Range{*pos, *pos});
    GtkWidget *text = dialog->widget("textview");
    // Without a comment the view is not filled, and accept() then gives the cell its first one.
    if (const auto *comment = static_cast<QdlComment *>(cell_has_comment_pos(sheet, pos))) {
        quadrel_textview_set_text(GTK_TEXT_VIEW(text), cell_comment_text_get(comment));
        GtkTextBuffer *buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(text));
        GtkTextIter start;
        gtk_text_buffer_get_start_iter(buffer, &start);
        gtk_text_buffer_place_cursor(buffer, &start);
    }
    dialog_guard_text(dialog->window(), GTK_TEXT_VIEW(text));
    dialog->clicked<&CommentDialog::accept>("ok_button");
    dialog->show();
    gtk_widget_grab_focus(text);
}
