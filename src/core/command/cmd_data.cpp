/*
 * Gives sorting, replacing, merging, shuffling, tabulating, goal seek, the solver and scenarios
 * their undo and redo. An entry function checks its input, fills a command object and hands it to
 * the undo list. Sorting, merging, shuffling, tabulating and adding a scenario do their work in
 * redo, so their first run is a redo too. Search and replace, the solver and showing a scenario
 * have changed the cells before their command is registered, so they record old and new contents
 * instead. Entry, undo and redo functions answer true for failure and false for success.
 */
#include "core/command/cmd_data.h"

#include "core/base/text.h"
#include "core/formula/eval_pos.h"
#include "core/formula/recalc.h"
#include "core/formula/typed_text.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/sheet_object.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

// ---- Sorting

namespace
{
struct CmdSortFields {
    SortData data;
    SortPermutation perm, inv; // what the first run did, and its inverse
};
} // namespace

static bool cmd_sort_undo(QdlCommand *, WorkbookControl *);
static bool cmd_sort_redo(QdlCommand *, WorkbookControl *);
// Makes the type CmdSort from CmdSortFields. The two functions are declared ahead because the
// macro names them, while their bodies need the type it makes; the other commands here follow the
// same order.
COMMAND_CLASS(CmdSort, cmd_sort_undo, cmd_sort_redo, nullptr)

static bool cmd_sort_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdSort *>(cmd);
    // An empty perm marks the first run, which sorts and keeps the order it found. Later runs
    // replay that order without comparing anything again, so redo gives the same arrangement as
    // the first time.
    if (!me->perm.empty()) {
        sort_position(&me->data, me->perm);
        return false;
    }
    me->perm = sort_contents(&me->data);
    // Accounts for two permutations, perm and the inverse that undo adds later: a length of 10
    // makes the command 20 larger.
    me->size += 2 * sort_data_length(&me->data);
    return false;
}

static bool cmd_sort_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdSort *>(cmd);
    // Worked out on the first undo and then kept. The inverse sends each entry back to where it
    // came from: for perm {2, 0, 1} it is {1, 2, 0}.
    if (me->inv.empty())
        me->inv = sort_permute_invert(me->perm);
    sort_position(&me->data, me->inv);
    return false;
}

bool cmd_sort(WorkbookControl *wbc, SortData data)
{
    g_return_val_if_fail(IS_SHEET(data.sheet), true);
    const std::string descriptor = text_printf(_("Sorting %s"), range_name(&data.range));
    // Refuses before a command exists, so there is nothing to release on this way out.
    if (sheet_range_contains_region(data.sheet, &data.range, QDL_CMD_CONTEXT(wbc), descriptor.c_str()))
        return true;
    auto *me = CmdSort_new();
    me->sheet = data.sheet;
    me->title = _("Sorting");
    // Has to read the sheet and range before the next line moves data into the command.
    me->changed_cells = {{data.sheet, {data.range}, GUARD_LOCKED}};
    me->data = std::move(data);
    me->descriptor = descriptor;
    return command_push_undo(wbc, me);
}

// ---- Search and replace

namespace
{
// One change, with enough to replay it in either direction. For a formula or a comment the texts
// suffice; a constant also keeps its value, which undo prefers to the text.
struct ReplacedText {
    EvalPos pos;
    bool is_comment;
    std::string old_text, new_text;
    OwnedValue old_value = nullptr; // of a constant: its text may show less than it holds
    bool is_array = false;          // an array formula of one cell, which stays one
};

struct CmdSearchReplaceFields {
    std::vector<ReplacedText> cells; // in the order in which they were changed
};
} // namespace

static bool cmd_search_replace_undo(QdlCommand *, WorkbookControl *);
static bool cmd_search_replace_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdSearchReplace, cmd_search_replace_undo, cmd_search_replace_redo, nullptr)

static void update_sheets(const CmdSearchReplace *me, WorkbookControl *wbc)
{
    // Updates once for each run of neighbouring changes on the same sheet: changes on sheets A, A,
    // B give two updates. The last sheet is remembered, not a set of them, so A, B, A would give
    // three.
    Sheet *last = nullptr;
    for (const ReplacedText &change : me->cells)
        if (change.pos.sheet != last)
            update_after_action(last = change.pos.sheet, wbc);
}

