/*
 * Checks the guards that keep array formulas and memory intact, and the search for the cell where
 * a cursor jump ends. Each test fills a small TestBook and asks the core functions directly, with
 * rows and columns counted from zero. A RecordingContext collects the errors, so the tests can
 * check both the answer and what the user is told. The boundary tests chain jumps over blocks,
 * gaps and hidden rows or columns, and run them up to the sheet's edges.
 */
#include "core/formula/reference_text.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/find_boundary.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/sheet_copy.h"
#include "core/sheet/sheet_edit.h"
#include "support/area.h"
#include "support/recording_context.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

TEST(RangeGuard, KeepsArrayFormulasWhole)
{
    TestBook book("1");
    sheet_cell_set_text(sheet_cell_fetch(book.sheet(), 7, 11), "beyond", nullptr);
    // The corners (1,1) and (2,2) count from zero, so the array is B2:C3, the name that the error
    // has to give.
    cell_set_array_formula(book.sheet(), 1, 1, 2, 2, qdl_expr_new_constant(value_new_int(1)));
    const Range anywhere = area("A1:Z100");
    // A range splits the array when it takes some of its cells but not all. B2:B10 has only its
    // left column, C1:D9 only its right one, B3:C3 and A1:IV2 one row each. B2:C3 and A1:D4 hold
    // it whole, and A4:IV9 begins below it.
    struct {
        const char *tested;
        bool splits, within_ignored;
    } const cases[] = {
        {"B2:B10", true, false}, {"B2:C3", false, false}, {"A1:D4", false, false},  {"B3:C3", true, false},
        {"C1:D9", true, false},  {"A1:IV2", true, false}, {"A4:IV9", false, false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.tested);
        const Range r = area(c.tested);
        // A new context for each range, so that an error from an earlier one can't be counted
        // here.
        const Ref<RecordingContext> context = recording_context_new();
        QdlCmdContext *cc = QDL_CMD_CONTEXT(context.get());
        EXPECT_EQ(sheet_range_splits_array(book.sheet(), &r, nullptr, cc), c.splits);
        const std::vector<std::string> told = {"Would split array B2:C3"};
        EXPECT_EQ(context->errors, c.splits ? told : std::vector<std::string>());
        // The array lies wholly within the ignored range A1:Z100, so even a range that cuts it
        // isn't reported.
        EXPECT_FALSE(sheet_range_splits_array(book.sheet(), &r, &anywhere, nullptr));
    }
    // This asks to clear B2:B10, half of the array. Its cells must stay an array, since one part
    // can't go without the other.
    sheet_clear_region(book.sheet(), 1, 1, 1, 9, CLEAR_VALUES, nullptr);
    EXPECT_TRUE(cell_is_array(book.cell("B2")));

    const Range inside = area("B3:B3"), outside = area("A5:D9");
    const Ref<RecordingContext> context = recording_context_new();
    EXPECT_TRUE(sheet_range_contains_region(book.sheet(), &inside, QDL_CMD_CONTEXT(context.get())));
    // rfind with position 0 can match only at the very start, so this is a test of the message's
    // first characters.
    EXPECT_EQ(context->errors.front().rfind("B3 ", 0), 0u) << "it says where";
    EXPECT_FALSE(sheet_range_contains_region(book.sheet(), &outside, nullptr));
}

TEST(RangeGuard, LeavesRoomInMemory)
{
    const Ref<RecordingContext> context = recording_context_new();
    EXPECT_FALSE(cells_exceed_memory(65536, 0, QDL_CMD_CONTEXT(context.get())));
    EXPECT_EQ(context->errors.size(), 0u);
    // The cast is needed because 1 << 45 would overflow an int. With even one byte for each cell
    // this would be 32 TiB. The context is shared with the call above, so the count going from 0
    // to 1 shows that only the refusal reports.
    EXPECT_TRUE(cells_exceed_memory(uint64_t(1) << 45, 0, QDL_CMD_CONTEXT(context.get())));
    EXPECT_EQ(context->errors.size(), 1u);
}

