/*
 * Puts a workbook's window together and carries out what its base class asks for: labels, toggles,
 * menus and undo lists. The order in constructed matters: window, action groups, registered
 * actions, combos and at last the menus, which use all of these. GtkUIManager builds the bars from
 * a description and reports each through signals, where the widgets are packed and connected.
 * Menus that change are MergedMenu objects, which take their items along when they are replaced or
 * erased. toggled_visibility remembers which parts of the window change with full screen.
 */
#include "app/wbc_gtk.h"

#include "app/toolbar.h"
#include "base/places.h"
#include "base/text.h"
#include "core/io/cmd_context.h"
#include "core/plugin/extra_ui.h"
#include "core/workbook/application.h"
#include "core/workbook/recent_files.h"
#include "core/workbook/workbook.h"
#include "gui/file_dialogs.h"
#include "gui/keyboard.h"
#include "office/uri.h"
#include "widgets/compact.h"
#include "widgets/popup_menu.h"
#include "widgets/stock_image.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

static WBCgtk *WBC_GTK(void *control)
{
    // static_cast can't go straight from a void pointer to the class with its bases in mind, so it
    // goes by way of GObject. Nothing is checked: the pointer must be that of a WBCgtk.
    return static_cast<WBCgtk *>(static_cast<GObject *>(control));
}

// Searches the window's fixed groups in their order and returns null if none has the name. The
// toggles for toolbars and the entries of changing menus are in groups of their own and aren't
// found here.
static GtkAction *find_action(const WBCgtk *wbc, const char *name)
{
    for (const Ref<GtkActionGroup> &group : wbc->groups)
        if (GtkAction *action = gtk_action_group_get_action(group.get(), name))
            return action;
    return nullptr;
}

// ---- Menus that change

MergedMenu::MergedMenu(GtkUIManager *ui, const char *name)
    : ui(ui), actions(gtk_action_group_new(name)), merge_id(gtk_ui_manager_new_merge_id(ui))
{
    // At position 0 the group comes before those inserted earlier, so its actions win where names
    // are the same.
    gtk_ui_manager_insert_action_group(ui, actions.get(), 0);
}

MergedMenu &MergedMenu::operator=(MergedMenu &&other) noexcept
{
    // Swapping leaves the old menu in `other`, which is a temporary in the assignments here. Its
    // destructor then removes the old items and group from the manager.
    std::swap(ui, other.ui);
    std::swap(actions, other.actions);
    std::swap(merge_id, other.merge_id);
    return *this;
}

MergedMenu::~MergedMenu()
{
    // An empty or moved-from menu has no manager and nothing to take away.
    if (!ui)
        return;
    // Everything added under merge_id goes at once, and then the group with the actions behind it.
    gtk_ui_manager_remove_ui(ui, merge_id);
    gtk_ui_manager_remove_action_group(ui, actions.get());
}

void MergedMenu::add_item(const char *path, const char *action, bool top)
{
    // The action's name also serves as the name of the item. With `top` the item goes before those
    // already at the path, which is why lists are added from their end.
    gtk_ui_manager_add_ui(ui, merge_id, path, action, action, GTK_UI_MANAGER_AUTO, top);
}

void MergedMenu::add_layout(const char *layout)
{
    GError *error = nullptr;
    // The layout comes with a merge id of its own, which takes the place of the first one. Items
    // added before with add_item would no longer be removed, so a menu uses either add_item or one
    // layout.
    merge_id = gtk_ui_manager_add_ui_from_string(ui, layout, -1, &error);
    if (error) {
        g_message("building menus failed: %s", error->message);
        g_error_free(error);
    }
}

// An action that such a menu makes for one of its items. The function lives as long as the action.
static GtkAction *add_item_action(GtkActionGroup *group, const char *name, const char *label, const char *tooltip,
                                  std::function<void()> run)
{
    // The action is returned as a plain pointer; the group keeps it alive after this reference is
    // gone.
    const Ref action(gtk_action_new(name, label, tooltip, nullptr));
    // The function is moved to the heap because it must outlive this call. The closure's notifier
    // deletes it when the connection ends.
    g_signal_connect_data(
        action.get(), "activate", G_CALLBACK(+[](GtkAction *, std::function<void()> *run) { (*run)(); }),
        new std::function(std::move(run)),
        [](void *run, GClosure *) { delete static_cast<std::function<void()> *>(run); }, GConnectFlags(0));
    gtk_action_group_add_action(group, action.get());
    return action.get();
}

