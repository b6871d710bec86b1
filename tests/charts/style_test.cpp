/*
 * Checks how styles are computed, stored and filled in by the theme. The storing tests send a
 * style through an XML node in memory and compare the copy with the original, while the theme
 * tests fill in styles for given indexes and look at colours and markers. A flag or an exempt part
 * in the style decides whether the theme may touch a value.
 */
#include "base/text.h"
#include "charts/persist.h"
#include "charts/series.h"
#include "charts/theme.h"
#include "support/scratch_folder.h"
#include "support/stub_renderer.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// Written and read back.
static Ref<OvgStyle> reread(const OvgStyle *style)
{
    // The document owns the node and is freed on return, so the copy has to stand on its own. It
    // starts as a new style, which means that a value missing from the XML shows up as a default.
    const Owned<xmlDoc, xmlFreeDoc> doc(xmlNewDoc(nullptr));
    xmlNode *node = xmlNewDocNode(doc.get(), nullptr, reinterpret_cast<const xmlChar *>("property"), nullptr);
    xmlDocSetRootElement(doc.get(), node);
    ovg_persist_dom_save(reinterpret_cast<const OvgPersist *>(style), node);
    Ref copy(ovg_style_new());
    EXPECT_TRUE(ovg_persist_dom_load(OVG_PERSIST(copy.get()), node));
    return copy;
}

// The second colour is derived from the first: 0 is white, 50 the colour itself, 100 black, with
// straight lines between. At 70 the colour is 20 / 50 = 0.4 of the way to black, so 0xff becomes
// 255 * 0.6 = 153 = 0x99, and 0x99 becomes 92 = 0x5c. At 25 it is halfway to white, and 0x99
// becomes 0xcc. Opacity moves as well: at 75 an alpha of 0x80 goes halfway to 0xff, giving 0xc0.
TEST(ChartStyle, BrightnessLeadsFromWhiteOverTheColourToBlack)
{
    core_start();
    const Ref style(ovg_style_new());
    style->fill.type = OVG_FILL_STYLE_GRADIENT;
    const struct {
        OvColor start;
        float brightness;
        OvColor end;
    } cases[] = {{0xffff99ff, 70, 0x99995cff},  {0xffff99ff, 25, 0xffffccff}, {0xffff99ff, 0, 0xffffffff},
                 {0xffff99ff, 100, 0x000000ff}, {0x80408080, 75, 0x402040c0}, {0x80408080, 50, 0x80408080}};
    for (const auto &[start, brightness, end] : cases) {
        style->fill.pattern.back = start;
        ovg_style_set_fill_brightness(style.get(), brightness);
        EXPECT_EQ(style->fill.pattern.fore, end) << brightness;
        const Ref copy = reread(style.get());
        EXPECT_EQ(copy->fill.pattern.fore, end);
        EXPECT_EQ(copy->fill.brightness, brightness);
    }
}

// The values differ from one another, so that two mixed-up fields would be noticed, and 0.25 has
// an exact binary form, which allows comparing with ==.
TEST(ChartStyle, ComesBackFromAFile)
{
    core_start();
    const Ref style(ovg_style_new());
    style->outline = {.width = 0.25f, .dash = OV_LINE_DASH_DOT, .color = 0x11223344, .auto_color = false};
    // A negative width means no line. It comes back as 0, which is just as invisible, so the copy
    // needn't have the same number.
    style->line = {.width = -2};
    style->fill.type = OVG_FILL_STYLE_GRADIENT;
    style->fill.gradient_dir = OV_GRADIENT_SE_TO_NW;
    style->fill.pattern = {0x01020304, 0x05060708, OV_PATTERN_SOLID};
    style->marker.auto_shape = false;
    ov_marker_set_shape(style->marker.marker_object.get(), OV_MARKER_BUTTERFLY);
    ov_marker_set_size(style->marker.marker_object.get(), 12);
    ovg_style_set_font(style.get(), pango_font_description_from_string("Serif Bold 14"));
    const Ref copy = reread(style.get());
    EXPECT_FALSE(ovg_style_is_line_visible(copy.get()));
    EXPECT_EQ(copy->line.width, 0);
    EXPECT_EQ(copy->outline.width, 0.25f);
    EXPECT_EQ(copy->outline.dash, OV_LINE_DASH_DOT);
    EXPECT_EQ(copy->outline.color, 0x11223344u);
    EXPECT_EQ(copy->fill.gradient_dir, OV_GRADIENT_SE_TO_NW);
    EXPECT_EQ(copy->fill.pattern.fore, 0x01020304u);
    EXPECT_EQ(copy->fill.pattern.back, 0x05060708u);
    EXPECT_FALSE(copy->marker.auto_shape);
    EXPECT_TRUE(copy->marker.auto_fill);
    EXPECT_EQ(ov_marker_get_shape(copy->marker.marker_object.get()), OV_MARKER_BUTTERFLY);
    EXPECT_EQ(ov_marker_get_size(copy->marker.marker_object.get()), 12);
    EXPECT_EQ(ov_font_as_str(copy->font.font.get()), "Serif Bold 14");
    // A font size beyond the limit doesn't fail the reading; it comes back as 1000.
    ovg_style_set_font(style.get(), pango_font_description_from_string("Sans 65536"));
    EXPECT_EQ(ov_font_as_str(reread(style.get())->font.font.get()), "Sans 1000");
}

