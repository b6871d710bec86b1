/*
 * Keeps the ranges selected in a sheet view, answers questions about them and walks the cursor
 * through them. `selections` has the newest range in front, and that is the one which changes as
 * the selection is set or extended. Setting and adding both end in set_selection, which widens the
 * range to merged regions, places the cursor, redraws and updates the menus. It needs a range to
 * be there, so after sv_selection_reset one must be added before anything is set or walked.
 * Commands that can't bear overlaps get disjoint pieces from selection_get_ranges.
 */
#include "core/workbook/selection.h"

#include "base/text.h"
#include "core/format/format.h"
#include "core/io/cmd_context.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet_update.h"
#include "core/value/cell_name.h"
#include "core/workbook/frozen_panes.h"
#include "core/workbook/sheet_control.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_control.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// ---- Menus

static void sv_menu_enable_insert(SheetView *sv, bool cols, bool rows)
{
    // Collects what has changed, so that each control is told once, and not at all when nothing
    // has. The states are noted even if the view has no window yet.
    WbcMenuState changed = {};
    const auto set = [&](bool &state, bool wanted, WbcMenuState flag) {
        if (state != wanted) {
            state = wanted;
            changed |= flag;
        }
    };
    set(sv->enable_insert_cols, cols, WBC_MENU_INSERT_COLUMNS);
    set(sv->enable_insert_rows, rows, WBC_MENU_INSERT_ROWS);
    set(sv->enable_insert_cells, cols || rows, WBC_MENU_INSERT_CELLS);
    if (changed && sv->sheet && sv->wbv)
        wb_view_each_control(sv->wbv, [&](WorkbookControl *wbc) { wb_control_menu_state_update(wbc, changed); });
}

// ---- Changing the selection

// Headers are redrawn where a full column or row begins or ends to be selected, and else between the old and new edges.
static void redraw_changed_headers(SheetView *sv, const Range &old, const Range &now)
{
    Range both;
    range_union(&both, &old, &now);
    // With false, range_is_full asks for whole columns, with true for whole rows.
    if (range_is_full(&old, false) != range_is_full(&now, false)) {
        sv_redraw_headers(sv, true, false, &both);
    } else {
        // When the right edge moves from column 5 to 8, the headers of 5 to 8 are redrawn, and
        // none for a left edge that stayed.
        for (const auto &[a, b] : {std::pair(old.start.col, now.start.col), std::pair(old.end.col, now.end.col)})
            if (a != b) {
                const Range between = {{std::min(a, b), now.start.row}, {std::max(a, b), now.end.row}};
                sv_redraw_headers(sv, true, false, &between);
            }
    }
    if (range_is_full(&old, true) != range_is_full(&now, true)) {
        sv_redraw_headers(sv, false, true, &both);
    } else {
        for (const auto &[a, b] : {std::pair(old.start.row, now.start.row), std::pair(old.end.row, now.end.row)})
            if (a != b) {
                const Range between = {{now.start.col, std::min(a, b)}, {now.end.col, std::max(a, b)}};
                sv_redraw_headers(sv, false, true, &between);
            }
    }
}

static void redraw_changed_cells(SheetView *sv, const Range &old, const Range &now)
{
    if (!range_overlap(&old, &now)) {
        sv_redraw_range(sv, &old);
        sv_redraw_range(sv, &now);
        return;
    }
    // The loop below starts at 1: the shared piece was selected before and still is, so it needs
    // no redrawing.
    const std::vector<Range> pieces = range_fragment(old, now); // what they share comes first
    for (size_t i = 1; i < pieces.size(); ++i)
        sv_redraw_range(sv, &pieces[i]);
}

