/*
 * Supplies the actions for the clipboard, for clearing, deleting, filling and selecting cells, for
 * managing sheets, and for searching, replacing and repeating, as the table that edit_actions()
 * returns. An entry joins texts and a shortcut to a handler that takes the control of the window.
 * The handlers first settle what they apply to, such as the text being typed, a range being
 * picked, the selected objects or the selected cells, and then leave the change itself to a
 * command function. Clipboard actions and F4 must ask about a running edit first, because the same
 * keys then belong to the text.
 */
#include "app/actions.h"

#include "base/text.h"
#include "core/command/cmd_cell.h"
#include "core/command/cmd_fill.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_paste.h"
#include "core/command/cmd_replace.h"
#include "core/command/cmd_sheet.h"
#include "core/command/command.h"
#include "core/command/object_clipboard.h"
#include "core/command/select_related.h"
#include "core/formula/range_text.h"
#include "core/formula/recalc.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/merge.h"
#include "core/sheet/search.h"
#include "core/value/cell_name.h"
#include "core/workbook/application.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/select_range.h"
#include "dialogs/dialogs.h"
#include "gui/grid_objects.h"
#include "gui/range_selection.h"
#include "gui/sheet_tabs.h"
#include "tools/tools.h"
#include "widgets/dialog.h"
#include "widgets/expr_entry.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// ---- The clipboard

// The text field that is being typed into, if any: it has a clipboard of its own.
static GtkEditable *focused_text(WorkbookControlGUI *wbcg)
{
    // A cell being edited comes before the focus: its entry is returned even if another widget has
    // the keys at that moment.
    if (wbcg_is_editing(wbcg))
        return GTK_EDITABLE(wbcg_get_entry(wbcg));
    // The window may have no focus widget at all. GTK_IS_EDITABLE is false for null, so that case
    // and a focus on something without text both end in nullptr.
    GtkWidget *focus = gtk_window_get_focus(wbcg_toplevel(wbcg));
    return GTK_IS_EDITABLE(focus) ? GTK_EDITABLE(focus) : nullptr;
}

// The possible targets are tried from the narrowest to the widest: a text field, the range being
// picked, the selected objects, and last the cells. The first that applies is the only one served.
static void cut_or_copy(WorkbookControlGUI *wbcg, bool is_cut)
{
    // Both GTK calls return nothing; the return is there to end the function once the text field
    // has been served.
    if (GtkEditable *text = focused_text(wbcg))
        return is_cut ? gtk_editable_cut_clipboard(text) : gtk_editable_copy_clipboard(text);
    // Only a cut has to ask here. A copy leaves the sheet as it is and goes on.
    if (is_cut && wbcg_edit_guru_refuses(wbcg))
        return;
    // While a range is being picked, the range shown for it is taken and not the selection of the
    // sheet. The call gets false where the one for objects gets is_cut, so a cut that comes this
    // far only copies.
    if (const SheetControlGUI *picking = wbcg->rangesel)
        return qdl_app_clipboard_cut_copy(wbcg, false, picking->view, &picking->rangesel.shown, true);
    SheetView *sv = wb_control_cur_sheet_view(wbcg);
    // The keys of selected_objects are the objects themselves; the clipboard wants them as a plain
    // list.
    std::vector<SheetObject *> objects;
    for (const auto &selected : wbcg_cur_scg(wbcg)->selected_objects)
        objects.push_back(selected.first);
    // Objects win over cells: with one drawing selected while the cell selection is A1:B2, only
    // the drawing goes to the clipboard.
    if (!objects.empty())
        qdl_app_clipboard_cut_copy_obj(wbcg, is_cut, sv, objects);
    else
        is_cut ? sv_selection_cut(sv, wbcg) : sv_selection_copy(sv, wbcg);
}

