/*
 * Checks how plots number and style their series and points, and how names and dimensions reach
 * the legend. Each test builds a chart, changes its series or points, and reads the result from
 * indexes, names, styles or the drawn legend. Counting the elements or updating the graph brings
 * indexes up to date, so one of the two has to come between a change and the reading of an index.
 */
#include "charts/legend.h"
#include "charts/series.h"
#include "support/stub_renderer.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

static std::string elements(OvgChart *chart, bool only_visible)
{
    // Counting also numbers the elements, so it comes before the visit even though the counts
    // aren't wanted here.
    ovg_chart_get_cardinality(chart, nullptr, nullptr);
    std::string text;
    ovg_chart_foreach_elem(chart, only_visible, [&](unsigned index, OvgStyle *, const char *name) {
        text += std::to_string(index) + ":" + name + " ";
        return true;
    });
    return text;
}

// The order of the plots decides, not the order in which series were added: the first plot's two
// get 0 and 1 although they came last, and the second plot's three get 2 to 4. A series hidden
// from the legend lowers only the visible count and keeps its number.
TEST(PlotElements, AreNumberedThroughAllPlots)
{
    StubChart c;
    OvgPlot *first = c.add_plot(), *second = c.add_plot();
    for (int i = 0; i < 3; ++i)
        c.add_series(second, {1});
    for (int i = 0; i < 2; ++i)
        c.add_series(first, {1});
    g_object_set(second->series[1], "has-legend", FALSE, nullptr);
    unsigned full, visible;
    ovg_chart_get_cardinality(c.chart, &full, &visible);
    EXPECT_EQ(std::pair(full, visible), std::pair(5u, 4u));
    ovg_plot_get_cardinality(second, &full, &visible);
    EXPECT_EQ(std::pair(full, visible), std::pair(3u, 2u));
    EXPECT_EQ(second->series[0]->index, 2);
    EXPECT_EQ(second->series[2]->index, 4);

    // A series without a legend entry has its colour all the same: nobody else gets it.
    g_object_set(first->series[0], "has-legend", FALSE, nullptr);
    // The new series takes index 2, which the second plot's first series had until now. That one
    // moves on to 3, and its automatic colour has to move with it.
    c.add_series(first, {1});
    ovg_chart_get_cardinality(c.chart, nullptr, nullptr);
    EXPECT_EQ(second->series[0]->index, 3);
    EXPECT_NE(second->series[0]->style->fill.pattern.back, first->series[2]->style->fill.pattern.back);
}

// Once styles vary by element, the points are counted instead of the series. Series of three and
// two values give three elements, not five, because both start at index 0 and share the colours.
TEST(PlotElements, ArePointsWhereThoseHaveColoursOfTheirOwn)
{
    static const char *const names[] = {"north", "south"};
    StubChart c;
    OvgPlot *plot = c.add_plot();
    OvgSeries *series = c.add_series(plot, {1, 2, 3});
    c.add_series(plot, {1, 2});
    g_object_set(plot, "vary-style-by-element", TRUE, nullptr);
    ovg_graph_force_update(c.graph.get());
    EXPECT_EQ(elements(c.chart, true), "0:0 1:1 2:2 ");
    // Dimension 0 holds the labels. With two labels for three points the last one stays in the
    // list with an empty name; without labels the names are the indexes.
    ovg_series_set_dim(series, 0, ov_data_vector_str_new(names, 2));
    EXPECT_EQ(elements(c.chart, true), "0:north 1:south 2: ");
    EXPECT_EQ(plot->series[1]->index, 0);

    g_object_set(series, "has-legend", FALSE, nullptr);
    EXPECT_NE(elements(c.chart, true), ""); // the points are the other one's, too
    g_object_set(plot->series[1], "has-legend", FALSE, nullptr);
    EXPECT_EQ(elements(c.chart, true), "");
}

// Labels set on one series become those of the whole plot. The comparison is of pointers: the
// earlier series and the one created afterwards hold the very same data object, not equal copies.
TEST(Series, ShareTheDimensionsThatThePlotSays)
{
    static const char *const names[] = {"north", "south"};
    StubChart c;
    OvgPlot *plot = c.add_plot();
    c.add_series(plot, {1, 2});
    OvgSeries *second = c.add_series(plot, {3, 4});
    ovg_series_set_dim(second, 0, ov_data_vector_str_new(names, 2));
    OvgSeries *third = ovg_plot_new_series(plot);
    for (const OvgSeries *series : plot->series)
        EXPECT_EQ(ovg_dataset_get_dim(OVG_DATASET_CONST(series), 0), ovg_dataset_get_dim(OVG_DATASET_CONST(second), 0));
    EXPECT_TRUE(ovg_series_is_valid(second));
    EXPECT_FALSE(ovg_series_is_valid(third)); // it has no values yet
}

