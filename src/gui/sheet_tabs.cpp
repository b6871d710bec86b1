/*
 * Keeps the notebook of a window in step with the sheets of its workbook. The model's calls,
 * entered by sheet_tabs_fill, add, remove, move, rename and turn to pages, while a person's wishes
 * at a tab are issued as commands and leave the pages themselves alone. Sheets and pages are
 * matched through the view's controls and never by number, because a hidden sheet has no page.
 * Turning to a page passes two handlers: page_is_coming makes the grid beforehand, and
 * page_switched settles afterwards what was being picked or typed. During updates of the window's
 * own the second one stays out, by `updating_ui`.
 */
#include "gui/sheet_tabs.h"

#include "base/text.h"
#include "core/command/cmd_sheet.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "gui/grid_objects.h"
#include "gui/keyboard.h"
#include "gui/range_selection.h"
#include "gui/tab_drag.h"
#include "widgets/editable_label.h"
#include "widgets/popup_menu.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <numeric>

// ---- Pages

static SheetControlGUI *scg_of(GtkWidget *page)
{
    // The datum is set by sheet_control_gui_new. A null page is let pass, so a page number out of
    // range simply gives null in wbcg_page_scg.
    return page ? static_cast<SheetControlGUI *>(g_object_get_data(G_OBJECT(page), "SheetControl")) : nullptr;
}

SheetControlGUI *wbcg_page_scg(const WorkbookControlGUI *wbcg, int page)
{
    return scg_of(wbcg->notebook ? gtk_notebook_get_nth_page(GTK_NOTEBOOK(wbcg->notebook), page) : nullptr);
}

// A notebook counts its pages anew whenever it is asked for one by its number.
std::vector<SheetControlGUI *> wbcg_pages(const WorkbookControlGUI *wbcg)
{
    std::vector<SheetControlGUI *> pages;
    if (wbcg->notebook)
        gtk_container_foreach(
            GTK_CONTAINER(wbcg->notebook),
            [](GtkWidget *page, gpointer pages) {
                if (SheetControlGUI *scg = scg_of(page))
                    static_cast<std::vector<SheetControlGUI *> *>(pages)->push_back(scg);
            },
            &pages);
    return pages;
}

// Null when it is hidden.
static SheetControlGUI *scg_of(const WorkbookControlGUI *wbcg, const Sheet *sheet)
{
    const SheetView *sv = sheet_get_view(sheet, wbcg->wb_view);
    if (!sv)
        return nullptr;
    // A view can have several controls; the one wanted is that whose `wbc` is this window.
    const auto found = std::ranges::find(sv->controls, wbcg, &SheetControl::wbc);
    return found == sv->controls.end() ? nullptr : SHEET_CONTROL_GUI(*found);
}

// -1 while it is being added.
static int page_of(const WorkbookControlGUI *wbcg, const SheetControlGUI *scg)
{
    GtkWidget *page = scg_toplevel(scg);
    return gtk_widget_get_parent(page) ? gtk_notebook_page_num(GTK_NOTEBOOK(wbcg->notebook), page) : -1;
}

int wbcg_sheet_to_page_index(const WorkbookControlGUI *wbcg, const Sheet *sheet, SheetControlGUI **out)
{
    // `out` is filled even when the result is -1: while a page is being added, its control exists
    // but has no number yet.
    SheetControlGUI *scg = wbcg->notebook ? scg_of(wbcg, sheet) : nullptr;
    if (out)
        *out = scg;
    return scg ? page_of(wbcg, scg) : -1;
}

// The sheet's own page isn't counted.
static int page_before_which_it_stands(const WorkbookControlGUI *wbcg, const Sheet *sheet)
{
    const std::vector<Sheet *> &sheets = sheet->workbook->sheets;
    // For a notebook, -1 means the end, whatever the number of pages.
    if (sheet == sheets.back())
        return -1;
    // The nearest sheet before this one that has a page decides the place; hidden ones are passed
    // over. If there is none, the page goes first.
    for (int i = sheet->index_in_wb; i-- > 0;)
        if (const SheetControlGUI *before = scg_of(wbcg, sheets[size_t(i)])) {
            // A page that moves from the front leaves a gap that shifts the others down. With
            // pages A B C D, moving A behind C has own 0 and page 2, and A goes to 2; moving D
            // behind A has own 3 and page 0, and D goes to 1. A page being added has own -1 and
            // goes to page + 1.
            const int page = page_of(wbcg, before), own = page_of(wbcg, scg_of(wbcg, sheet));
            return own >= 0 && own < page ? page : page + 1;
        }
    return 0;
}

