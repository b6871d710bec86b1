// Recalculation: what has changed marks everyone who reads it, and the marked are evaluated when somebody asks for their
// value, or all together.
//
// Whoever reads a cell's value for a computation calls cell_bring_up_to_date first. Chains of any length are safe: inputs
// that lie deep are evaluated from a list, not by recursion.

#pragma once

#include "core/formula/dependent.h"

void dependent_queue_recalc(Dependent *dep);
void cell_queue_recalc(Cell *cell);
void sheet_region_queue_recalc(const Sheet *sheet, const Range *range); // null: the whole sheet
void workbook_queue_all_recalc(Workbook *wb);

// Whether it evaluated anything.
bool dependent_eval(Dependent *dep);
// False while an iteration over a circular reference is still open.
bool cell_eval_content(Cell *cell);

// Whether the evaluations under way come to nothing, because they went too deep, and will be repeated.
bool recalc_starts_over();

bool workbook_recalc(Workbook *wb);     // all that is marked; whether there was anything
void workbook_recalc_all(Workbook *wb); // everything
void workbooks_recalc();                // all open ones that do so by themselves: they may read each other

// Where recalculation waits for the person, marked formulas that something reads are evaluated all the same: whoever reads any
// then has them painted, so that cells show what others have calculated with.
void workbook_paint_read_results(const Workbook *wb);

// The marked formulas of some ranges, for who needs their results before all are worked out. `only_new`: those that never had
// one. Where recalculation waits for the person, others keep theirs.
void sheet_ranges_recalc(const Sheet *sheet, const std::vector<Range> &ranges, bool only_new);

// The number formats of a range have changed. The results that read it look like it, but stay what they are: no chance is taken anew.
void sheet_readers_look_again(const Sheet *sheet, const Range &range);

// Evaluates a marked cell, so that its value can be read.
void cell_evaluate_marked(Cell *cell);
inline void cell_bring_up_to_date(Cell *cell)
{
    if (dependent_needs_recalc(reinterpret_cast<const Dependent *>(cell)))
        cell_evaluate_marked(cell);
}
