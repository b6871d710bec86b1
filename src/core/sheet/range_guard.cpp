/*
 * Finds out whether a change to a range would cut or touch an array formula or merged cells, or
 * take too much memory. To find a cut array it is enough to look at the cells along the edges of
 * the range, since a rectangle that lies partly inside must cover one of them. Arrays are tested
 * before merged cells when looking for cuts, and the first obstacle found is the only one
 * reported.
 */
#include "core/sheet/range_guard.h"

#include "base/memory.h"
#include "base/text.h"
#include "core/formula/expr.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/merge.h"

#include <glib/gi18n-lib.h>

#include <optional>

// The array formula that crosses the edge of a range at one of its outermost cells.
static std::optional<Range> array_across_edge(const Sheet *sheet, const Range &r, const Range *ignore, int col, int row)
{
    const QdlExpr *part = cell_is_array(sheet_record_get(sheet, col, row));
    if (!part)
        return std::nullopt;
    // Each part knows its offset in the array. A part in C5 with x 1 and y 2 belongs to a corner
    // in B3; with 3 columns and 4 rows the array is B3:D6.
    const CellPos corner = {col - part->array.x, row - part->array.y};
    const Range extent = {corner, {corner.col + part->array.cols - 1, corner.row + part->array.rows - 1}};
    if (range_contained(&extent, &r) || (ignore && range_contained(&extent, ignore)))
        return std::nullopt;
    return extent;
}

static std::optional<Range> split_array(const Sheet *sheet, const Range &r, const Range *ignore)
{
    // Keeps the walk along whole rows or columns within the cells in use.
    const int last_col = std::min(r.end.col, sheet->cols.max_used),
              last_row = std::min(r.end.row, sheet->rows.max_used);
    // An edge of the sheet, or one beyond which no cell stands, cuts nothing.
    const bool top = r.start.row > 0, bottom = r.end.row < sheet->rows.max_used;
    for (int col = r.start.col; (top || bottom) && col <= last_col; ++col) {
        if (auto array = top ? array_across_edge(sheet, r, ignore, col, r.start.row) : std::nullopt)
            return array;
        if (auto array = bottom ? array_across_edge(sheet, r, ignore, col, r.end.row) : std::nullopt)
            return array;
    }
    // An array that crosses only the left or right edge, between the corners, isn't met by the
    // loop above.
    const bool left = r.start.col > 0, right = r.end.col < sheet->cols.max_used;
    for (int row = r.start.row; (left || right) && row <= last_row; ++row) {
        if (auto array = left ? array_across_edge(sheet, r, ignore, r.start.col, row) : std::nullopt)
            return array;
        if (auto array = right ? array_across_edge(sheet, r, ignore, r.end.col, row) : std::nullopt)
            return array;
    }
    return std::nullopt;
}

// The range must be ordered: a reversed one gets a warning and the answer false.
bool sheet_range_splits_array(const Sheet *sheet, const Range *r, const Range *ignore, QdlCmdContext *cc)
{
    g_return_val_if_fail(r->start.col <= r->end.col, false);
    g_return_val_if_fail(r->start.row <= r->end.row, false);
    const std::optional<Range> array = split_array(sheet, *r, ignore);
    if (array && cc)
        qdl_cmd_context_error_splits_array(cc, &*array);
    return array.has_value();
}

bool sheet_range_splits_region(const Sheet *sheet, const Range *r, const Range *ignore, QdlCmdContext *cc)
{
    g_return_val_if_fail(IS_SHEET(sheet), false);
    if (sheet_range_splits_array(sheet, r, ignore, cc))
        return true;
    // The overlap also lists regions that lie wholly inside, and those aren't cut.
    for (const Range &merged : sheet_merge_get_overlap(sheet, r)) {
        if (range_contained(&merged, r) || (ignore && range_contained(&merged, ignore)))
            continue;
        if (cc)
            qdl_cmd_context_refuse(cc, _("This would split merged cells. Split them first, or select all of them."));
        return true;
    }
    return false;
}

bool sheet_range_contains_region(const Sheet *sheet, const Range *r, QdlCmdContext *cc)
{
    std::string reason;
    if (!sheet_merge_get_overlap(sheet, r).empty())
        reason = _("This can't be done with merged cells. Split them first.");
    else if (const Cell *part = sheet_find_record(sheet, *r, cell_is_array))
        reason =
            text_printf(_("%s holds an array formula, which can't be moved. Leave it out, or paste its value over it."),
                        cell_name(part));
    // An empty reason stands for no conflict, so the answer is the same with or without a context.
    if (!reason.empty() && cc)
        qdl_cmd_context_refuse(cc, reason.c_str());
    return !reason.empty();
}

bool cells_exceed_memory(uint64_t count, uint64_t filled, QdlCmdContext *cc)
{
    constexpr uint64_t FEW = 1 << 20, CELL_SIZE = 96; // with its value, and its place in the store
    constexpr uint64_t FILLED_SIZE = 40;              // what stands for it while a file is read or cells are searched
    // Up to 1048576 cells the memory isn't asked about. With 2000000 new and 1000000 filled cells
    // it has to suffice for 192000000 + 40000000 = 232000000 bytes.
    if (count + filled <= FEW || memory_suffices(count * CELL_SIZE + filled * FILLED_SIZE))
        return false;
    if (cc)
        qdl_cmd_context_refuse(cc, _("There is not enough memory to fill so many cells. Select fewer of them."));
    return true;
}
