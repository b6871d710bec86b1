/*
 * Checks the series fill in two ways: the engine run directly on a small book, and the dialog
 * driven in a real window. The engine tests hand a FillSeriesSpecs and an output range to
 * run_tool, then read the cells back and compare them with the wanted terms. The dialog tests
 * select cells first, because the proposals for start, step, stop and type come from the selection
 * at the moment the dialog opens. Filtered rows matter on both paths: the engine writes around
 * them and the dialog doesn't count them.
 */
#include "tools/fill_series.h"

#include "core/command/command.h"
#include "core/sheet/cell.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/value/date.h"
#include "support/open_dialog.h"
#include "support/tool_run.h"
#include "tools/tools.h"

#include <sstream>

// The null stands for the date convention, both here and in terms(), so serials made here convert
// back to the same days.
static double serial(int year, int month, int day)
{
    const Owned<GDate, g_date_free> date(g_date_new_dmy(GDateDay(day), GDateMonth(month), GDateYear(year)));
    return datetime_g_to_serial(date.get(), nullptr);
}

// The terms in column A, dates as day and month.
static std::string terms(const TestBook &book, bool are_dates)
{
    // A stream prints six significant digits by default, so 0.1 * 3 reads as 0.3 and a million as
    // 1e+06. Rounding errors don't show here; AddsUpNoRounding looks for those.
    std::ostringstream text;
    // Ends at the first missing cell, so the text also proves that nothing was written right below
    // the last term.
    for (int row = 1; const Cell *cell = book.cell(("A" + std::to_string(row)).c_str()); ++row) {
        const double term = value_get_as_float(cell->value);
        text << (row > 1 ? " " : "");
        if (!are_dates) {
            text << term;
            continue;
        }
        GDate date;
        datetime_serial_to_g(&date, int(term), nullptr);
        text << int(g_date_get_day(&date)) << '.' << int(g_date_get_month(&date));
    }
    return text.str();
}

// A range of one row lets the series run on to its stop, while a longer range limits it, whichever
// comes first. Where the step is missing it is derived from stop and rows: 1 to 2 over 5 rows
// gives (2 - 1) / 4 = 0.25, and growth from 1 to 16 gives the fourth root of 16, which is 2. A
// step that leads nowhere or away from the stop leaves just the start.
TEST(FillSeries, GoesToTheStopOrFillsTheRange)
{
    const double jan = serial(2004, 1, 31), friday = serial(2004, 1, 2), sunday = serial(2004, 1, 4),
                 monday = serial(2004, 1, 12);
    using Number = std::optional<double>;
    const auto none = std::nullopt;
    // Month and year terms count from the start and not from the term before: 31.1 gives 29.2 and
    // then 31.3 again, not 29.3. A weekday series that starts on a Sunday first moves in its own
    // direction, to Monday 5.1 or back to Friday 2.1. From there -3 passes 1.1 and 31.12 and lands
    // on 30.12. The start of 3e6 has no terms to compare, just the demand that A2 stays empty.
    const struct {
        SeriesType type;
        SeriesDateUnit unit;
        double start;
        Number step, stop;
        int rows;
        const char *terms;
    } cases[] = {{SERIES_LINEAR, SERIES_DAY, 1, 3, 10.5, 1, "1 4 7 10"},
                 {SERIES_LINEAR, SERIES_DAY, 0, 0.1, 0.6, 1, "0 0.1 0.2 0.3 0.4 0.5 0.6"},
                 {SERIES_LINEAR, SERIES_DAY, 1, 1, 2, 5, "1 2"},
                 {SERIES_LINEAR, SERIES_DAY, 1, 1, 9, 3, "1 2 3"},
                 {SERIES_LINEAR, SERIES_DAY, 1, none, 2, 5, "1 1.25 1.5 1.75 2"},
                 {SERIES_LINEAR, SERIES_DAY, 5, -2, none, 3, "5 3 1"},
                 {SERIES_LINEAR, SERIES_DAY, 5, 1, 1, 4, "5"},
                 {SERIES_LINEAR, SERIES_DAY, 5, 0, 9, 4, "5"},
                 {SERIES_GROWTH, SERIES_DAY, 2, 3, 100, 1, "2 6 18 54"},
                 {SERIES_GROWTH, SERIES_DAY, 1, 10, 1e6, 1, "1 10 100 1000 10000 100000 1e+06"},
                 {SERIES_GROWTH, SERIES_DAY, 1, none, 16, 5, "1 2 4 8 16"},
                 {SERIES_GROWTH, SERIES_DAY, 1, 1, 16, 5, "1"},
                 {SERIES_DATE, SERIES_DAY, jan, 2, none, 3, "31.1 2.2 4.2"},
                 {SERIES_DATE, SERIES_MONTH, jan, 1, none, 4, "31.1 29.2 31.3 30.4"},
                 {SERIES_DATE, SERIES_MONTH, serial(2004, 1, 1), 5, serial(2004, 12, 1), 1, "1.1 1.6 1.11"},
                 {SERIES_DATE, SERIES_MONTH, serial(2003, 11, 15), none, serial(2004, 1, 20), 1, "15.11 15.12 15.1"},
                 {SERIES_DATE, SERIES_MONTH, jan, -1, serial(2003, 11, 30), 1, "31.1 31.12 30.11"},
                 {SERIES_DATE, SERIES_MONTH, jan, 0.4, jan + 100, 5, "31.1"},
                 {SERIES_DATE, SERIES_MONTH, 3e6, 1, 4e6, 1, nullptr},
                 {SERIES_DATE, SERIES_YEAR, serial(2004, 2, 29), 1, none, 3, "29.2 28.2 28.2"},
                 {SERIES_DATE, SERIES_WEEKDAY, friday, 1, serial(2004, 1, 7), 1, "2.1 5.1 6.1 7.1"},
                 {SERIES_DATE, SERIES_WEEKDAY, sunday, 1, none, 6, "5.1 6.1 7.1 8.1 9.1 12.1"},
                 {SERIES_DATE, SERIES_WEEKDAY, monday, -1, none, 4, "12.1 9.1 8.1 7.1"},
                 {SERIES_DATE, SERIES_WEEKDAY, sunday, -3, none, 3, "2.1 30.12 25.12"}};
    for (const auto &c : cases) {
        TestBook book;
        // The index of the case, as the cases have no names.
        SCOPED_TRACE(&c - cases);
        auto specs =
            std::make_shared<FillSeriesSpecs>(FillSeriesSpecs{c.type, c.unit, false, c.start, c.step, c.stop, {}});
        // run_tool answers true when the tool refuses, hence ASSERT_FALSE for a fill that works.
        ASSERT_FALSE(run_tool(book, fill_series_engine, specs, range_output(book.sheet(), {{0, 0}, {0, c.rows - 1}})));
        if (c.terms) {
            EXPECT_EQ(terms(book, c.type == SERIES_DATE), c.terms);
        } else {
            EXPECT_FALSE(book.cell("A2"));
        }
    }
}

