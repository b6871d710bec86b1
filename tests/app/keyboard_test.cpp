// Where the keyboard goes after something was done in the bars of a window.

#include "app_window.h"
#include "core/command/cmd_insert_delete.h"
#include "core/file/open_save.h"
#include "core/file/text_format.h"
#include "core/formula/function.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/entered_text.h"
#include "core/style/style.h"
#include "core/workbook/application.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "dialogs/stf/import_wizard.h"
#include "gui/closing.h"
#include "gui/keyboard.h"
#include "gui/pane.h"
#include "gui/sheet_control_gui.h"
#include "gui/status_area.h"
#include "support/answer_next.h"
#include "support/hands.h"
#include "support/main_loop.h"
#include "support/open_dialog.h"
#include "support/scratch_folder.h"
#include "support/widget_by_id.h"
#include "widgets/dialog.h"
#include "widgets/fields.h"
#include "widgets/pop_up.h"
#include "widgets/screen_fit.h"

#include <X11/Xlib.h>

static GtkWidget *entry_of(OvActionComboText *action)
{
    // An action may be shown by several combos; the entry of the last one visited is returned, or
    // null if there is none.
    GtkWidget *entry = nullptr;
    combo_action_foreach<OvComboText>(action, [&](OvComboText *combo) { entry = combo->entry; });
    return entry;
}

TEST(Keyboard, JumpingStoresWhatWasTyped)
{
    AppWindow window;
    window.type("12");
    // "12" is still in the edit line when the focus leaves it. The first Return jumps to B5 and
    // must hand the keyboard back to the sheet, or "34" would land in the field again.
    gtk_widget_grab_focus(window.wbcg->selection_descriptor);
    window.type("B5\n34\n");
    EXPECT_EQ(window.book.value("A1") + "|" + window.book.value("B5"), "12|34");

    gtk_action_activate(window.action("CreateButton")); // which then needn't be placed any more
    gtk_widget_grab_focus(window.wbcg->selection_descriptor);
    window.type("C6\n56\n");
    EXPECT_EQ(window.book.value("C6"), "56");
    gtk_action_activate(window.action("CreateButton"));
    gtk_widget_grab_focus(window.wbcg->selection_descriptor);
    // Storing 56 has moved the cursor from C6 to C7. A word that is no address names this cell and
    // moves nothing, so 78 goes into C7.
    window.type("total\n78\n"); // a name for the cell
    EXPECT_EQ(window.book.value("C7"), "78");
}

TEST(Keyboard, ReturnsToTheSheetWhenAFieldIsGivenUp)
{
    AppWindow window;
    // The field with the selected range and the entries for font size and zoom have to behave
    // alike.
    const GtkWidget *fields[] = {window.wbcg->selection_descriptor, entry_of(window.wbc()->combos->font_size.get()),
                                 entry_of(window.wbc()->combos->zoom.get())};
    for (const GtkWidget *field : fields) {
        auto *entry = GTK_ENTRY(const_cast<GtkWidget *>(field));
        const std::string before = gtk_entry_get_text(entry);
        gtk_widget_grab_focus(GTK_WIDGET(entry));
        window.type("33");
        window.key(GDK_KEY_Escape);
        EXPECT_EQ(gtk_entry_get_text(entry), before);
        // If Escape had left the focus in the field, these letters would go there. Return stores
        // them in A1 and moves down, and Up goes back to A1 for the next field.
        window.type("f6");
        window.key(GDK_KEY_Return);
        window.key(GDK_KEY_Up);
        EXPECT_EQ(window.book.value("A1"), "f6");
        // The 33 typed into the size field was given up with Escape, so the cell keeps its size.
        EXPECT_EQ(mstyle_get_font_size(window.style()), 10);
    }
}

TEST(Keyboard, ReturnsToTheEditLineAndItsMarkedLetters)
{
    Hands hands; // on a display of its own, where no other test marks a text
    AppWindow window("abcdef");
    GtkEditable *line = GTK_EDITABLE(wbcg_get_entry(window.wbcg));
    window.key(GDK_KEY_F2);
    // Characters 4 to 6 of "abcdef" are "ef". They have to be marked again after the detour
    // through the size field.
    gtk_editable_select_region(line, 4, 6);
    GtkWidget *size = entry_of(window.wbc()->combos->font_size.get());
    gtk_widget_grab_focus(size); // marks its own text, and there is one marked text on a display
    window.type("20\n");
    EXPECT_EQ(gtk_window_get_focus(wbcg_toplevel(window.wbcg)), GTK_WIDGET(line));
    int start = 0, end = 0;
    gtk_editable_get_selection_bounds(line, &start, &end);
    EXPECT_EQ(std::pair(start, end), std::pair(4, 6));
    // The size must have reached the marked letters and no others, which is read from the
    // attributes of the text being edited.
    const Owned<PangoAttrIterator, pango_attr_iterator_destroy> run(
        pango_attr_list_get_iterator(wbcg_edit_get_markup(window.wbcg, false)));
    // Walks from run to run until one has a size. pango_attr_iterator_next() returns false at the
    // end, so the loop also stops when there is none.
    while (!pango_attr_iterator_get(run.get(), PANGO_ATTR_SIZE) && pango_attr_iterator_next(run.get()))
        ;
    // Pango counts in bytes and the entry in characters. Both give 4 and 6 here, as each letter
    // takes one byte.
    pango_attr_iterator_range(run.get(), &start, &end);
    EXPECT_EQ(std::pair(start, end), std::pair(4, 6));
}

TEST(Keyboard, SavingStoresWhatIsBeingTyped)
{
    const ScratchFolder folder;
    AppWindow window;
    const std::string uri = "file://" + folder / "a.quadrel";
    // Saving once gives the workbook a file, so that "FileSave" below has a place to write to and
    // needn't ask for one.
    ASSERT_TRUE(
        wb_view_save_as(window.wbcg->wb_view, qdl_file_saver_get_default(), uri.c_str(), QDL_CMD_CONTEXT(window.wbcg)));
    window.type("12");
    window.choose("FileSave");
    EXPECT_EQ(window.book.value("A1"), "12");
    // The order matters: had the text been stored after the file was written, the workbook would
    // be dirty again.
    EXPECT_FALSE(workbook_is_dirty(window.book.wb));
}

