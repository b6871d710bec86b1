/*
 * Merges each selected range into one cell, and parts merged cells again, as steps that can be
 * undone. The cmd_ functions drop ranges that need no change and hand the rest to a command as its
 * changed cells; the redo methods then work through what seen() gives. Merging saves the contents
 * of a range before it changes them, while unmerging records the regions it removes and the sizes
 * it may alter. Both undo methods use up their record, so that the next redo starts with an empty
 * one.
 */
#include "core/command/cmd_merge.h"

#include "base/text.h"
#include "core/command/command.h"
#include "core/command/kept_weight.h"
#include "core/command/question.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_sizes.h"
#include "core/sheet/autofit.h"
#include "core/sheet/merge.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sheet_update.h"
#include "core/style/sheet_style.h"
#include "core/value/cell_name.h"
#include "core/workbook/selection.h"

#include <glib/gi18n-lib.h>

// ---- Unmerging

namespace
{
struct CmdUnmergeCells : QdlCommand {
    std::vector<Range> unmerged_regions;
    std::vector<RangeSizes> old_sizes; // for each of the ranges: texts and numbers are left with less room

    size_t kept() const override { return kept_weight(unmerged_regions); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void repeat(WorkbookControl *wbc) const override;
};
} // namespace

Outcome CmdUnmergeCells::redo(WorkbookControl *)
{
    const std::vector<Range> ranges = seen();
    // Undo leaves the sizes in place, so they are dropped here. All are saved before the first
    // range is changed: ranges side by side share their rows, and a later save would record
    // heights already fitted.
    old_sizes.clear();
    for (const Range &range : ranges)
        old_sizes.push_back(range_sizes_save(sheet, range));
    for (const Range &range : ranges) {
        for (const Range &merged : sheet_merge_get_overlap(sheet, &range)) {
            // The whole region is kept, even where it reaches beyond the selected range, so undo
            // can merge it in full.
            unmerged_regions.push_back(merged);
            (void)sheet_merge_remove(sheet, &merged);
            sheet_range_calc_spans(sheet, &merged, SPAN_UPDATE_RERENDER);
        }
        // Fitted once for each range, when none of its cells is merged any more.
        sheet_autofit(sheet, &range);
    }
    return Outcome::DONE;
}

Outcome CmdUnmergeCells::undo(WorkbookControl *wbc)
{
    // The exchange empties the member, or the next redo would add the same regions a second time.
    for (const Range &merged : std::exchange(unmerged_regions, {})) {
        sheet_redraw_range(sheet, &merged);
        (void)sheet_merge_add(sheet, &merged, false, QDL_CMD_CONTEXT(wbc));
        sheet_range_calc_spans(sheet, &merged, SPAN_UPDATE_RERENDER);
    }
    // Sizes come last, so that they overrule whatever merging the cells has done to them.
    for (const RangeSizes &sizes : old_sizes)
        range_sizes_restore(sheet, sizes);
    return Outcome::DONE;
}

// Parts whatever is merged in the current selection; the old ranges play no role.
void CmdUnmergeCells::repeat(WorkbookControl *wbc) const
{
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    (void)cmd_unmerge_cells(wbc, sv_sheet(sv), selection_get_ranges(sv, false));
}

Outcome cmd_unmerge_cells(WorkbookControl *wbc, Sheet *sheet, const std::vector<Range> &selection)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    // A copy is thinned out, while the descriptor below still names the whole selection.
    std::vector<Range> ranges = selection;
    std::erase_if(ranges, [&](const Range &range) { return sheet_merge_get_overlap(sheet, &range).empty(); });
    if (ranges.empty())
        return Outcome::REFUSED;
    auto cmd = std::make_unique<CmdUnmergeCells>();
    cmd->sheet = sheet;
    cmd->changed_cells = {{sheet, std::move(ranges), GUARD_LOCKED}};
    cmd->descriptor = text_printf(_("Unmerging %s"), cmd_range_list_to_string_utility(sheet, selection).c_str());
    return command_push_undo(wbc, std::move(cmd));
}

// ---- Merging

namespace
{
struct CmdMergeCells : QdlCommand {
    std::vector<OwnedRegion> old_content; // as it was in each range that was merged
    ObjectChanges objects;                // covered cells lose their comments
    bool center;

