#include "core/formula/name.h"

#include "core/base/text.h"
#include "core/formula/dependent.h"
#include "core/formula/relocate.h"
#include "core/sheet/sheet.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

using NameTable = std::unordered_map<std::string, QdlNamedExpr *>;

// ---- Scopes

static QdlNamedExprCollection *&collection_of(Sheet *sheet, Workbook *wb)
{
    return sheet ? sheet->names : wb->names;
}

static QdlNamedExprCollection *&collection_of(const QdlNamedExpr *nexpr)
{
    return collection_of(nexpr->pos.sheet, nexpr->pos.wb);
}

static QdlNamedExpr *find(const NameTable &table, const char *name)
{
    const auto found = table.find(name);
    return found == table.end() ? nullptr : found->second;
}

static QdlNamedExpr *find(const QdlNamedExprCollection *names, const char *name)
{
    if (!names)
        return nullptr;
    QdlNamedExpr *defined = find(names->names, name);
    return defined ? defined : find(names->placeholders, name);
}

static std::string already_defined(const char *name, const Sheet *sheet)
{
    return text_printf(sheet ? _("'%s' is already defined in sheet") : _("'%s' is already defined in workbook"), name);
}

// Puts a name into its scope's table, or takes it out; the reference that goes with the place is the caller's affair.
static void enter(QdlNamedExpr *nexpr)
{
    QdlNamedExprCollection *&names = collection_of(nexpr);
    if (!names)
        names = new QdlNamedExprCollection;
    (nexpr->is_placeholder ? names->placeholders : names->names)[nexpr->name.c_str()] = nexpr;
}

static void take_out(QdlNamedExpr *nexpr)
{
    QdlNamedExprCollection *names = collection_of(nexpr);
    (nexpr->is_placeholder ? names->placeholders : names->names).erase(nexpr->name.c_str());
}

// ---- Changing the expression

// Each sheet that the name's expression refers to knows the name.
static void tell_sheets(QdlNamedExpr *nexpr, void (*tell)(QdlDepContainer *deps, QdlNamedExpr *nexpr))
{
    if (nexpr->expr)
        for (const Sheet *sheet : qdl_expr_referenced_sheets(nexpr->expr))
            if (sheet->deps)
                tell(sheet->deps, nexpr);
}

// Whoever uses the name reads what its expression reads, so the users are unlinked while it changes.
static void change(QdlNamedExpr *nexpr, QdlExpr *expr, bool active)
{
    const std::vector<Dependent *> users(nexpr->dependents.begin(), nexpr->dependents.end());
    for (Dependent *dep : users)
        if (dependent_is_linked(dep))
            dependent_unlink(dep);
    tell_sheets(nexpr, qdl_dep_container_remove_name);
    const OwnedExpr old(std::exchange(nexpr->expr, expr));
    nexpr->active = active;
    tell_sheets(nexpr, qdl_dep_container_add_name);
    dependents_link(users, nullptr);
}

void expr_name_set_expr(QdlNamedExpr *nexpr, QdlExpr *expr)
{
    OwnedExpr given(expr);
    g_return_if_fail(nexpr != nullptr);
    if (expr != nexpr->expr)
        change(nexpr, given.release(), nexpr->active);
}

// What every name goes through that leaves its scope for good.
static void retire(QdlNamedExpr *nexpr)
{
    g_return_if_fail(nexpr->active);
    change(nexpr, nullptr, false);
    expr_name_unref(nexpr);
}

// ---- Life

// Formulas that use an undefined name hold a placeholder of the workbook. One that only a sheet's formulas use may become
// that sheet's name; otherwise they would get its value only when the file is opened again.
static QdlNamedExpr *placeholder_used_on(const Sheet *sheet, const char *name)
{
    const QdlNamedExprCollection *names = sheet->workbook->names;
    QdlNamedExpr *nexpr = names ? find(names->placeholders, name) : nullptr;
    const auto is_here = [&](const Dependent *dep) { return dep->sheet == sheet; };
    return nexpr && !nexpr->dependents.empty() && std::ranges::all_of(nexpr->dependents, is_here) ? nexpr : nullptr;
}

