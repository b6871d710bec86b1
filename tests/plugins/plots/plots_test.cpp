/*
 * Tests bar, pie and XY plots as whole charts. PlotChart loads the module, adds plots of a named
 * type and updates the graph; draw() then gives the picture as text, in which count() finds
 * polygons, markers and paths, while ends() reads the first and last label of an axis. After a
 * change, draw() or ovg_graph_force_update() has to run before the labels or range of an axis are
 * checked. Further tests take their values from the cells of a TestBook, write charts to XML and
 * read them back, or draw charts from damaged files.
 */
#include "base/places.h"
#include "base/text.h"
#include "charts/axis_view.h"
#include "charts/error_bar.h"
#include "charts/persist.h"
#include "charts/plot_registry.h"
#include "charts/renderer_pixbuf.h"
#include "charts/renderer_svg.h"
#include "core/command/cmd_format.h"
#include "core/file/xml_document.h"
#include "core/formula/parser.h"
#include "core/plugin/plugin.h"
#include "core/style/style.h"
#include "core/workbook/selection.h"
#include "objects/chart_data.h"
#include "support/folders.h"
#include "support/fuzz.h"
#include "support/stub_renderer.h"
#include "support/test_book.h"

#include <gmock/gmock.h>
#include <gsf/gsf-output-memory.h>
#include <gtk/gtk.h>

#include <cmath>

using testing::HasSubstr;

namespace
{
// The module as the program finds it: by its description.
struct PlotsModule {
    // The first chart of the program activates the module; for later ones the static plugin is
    // active already and nothing more is done.
    PlotsModule()
    {
        core_start();
        static auto *const plugin = static_cast<QdlPlugin *>(g_object_new(qdl_plugin_get_type(), nullptr)); // stays
        if (qdl_plugin_is_active(plugin))
            return;
        // Has to be set before the activation, which finds the module by it.
        plugin->id = "Quadrel_plots";
        plugin->dir_name = build_path("lib/plugins/plots");
        OwnedError error;
        // A failure is only printed here; add_type() then reports the plot it can't make.
        qdl_plugin_activate(plugin, &error);
        if (error)
            error_info_print(error.get());
    }
};

// The bases are built in this order, so core_start() has run and the module is active before
// StubChart is set up.
struct PlotChart : PlotsModule, StubChart {
    // Of that type, with a series for each list of values.
    OvgPlot *add_type(const char *family, const char *type, const std::vector<std::vector<double>> &series)
    {
        const OvgPlotFamily *found = ovg_plot_family_by_name(family);
        OvgPlot *plot = found ? ovg_plot_new_by_type(found->types.at(type).get()) : nullptr;
        EXPECT_TRUE(plot) << type;
        ovg_object_add_by_name(chart, "Plot", plot);
        for (const std::vector<double> &values : series)
            add_series(plot, values);
        // Fits the axes to the new series, so that their labels can be read without drawing.
        ovg_graph_force_update(graph.get());
        return plot;
    }
};
} // namespace

// Ticks without a label are passed over from both ends. The axis needs at least one that has a
// label, as both finds are dereferenced.
static std::string ends(const OvgAxis *axis)
{
    const std::vector<OvgAxisTick> &ticks = ovg_axis_get_ticks(axis);
    const auto is_labelled = [](const OvgAxisTick &tick) { return tick.label.has_value(); };
    return *std::find_if(ticks.begin(), ticks.end(), is_labelled)->label + " to " +
           *std::find_if(ticks.rbegin(), ticks.rend(), is_labelled)->label;
}

static size_t count(const std::string &text, const char *part)
{
    size_t n = 0;
    // Goes on one character after the last find. With a newline before the word, as in
    // "\npolygon", only words that begin a line count.
    for (size_t at = text.find(part); at != std::string::npos; at = text.find(part, at + 1))
        ++n;
    return n;
}

