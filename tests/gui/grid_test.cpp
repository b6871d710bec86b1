/*
 * Checks how the grid finds cells, scrolls, freezes panes and answers drags, mostly by calling its
 * functions directly instead of sending events. The Grid fixture fixes the size of the main pane,
 * which makes the expected cells plain arithmetic: 200 pixels hold three whole columns and 100
 * hold five whole rows. Pane 0 is the main one, 1 has the frozen columns, 3 the frozen rows and 2
 * the corner where both meet. Changes of size or visibility are followed by an update of the sheet
 * before positions are compared.
 */
#include "base/text.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/command.h"
#include "core/formula/reference_text.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/select_range.h"
#include "core/workbook/selection.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "gui/grid_canvas.h"
#include "gui/scrolling.h"
#include "gui/sheet_tabs.h"
#include "gui/workbook_control_gui.h"
#include "support/main_loop.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

namespace
{

// The grid of a window. Columns are 64 pixels wide and rows 17 high; its main pane has 200 by 100 pixels.
struct Grid {
    // The book is a member declared before the pointers, so it exists when the view and the window
    // are made from it.
    explicit Grid(const char *text = "") : book(text)
    {
        EXPECT_TRUE(gtk_init_check(nullptr, nullptr));
        wbcg = workbook_control_gui_new(workbook_view_new(book.wb), nullptr);
        scg = wbcg_cur_scg(wbcg);
        main = scg_pane(scg, 0);
        view = scg->view;
        settle();
    }
    // Pending layout runs first, as it could otherwise replace the fixed size afterwards. The
    // scrollbars come last because their page depends on that size.
    void settle()
    {
        run_until_quiet();
        resize(main, 200, 100);
        scg_scrollbar_config(scg);
    }
    // Gives the canvas its size directly, keeping its place and without asking the window to lay
    // itself out again.
    void resize(QdlCanvas *gcanvas, int width, int height)
    {
        GtkAllocation place;
        gtk_widget_get_allocation(GTK_WIDGET(gcanvas), &place);
        place.width = width;
        place.height = height;
        gtk_widget_size_allocate(GTK_WIDGET(gcanvas), &place);
    }
    // The first name is the upper left frozen cell, the second the first cell that scrolls: "B2",
    // "D4" freezes columns B and C and rows 2 and 3. Settling brings the main pane back to 200 by
    // 100, however much room the frozen ones take.
    void freeze(const char *from, const char *to)
    {
        CellPos frozen, unfrozen;
        cellpos_parse(from, &frozen, true);
        cellpos_parse(to, &unfrozen, true);
        sv_freeze_panes(view, &frozen, &unfrozen);
        settle();
    }
    std::string first(int pane = 0) const { return cellpos_as_string(&scg_pane(scg, pane)->top_left); }

    TestBook book;
    WorkbookControlGUI *wbcg;
    SheetControlGUI *scg;
    QdlCanvas *main;
    SheetView *view;
};

} // namespace

TEST(Grid, KnowsWhatIsWhollyAndPartlyVisible)
{
    Grid grid;
    // Three columns take 192 pixels. At 200 the remaining 8 show a piece of the fourth, index 3,
    // and at 192 nothing is left over. At 40 not even the first fits, yet both answers stay at 0
    // and don't become negative. All 256 columns take 16384 pixels, so 20000 ends at the last one,
    // 255.
    const struct {
        int width, whole, partial;
    } cases[] = {{200, 2, 3}, {192, 2, 2}, {40, 0, 0}, {20000, 255, 255}};
    for (const auto &[width, whole, partial] : cases) {
        grid.resize(grid.main, width, 100);
        EXPECT_EQ(grid.main->last_whole.col, whole) << width;
        EXPECT_EQ(grid.main->last_partial.col, partial) << width;
    }
}

