/*
 * Runs commands and keeps the undo and redo lists of workbooks. command_push_undo finds the cells
 * that a filter leaves, checks what must not change, runs the command, updates the sheets and
 * lists the command if it succeeded; undo and redo go through step, which moves it to the other
 * list. Both rely on run, which saves links, filter neighbours and the count of past moves before
 * anything changes. A command on two workbooks is one shared object in the lists of both. The rest
 * words descriptors and refusals.
 */
#include "core/command/command.h"

#include "base/text.h"
#include "core/formula/past_moves.h"
#include "core/formula/recalc.h"
#include "core/formula/relocate.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/prefs/prefs.h"
#include "core/sheet/filter.h"
#include "core/sheet/followed_range.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet_update.h"
#include "core/style/sheet_style.h"
#include "core/style/style.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// How many of the newest commands the preferences allow: ten kept cells weigh as much as a typed entry. The newest always has
// room, and after a command of size S there is at least S / 10 left.
//
// A kept cell takes 140 bytes, and 250 with a formula or a text of its own; on the palmtop about half of that.
static size_t kept_commands(const CommandList &list)
{
    int64_t budget = qdl_app_prefs->undo_size;
    size_t i = 0;
    for (; i < list.size(); ++i) {
        const QdlCommand &cmd = *list[i];
        // Kept cells and links count a tenth each, rounded down together: size 1 with 25 cells and
        // 10 links makes 1 + 35 / 10 = 4.
        int64_t size = cmd.size + int64_t(cmd.kept() + (cmd.links ? cmd.links->size() : 0)) / 10;
        if (size < 1) {
            g_warning("Faulty undo_size_func, please report.");
            size = 1;
        }
        // The limit on the number holds for the newest command too: with undo_maxnum 0 none is
        // kept. The budget spares the newest.
        if (int(i) >= qdl_app_prefs->undo_maxnum || (size > budget && i > 0))
            break;
        // With a budget of 100, a newest command of 30 leaves 70, and an older one of 200 no
        // longer fits. A newest one of 200 leaves max(-100, 20) = 20, so one of 15 after it still
        // does.
        budget = std::max(budget - size, size / 10);
    }
    return i;
}

static void forget_redo(Workbook *wb)
{
    if (!wb->redo_commands.empty()) {
        workbook_forget_commands(wb, false);
        workbooks_recalc(); // sheets may have gone with them, which others read
    }
    // A negative count means that the saved state lies ahead among the commands to redo: saving
    // and then undoing twice gives -2. Without those commands no step leads there any more.
    if (wb->steps_from_saved < 0)
        wb->steps_from_saved.reset();
}

static void enter(Workbook *wb, const std::shared_ptr<QdlCommand> &cmd)
{
    // Has to come before the count goes up: from -1 it would reach 0 and pass for the saved state.
    forget_redo(wb);
    if (wb->steps_from_saved)
        ++*wb->steps_from_saved;

    CommandList &list = wb->undo_commands;
    list.insert(list.begin(), cmd);
    const size_t kept = kept_commands(list);
    const bool was_cut = kept < list.size();
    workbook_forget_commands(wb, true, kept);

    // The windows' lists follow the workbook's. Even if the cut has taken the new command off
    // again, the caller's pointer still holds it, so its descriptor can be read.
    workbook_each_control(wb, [&](WorkbookControl *control) {
        wb_control_undo_redo_push(control, true, cmd->descriptor.c_str(), cmd.get());
        if (was_cut)
            wb_control_undo_redo_truncate(control, int(kept), true);
        wb_control_undo_redo_truncate(control, 0, false);
        command_show_labels(wb, control);
    });
}

void command_register_undo(WorkbookControl *wbc, std::shared_ptr<QdlCommand> cmd)
{
    Workbook *wb = wb_control_workbook(wbc);
    g_return_if_fail(wb != nullptr);
    Workbook *other = command_other_workbook(cmd.get(), wb);
    // Both lists get the same object; step finds it in the other one by comparing pointers.
    if (other)
        enter(other, cmd);
    enter(wb, cmd);
}

// ---- Running

