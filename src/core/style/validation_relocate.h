// Rules of validation follow the cells to which they refer, as formulas do.

#pragma once

#include "core/formula/rewrite.h"
#include "core/style/validation.h"

#include <vector>

// A rule as it was before the move, and where it stood.
struct OldValidation {
    Sheet *sheet;
    Range range;
    Owned<Validation, validation_unref> rule;
    Owned<Validation, validation_unref> left_elsewhere; // in another workbook: what has become of it
};

// To be called before the cells and their styles move. Answers what has changed.
std::vector<OldValidation> validations_relocate(const QdlExprRelocateInfo &info);
// Before an undo. Other workbooks have undo lists of their own: what a person has changed there since is left at that.
void validations_forget_changed(std::vector<OldValidation> &old);
// When all is back in its place.
void validations_unrelocate(std::vector<OldValidation> old);
