/*
 * Drives the text import wizard and the export wizard as a person would, then checks the options
 * and the text that come out. Both calls wait for an answer, so a test first builds a Steps
 * object, whose timer goes on firing while the call waits and runs one step at a time on the
 * dialog that is on screen. Most of the tests then parse the returned text with the returned
 * options and compare rows, so that a wrong choice in the wizard shows up as a wrong cell.
 */
#include "core/command/command.h"
#include "core/file/text_format.h"
#include "dialogs/dialogs.h"
#include "dialogs/stf/import_wizard.h"
#include "support/open_dialog.h"

namespace
{
// What a person does in a wizard that waits for an answer, step by step.
struct Steps {
    // Run in order, each with the dialog that is on screen at that moment. The last one has to end
    // the wizard, or the waiting call has nothing left that would answer it.
    std::vector<std::function<void(GtkWidget *dialog)>> steps;
    // The step that is due. It goes up before the step is called, so a step that runs the main
    // loop itself isn't started twice.
    size_t next = 0;
    // Comes after the steps and the index because members are initialised in order and the timer
    // is given the address of the whole object. For the same reason a Steps has to stay where it
    // was made.
    Timer timer{10, [](void *data) -> gboolean { return static_cast<Steps *>(data)->step(); }, this};

    // Tells the timer whether to go on. While no dialog is mapped nothing is used up: a tick that
    // comes before the wizard appears leaves next at 0 and tries again.
    bool step()
    {
        GList *windows = gtk_window_list_toplevels();
        GtkWidget *dialog = nullptr;
        // Hidden dialogs are in this list too, hence the check for mapped ones. If several are on
        // screen, the last in the list is taken.
        for (GList *at = windows; at; at = at->next)
            if (GTK_IS_DIALOG(at->data) && gtk_widget_get_mapped(GTK_WIDGET(at->data)))
                dialog = GTK_WIDGET(at->data);
        // Only the list is the caller's; the windows in it are not.
        g_list_free(windows);
        if (dialog && next < steps.size())
            steps[next++](dialog);
        return next < steps.size();
    }
};
} // namespace

static std::function<void(GtkWidget *)> press(const char *id)
{
    // The widget is looked up when the step runs, as there is no dialog yet when the steps are
    // listed. Only the pointer to the id is kept, so it has to be a literal or something else that
    // lives as long.
    return [id](GtkWidget *dialog) { gtk_button_clicked(GTK_BUTTON(widget_by_id(dialog, id))); };
}

TEST_F(DialogTest, TextsFromElsewhereAreReadAsAPersonSays)
{
    RealWindow window;
    // The octal bytes are ä and ü in Latin-1 and make no valid UTF-8 here, and the call below
    // names no encoding. The quoted semicolon and the quoted line break must not part a cell or a
    // row.
    const std::string bank = "Konto 123;;\r\nDatum;Empf\344nger;Betrag\r\n24.12.2004;\"M\374ller; Sohn\";-12,50\r\n"
                             "03.01.2005;\"Zwei\nZeilen\";1.200,00\r\n";
    // The comma is pressed twice and so ends as it began, which "-12,50" needs to stay whole.
    // Going back and forward again must not lose what was chosen.
    const Steps steps{{[](GtkWidget *dialog) {
                           gtk_spin_button_set_value(GTK_SPIN_BUTTON(widget_by_id(dialog, "main_startrow")), 2);
                           // Lines are counted here before quotes are looked at: the text has
                           // five, and a start at 2 leaves four. Parsing gives only three rows,
                           // because the break inside "Zwei\nZeilen" joins the last two lines.
                           EXPECT_STREQ(gtk_label_get_text(GTK_LABEL(widget_by_id(dialog, "main_lines"))),
                                        "4 of 5 lines to import");
                       },
                       press("forward_button"), press("csv_comma"), press("csv_comma"), press("forward_button"),
                       press("back_button"), press("forward_button"), press("finish_button")}};
    auto import = stf_dialog(QDL_CMD_CONTEXT(window.wbcg), nullptr, false, nullptr, "bank.csv", bank);
    ASSERT_TRUE(import);
    const std::vector<StfRow> rows = stf_parse_general(import->parseoptions.get(), import->text, 100);
    const std::vector<StfRow> expected = {{"Datum", "Empfänger", "Betrag"},
                                          {"24.12.2004", "Müller; Sohn", "-12,50"},
                                          {"03.01.2005", "Zwei\nZeilen", "1.200,00"}};
    EXPECT_EQ(rows, expected);
}

