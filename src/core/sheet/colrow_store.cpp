/*
 * Keeps the records of a sheet's columns and rows: it finds, makes and removes them, sets sizes,
 * measures distances and handles outline groups. Records hang in segments of 128, and reading
 * falls back on the default record, while changing goes through sheet_colrow_fetch, which makes
 * what is absent. Size changes do no layout here; they leave flags in the sheet's pending state
 * for later work. Pixel distances use a sum kept in each segment, so whoever changes a record's
 * size or visibility must see that this sum is dropped.
 */
#include "core/sheet/colrow_store.h"

#include "core/sheet/cell_store.h"
#include "core/workbook/sheet_view.h"

#include <algorithm>
#include <ranges>

// ---- Finding and making records

static ColRowCollection &collection(Sheet *sheet, bool is_cols)
{
    return is_cols ? sheet->cols : sheet->rows;
}

static const ColRowCollection &collection(const Sheet *sheet, bool is_cols)
{
    return is_cols ? sheet->cols : sheet->rows;
}

static ColRowInfo *find(const ColRowCollection &infos, int index)
{
    // The index isn't checked here and must lie on the sheet. A null segment means that none of
    // its 128 indices has a record.
    const auto &segment = infos.segments[colrow_segment(index)];
    return segment ? segment->info[index % COLROW_SEGMENT_SIZE].get() : nullptr;
}

ColRowInfo *sheet_col_get(const Sheet *sheet, int pos)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(pos < SHEET_MAX_COLS, nullptr);
    g_return_val_if_fail(pos >= 0, nullptr);
    return find(sheet->cols, pos);
}

ColRowInfo *sheet_row_get(const Sheet *sheet, int pos)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(pos < SHEET_MAX_ROWS, nullptr);
    g_return_val_if_fail(pos >= 0, nullptr);
    return find(sheet->rows, pos);
}

ColRowInfo *sheet_colrow_get(const Sheet *sheet, int index, bool is_cols)
{
    return is_cols ? sheet_col_get(sheet, index) : sheet_row_get(sheet, index);
}

const ColRowInfo *sheet_col_get_info(const Sheet *sheet, int col)
{
    return sheet_colrow_get_info(sheet, col, true);
}

const ColRowInfo *sheet_row_get_info(const Sheet *sheet, int row)
{
    return sheet_colrow_get_info(sheet, row, false);
}

// The answer may be the default record, which all indices without their own share. It is const for
// that reason: a write would reach every one of them.
const ColRowInfo *sheet_colrow_get_info(const Sheet *sheet, int index, bool is_cols)
{
    const ColRowInfo *cri = sheet_colrow_get(sheet, index, is_cols);
    return cri ? cri : sheet_colrow_get_default(sheet, is_cols);
}

const ColRowInfo *sheet_colrow_get_default(const Sheet *sheet, bool is_cols)
{
    return &collection(sheet, is_cols).default_info;
}

ColRowInfo *sheet_col_fetch(Sheet *sheet, int col)
{
    return sheet_colrow_fetch(sheet, col, true);
}

ColRowInfo *sheet_row_fetch(Sheet *sheet, int row)
{
    return sheet_colrow_fetch(sheet, row, false);
}

ColRowInfo *sheet_colrow_fetch(Sheet *sheet, int index, bool is_cols)
{
    g_return_val_if_fail(index >= 0, nullptr);
    g_return_val_if_fail(index < colrow_count(is_cols), nullptr);
    ColRowCollection &infos = collection(sheet, is_cols);
    auto &segment = infos.segments[colrow_segment(index)];
    if (!segment)
        segment = std::make_unique<ColRowSegment>();
    auto &cri = segment->info[index % COLROW_SEGMENT_SIZE];
    if (!cri) {
        cri = std::make_unique<ColRowInfo>();
        // A new record starts as a copy of the default one, so making it changes no size by
        // itself.
        colrow_copy(cri.get(), &infos.default_info);
        cri->pos = index;
        // No text spans have been computed for a new row yet; columns don't keep any.
        cri->needs_respan = !is_cols;
        // colrow_foreach stops at max_used, so a record behind it would never be visited.
        if (index > infos.max_used) {
            infos.max_used = index;
            sheet->priv.resize_scrollbar = true;
        }
    }
    segment->shown_pixels = -1; // the caller may resize it
    return cri.get();
}

