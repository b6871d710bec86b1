/*
 * Lays out charts through the stub renderer, which gives its drawing as lines of text, and
 * compares the places in them. StubChart builds the graph, undress removes what would blur the
 * sums, and texts keeps only the written words. The expected numbers rest on the stub's fixed
 * letters, 6 wide and 10 high. The last test measures time instead of places.
 */
#include "charts/axis.h"
#include "charts/persist.h"
#include "charts/series.h"
#include "support/stub_renderer.h"
#include "support/test_book.h"

#include <gmock/gmock.h>

#include <sstream>

using testing::HasSubstr;
using testing::Not;

// Without outline, background and the room that they take.
static void undress(OvgObject *obj)
{
    // Only for styled objects, as the cast is unchecked. The changes go into a copy, which is then
    // set as a property.
    const Ref style(ovg_style_dup(static_cast<OvgStyledObject *>(obj)->style.get()));
    style->outline.width = -1;
    style->fill.type = OVG_FILL_STYLE_NONE;
    g_object_set(obj, "style", style.get(), nullptr);
}

TEST(ChartLayout, TitlesTakeStripsOneAfterTheOther)
{
    StubChart c;
    undress(c.graph.get());
    undress(c.chart);
    OvgObject *first = c.add_title("01234"), *second = c.add_title("0123456789"), *third = c.add_title("low");
    for (OvgObject *title : {first, second, third})
        undress(title);
    ovg_object_set_pos(first, OVG_POS_EAST | OVG_POS_ALIGN_CENTER);
    ovg_object_set_pos(third, OVG_POS_SOUTH | OVG_POS_ALIGN_END);
    // 30 by 10 at the right, 60 by 10 over the 66 that are left, 18 by 10 below.
    const std::string drawn = c.draw(100, 100);
    // The first title has the full height, (100 - 10) / 2 = 45. The second is centred over the
    // width that is left, (66 - 60) / 2 = 3, and the third ends there, 66 - 18 = 48.
    EXPECT_THAT(drawn, HasSubstr("text 70,45 \"01234\"\ntext 3,0 \"0123456789\"\ntext 48,90 \"low\""));
    // The renderer's own view is that of the graph; its first child belongs to the chart.
    const OvgView *view = c.renderer->view->children[0];
    // Each strip is its title and a gap of 4. Above and below that takes 14 each, 100 - 28 = 72,
    // and at the right 34, 100 - 34 = 66.
    EXPECT_EQ(view->residual.y, 14);
    EXPECT_EQ(view->residual.h, 72);
    EXPECT_EQ(view->residual.w, 66);
}

TEST(ChartLayout, ATitleBesideThePlotGoesOnInFurtherLines)
{
    StubChart c;
    OvgObject *title = c.add_title("Warm water at 3 m (C)");
    ovg_object_set_pos(title, OVG_POS_WEST | OVG_POS_ALIGN_CENTER);
    // In one line the title would be 21 * 6 = 126 wide, which a page of 200 could hold. Beside the
    // plot it is broken all the same, while below the plot it stays whole.
    EXPECT_THAT(c.draw(200, 100), HasSubstr("\"Warm water at\n3 m (C)\""));
    ovg_object_set_pos(title, OVG_POS_SOUTH | OVG_POS_ALIGN_CENTER);
    EXPECT_THAT(c.draw(200, 100), HasSubstr("\"Warm water at 3 m (C)\""));
}

// What was written, with its place.
static std::string texts(const std::string &drawn)
{
    std::string texts;
    std::istringstream lines(drawn);
    // A text that itself contains a line break keeps only its first line here, since the next one
    // does not begin with "text ".
    for (std::string line; std::getline(lines, line);)
        if (line.starts_with("text "))
            texts += line.substr(5) + "\n";
    return texts;
}

