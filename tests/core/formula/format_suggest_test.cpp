/*
 * Checks which number format the result of a formula takes over from the cells and functions that
 * it reads. The first tests ask auto_style_format_suggest about an expression directly and compare
 * the format. Later ones type a formula into a cell and compare what the cell shows or which
 * format it got, so that suggesting, storing and rendering are tested as one path. The tables set
 * cases side by side that differ little, to mark where a format stops being true of the result.
 */
#include "core/command/cmd_fill.h"
#include "core/formula/eval_pos.h"
#include "core/formula/format_suggest.h"
#include "core/formula/function.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/sheet/cell_store.h"
#include "core/style/sheet_style.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// Its result is a constant, so what the cases expect of such a call rests on the function's flags
// and the formats of its arguments.
static Value *no_value(FunctionEvalInfo *, const Value *const *)
{
    return value_new_int(0);
}

// A1 is money, B1 and C1 are dates, D1 is general, E1 is empty, F1 is a time, G1 is the heading of H1's money.
TEST(FormatSuggestion, FollowsTheFormula)
{
    TestBook book("1 | 2 | 3 | 4 | | 5 | Fee | 6 | 7");
    const char *const formats[] = {"\"$\"0.00", "m/d/yyyy", "yyyy-mm-dd", "General", "General",
                                   "h:mm",      "General",  "\"$\"0.00",  "[h]:mm"};
    for (int col = 0; col < 9; ++col) {
        QdlStyle *style = mstyle_new();
        mstyle_set_format_text(style, formats[col]);
        const Range r = {{col, 0}, {col, 0}};
        sheet_style_apply_range(book.sheet(), &r, style);
    }
    // In arg_spec the required arguments stand before the bar, the optional ones after it. The
    // first argument of second_like is money in both cases and has no say. Of the dates in B1 and
    // C1 the earlier one gives the format, but of the times in F1 and I1 the one that can show
    // more than 24 hours does.
    const QdlFuncDescriptor functions[] = {
        {.name = "day_like", .arg_spec = "", .arg_names = "", .fn_args = no_value, .flags = QDL_FUNC_AUTO_DATE},
        {.name = "second_like",
         .arg_spec = "f|ff",
         .arg_names = "a,b,c",
         .fn_args = no_value,
         .flags = QDL_FUNC_AUTO_SECOND},
    };
    std::vector<QdlFunc *> added;
    for (const QdlFuncDescriptor &function : functions)
        added.push_back(qdl_func_add(qdl_func_group_fetch("Test"), &function));

    // Money survives a sum, a minus sign or a factor, but not a place below the line: 2*A1 is
    // money, 2/A1 isn't. Two dates subtract to a count of days without a format, while a date less
    // 2 stays a date. The blanks in E1:E9 and the heading in G1 are passed over. A time multiplied
    // by 24 is a number of hours, so 24*(F1-0.5)*A1 is money.
    const struct {
        const char *formula, *format; // null: none
    } cases[] = {
        {"A1+B1", "\"$\"0.00"},
        {"D1+A1", "\"$\"0.00"},
        {"2*A1", "\"$\"0.00"},
        {"2/A1", nullptr},
        {"-A1/B1", "\"$\"0.00"},
        {"B1-C1", nullptr},
        {"B1-2", "m/d/yyyy"},
        {"day_like()-B1", nullptr},
        {"5%", "0.00%"},
        {"A1<2", nullptr},
        {"A1^2", nullptr},
        {"\"a\"", nullptr},
        {"day_like()", "m/d/yy"},
        {"sum(D1,A1)", "\"$\"0.00"},
        {"sum(E1:E9,A1)", "\"$\"0.00"},
        {"sum(A1:D1)", "\"$\"0.00"},
        {"sum(G1:H1)", "\"$\"0.00"},
        {"second_like(A1,B1,C1)", "m/d/yyyy"},
        {"second_like(A1,F1,I1)", "[h]:mm"}, // the larger one of 9:30 and 28:15
        {"F1-F1", "[h]:mm"},
        {"sum(F1:F9)", "[h]:mm"}, // 25 hours aren't 1
        {"sum(F1:F9)/2", "[h]:mm"},
        {"sum(F1:F9)*24", nullptr}, // hours
        {"24*(F1-0.5)*A1", "\"$\"0.00"},
        {"F1*2", "[h]:mm"},
        {"F1*F1:F9", "h:mm"},
    };
    for (const auto &c : cases) {
        // Column 0, row 5 is A6. None of the ranges in the cases covers it, so no formula reads
        // itself.
        Cell *cell = sheet_cell_fetch(book.sheet(), 0, 5);
        sheet_cell_set_text(cell, (std::string("=") + c.formula).c_str(), nullptr);
        ASSERT_TRUE(cell_has_expr(cell)) << c.formula;
        // Relative references are kept as seen from the cell that holds the formula, so the
        // suggestion has to be asked from A6 to find A1 and its neighbours.
        EvalPos pos;
        eval_pos_init_cell(&pos, cell);
        const OwnedFormat format(auto_style_format_suggest(cell->base.expression, &pos));
        EXPECT_STREQ(format ? format->format.c_str() : nullptr, c.format) << c.formula;
    }
    // Drops the last formula before the functions are freed, so that no tree in the sheet can
    // still point to one of them, whichever case comes last.
    sheet_cell_set_text(sheet_cell_fetch(book.sheet(), 0, 5), "", nullptr);
    for (QdlFunc *function : added)
        qdl_func_free(function);
}

