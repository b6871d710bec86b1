#include "core/formula/relocate.h"

#include "core/formula/dep_container.h"
#include "core/formula/name.h"
#include "core/formula/past_moves.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_shift.h"
#include "core/style/hyperlink.h"
#include "core/style/validation_relocate.h"
#include "core/workbook/application.h"
#include "core/workbook/kept_sheets.h"
#include "core/workbook/workbook.h"

namespace
{

// An expression as it was. A cell is remembered by its place: it may be another one by the time of the undo.
struct OldExpression {
    Dependent *dep; // null for a cell
    Sheet *sheet;
    CellPos pos;
    OwnedExpr expr;
};

struct OldName {
    Owned<QdlNamedExpr, expr_name_unref> name;
    OwnedExpr expr;
};

} // namespace

struct RelocationUndo {
    std::vector<OldExpression> expressions; // in the order in which they were changed
    std::vector<OldName> names;
    std::vector<OldValidation> rules;
    std::vector<CellLinks> links;
    std::vector<uint64_t> changes;  // in which references of others broke
    const Workbook *home;           // to whose undo list it belongs
    const Workbook *partner;        // in whose list the move stands, too, or the same
    OwnedRelocationUndo of_partner; // what is changed there alone; null where it is the same

    RelocationUndo *keeper(const Workbook *wb)
    {
        return wb == home ? this : wb == partner ? of_partner.get() : nullptr;
    }
    bool is_empty() const
    {
        return expressions.empty() && names.empty() && rules.empty() && links.empty() && changes.empty() &&
               (!of_partner || of_partner->is_empty());
    }
};

void relocation_undo_free(RelocationUndo *undo)
{
    delete undo;
}

size_t relocation_undo_weight(const RelocationUndo *undo)
{
    return undo ? undo->expressions.size() + undo->names.size() + undo->rules.size() +
                      relocation_undo_weight(undo->of_partner.get())
                : 0;
}

OwnedRelocationUndo relocation_undo_of_partner(const OwnedRelocationUndo &undo)
{
    return undo ? std::move(undo->of_partner) : nullptr;
}

OwnedRelocationUndo relocation_undo_join(OwnedRelocationUndo earlier, OwnedRelocationUndo later)
{
    if (!earlier || !later)
        return earlier ? std::move(earlier) : std::move(later);
    std::move(later->expressions.begin(), later->expressions.end(), std::back_inserter(earlier->expressions));
    std::move(later->names.begin(), later->names.end(), std::back_inserter(earlier->names));
    std::move(later->rules.begin(), later->rules.end(), std::back_inserter(earlier->rules));
    std::move(later->links.begin(), later->links.end(), std::back_inserter(earlier->links));
    earlier->changes.insert(earlier->changes.end(), later->changes.begin(), later->changes.end());
    earlier->of_partner = relocation_undo_join(std::move(earlier->of_partner), std::move(later->of_partner));
    return earlier;
}

void relocation_undo_keep_broken(OwnedRelocationUndo &undo)
{
    if (undo) // links lead where they led; those that the move changed are put back with its own record
        for (; !undo->links.empty(); undo->links.pop_back())
            undo->links.back().restore();
    if (!undo || undo->changes.empty())
        return undo.reset();
    undo->expressions = std::vector<OldExpression>(); // there may be very many
    undo->names.clear();
    undo->rules.clear();
}

namespace
{
// Finds those whose expressions were kept.
class Present {
public:
    // Null when the cell is missing, or the object has gone since.
    Dependent *find(const OldExpression &old)
    {
        if (!IS_SHEET(old.sheet) || !old.sheet->deps)
            return nullptr;
        if (!old.dep) {
            Cell *cell = sheet_cell_get(old.sheet, old.pos.col, old.pos.row);
            return cell ? &cell->base : nullptr;
        }
        if (known.insert(old.sheet).second)
            sheet_each_dependent(old.sheet, [&](const Dependent *dep) {
                if (!dependent_is_cell(dep))
                    objects.insert(dep);
            });
        return objects.contains(old.dep) ? old.dep : nullptr;
    }

private:
    std::unordered_set<const Dependent *> objects; // all that stands in no cell
    std::unordered_set<const Sheet *> known;       // whose dependents are among them
};
} // namespace

