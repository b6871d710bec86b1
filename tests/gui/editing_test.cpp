/*
 * Types, clicks and drags in a real spreadsheet window and compares the cells, the edit line, the
 * selection and the undo list with what a user should find. The tests build their windows from a
 * text in which "[One]" begins a sheet, a line is a row and " | " parts the columns. Keys go
 * through the window; commands that stand for another window go to the book directly. An expected
 * dialog gets its answer before the key that raises it, and settle() comes where later steps
 * depend on finished layout or a proposal. The input method and the clipboard outlive a single
 * test.
 */
#include "core/sheet/sort.h"
#include "support/answer_next.h"
#include "support/comma_locale.h"
#include "support/real_window.h"

#include "core/command/cmd_cell.h"
#include "core/command/cmd_group.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_move_cells.h"
#include "core/command/cmd_paste.h"
#include "core/command/cmd_sheet.h"
#include "core/command/cmd_sort.h"
#include "core/command/command.h"
#include "core/command/name_box.h"
#include "core/sheet/cell.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sheet_update.h"
#include "core/style/hyperlink.h"
#include "core/style/sheet_style.h"
#include "core/style/style.h"
#include "core/style/validation.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "gui/grid_canvas.h"
#include "gui/range_selection.h"
#include "gui/scrolling.h"
#include "gui/sheet_control_gui.h"

#include <gtest/gtest.h>

// The second click isn't meant for the cell there, unless that is a link, too: then it pages through the sheets.
TEST(Editing, ADoubleClickOnALinkChangesNothingWhereItLeads)
{
    RealWindow window("[One]\nNext\n[Two]\nNext\n[Three]\nNightjar");
    for (const auto &[sheet, target] : {std::pair("One", "Two!B1"), {"Two", "Three!B9"}}) {
        const Ref link(static_cast<QdlHLink *>(g_object_new(qdl_hlink_cur_wb_get_type(), nullptr)));
        qdl_hlink_set_target(link.get(), target);
        sheet_hlink_set(window.book.sheet(sheet), {}, link.get());
    }
    window.key(GDK_KEY_Down);
    // The first click follows the link to Two!B1, the second meets the link in A1 of Two and leads
    // to Three!B9. The third falls on "Nightjar", which is no link, so the cursor has to stay at
    // B9 and no editing may begin.
    for (int i = 0; i < 3; ++i)
        window.click("A1");
    EXPECT_EQ(wb_control_cur_sheet(window.wbcg), window.book.sheet("Three"));
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(window.wbcg->selection_descriptor)), "B9");
    EXPECT_FALSE(wbcg_is_editing(window.wbcg));
}

// The sum is 5 + 7 from Two!A1:A2. A reference that lost its sheet on the way back would read
// A1:A2 of One, where the formula itself stands.
TEST(Editing, KeepsWhatWasPickedOnAnotherSheetBackAtItsOwn)
{
    RealWindow window("[One]\n\n[Two]\n5\n7\n[Three]\n1");
    auto *pages = GTK_NOTEBOOK(window.wbcg->notebook);
    window.type("=sum(");
    gtk_notebook_set_current_page(pages, 1);
    // Column 0, rows 0 to 1 of the sheet that is shown now: A1:A2 of Two.
    scg_rangesel_bound(wbcg_shown_scg(window.wbcg), 0, 0, 0, 1);
    gtk_notebook_set_current_page(pages, 2); // on the way
    gtk_notebook_set_current_page(pages, 0);
    window.key(GDK_KEY_Return);
    EXPECT_EQ(window.book.value("One!A1"), "12");
}

TEST(Editing, StoresWhatIsTypedAndMovesOn)
{
    RealWindow window;
    // Tab stores 12 in A1 and goes on to B1; Enter stores the formula there, 12 * 2 = 24, and
    // leaves the cursor at B2.
    window.type("12\t=A1*2\n");
    EXPECT_EQ(window.book.value("A1") + " " + window.book.value("B1"), "12 24");
    window.type("x");
    window.key(GDK_KEY_Escape);
    EXPECT_FALSE(wbcg_is_editing(window.wbcg));
    // One command for A1 and one for B1. The "x" that Escape gave up must leave none behind.
    EXPECT_EQ(window.book.wb->undo_commands.size(), 2u);
    window.key(GDK_KEY_F2); // from the edit line as well
    window.type("7\t");
    EXPECT_EQ(window.book.value("B2") + window.selection(), "7$C$2");
}

TEST(Editing, EnterMeansTheSameOnTheGridAndInTheEditLine)
{
    // The cells are written with a space between them, so "5   " is a 5 in A1 and three empty
    // cells. From A1 in the selection A1:B2, Enter goes down to A2 and Tab right to B1, while with
    // Shift both go backwards and come round to B2. Ctrl fills the whole selection and leaves the
    // cursor at A1, which is why the 7 replaces the first 5. Caps Lock is held there to show that
    // it doesn't count.
    const struct {
        guint key;
        unsigned held;
        const char *cells; // A1, A2, B1, B2
        const char *then;  // typed into the next cell, and Enter
    } cases[] = {{GDK_KEY_Return, 0, "5   ", "5 7  "},
                 {GDK_KEY_Return, GDK_SHIFT_MASK, "5   ", "5   7"},
                 {GDK_KEY_KP_Enter, GDK_CONTROL_MASK | GDK_LOCK_MASK, "5 5 5 5", "7 5 5 5"},
                 {GDK_KEY_Tab, 0, "5   ", "5  7 "},
                 {GDK_KEY_ISO_Left_Tab, GDK_SHIFT_MASK, "5   ", "5   7"}};
    for (const bool in_edit_line : {false, true})
        for (const auto &[key, held, cells, then] : cases) {
            RealWindow window;
            // Makes the selection A1:B2 with the cursor still at A1, where the first text goes.
            sv_selection_extend_to(window.view(), 1, 1);
            const auto values = [&] {
                return window.book.value("A1") + " " + window.book.value("A2") + " " + window.book.value("B1") + " " +
                       window.book.value("B2");
            };
            // F2 begins the editing in the edit line; without it the first letter typed on the
            // grid does.
            if (in_edit_line)
                window.key(GDK_KEY_F2);
            window.type("5");
            window.key(key, held);
            EXPECT_EQ(values(), cells) << in_edit_line << gdk_keyval_name(key) << held;
            window.type("7\n");
            EXPECT_EQ(values(), then) << in_edit_line << gdk_keyval_name(key) << held;
        }
}

// Two entries that cannot be stored: a single formula in B2, which is part of the array in B1:B2,
// and an array formula in D1, which is part of a merged region. Both times the text must stay open
// with its cursor at the end, so that a "0" makes "=A3+10" of it.
TEST(Editing, KeepsTheTextAfterEveryRefusal)
{
    RealWindow window("1\n2\n3\n4");
    // Columns 3 to 4 and rows 0 to 1, that is D1:E2.
    const Range merged = {{3, 0}, {4, 1}};
    sheet_merge_add(window.book.sheet(), &merged, true, nullptr);
    window.drag("B1", "B2");
    window.type("=A1:A2*2");
    window.key(GDK_KEY_Return, GDK_CONTROL_MASK | GDK_SHIFT_MASK);
    for (const auto &[cell, held] : {std::pair("B2", 0u), {"D1", GDK_CONTROL_MASK | GDK_SHIFT_MASK}}) {
        wb_control_parse_and_jump(window.wbcg, cell);
        window.type("=A3+1");
        // The answer has to be ready before Return is pressed, as the dialog comes up while that
        // key is handled.
        answer_next(GTK_RESPONSE_OK);
        window.key(GDK_KEY_Return, held);
        window.type("0");
        EXPECT_EQ(window.edit_line(), "=A3+10") << cell;
        EXPECT_TRUE(wbcg_is_editing(window.wbcg)) << cell;
        window.key(GDK_KEY_Escape);
    }
    // B2 still has its part of the array, 2 * 2 = 4, and D1 is empty.
    EXPECT_EQ(window.book.value("B2") + window.book.value("D1"), "4");
}

