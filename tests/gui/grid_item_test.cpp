/*
 * Drives a workbook window with simulated clicks, drags and keys and checks what the grid paints,
 * selects, fills or opens. Cases build a RealWindow from a text in which a line is a row and a bar
 * separates cells, act on it, and then read the selection, the cell values or single pixels of a
 * pane. Formats go through a shared helper straight into the sheet. CellPos and Range hold column
 * before row, both from zero, so {4, 0} is E1. Where panes are frozen, pending work has to settle
 * before the panes are looked at.
 */
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/filter.h"
#include "core/sheet/merge.h"
#include "core/style/hyperlink.h"
#include "core/style/sheet_style.h"
#include "core/workbook/sheet_view.h"
#include "gui/grid_canvas.h"
#include "gui/grid_objects.h"
#include "gui/range_drag.h"
#include "gui/scrolling.h"
#include "support/canvas_window.h"
#include "support/real_window.h"

#include <gtest/gtest.h>

#include <set>

// Applies one new style to a whole range. The caller's function fills it in before it reaches the
// sheet, so a test names just the attributes it cares about.
static void format(const RealWindow &window, const Range &r, auto &&set)
{
    QdlStyle *style = mstyle_new();
    set(style);
    sheet_apply_style(window.book.sheet(), &r, style);
}

TEST(GridItem, PaintsCellsAndLines)
{
    // Columns are 64 pixels wide, rows 17 high.
    RealWindow window("a text that is longer than its cell");
    // B2:C3. Column B begins at x 64, C at 128 and D at 192, while row 3 begins at y 34. The lines
    // at 128 and 34 must therefore vanish inside the region, and the one at 192 must stay.
    const Range merged = {{1, 1}, {2, 2}};
    sheet_merge_add(window.book.sheet(), &merged, true, nullptr);
    format(window, {{4, 0}, {4, 0}}, [](QdlStyle *style) {
        mstyle_set_pattern(style, 1);
        mstyle_set_color(style, MSTYLE_COLOR_BACK, style_color_new_i8(0, 0xff, 0));
    });
    // F3, whose left edge is at x 320, five columns of 64 pixels.
    format(window, {{5, 2}, {5, 2}}, [](QdlStyle *style) {
        mstyle_set_border(style, MSTYLE_BORDER_LEFT,
                          style_border_fetch(STYLE_BORDER_THIN, style_color_new_i8(0xff, 0, 0), STYLE_BORDER_VERTICAL));
    });
    window.drag("A5", "C6");
    const auto colours = [&](std::initializer_list<std::pair<int, int>> places) {
        std::string text;
        for (const auto &[x, y] : places) {
            // Six hex digits, the space and the terminating zero fill the buffer exactly.
            char colour[8];
            g_snprintf(colour, sizeof colour, "%06x ", canvas_colour(scg_pane(wbcg_cur_scg(window.wbcg), 0), x, y));
            text += colour;
        }
        return text;
    };
    constexpr int row = 17;
    // The first two places are both on the line between A and B. In row 2 it is drawn, in row 1
    // the text of A1 runs over it. At x 384, the right edge of F, the text has ended.
    EXPECT_EQ(colours({{64, row + 8}, {64, 2}, {384, 2}}), "c7c7c7 ffffff c7c7c7 ")
        << "lines, but not below a long text";
    EXPECT_EQ(colours({{128, row + 8}, {100, 2 * row}, {192, row + 8}}), "ffffff ffffff c7c7c7 ") << "a merged region";
    EXPECT_EQ(colours({{270, 8}, {320, row * 2 + 8}}), "00ff00 ff0000 ") << "the cells' own looks";
    // Both places are in row 5: x 30 is in A5, where the drag began and which stays white, x 100
    // is in B5.
    EXPECT_EQ(colours({{30, 4 * row + 8}, {100, 4 * row + 8}}), "ffffff e6e6fa ")
        << "the selection, without its first cell";
    scg_set_left_col(wbcg_cur_scg(window.wbcg), 2); // from here only C3 of the merged region is seen
    scg_set_top_row(wbcg_cur_scg(window.wbcg), 2);
    // The places still count from the corner of the sheet, not of the view. C3 has its top at y 34
    // and its left edge at x 128, both inside the region, and its bottom at y 51, where the region
    // ends.
    EXPECT_EQ(colours({{160, 2 * row}, {128, 2 * row + 8}, {160, 3 * row}}), "ffffff ffffff c7c7c7 ");
}

