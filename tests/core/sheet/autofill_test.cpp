// Autofill: how each kind of series goes on.

#include "base/text.h"
#include "core/format/captured_date.h"
#include "core/formula/parser.h"
#include "core/formula/reference_text.h"
#include "core/sheet/autofill.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/paste_region.h"
#include "core/style/border.h"
#include "core/style/sheet_style.h"
#include "core/value/date.h"
#include "support/comma_locale.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// The first column from a row on, parted by blanks.
static std::string column(const TestBook &book, int first_row, int count)
{
    std::string text;
    // Rows count from 0 here but from 1 in the name of a cell: row 2 is A3. Empty cells at the
    // start leave no trace, while a later one still adds its blank, so a text may end in one.
    for (int row = first_row; row < first_row + count; ++row)
        text += (text.empty() ? "" : " ") + book.value(("A" + std::to_string(row + 1)).c_str());
    return text;
}

TEST(Autofill, ContinuesSeries)
{
    // Where two numbers stand in a text, the cells decide which of them counts and whether one
    // carries into the other. After Q4 2026 comes Q1 2027, and 1998/99 is followed by 1999/00 as a
    // pair of years. But 2025/25 and 2025/26 are no such pairs, so only the last number goes on,
    // to 2025/27.
    const struct {
        const char *source; // downwards
        // Decides what a lone cell does: "1" goes on as 2 3 4 5 with true and is repeated with
        // false. Even with true a number in the middle of a text, as in "Room 12b", is repeated; a
        // second cell, "Room 14b", is needed to give the step.
        bool singleton;
        // "May" is both a short and a full name, so its neighbour decides: after Apr comes Jun,
        // but a lone MAY goes on with June. Leading zeros are kept, as in No-009 after No-008.
        const char *result;
    } cases[] = {
        {"1\n2", false, "3 4 5 6"},
        {"1\n3", false, "5 7 9 11"},
        {"1", true, "2 3 4 5"},
        {"1", false, "1 1 1 1"},
        {"1.5", true, "2.5 3.5 4.5 5.5"},
        {"1\n2.5", false, "4 5.5 7 8.5"},
        {"098\n099", false, "100 101 102 103"},
        {"098", true, "099 100 101 102"},
        {"2000000000\n2100000000", false, "2200000000 2300000000 2400000000 2500000000"},
        {"Q1", true, "Q2 Q3 Q4 Q5"},
        {"Q1\nR3", false, "R5 R7 R9 R11"},
        {"-5x", true, "-4x -3x -2x -1x"},
        {"No-008", true, "No-009 No-010 No-011 No-012"},
        {"No-008", false, "No-008 No-008 No-008 No-008"},
        {"'+49 30x", false, "+49 30x +49 30x +49 30x +49 30x"},
        {"'Room 12b", true, "Room 12b Room 12b Room 12b Room 12b"},
        {"Nov", true, "Dec Jan Feb Mar"},
        {"MAY", true, "June July August September"},
        {"MAY", false, "MAY MAY MAY MAY"},
        {"Apr\nMay", false, "Jun Jul Aug Sep"},
        {"Friday\nSaturday", false, "Sunday Monday Tuesday Wednesday"},
        {"May\nJun", false, "Jul Aug Sep Oct"},
        {"'Nov 2026\n'Dec 2026", false, "Jan 2027 Feb 2027 Mar 2027 Apr 2027"},
        {"Q3 2026\nQ4 2026", false, "Q1 2027 Q2 2027 Q3 2027 Q4 2027"},
        {"Q4 2026", true, "Q1 2027 Q2 2027 Q3 2027 Q4 2027"},
        {"'3. Quartal 2026\n'4. Quartal 2026", false,
         "1. Quartal 2027 2. Quartal 2027 3. Quartal 2027 4. Quartal 2027"},
        {"'2026-W52\n'2026-W53", false, "2027-W01 2027-W02 2027-W03 2027-W04"},
        {"'2026-001\n'2026-002", false, "2026-003 2026-004 2026-005 2026-006"},
        {"'2026-001", true, "2026-002 2026-003 2026-004 2026-005"},
        {"'2025/26\n'2026/27", false, "2027/28 2028/29 2029/30 2030/31"},
        {"'1998/99", true, "1999/00 2000/01 2001/02 2002/03"},
        {"'1998/99\n'1999/00", false, "2000/01 2001/02 2002/03 2003/04"},
        {"'Q3 2025/26\n'Q4 2025/26", false, "Q1 2026/27 Q2 2026/27 Q3 2026/27 Q4 2026/27"},
        {"'2025-26 Q4\n'2026-27 Q1", false, "2026-27 Q2 2026-27 Q3 2026-27 Q4 2027-28 Q1"},
        {"'2003/04 Q1", true, "2003/04 Q2 2003/04 Q3 2003/04 Q4 2004/05 Q1"},
        {"'2025/26 Week 52\n'2026/27 Week 1", false, "2026/27 Week 2 2026/27 Week 3 2026/27 Week 4 2026/27 Week 5"},
        {"'2025/26 Q4 No 9\n'2026/27 Q1 No 1", false,
         "2026/27 Q2 No 2 2026/27 Q3 No 3 2026/27 Q4 No 4 2027/28 Q1 No 5"},
        {"'Dec 2025 - 12\n'Jan 2026 - 1", false, "Feb 2026 - 2 Mar 2026 - 3 Apr 2026 - 4 May 2026 - 5"},
        {"'2010-11\n'2011-12", false, "2012-13 2013-14 2014-15 2015-16"},
        {"'2025/25\n'2025/26", false, "2025/27 2025/28 2025/29 2025/30"},
        {"'No 2025-099\n'No 2026-001", false, "No 2026-002 No 2026-003 No 2026-004 No 2026-005"},
        {"'Room 12b\n'Room 14b", false, "Room 16b Room 18b Room 20b Room 22b"},
        {"'1.25 kg\n'1.5 kg", false, "1.5 kg 1.5 kg 1.5 kg 1.5 kg"},
        {"1\n2\na\n3", false, "3 4 a 3 5 6 a 3"},
        {"TRUE", true, "TRUE TRUE TRUE TRUE"},
        {"5\n#N/A", false, "5 #N/A 5 #N/A"},
    };
    for (const auto &c : cases) {
        const TestBook book(c.source);
        // One row for each line of the source, so "1\n2" has h = 2.
        const int h = int(std::count(c.source, c.source + strlen(c.source), '\n')) + 1;
        // Four source cells are filled twice over, to show that each run inside them goes on by
        // itself. From 1 2 a 3 come 3 4 a 3 and then 5 6 a 3: the pair counts on, while the word
        // and the lone 3 are repeated.
        const int count = h == 4 ? 8 : 4;
        // The numbers are the first column and row of the source, its width and height, and the
        // last column and row to fill. That last row is included: with h = 2 and count = 4 it is
        // 5, and rows 2 to 5 are filled.
        sheet_autofill(book.sheet(), c.singleton, 0, 0, 1, h, 0, h + count - 1);
        EXPECT_EQ(column(book, h, count), c.result) << c.source;
    }
}

