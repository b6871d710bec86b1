// A job from an empty window to a file that opens again as it was, with keys, menus and the mouse alone.

#include "app/app_window.h"
#include "core/file/open_save.h"
#include "core/io/io_context.h"
#include "core/workbook/workbook.h"
#include "support/scratch_folder.h"

TEST(Work, ABudgetIsTypedFormattedFilledSortedSavedAndOpened)
{
    const ScratchFolder folder;
    const std::string uri = "file://" + (folder / "budget.quadrel");
    AppWindow window;
    window.type("Item\nRent\nFood\nBus\nSum\n");
    window.click("B1");
    window.type("Jan\n700\n310.5\n42\n");
    window.choose("AutoSum");
    window.drag("B2", "B4"); // the range of the sum
    window.key(GDK_KEY_Return);
    EXPECT_EQ(window.book.value("B5"), "1052.5");

    window.drag("B1", "C5");
    window.choose("EditFillAutofill");
    EXPECT_EQ(window.book.entered("C5"), "=sum(C2:C4)");
    window.drag("A1", "C1");
    window.key(GDK_KEY_b, GDK_CONTROL_MASK);
    window.drag("A2", "C4");
    window.choose("SortAscending");
    EXPECT_EQ(window.book.value("A2") + window.book.value("B2"), "Bus42");
    window.key(GDK_KEY_z, GDK_CONTROL_MASK);
    window.settle();
    EXPECT_EQ(window.book.value("A2") + window.book.value("B2"), "Rent700");
    window.key(GDK_KEY_y, GDK_CONTROL_MASK);
    window.settle();

    ASSERT_TRUE(wb_view_save_as(wb_control_view(window.wbcg), qdl_file_saver_get_default(), uri.c_str(),
                                QDL_CMD_CONTEXT(window.wbcg)));
    window.click("B2");
    window.type("45\n");
    window.key(GDK_KEY_s, GDK_CONTROL_MASK);
    window.settle();
    EXPECT_FALSE(workbook_is_dirty(window.book.wb));

    const Ref context(quadrel_io_context_new(QDL_CMD_CONTEXT(window.wbcg)));
    const WorkbookView *opened = wb_view_new_from_uri(uri.c_str(), nullptr, context.get(), nullptr);
    ASSERT_TRUE(opened);
    EXPECT_EQ(snapshot(opened->wb), snapshot(window.book.wb));
    workbook_unref(opened->wb);
}

TEST(Work, KeysInAFieldAreAboutItsText)
{
    AppWindow window;
    window.type("1\n2\n");
    gtk_widget_grab_focus(window.wbcg->selection_descriptor);
    gtk_editable_select_region(GTK_EDITABLE(window.wbcg->selection_descriptor), 0, 0);
    window.key(GDK_KEY_a, GDK_CONTROL_MASK);
    window.type("B7\n");
    EXPECT_EQ(window.selection(), "$B$7");
    EXPECT_EQ(window.book.value("A1"), "1");
}
