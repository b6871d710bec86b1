/*
 * These tests turn formula texts into trees and check the trees by their grouping, by printing
 * them and by reading the print again. The fixture keeps the cell a formula is read from, which is
 * also where it is printed from unless a test says otherwise, and the error of the latest parse.
 * Failing texts are checked for code, message and position. Further tests cover other workbooks,
 * flags, conventions and locales, and at the end random and very long texts.
 */
#include "core/formula/function.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/formula/reference_text.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "support/comma_locale.h"
#include "support/fuzz.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// A tree as nested lists, which show what belongs together: "(+ 1 (* 2 3))".
static std::string shape(const QdlExpr *expr)
{
    // Leaves are printed as seen from A1, whatever cell the formula was read from.
    const ParsePos here = {};
    const std::span children = qdl_expr_children(expr);
    // A call without arguments has no children either, but goes on to get its brackets:
    // "(quadrel_version)".
    if (children.empty() && expr->oper != QDL_EXPR_OP_FUNCALL)
        return qdl_expr_as_string(expr, &here, qdl_expr_conventions_default);
    std::string text = expr->oper == QDL_EXPR_OP_FUNCALL ? qdl_func_get_name(expr->call.func)
                       : expr->oper == QDL_EXPR_OP_SET   ? "set"
                                                         : expr_operator(expr->oper).text;
    // An argument left out prints as nothing but keeps its space, so sum(1,,2) becomes "(sum 1
    // 2)" with two spaces.
    for (const QdlExpr *child : children)
        text += " " + shape(child);
    return "(" + text + ")";
}

namespace
{
class Parser : public testing::Test {
protected:
    // Gives null for a text that is refused; the reason is then in error until the next call.
    OwnedExpr parse(const char *text, QdlExprParseFlags flags = QDL_EXPR_PARSE_DEFAULT,
                    const QdlExprConventions *convs = qdl_expr_conventions_default)
    {
        // Cleared first, so that a message from an earlier parse can't pass for one of this text.
        error = {};
        return OwnedExpr(qdl_expr_parse_str(text, &here, flags, convs, &error));
    }
    std::string print(const QdlExpr *expr, const ParsePos *pos = nullptr)
    {
        // A refused text shows as "-", which makes a comparison fail instead of following a null
        // pointer.
        return expr ? qdl_expr_as_string(expr, pos ? pos : &here, qdl_expr_conventions_default) : "-";
    }

    // The sheet names are awkward on purpose: Q1 is also the address of a cell, "My Sheet" needs
    // quotes, and my_sheet differs from it by little.
    TestBook book{"[One]\n1\n[Two]\n[Q1]\n[My Sheet]\n[my_sheet]"};
    // Built from the book, so it must stand after it. From B2, relative references can point up
    // and left as well.
    ParsePos here = {{1, 1}, book.sheet("One"), book.wb}; // B2
    ParseError error;
};
} // namespace

TEST_F(Parser, GroupsByPrecedence)
{
    // Has to agree with the A1 from which shape() prints. Read from B2, A1 would be one column and
    // one row back and would come out as IV65536.
    here.eval = {0, 0};
    // Powers group from the right, so 2^3^2 is 2^(3^2), while 8-3-2 is (8-3)-2. A sign binds
    // tighter than a power, and before a number it becomes part of the number: -2^2 is (-2)^2. The
    // operator of an intersection is itself a space, hence the two after the bracket.
    struct {
        const char *text, *shape;
    } const cases[] = {
        {"1+2*3", "(+ 1 (* 2 3))"},
        {"2^3^2", "(^ 2 (^ 3 2))"},
        {"8-3-2", "(- (- 8 3) 2)"},
        {"-2^2", "(^ -2 2)"},
        {"-A1^2", "(^ (- A1) 2)"},
        {"--5", "5"},
        {"-5%", "(% -5)"},
        {"A1&B1=C1+1", "(= (& A1 B1) (+ C1 1))"},
        {"A1<=B1<>C1>=D1", "(>= (<> (<= A1 B1) C1) D1)"},
        {"A1:B2 B2:C3", "(  A1:B2 B2:C3)"},
        {"A1 +B1", "(+ A1 B1)"},
        {" A1 + B1 ", "(+ A1 B1)"},
        {"sum (A1:B2)", "(sum A1:B2)"},
        {"sum(A1 , B2)", "(sum A1 B2)"},
        {"sum(A1 : B2)", "(sum A1:B2)"},
        {"{1 ,2 ; 3,4 }", "{1,2;3,4}"},
        {"(A1)", "A1"},
        {"(A1,B2)", "(set A1 B2)"},
        {"sum(1,,2)", "(sum 1  2)"},
        {"SUM(,)", "(sum  )"},
        {"quadrel_version()", "(quadrel_version)"},
        {"sum(A1):B2", "(: (sum A1) B2)"},
        {"A1:sum(B2)", "(: A1 (sum B2))"},
        {"1\u22122\u22153\u22644", "(<= (- 1 (/ 2 3)) 4)"},
    };
    for (const auto &c : cases) {
        const OwnedExpr expr = parse(c.text);
        // Stops here on a refusal, since shape() can't take null.
        ASSERT_TRUE(expr) << c.text << ": " << error.message;
        EXPECT_EQ(shape(expr.get()), c.shape) << c.text;
    }
}

