// Form controls: what a person does to them reaches the cells, and what happens to the cells shows on them.

#include "canvas/widget.h"
#include "core/command/cmd_cell.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_object_delete.h"
#include "core/command/cmd_paste.h"
#include "core/command/cmd_sort.h"
#include "core/command/command.h"
#include "core/command/object_clipboard.h"
#include "core/command/question.h"
#include "core/file/xml_object.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell.h"
#include "core/sheet/sheet_copy.h"
#include "core/sheet/sort.h"
#include "core/value/cell_name.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_view.h"
#include "dialogs/dialogs.h"
#include "gui/grid_objects.h"
#include "objects/control_list.h"
#include "objects/control_number.h"
#include "objects/control_toggle.h"
#include "objects/drawing.h"
#include "objects/object_view.h"
#include "support/main_loop.h"
#include "support/open_dialog.h"
#include "widgets/expr_entry.h"
#include "widgets/text_combo.h"

#include <gmock/gmock.h>

namespace
{
// The fixture for tests of controls in a real window. draw() puts a control on the sheet, link()
// gives it its cells through the dialog, and drag_to() or a click on widget() then changes it. The
// helpers that change something call settle() before they return, so that a test can compare cells
// and widgets right after them.
struct ControlsTest : DialogTest {
    // The window is a member and so exists before object_views_init() runs in the body.
    explicit ControlsTest(const char *text = "") : window(text) { object_views_init(); }

    // As its menu row does, and then with the mouse from one cell to another.
    SheetObject *draw(GType type, const char *from, const char *to)
    {
        auto *so = static_cast<SheetObject *>(g_object_new(type, nullptr));
        scg_mode_create_object(wbcg_cur_scg(window.wbcg), so);
        window.drag(from, to);
        // Back to the usual mode, or the next press would not be about cells.
        scg_mode_edit(wbcg_cur_scg(window.wbcg));
        // A new object gets its sheet by being drawn, so this notices a drag that placed nothing.
        EXPECT_EQ(so->sheet, window.book.sheet());
        return so;
    }
    static GtkWidget *widget(const SheetObject *so)
    {
        // Needs a view: an object that is on no sheet has none to show, and front() of an empty
        // list is undefined.
        return reinterpret_cast<OvCanvasWidget *>(so->views.front())->widget;
    }
    // In its dialog, as a person does.
    void link(SheetObject *so, const std::vector<const char *> &cells)
    {
        dialog_control(window.wbcg, so);
        const OpenDialog dialog(window, "sheet-object-config-dialog");
        size_t i = 0;
        // The texts go to the entries in the order of the table. Too few texts make at() throw and
        // end the test; surplus ones are ignored, so {"", ""} also fits a control with a single
        // entry.
        for (GtkWidget *entry : entries(dialog["table"]))
            qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(entry), cells.at(i++));
        dialog.press("ok_button");
        window.settle();
    }
    static std::vector<GtkWidget *> entries(GtkWidget *table)
    {
        std::vector<GtkWidget *> found;
        GList *children = gtk_container_get_children(GTK_CONTAINER(table)); // the last one first
        // Walked from the tail to get the entries in the order in which they were added, which
        // link() relies on.
        for (GList *child = g_list_last(children); child; child = child->prev)
            if (IS_QDL_EXPR_ENTRY(child->data))
                found.push_back(GTK_WIDGET(child->data));
        // Frees the list but not the widgets, which still belong to the table.
        g_list_free(children);
        return found;
    }
    // What a range does while the mouse drags it.
    void drag_to(SheetObject *so, double value)
    {
        // The signal returns a gboolean, so emitting it by name needs a place for the answer,
        // though nobody reads it.
        gboolean handled;
        g_signal_emit_by_name(widget(so), "change-value", GTK_SCROLL_JUMP, value, &handled);
        window.settle();
    }
    // What the display server tells a control whose own window is pressed, there and nowhere else; whether it is kept from it.
    static bool press(GtkWidget *control, int from_right, int from_bottom)
    {
        GtkAllocation place;
        gtk_widget_get_allocation(control, &place);
        int left, top;
        // The allocation of a control is relative to the window of its parent, so the origin of
        // that window is added to get the root coordinates of the event.
        gdk_window_get_origin(gtk_widget_get_parent_window(control), &left, &top);
        const Owned<GdkEvent, gdk_event_free> event(gdk_event_new(GDK_BUTTON_PRESS));
        // gdk_event_free() drops a reference to the window of the event, so the event must hold
        // one of its own.
        event->button.window = GDK_WINDOW(g_object_ref(gtk_widget_get_parent_window(control)));
        event->button.button = 1;
        event->button.x_root = left + place.x + place.width - from_right;
        event->button.y_root = top + place.y + place.height - from_bottom;
        gboolean handled = false;
        // Emitted on the control itself, past the search for the window under the pointer. A
        // handler that returns true keeps the press from the control.
        g_signal_emit_by_name(control, "event", event.get(), &handled);
        return handled != 0;
    }
    static double shown(const SheetObject *so) { return gtk_range_get_value(GTK_RANGE(widget(so))); }
    static bool is_on(const SheetObject *so) { return gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(widget(so))); }
    std::string value(const char *cell) const { return window.book.value(cell); }

    RealWindow window;
};
// The third row is empty on purpose: a gap inside the offered cells still counts as a row, so Plum
// is number 4.
struct ListsTest : ControlsTest {
    ListsTest() : ControlsTest("Apple\nPear\n\nPlum") {}
};
// Two sheets, so that links can lead from one to the other; One!A1 is 1 and Two!A1 is 5.
struct SheetsTest : ControlsTest {
    SheetsTest() : ControlsTest("[One]\n1 | 2\n[Two]\n5 | 6") {}
};
} // namespace

