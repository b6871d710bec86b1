#include "gui/file_dialogs.h"

#include "core/file/open_save.h"
#include "core/workbook/workbook.h"
#include "office/uri.h"

#include <glib/gi18n-lib.h>

bool gui_file_save(WorkbookControlGUI *wbcg, WorkbookView *wbv)
{
    const Workbook *wb = wbv->wb;
    if (wb->file_format_level == FILE_FL_AUTO)
        return wb_view_save(wbv, QDL_CMD_CONTEXT(wbcg));
    GtkWidget *chooser =
        gtk_file_chooser_dialog_new(_("Save the workbook"), wbcg_toplevel(wbcg), GTK_FILE_CHOOSER_ACTION_SAVE,
                                    _("_Cancel"), GTK_RESPONSE_CANCEL, _("_Save"), GTK_RESPONSE_ACCEPT, nullptr);
    gtk_file_chooser_set_do_overwrite_confirmation(GTK_FILE_CHOOSER(chooser), true);
    if (const auto name = ov_basename_from_uri(workbook_get_uri(wb)))
        gtk_file_chooser_set_current_name(GTK_FILE_CHOOSER(chooser), name->c_str());
    const bool accepted = gtk_dialog_run(GTK_DIALOG(chooser)) == GTK_RESPONSE_ACCEPT;
    const OwnedText uri(gtk_file_chooser_get_uri(GTK_FILE_CHOOSER(chooser)));
    gtk_widget_destroy(chooser);
    return accepted && uri && wb_view_save_as(wbv, qdl_file_saver_get_default(), uri.get(), QDL_CMD_CONTEXT(wbcg));
}
