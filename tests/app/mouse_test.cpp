// What only a real pointer finds out: the display tells of windows that appear below it, and of every place on its way.

#include "app/app_window.h"
#include "base/text.h"
#include "canvas/widget.h"
#include "charts/graph.h"
#include "core/command/name_box.h"
#include "core/formula/name.h"
#include "core/formula/range_text.h"
#include "core/prefs/prefs.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/sheet_object.h"
#include "core/sheet/sheet_update.h"
#include "core/value/cell_name.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "gui/cursor_item.h"
#include "gui/grid_canvas.h"
#include "gui/grid_objects.h"
#include "gui/scrolling.h"
#include "gui/sheet_tabs.h"
#include "objects/control_number.h"
#include "objects/drawing.h"
#include "objects/graph_object.h"
#include "support/canvas_window.h"
#include "support/hands.h"
#include "support/main_loop.h"
#include "support/open_dialog.h"
#include "widgets/stack_combo.h"
#include "widgets/tooltip.h"

// Lists the cell range of each object in the sheet's own order, separated by blanks. An empty
// string means that the sheet has no objects.
static std::string places(const Sheet *sheet)
{
    std::string text;
    for (const SheetObject *so : sheet->sheet_objects)
        text += std::string(text.empty() ? "" : " ") + range_name(&so->anchor.cell_bound);
    return text;
}

// Gives the size GTK has allocated to each control, once for every view of it. The cast holds for
// controls only, so no other kind of object may be on the sheet.
static std::string sizes(const RealWindow &window)
{
    const Sheet *sheet = window.book.sheet();
    std::string text;
    for (const SheetObject *so : sheet->sheet_objects)
        for (SheetObjectView *view : so->views) {
            GtkAllocation place;
            gtk_widget_get_allocation(reinterpret_cast<OvCanvasWidget *>(view)->widget, &place);
            text += (text.empty() ? "" : " ") + std::to_string(place.width) + "x" + std::to_string(place.height);
        }
    return text;
}

TEST(Mouse, AControlIsAsLargeAsItWasDrawn)
{
    Hands hands;
    AppWindow window;
    for (const char *kind : {"CreateButton", "CreateCheckbox", "CreateRadioButton", "CreateList", "CreateCombo",
                             "CreateScrollbar", "CreateSlider", "CreateSpinButton"}) {
        window.choose(kind);
        window.drag("F2", "G3"); // one column and one row: less than themes give it
        EXPECT_EQ(places(window.book.sheet()), "F2:G3") << kind;
        // A cell is 64 by 17 pixels, and the control covers one more each way: 64 + 1 and 17 + 1.
        EXPECT_EQ(sizes(window), "65x18") << kind;
        window.click("B3"); // the sheet answers
        EXPECT_EQ(window.selection(), "$B$3") << kind;
        // The same window serves for all kinds, so the sheet must be empty again before the next
        // one is drawn.
        window.choose("Undo");
        EXPECT_EQ(places(window.book.sheet()), "") << kind;
    }
}

// A control on the sheet, linked to A1.
static SheetObject *draw_number(AppWindow &window, const char *kind)
{
    window.choose(kind);
    window.drag("D2", "F3");
    // Selecting a cell takes the selection off the new control, and leaves B1 as the cell that
    // typed keys would reach.
    window.select("B1");
    SheetObject *so = window.book.sheet()->sheet_objects.front();
    // Column 0 and row 0 are A1, the cell that gets the 5 below.
    const CellRef cell = {nullptr, 0, 0, false, false};
    sheet_widget_adjustment_set_details(so, OwnedExpr(qdl_expr_new_cellref(&cell)).get(), 5, 0, 100, 1, 10);
    window.book.type("A1", "5");
    window.settle();
    return so;
}

// It comes up where the pen was last.
TEST(Mouse, ATipDoesNotCatchTheNextTap)
{
    Hands hands;
    AppWindow window;
    const OwnedTip tip(quadrel_create_tooltip());
    gtk_label_set_text(GTK_LABEL(tip.get()), "Several\nlines of text that lie on cells");
    // The tip is placed relative to the pointer, so the pointer must be in place first. The text
    // is long enough to lie on C5, and the click there has to reach the cell all the same.
    window.point("B3");
    position_below_pointer(gtk_widget_get_toplevel(tip.get()));
    gtk_widget_show(gtk_widget_get_toplevel(tip.get()));
    window.settle();
    window.click("C5");
    EXPECT_EQ(window.selection(), "$C$5");
}

// Low on the screen, a menu opens over the place that was tapped.
TEST(Mouse, ASlowTapOpensAMenuAndChoosesNothing)
{
    Hands hands;
    AppWindow window("12");
    GtkWindow *toplevel = wbcg_toplevel(window.wbcg);
    gtk_window_resize(toplevel, 480, 640);
    window.settle();
    // Only 300 pixels are left below the top of the window, which is too little for the menu to
    // open downwards.
    gtk_window_move(toplevel, 0, gdk_screen_height() - 300);
    window.settle();
    GtkWidget *arrow = nullptr;
    gtk_container_forall(
        GTK_CONTAINER(window.wbcg->visibility_widgets.at("ViewMenuToolbarFormatToolbar").get()),
        [](GtkWidget *part, void *arrow) {
            // Each match overwrites the one before, so the last toggle button of the toolbar is
            // kept.
            if (GTK_IS_TOGGLE_BUTTON(part))
                *static_cast<GtkWidget **>(arrow) = part;
        },
        &arrow);
    ASSERT_TRUE(arrow);
    // A reference, so its size follows each command that is done below.
    const auto &done = window.book.wb->undo_commands;
    // First the button is let go over the opened menu and an item is clicked. Then the button
    // stays down until the pointer is on an item.
    for (const bool is_dragged : {false, true}) {
        hands.point(arrow);
        hands.press();
        run_for(0.6);
        if (!is_dragged)
            hands.release();
        // An open menu holds GTK's grab, which finds it without knowing its name.
        GtkWidget *menu = gtk_grab_get_current();
        ASSERT_TRUE(GTK_IS_MENU(menu)) << is_dragged;
        // Opening must change nothing: there are no commands in the first round, and one in the
        // second, left from the choice made in the first.
        EXPECT_EQ(done.size(), is_dragged);
        const Owned<GList, g_list_free> rows(gtk_container_get_children(GTK_CONTAINER(menu)));
        for (const GList *row = rows.get(); row; row = row->next)
            if (GTK_IS_CHECK_MENU_ITEM(row->data) && !gtk_check_menu_item_get_active(GTK_CHECK_MENU_ITEM(row->data))) {
                // An item that isn't active yet is taken, as choosing the active one would leave
                // nothing to undo.
                hands.point(GTK_WIDGET(row->data));
                break;
            }
        if (is_dragged)
            hands.release();
        else
            hands.click();
        // Each round adds exactly one command, which makes 1 and then 2.
        EXPECT_EQ(done.size(), is_dragged + 1u);
    }
}