static void put_text_into_cell(const ReplacedText &change, const std::string &text)
{
    const auto &[col, row] = change.pos.eval;
    Cell *cell = sheet_cell_fetch(change.pos.sheet, col, row);
    sheet_cell_set_text(cell, text.c_str(), nullptr);
    // Setting the text leaves an ordinary formula at best, so a cell that was a one-cell array
    // gets the expression just parsed put back as an array over itself alone. When the text is no
    // formula there is nothing to wrap, and the cell stays as the text made it.
    if (!change.is_array || !cell_has_expr(cell))
        return;
    cell_set_array_formula(change.pos.sheet, col, row, col, row, qdl_expr_ref(cell->base.expression));
    cell_queue_recalc(cell);
}

// Writes one side of a change into the cell or its comment. The comment is looked up by position
// on each call, not kept by pointer, so the record doesn't depend on the object of the first run
// still existing. If no comment is there, the text is dropped with a warning.
static void put_text(const ReplacedText &change, const std::string &text)
{
    if (!change.is_comment)
        put_text_into_cell(change, text);
    else if (SheetObject *comment = cell_has_comment_pos(change.pos.sheet, &change.pos.eval))
        cell_comment_text_set(static_cast<QdlComment *>(comment), text.c_str());
    else
        g_warning("Undo/redo broken.");
}

static bool cmd_search_replace_redo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdSearchReplace *>(cmd);
    for (const ReplacedText &change : me->cells)
        put_text(change, change.new_text);
    update_sheets(me, wbc);
    return false;
}

static bool cmd_search_replace_undo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdSearchReplace *>(cmd);
    // Goes backwards through the changes, so that if a place was changed twice, its oldest content
    // is written last and stays.
    for (size_t i = me->cells.size(); i-- > 0;) {
        const ReplacedText &change = me->cells[i];
        const CellPos &at = change.pos.eval;
        // Set for constants alone. Retyping the text would lose what it doesn't show: a cell that
        // holds 3.14159 and shows 3.14 would come back as 3.14. A copy goes into the cell, so the
        // record can serve the next undo as well.
        if (change.old_value)
            sheet_cell_set_value(sheet_cell_fetch(change.pos.sheet, at.col, at.row), value_dup(change.old_value.get()));
        else
            put_text(change, change.old_text);
    }
    update_sheets(me, wbc);
    return false;
}

// Whether a text begins like a formula, but would only be a text in that cell.
static bool is_unreadable(const Cell *cell, const char *text)
{
    if (!qdl_expr_char_start_p(text))
        return false;
    // Parses the text as if typed into this cell, with its position, its number format and the
    // workbook's date convention, because the outcome can depend on them. If a text like "=1+"
    // yields no expression but a string value, it counts as unreadable; one that yields an
    // expression or another kind of value doesn't.
    ParsePos pos;
    parse_pos_init_cell(&pos, cell);
    const TypedInput input = parse_text_value_or_expr(&pos, text, mstyle_get_format(cell_get_mstyle(cell)),
                                                      workbook_date_conv(cell->base.sheet->workbook));
    // Owners for the two results of the parse, which are needed just for the test below and are
    // freed on return.
    const OwnedExpr expr(input.expr);
    const OwnedValue value(input.value);
    return !expr && value && value->type == VALUE_STRING;
}

static int ask(const SearchReplace &sr, const SearchReplaceQuestion &question)
{
    // With no function to ask, the answer is 0, which the callers take as consent.
    return sr.query_func ? sr.query_func(question) : 0;
}

// What a text that can't be read becomes; none: the cell stays as it is.
static std::optional<std::string> replacement_for_unreadable(const SearchReplace &sr, const std::string &text)
{
    std::string escaped;
    qdl_strescape(escaped, text);
    // Either choice that returns a text works on the escaped form, so quotes inside the text can't
    // end the string early. No result tells replace_in_cell to pass over the cell and go on.
    switch (sr.error_behaviour) {
    case SRE_ERROR:
        return "=ERROR(" + escaped + ")";
    case SRE_STRING:
        return escaped;
    case SRE_SKIP:
    case SRE_QUERY:
        return std::nullopt;
    case SRE_FAIL: // found before anything was changed
        g_warn_if_reached();
    }
    return std::nullopt;
}