static bool has_cells(const Sheet *sheet, int index, bool is_cols)
{
    return sheet_has_cell(sheet, colrow_range(is_cols, index, index), [](const Cell *) { return true; });
}

void sheet_colrow_remove(Sheet *sheet, int index, bool is_cols)
{
    ColRowInfo *cri = sheet_colrow_get(sheet, index, is_cols);
    if (!cri)
        return;
    ColRowCollection &infos = collection(sheet, is_cols);
    // This may have been the last record at the deepest level, so the maximum has to be found
    // again. The level must be read before the record is reset or freed below.
    if (infos.max_outline_level > 0 && infos.max_outline_level == int(cri->outline_level))
        (is_cols ? sheet->priv.recompute_max_col_group : sheet->priv.recompute_max_row_group) = true;
    colrow_size_changed(infos, index);
    // While cells stand here the record itself must remain, so it only goes back to the default
    // values, and max_used needs no change.
    if (has_cells(sheet, index, is_cols)) {
        colrow_copy(cri, &infos.default_info);
        return;
    }
    infos.segments[colrow_segment(index)]->info[index % COLROW_SEGMENT_SIZE].reset();
    if (index >= infos.max_used) {
        int last = index - 1;
        // Looks for the last record that is left. A null segment is skipped in one step: from 300,
        // which is 44 into its segment, 45 back leads to 255, the end of the segment before. With
        // no record left the result is -1.
        while (last >= 0 && !find(infos, last))
            last -= infos.segments[colrow_segment(last)] ? 1 : last % COLROW_SEGMENT_SIZE + 1;
        infos.max_used = last;
    }
}

bool sheet_col_is_hidden(const Sheet *sheet, int col)
{
    const ColRowInfo *ci = sheet_col_get(sheet, col);
    // Without a record it counts as shown. Being hidden by a filter counts just as being hidden by
    // a person does.
    return ci && !ci->is_seen();
}

bool sheet_row_is_hidden(const Sheet *sheet, int row)
{
    const ColRowInfo *ri = sheet_row_get(sheet, row);
    return ri && !ri->is_seen();
}

// ---- Sizes

// A size has changed: from `index` on, everything stands elsewhere.
static void flag_resized(Sheet *sheet, int index, bool is_cols)
{
    SheetPrivate &pending = sheet->priv;
    pending.recompute_visibility = true;
    if (is_cols)
        pending.recompute_spans = true; // texts overflow by the widths of the columns
    int &from = is_cols ? pending.reposition_objects.col : pending.reposition_objects.row;
    // Several changes may come before the flags are dealt with, so the smallest index is kept:
    // after 7 and then 3, everything from 3 on is repositioned.
    from = std::min(from, index);
}

static void set_size_pts(Sheet *sheet, int index, bool is_cols, double size_pts, bool is_hard)
{
    ColRowInfo *cri = sheet_colrow_fetch(sheet, index, is_cols);
    // Set before the comparison, since a person may choose the very size that it has already, and
    // fitting must then leave it alone.
    cri->hard_size = is_hard;
    // The record holds a float, so the new size is rounded the same way first. A double such as
    // 12.1 would otherwise never equal its stored value, and each call would flag a change.
    if (cri->size_pts == float(size_pts))
        return;
    cri->size_pts = float(size_pts);
    colrow_compute_pixels_from_pts(cri, sheet, is_cols);
    flag_resized(sheet, index, is_cols);
}

static void set_size_pixels(Sheet *sheet, int index, bool is_cols, int size_pixels, bool is_hard)
{
    ColRowInfo *cri = sheet_colrow_fetch(sheet, index, is_cols);
    cri->hard_size = is_hard;
    // With equal pixels the points stay as they are, so a fraction that whole pixels can't show
    // isn't lost.
    if (cri->size_pixels == size_pixels)
        return;
    cri->size_pixels = size_pixels;
    colrow_compute_pts_from_pixels(cri, sheet, is_cols);
    flag_resized(sheet, index, is_cols);
}

