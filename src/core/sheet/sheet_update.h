// What follows a change: the texts that overflow into other cells, redrawing, and the flush that does it all once.

#pragma once

#include "base/flags.h"
#include "core/value/range.h"

struct QdlStyle;

enum SpanUpdateFlags {
    SPAN_UPDATE_NONE = 0,
    SPAN_UPDATE_SPANS = 1 << 0,      // always done
    SPAN_UPDATE_RERENDER = 1 << 1,   // all rendered values anew
    SPAN_UPDATE_RENDER = 1 << 2,     // those that are missing
    SPAN_UPDATE_ROW_HEIGHT = 1 << 3, // and fit the heights
};
FLAG_OPERATORS(SpanUpdateFlags)

// The end of every change: performs what is pending, then the views'.
void sheet_update(Sheet *sheet);
void sheet_update_only_grid(Sheet *sheet);

// Where the cursor's cell has been hidden, the next one seen has it. Nobody means to type into what they don't see.
void sheet_leave_hidden_cells(const Sheet *sheet);

void sheet_queue_respan(Sheet *sheet, int start_row, int end_row);
void sheet_flag_recompute_spans(Sheet *sheet);
void sheet_recompute_spans_for_col(Sheet *sheet, int col);
void sheet_cell_calc_span(Cell *cell, SpanUpdateFlags flags);
// Gives back the memory of texts that nobody sees. They are laid out again when they are next drawn.
void sheet_forget_texts(Sheet *sheet, int first_row, int last_row);
void sheet_range_calc_spans(Sheet *sheet, const Range *range, SpanUpdateFlags flags);
void sheet_apply_style(Sheet *sheet, const Range *range, QdlStyle *style); // takes over the partial style

void sheet_redraw_all(const Sheet *sheet, bool headers);
void sheet_redraw_region(const Sheet *sheet, int start_col, int start_row, int end_col, int end_row);
void sheet_redraw_range(const Sheet *sheet, const Range *range);
void sheet_redraw_cell(const Cell *cell);
void sheet_range_bounding_box(const Sheet *sheet, Range *bound); // with what overflows or is merged
void sheet_scrollbar_config(const Sheet *sheet);
