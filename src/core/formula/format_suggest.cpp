#include "core/formula/format_suggest.h"

#include "core/formula/expr.h"
#include "core/formula/function.h"
#include "core/sheet/cell.h"
#include "core/sheet/sheet.h"
#include "core/workbook/workbook.h"

#include <vector>

namespace
{
// What a node suggests: a kind, or the format that a cell below it has.
struct Suggestion {
    QdlFuncFlags kind = {};
    StyleFormat *format = nullptr; // not owned
    bool adds_up_times = false;    // which may come to more than a day

    bool is_informative() const { return format || (kind && kind != QDL_FUNC_AUTO_UNITLESS); }
    bool is_date() const { return format ? style_format_is_date(format) : kind == QDL_FUNC_AUTO_DATE; }
    bool is_time() const
    {
        return format ? style_format_is_date_or_time(format) && !is_date() : kind == QDL_FUNC_AUTO_TIME;
    }
};
} // namespace

static constexpr Suggestion UNKNOWN = {}, UNITLESS = {QDL_FUNC_AUTO_UNITLESS, nullptr};
static constexpr int DEEPEST = 500; // nested deeper than that, a formula suggests nothing

static Suggestion suggest(const QdlExpr *expr, const EvalPos *epos, int depth);

// The format of a cell as far as it says something about a result: how its text is kept and adorned doesn't.
static StyleFormat *telling_format(const Cell *cell)
{
    StyleFormat *format = cell_get_format(cell);
    return format && format->family != FMT_TEXT && format->family != FMT_MARKUP ? format : nullptr;
}

static Suggestion suggest_cell(const QdlExpr *expr, const EvalPos *epos)
{
    const Sheet *sheet = expr->ref.sheet ? expr->ref.sheet : epos->sheet;
    if (!sheet)
        return UNKNOWN;
    CellPos pos;
    cellref_get_abs_pos(&expr->ref, &epos->eval, &pos);
    const Cell *cell = sheet_cell_get(sheet, pos.col, pos.row);
    return cell ? Suggestion{{}, telling_format(cell)} : UNKNOWN;
}

// The text above a column of amounts says nothing about their sum.
static bool is_heading(const Cell *cell)
{
    return cell->value && cell->value->type == VALUE_STRING && style_format_is_general(cell_get_format(cell));
}

static Suggestion suggest_constant(const Value *value, const EvalPos *epos)
{
    Suggestion result;
    switch (value->type) {
    case VALUE_ERROR:
    case VALUE_STRING:
    case VALUE_ARRAY:
        return UNKNOWN;
    case VALUE_CELLRANGE:
        if (epos->sheet)
            workbook_foreach_cell_in_range(epos, value, CELL_WALK_EXISTING | CELL_WALK_SKIP_EMPTY | CELL_WALK_LOOK,
                                           [&](Sheet *, int, int, Cell *cell) -> Value * {
                                               result.format = is_heading(cell) ? nullptr : telling_format(cell);
                                               return result.format ? value_terminate_err : nullptr;
                                           });
        return result;
    default:
        return UNITLESS;
    }
}

// The first argument that tells something decides. A cell in the general format leaves it to the next one.
static Suggestion suggest_call(const QdlExpr *expr, const EvalPos *epos, int depth)
{
    const QdlFuncFlags kind = expr->call.func->flags & QDL_FUNC_AUTO_MASK;
    if (kind != QDL_FUNC_AUTO_FIRST && kind != QDL_FUNC_AUTO_SECOND)
        return {kind, nullptr};
    Suggestion result;
    for (int i = kind == QDL_FUNC_AUTO_SECOND; i < expr->call.argc; ++i) {
        const QdlExpr *arg = expr->call.args[i];
        result = suggest(arg, epos, depth + 1);
        const bool is_general_cell =
            arg->oper == QDL_EXPR_OP_CELLREF && result.format && style_format_is_general(result.format);
        if (result.is_informative() && !is_general_cell)
            break;
    }
    result.adds_up_times = result.is_time() && expr->call.func->name == "sum";
    return result;
}