// A tool asks for the format before it stores the formula, which loads the function.
TEST(FormatSuggestion, KnowsFunctionsThatAreLoadedLater)
{
    TestBook book;
    // Fills in the descriptor, flags included, only when the function is needed. Until then the
    // stub has just a name, so the suggestion has to load it to learn that the result is a date.
    const auto load = [](QdlFunc *, QdlFuncDescriptor *function) {
        *function = {
            .name = "late_day", .arg_spec = "", .arg_names = "", .fn_args = no_value, .flags = QDL_FUNC_AUTO_DATE};
        return true;
    };
    QdlFunc *late = qdl_func_add_stub(qdl_func_group_fetch("Test"), "late_day", load, nullptr);
    ParsePos parse;
    parse_pos_init(&parse, book.wb, book.sheet(), 0, 0);
    OwnedExpr expr(qdl_expr_parse_str_simple("late_day()", &parse));
    EvalPos pos;
    eval_pos_init(&pos, book.sheet(), &parse.eval);
    // Compares pointers: the default date format itself is expected, not one that reads alike.
    EXPECT_EQ(OwnedFormat(auto_style_format_suggest(expr.get(), &pos)).get(), style_format_default_date());
    // The tree refers to the function, so it has to go first.
    expr.reset();
    qdl_func_free(late);
}

