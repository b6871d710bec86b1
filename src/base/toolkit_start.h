// How every program with windows starts GTK: one call at its beginning, in place of gtk_init. A header alone, so that the ground
// links no toolkit.

#pragma once

#include <gtk/gtk.h>

// False when there is no display.
//
// GTK waits a quarter of a second before a button that a key pressed counts as clicked, and what is typed meanwhile goes into
// the dialog that should be gone. Here it counts at once.
inline bool start_toolkit(int *argc = nullptr, char ***argv = nullptr)
{
    if (!gtk_init_check(argc, argv))
        return false;
    static const bool buttons_answer_at_once = [] {
        static constexpr auto activated = +[](GtkButton *button) {
            if (gtk_widget_get_realized(GTK_WIDGET(button)))
                gtk_button_clicked(button);
        };
        g_type_class_ref(GTK_TYPE_BUTTON); // brings its signals, and stays
        g_signal_override_class_handler("activate", GTK_TYPE_BUTTON, G_CALLBACK(activated));
        return true;
    }();
    return buttons_answer_at_once;
}
