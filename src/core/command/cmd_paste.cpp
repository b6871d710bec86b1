#include "core/command/cmd_paste.h"

#include "core/base/text.h"
#include "core/command/object_changes.h"
#include "core/command/tool_places.h"
#include "core/formula/relocate.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/sheet/colrow_sizes.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/merge.h"
#include "core/sheet/sheet_copy.h"
#include "core/sheet/sheet_edit.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/select_range.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

static Outcome refuse_beyond_sheet(WorkbookControl *wbc, const std::string &descriptor)
{
    // "Pasting into IQ1" and its like
    qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc),
                           text_printf(_("%s would reach beyond the sheet."), descriptor.c_str()));
    return Outcome::REFUSED;
}

// ---- Moving cells

namespace
{
// What remains of a move into another workbook that is closed by now.
struct CmdTakeAway : QdlCommand {
    OwnedRegion taken;
    Range place;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};

struct CmdPasteCut : QdlCommand {
    QdlExprRelocateInfo info;
    bool move_selection;
    std::optional<Range> emptied; // before the cells arrive in a part of it
    std::vector<OwnedRegion> overwritten;
    OwnedRelocationUndo references;      // to the cells, as they were
    ColRowSizes col_widths, row_heights; // where the cells arrive
    OwnedRegion orphan;                  // the moved cells, while the sheet from which they came is gone
    OwnedRegion taken;                   // the same as they were, if that is in another workbook
    ObjectChanges origin_objects, target_objects;
    ToolChanges tools; // of the target sheet

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    std::shared_ptr<QdlCommand> remainder() override;
};
} // namespace

Outcome CmdTakeAway::redo(WorkbookControl *wbc)
{
    sheet_clear_region(sheet, place.start.col, place.start.row, place.end.col, place.end.row,
                       CLEAR_VALUES | CLEAR_FORMATS | CLEAR_MERGES | CLEAR_NO_ARRAY_CHECK | CLEAR_RECALC_DEPS,
                       QDL_CMD_CONTEXT(wbc));
    return Outcome::DONE;
}