static Suggestion suggest_leaf(const QdlExpr *expr, const EvalPos *epos, int depth)
{
    switch (expr->oper) {
    case QDL_EXPR_OP_FUNCALL:
        return suggest_call(expr, epos, depth);
    case QDL_EXPR_OP_CONSTANT:
        return suggest_constant(expr->constant, epos);
    case QDL_EXPR_OP_CELLREF:
        return suggest_cell(expr, epos);
    case QDL_EXPR_OP_PERCENTAGE:
        return {QDL_FUNC_AUTO_PERCENT, nullptr};
    default:
        return expr->oper <= QDL_EXPR_OP_NOT_EQUAL ? UNITLESS : UNKNOWN;
    }
}

// "(B1-A1)*24" asks for hours: 8.75, which is no time of day.
static bool counts_units_of_a_day(const QdlExpr *product)
{
    const auto is_count = [](const QdlExpr *factor) {
        const bool is_number = factor->oper == QDL_EXPR_OP_CONSTANT && value_type_is_number(factor->constant->type);
        const double count = is_number ? value_get_as_float(factor->constant) : 0;
        return count == 24 || count == 24 * 60 || count == 24 * 60 * 60;
    };
    return is_count(product->binary.left) || is_count(product->binary.right);
}

static Suggestion suggest(const QdlExpr *expr, const EvalPos *epos, int depth)
{
    if (depth > DEEPEST)
        return UNKNOWN;
    // Long formulas are deep on their left side: go down there first, then up again.
    std::vector<const QdlExpr *> spine;
    for (;;) {
        const QdlExprOp op = expr->oper;
        if (op >= QDL_EXPR_OP_ADD && op <= QDL_EXPR_OP_DIV) {
            spine.push_back(expr);
            expr = expr->binary.left;
        } else if (op == QDL_EXPR_OP_UNARY_NEG || op == QDL_EXPR_OP_UNARY_PLUS) {
            expr = expr->operand;
        } else {
            break;
        }
    }
    Suggestion result = suggest_leaf(expr, epos, depth);
    for (size_t i = spine.size(); i-- > 0;) {
        const QdlExpr *node = spine[i];
        const bool dates = node->oper == QDL_EXPR_OP_SUB && result.is_date();
        if (node->oper != QDL_EXPR_OP_DIV && (!result.is_informative() || dates)) {
            const Suggestion right = suggest(node->binary.right, epos, depth + 1);
            if (!dates)
                result = right;
            else if (right.is_date())
                result = UNITLESS; // a number of days
        }
        if (node->oper == QDL_EXPR_OP_MULT && result.is_time() && counts_units_of_a_day(node))
            result = UNITLESS;
    }
    return result;
}

StyleFormat *auto_style_format_suggest(const QdlExpr *expr, const EvalPos *epos)
{
    g_return_val_if_fail(expr != nullptr, nullptr);
    g_return_val_if_fail(epos != nullptr, nullptr);
    const Suggestion result = suggest(expr, epos, 0);
    if (result.adds_up_times) {
        const bool has_seconds = result.format && result.format->format.find_first_of("sS") != std::string::npos;
        return style_format_new_XL(has_seconds ? "[h]:mm:ss" : "[h]:mm", false);
    }
    if (result.format)
        return style_format_ref(result.format);
    switch (result.kind) {
    case QDL_FUNC_AUTO_MONETARY:
        return style_format_ref(style_format_default_money());
    case QDL_FUNC_AUTO_DATE:
        return style_format_ref(style_format_default_date());
    case QDL_FUNC_AUTO_TIME:
        return style_format_ref(style_format_default_time());
    case QDL_FUNC_AUTO_PERCENT:
        return style_format_ref(style_format_default_percentage());
    default:
        return nullptr;
    }
}
