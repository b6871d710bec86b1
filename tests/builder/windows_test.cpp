// The builder as a person meets it: the tests press buttons by their labels or tips, answer dialogs, and look at lists,
// messages and the text that would be saved.

#include "base/own.h"
#include "base/toolkit_start.h"
#include "builder/desc_file.h"
#include "builder/dialogs.h"
#include "builder/main_window.h"
#include "support/main_loop.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// Some versions of GTK forget a name of every folder that a chooser shows, and only whole stacks tell that it was GTK.
// They take their time; the other tests do without.
extern "C" const char *__asan_default_options()
{
    // The sanitizer's runtime looks this function up by name, which is why it has C linkage; in a
    // build without the sanitizer nothing calls it.
    return "fast_unwind_on_malloc=0";
}

// What stands in a window

static void collect(GtkWidget *widget, std::vector<GtkWidget *> &all)
{
    // The widget comes before its children, and this order gives part() its numbers.
    all.push_back(widget);
    // The plus turns the lambda into a plain function pointer, as GTK's callback cannot carry
    // captures; the vector travels as the user data instead.
    const auto visit =
        +[](GtkWidget *child, void *all) { collect(child, *static_cast<std::vector<GtkWidget *> *>(all)); };
    // Menus pop up in windows of their own and are not children of the item or button that opens
    // them, so the walk has to step into them here.
    if (GTK_IS_MENU_ITEM(widget) && gtk_menu_item_get_submenu(GTK_MENU_ITEM(widget)))
        collect(gtk_menu_item_get_submenu(GTK_MENU_ITEM(widget)), all);
    if (GTK_IS_MENU_BUTTON(widget))
        collect(GTK_WIDGET(gtk_menu_button_get_popup(GTK_MENU_BUTTON(widget))), all);
    // Unlike gtk_container_foreach, this also visits the internal children that a composite widget
    // keeps to itself.
    if (GTK_IS_CONTAINER(widget))
        gtk_container_forall(GTK_CONTAINER(widget), visit, &all);
}

// The widget of a type, counted from the window's start.
static GtkWidget *part(GtkWidget *window, GType type, size_t number = 0)
{
    std::vector<GtkWidget *> all;
    collect(window, all);
    // The number goes down only at widgets of the right type, because && skips the second half for
    // the others. With number 1 the first tree view brings it to 0 and the second one is returned.
    for (GtkWidget *widget : all)
        if (G_TYPE_CHECK_INSTANCE_TYPE(widget, type) && number-- == 0)
            return widget;
    // Marks the test as failed but does not end it, so the caller goes on with a null pointer.
    ADD_FAILURE() << "no " << g_type_name(type);
    return nullptr;
}

// Each window is held by a reference, since a caller may destroy them one by one and one of them
// may take another along.
static std::vector<Ref<GtkWidget>> windows()
{
    std::vector<Ref<GtkWidget>> all;
    // The list belongs to the caller while the windows in it do not, so only the list is freed.
    const Owned<GList, g_list_free> toplevels(gtk_window_list_toplevels());
    // GTK also lists helper windows, such as those of menus. They have no title and are left out.
    for (GList *at = toplevels.get(); at; at = at->next)
        if (gtk_window_get_title(GTK_WINDOW(at->data)))
            all.push_back(Ref<GtkWidget>::share(GTK_WIDGET(at->data)));
    return all;
}

// The pointer is borrowed: the references in the loop end with it, and it is good only while GTK
// keeps the window open. Null means that there is no such window, which several tests check for.
static GtkWidget *window(const std::string &title)
{
    for (const auto &window : windows())
        if (title == gtk_window_get_title(GTK_WINDOW(window.get())))
            return window.get();
    return nullptr;
}

// Gives the first label of the first message box found. The text is empty when there is none, so
// comparing with "" checks that nobody complained.
static std::string message()
{
    for (const char *title : {"Warning", "Error", "Oops", "Cannot use alias", "Warning !"})
        if (GtkWidget *box = window(title))
            return gtk_label_get_text(GTK_LABEL(part(box, GTK_TYPE_LABEL)));
    return "";
}

// Finds a widget by its label or its tip and presses the button or menu item that it belongs to. A
// match outside of both, such as a heading with the same words, is passed over and the search goes
// on.
static void press(GtkWidget *window, const std::string &label)
{
    // Ends only this function when it fails, not the test that called it.
    ASSERT_TRUE(window) << "for " << label;
    std::vector<GtkWidget *> all;
    collect(window, all);
    for (GtkWidget *widget : all) {
        // The tip is a copy that has to be freed. It lives until the end of the round, as the next
        // line may point into it.
        const OwnedText tip(gtk_widget_get_tooltip_text(widget));
        const char *shown = GTK_IS_LABEL(widget) ? gtk_label_get_text(GTK_LABEL(widget)) : tip.get();
        if (shown && label == shown) {
            // The search for an ancestor starts with the widget itself, so a button that has the
            // tip on its own is found too.
            if (GtkWidget *button = gtk_widget_get_ancestor(widget, GTK_TYPE_BUTTON)) {
                gtk_button_clicked(GTK_BUTTON(button));
                // Has to return at once: the click may have closed the window, and then the rest
                // of the list points to widgets that are gone.
                return;
            }
            if (GtkWidget *item = gtk_widget_get_ancestor(widget, GTK_TYPE_MENU_ITEM)) {
                gtk_menu_item_activate(GTK_MENU_ITEM(item));
                return;
            }
        }
    }
    ADD_FAILURE() << "no button " << label;
}

