/*
 * Registers small functions that echo their arguments, and checks how arguments are converted,
 * counted, spread over areas or refused before a function is called. The second half checks how
 * numbers and texts are gathered from arguments for functions such as sums. Both fixtures work
 * from F6, outside their data. Functions that a test adds are registered without a book, so the
 * fixture keeps a list of them and frees them after the test.
 */
#include "base/places.h"
#include "base/text.h"
#include "core/formula/call.h"
#include "core/formula/collect.h"
#include "core/formula/function.h"
#include "core/formula/parser.h"
#include "core/formula/range_text.h"
#include "core/formula/reference_text.h"
#include "support/scratch_folder.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

namespace
{
// Functions of the test's own, each with the letters that it is given; they tell what they were called with.
class Functions : public testing::Test {
protected:
    static std::string text(const Value *v) { return v ? value_peek_string(v) : "none"; }
    // Writes every place up to max_args, so an argument that was left out shows as none:
    // number("12") with the letters f|f reads 12,none. As a plain callback it gets no pointer to
    // the fixture, which is why calls is static and SetUp sets it back.
    static Value *told(FunctionEvalInfo *ei, const Value *const *args)
    {
        ++calls;
        std::string all;
        for (int i = 0; i < ei->func_call->call.func->max_args; ++i)
            all += (i ? "," : "") + text(args[i]);
        return value_new_string(all.c_str());
    }
    QdlFunc *add(const char *name, const char *letters)
    {
        QdlFuncDescriptor desc = {name, letters, "first,second"};
        desc.fn_args = told;
        QdlFunc *func = qdl_func_add(qdl_func_group_fetch("Test"), &desc);
        if (func)
            own.push_back(func);
        return func;
    }
    // Parses for the same cell that here evaluates from; otherwise relative references would
    // shift. A formula that can't be parsed gives unreadable, so it can't be taken for an error
    // value.
    std::string eval(const char *formula, QdlExprEvalFlags flags = QDL_EXPR_EVAL_SCALAR)
    {
        const ParsePos parse = {{5, 5}, book.sheet(), book.wb};
        const OwnedExpr expr(qdl_expr_parse_str_simple(formula, &parse));
        return expr ? text(OwnedValue(qdl_expr_eval(expr.get(), &here, flags)).get()) : "unreadable";
    }
    void SetUp() override { calls = 0; }
    void TearDown() override
    {
        for (QdlFunc *func : own)
            qdl_func_free(func);
    }

    TestBook book{"1 | x | =1/0\n"
                  "2 |   | TRUE\n"
                  "3 | 5"};
    const EvalPos here = {{5, 5}, book.sheet(), nullptr};
    std::vector<QdlFunc *> own;
    static inline int calls;
};
} // namespace

TEST_F(Functions, GetWhatTheirLettersAskFor)
{
    for (const auto &[name, letters] : {std::pair{"number", "f|f"},
                                        {"word", "s"},
                                        {"cells", "r"},
                                        {"area", "A"},
                                        {"whatever", "?"},
                                        {"scalar", "S|E"}})
        ASSERT_TRUE(add(name, letters));
    // The count tells a refusal from a result. A text that is no number for f, or an error for s,
    // gives an error with 0 calls, whereas A and E hand 1/0 to the function. The blank B2 is 0 for
    // f but none for ?, and the empty place in number(1,) is like one left out.
    struct {
        const char *formula, *value;
        int calls;
    } const cases[] = {
        {"number(\"12\")", "12,none", 1},
        {"number(\"abc\")", "#VALUE!", 0},
        {"number(B2,A1)", "0,1", 1},
        {"number(C2)", "TRUE,none", 1},
        {"number(1,)", "1,none", 1},
        {"number()", "Invalid number of arguments", 0},
        {"number(1,2,3)", "Invalid number of arguments", 0},
        {"number(A1:A3)", "#VALUE!", 0}, // no cell of the range belongs to F6
        {"word(C1)", "#DIV/0!", 0},
        {"word(12)", "12", 1},
        {"cells(C1)", "C1", 1},
        {"cells(1)", "#VALUE!", 0},
        {"cells({1,2})", "{1,2}", 1},
        {"area(A1:B2)", "A1:B2", 1},
        {"area(1/0)", "#DIV/0!", 1},
        {"whatever(B2)", "none", 1},
        {"scalar(1,1/0)", "1,#DIV/0!", 1},
    };
    for (const auto &c : cases) {
        calls = 0;
        EXPECT_EQ(eval(c.formula), c.value) << c.formula;
        EXPECT_EQ(calls, c.calls) << c.formula;
    }
}

