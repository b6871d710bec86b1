/*
 * Covers page setup from the arithmetic of margins and the page picture up to the dialog that
 * writes print settings into sheets. The dialog tests open it on a sheet, set widgets by their
 * ids, press a button and read the sheet's print_info and the undo list. Several open it again,
 * because what a fresh dialog shows and applies depends on what was accepted before. Printing has
 * to be set up around these tests, which the fixture does.
 */
#include "core/command/command.h"
#include "core/sheet/sheet.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "dialogs/header_footer_choice.h"
#include "dialogs/page_margins.h"
#include "print/printer_config.h"
#include "support/open_dialog.h"

namespace
{
// The base is built before print_init runs and is still there during print_shutdown, so printing
// lives within the dialog fixture's lifetime.
struct PageSetup : DialogTest {
    PageSetup() { print_init(); }
    ~PageSetup() override { print_shutdown(); }
};
} // namespace

TEST(PageMargins, StayOnThePaperAndKeepTheCellsInPlace)
{
    PageMargins page = {595, 842, {36, 36, 30, 30, 20, 10}};
    // The other side's margin limits this one: 595 - 36 = 559.
    EXPECT_EQ(page_margin_most(page, LINE_LEFT), 559);
    // The distance of the cells is counted from the header's line, not from the paper's edge. The
    // height loses the header's 30, the 30 at the foot and the 10 above that: 842 - 70 = 772.
    EXPECT_EQ(page_margin_most(page, LINE_CELLS_TOP), 772);
    // The cells begin at 30 + 20 = 50. With the header at 40, a distance of 10 keeps them there;
    // with the header at 60 they can't stay, and the distance stops at 0 instead of becoming -10.
    page_margin_set(&page, LINE_HEADER, 40);
    EXPECT_EQ(page.distances[LINE_CELLS_TOP], 10);
    page_margin_set(&page, LINE_HEADER, 60);
    EXPECT_EQ(page.distances[LINE_CELLS_TOP], 0);
    page.distances[LINE_LEFT] = 600;
    EXPECT_EQ(page_margin_most(page, LINE_LEFT), 600); // too much as it is, and no more
}

TEST(PageMargins, ThePictureHasThePageInItsMiddle)
{
    const struct {
        double width, height, x1, y1, x2, y2;
    } cases[] = {{612, 792, 27, 10, 142.91, 160}, {841.89, 595.28, 10, 31, 160, 137.06}};
    // The longer side fills 10 to 160 and the other is scaled with it. For 612 by 792 the width is
    // 612 * 150 / 792 = 115.91. Centred on 85 it would start at 27.05; the start is cut to the
    // whole number 27, and the end is 27 + 115.91 = 142.91. In the second case 31.97 becomes 31 in
    // the same way.
    for (const auto &c : cases) {
        const PagePicture picture = page_picture({c.width, c.height, {}});
        EXPECT_EQ(picture.x1, c.x1);
        EXPECT_EQ(picture.y1, c.y1);
        EXPECT_NEAR(picture.x2, c.x2, 0.01);
        EXPECT_NEAR(picture.y2, c.y2, 0.01);
    }
}

TEST_F(PageSetup, OffersHeadersAsTheyWillRead)
{
    const TestBook book("1");
    HFRenderInfo sample = hf_render_info_new();
    sample.page = sample.pages = 1;
    std::string titles;
    for (const PrintHF &known : hf_formats())
        titles += header_footer_title(known, sample) + "|";
    // Rendered from the same sample as the titles, so the expected text holds on whatever day and
    // in whatever date format the test runs.
    const std::string date = hf_format_render("&[DATE]", &sample);
    // The leading bar belongs to the first format, which is empty and has an empty title.
    EXPECT_EQ(titles, "|Page 1|Page 1 of 1|Sheet|Page 1, Sheet|Page 1, Sheet, " + date + "|" + date +
                          "|Sheet, Page 1 of 1, " + date + "|");
}