// Boxes titled "Warning !" are left open, as they ask a question and each test picks its own
// answer.
static void dismiss_message()
{
    for (const char *title : {"Warning", "Error", "Oops", "Cannot use alias"})
        if (GtkWidget *box = window(title))
            press(box, "Ok");
}

static void type(GtkWidget *window, const char *text, size_t entry = 0)
{
    gtk_entry_set_text(GTK_ENTRY(part(window, GTK_TYPE_ENTRY, entry)), text);
}

// Answers a dialog that asks for a text.
static void answer(const char *title, const char *text)
{
    // Stops here when the dialog did not open; otherwise the next lines would search a null
    // window.
    ASSERT_TRUE(window(title)) << title;
    type(window(title), text);
    press(window(title), "Ok");
}

// Reads the first column of each row at the top level, where the lists keep the text that people
// see.
static std::vector<std::string> rows(GtkWidget *list)
{
    std::vector<std::string> texts;
    GtkTreeModel *model = gtk_tree_view_get_model(GTK_TREE_VIEW(list));
    GtkTreeIter iter;
    for (bool more = gtk_tree_model_get_iter_first(model, &iter); more; more = gtk_tree_model_iter_next(model, &iter)) {
        char *text;
        // The model hands out a copy of the text, which OwnedText frees on the next line after the
        // vector has copied it. The -1 ends the list of columns.
        gtk_tree_model_get(model, &iter, 0, &text, -1);
        texts.push_back(OwnedText(text).get());
    }
    return texts;
}

namespace
{
// Each test starts with a new main window and an empty folder. The description in use is global,
// so the destructor puts a new one in place for the next test.
class Builder : public testing::Test {
protected:
    // The values are the positions of the tree views in the main window, counted from its start,
    // and list() passes them on to part().
    enum Page { TABLES, SUBTABLES, LOCATIONS, MISC };

    std::filesystem::path folder = OwnedText(g_dir_make_tmp(nullptr, nullptr)).get();
    // Has to stand below the folder, as members are set up in the order in which they are
    // declared.
    std::string path = folder / "my.books";

    // GTK is set up once for all tests of this fixture, and without a display they fail here.
    static void SetUpTestSuite()
    {
        ASSERT_TRUE(gtk_init_check(nullptr, nullptr));
        // Makes critical messages of GLib and GTK end the program, so that a wrong call inside a
        // handler cannot pass unnoticed.
        g_log_set_always_fatal(GLogLevelFlags(G_LOG_FATAL_MASK | G_LOG_LEVEL_CRITICAL));
    }

    Builder() { gtk_widget_show_all(main_window_new()); }

    ~Builder()
    {
        // Records close their windows when they go, so the description is replaced first; what is
        // still open after that is closed by the loop.
        current_file = std::make_unique<file_s>();
        for (const auto &window : windows())
            gtk_widget_destroy(window.get());
        std::filesystem::remove_all(folder);
    }

    // The stream is a temporary and is closed at the end of its line, so the file is complete
    // before it is opened.
    void open(const char *text)
    {
        std::ofstream(path) << text;
        open_file(path.c_str());
    }

    static GtkWidget *list(Page page) { return part(main_window, GTK_TYPE_TREE_VIEW, page); }
    static void press_menu(const char *item) { press(main_window, item); }

    // This is what saving would write now, taken from memory; the file on the disk may differ.
    static std::string saved() { return write_desc(*current_file); }
};
} // namespace

// The subtable calls its table "books" in small letters and shows a field Gone that Books does not
// have, and the location's format is xyz. Editors that tidied up such values when opened would
// change the text.
static const char library[] = "Begin tables\n"
                              "\tBooks:b\n"
                              "\t\tTitle:String\n"
                              "\t\tYear:Integer\n"
                              "\tCDs\n"
                              "End\n"
                              "\nBegin subtables\n"
                              "\tAll:books\n"
                              "\t\tviewable as list,form.\n"
                              "\t\twith only the following fields\n"
                              "\t\t\tTitle:name\n"
                              "\t\t\tGone:Gone\n"
                              "\tTwo:CDs\n"
                              "\t\tviewable as list.\n"
                              "End\n"
                              "\nBegin locations\n"
                              "\tBooks\n"
                              "\t\t~/.dabri/books\n"
                              "\t\t\tformat=xyz\n"
                              "\t\t\treread=120\n"
                              "End\n"
                              "\nBegin misc\n"
                              "\tMain window\n"
                              "\t\tlist:All\n"
                              "\t\t\tvisible = yes\n"
                              "\t\t\tbind to\n"
                              "\t\t\t\tform:All\n"
                              "\tOther windows\n"
                              "\t\tform:All\n"
                              "\t\t\tvisible = no\n"
                              "End\n";