// ---- Turning to another sheet

static void show_page(WorkbookControlGUI *wbcg, SheetControlGUI *scg)
{
    wbcg_focus_cur_scg(wbcg);
    for (SheetControlGUI *other : wbcg_pages(wbcg))
        if (other != scg && other->new_object) { // it is placed where somebody looks
            // The object gets a reference of its own before the other grid lets go of it, or it
            // might end between the two calls.
            auto *waiting = static_cast<SheetObject *>(g_object_ref(other->new_object.get()));
            scg_leave_objects(other);
            scg_mode_create_object(scg, waiting);
        }
    Sheet *sheet = scg->sheet;
    // This also ends the circle: when the model itself asked for the page through sheet_focus, its
    // sheet is already the current one and isn't announced again.
    if (sheet == wbcg_cur_sheet(wbcg))
        return;
    // The sheet is brought up to date before the view turns to it.
    sheet_flag_status_update_range(sheet, nullptr);
    sheet_update(sheet);
    wb_view_sheet_focus(wbcg->wb_view, sheet);
}

// Before the notebook shows it.
static void page_is_coming(GtkNotebook *, GtkWidget *page, guint, WorkbookControlGUI *)
{
    // Each later turn to the same page comes here too, and scg_make_grid then returns at once.
    if (SheetControlGUI *scg = scg_of(page))
        scg_make_grid(scg);
}

static void page_switched(GtkNotebook *notebook, GtkWidget *, guint page, WorkbookControlGUI *wbcg)
{
    SheetControlGUI *scg = wbcg_page_scg(wbcg, int(page));
    // Adding a page can make the notebook switch by itself; while the window is being updated,
    // this is no wish of a person.
    if (!scg || wbcg->updating_ui)
        return;
    if (wbcg->rangesel)
        scg_rangesel_stop(wbcg->rangesel, false); // what was picked stays until other cells are
    // While a formula waits for a reference, only the keys go to the new page. The typing goes on,
    // and the current sheet of the view stays the one being edited.
    if (wbcg_rangesel_possible(wbcg))             // a reference to the other sheet is to be picked
        return scg_take_focus(scg);
    qdl_expr_entry_set_scg(wbcg->edit_line.entry, scg);
    if (!wbcg_is_editing(wbcg))
        return show_page(wbcg, scg);
    const int edited = wbcg_sheet_to_page_index(wbcg, wbcg->editing_sheet, nullptr);
    // This is the way back to the edited sheet, among others when the text was refused below, so
    // there is nothing to store.
    if (int(page) == edited)
        return;
    // Storing can run commands that take away this page or the whole notebook, so the page is held
    // weakly and both are checked afterwards.
    const Weak target(scg_toplevel(scg));
    const bool is_going = !wbcg->editing_sheet->deps; // nothing can be stored there any more
    if (is_going)
        wbcg_edit_lose_sheet(wbcg);
    // If the sheet is going, the editing has already been ended above and wbcg_edit_finish isn't
    // called.
    const bool stored = is_going || wbcg_edit_finish(wbcg, WBC_EDIT_ACCEPT);
    if (!wbcg->notebook || !target)
        return;
    // A refused text keeps its editor, so the notebook turns back to it. That calls this handler
    // again, which stops at the edited page.
    if (!stored)
        gtk_notebook_set_current_page(notebook, edited);
    else if (const int there = gtk_notebook_page_num(notebook, target.get());
             there != gtk_notebook_get_current_page(notebook))
        gtk_notebook_set_current_page(notebook, there); // storing turned back to the edited sheet
    else
        show_page(wbcg, scg);
}

void wbcg_stay_on_page(WorkbookControlGUI *wbcg)
{
    if (!wbcg->notebook || wbcg_is_editing(wbcg))
        return;
    // For when no page was switched and page_switched had nothing to do: the shown grid gets the
    // edit line and the view's focus in the same way.
    if (SheetControlGUI *scg = wbcg_shown_scg(wbcg)) {
        qdl_expr_entry_set_scg(wbcg->edit_line.entry, scg);
        show_page(wbcg, scg);
    }
}

// ---- What the menu does