TEST(Keyboard, ReturnsToTheSheetAsSoonAsADialogIsAnswered)
{
    // In each text one line is for the dialog and one for the sheet. "80" is the column width and
    // "25" goes into A1; the empty line accepts the format dialog and "12345" goes into A2, where
    // the cursor has moved.
    static constexpr struct {
        const char *dialog, *typed;
    } cases[] = {{"ColumnSize", "80\n25\n"}, {"FormatCells", "\n12345\n"}};
    for (const bool is_opening : {false, true}) { // then what is typed first reaches the sheet
        Hands hands;
        AppWindow window;
        for (const auto &[dialog, typed] : cases) {
            gtk_action_activate(window.action(dialog));
            // The first round waits until the dialog has the keyboard. The second types at once,
            // so the keys have to be held for a dialog that is still opening.
            if (!is_opening) {
                ASSERT_TRUE(hands.wait_for([&] { return !gtk_window_is_active(wbcg_toplevel(window.wbcg)); }));
            }
            hands.type_ahead(typed);
            ASSERT_TRUE(hands.wait_for([&] { return gtk_window_is_active(wbcg_toplevel(window.wbcg)); })) << dialog;
        }
        EXPECT_EQ(window.book.value("A1") + "|" + window.book.value("A2"), "25|12345") << is_opening;
        EXPECT_NEAR(sheet_col_get_distance_pts(window.book.sheet(), 0, 1), 80, 0.5) << is_opening; // whole pixels
    }
}

TEST(Keyboard, IsForTheWindowThatOpens)
{
    Hands hands;
    AppWindow window;
    // Nothing waits for the new window here: "pears" is typed while it opens, and must reach its
    // first cell and not the window that was active before.
    gtk_action_activate(window.action("FileNew"));
    hands.type_ahead("pears\n");
    ASSERT_EQ(qdl_app_workbook_list().size(), 2u);
    Workbook *opened = nullptr;
    // The new workbook is found by elimination, being the one of the two that doesn't belong to
    // this window.
    for (Workbook *wb : qdl_app_workbook_list())
        if (wb != window.book.wb)
            opened = wb;
    // The cell may not exist until the text has arrived, so a missing one reads as empty while
    // waiting.
    const auto text = [&] {
        const Cell *cell = sheet_cell_get(opened->sheets.front(), 0, 0);
        return cell ? cell_get_entered_text(cell) : std::string();
    };
    EXPECT_TRUE(hands.wait_for([&] { return text() == "pears"; })) << text();
    EXPECT_FALSE(wbcg_is_editing(window.wbcg));
    gtk_window_present(wbcg_toplevel(window.wbcg)); // and who goes back types there
    ASSERT_TRUE(hands.wait_for([&] { return gtk_window_is_active(wbcg_toplevel(window.wbcg)); }));
    hands.type("plums\n");
    EXPECT_EQ(window.book.value("A1"), "plums");
    // AppWindow looks after its own window. The second one is found through its workbook and
    // destroyed here, and settling lets that take effect before the test ends.
    WorkbookControl *other = nullptr;
    workbook_each_control(opened, [&](WorkbookControl *wbc) { other = wbc; });
    gtk_widget_destroy(WORKBOOK_CONTROL_GUI(other)->toplevel);
    hands.settle();
}

TEST(Keyboard, GoesThroughADialogThatOpensAsThroughAnOpenOne)
{
    // GTK criticals end the process while this test runs, so keys that reach a half-built dialog
    // can't pass unnoticed. The former mask is put back at the end.
    const GLogLevelFlags before = g_log_set_always_fatal(GLogLevelFlags(G_LOG_FATAL_MASK | G_LOG_LEVEL_CRITICAL));
    Hands hands;
    AppWindow window;
    std::string reached[2];
    // The first round lets the dialog open completely before Tab is pressed three times, the
    // second presses at once. Both have to arrive at the same widget.
    for (const bool ahead : {false, true}) {
        gtk_action_activate(window.action("FilePageSetup"));
        if (!ahead)
            window.settle();
        ahead ? hands.type_ahead("\t\t\t") : hands.type("\t\t\t");
        const OpenDialog dialog("print-setup");
        hands.settle();
        // The bool serves as index: 0 holds the widget reached in the open dialog, 1 the one
        // reached by typing ahead. The names are compared because each round has a dialog of its
        // own.
        reached[ahead] = gtk_buildable_get_name(GTK_BUILDABLE(gtk_window_get_focus(GTK_WINDOW(dialog.dialog))));
        for (int i = 0; i < 2; ++i) // one of the pages begins with a number
            hands.key(GDK_KEY_Page_Down, GDK_CONTROL_MASK);
        hands.settle();
        // Pages count from zero, so two steps from the first page lead to page 2.
        EXPECT_EQ(gtk_notebook_get_current_page(GTK_NOTEBOOK(dialog["print-setup-notebook"])), 2);
        hands.key(GDK_KEY_Escape);
        hands.settle();
    }
    EXPECT_EQ(reached[1], reached[0]);
    g_log_set_always_fatal(before);
}