Outcome CmdTakeAway::undo(WorkbookControl *wbc)
{
    select_range(wbc, sheet, place);
    return cellregion_restore(taken.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
}

std::shared_ptr<QdlCommand> CmdPasteCut::remainder()
{
    if (!taken)
        return nullptr;
    auto rest = std::make_shared<CmdTakeAway>();
    rest->sheet = info.origin_sheet;
    rest->descriptor = descriptor;
    rest->changed_cells = {{info.origin_sheet, {info.origin}}};
    rest->taken = std::move(taken);
    rest->place = info.origin;
    return rest;
}

static Range destination_of(const QdlExprRelocateInfo &info)
{
    Range destination = info.origin;
    range_translate(&destination, info.col_offset, info.row_offset);
    return destination;
}

// What the move overwrites. Cells of the origin go away by themselves.
static std::vector<Range> overwritten_by(const QdlExprRelocateInfo &info, const Range &destination)
{
    if (info.origin_sheet != info.target_sheet || !range_overlap(&info.origin, &destination))
        return {destination};
    std::vector<Range> pieces = range_split_ranges(info.origin, destination);
    std::erase_if(pieces, [&](const Range &piece) { return range_overlap(&piece, &info.origin); });
    return pieces;
}

// The command belongs to the target sheet; what follows a change there has to be done for the other sheet, too.
static void other_sheet_changed(const QdlExprRelocateInfo &info)
{
    if (info.origin_sheet == info.target_sheet)
        return;
    sheet_set_dirty(info.target_sheet, true);
    sheet_update(info.target_sheet);
    if (!IS_SHEET(info.origin_sheet))
        return;
    sheet_set_dirty(info.origin_sheet, true);
    sheet_update(info.origin_sheet);
}

Outcome CmdPasteCut::redo(WorkbookControl *wbc)
{
    const Range destination = destination_of(info);
    const bool has_origin = IS_SHEET(info.origin_sheet);
    g_return_val_if_fail(range_is_sane(&destination), Outcome::REFUSED);
    if (!has_origin && !orphan)
        return Outcome::REFUSED;

    col_widths = colrow_sizes_save(info.target_sheet, true, destination.start.col, destination.end.col);
    row_heights = colrow_sizes_save(info.target_sheet, false, destination.start.row, destination.end.row);
    for (const Range &piece : emptied ? std::vector{*emptied} : overwritten_by(info, destination))
        overwritten.emplace_back(cellregion_save(info.target_sheet, &piece));
    if (has_origin) {
        if (other_sheet)
            taken.reset(cellregion_save(info.origin_sheet, &info.origin));
        target_objects.before = object_places(info.target_sheet);
        tools.before = tool_places(info.target_sheet);
        origin_objects.before = object_places(info.origin_sheet);
        if (emptied)
            sheet_clear_region(
                info.target_sheet, emptied->start.col, emptied->start.row, emptied->end.col, emptied->end.row,
                CLEAR_VALUES | CLEAR_FORMATS | CLEAR_COMMENTS | CLEAR_MERGES | CLEAR_NO_ARRAY_CHECK | CLEAR_RECALC_DEPS,
                QDL_CMD_CONTEXT(wbc));
        sheet_move_range(&info, &references, QDL_CMD_CONTEXT(wbc));
        origin_objects.after = object_places(info.origin_sheet);
        target_objects.after = object_places(info.target_sheet);
        tools.after = tool_places(info.target_sheet);
    } else {
        (void)cellregion_restore(orphan.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
        orphan.reset();
        object_places_change(info.target_sheet, target_objects.before, target_objects.after);
    }
    other_sheet_changed(info);

    sheet_make_room(info.target_sheet, &destination);
    if (move_selection)
        select_range(wbc, info.target_sheet, destination);
    return Outcome::DONE;
}

Outcome CmdPasteCut::undo(WorkbookControl *wbc)
{
    const Range destination = destination_of(info);
    const bool has_origin = IS_SHEET(info.origin_sheet);
    // The other workbook may have forgotten this command, and what was written there since.
    if (other_sheet && has_origin && !sheet_is_region_empty(info.origin_sheet, &info.origin)) {
        qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc),
                               text_printf(_("Other cells stand by now in %s of %s, from where these came. Clear them "
                                             "first."),
                                           cmd_range_name(info.origin_sheet, &info.origin).c_str(),
                                           workbook_get_basename(info.origin_sheet->workbook)));
        return Outcome::REFUSED;
    }
    const ToolPlaces tools_now = tool_places(info.target_sheet);
    relocation_undo_begin(references.get());
    if (has_origin) {
        const QdlExprRelocateInfo reverse = {
            {}, destination, info.target_sheet, info.origin_sheet, -info.col_offset, -info.row_offset};
        sheet_move_range(&reverse, nullptr, QDL_CMD_CONTEXT(wbc));
    } else {
        orphan.reset(cellregion_save(info.target_sheet, &destination));
    }
    for (const OwnedRegion &saved : std::exchange(overwritten, {}))
        (void)cellregion_restore(saved.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
    colrow_sizes_restore(info.target_sheet, col_widths);
    colrow_sizes_restore(info.target_sheet, row_heights);
    object_places_change(info.target_sheet, target_objects.after, target_objects.before);
    tool_places_restore(info.target_sheet, tools, tools_now);
    if (has_origin && info.origin_sheet != info.target_sheet)
        object_places_change(info.origin_sheet, origin_objects.after, origin_objects.before);
    dependents_unrelocate(std::move(references)); // also of the objects that are back
    sheet_flag_status_update_range(info.target_sheet, nullptr);
    if (move_selection && has_origin)
        select_range(wbc, info.origin_sheet, info.origin);
    other_sheet_changed(info);
    return Outcome::DONE;
}

Outcome cmd_paste_cut(WorkbookControl *wbc, const QdlExprRelocateInfo *info, bool move_selection,
                      const char *descriptor, const Range *left_out)
{
    g_return_val_if_fail(info != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(IS_SHEET(info->origin_sheet) && IS_SHEET(info->target_sheet), Outcome::REFUSED);
    const bool stays = info->origin_sheet == info->target_sheet && info->col_offset == 0 && info->row_offset == 0;
    if (stays || !range_valid(&info->origin)) // a shift from the last column on moves none
        return Outcome::REFUSED;
    const std::string title =
        descriptor ? descriptor
                   : text_printf(_("Moving %s"), cmd_range_name(info->origin_sheet, &info->origin).c_str());
    Range destination = info->origin;
    if (range_translate(&destination, info->col_offset, info->row_offset))
        return refuse_beyond_sheet(wbc, title);
    auto cmd = std::make_unique<CmdPasteCut>();
    cmd->sheet = info->target_sheet;
    if (info->origin_sheet->workbook != info->target_sheet->workbook)
        cmd->other_sheet = info->origin_sheet;
    if (left_out) {
        range_union(&destination, &destination, left_out);
        cmd->emptied = destination;
    }
    cmd->changed_cells = {{info->target_sheet, {destination}}, {info->origin_sheet, {info->origin}}};
    if (info->origin_sheet == info->target_sheet)
        cmd->changed_cells.front().moving = info->origin;
    cmd->info = *info;
    cmd->move_selection = move_selection;
    cmd->descriptor = title;
    return command_push_undo(wbc, std::move(cmd));
}

// ---- Pasting a copy
//
// What is pasted is kept, and a redo pastes it again. So nobody copies the result, which may fill the whole sheet.

namespace
{
struct RegionPaste {
    PasteTarget dst;
    std::vector<Range> parts; // of the target that get the content, each all of it
    OwnedRegion content;
    OwnedRegion overwritten; // until an undo has put it back
    ObjectChanges objects;
    bool has_run = false;

    Outcome redo(WorkbookControl *wbc);
    Outcome undo(WorkbookControl *wbc);
};
} // namespace

Outcome RegionPaste::redo(WorkbookControl *wbc)
{
    Sheet *sheet = dst.sheet;
    OwnedRegion saved(cellregion_save(sheet, &dst.range));
    const ObjectPlaces before = object_places(sheet);
    for (const Range &part : parts) {
        const PasteTarget pt = {sheet, part, dst.paste_flags};
        if (refused(clipboard_paste_region(content.get(), &pt, QDL_CMD_CONTEXT(wbc)))) {
            if (&part != &parts.front())
                (void)cellregion_restore(saved.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
            return Outcome::REFUSED;
        }
    }
    sheet_make_room(sheet, &dst.range);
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

    Outcome redo(WorkbookControl *wbc) override { return paste.redo(wbc); }
    Outcome undo(WorkbookControl *wbc) override { return paste.undo(wbc); }
    void repeat(WorkbookControl *wbc) const override;
};
} // namespace

// The result is pasted again, as it now stands.
void CmdPasteCopy::repeat(WorkbookControl *wbc) const
{
    const PasteTarget &dst = paste.dst;
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    const Range *selected = selection_first_range(sv, QDL_CMD_CONTEXT(wbc), _("Paste Copy"));
    if (!selected)
        return;
    PasteFlags flags = dst.paste_flags & (PASTE_FORMATS | PASTE_COMMENTS | PASTE_OBJECTS);
    if (dst.paste_flags & (PASTE_CONTENT | PASTE_AS_VALUE | PASTE_LINK))
        flags |= PASTE_CONTENT;
    const OwnedRegion result(clipboard_copy_range(dst.sheet, &dst.range));
    const PasteTarget pt = {sv_sheet(sv), *selected, flags};
    (void)cmd_paste_copy(wbc, &pt, result.get());
}

// One row that is pasted over several fills them, and what a filter hides isn't filled.
static std::vector<Range> parts_to_paste(const PasteTarget &dst, const CellRegion &content)
{
    const int rows = dst.paste_flags & PASTE_TRANSPOSE ? content.cols : content.rows;
    return rows == 1 && range_height(&dst.range) > 1 ? sheet_ranges_unfiltered(dst.sheet, {dst.range})
                                                     : std::vector{dst.range};
}

// The target as the region needs it.
static Range fitting_target(const PasteTarget &pt, const CellRegion &content)
{
    Range target = pt.range;
    const bool transposed = pt.paste_flags & PASTE_TRANSPOSE;
    const int cols = transposed ? content.rows : content.cols, rows = transposed ? content.cols : content.rows;
    if (range_is_singleton(&target)) {
        target.end = {target.start.col + cols - 1, target.start.row + rows - 1};
    } else if (transposed) {
        if (content.cols == 1 && range_width(&target) == 1)
            target.end.col = target.start.col + cols - 1;
        else if (content.rows == 1 && range_height(&target) == 1)
            target.end.row = target.start.row + rows - 1;
    } else if (cols > 1 || rows > 1) {
        const Range *merged = sheet_merge_is_corner(pt.sheet, &target.start);
        if (merged && *merged == target) {
            target.end.col = std::max(target.end.col, target.start.col + cols - 1);
            target.end.row = std::max(target.end.row, target.start.row + rows - 1);
        }
    }
    return target;
}

Outcome cmd_paste_copy(WorkbookControl *wbc, const PasteTarget *pt, CellRegion *content)
{
    g_return_val_if_fail(pt != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(IS_SHEET(pt->sheet), Outcome::REFUSED);
    g_return_val_if_fail(content != nullptr, Outcome::REFUSED);
    const std::string descriptor = text_printf(_("Pasting into %s"), range_name(&pt->range));
    PasteTarget dst = *pt;
    const bool has_cells = content->cols > 0 && content->rows > 0; // not just objects
    if (has_cells)
        dst.range = fitting_target(dst, *content);
    if (range_translate(&dst.range, 0, 0))
        return refuse_beyond_sheet(wbc, descriptor);
    auto cmd = std::make_unique<CmdPasteCopy>();
    cmd->sheet = dst.sheet;
    cmd->paste.dst = dst;
    cmd->paste.parts = parts_to_paste(dst, *content);
    if (has_cells) // undo puts back the whole range, also what a filter hides
        cmd->changed_cells = {{dst.sheet, cmd->paste.parts, GUARD_LOCKED}, {dst.sheet, {dst.range}, GUARD_WHOLE}};
    cmd->descriptor = descriptor;
    cmd->paste.content.reset(cellregion_ref(content));
    return command_push_undo(wbc, std::move(cmd));
}

// ---- Text to columns

namespace
{
struct CmdTextToColumns : QdlCommand {
    RegionPaste paste;

    Outcome redo(WorkbookControl *wbc) override { return finish(paste.redo(wbc)); }
    Outcome undo(WorkbookControl *wbc) override { return finish(paste.undo(wbc)); }

    Outcome finish(Outcome outcome) const;
};
} // namespace

// A command between two sheets belongs to neither, and does by itself what follows the change.
Outcome CmdTextToColumns::finish(Outcome outcome) const
{
    if (outcome == Outcome::DONE && !sheet)
        sheet_set_dirty(paste.dst.sheet, true);
    return outcome;
}

Outcome cmd_text_to_columns(WorkbookControl *wbc, const Range *src, Sheet *src_sheet, const Range *target,
                            Sheet *target_sheet, CellRegion *content)
{
    g_return_val_if_fail(content != nullptr, Outcome::REFUSED);
    OwnedRegion owned(content);
    auto cmd = std::make_unique<CmdTextToColumns>();
    cmd->sheet = src_sheet == target_sheet ? target_sheet : nullptr;
    cmd->changed_cells = {{target_sheet, {*target}}};
    cmd->descriptor = text_printf(_("Text (%s) to Columns (%s)"), cmd_range_name(src_sheet, src).c_str(),
                                  cmd_range_name(target_sheet, target).c_str());
    cmd->paste.dst = {target_sheet, *target, PASTE_CONTENT | PASTE_FORMATS};
    cmd->paste.parts = {*target};
    cmd->paste.content = std::move(owned);
    return command_push_undo(wbc, std::move(cmd));
}