TEST(Autofill, GoesOnByHours)
{
    // A lone time goes on by an hour, where adding 1 as for other numbers would be a whole day.
    // After 23:30 the clock starts again, so 0:30 is shown.
    for (const auto &[typed, next] : {std::pair("23:30", "0:30"), {"0:00", "1:00"}}) {
        const TestBook book(typed);
        sheet_autofill(book.sheet(), true, 0, 0, 1, 1, 0, 1);
        EXPECT_EQ(cell_get_rendered_text(book.cell("A2")), next);
    }
}

TEST(Autofill, KnowsTheMonthsOfTheCountry)
{
    core_start();
    const SessionIn germany("de_DE");
    // The names of the country are known, and the English ones still are beside them. The last
    // source is typed in the German order and becomes a date, so column() gives the numbers of the
    // days: 24 December 2026 is 46380, and 46381 follows.
    for (const auto &[source, result] : {std::pair{"Dezember", "Januar Februar M\u00e4rz April"},
                                         {"December", "January February March April"},
                                         {"24.12.2026", "46381 46382 46383 46384"}}) {
        const TestBook book(source);
        sheet_autofill(book.sheet(), true, 0, 0, 1, 1, 0, 4);
        EXPECT_EQ(column(book, 1, 4), result);
    }
}

// The fifth is "5 марта", but the month "март".
TEST(Autofill, KnowsMonthsAsTheyAreCalledAlone)
{
    core_start();
    const SessionIn russia("ru_RU");
    // A month alone or before a year has its standalone form, while behind a day it has the
    // genitive. The capital letter of the source is kept as well.
    for (const auto &[source, shown] :
         {std::pair("Январь", "Февраль"), {"январь 2026", "февраль 2026"}, {"5 марта 2026", "6 марта 2026"}}) {
        const TestBook book(source);
        sheet_autofill(book.sheet(), true, 0, 0, 1, 1, 0, 1);
        EXPECT_EQ(cell_get_rendered_text(book.cell("A2")), shown);
    }
}

