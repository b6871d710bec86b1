/*
 * Builds the controller of a main window, brings the window up and takes it down again. The class
 * registered here has slots through which titles, zoom, questions and errors reach the window.
 * workbook_control_gui_new makes the widgets, attaches the view and leaves sizing and showing to
 * show_first in the main loop. The end can come from either side: window_destroyed lets view and
 * workbook go when the window closes, wbcg_destroy_window closes the window when the controller
 * ends first. The flag updating_ui keeps changes made by the program from being taken for the
 * user's.
 */
#include "gui/workbook_control_gui.h"

#include "core/command/cmd_workbook.h"
#include "core/command/question.h"
#include "core/io/cmd_context.h"
#include "core/prefs/prefs.h"
#include "core/workbook/application.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "gui/chart_guru.h"
#include "gui/closing.h"
#include "gui/edit_area.h"
#include "gui/grid_canvas.h"
#include "gui/keyboard.h"
#include "gui/menu_state.h"
#include "gui/scrolling.h"
#include "gui/sheet_control_gui.h"
#include "gui/sheet_tabs.h"
#include "gui/status_area.h"
#include "gui/tab_drag.h"
#include "gui/validation_message.h"
#include "gui/x_selection.h"
#include "widgets/dialog.h"
#include "widgets/images.h"
#include "widgets/keys_ahead.h"
#include "widgets/screen_fit.h"

#include <glib/gi18n-lib.h>

GType (*wbcg_window_type)();
// Used up by the first show_first that runs, so later windows find it empty.
std::string x_geometry;
WindowDialogs window_dialogs;

GtkWindow *wbcg_toplevel(const WorkbookControlGUI *wbcg)
{
    return reinterpret_cast<GtkWindow *>(wbcg->toplevel);
}

Sheet *wbcg_cur_sheet(const WorkbookControlGUI *wbcg)
{
    return wb_control_cur_sheet(wbcg);
}

SheetControlGUI *wbcg_cur_scg(const WorkbookControlGUI *wbcg)
{
    SheetControlGUI *scg = nullptr;
    // Without a view there is no current sheet to ask for. The result stays null when the lookup
    // finds no page.
    if (wbcg->wb_view)
        wbcg_sheet_to_page_index(wbcg, wbcg_cur_sheet(wbcg), &scg);
    return scg;
}

// Goes by the notebook's page in front, not by the view's current sheet, so the two may differ
// from wbcg_cur_scg.
SheetControlGUI *wbcg_shown_scg(const WorkbookControlGUI *wbcg)
{
    return wbcg->notebook ? wbcg_page_scg(wbcg, gtk_notebook_get_current_page(GTK_NOTEBOOK(wbcg->notebook))) : nullptr;
}

Sheet *wbcg_focus_cur_scg(WorkbookControlGUI *wbcg)
{
    if (!wbcg->notebook)
        return nullptr;
    SheetControlGUI *scg = wbcg_shown_scg(wbcg);
    // No notebook is a normal state and gives null quietly; a notebook without a grid in front is
    // a caller's error and is logged.
    g_return_val_if_fail(scg != nullptr, nullptr);
    scg_take_focus(scg);
    return scg->sheet;
}

// Returns true just to the caller that set the flag, and that caller alone may call
// wbcg_ui_update_end. There is no nesting count: an inner caller that got false and ended anyway
// would drop the outer one's protection halfway.
bool wbcg_ui_update_begin(WorkbookControlGUI *wbcg)
{
    return !std::exchange(wbcg->updating_ui, true);
}

void wbcg_ui_update_end(WorkbookControlGUI *wbcg)
{
    g_return_if_fail(wbcg->updating_ui);
    wbcg->updating_ui = false;
}

// ---- Parts that are shown or hidden