void update_after_action(Sheet *sheet, WorkbookControl *wbc)
{
    if (sheet)
        sheet_set_dirty(sheet, true);
    // Formulas are calculated before the sheets are updated, so that windows show the new values.
    workbooks_recalc();
    followed_ranges_tell();
    const Workbook *wb = wb_control_workbook(wbc);
    if (sheet) {
        g_return_if_fail(IS_SHEET(sheet));
        sheet_update(sheet);
    }
    workbook_each_control(wb, [&](WorkbookControl *control) {
        // Other windows stay where people left them.
        if (wb_control_view(control) == wb_control_view(wbc))
            wb_control_sheet_focus(control, sheet);
        // A window that shows another sheet has that one updated too, as its formulas may read
        // what has changed.
        if (Sheet *shown = wb_control_cur_sheet(control); shown && shown != sheet)
            sheet_update(shown);
    });
    // The selected cells may have got a name, or a named one may have moved there.
    workbook_each_view(wb, [](WorkbookView *wbv) { wb_view_selection_desc(wbv, true, nullptr); });
}

// Takes out what a filter hides.
static Outcome find_seen(QdlCommand *cmd, WorkbookControl *wbc)
{
    // Done once, when the command is first given. step doesn't ask again, so undo and redo keep to
    // the cells that were seen then, even if the filter has changed.
    for (ChangedCells &cells : cmd->changed_cells) {
        for (const auto &[start, end] : cells.ranges)
            cells.rows.push_back(cells.filtered == FILTERED_INCLUDED
                                     ? ColRowIndexList{{start.row, end.row}}
                                     : sheet_rows_seen(cells.sheet, start.row, end.row));
        // If a filter hides rows 4 to 6 of a range over rows 2 to 9, the pieces over 2 to 3 and 7
        // to 9 are left.
        cells.seen = cells.filtered == FILTERED_INCLUDED ? cells.ranges : sheet_ranges_seen(cells.sheet, cells.ranges);
        const char *refusal = nullptr;
        // FILTERED_REFUSED allows no hidden row at all; otherwise it is enough that something is
        // left. Cells without ranges pass, since nothing of them can be hidden.
        if (cells.filtered == FILTERED_REFUSED && cells.seen != cells.ranges)
            refusal = _("A filter hides rows here. Show them first.");
        else if (cells.seen.empty() && !cells.ranges.empty())
            refusal = _("A filter hides these cells. Show them first.");
        if (refusal) {
            qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc), refusal);
            return Outcome::REFUSED;
        }
    }
    return Outcome::DONE;
}

static bool splits_region(const ChangedCells &cells, QdlCmdContext *cc)
{
    const Range *moving = cells.moving ? &*cells.moving : nullptr;
    // is_refused comes here for a guard that shares any bit with GUARD_WHOLE. The check of regions
    // also needs a guard of at least that value and looks at the whole ranges; arrays are checked
    // on the seen pieces alone.
    return (cells.guard >= GUARD_WHOLE && std::ranges::any_of(cells.ranges,
                                                              [&](const Range &range) {
                                                                  return sheet_range_splits_region(cells.sheet, &range,
                                                                                                   moving, cc);
                                                              })) ||
           std::ranges::any_of(cells.seen, [&](const Range &range) { // an array formula may be partly hidden
               return sheet_range_splits_array(cells.sheet, &range, moving, cc);
           });
}

// Whether a command would change what it must not; the window has then been told.
static bool is_refused(const QdlCommand *cmd, WorkbookControl *wbc)
{
    // Cells may have been cut from a sheet that is gone.
    const auto any = [&](CellGuard guard, auto &&is_against) {
        return std::ranges::any_of(cmd->changed_cells, [&](const ChangedCells &cells) {
            return cells.guard & guard && IS_SHEET(cells.sheet) && is_against(cells);
        });
    };
    // The search ends at the first hit, so the window is told one reason and not several.
    return any(GUARD_WHOLE, [&](const ChangedCells &cells) { return splits_region(cells, QDL_CMD_CONTEXT(wbc)); }) ||
           any(GUARD_LOCKED, [&](const ChangedCells &cells) {
               // Just the seen pieces are asked about: a locked cell that the filter takes out
               // doesn't stop the command.
               return std::ranges::any_of(
                   cells.seen, [&](const Range &range) { return cmd_check_range_locked(cells.sheet, &range, wbc); });
           });
}

static KeptLinks links_among(const std::vector<ChangedCells> &changed)
{
    KeptLinks links;
    for (const ChangedCells &cells : changed)
        if (IS_SHEET(cells.sheet))
            for (const Range &range : cells.ranges)
                links.add_all(cells.sheet, range);
    return links;
}

