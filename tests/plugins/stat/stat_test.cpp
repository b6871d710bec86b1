/*
 * Tests the statistical functions listed by the fixture, from their registration to their results.
 * The names are compared with the plugin's description, and the help of each function must have
 * its main sections. Examples found in the help are turned into small books and computed, and a
 * long table adds edge cases and error results. Both of these go through compute, which evaluates
 * a formula against a book without typing it into a cell. Two further tests do type formulas,
 * because filters, undo and number formats act on cells.
 */
#include "base/text.h"
#include "core/command/cmd_hide.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/command.h"
#include "core/formula/eval.h"
#include "core/formula/expr.h"
#include "core/formula/function.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/formula/value_area.h"
#include "core/sheet/cell.h"
#include "core/sheet/filter.h"
#include "support/statistics.h"

#include <cmath>
#include <fstream>
#include <set>
#include <sstream>

namespace
{
class Statistics : public StatisticsTest {
protected:
    static void SetUpTestSuite()
    {
        // This function hides the one of the base class, so the base setup has to be called by
        // name.
        StatisticsTest::SetUpTestSuite();
        // GLib's mask holds for the whole process: from here on a critical message, such as a
        // failed precondition check, aborts the run instead of just being printed.
        g_log_set_always_fatal(GLogLevelFlags(G_LOG_FATAL_MASK | G_LOG_LEVEL_CRITICAL)); // formulas say it in the cell
    }
};
} // namespace

// A result as text: the elements of an array row by row, each with 12 digits.
static std::string compute(const TestBook &book, const char *formula)
{
    ParsePos pos;
    // The formula is placed at U21, outside the cells that these tests fill. It is parsed and
    // evaluated at the same position, so a relative reference such as A1 still means A1.
    parse_pos_init(&pos, book.wb, book.sheet(), 20, 20);
    const OwnedExpr expr(qdl_expr_parse_str_simple(formula, &pos));
    if (!expr)
        return "no formula";
    EvalPos place;
    eval_pos_init(&place, book.sheet(), &pos.eval);
    // Allowing an area keeps a whole array as the result, so that LINEST or TREND can be checked
    // element by element.
    const OwnedValue value(qdl_expr_eval(expr.get(), &place, QDL_EXPR_EVAL_ALLOW_AREA));
    std::string text;
    for (int row = 0; row < value_area_get_height(value.get(), &place); ++row)
        for (int col = 0; col < value_area_get_width(value.get(), &place); ++col) {
            const Value *v = value_area_fetch_x_y(value.get(), col, row, &place);
            const bool is_number = v->type == VALUE_INTEGER || v->type == VALUE_FLOAT;
            const double x = is_number ? value_get_as_float(v) : 0;
            // Elements of a row are parted by a space and rows by a comma, so one row of three
            // reads "5 2 1" and a column of three "2, 2, 1". Numbers closer to zero than 1e-14 are
            // written as 0, which hides rounding residue and a minus sign on zero. Anything else,
            // such as #NUM!, appears as its own text.
            text +=
                (text.empty() ? ""
                 : col        ? " "
                              : ", ") +
                (is_number ? text_printf("%.12g", std::fabs(x) < 1e-14 ? 0 : x) : std::string(value_peek_string(v)));
        }
    return text;
}

// The program offers what the description names, and looks for it in the module's table.
TEST_F(Statistics, HasTheFunctionsOfItsDescription)
{
    std::ifstream file(build_path("lib/plugins/stat/plugin.xml"));
    const std::string text(std::istreambuf_iterator<char>(file), {});
    const std::string line = "<function name=\"";
    std::set<std::string> described, built;
    // The search resumes behind each name start, so it moves on through the text and ends when no
    // further entry is found. If the file can't be read, the text is empty and the comparison
    // below fails.
    for (size_t at = text.find(line); at != std::string::npos; at = text.find(line, at)) {
        at += line.size();
        described.insert(text.substr(at, text.find('"', at) - at));
    }
    for (const QdlFunc *func : functions)
        built.insert(func->name);
    EXPECT_EQ(built, described);
}

