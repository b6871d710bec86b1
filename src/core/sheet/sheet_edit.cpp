/*
 * Inserts and deletes whole columns or rows and moves blocks of cells, within a sheet or to
 * another, while formulas, styles, objects, merges and kept ranges follow. Both ways rewrite the
 * references first, gathering in `reloc_storage` what undo needs, and only then let the surviving
 * cells change place. sheet_shift handles columns and rows and refuses to cut an array formula;
 * the four insert and delete functions hand it a shift of a single run. sheet_move_range handles
 * blocks and leaves that check to its caller.
 */
#include "core/sheet/sheet_edit.h"

#include "core/format/format.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_shift.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/followed_range.h"
#include "core/sheet/merge.h"
#include "core/sheet/print_info.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/scenario.h"
#include "core/sheet/sheet_copy.h"
#include "core/sheet/sheet_object.h"
#include "core/sheet/sheet_update.h"
#include "core/sheet/solver_param.h"
#include "core/style/hyperlink.h"
#include "core/style/sheet_style.h"
#include "core/value/date.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <ranges>

// ---- Cells that change their place

// Takes the cells of a range out of the sheet, row by row, but for those of fillings. They go on needing recalculation.
static std::vector<Cell *> take_cells(Sheet *sheet, const Range &range)
{
    // The cells are gathered before the first is removed, because removing during the walk would
    // change the store being walked. The caller owns what it gets: each cell must go to put_cells
    // or cell_destroy.
    std::vector<Cell *> cells;
    sheet_each_record(sheet, range, [&](Cell *cell) { cells.push_back(cell); });
    for (Cell *cell : cells) {
        const DependentFlags marked = cell->base.flags & DEPENDENT_NEEDS_RECALC;
        sheet_cell_remove_from_hash(sheet, cell);
        cell->base.flags |= marked;
    }
    return cells;
}

// Puts them back by so many columns and rows away. Those that fall off the sheet are gone.
static void put_cells(Sheet *sheet, const std::vector<Cell *> &cells, int col_offset, int row_offset)
{
    for (Cell *cell : cells) {
        // The position may change only while the cell is out of the hash, where it is found by its
        // position. A cell of the last column that moves by 1 arrives at SHEET_MAX_COLS, one too
        // far, and is destroyed.
        cell->pos = {cell->pos.col + col_offset, cell->pos.row + row_offset};
        if (cell->pos.col < 0 || cell->pos.col >= SHEET_MAX_COLS || cell->pos.row < 0 ||
            cell->pos.row >= SHEET_MAX_ROWS) {
            cell_destroy(cell);
            continue;
        }
        // The cell may come from another sheet, so it gets its new owner before it is entered
        // there and its formula linked.
        cell->base.sheet = sheet;
        sheet_cell_add_to_hash(sheet, cell);
        if (cell_has_expr(cell))
            dependent_link(&cell->base);
    }
}

// Moves the records of columns or rows. Where they arrive there are none.
static void move_records(ColRowCollection &infos, int first, int last, int offset)
{
    // There are no records beyond max_used. A stretch that starts behind it makes `last - first`
    // negative, and the loop does nothing.
    last = std::min(last, infos.max_used);
    for (int step = 0; step <= last - first; ++step) {
        // The far end goes first, so that no record lands on one that has yet to move. Moving 3 to
        // 5 by +1 goes 5 to 6, 4 to 5, 3 to 4; by -1 it goes 3 to 2, 4 to 3, 5 to 4.
        const int from = offset > 0 ? last - step : first + step, to = from + offset;
        const auto &segment = infos.segments[colrow_segment(from)];
        if (!segment || !segment->info[from % COLROW_SEGMENT_SIZE])
            continue;
        auto &arrival = infos.segments[colrow_segment(to)];
        if (!arrival)
            arrival = std::make_unique<ColRowSegment>();
        auto &record = arrival->info[to % COLROW_SEGMENT_SIZE];
        record = std::move(segment->info[from % COLROW_SEGMENT_SIZE]);
        record->pos = to;
        // One segment has lost a record and the other has gained one, so the figure stored for
        // either no longer holds.
        segment->shown_pixels = arrival->shown_pixels = -1;
    }
}