void sheet_col_set_size_pts(Sheet *sheet, int col, double width_pts, bool is_hard)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(width_pts > 0.0);
    set_size_pts(sheet, col, true, width_pts, is_hard);
}

void sheet_row_set_size_pts(Sheet *sheet, int row, double height_pts, bool is_hard)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(height_pts > 0.0);
    set_size_pts(sheet, row, false, height_pts, is_hard);
}

void sheet_col_set_size_pixels(Sheet *sheet, int col, int width_pixels, bool is_hard)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(width_pixels > 0.0);
    set_size_pixels(sheet, col, true, width_pixels, is_hard);
}

void sheet_row_set_size_pixels(Sheet *sheet, int row, int height_pixels, bool is_hard)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(height_pixels > 0);
    set_size_pixels(sheet, row, false, height_pixels, is_hard);
}

double sheet_col_get_default_size_pts(const Sheet *sheet)
{
    g_return_val_if_fail(IS_SHEET(sheet), 1.0);
    return sheet->cols.default_info.size_pts;
}

double sheet_row_get_default_size_pts(const Sheet *sheet)
{
    g_return_val_if_fail(IS_SHEET(sheet), 1.0);
    return sheet->rows.default_info.size_pts;
}

int sheet_col_get_default_size_pixels(const Sheet *sheet)
{
    g_return_val_if_fail(IS_SHEET(sheet), 1);
    return sheet->cols.default_info.size_pixels;
}

int sheet_row_get_default_size_pixels(const Sheet *sheet)
{
    g_return_val_if_fail(IS_SHEET(sheet), 1);
    return sheet->rows.default_info.size_pixels;
}

// Those that nobody sized follow the default, also when they hold cells.
static void set_default_size(Sheet *sheet, double units, bool is_cols, bool is_pts)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(units > 0.);
    ColRowCollection &infos = collection(sheet, is_cols);
    ColRowInfo &info = infos.default_info;
    // Needed below to tell which records still follow the default, and overwritten before that
    // loop runs.
    const float old_size = info.size_pts;
    info.pos = -1;
    info.margin_a = info.margin_b = is_cols ? 2 : 0;
    info.hard_size = false;
    if (is_pts) {
        info.size_pts = float(units);
        colrow_compute_pixels_from_pts(&info, sheet, is_cols);
    } else {
        info.size_pixels = int(units);
        colrow_compute_pts_from_pixels(&info, sheet, is_cols);
    }
    colrow_foreach(infos, 0, infos.max_used, [&](ColRowInfo *cri) {
        // Both tests are needed: a row that was fitted to its contents isn't hard-sized either,
        // but its size differs from the old default and must stay.
        if (!cri->hard_size && cri->size_pts == old_size) {
            cri->size_pts = info.size_pts;
            cri->size_pixels = info.size_pixels;
            colrow_size_changed(infos, cri->pos);
        }
        return false;
    });
    // The default applies from the first index on, so everything may have moved.
    flag_resized(sheet, 0, is_cols);
}

void sheet_col_set_default_size_pts(Sheet *sheet, double width_pts)
{
    set_default_size(sheet, width_pts, true, true);
}

void sheet_row_set_default_size_pts(Sheet *sheet, double height_pts)
{
    set_default_size(sheet, height_pts, false, true);
}

void sheet_col_set_default_size_pixels(Sheet *sheet, int width_pixels)
{
    set_default_size(sheet, width_pixels, true, false);
}

void sheet_row_set_default_size_pixels(Sheet *sheet, int height_pixels)
{
    set_default_size(sheet, height_pixels, false, false);
}

// ---- Distances

static double distance_pts(const ColRowCollection &infos, int from, int to)
{
    // What the records add to or take from a sheet in which everything has the default size.
    const double default_size = infos.default_info.size_pts;
    // With a default of 50, four columns of which one is hidden and one is 80 wide give 4 * 50 -
    // 50 + 30 = 180. Only records are visited, so the cost doesn't grow with the empty part of the
    // sheet.
    double difference = 0;
    colrow_foreach(infos, from, to - 1, [&](const ColRowInfo *cri) {
        difference += (cri->is_seen() ? cri->size_pts : 0) - default_size;
        return false;
    });
    return (to - from) * default_size + difference;
}

