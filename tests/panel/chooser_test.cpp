/*
 * Works the launcher chooser as a person would, on the scratch folder and display of
 * test_desktop(). ChooserTest lays out program descriptions and a system-wide list, then opens the
 * dialog; press() picks a row and clicks a button, and MessageReader answers the message boxes
 * that come of it. The tests read message.text right after press() returns, so a box has to run
 * the main loop itself while the click is handled. The last test looks up icons without the
 * dialog.
 */
#include "panel/setup/chooser.h"
#include "tests/panel/desktop.h"

#include <gtest/gtest.h>

// Looks at the widget itself, then depth first through its children; the first match wins, and
// null means there is none.
static GtkWidget *find(GtkWidget *widget, const char *name)
{
    if (strcmp(gtk_widget_get_name(widget), name) == 0)
        return widget;
    GtkWidget *found = nullptr;
    if (GTK_IS_CONTAINER(widget)) {
        GList *children = gtk_container_get_children(GTK_CONTAINER(widget));
        for (GList *child = children; child && !found; child = child->next)
            found = find(static_cast<GtkWidget *>(child->data), name);
        g_list_free(children);
    }
    return found;
}

namespace
{
// Closes the next message box and keeps what it said.
struct MessageReader {
    std::string text;
    guint timer = g_timeout_add(
        10,
        [](void *data) -> gboolean {
            GList *windows = gtk_window_list_toplevels();
            for (GList *window = windows; window; window = window->next)
                if (GTK_IS_MESSAGE_DIALOG(window->data)) {
                    char *text;
                    g_object_get(window->data, "text", &text, nullptr);
                    static_cast<MessageReader *>(data)->text = text;
                    g_free(text);
                    gtk_dialog_response(GTK_DIALOG(window->data), GTK_RESPONSE_OK);
                }
            g_list_free(windows);
            // Keeps going, since a test may meet several boxes; text then holds the words of the
            // last one.
            return G_SOURCE_CONTINUE;
        },
        this);

    // The timer holds this, so it mustn't outlive the reader.
    ~MessageReader() { g_source_remove(timer); }
};

class ChooserTest : public testing::Test {
protected:
    ChooserTest()
    {
        TestDesktop &d = test_desktop();
        for (const char *name : {"a", "b", "c", "d", "e", "f", "g"})
            d.files.write(std::string("usr/share/applications/") + name + ".desktop",
                          std::string("[Desktop Entry]\nType=Application\nName=Program ") + name + "\n");
        d.files.write("usr/share/applications/link.desktop", "[Desktop Entry]\nType=Link\nName=Link\n");
        d.files.write("usr/share/tvl/overrides/b.desktop", "[Desktop Entry]\nType=Application\nName=Better\n");
        d.files.write("etc/tvl/button-box.apps", "b\ngone\na");
        // Found before the real killall, as TestDesktop puts bin/ first in PATH; it only notes its
        // arguments.
        d.files.write_script("bin/killall", "echo $* >>" + (d.files / "signals"));
        // The desktop outlives each test, so what an earlier one saved has to go before the dialog
        // reads its list.
        std::filesystem::remove_all(d.files / "home/.tvl");
        std::filesystem::remove(d.files / "signals");
        dialog = launcher_chooser_new();
        // Sets dialog to null once it is destroyed, which the tests check and the destructor
        // relies on.
        g_signal_connect(dialog, "destroy", G_CALLBACK(gtk_widget_destroyed), &dialog);
        gtk_widget_show_all(dialog);
    }
    ~ChooserTest() override
    {
        if (dialog)
            gtk_widget_destroy(dialog);
    }

    // Selects a program in one of the lists and presses the button below it.
    void press(const char *list_name, const char *entry, const char *button)
    {
        auto *list = GTK_TREE_VIEW(find(dialog, list_name));
        GtkTreeModel *model = gtk_tree_view_get_model(list);
        GtkTreeIter row;
        for (bool more = gtk_tree_model_get_iter_first(model, &row); more;
             more = gtk_tree_model_iter_next(model, &row)) {
            char *name;
            // Column 0 holds the name of the description file without its ending, not its Name
            // line: "a", not "Program a".
            gtk_tree_model_get(model, &row, 0, &name, -1);
            if (strcmp(name, entry) == 0)
                gtk_tree_selection_select_iter(gtk_tree_view_get_selection(list), &row);
            g_free(name);
        }
        gtk_button_clicked(GTK_BUTTON(find(dialog, button)));
    }

    GtkWidget *dialog;
    MessageReader message;
};
} // namespace

// The dialog starts with b and a, as "gone" has no description. Four more make six, so g is
// refused until a is removed.
TEST_F(ChooserTest, WritesTheChosenProgramsAndTellsThePanel)
{
    TestDesktop &d = test_desktop();
    std::filesystem::create_directory(d.files / "home/.tvl");
    // The dialog was opened before this list existed, so its "a" doesn't count. Saving has to
    // write through the link rather than replace it.
    d.files.write("home/kept elsewhere", "a\n");
    std::filesystem::create_symlink(d.files / "home/kept elsewhere", d.files / "home/.tvl/button-box.apps");
    press("available", "a", "add");
    EXPECT_EQ(message.text, "This application is already selected");
    for (const char *name : {"c", "d", "e", "f"})
        press("available", name, "add");
    press("available", "g", "add");
    EXPECT_EQ(message.text, "No more than six buttons may be defined");
    press("selected", "a", "remove");
    press("available", "g", "add");

    gtk_dialog_response(GTK_DIALOG(dialog), GTK_RESPONSE_OK);
    EXPECT_EQ(d.files.read("home/kept elsewhere"), "b\nc\nd\ne\nf\ng\n");
    EXPECT_EQ(d.files.read("signals"), "-HUP padrow\n");
    EXPECT_FALSE(dialog);
}

TEST_F(ChooserTest, StaysWhenTheListCantBeWritten)
{
    gtk_dialog_response(GTK_DIALOG(dialog), GTK_RESPONSE_OK); // there is no folder for it
    EXPECT_NE(message.text.find("could not be saved"), std::string::npos) << message.text;
    EXPECT_NE(message.text.find("home/.tvl. Create it"), std::string::npos) << message.text;
    EXPECT_TRUE(dialog);
    EXPECT_FALSE(std::filesystem::exists(test_desktop().files / "signals"));

    gtk_dialog_response(GTK_DIALOG(dialog), GTK_RESPONSE_CANCEL);
    EXPECT_FALSE(dialog);
}

TEST(Icons, AreFoundInTheirOrder)
{
    TestDesktop &d = test_desktop();
    const std::string root = d.files.path;
    EXPECT_EQ(tvl_icon_file("foo"), std::nullopt);
    // Written from the last place searched to the first, so each new file hides those before it.
    for (const char *file : {"/usr/share/icons/foo.png", "/usr/share/icons/foo", "/usr/share/pixmaps/foo.png",
                             "/usr/share/pixmaps/foo", "/usr/share/tvl/overrides/foo"}) {
        d.files.write(file + 1, "a picture");
        EXPECT_EQ(tvl_icon_file("foo"), root + file);
    }
    // A full path is taken as it is, although the overrides have a foo too.
    EXPECT_EQ(tvl_icon_file((root + "/usr/share/icons/foo").c_str()), root + "/usr/share/icons/foo");
}
