/*
 * Keeps the undo and redo lists of workbooks in step and shows them in their windows. A command
 * that changes two workbooks is one shared object in the lists of both, so forgetting it in one
 * list means finding it in the other and dropping, replacing or leaving it there. Lists run from
 * the newest command to the oldest, and positions here are counted from the newest.
 */
#include "core/workbook/undo_list.h"

#include "core/workbook/kept_sheets.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_control.h"

#include <algorithm>

// The earlier value is restored at the end, so these can be nested: an inner one puts back true,
// and the outermost what was there before. The reference keeps the workbook alive until then.
UndoableChange::UndoableChange(Workbook *wb)
    : wb(static_cast<Workbook *>(g_object_ref(wb))), was_undoable(std::exchange(wb->can_undo_changes, true))
{
}

UndoableChange::~UndoableChange()
{
    wb->can_undo_changes = was_undoable;
    g_object_unref(wb);
}

// A redo may bring it back.
static bool has_workbook(const Sheet *sheet)
{
    return IS_SHEET(sheet) || sheet_is_away(sheet);
}

Sheet *command_sheet_in(const QdlCommand *cmd, const Workbook *wb)
{
    const bool is_other = has_workbook(cmd->other_sheet) && cmd->other_sheet->workbook == wb;
    return is_other ? cmd->other_sheet : cmd->sheet;
}

// Works from either side: for a command on sheets of A and B it gives B when asked for A, and A
// when asked for B.
Workbook *command_other_workbook(const QdlCommand *cmd, const Workbook *wb)
{
    if (!has_workbook(cmd->other_sheet) || !has_workbook(cmd->sheet))
        return nullptr;
    Workbook *other = cmd->other_sheet->workbook;
    return other == wb ? cmd->sheet->workbook : other;
}

void workbook_forget_commands(Workbook *wb, bool is_undo, size_t kept)
{
    CommandList &list = is_undo ? wb->undo_commands : wb->redo_commands;
    // The size is read anew each round, since the recursion below can come back and shorten this
    // list, too.
    while (list.size() > kept) {
        const std::shared_ptr<QdlCommand> cmd = std::move(list.back());
        list.pop_back();
        Workbook *other = command_other_workbook(cmd.get(), wb);
        // If the command's own sheet is in the other workbook, that one keeps the command whole
        // and can still undo it.
        if (!other || (is_undo && cmd->sheet->workbook != wb))
            continue;
        CommandList &theirs = is_undo ? other->undo_commands : other->redo_commands;
        const auto place = std::ranges::find(theirs, cmd);
        if (place == theirs.end())
            continue;
        // As the newest comes first, the index is also the number of commands newer than this one.
        const int newer = int(place - theirs.begin());
        if (!is_undo) {
            // The command has already left this list, so the nested call doesn't find it here
            // again and the recursion ends.
            workbook_forget_commands(other, false, newer); // what followed it would be redone on other cells
        } else {
            if (std::shared_ptr<QdlCommand> rest = cmd->part_of_other_workbook()) {
                std::ranges::copy_if(cmd->filter_neighbours, std::back_inserter(rest->filter_neighbours),
                                     [&](const QdlFilterNeighbour &filter) {
                                         return IS_SHEET(filter.sheet) && filter.sheet->workbook == other;
                                     });
                rest->filters_differ = cmd->filters_differ;
                *place = std::move(rest);
            } else {
                theirs.erase(place);
            }
            // With two newer commands this one is the third to be undone. If the saved state lies
            // three or more steps back, the way there leads through this place, where the full
            // command no longer stands, so the count is dropped.
            if (other->steps_from_saved > newer)
                other->steps_from_saved.reset();
        }
        workbook_each_control(other, command_setup_combos);
    }
}

void workbook_note_filter(const Workbook *wb)
{
    for (const CommandList *list : {&wb->undo_commands, &wb->redo_commands})
        for (const std::shared_ptr<QdlCommand> &cmd : *list)
            cmd->filters_differ = true;
}

static const char *label_of(const CommandList &list)
{
    return list.empty() ? nullptr : list.front()->descriptor.c_str();
}

void command_show_labels(const Workbook *wb, WorkbookControl *wbc)
{
    wb_control_undo_redo_labels(wbc, label_of(wb->undo_commands), label_of(wb->redo_commands));
}

void command_setup_combos(WorkbookControl *wbc)
{
    Workbook *wb = wb_control_workbook(wbc);
    g_return_if_fail(wb != nullptr);
    for (const bool is_undo : {true, false}) {
        const CommandList &list = is_undo ? wb->undo_commands : wb->redo_commands;
        wb_control_undo_redo_truncate(wbc, 0, is_undo);
        // Pushed from the oldest to the newest, so that the newest comes last.
        for (size_t i = list.size(); i-- > 0;)
            wb_control_undo_redo_push(wbc, is_undo, list[i]->descriptor.c_str(), list[i].get());
    }
    command_show_labels(wb, wbc);
}

int workbook_find_command(Workbook *wb, bool is_undo, const QdlCommand *cmd)
{
    g_return_val_if_fail(IS_WORKBOOK(wb), 0);
    const CommandList &commands = is_undo ? wb->undo_commands : wb->redo_commands;
    // Compares the raw pointer within each shared one. The newest command gives 1, which leaves 0
    // free for not found.
    const auto found = std::ranges::find(commands, cmd, &std::shared_ptr<QdlCommand>::get);
    if (found != commands.end())
        return int(found - commands.begin()) + 1;
    g_warning("%s command : %p not found", is_undo ? "undo" : "redo", static_cast<const void *>(cmd));
    return 0;
}
