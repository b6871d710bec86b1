// Dialogs over a real window, found by their keys, and what stands in them, by its name in the layout.
//
//     TEST_F(DialogTest, ...)
//     {
//         RealWindow window("1");
//         dialog_zoom(window.wbcg, ...);
//         const OpenDialog dialog(window, "zoom-dialog");
//         dialog.press("ok_button");

#pragma once

#include "core/base/places.h"
#include "support/folders.h"
#include "support/real_window.h"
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
    }
    GtkWidget *operator[](const char *id) const
    {
        Search search = {id, nullptr};
        look(dialog, &search);
        EXPECT_TRUE(search.found) << id;
        return search.found;
    }
    void press(const char *id) const { gtk_button_clicked(GTK_BUTTON((*this)[id])); }
    void choose(const char *id, bool on = true) const { gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON((*this)[id]), on); }
    void type(const char *id, const char *text) const { gtk_entry_set_text(GTK_ENTRY((*this)[id]), text); }
    bool is_sensitive(const char *id) const { return gtk_widget_get_sensitive((*this)[id]); }

    GtkWidget *dialog;

  private:
    struct Search {
        const char *id;
        GtkWidget *found;
    };
    static void look(GtkWidget *widget, void *data)
    {
        auto *search = static_cast<Search *>(data);
        if (search->found)
            return;
        if (!g_strcmp0(gtk_buildable_get_name(GTK_BUILDABLE(widget)), search->id))
            search->found = widget;
        else if (GTK_IS_CONTAINER(widget))
            gtk_container_forall(GTK_CONTAINER(widget), look, data);
    }
};
