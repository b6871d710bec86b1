/*
 * Swaps the graph inside a sheet object as a step that can be undone. The command shares both
 * graphs and the object for as long as it lives, and redo and undo hand one graph or the other to
 * the function behind `cmd_so_graph_set`. That pointer starts out null, so it has to be set before
 * the first command is made.
 */
#include "core/command/cmd_chart.h"

#include "core/command/command.h"
#include "core/sheet/sheet_object.h"

#include <glib/gi18n-lib.h>

void (*cmd_so_graph_set)(SheetObject *so, GObject *graph);

namespace
{
struct CmdSOGraphConfig : QdlCommand {
    Ref<SheetObject> so;
    Ref<GObject> new_graph, old_graph;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

Outcome CmdSOGraphConfig::undo(WorkbookControl *)
{
    cmd_so_graph_set(so.get(), old_graph.get());
    return Outcome::DONE;
}

Outcome CmdSOGraphConfig::redo(WorkbookControl *)
{
    cmd_so_graph_set(so.get(), new_graph.get());
    return Outcome::DONE;
}

Outcome cmd_so_graph_config(WorkbookControl *wbc, SheetObject *so, GObject *new_graph, GObject *old_graph)
{
    g_return_val_if_fail(IS_WORKBOOK_CONTROL(wbc), Outcome::REFUSED);
    g_return_val_if_fail(IS_SHEET_OBJECT(so), Outcome::REFUSED);
    g_return_val_if_fail(new_graph != nullptr && old_graph != nullptr, Outcome::REFUSED);
    // redo and undo call through the pointer without looking at it again, so a null one has to be
    // turned away here.
    g_return_val_if_fail(cmd_so_graph_set != nullptr, Outcome::REFUSED);
    auto cmd = std::make_unique<CmdSOGraphConfig>();
    cmd->sheet = sheet_object_get_sheet(so);
    cmd->size = 10;
    cmd->so = Ref<SheetObject>::share(so);
    cmd->new_graph = Ref<GObject>::share(new_graph);
    cmd->old_graph = Ref<GObject>::share(old_graph);
    cmd->descriptor = _("Reconfigure Graph");
    return command_push_undo(wbc, std::move(cmd));
}
