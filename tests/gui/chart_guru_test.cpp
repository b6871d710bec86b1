// The chart guru over a window: the selection fills the chart, and its fields read cells.

#include "gui/chart_guru.h"

#include "charts/chart.h"
#include "charts/series.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_sheet.h"
#include "core/command/command.h"
#include "core/workbook/workbook.h"
#include "gui/cell_editing.h"
#include "gui/closing.h"
#include "gui/grid_objects.h"
#include "objects/graph_object.h"
#include "support/answer_next.h"
#include "support/open_dialog.h"
#include "support/stub_renderer.h"
#include "widgets/expr_entry.h"
#include "widgets/unaccepted.h"

namespace
{
// Each test starts with the guru open for a new chart over A1 to C4. The chart comes back through
// a callback into result, which stays empty until the guru is accepted. Whoever wants the fields
// of a series calls choose_series first, and again after each opening.
struct ChartGuru : DialogTest {
    ChartGuru()
    {
        // Comes before the guru is opened, so that the stub's plots are there to be offered.
        stub_plot_offer();
        // Covers the labels in A and the columns North and South, with their headings.
        window.drag("C4", "A1");
        open(nullptr);
    }
    // Null starts a new chart, and a graph is opened to be changed. In that case result keeps the
    // old one until the callback replaces it.
    void open(OvgGraph *graph)
    {
        sheet_object_graph_guru(window.wbcg, graph, [this](OvgGraph *done) { result = Ref<OvgGraph>::share(done); });
        window.settle();
    }

    // Goes to the data of the series.
    void choose_series()
    {
        const OpenDialog guru("GraphGuru");
        auto *tree = GTK_TREE_VIEW(gtk_bin_get_child(GTK_BIN(guru["attr_window"])));
        // Child numbers from the root down to the first series. They depend on the order of the
        // parts in the tree, so another order there would select something else.
        const Owned<GtkTreePath, gtk_tree_path_free> place(gtk_tree_path_new_from_string("0:0:3:0"));
        gtk_tree_selection_select_path(gtk_tree_view_get_selection(tree), place.get());
        auto *pages = GTK_NOTEBOOK(gtk_bin_get_child(GTK_BIN(guru["prop_alignment"])));
        // The page is found by its label, not its number. The loop ends when there is no page with
        // the next number.
        for (int i = 0; GtkWidget *page = gtk_notebook_get_nth_page(pages, i); ++i)
            if (!g_strcmp0(gtk_notebook_get_tab_label_text(pages, page), "Data")) {
                gtk_notebook_set_current_page(pages, i);
                // Points into the open guru and is of no use once that has closed.
                fields = GTK_GRID(page);
            }
        window.settle();
    }
    // Finds an entry by the label to its left: labels are in column 0 and entries in column 1 of
    // the same line. The label has to match exactly, with its brackets and colon.
    QdlExprEntry *field(const char *label) const
    {
        for (int line = 0; line < 8; ++line)
            if (GtkWidget *text = gtk_grid_get_child_at(fields, 0, line))
                if (GTK_IS_LABEL(text) && g_str_equal(gtk_label_get_text(GTK_LABEL(text)), label))
                    return QDL_EXPR_ENTRY(gtk_grid_get_child_at(fields, 1, line));
        ADD_FAILURE() << label;
        return nullptr;
    }
    // Without Enter the text is left in the entry as not yet accepted, which is how the tests see
    // whether the guru takes it along.
    void type(const char *label, const char *text, bool enter = true)
    {
        GtkEntry *entry = qdl_expr_entry_get_entry(field(label));
        gtk_entry_set_text(entry, text);
        if (enter)
            g_signal_emit_by_name(entry, "activate");
        window.settle();
    }
    // The name and the data of the finished chart's series.
    std::string series() const
    {
        // Holds the graph to the sheet while the names and data are read.
        const AttachedGraph data(result.get(), window.book.sheet());
        const OvgSeries *series = result->charts[0]->plots[0]->series[0];
        std::string text = ovg_object_get_name(series);
        // The dimensions are labels, values and sizes in this order, with "-" for one that has no
        // data. "Up there - Sheet1!$C$2:$C$9 Sheet1!$B$3" is thus a series without labels.
        for (int dim = 0; dim < 3; ++dim) {
            const OvData *data = ovg_dataset_get_dim(OVG_DATASET_CONST(series), dim);
            text += " " + (data ? ov_data_as_str(data) : "-");
        }
        return text;
    }

    // One line for each row, with bars between cells: North is B1 and West is E1.
    RealWindow window{" | North | South | East | West\nJan | 1 | 2 | 3 | 4\nFeb | 3 | 4 | 5 | 6\nMar | 5 | 6 | 7 | 8"};
    GtkGrid *fields = nullptr;
    Ref<OvgGraph> result;
};
} // namespace