TEST_F(Builder, LookingAtEverythingChangesNothing)
{
    open(library);
    // Picks the first row, presses the button and then closes the windows it is given, which fails
    // if one of them did not open.
    const auto look = [&](Page page, const char *button, std::vector<const char *> inner) {
        list_select(list(page), 0);
        press(main_window, button);
        for (const char *title : inner)
            gtk_widget_destroy(window(title));
    };
    look(TABLES, "Edit Table", {"Table: Books"});
    look(SUBTABLES, "Edit Subtable", {"Subtable: All"});
    look(MISC, "Edit View", {"Edit"});
    // The editor of a location opens from the window of its block, so this takes two presses and
    // does not fit the helper above.
    press(main_window, "Edit location");
    press(window("Locations"), "Edit location");
    press(window("Edit"), "Close");
    press(window("Locations"), "Close");
    EXPECT_EQ(saved(), library);
    EXPECT_FALSE(current_file->changed);

    // From here on the subtable shows every field in the short form. Looking at one of them needs
    // a record for it, and that must not turn the short form into a written list.
    const std::string fields = "with only the following fields\n\t\t\tTitle:name\n\t\t\tGone:Gone\n";
    std::string every = library; // field, also those to come
    every.replace(every.find(fields), fields.size(), "with every fields.\n");
    open(every.c_str());
    list_select(list(SUBTABLES), 0);
    press(main_window, "Edit Subtable");
    // Row 1 is Year, the last field of Books.
    list_select(part(window("Subtable: All"), GTK_TYPE_TREE_VIEW), 1);
    press(window("Subtable: All"), "Edit field");
    press(window("Subfield: Year"), "Close");
    press(window("Subtable: All"), "Move the field down"); // it is the last one
    press(window("Subtable: All"), "Close");
    EXPECT_EQ(saved(), every);
    EXPECT_FALSE(current_file->changed);
}

TEST_F(Builder, FitsASmallScreenWhateverTheNames)
{
    const std::string name(80, 'm');
    std::string text = library;
    // Continues after the inserted name and not inside it. Each "Books" grows from 5 to 80
    // characters.
    for (size_t at = 0; (at = text.find("Books", at)) != std::string::npos; at += name.size())
        text.replace(at, 5, name);
    open(text.c_str());
    for (const char *button : {"Edit Table", "Edit Subtable", "Edit i18n", "Edit location", "Edit View"})
        press(main_window, button);
    list_select(part(window("Table: " + name), GTK_TYPE_TREE_VIEW), 0);
    press(window("Table: " + name), "Edit field");
    // These are the main window, the five that the loop opened and the editor of the field.
    // Without this check a window that did not open would go unmeasured.
    EXPECT_EQ(windows().size(), 7u);
    for (const auto &window : windows()) {
        GtkRequisition size;
        // The null stands for the minimum, so this is the size that the window would like to have,
        // which is the larger one.
        gtk_widget_get_preferred_size(window.get(), nullptr, &size);
        EXPECT_LE(size.width, 636) << gtk_window_get_title(GTK_WINDOW(window.get())); // and the frame
        EXPECT_LE(size.height, 450) << gtk_window_get_title(GTK_WINDOW(window.get()));
    }
}

TEST_F(Builder, GivesTablesNamesOfTheirOwn)
{
    open(library);
    struct {
        // The cases build on one another: the lists at the end include People once it has been
        // added, and Novels after the last renaming.
        const char *button, *dialog, *name, *message;
        std::vector<std::string> then;
        // clang-format off
    } const cases[] = {
        {"Add Table", "Question", " books ", "Cannot add the table because the name is used already.",
         {"Books", "CDs"}},
        {"Add Table", "Question", "a_b", "Cannot use a _ in the name string", {"Books", "CDs"}},
        {"Add Table", "Question", " People ", "", {"Books", "CDs", "People"}},
        {"Rename Table", "Rename", "BOOKS", "Cannot rename the table because the name is used already.",
         {"Books", "CDs", "People"}},
        {"Rename Table", "Rename", "Novels", "", {"Novels", "CDs", "People"}},
    };
    // clang-format on
    for (const auto &c : cases) {
        // Names the case by what is typed. Blanks around it are dropped, so " books " meets Books,
        // which is the same name in any letter case.
        SCOPED_TRACE(c.name);
        list_select(list(TABLES), 0); // a new one is selected
        press(main_window, c.button);
        answer(c.dialog, c.name);
        EXPECT_EQ(message(), c.message);
        // A box left open would be taken for the answer to the next case.
        dismiss_message();
        EXPECT_EQ(rows(list(TABLES)), c.then);
    }
    // The location referred to the table by its old name and has to follow.
    EXPECT_THAT(saved(), HasSubstr("Begin locations\n\tNovels\n"));
    EXPECT_TRUE(current_file->changed);
}

TEST_F(Builder, KeepsTheOrderOfFields)
{
    open(library);
    press(main_window, "Edit Table");
    GtkWidget *editor = window("Table: Books"), *fields = part(editor, GTK_TYPE_TREE_VIEW);
    const auto insert = [&](const char *name) {
        press(editor, "Insert field");
        answer("Question", name);
    };
    // No row is picked yet, so the new field goes to the end.
    insert("Last");
    // With Year picked, new fields go in front of it, and Year stays picked. That is why B lands
    // after A and not before it.
    list_select(fields, 1);
    insert("A");
    insert("B");
    EXPECT_THAT(rows(fields), ElementsAre("Title", "A", "B", "Year", "Last"));
    list_select(fields, 1);
    press(editor, "Up");
    // The field is at the top already, so the second press does nothing.
    press(editor, "Up");
    EXPECT_THAT(rows(fields), ElementsAre("A", "Title", "B", "Year", "Last"));
    // The selection moves along with the field, so the three presses that follow all act on the
    // same one: it goes down, becomes C and is deleted.
    press(editor, "Down");
    press(editor, "Rename field");
    answer("Question", "C");
    EXPECT_THAT(rows(fields), ElementsAre("Title", "C", "B", "Year", "Last"));
    press(editor, "Delete field");
    EXPECT_THAT(rows(fields), ElementsAre("Title", "B", "Year", "Last"));

    press(editor, "Change");
    // The alias b belongs to this very table and is still refused.
    answer("Change", "b");
    EXPECT_EQ(message(), "Alias is used already.");
    dismiss_message();
    press(editor, "Change");
    // An empty answer takes the alias away together with its colon, so the line reads "Books" and
    // not "Books:".
    answer("Change", "");
    EXPECT_THAT(saved(), HasSubstr("\tBooks\n\t\tTitle:String\n\t\tB:String\n\t\tYear:Integer\n\t\tLast:String\n"));
}

