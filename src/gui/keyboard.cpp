#include "gui/keyboard.h"

#include "core/formula/typed_text.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/selection.h"
#include "gui/range_selection.h"
#include "gui/sheet_control_gui.h"
#include "gui/status_area.h"
#include "gui/workbook_control_gui.h"
#include "widgets/dialog.h"
#include "widgets/editable_label.h"
#include "widgets/keys_ahead.h"
#include "widgets/rolled_dialog.h"
#include "widgets/waiting_events.h"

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

// Whose name is being typed; or null.
static EditableLabel *renamed_tab(const WorkbookControlGUI *wbcg)
{
    GtkWidget *focus = gtk_window_get_focus(wbcg_toplevel(wbcg));
    return reinterpret_cast<EditableLabel *>(focus ? gtk_widget_get_ancestor(focus, editable_label_get_type())
                                                   : nullptr);
}

void wbcg_return_keys(WorkbookControlGUI *wbcg)
{
    if (!wbcg->toplevel || renamed_tab(wbcg))
        return;
    GtkWidget *focus = gtk_window_get_focus(wbcg_toplevel(wbcg));
    const bool is_elsewhere = !focus || focus == wbcg->notebook || is_in_bars(wbcg, focus);
    if (!wbcg_is_editing(wbcg) || (is_elsewhere && !wbcg->edit_line.has_keys))
        wbcg_focus_cur_scg(wbcg);
    else if (wbcg->edit_line.has_keys)
        wbcg_edit_take_keys_back(wbcg);
}

bool wbcg_finish_typing(WorkbookControlGUI *wbcg)
{
    if (GtkWidget *focus = gtk_window_get_focus(wbcg_toplevel(wbcg)); // a control's number
        GTK_IS_SPIN_BUTTON(focus) && gtk_widget_is_ancestor(focus, wbcg->notebook))
        gtk_spin_button_update(GTK_SPIN_BUTTON(focus));
    if (EditableLabel *tab = renamed_tab(wbcg); tab && !editable_label_finish_editing(tab))
        return false;
    return !wbcg_is_editing(wbcg) || wbcg_edit_finish(wbcg, WBC_EDIT_ACCEPT);
}

// ---- The keys that end a text

guint plain_key(guint key)
{
    switch (key) {
    case GDK_KEY_ISO_Left_Tab:
    case GDK_KEY_KP_Tab:
        return GDK_KEY_Tab;
    case GDK_KEY_KP_Enter:
        return GDK_KEY_Return;
    case GDK_KEY_KP_Left:
        return GDK_KEY_Left;
    case GDK_KEY_KP_Right:
        return GDK_KEY_Right;
    case GDK_KEY_KP_Up:
        return GDK_KEY_Up;
    case GDK_KEY_KP_Down:
        return GDK_KEY_Down;
    case GDK_KEY_KP_Page_Up:
        return GDK_KEY_Page_Up;
    case GDK_KEY_KP_Page_Down:
        return GDK_KEY_Page_Down;
    case GDK_KEY_KP_Home:
        return GDK_KEY_Home;
    case GDK_KEY_KP_End:
        return GDK_KEY_End;
    case GDK_KEY_KP_Insert:
        return GDK_KEY_Insert;
    case GDK_KEY_KP_Delete:
        return GDK_KEY_Delete;
    default:
        return key;
    }
}

// True where a dialog took it. What is typed next is for the dialog, too.
static bool enter_in_dialog(WorkbookControlGUI *wbcg, GdkEventKey *event, bool is_tab)
{
    if (!wbcg_edit_get_guru(wbcg))
        return false;
    if (wbcg_edit_entry_redirect_p(wbcg))
        gtk_widget_event(GTK_WIDGET(qdl_expr_entry_get_entry(wbcg_get_entry_logical(wbcg))),
                         reinterpret_cast<GdkEvent *>(event));
    else if (!is_tab && wbcg_is_editing(wbcg)) // the function that it puts together
        return false;
    if (GtkWidget *dialog = wbcg_edit_get_guru(wbcg)) {
        if (!dialog_unroll(dialog))
            gtk_window_present(GTK_WINDOW(gtk_widget_get_toplevel(dialog)));
        if (is_tab)
            gtk_widget_child_focus(dialog, event->state & GDK_SHIFT_MASK ? GTK_DIR_TAB_BACKWARD : GTK_DIR_TAB_FORWARD);
    }
    return true;
}

static void enter(WorkbookControlGUI *wbcg, bool is_tab, unsigned modifiers)
{
    const auto alive = Ref<WorkbookControlGUI>::share(wbcg);
    const bool fills = wbcg_is_editing(wbcg) && !is_tab && modifiers & GDK_CONTROL_MASK;
    const EditResult result = !fills                       ? WBC_EDIT_ACCEPT
                              : modifiers & GDK_SHIFT_MASK ? WBC_EDIT_ACCEPT_ARRAY
                                                           : WBC_EDIT_ACCEPT_RANGE;
    // A range may have been picked on another sheet than that of the cell.
    Sheet *sheet = wbcg_is_editing(wbcg) ? wbcg->editing_sheet : wbcg_cur_sheet(wbcg);
    if (!wbcg_edit_finish_in_place(wbcg, result) || fills || wbcg->edit_line.is_given_up || !wbcg->wb_view ||
        !IS_SHEET(sheet))
        return;
    sv_selection_walk_step(sheet_get_view(sheet, wbcg->wb_view), !(modifiers & GDK_SHIFT_MASK), is_tab);
    sheet_update(sheet);
}

