// How something is drawn: outline, lines, area, markers and text. Charts and the drawings on sheets use it.
//
// Each part of a style knows what a person chose and what is automatic, which a theme fills in. Styles write and read
// themselves (OvgPersist).

#pragma once

#include "base/flags.h"
#include "base/object.h"
#include "office/font.h"
#include "office/gradient.h"
#include "office/line_dash.h"
#include "office/marker.h"
#include "office/pattern.h"

#include <optional>
#include <string>

enum OvgStylePart : unsigned {
    OVG_STYLE_OUTLINE = 1,
    OVG_STYLE_FILL = 2,
    OVG_STYLE_LINE = 4,
    OVG_STYLE_MARKER = 8,
    OVG_STYLE_FONT = 16,
    OVG_STYLE_ALL = 31
};
FLAG_OPERATORS(OvgStylePart)

enum OvgFillKind { OVG_FILL_STYLE_NONE, OVG_FILL_STYLE_PATTERN, OVG_FILL_STYLE_GRADIENT, OVG_FILL_STYLE_IMAGE };
enum OvgImageFit { OVG_IMAGE_STRETCHED, OVG_IMAGE_TILED, OVG_IMAGE_CENTRED };

struct OvgStyleLine {
    float width = 0; // points; 0: the thinnest that can be drawn, negative: no line
    OvLineDashType dash = OV_LINE_SOLID;
    bool auto_dash = false;
    OvColor color = 0;
    bool auto_color = true;
};
struct OvgStyleFill {
    OvgFillKind type = OVG_FILL_STYLE_PATTERN;
    bool auto_fore = true, auto_back = true;
    OvPattern pattern = {OV_COLOR_BLACK, OV_COLOR_BLACK, OV_PATTERN_SOLID}; // a gradient goes from `back` to `fore`
    OvGradientDirection gradient_dir = OV_GRADIENT_N_TO_S;
    float brightness = -1; // 0 to 100: the gradient's end colour follows from its start; negative: it is stored
    OvgImageFit image_fit = OVG_IMAGE_STRETCHED;
    // Of an image fill, or none: the picture, the file where it was chosen, and what that held, which workbooks keep.
    Ref<GdkPixbuf> image;
    int image_width = 0, image_height = 0; // as the picture is seen: a large one was decoded smaller
    std::optional<std::string> image_file;
    Counted<GBytes, g_bytes_ref, g_bytes_unref> image_contents;
};
struct OvgStyleMarker {
    Ref<OvMarker> marker_object{ov_marker_new()}; // never null; no two styles share one
    bool auto_shape = true, auto_outline = true, auto_fill = true;
};
struct OvgStyleFont {
    OvColor color = OV_COLOR_BLACK;
    Counted<OvFont, ov_font_ref, ov_font_unref> font{ov_font_new_by_index(0)}; // never null
    bool auto_scale = true;
};

struct OvgStyleFields {
    OvgStylePart active_parts = OVG_STYLE_ALL; // that apply to the object; only these are kept and edited
    OvgStylePart palette_exempt_parts = {};    // line and marker: a theme's colours for each series leave them alone
    OvgStyleLine outline, line;
    OvgStyleFill fill;
    OvgStyleMarker marker;
    OvgStyleFont font;
};
struct OvgStyle : GObject, OvgStyleFields {};
struct OvgStyleClass : GObjectClass {};

G_BEGIN_DECLS

GType ovg_style_get_type();
inline bool IS_OVG_STYLE(const void *object)
{
    return object_is_a(object, ovg_style_get_type());
}

OvgStyle *ovg_style_new(); // the caller owns these two
OvgStyle *ovg_style_dup(const OvgStyle *style);
void ovg_style_assign(OvgStyle *dst, const OvgStyle *src);
void ovg_style_apply_theme(OvgStyle *dst, const OvgStyle *src); // only what is automatic in `dst`
void ovg_style_force_auto(OvgStyle *style);

void ovg_style_set_marker(OvgStyle *style, OvMarker *marker);          // takes over the reference
void ovg_style_set_font(OvgStyle *style, PangoFontDescription *desc);  // takes it over
void ovg_style_set_fill_brightness(OvgStyle *style, float brightness); // of a gradient
void ovg_style_set_fill_image_filename(OvgStyle *style, const char *filename);

// Whether an object may need another size. Either may be null.
bool ovg_style_is_different_size(const OvgStyle *a, const OvgStyle *b);
bool ovg_style_is_marker_visible(const OvgStyle *style);
bool ovg_style_is_outline_visible(const OvgStyle *style);
bool ovg_style_is_line_visible(const OvgStyle *style);

G_END_DECLS