TEST_F(Builder, EditsAField)
{
    open(library);
    press(main_window, "Edit Table");
    list_select(part(window("Table: Books"), GTK_TYPE_TREE_VIEW), 0);
    press(window("Table: Books"), "Edit field");
    GtkWidget *editor = window("Field: Title"), *type_choice = part(editor, GTK_TYPE_COMBO_BOX);
    press(editor, "Add");
    answer("Question", "a:b");
    EXPECT_EQ(message(), "Cannot use a : in the name string");
    dismiss_message();
    press(editor, "Add");
    // The second entry takes the language and the first one, which answer() fills, the
    // translation; together they give i18n_fr=Titre.
    type(window("Question"), "fr", 1);
    answer("Question", "Titre");
    press(editor, "Edit");
    answer("Question", "Titre: 1");
    type(editor, "%s", 0);
    // The choices stand in the order of the field types, so a type serves as the row number.
    gtk_combo_box_set_active(GTK_COMBO_BOX(type_choice), FIELD_MULTIMEDIA);
    press(editor, "sound"); // which the menu shows already
    gtk_combo_box_set_active(GTK_COMBO_BOX(type_choice), FIELD_FILE);
    // The kind "sound" was chosen while the type was Multimedia and stays in the text after the
    // change to File.
    EXPECT_THAT(saved(), HasSubstr("\t\tTitle:File\n\t\t\ti18n_fr=Titre: 1\n\t\t\tformat=%s\n\t\t\ttype=sound\n"));
    press(editor, "Delete");
    EXPECT_THAT(saved(), Not(HasSubstr("i18n")));
}

TEST_F(Builder, ChoosesTheFieldsOfASubtable)
{
    open(library);
    press(main_window, "Edit Subtable");
    GtkWidget *editor = window("Subtable: All");
    // Both lists are tree views. The one with the fields that are shown comes first in the window.
    GtkWidget *shown = part(editor, GTK_TYPE_TREE_VIEW, 0), *available = part(editor, GTK_TYPE_TREE_VIEW, 1);

    char *background;
    GtkTreeIter gone;
    GtkTreeModel *model = gtk_tree_view_get_model(GTK_TREE_VIEW(shown));
    // The path "1" is the second row, which holds Gone. Column 1 is the colour behind the row and
    // is set only for rows that need to stand out.
    gtk_tree_model_get_iter_from_string(model, &gone, "1");
    gtk_tree_model_get(model, &gone, 1, &background, -1);
    EXPECT_TRUE(OwnedText(background)) << "its field is gone";

    press(editor, "Move the field up");
    EXPECT_THAT(rows(shown), ElementsAre("Gone", "Title"));
    // Takes Gone away, and the next press brings in Year, the one field left to show. The list of
    // available fields is then empty, as it leaves out those already shown.
    press(editor, "Remove the field");
    press(editor, "Show the field");
    EXPECT_THAT(rows(shown), ElementsAre("Title", "Year"));
    EXPECT_THAT(rows(available), ElementsAre());
    EXPECT_THAT(saved(), HasSubstr("\t\t\tTitle:name\n"));
    // Starts the list afresh, so the alias "name" that Title had is lost and each field is shown
    // under its own name.
    press(editor, "Show all fields");
    EXPECT_THAT(saved(), HasSubstr("\t\t\tTitle:Title\n\t\t\tYear:Year\n"));
    press(editor, "Show no field");
    EXPECT_THAT(rows(available), ElementsAre("Title", "Year"));

    // The subtable starts with both kinds. The first press takes "list" away; the second would
    // take the last one, so "form" stays in the text and its box stays ticked.
    press(editor, "List");
    press(editor, "Form");
    EXPECT_THAT(saved(), HasSubstr("\tAll:books\n\t\tviewable as form.\n\tTwo"));
    EXPECT_TRUE(gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(part(editor, GTK_TYPE_CHECK_BUTTON, 1))));
    // The tables are offered in their own order, so row 1 is CDs.
    gtk_combo_box_set_active(GTK_COMBO_BOX(part(editor, GTK_TYPE_COMBO_BOX)), 1);
    EXPECT_THAT(saved(), HasSubstr("\tAll:CDs\n"));
}

TEST_F(Builder, EditsLocations)
{
    open(library);
    press(main_window, "Add location");
    list_select(list(LOCATIONS), 0);
    press(main_window, "Edit location");
    GtkWidget *block = window("Locations");
    // The choices are Books, CDs and then "others". The block of the library, in row 0, becomes
    // "others", and the one just added is the Books that follows.
    gtk_combo_box_set_active(GTK_COMBO_BOX(part(block, GTK_TYPE_COMBO_BOX)), 2);
    EXPECT_THAT(rows(list(LOCATIONS)), ElementsAre("others", "Books"));
    press(block, "Add location");
    list_select(part(block, GTK_TYPE_TREE_VIEW), 1);
    press(block, "Edit location");
    GtkWidget *options = window("Edit");
    press(options, "Read-only");
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(part(options, GTK_TYPE_SPIN_BUTTON)), 5);
    // This is only the beginning of a format's name, so the text below has no format line. The
    // full name further down gives format=csv.
    type(options, "Comma separated", 1);
    // The new location starts with the path "~/.dabri/", which the test replaces afterwards.
    EXPECT_THAT(saved(), HasSubstr("\t\t~/.dabri/\n\t\t\treread=5\n\t\t\tread-only=YES\n"));
    type(options, "Comma separated values", 1);
    type(options, "/mnt/b", 0);
    press(options, "Close");
    EXPECT_THAT(rows(part(block, GTK_TYPE_TREE_VIEW)), ElementsAre("~/.dabri/books", "/mnt/b"));
    EXPECT_THAT(saved(), HasSubstr("\t\t/mnt/b\n\t\t\tformat=csv\n"));
}