TEST_F(ControlsTest, ASliderAndItsCellFollowEachOther)
{
    SheetObject *slider = draw(sheet_widget_slider_get_type(), "B2", "E2");
    EXPECT_EQ(gtk_orientable_get_orientation(GTK_ORIENTABLE(widget(slider))), GTK_ORIENTATION_HORIZONTAL);
    link(slider, {"A1"});
    window.book.type("A2", "=A1*2");
    // Cleared after the typing, so that the star in the title can come from the drag alone.
    workbook_set_dirty(window.book.wb, false);
    // The slider moves in whole steps: 42.4 becomes 42 in the cell and, read back, on the slider.
    drag_to(slider, 42.4);
    EXPECT_EQ(gtk_window_get_title(wbcg_toplevel(window.wbcg))[0], '*');
    EXPECT_EQ(value("A1"), "42");
    EXPECT_EQ(value("A2"), "84");
    EXPECT_EQ(shown(slider), 42);
    workbook_autorecalc_enable(window.book.wb, false);
    drag_to(slider, 43);
    EXPECT_EQ(value("A2"), "86") << "also where formulas wait for a person";
    workbook_autorecalc_enable(window.book.wb, true);
    window.click("A3"); // twice on the same cell would edit it
    window.click("A1");
    window.type("17\n");
    EXPECT_EQ(shown(slider), 17);
    EXPECT_EQ(value("A1"), "17");
    // Text that reads as a number counts as that number, TRUE counts as 1 and other text as 0. 250
    // is beyond the upper end of 99, so the slider stops there while the cell keeps 250.
    for (const auto &[typed, seen] : {std::pair("'7", 7), {"TRUE", 1}, {"abc", 0}, {"250", 99}}) {
        window.book.type("A1", typed);
        EXPECT_EQ(shown(slider), seen) << typed;
    }
    EXPECT_EQ(value("A1"), "250") << "only a person's hand on the control writes";

    // The link moves with its cell, and a copy has it, too.
    cmd_insert_rows(window.wbcg, window.book.sheet(), 0, 1);
    // The copy starts without a sheet and so without a widget. It has to be put on the sheet
    // before drag_to() can reach it. The new row has moved the link of both from A1 to A2.
    const Ref copy(sheet_object_dup(slider));
    sheet_object_set_sheet(copy.get(), window.book.sheet());
    drag_to(copy.get(), 5);
    EXPECT_EQ(value("A2"), "5");
    EXPECT_EQ(shown(slider), 5);

    // The numbers are the lower end, the upper end, the step and the page.
    control_numbers_set(slider, {1, 30, 1, 10});
    window.settle();
    int left, width;
    gtk_scale_get_layout_offsets(GTK_SCALE(widget(slider)), &left, nullptr);
    pango_layout_get_pixel_size(gtk_scale_get_layout(GTK_SCALE(widget(slider))), &width, nullptr);
    GdkRectangle track, place;
    gtk_range_get_range_rect(GTK_RANGE(widget(slider)), &track);
    gtk_widget_get_allocation(widget(slider), &place);
    // The track is measured from the corner of the widget and the layout from its window, so
    // place.x is added before the right end of the number is compared with the left end of the
    // track.
    EXPECT_LT(left + width, place.x + track.x) << "the number stands beside the track";
    window.book.type("A2", "");
    // 0 lies below the lower end of 1. That keeps an empty cell apart from a chosen 1, and
    // dragging to 1 is still a change that gets written.
    EXPECT_EQ(shown(slider), 0) << "nothing is chosen yet";
    drag_to(slider, 1);
    EXPECT_EQ(value("A2"), "1");
    // The range is now 36 to 46, so a drag to 2 ends at 36, in the cell as on the slider.
    control_numbers_set(slider, {36, 46, 1, 10});
    drag_to(slider, 2);
    EXPECT_EQ(value("A2"), "36") << "what is chosen is in the range";
    EXPECT_EQ(shown(slider), 36);

    const auto way = [&](SheetObject *so) { return gtk_orientable_get_orientation(GTK_ORIENTABLE(widget(so))); };
    // G1:H6 is taller than wide, which makes the bar vertical; the slider over B2:E2 came out
    // horizontal.
    SheetObject *bar = draw(sheet_widget_scrollbar_get_type(), "G1", "H6");
    EXPECT_EQ(way(bar), GTK_ORIENTATION_VERTICAL);
    SheetObjectAnchor in_one_cell = *sheet_object_get_anchor(bar);
    // Squeezed into B8 up to its right and lower edges, the bar is wider than high, and its
    // direction has to follow the new shape.
    in_one_cell.cell_bound = {{1, 7}, {1, 7}};
    in_one_cell.offset[2] = in_one_cell.offset[3] = 1;
    sheet_object_set_anchor(bar, &in_one_cell);
    EXPECT_EQ(way(bar), GTK_ORIENTATION_HORIZONTAL);
}