TEST_F(Functions, AreCalledForEachElementOfAnArea)
{
    add("number", "f|f");
    add("word", "s");
    add("three", "fff");
    // With areas allowed, a function that wants single values is called once for each cell, and
    // the results form an array of the same shape. In the second formula B1 is a text, so only
    // that element fails. Three rows against two fail as a whole.
    EXPECT_EQ(eval("number(A1:A3)", QDL_EXPR_EVAL_ALLOW_AREA), "{\"1,none\";\"2,none\";\"3,none\"}");
    EXPECT_EQ(calls, 3);
    EXPECT_EQ(eval("number(A1:A3,B1:B3)", QDL_EXPR_EVAL_ALLOW_AREA), "{#VALUE!;\"2,0\";\"3,5\"}");
    EXPECT_EQ(eval("number(A1:A3,B1:B2)", QDL_EXPR_EVAL_ALLOW_AREA), "#VALUE!");
    EXPECT_EQ(eval("three(A1:A3,B1:B2,1/0)", QDL_EXPR_EVAL_ALLOW_AREA), "#VALUE!"); // the first thing that is wrong
    // Unlike the 12 in word(12), a number inside an area isn't turned into a text: A1 gives
    // #VALUE!, and the other elements are still worked out.
    EXPECT_EQ(eval("word(A1:C1)", QDL_EXPR_EVAL_ALLOW_AREA), "{#VALUE!,\"x\",#DIV/0!}");
}

TEST_F(Functions, AreCalledWithValuesAtHand)
{
    QdlFunc *func = add("number", "f|ff");
    const OwnedValue one(value_new_int(1)), two(value_new_int(2));
    // The count passed with the array says how many values are used: with 2 the third argument is
    // left out, and 4 are more than f|ff allows.
    const Value *const values[] = {one.get(), two.get(), two.get(), two.get()};
    EXPECT_EQ(text(OwnedValue(function_def_call_with_values(&here, func, 2, values)).get()), "1,2,none");
    EXPECT_EQ(text(OwnedValue(function_def_call_with_values(&here, func, 4, values)).get()),
              "Invalid number of arguments");
    EXPECT_EQ(text(OwnedValue(function_call_with_values(&here, "Sum", 3, values)).get()), "5");
    EXPECT_EQ(text(OwnedValue(function_call_with_values(&here, "nosuch", 0, nullptr)).get()),
              "Function does not exist");
}

TEST_F(Functions, AreDescribedForTheDialogs)
{
    QdlFunc *func = add("described", "ff|s");
    int least, most;
    function_def_count_args(func, &least, &most);
    // Packs both counts into one number: ff|s needs 2 and takes up to 3, so 2 * 10 + 3 = 23.
    EXPECT_EQ(least * 10 + most, 23);
    EXPECT_STREQ(function_def_get_arg_type_string(func, 2), "String");
    EXPECT_EQ(function_def_get_arg_type(func, 3), '?');
    EXPECT_EQ(qdl_func_lookup("DESCRIBED", nullptr), func);

    QdlFunc *sum = qdl_func_lookup("sum", nullptr);
    function_def_count_args(sum, &least, &most);
    EXPECT_EQ(least, 0);
    EXPECT_EQ(function_def_get_arg_name(sum, 1), "number");
    EXPECT_EQ(function_def_get_arg_name(sum, 2), "");
    EXPECT_EQ(function_def_get_arg_name(sum, 3), std::nullopt);

    const TokenizedHelp help = tokenized_help_new(sum);
    EXPECT_EQ(help.sections.size(), 10u);
    EXPECT_STREQ(tokenized_help_find(help, "function"), "SUM");
    EXPECT_STREQ(tokenized_help_find(help, "SYNTAX"), "SUM(value1, value2, ...)");
    EXPECT_STREQ(tokenized_help_find(help, "SEEALSO"), "AVERAGE, COUNT");
    EXPECT_STREQ(tokenized_help_find(help, "NOSUCH"), "Cannot find token");
    EXPECT_STREQ(tokenized_help_find(tokenized_help_new(func), "SYNTAX"), "Incorrect Function Description.");
}

TEST_F(Functions, StandInGroupsByName)
{
    // The group comes first by its displayed name, Aardvark; by zz it would hardly stand in front.
    QdlFuncGroup *group = qdl_func_group_fetch_with_translation("zz", "Aardvark");
    EXPECT_EQ(qdl_func_group_get_nth(0), group);
    QdlFunc *first = add("first", ""), *second = add("second", "");
    EXPECT_EQ(first->fn_group->functions, (std::vector{second, first}));
    // The group takes over the bare function, its only one, so freeing that removes the group too.
    // The pointer in group is of no use afterwards, so the check looks at whichever group stands
    // first.
    qdl_func_group_add_func(group, new QdlFunc); // a group goes with its last function
    qdl_func_free(group->functions[0]);
    EXPECT_STRNE(qdl_func_group_get_nth(0)->display_name.c_str(), "Aardvark");
}