// Answers false when the user stops.
static bool replace_in_cell(CmdSearchReplace *me, const SearchReplace &sr, const EvalPos &pos)
{
    SearchReplaceCellResult found;
    // True here means go on with the next position. A piece of a larger array is passed over even
    // when its text matches, as it can't be set apart from the rest.
    if (!search_replace_cell(sr, pos, true, found) || !found.new_text || cell_is_partial_array(found.cell))
        return true;
    std::string text = *found.new_text;
    if (is_unreadable(found.cell, text.c_str())) {
        const std::optional<std::string> instead = replacement_for_unreadable(sr, text);
        if (!instead)
            return true;
        text = *instead;
    } else if (sr.query) {
        const int answer = ask(sr, {SearchReplaceQuestion::CHANGE_CELL, found.cell, pos.sheet, pos.eval,
                                    found.old_text.c_str(), text.c_str()});
        // Answer 0 makes the change, a positive one skips this cell and a negative one stops the
        // search. So 1 returns true and the loop goes on, while -1 returns false and ends it.
        if (answer != 0)
            return answer > 0;
    }
    // Recorded before the cell is touched, since the old value and the array state are read from
    // the cell itself and put_text overwrites them. A formula gets a null old_value, which sends
    // undo to the old text.
    me->cells.push_back({pos, false, found.old_text, text,
                         OwnedValue(cell_has_expr(found.cell) ? nullptr : value_dup(found.cell->value)),
                         cell_is_array(found.cell) != nullptr});
    put_text(me->cells.back(), text);
    return true;
}

static bool replace_in_comment(CmdSearchReplace *me, const SearchReplace &sr, const EvalPos &pos)
{
    SearchReplaceCommentResult found;
    if (!search_replace_comment(sr, pos, true, found) || !found.new_text)
        return true;
    if (sr.query) {
        const int answer = ask(sr, {SearchReplaceQuestion::CHANGE_COMMENT, nullptr, pos.sheet, pos.eval,
                                    found.old_text.c_str(), found.new_text->c_str()});
        if (answer != 0)
            return answer > 0;
    }
    // The old value and the array flag keep their defaults, which concern cells. The comment that
    // the search found is written directly; undo and redo look it up by position.
    me->cells.push_back({pos, true, found.old_text, *found.new_text});
    cell_comment_text_set(found.comment, found.new_text->c_str());
    return true;
}

// Where one bad text is to stop everything, all are tried first.
static bool would_fail(const SearchReplace &sr, const std::vector<EvalPos> &positions)
{
    if (sr.error_behaviour != SRE_FAIL)
        return false;
    // A dry run that changes no cell. The first unreadable text is shown through the query
    // function, whose answer is ignored, and the result true makes the caller refuse the whole
    // request while the sheets are still as they were.
    for (const EvalPos &pos : positions) {
        SearchReplaceCellResult found;
        if (!search_replace_cell(sr, pos, true, found) || !found.new_text ||
            !is_unreadable(found.cell, found.new_text->c_str()))
            continue;
        ask(sr, {SearchReplaceQuestion::UNREADABLE, found.cell, pos.sheet, pos.eval, found.old_text.c_str(),
                 found.new_text->c_str()});
        return true;
    }
    return false;
}

// It changes cells as it asks about them, so it finds out by itself whether it may.
static bool would_change_locked(const SearchReplace &sr, const std::vector<EvalPos> &positions, WorkbookControl *wbc)
{
    return std::ranges::any_of(positions, [&](const EvalPos &pos) {
        // Where neither the sheet nor the workbook view is protected, the position passes without
        // the cost of searching it a second time.
        if (!pos.sheet->is_protected && !wb_control_view(wbc)->is_protected)
            return false;
        SearchReplaceCellResult cell;
        SearchReplaceCommentResult comment;
        const Range range = {pos.eval, pos.eval};
        // The lock is checked last, so it is reached just for positions where the cell or its
        // comment would get a new text. A locked cell without a match doesn't block the command.
        return ((search_replace_cell(sr, pos, true, cell) && cell.new_text) ||
                (search_replace_comment(sr, pos, true, comment) && comment.new_text)) &&
               cmd_check_range_locked(pos.sheet, &range, wbc, _("Search and Replace"));
    });
}

