/*
 * Decides what a paste means from the state of the clipboard, and moves cells sideways or up and
 * down by the same command that pastes a cut. Contents on the clipboard mean a copy, an area
 * without contents means a cut, and with neither the request goes to the window. Both kinds of
 * move describe themselves as a source range with an offset in columns and rows.
 */
#include "core/command/paste.h"

#include "core/base/text.h"
#include "core/command/cmd_paste.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/sheet/sheet.h"
#include "core/value/cell_name.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/selection.h"

#include <glib/gi18n-lib.h>

// The target is either one cell, taken as the upper left corner, or exactly as large as what was
// cut. A cut of 2 rows and 3 columns is refused for a target of 3 rows and 2 columns.
static void paste_cut(WorkbookControl *wbc, const PasteTarget *pt, const Range &cut)
{
    const int rows = range_height(&cut), cols = range_width(&cut);
    const int target_rows = range_height(&pt->range), target_cols = range_width(&pt->range);
    if (!range_is_singleton(&pt->range) && (target_rows != rows || target_cols != cols)) {
        qdl_cmd_context_refuse(
            QDL_CMD_CONTEXT(wbc),
            text_printf(_("The selection has another shape (%dRx%dC) than what was cut (%dRx%dC).\n\n"
                          "Try selecting a single cell or an area of the same shape and size."),
                        target_rows, target_cols, rows, cols));
        return;
    }
    const CellPos &to = pt->range.start;
    // The offset is from corner to corner: cut from column 1, row 1 and pasted at column 3, row 4,
    // the cells move by 2 columns and 3 rows.
    const QdlExprRelocateInfo info = {
        {}, cut, qdl_app_clipboard_sheet_get(), pt->sheet, to.col - cut.start.col, to.row - cut.start.row};
    // A refused paste leaves the cut pending, so that it can be tried again elsewhere.
    if (!refused(cmd_paste_cut(wbc, &info, true, nullptr)))
        qdl_app_clipboard_clear(true);
}

// Contents are asked for before the area, because a copy may have an area too; only an area
// without contents is a cut. The area is handed on as a copy, as paste_cut() clears the clipboard.
void cmd_paste(WorkbookControl *wbc, const PasteTarget *pt)
{
    g_return_if_fail(pt != nullptr);
    g_return_if_fail(IS_SHEET(pt->sheet));
    const Range *area = qdl_app_clipboard_area_get();
    CellRegion *content = qdl_app_clipboard_contents_get();
    if (content)
        (void)cmd_paste_copy(wbc, pt, content);
    else if (area)
        paste_cut(wbc, pt, Range(*area));
    else
        wb_control_paste_from_selection(wbc, pt);
}

// Without a selected range nothing is pasted.
void cmd_paste_to_selection(WorkbookControl *wbc, SheetView *sv, PasteFlags paste_flags)
{
    if (const Range *selected = selection_first_range(sv, QDL_CMD_CONTEXT(wbc), _("Paste"))) {
        const PasteTarget pt = {sv_sheet(sv), *selected, paste_flags};
        cmd_paste(wbc, &pt);
    }
}

// Near the sheet's edge fewer cells move than come in or go. What then lies between them and their new place has no
// other.
static Outcome shift(WorkbookControl *wbc, Sheet *sheet, const Range &origin, int cols, int rows,
                     const std::string &descriptor)
{
    const QdlExprRelocateInfo info = {{}, origin, sheet, sheet, cols, rows};
    Range destination = origin;
    range_translate(&destination, cols, rows);
    // One of the two offsets is 0, so their sum has the sign of the other.
    const bool forward = cols + rows > 0;
    const Range &before = forward ? origin : destination, &behind = forward ? destination : origin;
    // With 256 columns, moving columns 251 on by 3 takes 251 to 252 along to 254 to 255, and 253
    // lies between. Moving from column 10 by 2, source and destination overlap; the range then
    // ends before it begins, isn't valid, and null is passed.
    const Range between = cols ? Range{{before.end.col + 1, origin.start.row}, {behind.start.col - 1, origin.end.row}}
                               : Range{{origin.start.col, before.end.row + 1}, {origin.end.col, behind.start.row - 1}};
    return cmd_paste_cut(wbc, &info, false, descriptor.c_str(), range_valid(&between) ? &between : nullptr);
}

Outcome cmd_shift_rows(WorkbookControl *wbc, Sheet *sheet, int col, int start_row, int end_row, int count)
{
    // Going right, the last `count` columns are left out of the source, as they would land beyond
    // the edge. Going left, max() gives 0 and the source reaches to the edge.
    const Range origin = {{col, start_row}, {SHEET_MAX_COLS - 1 - std::max(count, 0), end_row}};
    return shift(
        wbc, sheet, origin, count, 0,
        text_printf(start_row == end_row ? _("Shift row %s") : _("Shift rows %s"), rows_name(start_row, end_row)));
}

Outcome cmd_shift_cols(WorkbookControl *wbc, Sheet *sheet, int start_col, int end_col, int row, int count)
{
    // As with the columns above: only a move down leaves rows out at the end of the sheet.
    const Range origin = {{start_col, row}, {end_col, SHEET_MAX_ROWS - 1 - std::max(count, 0)}};
    return shift(wbc, sheet, origin, 0, count,
                 text_printf(start_col == end_col ? _("Shift column %s") : _("Shift columns %s"),
                             cols_name(start_col, end_col)));
}