TEST(BarPlot, StartsAtZeroAndAddsUp)
{
    // Side by side the values reach from -3 to 1009. Stacked, the first category adds up to 1001 +
    // 1009 = 2010, while -3 and 1 in the second stay on their own sides of zero, so the axis goes
    // from -500 to 2500. As percentages both signs occur, hence -100% to 100%.
    const std::vector<std::vector<double>> values = {{1001, -3}, {1009, 1}};
    const struct {
        const char *family, *type, *ends;
        OvgAxisType axis;
    } cases[] = {{"Column", "Columns", "-200 to 1200", OVG_AXIS_Y},
                 {"Column", "Stacked Columns", "-500 to 2500", OVG_AXIS_Y},
                 {"Bar", "Stacked Bars", "-500 to 2500", OVG_AXIS_X},
                 {"Column", "Percentage Columns", "-100% to 100%", OVG_AXIS_Y}};
    for (const auto &[family, type, expected, axis] : cases) {
        PlotChart c;
        c.add_type(family, type, values);
        EXPECT_EQ(ends(c.axis(axis)), expected) << type;
        EXPECT_EQ(ends(c.axis(axis == OVG_AXIS_Y ? OVG_AXIS_X : OVG_AXIS_Y)), "1 to 2") << type;
        EXPECT_EQ(count(c.draw(400, 300), "\npolygon"), 6u) << type; // chart, background, four bars
    }
}

TEST(BarPlot, OfAWholeColumnDrawsNoMoreThanItsPixels)
{
    PlotChart c;
    std::vector<double> values(65536, 1);
    values[40000] = 9;
    c.add_type("Column", "Columns", {values});
    const std::string drawn = c.draw(400, 300);
    // 65536 bars share at most 400 pixels, so they have to be merged; the limits leave room for
    // the axes beside the plot and for the few other polygons.
    EXPECT_LT(count(drawn, "\npolygon"), 450u);
    EXPECT_GT(count(drawn, "\npolygon"), 300u);
}

TEST(BarPlot, ShowsEveryBarHoweverThin)
{
    for (const int bars : {200, 12000}) {
        PlotChart c;
        const OvgPlot *plot = c.add_type("Column", "Columns", {std::vector<double>(size_t(bars), 1)});
        const Ref renderer(ovg_renderer_pixbuf_new(c.graph.get()));
        ovg_renderer_pixbuf_update(renderer.get(), 500, 300, 1);
        GdkPixbuf *picture = ovg_renderer_pixbuf_get(renderer.get());
        const OvColor color = plot->series[0]->style->fill.pattern.back;
        const int bytes = gdk_pixbuf_get_n_channels(picture);
        // Row 150 of 300, which the equally high bars cross. Rows may be padded, hence the
        // rowstride.
        const guint8 *middle = gdk_pixbuf_read_pixels(picture) + 150 * gdk_pixbuf_get_rowstride(picture);
        int filled = 0;
        // Only pixels of the full colour count, not those blended with the background.
        for (const guint8 *pixel = middle; pixel < middle + 500 * bytes; pixel += bytes)
            filled += pixel[0] == ov_color_red(color) && pixel[1] == ov_color_green(color);
        // 200 bars need at least a pixel each; 12000 have to fill 400 of the 500 across.
        EXPECT_GE(filled, std::min(bars, 400));
    }
}

TEST(BarPlot, LabelsStandBelowTheTicksWhenTheyHaveNoRoomBetween)
{
    const auto room = [](size_t categories) {
        PlotChart c;
        c.add_type("Column", "Columns", {std::vector<double>(categories, 1)});
        c.draw(400, 300);
        const OvgViewAllocation area = {400, 300, 0, 0};
        return ovg_axis_view_padding_request(ovg_view_find_child_view(c.renderer->view.get(), c.axis(OVG_AXIS_X)),
                                             &area)
            .hb;
    };
    // The height of the labels is in both and cancels out. With 9 categories the labels fit
    // between the ticks; with 45 they move below them, and the tick's length is added.
    EXPECT_DOUBLE_EQ(room(45) - room(9), 4); // the length of a tick
}

TEST(BarPlot, ShowsItsLowestBarOnALogarithmicAxis)
{
    PlotChart c;
    c.add_type("Column", "Columns", {{1, 50, 3000, 0}});
    g_object_set(c.axis(OVG_AXIS_Y), "map-name", "Log", nullptr);
    // Zero has no logarithm and gets no column.
    EXPECT_EQ(count(c.draw(400, 300), "\npolygon"), 5u); // chart, background, three columns
    // The axis begins a decade below the 1, or that column would have no height.
    EXPECT_EQ(ends(c.axis(OVG_AXIS_Y)), "0.1 to 10000");
}

