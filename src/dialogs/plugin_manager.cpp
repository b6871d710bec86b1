// What plugins there are, and which of them are active. Everything here takes effect at once.

#include "base/places.h"
#include "base/text.h"
#include "core/plugin/service.h"
#include "core/prefs/prefs.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/dialog.h"
#include "widgets/fields.h"
#include "widgets/tree_rows.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <filesystem>

namespace
{

// ID has no column in the view. It is what leads from a row back to its plugin.
enum PluginColumn { NAME, ACTIVE, CAN_TOGGLE, ID, PLUGIN_COLUMNS };
// REMOVABLE is true for the folders from the preferences, and false for those that the program
// adds by itself.
enum FolderColumn { FOLDER, REMOVABLE, FOLDER_COLUMNS };

// Shows the plugins with their states, the details of the selected one, and the folders they come
// from. The rows hold ids and not pointers, so a plugin is looked up anew whenever a row is used.
// A change of state is not written into the rows by the method that causes it: the plugin's signal
// runs update_states, which brings all rows up to date. A change of the folders goes through
// set_folders, which ends in a new scan and a new list.
struct PluginManager : WindowDialog {
    Ref<GtkListStore> plugins{
        gtk_list_store_new(PLUGIN_COLUMNS, G_TYPE_STRING, G_TYPE_BOOLEAN, G_TYPE_BOOLEAN, G_TYPE_STRING)};
    Ref<GtkListStore> folders{gtk_list_store_new(FOLDER_COLUMNS, G_TYPE_STRING, G_TYPE_BOOLEAN)};
    Ref<GtkTreeStore> details{gtk_tree_store_new(2, G_TYPE_STRING, G_TYPE_STRING)};
    // Two for each listed plugin. They are made together with the rows, and dropped when the list
    // is built again.
    std::vector<Connection> plugin_changes;
    bool updating = false; // the dialog itself changes its fields

    void fill_plugins();
    void update_states();
    void plugin_selected();
    void show_mark(const QdlPlugin *plugin);
    void mark_toggled();
    void toggle(GtkTreeIter *row);
    void activate_all() { change_all(plugin_db_activate_plugin_list, _("Errors while activating plug-ins")); }
    void deactivate_all() { change_all(plugin_db_deactivate_plugin_list, _("Errors while deactivating plug-ins")); }
    void new_ones_toggled() { qdl_gconf_set_activate_new_plugins(is_active("checkbutton_install_new")); }
    void rescan();

    void fill_folders();
    void folder_selected();
    void add_folder();
    void remove_folder();
    void set_folders(const std::vector<std::string> &extra);

    // The function passed in does the work for the whole list and gives back at most one error,
    // which is shown under the message.
    void change_all(void (*change)(const std::vector<QdlPlugin *> &, OwnedError *), const char *message);
    GtkTreeView *list(const char *id) const { return GTK_TREE_VIEW(widget(id)); }
    QdlPlugin *selected() const;
};

} // namespace

// The model hands out a copy of the text, which is freed here. A cell without text gives an empty
// string.
static std::string text_at(GtkTreeModel *model, GtkTreeIter *row, int column)
{
    char *text;
    gtk_tree_model_get(model, row, column, &text, -1);
    const OwnedText owned(text);
    return text ? text : "";
}

// ---- The plugins

// A plugin may leave the program while it is listed: its row then stands for none.
static QdlPlugin *plugin_at(GtkTreeModel *model, GtkTreeIter *row)
{
    return plugins_get_plugin_by_id(text_at(model, row, ID).c_str());
}

// Null stands for two cases, no selected row and a row whose plugin is gone, and callers treat
// them alike.
QdlPlugin *PluginManager::selected() const
{
    GtkTreeIter row;
    GtkTreeModel *model;
    const bool has_row =
        gtk_tree_selection_get_selected(gtk_tree_view_get_selection(list("plugin_list")), &model, &row);
    return has_row ? plugin_at(model, &row) : nullptr;
}

