// What refers to sheets from outside of them, also from other workbooks: formulas, names, charts and the rules for what
// may be typed. Deleting the sheets turns it into #REF!, and undo puts it back:
//
//     OutsideReferences references = outside_references_to(sheets);
//     ... the sheets go ...
//     outside_references_broke(references);
//     ... sheets of the same names come ...
//     outside_references_restore(std::move(references));

#pragma once

#include "core/formula/name.h"
#include "core/style/validation.h"

#include <string>
#include <vector>

struct Dependent;

struct OutsideReference {
    ParsePos pp; // from where it is seen: the place of a cell
    std::string text;
    Owned<QdlNamedExpr, expr_name_unref> name = nullptr;
    Dependent *dep = nullptr; // neither a name nor a cell
    std::string broken = {};  // what the deletion made of the text
};

struct OutsideRule {
    Sheet *sheet;
    Range range;
    Owned<Validation, validation_unref> rule;
    std::string texts[2]; // of its expressions; empty where there is none
};

struct OutsideReferences {
    std::vector<OutsideReference> expressions;
    std::vector<OutsideRule> rules;
};

OutsideReferences outside_references_to(const std::vector<Sheet *> &sheets);
void outside_references_broke(OutsideReferences &references);
// What has been changed since stays as it is.
void outside_references_restore(OutsideReferences references);