TEST(BarPlot, KeepsRoomBesideLongNames)
{
    static const char *const names[] = {"Administration, buildings and everything that nobody wanted to pay", "Rent"};
    PlotChart c;
    OvgPlot *plot = c.add_type("Bar", "Bars", {{1, 2}});
    ovg_series_set_dim(plot->series[0], 0, ov_data_vector_str_new(names, 2));
    // On 200 pixels the long name would leave no room for the bars, so it is cut at a word and
    // ends in an ellipsis.
    const std::string drawn = c.draw(200, 150);
    EXPECT_EQ(count(drawn, "\npolygon"), 4u); // chart, background, two bars
    EXPECT_THAT(drawn, HasSubstr("\"Administration,…\""));
    EXPECT_THAT(drawn, HasSubstr("\"Rent\""));
}

TEST(PiePlot, HasASliceForEachValueAndNeedsNoAxes)
{
    static const char *const names[] = {"north", "south", "east"};
    PlotChart c;
    // A negative value gets a slice too.
    OvgPlot *plot = c.add_type("Pie", "Pie", {{1, 2, -1}});
    ovg_series_set_dim(plot->series[0], 0, ov_data_vector_str_new(names, 3));
    c.add("Legend");
    const std::string drawn = c.draw(400, 300);
    EXPECT_TRUE(c.chart->axes.empty());
    EXPECT_EQ(count(drawn, "\npolygon"), 8u); // chart, legend with three swatches, three slices
    EXPECT_THAT(drawn, HasSubstr("\"east\""));
    EXPECT_FALSE(ovg_plot_new_series(plot)); // one pie
}

TEST(PiePlot, NamesNoSliceThatHasLostItsCells)
{
    TestBook book("north | 1\nsouth | 2\neast | 3");
    PlotChart c;
    OvgSeries *series = c.add_type("Pie", "Pie", {{}})->series[0];
    const AttachedGraph attached(c.graph.get(), book.sheet());
    for (int dim = 0; dim < 2; ++dim) {
        // Rows 1 to 3 of column A are the names (dimension 0), those of column B the values
        // (dimension 1).
        const Range column = {{dim, 0}, {dim, 2}};
        ovg_series_set_dim(series, dim,
                           qdl_ov_data_vector_new_expr(
                               book.sheet(), qdl_expr_new_constant(value_new_cellrange_r(book.sheet(), &column))));
    }
    c.add("Legend");
    EXPECT_EQ(count(c.draw(400, 300), "\npolygon"), 8u);
    // The last row loses both its name and its value.
    book.type("A3", "");
    book.type("B3", "");
    EXPECT_EQ(count(c.draw(400, 300), "\npolygon"), 6u); // a swatch and a slice less
}

TEST(PiePlot, LetsPeopleChooseTheSliceThatLooksDifferent)
{
    static const char *const names[] = {"north", "south"};
    gtk_init(nullptr, nullptr);
    // The editor gets its files from the source tree; the old folder is put back at the end, as
    // the variable is global.
    const std::string data_dir = std::exchange(quadrel_data_dir, source_path("data"));
    PlotChart c;
    OvgSeries *series = c.add_type("Pie", "Pie", {{1, 2}})->series[0];
    ovg_series_set_dim(series, 0, ov_data_vector_str_new(names, 2));
    auto *point = static_cast<OvgSeriesElement *>(ovg_object_add_by_name(series, "Point", nullptr));
    // A new widget has a floating reference, which sink() makes the editor's own.
    const Ref editor = Ref<GtkWidget>::sink(ovg_object_get_editor(point, nullptr, nullptr));
    const auto child = [](GtkWidget *box, unsigned n) {
        // The list is a copy that has to be freed; the widgets still belong to the box.
        const Owned<GList, g_list_free> children(gtk_container_get_children(GTK_CONTAINER(box)));
        return static_cast<GtkWidget *>(g_list_nth_data(children.get(), n));
    };
    GtkWidget *settings = gtk_notebook_get_nth_page(GTK_NOTEBOOK(editor.get()), -1);
    const auto choose = [&](int index) {
        gtk_spin_button_set_value(GTK_SPIN_BUTTON(child(child(settings, 0), 1)), index);
        return gtk_label_get_text(GTK_LABEL(child(settings, 1)));
    };
    EXPECT_STREQ(choose(1), "south: 2");
    EXPECT_EQ(point->index, 1);
    // Slices count from 0, so the 2 ends at 1 and the label stays.
    EXPECT_STREQ(choose(2), "south: 2"); // there is no third
    quadrel_data_dir = data_dir;
}