TEST(GridItem, PressesSelectExtendAndAdd)
{
    RealWindow window;
    window.click("B2");
    EXPECT_EQ(window.selection(), "$B$2");
    window.click("C4", GDK_SHIFT_MASK);
    EXPECT_EQ(window.selection(), "$B$2:$C$4");
    window.click("E5", GDK_CONTROL_MASK);
    EXPECT_EQ(window.view()->selections.size(), 2u);
    // Dragged backwards, the selection is still written from its upper left corner, but D4 remains
    // the cell that is typed into. That is why the 7 is looked for there and not in B3.
    window.drag("D4", "B3");
    EXPECT_EQ(window.selection(), "$B$3:$D$4");
    window.type("7"); // what is being typed is stored by the next press
    window.click("A1");
    EXPECT_EQ(window.book.value("D4"), "7");
    window.click("A1"); // soon after the last one
    EXPECT_TRUE(wbcg_is_editing(window.wbcg));
}

TEST(GridItem, AQuickPullAtTheHandleFillsOn)
{
    // The two numbers give the series its step of 1, so A5 must become 5. With A1 alone selected
    // there would be no step to take from the cells.
    RealWindow window("1\n2");
    window.key(GDK_KEY_Down, GDK_SHIFT_MASK);
    window.drag_handle("A2", "A5");
    EXPECT_EQ(window.book.value("A5"), "5");
    EXPECT_EQ(window.selection(), "$A$1:$A$5");
}

// What a double click on the handle does.
TEST(GridItem, FillingAlongNeighboursLeavesTheTotalsBelow)
{
    // Each row is a sheet, the row in column B from which is filled, one cell to look at and what
    // it must contain afterwards. A formula that closes the column, such as the sum in B4, has to
    // survive. One that carries on from the cell above, such as =B3+A4 under =B2+A3, is part of
    // the series and is replaced.
    const struct {
        const char *text;
        int row; // of what is filled, in the second column
        const char *cell, *entered;
    } cases[] = {
        {"1 | =A1*3\n2 | =A2*2\n3 | =A3*2\n6 | =sum(B1:B3)", 0, "B3", "=A3*3"},
        {"1 | =A1*3\n2 | =A2*2\n3 | =A3*2\n6 | =sum(B1:B3)", 0, "B4", "=sum(B1:B3)"},
        {"1 | =A1*3\n2 | =A2*2\n3 | =A3*2\n6 | =sum(B1:B3)", 2, "B4", "=sum(B1:B3)"},
        {"1 | =A1*3\n2 | 4\n3 | =sum(B1:B2)\n | =B3*1.19", 0, "B3", "=sum(B1:B2)"},
        {"1 | =A1\n2 | =B1+A2*2\n3 | =B2+A3\n4 | =B3+A4", 1, "B4", "=B3+A4*2"}, // a balance, to the end
        {"1 | 1\n2 | =sum(B$1:B1)+2\n3 | =sum(B$1:B2)+1\n4 | =sum(B$1:B3)+1", 1, "B4", "=sum(B$1:B3)+2"},
    };
    for (const auto &c : cases) {
        // A new window for each case, since filling changes the sheet.
        RealWindow window(c.text);
        fill_along_neighbours(wbcg_cur_scg(window.wbcg), {{1, c.row}, {1, c.row}}, true);
        EXPECT_EQ(window.book.entered(c.cell), c.entered) << c.text;
    }
}

TEST(GridItem, LinksOpenWhenTheButtonIsReleasedOnThem)
{
    // The six line breaks put the last line in row 7, so "there" is in D7, the target of the link.
    RealWindow window("here\n\n\n\n\n\n | | | there");
    format(window, {{0, 0}, {0, 0}}, [](QdlStyle *style) {
        auto *link = static_cast<QdlHLink *>(g_object_new(qdl_hlink_cur_wb_get_type(), nullptr));
        qdl_hlink_set_target(link, "D7");
        mstyle_set_hlink(style, link);
    });
    window.click("B2");
    // Pressed on the link but released on A2, this is a selection and must not jump to D7.
    window.drag("A1", "A2");
    EXPECT_EQ(window.selection(), "$A$1:$A$2");
    window.click("B2");
    // Press and release are sent apart to show that the press selects A1 and the jump waits for
    // the release.
    window.press("A1");
    EXPECT_EQ(window.selection(), "$A$1");
    window.release("A1");
    EXPECT_EQ(window.selection(), "$D$7");
    // Editing right after the jump shows that the keyboard works at the target: the mark is added
    // to the text of D7.
    window.key(GDK_KEY_F2);
    window.type("!\n");
    EXPECT_EQ(window.book.value("D7"), "there!");
}