TEST(Mouse, TheWheelScrollsTheSheetAlsoOverControls)
{
    for (const char *kind : {"CreateSlider", "CreateScrollbar", "CreateSpinButton"}) {
        Hands hands;
        AppWindow window;
        const SheetObject *so = draw_number(window, kind);
        hands.point(reinterpret_cast<OvCanvasWidget *>(so->views.front())->widget);
        // Button 5 is a turn of the wheel downwards. The control under the pointer would change
        // its number, and A1 with it, if it took the event for itself.
        hands.press(5); // the wheel
        hands.release(5);
        hands.settle();
        EXPECT_EQ(window.book.value("A1"), "5") << kind;
        EXPECT_GT(scg_pane(wbcg_cur_scg(window.wbcg), 0)->top_left.row, 0) << kind;
    }
}

TEST(Mouse, ANumberIsTypedIntoASpinButtonOnTheSheet)
{
    Hands hands;
    AppWindow window;
    const SheetObject *so = draw_number(window, "CreateSpinButton");
    // B1 is selected while the control is used, so a key that went astray would overwrite this
    // formula.
    window.book.type("B1", "=1+1");
    hands.point(reinterpret_cast<OvCanvasWidget *>(so->views.front())->widget, 8, 8);
    // The double click marks the old number, so that 7 replaces the 5 and doesn't join it.
    hands.double_click();
    hands.type("7\n");
    EXPECT_EQ(window.book.value("A1"), "7");
    EXPECT_EQ(window.book.entered("B1"), "=1+1");
    hands.type("9\n"); // the keys are the sheet's again
    EXPECT_EQ(window.book.value("B1"), "9");
}

TEST(Mouse, ATextDroppedOnTheEditLineIsTypedIntoTheCell)
{
    Hands hands;
    AppWindow window("old");
    GtkWidget *editor = gtk_window_new(GTK_WINDOW_TOPLEVEL), *text = gtk_entry_new();
    gtk_entry_set_text(GTK_ENTRY(text), "dropped");
    gtk_container_add(GTK_CONTAINER(editor), text);
    gtk_widget_show_all(editor);
    // B2 becomes the current cell, which is where the dropped text must end up.
    window.click("B2");
    hands.settle();
    gtk_window_move(GTK_WINDOW(editor), 300, 300);
    gtk_window_present(GTK_WINDOW(editor));
    hands.settle();
    // GTK starts dragging text only from a marked part, and the press below lands on it.
    gtk_editable_select_region(GTK_EDITABLE(text), 0, -1);
    hands.point(text, 20, 10);
    hands.press();
    // Six steps of 4 pixels are 24, beyond the 8 that GTK by default asks for before a drag
    // begins.
    for (int i = 0; i < 6; ++i)
        hands.nudge(4, 0);
    hands.point(GTK_WIDGET(wbcg_get_entry(window.wbcg)));
    hands.release();
    // The drop passes through the display and arrives later, so it is waited for before the edit
    // line is read.
    EXPECT_TRUE(hands.wait_for([&] { return wbcg_is_editing(window.wbcg); }));
    EXPECT_EQ(window.edit_line(), "dropped");
    wbcg_edit_finish(window.wbcg, WBC_EDIT_ACCEPT);
    EXPECT_EQ(window.book.value("B2"), "dropped");
    gtk_widget_destroy(editor);
}

TEST(Mouse, ADoubleClickMeansWhatItBeganOn)
{
    Hands hands;
    AppWindow window("1\n2\n3\n4\n5");
    window.book.type("B2", "7");
    window.point("B2", 0.5, 0.9);
    hands.double_click(); // the first click moves the cursor's frame below the pointer
    EXPECT_TRUE(wbcg_is_editing(window.wbcg));
    // The second click met the cursor's frame, but the pair still means the cell B2: it is edited,
    // and nothing is moved or filled down.
    EXPECT_EQ(window.book.value("B3"), "");
    window.key(GDK_KEY_Escape);

    window.point("B3", 0.5, 0.1); // outside, but on the frame
    hands.double_click();
    hands.type("8\n");
    // Joined, the cells read 78 only if the 7 is still there once and the 8 went into one cell
    // after it.
    EXPECT_EQ(window.book.value("B2") + window.book.value("B3") + window.book.value("B4"), "78");
}

TEST(Mouse, APressMeansTheCellUpToItsEdge)
{
    Hands hands;
    AppWindow window("1 | 2\n3 | 4\n5 | 6\n7 | 8");
    // The cursor is the cell selected beforehand, and down tells how far below the top of the
    // other cell the press falls. The last two cases press a neighbour close to the cursor's
    // frame.
    const struct {
        const char *cursor, *cell;
        double down;
    } cases[] = {{"B2", "B2", 0.1}, {"B2", "B2", 0.9}, {"B2", "B3", 0.2}, {"B2", "B1", 0.8}};
    for (const auto &[cursor, cell, down] : cases) {
        window.select(cursor);
        window.point(cell, 0.5, down);
        hands.double_click();
        EXPECT_TRUE(wbcg_is_editing(window.wbcg)) << cell << down;
        window.key(GDK_KEY_Escape);

        // The same place again, now with a drag: it must start a selection at the pressed cell and
        // not move the cursor's contents.
        window.select(cursor);
        window.point(cell, 0.5, down);
        hands.press();
        window.point("C9");
        hands.release();
        // The column letter is skipped, so "B3" gives "$B$3:$C$9".
        EXPECT_EQ(window.selection(), "$B$" + std::string(cell + 1) + ":$C$9");
    }
    window.select("B2");
    // A row is 17 pixels high, so 0.1 is less than 2 pixels from the line, while the 0.2 in the
    // table is more than 3. Here the press is on the frame itself, and a double click still edits
    // and leaves nothing to undo.
    window.point("B3", 0.5, 0.1); // on the frame
    hands.double_click();
    EXPECT_TRUE(wbcg_is_editing(window.wbcg));
    EXPECT_TRUE(window.book.wb->undo_commands.empty());
}