static void move_cells(Sheet *sheet, const ColRowShift &shift)
{
    ColRowCollection &infos = shift.is_cols ? sheet->cols : sheet->rows;
    // Whole columns or rows are concerned, so one coordinate of the start is 0 and the larger one
    // counts: for rows from 7 on it is max(0, 7) = 7. If no record reaches that far, nothing has
    // to move.
    if (const CellPos first = shift.concerned().start; infos.max_used < std::max(first.col, first.row))
        return;
    std::vector<std::pair<std::vector<FilledRange>, int>> fillings; // and how far they go
    shift.each_stretch([&](int first, int last, int offset) {
        // Each stretch has its own offset. When columns 2 and 5 are deleted, 3 and 4 move by -1
        // and those from 6 on by -2. The fillings leave before the cells shift and come back by
        // the same offsets afterwards.
        fillings.emplace_back(sheet_take_fillings(sheet, colrow_range(shift.is_cols, first, last)), offset);
    });
    sheet_cells_shift(sheet, shift);
    shift.each_stretch([&](int first, int last, int offset) { move_records(infos, first, last, offset); });
    // Asks for the landing of the first place behind the used ones, because the last used one may
    // itself be deleted. With max_used 9, deleting 8 and 9 lands 10 on 8 and leaves 7; inserting
    // two at 3 lands it on 12 and leaves 11. The limit applies when records were pushed off the
    // end.
    infos.max_used = std::min(shift.landing(infos.max_used + 1), colrow_count(shift.is_cols)) - 1;
    // Formulas that aren't linked after the shift are linked again, now that their cells stand at
    // their new places.
    sheet_each_record(sheet, shift.concerned(), [](Cell *cell) {
        if (cell_has_expr(cell) && !dependent_is_linked(&cell->base))
            dependent_link(&cell->base);
    });
    for (const auto &[taken, offset] : fillings)
        sheet_put_fillings(sheet, taken, shift.is_cols ? offset : 0, shift.is_cols ? 0 : offset);
    sheet_set_dirty(sheet, true);
}

// Who reads the cells is told by the relocation that follows.
static void destroy_colrows(Sheet *sheet, bool is_cols, int first, int last)
{
    const Range range = colrow_range(is_cols, first, last);
    sheet_take_fillings(sheet, range);
    for (Cell *cell : take_cells(sheet, range))
        cell_destroy(cell);
    // Starts at the last record there is, if the run reaches beyond it; with max_used 4 and a run
    // from 6 on there is nothing to remove.
    for (int i = std::min(last, (is_cols ? sheet->cols : sheet->rows).max_used); i >= first; --i)
        sheet_colrow_remove(sheet, i, is_cols);
}

// ---- Who follows the cells, once they have moved

static void move_what_lies_on(const QdlExprRelocateInfo &move)
{
    // For a shift the second argument is false: all objects that start in the moved cells follow
    // then, and their bounds aren't updated one by one.
    sheet_objects_relocate(&move, !move.shift);
    sheet_merge_relocate(&move);
    sheet_flag_status_update_range(move.origin_sheet, &move.origin);
}

// `overwritten`: what was there where the cells arrive.
static void move_what_keeps_ranges(const QdlExprRelocateInfo &move, const std::vector<Range> &overwritten)
{
    followed_ranges_relocate(move, overwritten);
    scenarios_relocate(move, overwritten);
    if (move.origin_sheet == move.target_sheet)
        solver_relocate(move);
}

// ---- Columns and rows that come and go