void wbcg_show_named_widget(WorkbookControlGUI *wbcg, const char *action, bool visible)
{
    // An action without a widget of its own here still gets its toggle state set.
    if (const auto part = wbcg->visibility_widgets.find(action); part != wbcg->visibility_widgets.end())
        gtk_widget_set_visible(part->second.get(), visible);
    wbcg_set_toggle_action_state(wbcg, action, visible);
}

// Handles the user's click on a toggle action. wbcg_show_named_widget sets the state of that same
// action again, which could lead back here, so the flag is set around it and checked at the top.
void wbcg_toggle_visibility(WorkbookControlGUI *wbcg, GtkToggleAction *action)
{
    if (wbcg->updating_ui)
        return;
    wbcg_ui_update_begin(wbcg);
    wbcg_show_named_widget(wbcg, gtk_action_get_name(GTK_ACTION(action)), gtk_toggle_action_get_active(action));
    // Called while the flag is still set, so toggle actions that the class changes in response
    // don't count as further clicks.
    if (auto *toggled = object_class<WorkbookControlGUIClass>(wbcg)->toggled_by_user)
        toggled(wbcg, action);
    wbcg_ui_update_end(wbcg);
}

void wbcg_copy_toolbar_visibility(WorkbookControlGUI *new_wbcg, WorkbookControlGUI *wbcg)
{
    // Parts are matched by action name. The visible flag is read, which doesn't depend on whether
    // the old window itself is on the screen.
    for (const auto &[action, part] : wbcg->visibility_widgets)
        wbcg_show_named_widget(new_wbcg, action.c_str(), gtk_widget_get_visible(part.get()));
}

// ---- The font of the headers

static void font_changed(GtkSettings *, GParamSpec *, WorkbookControlGUI *wbcg)
{
    // The cached font must go before the grids resize, or they would measure with the old one.
    wbcg->font_desc.reset();
    for (SheetControlGUI *scg : wbcg_pages(wbcg))
        sc_resize(scg, false);
}

// Made at the first call and kept until the theme's font changes. The controller owns the result,
// so callers must not free it or keep it across a font change.
const PangoFontDescription *wbcg_get_font_desc(WorkbookControlGUI *wbcg)
{
    if (!wbcg->font_desc) {
        GtkSettings *settings = gtk_widget_get_settings(wbcg->table);
        char *name;
        g_object_get(settings, "gtk-font-name", &name, nullptr);
        wbcg->font_desc.reset(pango_font_description_from_string(name ? name : "sans 10"));
        g_free(name);
        // font_changed drops the description but not the connection, so a rebuilt description must
        // not connect a second time.
        if (!wbcg->font_changed)
            wbcg->font_changed = Connection(settings, "notify::gtk-font-name", G_CALLBACK(font_changed), wbcg);
    }
    return wbcg->font_desc.get();
}

// ---- Zoom and the scroll wheel

static int zoom_percentage(const Sheet *sheet)
{
    // Rounds to the nearest percent: a factor of 1.15 may give a product just under 115, which
    // plain truncation would turn into 114.
    return int(sheet->last_zoom_factor_used * 100 + 0.5);
}

// Moves along the grid 10, 25, 40 and so on up to 400. From 100, which is on it, the next are 115
// and 85. From 110, below is 90, so larger gives 115 and smaller gives 100: a zoom between two
// steps first goes to its neighbour.
void wbcg_zoom_step(WorkbookControlGUI *wbcg, bool larger)
{
    constexpr int smallest = 10, largest = 400, step = 15;
    const SheetControlGUI *scg = wbcg_shown_scg(wbcg);
    if (!scg)
        return;
    Sheet *sheet = scg->sheet;
    const int from_smallest = zoom_percentage(sheet) - smallest, below = from_smallest / step * step;
    const int zoom =
        smallest + (from_smallest == below ? below + (larger ? step : -step) : below + (larger ? step : 0));
    // At the ends the step falls outside, such as 415 after 400, and no command is made, so
    // nothing is added to undo.
    if (zoom >= smallest && zoom <= largest)
        (void)cmd_zoom(wbcg, {sheet}, zoom / 100.0);
}