TEST_F(Builder, EditsViewWindows)
{
    open(library);
    // Row 1 is the form of All, which is not the main view and not visible.
    list_select(list(MISC), 1);
    press(main_window, "Edit View");
    GtkWidget *options = window("Edit");
    press(options, "Main view");
    press(options, "Visible");
    GtkTreeSelection *bound = gtk_tree_view_get_selection(GTK_TREE_VIEW(part(options, GTK_TYPE_TREE_VIEW)));
    // Binds the view to both views in the list, the list of All and itself.
    gtk_tree_selection_select_all(bound);
    // The second combo box chooses the kind, and row 0 is the list. Bindings to the form of All
    // follow this change wherever they are.
    gtk_combo_box_set_active(GTK_COMBO_BOX(part(options, GTK_TYPE_COMBO_BOX, 1)), 0);
    press(options, "Close");
    // Only one view can be the main one, so the other has moved to the other windows. Changing the
    // kind turned its binding from form:All into list:All, and it made the two bindings of the
    // edited view equal.
    EXPECT_THAT(saved(), testing::EndsWith("\nBegin misc\n"
                                           "\tMain window\n"
                                           "\t\tlist:All\n"
                                           "\t\t\tvisible = yes\n"
                                           "\t\t\tbind to\n"
                                           "\t\t\t\tlist:All\n"
                                           "\t\t\t\tlist:All\n"
                                           "\tOther windows\n"
                                           "\t\tlist:All\n"
                                           "\t\t\tvisible = yes\n"
                                           "\t\t\tbind to\n"
                                           "\t\t\t\tlist:All\n"
                                           "End\n"));
    // The view that was edited is still picked and is now the main one, so no main window is left.
    press(main_window, "Delete View");
    EXPECT_THAT(saved(), Not(HasSubstr("Main window")));
}

TEST_F(Builder, ClosesTheWindowsOfADeletedTable)
{
    open(library);
    press(main_window, "Edit Table");
    list_select(part(window("Table: Books"), GTK_TYPE_TREE_VIEW), 0);
    press(window("Table: Books"), "Edit field");
    // Leaves the question for the new name open, as does the next press for the table. Deleting
    // the table has to close these dialogs too, or they would answer for records that are gone.
    press(window("Table: Books"), "Rename field");
    press(main_window, "Rename Table");
    press(main_window, "Delete Table");
    for (const char *title : {"Table: Books", "Field: Title", "Rename", "Question"})
        EXPECT_EQ(window(title), nullptr) << title;
    EXPECT_THAT(rows(list(TABLES)), ElementsAre("CDs"));
    // The block of locations that belonged to the table leaves with it.
    EXPECT_THAT(rows(list(LOCATIONS)), ElementsAre());
}

TEST_F(Builder, RefreshesOnlyWhatIsStillThere)
{
    GtkWidget *first = window_new("first"), *second = window_new("second");
    int refreshed = 0;
    // The first refresh removes the second while update_all() is on its way through them. The
    // second must not run any more, as in real use it would touch a closed window.
    add_update(first, [&] { remove_update(second); });
    add_update(second, [&] { ++refreshed; });
    update_all();
    EXPECT_EQ(refreshed, 0);
}

TEST_F(Builder, AsksBeforeChangesAreLost)
{
    open(library);
    press(main_window, "Add Table");
    answer("Question", "People");

    press_menu("New");
    EXPECT_EQ(message(), "The file has changed. Save before\ncreating a new one ?");
    press(window("Warning !"), "Cancel");
    EXPECT_THAT(rows(list(TABLES)), ElementsAre("Books", "CDs", "People"));

    press_menu("New");
    press(window("Warning !"), "Yes");
    // Yes saves and then starts anew, so the list is empty and the new description has no name.
    EXPECT_THAT(rows(list(TABLES)), ElementsAre());
    EXPECT_EQ(current_file->name, std::nullopt);

    // File managers end each dropped address with these two characters, and some leave out the
    // slashes after "file:". People is there because Yes has saved it.
    open_dropped(("file:" + path + "\r\n").c_str());
    EXPECT_THAT(rows(list(TABLES)), ElementsAre("Books", "CDs", "People"));
    press(main_window, "Delete Table");
    open_dropped("file:/none");
    // No gives up the deletion and lets the opening go on. As that fails, what remains is an empty
    // description without a name, not the old one.
    press(window("Warning !"), "No");
    EXPECT_EQ(message(), "Cannot read the file, please check for \nread permissions");
    dismiss_message();
    EXPECT_THAT(rows(list(TABLES)), ElementsAre());
    EXPECT_EQ(current_file->name, std::nullopt);

    std::filesystem::rename(path, folder / "my own.books");
    // The blank in the name arrives as %20 and has to be decoded before the file can be found.
    open_dropped(("file://" + folder.string() + "/my%20own.books").c_str());
    EXPECT_THAT(rows(list(TABLES)), ElementsAre("Books", "CDs", "People"));
    open_dropped("http://x/");
    EXPECT_EQ(message(), "Cannot open non-local files");
}

