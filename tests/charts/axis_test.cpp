/*
 * Tests the bounds, steps, ticks and labels that an axis works out, and where it places values on
 * the page. Each case builds a StubChart, gives a plot its values and updates the graph, after
 * which the axis can be asked. Fixed elements and formats are then set on the axis, and most
 * answers must follow at once without another update. Linear axes also appear with dates and
 * times, next to logarithmic and discrete ones.
 */
#include "base/text.h"
#include "charts/axis.h"
#include "charts/series.h"
#include "support/stub_renderer.h"

#include <gtest/gtest.h>

// "0 to 9 by 1" of the Y axis over these values.
static std::string range_text(const OvgAxis *axis)
{
    double min, max;
    if (!ovg_axis_get_bounds(axis, &min, &max))
        return "none";
    return text_printf("%g to %g by %g", min, max, ovg_axis_get_entry(axis, AXIS_ELEM_MAJOR_TICK, nullptr));
}

static std::string labels(const OvgAxis *axis)
{
    std::string text;
    // Ticks without a label, such as the minor ones, are passed over.
    for (const OvgAxisTick &tick : ovg_axis_get_ticks(axis))
        if (tick.label)
            text += (text.empty() ? "" : " ") + *tick.label;
    return text;
}

// Sets an element as a person's choice, which comes before the automatic value. Setting nullptr as
// the element makes it automatic again.
static void fix(OvgAxis *axis, OvgAxisElem elem, double value)
{
    ovg_dataset_set_dim(OVG_DATASET(axis), elem, ov_data_scalar_val_new(value));
}

static size_t ticks(const OvgAxis *axis)
{
    return ovg_axis_get_ticks(axis).size();
}

TEST(LinearAxis, ChoosesRoundBoundsBeyondTheData)
{
    // Bounds are multiples of the step and leave room past the data: {0, 8} ends at 9, and {0, 9}
    // at 10 with a step of 2. Zero becomes a bound when the data are near it for their spread, as
    // with {1, 3}, but not for {105, 123}, which starts at 100. Equal values still get a range.
    const struct {
        std::vector<double> values;
        const char *range;
    } cases[] = {
        {{0, 8}, "0 to 9 by 1"},         {{0, 9}, "0 to 10 by 2"},     {{100, 101}, "99.8 to 101.2 by 0.2"},
        {{105, 123}, "100 to 125 by 5"}, {{-3, 4}, "-4 to 5 by 1"},    {{-5, -5}, "-6 to 0 by 1"},
        {{1, 3}, "0 to 3.5 by 0.5"},     {{0.3, 7.8}, "0 to 8 by 1"},  {{1001, 1009}, "1000 to 1010 by 1"},
        {{5, 5}, "0 to 6 by 1"},         {{0, 100}, "0 to 120 by 20"}, {{-100, -90}, "-102 to -88 by 2"},
        {{-7, -5}, "-7.5 to 0 by 0.5"},  {{0, 0}, "0 to 1.2 by 0.2"},
    };
    for (const auto &[values, range] : cases) {
        StubChart c;
        c.add_series(c.add_plot(), values);
        ovg_graph_force_update(c.graph.get());
        EXPECT_EQ(range_text(c.axis(OVG_AXIS_Y)), range);
    }
}

TEST(LinearAxis, LabelsBothOfItsEnds)
{
    StubChart c;
    c.add_series(c.add_plot(), {100, 101});
    ovg_graph_force_update(c.graph.get());
    // From 99.8 to 101.2 are 7 steps of 0.2 and so 8 labels. As 0.2 has no exact binary form, the
    // last sum may miss the bound slightly and must still count.
    EXPECT_EQ(labels(c.axis(OVG_AXIS_Y)), "99.8 100 100.2 100.4 100.6 100.8 101 101.2");
}

