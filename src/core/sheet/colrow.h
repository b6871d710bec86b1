// Columns and rows: their sizes, outline levels and visibility.
//
// A sheet keeps a record only for a column or row that differs from the default or holds cells; for every other index the
// collection's default record speaks. A record stays where it is while a cell stands in its column or row.

#pragma once

#include "base/own.h"
#include "core/value/range.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

struct RowSpans;
void row_spans_free(RowSpans *spans);

struct ColRowInfo {
    int pos; // -1 in the default record
    float size_pts;
    int size_pixels;       // at the sheet's zoom
    unsigned margin_a : 3; // pixels kept free before the contents, and after them
    unsigned margin_b : 3;
    unsigned outline_level : 4;
    unsigned is_collapsed : 1;             // the button of a hidden group sits here
    unsigned hard_size : 1;                // a person set the size: fitting leaves it alone
    unsigned hidden : 1;                   // by a person, or with its group
    unsigned in_filter : 1;                // a row of an auto-filter that has a condition, or of an advanced one
    unsigned filtered : 1;                 // such a row that the filter hides
    unsigned needs_respan : 1;             // a row whose text spans must be computed again
    Owned<RowSpans, row_spans_free> spans; // a row's texts that overflow; null when there are none

    bool is_seen() const { return !hidden && !filtered; }
};

constexpr int COLROW_SEGMENT_SIZE = 128;
constexpr int colrow_segment(int index)
{
    return index / COLROW_SEGMENT_SIZE;
}

struct ColRowSegment {
    std::array<std::unique_ptr<ColRowInfo>, COLROW_SEGMENT_SIZE> info;
    int shown_pixels = -1; // of the whole segment; -1 when it must be summed up again
};

// All columns or all rows of a sheet.
struct ColRowCollection {
    explicit ColRowCollection(int count) : segments(colrow_segment(count)) {}

    int max_used = -1; // no record stands behind this index, and no merged region
    ColRowInfo default_info = {};
    std::vector<std::unique_ptr<ColRowSegment>> segments; // for every index; null where no record was ever stored
    int max_outline_level = 0;
};

// A run of equal columns or rows, as undo and files keep them.
struct ColRowStateRun {
    int length; // -1: the default size of the whole sheet
    float size_pts;
    bool is_default; // there was no record
    unsigned outline_level;
    bool is_collapsed, hard_size, hidden, in_filter, filtered;

    bool operator==(const ColRowStateRun &) const = default;
};
using ColRowStateList = std::vector<ColRowStateRun>;   // in the order of the indices
using ColRowStateGroup = std::vector<ColRowStateList>; // one for each part of a selection

struct ColRowIndex {
    int first, last;
};
using ColRowIndexList = std::vector<ColRowIndex>; // in order, neither overlapping nor touching
using ColRowVisList = std::vector<ColRowIndex>;   // last ones first

// What a record takes on the screen has changed, or is about to; -1: the default one.
void colrow_size_changed(const ColRowCollection &infos, int index);

void colrow_compute_pixels_from_pts(ColRowInfo *cri, const Sheet *sheet, bool horizontal);
void colrow_compute_pts_from_pixels(ColRowInfo *cri, const Sheet *sheet, bool horizontal);
bool colrow_is_default(const ColRowInfo *cri);
bool colrow_equal(const ColRowInfo *a, const ColRowInfo *b); // in size, settings and marks
void colrow_copy(ColRowInfo *dst, const ColRowInfo *src);    // size, settings and marks
void colrow_set_outline(ColRowInfo *cri, int outline_level, bool is_collapsed);
inline int colrow_count(bool is_cols)
{
    return is_cols ? SHEET_MAX_COLS : SHEET_MAX_ROWS;
}
Range colrow_range(bool is_cols, int first, int last); // of whole columns or rows
int colrow_deepest_outline(const ColRowCollection &infos);
// Visits the records in ascending order, until one answers true.
template <class Function>
bool colrow_foreach(const ColRowCollection &infos, int first, int last, Function &&callback)
{
    last = std::min(last, infos.max_used);
    for (int i = first; i <= last; ++i) {
        const auto &segment = infos.segments[colrow_segment(i)];
        if (!segment)
            i |= COLROW_SEGMENT_SIZE - 1;
        else if (ColRowInfo *cri = segment->info[i % COLROW_SEGMENT_SIZE].get())
            if (callback(cri))
                return true;
    }
    return false;
}

ColRowStateList colrow_get_states(const Sheet *sheet, bool is_cols, int first, int last);
void colrow_set_states(Sheet *sheet, bool is_cols, int first, const ColRowStateList &states);
void colrow_make_state(ColRowStateList &list, int length, float size_pts, bool hard_size, int outline_level);
// Pixels; 0 is the default size, less than 0 the size that fits. The result puts the old sizes back.
ColRowStateGroup colrow_set_sizes(Sheet *sheet, bool is_cols, const ColRowIndexList &selection, int new_size);
void colrow_restore_state_group(Sheet *sheet, bool is_cols, const ColRowIndexList &selection, ColRowStateGroup group);

void colrow_get_index_list(int first, int last, ColRowIndexList &list); // adds the pair
std::string colrow_index_list_to_string(const ColRowIndexList &list, bool is_cols, bool *is_single);

// Showing, hiding and outlines, as people do it. What a filter hides stays away, and what people hide stays with it.
int colrow_find_outline_bound(const Sheet *sheet, bool is_cols, int index, int depth, bool inc);
ColRowVisList colrow_get_outline_toggle(const Sheet *sheet, bool is_cols, bool visible, int first, int last);
ColRowVisList colrow_get_visiblity_toggle(SheetView *sv, bool is_cols, bool visible);
void colrow_set_visibility(Sheet *sheet, bool is_cols, bool visible, int first, int last);
void colrow_set_visibility_list(Sheet *sheet, bool is_cols, bool visible, const ColRowVisList &list);
// What filters do: the rows belong to one or not, and are hidden by it or not.
void rows_set_filtered(Sheet *sheet, int first, int last, bool in_filter, bool filtered);
// As it was when the states were taken, but for what a filter did that is gone by now.
void rows_restore_filtered(Sheet *sheet, int first, const ColRowStateList &states);
int colrow_find_adjacent_visible(const Sheet *sheet, bool is_cols, int index, bool forward); // or -1
void colrow_get_global_outline(const Sheet *sheet, bool is_cols, int depth, ColRowVisList *show, ColRowVisList *hide);