TEST_F(Statistics, ExplainsEachFunction)
{
    for (QdlFunc *func : functions) {
        const TokenizedHelp help = tokenized_help_new(func);
        const char *name = tokenized_help_find(help, "FUNCTION");
        EXPECT_TRUE(name && qdl_ascii_strcase_equal(name, func->name)) << func->name;
        EXPECT_TRUE(tokenized_help_find(help, "SYNTAX") && tokenized_help_find(help, "DESCRIPTION")) << func->name;
    }
}

// Returns the groups of all matches in one flat list, without the whole match. With three groups
// in the pattern, the first match fills entries 0 to 2.
static std::vector<std::string> matches(const char *pattern, const std::string &text)
{
    std::vector<std::string> found;
    GRegex *regex = g_regex_new(pattern, GRegexCompileFlags(0), GRegexMatchFlags(0), nullptr);
    GMatchInfo *match;
    for (g_regex_match(regex, text.c_str(), GRegexMatchFlags(0), &match); g_match_info_matches(match);
         g_match_info_next(match, nullptr))
        for (int i = 1; i < g_match_info_get_match_count(match); ++i) {
            char *part = g_match_info_fetch(match, i);
            found.push_back(part);
            g_free(part);
        }
    g_match_info_free(match);
    g_regex_unref(regex);
    return found;
}

// The help says "With 1, 2, 3 in A1:A3, SUBTOTAL(9,A1:A3) equals 6."
TEST_F(Statistics, ComputesTheExamplesOfTheHelp)
{
    int computed = 0;
    for (QdlFunc *func : functions) {
        const TokenizedHelp help = tokenized_help_new(func);
        const char *found = tokenized_help_find(help, "EXAMPLES");
        const std::string text = found ? found : "";
        // No multiline flag is set, so ^ and $ stand for the ends of the whole text: an example
        // has to be a single sentence. Entry 0 is the optional "With ..." part, entry 1 the
        // formula and entry 2 the expected number.
        const auto parts = matches("^\\s*(With .*?, )?([A-Z]+\\(.*\\)) equals (-?[0-9.]+)\\.\\s*$", text);
        if (parts.empty()) {
            // Help without a computable example is fine, but a text that says " equals " and still
            // doesn't fit the pattern would otherwise be skipped unnoticed.
            EXPECT_EQ(text.find(" equals "), std::string::npos) << text;
            continue;
        }
        std::string rows[10], cells;
        // Turns lists into columns, the first one named becoming A and the next B. With "1, 2, 3"
        // the first three rows get "1|", "2|" and "3|"; once the numbers run out, the other rows
        // get a bare "|" so that a second column stays aligned.
        for (const std::string &column : matches("([0-9, ]+) in [AB]1:", parts[0])) {
            std::istringstream numbers(column);
            std::string number;
            for (std::string &row : rows)
                row += std::getline(numbers, number, ',') ? number + "|" : "|";
        }
        for (const std::string &row : rows)
            cells += row + "\n";
        const TestBook book(cells.c_str());
        // The tolerance is slightly more than half a unit in the ninth decimal, so a number that
        // the help rounds to nine decimals still agrees.
        EXPECT_NEAR(std::atof(compute(book, parts[1].c_str()).c_str()), std::stod(parts[2]), 5.1e-10) << text;
        ++computed;
    }
    // Keeps the test from passing emptily, should the help or the pattern change so that few
    // examples are found.
    EXPECT_GT(computed, 80);
}