void PluginManager::update_states()
{
    GtkTreeModel *model = GTK_TREE_MODEL(plugins.get());
    GtkTreeIter row;
    for (bool more = gtk_tree_model_get_iter_first(model, &row); more; more = gtk_tree_model_iter_next(model, &row)) {
        const QdlPlugin *plugin = plugin_at(model, &row);
        const bool is_active = plugin && qdl_plugin_is_active(plugin);
        // A plugin that is not active can be switched on. An active one can be switched only if it
        // can be deactivated, and a row without a plugin not at all.
        gtk_list_store_set(plugins.get(), &row, ACTIVE, is_active, CAN_TOGGLE,
                           plugin && (!is_active || qdl_plugin_can_deactivate(plugin)), -1);
    }
    // The selected plugin may have become held or free by the change, and the frame with its mark
    // depends on that.
    show_mark(selected());
}

void PluginManager::fill_plugins()
{
    // Has to be read before the rows are cleared, since the selection goes with them. Afterwards
    // the pointer is only compared, so it does no harm if the plugin has left.
    const QdlPlugin *before = selected();
    std::vector<QdlPlugin *> sorted = plugins_get_available_plugins();
    std::ranges::stable_sort(sorted, [](QdlPlugin *a, QdlPlugin *b) {
        return g_utf8_collate(qdl_plugin_get_name(a), qdl_plugin_get_name(b)) < 0;
    });
    // Clearing and filling the list moves the selection several times. The flag keeps
    // plugin_selected from running for these steps; it is called once at the end instead.
    updating = true;
    // The old connections go first, so that a plugin that stays in the list does not call
    // update_states twice for one change.
    plugin_changes.clear();
    gtk_list_store_clear(plugins.get());
    GtkTreeSelection *selection = gtk_tree_view_get_selection(list("plugin_list"));
    for (QdlPlugin *plugin : sorted) {
        GtkTreeIter row;
        gtk_list_store_insert_with_values(plugins.get(), &row, -1, NAME, qdl_plugin_get_name(plugin), ID,
                                          qdl_plugin_get_id(plugin), -1);
        // The first row is selected at once, and the plugin that was selected before takes over
        // when its row comes. If it is no longer there, the first row stays selected.
        if (plugin == before || plugin == sorted.front())
            gtk_tree_selection_select_iter(selection, &row);
        static constexpr auto changed = +[](PluginManager *self) { self->update_states(); };
        for (const char *signal : {"state_changed", "can_deactivate_changed"})
            plugin_changes.emplace_back(plugin, signal, G_CALLBACK(changed), this, G_CONNECT_SWAPPED);
    }
    // Must be false before the two calls below, as both plugin_selected and show_mark do nothing
    // while it is set.
    updating = false;
    update_states();
    plugin_selected();
}

static void add_detail(GtkTreeStore *store, GtkTreeIter *added, GtkTreeIter *parent, const char *text, const char *id)
{
    // A position of -1 puts the row last under its parent. added may be null when the new row gets
    // no children.
    gtk_tree_store_insert_with_values(store, added, parent, -1, 0, text, 1, id, -1);
}

// Builds a tree with the plugin at its root. The group of dependencies is there only if the plugin
// has some, the group of services in any case. Without a plugin the tree stays empty.
static void fill_details(GtkTreeStore *store, QdlPlugin *plugin)
{
    gtk_tree_store_clear(store);
    if (!plugin)
        return;
    GtkTreeIter root, group;
    add_detail(store, &root, nullptr, qdl_plugin_get_name(plugin), qdl_plugin_get_id(plugin));
    if (const auto ids = qdl_plugin_get_dependencies_ids(plugin); !ids.empty()) {
        add_detail(store, &group, &root, _("Plug-in dependencies"), "");
        for (const std::string &id : ids) {
            // A dependency that is not installed is still listed, so its id shows what is lacking.
            QdlPlugin *other = plugins_get_plugin_by_id(id.c_str());
            add_detail(store, nullptr, &group, other ? qdl_plugin_get_name(other) : _("Unknown plug-in"), id.c_str());
        }
    }
    add_detail(store, &group, &root, _("Plug-in services"), "");
    for (QdlPluginService *service : qdl_plugin_get_services(plugin))
        add_detail(store, nullptr, &group, plugin_service_get_description(service), plugin_service_get_id(service));
}

