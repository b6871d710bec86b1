// padrow-setup: chooses the launchers of the button box.

#include "panel/setup/chooser.h"
#include "panel/tvl/application.h"

// Runs the chooser dialog as the whole program: its destruction ends the main loop, and without an
// X display the exit status is 1.
int main(int argc, char **argv)
{
    if (!tvl_application_init(&argc, &argv))
        return 1;
    gtk_window_set_default_icon_name("padrow-setup");
    GtkWidget *dialog = launcher_chooser_new();
    g_signal_connect(dialog, "destroy", G_CALLBACK(gtk_main_quit), nullptr);
    gtk_widget_show_all(dialog);
    gtk_main();
    return 0;
}