QdlNamedExpr *expr_name_add(const ParsePos *pp, const char *name, QdlExpr *expr, std::string *error_text,
                            bool link_to_container)
{
    OwnedExpr given(expr);
    g_return_val_if_fail(pp != nullptr, nullptr);
    g_return_val_if_fail(pp->sheet != nullptr || pp->wb != nullptr, nullptr);
    g_return_val_if_fail(name != nullptr, nullptr);
    auto refuse = [&](std::string reason) -> QdlNamedExpr * {
        if (error_text)
            *error_text = std::move(reason);
        return nullptr;
    };
    if (expr && expr_name_check_for_loop(name, expr))
        return refuse(text_printf(_("'%s' has a circular reference"), name));

    QdlNamedExprCollection *names = collection_of(pp->sheet, pp->wb);
    if (names && find(names->names, name))
        return refuse(already_defined(name, pp->sheet));
    QdlNamedExpr *nexpr = names ? find(names->placeholders, name) : nullptr;
    if (!nexpr && expr && pp->sheet)
        nexpr = placeholder_used_on(pp->sheet, name);
    if (nexpr) {
        if (!expr)
            return nexpr;
        // The formulas that use the placeholder hold this very record, and now they get its value.
        take_out(nexpr);
        nexpr->is_placeholder = false;
        link_to_container = true;
    } else {
        nexpr = new QdlNamedExpr;
        nexpr->name = SharedText(name);
        nexpr->is_placeholder = !expr;
    }
    parse_pos_init(&nexpr->pos, pp->wb, pp->sheet, pp->eval.col, pp->eval.row);
    if (!given)
        given.reset(qdl_expr_new_constant(value_new_error_NAME(nullptr)));
    change(nexpr, given.release(), link_to_container);
    if (link_to_container)
        enter(nexpr);
    return nexpr;
}

QdlNamedExpr *expr_name_lookup(const ParsePos *pp, const char *name)
{
    g_return_val_if_fail(name != nullptr, nullptr);
    if (IS_SHEET(pp->sheet))
        if (QdlNamedExpr *local = find(pp->sheet->names, name))
            return local;
    const Workbook *wb = IS_SHEET(pp->sheet) ? pp->sheet->workbook : pp->wb;
    return wb ? find(wb->names, name) : nullptr;
}

QdlNamedExpr *expr_name_ref(QdlNamedExpr *nexpr)
{
    g_return_val_if_fail(nexpr != nullptr, nullptr);
    ++nexpr->ref_count;
    return nexpr;
}

void expr_name_unref(QdlNamedExpr *nexpr)
{
    g_return_if_fail(nexpr != nullptr);
    if (--nexpr->ref_count > 0)
        return;
    g_return_if_fail(!nexpr->active);
    expr_name_set_expr(nexpr, nullptr);
    delete nexpr;
}

void expr_name_remove(QdlNamedExpr *nexpr)
{
    g_return_if_fail(nexpr != nullptr);
    g_return_if_fail(nexpr->pos.sheet != nullptr || nexpr->pos.wb != nullptr);
    g_return_if_fail(nexpr->active);
    const QdlNamedExprCollection *scope = collection_of(nexpr);
    g_return_if_fail(scope != nullptr);
    take_out(nexpr);
    retire(nexpr);
}

void qdl_named_expr_collection_free(QdlNamedExprCollection *collection)
{
    if (!collection)
        return;
    for (NameTable *table : {&collection->names, &collection->placeholders})
        for (const auto &[name, nexpr] : std::exchange(*table, {}))
            retire(nexpr);
    delete collection;
}

std::optional<std::string> expr_name_set_scope(QdlNamedExpr *nexpr, Sheet *sheet)
{
    g_return_val_if_fail(nexpr != nullptr, std::nullopt);
    g_return_val_if_fail(nexpr->pos.sheet != nullptr || nexpr->pos.wb != nullptr, std::nullopt);
    g_return_val_if_fail(nexpr->active, std::nullopt);
    const QdlNamedExprCollection *scope = collection_of(nexpr);
    g_return_val_if_fail(scope != nullptr, std::nullopt);
    if (find(collection_of(sheet, nexpr->pos.wb), nexpr->name.c_str()))
        return already_defined(nexpr->name.c_str(), sheet);
    take_out(nexpr);
    nexpr->pos.sheet = sheet;
    enter(nexpr);
    return std::nullopt;
}

void expr_name_downgrade_to_placeholder(QdlNamedExpr *nexpr)
{
    g_return_if_fail(nexpr != nullptr);
    g_return_if_fail(nexpr->pos.sheet != nullptr || nexpr->pos.wb != nullptr);
    g_return_if_fail(nexpr->active);
    g_return_if_fail(!nexpr->is_placeholder);
    const QdlNamedExprCollection *scope = collection_of(nexpr);
    g_return_if_fail(scope != nullptr);
    take_out(nexpr);
    nexpr->is_placeholder = true;
    expr_name_set_expr(nexpr, qdl_expr_new_constant(value_new_error_NAME(nullptr)));
    enter(nexpr);
}