TEST(XYPlot, LeavesGapsWhereValuesAreMissing)
{
    PlotChart c;
    OvgPlot *plot = c.add_type("XY", "Lines and Markers", {{1, 2, std::nan(""), 4, 5}});
    static const double xs[] = {1, 2, 3, 4, 8};
    ovg_series_set_dim(plot->series[0], 0, ov_data_vector_val_new(xs, 5));
    const std::string drawn = c.draw(400, 300);
    EXPECT_EQ(ends(c.axis(OVG_AXIS_X)), "0 to 9");
    EXPECT_EQ(count(drawn, "\nmarker"), 4u);
    EXPECT_EQ(count(drawn, " | "), 1u); // one line in two parts

    g_object_set(c.axis(OVG_AXIS_Y), "map-name", "Log", nullptr);
    static double with_zero[] = {1, 0, 10, 100, -5};
    // Zero and -5 have no logarithm, so only 1, 10 and 100 are marked.
    ovg_series_set_dim(plot->series[0], 1, ov_data_vector_val_new(with_zero, 5));
    EXPECT_EQ(count(c.draw(400, 300), "\nmarker"), 3u);
    EXPECT_EQ(ends(c.axis(OVG_AXIS_Y)), "1 to 100");
    ovg_dataset_set_dim(OVG_DATASET(c.axis(OVG_AXIS_Y)), AXIS_ELEM_MAX, ov_data_scalar_val_new(50)); // one lies beyond
    EXPECT_EQ(count(c.draw(400, 300), "\nmarker"), 2u);
}

TEST(XYPlot, LinesWithoutMarkersShowValuesThatStandAlone)
{
    PlotChart c;
    const double gap = std::nan("");
    c.add_type("XY", "Lines", {{1, gap, 3, 4, gap, 5}});
    // Three parts with two points each: the lone 1, the line from 3 to 4, and the lone 5. A lone
    // value needs two points too, as a path of a single one draws nothing.
    EXPECT_THAT(c.draw(400, 300), testing::ContainsRegex("\npath \\S+ \\S+ \\| \\S+ \\S+ \\| \\S+ \\S+\n"));
}

TEST(XYPlot, EachSeriesHasItsOwnPlaces)
{
    PlotChart c;
    OvgPlot *plot = c.add_type("XY", "Lines and Markers", {{1, 2, 3}});
    static const double early[] = {1, 2, 3}, late[] = {11, 12, 13};
    static const char *const names[] = {"a", "b", "c"};
    ovg_series_set_dim(plot->series[0], 0, ov_data_vector_val_new(early, 3));
    OvgSeries *second = c.add_series(plot, {4, 5, 6}), *third = c.add_series(plot, {7, 8, 9});
    const auto places = [](const OvgSeries *series) { return ovg_dataset_get_dim(OVG_DATASET_CONST(series), 0); };
    EXPECT_EQ(places(second), places(plot->series[0])); // where it begins
    ovg_series_set_dim(second, 0, ov_data_vector_val_new(late, 3));
    ovg_series_set_dim(third, 0, ov_data_vector_str_new(names, 3)); // no numbers: it counts from 1
    EXPECT_NE(places(second), places(plot->series[0]));
    EXPECT_EQ(count(c.draw(400, 300), "\nmarker"), 9u);
    // From the 1 at which the first series and the counted one begin to the 13 of the second.
    EXPECT_EQ(ends(c.axis(OVG_AXIS_X)), "0 to 14");
    ovg_series_set_dim(third, 0, nullptr);
    const Ref copy(ovg_graph_dup(c.graph.get()));
    // The third series has lost its X values, and copying mustn't lend it those of the first, as
    // creating a series does.
    EXPECT_FALSE(places(copy->charts[0]->plots[0]->series[2]));
}