// ---- Following a move

namespace
{
// Gathers dependents, each once.
class Gathering {
public:
    void operator()(Dependent *reader)
    {
        Dependent *dep = dependent_to_notify(reader);
        if (dep->flags & DEPENDENT_FLAGGED)
            return;
        dep->flags |= DEPENDENT_FLAGGED;
        gathered.push_back(dep);
    }
    std::vector<Dependent *> take()
    {
        for (Dependent *dep : gathered)
            dep->flags &= ~DEPENDENT_FLAGGED;
        return std::move(gathered);
    }

private:
    std::vector<Dependent *> gathered;
};

// Cells into which a formula was filled hold one tree, and mostly its successors are alike: they share one again.
class Successors {
public:
    OwnedExpr share(const QdlExpr *old, OwnedExpr followed)
    {
        if (!followed || !qdl_expr_is_shared(old))
            return followed;
        OwnedExpr &last = latest[old];
        if (!last || !qdl_expr_equal(last.get(), followed.get()))
            last = std::move(followed);
        return OwnedExpr(qdl_expr_ref(last.get()));
    }

private:
    std::unordered_map<const QdlExpr *, OwnedExpr> latest; // by the old one, whose memory may serve another by now
};
} // namespace

// All of the workbook's own are kept, for the reason that `Followers` gives.
static void relocate_names(const QdlExprRelocateInfo &move, BrokenReferences *broken, RelocationUndo &undo)
{
    // A sheet's own names needn't say on which sheet their cells are.
    std::unordered_set<QdlNamedExpr *> names = move.origin_sheet->deps->names;
    if (const QdlNamedExprCollection *own = move.origin_sheet->names)
        for (const auto &[text, nexpr] : own->names)
            names.insert(nexpr);
    for (QdlNamedExpr *nexpr : names) {
        const bool is_own = nexpr->pos.wb == undo.home;
        if (is_own && sheet_is_away(nexpr->pos.sheet)) // it comes back when the cells have
            continue;
        const QdlExprRewriteInfo request = {.kind = QDL_EXPR_REWRITE_RELOCATE_NAME,
                                            .pos = {nexpr->pos.eval, nexpr->pos.sheet, nullptr},
                                            .relocate = move,
                                            .broken = is_own ? nullptr : broken};
        QdlExpr *followed = qdl_expr_rewrite(nexpr->expr, &request);
        OwnedExpr old(qdl_expr_ref(nexpr->expr));
        if (followed)
            expr_name_set_expr(nexpr, followed);
        if (followed && !is_own && nexpr->active && nexpr->pos.wb && IS_SHEET(move.origin_sheet))
            sheet_set_dirty(nexpr->pos.sheet ? nexpr->pos.sheet : nexpr->pos.wb->sheets.front(), true);
        if (RelocationUndo *keeper = undo.keeper(nexpr->pos.wb))
            keeper->names.push_back({Owned<QdlNamedExpr, expr_name_unref>(expr_name_ref(nexpr)), std::move(old)});
    }
}

// Who reads places that go away or are pushed off the sheet, whole columns and rows aside. A range whose end arrives at the
// edge is among them: it may become whole columns or rows, which have an entry already.
static std::vector<Dependent *> readers_cut_off(const QdlExprRelocateInfo &move)
{
    const ColRowShift &shift = *move.shift;
    const int edge = colrow_count(shift.is_cols) - 1;
    const auto is_cut_off = [&](int index) {
        const int offset = shift.offset(index);
        return offset > 0 && index + offset >= edge;
    };
    Gathering gather;
    move.origin_sheet->deps->readers.each_place(move.origin, 0, [&](const Range &place, const ReaderSet &readers) {
        const int first = shift.is_cols ? place.start.col : place.start.row;
        const int last = shift.is_cols ? place.end.col : place.end.row;
        if (!range_is_full(&place, shift.is_cols) && (is_cut_off(first) || is_cut_off(last)))
            readers.each(gather);
    });
    return gather.take();
}

