#include "core/formula/recalc.h"

#include "core/formula/dep_container.h"
#include "core/formula/eval.h"
#include "core/formula/eval_pos.h"
#include "core/formula/format_suggest.h"
#include "core/formula/kept_numbers.h"
#include "core/formula/range_text.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/application.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_view.h"

#include <deque>
#include <ranges>

// ---- Marking

// The number of the present marking, under which ranges of readers are visited once: see ReaderBand.
static uint32_t marking = 1;
static bool marking_used;

static void clear_mark(Dependent *dep)
{
    dep->flags &= ~(DEPENDENT_NEEDS_RECALC | CELL_EXPR_PENDING);
    if (marking_used) {
        marking_used = false;
        marking = std::max(marking + 1, 1u);
    }
}

static std::vector<Dependent *> open; // marked cells whose readers aren't marked yet

static void mark(Dependent *dep)
{
    dep = dependent_to_notify(dep);
    if (dependent_needs_recalc(dep))
        return;
    dep->flags |= DEPENDENT_NEEDS_RECALC;
    if (dependent_is_cell(dep)) // nobody reads the others
        open.push_back(dep);
}

static void mark_readers(const Sheet *sheet, const Range &range)
{
    if (!sheet->deps)
        return;
    kept_numbers_forget();
    marking_used = true;
    sheet->deps->readers.each(range, marking, mark);
}

static void mark_open()
{
    while (!open.empty()) {
        const auto *cell = reinterpret_cast<const Cell *>(open.back());
        open.pop_back();
        mark_readers(cell->base.sheet, {cell->pos, cell->pos});
    }
}

void dependent_queue_recalc(Dependent *dep)
{
    g_return_if_fail(dep != nullptr);
    mark(dep);
    mark_open();
}

void cell_queue_recalc(Cell *cell)
{
    g_return_if_fail(cell != nullptr);
    if (dependent_needs_recalc(&cell->base))
        return;
    if (cell_has_expr(cell))
        cell->base.flags |= DEPENDENT_NEEDS_RECALC;
    mark_readers(cell->base.sheet, {cell->pos, cell->pos});
    mark_open();
}

void sheet_region_queue_recalc(const Sheet *sheet, const Range *range)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(sheet->deps != nullptr);
    if (!range) {
        sheet_each_dependent(sheet, [](Dependent *dep) { dep->flags |= DEPENDENT_NEEDS_RECALC; });
    } else {
        sheet_each_record(sheet, *range, [](Cell *cell) {
            if (dependent_is_linked(&cell->base))
                cell->base.flags |= DEPENDENT_NEEDS_RECALC;
        });
    }
    mark_readers(sheet, range ? *range : whole_sheet);
    mark_open();
}

void workbook_queue_all_recalc(Workbook *wb)
{
    g_return_if_fail(IS_WORKBOOK(wb));
    for (const Sheet *sheet : wb->sheets)
        sheet_each_dependent(sheet, [](Dependent *dep) { dep->flags |= DEPENDENT_NEEDS_RECALC; });
}

// ---- Evaluating
//
// A cell that reads a marked one has it evaluated first, by recursion. When a chain is too long for that, the whole
// recursion steps back: every evaluation under way ends without a result, and its cell waits in `begun`. The cells are
// then evaluated from there, the innermost first, so that each finds what it reads up to date.

static std::vector<Cell *> begun; // whose evaluation has begun, each read by the one before it
static size_t deepest;            // how many they were at most, since the innermost of them began its pass
static bool stepping_back;
static const char *outermost; // where the stack stood when the first of them began; null between evaluations
constexpr ptrdiff_t STACK_FOR_RECURSION = 512 * 1024;

bool recalc_starts_over()
{
    return stepping_back;
}

// Circles: a cell may be read while its own evaluation is under way. Its reader gets the value of before. The outermost such
// cell is evaluated again, and all that reads them, until each is what it was when it was read.
static size_t reentered;            // of those begun
static std::vector<Cell *> circles; // evaluated since, while a larger circle was open
static double largest_change;       // of theirs
static bool too_long;               // a circle didn't fit into the recursion

static bool evaluate_circular(Cell *cell)
{
    if (!cell->base.sheet->workbook->iteration.enabled)
        return true;
    reentered += !(cell->base.flags & DEPENDENT_BEING_ITERATED);
    cell->base.flags |= DEPENDENT_BEING_ITERATED;
    return false;
}

