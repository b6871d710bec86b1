/*
 * Builds the widgets of the status area, keeps their texts up to date and saves the workbook at
 * intervals. wbcg_create_status_area has to run before the functions that write to the label, the
 * bar or the status text. END mode shares the status text with other messages, so each replaces
 * the other. Autosave runs on one-shot timers: wbcg_autosave_set starts the first, and each tick
 * either tries again soon or saves and starts the next.
 */
#include "gui/status_area.h"

#include "core/formula/function.h"
#include "core/sheet/replaced_cells.h"
#include "core/workbook/workbook.h"
#include "gui/file_dialogs.h"
#include "widgets/fields.h"
#include "widgets/keys_ahead.h"
#include "widgets/pop_up.h"
#include "widgets/popup_menu.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// ---- What is computed of the selection

static gboolean choose_auto_expr(GtkWidget *, const GdkEvent *event, WorkbookControlGUI *wbcg)
{
    static const struct {
        const char *label, *function;
    } offers[] = {
        {N_("Sum"), "sum"}, {N_("Min"), "min"}, {N_("Max"), "max"}, {N_("Average"), "average"}, {N_("Count"), "count"},
    };
    if (event->type != GDK_BUTTON_PRESS || event->button.button != GDK_BUTTON_SECONDARY)
        return false;
    std::vector<PopupMenuElement> menu;
    // The index is the place in offers plus one, not the place in the menu. If "min" is not found,
    // Max still carries 3 and leads to offers[2]. The table is static because the choice is made
    // after this function has returned.
    for (const auto &offer : offers)
        if (qdl_func_lookup(offer.function, nullptr))
            menu.push_back({offer.label, nullptr, 0, 0, int(&offer - offers) + 1});
    // The menu can outlast the window, so the callback holds it weakly and looks again before it
    // uses the view.
    const auto choose = [wbcg = Weak(wbcg)](const PopupMenuElement &element) {
        if (wbcg && wbcg->wb_view && !wbcg->updating_ui)
            wb_view_auto_expr(wbcg->wb_view, _(element.name), offers[element.index - 1].function);
        return false;
    };
    quadrel_create_popup_menu(menu, choose, 0, 0, event);
    return true;
}

void wbcg_auto_expr_value(WorkbookControl *wbc)
{
    WorkbookControlGUI *wbcg = WORKBOOK_CONTROL_GUI(wbc);
    g_return_if_fail(wbc->wb_view != nullptr);
    g_return_if_fail(wbc->wb_view->auto_expr_value_as_string.has_value());
    if (!wbcg_ui_update_begin(wbcg))
        return;
    gtk_label_set_text(GTK_LABEL(wbcg->auto_expr_label), wbc->wb_view->auto_expr_value_as_string->c_str());
    wbcg_ui_update_end(wbcg);
}

void wbcg_set_progress(WorkbookControlGUI *wbcg, double fraction)
{
    gtk_progress_bar_set_fraction(GTK_PROGRESS_BAR(wbcg->progress_bar), fraction);
    GtkStyleContext *style = gtk_widget_get_style_context(wbcg->progress_bar);
    (fraction > 0 ? gtk_style_context_remove_class : gtk_style_context_add_class)(style, "quadrel-idle");
}

void wbcg_create_status_area(WorkbookControlGUI *wbcg)
{
    wbcg->progress_bar = gtk_progress_bar_new();
    gtk_progress_bar_set_show_text(GTK_PROGRESS_BAR(wbcg->progress_bar), true);
    gtk_progress_bar_set_ellipsize(GTK_PROGRESS_BAR(wbcg->progress_bar), PANGO_ELLIPSIZE_END);
    // Without a text of its own GTK would write the percentage into the bar.
    gtk_progress_bar_set_text(GTK_PROGRESS_BAR(wbcg->progress_bar), " ");
    gtk_widget_set_valign(wbcg->progress_bar, GTK_ALIGN_CENTER);
    gtk_style_context_add_class(gtk_widget_get_style_context(wbcg->progress_bar), "quadrel-status");
    wbcg_set_progress(wbcg, 0);

    wbcg->auto_expr_label = gtk_label_new("");
    gtk_label_set_ellipsize(GTK_LABEL(wbcg->auto_expr_label), PANGO_ELLIPSIZE_END);
    // On a small screen the window would otherwise be wider than that.
    const int width =
        std::min(15 * qdl_measure_string(gtk_widget_get_pango_context(wbcg->auto_expr_label), nullptr, "W"),
                 monitor_of(wbcg->toplevel).width / 5);
    // If a W is 12 pixels wide, 15 of them ask for 180. A monitor of 1366 allows 273, so 180
    // stands; one of 800 allows 160, and that is taken. Longer values are cut with an ellipsis.
    gtk_widget_set_size_request(wbcg->auto_expr_label, width, -1);
    // A label has no window of its own to receive button presses, so the event box takes them.
    GtkWidget *box = gtk_event_box_new(), *frame = gtk_frame_new(nullptr);
    gtk_container_add(GTK_CONTAINER(box), wbcg->auto_expr_label);
    gtk_container_add(GTK_CONTAINER(frame), box);
    g_signal_connect_object(box, "button-press-event", G_CALLBACK(choose_auto_expr), wbcg, GConnectFlags(0));

    wbcg->status_text = gtk_statusbar_new(); // as wide as its text: what the menus say needs the room
    if (auto *create = object_class<WorkbookControlGUIClass>(wbcg)->create_status_area)
        create(wbcg, wbcg->progress_bar, wbcg->status_text, frame);
    else
        gtk_grid_attach(GTK_GRID(wbcg->table), frame, 0, 2, 1, 1);
}