// What a provider is asked when somebody needs its function for the first time.
TEST_F(Functions, AreLoadedWhenTheyAreNeeded)
{
    static std::string notices;
    const auto notify = [](QdlFunc *, int uses) { notices += uses ? "used " : "free "; };
    const auto loader = [](QdlFunc *, QdlFuncDescriptor *desc) {
        notices += "loaded ";
        desc->arg_spec = "f";
        desc->fn_args = told;
        return true;
    };
    own.push_back(qdl_func_add_stub(qdl_func_group_fetch("Test"), "late", loader, notify));
    own.push_back(qdl_func_add_stub(
        qdl_func_group_fetch("Test"), "never", [](QdlFunc *, QdlFuncDescriptor *) { return false; }, nullptr));
    EXPECT_EQ(eval("late(1)"), "1");
    EXPECT_EQ(eval("late(2)"), "2");
    // The first formula loads the function in the middle of its use, and the use ends when eval
    // drops the tree. The second finds the descriptor filled in, so loaded appears only once.
    EXPECT_EQ(notices, "used loaded free used free ");
    EXPECT_EQ(eval("never(1)"), "Function implementation not available.");
}

TEST_F(Functions, MayBeUnknownInAWorkbook)
{
    const std::unique_ptr<QdlExprConventions, Release<qdl_expr_conventions_free>> convs(qdl_expr_conventions_new());
    convs->ref_parser = rangeref_parse;
    convs->unknown_function = qdl_func_placeholder_factory;
    const ParsePos parse = {{5, 5}, book.sheet(), book.wb};
    // The factory puts a placeholder where no function is known, so the formula can be parsed.
    // Evaluating the placeholder gives #NAME?, and adding 1 passes that error on.
    const OwnedExpr expr(qdl_expr_parse_str("Unheard_of(1)+1", &parse, QDL_EXPR_PARSE_DEFAULT, convs.get(), nullptr));
    ASSERT_TRUE(expr);
    EXPECT_EQ(text(OwnedValue(qdl_expr_eval(expr.get(), &here, QDL_EXPR_EVAL_SCALAR)).get()), "#NAME?");
    EXPECT_EQ(eval("unheard_OF()"), "#NAME?");
}

