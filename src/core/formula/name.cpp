/*
 * Keeps the named expressions of sheets and workbooks, finds the one that a text means, and keeps
 * formulas in step when a name is added, moved, replaced or dropped. A record lies in one of two
 * tables of its scope, defined or placeholder, and that place counts as one reference beside those
 * of the nodes that mention it. A new expression goes through change(), which unlinks the users,
 * swaps the tree and links them again. Where a name comes, moves or is downgraded, look_again()
 * then lets formulas search anew by text. Names from a file start as placeholders, so that they
 * can refer to one another in any order.
 */
#include "core/formula/name.h"

#include "base/text.h"
#include "core/formula/dep_container.h"
#include "core/formula/other_leaves.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/formula/relocate.h"
#include "core/sheet/sheet.h"
#include "core/workbook/application.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <map>
#include <unordered_set>

using NameTable = std::unordered_map<std::string, QdlNamedExpr *>;

// ---- Scopes

static QdlNamedExprCollection *&collection_of(Sheet *sheet, Workbook *wb)
{
    // The sheet decides whenever there is one, so a position may carry its workbook as well. The
    // pointer itself is returned by reference, which lets enter() create a missing collection in
    // place.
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

// Of one table of a scope.
static QdlNamedExpr *find(const QdlNamedExprCollection *names, NameTable QdlNamedExprCollection::*table,
                          const char *name)
{
    return names ? find(names->*table, name) : nullptr;
}

// Lookups take the table as a parameter through these. Where both are walked, defined names come
// first, so a placeholder is found only when no defined name fits.
static constexpr auto defined = &QdlNamedExprCollection::names, placeholders = &QdlNamedExprCollection::placeholders;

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

// The flag, the scope and the text choose the table and the key. So this has to run before any of
// them is changed; otherwise the old entry would stay behind and point to a record that now
// belongs elsewhere.
static void take_out(QdlNamedExpr *nexpr)
{
    QdlNamedExprCollection *names = collection_of(nexpr);
    (nexpr->is_placeholder ? names->placeholders : names->names).erase(nexpr->name.c_str());
}

// ---- Changing the expression

// Each sheet that the name's expression refers to knows the name.
static void tell_sheets(QdlNamedExpr *nexpr, void (*tell)(QdlDepContainer *deps, QdlNamedExpr *nexpr))
{
    // Reads the sheets from the expression that the record holds at that moment, so it must be
    // called before the swap to sign off and after it to sign on. A name without an expression
    // concerns no sheet.
    if (nexpr->expr)
        for (Sheet *sheet : qdl_expr_referenced_sheets(nexpr->expr))
            if (QdlDepContainer *deps = sheet_dep_container(sheet))
                tell(deps, nexpr);
}

// Whoever uses the name reads what its expression reads, so the users are unlinked while it changes.
static void change(QdlNamedExpr *nexpr, QdlExpr *expr, bool active)
{
    // The reference to `expr` is taken over. For a sheet's name the tree is first rewritten for
    // its home sheet, so `pos` has to be right before this is called. If the rewrite gives a new
    // tree, the given one is released in its favour.
    if (expr && nexpr->pos.sheet) {
        const QdlExprRewriteInfo info = {.kind = QDL_EXPR_REWRITE_HOME, .home = nexpr->pos.sheet};
        if (QdlExpr *at_home = qdl_expr_rewrite(expr, &info))
            qdl_expr_unref(std::exchange(expr, at_home));
    }
    // A copy, because unlinking a user may take it out of the set that would otherwise be walked.
    // The same list serves to link them again at the end.
    const std::vector<Dependent *> users(nexpr->dependents.begin(), nexpr->dependents.end());
    for (Dependent *dep : users)
        if (dependent_is_linked(dep))
            dependent_unlink(dep);
    // With Sheet1!A1 replaced by Sheet2!A1, this takes the name off Sheet1, and the call after the
    // swap adds it to Sheet2.
    tell_sheets(nexpr, qdl_dep_container_remove_name);
    // The old tree is held until the function ends, after the users are linked again.
    const OwnedExpr old(std::exchange(nexpr->expr, expr));
    nexpr->active = active;
    // Any change clears this mark, so whoever wants it set has to do so afterwards, as
    // expr_names_read and sheet_names_copy do.
    nexpr->unread = false;
    tell_sheets(nexpr, qdl_dep_container_add_name);
    dependents_link(users, nullptr);
}

// Such names may be in no table, so each_name over all workbooks visits this set too. That way
// expr_name_replace reaches their expressions as well.
static std::unordered_set<QdlNamedExpr *> names_away; // of sheets that an undo may bring back

void expr_name_set_active(QdlNamedExpr *nexpr, bool is_active)
{
    if (is_active)
        names_away.erase(nexpr);
    else
        names_away.insert(nexpr);
    // The tree stays the same, but change() consumes one reference and releases the old one, so a
    // second is handed in. The detour is needed because the users and the sheets have to be told.
    change(nexpr, nexpr->expr ? qdl_expr_ref(nexpr->expr) : nullptr, is_active);
}

// Takes over the reference to `expr` whatever happens: when the record holds that very tree
// already, the surplus reference is just released. Null leaves the name without an expression.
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
    // The caller has already taken the record out of its table; the reference released here is the
    // one for that place. The name must be inactive before that, since expr_name_unref refuses to
    // delete an active one. If formulas still mention it, it lives on without an expression.
    g_return_if_fail(nexpr->active);
    change(nexpr, nullptr, false);
    expr_name_unref(nexpr);
}

