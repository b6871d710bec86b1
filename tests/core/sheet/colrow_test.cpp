/*
 * Checks the sizes, visibility and outline groups of columns and rows, and the records that hold
 * them. Sizes are kept in points and turned into pixels by the zoom factor, and distances are sums
 * that leave out what is hidden. A column or row without a record follows the sheet's default, so
 * several tests look at when records appear, vanish or are reset. Changes that can be undone
 * return the old state, which is compared by taking a snapshot of the workbook before and after.
 * Two helpers turn index lists and the state of the outline into short strings that count from
 * one.
 */
#include "base/text.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/sheet_edit.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// "2-4 7": the indices as a person counts rows.
static std::string text(const std::vector<ColRowIndex> &list)
{
    std::string text;
    // The stored indices count from zero and include both ends, so {0, 2} and {4, 5} give "1-3
    // 5-6". A run of one index is written as a single number.
    for (const ColRowIndex &part : list)
        text += text_printf(part.first == part.last ? "%s%d" : "%s%d-%d", text.empty() ? "" : " ", part.first + 1,
                            part.last + 1);
    return text;
}

// The rows that are hidden, and in brackets those with the button of a hidden group.
static std::string outline(const Sheet *sheet)
{
    std::string text;
    colrow_foreach(sheet->rows, 0, SHEET_MAX_ROWS - 1, [&](const ColRowInfo *ri) {
        if (!ri->is_seen())
            text += std::to_string(ri->pos + 1) + " ";
        // Tested apart from visibility, because a row with a button may itself be hidden inside a
        // larger group. It then appears twice, as in "4 [4]".
        if (ri->is_collapsed)
            text += "[" + std::to_string(ri->pos + 1) + "] ";
        // Returning false keeps the loop going through the remaining rows.
        return false;
    });
    return text;
}

TEST(ColRow, RoundsPointsToPixelsOnce)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    // A row of 12.75 points is 17 pixels at full size, and a column of 48 points is 64. At half
    // size the row comes to 8.5 and is rounded up to 9; at 1.5 it is 25.5 and becomes 26.
    const struct {
        double zoom;
        int row, col;
    } cases[] = {{0.5, 9, 32}, {0.75, 13, 48}, {1, 17, 64}, {1.5, 26, 96}, {2, 34, 128}};
    for (const auto &c : cases) {
        sheet_set_zoom_factor(sheet, c.zoom, false, false);
        EXPECT_EQ(sheet_row_get_default_size_pixels(sheet), c.row) << c.zoom;
        EXPECT_EQ(sheet_col_get_default_size_pixels(sheet), c.col) << c.zoom;
    }
    ColRowInfo narrow = {};
    narrow.margin_a = narrow.margin_b = 2;
    colrow_compute_pixels_from_pts(&narrow, sheet, true);
    // A column without any width still gets its two margins of 2 and one pixel between them, 2+2+1
    // = 5.
    EXPECT_EQ(narrow.size_pixels, 5);
}

TEST(ColRow, MeasuresDistancesWithoutWhatIsHidden)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    // Going backwards gives a negative distance: three columns of 48 points make -144. With column
    // 3 hidden, two are left, -96.
    EXPECT_EQ(sheet_col_get_distance_pts(sheet, 5, 2), -144);
    colrow_set_visibility(sheet, true, false, 3, 3);
    EXPECT_EQ(sheet_col_get_distance_pts(sheet, 5, 2), -96);
    EXPECT_EQ(sheet_col_get_distance_pts(sheet, 0, SHEET_MAX_COLS), 255 * 48);
    sheet_row_set_size_pts(sheet, 300, 20, true);
    // The end is exclusive, so the number of rows covers the whole sheet: one row of 20 points and
    // 65535 of the default 12.75.
    EXPECT_EQ(sheet_row_get_distance_pts(sheet, 0, SHEET_MAX_ROWS), 65535 * 12.75 + 20);
}