// Nobody means to type into what a filter hides, or over a merged title whose column is selected below it: of a selection the
// next cell of its own has the cursor.
static CellPos own_cell(const Sheet *sheet, const Range &selected, CellPos pos)
{
    // Rows from the cursor down to the end of the selection are tried first, then those from its
    // top. With rows 2 to 9 selected and 6 to 9 filtered out, a cursor at 7 finds nothing below
    // and goes to 2.
    if (sheet_row_is_filtered(sheet, pos.row)) {
        ColRowIndexList seen = sheet_rows_seen(sheet, pos.row, selected.end.row);
        if (seen.empty())
            seen = sheet_rows_seen(sheet, selected.start.row, pos.row);
        if (!seen.empty()) // else somebody went there by its name
            pos.row = seen.front().first;
    }
    // Only whole columns or rows go on to step over merged regions that begin outside them.
    if (!range_is_infinite(&selected))
        return pos;
    const bool is_col = range_is_full(&selected, false);
    // Each round goes on behind the region: one that ends in row 3 is left for the first visible
    // row from 4 on. It ends when no such row or column follows, or when the region begins within
    // the selection and so is its own. As `next` must be greater than `end`, the loop can't run
    // forever.
    while (const Range *merged = sheet_merge_contains_pos(sheet, &pos)) {
        const int end = is_col ? merged->end.row : merged->end.col;
        const int next =
            end + 1 < colrow_count(!is_col) ? colrow_find_adjacent_visible(sheet, !is_col, end + 1, true) : 0;
        if (next <= end || range_contains(&selected, merged->start.col, merged->start.row))
            break;
        (is_col ? pos.row : pos.col) = next;
    }
    return pos;
}

static void set_selection(SheetView *sv, CellPos edit, int base_col, int base_row, int move_col, int move_row,
                          bool adding)
{
    g_return_if_fail(!sv->selections.empty());
    Range now = {{base_col, base_row}, {move_col, move_row}};
    // Base and moving corner may come in any order. The stored range is put in order, while
    // sv_cursor_set gets the corners as they came, so that a later extension still knows which one
    // stays.
    range_normalize(&now);
    g_return_if_fail(range_is_sane(&now));
    if (sv->sheet) {
        sheet_merge_find_container(sv->sheet, &now);
        // After the widening, as the cursor is to be judged by the range that is really selected.
        edit = own_cell(sv->sheet, now, edit);
    }
    // While adding, the front is just the placeholder of sv_selection_add_range, which says
    // nothing about what was selected before. For the same reason it isn't compared below, and the
    // new range is redrawn whole.
    if (!adding && sv->selections.front() == now)
        return;
    const Range old = std::exchange(sv->selections.front(), now);
    sv_cursor_set(sv, &edit, base_col, base_row, move_col, move_row, &now);
    if (adding) {
        sv_redraw_range(sv, &now);
        sv_redraw_headers(sv, true, true, &now);
    } else {
        redraw_changed_cells(sv, old, now);
        redraw_changed_headers(sv, old, now);
    }
    sv_flag_selection_change(sv);
    // With true this looks for whole rows, which forbid inserting columns, and with false for
    // whole columns, which forbid inserting rows. If just row 4 is selected, rows and cells can be
    // inserted, but columns can't.
    const auto none = [&](bool is_cols) {
        return std::none_of(sv->selections.begin(), sv->selections.end(),
                            [&](const Range &range) { return range_is_full(&range, is_cols); });
    };
    sv_menu_enable_insert(sv, none(true), none(false));
}

// Replaces the front range and leaves the others as they are.
void sv_selection_set(SheetView *sv, const CellPos *edit, int base_col, int base_row, int move_col, int move_row)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    set_selection(sv, *edit, base_col, base_row, move_col, move_row, false);
}

void sv_selection_add_range(SheetView *sv, int edit_col, int edit_row, int base_col, int base_row, int move_col,
                            int move_row)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    // An empty place in front, which set_selection fills. The older ranges move back by one.
    sv->selections.insert(sv->selections.begin(), Range());
    set_selection(sv, {edit_col, edit_row}, base_col, base_row, move_col, move_row, true);
}

void sv_selection_add_pos(SheetView *sv, int col, int row)
{
    sv_selection_add_range(sv, col, row, col, row, col, row);
}