// What is printed reads back as the same tree.
TEST_F(Parser, PrintsWhatItReads)
{
    // clang-format off
    const char *const texts[] = {
        "1+2*3", "(1+2)*3", "1-(2-3)", "1-2-3", "2^3^2", "(2^3)^2", "(-2)^2", "-(A1+B1)", "(A1+B1)%", "-(5%)", "A1%%", "(A1^2)%", "--A1",
        "A1+$B2*C$3/$D$4", "sum(1,,2)", "sum((A1,B2:C3))", "\"a \\\"b\\\" \\\\\"&\"\"", "#N/A", "#DIV/0!",
        "sum(A1,#N/A,Two!B1)", "#\"my own\"", "TRUE", "1.5", "0.333333333333333", "{1,2;3,4}", "{\"a\",TRUE;#N/A,-2}",
        "A:C", "$A:C", "3:5", "$3:$5", "Two!A1", "One:Two!A1:B2", "Two!A:A", "'My Sheet'!A1", "Q1!A1",
        "sum(Q1:Q4)", "कीमत+1", "A1:B2 B2:C3", "foo+foo.bar", "Q1Sales*2", "A1>=B1", "A1<>B1", "sum(A1):B2",
    };
    // clang-format on
    for (const char *text : texts) {
        const OwnedExpr expr = parse(text);
        ASSERT_TRUE(expr) << text << ": " << error.message;
        // Compares exactly, so a text belongs in the list only if it is spelled the way the
        // printer spells it.
        EXPECT_EQ(print(expr.get()), text);
        // The same text isn't enough: two trees may print alike though they group differently, for
        // instance if the brackets of (2^3)^2 were lost both times.
        EXPECT_TRUE(qdl_expr_equal(parse(print(expr.get()).c_str()).get(), expr.get())) << text;
    }
}

TEST_F(Parser, ShowsReferencesAsSeenFromTheCell)
{
    EXPECT_EQ(print(parse("my_sheet!A1").get()), "'my_sheet'!A1");
    const ParsePos c5 = {{2, 4}, here.sheet, book.wb}, on_two = {{1, 1}, book.sheet("Two"), book.wb}, nowhere = {};
    // Read from B2, A2 is one column to the left in the same row, which from C5 is B5. The
    // absolute part stays.
    EXPECT_EQ(print(parse("A2+$A$2").get(), &c5), "B5+$A$2");
    EXPECT_EQ(print(parse("3:5").get(), &c5), "6:8");
    // One column left and one row up from A1 wraps around to the last column and row.
    EXPECT_EQ(print(parse("A1").get(), &nowhere), "IV65536");
    EXPECT_EQ(print(parse("Two!A1").get(), &nowhere), "'?'!IV65536");

    QdlNamedExpr *total = expr_name_add(&on_two, "total", qdl_expr_new_constant(value_new_int(1)), nullptr, true);
    // Both mean the same name, but only the second was written with a sheet. That is kept in the
    // tree, so the two aren't equal.
    const OwnedExpr bare(qdl_expr_new_name(total, nullptr, nullptr)), scoped = parse("Two!total");
    EXPECT_FALSE(qdl_expr_equal(bare.get(), scoped.get()));
    // From One the sheet has to be added, or the text would not find the name again; from Two it
    // can be left out.
    EXPECT_EQ(print(bare.get()), "Two!total");
    EXPECT_EQ(print(bare.get(), &on_two), "total");
    EXPECT_EQ(print(scoped.get(), &on_two), "Two!total");

    // Read while Two still exists; the trees must outlive the sheet and then show #REF! where they
    // pointed to it.
    const OwnedExpr reference = parse("Two!A1+sum(Two!A1:B2)");
    workbook_sheet_delete(book.sheet("Two"));
    EXPECT_EQ(print(scoped.get()), "#REF!");
    EXPECT_EQ(print(reference.get()), "#REF!+sum(#REF!)");
}

