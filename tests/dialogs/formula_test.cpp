/*
 * Checks how calls become formula text, first on the bare call tree and the help text, then
 * through the real dialog on a real window. The window tests fill a sheet, open the dialog on a
 * cell, act on its widgets and compare the edit line or the cell's content. Opening the dialog on
 * a formula puts the window into editing, so these tests end with OK, a finished entry or a
 * rejected edit. Arguments in the dialog's list are addressed by tree paths: "0:1" is the second
 * argument of the call in the top row.
 */
#include "core/command/cmd_insert_delete.h"
#include "core/formula/parser.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/sheet.h"
#include "dialogs/call_tree.h"
#include "dialogs/dialogs.h"
#include "dialogs/function_selector.h"
#include "gui/keyboard.h"
#include "support/answer_next.h"
#include "support/comma_locale.h"
#include "support/open_dialog.h"

TEST(CallTree, WritesTheCallAndMarksWhatWasEdited)
{
    TestBook book;
    CallNode call;
    call_node_set_function(&call, qdl_func_lookup("sum", nullptr));
    EXPECT_EQ(call_text(&call, nullptr).text, "sum()");
    EXPECT_EQ(call.args.size(), 2u);
    // Filling the last argument adds an empty one behind it, which makes three. The text leaves
    // out empty arguments at the end but keeps the comma for one in front, hence "sum(,B2)".
    call_node_set_text(call.args[1].get(), "B2"); // the empty one before it stays, and another one comes
    EXPECT_EQ(call_text(&call, nullptr).text, "sum(,B2)");
    ASSERT_EQ(call.args.size(), 3u);
    EXPECT_EQ(call.args[2]->name, call.args[1]->name);
    call_node_set_function(call.args[0].get(), qdl_func_lookup("product", nullptr));
    CallNode *inner = call.args[0]->args[0].get();
    call_node_set_text(inner, "A1");
    // The second parameter names the node whose place in the text is wanted. Here "A1" follows the
    // twelve characters of "sum(product(", so start is 12 and length 2.
    const CallText text = call_text(&call, inner);
    EXPECT_EQ(text.text, "sum(product(A1),B2)");
    EXPECT_EQ(text.text.substr(size_t(text.start), size_t(text.length)), "A1");
}

TEST(FunctionHelp, SetsOffArgumentsAndNotes)
{
    const FunctionHelp help = function_help("f(value)", "see @value, # x\n* Note");
    std::string found;
    // Spans are offsets into the finished text, not into the two strings passed in. The argument's
    // span reads "value,": the @ is outside it, the comma inside.
    for (const auto &[style, start, end] : help.spans)
        found += std::to_string(style) + ":" + help.text.substr(size_t(start), size_t(end - start)) + "|";
    EXPECT_EQ(found, "0:f(value)|1:value,|2:*|3:* Note|");

    // Stays in force until the end of the test. The separators in the syntax line turn into
    // semicolons, while the comma in the description is prose and stays.
    const CommaLocale locale;
    EXPECT_EQ(function_help("rank(x,ref[,order])", "a, b").text, "rank(x;ref[;order])\n\na, b");
}

TEST_F(DialogTest, TheGuruEditsTheFirstCallOfAFormula)
{
    RealWindow window("2 | 3 | =1+sum(A1,B1)*2");
    window.click("C1");
    // Without a function, the dialog takes the call from the cell's own formula. The "1+" before
    // the call and the "*2" behind it have to survive until OK.
    dialog_formula_guru(window.wbcg, nullptr);
    const OpenDialog dialog(window, "formula-guru-dialog");
    EXPECT_EQ(window.edit_line(), "=1+sum(A1,B1)*2");
    // The full view comes last, so the action area is visible again before OK is pressed.
    for (const bool compact : {true, false}) {
        dialog.choose("zoom", compact);
        EXPECT_EQ(gtk_widget_get_visible(dialog["dialog-action_area2"]), !compact);
    }
    dialog.press("ok_button");
    EXPECT_EQ(window.book.entered("C1"), "=1+sum(A1,B1)*2");
    EXPECT_FALSE(wbcg_is_editing(window.wbcg));
}