// A negative column or row stands for all of them, as when headers are dragged: with the base at
// column 1, row 2, a call with -1 and 6 selects rows 2 to 6 over all columns.
void sv_selection_extend_to(SheetView *sv, int col, int row)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    CellPos base = sv->base_corner;
    if (col < 0) {
        base.col = 0;
        col = SHEET_MAX_COLS - 1;
    }
    if (row < 0) {
        base.row = 0;
        row = SHEET_MAX_ROWS - 1;
    }
    // The base is compared too: going over to whole rows may change it while the moving corner
    // stays.
    if (sv->move_corner == CellPos{col, row} && sv->base_corner == base)
        return;
    const CellPos edit = sv->edit_pos;
    sv_selection_set(sv, &edit, base.col, base.row, col, row);
    sheet_update(sv->sheet);
    workbook_each_view(sv->sheet->workbook, [&](WorkbookView *wbv) {
        if (wb_view_cur_sheet(wbv) == sv->sheet)
            wb_view_selection_desc(wbv, false, nullptr);
    });
}

// Goes from the last range to the first, since each one is added in front. Every addition moves
// the cursor, so only the front range, which comes last, gets `edit_pos`; the others make do with
// their start. With an empty list nothing is selected afterwards.
void sv_selection_restore(SheetView *sv, const std::vector<Range> &selections, const CellPos &edit_pos)
{
    sv_selection_reset(sv);
    for (size_t i = selections.size(); i-- > 0;) {
        const auto &[start, end] = selections[i];
        const CellPos &edit = i == 0 ? edit_pos : start;
        sv_selection_add_range(sv, edit.col, edit.row, start.col, start.row, end.col, end.row);
    }
}

// Just drops the ranges: unlike sv_selection_reset it redraws nothing and leaves the menus alone.
void sv_selection_free(SheetView *sv)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    sv->selections.clear();
}

void sv_selection_reset(SheetView *sv)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    // The list is empty before the redrawing begins, so nobody who asks meanwhile finds the old
    // ranges selected. It stays empty, and the caller has to add a range.
    for (const Range &range : std::exchange(sv->selections, {})) {
        sv_redraw_range(sv, &range);
        sv_redraw_headers(sv, true, true, &range);
    }
    sv_menu_enable_insert(sv, true, true);
}

void sv_go_to(SheetView *sv, const Range &range)
{
    const auto &[start, end] = range;
    sv_each_control(sv, sc_mode_edit);
    sv_selection_reset(sv);
    sv_selection_add_range(sv, start.col, start.row, start.col, start.row, end.col, end.row);
    sv_make_cell_visible(sv, start.col, start.row, false); // the cursor, which may stand before what is frozen
    // The end is shown before the beginning, so that the beginning wins if the window is too small
    // for both.
    sv_make_cell_visible(sv, end.col, end.row, false);
    // Its beginning is seen; of one that begins among frozen cells, which are always in view, that of the others.
    const CellPos &scrolls = sv->unfrozen_top_left;
    // With scrolling cells from column 3 on, a range over columns 1 to 10 shows column 3, one over
    // 1 to 2 shows 2, and one over 5 to 10 shows 5.
    sv_make_cell_visible(sv, std::max(start.col, std::min(scrolls.col, end.col)),
                         std::max(start.row, std::min(scrolls.row, end.row)), false);
    sv_update(sv);
}

// ---- Questions

const CellPos *sv_is_singleton_selected(const SheetView *sv)
{
    // Only the corners of the current range count, not whether others are selected as well. The
    // result points into the view and changes with it.
    g_return_val_if_fail(IS_SHEET_VIEW(sv), nullptr);
    return sv->base_corner == sv->move_corner ? &sv->move_corner : nullptr;
}

static bool any_selected(const SheetView *sv, auto &&test)
{
    g_return_val_if_fail(IS_SHEET_VIEW(sv), false);
    return std::any_of(sv->selections.begin(), sv->selections.end(), test);
}

bool sv_is_pos_selected(const SheetView *sv, int col, int row)
{
    return any_selected(sv, [&](const Range &range) { return range_contains(&range, col, row); });
}

bool sv_is_range_selected(const SheetView *sv, const Range *r)
{
    // One shared cell is enough here.
    return any_selected(sv, [&](const Range &range) { return range_overlap(&range, r); });
}

bool sv_is_full_range_selected(const SheetView *sv, const Range *r)
{
    // A single range must hold all of `r`. Two that cover it only together don't count: A1:B9 and
    // C1:D9 give false for A1:D9.
    return any_selected(sv, [&](const Range &range) { return range_contained(r, &range); });
}

