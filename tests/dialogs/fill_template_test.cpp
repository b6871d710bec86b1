/*
 * Fills a template from columns of data and checks the sheets that come out. Each test opens the
 * merge dialog, gives the zone of the template and then pairs of a data range and the field it
 * goes into. Merging adds a copy of the zone for each row of data, and the pairs are read side by
 * side, so the tests turn on which rows count: those of whole columns, of columns that differ in
 * length and of filtered tables. A refused merge leaves the dialog open, and several tests correct
 * the pairs and press again.
 */
#include "core/command/command.h"
#include "core/sheet/filter.h"
#include "core/sheet/sheet.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "support/answer_next.h"
#include "support/open_dialog.h"

// A letter in A1:B2, and a table of two people and three towns beside it.
static const char *const letter = "Dear | you |  | Ann | Rome\nin | town |  | Ben | Oslo\n |  |  |  | Bern";

namespace
{
// An OpenDialog for the merge dialog, with the two fields of a pair at hand. What is typed there
// is no listed pair until the add button is pressed, and the tests need both states.
struct OpenTemplate : OpenDialog {
    explicit OpenTemplate(const RealWindow &window) : OpenDialog(window, "merge-dialog") {}
    // The expression fields are reached by their place in a grid, column before row.
    QdlExprEntry *entry(const char *grid, int column, int row) const
    {
        return QDL_EXPR_ENTRY(gtk_grid_get_child_at(GTK_GRID((*this)[grid]), column, row));
    }
    // This hides the type of OpenDialog, which takes the name of a widget and a text. Called on an
    // OpenTemplate, the two texts are the data and the field.
    void type(const char *data, const char *field) const
    {
        qdl_expr_entry_load_from_text(entry("pair_table", 0, 1), data);
        qdl_expr_entry_load_from_text(entry("pair_table", 1, 1), field);
    }
    void add(const char *data, const char *field) const
    {
        type(data, field);
        press("add_button");
    }
};
} // namespace

TEST_F(DialogTest, ATemplateIsFilledFromEachRowOfData)
{
    RealWindow window(letter);
    dialog_merge(window.wbcg);
    const OpenTemplate dialog(window);
    qdl_expr_entry_load_from_text(dialog.entry("main_table", 1, 0), "A1:B2");
    EXPECT_FALSE(dialog.is_sensitive("merge_button"));
    dialog.add("E1:E2", "B2");
    EXPECT_TRUE(dialog.is_sensitive("merge_button"));
    dialog.add("D:D", "C1"); // as far as the sheet is used; and the field lies outside the zone

    // The new pair stands before the one that was selected, and is selected now.
    const auto *list = GTK_TREE_VIEW(dialog["pairs"]);
    GtkTreeIter first;
    gtk_tree_model_get_iter_first(gtk_tree_view_get_model(const_cast<GtkTreeView *>(list)), &first);
    EXPECT_TRUE(
        gtk_tree_selection_iter_is_selected(gtk_tree_view_get_selection(const_cast<GtkTreeView *>(list)), &first));

    // Nothing is made while a field lies outside A1:B2. The dialog stays, and the change button
    // then overwrites the selected pair, D:D into C1, with D1:D2 into B1.
    dialog.press("merge_button");
    EXPECT_EQ(window.book.wb->sheets.size(), 1u);
    dialog.type("D1:D2", "B1");
    dialog.press("change_button");
    dialog.press("merge_button");
    // Two rows of data give two letters beside the template. Cells without a pair, such as A2 with
    // "in", are copied as they are.
    ASSERT_EQ(window.book.wb->sheets.size(), 3u);
    EXPECT_EQ(window.book.value("Sheet2!B1") + window.book.value("Sheet2!B2"), "AnnRome");
    EXPECT_EQ(window.book.value("Sheet3!B1") + window.book.value("Sheet3!B2"), "BenOslo");
    EXPECT_EQ(window.book.value("Sheet3!A2"), "in");
    EXPECT_FALSE(wbcg_edit_get_guru(window.wbcg));
    // All the letters are one step, so a single undo removes both.
    command_undo(window.wbcg);
    EXPECT_EQ(window.book.wb->sheets.size(), 1u);
}

