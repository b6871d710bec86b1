/*
 * Fills a sheet with random inputs and sums over them, then alternates between recalculating the
 * book and changing one or two inputs. After each recalculation the stored value of every total is
 * compared with a direct evaluation of its own expression, so a total left stale by an edit is
 * noticed.
 */
#include "base/text.h"
#include "core/formula/eval.h"
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "core/sheet/cell_store.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <random>

// Columns C to E add up what stands to their left, from the top and from the middle; some of it are sums again. Each
// total is what the same formula gives by itself.
TEST(RunningSums, EqualTheSumsOfTheirRanges)
{
    // The fixed seed gives the same sheet and the same edits on every run, so a reported step can
    // be repeated.
    std::mt19937 random(3);
    const auto upto = [&](int n) { return int(random() % n); };
    TestBook book;
    Sheet *sheet = book.sheet();
    const int rows = 300;
    const auto type = [&](int col, int row, const std::string &text) {
        sheet_cell_set_text(sheet_cell_fetch(sheet, col, row), text.c_str(), nullptr);
    };
    const auto type_input = [&](int col, int row) {
        // Inputs refer only to rows above their own, which keeps the sheet free of circles:
        // "=sum(C$1:C100)/1000" stands in row 101, and C100 ends at A100. Up to row index 70 only
        // the first two texts can be chosen.
        const std::string texts[] = {std::to_string(upto(1000) / 7.0), "text", text_printf("=A%d/3", upto(row + 1)),
                                     text_printf("=sum(C$1:C%d)/1000", row), ""};
        type(col, row, texts[row > 70 ? upto(5) : upto(2)]);
    };
    for (int row = 0; row < rows; ++row) {
        type_input(0, row);
        type_input(1, row);
        type(2, row, text_printf("=sum(A$1:A%d)", row + 1));
        type(3, row, text_printf("=sum(A$1:B%d)", row + 1));
        type(4, row, text_printf("=sum(D%d:D$300)", row + 1));
    }
    for (int step = 0; step < 40; ++step) {
        // The error in A151 spreads to the sums that contain it, and ten steps later a number
        // takes its place.
        if (step == 20)
            type(0, 150, "=1/0");
        if (step == 30)
            type(0, 150, "1");
        workbook_recalc(book.wb);
        sheet_each_cell(sheet, {{2, 0}, {4, rows - 1}}, [&](const Cell *cell) {
            const EvalPos pos = {cell->pos, sheet, nullptr};
            const OwnedValue alone(qdl_expr_eval(cell->base.expression, &pos, QDL_EXPR_EVAL_SCALAR));
            ASSERT_TRUE(value_equal(alone.get(), cell->value)) << cell_name(cell) << " in step " << step;
        });
        type_input(upto(2), upto(rows));
        if (upto(2))
            type_input(upto(2), upto(rows));
    }
}
