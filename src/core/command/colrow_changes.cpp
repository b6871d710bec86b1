/*
 * Puts visibility, sizes and collapse marks of columns or rows back from what commands have saved.
 */
#include "core/command/colrow_changes.h"

#include "core/sheet/colrow_store.h"
#include "core/sheet/sheet.h"

void colrow_states_restore(Sheet *sheet, bool is_cols, int first, const ColRowStateList &states)
{
    int index = first;
    for (const ColRowStateRun &run : states) {
        if (run.hidden)
            colrow_set_visibility(sheet, is_cols, false, index, index + run.length - 1);
        // Runs follow each other without gaps: from 4 on, lengths 2 and 3 cover 4 to 5 and 6 to 8.
        index += run.length;
    }
    colrow_set_states(sheet, is_cols, first, states);
    if (!is_cols)
        rows_restore_filtered(sheet, first, states);
}

CollapseMarks collapse_marks_save(const Sheet *sheet, bool is_cols)
{
    CollapseMarks marks;
    colrow_foreach(is_cols ? sheet->cols : sheet->rows, 0, colrow_count(is_cols) - 1, [&](const ColRowInfo *cri) {
        if (cri->is_collapsed)
            marks.push_back(cri->pos);
        return false;
    });
    return marks;
}

void collapse_marks_restore(Sheet *sheet, bool is_cols, const CollapseMarks &marks)
{
    // Present marks go first, as some may have been set since the save and aren't in `marks`.
    for (const int index : collapse_marks_save(sheet, is_cols))
        sheet_colrow_fetch(sheet, index, is_cols)->is_collapsed = false;
    for (const int index : marks)
        sheet_colrow_fetch(sheet, index, is_cols)->is_collapsed = true;
}