// The function name is unknown, so the user is asked, and the answer keeps the text in the cell as
// it was typed. The second round enters it as an array formula, with Ctrl and Shift, and must end
// the same way.
TEST(Editing, AFormulaWithAFaultIsKeptAsTypedAndCalculatesOnceItIsMended)
{
    RealWindow window("1\n2");
    for (const unsigned held : {0u, unsigned(GDK_CONTROL_MASK | GDK_SHIFT_MASK)}) {
        window.click("B1");
        window.type("=sumn(A1:A2)");
        answer_next(GTK_RESPONSE_NO); // accept
        window.key(GDK_KEY_Return, held);
        EXPECT_EQ(window.book.value("B1"), "=sumn(A1:A2)") << held;
        window.click("B1");
        window.key(GDK_KEY_F2);
        // No answer is prepared for this Return, because unchanged text is not checked a second
        // time.
        window.key(GDK_KEY_Return); // nothing has changed: nobody is asked again
        window.click("B1");
        window.key(GDK_KEY_F2);
        // Deletes the letter at place 4, the "n" of "=sumn(A1:A2)". What is left is "=sum(A1:A2)",
        // 1 + 2 = 3.
        gtk_editable_delete_text(GTK_EDITABLE(wbcg_get_entry(window.wbcg)), 4, 5);
        window.key(GDK_KEY_Return);
        EXPECT_EQ(window.book.value("B1"), "3") << held;
    }
}

// What is typed next would stand in the row of somebody else.
TEST(Editing, StaysAtTheCellWhoseTextWasRefusedAndGivenUp)
{
    RealWindow window;
    QdlStyle *style = mstyle_new();
    // Numbers below 10 pass and others are stopped, on the whole sheet: 12 is refused and 7 is
    // taken.
    mstyle_set_validation(style,
                          validation_new(VALIDATION_STYLE_STOP, VALIDATION_TYPE_AS_NUMBER, VALIDATION_OP_LT, nullptr,
                                         nullptr, qdl_expr_new_constant(value_new_int(10)), nullptr, true, false));
    sheet_apply_style(window.book.sheet(), &whole_sheet, style);
    for (const guint key : {GDK_KEY_Return, GDK_KEY_Tab, GDK_KEY_Down}) {
        window.click("B2");
        window.type("12");
        answer_next(GTK_RESPONSE_NO); // discard
        window.key(key);
        EXPECT_EQ(window.book.value("B2"), "") << key;
        // No click comes before this: the 7 reaches B2 only if the cursor stayed there after the
        // 12 was discarded. Once the 7 is accepted, the same key has to leave the cell.
        window.type("7");
        window.key(key);
        EXPECT_EQ(window.book.value("B2"), "7") << key;
        const CellPos &cursor = wb_control_cur_sheet_view(window.wbcg)->edit_pos;
        EXPECT_TRUE(cursor.col != 1 || cursor.row != 1) << key;
        // Empties B2, or the next key would begin with a 7 in the cell and the check after the
        // refusal would fail.
        window.book.type("B2", "");
    }
    const CellPos unchecked = {3, 3};
    // The command itself takes the 12 for D4 although the rule covers that cell as well. Repeating
    // it does lead to the question, and the answer discards the text: B2 stays empty and D4 keeps
    // its 12.
    ASSERT_FALSE(refused(cmd_set_text(window.wbcg, window.book.sheet(), &unchecked, "12", nullptr)));
    answer_next(GTK_RESPONSE_NO);
    command_repeat(window.wbcg);
    EXPECT_EQ(window.book.value("B2") + window.book.value("D4"), "12");
}

// The asterisk arrives while the button is still down on B1. By then the reference must stand in
// the text, and the release that follows must neither write B1 again nor replace what was typed
// after it.
TEST(Editing, TakesTheKeyThatIsPressedBeforeTheButtonIsUp)
{
    RealWindow window(" | 3 | 5");
    window.type("=");
    window.press("B1");
    window.key(GDK_KEY_asterisk);
    window.release("B1");
    window.click("C1");
    window.type("\n");
    EXPECT_EQ(window.book.entered("A1"), "=B1*C1");
}

TEST(Editing, PointsAtTheEndOfARange)
{
    RealWindow window("1\n2\n3\n4");
    window.click("A7");
    window.type("=sum(");
    // Three steps up from A7 reach A4. After the colon two more lead to A2, so the sum covers
    // A2:A4, 2 + 3 + 4 = 9. Had the arrows begun again at A7, the other end would be A5 and the
    // sum 4.
    for (const guint key : {GDK_KEY_Up, GDK_KEY_Up, GDK_KEY_Up, GDK_KEY_colon, GDK_KEY_Up, GDK_KEY_Up})
        window.key(key);
    window.type(")\n");
    EXPECT_EQ(window.book.value("A7"), "9"); // the arrows go on from A4
}

// Picking A1:A300 with the keyboard scrolls down to row 300, far from the formula in B2. Entering
// the formula has to bring B2 back into sight.
TEST(Editing, ShowsTheCellThatWasJustWritten)
{
    RealWindow window("1");
    window.book.type("A300", "2");
    window.click("B2");
    window.type("=sum(");
    window.click("A1");
    window.key(GDK_KEY_Down, GDK_SHIFT_MASK | GDK_CONTROL_MASK);
    window.type(")\n");
    EXPECT_EQ(window.book.entered("B2"), "=sum(A1:A300)");
    // Rows count from 0, so B2 is in row 1 and is visible only if the first row shown is 0 or 1.
    EXPECT_LE(scg_pane(wbcg_cur_scg(window.wbcg), 0)->top_left.row, 1);
}

// Column C is empty in rows 3 and 5, yet the selection has to reach row 5, where the table ends in
// the other columns. The empty row 6 ends the table, so "Safe" in A7 stays outside. The same keys
// must do the same while a formula is being typed.
TEST(Editing, ATableIsSelectedToItsEndAlsoWhereItsLastColumnHasGaps)
{
    RealWindow window("a | b | c\n1 | 1 | 1\n2 | 2\n3 | 3 | 3\n4 | 4\n\nSafe");
    const auto extend = [&] {
        for (const guint key : {GDK_KEY_Right, GDK_KEY_Down})
            window.key(key, GDK_SHIFT_MASK | GDK_CONTROL_MASK);
    };
    extend();
    EXPECT_EQ(window.selection(), "$A$1:$C$5");
    window.click("E1");
    window.type("=sum(");
    window.click("A1");
    extend();
    window.type(")\n");
    EXPECT_EQ(window.book.entered("E1"), "=sum(A1:C5)");
    // Selects row 2 as a whole. Going down from there keeps the full width, up to IV, the last
    // column, and stops at the end of the table.
    scg_colrow_select(wbcg_cur_scg(window.wbcg), false, 1, 0);
    window.key(GDK_KEY_Down, GDK_SHIFT_MASK | GDK_CONTROL_MASK);
    EXPECT_EQ(window.selection(), "$A$2:$IV$5");
    // B1 is empty here, so going right along the title's own row would find nothing; B belongs to
    // the table because of the rows below.
    RealWindow titled("Sales\nTown | Sold\nLeeds | 1\nYork | 2"); // above the first column alone
    for (const guint key : {GDK_KEY_Down, GDK_KEY_Right})
        titled.key(key, GDK_SHIFT_MASK | GDK_CONTROL_MASK);
    EXPECT_EQ(titled.selection(), "$A$1:$B$4");
}