    size_t kept() const override { return kept_weight(old_content, objects); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void repeat(WorkbookControl *wbc) const override;
};
} // namespace

Outcome CmdMergeCells::redo(WorkbookControl *wbc)
{
    QdlCmdContext *cc = QDL_CMD_CONTEXT(wbc);
    objects.before = object_places(sheet);
    for (const Range &range : seen()) {
        // Before the regions go that it would replace.
        if (sheet_range_splits_array(sheet, &range, nullptr, cc))
            continue;
        // Saved only after the array check has passed, so each entry belongs to a range that goes
        // on to be merged, and undo leaves the skipped ones alone.
        old_content.emplace_back(cellregion_save(sheet, &range));
        // Regions that overlap the range have to make way before it can become one itself.
        for (const Range &merged : sheet_merge_get_overlap(sheet, &range))
            (void)sheet_merge_remove(sheet, &merged);
        (void)sheet_merge_add(sheet, &range, true, cc);
        if (center) {
            // The new style sets nothing but the horizontal alignment.
            QdlStyle *style = mstyle_new();
            mstyle_set_align_h(style, HALIGN_CENTER);
            sheet_apply_style(sheet, &range, style);
        }
        sheet_fit_moved(sheet, range);
    }
    objects.after = object_places(sheet);
    // If each range was skipped because of an array, nothing was saved and the command doesn't
    // count as done.
    return done_if(!old_content.empty());
}

Outcome CmdMergeCells::undo(WorkbookControl *wbc)
{
    // The last range goes back first. If A1:B2 and then B2:C3 were merged, the second save already
    // shows the effect of the first merge, and only the first save has B2 as it was.
    for (; !old_content.empty(); old_content.pop_back()) // ranges may overlap
        (void)cellregion_restore(old_content.back().get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
    // Follows the cells, and brings back the comments that merging took away.
    object_places_change(sheet, objects.after, objects.before);
    return Outcome::DONE;
}

// Takes over the choice of centring, but merges the ranges that are selected now.
void CmdMergeCells::repeat(WorkbookControl *wbc) const
{
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    (void)cmd_merge_cells(wbc, sv_sheet(sv), selection_get_ranges(sv, false), center);
}

// A merged cell keeps what stands in the first one.
static bool loses_contents(const Sheet *sheet, const Range &r)
{
    // For B2:D4 these are C2:D2, the rest of the first row, and B3:D4, all the rows beneath it.
    // Together they are the range without its first cell.
    const Range beside = {{r.start.col + 1, r.start.row}, {r.end.col, r.start.row}},
                below = {{r.start.col, r.start.row + 1}, r.end};
    // In a range of one column or one row, one of the two would start beyond its end, so its width
    // or height is tested first.
    return (r.end.col > r.start.col && !sheet_is_region_empty(sheet, &beside)) ||
           (r.end.row > r.start.row && !sheet_is_region_empty(sheet, &below));
}

Outcome cmd_merge_cells(WorkbookControl *wbc, Sheet *sheet, const std::vector<Range> &selection, bool center)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    std::vector<Range> ranges = selection;
    // Drops single cells, and ranges that are merged already in just this extent. The latter stay
    // in if centring is wanted and their first cell isn't centred yet.
    std::erase_if(ranges, [&](const Range &range) {
        const Range *merged = sheet_merge_is_corner(sheet, &range.start);
        const bool needs_centring =
            center && mstyle_get_align_h(sheet_style_get(sheet, range.start.col, range.start.row)) != HALIGN_CENTER;
        return range_is_singleton(&range) || (merged && *merged == range && !needs_centring);
    });
    if (ranges.empty())
        return Outcome::REFUSED;
    // No question is asked about a deletion that won't take place.
    const bool is_seen = sheet_ranges_seen(sheet, ranges) == ranges; // else it is refused
    // One question serves for all ranges; it names the first cell of the first range that would
    // lose something.
    const auto loser = std::ranges::find_if(ranges, [&](const Range &r) { return loses_contents(sheet, r); });
    if (is_seen && loser != ranges.end() &&
        !command_may(wbc, text_printf(_("Only the contents of %s are kept. Delete those of the other cells?"),
                                      cellpos_as_string(&loser->start))))
        return Outcome::REFUSED;
    auto cmd = std::make_unique<CmdMergeCells>();
    cmd->sheet = sheet;
    // The ranges are moved away here, so `loser` must not be used from now on. Unlike unmerging, a
    // range with filtered rows is refused.
    cmd->changed_cells = {{sheet, std::move(ranges), GUARD_LOCKED, FILTERED_REFUSED}};
    cmd->center = center;
    cmd->descriptor = text_printf(center ? _("Merge and Center %s") : _("Merging %s"),
                                  cmd_range_list_to_string_utility(sheet, selection).c_str());
    return command_push_undo(wbc, std::move(cmd));
}
