#include "core/command/cmd_sort.h"

#include "base/text.h"
#include "core/io/cmd_context.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/sheet.h"

#include <glib/gi18n-lib.h>

namespace
{
struct CmdSort : QdlCommand {
    SortData data;
    SortPermutation perm, inv; // what the first run did, and its inverse

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

Outcome CmdSort::redo(WorkbookControl *)
{
    if (!perm.empty()) {
        sort_position(&data, perm);
        return Outcome::DONE;
    }
    perm = sort_contents(&data);
    size += 2 * sort_data_length(&data);
    return Outcome::DONE;
}

Outcome CmdSort::undo(WorkbookControl *)
{
    if (inv.empty())
        inv = sort_permute_invert(perm);
    sort_position(&data, inv);
    return Outcome::DONE;
}

Outcome cmd_sort(WorkbookControl *wbc, SortData data)
{
    g_return_val_if_fail(IS_SHEET(data.sheet), Outcome::REFUSED);
    const std::string descriptor = text_printf(_("Sorting %s"), range_name(&data.range));
    if (sheet_range_contains_region(data.sheet, &data.range, QDL_CMD_CONTEXT(wbc), descriptor.c_str()))
        return Outcome::REFUSED;
    auto cmd = std::make_unique<CmdSort>();
    cmd->sheet = data.sheet;
    cmd->title = _("Sorting");
    cmd->changed_cells = {{data.sheet, {data.range}, GUARD_LOCKED}};
    cmd->data = std::move(data);
    cmd->descriptor = descriptor;
    return command_push_undo(wbc, std::move(cmd));
}
