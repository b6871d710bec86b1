/*
 * Pastes what the clipboard holds, or text split into columns, and takes it back on undo.
 * cmd_paste goes by what the clipboard has: content is pasted as a copy, an area alone is moved as
 * a cut, and with neither the control does the pasting. Copies and split text share RegionPaste,
 * which saves the target range before it pastes into it. That range must be settled before the
 * command is pushed, because saving, pasting, fitting and selecting all work on it.
 */
#include "core/command/cmd_paste.h"

#include "base/text.h"
#include "core/command/cmd_move_cells.h"
#include "core/command/command.h"
#include "core/command/kept_weight.h"
#include "core/formula/rewrite.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/sheet/autofit.h"
#include "core/sheet/merge.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/select_range.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

// ---- Pasting a copy
//
// What is pasted is kept, and a redo pastes it again. So nobody copies the result, which may fill the whole sheet.

namespace
{
// The caller fills in the target and the content, and redo the rest. An undo needs a redo that
// succeeded before it, since only that leaves something in `overwritten`.
struct RegionPaste {
    PasteTarget dst;
    OwnedRegion content;
    OwnedRegion overwritten; // until an undo has put it back
    ObjectChanges objects;
    bool has_run = false;

    size_t kept() const { return kept_weight(content, overwritten, objects); }
    Outcome redo(WorkbookControl *wbc, const ChangedCells &cells);
    Outcome undo(WorkbookControl *wbc);
};
} // namespace

Outcome RegionPaste::redo(WorkbookControl *wbc, const ChangedCells &cells)
{
    Sheet *sheet = dst.sheet;
    if (!cells.rows.empty())
        dst.rows = cells.rows.front(); // what is pasted goes on in the next one seen
    // The cells and the object places have to be recorded before the paste changes them. They stay
    // in locals until it has succeeded, so a refused run leaves the members for undo as they were.
    OwnedRegion saved(cellregion_save(sheet, &dst.range));
    const ObjectPlaces before = object_places(sheet);
    if (refused(clipboard_paste_region(content.get(), &dst, QDL_CMD_CONTEXT(wbc))))
        return Outcome::REFUSED;
    sheet_autofit(sheet, &dst.range);
    // Later commands refer to the objects that the first run has made.
    if (has_run)
        object_places_change(sheet, object_places(sheet), objects.after);
    else
        objects = {before, object_places(sheet)};
    has_run = true;
    overwritten = std::move(saved);
    select_range(wbc, sheet, dst.range);
    return Outcome::DONE;
}

Outcome RegionPaste::undo(WorkbookControl *wbc)
{
    // This brings back contents and formats only; the objects return to their places separately
    // below. When it is refused, the saved cells are kept.
    if (refused(cellregion_restore(overwritten.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc))))
        return Outcome::REFUSED;
    overwritten.reset();
    object_places_change(dst.sheet, objects.after, objects.before);
    select_range(wbc, dst.sheet, dst.range);
    return Outcome::DONE;
}

namespace
{
struct CmdPasteCopy : QdlCommand {
    RegionPaste paste;

    size_t kept() const override { return paste.kept(); }
    // There must be one entry in `changed_cells` even when only objects are pasted; its list of
    // ranges is then empty.
    Outcome redo(WorkbookControl *wbc) override { return paste.redo(wbc, changed_cells.front()); }
    Outcome undo(WorkbookControl *wbc) override { return paste.undo(wbc); }
    void repeat(WorkbookControl *wbc) const override;
};
} // namespace

// What was pasted is pasted in the same way again: an operation calculates with the cells that are there.
void CmdPasteCopy::repeat(WorkbookControl *wbc) const
{
    // The target is the selection of the sheet now in view, not the old range. Only the flags and
    // the content come from the earlier paste, and without a selected range nothing happens.
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    const Range *selected = selection_first_range(sv, QDL_CMD_CONTEXT(wbc), _("Paste Copy"));
    if (!selected)
        return;
    const PasteTarget pt = {sv_sheet(sv), *selected, paste.dst.paste_flags};
    (void)cmd_paste_copy(wbc, &pt, paste.content.get());
}

