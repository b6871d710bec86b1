// The program's main window, with its menus and toolbars, on a workbook of a test.

#pragma once

#include "app/toolbar.h"
#include "app/wbc_gtk.h"
#include "base/places.h"
#include "base/toolkit_start.h"
#include "core/command/name_box.h"
#include "objects/object_view.h"
#include "support/folders.h"
#include "support/real_window.h"
#include "widgets/stock_image.h"

#include <gtest/gtest.h>

struct ProgramStart {
    ProgramStart()
    {
        EXPECT_TRUE(start_toolkit());
        if (wbcg_window_type)
            return;
        quadrel_data_dir = source_path("data");
        stock_icons_init();
        object_views_init();
        wbcg_window_type = wbc_gtk_get_type;
    }
};

struct AppWindow : ProgramStart, RealWindow {
    using RealWindow::RealWindow;

    WBCgtk *wbc() const { return static_cast<WBCgtk *>(static_cast<GObject *>(wbcg)); }

    GtkAction *action(const char *name) const
    {
        for (const Ref<GtkActionGroup> &group : wbc()->groups)
            if (GtkAction *action = gtk_action_group_get_action(group.get(), name))
                return action;
        ADD_FAILURE() << "no action " << name;
        return nullptr;
    }
    // In a menu or a toolbar.
    void choose(const char *name)
    {
        ASSERT_TRUE(gtk_action_is_sensitive(action(name))) << name;
        gtk_action_activate(action(name));
        settle();
    }
    // Types into one of the toolbar's entries, and Enter. Gives what it shows then.
    std::string enter(OvActionComboText *combo, const char *text)
    {
        ov_action_combo_text_set_entry(combo, text, OV_COMBO_TEXT_FROM_TOP);
        gtk_action_activate(combo);
        return ov_action_combo_text_get_entry(combo);
    }
    bool is_on(const char *name) const { return gtk_toggle_action_get_active(GTK_TOGGLE_ACTION(action(name))); }

    void select(const char *range)
    {
        wb_control_parse_and_jump(wbcg, range);
        settle();
    }
    const QdlStyle *style() const
    {
        return wb_control_view(wbcg)->current_format.get();
    } // of the cell under the cursor
};