static void reorganize(WorkbookControlGUI *wbcg, std::vector<int> new_order, bool with_new_sheet)
{
    SheetReorganisation change;
    change.new_order = std::move(new_order);
    // The new sheet has no place yet, hence -1; the same number marks where it goes in
    // `new_order`. wbcg_append_sheet leaves the order empty instead.
    if (with_new_sheet)
        change.sheets.push_back({.place = -1});
    (void)cmd_reorganize_sheets(wbcg, std::move(change));
}

static std::vector<int> present_order(const WorkbookControlGUI *wbcg)
{
    std::vector<int> order(size_t(workbook_sheet_count(wb_control_workbook(wbcg))));
    std::iota(order.begin(), order.end(), 0);
    return order;
}

void wbcg_insert_sheet(WorkbookControlGUI *wbcg)
{
    std::vector<int> order = present_order(wbcg);
    // The new sheet comes before the current one: with three sheets and the second one current,
    // the order is 0, -1, 1, 2.
    order.insert(order.begin() + wbcg_cur_sheet(wbcg)->index_in_wb, -1);
    reorganize(wbcg, std::move(order), true);
}

void wbcg_append_sheet(WorkbookControlGUI *wbcg)
{
    reorganize(wbcg, {}, true);
}

void wbcg_move_sheet_onto(WorkbookControlGUI *wbcg, const Sheet *sheet, const Sheet *target)
{
    std::vector<int> order = present_order(wbcg);
    // The place is read before the sheet is taken out, so the sheet ends up exactly where the
    // target stood. With four sheets, moving 0 onto 2 gives 1, 2, 0, 3, behind the target; moving
    // 3 onto 1 gives 0, 3, 1, 2, before it.
    const int place = target->index_in_wb;
    order.erase(order.begin() + sheet->index_in_wb);
    order.insert(order.begin() + place, sheet->index_in_wb);
    reorganize(wbcg, std::move(order), false);
}

void scg_delete_sheet_if_possible(SheetControlGUI *scg)
{
    WorkbookControlGUI *wbcg = scg_get_wbcg(scg);
    if (gtk_notebook_get_n_pages(GTK_NOTEBOOK(wbcg->notebook)) < 2) // hidden sheets would leave nothing to see
        return;
    // What is typed for this sheet is given up first, since it goes along with the sheet.
    if (wbcg->editing_sheet == scg->sheet)
        wbcg_edit_finish(wbcg, WBC_EDIT_REJECT);
    SheetReorganisation change;
    change.sheets.push_back({.place = scg->sheet->index_in_wb, .is_deleted = true});
    (void)cmd_reorganize_sheets(wbcg, std::move(change));
}

void scg_rename_sheet(SheetControlGUI *scg)
{
    // Hidden ones come for as long as it takes.
    gtk_notebook_set_show_tabs(GTK_NOTEBOOK(scg_get_wbcg(scg)->notebook), true);
    // The tabs stay visible until tab_renamed sets them back to what the view wants.
    editable_label_start_editing(reinterpret_cast<EditableLabel *>(scg->label));
}

static gboolean tab_renamed(EditableLabel *label, const char *new_name, SheetControlGUI *scg)
{
    WorkbookControlGUI *wbcg = scg_get_wbcg(scg);
    const std::string old_name = editable_label_get_text(label);
    // True is returned only if the command was refused. A null name issues no command and gives
    // false.
    const bool keeps_name = new_name && refused(cmd_rename_sheet(wbcg, nullptr, old_name.c_str(), new_name));
    gtk_notebook_set_show_tabs(GTK_NOTEBOOK(wbcg->notebook), wbcg->wb_view->show_notebook_tabs);
    wbcg_focus_cur_scg(wbcg);
    return keeps_name;
}

