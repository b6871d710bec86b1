/*
 * Changes the outline levels of selected columns or rows, and turns clicks on outline buttons into
 * hiding and showing. Grouping goes through CmdGroup, which cmd_selection_group builds once it has
 * checked the selection and, for ungrouping, perhaps narrowed it. The two outline functions leave
 * the levels alone: they work out what to hide or show and hand the lists to cmd_colrow_hide,
 * whose command can be undone.
 */
#include "core/command/cmd_group.h"

#include "base/text.h"
#include "core/command/cmd_hide.h"
#include "core/command/colrow_changes.h"
#include "core/command/command.h"
#include "core/command/kept_weight.h"
#include "core/io/cmd_context.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet.h"
#include "core/value/cell_name.h"
#include "core/workbook/selection.h"

#include <glib/gi18n-lib.h>

namespace
{
struct CmdGroup : QdlCommand {
    Range range;
    bool is_cols, group;
    ColRowStateList old_states; // a new group may have grown together with its neighbour

    size_t kept() const override { return kept_weight(old_states); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void repeat(WorkbookControl *wbc) const override;
};
} // namespace

Outcome CmdGroup::redo(WorkbookControl *)
{
    const auto &[first, last] = colrows_of(range, is_cols);
    // Read anew on each run and before the change, so that undo returns to what stood just before
    // this run.
    old_states = colrow_get_states(sheet, is_cols, first, last);
    return done_if(sheet_colrow_group_ungroup(sheet, &range, is_cols, group));
}

Outcome CmdGroup::undo(WorkbookControl *)
{
    // The opposite call alone can't part a group from a neighbour with which it has merged. The
    // saved states have the last word, so they must be set after it.
    sheet_colrow_group_ungroup(sheet, &range, is_cols, !group);
    colrow_set_states(sheet, is_cols, colrows_of(range, is_cols).first, old_states);
    return Outcome::DONE;
}

// Works on what is selected now, not on the saved range; only the direction is taken over.
void CmdGroup::repeat(WorkbookControl *wbc) const
{
    (void)cmd_selection_group(wbc, is_cols, group);
}

// Takes away the column or row that has the group's symbol: a person selects it with the group.
static void leave_out_symbol(const Sheet *sheet, bool is_cols, Range &r)
{
    // A single column or row stays, or the range would end before it starts. Columns 1 to 4 become
    // 1 to 3 with symbols on the right, else 2 to 4.
    if (is_cols && r.start.col != r.end.col)
        sheet->outline_symbols_right ? --r.end.col : ++r.start.col;
    else if (!is_cols && r.start.row != r.end.row)
        sheet->outline_symbols_below ? --r.end.row : ++r.start.row;
}

Outcome cmd_selection_group(WorkbookControl *wbc, bool is_cols, bool group)
{
    g_return_val_if_fail(wbc != nullptr, Outcome::REFUSED);
    SheetView *sv = wb_control_cur_sheet_view(wbc);
    Sheet *sheet = sv_sheet(sv);
    Range r = *selection_first_range(sv, nullptr, nullptr);
    // Grouping needs true here, ungrouping false. When the answer fits the request, the range is
    // used as it was selected.
    if (sheet_colrow_can_group(sheet, &r, is_cols) != group) {
        if (group) {
            qdl_cmd_context_error_system(QDL_CMD_CONTEXT(wbc), is_cols ? _("Those columns are already grouped")
                                                                       : _("Those rows are already grouped"));
            return Outcome::REFUSED;
        }
        // The symbol's column or row lies beside the group and can spoil the first test, so a
        // second one is made without it. If that succeeds, the command keeps the narrower range.
        leave_out_symbol(sheet, is_cols, r);
        if (sheet_colrow_can_group(sheet, &r, is_cols)) {
            qdl_cmd_context_error_system(QDL_CMD_CONTEXT(wbc),
                                         is_cols ? _("Those columns are not grouped, you can't ungroup them")
                                                 : _("Those rows are not grouped, you can't ungroup them"));
            return Outcome::REFUSED;
        }
    }
    auto cmd = std::make_unique<CmdGroup>();
    cmd->sheet = sheet;
    cmd->range = r;
    cmd->is_cols = is_cols;
    cmd->group = group;
    // Rows count from 0 in the range but from 1 for people: 2 to 4 is shown as 3:5.
    cmd->descriptor =
        is_cols
            ? text_printf(group ? _("Group columns %s") : _("Ungroup columns %s"), cols_name(r.start.col, r.end.col))
            : text_printf(group ? _("Group rows %d:%d") : _("Ungroup rows %d:%d"), r.start.row + 1, r.end.row + 1);
    return command_push_undo(wbc, std::move(cmd));
}

static bool has_symbols_at_end(const Sheet *sheet, bool is_cols)
{
    return is_cols ? sheet->outline_symbols_right : sheet->outline_symbols_below;
}

// Compares outline levels, starting beside `index` on the side where the group must lie. With
// levels 0 1 1 0 and symbols at the end, index 3 looks back and gives 2; with symbols at the
// start, index 0 looks ahead and gives 1.
int group_with_button_at(const Sheet *sheet, bool is_cols, int index)
{
    const int level = int(sheet_colrow_get_info(sheet, index, is_cols)->outline_level);
    const int step = has_symbols_at_end(sheet, is_cols) ? -1 : 1;
    for (int i = index + step; i >= 0 && i < colrow_count(is_cols); i += step) {
        const int other = int(sheet_colrow_get_info(sheet, i, is_cols)->outline_level);
        if (other > level)
            return i;
        // The search goes on only past a filtered row of the same level, since a row that is seen
        // would have the button itself. For columns the direct neighbour decides.
        if (other < level || is_cols || !sheet_row_is_filtered(sheet, i))
            break;
    }
    return -1;
}

Outcome cmd_selection_outline_change(WorkbookControl *wbc, bool is_cols, int index, int depth)
{
    Sheet *sheet = wb_control_cur_sheet(wbc);
    const ColRowInfo *info = sheet_colrow_get_info(sheet, index, is_cols);
    const int level = int(info->outline_level);
    depth = std::min(depth, level);

    int first = -1, last = -1;
    // Stays false for a click inside a group, which can therefore only collapse it.
    bool visible = false;
    if (const int end = depth == level ? group_with_button_at(sheet, is_cols, index) : -1; end >= 0) {
        const bool before = has_symbols_at_end(sheet, is_cols);
        // `end` is the edge next to the button, so the other edge is searched for in the direction
        // away from it. The group's own level is one above that of the button.
        const int bound = colrow_find_outline_bound(sheet, is_cols, end, level + 1, !before);
        first = std::min(end, bound);
        last = std::max(end, bound);
        // The mark is read directly beside the group, which needn't be `index` when a filter hides
        // rows between them. For a group from 2 to 4 with symbols at the end, that is 5.
        visible = sheet_colrow_get_info(sheet, before ? last + 1 : first - 1, is_cols)->is_collapsed;
    } else if (level > 0) {
        // Depth counts from 0, but the group it names begins at the next level. At level 2, depth
        // 0 means the outer group with level 1, depth 1 the inner one; depth 2 stays and means the
        // inner one, too.
        if (depth < level)
            ++depth;
        first = colrow_find_outline_bound(sheet, is_cols, index, depth, false);
        last = colrow_find_outline_bound(sheet, is_cols, index, depth, true);
    }
    if (first < 0 || last < 0)
        return Outcome::REFUSED;
    const ColRowVisList list = colrow_get_outline_toggle(sheet, is_cols, visible, first, last);
    const char *descriptor = is_cols ? (visible ? _("Expand columns") : _("Collapse columns"))
                                     : (visible ? _("Expand rows") : _("Collapse rows"));
    return cmd_colrow_hide(wbc, sheet, is_cols, visible ? ColRowVisList() : list, visible ? list : ColRowVisList(),
                           descriptor);
}

Outcome cmd_global_outline_change(WorkbookControl *wbc, bool is_cols, int depth)
{
    Sheet *sheet = wb_control_cur_sheet(wbc);
    ColRowVisList show, hide;
    colrow_get_global_outline(sheet, is_cols, depth, &show, &hide);
    // Nothing would change, so no empty step gets among those that can be undone.
    if (show.empty() && hide.empty())
        return Outcome::REFUSED;
    return cmd_colrow_hide(wbc, sheet, is_cols, std::move(hide), std::move(show),
                           text_printf(is_cols ? _("Show column outline %d") : _("Show row outline %d"), depth));
}