// Moves by a quarter of the whole cells in view: with rows 5 to 44 showing, visible is 40 and the
// step 10. With three in view the quarter is 0, so at least one is taken, else the wheel would do
// nothing.
static void scroll_step(SheetControlGUI *scg, bool horizontal, bool back)
{
    const QdlCanvas *cells = scg_pane(scg, 0);
    const CellPos first = cells->top_left, last = cells->last_whole;
    const int visible = 1 + (horizontal ? last.col - first.col : last.row - first.row);
    const int step = std::max(visible / 4, 1) * (back ? -1 : 1);
    if (horizontal)
        scg_set_left_col(scg, first.col + step);
    else
        scg_set_top_row(scg, first.row + step);
}

// Smooth devices send parts of steps, which add up.
static int whole_steps(double &sum, double delta)
{
    // A turn the other way drops the remainder, so that it answers at once and needn't first make
    // up for the old direction.
    if (sum * delta < 0)
        sum = 0;
    // The cast cuts towards zero, so both directions behave alike. Three events of 0.4 add up to
    // 1.2, which gives one step and leaves 0.2; three of -0.4 give -1 and leave -0.2.
    const int steps = int(sum += delta);
    sum -= steps;
    return steps;
}

static gboolean wheel_turned(GtkWidget *window, const GdkEventScroll *event, WorkbookControlGUI *wbcg)
{
    SheetControlGUI *scg = wbcg_shown_scg(wbcg);
    // Without a grid in front the event is left to other handlers.
    if (!gtk_widget_get_realized(window) || !scg)
        return false;
    // Right and down count as positive, as the deltas of smooth events do, so both kinds share the
    // loop below.
    int right = event->direction == GDK_SCROLL_RIGHT ? 1 : event->direction == GDK_SCROLL_LEFT ? -1 : 0;
    int down = event->direction == GDK_SCROLL_DOWN ? 1 : event->direction == GDK_SCROLL_UP ? -1 : 0;
    if (event->direction == GDK_SCROLL_SMOOTH) {
        right = whole_steps(wbcg->wheel.x, event->delta_x);
        down = whole_steps(wbcg->wheel.y, event->delta_y);
    }
    for (const auto &[steps, is_horizontal] : {std::pair(right, true), std::pair(down, false)})
        for (int i = 0; i < std::abs(steps); ++i) {
            const bool back = steps < 0;
            // With Ctrl, turning up or left enlarges, hence back is passed as larger. With Shift
            // the event is used up without an effect. Alt swaps the axes: a vertical turn has
            // is_horizontal false, which differs from the set bit, and so scrolls sideways.
            if (event->state & GDK_CONTROL_MASK)
                wbcg_zoom_step(wbcg, back);
            else if (!(event->state & GDK_SHIFT_MASK))
                scroll_step(scg, is_horizontal != bool(event->state & GDK_MOD1_MASK), back);
        }
    // True even when the parts have not yet made a whole step, since they are already in the sum.
    return true;
}

// ---- The class

static void constructed(GObject *object)
{
    object_parent_class<WorkbookControlGUI, GObjectClass>()->constructed(object);
    // Made here and not in workbook_control_gui_new, so that a deriving class that makes its own
    // window while it is constructed already finds the table to put in it.
    WORKBOOK_CONTROL_GUI(object)->table = gtk_grid_new();
}