// ---- All of them

void each_name(const Workbook *wb, const std::function<void(QdlNamedExpr *)> &function)
{
    // Placeholders are left out. The tables are walked as they stand, so `function` may give a
    // name another expression but must not add or remove defined names.
    const auto visit = [&](const QdlNamedExprCollection *names) {
        if (names)
            for (const auto &[text, nexpr] : names->names)
                function(nexpr);
    };
    visit(wb->names);
    for (const Sheet *sheet : wb->sheets)
        visit(sheet->names);
}

void each_name(const std::function<void(QdlNamedExpr *)> &function)
{
    for (const Workbook *wb : qdl_app_workbook_list())
        each_name(wb, function);
    // Walked as a copy, so `function` may bring a name back or send one away while this runs.
    for (QdlNamedExpr *nexpr : std::vector(names_away.begin(), names_away.end()))
        function(nexpr);
}

// ---- Who means which name

namespace
{
// Gives formulas the names of one text that they would find if they were typed now.
class LookAgain {
public:
    LookAgain(Workbook *wb, const char *text) : wb(wb) { info.text = text; }

    // Those that held this one; it is counted by the nodes that mention it.
    void users_of(const QdlNamedExpr *nexpr)
    {
        // The place in the table accounts for one reference. With fewer than two, no node mentions
        // the name, and the costly walk over users and names can be spared.
        if (!nexpr || nexpr->ref_count < 2)
            return;
        for (Dependent *dep : std::vector<Dependent *>(nexpr->dependents.begin(), nexpr->dependents.end()))
            if (dependent_is_linked(dep))
                follow(dep);
        // Expressions of other names may mention this one too, and they are not among its
        // dependents. They are only noted here, so that finish() goes through the workbook once,
        // however many names were asked about.
        names_too = true;
    }
    void finish()
    {
        if (names_too)
            each_name(wb, [&](QdlNamedExpr *nexpr) {
                // Each name looks from its own scope: one of a sheet finds that sheet's names
                // first, one of the workbook doesn't. A null successor means that nothing changed.
                info.name_pos = nexpr->pos;
                if (QdlExpr *successor = nexpr->expr ? qdl_expr_rewrite(nexpr->expr, &info) : nullptr)
                    expr_name_set_expr(nexpr, successor);
            });
    }

private:
    // Cells into which a formula was filled go on to share one.
    void follow(Dependent *dep)
    {
        // The sheet is part of the key because the same tree can find different names on different
        // sheets. A formula shared by 1000 cells of one sheet is rewritten once, and the other 999
        // take the result from here.
        const auto [known, is_new] = successors.try_emplace({dep->expression, dep->sheet});
        if (is_new) {
            parse_pos_init_sheet(&info.name_pos, dep->sheet);
            // The old tree is held as well as the new one. Otherwise it could be freed when its
            // last cell moves on, and another tree at the same address would be taken for it.
            known->second = {OwnedExpr(qdl_expr_ref(dep->expression)),
                             OwnedExpr(qdl_expr_rewrite(dep->expression, &info))};
        }
        // Null when the formula still means the same names; such a cell is neither changed nor
        // recalculated.
        if (QdlExpr *successor = known->second.second.get()) {
            dependent_set_expr(dep, successor);
            dependent_queue_recalc(dep);
            dependent_link(dep);
        }
    }

    Workbook *wb;
    QdlExprRewriteInfo info = {.kind = QDL_EXPR_REWRITE_NAME};
    bool names_too = false;
    // With the old ones.
    std::map<std::pair<const QdlExpr *, const Sheet *>, std::pair<OwnedExpr, OwnedExpr>> successors;
};
} // namespace