double sheet_col_get_distance_pts(const Sheet *sheet, int from, int to)
{
    g_return_val_if_fail(IS_SHEET(sheet), 1.0);
    // Backwards the distance is negative, and the checks below then see the ends in order.
    if (from > to)
        return -sheet_col_get_distance_pts(sheet, to, from);
    g_return_val_if_fail(from >= 0, 1.0);
    g_return_val_if_fail(to <= SHEET_MAX_COLS, 1.0);
    return distance_pts(sheet->cols, from, to);
}

double sheet_row_get_distance_pts(const Sheet *sheet, int from, int to)
{
    g_return_val_if_fail(IS_SHEET(sheet), 1.0);
    if (from > to)
        return -sheet_row_get_distance_pts(sheet, to, from);
    g_return_val_if_fail(from >= 0, 1.0);
    // The end itself isn't counted, so it may lie one past the last row; that gives the height of
    // the whole sheet.
    g_return_val_if_fail(to <= SHEET_MAX_ROWS, 1.0);
    return distance_pts(sheet->rows, from, to);
}

// The records from `from` up to `to`, which lie in one segment.
static int segment_pixels(const ColRowCollection &infos, const ColRowSegment &segment, int from, int to)
{
    int sum = 0;
    for (int i = from; i < to; ++i) {
        const ColRowInfo *cri = segment.info[i % COLROW_SEGMENT_SIZE].get();
        // An index without a record takes the default size, which isn't the same as a hidden one,
        // which takes nothing.
        sum += !cri ? infos.default_info.size_pixels : cri->is_seen() ? cri->size_pixels : 0;
    }
    return sum;
}

int sheet_colrow_get_distance_pixels(const Sheet *sheet, bool is_cols, int from, int to)
{
    g_return_val_if_fail(IS_SHEET(sheet), 1);
    if (from > to)
        return -sheet_colrow_get_distance_pixels(sheet, is_cols, to, from);
    g_return_val_if_fail(from >= 0, 1);
    g_return_val_if_fail(to <= colrow_count(is_cols), 1);
    const ColRowCollection &infos = collection(sheet, is_cols);
    int distance = 0;
    for (int next; from < to; from = next) {
        const int number = colrow_segment(from);
        // Goes on to the end of the segment or of the distance, whichever is nearer: 100 to 300 is
        // summed as 100-127, 128-255 and 256-299.
        next = std::min(to, (number + 1) * COLROW_SEGMENT_SIZE);
        ColRowSegment *segment = infos.segments[number].get();
        if (!segment) {
            distance += (next - from) * infos.default_info.size_pixels;
        } else if (next - from < COLROW_SEGMENT_SIZE) {
            distance += segment_pixels(infos, *segment, from, next);
        } else {
            // Only a whole segment uses the kept sum, as a part of one can't be told from it. The
            // sum is filled in even though the sheet is const, since it is only a cache behind a
            // pointer.
            if (segment->shown_pixels < 0)
                segment->shown_pixels = segment_pixels(infos, *segment, from, next);
            distance += segment->shown_pixels;
        }
    }
    return distance;
}

// ---- Groups

static constexpr int max_outline_level = 15;

static ColRowIndex interval(const Range *range, bool is_cols)
{
    return is_cols ? ColRowIndex{range->start.col, range->end.col} : ColRowIndex{range->start.row, range->end.row};
}

// Everything but a range that is exactly one group can be grouped.
bool sheet_colrow_can_group(const Sheet *sheet, const Range *range, bool is_cols)
{
    g_return_val_if_fail(IS_SHEET(sheet), false);
    const auto [first, last] = interval(range, is_cols);
    const int first_level = sheet_colrow_get_info(sheet, first, is_cols)->outline_level;
    const int last_level = sheet_colrow_get_info(sheet, last, is_cols)->outline_level;
    // An end at level 0 lies in no group. Otherwise the group around each end is followed at that
    // end's own level: for 3-5 within a group 2-6 the bound is 2, not 3, so 3-5 can still become a
    // group of its own.
    return !first_level || !last_level ||
           colrow_find_outline_bound(sheet, is_cols, first, first_level, false) != first ||
           colrow_find_outline_bound(sheet, is_cols, last, last_level, true) != last;
}

