/*
 * Checks the rules of the tree of chart objects, of the data registered with a graph and of the
 * grid in which charts stand. The helpers names and places turn a tree or a grid into one line, so
 * a single comparison shows the order and the numbering. An object taken out with
 * ovg_object_clear_parent belongs to the test from then on, so g_object_unref follows each time.
 */
#include "charts/axis.h"
#include "charts/label.h"
#include "charts/series.h"
#include "support/stub_renderer.h"

#include <gtest/gtest.h>

static std::string names(const OvgObject *parent)
{
    std::string text;
    for (const OvgObject *child : parent->children)
        text += std::string(text.empty() ? "" : " ") + ovg_object_get_name(child);
    return text;
}

TEST(ChartTree, ChildrenStandInTheOrderOfTheirRoles)
{
    StubChart c;
    c.add_plot();
    c.add("Title");
    c.add("Legend");
    c.add("Title");
    // The order follows the roles and not the calls: the plot came first and stands last. Its grid
    // and axes came along with it.
    EXPECT_EQ(names(c.chart), "Legend1 Title1 Title2 Grid1 X-Axis1 Y-Axis1 Stub1");
}

TEST(ChartTree, NamesContinueFromTheHighestNumber)
{
    StubChart c;
    const auto add = [&] { return ovg_object_add_by_name(c.graph.get(), "Chart", nullptr); };
    // StubChart already has Chart1, so this is Chart2 and the loop adds 3 to 5.
    OvgObject *second = add();
    for (int i = 0; i < 3; ++i)
        add();
    ASSERT_TRUE(ovg_object_clear_parent(second));
    g_object_unref(second);
    // Four charts are left, and counting them would give Chart5 a second time. The highest number
    // plus one gives Chart6.
    OvgObject *sixth = add();
    EXPECT_STREQ(ovg_object_get_name(sixth), "Chart6");
    ASSERT_TRUE(ovg_object_clear_parent(sixth));
    EXPECT_STREQ(ovg_object_get_name(sixth), "Chart6");
    g_object_unref(sixth);
    // With Chart6 gone the highest number is 5 again, so 6 is free for use.
    EXPECT_STREQ(ovg_object_get_name(add()), "Chart6");
}

TEST(ChartTree, TitlesMoveToAnySideButNotAnywhere)
{
    StubChart c;
    OvgObject *title = c.add("Title");
    EXPECT_EQ(unsigned(ovg_object_get_pos(title)), 0x31u);
    EXPECT_TRUE(ovg_object_set_pos(title, OvgObjectPos(0x34)));
    // A refused position returns false and leaves the last accepted one, 0x34, in place.
    EXPECT_FALSE(ovg_object_set_pos(title, OvgObjectPos(0xb1)));
    EXPECT_EQ(unsigned(ovg_object_get_pos(title)), 0x34u);
}

TEST(ChartTree, PlotsChangePlacesWithPlotsAlone)
{
    StubChart c;
    for (int i = 0; i < 4; ++i)
        c.add_plot();
    const std::string others = "Grid1 X-Axis1 Y-Axis1 ";
    OvgObject *second = c.chart->plots[1];
    // Returns the sibling that now stands just before the moved object: Stub4 at the end of the
    // row, Y-Axis1 further down, when the plot leads the others.
    EXPECT_STREQ(ovg_object_get_name(ovg_object_reorder(second, false, true)), "Stub4");
    EXPECT_EQ(names(c.chart), others + "Stub1 Stub3 Stub4 Stub2");
    // The chart's own list of plots has to keep the same order as its children.
    EXPECT_EQ(c.chart->plots.back(), second);
    ovg_object_reorder(second, true, false);
    EXPECT_EQ(names(c.chart), others + "Stub1 Stub3 Stub2 Stub4");
    EXPECT_STREQ(ovg_object_get_name(ovg_object_reorder(second, true, true)), "Y-Axis1");
    bool front, back;
    ovg_object_can_reorder(second, &front, &back);
    // Y-Axis1 stands before it, but plots trade places only with plots, so the way to the front is
    // closed.
    EXPECT_TRUE(!front && back);
}

TEST(ChartTree, OnlyUnusedAxesCanGo)
{
    StubChart c;
    OvgPlot *plot = c.add_plot();
    OvgAxis *x = c.axis(OVG_AXIS_X);
    EXPECT_FALSE(ovg_object_is_deletable(c.graph.get()));
    EXPECT_FALSE(ovg_object_is_deletable(x));
    // The axis is held by the plot that uses it, so taking out the plot frees it.
    ASSERT_TRUE(ovg_object_clear_parent(plot));
    g_object_unref(plot);
    EXPECT_TRUE(ovg_object_is_deletable(x));
}