// After a name came to a scope, or left it. A sheet's own formulas may then turn from the workbook's name to the sheet's, or
// back; those of every sheet from an undefined name to the workbook's.
static void look_again(const ParsePos &scope, const QdlNamedExpr *nexpr)
{
    // Say Sheet2 gets its own "rate" while the workbook has one. Formulas that hold the workbook's
    // "rate" are asked again: those on Sheet2 now find the sheet's, the others find what they had
    // and stay as they are.
    const std::string text = nexpr->name.c_str();
    Workbook *wb = scope.sheet ? scope.sheet->workbook : scope.wb;
    LookAgain again(wb, text.c_str());
    again.users_of(nexpr);
    // These may have been found in place of the name while it was missing, or may be hidden by it
    // now. The record itself was dealt with above and is skipped.
    for (const auto table : {defined, placeholders})
        if (const QdlNamedExpr *other = find(wb->names, table, text.c_str()); other != nexpr)
            again.users_of(other);
    // Formulas may still hold a placeholder of a sheet. A change in a sheet concerns only that
    // sheet's placeholder, a change in the workbook those of all its sheets.
    if (scope.sheet)
        again.users_of(find(scope.sheet->names, placeholders, text.c_str()));
    else
        for (const Sheet *sheet : wb->sheets)
            again.users_of(find(sheet->names, placeholders, text.c_str()));
    again.finish();
}

// The order is: defined in the sheet, defined in the workbook, placeholder of the sheet,
// placeholder of the workbook. So a defined name of the workbook wins over a mere placeholder of
// the sheet. With a sheet given, its own workbook is searched and `pp->wb` is ignored.
QdlNamedExpr *expr_name_lookup(const ParsePos *pp, const char *name)
{
    g_return_val_if_fail(name != nullptr, nullptr);
    const Sheet *sheet = IS_SHEET(pp->sheet) ? pp->sheet : nullptr;
    const Workbook *wb = sheet ? sheet->workbook : pp->wb;
    for (const auto table : {defined, placeholders})
        for (const QdlNamedExprCollection *names : {sheet ? sheet->names : nullptr, wb ? wb->names : nullptr})
            if (QdlNamedExpr *found = find(names, table, name))
                return found;
    return nullptr;
}

// An unknown name becomes a placeholder of the workbook, not of the sheet, so that formulas on all
// sheets share one record. The result belongs to the table; a caller that keeps it needs its own
// reference. Null when there is no workbook.
QdlNamedExpr *expr_name_fetch(const ParsePos *pp, const char *name)
{
    if (QdlNamedExpr *found = expr_name_lookup(pp, name))
        return found;
    const ParsePos workbook = {pp->eval, nullptr, IS_SHEET(pp->sheet) ? pp->sheet->workbook : pp->wb};
    return workbook.wb ? expr_name_add(&workbook, name, nullptr, nullptr, true) : nullptr;
}

// Looks in this one scope only, without falling back from the sheet to the workbook, and passes
// over placeholders.
QdlNamedExpr *expr_name_defined(const ParsePos *scope, const char *name)
{
    return find(collection_of(scope->sheet, scope->wb), defined, name);
}

// ---- Life

// Puts a record into its scope with this expression; one that was a placeholder keeps its users.
static void define(QdlNamedExpr *nexpr, const ParsePos *pp, QdlExpr *expr)
{
    // An active record lies in a table under its present flag and scope, so it has to leave before
    // both are overwritten. A new one is in no table yet.
    if (nexpr->active)
        take_out(nexpr);
    nexpr->is_placeholder = false;
    parse_pos_init(&nexpr->pos, pp->wb, pp->sheet, pp->eval.col, pp->eval.row);
    change(nexpr, expr, true);
    enter(nexpr);
}

