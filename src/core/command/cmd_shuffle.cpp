/*
 * Runs a caller's shuffle of a range as an undoable command, after the checks and the question
 * that may stop it. Redo and undo call the same function, which switches between two arrangements,
 * so they have to alternate strictly.
 */
#include "core/command/cmd_shuffle.h"

#include "core/command/command.h"
#include "core/io/cmd_context.h"
#include "core/sheet/colrow_sizes.h"
#include "core/sheet/autofit.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/sheet.h"

#include <glib/gi18n-lib.h>

namespace
{
struct CmdDataShuffle : QdlCommand {
    std::function<void(WorkbookControl *)> shuffle; // a second time puts all back
    Range range;
    RangeSizes old_sizes;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

Outcome CmdDataShuffle::redo(WorkbookControl *wbc)
{
    // Taken anew in each run, before the cells move and the fitting changes sizes.
    old_sizes = range_sizes_save(sheet, range);
    shuffle(wbc);
    sheet_fit_moved(sheet, range);
    return Outcome::DONE;
}

Outcome CmdDataShuffle::undo(WorkbookControl *wbc)
{
    // The saved sizes are put back rather than fitted again, so they are those from before the
    // shuffle.
    shuffle(wbc);
    range_sizes_restore(sheet, old_sizes);
    return Outcome::DONE;
}

Outcome cmd_data_shuffle(WorkbookControl *wbc, std::function<void(WorkbookControl *)> shuffle, const Reordering &order)
{
    const auto &[sheet, range, top, to, is_by_cell] = order;
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    const char *descriptor = _("Shuffle Data");
    // Comes before the question, so that nobody is asked about a shuffle that is refused anyway.
    if (sheet_range_contains_region(sheet, &range, QDL_CMD_CONTEXT(wbc)))
        return Outcome::REFUSED;
    if (!may_reorder(wbc, order,
                     _("The formula in %s will read other values afterwards than it does now. Shuffle all the same?")))
        return Outcome::REFUSED;
    auto cmd = std::make_unique<CmdDataShuffle>();
    cmd->sheet = sheet;
    cmd->changed_cells = {{sheet, {range}, GUARD_LOCKED}};
    cmd->shuffle = std::move(shuffle);
    cmd->range = range;
    cmd->descriptor = descriptor;
    return command_push_undo(wbc, std::move(cmd));
}
