/*
 * Carries the state of the window and its sheet over to the actions in menus and toolbars: whether
 * they can be used, what they are called and whether they are ticked. Nothing is remembered here;
 * each call reads the edit, the dialog, the selected object and the sheet anew. The functions are
 * reached through the class, where menu_state_fill puts them.
 */
#include "gui/menu_state.h"

#include "core/sheet/filter.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/sheet_view.h"
#include "gui/sheet_control_gui.h"
#include "gui/status_area.h"

#include <glib/gi18n-lib.h>

// False also when there is no current sheet control, so callers needn't check for one.
static bool edits_object(const WorkbookControlGUI *wbcg)
{
    const SheetControlGUI *scg = wbcg_cur_scg(wbcg);
    return scg && scg_is_among_objects(scg);
}

// Most actions wait until the cell or the object is done with, and until the dialog that takes ranges has closed.
static void update_action_sensitivity(WorkbookControl *wbc)
{
    WorkbookControlGUI *wbcg = WORKBOOK_CONTROL_GUI(wbc);
    const bool has_guru = wbcg_edit_get_guru(wbcg), is_editing = wbcg_is_editing(wbcg);
    // At most one of the two is true. With an object being edited or a dialog on the edit line
    // both are false, which turns off the OK, cancel and function buttons together.
    const bool is_free = !edits_object(wbcg) && !has_guru, edit = is_free && is_editing,
               actions = is_free && !is_editing;
    gtk_widget_set_sensitive(wbcg->ok_button, edit);
    gtk_widget_set_sensitive(wbcg->cancel_button, edit);
    gtk_widget_set_sensitive(wbcg->func_button, actions);
    // The second value leaves objects out of account, and the third holds during a cell edit too.
    // Typing in a cell gives false, false, true; an object alone gives false, true, false.
    wbcg_actions_sensitive(wbcg, actions, !has_guru && !is_editing, actions || edit);
}

// Only what `flags` names is brought up to date; the other actions stay as they were. Without a
// current sheet view nothing is touched.
static void menu_state_update(WorkbookControl *wbc, WbcMenuState flags)
{
    WorkbookControlGUI *wbcg = WORKBOOK_CONTROL_GUI(wbc);
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    if (!sv)
        return;
    const Sheet *sheet = sv->sheet;
    const bool has_guru = wbcg_edit_get_guru(wbcg);
    // One flag may govern several actions, which then get the same value. The value is worked out
    // by the caller even when the flag is not set, so it must be cheap and valid at any time.
    const auto sensitive = [&](WbcMenuState state, std::initializer_list<const char *> actions, bool is_sensitive) {
        if (flags & state)
            for (const char *action : actions)
                wbcg_set_action_sensitivity(wbcg, action, is_sensitive);
    };
    const auto label = [&](WbcMenuState state, const char *action, const char *text, const char *tip) {
        if (flags & state)
            wbcg_set_action_label(wbcg, action, nullptr, text, tip);
    };
    sensitive(WBC_MENU_INSERT_COLUMNS, {"InsertColumns"}, sv->enable_insert_cols);
    sensitive(WBC_MENU_INSERT_ROWS, {"InsertRows"}, sv->enable_insert_rows);
    sensitive(WBC_MENU_INSERT_CELLS, {"InsertCells"}, sv->enable_insert_cells);
    sensitive(WBC_MENU_OUTLINE_DETAIL, {"DataOutlineShowDetail", "DataOutlineHideDetail"},
              sheet->priv.enable_showhide_detail);
    // Cut cells can't be pasted this way, only copied ones, and not while an object is being
    // edited.
    sensitive(WBC_MENU_PASTE_SPECIAL, {"EditPasteSpecial"},
              !qdl_app_clipboard_is_empty() && !qdl_app_clipboard_is_cut() && !edits_object(wbcg));
    sensitive(WBC_MENU_PAGE_SETUP, {"FilePageSetup"}, !has_guru);
    sensitive(WBC_MENU_REPLACE, {"EditReplace"}, !has_guru);
    sensitive(WBC_MENU_DEFINE_NAMES, {"EditNames"}, !has_guru);
    sensitive(WBC_MENU_CONSOLIDATE, {"DataConsolidate"}, !has_guru);
    // It shares the flag of the line before but not its condition: a dialog doesn't matter here,
    // only whether the sheet has filtered rows.
    sensitive(WBC_MENU_CONSOLIDATE, {"DataFilterShowAll"}, sheet_is_filtered(sheet));
    // The label names what the action will do next, so it is the opposite of the present state.
    if (sv_is_frozen(sv))
        label(WBC_MENU_FREEZE_PANES, "ViewFreezeThawPanes", _("Un_freeze Panes"),
              _("Unfreeze the top left of the sheet"));
    else
        label(WBC_MENU_FREEZE_PANES, "ViewFreezeThawPanes", _("_Freeze Panes"), _("Freeze the top left of the sheet"));
    // label() tests the flag as well, but only after the condition below has looked at the
    // selection. That is why the test has to come first here.
    if (!(flags & WBC_MENU_AUTO_FILTER)) // nothing may be selected just now
        return;
    if (sv_first_selection_in_filter(sv))
        label(WBC_MENU_AUTO_FILTER, "DataAutoFilter", _("Remove _Auto Filter"), _("Remove a filter"));
    else
        label(WBC_MENU_AUTO_FILTER, "DataAutoFilter", _("Add _Auto Filter"), _("Add a filter"));
}

static void menu_state_sheet_prefs(WorkbookControl *wbc, const Sheet *sheet)
{
    WorkbookControlGUI *wbcg = WORKBOOK_CONTROL_GUI(wbc);
    // Where the update can't begin, no toggle is changed and the end isn't called; each successful
    // begin needs its end.
    if (!wbcg_ui_update_begin(wbcg))
        return;
    // The states are copied before the first toggle is set, so what a toggle sets off can't alter
    // those that follow.
    const std::pair<const char *, bool> toggles[] = {
        {"SheetDisplayFormulas", sheet->display_formulas},
        {"SheetHideZeros", sheet->hide_zero},
        {"SheetHideGridlines", sheet->hide_grid},
        {"SheetHideColHeader", sheet->hide_col_header},
        {"SheetHideRowHeader", sheet->hide_row_header},
        {"SheetDisplayOutlines", sheet->display_outlines},
        {"SheetOutlineBelow", sheet->outline_symbols_below},
        {"SheetOutlineRight", sheet->outline_symbols_right},
    };
    for (const auto &[action, state] : toggles)
        wbcg_set_toggle_action_state(wbcg, action, state);
    wbcg_ui_update_end(wbcg);
}

void menu_state_fill(WorkbookControlGUIClass *klass)
{
    klass->update_action_sensitivity = update_action_sensitivity;
    klass->menu_state_update = menu_state_update;
    klass->menu_state_sheet_prefs = menu_state_sheet_prefs;
    klass->undo_redo_labels = [](WorkbookControl *wbc, const char *undo, const char *redo) {
        WorkbookControlGUI *wbcg = WORKBOOK_CONTROL_GUI(wbc);
        wbcg_set_action_label(wbcg, "Undo", _("_Undo"), undo, nullptr);
        wbcg_set_action_label(wbcg, "Redo", _("_Redo"), redo, nullptr);
        // In end mode the status text is left standing.
        if (!wbcg->end_mode)
            wbcg_set_status_text(wbcg, ""); // it spoke of the change before
    };
}