TEST(Autofill, ShowsAllDecimalsOfASeries)
{
    // The finer of the two cells decides how much is shown. From 8:15 to 8:15:30 are 30 seconds,
    // so the next is 8:16:00 and not 8:16; $5 and $7.25 differ by 2.25, which gives $9.50 with
    // both decimals. Whole steps such as $5 to $10 bring no decimals.
    for (const auto &[first, second, shown] : {std::tuple("$5", "$7.25", "$9.50 $11.75 $14.00"),
                                               {"5%", "6.25%", "7.5% 8.75% 10%"},
                                               {"$5", "$10", "$15 $20 $25"},
                                               {"05", "5.5", "06 06.5 07"},
                                               {"8:15", "8:15:30", "8:16:00 8:16:30 8:17:00"}}) {
        TestBook book;
        book.type("A1", first);
        book.type("A2", second);
        sheet_autofill(book.sheet(), false, 0, 0, 1, 2, 0, 4);
        // The text as shown is compared here, since the bare value would not tell $9.50 from 9.5.
        std::string filled;
        for (const char *place : {"A3", "A4", "A5"})
            filled += (filled.empty() ? "" : " ") + cell_get_rendered_text(book.cell(place));
        EXPECT_EQ(filled, shown);
    }
}

TEST(Autofill, AddsUpNoRounding)
{
    const TestBook book("0.2\n0.3");
    sheet_autofill(book.sheet(), false, 0, 0, 1, 2, 0, 99);
    // The comparison is exact: row 2 must be the double nearest to 0.4 and row 99 the one nearest
    // to 10.1. Adding 0.1 again and again would drift away from these, because 0.1 has no exact
    // binary form.
    for (int row = 2; row < 100; ++row)
        EXPECT_EQ(value_get_as_float(sheet_cell_get_value(book.sheet(), 0, row)), (row + 2) / 10.);
}

// In each month there are two days half a year away, of which one is in another year.
TEST(Autofill, ContinuesDaysWithoutTheirYear)
{
    // What year a day without one gets can depend on today, so the months are counted from the
    // present one, and all twelve are tried with either step.
    GDate today;
    g_date_clear(&today, 1);
    g_date_set_time_t(&today, time(nullptr));
    for (int i = 0; i < 24; ++i) { // by months and by half years
        // Months run from 1 to 12, and the remainder takes them over the end of the year. If it is
        // July, i = 0 gives month 8 and next 9; from December a step of 1 gives (12 + 1 - 1) % 12
        // + 1 = 1.
        const int step = i < 12 ? 1 : 6, month = (g_date_get_month(&today) + i) % 12 + 1,
                  next = (month + step - 1) % 12 + 1;
        const TestBook book((std::to_string(month) + "/15\n" + std::to_string(next) + "/15").c_str());
        sheet_autofill(book.sheet(), false, 0, 0, 1, 2, 0, 2);
        GDate second, third;
        datetime_value_to_g(&second, book.cell("A2")->value, nullptr);
        datetime_value_to_g(&third, book.cell("A3")->value, nullptr);
        // Only the distance is checked, not the year itself. The 15th exists in every month, so no
        // end of a month can disturb the count.
        EXPECT_EQ(datetime_g_months_between(&second, &third), step) << month;
    }
    const TestBook book("1/1/2026\n1/1/2027"); // whose year is only hidden
    const Range days = {{0, 0}, {0, 2}};
    sheet_style_apply_range(book.sheet(), &days,
                            mstyle_new_with_format(OwnedFormat(style_format_new_XL("d mmm", false)).get()));
    sheet_autofill(book.sheet(), false, 0, 0, 1, 2, 0, 2);
    // The two dates are a year apart, and so must the next one be: from 1 January 2027 to 1
    // January 2028 are 365 days. Going by the shown "1 Jan" alone, the step would be lost.
    EXPECT_EQ(value_get_as_int(book.cell("A3")->value) - value_get_as_int(book.cell("A2")->value), 365);
}

// No decimal number is an hour. What is filled equals what a person types.
TEST(Autofill, ContinuesTimesAsTheyAreTyped)
{
    // The pairs also cover a series that runs backwards, days with a time, and a step over
    // midnight.
    for (const auto &[first, second] : {std::pair("9:00", "10:00"), std::pair("8:10", "8:30"),
                                        std::pair("10:00", "9:59"), std::pair("1/15/2024 10:00", "1/15/2024 10:30"),
                                        std::pair("1/15 8:30", "1/16 8:30"), std::pair("23:30", "0:00")}) {
        TestBook book;
        book.type("A1", first);
        book.type("A2", second);
        sheet_autofill(book.sheet(), false, 0, 0, 1, 2, 0, 14);
        for (int row = 2; row < 15; ++row) {
            const std::string filled = book.entered(("A" + std::to_string(row + 1)).c_str());
            // The text of each filled cell is typed anew into B1, and both values must be the same
            // double. A sum of steps that is off in its last bit would look right and still fail
            // here.
            book.type("B1", filled.c_str());
            EXPECT_EQ(value_get_as_float(sheet_cell_get_value(book.sheet(), 0, row)),
                      value_get_as_float(book.cell("B1")->value))
                << first << ", row " << row + 1 << ": " << filled;
        }
        // A plain copy of A2 would pass the loop above, so this makes sure that the series moved
        // at all.
        EXPECT_NE(book.entered("A3"), book.entered("A2"));
    }
}

