/*
 * Opens the preferences dialog, of which the application keeps track, and checks that widgets and
 * stored values follow each other in both directions. Widgets are reached by notebook page and
 * grid row. What a test changes outlives its window, so the values are put back at the end.
 */
#include "core/prefs/prefs.h"
#include "core/prefs/screen_dpi.h"
#include "core/workbook/application.h"
#include "dialogs/dialogs.h"
#include "support/open_dialog.h"

static std::string shown_page(GtkWidget *dialog)
{
    GtkTreeModel *model;
    GtkTreeIter row;
    // The name in the list stands for the page shown; with no row selected the answer is empty.
    GtkTreeSelection *chosen = gtk_tree_view_get_selection(GTK_TREE_VIEW(widget_by_id(dialog, "itemlist")));
    if (!gtk_tree_selection_get_selected(chosen, &model, &row))
        return "";
    char *name;
    gtk_tree_model_get(model, &row, 1, &name, -1);
    return OwnedText(name).get();
}

TEST_F(DialogTest, PreferencesAreStoredAtOnceAndFollowTheStore)
{
    RealWindow window("1");
    for (const auto &[page, name] :
         {std::pair(int(PREFERENCES_COPYING), "Copy and Paste"), {PREFERENCES_FONTS, "Font"}, {5, "Copy and Paste"}}) {
        // Page 5 is not accepted: the dialog warns and falls back to "Copy and Paste". The warning
        // has to be announced before the dialog opens.
        if (page == 5)
            g_test_expect_message(nullptr, G_LOG_LEVEL_WARNING, "*should be 0 or 1*");
        dialog_preferences(window.wbcg, page);
        g_test_assert_expected_messages();
        EXPECT_EQ(shown_page(qdl_app_get_pref_dialog()), name);
        gtk_widget_destroy(qdl_app_get_pref_dialog());
        EXPECT_FALSE(qdl_app_get_pref_dialog());
    }

    dialog_preferences(window.wbcg, PREFERENCES_COPYING);
    GtkNotebook *notebook = GTK_NOTEBOOK(widget_by_id(qdl_app_get_pref_dialog(), "notebook"));
    const auto spin = [&](int page, int row) {
        return GTK_SPIN_BUTTON(gtk_grid_get_child_at(GTK_GRID(gtk_notebook_get_nth_page(notebook, page)), 1, row));
    };
    GtkSpinButton *compression = spin(2, 1), *undo_size = spin(4, 1);
    EXPECT_EQ(gtk_spin_button_get_value(compression), 9);
    EXPECT_EQ(gtk_spin_button_get_value(undo_size), 100000); // beyond what is usual
    // 0 is below the least size, so 1 is stored, at once and without an OK button.
    gtk_spin_button_set_value(undo_size, 0);
    EXPECT_EQ(qdl_app_prefs->undo_size, 1);
    // Changed behind the dialog's back; the spin button shows it once pending events have run.
    qdl_gconf_set_xml_compression(4);
    window.settle();
    EXPECT_EQ(gtk_spin_button_get_value(undo_size), 1);
    EXPECT_EQ(gtk_spin_button_get_value(compression), 4);
    gtk_widget_destroy(qdl_app_get_pref_dialog());
    qdl_gconf_set_xml_compression(9);
    qdl_gconf_set_undo_size(100000);
}

TEST_F(DialogTest, PreferencesLeadBackToTheScreensOwnResolution)
{
    RealWindow window("1");
    // Set before the dialog opens, so that it finds 120 as the screen's own value.
    qdl_app_set_screen_dpi(120);
    dialog_preferences(window.wbcg, PREFERENCES_COPYING);
    GtkNotebook *notebook = GTK_NOTEBOOK(widget_by_id(qdl_app_get_pref_dialog(), "notebook"));
    GtkGrid *page = GTK_GRID(gtk_notebook_get_nth_page(notebook, 8));
    GtkSpinButton *across = GTK_SPIN_BUTTON(gtk_grid_get_child_at(page, 1, 0));
    GtkToggleButton *follow = GTK_TOGGLE_BUTTON(gtk_grid_get_child_at(page, 0, 2));
    EXPECT_TRUE(gtk_toggle_button_get_active(follow));
    EXPECT_EQ(gtk_spin_button_get_value(across), 120);
    // Typing a resolution stops following the screen. Switching that on again brings back 120, not
    // the 100 typed before.
    gtk_spin_button_set_value(across, 100);
    window.settle();
    EXPECT_FALSE(gtk_toggle_button_get_active(follow));
    EXPECT_EQ(qdl_app_display_dpi_get(true), 100);
    gtk_toggle_button_set_active(follow, true);
    window.settle();
    EXPECT_EQ(gtk_spin_button_get_value(across), 120);
    EXPECT_EQ(qdl_app_display_dpi_get(true), 120);
    gtk_widget_destroy(qdl_app_get_pref_dialog());
    qdl_app_set_screen_dpi(96);
}