// By the window that gives the command, or any of another workbook.
static bool is_view_protected(const Sheet *sheet, const WorkbookControl *wbc)
{
    const WorkbookView *own = wb_control_view(wbc);
    return own->wb == sheet->workbook ? own->is_protected
                                      : std::ranges::any_of(sheet->workbook->wb_views, &WorkbookView::is_protected);
}

static bool is_protected(const Sheet *sheet, const WorkbookControl *wbc)
{
    return sheet->is_protected || is_view_protected(sheet, wbc);
}

static void set_locked(const std::vector<GlobalRange> &cells, bool locked)
{
    for (const auto &[sheet, range] : cells)
        if (IS_SHEET(sheet)) {
            QdlStyle *style = mstyle_new();
            mstyle_set_content_locked(style, locked);
            sheet_apply_style(sheet, &range, style);
        }
}

// The guard has let it change cells that aren't locked, and no others.
static void keep_unlocked(QdlCommand *cmd, const WorkbookControl *wbc)
{
    // Styles that the command brought may lock cells that were open when is_refused looked. On a
    // protected sheet people could then no longer edit them, so such pieces are noted and unlocked
    // again.
    for (const ChangedCells &cells : cmd->changed_cells)
        if (cmd->brings_styles && cells.guard & GUARD_LOCKED && IS_SHEET(cells.sheet) && is_protected(cells.sheet, wbc))
            for (const Range &range : cells.seen)
                sheet_style_each_piece(cells.sheet, &range, [&](const QdlStyle *style, const Range &piece) {
                    Range part;
                    // The part within the range is what counts: of a piece over rows 1 to 4, a
                    // range over 3 to 5 adds 3 to 4.
                    if (mstyle_get_content_locked(style) && range_intersection(&part, &piece, &range))
                        cmd->unlocked.push_back({cells.sheet, part});
                });
    // Waits until the walks are over, so that no style changes under them.
    set_locked(cmd->unlocked, false);
}

// The command itself or its undo.
static Outcome run(QdlCommand *cmd, WorkbookControl *wbc, bool is_undo)
{
    const Workbook *wb = wb_control_workbook(wbc);
    // For a command on two workbooks, past moves are counted in the one that holds its sheet,
    // whichever window runs it.
    if (command_other_workbook(cmd, wb))
        wb = cmd->sheet->workbook;
    const size_t before = past_moves_count(wb);
    std::vector<QdlFilterNeighbour> neighbours = filter_neighbours_save(wb);
    // Asked anew against the workbook chosen above, so that the neighbours of both are saved.
    if (const Workbook *other = command_other_workbook(cmd, wb))
        std::ranges::copy(filter_neighbours_save(other), std::back_inserter(neighbours));
    // The present links are collected before the run; if it succeeds, they are what the opposite
    // step puts back.
    KeptLinks links = links_among(cmd->changed_cells);
    // Links kept from the last run don't follow cells while the command itself moves them. A
    // refusal lets them follow again; success restores them and then replaces them.
    if (cmd->links)
        cmd->links->stop_following();
    // Locks are set again first, so that the command meets the cells as it left them, without what
    // keep_unlocked did afterwards.
    set_locked(cmd->unlocked, true);
    if (!is_undo)
        cmd->shown = wb_control_cur_sheet(wbc);
    if (refused(is_undo ? cmd->undo(wbc) : cmd->redo(wbc))) {
        // A refused run must leave things as they were, so the cells are unlocked again and stay
        // noted for the next try.
        set_locked(cmd->unlocked, false);
        if (cmd->links)
            cmd->links->follow();
        past_moves_undo(wb, before, before); // what it has moved is back
        return Outcome::REFUSED;
    }
    // After an undo the list stays empty; after a redo keep_unlocked fills it anew.
    cmd->unlocked.clear();
    if (!is_undo)
        keep_unlocked(cmd, wbc);
    if (cmd->links)
        cmd->links->restore();
    // Links that are as before needn't be kept, which also lightens the command in kept_commands.
    links.forget_unchanged();
    links.follow();
    cmd->links = std::move(links);
    // The neighbours saved before this run wait for the opposite step, while those from the run
    // before are put back now.
    filter_neighbours_restore(std::exchange(cmd->filter_neighbours, std::move(neighbours)));
    // `before` is set after a redo and empty after an undo, so it tells which way this run went.
    // If 12 moves were on record before the redo and 15 before the undo, the undo passes 12 and 15
    // and clears it; the next redo notes its own count.
    if (cmd->before)
        past_moves_undo(wb, *std::exchange(cmd->before, std::nullopt), before);
    else
        cmd->before = before;
    return Outcome::DONE;
}