TEST(XYPlot, HasTextsForCategories)
{
    static const char *const months[] = {"Jan", "Feb", "Mar"};
    PlotChart c;
    OvgPlot *plot = c.add_type("XY", "Lines and Markers", {{1, 2, 3}});
    ovg_series_set_dim(plot->series[0], 0, ov_data_vector_str_new(months, 3));
    EXPECT_EQ(count(c.draw(400, 300), "\nmarker"), 3u);
    EXPECT_EQ(ends(c.axis(OVG_AXIS_X)), "Jan to Mar");

    // Lines over columns share their categories, whatever X values they have themselves.
    PlotChart both;
    OvgPlot *columns = both.add_type("Column", "Columns", {{1, 2, 3}}),
            *lines = both.add_type("XY", "Lines", {{3, 2, 1}});
    ovg_series_set_dim(columns->series[0], 0, ov_data_vector_str_new(months, 3));
    static const double days[] = {45292, 45323, 45352};
    // First without X values of their own, then with days. Taken as numbers these would stretch
    // the axis beyond 45000.
    for (const bool has_places : {false, true}) {
        if (has_places)
            ovg_series_set_dim(lines->series[0], 0, ov_data_vector_val_new(days, 3));
        both.draw(400, 300);
        EXPECT_EQ(ends(both.axis(OVG_AXIS_X)), "Jan to Mar");
        // Half a category beyond the third, which has the number 2 when counting from 0.
        EXPECT_EQ(both.axis(OVG_AXIS_X)->data_max, 2.5);
    }
}

TEST(XYPlot, LeavesItsAxisWithASeries)
{
    PlotChart c;
    OvgPlot *plot = c.add_type("XY", "Lines", {{1, 2, 3}, {1, 900, 3}});
    c.draw(400, 300);
    OvgSeries *last = plot->series[1];
    ASSERT_TRUE(ovg_object_clear_parent(last));
    // After ovg_object_clear_parent() the reference is the caller's to drop.
    g_object_unref(last);
    c.draw(400, 300);
    EXPECT_EQ(c.axis(OVG_AXIS_Y)->data_max, 3);
}

TEST(XYPlot, GoesByTheKindThatMostOfItsPlacesAre)
{
    const double text = HUGE_VAL; // as cells give it
    // Three of the four years are numbers, so X is a scale and the text drops out along with its
    // 18. Of the names three are texts, so the lone number becomes one of four categories.
    const double years[] = {2021, 2022, 2023, text}, names[] = {text, 45000, text, text};
    PlotChart c;
    OvgSeries *series = c.add_type("XY", "Lines and Markers", {{5, 7, 6, 18}})->series[0]; // the last is their sum
    ovg_series_set_dim(series, 0, ov_data_vector_val_new(years, 4));
    EXPECT_EQ(count(c.draw(400, 300), "\nmarker"), 3u);
    EXPECT_EQ(ends(c.axis(OVG_AXIS_X)), "2020 to 2024");
    EXPECT_EQ(c.axis(OVG_AXIS_X)->ticks.size(), 5u) << "nothing between two years";
    EXPECT_EQ(c.axis(OVG_AXIS_Y)->data_max, 7) << "what isn't drawn stretches no axis";
    ovg_series_set_dim(series, 0, ov_data_vector_val_new(names, 4));
    EXPECT_EQ(count(c.draw(400, 300), "\nmarker"), 4u);
    EXPECT_TRUE(c.axis(OVG_AXIS_X)->discrete);
}

TEST(XYPlot, DrawsErrorsWithinItsAxes)
{
    PlotChart c;
    OvgPlot *plot = c.add_type("XY", "Markers", {{10, -50}});
    OvgSeries *series = plot->series[0];
    const Ref bar(static_cast<OvgErrorBar *>(g_object_new(ovg_error_bar_get_type(), nullptr)));
    bar->type = OVG_ERROR_BAR_PERCENT;
    g_object_set(series, "y-errors", bar.get(), nullptr);
    static const double errors[] = {100}; // one for all
    ovg_series_set_dim(series, 2, ov_data_vector_val_new(errors, 1));
    // Each tick with a label is one path and one text, and each axis line is a path, so the two
    // counts differ by 2 plus the error bars.
    const auto bars = [&] {
        const std::string drawn = c.draw(400, 300);
        return count(drawn, "\npath") - count(drawn, "\ntext") - 2; // without the axes and their ticks
    };
    EXPECT_EQ(bars(), 2u);
    // 100 percent of 10 reaches from 0 to 20, of -50 from -100 to 0.
    EXPECT_EQ(ends(c.axis(OVG_AXIS_Y)), "-120 to 40");
    OvgErrorBar *own = nullptr;
    g_object_get(series, "y-errors", &own, nullptr);
    const Ref held(own);
    double minus, plus;
    ASSERT_TRUE(ovg_error_bar_get_bounds(own, 1, &minus, &plus));
    EXPECT_EQ(std::pair(minus, plus), std::pair(50.0, 50.0));
    // Changes the bar that the series itself uses, as the next count shows.
    own->display = OVG_ERROR_BAR_NO_SIDE;
    EXPECT_EQ(bars(), 0u);
}

