/*
 * Checks that formulas reading overlapping cells come out of a workbook recalculation with the
 * same values as when they are evaluated one by one. The first test types random input into
 * columns A and B and many formulas beside them, then alternates comparing with changes: new
 * input, an error, a filter condition. The second types the same circular formulas into two books,
 * works one out with workbook_recalc and the other dependent by dependent, and compares snapshots.
 * Both tests draw from the fixture's generator, so adding or moving a draw changes the data that
 * follows.
 */
#include "base/text.h"
#include "core/formula/eval.h"
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/filter.h"
#include "core/value/cell_name.h"
#include "core/workbook/workbook.h"
#include "support/statistics.h"

#include <random>

namespace
{
constexpr int ROWS = 200;

// The first row and the last one that a formula reads, in each row.
using Rows = std::pair<int, int> (*)(int row);
// Rows count from 1 here, as in formula text, and both ends are included. For row 5, down_to gives
// 1 to 5 and rest gives 5 to 200. The window of around is cut at the edges: row 1 gives 1 to 71,
// row 200 gives 130 to 200.
constexpr Rows all_rows = [](int) { return std::pair(1, ROWS); };
constexpr Rows down_to = [](int row) { return std::pair(1, row); };
constexpr Rows rest = [](int row) { return std::pair(row, ROWS); };
constexpr Rows around = [](int row) { return std::pair(std::max(row - 70, 1), std::min(row + 70, ROWS)); };

std::string with_replaced(std::string text, std::initializer_list<std::pair<std::string, std::string>> parts)
{
    // Each search starts again at the front until the name is gone, so a part that contained its
    // own name would loop forever. The braces belong to the name: {A} does not match inside {AB},
    // and the array {20,70} stays as it is.
    for (const auto &[name, part] : parts)
        for (size_t at; (at = text.find(name)) != text.npos;)
            text.replace(at, name.size(), part);
    return text;
}

class KeptNumbersTest : public StatisticsTest {
protected:
    // Here col and row count from 0, while formula text counts rows from 1: type(0, 150, ...)
    // fills A151.
    void type(int col, int row, const std::string &text)
    {
        sheet_cell_set_text(sheet_cell_fetch(sheet, col, row), text.c_str(), nullptr);
    }
    int upto(int n) { return int(random() % unsigned(n)); }
    // Columns A and B hold numbers, some other values, and formulas that read other rows, also by these functions.
    void type_input(int col, int row)
    {
        // The texts are all built on each call although one is typed, so a call uses up the same
        // number of draws whichever is picked. Whole numbers from 0 to 19 repeat often, which
        // gives rank and mode ties to deal with. The ranges end at the row just above the typed
        // cell, because row counts from 0.
        const std::string texts[] = {std::to_string(upto(1000) / 7.0),
                                     std::to_string(upto(20)),
                                     "text",
                                     "TRUE",
                                     "",
                                     text_printf("=max(A%d)/3", upto(row + 1) + 1),
                                     text_printf("=average(A$1:A%d)", row),
                                     text_printf("=subtotal(9,A$1:A%d)", row)};
        // Rows below index 70 get plain numbers only, so the shortest range typed is A$1:A70 and
        // the text for row 0, which would end at A0, is not used.
        type(col, row, texts[row < 70 ? upto(2) : upto(8)]);
    }
    // Each result is what the formula gives by itself, when nothing is kept.
    void expect_fresh_results(const std::string &when)
    {
        workbook_recalc(book.wb);
        // Columns A and B are left out because they also hold plain values; the cells from column
        // C on are formulas and have an expression to evaluate.
        sheet_each_cell(sheet, {{2, 0}, {SHEET_MAX_COLS - 1, ROWS - 1}}, [&](const Cell *cell) {
            const EvalPos pos = {cell->pos, sheet, nullptr};
            const OwnedValue alone(qdl_expr_eval(cell->base.expression, &pos, QDL_EXPR_EVAL_SCALAR));
            // A failed ASSERT returns from the lambda only, so the remaining cells are still
            // compared. The test has to ask HasFatalFailure itself to stop.
            ASSERT_TRUE(value_equal(alone.get(), cell->value))
                << cell_name(cell) << " " << when << ": " << book.entered(cell_name(cell)) << " is "
                << value_peek_string(cell->value) << ", not " << value_peek_string(alone.get());
        });
    }

    std::mt19937 random{3};
    TestBook book;
    // Must stay below book, since members are initialized in the order of their declaration.
    Sheet *sheet = book.sheet();
};
} // namespace