// Compares for exact equality. Adding 0.1 three times gives 0.30000000000000004, which isn't 3 /
// 10., so terms made by repeated addition would fail at the fourth row. Without a step the same
// 0.1 has to come from 10 / 100.
TEST(FillSeries, AddsUpNoRounding)
{
    for (const bool has_step : {true, false}) {
        TestBook book;
        auto specs = std::make_shared<FillSeriesSpecs>();
        specs->stop = 10;
        if (has_step)
            specs->step = 0.1;
        ASSERT_FALSE(run_tool(book, fill_series_engine, specs, range_output(book.sheet(), {{0, 0}, {0, 100}})));
        for (int row = 0; row <= 100; ++row)
            EXPECT_EQ(value_get_as_float(sheet_cell_get_value(book.sheet(), 0, row)), row / 10.);
    }
}

// The short numbers leave the width at its default, and the column must still widen by itself when
// a long amount is typed below them.
TEST(FillSeries, LeavesItsColumnRoomForWhatComesLater)
{
    TestBook book;
    auto specs = std::make_shared<FillSeriesSpecs>();
    specs->stop = 5;
    ASSERT_FALSE(run_tool(book, fill_series_engine, specs, range_output(book.sheet(), {{0, 0}, {0, 4}})));
    const int standard = sheet_col_get_default_size_pixels(book.sheet());
    EXPECT_EQ(sheet_col_get_info(book.sheet(), 0)->size_pixels, standard);
    book.type("A6", "$123,456,789.00");
    EXPECT_GT(sheet_col_get_info(book.sheet(), 0)->size_pixels, standard);
}

// The proposed step comes from the ends of the selection, (12 - 3) / 3 = 3; the 0 in B1 and the
// gap in C1 play no part. Dragging from D1 back to A1 must not turn the series round.
TEST_F(DialogTest, FillSeriesGoesOnFromTheSelection)
{
    RealWindow window("3 | 0 | | 12\nkept");
    const std::string before = snapshot(window.book.wb);
    window.drag("D1", "A1");
    dialog_fill_series(window.wbcg);
    const OpenDialog dialog(window, "fill-series-dialog");
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(dialog["step_entry"])), "3");
    EXPECT_FALSE(dialog.is_sensitive("table_date_unit"));
    // A bad start blocks the button at once, but a bad step is noticed when the button is pressed,
    // and the book must be untouched then.
    dialog.type("start_entry", "x");
    EXPECT_FALSE(dialog.is_sensitive("ok_button"));
    dialog.type("start_entry", "1");
    dialog.type("step_entry", "three");
    dialog.press("ok_button"); // which leads back to the step
    EXPECT_EQ(snapshot(window.book.wb), before);
    // With no step the stop of 12 decides: (12 - 1) / 3 is 3.67 rounded, and C1 becomes 1 + 2 *
    // 3.67, or 8.33.
    dialog.type("step_entry", "");
    dialog.press("ok_button");
    EXPECT_EQ(window.book.value("C1"), "8.33333333333333");
    EXPECT_EQ(window.book.value("A2"), "kept");
    expect_undone_and_redone(window.book, before);
}

