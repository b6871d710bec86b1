/*
 * Checks the content of a cell against the rule in its style and has the person asked when it
 * breaks the rule. validation_eval() brings the cell up to date and hands it to check(), which
 * goes by the type of the rule to a list search, a custom condition or a comparison with limits.
 * Limits may be formulas, so a comparison is built as an expression and evaluated at the cell.
 * Each step returns a message or nothing, and the first message ends the check. The other
 * functions manage the reference count of rules and turn limits and list entries into text and
 * back.
 */
#include "core/style/validation.h"

#include "base/text.h"
#include "core/format/recognise.h"
#include "core/formula/eval.h"
#include "core/formula/expr.h"
#include "core/formula/print.h"
#include "core/formula/recalc.h"
#include "core/formula/value_area.h"
#include "core/numeric/special.h"
#include "core/sheet/cell.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/sheet.h"
#include "core/style/sheet_style.h"
#include "core/style/style.h"
#include "core/value/cell_name.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_control.h"

#include <glib/gi18n-lib.h>

#include <cmath>
#include <cstring>
#include <optional>

Validation *validation_new(ValidationStyle style, ValidationType type, ValidationOp op, const char *title,
                           const char *msg, QdlExpr *expr0, QdlExpr *expr1, bool allow_blank, bool use_dropdown)
{
    if (type == VALIDATION_TYPE_CUSTOM && op != VALIDATION_OP_NONE) {
        g_warning("VALIDATION_TYPE_CUSTOM needs to go with VALIDATION_OP_NONE.  Fixing.");
        op = VALIDATION_OP_NONE;
    }
    // The new rule starts with one reference, which belongs to the caller and goes back through
    // validation_unref().
    return new Validation{1,  SharedText(title), SharedText(msg), {OwnedExpr(expr0), OwnedExpr(expr1)}, style, type,
                          op, allow_blank,       use_dropdown};
}

Validation *validation_ref(Validation *v)
{
    g_return_val_if_fail(v != nullptr, nullptr);
    ++v->ref_count;
    return v;
}

void validation_unref(Validation *v)
{
    g_return_if_fail(v != nullptr);
    if (--v->ref_count == 0)
        delete v;
}

bool validation_equal(const Validation *a, const Validation *b)
{
    // A missing text and an empty one count as the same.
    const auto says = [](const SharedText &text) { return std::string_view(text ? text.c_str() : ""); };
    const auto alike = [](const OwnedExpr &x, const OwnedExpr &y) {
        return x && y ? qdl_expr_equal(x.get(), y.get()) : !x && !y;
    };
    return a->style == b->style && a->type == b->type && a->op == b->op && a->allow_blank == b->allow_blank &&
           a->use_dropdown == b->use_dropdown && says(a->title) == says(b->title) && says(a->msg) == says(b->msg) &&
           alike(a->expr[0], b->expr[0]) && alike(a->expr[1], b->expr[1]);
}

// ---- Limits

static bool is_day_or_time(ValidationType type)
{
    return type == VALIDATION_TYPE_AS_DATE || type == VALIDATION_TYPE_AS_TIME;
}

QdlExpr *validation_limit_typed(ValidationType type, const char *text, const ParsePos *pp)
{
    // Null also comes back for types without limits, so the caller can go on to read the text as
    // an expression.
    if (!validation_has_operator(type))
        return nullptr;
    OwnedValue value(format_match_number(text, nullptr, workbook_date_conv(pp->wb)));
    if (!value || value->type == VALUE_BOOLEAN)
        return nullptr;
    // A recognised format must suit the type in both directions: a fraction is no limit for days,
    // and a day is none for plain numbers. A number without a format passes for each type that has
    // limits.
    if (value->fmt && style_format_is_date_or_time(value->fmt) != is_day_or_time(type)) // "1/2" is a half
        return nullptr;
    // The constant carries no format, because validation_limit_as_text() chooses one by the type
    // of the rule.
    value_set_fmt(value.get(), nullptr);
    return qdl_expr_new_constant(value.release());
}