TEST_F(ChartGuru, TakesItsDataFromTheSelection)
{
    OpenDialog("GraphGuru").press("button_navigate");
    choose_series();
    EXPECT_STREQ(qdl_expr_entry_get_text(field("(Name):")), "Sheet1!$B$1");
    EXPECT_STREQ(qdl_expr_entry_get_text(field("(Labels):")), "Sheet1!$A$2:$A$4");
    OpenDialog("GraphGuru").press("button_ok");
    // One series takes both columns: B gives the name and the values, C the sizes. The heading of
    // C isn't used.
    EXPECT_EQ(series(), "North Sheet1!$A$2:$A$4 Sheet1!$B$2:$B$4 Sheet1!$C$2:$C$4");
    // Accepting also has to free the window for the next guru.
    EXPECT_FALSE(wbcg_edit_get_guru(window.wbcg));
}

TEST_F(ChartGuru, GivesEachPartOfAChartKeysThatItsButtonsDoNotHave)
{
    OpenDialog("GraphGuru").press("button_navigate");
    auto *tree = GTK_TREE_VIEW(gtk_bin_get_child(GTK_BIN(OpenDialog("GraphGuru")["attr_window"])));
    const GtkTreeModelForeachFunc look_at = [](GtkTreeModel *, GtkTreePath *part, GtkTreeIter *,
                                               void *tree) -> gboolean {
        // Selecting a part makes the guru show that part's pages, whose keys are then looked at.
        gtk_tree_selection_select_path(gtk_tree_view_get_selection(static_cast<GtkTreeView *>(tree)), part);
        // A true result ends the walk, so it goes on from part to part as long as the dialog is
        // found.
        return !OpenDialog("GraphGuru").dialog; // it looks at the keys
    };
    gtk_tree_model_foreach(gtk_tree_view_get_model(tree), look_at, tree);
}

TEST_F(ChartGuru, SaysWhatTheColoursOfSeveralSeriesMean)
{
    OpenDialog("GraphGuru").press("button_ok");
    const OvgObjectRole *legend = ovg_object_find_role_by_name(result->charts[0], "Legend");
    // Two columns of values make a single series, whose colour needs no explanation.
    EXPECT_FALSE(ovg_object_get_child_by_role(result->charts[0], legend));
    // Four columns of values, B to E, make two series, and now a legend is expected.
    window.drag("E4", "A1"); // the plot takes two columns of values for each series
    open(nullptr);
    OpenDialog("GraphGuru").press("button_ok");
    EXPECT_TRUE(ovg_object_get_child_by_role(result->charts[0], legend));
}

TEST_F(ChartGuru, TakesWhatIsTypedIntoItsFields)
{
    OpenDialog("GraphGuru").press("button_navigate");
    choose_series();
    type("(Name):", "Up there");
    // Relative references are stored as absolute ones with their sheet, as the check below shows.
    type("Values:", "C2:C9");
    type("(Labels):", "");
    type("(Sizes):", "B3", false); // also counts without Enter
    OpenDialog("GraphGuru").press("button_ok");
    EXPECT_EQ(series(), "Up there - Sheet1!$C$2:$C$9 Sheet1!$B$3");

    // A chart that is changed keeps its data until the new one is accepted.
    open(result.get());
    choose_series();
    // Is accepted in the field with Enter, yet must not reach the chart in result when the guru is
    // cancelled.
    type("Values:", "A1");
    OpenDialog("GraphGuru").press("button_cancel");
    EXPECT_EQ(series(), "Up there - Sheet1!$C$2:$C$9 Sheet1!$B$3");
}

TEST_F(ChartGuru, SaysWhatClosingTheWindowWouldLose)
{
    OpenDialog("GraphGuru").press("button_ok");
    open(result.get());
    choose_series();
    // Opening the guru and looking at a page doesn't count as a change.
    EXPECT_FALSE(dialog_with_changes(wbcg_toplevel(window.wbcg)));
    // Text without Enter has to count, since closing the window would lose it as well.
    type("(Name):", "Up there", false);
    GtkWindow *guru = dialog_with_changes(wbcg_toplevel(window.wbcg));
    ASSERT_TRUE(guru);
    // Accepts the guru from outside, which has to take the waiting text along and hand over the
    // chart.
    dialog_accept(guru);
    EXPECT_EQ(series().substr(0, 8), "Up there");
}

TEST_F(ChartGuru, AChartThatWasOnlyLookedAtIsUnchanged)
{
    sheet_object_graph_init();
    chart_guru_init();
    OpenDialog("GraphGuru").press("button_ok");
    const Ref<SheetObject> so(sheet_object_graph_new(result.get()));
    sheet_object_set_sheet(so.get(), window.book.sheet());
    // The first round only looks at the data and the second renames the series. The undo list has
    // to be empty after the first and filled after the second.
    for (const char *name : {"", "Up there"}) {
        // Opens the guru the way the sheet object itself does, so that accepting goes through a
        // command.
        object_class<SheetObjectClass>(so.get())->user_config(so.get(), wbcg_cur_scg(window.wbcg));
        window.settle();
        choose_series();
        if (*name)
            type("(Name):", name);
        OpenDialog("GraphGuru").press("button_ok");
        EXPECT_EQ(window.book.wb->undo_commands.empty(), !*name);
    }
}