bool wbcg_take_end_key(WorkbookControlGUI *wbcg, GdkEventKey *event)
{
    const guint key = plain_key(event->keyval);
    const bool is_tab = key == GDK_KEY_Tab;
    if (key == GDK_KEY_Escape) {
        if (GtkWidget *dialog = wbcg_edit_get_guru(wbcg); dialog && dialog_unroll(dialog))
            return true;
        wbcg_edit_finish_in_place(wbcg, WBC_EDIT_REJECT);
        qdl_app_clipboard_unant();
        return true;
    }
    if (key != GDK_KEY_Return && !is_tab)
        return false;
    if (!enter_in_dialog(wbcg, event, is_tab))
        enter(wbcg, is_tab, event->state);
    return true;
}

// ---- A window at work

void wbcg_set_at_work(WorkbookControlGUI *wbcg, bool at_work)
{
    // The window itself goes on receiving keys.
    if (GtkWidget *contents = gtk_bin_get_child(GTK_BIN(wbcg->toplevel)))
        gtk_widget_set_sensitive(contents, !at_work);
    if (at_work) {
        if (!wbcg->waiting_keys)
            wbcg->waiting_keys.emplace();
        return;
    }
    if (!gtk_window_get_focus(wbcg_toplevel(wbcg))) // what was insensitive has lost it
        wbcg_return_keys(wbcg);
    if (const auto keys = std::exchange(wbcg->waiting_keys, std::nullopt))
        put_events_first(gtk_widget_get_display(wbcg->toplevel), *keys);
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

// While a dialog is on the edit line, no cell is typed into, and what is meant for one is no order to the dialog either. An entry
// that takes ranges may go on with ":" or ",", and Enter behind the range that was picked does what the dialog is for.
static bool is_refused_beside_dialog(WorkbookControlGUI *wbcg, GtkWidget *focus, const GdkEventKey *event)
{
    static constexpr guint ends_or_changes[] = {GDK_KEY_Return,       GDK_KEY_KP_Enter, GDK_KEY_Tab,
                                                GDK_KEY_ISO_Left_Tab, GDK_KEY_Delete,   GDK_KEY_BackSpace};
    GtkWidget *dialog = wbcg_edit_get_guru(wbcg);
    if (!dialog || event->is_modifier || is_in_bars(wbcg, focus) || renamed_tab(wbcg) ||
        event->state & (GDK_CONTROL_MASK | GDK_MOD1_MASK))
        return false;
    // Another dialog may be in front of it, such as the choice of a function.
    const bool is_shown = gtk_widget_get_mapped(dialog), is_editing = is_shown && wbcg_is_editing(wbcg);
    const bool takes_ranges =
        is_shown && wbcg_edit_entry_redirect_p(wbcg) && (is_editing || !is_edit_line(wbcg, focus));
    const bool was_refused = std::exchange(wbcg->edit_line.word_is_refused, false);
    if (gives_letter(event->keyval))
        return wbcg->edit_line.word_is_refused =
                   !takes_ranges ||
                   (wbcg->rangesel && !is_editing && g_unichar_isalnum(gdk_keyval_to_unicode(event->keyval)));
    return !is_editing && (!takes_ranges || was_refused) &&
           std::ranges::find(ends_or_changes, event->keyval) != std::end(ends_or_changes);
}

static void turn_keys(WorkbookControlGUI *wbcg)
{
    if (!wbcg->edit_line.has_keys) {
        if (wbcg->rangesel)
            scg_rangesel_stop(wbcg->rangesel, false);
        wbcg_edit_take_keys_back(wbcg);
    } else if (qdl_expr_char_start_p(gtk_entry_get_text(wbcg_get_entry(wbcg)))) {
        wbcg_focus_cur_scg(wbcg);
        wbcg->edit_line.points = true;
    }
}

static gboolean key_pressed(GtkWindow *window, GdkEventKey *event, WorkbookControlGUI *wbcg)
{
    if (wbcg->waiting_keys) {
        wbcg->waiting_keys->emplace_back(gdk_event_copy(reinterpret_cast<GdkEvent *>(event)));
        return true;
    }
    GtkWidget *focus = gtk_window_get_focus(window);
    if (is_refused_beside_dialog(wbcg, focus, event)) {
        gtk_widget_error_bell(wbcg->toplevel);
        wbcg_set_status_text(wbcg, wbcg_edit_guru_refusal(wbcg).c_str());
        return true;
    }
    constexpr unsigned modifiers = GDK_SHIFT_MASK | GDK_CONTROL_MASK | GDK_MOD1_MASK;
    if (event->keyval == GDK_KEY_F2 && !(event->state & modifiers) && wbcg_is_editing(wbcg) &&
        !wbcg_edit_get_guru(wbcg) && !is_in_bars(wbcg, focus)) {
        turn_keys(wbcg);
        return true;
    }
    if (event->keyval == GDK_KEY_Escape && is_in_bars(wbcg, focus)) {
        if (!GTK_IS_ENTRY(focus) || !gtk_entry_im_context_filter_keypress(GTK_ENTRY(focus), event))
            wbcg_return_keys(wbcg);
        return true;
    }
    const guint key = plain_key(event->keyval);
    if ((key == GDK_KEY_Up || key == GDK_KEY_Down) && GTK_IS_ENTRY(focus) && is_in_bars(wbcg, focus)) {
        if (!gtk_window_propagate_key_event(window, event)) // else some widget near by would take them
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
    // It underlines. In fields the toolkit would delete with it what stands before the cursor.
    gtk_binding_entry_remove(gtk_binding_set_by_class(g_type_class_ref(GTK_TYPE_ENTRY)), GDK_KEY_u, GDK_CONTROL_MASK);
    g_signal_connect(wbcg->toplevel, "key-press-event", G_CALLBACK(key_pressed), wbcg);
}