// Owns `expr` from the start, also when it refuses. Without an expression the result is a
// placeholder, an existing one if there is one, and it goes into the scope whatever
// `link_to_container` says. With one, a waiting placeholder is turned into the defined name, so
// nodes that point to it stay valid. Null means refused, with the reason in `error_text`.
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
    if (expr_name_defined(pp, name))
        return refuse(already_defined(name, pp->sheet));
    QdlNamedExpr *nexpr = find(collection_of(pp->sheet, pp->wb), placeholders, name);
    if (nexpr && !expr)
        return nexpr;
    if (!nexpr) {
        nexpr = new QdlNamedExpr;
        nexpr->name = SharedText(name);
        link_to_container = link_to_container || !expr;
    } else {
        // The placeholder is in the table already, so a definition that stayed outside would leave
        // two records for one name.
        link_to_container = true;
    }
    if (expr && link_to_container) {
        define(nexpr, pp, given.release());
        look_again(nexpr->pos, nexpr);
        return nexpr;
    }
    // What gets here is either a new placeholder or a record with an expression that is to stay
    // outside the tables. The latter remains inactive, and the caller holds its only reference.
    nexpr->is_placeholder = !expr;
    parse_pos_init(&nexpr->pos, pp->wb, pp->sheet, pp->eval.col, pp->eval.row);
    // This error is what formulas get from an undefined name, and what expr_name_is_placeholder
    // recognizes it by.
    if (!given)
        given.reset(qdl_expr_new_constant(value_new_error_NAME(nullptr)));
    change(nexpr, given.release(), link_to_container);
    if (link_to_container)
        enter(nexpr);
    return nexpr;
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
    // An active name has a reference for its place, so the count can reach zero only after it was
    // taken out and made inactive.
    g_return_if_fail(!nexpr->active);
    // Clearing the expression signs the record off from the sheets it refers to. Without this they
    // would keep a pointer to deleted memory.
    expr_name_set_expr(nexpr, nullptr);
    delete nexpr;
}

// Formulas that mention the name aren't pointed elsewhere. They keep the record, which now has no
// expression, and evaluating it gives #REF!.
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
    // One user may follow very many names, so it lets go of them all at once.
    std::vector<Dependent *> users;
    for (const NameTable *table : {&collection->names, &collection->placeholders})
        for (const auto &[name, nexpr] : *table)
            for (Dependent *dep : std::vector<Dependent *>(nexpr->dependents.begin(), nexpr->dependents.end()))
                if (dependent_is_linked(dep)) {
                    // Without this, change() would unlink and link a user again for each name: a
                    // formula that uses 1000 of them would go through it 1000 times. As only
                    // linked ones are taken, each user gets into the list once.
                    dependent_unlink(dep);
                    users.push_back(dep);
                }
    // The table is emptied before the walk, so nothing finds a name through it that is just being
    // retired.
    for (NameTable *table : {&collection->names, &collection->placeholders})
        for (const auto &[name, nexpr] : std::exchange(*table, {}))
            retire(nexpr);
    delete collection;
    dependents_link(users, nullptr);
}

// A null `sheet` means the workbook. The result is a complaint, or nothing when the name was
// moved. A name that is defined in the target scope is refused, and that includes a move to where
// the name already is.
std::optional<std::string> expr_name_set_scope(QdlNamedExpr *nexpr, Sheet *sheet)
{
    g_return_val_if_fail(nexpr != nullptr, std::nullopt);
    g_return_val_if_fail(nexpr->pos.sheet != nullptr || nexpr->pos.wb != nullptr, std::nullopt);
    g_return_val_if_fail(nexpr->active, std::nullopt);
    const QdlNamedExprCollection *scope = collection_of(nexpr);
    g_return_val_if_fail(scope != nullptr, std::nullopt);
    const ParsePos before = nexpr->pos, after = {nexpr->pos.eval, sheet, nexpr->pos.wb};
    if (expr_name_defined(&after, nexpr->name.c_str()))
        return already_defined(nexpr->name.c_str(), sheet);
    take_out(nexpr);
    nexpr->pos.sheet = sheet;
    // Runs once `pos` names the new sheet, because change() rewrites the expression for the sheet
    // it finds there.
    if (nexpr->expr)
        change(nexpr, qdl_expr_ref(nexpr->expr), true);
    enter(nexpr);
    // Formulas around the old scope may have lost the name, and those around the new one may now
    // find it, so both are gone through.
    look_again(before, nexpr);
    look_again(after, nexpr);
    return std::nullopt;
}

// The record only changes tables and keeps its reference for the place, so formulas that mention
// it remain intact and show #NAME?. Those that now find another name of this text, such as the
// workbook's, turn to it.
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
    look_again(nexpr->pos, nexpr);
}

// Turns the record into a placeholder of the given scope with the value #REF!. An active one
// brings the reference for its place along; an inactive one has none and gets it here.
void expr_name_wait(QdlNamedExpr *nexpr, Sheet *sheet, Workbook *wb)
{
    if (nexpr->active)
        take_out(nexpr);
    else
        expr_name_ref(nexpr); // for its place in the scope
    nexpr->is_placeholder = true;
    nexpr->pos.sheet = sheet;
    nexpr->pos.wb = wb;
    change(nexpr, qdl_expr_new_constant(value_new_error_REF(nullptr)), true);
    enter(nexpr);
}