// Downwards from the title A1:B1 the whole table is taken, in both columns. Upwards from B4 the
// selection ends at B2: the merged title lies over column B but doesn't belong to that column, and
// A must not be drawn in.
TEST(Editing, AMergedTitleIsPartOfTheTableButOfNoColumnBelowIt)
{
    RealWindow window("Sales\nTown | Sold\nLeeds | 1\nYork | 2");
    const Range title = {{0, 0}, {1, 0}};
    sheet_merge_add(window.book.sheet(), &title, true, nullptr);
    window.click("B1"); // any part of it
    window.key(GDK_KEY_Down, GDK_SHIFT_MASK | GDK_CONTROL_MASK);
    EXPECT_EQ(window.selection(), "$A$1:$B$4");
    sv_go_to(wb_control_cur_sheet_view(window.wbcg), {{1, 3}, {1, 3}});
    window.key(GDK_KEY_Up, GDK_SHIFT_MASK | GDK_CONTROL_MASK);
    EXPECT_EQ(window.selection(), "$B$2:$B$4");
}

TEST(Editing, AHiddenTableBesideTheSelectedOneIsNotReached)
{
    RealWindow window("Town | Sold | | Rate\nLeeds | 1 | | 2");
    // Hides the columns 2 to 3, the empty C and "Rate" in D. With both out of sight D would seem
    // to stand right beside B, but the selection has to end at B.
    colrow_set_visibility(window.book.sheet(), true, false, 2, 3);
    for (const guint key : {GDK_KEY_Right, GDK_KEY_Down})
        window.key(key, GDK_SHIFT_MASK | GDK_CONTROL_MASK);
    EXPECT_EQ(window.selection(), "$A$1:$B$2");
}

// Each of the letters takes three bytes in UTF-8, so the loop ends at exactly 65,535 bytes. The
// sizes compared are bytes, and the loss of a single letter would show as a difference of 3.
TEST(Editing, CutsNoTextThatIsTooLongForTheEditLine)
{
    std::string text;
    while (text.size() < 65535)
        text += "日"; // 21,845 letters
    RealWindow window;
    // The value goes into the cell directly, so the full length is there before the edit line sees
    // any of it.
    sheet_cell_set_value(sheet_cell_fetch(window.book.sheet(), 0, 0), value_new_string(text.c_str()));
    answer_next(GTK_RESPONSE_CLOSE);
    window.key(GDK_KEY_F2);
    window.key(GDK_KEY_Return);
    EXPECT_EQ(window.book.entered("A1").size(), text.size());
}

// A missing bracket at the end is added and the function name is stored in small letters. A lone
// "-" is no formula and becomes text, which entered() marks with an apostrophe. An apostrophe that
// was typed keeps "=1" a text.
TEST(Editing, FormulasAreCompletedOrQuestioned)
{
    const struct {
        const char *typed, *stored;
    } cases[] = {{"=SUM(1,2", "=sum(1,2)"}, {"-", "'-"}, {"'=1", "'=1"}};
    for (const auto &[typed, stored] : cases) {
        RealWindow window;
        window.type((std::string(typed) + "\n").c_str());
        EXPECT_EQ(window.book.entered("A1"), stored) << typed;
    }
}

TEST(Editing, F4ChangesTheReferenceAndNothingElse)
{
    RealWindow window("1");
    window.click("B1");
    window.type("=A1");
    window.key(GDK_KEY_F4);
    EXPECT_EQ(window.edit_line(), "=$A$1");
    window.key(GDK_KEY_Return);
    // Changing the reference is part of the typing: entering "=$A$1" makes one command, and F4
    // adds none of its own.
    EXPECT_EQ(window.book.wb->undo_commands.size(), 1u);

    window.type("=sum(A1:A2)+12+A3");
    window.key(GDK_KEY_F2);
    // Place 6 is between the "A" and the "1" of A1. Both ends of A1:A2 change together, first to
    // $A$1:$A$2 and then to A$1:A$2. The second F4 needs the cursor still within the range to find
    // it again; 12 and A3 are left alone.
    gtk_editable_set_position(GTK_EDITABLE(wbcg_get_entry(window.wbcg)), 6); // and it stays there
    window.key(GDK_KEY_F4);
    window.key(GDK_KEY_F4);
    EXPECT_EQ(window.edit_line(), "=sum(A$1:A$2)+12+A3");
}

TEST(Editing, GoesFromLineToLine)
{
    RealWindow window;
    window.book.type("A1", "one\nthrée\nsix\n");
    window.key(GDK_KEY_F2);
    // Places count letters, not bytes: "one" begins at 0, "thrée" at 4, "six" at 10, and the empty
    // last line is at 14, where F2 puts the cursor. Up and Down keep the column as far as the line
    // is long enough: from 9, column 5, Down ends at 13, behind "six". Up from there starts with
    // column 3 and reaches 4 + 3 = 7. On the first line Up changes nothing.
    for (const auto &[key, place] : {std::pair(GDK_KEY_Up, 10),
                                     {GDK_KEY_End, 14},
                                     {GDK_KEY_Left, 13},
                                     {GDK_KEY_Up, 7},
                                     {GDK_KEY_Right, 8},
                                     {GDK_KEY_Right, 9},
                                     {GDK_KEY_Down, 13},
                                     {GDK_KEY_Up, 7},
                                     {GDK_KEY_Up, 3},
                                     {GDK_KEY_Up, 3}}) {
        window.key(guint(key));
        EXPECT_EQ(gtk_editable_get_position(GTK_EDITABLE(wbcg_get_entry(window.wbcg))), place);
    }
    // Marks from place 3 to place 7, the line break and "thr". The "x" replaces them, which leaves
    // "onexée".
    window.key(GDK_KEY_Down, GDK_SHIFT_MASK);
    window.type("x\n");
    EXPECT_EQ(window.book.value("A1"), "onexée\nsix\n");
}

TEST(Editing, WhatIsPickedReplacesWhatIsMarked)
{
    // In "=A1+A2+A3" the references begin at 1, 4 and 7. A mark that covers whole operands, such
    // as 4 to 6 or 1 to 6, is replaced by the picked cell. The mark 4 to 7 is "A2+" and ends with
    // an operator: it stays, and C5 takes the place of A3, which begins where the mark ends.
    const struct {
        int start, end;
        const char *text;
    } cases[] = {{4, 6, "=A1+C5+A3"}, {1, 6, "=C5+A3"}, {4, 9, "=A1+C5"}, {4, 7, "=A1+A2+C5"}};
    for (const auto &[start, end, text] : cases) {
        RealWindow window("1");
        window.click("B1");
        window.type("=A1+A2+A3");
        gtk_editable_select_region(GTK_EDITABLE(wbcg_get_entry(window.wbcg)), start, end);
        window.click("C5");
        EXPECT_EQ(window.edit_line(), text);
        window.key(GDK_KEY_Escape);
    }
}

