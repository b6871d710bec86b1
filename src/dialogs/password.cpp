/*
 * Asks for the password of an encrypted file and waits for the answer. The text is copied into a
 * local string at each change of the entry, and that string is returned when the person chooses
 * Open. Any other answer gives no value, and so does a layout that cannot be loaded.
 */
#include "base/text.h"
#include "dialogs/dialogs.h"
#include "widgets/dialog.h"
#include "widgets/dialog_layout.h"

#include <glib/gi18n-lib.h>

std::optional<std::string> dialog_get_password(GtkWindow *parent, const char *file_name)
{
    const Ref<GtkBuilder> layout = qdl_glade_xml_new(nullptr, "password.ui", nullptr, nullptr);
    if (!layout)
        return {};
    const OwnedText name(g_filename_display_basename(file_name));
    auto *dialog = GTK_DIALOG(layout_widget(layout.get(), "password_dialog"));
    auto *entry = GTK_ENTRY(layout_widget(layout.get(), "password"));
    gtk_label_set_text(GTK_LABEL(layout_widget(layout.get(), "heading")),
                       text_printf(_("%s is encrypted"), name.get()).c_str());
    gtk_dialog_add_buttons(dialog, _("_Cancel"), GTK_RESPONSE_CANCEL, _("_Open"), GTK_RESPONSE_ACCEPT, nullptr);
    gtk_dialog_set_default_response(dialog, GTK_RESPONSE_ACCEPT);
    // Enter in the field then gives the default response, which is Open.
    gtk_entry_set_activates_default(entry, true);

    std::string password; // the entry is gone when the answer is known
    static constexpr auto changed =
        +[](GtkEntry *entry, std::string *password) { *password = gtk_entry_get_text(entry); };
    g_signal_connect(entry, "changed", G_CALLBACK(changed), &password);
    gtk_widget_show_all(GTK_WIDGET(dialog));
    gtk_widget_grab_focus(GTK_WIDGET(entry));
    // No value means that the person gave up. Open with an empty field still returns a value, the
    // empty string, so callers must tell the two apart.
    if (quadrel_dialog_run(parent, dialog) != GTK_RESPONSE_ACCEPT)
        return {};
    return password;
}