TEST(Mouse, ADoubleClickFillsTheRowsThatAFilterShows)
{
    Hands hands;
    AppWindow window("Kind\nJunior\nAdult\nJunior\nAdult\nJunior");
    window.book.type("B2", "7");
    // Columns 0 to 1 and rows 0 to 5, that is A1:B6 with the headings in the first row.
    const Range list = {{0, 0}, {1, 5}};
    QdlFilter *filter = qdl_filter_new(window.book.sheet(), &list);
    qdl_filter_set_condition(filter, 0, qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_string("Junior")),
                             true);
    window.click("B2");
    window.point("B2", 1, 1); // the handle
    hands.double_click();
    // The filter hides rows 3 and 5. B4 and B6 get a 7 and the hidden B5 stays empty, so two of
    // them are found.
    EXPECT_EQ(window.book.value("B4") + window.book.value("B5") + window.book.value("B6"), "77");
}

TEST(Mouse, ADoubleClickMarksAReferenceAlone)
{
    Hands hands;
    AppWindow window("1");
    GtkEntry *line = wbcg_get_entry(window.wbcg);
    // Pairs of what is typed and what remains once the marked part is replaced by C7. A number is
    // marked whole, with its decimal point, its commas and a leading minus, while the equals sign,
    // the operators and the currency sign stay.
    for (const auto &[formula, changed] : {std::pair("=A1+A2", "=C7+A2"),
                                           {"=3+A2", "=C7+A2"},
                                           {"=1.19*A2", "=C7*A2"},
                                           {"12345.5", "C7"},
                                           {"-12345", "C7"},
                                           {"$ 9.50", "$ C7"},
                                           {"$ 1,975.50", "$ C7"}}) { // the signs stay
        window.click("B1");
        hands.type(formula);
        GdkRectangle letters;
        gtk_entry_get_text_area(line, &letters);
        // The text area starts inside the entry, so its offset is added. From there 14 pixels lead
        // into the first reference or number.
        hands.point(GTK_WIDGET(line), letters.x + 14, letters.height / 2 + letters.y);
        hands.double_click();
        hands.type("C7");
        EXPECT_EQ(window.edit_line(), changed);
        // Gives up the entry, so that B1 is empty again for the next pair.
        window.key(GDK_KEY_Escape);
    }
}

TEST(Mouse, TheButtonOfAFilterStoresWhatIsBeingTyped)
{
    Hands hands;
    AppWindow window("Fruit\npear\nfig");
    window.choose("DataAutoFilter");
    window.click("A2");
    hands.type("plum");
    // The filter's button lies at the right end of the heading, while A2 is still being edited.
    window.point("A1", 0.9, 0.6);
    hands.click();
    EXPECT_EQ(window.book.value("A2"), "plum"); // whose row may be hidden next
    hands.key(GDK_KEY_Escape);
}

TEST(Mouse, AClickChoosesTheWholeTextOfAToolbarsField)
{
    Hands hands;
    AppWindow window;
    GtkWidget *entry = nullptr;
    // Visits the zoom fields made for this action and keeps the entry of the last one.
    combo_action_foreach<OvComboText>(window.wbc()->combos->zoom.get(),
                                      [&](OvComboText *combo) { entry = combo->entry; });
    // A single click has to mark the whole text, otherwise 75 would be put into the old zoom and
    // make another number.
    hands.click(entry);
    hands.type("75\n");
    EXPECT_EQ(window.book.sheet()->last_zoom_factor_used, 0.75);
    hands.point(entry, 12, 10);
    // With the keys already in the field, a double click has to mark the whole text as well.
    hands.double_click();
    hands.type("50\n");
    EXPECT_EQ(window.book.sheet()->last_zoom_factor_used, 0.5);
}

TEST(Mouse, ADoubleClickChoosesAWholeNumber)
{
    Hands hands;
    AppWindow window;
    dialog_printer_setup(window.wbcg, window.book.sheet());
    const OpenDialog dialog(window, "printer-setup-dialog");
    GtkWidget *margin = dialog["margin-left"], *pages = gtk_widget_get_ancestor(margin, GTK_TYPE_NOTEBOOK);
    // The margin may be on a page that isn't shown. Pages are turned forwards only, so it must be
    // on the current page or a later one.
    while (!gtk_widget_get_mapped(margin)) {
        gtk_notebook_next_page(GTK_NOTEBOOK(pages));
        hands.settle();
    }
    // Marking only the digits before the point would leave .64 behind the typed 1.5.
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(margin), 0.64);
    hands.point(margin, 10, 10); // its first digit
    hands.double_click();
    // The tab leaves the field, which makes the spin button take over the typed text.
    hands.type("1.5\t");
    EXPECT_NEAR(gtk_spin_button_get_value(GTK_SPIN_BUTTON(margin)), 1.5, 0.001);
    // A negative place is counted from the right edge.
    hands.point(margin, -10, 10); // a button beside it goes on step by step
    hands.double_click();
    // From 1.5 the two clicks together must add more than 0.4, so the second one may not be lost
    // as a double click.
    EXPECT_GT(gtk_spin_button_get_value(GTK_SPIN_BUTTON(margin)), 1.9);
}

TEST(Mouse, OneClickSelectsOneCell)
{
    Hands hands;
    AppWindow window;
    window.click("D3");
    hands.point(window.wbcg->selection_descriptor, -8, 10); // beside the text
    hands.double_click();
    hands.type("B7\n");
    EXPECT_EQ(window.selection(), "$B$7");
    window.click("D3");
    // The keys now belong to the field with the selection, and the next click on a cell has to
    // bring them back.
    hands.click(window.wbcg->selection_descriptor);
    window.point("D4", 0.5, 0.2); // the frame of D3 reaches there
    hands.click();
    EXPECT_EQ(window.selection(), "$D$4");
    hands.type("7\n"); // into the cell, though the keys were elsewhere before
    EXPECT_EQ(window.book.value("D4"), "7");

    // At half size a row is only about 8 pixels high, so the frame must not take up most of the
    // cell beside it.
    sheet_set_zoom_factor(window.book.sheet(), 0.5, false, true);
    window.settle();
    window.click("D3");
    window.drag("D4", "D9"); // low rows can be reached, too
    EXPECT_EQ(window.selection(), "$D$4:$D$9");
    sheet_set_zoom_factor(window.book.sheet(), 1, false, true);
    window.settle();

    // The last row is partly in view: the tap scrolls, and another row comes below the pen.
    const QdlCanvas *gcanvas = scg_pane(wbcg_cur_scg(window.wbcg), 0);
    const CellPos last = {1, gcanvas->last_partial.row};
    // The rest makes sense only if the window's height cuts a row off.
    ASSERT_GT(last.row, gcanvas->last_whole.row);
    const std::string cell = cellpos_as_string(&last);
    // Only the top of this row is in view, so the press must be close to its upper edge.
    window.point(cell.c_str(), 0.5, 0.15);
    hands.press();
    // The sheet may have scrolled below the pen by now. This small move must not extend the
    // selection to the row that came there.
    hands.nudge(1, 1);
    hands.release();
    // Rows count from 0, but their names from 1.
    EXPECT_EQ(window.selection(), "$B$" + std::to_string(last.row + 1));
}