static void reload_recent_file_menu(WorkbookControlGUI *wbcg)
{
    WBCgtk *wbc = WBC_GTK(wbcg);
    // The old menu goes first, so that old and new entries with the same names are never in the
    // manager together.
    wbc->recent_files = {};
    wbc->recent_files = MergedMenu(wbc->ui.get(), "FileHistory");
    const std::vector<std::string> &uris = qdl_app_history_get_list(false);
    // Runs from the last file to the first, since each item is put at the top. With three files
    // the order of adding is 3, 2, 1, and the menu reads 1, 2, 3.
    for (int i = int(uris.size()); i > 0; --i) {
        const std::string &uri = uris[i - 1], name = "FileHistoryEntry" + std::to_string(i);
        // The lambda has its own copy of the address, as the list may change while the menu is
        // open to be used.
        add_item_action(wbc->recent_files.group(), name.c_str(), history_item_label(uri.c_str(), i, uris).c_str(),
                        text_printf(_("Open %s"), ov_uri_shown(uri.c_str()).c_str()).c_str(),
                        [wbcg, uri] { gui_file_read(wbcg, uri.c_str(), nullptr, nullptr); });
        wbc->recent_files.add_item("/menubar/File/FileHistory", name.c_str(), true);
    }
}

// This workbook's windows first, at most nine.
static void reload_window_menu(WBCgtk *wbc)
{
    // One digit for each window, so that the number can serve as the key for its entry.
    constexpr size_t most = 9;
    std::vector<Workbook *> workbooks = qdl_app_workbook_list();
    // Stable, so the other workbooks keep their order behind this one.
    std::stable_partition(workbooks.begin(), workbooks.end(),
                          [own = wb_control_workbook(wbc)](Workbook *wb) { return wb == own; });
    std::vector<std::pair<std::string, WorkbookControlGUI *>> windows;
    // Labels are collected first and the menu is made afterwards, because the entries have to be
    // added backwards while the numbers run forwards.
    for (const Workbook *wb : workbooks) {
        std::vector<WorkbookControlGUI *> controls;
        // A workbook may have controls without a window, which are left out.
        workbook_each_control(wb, [&](WorkbookControl *control) {
            if (IS_WORKBOOK_CONTROL_GUI(control))
                controls.push_back(WORKBOOK_CONTROL_GUI(control));
        });
        for (size_t i = 0; i < controls.size() && windows.size() < most; ++i) {
            std::string label =
                "_" + std::to_string(windows.size() + 1) + " " + file_name_in_menu(workbook_shown_name(wb));
            // The number behind the colon tells the windows of one workbook apart. With two
            // windows on Book1 and one on Book2 the labels are "_1 Book1:1", "_2 Book1:2" and "_3
            // Book2".
            if (controls.size() > 1)
                label += ":" + std::to_string(i + 1);
            windows.emplace_back(label, controls[i]);
        }
    }
    // As for the recent files, the old entries go before new ones with the same names come.
    wbc->windows = {};
    wbc->windows = MergedMenu(wbc->ui.get(), "WindowList");
    for (size_t i = windows.size(); i > 0; --i) {
        const std::string name = "WindowListEntry" + std::to_string(i);
        const auto &[label, control] = windows[i - 1];
        // Holds the window weakly, so an entry that is used after its window has closed does
        // nothing.
        add_item_action(wbc->windows.group(), name.c_str(), label.c_str(), nullptr,
                        [window = Weak(wbcg_toplevel(control))] {
                            if (window)
                                gtk_window_present(window.get());
                        });
        wbc->windows.add_item("/menubar/Windows", name.c_str(), true);
    }
}

// ---- What plugins add

// `icon`: its stock id or its name.
static void set_icon(GtkAction *action, const char *icon)
{
    // Where a stock id has an icon name, that name is used, else the text is passed on as a stock
    // id. The other property is set to null, so that no earlier icon remains.
    const char *of_stock = stock_icon_name(icon);
    g_object_set(action, "stock-id", of_stock ? nullptr : icon, "icon-name", of_stock ? of_stock : icon,
                 "always-show-image", true, nullptr);
}

