/*
 * Checks that graphs survive being written, read and copied. written goes through an XML document,
 * streamed through the gsf writer, and read builds a graph from the text of either. The yardstick
 * is the text of written: a graph that was read back or duplicated has to give the same text
 * again. Further tests cover plots of unknown type, input that is refused and the spelling of
 * booleans.
 */
#include "charts/persist.h"

#include "base/text.h"
#include "charts/axis.h"
#include "charts/label.h"
#include "charts/series.h"
#include "core/file/xml_document.h"
#include "support/stub_renderer.h"
#include "support/test_book.h"

#include <gsf/gsf-output-memory.h>

#include <gtest/gtest.h>

static std::string written(const OvgObject *obj)
{
    const Owned<xmlDoc, xmlFreeDoc> doc(xmlNewDoc(nullptr));
    // The document takes over the element and frees it together with itself.
    xmlDocSetRootElement(doc.get(), ovg_object_write_xml(obj, doc.get()));
    XmlText out;
    xml_element_write(out, xmlDocGetRootElement(doc.get()), "");
    return out.text;
}

static std::string streamed(const OvgObject *obj)
{
    const Ref memory(gsf_output_memory_new());
    const Ref xml(gsf_xml_out_new(memory.get()));
    ovg_object_write_xml_sax(obj, xml.get());
    // The length is passed along because the bytes need not end in a zero.
    return {reinterpret_cast<const char *>(gsf_output_memory_get_bytes(GSF_OUTPUT_MEMORY(memory.get()))),
            size_t(gsf_output_size(memory.get()))};
}

static Ref<OvgGraph> read(const std::string &text)
{
    // Blank text between elements is dropped, so indentation does not turn into nodes. If the root
    // names a refused type, the result is null.
    const Owned<xmlDoc, xmlFreeDoc> doc(
        xmlReadMemory(text.data(), int(text.size()), nullptr, nullptr, XML_PARSE_NOBLANKS));
    return Ref(static_cast<OvgGraph *>(ovg_object_new_from_xml(nullptr, xmlDocGetRootElement(doc.get()))));
}

namespace
{
// An XY chart whose Y axis has a title, a fixed maximum and another format, whose background is deleted, and whose third
// point has a look of its own.
struct EditedChart : StubChart {
    EditedChart()
    {
        OvgSeries *series = add_series(add_plot(), {1, 2, 1234567.25, 4});
        // The & must be written as &amp; and come back as a plain character.
        ovg_series_set_dim(series, -1, ov_data_scalar_str_new("Sales & more"));
        // Set by hand to the number of values, so that the point with index 2, the third counted
        // from zero, lies within the series.
        series->num_elements = 4;
        OvgObject *point = ovg_object_restore_by_role(series, ovg_object_find_role_by_name(series, "Point"), nullptr);
        g_object_set(point, "index", 2, nullptr);
        OvgAxis *y = axis(OVG_AXIS_Y);
        ovg_dataset_set_dim(OVG_DATASET(ovg_object_add_by_name(y, "Label", nullptr)), 0, ov_data_scalar_str_new("kg"));
        ovg_dataset_set_dim(OVG_DATASET(y), AXIS_ELEM_MAX, ov_data_scalar_val_new(50));
        g_object_set(y, "assigned-format-string-XL", "0.00", "invert-axis", TRUE, nullptr);
        ovg_chart_drop_grid(chart);
        add("Legend");
    }
};
struct LatePlot : OvgPlot {};
} // namespace

TEST(ChartFile, KeepsWhatAPersonChose)
{
    const EditedChart c;
    const std::string text = written(c.graph.get());
    for (const char *part :
         {"<property name=\"invert-axis\">TRUE</property>", "role=\"Point\"", ">kg<", ">Sales &amp; more<",
          "<dimension id=\"1\" type=\"OvDataVectorVal\">1 2 1234567.25 4</dimension>"})
        EXPECT_NE(text.find(part), std::string::npos) << part;
    EXPECT_EQ(text.find("role=\"Grid\""), std::string::npos);
    EXPECT_EQ(written(read(text).get()), text);
    // The streamed text is not compared directly, only what it yields once it is read and written
    // again.
    EXPECT_EQ(written(read(streamed(c.graph.get())).get()), text);
    EXPECT_EQ(written(Ref(ovg_graph_dup(c.graph.get())).get()), text);
}