// Dialogs still ask the window for things while they end, so they go first.
static void close_dialogs(GtkWidget *window)
{
    // Collected first and destroyed afterwards, because destroying changes GTK's list of windows.
    // That list holds no references to its widgets, so weak ones tell which are already gone.
    std::vector<Weak<GtkWidget>> dialogs;
    GList *windows = gtk_window_list_toplevels();
    for (GList *at = windows; at; at = at->next)
        if (gtk_window_get_transient_for(GTK_WINDOW(at->data)) == GTK_WINDOW(window) &&
            gtk_window_get_window_type(GTK_WINDOW(at->data)) == GTK_WINDOW_TOPLEVEL) // lists below entries go with them
            dialogs.emplace_back(GTK_WIDGET(at->data));
    g_list_free(windows);
    for (const Weak<GtkWidget> &dialog : dialogs) // one may take others along
        if (dialog)
            gtk_widget_destroy(dialog.get());
}

// Runs when the controller ends, and may run again after a class has called it itself: the grids
// are then empty and the window null, so the second call does nothing.
void wbcg_destroy_window(WorkbookControlGUI *wbcg)
{
    // The set is emptied before the loop, so a change to wbcg->grids can't disturb it. Grids that
    // live on must not keep a pointer to this controller.
    for (SheetControlGUI *scg : std::exchange(wbcg->grids, {}))
        scg->wbc = nullptr;
    if (!wbcg->toplevel)
        return;
    // Must come before the window is destroyed: window_destroyed would otherwise run for a
    // controller that is already ending and give up a reference to it.
    g_signal_handlers_disconnect_by_data(wbcg->toplevel, wbcg);
    if (wbcg->notebook)
        g_signal_handlers_disconnect_by_data(wbcg->notebook, wbcg);
    wbcg->first_tabs.stop();
    wbcg->notebook = nullptr;
    // Needs the window still in place, since ending dialogs ask for it.
    close_dialogs(wbcg->toplevel);
    gtk_widget_destroy(std::exchange(wbcg->toplevel, nullptr));
}

static void prefs_update(WorkbookControl *wbc)
{
    for (const Sheet *sheet : wb_control_workbook(wbc)->sheets)
        sheet_adjust_preferences(sheet, false, false);
    if (GtkWidget *notebook = WORKBOOK_CONTROL_GUI(wbc)->notebook)
        gtk_notebook_set_show_tabs(GTK_NOTEBOOK(notebook), wbc->wb_view->show_notebook_tabs);
}

static void zoom_feedback(WorkbookControl *wbc)
{
    WorkbookControlGUI *wbcg = WORKBOOK_CONTROL_GUI(wbc);
    auto *set_label = object_class<WorkbookControlGUIClass>(wbcg)->set_zoom_label;
    // When an update is under way the label is left as it is. Otherwise the flag keeps the label's
    // own signals from being taken for a zoom the user chose.
    if (!set_label || !wbcg_ui_update_begin(wbcg))
        return;
    set_label(wbcg, (std::to_string(zoom_percentage(wbcg_cur_sheet(wbcg))) + "%").c_str());
    wbcg_ui_update_end(wbcg);
}

