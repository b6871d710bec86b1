/*
 * Keeps the one clipboard in a few static variables whose combination tells its state: a source
 * view without contents is a cut, contents with or without a source are a copy, and neither means
 * empty. Cutting, copying or taking contents first claims the selections, which empties the old
 * state, and only then records the new one. Afterwards the events of a sheet, such as filtering,
 * rearranging, moving or closing, come in through the other functions. They end a cut that no
 * longer means the same cells, while a copy mostly just loses its source.
 */
#include "core/workbook/clipboard.h"

#include "core/io/display.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/followed_range.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sheet_edit.h"
#include "core/style/sheet_style.h"
#include "core/workbook/application.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook_control.h"

#include <algorithm>

static SheetView *source;           // weak; null when the clipboard is empty, or its sheet has gone
static OwnedRegion copied_contents; // null for a cut
// Set for a copy as well, where it tells which cells the contents came from. It is null for
// contents that came through qdl_app_clipboard_take.
static std::optional<Range> cut_range;
static std::unique_ptr<FollowedRange> cut_cells; // of that range; null when there is none
static ColRowIndexList cut_rows;                 // of it, that a filter leaves to be seen

static void tell_modified()
{
    g_signal_emit_by_name(qdl_app_get_app(), "clipboard_modified");
}

// What was copied doesn't need it any more.
static void forget_source()
{
    cut_cells.reset();
    cut_range.reset();
    // The moving border has to go while `source` still points to the view, because the next step
    // lets go of it.
    if (source)
        sv_unant(source);
    sv_weak_unref(&source);
}

void qdl_app_clipboard_clear(bool drop_selection)
{
    // An empty clipboard sends no signal, so clearing twice is told once.
    if (qdl_app_clipboard_is_empty())
        return;
    copied_contents.reset();
    forget_source();
    tell_modified();
    if (drop_selection && core_display.give_up_selections)
        core_display.give_up_selections();
}

void qdl_app_clipboard_unant()
{
    if (source)
        sv_unant(source);
}

void qdl_app_clipboard_leave_workbook(const Workbook *wb)
{
    if (copied_contents)
        cellregion_leave_workbook(copied_contents.get(), wb);
}

void qdl_app_clipboard_leave_sheet(const Sheet *sheet)
{
    if (qdl_app_clipboard_sheet_get() != sheet)
        return;
    // The contents alone keep a copy alive, so it can be pasted after its sheet has gone. A cut
    // has nothing but the place and ends with it.
    if (copied_contents)
        forget_source();
    else
        qdl_app_clipboard_clear(true);
}

void qdl_app_clipboard_leave_view(SheetView *sv)
{
    if (source != sv)
        return;
    // Another view of the same sheet can stand in as the source, since the range is the same
    // there. Only when the last view goes does the sheet count as left.
    const std::vector<SheetView *> &views = sv_sheet(sv)->sheet_views;
    const auto other = std::ranges::find_if(views, [sv](const SheetView *view) { return view != sv; });
    if (other == views.end())
        return qdl_app_clipboard_leave_sheet(sv_sheet(sv));
    sv_weak_unref(&source);
    sv_weak_ref(*other, &source);
}

// Empties the clipboard and takes the selections; false when another program keeps them.
static bool claim(WorkbookControl *wbc)
{
    // The selections aren't given up here, because they are claimed again right away.
    qdl_app_clipboard_clear(false);
    if (wb_control_claim_selection(wbc))
        return true;
    g_warning("Unable to set selection ?");
    return false;
}

static void note_cut_rows()
{
    cut_rows =
        cut_range ? sheet_rows_seen(sv_sheet(source), cut_range->start.row, cut_range->end.row) : ColRowIndexList();
}

void qdl_app_clipboard_filter_changed(const Sheet *sheet)
{
    if (qdl_app_clipboard_sheet_get() != sheet || !qdl_app_clipboard_is_cut() || !cut_range)
        return;
    // The old spans are set aside before the rows are read again. Any span that differs ends the
    // cut, even if the number of rows is the same.
    const ColRowIndexList before = std::exchange(cut_rows, {});
    note_cut_rows();
    if (!std::ranges::equal(before, cut_rows, [](const ColRowIndex &a, const ColRowIndex &b) {
            return a.first == b.first && a.last == b.last;
        }))
        qdl_app_clipboard_clear(true);
}