// The last of so many rows seen from a row on, of which so many must have room; beyond the sheet when they haven't.
static int last_row_seen(const Sheet *sheet, int first, int count, int needed)
{
    // With rows 12 and 13 hidden, five rows from row 10 on end at row 16. If the sheet ends too
    // early, but the needed rows fit, the last row of the sheet is the end and the rest is cut
    // off. If they don't fit, SHEET_MAX_ROWS lies one past the last valid row, so that the
    // caller's range check refuses the paste.
    const ColRowIndexList rows = sheet_rows_seen_from(sheet, first, count);
    const int seen = rows_count(rows);
    return seen == count ? rows.back().last : seen < needed ? SHEET_MAX_ROWS : SHEET_MAX_ROWS - 1;
}

// The target as the region needs it.
static Range fitting_target(const PasteTarget &pt, const CellRegion &content)
{
    Range target = pt.range;
    const bool transposed = pt.paste_flags & PASTE_TRANSPOSE;
    // The size as it will lie on the sheet: a region of 3 columns and 2 rows takes 2 columns and 3
    // rows when transposed.
    const int cols = transposed ? content.rows : content.cols, rows = transposed ? content.cols : content.rows;
    const auto last_row = [&] {
        return last_row_seen(pt.sheet, target.start.row, rows, transposed ? rows : cellregion_meant_size(&content).row);
    };
    // A single cell is only the top left corner. From column 2 on, a region 3 columns wide ends at
    // column 2 + 3 - 1 = 4.
    if (range_is_singleton(&target)) {
        target.end = {target.start.col + cols - 1, last_row()};
    } else if (transposed) {
        // A single column turns into a single row, so a target one column wide is widened to hold
        // it and keeps its height. With 4 cells copied and rows 0 to 2 of column 0 selected, the
        // target becomes columns 0 to 3 of those three rows. The other branch does the same
        // downwards for a single row.
        if (content.cols == 1 && range_width(&target) == 1)
            target.end.col = target.start.col + cols - 1;
        else if (content.rows == 1 && range_height(&target) == 1)
            target.end.row = last_row();
    } else if (cols > 1 || rows > 1) {
        // A selected merged area counts much like a single cell: it grows where the content is
        // larger, but never shrinks. Two merged columns from column 0 on end at column 2 for
        // content 3 columns wide. Other selections stay as they are.
        const Range *merged = sheet_merge_is_corner(pt.sheet, &target.start);
        if (merged && *merged == target) {
            target.end.col = std::max(target.end.col, target.start.col + cols - 1);
            target.end.row = std::max(target.end.row, last_row());
        }
    }
    return target;
}