void expr_name_replace(QdlNamedExpr *nexpr, QdlNamedExpr *by)
{
    const QdlExprRewriteInfo info = {.kind = QDL_EXPR_REWRITE_OTHER_NAME, .from = nexpr, .to = by};
    // Rewriting the last formula that mentions the name could drop the last reference, while the
    // loops and the test at the end still need the record.
    const Owned<QdlNamedExpr, expr_name_unref> kept(expr_name_ref(nexpr));
    for (Dependent *dep : std::vector<Dependent *>(nexpr->dependents.begin(), nexpr->dependents.end()))
        if (const OwnedExpr successor(qdl_expr_rewrite(dep->expression, &info)); successor) {
            dependent_set_expr(dep, successor.get());
            dependent_queue_recalc(dep);
            dependent_link(dep);
        }
    each_name([&](QdlNamedExpr *user) {
        if (QdlExpr *successor = user->expr ? qdl_expr_rewrite(user->expr, &info) : nullptr)
            expr_name_set_expr(user, successor);
    });
    // With exactly these two left, nobody uses the name any more. Removing it gives up the first,
    // and `kept` deletes the record on return.
    if (nexpr->active && nexpr->ref_count == 2) // its place in the scope, and ours
        expr_name_remove(nexpr);
}

void expr_name_add_dep(QdlNamedExpr *nexpr, Dependent *dep)
{
    nexpr->dependents.insert(dep);
}

void expr_name_remove_dep(QdlNamedExpr *nexpr, Dependent *dep)
{
    nexpr->dependents.erase(dep);
}

// ---- The names of a file

namespace
{
// The record belongs to its table and `given` points into the caller's list, so both have to
// outlast the reading.
struct ReadName {
    QdlNamedExpr *nexpr;
    const NameText *given;
    OwnedExpr expr; // null when it can't be read
};
} // namespace

// Takes the expressions away that lead back to their own names. Each name is visited once, however they use each other.
static void drop_loops(std::vector<ReadName> &names, const std::function<void(const std::string &)> &tell)
{
    // A depth-first walk with a stack of its own, so a long chain of names can't exhaust the call
    // stack. It works on the expressions just read, before they reach the records. The maps keep
    // pointers to elements of `names`, which therefore must not grow meanwhile.
    std::unordered_map<const QdlNamedExpr *, ReadName *> by_record;
    for (ReadName &name : names)
        by_record[name.nexpr] = &name;
    enum State { UNSEEN, OPEN, DONE };
    std::unordered_map<const ReadName *, State> states;
    const auto used_by = [&](const ReadName &name) {
        std::vector<ReadName *> used;
        qdl_expr_find(name.expr.get(), [&](const QdlExpr *node) {
            // Names that don't come from this reading are passed over. One used twice is listed
            // twice, which does no harm, as it is done by the second time.
            if (node->oper == QDL_EXPR_OP_NAME)
                if (const auto found = by_record.find(node->name.named_expr); found != by_record.end())
                    used.push_back(found->second);
            return false;
        });
        return used;
    };
    struct Visit {
        ReadName *name;
        std::vector<ReadName *> used;
    };
    std::vector<Visit> open;
    const auto visit = [&](ReadName *name) {
        states[name] = OPEN;
        open.push_back({name, name->expr ? used_by(*name) : std::vector<ReadName *>()});
    };
    for (ReadName &name : names) {
        // A name that isn't in the map yet gets the first state, UNSEEN.
        if (states[&name] == UNSEEN)
            visit(&name);
        while (!open.empty()) {
            Visit &last = open.back();
            if (last.used.empty()) {
                states[last.name] = DONE;
                open.pop_back();
                continue;
            }
            // Taken off the list before visit(), which may move the elements of `open` and leave
            // `last` dangling.
            ReadName *next = last.used.back();
            last.used.pop_back();
            if (states[next] == UNSEEN) {
                visit(next);
            } else if (states[next] == OPEN) {
                // An open name is one that the walk is still inside of. With a = b+1 and b = a*2,
                // the walk goes from a to b and meets a again: b is reported and loses its
                // expression, while a keeps its own. One cut is enough to break that circle.
                tell(text_printf(_("'%s' has a circular reference"), last.name->given->name.c_str()));
                last.name->expr.reset();
                last.used.clear();
            }
        }
    }
}

