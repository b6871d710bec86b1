// Dialogs and messages as a person, and the code that opens them, meet them.

#include "base/own.h"
#include "office/uri.h"
#include "support/answer_next.h"
#include "support/main_loop.h"
#include "support/scratch_folder.h"
#include "widgets/dialog.h"
#include "widgets/dialog_layout.h"
#include "widgets/pop_up.h"
#include "widgets/popup_menu.h"
#include "widgets/screen_fit.h"

#include <gdk/gdkx.h>
#include <gtest/gtest.h>

// Opens dialogs, notices and menus, mostly over a parent window, and checks what a person sees and
// what the calling code gets back. The fixture shows the parent before each test; a test that
// wants to see what goes with it ends it early through close_parent(). Where a call waits for an
// answer in a main loop of its own, an idle or timeout source has to be planted before the call to
// give that answer. Such callbacks capture nothing, so static variables carry their results to the
// test.
class Dialogs : public testing::Test {
protected:
    Dialogs()
    {
        gtk_init(nullptr, nullptr);
        parent = GTK_WINDOW(gtk_window_new(GTK_WINDOW_TOPLEVEL));
        gtk_widget_show(GTK_WIDGET(parent));
    }
    ~Dialogs() override
    {
        // Null if the test has closed the parent itself.
        if (parent)
            close_parent();
        run_until_quiet();
    }
    // Clears the member before the destruction starts, so neither a handler that runs meanwhile
    // nor the destructor finds a window that is going away.
    void close_parent() { gtk_widget_destroy(GTK_WIDGET(std::exchange(parent, nullptr))); }

    GtkWindow *parent;
};

// What is written on all labels in a widget.
static std::string text_of(GtkWidget *widget)
{
    if (GTK_IS_LABEL(widget))
        return gtk_label_get_text(GTK_LABEL(widget));
    std::string text;
    // gtk_container_forall also visits internal children, which gtk_container_get_children leaves
    // out. Texts are joined in the order of the visit, with nothing between them.
    if (GTK_IS_CONTAINER(widget))
        gtk_container_forall(
            GTK_CONTAINER(widget),
            [](GtkWidget *child, gpointer text) { *static_cast<std::string *>(text) += text_of(child); }, &text);
    return text;
}

TEST_F(Dialogs, MessagesShowTextsFromOutsideAsTheyAre)
{
    // The texts hold what would matter if they were taken for markup or for a format: an
    // ampersand, a tag and a percent sign.
    GtkWidget *dialog =
        quadrel_message_dialog_new(parent, GtkDialogFlags(0), GTK_MESSAGE_WARNING, "Save 'R&D'?", "100% <b>");
    EXPECT_EQ(text_of(gtk_dialog_get_content_area(GTK_DIALOG(dialog))), "Save 'R&D'?\n\n100% <b>");
    gtk_widget_destroy(dialog);
}

TEST_F(Dialogs, RunsUntilAnAnswerIsGiven)
{
    GtkWidget *dialog = gtk_dialog_new();
    static int left;
    // The idle function counts down: it sends the responses 1 and 0, which must not end the run,
    // and closes the dialog the third time, when it leaves -1 and removes itself.
    left = 2;
    g_idle_add(
        [](gpointer dialog) -> gboolean {
            if (left-- == 0)
                g_signal_emit_by_name(dialog, "close"); // Escape
            else
                gtk_dialog_response(GTK_DIALOG(dialog), left); // such as a button that shows more
            return left >= 0;
        },
        dialog);
    // Closing counts as Cancel, whatever responses came before.
    EXPECT_EQ(quadrel_dialog_run(parent, GTK_DIALOG(dialog)), GTK_RESPONSE_CANCEL);
    EXPECT_EQ(left, -1);
}

