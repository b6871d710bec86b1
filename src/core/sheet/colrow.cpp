/*
 * Sizes, hides, groups and filters the columns and rows of a sheet, and records their state so
 * that a change can be taken back. Sizes are held in points and in pixels, tied together by the
 * zoom and the screen resolution. Undoing a resize needs the group that colrow_set_sizes returns,
 * together with the same selection, in colrow_restore_state_group. Hiding and showing take two
 * steps: the toggle functions collect the parts whose flag must change, and
 * colrow_set_visibility_list applies them. Much of what follows from a change is merely marked in
 * sheet->priv, for a later update to work off.
 */
#include "core/sheet/colrow.h"

#include "core/prefs/prefs.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/autofit.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet_update.h"
#include "core/value/cell_name.h"
#include "core/workbook/selection.h"

#include <algorithm>
#include <ranges>

// ---- One record

static double pixels_per_pt(const Sheet *sheet, bool horizontal)
{
    // A point is 1/72 inch, so at 96 dpi and a zoom of 1 a point takes 96 / 72 = 1.33 pixels. The
    // resolution is asked for by direction, as it can differ between the two.
    return sheet->last_zoom_factor_used * qdl_app_display_dpi_get(horizontal) / 72;
}

// A negative index stands for the default record, whose size counts wherever there is no record,
// so it resets every segment that exists. The value -1 marks shown_pixels as unknown. Call this
// after a change of size or visibility, or the segment keeps a stale number.
void colrow_size_changed(const ColRowCollection &infos, int index)
{
    if (index >= 0) {
        if (const auto &segment = infos.segments[colrow_segment(index)])
            segment->shown_pixels = -1;
        return;
    }
    for (const auto &segment : infos.segments)
        if (segment)
            segment->shown_pixels = -1;
}

void colrow_compute_pixels_from_pts(ColRowInfo *cri, const Sheet *sheet, bool horizontal)
{
    // The size covers both margins, so at least one pixel must remain between them. With margins
    // of 2 and 2 the smallest result is 5, however few points are given. Adding 0.5 before the cut
    // rounds to the nearest pixel: 12.75 points at 1.33 pixels each give 17.
    const int margins = int(cri->margin_a + cri->margin_b);
    cri->size_pixels = std::max(int(cri->size_pts * pixels_per_pt(sheet, horizontal) + 0.5), margins + 1);
    colrow_size_changed(horizontal ? sheet->cols : sheet->rows, cri->pos);
}

void colrow_compute_pts_from_pixels(ColRowInfo *cri, const Sheet *sheet, bool horizontal)
{
    // The way back from colrow_compute_pixels_from_pts, but without its lower bound: the pixels
    // are taken as they are.
    cri->size_pts = float(cri->size_pixels / pixels_per_pt(sheet, horizontal));
    colrow_size_changed(horizontal ? sheet->cols : sheet->rows, cri->pos);
}

bool colrow_is_default(const ColRowInfo *cri)
{
    g_return_val_if_fail(cri != nullptr, false);
    // The default record has no place of its own, which its negative position tells.
    return cri->pos < 0;
}

bool colrow_equal(const ColRowInfo *a, const ColRowInfo *b)
{
    // Position and pixels are left out: two records at different places can be equal, and pixels
    // depend on the zoom. If either pointer is null the answer is false, even when both are.
    return a && b && a->size_pts == b->size_pts && a->margin_a == b->margin_a && a->margin_b == b->margin_b &&
           a->outline_level == b->outline_level && a->is_collapsed == b->is_collapsed && a->hard_size == b->hard_size &&
           a->hidden == b->hidden && a->in_filter == b->in_filter && a->filtered == b->filtered;
}

void colrow_copy(ColRowInfo *dst, const ColRowInfo *src)
{
    // The position stays that of dst, since it says where the record stands. Nothing is marked as
    // changed here, neither the segment's shown_pixels nor the pending updates of the sheet.
    dst->size_pts = src->size_pts;
    dst->size_pixels = src->size_pixels;
    dst->margin_a = src->margin_a;
    dst->margin_b = src->margin_b;
    dst->outline_level = src->outline_level;
    dst->is_collapsed = src->is_collapsed;
    dst->hard_size = src->hard_size;
    dst->hidden = src->hidden;
    dst->in_filter = src->in_filter;
    dst->filtered = src->filtered;
}