static bool holds_index(const Range &range, int index, bool is_col)
{
    return is_col ? range.start.col <= index && index <= range.end.col
                  : range.start.row <= index && index <= range.end.row;
}

bool sv_is_colrow_selected(const SheetView *sv, int colrow, bool is_col)
{
    return any_selected(
        sv, [&](const Range &range) { return range_is_full(&range, !is_col) && holds_index(range, colrow, is_col); });
}

bool sv_is_full_colrow_selected(const SheetView *sv, bool is_cols, int index)
{
    // Every range must consist of whole columns (or rows), and one of them must hold the index.
    // With column A and cell C5 selected, this is false even for A. An empty selection passes the
    // first test but fails the second.
    return !any_selected(sv, [&](const Range &range) { return !range_is_full(&range, !is_cols); }) &&
           any_selected(sv, [&](const Range &range) { return holds_index(range, index, is_cols); });
}

static ColRowSelectionType selection_type(const SheetView *sv, int index, bool is_col)
{
    // Asked first, since a whole column also holds its index and would pass for a partial one
    // below.
    if (sv_is_colrow_selected(sv, index, is_col))
        return COL_ROW_FULL_SELECTION;
    return any_selected(sv, [&](const Range &range) { return holds_index(range, index, is_col); })
               ? COL_ROW_PARTIAL_SELECTION
               : COL_ROW_NO_SELECTION;
}

ColRowSelectionType sv_selection_col_type(const SheetView *sv, int col)
{
    return selection_type(sv, col, true);
}

ColRowSelectionType sv_selection_row_type(const SheetView *sv, int row)
{
    return selection_type(sv, row, false);
}

const Range *selection_first_range(const SheetView *sv, QdlCmdContext *cc, const char *cmd_name)
{
    g_return_val_if_fail(IS_SHEET_VIEW(sv), nullptr);
    g_return_val_if_fail(!sv->selections.empty(), nullptr);
    // Without `cc` several ranges are no error, and the front one is returned. The pointer is good
    // until the selection changes.
    if (cc && sv->selections.size() > 1) {
        GError *error =
            g_error_new(qdl_error_invalid(), 0, _("%s does not support multiple ranges"), cmd_name ? cmd_name : "");
        qdl_cmd_context_error(cc, error);
        g_error_free(error);
        return nullptr;
    }
    return &sv->selections.front();
}

// ---- Walking over the selected ranges

bool selection_foreach_range(SheetView *sv, bool from_start, const std::function<bool(SheetView *, const Range *)> &f)
{
    g_return_val_if_fail(IS_SHEET_VIEW(sv), false);
    std::vector<Range> ranges = sv->selections; // `f` may change the selection
    // The start is the newest range; otherwise the oldest comes first. The walk ends at the first
    // range for which `f` returns false.
    if (!from_start)
        std::reverse(ranges.begin(), ranges.end());
    return std::all_of(ranges.begin(), ranges.end(), [&](const Range &range) { return f(sv, &range); });
}

namespace
{
// How an interval of a piece lies to that of a range that comes in.
enum Overlap { DISJOINT, START_COVERED, WITHIN, END_COVERED, CONTAINS, EQUAL };
} // namespace

// Named from the side of the piece. For a piece 3 to 8, a range 1 to 5 gives START_COVERED, 6 to
// 10 END_COVERED, 2 to 9 WITHIN, 4 to 6 CONTAINS and 9 to 12 DISJOINT. EQUAL has to be tested
// before WITHIN and CONTAINS, which equal intervals would also meet.
static Overlap overlap(int piece_start, int piece_end, int start, int end)
{
    if (end < piece_start || piece_end < start)
        return DISJOINT;
    if (start == piece_start && end == piece_end)
        return EQUAL;
    if (start <= piece_start && piece_end <= end)
        return WITHIN;
    if (piece_start <= start && end <= piece_end)
        return CONTAINS;
    return start < piece_start ? START_COVERED : END_COVERED;
}