TEST_F(Dialogs, ThereIsOneOfAKindForEachWindow)
{
    // A dialog is found by its parent and its key together, so the same parent has nothing under
    // "fill" while "sort" is open.
    EXPECT_FALSE(quadrel_dialog_raise_if_exists(parent, "sort"));
    GtkWidget *first = gtk_dialog_new();
    quadrel_keyed_dialog(parent, GTK_WINDOW(first), "sort");
    gtk_widget_show(first);
    EXPECT_EQ(quadrel_dialog_raise_if_exists(parent, "sort"), GTK_WINDOW(first));
    EXPECT_FALSE(quadrel_dialog_raise_if_exists(parent, "fill"));
    // Closing the dialog frees its key, so that another window can take it.
    g_signal_emit_by_name(first, "close");
    EXPECT_FALSE(quadrel_dialog_raise_if_exists(parent, "sort"));

    // A plain window can have a key too, not just a dialog.
    GtkWidget *second = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    quadrel_keyed_dialog(parent, GTK_WINDOW(second), "sort");
    // Turns false when the window is gone, which a plain pointer couldn't tell.
    const Weak ended(second);
    close_parent();
    EXPECT_FALSE(ended);
}

// They come to the front when they are clicked, and can't be used.
TEST_F(Dialogs, AQuestionStaysAboveTheWindowsThatItBlocks)
{
    // One window belongs to the same parent as the question, the other has nothing to do with it;
    // both have to stay behind.
    GtkWidget *tool = gtk_dialog_new(), *other_parent = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    quadrel_non_modal_dialog(parent, GTK_WINDOW(tool));
    for (GtkWidget *blocked : {tool, other_parent}) {
        gtk_widget_show(blocked);
        run_until_quiet();
        static GtkWidget *clicked;
        static bool came_back;
        clicked = blocked;
        GtkWidget *question = gtk_dialog_new();
        // Runs inside quadrel_dialog_run below, which doesn't return before the question is
        // answered.
        g_timeout_add(
            100,
            [](gpointer question) -> gboolean {
                gtk_window_present(GTK_WINDOW(clicked));
                // The blocked window has to become active first. Otherwise the question, still
                // active from before, would pass the next check without having come back.
                run_until([] { return gtk_window_is_active(GTK_WINDOW(clicked)); });
                came_back = run_until([&] { return gtk_window_is_active(GTK_WINDOW(question)); });
                // Answers whether the question came back or not, so a failure ends the test
                // instead of leaving it waiting.
                gtk_dialog_response(GTK_DIALOG(question), GTK_RESPONSE_OK);
                return false;
            },
            question);
        quadrel_dialog_run(parent, GTK_DIALOG(question));
        EXPECT_TRUE(came_back);
        gtk_widget_destroy(blocked);
    }
}

TEST_F(Dialogs, ANoticeLetsGoOfItsSlot)
{
    GtkWidget *slot = nullptr;
    quadrel_notice_nonmodal(parent, &slot, GTK_MESSAGE_ERROR, "one");
    const Weak first(slot);
    // The slot has room for one notice, so a new one destroys the one before and takes its place.
    quadrel_notice_nonmodal(parent, &slot, GTK_MESSAGE_ERROR, "two");
    EXPECT_FALSE(first);
    gtk_dialog_response(GTK_DIALOG(slot), GTK_RESPONSE_OK);
    EXPECT_EQ(slot, nullptr);

    // The dialog's record, with the slot in it, is given back when the dialog is destroyed: before the notice is.
    auto *record = new GtkWidget *(nullptr);
    // Connected before the notice exists, so the record is freed ahead of handlers that are added
    // to the same signal later. From then on nothing may write through the slot, not even to clear
    // it.
    g_signal_connect_swapped(parent, "destroy", G_CALLBACK(+[](GtkWidget **record) { delete record; }), record);
    quadrel_notice_nonmodal(parent, record, GTK_MESSAGE_ERROR, "three");
    // Has to be taken now, as the record can't be read after the parent is closed.
    const Weak last(*record);
    close_parent();
    EXPECT_FALSE(last);
}

