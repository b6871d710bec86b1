// Picks the numbers that a function wants out of the values of a range, an array or an argument.

#pragma once

#include "core/formula/collect.h"

#include <vector>

// What becomes of a value that is none of what is collected, by the flags for its kind.
enum class Treatment { REFUSED, SKIPPED, COUNTED };
inline Treatment treatment(CollectFlags flags, CollectFlags ignore, CollectFlags count)
{
    return flags & ignore ? Treatment::SKIPPED : flags & count ? Treatment::COUNTED : Treatment::REFUSED;
}

CellWalkFlags collect_walk_flags(CollectFlags flags);

struct NumberCollector {
    NumberCollector(const EvalPos *ep, CollectFlags flags);

    // Gives the error that ended it, or null. A range is read cell by cell, and its formulas are brought up to date.
    Value *read(const EvalPos *ep, const Value *value);

    const CollectFlags flags;
    const QdlDateConventions *const date_conv;
    std::vector<double> numbers;
    std::vector<int> *rows = nullptr; // receives the row of each number, if it is wanted
    int row = 0;                      // of the cell that was read last
};
