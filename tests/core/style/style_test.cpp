/*
 * Checks the parts from which styles are made: shared colors and fonts, styles that hold only some
 * elements, the alignment a value gets by default, and the pixels a fill paints. Equal colors and
 * fonts are one record, so the tests compare the records as well as what is in them. Tests without
 * a TestBook call core_start first, and the owning wrappers give back their references at the end
 * of the scope.
 */
#include "base/text.h"
#include "core/prefs/prefs.h"
#include "core/sheet/sheet.h"
#include "core/style/fill_pattern.h"
#include "core/style/sheet_style.h"
#include "core/style/style_font.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

static std::string shown(const StyleColor *color)
{
    return text_printf("%04x %04x %04x", color->selected_color.red, color->selected_color.green,
                       color->selected_color.blue);
}

TEST(Colors, AreSharedAndAutomaticOnesStandApart)
{
    core_start();
    const OwnedColor black(style_color_new(0, 0, 0)), again(style_color_new_name("black")), white(style_color_white());
    const OwnedColor automatic(style_color_auto_font());
    EXPECT_EQ(black.get(), again.get());
    EXPECT_FALSE(style_color_equal(black.get(), automatic.get()));
    // White and black stay 0x8000 apart in each channel when selected, half of what separates them
    // otherwise, so light and dark can still be told apart.
    EXPECT_EQ(shown(white.get()), "f373 f373 fd7d");
    EXPECT_EQ(shown(black.get()), "7373 7373 7d7d");
}

TEST(Fonts, AreMadeOnceAndAMissingFamilyGivesTheDefaultOne)
{
    core_start();
    const Ref<PangoContext> context(qdl_pango_context_get());
    // Asks for a bold font of 14 points, so only the family and the zoom vary.
    const auto font = [&](const char *name, double zoom) {
        return OwnedFont(style_font_new(context.get(), name, 14, zoom, true, false));
    };
    const OwnedFont plain = font(qdl_app_prefs->defaultfont_name.c_str(), 1);
    EXPECT_EQ(font("NoSuchFont", 1), plain);
    EXPECT_EQ(plain->size_pts, 14);
    EXPECT_TRUE(plain->is_bold);
    EXPECT_STREQ(pango_font_description_get_family(font("Arial", 1)->font_descr), "Liberation Sans"); // as wide

    const OwnedFont large = font(qdl_app_prefs->defaultfont_name.c_str(), 2);
    // Zoom counts for pixels and not for points; the margins leave room for rounding.
    EXPECT_NEAR(large->approx_width.pixels.digit, 2 * plain->approx_width.pixels.digit, 2);
    EXPECT_NEAR(large->approx_width.pts.digit, plain->approx_width.pts.digit, 0.8); // as wide on paper
    EXPECT_NEAR(large->height, 2 * plain->height, 2);

    const Ref<PangoContext> of_preview(qdl_pango_context_get());
    // Halved before a font is made from it. The two fonts below have the same name, size and zoom,
    // so they differ only if the resolution counts too when a font is looked up.
    pango_cairo_context_set_resolution(of_preview.get(), pango_cairo_context_get_resolution(context.get()) / 2);
    const OwnedFont small(style_font_new(of_preview.get(), "Arial", 20, 1, true, false));
    const OwnedFont usual(style_font_new(context.get(), "Arial", 20, 1, true, false));
    EXPECT_NEAR(usual->height, 2 * small->height, 2);
}

static OwnedStyle in_color(const char *color)
{
    OwnedStyle style(mstyle_new());
    mstyle_set_color(style.get(), MSTYLE_COLOR_FORE, style_color_new_name(color));
    return style;
}

