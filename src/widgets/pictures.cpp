#include "widgets/pictures.h"

#include "core/base/own.h"
#include "core/base/places.h"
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
    {"row", "use sheet light box 3 9 18 6 blue frame 3 9 18 6"},
    {"cell", "white box 4 4 16 16 grey dash frame 4 4 16 16 line 12 4 12 20 line 4 12 20 12 solid ink w 2"},
    {"note", "yellow box 4 4 16 13 ink frame 4 4 16 13 line 7 8 17 8 line 7 12 14 12"},
    {"chain", "blue w 2.5 ring 8 12 4 ring 16 12 4 ink line 9 12 15 12 w 1"},
    {"picture", "light box 3 5 18 14 green poly 3 19 9 10 13 15 16 12 21 19 yellow disc 16 9 2 ink frame 3 5 18 14"},
    {"figures", "ink text 1 16 11 0.0"},
    {"funnel", "light poly 3 4 21 4 14 12 14 20 10 17 10 12 ink line 3 4 21 4 14 12 14 20 10 17 10 12 3 4"},
    {"lock", "yellow box 5 11 14 10 ink frame 5 11 14 10 w 2"},
    {"add", "green disc 18 18 5 white w 2 line 18 15 18 21 line 15 18 21 18 w 1"},
    {"delete", "red disc 18 18 5 white w 2 line 16 16 20 20 line 20 16 16 20 w 1"},
    {"edit", "ink w 4 line 12 20 21 11 yellow w 2 line 12 20 21 11 w 1"},
};

static void set_color(cairo_t *cr, unsigned rgb)
{
    cairo_set_source_rgb(cr, (rgb >> 16) / 255.0, (rgb >> 8 & 0xff) / 255.0, (rgb & 0xff) / 255.0);
}

static void draw_strokes(cairo_t *cr, const std::string &strokes)
{
    std::istringstream words(strokes);
    const auto number = [&] {
        double x = 0;
        words >> x;
        return x;
    };
    const auto polygon = [&] {
        for (std::ws(words); isdigit(words.peek()); std::ws(words)) {
            const double x = number(), y = number();
            cairo_line_to(cr, x, y);
        }
        words.clear(words.rdstate() & ~std::ios::failbit);
    };
    for (std::string word; words >> word;) {
        if (const auto color = colors.find(word); color != colors.end()) {
            set_color(cr, color->second);
        } else if (word == "w") {
            cairo_set_line_width(cr, number());
        } else if (word == "dash") {
            const double dots = 1.5;
            cairo_set_dash(cr, &dots, 1, 0);
        } else if (word == "solid") {
            cairo_set_dash(cr, nullptr, 0, 0);
        } else if (word == "box" || word == "frame") {
            const double x = number(), y = number(), width = number(), height = number();
            cairo_rectangle(cr, x, y, width, height);
            word == "box" ? cairo_fill(cr) : cairo_stroke(cr);
        } else if (word == "disc" || word == "ring") {
            const double x = number(), y = number(), radius = number();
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
            words >> text;
            cairo_select_font_face(cr, "Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_BOLD);
            cairo_set_font_size(cr, size);
            cairo_move_to(cr, x, y);
            cairo_show_text(cr, text.c_str());
            cairo_new_path(cr);
        } else if (word == "use") {
            words >> word;
            draw_strokes(cr, motifs.at(word));
        } else {
            g_warning("Unknown stroke \"%s\"", word.c_str());
        }
    }
}

template <class Draw> static GdkPixbuf *draw_picture(int width, int height, Draw &&draw)
{
    const OwnedSurface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height));
    const OwnedCairo cr(cairo_create(surface.get()));
    draw(cr.get());
    return gdk_pixbuf_get_from_surface(surface.get(), 0, 0, width, height);
}