TEST_F(Functions, SumAndMultiplyWhatIsANumber)
{
    // As single arguments, TRUE, a blank and the text "3" are passed over, so the first sum is 1.
    // In A1:B3 the x and the blank are left out: 1 + 2 + 3 + 5 = 11. The error in C1 isn't skipped
    // and becomes the result. A product without a number is 0, not 1.
    struct {
        const char *formula, *value;
    } const cases[] = {
        {"sum(1,TRUE,B2,\"3\")", "1"},
        {"sum(A1:B3)", "11"},
        {"sum(A1:C3)", "#DIV/0!"},
        {"product(A1:A3,2)", "12"},
        {"product(B2)", "0"},
        {"quadrel_version()", QUADREL_VERSION},
        {"quadrel_version(1)", "Invalid number of arguments"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(eval(c.formula), c.value) << c.formula;
}

TEST_F(Functions, AreListedInAFile)
{
    const ScratchFolder folder;
    const std::string file = folder / "functions";
    function_dump_defs(file.c_str(), 1);
    const std::string help = folder.read("functions");
    EXPECT_NE(help.find("@CATEGORY=Mathematics\n@FUNCTION=PRODUCT\n"), std::string::npos);
    EXPECT_LT(help.find("@FUNCTION=PRODUCT\n"), help.find("@FUNCTION=SUM\n"));

    function_dump_defs(file.c_str(), 0);
    const std::string table = folder.read("functions");
    EXPECT_NE(table.find("<tr><td><h1>Quadrel</h1></td><td><b>Function</b></td><td><b>Implementation</b></td>"
                         "<td><b>Testing</b></td></tr>\n"
                         "<tr><td></td>\n"
                         "    <td><a href =\"doc/quadrel-QUADREL_VERSION.html\">quadrel_version</a></td>\n"
                         "    <td bgcolor=#44BE18><a href=\"mailto:"),
              std::string::npos);
    EXPECT_NE(table.find("?subject=Re: sum testing\">Basic</a></td>\n</tr>\n"), std::string::npos);
    // The folder "no" doesn't exist, so the file can't be written and the process exits with 1.
    // EXPECT_EXIT runs this in a child process, and the test itself goes on.
    EXPECT_EXIT(function_dump_defs((folder / "no/file").c_str(), 1), testing::ExitedWithCode(1), "");
}

// ---- Collection

namespace
{
class Collection : public testing::Test {
protected:
    // The arguments are parsed as one list, so a single expression is passed on. The result is
    // either an array that the caller frees with g_free, its length in n, or null, and then error
    // holds a value that the caller owns.
    std::string collect(const char *args, int flags)
    {
        const ParsePos parse = {{5, 5}, book.sheet(), book.wb};
        const OwnedExpr expr(
            qdl_expr_parse_str(args, &parse, QDL_EXPR_PARSE_MULTI, qdl_expr_conventions_default, nullptr));
        QdlExpr *list[] = {expr.get()};
        int n;
        Value *error;
        double *numbers = collect_floats(1, list, &here, CollectFlags(flags), &n, &error, nullptr);
        if (!numbers)
            return OwnedText(value_get_as_string(OwnedValue(error).get())).get();
        std::string text;
        for (int i = 0; i < n; ++i)
            text += text_printf("%g ", numbers[i]);
        g_free(numbers);
        return text;
    }
    OwnedValue range(const char *text) { return OwnedValue(range_parse(nullptr, text, true)); }

    TestBook book{"1 | 5 | | =1/0\n"
                  "x | 6\n"
                  "3 | y\n"
                  "4 | 8"};
    const EvalPos here = {{5, 5}, book.sheet(), nullptr};
};
} // namespace

TEST_F(Collection, TreatsEachKindByItsFlag)
{
    // The same arguments differ by flags. C1:C3,2 gives three zeros and 2 under 0, but only 2
    // under 0x1000. TRUE and a text are left out under 0x1011, and count as 1 and 0 under 0x1022.
    // Under 0x4000 a text that reads as a date gives its day number, and "x" fails.
    struct {
        const char *args;
        int flags;
        const char *numbers;
    } const cases[] = {
        {"1,TRUE,\"3\",C9", 0x1011, "1 "},    {"1,TRUE,\"x\"", 0x1022, "1 1 0 "}, {"A1:A2", 0, "#VALUE!"},
        {"C1:C3,2", 0, "0 0 0 2 "},           {"C1:C3,2", 0x1000, "2 "},          {"A1:D4", 0x1311, "#DIV/0!"},
        {"\"2004-01-01\"", 0x4000, "37987 "}, {"\"x\"", 0x4000, "#VALUE!"},       {"{1,TRUE;\"x\",2}", 0x1011, "1 2 "},
    };
    for (const auto &c : cases)
        EXPECT_EQ(collect(c.args, c.flags), c.numbers) << c.args << " " << c.flags;
}

TEST_F(Collection, KeepsPairsTogether)
{
    // Puts the number of pairs into the thousands and adds the products, so one result shows both.
    // Rows 2 and 3 have a text on one side and drop out whole: 2 * 1000 + 1 * 5 + 4 * 8 = 2037.
    const auto count = [](const double *xs, const double *ys, int n, double *result) {
        *result = n * 1000;
        for (int i = 0; i < n; ++i)
            *result += xs[i] * ys[i];
        return 0;
    };
    FunctionEvalInfo ei = {&here, nullptr};
    const auto pairs = [&](const char *a, const char *b, int flags) {
        const OwnedValue result(
            float_range_function2(range(a).get(), range(b).get(), &ei, count, CollectFlags(flags), ERROR_NUM));
        return std::string(OwnedText(value_get_as_string(result.get())).get());
    };
    EXPECT_EQ(pairs("A1:A4", "B1:B4", 0x1), "2037"); // rows 1 and 4
    EXPECT_EQ(pairs("A1:A4", "B1:B3", 0x1), "#NUM!");
    EXPECT_EQ(pairs("B1:B5", "B1:B5", 0x1001),
              pairs("B1:B4", "B1:B4", 0x1001)); // a blank has a place, but is no number
    EXPECT_EQ(pairs("A3:A4", "C3:C4", 0x1001), "0");
}

TEST_F(Collection, JoinsTexts)
{
    const ParsePos parse = {{5, 5}, book.sheet(), book.wb};
    const OwnedExpr args(qdl_expr_parse_str_simple("A1:C2", &parse));
    QdlExpr *list[] = {args.get()};
    FunctionEvalInfo ei = {&here, nullptr};
    // A return value other than 0 means failure, and the error given to string_range_function
    // replaces the text. Without its blanks, A1:C2 gives four texts; with them n is 6, above the
    // limit of 5. The text is copied by g_strdup because all ends with the lambda.
    const auto join = [](const char *const *texts, int n, char **result) -> int {
        std::string all;
        for (int i = 0; i < n; ++i)
            all += std::string(texts[i]) + ";";
        *result = g_strdup(all.c_str());
        return n > 5;
    };
    const auto joined = [&](CollectFlags flags) {
        const OwnedValue result(string_range_function(1, list, &ei, join, flags, ERROR_VALUE));
        return std::string(OwnedText(value_get_as_string(result.get())).get());
    };
    EXPECT_EQ(joined(COLLECT_IGNORE_BLANKS), "1;5;x;6;");
    EXPECT_EQ(joined(CollectFlags(0)), "#VALUE!");
}
