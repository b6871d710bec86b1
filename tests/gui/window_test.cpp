/*
 * Drives windows with keys, clicks, wheel events and commands, and reads back what a user would
 * see: the edit line, the selection, the scrolled position and the sizes of widgets. Most tests
 * build a RealWindow around a workbook given as text, act on it, and let pending events run where
 * the result depends on them. The scrolled position is the top left cell of a pane, counted from
 * 0, while selections are given by name, so row 0 there is row 1 in "$A$1". Edits that are still
 * open are mostly ended with Escape or Return before the window goes.
 */
#include "core/command/cmd_sheet.h"
#include "core/command/command.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/merge.h"
#include "core/workbook/selection.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "gui/comment_popup.h"
#include "gui/grid_canvas.h"
#include "gui/header_bar.h"
#include "gui/pane.h"
#include "gui/scrolling.h"
#include "gui/sheet_control_gui.h"
#include "gui/sheet_tabs.h"
#include "support/main_loop.h"
#include "support/private_display.h"
#include "support/real_window.h"

#include <gtest/gtest.h>

// A formula is taken up again with the cursor before its closing parenthesis, which is position 7
// in "=sum(A2)". A plain value gives way to a new "=".
TEST(EditArea, BeginsFormulasAndGoesOnWithThem)
{
    const struct {
        const char *cell, *line;
        int cursor;
    } cases[] = {{"=SUM(A2)", "=sum(A2)", 7}, {"5", "=", 1}};
    for (const auto &[cell, line, cursor] : cases) {
        RealWindow window(cell);
        gtk_button_clicked(GTK_BUTTON(window.wbcg->func_button));
        EXPECT_EQ(window.edit_line(), line);
        EXPECT_EQ(gtk_editable_get_position(GTK_EDITABLE(wbcg_get_entry(window.wbcg))), cursor) << cell;
        EXPECT_TRUE(gtk_widget_get_sensitive(window.wbcg->cancel_button));
        gtk_button_clicked(GTK_BUTTON(window.wbcg->cancel_button));
        // The cancel button can be used just as long as there is an edit to cancel.
        EXPECT_FALSE(wbcg_is_editing(window.wbcg) || gtk_widget_get_sensitive(window.wbcg->cancel_button));
        // Entering what the button began, without typing more, must leave the cell alone; the lone
        // "=" must not replace the 5.
        const std::string before = window.book.entered("A1");
        gtk_button_clicked(GTK_BUTTON(window.wbcg->func_button));
        window.type("\n");
        EXPECT_EQ(window.book.entered("A1"), before);
    }
}

TEST(EditArea, GoesToThePlaceThatIsTyped)
{
    RealWindow window;
    window.click("B5", GDK_CONTROL_MASK); // which doesn't stay selected
    GtkEntry *place = GTK_ENTRY(window.wbcg->selection_descriptor);
    gtk_entry_set_text(place, "B3:C4");
    g_signal_emit_by_name(place, "activate");
    EXPECT_EQ(window.selection(), "$B$3:$C$4");
    // Afterwards the entry shows the cell at the corner instead of the range that was typed.
    EXPECT_STREQ(gtk_entry_get_text(place), "B3");
}

// The key that leaves the entry must not also move the selection: the text is expected in A1, even
// after Down.
TEST(EditArea, GivesTheKeysBackWhenTheyLeaveThePlace)
{
    for (const guint key : {GDK_KEY_Down, GDK_KEY_Up, GDK_KEY_Escape}) {
        RealWindow window;
        gtk_widget_grab_focus(window.wbcg->selection_descriptor);
        window.key(key);
        window.type("mabel\n");
        EXPECT_EQ(window.book.value("A1"), "mabel") << key;
    }
}