// As somebody types who doesn't look: a message opens meanwhile. What was typed into it stands where it would without the message.
TEST(Keyboard, AnswersNoMessageThatNobodyHasRead)
{
    // ACCEPT leaves the wrong formula as a text, MEND goes back to correct it and stores it with
    // Return, and MEND_AND_SAVE stores it with Ctrl+S.
    enum Answer { ACCEPT, MEND, MEND_AND_SAVE };
    for (const Answer answer : {ACCEPT, MEND, MEND_AND_SAVE}) {
        Hands hands;
        const ScratchFolder folder;
        AppWindow window("1\n2");
        const std::string uri = "file://" + folder / "a.quadrel";
        ASSERT_TRUE(wb_view_save_as(window.wbcg->wb_view, qdl_file_saver_get_default(), uri.c_str(),
                                    QDL_CMD_CONTEXT(window.wbcg)));
        window.click("B1");
        // Looks every 20 ms for the message that the misspelt function brings up. The lambda
        // captures nothing, as GLib takes a plain function, so the answer travels in the data
        // pointer.
        const auto go_on = [](void *answer) -> gboolean {
            if (!modal_dialog())
                return G_SOURCE_CONTINUE;
            // These lines are meant for B2 and B3, and the empty one passes over B4, so the cursor
            // ends in B5. The check behind it shows that neither the space nor Return has pressed
            // a button of the message.
            Hands::current->type_ahead("=B1&3\n=B2 &4\n\n"); // with a space, which presses buttons
            EXPECT_TRUE(modal_dialog());
            // The pause separates keys that were typed blindly from an answer. After it Return
            // counts as one.
            run_for(0.8); // who reads it answers with Enter, or chooses to mend the text
            if (GPOINTER_TO_INT(answer) != ACCEPT)
                gtk_dialog_response(modal_dialog(), GTK_RESPONSE_YES);
            else
                Hands::current->type_ahead("\n");
            return G_SOURCE_REMOVE;
        };
        g_timeout_add(20, go_on, GINT_TO_POINTER(answer));
        hands.type("=sumn(A1:A2)\n");
        EXPECT_FALSE(modal_dialog());
        // While the formula is being mended the lines typed ahead are held back, so B2 is still
        // empty.
        if (answer != ACCEPT) {
            EXPECT_EQ(window.book.value("B2"), "");
            // The misspelt name is marked, so "sum" replaces "sumn" and the arguments stay.
            hands.type("sum"); // in place of what is wrong
        }
        if (answer == MEND_AND_SAVE) { // the cursor stays, and the next text would replace the formula
            hands.key(GDK_KEY_s, GDK_CONTROL_MASK);
            hands.settle();
            // Both parts are checked in one string: B1 has the mended formula, and B2 adds nothing
            // because the held lines weren't let into it.
            EXPECT_EQ(window.book.entered("B1") + window.book.value("B2"), "=sum(A1:A2)");
            continue;
        }
        if (answer == MEND)
            hands.type("\n");
        EXPECT_TRUE(hands.wait_for([&] { return window.selection() == "$B$5"; })) << window.selection();
        // Mended, the formula adds 1 and 2. Accepted as it was, it remains a text and is its own
        // value.
        EXPECT_EQ(window.book.value("B1"), answer == MEND ? "3" : "=sumn(A1:A2)");
        // The second formula was typed as "=B2 &4" and is shown without the space, which tells
        // that it was read as a formula.
        EXPECT_EQ(window.book.entered("B2") + window.book.entered("B3"), "=B1&3=B2&4");
    }
}

// The dialog stays open for the next match.
TEST(Keyboard, CorrectsWhatWasFound)
{
    Hands hands;
    AppWindow window("Tea | 3\nHoney | 19\nMilk | 7\nHoney | 4");
    window.choose("EditFind");
    ASSERT_TRUE(hands.wait_for([&] { return !gtk_window_is_active(wbcg_toplevel(window.wbcg)); }));
    hands.type("Honey\n");
    EXPECT_EQ(window.selection(), "$A$2");
    const OpenDialog dialog(window, "search-dialog");
    // The dialog is moved off the cells, so that the click on B2 reaches the sheet.
    gtk_window_move(GTK_WINDOW(dialog.dialog), 500, 300);
    hands.settle();
    window.click("B2");
    hands.type("25\n");
    EXPECT_EQ(window.book.value("B2"), "25");
    (void)cmd_delete_rows(window.wbcg, window.book.sheet(), 1, 1);
    // Row index 1 is row 2, so the deletion took the first "Honey" with it. The second has moved
    // from A4 to A3, and the search must go by the sheet as it is now.
    gtk_button_clicked(GTK_BUTTON(dialog["next_button"]));
    EXPECT_EQ(window.selection(), "$A$3"); // it has moved up
}

// Who typed the right text into the message types it once more behind "Re-Edit", or lets it be. What was typed behind a click was
// meant for the cell that was clicked, which the message kept from being chosen.
TEST(Keyboard, PutsNoCorrectionThatWasTypedIntoTheMessageIntoTheNextCell)
{
    // The first two ways type into the message right after it opens and then choose "Re-Edit". The
    // third waits, types, and leaves the formula as it was.
    enum Way { AT_ONCE, BEHIND_A_CLICK, HAVING_READ_IT };
    for (const Way way : {AT_ONCE, BEHIND_A_CLICK, HAVING_READ_IT}) {
        Hands hands;
        AppWindow window("1\n2");
        window.click("B1");
        // It captures the test's variables, so it can't be a plain callback itself. The timer gets
        // its address, which stays valid because the message is answered before the round ends.
        const std::function<void()> type_on = [&] {
            if (way == BEHIND_A_CLICK)
                window.click("D1");
            else if (way == HAVING_READ_IT)
                run_for(1.8);
            // The text for D1 and the complete formula are both typed while the message is open.
            // Neither may turn up in a cell by itself.
            hands.type(way == BEHIND_A_CLICK ? "12\n" : "=sum(A1:A2)\n");
            gtk_dialog_response(modal_dialog(), way == HAVING_READ_IT ? GTK_RESPONSE_NO : GTK_RESPONSE_YES);
        };
        const auto correct = [](void *type_on) -> gboolean {
            if (!modal_dialog())
                return G_SOURCE_CONTINUE;
            (*static_cast<const std::function<void()> *>(type_on))();
            return G_SOURCE_REMOVE;
        };
        g_timeout_add(20, correct, const_cast<std::function<void()> *>(&type_on));
        hands.type("=sumn(A1:A2)\n");
        // After "Re-Edit" the marked name is replaced by "sum" and Return stores the formula.
        // After the other answer there is nothing left to edit, and typing would go into B2.
        if (way != HAVING_READ_IT)
            hands.type("sum\n");
        hands.settle();
        EXPECT_EQ(window.book.entered("B1"), way == HAVING_READ_IT ? "=sumn(A1:A2)" : "=sum(A1:A2)");
        // An empty B2 with the cursor on it means that the typed correction was dropped and the
        // click on D1 had no effect.
        EXPECT_EQ(window.book.entered("B2") + window.selection(), "$B$2") << way;
    }
}