// What is typed, and how the results of formulas over it read.
TEST(FormatSuggestion, ShowsWhatAResultIs)
{
    TestBook book;
    // Typing sets the value and, where the text shows one, the format: $12.50 brings dollars and
    // cents, 26:30 a duration. The gaps at A22 to A24 and A29 to A31 are filled by the next loop,
    // and A39 stays empty for a case that adds a blank.
    const std::pair<const char *, const char *> typed[] = {{"A1", "$100"},
                                                           {"A2", "$12.50"},
                                                           {"A3", "20%"},
                                                           {"A4", "12.5%"},
                                                           {"A5", "1,250"},
                                                           {"A6", "3.5"},
                                                           {"A7", "8:15"},
                                                           {"A8", "17:45"},
                                                           {"A9", "1:02:03"},
                                                           {"A10", "7:30 PM"},
                                                           {"A11", "150"},
                                                           {"A12", "1/5/2027"},
                                                           {"A13", "12/24/2026"},
                                                           {"A14", "12/24/2026 10:30"},
                                                           {"A15", "12/25/2026 18:15"},
                                                           {"A16", "0.125"},
                                                           {"A17", "1/2"},
                                                           {"A18", "26:30"},
                                                           {"A19", "5 1/2"},
                                                           {"A20", "0 1/3"},
                                                           {"A21", "0 1/4"},
                                                           {"A25", "00417"},
                                                           {"A26", "0"},
                                                           {"A27", "310"},
                                                           {"A28", "005.133"},
                                                           {"A32", "59:48.2"},
                                                           {"A33", "5"},
                                                           {"A34", "34.4"},
                                                           {"A35", "7.5"},
                                                           {"A36", "12/24/2026 17:30"},
                                                           {"A37", "12"},
                                                           {"A38", "2"}};
    // What nobody can type, but choose.
    for (const auto &[row, format] : {std::pair(21, "[$EUR] #,##0.00"),
                                      {22, "_(\"$\"* #,##0.00_)"},
                                      {23, "0\" kg\""},
                                      {28, "0.00\" $/kg\""},
                                      {29, "#,##0;[Red]-#,##0;\"-\""},
                                      {30, "#,##0 \"€\";[Red]-#,##0 \"€\""},
                                      {32, "0.00\" EUR\""},
                                      {33, "0.0\" m\""},
                                      {34, "0.0\" Hrs\""},
                                      {35, "h:mm"},
                                      {36, "0 \"PCS\""}}) {
        // Rows count from 0 here, so 21 is A22. The format goes in before the 5, which then keeps
        // it. In A33 to A37 the loop after this one types another value over the 5, and the chosen
        // format has to outlast that: A36 gets a date with a time, but shows only the time.
        const Range cell = {{0, row}, {0, row}};
        QdlStyle *style = mstyle_new();
        mstyle_set_format(style, OwnedFormat(style_format_new_XL(format, false)).get());
        sheet_apply_style(book.sheet(), &cell, style);
        book.type(("A" + std::to_string(row + 1)).c_str(), "5");
    }
    for (const auto &[place, text] : typed)
        book.type(place, text);
    for (const char *nights : {"A26", "A27"})
        cell_set_format(book.cell(nights), "0");
    // Times are fractions of a day. A8-A7 is 9:30; times 24 it is the plain number 9.5, and times
    // A2 it is 9.5 * 12.50 = $118.75. But 24/60 is a share, and 0.4 of 8:15 is 3:18. A8+1 stays a
    // time of day, 17:45, whereas A8+A38, with the 2 in a cell, counts on to 48:00 + 17:45 =
    // 65:45. Dates subtract to days: A12-A13 is 12, and with A7 added it is 12 * 24 hours + 8:15 =
    // 296:15.
    const struct {
        // The text has to be exact enough as well as have the right unit: A5/1000000 reads 0.00125
        // and not 0, and 00417 gains a decimal when 0.5 is added. The sum of two dates is no date,
        // so sum(A12:A13) shows 46392 + 46380 = 92772, but half of it is one again.
        const char *formula, *shown;
    } cases[] = {
        {"A1-A2", "$87.50"},
        {"A1/7", "$14.29"},
        {"A3*A1", "$20.00"},
        {"A24*2", "10 kg"},
        {"A24*A29", "25"},
        {"A29*1.1", "5.50 $/kg"},
        {"A29*3", "15"},
        {"A24*A2", "$62.50"},
        {"(1-A3)*A1", "$80.00"},
        {"A11*A2", "$1,875.00"},
        {"A2/A1", "0.125"},
        {"A3+A4", "32.5%"},
        {"A3*2", "40%"},
        {"A3*A11", "30"},
        {"150*20%", "30"},
        {"A3/A4", "1.6"},
        {"A5+A6", "1,253.5"},
        {"A5*2", "2,500"},
        {"A5+A16", "1,250.125"},
        {"A6/A5", "0.0028"},
        {"A5/1000000", "0.00125"},
        {"A8-A7", "9:30"},
        {"A7-A8", "-9:30"},
        {"A7*3", "24:45"},
        {"(A8-A7)*24", "9.5"},
        {"(A8-A7)*24*A2", "$118.75"},
        {"24*60*(A8-A7)", "570"},
        {"A11*24*(A8-A7)", "1425"},
        {"A7/(1/24)", "8.25"},
        {"A7/\"0:01\"", "495"},
        {"24/60*A7", "3:18"}, // a share
        {"A12-A13+A7", "296:15"},
        {"A8+8/24", "1:45"},
        {"A8+1", "17:45"},
        {"A8+A38", "65:45"}, // two days
        {"A10+A7+A39", "3:45 AM"},
        {"A10+sum(A7:A8)", "9:30 PM"},
        {"A8+(A38+A35)/24", "3:15"},
        {"A37*2", "24 PCS"},
        {"1-A13+A12", "13"},
        {"sum(A12,-A13)", "12"},
        {"A12-(A13+A7)+A8", "297:30"},
        {"A8-(A13+A7)+A12", "297:30"},
        {"A19*A7", "45:22"},
        {"A24*A7", "41:15"},
        {"A7*A31*24", "41.25 €"},
        {"A19*A31", "27.50 €"},
        {"A33*A7*24", "41.25 EUR"},
        {"A34+0.25", "34.65 m"},
        {"A34*2", "68.8 m"},
        {"A35*A2", "$93.75"},
        {"A36+15/1440", "17:45"},
        {"A7+A9", "9:17:03"},
        {"A10-A7", "11:15"},
        {"A10+A7", "3:45 AM"}, // the next morning
        {"A18+A10", "46:00"},
        {"A7+A10+A9", "28:47:03"},
        {"-A10", "-19:30"},
        {"-A12", "-46392"},
        {"A8/A8", "1"},
        {"sum(A7:A9)", "27:02:03"},
        {"A7+600000000-A7", "600000000"}, // a telephone number among times
        {"A12-A13", "12"},
        {"A13+7", "12/31/2026"},
        {"7+A13", "12/31/2026"},
        {"A24+A13", "12/29/2026"},
        {"sum(A13,7)", "12/31/2026"},
        {"sum(A14,A7)", "12/24/2026 18:45"},
        {"A13+A7", "12/24/2026 8:15"},
        {"A13+A32", "12/24/2026 0:59:48.2"},
        {"A13+A18", "12/25/2026 2:30 AM"},
        {"A15-A14", "31:45"},
        {"A14-A13", "0.4375"},
        {"(A12+A13)/2", "12/30/2026"},
        {"sum(A12:A13)", "92772"},
        {"sum(prices)", "$112.50"},
        {"A2/fee", "1"},
        {"fee*2", "$25.00"},
        {"A19+A6+0.1", "9.1"}, // as a fraction it would be rounded
        {"sum(A19,A16)", "5.625"},
        {"sum(A3,A1)", "$100.20"},
        {"sum(A3,A11)", "150.2"},
        {"sum(A3:A6)", "1,253.83"},
        {"sum(A26:A27,A3)", "310.2"},
        {"sum(A3,A16)", "32.5%"}, // a share that nobody has formatted
        {"A20+A21", " 7/12"},
        {"A19*2", "11     "},
        {"A19*3", "16 1/2 "},
        {"A2+A22", "17.5"}, // neither dollars nor euros
        {"sum(A1:A2,A22,A1)", "217.5"},
        {"A2+A23", "$17.50"},
        {"A24/2", "2.5 kg"},
        {"A24+A24", "10 kg"},
        {"A30/2", "2.5"},
        {"A30*-1000.5", "-5,002.5"},
        {"A30-A30", "-"},
        {"A25+1", "00418"},
        {"A25+A25", "834"},
        {"A25/2", "208.5"},
        {"A25+0.5", "00417.5"}, // not rounded
        {"A25&\"/26\"", "00417/26"},
        {"A28", "005.133"},
        {"A28&\" AUS\"", "005.133 AUS"},
        {"sum(A25,A3)", "417.2"},
    };
    // Without a sheet in pos, the names belong to the whole workbook. Their texts name Sheet1 and
    // use absolute references, so they mean the same cells from B1 as from A1, where they are
    // parsed.
    ParsePos pos;
    parse_pos_init(&pos, book.wb, nullptr, 0, 0);
    expr_name_add(&pos, "prices", qdl_expr_parse_str_simple("Sheet1!$A$1:$A$2", &pos), nullptr, true);
    expr_name_add(&pos, "fee", qdl_expr_parse_str_simple("Sheet1!$A$2", &pos), nullptr, true);
    for (const auto &c : cases) {
        // B1 is typed over for each case, so the format that the last formula brought must give
        // way: $20.00 is followed by 10 kg.
        book.type("B1", (std::string("=") + c.formula).c_str());
        EXPECT_EQ(cell_get_rendered_text(book.cell("B1")), c.shown) << c.formula;
    }
}

