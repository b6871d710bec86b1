// A sheet's dependency container, for the files that link, queue and relocate. Everybody else asks dependent.h.

#pragma once

#include "core/formula/reader_index.h"
#include "core/sheet/sheet.h"

#include <unordered_set>

// What a dependent read in its last evaluation though its expression doesn't name it. It stands in the containers in
// its owner's place, and goes when the owner is evaluated again or unlinked.
struct DynamicDep {
    Dependent base;
    Dependent *owner;
    std::vector<GlobalRange> ranges; // where it was entered
};

struct QdlDepContainer {
    std::vector<Dependent *> dependents;      // that the sheet owns, in linking order; null where one was unlinked
    size_t linked = 0;                        // those that aren't null
    int walks = 0;                            // while somebody goes through the list, its gaps stay
    bool has_new_results = false;             // of formulas, whoever asked for them: they are still to be painted
    ReaderIndex readers;                      // of the sheet's cells
    std::unordered_set<QdlNamedExpr *> names; // whose expressions refer to the sheet
    std::unordered_map<Dependent *, std::unique_ptr<DynamicDep>> dynamic_deps; // by owner
};

// Who is to be told when a reader's input changes.
inline Dependent *dependent_to_notify(Dependent *reader)
{
    return dependent_type(reader) == DEPENDENT_DYNAMIC_DEP ? reinterpret_cast<DynamicDep *>(reader)->owner : reader;
}

// Everyone whom the sheet owns, in linking order. The function may link and unlink dependents: who comes is visited too.
template <class Function>
void sheet_each_dependent(const Sheet *sheet, Function &&function)
{
    QdlDepContainer *deps = sheet->deps;
    if (!deps)
        return;
    ++deps->walks;
    for (size_t i = 0; i < deps->dependents.size(); ++i)
        if (Dependent *dep = deps->dependents[i])
            function(dep);
    --deps->walks;
}

// Null for a sheet that was deleted. One that is merely absent has readers, too.
QdlDepContainer *sheet_dep_container(Sheet *sheet);

const DependentClass *dependent_class(const Dependent *dep); // null for a kind that isn't registered

// Who holds references that were broken in the change of this number.
std::vector<Dependent *> dependents_to_repair(uint64_t change);

// Forgets what the dependent read beside its expression.
void dependent_drop_dynamic_deps(Dependent *dep);
