/*
 * Keeps account of who reads which cells, so that a change can be passed on to its readers.
 * dependent_link walks an expression and enters the dependent in the reader index of each sheet it
 * refers to, in the names it uses and in the list of its own sheet; dependent_unlink makes the
 * same walk and takes the entries out again. Expression, position and order of sheets must
 * therefore be the same in both walks, so unlink first and change afterwards. What an evaluation
 * reads beyond its expression is entered through a DynamicDep and goes with the unlinking at the
 * latest.
 */
#include "core/formula/dependent.h"

#include "core/formula/dep_container.h"
#include "core/formula/function.h"
#include "core/formula/name.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell.h"
#include "core/value/cell_name.h"
#include "core/workbook/absent_sheet.h"
#include "core/workbook/workbook.h"

// ---- Kinds

static std::vector<const DependentClass *> *dep_classes;

void dependent_types_init()
{
    g_return_if_fail(dep_classes == nullptr);
    static const DependentClass dynamic = {[](Dependent *) {}, nullptr,
                                           [](const Dependent *dep, FILE *out) { fprintf(out, "DynamicDep%p", dep); }};
    static const DependentClass name = {[](Dependent *) {}, nullptr,
                                        [](const Dependent *dep, FILE *out) { fprintf(out, "Name%p", dep); }};
    static const DependentClass copy = {[](Dependent *) {}, nullptr,
                                        [](const Dependent *dep, FILE *out) { fprintf(out, "Copy%p", dep); }};
    // A kind's number is its index here: 0 and 1 have no class, 2 to 5 are built in, and
    // dependent_type_register hands out numbers from 6 on. The registered pointer itself is kept,
    // so a class must outlive its use here.
    dep_classes = new std::vector<const DependentClass *>{nullptr, nullptr, &dynamic, &name, &copy, &copy};
}

void dependent_types_shutdown()
{
    g_return_if_fail(dep_classes != nullptr);
    delete dep_classes;
    dep_classes = nullptr;
}

int dependent_type_register(const DependentClass *klass)
{
    g_return_val_if_fail(dep_classes != nullptr, 0);
    const int number = int(dep_classes->size());
    dep_classes->push_back(klass);
    g_return_val_if_fail(number <= int(DEPENDENT_TYPE_MASK), number);
    return number;
}

const DependentClass *dependent_class(const Dependent *dep)
{
    const size_t number = dependent_type(dep);
    return dep_classes && number < dep_classes->size() ? (*dep_classes)[number] : nullptr;
}

CellPos dependent_pos(const Dependent *dep)
{
    // Other kinds have no place of their own and count as standing in the first column and row,
    // from where their relative references are worked out. The cast needs the Dependent to be the
    // first member of a Cell.
    return dependent_is_cell(dep) || dependent_is_copy(dep) ? reinterpret_cast<const Cell *>(dep)->pos : CellPos{0, 0};
}

// ---- Entering what an expression reads

// Whether a relative reference leaves the sheet, and means a cell at the other end of it.
static bool wraps(const CellRef &ref, const CellPos &pos, const CellPos &meant)
{
    // A reference three columns to the left, read in column 1, adds up to -2; the column it was
    // resolved to lies on the sheet and differs, which shows the wrap.
    return (ref.col_relative && pos.col + ref.col != meant.col) || (ref.row_relative && pos.row + ref.row != meant.row);
}

