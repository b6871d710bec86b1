/*
 * Checks qdl_expr_rewrite, which returns a new tree, or null where the expression can stay as it
 * is. The first two tests are tables of moves, with formulas and the text expected afterwards.
 * expect_followed parses a formula at its place, rewrites it and prints the result from where the
 * formula then stands. The other tests build trees by hand, to look at sheet pointers, at the ends
 * of a range over sheets, and at a very deep tree.
 */
#include "core/formula/parser.h"
#include "core/formula/reference_text.h"
#include "core/formula/rewrite.h"
#include "core/sheet/colrow_shift.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

static CellPos at(const char *place)
{
    CellPos pos = {};
    EXPECT_TRUE(cellpos_parse(place, &pos, true)) << place;
    return pos;
}

static Range area(const std::string &name)
{
    // Without a colon, npos + 1 is 0, and both corners come from the whole name.
    const size_t colon = name.find(':');
    return {at(name.substr(0, colon).c_str()), at(name.substr(colon + 1).c_str())};
}

namespace
{
struct Followed {
    const char *place, *formula, *then; // as it reads from where it then stands; "" when it stays the same tree
};
} // namespace

static void expect_followed(const TestBook &book, const QdlExprRelocateInfo &move, const std::vector<Followed> &cases)
{
    for (const Followed &c : cases) {
        SCOPED_TRACE(std::string(c.formula) + " in " + c.place);
        ParsePos pos = {at(c.place), book.sheet(), book.wb};
        const QdlExprRewriteInfo info = {
            .kind = QDL_EXPR_REWRITE_RELOCATE, .pos = {pos.eval, book.sheet(), nullptr}, .relocate = move};
        const OwnedExpr formula(qdl_expr_parse_str_simple(c.formula, &pos));
        ASSERT_TRUE(formula);
        const OwnedExpr moved(qdl_expr_rewrite(formula.get(), &info));
        // A formula among the moved cells goes along, and its text must be read from the new
        // place. With a row inserted above row 5, A6+A2 in B7 comes to stand in B8: A7 is one row
        // up, as A6 was, while A2 is now six rows up instead of five.
        if (range_contains(&move.origin, pos.eval.col, pos.eval.row)) {
            const CellPos offset = relocation_offset(move, pos.eval);
            pos.eval = {pos.eval.col + offset.col, pos.eval.row + offset.row};
        }
        EXPECT_EQ(moved ? qdl_expr_as_string(moved.get(), &pos, qdl_expr_conventions_default) : "", c.then);
    }
}

