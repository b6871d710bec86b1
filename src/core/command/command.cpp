#include "core/command/command.h"

#include "core/formula/recalc.h"
#include "core/workbook/workbook.h"

GType qdl_command_get_type()
{
    static const GType type = object_class_register<QdlCommand, QdlCommandFields, QdlCommandClass>(
        "QdlCommand", G_TYPE_OBJECT, nullptr, nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}

void command_list_release(std::vector<QdlCommand *> &list)
{
    for (QdlCommand *cmd : list)
        g_object_unref(cmd);
    list.clear();
}

void update_after_action(Sheet *sheet, WorkbookControl *wbc)
{
    if (sheet)
        sheet_set_dirty(sheet, true);
    workbook_recalc(wb_control_workbook(wbc));
}

bool command_push_undo(WorkbookControl *wbc, QdlCommand *cmd)
{
    if (object_class<QdlCommandClass>(cmd)->redo(cmd, wbc)) {
        g_object_unref(cmd);
        return true;
    }
    update_after_action(cmd->sheet, wbc);
    Workbook *wb = wb_control_workbook(wbc);
    command_list_release(wb->redo_commands);
    wb->undo_commands.insert(wb->undo_commands.begin(), cmd);
    return false;
}

static void step(WorkbookControl *wbc, std::vector<QdlCommand *> &from, std::vector<QdlCommand *> &to,
                 bool (*QdlCommandClass::*operation)(QdlCommand *, WorkbookControl *))
{
    if (from.empty())
        return;
    QdlCommand *cmd = from.front();
    if ((object_class<QdlCommandClass>(cmd)->*operation)(cmd, wbc))
        return;
    from.erase(from.begin());
    to.insert(to.begin(), cmd);
    update_after_action(cmd->sheet, wbc);
}

void command_undo(WorkbookControl *wbc)
{
    Workbook *wb = wb_control_workbook(wbc);
    step(wbc, wb->undo_commands, wb->redo_commands, &QdlCommandClass::undo);
}

void command_redo(WorkbookControl *wbc)
{
    Workbook *wb = wb_control_workbook(wbc);
    step(wbc, wb->redo_commands, wb->undo_commands, &QdlCommandClass::redo);
}