TEST_F(Builder, SavesUnderANewName)
{
    // Answers the dialog for saving. It is looked up again on each call, because the program may
    // open a new one after a refused name.
    const auto choose = [](const std::filesystem::path &path) {
        GtkWidget *selection = window("Save");
        ASSERT_TRUE(selection);
        GtkFileChooser *chooser = GTK_FILE_CHOOSER(selection);
        gtk_file_chooser_set_current_folder(chooser, path.parent_path().c_str());
        gtk_file_chooser_set_current_name(chooser, path.filename().c_str());
        // The chooser loads folders in the background and gives the full name only once it is
        // done, so the loop has to run until then.
        EXPECT_TRUE(run_until([&] {
            const OwnedText chosen(gtk_file_chooser_get_filename(chooser));
            return chosen && chosen.get() == path;
        }));
        gtk_dialog_response(GTK_DIALOG(selection), GTK_RESPONSE_OK); // which looks at the folder first
        // Waits until this dialog is gone or another has taken its title.
        EXPECT_TRUE(run_until([&] { return window("Save") != selection; }));
    };
    open(library);
    press_menu("Save as");
    choose(path);
    EXPECT_EQ(message(), "File " + path + " exists, overwrite ?");
    // The answer No brings back a dialog for saving, which the next call uses.
    press(window("Warning !"), "No");
    choose(folder / "other.books");
    EXPECT_EQ(current_file->name, folder / "other.books");

    press_menu("New");
    press(main_window, "Add Table");
    answer("Question", "People");
    press_menu("New");
    press(window("Warning !"), "Yes");
    // The new description has no name yet, so Yes has to ask for one. Giving up here also gives up
    // the "New" that started it: the save that follows must not clear the list.
    gtk_dialog_response(GTK_DIALOG(window("Save")), GTK_RESPONSE_CANCEL);
    press_menu("Save");
    choose(folder / "new.books");
    EXPECT_THAT(rows(list(TABLES)), ElementsAre("People")) << "the new description was given up";
    file_s file;
    std::string reports;
    EXPECT_EQ(read_desc((folder / "new.books").c_str(), file, reports), DESC_READ);
    EXPECT_EQ(file.tables.size(), 1u);
}

// Sends a real key event, as the entry, the chooser and the window's default button all have a say
// in what Enter does, and activating the entry directly would skip part of that.
static void press_enter(GtkWidget *window)
{
    GdkKeymapKey *keys = nullptr;
    int count = 0;
    // The code of the key depends on the keyboard layout, so it is asked for and not fixed. The
    // array belongs to the caller.
    gdk_keymap_get_entries_for_keyval(gdk_keymap_get_for_display(gdk_display_get_default()), GDK_KEY_Return, &keys,
                                      &count);
    const Owned<GdkKeymapKey, g_free> owner(keys);
    ASSERT_GT(count, 0);
    const Owned<GdkEvent, gdk_event_free> event(gdk_event_new(GDK_KEY_PRESS));
    // Freeing the event gives up one reference to the window, so it needs one of its own.
    event->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(window)));
    event->key.keyval = GDK_KEY_Return;
    event->key.hardware_keycode = guint16(keys[0].keycode);
    // GTK expects a key event to name the keyboard it came from.
    gdk_event_set_device(event.get(), gdk_seat_get_keyboard(gdk_display_get_default_seat(gdk_display_get_default())));
    gtk_widget_event(window, event.get());
}

TEST_F(Builder, SavesWhenEnterFollowsTheNameAtOnce)
{
    ASSERT_TRUE(start_toolkit());
    press_menu("Save");
    GtkWidget *selection = window("Save");
    gtk_file_chooser_set_current_folder(GTK_FILE_CHOOSER(selection), folder.c_str());
    // The focus is read further down and is settled only after the window is on the screen.
    EXPECT_TRUE(run_until([&] { return gtk_widget_get_mapped(selection); }));
    run_for(0.3); // until it has seen that there is no name
    GtkWidget *name = gtk_window_get_focus(GTK_WINDOW(selection));
    ASSERT_TRUE(GTK_IS_ENTRY(name));
    gtk_entry_set_text(GTK_ENTRY(name), "my.books");
    press_enter(selection);
    // Nothing waits between the name and the key, so the name has to be taken although the chooser
    // has not yet looked at it.
    EXPECT_TRUE(run_until([&] { return current_file->name == path; }));
}

TEST_F(Builder, OffersNoOtherFileForANewOne)
{
    ASSERT_TRUE(start_toolkit());
    // The folder holds a file whose name the chooser could offer by itself. The new description
    // must not end up with that name.
    std::ofstream(path) << library;
    press_menu("Save");
    GtkWidget *selection = window("Save");
    gtk_file_chooser_set_current_folder(GTK_FILE_CHOOSER(selection), folder.c_str());
    EXPECT_TRUE(run_until([&] { return gtk_widget_get_mapped(selection); }));
    run_for(0.3);
    GtkWidget *name = gtk_window_get_focus(GTK_WINDOW(selection));
    ASSERT_TRUE(GTK_IS_ENTRY(name));
    // As the chooser does after a slow folder.
    GtkEntryCompletion *completion = gtk_entry_get_completion(GTK_ENTRY(name));
    gtk_entry_completion_complete(completion);
    gtk_entry_completion_insert_prefix(completion);
    // Completing and inserting from an empty entry must leave it empty; otherwise Enter would save
    // over the other file.
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(name)), "");
}