TEST(LinearAxis, GoesByTheCalendarAndTheClock)
{
    // Values are days, with the time of day as the fraction: 481 / 1440 is 8:01. Steps of months
    // and years follow the calendar, so two months are told as 61 days and 20 years as 20 * 365.25
    // = 7305, while the labels stay on the first of a month. The format limits the step: the same
    // seven seconds go by a minute under h:mm and by two seconds under h:mm:ss.
    const struct {
        std::vector<double> values; // days
        const char *format, *labels, *step;
    } cases[] = {
        {{38322, 38324}, "d.m.yyyy", "30.11.2004 1.12.2004 2.12.2004 3.12.2004 4.12.2004", "1"},
        {{38322, 38322}, "d.m.yyyy", "29.11.2004 30.11.2004 1.12.2004 2.12.2004 3.12.2004", "1"},
        {{38000, 38200}, "d.m.yyyy", "1.1.2004 1.3.2004 1.5.2004 1.7.2004 1.9.2004", "61"},
        {{1000, 38000}, "yyyy", "1900 1920 1940 1960 1980 2000 2020", "7305"},
        {{38322.3, 38322.7}, "d hh:mm", "1 06:00 1 08:00 1 10:00 1 12:00 1 14:00 1 16:00 1 18:00", "2:00"},
        {{0.1, 0.8}, "h:mm", "0:00 2:00 4:00 6:00 8:00 10:00 12:00 14:00 16:00 18:00 20:00", "2:00"},
        {{0.1, 2.4}, "[h]:mm", "0:00 12:00 24:00 36:00 48:00 60:00", "12:00"},
        {{481 / 1440., 488 / 1440.}, "h:mm", "8:00 8:02 8:04 8:06 8:08 8:10", "0:02"},
        {{28801 / 86400., 28808 / 86400.}, "h:mm", "8:00 8:01", "0:01"},
        {{28801 / 86400., 28808 / 86400.}, "h:mm:ss", "8:00:00 8:00:02 8:00:04 8:00:06 8:00:08 8:00:10", "0:00:02"},
        {{50520.5 / 86400, 53400.5 / 86400},
         "h:mm:ss.0",
         "14:00:00.0 14:15:00.0 14:30:00.0 14:45:00.0 15:00:00.0",
         "0:15:00"},
        {{61.8 / 86400, 64.3 / 86400}, "m:ss.0", "1:01.5 1:02.0 1:02.5 1:03.0 1:03.5 1:04.0 1:04.5", "0:00:00.500"},
    };
    for (const auto &[values, format, expected, step] : cases) {
        StubChart c;
        c.add_series(c.add_plot(), values);
        ovg_graph_force_update(c.graph.get());
        OvgAxis *y = c.axis(OVG_AXIS_Y);
        g_object_set(y, "assigned-format-string-XL", format, nullptr);
        EXPECT_EQ(labels(y), expected);
        const double length = ovg_axis_get_entry(y, AXIS_ELEM_MAJOR_TICK, nullptr);
        EXPECT_EQ(axis_entry_text(y, AXIS_ELEM_MAJOR_TICK, length), step);
        // The text of a step must read back as the same step. Text that can't be read counts as 0,
        // which no step here is, so it fails.
        EXPECT_NEAR(axis_entry_read(y, AXIS_ELEM_MAJOR_TICK, step).value_or(0), length, 1e-12);
    }
}

TEST(LinearAxis, LabelsWhatAPersonFixes)
{
    StubChart c;
    c.add_series(c.add_plot(), {0, 9});
    ovg_graph_force_update(c.graph.get());
    OvgAxis *y = c.axis(OVG_AXIS_Y);
    EXPECT_EQ(labels(y), "0 2 4 6 8 10");
    fix(y, AXIS_ELEM_MAJOR_TICK, 5); // no multiple of the automatic minor step
    EXPECT_EQ(labels(y), "0 5 10");
    // The fixed step of 5 stays while the maximum moves from the automatic 10 to 40.
    fix(y, AXIS_ELEM_MAX, 40);
    EXPECT_EQ(labels(y), "0 5 10 15 20 25 30 35 40");
    ovg_dataset_set_dim(OVG_DATASET(y), AXIS_ELEM_MAX, nullptr);
    // Removing the fixed maximum brings back the automatic one, and the fixed step is left alone.
    EXPECT_EQ(labels(y), "0 5 10");
}

TEST(LinearAxis, HasNoTicksWhenThereWouldBeTooMany)
{
    StubChart c;
    c.add_series(c.add_plot(), {0, 9});
    ovg_graph_force_update(c.graph.get());
    OvgAxis *y = c.axis(OVG_AXIS_Y);
    // From 0 to 10 a step of 0.02 makes 500 steps and 501 ticks, while 0.01 would make 1001 and
    // gives none. Zero, negative and vanishing steps must also end with no ticks, rather than
    // counting on without an end.
    for (const auto &[minor, expected] : {std::pair(0.02, 501u), {0.01, 0u}, {0.0, 0u}, {-1.0, 0u}, {1e-300, 0u}}) {
        fix(y, AXIS_ELEM_MINOR_TICK, minor);
        EXPECT_EQ(ticks(y), expected) << minor;
    }
}

