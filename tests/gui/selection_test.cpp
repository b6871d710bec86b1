/*
 * Copies and pastes through the real clipboard of a private display, acting both as the program
 * and as another one that reads from it or puts text there. A Window holds a workbook and clears
 * the clipboard when it goes, so that one test leaves nothing to the next. Pasting text from
 * others is asynchronous: the request returns first and the cells are filled by the main loop, so
 * tests wait for a cell before they look. The cell waited for has to be empty beforehand, or the
 * wait ends at once.
 */
#include "core/command/cmd_paste.h"
#include "core/command/command.h"
#include "core/format/format.h"
#include "core/prefs/prefs.h"
#include "core/sheet/sheet_update.h"
#include "core/style/sheet_style.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/selection.h"
#include "gui/x_selection.h"
#include "support/main_loop.h"
#include "support/private_display.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

namespace
{
// A window on a workbook, and the clipboard as other programs see it.
struct Window {
    explicit Window(const char *text) : book(text)
    {
        use_private_display(); // there is one clipboard
        EXPECT_TRUE(gtk_init_check(nullptr, nullptr));
        wbcg = workbook_control_gui_new(workbook_view_new(book.wb), nullptr);
    }
    // Runs before the members are destroyed, so the book still exists while the clipboard is
    // emptied. With is_kept set, the contents stay, and a test can see what the end of the
    // workbook itself does to them.
    ~Window()
    {
        if (is_kept)
            return;
        gtk_clipboard_clear(clipboard());
        qdl_app_clipboard_clear(true);
    }
    static GtkClipboard *clipboard() { return gtk_clipboard_get(GDK_SELECTION_CLIPBOARD); }
    void select(int col, int row, int to_col, int to_row) { sv_go_to(view(), {{col, row}, {to_col, to_row}}); }
    SheetView *view() { return wb_control_cur_sheet_view(wbcg); }
    // Choose the cell that is filled last or is the only one, since the wait ends as soon as it
    // has a value.
    void wait_for(const char *place)
    {
        run_until([&] { return !book.value(place).empty(); });
    }

    TestBook book;
    WorkbookControlGUI *wbcg;
    bool is_kept = false; // what was copied there
};
} // namespace

TEST(XSelection, OffersCellsAsText)
{
    Window window("1 | =A1+1\nb");
    window.book.type("B2", "two\nlines\tand a tab");
    window.select(0, 0, 1, 1);
    ASSERT_TRUE(sv_selection_copy(window.view(), window.wbcg));
    const OwnedText text(gtk_clipboard_wait_for_text(Window::clipboard()));
    // Among several cells, a tab or line break inside one would look like the start of another, so
    // both become spaces. A single cell has no neighbours to be confused with and keeps them.
    EXPECT_STREQ(text.get(), "1\t2\nb\ttwo lines and a tab"); // a row stays one
    window.select(1, 1, 1, 1);
    ASSERT_TRUE(sv_selection_copy(window.view(), window.wbcg));
    const OwnedText cell(gtk_clipboard_wait_for_text(Window::clipboard()));
    EXPECT_STREQ(cell.get(), "two\nlines\tand a tab");
}

// What another program gets when it asks for one form of the contents. A form that isn't offered
// gives an empty string, not a failure.
static std::string served(const char *target)
{
    const Owned<GtkSelectionData, gtk_selection_data_free> data(
        gtk_clipboard_wait_for_contents(Window::clipboard(), gdk_atom_intern(target, false)));
    int length = 0;
    const guchar *bytes = data ? gtk_selection_data_get_data_with_length(data.get(), &length) : nullptr;
    // Built from pointer and length, as the bytes needn't end with a zero. A failed request has
    // the length -1, which is raised to 0 before the conversion would make it huge.
    return {reinterpret_cast<const char *>(bytes), size_t(std::max(length, 0))};
}