TEST_F(KeptNumbersTest, GiveWhatEachFormulaGivesByItself)
{
    static const struct {
        const char *formula; // {A}: its rows in column A
        Rows rows;
    } columns[] = {
        {"=sum({A})", down_to},
        {"=sum({A})", rest},
        {"=sum({AB})", around},
        {"=max({below})*0+average({A})", rest}, // worked out from the bottom up
        {"=sum({A},{B})", down_to},
        {"=A{row}-average({A})", all_rows},
        {"=average({A},{B},5)", around},
        {"=subtotal(9,{A})", down_to},
        {"=subtotal(1,{A})+subtotal(2,{A})+subtotal(3,{B})", all_rows},
        {"=count({A})+counta({AB})", down_to},
        {"=max({A})-min({A})", down_to},
        {"=max({A},{B},50)", around},
        {"=maxa({A})", rest},
        {"=rank({row},{A})", down_to},
        {"=rank({row},{A},1)", all_rows},
        {"=median({A})", around},
        {"=quartile({A},3)+percentile({A},0.9)", down_to},
        {"=percentrank({A},{row})", down_to},
        {"=large({A},3)-small({A},{row}/9)", all_rows},
        {"=trimmean({A},0.2)", around},
        {"=stdev({A})", all_rows},
        {"=ztest({A},{row})", all_rows},
        {"=mode({A})", around},
        {"=correl({A},{B})", all_rows},
        {"=slope({A},{B})", down_to},
        {"=forecast({row},{A},{B})", all_rows},
        {"=steyx({A},{B})", rest},
        {"=sum(trend({A},{B},{row}))", all_rows},
        {"=sum(frequency({A},{20,70}))", all_rows},
    };
    for (int row = 0; row < ROWS; ++row) {
        type_input(0, row);
        type_input(1, row);
        int col = 2;
        for (const auto &[formula, rows] : columns) {
            const auto [first, last] = rows(row + 1);
            const std::string above = std::to_string(first) + ":", below = std::to_string(last);
            // For {below}, cell_coord_name takes a row counted from 0, so row + 1 is the cell
            // underneath: F1 reads F2, and F200 reads F201, which is never filled. Multiplying by
            // 0 keeps that dependency without changing a numeric result.
            type(col, row,
                 with_replaced(formula, {{"{A}", "A" + above + "A" + below},
                                         {"{B}", "B" + above + "B" + below},
                                         {"{AB}", "A" + above + "B" + below},
                                         {"{row}", std::to_string(row + 1)},
                                         {"{below}", cell_coord_name(col, row + 1)}}));
            ++col;
        }
    }
    const Range table = {{0, 0}, {1, ROWS - 1}};
    QdlFilter *filter = qdl_filter_new(sheet, &table);
    // Each step compares first and changes afterwards. The error typed in step 3 is thus first met
    // in step 4, and the filter condition set in step 7 in step 8.
    for (int step = 0; step < 9; ++step) {
        expect_fresh_results(text_printf("in step %d", step));
        if (HasFatalFailure())
            return;
        if (step == 3)
            type(0, 150, "=1/0");
        if (step == 5)
            type(0, 150, "1");
        if (step == 7)
            qdl_filter_set_condition(filter, 0, qdl_filter_condition_new_single(FILTER_OP_GT, value_new_int(9)), true);
        type_input(upto(2), upto(ROWS));
        type_input(upto(2), upto(ROWS));
    }
}

// Circles are worked out again and again, so that their cells change while others collect them.
TEST_F(KeptNumbersTest, CirclesComeOutAsWhenNothingIsKept)
{
    const TestBook other;
    for (int round = 0; round < 30; ++round) {
        for (int row = 0; row < 90; ++row) {
            const std::string texts[] = {
                std::to_string(upto(100)),
                std::to_string(upto(100)),
                text_printf("=C%d/4+B%d/2", upto(6) * 15 + 1, upto(90) + 1),
                text_printf("=average(A$%d:A$90)/2+median(B$1:B$80)/3", upto(20) + 1),
            };
            for (int col = 0; col < 3; ++col) {
                // Every 15th row of column C, from C1 to C76, collects from A and B. About one in
                // twenty of the other cells reads one of those collectors back, which closes the
                // circles.
                const std::string text = texts[col == 2 && row % 15 == 0 ? 3 : upto(20) ? 0 : 2];
                for (Sheet *each : {sheet, other.sheet()})
                    sheet_cell_set_text(sheet_cell_fetch(each, col, row), text.c_str(), nullptr);
            }
        }
        workbook_recalc(book.wb);
        // The second book is worked out here without workbook_recalc, each dependent evaluated
        // directly, and so serves as the yardstick.
        for (Dependent *dep : sheet_dependents(other.sheet()))
            dependent_eval(dep);
        EXPECT_EQ(snapshot(book.wb), snapshot(other.wb)) << "round " << round;
    }
}
