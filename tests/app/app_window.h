// The program's main window on a workbook of a test, driven as a person drives it.

#pragma once

#include "app/wbc_gtk.h"
#include "core/base/places.h"
#include "core/command/name_box.h"
#include "support/folders.h"
#include "support/test_book.h"
#include "widgets/stock_image.h"

#include <gtest/gtest.h>

struct AppWindow {
    explicit AppWindow(const char *text = "") : book((start_program(), text))
    {
        wbcg = open(book.wb);
        settle();
    }
    ~AppWindow() { settle(); }

    static WBCgtk *open(Workbook *wb)
    {
        return static_cast<WBCgtk *>(static_cast<GObject *>(workbook_control_gui_new(workbook_view_new(wb), nullptr)));
    }

    // Until nothing is left to do.
    static void settle()
    {
        while (g_main_context_iteration(nullptr, false))
            ;
    }

    GtkAction *action(const char *name) const // null when there is none
    {
        for (const Ref<GtkActionGroup> &group : wbcg->groups)
            if (GtkAction *action = gtk_action_group_get_action(group.get(), name))
                return action;
        return nullptr;
    }

    // In a menu or a toolbar.
    void choose(const char *name)
    {
        GtkAction *chosen = action(name);
        ASSERT_TRUE(chosen) << name;
        ASSERT_TRUE(gtk_action_is_sensitive(chosen)) << name;
        gtk_action_activate(chosen);
        settle();
    }

    void select(const char *range)
    {
        wb_control_parse_and_jump(wbcg, range);
        settle();
    }

    TestBook book;
    WBCgtk *wbcg;

private:
    static void start_program()
    {
        ASSERT_TRUE(gtk_init_check(nullptr, nullptr));
        if (wbcg_window_type)
            return;
        quadrel_data_dir = source_path("data");
        stock_icons_init();
        wbcg_window_type = wbc_gtk_get_type;
    }
};