namespace
{
// Whether a workbook is as it was saved, for commands that come to nothing: they may have changed cells and put them back.
class SavedState {
public:
    explicit SavedState(Workbook *wb) : wb(wb), is_saved(!workbook_is_dirty(wb)), steps(wb->steps_from_saved) {}
    void restore() const
    {
        // A workbook that had unsaved changes before keeps its mark; what comes off is a mark set
        // since this object was made.
        if (!is_saved || !workbook_is_dirty(wb))
            return;
        workbook_set_dirty(wb, false);
        wb->steps_from_saved = steps;
    }

private:
    Workbook *wb;
    bool is_saved;
    std::optional<int> steps;
};
} // namespace

Outcome command_push_undo(WorkbookControl *wbc, std::shared_ptr<QdlCommand> cmd)
{
    g_return_val_if_fail(wbc != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(cmd != nullptr, Outcome::REFUSED);
    // Both checks come before anything changes, so a refusal here has nothing to put back.
    if (refused(find_seen(cmd.get(), wbc)) || is_refused(cmd.get(), wbc))
        return Outcome::REFUSED;
    Workbook *wb = wb_control_workbook(wbc);
    Workbook *other = command_other_workbook(cmd.get(), wb);
    // With one workbook the second object of each pair stands for the same one, which spares a
    // case of its own.
    const UndoableChange change(wb), other_change(other ? other : wb);
    const SavedState state(wb), other_state(other ? other : wb);
    const Outcome outcome = run(cmd.get(), wbc, false);
    // Also runs after a refusal, as cells may have been changed and put back. It marks the sheet
    // dirty, so the saved state can be restored only after it.
    update_after_action(cmd->sheet, wbc);
    if (outcome == Outcome::DONE) {
        command_register_undo(wbc, std::move(cmd));
    } else {
        state.restore();
        other_state.restore();
    }
    return outcome;
}

static CommandList &commands_of(Workbook *wb, bool is_undo)
{
    return is_undo ? wb->undo_commands : wb->redo_commands;
}

// A command was undone or redone, and heads the other list.
static void change_list(Workbook *wb, const std::shared_ptr<QdlCommand> &cmd, bool is_undo)
{
    CommandList &from = commands_of(wb, is_undo), &to = commands_of(wb, !is_undo);
    // The list may have been emptied while the command ran, so it is taken off only if it is still
    // in front.
    if (!from.empty() && from.front() == cmd)
        from.erase(from.begin());
    to.insert(to.begin(), cmd);
    // Undoing one command after a save gives -1, and redoing it gives 0: the workbook is as saved
    // again. Without a count no step can lead back there.
    if (wb->steps_from_saved && (*wb->steps_from_saved += is_undo ? -1 : 1) == 0)
        workbook_set_dirty(wb, false);

    workbook_each_control(wb, [&](WorkbookControl *control) {
        if (is_undo)
            wb_control_undo_redo_pop(control, true);
        wb_control_undo_redo_push(control, !is_undo, cmd->descriptor.c_str(), cmd.get());
        if (!is_undo)
            wb_control_undo_redo_pop(control, false);
        command_show_labels(wb, control);
    });
}

// Somebody may have scrolled away from the cells. Of those that changed, the cursor's own one comes into view, or the next to it.
static void show_change(const QdlCommand *cmd, const WorkbookControl *wbc)
{
    for (const ChangedCells &cells : cmd->changed_cells) {
        // A sheet that is gone, or has no view in this window, is passed over for the next cells.
        SheetView *sv = IS_SHEET(cells.sheet) ? sheet_get_view(cells.sheet, wb_control_view(wbc)) : nullptr;
        if (!sv || cells.seen.empty())
            continue;
        const CellPos &cursor = sv->edit_pos;
        const auto here = std::ranges::find_if(
            cells.seen, [&](const Range &range) { return range_contains(&range, cursor.col, cursor.row); });
        const auto &[start, end] = here == cells.seen.end() ? cells.seen.front() : *here;
        // Clamping gives the cell of the range nearest to the cursor: from column 9, row 1, a
        // range over columns 2 to 5 and rows 3 to 8 gives column 5, row 3. A cursor within the
        // range stays as it is.
        sv_make_cell_visible(sv, std::clamp(cursor.col, start.col, end.col), std::clamp(cursor.row, start.row, end.row),
                             false);
        return;
    }
}

// Runs the newest command of one list, which then heads the other. A command that fails stays where it is.
static void step(WorkbookControl *wbc, bool is_undo)
{
    Workbook *wb = wb_control_workbook(wbc);
    g_return_if_fail(wb != nullptr);
    g_return_if_fail(!commands_of(wb, is_undo).empty());

    // The lists may be emptied while it runs: a sheet may go.
    const std::shared_ptr<QdlCommand> cmd = commands_of(wb, is_undo).front();
    Workbook *other = command_other_workbook(cmd.get(), wb);
    bool other_knows = false; // it may have forgotten
    if (other) {
        const CommandList &theirs = commands_of(other, is_undo);
        const auto place = std::ranges::find(theirs, cmd);
        other_knows = place != theirs.end();
        // The command must be the next one in the other workbook too, or this step would skip what
        // lies above it there.
        if (other_knows && place != theirs.begin()) {
            qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc),
                                   text_printf(is_undo ? _("%s also changed %s. First undo there what was done since.")
                                                       : _("%s also changes %s. First redo there what came before."),
                                               cmd->descriptor.c_str(), workbook_shown_name(other).c_str()));
            return;
        }
    }
    // Since the undo a sheet may have been protected, so redo is checked again before it changes
    // anything.
    if (!is_undo && is_refused(cmd.get(), wbc))
        return;
    const UndoableChange change(wb), other_change(other ? other : wb);
    const Sheet *shown = wb_control_cur_sheet(wbc);
    // Asked before the run, as the undo may bring this very sheet back.
    const bool was_away = !IS_SHEET(cmd->shown);
    if (refused(run(cmd.get(), wbc, is_undo)))
        return;
    // Where a sheet comes or goes, undo leads back to the one that was shown.
    if (is_undo && (was_away || !IS_SHEET(shown)) && IS_SHEET(cmd->shown) && cmd->shown->workbook == wb)
        wb_view_sheet_focus(wb_control_view(wbc), cmd->shown);
    if (cmd->filters_differ)
        for (const Workbook *changed : {wb, other})
            if (changed)
                std::ranges::for_each(changed->sheets, sheet_filters_apply);
    cmd->lead_cursor(wbc, is_undo);
    // The command's own sheet may be in the other workbook, while this window needs one of its own
    // to show.
    update_after_action(command_sheet_in(cmd.get(), wb), wbc);
    show_change(cmd.get(), wbc);
    change_list(wb, cmd, is_undo);
    // If the other workbook still lists the command, it takes the same step there. If it has
    // forgotten it, an undo makes its count useless, and a redo enters the command as if it were
    // new.
    if (other_knows)
        change_list(other, cmd, is_undo);
    else if (other && is_undo)
        other->steps_from_saved.reset(); // this step isn't among those that it counts
    else if (other)
        enter(other, cmd);
}

