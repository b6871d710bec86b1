/*
 * Checks that a dialog can be rolled up to one field with its label and then put back as it was.
 * The test builds a notebook within a notebook, rolls up around a field on the inner one's first
 * page and compares what is visible as one string. dialog_unroll tells by its result whether there
 * was anything to undo.
 */
#include "base/own.h"
#include "widgets/rolled_dialog.h"

#include <gtest/gtest.h>

TEST(RolledDialog, ShowsOneFieldWithItsLabel)
{
    gtk_init(nullptr, nullptr);
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *pages = gtk_notebook_new(), *grid = gtk_grid_new();
    GtkWidget *label = gtk_label_new("Input"), *field = gtk_entry_new(), *below = gtk_entry_new(),
              *hidden = gtk_entry_new();
    GtkWidget *other_page = gtk_label_new("Output");
    GtkWidget *around = gtk_notebook_new(); // which just holds one page or another
    gtk_notebook_set_show_tabs(GTK_NOTEBOOK(around), false);
    gtk_notebook_append_page(GTK_NOTEBOOK(around), pages, nullptr);
    gtk_container_add(GTK_CONTAINER(window), around);
    gtk_notebook_append_page(GTK_NOTEBOOK(pages), grid, nullptr);
    gtk_notebook_append_page(GTK_NOTEBOOK(pages), other_page, nullptr);
    gtk_grid_attach(GTK_GRID(grid), label, 0, 0, 1, 1);
    gtk_grid_attach(GTK_GRID(grid), field, 1, 0, 1, 1);
    gtk_grid_attach(GTK_GRID(grid), below, 1, 1, 1, 1);
    gtk_grid_attach(GTK_GRID(grid), hidden, 1, 2, 1, 1);
    gtk_widget_show_all(window);
    // Hidden after gtk_widget_show_all, which would show it again. Unrolling must not bring it
    // back, so it is missing from the last string too.
    gtk_widget_hide(hidden);

    // Reads each widget's own visible flag, not whether it is on the screen: "page" is listed
    // although its page is not the current one.
    const auto seen = [&] {
        std::string names;
        for (const auto &[widget, name] : {std::pair(label, "label "),
                                           {field, "field "},
                                           {below, "below "},
                                           {hidden, "hidden "},
                                           {other_page, "page "}})
            names += gtk_widget_get_visible(widget) ? name : "";
        return names + (gtk_notebook_get_show_tabs(GTK_NOTEBOOK(pages)) ? "tabs" : "");
    };
    EXPECT_FALSE(dialog_unroll(field));
    dialog_roll_up(field);
    EXPECT_EQ(seen(), "label field ");
    EXPECT_TRUE(dialog_unroll(field));
    EXPECT_EQ(seen(), "label field below page tabs");
    // The outer notebook had no tabs to begin with, so unrolling must not give it any.
    EXPECT_FALSE(gtk_notebook_get_show_tabs(GTK_NOTEBOOK(around)));
    gtk_widget_destroy(window);
}
