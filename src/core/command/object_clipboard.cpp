#include "core/command/object_clipboard.h"

#include "core/command/cmd_object_delete.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/sheet_object.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/sheet_view.h"

#include <glib/gi18n-lib.h>

void qdl_app_clipboard_cut_copy_obj(WorkbookControl *wbc, bool is_cut, SheetView *sv,
                                    const std::vector<SheetObject *> &objects)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    g_return_if_fail(!objects.empty());
    OwnedRegion contents(cellregion_new(sv_sheet(sv)));
    std::vector<SheetObject *> copied;
    for (SheetObject *so : objects)
        if (SheetObject *copy = sheet_object_dup(so)) {
            SheetObjectAnchor anchor = *sheet_object_get_anchor(copy);
            range_translate(&anchor.cell_bound, -anchor.cell_bound.start.col, -anchor.cell_bound.start.row);
            sheet_object_set_anchor(copy, &anchor);
            sheet_object_follow_cells(copy, sv_sheet(sv));
            contents->objects.insert(contents->objects.begin(), copy);
            copied.push_back(so);
        }
    if (qdl_app_clipboard_take(wbc, sv, contents.release()) && is_cut && !copied.empty())
        (void)cmd_objects_delete(wbc, copied, _("Cut Object"));
}
