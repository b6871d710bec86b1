#include "support/test_book.h"

#include <gtest/gtest.h>

TEST(Clear, TakesOnlyWhatIsAskedFor)
{
    TestBook book("1 | 2 | =A1+B1\n4 | 5 | 6");
    Sheet *sheet = book.sheet();
    const Range merged = {{0, 4}, {1, 5}};
    sheet_merge_add(sheet, &merged, false, nullptr);
    sheet_clear_region(sheet, 1, 0, 1, 5, CLEAR_VALUES, nullptr);
    EXPECT_EQ(book.cell("B1"), nullptr);
    EXPECT_EQ(book.cell("B2"), nullptr);
    workbook_recalc(book.wb);
    EXPECT_EQ(book.value("C1"), "1");
    EXPECT_EQ(sheet_merge_get_all(sheet).size(), 1u);
    sheet_clear_region(sheet, 1, 4, 1, 4, CLEAR_MERGES, nullptr);
    EXPECT_TRUE(sheet_merge_get_all(sheet).empty());
    EXPECT_EQ(book.value("A2"), "4");
}

TEST(Merge, KeepsTheContentsOfTheCornerAlone)
{
    TestBook book("1 | 2 | 3\n4 | 5\n7");
    const Range r = {{0, 0}, {2, 2}};
    EXPECT_FALSE(sheet_merge_add(book.sheet(), &r, true, nullptr));
    EXPECT_EQ(book.value("A1"), "1");
    EXPECT_EQ(book.sheet()->cells.count, 1u);
}