// A copied drawing may come to lie upon another one. The next keys are for it where they were for its original, also when that
// was cut; whoever was among the cells types on there.
static void paste_and_select(WorkbookControlGUI *wbcg)
{
    // Whether the keys were among the cells has to be noted before the paste, as the decision
    // below is about the state that the user started from.
    SheetControlGUI *scg = wbcg_cur_scg(wbcg);
    const bool among_cells = scg->selected_objects.empty();
    const Sheet *sheet = wbcg_cur_sheet(wbcg);
    // A copy and not a reference: the paste adds to the sheet's own list, and the new objects are
    // found by comparing the two.
    const std::vector<SheetObject *> before = sheet->sheet_objects;
    cmd_paste_to_selection(wbcg, wb_control_cur_sheet_view(wbcg), PASTE_ALL);
    const CellRegion *pasted = qdl_app_clipboard_contents_get();
    // The selection moves only if objects were on the clipboard, the sheet now has more of them
    // than before, and either an object was selected or the pasted ones had been cut. A drawing
    // that was copied and is pasted from among the cells fails the second test, so typing goes on
    // in the cells.
    if (!pasted || !cellregion_is_of_objects(pasted) || (among_cells && !pasted->objects_were_cut) ||
        sheet->sheet_objects.size() <= before.size())
        return;
    scg_object_unselect(scg, nullptr);
    // The loop runs over a copy, so it stays valid should selecting an object alter the sheet's
    // list. With {a, b} before and {a, b, c} now, only c is selected.
    for (SheetObject *object : std::vector(sheet->sheet_objects))
        if (!std::ranges::count(before, object))
            scg_object_select(scg, object);
}

// As with a cut, a text field is served without asking whether a guru is open; the question
// matters only where cells would change.
static void paste(WorkbookControlGUI *wbcg)
{
    if (GtkEditable *text = focused_text(wbcg))
        gtk_editable_paste_clipboard(text);
    else if (!wbcg_edit_guru_refuses(wbcg))
        paste_and_select(wbcg);
}

// ---- Delete and fill

static void delete_rows(WorkbookControlGUI *wbcg)
{
    // Null means that there is no range to work on, and nothing is deleted. Otherwise only the
    // rows of the range count: a selection that starts at row 4 and is three rows high removes
    // three rows from row 4 on, however wide it is.
    if (const Range *r = first_selected_range(wbcg, _("Delete")))
        (void)cmd_delete_rows(wbcg, wbcg_cur_sheet(wbcg), r->start.row, range_height(r));
}

static void delete_columns(WorkbookControlGUI *wbcg)
{
    // The counterpart of delete_rows(): here the first column and the width count, and the height
    // does not matter.
    if (const Range *r = first_selected_range(wbcg, _("Delete")))
        (void)cmd_delete_cols(wbcg, wbcg_cur_sheet(wbcg), r->start.col, range_width(r));
}

// Where merged regions begin in the range, it reaches to their ends.
static void grow_over_merges(const Sheet *sheet, Range *range)
{
    // Growing may bring further merged regions into reach, so passes are made until one adds
    // nothing. A1:B2 with B2:C3 merged grows to A1:C3; that now touches a merged C1:D1 and grows
    // to A1:D3; the third pass finds no change and ends the loop.
    for (bool grown = true; grown;) {
        grown = false;
        for (const Range &merged : sheet_merge_get_overlap(sheet, range)) {
            // The comparison has to come before the range is moved. After the assignment no region
            // could reach beyond the range, and the loop would stop after its first pass.
            grown |= merged.end.col > range->end.col || merged.end.row > range->end.row;
            range->end = {std::max(range->end.col, merged.end.col), std::max(range->end.row, merged.end.row)};
        }
    }
}

