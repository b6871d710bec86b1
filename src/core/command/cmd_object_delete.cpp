/*
 * Takes sheet objects off their sheet and puts them back on undo. Each redo records the places of
 * the sheet's objects before and after the removal, and undo applies that difference backwards, so
 * it relies on the redo before it. The command holds a share in each object, which keeps it alive
 * while it is off the sheet.
 */
#include "core/command/cmd_object_delete.h"

#include "core/command/command.h"
#include "core/command/kept_weight.h"

#include <glib/gi18n-lib.h>

namespace
{
struct CmdObjectsDelete : QdlCommand {
    std::vector<Ref<SheetObject>> objects;
    ObjectChanges changes;

    size_t kept() const override { return kept_weight(changes); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

Outcome CmdObjectsDelete::redo(WorkbookControl *)
{
    changes.before = object_places(sheet);
    for (const Ref<SheetObject> &so : objects)
        (void)sheet_object_clear_sheet(so.get());
    changes.after = object_places(sheet);
    return Outcome::DONE;
}

Outcome CmdObjectsDelete::undo(WorkbookControl *)
{
    object_places_change(sheet, changes.after, changes.before);
    return Outcome::DONE;
}

Outcome cmd_objects_delete(WorkbookControl *wbc, const std::vector<SheetObject *> &objects, const char *name)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), Outcome::REFUSED);
    g_return_val_if_fail(!objects.empty(), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdObjectsDelete>();
    // The first object's sheet stands for all of them, so they must lie on one sheet.
    cmd->sheet = sheet_object_get_sheet(objects.front());
    cmd->objects = objects_share(objects);
    cmd->descriptor = name ? name : _("Delete Object");
    return command_push_undo(wbc, std::move(cmd));
}