TEST_F(Dialogs, AHelpButtonSaysThatThereIsNoViewer)
{
    GtkWidget *button = gtk_button_new();
    gtk_container_add(GTK_CONTAINER(parent), button);
    quadrel_init_help_button(button, "sect-data-entry");
    static std::string said;
    // Looks every 20 milliseconds until the message is there. It has to be planted before the
    // click, which doesn't come back until the message is answered.
    g_timeout_add(
        20,
        [](gpointer) -> gboolean {
            GtkDialog *message = modal_dialog();
            if (message) {
                // Read before the response, which may take the message and its labels away.
                said = text_of(gtk_dialog_get_content_area(message));
                gtk_dialog_response(message, GTK_RESPONSE_OK);
            }
            return message ? G_SOURCE_REMOVE : G_SOURCE_CONTINUE;
        },
        nullptr);
    // A copy, because the pointer from g_getenv may not survive the g_setenv that follows.
    const std::string path = g_getenv("PATH");
    // With this path no program is found by name, so the viewer can't start even where one is
    // installed.
    g_setenv("PATH", "/nowhere", true);
    g_signal_emit_by_name(button, "clicked");
    g_setenv("PATH", path.c_str(), true);
    // A position of 0 means that the message begins with these words; what follows may differ.
    EXPECT_EQ(said.find("The help viewer can't be opened"), 0u) << said;
}

TEST_F(Dialogs, ErrorsAreIndentedByDepth)
{
    auto error = error_info_new_str("12");
    // Wraps the innermost error, "12", eleven times from the inside out. The outermost one gets no
    // text and still has a line of its own, which makes twelve lines.
    for (int depth = 11; depth > 0; --depth)
        error = error_info_new_str_with_details(depth > 1 ? std::to_string(depth).c_str() : nullptr, std::move(error));
    GtkWidget *dialog = quadrel_error_info_dialog_new(error.get());
    static GtkWidget *view;
    // Takes itself as an argument, because a lambda can't call itself by name. The loop frees each
    // link of the list as it goes on.
    const auto find = [](auto find, GtkWidget *widget) -> void {
        if (GTK_IS_TEXT_VIEW(widget))
            view = widget;
        else if (GTK_IS_CONTAINER(widget))
            for (GList *all = gtk_container_get_children(GTK_CONTAINER(widget)); all;
                 all = g_list_delete_link(all, all))
                find(find, GTK_WIDGET(all->data));
    };
    find(find, dialog);
    std::string lines;
    GtkTextIter at;
    gtk_text_buffer_get_start_iter(gtk_text_view_get_buffer(GTK_TEXT_VIEW(view)), &at);
    for (; !gtk_text_iter_is_end(&at); gtk_text_iter_forward_line(&at)) {
        // The first tag at the start of a line carries its margin and weight, so each line has to
        // be tagged from its first character.
        const Owned<GSList, g_slist_free> tags(gtk_text_iter_get_tags(&at));
        int margin, weight;
        g_object_get(tags->data, "left-margin", &margin, "weight", &weight, nullptr);
        lines += std::to_string(margin) + (weight == PANGO_WEIGHT_BOLD ? "b " : " ");
    }
    // Each level adds 12 to the margin up to 96, which the ninth line reaches with 8 * 12; deeper
    // ones stay there. The first two levels are bold.
    EXPECT_EQ(lines, "0b 12b 24 36 48 60 72 84 96 96 96 96 ");
    gtk_widget_destroy(dialog);
}

