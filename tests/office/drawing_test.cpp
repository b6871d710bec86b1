/*
 * Draws patterns, gradients, dashes and markers on small pictures and compares pixels, sizes and
 * cairo settings with expected ones. pixel() turns a single pixel into colour text, so a failed
 * check shows its channels. Other tests turn kinds into their file names and back, or look through
 * the swatch lists from which a kind is chosen. No state passes from one test to the next.
 */
#include "office/gradient.h"
#include "office/line_dash.h"
#include "office/marker.h"
#include "office/pattern.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

static std::string pixel(const GdkPixbuf *picture, int x, int y)
{
    // Needs four bytes for each pixel, in the order red, green, blue, alpha. Rows are found by the
    // rowstride, which may be more than 4 * width.
    const guint8 *p = gdk_pixbuf_read_pixels(picture) + y * gdk_pixbuf_get_rowstride(picture) + 4 * x;
    return ov_color_as_str(OvColor(p[0]) << 24 | p[1] << 16 | p[2] << 8 | p[3]);
}

static const OvColor red = 0xff0000ff, blue = 0x0000ffff;

TEST(Pattern, RepeatsFromTheLeftEdgeAndFromRowZero)
{
    const OvPattern grey75 = {red, blue, OV_PATTERN_GREY75};
    const Ref picture(ov_picture_new(20, 10, [&](cairo_t *cr) {
        ov_pattern_set_source(&grey75, 3, cr);
        cairo_rectangle(cr, 3, 8, 17, 2);
        cairo_fill(cr);
    }));
    std::vector<int> back[2];
    for (int row : {0, 1})
        for (int x = 3; x < 20; ++x)
            if (pixel(picture.get(), x, 8 + row) == ov_color_as_str(blue))
                back[row].push_back(x);
            else
                EXPECT_EQ(pixel(picture.get(), x, 8 + row), ov_color_as_str(red));
    // Blue takes one pixel in four. The pattern starts at x = 3, so the first blue of row 8 has
    // offset 5 - 3 = 2 and that of row 9 has 3 - 3 = 0. Counted from x = 0, row 8 would have blue
    // at 6, 10, 14 and 18.
    EXPECT_THAT(back[0], ElementsAre(5, 9, 13, 17));
    EXPECT_THAT(back[1], ElementsAre(3, 7, 11, 15, 19));
}

TEST(Pattern, KnowsWhenItIsOneColour)
{
    struct {
        OvPattern pattern;
        std::optional<OvColor> solid;
    } const cases[] = {
        {{red, blue, OV_PATTERN_SOLID}, blue},
        {{red, blue, OV_PATTERN_FOREGROUND_SOLID}, red},
        {{red, red, OV_PATTERN_GREY50}, red},
        {{red, blue, OV_PATTERN_GREY50}, std::nullopt},
    };
    for (const auto &c : cases) {
        OvColor color = 0;
        EXPECT_EQ(ov_pattern_is_solid(&c.pattern, &color), c.solid.has_value());
        // A pattern of two colours must leave color untouched, hence the fresh 0 for each case.
        EXPECT_EQ(color, c.solid.value_or(0));
    }
}

TEST(Drawing, KindsAreNamedInFiles)
{
    // Two patterns share one name, so OV_PATTERN_THIN_REV_DIAG comes back as OV_PATTERN_REV_DIAG.
    for (int type = 0; type < OV_PATTERN_MAX; ++type)
        EXPECT_EQ(ov_pattern_from_str(ov_pattern_as_str(OvPatternType(type))),
                  type == OV_PATTERN_THIN_REV_DIAG ? OV_PATTERN_REV_DIAG : type);
    for (int direction = 0; direction < OV_GRADIENT_MAX; ++direction)
        EXPECT_EQ(ov_gradient_dir_from_str(ov_gradient_dir_as_str(OvGradientDirection(direction))), direction);
    for (int type = 0; type < OV_LINE_MAX; ++type)
        EXPECT_EQ(ov_line_dash_from_str(ov_line_dash_as_str(OvLineDashType(type))), type);
    for (int shape = 0; shape < OV_MARKER_MAX; ++shape)
        EXPECT_EQ(ov_marker_shape_from_str(ov_marker_shape_as_str(OvMarkerShape(shape))), shape);

    EXPECT_EQ(ov_pattern_from_str("Bricks"), OV_PATTERN_SOLID);
    EXPECT_EQ(ov_marker_shape_from_str("TRIANGLE-UP"), OV_MARKER_TRIANGLE_UP);
    EXPECT_STREQ(ov_pattern_as_str(OV_PATTERN_MAX), "none");
    EXPECT_STREQ(ov_gradient_dir_as_str(OV_GRADIENT_MAX), "pattern");
    EXPECT_STREQ(ov_line_dash_as_str(OV_LINE_MAX), "none");
    EXPECT_STREQ(ov_marker_shape_as_str(OV_MARKER_MAX), "pattern");
}