TEST(Autofill, ContinuesDates)
{
    // Days are given by their numbers: 38017 is 31 January 2004. Two ends of months make a step in
    // months that lands on ends again. From 38077, the end of March, two months lead to 38138, 31
    // May, and later to 38260, 30 September, although the distances in days differ.
    const struct {
        // For a lone date the format chooses the step: a year with "yyyy", a month with
        // "mmm-yyyy". 29 February 2004 becomes the 28th in 2005 to 2007 and the 29th again in
        // 2008, which is 39507. The half day in 38001.5 is carried along.
        const char *format;
        // A third cell can settle what two leave open. 38291 and 38321 are the ends of October and
        // November, but 38261 is 1 October, so the step is 30 days and not a month.
        std::vector<double> source;
        const char *result;
    } cases[] = {
        {"yyyy-mm-dd", {38017, 38077}, "38138 38199 38260 38321"},        // the last days of January and March
        {"yyyy-mm-dd", {38017, 38046}, "38077 38107 38138 38168"},        // the ends of January and February
        {"yyyy-mm-dd", {38077, 38168}, "38260 38352 38442 38533"},        // quarters' ends
        {"yyyy-mm-dd", {38261, 38291, 38321}, "38351 38381 38411 38441"}, // every 30 days
        {"yyyy-mm-dd", {38077, 38168, 38260}, "38352 38442 38533 38625"},
        {"yyyy", {38046}, "38411 38776 39141 39507"}, // the 29th of February
        {"mmm-yyyy", {38001.5}, "38032.5 38061.5 38092.5 38122.5"},
    };
    for (const auto &c : cases) {
        const TestBook book;
        const int h = int(c.source.size());
        for (int row = 0; row < h; ++row) {
            Cell *cell = sheet_cell_fetch(book.sheet(), 0, row);
            // The number is put in directly and the format set after it, so nothing depends on how
            // a typed date would be understood.
            cell_set_value(cell, value_new_float(c.source[row]));
            cell_set_format(cell, c.format);
        }
        sheet_autofill(book.sheet(), true, 0, 0, 1, h, 0, h + 3);
        EXPECT_EQ(column(book, h, 4), c.result) << c.format;
    }
}

