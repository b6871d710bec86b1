/*
 * Runs an analysis engine step by step as an undoable command. cmd_analysis_tool has the engine
 * check and size the output, asks the person where something could be lost, and pushes the
 * command; the first redo then prepares, formats and computes. After that the results are only
 * moved: on an existing sheet undo and redo exchange the output area with a saved region, and a
 * sheet made for the output is taken away and brought back whole. The engine's clean-up step comes
 * when the command is destroyed.
 */
#include "core/command/cmd_analysis.h"

#include "core/command/command.h"
#include "core/command/kept_weight.h"
#include "core/formula/recalc.h"
#include "core/formula/relocate.h"
#include "core/io/cmd_context.h"
#include "core/sheet/autofit.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/sheet.h"
#include "core/workbook/kept_sheets.h"
#include "core/workbook/sheet_list.h"

#include <glib/gi18n-lib.h>

namespace
{
// `other_content` and `objects` serve output on an existing sheet, `made` serves output on a new
// one.
struct CmdAnalysis_Tool : QdlCommand {
    std::shared_ptr<AnalysisOutput> dao;
    std::shared_ptr<void> specs;
    AnalysisEngine engine = nullptr;
    // What an existing sheet doesn't show now: what stood in the output area, and after an undo the results. The input may look
    // different at a redo, as after a filter, and later commands know what the first run has made.
    OwnedRegion other_content;
    ObjectChanges objects;
    bool is_undone = false;
    KeptSheets made; // the output's own sheet

    Outcome run(AnalysisEngineStep step, std::string *text = nullptr) const
    {
        return engine(dao.get(), specs.get(), step, text);
    }
    // This runs also for a command that was refused before it was pushed, so the engine gets its
    // clean-up after a failure too. `engine` is called without a test and must be set by then.
    ~CmdAnalysis_Tool() { (void)run(ENGINE_STEP_CLEAN_UP); }