// Works in passes: placeholders for all names, then parsing, then breaking loops, then defining. A
// name that fails is reported through `tell` but doesn't stop the others.
void expr_names_read(const std::vector<NameText> &names, const QdlExprConventions *convs,
                     const std::function<void(const std::string &)> &tell)
{
    std::vector<ReadName> read;
    std::unordered_set<const QdlNamedExpr *> taken;
    for (const NameText &name : names) { // all exist before the first expression is read
        QdlNamedExpr *nexpr = expr_name_defined(&name.pos, name.name.c_str())
                                  ? nullptr
                                  : expr_name_add(&name.pos, name.name.c_str(), nullptr, nullptr, true);
        // When a text comes twice in one scope, the second gets the same placeholder back and is
        // reported; the first stands.
        if (nexpr && taken.insert(nexpr).second)
            read.push_back({nexpr, &name, nullptr});
        else
            tell(already_defined(name.name.c_str(), name.pos.sheet));
    }
    for (ReadName &name : read) {
        ParseError problem;
        name.expr.reset(
            qdl_expr_parse_str(name.given->text.c_str(), &name.given->pos, QDL_EXPR_PARSE_DEFAULT, convs, &problem));
        if (!name.expr)
            tell(name.given->name + ": " + problem.shown_fault().text);
    }
    drop_loops(read, tell);
    for (ReadName &name : read) {
        const bool unread = !name.expr;
        // The text is kept as the message of an error value, so expr_name_as_string can give it
        // back unchanged.
        if (unread)
            name.expr.reset(qdl_expr_new_constant(value_new_error(nullptr, name.given->text.c_str())));
        define(name.nexpr, &name.given->pos, name.expr.release());
        // Set after define(), which clears it.
        name.nexpr->unread = unread;
    }
}

// Whether a name of the workbook stands for cells of this sheet and no other, be it through other names.
static bool stands_for_cells_of(const QdlNamedExpr *nexpr, const Sheet *sheet)
{
    bool reads_it = false;
    // Serves as both the list of work and the record of what was seen: trees of names met on the
    // way are appended, each once, so names that use each other can't keep it going. It is walked
    // by index because it grows meanwhile.
    std::vector<const QdlExpr *> trees = {nexpr->expr};
    for (size_t i = 0; i < trees.size(); ++i) {
        for (const Sheet *read : qdl_expr_referenced_sheets(trees[i])) {
            if (read != sheet)
                return false;
            reads_it = true;
        }
        (void)qdl_expr_find(trees[i], [&](const QdlExpr *node) {
            const QdlExpr *meant = node->oper == QDL_EXPR_OP_NAME ? node->name.named_expr->expr : nullptr;
            if (meant && std::ranges::find(trees, meant) == trees.end())
                trees.push_back(meant);
            return false;
        });
    }
    // A name that reads no cells at all, such as a plain constant, doesn't count either.
    return reads_it;
}

// Tells what a name in a formula has to become when the formula goes from one sheet to another.
// Null means that the node can stay. One written with an explicit scope stays, because its meaning
// doesn't depend on the place. With `written`, a defined name that was found is given that sheet
// as its written scope.
QdlExpr *expr_name_on_sheet(const QdlExpr *name, const Sheet *from, Sheet *to, Sheet *written)
{
    const auto &[nexpr, sheet_scope, workbook_scope] = name->name;
    if (sheet_scope || workbook_scope)
        return nullptr;
    const ParsePos &scope = nexpr->pos;
    if (scope.sheet ? scope.sheet == from : scope.wb == from->workbook) {
        ParsePos pos;
        parse_pos_init_sheet(&pos, to);
        const char *text = nexpr->name.c_str();
        // A placeholder may be created anew for the target's workbook, whereas for a defined name
        // only existing ones are considered.
        QdlNamedExpr *found = nexpr->is_placeholder ? expr_name_fetch(&pos, text) : expr_name_lookup(&pos, text);
        const bool is_defined = found && !found->is_placeholder;
        // Sheet1's own "rate" may have no counterpart on Sheet2, while the workbook has a "rate"
        // that reads Sheet3. Taking that one would silently change the meaning, so the formula
        // goes on using Sheet1's, written with its sheet.
        const bool is_of_third_sheet = is_defined && scope.sheet && !found->pos.sheet && found->pos.wb == scope.wb &&
                                       !stands_for_cells_of(found, to);
        if ((is_defined && !is_of_third_sheet) || nexpr->is_placeholder)
            return found == nexpr && !written ? nullptr
                                              : qdl_expr_new_name(found, is_defined ? written : nullptr, nullptr);
    }
    // No fitting name at the target: the old one is kept, with its scope spelled out so that it is
    // still found from there.
    return qdl_expr_new_name(nexpr, scope.sheet, scope.sheet ? nullptr : scope.wb);
}