// The balance of an account: one line makes the next, and each keeps its cents.
TEST(FormatSuggestion, KeepsDecimalsDownAColumn)
{
    TestBook book;
    // The order counts, as each formula finds its format in the line above: B1 in A1, B2 in B1, B3
    // in B2. A1 was typed without cents, so those in B2 come from A2. B3 is 87.50 - 12.50 / 3 =
    // 83.333..., and gets no third decimal.
    for (const auto &[place, text] :
         {std::pair("A1", "$100"), {"A2", "$12.50"}, {"B1", "=A1"}, {"B2", "=B1-A2"}, {"B3", "=B2-A2/3"}})
        book.type(place, text);
    EXPECT_EQ(cell_get_rendered_text(book.cell("B2")), "$87.50");
    EXPECT_EQ(cell_get_rendered_text(book.cell("B3")), "$83.33");
}

// Dollars, with euros at the end of a long list.
TEST(FormatSuggestion, FindsAnotherCurrencyFarBelow)
{
    TestBook book;
    for (int row = 1; row <= 50; ++row)
        book.type(("A" + std::to_string(row)).c_str(), "$10");
    book.type("C1", "=sum(A1:A50)");
    book.type("C2", "=A1/C1");
    EXPECT_EQ(cell_get_rendered_text(book.cell("C1")), "$500.00");
    EXPECT_EQ(cell_get_rendered_text(book.cell("C2")), "0.02");
    book.type("A50", "10");
    // The total is still 500, but the last of its fifty parts is now in euros, so C1 must drop the
    // dollar sign although its formula isn't typed again.
    cell_set_format(book.cell("A50"), "[$EUR] 0.00");
    book.type("A1", "$10.00");
    EXPECT_EQ(cell_get_rendered_text(book.cell("C1")), "500");
    EXPECT_EQ(cell_get_rendered_text(book.cell("C2")), "0.02"); // a share, no two cents
}

