// Labels that are edited in place, and menus that show what was chosen.

#include "support/main_loop.h"
#include "support/private_display.h"
#include "widgets/editable_label.h"
#include "widgets/option_menu.h"

#include <gtest/gtest.h>

// A label next to a button, in a window on a private display. The answers of the label's
// edit_finished signal pile up in one string, which the tests compare as a running record.
class LabelEditing : public testing::Test {
protected:
    LabelEditing()
    {
        // Must come before gtk_init(), which opens the display.
        use_private_display();
        gtk_init(nullptr, nullptr);
        window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        GtkWidget *box = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 0);
        label = reinterpret_cast<EditableLabel *>(editable_label_new("Sheet1", nullptr, nullptr));
        button = gtk_button_new_with_label("elsewhere");
        gtk_container_add(GTK_CONTAINER(window), box);
        gtk_container_add(GTK_CONTAINER(box), GTK_WIDGET(label));
        gtk_container_add(GTK_CONTAINER(box), button);
        gtk_widget_show_all(window);
        g_signal_connect(label, "edit_finished",
                         G_CALLBACK(+[](void *, const char *text, LabelEditing *test) -> gboolean {
                             test->finished += text ? std::string(text) + " " : "- ";
                             return test->refuses;
                         }),
                         this);
        // The window has to be on the screen before events can be aimed at its parts.
        run_until_quiet();
    }
    ~LabelEditing() override
    {
        gtk_widget_destroy(window);
        // Lets the work left over from the destroyed window finish before the next test.
        run_until_quiet();
    }

    static void press(GtkWidget *widget, GdkWindow *place, GdkEventType type)
    {
        const Owned<GdkEvent, gdk_event_free> event(gdk_event_new(type));
        event->button.window = GDK_WINDOW(g_object_ref(place));
        event->button.x = event->button.y = 3;
        event->button.button = 1;
        gdk_event_set_device(event.get(),
                             gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
        // Sent through GTK's own dispatch and not straight to a widget, so that a grab can
        // redirect it as it would a real press.
        gtk_main_do_event(event.get());
        run_until_quiet();
    }
    // Starts editing with a double click and fills the entry without ending it. It expects the
    // label to read "Sheet1", so it cannot be used after a new name was accepted.
    void type(const char *text)
    {
        press(GTK_WIDGET(label), gtk_widget_get_window(GTK_WIDGET(label)), GDK_2BUTTON_PRESS);
        gtk_entry_set_text(GTK_ENTRY(label->entry.get()), text);
        EXPECT_STREQ(editable_label_get_text(label), "Sheet1") << "until the editing ends";
    }

    GtkWidget *window, *button;
    EditableLabel *label;
    std::string finished;
    bool refuses = false;
};

TEST_F(LabelEditing, EndsWithEnterEscapeOrAPressElsewhere)
{
    type("Sheet1");
    gtk_widget_activate(label->entry.get());
    // Enter on an unchanged text reports null, just as giving up does.
    EXPECT_EQ(finished, "- ");

    type("Costs");
    // The handler still receives "Costs", but its refusal leaves the old name in the label.
    refuses = true;
    gtk_widget_activate(label->entry.get());
    EXPECT_EQ(finished, "- Costs ");
    EXPECT_STREQ(editable_label_get_text(label), "Sheet1");

    type("Costs");
    GdkEvent escape = {};
    // The event lives on the stack and is not freed, so it needs no reference of its own to the
    // window.
    escape.key = {GDK_KEY_PRESS, gtk_widget_get_window(label->entry.get()), false, 0, 0, GDK_KEY_Escape};
    gtk_widget_event(label->entry.get(), &escape);
    // Escape reports null although the entry held a different text.
    EXPECT_EQ(finished, "- Costs - ");

    refuses = false;
    type("Costs");
    int presses = 0;
    // Returning false lets the button go on handling the press, so the counter only watches.
    g_signal_connect(button, "button-press-event", G_CALLBACK(+[](void *, void *, int *presses) -> gboolean {
                         ++*presses;
                         return false;
                     }),
                     &presses);
    press(button, gtk_button_get_event_window(GTK_BUTTON(button)), GDK_BUTTON_PRESS);
    EXPECT_EQ(finished, "- Costs - Costs ");
    EXPECT_STREQ(editable_label_get_text(label), "Costs");
    // A grab left behind would keep taking the input meant for other widgets.
    EXPECT_EQ(gtk_grab_get_current(), nullptr);
    EXPECT_EQ(presses, 1) << "the press also does what it would have done";
}

TEST_F(LabelEditing, LeavesALongTextNoMoreThanItsPlace)
{
    // Written out in full, 200 wide letters would need more than 800 pixels even at five pixels
    // each. Only the display may be shortened: the label and the entry must both return the whole
    // name.
    const std::string name(200, 'W');
    editable_label_set_text(label, name.c_str());
    run_until_quiet();
    EXPECT_LT(gtk_widget_get_allocated_width(window), 800);
    EXPECT_EQ(editable_label_get_text(label), name);
    editable_label_start_editing(label);
    run_until_quiet();
    EXPECT_LT(gtk_widget_get_allocated_width(window), 800);
    EXPECT_EQ(gtk_entry_get_text(GTK_ENTRY(label->entry.get())), name);
}