TEST(Gradient, RunsTheWayItIsNamed)
{
    // The red in the corners and the middle of a box that goes from black to red.
    const auto reds = [](const GdkPixbuf *picture) {
        std::string text;
        // stoi reads the red channel in base 16 and stops at the first colon. Values up to 85 give
        // -, up to 170 give + and the rest *; 128 * 3 / 256 is 1, a +.
        for (const auto &[x, y] : {std::pair(0, 0), {19, 0}, {0, 19}, {19, 19}, {10, 10}})
            text += "-+*"[std::stoi(pixel(picture, x, y), nullptr, 16) * 3 / 256];
        return text; // nw ne sw se middle
    };
    // Indexed by swatch id. The first look, --**+, has black upper corners, red lower ones and a
    // middle in between: it runs from top to bottom.
    const char *const looks[] = {"--**+", "**--+", "----*", "****-", "-*-*+", "*-*-+", "----*", "****-",
                                 "-++*+", "*++-+", "-**-*", "*--*-", "+-*++", "+*-++", "*--**", "-**--"};
    const OvSwatchList list = ov_gradient_swatches(OV_COLOR_BLACK, red);
    ASSERT_EQ(list.swatches.size(), std::size(looks));
    for (const OvSwatch &swatch : list.swatches)
        EXPECT_EQ(reds(swatch.picture.get()), looks[swatch.id])
            << ov_gradient_dir_as_str(OvGradientDirection(swatch.id));
}

TEST(Gradient, BoxWithoutHeightStillPaints)
{
    // The box begins and ends at y = 1, so the gradient has no length. Row 0 must still get the
    // start colour and row 2 the end colour.
    const Ref picture(ov_picture_new(3, 3, [&](cairo_t *cr) {
        ov_gradient_set_source(OV_GRADIENT_N_TO_S, blue, red, 0, 1, 3, 1, cr);
        cairo_paint(cr);
    }));
    EXPECT_EQ(pixel(picture.get(), 1, 0), ov_color_as_str(blue));
    EXPECT_EQ(pixel(picture.get(), 1, 2), ov_color_as_str(red));
}

TEST(LineDash, IsMeasuredInWidthsOfTheLine)
{
    const Ref picture(ov_picture_new(1, 1, [&](cairo_t *cr) {
        double dashes[6], offset;
        EXPECT_TRUE(ov_line_dash_set(OV_LINE_DASH, 2, cr));
        // Has to stop on failure: cairo_get_dash writes as many values as this count, and dashes
        // holds six. At width 2 the lengths 36 and 12 are 18 and 6 line widths.
        ASSERT_EQ(cairo_get_dash_count(cr), 2);
        cairo_get_dash(cr, dashes, &offset);
        EXPECT_TRUE(offset == 0.5 && dashes[0] == 36 && dashes[1] == 12);
        EXPECT_TRUE(ov_line_dash_set(OV_LINE_SOLID, 2, cr));
        EXPECT_EQ(cairo_get_dash_count(cr), 0);
        // Dashes that are all 0 would put the context into an error state, so the status is
        // checked as well.
        EXPECT_TRUE(ov_line_dash_set(OV_LINE_DASH, 0, cr));
        EXPECT_EQ(cairo_status(cr), CAIRO_STATUS_SUCCESS);
        EXPECT_FALSE(ov_line_dash_set(OV_LINE_NONE, 2, cr));
    }));
}