// A date in the selection preselects the date type, and its format passes to the new cells. A text
// such as the one in A4 must not turn up as start or stop.
TEST_F(DialogTest, FillSeriesTakesOverDatesAndLooksButNoTexts)
{
    RealWindow window("30-Mar-2026\n\n\nname");
    const auto text = [&](const char *place) { return cell_get_rendered_text(window.book.cell(place)); };
    window.drag("A3", "A1");
    dialog_fill_series(window.wbcg);
    {
        const OpenDialog dialog(window, "fill-series-dialog");
        EXPECT_TRUE(gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(dialog["type_date"])));
        dialog.type("step_entry", "7");
        dialog.press("ok_button");
    }
    EXPECT_EQ(text("A1"), "30-Mar-2026");
    EXPECT_EQ(text("A2"), "6-Apr-2026");
    EXPECT_EQ(window.book.entered("A2"), "6-Apr-2026");
    window.click("A4");
    dialog_fill_series(window.wbcg);
    const OpenDialog dialog(window, "fill-series-dialog");
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(dialog["start_entry"])), "");
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(dialog["stop_entry"])), "");
}

// The format follows the typed start, with decimals added where the step needs them: 10% and 2.5%
// give 12.5%. A date that merely stood in the selection doesn't count, so 3 and 2 give a plain 5.
// A format that was set on the cells beforehand wins over the typed one, as with $5.00 and 15.0%.
TEST_F(DialogTest, FillSeriesLooksLikeTheStartThatIsTyped)
{
    const struct {
        const char *start, *step, *second;
        const char *selected = "", *prepared = "General";
    } cases[] = {{"8:00", "0:30", "8:30"},          {"1/4/2027", "1", "1/5/2027"},
                 {"10%", "2.5%", "12.5%"},          {"3", "2", "5"},
                 {"3", "2", "5", "30-Mar-2026"},    {"3", "2", "$5.00", "$1.00"},
                 {"10%", "5%", "15.0%", "", "0.0%"}};
    for (const auto &[start, step, second, selected, prepared] : cases) {
        RealWindow window(selected);
        if (strcmp(prepared, "General") != 0)
            for (const int row : {0, 1, 2})
                cell_set_format(sheet_cell_fetch(window.book.sheet(), 0, row), prepared);
        window.drag("A3", "A1");
        dialog_fill_series(window.wbcg);
        const OpenDialog dialog(window, "fill-series-dialog");
        // Chosen explicitly, since a selected date would otherwise preselect the date type.
        dialog.choose("type_linear");
        dialog.type("start_entry", start);
        dialog.type("step_entry", step);
        dialog.press("ok_button");
        EXPECT_EQ(cell_get_rendered_text(window.book.cell("A2")), second);
    }
}

// The filter shows just the rows with 1, so 100, 101 and 102 go to A2, A4 and A6 while A3 and A5
// keep their 2. With one row selected the series runs on to its stop and must skip hidden rows
// beyond the selection too.
TEST(FillSeries, PassesOverWhatAFilterHides)
{
    for (const int rows : {5, 1}) { // selected
        TestBook book("a\n1\n2\n1\n2\n1");
        const Range table = {{0, 0}, {0, 5}};
        qdl_filter_set_condition(qdl_filter_new(book.sheet(), &table), 0,
                                 qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_int(1)), true);
        const std::string before = snapshot(book.wb);
        auto specs = std::make_shared<FillSeriesSpecs>(FillSeriesSpecs{.start = 100, .step = 1, .stop = 102});
        ASSERT_FALSE(run_tool(book, fill_series_engine, specs, range_output(book.sheet(), {{0, 1}, {0, rows}})));
        EXPECT_EQ(book.value("A2") + book.value("A3") + book.value("A4") + book.value("A5") + book.value("A6"),
                  "10021012102");
        command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before);
    }
}

// The filter hides 7 and 9, which leaves 1, 3 and 5. The stop is the last number seen, not the 9
// at the end of the selection, and the step is (5 - 1) / 2 = 2.
TEST_F(DialogTest, FillSeriesGoesOnFromTheRowsSeen)
{
    RealWindow window("1\n7\n3\n5\n9");
    window.drag("A5", "A1");
    const Range table = {{0, 0}, {0, 4}};
    qdl_filter_set_condition(qdl_filter_new(window.book.sheet(), &table), 0,
                             qdl_filter_condition_new_single(FILTER_OP_LT, value_new_int(6)), true);
    dialog_fill_series(window.wbcg);
    const OpenDialog dialog(window, "fill-series-dialog");
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(dialog["stop_entry"])), "5");
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(dialog["step_entry"])), "2");
}
