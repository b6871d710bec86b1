/*
 * Builds the undoable commands that type a text into one cell, type it into the selected ranges,
 * or clear ranges. The cmd_ functions record in `changed_cells` what will be touched and push a
 * command; its redo makes the change, and its undo writes saved regions back. For a single cell,
 * and for formulas in a selection, undo also keeps what was made, and the next redo restores that
 * instead of reading the text again. Repeating builds a new command at the current cursor or
 * selection, with saved contents of its own.
 */
#include "core/command/cmd_cell.h"

#include "base/text.h"
#include "core/command/autocorrect.h"
#include "core/command/command.h"
#include "core/command/kept_weight.h"
#include "core/formula/format_suggest.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/formula/typed_text.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/prefs/prefs.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_sizes.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/autofit.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/merge.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/range_guard.h"
#include "core/style/hyperlink.h"
#include "core/style/sheet_style.h"
#include "core/style/style_row.h"
#include "core/style/validation.h"
#include "core/workbook/frozen_panes.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

// The beginning of a typed text, in quotes, for the descriptor.
static std::string quoted_beginning(const char *text)
{
    bool was_cut;
    const std::string beginning = cmd_descriptor_text_cut(text, qdl_app_prefs->undo_max_descriptor_width, &was_cut);
    return beginning + (was_cut ? "..." : "");
}

// ---- Typing into one cell

namespace
{
// `old_contents` is saved once, before the command is pushed, and serves every undo. `result` is
// empty until the first undo, which is how redo knows whether it has to type or to restore.
struct CmdSetText : QdlCommand {
    CellPos pos;
    std::string text;
    Owned<PangoAttrList, pango_attr_list_unref> markup; // or null
    OwnedRegion old_contents;
    OwnedRegion result; // once it was undone: a sheet of another workbook may have another name when this is redone
    std::vector<Range> left_selection; // where one had gone on from here, once it was undone
    CellPos left_cursor;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void lead_cursor(WorkbookControl *wbc, bool is_undo) override;
    void repeat(WorkbookControl *wbc) const override;
};
} // namespace

// Whoever undoes a wrong number types the right one next: it belongs into the same cell, if that is seen. A redo is followed by the
// next cell, as the typing was, unless the cursor was taken elsewhere.
void CmdSetText::lead_cursor(WorkbookControl *wbc, bool is_undo)
{
    SheetView *sv = sheet_get_view(sheet, wb_control_view(wbc));
    // The selection returns only if the cursor still stands on the cell where undo had put it.
    if (!is_undo) {
        if (sv && sv->edit_pos == pos && !left_selection.empty())
            sv_selection_restore(sv, left_selection, left_cursor);
        return;
    }
    // What an earlier undo noted must not be used by the next redo if this undo leaves the cursor
    // alone.
    left_selection.clear();
    // The cursor stays where it is if the sheet has no view here, if it is already on the cell, or
    // if the cell is in a hidden row or out of reach.
    if (!sv || sv->edit_pos == pos || sheet_row_is_hidden(sheet, pos.row) || !(cell_in_reach(sv, pos) == pos))
        return;
    left_selection = sv->selections;
    left_cursor = sv->edit_pos_real;
    // A selection that one walks through while typing is kept, and only the cursor moves in it:
    // with B2:B5 selected and the cursor gone on to B3, undoing B2 leads back to B2 and B2:B5
    // stays selected. A cell outside the first range is selected alone.
    const bool is_walked = range_contains(&sv->selections.front(), pos.col, pos.row);
    sv_selection_restore(sv, is_walked ? left_selection : std::vector<Range>{{pos, pos}}, pos);
}