// The chooser looks at its files once more after it has pressed its button.
TEST_F(Builder, OpensTheFileWhoseNameIsTyped)
{
    ASSERT_TRUE(start_toolkit());
    std::ofstream(path) << library;
    press_menu("Open");
    GtkWidget *selection = window("Open");
    EXPECT_TRUE(run_until([&] { return gtk_widget_get_mapped(selection); }));
    g_signal_emit_by_name(part(selection, GTK_TYPE_FILE_CHOOSER_WIDGET), "location-popup", "/"); // as the key does
    GtkWidget *name = gtk_window_get_focus(GTK_WINDOW(selection));
    ASSERT_TRUE(GTK_IS_ENTRY(name));
    gtk_entry_set_text(GTK_ENTRY(name), path.c_str());
    // Without this wait the entry would be activated before the chooser knows the file, which is
    // another path than the one meant here.
    run_for(0.2); // the chooser looks at it after a while
    gtk_widget_activate(name);
    // Both have to hold: the file is open, and the dialog did not stay behind after its second
    // look.
    EXPECT_TRUE(run_until([&] { return current_file->name == path; }));
    EXPECT_FALSE(window("Open"));
}

// The list of places shows itself when a disk comes, and would push the buttons out of an upright screen.
TEST_F(Builder, ChoosesFilesOnAnUprightScreenWithoutTheListOfPlaces)
{
    ASSERT_TRUE(start_toolkit());
    GtkSettings *settings = gtk_settings_get_default();
    g_object_set(settings, "gtk-font-name", "Sans 14", nullptr); // for people who see badly
    press_menu("Open");
    GtkWidget *selection = window("Open"), *places = part(selection, GTK_TYPE_PLACES_SIDEBAR);
    // Goes from narrow to wide and back, so a list that has been shown once has to be hidden
    // again.
    for (const auto &[width, is_seen] : {std::pair(480, false), {1280, true}, {480, false}}) {
        fit_chooser_to(selection, {0, 0, width, 640});
        // Does what GTK does when a disk comes. On a narrow screen the list must stay hidden in
        // spite of it.
        gtk_widget_show(places);
        EXPECT_EQ(bool(gtk_widget_get_visible(places)), is_seen) << width;
        int least_width;
        gtk_widget_get_preferred_width(selection, &least_width, nullptr);
        // The least width counts here, as a window cannot be made smaller than that and its
        // buttons would leave the screen.
        EXPECT_LE(least_width, width);
    }
    gtk_dialog_response(GTK_DIALOG(selection), GTK_RESPONSE_CANCEL);
    // The settings belong to the whole program, and the larger font would change the sizes that
    // other tests measure.
    gtk_settings_reset_property(settings, "gtk-font-name");
}

TEST_F(Builder, ShowsWhatItCouldNotReadAndWhatItWouldWrite)
{
    open("Begin tables\n\tA\n\t\tn:Integer\n\t\t\tcolour=red\nEnd\n");
    EXPECT_EQ(message(), "There where errors reading the desc file");
    EXPECT_EQ(text_typed(part(window("Warning"), GTK_TYPE_TEXT_VIEW)), "Line 04, Unkown field option: colour,\n");
    press(window("Warning"), "Close");

    press_menu("Preview");
    GtkWidget *preview = window("Preview: my.books");
    // Text put into the area does not reach the description until it is committed.
    text_show(part(main_window, GTK_TYPE_TEXT_VIEW), "run a");
    press(main_window, "Commit changes");
    // The preview opened before the change, so it needs the press to show the new text.
    press(preview, "Update");
    EXPECT_THAT(text_typed(part(preview, GTK_TYPE_TEXT_VIEW)), testing::EndsWith("Begin actions\n\trun a\nEnd\n"));
    EXPECT_TRUE(current_file->changed);
}

TEST_F(Builder, KeepsActionsThatWereTypedAndNotCommitted)
{
    open(library);
    GtkWidget *area = part(main_window, GTK_TYPE_TEXT_VIEW);
    text_show(area, "run a");
    // Adding a table refreshes the window, and that must not put the old actions back over what
    // was typed.
    press(main_window, "Add Table");
    answer("Question", "People");
    EXPECT_EQ(text_typed(area), "run a");
    press_menu("Save");
    // Saving by itself leaves out what was not committed; the text stays in the area only.
    EXPECT_THAT(saved(), Not(HasSubstr("run a")));

    press_menu("New");
    // Text that is typed and not committed is reason enough to ask, and Yes takes it into the
    // description before saving. Opening the file again shows it with the tab that the writer put
    // in front.
    press(window("Warning !"), "Yes");
    EXPECT_EQ(text_typed(area), "");
    open_file(path.c_str());
    EXPECT_EQ(text_typed(area), "\trun a\n");

    text_show(area, "run b");
    press_menu("New");
    // No drops the typed text with the old description, so the next "New" has nothing to ask
    // about.
    press(window("Warning !"), "No");
    EXPECT_EQ(text_typed(area), "");
    press_menu("New");
    EXPECT_EQ(window("Warning !"), nullptr) << "nothing was typed since";
}

