/*
 * These tests define, move, hide and remove names in a workbook of two sheets and check what
 * formulas and lookups make of them. Each test gets a new fixture, so no name carries over to the
 * next. Some change names directly through the expr_name_ functions, where refusals and links to
 * cells show; others go through the cmd_ functions, whose effect is undone and redone. Results are
 * read back as cell values, as the names of dependent cells or as a snapshot of the workbook.
 */
#include "core/command/cmd_workbook.h"
#include "core/command/command.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "core/sheet/cell_store.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

namespace
{
// Two sheets and what a person does with names in them.
class Names : public testing::Test {
protected:
    // The reason of a refusal, or "".
    std::string define(Sheet *sheet, const char *name, QdlExpr *expr)
    {
        // A null sheet puts the name in the scope of the workbook.
        const ParsePos scope = {{0, 0}, sheet, book.wb};
        std::string reason;
        const QdlNamedExpr *made = expr_name_add(&scope, name, expr, &reason, true);
        // Exactly one of the two must come back: a name without a reason, or a reason without a
        // name.
        EXPECT_NE(made != nullptr, !reason.empty());
        return reason;
    }
    // A sheet's own name wins; where it has none, the workbook's is found, so the result need not
    // belong to the sheet that was asked.
    QdlNamedExpr *seen_from(Sheet *sheet, const char *name)
    {
        const ParsePos pos = {{0, 0}, sheet, book.wb};
        return expr_name_lookup(&pos, name);
    }
    static QdlExpr *number(int i) { return qdl_expr_new_constant(value_new_int(i)); }
    // Refers to column A with a row counted from 0, so cell(0) is A1. The reference is absolute
    // and means the same cell from wherever the name is used.
    static QdlExpr *cell(int row)
    {
        const CellRef ref = {nullptr, 0, row, false, false};
        return qdl_expr_new_cellref(&ref);
    }
    // The name must be visible from One beforehand, if only as a placeholder, because the
    // expression is built on the record found.
    QdlExpr *use(const char *name) { return qdl_expr_new_name(seen_from(one, name), nullptr, nullptr); }
    std::string readers(const char *place)
    {
        std::string names;
        // The cast holds only as long as the dependents are cells. Names are joined without a
        // separator, so a cell registered twice would show as "B1B1".
        for (Dependent *dep : cell_collect_deps(book.cell(place)))
            names += cell_name(reinterpret_cast<Cell *>(dep));
        return names;
    }

    // Must stand before the sheets below, which are looked up in it while the fixture is built. A1
    // and A2 of One hold 1 and 2; Two is empty.
    TestBook book{"[One]\n1\n2\n[Two]"};
    Sheet *one = book.sheet("One"), *two = book.sheet("Two");
};
} // namespace

TEST_F(Names, StandOncePerScope)
{
    EXPECT_EQ(define(nullptr, "total", number(1)), "");
    EXPECT_EQ(define(one, "total", number(2)), "");
    EXPECT_EQ(define(nullptr, "total", number(3)), "'total' is already defined in workbook");
    EXPECT_EQ(define(one, "total", number(3)), "'total' is already defined in sheet");
    // The refused 3s left no trace. Two has no name of its own here and sees the workbook's 1.
    EXPECT_EQ(seen_from(one, "total")->expr->constant->v_int, 2);
    EXPECT_EQ(seen_from(two, "total")->expr->constant->v_int, 1);

    EXPECT_EQ(expr_name_set_scope(seen_from(one, "total"), nullptr), "'total' is already defined in workbook");
    // Two only saw the workbook's name, so its own scope is free. Once the name has moved there,
    // One falls back to the workbook's.
    EXPECT_FALSE(expr_name_set_scope(seen_from(one, "total"), two));
    EXPECT_EQ(seen_from(one, "total")->expr->constant->v_int, 1);
    EXPECT_EQ(seen_from(two, "total")->expr->constant->v_int, 2);
    EXPECT_EQ(sheet_names_get_available(two).size(), 2u);
}

