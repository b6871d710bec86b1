/*
 * Evaluates formulas given as text and compares the results, with their kinds, to expected
 * strings. Most tests share a fixture that parses a formula at a chosen cell, evaluates it there
 * and renders the value, without storing anything in the sheet. Array formulas and times of day
 * are instead entered into cells and read back after recalculation. The last test evaluates
 * expressions that outlive the sheet they refer to.
 */
#include "core/formula/eval.h"
#include "core/formula/parser.h"
#include "core/formula/range_text.h"
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <limits>

namespace
{
// Formulas over a sheet whose cells no formula changes.
class Evaluation : public testing::Test {
protected:
    // The value with its kind: "int 3", "float 3.5", "bool TRUE", "text x", "{1,2}", "#N/A"; "" for none.
    static std::string shown(const Value *v)
    {
        // Evaluation gives no value for an empty cell when the flags allow that.
        if (!v)
            return "";
        // Errors and arrays get no prefix, as their own text already tells them apart.
        const char *const kind = v->type == VALUE_INTEGER   ? "int "
                                 : v->type == VALUE_FLOAT   ? "float "
                                 : v->type == VALUE_BOOLEAN ? "bool "
                                 : v->type == VALUE_STRING  ? "text "
                                                            : "";
        return kind + std::string(OwnedText(value_get_as_string(v)).get());
    }
    // The default place, F6, shares no row with the data, so a column range such as A1:A3 has no
    // cell there to offer.
    std::string eval(const char *formula, const char *place = "F6", QdlExprEvalFlags flags = QDL_EXPR_EVAL_SCALAR)
    {
        CellPos pos;
        cellpos_parse(place, &pos, true);
        // Parsing and evaluation use the same position, so a relative reference such as A1 still
        // means A1 when it is evaluated.
        const ParsePos parse = {pos, book.sheet(), book.wb};
        const EvalPos here = {pos, book.sheet(), nullptr};
        const OwnedExpr expr(qdl_expr_parse_str_simple(formula, &parse));
        return expr ? shown(OwnedValue(qdl_expr_eval(expr.get(), &here, flags)).get()) : "unreadable";
    }
    // The formula is read from the block's top left cell. A failed ASSERT_TRUE leaves just this
    // helper, and the calling test goes on.
    void enter_array(const char *block, const char *formula)
    {
        Range range;
        ASSERT_TRUE(parse_range(block, &range));
        const ParsePos parse = {range.start, book.sheet(), book.wb};
        cell_set_array_formula(book.sheet(), range.start.col, range.start.row, range.end.col, range.end.row,
                               qdl_expr_parse_str_simple(formula, &parse));
        workbook_queue_all_recalc(book.wb);
        workbook_recalc(book.wb);
    }

    // Column D holds words, a truth value and an error.
    TestBook book{"[One]\n"
                  "1 | 4 | | 3\n"
                  "2 | 5 | | abc\n"
                  "3 | 6 | | TRUE\n"
                  "  |   | | =1/0\n"
                  "[Two]\n7"};
};
} // namespace

