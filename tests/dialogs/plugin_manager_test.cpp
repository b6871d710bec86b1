/*
 * Runs the plugin manager against small plugins written to a scratch folder. The fixture writes
 * them, points the environment at the folder and starts the plugin system afresh with none active.
 * The tests then work the dialog's lists and buttons and compare its rows, as one line of text,
 * with the state of plugins and preferences.
 */
#include "core/plugin/plugin.h"
#include "core/prefs/prefs.h"
#include "dialogs/dialogs.h"
#include "support/answer_next.h"
#include "support/open_dialog.h"
#include "support/scratch_folder.h"

namespace
{
// Plugins in a folder that the environment names: "c" needs "b", which needs "a"; "lost" needs one that isn't there.
struct PluginManagerTest : DialogTest {
    // The folder and the window are members, so they exist before this body runs. Files,
    // environment and preferences have to be in place before plugins_init, which looks for plugins
    // and decides which become active.
    PluginManagerTest()
    {
        add(folder, "a", ""), add(folder, "b", "a"), add(folder, "c", "b"), add(folder, "lost", "nowhere");
        setenv("QUADREL_PLUGIN_PATH", (folder.path.string() + ":/other").c_str(), true);
        qdl_gconf_set_active_plugins({});
        qdl_gconf_set_activate_new_plugins(false);
        plugins_shutdown();
        plugins_init(nullptr);
    }
    // The plugins are shut down while their folder still exists, since members are destroyed after
    // this body.
    ~PluginManagerTest() override
    {
        plugins_shutdown();
        unsetenv("QUADREL_PLUGIN_PATH");
    }
    // Takes the folder as a parameter so that a test can fill a second one. With "b" and "a" it
    // writes b/plugin.xml, a plugin that depends on "a" and offers the function f_b.
    static void add(const ScratchFolder &folder, const std::string &id, const std::string &needs)
    {
        folder.write(id + "/plugin.xml",
                     "<plugin id='" + id + "'><information><name>" + id + "</name></information><dependencies>" +
                         (needs.empty() ? "" : "<dep_plugin id='" + needs + "'/>") +
                         "</dependencies><loader type='Quadrel_Builtin:module'><attribute name='module_file' "
                         "value='none.so'/></loader><services><service type='function_group' id='f'><category>" +
                         id + "</category><functions><function name='f_" + id +
                         "'/></functions></service></services></plugin>");
    }
    ScratchFolder folder;
    RealWindow window;
};
} // namespace

static bool is_active(const char *id)
{
    return qdl_plugin_is_active(plugins_get_plugin_by_id(id));
}

// Answers "b+" for a plugin that is active; in the order of the rows.
static std::string rows(const OpenDialog &manager)
{
    std::string text;
    GtkTreeModel *model = gtk_tree_view_get_model(GTK_TREE_VIEW(manager["plugin_list"]));
    GtkTreeIter row;
    for (bool more = gtk_tree_model_get_iter_first(model, &row); more; more = gtk_tree_model_iter_next(model, &row)) {
        char *name;
        gboolean active, can_toggle;
        gtk_tree_model_get(model, &row, 0, &name, 1, &active, 2, &can_toggle, -1);
        // "a!" stands for a plugin that is active but can't be switched off here. An inactive one
        // has just its name, whether it can be toggled or not.
        text += OwnedText(name).get() + std::string(active ? can_toggle ? "+ " : "! " : " ");
    }
    return text;
}

static void toggle(const OpenDialog &manager, const char *row)
{
    // Emits what a click on the check box would; row is a path such as "1", the second plugin in
    // the list.
    GtkTreeViewColumn *column = gtk_tree_view_get_column(GTK_TREE_VIEW(manager["plugin_list"]), 0);
    const Owned<GList, g_list_free> cells(gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(column)));
    g_signal_emit_by_name(cells->data, "toggled", row);
}

TEST_F(PluginManagerTest, AsksBeforeOtherPluginsAreActivatedToo)
{
    dialog_plugin_manager(window.wbcg);
    const OpenDialog manager(window, "plugin-manager-dialog");
    EXPECT_EQ(rows(manager), "a b c lost ");
    // Activating "b" would bring in "a", so the dialog asks. With No, neither becomes active.
    answer_next(GTK_RESPONSE_NO);
    toggle(manager, "1");
    EXPECT_EQ(rows(manager), "a b c lost ");
    toggle(manager, "0");
    toggle(manager, "1"); // what it needs is active: there is nothing to ask
    EXPECT_EQ(rows(manager), "a! b+ c lost ");

    // "a" is in use: it can only be left out of the next start.
    EXPECT_TRUE(gtk_widget_get_visible(manager["frame_mark_for_deactivation"]));
    manager.choose("checkbutton_mark_for_deactivation");
    EXPECT_TRUE(plugin_db_is_plugin_marked_for_deactivation(plugins_get_plugin_by_id("a")));
    manager.press("button_deactivate_all");
    EXPECT_FALSE(is_active("b"));
    EXPECT_FALSE(gtk_widget_get_visible(manager["frame_mark_for_deactivation"]));
}

TEST_F(PluginManagerTest, OnlyFoldersOfThePersonCanBeRemoved)
{
    const ScratchFolder extra;
    add(extra, "aa", "");
    qdl_gconf_set_plugin_extra_dirs({extra.path});
    dialog_plugin_manager(window.wbcg);
    const OpenDialog manager(window, "plugin-manager-dialog");
    manager.press("button_rescan_directories");
    EXPECT_EQ(rows(manager), "a aa b c lost ");
    auto *list = GTK_TREE_VIEW(manager["directories"]);
    const int count = gtk_tree_model_iter_n_children(gtk_tree_view_get_model(list), nullptr);
    // Leaves the last row selected, which is the folder from the preferences; those from elsewhere
    // can't be deleted.
    for (int row = 0; row < count; ++row) {
        const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_path_new_from_indices(row, -1));
        gtk_tree_selection_select_path(gtk_tree_view_get_selection(list), path.get());
        EXPECT_EQ(manager.is_sensitive("button_directory_delete"), row == count - 1) << row;
    }
    manager.press("button_directory_delete");
    EXPECT_TRUE(qdl_app_prefs->plugins_extra_dirs.empty());
    // The plugin "aa" is gone together with its folder, without another press on the rescan
    // button.
    EXPECT_EQ(rows(manager), "a b c lost ");
}
