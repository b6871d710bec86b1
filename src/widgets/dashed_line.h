// A canvas line that looks like one of the lines between cells. A double one must be straight.

#pragma once

#include "canvas/line.h"
#include "core/style/border.h"

struct QuadrelDashedCanvasLineFields {
    StyleBorderType dash_index = STYLE_BORDER_THIN;
};
struct QuadrelDashedCanvasLine : OvCanvasLine, QuadrelDashedCanvasLineFields {};
struct QuadrelDashedCanvasLineClass : OvCanvasLineClass {};
GType quadrel_dashed_canvas_line_get_type();

// Sets the width, too.
void quadrel_dashed_canvas_line_set_dash_index(QuadrelDashedCanvasLine *line, StyleBorderType index);