TEST_F(ControlsTest, WhatTheyChangeStaysAPriceOrADay)
{
    SheetObject *slider = draw(sheet_widget_slider_get_type(), "B2", "E2");
    // The upper end has to leave room for days, which are numbers above 46000 here.
    control_numbers_set(slider, {0, 60000, 1, 10});
    link(slider, {"A1"});
    window.book.type("A2", "=A1*2");
    // 3/12/2027 is day 46458, so 46459 shows as the next day, and its double in A2 is a plain
    // 92918. A price keeps its sign in both cells. A time does not keep its form: 9 is shown as 9.
    const struct {
        const char *typed;
        double next;
        const char *shown;
    } cases[] = {{"$18", 19, "$19 $38.00"},
                 {"3/12/2027", 46459, "3/13/2027 92918"},
                 {"18", 19, "19 38"},
                 {"8:00", 9, "9 18"}}; // not "0:00", nine days later
    for (const auto &c : cases) {
        // Emptied first, so that no case starts from the content of the one before.
        window.book.type("A1", "");
        window.book.type("A1", c.typed);
        drag_to(slider, c.next);
        std::string shown = cell_get_rendered_text(window.book.cell("A1"));
        shown += " " + cell_get_rendered_text(window.book.cell("A2"));
        EXPECT_EQ(shown, c.shown);
    }
}

TEST_F(ControlsTest, CheckBoxesStayWithTheirTasksWhenTheseAreSorted)
{
    for (const auto &[cell, text] : {std::pair("A1", "Milk"), {"A2", "Bread"}, {"C1", "TRUE"}, {"C2", "FALSE"}})
        window.book.type(cell, text);
    SheetObject *milk = draw(sheet_widget_checkbox_get_type(), "B1", "B1");
    SheetObject *bread = draw(sheet_widget_checkbox_get_type(), "B2", "B2");
    link(milk, {"C1"});
    // This box has no cell and keeps its own state. The other one is on because C1 is TRUE.
    gtk_button_clicked(GTK_BUTTON(widget(bread)));
    // Gives the place and state of both boxes, then the link of the first, which is its last
    // attribute: "B1+ B2+ $C$1" means that both are on and the first is linked to C1.
    const auto state = [&] {
        window.settle();
        std::string text;
        for (const SheetObject *box : {milk, bread}) {
            const auto [col, row] = sheet_object_get_range(box)->start;
            text += std::string(cell_coord_name(col, row)) + (is_on(box) ? "+ " : "- ");
        }
        return text + control_attributes(milk).back().second;
    };
    draw(sheet_widget_button_get_type(), "D1", "D1"); // which belongs to no task
    const std::string before = state();
    // The question is a replaceable function. Here it is answered with no, and the earlier one is
    // kept to be put back below, because the tests after this one share it.
    const auto ask = std::exchange(command_ask, [](WorkbookControl *, const char *) { return false; });
    // Sorts rows 1 and 2 by column A, from A up to last_col: 2 takes in the boxes and their cells,
    // 0 takes the names alone.
    const auto sort = [&](int last_col) {
        const Range tasks = {{0, 0}, {last_col, 1}};
        (void)cmd_sort(window.wbcg, {window.book.sheet(), tasks, {{0, false, false}}, true, false});
    };
    sort(2);
    // Bread comes before Milk, so the rows change places: the box of Milk goes to B2 and its link
    // to C2. The button in D1 is outside the range and must not lead to the question, whose no
    // would have stopped the sort.
    EXPECT_EQ(before + " " + state(), "B1+ B2+ $C$1 B2+ B1+ $C$2");
    command_undo(window.wbcg);
    EXPECT_EQ(state(), before);
    // The range leaves out the column with the boxes, so the question is asked, and the no leaves
    // the order as it was.
    sort(0);
    EXPECT_EQ(window.book.value("A1"), "Milk") << "the check boxes beside the tasks would have stayed";
    command_ask = ask;

    link(milk, {"C2"}); // whose row alone moves
    window.book.type("A1", "Apples");
    window.book.type("A3", "Beans");
    const Range all = {{0, 0}, {2, 2}};
    (void)cmd_sort(window.wbcg, {window.book.sheet(), all, {{0, false, false}}, true, false});
    // Apples, Bread, Beans become Apples, Beans, Bread. Row 1, with the box, stays, while row 2
    // goes to row 3 and takes the linked cell along.
    EXPECT_EQ(control_attributes(milk).back().second, "$C$3");
}