void PluginManager::plugin_selected()
{
    if (updating)
        return;
    QdlPlugin *plugin = selected();
    const char *description = plugin ? qdl_plugin_get_description(plugin) : nullptr; // reads the rest, too
    quadrel_textview_set_text(GTK_TEXT_VIEW(widget("textview_plugin_description")), description ? description : "");
    gtk_entry_set_text(GTK_ENTRY(widget("entry_directory")), plugin ? qdl_plugin_get_dir_name(plugin) : "");
    // Relies on the call for the description above: dependencies and services are known once the
    // plugin has been read.
    fill_details(details.get(), plugin);
    gtk_tree_view_expand_all(list("plugin_details"));
    show_mark(plugin);
}

// What is in use can only be left out of the next start.
void PluginManager::show_mark(const QdlPlugin *plugin)
{
    if (updating)
        return;
    const bool is_held = plugin && qdl_plugin_is_active(plugin) && !qdl_plugin_can_deactivate(plugin);
    // Setting the button emits toggled, and mark_toggled would then store a mark that nobody
    // chose. When the plugin is not held, the button is cleared and hidden without touching the
    // stored mark.
    updating = true;
    set_active("checkbutton_mark_for_deactivation", is_held && plugin_db_is_plugin_marked_for_deactivation(plugin));
    updating = false;
    set_shown("frame_mark_for_deactivation", is_held);
}

void PluginManager::mark_toggled()
{
    // While the dialog sets the button itself, no plugin is taken, so nothing is stored.
    if (QdlPlugin *plugin = updating ? nullptr : selected())
        plugin_db_mark_plugin_for_deactivation(plugin, is_active("checkbutton_mark_for_deactivation"));
}

// What to ask before other plugins are activated with this one; none when there is nothing to ask.
static std::optional<std::string> activation_question(const QdlPlugin *plugin)
{
    // The text is put together in any case, but returned only if a known dependency is not active
    // yet. With one active, one inactive and one unknown, the question names the last two. An
    // unknown one alone raises no question, and toggle goes straight on to activate.
    std::string text = _("The following extra plug-ins must be activated in order to activate this one:\n\n");
    bool is_needed = false;
    for (const std::string &id : qdl_plugin_get_dependencies_ids(plugin)) {
        QdlPlugin *other = plugins_get_plugin_by_id(id.c_str());
        if (!other) {
            text += text_printf(_("Unknown plug-in with id=\"%s\"\n"), id.c_str());
        } else if (!qdl_plugin_is_active(other)) {
            text += qdl_plugin_get_name(other) + std::string("\n");
            is_needed = true;
        }
    }
    text += _("\nDo you want to activate this plug-in together with its dependencies?");
    return is_needed ? std::optional(text) : std::nullopt;
}

// Does not change the row. If the change succeeds, the plugin's signal updates it; if it fails or
// the person says no, the mark stays as it was.
void PluginManager::toggle(GtkTreeIter *row)
{
    QdlPlugin *plugin = plugin_at(GTK_TREE_MODEL(plugins.get()), row);
    if (!plugin)
        return;
    OwnedError error;
    if (qdl_plugin_is_active(plugin)) {
        qdl_plugin_deactivate(plugin, &error);
    } else {
        qdl_plugin_get_description(plugin); // the dependencies are known once it is read
        const auto question = activation_question(plugin);
        if (question && !quadrel_dialog_question_yes_no(window(), question->c_str(), true))
            return;
        qdl_plugin_activate(plugin, &error);
    }
    if (!error)
        return;
    // After an error the state tells what was tried: a plugin that is still active could not be
    // deactivated, and one that is not active could not be activated.
    const char *message = qdl_plugin_is_active(plugin) ? _("Error while deactivating plug-in \"%s\".")
                                                       : _("Error while activating plug-in \"%s\".");
    const OwnedError whole =
        error_info_new_str_with_details(text_printf(message, qdl_plugin_get_name(plugin)).c_str(), std::move(error));
    qdl_cmd_context_error_info(QDL_CMD_CONTEXT(wbcg), whole.get());
}

void PluginManager::change_all(void (*change)(const std::vector<QdlPlugin *> &, OwnedError *), const char *message)
{
    OwnedError error;
    // Each plugin that changes sends its own signal, so the rows need no refill here.
    change(plugins_get_available_plugins(), &error);
    if (error)
        quadrel_error_info_dialog_show(window(), error_info_new_str_with_details(message, std::move(error)).get());
}

