/*
 * Checks the merged regions of a sheet: looking them up by cell or area, adding and removing them,
 * widening a range to hold them whole, and relocating them. Most tests call the sheet_merge
 * functions directly and compare the resulting regions as text; the last goes through the merge
 * command, so that undo can be checked as well. Regions may not overlap, and each is identified by
 * its top left corner.
 */
#include "core/command/cmd_merge.h"
#include "core/command/command.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "core/formula/rewrite.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/merge.h"
#include "core/style/sheet_style.h"
#include "core/workbook/sheet_view.h"
#include "support/area.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

static std::string text(const std::vector<Range> &ranges)
{
    std::string text;
    // Names are joined in the order given, so the expected strings below also fix the order in
    // which regions are returned.
    for (const Range &r : ranges)
        text += (text.empty() ? "" : " ") + std::string(range_name(&r));
    return text;
}

static bool merge(const TestBook &book, const char *name)
{
    const Range r = area(name);
    return !refused(sheet_merge_add(book.sheet(), &r, false, QDL_CMD_CONTEXT(book.wbc)));
}

TEST(Merge, KnowsWhichRegionCoversACell)
{
    TestBook book;
    for (const char *name : {"A1:C3", "E2:F2", "H2:H9", "A100:B300"})
        EXPECT_TRUE(merge(book, name));
    Sheet *sheet = book.sheet();
    // B2 and B256 lie inside regions without being their corner, and D2 is in the gap between C
    // and E, so it belongs to none.
    const CellPos b2 = {1, 1}, b256 = {1, 255}, d2 = {3, 1};
    EXPECT_EQ(sheet_merge_is_corner(sheet, &b2), nullptr);
    EXPECT_STREQ(range_name(sheet_merge_contains_pos(sheet, &b2)), "A1:C3");
    EXPECT_STREQ(range_name(sheet_merge_contains_pos(sheet, &b256)), "A100:B300");
    EXPECT_EQ(sheet_merge_contains_pos(sheet, &d2), nullptr);
    EXPECT_EQ(text(sheet_merge_get_all(sheet)), "A100:B300 E2:F2 H2:H9 A1:C3");
    // A1:C3 counts because it shares B3:C3 with this area, while E2:F2 ends one row above it and
    // is left out.
    const Range wide = area("B3:IV400");
    EXPECT_EQ(text(sheet_merge_get_overlap(sheet, &wide)), "A1:C3 H2:H9 A100:B300");

    const Range *left, *right;
    sheet_merge_get_adjacent(sheet, &d2, &left, &right);
    EXPECT_STREQ(range_name(left), "A1:C3");
    EXPECT_STREQ(range_name(right), "E2:F2");
}

TEST(Merge, RefusesToOverlapAndToRemoveWhatIsNoRegion)
{
    TestBook book;
    EXPECT_TRUE(merge(book, "A1:B2"));
    EXPECT_FALSE(merge(book, "B2:C3"));
    EXPECT_EQ(book.wbc->errors.back(), "There is already a merged region that intersects\nSheet1!B2:C3");

    // It has the same corner as the real region A1:B2 but a different end, so the removal must be
    // refused and the region kept. The expected message has to be announced before the call that
    // logs it.
    const Range other = area("A1:B3");
    g_test_expect_message(nullptr, G_LOG_LEVEL_CRITICAL, "*range_equal*");
    EXPECT_TRUE(refused(sheet_merge_remove(book.sheet(), &other)));
    g_test_assert_expected_messages();
    EXPECT_EQ(text(sheet_merge_get_all(book.sheet())), "A1:B2");

    const CellPos corner = {0, 0};
    EXPECT_FALSE(refused(sheet_merge_remove(book.sheet(), sheet_merge_is_corner(book.sheet(), &corner))));
    EXPECT_EQ(text(sheet_merge_get_all(book.sheet())), "");
}

TEST(Merge, GrowsARangeUntilItCutsNone)
{
    // In the last case A1:B1 cuts B1:C3 and grows to A1:C3, which now cuts A3:A5 and grows to
    // A1:C5, so one pass over the regions may not be enough. In the first, C1:D4 merely touches
    // the result and is not taken in.
    const struct {
        std::vector<const char *> merges;
        const char *from, *to;
    } cases[] = {
        {{"A1:B2", "C1:D4"}, "A1", "A1:B2"},
        {{"A1:B2", "C1:D4"}, "A1:C1", "A1:D4"},
        {{"B1:C3", "A3:A5"}, "A1:B1", "A1:C5"}, // the second is met only when the first has widened the range
    };
    for (const auto &c : cases) {
        TestBook book;
        for (const char *name : c.merges)
            merge(book, name);
        Range r = area(c.from);
        sheet_merge_find_container(book.sheet(), &r);
        EXPECT_STREQ(range_name(&r), c.to);
    }
}

