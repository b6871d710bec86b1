// Dependents: everything that holds an expression and must be brought up to date when what it reads changes. Cells are
// the most numerous; charts, form controls and validation have kinds of their own.
//
// Each sheet has a container that knows which dependents the sheet owns, and who reads which of its cells and ranges. A
// linked dependent is entered in the containers of every sheet that its expression reads. Its expression never changes
// while it is linked: unlink, change, link again.
//
// Copies of cells that wait to be put back or pasted refer to cells, too, and follow those that other undo lists move.

#pragma once

#include "base/flags.h"
#include "core/formula/expr.h"

#include <cstdio>
#include <functional>

struct QdlDepContainer;
struct QdlNamedExpr;

enum DependentFlags : uint32_t {
    DEPENDENT_TYPE_MASK = 0xfff, // the number of its kind
    DEPENDENT_IS_LINKED = 0x1000,
    DEPENDENT_NEEDS_RECALC = 0x2000,
    DEPENDENT_BEING_CALCULATED = 0x4000,
    DEPENDENT_BEING_ITERATED = 0x8000,
    DEPENDENT_GOES_INTERSHEET = 0x10000,
    DEPENDENT_GOES_INTERBOOK = 0x20000,
    DEPENDENT_USES_NAME = 0x40000,
    DEPENDENT_HAS_3D = 0x80000,
    DEPENDENT_LINKED_APART = 0x100000, // not just where its references point: see link_expr
    DEPENDENT_HAS_DYNAMIC_DEPS = 0x200000,
    DEPENDENT_LINK_FLAGS = 0x3ff000, // cleared when a dependent is unlinked
    DEPENDENT_FLAGGED = 0x1000000,   // while dependents are collected
    // The cells' own.
    CELL_IN_SHEET = 0x10000000,     // it stands in its sheet's store
    CELL_MERGE_CORNER = 0x20000000, // the top left of a merged region
    CELL_EXPR_PENDING = 0x40000000, // an expression was stored and never evaluated
    CELL_PASSING = 0x80000000,      // it stands for one of a filling, while a walk looks at that
};
FLAG_OPERATORS(DependentFlags)

enum DependentType {
    DEPENDENT_CELL = 1,
    DEPENDENT_DYNAMIC_DEP = 2,
    DEPENDENT_NAME = 3,
    // The copy of a cell, with the place of that. It is never evaluated, and linked where cells move while it waits: what
    // was saved for an undo in other workbooks, what was copied by a person on all other sheets.
    DEPENDENT_SAVED_CELL = 4,
    DEPENDENT_COPIED_CELL = 5
};

// The head of every dependent's record.
struct Dependent {
    DependentFlags flags;
    uint32_t place;      // in its container's list, while it is linked
    Sheet *sheet;        // the owner, or null
    QdlExpr *expression; // a reference, or null
};

struct DependentClass {
    void (*eval)(Dependent *dep);
    void (*set_expr)(Dependent *dep, QdlExpr *new_expr); // before it is stored; may be null
    void (*debug_name)(const Dependent *dep, FILE *out);
};

inline DependentType dependent_type(const Dependent *dep)
{
    return DependentType(dep->flags & DEPENDENT_TYPE_MASK);
}
inline bool dependent_is_cell(const Dependent *dep)
{
    return dependent_type(dep) == DEPENDENT_CELL;
}
inline bool dependent_is_copy(const Dependent *dep)
{
    return dependent_type(dep) == DEPENDENT_SAVED_CELL || dependent_type(dep) == DEPENDENT_COPIED_CELL;
}
inline bool dependent_is_linked(const Dependent *dep)
{
    return dep->flags & DEPENDENT_IS_LINKED;
}
inline bool dependent_needs_recalc(const Dependent *dep)
{
    return dep->flags & DEPENDENT_NEEDS_RECALC;
}
// The cell from which its references are seen: a cell's own place, A1 for what is neither a cell nor a copy.
CellPos dependent_pos(const Dependent *dep);

void dependent_types_init();
void dependent_types_shutdown();
int dependent_type_register(const DependentClass *klass); // the number of the new kind; the record isn't copied

// Give the dependent a sheet, for good, or another expression. Neither links it when it has no expression.
void dependent_set_sheet(Dependent *dep, Sheet *sheet);
void dependent_set_expr(Dependent *dep, QdlExpr *new_expr); // unlinks it; the caller links it again
void dependent_link(Dependent *dep);
void dependent_unlink(Dependent *dep);

// During its evaluation: `dep` also reads this range, which its expression doesn't name.
void dependent_add_dynamic_dep(Dependent *dep, const Value *range);

// Everyone who reads a cell.
void cell_foreach_dep(const Cell *cell, void (*func)(Dependent *dep, void *user), void *user);
std::vector<Dependent *> cell_collect_deps(const Cell *cell);
// The cells, on any sheet, whose formulas read some of a range; some more than once.
void range_each_reader(const Sheet *sheet, const Range &range, const std::function<void(const Cell *reader)> &function);

QdlDepContainer *qdl_dep_container_new(); // ended by sheet_deps_destroy
// The linked dependents that a sheet owns, in the order in which they were linked.
std::vector<Dependent *> sheet_dependents(const Sheet *sheet);
// A name whose expression refers to the container's sheet.
void qdl_dep_container_add_name(QdlDepContainer *deps, QdlNamedExpr *nexpr);
void qdl_dep_container_remove_name(QdlDepContainer *deps, QdlNamedExpr *nexpr);

void dependent_debug_name(const Dependent *dep, FILE *out);
void qdl_dep_container_dump(const QdlDepContainer *deps);