TEST_F(ControlsTest, OnlyThoseOfADeletedRowGoWithIt)
{
    SheetObject *list = draw(sheet_widget_list_get_type(), "H3", "J9");
    const SheetObject *tick = draw(sheet_widget_checkbox_get_type(), "C3", "C6");
    (void)cmd_delete_rows(window.wbcg, window.book.sheet(), 2, 1);
    // Both begin in row 3 and reach below it, but the check box goes with the row and the list
    // does not.
    EXPECT_TRUE(list->sheet);
    EXPECT_FALSE(tick->sheet);
    // Still index 2: the list now begins in the row that moved up into the place of the deleted
    // one.
    EXPECT_EQ(sheet_object_get_range(list)->start.row, 2);

    // The anchor is copied, changed and set again as a whole. The list then begins seven tenths
    // down row 1, so deleting that row must not take it away.
    SheetObjectAnchor anchor = *sheet_object_get_anchor(list);
    anchor.cell_bound.start.row = 0;
    anchor.offset[1] = 0.7F; // it hardly touches the first row
    sheet_object_set_anchor(list, &anchor);
    (void)cmd_delete_rows(window.wbcg, window.book.sheet(), 0, 1);
    EXPECT_TRUE(list->sheet);
}

TEST_F(ControlsTest, LockedCellsAndPartsOfArraysStay)
{
    Sheet *sheet = window.book.sheet();
    SheetObject *slider = draw(sheet_widget_slider_get_type(), "B2", "E2");
    SheetObject *box = draw(sheet_widget_checkbox_get_type(), "B4", "C4");
    window.book.type("A1", "3");
    window.book.type("A2", "=1/0");
    window.drag("A5", "A6");
    // The last argument enters the formula as an array over A5:A6, so A6 shows 3 * 2 = 6 and
    // cannot be changed alone, even on a sheet without protection.
    cmd_area_set_text(window.wbcg, window.view(), "=A1*2", true);
    const struct {
        const char *cell, *value;
        bool is_protected;
        double number;
        bool is_on; // an error says nothing of that: as before
    } cases[] = {{"A1", "3", true, 3, true}, {"A2", "#DIV/0!", true, 0, true}, {"A6", "6", false, 6, true}};
    // Static, because the timer callback captures nothing and could not reach a local variable. It
    // is set apart from the declaration, so that a repeated run of the test starts at 0 again.
    static int messages;
    messages = 0;
    // Plays the person who reads and closes messages. It runs from a timer because a modal message
    // may keep the test waiting in a loop of its own. The plus turns the lambda into the plain
    // function pointer that a GLib timer takes.
    static constexpr auto read_message = +[](void *) -> gboolean {
        const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
        for (GList *window = windows.get(); window; window = window->next)
            if (GTK_IS_DIALOG(window->data) && gtk_window_get_modal(GTK_WINDOW(window->data))) {
                // Counted before the answer, since the answer may let the waiting code go on.
                ++messages;
                gtk_dialog_response(GTK_DIALOG(window->data), GTK_RESPONSE_OK);
            }
        // Keeps the timer running, because more messages will follow.
        return G_SOURCE_CONTINUE;
    };
    const Timer reader(20, read_message, nullptr);
    for (const auto &c : cases) {
        SCOPED_TRACE(c.cell);
        // Set before the links, so linking to a locked cell has to work; writing to it is what
        // gets refused.
        sheet->is_protected = c.is_protected;
        link(slider, {c.cell});
        link(box, {c.cell});
        drag_to(slider, 42);
        EXPECT_TRUE(run_until([] { return messages == 1; })) << "which says why";
        gtk_button_clicked(GTK_BUTTON(widget(box)));
        EXPECT_TRUE(run_until([] { return messages == 2; }));
        // Leaves time for a surplus message to turn up, so that the count below means exactly one
        // for the slider and one for the box.
        run_for(0.1);
        EXPECT_EQ(std::exchange(messages, 0), 2);
        EXPECT_EQ(value(c.cell), c.value);
        // After the refusal both controls go back to what the cell says. For the error in A2 that
        // is 0 on the slider, while the box stays on, as A1 had left it.
        EXPECT_EQ(shown(slider), c.number);
        EXPECT_EQ(is_on(box), c.is_on);
    }
}

TEST_F(ControlsTest, WithoutACellTheirOwnValueIsUnsavedWork)
{
    SheetObject *slider = draw(sheet_widget_slider_get_type(), "B2", "E2");
    SheetObject *box = draw(sheet_widget_checkbox_get_type(), "B4", "C4");
    // Cleared again before the box is clicked, so that each control has to set the flag by itself.
    workbook_set_dirty(window.book.wb, false);
    drag_to(slider, 42);
    EXPECT_TRUE(workbook_is_dirty(window.book.wb));
    workbook_set_dirty(window.book.wb, false);
    gtk_button_clicked(GTK_BUTTON(widget(box)));
    EXPECT_TRUE(is_on(box) && workbook_is_dirty(window.book.wb));
}