TEST(Marker, PictureHasRoomForTheOutline)
{
    // The picture is 3 pixels wider than a marker of size 5 or 15, and 5 wider than one of size
    // 21. A size that is 0, tiny after scaling or far too large gives none.
    struct {
        int size;
        double scale;
        int side; // 0: no picture
    } const cases[] = {{5, 1, 8}, {15, 1, 18}, {21, 1, 26}, {5, 0.1, 0}, {0, 1, 0}, {G_MAXINT, 1, 0}};
    const Ref marker(ov_marker_new());
    EXPECT_EQ(ov_marker_get_pixbuf(marker.get(), 1), nullptr);
    ov_marker_set_shape(marker.get(), OV_MARKER_CIRCLE);
    for (const auto &c : cases) {
        ov_marker_set_size(marker.get(), c.size);
        const GdkPixbuf *picture = ov_marker_get_pixbuf(marker.get(), c.scale);
        EXPECT_EQ(picture ? gdk_pixbuf_get_width(picture) : 0, c.side);
    }
}

TEST(Marker, KeepsItsPictureWhileItsLookStays)
{
    const Ref marker(ov_marker_new());
    ov_marker_set_shape(marker.get(), OV_MARKER_SQUARE);
    // The reference held here keeps the old picture's address from being reused, so equal pointers
    // prove that nothing was drawn again.
    const Ref picture = Ref<GdkPixbuf>::share(ov_marker_get_pixbuf(marker.get(), 1));
    ov_marker_set_fill_color(marker.get(), OV_COLOR_WHITE);
    EXPECT_EQ(ov_marker_get_pixbuf(marker.get(), 1), picture.get());
    ov_marker_set_fill_color(marker.get(), red);
    EXPECT_EQ(pixel(ov_marker_get_pixbuf(marker.get(), 1), 4, 4), ov_color_as_str(red));

    const int large = gdk_pixbuf_get_width(ov_marker_get_pixbuf(marker.get(), 2));
    const Ref copy(ov_marker_dup(marker.get()));
    EXPECT_EQ(ov_marker_get_pixbuf(copy.get(), 2), ov_marker_get_pixbuf(marker.get(), 2));
    EXPECT_LT(gdk_pixbuf_get_width(ov_marker_get_pixbuf(copy.get(), 1)), large);
}

TEST(Marker, OfLinesIsNoSquareOfTheirColour)
{
    const Ref marker(ov_marker_new());
    ov_marker_set_shape(marker.get(), OV_MARKER_X);
    ov_marker_set_outline_color(marker.get(), red);
    for (const OvColor behind : {red, blue}) {
        ov_marker_set_fill_color(marker.get(), behind);
        // The area behind the lines is filled unless it has their colour, which would turn the
        // marker into a plain square.
        EXPECT_EQ(ov_marker_get_paths(marker.get()).fill->empty(), behind == red);
    }
}

TEST(Swatches, OfferEveryKindAndTheAutomaticOne)
{
    struct {
        const char *what;
        OvSwatchList list;
        size_t count;
        int width, automatic;
        const char *tooltip;
    } const cases[] = {
        {"patterns", ov_pattern_swatches(red, blue, OV_PATTERN_VERT), 25, 20, -7, "Automatic (Vertical Stripe)"},
        {"dashes", ov_line_dash_swatches(OV_LINE_SOLID), 7, 60, -1, "Automatic (Solid)"},
        {"markers", ov_marker_swatches(red, blue, OV_MARKER_NONE), 16, 18, 0, "Automatic (none)"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        ASSERT_EQ(c.list.swatches.size(), c.count);
        std::set<int> ids;
        for (const OvSwatch &swatch : c.list.swatches) {
            EXPECT_EQ(gdk_pixbuf_get_width(swatch.picture.get()), c.width);
            ids.insert(std::abs(swatch.id));
        }
        // The automatic swatch has the negated id of the kind it stands for, so one absolute value
        // occurs twice: 25 pattern swatches give 24 ids.
        EXPECT_EQ(ids.size(), c.count - 1);
        EXPECT_EQ(c.list.swatches.back().id, c.automatic);
        EXPECT_EQ(c.list.swatches.back().tooltip, c.tooltip);
    }
}