// Themes leave more room around buttons and entries than a small screen has above the sheet.
static void load_bar_style()
{
    // The screen takes its own reference to the provider, so the one here may go at the end of the
    // function.
    const Ref css(gtk_css_provider_new());
    gtk_css_provider_load_from_data(css.get(), R"(
        .quadrel-bar { padding: 1px 2px; }
        .quadrel-bar button { min-width: 20px; min-height: 22px; padding: 2px 4px; }
        .quadrel-bar entry { min-height: 26px; padding: 0 6px; }
        .quadrel-bar separator { margin: 4px 1px; }
        .quadrel-tabs > header > tabs > tab { padding: 0; min-height: 22px; }
        .quadrel-status { color: @theme_fg_color; }
        .quadrel-comment { background: #ffffd0; color: black; border: 1px solid #a8a060; }
        progressbar.quadrel-idle trough, progressbar.quadrel-idle progress {
            border-color: transparent; background: none; box-shadow: none; }
        )",
                                    -1, nullptr);
    gtk_style_context_add_provider_for_screen(gdk_screen_get_default(), GTK_STYLE_PROVIDER(css.get()),
                                              GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
}

// Fills the class once, before the first window exists. A deriving class starts with a copy of
// these slots and can replace them; slots that stay null are skipped by their callers here.
static void workbook_control_gui_fill(WorkbookControlGUIClass *klass)
{
    x_display_init();
    load_bar_style();
    G_OBJECT_CLASS(klass)->constructed = constructed;
    // The slot markup_changed is the signal's default handler and runs after those that are
    // connected normally.
    g_signal_new("markup-changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST,
                 G_STRUCT_OFFSET(WorkbookControlGUIClass, markup_changed), nullptr, nullptr, nullptr, G_TYPE_NONE, 0);
    if (const Ref<GdkPixbuf> icon = quadrel_load_pixbuf("quadrel.svg"))
        gtk_window_set_default_icon(icon.get());

    klass->set_transient = [](WorkbookControlGUI *wbcg, GtkWindow *window) {
        quadrel_set_transient(wbcg_toplevel(wbcg), window);
    };
    klass->wrapper_new = [](WorkbookControl *, WorkbookView *wbv, Workbook *wb, void *screen) -> WorkbookControl * {
        WorkbookControlGUI *wbcg = workbook_control_gui_new(wbv, wb);
        if (screen)
            gtk_window_set_screen(wbcg_toplevel(wbcg), static_cast<GdkScreen *>(screen));
        return wbcg;
    };
    // The title must not be null, as a std::string is built from it. "Book1" becomes "Book1 :
    // Quadrel", the ending translated.
    klass->update_title = [](WorkbookControl *wbc, const char *title) {
        gtk_window_set_title(wbcg_toplevel(WORKBOOK_CONTROL_GUI(wbc)), (std::string(title) + _(" : Quadrel")).c_str());
    };
    klass->prefs_update = prefs_update;
    klass->zoom_feedback = zoom_feedback;
    klass->edit_line_set = [](WorkbookControl *wbc, const char *text) {
        if (!wbc->editing_sheet) // what is being typed stays, whatever happens in other windows
            gtk_entry_set_text(wbcg_get_entry(WORKBOOK_CONTROL_GUI(wbc)), text ? text : "");
    };
    klass->selection_descr_set = [](WorkbookControl *wbc, const char *text) {
        gtk_entry_set_text(GTK_ENTRY(WORKBOOK_CONTROL_GUI(wbc)->selection_descriptor), text);
    };
    klass->auto_expr_value = wbcg_auto_expr_value;
    klass->claim_selection = [](WorkbookControl *wbc) { return x_claim_clipboard(WORKBOOK_CONTROL_GUI(wbc)); };
    klass->paste_from_selection = [](WorkbookControl *wbc, const PasteTarget *pt) {
        x_request_clipboard(WORKBOOK_CONTROL_GUI(wbc), pt);
    };
    klass->validation_msg = wbcg_validation_msg;
    // This is one hook for the whole program and not a slot of the class, so it has to check who
    // asks. A control without a window can't show the question and counts as a yes.
    command_ask = [](WorkbookControl *wbc, const char *question) {
        return !IS_WORKBOOK_CONTROL_GUI(wbc) ||
               quadrel_dialog_question_yes_no(wbcg_toplevel(WORKBOOK_CONTROL_GUI(wbc)), question, true);
    };
    sheet_tabs_fill(klass);
    menu_state_fill(klass);
}

// The window shows and asks what an operation has to say.
static void context_fill(QdlCmdContextIface *iface)
{
    // Null means no password, either because no dialog is filled in or because it gave none.
    // Otherwise the caller gets a copy of its own, to be freed with g_free.
    iface->get_password = [](QdlCmdContext *cc, const char *file_name) -> char * {
        if (!window_dialogs.get_password)
            return nullptr;
        const auto password = window_dialogs.get_password(wbcg_toplevel(WORKBOOK_CONTROL_GUI(cc)), file_name);
        return password ? g_strdup(password->c_str()) : nullptr;
    };
    iface->set_sensitive = [](QdlCmdContext *cc, bool sensitive) {
        WorkbookControlGUI *wbcg = WORKBOOK_CONTROL_GUI(cc);
        // An operation may end after its window has gone; then there is nothing to set.
        if (!wbcg->toplevel)
            return;
        wbcg_set_at_work(wbcg, !sensitive);
    };
    iface->progress_set = [](QdlCmdContext *cc, float fraction) {
        wbcg_set_progress(WORKBOOK_CONTROL_GUI(cc), fraction);
    };
    iface->progress_message_set = [](QdlCmdContext *cc, const char *text) {
        // Without a text it would show a percentage.
        gtk_progress_bar_set_text(GTK_PROGRESS_BAR(WORKBOOK_CONTROL_GUI(cc)->progress_bar), text ? text : " ");
    };
    iface->error = [](QdlCmdContext *cc, const GError *error) {
        quadrel_notice(wbcg_toplevel(WORKBOOK_CONTROL_GUI(cc)), GTK_MESSAGE_ERROR, error->message);
    };
    iface->error_info = [](QdlCmdContext *cc, const ErrorInfo *error) {
        quadrel_error_info_dialog_show(wbcg_toplevel(WORKBOOK_CONTROL_GUI(cc)), error);
    };
}

GType workbook_control_gui_get_type()
{
    // The static is set once, on the first call. The interfaces are added before the type is
    // handed out, and so before its class or an object can be made from it.
    static const GType type = [] {
        const GType made = object_class_register<WorkbookControlGUI, WorkbookControlGUIFields, WorkbookControlGUIClass>(
            "WorkbookControlGUI", workbook_control_get_type(), workbook_control_gui_fill, wbcg_destroy_window);
        object_class_implement<QdlCmdContextIface>(made, qdl_cmd_context_get_type(), context_fill);
        object_class_implement<OvgDataAllocatorIface>(made, ovg_data_allocator_get_type(), chart_data_allocator_fill);
        return made;
    }();
    return type;
}

// An operation that the window's class has.
#define DISPATCH(name, parameters, arguments)                                    \
    void wbcg_##name parameters                                                  \
    {                                                                            \
        g_return_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg));                         \
        if (auto *operation = object_class<WorkbookControlGUIClass>(wbcg)->name) \
            operation arguments;                                                 \
    }