TEST(Autofill, ContinuesDaysAmongOtherWords)
{
    // The distance between the two days decides the step: 18 and 25 January are a week apart, so 1
    // February follows, while 1 January and 1 February make a step of a month and give 1 March.
    // Weekdays are worked out from the new date: two Wednesdays at the ends of quarters are
    // followed by a Thursday. Other numbers, such as that of a week or an invoice, count on by
    // themselves.
    const struct {
        // What looks like a date need not be one. In "box 11/20" and "box 12/20" the first number
        // counts and 13/20 follows, but 12/24 and 12/31 are a week apart and lead to 1/7. Likewise
        // 1.80 m goes on to 2.00 m as a decimal number, while lesson 1.9 is followed by 1.10.
        const char *source, *result;
    } cases[] = {
        {"w/c 18 Jan\nw/c 25 Jan", "w/c 1 Feb w/c 8 Feb"},
        {"w/e 1/24\nw/e 1/31", "w/e 2/7 w/e 2/14"},
        {"Sun 24 Jan 2027\nSun 31 Jan 2027", "Sun 7 Feb 2027 Sun 14 Feb 2027"},
        {"Mon 28 Dec\nTue 29 Dec", "Wed 30 Dec Thu 31 Dec"},
        {"17 Jan - 23 Jan\n24 Jan - 30 Jan", "31 Jan - 6 Feb 7 Feb - 13 Feb"},
        {"rent 1 Jan\nrent 1 Feb", "rent 1 Mar rent 1 Apr"},
        {"25th April\n2nd May", "9th May 16th May"},
        {"1st\n2nd", "3rd 4th"},
        {"rent Dec 2026\nrent Jan 2027", "rent Feb 2027 rent Mar 2027"},
        {"sales Nov '26\nsales Dec '26", "sales Jan '27 sales Feb '27"},
        {"week 1 5'10\nweek 2 5'20", "week 3 5'30 week 4 5'40"}, // a runner's minutes
        {"18-24 Jan\n25-31 Jan", "1-7 Feb 8-14 Feb"},
        {"Week 3: Jan 18-24\nWeek 4: Jan 25-31", "Week 5: Feb 1-7 Week 6: Feb 8-14"},
        {"lesson 2 - 18 Jan\nlesson 3 - 25 Jan", "lesson 4 - 1 Feb lesson 5 - 8 Feb"},
        {"Wed 12/30\nThu 12/31", "Fri 1/1 Sat 1/2"},
        {"rent 1 Feb\nrent 1 Mar", "rent 1 Apr rent 1 May"},
        {"Day 30: 2 Feb\nDay 31: 3 Feb", "Day 32: 4 Feb Day 33: 5 Feb"},
        {"18 Jan shift\n25 Jan shift", "1 Feb shift 8 Feb shift"},
        {"04 Jan shift\n18 Jan shift", "01 Feb shift 15 Feb shift"},
        {"14 Dec - 18 Dec\n21 Dec - 25 Dec", "28 Dec - 1 Jan 4 Jan - 8 Jan"},
        {"25-31 Jan 2027\n22-28 Feb 2027", "22-28 Mar 2027 19-25 Apr 2027"},
        {"Fri 12/25\nFri 1/1", "Fri 1/8 Fri 1/15"},
        {"Mon 1/4 9-5\nTue 1/5 9-5", "Wed 1/6 9-5 Thu 1/7 9-5"},
        {"Invoice 2041, 4 Jan\nInvoice 2042, 11 Jan", "Invoice 2043, 18 Jan Invoice 2044, 25 Jan"},
        {"due 31 Jan\ndue 28 Feb", "due 31 Mar due 30 Apr"},
        {"Wed 31 Mar 2027\nWed 30 Jun 2027", "Thu 30 Sep 2027 Fri 31 Dec 2027"},
        {"rent 11/1/2026\nrent 12/1/2026", "rent 1/1/2027 rent 2/1/2027"},
        {"Week 8: 12/28/2026\nWeek 9: 1/4/2027", "Week 10: 1/11/2027 Week 11: 1/18/2027"}, // of a course
        {"06:00-14:00\n14:00-22:00", "22:00-06:00 06:00-14:00"},
        {"08:00 (1:30)\n09:30 (1:30)", "11:00 (1:30) 12:30 (1:30)"},
        {"audit 3/1/25\naudit 3/1/26", "audit 3/1/27 audit 3/1/28"},
        {"lesson 12/24\nlesson 12/31", "lesson 1/7 lesson 1/14"},
        {"12/14-18\n12/21-25", "12/28-1 1/4-8"},
        {"box 11/20\nbox 12/20", "box 13/20 box 14/20"},
        {"unit 4-29\nunit 4-30", "unit 4-31 unit 4-32"},
        // Before 1900 there are texts alone.
        {"Nov 1837\nDec 1837", "Jan 1838 Feb 1838"},
        {"12 Feb 1837\n19 Feb 1837", "26 Feb 1837 5 Mar 1837"},
        {"12/30/1899\n12/31/1899", "1 2"},
        {"1837/001\n1837/002", "1837/003 1837/004"},
        {"1.80 m\n1.90 m", "2.00 m 2.10 m"},
        {"0.50 kg\n0.75 kg", "1.00 kg 1.25 kg"},
        {"8:00 h\n8:30 h", "9:00 h 9:30 h"},
        {"8h15\n8h30", "8h45 9h00"},
        {"14 h 30\n15 h 00", "15 h 30 16 h 00"},
        {"21:50-22:35\n22:40-23:25", "23:30-0:15 0:20-1:05"},
        {"8.30 - 9.15 Uhr\n9.15 - 10.00 Uhr", "10.00 - 10.45 Uhr 10.45 - 11.30 Uhr"},
        {"0.40 gram\n0.50 gram", "0.60 gram 0.70 gram"},
        {"Lesson 1.8 Verbs\nLesson 1.9 Verbs", "Lesson 1.10 Verbs Lesson 1.11 Verbs"},
        // These count something else.
        {"No. 1 Jan\nNo. 2 Feb", "No. 3 Mar No. 4 Apr"},
        {"class 21 Dec 19:30\nclass 28 Dec 19:30", "class 4 Jan 19:30 class 11 Jan 19:30"},
    };
    for (const auto &c : cases) {
        const TestBook book(c.source);
        // The source is A1:A2 and the last row is 3, so two cells are filled. That is enough to
        // see a month or a year turn over in many of the cases.
        sheet_autofill(book.sheet(), true, 0, 0, 1, 2, 0, 3);
        EXPECT_EQ(column(book, 2, 2), c.result);
    }
}