// Whether all entries of a linked dependent are places to which its own references point.
static bool moves_with_its_entries(const Dependent *dep)
{
    constexpr DependentFlags more =
        DEPENDENT_USES_NAME | DEPENDENT_HAS_3D | DEPENDENT_LINKED_APART | DEPENDENT_HAS_DYNAMIC_DEPS;
    return dependent_is_cell(dep) && !(dep->flags & more);
}

// The cells that move, and everyone who reads them. Where all columns or rows shift, those who can't go along with the index
// are unlinked.
static std::vector<Dependent *> take_concerned(const QdlExprRelocateInfo &move)
{
    const bool shifts_all = relocation_shifts_all(move);
    const std::vector<Dependent *> cut_off = shifts_all ? readers_cut_off(move) : std::vector<Dependent *>();
    Gathering gather;
    for (Dependent *dep : cut_off)
        gather(dep);
    sheet_each_record(move.origin_sheet, move.origin, [&](Cell *cell) {
        if (dependent_is_linked(&cell->base))
            gather(&cell->base);
    });
    move.origin_sheet->deps->readers.each(move.origin, 0, gather);
    Range destination = move.origin;
    range_translate(&destination, move.col_offset, move.row_offset);
    if (!move.shift && move.origin_sheet == move.target_sheet && range_overlap(&destination, &move.origin))
        move.origin_sheet->deps->readers.each(destination, 0, gather); // who stays may still go along on the way back
    std::vector<Dependent *> dependents = gather.take();
    if (shifts_all) {
        for (Dependent *dep : cut_off)
            dependent_unlink(dep);
        for (Dependent *dep : dependents)
            if (dependent_is_linked(dep) && !moves_with_its_entries(dep))
                dependent_unlink(dep);
    }
    return dependents;
}

// Whether cells that a saved formula reads in another workbook come into its own, or others from its own take their place. The
// move stands in its list of commands, too: whoever puts the formula back undoes it before, or has redone it, and so the cells are
// then where they were.
static bool comes_home(const QdlExprRelocateInfo &move, const Dependent *dep)
{
    const Workbook *target = move.target_sheet->workbook, *home = dep->sheet->workbook;
    return dependent_type(dep) == DEPENDENT_SAVED_CELL &&
           (home == target ? move.origin_sheet->workbook != home : home == move.arriving_from);
}

namespace
{
// Lets the expressions of dependents follow a move.
class Followers {
public:
    Followers(const QdlExprRelocateInfo &move, BrokenReferences *broken, RelocationUndo &undo)
        : move(move), broken(broken), undo(undo)
    {
    }
    Followers(const Followers &) = delete;
    void follow(Dependent *dep);

    std::vector<Sheet *> sheets;       // of all who follow
    std::vector<Dependent *> unlinked; // but for cells that move: whoever moves them links them where they arrive

private:
    bool comes_back(const Dependent *dep, const CellPos &arrived) const;
    void change(Dependent *dep, QdlExpr *followed) const;

    const QdlExprRelocateInfo &move;
    BrokenReferences *broken;
    RelocationUndo &undo;
    OwnedExpr latest;
    QdlExprRewriteInfo request = {.kind = QDL_EXPR_REWRITE_RELOCATE, .relocate = move, .latest = &latest};
    Successors successors;
};
} // namespace

// Whether an expression that has stayed as it is will do so on the way back, too. A range up to the sheet's edge does not, nor
// one of which a part was overwritten by the rest: it is kept, like all that follow.
bool Followers::comes_back(const Dependent *dep, const CellPos &arrived) const
{
    if (relocation_shifts_all(move))
        return dependent_is_linked(dep);
    if (!broken)
        return true;
    const QdlExprRewriteInfo back = {.kind = QDL_EXPR_REWRITE_RELOCATE,
                                     .pos = {arrived, request.pos.sheet, request.pos.dep},
                                     .relocate = *broken->back};
    return !OwnedExpr(qdl_expr_rewrite(dep->expression, &back));
}