TEST(LogAxis, GoesByPowersOfTen)
{
    // A decade has 9 ticks, plus one at the very end: 1 to 10000 is 4 * 9 + 1 = 37. Over the 12
    // decades of the second case, every other one is labelled. A negative value has no logarithm,
    // so {-5, 50} gets bounds from 50 and starts at 0.1.
    const struct {
        std::vector<double> values;
        const char *labels;
        size_t ticks;
    } cases[] = {
        {{3, 4000}, "1 10 100 1000 10000", 37},
        {{0.001, 1e9}, "0.001 0.1 10 1000 100000 10000000 1000000000", 109},
        {{100, 100}, "100 1000", 10},
        {{-5, 50}, "0.1 1 10 100", 28},
    };
    for (const auto &[values, expected, n] : cases) {
        StubChart c;
        c.add_series(c.add_plot(), values);
        g_object_set(c.axis(OVG_AXIS_Y), "map-name", "LOG", nullptr);
        ovg_graph_force_update(c.graph.get());
        EXPECT_EQ(labels(c.axis(OVG_AXIS_Y)), expected);
        EXPECT_EQ(ticks(c.axis(OVG_AXIS_Y)), n);
        g_object_set(c.axis(OVG_AXIS_Y), "assigned-format-string-XL", "0%", nullptr);
        // The step counts decades and isn't a value on the axis, so the percent format must not
        // turn 2 into 200%.
        EXPECT_EQ(axis_entry_text(c.axis(OVG_AXIS_Y), AXIS_ELEM_MAJOR_TICK, 2), "2"); // decades
    }
}

TEST(DiscreteAxis, LabelsEveryNthCategory)
{
    // The step is the number of categories over 20, rounded up: 21 / 20 gives 2, and 65535 / 20 =
    // 3276.75 gives 3277.
    for (const auto &[span, step] : {std::pair(20, 1.0), {21, 2.0}, {29, 2.0}, {65535, 3277.0}}) {
        StubChart c;
        c.add_series(c.add_plot(), std::vector<double>(size_t(span)));
        ovg_graph_force_update(c.graph.get());
        EXPECT_EQ(ovg_axis_get_entry(c.axis(OVG_AXIS_X), AXIS_ELEM_MAJOR_TICK, nullptr), step);
    }
}

TEST(DiscreteAxis, IgnoresBoundsThatWereFixedForNumbers)
{
    StubChart c;
    c.add_series(c.add_plot(), {1, 2, 3});
    // A maximum left from a numeric axis would mean a billion categories here, so the axis has to
    // keep to the three it has.
    fix(c.axis(OVG_AXIS_X), AXIS_ELEM_MAX, 1e9);
    ovg_graph_force_update(c.graph.get());
    EXPECT_EQ(labels(c.axis(OVG_AXIS_X)), "1 2 3");
}

TEST(Axis, ForgetsThePlotThatGaveItsLabels)
{
    static const char *const names[] = {"north", "south"};
    StubChart c;
    OvgPlot *plot = c.add_plot();
    // This plot stays in the chart when the first is taken out.
    c.add_plot();
    ovg_series_set_dim(c.add_series(plot, {1, 2}), 0, ov_data_vector_str_new(names, 2));
    ovg_graph_force_update(c.graph.get());
    OvgAxis *x = c.axis(OVG_AXIS_X);
    OvgPlot *source;
    ASSERT_NE(ovg_axis_get_labels(x, &source), nullptr);
    EXPECT_EQ(source, plot);
    EXPECT_EQ(labels(x), "north south");
    // Taking the plot out of the chart leaves its last reference to the caller, and the unref ends
    // it. The axis must then give neither its labels nor a pointer to it.
    ASSERT_TRUE(ovg_object_clear_parent(plot));
    g_object_unref(plot);
    EXPECT_EQ(ovg_axis_get_labels(x, &source), nullptr);
    EXPECT_EQ(source, nullptr);
}

TEST(Axis, PlacesValuesOnThePage)
{
    StubChart c;
    c.add_series(c.add_plot(), {0, 8});
    ovg_graph_force_update(c.graph.get());
    OvgAxis *y = c.axis(OVG_AXIS_Y); // 0 to 9
    // Makes a new map for each call, so that it sees the properties set since the last one. The
    // axis begins at 100 and runs 90 up the page, as y grows downwards.
    const auto place = [y](double value) {
        const OwnedAxisMap map(ovg_axis_map_new(y, 100, -90));
        return ovg_axis_map_to_canvas(map.get(), value);
    };
    // Nine units over 90 are 10 each, so 2 is at 100 - 20 = 80. Inverted, it is counted from the
    // other end: 10 + 20 = 30.
    EXPECT_DOUBLE_EQ(place(2), 80);
    g_object_set(y, "invert-axis", TRUE, nullptr);
    EXPECT_DOUBLE_EQ(place(2), 30);
    g_object_set(y, "map-name", "Log", nullptr);
    ovg_graph_force_update(c.graph.get()); // 0.01 to 10
    // Three decades over 90 are 30 each. The axis is still inverted, so 0.1, one decade above
    // 0.01, is at 10 + 30 = 40.
    EXPECT_NEAR(place(0.1), 40, 1e-9);
    // Zero has no logarithm and gets the lowest double as its place, not an infinity or NaN.
    EXPECT_EQ(place(0), -DBL_MAX);
}
