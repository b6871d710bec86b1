#include "core/formula/eval_pos.h"
#include "core/formula/format_suggest.h"
#include "core/formula/function.h"
#include "core/sheet/cell_store.h"
#include "core/style/sheet_style.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

static Value *no_value(FunctionEvalInfo *, const Value *const *)
{
    return value_new_int(0);
}

// A1 is money, B1 and C1 are dates, D1 is general, E1 is empty, F1 is a time, G1 is the heading of H1's money.
TEST(FormatSuggestion, FollowsTheFormula)
{
    TestBook book("1 | 2 | 3 | 4 | | 5 | Fee | 6");
    const char *const formats[] = {"\"$\"0.00", "m/d/yyyy", "yyyy-mm-dd", "General",
                                   "General",   "h:mm",     "General",    "\"$\"0.00"};
    for (int col = 0; col < 8; ++col) {
        QdlStyle *style = mstyle_new();
        mstyle_set_format_text(style, formats[col]);
        const Range r = {{col, 0}, {col, 0}};
        sheet_style_apply_range(book.sheet(), &r, style);
    }
    const QdlFuncDescriptor functions[] = {
        {.name = "day_like", .arg_spec = "", .arg_names = "", .fn_args = no_value, .flags = QDL_FUNC_AUTO_DATE},
        {.name = "second_like",
         .arg_spec = "f|ff",
         .arg_names = "a,b,c",
         .fn_args = no_value,
         .flags = QDL_FUNC_AUTO_SECOND},
    };
    std::vector<QdlFunc *> added;
    for (const QdlFuncDescriptor &function : functions)
        added.push_back(qdl_func_add(qdl_func_group_fetch("Test"), &function));

    const struct {
        const char *formula, *format; // null: none
    } cases[] = {
        {"A1+B1", "\"$\"0.00"},
        {"D1+A1", "General"},
        {"2*A1", "\"$\"0.00"},
        {"2/A1", nullptr},
        {"-A1/B1", "\"$\"0.00"},
        {"B1-C1", nullptr},
        {"B1-2", "m/d/yyyy"},
        {"day_like()-B1", nullptr},
        {"5%", "0.00%"},
        {"A1<2", nullptr},
        {"A1^2", nullptr},
        {"\"a\"", nullptr},
        {"day_like()", "m/d/yy"},
        {"sum(D1,A1)", "\"$\"0.00"},
        {"sum(E1:E9,B1)", "m/d/yyyy"},
        {"sum(A1:D1)", "\"$\"0.00"},
        {"sum(G1:H1)", "\"$\"0.00"},
        {"second_like(A1,B1,C1)", "m/d/yyyy"},
        {"F1-F1", "h:mm"},
        {"sum(F1:F9)", "[h]:mm"}, // 25 hours aren't 1
        {"sum(F1:F9)/2", "[h]:mm"},
        {"sum(F1:F9)*24", nullptr}, // hours
        {"24*(F1-0.5)*A1", "\"$\"0.00"},
        {"F1*2", "h:mm"},
        {"F1*F1:F9", "h:mm"},
    };
    for (const auto &c : cases) {
        Cell *cell = sheet_cell_fetch(book.sheet(), 0, 5);
        sheet_cell_set_text(cell, (std::string("=") + c.formula).c_str(), nullptr);
        ASSERT_TRUE(cell_has_expr(cell)) << c.formula;
        EvalPos pos;
        eval_pos_init_cell(&pos, cell);
        const OwnedFormat format(auto_style_format_suggest(cell->base.expression, &pos));
        EXPECT_STREQ(format ? format->format.c_str() : nullptr, c.format) << c.formula;
    }
    sheet_cell_set_text(sheet_cell_fetch(book.sheet(), 0, 5), "", nullptr);
    for (QdlFunc *function : added)
        qdl_func_free(function);
}