TEST(Styles, FoldIntoWhatTheyHaveInCommon)
{
    core_start();
    const OwnedStyle common(mstyle_new());
    const auto has_color = [](const OwnedStyle &style) {
        return mstyle_is_element_set(style.get(), MSTYLE_COLOR_FORE);
    };
    const auto differs = [](const OwnedStyle &style) {
        return mstyle_is_element_conflict(style.get(), MSTYLE_COLOR_FORE);
    };
    // Each comparison folds one more style into the common one: the first color is taken over, a
    // different one makes a conflict, and a later one doesn't lift it.
    mstyle_compare(common.get(), in_color("red").get());
    EXPECT_TRUE(has_color(common));
    mstyle_compare(common.get(), in_color("blue").get());
    EXPECT_TRUE(differs(common));
    mstyle_compare(common.get(), in_color("blue").get());
    EXPECT_TRUE(differs(common));

    // The conflict lies on top and wins over the plain red below it.
    const OwnedStyle merged(mstyle_copy_merge(in_color("red").get(), common.get()));
    EXPECT_TRUE(differs(merged));
    mstyle_unset_element(common.get(), MSTYLE_COLOR_FORE);
    EXPECT_TRUE(mstyle_empty(common.get()));
}

TEST(Styles, AlignGeneralCellsByTheirValue)
{
    TestBook book("TRUE | text | 3.5 | 7 | =1/0");
    const QdlStyle *style = sheet_style_get(book.sheet(), 0, 0);
    const std::pair<const char *, StyleHAlignFlags> cases[] = {
        {"A1", HALIGN_CENTER}, {"B1", HALIGN_LEFT}, {"C1", HALIGN_RIGHT}, {"D1", HALIGN_RIGHT}, {"E1", HALIGN_CENTER}};
    for (const auto &[place, align] : cases)
        EXPECT_EQ(style_default_halign(style, book.cell(place)), align) << place;
    // The cell now shows the text of its formula instead of the error, and is aligned as text.
    book.sheet()->display_formulas = true;
    EXPECT_EQ(style_default_halign(style, book.cell("E1")), HALIGN_LEFT);
}

// What a fill paints at the top left pixels of the first row, 0xRRGGBB; "" where there is no background.
static std::string painted(int pattern, bool is_selected, bool on_paper)
{
    const OwnedStyle style(mstyle_new());
    mstyle_set_pattern(style.get(), pattern);
    mstyle_set_color(style.get(), MSTYLE_COLOR_BACK, style_color_white());
    mstyle_set_color(style.get(), MSTYLE_COLOR_PATTERN, style_color_new_name("red"));
    const Owned<cairo_surface_t, cairo_surface_destroy> surface(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 8, 1));
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(surface.get()));
    // Paper and screen have a function each, and only the one for the screen is told of a
    // selection. False means that there is nothing to paint.
    if (on_paper ? !quadrel_background_set_pc(style.get(), cr.get())
                 : !quadrel_background_set_gc(style.get(), cr.get(), is_selected))
        return "";
    cairo_paint(cr.get());
    cairo_surface_flush(surface.get());
    const auto *pixels = reinterpret_cast<const uint32_t *>(cairo_image_surface_get_data(surface.get()));
    return text_printf("%06x %06x", pixels[0] & 0xffffff, pixels[1] & 0xffffff);
}

TEST(Backgrounds, ShowThePatternColorOnTheBackground)
{
    core_start();
    EXPECT_EQ(painted(0, true, false), "");
    EXPECT_EQ(painted(1, false, false), "ffffff ffffff");
    // The upper bytes of f373 f373 fd7d, the selected form of white in the test of colors.
    EXPECT_EQ(painted(1, true, false), "f3f3fd f3f3fd");
    EXPECT_EQ(painted(15, false, false), "ff0000 ffffff"); // from the top left to the bottom right
    EXPECT_EQ(painted(3, false, true), "ff7373 ff7373");   // a shade on paper
    EXPECT_EQ(painted(15, false, true), "ff0000 ffffff");
    EXPECT_EQ(painted(24, false, true), "ff0000 ff0000");
}
