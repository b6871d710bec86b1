#include "gui/cell_editing.h"

#include "core/command/cmd_cell.h"
#include "core/workbook/sheet_view.h"
#include "gui/sheet_control_gui.h"
#include "gui/workbook_control_gui.h"

void wbcg_edit_ctor(WorkbookControlGUI *wbcg)
{
    wbcg->edit_line.entry = reinterpret_cast<QdlExprEntry *>(gtk_entry_new());
}

GtkEntry *wbcg_get_entry(const WorkbookControlGUI *wbcg)
{
    return GTK_ENTRY(wbcg->edit_line.entry);
}

bool wbcg_edit_start(WorkbookControlGUI *wbcg, bool blanked, bool cursor)
{
    if (wbcg->editing)
        return true;
    if (blanked)
        gtk_entry_set_text(wbcg_get_entry(wbcg), "");
    if (!cursor)
        gtk_widget_grab_focus(GTK_WIDGET(wbcg_get_entry(wbcg)));
    wbcg->editing = true;
    wbcg->editing_sheet = wbcg_cur_sheet(wbcg);
    return true;
}

bool wbcg_edit_finish(WorkbookControlGUI *wbcg, EditResult result, bool *showed_dialog)
{
    wbcg_focus_cur_scg(wbcg);
    if (!wbcg->editing)
        return true;
    wbcg->editing = false;
    if (result != WBC_EDIT_REJECT) {
        const std::string text = gtk_entry_get_text(wbcg_get_entry(wbcg));
        cmd_set_text(wbcg, wbcg->editing_sheet, &wb_control_cur_sheet_view(wbcg)->edit_pos, text.c_str(), nullptr);
    } else {
        wb_view_edit_line_set(wbcg->wb_view, wbcg);
    }
    return true;
}