// Clipboard managers read all that they know at any time. Who has pasted the cells says so.
TEST(XSelection, CutEndsWhenTheCellsAreTaken)
{
    Window window("1 | =A1+1");
    window.select(0, 0, 1, 0);
    ASSERT_TRUE(sv_selection_cut(window.view(), window.wbcg));
    // Reading the text, and below it the program's own form, must leave A1 as it is. Only the
    // request for DELETE, by which the receiver confirms that it has the cells, empties them.
    EXPECT_EQ(served("UTF8_STRING"), "1\t2");
    EXPECT_EQ(served("text/html"), "");
    EXPECT_EQ(window.book.value("A1"), "1");
    EXPECT_NE(served("application/x-quadrel").find("A1+1"), std::string::npos);
    EXPECT_EQ(window.book.value("A1"), "1");
    EXPECT_TRUE(qdl_app_clipboard_is_cut());
    // Away from the cut cells, to show that emptying them doesn't take the cursor along.
    window.select(3, 3, 3, 3);
    served("DELETE");
    EXPECT_EQ(window.view()->edit_pos.col, 3); // where somebody may go on typing
    EXPECT_EQ(window.book.value("A1"), "");
    EXPECT_TRUE(qdl_app_clipboard_is_empty());
    command_undo(window.wbcg);
    // Undo brings back the formula of B1 together with A1, on which its result depends.
    EXPECT_EQ(window.book.value("B1"), "2");
}

TEST(XSelection, ACopyOutlivesItsWorkbookAndACutDoesNot)
{
    for (const bool is_cut : {false, true}) {
        // Made outside the inner block, so that it remains to be pasted into when the other
        // workbook is gone.
        Window window("");
        {
            Window other("[Data]\n1 | =Rates!A1+A1\n[Rates]\n1");
            other.select(0, 0, 1, 0);
            ASSERT_TRUE((is_cut ? sv_selection_cut : sv_selection_copy)(other.view(), other.wbcg));
            // Without this the destructor would empty the clipboard itself, and the copy could not
            // be told from the cut.
            other.is_kept = true;
        }
        EXPECT_EQ(qdl_app_clipboard_is_empty(), is_cut);
        EXPECT_EQ(served("UTF8_STRING"), is_cut ? "" : "1\t2");
        // Also for another of our programs, which doesn't know the other sheet either.
        EXPECT_EQ(served("application/x-quadrel").find(">2</Cell>") == std::string::npos, is_cut);
        cmd_paste_to_selection(window.wbcg, window.view(), PASTE_ALL);
        // B1 was 1 + 1 across two sheets. The sheet Rates is gone, so its result 2 is pasted in
        // place of the formula, and with the 1 of A1 this reads "12".
        EXPECT_EQ(window.book.value("A1") + window.book.entered("B1"), is_cut ? "" : "12");
    }
}

TEST(XSelection, PastesTextWhereTheRichFormIsUnknown)
{
    Window window("");
    // The third member of an entry comes back to the callback as is_text, 0 for the rich form and
    // 1 for the plain one. The rich form is offered first, so the plain one must be picked for
    // being understood, not for its place.
    static const GtkTargetEntry targets[] = {{const_cast<char *>("text/html"), 0, 0},
                                             {const_cast<char *>("UTF8_STRING"), 0, 1}};
    gtk_clipboard_set_with_data(
        Window::clipboard(), targets, std::size(targets),
        [](GtkClipboard *, GtkSelectionData *data, guint is_text, gpointer) {
            const std::string text = is_text ? "plain" : "<p>rich</p>";
            gtk_selection_data_set(data, gtk_selection_data_get_target(data), 8,
                                   reinterpret_cast<const guchar *>(text.data()), int(text.size()));
        },
        [](GtkClipboard *, gpointer) {}, nullptr);
    cmd_paste_to_selection(window.wbcg, window.view(), PASTE_ALL);
    window.wait_for("A1");
    EXPECT_EQ(window.book.value("A1"), "plain");
}

TEST(XSelection, PastesTheLatestOfThePreferredSelection)
{
    for (const bool prefers_clipboard : {true, false}) {
        Window window("cell");
        // The preferences are handed out as const and shared by the whole process, so the old
        // value is kept and put back at the end of each pass.
        bool &preference = const_cast<QdlAppPrefs *>(qdl_app_prefs)->cut_and_paste_prefer_clipboard;
        const bool before = std::exchange(preference, prefers_clipboard);
        window.select(0, 0, 0, 0);
        ASSERT_TRUE(sv_selection_copy(window.view(), window.wbcg));
        // Set after the cell was copied, so the text is the newer of the two. With the clipboard
        // preferred, the cell must win all the same.
        gtk_clipboard_set_text(gtk_clipboard_get(GDK_SELECTION_PRIMARY), "text", -1);
        window.select(1, 0, 1, 0);
        cmd_paste_to_selection(window.wbcg, window.view(), PASTE_ALL);
        window.wait_for("B1");
        EXPECT_EQ(window.book.value("B1"), prefers_clipboard ? "cell" : "text");
        preference = before;
    }
}

