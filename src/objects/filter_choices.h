// What the drop-down list of an auto-filter's column offers: general choices, and the values that the column holds.

#pragma once

#include "core/sheet/filter.h"

#include <string>
#include <vector>

enum FilterChoiceKind {
    FILTER_CHOICE_VALUE, // only the rows with this value
    FILTER_CHOICE_ALL,
    FILTER_CHOICE_CUSTOM,
    FILTER_CHOICE_BLANKS,
    FILTER_CHOICE_NON_BLANKS,
    FILTER_CHOICE_TOP_10
};

struct FilterChoice {
    std::string label;
    FilterChoiceKind kind;
    OwnedValue value; // of FILTER_CHOICE_VALUE
};

struct FilterChoices {
    std::vector<FilterChoice> rows;
    int first_value = 0; // the row where the values begin
    int value_count = 0; // each of them once, in order
    int selected = -1;   // the row that says what the condition is; -1: none does
};

// Hidden rows count, too: their values can be chosen.
FilterChoices filter_choices(const QdlFilter *filter, int index);