// They are summed up by segments, which whatever changes a size must hear of.
TEST(ColRow, PixelsFollowEveryChange)
{
    TestBook book("1");
    Sheet *sheet = book.sheet();
    // Adds up the rows one by one, the slow way, and compares the sum with the one made from
    // segments. A change that fails to update its segment shows up as a difference. The second
    // check goes across the same rows both ways, which must cancel out.
    const auto check = [&](const char *after) {
        int sum = 0;
        for (int row = 0; row < SHEET_MAX_ROWS; ++row) {
            const ColRowInfo *info = sheet_row_get_info(sheet, row);
            sum += info->is_seen() ? info->size_pixels : 0;
        }
        EXPECT_EQ(sheet_colrow_get_distance_pixels(sheet, false, 0, SHEET_MAX_ROWS), sum) << after;
        EXPECT_EQ(sheet_colrow_get_distance_pixels(sheet, false, 300, 100) +
                      sheet_colrow_get_distance_pixels(sheet, false, 100, 300),
                  0);
    };
    // The steps build on each other: rows are inserted within the hidden stretch and deleted
    // across its start, so a mistake in one can also show up in a later check.
    check("nothing");
    sheet_row_set_size_pixels(sheet, 200, 50, true);
    check("sizing");
    colrow_set_visibility(sheet, false, false, 100, 300);
    check("hiding");
    colrow_set_visibility(sheet, false, true, 200, 210);
    check("showing");
    sheet_set_zoom_factor(sheet, 2, false, false);
    check("zooming");
    OwnedRelocationUndo undo;
    sheet_insert_rows(sheet, 150, 40, {}, &undo, QDL_CMD_CONTEXT(book.wbc));
    check("inserting");
    sheet_delete_rows(sheet, 10, 200, {}, &undo, QDL_CMD_CONTEXT(book.wbc));
    check("deleting");
    sheet_row_set_default_size_pixels(sheet, 30);
    check("sizing all");
    sheet_colrow_remove(sheet, 20, false);
    check("forgetting");
}

TEST(ColRow, KeepsARecordOnlyWhereSomethingIsSpecial)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    EXPECT_EQ(sheet->rows.max_used, -1);
    EXPECT_EQ(colrow_find_adjacent_visible(sheet, false, 65535, true), 65535);
    // Asking for a neighbour must not create a record, or mere lookups would fill the sheet with
    // them. With no record at all, the highest used index is -1.
    EXPECT_EQ(sheet->rows.max_used, -1);
    // Clears the pending flags, so the one checked next can only come from fetching row 300.
    sheet->priv = {};
    sheet_row_fetch(sheet, 300);
    EXPECT_TRUE(sheet->priv.resize_scrollbar);
    sheet_row_fetch(sheet, 5);
    EXPECT_EQ(sheet->rows.max_used, 300);
    sheet_colrow_remove(sheet, 300, false);
    // With 300 gone, the highest used index falls back to the next record that exists, 5.
    EXPECT_EQ(sheet->rows.max_used, 5);

    // A record that a cell needs is reset in place.
    sheet_cell_fetch(sheet, 0, 5);
    sheet_row_set_size_pts(sheet, 5, 40, true);
    sheet_colrow_remove(sheet, 5, false);
    ASSERT_TRUE(sheet_row_get(sheet, 5));
    EXPECT_EQ(sheet_row_get(sheet, 5)->size_pts, 12.75f);
}