TEST_F(DialogTest, TheGuruLeavesAnArrayFormulaWhatItIs)
{
    RealWindow window("2 | 3");
    window.click("C1");
    window.type("=sum(A1:B1*A1:B1)");
    // Control, Shift and Return enter the formula as an array formula: 2*2 + 3*3 = 13.
    window.key(GDK_KEY_Return, GDK_CONTROL_MASK | GDK_SHIFT_MASK);
    // The first pass presses OK with nothing changed and must keep 13. The second puts another
    // formula into the edit line while the dialog is open, and gets (2+1) + (3+1) = 7, still
    // reckoned over the array.
    for (const char *argument : {"", "A1:B1+1"}) {
        dialog_formula_guru(window.wbcg, nullptr);
        const OpenDialog dialog(window, "formula-guru-dialog");
        if (*argument)
            gtk_entry_set_text(wbcg_get_entry(window.wbcg), "=sum(A1:B1+1)");
        dialog.press("ok_button");
        EXPECT_EQ(window.book.value("C1"), *argument ? "7" : "13");
    }
}

TEST_F(DialogTest, TheGuruGoesBackToTheArgumentWithTheFault)
{
    RealWindow window("2 | 3 | =sum(A1,B1)");
    window.click("C1");
    dialog_formula_guru(window.wbcg, nullptr);
    const OpenDialog dialog(window, "formula-guru-dialog");
    auto *list = GTK_TREE_VIEW(gtk_bin_get_child(GTK_BIN(dialog["scrolled"])));
    // Stands in for a person typing into a cell of the list: the renderer's "edited" signal
    // carries the row's path and the new text. Freeing the list of cells leaves the renderers
    // alone, as they belong to the column.
    const auto type = [&](const char *row, const char *text) {
        GtkCellRenderer *renderer = nullptr;
        const Owned<GList, g_list_free> cells(
            gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(gtk_tree_view_get_column(list, 2))));
        renderer = GTK_CELL_RENDERER(cells->data);
        g_signal_emit_by_name(renderer, "edited", row, text);
    };
    type("0:0", "A1+*2");
    type("0:1", "B1");
    // The answer has to be arranged before OK is pressed, because the question comes up while the
    // press is still being handled.
    answer_next(GTK_RESPONSE_YES); // re-edit
    dialog.press("ok_button");
    window.settle();
    GtkTreePath *cursor = nullptr;
    gtk_tree_view_get_cursor(list, &cursor, nullptr);
    // The string is a copy of its own, so the path can be freed before the comparison.
    const OwnedText row(gtk_tree_path_to_string(cursor));
    gtk_tree_path_free(cursor);
    EXPECT_STREQ(row.get(), "0:0");
    wbcg_edit_finish(window.wbcg, WBC_EDIT_REJECT);
}

TEST_F(DialogTest, TheGuruTakesANumberWithThousandsForOneArgument)
{
    // In en_GB the comma that groups thousands is also the one that separates arguments. Taken as
    // a separator it would split the number in two; taken as one number it gives 1250.5 + 10 =
    // 1260.5. The de_DE text means the same amount with the two signs exchanged.
    for (const auto &[country, typed] : {std::pair("en_GB", "1,250.50"), {"de_DE", "1.250,50"}}) {
        const SessionIn session(country);
        RealWindow window;
        dialog_formula_guru(window.wbcg, qdl_func_lookup("sum", nullptr));
        const OpenDialog dialog(window, "formula-guru-dialog");
        auto *list = GTK_TREE_VIEW(gtk_bin_get_child(GTK_BIN(dialog["scrolled"])));
        const Owned<GList, g_list_free> cells(
            gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(gtk_tree_view_get_column(list, 2))));
        g_signal_emit_by_name(cells->data, "edited", "0:0", typed);
        g_signal_emit_by_name(cells->data, "edited", "0:1", "10");
        dialog.press("ok_button");
        EXPECT_EQ(value_get_as_float(window.book.cell("A1")->value), 1260.5) << country;
    }
}