TEST_F(PageSetup, ChangesTheChosenSheetsWithOneCommand)
{
    RealWindow window("[One]\n1\n[Two]\n2");
    Sheet *one = window.book.wb->sheets[0], *two = window.book.wb->sheets[1];
    const auto open = [&] {
        dialog_printer_setup(window.wbcg, one);
        return OpenDialog(window, "printer-setup-dialog");
    };
    // The header lies further down than the top margin, which leaves no room between them. The
    // dialog shows 0 for it, and accepting makes the top margin 30 + 0 = 30.
    one->print_info->margins.top.points = 20;
    one->print_info->margins.header = 30;
    {
        const OpenDialog dialog = open();
        EXPECT_EQ(gtk_spin_button_get_value(GTK_SPIN_BUTTON(dialog["spin-header"])), 0);
        gtk_combo_box_set_active(GTK_COMBO_BOX(dialog["paper-orientation"]), 1);
        // Counted from 0, so this is the third known format, "Page 1 of 1" in the sample.
        gtk_combo_box_set_active(GTK_COMBO_BOX(dialog["option-menu-header"]), 2);
        dialog.choose("scale-size-fit-radio");
        dialog.choose("apply-to-selected");
        GtkWidget *rows = gtk_grid_get_child_at(GTK_GRID(dialog["repeat-table"]), 1, 1);
        GtkWidget *cols = gtk_grid_get_child_at(GTK_GRID(dialog["repeat-table"]), 1, 2);
        // Not a range, so OK is refused: no command is made and the same dialog stays open for a
        // second try.
        qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(rows), "nothing");
        dialog.press("ok");
        EXPECT_TRUE(window.book.wb->undo_commands.empty());
        // Rows are counted from 0 in the sheet, so "1:2" ends at row 1. The single cell B3 below
        // is widened to the whole of column B, which is column 1.
        qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(rows), "1:2");
        qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(cols), "B3");
        dialog.press("ok");
    }
    const PrintInformation &pi = *one->print_info;
    EXPECT_EQ(pi.margins.top.points, 30);
    EXPECT_EQ(pi.orientation, PRINT_LANDSCAPE);
    EXPECT_EQ(pi.header.middle_format, "Page &[PAGE] of &[PAGES]");
    EXPECT_EQ(pi.scaling.type, PRINT_SCALE_FIT_PAGES);
    EXPECT_TRUE(pi.repeat_top.use && pi.repeat_top.range.end.row == 1);
    EXPECT_TRUE(pi.repeat_left.use && range_is_full(&pi.repeat_left.range, false) &&
                pi.repeat_left.range.start.col == 1);
    EXPECT_EQ(two->print_info->orientation, PRINT_PORTRAIT);
    EXPECT_EQ(window.book.wb->undo_commands.size(), 1u);
    open().press("ok"); // who only looked has changed nothing
    EXPECT_EQ(window.book.wb->undo_commands.size(), 1u);
    {
        const OpenDialog dialog = open();
        // No setting is touched, but the choice of sheets is, and that alone carries sheet one's
        // settings over to sheet two.
        dialog.choose("apply-to-all"); // in place of the one
        dialog.press("ok");
    }
    EXPECT_EQ(two->print_info->orientation, PRINT_LANDSCAPE);
    command_undo(window.wbcg);
    // Undoing the step for both sheets leaves the first command, and another look without a change
    // adds none.
    open().press("ok");
    EXPECT_EQ(window.book.wb->undo_commands.size(), 1u);

    {
        const OpenDialog dialog = open();
        EXPECT_EQ(gtk_combo_box_get_active(GTK_COMBO_BOX(dialog["paper-orientation"])), 1);
        // No choice of sheets is made this time, yet the row reaches sheet two as well. Its
        // orientation stays, because just what was changed in this dialog is carried over.
        qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(gtk_grid_get_child_at(GTK_GRID(dialog["repeat-table"]), 1, 1)),
                                      "2");
        dialog.press("ok");
    }
    EXPECT_EQ(two->print_info->orientation, PRINT_PORTRAIT); // nobody changed it this time
    EXPECT_TRUE(two->print_info->repeat_top.use && two->print_info->repeat_top.range.start.row == 1);
    // The first undo takes back the repeated row, the second the command that turned sheet one to
    // landscape.
    command_undo(window.wbcg);
    command_undo(window.wbcg);
    EXPECT_EQ(one->print_info->orientation, PRINT_PORTRAIT);
    EXPECT_EQ(two->print_info->orientation, PRINT_PORTRAIT);
}

TEST_F(PageSetup, OneMarginIsChangedWithoutTheOthers)
{
    RealWindow window("1");
    const auto open = [&] {
        dialog_printer_setup(window.wbcg, window.book.sheet());
        return OpenDialog(window, "printer-setup-dialog");
    };
    const auto margin = [](const OpenDialog &dialog, const char *id) { return GTK_SPIN_BUTTON(dialog[id]); };
    double left, top;
    {
        const OpenDialog dialog = open();
        left = gtk_spin_button_get_value(margin(dialog, "margin-left"));
        top = gtk_spin_button_get_value(margin(dialog, "margin-top"));
        gtk_spin_button_set_value(margin(dialog, "margin-right"), 2);
        dialog.press("ok");
    }
    const OpenDialog dialog = open();
    // Makes sure that the comparisons below aren't between zeros.
    EXPECT_GT(left, 0);
    // Compared exactly: a margin that nobody touched must not drift when it is stored and shown
    // again.
    EXPECT_EQ(gtk_spin_button_get_value(margin(dialog, "margin-left")), left);
    EXPECT_EQ(gtk_spin_button_get_value(margin(dialog, "margin-top")), top);
    EXPECT_EQ(gtk_spin_button_get_value(margin(dialog, "margin-right")), 2);
}

