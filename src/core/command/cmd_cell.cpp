#include "core/command/cmd_cell.h"

#include "core/base/text.h"
#include "core/command/autocorrect.h"
#include "core/command/object_changes.h"
#include "core/formula/format_suggest.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/formula/typed_text.h"
#include "core/io/cmd_context.h"
#include "core/prefs/prefs.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

// The style with the number format that suits the result of a formula, or null.
static OwnedStyle suggested_style(const QdlExpr *expr, Sheet *sheet, const CellPos &pos)
{
    EvalPos ep;
    eval_pos_init(&ep, sheet, &pos);
    const OwnedFormat format(auto_style_format_suggest(expr, &ep));
    if (!format)
        return nullptr;
    OwnedStyle style(mstyle_new());
    mstyle_set_format(style.get(), format.get());
    return style;
}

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
struct CmdSetTextFields {
    CellPos pos;
    std::string text;
    Owned<PangoAttrList, pango_attr_list_unref> markup; // or null
    bool has_user_format; // the cell had a number format: a formula doesn't suggest another
    OwnedRegion old_contents;
};
} // namespace

static bool cmd_set_text_undo(QdlCommand *, WorkbookControl *);
static bool cmd_set_text_redo(QdlCommand *, WorkbookControl *);
static void cmd_set_text_repeat(const QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdSetText, cmd_set_text_undo, cmd_set_text_redo, cmd_set_text_repeat)

static bool cmd_set_text_undo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdSetText *>(cmd);
    return cellregion_restore(me->old_contents.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
}

static bool cmd_set_text_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdSetText *>(cmd);
    const Range here = {me->pos, me->pos};
    Cell *cell = sheet_cell_fetch(me->sheet, me->pos.col, me->pos.row);
    sheet_cell_set_text(cell, me->text.c_str(), me->markup.get());
    if (cell_has_expr(cell) && !me->has_user_format)
        if (OwnedStyle style = suggested_style(cell->base.expression, me->sheet, me->pos))
            sheet_apply_style(me->sheet, &here, style.release());
    sheet_cols_widen_for_numbers(me->sheet, &here);
    return false;
}

static void cmd_set_text_repeat(const QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<const CmdSetText *>(cmd);
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    cmd_set_text(wbc, sv_sheet(sv), &sv->edit_pos, me->text.c_str(), me->markup.get());
}

bool cmd_set_text(WorkbookControl *wbc, Sheet *sheet, const CellPos *pos, const char *new_text, PangoAttrList *markup)
{
    g_return_val_if_fail(IS_SHEET(sheet), true);
    g_return_val_if_fail(new_text != nullptr, true);
    if (cell_is_partial_array(sheet_cell_get(sheet, pos->col, pos->row))) {
        qdl_cmd_context_error_splits_array(QDL_CMD_CONTEXT(wbc), _("Set Text"), nullptr);
        return true;
    }
    auto *me = CmdSetText_new();
    me->sheet = sheet;
    me->pos = *pos;
    me->text = autocorrect_tool(new_text);
    if (markup)
        me->markup.reset(pango_attr_list_ref(markup));
    const Range range = {*pos, *pos};
    me->title = _("Set Text");
    me->changed_cells = {{sheet, {range}, GUARD_LOCKED}};
    me->old_contents.reset(cellregion_save(sheet, &range));
    me->has_user_format = !style_format_is_general(mstyle_get_format(sheet_style_get(sheet, pos->col, pos->row)));
    me->descriptor = text_printf(_("Typing \"%s\" in %s"), quoted_beginning(me->text.c_str()).c_str(),
                                 cmd_cell_pos_name_utility(sheet, pos).c_str());
    return command_push_undo(wbc, me);
}

// ---- Typing into the whole selection

namespace
{
struct CmdAreaSetTextFields {
    ParsePos pp;
    std::string text;
    bool as_array;
    std::vector<Range> selection;
    std::vector<OwnedRegion> old_content; // as it was in each range
};
} // namespace

static bool cmd_area_set_text_undo(QdlCommand *, WorkbookControl *);
static bool cmd_area_set_text_redo(QdlCommand *, WorkbookControl *);
static void cmd_area_set_text_repeat(const QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdAreaSetText, cmd_area_set_text_undo, cmd_area_set_text_redo, cmd_area_set_text_repeat)

static bool cmd_area_set_text_undo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdAreaSetText *>(cmd);
    // The last first: ranges may share columns and rows, whose sizes were saved as they went.
    for (; !me->old_content.empty(); me->old_content.pop_back())
        cellregion_restore(me->old_content.back().get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
    return false;
}

static bool cmd_area_set_text_redo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdAreaSetText *>(cmd);
    Sheet *sheet = me->sheet;
    if (me->as_array && !sheet_merge_get_overlap(sheet, &me->selection.front()).empty()) {
        qdl_cmd_context_error_invalid(QDL_CMD_CONTEXT(wbc), _("Set Text"), _("cannot operate on merged cells"));
        return true;
    }

    const char *formula = qdl_expr_char_start_p(me->text.c_str());
    OwnedExpr expr(formula ? qdl_expr_parse_str_simple(formula, &me->pp) : nullptr);
    if (me->as_array && !expr)
        return true;
    const OwnedStyle style = expr && !me->as_array ? suggested_style(expr.get(), sheet, me->pp.eval) : nullptr;

    for (const Range &range : me->selection) {
        me->old_content.emplace_back(cellregion_save(sheet, &range));
        if (me->as_array) {
            cell_set_array_formula(sheet, range.start.col, range.start.row, range.end.col, range.end.row,
                                   expr.release());
            sheet_region_queue_recalc(sheet, &range);
        } else {
            if (sheet_find_cell(sheet, range, cell_is_array)) // its cells can only go together
                sheet_clear_region(sheet, range.start.col, range.start.row, range.end.col, range.end.row,
                                   CLEAR_VALUES | CLEAR_NO_ARRAY_CHECK | CLEAR_NO_RESPAN, QDL_CMD_CONTEXT(wbc));
            sheet_range_set_text(&me->pp, &range, me->text.c_str());
            if (style)
                sheet_apply_style(sheet, &range, mstyle_ref(style.get()));
        }
        sheet_cols_widen_for_numbers(sheet, &range);
        sheet_flag_status_update_range(sheet, &range);
        sheet_queue_respan(sheet, range.start.row, range.end.row);
    }
    sheet_redraw_all(sheet, false);
    return false;
}

