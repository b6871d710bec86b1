#include "core/command/cmd_analysis.h"

#include "core/command/object_changes.h"
#include "core/formula/recalc.h"
#include "core/formula/relocate.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/sheet.h"
#include "core/workbook/sheet_list.h"

namespace
{
struct CmdAnalysis_ToolFields {
    std::shared_ptr<AnalysisOutput> dao;
    std::shared_ptr<void> specs;
    AnalysisEngine engine = nullptr;
    // What stood in the output area of an existing sheet.
    OwnedRegion old_content;
    ColRowStateList col_info, row_info;
    ObjectChanges objects;
    bool has_run = false;

    bool run(AnalysisEngineStep step, std::string *text = nullptr) const
    {
        return engine(dao.get(), specs.get(), step, text);
    }
    ~CmdAnalysis_ToolFields() { run(ENGINE_STEP_CLEAN_UP); }
};
} // namespace

static bool cmd_analysis_tool_undo(QdlCommand *, WorkbookControl *);
static bool cmd_analysis_tool_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdAnalysis_Tool, cmd_analysis_tool_undo, cmd_analysis_tool_redo, nullptr)

static bool is_on_existing_sheet(const AnalysisOutput &dao)
{
    return dao.kind == DAO_RANGE || dao.kind == DAO_IN_PLACE;
}

static void save_area(CmdAnalysis_Tool *me, const Range &area)
{
    Sheet *sheet = me->dao->sheet;
    me->old_content.reset(cellregion_save(sheet, &area));
    me->col_info = colrow_get_states(sheet, true, area.start.col, area.end.col);
    me->row_info = colrow_get_states(sheet, false, area.start.row, area.end.row);
    me->objects.before = object_places(sheet);
}

static void restore_area(CmdAnalysis_Tool *me, WorkbookControl *wbc)
{
    Sheet *sheet = me->dao->sheet;
    const OwnedRegion saved = std::move(me->old_content);
    cellregion_restore(saved.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
    colrow_set_states(sheet, true, saved->base.col, me->col_info);
    colrow_set_states(sheet, false, saved->base.row, me->row_info);
    object_places_change(sheet, me->objects.after, me->objects.before);
}

// Later commands refer to what the first run put onto the sheet, so that comes back in place of what a redo has made.
static void settle_objects(CmdAnalysis_Tool *me)
{
    const ObjectPlaces made = object_places(me->dao->sheet);
    if (me->has_run)
        object_places_change(me->dao->sheet, made, me->objects.after);
    else
        me->objects.after = made;
    me->has_run = true;
}

// The tool's formulas need their results also where recalculation waits for the person.
static void output_changed(Sheet *sheet, WorkbookControl *wbc)
{
    workbook_recalc(sheet->workbook);
    update_after_action(sheet, wbc);
}

static bool write_output(CmdAnalysis_Tool *me, WorkbookControl *wbc)
{
    const AnalysisOutput &dao = *me->dao;
    const Range area = {{dao.start_col, dao.start_row}, {dao.start_col + dao.cols - 1, dao.start_row + dao.rows - 1}};
    if (me->run(ENGINE_STEP_DESCRIBE, &me->descriptor)) // now it can name the place
        return true;
    if (dao.kind != DAO_NEW_WORKBOOK && cmd_check_range_locked(dao.sheet, &area, wbc, me->descriptor.c_str()))
        return true;
    if (me->run(ENGINE_STEP_FINAL_CHECK))
        return true;
    if (is_on_existing_sheet(dao))
        save_area(me, area);
    if (me->run(ENGINE_STEP_FORMAT_OUTPUT))
        return true;
    const bool failed = me->run(ENGINE_STEP_COMPUTE);
    if (is_on_existing_sheet(dao))
        settle_objects(me);
    if (failed && dao.kind == DAO_RANGE) {
        g_warning("This is too late for failure! The target region has already been formatted!");
    } else if (failed) {
        if (dao.kind == DAO_IN_PLACE) // the input was there
            restore_area(me, wbc);
        return true;
    }
    dao_autofit_columns(&dao);
    output_changed(dao.sheet, wbc);
    return false;
}

static bool cmd_analysis_tool_redo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdAnalysis_Tool *>(cmd);
    AnalysisOutput &dao = *me->dao;
    dao.wbc = wbc; // the window of the last run may be closed
    dao.done = !me->run(ENGINE_STEP_PREPARE_OUTPUT) && !write_output(me, wbc);
    if (!dao.done && dao.kind == DAO_NEW_SHEET && dao.sheet) {
        Sheet *unfinished = std::exchange(dao.sheet, nullptr);
        sheet_deps_destroy(unfinished);
        workbook_sheet_detach(unfinished->workbook, unfinished, false);
    }
    return !dao.done || dao.kind == DAO_NEW_WORKBOOK;
}

static bool cmd_analysis_tool_undo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdAnalysis_Tool *>(cmd);
    if (me->dao->kind == DAO_NEW_SHEET)
        return !command_undo_sheet_delete(std::exchange(me->dao->sheet, nullptr));
    restore_area(me, wbc);
    output_changed(me->dao->sheet, wbc);
    return false;
}

bool cmd_analysis_tool(WorkbookControl *wbc, std::shared_ptr<AnalysisOutput> dao, std::shared_ptr<void> specs,
                       AnalysisEngine engine)
{
    g_return_val_if_fail(dao != nullptr, true);
    g_return_val_if_fail(specs != nullptr, true);
    g_return_val_if_fail(engine != nullptr, true);
    auto *me = CmdAnalysis_Tool_new();
    me->dao = std::move(dao);
    me->specs = std::move(specs);
    me->engine = engine;
    me->dao->wbc = wbc;
    if (me->run(ENGINE_STEP_SIZE_OUTPUT)) {
        g_object_unref(me);
        return true;
    }
    me->run(ENGINE_STEP_DESCRIBE, &me->descriptor);
    me->size = me->dao->cols * me->dao->rows / 2 + 1;
    return command_push_undo(wbc, me);
}