static gboolean tab_pressed(GtkWidget *, const GdkEvent *event, SheetControlGUI *scg)
{
    enum { MANAGE = 1, INSERT, APPEND, DUPLICATE, REMOVE, RENAME };
    // Both are 1 because they are bits of two different masks, the third and the fourth value of
    // an element, each compared with its own argument when the menu is made.
    enum { SEVERAL_SHEETS = 1, NO_MANAGER = 1 };
    static const std::vector<PopupMenuElement> menu = {
        {N_("Manage sheets..."), nullptr, 0, NO_MANAGER, MANAGE},
        {"", nullptr, 0, 0, 0},
        {N_("Insert"), nullptr, 0, 0, INSERT},
        {N_("Append"), nullptr, 0, 0, APPEND},
        {N_("Duplicate"), nullptr, 0, 0, DUPLICATE},
        {N_("Remove"), nullptr, SEVERAL_SHEETS, 0, REMOVE},
        {N_("Rename"), nullptr, 0, 0, RENAME},
    };
    // The further events of a double or triple click have types of their own and are left to
    // others.
    if (event->type != GDK_BUTTON_PRESS)
        return false;
    WorkbookControlGUI *wbcg = scg_get_wbcg(scg);
    GtkNotebook *notebook = GTK_NOTEBOOK(wbcg->notebook);
    // The page is turned to before anything else, because inserting works on the current sheet and
    // not on the pressed tab.
    gtk_notebook_set_current_page(notebook, gtk_notebook_page_num(notebook, scg_toplevel(scg)));
    wbcg_return_keys(wbcg);
    if (event->button.button == GDK_BUTTON_PRIMARY || wbcg->rangesel)
        return true;
    if (event->button.button != GDK_BUTTON_SECONDARY)
        return false;

    // By the time something is chosen, the tab or its window may be gone. The weak pointer notices
    // the first, a null window the second.
    const auto choose = [tab = Weak(scg)](const PopupMenuElement &element) {
        if (!tab || !scg_get_wbcg(tab.get()))
            return false;
        WorkbookControlGUI *wbcg = scg_get_wbcg(tab.get());
        // Commands need the typing to be finished. Removing gives up the text by itself where it
        // belongs to that sheet, and renaming only opens the label, so these two go ahead without
        // it.
        if (element.index != REMOVE && element.index != RENAME && !wbcg_finish_typing(wbcg))
            return false;
        switch (element.index) {
        case MANAGE:
            window_dialogs.sheet_order(wbcg);
            break;
        case INSERT:
            wbcg_insert_sheet(wbcg);
            break;
        case APPEND:
            wbcg_append_sheet(wbcg);
            break;
        case DUPLICATE:
            (void)cmd_clone_sheet(wbcg, tab->sheet);
            break;
        case REMOVE:
            scg_delete_sheet_if_possible(tab.get());
            break;
        case RENAME:
            scg_rename_sheet(tab.get());
            break;
        }
        return false;
    };
    quadrel_create_popup_menu(menu, choose, gtk_notebook_get_n_pages(notebook) > 1 ? SEVERAL_SHEETS : 0,
                              window_dialogs.sheet_order ? 0 : NO_MANAGER, event);
    scg_take_focus(scg);
    return true;
}

// ---- What the model tells

static void notebook_new(WorkbookControlGUI *wbcg)
{
    wbcg->notebook = gtk_notebook_new();
    gtk_notebook_set_tab_pos(GTK_NOTEBOOK(wbcg->notebook), GTK_POS_BOTTOM);
    gtk_drag_dest_unset(wbcg->notebook); // what falls between two tabs is the window's
    // While its tabs are seen, a notebook numbers all of them anew for each one that comes.
    gtk_notebook_set_show_tabs(GTK_NOTEBOOK(wbcg->notebook), false);
    static constexpr auto show_tabs = +[](void *data) -> gboolean {
        const auto *wbcg = static_cast<WorkbookControlGUI *>(data);
        gtk_notebook_set_show_tabs(GTK_NOTEBOOK(wbcg->notebook), wbcg->wb_view->show_notebook_tabs);
        return G_SOURCE_REMOVE;
    };
    // This idle runs once the main loop gets its turn, after the sheets that are added in one go.
    // sheet_remove_all has to stop it, because it uses the notebook without asking.
    wbcg->first_tabs = Timer::idle(show_tabs, wbcg, G_PRIORITY_HIGH_IDLE);
    gtk_widget_set_can_focus(wbcg->notebook, false);
    gtk_style_context_add_class(gtk_widget_get_style_context(wbcg->notebook), "quadrel-tabs"); // lower than in dialogs
    // A notebook changes its page in the signal's default handler. The first function is called
    // before that and the second after it, so the grid exists when the page is shown and
    // page_switched finds the new page current.
    g_signal_connect_object(wbcg->notebook, "switch-page", G_CALLBACK(page_is_coming), wbcg, GConnectFlags(0));
    g_signal_connect_object(wbcg->notebook, "switch-page", G_CALLBACK(page_switched), wbcg, G_CONNECT_AFTER);
    static constexpr auto released = +[](GtkWidget *notebook, GdkEvent *event, WorkbookControlGUI *wbcg) -> gboolean {
        if (gtk_get_event_widget(event) == notebook) // one of its arrows, which has taken the keys
            wbcg_return_keys(wbcg);
        return false;
    };
    g_signal_connect_object(wbcg->notebook, "button-release-event", G_CALLBACK(released), wbcg, GConnectFlags(0));
    gtk_widget_set_hexpand(wbcg->notebook, true);
    gtk_widget_set_vexpand(wbcg->notebook, true);
    gtk_grid_attach(GTK_GRID(wbcg->table), wbcg->notebook, 0, 1, 1, 1);
    gtk_widget_show(wbcg->notebook);
}