// The series keeps the data object rather than its text, so a later change of the data shows
// without another call. Taking the name away brings back the numbered default.
TEST(Series, TakeTheirNamesFromData)
{
    StubChart c;
    OvgSeries *series = c.add_series(c.add_plot(), {1});
    OvData *name = ov_data_scalar_str_new("Sales");
    ovg_series_set_name(series, static_cast<OvDataScalar *>(name));
    EXPECT_STREQ(ovg_object_get_name(series), "Sales");
    ov_data_scalar_str_set_str(name, "Costs");
    EXPECT_STREQ(ovg_object_get_name(series), "Costs");
    ovg_series_set_name(series, nullptr);
    EXPECT_STREQ(ovg_object_get_name(series), "Series1");
}

// A point can be added only while a value is left for it, and the values are counted by an update.
// Before that the series has room for none and the call returns null.
TEST(SeriesPoints, TakeFreeIndexesAndLookLikeTheirSeries)
{
    StubChart c;
    OvgSeries *series = c.add_series(c.add_plot(), {1, 2, 3, 4, 5});
    const auto add = [&] { return ovg_object_add_by_name(series, "Point", nullptr); };
    EXPECT_EQ(add(), nullptr); // its points aren't counted yet
    ovg_graph_force_update(c.graph.get());
    const Ref red(ovg_style_dup(series->style.get()));
    red->line = {.width = 3, .color = 0xff0000ff, .auto_color = false};
    g_object_set(series, "style", red.get(), nullptr);

    add();
    add();
    auto *third = static_cast<OvgSeriesElement *>(add());
    g_object_set(third, "index", 3, nullptr);
    // The points now hold 0, 1 and 3. A new point (-1) that asks for 0 gets 2, the first free
    // index; the point at 0 may move to 2, as that is free; the point at 3 asks for 1, which is
    // taken, and stays where it is.
    EXPECT_EQ(ovg_series_get_valid_element_index(series, -1, 0), 2);
    EXPECT_EQ(ovg_series_get_valid_element_index(series, 0, 2), 2);
    EXPECT_EQ(ovg_series_get_valid_element_index(series, 3, 1), 3);
    EXPECT_EQ(third->style->line.color, 0xff0000ffu);
    EXPECT_EQ(third->style->line.width, 3);
    EXPECT_EQ(third->style->fill.pattern.back, series->style->fill.pattern.back);
}

// Fill and outline of the legend are switched off so that its swatches and texts stand alone in
// the recorded drawing. A text that directly followed another text would have no swatch.
TEST(ChartLegend, HasALineForEachElement)
{
    StubChart c;
    OvgPlot *plot = c.add_plot();
    for (const char *name : {"north", "south", "east!"})
        ovg_series_set_name(c.add_series(plot, {1}), static_cast<OvDataScalar *>(ov_data_scalar_str_new(name)));
    OvgObject *legend = c.add("Legend");
    const Ref style(ovg_style_dup(static_cast<OvgStyledObject *>(legend)->style.get()));
    style->fill.type = OVG_FILL_STYLE_NONE;
    style->outline.width = -1;
    g_object_set(legend, "style", style.get(), nullptr);
    const std::string drawn = c.draw(300, 200);
    for (const char *text : {" \"north\"\ntext", " \"south\"\ntext"})
        EXPECT_THAT(drawn, testing::Not(HasSubstr(text))); // each after its swatch
    const OvgView *view = c.renderer->view->children[0]->children[0];
    ASSERT_EQ(view->model, legend);
    // Each line is 10 high, hence 30 for three names and 20 for two. The width follows the longest
    // name: going from five characters to the ten of "north-west" adds 30, or 6 for each, and the
    // remaining 24.094 stays the same.
    EXPECT_NEAR(view->allocation.w, 54.094, 0.001); // lines take three swatches
    EXPECT_EQ(view->allocation.h, 30);
    EXPECT_THAT(drawn, HasSubstr("\"east!\""));

    ovg_series_set_name(plot->series[0], static_cast<OvDataScalar *>(ov_data_scalar_str_new("north-west")));
    c.draw(300, 200);
    EXPECT_NEAR(view->allocation.w, 84.094, 0.001);
    g_object_set(plot->series[2], "has-legend", FALSE, nullptr);
    // The drawing has to come before the height is read, because it is what lays out the view
    // again.
    EXPECT_THAT(c.draw(300, 200), testing::Not(HasSubstr("\"east!\"")));
    EXPECT_EQ(view->allocation.h, 20);
}

TEST(ChartLegend, HasRoomForThePointsNewNames)
{
    StubChart c;
    OvgPlot *plot = c.add_plot();
    plot->vary_style_by_element = true;
    OvgSeries *series = c.add_series(plot, {1});
    // Gives the only point a new label, draws, and returns the width of the legend. The legend
    // must have been added before, as it is looked up as the first child of the chart's view.
    const auto name = [&](const char *text) {
        ovg_series_set_dim(series, 0, ov_data_vector_str_new(&text, 1));
        c.draw(300, 200);
        return c.renderer->view->children[0]->children[0]->allocation.w;
    };
    c.add("Legend");
    const double narrow = name("L");
    EXPECT_GT(name("Lebensmittel"), narrow);
}