// A title isn't parted where columns begin, unless somebody chooses these, and may have more texts than there are columns.
TEST_F(DialogTest, ColumnsThatWereFoundAreShownFirst)
{
    RealWindow window;
    // One blank doesn't part, as in "Bob Fox" and "Sheet 1", while several do. The empty line has
    // to come out as an empty row.
    const std::string text = "Stock   Sheet 1   2026\n\nAnn      12\nBob Fox   7\nEve      11\n";
    // Presses twice on the heading with index 2, behind the columns of names (0) and numbers (1).
    // The rows expected below show that this adds no column.
    const auto press_behind_columns = [](GtkWidget *dialog) {
        auto *view = GTK_TREE_VIEW(gtk_bin_get_child(GTK_BIN(widget_by_id(dialog, "fixed_data_container"))));
        GdkEventButton event = {};
        event.type = GDK_2BUTTON_PRESS;
        event.button = 1;
        event.window = gtk_widget_get_window(dialog);
        // The signal returns a value, so it needs a place to put it even where nobody reads it.
        gboolean handled;
        g_signal_emit_by_name(gtk_tree_view_column_get_button(gtk_tree_view_get_column(view, 2)), "button-press-event",
                              &event, &handled);
    };
    const Steps steps{{press_behind_columns, press("forward_button"), press("finish_button")}};
    const auto import = stf_dialog_columns(nullptr, nullptr, "a.txt", text);
    ASSERT_TRUE(import);
    const std::vector<StfRow> expected = {
        {"Stock", "Sheet 1", "2026"}, {}, {"Ann", "12"}, {"Bob Fox", "7"}, {"Eve", "11"}};
    EXPECT_EQ(stf_parse_general(import->parseoptions.get(), import->text, 100), expected);
}

// A press on a heading chooses its column, and only one on the check box leaves it out.
TEST_F(DialogTest, AColumnIsLeftOutByItsCheckBox)
{
    RealWindow window;
    // Takes the height as a share, since the heading's size depends on theme and font: at 40
    // pixels, 0.3 is 12 and 0.8 is 32. The check box is expected at the upper of the two.
    const auto press_heading = [](int column, double y) {
        return [=](GtkWidget *dialog) {
            auto *view = GTK_TREE_VIEW(gtk_bin_get_child(GTK_BIN(widget_by_id(dialog, "format_data_container"))));
            GtkWidget *button = gtk_tree_view_column_get_button(gtk_tree_view_get_column(view, column));
            GdkEventButton event = {};
            event.type = GDK_BUTTON_PRESS;
            event.button = 1;
            event.x = 10;
            event.y = y * gtk_widget_get_allocated_height(button);
            gboolean handled;
            g_signal_emit_by_name(button, "button-press-event", &event, &handled);
        };
    };
    const Steps steps{{press("forward_button"), press("forward_button"), press_heading(0, 0.3), press_heading(1, 0.8),
                       press("finish_button")}};
    const auto import = stf_dialog_columns(nullptr, nullptr, "a.csv", "a,b,c\n");
    ASSERT_TRUE(import);
    // Stops the test here if the number is wrong, as the next lines index into the columns.
    ASSERT_EQ(import->parseoptions->columns.size(), 3u);
    EXPECT_FALSE(import->parseoptions->columns[0].is_imported);
    EXPECT_TRUE(import->parseoptions->columns[1].is_imported);
}

// Whoever presses Enter has them, and whoever wants them found again.
TEST_F(DialogTest, ColumnsThatWereFoundStay)
{
    RealWindow window;
    const std::string text =
        "Dear Ann,\n\nDay   Room           Paid\n5/12  Lab 13        12.50\n6/12  The last one   8.00\n";
    // Activates whatever has the focus when the step runs, as Enter would. The test doesn't choose
    // that widget, so a focus on something that clears the columns would show.
    const auto enter = [](GtkWidget *dialog) { gtk_widget_activate(gtk_window_get_focus(GTK_WINDOW(dialog))); };
    const Steps steps{{press("forward_button"), press("fixed_auto"), enter, press("finish_button")}};
    const auto import = stf_dialog(QDL_CMD_CONTEXT(window.wbcg), "UTF-8", true, nullptr, "list", text);
    ASSERT_TRUE(import);
    // The last row is the telling one: "The last one" has single blanks inside, so three texts
    // come out only if the found columns are still there.
    EXPECT_EQ(stf_parse_general(import->parseoptions.get(), import->text, 100).back(),
              (StfRow{"6/12", "The last one", "8.00"}));
}

TEST_F(DialogTest, TextsAreReadInTheEncodingThatTheyHave)
{
    RealWindow window;
    // In Windows-1252 the bytes 9c and 80 are œ and €. The second text is UTF-16 with a byte order
    // mark; it contains zero bytes, so its length of 8 has to be given.
    const std::string windows = "\x9cuf;12 \x80\n", marked("\xff\xfeN\0o\0\n\0", 8);
    for (const auto &[raw, text] : {std::pair{windows, "œuf;12 €\n"}, {marked, "No\n"}}) {
        const Steps steps{{press("forward_button"), press("forward_button"), press("finish_button")}};
        // UTF-8 is what the caller says, but neither text is valid in it. The mark at the start
        // must not end up in the result.
        const auto import = stf_dialog(QDL_CMD_CONTEXT(window.wbcg), "UTF-8", false, nullptr, "list", raw);
        ASSERT_TRUE(import);
        EXPECT_EQ(import->text, text);
    }
}