TEST_F(Dialogs, LayoutsComeWithButtonsAndKeys)
{
    const ScratchFolder folder;
    // Two of the buttons have an id and no label, and the label before the entry doesn't say which
    // widget it belongs to. Loading the layout has to add both.
    const std::string path = folder.write(
        "sort.ui",
        R"(<interface><object class="GtkDialog" id="sort"><child internal-child="vbox"><object class="GtkBox">
        <child><object class="GtkGrid"><child><object class="GtkLabel" id="label"><property name="label">_By:</property></object></child>
        <child><object class="GtkEntry" id="by"/><packing><property name="left_attach">1</property></packing></child></object></child>
        <child internal-child="action_area"><object class="GtkButtonBox">
        <child><object class="GtkButton" id="helpbutton"/></child><child><object class="GtkButton" id="cancel_button"/></child>
        <child><object class="GtkButton" id="ok"><property name="label">_Sort</property></object></child>
        </object></child></object></child></object></interface>)");
    const auto layout = qdl_glade_xml_new(nullptr, path.c_str(), nullptr, nullptr);
    ASSERT_TRUE(layout);
    const auto widget = [&](const char *id) { return layout_widget(layout.get(), id); };
    GtkWidget *ok = widget("ok");
    // The words for Help and Cancel come from the ids, while "_Sort" keeps its own label;
    // gtk_label_get_text leaves out the underscore.
    EXPECT_EQ(text_of(widget("helpbutton")) + text_of(widget("cancel_button")) + text_of(ok), "HelpCancelSort");
    // The entry stands beside the label in the grid, so the label's key has to lead there.
    EXPECT_EQ(gtk_label_get_mnemonic_widget(GTK_LABEL(widget("label"))), widget("by"));

    static int sorted;
    sorted = 0;
    g_signal_connect(ok, "clicked", G_CALLBACK(+[] { ++sorted; }), nullptr);
    gtk_widget_show_all(widget("sort"));
    run_until_quiet();
    // Enter in a field has to press the OK button, though nothing in the layout makes it the
    // default.
    g_signal_emit_by_name(widget("by"), "activate"); // Enter
    for (int i = 0; i < 1000 && !sorted; ++i)        // GTK shows the button pressed for a moment
        run_until_quiet();
    EXPECT_EQ(sorted, 1);
    gtk_widget_destroy(widget("sort"));
}

TEST_F(Dialogs, AMenuLivesUntilItsChoiceIsDone)
{
    static std::string chosen;
    static GtkWidget *menu;
    chosen.clear();
    // Three of the four rows become items. "elsewhere" has a 2 where the call passes 1, so it is
    // left out; the empty name still takes a place, and "_Paste" can't be chosen because of the 1
    // in its fourth field.
    const std::vector<PopupMenuElement> rows = {{"Cu_t", "gtk-cut", 0, 0, 1},
                                                {"elsewhere", nullptr, 2, 0, 2},
                                                {"", nullptr, 0, 0, 0},
                                                {"_Paste", nullptr, 3, 1, 3}};
    GdkEvent *event = gdk_event_new(GDK_BUTTON_PRESS);
    event->button.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(GTK_WIDGET(parent))));
    gdk_event_set_device(event, gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
    quadrel_create_popup_menu(
        rows,
        [](const PopupMenuElement &row) {
            chosen += row.name;
            return false;
        },
        1, 1, event);
    // The menu stays open without the event, which is needed just for the call.
    gdk_event_free(event);
    const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
    // GTK puts a menu into a toplevel window of its own, so it is found as the child of one of
    // them.
    for (const GList *link = windows.get(); link; link = link->next)
        if (GtkWidget *child = gtk_bin_get_child(GTK_BIN(link->data)); GTK_IS_MENU(child))
            menu = child;
    ASSERT_TRUE(menu);
    const Weak alive(menu);
    const Owned<GList, g_list_free> items(gtk_container_get_children(GTK_CONTAINER(menu)));
    ASSERT_EQ(g_list_length(items.get()), 3u);
    EXPECT_FALSE(gtk_widget_get_sensitive(GTK_WIDGET(g_list_nth_data(items.get(), 2))));
    gtk_menu_shell_activate_item(GTK_MENU_SHELL(menu), GTK_WIDGET(items->data), true);
    EXPECT_EQ(chosen, "Cu_t");
    // The menu has to outlast the handler of its own item, so it goes later, from the main loop.
    run_until_quiet();
    EXPECT_FALSE(alive);
}

