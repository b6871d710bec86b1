/*
 * Draws pictures with cairo from short texts of strokes, or from the style code for fill patterns
 * and border lines, and hands them out as pixbufs. A request goes from qdl_app_get_pixbuf to the
 * cache, and on a miss to draw_named, which looks the name up in one table after another and picks
 * the drawing function. These functions share draw_picture, which makes the surface and lets them
 * work in unscaled units. draw_strokes reads the stroke language and leaves its colour, line width
 * and dashes set in the cairo context, so the order of words matters. The cache holds its pictures
 * until pictures_shutdown.
 */
#include "widgets/pictures.h"

#include "base/own.h"
#include "core/style/border.h"
#include "core/style/fill_pattern.h"

#include <cairo.h>

#include <cmath>
#include <map>
#include <sstream>
#include <vector>

using OwnedSurface = Owned<cairo_surface_t, cairo_surface_destroy>;
using OwnedCairo = Owned<cairo_t, cairo_destroy>;

// ---- Strokes

static const std::map<std::string, unsigned> colors = {
    {"ink", 0x2e3440}, {"blue", 0x2f6fb3},   {"light", 0xcfe0f2}, {"green", 0x3a9b4e},
    {"red", 0xc8402f}, {"yellow", 0xf0c64a}, {"grey", 0x9aa3ad},  {"white", 0xffffff},
};

// What several pictures share: the thing that is acted on, and what is done to it.
static const std::map<std::string, const char *> motifs = {
    {"sheet", "white box 3 3 18 18 grey frame 3 3 18 18 line 9 3 9 21 line 15 3 15 21 line 3 9 21 9 line 3 15 21 15"},
    {"column", "use sheet light box 9 3 6 18 blue frame 9 3 6 18"},
    {"cell", "white box 1 1 22 22 grey dash frame 4 4 16 16 line 12 4 12 20 line 4 12 20 12 solid ink w 2"},
};

// Splits 0xRRGGBB into parts from 0 to 1: 0x2f6fb3 gives 47/255, 111/255 and 179/255. The red part
// isn't masked, so nothing may be set above the lowest 24 bits.
static void set_color(cairo_t *cr, unsigned rgb)
{
    cairo_set_source_rgb(cr, (rgb >> 16) / 255.0, (rgb >> 8 & 0xff) / 255.0, (rgb & 0xff) / 255.0);
}

// Reads word by word and draws at once. Settings last beyond the stroke they precede, and also
// beyond a "use": "cell" ends with "solid ink w 2", which is why a border picture can follow it
// with a bare "line" and get a thick dark one.
static void draw_strokes(cairo_t *cr, const std::string &strokes)
{
    std::istringstream words(strokes);
    // A missing or malformed number counts as 0 and leaves the stream failed, which ends the main
    // loop after the current stroke.
    const auto number = [&] {
        double x = 0;
        words >> x;
        return x;
    };
    // Adds points to the path for as long as the next word starts with a digit. A coordinate
    // written as -1 or .5 would therefore end the list. The first cairo_line_to acts as a move,
    // provided that the path is empty, so strokes must leave none behind.
    const auto polygon = [&] {
        for (std::ws(words); isdigit(words.peek()); std::ws(words)) {
            const double x = number(), y = number();
            cairo_line_to(cr, x, y);
        }
        // Looking for more points at the end of the text may set failbit. Only that bit is
        // cleared; eofbit stays, so the main loop still ends there.
        words.clear(words.rdstate() & ~std::ios::failbit);
    };
    for (std::string word; words >> word;) {
        if (const auto color = colors.find(word); color != colors.end()) {
            set_color(cr, color->second);
        } else if (word == "w") {
            cairo_set_line_width(cr, number());
        } else if (word == "dash") {
            // A single length is used for both the dashes and the gaps: 1.5 units on, 1.5 off.
            const double dots = 1.5;
            cairo_set_dash(cr, &dots, 1, 0);
        } else if (word == "solid") {
            cairo_set_dash(cr, nullptr, 0, 0);
        } else if (word == "box" || word == "frame") {
            // The numbers go into variables first because declarations are evaluated in order,
            // while the arguments of a call needn't be.
            const double x = number(), y = number(), width = number(), height = number();
            cairo_rectangle(cr, x, y, width, height);
            word == "box" ? cairo_fill(cr) : cairo_stroke(cr);
        } else if (word == "disc" || word == "ring") {
            const double x = number(), y = number(), radius = number();
            // Keeps cairo from joining the start of the arc to an earlier point with a straight
            // line.
            cairo_new_sub_path(cr);
            cairo_arc(cr, x, y, radius, 0, 2 * G_PI);
            word == "disc" ? cairo_fill(cr) : cairo_stroke(cr);
        } else if (word == "line") {
            polygon();
            cairo_stroke(cr);
        } else if (word == "poly") {
            polygon();
            cairo_fill(cr);
        } else if (word == "text") {
            const double x = number(), y = number(), size = number();
            std::string text;
            // Takes one word, so a text can't contain spaces.
            words >> text;
            cairo_select_font_face(cr, "Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_BOLD);
            cairo_set_font_size(cr, size);
            cairo_move_to(cr, x, y);
            cairo_show_text(cr, text.c_str());
            // cairo_show_text leaves the current point behind the text. Without this, a following
            // "line" would start from there.
            cairo_new_path(cr);
        } else if (word == "use") {
            words >> word;
            // The name must be in motifs, or at() throws. A motif may use another, as "column"
            // uses "sheet", but must not lead back to itself, for the recursion would not end.
            draw_strokes(cr, motifs.at(word));
        } else {
            // Only the word itself is skipped. Numbers after it are then read as words too, and
            // bring a warning of their own.
            g_warning("Unknown stroke \"%s\"", word.c_str());
        }
    }
}

// Makes a surface of width by height times `scale` and scales the context to match, so `draw`
// works in the same units at any scale: 60 by 12 at scale 2 gives 120 by 24 pixels, still drawn as
// 60 by 12. The caller owns the pixbuf, which is a copy, so the surface can go.
template <class Draw>
static GdkPixbuf *draw_picture(int width, int height, int scale, Draw &&draw)
{
    width *= scale;
    height *= scale;
    const OwnedSurface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height));
    const OwnedCairo cr(cairo_create(surface.get()));
    cairo_scale(cr.get(), scale, scale);
    draw(cr.get());
    return gdk_pixbuf_get_from_surface(surface.get(), 0, 0, width, height);
}

