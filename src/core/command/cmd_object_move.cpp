/*
 * Changes the anchors of sheet objects, and takes newly made objects away and back. Each run puts
 * the kept anchor on the object and keeps the one it replaces, so undo is just another redo.
 * Objects and anchors belong together by index, which is why lists of different length are
 * refused.
 */
#include "core/command/cmd_object_move.h"

#include "core/command/command.h"
#include "core/command/object_changes.h"

#include <glib/gi18n-lib.h>

namespace
{
struct CmdObjectsMove : QdlCommand {
    std::vector<Ref<SheetObject>> objects;
    std::vector<SheetObjectAnchor> anchors; // the other place of each
    bool objects_created;                   // by what the command stands for: its undo takes them away
    bool first_time = true;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override { return redo(wbc); }
};
} // namespace

Outcome CmdObjectsMove::redo(WorkbookControl *)
{
    for (size_t i = 0; i < objects.size(); ++i) {
        SheetObject *so = objects[i].get();
        // New objects are already on the sheet in the first run. After that their presence tells
        // the direction: one that is on the sheet is taken off, one that is off goes back.
        if (objects_created && !first_time) {
            if (sheet_object_get_sheet(so))
                (void)sheet_object_clear_sheet(so);
            else
                (void)sheet_object_set_sheet(so, sheet);
        }
        // Copied before the other anchor goes in, or the place to return to would be lost.
        const SheetObjectAnchor here = *sheet_object_get_anchor(so);
        sheet_object_set_anchor(so, &anchors[i]);
        anchors[i] = here;
    }
    first_time = false;
    return Outcome::DONE;
}

Outcome cmd_objects_move(WorkbookControl *wbc, const std::vector<SheetObject *> &objects,
                         std::vector<SheetObjectAnchor> anchors, bool objects_created, const char *name)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), Outcome::REFUSED);
    g_return_val_if_fail(!objects.empty(), Outcome::REFUSED);
    g_return_val_if_fail(objects.size() == anchors.size(), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdObjectsMove>();
    cmd->sheet = sheet_object_get_sheet(objects.front());
    cmd->objects = objects_share(objects);
    cmd->anchors = std::move(anchors);
    cmd->objects_created = objects_created;
    cmd->descriptor = name;
    if (objects_created && objects.size() == 1) // several keep what they are to each other
        sheet_object_placed(objects.front());
    return command_push_undo(wbc, std::move(cmd));
}
