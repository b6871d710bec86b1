/*
 * Checks what clearing a region takes away, and that a duplicated sheet stands on its own.
 * sheet_dup makes the copy, and workbook_sheet_attach then puts it into the workbook. The tests
 * compare the copy with its source, change a cell in one of them and recalculate, so that any link
 * left between the two would show in the results. Names need most care: those that lead to the
 * source's cells must lead to the copy's own cells there, also in validations and in formulas
 * pasted later.
 */
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/sheet_copy.h"
#include "core/style/sheet_style.h"
#include "core/style/style.h"
#include "core/style/validation.h"
#include "core/workbook/sheet_list.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

TEST(Clear, TakesOnlyWhatIsAskedFor)
{
    TestBook book("1 | 2 | =A1+B1\n4 | 5 | 6");
    Sheet *sheet = book.sheet();
    const Range merged = {{0, 4}, {1, 5}};
    sheet_merge_add(sheet, &merged, false, nullptr);
    // B1:B6 cuts through the merged A5:B6. Only values are asked for, so the merge has to stay.
    sheet_clear_region(sheet, 1, 0, 1, 5, CLEAR_VALUES, nullptr);
    // A cleared cell is gone from the sheet, not just empty.
    EXPECT_EQ(book.cell("B1"), nullptr);
    EXPECT_EQ(book.cell("B2"), nullptr);
    workbook_recalc(book.wb);
    // B1 counts as nothing now, so the sum is 1 + 0.
    EXPECT_EQ(book.value("C1"), "1");
    EXPECT_EQ(sheet_merge_get_all(sheet).size(), 1u);
    // B5 isn't the corner of the merge, but touching any part of it removes it as a whole.
    sheet_clear_region(sheet, 1, 4, 1, 4, CLEAR_MERGES, nullptr);
    EXPECT_TRUE(sheet_merge_get_all(sheet).empty());
    EXPECT_EQ(book.value("A2"), "4");
}

TEST(Duplicate, ShowsTheSameAtOnce)
{
    TestBook book("1 | 2\n3 | =SUM(A1:B1)*$A$2");
    Sheet *source = book.sheet();
    const ParsePos pos = {{3, 0}, source, book.wb};
    cell_set_array_formula(source, 3, 0, 4, 1, qdl_expr_parse_str_simple("$A$1+$B$1", &pos));
    // Gives D1:E2 the values 3, 4, 4 and 5 by hand, where the formula would make 3 in each cell.
    for (const CellPos place : {CellPos{3, 0}, CellPos{4, 0}, CellPos{3, 1}, CellPos{4, 1}})
        cell_assign_value(sheet_cell_get(source, place.col, place.row), value_new_int(place.col + place.row));
    const Range merged = {{0, 9}, {1, 9}};
    sheet_merge_add(source, &merged, false, nullptr);
    sheet_set_zoom_factor(source, 0.5, false, false);
    sheet_row_set_default_size_pts(source, 12.75);
    sheet_col_set_size_pts(source, 1, 100, true);
    source->hide_grid = true;
    source->outline_symbols_below = false;
    source->is_protected = true;

    Sheet *copy = sheet_dup(source);
    workbook_sheet_attach(book.wb, copy, nullptr);
    EXPECT_FALSE(copy->hide_grid);
    EXPECT_FALSE(copy->outline_symbols_below);
    EXPECT_TRUE(copy->is_protected);
    EXPECT_EQ(copy->last_zoom_factor_used, 0.5);
    // Picks one sheet's lines out of the snapshot and cuts off the sheet's name, so that two
    // sheets with different names can be compared. The copy has to be attached before this, since
    // the snapshot is taken of the workbook.
    const auto facts = [&](const Sheet *sheet) {
        std::string all = snapshot(book.wb), own;
        const std::string name = sheet->name_unquoted;
        std::istringstream lines(all);
        for (std::string line; std::getline(lines, line);)
            if (line.starts_with(name + "!") || line.starts_with(name + " "))
                own += line.substr(name.size()) + "\n";
        return own;
    };
    EXPECT_EQ(facts(copy), facts(source));

    // From here on they live apart.
    sheet_cell_set_value(sheet_cell_get(copy, 0, 1), value_new_int(10));
    workbook_recalc(book.wb);
    // SUM(A1:B1) is 3 in both sheets. The source multiplies it by its own A2, 3 * 3, and the copy
    // by the new one, 3 * 10.
    EXPECT_EQ(book.value("B2"), "9");
    EXPECT_STREQ(value_peek_string(sheet_cell_get(copy, 1, 1)->value), "30");
}

