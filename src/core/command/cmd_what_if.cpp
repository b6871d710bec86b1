/*
 * Builds the undoable commands for tabulating, goal seek, scenarios and solver results, and hands
 * them to command_push_undo, which runs their redo at once. Goal seek, the solver and the scenario
 * manager have changed cells before they come here, so the first redo writes the new contents once
 * more, and undo needs what the caller saved beforehand. Results are kept as sheets, values or
 * cell regions, so that undo and redo needn't run the analysis again.
 */
#include "core/command/cmd_what_if.h"

#include "base/text.h"
#include "core/command/command.h"
#include "core/command/kept_weight.h"
#include "core/formula/recalc.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_sizes.h"
#include "core/sheet/autofit.h"
#include "core/sheet/paste_region.h"
#include "core/workbook/kept_sheets.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

// ---- Tabulating

namespace
{
struct CmdTabulate : QdlCommand {
    std::function<std::vector<int>(WorkbookControl *)> tabulate;
    KeptSheets made;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

Outcome CmdTabulate::redo(WorkbookControl *wbc)
{
    // The callback is run only when bring_back answers false; a redo that gets its kept sheets
    // back doesn't tabulate again.
    if (!made.bring_back())
        for (const int index : tabulate(wbc))
            made.add(workbook_sheet_by_index(wb_control_workbook(wbc), index));
    // No sheets means that tabulate failed; refusing keeps the command off the undo list.
    if (made.get().empty())
        return Outcome::REFUSED;
    update_after_action(made.get().back(), wbc); // which shows it
    return Outcome::DONE;
}

Outcome CmdTabulate::undo(WorkbookControl *wbc)
{
    made.take_away();
    return Outcome::DONE;
}

Outcome cmd_tabulate(WorkbookControl *wbc, std::function<std::vector<int>(WorkbookControl *)> tabulate)
{
    auto cmd = std::make_unique<CmdTabulate>();
    cmd->tabulate = std::move(tabulate);
    cmd->descriptor = _("Tabulating Dependencies");
    return command_push_undo(wbc, std::move(cmd));
}

// ---- Goal seek

// For what has changed cells already while its dialog was open: the titles don't tell yet that there is something to save.
static Outcome push_changed(WorkbookControl *wbc, std::unique_ptr<QdlCommand> cmd)
{
    const Outcome outcome = command_push_undo(wbc, std::move(cmd));
    // The titles are told after a refusal too, since the outcome isn't looked at first.
    workbook_each_control(wb_control_workbook(wbc), wb_control_update_title);
    return outcome;
}

namespace
{
struct CmdGoalSeek : QdlCommand {
    CellPos pos;
    OwnedValue old_value, new_value;
    RangeSizes old_sizes;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;