    size_t kept() const override { return kept_weight(other_content, objects); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;

    void exchange_area(WorkbookControl *wbc);
    Outcome write_output(WorkbookControl *wbc);
};
} // namespace

static bool is_on_existing_sheet(const AnalysisOutput &dao)
{
    return dao.kind == DAO_RANGE || dao.kind == DAO_IN_PLACE;
}

static Range area_of(const AnalysisOutput &output)
{
    // The end is inclusive: 3 columns from column 2 on end at column 4.
    return {{output.start_col, output.start_row},
            {output.start_col + output.cols - 1, output.start_row + output.rows - 1}};
}

void CmdAnalysis_Tool::exchange_area(WorkbookControl *wbc)
{
    const Range area = area_of(*dao);
    // What stands there now is saved before the other content is written over it, and then takes
    // its place. So each call reverses the one before: the first brings the old cells back and
    // keeps the results, the second does the opposite.
    const OwnedRegion saved = std::exchange(other_content, OwnedRegion(cellregion_save(dao->sheet, &area)));
    (void)cellregion_restore(saved.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
    is_undone = !is_undone;
    // The flag has just been flipped, so it tells the new state: after an undo the objects go from
    // `after` to `before`.
    object_places_change(dao->sheet, is_undone ? objects.after : objects.before,
                         is_undone ? objects.before : objects.after);
}

// The tool's formulas need their results also where recalculation waits for the person.
static void output_changed(Sheet *sheet, WorkbookControl *wbc)
{
    workbook_recalc(sheet->workbook);
    update_after_action(sheet, wbc);
}

Outcome CmdAnalysis_Tool::write_output(WorkbookControl *wbc)
{
    const AnalysisOutput &output = *dao;
    const Range area = area_of(output);
    if (refused(run(ENGINE_STEP_DESCRIBE, &descriptor))) // now it can name the place
        return Outcome::REFUSED;
    if (output.kind != DAO_NEW_WORKBOOK && cmd_check_range_locked(output.sheet, &area, wbc))
        return Outcome::REFUSED;
    if (refused(run(ENGINE_STEP_FINAL_CHECK)))
        return Outcome::REFUSED;
    // This must come before the next step, which clears the area.
    if (is_on_existing_sheet(output)) {
        other_content.reset(cellregion_save(output.sheet, &area));
        objects.before = object_places(output.sheet);
    }
    if (refused(run(ENGINE_STEP_FORMAT_OUTPUT)))
        return Outcome::REFUSED;
    const bool failed = refused(run(ENGINE_STEP_COMPUTE));
    // Taken also after a failure, since exchange_area below needs both records to put the objects
    // back.
    if (is_on_existing_sheet(output))
        objects.after = object_places(output.sheet);
    // With DAO_RANGE a failed computation still ends as DONE, so the command that holds the old
    // content can be undone.
    if (failed && output.kind == DAO_RANGE) {
        g_warning("This is too late for failure! The target region has already been formatted!");
    } else if (failed) {
        if (output.kind == DAO_IN_PLACE) // the input was there
            exchange_area(wbc);
        return Outcome::REFUSED;
    }
    dao_autofit_columns(&output);
    rows_height_update(output.sheet, &area, false);
    output_changed(output.sheet, wbc);
    return Outcome::DONE;
}

Outcome CmdAnalysis_Tool::redo(WorkbookControl *wbc)
{
    AnalysisOutput &output = *dao;
    output.wbc = wbc; // the window of the last run may be closed
    // Three ways part here: a sheet that undo took away comes back, an undone area is exchanged,
    // and otherwise the engine does its work for the first time.
    if (made.bring_back()) {
        output_changed(output.sheet, wbc);
        return Outcome::DONE;
    }
    if (is_undone) {
        const Range area = area_of(output);
        if (cmd_check_range_locked(output.sheet, &area, wbc))
            return Outcome::REFUSED;
        exchange_area(wbc);
        output_changed(output.sheet, wbc);
        return Outcome::DONE;
    }
    // A refused preparation ends this at once, and write_output isn't called.
    output.done = !refused(run(ENGINE_STEP_PREPARE_OUTPUT)) && !refused(write_output(wbc));
    if (!output.done && output.kind == DAO_NEW_SHEET && output.sheet) {
        // The caller shares this record and may use it for another run, so it must not go on
        // pointing to a sheet that is given up.
        Sheet *unfinished = std::exchange(output.sheet, nullptr);
        sheet_deps_destroy(unfinished);
        workbook_sheet_detach(unfinished->workbook, unfinished, false);
    } else if (output.done && output.kind == DAO_NEW_SHEET) {
        made.add(output.sheet);
    }
    return done_if(output.done && output.kind != DAO_NEW_WORKBOOK);
}

Outcome CmdAnalysis_Tool::undo(WorkbookControl *wbc)
{
    if (dao->kind == DAO_NEW_SHEET) {
        made.take_away();
        return Outcome::DONE;
    }
    exchange_area(wbc);
    output_changed(dao->sheet, wbc);
    return Outcome::DONE;
}

Outcome cmd_analysis_tool(WorkbookControl *wbc, std::shared_ptr<AnalysisOutput> dao, std::shared_ptr<void> specs,
                          AnalysisEngine engine)
{
    g_return_val_if_fail(dao != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(specs != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(engine != nullptr, Outcome::REFUSED);
    auto cmd = std::make_unique<CmdAnalysis_Tool>();
    cmd->dao = std::move(dao);
    cmd->specs = std::move(specs);
    cmd->engine = engine;
    AnalysisOutput &output = *cmd->dao;
    output.wbc = wbc;
    // Taken before the engine fits the size: with one chosen cell and results of 3 columns and 10
    // rows, `chosen` stays one cell while `area` becomes 3 by 10.
    const Range chosen = area_of(output);
    if (refused(cmd->run(ENGINE_STEP_SIZE_OUTPUT)))
        return Outcome::REFUSED;
    const Range area = area_of(output);
    // The chosen cell itself doesn't count, whatever it holds.
    const auto is_in_the_way = [&](const Cell *cell) { return !cell_is_empty(cell) && !(cell->pos == chosen.start); };
    if (output.kind == DAO_RANGE && output.ask) {
        if (output.lacks_room && !output.ask(_("The results need more cells than you chose.  Leave out what doesn't "
                                               "fit?  One cell gives room for all.")))
            return Outcome::REFUSED;
        // Asked only where a single cell was chosen; a larger choice already names the cells that
        // are replaced.
        if (range_is_singleton(&chosen) && sheet_find_record(output.sheet, area, is_in_the_way) &&
            !output.ask(_("The results need more cells than the one you chose, and there is something in them.  "
                          "Replace it?")))
            return Outcome::REFUSED;
    }
    output.ask = nullptr; // who answers may be gone at a redo
    cmd->brings_styles = true;
    if (is_on_existing_sheet(output) && !output.passes_over_hidden) // results don't go around hidden rows
        cmd->changed_cells = {{output.sheet, {area}, GUARD_LOCKED, FILTERED_REFUSED}};
    (void)cmd->run(ENGINE_STEP_DESCRIBE, &cmd->descriptor);
    // Half the cells and one more, so that a small output still weighs something: 4 columns by 10
    // rows give 21, a single cell gives 1. It is read through `cmd`, as the parameter `dao` was
    // moved from.
    cmd->size = cmd->dao->cols * cmd->dao->rows / 2 + 1;
    return command_push_undo(wbc, std::move(cmd));
}
