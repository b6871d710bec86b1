// The property pages of series and of single points.

#pragma once

#include "charts/dataset.h"

GtkWidget *series_editor(OvgObject *obj, OvgDataAllocator *dalloc, QdlCmdContext *cc); // null when it has no plot
GtkWidget *series_element_editor(OvgObject *obj, OvgDataAllocator *dalloc, QdlCmdContext *cc);
