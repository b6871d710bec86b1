// Combos of swatches for fill patterns, gradients, line dashes and markers: pixmap combos whose ids are the kinds. The last
// element of three of them is the automatic choice, which has the negative of the kind that it stands for.

#pragma once

#include "office/gradient.h"
#include "office/line_dash.h"
#include "office/marker.h"
#include "office/pattern.h"

typedef struct _GtkWidget GtkWidget;

GtkWidget *ov_pattern_selector(OvColor fore, OvColor back, OvPatternType automatic);
GtkWidget *ov_gradient_selector(OvColor start, OvColor end);
GtkWidget *ov_line_dash_selector(OvLineDashType automatic);
GtkWidget *ov_marker_selector(OvColor outline, OvColor fill, OvMarkerShape automatic);