void colrow_set_outline(ColRowInfo *cri, int outline_level, bool is_collapsed)
{
    // A negative level would turn into a huge unsigned one, so it is refused before either field
    // changes. The deepest level of the collection isn't updated here; colrow_set_states sees to
    // that itself.
    g_return_if_fail(outline_level >= 0);
    cri->is_collapsed = is_collapsed;
    cri->outline_level = unsigned(outline_level);
}

// ---- Keeping and restoring sizes

void colrow_make_state(ColRowStateList &list, int length, float size_pts, bool hard_size, int outline_level)
{
    // The run goes to the front, before what the list already holds. A length of -1 doesn't count
    // indices but marks the run as an old default size, see set_sizes_of_all.
    list.insert(list.begin(),
                {length, size_pts, false, unsigned(outline_level), false, hard_size, false, false, false});
}

Range colrow_range(bool is_cols, int first, int last)
{
    return is_cols ? Range{{first, 0}, {last, SHEET_MAX_ROWS - 1}} : Range{{0, first}, {SHEET_MAX_COLS - 1, last}};
}

int colrow_deepest_outline(const ColRowCollection &infos)
{
    // A collection without outlines gives 0. The handler returns false so that the walk goes on to
    // the next record.
    int deepest = 0;
    colrow_foreach(infos, 0, infos.max_used, [&](const ColRowInfo *cri) {
        deepest = std::max(deepest, int(cri->outline_level));
        return false;
    });
    return deepest;
}

ColRowStateList colrow_get_states(const Sheet *sheet, bool is_cols, int first, int last)
{
    // Equal neighbours share a run: sizes 12, 12, 12, 20, 20 become two runs with lengths 3 and 2.
    // The lengths add up to last - first + 1, on which colrow_set_states relies to find its
    // indices again.
    ColRowStateList runs;
    g_return_val_if_fail(IS_SHEET(sheet), runs);
    g_return_val_if_fail(first <= last, runs);
    for (int i = first; i <= last; ++i) {
        const ColRowInfo *cri = sheet_colrow_get_info(sheet, i, is_cols);
        // The length of the run before is copied into the new state, so that the comparison below
        // can differ in the other fields only.
        const int length = runs.empty() ? 0 : runs.back().length;
        const ColRowStateRun state = {length,
                                      cri->size_pts,
                                      colrow_is_default(cri),
                                      cri->outline_level,
                                      bool(cri->is_collapsed),
                                      bool(cri->hard_size),
                                      bool(cri->hidden),
                                      bool(cri->in_filter),
                                      bool(cri->filtered)};
        // A new run starts at 0, because the line after counts the present index in either case.
        if (runs.empty() || !(runs.back() == state))
            runs.emplace_back(state).length = 0;
        ++runs.back().length;
    }
    return runs;
}

void colrow_set_states(Sheet *sheet, bool is_cols, int first, const ColRowStateList &states)
{
    g_return_if_fail(IS_SHEET(sheet));
    // Starts from the present depth, so restoring can widen the gutter for the outlines but
    // doesn't narrow it.
    int deepest = (is_cols ? sheet->cols : sheet->rows).max_outline_level;
    int index = first;
    for (const ColRowStateRun &state : states) {
        deepest = std::max(deepest, int(state.outline_level));
        for (const int end = index + state.length; index < end; ++index) {
            // An index that had no record loses it again. One that a filter covers now must keep
            // its record, as in_filter would go with it; it gets the recorded size and outline
            // instead.
            if (state.is_default && !sheet_colrow_get_info(sheet, index, is_cols)->in_filter) {
                sheet_colrow_remove(sheet, index, is_cols);
                continue;
            }
            // The flags for hidden and filtered in the state aren't applied to the record;
            // rows_restore_filtered handles those of filters. The points must be set before the
            // pixels are computed from them.
            ColRowInfo *cri = sheet_colrow_fetch(sheet, index, is_cols);
            cri->hard_size = state.hard_size;
            cri->size_pts = state.size_pts;
            colrow_compute_pixels_from_pts(cri, sheet, is_cols);
            colrow_set_outline(cri, int(state.outline_level), state.is_collapsed);
        }
    }
    SheetPrivate &pending = sheet->priv;
    pending.recompute_visibility = true;
    if (is_cols)
        pending.recompute_spans = true;
    // The lowest index wins, since an earlier change may already be waiting with a smaller one.
    int &from = is_cols ? pending.reposition_objects.col : pending.reposition_objects.row;
    from = std::min(from, first);
    sheet_colrow_gutter(sheet, is_cols, deepest);
}