// Folding the group hides the row that is being edited. The click on the outline button goes past
// the grid, so the text has to be stored on account of the folding.
TEST(Editing, StoresTheTextOfARowThatIsFoldedAway)
{
    RealWindow window("1\n2\n3\n4");
    const CellPos second = {0, 1};
    // Rows 2 and 3 in their full width with the cursor in A2, so that the text is typed in a row
    // of the group.
    sv_selection_set(window.view(), &second, 0, 1, SHEET_MAX_COLS - 1, 2);
    (void)cmd_selection_group(window.wbcg, false, true);
    window.settle();
    window.type("abc");
    gtk_button_clicked(GTK_BUTTON(wbcg_cur_scg(window.wbcg)->row_outline.buttons[0]));
    EXPECT_FALSE(wbcg_is_editing(window.wbcg));
    EXPECT_EQ(window.book.value("A2"), "abc");
    EXPECT_TRUE(sheet_row_is_hidden(window.book.sheet(), 1));
}

TEST(Editing, TellsThatAFormulaReadsItsOwnCell)
{
    RealWindow window("1\n2\n");
    window.click("A3");
    const auto status = [&] {
        auto *bar = GTK_STATUSBAR(window.wbcg->status_text);
        // The list belongs to the caller and is freed here, while the labels in it still belong to
        // the status bar. The first one carries the message.
        const Owned<GList, g_list_free> parts(
            gtk_container_get_children(GTK_CONTAINER(gtk_statusbar_get_message_area(bar))));
        return std::string(gtk_label_get_text(GTK_LABEL(parts->data)));
    };
    window.type("=sum(A1:A3)\n");
    EXPECT_EQ(status(), "The formula in A3 reads A3 itself");
    // The message speaks of a formula that is gone after this, so it must go, too. The same
    // formula in A4 reads A1:A3 and not itself, and brings no message.
    command_undo(window.wbcg);
    EXPECT_EQ(status(), "");
    window.click("A4");
    window.type("=sum(A1:A3)\n");
    EXPECT_EQ(status(), "");
}

// "App" is completed to "Apple" from the column above. Backspace leaves "Ap", and from then on
// nothing is proposed in this cell, although "App" fits "Apple" again. Otherwise Enter would store
// a word the user has just turned down.
TEST(Editing, ProposesTextsOfTheColumnUntilSomethingIsDeleted)
{
    RealWindow window("Apple\nBanana\n\n");
    window.click("A3");
    window.type("App");
    EXPECT_EQ(wbcg_edit_get_display_text(window.wbcg), "Apple");
    window.key(GDK_KEY_BackSpace);
    window.type("p");
    EXPECT_EQ(wbcg_edit_get_display_text(window.wbcg), "App");
    window.type("\n");
    EXPECT_EQ(window.book.value("A3"), "App");
}

TEST(Editing, CompletesNoTextThatStandsThereAsTyped)
{
    RealWindow window("Sales\nSales tax\n\n\n");
    window.click("A3");
    window.type("Sale");
    EXPECT_EQ(wbcg_edit_get_display_text(window.wbcg), "Sales tax");
    // With the "s" the text is exactly that of A1, so it is no longer lengthened to "Sales tax"
    // and Enter stores "Sales". In A4 the space after "Sales" rules A1 out, and "Sales tax" is the
    // text that fits.
    window.type("s\nSales ");
    window.settle();
    window.type("\n");
    EXPECT_EQ(window.book.value("A3") + "|" + window.book.value("A4"), "Sales|Sales tax");
}

TEST(Editing, LocksAreNoPartOfAKey)
{
    RealWindow window;
    window.type("one");
    // Alt and Enter begin a new line within the text. The other two bits stand for Num Lock, as it
    // is usually mapped, and Caps Lock; with them counted, the key would not be recognised.
    window.key(GDK_KEY_Return, GDK_MOD1_MASK | GDK_MOD2_MASK | GDK_LOCK_MASK);
    window.type("two\n");
    EXPECT_EQ(window.book.value("A1"), "one\ntwo");
}

// After a deletion the column still holds "Apples", which fits what is left. A1 has its twin below
// and A2 has it above, and neither may put the "s" back. In A3 the deleted part is the proposal
// itself, "les".
TEST(Editing, DeletedLettersDontComeBack)
{
    const struct {
        const char *cell, *typed;
        std::vector<guint> keys;
        const char *stored;
    } cases[] = {
        {"A1", "", {GDK_KEY_F2, GDK_KEY_BackSpace}, "Apple"},
        {"A2", "", {GDK_KEY_F2, GDK_KEY_BackSpace}, "Apple"},
        {"A3", "App", {GDK_KEY_Delete}, "App"}, // deletes the proposal
    };
    for (const auto &[cell, typed, keys, stored] : cases) {
        RealWindow window("Apples\nApples\n\n");
        window.click(cell);
        window.type(typed);
        for (const guint key : keys)
            window.key(key);
        window.settle();
        window.type("\n");
        EXPECT_EQ(window.book.value(cell), stored) << cell;
    }
}

// The letters come one at a time with settle() after each, so that a proposal has the chance to
// appear at each step. "Room 12" fits "Room 1" up to the last digit, but storing it would change a
// number that was complete.
TEST(Editing, ANumberIsNotLengthenedByAProposal)
{
    RealWindow window("Room 12\n");
    window.click("A2");
    for (const char *letter : {"R", "o", "o", "m", " ", "1"}) {
        window.type(letter);
        window.settle();
    }
    window.type("\n");
    EXPECT_EQ(window.book.value("A2"), "Room 1");
}

TEST(Editing, FormattedLettersFollowInsertionsAndDeletions)
{
    RealWindow window;
    window.type("abcdef");
    GtkEditable *entry = GTK_EDITABLE(wbcg_get_entry(window.wbcg));
    gtk_editable_select_region(entry, 1, 3);
    wbcg_edit_add_markup(window.wbcg, pango_attr_weight_new(PANGO_WEIGHT_BOLD));
    // Takes the mark away and leaves the cursor at 3, right after the bold "bc".
    gtk_editable_select_region(entry, 3, 3);
    const auto bold = [&] {
        const Owned<PangoAttrIterator, pango_attr_iterator_destroy> run(
            pango_attr_list_get_iterator(wbcg_edit_get_markup(window.wbcg, false)));
        // Only the first six letters are written down, even when the text has seven after the
        // insertion. Pango counts in bytes, which are letters here as the text is plain ASCII. The
        // last run of an attribute list has no real end, but it isn't bold in this test, so the
        // filling stays within the string.
        std::string letters(6, '.');
        do {
            int start, end;
            pango_attr_iterator_range(run.get(), &start, &end);
            if (pango_attr_iterator_get(run.get(), PANGO_ATTR_WEIGHT))
                std::fill(letters.begin() + start, letters.begin() + end, 'b');
        } while (pango_attr_iterator_next(run.get()));
        return letters;
    };
    EXPECT_EQ(bold(), ".bb...");
    int place = 3;
    gtk_editable_insert_text(entry, "X", -1, &place); // after a bold letter: bold as well
    EXPECT_EQ(bold(), ".bbb..");
    // Removes "a" and the bold "b" from "abcXdef". The bold "c" and "X" move to the front, and
    // with them their format.
    gtk_editable_delete_text(entry, 0, 2);
    EXPECT_EQ(bold(), "bb....");
}