// Its "Sheet1" isn't that of the template.
TEST_F(DialogTest, ATemplateIsFilledFromAnotherWorkbook)
{
    RealWindow window(letter);
    TestBook list("Eve\nJoe");
    // The file name is what the bracketed part of the reference below is matched with. If only the
    // sheet's name were looked at, the data would come from the letter itself and give "Dear" and
    // "in".
    workbook_set_uri(list.wb, "file:///tmp/list.quadrel");
    dialog_merge(window.wbcg);
    const OpenTemplate dialog(window);
    qdl_expr_entry_load_from_text(dialog.entry("main_table", 1, 0), "A1:B2");
    dialog.add("[list.quadrel]Sheet1!A1:A2", "B1");
    dialog.press("merge_button");
    ASSERT_EQ(window.book.wb->sheets.size(), 3u);
    EXPECT_EQ(window.book.value("Sheet2!B1") + window.book.value("Sheet3!B1"), "EveJoe");
}

TEST_F(DialogTest, FillingATemplateAsksBeforeItTrimsTheData)
{
    RealWindow window(letter);
    dialog_merge(window.wbcg);
    const OpenTemplate dialog(window);
    qdl_expr_entry_load_from_text(dialog.entry("main_table", 1, 0), "A1:B2");
    dialog.add("D1:D2", "B1");
    dialog.add("E1:E3", "B2");
    // The columns have two and three rows. The answer has to be set up before the press, as the
    // question comes up during it. No leaves everything as it was, with the dialog still open; yes
    // cuts the data to two rows, so two sheets are added.
    answer_next(GTK_RESPONSE_NO);
    dialog.press("merge_button");
    EXPECT_EQ(window.book.wb->sheets.size(), 1u);
    answer_next(GTK_RESPONSE_YES);
    dialog.press("merge_button");
    EXPECT_EQ(window.book.wb->sheets.size(), 3u);
}

TEST_F(DialogTest, WholeColumnsOfDataEndWhereTheLastOfThemDoes)
{
    RealWindow window("Dear | you |  | Ann | Rome\nin | town |  | Ben | Oslo\n |  |  |  | Bern\n\nYours, | Eve");
    dialog_merge(window.wbcg);
    const OpenTemplate dialog(window);
    qdl_expr_entry_load_from_text(dialog.entry("main_table", 1, 0), "A1:B5");
    dialog.add("D:D", "B1");
    dialog.add("E:E", "B2");
    dialog.press("merge_button");
    // Column D ends in row 2, column E in row 3 and the letter in row 5. Three rows count, so
    // there are three letters and no question about unequal lengths. The third has no name, and
    // its B1 is empty instead of keeping "you".
    ASSERT_EQ(window.book.wb->sheets.size(), 4u); // and none for the last lines of the letter
    EXPECT_EQ(window.book.value("Sheet4!B1") + window.book.value("Sheet4!B2"), "Bern");
}

// One column is typed as a whole, the other picked from the first row seen to the last but one.
TEST_F(DialogTest, FillingATemplateFromAFilteredTableGoesByTheRowsSeen)
{
    RealWindow window("[Letter]\nname | due\n[Loans]\nWho | Due\nAnn | 1\nBob | 2\nAnn | 3\nCai | 4\nDan | 5");
    const Range table = {{0, 0}, {1, 5}};
    // Rows 2 and 4, the two Anns, are hidden. A2:A6 then shows Bob, Cai and Dan, while B3:B5 shows
    // 2 and 4, so the data is cut to two rows after the question.
    qdl_filter_set_condition(qdl_filter_new(window.book.sheet("Loans"), &table), 0,
                             qdl_filter_condition_new_single(FILTER_OP_NOT_EQUAL, value_new_string("Ann")), true);
    dialog_merge(window.wbcg);
    const OpenTemplate dialog(window);
    qdl_expr_entry_load_from_text(dialog.entry("main_table", 1, 0), "A1:B1");
    dialog.add("Loans!A2:A6", "A1");
    dialog.add("Loans!B3:B5", "B1");
    answer_next(GTK_RESPONSE_YES); // two of three
    dialog.press("merge_button");
    ASSERT_EQ(window.book.wb->sheets.size(), 4u);
    // The new sheets take the first free names, Sheet1 and Sheet2, as the others are called Letter
    // and Loans.
    EXPECT_EQ(window.book.value("Sheet1!A1") + window.book.value("Sheet1!B1"), "Bob2");
    EXPECT_EQ(window.book.value("Sheet2!A1") + window.book.value("Sheet2!B1"), "Cai4");
}

