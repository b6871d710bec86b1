#include "charts/style_editor.h"

GtkWidget *ovg_styled_object_editor(OvgStyledObject *, QdlCmdContext *, GtkWidget *optional_notebook)
{
    return optional_notebook;
}

void ovg_style_handle_notebook(GtkWidget *, unsigned *) {}
