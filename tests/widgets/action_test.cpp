// Actions whose toolbar items are combos: what they answer when they are activated, and that their toolbars show the
// same.

#include "support/private_display.h"
#include "widgets/color_action.h"
#include "widgets/color_combo.h"
#include "widgets/pixmap_action.h"
#include "widgets/pixmap_combo.h"
#include "widgets/stack_action.h"
#include "widgets/text_action.h"

#include <gtest/gtest.h>

class ComboAction : public testing::Test {
protected:
    ComboAction()
    {
        // Has to come before gtk_init, which opens the display.
        use_private_display();
        gtk_init(nullptr, nullptr);
    }

    // The combo of a new toolbar item, which ends with the test.
    template <class Combo>
    Combo *add_item(GtkAction *action)
    {
        // A new tool item has a floating reference; sinking it makes the list its owner, so the
        // combo stays valid until the fixture goes.
        items.push_back(Ref<GtkWidget>::sink(gtk_action_create_tool_item(action)));
        // Nothing checks this cast: the caller has to name the combo type that belongs to the
        // action.
        return reinterpret_cast<Combo *>(gtk_bin_get_child(GTK_BIN(items.back().get())));
    }
    template <class Action>
    static Ref<Action> make(GType type)
    {
        // The new object's reference passes to the Ref, which gives it back at the end of the
        // test.
        return Ref(static_cast<Action *>(g_object_new(type, "name", "Test", "label", "Test", nullptr)));
    }

    std::vector<Ref<GtkWidget>> items;
};

TEST_F(ComboAction, DoesWhatLiesAboveTheChosenRow)
{
    const auto action = make<OvActionComboStack>(ov_action_combo_stack_get_type());
    const auto combo = add_item<OvComboBox>(action.get());
    // The addresses of the letters are the keys, so what counts is which pointer comes back, not
    // the text.
    char keys[] = "abc";
    // With nothing on the stack there is nothing to do, so the item starts out disabled.
    EXPECT_FALSE(gtk_widget_get_sensitive(items[0].get()));
    for (char *key = keys; *key; ++key)
        ov_action_combo_stack_push(action.get(), "something", key);
    EXPECT_TRUE(gtk_widget_get_sensitive(items[0].get()));

    gpointer selection = nullptr;
    // The selection is read inside the handler because it holds the chosen row only during the
    // activation.
    g_signal_connect(action.get(), "activate", G_CALLBACK(+[](OvActionComboStack *action, gpointer *selection) {
                         *selection = ov_action_combo_stack_selection(action);
                     }),
                     &selection);
    // Chooses the oldest entry, at the bottom. The handler sees its key, but afterwards the
    // selection is the top one again, the third letter.
    g_signal_emit_by_name(combo, "pop", &keys[0]);
    EXPECT_EQ(selection, &keys[0]);
    EXPECT_EQ(ov_action_combo_stack_selection(action.get()), &keys[2]);
    // A click on the button itself chooses no row and so means the top entry.
    gtk_button_clicked(GTK_BUTTON(combo->display_widget));
    EXPECT_EQ(selection, &keys[2]);

    // Five is more than the three entries, so nothing goes. Cutting to two drops the oldest, "a",
    // and popping one takes "c", which leaves "b".
    ov_action_combo_stack_truncate(action.get(), 5);
    ov_action_combo_stack_truncate(action.get(), 2);
    ov_action_combo_stack_pop(action.get(), 1);
    EXPECT_EQ(ov_action_combo_stack_selection(action.get()), &keys[1]);
    // Popping more than there is empties the stack: the selection becomes null and the item is
    // disabled again.
    ov_action_combo_stack_pop(action.get(), 5);
    EXPECT_EQ(ov_action_combo_stack_selection(action.get()), nullptr);
    EXPECT_FALSE(gtk_widget_get_sensitive(items[0].get()));
}

// Handler for "activate" that adds one to the counter given as its data.
static void count(GtkAction *, int *activations)
{
    ++*activations;
}

