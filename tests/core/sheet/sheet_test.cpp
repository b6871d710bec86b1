/*
 * Checks how a sheet quotes and changes its name, when it counts as pristine, how it limits its
 * zoom and what is left once it is destroyed. Tests that need a book build their own, so no state
 * passes between them. The last one works on a bare workbook, as it destroys the sheet by hand.
 */
#include "core/numeric/special.h"
#include "core/workbook/workbook.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(Sheet, QuotesItsNameWhereAFormulaNeedsIt)
{
    const struct {
        const char *name, *quoted;
    } cases[] = {{"Sheet1", "Sheet1"},     {"Q1", "Q1"},         {"1Q", "'1Q'"},
                 {"My Data", "'My Data'"}, {"it's", "'it\\'s'"}, {"back\\", "'back\\\\'"},
                 {"Übung", "Übung"}};
    for (const auto &c : cases)
        EXPECT_EQ(sheet_name_quote(c.name), c.quoted);
}

TEST(Sheet, IsFoundUnderItsNewNameAlone)
{
    TestBook book("[Alpha]\n1\n[Beta]\n2");
    Sheet *alpha = book.sheet("Alpha"), *beta = book.sheet("Beta");
    // Lookup ignores case, so for a moment both sheets would match "beta", until the next rename.
    sheet_rename(alpha, "BETA");
    sheet_rename(beta, "alpha");
    EXPECT_EQ(book.sheet("beta"), alpha);
    EXPECT_EQ(book.sheet("Alpha"), beta);
    // The argument points into the very string that the rename replaces.
    sheet_rename(alpha, alpha->name_unquoted.c_str());
    EXPECT_EQ(alpha->name_unquoted, "BETA");
}

TEST(Sheet, IsPristineUntilItWasChanged)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    EXPECT_TRUE(sheet_is_pristine(sheet));
    sheet_set_dirty(sheet, true);
    // The field still says true, so the function must also look at what the dirty mark left
    // behind.
    EXPECT_TRUE(sheet->pristine);
    EXPECT_FALSE(sheet_is_pristine(sheet));
    sheet_set_dirty(sheet, false);
    EXPECT_FALSE(sheet_is_pristine(sheet));
}

TEST(Sheet, KeepsItsZoomWithinLimitsAndTellsOnlyRealChanges)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    // One sheet serves all cases, so each starts from the zoom before: NAN takes it from 5 to 0.1,
    // which is told.
    const struct {
        double asked, used;
        bool told;
    } cases[] = {{1.00005, 1, false}, {0.05, 0.1, true}, {7.5, 5, true}, {NAN, 0.1, true}};
    for (const auto &c : cases) {
        book.wbc->calls.clear();
        sheet_set_zoom_factor(sheet, c.asked, false, true);
        EXPECT_EQ(sheet->last_zoom_factor_used, c.used) << c.asked;
        EXPECT_EQ(book.wbc->was_told("zoom_feedback"), c.told) << c.asked;
    }
}

TEST(Sheet, StaysRecognisableWhenItIsGone)
{
    core_start();
    Workbook *wb = workbook_new();
    Sheet *sheet = sheet_new(wb, "Data");
    sheet_cell_set_text(sheet_cell_fetch(sheet, 0, 0), "=B1+1", nullptr);
    EXPECT_TRUE(IS_SHEET(sheet));
    sheet_destroy(sheet);
    EXPECT_FALSE(IS_SHEET(sheet));
    EXPECT_EQ(sheet->cells.count, 0u);
    workbook_unref(wb);
}