TEST(Merge, MarksItsCornerCell)
{
    TestBook book("1 | 2");
    merge(book, "B1:C1");
    EXPECT_TRUE(book.cell("B1")->base.flags & CELL_MERGE_CORNER);
    // A cell created anew at B1 must get the flag too, so it has to follow from the region and not
    // from the old cell.
    sheet_cell_remove(book.sheet(), book.cell("B1"), false);
    EXPECT_TRUE(sheet_cell_fetch(book.sheet(), 1, 0)->base.flags & CELL_MERGE_CORNER);
    EXPECT_TRUE(book.wbv->current_sheet_view->reselect_pending);
}

TEST(Merge, KeepsOnlyTheCornersContents)
{
    const TestBook book("1 | 2 | x\n3 | 4");
    Sheet *sheet = book.sheet();
    QdlStyle *style = mstyle_new_default();
    mstyle_set_font_bold(style, true);
    sheet_style_set_pos(sheet, 0, 0, style);
    const Range r = area("A1:B2");
    sheet_merge_add(sheet, &r, true, nullptr);
    EXPECT_EQ(book.value("A1") + book.value("C1"), "1x");
    // Of the five cells, B1, A2 and B2 are removed outright, not just emptied, which leaves A1 and
    // C1. The corner's bold style spreads to B2 but stops before C1.
    EXPECT_EQ(sheet->cells.count, 2u);
    EXPECT_TRUE(mstyle_get_font_bold(sheet_style_get(sheet, 1, 1)));
    EXPECT_FALSE(mstyle_get_font_bold(sheet_style_get(sheet, 2, 0)));
}

TEST(Merge, MovesWithItsCorner)
{
    // A region moves if its corner is in the block: A1 alone is enough, whereas B2:C3 holds just
    // the far end of A1:B2 and leaves it in place. With 255 columns the corner would still fit at
    // index 255, but the region's end would be at 256, so the region is dropped.
    const struct {
        const char *block;
        int cols, rows;
        const char *merges;
    } cases[] = {
        {"A1:B2", 1, 0, "D4:E5 B1:C2"},
        {"A1:B2", 3, 3, "D4:E5"}, // in place of the one that was there
        {"A1", 255, 0, "D4:E5"},  // it would leave the sheet
        {"B2:C3", 1, 0, "D4:E5 A1:B2"},
    };
    for (const auto &c : cases) {
        TestBook book("7");
        merge(book, "A1:B2");
        merge(book, "D4:E5");
        const QdlExprRelocateInfo move = {.origin = area(c.block),
                                          .origin_sheet = book.sheet(),
                                          .target_sheet = book.sheet(),
                                          .col_offset = c.cols,
                                          .row_offset = c.rows};
        sheet_merge_relocate(&move);
        EXPECT_EQ(text(sheet_merge_get_all(book.sheet())), c.merges) << c.block;
    }
}

TEST(Merge, LeavesAnArrayFormulaWithTheOneCell)
{
    TestBook book("1 | 2\n3 | 4");
    ParsePos pp;
    parse_pos_init_sheet(&pp, book.sheet());
    // The array fills D1:E2 with 2, 4, 6 and 8, all inside the area merged next.
    cell_set_array_formula(book.sheet(), 3, 0, 4, 1, qdl_expr_parse_str_simple("$A$1:$B$2*2", &pp));
    cmd_merge_cells(book.wbc, book.sheet(), {area("D1:E3")}, false);
    EXPECT_EQ(book.value("D1"), "2");
    // Typing into D1 works because the merge has left a formula for that cell alone, no longer
    // part of a larger array.
    book.type("D1", "7");
    EXPECT_EQ(book.value("D1"), "7") << testing::PrintToString(book.wbc->errors);
    // The first undo takes back the typing and the second the merge, after which E2 must again
    // show its part of the array, 4*2.
    command_undo(book.wbc);
    command_undo(book.wbc);
    workbook_recalc_all(book.wb);
    EXPECT_EQ(book.value("E2"), "8");
}
