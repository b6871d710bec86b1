// Auto-filters: a table whose columns carry conditions; rows that fail one are hidden.
//
// The table's first row is its header, and stays. Each column has a button there, a sheet object that isn't copied, printed
// or saved as one, and doesn't move with its cell. An empty cell passes "blanks" and "not equal" alone.
// Filters follow inserted and deleted columns and rows, and their whole table where it moves; one that loses its header ends, and
// shows its rows. Rows that people add right below the table join it with the next condition that is applied.
//
// Whoever changes a condition calls sheet_update afterwards, or sheet_show_filtered where a person has chosen it.

#pragma once

#include "base/own.h"
#include "core/sheet/colrow.h"
#include "core/sheet/sheet_object.h"
#include "core/value/value.h"

#include <memory>
#include <optional>

class ColRowShift;

enum QdlFilterOp {
    FILTER_OP_NONE = -1,
    FILTER_OP_EQUAL,
    FILTER_OP_GT,
    FILTER_OP_LT,
    FILTER_OP_GTE,
    FILTER_OP_LTE,
    FILTER_OP_NOT_EQUAL,
    FILTER_OP_BLANKS = 0x20,
    FILTER_OP_NON_BLANKS = 0x21,
    FILTER_OP_TOP_N = 0x30, // plus 1: from the bottom; plus 2: within so many percent of the span of the values
    FILTER_OP_BOTTOM_N = 0x31,
    FILTER_OP_TOP_N_PERCENT = 0x32,
    FILTER_OP_BOTTOM_N_PERCENT = 0x33,
    FILTER_OP_TYPE_MASK = 0x30
};

struct QdlFilterCondition {
    QdlFilterOp op[2] = {FILTER_OP_NONE, FILTER_OP_NONE};
    OwnedValue value[2];
    bool is_and = false;
    int count = 0; // items or percent, for the top and bottom kinds
};
using OwnedFilterCondition = std::unique_ptr<QdlFilterCondition>;

OwnedFilterCondition qdl_filter_condition_new_single(QdlFilterOp op, Value *v); // takes over the values
OwnedFilterCondition qdl_filter_condition_new_double(QdlFilterOp op1, Value *v1, bool join_with_and, QdlFilterOp op2,
                                                     Value *v2);
OwnedFilterCondition qdl_filter_condition_new_bucket(bool top, bool absolute, int n);

// Whether a cell with this value and format stays when the condition is "equal" to the operand.
bool qdl_filter_value_equals(const Value *v, StyleFormat *format, const Value *operand,
                             const QdlDateConventions *date_conv);

// Says that filtered rows were hidden or shown: some functions leave them out, and the menus follow.
void sheet_filtered_rows_changed(Sheet *sheet, int first_row, int last_row);

struct QdlFilter;

// The button on a column's header cell, with the column's condition. Its bounds change with the condition, too, so that its
// views show it.
struct QdlFilterFieldFields {
    OwnedFilterCondition cond;   // or null
    QdlFilter *filter = nullptr; // null once that is gone
};
struct QdlFilterField : SheetObject, QdlFilterFieldFields {};
struct QdlFilterFieldClass : SheetObjectClass {};
GType qdl_filter_field_get_type();
constexpr int LARGEST_FILTER_BUTTON = 20; // pixels; a lower header cell has one of its height

struct QdlFilter {
    Sheet *sheet;
    Range r;                                 // the header row comes first
    std::vector<Ref<QdlFilterField>> fields; // one for each column
    bool is_active = false;                  // some field has a condition; the rows are then marked `in_filter`
    int next_below = SHEET_MAX_ROWS;         // the next row that wasn't empty: what stands above it has been added
};

QdlFilter *qdl_filter_new(Sheet *sheet, const Range *r); // the sheet owns it
void qdl_filter_free(QdlFilter *filter);
void qdl_filter_remove(QdlFilter *filter); // from its sheet; the rows are shown again. The caller frees it.
const QdlFilterCondition *qdl_filter_get_condition(const QdlFilter *filter, unsigned i); // or null
// Its range and the rows that were added right below; with or without the totals that follow them.
Range qdl_filter_table(const QdlFilter *filter, bool with_totals = false);
// Null: none any more. Without `apply` the rows stay as they are, for a file that knows which are hidden.
void qdl_filter_set_condition(QdlFilter *filter, unsigned i, OwnedFilterCondition cond, bool apply);
// Brings all up to date, and into sight: the rows left may all lie above the page.
void sheet_show_filtered(Sheet *sheet);
void sheet_filters_find_next_below(const Sheet *sheet); // when the cells of a file come after its filters
void sheet_filters_look_below(const Sheet *sheet); // what stood there may be gone, and the table goes on to the next

// The filters before a command, in their order, and where the table of each ended: its undo brings back also what it took away
// there.
struct QdlFilterNeighbour {
    Sheet *sheet;
    CellPos header;
    int next_below;
};
std::vector<QdlFilterNeighbour> filter_neighbours_save(const Workbook *wb);
void filter_neighbours_restore(const std::vector<QdlFilterNeighbour> &neighbours);

bool sheet_is_filtered(const Sheet *sheet); // a condition is in force, or an advanced filter
void sheet_filters_apply(Sheet *sheet);     // once more: the cells have changed
bool qdl_filter_overlaps_range(const QdlFilter *filter, const Range *r);

// What a command is going to take from a filter: its end, some of its range, or a condition. The reverse alone doesn't bring that
// back.
struct QdlFilterLoss {
    Range r;
    std::optional<Range> rest;                    // what the reverse leaves; none when the filter ends
    std::vector<OwnedFilterCondition> conditions; // for each column, or null
    ColRowStateList rows;                         // all but the header
};
// `cols`: only their cells come in or go away.
std::vector<QdlFilterLoss> sheet_filters_save(const Sheet *sheet, const ColRowShift &shift,
                                              const std::optional<ColRowIndex> &cols = {});
// Takes the conditions from the filters that have some of the rows, and shows what they hid.
std::vector<QdlFilterLoss> sheet_filters_end_conditions(Sheet *sheet, int first_row, int last_row);
// After the reverse. A filter that a person has made or removed meanwhile is left at that.
void sheet_filters_restore(Sheet *sheet, const std::vector<QdlFilterLoss> &losses);

// Filters whose whole table is among these cells.
std::vector<QdlFilter *> sheet_filters_within(const Sheet *sheet, const Range &cells);
// Follows its table, whose cells have moved and end at `last_row`, with those that were added. Every row stays hidden or seen as it
// is, but for those that no filter has any more.
void qdl_filter_move(QdlFilter *filter, Sheet *target, const Range &place, int last_row);
// For when it can't come back by itself, since the workbook where it went has closed.
QdlFilterLoss qdl_filter_save(const QdlFilter *filter);
void sheet_filters_end(Sheet *sheet, const std::vector<QdlFilterLoss> &saved); // the reverse of sheet_filters_restore

void sheet_filters_copy(const Sheet *source, Sheet *copy); // onto one that has the same cells and rows
// Makes the range the table in which it begins, without the totals right below.
void sheet_filter_guess_region(const Sheet *sheet, Range *region);
// After the sheet's cells and objects have moved.
void sheet_filters_shift(Sheet *sheet, const ColRowShift &shift);
// Where only the cells of some columns have, which are rows to the tables that have no other columns.
void sheet_filters_shift_cells(Sheet *sheet, const ColRowShift &shift, const ColRowIndex &cols);
