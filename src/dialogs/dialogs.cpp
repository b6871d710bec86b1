/*
 * Plugs the dialogs into the function pointers of lower floors: the window's table, the text
 * import and export wizards, and the hooks with which comments, drawings and form controls open
 * their editors. It runs once at the start, before anything calls through a pointer. Small lambdas
 * without captures stand where a dialog takes more than the hook hands over, such as a first page
 * or the current sheet.
 */
#include "dialogs/dialogs.h"

#include "core/workbook/sheet_view.h"
#include "dialogs/stf/import_wizard.h"
#include "gui/sheet_control_gui.h"
#include "objects/comment_view.h"
#include "objects/control.h"
#include "objects/drawing.h"

void dialogs_init()
{
    window_dialogs = {
        .sheet_order = dialog_sheet_order,
        .get_password = dialog_get_password,
        .autosave_prompt = dialog_autosave_prompt,
        .paste_special = dialog_paste_special,
        .insert_cells = dialog_insert_cells,
        .delete_cells = dialog_delete_cells,
        .cell_format = [](WorkbookControlGUI *wbcg) { dialog_cell_format(wbcg, PAGE_SEEN_LAST); },
        .col_width = [](WorkbookControlGUI *wbcg) { dialog_col_width(wbcg, false); },
        .row_height = [](WorkbookControlGUI *wbcg) { dialog_row_height(wbcg, false); },
        .cell_comment =
            [](WorkbookControlGUI *wbcg) {
                // The dialog gets the address of the view's own edit position, not of a copy made
                // here.
                dialog_cell_comment(wbcg, wbcg_cur_sheet(wbcg), &wb_control_cur_sheet_view(wbcg)->edit_pos);
            },
        .hyperlink = [](WorkbookControlGUI *wbcg) { dialog_hyperlink(wbcg, wbcg_cur_scg(wbcg)); },
    };
    stf_set_wizards({stf_dialog, stf_export_dialog, stf_dialog_columns});
    comment_view_edit = [](SheetControl *sc, const CellPos *pos) {
        // A control without a window has nothing over which to open the dialog, so the request is
        // dropped.
        if (WorkbookControlGUI *wbcg = scg_get_wbcg(SHEET_CONTROL_GUI(sc)))
            dialog_cell_comment(wbcg, sc->sheet, pos);
    };
    so_drawing_edit_style = [](SheetObject *so, SheetControl *sc, OvgStyle *style, OvgStyle *default_style,
                               const char *title) {
        dialog_so_styled(scg_get_wbcg(SHEET_CONTROL_GUI(sc)), so, style, default_style, title);
    };
    control_settings = [](SheetObject *so, SheetControl *sc) {
        if (WorkbookControlGUI *wbcg = scg_get_wbcg(SHEET_CONTROL_GUI(sc)))
            dialog_control(wbcg, so);
    };
}
