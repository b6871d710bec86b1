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
    EXPECT_EQ(shown(white.get()), "f373 f373 fd7d");
    EXPECT_EQ(shown(black.get()), "7373 7373 7d7d");
}

TEST(Fonts, AreMadeOnceAndAMissingFamilyGivesTheDefaultOne)
{
    core_start();
    const Ref<PangoContext> context(qdl_pango_context_get());
    const auto font = [&](const char *name, double zoom) {
        return OwnedFont(style_font_new(context.get(), name, 14, zoom, true, false));
    };
    const OwnedFont plain = font(qdl_app_prefs->defaultfont_name.c_str(), 1);
    EXPECT_EQ(font("NoSuchFont", 1), plain);
    EXPECT_EQ(plain->size_pts, 14);
    EXPECT_TRUE(plain->is_bold);
    EXPECT_STREQ(pango_font_description_get_family(font("Arial", 1)->font_descr), "Sans");

    const OwnedFont large = font(qdl_app_prefs->defaultfont_name.c_str(), 2);
    EXPECT_NEAR(large->approx_width.pixels.digit, 2 * plain->approx_width.pixels.digit, 2);
    EXPECT_NEAR(large->approx_width.pts.digit, plain->approx_width.pts.digit, 0.8); // as wide on paper
    EXPECT_NEAR(large->height, 2 * plain->height, 2);
}
