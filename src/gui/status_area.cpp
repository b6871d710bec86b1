#include "gui/status_area.h"

void wbcg_create_status_area(WorkbookControlGUI *wbcg)
{
    wbcg->progress_bar = gtk_progress_bar_new();
    gtk_progress_bar_set_show_text(GTK_PROGRESS_BAR(wbcg->progress_bar), true);
    gtk_progress_bar_set_text(GTK_PROGRESS_BAR(wbcg->progress_bar), " ");
    wbcg->auto_expr_label = gtk_label_new(nullptr);
    wbcg->status_text = gtk_statusbar_new();
    GtkWidget *frame = gtk_frame_new(nullptr);
    gtk_container_add(GTK_CONTAINER(frame), wbcg->auto_expr_label);
    if (auto *create = object_class<WorkbookControlGUIClass>(wbcg)->create_status_area)
        create(wbcg, wbcg->progress_bar, wbcg->status_text, frame);
    else
        gtk_grid_attach(GTK_GRID(wbcg->table), frame, 0, 2, 1, 1);
}

void wbcg_auto_expr_value(WorkbookControl *wbc)
{
    gtk_label_set_text(GTK_LABEL(WORKBOOK_CONTROL_GUI(wbc)->auto_expr_label),
                       wbc->wb_view->auto_expr_value_as_string.value_or("").c_str());
}