TEST(ChartStyle, KeepsThePictureOfItsFillInTheFile)
{
    core_start();
    const ScratchFolder folder;
    const std::string file = folder / "dots.png";
    const Ref picture(gdk_pixbuf_new(GDK_COLORSPACE_RGB, false, 8, 3, 2));
    gdk_pixbuf_fill(picture.get(), 0x336699ff);
    ASSERT_TRUE(gdk_pixbuf_save(picture.get(), file.c_str(), "png", nullptr, nullptr));
    const Ref style(ovg_style_new());
    ovg_style_set_fill_image_filename(style.get(), file.c_str());
    style->fill.image_fit = OVG_IMAGE_TILED;
    // With the file gone the picture can only come from the style itself. Going through XML twice
    // shows that a style that was read can write its picture again.
    remove(file.c_str());
    const Ref copy = reread(reread(style.get()).get());
    EXPECT_EQ(copy->fill.image_fit, OVG_IMAGE_TILED);
    ASSERT_TRUE(copy->fill.image);
    EXPECT_EQ(gdk_pixbuf_get_width(copy->fill.image.get()), 3);
    // Byte 1 is the green of the first pixel, the 0x66 of 0x336699.
    EXPECT_EQ(gdk_pixbuf_read_pixels(copy->fill.image.get())[1], 0x66);

    // The pixels are reduced to a size that can be drawn, but image_width keeps the 40001 of the
    // file, so the size of the original isn't lost.
    const Ref strip(gdk_pixbuf_new(GDK_COLORSPACE_RGB, false, 8, 40001, 2)); // longer than can be drawn
    ASSERT_TRUE(gdk_pixbuf_save(strip.get(), file.c_str(), "png", nullptr, nullptr));
    ovg_style_set_fill_image_filename(style.get(), file.c_str());
    ASSERT_TRUE(style->fill.image);
    EXPECT_LT(gdk_pixbuf_get_width(style->fill.image.get()), 32768);
    EXPECT_EQ(style->fill.image_width, 40001);
}

// A series and a single point with the same index have to look the same, so each case runs for
// both. The style is new each time, which keeps one case from leaving anything to the next.
TEST(ChartTheme, GivesSeriesOneColourAfterTheOther)
{
    core_start();
    const struct {
        int index;
        OvColor fill, line;
        OvMarkerShape shape;
        bool filled;
    } cases[] = {{3, 0xceffffff, 0x00ffffff, OV_MARKER_X, false},
                 {9, 0xff00ffff, 0xceffffff, OV_MARKER_DIAMOND, true},
                 {54, 0x808080ff, 0xceceffff, OV_MARKER_DIAMOND, true},
                 {55, 0x9c9cffff, 0x000080ff, OV_MARKER_SQUARE, true}};
    const Ref series(static_cast<OvgObject *>(g_object_new(ovg_series_get_type(), nullptr)));
    const Ref point(static_cast<OvgObject *>(g_object_new(ovg_series_element_get_type(), nullptr)));
    for (const auto &[index, fill, line, shape, filled] : cases)
        for (const OvgObject *obj : {series.get(), point.get()}) {
            const Ref style(ovg_style_new());
            ovg_theme_fillin_style(nullptr, style.get(), obj, index, false);
            const OvMarker *marker = style->marker.marker_object.get();
            EXPECT_EQ(style->fill.pattern.back, fill) << index;
            EXPECT_EQ(style->line.color, line) << index;
            EXPECT_EQ(ov_marker_get_shape(marker), shape) << index;
            // The marker's fill follows the line's colour. The X at index 3 is drawn without a
            // fill, and its colour is 0, fully transparent.
            EXPECT_EQ(ov_marker_get_fill_color(marker), filled ? line : 0) << index;
        }
}

// Two ways keep the theme off. A cleared automatic flag protects a single colour, while
// palette_exempt_parts protects a whole part: the marker's shape stays at none although index 5
// would otherwise give it one.
TEST(ChartTheme, LeavesAPersonsChoicesAlone)
{
    StubChart c;
    OvgSeries *series = c.add_series(c.add_plot(), {1, 2});
    const Ref style(ovg_style_dup(series->style.get()));
    style->fill.pattern.back = 0x123456ff;
    style->fill.auto_back = false;
    style->palette_exempt_parts = OVG_STYLE_MARKER;
    ov_marker_set_shape(style->marker.marker_object.get(), OV_MARKER_NONE);
    ovg_theme_fillin_style(nullptr, style.get(), series, 5, false);
    EXPECT_EQ(style->fill.pattern.back, 0x123456ffu);
    EXPECT_EQ(ov_marker_get_shape(style->marker.marker_object.get()), OV_MARKER_NONE);
}
