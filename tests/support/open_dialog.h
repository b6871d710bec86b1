// Dialogs over a real window, found by their keys, and what stands in them, by its name in the layout.
//
//     TEST_F(DialogTest, ...)
//     {
//         RealWindow window("1");
//         dialog_zoom(window.wbcg, ...);
//         const OpenDialog dialog(window, "zoom-dialog");
//         dialog.press("ok_button");

#pragma once

#include "base/places.h"
#include "support/dialog_keys.h"
#include "support/folders.h"
#include "support/real_window.h"
#include "support/widget_by_id.h"
#include "widgets/dialog.h"

#include <gtest/gtest.h>

// Layouts are those of this checkout.
struct DialogTest : testing::Test {
    DialogTest() : before(std::exchange(quadrel_data_dir, source_path("data"))) {}
    ~DialogTest() override { quadrel_data_dir = before; }
    std::string before;
};

struct OpenDialog {
    OpenDialog(const RealWindow &window, const char *key)
        : dialog(GTK_WIDGET(quadrel_dialog_raise_if_exists(wbcg_toplevel(window.wbcg), key)))
    {
        EXPECT_TRUE(dialog) << key;
        EXPECT_EQ(labels_with_one_key(dialog), "") << key;
    }
    // The one that was opened last, of a kind of which there may be several: by its name in the layout.
    explicit OpenDialog(const char *id) : dialog(nullptr)
    {
        const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
        for (const GList *link = windows.get(); link; link = link->next)
            if (!g_strcmp0(gtk_buildable_get_name(GTK_BUILDABLE(link->data)), id))
                dialog = GTK_WIDGET(link->data);
        EXPECT_TRUE(dialog) << id;
        EXPECT_EQ(labels_with_one_key(dialog), "") << id;
    }
    GtkWidget *operator[](const char *id) const
    {
        GtkWidget *found = widget_by_id(dialog, id);
        EXPECT_TRUE(found) << id;
        return found;
    }
    void press(const char *id) const { gtk_button_clicked(GTK_BUTTON((*this)[id])); }
    void choose(const char *id, bool on = true) const
    {
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON((*this)[id]), on);
    }
    void type(const char *id, const char *text) const { gtk_entry_set_text(GTK_ENTRY((*this)[id]), text); }
    bool is_sensitive(const char *id) const { return gtk_widget_get_sensitive((*this)[id]); }

    GtkWidget *dialog;
};
