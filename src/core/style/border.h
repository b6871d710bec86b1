// Borders of cells: shared records of a line type and a colour. border_draw.h draws them.

#pragma once

#include "core/format/style_color.h"

#include <cairo.h>

enum StyleBorderType {
    STYLE_BORDER_NONE,
    STYLE_BORDER_THIN,
    STYLE_BORDER_MEDIUM,
    STYLE_BORDER_DASHED,
    STYLE_BORDER_DOTTED,
    STYLE_BORDER_THICK,
    STYLE_BORDER_DOUBLE,
    STYLE_BORDER_HAIR,
    STYLE_BORDER_MEDIUM_DASH,
    STYLE_BORDER_DASH_DOT,
    STYLE_BORDER_MEDIUM_DASH_DOT,
    STYLE_BORDER_DASH_DOT_DOT,
    STYLE_BORDER_MEDIUM_DASH_DOT_DOT,
    STYLE_BORDER_SLANTED_DASH_DOT,
    STYLE_BORDER_INCONSISTENT,
    STYLE_BORDER_MAX
};

// The first six follow the order of the border elements of a style.
enum StyleBorderLocation {
    STYLE_BORDER_TOP,
    STYLE_BORDER_BOTTOM,
    STYLE_BORDER_LEFT,
    STYLE_BORDER_RIGHT,
    STYLE_BORDER_REV_DIAG,
    STYLE_BORDER_DIAG,
    STYLE_BORDER_HORIZ, // inside a range
    STYLE_BORDER_VERT,
    STYLE_BORDER_EDGE_MAX
};

enum StyleBorderOrientation { STYLE_BORDER_HORIZONTAL, STYLE_BORDER_VERTICAL, STYLE_BORDER_DIAGONAL };

struct StyleBorder {
    StyleBorderType line_type;
    StyleColor *color;            // a reference
    int begin_margin, end_margin; // pixels to each side of its place
    int width;
    int ref_count;
};

// A reference; takes over the colour's.
StyleBorder *style_border_fetch(StyleBorderType line_type, StyleColor *color, StyleBorderOrientation orientation);
StyleBorder *style_border_none();                    // the grid line's; borrowed
void style_border_none_set_color(StyleColor *color); // takes over the reference
StyleBorder *style_border_ref(StyleBorder *border);
void style_border_unref(StyleBorder *border);
using OwnedBorder = Owned<StyleBorder, style_border_unref>;

int style_border_get_width(StyleBorderType line_type);
void style_border_set_gc_dash(cairo_t *cr, StyleBorderType line_type); // the width and dashes of the next lines
bool style_border_visible_in_blank(const StyleBorder *border);
StyleBorderOrientation style_border_get_orientation(StyleBorderLocation location);