void PluginManager::rescan()
{
    OwnedError error;
    plugins_rescan(&error, nullptr);
    // The list is filled even after an error, as the scan may have changed the plugins all the
    // same. The error is reported once the list is up to date.
    fill_plugins();
    if (error)
        qdl_cmd_context_error_info(QDL_CMD_CONTEXT(wbcg), error.get());
}

// ---- Their folders

void PluginManager::fill_folders()
{
    gtk_list_store_clear(folders.get());
    const auto add = [&](const std::string &folder, bool removable) {
        gtk_list_store_insert_with_values(folders.get(), nullptr, -1, FOLDER, folder.c_str(), REMOVABLE, removable, -1);
    };
    add(qdl_sys_plugin_dir(), false);
    // There may be no folder of the user's own, and then it gets no row.
    if (const auto own = qdl_usr_plugin_dir())
        add(*own, false);
    for (const std::string &folder : plugin_path_folders())
        add(folder, false);
    for (const std::string &folder : qdl_app_prefs->plugins_extra_dirs)
        add(folder, true);
    // Clearing the list took the selection away, so the delete button has to be set again.
    folder_selected();
}

void PluginManager::folder_selected()
{
    GtkTreeIter row;
    // A gboolean and not a bool, because gtk_tree_model_get writes a whole int through the
    // pointer. It stays false when no row is selected, which disables the button.
    gboolean removable = false;
    if (gtk_tree_selection_get_selected(gtk_tree_view_get_selection(list("directories")), nullptr, &row))
        gtk_tree_model_get(GTK_TREE_MODEL(folders.get()), &row, REMOVABLE, &removable, -1);
    gtk_widget_set_sensitive(widget("button_directory_delete"), removable);
}

// The preference is set first, because fill_folders reads it back for its rows. The scan comes
// last and builds the list of plugins anew.
void PluginManager::set_folders(const std::vector<std::string> &extra)
{
    qdl_gconf_set_plugin_extra_dirs(extra);
    fill_folders();
    rescan();
}

void PluginManager::add_folder()
{
    const auto chooser = Ref<GtkWidget>::sink(
        gtk_file_chooser_dialog_new(_("Select Folder"), window(), GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER, _("_Cancel"),
                                    GTK_RESPONSE_CANCEL, _("_Add"), GTK_RESPONSE_OK, nullptr));
    gtk_dialog_set_default_response(GTK_DIALOG(chooser.get()), GTK_RESPONSE_OK);
    gtk_file_chooser_set_local_only(GTK_FILE_CHOOSER(chooser.get()), true);
    const bool chosen = quadrel_dialog_file_selection(window(), GTK_FILE_CHOOSER(chooser.get()));
    // The name has to be fetched while the chooser still exists. A cancelled choice leaves it
    // null.
    const OwnedText name(chosen ? gtk_file_chooser_get_filename(GTK_FILE_CHOOSER(chooser.get())) : nullptr);
    // Giving up the reference is not enough for a window: GTK holds one of its own until the
    // window is destroyed.
    gtk_widget_destroy(chooser.get());
    if (!name)
        return;
    std::filesystem::path folder(name.get());
    // If the chosen path is not a folder, the folder that contains it is taken. The error code
    // keeps a path that cannot be examined from throwing; it counts as no folder.
    if (std::error_code error; !std::filesystem::is_directory(folder, error))
        folder = folder.parent_path();
    std::vector<std::string> extra = qdl_app_prefs->plugins_extra_dirs;
    // A folder that is in the list already changes nothing, so there is no new scan either.
    if (std::ranges::find(extra, folder.string()) != extra.end())
        return;
    extra.push_back(folder);
    // Keeps the folders in the order of their names, whatever the order in which they were added.
    std::ranges::sort(extra);
    set_folders(extra);
}

void PluginManager::remove_folder()
{
    GtkTreeIter row;
    if (!gtk_tree_selection_get_selected(gtk_tree_view_get_selection(list("directories")), nullptr, &row))
        return;
    std::vector<std::string> extra = qdl_app_prefs->plugins_extra_dirs;
    // Works by the text of the row. Only if it was among the folders of the preferences are they
    // stored again and the plugins scanned.
    if (std::erase(extra, text_at(GTK_TREE_MODEL(folders.get()), &row, FOLDER)))
        set_folders(extra);
}