// An option menu with the items "one", "more" and "last", where "more" opens a submenu with "two"
// and "three". Check items are used so that the tests can see which one is marked.
class OptionMenu : public testing::Test {
protected:
    OptionMenu()
    {
        use_private_display();
        gtk_init(nullptr, nullptr);
        window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        option_menu = reinterpret_cast<QuadrelOptionMenu *>(quadrel_option_menu_new());
        gtk_container_add(GTK_CONTAINER(window), GTK_WIDGET(option_menu));
        menu = gtk_menu_new();
        submenu = gtk_menu_new();
        for (const char *text : {"one", "more", "last"})
            gtk_menu_shell_append(GTK_MENU_SHELL(menu), gtk_check_menu_item_new_with_label(text));
        for (const char *text : {"two", "three"})
            gtk_menu_shell_append(GTK_MENU_SHELL(submenu), gtk_check_menu_item_new_with_label(text));
        gtk_menu_item_set_submenu(GTK_MENU_ITEM(item(menu, 1)), submenu);
        gtk_widget_show_all(menu);
        gtk_widget_show_all(window);
        quadrel_option_menu_set_menu(option_menu, GTK_MENU(menu));
        // Connected after the menu is set, so the count starts with what the tests do.
        g_signal_connect(option_menu, "changed", G_CALLBACK(+[](void *, int *changes) { ++*changes; }), &changes);
        run_until_quiet();
    }
    ~OptionMenu() override
    {
        gtk_widget_destroy(window);
        run_until_quiet();
    }
    // Only the list is freed; the items belong to the menu. An index past the end gives null.
    static GtkWidget *item(GtkWidget *menu, int index)
    {
        const Owned<GList, g_list_free> items(gtk_container_get_children(GTK_CONTAINER(menu)));
        return GTK_WIDGET(g_list_nth_data(items.get(), guint(index)));
    }
    // Opens the menu, and the submenu as the pointer would.
    void open()
    {
        const Owned<GdkEvent, gdk_event_free> event(gdk_event_new(GDK_BUTTON_PRESS));
        event->button.window = GDK_WINDOW(g_object_ref(gtk_button_get_event_window(GTK_BUTTON(option_menu))));
        event->button.button = 1;
        gdk_event_set_device(event.get(),
                             gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
        gtk_main_do_event(event.get());
        // The same event is sent again as the release, which completes the click.
        event->type = GDK_BUTTON_RELEASE;
        gtk_main_do_event(event.get());
        run_until_quiet();
        // Selecting "more" opens its submenu, unless the pointer has selected it already.
        if (gtk_menu_shell_get_selected_item(GTK_MENU_SHELL(menu)) != item(menu, 1))
            gtk_menu_shell_select_item(GTK_MENU_SHELL(menu), item(menu, 1));
        // The submenu may appear only after a delay, so this waits until its window is mapped. The
        // limit keeps a failure from hanging the test.
        for (int i = 0; i < 100 && !gtk_widget_get_mapped(gtk_widget_get_toplevel(submenu)); ++i)
            run_until_quiet();
    }
    std::string shown() const { return gtk_label_get_text(GTK_LABEL(option_menu->label.get())); }

    GtkWidget *window, *menu, *submenu;
    QuadrelOptionMenu *option_menu;
    int changes = 0;
};

TEST_F(OptionMenu, ShowsTheItemAtAPlace)
{
    EXPECT_EQ(shown(), "one");
    // A place is a path of indexes: {1, 1} is item 1 of the menu, "more", and then item 1 of its
    // submenu, "three". Of the four calls only the first counts as a change: the second repeats
    // it, {1} names the item that merely opens the submenu, and {7, 1} leads nowhere.
    quadrel_option_menu_set_history(option_menu, {1, 1});
    quadrel_option_menu_set_history(option_menu, {1, 1});
    quadrel_option_menu_set_history(option_menu, {1});
    quadrel_option_menu_set_history(option_menu, {7, 1});
    EXPECT_EQ(shown(), "three");
    EXPECT_EQ(quadrel_option_menu_get_history(option_menu), item(submenu, 1));
    EXPECT_EQ(changes, 1);
    EXPECT_TRUE(gtk_check_menu_item_get_active(GTK_CHECK_MENU_ITEM(item(submenu, 1))));
    // The mark moves with the choice, so "one" has lost it.
    EXPECT_FALSE(gtk_check_menu_item_get_active(GTK_CHECK_MENU_ITEM(item(menu, 0))));
}

TEST_F(OptionMenu, KeepsItsItemUntilAnotherIsChosen)
{
    open();
    g_signal_emit_by_name(submenu, "selection-done"); // Escape in the submenu
    EXPECT_EQ(shown(), "one");
    // Closing the whole menu without a choice keeps the item but still sends "changed", so
    // listeners cannot take the signal as proof of a new item.
    gtk_menu_shell_cancel(GTK_MENU_SHELL(menu));
    run_until_quiet();
    EXPECT_EQ(shown(), "one");
    EXPECT_EQ(changes, 1) << "whoever listens is told that the menu has closed";

    open();
    EXPECT_EQ(changes, 1);
    // The last argument closes the open menus along with the choice.
    gtk_menu_shell_activate_item(GTK_MENU_SHELL(submenu), item(submenu, 0), true);
    EXPECT_EQ(shown(), "two");
    EXPECT_EQ(changes, 2);
    // Activating a check item toggles it, which would clear the mark of the item already chosen;
    // the option menu has to keep it set.
    gtk_widget_activate(item(submenu, 0)); // the same once more
    EXPECT_TRUE(gtk_check_menu_item_get_active(GTK_CHECK_MENU_ITEM(item(submenu, 0))));
}