TEST(EditArea, ShowsTheEditedCellAgainAfterPickingFarAway)
{
    RealWindow window;
    window.type("=");
    for (int i = 0; i < 5; ++i)
        window.key(GDK_KEY_Page_Down);
    const QdlCanvas *cells = scg_pane(wbcg_cur_scg(window.wbcg), 0);
    // Makes sure that picking did scroll the cells; otherwise the last check would hold without
    // anything having happened.
    EXPECT_GT(cells->top_left.row, 0);
    gtk_button_clicked(GTK_BUTTON(window.wbcg->ok_button));
    EXPECT_EQ(cells->top_left.row, 0);
}

// Sends a smooth scroll event to the window as a whole; positive steps turn downwards. Freeing the
// event drops a reference to its GdkWindow, so one is taken for it first.
static void turn_wheel(RealWindow &window, double steps, unsigned state)
{
    GdkEvent *event = gdk_event_new(GDK_SCROLL);
    event->scroll.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(window.wbcg->toplevel)));
    event->scroll.direction = GDK_SCROLL_SMOOTH;
    event->scroll.delta_y = steps;
    event->scroll.state = state;
    gtk_widget_event(window.wbcg->toplevel, event);
    gdk_event_free(event);
}

TEST(Window, ScrollsAndZoomsWithTheWheel)
{
    RealWindow window;
    const QdlCanvas *cells = scg_pane(wbcg_cur_scg(window.wbcg), 0);
    // last_whole is an index counted from 0 and the sheet isn't scrolled yet, so one more gives
    // the number of whole rows and columns in view.
    const int page = cells->last_whole.row + 1, columns = cells->last_whole.col + 1;
    turn_wheel(window, 0.6, 0);
    EXPECT_EQ(cells->top_left.row, 0); // not a whole step yet
    // 0.6 and 0.6 make 1.2, which holds one whole step, and a step is a quarter of the page: 7
    // rows if 30 are in view.
    turn_wheel(window, 0.6, 0);
    EXPECT_EQ(cells->top_left.row, page / 4);
    turn_wheel(window, 1, GDK_MOD1_MASK);
    // Alt turns the wheel sideways. In a narrow window a quarter could round down to 0, so at
    // least one column is expected.
    EXPECT_EQ(cells->top_left.col, std::max(columns / 4, 1));
    turn_wheel(window, 1, GDK_SHIFT_MASK);
    EXPECT_EQ(cells->top_left.row, page / 4);
    turn_wheel(window, -1, GDK_CONTROL_MASK);
    EXPECT_DOUBLE_EQ(window.book.sheet()->last_zoom_factor_used, 1.15);
}

// The formula belongs to the first sheet while the second is in front. Scrolling and zooming must
// reach the second alone, and the edit must go on undisturbed.
TEST(Window, TheWheelTurnsTheSheetInFrontWhileAFormulaIsTyped)
{
    RealWindow window;
    workbook_sheet_add(window.book.wb, nullptr, false);
    window.settle();
    const SheetControlGUI *first = wbcg_page_scg(window.wbcg, 0), *second = wbcg_page_scg(window.wbcg, 1);
    window.type("=");
    gtk_notebook_set_current_page(GTK_NOTEBOOK(window.wbcg->notebook), 1);
    turn_wheel(window, 1, 0);
    turn_wheel(window, -1, GDK_CONTROL_MASK);
    EXPECT_EQ(scg_pane(first, 0)->top_left.row, 0);
    EXPECT_GT(scg_pane(second, 0)->top_left.row, 0);
    EXPECT_EQ(first->sheet->last_zoom_factor_used, 1);
    EXPECT_DOUBLE_EQ(second->sheet->last_zoom_factor_used, 1.15);
    EXPECT_EQ(window.edit_line(), "=");
}

TEST(Window, ScrollbarsShowWhereTheCellsAre)
{
    RealWindow window;
    SheetControlGUI *scg = wbcg_cur_scg(window.wbcg);
    for (const int col : {3, 0, 3}) {
        scg_set_left_col(scg, col);
        int start = -1;
        // The slider follows when a frame is drawn, so this looks again every 5 ms, up to 100
        // times.
        for (int tries = 0; tries < 100 && (start > 0) != (col > 0); ++tries) { // until the next frame
            g_usleep(5000);
            window.settle();
            gtk_range_get_slider_range(GTK_RANGE(scg->hscrollbar), &start, nullptr);
        }
        EXPECT_EQ(start > 0, col > 0) << col;
    }
}

