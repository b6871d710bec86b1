#include "core/formula/parser.h"
#include "core/formula/reference_text.h"
#include "core/formula/rewrite.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

static CellPos at(const char *place)
{
    CellPos pos = {};
    EXPECT_TRUE(cellpos_parse(place, &pos, true)) << place;
    return pos;
}

// Each formula as it reads after the move, from where it then stands; "" when it stays the same tree.
TEST(Rewriting, FollowsCellsThatMove)
{
    const int off_cols = SHEET_MAX_COLS, off_rows = SHEET_MAX_ROWS;
    const char *const below_5 = "A5:IV65536", *const below_8 = "A8:IV65536";
    struct {
        const char *origin;
        int cols, rows;
        const char *place, *formula, *then;
    } const cases[] = {
        // A row comes in above row 5.
        {below_5, 0, 1, "B1", "A5", "A6"},
        {below_5, 0, 1, "B1", "A4", ""},
        {below_5, 0, 1, "B1", "$A$5+A4*sum(A4,A9)", "$A$6+A4*sum(A4,A10)"},
        {below_5, 0, 1, "B1", "sum(A1:A10)", "sum(A1:A11)"},
        {below_5, 0, 1, "B7", "A6+A2", "A7+A2"},
        {below_5, 0, 1, "B7", "A6", ""},
        {below_5, 0, 1, "B7", "sum(B$1:B6)", ""}, // the row of its end is an offset
        {below_5, 0, 1, "B1", "A65536", "#REF!"},
        {below_5, 0, 1, "B1", "sum(A7:A65536)", "sum(A8:A65536)"}, // its end stays at the edge
        {below_5, 0, 1, "B1", "sum(A3:$A$65536)", ""},
        {below_5, 0, 1, "B9", "sum(A7:A65536)", "sum(A8:A65536)"},
        {below_5, 0, 1, "B1", "sum(A65536:C65536)", "sum(#REF!)"},
        {below_5, 0, 1, "B1", "sum(One:Two!A6)", ""}, // moves on one of the sheets alone
        {below_5, 0, 1, "B9", "sum(One:Two!A6)", "sum(One:Two!A6)"},
        // Rows 5 to 7 go away, then those below move up.
        {"A5:IV7", off_cols, off_rows, "B1", "A6", "#REF!"},
        {"A5:IV7", off_cols, off_rows, "B1", "sum(A1:A6)", "sum(#REF!)"},
        {"A5:IV7", off_cols, off_rows, "B1", "sum(A1:A10)", ""},
        {below_8, 0, -3, "B1", "A10", "A7"},
        {below_8, 0, -3, "B1", "sum(A1:A10)", "sum(A1:A7)"},
        // Whole columns and rows stay whole.
        {below_5, 0, 1, "B1", "sum(A:C)+sum($D$1:D65536)", ""},
        {below_5, 0, 1, "B7", "sum(A:C)+sum(3:5)", "sum(A:C)+sum(3:6)"},
        {"A5:IV7", off_cols, off_rows, "B1", "sum(A:C)", ""},
        {below_8, 0, -3, "B1", "sum(A:C)", ""},
        {"B1:IV65536", 1, 0, "A1", "sum(A:C)+sum(3:5)", "sum(A:D)+sum(3:5)"},
        {"B1:IV65536", 1, 0, "A1", "sum(C1:IV9)", "sum(D1:IV9)"},
        {"B1:B65536", off_cols, off_rows, "A1", "sum(B:B)+sum(3:5)", "sum(#REF!)+sum(3:5)"},
        // A block moves.
        {"B2:C3", 2, 0, "F9", "B2", "D2"},
        {"B2:C3", 2, 0, "B2", "A1+B3", "A1+D3"},
        {"B2:C3", 2, 0, "B2", "$B$3+$A$1", "$D$3+$A$1"},
        {"B2:B2", 0, 1, "D1", "sum(B1:B2)", "sum(B1:B3)"},
        {"B2:B2", 0, 1, "D2", "sum(A1:B2)", ""},
        {"B2:B2", 1, 1, "D2", "sum(A1:B2)", ""},
        {"A1:B2", 0, 4, "D2", "sum(A1:B2)", "sum(A5:B6)"},
        {"B2:D4", 1, 1, "D4", "sum($A$1:$B2)", "sum($A$1:$B2)"}, // it goes on to read the same cells
    };
    TestBook book("[One]\n[Two]");
    for (const auto &c : cases) {
        SCOPED_TRACE(std::string(c.formula) + " in " + c.place + " as " + c.origin + " moves");
        const std::string origin = c.origin;
        const size_t colon = origin.find(':');
        QdlExprRewriteInfo info = {QDL_EXPR_REWRITE_RELOCATE, {}};
        info.relocate = {{at(c.place), book.sheet(), nullptr},
                         {at(origin.substr(0, colon).c_str()), at(origin.substr(colon + 1).c_str())},
                         book.sheet(),
                         book.sheet(),
                         c.cols,
                         c.rows};
        ParsePos pos = {at(c.place), book.sheet(), book.wb};
        const OwnedExpr formula(qdl_expr_parse_str_simple(c.formula, &pos));
        ASSERT_TRUE(formula);
        const OwnedExpr moved(qdl_expr_rewrite(formula.get(), &info));
        if (range_contains(&info.relocate.origin, pos.eval.col, pos.eval.row))
            pos.eval = {pos.eval.col + c.cols, pos.eval.row + c.rows};
        EXPECT_EQ(moved ? qdl_expr_as_string(moved.get(), &pos, qdl_expr_conventions_default) : "", c.then);
    }
}