void expr_name_add_dep(QdlNamedExpr *nexpr, Dependent *dep)
{
    nexpr->dependents.insert(dep);
}

void expr_name_remove_dep(QdlNamedExpr *nexpr, Dependent *dep)
{
    nexpr->dependents.erase(dep);
}

// ---- Questions

Value *expr_name_eval(const QdlNamedExpr *nexpr, const EvalPos *pos, QdlExprEvalFlags flags)
{
    g_return_val_if_fail(pos, nullptr);
    if (!nexpr)
        return value_new_error_NAME(pos);
    if (!nexpr->expr)
        return value_new_error_REF(pos);
    return qdl_expr_eval(nexpr->expr, pos, flags);
}

std::string expr_name_as_string(const QdlNamedExpr *nexpr, const ParsePos *pp, const QdlExprConventions *convs)
{
    return nexpr->expr ? qdl_expr_as_string(nexpr->expr, pp ? pp : &nexpr->pos, convs) : std::string();
}

bool expr_name_is_placeholder(const QdlNamedExpr *nexpr)
{
    g_return_val_if_fail(nexpr != nullptr, false);
    return nexpr->expr && qdl_expr_is_err(nexpr->expr, ERROR_NAME);
}

bool expr_name_check_for_loop(const char *name, const QdlExpr *expr)
{
    g_return_val_if_fail(expr != nullptr, true);
    std::unordered_set<const QdlNamedExpr *> met;
    std::vector<const QdlExpr *> open = {expr};
    while (!open.empty()) {
        const QdlExpr *next = open.back();
        open.pop_back();
        const bool found = qdl_expr_find(next, [&](const QdlExpr *node) {
            if (node->oper != QDL_EXPR_OP_NAME || !met.insert(node->name.named_expr).second)
                return false;
            const QdlNamedExpr *nexpr = node->name.named_expr;
            if (!strcmp(nexpr->name.c_str(), name))
                return true;
            g_return_val_if_fail(nexpr->expr != nullptr, true);
            open.push_back(nexpr->expr);
            return false;
        });
        if (found)
            return true;
    }
    return false;
}

int expr_name_cmp_by_name(const QdlNamedExpr *a, const QdlNamedExpr *b)
{
    const Sheet *first = a->pos.sheet, *second = b->pos.sheet;
    if (first != second) {
        if (!first || !second)
            return first ? -1 : 1;
        if (int order = g_utf8_collate(first->name_case_insensitive.c_str(), second->name_case_insensitive.c_str()))
            return order;
    }
    return qdl_utf8_collate_casefold(a->name.c_str(), b->name.c_str());
}

std::vector<QdlNamedExpr *> sheet_names_get_available(const Sheet *sheet)
{
    g_return_val_if_fail(IS_SHEET(sheet), std::vector<QdlNamedExpr *>());
    std::vector<QdlNamedExpr *> available;
    for (const QdlNamedExprCollection *names : {sheet->names, sheet->workbook->names})
        if (names)
            for (const auto &[name, nexpr] : names->names)
                if (!nexpr->hidden)
                    available.push_back(nexpr);
    return available;
}

// Whether an expression is one range with "$" everywhere that covers exactly these cells of the sheet.
static bool covers_exactly(const QdlExpr *expr, const Sheet *sheet, const Range &range)
{
    RangeRef ref;
    if (expr->oper == QDL_EXPR_OP_CELLREF)
        ref = {expr->ref, expr->ref};
    else if (expr->oper == QDL_EXPR_OP_CONSTANT && expr->constant->type == VALUE_CELLRANGE)
        ref = expr->constant->v_range;
    else
        return false;
    for (const CellRef *corner : {&ref.a, &ref.b})
        if (corner->col_relative || corner->row_relative || (corner->sheet && corner->sheet != sheet))
            return false;
    Range covered = {{ref.a.col, ref.a.row}, {ref.b.col, ref.b.row}};
    return *range_normalize(&covered) == range;
}

const char *sheet_names_check(const Sheet *sheet, const Range *r)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(r != nullptr, nullptr);
    Range wanted = *r;
    range_normalize(&wanted);
    for (const QdlNamedExprCollection *names : {sheet->names, sheet->workbook->names})
        if (names)
            for (const auto &[name, nexpr] : names->names)
                if (!nexpr->hidden && covers_exactly(nexpr->expr, sheet, wanted))
                    return nexpr->name.c_str();
    return nullptr;
}