TEST(Rewriting, GrowsAndShrinksRangesWithTheirCells)
{
    // With a row inserted above row 5, A1:A10 ends at A11. Without rows 5 to 7, an end among them
    // falls back on what is left: A1:A6 ends at A4, and A5:A12 becomes A5:A9. A reference of which
    // nothing is left, or which is pushed off the sheet as a whole, becomes #REF!.
    struct {
        bool is_cols, is_insert;
        // First and last of each run, counted from 0: {4, 6} is rows 5 to 7. Several runs go at
        // once: without rows 2 and 4, A2:A4 is only the old A3, now A2, and A6 becomes A4.
        ColRowIndexList runs;
        // If only B and C move, sum(B1:B9) grows to B10, but sum(A1:B9) stays, as column A doesn't
        // move.
        const char *within; // whole columns or rows, or the cells of some
        // The same text isn't the same tree: sum(One:Two!A6) in B9 is rewritten because the
        // formula moves to B10, from where A6 is four rows up instead of three.
        std::vector<Followed> cases;
    } const changes[] = {
        {false,
         true,
         {{4, 4}},
         "A1:IV65536",
         {{"B1", "A5", "A6"},
          {"B1", "A4", ""},
          {"B1", "$A$5+A4*sum(A4,A9)", "$A$6+A4*sum(A4,A10)"},
          {"B1", "sum(A1:A10)", "sum(A1:A11)"},
          {"B1", "sum(A1:A4)+sum(A5:A6)", "sum(A1:A4)+sum(A6:A7)"}, // beside the ends of both
          {"B7", "A6+A2", "A7+A2"},
          {"B7", "A6", ""},
          {"B7", "sum(B$1:B6)", ""}, // the row of its end is an offset
          {"B1", "A65536", "#REF!"},
          {"B1", "sum(A7:A65536)", "sum(A8:A65536)"}, // its end stays at the edge
          {"B1", "sum(A3:$A$65536)", ""},
          {"B9", "sum(A7:A65536)", "sum(A8:A65536)"},
          {"B1", "sum(A65536:C65536)", "sum(#REF!)"},
          {"B1", "sum(One:Two!A6)", ""}, // moves on one of the sheets alone
          {"B9", "sum(One:Two!A6)", "sum(One:Two!A6)"},
          {"B1", "sum(A:C)+sum($D$1:D65536)", ""}, // whole columns stay whole
          {"B7", "sum(A:C)+sum(3:5)", "sum(A:C)+sum(3:6)"}}},
        {false,
         false,
         {{4, 6}},
         "A1:IV65536",
         {{"B1", "A6", "#REF!"},
          {"B1", "A10", "A7"},
          {"B1", "sum(A1:A6)", "sum(A1:A4)"}, // the last row above a total
          {"B1", "sum(A5:A12)", "sum(A5:A9)"},
          {"B1", "sum(A5:A7)", "sum(#REF!)"},
          {"B1", "sum(A1:A10)", "sum(A1:A7)"},
          {"B1", "sum(A:C)", ""}}},
        {false, false, {{1, 1}, {3, 3}}, "A1:IV65536", {{"B1", "sum(A2:A4)+A6", "sum(A2)+A4"}}},
        {true,
         true,
         {{1, 1}},
         "A1:IV65536",
         {{"A1", "sum(A:C)+sum(3:5)", "sum(A:D)+sum(3:5)"}, {"A1", "sum(C1:IV9)", "sum(D1:IV9)"}}},
        {true, false, {{1, 1}}, "A1:IV65536", {{"A1", "sum(B:B)+sum(3:5)", "sum(#REF!)+sum(3:5)"}}},
        // Cells of columns B and C: a range that is wider has others between its ends, too.
        {false,
         true,
         {{4, 4}},
         "B1:C65536",
         {{"A1", "sum(B1:C9)+sum(B1:B9)+sum(A1:B9)+B5+D5", "sum(B1:C10)+sum(B1:B10)+sum(A1:B9)+B6+D5"}}},
        {false,
         false,
         {{4, 4}},
         "B1:C65536",
         {{"A1", "sum(B1:B5)+sum(A1:B5)+B5+B6", "sum(B1:B4)+sum(A1:B5)+#REF!+B5"}}},
    };
    const TestBook book("[One]\n[Two]");
    for (const auto &[is_cols, is_insert, runs, within, cases] : changes) {
        const ColRowShift shift(is_cols, is_insert, runs);
        expect_followed(book, relocation_by_shift(book.sheet(), shift, area(within)), cases);
    }
}

TEST(Rewriting, TakesAlongWhatLiesWhollyInABlock)
{
    // A range follows only if the block holds it whole: with B2:C3 moved by two columns, B2:C3
    // becomes D2:E3, but B2:C4 stays. An offset that leads off the sheet stands for cells that are
    // overwritten: B2 becomes #REF!, while B2:B3 still has B3 and is kept.
    struct {
        const char *origin;
        int cols, rows;
        std::vector<Followed> cases;
    } const moves[] = {
        {"B2:C3",
         2,
         0,
         {{"F9", "B2", "D2"},
          {"B2", "A1+B3", "A1+D3"},
          {"B2", "$B$3+$A$1", "$D$3+$A$1"},
          {"F9", "sum(B2:C3)+sum(B2:C4)+sum(A2:B2)", "sum(D2:E3)+sum(B2:C4)+sum(A2:B2)"}}},
        {"B2:B2", 0, 1, {{"D1", "sum(B1:B2)", ""}}}, // it would come to contain what stands behind it
        {"A1:B2", 0, 4, {{"D2", "sum(A1:B2)", "sum(A5:B6)"}}},
        {"B2:D4", 1, 1, {{"D4", "sum($A$1:$B2)", "sum($A$1:$B2)"}}}, // it goes on to read the same cells
        {"B2:B2", SHEET_MAX_COLS, SHEET_MAX_ROWS, {{"A1", "B2+sum(B2:B3)", "#REF!+sum(B2:B3)"}}}, // overwritten
    };
    const TestBook book;
    for (const auto &[origin, cols, rows, cases] : moves)
        expect_followed(book,
                        {.origin = area(origin),
                         .origin_sheet = book.sheet(),
                         .target_sheet = book.sheet(),
                         .col_offset = cols,
                         .row_offset = rows},
                        cases);
}

static OwnedExpr cell_on(Sheet *sheet, int col, int row)
{
    const CellRef ref = {sheet, col, row, false, false};
    return OwnedExpr(qdl_expr_new_cellref(&ref));
}

// A1 on the sheets from first to last; with null for last it lies on the first alone.
static OwnedExpr range_over(Sheet *first, Sheet *last)
{
    const CellRef a = {first, 0, 0, false, false}, b = {last, 0, 0, false, false};
    return OwnedExpr(qdl_expr_new_constant(value_new_cellrange_unsafe(&a, &b)));
}