// Each entry makes a function wbcg_ plus the name, which calls the slot of that name. Parameters
// and arguments carry their own parentheses, so their commas don't split the macro's arguments. A
// new operation needs the slot, an entry here and a declaration in the header.
DISPATCH(set_transient, (WorkbookControlGUI * wbcg, GtkWindow *window), (wbcg, window))
DISPATCH(actions_sensitive, (WorkbookControlGUI * wbcg, bool actions, bool object_actions, bool font_actions),
         (wbcg, actions, object_actions, font_actions))
DISPATCH(reload_recent_file_menu, (WorkbookControlGUI * wbcg), (wbcg))
DISPATCH(set_action_sensitivity, (WorkbookControlGUI * wbcg, const char *action, bool sensitive),
         (wbcg, action, sensitive))
DISPATCH(set_action_label,
         (WorkbookControlGUI * wbcg, const char *action, const char *prefix, const char *suffix, const char *new_tip),
         (wbcg, action, prefix, suffix, new_tip))
DISPATCH(set_toggle_action_state, (WorkbookControlGUI * wbcg, const char *action, bool state), (wbcg, action, state))

// ---- The window

// Whatever closes a window, it all ends here: the window, then its view when no other shows it, then the workbook when
// that was its last view.
static void window_destroyed(GtkWidget *window, WorkbookControlGUI *wbcg)
{
    close_dialogs(window);
    // The sheets go while the window is still known to the controller.
    wb_control_sheet_remove_all(wbcg);
    // Should the reference given up below be the last, wbcg_destroy_window finds no window and
    // doesn't destroy this one a second time.
    wbcg->toplevel = nullptr;
    // Kept aside, because the controller must not be used after its reference is given up.
    WorkbookView *wbv = wbcg->wb_view;
    wb_view_detach_control(wbcg);
    g_object_unref(wbcg);
    if (wbv->controls.empty()) {
        // Read before the view is released, as the view may end there.
        Workbook *wb = wbv->wb;
        g_object_unref(wbv);
        if (wb->wb_views.empty())
            workbook_unref(wb);
    }
    _qdl_app_flag_windows_changed();
}