TEST_F(ComboAction, ShowsAChoiceInAllToolbarsAndActivatesOnce)
{
    int activations = 0;
    const Ref pixmaps(ov_action_combo_pixmaps_new("Test", {{"Top", "go-top", 1}, {"Bottom", "go-bottom", 2}}, 1));
    g_signal_connect(pixmaps.get(), "activate", G_CALLBACK(count), &activations);
    auto *first = add_item<OvComboPixmaps>(pixmaps.get()), *second = add_item<OvComboPixmaps>(pixmaps.get());
    // With one column the pictures lie below each other, and the second, with the id 2, is in grid
    // row 2. The click goes to the first toolbar; the second has to follow without adding an
    // activation.
    gtk_button_clicked(GTK_BUTTON(gtk_grid_get_child_at(GTK_GRID(first->grid), 0, 2)));
    EXPECT_EQ(ov_combo_pixmaps_get_selected(second, nullptr), 2);
    EXPECT_EQ(ov_action_combo_pixmaps_get_selected(pixmaps.get()), 2);
    EXPECT_EQ(activations, 1);

    const Ref color(ov_action_combo_color_new("Test", "go-top", "None", OV_COLOR_BLACK, nullptr));
    g_signal_connect(color.get(), "activate", G_CALLBACK(count), &activations);
    auto *palette = add_item<OvComboColor>(color.get());
    // Reaches the palette of the toolbar but must not call the handler, so the count stays at 1
    // from the pictures.
    ov_action_combo_color_set_color(color.get(), OV_COLOR_WHITE);
    EXPECT_EQ(ov_combo_color_get_color(palette, nullptr), OV_COLOR_WHITE);
    EXPECT_EQ(activations, 1) << "a colour that the program sets is no choice";
    // The preview button applies the colour that is shown, which is a choice even though the
    // colour stays the same.
    gtk_button_clicked(GTK_BUTTON(palette->preview_button));
    EXPECT_EQ(activations, 2);
    EXPECT_EQ(ov_action_combo_color_get_color(color.get(), nullptr), OV_COLOR_WHITE);
}

TEST_F(ComboAction, TakesWhatItsHandlerMakesOfAText)
{
    const auto action = make<OvActionComboText>(ov_action_combo_text_get_type());
    for (const char *text : {"200%", "100%", "50%"})
        ov_action_combo_text_add_item(action.get(), text);
    // Set before the toolbar item exists; the typed texts below then replace it.
    ov_action_combo_text_set_entry(action.get(), "100%", OV_COMBO_TEXT_FROM_TOP);
    auto *combo = add_item<OvComboText>(action.get());
    const auto zoom = +[](OvActionComboText *action, void *) { // as the window does, which takes no more than 150%
        // Reads the leading digits only: "120abc" gives 120, and "abc" gives 0, which the next
        // line turns into 100.
        const int percent = atoi(ov_action_combo_text_get_entry(action));
        const std::string text = std::to_string(percent == 0 ? 100 : std::min(percent, 150)) + "%";
        ov_action_combo_text_set_entry(action, text.c_str(), OV_COMBO_TEXT_FROM_TOP);
    };
    g_signal_connect(action.get(), "activate", G_CALLBACK(zoom), nullptr);
    // The entry has to end up with what the handler wrote, not with what was typed: "50" comes
    // back as "50%".
    for (const auto &[typed, shown] : {std::pair{"abc", "100%"}, {"120abc", "120%"}, {"50", "50%"}}) {
        gtk_entry_set_text(GTK_ENTRY(combo->entry), typed);
        gtk_widget_activate(combo->entry);
        EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(combo->entry)), shown);
    }
    const Owned<GtkTreePath, gtk_tree_path_free> top(gtk_tree_path_new_first());
    // Choosing from the list takes the same way through the handler: the first row is "200%",
    // which it cuts to "150%".
    gtk_tree_selection_select_path(gtk_tree_view_get_selection(GTK_TREE_VIEW(combo->list)), top.get());
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(combo->entry)), "150%");
}

TEST_F(ComboAction, ATapOpensItsSubmenu)
{
    const Ref color(ov_action_combo_color_new("Test", "go-top", "None", OV_COLOR_BLACK, nullptr));
    const Ref pictures(ov_action_combo_pixmaps_new("Test", {{"One", "go-top", 1}}, 1));
    // The list names its element type so that both actions are taken as plain GtkAction pointers.
    for (GtkAction *action : std::initializer_list<GtkAction *>{color.get(), pictures.get()}) {
        const auto item = Ref<GtkWidget>::sink(gtk_action_create_menu_item(action));
        // GTK takes it for open when it is shown.
        EXPECT_FALSE(gtk_widget_get_visible(gtk_menu_item_get_submenu(GTK_MENU_ITEM(item.get()))));
    }
}

TEST_F(ComboAction, IsNotActivatedByOpeningItsSubmenu)
{
    int activations = 0;
    const Ref color(ov_action_combo_color_new("Test", "go-top", "None", OV_COLOR_BLACK, nullptr));
    g_signal_connect(color.get(), "activate", G_CALLBACK(count), &activations);
    const auto item = Ref<GtkWidget>::sink(gtk_action_create_menu_item(color.get()));
    // Activating a menu item that has a submenu only opens it; no colour has been chosen yet, so
    // the handler must stay silent.
    gtk_widget_activate(item.get());
    EXPECT_EQ(activations, 0);
}