TEST(XYPlot, ErrorsDownToZeroLeaveALogarithmicAxisAtItsLowEnd)
{
    PlotChart c;
    OvgSeries *series = c.add_type("XY", "Markers", {{10}})->series[0];
    static const double x[] = {5}, error[] = {5};
    ovg_series_set_dim(series, 0, ov_data_vector_val_new(x, 1));
    ovg_series_set_dim(series, 4, ov_data_vector_val_new(error, 1));
    const Ref bar(static_cast<OvgErrorBar *>(g_object_new(ovg_error_bar_get_type(), nullptr)));
    bar->type = OVG_ERROR_BAR_ABSOLUTE;
    g_object_set(series, "x-errors", bar.get(), nullptr);
    g_object_set(c.axis(OVG_AXIS_X), "map-name", "Log", nullptr);
    const std::string drawn = c.draw(400, 300);
    double high, low, y;
    // The last path is the error bar, from its high end to its low one; of the second point only x
    // is read.
    ASSERT_EQ(sscanf(drawn.c_str() + drawn.rfind("\npath"), " path %lf,%lf %lf", &high, &y, &low), 3);
    // The bar goes from 5 + 5 = 10 down to 5 - 5 = 0, which has no place on a logarithmic axis. It
    // has to run out at the left edge instead of being left out.
    EXPECT_GT(high, 200);
    EXPECT_LT(low, 0);
}

static std::string written(const OvgGraph *graph, xmlDoc *doc)
{
    // The document owns the tree from here on, so the caller frees both with it.
    xmlDocSetRootElement(doc, ovg_object_write_xml(graph, doc));
    XmlText out;
    xml_element_write(out, xmlDocGetRootElement(doc), "");
    return out.text;
}

TEST(Plots, ShowWhatTheirCopiesShowInWhateverOrderTheyCameAndWent)
{
    // "p" adds a pie, "c" columns, "-" takes out the first plot and "x" the X axis; "<" moves the last plot to the front.
    const struct {
        const char *steps;
        size_t axes;
    } cases[] = {{"pc-", 2}, {"cp-", 0}, {"cp", 2}, {"cp<", 0}, {"pc<", 2}, {"c-", 2}, {"c-xc", 2}};
    // The plot in front decides: a pie there means no axes, columns mean two. "cp" has two, "cp<"
    // puts the pie first and has none. Axes stay when the last plot goes ("c-"), and new columns
    // bring back an X axis that was taken out ("c-xc").
    for (const auto &[steps, axes] : cases) {
        PlotChart c;
        const std::vector<OvgPlot *> &plots = c.chart->plots;
        const auto take_out = [](OvgObject *obj) {
            ASSERT_TRUE(ovg_object_clear_parent(obj));
            g_object_unref(obj);
        };
        for (const char step : std::string_view(steps))
            if (step == '-')
                take_out(plots[0]);
            else if (step == 'x')
                take_out(c.axis(OVG_AXIS_X));
            else if (step == '<')
                ovg_object_reorder(plots.back(), true, true);
            else
                c.add_type(step == 'p' ? "Pie" : "Column", step == 'p' ? "Pie" : "Columns", {{1, 3, 2}});
        EXPECT_EQ(c.chart->axes.size(), axes) << steps;
        const std::string drawn = c.draw(400, 300);
        EXPECT_TRUE(axes == 0 || plots.empty() || ovg_axis_is_discrete(c.axis(OVG_AXIS_X))) << steps; // it has names
        const Ref copy(ovg_graph_dup(c.graph.get()));
        // A fresh renderer draws the copy, so nothing kept from the first drawing can help.
        EXPECT_EQ(stub_draw(stub_renderer(copy.get()).get(), 400, 300), drawn) << steps;
    }
}

