// Searching and replacing.

#include "core/command/cmd_cell.h"
#include "core/command/cmd_replace.h"
#include "core/command/command.h"
#include "core/command/question.h"
#include "core/format/format.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/rendered_value.h"
#include "core/style/sheet_style.h"
#include "core/style/style.h"
#include "core/workbook/workbook.h"
#include "support/comma_locale.h"
#include "support/command_input.h"

#include <gtest/gtest.h>

// Searches and replaces in texts, numbers, dates and formulas, and checks both the value a cell
// ends up with and the look it keeps. The tests build a small book, fill in a request with the
// text to find and its replacement, and run the command on a sheet or the whole workbook. The
// recurring question is when changed text may become another kind of content: a number stays a
// number where it can, and a text does not turn into a formula or a date by accident. Undo has to
// give back value, format and markup alike.
TEST(SearchReplace, TreatsUnreadableFormulasAsAsked)
{
    // The replacement makes "=*", which is no formula. Failing refuses the whole command and
    // skipping passes over the cell, so both leave "a=b".
    const std::pair<SearchErrorBehaviour, const char *> cases[] = {
        {SRE_FAIL, "a=b"}, {SRE_SKIP, "a=b"}, {SRE_ERROR, "=*"}, {SRE_STRING, "=*"}};
    for (const auto &[behaviour, text] : cases) {
        TestBook book("a=b | ab");
        SearchReplace sr = request("a=b", "=*");
        sr.error_behaviour = behaviour;
        EXPECT_EQ(refused(cmd_search_replace(book.wbc, book.sheet(), sr)), behaviour == SRE_FAIL);
        EXPECT_EQ(book.value("A1"), text);
        // With SRE_ERROR and SRE_STRING the cell reads the same, and only this tells the error
        // from the text.
        EXPECT_EQ(cell_is_error(book.cell("A1")) != nullptr, behaviour == SRE_ERROR);
    }
}

// Next year's calendar begins as a copy of this year's.
TEST(SearchReplace, AYearIsThatOfEachDayHoweverItIsWritten)
{
    TestBook book("2/1/26 | 13/02/2026 | 2026 | 12/26/25 | 1/20/26");
    ASSERT_FALSE(refused(cmd_search_replace(book.wbc, book.sheet(), request("2026", "2027"))));
    std::string shown;
    for (const char *place : {"A1", "C1", "D1", "E1"})
        shown += cell_get_shown_text(book.cell(place)) + " ";
    // The year is found although two digits of it are shown. In 12/26/25 the 26 is a day and the
    // year is 2025, so it stays.
    EXPECT_EQ(shown, "2/1/27 2027 12/26/25 1/20/27 ");
    // In A1 "20" would fit only the first half of 2027, which isn't on show and must not become
    // 2127.
    ASSERT_FALSE(refused(cmd_search_replace(book.wbc, book.sheet(), request("20", "21")))); // no century
    EXPECT_EQ(cell_get_shown_text(book.cell("A1")), "2/1/27");
    // The time of day, seconds included, has to survive the change of year.
    TestBook meetings("12/28/26 14:00 | 12/30/26 9:00:30");
    ASSERT_FALSE(refused(cmd_search_replace(meetings.wbc, meetings.sheet(), request("2026", "2027"))));
    EXPECT_EQ(cell_get_shown_text(meetings.cell("A1")) + " " + cell_get_shown_text(meetings.cell("B1")),
              "12/28/27 14:00 12/30/27 9:00:30");
}

TEST(SearchReplace, TextsThatLookLikeFormulasStayTexts)
{
    TestBook book("| x=y | x");
    QdlStyle *style = mstyle_new();
    mstyle_set_format_text(style, "@");
    // This is B1, column before row. Its text format is what keeps "=y" from being read as a
    // formula.
    const Range texts = {{1, 0}, {1, 0}};
    sheet_apply_style(book.sheet(), &texts, style);
    // A1 has no such format. It holds a text that began with "=" before the replacement, and so it
    // stays one.
    sheet_cell_set_value(sheet_cell_fetch(book.sheet(), 0, 0), value_new_string("=x «there»"));
    ASSERT_FALSE(refused(cmd_search_replace(book.wbc, book.sheet(), request("x", ""))));
    EXPECT_EQ(book.value("A1") + book.value("B1") + book.value("C1"), "= «there»=y");
    EXPECT_FALSE(cell_has_expr(book.cell("A1")) || cell_has_expr(book.cell("B1")));
    command_undo(book.wbc);
    EXPECT_EQ(book.value("A1") + book.value("B1") + book.value("C1"), "=x «there»x=yx");
}