TEST(Keyboard, UnderlinesWithinATextAndDeletesNothing)
{
    Hands hands;
    AppWindow window("paid");
    // F2 puts the cursor behind "paid". Ctrl+U with no letters marked then applies to what is
    // typed next and leaves the letters before it as they are.
    hands.key(GDK_KEY_F2);
    hands.key(GDK_KEY_u, GDK_CONTROL_MASK);
    hands.type(" now\n");
    hands.settle();
    EXPECT_EQ(window.book.value("A1"), "paid now");
    // " now" takes up bytes 4 to 8 of "paid now", so the underline begins with the space and
    // doesn't touch "paid".
    EXPECT_EQ(sheet_cell_get(window.book.sheet(), 0, 0)->value->fmt->format, "@[underline=single:4:8]");
}

// Another program takes its time to hand over what was copied there.
TEST(Keyboard, WaitsForWhatIsPasted)
{
    Hands hands;
    AppWindow window;
    static const GtkTargetEntry targets[] = {{const_cast<char *>("UTF8_STRING"), 0, 0}};
    // The clipboard gets a function in place of a text, so the text is made when the paste asks
    // for it.
    gtk_clipboard_set_with_data(
        gtk_clipboard_get(GDK_SELECTION_CLIPBOARD), targets, 1,
        [](GtkClipboard *, GtkSelectionData *data, guint, gpointer) {
            // Keys are pressed while the paste is still waiting for its text. They have to be held
            // until "pears" is in A1; then Return moves on, "total" goes into A2 and the cursor
            // ends in A3.
            Hands::current->type("\ntotal\n");
            gtk_selection_data_set_text(data, "pears", -1);
        },
        [](GtkClipboard *, gpointer) {}, nullptr);
    hands.key(GDK_KEY_v, GDK_CONTROL_MASK);
    EXPECT_TRUE(hands.wait_for([&] { return window.book.value("A2") == "total"; }));
    EXPECT_EQ(window.book.value("A1") + window.selection(), "pears$A$3");
    // The clipboard is shared with later tests, so the offer made here is withdrawn.
    gtk_clipboard_clear(gtk_clipboard_get(GDK_SELECTION_CLIPBOARD));
}

// Something that needs an answer has opened.
static bool has_question()
{
    const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
    // A window counts when it is both modal and mapped, so dialogs that are merely prepared or
    // hidden are passed over.
    for (const GList *link = windows.get(); link; link = link->next)
        if (gtk_window_get_modal(GTK_WINDOW(link->data)) && gtk_widget_get_mapped(GTK_WIDGET(link->data)))
            return true;
    return false;
}

TEST(Keyboard, ClicksBehindTheQuestionAboutAPastedTextAreNone)
{
    Hands hands;
    AppWindow window;
    const StfWizards before = stf_get_wizards();
    // With stf_dialog in place, pasting a text opens its question. The former wizards are kept and
    // put back below, since the setting outlives the window.
    stf_set_wizards({stf_dialog, nullptr});
    gtk_clipboard_set_text(gtk_clipboard_get(GDK_SELECTION_CLIPBOARD), "1\n2\n", -1);
    bool clicked = false;
    const std::function<void()> click = [&] { clicked = true, window.click("A3"); };
    g_timeout_add(
        20,
        [](void *click) -> gboolean {
            if (!has_question())
                return G_SOURCE_CONTINUE;
            (*static_cast<const std::function<void()> *>(click))();
            // The click on A3 has been made by now, behind the open question. The question is
            // cancelled after that, so the click can't be put down to a dialog that had already
            // gone.
            answer_next(GTK_RESPONSE_CANCEL);
            return G_SOURCE_REMOVE;
        },
        const_cast<std::function<void()> *>(&click));
    hands.key(GDK_KEY_v, GDK_CONTROL_MASK);
    // No question is open at the beginning either. Without the flag the wait could end before the
    // paste had asked anything.
    EXPECT_TRUE(hands.wait_for([&] { return clicked && !has_question(); }));
    hands.settle();
    stf_set_wizards(before);
    EXPECT_EQ(window.selection(), "$A$1");
    gtk_clipboard_clear(gtk_clipboard_get(GDK_SELECTION_CLIPBOARD));
}

TEST(Keyboard, CarriesOutNoDialogWithWhatIsMeantForACell)
{
    Hands hands;
    AppWindow window("1 | 2\n3 | 4");
    // The window goes into the corner and each dialog to x = 640, so that A2 and the edit line
    // stay uncovered and can be clicked.
    gtk_window_move(wbcg_toplevel(window.wbcg), 0, 0);
    window.settle();
    for (const char *opens :
         {"EditDeleteCells", "ColumnSize", "InsertHyperlink", "EditReplace", "RandomGenerator", "DataSort"}) {
        window.select("A1");
        window.choose(opens);
        ASSERT_TRUE(hands.wait_for([&] { return !gtk_window_is_active(wbcg_toplevel(window.wbcg)); })) << opens;
        GtkWidget *dialog = wbcg_edit_get_guru(window.wbcg);
        gtk_window_move(GTK_WINDOW(dialog), 640, 0);
        hands.settle();
        // The whole workbook is recorded with the dialog open. Any change made by the typed text,
        // in whatever cell or setting, makes the later comparison fail.
        const std::string before = snapshot(window.book.wb);
        // The Tab would lead through the fields of a dialog and Return would press its button,
        // while "25" could pass for a width or a count. Both texts are typed after a click on the
        // sheet and again after one in the edit line.
        for (const char *typed : {"milk\tbread\n", "25\n"}) {
            window.click("A2"); // beside it
            ASSERT_TRUE(gtk_window_is_active(wbcg_toplevel(window.wbcg))) << opens;
            hands.type(typed);
            hands.click(GTK_WIDGET(wbcg_get_entry(window.wbcg))); // nor in the edit line
            ASSERT_TRUE(gtk_window_is_active(wbcg_toplevel(window.wbcg))) << opens;
            hands.type(typed);
            EXPECT_EQ(snapshot(window.book.wb), before) << opens << ": " << typed;
            // The dialog must also still be there, and be the same one: neither carried out nor
            // closed by Return.
            ASSERT_EQ(wbcg_edit_get_guru(window.wbcg), dialog) << opens << ": " << typed;
        }
        gtk_widget_destroy(dialog);
        hands.settle();
    }
}