TEST_F(DialogTest, AnotherFunctionTakesOverTheArguments)
{
    // The quoted text holds the same characters as the call and stands before it, so a plain
    // search for "sum(A1,B1)" would hit the wrong place.
    RealWindow window("2 | 3 | =\"sum(A1,B1) is \"&sum(A1,B1)");
    window.click("C1");
    dialog_formula_guru(window.wbcg, nullptr);
    const OpenDialog dialog(window, "formula-guru-dialog");
    (void)cmd_insert_rows(window.book.wbc, window.book.sheet(), 0, 1);     // in another window
    dialog.press("select_func");                                           // for the top row
    dialog_formula_guru(window.wbcg, qdl_func_lookup("product", nullptr)); // as the list of functions does
    // The inserted row has moved the references from row 1 to row 2, and the new function has
    // taken them over. The quoted text still says A1,B1.
    EXPECT_EQ(window.edit_line(), "=\"sum(A1,B1) is \"&product(A2,B2)");
    dialog.press("ok_button");
}

TEST_F(DialogTest, AFunctionIntoWhichNothingWasTypedLeavesTheCellAsItIs)
{
    RealWindow window("Ann");
    const QdlFunc *sum = qdl_func_lookup("sum", nullptr);
    // The cast gives both elements one type; a bare nullptr beside sum would leave the list
    // without a type to deduce.
    for (const QdlFunc *function : {static_cast<const QdlFunc *>(nullptr), sum}) {
        dialog_formula_guru(window.wbcg, function);
        window.settle();
        EXPECT_TRUE(wbcg_finish_typing(window.wbcg)); // as the window's cross does
        EXPECT_EQ(window.book.entered("A1"), "Ann");
        EXPECT_FALSE(wbcg_edit_get_guru(window.wbcg));
    }
    dialog_formula_guru(window.wbcg, sum);
    // Pending events have to run first, so that the focus is in the argument's entry when it is
    // asked for.
    window.settle();
    GtkWidget *field = gtk_window_get_focus(GTK_WINDOW(OpenDialog(window, "formula-guru-dialog").dialog));
    ASSERT_TRUE(GTK_IS_ENTRY(field));
    gtk_entry_set_text(GTK_ENTRY(field), "4");
    // Activating the entry hands its text to the call. With an argument filled in, finishing now
    // replaces "Ann", which the empty calls above did not.
    g_signal_emit_by_name(field, "activate");
    EXPECT_TRUE(wbcg_finish_typing(window.wbcg));
    EXPECT_EQ(window.book.entered("A1"), "=sum(4)");
}

TEST_F(DialogTest, AFunctionIsFoundByTheBeginningOfItsName)
{
    RealWindow window("2 | 3");
    window.click("C1");
    dialog_formula_guru(window.wbcg, nullptr);
    const OpenDialog selector(window, "function-selector-dialog");
    selector.type("name", "no such");
    EXPECT_FALSE(gtk_widget_is_sensitive(selector["ok_button"]));
    // The capital letter doesn't matter: "Prod" is enough to find product, and OK can be pressed
    // again.
    selector.type("name", "Prod");
    selector.press("ok_button");
    EXPECT_EQ(window.edit_line(), "=product()");
    wbcg_edit_finish(window.wbcg, WBC_EDIT_REJECT);
}

TEST_F(DialogTest, AFunctionIsChosenForAnEmptyCell)
{
    RealWindow window("2 | 3");
    window.click("C1");
    dialog_formula_guru(window.wbcg, nullptr);
    const OpenDialog selector(window, "function-selector-dialog");
    gtk_widget_destroy(selector.dialog); // nothing chosen: both are gone
    EXPECT_FALSE(wbcg_edit_get_guru(window.wbcg));
    EXPECT_FALSE(wbcg_is_editing(window.wbcg));
    // With the function named there is nothing to select, and the call is in the edit line at
    // once.
    dialog_formula_guru(window.wbcg, qdl_func_lookup("sum", nullptr));
    EXPECT_EQ(window.edit_line(), "=sum()");
    wbcg_edit_finish(window.wbcg, WBC_EDIT_REJECT);
}
