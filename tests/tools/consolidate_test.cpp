/*
 * Consolidates ranges of small workbooks through cmd_analysis_tool and compares the cells,
 * formulas and formats that come out. run describes the output, always sums, and returns true when
 * the command is refused, so callers set only sources and label options in QdlConsolidate. Further
 * tests cover undo, redo, filtered rows and refusals, and the last one works the dialog, whose
 * list of sources is edited through the signal of its cell renderer.
 */
#include "core/command/cmd_insert_delete.h"
#include "core/command/command.h"
#include "core/formula/range_text.h"
#include "core/sheet/filter.h"
#include "core/value/cell_name.h"
#include "core/workbook/sheet_list.h"
#include "support/open_dialog.h"
#include "tools/consolidate.h"
#include "tools/tool_table.h"
#include "tools/tools.h"

static std::vector<GlobalRange> ranges(const TestBook &book, const char *text)
{
    return tool_input(global_range_list_parse(book.sheet(), text), book.sheet());
}

static bool run(TestBook &book, const std::shared_ptr<QdlConsolidate> &specs, const char *output,
                bool put_formulas = true)
{
    auto dao = std::make_shared<AnalysisOutput>();
    dao->kind = DAO_RANGE;
    dao_load_from_value(dao.get(), OwnedValue(global_range_parse(book.sheet(), output)).get());
    dao->put_formulas = put_formulas;
    specs->function = "SUM";
    return refused(cmd_analysis_tool(book.wbc, dao, specs, tool_consolidate_engine));
}

// What two columns and more hold, row by row.
static std::string cells(const TestBook &book, const char *range)
{
    std::string all;
    const GlobalRange r = ranges(book, range).front();
    for (int row = r.range.start.row; row <= r.range.end.row; ++row) {
        // An empty cell still leaves its separating blank, so the expected texts show where
        // nothing was written.
        for (int col = r.range.start.col; col <= r.range.end.col; ++col)
            all += (col == r.range.start.col ? "" : " ") + book.value(cell_coord_name(col, row));
        all += "\n";
    }
    return all;
}

TEST(Consolidate, CombinesByPlaceAndByLabels)
{
    // By place, 1 and 10 add up to 11 in H1. By labels, the two rows of a give 2 + 10 = 12, and
    // the 99 without a label is left out. Labels are sorted, with numbers before texts and months
    // in calendar order. In the last case y meets x in both ranges, which gives 3 + 7 = 10.
    const struct {
        const char *book, *sources;
        bool left, top, copy;
        const char *expected; // in H1:J4
        const char *first_formula;
        // clang-format off
    } cases[] = {
        {"1 | 2 |  | 10\n3 | 4 |  | 20\n |  |  | 30", "A1:B2,D1:D3", false, false, false, "11 2 \n23 4 \n30  \n  \n",
         "=sum(Sheet1!$A$1,Sheet1!$D$1)"},
        {"b | 1\na | 2\na | 10\nc | 20\n | 99", "A1:B2,A3:B5", true, false, true, "a 12 \nb 1 \nc 20 \n  \n", "a"},
        {"b | 1\na | 2\na | 10\nc | 20\na | 5", "A1:B2,A3:B5", true, false, false, "17  \n1  \n20  \n  \n",
         "=sum(Sheet1!$B$2,Sheet1!$B$3,Sheet1!$B$5)"},
        {"2 | x | 10\n1 | 2 | 3\n4 | 5 | 6", "A1:C3", false, true, true, "2 10 x\n1 3 2\n4 6 5\n  \n", "2"},
        {"Mar | 1\nFeb | 2\njan | 3\nFeb | 4", "A1:B4", true, false, true, "jan 3 \nFeb 6 \nMar 1 \n  \n", "jan"},
        {"North\n\n | x | y\na | 1 | 2\nb | 3 | 4", "A1:C65536", true, true, true, " x y\na 1 2\nb 3 4\n  \n", ""},
        {" | x | y |  | x\nx | 1 | 2 | y | 7\ny | 3 | 4", "A1:C3,D1:E2", true, true, true, " x y\nx 1 2\ny 10 4\n  \n", ""},
    };
    // clang-format on
    for (const auto &[text, sources, left, top, copy, expected, first_formula] : cases) {
        TestBook book(text);
        const std::string before = snapshot(book.wb);
        auto specs = std::make_shared<QdlConsolidate>();
        specs->src = ranges(book, sources);
        specs->left_labels = left;
        specs->top_labels = top;
        specs->copy_labels = copy;
        ASSERT_FALSE(run(book, specs, "H1")) << text;
        EXPECT_EQ(cells(book, "H1:J4"), expected) << text;
        EXPECT_EQ(book.entered("H1"), first_formula) << text;
        const std::string after = snapshot(book.wb);
        command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before) << text;
        command_redo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), after) << text;
    }
}

