// Rules of validation follow the cells to which they refer, as formulas do. But one that compares its cells with each other, such as
// each with the one above, goes on doing so when rows come and go.

#pragma once

#include "core/formula/rewrite.h"
#include "core/sheet/kept_links.h"
#include "core/style/validation.h"

#include <vector>

// A rule as it was before the move, and where it stood.
struct OldValidation {
    Sheet *sheet;
    Range range;
    Owned<Validation, validation_unref> rule;
};

// To be called before the cells and their styles move. Answers what has changed in the workbook `home`, in whose undo list the
// move stands, and the rules that come there from another one. Those of others may break: see relocate.h. `of_partner`, which may
// be null, gets what has changed in the workbook `partner`.
std::vector<OldValidation> validations_relocate(const QdlExprRelocateInfo &info, BrokenReferences *broken,
                                                const Workbook *home, const Workbook *partner = nullptr,
                                                std::vector<OldValidation> *of_partner = nullptr);
// The rules of one workbook alone, when cells of another one have moved before.
void validations_follow(const Workbook *reader, const QdlExprRelocateInfo &info, BrokenReferences *broken);
void validations_repair(const QdlExprRewriteInfo &request);
// What stands on a copy of the origin, and names that, reads the copy, which is the target.
void validations_follow_copy(const QdlExprRelocateInfo &info);
// Likewise: a name that the copy has for itself is meant.
void validations_look_up_names(const Sheet *source, Sheet *copy);
std::vector<OldValidation> validations_now(const std::vector<OldValidation> &old); // what stands in the same places
// The rules of a sheet that leaves its workbook and may come back. Meanwhile they follow the cells of other workbooks.
struct KeptValidation {
    OldValidation old;
    KeptExpr expr[2];
};
std::vector<KeptValidation> validations_leave(Sheet *sheet);
void validations_come_back(std::vector<KeptValidation> kept);
// When all is back in its place.
void validations_unrelocate(std::vector<OldValidation> old, const Workbook *home);