void Followers::follow(Dependent *dep)
{
    if (comes_home(move, dep))
        return;
    eval_pos_init_dep(&request.pos, dep);
    const CellPos pos = request.pos.eval;
    const bool is_copy = dependent_is_copy(dep);
    const bool moves =
        dependent_is_cell(dep) && dep->sheet == move.origin_sheet && range_contains(&move.origin, pos.col, pos.row);
    const CellPos offset = moves ? relocation_offset(move, pos) : CellPos{0, 0};
    const CellPos arrived = {pos.col + offset.col, pos.row + offset.row};
    if (!range_contains(&whole_sheet, arrived.col, arrived.row))
        return; // it is about to go
    const bool is_elsewhere = is_copy || (!moves && dep->sheet->workbook != undo.home);
    request.broken = is_elsewhere ? broken : nullptr;
    if (!is_copy && std::find(sheets.begin(), sheets.end(), dep->sheet) == sheets.end())
        sheets.push_back(dep->sheet);
    const OwnedExpr followed =
        successors.share(dep->expression, OwnedExpr(qdl_expr_rewrite(dep->expression, &request)));
    // A formula that comes back from another sheet may have lost the name of its own, which somebody wrote.
    const bool leaves_sheet = moves && move.origin_sheet != move.target_sheet;
    RelocationUndo *keeper = is_copy ? nullptr : is_elsewhere ? undo.keeper(dep->sheet->workbook) : &undo;
    if (keeper && (followed || (!is_elsewhere && (leaves_sheet || !comes_back(dep, arrived)))))
        keeper->expressions.push_back(
            {dependent_is_cell(dep) ? nullptr : dep, dep->sheet, pos, OwnedExpr(qdl_expr_ref(dep->expression))});
    // A sheet that is found again keeps its name.
    if (is_elsewhere && !is_copy && followed && IS_SHEET(move.origin_sheet)) {
        sheet_set_dirty(dep->sheet, true);
        dep->sheet->workbook->has_followed = true;
    }
    if (followed && dependent_type(dep) == DEPENDENT_SAVED_CELL) // what undo brings back isn't what the file has
        workbook_has_changed(dep->sheet->workbook);
    if (followed)
        change(dep, followed.get());
    dependent_queue_recalc(dep);
    if (!dependent_is_linked(dep) && !moves)
        unlinked.push_back(dep);
}

void Followers::change(Dependent *dep, QdlExpr *followed) const
{
    if (relocation_shifts_all(move) && dependent_is_linked(dep))
        qdl_expr_unref(std::exchange(dep->expression, qdl_expr_ref(followed)));
    else
        dependent_set_expr(dep, followed);
}

static uint64_t latest_change;