TEST_F(Names, WorkInFormulasThatWereThereBefore)
{
    // The name differs in the second round, as "local" still exists in One by then.
    for (Sheet *scope : {one, (Sheet *)nullptr}) {
        const char *name = scope ? "local" : "common";
        // Typed while the name is unknown; defining it must bring the cell from #NAME? to 2*4
        // without typing it again.
        book.type("One!B1", (std::string("=2*") + name).c_str());
        EXPECT_EQ(book.value("One!B1"), "#NAME?");
        const ParsePos pp = {{0, 0}, scope, book.wb};
        cmd_define_name(book.wbc, name, &pp, number(4));
        EXPECT_EQ(book.value("One!B1"), "8");
        command_undo(book.wbc);
        EXPECT_EQ(book.value("One!B1"), "#NAME?");
        command_redo(book.wbc);
        EXPECT_EQ(book.value("One!B1"), "8");
    }
}

TEST_F(Names, CannotMeanThemselves)
{
    define(nullptr, "x", nullptr); // as a formula does that uses it too early
    EXPECT_EQ(define(nullptr, "x", qdl_expr_new_binary(use("x"), QDL_EXPR_OP_ADD, number(1))),
              "'x' has a circular reference");
    // Closes the circle over a second name: x would mean y, which means x. The refusal leaves x a
    // placeholder.
    define(nullptr, "y", use("x"));
    EXPECT_EQ(define(nullptr, "x", use("y")), "'x' has a circular reference");

    // Each of these uses the one before it twice: followed one by one, that is 2 to the power of 60.
    std::string last = "y";
    for (int i = 0; i < 60; ++i) {
        const std::string next = "n" + std::to_string(i);
        EXPECT_EQ(
            define(nullptr, next.c_str(), qdl_expr_new_binary(use(last.c_str()), QDL_EXPR_OP_ADD, use(last.c_str()))),
            "");
        last = next;
    }
    const OwnedExpr formula(use(last.c_str()));
    cell_set_expr(sheet_cell_fetch(one, 1, 0), formula.get());
    // The new meaning has to reach B1 through all the names between, and B1 may register with A1
    // once, not once for each path.
    EXPECT_EQ(define(nullptr, "x", cell(0)), "");
    EXPECT_EQ(readers("A1"), "B1");
    // The formula was set directly and not typed, so the test asks for the calculation itself.
    cell_queue_recalc(book.cell("B1"));
    workbook_recalc(book.wb);
    // A1 is 1, so n0 is 1+1 = 2, n1 is 4 and n59 is 2 to the power of 60.
    EXPECT_EQ(book.value("B1"), "1.15292150460685e+18");
}

// The formulas hold the record of the name, and follow it through all that becomes of it.
TEST_F(Names, TakeTheirUsersAlong)
{
    define(nullptr, "total", nullptr);
    QdlNamedExpr *total = seen_from(one, "total");
    EXPECT_TRUE(expr_name_is_placeholder(total));
    const OwnedExpr formula(use("total"));
    Cell *user = sheet_cell_fetch(one, 1, 0);
    cell_set_expr(user, formula.get());
    // A placeholder refers to no cell, so B1 depends on none yet.
    EXPECT_EQ(readers("A1"), "");

    define(nullptr, "total", cell(0));
    // Defining fills the record that B1's formula already points to; a new record would leave the
    // formula with the old one.
    EXPECT_EQ(seen_from(one, "total"), total);
    EXPECT_FALSE(expr_name_is_placeholder(total));
    EXPECT_TRUE(dependent_needs_recalc(&user->base));
    EXPECT_EQ(readers("A1"), "B1");

    // The link to A1 has to go as the one to A2 comes, or B1 would still react to the wrong cell.
    expr_name_set_expr(total, cell(1));
    EXPECT_EQ(readers("A1"), "");
    EXPECT_EQ(readers("A2"), "B1");

    expr_name_downgrade_to_placeholder(total);
    EXPECT_EQ(readers("A2"), "");
    EXPECT_EQ(seen_from(one, "total"), total);
    define(nullptr, "total", cell(1));

    expr_name_remove(total);
    // The record can still be read after its removal because B1's formula holds it; only the
    // lookup no longer finds it.
    EXPECT_FALSE(total->active);
    EXPECT_EQ(readers("A2"), "");
    EXPECT_EQ(seen_from(one, "total"), nullptr);
    EXPECT_TRUE(dependent_is_linked(&user->base));
}