// A copied value doesn't say what it was made of.
TEST(Duplicate, EvaluatesAgainWhatReadsMoreThanItSays)
{
    TestBook book("1 | =2 | =3");
    const Range a1 = {{0, 0}, {0, 0}};
    const OwnedValue found(value_new_cellrange_r(book.sheet(), &a1));
    // Makes B1 depend on A1 as if its evaluation had read that cell, which the text =2 doesn't
    // tell.
    dependent_add_dynamic_dep(&book.cell("B1")->base, found.get());
    Sheet *copy = sheet_dup(book.sheet());
    workbook_sheet_attach(book.wb, copy, nullptr);
    // The copied formula doesn't carry that dependency, so it has to be evaluated again to find
    // it. C1 read nothing beyond its text, and its value can be used as it is.
    EXPECT_TRUE(dependent_needs_recalc(&sheet_cell_get(copy, 1, 0)->base));
    EXPECT_FALSE(dependent_needs_recalc(&sheet_cell_get(copy, 2, 0)->base));
}

TEST(Duplicate, HasItsOwnNames)
{
    TestBook book("[One]\n5 | =gross\n | =rate\n | =total");
    Sheet *one = book.sheet("One");
    ParsePos home;
    parse_pos_init_sheet(&home, one);
    // Defines a name for the given sheet, or for the whole workbook when the sheet is null. Names
    // used in a text are defined before it here, as price and rate are before gross.
    const auto define = [&](Sheet *sheet, const char *name, const char *text) {
        ParsePos pp;
        parse_pos_init(&pp, book.wb, sheet, 0, 0);
        expr_name_add(&pp, name, qdl_expr_parse_str_simple(text, &pp), nullptr, true);
    };
    define(nullptr, "rate", "3");
    define(one, "price", "$A$1");
    define(one, "gross", "price*rate");
    define(nullptr, "first", "One!$A$1"); // the workbook's, but of this sheet's cells
    define(nullptr, "total", "first+1");
    QdlStyle *ruled = mstyle_new();
    mstyle_set_validation(ruled,
                          validation_new(VALIDATION_STYLE_STOP, VALIDATION_TYPE_IN_LIST, VALIDATION_OP_NONE, nullptr,
                                         nullptr, qdl_expr_parse_str_simple("first", &home), nullptr, true, true));
    const Range corner = {{0, 0}, {0, 0}};
    sheet_style_apply_range(one, &corner, ruled);
    workbook_recalc(book.wb);
    // gross is price * rate, or 5 * 3.
    EXPECT_EQ(book.value("B1"), "15");
    Sheet *copy = sheet_dup(one);
    workbook_sheet_attach(book.wb, copy, nullptr);
    sheet_cell_set_value(sheet_cell_get(copy, 0, 0), value_new_int(7));
    workbook_recalc(book.wb);
    EXPECT_STREQ(value_peek_string(sheet_cell_get(copy, 1, 0)->value), "21");
    EXPECT_STREQ(value_peek_string(sheet_cell_get(copy, 1, 1)->value), "3");
    // total and first belong to the workbook and lead to One!A1. In the copy they must lead to its
    // own A1, so this is 7 + 1 and not 5 + 1. rate reads no cell and stays 3.
    EXPECT_STREQ(value_peek_string(sheet_cell_get(copy, 1, 2)->value), "8");
    // The validation's list is given by a name too, and that must now be the one that belongs to
    // the copy.
    EXPECT_EQ(mstyle_get_validation(sheet_style_get(copy, 0, 0))->expr[0]->name.named_expr->pos.sheet, copy);
    EXPECT_EQ(book.value("B1") + " " + book.value("B3"), "15 6");

    // What is copied there later means them, too, and a formula that goes on to mean the workbook's says so.
    const Range from = {{1, 2}, {1, 2}}, to = {{3, 0}, {3, 0}};
    const OwnedRegion region(clipboard_copy_range(one, &from));
    PasteTarget target;
    paste_target_init(&target, copy, &to, PASTE_ALL);
    ASSERT_EQ(clipboard_paste_region(region.get(), &target, nullptr), Outcome::DONE);
    workbook_recalc(book.wb);
    // Here =total was copied from One, but in the copy it takes the copy's name: 8, where One has
    // 6.
    EXPECT_STREQ(value_peek_string(sheet_cell_get(copy, 3, 0)->value), "8");
    ParsePos there;
    parse_pos_init_sheet(&there, copy);
    EXPECT_TRUE(
        qdl_expr_as_string(book.cell("B3")->base.expression, &there, qdl_expr_conventions_default).starts_with("["));
}
