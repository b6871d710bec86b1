/*
 * Asks the user what to do with a refused entry and turns the answer into a validation status. One
 * table row per style gives the icon, the button texts and both results, so a new style needs a
 * row there and a wider range check.
 */
#include "gui/validation_message.h"

#include "gui/workbook_control_gui.h"
#include "widgets/dialog.h"

#include <glib/gi18n-lib.h>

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
    // Styles count from VALIDATION_STYLE_STOP, so the rows must keep the enum's order.
    const auto &kind = kinds[style - VALIDATION_STYLE_STOP];
    GtkWindow *window = wbcg_toplevel(WORKBOOK_CONTROL_GUI(wbc));
    GtkWidget *dialog = quadrel_message_dialog_new(window, GTK_DIALOG_DESTROY_WITH_PARENT, kind.type, nullptr, msg);
    gtk_dialog_add_button(GTK_DIALOG(dialog), _(kind.first), GTK_RESPONSE_YES);
    if (kind.second)
        gtk_dialog_add_button(GTK_DIALOG(dialog), _(kind.second), GTK_RESPONSE_NO);
    gtk_dialog_set_default_response(GTK_DIALOG(dialog), kind.second ? GTK_RESPONSE_NO : GTK_RESPONSE_YES);
    if (title)
        gtk_window_set_title(GTK_WINDOW(dialog), title);
    // Whatever is not the second button counts as the first: closing a VALIDATION_STYLE_STOP
    // dialog unanswered gives VALIDATION_STATUS_INVALID_EDIT, as "_Re-Edit" does.
    return quadrel_dialog_run(window, GTK_DIALOG(dialog)) == GTK_RESPONSE_NO ? kind.at_second : kind.otherwise;
}