// Gives the cells that a name stands for, seen from `pos`. Nothing comes back when it isn't a
// plain range or spans several sheets.
std::optional<NamedCells> expr_name_cells(const QdlExpr *name, const EvalPos &pos, bool is_single)
{
    const OwnedValue cells(qdl_expr_get_range(name));
    if (!cells)
        return {};
    const RangeRef &ref = *value_get_rangeref(cells.get());
    Sheet *first, *last;
    Range all;
    rangeref_normalize(&ref, &pos, &first, &last, &all);
    if (first != last)
        return {};
    // Where one value is wanted, a single column gives the cell in the formula's row, and a single
    // row the one in its column. With $A$1:$A$10, a formula in C4 gets A4, and one in C12 gets
    // nothing. A block of several rows and columns is returned whole.
    const bool own_row = is_single && range_width(&all) == 1 && range_height(&all) > 1,
               own_col = is_single && range_height(&all) == 1 && range_width(&all) > 1;
    const CellPos own = {own_col ? pos.eval.col : all.start.col, own_row ? pos.eval.row : all.start.row};
    if ((own_row || own_col) && !range_contains(&all, own.col, own.row))
        return {};
    return NamedCells{first, all, own_row || own_col ? Range{own, own} : all, own_col || ref.a.col_relative,
                      own_row || ref.a.row_relative};
}

// Relative coordinates are stored as distances from `pos`: row 3 seen from row 5 becomes -2 with
// `by_row`, and stays 3 without it. The reference names no sheet.
QdlExpr *qdl_expr_new_reference(const Range &cells, const CellPos &pos, bool by_col, bool by_row)
{
    const auto seen = [&](const CellPos &corner) {
        return CellRef{nullptr, corner.col - (by_col ? pos.col : 0), corner.row - (by_row ? pos.row : 0), by_col,
                       by_row};
    };
    const CellRef a = seen(cells.start), b = seen(cells.end);
    return range_is_singleton(&cells) ? qdl_expr_new_cellref(&a)
                                      : qdl_expr_new_constant(value_new_cellrange_unsafe(&a, &b));
}

void sheet_names_copy(Sheet *source, Sheet *target)
{
    std::vector<const QdlNamedExpr *> originals;
    if (source->names)
        for (const auto &[name, nexpr] : source->names->names)
            originals.push_back(nexpr);
    // A workbook's "sales" that reads only the source becomes a name of the copy that reads the
    // copy's cells. It is left out if the source has its own "sales", which is copied already and
    // would collide.
    if (const QdlNamedExprCollection *names = source->workbook->names)
        for (const auto &[name, nexpr] : names->names)
            if (!find(source->names, defined, name.c_str()) && stands_for_cells_of(nexpr, source))
                originals.push_back(nexpr);
    std::vector<QdlNamedExpr *> copies;
    for (const QdlNamedExpr *nexpr : originals) {
        const ParsePos pos = {nexpr->pos.eval, target, target->workbook};
        const QdlExprRewriteInfo move = {
            .kind = QDL_EXPR_REWRITE_RELOCATE_NAME,
            .pos = {pos.eval, target, nullptr},
            .relocate = {.origin = whole_sheet, .origin_sheet = source, .target_sheet = target}};
        QdlExpr *moved = qdl_expr_rewrite(nexpr->expr, &move);
        // The target must not define any of these names yet, since expr_name_add would then give
        // null. A placeholder that waits there is taken over with its users.
        QdlNamedExpr *copy = expr_name_add(&pos, nexpr->name.c_str(), nullptr, nullptr, true);
        define(copy, &pos, moved ? moved : qdl_expr_ref(nexpr->expr));
        copy->unread = nexpr->unread;
        copy->hidden = nexpr->hidden;
        copies.push_back(copy);
    }
    for (QdlNamedExpr *copy : copies) { // now that all are there
        // A copied expression may mention a name whose copy came later. Looking the texts up again
        // from the target turns such mentions to the copies.
        const QdlExprRewriteInfo look_up = {.kind = QDL_EXPR_REWRITE_NAME, .name_pos = copy->pos, .copied = source};
        if (QdlExpr *changed = qdl_expr_rewrite(copy->expr, &look_up))
            expr_name_set_expr(copy, changed);
    }
}

// ---- Questions

Value *expr_name_eval(const QdlNamedExpr *nexpr, const EvalPos *pos, QdlExprEvalFlags flags)
{
    // A missing name gives #NAME?, and a record that lost its expression, as after removal, gives
    // #REF!.
    g_return_val_if_fail(pos, nullptr);
    if (!nexpr)
        return value_new_error_NAME(pos);
    if (!nexpr->expr)
        return value_new_error_REF(pos);
    return qdl_expr_eval(nexpr->expr, pos, flags);
}