TEST(Mouse, ACellPartlyInViewIsMeantItself)
{
    for (const bool is_at_right : {true, false}) { // or at the bottom
        Hands hands;
        AppWindow window;
        QdlCanvas *gcanvas = scg_pane(wbcg_cur_scg(window.wbcg), 0);
        // The cell is cut off on one side only: it lies in the last column and the second row, or
        // in the second column and the last row.
        const CellPos last = gcanvas->last_partial, cell = is_at_right ? CellPos{last.col, 1} : CellPos{1, last.row};
        ASSERT_GT(is_at_right ? last.col : last.row, is_at_right ? gcanvas->last_whole.col : gcanvas->last_whole.row);
        const std::string name = cellpos_as_string(&cell);

        window.point(name.c_str(), 0.15, 0.15);
        hands.press();
        for (int part = 0; part < 2; ++part) { // straight on, until it scrolls
            // Half the length of the grid, taken twice, carries the pointer past the far edge,
            // where scrolling begins. The pointer moves along the cut-off column or row, not
            // across it.
            const int room = is_at_right ? gtk_widget_get_allocated_height(GTK_WIDGET(gcanvas))
                                         : gtk_widget_get_allocated_width(GTK_WIDGET(gcanvas));
            hands.nudge(is_at_right ? 0 : room / 2, is_at_right ? room / 2 : 0);
        }
        EXPECT_TRUE(hands.wait_for([&] { return gcanvas->top_left != CellPos{0, 0}; }));
        hands.nudge(1, 1);
        hands.release();
        const Range selected = window.view()->selections.front();
        EXPECT_EQ(selected.start, cell);
        // The selection may grow only in the direction of the drag, so the column stays the same
        // when it ran down, and the row when it ran to the right.
        EXPECT_EQ(is_at_right ? selected.end.col : selected.end.row, is_at_right ? cell.col : cell.row);

        window.select("A1");
        window.point(name.c_str(), 0.15, 0.15);
        // A double click edits the cut-off cell itself, even if showing it moves the sheet below
        // the pointer.
        hands.double_click();
        hands.type("7\n");
        EXPECT_EQ(window.book.value(name.c_str()), "7");
    }
}

TEST(Mouse, CellsAreDraggedIntoAColumnPartlyInView)
{
    // The same drag starts once at the handle, which fills, and once at the lower frame, which
    // moves.
    for (const bool fills : {true, false}) {
        Hands hands;
        AppWindow window;
        const QdlCanvas *gcanvas = scg_pane(wbcg_cur_scg(window.wbcg), 0);
        const int last = gcanvas->last_partial.col;
        ASSERT_GT(last, gcanvas->last_whole.col);
        // Makes the name of the cell in row 2 of a column.
        const auto name = [&](int col) { return std::string(col_name(col)) + "2"; };
        window.book.type(name(last - 1).c_str(), "5");
        window.select(name(last - 1).c_str());
        window.point(name(last - 1).c_str(), fills ? 1 : 0.5, 1);
        hands.press();
        window.point(name(last).c_str(), 0.2);
        // Small moves close to the window's edge must not bring another column below the pointer.
        for (int i = 0; i < 3; ++i)
            hands.nudge(1, 0);
        hands.release();
        // Filling leaves the 5 where it was, moving takes it away.
        EXPECT_EQ(window.book.value(name(last - 1).c_str()), fills ? "5" : "");
        EXPECT_EQ(window.book.value(name(last).c_str()), "5");
        // The drag ends in the column that was partly in view, and must not go on into the next
        // one.
        EXPECT_EQ(window.book.value(name(last + 1).c_str()), "");
    }
}

// Frame and handle lie half on the neighbours.
TEST(Mouse, CellsGoAsFarAsTheHandThatTookThem)
{
    Hands hands;
    AppWindow window("\n | | x\n | | 7 | y"); // 7 in C3
    // A press starts at a part of C3, slips some pixels away from there, and is then dragged by
    // one column or one row. What was taken is expected in the cell called reached.
    const struct {
        double across, down; // in C3
        int slip_x, slip_y, cols, rows;
        const char *reached;
        int drift = 0;
    } drags[] = {
        {1, 1, -2, 0, 0, 1, "C4"},                                                              // by the handle
        {1, 1, 2, 0, 0, 1, "C4"},    {1, 1, 3, 2, 0, 1, "C4"},     {1, 1, 1, 0, 0, 1, "C4", 4}, // drifting to the side
        {0.5, 1, 0, 1, -1, 0, "B3"}, {0, 0.5, -1, 0, -1, 0, "B3"}, {1, 0.2, 1, 0, -1, 0, "B3"},
        {0.5, 1, 0, 1, 0, 1, "C4"},
    };
    for (const char *place : {"in one pane", "beside the frozen line"}) {
        for (const auto &[across, down, slip_x, slip_y, cols, rows, reached, drift] : drags) {
            // Names the case in a failure, as the same table is run through twice.
            const std::string drag =
                text_printf("%g %g %+d %+d to %s, %s", across, down, slip_x, slip_y, reached, place);
            window.select("C3");
            window.point("C3", across, down);
            // Slips off the exact line, often onto the neighbour. The press must still mean C3 and
            // not the cell below the pointer.
            hands.nudge(slip_x, slip_y);
            hands.press();
            // Drift is across the direction of the drag: with rows 1 and cols 0 it moves sideways,
            // which must not change the column.
            hands.nudge(rows * drift, cols * drift);
            // The four steps add up to exactly one cell: 4 x 16 = 64 pixels for a column, 5 + 4 +
            // 4 + 4 = 17 for a row. Wherever the hand took hold, the contents go one cell far.
            for (int part = 0; part < 4; ++part)
                hands.nudge(cols * 16, part ? rows * 4 : rows * 5);
            hands.release();
            // The y in D3 has to survive, which shows that the drag didn't spread to the
            // neighbour.
            EXPECT_EQ(window.book.value(reached) + window.book.value("D3"), "7y") << drag;
            window.choose("Undo");
            EXPECT_EQ(window.book.value("C3") + window.book.value(reached), "7") << drag;
        }
        // Freezing at D4 puts the lines along the right and lower edges of C3, so in the second
        // round the handle and two sides of the frame lie at the border of two panes.
        window.select("D4");
        window.choose("ViewFreezeThawPanes");
    }
}