void qdl_app_clipboard_protection_changed(const Workbook *wb)
{
    const Sheet *sheet = qdl_app_clipboard_sheet_get();
    const Range *area = qdl_app_clipboard_area_get();
    if (!sheet || sheet->workbook != wb || !area || qdl_app_clipboard_is_cut())
        return;
    // A single cell with a formula and a style that hides its content is enough to end the copy.
    const auto may_hide = [&](const Cell *cell) {
        return cell_has_expr(cell) && mstyle_get_content_hidden(sheet_style_get(sheet, cell->pos.col, cell->pos.row));
    };
    if (sheet_find_record(sheet, *area, may_hide))
        qdl_app_clipboard_clear(true);
}

void qdl_app_clipboard_rearranged(const Sheet *sheet, const Range &range)
{
    // A cut survives when the rearranged range lies wholly inside it, or when it is a single cell.
    // With rows 3 to 8 cut, rearranging rows 4 to 6 of the same columns keeps it, but rows 5 to 12
    // end it.
    if (qdl_app_clipboard_sheet_get() == sheet && qdl_app_clipboard_is_cut() && cut_range &&
        range_overlap(&range, &*cut_range) && !range_is_singleton(&*cut_range) && !range_contained(&range, &*cut_range))
        qdl_app_clipboard_clear(true);
}

void qdl_app_clipboard_moving(const QdlExprRelocateInfo &move)
{
    const auto cut = qdl_app_clipboard_is_cut() && cut_cells ? cut_cells->get() : std::nullopt;
    if (!cut)
        return;
    const auto is_touched = [&](const Range &range) { return range_overlap(&range, &cut->range); };
    // Taken whole, the cut goes along; taken in part, it ends. With rows 2 to 5 cut, a move of
    // rows 1 to 9 passes this first test, while one of rows 4 to 9 fails it. The second test is
    // about cells that the move overwrites.
    if ((move.origin_sheet == cut->sheet && is_touched(move.origin) && !range_contained(&cut->range, &move.origin)) ||
        (move.target_sheet == cut->sheet && std::ranges::any_of(cells_overwritten(move), is_touched)))
        qdl_app_clipboard_clear(true);
}

// A command has moved the cells. What was copied can be pasted even when they are gone.
static void follow_cells()
{
    if (!source)
        return;
    const auto place = cut_cells->get();
    const bool is_here = place && place->sheet == sv_sheet(source);
    if (!is_here && qdl_app_clipboard_is_cut())
        return qdl_app_clipboard_clear(true);
    // A copy whose cells are gone or on another sheet loses its range and its border but keeps its
    // contents. Otherwise the border is drawn anew, only if there was one.
    cut_range = is_here ? std::optional(place->range) : std::nullopt;
    note_cut_rows();
    if (!is_here)
        sv_unant(source);
    else if (!source->ants.empty())
        sv_ant(source, {place->range});
}

void qdl_app_clipboard_cut_copy(WorkbookControl *wbc, bool is_cut, SheetView *sv, const Range *area,
                                bool animate_cursor)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    g_return_if_fail(area != nullptr);
    if (!claim(wbc))
        return;
    const Range range = *area; // it may be the recorded one
    cut_range = range;
    cut_cells = std::make_unique<FollowedRange>(sv_sheet(sv), range, follow_cells);
    sv_weak_ref(sv, &source);
    // Reads both `source` and `cut_range`, so it has to come after they are set.
    note_cut_rows();
    if (!is_cut)
        copied_contents.reset(clipboard_copy_range(sv_sheet(sv), &range));
    tell_modified();
    if (animate_cursor)
        sv_ant(sv, {range});
}

bool qdl_app_clipboard_take(WorkbookControl *wbc, SheetView *sv, CellRegion *contents)
{
    // Owned from the first line on, so the contents are freed on the early returns too. The caller
    // mustn't use them after the call, whatever the answer.
    OwnedRegion taken(contents);
    g_return_val_if_fail(IS_SHEET_VIEW(sv), false);
    if (!claim(wbc))
        return false;
    copied_contents = std::move(taken);
    cut_range.reset();
    sv_weak_ref(sv, &source);
    tell_modified();
    return true;
}

bool qdl_app_clipboard_is_empty()
{
    return !source && !copied_contents;
}

bool qdl_app_clipboard_is_cut()
{
    return source && !copied_contents;
}

Sheet *qdl_app_clipboard_sheet_get()
{
    return source ? sv_sheet(source) : nullptr;
}

SheetView *qdl_app_clipboard_sheet_view_get()
{
    return source;
}

CellRegion *qdl_app_clipboard_contents_get()
{
    return copied_contents.get();
}

const Range *qdl_app_clipboard_area_get()
{
    return source && cut_range ? &*cut_range : nullptr;
}