std::string expr_name_as_string(const QdlNamedExpr *nexpr, const ParsePos *pp, const QdlExprConventions *convs)
{
    // The expression is then an error value that carries the text from the file, so that text
    // comes back instead of a written-out formula.
    if (nexpr->unread)
        return value_peek_string(nexpr->expr->constant);
    return nexpr->expr ? qdl_expr_as_string(nexpr->expr, pp ? pp : &nexpr->pos, convs) : std::string();
}

// Lets the parser itself judge: the text is fit if it reads as one name or one bare word and comes
// out the same. So "A1" fails as a cell and "a+b" as a sum. The comparison also catches a quoted
// word, which loses its quotes in parsing. Nothing is returned for a usable name.
std::optional<std::string> expr_name_complaint(const ParsePos *pp, const char *name)
{
    const OwnedExpr expr(
        qdl_expr_parse_str(name, pp, QDL_EXPR_PARSE_NAMES_AS_STRINGS, qdl_expr_conventions_default, nullptr));
    const Value *word = expr ? qdl_expr_get_constant(expr.get()) : nullptr;
    if ((expr && expr->oper == QDL_EXPR_OP_NAME && !strcmp(expr->name.named_expr->name.c_str(), name)) ||
        (word && word->type == VALUE_STRING && !strcmp(word->v_str->str, name)))
        return {};
    return text_printf(_("Formulas can't use '%s' as a name. Write one word that begins with a letter and is no cell."),
                       name);
}

// Goes by the expression, not by the flag in the record. A name put on hold by expr_name_wait
// holds #REF! and so doesn't count here.
bool expr_name_is_placeholder(const QdlNamedExpr *nexpr)
{
    g_return_val_if_fail(nexpr != nullptr, false);
    return nexpr->expr && qdl_expr_is_err(nexpr->expr, ERROR_NAME);
}

UnknownNames expr_unknown_names(const QdlExpr *expr)
{
    int unknown = 0, leaves = 0;
    // Only counts; returning null asks for no replacement. For `foo+1` with foo undefined, one of
    // two leaves is unknown, which gives UNKNOWN_SOME, and `foo` alone gives UNKNOWN_ALL.
    with_other_leaves(expr, [&](const QdlExpr *node) -> QdlExpr * {
        unknown += node->oper == QDL_EXPR_OP_NAME && expr_name_is_placeholder(node->name.named_expr);
        ++leaves;
        return nullptr;
    });
    return unknown == 0 ? UNKNOWN_NONE : unknown == leaves ? UNKNOWN_ALL : UNKNOWN_SOME;
}

// Follows mentioned names into their expressions. With b = a*2 in place, a = b+1 is caught: b
// leads to a*2, which mentions a. Names are compared by text whatever their scope, so a sheet's
// name can't use the workbook's name of the same text either.
bool expr_name_check_for_loop(const char *name, const QdlExpr *expr)
{
    g_return_val_if_fail(expr != nullptr, true);
    std::unordered_set<const QdlNamedExpr *> met;
    std::vector<const QdlExpr *> open = {expr};
    while (!open.empty()) {
        const QdlExpr *next = open.back();
        open.pop_back();
        const bool found = qdl_expr_find(next, [&](const QdlExpr *node) {
            // Each record is entered once, so the search ends even if names already lead in a
            // circle.
            if (node->oper != QDL_EXPR_OP_NAME || !met.insert(node->name.named_expr).second)
                return false;
            const QdlNamedExpr *nexpr = node->name.named_expr;
            if (!strcmp(nexpr->name.c_str(), name))
                return true;
            // A mentioned name without an expression is answered as if it were a loop.
            g_return_val_if_fail(nexpr->expr != nullptr, true);
            open.push_back(nexpr->expr);
            return false;
        });
        if (found)
            return true;
    }
    return false;
}

// Names of sheets come before those of the workbook, ordered by sheet and then by name without
// regard to case. Sheets whose names compare equal leave the decision to the names.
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

// The sheet's names come first, but within a scope the order is that of a hash table, so callers
// that show them have to sort. A workbook's name is listed even if the sheet has one of the same
// text.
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
    // A corner without a sheet is taken to mean the sheet in question.
    for (const CellRef *corner : {&ref.a, &ref.b})
        if (corner->col_relative || corner->row_relative || (corner->sheet && corner->sheet != sheet))
            return false;
    // The corners may be stored in any order, so $B$9:$A$1 has to be turned into A1:B9 before
    // comparing.
    Range covered = {{ref.a.col, ref.a.row}, {ref.b.col, ref.b.row}};
    return *range_normalize(&covered) == range;
}

// Gives the first visible name that stands for exactly this range, the sheet's before the
// workbook's, or null. The text belongs to the name's record, so it must not be kept beyond that.
// The caller's range is left as it is.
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
