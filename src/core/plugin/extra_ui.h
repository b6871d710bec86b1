// What plugins add to the menus and toolbars of every window. The application's signals "custom-ui-added" and
// "custom-ui-removed" tell the windows.

#pragma once

#include <functional>
#include <string>
#include <vector>

struct WorkbookControl;

// An action that a plugin offers in every window.
struct QdlAction {
    std::string name, label, icon;
    bool always_available;
    std::function<void(const QdlAction &action, WorkbookControl *wbc)> handler;
};
struct ExtraUI {
    std::vector<QdlAction> actions;
    std::string layout; // for GtkUIManager
    void *user_data;
};
ExtraUI *qdl_app_add_extra_ui(std::vector<QdlAction> actions, const char *layout, void *user_data);
void qdl_app_remove_extra_ui(ExtraUI *extra_ui);
void qdl_app_foreach_extra_ui(const std::function<void(ExtraUI *)> &func);