TEST_F(ControlsTest, CheckboxesAndRadioButtonsShareTheirCells)
{
    SheetObject *box = draw(sheet_widget_checkbox_get_type(), "B2", "C2");
    SheetObject *toggle = draw(sheet_widget_toggle_button_get_type(), "B4", "C4");
    // The formula gives FALSE, so both start off. The click then replaces the formula itself,
    // which is why entered() is compared below and not just the value.
    window.book.type("A1", "=1=2");
    link(box, {"A1"});
    link(toggle, {"A1"});
    gtk_button_clicked(GTK_BUTTON(widget(box)));
    EXPECT_EQ(window.book.entered("A1"), "TRUE");
    EXPECT_TRUE(is_on(toggle));
    window.book.type("A1", "=1/0");
    EXPECT_TRUE(is_on(toggle)) << "an error says nothing";
    // 0 counts as off, and the check box follows its cell just as the toggle button does.
    window.book.type("A1", "0");
    EXPECT_FALSE(is_on(box));

    SheetObject *first = draw(sheet_widget_radio_button_get_type(), "B6", "C6");
    SheetObject *second = draw(sheet_widget_radio_button_get_type(), "B8", "C8");
    link(first, {"A3"});
    link(second, {"A3"});
    // Radio buttons with the same cell write their own number into it, and the one whose number is
    // there is on. That switches the first off without a click on it.
    gtk_button_clicked(GTK_BUTTON(widget(second)));
    EXPECT_EQ(value("A3"), "2");
    gtk_button_clicked(GTK_BUTTON(widget(first)));
    EXPECT_EQ(value("A3"), "1");
    EXPECT_TRUE(is_on(first) && !is_on(second));
    SheetObject *third = draw(sheet_widget_radio_button_get_type(), "B10", "C10");
    link(third, {"A3"});
    gtk_button_clicked(GTK_BUTTON(widget(third)));
    EXPECT_EQ(value("A3"), "3") << "drawn when the others had their cell";
    // B10:C10 is the place of the third button, so copying these cells copies the button too.
    const Range cells = {{1, 9}, {2, 9}};
    qdl_app_clipboard_cut_copy(window.wbcg, false, window.view(), &cells, false);
    const PasteTarget target = {window.book.sheet(), {{1, 13}, {1, 13}}, PASTE_ALL};
    cmd_paste(window.wbcg, &target);
    // The pasted object is at the front of the list. It takes the next number, 4, because with 3
    // again it would be on together with its original.
    EXPECT_EQ(control_radio_number_get(window.book.sheet()->sheet_objects.front()), 4) << "copied with its cells";
    SheetObject *fourth = draw(sheet_widget_radio_button_get_type(), "B12", "C12");
    dialog_control(window.wbcg, fourth);
    const OpenDialog dialog(window, "sheet-object-config-dialog");
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(dialog["spin_number"]), 2); // which the second one is about to give up
    qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(entries(dialog["table"]).front()), "A3");
    dialog.press("ok_button");
    // A number chosen in the dialog is kept, even when a linked button has it already; linking
    // must not replace it by the next free one.
    EXPECT_EQ(control_radio_number_get(fourth), 2);
}

TEST_F(ListsTest, OfferCellsAndSayWhichWasChosen)
{
    SheetObject *list = draw(sheet_widget_list_get_type(), "C1", "D5"),
                *combo = draw(sheet_widget_combo_get_type(), "F1", "G1");
    // The first entry is for the cells on offer, the second for the cell that gets the number of
    // the chosen row.
    for (SheetObject *so : {list, combo})
        link(so, {"A1:A100", "B1"});
    auto *view = GTK_TREE_VIEW(gtk_bin_get_child(GTK_BIN(widget(list))));
    // A1:A100 offers four rows: the empty cells after Plum are dropped, the empty A3 between the
    // others is kept.
    EXPECT_EQ(gtk_tree_model_iter_n_children(gtk_tree_view_get_model(view), nullptr), 4);
    // Paths count from 0 and the cell from 1, so row 3 puts 4 into B1. The combo, linked to the
    // same cell, then shows Plum.
    const Owned<GtkTreePath, gtk_tree_path_free> last(gtk_tree_path_new_from_indices(3, -1));
    gtk_tree_selection_select_path(gtk_tree_view_get_selection(view), last.get());
    window.settle();
    EXPECT_EQ(value("B1"), "4");
    GtkWidget *entry = ov_combo_text_get_entry(reinterpret_cast<OvComboText *>(widget(combo)));
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(entry)), "Plum");
    // The chosen number stays 4 while the text behind it changes, and the entry has to follow that
    // as well.
    window.book.type("A4", "Cherry");
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(entry)), "Cherry");
    window.book.type("B1", "2");
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(entry)), "Pear");
    // The change from row 4 to row 2 must also let go of the old row.
    EXPECT_EQ(gtk_tree_selection_count_selected_rows(gtk_tree_view_get_selection(view)), 1);
}