TEST_F(DialogTest, ColumnsAreThoseThatThereAreInTheEnd)
{
    RealWindow window;
    // With commas the line has four columns: a, b, c and "d;x". Going back and changing to the
    // semicolon leaves "a,b,c,d" and "x", so two of the options made for four have to go.
    const Steps fewer{{press("forward_button"), press("forward_button"), press("back_button"), press("csv_comma"),
                       press("csv_semicolon"), press("forward_button"), press("finish_button")}};
    auto import = stf_dialog(QDL_CMD_CONTEXT(window.wbcg), "UTF-8", true, nullptr, "list", "a,b,c,d;x\n");
    ASSERT_TRUE(import);
    EXPECT_EQ(import->parseoptions->columns.size(), 2u);

    // Builds the numbers 0 to 299 with commas between them, which makes 300 columns.
    std::string wide = "0";
    for (int i = 1; i < 300; ++i)
        wide += "," + std::to_string(i);
    const Steps more{{press("forward_button"), press("forward_button"),
                      [](GtkWidget *dialog) {
                          EXPECT_STREQ(gtk_label_get_text(GTK_LABEL(widget_by_id(dialog, "column_selection_label"))),
                                       "Importing 256 columns and ignoring 44.");
                      },
                      press("finish_button")}};
    EXPECT_TRUE(stf_dialog(QDL_CMD_CONTEXT(window.wbcg), "UTF-8", true, nullptr, "list", wide));
}

TEST_F(DialogTest, FixedColumnsAreMovedByKeys)
{
    RealWindow window;
    // Sends a key straight to the first column's heading and insists that it is handled there, so
    // an ignored key fails at its own step.
    const auto header_key = [](guint keyval) {
        return [keyval](GtkWidget *dialog) {
            auto *view = GTK_TREE_VIEW(gtk_bin_get_child(GTK_BIN(widget_by_id(dialog, "fixed_data_container"))));
            GtkWidget *button = gtk_tree_view_column_get_button(gtk_tree_view_get_column(view, 0));
            GdkEventKey event = {};
            event.type = GDK_KEY_PRESS;
            event.window = gtk_widget_get_window(dialog);
            event.keyval = keyval;
            gboolean handled;
            g_signal_emit_by_name(button, "key-press-event", &event, &handled);
            EXPECT_TRUE(handled);
        };
    };
    // In "ab 12" the numbers begin at 3. Two steps down and one up lead from 3 over 2 and 1 to 2.
    const Steps steps{{press("main_fixed"), press("forward_button"), press("fixed_auto"), header_key(GDK_KEY_minus),
                       header_key(GDK_KEY_minus), header_key(GDK_KEY_plus), press("forward_button"),
                       press("finish_button")}};
    auto import = stf_dialog(QDL_CMD_CONTEXT(window.wbcg), "UTF-8", true, nullptr, "list", "ab 12\ncd 34\nef 56\n");
    ASSERT_TRUE(import);
    EXPECT_EQ(stf_parse_options_fixed_splitpositions_nth(import->parseoptions.get(), 0), 2);
}

TEST_F(DialogTest, SheetsAreExportedInTheOrderOfTheList)
{
    RealWindow window("[One]\n1\n[Empty]\n[Two]\n2");
    const Steps steps{{press("sheet_top"), press("button-next"),
                       [](GtkWidget *dialog) {
                           gtk_combo_box_set_active(GTK_COMBO_BOX(widget_by_id(dialog, "format_separator")), 9);
                           EXPECT_FALSE(gtk_widget_get_sensitive(widget_by_id(dialog, "button-next"))); // no letter yet
                           // This entry is the semicolon, as the check of cell_separator shows. It
                           // needs no letter, so the wizard can go on.
                           gtk_combo_box_set_active(GTK_COMBO_BOX(widget_by_id(dialog, "format_separator")), 7);
                       },
                       press("button-next")}};
    const auto options = stf_export_dialog(QDL_CMD_CONTEXT(window.wbcg), window.book.wb);
    ASSERT_TRUE(options);
    EXPECT_EQ(options->cell_separator, gunichar(';'));
    // Two now stands before One, and the sheet without cells is left out.
    EXPECT_EQ(options->sheet_list, (std::vector<Sheet *>{window.book.sheet("Two"), window.book.sheet("One")}));
}