TEST(Consolidate, SumsLookLikeWhatTheyAddUp)
{
    for (const bool put_formulas : {true, false}) {
        TestBook book("a | $1.50 | 20:00 | 7\nb | $2.00 | 1:00 | 8\na | $3.00 | 6:00 | 9");
        auto specs = std::make_shared<QdlConsolidate>();
        specs->src = ranges(book, "A1:D3");
        specs->left_labels = true;
        ASSERT_FALSE(run(book, specs, "H1", put_formulas));
        // The rows labelled a are added: $1.50 + $3.00 keeps its currency, and 20:00 + 6:00 must
        // show as 26:00 instead of starting again after 24 hours. This holds for formulas and for
        // plain values.
        EXPECT_EQ(cell_get_rendered_text(book.cell("H1")), "$4.50");
        EXPECT_EQ(cell_get_rendered_text(book.cell("I1")), "26:00");
        EXPECT_EQ(cell_get_rendered_text(book.cell("J1")), "16");
    }
}

TEST(Consolidate, LeavesOutWhatAFilterHides)
{
    TestBook book("Town | Paid | Sum\na | 1 | 10\nb | 0 | 20\na | 0 | 30\nb | 1 | 40");
    const Range table = {{0, 0}, {2, 4}};
    qdl_filter_set_condition(qdl_filter_new(book.sheet(), &table), 1,
                             qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_int(1)), true);
    auto specs = std::make_shared<QdlConsolidate>();
    specs->src = ranges(book, "A2:C5");
    specs->left_labels = specs->copy_labels = true;
    ASSERT_FALSE(run(book, specs, "A10"));
    EXPECT_EQ(cells(book, "A10:C11"), "a 1 10\nb 1 40\n");

    // A filter that was set since doesn't change what a redo brings back.
    qdl_filter_set_condition(book.sheet()->filters.front(), 1, nullptr, true);
    // All rows are visible by now, so adding up afresh would give a 1 40 and b 1 60.
    command_undo(book.wbc);
    command_redo(book.wbc);
    EXPECT_EQ(cells(book, "A10:C11"), "a 1 10\nb 1 40\n");
}

TEST(Consolidate, RefusesBeforeAnythingIsCleared)
{
    TestBook book("1 | 2 | 3\n | 4 | 5\n | 6 | 7");
    const std::string before = snapshot(book.wb);
    auto specs = std::make_shared<QdlConsolidate>();
    specs->src = ranges(book, "B2:C3");
    // The two by two result at A1 would reach B2, the first source cell. is_empty tells this
    // refusal from the next one, where E1:F3 holds nothing at all.
    EXPECT_TRUE(run(book, specs, "A1")); // it would grow over them
    EXPECT_FALSE(specs->is_empty);
    specs->src = ranges(book, "E1:F3");
    specs->left_labels = true;
    EXPECT_TRUE(run(book, specs, "A1"));
    EXPECT_TRUE(specs->is_empty);
    EXPECT_EQ(snapshot(book.wb), before);
}

TEST_F(DialogTest, RangesToConsolidateAreListed)
{
    RealWindow window("1 | 2 | 3 | 4\n5 | 6 | 7 | 8");
    window.drag("A2", "A1");
    window.drag("C1", "C2", GDK_CONTROL_MASK);
    dialog_consolidate(window.wbcg);
    const OpenDialog dialog(window, "consolidate-dialog");
    auto *list = GTK_TREE_VIEW(dialog["source_treeview"]);
    GtkTreeModel *rows = gtk_tree_view_get_model(list);
    // Two ranges are picked, and two blank rows follow them; once the row with index 2 has a text,
    // a further one is added.
    EXPECT_EQ(gtk_tree_model_iter_n_children(rows, nullptr), 4);
    EXPECT_FALSE(dialog.is_sensitive("labels_copy"));

    GList *renderers = gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(gtk_tree_view_get_column(list, 0)));
    const auto edit = [&](const char *row, const char *text) {
        // Emits what GTK sends when a person finishes editing a cell, with the row as a tree path
        // in text form.
        g_signal_emit_by_name(renderers->data, "edited", row, text);
    };
    edit("2", "nonsense");
    EXPECT_EQ(gtk_tree_model_iter_n_children(rows, nullptr), 5);
    dialog.press("apply_button");
    EXPECT_EQ(workbook_sheet_count(window.book.wb), 1);
    edit("2", "D1:D2");
    dialog.press("apply_button");
    // A2, C2 and D2 add up: 5 + 7 + 8 = 20.
    EXPECT_EQ(window.book.value("Data Consolidation (1)!A2"), "20");
    dialog.press("clear");
    EXPECT_FALSE(dialog.is_sensitive("ok_button"));
    edit("0", "A1:B2");
    dialog.choose("labels_col");
    dialog.press("apply_button");
    EXPECT_EQ(window.book.value("Data Consolidation (2)!B2"), "6"); // beside its label
    // The new row moves the data to A2:B3. The third result is still 6, so the dialog's sources
    // have moved along; A1:B2 would now hold a blank row and 1 | 2.
    cmd_insert_rows(window.book.wbc, window.book.sheet(), 0, 1);    // another window may do so
    dialog.press("apply_button");
    EXPECT_EQ(window.book.value("Data Consolidation (3)!B2"), "6");
    // Only the list belongs to the caller, not the renderers in it.
    g_list_free(renderers);
}