static void window_realized(GtkWidget *window, WorkbookControlGUI *wbcg)
{
    GtkAllocation size;
    gtk_widget_get_allocation(window, &size);
    gtk_window_set_default_size(GTK_WINDOW(window), size.width, size.height);
    wbcg_focus_cur_scg(wbcg);
}

// Every handler connected here gets the controller as its data, by which wbcg_destroy_window
// disconnects them all at once. A new handler on the window should do the same, or it could run
// with a controller that is gone.
void wbcg_set_toplevel(WorkbookControlGUI *wbcg, GtkWidget *window)
{
    g_return_if_fail(wbcg->toplevel == nullptr);
    g_return_if_fail(GTK_IS_WINDOW(window));
    wbcg->toplevel = window;
    static constexpr auto close = +[](GtkWidget *, GdkEvent *, WorkbookControlGUI *wbcg) -> gboolean {
        return refused(wbcg_close_control(wbcg));
    };
    // True keeps the window open; on false GTK destroys it, which runs window_destroyed. Connected
    // after, so handlers connected in the normal way are asked first.
    g_signal_connect_after(window, "delete-event", G_CALLBACK(close), wbcg);
    g_signal_connect(window, "destroy", G_CALLBACK(window_destroyed), wbcg);
    g_signal_connect(window, "scroll-event", G_CALLBACK(wheel_turned), wbcg);
    g_signal_connect(window, "realize", G_CALLBACK(window_realized), wbcg);
    keyboard_connect(wbcg);
    wbcg_accept_drops(wbcg);
}

// ---- Its first showing

// As large as the view's file says; false when it doesn't say.
static bool take_preferred_size(WorkbookControlGUI *wbcg, const GdkRectangle &monitor)
{
    const WorkbookView *wbv = wbcg->wb_view;
    if (!wbcg->notebook || (wbv->preferred_width <= 0 && wbv->preferred_height <= 0))
        return false;
    // GTK takes -1 as no request, so a file that gives just a width leaves the height to the
    // widgets.
    const auto side = [](int size) { return size > 0 ? size : -1; };
    // The size in the file is that of the notebook, not of the window. Requesting it for a moment
    // lets GTK work out how large the window must be around it, so the measuring has to stay
    // between the two requests.
    gtk_widget_set_size_request(wbcg->notebook, side(wbv->preferred_width), side(wbv->preferred_height));
    GtkRequisition needed; // its bars take what is left: they would like more
    gtk_widget_get_preferred_size(wbcg->toplevel, &needed, nullptr);
    gtk_widget_set_size_request(wbcg->notebook, -1, -1); // else nobody could make the window smaller
    GtkWindow *window = wbcg_toplevel(wbcg);
    gtk_window_set_default_size(window, std::min(needed.width, monitor.width), std::min(needed.height, monitor.height));
    // On a monitor of 1366 by 768, a needed size of 1000 by 760 is set as the default, but 760 +
    // 20 exceeds 768, so the window is also maximized.
    if (needed.height + 20 > monitor.height || needed.width > monitor.width)
        gtk_window_maximize(window);
    return true;
}

