/*
 * Checks that a scenario, a set of stored values for a range, gets a unique name, puts its values
 * back, and follows its cells when the sheet changes. Each test records a scenario with add(),
 * changes the sheet by commands, types over the cells and calls scenario_show to see where the
 * values land. The cell_sel_str of a scenario tells which range it covers at that moment. Undo has
 * to bring back the range as well as the cells.
 */
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_move_cells.h"
#include "core/command/cmd_sort.h"
#include "core/command/command.h"
#include "core/formula/range_text.h"
#include "core/formula/rewrite.h"
#include "core/sheet/scenario.h"
#include "core/sheet/sort.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// Records what the cells hold at the time of the call, so the book has to be filled first.
// scenario_add_new only makes the scenario, and scenario_add then puts it on the sheet. The parsed
// range is freed on return, but the scenario stays usable through the pointer.
static Scenario *add(Sheet *sheet, const char *name, const char *cells)
{
    const OwnedValue range(range_parse(sheet, cells, true));
    Scenario *s;
    EXPECT_FALSE(scenario_add_new(name, range.get(), cells, "", sheet, &s));
    scenario_add(sheet, s);
    return s;
}

TEST(Scenario, KeepsValuesUnderANameOfItsOwn)
{
    const TestBook book("1 | 2\n3");
    Sheet *sheet = book.sheet();
    const Scenario *first = add(sheet, "Opt", "A1:B2");
    std::string values;
    for (const OwnedValue &value : first->changing_cells)
        values += std::string(value_peek_string(value.get())) + ",";
    // The values stand row by row. B2 is empty but still has its place, hence the two commas at
    // the end.
    EXPECT_EQ(values, "1,2,3,,");
    EXPECT_EQ(add(sheet, "Opt", "A1")->name, "Opt [1]");
    EXPECT_EQ(add(sheet, "Opt", "A1")->name, "Opt [2]");
    // "Opt [1]" is taken already, and the free name found for it differs only by its second blank.
    EXPECT_EQ(add(sheet, "Opt [1]", "A1")->name, "Opt  [1]");
}

TEST(Scenario, FromAFileLooksLikeTheCellsThatItChanges)
{
    TestBook book("5% | 12");
    const Scenario *s = add(book.sheet(), "cheap", "A1:B1");
    for (const OwnedValue &value : s->changing_cells)
        value_set_fmt(value.get(), nullptr); // files keep none
    // The stored value is a bare 0.05 now. It shows as 5% again because the cell still has its
    // percent format.
    book.type("A1", "7%");
    scenario_show(s, nullptr);
    EXPECT_EQ(book.entered("A1"), "5%");
    EXPECT_EQ(book.entered("B1"), "12");
}

TEST(Scenario, FollowsItsCells)
{
    TestBook book("1 | 2\n3 | 4");
    Sheet *sheet = book.sheet();
    const Scenario *s = add(sheet, "s", "A1:B2");
    // Runs one of the four commands for a single row or column at the given index. They go through
    // the command history, so that command_undo can take them back.
    const auto shift = [&](bool is_cols, bool is_insert, int at) {
        (void)(is_cols ? (is_insert ? cmd_insert_cols : cmd_delete_cols)(book.wbc, sheet, at, 1)
                       : (is_insert ? cmd_insert_rows : cmd_delete_rows)(book.wbc, sheet, at, 1));
    };
    shift(false, true, 1); // between its rows
    EXPECT_EQ(s->cell_sel_str, "A1:B3");
    for (const char *place : {"A1", "A2", "B3"})
        book.type(place, "9");
    scenario_show(s, nullptr);
    // The new row 2 lies within A1:B3 but had no value when the scenario was recorded. So A1 gets
    // its 1 and B3 its 4, while A2 keeps the typed 9.
    EXPECT_EQ(book.value("A1") + book.value("A2") + book.value("B3"), "194"); // A2 isn't its own
    shift(true, false, 0);
    EXPECT_EQ(s->cell_sel_str, "A1:A3");
    shift(true, false, 0);
    // The last of its columns is gone and the range is empty, but the scenario lives on, so that
    // undo can give it its cells back.
    EXPECT_EQ(s->cell_sel_str, "");
    command_undo(book.wbc);
    command_undo(book.wbc);
    book.type("A1", "9");
    scenario_show(s, nullptr);
    // Both deletions are undone, so the range is A1:B3 again and A1 gets its 1. The text is the
    // two joined.
    EXPECT_EQ(s->cell_sel_str + book.value("A1"), "A1:B31");
}