// Whatever a file says of a chart, it can be drawn.
TEST(Plots, AreDrawnFromDamagedFiles)
{
    gtk_init(nullptr, nullptr);
    std::vector<std::string> seeds;
    const struct {
        const char *family, *type, *scale;
        std::vector<std::vector<double>> series;
    } charts[] = {{"XY", "Lines and Markers", "Log", {{1, 20, 300}, {4, 5, 6}}},
                  {"Bar", "Stacked Bars", "Linear", {{1, 20, 300}, {4, 5, 6}}},
                  {"Pie", "Pie", "", {{1, 20, 300}}}};
    for (const auto &[family, type, scale, series] : charts) {
        PlotChart c;
        const OvgPlot *plot = c.add_type(family, type, series);
        c.add_title("Sales");
        c.add("Legend");
        for (OvgAxis *axis : c.chart->axes) {
            g_object_set(axis, "map-name", scale, "invert-axis", TRUE, "assigned-format-string-XL", "0.0", nullptr);
            // Gives each element of the axis a value: 1 + 9 = 10 for the maximum, 1 for the
            // others.
            for (int i = 0; i < AXIS_ELEM_MAX_ENTRY; ++i)
                ovg_dataset_set_dim(OVG_DATASET(axis), i, ov_data_scalar_val_new(1 + 9 * (i == AXIS_ELEM_MAX)));
            ovg_object_add_by_name(axis, "MajorGrid", nullptr);
        }
        if (g_str_equal(family, "XY")) {
            const Ref bar(static_cast<OvgErrorBar *>(g_object_new(ovg_error_bar_get_type(), nullptr)));
            bar->type = OVG_ERROR_BAR_RELATIVE;
            bar->width = 7;
            g_object_set(plot->series[0], "y-errors", bar.get(), nullptr);
        }
        // The temporary document lives until written() has returned its text.
        seeds.push_back(written(c.graph.get(), Owned<xmlDoc, xmlFreeDoc>(xmlNewDoc(nullptr)).get()));
    }
    const GLogFunc handler = g_log_set_default_handler(
        [](const char *, GLogLevelFlags level, const char *message, void *) {
            if (level & G_LOG_LEVEL_CRITICAL) // there is much to warn of, but nothing may surprise the program
                ADD_FAILURE() << message;
        },
        nullptr);
    fuzz(seeds, [](const std::string &input) {
        const OwnedText text(g_utf8_make_valid(input.data(), gssize(input.size())));
        // Recovery makes a tree of whatever can be read, so that damaged input still reaches the
        // chart's own reader.
        const Owned<xmlDoc, xmlFreeDoc> doc(xmlReadMemory(text.get(), int(strlen(text.get())), nullptr, nullptr,
                                                          XML_PARSE_RECOVER | XML_PARSE_NOERROR | XML_PARSE_NOWARNING));
        xmlNode *root = doc ? xmlDocGetRootElement(doc.get()) : nullptr;
        const Ref<OvgObject> graph(root ? ovg_object_new_from_xml(nullptr, root) : nullptr);
        // The input may have become another object or none at all.
        if (!IS_OVG_GRAPH(graph.get()))
            return;
        const Ref renderer(ovg_renderer_pixbuf_new(static_cast<OvgGraph *>(graph.get())));
        EXPECT_TRUE(ovg_renderer_pixbuf_update(renderer.get(), 200, 150, 1));
        EXPECT_TRUE(ovg_graph_export_to_svg(renderer->model, Ref(gsf_output_memory_new()).get(), 200, 150, 1));
    });
    g_log_set_default_handler(handler, nullptr);
}

TEST(Plots, ComeBackFromFilesWithTheirOwnSettings)
{
    PlotChart c;
    c.add_type("Bar", "Percentage Bars", {{1, 2}});
    OvgPlot *lines = c.add_type("XY", "Lines", {{3, 4}});
    const Ref bar(static_cast<OvgErrorBar *>(g_object_new(ovg_error_bar_get_type(), nullptr)));
    bar->type = OVG_ERROR_BAR_RELATIVE;
    bar->display = OVG_ERROR_BAR_POSITIVE;
    bar->width = 7.5f;
    g_object_set(lines->series[0], "x-errors", bar.get(), nullptr);
    const Owned<xmlDoc, xmlFreeDoc> doc(xmlNewDoc(nullptr)), again(xmlNewDoc(nullptr));
    const std::string text = written(c.graph.get(), doc.get());
    EXPECT_THAT(text, HasSubstr("<property name=\"type\">as_percentage</property>"));
    EXPECT_THAT(text, HasSubstr("error_type=\"relative\" display=\"positive\" width=\"7.5\""));
    const Ref copy(static_cast<OvgGraph *>(ovg_object_new_from_xml(nullptr, xmlDocGetRootElement(doc.get()))));
    ovg_graph_force_update(copy.get()); // which numbers the series, and so colours them
    // Comparing the whole text also covers what was written but isn't named above.
    EXPECT_EQ(written(copy.get(), again.get()), text);
}