bool sheet_colrow_group_ungroup(Sheet *sheet, const Range *range, bool is_cols, bool group)
{
    g_return_val_if_fail(IS_SHEET(sheet), false);
    // Thus ungrouping works only on a range that is exactly one group, and grouping on any other.
    if (sheet_colrow_can_group(sheet, range, is_cols) != group)
        return false;
    const auto [first, last] = interval(range, is_cols);
    const ColRowCollection &infos = collection(sheet, is_cols);
    // The level has four bits, so one more than 15 would wrap round to 0. This is tested for the
    // whole range before anything changes, so a refusal leaves no half-made group.
    if (group && colrow_foreach(infos, first, last,
                                [](const ColRowInfo *cri) { return cri->outline_level == max_outline_level; }))
        return false;
    for (int i = first; i <= last; ++i) {
        // Every index in the range gets a record here, since the default record can't hold a level
        // for one of them alone.
        ColRowInfo *cri = sheet_colrow_fetch(sheet, i, is_cols);
        const int level = int(cri->outline_level) + (group ? 1 : -1);
        if (level >= 0)
            colrow_set_outline(cri, level, false);
    }
    // The mark of a hidden group depends on the neighbour, so the index on either side of the
    // range is judged again too. Those off the sheet are ignored by the call.
    for (int i = first - 1; i <= last + 1; ++i)
        sheet_colrow_set_collapse(sheet, is_cols, i);
    // Searched over all records, because ungrouping may have taken away the deepest level, while
    // another group elsewhere may still have it.
    sheet_colrow_gutter(sheet, is_cols, colrow_deepest_outline(infos));
    for (SheetView *sv : std::views::reverse(sheet->sheet_views))
        sv_redraw_headers(sv, is_cols, !is_cols, nullptr);
    return true;
}

void sheet_colrow_gutter(Sheet *sheet, bool is_cols, int max_outline)
{
    g_return_if_fail(IS_SHEET(sheet));
    int &width = collection(sheet, is_cols).max_outline_level;
    // Asks for a new layout only when the depth differs, so that grouping at a level already in
    // use doesn't cause one.
    if (width != max_outline) {
        width = max_outline;
        sheet->priv.resize = true;
    }
}

void sheet_colrow_set_collapse(Sheet *sheet, bool is_cols, int index)
{
    const int count = colrow_count(is_cols);
    if (index < 0 || index >= count)
        return;
    const bool summary_follows = is_cols ? sheet->outline_symbols_right : sheet->outline_symbols_below;
    // The button stands beside the group, behind or before it as the sheet's setting says, so only
    // the neighbour on the group's side matters.
    const int beside = summary_follows ? index - 1 : index + 1;
    const ColRowInfo *neighbour = beside < 0 || beside >= count ? nullptr : sheet_colrow_get(sheet, beside, is_cols);
    // What only a filter hides doesn't count as a collapsed group, nor does something hidden at
    // level 0.
    const int hidden_level = neighbour && neighbour->hidden ? int(neighbour->outline_level) : 0;
    // With buttons behind and columns 3-5 hidden at level 1, column 6 at level 0 is marked, while
    // column 5 isn't, as its neighbour is no deeper than itself. An index without a record gets
    // one only if it is to be marked; otherwise a pass over the sheet would fill it with records.
    if (ColRowInfo *cri = sheet_colrow_get(sheet, index, is_cols))
        cri->is_collapsed = hidden_level > int(cri->outline_level);
    else if (hidden_level > 0)
        sheet_colrow_fetch(sheet, index, is_cols)->is_collapsed = true;
}

void sheet_adjust_outline_dir(Sheet *sheet, bool is_cols)
{
    g_return_if_fail(IS_SHEET(sheet));
    // Goes over every index, as a mark may have to vanish on one side of a group and appear on the
    // other. The sheet's direction setting must have its new value by now. The order is free: only
    // the neighbour's hidden flag and level are read, and neither is written.
    for (int i = colrow_count(is_cols); i-- > 0;)
        sheet_colrow_set_collapse(sheet, is_cols, i);
}