static void is_to_be_painted(Cell *cell)
{
    cell_drop_rendered_value(cell);
    if (cell->base.sheet->deps)
        cell->base.sheet->deps->has_new_results = true;
    if (ColRowInfo *row = sheet_row_get(cell->base.sheet, cell->pos.row))
        row->needs_respan = true;
}

static void go_on_from(const std::vector<Cell *> &cells)
{
    for (const Cell *cell : cells) {
        const auto is_itself = [&](const Range &read) { return range_contains(&read, cell->pos.col, cell->pos.row); };
        if (!cell_reads(cell, is_itself)) // such a one counts, and goes on by two
            mark_readers(cell->base.sheet, {cell->pos, cell->pos});
    }
    mark_open();
    kept_numbers_forget();
}

static bool evaluate(Cell *cell)
{
    constexpr size_t LONGEST_CIRCLE = 500; // where very many read each other that is a slip, and nobody waits for it
    begun.push_back(cell);
    const size_t deepest_before = std::exchange(deepest, begun.size());
    cell->base.flags |= DEPENDENT_BEING_CALCULATED;
    const auto &settings = cell->base.sheet->workbook->iteration;
    int passes = settings.max_number;
    EvalPos pos;
    eval_pos_init_cell(&pos, cell);
    for (bool is_last = false;;) {
        dependent_drop_dynamic_deps(&cell->base);
        OwnedValue result(qdl_expr_eval(cell->base.expression, &pos, QDL_EXPR_EVAL_SCALAR));
        if (stepping_back) {
            too_long |= passes < settings.max_number;
            return false;
        }
        if (!result)
            result.reset(value_new_error(&pos, "Internal error"));
        value_look_like_operands(result.get(), cell->base.expression, &pos);
        const bool is_circular = cell->base.flags & DEPENDENT_BEING_ITERATED;
        if (is_circular) {
            cell->base.flags &= ~DEPENDENT_BEING_ITERATED;
            --reentered;
            largest_change = std::max(largest_change, value_diff(cell->value, result.get()));
            circles.push_back(cell);
        }
        if (!is_circular || passes > 0 || is_last)
            cell_assign_value(cell, result.release());
        if (!is_circular || reentered)
            break;
        const std::vector<Cell *> again = std::exchange(circles, {});
        const bool agree = std::exchange(largest_change, 0) < settings.tolerance;
        if (passes <= 0 || is_last)
            break;
        is_last = agree;
        --passes;
        if (!too_long && deepest - begun.size() < LONGEST_CIRCLE)
            go_on_from(again);
    }
    deepest = std::max(deepest, deepest_before);
    is_to_be_painted(cell);
    cell->base.flags &= ~DEPENDENT_BEING_CALCULATED;
    begun.pop_back();
    return !reentered;
}

bool cell_eval_content(Cell *cell)
{
    if (!cell_has_expr(cell))
        return true;
    if (stepping_back)
        return false;
    if (cell->base.flags & DEPENDENT_BEING_CALCULATED)
        return evaluate_circular(cell);

    const char *here = static_cast<const char *>(__builtin_frame_address(0));
    if (outermost) {
        if (std::abs(outermost - here) < STACK_FOR_RECURSION)
            return evaluate(cell);
        cell->base.flags |= DEPENDENT_BEING_CALCULATED;
        begun.push_back(cell);
        stepping_back = true;
        return false;
    }
    outermost = here;
    too_long = false;
    circles.clear(); // what an evaluation that ended early has left there may be gone by now
    reentered = 0;
    largest_change = 0;
    bool finished = evaluate(cell);
    while (!begun.empty()) {
        stepping_back = false;
        Cell *innermost = begun.back();
        begun.pop_back();
        finished = evaluate(innermost);
        if (!stepping_back)
            clear_mark(&innermost->base);
    }
    outermost = nullptr;
    return finished;
}

void cell_evaluate_marked(Cell *cell)
{
    cell_eval_content(cell);
    if (!stepping_back) // otherwise the reader's evaluation comes to nothing, and the cell still needs its own
        clear_mark(&cell->base);
}