// References and names of another workbook carry its URI.
TEST_F(Parser, ReachesIntoOtherWorkbooks)
{
    TestBook other("[Data]\n1");
    workbook_set_uri(other.wb, "file:///tmp/other%20one.qdl");
    // Without a sheet the name belongs to the whole workbook and is written with the URI alone.
    const ParsePos there = {{0, 0}, nullptr, other.wb};
    expr_name_add(&there, "rate", qdl_expr_new_constant(value_new_int(2)), nullptr, true);
    for (const char *text : {"[file:///tmp/other%20one.qdl]Data!A1", "[file:///tmp/other%20one.qdl]rate"}) {
        EXPECT_EQ(print(parse(text).get()), text) << error.message;
    }
    // A cell of another workbook needs its sheet, too.
    EXPECT_FALSE(parse("[file:///tmp/other%20one.qdl]A1"));
    // Who changes the name in a place by hand writes it as it is.
    EXPECT_EQ(print(parse("[file:///tmp/other one.qdl]Data!A1").get()), "[file:///tmp/other%20one.qdl]Data!A1");
}

// A person needs no URI for what is open. Of several workbooks of a name, the one in the same folder is meant.
TEST_F(Parser, FindsOpenWorkbooksByTheirNames)
{
    TestBook other("[Data]\n1"), far("[Data]\n1");
    workbook_set_uri(other.wb, "file:///tmp/a/other%20one.qdl");
    workbook_set_uri(far.wb, "file:///tmp/b/far.qdl");
    const auto meant = [&](const char *text) { return print(parse(text).get()); };
    // Neither the case nor the ending has to be given, and what the URI writes as %20 is a plain
    // space here. So far only one open workbook has this name.
    for (const char *text : {"[other one.qdl]Data!A1", "['Other One']Data!A1"})
        EXPECT_EQ(meant(text), "[file:///tmp/a/other%20one.qdl]Data!A1") << text;
    // Now two workbooks bear the name and nothing decides between them, so the text is refused
    // rather than one of them picked.
    workbook_set_uri(far.wb, "file:///tmp/b/other%20one.qdl");
    EXPECT_FALSE(parse("[other one.qdl]Data!A1"));
    // In the folder of the second one, the same name has a clear meaning.
    workbook_set_uri(book.wb, "file:///tmp/b/here.qdl");
    EXPECT_EQ(meant("sum([other one.qdl]Data!A1:B2)"), "sum([file:///tmp/b/other%20one.qdl]Data!A1:B2)");
}