TEST(Grid, FindsTheColumnAtAPixel)
{
    Grid grid;
    colrow_set_visibility(grid.book.sheet(), true, false, 1, 1); // B
    scg_set_left_col(grid.scg, 3);
    // Hidden B takes no room, so C begins at 64 and the last column at 254 * 64, one width less
    // than its index suggests. Pixels outside the sheet give the nearest column. An edge counts
    // differently on the two sides of the first visible column, D: 64 and 128 already belong to
    // the column that begins there, while 192 still belongs to D and E is found from 193 on.
    const struct {
        int x, col, origin;
    } cases[] = {{-5, 0, 0},    {0, 0, 0},     {63, 0, 0},    {64, 2, 64},
                 {128, 3, 128}, {192, 3, 128}, {193, 4, 192}, {99999, 255, 254 * 64}};
    for (const auto &[x, col, origin] : cases) {
        int found;
        EXPECT_EQ(qdl_canvas_find_col(grid.main, x, &found), col) << x;
        EXPECT_EQ(found, origin) << x;
    }
}

TEST(Grid, ScrollsNoFartherThanItMust)
{
    Grid grid;
    // Begins at A1 each time, so that a result doesn't depend on the one before.
    const auto first_with = [&](int col, int row) {
        scg_set_left_col(grid.scg, 0);
        scg_set_top_row(grid.scg, 0);
        scg_make_cell_visible(grid.scg, col, row, false, true);
        return grid.first();
    };
    EXPECT_EQ(first_with(2, 4), "A1");
    EXPECT_EQ(first_with(10, 0), "I1");
    // Five whole rows fit, so the last ones are 65532 to 65536.
    EXPECT_EQ(first_with(0, 65535), "A65532");
    sheet_col_set_size_pixels(grid.book.sheet(), 0, 300, true); // wider than the pane
    sheet_update(grid.book.sheet());
    grid.resize(grid.main, 200, 100);
    // A alone fills the pane, so B can be seen only if it becomes the first column.
    EXPECT_EQ(first_with(1, 0), "B1");
    EXPECT_EQ(first_with(25, 0), "X1");
    scg_set_left_col(grid.scg, 5);
    scg_make_cell_visible(grid.scg, 0, 0, false, true);
    // A doesn't fit as a whole, but going back to it must still end with its left edge in sight.
    EXPECT_EQ(grid.first(), "A1");
}

// However high the rows are, the last one can be scrolled to, and the headers go along.
TEST(Grid, ReachesItsLastRow)
{
    Grid grid;
    sheet_row_set_default_size_pixels(grid.book.sheet(), 200);
    sheet_update(grid.book.sheet());
    scg_set_top_row(grid.scg, SHEET_MAX_ROWS - 1);
    int y, header_y;
    ov_canvas_get_scroll_offsets(grid.main, nullptr, &y);
    ov_canvas_get_scroll_offsets(grid.scg->pane[0].row_header.canvas, nullptr, &header_y);
    // About 13 million pixels, far more than 16 bits can hold. Cells and row headers are separate
    // canvases, so each is asked for its own offset.
    EXPECT_EQ(y, 65535 * 200);
    EXPECT_EQ(header_y, y);
}

