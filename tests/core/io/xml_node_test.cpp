/*
 * Writes attributes to a single XML node and reads them back, as text or as a number, a flag or a
 * colour. The tests fix the exact text that is written and show which texts the readers accept.
 */
#include "core/io/xml_node.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

namespace
{
struct XmlNode : testing::Test {
    XmlNode() { core_start(); }

    // Made before the constructor's body runs, and freed with xmlFreeNode after each test.
    Owned<xmlNode, xmlFreeNode> node{xmlNewNode(nullptr, reinterpret_cast<const xmlChar *>("a"))};
};
} // namespace

TEST_F(XmlNode, NumbersKeepTheirDigits)
{
    // 0 and numbers from 1e-6 to 1e9 can appear with six decimals, whereas 1e-7 gets an exponent.
    // With a precision of 4, 123.456 is rounded to 123.5.
    static constexpr struct {
        double number;
        int precision;
        const char *text;
    } cases[] = {{0, 15, "0.000000"},  {1e9, 15, "1000000000.000000"}, {1e-6, 15, "0.000001"},
                 {0.5, 15, "0.5"},     {123.456, 4, "123.5"},          {1e-7, 15, "1e-07"},
                 {1e200, -1, "1e+200"}};
    for (const auto &[number, precision, text] : cases) {
        xml_node_set_double(node.get(), "n", number, precision);
        EXPECT_EQ(xml_node_get_cstr(node.get(), "n"), text);
    }
}

TEST_F(XmlNode, TextsAreReadAsValues)
{
    static constexpr struct {
        const char *text;
        bool flag;
        int number; // -1: none
    } cases[] = {{"TRUE", true, -1}, {"yes", false, -1},     {"1", true, 1},
                 {"10", false, 10},  {" +12abc", false, 12}, {"99999999999", false, -1}};
    for (const auto &[text, flag, number] : cases) {
        xml_node_set_cstr(node.get(), "v", text);
        // Starting from the opposite value shows that the reader really stores its result, even
        // when it is false.
        bool read_flag = !flag;
        int read_number = -1;
        EXPECT_TRUE(xml_node_get_bool(node.get(), "v", &read_flag));
        EXPECT_EQ(read_flag, flag) << text;
        // A text without a number, or with one too large for an int, is refused and leaves -1 in
        // place. Text after the digits is ignored.
        EXPECT_EQ(xml_node_get_int(node.get(), "v", &read_number), number != -1) << text;
        EXPECT_EQ(read_number, number) << text;
    }
}

TEST_F(XmlNode, ColoursHaveSixteenBitsAChannel)
{
    // Each byte is doubled, 0x80 to 8080, and the last byte, 40, is not written. Reading therefore
    // gives ff in its place.
    xml_node_set_ovcolor(node.get(), "c", 0xff008040);
    EXPECT_EQ(xml_node_get_cstr(node.get(), "c"), "FFFF:0:8080");
    uint32_t color = 0;
    EXPECT_TRUE(xml_node_get_ovcolor(node.get(), "c", &color));
    EXPECT_EQ(color, 0xff0080ffu);
    xml_node_set_cstr(node.get(), "c", "FFFF:0");
    EXPECT_FALSE(xml_node_get_ovcolor(node.get(), "c", &color));
}