TEST(ColRow, SizesOfAWholeSheetComeBack)
{
    TestBook book("0.123456789 | 2 | 3");
    Sheet *sheet = book.sheet();
    sheet_col_set_size_pts(sheet, 1, 60, true);
    sheet_col_set_size_pts(sheet, 2, 100, true);
    colrow_set_visibility(sheet, true, false, 2, 2);
    const std::string before = snapshot(book.wb);

    const std::string shown = cell_get_rendered_text(book.cell("A1"));
    // This list covers every column, so the default changes too. Column 2 is hidden and keeps its
    // 100 points.
    const ColRowIndexList all = {{0, 255}};
    ColRowStateGroup old = colrow_set_sizes(sheet, true, all, 30);
    EXPECT_EQ(sheet_col_get_default_size_pixels(sheet), 30);
    EXPECT_EQ(sheet_col_get(sheet, 1)->size_pixels, 30);
    EXPECT_EQ(sheet_col_get(sheet, 2)->size_pts, 100);
    EXPECT_LT(cell_get_rendered_text(book.cell("A1")).size(), shown.size()); // only as many digits as have room now
    colrow_restore_state_group(sheet, true, all, old);
    EXPECT_EQ(cell_get_rendered_text(book.cell("A1")), shown);
    EXPECT_EQ(snapshot(book.wb), before);

    // Now the list leaves out column 1 and reaches columns without cells. Restoring must also undo
    // whatever was recorded for those.
    const ColRowIndexList some = {{0, 0}, {2, 5}};
    old = colrow_set_sizes(sheet, true, some, 33);
    EXPECT_EQ(sheet_col_get(sheet, 5)->size_pixels, 33);
    colrow_restore_state_group(sheet, true, some, old);
    EXPECT_EQ(snapshot(book.wb), before);
}

// Also those that have a record of their own, because cells stand in them.
TEST(ColRow, FollowTheDefaultUnlessAPersonSizedThem)
{
    TestBook book("1 | 2 | 3");
    Sheet *sheet = book.sheet();
    sheet_col_set_size_pts(sheet, 1, 30, true);
    // Columns 0 and 2 have records because of their cells, and 9 has none. All three must follow
    // the default both ways, while column 1 keeps the 30 points it was given by hand.
    for (const double size : {100.0, 48.0}) {
        sheet_col_set_default_size_pts(sheet, size);
        for (const int col : {0, 1, 2, 9})
            EXPECT_EQ(sheet_col_get_info(sheet, col)->size_pts, col == 1 ? 30 : size) << col;
    }
}

TEST(ColRow, StatesAreRuns)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    sheet_row_set_size_pts(sheet, 2, 20, true);
    sheet_row_set_size_pts(sheet, 3, 20, true);
    std::string runs;
    for (const ColRowStateRun &run : colrow_get_states(sheet, false, 1, 5))
        runs += text_printf("%d x %g%s, ", run.length, run.size_pts, run.is_default ? " default" : "");
    // Rows 1 to 5 fall into three runs with lengths 1, 2 and 2. Neighbours share a run when their
    // state is the same.
    EXPECT_EQ(runs, "1 x 12.75 default, 2 x 20, 2 x 12.75 default, ");
}

TEST(ColRow, IndexListsJoinWhatTouches)
{
    ColRowIndexList list;
    // The later, lower part must come out in front, so the list stays sorted whatever the order of
    // calls. Index 3 then closes the gap, and both parts become one.
    colrow_get_index_list(4, 5, list);
    colrow_get_index_list(0, 2, list);
    EXPECT_EQ(text(list), "1-3 5-6");
    bool single;
    EXPECT_EQ(colrow_index_list_to_string(list, true, &single), "A:C, E:F");
    EXPECT_FALSE(single);
    colrow_get_index_list(3, 3, list);
    EXPECT_EQ(text(list), "1-6");
    EXPECT_EQ(colrow_index_list_to_string({{4, 4}}, false, &single), "5");
    EXPECT_TRUE(single);
}