// Settles the size before the window appears, in rising order of precedence: a share of the
// monitor from the preferences, the size in the view's file, and the geometry given for the first
// window.
static gboolean show_first(void *data)
{
    auto *wbcg = static_cast<WorkbookControlGUI *>(data);
    GtkWindow *window = wbcg_toplevel(wbcg);
    GdkRectangle monitor;
    // The window isn't on any monitor yet, so the first one serves as the measure.
    gdk_monitor_get_geometry(gdk_display_get_monitor(gtk_widget_get_display(wbcg->toplevel), 0), &monitor);
    if (!take_preferred_size(wbcg, monitor)) {
        // A share of 0.75 on a width of 1920 gives 1440. Monitors narrower than 600 count as 600,
        // those lower than 200 as 200.
        gtk_window_set_default_size(window, int(std::max(monitor.width, 600) * qdl_app_prefs->gui_window_x),
                                    int(std::max(monitor.height, 200) * qdl_app_prefs->gui_window_y));
        if (screen_is_small(wbcg->toplevel))
            gtk_window_maximize(window);
    }
    // A place without a size leaves that.
    if (const std::string geometry = std::exchange(x_geometry, "");
        !geometry.empty() && gtk_window_parse_geometry(window, geometry.c_str()))
        gtk_window_unmaximize(window);
    // Comes after all sizes are set, since a default size has no effect on a window that has been
    // shown.
    gtk_widget_show(wbcg->toplevel);
    window_take_keys(window);
    if (SheetControlGUI *scg = wbcg_cur_scg(wbcg))
        scg_adjust_preferences(scg);
    return G_SOURCE_REMOVE;
}

void wbcg_show_state(WorkbookControlGUI *wbcg)
{
    // Without a sheet there is nothing to show, and zoom_feedback reads the current sheet's zoom,
    // so it must not be reached without one.
    Sheet *sheet = wb_control_cur_sheet(wbcg);
    if (!sheet)
        return;
    wb_control_menu_state_update(wbcg, WBC_MENU_ALL);
    wb_control_menu_state_sheet_prefs(wbcg, sheet);
    wb_control_update_action_sensitivity(wbcg);
    wb_control_style_feedback(wbcg, nullptr);
    wb_control_zoom_feedback(wbcg);
}

WorkbookControlGUI *workbook_control_gui_new(WorkbookView *optional_view, Workbook *optional_wb)
{
    const GType type = wbcg_window_type ? wbcg_window_type() : workbook_control_gui_get_type();
    auto *wbcg = static_cast<WorkbookControlGUI *>(g_object_new(type, nullptr));
    if (!wbcg->toplevel) { // no class made one
        wbcg_set_toplevel(wbcg, gtk_window_new(GTK_WINDOW_TOPLEVEL));
        gtk_container_add(GTK_CONTAINER(wbcg->toplevel), wbcg->table);
        gtk_widget_show(wbcg->table);
    }
    wbcg_edit_ctor(wbcg);
    gtk_grid_attach(GTK_GRID(wbcg->table), edit_area_new(wbcg), 0, 0, 1, 1);
    wbcg_create_status_area(wbcg);
    wbcg_reload_recent_file_menu(wbcg);
    // Swapped, so that the controller arrives as the first argument, which is the one the function
    // takes.
    wbcg->history_changed = Connection(qdl_app_get_app(), "notify::file-history-list",
                                       G_CALLBACK(wbcg_reload_recent_file_menu), wbcg, G_CONNECT_SWAPPED);

    // The edit row and the status area must exist by now, because attaching a view can call slots
    // that write to them, such as edit_line_set and selection_descr_set.
    wb_control_set_view(wbcg, optional_view, optional_wb);
    wbcg_show_state(wbcg);
    wbcg->first_showing = Timer::idle(show_first, wbcg, G_PRIORITY_HIGH); // before the next key
    wb_control_init_state(wbcg);
    _qdl_app_flag_windows_changed();
    return wbcg;
}

void workbook_control_gui_init()
{
    x_display_init();
    chart_guru_init();
}
