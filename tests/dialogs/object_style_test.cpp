/*
 * Changes a drawn object through its style dialog and checks what each way of closing leaves
 * behind. A helper in each test opens the dialog and makes one change; the test then presses a
 * button, or takes the object away, and looks at the object and the undo list. The object is put
 * on the sheet before the dialog is opened for it.
 */
#include "charts/style.h"
#include "core/command/command.h"
#include "core/sheet/sheet.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "objects/drawing.h"
#include "support/open_dialog.h"
#include "widgets/unaccepted.h"

// Each change is seen at once. Only OK keeps it, as one step that can be undone.
TEST_F(DialogTest, StyleOfAnObjectIsKeptOrComesBack)
{
    RealWindow window;
    const Ref so(static_cast<SheetObject *>(g_object_new(qdl_so_filled_get_type(), nullptr)));
    sheet_object_set_sheet(so.get(), window.book.sheet());
    // Goes through the object at each call, so the width is right even if the dialog has given the
    // object another style.
    const auto width = [&] { return static_cast<SODrawing *>(so.get())->style->outline.width; };
    const auto change = [&] {
        dialog_so_styled(window.wbcg, so.get(), static_cast<SODrawing *>(so.get())->style.get(), ovg_style_new(),
                         "Shape");
        const OpenDialog dialog(window, "qdl-so-styled-key");
        gtk_spin_button_set_value(GTK_SPIN_BUTTON(dialog["outline_size_spin"]), 3);
        EXPECT_EQ(width(), 3);
        return dialog;
    };
    // A reference, so that its size follows the workbook; a copy would still show the old count
    // after OK.
    const auto &commands = window.book.wb->undo_commands;
    const size_t before = commands.size();

    change().press("cancel_button");
    EXPECT_EQ(width(), 0);
    EXPECT_EQ(commands.size(), before);

    change().press("ok_button");
    EXPECT_EQ(commands.size(), before + 1);
    command_undo(window.wbcg);
    EXPECT_EQ(width(), 0);
    command_redo(window.wbcg);
    EXPECT_EQ(width(), 3);
    // Back to a width of 0, from which the last part can tell whether the change was dropped.
    command_undo(window.wbcg);

    // No button is pressed here, so the dialog is still open with a width of 3 when the object
    // leaves the sheet.
    change();
    sheet_object_clear_sheet(so.get()); // the dialog ends with its object
    EXPECT_EQ(width(), 0);
    EXPECT_FALSE(wbcg_edit_get_guru(window.wbcg));
}

TEST_F(DialogTest, LabelsAreWrittenWhereTheyGetTheirLooks)
{
    RealWindow window;
    const Ref so(static_cast<SheetObject *>(g_object_new(qdl_so_filled_get_type(), "text", "", nullptr)));
    sheet_object_set_sheet(so.get(), window.book.sheet());
    const auto write = [&](const char *button) {
        dialog_so_styled(window.wbcg, so.get(), static_cast<SODrawing *>(so.get())->style.get(), ovg_style_new(),
                         "Label");
        const OpenDialog dialog(window, "qdl-so-styled-key");
        // Merely opening the dialog must not count as a change; the same question is answered with
        // yes once the text is written.
        EXPECT_FALSE(dialog_with_changes(wbcg_toplevel(window.wbcg)));
        gtk_text_buffer_set_text(gtk_text_view_get_buffer(GTK_TEXT_VIEW(dialog["text"])), "Pieces", -1);
        EXPECT_TRUE(dialog_with_changes(wbcg_toplevel(window.wbcg)));
        dialog.press(button);
    };
    const auto text = [&] {
        // Reading a string property yields a new copy, which OwnedText frees after the std::string
        // has been made.
        char *text;
        g_object_get(so.get(), "text", &text, nullptr);
        return std::string(OwnedText(text).get());
    };
    write("cancel_button");
    EXPECT_EQ(text(), "");
    write("ok_button");
    EXPECT_EQ(text(), "Pieces");
    command_undo(window.wbcg);
    EXPECT_EQ(text(), "");
    command_redo(window.wbcg);
    EXPECT_EQ(text(), "Pieces");
}