TEST(RecentFiles, HaveLabelsWithKeys)
{
    // Both files are called accounts, so their labels need the folder as well, with the home
    // folder shortened to ~.
    const std::string last = "file:///2025/accounts.quadrel",
                      present = *ov_filename_to_uri(g_get_home_dir()) + "/2026/accounts.quadrel";
    const auto label = [&](const char *uri, int number) {
        return history_item_label(uri, number, {uri, last, present});
    };
    // One underscore marks the key, so one in the file's name has to be doubled to be seen.
    EXPECT_EQ(label("file:///tmp/my_book.quadrel", 3), "_3 my__book");
    // Ten takes its 0 as the key, since 1 belongs to the first file; from there on the numbers
    // have no key.
    EXPECT_EQ(label("file:///tmp/my_book.quadrel", 10), "1_0 my__book");
    // Here the ending is the whole name, and cutting it off would leave nothing.
    EXPECT_EQ(label("file:///tmp/.quadrel", 12), "12 .quadrel");
    EXPECT_EQ(label(last.c_str(), 1) + label(present.c_str(), 2), "_1 accounts (/2025)_2 accounts (~/2026)");
    const char *longest = "file:///%C3%9Cbersicht%20of%20all_payments%20and%20debts%20until%20December%202026.quadrel";
    // The name is decoded first and then cut from 55 characters to 40: 24 from the start, the dots
    // as one, and 15 from the end. Characters are counted rather than bytes, and the underscore
    // before it is doubled.
    EXPECT_EQ(label(longest, 1), "_1 Übersicht of all__payment…l December 2026");
}

TEST_F(Dialogs, KeepTheirButtonsAndTabsOnALowScreen)
{
    GtkWidget *dialog = gtk_dialog_new();
    quadrel_dialog_add_button(GTK_DIALOG(dialog), "Answer", nullptr, GTK_RESPONSE_OK);
    GtkWidget *tall = gtk_label_new("Contents");
    gtk_widget_set_size_request(tall, 100, 20000);
    GtkWidget *book = gtk_notebook_new(), *page = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 0);
    gtk_container_add(GTK_CONTAINER(page), tall);
    GtkWidget *field = gtk_entry_new();
    gtk_container_add(GTK_CONTAINER(page), field);
    gtk_container_add(GTK_CONTAINER(book), page);
    GtkWidget *box = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0); // as GTK has it around the pages of its own dialogs
    gtk_container_add(GTK_CONTAINER(box), book);
    gtk_container_add(GTK_CONTAINER(gtk_dialog_get_content_area(GTK_DIALOG(dialog))), box);
    // Shows the contents but not the window, as the dialog has to be fitted before it appears.
    gtk_widget_show_all(gtk_bin_get_child(GTK_BIN(dialog)));
    gtk_widget_grab_focus(field);
    dialog_fit_screen(GTK_WINDOW(dialog));
    // Fitting moves widgets into other containers, and GTK drops the focus of a widget that is
    // taken out of its parent, so it has to be put back.
    EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(dialog)), field);
    gtk_widget_show(dialog);
    GdkRectangle screen;
    gdk_monitor_get_geometry(gdk_display_get_monitor(gdk_display_get_default(), 0), &screen);
    int height;
    gtk_window_get_size(GTK_WINDOW(dialog), nullptr, &height);
    EXPECT_LT(height, screen.height);
    EXPECT_TRUE(gtk_widget_is_ancestor(tall, dialog));
    run_until_quiet();
    // Scrolls the page down by 500. If the notebook as a whole were scrolled, its tabs would now
    // lie above the upper edge, at a negative y.
    gtk_adjustment_set_value(gtk_scrolled_window_get_vadjustment(
                                 GTK_SCROLLED_WINDOW(gtk_widget_get_ancestor(tall, GTK_TYPE_SCROLLED_WINDOW))),
                             500);
    int tabs;
    gtk_widget_translate_coordinates(book, dialog, 0, 0, nullptr, &tabs);
    EXPECT_GE(tabs, 0);
    // The page keeps its own box, with its children still side by side.
    EXPECT_EQ(gtk_orientable_get_orientation(GTK_ORIENTABLE(gtk_widget_get_parent(tall))), GTK_ORIENTATION_HORIZONTAL);
    gtk_widget_destroy(dialog);
}