// Calls `enter(sheet, range)` for each sheet on which a reference lies, and tells how far it goes.
template <class Function>
static DependentFlags each_sheet_of(const Dependent *dep, const CellRef &a, const CellRef &b, Function &&enter)
{
    const CellPos pos = dependent_pos(dep);
    Range range;
    cellref_get_abs_pos(&a, &pos, &range.start);
    cellref_get_abs_pos(&b, &pos, &range.end);
    DependentFlags flags = {};
    if (wraps(a, pos, range.start) || wraps(b, pos, range.end))
        flags |= DEPENDENT_LINKED_APART;
    range_normalize(&range);

    // A reference without a sheet means the dependent's own, and a second end without one means
    // the sheet of the first.
    Sheet *first = a.sheet ? a.sheet : dep->sheet;
    Sheet *last = b.sheet ? b.sheet : first;
    const auto is_gone = [](const Sheet *sheet) { return !IS_SHEET(sheet) && !absent_sheet_uri(sheet); };
    if (is_gone(first) || is_gone(last))
        return {};
    if (first->workbook != dep->sheet->workbook)
        flags |= DEPENDENT_GOES_INTERBOOK;
    else if (first != dep->sheet)
        flags |= DEPENDENT_GOES_INTERSHEET;
    if (first == last) {
        enter(first, range);
        return flags;
    }
    // Nobody knows which sheets lie between those of a closed workbook; and a copy needs only follow the ends.
    if (!first->workbook || !last->workbook || dependent_is_copy(dep)) {
        enter(first, range);
        enter(last, range);
        return flags | DEPENDENT_HAS_3D;
    }
    g_return_val_if_fail(first->workbook == last->workbook, flags);
    // The ends may stand in either order: indices 4 and 2 give the sheets 2, 3 and 4. Since the
    // present order decides, a move of sheets between linking and unlinking would leave entries
    // behind.
    const auto [low, high] = std::minmax(first->index_in_wb, last->index_in_wb);
    for (Sheet *sheet : first->workbook->sheets)
        if (sheet->index_in_wb >= low && sheet->index_in_wb <= high)
            enter(sheet, range);
    return flags | DEPENDENT_HAS_3D;
}

// Whether a dependent is entered in a sheet that it reads.
static bool is_followed(const Dependent *dep, const Sheet *sheet)
{
    // A copied cell is entered only in sheets other than its own, other copies only in other
    // workbooks. unlink_range doesn't ask this, so for a copy it also calls remove for ranges that
    // were passed over here.
    return !dependent_is_copy(dep) ||
           (dependent_type(dep) == DEPENDENT_COPIED_CELL ? sheet != dep->sheet
                                                         : sheet->workbook != dep->sheet->workbook);
}

// Of another workbook whose sheets a formula spans: it must be told when their order changes. Null for the formula's own, which
// dependent_link enters.
static Workbook *spanned_elsewhere(const Dependent *dep, const CellRef &a, DependentFlags flags)
{
    const bool spans = flags & DEPENDENT_HAS_3D && flags & DEPENDENT_GOES_INTERBOOK && !dependent_is_copy(dep);
    // While the sheets of a workbook are being reordered, its set of order_dependents stays as it
    // is, though dependents may be unlinked and linked again meanwhile.
    return spans && a.sheet && a.sheet->workbook && !a.sheet->workbook->being_reordered ? a.sheet->workbook : nullptr;
}

static DependentFlags link_range(Dependent *dep, const CellRef &a, const CellRef &b)
{
    const DependentFlags flags = each_sheet_of(dep, a, b, [&](Sheet *sheet, const Range &range) {
        if (!is_followed(dep, sheet))
            return;
        if (QdlDepContainer *deps = sheet_dep_container(sheet))
            deps->readers.add(range, dep);
    });
    if (Workbook *wb = spanned_elsewhere(dep, a, flags))
        wb->order_dependents.insert(dep);
    return flags;
}

static DependentFlags unlink_range(Dependent *dep, const CellRef &a, const CellRef &b)
{
    const DependentFlags flags = each_sheet_of(dep, a, b, [&](Sheet *sheet, const Range &range) {
        if (sheet->deps)
            sheet->deps->readers.remove(range, dep);
    });
    if (Workbook *wb = spanned_elsewhere(dep, a, flags))
        wb->order_dependents.erase(dep);
    return flags;
}

// Who holds a broken reference, by the number of the change that broke it.
static std::unordered_map<uint64_t, std::unordered_set<Dependent *>> broken;