TEST(Keyboard, NamesATabBeforeAnythingElseIsDone)
{
    Hands hands;
    const ScratchFolder folder;
    AppWindow window("[One]\n1\n[Two]\n2");
    const std::string uri = "file://" + folder / "a.quadrel";
    ASSERT_TRUE(
        wb_view_save_as(window.wbcg->wb_view, qdl_file_saver_get_default(), uri.c_str(), QDL_CMD_CONTEXT(window.wbcg)));
    // The name is typed without Return, so it is still being edited when the helper ends. Whatever
    // the test does next has to store it first.
    const auto rename = [&](const char *name) {
        hands.point(wbcg_cur_scg(window.wbcg)->label);
        hands.double_click();
        hands.type(name);
    };
    const auto name = [&] { return std::string(wbcg_cur_sheet(window.wbcg)->name_unquoted.c_str()); };
    rename("Budget");
    hands.key(GDK_KEY_s, GDK_CONTROL_MASK);
    EXPECT_EQ(name(), "Budget");
    // The name was stored before the file was written, or the workbook would be dirty.
    EXPECT_FALSE(workbook_is_dirty(window.book.wb));

    rename("Costs");
    // Ctrl+F stores the name as well, and "pears" then goes into the search dialog and not behind
    // "Costs".
    hands.key(GDK_KEY_f, GDK_CONTROL_MASK);
    hands.type("pears");
    EXPECT_EQ(name(), "Costs");
    gtk_widget_destroy(wbcg_edit_get_guru(window.wbcg));
    ASSERT_TRUE(hands.wait_for([&] { return gtk_window_is_active(wbcg_toplevel(window.wbcg)); }));

    rename("Two"); // there is one
    // Pressing the mouse on D8 ends the renaming, which is refused with a message because "Two" is
    // taken. The timer answers it, as the test itself can't go on while it is open.
    g_timeout_add(
        20,
        [](void *) -> gboolean {
            if (!has_question())
                return G_SOURCE_CONTINUE;
            // The button went down on the sheet and comes up while the message is open, so the
            // sheet doesn't see the release.
            Hands::current->release(); // the message has it
            answer_next(GTK_RESPONSE_OK);
            return G_SOURCE_REMOVE;
        },
        nullptr);
    window.press("D8");
    hands.type("more\n");
    // The tab keeps its former name, and the press on D8 still counts, as "more" goes into that
    // cell.
    EXPECT_EQ(name() + window.book.value("D8"), "Costsmore");
}

TEST(Keyboard, GoesOnWithANameAfterItsMenu)
{
    Hands hands;
    AppWindow window("[One]\n1");
    hands.point(wbcg_cur_scg(window.wbcg)->label);
    hands.double_click();
    hands.type("Bud");
    // The third button opens the menu of the tab while "Bud" is being typed. Escape closes the
    // menu but must not end the renaming.
    hands.click(3);
    hands.key(GDK_KEY_Escape);
    // End puts the cursor behind "Bud" again, so that "get" is added and doesn't replace letters
    // that may be marked.
    hands.key(GDK_KEY_End);
    hands.type("get\n");
    EXPECT_STREQ(wbcg_cur_sheet(window.wbcg)->name_unquoted.c_str(), "Budget");
}

TEST(Keyboard, IsntTakenByAMenuThatCantOpen)
{
    Hands hands;
    AppWindow window;
    // A second connection to the display counts as another client. While it holds the pointer, GTK
    // can't grab it for a menu.
    Display *manager = XOpenDisplay(gdk_display_get_name(gdk_display_get_default()));
    // Without this grab the menu would simply open and the test would show nothing, so it is
    // asserted.
    ASSERT_EQ(XGrabPointer(manager, DefaultRootWindow(manager), false, ButtonPressMask, GrabModeAsync, GrabModeAsync,
                           None, None, CurrentTime),
              GrabSuccess);
    hands.key(GDK_KEY_o, GDK_MOD1_MASK);
    // Closing the connection releases the grab. The keys typed afterwards must go to the cell and
    // not to the menu that failed to open.
    XCloseDisplay(manager);
    hands.type("typed\n");
    EXPECT_EQ(window.book.value("A1"), "typed");
    hands.key(GDK_KEY_e, GDK_MOD1_MASK); // it opens as before
    EXPECT_TRUE(GTK_IS_MENU(gtk_grab_get_current()));
    hands.key(GDK_KEY_Escape);
}

TEST(Keyboard, LeavesADrawingWithAJump)
{
    Hands hands;
    AppWindow window;
    window.choose("CreateRectangle");
    window.drag("B2", "C4");
    // The drawing has to be selected to begin with, as the test is about leaving it.
    ASSERT_FALSE(wbcg_cur_scg(window.wbcg)->selected_objects.empty());
    hands.click(window.wbcg->selection_descriptor);
    hands.type("B9\ntyped\n");
    EXPECT_EQ(window.book.value("B9"), "typed");
    // The text is in B9 and the rectangle still exists, so the keys went to the cell and did
    // nothing to the object.
    EXPECT_EQ(window.book.sheet()->sheet_objects.size(), 1u);
}