TEST(Scenario, GoesWithItsRowsWhenTheyAreSorted)
{
    TestBook book("Rent | 500\nCar | 200\nFood | 300");
    // Holds 500 for Rent and 200 for Car, but nothing for Food.
    const Scenario *s = add(book.sheet(), "s", "B1:B2");
    // Sorts A1:B3 by its first column in ascending order.
    SortData data = {book.sheet(), {{0, 0}, {1, 2}}, {{0, false, false}}, true, false};
    ASSERT_FALSE(refused(cmd_sort(book.wbc, std::move(data))));
    for (const char *place : {"B1", "B2", "B3"})
        book.type(place, "1");
    scenario_show(s, nullptr);
    // Rent went to row 3 and Car to row 1, and their values went with them. Food, now between
    // them, keeps the typed 1.
    EXPECT_EQ(book.value("B1") + " " + book.value("B2") + " " + book.value("B3"), "200 1 500"); // Car, Food, Rent
    // Four steps back: three typed cells and the sort.
    for (int i = 0; i < 4; ++i)
        command_undo(book.wbc);
    EXPECT_EQ(s->cell_sel_str, "B1:B2");
}

TEST(Scenario, GoesWithCellsThatAreMoved)
{
    // In the first case both cells go to a sheet that has an "s" of its own, so the newcomer is
    // renamed. In the second only A2 leaves, and the scenario stays behind whole. In the third A1
    // becomes C1, and the smallest range around C1 and A2 is A1:C2. In the last C1 lands on A1,
    // which leaves the scenario only A2.
    const struct {
        const char *name;
        Range cells;
        int cols, rows;
        const char *here, *there;                                            // where it is on each sheet
    } cases[] = {{"Rates", {{0, 0}, {2, 2}}, 1, 4, "", "s A1;s [1] B5:B6;"}, // to the other sheet
                 {"Rates", {{0, 1}, {0, 1}}, 2, 0, "s A1:A2;", "s A1;"},     // one of its two cells
                 {nullptr, {{0, 0}, {0, 0}}, 2, 0, "s A1:C2;", "s A1;"},
                 {nullptr, {{2, 0}, {2, 0}}, -2, 0, "s A2;", "s A1;"}}; // another cell onto one of them
    for (const auto &[name, cells, cols, rows, here, there] : cases) {
        TestBook book("[Plan]\n1 | | 3\n2\n[Rates]\n");
        add(book.sheet(), "s", "A1:A2");
        add(book.sheet("Rates"), "s", "A1");
        const auto places = [&](const char *sheet) {
            std::string all;
            for (const Scenario *s : book.sheet(sheet)->scenarios)
                all += s->name + " " + s->cell_sel_str + ";";
            return all;
        };
        const QdlExprRelocateInfo move = {.origin = cells,
                                          .origin_sheet = book.sheet(),
                                          .target_sheet = book.sheet(name),
                                          .col_offset = cols,
                                          .row_offset = rows};
        ASSERT_FALSE(refused(cmd_paste_cut(book.wbc, &move, false, nullptr)));
        EXPECT_EQ(places("Plan"), here);
        EXPECT_EQ(places("Rates"), there);
        // One undo has to restore the ranges on both sheets, and the name that was changed on the
        // way.
        command_undo(book.wbc);
        EXPECT_EQ(places("Plan"), "s A1:A2;");
        EXPECT_EQ(places("Rates"), "s A1;");
    }
}