// The theme's colour where the sheet has none.
static const GdkColor *tab_color(const OwnedColor &color, GdkColor *made)
{
    // The result points into `made`, which belongs to the caller, so it lasts no longer than the
    // caller's variable.
    if (!color)
        return nullptr;
    *made = {0, color->color.red, color->color.green, color->color.blue};
    return made;
}

static GtkWidget *tab_new(SheetControlGUI *scg, WorkbookControlGUI *wbcg)
{
    const Sheet *sheet = scg->sheet;
    GdkColor back, text;
    GtkWidget *tab = editable_label_new(sheet->name_unquoted.c_str(), tab_color(sheet->tab_color, &back),
                                        tab_color(sheet->tab_text_color, &text));
    g_signal_connect_object(tab, "edit_finished", G_CALLBACK(tab_renamed), scg, G_CONNECT_AFTER);
    // The label's own handlers come first, and a press they take doesn't get here.
    g_signal_connect_object(tab, "button-press-event", G_CALLBACK(tab_pressed), scg, G_CONNECT_AFTER);
    // The label fills its tab, which has no room of its own (see the bars' style): a press beside the name is one on it.
    g_object_set(gtk_bin_get_child(GTK_BIN(tab)), "margin-start", 8, "margin-end", 8, "margin-top", 3, "margin-bottom",
                 3, nullptr);
    tab_let_drag(tab, wbcg);
    gtk_widget_show(tab);
    return tab;
}

static void sheet_count_changed(WorkbookControl *wbc)
{
    WorkbookControlGUI *wbcg = WORKBOOK_CONTROL_GUI(wbc);
    if (!wbcg->notebook)
        return;
    const int count = gtk_notebook_get_n_pages(GTK_NOTEBOOK(wbcg->notebook));
    // Arrows for scrolling the tabs come with the fourth page. Pages are counted and not sheets,
    // so the last visible sheet can't be removed while others are hidden.
    gtk_notebook_set_scrollable(GTK_NOTEBOOK(wbcg->notebook), count > 3);
    wbcg_set_action_sensitivity(wbcg, "SheetRemove", count > 1);
}

static void sheet_focus(WorkbookControl *wbc, Sheet *sheet)
{
    WorkbookControlGUI *wbcg = WORKBOOK_CONTROL_GUI(wbc);
    SheetControlGUI *scg;
    const int page = wbcg_sheet_to_page_index(wbcg, sheet, &scg);
    if (page < 0)
        return;
    // A command in another window is no reason to end what is typed here. Storing it would be a command within that one.
    if (wbcg_is_editing(wbcg) && sheet != wbcg->editing_sheet && sheet->workbook->can_undo_changes)
        return;
    // This sets off page_switched, which finds the view's sheet already current when the model
    // asked for it.
    gtk_notebook_set_current_page(GTK_NOTEBOOK(wbcg->notebook), page);
    if (!wbcg->rangesel)
        qdl_expr_entry_set_scg(wbcg->edit_line.entry, scg);
}