TEST(Grid, FrozenCellsStayWhileTheRestScrolls)
{
    Grid grid;
    // Lists the active panes in the order in which they are visited, highest index first: "30"
    // means frozen rows only, "3210" rows and columns.
    const auto panes = [&] {
        std::string active;
        scg_each_pane(grid.scg, [&](const QdlPane *pane) { active += std::to_string(pane->index); });
        return active;
    };
    grid.freeze("A2", "A4");
    EXPECT_EQ(panes(), "30");
    EXPECT_EQ(grid.first(3) + grid.first(0), "A2A4");
    sv_freeze_panes(grid.view, nullptr, nullptr);
    EXPECT_EQ(panes(), "0");
    // After thawing, the main pane begins where the frozen part began, not at A4, or rows 2 and 3
    // would jump out of sight.
    EXPECT_EQ(grid.first(), "A2");

    grid.freeze("B2", "D4");
    EXPECT_EQ(panes(), "3210");
    // Column A is asked for, but the main pane can't go before D, the first column that scrolls.
    // Row index 100 is row 101, which pane 1 follows while the corner and the frozen rows stay.
    scg_set_left_col(grid.scg, 0);
    scg_set_top_row(grid.scg, 100);
    EXPECT_EQ(grid.first(0) + " " + grid.first(1) + " " + grid.first(2) + " " + grid.first(3), "D101 B101 B2 D2");
    scg_make_cell_visible(grid.scg, 2, 5, false, true); // frozen columns: the rows follow
    EXPECT_EQ(grid.first(0) + " " + grid.first(1), "D6 B6");
    scg_make_cell_visible(grid.scg, 20, 2, false, true); // frozen rows: the columns do
    EXPECT_EQ(grid.main->top_left.row, 3);
    EXPECT_EQ(grid.main->top_left.col, scg_pane(grid.scg, 3)->top_left.col);
    sheet_set_zoom_factor(grid.book.sheet(), 2, false, true);
    // B begins at pixel 64, and at twice the size at 128.
    EXPECT_EQ(scg_pane(grid.scg, 2)->top_left_px.col, 128);
    sv_freeze_panes(grid.view, nullptr, nullptr);

    sheet_set_zoom_factor(grid.book.sheet(), 1, false, true);
    grid.freeze("A3", "A4");
    // A2:B9 begins one row above the frozen row 3, near enough for the frozen part to be extended
    // upwards instead of given up.
    sv_go_to(grid.view, {{0, 1}, {1, 8}}); // before the frozen row: the frozen part then begins there
    EXPECT_EQ(panes(), "30");
    EXPECT_EQ(grid.first(3), "A2");
    grid.freeze("A3", "A4");
    sv_go_to(grid.view, {{1, 0}, {2, 1}}); // ends before it, too
    EXPECT_EQ(grid.first(3), "A1");
    grid.freeze("A90", "A92");
    sv_make_cell_visible(grid.view, 1, 6, false); // what an undo changes there, without the cursor
    EXPECT_EQ(panes(), "30");
    select_range(grid.wbcg, grid.book.sheet(), colrow_range(true, 1, 1)); // after a column was pasted there
    EXPECT_EQ(panes(), "30");
    // The whole column is selected, but the cursor goes to row 90, the first frozen one, since
    // going to row 1 would mean scrolling there.
    EXPECT_EQ(grid.view->edit_pos, (CellPos{1, 89}));
    // Begun at row 7, the frozen part would have to hold rows 7 to 91, which is 1445 pixels.
    sv_go_to(grid.view, {{1, 6}, {1, 6}}); // too far for that
    EXPECT_EQ(panes(), "0");
    EXPECT_LE(grid.main->top_left.row, 6);
}

// The headings stay in sight, so a filter is often chosen at the end of a long list.
TEST(Grid, AFilterLeavesNoEmptyPageBelowTheRowsItShows)
{
    std::string text = "head";
    for (int row = 2; row <= 60; ++row)
        text += row == 10 || row == 30 || row == 58 ? "\nfew" : row % 2 ? "\nodd" : "\neven";
    Grid grid(text.c_str());
    grid.freeze("A1", "A2");
    const Range list = {{0, 0}, {0, 59}};
    QdlFilter *filter = qdl_filter_new(grid.book.sheet(), &list);
    // Scrolls while all rows are shown and filters only then, so that the view is left standing
    // near the end of a list that becomes short.
    const auto first_with = [&](const char *value, int top_row) {
        qdl_filter_set_condition(filter, 0, nullptr, true);
        sheet_update(grid.book.sheet());
        scg_set_top_row(grid.scg, top_row - 1);
        qdl_filter_set_condition(filter, 0, qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_string(value)),
                                 true);
        sheet_show_filtered(grid.book.sheet());
        return grid.first();
    };
    EXPECT_EQ(first_with("few", 56), "A2");   // all three
    // 51, 53, 55, 57 and 59 are the last five odd rows, just what the pane holds.
    EXPECT_EQ(first_with("odd", 56), "A51");  // as many as there is room for
    EXPECT_EQ(first_with("even", 20), "A20"); // others follow
    EXPECT_EQ(first_with("none", 56), "A2");

    // From here on the view is scrolled after filtering. Row 57 on top is then the user's own
    // choice, and inserting a row or undoing it must not pull the view back, with the filter or
    // without it.
    first_with("odd", 1);
    for (const bool is_filtered : {true, false}) {
        if (!is_filtered)
            qdl_filter_set_condition(filter, 0, nullptr, true);
        sheet_update(grid.book.sheet());
        scg_set_top_row(grid.scg, 56);
        (void)cmd_insert_rows(grid.book.wbc, grid.book.sheet(), 58, 1);
        EXPECT_EQ(grid.first(), "A57") << is_filtered; // the room for new rows stays
        command_undo(grid.book.wbc);
        EXPECT_EQ(grid.first(), "A57") << is_filtered;
    }
}