TEST(Mouse, OnlyTheRowsSeenAreCopiedByADragAndOnlyOnce)
{
    Hands hands;
    AppWindow window("Name | Team\nAnn | 1\nBob | 2 | kept\nCem | 2\nDora | 1");
    // The filter covers A1:B5 and shows teams equal to 1, so of the names only Ann in row 2 and
    // Dora in row 5 remain in view.
    const Range list = {{0, 0}, {1, 4}};
    qdl_filter_set_condition(qdl_filter_new(window.book.sheet(), &list), 1,
                             qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_int(1)), true);
    sheet_update(window.book.sheet());
    for (const auto &[place, result] : {std::pair("C8", "Ann Dora kept "), {"C2", "Ann Dora Ann kept Dora "}}) {
        window.drag("A2", "A5");
        // The left edge of the selection is its frame, where a drag moves or copies it.
        window.point("A2", 0, 0.5);
        hands.press();
        window.point(place, 0, 0.5);
        // The control key is held only when the button is let go, and decides then that the cells
        // are copied.
        hands.hold(GDK_CONTROL_MASK);
        hands.release();
        hands.hold(0);
        std::string found;
        // First Ann and Dora land in C8 and C9 without a gap. Dropped on C2 they take the rows in
        // view, C2 and C5, so "kept" in the hidden C3 stays. The copies from the first round are
        // found again in the second.
        for (const char *cell : {"C8", "C9", "C10", "C2", "C3", "C5"})
            if (const std::string text = window.book.value(cell); !text.empty())
                found += text + " ";
        EXPECT_EQ(found, result);
    }
}

TEST(Mouse, TheArrowsBesideTheTabsLeaveTheKeysToTheCells)
{
    Hands hands;
    // The names are too long for a window of 400 pixels, so the tabs need their arrows.
    AppWindow window(
        "[One]\n1\n[A sheet with a long name]\n2\n[Another one, as long as that]\n3\n[The last one of them all]\n4");
    gtk_window_resize(wbcg_toplevel(window.wbcg), 400, 500);
    window.settle();
    // Both places count from the far edges: this is the lower right corner, where the arrow is.
    hands.point(window.wbcg->notebook, -8, -8);
    hands.click();
    EXPECT_NE(wbcg_cur_sheet(window.wbcg), window.book.sheet());
    hands.type("99\n");
    // The sheet that came up had a 2 in A1. The typed 99 replaces it, which shows that the click
    // left the keys to the cells.
    EXPECT_STREQ(value_peek_string(sheet_cell_get(wbcg_cur_sheet(window.wbcg), 0, 0)->value), "99");
    hands.type("=2+");
    // Changes the sheet in the middle of a formula. The digits typed next must continue it, so
    // that 2+5 gives 7 in A2.
    hands.click();
    hands.type("5\n"); // into the formula
    EXPECT_STREQ(value_peek_string(sheet_cell_get(wbcg_cur_sheet(window.wbcg), 0, 1)->value), "7");
}

TEST(Mouse, ATremblingTapDragsNothing)
{
    Hands hands;
    AppWindow window("sonnet | 2");
    // Presses, moves 3 pixels each way in two steps and lets go, as an unsteady hand does.
    const auto tap = [&] {
        hands.press();
        hands.nudge(2, 1);
        hands.nudge(1, 2);
        hands.release();
    };
    // The record is kept by pointer, so reading it again after the tap shows a change of width.
    const ColRowInfo *column = sheet_col_get_info(window.book.sheet(), 0);
    const int width = column->size_pixels;
    // The right border of column A, where a real drag would resize it.
    hands.point(GTK_WIDGET(wbcg_cur_scg(window.wbcg)->pane[0].col_header.canvas), width, 9);
    tap();
    EXPECT_EQ(column->size_pixels, width);

    window.click("A1");
    GtkEntry *line = GTK_ENTRY(wbcg_get_entry(window.wbcg));
    int x, y; // of the text
    gtk_entry_get_layout_offsets(line, &x, &y);
    // The starts are 3 pixels apart, at 10, 13 and 16 into the text, so that one of the taps
    // crosses from one letter to the next.
    for (int letter = 0; letter < 3; ++letter) { // one of them ends below the pen
        hands.point(GTK_WIDGET(line), x + 10 + 3 * letter, 12);
        tap();
        EXPECT_FALSE(gtk_editable_get_selection_bounds(GTK_EDITABLE(line), nullptr, nullptr)) << letter;
    }
}

TEST(Mouse, ATremblingClickPlacesAnObjectAsLargeAsUsual)
{
    Hands hands;
    AppWindow window;
    window.choose("CreateRectangle");
    window.point("B2");
    hands.press();
    hands.nudge(2, 1);
    hands.release();
    // A move of 2 by 1 pixels counts as a click, so the object gets its usual size and not one of
    // 2 by 1.
    EXPECT_EQ(places(window.book.sheet()), "B2:C8");
}

TEST(Mouse, AnObjectCannotLeaveTheSheet)
{
    Hands hands;
    AppWindow window;
    window.choose("CreateRectangle");
    window.drag("B2", "C4");
    // Takes the rectangle by its inside, well to the right, so that the way to A1 would push it
    // beyond the edge.
    window.point("B3", 0.8);
    hands.press();
    window.point("A1", 0.1); // too far
    hands.release();
    const SheetObjectAnchor &anchor = window.book.sheet()->sheet_objects.front()->anchor;
    // The drag made it one column wide and two rows high. Stopped at the corner with no offset, it
    // covers A1:A2 exactly.
    EXPECT_EQ(places(window.book.sheet()), "A1:A2");
    EXPECT_EQ(anchor.offset[0], 0);
    EXPECT_EQ(anchor.offset[1], 0);
}