static DependentFlags link_constant(Dependent *dep, const QdlExpr *node, bool linking)
{
    // Linking notes the dependent under the number of the change; unlinking strikes it out and
    // drops a set that has become empty. A dependent with two such nodes of one change stands
    // there once, and the second node finds nothing more to strike out.
    if (node->original && linking) {
        broken[node->change].insert(dep);
    } else if (const auto found = node->original ? broken.find(node->change) : broken.end(); found != broken.end()) {
        found->second.erase(dep);
        if (found->second.empty())
            broken.erase(found);
    }
    DependentFlags flags = node->original ? DEPENDENT_GOES_INTERBOOK : DependentFlags();
    if (node->constant->type == VALUE_CELLRANGE)
        flags |= (linking ? link_range : unlink_range)(dep, node->constant->v_range.a, node->constant->v_range.b);
    return flags;
}

std::vector<Dependent *> dependents_to_repair(uint64_t change)
{
    // The answer is a copy in no particular order, so the caller may unlink and link while going
    // through it, although that alters the sets.
    const auto found = broken.find(change);
    return found == broken.end() ? std::vector<Dependent *>()
                                 : std::vector<Dependent *>(found->second.begin(), found->second.end());
}

static DependentFlags call_linker(Dependent *dep, const QdlExpr *call, bool linking)
{
    QdlFunc *func = call->call.func;
    // Loading comes before the look at func->linker, as a stub may get its linker only then.
    if (linking && func->fn_type == QDL_FUNC_TYPE_STUB)
        qdl_func_load_stub(func);
    if (!(linking ? bool(func->linker) : bool(func->unlinker)))
        return {};
    EvalPos pos;
    FunctionEvalInfo ei = {eval_pos_init_dep(&pos, dep), call};
    if (linking)
        return DependentFlags(func->linker(&ei)) | DEPENDENT_LINKED_APART;
    func->unlinker(&ei);
    return {};
}

// Enters a dependent wherever its expression reads, or takes it out there, and tells how far it reads. Unlinking must
// find the names as linking left them.
static DependentFlags link_expr(Dependent *dep, const QdlExpr *tree, bool linking)
{
    const auto range = linking ? link_range : unlink_range;
    DependentFlags flags = {};
    std::unordered_set<const QdlNamedExpr *> names; // met so far: each is followed once
    static std::vector<const QdlExpr *> open;       // shared by calls within calls, each above the other's part
    const size_t bottom = open.size();
    open.push_back(tree);
    // Only what lies above bottom belongs to this call. The node is copied and taken off before it
    // is handled, since handling it may push more and move the vector's storage.
    while (open.size() > bottom) {
        const QdlExpr *node = open.back();
        open.pop_back();
        switch (node->oper) {
        case QDL_EXPR_OP_CELLREF:
            flags |= range(dep, node->ref, node->ref);
            break;
        case QDL_EXPR_OP_CONSTANT:
            flags |= link_constant(dep, node, linking);
            break;
        case QDL_EXPR_OP_NAME: {
            if (dependent_is_copy(dep)) // the name follows by itself
                break;
            QdlNamedExpr *nexpr = node->name.named_expr;
            flags |= DEPENDENT_USES_NAME;
            // Names that refer to each other would otherwise keep the walk going for ever: with a
            // name that leads to a second and back, the first is passed over when it comes again.
            if (!names.insert(nexpr).second)
                break;
            if (linking)
                expr_name_add_dep(nexpr, dep);
            else
                expr_name_remove_dep(nexpr, dep);
            // The dependent reads whatever the name reads, so it is entered there itself, with
            // relative references taken from its own position.
            if (nexpr->active && nexpr->expr)
                open.push_back(nexpr->expr);
            break;
        }
        case QDL_EXPR_OP_ARRAY:
            flags |= DEPENDENT_LINKED_APART;
            // Only the corner cell carries the array's expression; the others read the corner. A
            // cell at column 4, row 6 with the offsets x = 1 and y = 2 refers to column 3, row 4,
            // given as an absolute reference so that the position isn't added again.
            if (node->array.x == 0 && node->array.y == 0) {
                open.push_back(node->array.corner_expr);
            } else {
                const CellPos pos = dependent_pos(dep);
                const CellRef corner = {dep->sheet, pos.col - node->array.x, pos.row - node->array.y, false, false};
                range(dep, corner, corner);
            }
            break;
        case QDL_EXPR_OP_FUNCALL:
            // The function's own linker comes on top of the arguments, which are walked below in
            // any case.
            if (!dependent_is_copy(dep))
                flags |= call_linker(dep, node, linking);
            [[fallthrough]];
        default:
            for (const QdlExpr *child : qdl_expr_children(node))
                open.push_back(child);
        }
    }
    return flags;
}