bool cmd_search_replace(WorkbookControl *wbc, Sheet *sheet, const SearchReplace &sr)
{
    const std::vector<EvalPos> positions = search_collect_cells(sr, sheet);
    // Both checks have to come before the loop below, which changes cells as it goes and has no
    // way back once it has begun.
    if (would_fail(sr, positions) || would_change_locked(sr, positions, wbc))
        return true;
    // Lives until the function returns, so it spans the changes and the registration.
    const UndoableChange change(wb_control_workbook(wbc));
    auto *me = CmdSearchReplace_new();
    // A stop ends the loop, not the command: what was changed up to then stays and becomes one
    // undo step. A stop at a cell also leaves out the comment at the same position.
    for (const EvalPos &pos : positions)
        if (!replace_in_cell(me, sr, pos) || !replace_in_comment(me, sr, pos))
            break;
    update_sheets(me, wbc);
    me->size = 1 + int(me->cells.size());
    me->descriptor = _("Search and Replace");
    // Registered, not pushed like the other commands, because the loop has already done the first
    // run.
    command_register_undo(wbc, me);
    return false;
}

// ---- Merging data

namespace
{
struct CmdMergeDataFields {
    OwnedValue merge_zone;
    std::vector<OwnedValue> merge_fields, merge_data;
    std::vector<Sheet *> sheet_list; // that the command has made
    int n;                           // rows of data
};
} // namespace

static bool cmd_merge_data_undo(QdlCommand *, WorkbookControl *);
static bool cmd_merge_data_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdMergeData, cmd_merge_data_undo, cmd_merge_data_redo, nullptr)

static Range range_of(const OwnedValue &value)
{
    // Expects a value that holds a range and keeps just its corners; sheet_of finds the sheet.
    const RangeRef *ref = value_get_rangeref(value.get());
    return {{ref->a.col, ref->a.row}, {ref->b.col, ref->b.row}};
}

static Sheet *sheet_of(const CmdMergeData *me, const OwnedValue &value)
{
    // A reference that names no sheet means the one the command was given.
    Sheet *sheet = value_get_rangeref(value.get())->a.sheet;
    return sheet ? sheet : me->sheet;
}

static void fill_field(const CmdMergeData *me, const OwnedValue &field, const OwnedValue &data, int row, Sheet *sheet)
{
    // The field's position is used on the new sheet, which works because the template is pasted at
    // its own coordinates. With data starting in row 4, row 2 of the merge reads row 6.
    const CellPos at = range_of(field).start, from = range_of(data).start;
    const Cell *source = sheet_cell_get(sheet_of(me, data), from.col, from.row + row);
    // A missing source cell empties the field, so the template's placeholder doesn't show through.
    // The target is then looked up without being made, as a cell that isn't there is empty
    // already.
    if (source)
        sheet_cell_set_value(sheet_cell_fetch(sheet, at.col, at.row), value_dup(source->value));
    else if (Cell *cell = sheet_cell_get(sheet, at.col, at.row))
        sheet_cell_set_value(cell, value_new_empty());
}

static bool cmd_merge_data_redo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdMergeData *>(cmd);
    // Fields and data belong together by index, so a different number of each can't be merged.
    g_return_val_if_fail(me->merge_fields.size() == me->merge_data.size(), true);
    Sheet *source = sheet_of(me, me->merge_zone);
    const Range zone = range_of(me->merge_zone);
    // The template is saved once, ahead of the loop, and pasted into each new sheet.
    const OwnedRegion contents(cellregion_save(source, &zone));
    const ColRowStateList cols = colrow_get_states(source, true, zone.start.col, zone.end.col);
    const ColRowStateList rows = colrow_get_states(source, false, zone.start.row, zone.end.row);
    for (int i = 0; i < me->n; ++i) {
        Sheet *sheet = workbook_sheet_add(wb_control_workbook(wbc), nullptr, false);
        me->sheet_list.push_back(sheet);
        colrow_set_states(sheet, true, zone.start.col, cols);
        colrow_set_states(sheet, false, zone.start.row, rows);
        sheet_object_clone_sheet(source, sheet, &zone);
        const PasteTarget pt = {sheet, zone, PASTE_CONTENT | PASTE_FORMATS | PASTE_RESTORE};
        clipboard_paste_region(contents.get(), &pt, QDL_CMD_CONTEXT(wbc));
        // Has to follow the paste, which would otherwise put the template's own contents over the
        // merged values.
        for (size_t field = 0; field < me->merge_fields.size(); ++field)
            fill_field(me, me->merge_fields[field], me->merge_data[field], i, sheet);
    }
    return false;
}

