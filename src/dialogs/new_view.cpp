/*
 * Opens another window on the same workbook, on this screen or on a display that people name. The
 * new window shares the present view or gets none handed over, as chosen. The dialog closes only
 * once the screen is known, so a display name that fails can be corrected in place.
 */
#include "dialogs/new_view.h"

#include "base/text.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/fields.h"

#include <glib/gi18n-lib.h>

namespace
{

struct NewViewDialog : WindowDialog {
    void accept();
};

} // namespace

std::string screen_label(int screen, int own_screen, int screen_count)
{
    // A single screen needs no number. With two, screen 1 seen from screen 0 is "Screen 1", and
    // seen from itself "Screen 1 [This screen]".
    if (screen_count == 1)
        return _("This screen");
    return text_printf(screen == own_screen ? _("Screen %d [This screen]") : _("Screen %d"), screen);
}

void NewViewDialog::accept()
{
    GdkScreen *screen = gtk_window_get_screen(wbcg_toplevel(wbcg));
    if (is_active("location_elsewhere")) {
        GdkDisplay *display = gdk_display_open(text("location_display_name"));
        if (!display) {
            field_complain(
                widget("location_display_name"),
                text_printf(_("Display \"%s\" could not be opened."), text("location_display_name")).c_str());
            return;
        }
        screen = gdk_display_get_default_screen(display);
    }
    // The choice and the window are read before close(), after which no member is used.
    const bool shared = is_active("view_shared");
    WorkbookControlGUI *window = wbcg;
    close();
    WorkbookControl *added =
        wb_control_wrapper_new(window, shared ? wb_control_view(window) : nullptr, wb_control_workbook(window), screen);
    // Only a control with a window of its own has toolbars to match.
    if (IS_WORKBOOK_CONTROL_GUI(added))
        wbcg_copy_toolbar_visibility(WORKBOOK_CONTROL_GUI(added), window);
}

void dialog_new_view(WorkbookControlGUI *wbcg)
{
    auto *dialog =
        window_dialog_new<NewViewDialog>(wbcg, {"view-dialog", "view.ui", "View", "sect-worksheets-viewing"});
    if (!dialog)
        return;
    auto *elsewhere = GTK_RADIO_BUTTON(dialog->widget("location_elsewhere"));
    // A display has one screen.
    GtkWidget *here = gtk_radio_button_new_with_label_from_widget(elsewhere, screen_label(0, 0, 1).c_str());
    gtk_box_pack_start(GTK_BOX(dialog->widget("location_screens_vbox")), here, true, true, 0);
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(here), true);
    qdl_link_button_and_entry(GTK_TOGGLE_BUTTON(elsewhere), dialog->widget("location_display_name"));
    dialog->clicked<&NewViewDialog::accept>("ok_button");
    dialog->show();
    gtk_widget_grab_focus(here);
}
