/*
 * Checks that colours, packed as red, green, blue and alpha from the highest byte down, keep their
 * values as text and in Pango.
 */
#include "office/color.h"

#include <gtest/gtest.h>

TEST(Color, IsWrittenAsTextAndReadBack)
{
    const std::pair<OvColor, const char *> cases[] = {{OV_COLOR_BLACK, "0:0:0:FF"}, {0x80ff0c00, "80:FF:C:0"}};
    for (const auto &[color, text] : cases) {
        EXPECT_EQ(ov_color_as_str(color), text);
        EXPECT_EQ(ov_color_from_str(text), color);
    }
    // Text that isn't four numbers reads as 0, the same value as fully transparent black.
    for (const char *text : {"0:0:FF", "", "red"})
        EXPECT_EQ(ov_color_from_str(text), 0u) << text;
}

TEST(Color, KeepsFullChannelsFull)
{
    for (bool foreground : {true, false}) {
        PangoAttribute *attribute = ov_color_to_pango(0x80ff00ff, foreground);
        EXPECT_EQ(attribute->klass->type, foreground ? PANGO_ATTR_FOREGROUND : PANGO_ATTR_BACKGROUND);
        const PangoColor &color = reinterpret_cast<PangoAttrColor *>(attribute)->color;
        // Pango's channels have 16 bits, so each byte is repeated: 0x80 becomes 0x8080.
        EXPECT_TRUE(color.red == 0x8080 && color.green == 0xffff && color.blue == 0);
        pango_attribute_destroy(attribute);
    }
}