// Around a cell it is that cell's. Across a line of the grid it isn't flat.
TEST(Mouse, ACheckBoxIsDrawnOverCells)
{
    // The first case starts and ends just outside C3 and is fitted to that cell. The second is
    // low, but crosses a grid line between rows 2 and 3 and keeps all the cells it touches.
    const struct {
        const char *from;
        double from_x, from_y;
        const char *to;
        double to_x, to_y;
        const char *place;
    } cases[] = {{"B2", 0.97, 0.85, "D4", 0.03, 0.15, "C3"}, {"B2", 0.3, 0.8, "D3", 0.3, 0.2, "B2:D3"}};
    for (const auto &c : cases) {
        Hands hands;
        AppWindow window;
        window.choose("CreateCheckbox");
        window.point(c.from, c.from_x, c.from_y);
        hands.press();
        window.point(c.to, c.to_x, c.to_y);
        hands.release();
        EXPECT_EQ(places(window.book.sheet()), c.place);
    }
}

TEST(Mouse, AClickBesideASelectedObjectMeansTheCellThere)
{
    Hands hands;
    AppWindow window;
    window.choose("CreateCheckbox");
    // From near one corner of C2 to near the other, so the box belongs to that cell.
    window.point("C2", 0.03, 0.15);
    hands.press();
    window.point("C2", 0.97, 0.85);
    hands.release();
    // Close below the box, which is still selected. The click must go to the cell, not to the
    // object's surroundings.
    window.point("C3", 0.3, 0.5);
    hands.press();
    hands.release();
    EXPECT_TRUE(wbcg_cur_scg(window.wbcg)->selected_objects.empty());
    // Column 2 and row 2, counted from 0, are C3.
    EXPECT_EQ(wbcg_cur_scg(window.wbcg)->view->edit_pos, (CellPos{2, 2}));
    EXPECT_EQ(places(window.book.sheet()), "C2");
}

// The button is let go before the next painting.
TEST(Mouse, ATapSelectsAnObject)
{
    Hands hands;
    AppWindow window;
    window.choose("CreateRectangle");
    window.drag("B2", "D6");
    // A click on an empty cell takes the selection off the new rectangle, so the tap that follows
    // has to select it anew.
    window.point("F8");
    hands.click();
    window.point("C4");
    hands.click();
    EXPECT_EQ(wbcg_cur_scg(window.wbcg)->selected_objects.size(), 1u);
}

TEST(Mouse, WhatWaitsForItsPlaceGetsItOnTheSheetThatIsShown)
{
    Hands hands;
    AppWindow window("[One]\n1\n[Two]\n2");
    const auto tab = [&](int page) { return wbcg_page_scg(window.wbcg, page)->label; };
    // The rectangle is chosen on the first sheet but not placed yet when the tab is changed.
    window.choose("CreateRectangle");
    hands.click(tab(1));
    // Dragging a row's border in between must not use up the waiting rectangle, nor be taken for
    // its placing.
    hands.point(GTK_WIDGET(wbcg_cur_scg(window.wbcg)->pane[0].row_header.canvas), 10, 16); // a border
    hands.press();
    hands.nudge(0, 20);
    hands.release();
    window.drag("B2", "D5");
    // Nothing before the slash: the first sheet stays empty, and the rectangle lies on the second.
    EXPECT_EQ(places(window.book.sheet("One")) + "/" + places(window.book.sheet("Two")), "/B2:D5");
    // The first row grew beyond its 17 pixels, so the border was really dragged.
    EXPECT_GT(sheet_row_get_info(window.book.sheet("Two"), 0)->size_pixels, 17);
    hands.click(tab(0));
    // Nothing waits any more, so a click on the first sheet just selects a cell.
    window.click("C3");
    EXPECT_EQ(window.selection(), "$C$3");
}

TEST(Mouse, AChartThatWaitsForItsPlaceGetsOneBeforeARowIsSelected)
{
    Hands hands;
    AppWindow window("1\n2");
    SheetControlGUI *scg = wbcg_cur_scg(window.wbcg);
    // Puts the chart into the same waiting state that choosing a drawing from a menu does, without
    // a dialog.
    scg_mode_create_object(scg, sheet_object_graph_new(Ref(ovg_graph_new()).get()));
    hands.point(GTK_WIDGET(scg->pane[0].row_header.canvas), 10, 5);
    // One click does two things: the chart gets a place, and the row is selected up to the last
    // column, IV.
    hands.click();
    EXPECT_EQ(window.book.sheet()->sheet_objects.size(), 1u);
    EXPECT_EQ(window.selection(), "$A$1:$IV$1");
}

TEST(Mouse, ARowsBorderIsEasilyCaught)
{
    Hands hands;
    AppWindow window;
    const SheetControlGUI *scg = wbcg_cur_scg(window.wbcg);
    GtkWidget *header = GTK_WIDGET(scg->pane[0].row_header.canvas);
    const int row = 17;
    // The lower border of the third row is at 3 x 17 = 51, so the presses fall at 49 and 53, on
    // either side of it.
    for (const int off : {-2, 2}) {
        const int before = sheet_row_get_info(window.book.sheet(), 2)->size_pixels;
        hands.point(header, 10, 3 * row + off);
        hands.press();
        hands.nudge(0, 20);
        hands.release();
        // The border goes to where the pointer is and keeps no distance from it: from 17 the row
        // becomes 35 or 39 pixels high.
        EXPECT_EQ(sheet_row_get_info(window.book.sheet(), 2)->size_pixels, before + 20 + off) << off;
        window.choose("Undo");
    }
    // 2 x 17 + 8 = 42 is the middle of the third row, away from both borders, so the click
    // selects.
    hands.point(header, 10, 2 * row + row / 2);
    hands.click();
    EXPECT_EQ(window.selection(), "$A$3:$IV$3");

    // Hides column A. Selecting a row must then put the cursor into B, the first column in view.
    colrow_set_visibility(window.book.sheet(), true, false, 0, 0);
    window.click("C5");
    hands.point(header, 10, 2 * row + row / 2);
    hands.click();
    EXPECT_EQ(wb_control_cur_sheet_view(window.wbcg)->edit_pos.col, 1) << "nobody sees what is typed into A";
}

