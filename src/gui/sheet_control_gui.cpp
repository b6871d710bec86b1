#include "gui/sheet_control_gui.h"

#include "core/sheet/sheet.h"
#include "core/workbook/sheet_view.h"
#include "gui/grid_canvas.h"
#include "gui/header_bar.h"
#include "gui/scrolling.h"
#include "gui/workbook_control_gui.h"

QdlCanvas *scg_pane(const SheetControlGUI *scg, int index)
{
    g_return_val_if_fail(index >= 0 && index < 4, nullptr);
    return scg->pane[index].gcanvas;
}

WorkbookControlGUI *scg_get_wbcg(const SheetControlGUI *scg)
{
    return static_cast<WorkbookControlGUI *>(scg->wbc);
}

GtkWidget *scg_toplevel(const SheetControlGUI *scg)
{
    return scg->outer_table;
}

void scg_take_focus(SheetControlGUI *scg)
{
    if (const WorkbookControlGUI *wbcg = scg_get_wbcg(scg); wbcg && wbcg->toplevel)
        gtk_window_set_focus(wbcg_toplevel(wbcg), GTK_WIDGET(scg->pane[0].gcanvas));
}

// ---- What the model asks for

void scg_redraw_all(SheetControlGUI *scg, bool headers)
{
    scg_each_pane(scg, [&](QdlPane *pane) {
        ov_canvas_request_redraw(pane->gcanvas, 0, 0, G_MAXINT, G_MAXINT);
        for (QdlSimpleCanvas *canvas : {pane->col_header.canvas, pane->row_header.canvas})
            if (canvas && headers)
                ov_canvas_request_redraw(canvas, 0, 0, G_MAXINT, G_MAXINT);
    });
}

void scg_resize(SheetControlGUI *scg)
{
    QdlPane *pane = &scg->pane[0];
    const int height = item_bar_calc_size(pane->col_header.bar), width = item_bar_calc_size(pane->row_header.bar);
    gtk_widget_set_size_request(GTK_WIDGET(pane->col_header.canvas), -1, height);
    gtk_widget_set_size_request(GTK_WIDGET(pane->row_header.canvas), width, -1);
    ov_canvas_set_scroll_region(pane->col_header.canvas, 0, 0, 1000000, height);
    ov_canvas_set_scroll_region(pane->row_header.canvas, 0, 0, width, 6000000);
    qdl_canvas_compute_visible_region(pane->gcanvas, true);
}

static void sheet_control_gui_fill(SheetControlGUIClass *klass)
{
    klass->resize = [](SheetControl *sc, bool) { scg_resize(SHEET_CONTROL_GUI(sc)); };
    klass->redraw_all = [](SheetControl *sc, bool headers) { scg_redraw_all(SHEET_CONTROL_GUI(sc), headers); };
    klass->redraw_range = [](SheetControl *sc, const Range *r) {
        scg_each_pane(SHEET_CONTROL_GUI(sc), [&](QdlPane *pane) { qdl_canvas_redraw_range(pane->gcanvas, r); });
    };
    klass->redraw_headers = [](SheetControl *sc, bool, bool, const Range *) { scg_redraw_all(SHEET_CONTROL_GUI(sc), true); };
    klass->scrollbar_config = [](SheetControl *sc) { scg_scrollbar_config(SHEET_CONTROL_GUI(sc)); };
    klass->make_cell_visible = [](SheetControl *sc, int col, int row, bool couple_panes) {
        scg_make_cell_visible(SHEET_CONTROL_GUI(sc), col, row, false, couple_panes);
    };
    klass->cursor_bound = [](SheetControl *sc, const Range *r) {
        scg_each_pane(SHEET_CONTROL_GUI(sc), [&](QdlPane *pane) { qdl_pane_cursor_bound_set(pane, r); });
    };
    klass->object_create_view = [](SheetControl *sc, SheetObject *so) {
        scg_each_pane(SHEET_CONTROL_GUI(sc), [&](QdlPane *pane) { sheet_object_new_view(so, pane); });
    };
}

// ---- Its life

GType sheet_control_gui_get_type()
{
    static const GType type = object_class_register<SheetControlGUI, SheetControlGUIFields, SheetControlGUIClass>(
        "SheetControlGUI", sheet_control_get_type(), sheet_control_gui_fill);
    return type;
}

static void page_destroyed(GtkWidget *, SheetControlGUI *scg)
{
    scg->outer_table = nullptr;
    scg_each_pane(scg, qdl_pane_release);
    if (scg->view)
        sv_detach_control(scg);
    if (scg->wbc)
        g_object_remove_weak_pointer(reinterpret_cast<GObject *>(scg->wbc), reinterpret_cast<void **>(&scg->wbc));
    g_object_unref(scg);
}

static void attach(GtkWidget *grid, GtkWidget *child, int col, int row, bool hexpand, bool vexpand)
{
    gtk_widget_set_hexpand(child, hexpand);
    gtk_widget_set_vexpand(child, vexpand);
    gtk_grid_attach(GTK_GRID(grid), child, col, row, 1, 1);
}

SheetControlGUI *sheet_control_gui_new(SheetView *sv, WorkbookControlGUI *wbcg)
{
    g_return_val_if_fail(IS_SHEET_VIEW(sv), nullptr);
    auto *scg = static_cast<SheetControlGUI *>(g_object_new(sheet_control_gui_get_type(), nullptr));
    scg->wbc = wbcg;
    g_object_add_weak_pointer(reinterpret_cast<GObject *>(wbcg), reinterpret_cast<void **>(&scg->wbc));

    QdlPane *pane = &scg->pane[0];
    qdl_pane_init(pane, scg, true, true, 0);
    scg->grid_table = gtk_grid_new();
    attach(scg->grid_table, GTK_WIDGET(pane->col_header.canvas), 2, 0, true, false);
    attach(scg->grid_table, GTK_WIDGET(pane->row_header.canvas), 0, 2, false, true);
    attach(scg->grid_table, GTK_WIDGET(pane->gcanvas), 2, 2, true, true);

    scg->vadjustment = gtk_adjustment_new(0, 0, 0, 1, 1, 1);
    scg->hadjustment = gtk_adjustment_new(0, 0, 0, 1, 1, 1);
    scg->vscrollbar = gtk_scrollbar_new(GTK_ORIENTATION_VERTICAL, scg->vadjustment);
    scg->hscrollbar = gtk_scrollbar_new(GTK_ORIENTATION_HORIZONTAL, scg->hadjustment);
    scg_scrollbars_connect(scg);
    scg->outer_table = gtk_grid_new();
    attach(scg->outer_table, scg->grid_table, 0, 0, true, true);
    attach(scg->outer_table, scg->vscrollbar, 1, 0, false, true);
    attach(scg->outer_table, scg->hscrollbar, 0, 1, true, false);
    g_object_set_data(G_OBJECT(scg->outer_table), "SheetControl", scg);
    g_signal_connect(scg->outer_table, "destroy", G_CALLBACK(page_destroyed), scg);
    sv_attach_control(sv, scg); // gives the sheet
    for (size_t i = scg->sheet->sheet_objects.size(); i-- > 0;)
        sc_object_create_view(scg, scg->sheet->sheet_objects[i]);
    scg_resize(scg);
    return scg;
}