static void add_plugin(WBCgtk *wbc, ExtraUI *extra_ui)
{
    // Built as a local and moved into the map at the end, so the map never holds a menu that is
    // half done.
    MergedMenu menu(wbc->ui.get(), "DummyName");
    for (const QdlAction &action : extra_ui->actions) {
        // Refers to the plug-in's own action and doesn't copy it. The ExtraUI must therefore stay
        // as it is until remove_plugin has taken the menu away.
        const auto run = [&action, wbc] {
            g_return_if_fail(action.handler != nullptr);
            action.handler(action, wbc);
        };
        GtkAction *item = add_item_action(menu.group(), action.name.c_str(), action.label.c_str(), nullptr, run);
        if (!action.icon.empty())
            set_icon(item, action.icon.c_str());
    }
    // The items in the layout find the actions added above by name. If the layout can't be read, a
    // message is logged and the plug-in stays registered without its items.
    menu.add_layout(extra_ui->layout.c_str());
    wbc->plugins.emplace(extra_ui, std::move(menu));
}

static void remove_plugin(WBCgtk *wbc, ExtraUI *extra_ui)
{
    // Erasing destroys the MergedMenu, which removes the plug-in's items and actions from the
    // window.
    wbc->plugins.erase(extra_ui);
}

// ---- Parts of the window that come and go

static void add_part(WBCgtk *wbc, GtkToggleAction *toggle, GtkWidget *part)
{
    // The toggle's name is the key in both maps. A part starts out in toggled_visibility, so going
    // to full screen for the first time flips it, which hides a part that is shown.
    const char *name = gtk_action_get_name(GTK_ACTION(toggle));
    wbc->visibility_widgets[name] = Ref<GtkWidget>::share(part);
    wbc->toggled_visibility[name] = toggle;
}

static void toggled_by_user(WorkbookControlGUI *wbcg, GtkToggleAction *action)
{
    auto &toggled = WBC_GTK(wbcg)->toggled_visibility;
    const char *name = gtk_action_get_name(GTK_ACTION(action));
    // An entry means that the part looks different in full screen, and a change by hand reverses
    // that. If the status area is hidden by full screen and then shown by hand, its entry goes,
    // and it stays shown when full screen ends.
    if (!toggled.erase(name))
        toggled[name] = action;
}

static gboolean window_state_changed(GtkWidget *, const GdkEventWindowState *event, WBCgtk *wbc)
{
    const bool is_fullscreen = event->new_window_state & GDK_WINDOW_STATE_FULLSCREEN;
    // Only a real change of the full-screen state goes on. Other window states, repeated reports
    // and changes during an update are ignored.
    if (!(event->changed_mask & GDK_WINDOW_STATE_FULLSCREEN) || is_fullscreen == wbc->is_fullscreen || wbc->updating_ui)
        return false;
    // The toggle's own action asks for the other state as long as the window doesn't know of the new one.
    wbcg_set_toggle_action_state(wbc, "ViewFullScreen", is_fullscreen);
    // Set after the toggle, for the reason above, and before the parts are flipped.
    wbc->is_fullscreen = is_fullscreen;
    // A copy, because flipping a toggle may itself change the map through toggled_by_user. Putting
    // the copy back afterwards makes sure that these changes don't count as made by hand.
    const auto toggled = wbc->toggled_visibility;
    for (const auto &[name, action] : toggled)
        wbcg_set_toggle_action_state(wbc, name.c_str(), !gtk_toggle_action_get_active(action));
    wbc->toggled_visibility = toggled;
    return false;
}

static void create_status_area(WorkbookControlGUI *wbcg, GtkWidget *progress_bar, GtkWidget *status_text,
                               GtkWidget *auto_expr_frame)
{
    WBCgtk *wbc = WBC_GTK(wbcg);
    // Needs main_box and the registered actions, so it can run only when the window has both.
    wbc->status_area = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 2);
    g_object_set(status_text, "margin", 0, nullptr); // it brings its own
    widget_add_css(status_text, "statusbar { padding-left: 0; padding-right: 0; }");
    // Packing from the end puts the status text at the far right and the frame to its left. The
    // progress bar gets the remaining width.
    gtk_box_pack_end(GTK_BOX(wbc->status_area), status_text, false, true, 0);
    gtk_box_pack_end(GTK_BOX(wbc->status_area), auto_expr_frame, false, true, 0);
    gtk_box_pack_end(GTK_BOX(wbc->status_area), progress_bar, true, true, 0);
    gtk_box_pack_end(GTK_BOX(wbc->main_box), wbc->status_area, false, true, 0);
    gtk_widget_show_all(wbc->status_area);
    // Ties the area to its toggle in the View menu, so that it can be hidden and takes part in
    // full screen.
    add_part(wbc, GTK_TOGGLE_ACTION(find_action(wbc, "ViewStatusbar")), wbc->status_area);
}

