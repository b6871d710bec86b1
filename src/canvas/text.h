// A block of text at a point. It keeps its size in pixels when the canvas zooms; its point, its clip and the width at
// which it wraps follow the zoom.
//
// Properties:
// - "text" or "markup"; "attributes" (PangoAttrList) on top of it;
// - "x", "y" and "anchor", which point of the text stands there; "x_offset", "y_offset"; "justification";
// - "wrap_width", 0 for lines of any length; "clip" with "clip_width" and "clip_height", a rectangle at the same point;
// - "font", "font_desc", or single fields: "family", "style", "variant", "weight", "stretch", "size" (in Pango units),
//   "size_points". What isn't set is as in the canvas's style. Writing FALSE to "family_set" and so on unsets a field;
// - "underline", "strikethrough", "rise", "scale", each switched by "underline_set" and so on;
// - "fill_color", "fill_color_gdk", "fill_color_rgba", "fill_stipple";
// - "text_width", "text_height": its size in units, to be read.

#pragma once

#include "canvas/geometry.h"
#include "canvas/item.h"
#include "canvas/paint.h"

#include <optional>
#include <string>

// An attribute of the whole text.
template <class T>
struct TextAttribute {
    T value = {};
    bool set = false;
};

struct OvCanvasTextFields {
    std::optional<std::string> text;                        // without markup
    Owned<PangoAttrList, pango_attr_list_unref> attributes; // may be null
    // What it sets goes over the font of the canvas's style.
    Owned<PangoFontDescription, pango_font_description_free> font{pango_font_description_new()};
    TextAttribute<PangoUnderline> underline;
    TextAttribute<bool> strikethrough;
    TextAttribute<int> rise; // Pango units
    TextAttribute<double> scale;
    Brush fill;
    double x = 0, y = 0, x_offset = 0, y_offset = 0;
    double clip_width = 0, clip_height = 0, wrap_width = 0;
    bool clip = false;
    GtkAnchorType anchor = GTK_ANCHOR_CENTER;
    GtkJustification justification = GTK_JUSTIFY_LEFT;

    Ref<PangoLayout> layout; // made when first needed
    bool layout_outdated = true;
    int cx = 0, cy = 0; // where it is drawn, since the last update
    GdkRectangle clip_place = {};
};
struct OvCanvasText : OvCanvasItem, OvCanvasTextFields {};
struct OvCanvasTextClass : OvCanvasItemClass {};
GType ov_canvas_text_get_type();