static int size_fit_pixels(Sheet *sheet, int index, bool is_cols)
{
    return is_cols ? sheet_col_size_fit_pixels(sheet, index) : sheet_row_size_fit_pixels(sheet, index);
}

static void set_size_pixels(Sheet *sheet, int index, bool is_cols, int size_pixels, bool is_hard)
{
    if (is_cols)
        sheet_col_set_size_pixels(sheet, index, size_pixels, is_hard);
    else
        sheet_row_set_size_pixels(sheet, index, size_pixels, is_hard);
}

static int default_size_pixels(const Sheet *sheet, bool is_cols)
{
    return sheet_colrow_get_default(sheet, is_cols)->size_pixels;
}

// The new default size, also for what was sized by itself; only what is hidden keeps its size. The result is the old one.
static ColRowStateList set_sizes_of_all(Sheet *sheet, bool is_cols, int size_pixels)
{
    ColRowStateList old_default;
    // The old default must be read before the new one is set below. The length of -1 lets
    // colrow_restore_state_group tell this list from the states of a part.
    colrow_make_state(old_default, -1, sheet_colrow_get_default(sheet, is_cols)->size_pts, false, 0);
    if (is_cols)
        sheet_col_set_default_size_pixels(sheet, size_pixels);
    else
        sheet_row_set_default_size_pixels(sheet, size_pixels);
    // Walks the existing records alone; the others follow the new default without one.
    colrow_foreach(is_cols ? sheet->cols : sheet->rows, 0, colrow_count(is_cols) - 1, [&](const ColRowInfo *cri) {
        if (cri->is_seen())
            set_size_pixels(sheet, cri->pos, is_cols, size_pixels, true);
        return false;
    });
    return old_default;
}

ColRowStateGroup colrow_set_sizes(Sheet *sheet, bool is_cols, const ColRowIndexList &selection, int new_size)
{
    // A positive new_size is set as a hard size, 0 goes back to the default, and a negative one
    // fits to the contents.
    ColRowStateGroup group; // the last part of the selection first
    for (const ColRowIndex &part : selection) {
        // Taken before the part is changed. Inserting at the front leaves the parts A, B as states
        // of B, then states of A.
        group.insert(group.begin(), colrow_get_states(sheet, is_cols, part.first, part.last));
        // When a part spans everything, changing the default spares a record for each index. The
        // old default then stands in front of the states of that part, and the remaining parts
        // aren't visited.
        if (new_size > 0 && part.first == 0 && part.last >= colrow_count(is_cols) - 1) {
            group.insert(group.begin(), set_sizes_of_all(sheet, is_cols, new_size));
            return group;
        }
        for (int i = part.first; i <= part.last; ++i) {
            const int size = new_size < 0 ? size_fit_pixels(sheet, i, is_cols) : new_size;
            // If there is nothing to fit, or the default is wanted, an existing record gets the
            // default size and is no longer hard. Without a record the index has that size
            // already, and none is made.
            if (size > 0)
                set_size_pixels(sheet, i, is_cols, size, new_size > 0);
            else if (sheet_colrow_get(sheet, i, is_cols))
                set_size_pixels(sheet, i, is_cols, default_size_pixels(sheet, is_cols), false);
        }
    }
    return group;
}