TEST(ChartFile, KeepsThePlotsOnTheirAxes)
{
    StubChart c;
    c.add_series(c.add_plot(), {1, 2});
    OvgObject *second_axis = c.add("Y-Axis");
    c.add_series(c.add_plot(), {1000, 2000}); // takes the axis that has none
    c.add_series(c.add_plot(), {3, 4});
    // Gives for each plot the index of its Y axis, one digit per plot. "010" means that the first
    // and third plots share the first axis while the second has the other.
    const auto numbers = [](const OvgGraph *graph) {
        std::string found;
        const OvgChart *chart = graph->charts[0];
        const std::vector<OvgAxis *> axes = ovg_chart_get_axis(chart, OVG_AXIS_Y);
        for (const OvgPlot *plot : chart->plots)
            found += std::to_string(std::ranges::find(axes, plot->axis[OVG_AXIS_Y]) - axes.begin());
        return found;
    };
    EXPECT_EQ(c.chart->plots[1]->axis[OVG_AXIS_Y], second_axis);
    EXPECT_EQ(ovg_axis_get_pos(static_cast<OvgAxis *>(second_axis)), OVG_AXIS_AT_HIGH);
    EXPECT_EQ(numbers(c.graph.get()), "010");
    EXPECT_EQ(numbers(Ref(ovg_graph_dup(c.graph.get())).get()), "010");
    const std::string text = written(c.graph.get());
    EXPECT_EQ(numbers(read(text).get()), "010");
    // A plot on the first axis has no entry for it. It lands there anyway when read, as the "010"
    // above shows.
    EXPECT_EQ(text.find("axis\">0<"), std::string::npos);
    StubChart late;
    late.add_series(late.add_plot(), {1, 2});
    late.add_series(late.add_plot(), {1000, 2000});
    OvgObject *later = late.add("Y-Axis"); // for the newest plot
    EXPECT_EQ(numbers(late.graph.get()), "01");
    // Unlike the only X axis of a chart, a Y axis can go while a plot uses it if another is left.
    // The plot then moves over, and "01" becomes "00".
    EXPECT_TRUE(ovg_object_is_deletable(later));
    ovg_object_clear_parent(later);
    g_object_unref(later);
    EXPECT_EQ(numbers(late.graph.get()), "00");
}

TEST(ChartFile, KeepsPlotsOfMissingModules)
{
    const EditedChart c;
    std::string text = written(c.graph.get());
    const std::string known = "\"StubPlot\"";
    // Renames the first plot type in the text to one that no test registers.
    text.replace(text.find(known), known.size(), "\"LostPlot\"");
    const Ref graph = read(text);
    // No plot is made for the unknown type, yet its part of the text is kept and comes out
    // unchanged by all three ways.
    EXPECT_TRUE(graph->charts[0]->plots.empty());
    EXPECT_EQ(written(graph.get()), text);
    EXPECT_EQ(written(read(streamed(graph.get())).get()), text);
    EXPECT_EQ(written(Ref(ovg_graph_dup(graph.get())).get()), text);
}

TEST(ChartFile, ShowsPlotsWhoseModuleComesLater)
{
    const EditedChart c;
    const std::string text = written(c.graph.get()), known = "\"StubPlot\"", late = "\"LatePlot\"";
    const std::string later = std::string(text).replace(text.find(known), known.size(), late);
    const Ref graph = read(later);
    // The type is still unknown at this point, so trying again must change nothing.
    ovg_read_again();
    EXPECT_TRUE(graph->charts[0]->plots.empty());
    // A type stays registered as long as the process runs, so no test that needs "LatePlot" to be
    // missing may come after this.
    object_class_derive<LatePlot, OvgPlotClass>("LatePlot", stub_plot_get_type(), nullptr);
    // Now the kept text becomes a plot inside the graph that already exists.
    ovg_read_again();
    EXPECT_EQ(graph->charts[0]->plots.size(), 1u);
    EXPECT_EQ(written(graph.get()), later);
}

TEST(ChartFile, ReadsNothingHarmful)
{
    core_start();
    // Being known to the type system is not enough: neither base classes nor foreign objects nor a
    // plain number may come out of a file.
    for (const char *type : {"OvgPlot", "OvgObject", "GObject", "GtkButton", "gint", "OvData"})
        EXPECT_FALSE(read(text_printf("<OvgObject type=\"%s\"/>", type))) << type;
    // A plot without a type, dimension numbers that the axis does not have and data of the bare
    // base type are passed over one by one. The graph around them is still read, with no data
    // registered.
    const Ref graph =
        read("<OvgObject type=\"OvgGraph\"><OvgObject role=\"Chart\"><OvgObject role=\"Plot\"/>"
             "<OvgObject role=\"X-Axis\"><data><dimension id=\"-3\" type=\"OvDataScalarVal\">1</dimension>"
             "<dimension id=\"5\" type=\"OvDataScalarVal\">1</dimension>"
             "<dimension id=\"1\" type=\"OvData\">1</dimension></data></OvgObject></OvgObject></OvgObject>");
    ASSERT_TRUE(graph);
    EXPECT_TRUE(ovg_graph_get_data(graph.get()).empty());
    // A series with data but no plot around it still has to be read.
    const Ref series(
        read("<OvgObject type=\"OvgSeries\"><data><dimension id=\"0\" type=\"OvDataScalarVal\">1</dimension>"
             "</data></OvgObject>"));
    EXPECT_TRUE(series);
}

TEST(ChartFile, ReadsBooleansAsPeopleWriteThem)
{
    StubChart c;
    c.add_plot();
    OvgAxis *x = c.axis(OVG_AXIS_X);
    for (const auto &[text, expected] :
         {std::pair("", true), {"yes", true}, {"True", true}, {"1", true}, {"no", false}, {"0", false}}) {
        // Starts from the opposite value, so the expected one can only come from the call. An
        // empty text counts as true.
        x->inverted = !expected;
        ovg_object_set_arg("invert-axis", text, x);
        EXPECT_EQ(x->inverted, expected) << text;
    }
}
