// Fonts at a size and zoom, with the measures that rendering numbers needs, and the text layout context of all cells.

#pragma once

#include "base/own.h"

#include <pango/pangocairo.h>

#include <string>
#include <vector>

// The widest advance of each kind of character.
struct StyleFontWidths {
    double digit = 0, decimal = 0, sign = 0, E = 0, e = 0, hash = 0;
};

struct StyleFont {
    int ref_count = 1;
    std::string font_name;
    double size_pts, scale;
    bool is_bold, is_italic;
    struct {
        StyleFontWidths pixels, pts;
    } approx_width;
    double height; // of a line, in pixels
    Ref<PangoContext> context;
    PangoFontDescription *font_descr;
};

extern double quadrel_default_font_width;                // of a digit, in points
extern const int quadrel_point_sizes[];                  // ends with 0
const std::vector<std::string> &quadrel_font_families(); // as a person expects them in order

// A reference to the font; a family that isn't there gives its alias or the default one.
StyleFont *style_font_new(PangoContext *context, const char *font_name, double size_pts, double scale, bool bold,
                          bool italic);
StyleFont *style_font_ref(StyleFont *sf);
void style_font_unref(StyleFont *sf);
using OwnedFont = Owned<StyleFont, style_font_unref>;

// A new reference. It measures at the resolution that columns and rows have, too (qdl_app_display_dpi_get).
PangoContext *qdl_pango_context_get();
// After that one has changed.
void pango_context_follow_resolution(PangoContext *context);
void style_fonts_follow_resolution();

// For laying out texts on paper, whose fonts were made `zoom` times as large.
Ref<PangoContext> print_pango_context(cairo_t *cr, double zoom);

void style_init();
void style_shutdown();