// ---- END

void wbcg_set_status_text(WorkbookControlGUI *wbcg, const char *text)
{
    g_return_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg));
    // Popping first keeps a single message on the stack. Otherwise each call would add one, and
    // the old ones would pile up.
    gtk_statusbar_pop(GTK_STATUSBAR(wbcg->status_text), 0);
    gtk_statusbar_push(GTK_STATUSBAR(wbcg->status_text), 0, text);
}

void wbcg_set_end_mode(WorkbookControlGUI *wbcg, bool flag)
{
    g_return_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg));
    // Without this, switching END off when it is off already would wipe whatever message is shown.
    if (wbcg->end_mode == flag)
        return;
    wbcg->end_mode = flag;
    wbcg_set_status_text(wbcg, flag ? _("END") : "");
}

void wbcg_toggle_end_mode(WorkbookControlGUI *wbcg)
{
    g_return_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg));
    wbcg_set_end_mode(wbcg, !wbcg->end_mode);
}

// ---- Autosave

void wbcg_autosave(WorkbookControlGUI *wbcg)
{
    const auto &autosave = wbcg->autosave;
    Workbook *wb = wb_control_workbook(wbcg);
    // The question comes after the cheaper tests, so nobody is asked about a workbook that is
    // unchanged or has no file. The view is tested last because it may be gone by the time the
    // question is answered. Where a prompt is wanted but no dialog is installed, nothing is saved.
    if (autosave.enabled && workbook_is_dirty(wb) && gui_file_has_place(wb) &&
        (!autosave.prompt || (window_dialogs.autosave_prompt && window_dialogs.autosave_prompt(wbcg))) &&
        wbcg->wb_view) {
        const AcceptedContents contents(wb);
        gui_file_save(wbcg, wbcg->wb_view, SAVE_AUTOMATIC);
    }
}

static gboolean autosave_tick(void *data);

static void autosave_in(WorkbookControlGUI *wbcg, gint64 milliseconds)
{
    // A timer takes its milliseconds as guint. 71582 minutes still fit; 71583 would be 4294980000
    // and are cut to the maximum instead of wrapping to a short wait.
    wbcg->autosave.timer = Timer(guint(std::min(milliseconds, gint64(G_MAXUINT))), autosave_tick, wbcg);
}

static gboolean autosave_tick(void *data)
{
    const auto wbcg =
        Ref<WorkbookControlGUI>::share(static_cast<WorkbookControlGUI *>(data)); // questions take their time
    const auto &autosave = wbcg->autosave;
    if (!wbcg->wb_view)
        return G_SOURCE_REMOVE;
    // Typing postpones the save by half a second at a time. An open edit does so only when a
    // question would interrupt it.
    if (somebody_types() || (autosave.prompt && wbcg_is_editing(wbcg.get()))) {
        autosave_in(wbcg.get(), 500);
        return G_SOURCE_REMOVE;
    }
    std::vector<OwnedEvent> typed_on; // somebody may go on just as the question opens
    const KeptKeys kept(typed_on);
    wbcg_autosave(wbcg.get());
    if (wbcg->toplevel)
        bring_kept_keys(wbcg_toplevel(wbcg.get()), typed_on);
    // Tested afresh, since the view or the settings may have changed during the question. The next
    // interval counts from the end of this save, and in 64 bits, as an int would overflow from
    // 35792 minutes on.
    if (wbcg->wb_view && autosave.enabled)
        autosave_in(wbcg.get(), autosave.minutes * gint64(60000));
    return G_SOURCE_REMOVE;
}

void wbcg_autosave_set(WorkbookControlGUI *wbcg, int minutes, bool prompt)
{
    g_return_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg));
    // The old timer goes first, so that with 0 minutes none is left running.
    wbcg_autosave_cancel(wbcg);
    wbcg->autosave.prompt = prompt;
    wbcg->autosave.enabled = minutes != 0;
    wbcg->autosave.minutes = minutes;
    if (minutes != 0)
        autosave_in(wbcg, minutes * gint64(60000));
}

void wbcg_autosave_cancel(WorkbookControlGUI *wbcg)
{
    g_return_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg));
    // Only the timer stops; enabled, minutes and prompt keep their values.
    wbcg->autosave.timer.stop();
}
