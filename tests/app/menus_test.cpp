/*
 * Opens real application windows and checks their menus through the action groups, the GTK UI
 * manager and the live menu widgets. One helper walks a menu and its submenus for key letters,
 * another reads the labels of a single menu, and two more feed in a window-state event or turn
 * down a dialog. A test builds its own windows, changes something, and reads the menus again. The
 * font setting and the flag for a finished start belong to the whole process, so the tests that
 * change them put them back.
 */
#include "app/app_window.h"
#include "core/workbook/application.h"
#include "core/workbook/workbook.h"
#include "support/main_loop.h"

#include <gmock/gmock.h>

#include <map>

// An action counts as reachable if some widget stands for it or if the accelerator map holds a key
// for its path.
TEST(Menus, HaveAPlaceOrAKeyForEveryAction)
{
    const AppWindow window;
    for (const Ref<GtkActionGroup> &group : window.wbc()->groups) {
        const Owned<GList, g_list_free> actions(gtk_action_group_list_actions(group.get()));
        // An empty GList is a null pointer. Without this check a group without actions would pass,
        // as the loop below would not run.
        EXPECT_TRUE(actions);
        for (const GList *node = actions.get(); node; node = node->next) {
            auto *action = static_cast<GtkAction *>(node->data);
            GtkAccelKey key = {};
            const char *path = gtk_action_get_accel_path(action);
            // A path can be registered in the map without a key, so finding the entry is not
            // enough: accel_key must also be non-zero.
            EXPECT_TRUE(gtk_action_get_proxies(action) ||
                        (path && gtk_accel_map_lookup_entry(path, &key) && key.accel_key))
                << gtk_action_get_name(action);
        }
    }
}

// Letters are compared among the items of one menu only, since each call has its own map. "_Save"
// and "_Sort" in the same menu clash over s, but the same letter may return in a submenu, which is
// walked by a call of its own with the parent's label as name.
static void expect_keys(GtkWidget *shell, const std::string &name)
{
    std::map<char, std::string> keys;
    const Owned<GList, g_list_free> rows(gtk_container_get_children(GTK_CONTAINER(shell)));
    for (const GList *row = rows.get(); row; row = row->next) {
        auto *item = GTK_MENU_ITEM(row->data);
        // Neither kind can be chosen by letter, so a hidden item may share its letter with a
        // visible one.
        if (GTK_IS_SEPARATOR_MENU_ITEM(item) || !gtk_widget_get_visible(GTK_WIDGET(item)))
            continue;
        const std::string label = gtk_menu_item_get_label(item);
        const size_t line = label.find('_');
        if (line == std::string::npos) { // some menus have no letter left
            GtkAccelKey key = {};
            const char *path = gtk_menu_item_get_accel_path(item);
            EXPECT_TRUE(path && gtk_accel_map_lookup_entry(path, &key) && key.accel_key) << name << ": " << label;
            // Such an item needs an accelerator key instead, and a submenu below it is not walked.
            continue;
        }
        // Case is dropped because GTK matches these letters without it. When the letter is taken,
        // emplace keeps the earlier entry, so the message can show both labels.
        const auto [other, is_new] = keys.emplace(g_ascii_tolower(label[line + 1]), label);
        EXPECT_TRUE(is_new) << name << ": " << other->second << ", " << label;
        if (GtkWidget *menu = gtk_menu_item_get_submenu(item))
            expect_keys(menu, label);
    }
}

TEST(Menus, HaveAKeyOfItsOwnForEveryItem)
{
    const AppWindow window;
    expect_keys(gtk_ui_manager_get_widget(window.wbc()->ui.get(), "/menubar"), "menu bar");
}

TEST(Menus, FitTheScreenWithLargeLetters)
{
    // GTK has default settings only once there is a default screen, so a first window is made
    // before they are asked for.
    const AppWindow settings_ready;
    GtkSettings *settings = gtk_settings_get_default();
    char *before;
    // g_object_get hands out a copy of the string, which is freed at the end after it has been set
    // again.
    g_object_get(settings, "gtk-font-name", &before, nullptr);
    g_object_set(settings, "gtk-font-name", "Sans 50", nullptr);
    {
        // Built after the font was changed, so its menu bar is measured in the large letters. The
        // block closes it before the old font returns.
        const AppWindow window;
        int least;
        gtk_widget_get_preferred_width(gtk_ui_manager_get_widget(window.wbc()->ui.get(), "/menubar"), &least, nullptr);
        GdkRectangle screen;
        gdk_monitor_get_geometry(gdk_display_get_monitor(gdk_display_get_default(), 0), &screen);
        // The shorter side is the limit, so the bar also fits a screen turned upright: at 1280x800
        // it may need 800 pixels at most.
        EXPECT_LE(least, std::min(screen.width, screen.height));
    }
    g_object_set(settings, "gtk-font-name", before, nullptr);
    g_free(before);
}