TEST(SearchReplace, TextsThatBeginWithASignAreNoSums)
{
    TestBook book("OD -2.00-0.50 | OD -1.50 | OD (-0.50) 90 | =1-2");
    // The steps build on each other. C1 loses "OD " first, and then its "(" becomes "+".
    for (const auto &[old_text, new_text] : {std::pair("OD ", ""), {"(", "+"}, {"=1", "-1"}})
        ASSERT_FALSE(refused(cmd_search_replace(book.wbc, book.sheet(), request(old_text, new_text))));
    // "-2.00-0.50" stays a text and isn't reckoned as -2.5, while "-1.50" alone becomes a number.
    // D1 was a formula before, so "-1-2" is reckoned and gives -3.
    EXPECT_EQ(book.value("A1") + " " + book.value("B1") + " " + book.value("C1") + " " + book.value("D1"),
              "-2.00-0.50 -1.5 +-0.50) 90 -3");
}

// A patient gets another name on all sheets. Who looks at one of them stays there, and is asked about rows hidden on others.
TEST(SearchReplace, AWholeWorkbookIsReplacedFromWhereOneIs)
{
    TestBook book("[May]\nEk\n[List]\nEk\nEk\n[June]\nEk");
    Sheet *list = book.sheet("List");
    SearchReplace sr = request("Ek", "Berg");
    sr.scope = SRS_WORKBOOK;
    // Looks from the end for the last sheet that got the focus, passing over calls that took it
    // from all. It gives an empty text if there was none.
    const auto shown_at_last = [&] {
        const auto &calls = book.wbc->calls;
        const auto focus = std::find_if(calls.rbegin(), calls.rend(), [](const std::string &call) {
            return call.starts_with("sheet_focus") && call != "sheet_focus none";
        });
        return focus == calls.rend() ? "" : *focus;
    };
    // These are static because the function below captures nothing and can still reach them.
    static std::string asked;
    static bool answer;
    command_ask = [](WorkbookControl *, const char *question) {
        asked = question;
        return answer;
    };
    rows_set_filtered(list, 1, 1, true, true);
    // June stays hidden through all rounds, so there is a question to ask even when the row in
    // List is seen.
    rows_set_filtered(book.sheet("June"), 0, 0, true, true);
    answer = false;
    // A no must stop everything, also the replacement in the rows that are seen.
    EXPECT_TRUE(refused(cmd_search_replace(book.wbc, book.sheet("May"), sr)));
    // The question names the sheets with hidden rows, June before List although it comes later in
    // the book.
    EXPECT_NE(asked.find("\"June\", \"List\""), std::string::npos) << asked;
    EXPECT_TRUE(book.wb->undo_commands.empty());
    answer = true;
    for (const bool is_hidden : {true, false}) {
        rows_set_filtered(list, 1, 1, true, is_hidden);
        cmd_search_replace(book.wbc, book.sheet("May"), sr);
        // A2 of List is left alone while it is hidden and replaced once it is seen.
        EXPECT_STREQ(value_peek_string(sheet_cell_get(list, 0, 1)->value), is_hidden ? "Ek" : "Berg");
        EXPECT_EQ(shown_at_last(), "sheet_focus May");
        command_undo(book.wbc);
        EXPECT_EQ(shown_at_last(), "sheet_focus May");
    }
    // command_ask is shared by the whole program, so later tests would be asked through this
    // function if it stayed.
    command_ask = nullptr;
}

