#include "core/command/cmd_merge.h"

#include "core/base/text.h"
#include "core/command/object_changes.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/merge.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/selection.h"

#include <glib/gi18n-lib.h>

// ---- Unmerging

namespace
{
struct CmdUnmergeCellsFields {
    std::vector<Range> ranges;
    std::vector<Range> unmerged_regions;
};
} // namespace

static bool cmd_unmerge_cells_undo(QdlCommand *, WorkbookControl *);
static bool cmd_unmerge_cells_redo(QdlCommand *, WorkbookControl *);
static void cmd_unmerge_cells_repeat(const QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdUnmergeCells, cmd_unmerge_cells_undo, cmd_unmerge_cells_redo, cmd_unmerge_cells_repeat)

static bool cmd_unmerge_cells_redo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdUnmergeCells *>(cmd);
    for (const Range &range : me->ranges)
        for (const Range &merged : sheet_merge_get_overlap(me->sheet, &range)) {
            me->unmerged_regions.push_back(merged);
            sheet_merge_remove(me->sheet, &merged, QDL_CMD_CONTEXT(wbc));
            sheet_range_calc_spans(me->sheet, &merged, SPAN_UPDATE_RERENDER);
        }
    return false;
}

static bool cmd_unmerge_cells_undo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdUnmergeCells *>(cmd);
    for (const Range &merged : std::exchange(me->unmerged_regions, {})) {
        sheet_redraw_range(me->sheet, &merged);
        sheet_merge_add(me->sheet, &merged, false, QDL_CMD_CONTEXT(wbc));
        sheet_range_calc_spans(me->sheet, &merged, SPAN_UPDATE_RERENDER);
    }
    return false;
}

static void cmd_unmerge_cells_repeat(const QdlCommand *, WorkbookControl *wbc)
{
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    cmd_unmerge_cells(wbc, sv_sheet(sv), selection_get_ranges(sv, false));
}

bool cmd_unmerge_cells(WorkbookControl *wbc, Sheet *sheet, const std::vector<Range> &selection)
{
    g_return_val_if_fail(IS_SHEET(sheet), true);
    std::vector<Range> ranges = selection;
    std::erase_if(ranges, [&](const Range &range) { return sheet_merge_get_overlap(sheet, &range).empty(); });
    if (ranges.empty())
        return true;
    auto *me = CmdUnmergeCells_new();
    me->sheet = sheet;
    me->changed_cells = {{sheet, ranges, GUARD_LOCKED}};
    me->ranges = std::move(ranges);
    me->descriptor = text_printf(_("Unmerging %s"), cmd_range_list_to_string_utility(sheet, selection).c_str());
    return command_push_undo(wbc, me);
}

// ---- Merging

namespace
{
struct CmdMergeCellsFields {
    std::vector<Range> ranges;
    std::vector<OwnedRegion> old_content; // as it was in each range that was merged
    ObjectChanges objects;                // covered cells lose their comments
    bool center;
};
} // namespace

static bool cmd_merge_cells_undo(QdlCommand *, WorkbookControl *);
static bool cmd_merge_cells_redo(QdlCommand *, WorkbookControl *);
static void cmd_merge_cells_repeat(const QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdMergeCells, cmd_merge_cells_undo, cmd_merge_cells_redo, cmd_merge_cells_repeat)

static bool cmd_merge_cells_redo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdMergeCells *>(cmd);
    QdlCmdContext *cc = QDL_CMD_CONTEXT(wbc);
    me->objects.before = object_places(me->sheet);
    for (const Range &range : me->ranges) {
        // Before the regions go that it would replace.
        if (sheet_range_splits_array(me->sheet, &range, nullptr, cc, _("Merge")))
            continue;
        me->old_content.emplace_back(cellregion_save(me->sheet, &range));
        for (const Range &merged : sheet_merge_get_overlap(me->sheet, &range))
            sheet_merge_remove(me->sheet, &merged, cc);
        sheet_merge_add(me->sheet, &range, true, cc);
        if (me->center) {
            QdlStyle *style = mstyle_new();
            mstyle_set_align_h(style, HALIGN_CENTER);
            sheet_apply_style(me->sheet, &range, style);
        }
    }
    me->objects.after = object_places(me->sheet);
    return me->old_content.empty();
}

static bool cmd_merge_cells_undo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdMergeCells *>(cmd);
    for (; !me->old_content.empty(); me->old_content.pop_back()) // ranges may overlap
        cellregion_restore(me->old_content.back().get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
    object_places_change(me->sheet, me->objects.after, me->objects.before);
    return false;
}

static void cmd_merge_cells_repeat(const QdlCommand *cmd, WorkbookControl *wbc)
{
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    cmd_merge_cells(wbc, sv_sheet(sv), selection_get_ranges(sv, false),
                    static_cast<const CmdMergeCells *>(cmd)->center);
}

bool cmd_merge_cells(WorkbookControl *wbc, Sheet *sheet, const std::vector<Range> &selection, bool center)
{
    g_return_val_if_fail(IS_SHEET(sheet), true);
    std::vector<Range> ranges = selection;
    std::erase_if(ranges, [&](const Range &range) {
        const Range *merged = sheet_merge_is_corner(sheet, &range.start);
        return range_is_singleton(&range) || (merged && *merged == range);
    });
    if (ranges.empty())
        return true;
    auto *me = CmdMergeCells_new();
    me->sheet = sheet;
    me->changed_cells = {{sheet, ranges, GUARD_LOCKED}};
    me->ranges = std::move(ranges);
    me->center = center;
    me->descriptor = text_printf(center ? _("Merge and Center %s") : _("Merging %s"),
                                 cmd_range_list_to_string_utility(sheet, selection).c_str());
    return command_push_undo(wbc, me);
}
