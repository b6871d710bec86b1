#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_sort.h"
#include "core/command/command.h"
#include "core/formula/range_text.h"
#include "core/sheet/scenario.h"
#include "core/sheet/sort.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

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
    EXPECT_EQ(values, "1,2,3,,");
    EXPECT_EQ(add(sheet, "Opt", "A1")->name, "Opt [1]");
    EXPECT_EQ(add(sheet, "Opt", "A1")->name, "Opt [2]");
    EXPECT_EQ(add(sheet, "Opt [1]", "A1")->name, "Opt  [1]");
}

TEST(Scenario, FromAFileLooksLikeTheCellsThatItChanges)
{
    TestBook book("5% | 12");
    const Scenario *s = add(book.sheet(), "cheap", "A1:B1");
    for (const OwnedValue &value : s->changing_cells)
        value_set_fmt(value.get(), nullptr); // files keep none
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
    const auto shift = [&](bool is_cols, bool is_insert, int at) {
        (void)(is_cols ? (is_insert ? cmd_insert_cols : cmd_delete_cols)(book.wbc, sheet, at, 1)
                       : (is_insert ? cmd_insert_rows : cmd_delete_rows)(book.wbc, sheet, at, 1));
    };
    shift(false, true, 1); // between its rows
    EXPECT_EQ(s->cell_sel_str, "A1:B3");
    for (const char *place : {"A1", "A2", "B3"})
        book.type(place, "9");
    scenario_show(s, nullptr);
    EXPECT_EQ(book.value("A1") + book.value("A2") + book.value("B3"), "194"); // A2 isn't its own
    shift(true, false, 0);
    EXPECT_EQ(s->cell_sel_str, "A1:A3");
    shift(true, false, 0);
    EXPECT_EQ(s->cell_sel_str, "");
    command_undo(book.wbc);
    command_undo(book.wbc);
    book.type("A1", "9");
    scenario_show(s, nullptr);
    EXPECT_EQ(s->cell_sel_str + book.value("A1"), "A1:B31");
}

TEST(Scenario, GoesWithItsRowsWhenTheyAreSorted)
{
    TestBook book("Rent | 500\nCar | 200\nFood | 300");
    const Scenario *s = add(book.sheet(), "s", "B1:B2");
    SortData data = {book.sheet(), {{0, 0}, {1, 2}}, {{0, false, false}}, true, false};
    ASSERT_FALSE(refused(cmd_sort(book.wbc, std::move(data))));
    for (const char *place : {"B1", "B2", "B3"})
        book.type(place, "1");
    scenario_show(s, nullptr);
    EXPECT_EQ(book.value("B1") + " " + book.value("B2") + " " + book.value("B3"), "200 1 500"); // Car, Food, Rent
    for (int i = 0; i < 4; ++i)
        command_undo(book.wbc);
    EXPECT_EQ(s->cell_sel_str, "B1:B2");
}
