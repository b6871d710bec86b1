#include "core/formula/dependent.h"

#include "core/formula/function.h"
#include "core/sheet/cell.h"
#include "core/sheet/sheet.h"

#include <algorithm>
#include <functional>

namespace {

struct RangeReaders {
    Range range;
    std::vector<Dependent *> readers;
};

} // namespace

struct QdlDepContainer {
    std::vector<Dependent *> dependents; // in linking order; null where one was unlinked
    std::unordered_map<guint, std::vector<Dependent *>> singles; // by cellpos_hash, which is exact on a sheet
    std::vector<RangeReaders> ranges;
};

QdlDepContainer *qdl_dep_container_new()
{
    return new QdlDepContainer;
}

void qdl_dep_container_free(QdlDepContainer *deps)
{
    delete deps;
}

CellPos dependent_pos(const Dependent *dep)
{
    return dependent_is_cell(dep) ? reinterpret_cast<const Cell *>(dep)->pos : CellPos{0, 0};
}

// Calls `single` and `range` for what an expression reads.
static void each_reference(const QdlExpr *expr, const EvalPos *pos,
                           const std::function<void(QdlDepContainer *, const Range &)> &enter)
{
    std::vector<const QdlExpr *> open = {expr};
    while (!open.empty()) {
        const QdlExpr *node = open.back();
        open.pop_back();
        for (const QdlExpr *child : qdl_expr_children(node))
            open.push_back(child);
        RangeRef ref;
        if (node->oper == QDL_EXPR_OP_CELLREF)
            ref = {node->ref, node->ref};
        else if (node->oper == QDL_EXPR_OP_CONSTANT && node->constant->type == VALUE_CELLRANGE)
            ref = node->constant->v_range;
        else
            continue;
        Sheet *first, *last;
        Range range;
        rangeref_normalize(&ref, pos, &first, &last, &range);
        if (IS_SHEET(first) && first->deps)
            enter(first->deps, range);
    }
}

static std::vector<Dependent *> &readers_of(QdlDepContainer *deps, const Range &range)
{
    if (range_is_singleton(&range))
        return deps->singles[cellpos_hash(&range.start)];
    for (RangeReaders &entry : deps->ranges)
        if (entry.range == range)
            return entry.readers;
    return deps->ranges.emplace_back(RangeReaders{range, {}}).readers;
}

void dependent_link(Dependent *dep)
{
    g_return_if_fail(dep != nullptr);
    g_return_if_fail(dep->expression != nullptr);
    g_return_if_fail(!(dep->flags & DEPENDENT_IS_LINKED));
    g_return_if_fail(IS_SHEET(dep->sheet));
    dep->place = uint32_t(dep->sheet->deps->dependents.size());
    dep->sheet->deps->dependents.push_back(dep);
    EvalPos pos;
    eval_pos_init_dep(&pos, dep);
    each_reference(dep->expression, &pos, [&](QdlDepContainer *deps, const Range &range) {
        std::vector<Dependent *> &readers = readers_of(deps, range);
        if (std::find(readers.begin(), readers.end(), dep) == readers.end())
            readers.push_back(dep);
    });
    dep->flags |= DEPENDENT_IS_LINKED;
}

void dependent_unlink(Dependent *dep)
{
    g_return_if_fail(dep != nullptr);
    g_return_if_fail(dependent_is_linked(dep));
    EvalPos pos;
    eval_pos_init_dep(&pos, dep);
    each_reference(dep->expression, &pos,
                   [&](QdlDepContainer *deps, const Range &range) { std::erase(readers_of(deps, range), dep); });
    if (dep->sheet->deps)
        dep->sheet->deps->dependents[dep->place] = nullptr;
    dep->flags &= ~DEPENDENT_LINK_FLAGS;
}

std::vector<Dependent *> cell_collect_deps(const Cell *cell)
{
    const QdlDepContainer *deps = cell->base.sheet->deps;
    std::vector<Dependent *> all;
    for (const RangeReaders &entry : deps->ranges)
        if (range_contains(&entry.range, cell->pos.col, cell->pos.row))
            all.insert(all.end(), entry.readers.begin(), entry.readers.end());
    if (auto found = deps->singles.find(cellpos_hash(&cell->pos)); found != deps->singles.end())
        all.insert(all.end(), found->second.begin(), found->second.end());
    return all;
}

std::vector<Dependent *> sheet_dependents(const Sheet *sheet)
{
    std::vector<Dependent *> linked = sheet->deps->dependents;
    std::erase(linked, nullptr);
    return linked;
}
