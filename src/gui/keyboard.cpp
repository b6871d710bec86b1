#include "gui/keyboard.h"

#include "gui/sheet_control_gui.h"
#include "gui/workbook_control_gui.h"
#include "widgets/dialog.h"
#include "widgets/editable_label.h"

#include <gdk/gdkkeysyms.h>

static bool is_edit_line(const WorkbookControlGUI *wbcg, const GtkWidget *widget)
{
    return wbcg->edit_line.entry && widget == wbcg->edit_line.entry->entry;
}

// The grids, what lies on them, and the names on the tabs belong to the notebook.
static bool is_in_bars(const WorkbookControlGUI *wbcg, GtkWidget *widget)
{
    return widget && wbcg->notebook && !is_edit_line(wbcg, widget) && widget != wbcg->notebook &&
           !gtk_widget_is_ancestor(widget, wbcg->notebook);
}

void wbcg_return_keys(WorkbookControlGUI *wbcg)
{
    if (!wbcg->toplevel)
        return;
    GtkWidget *focus = gtk_window_get_focus(wbcg_toplevel(wbcg));
    if (focus && gtk_widget_get_ancestor(focus, editable_label_get_type()))
        return; // a sheet's name is being typed
    if (!wbcg_is_editing(wbcg) || ((!focus || is_in_bars(wbcg, focus)) && !wbcg->edit_line.has_keys))
        wbcg_focus_cur_scg(wbcg);
    else if (wbcg->edit_line.has_keys)
        wbcg_edit_take_keys_back(wbcg);
}

static void show_what_is_so(WorkbookControlGUI *wbcg)
{
    wbcg_edit_show_format(wbcg);
    wb_control_zoom_feedback(wbcg);
    wb_view_selection_desc(wbcg->wb_view, true, wbcg);
}

static void focus_moves(GtkWindow *window, GtkWidget *to, WorkbookControlGUI *wbcg)
{
    GtkWidget *from = gtk_window_get_focus(window);
    if (!to || from == to || !wbcg->notebook)
        return;
    if (wbcg_is_editing(wbcg))
        wbcg_edit_end_composition(wbcg);
    if (is_edit_line(wbcg, to))
        wbcg->edit_line.has_keys = true;
    else if (!is_in_bars(wbcg, to))
        wbcg->edit_line.has_keys = false;
    if (is_in_bars(wbcg, from))
        show_what_is_so(wbcg);
}

// The keys go to the grid when nobody else has them.
static void focus_moved(GtkWindow *window, GtkWidget *to, WorkbookControlGUI *wbcg)
{
    if (to && !gtk_window_get_focus(window))
        wbcg_focus_cur_scg(wbcg);
}

static gboolean key_pressed(GtkWindow *window, GdkEventKey *event, WorkbookControlGUI *wbcg)
{
    GtkWidget *focus = gtk_window_get_focus(window);
    if (event->keyval == GDK_KEY_Escape && is_in_bars(wbcg, focus)) {
        if (!GTK_IS_ENTRY(focus) || !gtk_entry_im_context_filter_keypress(GTK_ENTRY(focus), event))
            wbcg_return_keys(wbcg);
        return true;
    }
    // In a field, Ctrl+A, Ctrl+C or Ctrl+V are about its text. Menus get what it doesn't know.
    return event->state & GDK_CONTROL_MASK && GTK_IS_ENTRY(focus) && gtk_window_propagate_key_event(window, event);
}

void keyboard_connect(WorkbookControlGUI *wbcg)
{
    g_signal_connect(wbcg->toplevel, "set-focus", G_CALLBACK(focus_moves), wbcg);
    g_signal_connect_after(wbcg->toplevel, "set-focus", G_CALLBACK(focus_moved), wbcg);
    keypad_writes_decimals(wbcg_toplevel(wbcg));
    g_signal_connect(wbcg->toplevel, "key-press-event", G_CALLBACK(key_pressed), wbcg);
}