TEST(Editing, LettersTypedAfterChoosingAFormatHaveIt)
{
    RealWindow window;
    window.type("ab");
    // Nothing is marked, so "ab" stays as it is and the weight waits for the letters typed next.
    wbcg_edit_add_markup(window.wbcg, pango_attr_weight_new(PANGO_WEIGHT_BOLD));
    window.type("cd");
    const Owned<PangoAttrIterator, pango_attr_iterator_destroy> run(
        pango_attr_list_get_iterator(wbcg_edit_get_markup(window.wbcg, true)));
    std::string weights;
    do {
        int start, end;
        pango_attr_iterator_range(run.get(), &start, &end);
        const auto *weight = reinterpret_cast<PangoAttrInt *>(pango_attr_iterator_get(run.get(), PANGO_ATTR_WEIGHT));
        // The last run reaches far beyond the text, hence the limit of 4. Runs without a weight
        // add nothing, so the result has four signs only if the plain letters are given a weight
        // as well.
        for (int i = start; weight && i < std::min(end, 4); ++i)
            weights += weight->value == PANGO_WEIGHT_BOLD ? 'b' : '.';
    } while (pango_attr_iterator_next(run.get()));
    EXPECT_EQ(weights, "..bb");
}

// The "a" alone is made bold. The stored format names the letters from 0 to 1 and says nothing of
// the others; had they been written down as not bold, they would no longer change when the cell is
// made bold.
TEST(Editing, LettersWithoutAFormatOfTheirOwnFollowTheCell)
{
    RealWindow window;
    window.type("ab");
    gtk_editable_select_region(GTK_EDITABLE(wbcg_get_entry(window.wbcg)), 0, 1);
    wbcg_edit_add_markup(window.wbcg, pango_attr_weight_new(PANGO_WEIGHT_BOLD));
    // Behind the "b", which isn't bold, so "cd" doesn't take over the weight of the "a".
    gtk_editable_set_position(GTK_EDITABLE(wbcg_get_entry(window.wbcg)), 2);
    window.type("cd\n");
    EXPECT_EQ(sheet_cell_get(window.book.sheet(), 0, 0)->value->fmt->format, "@[bold=1:0:1]");
}

// F2 puts the cursor at the end, behind the bold "b". One step to the left must lead between the
// two letters, where the "x" makes "axb".
TEST(Editing, TheCursorMovesWithinATextWhoseLastLettersAreBold)
{
    RealWindow window;
    window.type("ab");
    gtk_editable_select_region(GTK_EDITABLE(wbcg_get_entry(window.wbcg)), 1, 2);
    wbcg_edit_add_markup(window.wbcg, pango_attr_weight_new(PANGO_WEIGHT_BOLD));
    window.key(GDK_KEY_Return);
    window.key(GDK_KEY_Up);
    window.key(GDK_KEY_F2);
    window.key(GDK_KEY_Left);
    window.type("x\n");
    EXPECT_EQ(window.book.value("A1"), "axb");
}

// The editor covers B3 and, where there are two lines, B4. "|" is the text cursor.
TEST(Editing, AClickBesideTheTextMeansTheCoveredCellWhereAReferenceIsMissing)
{
    // A click picks the covered cell where the cursor stands at a gap for an operand: after "+" or
    // a comma, or between "+" and "*". Elsewhere it is a click beside the text and sets the cursor
    // at the end of the line it falls on. That holds before an operand or an operator, within
    // quotes, and in a text that is no formula, even if it ends with "+". With two lines, B3 lies
    // beside the first and B4 beside the second.
    static const struct {
        const char *text, *cell, *result;
    } cases[] = {
        {"=A1+A2+A2+A2+|", "B3", "=A1+A2+A2+A2+B3|"},
        {"=AVERAGE(A1,|)", "B3", "=AVERAGE(A1,B3|)"},
        {"=A1+A2+|*A2+ A1", "B3", "=A1+A2+B3|*A2+ A1"},
        {"=A1+A2*3+A1|", "B3", "=A1+A2*3+A1|"},
        {"=A1+|A2*3+A1", "B3", "=A1+A2*3+A1|"},
        {"=A1 -| A2 * A1", "B3", "=A1 - A2 * A1|"},
        {"=A1 |- A2 * A1", "B3", "=A1 - A2 * A1|"},
        {"=\"Total (|)\"&A1", "B3", "=\"Total ()\"&A1|"},
        {"Inv|oice: A1 +", "B3", "Invoice: A1 +|"},
        {"short\n|and a longer line", "B3", "short|\nand a longer line"},
        {"=A1+A2+A2+A2+A2+A2\n+|", "B4", "=A1+A2+A2+A2+A2+A2\n+B4|"},
        {"=A1+A2+A2+A2+A2+A2+\n|", "B4", "=A1+A2+A2+A2+A2+A2+\nB4|"},
    };
    for (const auto &[text, cell, result] : cases) {
        RealWindow window("1\n2 | 5");
        sheet_col_set_size_pixels(window.book.sheet(), 1, 400, true); // its middle is behind all these texts
        window.click("A3");
        // Begins the editing; the text is then set as a whole, with the cursor where the "|" was.
        window.type("=");
        GtkEntry *entry = wbcg_get_entry(window.wbcg);
        std::string typed = text;
        const size_t cursor = typed.find('|');
        gtk_entry_set_text(entry, typed.erase(cursor, 1).c_str());
        gtk_editable_set_position(GTK_EDITABLE(entry), int(cursor));
        // The editor has to grow over the neighbouring cells before the click, or B3 and B4 would
        // not be covered yet.
        window.settle();
        window.click(cell);
        std::string shown = window.edit_line();
        shown.insert(size_t(gtk_editable_get_position(GTK_EDITABLE(entry))), "|");
        EXPECT_EQ(shown, result) << text;
    }
}

// The first click writes B3 behind the "+". The text is longer then and may lie under the pointer,
// so the second click could set the cursor inside it or add another reference. It has to leave the
// cursor where the first one put it.
TEST(Editing, ADoubleClickOnACoveredCellPicksItOnce)
{
    for (int width = 20; width <= 100; width += 10) { // with some the reference appears below the pointer
        RealWindow window("1\n2");
        sheet_col_set_size_pixels(window.book.sheet(), 1, width, true);
        window.click("A3");
        window.type("=A1+A2+A2+");
        window.click("B3");
        const int cursor = gtk_editable_get_position(GTK_EDITABLE(wbcg_get_entry(window.wbcg)));
        window.click("B3");
        EXPECT_EQ(gtk_editable_get_position(GTK_EDITABLE(wbcg_get_entry(window.wbcg))), cursor) << width;
    }
}

// The open bracket lacks an argument, so the drag gives B3:C5. The second formula is complete, and
// the same drag must leave its text unchanged.
TEST(Editing, ADragThatBeginsBesideTheTextPicksWhereAReferenceIsMissing)
{
    for (const auto &[text, result] :
         {std::pair{"=A1+A2+sum(", "=A1+A2+sum(B3:C5"}, {"=A1+A2+A1+A2", "=A1+A2+A1+A2"}}) {
        RealWindow window("1\n2");
        sheet_col_set_size_pixels(window.book.sheet(), 1, 200, true);
        window.click("A3");
        window.type(text);
        window.drag("B3", "C5");
        EXPECT_EQ(window.edit_line(), result);
    }
}

TEST(Editing, AClickBesideTheTextInAMergedRegionPicksNothing)
{
    RealWindow window("1\n2");
    // A3:B4. The click on B4 falls into the cell that is being edited, and a reference to it would
    // make the formula read itself. Nothing is added, so "A2" completes "=A1+A2", 1 + 2 = 3.
    const Range region = {{0, 2}, {1, 3}};
    sheet_merge_add(window.book.sheet(), &region, false, nullptr);
    window.click("A3");
    window.type("=A1+");
    window.click("B4");
    window.type("A2\n");
    EXPECT_EQ(window.book.value("A3"), "3");
}