// ---- The dialog

static void make_plugin_list(PluginManager *manager)
{
    GtkTreeView *list = manager->list("plugin_list");
    gtk_tree_view_set_model(list, GTK_TREE_MODEL(manager->plugins.get()));
    GtkCellRenderer *mark = gtk_cell_renderer_toggle_new();
    g_signal_connect(mark, "toggled",
                     G_CALLBACK(+[](GtkCellRendererToggle *, const char *path, PluginManager *manager) {
                         GtkTreeIter row;
                         // The renderer gives the place of the row as text. If that leads to no
                         // row, the click is ignored.
                         if (gtk_tree_model_get_iter_from_string(GTK_TREE_MODEL(manager->plugins.get()), &row, path))
                             manager->toggle(&row);
                     }),
                     manager);
    // CAN_TOGGLE decides both whether a click counts and whether the mark looks usable, so the two
    // cannot differ.
    gtk_tree_view_append_column(list, gtk_tree_view_column_new_with_attributes(_("Active"), mark, "active", ACTIVE,
                                                                               "activatable", CAN_TOGGLE, "sensitive",
                                                                               CAN_TOGGLE, nullptr));
    tree_view_add_text_column(list, _("Plug-in name"), NAME);
    // In this mode GTK keeps one row selected while a person browses, so a click cannot take the
    // selection away.
    gtk_tree_selection_set_mode(gtk_tree_view_get_selection(list), GTK_SELECTION_BROWSE);
}

void dialog_plugin_manager(WorkbookControlGUI *wbcg)
{
    g_return_if_fail(IS_WORKBOOK_CONTROL_GUI(wbcg));
    using Manager = PluginManager;
    auto *manager = window_dialog_new<Manager>(wbcg, {"plugin-manager-dialog", "plugin-manager.ui",
                                                      "dialog_plugin_manager", "sect-configuring-plugins", false});
    if (!manager)
        return;
    make_plugin_list(manager);
    GtkTreeView *details = manager->list("plugin_details"), *folders = manager->list("directories");
    gtk_tree_view_set_model(details, GTK_TREE_MODEL(manager->details.get()));
    gtk_tree_view_column_set_resizable(tree_view_add_text_column(details, _("Description"), 0), true);
    tree_view_add_text_column(details, _("ID"), 1);
    for (int column : {0, 1}) // they stand in the order that their plugin gives them
        gtk_tree_view_column_set_sort_column_id(gtk_tree_view_get_column(details, column), -1);
    gtk_tree_view_set_model(folders, GTK_TREE_MODEL(manager->folders.get()));
    tree_view_add_text_column(folders, _("Folder"), FOLDER);
    gtk_tree_selection_set_mode(gtk_tree_view_get_selection(folders), GTK_SELECTION_BROWSE);

    // The lists and the button are filled before the signals are connected below. Otherwise
    // setting the button could run new_ones_toggled and write the preference it was just read
    // from. fill_folders and fill_plugins call the handlers they need by themselves.
    manager->fill_folders();
    manager->set_active("checkbutton_install_new", qdl_app_prefs->plugins_activate_new);
    manager->fill_plugins();

    manager->on<&Manager::plugin_selected>(gtk_tree_view_get_selection(manager->list("plugin_list")), "changed");
    manager->on<&Manager::folder_selected>(gtk_tree_view_get_selection(folders), "changed");
    manager->on<&Manager::mark_toggled>(manager->widget("checkbutton_mark_for_deactivation"), "toggled");
    manager->on<&Manager::new_ones_toggled>(manager->widget("checkbutton_install_new"), "toggled");
    manager->clicked<&Manager::activate_all>("button_activate_all");
    manager->clicked<&Manager::deactivate_all>("button_deactivate_all");
    manager->clicked<&Manager::rescan>("button_rescan_directories");
    manager->clicked<&Manager::add_folder>("button_directory_add");
    manager->clicked<&Manager::remove_folder>("button_directory_delete");
    g_signal_connect_swapped(manager->widget("button_close_manager"), "clicked", G_CALLBACK(gtk_widget_destroy),
                             manager->dialog);
    manager->show();
}