void command_undo(WorkbookControl *wbc)
{
    step(wbc, true);
}

void command_redo(WorkbookControl *wbc)
{
    step(wbc, false);
}

void command_repeat(WorkbookControl *wbc)
{
    const Workbook *wb = wb_control_workbook(wbc);
    g_return_if_fail(wb != nullptr);
    g_return_if_fail(!wb->undo_commands.empty());
    const std::shared_ptr<QdlCommand> cmd = wb->undo_commands.front(); // the new command may push it off the list
    // What command_repeat_by has set goes before the command's own way of repeating.
    cmd->again ? cmd->again(wbc) : cmd->repeat(wbc);
}

void command_repeat_by(const WorkbookControl *wbc, std::function<void(WorkbookControl *)> again)
{
    // It is attached to whichever command is newest, so this has to be called directly after the
    // one it is meant for.
    if (const CommandList &done = wb_control_workbook(wbc)->undo_commands; !done.empty()) // none may be kept
        done.front()->again = std::move(again);
}

static void drop_redo(Workbook *wb)
{
    if (wb->redo_commands.empty())
        return;
    forget_redo(wb);
    workbook_each_control(wb, [&](WorkbookControl *control) {
        wb_control_undo_redo_truncate(control, 0, false);
        command_show_labels(wb, control);
    });
}

