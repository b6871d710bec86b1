/*
 * Turns an expression tree into formula text as it reads from a position, and sets up the
 * conventions that steer this. The text is appended to one string: print() writes operators and
 * their parentheses, print_leaf() writes what has no operator, and names and references go through
 * function pointers in the conventions. Whether a piece needs parentheses may only show once it is
 * written, so the code keeps the offset where it begins and inserts them there. The shared default
 * conventions are made by parse_util_init() and last until parse_util_shutdown().
 */
#include "core/formula/print.h"

#include "base/text.h"
#include "core/format/format.h"
#include "core/formula/expr.h"
#include "core/formula/function.h"
#include "core/formula/name.h"
#include "core/formula/reference_text.h"
#include "core/sheet/cell.h"
#include "core/sheet/sheet.h"
#include "core/workbook/absent_sheet.h"
#include "core/workbook/workbook.h"

// append_workbook() only counts up, so a writer compares the value from before its work with the
// one after it.
int workbooks_named;

void append_workbook(std::string &out, const char *uri)
{
    out += std::string("[") + uri + "]";
    ++workbooks_named;
}

const char *place_to_write(const Workbook *wb, const ParsePos *pp, const QdlExprConventions *convs)
{
    return wb == pp->wb && convs->output_place ? convs->output_place->c_str() : workbook_get_uri(wb);
}

// ---- Names

// The scope of a name in another workbook, which needn't be open.
static void append_outside_scope(std::string &out, const ParsePos &scope, const ParsePos *pp,
                                 const QdlExprConventions *convs)
{
    // A scope without an open workbook must have a sheet, for the URI is then asked of that.
    append_workbook(out, scope.wb ? place_to_write(scope.wb, pp, convs) : absent_sheet_uri(scope.sheet));
    if (scope.sheet && !scope.sheet->name_quoted.empty())
        out += scope.sheet->name_quoted + convs->output_sheet_sep;
}

static void name_as_string(std::string &out, const QdlExpr *expr, const ParsePos *pp, const QdlExprConventions *convs)
{
    const auto &[nexpr, sheet_scope, workbook_scope] = expr->name;
    // For an inactive name the reference error takes the place of the whole text, scope included.
    if (!nexpr->active) {
        out += value_error_name(ERROR_REF, convs->output_translated);
        return;
    }
    // A sheet written in the formula comes first. Otherwise the name's own sheet is added only
    // when the text stands on another one.
    const Sheet *sheet = sheet_scope                                  ? sheet_scope
                         : pp->sheet && nexpr->pos.sheet != pp->sheet ? nexpr->pos.sheet
                                                                      : nullptr;
    // Its own workbook is named only where a sheet's name of the same text stands before it: files get other places.
    const bool is_workbooks = workbook_scope || !(nexpr->pos.sheet || nexpr->is_placeholder);
    // The lookup runs as for a reader of the bare text. If a sheet and its workbook both have a
    // "Rate", the bare word on that sheet finds the sheet's, so the workbook's gets "[uri]" in
    // front.
    const ParsePos looked_up = {pp->eval, sheet_scope ? sheet_scope : pp->sheet, pp->wb};
    if (nexpr->pos.wb != pp->wb || (is_workbooks && expr_name_lookup(&looked_up, nexpr->name.c_str()) != nexpr))
        append_outside_scope(out, nexpr->pos, pp, convs);
    else if (IS_SHEET(sheet))
        out += sheet->name_quoted + convs->output_sheet_sep;
    out += nexpr->name.c_str();
}

// ---- Conventions

QdlExprConventions *qdl_expr_conventions_new()
{
    auto *convs = new QdlExprConventions;
    convs->output_name = name_as_string;
    convs->output_cellref = cellref_as_string;
    convs->output_rangeref = rangeref_as_string;
    return convs;
}

void qdl_expr_conventions_free(QdlExprConventions *convs)
{
    delete convs;
}

// Has to run before the default conventions are used, as parse() in range_text.cpp does.
void parse_util_init()
{
    QdlExprConventions *convs = qdl_expr_conventions_new();
    convs->range_sep_colon = true;
    convs->sheet_sep_exclamation = true;
    convs->dots_in_names = true;
    convs->ref_parser = rangeref_parse;
    qdl_expr_conventions_default = convs;
}

void parse_util_shutdown()
{
    qdl_expr_conventions_free(qdl_expr_conventions_default);
    qdl_expr_conventions_default = nullptr;
}

// ---- Trees
//
// `outer` is how strongly what stands around a node binds: an operator that binds no more strongly gets parentheses.

static void print(std::string &out, const QdlExpr *expr, const ParsePos *pp, int outer,
                  const QdlExprConventions *convs);

static void print_list(std::string &out, std::span<QdlExpr *const> list, const ParsePos *pp,
                       const QdlExprConventions *convs)
{
    out += '(';
    for (size_t i = 0; i < list.size(); ++i) {
        if (i && convs->output_argument_sep.empty())
            out += format_get_arg_sep();
        else if (i)
            out += convs->output_argument_sep;
        // Parentheses and separators already set an argument apart, so it starts with strength 0.
        print(out, list[i], pp, 0, convs);
    }
    out += ')';
}

