/*
 * Checks whether a sheet or some of its rows can be seen before a command goes there, and tells
 * the user why not. A false answer means that the refusal has already been reported, so callers
 * just stop.
 */
#include "core/workbook/hidden_sheet.h"

#include "base/text.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet.h"
#include "core/workbook/workbook_control.h"

#include <glib/gi18n-lib.h>

bool sheet_can_be_shown(WorkbookControl *wbc, const Sheet *sheet)
{
    if (sheet->visibility)
        return true;
    qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc),
                           text_printf(_("The sheet '%s' is hidden. Edit, Sheet, Manage Sheets shows it again."),
                                       sheet->name_unquoted.c_str()));
    return false;
}

bool range_can_be_shown(WorkbookControl *wbc, const Sheet *sheet, const Range &range)
{
    if (!sheet_can_be_shown(wbc, sheet))
        return false;
    // One visible row is enough here, while range_is_all_seen wants every row.
    if (!sheet_rows_seen(sheet, range.start.row, range.end.row).empty())
        return true;
    qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc), _("A filter hides these cells. Show them first."));
    return false;
}

bool range_is_all_seen(WorkbookControl *wbc, const Sheet *sheet, const Range &range)
{
    // For a range of 10 rows, 10 seen passes, 4 says that some rows are hidden, and 0 that all
    // cells are.
    const int seen = rows_count(sheet_rows_seen(sheet, range.start.row, range.end.row));
    if (seen == range_height(&range))
        return true;
    qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc), seen ? _("A filter hides rows here. Show them first.")
                                                      : _("A filter hides these cells. Show them first."));
    return false;
}