TEST_F(PageSetup, PeopleWriteHeadersOfTheirOwn)
{
    RealWindow window("1");
    dialog_printer_setup(window.wbcg, wbcg_cur_sheet(window.wbcg));
    const OpenDialog dialog(window, "printer-setup-dialog");
    GtkComboBox *menu = GTK_COMBO_BOX(dialog["option-menu-header"]);
    // The entry for writing one's own header comes right after the known formats, so its index
    // equals their number.
    const int before = gtk_combo_box_get_active(menu), customize = int(hf_formats().size());
    // The editor is a window of its own and is found by its parent, the page setup dialog. The
    // answer is null once it has closed.
    const auto editor = [&]() -> GtkWidget * {
        const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
        for (const GList *link = windows.get(); link; link = link->next)
            if (gtk_window_get_transient_for(GTK_WINDOW(link->data)) == GTK_WINDOW(dialog.dialog))
                return GTK_WIDGET(link->data);
        return nullptr;
    };
    const auto press = [&](const char *id) { gtk_button_clicked(GTK_BUTTON(widget_by_id(editor(), id))); };

    gtk_combo_box_set_active(menu, customize);
    press("cancel_button");
    EXPECT_FALSE(editor());
    EXPECT_EQ(gtk_combo_box_get_active(menu), before);

    gtk_combo_box_set_active(menu, customize);
    gtk_entry_set_text(GTK_ENTRY(widget_by_id(editor(), "left-format")), "Draft");
    press("ok_button");
    EXPECT_EQ(hf_formats().back().left_format, "Draft");
    // The new format is appended and takes the index that the entry for writing one's own had;
    // that entry moves on by one, hence customize + 1 below.
    EXPECT_EQ(gtk_combo_box_get_active(menu), customize);
    gtk_combo_box_set_active(menu, customize + 1); // and who accepts the page means what is being written, too
    gtk_entry_set_text(GTK_ENTRY(widget_by_id(editor(), "left-format")), "Final");
    dialog.press("ok");
    EXPECT_EQ(wbcg_cur_sheet(window.wbcg)->print_info->header.left_format, "Final");
}

TEST_F(PageSetup, ThePreviewLeavesTheSheetAsItWas)
{
    RealWindow window("1");
    const Sheet *sheet = wbcg_cur_sheet(window.wbcg);
    dialog_printer_setup(window.wbcg, wbcg_cur_sheet(window.wbcg));
    const OpenDialog dialog(window, "printer-setup-dialog");
    gtk_combo_box_set_active(GTK_COMBO_BOX(dialog["paper-orientation"]), 1);
    PrintOrientation previewed = PRINT_PORTRAIT;
    // Looks for the preview among the open windows. True keeps the timer going until the preview
    // is there; false ends it after the orientation has been noted and the window closed.
    auto close = [&] {
        const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
        for (const GList *link = windows.get(); link; link = link->next)
            if (!g_strcmp0(gtk_window_get_title(GTK_WINDOW(link->data)), "Print Preview")) {
                previewed = sheet->print_info->orientation;
                gtk_widget_destroy(GTK_WIDGET(link->data));
                return false;
            }
        return true;
    };
    // Has to run before the press, since the preview is looked for and closed while the press is
    // still being handled. A lambda without captures can serve as a C callback, so close travels
    // as the data pointer; it is declared first and thus outlives the timer.
    const Timer closing(
        20, [](gpointer data) -> gboolean { return (*static_cast<decltype(close) *>(data))(); }, &close);
    dialog.press("preview");
    EXPECT_EQ(previewed, PRINT_LANDSCAPE);
    // The sheet had the dialog's orientation while the preview was open and has its own again now,
    // without a command for undo.
    EXPECT_EQ(sheet->print_info->orientation, PRINT_PORTRAIT);
    EXPECT_TRUE(window.book.wb->undo_commands.empty());
    gtk_widget_destroy(dialog.dialog);
}
