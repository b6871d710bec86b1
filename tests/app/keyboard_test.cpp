// Where the keyboard goes after something was done in the bars of a window.

#include "app_window.h"
#include "core/file/open_save.h"
#include "core/io/cmd_context.h"
#include "core/sheet/colrow_store.h"
#include "core/style/style.h"
#include "core/workbook/workbook.h"
#include "support/hands.h"
#include "support/scratch_folder.h"

static GtkWidget *entry_of(OvActionComboText *action)
{
    GtkWidget *entry = nullptr;
    combo_action_foreach<OvComboText>(action, [&](OvComboText *combo) { entry = combo->entry; });
    return entry;
}

TEST(Keyboard, JumpingStoresWhatWasTyped)
{
    AppWindow window;
    window.type("12");
    gtk_widget_grab_focus(window.wbcg->selection_descriptor);
    window.type("B5\n34\n");
    EXPECT_EQ(window.book.value("A1") + "|" + window.book.value("B5"), "12|34");
}

TEST(Keyboard, ReturnsToTheSheetWhenAFieldIsGivenUp)
{
    AppWindow window;
    const GtkWidget *fields[] = {window.wbcg->selection_descriptor, entry_of(window.wbc()->combos->font_size.get()),
                                 entry_of(window.wbc()->combos->zoom.get())};
    for (const GtkWidget *field : fields) {
        auto *entry = GTK_ENTRY(const_cast<GtkWidget *>(field));
        const std::string before = gtk_entry_get_text(entry);
        gtk_widget_grab_focus(GTK_WIDGET(entry));
        window.type("33");
        window.key(GDK_KEY_Escape);
        EXPECT_EQ(gtk_entry_get_text(entry), before);
        window.type("f6");
        window.key(GDK_KEY_Return);
        window.key(GDK_KEY_Up);
        EXPECT_EQ(window.book.value("A1"), "f6");
        EXPECT_EQ(mstyle_get_font_size(window.style()), 10);
    }
}

TEST(Keyboard, ReturnsToTheEditLineAndItsMarkedLetters)
{
    Hands hands; // on a display of its own, where no other test marks a text
    AppWindow window("abcdef");
    GtkEditable *line = GTK_EDITABLE(wbcg_get_entry(window.wbcg));
    window.key(GDK_KEY_F2);
    gtk_editable_select_region(line, 4, 6);
    GtkWidget *size = entry_of(window.wbc()->combos->font_size.get());
    gtk_widget_grab_focus(size); // marks its own text, and there is one marked text on a display
    window.type("20\n");
    EXPECT_EQ(gtk_window_get_focus(wbcg_toplevel(window.wbcg)), GTK_WIDGET(line));
    int start = 0, end = 0;
    gtk_editable_get_selection_bounds(line, &start, &end);
    EXPECT_EQ(std::pair(start, end), std::pair(4, 6));
    const Owned<PangoAttrIterator, pango_attr_iterator_destroy> run(
        pango_attr_list_get_iterator(wbcg_edit_get_markup(window.wbcg, false)));
    while (!pango_attr_iterator_get(run.get(), PANGO_ATTR_SIZE) && pango_attr_iterator_next(run.get()))
        ;
    pango_attr_iterator_range(run.get(), &start, &end);
    EXPECT_EQ(std::pair(start, end), std::pair(4, 6));
}

TEST(Keyboard, SavingStoresWhatIsBeingTyped)
{
    const ScratchFolder folder;
    AppWindow window;
    const std::string uri = "file://" + folder / "a.quadrel";
    ASSERT_TRUE(
        wb_view_save_as(window.wbcg->wb_view, qdl_file_saver_get_default(), uri.c_str(), QDL_CMD_CONTEXT(window.wbcg)));
    window.type("12");
    window.choose("FileSave");
    EXPECT_EQ(window.book.value("A1"), "12");
    EXPECT_FALSE(workbook_is_dirty(window.book.wb));
}

TEST(Keyboard, ReturnsToTheSheetAsSoonAsADialogIsAnswered)
{
    static constexpr struct {
        const char *dialog, *typed;
    } cases[] = {{"ColumnSize", "80\n25\n"}, {"FormatCells", "\n12345\n"}};
    Hands hands;
    AppWindow window;
    for (const auto &[dialog, typed] : cases) {
        window.choose(dialog);
        ASSERT_TRUE(hands.wait_for([&] { return !gtk_window_is_active(wbcg_toplevel(window.wbcg)); })) << dialog;
        hands.type_ahead(typed);
    }
    EXPECT_EQ(window.book.value("A1") + "|" + window.book.value("A2"), "25|12345");
    EXPECT_NEAR(sheet_col_get_distance_pts(window.book.sheet(), 0, 1), 80, 0.5); // whole pixels
}