TEST(Window, GoesHomeWithWhatScrollsBesideFrozenCells)
{
    RealWindow window;
    // One column and three rows are frozen, so the part that scrolls begins at column 1 and row 3.
    const CellPos from = {0, 0}, to = {1, 3};
    sv_freeze_panes(window.view(), &from, &to);
    sv_make_cell_visible(window.view(), 100, 1000, false);
    const QdlCanvas *cells = scg_pane(wbcg_cur_scg(window.wbcg), 0);
    EXPECT_GT(cells->top_left.row, 3);
    window.key(GDK_KEY_Home, GDK_CONTROL_MASK);
    EXPECT_EQ(window.selection(), "$A$1");
    EXPECT_EQ(std::pair(cells->top_left.col, cells->top_left.row), std::pair(1, 3));
    // The range begins in the frozen cells and is far larger than the window; its beginning
    // counts, so nothing scrolls.
    sv_go_to(window.view(), {{0, 0}, {100, 1000}});
    EXPECT_EQ(std::pair(cells->top_left.col, cells->top_left.row), std::pair(1, 3));
}

// Rows 8 and 9 are frozen with rows 1 to 7 out of reach above them. The selection has to leave A1
// for A8, and no key may bring it back up.
TEST(Window, TheKeysStopWhereFrozenCellsBegin)
{
    RealWindow window("Title");
    const CellPos from = {0, 7}, to = {1, 9}; // nobody can scroll to the rows above
    sv_freeze_panes(window.view(), &from, &to);
    // The edit line adds nothing because A8 is empty; "Title" would show up here if A1 were still
    // the edited cell.
    EXPECT_EQ(window.selection() + window.edit_line(), "$A$8");
    for (const auto &[key, modifiers] : {std::pair(GDK_KEY_Home, GDK_CONTROL_MASK),
                                         {GDK_KEY_Up, GdkModifierType(0)},
                                         {GDK_KEY_Return, GDK_SHIFT_MASK},
                                         {GDK_KEY_Up, GDK_SHIFT_MASK}}) {
        window.key(guint(key), modifiers);
        EXPECT_EQ(window.selection(), "$A$8") << key;
    }
    // Picking a cell for a formula has to stop at the same border.
    window.type("=");
    window.key(GDK_KEY_Up);
    EXPECT_EQ(window.edit_line(), "=A8");
    window.key(GDK_KEY_Escape);
}

TEST(Window, LeavesTheOthersWhereTheyAre)
{
    RealWindow window("[One]\n1\n[Two]\n2");
    Sheet *one = window.book.sheet("One"), *two = window.book.sheet("Two");
    // Gets a view of its own, so the two windows can have different sheets in front.
    WorkbookControlGUI *other = workbook_control_gui_new(nullptr, window.book.wb);
    wb_view_sheet_focus(window.wbcg->wb_view, two);
    window.type("3\n");
    EXPECT_EQ(wbcg_cur_sheet(other), one);
    (void)cmd_clone_sheet(window.wbcg, two);
    EXPECT_EQ(wbcg_cur_sheet(window.wbcg), window.book.wb->sheets[2]); // the copy, where one goes on
    wbcg_append_sheet(window.wbcg);
    EXPECT_EQ(wbcg_cur_sheet(window.wbcg), window.book.wb->sheets[3]);
    // Takes back the appended sheet, which the other window must survive without changing its
    // sheet.
    command_undo(window.wbcg);
    EXPECT_EQ(wbcg_cur_sheet(other), one);
    // This window isn't owned by the RealWindow, so it is taken down here, before the workbook
    // goes.
    gtk_widget_destroy(other->toplevel);
    window.settle();
}

