/*
 * Finds fonts for a name, size, zoom, weight, slant and resolution, measures them and shares them
 * by reference count. A request goes to the table first; a new one is turned into a Pango
 * description, given a substitute family if its own isn't there, then measured and stored. The
 * table owns one reference to each font until shutdown, and callers get another. style_init has to
 * run before the first request, because it reads the list of families that loading checks against
 * and settles the default font that style_font_new falls back to.
 */
#include "core/style/style_font.h"

#include "core/io/display.h"
#include "core/prefs/prefs.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <string_view>
#include <tuple>

double quadrel_default_font_width;
const int quadrel_point_sizes[] = {4, 8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72, 0};

static std::vector<std::string> families;
static std::string default_font_name;
static double default_font_size;

// Name, size, zoom, bold, italic, and the resolution at which it is measured: small previews have one of their own. The table holds
// a reference to each font; null: there is no such font.
using FontKey = std::tuple<std::string, double, double, bool, bool, double>;
static std::map<FontKey, StyleFont *> fonts;

// What other systems call their fonts, and what takes their place: first a font of the same widths.
static const struct {
    const char *name, *like, *alias;
} aliases[] = {
    {"Times New Roman", "Liberation Serif", "Times"},
    {"Tms Rmn", nullptr, "Times"},
    {"Arial", "Liberation Sans", "Sans"},
    {"Albany", "Liberation Sans", "Sans"},
    {"Helvetica", "Liberation Sans", "Sans"},
    {"Courier New", "Liberation Mono", "Courier"},
    {"ＭＳ Ｐゴシック", nullptr, "Kochi Gothic"},
    {"ＭＳ ゴシック", nullptr, "Kochi Gothic"},
    {"ゴシック", nullptr, "Kochi Gothic"},
    {"MS UI Gothic", nullptr, "Kochi Gothic"},
    {"ＭＳ Ｐ明朝", nullptr, "Kochi Mincho"},
    {"ＭＳ 明朝", nullptr, "Kochi Mincho"},
    {"明朝", nullptr, "Kochi Mincho"},
};

// ---- One font

static int pixel_width(PangoLayout *layout, std::string_view text)
{
    int width;
    pango_layout_set_text(layout, text.data(), int(text.size()));
    pango_layout_get_pixel_size(layout, &width, nullptr);
    return width;
}

// How much the widest of these characters adds to a text that ends with any of them.
static double widest_advance(PangoLayout *layout, std::string_view characters)
{
    int widest = 0;
    for (const char first : characters) {
        // The pair is measured less its first character alone, so kerning counts: if "1" takes 7
        // pixels and "18" takes 15, the 8 adds 8.
        const int alone = pixel_width(layout, {&first, 1});
        for (const char second : characters)
            widest = std::max(widest, pixel_width(layout, std::string{first, second}) - alone);
    }
    return widest;
}

static void measure(StyleFont *sf)
{
    const Ref<PangoLayout> layout(pango_layout_new(sf->context.get()));
    pango_layout_set_font_description(layout.get(), sf->font_descr);

    const Owned<PangoFontMetrics, pango_font_metrics_unref> metrics(
        pango_context_get_metrics(sf->context.get(), sf->font_descr, pango_language_get_default()));
    sf->height =
        PANGO_PIXELS(pango_font_metrics_get_ascent(metrics.get()) + pango_font_metrics_get_descent(metrics.get()));

    StyleFontWidths &pixels = sf->approx_width.pixels;
    pixels = {widest_advance(layout.get(), "0123456789"), widest_advance(layout.get(), ".,"),
              widest_advance(layout.get(), "-+"),         widest_advance(layout.get(), "E"),
              widest_advance(layout.get(), "e"),          widest_advance(layout.get(), "#")};
    // Turns pixels at this zoom back into points at zoom 1: at 96 dots per inch and scale 2 it is
    // 72 / 192 = 0.375, so a digit of 16 pixels is 6 points wide.
    const double points = 72 / (qdl_app_display_dpi_get(true) * sf->scale);
    sf->approx_width.pts = {pixels.digit * points, pixels.decimal * points, pixels.sign * points, pixels.E * points,
                            pixels.e * points};
}