std::string validation_limit_as_text(ValidationType type, const QdlExpr *limit, const ParsePos *pp)
{
    const Value *number = is_day_or_time(type) ? qdl_expr_get_constant(limit) : nullptr;
    if (!number || (number->type != VALUE_INTEGER && number->type != VALUE_FLOAT))
        return qdl_expr_as_string(limit, pp, qdl_expr_conventions_default);
    StyleFormat *format = type == VALIDATION_TYPE_AS_DATE ? style_format_default_date() : style_format_default_time();
    // The format goes on a copy, as the number still belongs to the expression of the limit.
    const OwnedValue shown(value_dup(number));
    value_set_fmt(shown.get(), format);
    return number_get_entered_text(shown.get(), format, workbook_date_conv(pp->wb));
}

// ---- Checking a cell. Each step gives the message for the person, or none when the content is fine.

using Fault = std::optional<std::string>;

// Whoever copies rows into next month's workbook and closes the old one types on: a rule that reads cells which aren't there,
// or whose workbook isn't open, refuses nothing.
static bool reads_missing_cells(const Value *result)
{
    return value_error_classify(result) == ERROR_REF;
}

// The position is that of the cell, so relative references in the condition are read from there.
static bool holds(const QdlExpr *condition, Cell *cell)
{
    EvalPos ep;
    eval_pos_init_cell(&ep, cell);
    const OwnedValue result(qdl_expr_eval(condition, &ep, QDL_EXPR_EVAL_SCALAR));
    return reads_missing_cells(result.get()) || value_get_as_bool(result.get(), nullptr);
}

static Fault is_not_true(const std::string &condition)
{
    return text_printf(_("%s is not true."), condition.c_str());
}

static Fault test(const QdlExpr *condition, Cell *cell)
{
    if (holds(condition, cell))
        return {};
    ParsePos pp;
    parse_pos_init_cell(&pp, cell);
    return is_not_true(qdl_expr_as_string(condition, &pp, qdl_expr_conventions_default));
}

static Fault test_bound(ValidationType type, const Value *value, QdlExprOp op, const OwnedExpr &bound, Cell *cell)
{
    // The value becomes a constant at the left of the operator: 5 with a lower limit of 10 is
    // tested as 5 >= 10. The new expression takes over its operands, hence the extra references,
    // while `number` and `bound` are still needed for the message.
    const OwnedExpr number(qdl_expr_new_constant(value_dup(value))),
        condition(qdl_expr_new_binary(qdl_expr_ref(number.get()), op, qdl_expr_ref(bound.get())));
    if (!is_day_or_time(type))
        return test(condition.get(), cell);
    if (holds(condition.get(), cell))
        return {};
    // Printed as an expression, a day would be a bare number. So both sides are turned into text
    // one by one and joined with the operator.
    ParsePos pp;
    parse_pos_init_cell(&pp, cell);
    return is_not_true(validation_limit_as_text(type, number.get(), &pp) + expr_operator(op).text +
                       validation_limit_as_text(type, bound.get(), &pp));
}