    void put_value(const OwnedValue &value) const;
};
} // namespace

void CmdGoalSeek::put_value(const OwnedValue &value) const
{
    // The cell gets a duplicate, because the command writes the same value again on a later undo
    // or redo.
    sheet_cell_set_value(sheet_cell_fetch(sheet, pos.col, pos.row), value_dup(value.get()));
    workbook_recalc(sheet->workbook);
}

Outcome CmdGoalSeek::redo(WorkbookControl *)
{
    const Range here = {pos, pos};
    // Saved anew on each redo, before the value and the autofit change anything; undo puts these
    // sizes back after the old value.
    old_sizes = range_sizes_save(sheet, here);
    put_value(new_value);
    sheet_autofit(sheet, &here);
    return Outcome::DONE;
}

Outcome CmdGoalSeek::undo(WorkbookControl *)
{
    put_value(old_value);
    range_sizes_restore(sheet, old_sizes);
    return Outcome::DONE;
}

Outcome cmd_goal_seek(WorkbookControl *wbc, const Cell *cell, Value *old_value, Value *new_value)
{
    // Both are owned before the checks, so a refusal frees them too.
    OwnedValue before(old_value), after(new_value);
    g_return_val_if_fail(cell != nullptr, Outcome::REFUSED);
    // With both null, undo and redo would write the same value.
    g_return_val_if_fail(before || after, Outcome::REFUSED);
    auto cmd = std::make_unique<CmdGoalSeek>();
    cmd->sheet = cell->base.sheet;
    cmd->pos = cell->pos;
    // If the cell holds 7 and just an old value of 3 is given, undo writes 3 and redo a duplicate
    // of 7.
    cmd->old_value = before ? std::move(before) : OwnedValue(value_dup(cell->value));
    cmd->new_value = after ? std::move(after) : OwnedValue(value_dup(cell->value));
    // One cell as a range of its own. It must not be locked, but FILTERED_INCLUDED lets the change
    // through where a filter hides it.
    cmd->changed_cells = {{cmd->sheet, {{cmd->pos, cmd->pos}}, GUARD_LOCKED, FILTERED_INCLUDED}};
    cmd->descriptor = text_printf(_("Goal Seek (%s)"), cmd_cell_pos_name_utility(cmd->sheet, &cmd->pos).c_str());
    return push_changed(wbc, std::move(cmd));
}

// ---- Scenarios

namespace
{
struct CmdScenarioAdd : QdlCommand {
    Owned<Scenario, scenario_free> scenario;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

Outcome CmdScenarioAdd::redo(WorkbookControl *)
{
    // The sheet gets a copy, so that undo can delete that one and the scenario kept here serves
    // the next redo.
    scenario_add(sheet, scenario_copy(scenario.get(), sheet));
    return Outcome::DONE;
}

Outcome CmdScenarioAdd::undo(WorkbookControl *)
{
    // The sheet's copy is found by its name, not by a pointer.
    scenario_delete(sheet->scenarios, scenario->name.c_str());
    return Outcome::DONE;
}

Outcome cmd_scenario_add(WorkbookControl *wbc, Scenario *scenario, Sheet *sheet)
{
    // Owned before the checks, so that a refusal frees it as well.
    Owned<Scenario, scenario_free> owned(scenario);
    g_return_val_if_fail(scenario != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdScenarioAdd>();
    cmd->sheet = sheet;
    cmd->scenario = std::move(owned);
    cmd->descriptor = _("Add scenario");
    return command_push_undo(wbc, std::move(cmd));
}

// ---- What the solver and the scenarios have put into cells

namespace
{
struct CmdReplaced : QdlCommand {
    std::vector<OwnedRegion> before, after; // of the same ranges, the newest change first

    // Both lists count towards the budget in kept_commands, so a large result pushes older
    // commands off sooner.
    size_t kept() const override { return kept_weight(before, after); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

static Outcome put_contents(const std::vector<OwnedRegion> &contents, WorkbookControl *wbc)
{
    // With the newest change first, the oldest contents are written last and win where ranges
    // overlap. A cell that went from 1 to 2 to 3 has the regions 2 and 1 in `before`, and ends at
    // 1.
    for (const OwnedRegion &region : contents)
        (void)cellregion_restore(region.get(), PASTE_CONTENT, QDL_CMD_CONTEXT(wbc));
    return Outcome::DONE;
}

Outcome CmdReplaced::redo(WorkbookControl *wbc)
{
    return put_contents(after, wbc);
}

Outcome CmdReplaced::undo(WorkbookControl *wbc)
{
    return put_contents(before, wbc);
}

static Outcome register_replaced(WorkbookControl *wbc, Sheet *sheet, const std::vector<OwnedRegion> &before,
                                 const char *descriptor)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    g_return_val_if_fail(!before.empty(), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdReplaced>();
    cmd->sheet = sheet;
    cmd->descriptor = descriptor;
    ChangedCells changed = {sheet, {}, GUARD_LOCKED, FILTERED_INCLUDED};
    for (const OwnedRegion &region : before) {
        // The end is inclusive: a base in column 2 with 3 columns ends in column 2 + 3 - 1 = 4.
        const Range range = {region->base, {region->base.col + region->cols - 1, region->base.row + region->rows - 1}};
        changed.ranges.push_back(range);
        // The command takes a reference of its own; the caller's list stays usable for putting the
        // cells back.
        cmd->before.emplace_back(cellregion_ref(region.get()));
        sheet_autofit(sheet, &range);
        // The sheet holds the new contents already, so what redo needs is read from it here.
        cmd->after.emplace_back(cellregion_save(sheet, &range));
    }
    cmd->changed_cells = {std::move(changed)};
    return push_changed(wbc, std::move(cmd));
}

Outcome cmd_solver(WorkbookControl *wbc, Sheet *sheet, const std::vector<OwnedRegion> &before)
{
    return register_replaced(wbc, sheet, before, _("Solver"));
}

Outcome cmd_scenario_mngr(WorkbookControl *wbc, Sheet *sheet, const std::vector<OwnedRegion> &before)
{
    return register_replaced(wbc, sheet, before, _("Scenario Show"));
}
