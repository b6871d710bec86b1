// The main window with its menus and toolbars.
//
// What stands in them is described by data/GNOME_Quadrel-ketran.xml, which places the actions of actions.h; each toolbar of
// the description gets an item in the menu that shows and hides toolbars. Three menus change while the program runs: recent
// files, open windows, and what plugins add.

#pragma once

#include "app/actions.h"
#include "base/own.h"
#include "core/plugin/extra_ui.h"
#include "gui/workbook_control_gui.h"

#include <map>
#include <string>
#include <unordered_map>

struct ExtraUI;
struct ToolbarActions;

// Menu items that are made anew when what they stand for changes. The manager outlives them.
class MergedMenu {
public:
    MergedMenu() = default;
    MergedMenu(GtkUIManager *ui, const char *name);
    MergedMenu(MergedMenu &&other) noexcept { *this = std::move(other); }
    MergedMenu &operator=(MergedMenu &&other) noexcept;
    ~MergedMenu();

    GtkActionGroup *group() const { return actions.get(); }
    void add_layout(const char *layout); // for GtkUIManager
    // At the top of that menu, or at its end.
    void add_item(const char *path, const char *action, bool top);

private:
    GtkUIManager *ui = nullptr;
    Ref<GtkActionGroup> actions;
    guint merge_id = 0;
};

struct WBCgtkFields {
    GtkWidget *main_box = nullptr; // menus, toolbars, the sheets, the status area
    GtkWidget *menu_box = nullptr, *toolbar_box = nullptr;
    GtkWidget *status_area = nullptr;

    Ref<GtkUIManager> ui;
    Ref<GtkActionGroup> groups[ACTION_GROUPS];
    std::unique_ptr<ToolbarActions> combos;
    MergedMenu recent_files, toolbars, windows;
    std::map<const ExtraUI *, MergedMenu> plugins;

    // The parts of the window that are not as they were when the screen was last filled or given free, by the names of
    // their toggles; full screen turns them all over.
    std::unordered_map<std::string, GtkToggleAction *> toggled_visibility;

    Connection windows_changed, plugin_added, plugin_removed;
};
struct WBCgtk : WorkbookControlGUI, WBCgtkFields {};
struct WBCgtkClass : WorkbookControlGUIClass {};

GType wbc_gtk_get_type();