static bool cmd_merge_data_undo(QdlCommand *cmd, WorkbookControl *)
{
    // Empties the list as it hands the sheets over for deletion, so the next redo starts with none
    // and records just the sheets it makes itself.
    for (Sheet *sheet : std::exchange(static_cast<CmdMergeData *>(cmd)->sheet_list, {}))
        command_undo_sheet_delete(sheet);
    return false;
}

bool cmd_merge_data(WorkbookControl *wbc, Sheet *sheet, OwnedValue merge_zone, std::vector<OwnedValue> merge_fields,
                    std::vector<OwnedValue> merge_data)
{
    g_return_val_if_fail(IS_SHEET(sheet), true);
    g_return_val_if_fail(merge_zone != nullptr, true);
    g_return_val_if_fail(!merge_fields.empty(), true);
    g_return_val_if_fail(!merge_data.empty(), true);
    auto *me = CmdMergeData_new();
    me->sheet = sheet;
    const Range data = range_of(merge_data.front());
    // The first column of data sets the number of sheets: A2:A6 is five rows and gives five.
    me->n = range_height(&data);
    me->size = 1 + int(merge_fields.size());
    me->descriptor = text_printf(_("Merging data into %s"), value_peek_string(merge_zone.get()));
    me->merge_zone = std::move(merge_zone);
    me->merge_fields = std::move(merge_fields);
    me->merge_data = std::move(merge_data);
    // Pieces of an array formula can neither be copied nor filled.
    const auto splits_array = [&](const Range &range) {
        // The sheet is that of the merge zone for the fields too, since they are cells of the
        // template.
        return sheet_range_splits_array(sheet_of(me, me->merge_zone), &range, nullptr, QDL_CMD_CONTEXT(wbc),
                                        me->descriptor.c_str());
    };
    const auto splits_its_array = [&](const OwnedValue &field) {
        const CellPos pos = range_of(field).start;
        return splits_array({pos, pos});
    };
    if (splits_array(range_of(me->merge_zone)) || std::ranges::any_of(me->merge_fields, splits_its_array)) {
        // The command isn't in the undo list yet, so it has to be released here; the values moved
        // into it go with it.
        g_object_unref(me);
        return true;
    }
    return command_push_undo(wbc, me);
}

// ---- Shuffling

namespace
{
struct CmdDataShuffleFields {
    std::function<void(WorkbookControl *)> shuffle;
};
} // namespace

static bool cmd_data_shuffle_run(QdlCommand *, WorkbookControl *);
// One function serves as both undo and redo, because a second call reverses the first. This holds
// as long as undo and redo alternate and nothing else moves the cells between the calls.
COMMAND_CLASS(CmdDataShuffle, cmd_data_shuffle_run, cmd_data_shuffle_run, nullptr)

static bool cmd_data_shuffle_run(QdlCommand *cmd, WorkbookControl *wbc)
{
    static_cast<CmdDataShuffle *>(cmd)->shuffle(wbc);
    return false;
}

bool cmd_data_shuffle(WorkbookControl *wbc, std::function<void(WorkbookControl *)> shuffle, Sheet *sheet,
                      const Range &range)
{
    g_return_val_if_fail(IS_SHEET(sheet), true);
    const char *descriptor = _("Shuffle Data");
    if (sheet_range_contains_region(sheet, &range, QDL_CMD_CONTEXT(wbc), descriptor))
        return true;
    auto *me = CmdDataShuffle_new();
    me->sheet = sheet;
    me->changed_cells = {{sheet, {range}, GUARD_LOCKED}};
    me->shuffle = std::move(shuffle);
    me->descriptor = descriptor;
    return command_push_undo(wbc, me);
}

// ---- Tabulating

namespace
{
struct CmdTabulateFields {
    std::function<std::vector<int>(WorkbookControl *)> tabulate;
    std::vector<int> sheet_idx; // of the sheets that the last run made
};
} // namespace