TEST_F(Dialogs, TabGoesOnFromTheFirstFieldAlsoOnALowScreen)
{
    GtkWidget *dialog = gtk_dialog_new(), *area = gtk_dialog_get_content_area(GTK_DIALOG(dialog));
    GtkWidget *fields[3];
    for (GtkWidget *&field : fields) {
        field = gtk_entry_new();
        gtk_container_add(GTK_CONTAINER(area), field);
    }
    // Makes the contents too high for a screen, so that they have to be scrolled.
    gtk_widget_set_size_request(fields[2], 100, 20000);
    gtk_widget_show_all(area);
    gtk_widget_grab_focus(fields[1]);
    dialog_fit_screen(GTK_WINDOW(dialog));
    gtk_widget_show(dialog);
    run_until_quiet();
    // Tab has to lead from the second field to the third. If the contents' new containers had lost
    // their place, it would start again at the first.
    gtk_widget_child_focus(dialog, GTK_DIR_TAB_FORWARD);
    EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(dialog)), fields[2]);
    gtk_widget_destroy(dialog);
}

TEST_F(Dialogs, TheWheelChangesNumbersOnlyWhereNothingScrolls)
{
    for (const bool scrolls : {false, true}) {
        GtkWidget *dialog = gtk_dialog_new(), *area = gtk_dialog_get_content_area(GTK_DIALOG(dialog));
        GtkWidget *number = gtk_spin_button_new_with_range(0, 10, 1), *below = gtk_label_new("More");
        // The height of the label decides whether the contents need scrolling.
        gtk_widget_set_size_request(below, 100, scrolls ? 20000 : 20);
        gtk_container_add(GTK_CONTAINER(area), number);
        gtk_container_add(GTK_CONTAINER(area), below);
        gtk_widget_show_all(area);
        dialog_fit_screen(GTK_WINDOW(dialog));
        gtk_widget_show(dialog);
        run_until_quiet();
        const Owned<GdkEvent, gdk_event_free> event(gdk_event_new(GDK_SCROLL));
        event->scroll.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(number)));
        event->scroll.direction = GDK_SCROLL_UP;
        gtk_widget_event(number, event.get());
        // The number starts at 0, its lowest value. One step up makes it 1, unless the contents
        // scroll: then the wheel is meant for them and the number stays.
        EXPECT_EQ(gtk_spin_button_get_value(GTK_SPIN_BUTTON(number)), scrolls ? 0 : 1);
        gtk_widget_destroy(dialog);
    }
}

// Which may have something to put back.
TEST_F(Dialogs, EscapeDoesWhatCancelDoes)
{
    GtkWidget *dialog = gtk_dialog_new();
    GtkWidget *cancel = quadrel_dialog_add_button(GTK_DIALOG(dialog), "Cancel", nullptr, GTK_RESPONSE_CANCEL);
    // The name that GtkBuilder would give the button from its id in a layout.
    gtk_buildable_set_name(GTK_BUILDABLE(cancel), "cancel_button");
    int cancelled = 0;
    g_signal_connect(cancel, "clicked", G_CALLBACK(+[](GtkWidget *, int *cancelled) { ++*cancelled; }), &cancelled);
    quadrel_non_modal_dialog(parent, GTK_WINDOW(dialog));
    g_signal_emit_by_name(dialog, "close");
    // Exactly once: the click must not lead to another one by closing the dialog.
    EXPECT_EQ(cancelled, 1);
    gtk_widget_destroy(dialog);
}