TEST_F(Evaluation, FollowsTheRulesOfEachOperator)
{
    // A leading minus binds tighter than ^, so -2^2 is (-2)^2 = 4, and ^ groups from the right:
    // 2^3^2 = 2^9 = 512. Whole results stay integers until they leave the 32-bit range, then
    // become floats. Of two errors the left one wins. An empty cell equals "", 0 and FALSE alike.
    struct {
        const char *formula, *value;
    } const cases[] = {
        {"7/2", "float 3.5"},
        {"6/2", "int 3"},
        {"2147483647+1", "float 2147483648"},
        {"-(-2147483647-1)", "float 2147483648"},
        {"1.5+1.5", "float 3"},
        {"1/0", "#DIV/0!"},
        {"0^0", "#NUM!"},
        {"0^-1", "#NUM!"},
        {"(-8)^(1/3)", "#NUM!"},
        {"1E308*10*0", "#NUM!"},
        {"-2^2", "int 4"},
        {"2^3^2", "int 512"},
        {"-A3^2", "int 9"},
        {"\"3\"+4", "int 7"},
        {"\"abc\"+4", "#VALUE!"},
        {"4+\"abc\"", "#VALUE!"},
        {"D3+D3", "int 2"},
        {"-D3", "int -1"},
        {"+\"x\"", "text x"},
        {"E1+1", "int 1"}, // an empty cell
        {"E1&\"x\"", "text x"},
        {"E1&E2", "text "},
        {"E1=\"\"", "bool TRUE"},
        {"E1=0", "bool TRUE"},
        {"E1=FALSE", "bool TRUE"},
        {"E1", "int 0"},
        {"1/3&\"\"", "text 0.333333333333333"},
        {"0.1+0.2&\"\"", "text 0.3"},
        {"2546.5-2502.8=43.7", "bool TRUE"},
        {"1542.3-1398.6-143.7", "float 0"},
        {"sum(1542.3,-1398.6,-143.7)", "float 0"},
        {"1/3+1/3=2/3", "bool TRUE"},
        {"1.1+1.1+1.1=3*1.1", "bool TRUE"},
        {"product(3,1.1)=3*1.1", "bool TRUE"},
        {"1.1^2=1.1*1.1", "bool TRUE"},
        {"\"a\"=\"A\"", "bool TRUE"},
        {"2>=2", "bool TRUE"},
        {"2<1.5", "bool FALSE"},
        {"1<>2", "bool TRUE"},
        {"#N/A=1/0", "#N/A"},
        {"1=1/0", "#DIV/0!"},
        {"1/0&\"x\"", "#DIV/0!"},
        {"-D4", "#DIV/0!"},
        {"0*-1.5", "float 0"},
        {"-0.0", "float 0"},
        {"5%", "float 0.05"},
        {"nosuch", "#NAME?"},
        {"sum((A1,B1:B3))", "float 16"},
        {"(A1,B1)", "#VALUE!"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(eval(c.formula), c.value) << c.formula;
}

// Times are fractions of a day, which binary floats mostly can't hold exactly, yet the comparisons
// must come out TRUE. B2-A2 runs past midnight, from 22:20 to 0:50, and gives 2.5 hours.
TEST(TimesOfDays, GiveTheHoursBetweenThemExactly)
{
    TestBook book("5/4/2026 9:00 | 5/4/2026 17:00\n5/4/2026 22:20 | 5/5/2026 0:50\n22:30 | 23:00\n5/4/2026 18:00 | "
                  "5/5/2026 0:00\n0:00:32.9 | 0:01:05.8");
    const char *const formulas[] = {"=(B1-A1)*24=8",  "=(B2-A2)*24=2.5", "=(B3-A3)*24=0.5", "=(B1-A2)*24<0",
                                    "=(B4-A1)*24=15", "=A5+A5=B5",       "=A5*2=B5",        "=sum(A5,A5)=B5"};
    for (const char *formula : formulas) {
        // Each formula replaces the last one in D1, a cell that none of them reads.
        book.type("D1", formula);
        EXPECT_EQ(book.value("D1"), "TRUE") << formula;
    }
}

TEST_F(Evaluation, TakesFromARangeWhatBelongsToTheCell)
{
    // A single value is taken from the range's cell in the formula's own row or column: A1:A3
    // gives 2 in F2, but F5 lies below it and gets #VALUE!. An array gives its first element
    // instead. Inside sum the whole ranges are multiplied: 1*4 + 2*5 + 3*6 = 32.
    struct {
        const char *place, *formula, *value;
    } const cases[] = {
        {"F2", "A1:A3", "int 2"},
        {"F5", "A1:A3", "#VALUE!"},
        {"B7", "A1:C1", "int 4"},
        {"F9", "A1:B2", "#VALUE!"},
        {"F9", "A2:A2", "int 2"},
        {"F9", "{5,6;7,8}", "int 5"},
        {"F1", "One:Two!A1", "#VALUE!"},
        {"F9", "A1:B2 B2:C3", "int 5"},
        {"F9", "A1:B2 C1:D2", "#NULL!"},
        {"F2", "A1:A3*10", "int 20"},
        {"F9", "sum(A1:A3*B1:B3)", "float 32"},
        {"F9", "sum(A1:A3={1;2;4})", "float 0"}, // truth values aren't summed up
        {"F9", "sum(A1):B2", "#REF!"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(eval(c.formula, c.place), c.value) << c.formula;
}

TEST_F(Evaluation, SpreadsOperatorsOverAreas)
{
    const QdlExprEvalFlags area = QDL_EXPR_EVAL_ALLOW_AREA | QDL_EXPR_EVAL_ALLOW_EMPTY;
    // A single row or column is repeated to fit the other operand, so {10;20}+{1,2,3} has two rows
    // of three. A longer side that can't be matched this way ends in #N/A. Errors within an area
    // stay in their own element.
    struct {
        const char *formula, *value;
    } const cases[] = {
        {"A1:A3*10", "{10;20;30}"},
        {"10-A1:B2", "{9,6;8,5}"},
        {"A1:B1&\"x\"", "{\"1x\",\"4x\"}"},
        {"A1:A4>2", "{FALSE;FALSE;TRUE;FALSE}"},
        {"-A1:A2", "{-1;-2}"},
        {"D1:D4+1", "{4;#VALUE!;2;#DIV/0!}"},
        {"A1:A2+1/0", "#VALUE!"},
        {"1/0+A1:A2", "#DIV/0!"},
        {"A1:A3+{1;2}", "{2;4;#N/A}"},
        {"{1;2}+A1:A3", "{2;4;#N/A}"},
        {"{10;20}+{1,2,3}", "{11,12,13;21,22,23}"},
        {"{5}+({1;2}+1)", "{7;8}"},
        {"({1,2;3,4}+1)*{2;3}", "{4,6;12,15}"}, // results that are operands of another one
        {"A1:A3+({1;2}+1)", "{3;5;#N/A}"},
        {"A1:A2*({1;2}+1)", "{2;6}"},
        {"({\"a\",1}&\"x\")&{1,2}", "{\"ax1\",\"1x2\"}"},
        {"-(A1:B1%)", "{-0.01,-0.04}"},
        {"E1", ""},
    };
    for (const auto &c : cases)
        EXPECT_EQ(eval(c.formula, "F6", area), c.value) << c.formula;
}

TEST_F(Evaluation, FillsTheBlockOfAnArrayFormula)
{
    // The result has two rows and the block three, hence #N/A in the third.
    enter_array("F1:G3", "A1:A2*10");
    EXPECT_EQ(book.value("F1") + book.value("F2") + book.value("F3"), "1020#N/A");
    EXPECT_EQ(book.value("G1") + book.value("G2") + book.value("G3"), "1020#N/A"); // one column serves them all
    EXPECT_EQ(book.entered("G3"), book.entered("F1"));
    enter_array("H1:H2", "A1+1");
    EXPECT_EQ(book.value("H1") + book.value("H2"), "22");

    // Nothing is queued by hand here, so the change to A2 must itself reach the array formula:
    // 7*10 in both F2 and G2.
    sheet_cell_set_text(book.cell("A2"), "7", nullptr);
    workbook_recalc(book.wb);
    EXPECT_EQ(book.value("F2") + book.value("G2"), "7070");
}

TEST_F(Evaluation, FindsThatAReferencedSheetIsGone)
{
    Sheet *gone = sheet_new(book.wb, "Gone");
    const ParsePos parse = {{5, 5}, gone, book.wb};
    const EvalPos here = {{5, 5}, book.sheet(), nullptr};
    std::vector<OwnedExpr> exprs;
    // QDL_EXPR_PARSE_NEED_SHEET ties these references to the sheet they are parsed on, so they
    // must be parsed before it is destroyed. Evaluated from another sheet, "A1" would otherwise
    // find a live cell.
    for (const char *text : {"A1", "sum(A1)", "sum(A1:A2)", "A:A", "A1:A2 A2:A3"})
        exprs.emplace_back(
            qdl_expr_parse_str(text, &parse, QDL_EXPR_PARSE_NEED_SHEET, qdl_expr_conventions_default, nullptr));
    // The expressions are both evaluated and freed after this, so neither step may touch the
    // destroyed sheet.
    sheet_destroy(gone);
    for (const OwnedExpr &expr : exprs)
        EXPECT_EQ(shown(OwnedValue(qdl_expr_eval(expr.get(), &here, QDL_EXPR_EVAL_SCALAR)).get()), "#REF!");
}
