// Starts the builder of description files: mokar [file]

#include "base/toolkit_start.h"
#include "builder/main_window.h"

#include <libintl.h>

int main(int argc, char **argv)
{
    bindtextdomain("dabri", "/usr/share/locale");
    bind_textdomain_codeset("dabri", "UTF-8");
    textdomain("dabri");
    if (!start_toolkit(&argc, &argv)) {
        g_printerr("mokar needs a display.\n");
        return 1;
    }
    // The labels are overwritten in place, so the text domain has to be set by now.
    for (auto *words : {&view_kinds, &field_types, &data_formats})
        for (vocabulary &word : *words)
            word.label = translated(word.label);

    gtk_window_set_default_icon_name("mokar");
    gtk_widget_show_all(main_window_new());
    // Comes after main_window_new(), which puts an empty description in place and would discard
    // one opened earlier.
    if (argc > 1)
        open_file(argv[1]);
    gtk_main();
}