// Such as what a file says about wrong input.
TEST_F(Dialogs, EndlessMessagesLeaveTheButtonsOnTheScreen)
{
    std::string text;
    for (int i = 0; i < 2000; ++i)
        text += "word ";
    GtkWidget *dialog = quadrel_message_dialog_new(parent, GtkDialogFlags(0), GTK_MESSAGE_INFO, nullptr, text.c_str());
    quadrel_dialog_add_button(GTK_DIALOG(dialog), "Answer", nullptr, GTK_RESPONSE_OK);
    quadrel_set_transient(parent, GTK_WINDOW(dialog));
    gtk_widget_show(dialog);
    run_until_quiet();
    GdkRectangle screen;
    gdk_monitor_get_geometry(gdk_display_get_monitor(gdk_display_get_default(), 0), &screen);
    int height;
    gtk_window_get_size(GTK_WINDOW(dialog), nullptr, &height);
    // The dialog may fill the screen to the last pixel, but it must not go beyond.
    EXPECT_LE(height, screen.height); // there are no frames here
    gtk_widget_destroy(dialog);
}

TEST_F(Dialogs, LongMessagesAreWide)
{
    const std::string text =
        std::string(OwnedText(g_strnfill(80, 'x')).get()) + " and what else there is to say about it, which is much";
    GtkWidget *dialog = quadrel_message_dialog_new(parent, GtkDialogFlags(0), GTK_MESSAGE_INFO, nullptr, text.c_str());
    quadrel_set_transient(parent, GTK_WINDOW(dialog));
    gtk_widget_show(dialog);
    int width;
    gtk_window_get_size(GTK_WINDOW(dialog), &width, nullptr);
    EXPECT_GT(width, 200);
    gtk_widget_destroy(dialog);
}

TEST_F(Dialogs, FollowTheSizeOfTheLetters)
{
    GtkSettings *settings = gtk_settings_get_default();
    // The settings are shared by the whole process, so the font is reset at the end of the test.
    g_object_set(settings, "gtk-font-name", "Sans 24", nullptr);
    GtkWidget *dialog = gtk_dialog_new(), *area = gtk_dialog_get_content_area(GTK_DIALOG(dialog));
    GtkWidget *heading = gtk_label_new("Range"), *text = gtk_label_new("Range");
    // The class by which a style can tell the heading from the text below it.
    gtk_style_context_add_class(gtk_widget_get_style_context(heading), "heading");
    GtkWidget *list = gtk_tree_view_new(), *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    for (const char *title : {"Current Name", "New Name"})
        gtk_tree_view_append_column(GTK_TREE_VIEW(list), gtk_tree_view_column_new_with_attributes(
                                                             title, gtk_cell_renderer_text_new(), nullptr));
    gtk_container_add(GTK_CONTAINER(scrolled), list);
    for (GtkWidget *part : {heading, text, scrolled})
        gtk_container_add(GTK_CONTAINER(area), part);
    gtk_widget_show_all(area);
    dialog_dress(dialog);
    quadrel_non_modal_dialog(parent, GTK_WINDOW(dialog));
    gtk_widget_show(dialog);
    run_until_quiet();
    const auto height = [](GtkWidget *label) {
        int height;
        // Asks for the natural height; the smallest one isn't needed.
        gtk_widget_get_preferred_height(label, nullptr, &height);
        return height;
    };
    // A heading whose size was fixed would stay behind when the letters grow.
    EXPECT_EQ(height(heading), height(text));
    EXPECT_GE(gtk_widget_get_allocated_width(scrolled), 300); // both titles
    gtk_widget_destroy(dialog);
    gtk_settings_reset_property(settings, "gtk-font-name");
}