TEST(Keyboard, GoesOnTypingWhileAColumnIsSized)
{
    Hands hands;
    AppWindow window;
    // The text isn't stored yet: sizing the column happens in the middle of typing it.
    window.type("a long");
    GtkWidget *header = GTK_WIDGET(wbcg_cur_scg(window.wbcg)->pane[0].col_header.canvas);
    const double before = sheet_col_get_distance_pts(window.book.sheet(), 0, 1);
    // One pixel left of the border between A and B is where the column can be taken hold of. The
    // place is computed from the width, so it doesn't depend on the default size.
    hands.point(header, sheet_colrow_get_distance_pixels(window.book.sheet(), true, 0, 1) - 1, 8);
    hands.press();
    hands.nudge(40, 0);
    hands.release();
    hands.type(" text\n");
    EXPECT_EQ(window.book.value("A1"), "a long text");
    // The mouse moves 40 pixels but the width is in points, which depend on the resolution. At 96
    // dots per inch that is 30 points, so a growth of more than 20 leaves room.
    EXPECT_GT(sheet_col_get_distance_pts(window.book.sheet(), 0, 1), before + 20);
}

TEST(Keyboard, TypesTheNextPlaceOverTheLastOne)
{
    Hands hands;
    AppWindow window;
    window.choose("EditGoto");
    ASSERT_TRUE(hands.wait_for([&] { return !gtk_window_is_active(wbcg_toplevel(window.wbcg)); }));
    // The dialog stays open after the first jump with its text ready to be replaced. Otherwise the
    // second address would be added to the first, as in "B5D7".
    hands.type("B5\nD7\n");
    EXPECT_EQ(window.selection(), "$D$7");
    gtk_widget_destroy(wbcg_edit_get_guru(window.wbcg));
}

// As quickly as somebody types who doesn't look.
TEST(Keyboard, LeadsThroughTheArgumentsOfAFunction)
{
    Hands hands;
    AppWindow window("5\n6");
    // Both Tab and Return lead from one argument to the next. The Returns at the end leave the
    // last field and finish the dialog, and the arguments appear in the formula separated by
    // commas.
    for (const auto &[keys, formula] : {std::pair("A1\t7\t3\n\n\n", "=sum(A1,7,3)"), {"A1\n7\n\n\n", "=sum(A1,7)"}}) {
        window.click("B2");
        dialog_formula_guru(window.wbcg, qdl_func_lookup("sum", nullptr));
        ASSERT_TRUE(hands.wait_for([&] { return !gtk_window_is_active(wbcg_toplevel(window.wbcg)); }));
        hands.type_ahead(keys);
        EXPECT_TRUE(hands.wait_for([&] { return window.book.entered("B2") == formula; })) << window.book.entered("B2");
        // B2 is emptied so that the next round begins with a new formula and its wait can't be met
        // by the old one.
        window.book.type("B2", "");
    }
    window.click("B2");
    dialog_formula_guru(window.wbcg, qdl_func_lookup("sum", nullptr));
    ASSERT_TRUE(hands.wait_for([&] { return !gtk_window_is_active(wbcg_toplevel(window.wbcg)); }));
    gtk_window_move(GTK_WINDOW(wbcg_edit_get_guru(window.wbcg)), 300, 0);
    hands.settle();
    // A click on a cell enters its address into the current argument. Tab keeps it and goes on to
    // the next field, where 9 is typed.
    window.click("A1"); // which isn't typed over after Tab
    hands.type("\t9\n\n");
    window.click("A1"); // while no argument is being typed
    hands.type("\t");
    EXPECT_TRUE(wbcg_edit_get_guru(window.wbcg));
    hands.type("\n");
    // The second click on A1 came when no argument was being typed and left no trace: the formula
    // has A1 once, then 9.
    EXPECT_EQ(window.book.entered("B2"), "=sum(A1,9)");

    window.click("C2");
    dialog_formula_guru(window.wbcg, qdl_func_lookup("sum", nullptr));
    GtkWidget *guru = wbcg_edit_get_guru(window.wbcg);
    ASSERT_TRUE(hands.wait_for([&] { return gtk_window_is_active(GTK_WINDOW(guru)); }));
    gtk_window_move(GTK_WINDOW(guru), 300, 0);
    hands.settle();
    hands.click(widget_by_id(guru, "zoom"));
    hands.settle();
    window.click("A2"); // goes on into the argument also when the dialog is compact
    hands.click(widget_by_id(guru, "ok_button"));
    EXPECT_EQ(window.book.entered("C2"), "=sum(A2)");

    window.book.type("B2", "");
    window.click("B2");
    dialog_formula_guru(window.wbcg, qdl_func_lookup("sum", nullptr));
    ASSERT_TRUE(hands.wait_for([&] { return !gtk_window_is_active(wbcg_toplevel(window.wbcg)); }));
    // The argument isn't finished with Tab or Return. wbcg_finish_typing() has to complete it and
    // put the formula into the cell.
    hands.type("A2*2");
    EXPECT_TRUE(wbcg_finish_typing(window.wbcg)); // the window is going to be closed
    EXPECT_EQ(window.book.entered("B2"), "=sum(A2*2)");
}

TEST(Keyboard, WaitsWhileTheWindowIsAtWork)
{
    Hands hands;
    AppWindow window;
    QdlCmdContext *context = QDL_CMD_CONTEXT(window.wbcg);
    qdl_cmd_context_set_sensitive(context, false);
    // While the window is insensitive the keys are kept and nothing reaches A1 yet.
    hands.type("12\n34");
    window.click("C3");
    EXPECT_EQ(window.book.value("A1"), "");
    qdl_cmd_context_set_sensitive(context, true);
    hands.type("5\n");
    // After the release the keys are played in order: 12 into A1, then 34 as the beginning of A2.
    // The click on C3 wasn't kept, so the 5 typed later still joins the 34.
    EXPECT_EQ(window.book.value("A1") + "|" + window.book.value("A2"), "12|345");
}