TEST_F(Parser, SaysWhatIsWrongAndWhere)
{
    // Positions count characters from 0, and the end is the one after the last: in "SUM(1" the
    // bracket is 3 to 4. Equal numbers mark a place between characters. In the case with umlauts
    // the bracket is character 5, though it would be byte 7 in UTF-8.
    struct {
        const char *text;
        int code, begin, end;
        const char *message;
    } const cases[] = {
        {"SUM(1", 2, 3, 4, "Could not find matching closing parenthesis"},
        {"1)", 1, 1, 2, "Could not find matching opening parenthesis"},
        {"\"abc", 3, 0, 4, "Could not find matching closing quote"},
        {"1+*2", 4, 0, 4, "Invalid expression"},
        {"nosuch(1)", 4, 0, 9, "Invalid expression"},
        {"[x.qdl]total", 6, 1, 6, "Unknown workbook 'x.qdl'"},
        {"Sheet9!A1", 7, 0, 6, "Unknown sheet 'Sheet9'"},
        {"Two!nosuch", 8, 4, 10, "Name 'nosuch' does not exist in sheet 'Two'"},
        {"#FOO", 9, 0, 4, "Improperly formatted error token"},
        {"sum(1):Two!A1", 9, 13, 13, "Constructed ranges use simple references"},
        {"1e999", 10, 5, 5, "The number is out of range"},
        {"1,2", 14, 0, 3, "Multiple expressions are not supported in this context"},
        {"()", 15, 0, 2, "() is an invalid expression"},
        {"{}", 15, 2, 2, "An array must have at least 1 element"},
        {"{1,2;3}", 16, 7, 7, "Arrays must be rectangular"},
        {"(1,2)", 17, 5, 5, "All entries in the set must be references"},
        {"\"\u00e4\u00f6\"&)", 1, 5, 6, "Could not find matching opening parenthesis"}, // counts characters
        {"{-#N/A}", 4, 6, 6, "Only numbers can have a sign"},
        {"", 4, 0, 0, "Invalid expression"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.text);
        // Has to come first, as it fills the error that the lines below look at.
        EXPECT_FALSE(parse(c.text));
        EXPECT_EQ(error.code, c.code);
        EXPECT_EQ(error.begin_char, c.begin);
        EXPECT_EQ(error.end_char, c.end);
        EXPECT_EQ(error.message, c.message);
    }
}

TEST_F(Parser, TellsAPersonWhichPartIsWrong)
{
    // The parser often knows only that the whole text is invalid, as for nosuch(1) above.
    // shown_fault() narrows this to the part at fault: in "1+Summ(A1)*2" to characters 2 to 6, the
    // name of the function. Messages that are already exact pass through with their place.
    struct {
        const char *text, *shown;
        int begin, end;
    } const cases[] = {
        {"1+Summ(A1)*2", "There is no function \"Summ\".", 2, 6},
        {"1+ * 2", "\"*\" can't stand here.", 3, 4},
        {"1+", "Something is missing at the end of the formula.", 2, 2},
        {"\u00e4+1 sum 2", "All entries in the set must be references", 8, 8},
        {"SUM(1", "Could not find matching closing parenthesis", 3, 4},
        {"1+'\u00c4 b'!A1", "Unknown sheet '\u00c4 b'", 2, 7},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.text);
        EXPECT_FALSE(parse(c.text));
        const ParseFault shown = error.shown_fault();
        EXPECT_EQ(shown.text, c.shown);
        EXPECT_EQ(shown.begin_char, c.begin);
        EXPECT_EQ(shown.end_char, c.end);
    }
}

TEST_F(Parser, ObeysItsFlags)
{
    EXPECT_EQ(print(parse("A1:B2", QDL_EXPR_PARSE_ABS_COLS | QDL_EXPR_PARSE_ABS_ROWS).get()), "$A$1:$B$2");
    EXPECT_EQ(print(parse("A1", QDL_EXPR_PARSE_NEED_SHEET).get()), "One!A1");
    // Without the flag this text is an error, see above; with it the expressions come back as one
    // set.
    EXPECT_EQ(print(parse("1,A1", QDL_EXPR_PARSE_MULTI).get()), "(1,A1)");
    EXPECT_EQ(print(parse("word", QDL_EXPR_PARSE_NAMES_AS_STRINGS).get()), "\"word\"");
    // The flag adds the sheet of the position to a reference that names none, so without such a
    // sheet the text must be refused.
    here.sheet = nullptr;
    EXPECT_FALSE(parse("A1", QDL_EXPR_PARSE_NEED_SHEET));
    EXPECT_EQ(error.code, PERR_SHEET_IS_REQUIRED);
}

