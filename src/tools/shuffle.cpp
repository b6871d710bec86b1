/*
 * Draws a random order for the columns, rows or cells of a range and moves the cells accordingly,
 * leaving hidden rows alone unless columns change places. data_shuffling() only draws;
 * data_shuffling_run() hands the drawn order to a command whose callback is data_shuffling_redo().
 * Each call of that inverts `to` and exchanges the column widths, so the state belongs to one
 * command and its calls alternate between shuffling and taking back. Both the move and the order
 * reported to the command go through place().
 */
#include "tools/shuffle.h"

#include "core/command/analysis_output.h"
#include "core/command/cmd_shuffle.h"
#include "core/numeric/random.h"
#include "core/sheet/rows_seen.h"

#include <numeric>
#include <ranges>

static int draw_below(int count)
{
    return int(count * random_01());
}

// What stands where, when first the last pair changes places and the first pair last.
static SortPermutation swapped(int count, const std::vector<std::pair<int, int>> &swaps)
{
    SortPermutation from(count);
    std::iota(from.begin(), from.end(), 0);
    // With the swaps (0,1), (1,2), (2,2) the list goes from 0 1 2 to 0 2 1 and then to 2 0 1:
    // place 0 gets what stood at 2.
    for (const auto &[a, b] : swaps | std::views::reverse)
        std::swap(from[a], from[b]);
    return from;
}

DataShuffling data_shuffling(Sheet *sheet, const Range &range, ShuffleType type)
{
    std::vector<int> seen;
    // Of columns that change places, hidden cells go along, since they stay in their rows.
    for (const auto &[first, last] : type == SHUFFLE_COLS ? ColRowIndexList{{range.start.row, range.end.row}}
                                                          : sheet_rows_seen(sheet, range.start.row, range.end.row))
        for (int row = first; row <= last; ++row)
            seen.push_back(row);
    const int cols = range_width(&range), rows = int(seen.size());
    const int count = type == SHUFFLE_COLS ? cols : type == SHUFFLE_ROWS ? rows : cols * rows;
    std::vector<std::pair<int, int>> swaps; // each with one of those that are left, so that every order is as likely
    for (int i = 0; i < count; ++i)
        swaps.push_back({i, i + draw_below(count - i)});
    // swapped() tells where each place takes its content from, while place() asks where each
    // content goes, hence the inversion.
    return {sheet, range, type, std::move(seen), sort_permute_invert(swapped(count, swaps)), {}};
}

static CellPos place(const DataShuffling &shuffling, CellPos pos)
{
    // The binary search needs `rows` in ascending order. A row that isn't listed keeps its cells.
    const auto seen = std::ranges::lower_bound(shuffling.rows, pos.row);
    if (seen == shuffling.rows.end() || *seen != pos.row)
        return pos;
    const CellPos &start = shuffling.range.start;
    int col = pos.col - start.col, row = int(seen - shuffling.rows.begin());
    if (shuffling.type == SHUFFLE_COLS) {
        col = shuffling.to[col];
    } else if (shuffling.type == SHUFFLE_ROWS) {
        row = shuffling.to[row];
    } else {
        // Cells are numbered over the listed rows only: with 3 columns and the rows 4 and 6, the
        // first cell of row 6 is number 3, and if `to` holds 2 there, it goes to the third column
        // of row 4.
        const int cols = range_width(&shuffling.range), to = shuffling.to[row * cols + col];
        col = to % cols;
        row = to / cols;
    }
    return {start.col + col, shuffling.rows[row]};
}

static void fit_columns(const DataShuffling &shuffling)
{
    AnalysisOutput columns;
    columns.sheet = shuffling.sheet;
    columns.start_col = shuffling.range.start.col;
    columns.cols = range_width(&shuffling.range);
    dao_autofit_columns(&columns);
}

void data_shuffling_redo(DataShuffling *shuffling)
{
    const auto &[start, end] = shuffling->range;
    Sheet *sheet = shuffling->sheet;
    const int height = range_height(&shuffling->range);
    const bool is_whole = int(shuffling->rows.size()) == height;
    const CellPos unit = {shuffling->type == SHUFFLE_ROWS ? range_width(&shuffling->range) : 1,
                          shuffling->type == SHUFFLE_COLS && is_whole ? height : 1};
    sheet_rearrange(
        sheet, shuffling->range, [&](CellPos pos) { return place(*shuffling, pos); }, shuffling->before, &unit);
    // Only after the move, since place() reads `to` during it.
    shuffling->to = sort_permute_invert(shuffling->to);

    // The first call finds no widths and fits the columns. Later calls put back the widths that
    // the call before had replaced.
    const ColRowStateList before = std::exchange(shuffling->widths, colrow_get_states(sheet, true, start.col, end.col));
    if (before.empty())
        fit_columns(*shuffling);
    else
        colrow_set_states(sheet, true, start.col, before);
}

static Reordering order_of(const DataShuffling &shuffling)
{
    const Range &range = shuffling.range;
    const int cols = range_width(&range);
    const bool is_by_cell = shuffling.type == SHUFFLE_AREA;
    SortPermutation to(is_by_cell                       ? cols * range_height(&range)
                       : shuffling.type == SHUFFLE_COLS ? cols
                                                        : range_height(&range));
    // Unlike `shuffling.to`, this also counts rows that aren't listed; they map to themselves.
    for (int i = 0; i < int(to.size()); ++i) {
        const CellPos offset = is_by_cell                       ? CellPos{i % cols, i / cols}
                               : shuffling.type == SHUFFLE_COLS ? CellPos{i, 0}
                                                                : CellPos{0, i};
        const CellPos at = place(shuffling, {range.start.col + offset.col, range.start.row + offset.row});
        const int col = at.col - range.start.col, row = at.row - range.start.row;
        to[i] = is_by_cell ? row * cols + col : col + row;
    }
    return {shuffling.sheet, range, shuffling.type == SHUFFLE_ROWS, std::move(to), is_by_cell};
}

Outcome data_shuffling_run(WorkbookControl *wbc, DataShuffling shuffling)
{
    // Has to come before the move empties `shuffling` and before a first run inverts `to`.
    const Reordering order = order_of(shuffling);
    const auto kept = std::make_shared<DataShuffling>(std::move(shuffling));
    return cmd_data_shuffle(
        wbc, [kept](WorkbookControl *) { data_shuffling_redo(kept.get()); }, order);
}