static void sheet_add(WorkbookControl *wbc, SheetView *sv)
{
    WorkbookControlGUI *wbcg = WORKBOOK_CONTROL_GUI(wbc);
    if (!wbcg->notebook)
        notebook_new(wbcg);
    SheetControlGUI *scg = sheet_control_gui_new(sv, wbcg);
    scg->label = tab_new(scg, wbcg);
    // The first page put into a notebook becomes the current one at once, with a "switch-page".
    // Beginning the update beforehand keeps page_switched from acting on it; only the outermost
    // update may end it.
    const bool is_outermost = wbcg_ui_update_begin(wbcg);
    gtk_notebook_insert_page(GTK_NOTEBOOK(wbcg->notebook), scg_toplevel(scg), scg->label,
                             page_before_which_it_stands(wbcg, sv->sheet));
    sheet_count_changed(wbcg);
    // Now that the page has its number, it can be turned to; during the insertion it would have
    // been -1.
    if (sv->sheet == wbcg_cur_sheet(wbcg)) {
        sheet_focus(wbcg, sv->sheet);
        scg_take_focus(scg);
    }
    if (is_outermost)
        wbcg_ui_update_end(wbcg);
}

static void sheet_remove(WorkbookControl *wbc, Sheet *sheet)
{
    WorkbookControlGUI *wbcg = WORKBOOK_CONTROL_GUI(wbc);
    SheetControlGUI *scg;
    if (wbcg_sheet_to_page_index(wbcg, sheet, &scg) < 0)
        return;
    // The sheet can't take the text any more, so the editing ends without storing and before the
    // page goes.
    if (wbcg->editing_sheet == sheet)
        wbcg_edit_lose_sheet(wbcg);
    // Destroying the page also lets go of its control, through page_destroyed, so `scg` must not
    // be used after this. The pages are counted only afterwards.
    gtk_widget_destroy(scg_toplevel(scg));
    sheet_count_changed(wbcg);
}

static void sheet_remove_all(WorkbookControl *wbc)
{
    WorkbookControlGUI *wbcg = WORKBOOK_CONTROL_GUI(wbc);
    if (!wbcg->notebook)
        return;
    // This needs the notebook and therefore comes before `wbcg->notebook` is set to null. From
    // then on the functions here that ask for it find none.
    wbcg_edit_finish(wbcg, WBC_EDIT_REJECT);
    wbcg->first_tabs.stop();
    // A notebook tells every page behind one that goes, and lays out what is seen anew: the last goes first, and in the dark.
    GtkNotebook *notebook = GTK_NOTEBOOK(std::exchange(wbcg->notebook, nullptr));
    // Without this, removing the pages one by one would call page_switched for pages that are
    // about to go.
    g_signal_handlers_disconnect_by_data(notebook, wbcg);
    gtk_widget_hide(GTK_WIDGET(notebook));
    gtk_notebook_set_show_tabs(notebook, false);
    // With the first page current and the last removed first, the notebook never has to turn to
    // another page on the way.
    gtk_notebook_set_current_page(notebook, 0);
    for (int page = gtk_notebook_get_n_pages(notebook); page-- > 0;)
        gtk_notebook_remove_page(notebook, page);
    gtk_widget_destroy(GTK_WIDGET(notebook));
}

void sheet_tabs_fill(WorkbookControlGUIClass *klass)
{
    klass->sheet_add = sheet_add;
    klass->sheet_remove = sheet_remove;
    klass->sheet_remove_all = sheet_remove_all;
    klass->sheet_focus = sheet_focus;
    klass->menu_state_sheet_count = sheet_count_changed;
    // The index given by the model is ignored, as it counts hidden sheets too; the place among the
    // pages is worked out from the neighbours.
    klass->sheet_move = [](WorkbookControl *wbc, Sheet *sheet, int) {
        WorkbookControlGUI *wbcg = WORKBOOK_CONTROL_GUI(wbc);
        SheetControlGUI *scg;
        if (wbcg_sheet_to_page_index(wbcg, sheet, &scg) >= 0)
            gtk_notebook_reorder_child(GTK_NOTEBOOK(wbcg->notebook), scg_toplevel(scg),
                                       page_before_which_it_stands(wbcg, sheet));
    };
    klass->sheet_rename = [](WorkbookControl *wbc, Sheet *sheet) {
        SheetControlGUI *scg;
        if (wbcg_sheet_to_page_index(WORKBOOK_CONTROL_GUI(wbc), sheet, &scg) < 0)
            return;
        auto *tab = reinterpret_cast<EditableLabel *>(scg->label);
        GdkColor back, text;
        editable_label_set_text(tab, sheet->name_unquoted.c_str());
        // The colours are set together with the name, so this call also serves when only they have
        // changed.
        editable_label_set_color(tab, tab_color(sheet->tab_color, &back), tab_color(sheet->tab_text_color, &text));
    };
}