// Where all columns or rows shift, the index of readers follows as a whole, and only those are linked again who can't go
// along. `back`: the reverse, or null when nobody will ask for it.
static OwnedRelocationUndo relocate(const QdlExprRelocateInfo &move, const QdlExprRelocateInfo *back)
{
    const std::vector<Dependent *> dependents = take_concerned(move);
    OwnedRelocationUndo undo(new RelocationUndo);
    undo->home = (move.is_return ? move.origin_sheet : move.target_sheet)->workbook;
    undo->partner = (move.is_return ? move.target_sheet : move.origin_sheet)->workbook;
    if (move.arriving_from)
        undo->partner = move.arriving_from;
    if (undo->partner != undo->home && !move.is_return) {
        undo->of_partner.reset(new RelocationUndo);
        undo->of_partner->home = undo->of_partner->partner = undo->partner;
    }
    undo->expressions.reserve(dependents.size());
    BrokenReferences theirs = {.change = ++latest_change, .back = back}, *broken = back ? &theirs : nullptr;
    Followers followers(move, broken, *undo);
    for (Dependent *dep : dependents)
        followers.follow(dep);
    if (relocation_shifts_all(move))
        move.origin_sheet->deps->readers.shift(*move.shift);
    for (Dependent *dep : followers.unlinked)
        dependent_link(dep);
    relocate_names(move, broken, *undo);
    undo->rules = validations_relocate(move, broken, undo->home, undo->partner,
                                       undo->of_partner ? &undo->of_partner->rules : nullptr);
    if (IS_SHEET(move.origin_sheet)) {
        CellLinks links(move.origin_sheet->workbook);
        links.follow(move);
        links.write();
        if (!links.empty() && undo->of_partner && move.origin_sheet->workbook == undo->partner)
            undo->of_partner->links.push_back(links);
        if (!links.empty())
            undo->links.push_back(std::move(links));
    }
    for (const Sheet *sheet : followers.sheets)
        sheet_flag_status_update_range(sheet, nullptr);
    if (back)
        past_move_note(move, *back, theirs.change);
    if (theirs.any)
        undo->changes.push_back(theirs.change);
    return undo->is_empty() ? nullptr : std::move(undo);
}

OwnedRelocationUndo dependents_relocate(const QdlExprRelocateInfo *move)
{
    g_return_val_if_fail(move != nullptr, nullptr);
    if (move->col_offset == 0 && move->row_offset == 0 && move->origin_sheet == move->target_sheet)
        return nullptr;
    if (!move->origin_sheet->deps)
        return nullptr;
    if (!IS_SHEET(move->origin_sheet) || !IS_SHEET(move->target_sheet)) // a workbook that wasn't open
        return relocate(*move, nullptr);
    if (move->shift) {
        const ColRowShift reverse = move->shift->reverse();
        const QdlExprRelocateInfo back = relocation_by_shift(move->origin_sheet, reverse, move->origin);
        return relocate(*move, &back);
    }
    QdlExprRelocateInfo back = {.origin = move->origin,
                                .origin_sheet = move->target_sheet,
                                .target_sheet = move->origin_sheet,
                                .col_offset = -move->col_offset,
                                .row_offset = -move->row_offset,
                                .is_return = true};
    range_translate(&back.origin, move->col_offset, move->row_offset);
    return relocate(*move, &back);
}

// `home` and `partner`: in whose lists of commands the change stands. What is saved for such a list stays as it is: see
// `comes_home`.
static void repair(uint64_t change, const Workbook *home, const Workbook *partner)
{
    const QdlExprRewriteInfo request = {.kind = QDL_EXPR_REWRITE_REPAIR, .change = change};
    QdlExprRewriteInfo at_place = request;
    const PastMove *past = past_move_of(home, change);
    BrokenReferences broken = past ? broken_by(*past) : BrokenReferences();
    if (past) {
        at_place.relocate = past->move;
        at_place.broken = &broken;
    }
    for (Dependent *dep : dependents_to_repair(change)) {
        const Workbook *wb = dep->sheet->workbook;
        if (dependent_type(dep) == DEPENDENT_SAVED_CELL && (wb == home || wb == partner))
            continue;
        eval_pos_init_dep(&at_place.pos, dep);
        const OwnedExpr whole(qdl_expr_rewrite(dep->expression, &at_place));
        if (!whole)
            continue;
        dependent_set_expr(dep, whole.get());
        dependent_link(dep);
        if (dependent_type(dep) == DEPENDENT_SAVED_CELL)
            workbook_has_changed(dep->sheet->workbook);
        if (dependent_is_copy(dep))
            continue;
        dependent_queue_recalc(dep);
        sheet_set_dirty(dep->sheet, true);
    }
    each_name([&](QdlNamedExpr *nexpr) {
        if (QdlExpr *whole = qdl_expr_rewrite(nexpr->expr, &request))
            expr_name_set_expr(nexpr, whole);
    });
    validations_repair(request);
}