// ---- Linking

void dependent_link(Dependent *dep)
{
    g_return_if_fail(dep != nullptr);
    g_return_if_fail(dep->expression != nullptr);
    g_return_if_fail(!(dep->flags & DEPENDENT_IS_LINKED));
    if (dependent_is_copy(dep)) { // no sheet owns it
        dep->flags |= link_expr(dep, dep->expression, true) | DEPENDENT_IS_LINKED;
        return;
    }
    g_return_if_fail(IS_SHEET(dep->sheet));
    g_return_if_fail(dep->sheet->deps != nullptr);

    QdlDepContainer *deps = dep->sheet->deps;
    // Unlinking leaves gaps, which are closed once they outnumber the linked ones by more than 64:
    // with 100 linked, at 265 entries. Not during a walk, which goes by index and would miss some.
    // The order stays, but each place must be set anew, since dependent_unlink finds its entry by
    // it.
    if (deps->dependents.size() > 2 * deps->linked + 64 && deps->walks == 0) {
        std::erase(deps->dependents, nullptr);
        for (size_t i = 0; i < deps->dependents.size(); ++i)
            deps->dependents[i]->place = uint32_t(i);
    }
    dep->place = uint32_t(deps->dependents.size());
    deps->dependents.push_back(dep);
    ++deps->linked;

    dep->flags |= link_expr(dep, dep->expression, true) | DEPENDENT_IS_LINKED;
    Workbook *wb = dep->sheet->workbook;
    if (dep->flags & DEPENDENT_HAS_3D && !wb->being_reordered)
        wb->order_dependents.insert(dep);
}

void dependent_unlink(Dependent *dep)
{
    g_return_if_fail(dep != nullptr);
    g_return_if_fail(dependent_is_linked(dep));
    g_return_if_fail(dep->expression != nullptr);
    if (dependent_is_copy(dep)) {
        link_expr(dep, dep->expression, false);
        dep->flags &= ~DEPENDENT_LINK_FLAGS;
        return;
    }
    g_return_if_fail(IS_SHEET(dep->sheet));

    link_expr(dep, dep->expression, false);
    if (QdlDepContainer *deps = dep->sheet->deps) {
        // A gap is left instead of moving the rest, so the places of the others stay right and a
        // running walk goes on undisturbed.
        deps->dependents[dep->place] = nullptr;
        --deps->linked;
    }
    Workbook *wb = dep->sheet->workbook;
    // The flag for references across sheets isn't asked, because dependent_add_dynamic_dep may
    // have put the dependent in this set without setting it.
    if (!wb->order_dependents.empty() && !wb->being_reordered)
        wb->order_dependents.erase(dep);
    dependent_drop_dynamic_deps(dep);
    dep->flags &= ~DEPENDENT_LINK_FLAGS;
}

// After it got a sheet or an expression.
static void queue_changed(Dependent *dep)
{
    if (dep->sheet && !dep->sheet->workbook->recursive_dirty_enabled)
        dep->flags |= DEPENDENT_NEEDS_RECALC;
    else
        dependent_queue_recalc(dep);
}