TEST(Mouse, ATabMayFallBetweenTwoOthers)
{
    Hands hands;
    AppWindow window("[One]\n1\n[Two]\n2\n[Three]\n3");
    const auto label = [&](int page) { return wbcg_page_scg(window.wbcg, page)->label; };
    hands.point(label(0));
    hands.press();
    // Moves far enough to begin the drag before the pointer goes on to the last tab.
    hands.nudge(10, 0);
    hands.point(label(2), -1, 5);
    // The sum is the width plus 1. As it is positive it counts from the left edge, and so lies
    // just outside the label.
    hands.point(label(2), -1 + gtk_widget_get_allocated_width(label(2)) + 2, 5); // beside the last name
    hands.release();
    // The tabs are put in order after the drop has arrived, so the new place is waited for.
    EXPECT_TRUE(hands.wait_for([&] { return std::string(window.book.wb->sheets[2]->name_unquoted) == "One"; }));
}

// Finds the list that belongs to the Undo button of this window. The result is null if the action
// has no such widget.
static OvComboStack *undo_list(const AppWindow &window)
{
    OvComboStack *found = nullptr;
    combo_action_foreach<OvComboStack>(window.action("Undo"), [&](OvComboStack *combo) { found = combo; });
    return found;
}

TEST(Mouse, TheUndoListGoesWithTheButtonAndKnowsTheKeys)
{
    Hands hands;
    AppWindow window;
    // Three entries make three steps in the list, the latest on top.
    window.type("1\n2\n3\n");
    const OvComboStack *combo = undo_list(window);
    ASSERT_TRUE(combo);
    const auto is_open = [&] { return gtk_widget_get_visible(combo->toplevel.get()); };
    hands.click(combo->arrow_button);
    ASSERT_TRUE(is_open());
    hands.point(combo->list, 20, 10);
    hands.press();
    // Counted from the lower edge, this is 61 pixels above the list's window. Letting go out there
    // closes the list and undoes nothing, so A3 keeps its 3.
    hands.point(combo->toplevel.get(), 20, -1 - gtk_widget_get_allocated_height(combo->toplevel.get()) - 60);
    hands.release();
    EXPECT_FALSE(is_open());
    EXPECT_EQ(window.book.value("A3"), "3");

    hands.click(combo->arrow_button);
    // The first Down reaches the latest step, the second the one before. Return undoes both, so
    // only the 1 in A1 remains.
    for (const guint key : {GDK_KEY_Down, GDK_KEY_Down, GDK_KEY_Return})
        hands.key(key);
    EXPECT_FALSE(is_open());
    EXPECT_EQ(window.book.value("A1") + window.book.value("A2"), "1");

    // The step at which the list was open before is no longer kept.
    for (int i = 0; i < qdl_app_prefs->undo_maxnum + 1; ++i)
        window.type("4\n");
    hands.click(combo->arrow_button);
    // The list must open at its top with nothing marked, and not look for the old step.
    EXPECT_EQ(gtk_adjustment_get_value(gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(combo->list))), 0);
    EXPECT_EQ(gtk_tree_selection_count_selected_rows(gtk_tree_view_get_selection(GTK_TREE_VIEW(combo->list))), 0);
    hands.key(GDK_KEY_Escape);
}

// What lies on top is seen and pressed.
TEST(Mouse, ControlsLieInTheirOrder)
{
    Hands hands;
    AppWindow window;
    window.choose("CreateScrollbar");
    window.drag("B2", "C8");
    window.choose("CreateButton");
    // Drawn later, the button lies above the scrollbar where the two cross.
    window.drag("B4", "E5");
    window.key(GDK_KEY_Escape);
    QdlCanvas *gcanvas = scg_pane(wbcg_cur_scg(window.wbcg), 0);
    // Asks the display which window is below the pointer and GDK which widget owns it. The answer
    // is empty if neither is known.
    const auto owner_below_pointer = [&]() -> std::string {
        gpointer owner = nullptr;
        GdkDevice *pointer = gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default()));
        if (GdkWindow *below = gdk_device_get_window_at_position(pointer, nullptr, nullptr))
            gdk_window_get_user_data(below, &owner);
        return owner ? G_OBJECT_TYPE_NAME(owner) : "";
    };
    window.point("C5", 0.2);
    EXPECT_EQ(owner_below_pointer(), "GtkButton");
    // This is 16 pixels into column C and 2 into row 5, a place that both controls cover. Its
    // colour shows which of them is painted on top.
    const guint32 button = canvas_colour(gcanvas, 64 + 80, 4 * 17 + 2);
    // New objects come first in the list, so this is the button.
    SheetObject *so = window.book.sheet()->sheet_objects.front();
    sheet_object_adjust_stacking(so, -1);
    window.settle();
    window.point("C5", 0.2);
    EXPECT_EQ(owner_below_pointer(), "GtkScrollbar");
    // The painting must follow the new order as well, not only the windows that catch the pointer.
    EXPECT_NE(canvas_colour(gcanvas, 64 + 80, 4 * 17 + 2), button);
}

TEST(Mouse, TheKeysReturnToTheDialogForWhichARangeWasPicked)
{
    Hands hands;
    AppWindow window;
    window.choose("EditNames");
    window.settle();
    // The tab leads from the name to the field for its value, which the range dragged below is to
    // fill.
    hands.type("total\t");
    window.drag("A1", "A3");
    // If the keys had stayed with the sheet, this would end up in cells and the second name would
    // not exist.
    hands.type("\nrate\t5\n");
    const ParsePos anywhere = {{0, 0}, nullptr, window.book.wb};
    for (const char *name : {"total", "rate"})
        EXPECT_TRUE(expr_name_lookup(&anywhere, name)) << name;
}

TEST(Mouse, ADragHearsOfAStrideOverTheWindowsEdge)
{
    Hands hands;
    AppWindow window;
    auto *grid = wbcg_cur_scg(window.wbcg)->pane[0].gcanvas;
    // From the second row this stride leads below the grid's lower edge in one move, with no stop
    // on the border.
    const int beyond = gtk_widget_get_allocated_height(GTK_WIDGET(grid));
    window.point("B2");
    hands.press();
    hands.nudge(0, beyond);
    EXPECT_TRUE(hands.wait_for([&] { return grid->top_left.row > 2; })); // it scrolls while the pointer rests out there
    // Back by the same stride, to where the pointer was pressed: over the second row in view.
    hands.nudge(0, -beyond);
    const int row = grid->top_left.row;
    // With the top row at index 3, for example, the pointer is over index 4, which is called 5:
    // the index of the top row plus 2.
    const std::string reached = "$B$2:$B$" + std::to_string(row + 2);
    EXPECT_EQ(window.selection(), reached);
    const gint64 later = g_get_monotonic_time() + 700000; // more than twice the time between two steps
    // Keeps the main loop running for 0.7 seconds, in which a timer that was still scrolling would
    // show itself.
    hands.wait_for([&] { return g_get_monotonic_time() > later; });
    EXPECT_EQ(grid->top_left.row, row);
    EXPECT_EQ(window.selection(), reached);
    hands.release();
}