static bool splits_array(const Sheet *sheet, const ColRowShift &shift, QdlCmdContext *cc)
{
    const bool is_cols = shift.is_cols;
    const int end = colrow_count(is_cols) - 1;
    int before = 0; // of those that come in
    return std::ranges::any_of(shift.list(), [&](const ColRowIndex &run) {
        Range whole = colrow_range(is_cols, run.first, run.last);
        if (shift.is_insert) { // what stays on the sheet, and so what is pushed off
            // The runs of an insertion are counted with the earlier runs already in, so these are
            // subtracted to get the place before it. On 10 columns, runs 3 to 4 and 8 to 8 have
            // starts 3 and 8 - 2 = 6; three come in, so 6 is the last that stays. Checked are 3 to
            // 6 and 6 to 6, and an array across 6 and 7 is refused, as 7 to 9 drop off.
            const int start = run.first - before, stays = end - shift.total();
            whole = colrow_range(is_cols, start, start <= stays ? stays : end);
            before += run.last - run.first + 1;
        }
        return sheet_range_splits_array(sheet, &whole, nullptr, cc);
    });
}

// `states` go to the columns or rows that came in, also at the end of the sheet.
static void finish(Sheet *sheet, const ColRowShift &shift, const ColRowStateList &states)
{
    const bool is_cols = shift.is_cols;
    const int first = shift.list().front().first, count = colrow_count(is_cols);
    print_info_shift(sheet->print_info.get(), shift);
    sheet_flag_recompute_spans(sheet);
    sheet->priv.recompute_visibility = true;
    int &reposition = is_cols ? sheet->priv.reposition_objects.col : sheet->priv.reposition_objects.row;
    // An earlier change may still be waiting with a lower start, which must not be lost.
    reposition = std::min(reposition, first);
    colrow_set_states(sheet, is_cols, shift.is_insert ? first : count - shift.total(), states);
    for (const auto &[run, last] : shift.list()) { // the marks of groups, where the neighbours are others now
        // After a deletion, landing(run) is where the neighbours from both sides of the gap now
        // meet. After an insertion there are two such borders, the start of the run and the place
        // behind it.
        sheet_colrow_set_collapse(sheet, is_cols, shift.is_insert ? run : shift.landing(run));
        if (shift.is_insert)
            sheet_colrow_set_collapse(sheet, is_cols, last + 1);
    }
    if (!shift.is_insert)
        sheet_colrow_set_collapse(sheet, is_cols, count - shift.total());
    sheet_filters_shift(sheet, shift);
    // Comes after the flags and the start for repositioning have been set above, so that one
    // update deals with all of them.
    sheet_update(sheet);
    // The length may be negative; the panes learn the direction from is_insert and need only the
    // size.
    for (SheetView *sv : std::views::reverse(sheet->sheet_views))
        shift.each_run(
            [&](int run, int length) { sv_panes_insdel_colrow(sv, is_cols, shift.is_insert, run, std::abs(length)); });
}

Outcome sheet_shift(Sheet *sheet, const ColRowShift &shift, const ColRowStateList &states,
                    OwnedRelocationUndo *reloc_storage, QdlCmdContext *cc)
{
    g_return_val_if_fail(reloc_storage != nullptr, Outcome::REFUSED);
    // Emptied before the checks that follow, so that a refusal by one of them leaves no old undo
    // data behind.
    reloc_storage->reset();
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    if (splits_array(sheet, shift, cc))
        return Outcome::REFUSED;
    // An insertion pushes as many columns or rows off the end as come in: two new ones among 256
    // destroy 254 and 255. For a deletion the runs themselves go. Destroying closes no gap, so the
    // positions of further runs stay right until move_cells.
    const int count = colrow_count(shift.is_cols);
    for (const auto &[first, last] :
         shift.is_insert ? ColRowIndexList{{count - shift.total(), count - 1}} : shift.list())
        destroy_colrows(sheet, shift.is_cols, first, last);

    // The references are rewritten while the remaining cells still stand at their old positions,
    // which is what the relocation describes. Cells, styles, objects and kept ranges then follow
    // by the same shift.
    const QdlExprRelocateInfo reloc = relocation_by_shift(sheet, shift);
    *reloc_storage = dependents_relocate(&reloc);
    move_cells(sheet, shift);
    sheet_style_shift(sheet, shift);
    move_what_lies_on(reloc);
    move_what_keeps_ranges(reloc, {});
    finish(sheet, shift, states);
    return Outcome::DONE;
}