static bool cmd_tabulate_undo(QdlCommand *, WorkbookControl *);
static bool cmd_tabulate_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdTabulate, cmd_tabulate_undo, cmd_tabulate_redo, nullptr)

static bool cmd_tabulate_redo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdTabulate *>(cmd);
    me->sheet_idx = me->tabulate(wbc);
    // No sheets means that the tabulation failed, so the run reports failure and has nothing to
    // undo.
    if (me->sheet_idx.empty())
        return true;
    update_after_action(workbook_sheet_by_index(wb_control_workbook(wbc), me->sheet_idx.back()),
                        wbc); // shows the first one
    return false;
}

static bool cmd_tabulate_undo(QdlCommand *cmd, WorkbookControl *wbc)
{
    std::vector<int> indices = std::exchange(static_cast<CmdTabulate *>(cmd)->sheet_idx, {});
    // Deletes from the highest index down. With sheets 3, 4 and 5, deleting 3 first would move the
    // others to 3 and 4, and the indices left would point at the wrong sheets.
    std::ranges::sort(indices, std::greater()); // the others keep their places
    // Stops at the first sheet that can't be deleted and then reports failure.
    return !std::ranges::all_of(indices, [&](int index) {
        return command_undo_sheet_delete(workbook_sheet_by_index(wb_control_workbook(wbc), index));
    });
}

bool cmd_tabulate(WorkbookControl *wbc, std::function<std::vector<int>(WorkbookControl *)> tabulate)
{
    auto *me = CmdTabulate_new();
    me->tabulate = std::move(tabulate);
    me->descriptor = _("Tabulating Dependencies");
    return command_push_undo(wbc, me);
}

// ---- Goal seek

// For what has changed cells already while its dialog was open: the titles don't tell yet that there is something to save.
static bool push_changed(WorkbookControl *wbc, QdlCommand *cmd)
{
    // The result is held back so that the titles are refreshed after the push, whether it failed
    // or not.
    const bool failed = command_push_undo(wbc, cmd);
    workbook_each_control(wb_control_workbook(wbc), wb_control_update_title);
    return failed;
}

namespace
{
struct CmdGoalSeekFields {
    CellPos pos;
    OwnedValue old_value, new_value;
};
} // namespace

static bool cmd_goal_seek_undo(QdlCommand *, WorkbookControl *);
static bool cmd_goal_seek_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdGoalSeek, cmd_goal_seek_undo, cmd_goal_seek_redo, nullptr)

static bool put_value(const CmdGoalSeek *me, const OwnedValue &value)
{
    // The cell is fetched by position each time, and made if it is gone, so the command needs no
    // pointer to it. It gets a copy, as the same value is needed again at the next undo or redo.
    sheet_cell_set_value(sheet_cell_fetch(me->sheet, me->pos.col, me->pos.row), value_dup(value.get()));
    workbook_recalc(me->sheet->workbook);
    return false;
}

static bool cmd_goal_seek_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdGoalSeek *>(cmd);
    return put_value(me, me->new_value);
}

static bool cmd_goal_seek_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdGoalSeek *>(cmd);
    return put_value(me, me->old_value);
}

bool cmd_goal_seek(WorkbookControl *wbc, const Cell *cell, Value *old_value, Value *new_value)
{
    // Takes ownership before the checks, so the values are freed on the early returns too.
    OwnedValue before(old_value), after(new_value);
    g_return_val_if_fail(cell != nullptr, true);
    // With both null, old and new would be the same current value and there would be nothing to
    // undo.
    g_return_val_if_fail(before || after, true);
    auto *me = CmdGoalSeek_new();
    me->sheet = cell->base.sheet;
    me->pos = cell->pos;
    // A null side is filled from the cell as it stands now. If the cell went from 3 to 7 during
    // the search, a call with old value 3 and a null new value records 7, and undo puts back 3.
    me->old_value = before ? std::move(before) : OwnedValue(value_dup(cell->value));
    me->new_value = after ? std::move(after) : OwnedValue(value_dup(cell->value));
    me->changed_cells = {{me->sheet, {{me->pos, me->pos}}, GUARD_LOCKED}};
    me->descriptor = text_printf(_("Goal Seek (%s)"), cmd_cell_pos_name_utility(me->sheet, &me->pos).c_str());
    return push_changed(wbc, me);
}

// ---- Scenarios