// Cuts a piece, or the range that comes in, so that the two no longer overlap. What is cut off in addition goes to
// `pieces`. False when nothing of the piece is left; `covered`: nothing of the range is.
static bool cut(Range &piece, Range &range, std::vector<Range> &pieces, bool &covered)
{
    Overlap cols = overlap(piece.start.col, piece.end.col, range.start.col, range.end.col);
    Overlap rows = overlap(piece.start.row, piece.end.row, range.start.row, range.end.row);
    if (cols == DISJOINT || rows == DISJOINT)
        return true;
    // EQUAL goes along with WITHIN, so that the piece vanishes, and else counts as CONTAINS, so
    // that the range gives way. Two identical ranges both become CONTAINS: the piece stays and the
    // range is dropped. With the same columns, a piece of rows 3 to 8 and a range of rows 6 to 10,
    // the range shrinks to rows 9 to 10.
    if (cols == EQUAL)
        cols = rows == WITHIN ? WITHIN : CONTAINS;
    if (rows == EQUAL)
        rows = cols == WITHIN ? WITHIN : CONTAINS;

    if (cols == WITHIN && rows == WITHIN)
        return false;
    if (cols == CONTAINS && rows == CONTAINS) {
        covered = true;
    } else if (cols == WITHIN && rows == START_COVERED) {
        // A piece of rows 3 to 8 under a range of rows 1 to 5 keeps rows 6 to 8.
        piece.start.row = range.end.row + 1;
    } else if (cols == WITHIN && rows == END_COVERED) {
        piece.end.row = range.start.row - 1;
    } else if (rows == WITHIN && cols == START_COVERED) {
        piece.start.col = range.end.col + 1;
    } else if (rows == WITHIN && cols == END_COVERED) {
        piece.end.col = range.start.col - 1;
    } else if (cols == WITHIN) { // the range cuts through the piece from left to right
        // Here the rows of the piece contain those of the range. From rows 1 to 10, a range of 4
        // to 6 leaves 1 to 3, which go to `pieces`, and 7 to 10. If both end in the same row, only
        // the upper part is left, and if both start in the same one, only the lower, so no empty
        // piece arises.
        if (piece.end.row == range.end.row) {
            piece.end.row = range.start.row - 1;
        } else {
            if (piece.start.row != range.start.row)
                pieces.push_back({piece.start, {piece.end.col, range.start.row - 1}});
            piece.start.row = range.end.row + 1;
        }
    } else if (rows == WITHIN) { // and from top to bottom
        if (piece.end.col == range.end.col) {
            piece.end.col = range.start.col - 1;
        } else {
            if (piece.start.col != range.start.col)
                pieces.push_back({piece.start, {range.start.col - 1, piece.end.row}});
            piece.start.col = range.end.col + 1;
        }
    } else if (rows == CONTAINS) { // here the range gives way
        (cols == START_COVERED ? range.end.col : range.start.col) =
            cols == START_COVERED ? piece.start.col - 1 : piece.end.col + 1;
    } else if (cols == CONTAINS) {
        (rows == START_COVERED ? range.end.row : range.start.row) =
            rows == START_COVERED ? piece.start.row - 1 : piece.end.row + 1;
    } else { // the range covers a corner: what is left of the piece beside it, above or below, stands alone
        // A piece of columns and rows 1 to 6 meets a range of columns and rows 4 to 9. The piece
        // keeps columns 1 to 3 in all its rows, and `beside` gets columns 4 to 6 of rows 1 to 3.
        Range beside = piece;
        if (rows == START_COVERED)
            beside.start.row = range.end.row + 1;
        else
            beside.end.row = range.start.row - 1;
        if (cols == START_COVERED) {
            beside.end.col = range.end.col;
            piece.start.col = range.end.col + 1;
        } else {
            beside.start.col = range.start.col;
            piece.end.col = range.start.col - 1;
        }
        pieces.push_back(beside);
    }
    return true;
}