// Rows 2 and 3 at level 2, their summary in row 4 at level 1, and that group's summary in row 5.
TEST(Outline, AnOuterGroupOpensWithoutTheInnerOne)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    for (const int row : {1, 2, 3})
        colrow_set_outline(sheet_row_fetch(sheet, row), row == 3 ? 1 : 2, false);
    const auto toggle = [&](bool visible, int first, int last) {
        // The list of rows is complete before the first one changes, so changing visibility can't
        // affect which rows are chosen.
        for (const ColRowIndex &part : colrow_get_outline_toggle(sheet, false, visible, first, last))
            colrow_set_visibility(sheet, false, visible, part.first, part.last);
    };
    toggle(false, 1, 2);
    EXPECT_EQ(outline(sheet), "2 3 [4] ");
    toggle(false, 1, 3);
    // Closing the outer group hides row 4 too, which keeps the button of the inner group.
    EXPECT_EQ(outline(sheet), "2 3 4 [4] [5] ");

    ColRowVisList show, hide;
    // This just works out what would have to change; nothing is shown or hidden yet. Down to level
    // 2, row 4 alone needs showing. The lists are reused below and must be refilled, not added to.
    // Rows 2-3 and 4 stay separate there because their levels differ.
    colrow_get_global_outline(sheet, false, 2, &show, &hide);
    EXPECT_EQ(text(show) + "; " + text(hide), "4; ");
    colrow_get_global_outline(sheet, false, 3, &show, &hide);
    EXPECT_EQ(text(show), "2-3 4");

    // Opening the outer group brings back row 4 but leaves rows 2 and 3 closed, as they were
    // before. They need a call of their own.
    toggle(true, 1, 3);
    EXPECT_EQ(outline(sheet), "2 3 [4] ");
    toggle(true, 1, 2);
    EXPECT_EQ(outline(sheet), "");
}

TEST(Outline, GroupsDeepenUpToTheLimitAndOnlyWholeOnesOpenUp)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    const Range rows = {{0, 2}, {255, 5}}, part = {{0, 3}, {255, 5}};
    EXPECT_FALSE(sheet_colrow_group_ungroup(sheet, &rows, false, false));
    EXPECT_TRUE(sheet_colrow_group_ungroup(sheet, &rows, false, true));
    EXPECT_FALSE(sheet_colrow_group_ungroup(sheet, &rows, false, true)); // it is one
    // A part of a group can't be ungrouped by itself, though it can become a deeper group inside
    // the larger one. The inner group then has to be opened up before the outer one.
    EXPECT_FALSE(sheet_colrow_group_ungroup(sheet, &part, false, false));
    EXPECT_TRUE(sheet_colrow_group_ungroup(sheet, &part, false, true));
    EXPECT_EQ(sheet->rows.max_outline_level, 2);
    EXPECT_TRUE(sheet_colrow_group_ungroup(sheet, &part, false, false));
    EXPECT_TRUE(sheet_colrow_group_ungroup(sheet, &rows, false, false));
    EXPECT_EQ(sheet->rows.max_outline_level, 0);

    // One row at the limit of 15 stops the whole grouping. The rows before it must not have been
    // raised already, which the check on row 3 shows.
    colrow_set_outline(sheet_row_fetch(sheet, 4), 15, false);
    EXPECT_FALSE(sheet_colrow_group_ungroup(sheet, &rows, false, true));
    EXPECT_EQ(sheet_row_get(sheet, 4)->outline_level, 15u);
    EXPECT_EQ(sheet_row_get(sheet, 3)->outline_level, 0u);
}

TEST(Outline, AClosedGroupKeepsItsButtonInALargerOne)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    const Range quarter = {{0, 2}, {255, 3}}, year = {{0, 1}, {255, 6}};
    sheet_colrow_group_ungroup(sheet, &quarter, false, true);
    colrow_set_visibility(sheet, false, false, 2, 3);
    // Grouping around the closed rows and ungrouping again both change levels nearby. The button
    // on row 5 has to survive each of them, or nothing would be left to open rows 3 and 4 with.
    for (const bool group : {true, false}) {
        sheet_colrow_group_ungroup(sheet, &year, false, group);
        EXPECT_EQ(outline(sheet), "3 4 [5] ");
    }
}

TEST(Outline, TheButtonMovesWhenTheSummaryChangesSides)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    colrow_set_outline(sheet_row_fetch(sheet, 2), 1, false);
    colrow_set_outline(sheet_row_fetch(sheet, 3), 1, false);
    colrow_set_visibility(sheet, false, false, 2, 3);
    EXPECT_EQ(outline(sheet), "3 4 [5] ");
    sheet->outline_symbols_below = false;
    // Setting the flag doesn't move the button by itself; this call does, from row 5 below the
    // group to row 2 above it, while the rows stay hidden.
    sheet_adjust_outline_dir(sheet, false);
    EXPECT_EQ(outline(sheet), "[2] 3 4 ");
}