TEST_F(Dialogs, MakeRoomForAllTheirButtons)
{
    const int screen = monitor_of(GTK_WIDGET(parent)).width;
    // In tenths of the screen, the widest button takes 4 and the other three 1 each. That makes 7,
    // which fits in a row if the buttons keep their own widths; at equal widths they would need
    // 16. With 8 for the widest it is 11, so they have to stand in a column.
    for (const auto &[widest, orientation] :
         {std::pair{screen * 2 / 5, GTK_ORIENTATION_HORIZONTAL}, {screen * 4 / 5, GTK_ORIENTATION_VERTICAL}}) {
        GtkWidget *dialog = gtk_dialog_new();
        for (const char *label : {"Help", "Apply", "Cancel"})
            gtk_widget_set_size_request(gtk_dialog_add_button(GTK_DIALOG(dialog), label, 1), screen / 10, -1);
        gtk_widget_set_size_request(gtk_dialog_add_button(GTK_DIALOG(dialog), "OK", 1), widest, -1);
        quadrel_non_modal_dialog(parent, GTK_WINDOW(dialog));
        gtk_widget_show(dialog);
        int width;
        gtk_window_get_size(GTK_WINDOW(dialog), &width, nullptr);
        EXPECT_LE(width, screen);
        GtkWidget *buttons = gtk_dialog_get_action_area(GTK_DIALOG(dialog));
        EXPECT_EQ(gtk_orientable_get_orientation(GTK_ORIENTABLE(buttons)), orientation);
        gtk_widget_destroy(dialog);
    }
}

TEST_F(Dialogs, ThatAreWiderThanTheScreenBeginAtTheirStart)
{
    // With 200 the field begins on the screen, and the dialog has to show its start although the
    // field reaches beyond the edge. With 5000 the field begins outside, so the contents have to
    // move to it.
    for (const int before : {200, 5000}) { // the field with the keyboard
        GtkWidget *dialog = gtk_dialog_new(), *line = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 0);
        GtkWidget *label = gtk_label_new("Column or row:"), *field = gtk_entry_new();
        gtk_widget_set_size_request(label, before, -1);
        gtk_widget_set_size_request(field, 3000, -1);
        gtk_container_add(GTK_CONTAINER(line), label);
        gtk_container_add(GTK_CONTAINER(line), field);
        gtk_container_add(GTK_CONTAINER(gtk_dialog_get_content_area(GTK_DIALOG(dialog))), line);
        gtk_widget_show_all(line);
        quadrel_non_modal_dialog(parent, GTK_WINDOW(dialog));
        gtk_widget_show(dialog);
        gtk_widget_grab_focus(field);
        run_until_quiet();
        int x, width;
        gtk_widget_translate_coordinates(field, dialog, 0, 0, &x, nullptr);
        gtk_window_get_size(GTK_WINDOW(dialog), &width, nullptr);
        EXPECT_LT(x, width) << before;
        gtk_widget_translate_coordinates(label, dialog, 0, 0, &x, nullptr);
        // Label and field can't both be in view in the second round: the label's start then lies
        // to the left of the window, at a negative x.
        EXPECT_EQ(x >= 0, before == 200) << x;
        gtk_widget_destroy(dialog);
    }
}

// Nothing else does it here, as there is no window manager; and where there is one, keys are lost until it has.
TEST_F(Dialogs, GiveTheKeyboardToTheWindowBehindThem)
{
    GtkWidget *dialog = gtk_dialog_new();
    quadrel_non_modal_dialog(parent, GTK_WINDOW(dialog));
    gtk_widget_show(dialog);
    run_until_quiet();
    Display *display = GDK_DISPLAY_XDISPLAY(gtk_widget_get_display(dialog));
    // Sets the focus through X itself, since no window manager would do it. XSync waits until the
    // server has carried it out, and the loop then lets GTK hear of it.
    XSetInputFocus(display, GDK_WINDOW_XID(gtk_widget_get_window(dialog)), RevertToParent, CurrentTime);
    XSync(display, false);
    run_until_quiet();
    // Without the focus in the dialog, the check at the end would say nothing about handing it on.
    ASSERT_TRUE(gtk_window_has_toplevel_focus(GTK_WINDOW(dialog)));
    gtk_widget_destroy(dialog);
    Window focus;
    int revert;
    // Asks the server and not GTK, and does so before the main loop runs again: the destruction
    // itself has to have passed the focus on.
    XGetInputFocus(display, &focus, &revert);
    EXPECT_EQ(focus, GDK_WINDOW_XID(gtk_widget_get_window(GTK_WIDGET(parent))));
}
