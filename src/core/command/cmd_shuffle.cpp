#include "core/command/cmd_shuffle.h"

#include "core/io/cmd_context.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/sheet.h"

#include <glib/gi18n-lib.h>

namespace
{
struct CmdDataShuffle : QdlCommand {
    std::function<void(WorkbookControl *)> shuffle;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override { return redo(wbc); }
};
} // namespace

Outcome CmdDataShuffle::redo(WorkbookControl *wbc)
{
    shuffle(wbc);
    return Outcome::DONE;
}

Outcome cmd_data_shuffle(WorkbookControl *wbc, std::function<void(WorkbookControl *)> shuffle, Sheet *sheet,
                         const Range &range)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    const char *descriptor = _("Shuffle Data");
    if (sheet_range_contains_region(sheet, &range, QDL_CMD_CONTEXT(wbc), descriptor))
        return Outcome::REFUSED;
    auto cmd = std::make_unique<CmdDataShuffle>();
    cmd->sheet = sheet;
    cmd->changed_cells = {{sheet, {range}, GUARD_LOCKED}};
    cmd->shuffle = std::move(shuffle);
    cmd->descriptor = descriptor;
    return command_push_undo(wbc, std::move(cmd));
}