// ---- Menu bar and toolbars, as the description has them

static void toolbar_visible(GtkWidget *toolbar, GParamSpec *, GtkToggleAction *toggle)
{
    // Keeps the toggle right when a toolbar is shown or hidden by other means. If the state is
    // already the same, GTK does nothing, so the two don't call each other forever.
    gtk_toggle_action_set_active(toggle, gtk_widget_get_visible(toolbar));
}

// "StandardToolbar" is the "Standard Toolbar" for people.
static std::string spaced(const char *name)
{
    std::string text;
    for (const char *letter = name; *letter; ++letter) {
        // The first letter gets no space even if it is a capital, while capitals in a row are each
        // set apart.
        if (letter != name && g_ascii_isupper(*letter))
            text += ' ';
        text += *letter;
    }
    return text;
}

static void add_toolbar(WBCgtk *wbc, GtkWidget *toolbar)
{
    const char *name = gtk_widget_get_name(toolbar);
    // The spaced name is what translations are looked up by, so a new toolbar in the description
    // needs an entry with that text.
    const std::string plain_label = spaced(name);
    const char *label = _(plain_label.c_str());
    gtk_container_add(GTK_CONTAINER(wbc->toolbar_box), toolbar);
    gtk_style_context_add_class(gtk_widget_get_style_context(toolbar), "quadrel-bar");
    gtk_toolbar_set_show_arrow(GTK_TOOLBAR(toolbar), true);
    gtk_toolbar_set_style(GTK_TOOLBAR(toolbar), GTK_TOOLBAR_ICONS);
    gtk_toolbar_set_icon_size(GTK_TOOLBAR(toolbar), GTK_ICON_SIZE_SMALL_TOOLBAR);

    const std::string toggle_name = std::string("ViewMenuToolbar") + name;
    // One toggle for each toolbar, named after it, in the View menu's list of toolbars.
    const Ref toggle(gtk_toggle_action_new(toggle_name.c_str(), (std::string("_") + label).c_str(),
                                           text_printf(_("Show/Hide toolbar %s"), label).c_str(), nullptr));
    // Set before the handler is connected, so this first state doesn't count as the user's doing.
    gtk_toggle_action_set_active(toggle.get(), true);
    g_signal_connect_object(toggle.get(), "activate", G_CALLBACK(wbcg_toggle_visibility), wbc, G_CONNECT_SWAPPED);
    gtk_action_group_add_action_with_accel(wbc->toolbars.group(), GTK_ACTION(toggle.get()),
                                           strcmp(name, "StandardToolbar") == 0 ? "<control>7" : nullptr);
    // Needs wbc->toolbars, which create_menus therefore makes before the manager builds its bars.
    wbc->toolbars.add_item("/menubar/View/Toolbars", toggle_name.c_str(), false);
    add_part(wbc, toggle.get(), toolbar);
    g_signal_connect_object(toolbar, "notify::visible", G_CALLBACK(toolbar_visible), toggle.get(), GConnectFlags(0));
    gtk_widget_show(toolbar);
}

static void widget_built(GtkUIManager *, GtkWidget *widget, WBCgtk *wbc)
{
    // The manager reports each bar it has built. Toolbars need a toggle and settings of their own,
    // and what else comes is a menu bar for the top of the window.
    if (GTK_IS_TOOLBAR(widget))
        return add_toolbar(wbc, widget);
    gtk_box_pack_start(GTK_BOX(wbc->menu_box), widget, false, true, 0);
    gtk_widget_show(widget);
}

// ---- The tooltip of the chosen menu item stands in the status area

static void item_selected(GtkWidget *item, WBCgtk *wbc)
{
    GtkAction *action = gtk_activatable_get_related_action(GTK_ACTIVATABLE(item));
    // Not each item has an action or a tip. A blank then takes the place of the text of the item
    // before.
    const char *tip = action ? gtk_action_get_tooltip(action) : nullptr;
    cmd_context_progress_message_set(QDL_CMD_CONTEXT(wbc), tip ? tip : " ");
}

static void item_deselected(GtkWidget *, WBCgtk *wbc)
{
    // A menu may close after its item has closed the window, and then there is no status area left
    // to write to.
    if (wbc->toplevel)
        cmd_context_progress_message_set(QDL_CMD_CONTEXT(wbc), " ");
}