namespace
{
struct CmdScenarioAddFields {
    Owned<Scenario, scenario_free> scenario;
};
} // namespace

static bool cmd_scenario_add_undo(QdlCommand *, WorkbookControl *);
static bool cmd_scenario_add_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdScenarioAdd, cmd_scenario_add_undo, cmd_scenario_add_redo, nullptr)

static bool cmd_scenario_add_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdScenarioAdd *>(cmd);
    // The sheet gets a copy, and the command keeps its own for the next redo, after undo has
    // deleted the one in the sheet.
    scenario_add(me->sheet, scenario_copy(me->scenario.get(), me->sheet));
    return false;
}

static bool cmd_scenario_add_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdScenarioAdd *>(cmd);
    // Found by name, since the command holds no pointer to the copy that it added.
    scenario_delete(me->sheet->scenarios, me->scenario->name.c_str());
    return false;
}

bool cmd_scenario_add(WorkbookControl *wbc, Scenario *scenario, Sheet *sheet)
{
    // Owned from the start, so that a refusal below frees it as well.
    Owned<Scenario, scenario_free> owned(scenario);
    g_return_val_if_fail(scenario != nullptr, true);
    g_return_val_if_fail(IS_SHEET(sheet), true);
    auto *me = CmdScenarioAdd_new();
    me->sheet = sheet;
    me->scenario = std::move(owned);
    me->descriptor = _("Add scenario");
    return command_push_undo(wbc, me);
}

// ---- What the solver and the scenarios have put into cells

namespace
{
struct CmdReplacedFields {
    // The order matters for undo: where ranges overlap, the oldest content is put back last and
    // wins. The regions in after are all saved from the same final state, so for redo overlapping
    // parts agree in any order.
    std::vector<OwnedRegion> before, after; // of the same ranges, the newest change first
};
} // namespace

static bool cmd_replaced_undo(QdlCommand *, WorkbookControl *);
static bool cmd_replaced_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdReplaced, cmd_replaced_undo, cmd_replaced_redo, nullptr)

static bool put_contents(const std::vector<OwnedRegion> &contents, WorkbookControl *wbc)
{
    for (const OwnedRegion &region : contents)
        cellregion_restore(region.get(), PASTE_CONTENT, QDL_CMD_CONTEXT(wbc));
    return false;
}

static bool cmd_replaced_redo(QdlCommand *cmd, WorkbookControl *wbc)
{
    return put_contents(static_cast<CmdReplaced *>(cmd)->after, wbc);
}

static bool cmd_replaced_undo(QdlCommand *cmd, WorkbookControl *wbc)
{
    return put_contents(static_cast<CmdReplaced *>(cmd)->before, wbc);
}

static bool register_replaced(WorkbookControl *wbc, Sheet *sheet, const std::vector<OwnedRegion> &before,
                              const char *descriptor)
{
    g_return_val_if_fail(IS_SHEET(sheet), true);
    g_return_val_if_fail(!before.empty(), true);
    auto *me = CmdReplaced_new();
    me->sheet = sheet;
    me->descriptor = descriptor;
    ChangedCells changed = {sheet, {}, GUARD_LOCKED};
    for (const OwnedRegion &region : before) {
        // The end is inclusive, hence the -1: a region based at column 2 with 3 columns ends at
        // column 4.
        const Range range = {region->base, {region->base.col + region->cols - 1, region->base.row + region->rows - 1}};
        changed.ranges.push_back(range);
        // Shares the region by taking a reference; the caller's vector keeps its own and may be
        // released independently.
        me->before.emplace_back(cellregion_ref(region.get()));
        // Reads what the sheet holds now, so this function must be called after the changes have
        // been made.
        me->after.emplace_back(cellregion_save(sheet, &range));
        me->size += int(region->content.size());
    }
    me->changed_cells = {std::move(changed)};
    return push_changed(wbc, me);
}

bool cmd_solver(WorkbookControl *wbc, Sheet *sheet, const std::vector<OwnedRegion> &before)
{
    return register_replaced(wbc, sheet, before, _("Solver"));
}

bool cmd_scenario_mngr(WorkbookControl *wbc, Sheet *sheet, const std::vector<OwnedRegion> &before)
{
    return register_replaced(wbc, sheet, before, _("Scenario Show"));
}