void dependent_set_sheet(Dependent *dep, Sheet *sheet)
{
    g_return_if_fail(dep != nullptr);
    // A sheet is given once only. An expression set earlier couldn't be linked until now, as
    // references without a sheet need this one.
    g_return_if_fail(dep->sheet == nullptr);
    g_return_if_fail(!dependent_is_linked(dep));
    dep->sheet = sheet;
    if (dep->expression) {
        dependent_link(dep);
        queue_changed(dep);
    }
}

void dependent_set_expr(Dependent *dep, QdlExpr *new_expr)
{
    g_return_if_fail(dep != nullptr);
    if (dependent_is_linked(dep))
        dependent_unlink(dep);
    if (dependent_is_cell(dep)) {
        cell_set_expr_unsafe(reinterpret_cast<Cell *>(dep), new_expr);
        return;
    }
    const DependentClass *klass = dependent_class(dep);
    g_return_if_fail(klass);
    // The new expression is held before the old one is let go: if both are the same, it might
    // otherwise be freed in between.
    if (new_expr)
        qdl_expr_ref(new_expr);
    if (klass->set_expr)
        klass->set_expr(dep, new_expr);
    if (dep->expression)
        qdl_expr_unref(dep->expression);
    dep->expression = new_expr;
    // The dependent stays unlinked here; whoever wants it told of changes must call dependent_link
    // afterwards. A null expression only clears the old one.
    if (new_expr && !dependent_is_copy(dep))
        queue_changed(dep);
}

// ---- What an evaluation finds out

void dependent_add_dynamic_dep(Dependent *dep, const Value *range)
{
    g_return_if_fail(dep != nullptr);
    g_return_if_fail(range != nullptr && range->type == VALUE_CELLRANGE);
    if (!dependent_is_linked(dep)) // nobody would take it out again
        return;
    std::unique_ptr<DynamicDep> &dynamic = dep->sheet->deps->dynamic_deps[dep];
    if (!dynamic)
        dynamic.reset(new DynamicDep{{DependentFlags(DEPENDENT_DYNAMIC_DEP), 0, dep->sheet, nullptr}, dep, {}});
    dep->flags |= DEPENDENT_HAS_DYNAMIC_DEPS;
    const DependentFlags flags =
        each_sheet_of(dep, range->v_range.a, range->v_range.b, [&](Sheet *sheet, const Range &place) {
            if (!sheet->deps)
                return;
            sheet->deps->readers.add(place, &dynamic->base);
            dynamic->ranges.push_back({sheet, place});
        });
    if (flags & DEPENDENT_HAS_3D && !dep->sheet->workbook->being_reordered)
        dep->sheet->workbook->order_dependents.insert(dep);
}

void dependent_drop_dynamic_deps(Dependent *dep)
{
    if (!(dep->flags & DEPENDENT_HAS_DYNAMIC_DEPS))
        return;
    dep->flags &= ~DEPENDENT_HAS_DYNAMIC_DEPS;
    if (!dep->sheet->deps)
        return;
    const auto found = dep->sheet->deps->dynamic_deps.find(dep);
    g_return_if_fail(found != dep->sheet->deps->dynamic_deps.end());
    for (const GlobalRange &place : found->second->ranges)
        if (place.sheet->deps)
            place.sheet->deps->readers.remove(place.range, &found->second->base);
    dep->sheet->deps->dynamic_deps.erase(found);
}

// ---- Containers

QdlDepContainer *qdl_dep_container_new()
{
    return new QdlDepContainer;
}

QdlDepContainer *sheet_dep_container(Sheet *sheet)
{
    if (!sheet->deps && !IS_SHEET(sheet) && absent_sheet_uri(sheet))
        sheet->deps = qdl_dep_container_new();
    return sheet->deps;
}

void qdl_dep_container_add_name(QdlDepContainer *deps, QdlNamedExpr *nexpr)
{
    if (!deps->names.insert(nexpr).second)
        g_warning("Name being registered multiple times ?");
}

void qdl_dep_container_remove_name(QdlDepContainer *deps, QdlNamedExpr *nexpr)
{
    if (!deps->names.erase(nexpr))
        g_warning("Unregistered name being being removed ?");
}