GdkPixbuf *strokes_draw(const std::string &strokes, int size)
{
    return draw_picture(size, size, 1, [&](cairo_t *cr) {
        // Maps the 24 units to the size asked for. At 48 pixels a unit is 2 pixels, and so is the
        // line width of 1 set below.
        cairo_scale(cr, size / 24.0, size / 24.0);
        cairo_set_line_width(cr, 1);
        draw_strokes(cr, strokes);
    });
}

// ---- Pictures by name

static const char bucket[] =
    "blue poly 4 12 12 4 20 12 12 20 light poly 7 12 12 7 17 12 ink line 4 12 12 4 20 12 12 20 4 12 "
    "blue disc 20 18 2.5";
static const char font[] = "ink text 3 18 18 A blue box 3 20 18 2";

// Strokes by picture name, on the square of 24 units. In "cursor_cross" the white lines of width 6
// come first and the ink ones of width 2 go over them, which leaves a white edge of 2 units along
// both sides, so the cross shows on dark ground too.
static const std::map<std::string, const char *> drawings = {
    {"cursor_cross", "white w 6 line 12 2 12 22 line 2 12 22 12 ink w 2 line 12 3 12 21 line 3 12 21 12"},
    {"bucket", bucket},
    {"font", font},
    {"sheet_move_marker", "red poly 6 6 18 6 12 18"},
    {"bottom_border", "use cell line 4 20 20 20"},
    {"diag_border", "use cell line 4 20 20 4"},
    {"inside_border", "use cell line 12 4 12 20 line 4 12 20 12"},
    {"inside_horiz_border", "use cell line 4 12 20 12"},
    {"inside_vert_border", "use cell line 12 4 12 20"},
    {"left_border", "use cell line 4 4 4 20"},
    {"no_border", "use cell"},
    {"outline_border", "use cell frame 4 4 16 16"},
    {"rev_diag_border", "use cell line 4 4 20 20"},
    {"right_border", "use cell line 20 4 20 20"},
    {"top_border", "use cell line 4 4 20 4"},
    {"unknown_image", "white box 3 3 18 18 grey frame 3 3 18 18 red text 8 18 16 ?"},
};

// In the order of the pattern numbers, from 1.
static const char *const fill_patterns[] = {"gp_solid",
                                            "gp_75grey",
                                            "gp_50grey",
                                            "gp_25grey",
                                            "gp_125grey",
                                            "gp_625grey",
                                            "gp_horiz",
                                            "gp_vert",
                                            "gp_diag",
                                            "gp_rev_diag",
                                            "gp_diag_cross",
                                            "gp_thick_diag_cross",
                                            "gp_thin_horiz",
                                            "gp_thin_vert",
                                            "gp_thin_rev_diag",
                                            "gp_thin_diag",
                                            "gp_thin_horiz_cross",
                                            "gp_thin_diag_cross",
                                            "gp_small_circle",
                                            "gp_semi_circle",
                                            "gp_thatch",
                                            "gp_large_circles",
                                            "gp_bricks",
                                            "gp_foreground_solid"};

