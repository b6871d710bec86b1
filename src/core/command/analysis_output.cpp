#include "core/command/analysis_output.h"

#include "core/sheet/colrow_store.h"
#include "core/sheet/sheet_update.h"

#include <algorithm>

void dao_autofit_columns(const AnalysisOutput *dao)
{
    if (!dao->autofit)
        return;
    const int end = std::min(dao->start_col + dao->cols, SHEET_MAX_COLS);
    for (int col = dao->start_col; col < end; ++col)
        if (const int width = sheet_col_size_fit_pixels(dao->sheet, col)) {
            sheet_col_set_size_pixels(dao->sheet, col, width, true);
            sheet_recompute_spans_for_col(dao->sheet, col);
        }
}