// An invoice in francs is made from one in dollars by reading the next row.
TEST(SearchReplace, AFormulaThatReadsAnotherAmountTakesItsCurrency)
{
    TestBook book("5\n6");
    for (const auto &[row, format] : {std::pair(0, "$0.00"), std::pair(1, "[$CHF] 0.00")}) {
        QdlStyle *style = mstyle_new();
        mstyle_set_format_text(style, format);
        const Range amount = {{0, row}, {0, row}};
        sheet_apply_style(book.sheet(), &amount, style);
    }
    const CellPos total = {1, 0};
    ASSERT_FALSE(refused(cmd_set_text(book.wbc, book.sheet(), &total, "=A1", nullptr)));
    const auto shown = [&] { return cell_get_rendered_text(book.cell("B1")); };
    // B1 was given no format of its own. It shows dollars because the formula reads A1.
    EXPECT_EQ(shown(), "$5.00");
    cmd_search_replace(book.wbc, book.sheet(), request("A1", "A2"));
    EXPECT_EQ(shown(), "CHF 6.00");
    // Undo has to bring back the format with the formula, or 5 would be shown in francs.
    command_undo(book.wbc);
    EXPECT_EQ(shown(), "$5.00");
    command_redo(book.wbc);
    EXPECT_EQ(shown(), "CHF 6.00");
}

TEST(SearchReplace, DaysTypedWithoutAYearHaveTheOneThatIsSeen)
{
    TestBook book("5/1");
    QdlStyle *style = mstyle_new();
    mstyle_set_format_text(style, "m/d/yyyy");
    sheet_apply_style(book.sheet(), &whole_sheet, style);
    const auto shown = [&] { return cell_get_shown_text(book.cell("A1")); };
    // The year typed by leaving it out depends on the day the test runs, so it is read from the
    // cell instead of being written here.
    const std::string before = shown(), year = before.substr(before.rfind('/') + 1);
    ASSERT_FALSE(refused(cmd_search_replace(book.wbc, book.sheet(), request(year.c_str(), "1999"))));
    EXPECT_EQ(shown(), "5/1/1999");
    command_undo(book.wbc);
    EXPECT_EQ(shown(), before);
}

// The "-" goes from the telephone number only; a day stays one, and May is a name here.
TEST(SearchReplace, TheLookOfADayStaysWhereItWouldBeNoDay)
{
    TestBook book("030-12 May | 5/7/2026");
    QdlStyle *style = mstyle_new();
    mstyle_set_format_text(style, "d-mmm-yyyy");
    sheet_apply_style(book.sheet(), &whole_sheet, style);
    // Without its "-" or with "Maya" in it, the shown 7-May-2026 would no longer be a day, so B1
    // is passed over both times. A1 is a text and takes both changes.
    for (const auto &[search, replace] : {std::pair("-", ""), std::pair("May", "Maya")})
        ASSERT_FALSE(refused(cmd_search_replace(book.wbc, book.sheet(), request(search, replace))));
    EXPECT_EQ(book.value("A1"), "03012 Maya");
    EXPECT_EQ(cell_get_shown_text(book.cell("B1")), "7-May-2026");
    // When the whole day is found, it may give way to a text.
    ASSERT_FALSE(refused(cmd_search_replace(book.wbc, book.sheet(), request("7-May-2026", "paid"))));
    EXPECT_EQ(book.value("B1"), "paid");
}