static OwnedExpr cell_on(Sheet *sheet, int col, int row)
{
    const CellRef ref = {sheet, col, row, false, false};
    return OwnedExpr(qdl_expr_new_cellref(&ref));
}

static OwnedExpr range_over(Sheet *first, Sheet *last)
{
    const CellRef a = {first, 0, 0, false, false}, b = {last, 0, 0, false, false};
    return OwnedExpr(qdl_expr_new_constant(value_new_cellrange_unsafe(&a, &b)));
}

TEST(Rewriting, NamesTheSheetToWhichCellsMove)
{
    TestBook book("[One]\n[Two]");
    Sheet *one = book.sheet("One"), *two = book.sheet("Two");
    QdlExprRewriteInfo info = {QDL_EXPR_REWRITE_RELOCATE, {}};
    info.relocate = {{{1, 0}, one, nullptr}, {{0, 0}, {0, 0}}, one, two, 2, 2};
    const auto sheet_after = [&](Sheet *named, int col) {
        const OwnedExpr moved(qdl_expr_rewrite(cell_on(named, col, 0).get(), &info));
        return moved ? moved->ref.sheet : nullptr;
    };
    EXPECT_EQ(sheet_after(nullptr, 0), two); // =A1 in B1, A1 is cut to Two!C3
    EXPECT_EQ(sheet_after(one, 0), two);
    EXPECT_EQ(sheet_after(nullptr, 3), nullptr);
    info.relocate.pos = {{0, 0}, one, nullptr}; // the formula itself moves
    EXPECT_EQ(sheet_after(nullptr, 3), one);
    EXPECT_EQ(sheet_after(two, 3), nullptr);
    EXPECT_EQ(sheet_after(one, 0), two);
    info.relocate.pos = {{0, 0}, two, nullptr}; // a formula that waits there
    const OwnedExpr moved(qdl_expr_rewrite(cell_on(one, 0, 0).get(), &info));
    ASSERT_TRUE(moved);
    EXPECT_EQ(moved->ref.col, 2);
}

TEST(Rewriting, KeepsWhatIsLeftOfARangeOverSheets)
{
    TestBook book("[One]\n[Two]\n[Three]");
    Sheet *one = book.sheet("One"), *two = book.sheet("Two"), *three = book.sheet("Three");
    const auto without = [](Sheet *gone, const OwnedExpr &expr) {
        QdlExprRewriteInfo info = {QDL_EXPR_REWRITE_SHEET, {}};
        info.sheet = gone;
        return OwnedExpr(qdl_expr_rewrite(expr.get(), &info));
    };
    const OwnedExpr all = range_over(one, three);
    EXPECT_FALSE(without(two, all));
    const OwnedExpr start = without(three, all), end = without(one, all);
    ASSERT_TRUE(start && end);
    EXPECT_EQ(start->constant->v_range.b.sheet, two);
    EXPECT_EQ(end->constant->v_range.a.sheet, two);
    EXPECT_TRUE(qdl_expr_is_err(without(two, range_over(two, nullptr)).get(), ERROR_REF));
    EXPECT_TRUE(qdl_expr_is_err(without(two, cell_on(two, 0, 0)).get(), ERROR_REF));
    EXPECT_FALSE(without(two, cell_on(nullptr, 0, 0)));
}

// A hundred thousand terms are as deep as a tree gets.
TEST(Rewriting, WalksTreesOfAnyDepth)
{
    TestBook book;
    OwnedExpr sum = cell_on(nullptr, 0, 4);
    for (int i = 0; i < 100000; ++i)
        sum.reset(qdl_expr_new_binary(sum.release(), QDL_EXPR_OP_ADD, qdl_expr_new_constant(value_new_int(i))));
    QdlExprRewriteInfo info = {QDL_EXPR_REWRITE_RELOCATE, {}};
    info.relocate = {{{1, 0}, book.sheet(), nullptr}, {{0, 4}, {255, 65535}}, book.sheet(), book.sheet(), 0, 1};
    const OwnedExpr moved(qdl_expr_rewrite(sum.get(), &info));
    ASSERT_TRUE(moved);
    const QdlExpr *first =
        qdl_expr_find(moved.get(), [](const QdlExpr *node) { return node->oper == QDL_EXPR_OP_CELLREF; });
    EXPECT_EQ(first->ref.row, 5);
}