// The oldest range comes first, with or without overlaps. Without them, each range is cut against
// the pieces so far, which stay disjoint from round to round.
std::vector<Range> selection_get_ranges(const SheetView *sv, bool allow_intersection)
{
    g_return_val_if_fail(IS_SHEET_VIEW(sv), std::vector<Range>());
    if (allow_intersection)
        return {sv->selections.rbegin(), sv->selections.rend()};
    std::vector<Range> pieces;
    // A copy, since `cut` may shrink it, and the next piece is then compared with what is left of
    // it.
    for (Range range : sv->selections) {
        bool covered = false;
        std::vector<Range> kept;
        // Once the range is covered, the remaining pieces are kept without being looked at.
        for (Range &piece : pieces)
            if (covered || cut(piece, range, kept, covered))
                kept.push_back(piece);
        if (!covered)
            kept.push_back(range);
        pieces = std::move(kept);
    }
    std::reverse(pieces.begin(), pieces.end());
    return pieces;
}

void selection_apply(SheetView *sv, const std::function<void(SheetView *, const Range *)> &f, bool allow_intersection)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    // A copy in either case, so `f` may change the selection. With overlaps the newest range comes
    // first, without them the oldest.
    const std::vector<Range> ranges = allow_intersection ? sv->selections : selection_get_ranges(sv, false);
    for (const Range &range : ranges)
        f(sv, &range);
}

// Writes absolute references, the newest range first: A1 to B3 becomes $A$1:$B$3, and a single
// cell just $D$5. The sheet's name is repeated before each range.
std::string selection_to_string(const SheetView *sv, bool include_sheet_name)
{
    g_return_val_if_fail(IS_SHEET_VIEW(sv), "");
    std::string text;
    const auto append = [&](const CellPos &pos) {
        text += std::string("$") + col_name(pos.col) + "$" + row_name(pos.row);
    };
    for (const Range &range : sv->selections) {
        if (!text.empty())
            text += format_get_arg_sep(); // as it is read back
        if (include_sheet_name)
            text += sv->sheet->name_quoted + "!";
        append(range.start);
        if (!range_is_singleton(&range)) {
            text += ':';
            append(range.end);
        }
    }
    return text;
}

// ---- The cursor within the selection

// Whether a walk may stop there: never at a hidden cell, and in a merged region only at the seen cell that comes first in the
// direction of the walk.
static bool can_enter(const Sheet *sheet, const CellPos &pos, bool forward, bool horizontal, bool respect_merges)
{
    if (sheet_col_is_hidden(sheet, pos.col) || sheet_row_is_hidden(sheet, pos.row))
        return false;
    const Range *merged = respect_merges ? sheet_merge_contains_pos(sheet, &pos) : nullptr;
    if (!merged)
        return true;
    const auto first_seen = [sheet](bool (*is_hidden)(const Sheet *, int), int from, int to) {
        while (from != to && is_hidden(sheet, from))
            from += from < to ? 1 : -1;
        return from;
    };
    // Only the direction of the walk turns round. In B2:D4 with column D hidden, a walk to the
    // left may stop at C2: the last seen column, but still the first row.
    const bool from_right = !forward && horizontal, from_below = !forward && !horizontal;
    const int col = from_right ? first_seen(sheet_col_is_hidden, merged->end.col, merged->start.col)
                               : first_seen(sheet_col_is_hidden, merged->start.col, merged->end.col);
    const int row = from_below ? first_seen(sheet_row_is_hidden, merged->end.row, merged->start.row)
                               : first_seen(sheet_row_is_hidden, merged->start.row, merged->end.row);
    return pos == CellPos{col, row};
}

// To the last cell of the merged region that is left, if it is one. Those on the way are entered at their first visible cell.
static void leave_region(const Sheet *sheet, CellPos &pos, bool forward, bool horizontal)
{
    // Otherwise the next step would land inside the same region. From B2 in B2:D4 a walk to the
    // right goes on from column D, and so to E2.
    const Range *merged = sheet_merge_contains_pos(sheet, &pos);
    if (merged && horizontal)
        pos.col = forward ? merged->end.col : merged->start.col;
    else if (merged)
        pos.row = forward ? merged->end.row : merged->start.row;
}