TEST_F(ListsTest, AndAllOtherControlsGiveTheirCellsUp)
{
    for (const GType type :
         {sheet_widget_list_get_type(), sheet_widget_combo_get_type(), sheet_widget_scrollbar_get_type(),
          sheet_widget_spinbutton_get_type(), sheet_widget_slider_get_type(), sheet_widget_checkbox_get_type(),
          sheet_widget_toggle_button_get_type(), sheet_widget_radio_button_get_type()}) {
        SCOPED_TRACE(g_type_name(type));
        SheetObject *so = draw(type, "C1", "D5");
        // Taken before the link, to compare with what is left once the link is given up.
        const ControlAttributes before = control_attributes(so);
        // Lists and combos have two links, for the offered cells and for the result; the other
        // types have one.
        const bool offers = control_of(so)->links.size() > 1;
        link(so, offers ? std::vector{"A1:A4", "B1"} : std::vector{"B1"});
        EXPECT_NE(control_attributes(so), before);
        workbook_set_dirty(window.book.wb, false);
        // Empty text in an entry gives the link up. That is a change to the file, too, so the flag
        // cleared above has to be set again.
        link(so, {"", ""});
        EXPECT_EQ(control_attributes(so), before);
        EXPECT_TRUE(workbook_is_dirty(window.book.wb));
        if (type == sheet_widget_list_get_type()) {
            auto *view = GTK_TREE_VIEW(gtk_bin_get_child(GTK_BIN(widget(so))));
            // Without cells to offer, the rows from before must be gone as well.
            EXPECT_EQ(gtk_tree_model_iter_n_children(gtk_tree_view_get_model(view), nullptr), 0);
        }
        (void)sheet_object_clear_sheet(so);
    }
}

TEST_F(ControlsTest, TakeWhatWasChosenIntoAnEmptyCell)
{
    SheetObject *box = draw(sheet_widget_checkbox_get_type(), "B2", "C2");
    gtk_button_clicked(GTK_BUTTON(widget(box)));
    // An empty cell takes the state of the control, so a box that is already on is not switched
    // off by its new link.
    link(box, {"E2"});
    EXPECT_EQ(value("E2"), "TRUE");
    SheetObject *slider = draw(sheet_widget_slider_get_type(), "B4", "E4");
    // The value is 5, in a range from 0 to 10 with a step of 1 and a page of 2.
    sheet_widget_adjustment_set_details(slider, nullptr, 5, 0, 10, 1, 2);
    window.book.type("F5", "7");
    link(slider, {"F4"});
    EXPECT_EQ(value("F4"), "5");
    // A cell that has a value wins: F5 stays 7, and the 5 is not written over it.
    link(slider, {"F5"});
    EXPECT_EQ(value("F5"), "7");
}

TEST_F(ControlsTest, DialogsChangeLabelsAtOnceAndTakeThemBack)
{
    SheetObject *frame = draw(sheet_widget_frame_get_type(), "B2", "E5");
    SheetObject *slider = draw(sheet_widget_slider_get_type(), "B7", "E7");
    window.click("C4");
    EXPECT_EQ(window.selection(), "$C$4") << "cells inside a frame can be reached";
    sheet_set_dirty(window.book.sheet(), false);
    // Cancel comes first, while the label is still "Frame" and the workbook has no unsaved
    // changes, so both can be seen to come back before OK changes them for good.
    for (const bool accepts : {false, true}) {
        dialog_control(window.wbcg, frame);
        const OpenDialog dialog(window, "sheet-object-config-dialog");
        dialog.type("entry", "Options");
        EXPECT_STREQ(gtk_frame_get_label(GTK_FRAME(widget(frame))), "Options");
        // Asking for the dialog of another control while one is open must give the open one back,
        // with the label typed so far.
        dialog_control(window.wbcg, slider);
        EXPECT_EQ(OpenDialog(window, "sheet-object-config-dialog").dialog, dialog.dialog) << "one at a time";
        dialog.press(accepts ? "ok_button" : "cancel_button");
        EXPECT_STREQ(gtk_frame_get_label(GTK_FRAME(widget(frame))), accepts ? "Options" : "Frame");
        EXPECT_EQ(workbook_is_dirty(window.book.wb), accepts) << "what isn't saved must be asked for";
    }

    sheet_widget_adjustment_set_details(slider, nullptr, 5, 0, 255, 1, 16);
    dialog_control(window.wbcg, slider);
    const OpenDialog dialog(window, "sheet-object-config-dialog");
    EXPECT_EQ(gtk_spin_button_get_value(GTK_SPIN_BUTTON(dialog["spin_max"])), 255);
    // Neither broken text, a formula that is more than a reference, nor a sheet that does not
    // exist counts as a link. OK must leave the dialog open for them.
    for (const char *wrong : {"no cell", "=", "A1+1", "Nowhere!A1"}) {
        qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(entries(dialog["table"]).front()), wrong);
        dialog.press("ok_button");
        EXPECT_TRUE(quadrel_dialog_raise_if_exists(wbcg_toplevel(window.wbcg), "sheet-object-config-dialog")) << wrong;
    }
    // An empty entry is allowed, so it no longer keeps the dialog open.
    qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(entries(dialog["table"]).front()), "");
    gtk_widget_grab_focus(dialog["spin_max"]);
    // Sets the text without the value: a spin button takes typed text in when it is left or
    // updated. OK has to do that first, or 300 would be lost.
    gtk_entry_set_text(GTK_ENTRY(dialog["spin_max"]), "300"); // and the cursor is still there
    dialog.press("ok_button");
    EXPECT_EQ(control_numbers_get(slider).max, 300);
}