TEST(Window, ShowsTheCellIntoWhichOneTypes)
{
    RealWindow window;
    // Scrolls A1 out of sight while it stays the selected cell.
    scg_set_top_row(wbcg_cur_scg(window.wbcg), 1000);
    window.type("x");
    EXPECT_EQ(scg_pane(wbcg_cur_scg(window.wbcg), 0)->top_left.row, 0);
    window.key(GDK_KEY_Escape);
}

TEST(Window, ShowsWhatAnUndoChanges)
{
    RealWindow window("1\n2");
    window.key(GDK_KEY_Delete);
    const QdlCanvas *cells = scg_pane(wbcg_cur_scg(window.wbcg), 0);
    for (const auto step : {command_undo, command_redo}) {
        // Scrolls away before both steps, so that each has to bring the changed cell back by
        // itself.
        scg_set_top_row(wbcg_cur_scg(window.wbcg), 1000);
        EXPECT_EQ(cells->top_left.row, 1000);
        step(window.wbcg);
        EXPECT_EQ(cells->top_left.row, 0);
    }
}

// The numbers go into A1 to A3. Undoing selects the cell that was typed into, so the next number
// replaces the one taken back; redoing goes on to the cell below, as Return did.
TEST(Window, AnUndoneNumberIsTypedAgainInItsCell)
{
    RealWindow window;
    window.type("1\n2\n99\n");
    for (int i = 0; i < 3; ++i)
        command_undo(window.wbcg);
    EXPECT_EQ(window.selection(), "$A$1");
    for (int i = 0; i < 3; ++i)
        command_redo(window.wbcg);
    EXPECT_EQ(window.selection(), "$A$4"); // where nothing is typed over
    command_undo(window.wbcg);
    window.type("9\n");
    EXPECT_EQ(window.book.value("A3") + window.selection(), "9$A$4");
}

TEST(Window, FindsTheLastUsedCellFromWhereverAMovementBegins)
{
    RealWindow window("\n\n | | 1");
    // A second press must not change a selection that already reaches the last used cell.
    for (int i = 0; i < 2; ++i)
        window.key(GDK_KEY_End, GDK_CONTROL_MASK | GDK_SHIFT_MASK);
    EXPECT_EQ(window.selection(), "$A$1:$C$3");
    window.type("=");
    // Moves the picked cell to B1, so the jump starts from there and not from the edited cell.
    window.key(GDK_KEY_Right);
    window.key(GDK_KEY_End, GDK_CONTROL_MASK);
    EXPECT_EQ(window.edit_line(), "=C3");
    window.key(GDK_KEY_Escape);
    // Hides the second and third rows. C3 can't be reached then, and the last cell in sight is C1.
    colrow_set_visibility(window.book.sheet(), false, false, 1, 2);
    window.key(GDK_KEY_End, GDK_CONTROL_MASK);
    EXPECT_EQ(window.selection(), "$C$1");
    colrow_set_visibility(window.book.sheet(), false, true, 1, 2);
    // Merges A1:B2, so the next movement begins in a cell that covers several.
    const Range title = {{0, 0}, {1, 1}};
    sheet_merge_add(window.book.sheet(), &title, false, nullptr);
    window.key(GDK_KEY_Home, GDK_CONTROL_MASK);
    window.key(GDK_KEY_End, GDK_CONTROL_MASK);
    EXPECT_EQ(window.selection(), "$C$3");
}

// After "=" an arrow key picks a cell on the sheet in front, hence Data!A2. After "=5" no
// reference can follow, so Down enters the formula. Either way the selection goes on in the sheet
// that was edited, from A1 to A2.
TEST(Window, MovesOnWhereTheCellWasEdited)
{
    const struct {
        guint typed, last;
        const char *result;
    } cases[] = {{GDK_KEY_Down, GDK_KEY_Return, "=Data!A2 $A$2"}, {GDK_KEY_5, GDK_KEY_Down, "=5 $A$2"}};
    for (const auto &[typed, last, result] : cases) {
        RealWindow window("[Sum]\n[Data]");
        window.type("=");
        gtk_notebook_set_current_page(GTK_NOTEBOOK(window.wbcg->notebook), 1);
        window.settle();
        window.key(typed);
        window.key(last);
        EXPECT_EQ(window.book.entered("A1") + " " + window.selection(), result);
    }
}