TEST(XSelection, PastesTextFromOthers)
{
    Window window("");
    gtk_clipboard_set_text(Window::clipboard(), "12\t=3*4\n5", -1);
    cmd_paste_to_selection(window.wbcg, window.view(), PASTE_ALL);
    window.wait_for("A2");
    // "12" from A1 and "5" from A2 joined, not a number. A2 is in the last row of the text, so the
    // first row is there too when the wait ends.
    EXPECT_EQ(window.book.value("A1") + window.book.value("A2"), "125");
    window.select(2, 0, 2, 0);
    gtk_clipboard_set_text(Window::clipboard(), "7", -1);
    cmd_paste_to_selection(window.wbcg, window.view(), PASTE_ALL);
    window.wait_for("C1");
    // Text that looks like a number is entered as one.
    EXPECT_EQ(window.book.cell("C1")->value->type, VALUE_INTEGER);
    gtk_clipboard_set_text(Window::clipboard(), "", 0); // of which nothing comes
    // This paste brings nothing and has no cell to wait for. It must neither empty C1 nor keep the
    // next paste from arriving in D1.
    cmd_paste_to_selection(window.wbcg, window.view(), PASTE_ALL);
    window.select(3, 0, 3, 0);
    gtk_clipboard_set_text(Window::clipboard(), "8", -1);
    cmd_paste_to_selection(window.wbcg, window.view(), PASTE_ALL);
    window.wait_for("D1");
    EXPECT_EQ(window.book.value("C1"), "7");
}

// A postcode keeps its zero also without a neighbour, and who copies a line may have its end with it.
TEST(XSelection, PastesOneCellLikeSeveral)
{
    // The line end is dropped and makes no second row. Quotation marks followed by more text
    // belong to the cell, and the lone one in the third case must not swallow the tab before the
    // 5. A formula is calculated.
    const struct {
        const char *text, *shown;
    } cases[] = {{"01067\n", "01067"},
                 {"\"Ah\", she said", "\"Ah\", she said"},
                 {"\"Ah\" she said\t\"\t5", "\"Ah\" she said"},
                 {"=3*4", "12"},
                 {"10:30 ", "10:30"}};
    for (const auto &c : cases) {
        Window window("");
        gtk_clipboard_set_text(Window::clipboard(), c.text, -1);
        cmd_paste_to_selection(window.wbcg, window.view(), PASTE_ALL);
        window.wait_for("A1");
        // Compares what is shown, because a time such as 10:30 may be stored as a number.
        EXPECT_EQ(cell_get_rendered_text(window.book.cell("A1")), c.shown);
    }
}

TEST(XSelection, PastedTextsTakeTheFormatsOfTheirCells)
{
    for (const char *text : {"007\t1.5", "007\t1.5\n8\t2\n"}) { // a row without a line break, and a table
        Window window("");
        // Formats the first two rows of a column, enough for both texts. Bold is set as well, to
        // see whether pasting leaves the rest of the style alone.
        const auto format = [&](int col, const char *code) {
            QdlStyle *style = mstyle_new();
            mstyle_set_format(style, OwnedFormat(style_format_new_XL(code, false)).get());
            mstyle_set_font_bold(style, true);
            const Range cells = {{col, 0}, {col, 1}};
            sheet_apply_style(window.book.sheet(), &cells, style);
        };
        // The text format keeps the zeros of 007, which would become 7 as a number. In the second
        // column 1.5 has to be a number, or it could not be shown as $1.50.
        format(0, "@");
        format(1, "$0.00");
        gtk_clipboard_set_text(Window::clipboard(), text, -1);
        cmd_paste_to_selection(window.wbcg, window.view(), PASTE_ALL);
        window.wait_for("B1");
        EXPECT_EQ(window.book.value("A1"), "007");
        EXPECT_EQ(cell_get_rendered_text(window.book.cell("B1")), "$1.50");
        EXPECT_TRUE(mstyle_get_font_bold(sheet_style_get(window.book.sheet(), 1, 0)));
    }
}