void references_repair(uint64_t change, const Workbook *home)
{
    repair(change, home, home);
}

void dependents_unrelocate(OwnedRelocationUndo undo)
{
    if (!undo)
        return;
    validations_unrelocate(std::move(undo->rules), undo->home);
    for (; !undo->links.empty(); undo->links.pop_back())
        undo->links.back().restore();
    while (!undo->names.empty()) {
        const OldName &old = undo->names.back();
        if (old.name->active || sheet_is_away(old.name->pos.sheet))
            expr_name_set_expr(old.name.get(),
                               qdl_expr_as_it_was(old.expr.get(), old.name->expr, old.name->pos.sheet, undo->home));
        undo->names.pop_back();
    }
    Present present;
    for (; !undo->expressions.empty(); undo->expressions.pop_back()) {
        const OldExpression &old = undo->expressions.back();
        Dependent *dep = present.find(old);
        if (!dep)
            continue;
        constexpr DependentFlags outside = DEPENDENT_GOES_INTERBOOK | DEPENDENT_USES_NAME;
        const bool may_read_others = dep->expression && (!dependent_is_linked(dep) || dep->flags & outside);
        const OwnedExpr expr(may_read_others
                                 ? qdl_expr_as_it_was(old.expr.get(), dep->expression, old.sheet, undo->home)
                                 : qdl_expr_ref(old.expr.get()));
        // Moving the cells back has brought most references back, too; linking them again takes long.
        if (!dependent_is_linked(dep) || !qdl_expr_equal(dep->expression, expr.get())) {
            // Not by the cell's own setter, which refuses a part of an array formula.
            dependent_set_expr(dep, expr.get());
            dependent_link(dep);
        }
        dependent_queue_recalc(dep);
    }
    for (; !undo->changes.empty(); undo->changes.pop_back())
        repair(undo->changes.back(), undo->home, undo->partner);
}

void dependents_exchange(OwnedRelocationUndo &undo, const Workbook *home)
{
    if (!undo)
        return;
    OwnedRelocationUndo now(new RelocationUndo);
    now->home = now->partner = undo->home ? nullptr : home;
    Present present;
    for (const OldExpression &old : undo->expressions)
        if (const Dependent *dep = present.find(old))
            now->expressions.push_back({old.dep, old.sheet, old.pos, OwnedExpr(qdl_expr_ref(dep->expression))});
    for (const OldName &old : undo->names)
        now->names.push_back({Owned<QdlNamedExpr, expr_name_unref>(expr_name_ref(old.name.get())),
                              OwnedExpr(qdl_expr_ref(old.name->expr))});
    now->rules = validations_now(undo->rules);
    dependents_unrelocate(std::exchange(undo, std::move(now)));
}

void dependents_follow_copy(Sheet *source, const Range &area, Sheet *copy)
{
    QdlExprRewriteInfo move = {.kind = QDL_EXPR_REWRITE_RELOCATE,
                               .relocate = {.origin = area, .origin_sheet = source, .target_sheet = copy}};
    QdlExprRewriteInfo look_up = {.kind = QDL_EXPR_REWRITE_NAME, .copied = source};
    validations_follow_copy(move.relocate);
    if (copy->names)
        validations_look_up_names(source, copy);
    hlinks_follow_copy(source, copy);
    parse_pos_init_sheet(&look_up.name_pos, copy);
    for (Dependent *dep : sheet_dependents(copy)) {
        eval_pos_init_dep(&move.pos, dep);
        OwnedExpr expr(qdl_expr_rewrite(dep->expression, &move));
        if (copy->names)
            if (QdlExpr *found = qdl_expr_rewrite(expr ? expr.get() : dep->expression, &look_up))
                expr.reset(found);
        if (!expr)
            continue;
        dependent_set_expr(dep, expr.get());
        dependent_link(dep);
        dependent_queue_recalc(dep);
    }
}