// ---- Data

namespace
{
struct Registry {
    // The plus turns each lambda into a plain function pointer, which G_CALLBACK needs.
    explicit Registry(OvgGraph *graph)
        : added(graph, "add-data", G_CALLBACK(+[](OvgGraph *, OvData *, std::string *log) { *log += "+"; }), &log),
          removed(graph, "remove-data", G_CALLBACK(+[](OvgGraph *, OvData *, std::string *log) { *log += "-"; }), &log)
    {
    }
    // Declared before the connections, so it is made first and destroyed last, and a handler never
    // meets a dead string.
    std::string log;
    Connection added, removed;
};
} // namespace

TEST(ChartData, EqualTextsAreOneRegisteredObject)
{
    StubChart c;
    const Registry registry(c.graph.get());
    OvgObject *a = c.add_title("Sales"), *b = c.add_title("Sales");
    ASSERT_EQ(ovg_graph_get_data(c.graph.get()).size(), 1u);
    EXPECT_EQ(ovg_dataset_get_dim(OVG_DATASET(a), 0), ovg_dataset_get_dim(OVG_DATASET(b), 0));
    for (OvgObject *title : {a, b}) {
        ASSERT_TRUE(ovg_object_clear_parent(title));
        // On its own it keeps its text.
        EXPECT_EQ(ov_data_as_str(ovg_dataset_get_dim(OVG_DATASET(title), 0)), "Sales");
        g_object_unref(title);
    }
    // The first title registers the text and the second shares it without a signal. The text is
    // given up only when the second title has left too.
    EXPECT_EQ(registry.log, "+-");
}

TEST(ChartData, IsWatchedFromTheMomentTheObjectIsInAGraph)
{
    StubChart c;
    auto *title = static_cast<OvgObject *>(g_object_new(ovg_label_get_type(), nullptr));
    OvData *text = ov_data_scalar_str_new("one");
    // The test goes on using the bare pointer, which relies on the title keeping this very object.
    // The graph holds no equal text that could take its place.
    ovg_dataset_set_dim(OVG_DATASET(title), 0, text);
    int changes = 0;
    const Connection notice(title, "changed", G_CALLBACK(+[](OvgObject *, gboolean, int *changes) { ++*changes; }),
                            &changes);
    // Outside a graph the title does not listen to its data, so this change goes unnoticed.
    ov_data_scalar_str_set_str(text, "two");
    EXPECT_EQ(changes, 0);
    ovg_object_add_by_name(c.chart, "Title", title);
    ov_data_scalar_str_set_str(text, "three");
    EXPECT_EQ(changes, 1);
}

// ---- Charts in their grid

static std::string places(const OvgGraph *graph)
{
    std::string text = std::to_string(graph->num_cols) + "x" + std::to_string(graph->num_rows);
    for (const OvgObject *child : graph->children) {
        unsigned x = 0, y = 0, cols = 0, rows = 0;
        // A chart without a place is left out of the text.
        if (ovg_chart_get_position(static_cast<const OvgChart *>(child), &x, &y, &cols, &rows))
            text += " " + std::to_string(x) + "," + std::to_string(y);
    }
    return text;
}

TEST(ChartGrid, StacksChartsAndClosesGaps)
{
    StubChart c;
    auto *second = static_cast<OvgChart *>(ovg_object_add_by_name(c.graph.get(), "Chart", nullptr));
    EXPECT_EQ(places(c.graph.get()), "1x2 0,0 0,1");
    // Column 1 and the second row would now be empty. Both are closed up, so the chart asked for
    // at 2,0 ends at 1,0 in a grid of 2x1.
    ovg_chart_set_position(second, 2, 0, 1, 1);
    EXPECT_EQ(places(c.graph.get()), "2x1 0,0 1,0");
    ASSERT_TRUE(ovg_object_clear_parent(c.chart));
    g_object_unref(c.chart);
    EXPECT_EQ(places(c.graph.get()), "1x1 0,0");
}

TEST(ChartGrid, ChartsChangePlacesOnThePageAsInTheTree)
{
    StubChart c;
    auto *second = static_cast<OvgChart *>(ovg_object_add_by_name(c.graph.get(), "Chart", nullptr));
    // One step forward in the tree also swaps the rows: the second chart goes to 0, the first to
    // 1.
    ovg_object_reorder(second, true, false);
    EXPECT_EQ(second->y, 0u);
    EXPECT_EQ(c.chart->y, 1u);
    const Ref copy(ovg_graph_dup(c.graph.get()));
    EXPECT_EQ(places(copy.get()), places(c.graph.get()));
}
