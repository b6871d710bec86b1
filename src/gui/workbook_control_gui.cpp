#include "gui/workbook_control_gui.h"

#include "core/command/cmd_cell.h"
#include "core/io/open_save.h"
#include "core/sheet/cell_store.h"
#include "core/style/rendered_value.h"
#include "core/workbook/sheet_view.h"
#include "office/uri.h"

#include <gdk/gdkkeysyms.h>

static void workbook_control_gui_end(WorkbookControlGUI *wbcg)
{
    wbcg->grid = {};
}

static GType workbook_control_gui_get_type()
{
    static const GType type =
        object_class_register<WorkbookControlGUI, WorkbookControlGUIFields, WorkbookControlGUIClass>(
            "WorkbookControlGUI", workbook_control_get_type(), nullptr, workbook_control_gui_end);
    return type;
}

static void show_contents(WorkbookControlGUI *wbcg)
{
    const CellPos pos = wbcg->grid->view->edit_pos;
    const Cell *cell = sheet_cell_get(wb_control_cur_sheet(wbcg), pos.col, pos.row);
    gtk_entry_set_text(GTK_ENTRY(wbcg->edit_line), cell ? cell_get_entered_text(cell).c_str() : "");
    gtk_editable_select_region(GTK_EDITABLE(wbcg->edit_line), 0, -1);
}

static void move_cursor(WorkbookControlGUI *wbcg, int cols, int rows)
{
    const CellPos pos = wbcg->grid->view->edit_pos;
    scg_cursor_move_to(wbcg->grid.get(), pos.col + cols, pos.row + rows);
    show_contents(wbcg);
}

static void accept_text(WorkbookControlGUI *wbcg)
{
    const CellPos pos = wbcg->grid->view->edit_pos;
    cmd_set_text(wbcg, wb_control_cur_sheet(wbcg), &pos, gtk_entry_get_text(GTK_ENTRY(wbcg->edit_line)), nullptr);
    move_cursor(wbcg, 0, 1);
}

static void save(WorkbookControlGUI *wbcg)
{
    if (const auto uri = ov_filename_to_uri(wbcg->file_name.c_str()))
        wb_view_save_as(wb_control_view(wbcg), qdl_file_saver_get_default(), uri->c_str(), QDL_CMD_CONTEXT(wbcg));
}

static gboolean key_pressed(GtkWidget *, GdkEventKey *event, WorkbookControlGUI *wbcg)
{
    if (event->state & GDK_CONTROL_MASK) {
        switch (event->keyval) {
        case GDK_KEY_z:
            command_undo(wbcg);
            break;
        case GDK_KEY_y:
            command_redo(wbcg);
            break;
        case GDK_KEY_s:
            save(wbcg);
            break;
        default:
            return false;
        }
        show_contents(wbcg);
        return true;
    }
    switch (event->keyval) {
    case GDK_KEY_Up:
        move_cursor(wbcg, 0, -1);
        return true;
    case GDK_KEY_Down:
        move_cursor(wbcg, 0, 1);
        return true;
    case GDK_KEY_Tab:
        move_cursor(wbcg, 1, 0);
        return true;
    case GDK_KEY_ISO_Left_Tab:
        move_cursor(wbcg, -1, 0);
        return true;
    default:
        return false;
    }
}

WorkbookControlGUI *workbook_control_gui_new(WorkbookView *view, const char *file_name)
{
    auto *wbcg = static_cast<WorkbookControlGUI *>(g_object_new(workbook_control_gui_get_type(), nullptr));
    wb_view_attach_control(view, wbcg);
    wbcg->file_name = file_name;
    wbcg->grid = Ref(sheet_control_gui_new(wb_view_cur_sheet_view(view), wbcg));
    wbcg->toplevel = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    wbcg->edit_line = gtk_entry_new();
    gtk_window_set_title(GTK_WINDOW(wbcg->toplevel), file_name);
    gtk_window_set_default_size(GTK_WINDOW(wbcg->toplevel), 800, 500);
    GtkWidget *box = gtk_box_new(GTK_ORIENTATION_VERTICAL, 2);
    gtk_box_pack_start(GTK_BOX(box), wbcg->edit_line, false, false, 0);
    gtk_box_pack_start(GTK_BOX(box), wbcg->grid->toplevel.get(), true, true, 0);
    gtk_container_add(GTK_CONTAINER(wbcg->toplevel), box);
    g_signal_connect_swapped(wbcg->edit_line, "activate", G_CALLBACK(accept_text), wbcg);
    g_signal_connect(wbcg->toplevel, "key-press-event", G_CALLBACK(key_pressed), wbcg);
    g_signal_connect(wbcg->toplevel, "destroy", G_CALLBACK(gtk_main_quit), nullptr);
    gtk_widget_show_all(wbcg->toplevel);
    gtk_widget_grab_focus(wbcg->edit_line);
    return wbcg;
}