// What stands at the beginning of the selection is continued over the rest of it.
static void autofill(WorkbookControlGUI *wbcg)
{
    const Range *target = first_selected_range(wbcg, _("Autofill"));
    if (!target)
        return;
    Sheet *sheet = wbcg_cur_sheet(wbcg);
    // A copy, since base shrinks and grows below while target must keep the whole selection as the
    // area to fill.
    Range base = *target;
    // One call for each direction. If either answers true, the command ends without a message.
    if (range_trim(sheet, &base, true) || range_trim(sheet, &base, false))
        return;
    // This must follow the trimming, which may leave base ending inside a merged region: with
    // A1:B2 merged and its contents in A1, base has to reach to B2 again.
    grow_over_merges(sheet, &base);
    const CellPos end = target->end;
    // Base may have grown past the selection along with a merged region, hence >= and not ==.
    if (base.end.col >= end.col && base.end.row >= end.row)
        return qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbcg),
                                      _("Nothing is left to fill. Select also the empty cells below or beside those "
                                        "that begin the series."));
    // One command fills in one direction only, the one with more room, and a tie goes to the
    // right. Base is stretched to the selection's edge in the other direction. With A1:E3 selected
    // and A1:B1 filled, three columns and two rows are free, so base becomes A1:B3 and is
    // continued to column E.
    if (end.col - base.end.col >= end.row - base.end.row)
        base.end.row = end.row; // to the right
    else
        base.end.col = end.col;
    // Only a command that went through is offered for repeating. What is registered is this
    // function and not the ranges worked out above.
    if (!refused(cmd_autofill(wbcg, sheet, false, base.start.col, base.start.row, range_width(&base),
                              range_height(&base), end.col, end.row, false)))
        repeat_by<autofill>(wbcg);
}

// ---- Sheets

static void remove_sheet(WorkbookControlGUI *wbcg)
{
    // Without a current sheet there is nothing to remove, and the action does nothing;
    // rename_sheet() keeps to the same rule.
    if (SheetControlGUI *scg = wbcg_cur_scg(wbcg))
        scg_delete_sheet_if_possible(scg);
}

static void rename_sheet(WorkbookControlGUI *wbcg)
{
    if (SheetControlGUI *scg = wbcg_cur_scg(wbcg))
        scg_rename_sheet(scg);
}

// ---- Replace

static void show_cell(WorkbookControlGUI *wbcg, Sheet *sheet, const CellPos &pos)
{
    if (!sheet->visibility) // the question says where it is
        return;
    // The sheet has to come to the front first, because the update below is given the current
    // sheet view, which must by then be the one of this sheet.
    wb_view_sheet_focus(wb_control_view(wbcg), sheet);
    select_range(wbcg, sheet, {pos, pos});
    sv_update(wb_control_cur_sheet_view(wbcg)); // before the question is asked
}

// Gives the command the user's answer from the dialog, or 0 after a notice that leaves no choice.
static int ask_about_replacement(WorkbookControlGUI *wbcg, SearchReplace &request,
                                 const SearchReplaceQuestion &question)
{
    const std::string cell = cell_coord_name(question.pos.col, question.pos.row);
    // This kind offers nothing to decide: the user is only told, and the cell is not brought into
    // view.
    if (question.kind == SearchReplaceQuestion::UNREADABLE) {
        const std::string text = text_printf(
            _("In cell %s, the current contents\n        %s\nwould have been replaced by\n        %s\nwhich is "
              "invalid.\n\nThe replace has been aborted and nothing has been changed."),
            cell.c_str(), question.old_text, question.new_text);
        quadrel_notice(wbcg_toplevel(wbcg), GTK_MESSAGE_ERROR, text.c_str());
        return 0;
    }
    show_cell(wbcg, question.sheet, question.pos);
    const char *sheet = question.sheet->name_unquoted.c_str();
    // The dialog says where the text is: "Sheet1!B3" for the contents of a cell, "Comment in cell
    // Sheet1!B3" for its comment.
    const std::string location = question.kind == SearchReplaceQuestion::CHANGE_CELL
                                     ? std::string(sheet) + "!" + cell
                                     : text_printf(_("Comment in cell %s!%s"), sheet, cell.c_str());
    return dialog_search_replace_query(wbcg, request, location.c_str(), question.old_text, question.new_text);
}