static void print_constant(std::string &out, const Value *v, const ParsePos *pp, int outer,
                           const QdlExprConventions *convs)
{
    if (v->type == VALUE_STRING)
        return qdl_strescape(out, v->v_str->str);
    if (v->type == VALUE_CELLRANGE)
        return convs->output_rangeref(out, convs, &v->v_range, pp);
    const size_t start = out.size();
    // This may round. The loop below then tries 16 digits, and 17, which tell any two doubles
    // apart: 0.1+0.2 comes out as 0.3 with 16, which reads back as another number, and as
    // 0.30000000000000004 with 17.
    value_get_as_gstring(v, out, convs);
    // Who edits a formula keeps its numbers. (In files they are exact already.)
    if (v->type == VALUE_FLOAT && !convs->decimal_sep_dot)
        for (int digits = 16; digits <= 17 && strtod(out.c_str() + start, nullptr) != v->v_float; ++digits)
            out.replace(start, std::string::npos, text_printf("%.*g", digits, v->v_float));
    const bool has_sign = out.size() > start && (out[start] == '-' || out[start] == '+');
    // The limit is the strength that a minus sign hands to its own operand, so the constant -2
    // under a minus sign becomes "-(-2)".
    const QdlExprOperator &sign = expr_operator(QDL_EXPR_OP_UNARY_NEG);
    if (has_sign && outer >= sign.precedence - sign.left_associative) { // it would be read as a part of the number
        out.insert(start, "(");
        out += ')';
    }
}

// Every cell of an array formula shows the whole formula.
static void print_array(std::string &out, const QdlExpr *expr, const ParsePos *pp, const QdlExprConventions *convs)
{
    const auto &[corner_expr, x, y, cols, rows] = expr->array;
    if (x == 0 && y == 0)
        return print(out, corner_expr, pp, 0, convs);
    const Cell *corner = IS_SHEET(pp->sheet) ? expr_array_corner(expr, pp->sheet, &pp->eval) : nullptr;
    if (!corner) {
        out += "<ERROR>";
        return;
    }
    // Relative references count from the corner; seen from the cell itself they would come out
    // shifted.
    ParsePos at_corner = *pp;
    at_corner.eval = corner->pos;
    print(out, corner->base.expression->array.corner_expr, &at_corner, 0, convs);
}

static void print_leaf(std::string &out, const QdlExpr *expr, const ParsePos *pp, int outer,
                       const QdlExprConventions *convs)
{
    switch (expr->oper) {
    case QDL_EXPR_OP_FUNCALL:
        out += qdl_func_get_name(expr->call.func);
        return print_list(out, qdl_expr_children(expr), pp, convs);
    case QDL_EXPR_OP_SET:
        return print_list(out, qdl_expr_children(expr), pp, convs);
    case QDL_EXPR_OP_NAME:
        return convs->output_name(out, expr, pp, convs);
    case QDL_EXPR_OP_CELLREF:
        return convs->output_cellref(out, convs, &expr->ref, pp, false);
    case QDL_EXPR_OP_CONSTANT:
        return print_constant(out, expr->constant, pp, outer, convs);
    case QDL_EXPR_OP_ARRAY:
        return print_array(out, expr, pp, convs);
    default:
        out += "<ERROR>";
    }
}

// First operands are followed in a loop and not by recursion, so a long sum whose tree leans to
// the left needs little stack. Right operands and arguments do call print() again.
static void print(std::string &out, const QdlExpr *expr, const ParsePos *pp, int outer, const QdlExprConventions *convs)
{
    struct Open {
        const QdlExpr *node;
        bool parens;
        size_t operand; // where the text of its first operand begins
    };
    std::vector<Open> open; // operators, of which each is the first operand of the one before
    while (expr_op_is_binary(expr->oper) || expr_op_is_unary(expr->oper)) {
        const QdlExprOperator &op = expr_operator(expr->oper);
        const bool parens = outer >= op.precedence;
        if (parens)
            out += '(';
        if (op.prefix)
            out += op.text;
        open.push_back({expr, parens, out.size()});
        // For an operator of strength 5 that is only left-associative, the left operand gets 4 and
        // the right one 5. An equal operator is thus bare on the left, "a-b-c", but not on the
        // right, "a-(b-c)".
        outer = op.precedence - op.left_associative;
        expr = qdl_expr_children(expr)[0];
    }
    print_leaf(out, expr, pp, outer, convs);
    // On the way back, from the innermost operator outwards, each one adds its sign, its right
    // operand and its closing parenthesis.
    for (; !open.empty(); open.pop_back()) {
        const auto [node, parens, operand] = open.back();
        const QdlExprOperator &op = expr_operator(node->oper);
        // The text is looked at, not the node, since the sign may come from deeper down. Inserting
        // here leaves the other offsets right: operators still open begin their operands at this
        // place or before it.
        if (node->oper == QDL_EXPR_OP_EXP && (out[operand] == '-' || out[operand] == '+')) {
            out.insert(operand, "(");
            out += ')';
        }
        if (!op.prefix)
            out += op.text;
        if (expr_op_is_binary(node->oper))
            print(out, node->binary.right, pp, op.precedence - op.right_associative, convs);
        if (parens)
            out += ')';
    }
}

void qdl_expr_as_gstring(std::string &target, const QdlExpr *expr, const ParsePos *pp, const QdlExprConventions *convs)
{
    g_return_if_fail(expr != nullptr);
    g_return_if_fail(pp != nullptr);
    print(target, expr, pp, 0, convs);
}

std::string qdl_expr_as_string(const QdlExpr *expr, const ParsePos *pp, const QdlExprConventions *convs)
{
    std::string text;
    qdl_expr_as_gstring(text, expr, pp, convs);
    return text;
}