Outcome cmd_paste_copy(WorkbookControl *wbc, const PasteTarget *pt, CellRegion *content)
{
    g_return_val_if_fail(pt != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(IS_SHEET(pt->sheet), Outcome::REFUSED);
    g_return_val_if_fail(content != nullptr, Outcome::REFUSED);
    // Made from the range as it was asked for, before it is fitted to the content. A refusal and
    // the command itself both use this text.
    const std::string descriptor = text_printf(_("Pasting into %s"), range_name(&pt->range));
    PasteTarget dst = *pt;
    const bool has_cells = content->cols > 0 && content->rows > 0; // not just objects
    if (has_cells)
        dst.range = fitting_target(dst, *content);
    // A move by nothing, used only for its check that the range lies within the sheet. It must
    // follow the fitting, which may have pushed the end beyond the last row.
    if (range_translate(&dst.range, 0, 0))
        return command_refuse_beyond_sheet(wbc, descriptor);
    auto cmd = std::make_unique<CmdPasteCopy>();
    cmd->sheet = dst.sheet;
    cmd->paste.dst = dst;
    cmd->brings_styles = true;
    cmd->changed_cells = {{dst.sheet, has_cells ? std::vector{dst.range} : std::vector<Range>()}};
    cmd->descriptor = descriptor;
    cmd->paste.content = cellregion_for_redo(content, dst.sheet);
    return command_push_undo(wbc, std::move(cmd));
}

// ---- Text to columns

namespace
{
struct CmdTextToColumns : QdlCommand {
    RegionPaste paste;

    size_t kept() const override { return paste.kept(); }
    Outcome redo(WorkbookControl *wbc) override { return finish(paste.redo(wbc, changed_cells.front())); }
    Outcome undo(WorkbookControl *wbc) override { return finish(paste.undo(wbc)); }

    Outcome finish(Outcome outcome) const;
};
} // namespace

// A command between two sheets belongs to neither, and does by itself what follows the change.
Outcome CmdTextToColumns::finish(Outcome outcome) const
{
    // An undo comes through here too and marks the target sheet as changed as well; a refused run
    // doesn't.
    if (outcome == Outcome::DONE && !sheet)
        sheet_set_dirty(paste.dst.sheet, true);
    return outcome;
}

Outcome cmd_text_to_columns(WorkbookControl *wbc, const Range *src, Sheet *src_sheet, const Range *target,
                            Sheet *target_sheet, CellRegion *content)
{
    g_return_val_if_fail(content != nullptr, Outcome::REFUSED);
    // The region is owned from here on, so the caller must not free it or go on using it.
    OwnedRegion owned(content);
    auto cmd = std::make_unique<CmdTextToColumns>();
    // Null when source and target are on different sheets, which is what `finish` goes by.
    cmd->sheet = src_sheet == target_sheet ? target_sheet : nullptr;
    cmd->brings_styles = true;
    cmd->changed_cells = {{target_sheet, {*target}}};
    cmd->descriptor = text_printf(_("Text (%s) to Columns (%s)"), cmd_range_name(src_sheet, src).c_str(),
                                  cmd_range_name(target_sheet, target).c_str());
    cmd->paste.dst = {target_sheet, *target, PASTE_CONTENT | PASTE_FORMATS};
    cmd->paste.content = std::move(owned);
    return command_push_undo(wbc, std::move(cmd));
}

// ---- As a person asks for it

static void paste_cut(WorkbookControl *wbc, const PasteTarget *pt, const Range &cut)
{
    const int rows = range_height(&cut), cols = range_width(&cut);
    const int target_rows = range_height(&pt->range), target_cols = range_width(&pt->range);
    // A single cell takes a cut of any shape. A larger target must match in both directions: 2
    // rows by 3 columns don't go onto 3 rows by 2 columns, though the number of cells is the same.
    if (!range_is_singleton(&pt->range) && (target_rows != rows || target_cols != cols)) {
        qdl_cmd_context_refuse(
            QDL_CMD_CONTEXT(wbc),
            text_printf(_("The selection has another shape (%dRx%dC) than what was cut (%dRx%dC).\n\n"
                          "Try selecting a single cell or an area of the same shape and size."),
                        target_rows, target_cols, rows, cols));
        return;
    }
    const CellPos &to = pt->range.start;
    // The offsets lead from the old corner to the new one and may be negative. A cut from column
    // 1, row 4 to column 3, row 2 gives 2 and -2.
    const QdlExprRelocateInfo info = {.origin = cut,
                                      .origin_sheet = qdl_app_clipboard_sheet_get(),
                                      .target_sheet = pt->sheet,
                                      .col_offset = to.col - cut.start.col,
                                      .row_offset = to.row - cut.start.row};
    // The clipboard is cleared only when the cells have moved. After a refusal the cut is still
    // there for another target.
    if (!refused(cmd_paste_cut(wbc, &info, true, nullptr)))
        qdl_app_clipboard_clear(true);
}

void cmd_paste(WorkbookControl *wbc, const PasteTarget *pt)
{
    g_return_if_fail(pt != nullptr);
    g_return_if_fail(IS_SHEET(pt->sheet));
    const Range *area = qdl_app_clipboard_area_get();
    CellRegion *content = qdl_app_clipboard_contents_get();
    // The cut area is passed on as a copy, so clearing the clipboard can't change the range while
    // `paste_cut` still refers to it.
    if (content)
        (void)cmd_paste_copy(wbc, pt, content);
    else if (area)
        paste_cut(wbc, pt, Range(*area));
    else
        wb_control_paste_from_selection(wbc, pt);
}

void cmd_paste_to_selection(WorkbookControl *wbc, SheetView *sv, PasteFlags paste_flags)
{
    // Without a selected range to paste into, the clipboard isn't touched.
    if (const Range *selected = selection_first_range(sv, QDL_CMD_CONTEXT(wbc), _("Paste"))) {
        const PasteTarget pt = {sv_sheet(sv), *selected, paste_flags};
        cmd_paste(wbc, &pt);
    }
}