static Outcome shift_one_run(Sheet *sheet, bool is_cols, bool is_insert, int first, int count,
                             const ColRowStateList &states, OwnedRelocationUndo *reloc_storage, QdlCmdContext *cc)
{
    // The subtraction keeps the check from overflowing, as `first + count` could. On 256 columns,
    // a start of 250 allows a count of 6 and refuses 7.
    g_return_val_if_fail(first >= 0 && count > 0 && count <= colrow_count(is_cols) - first, Outcome::REFUSED);
    return sheet_shift(sheet, {is_cols, is_insert, {{first, first + count - 1}}}, states, reloc_storage, cc);
}

Outcome sheet_insert_cols(Sheet *sheet, int col, int count, const ColRowStateList &states,
                          OwnedRelocationUndo *reloc_storage, QdlCmdContext *cc)
{
    return shift_one_run(sheet, true, true, col, count, states, reloc_storage, cc);
}

Outcome sheet_insert_rows(Sheet *sheet, int row, int count, const ColRowStateList &states,
                          OwnedRelocationUndo *reloc_storage, QdlCmdContext *cc)
{
    return shift_one_run(sheet, false, true, row, count, states, reloc_storage, cc);
}

Outcome sheet_delete_cols(Sheet *sheet, int col, int count, const ColRowStateList &states,
                          OwnedRelocationUndo *reloc_storage, QdlCmdContext *cc)
{
    return shift_one_run(sheet, true, false, col, count, states, reloc_storage, cc);
}

Outcome sheet_delete_rows(Sheet *sheet, int row, int count, const ColRowStateList &states,
                          OwnedRelocationUndo *reloc_storage, QdlCmdContext *cc)
{
    return shift_one_run(sheet, false, false, row, count, states, reloc_storage, cc);
}

// ---- Ranges

std::vector<Range> cells_overwritten(const QdlExprRelocateInfo &move)
{
    Range destination = move.origin;
    if (range_translate(&destination, move.col_offset, move.row_offset))
        return {};
    if (move.origin_sheet != move.target_sheet || !range_overlap(&destination, &move.origin))
        return {destination};
    // When columns 2 to 5 move by 2, the destination is 4 to 7. It is split along the border of
    // the origin into 4 to 5 and 6 to 7; the first part moves away by itself and is dropped, and 6
    // to 7 remains.
    std::vector<Range> parts = range_split_ranges(move.origin, destination);
    std::erase_if(parts, [&](const Range &part) { return range_overlap(&part, &move.origin); });
    return parts;
}

// References to cells that are overwritten become invalid; those to the moved cells follow. In that order: what moves
// onto such a cell must not lose its readers.
static OwnedRelocationUndo relocate_moved(const QdlExprRelocateInfo &move, const std::vector<Range> &overwritten)
{
    OwnedRelocationUndo undo;
    for (const Range &part : overwritten) {
        QdlExprRelocateInfo lost = relocation_off_sheet(move.target_sheet, part);
        lost.arriving_from = move.origin_sheet->workbook;
        lost.closes_up = move.origin_sheet == move.target_sheet && !move.col_offset;
        undo = relocation_undo_join(std::move(undo), dependents_relocate(&lost));
    }
    return relocation_undo_join(std::move(undo), dependents_relocate(&move));
}

// What comes in looks like the cells before it, as whole columns and rows do.
static void style_inserted_cells(Sheet *sheet, const Range &moved, const ColRowShift &shift)
{
    Range line = moved; // one column or row
    (shift.is_cols ? line.end.col : line.end.row) = shift.is_cols ? moved.start.col : moved.start.row;
    // A bool counts as 0 or 1, so this steps back by one column or one row. In the first column or
    // row there is nothing before, and the inserted cells get no styles from here.
    if (range_translate(&line, -shift.is_cols, -!shift.is_cols))
        return;
    const StyleList styles = sheet_style_get_list(sheet, &line);
    for (int i = 0; i < shift.total(); ++i) {
        // The first step leads back to the start of the moved range. With a start in column 4 and
        // two new columns, the styles of 3 go to 4 and then to 5. Links are removed again, so that
        // they aren't repeated in cells that are new.
        range_translate(&line, shift.is_cols, !shift.is_cols);
        sheet_style_set_list(sheet, &line.start, false, styles);
        sheet_links_remove(sheet, line);
    }
}