bool dependent_eval(Dependent *dep)
{
    if (!dependent_needs_recalc(dep))
        return false;
    if (dependent_is_cell(dep)) {
        const bool finished = cell_eval_content(reinterpret_cast<Cell *>(dep));
        g_return_val_if_fail(finished, false);
    } else {
        const DependentClass *klass = dependent_class(dep);
        g_return_val_if_fail(klass, false);
        dependent_drop_dynamic_deps(dep);
        klass->eval(dep);
    }
    clear_mark(dep);
    return true;
}

// ---- Looks

// Of a result that is up to date. Whether it has another one now.
static bool look_again(Cell *cell)
{
    if (!cell->value || dependent_needs_recalc(&cell->base))
        return false;
    const OwnedFormat before(cell->value->fmt ? style_format_ref(cell->value->fmt) : nullptr);
    EvalPos pos;
    eval_pos_init_cell(&pos, cell);
    value_look_like_operands(cell->value, cell->base.expression, &pos);
    return cell->value->fmt != before.get();
}

void sheet_readers_look_again(const Sheet *sheet, const Range &range)
{
    constexpr int MOST = 1 << 20; // the looks of a circular reference may never settle
    std::deque<Cell *> waiting;
    const auto add_readers = [&](const Sheet *of, const Range &read) {
        if (of->deps)
            of->deps->readers.each(read, 0, [&](Dependent *dep) {
                dep = dependent_to_notify(dep);
                if (!dependent_is_cell(dep))
                    return mark(dep);
                if (!(dep->flags & DEPENDENT_FLAGGED))
                    waiting.push_back(reinterpret_cast<Cell *>(dep));
                dep->flags |= DEPENDENT_FLAGGED;
            });
    };
    add_readers(sheet, range);
    for (int looked = 0; !waiting.empty(); waiting.pop_front()) {
        Cell *cell = waiting.front();
        cell->base.flags &= ~DEPENDENT_FLAGGED;
        if (++looked > MOST || !look_again(cell))
            continue;
        is_to_be_painted(cell);
        add_readers(cell->base.sheet, {cell->pos, cell->pos});
    }
}

void sheet_ranges_recalc(const Sheet *sheet, const std::vector<Range> &ranges, bool only_new)
{
    kept_numbers_begin();
    for (const Range &range : ranges)
        sheet_each_record(sheet, range, [&](Cell *cell) {
            if (!only_new || cell->base.flags & CELL_EXPR_PENDING)
                cell_bring_up_to_date(cell);
        });
    kept_numbers_end();
}

bool workbook_recalc(Workbook *wb)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), false);
    bool evaluated = false;
    kept_numbers_begin();
    for (const Sheet *sheet : wb->sheets)
        sheet_each_dependent(sheet, [&](Dependent *dep) { evaluated |= dependent_eval(dep); });
    kept_numbers_end();
    for (const Sheet *sheet : wb->sheets) // typing looks at results before all are worked out
        if (sheet->deps)
            evaluated |= std::exchange(sheet->deps->has_new_results, false);
    if (!evaluated)
        return false;
    for (const Sheet *sheet : wb->sheets)
        sheet_redraw_all(sheet, false);
    for (const WorkbookView *wbv : wb->wb_views)
        if (SheetView *sv = wbv->current_sheet_view) {
            sv_queue_auto_expr(sv);
            sv->edit_content_changed = true; // a formula may have changed together with what it reads elsewhere
        }
    return true;
}

static void update_shown_sheets(const Workbook *wb)
{
    for (const WorkbookView *wbv : std::views::reverse(wb->wb_views))
        if (wbv->current_sheet)
            sheet_update(wbv->current_sheet);
}

void workbook_recalc_all(Workbook *wb)
{
    workbook_queue_all_recalc(wb);
    workbook_recalc(wb);
    update_shown_sheets(wb);
}

void workbooks_recalc()
{
    for (Workbook *wb : std::vector(qdl_app_workbook_list()))
        if (!workbook_autorecalc(wb))
            workbook_paint_read_results(wb);
        else if (workbook_recalc(wb))
            update_shown_sheets(wb);
}

void workbook_paint_read_results(const Workbook *wb)
{
    if (workbook_autorecalc(wb))
        return;
    for (const Sheet *sheet : wb->sheets)
        if (sheet->deps && std::exchange(sheet->deps->has_new_results, false))
            sheet_redraw_all(sheet, false);
}