static gboolean button_asked(GtkWidget *, int, int, gboolean, GtkTooltip *tip, GtkAction *action)
{
    // Read from the action at the time of asking, so the text is right even though change_tip
    // never tells the button.
    gtk_tooltip_set_text(tip, gtk_action_get_tooltip(action));
    return true;
}

// A new text at a button would bring up the tooltip of whatever is below the pointer, also while somebody types. So buttons ask
// for theirs.
static void change_tip(GtkAction *action, const char *tip)
{
    // The widgets of an action listen to it with themselves as data. So matching by data alone
    // finds their handlers, whichever signals those are for.
    const auto each_proxy = [action](auto *block) {
        for (const GSList *link = gtk_action_get_proxies(action); link; link = link->next)
            block(action, G_SIGNAL_MATCH_DATA, 0, 0, nullptr, nullptr, link->data);
    };
    // The tip changes while the widgets are deaf to it, and they must be able to hear again
    // afterwards, else they would miss changes of sensitivity too. The buttons get the new text
    // through button_asked.
    each_proxy(g_signal_handlers_block_matched);
    gtk_action_set_tooltip(action, tip);
    each_proxy(g_signal_handlers_unblock_matched);
}

static void proxy_connected(GtkUIManager *, GtkAction *action, GtkWidget *proxy, WBCgtk *wbc)
{
    // The inner button shows the tooltip and not the tool item around it, so the handler goes to
    // the child.
    if (GTK_IS_TOOL_BUTTON(proxy))
        g_signal_connect_object(gtk_bin_get_child(GTK_BIN(proxy)), "query-tooltip", G_CALLBACK(button_asked), action,
                                GConnectFlags(0));
    if (!GTK_IS_MENU_ITEM(proxy))
        return;
    g_signal_connect_object(proxy, "select", G_CALLBACK(item_selected), wbc, GConnectFlags(0));
    g_signal_connect_object(proxy, "deselect", G_CALLBACK(item_deselected), wbc, GConnectFlags(0));
}

static void proxy_disconnected(GtkUIManager *, GtkAction *, GtkWidget *proxy, WBCgtk *wbc)
{
    // Undoes the two connections made for menu items in proxy_connected. A tool button has none
    // with this data, so nothing happens there.
    g_signal_handlers_disconnect_by_data(proxy, wbc);
}

static void action_done(WBCgtk *wbc)
{
    // The action may have closed the window, and then there is nothing to refresh.
    if (!wbc->toplevel)
        return;
    // Hands the keys back to the sheet after a click on a button or menu, so that typing goes on
    // there.
    wbcg_return_keys(wbc);
    wbcg_edit_show_format(wbc); // also when the cell didn't follow the button
}

// Where large letters make the menus' names wider than the screen (which may be turned), the names stand closer and are only as
// large as there is room for them: else the whole window would be wider.
static void fit_menu_bar(GtkWidget *bar)
{
    GdkRectangle monitor;
    gdk_monitor_get_geometry(gdk_display_get_monitor(gtk_widget_get_display(bar), 0), &monitor);
    // The smaller side counts, so that the bar still fits when the screen is turned.
    int room = std::min(monitor.width, monitor.height), width, names_width = 0;
    gtk_widget_get_preferred_width(bar, nullptr, &width);
    if (width <= room)
        return;
    const Owned<GList, g_list_free> items(gtk_container_get_children(GTK_CONTAINER(bar)));
    std::vector<GtkWidget *> names;
    for (const GList *node = items.get(); node; node = node->next) {
        GtkWidget *name = gtk_bin_get_child(GTK_BIN(node->data));
        if (!name)
            continue;
        // Closer padding comes first and may be enough; the letters shrink only if it isn't.
        widget_add_css(GTK_WIDGET(node->data), "menuitem { padding-left: 3px; padding-right: 3px; }");
        names.push_back(name);
        gtk_widget_get_preferred_width(name, nullptr, &width);
        names_width += width;
        // For each name the room loses the 3 pixels of padding on both sides and 1 for rounding,
        // so 7 in all.
        room -= 2 * 3 + 1; // a letter's width is rounded
    }
    // With 720 pixels of room and eight names that need 800, 720 - 56 = 664 are left, and 664 *
    // 100 / 800 gives 83 percent. The division rounds down, so the names rather come out too
    // narrow than too wide.
    if (names_width > room)
        for (GtkWidget *name : names)
            widget_add_css(name, text_printf("label { font-size: %d%%; }", room * 100 / names_width).c_str());
}