void sheet_move_range(const QdlExprRelocateInfo *rinfo, const ColRowShift *shift, OwnedRelocationUndo *reloc_storage,
                      QdlCmdContext *cc)
{
    g_return_if_fail(rinfo != nullptr);
    g_return_if_fail(reloc_storage != nullptr);
    g_return_if_fail(IS_SHEET(rinfo->origin_sheet));
    g_return_if_fail(IS_SHEET(rinfo->target_sheet));
    Sheet *origin_sheet = rinfo->origin_sheet, *target_sheet = rinfo->target_sheet;
    Range destination = rinfo->origin;
    range_translate(&destination, rinfo->col_offset, rinfo->row_offset);

    // What a shift closes over is told by the shift itself.
    const std::vector<Range> overwritten = shift ? std::vector<Range>() : cells_overwritten(*rinfo);
    // With a shift the references follow the shift, limited to the cells that move; without one
    // the move itself says where they go.
    const QdlExprRelocateInfo references = shift ? relocation_by_shift(origin_sheet, *shift, rinfo->origin) : *rinfo;

    qdl_app_clipboard_moving(*rinfo);
    sheet_redraw_range(origin_sheet, &rinfo->origin);
    *reloc_storage = relocate_moved(references, overwritten);

    // The moving cells must be out before the destination is cleared, since the two may overlap
    // and clearing would destroy them.
    const std::vector<FilledRange> fillings = sheet_take_fillings(origin_sheet, rinfo->origin);
    const std::vector<Cell *> cells = take_cells(origin_sheet, rinfo->origin);
    // The destination may hang over the edge of the sheet. Only the part on it is cleared, and
    // put_cells destroys the cells that arrive beyond it.
    if (Range on_sheet; range_intersection(&on_sheet, &destination, &whole_sheet))
        // Whoever asked for the move has made sure that it cuts no array formula.
        sheet_clear_region(target_sheet, on_sheet.start.col, on_sheet.start.row, on_sheet.end.col, on_sheet.end.row,
                           CLEAR_VALUES | CLEAR_NO_ARRAY_CHECK | CLEAR_RECALC_DEPS, cc);
    put_cells(target_sheet, cells, rinfo->col_offset, rinfo->row_offset);
    sheet_put_fillings(target_sheet, fillings, rinfo->col_offset, rinfo->row_offset);

    sheet_style_relocate(rinfo);
    if (shift && shift->is_insert && !rinfo->is_return)
        style_inserted_cells(target_sheet, rinfo->origin, *shift);
    // Two workbooks may count days from different starts, so the same date has another number in
    // each. Only constants are changed, since formulas work out their values. The format is read
    // at the new place, so the styles must have moved before.
    if (const int days = datetime_serial_shift(workbook_date_conv(origin_sheet->workbook),
                                               workbook_date_conv(target_sheet->workbook)))
        sheet_each_cell(target_sheet, destination, [&](Cell *cell) {
            if (!cell_has_expr(cell))
                cell_assign_value(cell, value_shift_date(cell->value, mstyle_get_format(cell_get_mstyle(cell)), days));
        });
    // When rows 5 to 9 close up by 2, they arrive on 3 to 7, and 3 to 4 are the deleted ones.
    // Their objects must leave before the others follow, or those that arrive there would be taken
    // for them.
    if (shift && !shift->is_insert && !rinfo->is_return)
        for (const Range &deleted : cells_overwritten(*rinfo))
            sheet_objects_leave(target_sheet, deleted);
    move_what_lies_on(*rinfo);
    move_what_keeps_ranges(references, overwritten);
    sheet_flag_recompute_spans(origin_sheet);
    sheet_flag_recompute_spans(target_sheet);
}