static void cmd_area_set_text_repeat(const QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<const CmdAreaSetText *>(cmd);
    cmd_area_set_text(wbc, wb_control_cur_sheet_view(wbc), me->text.c_str(), me->as_array);
}

bool cmd_area_set_text(WorkbookControl *wbc, SheetView *sv, const char *new_text, bool as_array)
{
    g_return_val_if_fail(IS_SHEET_VIEW(sv), true);
    g_return_val_if_fail(new_text != nullptr, true);
    auto *me = CmdAreaSetText_new();
    me->text = new_text;
    me->selection = selection_get_ranges(sv, false);
    me->as_array = as_array && me->selection.size() == 1 && qdl_expr_char_start_p(new_text);
    if (me->as_array) {
        const CellPos &corner = me->selection.front().start;
        parse_pos_init(&me->pp, nullptr, sv_sheet(sv), corner.col, corner.row);
    } else {
        parse_pos_init_editpos(&me->pp, sv);
    }
    me->sheet = me->pp.sheet;
    me->title = _("Set Text");
    me->changed_cells = {{me->sheet, me->selection}};
    me->descriptor = text_printf(_("Typing \"%s\""), quoted_beginning(new_text).c_str());
    return command_push_undo(wbc, me);
}

// ---- Clearing

namespace
{
struct CmdClearFields {
    SheetClearFlags clear_flags;
    std::vector<Range> selection;
    std::vector<OwnedRegion> old_content; // as it was in each range
    ObjectChanges objects;                // the comments
};
} // namespace

static bool cmd_clear_undo(QdlCommand *, WorkbookControl *);
static bool cmd_clear_redo(QdlCommand *, WorkbookControl *);
static void cmd_clear_repeat(const QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdClear, cmd_clear_undo, cmd_clear_redo, cmd_clear_repeat)

static bool cmd_clear_undo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdClear *>(cmd);
    PasteFlags flags = {};
    if (me->clear_flags & CLEAR_VALUES)
        flags |= PASTE_CONTENT;
    if (me->clear_flags & CLEAR_FORMATS)
        flags |= PASTE_FORMATS;
    for (; !me->old_content.empty(); me->old_content.pop_back()) // the last first, as above
        if (flags)
            cellregion_restore(me->old_content.back().get(), flags, QDL_CMD_CONTEXT(wbc));
    object_places_change(me->sheet, me->objects.after, me->objects.before);

    if (SheetView *sv = sheet_get_view(me->sheet, wb_control_view(wbc))) {
        sv_selection_reset(sv);
        for (const auto &[start, end] : me->selection)
            sv_selection_add_range(sv, start.col, start.row, start.col, start.row, end.col, end.row);
    }
    return false;
}

static bool cmd_clear_redo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdClear *>(cmd);
    me->objects.before = object_places(me->sheet);
    for (const Range &range : me->selection) {
        me->old_content.emplace_back(cellregion_save(me->sheet, &range));
        sheet_clear_region(me->sheet, range.start.col, range.start.row, range.end.col, range.end.row,
                           me->clear_flags | CLEAR_NO_ARRAY_CHECK | CLEAR_RECALC_DEPS, QDL_CMD_CONTEXT(wbc));
    }
    me->objects.after = object_places(me->sheet);
    return false;
}

static void cmd_clear_repeat(const QdlCommand *cmd, WorkbookControl *wbc)
{
    cmd_selection_clear(wbc, static_cast<const CmdClear *>(cmd)->clear_flags);
}

static std::string cleared_things(SheetClearFlags flags)
{
    if (flags == (CLEAR_VALUES | CLEAR_FORMATS | CLEAR_COMMENTS))
        return _("all");
    std::string things;
    for (const auto &[flag, name] : {std::pair(CLEAR_VALUES, _("contents")), std::pair(CLEAR_FORMATS, _("formats")),
                                     std::pair(CLEAR_COMMENTS, _("comments"))})
        if (flags & flag)
            things += (things.empty() ? "" : ", ") + std::string(name);
    return things;
}

bool cmd_selection_clear(WorkbookControl *wbc, SheetClearFlags clear_flags)
{
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    g_return_val_if_fail(sv != nullptr, true);
    auto *me = CmdClear_new();
    me->sheet = sv_sheet(sv);
    me->clear_flags = clear_flags;
    me->selection = selection_get_ranges(sv, false);
    me->title = _("Clear");
    me->changed_cells = {{me->sheet, me->selection}};
    me->descriptor = text_printf(_("Clearing %s in %s"), cleared_things(clear_flags).c_str(),
                                 cmd_range_list_to_string_utility(me->sheet, me->selection).c_str());
    return command_push_undo(wbc, me);
}