Outcome CmdSetText::undo(WorkbookControl *wbc)
{
    const Range here = {pos, pos};
    // This must be saved before the next line writes the old contents over it.
    result.reset(cellregion_save(sheet, &here));
    return cellregion_restore(old_contents.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
}

Outcome CmdSetText::redo(WorkbookControl *wbc)
{
    if (result)
        return cellregion_restore(result.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
    const Range here = {pos, pos};
    Cell *cell = sheet_cell_fetch(sheet, pos.col, pos.row);
    // The link is handled while the cell still holds its old text.
    hlink_follow_text(cell, text);
    sheet_cell_set_text(cell, text.c_str(), markup.get());
    sheet_autofit(sheet, &here);
    return Outcome::DONE;
}

// A repeated text must be as valid there as one that is typed.
static void judge_repeated(WorkbookControl *wbc, Outcome outcome)
{
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    const CellPos &pos = sv->edit_pos;
    // Only a command that was done is judged; after a refusal there is nothing of it to take back,
    // and taking back would hit an earlier command.
    if (outcome == Outcome::DONE && validation_eval(wbc, sheet_style_get(sv_sheet(sv), pos.col, pos.row), sv_sheet(sv),
                                                    &pos, nullptr) != VALIDATION_STATUS_VALID)
        command_take_back(wbc);
}

void CmdSetText::repeat(WorkbookControl *wbc) const
{
    // The text goes to the cursor of the sheet that is current now, not to `pos`.
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    judge_repeated(wbc, cmd_set_text(wbc, sv_sheet(sv), &sv->edit_pos, text.c_str(), markup.get()));
}

Outcome cmd_set_text(WorkbookControl *wbc, Sheet *sheet, const CellPos *pos, const char *new_text,
                     PangoAttrList *markup)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    g_return_val_if_fail(new_text != nullptr, Outcome::REFUSED);
    const Cell *cell = sheet_cell_get(sheet, pos->col, pos->row);
    // A single cell of an array formula can't be changed alone, so this is refused before a
    // command exists.
    if (cell_is_partial_array(cell)) {
        qdl_cmd_context_error_splits_array(QDL_CMD_CONTEXT(wbc), nullptr);
        return Outcome::REFUSED;
    }
    auto cmd = std::make_unique<CmdSetText>();
    cmd->sheet = sheet;
    cmd->pos = *pos;
    // An empty place may have no cell, hence the test for null. An unchanged text skips the
    // corrections: a cell that holds "THe" on purpose keeps it when it is opened and confirmed.
    const bool is_unchanged = cell && cell_get_entered_text(cell) == new_text; // somebody only looked at it
    cmd->text = is_unchanged ? new_text : autocorrect_tool(new_text);
    // The command takes a reference of its own, and the caller keeps the one it has.
    if (markup)
        cmd->markup.reset(pango_attr_list_ref(markup));
    const Range range = {*pos, *pos};
    cmd->changed_cells = {{sheet, {range}, GUARD_LOCKED, FILTERED_INCLUDED}}; // somebody went there by its name
    cmd->old_contents.reset(cellregion_save(sheet, &range));
    // The descriptor shows the text after its corrections, as it will stand in the cell.
    cmd->descriptor = text_printf(_("Typing \"%s\" in %s"), quoted_beginning(cmd->text.c_str()).c_str(),
                                  cmd_cell_pos_name_utility(sheet, pos).c_str());
    return command_push_undo(wbc, std::move(cmd));
}

// ---- Typing into the whole selection

// Where a formula says what its results look like, they do so whatever format stood there. Else null.
static OwnedStyle style_for_results(const QdlExpr *expr, Sheet *sheet, const CellPos &pos)
{
    EvalPos ep;
    eval_pos_init(&ep, sheet, &pos);
    // It only matters whether there is a suggestion. The suggested format itself is dropped, and
    // the style sets the general one, which leaves the look to the result.
    const OwnedFormat suggested(auto_style_format_suggest(expr, &ep));
    return OwnedStyle(suggested ? mstyle_new_with_format(style_format_general()) : nullptr);
}

namespace
{
// `old_content` has one region for each range while the command is done and is empty while it is
// undone. `formulas` is filled only between an undo and the next redo, and only if the text is a
// formula.
struct CmdAreaSetText : QdlCommand {
    ParsePos pp;
    std::string text;
    bool as_array;
    std::vector<OwnedRegion> old_content; // as it was in each range
    std::vector<OwnedRegion> formulas;    // that it made, once it was undone

    size_t kept() const override { return kept_weight(old_content, formulas); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void repeat(WorkbookControl *wbc) const override;
};
} // namespace

Outcome CmdAreaSetText::undo(WorkbookControl *wbc)
{
    // Plain text can simply be typed again from `text`, so only formulas are kept.
    if (qdl_expr_char_start_p(text.c_str()))
        for (const Range &range : seen())
            formulas.emplace_back(cellregion_save(sheet, &range));
    // The last first: ranges may share columns and rows, whose sizes were saved as they went.
    for (; !old_content.empty(); old_content.pop_back())
        (void)cellregion_restore(old_content.back().get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
    return Outcome::DONE;
}

// The tests stand before the first save and the first change, so a refusal leaves the sheet and
// `old_content` as they were.
Outcome CmdAreaSetText::redo(WorkbookControl *wbc)
{
    // Undo has emptied `old_content`, so it is filled again here before the formulas are written
    // back.
    if (!formulas.empty()) {
        for (const Range &range : seen())
            old_content.emplace_back(cellregion_save(sheet, &range));
        // The exchange empties `formulas` for the next undo, while the loop still holds the
        // regions it walks through.
        for (const OwnedRegion &made : std::exchange(formulas, {}))
            (void)cellregion_restore(made.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
        return Outcome::DONE;
    }
    if (as_array && !sheet_merge_get_overlap(sheet, &seen().front()).empty()) {
        qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc),
                               _("An array formula can't stand in merged cells. Split them first."));
        return Outcome::REFUSED;
    }

    const char *formula = qdl_expr_char_start_p(text.c_str());
    // If a formula can't be parsed, `expr` is null. An array formula is then refused, while
    // without an array the text is still typed into the cells as it stands.
    OwnedExpr expr(formula ? qdl_expr_parse_str_simple(formula, &pp) : nullptr);
    if (as_array && !expr)
        return Outcome::REFUSED;

    uint64_t cells = 0;
    // The width is widened before it is multiplied: 3000 columns by 1000000 rows are 3000000000
    // cells, more than an int of 32 bits can hold.
    for (const Range &range : seen())
        cells += uint64_t(range_width(&range)) * range_height(&range);
    // The count goes into the first place for formulas and into the second for other texts, with 0
    // in the other.
    if (cells_exceed_memory(expr ? cells : 0, expr ? 0 : cells, QDL_CMD_CONTEXT(wbc)))
        return Outcome::REFUSED;
    // Asked once, for the cell at which the formula is parsed, and then used for every range.
    const OwnedStyle style = expr && !as_array ? style_for_results(expr.get(), sheet, pp.eval) : nullptr;

    for (const Range &range : seen()) {
        old_content.emplace_back(cellregion_save(sheet, &range));
        if (as_array) {
            // The expression is given away here and can't be used a second time. That fits,
            // because `as_array` is set only where a single range is selected.
            cell_set_array_formula(sheet, range.start.col, range.start.row, range.end.col, range.end.row,
                                   expr.release());
            sheet_region_queue_recalc(sheet, &range);
        } else {
            if (sheet_find_record(sheet, range, cell_is_array)) // its cells can only go together
                sheet_clear_region(sheet, range.start.col, range.start.row, range.end.col, range.end.row,
                                   CLEAR_VALUES | CLEAR_NO_ARRAY_CHECK | CLEAR_NO_RESPAN, QDL_CMD_CONTEXT(wbc));
            // As with a single cell, links are handled before the new text replaces the old.
            if (sheet_style_region_contains_link(sheet, &range))
                sheet_each_record(sheet, range, [&](const Cell *cell) { hlink_follow_text(cell, text); });
            sheet_range_set_text(&pp, &range, text.c_str());
            // Each range is handed a reference of its own, and `style` keeps one for the next
            // range.
            if (style)
                sheet_apply_style(sheet, &range, mstyle_ref(style.get()));
        }
        sheet_autofit(sheet, &range);
        sheet_flag_status_update_range(sheet, &range);
        // The clearing above was told not to do this, so it is queued once here for all rows of
        // the range.
        sheet_queue_respan(sheet, range.start.row, range.end.row);
    }
    sheet_redraw_all(sheet, false);
    return Outcome::DONE;
}

void CmdAreaSetText::repeat(WorkbookControl *wbc) const
{
    // The text is typed into what is selected now, and judged by the cell at the cursor.
    judge_repeated(wbc, cmd_area_set_text(wbc, wb_control_cur_sheet_view(wbc), text.c_str(), as_array));
}

Outcome cmd_area_set_text(WorkbookControl *wbc, SheetView *sv, const char *new_text, bool as_array)
{
    g_return_val_if_fail(IS_SHEET_VIEW(sv), Outcome::REFUSED);
    g_return_val_if_fail(new_text != nullptr, Outcome::REFUSED);
    auto cmd = std::make_unique<CmdAreaSetText>();
    cmd->text = new_text;
    const std::vector<Range> selection = selection_get_ranges(sv, false);
    // A wish for an array is dropped without a message if several ranges are selected or the text
    // is no formula; the text is then typed in the ordinary way.
    cmd->as_array = as_array && selection.size() == 1 && qdl_expr_char_start_p(new_text);
    // An array formula is read from the upper left corner of its range, any other text from the
    // cursor: with B2:B4 selected and the cursor on B4, that is B2 for the array and B4 otherwise.
    if (cmd->as_array) {
        const CellPos &corner = selection.front().start;
        parse_pos_init(&cmd->pp, nullptr, sv_sheet(sv), corner.col, corner.row);
    } else {
        parse_pos_init_editpos(&cmd->pp, sv);
    }
    cmd->sheet = cmd->pp.sheet;
    // An array has to fill its whole range, so filtered rows refuse it, while ordinary typing
    // leaves them out.
    cmd->changed_cells = {{cmd->sheet, selection, GUARD_ALL, cmd->as_array ? FILTERED_REFUSED : FILTERED_LEFT_OUT}};
    cmd->descriptor = text_printf(_("Typing \"%s\""), quoted_beginning(new_text).c_str());
    return command_push_undo(wbc, std::move(cmd));
}

// ---- Clearing

namespace
{
// The cells come back from `old_content`, the comments from `objects`. `has_removed_links` tells
// undo that the formats have changed although only contents were to be cleared.
struct CmdClear : QdlCommand {
    SheetClearFlags clear_flags;
    bool has_removed_links = false;
    std::vector<OwnedRegion> old_content; // as it was in each range
    ObjectChanges objects;                // the comments

    size_t kept() const override { return kept_weight(old_content, objects); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void repeat(WorkbookControl *wbc) const override;
};
} // namespace

Outcome CmdClear::undo(WorkbookControl *wbc)
{
    // Only what was cleared is written back. Clearing the contents of a linked cell gives both
    // flags, since its link went too; clearing comments alone gives none, and then the regions are
    // just dropped.
    PasteFlags flags = {};
    if (clear_flags & CLEAR_VALUES)
        flags |= PASTE_CONTENT;
    if (clear_flags & CLEAR_FORMATS || has_removed_links)
        flags |= PASTE_FORMATS;
    for (; !old_content.empty(); old_content.pop_back()) // the last first, as above
        if (flags)
            (void)cellregion_restore(old_content.back().get(), flags, QDL_CMD_CONTEXT(wbc));
    object_places_change(sheet, objects.after, objects.before);

    // The cleared ranges are selected again, each with its first cell as the cursor, if the sheet
    // has a view here.
    if (SheetView *sv = sheet_get_view(sheet, wb_control_view(wbc))) {
        sv_selection_reset(sv);
        for (const auto &[start, end] : changed_cells.front().ranges)
            sv_selection_add_range(sv, start.col, start.row, start.col, start.row, end.col, end.row);
    }
    return Outcome::DONE;
}

Outcome CmdClear::redo(WorkbookControl *wbc)
{
    // Places are noted before and after all the clearing, so that undo can lead from one state to
    // the other.
    objects.before = object_places(sheet);
    for (const Range &range : seen()) {
        old_content.emplace_back(cellregion_save(sheet, &range));
        sheet_clear_region(sheet, range.start.col, range.start.row, range.end.col, range.end.row,
                           clear_flags | CLEAR_NO_ARRAY_CHECK | CLEAR_RECALC_DEPS, QDL_CMD_CONTEXT(wbc));
        if (clear_flags & CLEAR_VALUES) {
            // The right side of `|=` is evaluated each time, so links are removed from every range
            // even after the first was found.
            has_removed_links |= sheet_links_remove(sheet, range);
            sheet_fit_moved(sheet, range);
        }
    }
    objects.after = object_places(sheet);
    return Outcome::DONE;
}

void CmdClear::repeat(WorkbookControl *wbc) const
{
    (void)cmd_selection_clear(wbc, clear_flags);
}

static std::string cleared_things(SheetClearFlags flags)
{
    // The flags must be exactly these three for "all". Otherwise the names are joined: values and
    // comments give "contents, comments".
    if (flags == (CLEAR_VALUES | CLEAR_FORMATS | CLEAR_COMMENTS))
        return _("all");
    std::string things;
    for (const auto &[flag, name] : {std::pair(CLEAR_VALUES, _("contents")), std::pair(CLEAR_FORMATS, _("formats")),
                                     std::pair(CLEAR_COMMENTS, _("comments"))})
        if (flags & flag)
            things += (things.empty() ? "" : ", ") + std::string(name);
    return things;
}

Outcome cmd_clear(WorkbookControl *wbc, Sheet *sheet, const std::vector<Range> &ranges, SheetClearFlags clear_flags)
{
    auto cmd = std::make_unique<CmdClear>();
    cmd->sheet = sheet;
    cmd->clear_flags = clear_flags;
    cmd->brings_styles = true;
    // This single entry is also where undo finds the ranges to select, so it must stay the first.
    cmd->changed_cells = {{sheet, ranges, GUARD_CELLS}};
    cmd->descriptor = text_printf(_("Clearing %s in %s"), cleared_things(clear_flags).c_str(),
                                  cmd_range_list_to_string_utility(sheet, ranges).c_str());
    return command_push_undo(wbc, std::move(cmd));
}

// Repeating a clearing comes through here too, and so takes the ranges selected at that time, not
// those of the first command.
Outcome cmd_selection_clear(WorkbookControl *wbc, SheetClearFlags clear_flags)
{
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    g_return_val_if_fail(sv != nullptr, Outcome::REFUSED);
    return cmd_clear(wbc, sv_sheet(sv), selection_get_ranges(sv, false), clear_flags);
}
