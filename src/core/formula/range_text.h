// Ranges as a person writes them, and what a sheet tells about a range.

#pragma once

#include "core/sheet/cell_store.h"

#include <functional>
#include <vector>

// "A1" or "A1:B2". On failure `r` may hold a part of it.
bool parse_range(const char *text, Range *r);

// The same as a value on the sheet, or null. `strict`: nothing may follow.
Value *range_parse(Sheet *sheet, const char *text, bool strict);

// Whatever a formula would take for a range: with sheets, names, whole columns. Null when it is none.
Value *global_range_parse(Sheet *sheet, const char *text);
// For texts that can only mean cells of the sheet itself. The sheet's name before them may be an old one, or that of the sheet
// from which this one was copied. False when it is no range.
bool own_range_parse(Sheet *sheet, const char *text, Range *range);
std::vector<OwnedValue> global_range_list_parse(Sheet *sheet, const char *text); // empty when one of them is none
// Whether such a range lies in another workbook than the sheet. Its cells can be read, but a command changes only those of its own
// workbook: it stands in the undo list of that one.
bool range_is_elsewhere(const Value *range, const Sheet *sheet);

// Whether the first row (`top`) or column looks like a header: charts, sorting and tools all ask here. A text above a number is
// one, also where readings are missing in between; a number above a text, a gap or an error is none. Years and dates are one
// where they stand above other numbers, beside the heading of texts; without texts, dates and percentages are. So is a single
// year above shares, money or dates.
bool range_has_header(const Sheet *sheet, const Range *r, bool top, bool ignore_styles);
bool cell_is_dash(const Cell *cell); // "-" in place of a number: to these it is as good as empty
// How many rows or columns of headings there are: two where units stand below them, texts above numbers alone,
// in a table of several columns, or the dates of weekdays.
int range_heading_lines(const Sheet *sheet, const Range &r, bool top);
// The same for parts of one table, which begin in the same row, or column.
int ranges_heading_lines(const Sheet *sheet, const std::vector<Range> &parts, bool top, bool ignore_styles);
// Whether a row or column holds dates, or years or times of day one after the other. Nobody compares their heights: they name what stands
// beside them.
bool range_names_times(const Sheet *sheet, const Range &line);
// What a cell's formula refers to, also that of an array which begins there.
std::vector<OwnedValue> cell_get_references(const Cell *cell);
// Whether a formula reads such a range on a sheet; null: its own.
bool cell_reads(const Cell *cell, const std::function<bool(const Range &)> &is_meant, const Sheet *sheet = nullptr);
// Whether it reads all of one, as the total below a table does.
bool cell_reads_all_of(const Cell *cell, const Range &range);
// The last of a table's rows, given without its headings, that is no total. Totals are the last rows, from the first one that sums
// up a column on, as long as each of them holds a formula of its own over the rows above it, or nothing but texts. A formula that
// stands above already was copied down, as those of a list are. Rows up to `first_end` are no totals.
int last_row_above_totals(const Sheet *sheet, const Range &rows, int first_end);
bool global_range_contained(const Sheet *sheet, const Value *a, const Value *b); // a lies in b
// To the used part, where it reaches the sheet's end. False: nothing there is used, and the range stays as it is.
bool range_clip_to_finite(Range *r, const Sheet *sheet);
bool range_trim(const Sheet *sheet, Range *r, bool cols); // drops empty ones at the end; true when nothing is left

// The cells of each range in turn, as workbook_foreach_cell_in_range walks them, until there is a result.
Value *global_range_list_foreach(const std::vector<OwnedValue> &list, const EvalPos *ep, CellWalkFlags flags,
                                 const CellWalkHandler &handler);
