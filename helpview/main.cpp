// helpview [page]: shows the palmtop's help.

#include "base/toolkit_start.h"
#include "helpview/viewer.h"

int main(int argc, char **argv)
{
    if (!start_toolkit(&argc, &argv)) {
        g_printerr("helpview needs a display.\n");
        return 1;
    }
    const std::string page = first_page(argc, argv);
    g_printerr("url = %s\n", page.c_str());

    gtk_window_set_default_icon_name("helpview");
    // The viewer lives in this frame and so outlasts the main loop; destroying its window ends
    // that loop and lets the program return 0.
    Viewer viewer;
    viewer_open(viewer, page);
    g_signal_connect(viewer.window, "destroy", G_CALLBACK(gtk_main_quit), nullptr);
    gtk_main();
    return 0;
}