static Fault compare(const Validation &v, const Value *value, Cell *cell)
{
    // The index is the ValidationOp, so the order must be that of the enum. VALIDATION_OP_NONE is
    // -1 and has to be turned away before the lookup.
    static constexpr QdlExprOp tests[] = {
        QDL_EXPR_OP_GTE, // between, with a second test for the other bound
        QDL_EXPR_OP_LT,  // not between, the same
        QDL_EXPR_OP_EQUAL, QDL_EXPR_OP_NOT_EQUAL, QDL_EXPR_OP_GT, QDL_EXPR_OP_LT, QDL_EXPR_OP_GTE, QDL_EXPR_OP_LTE,
    };
    if (v.op < VALIDATION_OP_BETWEEN || v.op > VALIDATION_OP_LTE) {
        g_warning("Invalid validation operator %d", v.op);
        return {};
    }
    if (!v.expr[0])
        return {};
    const Fault first = test_bound(v.type, value, tests[v.op], v.expr[0], cell);
    // "Between" is decided once the first test fails, "not between" once it succeeds, and the
    // other operators need no second test. With limits 10 and 20, the value 25 passes 25 >= 10 and
    // then fails 25 <= 20. For "not between", 25 fails 25 < 10 but is saved by 25 > 20, while 15
    // fails both and gets the message of the second test.
    if (v.op == VALIDATION_OP_BETWEEN ? first.has_value() : v.op != VALIDATION_OP_NOT_BETWEEN || !first)
        return first;
    g_return_val_if_fail(v.expr[1] != nullptr, Fault());
    return test_bound(v.type, value, v.op == VALIDATION_OP_BETWEEN ? QDL_EXPR_OP_LTE : QDL_EXPR_OP_GT, v.expr[1], cell);
}

static Fault check_number(const Validation &v, Cell *cell)
{
    const char *text = value_peek_string(cell->value);
    if (cell->value->type == VALUE_ERROR)
        return text_printf(_("'%s' is an error"), text);
    // A text that reads as a number is checked as that number. The cell itself keeps its text.
    OwnedValue number(cell->value->type == VALUE_STRING
                          ? format_match_number(text, nullptr, workbook_date_conv(cell->base.sheet->workbook))
                          : value_dup(cell->value));
    if (!number)
        return text_printf(v.type == VALIDATION_TYPE_AS_DATE   ? _("'%s' is not a valid date")
                           : v.type == VALIDATION_TYPE_AS_TIME ? _("'%s' is not a valid time")
                                                               : _("'%s' is not a number"),
                           text);
    if (v.type == VALIDATION_TYPE_AS_INT && number->type == VALUE_FLOAT) {
        const double x = value_get_as_float(number.get());
        // Tiny rounding errors of a calculation are forgiven: 3.00000000000001 passes and 2.5
        // doesn't. Written as a negated "less than", the test also refuses a NaN, for which any
        // such comparison is false.
        if (!(std::fabs(x - quadrel_fake_round(x)) < 1e-10))
            return text_printf(_("'%s' is not an integer"), text);
    }
    return compare(v, number.get(), cell);
}

// The first value of the list that equals the wanted one.
static OwnedValue find_entry(const Value *list, const EvalPos &ep, const Value *wanted, bool case_sensitive)
{
    // The walk takes a plain function pointer, so the lambda can't capture anything and gets the
    // wanted value and the case flag through `data`. It only reads them, which makes the
    // const_cast harmless.
    const std::pair want(wanted, case_sensitive);
    static constexpr ValueAreaFunc equals = [](const Value *element, const EvalPos *, int, int, void *data) {
        const auto &[value, sensitive] = *static_cast<const std::pair<const Value *, bool> *>(data);
        const bool found = element && value_compare(element, value, sensitive) == VALUE_COMPARE_EQUAL;
        return found ? value_dup(element) : nullptr;
    };
    return OwnedValue(value_area_foreach(list, &ep, CELL_WALK_SKIP_EMPTY, equals,
                                         const_cast<std::pair<const Value *, bool> *>(&want)));
}

// The value must be among those that the first expression gives.
static Fault find_in_list(const Validation &v, Cell *cell)
{
    if (!v.expr[0])
        return {};
    EvalPos ep;
    eval_pos_init_cell(&ep, cell);
    // An area has to be allowed here, as the list is often a range of cells and all its values are
    // to be searched.
    const OwnedValue list(qdl_expr_eval(v.expr[0].get(), &ep, QDL_EXPR_EVAL_ALLOW_AREA));
    if (reads_missing_cells(list.get()) || value_error_classify(list.get()) == ERROR_NAME) // somebody removed its name
        return {};
    // Case doesn't matter for what is allowed: "COD" passes when the list has "Cod".
    if (find_entry(list.get(), ep, cell->value, false))
        return {};
    return text_printf(_("'%s' is not in the list of allowed values"), value_peek_string(cell->value));
}