// Labels come from the actions behind the rows, in menu order, with their underscores. Rows
// without an action are left out. The path must name an item that has a submenu.
static std::vector<std::string> items(const AppWindow &window, const char *menu)
{
    std::vector<std::string> labels;
    GtkWidget *item = gtk_ui_manager_get_widget(window.wbc()->ui.get(), menu);
    const Owned<GList, g_list_free> rows(
        gtk_container_get_children(GTK_CONTAINER(gtk_menu_item_get_submenu(GTK_MENU_ITEM(item)))));
    for (const GList *row = rows.get(); row; row = row->next)
        if (GtkAction *action = gtk_activatable_get_related_action(GTK_ACTIVATABLE(row->data)))
            labels.push_back(gtk_action_get_label(action));
    return labels;
}

TEST(Menus, ListTheWindowsOfThisWorkbookFirst)
{
    AppWindow window;
    const auto come_to_be = [&](size_t count) { // the list follows a little later
        return run_until([&] { return items(window, "/menubar/Windows").size() == count; });
    };
    workbook_set_uri(window.book.wb, "file:///tmp/a_b");
    workbook_control_gui_new(wb_control_view(window.wbcg), nullptr); // a second window
    std::vector<Workbook *> others;
    for (int i = 0; i < 8; ++i) {
        others.push_back(workbook_new_with_sheets(1));
        workbook_control_gui_new(nullptr, others.back());
    }
    workbook_set_uri(others.back(), "file:///2026/a_b");
    // Ten windows are open now, two of this workbook and eight of others, but the menu stops at
    // nine. The test must end here if they don't appear, because listed[8] is read below.
    ASSERT_TRUE(come_to_be(9));
    const std::vector<std::string> listed = items(window, "/menubar/Windows");
    // The first underscore marks the key, a doubled one stands for a real underscore in the name.
    // The folder is shown because another workbook is called a_b too, and the last number tells
    // the two windows of one workbook apart.
    EXPECT_EQ(listed[0] + "|" + listed[1] + "|" + listed[8].substr(0, 3), "_1 a__b (/tmp):1|_2 a__b (/tmp):2|_9 ");
    const auto title = [&] { return std::string(gtk_window_get_title(wbcg_toplevel(window.wbcg))); };
    EXPECT_THAT(title(), testing::HasSubstr("a_b (/tmp) :"));
    for (Workbook *wb : others)
        workbook_unref(wb);
    WorkbookControlGUI *third = workbook_control_gui_new(nullptr, window.book.wb);
    // The other workbooks are gone, so the two old windows and the new one remain. With no second
    // a_b left, the title below drops the folder.
    EXPECT_TRUE(come_to_be(3));
    EXPECT_THAT(title(), testing::HasSubstr("a_b :"));
    gtk_widget_destroy(third->toplevel);
    EXPECT_TRUE(come_to_be(2));
}

// Hands GTK the event that a window manager would cause, so the test needs none that really
// supports full screen.
static void set_full_screen(AppWindow &window, bool on)
{
    GdkEvent *event = gdk_event_new(GDK_WINDOW_STATE);
    // gdk_event_free drops a reference to the window, so the event needs one of its own.
    event->window_state.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(window.wbcg->toplevel)));
    event->window_state.changed_mask = GDK_WINDOW_STATE_FULLSCREEN;
    // The mask says which flag changed, this says what it is now: zero means that full screen has
    // ended.
    event->window_state.new_window_state = on ? GDK_WINDOW_STATE_FULLSCREEN : GdkWindowState(0);
    gtk_main_do_event(event);
    gdk_event_free(event);
}