// With Ctrl a further cell or column becomes an argument of its own after a comma, whether the one
// before was picked or typed.
TEST(Editing, AClickWithCtrlPointsAtAnotherCell)
{
    RealWindow window("1\n2\n3");
    window.click("B1");
    window.type("=sum(");
    window.click("A1");
    window.click("A3", GDK_CONTROL_MASK);
    window.type(")\n");
    EXPECT_EQ(window.book.entered("B1"), "=sum(A1,A3)");
    window.type("=sum(");
    for (const int col : {0, 2})
        scg_colrow_select(wbcg_cur_scg(window.wbcg), true, col, GDK_CONTROL_MASK);
    window.type(")\n");
    EXPECT_EQ(window.book.entered("B2"), "=sum(A:A,C:C)");
    window.type("=sum(A1");
    window.click("A3", GDK_CONTROL_MASK);
    window.type(")\n");
    EXPECT_EQ(window.book.entered("B3"), "=sum(A1,A3)");
    window.type("=sum(A10");
    // F2 makes the arrow move within the text instead of pointing at a cell. The cursor then
    // stands between the "1" and the "0" of A10, and the new argument has to go behind the whole
    // reference, not into it.
    window.key(GDK_KEY_F2);
    window.key(GDK_KEY_Left);
    window.click("A3", GDK_CONTROL_MASK);
    window.type(")\n");
    EXPECT_EQ(window.book.entered("B4"), "=sum(A10,A3)");
}

TEST(Editing, ANumberStaysExactWhenNothingIsTyped)
{
    RealWindow window("0.5");
    // As a time 0.5 is noon, whose seconds are "00.00". A value read back from such a text would
    // be 0, so an entry without a change must not be read back at all; it makes no command either.
    cell_set_format(sheet_cell_get(window.book.sheet(), 0, 0), "ss.00");
    window.key(GDK_KEY_F2);
    window.key(GDK_KEY_Return);
    EXPECT_EQ(value_get_as_float(sheet_cell_get(window.book.sheet(), 0, 0)->value), 0.5);
    EXPECT_TRUE(window.book.wb->undo_commands.empty());
}

// The edit line stays empty as long as the formula is hidden. Return on that empty line, whether
// untouched or emptied again after an "x", must not be taken for a deletion: 2 * 3 is still there.
// A real text, the 7, does replace it.
TEST(Editing, AHiddenFormulaIsReplacedButNeverEmptied)
{
    RealWindow window("=2*3 | 1");
    const Range formula = {{0, 0}, {0, 0}};
    QdlStyle *style = mstyle_new();
    mstyle_set_content_hidden(style, true);
    // Unlocked, so that the protected workbook still lets the cell be changed.
    mstyle_set_content_locked(style, false);
    sheet_apply_style(window.book.sheet(), &formula, style);
    window.wbcg->wb_view->is_protected = true;
    wb_view_prefs_update(window.wbcg->wb_view);
    for (const unsigned state : {0u, unsigned(GDK_CONTROL_MASK)})
        for (const std::vector<guint> &keys :
             {std::vector<guint>{GDK_KEY_F2}, {GDK_KEY_F2, GDK_KEY_x, GDK_KEY_BackSpace}}) {
            window.click("A1");
            for (const guint key : keys)
                window.key(key);
            EXPECT_EQ(window.edit_line(), "");
            window.key(GDK_KEY_Return, state);
            EXPECT_EQ(window.book.value("A1"), "6");
        }
    window.click("A1");
    window.key(GDK_KEY_F2);
    window.type("7\n");
    EXPECT_EQ(window.book.value("A1"), "7");
}

// Here an empty line does mean deletion, whether Backspace is pressed in the edit line after F2 or
// on the grid itself.
TEST(Editing, ANumberThatIsDeletedByBackspaceIsGone)
{
    for (const std::vector<guint> &keys : {std::vector<guint>{GDK_KEY_F2, GDK_KEY_BackSpace}, {GDK_KEY_BackSpace}}) {
        RealWindow window("7");
        for (const guint key : keys)
            window.key(key);
        window.key(GDK_KEY_Return);
        EXPECT_EQ(window.book.value("A1"), "") << keys.size();
    }
}

// After the undo the cell is empty and one command waits to be redone. A new command would drop
// it, so entering the same emptiness must not make one.
TEST(Editing, LookingIntoAnEmptyCellChangesNothing)
{
    RealWindow window;
    window.type("1");
    window.key(GDK_KEY_Return);
    command_undo(window.wbcg);
    window.key(GDK_KEY_F2);
    window.key(GDK_KEY_Return);
    EXPECT_TRUE(window.book.wb->undo_commands.empty());
    EXPECT_FALSE(window.book.wb->redo_commands.empty());
}

// A keypad whose key sends a point, where numbers have a comma: in the grid, in the edit line and in dialogs.
TEST(Editing, TheKeypadWritesDecimals)
{
    RealWindow window;
    const CommaLocale locale;
    for (const guint key : {GDK_KEY_KP_3, GDK_KEY_KP_Decimal, GDK_KEY_KP_5})
        window.key(key);
    EXPECT_EQ(window.edit_line(), "3,5");
    window.key(GDK_KEY_Return);
    // The cell has to hold the number 3.5; text that merely looks like "3,5" would not do.
    EXPECT_EQ(window.book.cell("A1")->value->v_float, 3.5);
}

// The accent is shown while it waits for its letter but isn't part of the text yet. The click on
// B3 stores the "a" alone and must also drop the accent, or the "e" typed next would become "é".
TEST(Editing, StoresNoHalfComposedLetter)
{
    RealWindow window;
    window.key(GDK_KEY_a);
    window.key(GDK_KEY_dead_acute);
    EXPECT_EQ(window.edit_line(), "a\u00b4");
    window.click("B3");
    window.key(GDK_KEY_e);
    window.click("C3");
    EXPECT_EQ(window.book.value("A1") + "|" + window.book.value("B3"), "a|e");
}

// Vietnamese as it is written by telegraph: "a^" is one letter, and after "a" the method waits for the next key.
TEST(Editing, InputMethodsFinishTheirLetters)
{
    // The settings belong to a screen, so GTK has to be initialised before they are asked for,
    // even if no window has been made yet.
    ASSERT_TRUE(gtk_init_check(nullptr, nullptr));
    g_object_set(gtk_settings_get_default(), "gtk-im-module", "viqr", nullptr);
    for (const bool in_edit_line : {false, true})
        for (const bool with_enter : {false, true}) {
            RealWindow window;
            if (in_edit_line)
                window.key(GDK_KEY_F2);
            // The last "a" is still held back by the method when Enter or the click comes. It has
            // to be handed over first, or the cell would end with "b".
            window.type("ma^ ba");
            with_enter ? window.type("\n") : window.click("B3");
            EXPECT_EQ(window.book.value("A1"), "m\u00e2 ba") << in_edit_line << with_enter;
        }
    // The setting holds for the whole process; left as it was, it would change what later tests
    // type.
    g_object_set(gtk_settings_get_default(), "gtk-im-module", "", nullptr);
}

// The clipboard holds a row with 7, 8 and an empty cell, and a row of empty cells. The tab between
// 7 and 8 stays, while the empty cells at the end and the empty row are left out.
TEST(Editing, PastesNoEmptyRowsIntoAText)
{
    RealWindow window;
    window.type("x");
    gtk_clipboard_set_text(gtk_clipboard_get(GDK_SELECTION_CLIPBOARD), "7\t8\t\n\t\t\n", -1);
    gtk_editable_paste_clipboard(GTK_EDITABLE(wbcg_get_entry(window.wbcg)));
    window.settle();
    EXPECT_EQ(window.edit_line(), "x7\t8");
}