// A sheet's panes are made when it is first shown. What it was told before counts.
TEST(Grid, IsMadeForASheetThatIsLookedAt)
{
    Grid grid("[A]\n1\n[B]\n2");
    Sheet *sheet = grid.book.sheet("B");
    SheetView *view = sheet_get_view(sheet, grid.wbcg->wb_view);
    SheetControlGUI *scg;
    wbcg_sheet_to_page_index(grid.wbcg, sheet, &scg);
    // The control for the sheet exists from the start, its panes don't. The calls that follow must
    // therefore be kept in the view or the sheet and not fail for want of a canvas.
    EXPECT_EQ(scg_pane(scg, 0), nullptr);

    const CellPos frozen = {0, 0}, unfrozen = {1, 2}, far = {20, 500};
    sv_freeze_panes(view, &frozen, &unfrozen);
    EXPECT_EQ(view->initial_top_left, unfrozen) << "as it is written into files";
    sheet_set_zoom_factor(sheet, 2, false, true);
    sheet_col_set_size_pixels(sheet, 0, 30, true);
    // U501 is far from the first cells, so it is in sight later only if the request to show it was
    // remembered.
    sv_selection_set(view, &far, far.col, far.row, far.col, far.row);
    sv_ant(view, {{far, far}});
    sv_make_cell_visible(view, far.col, far.row, false);
    sheet_update(sheet);
    EXPECT_EQ(scg_pane(scg, 0), nullptr);

    wb_view_sheet_focus(grid.wbcg->wb_view, sheet);
    run_until_quiet();
    const QdlCanvas *main = scg_pane(scg, 0);
    // The test ends here without a pane, because the checks below read from it.
    ASSERT_NE(main, nullptr);
    const Range seen = {main->top_left, main->last_whole};
    EXPECT_TRUE(range_contains(&seen, far.col, far.row)) << cellpos_as_string(&main->top_left);
    EXPECT_EQ(main->pixels_per_unit, 2);
    EXPECT_EQ(scg->pane[0].cursor.marks.size(), 1U);
    // Pane 1 holds just the frozen column A. Its 30 pixels were set at the doubled zoom and must
    // not be doubled again.
    EXPECT_EQ(gtk_widget_get_allocated_width(GTK_WIDGET(scg_pane(scg, 1))), 30);
}

// What a movement function was called with.
static std::string movements;
// A plain function without a data pointer, which is why it writes to a static string. An
// exclamation mark stands for a jump, h and v for the direction.
static void record(SheetControlGUI *, int count, bool jump, bool horizontal)
{
    movements += text_printf("%d%s%s ", count, jump ? "!" : "", horizontal ? "h" : "v");
}

TEST(Grid, MovementsThatComeTooFastAreJoined)
{
    Grid grid;
    movements.clear();
    for (int i = 0; i < 5; ++i)
        scg_queue_movement(grid.scg, record, 10, false, false);
    // Four of the five calls have run as one movement of 40, and the fifth is waiting.
    EXPECT_EQ(movements, "40v ");
    scg_queue_movement(grid.scg, record, 1, false, true);
    // A movement in another direction can't be joined, so the waiting 10 runs first and the new
    // one waits in its place.
    EXPECT_EQ(movements, "40v 10v ");
    scg_queue_movement(grid.scg, record, 1, true, true);
    // A jump doesn't wait, but what came before it still runs before it.
    EXPECT_EQ(movements, "40v 10v 1h 1!h ");
    scg_queue_movement(grid.scg, record, 3, false, true);
    scg_run_queued_movement(grid.scg);
    // The queue is empty by now, so this call must add nothing.
    scg_run_queued_movement(grid.scg);
    EXPECT_EQ(movements, "40v 10v 1h 1!h 3h ");
}