void colrow_restore_state_group(Sheet *sheet, bool is_cols, const ColRowIndexList &selection, ColRowStateGroup group)
{
    auto states = group.begin();
    // The group starts with the last part, so the selection is walked backwards to pair them.
    for (const ColRowIndex &part : std::views::reverse(selection)) {
        // An old default is put back first and used up, so that the next entry holds the states of
        // the same part.
        if (states != group.end() && !states->empty() && states->front().length == -1) {
            const double old_default = states++->front().size_pts;
            if (is_cols)
                sheet_col_set_default_size_pts(sheet, old_default);
            else
                sheet_row_set_default_size_pts(sheet, old_default);
        }
        if (states == group.end())
            return;
        colrow_set_states(sheet, is_cols, part.first, *states++);
    }
}

// ---- Lists of indices

void colrow_get_index_list(int first, int last, ColRowIndexList &list)
{
    // The whole list is sorted and merged anew, so it may come in any order. Neighbours count as
    // touching: {1, 3} and {4, 6} become {1, 6}. The larger end is kept because a pair may lie
    // within the one before, as {2, 4} in {1, 9}.
    list.push_back({first, last});
    std::sort(list.begin(), list.end(), [](const ColRowIndex &a, const ColRowIndex &b) { return a.first < b.first; });
    ColRowIndexList merged;
    for (const ColRowIndex &pair : list)
        if (!merged.empty() && pair.first <= merged.back().last + 1)
            merged.back().last = std::max(merged.back().last, pair.last);
        else
            merged.push_back(pair);
    list = std::move(merged);
}

std::string colrow_index_list_to_string(const ColRowIndexList &list, bool is_cols, bool *is_single)
{
    g_return_val_if_fail(!list.empty(), "");
    std::string text;
    for (const ColRowIndex &pair : list) {
        if (!text.empty())
            text += ", ";
        text += is_cols ? cols_name(pair.first, pair.last) : rows_name(pair.first, pair.last);
    }
    // Single means one index, not one pair: {2, 4} alone is not. The pointer may be null, and for
    // an empty list it isn't written.
    if (is_single)
        *is_single = list.size() == 1 && list.front().first == list.front().last;
    return text;
}

// ---- Showing, hiding and outlines

int colrow_find_outline_bound(const Sheet *sheet, bool is_cols, int index, int depth, bool inc)
{
    // The index itself isn't tested. With levels 0, 1, 2, 2, 0 in rows 0 to 4, going up from row 1
    // at depth 2 ends at 3. If the first neighbour is too shallow or has no record, the index
    // comes back unchanged.
    const int step = inc ? 1 : -1;
    for (int next = index + step; next >= 0 && next < colrow_count(is_cols); next += step) {
        const ColRowInfo *cri = sheet_colrow_get(sheet, next, is_cols);
        if (!cri || int(cri->outline_level) < depth)
            break;
        index = next;
    }
    return index;
}

static void vis_list_add(ColRowVisList &list, const ColRowIndex &part)
{
    // Keeps the highest start first: {5, 6} goes between {9, 9} and {2, 3}.
    const auto later = [&](const ColRowIndex &other) { return other.first > part.first; };
    list.insert(std::find_if_not(list.begin(), list.end(), later), part);
}

// What must change so that first to last become visible or hidden, without opening the collapsed groups among them.
static void add_toggle(const Sheet *sheet, bool is_cols, bool visible, int first, int last, ColRowVisList &list)
{
    // An index without a record is visible, as being hidden takes a record.
    const auto is_visible = [](const ColRowInfo *cri) { return !cri || !cri->hidden; };
    for (int i = last; i >= first; --i) {
        if (is_visible(sheet_colrow_get(sheet, i, is_cols)) == visible)
            continue;
        const int end = i;
        const ColRowInfo *stop = nullptr; // the button of a hidden group, or the first that is as wanted
        // Goes down while the indices still need the change. A collapsed one belongs to the part
        // but ends it, and leaves i one below; otherwise i stays on the first that is already as
        // wanted. Either way the part starts at i + 1.
        for (; i >= first && !stop; --i) {
            const ColRowInfo *cri = sheet_colrow_get(sheet, i, is_cols);
            if (is_visible(cri) == visible)
                break;
            if (cri && cri->is_collapsed)
                stop = cri;
        }
        vis_list_add(list, {i + 1, end});
        if (!stop && i >= first)
            stop = sheet_colrow_get(sheet, i, is_cols);
        // When showing, the deeper levels below a collapsed index are skipped. If rows 2 to 4 are
        // hidden at level 1, and row 5 is hidden and collapsed at level 0, showing 0 to 5 yields
        // just {5, 5}. Otherwise i is raised by one, so that the outer loop looks at the same
        // index again.
        if (visible && stop && stop->is_collapsed)
            i = colrow_find_outline_bound(sheet, is_cols, stop->pos, int(stop->outline_level) + 1, false);
        else
            ++i;
    }
}