TEST(DataBlock, JumpsFromEdgeToEdge)
{
    // Row 1 has two blocks, A1:C1 and G1:H1, and B5 stands alone below them.
    TestBook book("1 | 1 | 1 | | | | 1 | 1\n\n\n\n | 1");
    const Sheet *sheet = book.sheet();
    // Makes four jumps in a row. The parameter is overwritten with each result, so every jump
    // starts where the last one ended.
    const auto jumps = [&](int from, int row, int step) {
        std::string places;
        for (int i = 0; i < 4; ++i)
            places +=
                std::string(col_name(from = sheet_find_boundary_horizontal(sheet, from, row, row, step, true))) + " ";
        return places;
    };
    // From A to the end of its block at C, over the gap to G, to that block's end at H, and with
    // nothing further on to the last column.
    EXPECT_EQ(jumps(0, 0, 1), "C G H IV ");
    EXPECT_EQ(jumps(255, 0, -1), "H G C A ");
    EXPECT_EQ(jumps(255, 2, -1), "A A A A ");
    // B2 is empty, so the jump from B1 goes on to the next filled cell, B5, which is row 4 from
    // zero. From there nothing follows but the end of the sheet.
    EXPECT_EQ(sheet_find_boundary_vertical(sheet, 1, 0, 1, 1, true), 4);
    EXPECT_EQ(sheet_find_boundary_vertical(sheet, 1, 4, 1, 1, true), SHEET_MAX_ROWS - 1);

    TestBook empty;
    EXPECT_EQ(sheet_find_boundary_horizontal(empty.sheet(), 3, 0, 0, -1, true), 0);
}

TEST(DataBlock, LeadsTheCursorToWhatIsSeen)
{
    // Counted from zero, rows 0 to 5 and 8 to 9 are filled. With 1, 2, 5 and 8 hidden below, what
    // can be seen is 0, 3, 4, 6, 7, 9 and on.
    TestBook book("1\n2\n3\n4\n5\n6\n\n\n9\n10");
    Sheet *sheet = book.sheet();
    colrow_set_visibility(sheet, false, false, 1, 2);
    colrow_set_visibility(sheet, false, false, 5, 5);
    colrow_set_visibility(sheet, false, false, 8, 8);
    const struct {
        int from, count;
        bool jump;
        int to;
    } cases[] = {
        {0, 1, true, 4}, // row 6 is the block's last one, but hidden
        {4, 1, true, 9},   {9, -1, true, 4}, {4, -1, true, 0},
        {0, 1, false, 3},  {0, 5, false, 6}, // a page that ends in row 6
        {7, -5, false, 0},
    };
    for (const auto &[from, count, jump, to] : cases)
        EXPECT_EQ(sheet_find_next_seen(sheet, {0, from}, count, jump, false).row, to) << from << " " << count;
    // Nothing below row 4 is visible any more, so the cursor has to stay where it is instead of
    // landing on a hidden row.
    colrow_set_visibility(sheet, false, false, 6, SHEET_MAX_ROWS - 1);
    EXPECT_EQ(sheet_find_next_seen(sheet, {0, 4}, 1, true, false).row, 4);
}

TEST(DataBlock, StepsOverWhatIsHiddenOrMerged)
{
    TestBook book("1");
    Sheet *sheet = book.sheet();
    for (const int col : {1, 2})
        sheet_col_fetch(sheet, col)->hidden = true;
    EXPECT_EQ(sheet_find_boundary_horizontal(sheet, 0, 0, 0, 1, false), 3);
    EXPECT_EQ(sheet_find_boundary_horizontal(sheet, 3, 0, 0, -1, false), 0);
    // Five steps from column 254 would leave the sheet, so the result stops at the last column,
    // 255.
    EXPECT_EQ(sheet_find_boundary_horizontal(sheet, 254, 0, 0, 5, false), 255);

    // The first rows are hidden, and then go away: what stands first now can be reached.
    colrow_set_visibility(sheet, false, false, 0, 2);
    // A1 is hidden now, so the jump upwards ends at row 3, the first visible one.
    EXPECT_EQ(sheet_find_boundary_vertical(sheet, 0, 9, 0, -1, true), 3);
    OwnedRelocationUndo undo;
    sheet_delete_rows(sheet, 0, 3, {}, &undo, nullptr);
    EXPECT_EQ(sheet_find_boundary_vertical(sheet, 0, 9, 0, -1, true), 0);
    // With all columns hidden there is nowhere to step to, and the start itself is the answer.
    colrow_set_visibility(sheet, true, false, 0, 255);
    EXPECT_EQ(sheet_find_boundary_horizontal(sheet, 254, 0, 0, 1, false), 254);
}