GdkPixbuf *strokes_draw(const std::string &strokes, int size)
{
    return draw_picture(size, size, [&](cairo_t *cr) {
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

static GdkPixbuf *draw_fill_pattern(int number)
{
    const OwnedStyle style(mstyle_new_default());
    mstyle_set_pattern(style.get(), number);
    mstyle_set_color(style.get(), MSTYLE_COLOR_BACK, number == 1 ? style_color_black() : style_color_white());
    mstyle_set_color(style.get(), MSTYLE_COLOR_PATTERN, style_color_black());
    return draw_picture(24, 24, [&](cairo_t *cr) {
        quadrel_background_set_gc(style.get(), cr, false);
        cairo_paint(cr);
    });
}

static GdkPixbuf *draw_line_pattern(StyleBorderType type)
{
    constexpr int width = 60, height = 12;
    return draw_picture(width, height, [&](cairo_t *cr) {
        set_color(cr, colors.at("ink"));
        style_border_set_gc_dash(cr, type);
        const bool is_double = type == STYLE_BORDER_DOUBLE;
        for (const double y : {height / 2 + (is_double ? -0.5 : 0.5), height / 2 + 2.5}) {
            cairo_move_to(cr, 2, y);
            cairo_line_to(cr, width - 2, y);
            if (!is_double)
                break;
        }
        cairo_stroke(cr);
    });
}

static GdkPixbuf *draw_splash()
{
    return draw_picture(360, 180, [](cairo_t *cr) {
        cairo_scale(cr, 7.5, 7.5); // a square of 24 units as high as the picture
        draw_strokes(cr, "w 0.5 light box 0 0 48 24 use sheet use column blue text 23 14 5 Quadrel");
    });
}

static GdkPixbuf *draw_named(const std::string &name)
{
    if (const auto drawing = drawings.find(name); drawing != drawings.end())
        return strokes_draw(drawing->second, 24);
    for (size_t i = 0; i < std::size(fill_patterns); ++i)
        if (name == fill_patterns[i])
            return draw_fill_pattern(int(i) + 1);
    if (const auto line = line_patterns.find(name); line != line_patterns.end())
        return draw_line_pattern(line->second);
    return name == "quadrel_splash" ? draw_splash() : nullptr;
}

static std::map<std::string, Ref<GdkPixbuf>> named_pixbufs;

GdkPixbuf *qdl_app_get_pixbuf(const char *name)
{
    g_return_val_if_fail(name != nullptr, nullptr);
    Ref<GdkPixbuf> &picture = named_pixbufs[name];
    if (!picture)
        picture = Ref(draw_named(name));
    return picture.get();
}

void pictures_shutdown()
{
    named_pixbufs.clear();
}

// ---- Icons of menus and toolbars

namespace
{
enum Sizes { LARGE = 1, MENU = 2, BOTH = LARGE | MENU };
} // namespace

static const struct {
    const char *id;
    Sizes sizes;
    const char *strokes;
} stock_icons[] = {
    {"Quadrel_ColumnAdd", BOTH, "use column use add"},
    {"Quadrel_ColumnDelete", BOTH, "use column use delete"},
    {"Quadrel_ColumnSize", BOTH, "use column ink w 2 line 5 12 19 12 poly 5 8 5 16 1 12 poly 19 8 19 16 23 12"},
    {"Quadrel_ColumnHide", BOTH, "use column red w 2 line 3 21 21 3"},
    {"Quadrel_ColumnUnhide", BOTH, "use column green w 2.5 line 5 13 10 18 19 6"},
    {"Quadrel_RowAdd", BOTH, "use row use add"},
    {"Quadrel_RowDelete", BOTH, "use row use delete"},
    {"Quadrel_RowSize", BOTH, "use row ink w 2 line 12 5 12 19 poly 8 5 16 5 12 1 poly 8 19 16 19 12 23"},
    {"Quadrel_RowHide", BOTH, "use row red w 2 line 3 21 21 3"},
    {"Quadrel_RowUnhide", BOTH, "use row green w 2.5 line 5 13 10 18 19 6"},
    {"Quadrel_Group", BOTH, "use row ink w 2 line 8 4 5 4 5 20 8 20 use add"},
    {"Quadrel_Ungroup", BOTH, "use row ink w 2 line 8 4 5 4 5 20 8 20 use delete"},
    {"Quadrel_ShowDetail", BOTH, "white box 5 5 14 14 ink frame 5 5 14 14 w 2 line 12 8 12 16 line 8 12 16 12"},
    {"Quadrel_HideDetail", BOTH, "white box 5 5 14 14 ink frame 5 5 14 14 w 2 line 8 12 16 12"},
    {"Quadrel_GraphGuru", BOTH, "blue box 5 12 4 8 green box 10 7 4 13 yellow box 15 10 4 10 ink line 3 3 3 21 21 21"},
    {"Quadrel_InsertComponent", BOTH, "light box 4 4 12 12 ink frame 4 4 12 12 use add"},
    {"Quadrel_InsertShapedComponent", BOTH, "light disc 10 10 7 ink ring 10 10 7 use add"},
    {"Quadrel_CenterAcrossSelection", BOTH,
     "use sheet white box 4 10 16 4 ink text 8 15 9 a blue line 4 12 7 12 line 16 12 20 12"},
    {"Quadrel_MergeCells", BOTH, "use sheet light box 3 9 18 6 ink frame 3 9 18 6 text 9 15 8 a"},
    {"Quadrel_SplitCells", BOTH, "use sheet light box 3 9 18 6 ink frame 3 9 18 6 line 12 9 12 15 text 5 15 8 a"},
    {"Quadrel_HAlignFill", LARGE, "ink text 1 16 9 ababa grey line 2 20 22 20"},
    {"Quadrel_HAlignGeneral", LARGE, "ink text 2 10 9 ab text 10 20 9 12"},
    {"Quadrel_CommentAdd", MENU, "use note use add"},
    {"Quadrel_CommentDelete", MENU, "use note use delete"},
    {"Quadrel_CommentEdit", MENU, "use note use edit"},
    {"Quadrel_FormatAddPrecision", LARGE, "use figures use add"},
    {"Quadrel_FormatRemovePrecision", LARGE, "use figures use delete"},
    {"Quadrel_FormatAsAccounting", LARGE, "yellow disc 12 12 9 ink ring 12 12 9 text 8 17 14 $"},
    {"Quadrel_FormatAsPercentage", LARGE, "ink text 3 18 17 %"},
    {"Quadrel_FormatThousandSeparator", LARGE, "ink text 0 16 8 1,000"},
    {"Quadrel_AutoSum", LARGE, "ink w 2.5 line 19 5 6 5 13 12 6 19 19 19"},
    {"Quadrel_Equal", LARGE, "ink w 3 line 5 9 19 9 line 5 15 19 15"},
    {"Quadrel_FormulaGuru", BOTH, "ink text 2 17 14 fx"},
    {"Quadrel_InsertImage", BOTH, "use picture"},
    {"Quadrel_Bucket", LARGE, bucket},
    {"Quadrel_Font", LARGE, font},
    {"Quadrel_ExprEntry", LARGE, "use sheet red w 2 frame 6 6 12 12 poly 4 4 10 4 4 10"},
    {"Quadrel_ObjectArrow", LARGE, "ink w 2 line 4 20 17 7 poly 20 4 18 12 12 6"},
    {"Quadrel_ObjectEllipse", LARGE, "light disc 12 12 8 ink ring 12 12 8"},
    {"Quadrel_ObjectLine", LARGE, "ink w 2 line 4 20 20 4"},
    {"Quadrel_ObjectRectangle", LARGE, "light box 4 6 16 12 ink frame 4 6 16 12"},
    {"Quadrel_ObjectFrame", LARGE, "ink line 9 5 20 5 20 20 4 20 4 5 5 5 blue box 5 3 4 4"},
    {"Quadrel_ObjectLabel", LARGE, "ink text 3 17 12 Ab"},
    {"Quadrel_ObjectButton", LARGE, "light box 3 7 18 10 ink frame 3 7 18 10 text 6 15 8 OK"},
    {"Quadrel_ObjectCheckbox", LARGE, "white box 5 5 14 14 ink frame 5 5 14 14 green w 2.5 line 8 12 11 16 17 8"},
    {"Quadrel_ObjectRadioButton", LARGE, "white disc 12 12 8 ink ring 12 12 8 disc 12 12 4"},
    {"Quadrel_ObjectScrollbar", LARGE, "light box 9 2 6 20 ink frame 9 2 6 20 blue box 9 8 6 6"},
    {"Quadrel_ObjectSpinButton", LARGE,
     "white box 3 6 18 12 ink frame 3 6 18 12 line 14 6 14 18 poly 15 11 20 11 17.5 7 poly 15 13 20 13 17.5 17"},
    {"Quadrel_ObjectSlider", LARGE, "grey w 2 line 3 12 21 12 blue box 9 6 5 12 ink w 1 frame 9 6 5 12"},
    {"Quadrel_ObjectCombo", LARGE, "white box 3 7 18 10 ink frame 3 7 18 10 line 14 7 14 17 poly 15 10 20 10 17.5 14"},
    {"Quadrel_ObjectList", LARGE,
     "white box 4 3 16 18 blue box 4 8 16 4 ink frame 4 3 16 18 line 7 6 17 6 line 7 15 17 15 line 7 18 17 18"},
    {"Quadrel_PivotTable", BOTH, "use sheet light box 3 3 18 6 light box 3 3 6 18 blue frame 3 3 18 6 frame 3 3 6 18"},
    {"Quadrel_Protection_Yes", LARGE, "use lock line 8 11 8 6 10 4 14 4 16 6 16 11"},
    {"Quadrel_Protection_No", LARGE, "use lock line 8 11 8 4 10 2 14 2 16 4 16 6"},
    {"Quadrel_Protection_Yes_Dialog", LARGE, "use lock line 8 11 8 6 10 4 14 4 16 6 16 11 disc 12 16 2"},
    {"Quadrel_Visible", LARGE,
     "white poly 2 12 7 7 17 7 22 12 17 17 7 17 ink line 2 12 7 7 17 7 22 12 17 17 7 17 2 12 blue disc 12 12 4"},
    {"Quadrel_Link_Add", BOTH, "use chain use add"},
    {"Quadrel_Link_Delete", MENU, "use chain use delete"},
    {"Quadrel_Link_Edit", MENU, "use chain use edit"},
    {"Quadrel_Link_External", BOTH, "use sheet blue w 2 line 12 12 19 5 poly 21 3 21 10 14 3"},
    {"Quadrel_Link_Internal", BOTH, "use sheet blue w 2 line 19 5 12 12 poly 9 15 9 8 16 15"},
    {"Quadrel_Link_EMail", BOTH, "white box 3 6 18 12 ink frame 3 6 18 12 line 3 6 12 13 21 6"},
    {"Quadrel_Link_URL", BOTH, "light disc 12 12 9 blue ring 12 12 9 ring 12 12 4 line 3 12 21 12 line 12 3 12 21"},
    {"Quadrel_AutoFilter", BOTH, "use funnel"},
    {"Quadrel_AutoFilterDelete", BOTH, "use funnel use delete"},
    {"Quadrel_BorderLeft", LARGE, "use cell line 4 4 4 20"},
    {"Quadrel_BorderNone", LARGE, "use cell"},
    {"Quadrel_BorderRight", LARGE, "use cell line 20 4 20 20"},
    {"Quadrel_BorderAll", LARGE, "use cell frame 4 4 16 16 line 12 4 12 20 line 4 12 20 12"},
    {"Quadrel_BorderOutside", LARGE, "use cell frame 4 4 16 16"},
    {"Quadrel_BorderThickOutside", LARGE, "use cell w 3.5 frame 4 4 16 16"},
    {"Quadrel_BorderBottom", LARGE, "use cell line 4 20 20 20"},
    {"Quadrel_BorderDoubleBottom", LARGE, "use cell w 1 line 4 19 20 19 line 4 21.5 20 21.5"},
    {"Quadrel_BorderThickBottom", LARGE, "use cell w 3.5 line 4 20 20 20"},
    {"Quadrel_BorderTop_n_Bottom", LARGE, "use cell line 4 4 20 4 line 4 20 20 20"},
    {"Quadrel_BorderTop_n_DoubleBottom", LARGE, "use cell line 4 4 20 4 w 1 line 4 19 20 19 line 4 21.5 20 21.5"},
    {"Quadrel_BorderTop_n_ThickBottom", LARGE, "use cell line 4 4 20 4 w 3.5 line 4 20 20 20"},
};

static void add_source(GtkIconSet *icon, const char *strokes, int size, bool only_menus)
{
    const Ref picture(strokes_draw(strokes, size));
    GtkIconSource *source = gtk_icon_source_new();
    gtk_icon_source_set_pixbuf(source, picture.get());
    gtk_icon_source_set_size_wildcarded(source, !only_menus);
    if (only_menus)
        gtk_icon_source_set_size(source, GTK_ICON_SIZE_MENU);
    gtk_icon_set_add_source(icon, source);
    gtk_icon_source_free(source);
}

void stock_icons_init()
{
    gtk_icon_theme_append_search_path(gtk_icon_theme_get_default(), qdl_sys_data_dir("icons").c_str());
    const Ref factory(gtk_icon_factory_new());
    for (const auto &entry : stock_icons) {
        GtkIconSet *icon = gtk_icon_set_new();
        if (entry.sizes & LARGE)
            add_source(icon, entry.strokes, 24, false);
        if (entry.sizes & MENU)
            add_source(icon, entry.strokes, 16, true);
        gtk_icon_factory_add(factory.get(), entry.id, icon);
        gtk_icon_set_unref(icon);
    }
    gtk_icon_factory_add_default(factory.get());
}