void dependents_link(const std::vector<Dependent *> &dependents, const QdlExprRewriteInfo *rwinfo)
{
    for (Dependent *dep : dependents) {
        if (dependent_is_linked(dep) || (!dependent_is_copy(dep) && (!IS_SHEET(dep->sheet) || !dep->sheet->deps)))
            continue;
        if (rwinfo && rewrite_loses(*rwinfo, dep->sheet))
            continue;
        dependent_link(dep);
        dependent_queue_recalc(dep);
    }
}

// ---- The end of a sheet

// Whoever reads the sheet of this container from outside no longer does.
static void readers_leave(QdlDepContainer &deps, const QdlExprRewriteInfo &info)
{
    Gathering gather;
    deps.readers.each(whole_sheet, 0, [&](Dependent *reader) {
        if (!rewrite_loses(info, reader->sheet))
            gather(reader);
    });
    const std::vector<Dependent *> readers = gather.take();

    for (QdlNamedExpr *nexpr : std::vector(deps.names.begin(), deps.names.end()))
        if (QdlExpr *rest = nexpr->pos.sheet && rewrite_loses(info, nexpr->pos.sheet)
                                ? nullptr
                                : qdl_expr_rewrite(nexpr->expr, &info))
            expr_name_set_expr(nexpr, rest);
    std::vector<Dependent *> rewritten;
    for (Dependent *dep : readers) {
        const OwnedExpr rest(qdl_expr_rewrite(dep->expression, &info));
        if (!rest) {
            dependent_queue_recalc(dep); // it reads the sheet by way of a name, or of what its last evaluation found
            continue;
        }
        dependent_set_expr(dep, rest.get());
        rewritten.push_back(dep);
    }
    dependents_link(rewritten, &info);
}

uint64_t sheet_readers_leave(Sheet *sheet, uint64_t change)
{
    BrokenReferences broken = {.change = change ? change : ++latest_change};
    readers_leave(*sheet->deps, {.kind = QDL_EXPR_REWRITE_SHEET, .broken = &broken, .sheet = sheet});
    return broken.change;
}

static void destroy_deps(Sheet *sheet, const QdlExprRewriteInfo &info)
{
    g_return_if_fail(IS_SHEET(sheet));
    qdl_named_expr_collection_free(std::exchange(sheet->names, nullptr));
    if (!sheet->deps)
        return;
    while (!sheet->deps->dynamic_deps.empty())
        dependent_drop_dynamic_deps(sheet->deps->dynamic_deps.begin()->first);
    // From here on nobody can register with the sheet, and whoever leaves it finds nothing to do.
    const std::unique_ptr<QdlDepContainer> deps(std::exchange(sheet->deps, nullptr));
    readers_leave(*deps, info);

    // The sheet's own dependents leave the other sheets and the names that they read.
    const DependentFlags outside =
        DEPENDENT_GOES_INTERSHEET | DEPENDENT_GOES_INTERBOOK | DEPENDENT_USES_NAME | DEPENDENT_HAS_3D;
    for (Dependent *dep : deps->dependents) {
        if (!dep)
            continue;
        if (dep->flags & outside)
            dependent_unlink(dep);
        dep->flags &= ~DEPENDENT_LINK_FLAGS;
    }
    std::erase_if(sheet->workbook->order_dependents, [&](const Dependent *dep) { return dep->sheet == sheet; });
}

void sheet_deps_destroy(Sheet *sheet)
{
    g_return_if_fail(IS_SHEET(sheet));
    if (sheet->deps) // else it is done already
        sheet_readers_leave(sheet);
    destroy_deps(sheet, {.kind = QDL_EXPR_REWRITE_SHEET, .sheet = sheet});
}

void workbook_deps_destroy(Workbook *wb)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    const QdlExprRewriteInfo info = {.kind = QDL_EXPR_REWRITE_WORKBOOK, .workbook = wb};
    wb->order_dependents.clear();
    qdl_named_expr_collection_free(std::exchange(wb->names, nullptr));
    for (Sheet *sheet : wb->sheets)
        destroy_deps(sheet, info);
}
