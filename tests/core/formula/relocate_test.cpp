/*
 * Relocates references as if a row had been inserted, and checks what becomes of them in cells,
 * array formulas, names and dependents that are no cells. dependents_relocate rewrites the
 * expressions and returns an undo, which dependents_unrelocate takes over to put the old ones
 * back. The cells themselves stay where they are, so a formula is still looked up at its old
 * place. The last test removes the dependencies of a sheet instead, which turns references to it
 * into errors.
 */
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/formula/relocate.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_shift.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// Above row 1 or 5, in all columns but the last one.
static QdlExprRelocateInfo cells_come_in(Sheet *sheet, int row)
{
    // Both are static, so they outlive the info that is returned. The runs count from 0: 4 is row
    // 5.
    static const ColRowShift above_1(false, true, {{0, 0}}), above_5(false, true, {{4, 4}});
    return relocation_by_shift(sheet, row ? above_5 : above_1, {{0, 0}, {SHEET_MAX_COLS - 2, 0}});
}

TEST(Relocation, ChangesWhoReadsTheMovedCellsAndCanBeUndone)
{
    TestBook book("1 | =A5 | =A1 | =SUM(A1:A5)\n\n\n\n7");
    const std::string before = snapshot(book.wb);
    const QdlExprRelocateInfo info = cells_come_in(book.sheet(), 4);
    OwnedRelocationUndo undo = dependents_relocate(&info);
    EXPECT_EQ(book.entered("B1"), "=A6");
    EXPECT_EQ(book.entered("C1"), "=A1");
    EXPECT_EQ(book.entered("D1"), "=sum(A1:A6)");
    // B1 has a new reference and must be evaluated again; C1 keeps both its reference and its
    // value.
    EXPECT_TRUE(dependent_needs_recalc(&book.cell("B1")->base));
    EXPECT_FALSE(dependent_needs_recalc(&book.cell("C1")->base));
    dependents_unrelocate(std::move(undo));
    workbook_recalc(book.wb);
    EXPECT_EQ(snapshot(book.wb), before);

    QdlExprRelocateInfo nowhere = info;
    // Without an offset nothing moves, and no undo is returned.
    nowhere.row_offset = 0;
    EXPECT_FALSE(dependents_relocate(&nowhere));
}

TEST(Relocation, LeavesAFilledFormulaOneTree)
{
    TestBook book("=$A$5*C1");
    // The three cells hold one tree, in which C1 is an offset, so that A3 reads C3. After the
    // rewriting they must still share one, or a filled column would end up with a tree for each
    // cell.
    for (const int row : {1, 2})
        cell_set_expr(sheet_cell_fetch(book.sheet(), 0, row), book.cell("A1")->base.expression);
    const QdlExprRelocateInfo info = cells_come_in(book.sheet(), 4);
    const OwnedRelocationUndo undo = dependents_relocate(&info);
    EXPECT_EQ(book.entered("A3"), "=$A$6*C3");
    EXPECT_EQ(book.cell("A1")->base.expression, book.cell("A3")->base.expression);
}

// A part of an array formula can't be set by itself, but its references move and come back.
TEST(Relocation, RestoresArrayFormulas)
{
    TestBook book("1\n2");
    ParsePos pos;
    parse_pos_init_sheet(&pos, book.sheet());
    // The reference is absolute because A1 and the formula move together: an offset would stay the
    // same, with nothing to rewrite.
    cell_set_array_formula(book.sheet(), 2, 0, 2, 1, qdl_expr_parse_str_simple("$A$1*10", &pos));
    const QdlExpr *const before = book.cell("C1")->base.expression;
    const QdlExprRelocateInfo info = cells_come_in(book.sheet(), 0);
    OwnedRelocationUndo undo = dependents_relocate(&info);
    EXPECT_NE(book.cell("C1")->base.expression, before);
    dependents_unrelocate(std::move(undo));
    // The undo brings back the old tree itself, not an equal one.
    EXPECT_EQ(book.cell("C1")->base.expression, before);
    EXPECT_TRUE(dependent_is_linked(&book.cell("C1")->base));
}

// Charts and form controls stand in no cell: a row above A1 doesn't move them.
TEST(Relocation, FollowsCellsForWhatIsNoCell)
{
    TestBook book("1");
    static const DependentClass klass = {[](Dependent *) {}, nullptr, [](const Dependent *, FILE *) {}};
    static const int type = dependent_type_register(&klass);
    CellRef a2;
    // Outside a cell the offset counts from A1, so A2 is 1 and becomes 2 when its row moves down.
    // For a formula in A1 it would stay 1, since that moves as well.
    cellref_init(&a2, nullptr, 0, 1, true);
    Dependent stays = {DependentFlags(type), 0, nullptr, nullptr}, goes = stays;
    for (Dependent *chart : {&stays, &goes}) {
        dependent_set_sheet(chart, book.sheet());
        dependent_set_expr(chart, OwnedExpr(qdl_expr_new_cellref(&a2)).get());
        dependent_link(chart);
    }
    const QdlExprRelocateInfo info = cells_come_in(book.sheet(), 0);
    OwnedRelocationUndo undo = dependents_relocate(&info);
    EXPECT_EQ(stays.expression->ref.row, 2);
    dependent_set_expr(&goes, nullptr); // with its object, before the undo
    dependents_unrelocate(std::move(undo));
    EXPECT_EQ(stays.expression->ref.row, 1);
    // The undo has to pass over a dependent that has given up its expression.
    EXPECT_EQ(goes.expression, nullptr);
    // It lives on the stack and goes before the book does, so it may not remain linked.
    dependent_set_expr(&stays, nullptr);
}