// Prices are raised by their digits, as they were typed.
TEST(SearchReplace, AmountsAreReplacedByTheirDigits)
{
    // Typed text, what is searched, its replacement, and what is shown afterwards. Marks such as
    // "$" and the comma between thousands may be missing from the search: 1200 is found in
    // $1,200.00, and 1300 is shown as $1,300.00. Where the result is no number, as with "free",
    // the look goes too. Digits outside the match stay: 8.0 to 9.0 turns $8.05 into $9.05.
    const std::tuple<const char *, const char *, const char *, const char *> cases[] = {
        {"$129.00", "129", "139.50", "$139.50"},
        {"$1,200.00", "1200", "1300", "$1,300.00"},
        {"1,250", "1250", "1300", "1,300"},
        {"$129.00", "129", "free", "free"},
        {"$12.50", "12.50", "free", "free"},
        {"-$12.50", "12.50", "$13.50", "-$13.50"},
        {"($12.50)", "12.50", "free", "free"},
        {"$0.00", "0.00", "", ""},
        {"$129.00", "$", "CHF ", "CHF 129.00"},
        {"01067", "1067", "1067 Dresden", "01067 Dresden"},
        {"$8.50", "8.5", "9", "$9"},
        {"5.50%", "5.5", "10", "10%"},
        {"1,250.50", "1,250.5", "1,300", "1,300"},
        {"$8.50", "8.50", "9.50", "$9.50"},
        {"$8.05", "8.0", "9.0", "$9.05"},
        {"$8.50", ".", "", "$850"},
        {"0", "0", "-", "-"},
        {"0", "0", "-none", "-none"},
        {"11:45.3", "11:45.3", "11:46", "11:46.0"},
        {"2 1/4", "2 1", "3", " 3/4"},
        {"-1 1/2", "-", "", "1 1/2"},
    };
    for (const auto &[typed, search, replace, shown] : cases) {
        TestBook book(typed);
        ASSERT_FALSE(refused(cmd_search_replace(book.wbc, book.sheet(), request(search, replace))));
        EXPECT_EQ(cell_get_shown_text(book.cell("A1")), shown) << typed;
        command_undo(book.wbc);
        // A single undo must restore both the number and how it was typed, for example the two
        // decimals of $129.00.
        EXPECT_EQ(cell_get_shown_text(book.cell("A1")), typed);
    }
}

TEST(SearchReplace, FractionsBecomeNoDays)
{
    // Taken literally, these would turn 3/4 into 3-4 or 3.4, which can be read as a day or another
    // number, or into 4/4 and 13/4.
    const std::pair<const char *, const char *> cases[] = {{"/", "-"}, {"/", "."}, {" ", ""}, {"3", "4"}, {"3", "13"}};
    for (const auto &[search, replace] : cases) {
        // The text in A1 contains "/", a space and a 3, so there is something to replace in every
        // case. The fractions must still add up to 0.75 + 1.5.
        TestBook book("Bolts / 3 nuts | 0 3/4 | 1 1/2 | =B1+C1");
        ASSERT_FALSE(refused(cmd_search_replace(book.wbc, book.sheet(), request(search, replace))));
        EXPECT_EQ(book.value("D1"), "2.25") << search;
    }
}

TEST(SearchReplace, MarksBetweenThousandsStay)
{
    for (const char *mark : {";", "."}) {
        // The comma in the name is part of the text and is replaced. Those in the amounts only
        // part thousands: as 1.250 the first would be worth 1.25, and the sum would no longer be
        // 3650.
        TestBook book("Berg, Ann\n1,250\n$2,400.00\n=A2+A3");
        ASSERT_FALSE(refused(cmd_search_replace(book.wbc, book.sheet(), request(",", mark))));
        EXPECT_EQ(book.value("A1") + " " + book.value("A4"), std::string("Berg") + mark + " Ann 3650");
    }
}

TEST(SearchReplace, NumbersAreReplacedAsTheyAreSeen)
{
    TestBook book("12.5\n12.505\n$12.50");
    QdlStyle *style = mstyle_new();
    mstyle_set_format_text(style, "$0.00");
    const Range typed = {{0, 0}, {0, 1}};
    sheet_apply_style(book.sheet(), &typed, style);
    // 12.5 is found because it is seen as $12.50. In 12.505 the search fits the first digits and
    // the last 5 is kept, which gives 13.505 and not a rounded 13.5.
    ASSERT_FALSE(refused(cmd_search_replace(book.wbc, book.sheet(), request("12.50", "13.50"))));
    EXPECT_EQ(book.value("A1") + " " + book.value("A2") + " " + book.value("A3"), "13.5 13.505 13.5");
}