// Opens A1 for editing with a text too long to be typed and returns the entry, which belongs to
// the window. The text is set without a command, so the sheet is flagged and updated here by hand.
// F2 leaves the cursor at the end.
static GtkEditable *edit_text(RealWindow &window, const std::string &text)
{
    sheet_cell_set_value(sheet_cell_fetch(window.book.sheet(), 0, 0), value_new_string(text.c_str()));
    sheet_flag_status_update_range(window.book.sheet(), nullptr);
    sheet_update(window.book.sheet());
    window.key(GDK_KEY_F2);
    window.settle();
    return GTK_EDITABLE(wbcg_get_entry(window.wbcg));
}

// Only a part of the text is laid out.
TEST(Editing, LongTextsAreEditedWhereTheyAreSeen)
{
    // Ten thousand numbers with one sign after each make 60,000 letters, once as separate lines
    // and once as a single paragraph that has to be wrapped.
    for (const char *between : {"\n", " "}) {
        std::string text;
        for (int number = 10000; number < 20000; ++number)
            text += std::to_string(number) + between;
        const int length = int(text.size());
        RealWindow window;
        GtkEditable *entry = edit_text(window, text);
        window.key(GDK_KEY_Left);
        EXPECT_EQ(gtk_editable_get_position(entry), length - 1);
        for (const int place : {length - 1, 20000, 24000}) {
            gtk_editable_set_position(entry, place);
            window.settle();
            // The editor covers A2, so this is a click in the text. The place it yields must count
            // from the start of the whole text, not of the part laid out: after 24000 it has to
            // lie within 10,000 of that.
            window.click("A2");
            const int clicked = gtk_editable_get_position(entry);
            EXPECT_NE(clicked, place);
            EXPECT_NEAR(clicked, place, 10000);
            window.click("A2");
            EXPECT_EQ(gtk_editable_get_position(entry), clicked) << "what is in sight stays where it is";
        }
    }
}

// Each group has six letters, with digits that run to the right inside a line that runs to the
// left. Right therefore goes towards the beginning: nine steps from 1800 pass one group and half
// of the next, both with their "12", and end at 1791. Left leads back again without getting stuck
// at a number.
TEST(Editing, ArrowsPassTheNumbersOfALongTextThatRunsLeft)
{
    std::string text;
    for (int i = 0; i < 300; ++i)
        text += "\u05d0\u05d1 12 ";
    RealWindow window;
    GtkEditable *entry = edit_text(window, text);
    for (int i = 0; i < 9; ++i)
        window.key(GDK_KEY_Right);
    EXPECT_EQ(gtk_editable_get_position(entry), 300 * 6 - 9);
    for (int i = 0; i < 9; ++i)
        window.key(GDK_KEY_Left);
    EXPECT_EQ(gtk_editable_get_position(entry), 300 * 6);
}

// Two windows on one view have one cursor.
TEST(Editing, StoresWhereItBeganThoughAnotherWindowMovesTheCursor)
{
    RealWindow window;
    auto *other = workbook_control_gui_new(window.wbcg->wb_view, nullptr);
    window.settle();
    window.type("abc");
    // Moves the shared cursor two rows down to A3 while "abc" is being typed in A1. Enter must
    // store at the cell where the typing began.
    scg_cursor_move(wbcg_cur_scg(other), 2, false, false);
    window.type("\n");
    EXPECT_EQ(window.book.value("A1") + "|" + window.book.value("A3"), "abc|");
    gtk_widget_destroy(other->toplevel);
    window.settle();
}

// Draws the first pane into a small picture that begins 3 pixels inside the given cell and looks
// for dark values. A new picture is filled with zeros and one of the four bytes of a pixel is
// unused, so zeros don't count. The grey edges of smoothed letters are what is found.
static bool has_ink(const RealWindow &window, int col, int row)
{
    SheetControlGUI *scg = wbcg_cur_scg(window.wbcg);
    const int x = scg_colrow_distance_get(scg, true, 0, col) + 3, y = scg_colrow_distance_get(scg, false, 0, row) + 3;
    const Owned<cairo_surface_t, cairo_surface_destroy> surface(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 50, 12));
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(surface.get()));
    cairo_translate(cr.get(), -x, -y);
    gtk_widget_draw(GTK_WIDGET(scg_pane(scg, 0)), cr.get());
    cairo_surface_flush(surface.get());
    const unsigned char *pixels = cairo_image_surface_get_data(surface.get());
    return std::any_of(pixels, pixels + 12 * cairo_image_surface_get_stride(surface.get()),
                       [](unsigned char channel) { return channel != 0 && channel < 128; });
}

TEST(Editing, ShowsTheCellThatAnotherWindowMovedAway)
{
    RealWindow window("mmm");
    window.key(GDK_KEY_F2);
    window.settle();
    // The place must be blank before, or ink found there later would not prove that "mmm" has been
    // drawn in A3.
    ASSERT_FALSE(has_ink(window, 0, 2));
    (void)cmd_insert_rows(window.wbcg, window.book.sheet(), 0, 2);
    window.key(GDK_KEY_Escape);
    window.settle();
    EXPECT_TRUE(has_ink(window, 0, 2));
}

// Delete acts on the text and not on the selected cells, so A1 and B1 still hold 1 and 2. At the
// end of "abc" there is nothing for it to delete, and Ctrl with Return then puts the text into
// both cells.
TEST(Editing, KeysOfTheGridStayWithTheTextWhileTyping)
{
    RealWindow window("1 | 2");
    sv_go_to(window.view(), {{0, 0}, {1, 0}});
    window.type("abc");
    window.key(GDK_KEY_Delete);
    EXPECT_EQ(window.book.value("A1") + window.book.value("B1"), "12");
    window.key(GDK_KEY_Return, GDK_CONTROL_MASK);
    EXPECT_EQ(window.book.value("A1") + window.book.value("B1"), "abcabc");
}

// ---- Another window changes the workbook

static Outcome cut_and_paste(const RealWindow &window, const Range &cells, const char *sheet, int cols, int rows)
{
    const TestBook &book = window.book;
    const QdlExprRelocateInfo move = {.origin = cells,
                                      .origin_sheet = book.sheet(),
                                      .target_sheet = book.sheet(sheet),
                                      .col_offset = cols,
                                      .row_offset = rows};
    return cmd_paste_cut(book.wbc, &move, true, nullptr);
}

// A "1" is typed in A2, the workbook changes, and a "2" follows. Both must end up as "12" wherever
// A2 has gone, with the cursor one row below. For example, A2 moved by three columns and one row
// is D3, and the cursor goes to D4. Sorting turns 1, 2, 3, 4 round, which takes the 2 to A3.
// Renaming another sheet moves nothing.
TEST(Editing, StoresWhereTheCellHasGone)
{
    const struct {
        std::function<Outcome(const RealWindow &)> change;
        const char *arrives, *next;
    } cases[] = {
        {[](auto &w) { return cmd_insert_rows(w.book.wbc, w.book.sheet(), 0, 2); }, "One!A4", "$A$5"},
        {[](auto &w) { return cmd_delete_rows(w.book.wbc, w.book.sheet(), 0, 1); }, "One!A1", "$A$2"},
        {[](auto &w) { return cmd_insert_cols(w.book.wbc, w.book.sheet(), 0, 1); }, "One!B2", "$B$3"},
        {[](auto &w) {
             return cut_and_paste(w, {{0, 0}, {0, 1}}, "One", 3, 1);
         },
         "One!D3", "$D$4"},
        {[](auto &w) {
             return cut_and_paste(w, {{0, 0}, {0, 1}}, "Two", 1, 1);
         },
         "Two!B3", "$B$4"},
        {[](auto &w) {
             return cmd_sort(w.book.wbc, {w.book.sheet(), {{0, 0}, {0, 3}}, {{0, true, false}}, true, false});
         },
         "One!A3", "$A$4"},
        {[](auto &w) { return cmd_rename_sheet(w.book.wbc, w.book.sheet("Two"), "Two", "2"); }, "One!A2", "$A$3"},
    };
    for (const auto &[change, arrives, next] : cases) {
        SCOPED_TRACE(arrives);
        RealWindow window("[One]\n1\n2\n3\n4\n[Two]\n5");
        const std::string before = snapshot(window.book.wb);
        window.click("A2");
        window.type("1");
        EXPECT_EQ(change(window), Outcome::DONE);
        window.settle();
        window.type("2\n");
        EXPECT_FALSE(wbcg_is_editing(window.wbcg));
        EXPECT_EQ(window.book.value(arrives), "12");
        EXPECT_EQ(window.selection(), next);
        // The first undo takes back the "12" and the second the change, since the text was entered
        // later. Together they must restore the book exactly.
        command_undo(window.book.wbc);
        command_undo(window.book.wbc);
        EXPECT_EQ(snapshot(window.book.wb), before);
    }
}

