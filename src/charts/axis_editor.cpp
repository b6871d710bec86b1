#include "charts/axis.h"

GtkWidget *axis_editor(OvgObject *, OvgDataAllocator *, QdlCmdContext *)
{
    return nullptr;
}