TEST(FormatSuggestion, FindsTimesBelowManyNoughts)
{
    // The zeros have no telling format, and the one that counts comes in the 41st cell. If it were
    // missed, the sum would show 26.5 hours as a part of a day, about 1.104.
    TestBook book;
    for (int row = 1; row <= 40; ++row)
        book.type(("A" + std::to_string(row)).c_str(), "0");
    book.type("A41", "26:30");
    book.type("B1", "=sum(A1:A41)");
    EXPECT_EQ(cell_get_rendered_text(book.cell("B1")), "26:30");
}

// The first row's difference reads the heading. It is filled down, and tells days there.
TEST(FormatSuggestion, SeesTheHeadingAboveAList)
{
    TestBook book("Day | | Price");
    for (const auto &[place, text] : {std::pair("A2", "5/3/2027"),
                                      {"A3", "5/15/2027"},
                                      {"C2", "$4.50"},
                                      {"C3", "$6.00"},
                                      {"B2", "=A2-A1"},
                                      {"D2", "=C2-C1"}})
        book.type(place, text);
    // Columns 1 and 3 are B and D. The single cell in row 1, counted from 0, is filled down to row
    // 2, which makes B3 =A3-A2 and D3 =C3-C2. Two dates give 12 days, which must not show as a
    // date; two prices give $1.50, which stays money.
    for (const int col : {1, 3})
        (void)cmd_autofill(book.wbc, book.sheet(), false, col, 1, 1, 1, col, 2, false);
    EXPECT_EQ(cell_get_rendered_text(book.cell("B3")), "12");
    EXPECT_EQ(cell_get_rendered_text(book.cell("D3")), "$1.50");
}