TEST(Keyboard, GoesIntoTheTextWithF2AndBackToPointing)
{
    Hands hands;
    // Three empty lines put the 3 into D4, the left neighbour of the cell that is edited.
    AppWindow window("\n\n\n | | | 3");
    window.click("E4");
    hands.type("abcdf");
    hands.key(GDK_KEY_F2);
    // After F2 the arrow moves within the text, so "e" goes between "d" and "f". Without it Left
    // would store "abcdf" and go to D4, where "e" would replace the 3.
    hands.key(GDK_KEY_Left);
    hands.type("e\n");
    EXPECT_EQ(window.book.value("D4") + window.book.value("E4"), "3abcdef");

    hands.type("=1+"); // a click here, soon after the first, would be a double one
    hands.key(GDK_KEY_F2);
    hands.key(GDK_KEY_Left);
    hands.key(GDK_KEY_End);
    // The first F2 made the arrows move in the text; this one makes them point again. From E5, Up
    // leads to E4 and Left to D4, so the formula is 1 plus 3.
    hands.key(GDK_KEY_F2);
    hands.key(GDK_KEY_Up);
    hands.key(GDK_KEY_Left);
    hands.type("\n");
    EXPECT_EQ(window.book.value("E5"), "4");
}

TEST(Keyboard, SearchesForWhatIsTypedBesideTheMatches)
{
    Hands hands;
    AppWindow window("pear\nplum\nfig");
    window.choose("EditFind");
    ASSERT_TRUE(hands.wait_for([&] { return !gtk_window_is_active(wbcg_toplevel(window.wbcg)); }));
    // The first word matches nothing. Its text has to give way to the next word, which is found in
    // A2.
    hands.type("plmu\nplum\n");
    EXPECT_EQ(window.selection(), "$A$2");
    hands.key(GDK_KEY_Escape);
}

TEST(Keyboard, StoresAWholeFormulaWithAnArrow)
{
    Hands hands;
    AppWindow window("1 | 2\n3 | 4");
    const auto press = [&](std::initializer_list<guint> keys) {
        for (const guint key : keys)
            hands.key(key);
    };
    window.click("C1");
    // A complete formula is stored by an arrow, which also moves the cursor to C2.
    hands.type("=A1+B1");
    press({GDK_KEY_Down}); // as it does after a number
    // After "+" something is missing, so the arrows point. Left of C2 is B2, F4 makes it $B$2, and
    // Up moves on to $B$1 and keeps the dollar signs.
    hands.type("=A2+");
    press({GDK_KEY_Left, GDK_KEY_F4, GDK_KEY_Up, GDK_KEY_Return}); // which points
    hands.type("=A1+B1");
    // The formula is complete, so F2 is pressed twice: into the text, then back to pointing. Up
    // from C3 gives C2, which takes the place of B1.
    press({GDK_KEY_F2, GDK_KEY_F2, GDK_KEY_Up, GDK_KEY_Return}); // and so it does when it is asked to
    // The percent sign ends an operand, so this formula is complete too and Down stores it.
    hands.type("=A1*19%");
    press({GDK_KEY_Down});
    EXPECT_EQ(window.book.entered("C1") + window.book.entered("C2") + window.book.entered("C3") +
                  window.book.entered("C4"),
              "=A1+B1=A2+$B$1=A1+C2=A1*19%");
}

TEST(Keyboard, IsntTakenBySavingAutomatically)
{
    const ScratchFolder folder;
    AppWindow window("1");
    workbook_set_dirty(window.book.wb, true);
    wbcg_autosave_set(window.wbcg, 1, false);
    bool asked = false;
    // Should a question open after all, it is noted and cancelled, so that the test fails and
    // doesn't hang.
    const guint watch = g_timeout_add(
        50,
        [](void *asked) -> gboolean {
            if (has_question()) {
                *static_cast<bool *>(asked) = true;
                answer_next(GTK_RESPONSE_CANCEL);
            }
            return G_SOURCE_CONTINUE;
        },
        &asked);
    // The workbook has no file yet. Saving automatically then leaves it as it is, still dirty, and
    // doesn't interrupt with a question for a name.
    wbcg_autosave(window.wbcg);
    g_source_remove(watch);
    EXPECT_FALSE(asked);
    EXPECT_TRUE(workbook_is_dirty(window.book.wb));

    const std::string uri = "file://" + folder / "a.quadrel";
    ASSERT_TRUE(
        wb_view_save_as(window.wbcg->wb_view, qdl_file_saver_get_default(), uri.c_str(), QDL_CMD_CONTEXT(window.wbcg)));
    // Saving has cleared the mark, so it is set again. With a file to write to, the same call now
    // saves.
    workbook_set_dirty(window.book.wb, true);
    wbcg_autosave(window.wbcg);
    EXPECT_FALSE(workbook_is_dirty(window.book.wb));
}

TEST(Keyboard, LosesNoCommentWhenTheWindowCloses)
{
    const ScratchFolder folder;
    AppWindow window("1");
    const std::string uri = "file://" + folder / "a.quadrel";
    ASSERT_TRUE(
        wb_view_save_as(window.wbcg->wb_view, qdl_file_saver_get_default(), uri.c_str(), QDL_CMD_CONTEXT(window.wbcg)));
    window.choose("InsertComment");
    GtkWidget *dialog = wbcg_edit_get_guru(window.wbcg);
    GtkTextView *text = GTK_TEXT_VIEW(gtk_window_get_focus(GTK_WINDOW(dialog)));
    // With an empty comment there is nothing to ask about. The dialog is still used below, so
    // agreeing to close doesn't destroy it here.
    EXPECT_FALSE(refused(wbcg_close_control(window.wbcg))) << "nothing was typed";
    gtk_text_buffer_insert_at_cursor(gtk_text_view_get_buffer(text), "why", -1);

    // The answer is arranged beforehand because the question opens within wbcg_close_control().
    // Cancelling refuses to close and leaves the dialog with its text.
    answer_next(GTK_RESPONSE_CANCEL);
    EXPECT_TRUE(refused(wbcg_close_control(window.wbcg)));
    ASSERT_EQ(wbcg_edit_get_guru(window.wbcg), dialog);
    EXPECT_EQ(quadrel_textview_get_text(text), "why");

    // This time the comment goes into A1 and the workbook is saved after that, so it isn't dirty
    // although the comment is new.
    answer_next(GTK_RESPONSE_YES);
    EXPECT_FALSE(refused(wbcg_close_control(window.wbcg)));
    constexpr CellPos a1 = {0, 0};
    const auto *comment = static_cast<QdlComment *>(cell_has_comment_pos(window.book.sheet(), &a1));
    ASSERT_TRUE(comment);
    EXPECT_STREQ(cell_comment_text_get(comment), "why");
    EXPECT_FALSE(workbook_is_dirty(window.book.wb));
}