TEST(Mouse, ADragKeepsWhatItReachedWhileThePointerRestedOutside)
{
    Hands hands;
    AppWindow window;
    const SheetView *view = wbcg_cur_scg(window.wbcg)->view;
    auto *grid = wbcg_cur_scg(window.wbcg)->pane[0].gcanvas;
    window.point("B2");
    hands.press();
    hands.nudge(0, gtk_widget_get_allocated_height(GTK_WIDGET(grid)));
    EXPECT_TRUE(hands.wait_for([&] { return grid->top_left.row > 4; }));
    // Read before the button is let go, as the release tells of a place outside the grid and must
    // not pull the corner back.
    const int reached = view->move_corner.row;
    hands.release();
    hands.settle();
    EXPECT_GE(view->move_corner.row, reached);
}

// The display can't count up to where such a canvas begins.
TEST(Mouse, ADragFarDownSelectsWhatItPassesOver)
{
    Hands hands;
    AppWindow window;
    // That row begins about 59999 x 17, or over a million pixels down, while places on an X11
    // window are counted in 16 bits.
    ASSERT_TRUE(wb_control_parse_and_jump(window.wbcg, "A60000"));
    hands.settle();
    window.point("B59999");
    hands.press();
    window.point("C60000");
    hands.release();
    hands.settle();
    // Counted from 0, this is B59999:C60000.
    const Range selected = {{1, 59998}, {2, 59999}};
    EXPECT_EQ(wbcg_cur_scg(window.wbcg)->view->selections, std::vector{selected});
}

TEST(Mouse, TheFrameOfADragFollowsFromTheFirstStride)
{
    Hands hands;
    AppWindow window("7");
    window.point("A1", 1, 1); // the handle that fills
    hands.press();
    // From the lower edge of A1 at 17 pixels, 40 more lead to 57, inside the fourth row, which
    // reaches from 51 to 68.
    hands.nudge(0, 40);
    const Range bound = {{0, 0}, {0, 3}};
    // Setting a bound that the frame already has changes nothing and returns false, which shows
    // that one stride was enough to bring it there.
    EXPECT_FALSE(item_cursor_bound_set(wbcg_cur_scg(window.wbcg)->pane[0].cursor.special, &bound)); // it is there
    hands.release();
    EXPECT_EQ(window.book.value("A4"), "7");
}

TEST(Mouse, EscapeGivesUpADrag)
{
    Hands hands;
    AppWindow window("1\n2");
    Sheet *sheet = window.book.sheet();
    // Escape comes while the button is still down. The moves and the release after it must no
    // longer count.
    const auto drag_and_give_up = [&](const char *to) {
        hands.press();
        window.point(to, 0.5, 0.5);
        hands.nudge(1, 1);
        hands.key(GDK_KEY_Escape);
        hands.nudge(5, 5);
        hands.release();
    };
    window.point("A1", 1, 1); // the handle that fills
    drag_and_give_up("A6");
    // Filling down from A1 would have overwritten this 2.
    EXPECT_EQ(window.book.value("A2"), "2");
    window.point("A1", 0.5, 1); // the frame that moves
    drag_and_give_up("C6");
    EXPECT_EQ(window.book.value("A1"), "1");

    const int width = sheet_col_get_info(sheet, 0)->size_pixels;
    // The border of the first column, whose width must return although the drag had begun to
    // change it.
    hands.point(GTK_WIDGET(wbcg_cur_scg(window.wbcg)->pane[0].col_header.canvas), width, 9);
    drag_and_give_up("C6");
    EXPECT_EQ(sheet_col_get_info(sheet, 0)->size_pixels, width);

    window.choose("CreateRectangle");
    window.point("B2");
    drag_and_give_up("C6");
    EXPECT_EQ(places(sheet), "");
    // Checked before a real rectangle is drawn: none of the drags given up may leave a step to
    // undo.
    EXPECT_TRUE(window.book.wb->undo_commands.empty());

    window.choose("CreateRectangle");
    window.drag("B2", "C3");
    // Inside the finished rectangle, so this drag moves it and Escape must bring it back.
    window.point("B3", 0.9, 0.1);
    drag_and_give_up("D9");
    EXPECT_EQ(places(sheet), "B2:C3");
    window.click("A2"); // the sheet answers
    EXPECT_EQ(window.selection(), "$A$2");
}

TEST(Mouse, ADoubleClickOpensADrawingsDialogAndANewLabelAsksForItsText)
{
    Hands hands;
    AppWindow window;
    // Static, because a lambda can only become a plain function pointer if it captures nothing. It
    // outlives the test, so it is emptied first in case the test is repeated.
    static std::vector<const SheetObject *> asked;
    asked.clear();
    // Takes the place of the dialog and notes for which object it was asked. The former function
    // is kept and put back at the end.
    const auto before = std::exchange(
        so_drawing_edit_style, [](SheetObject *so, SheetControl *, OvgStyle *, OvgStyle *default_style, const char *) {
            // Holds the default style for the length of the call and then gives it up.
            const Ref owner(default_style);
            asked.push_back(so);
        });
    window.choose("CreateRectangle");
    window.drag("B2", "C4");
    window.key(GDK_KEY_Escape);
    EXPECT_EQ(asked.size(), 0u);
    // The rectangle isn't selected the first time, but is the second time. Either way one double
    // click asks exactly once.
    for (int clicks = 1; clicks <= 2; ++clicks) { // selected or not
        window.point("C3", 0.2, 0.5);
        hands.double_click();
        EXPECT_EQ(asked.size(), size_t(clicks));
    }
    window.choose("CreateLabel");
    window.drag("B8", "C9");
    const std::vector<SheetObject *> &objects = window.book.sheet()->sheet_objects;
    ASSERT_EQ(objects.size(), 2u);
    // The label adds the third call by itself, with no double click, unlike the rectangle above.
    EXPECT_EQ(asked.size(), 3u);
    EXPECT_NE(asked.back(), asked.front());
    EXPECT_EQ(places(window.book.sheet()), "B8:C9 B2:C4");
    so_drawing_edit_style = before;
}