// `cell` may be null.
static Fault check(const Validation &v, const CellPos &pos, Cell *cell)
{
    // Blanks are decided before the type is looked at, so even a rule that allows any content can
    // refuse an empty cell. The functions below can thus rely on a cell with a value.
    if (cell_is_empty(cell)) {
        if (v.allow_blank)
            return {};
        return text_printf(_("Cell %s is not permitted to be blank"), cellpos_as_string(&pos));
    }
    switch (v.type) {
    case VALIDATION_TYPE_ANY:
        return {};
    case VALIDATION_TYPE_IN_LIST:
        return find_in_list(v, cell);
    case VALIDATION_TYPE_AS_INT:
    case VALIDATION_TYPE_AS_NUMBER:
    case VALIDATION_TYPE_AS_DATE:
    case VALIDATION_TYPE_AS_TIME:
        return check_number(v, cell);
    case VALIDATION_TYPE_TEXT_LENGTH: {
        // Characters are counted, not bytes: "für" has length 3, though it takes 4 bytes in UTF-8.
        const OwnedValue length(value_new_int(int(g_utf8_strlen(value_peek_string(cell->value), -1))));
        return compare(v, length.get(), cell);
    }
    case VALIDATION_TYPE_CUSTOM:
        return v.expr[0] ? test(v.expr[0].get(), cell) : Fault();
    }
    g_return_val_if_reached(Fault());
}

std::string validation_listed_text(Sheet *sheet, const CellPos &pos, const std::string &typed)
{
    const QdlStyle *style = sheet_style_get(sheet, pos.col, pos.row);
    const Validation *v = mstyle_get_validation(style);
    if (!v || v->type != VALIDATION_TYPE_IN_LIST || !v->expr[0] || typed.empty())
        return typed;
    EvalPos ep;
    eval_pos_init(&ep, sheet, &pos);
    const OwnedValue list(qdl_expr_eval(v->expr[0].get(), &ep, QDL_EXPR_EVAL_ALLOW_AREA)),
        wanted(value_new_string(typed.c_str()));
    // An entry with the same case goes first. If a list has both "Cod" and "cod", a typed "cod"
    // stays as it is instead of becoming the earlier "Cod".
    OwnedValue entry = find_entry(list.get(), ep, wanted.get(), true);
    if (!entry)
        entry = find_entry(list.get(), ep, wanted.get(), false);
    return entry ? text_get_entered_text(value_peek_string(entry.get()), mstyle_get_format(style),
                                         workbook_date_conv(sheet->workbook))
                 : typed;
}

ValidationStatus validation_eval(WorkbookControl *wbc, const QdlStyle *style, Sheet *sheet, const CellPos *pos,
                                 bool *showed_dialog)
{
    const Validation *v = mstyle_get_validation(style);
    if (!v || v->style == VALIDATION_STYLE_NONE)
        return VALIDATION_STATUS_VALID;
    // There may be no cell at all at this position; check() treats that as blank.
    Cell *cell = sheet_cell_get(sheet, pos->col, pos->row);
    // check() reads the stored value, so a formula has to be calculated before.
    if (cell)
        cell_bring_up_to_date(cell);
    const Fault fault = check(*v, *pos, cell);
    if (!fault)
        return VALIDATION_STATUS_VALID;

    const auto or_else = [](const SharedText &own, const char *otherwise) {
        return own && *own.c_str() ? own.c_str() : otherwise;
    };
    // This is only ever set to true, so the caller has to start it with false. It may be null.
    if (showed_dialog)
        *showed_dialog = true;
    // A text of the rule's own replaces the one that was found by the check, and an empty text
    // counts as none.
    return wb_control_validation_msg(wbc, v->style, or_else(v->title, _("Quadrel: Validation")),
                                     or_else(v->msg, fault->c_str()));
}