// Warns of a key that chooses two items of one menu.
static void check_mnemonics(GtkWidget *menu, const std::string &path)
{
    // A new map for each menu, because the same key may be used again in a submenu.
    std::unordered_map<guint, std::string> taken;
    const Owned<GList, g_list_free> items(gtk_container_get_children(GTK_CONTAINER(menu)));
    for (const GList *node = items.get(); node; node = node->next) {
        auto *item = static_cast<GtkMenuItem *>(node->data);
        const GtkWidget *label = gtk_bin_get_child(GTK_BIN(item));
        // Separators and the like have no label and so no key.
        if (!GTK_IS_ACCEL_LABEL(label))
            continue;
        const std::string text = gtk_label_get_text(GTK_LABEL(label));
        const guint key = gtk_label_get_mnemonic_keyval(GTK_LABEL(label));
        // A label without an underscore has no mnemonic, which GTK reports as VoidSymbol. The
        // first item keeps the key in the map, and each later one is reported against it.
        if (key != GDK_KEY_VoidSymbol)
            if (const auto [other, is_new] = taken.try_emplace(key, text); !is_new)
                g_warning("In the `%s' menu, the key `%s' is used for both `%s' and `%s'.", path.c_str(),
                          gdk_keyval_name(key), other->second.c_str(), text.c_str());
        // The path grows by the texts of the items on the way, such as "File->Export". At the bar
        // itself it is empty.
        if (GtkWidget *submenu = gtk_menu_item_get_submenu(item))
            check_mnemonics(submenu, path.empty() ? text : path + "->" + text);
    }
}

// Warns of a key that stands for two actions, of which it would do one.
static void check_keys(GtkUIManager *ui)
{
    // One map for all groups, since the keys of all of them work in the same window. The modifiers
    // are part of the entry, so Ctrl+Z and Shift+Ctrl+Z don't clash.
    std::map<std::pair<guint, guint>, std::string> taken;
    for (const GList *group = gtk_ui_manager_get_action_groups(ui); group; group = group->next) {
        const Owned<GList, g_list_free> actions(gtk_action_group_list_actions(GTK_ACTION_GROUP(group->data)));
        for (const GList *node = actions.get(); node; node = node->next) {
            GtkAction *action = GTK_ACTION(node->data);
            const char *path = gtk_action_get_accel_path(action), *name = gtk_action_get_name(action);
            GtkAccelKey key;
            // Actions without a key are skipped, else they would all seem to share key 0.
            if (!path || !gtk_accel_map_lookup_entry(path, &key) || !key.accel_key)
                continue;
            if (const auto [other, is_new] = taken.try_emplace({key.accel_key, key.accel_mods}, name); !is_new)
                g_warning("The key %s is used for both `%s' and `%s'.",
                          OwnedText(gtk_accelerator_name(key.accel_key, key.accel_mods)).get(), other->second.c_str(),
                          name);
        }
    }
}

// ---- The class

static void load_description(WBCgtk *wbc)
{
    GError *error = nullptr;
    // The description names menus, toolbars and their actions. If it can't be read, the window
    // comes up without them and only a message tells of it.
    gtk_ui_manager_add_ui_from_file(wbc->ui.get(), qdl_sys_data_dir("GNOME_Quadrel-ketran.xml").c_str(), &error);
    if (!error)
        return;
    g_message("building menus failed: %s", error->message);
    g_error_free(error);
}

static void create_window(WBCgtk *wbc)
{
    // The top-level window is set first, as the title, the signal and later the accelerators go
    // through it.
    wbcg_set_toplevel(wbc, gtk_window_new(GTK_WINDOW_TOPLEVEL));
    GtkWindow *window = wbcg_toplevel(wbc);
    g_signal_connect(window, "window-state-event", G_CALLBACK(window_state_changed), wbc);
    gtk_window_set_title(window, "Quadrel");
    gtk_window_set_wmclass(window, "Quadrel", "Quadrel");

    wbc->menu_box = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
    // Menu bars come into a box of their own above the toolbars, and the table below them takes up
    // all the height that is left.
    gtk_box_set_homogeneous(GTK_BOX(wbc->menu_box), true);
    wbc->toolbar_box = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
    wbc->main_box = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
    gtk_box_pack_start(GTK_BOX(wbc->main_box), wbc->menu_box, false, true, 0);
    gtk_box_pack_start(GTK_BOX(wbc->main_box), wbc->toolbar_box, false, true, 0);
    gtk_box_pack_start(GTK_BOX(wbc->main_box), wbc->table, true, true, 0);
    gtk_widget_show_all(wbc->main_box);
}