TEST(ChartLayout, AxesMakeRoomForTheirLabels)
{
    StubChart c;
    undress(c.graph.get());
    undress(c.chart);
    c.add_series(c.add_plot(), {0, 1000});
    // Labels are centred on their ticks, and the outermost ones stay on the page.
    EXPECT_EQ(texts(c.draw(200, 100)),
              "28.24,89.88 \"1\"\n197,89.88 \"2\"\n"
              "23.12,85.76 \"0\"\n23.12,72.3 \"200\"\n23.12,58.84 \"400\"\n23.12,45.38 \"600\"\n"
              "23.12,31.92 \"800\"\n23.12,18.46 \"1000\"\n23.12,5 \"1200\"\n");
    g_object_set(c.axis(OVG_AXIS_Y), "pos-str", "high", nullptr);
    // The labels change sides in mirror image: 200 - 23.12 = 176.88.
    EXPECT_THAT(texts(c.draw(200, 100)), HasSubstr("\n176.88,5 \"1200\"\n"));
    EXPECT_EQ(texts(c.draw(20, 10)), ""); // no room for anything
    // On a low page there is room for every other one.
    EXPECT_THAT(texts(c.draw(200, 70)), HasSubstr("\"0\"\n176.88,38.84 \"400\"\n"));
}

TEST(ChartLayout, AxesCrossWherePeopleSay)
{
    StubChart c;
    c.add_series(c.add_plot(), {-50, 50, 20});
    // The cross point is set on the axis along which it is measured: a value on Y moves the line
    // of the X axis. Settings stay from one call to the next.
    const auto cross = [&](OvgAxisType type, double place) {
        ovg_dataset_set_dim(OVG_DATASET(c.axis(type)), AXIS_ELEM_CROSS_POINT, ov_data_scalar_val_new(place));
        return c.draw(200, 100);
    };
    EXPECT_THAT(cross(OVG_AXIS_Y, 0), HasSubstr("\npath 25.9033,45.38 193.337,45.38\n"));      // where its "0" stands
    EXPECT_THAT(cross(OVG_AXIS_X, 2), HasSubstr("\npath 109.62,82.0967 109.62,8.66331\n"));    // above the "2"
    // Since 99 is off the scale, the line falls back to the low end of the Y axis.
    EXPECT_THAT(cross(OVG_AXIS_Y, 99), HasSubstr("\npath 25.9033,81.9767 193.337,81.9767\n")); // there is no such place
}

TEST(ChartLayout, AreasAtAPointAreFoundByTheirObjects)
{
    StubChart c;
    c.add_title("Sales");
    // The search below goes by the places that this drawing gives to the views.
    c.draw(200, 100);
    OvgObject *found = nullptr;
    std::string name;
    ASSERT_TRUE(ovg_view_info_at_point(c.renderer->view.get(), 100, 12, nullptr, &found, &name));
    EXPECT_EQ(name, "Title1");
    ASSERT_TRUE(ovg_view_info_at_point(c.renderer->view.get(), 100, 80, nullptr, &found, nullptr));
    EXPECT_EQ(found, c.chart);
    // The page is 200 wide, so x = 200 lies just beyond it.
    EXPECT_FALSE(ovg_view_info_at_point(c.renderer->view.get(), 200, 80, nullptr, &found, nullptr));
}

TEST(ChartLayout, SecondAxesSayNothingUntilAPlotUsesThem)
{
    StubChart c;
    c.add_series(c.add_plot(), {0, 1000});
    // The only plot stays on the first Y axis, which leaves this one without values to label.
    c.add("Y-Axis");
    EXPECT_THAT(c.draw(200, 100), Not(HasSubstr("##")));
}