static void run_replace(WorkbookControlGUI *wbcg, SearchReplace &request)
{
    // The function is stored in the very request that it refers to. The request must therefore
    // stay in place until the command is done, and a copy of it would still ask with the original.
    request.query_func = [wbcg, &request](const SearchReplaceQuestion &question) {
        return ask_about_replacement(wbcg, request, question);
    };
    (void)cmd_search_replace(wbcg, wbcg_cur_sheet(wbcg), request);
}

// ---- Repeat

// F4 belongs to the text while one is typed: it changes the reference at the cursor.
static void repeat(WorkbookControlGUI *wbcg)
{
    // There are three outcomes: a running edit gets its reference changed, the cells get the last
    // command again, and with the keys among objects or while a guru refuses, nothing happens.
    if (wbcg_is_editing(wbcg))
        qdl_expr_entry_cycle_reference(wbcg_get_entry_logical(wbcg));
    else if (!scg_is_among_objects(wbcg_cur_scg(wbcg)) &&
             !wbcg_edit_guru_refuses(wbcg)) // nobody sees the cells that it would change
        command_repeat(wbcg);
}

// Turns a function that takes a sheet view into a handler of the form that the table needs. The
// function is a template argument, so each use is a plain function without any data of its own.
template <auto select>
static void select_related(WorkbookControlGUI *wbcg)
{
    select(wb_control_cur_sheet_view(wbcg));
}

// The flags are fixed at compile time because a handler receives nothing but the control. They can
// be joined with |, as EditClearAll does for values, formats and objects.
template <auto flags>
static void clear(WorkbookControlGUI *wbcg)
{
    (void)cmd_selection_clear(wbcg, flags);
}