static void put(Sheet *sheet, int col, const OwnedExpr &expr)
{
    Cell *cell = sheet_cell_fetch(sheet, col, 0);
    cell_set_expr(cell, expr.get());
    cell_queue_recalc(cell);
}

// An absolute reference to column A; without a sheet it means the one where it is used.
static OwnedExpr reference(Sheet *sheet, int row)
{
    const CellRef ref = {sheet, 0, row, false, false};
    return OwnedExpr(qdl_expr_new_cellref(&ref));
}

TEST(Relocation, TakesTheNamesAlong)
{
    TestBook book("[One]\n1 | 2");
    Sheet *one = book.sheet("One");
    const ParsePos in_sheet = {{0, 0}, one, book.wb}, in_book = {{0, 0}, nullptr, book.wb};
    QdlNamedExpr *local = expr_name_add(&in_sheet, "local", reference(nullptr, 4).release(), nullptr, true);
    QdlNamedExpr *total = expr_name_add(&in_book, "total", reference(one, 4).release(), nullptr, true);
    QdlNamedExpr *beside = expr_name_add(&in_book, "beside", nullptr, nullptr, true);
    const CellRef left = {one, -1, 0, true, true}; // means another cell for each user
    expr_name_set_expr(beside, qdl_expr_new_cellref(&left));
    const OwnedExpr use(qdl_expr_new_name(total, nullptr, nullptr));
    put(one, 1, use);

    const QdlExprRelocateInfo info = cells_come_in(one, 0);
    OwnedRelocationUndo undo = dependents_relocate(&info);
    EXPECT_EQ(local->expr->ref.row, 5);
    EXPECT_EQ(total->expr->ref.row, 5);
    EXPECT_TRUE(cellref_equal(&beside->expr->ref, &left));
    // The formula refers to the name and not to the cell, so its tree stays while that of the name
    // changes.
    EXPECT_EQ(book.cell("B1")->base.expression, use.get());
    dependents_unrelocate(std::move(undo));
    EXPECT_EQ(total->expr->ref.row, 4);
    // B1 reads A5 by way of total: the undo has to restore this link, not just the expression.
    sheet_cell_fetch(one, 0, 4);
    EXPECT_EQ(cell_collect_deps(book.cell("A5")).size(), 1u);
}

TEST(Teardown, LeavesInvalidReferencesThatAreRecalculated)
{
    TestBook book("[One]\n | =A1+1\n5 | =A2\n[Two]\n3");
    Sheet *one = book.sheet("One"), *two = book.sheet("Two");
    // One!A1 reads Two!A1 and gets 3, so B1 is 4. Two!D1 reads One!A1, in the other direction.
    put(one, 0, reference(two, 0));
    put(two, 3, reference(one, 0));
    const ParsePos in_book = {{0, 0}, nullptr, book.wb};
    QdlNamedExpr *total = expr_name_add(&in_book, "total", reference(two, 0).release(), nullptr, true);
    const OwnedExpr use(qdl_expr_new_name(total, nullptr, nullptr));
    put(one, 2, use);
    // C1 and D1 found out about the other sheet while they were evaluated.
    sheet_cell_set_text(sheet_cell_fetch(one, 3, 0), "=A2", nullptr);
    // This comes before the links are added, since an evaluation drops what was found earlier.
    workbook_recalc(book.wb);
    Range everywhere;
    const OwnedValue found(value_new_cellrange_r(two, range_init_full_sheet(&everywhere)));
    dependent_add_dynamic_dep(&book.cell("C1")->base, found.get());
    dependent_add_dynamic_dep(&book.cell("D1")->base, found.get());
    EXPECT_EQ(book.value("B1"), "4");

    sheet_deps_destroy(two);
    // The formula in D1 names only A2, so the added link alone can have marked it.
    EXPECT_TRUE(dependent_needs_recalc(&book.cell("D1")->base));
    EXPECT_TRUE(qdl_expr_is_err(total->expr, ERROR_REF));
    EXPECT_TRUE(dependent_is_linked(&book.cell("C1")->base));
    workbook_recalc(book.wb);
    EXPECT_EQ(book.value("A1"), "#REF!");
    EXPECT_EQ(book.value("B1"), "#REF!");
    EXPECT_EQ(book.value("B2"), "5");
    // B1 remains; Two!D1, the other reader, went with the dependencies of its sheet.
    EXPECT_TRUE(cell_collect_deps(book.cell("A1")).size() == 1);
}
