#include "core/formula/range_text.h"
#include "core/sheet/scenario.h"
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
    const TestBook book;
    Sheet *sheet = book.sheet();
    const std::string &cells = add(sheet, "s", "C3:D4")->cell_sel_str;
    ScenarioList &list = sheet->scenarios;
    scenario_shift(list, true, 2, 2);
    EXPECT_EQ(cells, "E3:F4");
    scenario_shift(list, true, 5, 2); // inside it
    EXPECT_EQ(cells, "E3:F4");
    scenario_shift(list, false, 0, -1);
    EXPECT_EQ(cells, "E2:F3");
    scenario_shift(list, true, 1, -255); // with its cells: it stays on the sheet
    EXPECT_EQ(cells, "B2:C3");
    const Range part = {{1, 1}, {1, 1}}, all = {{1, 1}, {2, 2}};
    scenario_move_range(list, &part, 1, 1);
    EXPECT_EQ(cells, "B2:C3");
    scenario_move_range(list, &all, 1, 1);
    EXPECT_EQ(cells, "C3:D4");
}
