/*
 * Keeps the list of extra user interfaces for the whole application. Adding and removing both
 * change the list before they emit their signal, so a handler that walks it sees the new state.
 * Each entry has its own allocation, so the pointer handed out stays good as the vector shifts and
 * serves as the key for removal.
 */
#include "core/plugin/extra_ui.h"

#include "core/workbook/application.h"

#include <algorithm>
#include <memory>

static std::vector<std::unique_ptr<ExtraUI>> extra_uis; // the newest first

ExtraUI *qdl_app_add_extra_ui(std::vector<QdlAction> actions, const char *layout, void *user_data)
{
    auto ui = std::make_unique<ExtraUI>(ExtraUI{std::move(actions), layout, user_data});
    ExtraUI *added = extra_uis.insert(extra_uis.begin(), std::move(ui))->get();
    g_signal_emit_by_name(qdl_app_get_app(), "custom-ui-added", added);
    return added;
}

void qdl_app_remove_extra_ui(ExtraUI *extra_ui)
{
    auto place = std::find_if(extra_uis.begin(), extra_uis.end(), [&](const auto &ui) { return ui.get() == extra_ui; });
    g_return_if_fail(place != extra_uis.end());
    // Taken out of the list before the erase, so the object outlives its place and handlers of the
    // signal can still read it; it is destroyed on return.
    const std::unique_ptr<ExtraUI> removed = std::move(*place);
    extra_uis.erase(place);
    g_signal_emit_by_name(qdl_app_get_app(), "custom-ui-removed", removed.get());
}

void qdl_app_foreach_extra_ui(const std::function<void(ExtraUI *)> &func)
{
    for (const auto &ui : extra_uis)
        func(ui.get());
}