TEST(SearchReplace, ANumberIsOneWord)
{
    // As whole words, 180 isn't found in $2,180.00, nor 80 in 1.80, nor 12 in 12.5%. The parts of
    // a date are words of their own, so the month 12 becomes 11. A search for 1 must not take TRUE
    // for a number.
    TestBook book("$180.00\n$2,180.00\n180\n1.80\n$180\ngate 180\n12/24/2026\nTRUE\n12.5%");
    for (const auto &[search, replace] :
         {std::pair("180", "195"), {"80", "90"}, {"12", "11"}, {"2,180", "2,195"}, {"1", "7"}}) {
        SearchReplace sr = request(search, replace);
        sr.match_words = true;
        cmd_search_replace(book.wbc, book.sheet(), sr);
    }
    std::string shown;
    for (int row = 0; row < 9; ++row)
        shown += cell_get_shown_text(sheet_cell_get(book.sheet(), 0, row)) + " ";
    EXPECT_EQ(shown, "$195.00 $2,195.00 195 1.8 $195 gate 195 11/24/2026 TRUE 12.50% ");
}

TEST(SearchReplace, AnAmountIsNoEndOfALargerOne)
{
    TestBook book("$0.00\n$10.00\n0%\n120%\n$250.00\n$1,250.00");
    // Compared as bare text, "0.00" is also the end of 10.00, "0%" that of 120% and "250.00" that
    // of 1,250.00. Those three amounts must stay.
    for (const auto &[search, replace] : {std::pair("0.00", "3"), {"0%", "3"}, {"250.00", "275"}})
        ASSERT_FALSE(refused(cmd_search_replace(book.wbc, book.sheet(), request(search, replace))));
    std::string values;
    for (const char *place : {"A1", "A2", "A3", "A4", "A5", "A6"})
        values += book.value(place) + " ";
    EXPECT_EQ(values, "3 10 3 1.2 275 1250 ");
}

// Another country's amounts become numbers, whatever their sign.
TEST(SearchReplace, DecimalPointsBecomeCommas)
{
    core_start();
    // From here on the comma is the decimal mark, so 1250.50 is a text until its point is
    // replaced.
    const SessionIn session("de_DE");
    TestBook book("1250.50\n-830.20\n+25.50\n+49.30\n=SUM(A1:A4)");
    ASSERT_FALSE(refused(cmd_search_replace(book.wbc, book.sheet(), request(".", ","))));
    // 1250.50 - 830.20 + 25.50 + 49.30 = 495.10, so all four have become numbers, signs included.
    EXPECT_EQ(book.value("A5"), "495,1");
    // The apostrophe keeps 1.035 a text, as the point would part thousands here. As numbers the
    // three make 0.519 + 1.035 + 2.112 = 3.666.
    TestBook track("0.519\n'1.035\n'2.112\n=SUM(A1:A3)"); // as a file's column of texts
    ASSERT_FALSE(refused(cmd_search_replace(track.wbc, track.sheet(), request(".", ","))));
    EXPECT_EQ(track.value("A4"), "3,666");
    TestBook phone("+49 30 1234");
    cmd_search_replace(phone.wbc, phone.sheet(), request(" ", ""));
    // As a number this would lose its plus.
    EXPECT_EQ(phone.value("A1"), "+49301234");
    TestBook flat("'12/10");
    cmd_search_replace(flat.wbc, flat.sheet(), request("/", ","));
    // As a number this would read 12,1.
    EXPECT_EQ(flat.value("A1"), "12,10");
    TestBook present("+\n=A1*2");
    // Here the replacement is a number by itself and must count as one: 1 * 2.
    cmd_search_replace(present.wbc, present.sheet(), request("+", "1"));
    EXPECT_EQ(present.value("A2"), "2");
}

TEST(SearchReplace, WhatIsNotThereIsSaidAndLeavesNothingToUndo)
{
    TestBook book("plum");
    cmd_search_replace(book.wbc, book.sheet(), request("plumb", "fig"));
    EXPECT_EQ(book.wbc->errors, std::vector<std::string>{"\"plumb\" was not found."});
    EXPECT_TRUE(book.wb->undo_commands.empty());
}

TEST(SearchReplace, AFormulaWhoseNameWouldBeUnknownIsBroken)
{
    TestBook book("555-0101 | 5 | 12 | =C1-B1");
    // D1 would become =C1B1, a name that nobody defined. The whole command is refused, so the
    // telephone number in A1 keeps its "-" as well.
    EXPECT_TRUE(refused(cmd_search_replace(book.wbc, book.sheet(), request("-", ""))));
    EXPECT_EQ(book.value("A1") + " " + book.value("D1"), "555-0101 7");
}