TEST_F(ControlsTest, FilesKeepWhatAPersonHasSet)
{
    Sheet *sheet = window.book.sheet();
    const Owned<xmlDoc, xmlFreeDoc> document(xmlNewDoc(nullptr));
    const OwnedXmlContext context(xml_parse_ctx_new(document.get(), nullptr, window.book.wbv));
    // References are written and read relative to a sheet, so the context needs to know which one.
    context->current_sheet = sheet;
    // Writes an object as XML and reads it back. The element is freed by hand, as it was not added
    // to the document, and the object read is returned in a Ref, so that a caller can look at it
    // further.
    const auto again = [&](SheetObject *so) {
        xmlNode *element = xml_write_sheet_object(context.get(), so);
        const Ref read(xml_read_sheet_object(context.get(), element));
        xmlFreeNode(element);
        EXPECT_EQ(control_attributes(read.get()), control_attributes(so));
        EXPECT_EQ(G_OBJECT_TYPE(read.get()), G_OBJECT_TYPE(so));
        return read;
    };
    SheetObject *scrollbar = draw(sheet_widget_scrollbar_get_type(), "B2", "E2");
    link(scrollbar, {"A1"});
    sheet_widget_adjustment_set_details(scrollbar, nullptr, 7, 0, 255, 1, 16);
    // The exact texts and their order are compared, since other readers of the file depend on
    // them: the lower end has six decimals, the other numbers have none.
    const ControlAttributes written = {{"Min", "0.000000"}, {"Max", "255"}, {"Inc", "1"},
                                       {"Page", "16"},      {"Value", "7"}, {"Input", "$A$1"}};
    EXPECT_EQ(control_attributes(scrollbar), written);
    again(scrollbar);

    SheetObject *box = draw(sheet_widget_checkbox_get_type(), "B4", "C4"),
                *radio = draw(sheet_widget_radio_button_get_type(), "B5", "C5");
    // These characters have a meaning in XML and come back intact only if they are escaped.
    sheet_widget_checkbox_set_label(box, "<tax> & \"more\"");
    gtk_button_clicked(GTK_BUTTON(widget(box)));
    EXPECT_TRUE(is_on(again(box).get()));
    control_radio_number_set(radio, 3);
    link(radio, {"C1"});
    again(radio);
    SheetObject *list = draw(sheet_widget_list_get_type(), "G2", "H5");
    link(list, {"A1:A3", "B1"});
    again(list);
}

TEST_F(ControlsTest, APressOnAnotherObjectKeepsWhatIsChosenInTheDialog)
{
    SheetObject *so = draw(sheet_widget_slider_get_type(), "B2", "D3");
    draw(qdl_so_filled_get_type(), "F2", "G5");
    dialog_control(window.wbcg, so);
    window.click("F4");
    // The press on the other object must not end the dialog, which would lose what was entered so
    // far.
    EXPECT_TRUE(wbcg_edit_get_guru(window.wbcg));
    OpenDialog(window, "sheet-object-config-dialog").press("cancel_button");
    // The same press with the dialog gone selects the object, so it was the dialog that held it
    // back.
    window.click("F4");
    EXPECT_EQ(wbcg_cur_scg(window.wbcg)->selected_objects.size(), 1u);
}

// The control's own window lies over the inner halves of its points.
TEST_F(ControlsTest, ItsPointsAndNewObjectsTakePressesOnAControl)
{
    SheetObject *so = draw(sheet_widget_slider_get_type(), "B2", "D3");
    SheetControlGUI *scg = wbcg_cur_scg(window.wbcg);
    // Selected afresh, so that this control alone has its points shown.
    scg_object_unselect(scg, nullptr);
    scg_object_select(scg, so);
    window.settle();
    GtkWidget *slider = widget(so);
    GtkAllocation place;
    gtk_widget_get_allocation(slider, &place);
    const auto pressed = [&](int from_right, int from_bottom) { return press(slider, from_right, from_bottom); };
    // A third of the way in is clear of the points, so the press is left to the slider.
    EXPECT_FALSE(pressed(place.width / 3, place.height / 3));
    // Two pixels from the corner is where the last point lies. The pane takes the press and starts
    // to drag the slider by that point.
    EXPECT_TRUE(pressed(2, 2));
    EXPECT_EQ(scg->pane[0].drag.so, so);
    EXPECT_EQ(scg->pane[0].drag.handle, HANDLE_BOTTOM_RIGHT);
    auto *above = static_cast<SheetObject *>(g_object_new(sheet_widget_checkbox_get_type(), nullptr));
    // While a new object waits to be drawn, even a press in the middle of the slider belongs to
    // it: the same spot as before is now kept from the control.
    scg_mode_create_object(scg, above);
    EXPECT_TRUE(pressed(place.width / 3, place.height / 3));
    EXPECT_EQ(scg->pane[0].drag.so, above);
}

TEST_F(ControlsTest, WhatIsSeenOnTopIsPressed)
{
    SheetObject *box = draw(sheet_widget_checkbox_get_type(), "B2", "D3");
    // Drawn later, so it lies above the box and covers its columns C and D, but not B.
    SheetObject *cover = draw(qdl_so_filled_get_type(), "C1", "F5");
    SheetControlGUI *scg = wbcg_cur_scg(window.wbcg);
    window.settle();
    GtkWidget *button = widget(box);
    // press() counts from the right, so the width less 10 is a spot 10 pixels from the left, in
    // the part that is still free.
    const int covered = 10, free = gtk_widget_get_allocated_width(button) - 10; // from the right
    EXPECT_FALSE(press(button, free, 10));
    EXPECT_TRUE(press(button, covered, 10));
    // A press on the covered part goes to the object seen there, not to the control below it.
    EXPECT_TRUE(scg->selected_objects.contains(cover));
    scg_object_unselect(scg, nullptr);
    // One step up puts the box above the cover, and the same spot reaches it again.
    sheet_object_adjust_stacking(box, 1);
    window.settle();
    EXPECT_FALSE(press(button, covered, 10));
}