TEST_F(Names, AreFoundByTheirRange)
{
    // The corners are given in reverse, B6 before A3. One corner of "backwards" lies on Two, and
    // neither sheet reports that name.
    const CellRef a = {nullptr, 1, 5, false, false}, b = {two, 0, 2, false, false},
                  relative = {nullptr, 1, 5, true, false};
    define(one, "backwards", qdl_expr_new_constant(value_new_cellrange_unsafe(&a, &b)));
    const CellRef c = {nullptr, 0, 2, false, false};
    define(two, "block", qdl_expr_new_constant(value_new_cellrange_unsafe(&a, &c)));
    // Its column is relative, so it has no fixed place, and the search for B6 must pass it over.
    define(two, "moving", qdl_expr_new_constant(value_new_cellrange_unsafe(&relative, &relative)));
    const Range block = {{0, 2}, {1, 5}}, corner = {{1, 5}, {1, 5}};
    EXPECT_STREQ(sheet_names_check(two, &block), "block");
    EXPECT_EQ(sheet_names_check(one, &block), nullptr);
    EXPECT_EQ(sheet_names_check(two, &corner), nullptr);
    seen_from(two, "block")->hidden = true;
    EXPECT_EQ(sheet_names_check(two, &block), nullptr);
}

// What a formula means stays the same when the file is opened again, so it changes as soon as the names do.
TEST_F(Names, OfASheetHideTheWorkbooks)
{
    const ParsePos common = {{0, 0}, nullptr, book.wb}, local = {{0, 0}, one, book.wb};
    book.type("One!B1", "=rate");
    book.type("Two!B1", "=rate*10");
    cmd_define_name(book.wbc, "rate", &common, number(1));
    // Taken after the first command, so the three undone below lead back to exactly this state.
    const std::string before = snapshot(book.wb);
    cmd_define_name(book.wbc, "rate", &local, number(2));
    EXPECT_EQ(book.value("One!B1") + " " + book.value("Two!B1"), "2 10");
    cmd_remove_name(book.wbc, expr_name_defined(&common, "rate"));
    EXPECT_EQ(book.value("One!B1") + " " + book.value("Two!B1"), "2 #NAME?");
    // The name leaves One for the workbook, where both sheets see it: Two becomes 2*10 = 20.
    cmd_rescope_name(book.wbc, expr_name_defined(&local, "rate"), nullptr);
    EXPECT_EQ(book.value("One!B1") + " " + book.value("Two!B1"), "2 20");
    for (const char *values : {"2 #NAME?", "2 10", "1 10"}) {
        command_undo(book.wbc);
        EXPECT_EQ(book.value("One!B1") + " " + book.value("Two!B1"), values);
    }
    EXPECT_EQ(snapshot(book.wb), before);
    for (const char *values : {"2 10", "2 #NAME?", "2 20"}) {
        command_redo(book.wbc);
        EXPECT_EQ(book.value("One!B1") + " " + book.value("Two!B1"), values);
    }
}

TEST_F(Names, OfASheetMeanItsCells)
{
    book.type("Two!A1", "10");
    const ParsePos local = {{0, 0}, one, book.wb};
    // The text names no sheet, so the cells are those of One. Used from Two the sum is 1+2 = 3,
    // not the 10 in Two's own A1.
    cmd_define_name(book.wbc, "both", &local, qdl_expr_parse_str_simple("$A$1:$A$2", &local));
    book.type("Two!B1", "=SUM(One!both)");
    EXPECT_EQ(book.value("Two!B1"), "3");
    // The formula on Two must depend on One's cells through the name: 1+5 = 6.
    book.type("One!A2", "5");
    EXPECT_EQ(book.value("Two!B1"), "6");
}