TEST(SearchReplace, StoppingKeepsWhatWasDone)
{
    TestBook book("a | a | a | a");
    SearchReplace sr = request("a", "b");
    sr.query = true;
    int asked = 0;
    // The first two questions are answered with 0, which replaces, and the third with -1, which
    // stops. C1 and D1 are left as they are.
    sr.query_func = [&](const SearchReplaceQuestion &) { return ++asked == 3 ? -1 : 0; };
    cmd_search_replace(book.wbc, book.sheet(), sr);
    EXPECT_EQ(book.value("A1") + book.value("B1") + book.value("C1") + book.value("D1"), "bbaa");
    // One undo takes back both replacements, though the command was stopped halfway.
    command_undo(book.wbc);
    EXPECT_EQ(book.value("A1") + book.value("B1"), "aa");
}

TEST(SearchReplace, UndoKeepsEveryDigit)
{
    TestBook book("7");
    // A third has more digits than a cell shows. If undo went through the text, the comparison for
    // equality at the end would fail.
    const double exact = 1.0 / 3;
    sheet_cell_set_value(book.cell("A1"), value_new_float(exact));
    cmd_search_replace(book.wbc, book.sheet(), request("3", "4"));
    EXPECT_NE(value_get_as_float(book.cell("A1")->value), exact);
    command_undo(book.wbc);
    EXPECT_EQ(value_get_as_float(book.cell("A1")->value), exact);
}

TEST(SearchReplace, LeavesArrayFormulasWhatTheyAre)
{
    TestBook book("1 | 10\n2 | 20");
    select(book, {"C1"});
    cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "=SUM(A1:A2*2)", true);
    EXPECT_EQ(book.value("C1"), "6");
    cmd_search_replace(book.wbc, book.sheet(), request("A1:A2", "B1:B2"));
    // 10 * 2 + 20 * 2 = 60: the formula has to be entered as an array again for both rows to
    // count.
    EXPECT_EQ(book.value("C1"), "60");
    command_undo(book.wbc);
    EXPECT_EQ(book.value("C1"), "6");
    EXPECT_TRUE(book.wbc->errors.empty());
    select(book, {"D1:D2"});
    cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "=A1:A2*2", true);
    // D1:D2 share one array formula over two cells. It isn't replaced, so D2 still shows 2 * 2,
    // and one error says so.
    cmd_search_replace(book.wbc, book.sheet(), request("A1:A2*2", "B1:B2"));
    EXPECT_EQ(book.value("D2"), "4");
    EXPECT_EQ(book.wbc->errors.size(), 1u) << "they stay, but not without a word";
}

TEST(SearchReplace, TheOtherLettersKeepTheirLook)
{
    TestBook book("x");
    Cell *cell = book.cell("A1");
    // The ranges count from the start of the text: italic covers all 14 letters, bold runs from 4
    // to 9, which is "green".
    const OwnedFormat before(style_format_new_XL("@[italic=1:0:14][bold=1:4:9]", false));
    sheet_cell_set_text(cell, "red green blue", before->markup);
    // "yellow" is three letters longer than "red", so bold moves from 4:9 to 7:12 and italic grows
    // to 17. "white" is as long as "green" and takes over its bold.
    const std::pair<const char *, const char *> steps[] = {{"red", "yellow"}, {"green", "white"}};
    for (const auto &[from, to] : steps)
        cmd_search_replace(book.wbc, book.sheet(), request(from, to));
    EXPECT_EQ(book.value("A1"), "yellow white blue");
    const std::string look = cell->value->fmt->format;
    EXPECT_NE(look.find("[bold=1:7:12]"), std::string::npos) << look;
    EXPECT_NE(look.find("[italic=1:0:17]"), std::string::npos) << look;
    command_undo(book.wbc);
    command_undo(book.wbc);
    // Two steps were undone, and the ranges must be back at their first places, not just the
    // letters.
    EXPECT_EQ(cell->value->fmt->format, before->format);
}
