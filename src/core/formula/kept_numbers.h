// What functions collect from long ranges, kept while a workbook is recalculated. So a column of formulas that each ask about a
// whole column, or about one row more than the formula above, takes as long as the column, not as long as its square.
//
// It holds because a cell gets its value once in a recalculation, and because a range is kept only when all its formulas have
// theirs. Where a circular reference is worked out again and again, recalc.cpp has everything forgotten.

#pragma once

#include "core/formula/number_collector.h"
#include "core/numeric/ordered_numbers.h"
#include "core/numeric/wide.h"

#include <memory>

void kept_numbers_begin();
void kept_numbers_end();
void kept_numbers_forget();

// The numbers of some columns from one row on, and what is known of them. Each range of those columns is a part of them.
class KeptNumbers {
public:
    KeptNumbers(const EvalPos *ep, CollectFlags flags, int first_row);

    const double *data() const { return collector.numbers.data(); }
    unsigned id() const { return number; } // no other one had it or will have it
    // Whether it was asked so often for something new that it is worth the while to be prepared for more.
    bool is_asked_often() const { return times_asked > 3; }
    void asked_anew() { ++times_asked; }

    // Of the numbers from `from` on and before `to`. False when they have to be added up by themselves, to lose no digits.
    bool sum(int from, int to, Wide *total, double *magnitudes);
    const OrderedNumbers &ordered(int from, int to); // until the next call

private:
    friend class KeptRanges;
    struct Sum {
        double sum, errors; // gathered as wide_sum does it
        double magnitudes;
    };
    struct Ordered {
        int from, to;
        OrderedNumbers numbers;
    };

    bool can_go_on_from(int row) const { return first_row <= row && row <= next_row && (!error || row < next_row); }
    size_t size() const;

    const unsigned number;
    const int first_row;
    int next_row; // that hasn't been read yet. An error stands in the row before, and nothing is read beyond it
    NumberCollector collector;
    std::vector<int> rows; // of the numbers
    OwnedValue error;
    int times_asked = 0;
    size_t counted_size = 0;
    std::vector<Sum> sums; // of the first number, the first two, ...
    std::vector<Ordered> in_order;
};

// The numbers of a range: some of those kept, or the error that it holds.
struct KeptRange {
    std::shared_ptr<KeptNumbers> numbers; // null: they can't be kept, and have to be read in the ordinary way
    int from = 0, to = 0;
    const Value *error = nullptr; // which `numbers` own
};
KeptRange kept_range(const EvalPos *ep, Sheet *sheet, const Range &range, CollectFlags flags);

// What functions made of kept numbers. A question names the function, and those numbers by their ids and places.
using KeptQuestion = std::vector<uint64_t>;
struct KeptAnswer {
    int status;
    double results[MOST_RESULTS];
};
const KeptAnswer *kept_answer(const KeptQuestion &question); // or null
void kept_answer_add(KeptQuestion question, const KeptAnswer &answer);