ColRowVisList colrow_get_outline_toggle(const Sheet *sheet, bool is_cols, bool visible, int first, int last)
{
    ColRowVisList list;
    add_toggle(sheet, is_cols, visible, first, last, list);
    return list;
}

ColRowVisList colrow_get_visiblity_toggle(SheetView *sv, bool is_cols, bool visible)
{
    ColRowVisList list;
    selection_apply(
        sv,
        [&](SheetView *, const Range *r) {
            // Columns, and rows to be shown, are taken as the whole selected range.
            if (is_cols || visible)
                return add_toggle(sv->sheet, is_cols, visible, is_cols ? r->start.col : r->start.row,
                                  is_cols ? r->end.col : r->end.row, list);
            // Rows to be hidden go by the runs from sheet_rows_seen, so one selected range can
            // give several parts.
            for (const auto &[first, last] : sheet_rows_seen(sv->sheet, r->start.row, r->end.row))
                add_toggle(sv->sheet, false, false, first, last, list);
        },
        false);
    return list;
}

void colrow_set_visibility(Sheet *sheet, bool is_cols, bool visible, int first, int last)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(first <= last);
    SheetPrivate &pending = sheet->priv;
    int &reposition = is_cols ? pending.reposition_objects.col : pending.reposition_objects.row;

    // Towards the summary of a group, which then gets the group's button. What has no record is visible already.
    const bool forward = is_cols ? sheet->outline_symbols_right : sheet->outline_symbols_below;
    // The walk ends one past the group on the summary's side, where i is then used to find the
    // button.
    const int step = forward ? 1 : -1;
    bool changed = false;
    int previous_level = 0;
    int i = forward ? first : last;
    for (; first <= i && i <= last; i += step) {
        ColRowInfo *cri = visible ? sheet_colrow_get(sheet, i, is_cols) : sheet_colrow_fetch(sheet, i, is_cols);
        // The level drops from the index just hidden to this one, which is therefore the summary
        // of an inner group. It is being hidden with the rest, so its collapsed mark is cleared.
        if (changed && !visible && int(cri->outline_level) < previous_level)
            cri->is_collapsed = false;
        // Tells of this index alone; after the loop it says whether the last one really changed.
        // If it didn't, the button is left as it is.
        changed = cri && bool(cri->hidden) == visible;
        if (changed) {
            cri->hidden = !visible;
            colrow_size_changed(is_cols ? sheet->cols : sheet->rows, i);
            previous_level = int(cri->outline_level);
            pending.recompute_visibility = true;
            reposition = std::min(reposition, i);
        }
    }
    // Rows of the group that a filter hides don't part it from its button.
    while (changed && i >= 0 && i < colrow_count(is_cols) && sheet_colrow_get_info(sheet, i, is_cols)->filtered &&
           int(sheet_colrow_get_info(sheet, i, is_cols)->outline_level) >= previous_level)
        i += step;
    // Hiding rows 2 to 4 at level 1, with the summary below, ends at row 5; its level 0 is lower,
    // so it becomes collapsed, and showing them clears that again. A group at the edge of the
    // sheet leaves i outside the range and gets no button.
    if (changed && i >= 0 && i < colrow_count(is_cols) &&
        int(sheet_colrow_get_info(sheet, i, is_cols)->outline_level) < previous_level)
        sheet_colrow_fetch(sheet, i, is_cols)->is_collapsed = !visible;
}