static void create_menus(WBCgtk *wbc)
{
    wbc->ui = Ref(gtk_ui_manager_new());
    GtkUIManager *ui = wbc->ui.get();
    // The signals are connected before the groups and the description are added, so that no bar
    // and no item is built unnoticed.
    g_signal_connect_object(ui, "add-widget", G_CALLBACK(widget_built), wbc, GConnectFlags(0));
    g_signal_connect_object(ui, "connect-proxy", G_CALLBACK(proxy_connected), wbc, GConnectFlags(0));
    g_signal_connect_object(ui, "disconnect-proxy", G_CALLBACK(proxy_disconnected), wbc, GConnectFlags(0));
    g_signal_connect_object(ui, "post-activate", G_CALLBACK(action_done), wbc, G_CONNECT_SWAPPED);
    for (const Ref<GtkActionGroup> &group : wbc->groups)
        gtk_ui_manager_insert_action_group(ui, group.get(), 0);
    // Without this the keys of the actions wouldn't work in the window.
    gtk_window_add_accel_group(wbcg_toplevel(wbc), gtk_ui_manager_get_accel_group(ui));
    load_description(wbc);
    // Has to exist before the bars are built, as add_toolbar puts its toggles into it.
    wbc->toolbars = MergedMenu(ui, "Toolbars");
    // Plug-ins that are already there are added now; the two connections below take care of those
    // that come and go later.
    qdl_app_foreach_extra_ui([wbc](ExtraUI *extra_ui) { add_plugin(wbc, extra_ui); });

    QdlApp *app = qdl_app_get_app();
    static constexpr auto windows_changed = +[](WBCgtk *wbc) {
        // Every window lists all the others, so each has to renew its menu when one opens, closes
        // or gets another name.
        reload_window_menu(wbc);
        wb_control_update_title(wbc); // others may have its name now
    };
    wbc->windows_changed = Connection(app, "window-list-changed", G_CALLBACK(windows_changed), wbc, G_CONNECT_SWAPPED);
    static constexpr auto added = +[](QdlApp *, ExtraUI *extra_ui, WBCgtk *wbc) { add_plugin(wbc, extra_ui); };
    static constexpr auto removed = +[](QdlApp *, ExtraUI *extra_ui, WBCgtk *wbc) { remove_plugin(wbc, extra_ui); };
    wbc->plugin_added = Connection(app, "custom-ui-added", G_CALLBACK(added), wbc);
    wbc->plugin_removed = Connection(app, "custom-ui-removed", G_CALLBACK(removed), wbc);

    // Adding a description only schedules the building. It is forced here because the checks and
    // the fitting below need the finished bars.
    gtk_ui_manager_ensure_update(ui);
    gtk_container_add(GTK_CONTAINER(wbc->toplevel), wbc->main_box);
    const Owned<GList, g_list_free> bars(gtk_container_get_children(GTK_CONTAINER(wbc->menu_box)));
    for (const GList *node = bars.get(); node; node = node->next) {
        check_mnemonics(static_cast<GtkWidget *>(node->data), "");
        fit_menu_bar(static_cast<GtkWidget *>(node->data));
    }
    // After the building, so that the keys of toolbar toggles are checked as well.
    check_keys(ui);
}

static void constructed(GObject *object)
{
    // The base class comes first, since the window takes in parts, such as the table, that aren't
    // made in this class.
    object_parent_class<WBCgtk, GObjectClass>()->constructed(object);
    WBCgtk *wbc = WBC_GTK(object);
    create_window(wbc);
    // In the order of ActionGroup, whose values are the indices in both arrays. A new group needs
    // its name at the matching place.
    const char *const names[ACTION_GROUPS] = {"Actions", "ObjectActions", "FontActions", "FileActions",
                                              "PermanentActions"};
    GtkActionGroup *groups[ACTION_GROUPS];
    for (int i = 0; i < ACTION_GROUPS; ++i) {
        wbc->groups[i] = Ref(gtk_action_group_new(names[i]));
        groups[i] = wbc->groups[i].get();
    }
    // Before the combos, which look up "Repeat" among the registered actions, and before the
    // menus, which need every action by name.
    wbcg_register_actions(wbc, groups);
    wbc->combos = toolbar_actions_new(wbc, groups);
    create_menus(wbc);
}