std::vector<Dependent *> sheet_dependents(const Sheet *sheet)
{
    if (!sheet->deps)
        return {};
    std::vector<Dependent *> linked = sheet->deps->dependents;
    std::erase(linked, nullptr);
    return linked;
}

void cell_foreach_dep(const Cell *cell, void (*func)(Dependent *dep, void *user), void *user)
{
    g_return_if_fail(cell != nullptr);
    for (Dependent *dep : cell_collect_deps(cell))
        func(dep, user);
}

std::vector<Dependent *> cell_collect_deps(const Cell *cell)
{
    g_return_val_if_fail(cell != nullptr, std::vector<Dependent *>());
    // An owner that reads the cell both by its expression and dynamically can come twice.
    std::vector<Dependent *> all;
    if (QdlDepContainer *deps = cell->base.sheet->deps)
        deps->readers.each({cell->pos, cell->pos}, 0, [&](Dependent *dep) { all.push_back(dependent_to_notify(dep)); });
    return all;
}

void range_each_reader(const Sheet *sheet, const Range &range, const std::function<void(const Cell *reader)> &function)
{
    if (sheet->deps)
        sheet->deps->readers.each(range, 0, [&](const Dependent *dep) {
            if (dependent_is_cell(dep))
                function(reinterpret_cast<const Cell *>(dep));
        });
}

// ---- For a look inside

void dependent_debug_name(const Dependent *dep, FILE *out)
{
    g_return_if_fail(dep != nullptr);
    g_return_if_fail(out != nullptr);
    g_return_if_fail(dep_classes);
    if (dep->sheet)
        fprintf(out, "%s!", dep->sheet->name_unquoted.c_str());
    else
        g_warning("Invalid dep, missing sheet");
    if (dependent_is_cell(dep)) {
        fputs(cell_name(reinterpret_cast<const Cell *>(dep)), out);
        return;
    }
    const DependentClass *klass = dependent_class(dep);
    g_return_if_fail(klass);
    klass->debug_name(dep, out);
}

static void dump_readers(const ReaderSet &readers)
{
    const char *separator = "(";
    readers.each([&](const Dependent *dep) {
        fputs(separator, stdout);
        dependent_debug_name(dep, stdout);
        separator = ", ";
    });
    fputs(")\n", stdout);
}

void qdl_dep_container_dump(const QdlDepContainer *deps)
{
    g_return_if_fail(deps != nullptr);
    using Entry = std::pair<Range, const ReaderSet *>;
    std::vector<Entry> ranges, singles;
    const_cast<QdlDepContainer *>(deps)->readers.each_place(whole_sheet, 0, [&](const Range &r, const ReaderSet &set) {
        (range_is_singleton(&r) ? singles : ranges).emplace_back(r, &set);
    });
    for (int bucket = colrow_segment(SHEET_MAX_ROWS - 1); bucket >= 0; --bucket) {
        const int first = bucket * COLROW_SEGMENT_SIZE, last = first + COLROW_SEGMENT_SIZE - 1;
        std::vector<Entry> inside;
        // A range is listed under each bucket of rows that it touches, so one that spans three
        // buckets is printed three times.
        for (const Entry &entry : ranges)
            if (entry.first.start.row <= last && entry.first.end.row >= first)
                inside.push_back(entry);
        if (!inside.empty())
            printf("Bucket %d (%d-%d): Range hash size %d: range over which cells in list depend\n", bucket, first,
                   last, int(inside.size()));
        for (const auto &[range, readers] : inside) {
            printf("\t%s:", cellpos_as_string(&range.start));
            printf("%s <- ", cellpos_as_string(&range.end));
            dump_readers(*readers);
        }
    }
    if (!singles.empty())
        printf("Single hash size %d: cell on which list of cells depend\n", int(singles.size()));
    for (const auto &[range, readers] : singles) {
        printf("\t%s <- ", cellpos_as_string(&range.start));
        dump_readers(*readers);
    }
}
