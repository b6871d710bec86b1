/*
 * Checks that a FollowedRange keeps to its cells while commands insert, delete, move or sort, and
 * that it has no place once they are lost. Each table case gets a fresh book and goes through
 * change, undo, redo and undo, with the place compared as text after each step. A shift of single
 * columns and the deletion of a sheet are tested after the table.
 */
#include "core/sheet/followed_range.h"

#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_move_cells.h"
#include "core/command/cmd_paste.h"
#include "core/command/cmd_sort.h"
#include "core/command/command.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sort.h"
#include "core/workbook/sheet_list.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

static std::string name_of(const FollowedRange &range)
{
    const auto place = range.get();
    return place ? place->sheet->name_unquoted + "!" + range_name(&place->range) : "gone";
}

TEST(FollowedRange, GoesWithItsCellsAndComesBack)
{
    const auto move = [](const TestBook &book, const Range &from, const char *to_sheet, int cols, int rows) {
        const QdlExprRelocateInfo info = {.origin = from,
                                          .origin_sheet = book.sheet(),
                                          .target_sheet = book.sheet(to_sheet),
                                          .col_offset = cols,
                                          .row_offset = rows};
        EXPECT_EQ(cmd_paste_cut(book.wbc, &info, false, nullptr), Outcome::DONE);
    };
    // The two ranges start at B3 and B3:C4; positions are column first, from 0. Inserting 255
    // columns would take column index 1 to 256, past the last index 255, so both are lost. The
    // sort reverses rows 1 to 4: the single cell follows its row from 3 to 2, but the two-row
    // range stays put.
    const struct {
        const char *what;
        std::function<void(const TestBook &)> change;
        const char *cell, *range; // after it
    } cases[] = {
        {"insert above", [](auto &b) { (void)cmd_insert_rows(b.wbc, b.sheet(), 1, 2); }, "One!B5", "One!B5:C6"},
        {"insert between", [](auto &b) { (void)cmd_insert_rows(b.wbc, b.sheet(), 3, 1); }, "One!B3", "One!B3:C5"},
        {"insert columns", [](auto &b) { (void)cmd_insert_cols(b.wbc, b.sheet(), 0, 1); }, "One!C3", "One!C3:D4"},
        {"push off", [](auto &b) { (void)cmd_insert_cols(b.wbc, b.sheet(), 0, 255); }, "gone", "gone"},
        {"delete above", [](auto &b) { (void)cmd_delete_rows(b.wbc, b.sheet(), 0, 2); }, "One!B1", "One!B1:C2"},
        {"delete the end", [](auto &b) { (void)cmd_delete_rows(b.wbc, b.sheet(), 3, 1); }, "One!B3", "One!B3:C3"},
        {"delete it", [](auto &b) { (void)cmd_delete_rows(b.wbc, b.sheet(), 2, 2); }, "gone", "gone"},
        {"cut and paste",
         [&](auto &b) {
             move(b, {{1, 2}, {2, 3}}, "One", 3, -1);
         },
         "One!E2", "One!E2:F3"},
        {"to another sheet",
         [&](auto &b) {
             move(b, {{1, 2}, {2, 3}}, "Two", 0, 0);
         },
         "Two!B3", "Two!B3:C4"},
        {"overwrite",
         [&](auto &b) {
             // Columns 5 and 6 become 1 and 2, so F3:G4 lands exactly on the followed B3:C4 and
             // replaces it.
             move(b, {{5, 2}, {6, 3}}, "One", -4, 0);
         },
         "gone", "gone"},
        {"sort",
         [](auto &b) {
             (void)cmd_sort(b.wbc, {b.sheet(), {{0, 0}, {2, 3}}, {{0, true, false}}, true, false});
         },
         "One!B2", "One!B3:C4"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        TestBook book("[One]\n1\n2\n3\n4\n[Two]\n");
        int told = 0;
        const FollowedRange cell(book.sheet(), {{1, 2}, {1, 2}}, [&] { ++told; }),
            range(book.sheet(), {{1, 2}, {2, 3}});
        const std::string before = name_of(cell) + " " + name_of(range);
        for (const int round : {1, 2}) {
            round == 1 ? c.change(book) : command_redo(book.wbc);
            EXPECT_EQ(name_of(cell), c.cell);
            EXPECT_EQ(name_of(range), c.range);
            command_undo(book.wbc);
            EXPECT_EQ(name_of(cell) + " " + name_of(range), before);
        }
        // Two rounds of change and undo are four steps: one call a step gives 4 and no calls give
        // 0, while a single missed step gives 3 and fails.
        EXPECT_EQ(told % 4, 0);
    }
    {
        TestBook book("[One]\n1");
        // This is A7, below the row where column A is shifted, so it goes down by one.
        const FollowedRange cell(book.sheet(), {{0, 6}, {0, 6}});
        (void)cmd_shift_cols(book.wbc, book.sheet(), 0, 0, 4, 1);
        (void)cmd_shift_cols(book.wbc, book.sheet(), 1, 1, 5, -1); // the same row, in another column
        EXPECT_EQ(name_of(cell), "One!A8");
    }
    TestBook book("[One]\n1\n[Two]\n");
    const FollowedRange cell(book.sheet("Two"), {{0, 0}, {0, 0}});
    // The range outlives its sheet here, so get() has to come back empty.
    workbook_sheet_delete(book.sheet("Two"));
    EXPECT_EQ(name_of(cell), "gone");
}
