#include "core/formula/running_sum.h"

#include "core/formula/recalc.h"
#include "core/numeric/wide.h"
#include "core/sheet/cell_store.h"

std::vector<RunningSum> running_sums;
static bool is_active;

constexpr int SHORTEST = 64; // rows; below that, adding up takes no time
constexpr size_t MOST_KEPT = 16;

void running_sums_begin()
{
    running_sums.clear();
    is_active = true;
}

void running_sums_end()
{
    running_sums.clear();
    is_active = false;
}

// The sums of such a range, which may still be without rows.
static RunningSum &fetch(const Sheet *sheet, const Range &range)
{
    for (RunningSum &kept : running_sums)
        if (kept.sheet == sheet && kept.start == range.start && kept.last_col == range.end.col)
            return kept;
    if (running_sums.size() == MOST_KEPT)
        running_sums.erase(running_sums.begin());
    return running_sums.emplace_back(RunningSum{sheet, range.start, range.end.col, {}});
}

// False when it is an error.
static bool add(RunningSum::Partial &total, const Value *value)
{
    switch (value->type) {
    case VALUE_INTEGER:
    case VALUE_FLOAT: {
        const double x = value_get_as_float(value), next = total.sum + x;
        total.errors += wide_sum_error(total.sum, x, next);
        total.sum = next;
        return true;
    }
    case VALUE_EMPTY:
    case VALUE_BOOLEAN:
    case VALUE_STRING:
        return true;
    default:
        return false;
    }
}

static Wide as_wide(const RunningSum::Partial &total)
{
    return Wide(total.sum, total.errors);
}

// What is left of a longer sum without the rows above the range: so totals that begin a row lower each time are quick, too.
static bool part_of_longer_sum(const Sheet *sheet, const Range &range, double *result)
{
    for (const RunningSum &kept : running_sums) {
        const int above = range.start.row - kept.start.row, end = range.end.row - kept.start.row;
        if (kept.sheet != sheet || kept.start.col != range.start.col || kept.last_col != range.end.col || above <= 0 ||
            size_t(end) >= kept.rows.size())
            continue;
        const Wide before = as_wide(kept.rows[above - 1]), rest = as_wide(kept.rows[end]) - before;
        if (std::fabs(rest.high) < std::fabs(before.high) * 0x1p-16) // it may lack digits
            return false;
        *result = double(rest);
        return true;
    }
    return false;
}

bool running_sum(const QdlExpr *expr, const EvalPos *pos, double *result)
{
    if (!is_active || expr->oper != QDL_EXPR_OP_CONSTANT || expr->constant->type != VALUE_CELLRANGE)
        return false;
    Sheet *sheet, *last_sheet;
    Range range;
    rangeref_normalize(&expr->constant->v_range, pos, &sheet, &last_sheet, &range);
    const size_t height = range_height(&range);
    if (sheet != last_sheet || !IS_SHEET(sheet) || height < SHORTEST)
        return false;

    if (part_of_longer_sum(sheet, range, result))
        return true;

    // All that is new must be up to date first: evaluating it may change other sums, and these rows too.
    Range added = range;
    added.start.row += int(fetch(sheet, range).rows.size());
    const bool is_open = sheet_find_record(sheet, added, [](Cell *cell) {
        if (!(cell->base.flags & DEPENDENT_BEING_CALCULATED))
            cell_bring_up_to_date(cell);
        return cell->base.flags & (DEPENDENT_BEING_CALCULATED | DEPENDENT_NEEDS_RECALC);
    });
    std::vector<RunningSum::Partial> &rows = fetch(sheet, range).rows;
    if (is_open || range.start.row + int(rows.size()) < added.start.row)
        return false;

    added.start.row = range.start.row + int(rows.size());
    RunningSum::Partial total = rows.empty() ? RunningSum::Partial{0, 0} : rows.back();
    const auto fill_up_to = [&](size_t count) {
        if (rows.size() < count)
            rows.resize(count, total);
    };
    const bool has_error = sheet_has_cell(sheet, added, [&](const Cell *cell) {
        fill_up_to(cell->pos.row - range.start.row);
        return !add(total, cell->value);
    });
    if (has_error)
        return false;
    fill_up_to(height);
    *result = double(as_wide(rows[height - 1]));
    return true;
}