TEST_F(Parser, ObeysTheConventions)
{
    const std::unique_ptr<QdlExprConventions, Release<qdl_expr_conventions_free>> convs(qdl_expr_conventions_new());
    convs->ref_parser = qdl_1_0_rangeref_parse;
    convs->range_sep_dotdot = true;
    convs->argument_sep_semicolon = true;
    convs->decode_xml_entities = true;
    convs->ignore_whitespace = true;
    // Takes its first two arguments, so a case has to give at least two. Those that go into the
    // sum leave the list, or they would belong to both; of plus(1;2;3) the 3 stays behind and the
    // result is 1+2.
    convs->function_rename["plus"] = [](const char *, std::vector<QdlExpr *> &args, const QdlExprConventions *) {
        QdlExpr *sum = qdl_expr_new_binary(args[0], QDL_EXPR_OP_ADD, args[1]);
        args.erase(args.begin(), args.begin() + 2);
        return sum;
    };
    // Read with the conventions above but printed with the default ones, so ".." comes out as ":".
    // A doubled quote within a text is one quote and prints with a backslash.
    struct {
        const char *text, *printed;
    } const cases[] = {
        {"A1 &lt;&gt; &quot;it&quot;&quot;s &lt;&quot;", "A1<>\"it\\\"s <\""},
        {"1 &gt;= 2 &amp; 3", "1>=2&3"},
        {"plus(1;2;3)", "1+2"},
        {"sum(A1)..B2", "sum(A1):B2"},
        {"Two!A1:B2", "Two!A1:B2"}, // each corner may have a sheet, and what files can't say is read all the same
        {"Two!A:C", "Two!A:C"},
        {"One:Two!A1:B2", "One:Two!A1:B2"},
        {"sum(Q1:Two!B2)", "sum(Q1:Two!B2)"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(print(parse(c.text, QDL_EXPR_PARSE_DEFAULT, convs.get()).get()), c.printed) << c.text;
}

TEST_F(Parser, UsesTheSeparatorsOfTheLocale)
{
    // Must live until the end of the test, because reading and printing both depend on the locale.
    const CommaLocale german;
    // The comma is the decimal sign here, so semicolons separate arguments and the rows of an
    // array, and backslashes its columns.
    for (const char *text : {"1,5+0,25", "sum(1;2)", "{1\\2,5;3\\4}", "sum({1\\2};;A1)"}) {
        const OwnedExpr expr = parse(text);
        ASSERT_TRUE(expr) << text << ": " << error.message;
        EXPECT_EQ(print(expr.get()), text);
    }
    // Looks into the array itself, since a text that reads back alike doesn't show how it was
    // divided.
    EXPECT_EQ(parse("{1\\2;3\\4}")->constant->v_array.x, 2);
}

TEST_F(Parser, TakesAnyText)
{
    fuzz({"sum(A1:B2*-2,Two!$C$3)&\"x \\\"y\"", "{1,\"a\";TRUE,#N/A}=(A1:B2 'My Sheet'!A:C)%", "foo^-2.5e3<>#\"own\""},
         [&](const std::string &text) {
             // A C string would end at the first zero byte, and the parser is given valid UTF-8
             // only, so other texts are passed over.
             if (text.find('\0') != text.npos || !g_utf8_validate(text.data(), ssize_t(text.size()), nullptr))
                 return;
             const OwnedExpr expr = parse(text.c_str());
             // Either a tree or an error, never both and never neither.
             EXPECT_NE(expr != nullptr, error.code != PERR_NONE);
             if (!expr)
                 return;
             const std::string printed = print(expr.get());
             // Compares with the first print and not with the text, which may be spelled in other
             // ways. Should the print be refused, "-" makes the test fail.
             EXPECT_EQ(print(parse(printed.c_str()).get()), printed);
         });
}

TEST_F(Parser, KeepsFormulasOfAnyLength)
{
    std::string sum = "1", nested = "1";
    // Starts at 1 because the first number is there already: 100000 ones in all. As sums group
    // from the left, the tree is almost as deep as the text has numbers, so a step of recursion
    // per operator could exhaust the stack in reading, printing, comparing or calculating.
    for (int i = 1; i < 100000; ++i)
        sum += "+1";
    const OwnedExpr expr = parse(sum.c_str());
    ASSERT_TRUE(expr);
    EXPECT_EQ(print(expr.get()), sum);
    EXPECT_TRUE(qdl_expr_equal(expr.get(), parse(sum.c_str()).get()));
    book.type("B2", ("=" + sum).c_str());
    EXPECT_EQ(book.value("B2"), "100000");

    // Calls within calls are real nesting: 950 levels must still work, while the 100000 brackets
    // below have to end in an error and not in a crash.
    for (int i = 0; i < 950; ++i)
        nested = "sum(" + nested + ")";
    book.type("B3", ("=" + nested).c_str());
    EXPECT_EQ(book.value("B3"), "1");
    EXPECT_FALSE(parse((std::string(100000, '(') + "1").c_str()));
    EXPECT_EQ(error.code, PERR_INVALID_EXPRESSION);
}
