// Every command: what was there comes back exactly, and so does what the command did.

#include "support/test_book.h"

#include <gtest/gtest.h>

// Places as a person writes them: "B2" or "B2:C5".
static Range area(const char *text)
{
    Range r;
    const char *rest = cellpos_parse(text, &r.start, false);
    r.end = r.start;
    if (rest && *rest == ':')
        rest = cellpos_parse(rest + 1, &r.end, false);
    EXPECT_TRUE(rest && !*rest) << text;
    return r;
}

static void select(TestBook &book, std::initializer_list<const char *> areas)
{
    SheetView *sv = wb_control_cur_sheet_view(book.wbc);
    sv_selection_reset(sv);
    for (const char *text : areas) {
        const auto &[start, end] = area(text);
        sv_selection_add_range(sv, start.col, start.row, start.col, start.row, end.col, end.row);
    }
}

static const struct {
    const char *what;
    void (*run)(TestBook &book);
} commands[] = {
    {"Typing \"30\" in Sheet1!A2", [](TestBook &book) { book.type("A2", "30"); }},
    {"Typing \"=A1*100\" in Sheet1!C1", [](TestBook &book) { book.type("C1", "=A1*100"); }},
    {"Typing \"77\"",
     [](TestBook &book) {
         select(book, {"A2:B3", "D1"});
         cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "77", false);
     }},
    {"Clearing contents in Sheet1!C2, S...",
     [](TestBook &book) {
         select(book, {"C2", "A1:B1"});
         cmd_selection_clear(book.wbc, CLEAR_VALUES);
     }},
};

static constexpr const char *contents = "12  |  x | =A1+A2  \n"
                                        "5   | =A2| =SUM(A1:B2)\n"
                                        "    |    | =$A$1+B3\n"
                                        "100 | =C3| 7";

TEST(Undo, BringsBackWhatWasThere)
{
    for (const auto &command : commands) {
        SCOPED_TRACE(command.what);
        TestBook book(contents);
        const std::string before = snapshot(book.wb);
        command.run(book);
        ASSERT_EQ(book.wb->undo_commands.size(), 1u) << testing::PrintToString(book.wbc->errors);
        EXPECT_EQ(book.wb->undo_commands.front()->descriptor, command.what);
        const std::string after = snapshot(book.wb);
        EXPECT_NE(after, before);

        command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before);
        command_redo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), after);
        command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before);
    }
}
