/*
 * Checks the registry that keeps one counted record for each font description. The fixture starts
 * the registry before a test body and ends it afterwards; the last test does both itself, because
 * its font outlives the registry. References taken by name or by index are given back with
 * ov_font_unref.
 */
#include "office/font.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace
{
struct Fonts : testing::Test {
    Fonts() { ov_font_init(); }
    ~Fonts() { ov_font_shutdown(); }
};
} // namespace

TEST_F(Fonts, OneRecordStandsForEachDescription)
{
    OvFont *standard = ov_font_new_by_name("Sans 8");
    EXPECT_EQ(standard->ref_count, 3); // the registry, the library and this test
    EXPECT_EQ(ov_font_new_by_index(0), standard);
    EXPECT_EQ(ov_font_as_str(standard), "Sans 8");
    OvFont *bold = ov_font_new_by_name("Sans Bold 8");
    EXPECT_FALSE(ov_font_eq(standard, bold));
    // standard is released twice, once for the lookup by name and once for the one by index.
    for (OvFont *font : {standard, standard, bold})
        ov_font_unref(font);
}

TEST_F(Fonts, TakeWhatTheirNamesLeaveOutFromTheStandardFont)
{
    for (const auto &[name, full] :
         {std::pair("12", "Sans 12"), {"Bold 9", "Sans Bold 9"}, {"Serif", "Serif 8"}, {"", "Sans 8"}}) {
        OvFont *font = ov_font_new_by_name(name);
        EXPECT_EQ(ov_font_as_str(font), full);
        ov_font_unref(font);
    }
}

TEST_F(Fonts, WatchersSeeAFontGoAndItsIndexIsUsedAgain)
{
    std::vector<std::string> seen;
    // Watchers hold seen by reference, so they must be unregistered before the body ends: the
    // fixture shuts the registry down after seen is gone.
    const auto watcher = [&](const char *name) {
        return ov_font_cache_register(
            [&seen, name](const OvFont *font) { seen.push_back(name + ov_font_as_str(font)); });
    };
    const int first = watcher("first: "), second = watcher("second: ");
    OvFont *a = ov_font_new_by_name("Sans 9"), *b = ov_font_new_by_name("Sans 10"), *c = ov_font_new_by_name("Sans 11");
    ov_font_unref(a);
    ov_font_cache_unregister(second);
    ov_font_unref(b);
    // The newest watcher is called first, while the font can still be read.
    EXPECT_THAT(seen, testing::ElementsAre("second: Sans 9", "first: Sans 9", "first: Sans 10"));

    // The standard font has index 0 and a, b, c had 1, 2, 3. With 1 and 2 free, 2 is taken.
    OvFont *d = ov_font_new_by_name("Sans 12"); // takes the highest free index
    EXPECT_EQ(d->font_index, 2);
    EXPECT_EQ(c->font_index, 3);
    ov_font_unref(c);
    ov_font_unref(d);
    ov_font_cache_unregister(first);
}

TEST(FontRegistry, FontStillHeldAtTheEndStaysUsable)
{
    ov_font_init();
    OvFont *font = ov_font_new_by_name("Sans 9");
    ov_font_shutdown();
    EXPECT_EQ(ov_font_as_str(font), "Sans 9");
    ov_font_unref(font);
}