void colrow_set_visibility_list(Sheet *sheet, bool is_cols, bool visible, const ColRowVisList &list)
{
    for (const ColRowIndex &part : list)
        colrow_set_visibility(sheet, is_cols, visible, part.first, part.last);
    // Texts may run over into other columns, so the spans of all rows are queued again.
    if (is_cols)
        sheet_queue_respan(sheet, 0, SHEET_MAX_ROWS - 1);
    if (!list.empty())
        sheet_redraw_all(sheet, true);
}

void rows_set_filtered(Sheet *sheet, int first, int last, bool in_filter, bool filtered)
{
    for (int row = first; row <= last; ++row) {
        // Being in a filter needs a record to hold the flag. When taking rows out, one without a
        // record has nothing to clear and is passed over.
        ColRowInfo *ri = in_filter ? sheet_row_fetch(sheet, row) : sheet_row_get(sheet, row);
        if (!ri)
            continue;
        // Set before the test below, because a row can enter or leave a filter without changing
        // whether it is filtered. Only the latter needs the updates that follow.
        ri->in_filter = in_filter;
        if (bool(ri->filtered) == filtered)
            continue;
        ri->filtered = filtered;
        colrow_size_changed(sheet->rows, row);
        sheet->priv.recompute_visibility = true;
        sheet->priv.reposition_objects.row = std::min(sheet->priv.reposition_objects.row, row);
    }
}

void rows_restore_filtered(Sheet *sheet, int first, const ColRowStateList &states)
{
    // The runs follow each other from first, which moves along through all of them. Rows are done
    // singly, since those outside a filter are skipped when the sheet has no filtered rows; that
    // avoids needless work on them.
    for (const ColRowStateRun &run : states)
        for (const int end = first + run.length; first < end; ++first)
            if (sheet->has_filtered_rows || sheet_row_get_info(sheet, first)->in_filter)
                rows_set_filtered(sheet, first, first, run.in_filter, run.filtered);
}

int colrow_find_adjacent_visible(const Sheet *sheet, bool is_cols, int index, bool forward)
{
    // The index itself is a candidate in both directions. Forward falls back to searching
    // downwards: if everything from row 8 on is unseen and row 7 is seen, starting at 8 gives 7.
    // The result is -1 when neither search finds one.
    const auto visible = [&](int i) { return sheet_colrow_get_info(sheet, i, is_cols)->is_seen(); };
    for (int i = index; forward && i < colrow_count(is_cols); ++i)
        if (visible(i))
            return i;
    for (int i = index; i >= 0; --i)
        if (visible(i))
            return i;
    return -1;
}

void colrow_get_global_outline(const Sheet *sheet, bool is_cols, int depth, ColRowVisList *show, ColRowVisList *hide)
{
    show->clear();
    hide->clear();
    const ColRowVisList *last_list = nullptr; // to which the index before belongs
    int previous = -1, previous_level = 0;
    colrow_foreach(is_cols ? sheet->cols : sheet->rows, 0, colrow_count(is_cols) - 1, [&](const ColRowInfo *cri) {
        // Levels below depth are to be visible, the others hidden, and level 0 is left alone. With
        // a depth of 2, a hidden index of level 1 goes to show and a visible one of level 2 to
        // hide.
        const int level = int(cri->outline_level);
        ColRowVisList *list = !level                           ? nullptr
                              : cri->hidden && level < depth   ? show
                              : !cri->hidden && level >= depth ? hide
                                                               : nullptr;
        if (list) {
            // Parts are also split where the level changes, because colrow_set_visibility sets one
            // button for the end of a part. Hidden rows 3 and 4 at level 1 and row 5 at level 2
            // give {3, 4} and {5, 5} for a depth of 3. The position is compared since indices
            // without a record aren't visited.
            if (list == last_list && previous == cri->pos - 1 && level == previous_level)
                list->back().last = cri->pos;
            else
                list->push_back({cri->pos, cri->pos});
        }
        last_list = list;
        previous = cri->pos;
        previous_level = level;
        return false;
    });
}