TEST(ChartLayout, NamesAreLeftOutEvenlyOrEndInDots)
{
    // Names are thinned out at equal steps when they do not fit. Two long ones are cut in the
    // middle instead, both to 14 letters, with the ends kept that tell them apart.
    const struct {
        std::vector<const char *> names;
        double width;
        const char *shown;
    } cases[] = {
        {{"January", "February", "March", "April", "May", "June"}, 400, "January February March April May June "},
        {{"January", "February", "March", "April", "May", "June"}, 250, "January March May "},
        {{"Department of Finance", "Department of Arts"}, 220, "Depart…Finance Departmen…Arts "},
        {{"University of Goa", "University of Hue", "University of Ulm", "University of Bonn", "University of Kiel"},
         440,
         "University of Goa University of Ulm University of Kiel "}, // cut, they would read alike
        {{"2022", "2023", "2024"}, 70, "2022 2024 "},
    };
    for (const auto &[names, width, shown] : cases) {
        StubChart c;
        ovg_series_set_dim(c.add_series(c.add_plot(), std::vector<double>(names.size())), 0,
                           ov_data_vector_str_new(names.data(), unsigned(names.size())));
        // Without labels on the Y axis, the texts of the drawing are the names alone.
        g_object_set(c.axis(OVG_AXIS_Y), "major-tick-labeled", FALSE, nullptr);
        std::string written;
        std::istringstream lines(texts(c.draw(width, 100)));
        for (std::string line; std::getline(lines, line);)
            written += line.substr(line.find('"') + 1, line.rfind('"') - line.find('"') - 1) + " ";
        EXPECT_EQ(written, shown);
    }
}

TEST(ChartLayout, NamesBelowEachOtherAreCutWhereTheyAreAlike)
{
    // A width of 90 holds 15 letters, just enough for "University…Bonn", and "College" stays
    // whole. A width of 24 holds 4, so the common beginning goes first and then the end, as in
    // "…Bo…".
    const struct {
        double width;
        std::vector<std::string> shown;
    } cases[] = {{300, {"University of Goa", "University of Ulm", "University of Bonn", "College"}},
                 {90, {"University…Goa", "University…Ulm", "University…Bonn", "College"}},
                 {24, {"…Goa", "…Ulm", "…Bo…", "Col…"}}};
    StubChart c;
    c.draw(100, 100);
    const Ref style(ovg_style_new());
    // Outside a drawing nobody has set a style, so the test pushes one and pops it again.
    ovg_renderer_push_style(c.renderer.get(), style.get());
    // At 300 nothing is cut, so the first row also serves as the input of the others.
    for (const auto &[width, shown] : cases)
        EXPECT_EQ(ovg_renderer_fit_names(c.renderer.get(), cases[0].shown, width), shown) << width;
    ovg_renderer_pop_style(c.renderer.get());
}

// Eight times as many take about eight times as long, from the file to the drawing.
TEST(Layout, OfThousandsOfPartsTakesTimeByTheirNumber)
{
    core_start();
    // Registers the type, so that the reader can find "StubPlot" by its name.
    stub_plot_get_type();
    for (const auto &[before, part, after] :
         {std::tuple("", "<OvgObject role=\"Chart\"/>", ""),
          {"<OvgObject role=\"Chart\">", "<OvgObject role=\"Y-Axis\"/>",
           "<OvgObject role=\"Plot\" type=\"StubPlot\"><OvgObject role=\"Series\"/></OvgObject></OvgObject>"}}) {
        // The text is built before the clock starts, and the result is taken before doc and graph
        // are destroyed. What counts is parsing, building the objects, layout and drawing.
        const auto processor_time = [&](int count) {
            std::string text = std::string("<OvgObject type=\"OvgGraph\">") + before;
            for (int i = 0; i < count; ++i)
                text += part;
            text += std::string(after) + "</OvgObject>";
            const clock_t start = clock();
            const Owned<xmlDoc, xmlFreeDoc> doc(xmlReadMemory(text.data(), int(text.size()), nullptr, nullptr, 0));
            const Ref graph(static_cast<OvgGraph *>(ovg_object_new_from_xml(nullptr, xmlDocGetRootElement(doc.get()))));
            stub_draw(stub_renderer(graph.get()).get(), 4000, 3000);
            return clock() - start;
        };
        // At least 10 ms, since a very short first reading would make the limit meaninglessly
        // small.
        const clock_t few = std::max<clock_t>(processor_time(500), CLOCKS_PER_SEC / 100);
        // With 8 times the parts, linear work takes about 8 times as long and quadratic work about
        // 64 times. The limit of 60 lies below the latter and leaves much room for noise.
        EXPECT_LT(processor_time(4000), 60 * few) << part;
    }
}