TEST(Editing, KeepsTheTextOfACellThatIsGone)
{
    RealWindow window("1\n2\n3");
    window.click("A2");
    window.type("new");
    (void)cmd_delete_rows(window.book.wbc, window.book.sheet(), 1, 1);
    // The row of the edited cell is deleted and the 3 has moved up to A2. Enter can't store the
    // text, and it must not overwrite the 3, so a dialog appears and the text stays open. Undoing
    // the deletion brings the cell back, and Enter works again.
    answer_next(GTK_RESPONSE_CLOSE);
    window.type("\n");
    EXPECT_EQ(window.book.value("A2") + window.edit_line(), "3new");
    command_undo(window.book.wbc);
    window.type("\n");
    EXPECT_EQ(window.book.value("A2") + window.book.value("A3"), "new3");

    // Nothing was typed: there is nothing to keep.
    window.click("A3");
    window.key(GDK_KEY_F2);
    (void)cmd_delete_rows(window.book.wbc, window.book.sheet(), 2, 1);
    // No answer is prepared here, as an unchanged text ends without a question.
    window.key(GDK_KEY_Return);
    EXPECT_FALSE(wbcg_is_editing(window.wbcg));
    EXPECT_EQ(window.book.value("A3"), "");
}

// With its sheet gone the text has no cell to return to, so the editing ends at once and a notice
// takes its place. The text must not slip into A1 of Two, which is the sheet left over.
TEST(Editing, ShowsTheTextForASheetThatIsGone)
{
    RealWindow window("[One]\n1\n[Two]\n2");
    window.type("my text");
    SheetReorganisation deletion;
    deletion.sheets.push_back({.place = 0, .is_deleted = true});
    (void)cmd_reorganize_sheets(window.book.wbc, std::move(deletion));
    EXPECT_FALSE(wbcg_is_editing(window.wbcg));
    ASSERT_TRUE(window.wbcg->edit_line.notice);
    gtk_dialog_response(GTK_DIALOG(window.wbcg->edit_line.notice), GTK_RESPONSE_OK);
    EXPECT_EQ(window.book.value("Two!A1"), "2");
}

// A command in another window, on another sheet, neither ends what is typed here nor comes between.
TEST(Editing, GoesOnWhileAnotherSheetIsChangedAndUndone)
{
    RealWindow window("[One]\n1\n[Two]\n2");
    window.book.type("Two!A1", "3");
    // The typing below belongs on One, so that sheet is brought to the front after the change on
    // Two.
    wb_view_sheet_focus(window.wbcg->wb_view, window.book.sheet());
    window.type("4");
    command_undo(window.book.wbc);
    EXPECT_TRUE(wbcg_is_editing(window.wbcg));
    // Both counts in one number: nothing left to undo and one command to redo give 0 + 10 * 1 =
    // 10. The typing has added no command so far.
    EXPECT_EQ(window.book.wb->undo_commands.size() + 10 * window.book.wb->redo_commands.size(), 10u);
    window.type("5\n");
    EXPECT_EQ(window.book.value("One!A1") + " " + window.book.value("Two!A1"), "45 2");
}

// The text being typed is treated like a stored formula when rows or sheets change: references
// move, the range grows from A3 to A4, and "A2" in quotes stays. Deleting the row that $A3 points
// at leaves #REF!, and the undo has to bring the old reference back. The new sheet name gets
// quotes because of its space.
TEST(Editing, ReferencesInTheTextFollowTheirCells)
{
    RealWindow window("[One]\n1\n2\n3\n[Two]\n7");
    window.click("C1");
    window.type("=$A2*Two!A1+SUM(A1:A3)+\"A2\"");
    (void)cmd_insert_rows(window.book.wbc, window.book.sheet(), 1, 1);
    EXPECT_EQ(window.edit_line(), "=$A3*Two!A1+SUM(A1:A4)+\"A2\"");
    (void)cmd_delete_rows(window.book.wbc, window.book.sheet(), 2, 1);
    EXPECT_EQ(window.edit_line(), "=#REF!*Two!A1+SUM(A1:A3)+\"A2\"");
    command_undo(window.book.wbc);
    command_undo(window.book.wbc);
    EXPECT_EQ(window.edit_line(), "=$A2*Two!A1+SUM(A1:A3)+\"A2\"");
    (void)cmd_rename_sheet(window.book.wbc, window.book.sheet("Two"), "Two", "Price list");
    EXPECT_EQ(window.edit_line(), "=$A2*'Price list'!A1+SUM(A1:A3)+\"A2\"");
    command_undo(window.book.wbc);
    // Deletes the closing quote and types it again with "+0". This works only if the cursor is
    // still at the end after the text has been rewritten so many times.
    window.key(GDK_KEY_BackSpace);
    window.type("\"+0\n");
    EXPECT_EQ(window.book.entered("C1"), "=$A2*Two!A1+sum(A1:A3)+\"A2\"+0");

    // What stood there follows, too. Filled formulas read the same before and after a move.
    window.book.type("D1", "=A1");
    window.book.type("D2", "=A2");
    window.click("D2");
    // At first D2 is just selected: the new row pushes "=A1" down from D1, where it now reads
    // "=A2". F2 then opens that formula, and the second insertion moves the cell to D3 and its
    // text to "=A3". The text looked the same before and after the first move, so a comparison of
    // texts would not notice that another formula stands there.
    for (const char *text : {"=A2", "=A3"}) {
        (void)cmd_insert_rows(window.book.wbc, window.book.sheet(), 0, 1);
        EXPECT_EQ(window.edit_line(), text);
        window.key(GDK_KEY_F2);
    }
}

// The marked cells B1:B2 become B2:B3 when a row is inserted above, and the references follow to
// A2:A3. The array must fill the moved cells: B1 is empty, then come 1 * 2 and 2 * 2.
TEST(Editing, AnArrayFormulaFillsTheSelectionWhereItHasGone)
{
    RealWindow window("1\n2");
    window.drag("B1", "B2");
    window.type("=A1:A2*2");
    (void)cmd_insert_rows(window.book.wbc, window.book.sheet(), 0, 1);
    window.key(GDK_KEY_Return, GDK_CONTROL_MASK | GDK_SHIFT_MASK);
    EXPECT_EQ(window.book.value("B1") + "," + window.book.value("B2") + "," + window.book.value("B3"), ",2,4");
}
