// Reading, writing and computing formulas at the size of a full sheet: 65,000 rows of 7, each the double of the cell to its
// left and a number.

#include "base/text.h"
#include "core/formula/eval.h"
#include "core/formula/parser.h"
#include "core/start.h"
#include "core/value/cell_name.h"
#include "core/workbook/workbook.h"

#include <benchmark/benchmark.h>

namespace
{
struct Formulas {
    Formulas()
    {
        qdl_common_init(false);
        wb = workbook_new_with_sheets(1);
        // Column 3 of row 4, counted from 0, gets "C5*2+4". The texts are only kept in the list
        // and not entered into the sheet, so the cells they refer to stay empty.
        for (int row = 0; row < 65000; ++row)
            for (int col = 1; col <= 7; ++col)
                texts.push_back(
                    {{{col, row}, wb->sheets.front(), wb}, text_printf("%s*2+%d", cell_coord_name(col - 1, row), row)});
    }
    template <class Function>
    void each(Function &&function) const
    {
        // The order is that of `texts` on each call; the benchmarks rely on it when they pair the
        // trees with the positions by a counter.
        for (const auto &[pos, text] : texts)
            function(pos, text.c_str());
    }

    Workbook *wb;
    std::vector<std::pair<ParsePos, std::string>> texts;
};
} // namespace

static const Formulas &formulas()
{
    // Made once and constant afterwards, so the workbook and the positions that point to its sheet
    // serve all benchmarks.
    static const Formulas all;
    return all;
}

static std::vector<OwnedExpr> parsed()
{
    std::vector<OwnedExpr> trees;
    formulas().each(
        [&](const ParsePos &pos, const char *text) { trees.emplace_back(qdl_expr_parse_str_simple(text, &pos)); });
    return trees;
}

static void Parse455000(benchmark::State &state)
{
    // Builds the texts before the clock starts; otherwise the first round would pay for them.
    formulas();
    for (auto _ : state) {
        std::vector<OwnedExpr> trees = parsed();
        // Freeing 455,000 trees is kept out of the time of parsing.
        state.PauseTiming();
        trees.clear();
        state.ResumeTiming();
    }
}
BENCHMARK(Parse455000)->Unit(benchmark::kMillisecond);

static void Print455000(benchmark::State &state)
{
    const std::vector<OwnedExpr> trees = parsed();
    std::string text;
    for (auto _ : state) {
        // Starts again with each pass, so that trees[i] is the tree of the text being visited.
        size_t i = 0;
        formulas().each([&](const ParsePos &pos, const char *) {
            text.clear();
            qdl_expr_as_gstring(text, trees[i++].get(), &pos, qdl_expr_conventions_default);
        });
    }
}
BENCHMARK(Print455000)->Unit(benchmark::kMillisecond);

static void Evaluate455000(benchmark::State &state)
{
    const std::vector<OwnedExpr> trees = parsed();
    for (auto _ : state) {
        size_t i = 0;
        formulas().each([&](const ParsePos &pos, const char *) {
            // References are relative, so each tree needs the position with which it was parsed.
            const EvalPos here = {pos.eval, pos.sheet, nullptr};
            value_release(qdl_expr_eval(trees[i++].get(), &here, QDL_EXPR_EVAL_SCALAR));
        });
    }
}
BENCHMARK(Evaluate455000)->Unit(benchmark::kMillisecond);

static void SumOfAFullColumn(benchmark::State &state)
{
    // J1 lies outside column I, so the sum does not read its own cell.
    const ParsePos pos = {{9, 0}, formulas().wb->sheets.front(), formulas().wb};
    const EvalPos here = {pos.eval, pos.sheet, nullptr};
    // Column 8 is I. The last 536 of the 65,536 rows stay empty, and the sum is 2,112,467,500. A
    // repeated call writes the same numbers again.
    for (int row = 0; row < 65000; ++row)
        cell_set_value(sheet_cell_fetch(pos.sheet, 8, row), value_new_int(row));
    const OwnedExpr expr(qdl_expr_parse_str_simple("sum(I:I)", &pos));
    for (auto _ : state)
        value_release(qdl_expr_eval(expr.get(), &here, QDL_EXPR_EVAL_SCALAR));
}
BENCHMARK(SumOfAFullColumn)->Unit(benchmark::kMicrosecond);

static void FormulaOf100000Terms(benchmark::State &state)
{
    const ParsePos pos = {{9, 0}, formulas().wb->sheets.front(), formulas().wb};
    const EvalPos here = {pos.eval, pos.sheet, nullptr};
    std::string text = "A1";
    // Starts at 1 because the text already has its first term: 100,000 terms, 99,999 additions and
    // 299,999 characters.
    for (int i = 1; i < 100000; ++i)
        text += "+A1";
    for (auto _ : state) {
        const OwnedExpr expr(qdl_expr_parse_str_simple(text.c_str(), &pos));
        value_release(qdl_expr_eval(expr.get(), &here, QDL_EXPR_EVAL_SCALAR));
        benchmark::DoNotOptimize(qdl_expr_as_string(expr.get(), &pos, qdl_expr_conventions_default));
    }
}
BENCHMARK(FormulaOf100000Terms)->Unit(benchmark::kMillisecond);