ActionTable edit_actions()
{
    // The second list is for toggle actions, as format_actions() shows; there are none here.
    return {
        {
            {"EditCut", "edit-cut", N_("Cu_t"), "<control>x", N_("Cut the selection"),
             [](WorkbookControlGUI *wbcg) { cut_or_copy(wbcg, true); }, ACTIONS_PERMANENT},
            {"EditCopy", "edit-copy", N_("_Copy"), "<control>c", N_("Copy the selection"),
             [](WorkbookControlGUI *wbcg) { cut_or_copy(wbcg, false); }, ACTIONS_PERMANENT},
            {"EditPaste", "edit-paste", N_("_Paste"), "<control>v", N_("Paste the clipboard"), paste,
             ACTIONS_PERMANENT},
            {"Repeat", nullptr, N_("Repeat"), "F4", N_("Repeat the previous action"), repeat, ACTIONS_PERMANENT},
            {"EditPasteSpecial", nullptr, N_("P_aste special..."), "<shift><control>V",
             N_("Paste with optional filters and transformations"), dialog_paste_special},

            {"EditClearAll", nullptr, N_("_All"), nullptr,
             N_("Remove contents, formats, comments and what lies on the cells"),
             clear<CLEAR_VALUES | CLEAR_FORMATS | CLEAR_OBJECTS>},
            {"EditClearFormats", nullptr, N_("_Formats"), nullptr, N_("Give the selected cells the standard format"),
             clear<CLEAR_FORMATS>},
            {"EditClearComments", nullptr, N_("Co_mments"), nullptr, N_("Remove the comments of the selected cells"),
             clear<CLEAR_COMMENTS>},
            {"EditClearContent", nullptr, N_("_Contents"), nullptr,
             N_("Empty the selected cells and keep their formats"), clear<CLEAR_VALUES>},

            {"EditDeleteRows", "quadrel-row-delete", N_("_Rows"), nullptr, N_("Remove the rows of the selected cells"),
             delete_rows},
            {"EditDeleteColumns", "quadrel-column-delete", N_("_Columns"), nullptr,
             N_("Remove the columns of the selected cells"), delete_columns},
            {"EditDeleteCells", nullptr, N_("C_ells..."), nullptr,
             N_("Remove the selected cells and move others into their place"), dialog_delete_cells},

            {"EditSelectAll", nullptr, N_("Select _All"), "<control>a", N_("Select all cells in the spreadsheet"),
             [](WorkbookControlGUI *wbcg) { scg_select_all(wbcg_cur_scg(wbcg)); }},
            {"EditSelectColumn", nullptr, N_("Select _Column"), "<control>space", N_("Select an entire column"),
             select_related<sv_select_cur_col>},
            {"EditSelectRow", nullptr, N_("Select _Row"), "<alt>space", N_("Select an entire row"),
             select_related<sv_select_cur_row>},
            {"EditSelectArray", nullptr, N_("Select Arra_y"), "<control>slash", N_("Select an array of cells"),
             select_related<sv_select_cur_array>},
            {"EditSelectDepends", nullptr, N_("Select _Depends"), "<control>bracketright",
             N_("Select all the cells that depend on the current edit cell"), select_related<sv_select_cur_depends>},
            {"EditSelectInputs", nullptr, N_("Select _Inputs"), "<control>bracketleft",
             N_("Select all the cells that are used by the current edit cell"), select_related<sv_select_cur_inputs>},

            {"EditFillAutofill", nullptr, N_("Auto_fill"), nullptr, N_("Continue what the selection begins with"),
             autofill},
            {"EditFillSeries", nullptr, N_("_Series..."), nullptr,
             N_("Fill with numbers or dates that go on step by step"), dialog_fill_series},
            {"CopyDown", nullptr, "", "<control>D", nullptr,
             [](WorkbookControlGUI *wbcg) { (void)cmd_copyrel(wbcg, 0, -1, _("Copy down")); }},
            {"CopyRight", nullptr, "", "<control>R", nullptr,
             [](WorkbookControlGUI *wbcg) { (void)cmd_copyrel(wbcg, -1, 0, _("Copy right")); }},

            {"SheetReorder", nullptr, N_("_Manage Sheets..."), nullptr,
             N_("Order, rename, color and protect the sheets"), dialog_sheet_order},
            {"InsertSheet", nullptr, N_("_Insert"), nullptr, N_("Insert a sheet before this one"), wbcg_insert_sheet},
            {"SheetInsert", nullptr, N_("_Sheet"), nullptr, N_("Insert a sheet before this one"), wbcg_insert_sheet},
            {"InsertSheetAtEnd", nullptr, N_("_Append"), nullptr, N_("Add a sheet after the last one"),
             wbcg_append_sheet},
            {"EditDuplicateSheet", nullptr, N_("_Duplicate"), nullptr, N_("Copy this sheet"),
             [](WorkbookControlGUI *wbcg) { (void)cmd_clone_sheet(wbcg, wbcg_cur_sheet(wbcg)); }},
            {"SheetRemove", nullptr, N_("_Remove"), nullptr, N_("Remove this sheet with all that is on it"),
             remove_sheet},
            {"SheetChangeName", nullptr, N_("Re_name"), nullptr, N_("Change the name of this sheet"), rename_sheet},

            {"EditFind", "edit-find", N_("_Find..."), "<control>F", N_("Search for something"), dialog_search},
            {"EditReplace", "edit-find-replace", N_("R_eplace..."), "<control>H",
             N_("Search for something and replace it with something else"), with(dialog_search_replace, run_replace)},
            {"EditGoto", "go-jump", N_("_Goto cell..."), "<control>G", N_("Jump to a specified cell"),
             dialog_goto_cell},
            {"EditRecalc", nullptr, N_("Recalculate"), "<alt>9", N_("Recalculate the spreadsheet"),
             [](WorkbookControlGUI *wbcg) { workbook_recalc_all(wb_control_workbook(wbcg)); }},
        },
        {}};
}
