/*
 * Parses formulas in a book of two sheets, asks their trees for sheets, ranges, names and
 * functions, and checks how equal trees are merged. A tree belongs to OwnedExpr until release()
 * hands it on, to a name or to the sharer.
 */
#include "core/formula/expr.h"
#include "core/formula/function.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

namespace
{
class Trees : public testing::Test {
protected:
    OwnedExpr parse(const char *text, int col = 0, int row = 0)
    {
        const ParsePos pos = {{col, row}, book.sheet(), book.wb};
        return OwnedExpr(qdl_expr_parse_str_simple(text, &pos));
    }
    TestBook book{"[One]\n[Two]"};
};
} // namespace

TEST_F(Trees, AnswerQuestionsAboutWhatTheyRead)
{
    const auto sheets = qdl_expr_referenced_sheets(parse("Two!A1+sum(One!A1:B2,B1)").get());
    EXPECT_EQ(sheets, (std::vector{book.sheet("One"), book.sheet("Two")}));

    // Tells where the formula, written in B2, may stand so that its references stay inside the
    // sheet. A1 lies one column and one row before B2, so the start moves to B2; D2:D5 reaches two
    // columns and three rows further, so the end shrinks from IV65536 to IT65533. $C$9 is absolute
    // and limits nothing.
    Range inside = {{0, 0}, {255, 65535}};
    qdl_expr_get_boundingbox(parse("A1+$C$9+D2:D5", 1, 1).get(), &inside);
    EXPECT_STREQ(range_name(&inside), "B2:IT65533");

    const ParsePos scope = {{0, 0}, nullptr, book.wb};
    expr_name_add(&scope, "block", parse("One!$A$1:$B$2").release(), nullptr, true);
    expr_name_add(&scope, "partial", parse("subtotal(1)+1") ? nullptr : parse("sum(block)").release(), nullptr, true);
    const OwnedExpr formula = parse("A1+block*sum(C1:C2,3)");
    std::string ranges;
    for (Value *range : qdl_expr_get_ranges(formula.get()))
        ranges += std::string(OwnedText(value_get_as_string(OwnedValue(range).get())).get()) + " ";
    EXPECT_EQ(ranges, "A1 One!A1:B2 C1:C2 ");
    EXPECT_TRUE(qdl_expr_is_rangeref(parse("block").get()));
    EXPECT_FALSE(qdl_expr_is_rangeref(parse("partial+1").get()));
    EXPECT_STREQ(qdl_func_get_name(qdl_expr_get_func_def(qdl_expr_first_func(formula.get()))), "sum");
}

TEST_F(Trees, AreSharedWhereTheyAreEqual)
{
    ExprTreeSharer *sharer = expr_tree_sharer_new();
    QdlExpr *first = expr_tree_sharer_share(sharer, parse("A1*2+sum(A1,\"x\")", 1, 1).release());
    QdlExpr *second = expr_tree_sharer_share(sharer, parse("B5*2+sum(B5,\"x\")", 2, 5).release());
    EXPECT_EQ(first, second); // seen from their cells, both mean the same
    EXPECT_EQ(first->binary.left->binary.left, first->binary.right->call.args[0]);
    QdlExpr *again = expr_tree_sharer_share(sharer, qdl_expr_ref(first));
    EXPECT_EQ(again, first);

    // Six different nodes remain: the addition, the product, the A1 that both sides use, 2, the
    // call and "x".
    int nodes_in, stored;
    expr_tree_sharer_counts(sharer, &nodes_in, &stored);
    EXPECT_EQ(stored, 6);
    expr_tree_sharer_destroy(sharer);
    // One reference each for first, second and again; the sharer has given up its own.
    EXPECT_EQ(first->ref_count, 3);
    for (QdlExpr *expr : {first, second, again})
        qdl_expr_unref(expr);
}
