#include "gui/sheet_tabs.h"

#include "core/sheet/sheet.h"
#include "core/workbook/sheet_view.h"
#include "gui/sheet_control_gui.h"

SheetControlGUI *wbcg_page_scg(const WorkbookControlGUI *wbcg, int page)
{
    GtkWidget *widget = wbcg->notebook ? gtk_notebook_get_nth_page(GTK_NOTEBOOK(wbcg->notebook), page) : nullptr;
    return widget ? static_cast<SheetControlGUI *>(g_object_get_data(G_OBJECT(widget), "SheetControl")) : nullptr;
}

int wbcg_sheet_to_page_index(const WorkbookControlGUI *wbcg, const Sheet *sheet, SheetControlGUI **out)
{
    SheetControlGUI *scg;
    for (int page = 0; (scg = wbcg_page_scg(wbcg, page)); ++page)
        if (scg->sheet == sheet) {
            if (out)
                *out = scg;
            return page;
        }
    if (out)
        *out = nullptr;
    return -1;
}

static void page_switched(GtkNotebook *, GtkWidget *, guint page, WorkbookControlGUI *wbcg)
{
    if (!wbcg->updating_ui)
        wb_view_sheet_focus(wbcg->wb_view, wbcg_page_scg(wbcg, int(page))->sheet);
}

static void notebook_new(WorkbookControlGUI *wbcg)
{
    wbcg->notebook = gtk_notebook_new();
    gtk_notebook_set_tab_pos(GTK_NOTEBOOK(wbcg->notebook), GTK_POS_BOTTOM);
    gtk_notebook_set_scrollable(GTK_NOTEBOOK(wbcg->notebook), true);
    g_signal_connect(wbcg->notebook, "switch-page", G_CALLBACK(page_switched), wbcg);
    gtk_widget_set_hexpand(wbcg->notebook, true);
    gtk_widget_set_vexpand(wbcg->notebook, true);
    gtk_grid_attach(GTK_GRID(wbcg->table), wbcg->notebook, 0, 1, 1, 1);
    gtk_widget_show(wbcg->notebook);
}

static void sheet_add(WorkbookControl *wbc, SheetView *sv)
{
    WorkbookControlGUI *wbcg = WORKBOOK_CONTROL_GUI(wbc);
    if (!wbcg->notebook)
        notebook_new(wbcg);
    SheetControlGUI *scg = sheet_control_gui_new(sv, wbcg), *other;
    int page = 0; // hidden sheets have none
    while ((other = wbcg_page_scg(wbcg, page)) && other->sheet->index_in_wb < sv->sheet->index_in_wb)
        ++page;
    gtk_widget_show_all(scg_toplevel(scg));
    scg->label = gtk_label_new(sv->sheet->name_unquoted.c_str());
    const bool outer = wbcg_ui_update_begin(wbcg);
    gtk_notebook_insert_page(GTK_NOTEBOOK(wbcg->notebook), scg_toplevel(scg), scg->label, page);
    if (outer)
        wbcg_ui_update_end(wbcg);
}

void sheet_tabs_fill(WorkbookControlGUIClass *klass)
{
    klass->sheet_add = sheet_add;
    klass->sheet_remove = [](WorkbookControl *wbc, Sheet *sheet) {
        SheetControlGUI *scg;
        if (wbcg_sheet_to_page_index(WORKBOOK_CONTROL_GUI(wbc), sheet, &scg) >= 0)
            gtk_widget_destroy(scg_toplevel(scg));
    };
    klass->sheet_remove_all = [](WorkbookControl *wbc) {
        while (SheetControlGUI *scg = wbcg_page_scg(WORKBOOK_CONTROL_GUI(wbc), 0))
            gtk_widget_destroy(scg_toplevel(scg));
    };
    klass->sheet_focus = [](WorkbookControl *wbc, Sheet *sheet) {
        WorkbookControlGUI *wbcg = WORKBOOK_CONTROL_GUI(wbc);
        if (const int page = wbcg_sheet_to_page_index(wbcg, sheet, nullptr); page >= 0)
            gtk_notebook_set_current_page(GTK_NOTEBOOK(wbcg->notebook), page);
    };
    klass->sheet_rename = [](WorkbookControl *wbc, Sheet *sheet) {
        SheetControlGUI *scg;
        if (wbcg_sheet_to_page_index(WORKBOOK_CONTROL_GUI(wbc), sheet, &scg) >= 0)
            gtk_label_set_text(GTK_LABEL(scg->label), sheet->name_unquoted.c_str());
    };
}