// Of two digits behind a month, where the day would stand before it.
TEST(Autofill, KnowsTheYearOfAMonthAmongWords)
{
    const SessionIn germany("de_DE");
    // The present year keeps the two digits close to today, whenever the test runs.
    const int year = present_year() % 100;
    // The number in "Whg 3" is the same in both cells and has to stay, while the year goes up as
    // December turns into January.
    for (const char *rent : {"Miete", "Whg 3: Miete"}) {
        const TestBook book(text_printf("%s Nov %d\n%s Dez %d", rent, year, rent, year).c_str());
        sheet_autofill(book.sheet(), false, 0, 0, 1, 2, 0, 3);
        EXPECT_EQ(column(book, 2, 2), text_printf("%s Jan %d %s Feb %d", rent, year + 1, rent, year + 1));
    }
}

TEST(Autofill, KnowsEndsOfMonthsByAllTexts)
{
    // The last two texts alone would suggest the 30th of every third month and so 30 December. The
    // 31 in the first shows that the ends of months are meant, which gives 31 December and 31
    // March.
    const TestBook book("due 31 Mar 2026\ndue 30 Jun 2026\ndue 30 Sep 2026");
    sheet_autofill(book.sheet(), true, 0, 0, 1, 3, 0, 4);
    EXPECT_EQ(column(book, 3, 2), "due 31 Dec 2026 due 31 Mar 2027");
}

TEST(Autofill, KnowsWeekdaysThatAreCalledLikeMonths)
{
    core_start();
    // The neighbouring cell and the numbers tell what an ambiguous name means. In Italian "mar" is
    // Tuesday after "lun 8", so "mer 10" follows. After "feb 24" it is March, and both cells are
    // months of 2024: 45383 is 1 April of that year.
    const struct {
        // A month that is named once holds for both days of a span: 27 and 28 March are followed
        // by "sam. 3 et dim. 4 avril". A span over the turn of the year keeps its short form as
        // well, so "28.-1.1." comes after "21.-25.12.". Capitals follow the second cell, as
        // "Sábado" does after "Sexta-feira".
        const char *country, *source, *result;
    } cases[] = {
        {"it_IT", "mar. 9/2\nmer. 10/2", "gio. 11/2 ven. 12/2"},
        {"es_ES", "mar. 19/1\nmar. 26/1", "mar. 2/2 mar. 9/2"},
        {"it_IT", "lun 8\nmar 9", "mer 10 gio 11"},
        {"it_IT", "feb 24\nmar 24", "45383 45413"},
        {"de_DE", "Rate 15.11.\nRate 15.12.", "Rate 15.1. Rate 15.2."},
        {"de_DE", "KW 53, 28.12.2026\nKW 1, 4.1.2027", "KW 2, 11.1.2027 KW 3, 18.1.2027"},
        {"de_DE", "KW 52 (21.12.26)\nKW 53 (28.12.26)", "KW 1 (4.1.27) KW 2 (11.1.27)"},
        {"de_DE", "KW 52: 25.12.2026\nKW 53: 01.01.2027", "KW 1: 08.01.2027 KW 2: 15.01.2027"},
        {"de_DE", "H5/26\nH6/26", "H7/26 H8/26"}, // half-years end with the second
        {"de_DE", "Nr. 31: 16.8.-22.8.\nNr. 32: 23.8.-29.8.", "Nr. 33: 30.8.-5.9. Nr. 34: 6.9.-12.9."},
        {"de_DE", "1.11.26-30.11.26\n1.12.26-31.12.26", "1.1.27-31.1.27 1.2.27-28.2.27"},
        {"fr_FR", "8h30-9h15\n9h15-10h00", "10h00-10h45 10h45-11h30"},
        {"de_DE", "14.-18.12.\n21.-25.12.", "28.-1.1. 4.-8.1."},
        {"pl_PL", "noc 29/30.12\nnoc 30/31.12", "noc 31/1.1 noc 1/2.1"},
        {"pl_PL", "z 29 na 30 grudnia\nz 30 na 31 grudnia", "z 31 na 1 stycznia z 1 na 2 stycznia"},
        {"de_DE", "Kapitel 1.9.1\nKapitel 1.10.1", "Kapitel 1.11.1 Kapitel 1.12.1"},
        {"it_IT", "turno 30/12\nturno 31/12", "turno 1/1 turno 2/1"},
        {"fr_FR", "lun 8\nmar 9", "mer 10 jeu 11"},
        {"fr_FR", "sam. 20 et dim. 21 mars\nsam. 27 et dim. 28 mars",
         "sam. 3 et dim. 4 avril sam. 10 et dim. 11 avril"},
        {"fr_FR", "Lun\nMar", "Mer Jeu"},
        {"fr_FR", "lun.\nmar.", "mer. jeu."},
        {"fr_FR", "mar 19/01\nmar 26/01", "mar 02/02 mar 09/02"},
        {"fr_FR", "juin\njuil.", "août sept."},
        {"fr_FR", "Janv\nFévr", "Mars Avril"},
        {"fr_FR", "Jeu 1\nJeu 2", "Jeu 3 Jeu 4"},
        {"pl_PL", "pon.\nwt.", "śr. czw."},
        {"pl_PL", "Pn 28.12\nWt 29.12", "Śr 30.12 Czw 31.12"},
        {"pl_PL", "FV 30/12/2026\nFV 31/12/2026", "FV 32/12/2026 FV 33/12/2026"}, // invoices of a month
        {"de_DE", "Regal 30-12\nRegal 31-12", "Regal 32-12 Regal 33-12"},
        {"sv_SE", "ons\ntors", "fre lör"},
        {"sv_SE", "ons\ntor", "fre lör"},
        {"en_GB", "Mon\nTues", "Wed Thu"},
        {"de_DE", "Feb\nMärz", "Apr Mai"},
        {"pt_PT", "quinta-feira\nSexta-feira", "Sábado Domingo"},
        {"pt_BR", "Segunda-feira\nTerça-feira", "Quarta-feira Quinta-feira"},
        {"pt_BR", "SEGUNDA-FEIRA\nTERÇA-FEIRA", "Quarta-feira Quinta-feira"}, // as "Wed" follows "TUE"
        {"pt_BR", "sexta-feira 18/12\nsábado 19/12", "domingo 20/12 segunda-feira 21/12"},
        {"pt_PT", "domingo\nsegunda", "terça quarta"},
        {"pt_BR", "nov/26\ndez/26", "46388 46419"},
        {"de_DE", "Freitag\nSonnabend", "Sonntag Montag"},
        {"de_DE", "Donnerstag\nFreitag", "Samstag Sonntag"},
        {"nl_NL", "14-12 - 18-12\n21-12 - 25-12", "28-12 - 1-1 4-1 - 8-1"},
        {"sv_SE", "fre 2027-01-29\nfre 2027-02-05", "fre 2027-02-12 fre 2027-02-19"},
        {"sv_SE", "backup 2027-12-25\nbackup 2028-01-01", "backup 2028-01-08 backup 2028-01-15"},
    };
    for (const auto &c : cases) {
        // The session has to be there before the book, because the source is read by the rules of
        // the country. Both end with each pass, the book first.
        const SessionIn session(c.country);
        const TestBook book(c.source);
        sheet_autofill(book.sheet(), true, 0, 0, 1, 2, 0, 3);
        EXPECT_EQ(column(book, 2, 2), c.result) << c.country;
    }
}