TEST_F(Builder, KeepsChangesThatCannotBeSaved)
{
    open(library);
    press(main_window, "Delete Table");
    std::filesystem::remove_all(folder);
    press_menu("New");
    // The first Yes agrees to save. The second answers another box with the same title, which asks
    // about the file that is no longer there.
    press(window("Warning !"), "Yes");
    press(window("Warning !"), "Yes"); // although the file is gone
    EXPECT_EQ(message(), "Cannot save the file, please check for \nwrite permissions");
    dismiss_message();
    // A failed save must not count as one, or the deletion could be lost without a question.
    EXPECT_TRUE(current_file->changed);
    std::filesystem::create_directory(folder);
    press_menu("Save");
    // The earlier "New" ended with the failure. This save works, and the list still shows CDs.
    press(window("Warning !"), "Yes");
    EXPECT_THAT(rows(list(TABLES)), ElementsAre("CDs")) << "the new description was given up";
}

TEST_F(Builder, AsksBeforeAnothersChangesAreLost)
{
    open(library);
    press(main_window, "Delete Table");
    // Stands for another program that writes to the file while it is open here.
    std::ofstream(path, std::ios::app) << "Begin other\nEnd\n";
    press_menu("Save");
    EXPECT_EQ(message(), "The file has changed since it was opened.\nSave over what was changed there ?");
    GtkWidget *asks = window("Warning !");
    // The third button has the focus, so pressing Enter without reading does no harm to the
    // other's changes.
    EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(asks)), part(asks, GTK_TYPE_BUTTON, 2)); // Cancel
    press(window("Warning !"), "Cancel");
    EXPECT_TRUE(current_file->changed);
    press_menu("Save");
    press(window("Warning !"), "Yes");
    EXPECT_FALSE(current_file->changed);
    press_menu("Save");
    // After a save of its own the program has to remember the new state of the file, or it would
    // take its own writing for somebody else's.
    EXPECT_EQ(window("Warning !"), nullptr);

    std::filesystem::remove(path); // as when the card is taken out
    press_menu("Save");
    EXPECT_THAT(message(), HasSubstr("The file is no longer there."));
    press(window("Warning !"), "Cancel");
    EXPECT_FALSE(std::filesystem::exists(path));
}

TEST_F(Builder, RunsTheDatabaseProgram)
{
    press_menu("Save & Run dabri");
    EXPECT_THAT(message(), HasSubstr("You must define at least one subtable"));
    dismiss_message();
    open(library);
    const auto program = folder / "dabri", output = folder / "output";
    // Stands in for the real program and writes down its arguments, each followed by "|". It
    // writes under another name and then renames, so the output never exists half written when the
    // test finds it.
    std::ofstream(program) << "#!/bin/sh\nprintf '%s|' \"$@\" >" << output << ".new\n"
                           << "mv " << output << ".new " << output << "\n";
    std::filesystem::permissions(program, std::filesystem::perms::owner_all);
    const std::string search_path = getenv("PATH");
    // Puts the folder in front, so this script is found before an installed program. The old path
    // comes back right after the press.
    setenv("PATH", (folder.string() + ":" + search_path).c_str(), true);
    press_menu("Save & Run dabri");
    setenv("PATH", search_path.c_str(), true);
    run_until([&] { return std::filesystem::exists(output); });
    std::string arguments;
    std::getline(std::ifstream(output), arguments);
    // The file is my.books, so the ending "books" is what the program is given after "--as".
    EXPECT_EQ(arguments, "--as|books|");

    current_file->name = folder / "none" / "my.cards"; // where nothing can be written
    std::filesystem::remove(output);
    setenv("PATH", (folder.string() + ":" + search_path).c_str(), true);
    press_menu("Save & Run dabri");
    // Waits a tenth of a second, long enough to notice a start that came too early, before the
    // question about the missing file has its answer.
    run_until([&] { return std::filesystem::exists(output); }, 0.1);
    EXPECT_FALSE(std::filesystem::exists(output)) << "started before the question was answered";
    press(window("Warning !"), "Yes");
    setenv("PATH", search_path.c_str(), true);
    EXPECT_THAT(message(), HasSubstr("Cannot save the file"));
    // The save failed and was reported, yet the program is started all the same.
    EXPECT_TRUE(run_until([&] { return std::filesystem::exists(output); }));
}

TEST_F(Builder, ExitsWithEditorsOpen)
{
    open(library);
    press(main_window, "Edit Table");
    press(main_window, "Edit View");
    press(main_window, "Edit Subtable");
    // Set by hand, so that the question comes up while the description itself still equals the
    // file.
    current_file->changed = true;
    // Exit has to end a running main loop, so the press comes from inside it. Returning false
    // makes it happen once.
    g_idle_add(
        [](void *) -> gboolean {
            press_menu("Exit");
            press(window("Warning !"), "No");
            return false;
        },
        nullptr);
    gtk_main();
    // The main window is gone and its global pointer has been cleared, and the editors went with
    // it.
    EXPECT_EQ(main_window, nullptr);
    EXPECT_EQ(window("Table: Books"), nullptr);
    std::string reports;
    file_s file;
    ASSERT_EQ(read_desc(path.c_str(), file, reports), DESC_READ);
    // The answer was No, so the file has to be as it was opened.
    EXPECT_EQ(write_desc(file), library);
}

TEST_F(Builder, TakesOnlyNamesThatTheFileCanHold)
{
    struct {
        const char *name;
        NameMode mode;
        int code;
    } const cases[] = {{"", NORMAL_NAME, -1},   {"", ALIAS_NAME, 0},     {"a=b:c", NORMAL_NAME, -2},
                       {"a=_", ALIAS_NAME, -3}, {"a_b", ALIAS_NAME, -4}, {"Größe 1", NORMAL_NAME, 0}};
    for (const auto &c : cases)
        EXPECT_EQ(check_name(c.name, c.mode), c.code) << c.name;
}