TEST_F(Statistics, SubtotalsFollowFilters)
{
    // B1 shows two sums side by side, one over a range and one over single cells: 1+2+4 is 7 and
    // 1+2 is 3.
    TestBook book("n | =SUBTOTAL(9,A2:A4)&\" \"&SUBTOTAL(9,A2,A3)\n1\n2\n4");
    const Range table = {{0, 0}, {0, 3}};
    QdlFilter *filter = qdl_filter_new(book.sheet(), &table);
    const auto subtotal = [&] { return workbook_recalc(book.wb), book.value("B1"); };
    EXPECT_EQ(subtotal(), "7 3");
    // Only values above 1 stay, so row 2 drops out of both sums: 2+4 is 6, and A3 alone is 2.
    qdl_filter_set_condition(filter, 0, qdl_filter_condition_new_single(FILTER_OP_GT, value_new_int(1)), true);
    EXPECT_EQ(subtotal(), "6 2");
    (void)cmd_colrow_hide(book.wbc, book.sheet(), false, {{3, 3}}, {}, ""); // as a closed group does
    // Row index 3 is the row with the 4. The sum stays 6, so a row hidden by command still counts,
    // unlike one hidden by a filter.
    EXPECT_EQ(subtotal(), "6 2");
    command_undo(book.wbc);
    // The filter is taken off the sheet before it is freed.
    qdl_filter_remove(filter);
    qdl_filter_free(filter);
    EXPECT_EQ(subtotal(), "7 3");

    const Range list = {{0, 0}, {2, 3}};
    book.type("C2", "1");
    // The condition is on column C, where only C2 holds 1, so row 2 alone remains and both sums
    // are 1.
    qdl_filter_set_condition(qdl_filter_new(book.sheet(), &list), 2,
                             qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_int(1)), true);
    EXPECT_EQ(subtotal(), "1 1");
    (void)cmd_delete_cols(book.wbc, book.sheet(), 2, 1); // and with it the condition
    // Deleting column C takes the condition away and all rows count again; undo must bring back
    // both the column and its effect on the sums.
    EXPECT_EQ(subtotal(), "7 3");
    command_undo(book.wbc);
    EXPECT_EQ(subtotal(), "1 1");
}

TEST_F(Statistics, ResultsLookLikeWhatTheyStandFor)
{
    TestBook book;
    // Each formula comes after the cells it reads. The pairs probe when a format carries over: a
    // sum of prices is a price but their count is not, and MAX over two percentages and 310 must
    // show 310, not 31000%.
    const std::pair<const char *, const char *> typed[] = {{"A1", "$20"},
                                                           {"A2", "$12.50"},
                                                           {"B1", "17:45"},
                                                           {"B2", "8:15"},
                                                           {"C1", "=SUBTOTAL(9,A1:A2)"},
                                                           {"C2", "=SUBTOTAL(2,A1:A2)"},
                                                           {"C3", "=SUBTOTAL(9,B1:B2)"},
                                                           {"D1", "20%"},
                                                           {"D2", "5%"},
                                                           {"D3", "310"},
                                                           {"C4", "=LARGE(D1:D2,2)"},
                                                           {"C5", "=AVERAGE(D1:D2)"},
                                                           {"C6", "=MAX(D1:D3)"},
                                                           {"C7", "=MAX(D1:D2,D3)"},
                                                           {"C8", "=TRIMMEAN(D3,10%)"},
                                                           {"E1", "00417"},
                                                           {"E2", "00098"},
                                                           {"C9", "=MAX(E1:E2)+1"},
                                                           {"C10", "=AVERAGE(E1:E2)"},
                                                           {"E3", "1,250.50"},
                                                           {"C11", "=MAX(E1:E3)"},
                                                           {"F41", "26:30"},
                                                           {"C12", "=MAX(F1:F41)"}};
    // The longest time lies in F41, below forty equal ones, so a look at only the first cells of
    // the range would miss it.
    for (int row = 1; row <= 40; ++row) // so many shorter times above the longest one
        book.type(("F" + std::to_string(row)).c_str(), "7:30");
    for (const auto &[place, text] : typed)
        book.type(place, text);
    std::string shown;
    for (const char *place : {"C1", "C2", "C3", "C4", "C5", "C6", "C7", "C8", "C9", "C10", "C11", "C12"})
        shown += cell_get_rendered_text(book.cell(place)) + " ";
    // The times add up to 26:00 and don't wrap round to 2:00. Leading zeros survive for 417+1,
    // shown as 00418, but not for the average (417+98)/2, which has a fraction.
    EXPECT_EQ(shown, "$32.50 2 26:00 5% 12.5% 310 310 310 00418 257.5 1,250.50 26:30 ");
}