TEST(Rewriting, NamesTheSheetToWhichCellsMove)
{
    TestBook book("[One]\n[Two]");
    Sheet *one = book.sheet("One"), *two = book.sheet("Two");
    // The origin is left out and so is zero, which means A1 by itself.
    QdlExprRewriteInfo info = {
        .kind = QDL_EXPR_REWRITE_RELOCATE,
        .pos = {{1, 0}, one, nullptr},
        .relocate = {.origin_sheet = one, .target_sheet = two, .col_offset = 2, .row_offset = 2}}; // A1 moves
    // Null can mean two things: no new tree was needed, or the new reference names no sheet.
    const auto sheet_after = [&](Sheet *named, int col) {
        const OwnedExpr moved(qdl_expr_rewrite(cell_on(named, col, 0).get(), &info));
        return moved ? moved->ref.sheet : nullptr;
    };
    EXPECT_EQ(sheet_after(nullptr, 0), two); // =A1 in B1, A1 is cut to Two!C3
    EXPECT_EQ(sheet_after(one, 0), two);
    EXPECT_EQ(sheet_after(nullptr, 3), nullptr);
    // D1 stays on One while its reader goes to Two, so a reference that named no sheet has to name
    // One.
    info.pos = {{0, 0}, one, nullptr}; // the formula itself moves
    EXPECT_EQ(sheet_after(nullptr, 3), one);
    EXPECT_EQ(sheet_after(two, 3), nullptr);
    EXPECT_EQ(sheet_after(one, 0), two);
    // This reader is in A1 as well, but on Two, so it stays and only its reference moves.
    info.pos = {{0, 0}, two, nullptr}; // a formula that waits there
    const OwnedExpr moved(qdl_expr_rewrite(cell_on(one, 0, 0).get(), &info));
    ASSERT_TRUE(moved);
    EXPECT_EQ(moved->ref.col, 2);
}

TEST(Rewriting, KeepsWhatIsLeftOfARangeOverSheets)
{
    TestBook book("[One]\n[Two]\n[Three]");
    Sheet *one = book.sheet("One"), *two = book.sheet("Two"), *three = book.sheet("Three");
    const auto without = [](Sheet *gone, const OwnedExpr &expr) {
        const QdlExprRewriteInfo info = {.kind = QDL_EXPR_REWRITE_SHEET, .sheet = gone};
        return OwnedExpr(qdl_expr_rewrite(expr.get(), &info));
    };
    // Two lies between the ends, so nothing in the range changes without it. One and Three are the
    // ends, and when either goes, Two takes its place.
    const OwnedExpr all = range_over(one, three);
    EXPECT_FALSE(without(two, all));
    const OwnedExpr start = without(three, all), end = without(one, all);
    ASSERT_TRUE(start && end);
    EXPECT_EQ(start->constant->v_range.b.sheet, two);
    EXPECT_EQ(end->constant->v_range.a.sheet, two);
    // With no other sheet in the range there is nothing to fall back on.
    EXPECT_TRUE(qdl_expr_is_err(without(two, range_over(two, nullptr)).get(), ERROR_REF));
    EXPECT_TRUE(qdl_expr_is_err(without(two, cell_on(two, 0, 0)).get(), ERROR_REF));
    EXPECT_FALSE(without(two, cell_on(nullptr, 0, 0)));
}

// A hundred thousand terms are as deep as a tree gets.
TEST(Rewriting, WalksTreesOfAnyDepth)
{
    TestBook book;
    OwnedExpr sum = cell_on(nullptr, 0, 4);
    // Each round makes the old tree the left operand of a new one, so A5 ends up under 100000
    // nodes. release empties sum before reset stores the result, so the old tree isn't freed.
    for (int i = 0; i < 100000; ++i)
        sum.reset(qdl_expr_new_binary(sum.release(), QDL_EXPR_OP_ADD, qdl_expr_new_constant(value_new_int(i))));
    const ColRowShift row_5(false, true, {{4, 4}});
    const QdlExprRewriteInfo info = {.kind = QDL_EXPR_REWRITE_RELOCATE,
                                     .pos = {{1, 0}, book.sheet(), nullptr},
                                     .relocate = relocation_by_shift(book.sheet(), row_5)};
    // The one reference at the bottom changes, and with it the nodes above it. A function that
    // called itself for each level could run out of stack here.
    const OwnedExpr moved(qdl_expr_rewrite(sum.get(), &info));
    ASSERT_TRUE(moved);
    const QdlExpr *first =
        qdl_expr_find(moved.get(), [](const QdlExpr *node) { return node->oper == QDL_EXPR_OP_CELLREF; });
    EXPECT_EQ(first->ref.row, 5);
}