// A framed cell has its lower line from the next one, but nothing stands below the last.
TEST(Autofill, LeavesTheFrameOfATableWhole)
{
    // Filling and pasting both bring the style of B1 into B3, so both have to treat the frame
    // alike.
    for (const char *way : {"filled", "pasted"}) {
        const TestBook book("1 | =A1*2\n3\n2");
        Sheet *sheet = book.sheet();
        const Range table = {{0, 0}, {1, 2}}, last = {{1, 2}, {1, 2}};
        const OwnedBorder line(style_border_fetch(STYLE_BORDER_THIN, style_color_black(), STYLE_BORDER_HORIZONTAL));
        // Edges that are not named below stay null, so no line is asked for there.
        StyleBorder *lines[STYLE_BORDER_EDGE_MAX] = {};
        for (const auto place : {STYLE_BORDER_TOP, STYLE_BORDER_BOTTOM, STYLE_BORDER_LEFT, STYLE_BORDER_RIGHT,
                                 STYLE_BORDER_HORIZ, STYLE_BORDER_VERT})
            lines[place] = line.get();
        sheet_style_apply_border(sheet, &table, lines);
        if (*way == 'p') {
            const Range first = {{1, 0}, {1, 0}};
            const OwnedRegion copy(clipboard_copy_range(sheet, &first));
            const PasteTarget target = {sheet, last, PASTE_ALL};
            // If the paste were refused, B3 would still have its old frame and the checks below
            // would pass without showing anything.
            ASSERT_FALSE(refused(clipboard_paste_region(copy.get(), &target, nullptr)));
        } else {
            // From B1 alone down to B3, so the fill runs over the last row of the table.
            sheet_autofill(sheet, true, 1, 0, 1, 1, 1, 2);
        }
        // Pointers are compared, so each cell must hold the very border that was fetched above.
        // The bottom is asked for only in the last row, since the line between two rows is found
        // as the top of the lower one.
        for (int row = 0; row < 3; ++row)
            for (const auto side :
                 {MSTYLE_BORDER_TOP, MSTYLE_BORDER_LEFT, row == 2 ? MSTYLE_BORDER_BOTTOM : MSTYLE_BORDER_RIGHT})
                EXPECT_EQ(mstyle_get_border(sheet_style_get(sheet, 1, row), side), line.get()) << way << row << side;
    }
}