// A file doesn't tell that something stood there.
TEST(FormatSuggestion, LeavesOutACellThatIsBlankAgain)
{
    TestBook book("5");
    // Typing an empty text takes the 5 away. The percent format below then stands on a blank cell,
    // and B1 must show 0, not 0%.
    book.type("A1", "");
    QdlStyle *style = mstyle_new();
    mstyle_set_format_text(style, "0%");
    const Range blank = {{0, 0}, {0, 0}};
    sheet_style_apply_range(book.sheet(), &blank, style);
    book.type("B1", "=A1");
    EXPECT_EQ(cell_get_rendered_text(book.cell("B1")), "0");
}

// Colours that depend on a size are for the values that they judge. What else a format says of sizes holds for a sum, too.
TEST(FormatSuggestion, KeepsColorsOfSizeAmongLikes)
{
    // Both 5.5 and 4.5 are red under [<6], but the limit was meant for single values and not for
    // their sum, 10, so the colour goes. The condition stays, because it also chooses how the
    // number is written, as with the K from 1000 on. =A1 is the same value and keeps everything.
    const struct {
        const char *format, *formula, *result;
    } cases[] = {
        {"[Red][<6]0.0;0.0", "=A1", "[Red][<6]0.0;0.0"},
        {"[Red][<6]0.0;0.0", "=sum(A1:B1)", "[<6]0.0;0.0"},
        {"[Red][<6]0.0;0.0", "=A1-B1", "[<6]0.0;0.0"},
        {"[Red][<6];[Green]", "=A1+B1", "[<6];General"},
        {"[Red][>1.5][h]:mm;[h]:mm", "=sum(A1:B1)", "[>1.5][h]:mm;[h]:mm"},
        {"[=1]0\" day\";0\" days\"", "=sum(A1:B1)", "[=1]0\" day\";0\" days\""},
        {"[>=1000]0.0,\"K\";0", "=A1+B1", "[>=1000]0.0,\"K\";0"},
        {"0.0\" kWh\"", "=A1/B1", "General"}, // a ratio has no unit
        {"[Red][<9]0 \"€\";0 \"€\"", "=sum(A1:B1)", "[<9]0 \"€\";0 \"€\""},
    };
    // Each case has a book of its own, so that A2 holds no format from the case before. The format
    // is compared and not the text shown, which wouldn't tell a colour.
    for (const auto &c : cases) {
        TestBook book("5.5 | 4.5");
        QdlStyle *style = mstyle_new();
        mstyle_set_format_text(style, c.format);
        const Range numbers = {{0, 0}, {1, 0}};
        sheet_style_apply_range(book.sheet(), &numbers, style);
        book.type("A2", c.formula);
        EXPECT_EQ(cell_get_format(book.cell("A2"))->format, c.result) << c.formula;
    }
}