// Looked up by name alone, so the order here is free, unlike that of fill_patterns.
static const std::map<std::string, StyleBorderType> line_patterns = {
    {"line_pattern_thin", STYLE_BORDER_THIN},
    {"line_pattern_medium", STYLE_BORDER_MEDIUM},
    {"line_pattern_dashed", STYLE_BORDER_DASHED},
    {"line_pattern_dotted", STYLE_BORDER_DOTTED},
    {"line_pattern_thick", STYLE_BORDER_THICK},
    {"line_pattern_double", STYLE_BORDER_DOUBLE},
    {"line_pattern_hair", STYLE_BORDER_HAIR},
    {"line_pattern_medium_dash", STYLE_BORDER_MEDIUM_DASH},
    {"line_pattern_dash_dot", STYLE_BORDER_DASH_DOT},
    {"line_pattern_medium_dash_dot", STYLE_BORDER_MEDIUM_DASH_DOT},
    {"line_pattern_dash_dot_dot", STYLE_BORDER_DASH_DOT_DOT},
    {"line_pattern_medium_dash_dot_dot", STYLE_BORDER_MEDIUM_DASH_DOT_DOT},
    {"line_pattern_slant", STYLE_BORDER_SLANTED_DASH_DOT},
};

// Draws a sample in black on white through the same style code that sets up a cell's background.
// `number` counts from 1, as in fill_patterns.
static GdkPixbuf *draw_fill_pattern(int number, int scale)
{
    const OwnedStyle style(mstyle_new_default());
    mstyle_set_pattern(style.get(), number);
    mstyle_set_color(style.get(), MSTYLE_COLOR_BACK, style_color_white());
    mstyle_set_color(style.get(), MSTYLE_COLOR_PATTERN, style_color_black());
    return draw_picture(24, 24, scale, [&](cairo_t *cr) {
        quadrel_background_set_gc(style.get(), cr, false);
        // The filter belongs to the source just set, so it has to come after that call. Nearest
        // keeps the dots of the pattern sharp when the context is scaled up.
        cairo_pattern_set_filter(cairo_get_source(cr), CAIRO_FILTER_NEAREST);
        cairo_paint(cr);
        if (number == 1) // an empty one
            draw_strokes(cr, "w 1 grey frame 0.5 0.5 23 23");
    });
}

static GdkPixbuf *draw_line_pattern(StyleBorderType type, int scale)
{
    constexpr int width = 60, height = 12;
    return draw_picture(width, height, scale, [&](cairo_t *cr) {
        set_color(cr, colors.at("white")); // the paper, so that the line is seen in every theme
        cairo_paint(cr);
        set_color(cr, colors.at("ink"));
        // Comes after the colour and before the stroke, which uses the dashes and width set here.
        style_border_set_gc_dash(cr, type);
        const bool is_double = type == STYLE_BORDER_DOUBLE;
        // The integer half of the height is 6. A single line goes at 6.5 and the loop stops; a
        // double one goes at 5.5 and 8.5. The halves put a line of width 1 on whole pixels instead
        // of blurring it across two.
        for (const double y : {height / 2 + (is_double ? -0.5 : 0.5), height / 2 + 2.5}) {
            cairo_move_to(cr, 2, y);
            cairo_line_to(cr, width - 2, y);
            if (!is_double)
                break;
        }
        cairo_stroke(cr);
    });
}

static GdkPixbuf *draw_splash(int scale)
{
    return draw_picture(360, 180, scale, [](cairo_t *cr) {
        // 180 / 7.5 is 24 and 360 / 7.5 is 48, so the sheet takes the left half and the name
        // begins at 23, near the middle.
        cairo_scale(cr, 7.5, 7.5); // a square of 24 units as high as the picture
        draw_strokes(cr, "w 0.5 light box 0 0 48 24 use sheet use column blue text 23 14 5 Quadrel");
    });
}

// Draws a new picture on each call, for the caller to own, or gives null if no table has the name.
static GdkPixbuf *draw_named(const std::string &name, int scale)
{
    // The scale goes into the size here, as strokes_draw takes pixels: 48 for scale 2.
    if (const auto drawing = drawings.find(name); drawing != drawings.end())
        return strokes_draw(drawing->second, 24 * scale);
    for (size_t i = 0; i < std::size(fill_patterns); ++i)
        if (name == fill_patterns[i])
            return draw_fill_pattern(int(i) + 1, scale);
    if (const auto line = line_patterns.find(name); line != line_patterns.end())
        return draw_line_pattern(line->second, scale);
    return name == "quadrel_splash" ? draw_splash(scale) : nullptr;
}

// The scale is part of the key, so the same name may be kept in several sizes.
static std::map<std::pair<std::string, int>, Ref<GdkPixbuf>> named_pixbufs;

GdkPixbuf *qdl_app_get_pixbuf(const char *name, int scale)
{
    g_return_val_if_fail(name != nullptr, nullptr);
    // Makes an empty entry if there is none, and the reference lets the result be stored without a
    // second lookup. For an unknown name the entry stays null, and the next call tries again.
    Ref<GdkPixbuf> &picture = named_pixbufs[{name, scale}];
    if (!picture)
        picture = Ref(draw_named(name, scale));
    return picture.get();
}

// Drops the cache's references. A pointer from qdl_app_get_pixbuf mustn't be used after this
// unless its holder took a reference.
void pictures_shutdown()
{
    named_pixbufs.clear();
}
