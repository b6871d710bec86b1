/*
 * Puts copies of sheet objects on the clipboard, and for a cut then deletes the originals through
 * a command. A first pass duplicates the objects and finds their common top left cell. A second
 * one makes all places relative to that cell, which needs the corner to be final.
 */
#include "core/command/object_clipboard.h"

#include "core/command/cmd_object_delete.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/copied_reads.h"
#include "core/sheet/sheet_object.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/sheet_view.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

void qdl_app_clipboard_cut_copy_obj(WorkbookControl *wbc, bool is_cut, SheetView *sv,
                                    const std::vector<SheetObject *> &objects)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    g_return_if_fail(!objects.empty());
    Sheet *sheet = sv_sheet(sv);
    OwnedRegion contents(cellregion_new(sheet));
    contents->objects_were_cut = is_cut;
    std::vector<SheetObject *> copied;
    // Starts beyond the last cell, so that the first object sets it. Column and row are taken
    // separately: objects starting at C5 and E2 give C2.
    CellPos corner = {SHEET_MAX_COLS, SHEET_MAX_ROWS}; // of all: they stay beside each other
    for (SheetObject *so : objects)
        if (SheetObject *copy = sheet_object_dup(so)) {
            // Inserting at the front reverses the order of the list passed in.
            contents->objects.insert(contents->objects.begin(), copy);
            copied.push_back(so);
            const CellPos &start = sheet_object_get_range(so)->start;
            corner = {std::min(corner.col, start.col), std::min(corner.row, start.row)};
        }
    for (SheetObject *copy : contents->objects) {
        SheetObjectAnchor anchor = *sheet_object_get_anchor(copy);
        std::array<double, 4> edges;
        // Must come before the anchor is shifted, as the edges are measured from its place on the
        // sheet.
        sheet_object_anchor_to_pts(&anchor, sheet, edges.data());
        for (size_t i = 0; i < edges.size(); ++i)
            edges[i] -= i % 2 ? sheet_row_get_distance_pts(sheet, 0, corner.row)
                              : sheet_col_get_distance_pts(sheet, 0, corner.col);
        contents->object_edges.push_back(edges);
        // With the corner C2, C5 becomes A4 and E2 becomes C1.
        range_translate(&anchor.cell_bound, -corner.col, -corner.row);
        sheet_object_set_anchor(copy, &anchor);
        if (is_cut)
            sheet_object_name_sheet(copy, sheet);
        sheet_object_follow_cells(copy, sheet);
    }
    // The originals go only once the clipboard has accepted the copies, and one that couldn't be
    // duplicated stays on the sheet.
    if (qdl_app_clipboard_take(wbc, sv, contents.release()) && is_cut && !copied.empty())
        (void)cmd_objects_delete(wbc, copied, _("Cut Object"));
}