// Pango never refuses a font but takes another one; that would hide from us that a family isn't there.
static bool can_load(PangoContext *context, const PangoFontDescription *descr)
{
    const char *name = pango_font_description_get_family(descr);
    // Names are compared without regard to ASCII case. Loading is only a test here, and Ref
    // releases the font at once.
    return std::any_of(families.begin(), families.end(),
                       [&](const std::string &family) { return g_ascii_strcasecmp(family.c_str(), name) == 0; }) &&
           Ref(pango_context_load_font(context, descr));
}

// Names a family that is there, when the one that was asked for isn't.
static bool find_family(PangoContext *context, PangoFontDescription *descr, const char *name)
{
    if (can_load(context, descr))
        return true;
    const auto alias =
        std::ranges::find_if(aliases, [&](const auto &row) { return g_ascii_strcasecmp(row.name, name) == 0; });
    if (alias == std::end(aliases))
        return false;
    // The font of the same widths comes first, and a null one is skipped: a missing Arial becomes
    // Liberation Sans, or else Sans. If neither loads, descr keeps the last family tried, so the
    // caller must not use it.
    for (const char *family : {alias->like, alias->alias})
        if (family) {
            pango_font_description_set_family(descr, family);
            if (can_load(context, descr))
                return true;
        }
    return false;
}

// With a reference, or null.
static StyleFont *style_font_load(PangoContext *context, const std::string &name, double size_pts, double scale,
                                  bool bold, bool italic)
{
    const double resolution = pango_cairo_context_get_resolution(context);
    // The null goes in before the search, so a failure is remembered: later requests with the same
    // key return null without asking Pango again.
    const auto [known, is_new] = fonts.try_emplace({name, size_pts, scale, bold, italic, resolution}, nullptr);
    if (!is_new)
        return known->second ? style_font_ref(known->second) : nullptr;

    Owned<PangoFontDescription, pango_font_description_free> descr(
        pango_font_description_copy(pango_context_get_font_description(context)));
    pango_font_description_set_family(descr.get(), name.c_str());
    pango_font_description_set_weight(descr.get(), bold ? PANGO_WEIGHT_BOLD : PANGO_WEIGHT_NORMAL);
    pango_font_description_set_style(descr.get(), italic ? PANGO_STYLE_ITALIC : PANGO_STYLE_NORMAL);
    // Pango counts sizes in units of 1/PANGO_SCALE point, with PANGO_SCALE 1024: 10 points at zoom
    // 1.5 give 15360.
    pango_font_description_set_size(descr.get(), int(size_pts * scale * PANGO_SCALE));
    if (!find_family(context, descr.get(), name.c_str()))
        return nullptr;

    // The count of 1 is the table's; the reference for the caller is added at the return.
    // font_name stays the name that was asked for, even if the description now has a substitute
    // family. The font takes over the description and keeps the context alive.
    auto *sf = new StyleFont{
        1, name, size_pts, scale, bold, italic, {}, 0, Ref<PangoContext>::share(context), descr.release()};
    measure(sf);
    known->second = sf;
    return style_font_ref(sf);
}

StyleFont *style_font_new(PangoContext *context, const char *font_name, double size_pts, double scale, bool bold,
                          bool italic)
{
    g_return_val_if_fail(font_name != nullptr, nullptr);
    g_return_val_if_fail(size_pts > 0, nullptr);
    // Each try gives up one thing more: the family, then the size, bold, italic and at last the
    // zoom. A failed try leaves its null in the table, so repeating the request costs only
    // lookups.
    StyleFont *font = style_font_load(context, font_name, size_pts, scale, bold, italic);
    if (!font)
        font = style_font_load(context, default_font_name, size_pts, scale, bold, italic);
    if (!font)
        font = style_font_load(context, default_font_name, default_font_size, scale, bold, italic);
    if (!font)
        font = style_font_load(context, default_font_name, default_font_size, scale, false, italic);
    if (!font)
        font = style_font_load(context, default_font_name, default_font_size, scale, false, false);
    if (!font) // it was there when the program started
        font = style_font_load(context, default_font_name, default_font_size, 1, false, false);
    return font;
}

StyleFont *style_font_ref(StyleFont *sf)
{
    g_return_val_if_fail(sf != nullptr, nullptr);
    ++sf->ref_count;
    return sf;
}