TEST_F(SheetsTest, LinksOutliveWhatHappensToTheirSheets)
{
    SheetObject *slider = draw(sheet_widget_slider_get_type(), "B4", "E4");
    // A reference of our own, so that the object is still there to look at after undo has taken it
    // off the sheet.
    const auto kept = Ref<SheetObject>::share(slider);
    command_undo(window.wbcg);
    EXPECT_EQ(slider->sheet, nullptr);
    command_redo(window.wbcg);
    link(slider, {"B3:C5"});
    drag_to(slider, 33);
    EXPECT_EQ(value("B3"), "33") << "of a range, the first cell";
    EXPECT_EQ(shown(slider), 33);

    link(slider, {"Two!A1"});
    // The link leads to another sheet, so its text has to name that sheet.
    EXPECT_THAT(control_attributes(Ref(sheet_object_dup(slider)).get()),
                testing::Contains(testing::Pair("Input", "Two!$A$1")));
    cmd_objects_delete(window.wbcg, {slider}, nullptr);
    window.book.type("Two!A1", "12");
    // The first undo takes back the 12, the second the deletion. The slider returns and must show
    // 5, which Two!A1 has now, and not what the cell held while it was away.
    command_undo(window.wbcg);
    command_undo(window.wbcg);
    EXPECT_EQ(shown(slider), 5);

    Sheet *copy = sheet_dup(window.book.sheet("One"));
    workbook_sheet_attach(window.book.wb, copy, nullptr);
    ASSERT_EQ(copy->sheet_objects.size(), 1u);
    // The control on the copied sheet is linked to Two!A1 as well, so the 9 has to arrive there,
    // too.
    drag_to(slider, 9);
    workbook_recalc(window.book.wb);
    EXPECT_THAT(control_attributes(copy->sheet_objects.front()), testing::Contains(testing::Pair("Value", "9")));

    // With the sheet goes the cell of the link. The slider then works on with its own value.
    workbook_sheet_delete(window.book.sheet("Two"));
    drag_to(slider, 20); // it writes nowhere
    EXPECT_EQ(shown(slider), 20);
}

TEST_F(SheetsTest, WhatIsCutStaysLinkedToItsCell)
{
    SheetObject *slider = draw(sheet_widget_slider_get_type(), "D5", "F6");
    link(slider, {"A1"});
    Sheet *one = slider->sheet, *two = one->workbook->sheets.at(1);
    // D5:F6, the cells under the slider, so that cutting them takes it along.
    const Range cells = {{3, 4}, {5, 5}};
    // First the object is cut alone, then together with its cells; the link must come out the
    // same.
    for (const bool with_cells : {false, true}) {
        wb_view_sheet_focus(window.book.wbv, one);
        if (with_cells)
            qdl_app_clipboard_cut_copy(window.wbcg, true, window.view(), &cells, false);
        else
            qdl_app_clipboard_cut_copy_obj(window.wbcg, true, window.view(), {one->sheet_objects.front()});
        wb_view_sheet_focus(window.book.wbv, two);
        const PasteTarget target = {two, {{3, 4}, {3, 4}}, PASTE_ALL};
        cmd_paste(window.wbcg, &target);
        ASSERT_EQ(two->sheet_objects.size(), 1u);
        ControlLink &moved = control_of(two->sheet_objects.front())->links[0];
        EXPECT_TRUE(control_link_write(&moved, OwnedValue(value_new_int(42))));
        // Pasted on the second sheet, the control still writes to A1 of the first, where it was
        // cut.
        EXPECT_EQ(value_get_as_int(sheet_cell_get(one, 0, 0)->value), 42);
        // Undone until the slider is back on its first sheet, however many steps that takes, so
        // that the next round starts from the same place.
        while (one->sheet_objects.empty())
            command_undo(window.wbcg);
    }

    // Moved on its own sheet it is as it was: a copy on the next one writes there.
    for (Sheet *sheet : {one, two}) {
        // The first round cuts and pastes on the same sheet, the second copies to the other one.
        // The cut must leave no tie to the first sheet, or the copy would write to One!A1 and not
        // to Two!A1.
        qdl_app_clipboard_cut_copy_obj(window.wbcg, sheet == one, one->sheet_views.front(),
                                       {one->sheet_objects.front()});
        const PasteTarget target = {sheet, {{3, 8}, {3, 8}}, PASTE_ALL};
        cmd_paste(window.wbcg, &target);
    }
    EXPECT_TRUE(control_link_write(&control_of(two->sheet_objects.front())->links[0], OwnedValue(value_new_int(7))));
    EXPECT_EQ(value_get_as_int(sheet_cell_get(two, 0, 0)->value), 7);
}