TEST(Menus, FullScreenHidesWhatIsShownAndBringsItBack)
{
    AppWindow window;
    // Gives one sign for each part, in the order standard toolbar, format toolbar, status bar:
    // "-++" means that only the first is hidden.
    const auto shown = [&] {
        std::string parts;
        for (const char *part : {"ViewMenuToolbarStandardToolbar", "ViewMenuToolbarFormatToolbar", "ViewStatusbar"})
            parts += gtk_widget_get_visible(window.wbcg->visibility_widgets.at(part).get()) ? '+' : '-';
        return parts;
    };
    // One bar is hidden beforehand, so that leaving full screen has to restore the former state
    // and not simply show everything.
    gtk_action_activate(gtk_action_group_get_action(window.wbc()->toolbars.group(), "ViewMenuToolbarStandardToolbar"));
    EXPECT_EQ(shown(), "-++");
    set_full_screen(window, true);
    EXPECT_EQ(shown(), "---");
    EXPECT_TRUE(window.is_on("ViewFullScreen"));
    set_full_screen(window, false);
    EXPECT_EQ(shown(), "-++");
}

TEST(Menus, ShowWhatPluginsAddAsLongAsTheyDo)
{
    AppWindow window;
    int called = 0;
    // Counts a call only if it comes with the control of this window.
    const auto handler = [&](const QdlAction &, WorkbookControl *wbc) { called += wbc == window.wbcg; };
    ExtraUI *extra = qdl_app_add_extra_ui({{"Sample", "Sample _Tool", "", true, handler},
                                           {"Stock", "_Stock", "gtk-about", true, handler},
                                           {"Named", "_Named", "help-about-symbolic", true, handler}},
                                          "<ui><menubar name='menubar'><menu name='Tools' action='MenuTools'><menuitem "
                                          "action='Stock'/><menuitem action='Named'/><menuitem "
                                          "action='Sample'/></menu></menubar></ui>",
                                          nullptr);
    // The UI manager merges changes when idle. This does it at once, so the new items can be
    // looked up.
    gtk_ui_manager_ensure_update(window.wbc()->ui.get());
    for (const char *item : {"/menubar/Tools/Stock", "/menubar/Tools/Named"}) {
        GtkWidget *widget = gtk_ui_manager_get_widget(window.wbc()->ui.get(), item);
        GtkWidget *image = gtk_image_menu_item_get_image(GTK_IMAGE_MENU_ITEM(widget));
        const char *name = nullptr;
        gtk_image_get_icon_name(GTK_IMAGE(image), &name, nullptr);
        // Both ways to name an icon, the stock id and the icon name, must end in the same picture.
        EXPECT_STREQ(name, "help-about-symbolic");
        EXPECT_TRUE(gtk_image_menu_item_get_always_show_image(GTK_IMAGE_MENU_ITEM(widget)));
    }
    EXPECT_EQ(items(window, "/menubar/Tools").back(), "Sample _Tool");
    gtk_action_activate(gtk_ui_manager_get_action(window.wbc()->ui.get(), "/menubar/Tools/Sample"));
    EXPECT_EQ(called, 1);
    qdl_app_remove_extra_ui(extra);
    gtk_ui_manager_ensure_update(window.wbc()->ui.get());
    EXPECT_NE(items(window, "/menubar/Tools").back(), "Sample _Tool");
}

// Escape answers the next question.
static gboolean refuse(void *asked)
{
    // Called by a timer again and again until a dialog is visible. It then notes that in the flag
    // it was given, cancels the dialog and ends the timer, so one question is answered at most.
    const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
    for (const GList *node = windows.get(); node; node = node->next)
        if (GTK_IS_DIALOG(node->data) && gtk_widget_get_visible(GTK_WIDGET(node->data))) {
            *static_cast<bool *>(asked) = true;
            gtk_dialog_response(GTK_DIALOG(node->data), GTK_RESPONSE_CANCEL);
            return G_SOURCE_REMOVE;
        }
    return G_SOURCE_CONTINUE;
}

TEST(Menus, QuitStoresWhatIsTypedElsewhereAndAsksAboutIt)
{
    AppWindow typing;
    // There is no line end, so the text is still being edited when the other window quits.
    typing.type("typed");
    AppWindow quitting;
    initial_workbook_open_complete = true;
    bool asked = false;
    // The timer must run before the quit is chosen, because the question is answered while that
    // call is still waiting.
    const Timer answer(10, refuse, &asked);
    quitting.choose("FileQuit");
    initial_workbook_open_complete = false;
    EXPECT_TRUE(asked);
    EXPECT_EQ(typing.book.value("A1"), "typed");
    EXPECT_EQ(qdl_app_workbook_list().size(), 2u); // kept, and the other with it
}