TEST(Autofill, GoesUpAndSideways)
{
    const TestBook up("\n\n\n\n10\n20");
    // Going upwards, the source is named by its lowest row, 5, and the end lies above it in row 2.
    // The step of 10 is taken off on the way up: 0 in A4 and -10 in A3.
    sheet_autofill(up.sheet(), false, 0, 5, 1, 2, 0, 2);
    EXPECT_EQ(column(up, 2, 4), "-10 0 10 20");

    const TestBook right("1 | 2\n5 | =A1*2");
    // The last row is that of the source, so the block grows only to the right, to column D. Each
    // row goes on by itself: 1 2 becomes 3 4, the lone 5 is repeated, and the formula, moved by
    // two columns, refers to C1.
    sheet_autofill(right.sheet(), false, 0, 0, 2, 2, 3, 1);
    EXPECT_EQ(right.value("C1") + right.value("D1") + right.value("C2"), "345");
    EXPECT_EQ(right.entered("D2"), "=C1*2");
}

TEST(Autofill, CopiesMergedRegionsAndArraysWhole)
{
    // Either way five rows are free, which is room for two regions of two rows. The odd row, A1 or
    // A12, gets none. The value counts up with the distance from the source, so upwards too 7 is
    // followed by 8 and 9.
    for (const bool upwards : {false, true}) {
        const TestBook book("\n\n\n\n\n7");
        Sheet *sheet = book.sheet();
        const Range region = {{0, 5}, {0, 6}};
        sheet_merge_add(sheet, &region, false, nullptr);
        if (upwards)
            sheet_autofill(sheet, true, 0, 6, 1, 2, 0, 0);
        else
            sheet_autofill(sheet, true, 0, 5, 1, 2, 0, 11);
        std::string merged;
        // The regions come from the bottom of the sheet to the top in both cases, and the expected
        // texts rely on that order.
        for (const Range &r : sheet_merge_get_all(sheet))
            merged += std::string(range_name(&r)) + "=" + book.value(cellpos_as_string(&r.start)) + " ";
        EXPECT_EQ(merged, upwards ? "A6:A7=7 A4:A5=8 A2:A3=9 " : "A10:A11=9 A8:A9=8 A6:A7=7 ");
    }

    const TestBook book("1\n2");
    Sheet *sheet = book.sheet();
    const ParsePos pos = {{1, 0}, sheet, book.wb};
    // One array over B1:B2, of which each cell holds its part.
    cell_set_array_formula(sheet, 1, 0, 1, 1, qdl_expr_parse_str_simple("A1:A2*10", &pos));
    sheet_autofill(sheet, false, 1, 0, 1, 2, 1, 4); // the second copy has room for one row
    // Gives the row of a cell within its array and the array's height, or nothing for a cell
    // outside arrays. B3 and B4 are 0/2 and 1/2 of a whole copy; B5 is 0/1, an array cut to the
    // one row left.
    const auto part = [&](int row) {
        const QdlExpr *expr = cell_is_array(sheet_cell_get(sheet, 1, row));
        return expr ? text_printf("%d/%d", expr->array.y, expr->array.rows) : "";
    };
    EXPECT_EQ(part(2) + " " + part(3) + " " + part(4), "0/2 1/2 0/1");
}

TEST(Autofill, LeavesWhatAFilterHidesOutOfMergedRegionsAndArrays)
{
    const TestBook book("7 | 1\n | 2\n\nhidden | hidden");
    Sheet *sheet = book.sheet();
    // Row 3 is A4:B4. It is marked by hand as hidden by a filter, without a real filter in the
    // sheet.
    ColRowInfo *row = sheet_row_fetch(sheet, 3);
    row->in_filter = true;
    row->filtered = true;
    const Range region = {{0, 0}, {0, 1}};
    sheet_merge_add(sheet, &region, false, nullptr);
    const ParsePos pos = {{1, 0}, sheet, book.wb};
    // The semicolon parts rows, so 5 stands in B1 and 6 in B2, the same two rows as the merged
    // region beside them.
    cell_set_array_formula(sheet, 1, 0, 1, 1, qdl_expr_parse_str_simple("{5;6}", &pos));
    // Two copies would fit into rows 2 to 5. The first would touch the hidden row 3 and is left
    // out as a whole; the second goes to rows 4 and 5. It has 8 and not 9, so the copy left out
    // uses up no number.
    sheet_autofill(sheet, true, 0, 0, 2, 2, 1, 5);
    EXPECT_EQ(column(book, 2, 4), "hidden 8 "); // nothing in A3, and A5:A6 as one
    EXPECT_EQ(book.value("B4"), "hidden");
    // The array is copied under the same rule: B5 belongs to one, while B4 kept its text.
    EXPECT_NE(cell_is_array(sheet_cell_get(sheet, 1, 4)), nullptr);
}