static void add_plot(PlotChart &c, const TestBook &book, const char *family, const char *type,
                     std::initializer_list<const char *> columns = {"A1:A3"})
{
    // Without series at first; they are added from the cells below, which is why the graph is
    // updated once more at the end.
    OvgPlot *plot = c.add_type(family, type, {});
    for (const char *column : columns) {
        ParsePos pos;
        OvData *cells = qdl_ov_data_vector_new_expr(
            book.sheet(), qdl_expr_parse_str_simple(column, parse_pos_init_sheet(&pos, book.sheet())));
        qdl_ov_data_set_sheet(cells, book.sheet());
        ovg_series_set_dim(ovg_plot_new_series(plot), 1, cells);
    }
    ovg_graph_force_update(c.graph.get());
}

static void format_column(const TestBook &book, const char *format)
{
    const CellPos first = {0, 0};
    // From A1 down to the row with index 2, which makes A1:A3.
    sv_selection_set(wb_view_cur_sheet_view(book.wbv), &first, 0, 0, 0, 2);
    QdlStyle *style = mstyle_new();
    mstyle_set_format_text(style, format);
    (void)cmd_selection_format(book.wbc, style, nullptr, nullptr);
}

TEST(Plots, WriteNumbersAsTheirCellsDo)
{
    TestBook book("1%\n2%\n1%");
    PlotChart c;
    add_plot(c, book, "Column", "Columns");
    EXPECT_EQ(ends(c.axis(OVG_AXIS_Y)), "0.0% to 2.5%"); // whole percents couldn't be told apart
    format_column(book, "0.000");
    ovg_graph_force_update(c.graph.get());
    EXPECT_EQ(ends(c.axis(OVG_AXIS_Y)), "0.000 to 0.025");
}

TEST(Plots, ShowPercentagesOnlyAmongThemselves)
{
    TestBook book(
        "5% | 200 | $1000 | | 14:03 | 0 | =1-A1\n2% | 100 | $500 | | 9:43 | 0 | =1-A2\n1% | 300 | $800 | | 8:00 | 0");
    // The empty D leaves the percentages of A alone. Beside the plain numbers of B they give way,
    // in either order, and so does G, computed from A. The zeros of F don't count against the
    // times of E, but the numbers of B do. Put beside B and A, the dollars of C win.
    const struct {
        std::initializer_list<const char *> columns;
        const char *ends;
    } cases[] = {{{"A1:A3", "D1:D3"}, "0% to 6%"},
                 {{"A1:A3", "B1:B3"}, "0 to 400"},
                 {{"B1:B3", "E1:E3"}, "0 to 400"},
                 {{"F1:F3", "E1:E3"}, "0:00 to 16:00"},
                 {{"B1:B3", "A1:A3"}, "0 to 400"},
                 {{"G1:G3", "B1:B3"}, "0 to 400"},
                 {{"B1:B3", "A1:A3", "C1:C3"}, "$0 to $1,200"}};
    for (const auto &c : cases) {
        PlotChart chart;
        add_plot(chart, book, "Column", "Columns", c.columns);
        EXPECT_EQ(ends(chart.axis(OVG_AXIS_Y)), c.ends);
    }
}

TEST(Plots, SayWhichDayOrHourItIsWhereTheCellsDoNot)
{
    TestBook hours("7:30\n41:00\n20:15"); // the first cell has a format whose hours end with the day
    PlotChart c;
    add_plot(c, hours, "Column", "Columns");
    // The highest value, 41 hours, needs an axis that counts on past 24.
    EXPECT_EQ(ends(c.axis(OVG_AXIS_Y)), "0:00 to 48:00");

    TestBook laps("48:12.4\n55:02.8"); // without hours, which the axis reaches
    PlotChart l;
    add_plot(l, laps, "Column", "Columns");
    // 55 minutes bring the axis to a full hour, so the labels gain an hours part and keep the
    // decimal of the cells.
    EXPECT_EQ(ends(l.axis(OVG_AXIS_Y)), "0:00:00.0 to 1:00:00.0");

    TestBook days("2001-01-01\n2003-05-01\n2005-02-01");
    // Month names alone would repeat over the four years, so the axis writes whole dates.
    format_column(days, "mmm");
    PlotChart d;
    add_plot(d, days, "XY", "Lines");
    EXPECT_EQ(ends(d.axis(OVG_AXIS_Y)), "1/1/01 to 7/1/05");
}