TEST(Keyboard, OnTheScreenLeavesTheButtonsOfOpenDialogsInSight)
{
    Hands hands;
    gtk_init(nullptr, nullptr);
    GtkWidget *dialog = gtk_dialog_new(), *tall = gtk_label_new("Contents");
    GtkWidget *button = quadrel_dialog_add_button(GTK_DIALOG(dialog), "Answer", nullptr, GTK_RESPONSE_OK);
    // Measured before any space is taken away, so the heights below are parts of the whole work
    // area.
    const GdkRectangle whole = work_area_of(dialog);
    // Contents of three quarters of the height can't fit into half of it. The dialog has to give
    // way for its button to stay in sight.
    gtk_widget_set_size_request(tall, 100, whole.height * 3 / 4);
    gtk_container_add(GTK_CONTAINER(gtk_dialog_get_content_area(GTK_DIALOG(dialog))), tall);
    gtk_widget_show_all(gtk_bin_get_child(GTK_BIN(dialog)));
    dialog_fit_screen(GTK_WINDOW(dialog));
    gtk_widget_show(dialog);
    hands.settle();
    // A button draws in the window of its parent, so its allocation is relative to that one. The
    // origin of the window, the place within it and the height add up to the lower edge on the
    // screen.
    const auto bottom = [button] {
        int y;
        gdk_window_get_origin(gtk_widget_get_window(button), nullptr, &y);
        GtkAllocation place;
        gtk_widget_get_allocation(button, &place);
        return y + place.y + place.height;
    };
    // A dock window that reserves the lower half stands for the keyboard on the screen. It is
    // realized first, because the property needs a window to be set on.
    GtkWidget *keyboard = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_type_hint(GTK_WINDOW(keyboard), GDK_WINDOW_TYPE_HINT_DOCK);
    gtk_widget_realize(keyboard);
    // GDK takes properties of format 32 as an array of longs, also where a long has 64 bits, hence
    // gulong.
    const gulong edges[] = {0, 0, 0, gulong(whole.height / 2)}; // left, right, top, bottom
    gdk_property_change(gtk_widget_get_window(keyboard), gdk_atom_intern("_NET_WM_STRUT", false),
                        gdk_atom_intern("CARDINAL", false), 32, GDK_PROP_MODE_REPLACE,
                        reinterpret_cast<const guchar *>(edges), int(std::size(edges)));
    gtk_widget_show(keyboard);
    EXPECT_TRUE(hands.wait_for([&] { return bottom() <= whole.height / 2; }));
    gtk_widget_destroy(keyboard);
    // Once the dock is gone its space is free, and the dialog has to take back the height it gave
    // up.
    EXPECT_TRUE(hands.wait_for([&] { return bottom() >= whole.height * 3 / 4; }));
    gtk_widget_destroy(dialog);
}

TEST(Dialogs, WhoseContentsScrollGrowWithThem)
{
    Hands hands;
    gtk_init(nullptr, nullptr);
    GtkWidget *dialog = gtk_dialog_new(), *tall = gtk_label_new("Contents");
    quadrel_dialog_add_button(GTK_DIALOG(dialog), "Answer", nullptr, GTK_RESPONSE_OK);
    gtk_container_add(GTK_CONTAINER(gtk_dialog_get_content_area(GTK_DIALOG(dialog))), tall);
    gtk_widget_show_all(gtk_bin_get_child(GTK_BIN(dialog)));
    gtk_widget_set_size_request(tall, 100, 100);
    int rest;
    gtk_widget_get_preferred_height(dialog, &rest, nullptr);
    // rest first holds the dialog with contents of 100 pixels; less those, it is the height of
    // everything around them. If the dialog wants 160 pixels and the work area has 1000, the
    // contents may have up to 940.
    const int tallest = work_area_of(dialog).height - (rest - 100);
    gtk_widget_set_size_request(tall, 100, tallest - 64); // there is room, but hardly for a message
    dialog_fit_screen(GTK_WINDOW(dialog));
    gtk_widget_show(dialog);
    hands.settle();
    const auto height = [dialog] {
        int height;
        gtk_window_get_size(GTK_WINDOW(dialog), nullptr, &height);
        return height;
    };
    const int before = height();
    // From 64 below the limit to 44 below it are 20 pixels more, which the window has to gain as
    // it still fits.
    gtk_widget_set_size_request(tall, 100, tallest - 44);
    EXPECT_TRUE(hands.wait_for([&] { return height() == before + 20; })) << height() - before;

    gtk_window_resize(GTK_WINDOW(dialog), 200, before / 2); // by hand: it grows by what comes, and no more
    EXPECT_TRUE(hands.wait_for([&] { return height() == before / 2; }));
    // Another 4 pixels are added after the window was halved by hand. It grows by those 4 and
    // doesn't jump back to the height that would show everything.
    gtk_widget_set_size_request(tall, 100, tallest - 40);
    EXPECT_TRUE(hands.wait_for([&] { return height() == before / 2 + 4; })) << height() - before;
    gtk_widget_destroy(dialog);
}
