#include "app/app_window.h"

#include <gtest/gtest.h>

#include <set>

static size_t count(GtkActionGroup *group)
{
    const Owned<GList, g_list_free> actions(gtk_action_group_list_actions(group));
    return g_list_length(actions.get());
}

TEST(Menus, HaveAPlaceOrAKeyForEveryAction)
{
    AppWindow window;
    EXPECT_EQ(count(window.wbcg->groups[ACTIONS_PERMANENT].get()), 38u);
    EXPECT_EQ(count(window.wbcg->groups[ACTIONS_ORDINARY].get()), 164u + 7);
    EXPECT_EQ(count(window.wbcg->groups[ACTIONS_FONT].get()), 5u + 3);
    for (const Ref<GtkActionGroup> &group : window.wbcg->groups) {
        const Owned<GList, g_list_free> actions(gtk_action_group_list_actions(group.get()));
        for (const GList *node = actions.get(); node; node = node->next) {
            auto *action = static_cast<GtkAction *>(node->data);
            GtkAccelKey key = {};
            const char *path = gtk_action_get_accel_path(action);
            EXPECT_TRUE(gtk_action_get_proxies(action) || (path && gtk_accel_map_lookup_entry(path, &key) && key.accel_key))
                << gtk_action_get_name(action);
        }
    }
}