// Dragged to its end, the scrollbar goes on with the sheet, up to the last row.
TEST(Grid, TheScrollbarGrowsUpToTheEndOfTheSheet)
{
    Grid grid("1\n2");
    EXPECT_EQ(gtk_adjustment_get_upper(grid.scg->vadjustment), 5);
    gboolean handled;
    // The first target is beyond the five rows of the scrollbar but within the sheet, the second
    // beyond the sheet. The range must grow for one and stop at 65536 for the other.
    for (const double target : {50.0, 70000.0})
        g_signal_emit_by_name(grid.scg->vscrollbar, "change-value", GTK_SCROLL_JUMP, target, &handled);
    EXPECT_EQ(gtk_adjustment_get_upper(grid.scg->vadjustment), 65536);
    EXPECT_EQ(grid.first(), "A65532");
}

// A drag beyond the edge scrolls, the faster the farther it is.
TEST(Grid, DragsScrollByThemselves)
{
    Grid grid;
    static std::string reached;
    // Captures nothing, so that it can be passed as a plain function pointer. The cell is handed
    // over through the static string.
    const auto handler = [](QdlCanvas *, int col, int row, void *) {
        const CellPos pos = {col, row};
        reached = cellpos_as_string(&pos);
        return true;
    };
    // Sends one motion and ends the sliding at once, so that the result is the first step alone
    // and no timer scrolls on. A drag inside the pane doesn't scroll, and the answer tells which
    // of the two it was.
    const auto drag = [&](double x, double y) {
        scg_set_left_col(grid.scg, 0);
        scg_set_top_row(grid.scg, 0);
        GdkEventMotion event = {};
        event.x = x;
        event.y = y;
        const bool inside = qdl_canvas_handle_motion(grid.main, grid.main, &event,
                                                     QDL_SLIDE_HORIZONTAL | QDL_SLIDE_VERTICAL, handler, nullptr);
        qdl_canvas_slide_stop(grid.main);
        return (inside ? "in " : "out ") + reached;
    };
    EXPECT_EQ(drag(70, 20), "in B2");
    // 59 pixels beyond the edge move on by one column, 60 by two. However far the pointer is, a
    // step ends at T, 17 columns after C. Rows may go much faster: 158 pixels below the pane reach
    // row 4361.
    EXPECT_EQ(drag(259, 20), "out D2"); // C is the last whole one
    EXPECT_EQ(drag(260, 20), "out E2");
    EXPECT_EQ(drag(99999, 20), "out T2");
    EXPECT_EQ(drag(70, 100 + 158), "out B4361");
    EXPECT_EQ(drag(70, -50), "out B1");

    // Along a header only one way.
    scg_set_left_col(grid.scg, 5);
    GdkEventMotion event = {};
    event.x = 20;
    event.y = 150;
    qdl_canvas_handle_motion(grid.main, grid.scg->pane[0].row_header.canvas, &event, QDL_SLIDE_VERTICAL, handler,
                             nullptr);
    qdl_canvas_slide_stop(grid.main);
    // The column stays at F, the first one in sight, as only vertical sliding is allowed. 50
    // pixels below the edge give five rows, from 5 to 10, so 6 is the first of the five that fit.
    EXPECT_EQ(reached + " " + grid.first(), "F10 F6");
    scg_set_left_col(grid.scg, 0);

    grid.freeze("A1", "C1"); // a drag passes into the frozen columns
    qdl_canvas_slide_init(grid.main);
    // The frozen columns take 128 pixels, so x 118 is to the left of the main pane but still over
    // B. It counts as inside and nothing scrolls.
    EXPECT_EQ(drag(128 - 10, 20), "in B2");
}