TEST(GridItem, TabSelectsNoButtonOfAFilter)
{
    RealWindow window("a | b\n1 | 2");
    const Range table = {{0, 0}, {1, 1}};
    qdl_filter_new(window.book.sheet(), &table);
    const CellPos far = {3, 3}, farther = {4, 4};
    // The comments are on D4 and E5, outside the table. If the filter's buttons are passed over,
    // these two are what Tab can move between.
    SheetObject *first = cell_set_comment(window.book.sheet(), &far, nullptr, "1");
    SheetObject *second = cell_set_comment(window.book.sheet(), &farther, nullptr, "2");
    SheetControlGUI *scg = wbcg_cur_scg(window.wbcg);
    scg_object_select(scg, second);
    window.key(GDK_KEY_Tab);
    EXPECT_TRUE(scg->selected_objects.contains(first));
}

// What a window holds on to in a pane is let go before another window of the same view thaws it.
TEST(GridItem, AnotherWindowMayThawThePanes)
{
    // Both windows share one workbook view, so freezing or thawing it changes the panes of both.
    // The object is selected in the second window while the thaw is asked for through the first.
    RealWindow window("1");
    WorkbookControlGUI *other = workbook_control_gui_new(window.wbcg->wb_view, nullptr);
    const CellPos from = {0, 0}, to = {2, 2};
    sv_freeze_panes(window.view(), &from, &to);
    window.settle();
    SheetControlGUI *scg = wbcg_cur_scg(other);
    // The test keeps a reference of its own, so the object outlives its selection.
    const Ref so(static_cast<SheetObject *>(g_object_new(cell_comment_get_type(), nullptr)));
    sheet_object_set_sheet(so.get(), window.book.sheet());
    scg_object_select(scg, so.get());
    EXPECT_EQ(scg->selected_objects.size(), 1u);
    sv_freeze_panes(window.view(), nullptr, nullptr);
    window.settle();
    EXPECT_TRUE(scg->selected_objects.empty());
    // Pane 2 is the frozen corner, which exists only while both rows and columns are frozen.
    EXPECT_FALSE(scg->pane[2].is_active);
    gtk_widget_destroy(other->toplevel);
    window.settle();
}

TEST(GridItem, NoObjectIsPlacedOnAProtectedSheet)
{
    RealWindow window;
    Sheet *sheet = window.book.sheet();
    sheet->is_protected = true;
    SheetControlGUI *scg = wbcg_cur_scg(window.wbcg);
    scg_mode_create_object(scg, static_cast<SheetObject *>(g_object_new(cell_comment_get_type(), nullptr)));
    static constexpr auto close_message = +[](void *) -> gboolean {
        // The list belongs to the caller, the windows in it do not, so the list alone is freed.
        const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
        for (GList *window = windows.get(); window; window = window->next)
            if (GTK_IS_DIALOG(window->data))
                gtk_dialog_response(GTK_DIALOG(window->data), GTK_RESPONSE_CLOSE);
        return G_SOURCE_REMOVE;
    };
    // Set before the click, because the message comes up during it and there is nobody to close
    // it.
    const Timer timer(50, close_message, nullptr);
    window.click("B2");
    EXPECT_FALSE(scg->new_object);
    EXPECT_TRUE(sheet->sheet_objects.empty());
}

// The line lies under the letters of the heading, and of the cursor nothing is seen that isn't in the pane.
TEST(GridItem, FrozenRowsKeepTheirLettersAndNothingElse)
{
    RealWindow window("x\nx\ngypq");
    // Columns A and B and rows 1 to 3 are frozen. The cursor on C4 is in the first cell that
    // scrolls and is out of sight once row 11 is on top.
    const CellPos from = {0, 0}, to = {2, 3};
    window.click("C4");
    sv_freeze_panes(window.view(), &from, &to);
    SheetControlGUI *scg = wbcg_cur_scg(window.wbcg);
    scg_set_top_row(scg, 10);
    window.settle();
    constexpr int row = 17, end = 3 * row;
    // Gathers the colours along one pixel row of a pane. A set with a single member means an
    // unbroken line.
    const auto strip = [&](int pane, int y, int from_x, int to_x) {
        std::set<guint32> colours;
        for (int x = from_x; x < to_x; ++x)
            colours.insert(canvas_colour(scg_pane(scg, pane), x, y));
        return colours;
    };
    // The frozen rows end at y 51, so their last pixel row is 50. The strip at 49 crosses the
    // right edge of C at x 192, where grid line and background are all that may show.
    EXPECT_EQ(strip(3, end - 1, 3 * 64, 6 * 64), std::set<guint32>{0x333333});
    EXPECT_EQ(strip(3, end - 2, 3 * 64 - 8, 3 * 64 + 8), (std::set<guint32>{0xc7c7c7, 0xffffff})) << "no handle";
    // The descenders of "gypq" in A3 reach this pixel row, and their smoothed edges add colours to
    // those of background and grid.
    EXPECT_GT(strip(2, end - 2, 2, 40).size(), 2u) << "the feet of letters";
    EXPECT_EQ(strip(0, 10 * row, 3 * 64, 6 * 64), std::set<guint32>{0x333333});
}
