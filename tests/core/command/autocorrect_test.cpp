#include "core/command/autocorrect.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

TEST(Autocorrect, CorrectsWhatIsTyped)
{
    const struct {
        const char *typed, *text;
    } cases[] = {
        {"THe TWo WOrds", "The Two Words"},
        {"THE ThE T.V. I AM", "THE ThE T.V. I AM"},
        {"I THink", "I THink"},
        {"ÄÖl und ÖL", "Äöl und ÖL"},
        {"TUesday and tuesday", "Tuesday and Tuesday"},
        {"MOnday monday monday", "Monday Monday monday"},
        {"sundays", "Sundays"},
        {"", ""},
    };
    TestBook book;
    for (const auto &c : cases)
        EXPECT_EQ(autocorrect_tool(c.typed), c.text);
    book.type("A1", "on monday");
    EXPECT_EQ(book.value("A1"), "on Monday");

    autocorrect_set_feature(AUTOCORRECT_INITIAL_CAPS, false);
    autocorrect_set_feature(AUTOCORRECT_DAY_NAMES, false);
    EXPECT_EQ(autocorrect_tool("MOnday monday"), "MOnday monday");
    autocorrect_set_feature(AUTOCORRECT_INITIAL_CAPS, true);
    autocorrect_set_feature(AUTOCORRECT_DAY_NAMES, true);
}