TEST(Window, OpensAsLargeAsItWasSavedAndCanBeMadeSmaller)
{
    ASSERT_TRUE(gtk_init_check(nullptr, nullptr));
    TestBook book;
    WorkbookView *view = workbook_view_new(book.wb);
    wb_view_preferred_size(view, 480, 300);
    // The view already knows its workbook, so none is passed.
    GtkWidget *window = workbook_control_gui_new(view, nullptr)->toplevel;
    ASSERT_TRUE(run_until([&] { return gtk_widget_get_mapped(window); }));
    int width, height, least;
    gtk_window_get_size(GTK_WINDOW(window), &width, &height);
    gtk_widget_get_preferred_height(window, &least, nullptr);
    EXPECT_GE(width, 480);
    // The saved size leaves out the bars around the cells, so the window must be higher than that.
    EXPECT_GT(height, 300);
    // The size is a wish and not a minimum: the least height has to be lower, or the window
    // couldn't be made smaller.
    EXPECT_LT(least, height);
}

TEST(Window, RowNumbersHaveRoomHoweverLargeItsLettersAre)
{
    RealWindow window;
    GtkSettings *settings = gtk_settings_get_default();
    g_object_set(settings, "gtk-font-name", "Sans 24", nullptr);
    window.settle();
    const QdlPane *pane = scg_pane(wbcg_cur_scg(window.wbcg), 0)->pane;
    const Ref number(gtk_widget_create_pango_layout(GTK_WIDGET(pane->gcanvas), "1"));
    // Measures with the font that the row header itself uses.
    pango_layout_set_font_description(number.get(), item_bar_normal_font(pane->row_header.bar));
    int height;
    pango_layout_get_pixel_size(number.get(), nullptr, &height);
    EXPECT_LE(height, sheet_row_get_default_size_pixels(window.book.sheet()));
    // The settings are shared by all windows of the display, so later tests would get the large
    // letters too.
    gtk_settings_reset_property(settings, "gtk-font-name");
}

TEST(Comments, ShowInAWindowOfTheirSizeUntilADialogOpens)
{
    use_private_display(); // a window of another test that takes the keyboard would close them
    RealWindow window;
    const CellPos pos = {1, 1};
    QdlComment *cc = cell_set_comment(window.book.sheet(), &pos, nullptr, "One line");
    SheetControlGUI *scg = wbcg_cur_scg(window.wbcg);
    scg_comment_select(scg, cc);
    scg_comment_display(scg, cc);
    window.settle();
    int width, height;
    gtk_window_get_size(GTK_WINDOW(scg->comment.popup), &width, &height);
    EXPECT_LT(height, width);
    scg_comment_unselect(scg, cc);
    // 300 letters without a space offer no place to wrap between words. The popup is hidden and
    // shown again, so that it is measured for the new text.
    cell_comment_text_set(cc, std::string(300, 'a').c_str()); // wider than the screen
    scg_comment_select(scg, cc);
    scg_comment_display(scg, cc);
    window.settle();
    gtk_window_get_size(GTK_WINDOW(scg->comment.popup), &width, &height);
    EXPECT_LT(height, 150);
    // The last field says that the focus leaves. This is what the cells are told when a dialog
    // takes the keyboard, and the popup must go then.
    GdkEvent left = {};
    left.focus_change = {GDK_FOCUS_CHANGE, nullptr, false, false};
    gtk_widget_send_focus_change(GTK_WIDGET(scg_pane(scg, 0)), &left);
    EXPECT_FALSE(scg->comment.popup);
}
