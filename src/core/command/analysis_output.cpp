/*
 * Sets an analysis tool's output area from a range value, and fits the column widths to the
 * results once they are written.
 */
#include "core/command/analysis_output.h"

#include "core/sheet/colrow_store.h"
#include "core/sheet/autofit.h"
#include "core/sheet/sheet_update.h"
#include "core/value/value.h"

#include <algorithm>

void dao_load_from_value(AnalysisOutput *dao, const Value *output_range)
{
    g_return_if_fail(output_range != nullptr);
    g_return_if_fail(output_range->type == VALUE_CELLRANGE);
    Range range;
    // Puts the corners in order, so that start is the upper left one.
    range_normalize(range_init_value(&range, output_range));
    dao->sheet = output_range->v_range.a.sheet;
    dao->start_col = range.start.col;
    dao->start_row = range.start.row;
    dao->cols = range_width(&range);
    dao->rows = range_height(&range);
}

void dao_autofit_columns(const AnalysisOutput *dao)
{
    if (!dao->autofit)
        return;
    // By default `cols` is the whole sheet, so any later start column would lead beyond its edge.
    const int end = std::min(dao->start_col + dao->cols, SHEET_MAX_COLS);
    for (int col = dao->start_col; col < end; ++col) {
        if (sheet_col_get_info(dao->sheet, col)->hard_size) // a person has chosen it
            continue;
        // A width of 0 leaves the column as it is.
        if (const int width = sheet_col_size_for_results_pixels(dao->sheet, col)) {
            sheet_col_set_size_pixels(dao->sheet, col, std::max(width, sheet_col_get_default_size_pixels(dao->sheet)),
                                      false);
            sheet_recompute_spans_for_col(dao->sheet, col);
        }
    }
}