// The formats of A1 and B1, which hold 2.5 and 0.5, and how a result reads.
TEST(FormatSuggestion, TakesOverNoUnitThatMayBeWrong)
{
    // A length passes through a factor only while the result is likely to be a length still: 2.5 m
    // times 1.2 is 3.0 m, but times 0.9144 or 2.54 it may be in another unit and shows a bare
    // number. Euros divided by euros per metre, 2.5 / 0.5, give a bare 5. A currency alone stands
    // more: 2.5 US$ times 12 is US$ 30.00.
    const struct {
        // Some formats would hide a result. Under 0;-0;;@ a zero is blank, so A1-A1 must read 0;
        // A1*0 reads 0.00 € and not free; and two cells that say yes add up to 3. =A1 keeps even
        // its word, or its rounding to 3 k€.
        const char *left, *right, *formula, *shown;
    } cases[] = {
        // Sums, of parts that all have it
        {"0.0 \"m\"", "0.0 \"m\"", "A1+B1", "3.0 m"},
        {"0.0 \"m\"", "0.00\" m\"", "sum(A1:C1)", "3.0 m"}, // C1 is a text
        {"0.0 \"m\"", "0 \"kg\"", "A1+B1", "3"},
        {"0.0 \"m\"", "General", "A1-B1", "2"},
        {"0.0 \"m\"", "0%", "A1+B1", "3"},
        {"0.0 \"m\"", "General", "1-A1", "-1.5 m"},
        {"0.0 \"m\"", "General", "sum(A1,0)", "2.5 m"},
        // Products and quotients, beside a percentage, the double and the half
        {"0.0 \"m\"", "0%", "A1*B1", "1.25 m"},
        {"0 \"€/m\"", "0%", "A1*(1+B1)", "3.75 €/m"},
        {"0.0 \"m\"", "General", "A1/2", "1.25 m"},
        {"0.0 \"m\"", "General", "A1*-1", "-2.5 m"},
        {"0.0 \"m\"", "General", "A1*1.2", "3.0 m"},
        {"0.0 \"yd\"", "General", "A1*0.9144", "2.286"}, // metres
        {"0.0 \"m\"", "General", "A1*2.54", "6.35"},
        {"0 \"h\"", "General", "A1*9", "22.5"}, // wages
        {"0 \"days\"", "General", "A1/7*14", "5"},
        {"0 \"°C\"", "General", "A1*9/5+32", "36.5"},
        {"#,##0 \"kWh\"", "General", "A1*3000", "7,500"},
        {"0.0 \"m\"", "General", "A1/1000", "0.0025"},
        {"0.0 \"m\"", "General", "A1*B1", "1.25"},
        {"0 \"kg\"", "0 \"pcs\"", "A1*B1", "1.25"},
        {"0.00 \"€/m\"", "0.0 \"m\"", "A1*B1", "1.25"},
        {"0.00 \"€/m\"", "# ?/?", "A1*B1", "1.25"},
        {"0.00 \"€/h\"", "h:mm", "A1*B1*24", "30"},
        {"0 \"km/h\"", "h:mm", "A1*B1", "1.25"},
        // Money stays money, in whatever way its currency is written, unless it is paid for something
        {"0 \"CHF\"", "General", "A1*B1", "1.25 CHF"},
        {"0.00 \"Euro\"", "General", "A1*B1", "1.25 Euro"},
        {"0.00 \"Euro\"", "0.00 \"€\"", "A1+B1", "3.00 Euro"},
        {"\"SFr.\" 0.00", "0 \"pcs\"", "A1*B1", "SFr. 1.25"},
        {"\"US$\" 0.00", "General", "A1*12", "US$ 30.00"},
        {"0.00 \"€\"", "0.00 \"CHF\"", "A1*B1", "1.25"},
        // What is said of its taxes may not hold for the result
        {"[$CHF] 0.00\" net\";[Red]-[$CHF] 0.00\" net\"", "General", "A1*-3", "-CHF 7.50"},
        {"0.00 \"€ (inkl. MwSt.)\"", "General", "A1*B1", "1.25 €"},
        {"\"£\"0.00\" + VAT\"", "General", "A1*12", "£30.00"},
        {"0.00 \"zł netto\"", "0.00 \"zł\"", "A1+B1", "3.00 zł"},
        {"0.00 \"zł\"", "0.00 \"zł netto\"", "sum(A1:B1)", "3.00 zł"},
        {"0.00 \"zł netto\"", "0.00 \"zł netto\"", "sum(A1:B1)", "3.00 zł netto"},
        {"0.0,,\" € netto\"", "General", "A1*1000000", "2.5 € netto"},
        // With any other word beside it, a currency is a unit like others: it may be paid for something, or count thousands
        {"\"£\"0.00\" each\"", "General", "A1*B1", "1.25"},
        {"\"£\"0.00\" each\"", "\"£\"0.00", "A1+B1", "3"},
        {"0.00 \"€ pro Stunde\"", "0%", "A1*(1+B1)", "3.75 € pro Stunde"},
        {"0.00 \"€ pro Stunde\"", "General", "A1*8", "20"},
        {"0.00 \"€ pro Stunde\"", "h:mm", "A1*B1", "1.25"},
        {"0.00 \"€ pro Stunde\"", "0.00 \"€\"", "B1/(A1*8)", "0.025"},
        {"\"$\"0.0\"MM\"", "General", "A1*2", "$5.0MM"},
        {"\"$\"0.0\"MM\"", "\"$\"0.0\"MM\"", "A1+B1", "$3.0MM"},
        {"\"$\"0.0,,\"MM\"", "General", "A1*1000000", "2500000"},
        {"\"R$ \"0.0\" mil\"", "General", "A1*1.1", "R$ 2.75 mil"},
        {"\"£\"0.00\" exc VAT\"", "General", "A1*1.2", "3"},
        {"0.00\" € exclusief BTW\"", "General", "A1*1.21", "3.025"},
        {"\"£\"0.00\" exVAT20\"", "General", "A1*1.2", "3"},
        {"0.00\" € H.T.\"", "General", "A1*1.2", "3.00 €"},
        {"0 \"customers\"", "0%", "A1*(1+B1)", "3.75 customers"}, // no customs
        {"\"kr \"0.0\" mill.\"", "0%", "A1*B1", "kr 1.25 mill."},
        {"0 \"€ Cent\"", "0 \"kWh\"", "A1*B1", "1.25"},
        {"0 \"k€\"", "General", "A1", "3 k€"},
        {"0 \"k€\"", "General", "A1*1000", "2500"},
        {"0 \"k€\"", "0.00 \"€\"", "A1*1000+B1", "2500.5"},
        {"0.00 \"€\"", "0 \"k€\"", "A1/B1", "5"},
        {"#,##0.00 [$Ft-40E]", "General", "A1*B1", "1.25 Ft"},
        {"[$-409]0.0 \"kg\"", "General", "A1*B1", "1.25"},
        {"#,##0 \"€\";[Red]-#,##0 \"€\"", "0 \"kg\"", "A1/B1", "5.00 €"},
        {"0.00 \"€\"", "0.00 \"€/m\"", "A1/B1", "5"},
        {"0.00 \"€\"", "0.0 \"m\"", "A1/(B1*12)", "0.42 €"},
        {"0.00 \"€\"", "0.00 \"€/m\"", "A1/(B1*4)", "1.25"},
        // Words, or nothing, in place of digits
        {"0;-0;;@", "0;-0;;@", "A1-A1", "0"},
        {"0;-0;;@", "0;-0;;@", "-A1", "-2.5"},
        {"0.00 \"€\";-0.00 \"€\";\"free\"", "General", "A1*0", "0.00 €"},
        {"\"yes\";;\"no\"", "\"yes\";;\"no\"", "A1+B1", "3"},
        {"\"yes\";;\"no\"", "General", "A1", "yes"}, // the cell itself
        {"[=0]\"none\";0 \"kg\"", "General", "A1-A1", "0"},
        {"[h]:mm;-[h]:mm;", "General", "A1-A1", "0:00"},
        {"0%;[Red]-0%;", "General", "A1*B1*0", "0"},
    };
    for (const auto &c : cases) {
        // A1 and B1 get the two formats of the case. C1 is the text that sum(A1:C1) has to pass
        // over without losing the unit.
        TestBook book("2.5 | 0.5 | Length");
        for (const int col : {0, 1}) {
            QdlStyle *style = mstyle_new();
            mstyle_set_format_text(style, col ? c.right : c.left);
            const Range cell = {{col, 0}, {col, 0}};
            sheet_style_apply_range(book.sheet(), &cell, style);
        }
        book.type("A2", (std::string("=") + c.formula).c_str());
        // Compares what is shown, since the decimals count too: 0.0 "m" times a half has to read
        // 1.25 m, one decimal more than A1 has.
        EXPECT_EQ(cell_get_rendered_text(book.cell("A2")), c.shown)
            << c.formula << " of " << c.left << " and " << c.right;
    }
}