// What each of them owes stands on a sheet of its own, which no filter hides.
TEST_F(DialogTest, FillingATemplateFromTwoSheetsGoesRowByRow)
{
    RealWindow window("[Letter]\nname | due\n[People]\nWho\nAnn\nBob\nCai\n[Dues]\nDue\n1\n2\n3");
    const Range table = {{0, 0}, {0, 3}};
    // Only row 2 of People is hidden. It drops out of Dues as well, so Bob keeps his 2 and Cai his
    // 3; if each column skipped just its own hidden rows, Bob would get the 1 that belongs to Ann.
    qdl_filter_set_condition(qdl_filter_new(window.book.sheet("People"), &table), 0,
                             qdl_filter_condition_new_single(FILTER_OP_NOT_EQUAL, value_new_string("Ann")), true);
    dialog_merge(window.wbcg);
    const OpenTemplate dialog(window);
    qdl_expr_entry_load_from_text(dialog.entry("main_table", 1, 0), "A1:B1");
    dialog.add("People!A2:A4", "A1");
    dialog.add("Dues!A2:A4", "B1");
    dialog.press("merge_button");
    ASSERT_EQ(window.book.wb->sheets.size(), 5u);
    EXPECT_EQ(window.book.value("Sheet1!A1") + window.book.value("Sheet1!B1"), "Bob2");
    EXPECT_EQ(window.book.value("Sheet2!A1") + window.book.value("Sheet2!B1"), "Cai3");
}

TEST_F(DialogTest, ATemplateTakesThePairThatIsTypedLast)
{
    // The first pair fills a field that no listed pair has, so it is added to the towns. The
    // second names B2, which the towns had, and takes their place, so B1 keeps "you". With both
    // fields empty, the listed pair is used alone.
    const struct {
        const char *data, *field, *first_letter;
    } cases[] = {
        {"D1:D2", "B1", "AnnRome"}, // which nobody has added
        {"D1:D2", "B2", "youAnn"},  // in place of the towns
        {"", "", "youRome"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.first_letter);
        RealWindow window(letter);
        dialog_merge(window.wbcg);
        const OpenTemplate dialog(window);
        qdl_expr_entry_load_from_text(dialog.entry("main_table", 1, 0), "A1:B2");
        dialog.add("E1:E2", "B2");
        dialog.add("E1:E2", "A1");
        // The pair added last is the selected one, so this removes the one for A1. "Dear" at the
        // end shows that it didn't come back.
        dialog.press("remove_button"); // that one is gone for good
        dialog.type("D1:D2", "");      // not yet a pair
        // Half a pair stops the merge instead of being passed over, and the dialog stays open for
        // the rest to be typed.
        dialog.press("merge_button");
        ASSERT_EQ(window.book.wb->sheets.size(), 1u);
        dialog.type(c.data, c.field);
        dialog.press("merge_button");
        ASSERT_EQ(window.book.wb->sheets.size(), 3u);
        EXPECT_EQ(window.book.value("Sheet2!B1") + window.book.value("Sheet2!B2"), c.first_letter);
        EXPECT_EQ(window.book.value("Sheet2!A1"), "Dear");
    }
}