TEST_F(ChartGuru, PlacesItsChartWhenTheWindowCloses)
{
    OpenDialog("GraphGuru").press("button_cancel");
    WorkbookControlGUI *other = workbook_control_gui_new(nullptr, window.book.wb); // where the workbook stays
    // Puts the finished chart on the sheet instead of keeping it in result.
    sheet_object_graph_guru(window.wbcg, nullptr, [this](OvgGraph *graph) {
        scg_mode_create_object(wbcg_cur_scg(window.wbcg), sheet_object_graph_new(graph));
    });
    EXPECT_FALSE(refused(wbcg_close_control(window.wbcg))); // nobody has changed anything
    OpenDialog("GraphGuru").press("button_navigate");
    choose_series();
    type("(Name):", "Up there", false);
    // Has to be set before the window is closed, because the question comes up during that call.
    answer_next(GTK_RESPONSE_YES);
    EXPECT_FALSE(refused(wbcg_close_control(window.wbcg)));
    // Answering yes accepted the guru, and its chart reached the sheet although the window was
    // closing.
    EXPECT_EQ(window.book.sheet()->sheet_objects.size(), 1u);
    gtk_widget_destroy(other->toplevel);
    window.settle();
}

TEST_F(ChartGuru, KeepsTheDataWhenTheTextIsNoReference)
{
    OpenDialog("GraphGuru").press("button_navigate");
    choose_series();
    // Is entered but can't be read as a reference. It must not clear the values or get in the way
    // of the next entry.
    type("Values:", "B2:");
    type("Values:", "B3");
    OpenDialog("GraphGuru").press("button_ok");
    EXPECT_EQ(series(), "North Sheet1!$A$2:$A$4 Sheet1!$B$3 Sheet1!$C$2:$C$4");
}

TEST_F(ChartGuru, StaysOpenWhileAFieldCannotBeRead)
{
    OpenDialog("GraphGuru").press("button_navigate");
    choose_series();
    // Waits in the field without Enter, so it is first read when the guru is accepted.
    type("Values:", "B2:(", false);
    OpenDialog("GraphGuru").press("button_ok");
    // The guru gave back no chart. Going on makes sense only then, as the lines below need it
    // open.
    ASSERT_FALSE(result);
    // What was typed stays, so that it can be corrected.
    EXPECT_STREQ(qdl_expr_entry_get_text(field("Values:")), "B2:(");
    type("Values:", "B3", false);
    OpenDialog("GraphGuru").press("button_ok");
    EXPECT_EQ(series(), "North Sheet1!$A$2:$A$4 Sheet1!$B$3 Sheet1!$C$2:$C$4");
}

TEST_F(ChartGuru, FollowsCellsThatMoveMeanwhile)
{
    Sheet *sheet = window.book.sheet();
    // Puts one row above everything, so each reference moves down by one.
    const auto insert_row = [&] { (void)cmd_insert_rows(window.wbcg, sheet, 0, 1); };
    // The guru is open here: the labels in A2 to A4 become A3 to A5 before the chart is handed
    // over.
    insert_row(); // in another window
    OpenDialog("GraphGuru").press("button_ok");
    EXPECT_EQ(series(), "North Sheet1!$A$3:$A$5 Sheet1!$B$3:$B$5 Sheet1!$C$3:$C$5");
    {
        // Shares the graph with result, so what moves through this object shows there. It follows
        // the cells only until the end of this block.
        const Ref chart(sheet_object_graph_new(result.get()));
        sheet_object_follow_cells(chart.get(), sheet); // while it waits for its place
        insert_row();
    }
    EXPECT_EQ(series(), "North Sheet1!$A$4:$A$6 Sheet1!$B$4:$B$6 Sheet1!$C$4:$C$6");
    // The third insertion comes while the guru shows fields for the same data. These must not
    // write the old rows back when it is accepted.
    open(result.get());
    choose_series(); // whose fields follow, too
    insert_row();
    OpenDialog("GraphGuru").press("button_ok");
    EXPECT_EQ(series(), "North Sheet1!$A$5:$A$7 Sheet1!$B$5:$B$7 Sheet1!$C$5:$C$7");
}

TEST_F(ChartGuru, EndsWithItsSheet)
{
    (void)workbook_sheet_add(window.book.wb, nullptr, false);
    SheetReorganisation change;
    // Deletes the sheet in first place, which the guru was opened on. Another one was added
    // before, so the workbook keeps a sheet.
    change.sheets.push_back({.place = 0, .is_deleted = true});
    (void)cmd_reorganize_sheets(window.wbcg, std::move(change)); // in another window
    window.settle();
    // The guru is gone without having been accepted, so the callback wasn't called and result is
    // still empty.
    EXPECT_FALSE(wbcg_edit_get_guru(window.wbcg));
    EXPECT_FALSE(result);
    // Brings the sheet back when the guru that belonged to it no longer exists.
    command_undo(window.wbcg);
}
