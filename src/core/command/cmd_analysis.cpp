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

namespace
{
struct CmdAnalysis_Tool : QdlCommand {
    std::shared_ptr<AnalysisOutput> dao;
    std::shared_ptr<void> specs;
    AnalysisEngine engine = nullptr;
    // What stood in the output area of an existing sheet.
    OwnedRegion old_content;
    ColRowStateList col_info, row_info;
    ObjectChanges objects;
    bool has_run = false;
    KeptSheets made; // the output's own sheet

    Outcome run(AnalysisEngineStep step, std::string *text = nullptr) const
    {
        return engine(dao.get(), specs.get(), step, text);
    }
    ~CmdAnalysis_Tool() { (void)run(ENGINE_STEP_CLEAN_UP); }

    size_t kept() const override { return kept_weight(old_content, col_info, row_info, objects); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;

    void save_area(const Range &area);
    void restore_area(WorkbookControl *wbc);
    void settle_objects();
    Outcome write_output(WorkbookControl *wbc);
};
} // namespace

static bool is_on_existing_sheet(const AnalysisOutput &dao)
{
    return dao.kind == DAO_RANGE || dao.kind == DAO_IN_PLACE;
}

void CmdAnalysis_Tool::save_area(const Range &area)
{
    Sheet *sheet = dao->sheet;
    old_content.reset(cellregion_save(sheet, &area));
    col_info = colrow_get_states(sheet, true, area.start.col, area.end.col);
    row_info = colrow_get_states(sheet, false, area.start.row, area.end.row);
    objects.before = object_places(sheet);
}

void CmdAnalysis_Tool::restore_area(WorkbookControl *wbc)
{
    Sheet *sheet = dao->sheet;
    const OwnedRegion saved = std::move(old_content);
    (void)cellregion_restore(saved.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
    colrow_set_states(sheet, true, saved->base.col, col_info);
    colrow_set_states(sheet, false, saved->base.row, row_info);
    object_places_change(sheet, objects.after, objects.before);
}

// Later commands refer to what the first run put onto the sheet, so that comes back in place of what a redo has made.
void CmdAnalysis_Tool::settle_objects()
{
    const ObjectPlaces made = object_places(dao->sheet);
    if (has_run)
        object_places_change(dao->sheet, made, objects.after);
    else
        objects.after = made;
    has_run = true;
}

// The tool's formulas need their results also where recalculation waits for the person.
static void output_changed(Sheet *sheet, WorkbookControl *wbc)
{
    workbook_recalc(sheet->workbook);
    update_after_action(sheet, wbc);
}

static Range area_of(const AnalysisOutput &output)
{
    return {{output.start_col, output.start_row},
            {output.start_col + output.cols - 1, output.start_row + output.rows - 1}};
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
    if (is_on_existing_sheet(output))
        save_area(area);
    if (refused(run(ENGINE_STEP_FORMAT_OUTPUT)))
        return Outcome::REFUSED;
    const bool failed = refused(run(ENGINE_STEP_COMPUTE));
    if (is_on_existing_sheet(output))
        settle_objects();
    if (failed && output.kind == DAO_RANGE) {
        g_warning("This is too late for failure! The target region has already been formatted!");
    } else if (failed) {
        if (output.kind == DAO_IN_PLACE) // the input was there
            restore_area(wbc);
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
    if (made.bring_back()) {
        output_changed(output.sheet, wbc);
        return Outcome::DONE;
    }
    output.done = !refused(run(ENGINE_STEP_PREPARE_OUTPUT)) && !refused(write_output(wbc));
    if (!output.done && output.kind == DAO_NEW_SHEET && output.sheet) {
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
    restore_area(wbc);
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
    const Range chosen = area_of(output);
    if (refused(cmd->run(ENGINE_STEP_SIZE_OUTPUT)))
        return Outcome::REFUSED;
    const Range area = area_of(output);
    const auto is_in_the_way = [&](const Cell *cell) { return !cell_is_empty(cell) && !(cell->pos == chosen.start); };
    if (output.kind == DAO_RANGE && range_is_singleton(&chosen) && output.may_replace &&
        sheet_find_record(output.sheet, area, is_in_the_way) && !output.may_replace())
        return Outcome::REFUSED;
    output.may_replace = nullptr;                                   // who answers may be gone at a redo
    if (is_on_existing_sheet(output) && !output.passes_over_hidden) // results don't go around hidden rows
        cmd->changed_cells = {{output.sheet, {area}, GUARD_LOCKED, FILTERED_REFUSED}};
    (void)cmd->run(ENGINE_STEP_DESCRIBE, &cmd->descriptor);
    cmd->size = cmd->dao->cols * cmd->dao->rows / 2 + 1;
    return command_push_undo(wbc, std::move(cmd));
}