void style_font_unref(StyleFont *sf)
{
    g_return_if_fail(sf != nullptr);
    g_return_if_fail(sf->ref_count > 0);
    // The table's own reference keeps the count at 1 or more until style_shutdown, so a font that
    // no one uses stays ready for the next request.
    if (--sf->ref_count > 0)
        return;
    pango_font_description_free(sf->font_descr);
    delete sf;
}

// ---- All fonts

const std::vector<std::string> &quadrel_font_families()
{
    return families;
}

void pango_context_follow_resolution(PangoContext *context)
{
    pango_cairo_context_set_resolution(context, 72 * qdl_app_dpi_to_pixels());
}

void style_fonts_follow_resolution()
{
    for (const auto &[key, font] : fonts)
        if (font) {
            pango_context_follow_resolution(font->context.get());
            measure(font);
        }
}

PangoContext *qdl_pango_context_get()
{
    // A display may supply the context; otherwise it comes from a new font map, which the context
    // itself keeps alive after our reference goes.
    PangoContext *context = core_display.font_context ? core_display.font_context() : nullptr;
    if (!context) {
        const Ref<PangoFontMap> map(pango_cairo_font_map_new());
        context = pango_font_map_create_context(map.get());
    }
    pango_context_follow_resolution(context);
    pango_context_set_language(context, pango_language_get_default());
    pango_context_set_base_dir(context, PANGO_DIRECTION_LTR);
    return context;
}

static void read_families(PangoContext *context)
{
    PangoFontFamily **list;
    int count;
    pango_context_list_families(context, &list, &count);
    const Owned<PangoFontFamily *, g_free> own_list(list);
    for (int i = 0; i < count; ++i)
        families.push_back(pango_font_family_get_name(list[i]));
    std::sort(families.begin(), families.end(),
              [](const std::string &a, const std::string &b) { return g_utf8_collate(a.c_str(), b.c_str()) < 0; });
}

Ref<PangoContext> print_pango_context(cairo_t *cr, double zoom)
{
    Ref context(pango_cairo_create_context(cr));
    // Undoes the zoom in the fonts: a 10 point font made for zoom 2 has 20 points, and at 72 / 2 =
    // 36 dots per inch it takes 10 units again.
    pango_cairo_context_set_resolution(context.get(), 72 / zoom);
    pango_context_set_round_glyph_positions(context.get(), false);
    const Owned<cairo_font_options_t, cairo_font_options_destroy> options(cairo_font_options_create());
    cairo_font_options_set_hint_style(options.get(), CAIRO_HINT_STYLE_NONE);
    cairo_font_options_set_hint_metrics(options.get(), CAIRO_HINT_METRICS_OFF);
    pango_cairo_context_set_font_options(context.get(), options.get());
    return context;
}

void style_init()
{
    const Ref<PangoContext> context(qdl_pango_context_get());
    // Must come before the first load: a family that isn't in the list counts as missing.
    read_families(context.get());

    // Sets the defaults before it tries them, so after the first success they name the font that
    // loaded. A size below 1 fails without a try, and the next candidate follows.
    const auto load = [&](const char *name, double size) {
        default_font_name = name;
        default_font_size = size;
        return OwnedFont(size >= 1 ? style_font_load(context.get(), name, size, 1, false, false) : nullptr);
    };
    OwnedFont font = load(qdl_app_prefs->defaultfont_name.c_str(), qdl_app_prefs->defaultfont_size);
    if (!font) {
        g_warning("Configured default font '%s %f' not available, trying fallback...", default_font_name.c_str(),
                  default_font_size);
        font = load("Albany", 10);
    }
    if (!font) {
        g_warning("Fallback font '%s %f' not available, trying 'fixed'...", default_font_name.c_str(),
                  default_font_size);
        font = load("fixed", 10);
    }
    if (!font) {
        g_warning("Even 'fixed 10' failed ??  We're going to exit now,"
                  "there is something wrong with your font configuration");
        exit(1);
    }
    quadrel_default_font_width = font->approx_width.pts.digit;
}

void style_shutdown()
{
    // One reference should be left, the table's. A font that is still held elsewhere is reported
    // and lives on until its last holder lets go.
    for (const auto &[key, font] : fonts) {
        if (!font)
            continue;
        if (font->ref_count != 1)
            g_warning("Font %s has %d references instead of the expected single.", font->font_name.c_str(),
                      font->ref_count);
        style_font_unref(font);
    }
    fonts.clear();
    families.clear();
}