void command_take_back(WorkbookControl *wbc)
{
    command_undo(wbc);
    // Unlike after a plain undo, no redo can bring the command back.
    drop_redo(wb_control_workbook(wbc));
}

bool command_undo_sheet_delete(Sheet *sheet)
{
    g_return_val_if_fail(IS_SHEET(sheet), false);
    Workbook *wb = sheet->workbook;
    drop_redo(wb); // it may refer to the sheet
    // Taken down while the sheet still belongs to the workbook, before the next call detaches it.
    sheet_deps_destroy(sheet);
    workbook_sheet_detach(wb, sheet, false);
    workbook_set_dirty(wb, true);
    return true;
}

// ---- Descriptors

std::string cmd_range_name(const Sheet *sheet, const Range *range)
{
    // With the preference off, null stands in for the sheet and the name is given without it.
    return OwnedText(global_range_name(qdl_app_prefs->undo_show_sheet_name ? sheet : nullptr, range)).get();
}

std::string cmd_cell_pos_name_utility(const Sheet *sheet, const CellPos *pos)
{
    const Range cell = {*pos, *pos};
    return cmd_range_name(sheet, &cell);
}

static size_t list_width()
{
    // At least 3, because cmd_list_text_cut takes 3 off for the dots; below that the unsigned
    // difference would wrap round to a huge width.
    return size_t(std::max(qdl_app_prefs->undo_max_descriptor_width, 3));
}

std::string cmd_list_text_cut(const std::string &text)
{
    // Measured in bytes: with a width of 20, a text of 20 stays whole, and one of 21 is cut to 17
    // before the dots are added.
    return text.size() <= list_width() ? text : std::string(text_cut(text, list_width() - 3)) + _("...");
}

std::string cmd_range_list_to_string_utility(const Sheet *sheet, const std::vector<Range> &ranges)
{
    // A selection may have thousands of parts: what will be cut off isn't written.
    std::string names;
    for (const Range &range : ranges) {
        // Goes on at exactly the full width, so that one more part makes the text too long and the
        // dots appear.
        if (names.size() > list_width())
            break;
        names += (names.empty() ? "" : ", ") + cmd_range_name(sheet, &range);
    }
    return cmd_list_text_cut(names);
}

std::string cmd_range_to_str_utility(const Sheet *sheet, const Range *range)
{
    return cmd_range_list_to_string_utility(sheet, {*range});
}

std::string cmd_descriptor_text_cut(const char *text, int max_width, bool *was_cut)
{
    const char *end = text;
    // Counts characters of UTF-8, not bytes, and ends at the first line break. "ab", a line break
    // and "cd" with a width of 4 give "ab", and `was_cut` becomes true because text is left.
    for (int i = 0; i < max_width && *end && *end != '\n' && *end != '\r'; ++i)
        end = g_utf8_next_char(end);
    *was_cut = *end;
    return std::string(text, end);
}

// ---- Locked cells

static bool has_locked_cell(const Sheet *sheet, const Range &range)
{
    return std::ranges::any_of(sheet_style_get_list(sheet, &range),
                               [](const StyleRegion &region) { return mstyle_get_content_locked(region.style.get()); });
}

bool cmd_check_range_locked(const Sheet *sheet, const Range *range, WorkbookControl *wbc)
{
    // Without protection the lock of a cell has no effect, so the styles aren't even looked
    // through. True means that the window has been told.
    if (!is_protected(sheet, wbc) || !has_locked_cell(sheet, *range))
        return false;
    // Where both are protected, the workbook is named first: unprotecting the sheet alone wouldn't
    // open the cells.
    const char *text = is_view_protected(sheet, wbc) ? _("%s is locked. Unprotect the workbook to enable editing.")
                                                     : _("%s is locked. Unprotect the sheet to enable editing.");
    qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc), text_printf(text, cmd_range_name(sheet, range).c_str()));
    return true;
}

// ---- The sheet's edge

Outcome command_refuse_beyond_sheet(WorkbookControl *wbc, const std::string &descriptor)
{
    // "Pasting into IQ1" and its like
    qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc),
                           text_printf(_("%s would reach beyond the sheet."), descriptor.c_str()));
    // The fixed answer lets a caller tell the window and return in one statement.
    return Outcome::REFUSED;
}