static void set_action_label(WorkbookControlGUI *wbcg, const char *name, const char *prefix, const char *suffix,
                             const char *new_tip)
{
    GtkAction *action = find_action(WBC_GTK(wbcg), name);
    // With a prefix the suffix says what the action would act on, as in "Undo : Set Borders". A
    // null suffix gives "Nothing" and makes the action insensitive. Without a prefix the suffix is
    // the whole label, and the sensitivity stays as it was.
    if (prefix) {
        const std::string what = suffix ? without_mnemonics(suffix) : _("Nothing");
        gtk_action_set_label(action, (std::string(prefix) + " : " + what).c_str());
        gtk_action_set_sensitive(action, suffix != nullptr);
    } else {
        gtk_action_set_label(action, suffix);
    }
    // No new tip means that the old one stays.
    if (new_tip)
        change_tip(action, new_tip);
}

static void wbc_gtk_fill(WBCgtkClass *klass)
{
    // The base class calls these entries when the workbook or the editing changes. Most pass the
    // call on to a combo or an action of this window.
    G_OBJECT_CLASS(klass)->constructed = constructed;
    klass->style_feedback = [](WorkbookControl *wbc, const QdlStyle *changes) {
        toolbar_show_style(WBC_GTK(wbc), *WBC_GTK(wbc)->combos, changes);
    };
    klass->undo_redo_truncate = [](WorkbookControl *wbc, int n, bool is_undo) {
        ov_action_combo_stack_truncate(WBC_GTK(wbc)->combos->history(is_undo), n);
    };
    klass->undo_redo_pop = [](WorkbookControl *wbc, bool is_undo) {
        ov_action_combo_stack_pop(WBC_GTK(wbc)->combos->history(is_undo), 1);
    };
    klass->undo_redo_push = [](WorkbookControl *wbc, bool is_undo, const char *text, void *key) {
        ov_action_combo_stack_push(WBC_GTK(wbc)->combos->history(is_undo), text, key);
    };
    klass->create_status_area = create_status_area;
    klass->actions_sensitive = [](WorkbookControlGUI *wbcg, bool actions, bool object_actions, bool font_actions) {
        gtk_action_group_set_sensitive(WBC_GTK(wbcg)->groups[ACTIONS_ORDINARY].get(), actions);
        gtk_action_group_set_sensitive(WBC_GTK(wbcg)->groups[ACTIONS_OBJECT].get(), object_actions);
        gtk_action_group_set_sensitive(WBC_GTK(wbcg)->groups[ACTIONS_FONT].get(), font_actions);
        // File actions have no argument of their own: they can be chosen as long as object or font
        // actions can.
        gtk_action_group_set_sensitive(WBC_GTK(wbcg)->groups[ACTIONS_FILE].get(), object_actions || font_actions);
    };
    klass->set_zoom_label = [](WorkbookControlGUI *wbcg, const char *text) {
        ov_action_combo_text_set_entry(WBC_GTK(wbcg)->combos->zoom.get(), text, OV_COMBO_TEXT_CURRENT);
    };
    klass->reload_recent_file_menu = reload_recent_file_menu;
    klass->set_action_sensitivity = [](WorkbookControlGUI *wbcg, const char *name, bool sensitive) {
        gtk_action_set_sensitive(find_action(WBC_GTK(wbcg), name), sensitive);
    };
    klass->set_action_label = set_action_label;
    klass->set_toggle_action_state = [](WorkbookControlGUI *wbcg, const char *name, bool state) {
        WBCgtk *wbc = WBC_GTK(wbcg);
        // Toolbar toggles aren't in the window's fixed groups, so their group is tried second.
        // window_state_changed depends on this, as it passes the names of toolbars and of the
        // status area alike.
        GtkAction *action = find_action(wbc, name);
        if (!action)
            action = gtk_action_group_get_action(wbc->toolbars.group(), name);
        gtk_toggle_action_set_active(GTK_TOGGLE_ACTION(action), state);
    };
    klass->toggled_by_user = toggled_by_user;
}

GType wbc_gtk_get_type()
{
    // Registered on the first call and kept for the later ones. The last function takes the window
    // apart before the members it uses, such as menus and groups, are destroyed.
    static const GType type = object_class_register<WBCgtk, WBCgtkFields, WBCgtkClass>(
        "WBCgtk", workbook_control_gui_get_type(), wbc_gtk_fill,
        // While what its menus refer to is still there.
        [](WBCgtk *wbc) { wbcg_destroy_window(wbc); });
    return type;
}