TEST_F(Statistics, ComputesResults)
{
    const TestBook book("3  | 10 | 1 | 13 | 1 | 2 | text |  | 1 | 2 | 2\n"
                        "5  | 20 | 2 | 10 | 2 | 1 | TRUE |  | 2 | 4 | 4\n"
                        "1  | 30 | 3 | 27 | 3 | 4 | 4 |  | 3\n"
                        "4  |    | 4 | 24 | 4 | 3 |  |  | 4 | 8 | 16\n"
                        "2  |    | 5 | 36 | 5 | 5 | =SUBTOTAL(9,A1:A5) |  |  | 10\n"
                        "   |    | 6 |\n"
                        "   |    | 7 |\n"
                        "   |    | 8 |");
    const struct {
        // Written without the leading equals sign, as compute hands it straight to the parser.
        const char *formula, *result;
    } cases[] = {
        {"AVERAGE(A1:A5,G1:G2)", "3"},
        {"AVERAGEA(G1:G3)", "1.66666666667"},
        {"AVERAGE(G1)", "#DIV/0!"},
        {"MAX(G1)", "0"},
        {"MAXA(B4)", "#VALUE!"},
        {"MODE(A1:A5)", "#N/A"},
        {"LARGE(A1:A5,2)", "4"},
        {"LARGE(A1:A5)", "4"},
        {"LARGE(3)", "#NUM!"},
        {"LARGE(A1:A5,A8)", "#NUM!"},
        {"SUM(LARGE(A1:A5,{1,2,3}))", "12"},
        {"SMALL(A1:A5,2.9)", "2"},
        {"TRIMMEAN(1,2,3,4,5,6,7,8,9,100,0.2)", "5.5"},
        {"ZTEST(3,6,7,8,6,5,4,2,1,9,4)", "0.0905741968514"},
        {"ZTEST(3,4)", "#DIV/0!"},
        {"COUNT(A1:G8)", "33"},
        {"COUNTA(A1:G8)", "35"},
        {"SUBTOTAL(9,A1:A5,G3:G5)", "19"},
        {"SUBTOTAL(9,A1:A5,G5,(G3,G5))", "19"},
        {"SUBTOTAL(2,G1:G5)", "1"},
        {"SUBTOTAL(3,G1,G5)", "1"},
        {"SUBTOTAL(6,B5:B8)", "0"},
        {"SUBTOTAL(12,A1)", "#NUM!"},
        {"CRONBACH({1,2,3,4},{2,2,4,5})", "0.967032967033"},
        {"CRONBACH({1,2,3,4,\"\"},{2,2,4,5,9})", "0.967032967033"}, // somebody has left out an answer
        {"CRONBACH(A1:A5)", "#NUM!"},

        {"TDIST(1.5,10,1)", "0.0822536632227"},
        {"TDIST(-1.5,10,1)", "0.917746336777"},
        {"TDIST(-1.5,10,2)", "0.164507326445"},
        {"TINV(0.05,10)", "2.22813885199"},
        {"HYPGEOMDIST(1,4,8,20)", "0.363261093911"},
        {"HYPGEOMDIST(1,4,8,20,1)", "0.465428276574"},
        {"NEGBINOMDIST(10,5,0.25)", "0.0550486603752"},
        {"GEOMDIST(3,0.25,1)", "0.68359375"},
        {"NORMDIST(1,0,0,TRUE)", "#DIV/0!"},
        {"NORMDIST(1,0,1,\"x\")", "#VALUE!"},
        {"NORMINV(0.5,0,0)", "#NUM!"},
        {"LOGNORMDIST(1,0,0)", "#DIV/0!"},
        {"LOGNORMDIST(LOGINV(0.3,-1,2),-1,2)", "0.3"}, // a median below 1
        {"CONFIDENCE(1.5,1,10)", "#NUM!"},
        {"CONFIDENCE(0.05,-1,10)", "#NUM!"},
        {"BINOMDIST(3,2,0.5,TRUE)", "#NUM!"},
        {"BINOMDIST(1900000000,4000000000,0.5,TRUE)", "0"}, // counts beyond what an int holds
        {"PERMUT(3000000000,1)", "#NUM!"},
        {"FISHERINV(400)", "1"},
        {"CAUCHY(1,1,TRUE)", "0.25"},
        {"BETAINV(0.5,2,2,1,3)", "2"},
        {"LANDAU(0)", "0.1788541609"},
        {"LANDAU(-1.0000001)", "0.1513919032"},
        {"PARETO(0,1,1)", "0"},

        {"CHITEST({10,20,30},{20,20,20})", "0.00673794699909"},
        {"FTEST(A1:A5,A1:A5)", "1"},
        {"TTEST(C1:C8,B1:B3,2,2)", "0.00168275040883"},
        {"TTEST({1,2,4,9},{2,4,5},2,1)", "0.0571909584179"}, // what has no partner is left out
        {"TTEST({1,2},{2,4,5},2,1)", "#NUM!"},
        {"TTEST({1,2,4,9,50},{2,4,5,\"n/a\",70},2,1)-TTEST({1,2,4,50},{2,4,5,70},2,1)", "0"},
        {"DIFFERENCES({5,7,9,\"x\"},{1,\"x\",3,4})", "4, 6"},
        {"DIFFERENCES({1,2},{1,2,3})", "#N/A"},
        {"TTEST(A1:A5,C1:C8,2,4)", "#NUM!"},
        {"PROB({1,2,3},{0.2,0.3,0.5},2,3)", "0.8"},
        {"PROB({1,2,3},{0.2,0.3,0.4},2,3)", "#NUM!"},
        {"RANK(5,A1:A5)", "1"},
        {"RANK(4,A1:A5,1)", "4"},
        {"PERCENTRANK({1,2,3,4},2.5)", "0.5"},
        {"PERCENTRANK({1,2,2,3},2)", "0.5"},
        {"PERCENTRANK({1,1,1,2,3,4,8,11,12,13},5)", "0.583"},
        {"QUARTILE(A1:A5,1.9)", "2"},
        {"FREQUENCY(A1:A5,{4;2})", "2, 2, 1"},
        {"SSMEDIAN({1,2,3,3,3,4,5})", "3"},
        {"STEYX(B1:B3,C1:C3)", "0"},
        {"STEYX({1,2},{3,4})", "Array version not implemented!"},

        {"LINEST(D1:D5,E1:F5)", "5 2 1"},
        {"LINEST(C1:C3,C1:C3)", "1 0"},
        {"LINEST(C1:C3,C1:C4)", "#NUM!"},
        {"LINEST(C1:D1,A:B)", "#NUM!"}, // each row is a predictor
        {"LINEST(G1)", "#NUM!"},
        {"TREND({2;4;6},{1;2;3},{4;5})", "8, 10"},
        {"GROWTH({2;4;8},{1;2;3},4)", "16"},
        {"FORECAST(4,B1:B3,C1:C3)", "40"},
        {"FORECAST(4,B1:B3,C1:C2)", "#NUM!"},
        {"INTERCEPT(B1:B3,A1:A3)", "27.5"},
        {"SLOPE(B1:B3,C1:C3)", "10"},
        {"SLOPE(G1,G2)", "#VALUE!"},
        {"LOGFIT(A1:A2,B1:B2)", "#VALUE!"},
        {"TREND({1;2;3;4},{40001;40002;40003;40004},40005)", "5"}, // days
        {"SLOPE({1;2;3;4},{40001;40002;40003;40004})", "1"},
        {"GROWTH({100;110;121},{45000;45001;45002},45003)", "133.1"},
        // Row 3 has no y, row 5 no x.
        {"SLOPE(J1:J5,I1:I5)", "2"},
        {"INTERCEPT(J1:J5,I1:I5)", "0"},
        {"LINEST(J1:J5,I1:I5)", "2 0"},
        {"LOGEST(K1:K4,I1:I4)", "2 1"},
        {"FORECAST(5,J1:J5,I1:I5)", "10"},
        {"TREND(J1:J4,I1:I4)", "2, 4, 6, 8"},
        {"TREND(J1:J4,,5)", "10"},
        {"GROWTH(K1:K4,I1:I4,5)", "32"},
        {"STEYX(J1:J5,I1:I5)", "0"},
        {"LINEST(A1:A5,,TRUE)", "-0.3 3.9"}, // an empty argument is one that was left out
        {"TREND(A1:A5,,6)", "2.1"},
    };
    // EXPECT lets the remaining cases run after a mismatch, and the formula names the one that
    // failed. They can share one book because compute only evaluates and types nothing into it.
    for (const auto &c : cases)
        EXPECT_EQ(compute(book, c.formula), c.result) << c.formula;
}