// One cell on from `pos`, within `bound`, to where the walk may stop. False when it runs off the bound.
static bool next_cell(const Sheet *sheet, CellPos &pos, const Range &bound, bool forward, bool horizontal,
                      bool respect_merges)
{
    const int step = forward ? 1 : -1;
    // `along` runs in the direction of the walk and `across` changes at the end of a line. Within
    // B2:C3, going right from C2 leads to B3, and from C3 off the bound.
    const auto advance = [&](int &along, int &across, int first, int last, int across_first, int across_last) {
        along += step;
        if (along > last) {
            along = first;
            return ++across <= across_last;
        }
        if (along < first) {
            along = last;
            return --across >= across_first;
        }
        return true;
    };
    for (;;) {
        const bool inside =
            horizontal ? advance(pos.col, pos.row, bound.start.col, bound.end.col, bound.start.row, bound.end.row)
                       : advance(pos.row, pos.col, bound.start.row, bound.end.row, bound.start.col, bound.end.col);
        // `pos` lies outside the bound by now, so the caller has to set it anew or pass a copy.
        if (!inside)
            return false;
        // Noted before `pos` may jump to the end of a hidden line, so that the cell it jumps to
        // isn't taken for a stop. The next step then changes the line, without trying each cell of
        // the hidden one.
        const bool col_hidden = sheet_col_is_hidden(sheet, pos.col), row_hidden = sheet_row_is_hidden(sheet, pos.row);
        const CellPos &last = forward ? bound.end : bound.start;
        if (horizontal && row_hidden) // nothing more in this line
            pos.col = last.col;
        else if (!horizontal && col_hidden)
            pos.row = last.row;
        if (!col_hidden && !row_hidden && can_enter(sheet, pos, forward, horizontal, respect_merges))
            return true;
    }
}

void sv_selection_walk_step(SheetView *sv, bool forward, bool horizontal)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    g_return_if_fail(!sv->selections.empty());
    const Range current = sv->selections.front();
    const Range *merged = sheet_merge_is_corner(sv->sheet, &sv->edit_pos);
    CellPos pos = sv->edit_pos_real;
    leave_region(sv->sheet, pos, forward, horizontal);

    // A single cell, or one merged region, is no area to stay in: the walk follows the whole row
    // or column and takes the selection along.
    if (sv->selections.size() == 1 && (range_is_singleton(&current) || (merged && *merged == current))) {
        const int index = horizontal ? current.start.row : current.start.col;
        const Range line = colrow_range(!horizontal, index, index);
        // The bound is one line, so the walk doesn't wrap into the next: at the edge of the sheet
        // nothing changes. Merged regions aren't respected, as sv_selection_set widens the range
        // to them anyway.
        if (next_cell(sv->sheet, pos, line, forward, horizontal, false)) {
            pos = cell_in_reach(sv, pos);
            sv_selection_set(sv, &pos, pos.col, pos.row, pos.col, pos.row);
            sv_make_cell_visible(sv, pos.col, pos.row, false);
        }
        return;
    }

    // Within a larger selection the ranges stay as they are and only the cursor moves. At the end
    // of the front range the order turns: A, B, C becomes C, A, B forward and B, C, A backward, so
    // the two undo each other. A range that is alone is begun again.
    if (!next_cell(sv->sheet, pos, current, forward, horizontal, true)) {
        std::vector<Range> &ranges = sv->selections;
        if (forward)
            std::rotate(ranges.begin(), ranges.end() - 1, ranges.end());
        else
            std::rotate(ranges.begin(), ranges.begin() + 1, ranges.end());
        const Range next = ranges.front();
        pos = forward ? next.start : next.end;
        // The corner may be hidden, or lie in a merged region that is entered elsewhere. The
        // search uses a copy, so that `pos` stays at the corner if nothing in the range can be
        // entered.
        if (CellPos seen = pos; !can_enter(sv->sheet, pos, forward, horizontal, true) &&
                                next_cell(sv->sheet, seen, next, forward, horizontal, true))
            pos = seen;
        // The corners have to follow to the new front range, or a later extension would start from
        // those of the old one.
        if (ranges.size() > 1)
            sv_cursor_set(sv, &pos, next.start.col, next.start.row, next.end.col, next.end.row, nullptr);
    }
    sv_set_edit_pos(sv, &pos);
    sv_make_cell_visible(sv, pos.col, pos.row, false);
}
