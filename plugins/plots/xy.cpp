// Points at their X and Y values, with lines, markers and error bars.

#include "base/property.h"
#include "charts/error_bar.h"
#include "charts/persist.h"
#include "plots.h"

#include <glib/gi18n-lib.h>
#include <gtk/gtk.h>

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <optional>

// The values are places in the dimensions array below, so both lists must keep the same order.
// Only Y is required, as Points numbers the values when X is missing.
enum { X_VALUES, Y_VALUES, Y_ERRORS_UP, Y_ERRORS_DOWN, X_ERRORS_UP, X_ERRORS_DOWN };
static const OvgSeriesDimDesc dimensions[] = {{N_("X"), OVG_DIM_OPTIONAL, false, OVG_DIM_INDEX},
                                              {N_("Y"), OVG_DIM_REQUIRED, false, OVG_DIM_VALUE},
                                              {N_("Y plus errors"), OVG_DIM_HIDDEN, false, OVG_DIM_VALUE},
                                              {N_("Y minus errors"), OVG_DIM_HIDDEN, false, OVG_DIM_VALUE},
                                              {N_("X plus errors"), OVG_DIM_HIDDEN, false, OVG_DIM_VALUE},
                                              {N_("X minus errors"), OVG_DIM_HIDDEN, false, OVG_DIM_VALUE}};

namespace
{
// How new series look.
struct XYPlotFields {
    // Both are read in new_series_look when a series joins the plot, so changing them later leaves
    // the series already there as they look. The properties in xy_plot_get_type repeat these
    // defaults and must agree with them.
    bool has_lines = true, has_markers = true;
};
struct XYPlot : OvgPlot, XYPlotFields {};
struct XYView : OvgPlotView {};

struct XYSeriesFields {
    // Each is the series' own copy, which error_bar fills in with a pointer back to the series and
    // the dimensions to read.
    Ref<OvgErrorBar> x_errors, y_errors; // or null
};
struct XYSeries : OvgSeries, XYSeriesFields {};
} // namespace

static XYSeries *series_of(OvgObject *obj)
{
    return static_cast<XYSeries *>(obj);
}

// Among names there may be one that reads as a number or a date, and below numbers the word "Total".
static bool has_numbers(OvDataVector *xs)
{
    if (object_is_a(xs, ov_data_vector_str_get_type())) // it can't be asked for them
        return false;
    // Infinite values are weighed against finite ones, and NaN counts on neither side. A tie goes
    // to the numbers: 5 and inf count as numbers, while 5, inf and inf don't, nor do values
    // without a finite one.
    const std::span values(ov_data_vector_get_values(xs), size_t(ov_data_vector_get_len(xs)));
    const auto numbers = std::ranges::count_if(values, [](double x) { return std::isfinite(x); });
    return numbers > 0 && numbers >= std::ranges::count_if(values, [](double x) { return std::isinf(x); });
}

// Texts in place of X values are categories, as those of columns, unless a series has numbers; null: there are none.
static OvDataVector *categories(const OvgPlot *plot)
{
    OvDataVector *found = nullptr, *last = nullptr;
    for (const OvgSeries *series : plot->series) {
        OvDataVector *xs = series_vector(series, X_VALUES);
        // An empty vector neither gives categories nor rules them out. Skipping the vector seen
        // just before saves counting its values again and can't change the result, since it was
        // already found to hold no numbers.
        if (!xs || xs == last || ov_data_vector_get_len(xs) == 0) // mostly all have the same
            continue;
        // One series with numbers decides for the whole plot, even when texts were found before
        // it.
        if (has_numbers(xs))
            return nullptr;
        last = xs;
        if (!found)
            found = xs;
    }
    return found;
}

// Lines over columns stand at the columns' categories, in their order.
static bool stands_at_categories(const OvgPlot *plot)
{
    const OvgAxis *axis = plot->axis[OVG_AXIS_X];
    return categories(plot) || (axis && std::ranges::any_of(ovg_axis_contributors(axis), [](OvgPlot *other) {
                                    // Another XY plot is asked for its categories and not for its
                                    // bounds. Its axis_get_bounds calls stands_at_categories
                                    // again, so two XY plots on one axis would keep asking each
                                    // other without end.
                                    if (object_is_a(other, xy_plot_get_type()))
                                        return categories(other) != nullptr;
                                    OvgPlotBoundInfo bounds = {};
                                    ovg_plot_get_axis_bounds(other, OVG_AXIS_X, &bounds);
                                    return bounds.is_discrete;
                                }));
}

namespace
{
// Without X values, or with texts beside another series' numbers, the points are numbered. Whether they stand at categories is
// asked once for the whole plot.
struct Points {
    // Bounds and drawing have to pass the same has_categories, or the points would land beside the
    // places the axis was made for.
    Points(const OvgSeries *series, bool has_categories)
        : has_categories(has_categories), ys(series_numbers(series, Y_VALUES))
    {
        OvDataVector *own = has_categories ? nullptr : series_vector(series, X_VALUES);
        if (own && has_numbers(own))
            xs = series_numbers(series, X_VALUES);
    }
    // With X values the shorter list sets the count, so 5 X values and 3 Y values make 3 points.
    // Without them there is a point for each Y value.
    size_t size() const { return xs.empty() ? ys.size() : std::min(xs.size(), ys.size()); }
    // Numbering starts at 0 at categories and at 1 otherwise. A series with X values 10, 20 and 30
    // drawn over columns therefore stands at 0, 1 and 2, because the constructor leaves xs empty
    // there.
    double x(size_t i) const { return xs.empty() ? double(i + !has_categories) : xs[i]; }

    const bool has_categories;
    // The spans don't own their values, so a Points object must not outlive a change of the
    // series' data. It is made anew for each update, bounds request and drawing.
    const std::span<const double> ys;
    std::span<const double> xs;
};
} // namespace

// ---- Axes

static void widen(OvgPlotBoundInfo *bounds, double min, double max)
{
    // A reversed range from DBL_MAX to -DBL_MAX leaves the bounds untouched, so a series without
    // any placed point needs no special case.
    bounds->minimum = std::min(bounds->minimum, min);
    bounds->maximum = std::max(bounds->maximum, max);
}

static OvData *axis_get_bounds(OvgPlot *plot, OvgAxisType type, OvgPlotBoundInfo *bounds)
{
    const bool has_categories = stands_at_categories(plot);
    if (type == OVG_AXIS_X && has_categories) {
        bounds->is_discrete = true;
        // A category reaches half a step to either side of its number, so 4 points give -0.5 to
        // 3.5. A series without points is passed over, as it would add a range from -0.5 to -0.5.
        for (const OvgSeries *series : plot->series)
            if (const size_t points = Points(series, true).size())
                widen(bounds, -0.5, double(points) - 0.5);
        // This is null when the categories come from another plot on the axis and not from this
        // one.
        return categories(plot);
    }
    // What isn't drawn doesn't count: a point needs both values, and logarithms need positive ones.
    const bool log_x = is_logarithmic(plot, OVG_AXIS_X), log_y = is_logarithmic(plot, OVG_AXIS_Y);
    const auto has_place = [](double value, bool is_log) { return std::isfinite(value) && (!is_log || value > 0); };
    for (OvgSeries *base : plot->series) {
        const XYSeries *series = series_of(base);
        const int dim = type == OVG_AXIS_X ? X_VALUES : Y_VALUES;
        const OvgErrorBar *errors = (type == OVG_AXIS_X ? series->x_errors : series->y_errors).get();
        const bool has_errors = ovg_error_bar_is_visible(errors), is_log = type == OVG_AXIS_X ? log_x : log_y;
        const Points points(series, has_categories);
        double min = DBL_MAX, max = -DBL_MAX;
        for (size_t i = 0; i < points.size(); ++i) {
            const double x = points.x(i), y = points.ys[i], value = type == OVG_AXIS_X ? x : y;
            if (!has_place(x, log_x) || !has_place(y, log_y))
                continue;
            min = std::min(min, value);
            max = std::max(max, value);
            double minus, plus;
            // The value itself was counted above, so a point whose error bar has no bounds still
            // widens the range.
            if (!has_errors || !ovg_error_bar_get_bounds(errors, int(i), &minus, &plus))
                continue;
            // A negative length counts as none. A value of 3 with plus 2 and minus 5 gives the
            // range from -2 to 5. On a logarithmic axis -2 has no place, so the lower end stays at
            // 3.
            max = std::max(max, value + std::max(plus, 0.0));
            if (const double low = value - std::max(minus, 0.0); !is_log || low > 0)
                min = std::min(min, low);
        }
        widen(bounds, min, max);
        bounds_take_format(bounds, series, dim);
    }
    return nullptr;
}

// ---- Drawing

static void render_errors(OvgRenderer *renderer, const OvgErrorBar *bar, const OvgAxisMap *x_map,
                          const OvgAxisMap *y_map, const Points &points, bool horizontal)
{
    if (!ovg_error_bar_is_visible(bar))
        return;
    for (size_t i = 0; i < points.size(); ++i) {
        double minus, plus;
        // The bar looks up the errors by the number of the point, so points must keep the order of
        // the series.
        if (ovg_error_bar_get_bounds(bar, int(i), &minus, &plus))
            ovg_error_bar_render(bar, renderer, x_map, y_map, points.x(i), points.ys[i], minus, plus, horizontal);
    }
}

static void render_series(OvgView *view, const XYSeries *series, const Points &points, const OvgAxisMap *x_map,
                          const OvgAxisMap *y_map)
{
    OvgRenderer *renderer = view->renderer;
    const OvgViewAllocation &area = view->allocation;
    // Nothing may return between this push and the pop below, or the clip would stay in force for
    // whatever is drawn next.
    ovg_renderer_clip_push(renderer, &area);
    render_errors(renderer, series->x_errors.get(), x_map, y_map, points, true);
    render_errors(renderer, series->y_errors.get(), x_map, y_map, points, false);

    // A point without a place, such as a missing value, parts the line in two.
    const auto place = [&](size_t i) {
        // Values that aren't finite skip the map and get DBL_MAX, which the last test takes for
        // having no place. A NaN from the map fails that test too.
        const double x = points.x(i), y = points.ys[i];
        const OvgPathPoint at = {std::isfinite(x) ? ovg_axis_map_to_canvas(x_map, x) : DBL_MAX,
                                 std::isfinite(y) ? ovg_axis_map_to_canvas(y_map, y) : DBL_MAX, false};
        return std::fabs(at.x) < DBL_MAX && std::fabs(at.y) < DBL_MAX ? std::optional(at) : std::nullopt;
    };
    StyledPoints styles(renderer, series);
    if (ovg_style_is_line_visible(series->style.get())) {
        // Where no marker shows it, a value alone between missing ones is a dash as wide as one.
        const double dash = ovg_style_is_marker_visible(series->style.get()) ? 0 : ovg_renderer_pt2r_x(renderer, 5);
        OvgPath line;
        line.points.reserve(points.size());
        bool joined = false;
        const auto end_part = [&] {
            // If the last point of the open part is also its start, the part is a single point and
            // is stretched around its place: at 100 with a dash of 6 it runs from 97 to 103. With
            // markers shown the dash is 0 and the point stays as it is.
            if (std::exchange(joined, false) && dash > 0 && line.points.back().is_start) {
                line.points.back().x -= dash / 2;
                line.line_to(line.points.back().x + dash, line.points.back().y);
            }
        };
        // The first point after a gap starts a new part. Y values 1, missing, 3 and 4 give a lone
        // point and then a line from the third to the fourth.
        for (size_t i = 0; i < points.size(); ++i)
            if (const auto at = place(i))
                line.points.push_back({at->x, at->y, !std::exchange(joined, true)});
            else
                end_part();
        // No gap follows the last part, so it has to be ended here to get its dash.
        end_part();
        ovg_renderer_draw_path(renderer, line);
    }
    // The clip is lifted before the markers, as it would cut those at the edge. In its place
    // is_within leaves out the points outside the area.
    ovg_renderer_clip_pop(renderer);
    // When single points can have styles of their own, one of them may show a marker though the
    // series shows none, so the loop has to run.
    if (!styles.may_differ() && !ovg_style_is_marker_visible(series->style.get()))
        return;

    // The markers of points at the edge reach beyond it.
    const auto is_within = [](double place, double start, double length) {
        return start - 0.5 <= place && place <= start + length + 0.5;
    };
    // This is the last point that wasn't skipped, not simply the one before. In a row of points
    // 0.2 apart those at 0, 0.6 and 1.2 are kept, where comparing neighbours would drop all but
    // the first.
    std::optional<OvgPathPoint> last;
    for (size_t i = 0; i < points.size(); ++i) {
        const auto at = place(i);
        if (!at || !is_within(at->x, area.x, area.w) || !is_within(at->y, area.y, area.h))
            continue;
        // One marker hides another that lies in the same place.
        if (last && std::fabs(at->x - last->x) < 0.5 && std::fabs(at->y - last->y) < 0.5)
            continue;
        if (ovg_style_is_marker_visible(styles.use(unsigned(i))))
            ovg_renderer_draw_marker(renderer, at->x, at->y);
        last = at;
    }
}

static void render(OvgView *view, const OvgViewAllocation *)
{
    const auto *plot = static_cast<const OvgPlot *>(view->model);
    OvgAxis *x_axis = plot->axis[OVG_AXIS_X], *y_axis = plot->axis[OVG_AXIS_Y];
    if (!x_axis || !y_axis)
        return;
    const OvgViewAllocation &area = view->allocation;
    const OwnedAxisMap x_map(ovg_axis_map_new(x_axis, area.x, area.w));
    // Canvas Y grows downwards, so the map starts at the bottom edge and runs by a negative
    // length. In an area that begins at 10 and is 200 high, it goes from 210 up to 10.
    const OwnedAxisMap y_map(ovg_axis_map_new(y_axis, area.y + area.h, -area.h));
    if (!ovg_axis_map_is_valid(x_map.get()) || !ovg_axis_map_is_valid(y_map.get()))
        return;
    const bool has_categories = stands_at_categories(plot);
    for (OvgSeries *series : plot->series)
        render_series(view, series_of(series), Points(series, has_categories), x_map.get(), y_map.get());
}

// ---- Series

// The series has a bar of its own, which knows whose errors it shows.
template <auto field, int values_dim, int errors_dim>
static Property<XYSeries> error_bar(const char *name)
{
    return {persistent(property_object(name, ovg_error_bar_get_type())),
            [](XYSeries *series, const GValue *value) {
                const auto *bar = static_cast<const OvgErrorBar *>(g_value_get_object(value));
                // One bar set on two series becomes two copies, as each has to name its own series
                // and dimensions. Setting null takes the bar away.
                series->*field = Ref(bar ? ovg_error_bar_dup(bar) : nullptr);
                if (OvgErrorBar *own = (series->*field).get()) {
                    own->series = series;
                    own->values_dim = values_dim;
                    own->errors_dim = errors_dim;
                }
                ovg_object_request_update(series);
                ovg_object_emit_changed(series, false);
            },
            [](XYSeries *series, GValue *value) { g_value_set_object(value, (series->*field).get()); }};
}

static void populate_editor(OvgSeries *series, GtkWidget *notebook, OvgDataAllocator *dalloc, QdlCmdContext *cc)
{
    const auto add = [&](const char *property, bool horizontal, const char *title) {
        if (GtkWidget *page = ovg_error_bar_prefs(series, property, horizontal, dalloc, cc))
            gtk_notebook_append_page(GTK_NOTEBOOK(notebook), page, gtk_label_new(title));
    };
    // The names must be those under which series_get_type installs the properties.
    add("y-errors", false, _("Y Error Bars"));
    add("x-errors", true, _("X Error Bars"));
}

static void new_series_look(OvgObject *obj, bool was_set)
{
    // The inherited handler runs first and the look is laid over what it leaves. It is taken from
    // the base class by type, because the object's own class would lead back to this function.
    static_cast<OvgObjectClass *>(g_type_class_peek(ovg_series_get_type()))->parent_changed(obj, was_set);
    const XYSeries *series = series_of(obj);
    if (!was_set || !series->plot)
        return;
    const auto *plot = static_cast<const XYPlot *>(series->plot);
    series->style->line.width = 1; // more than the lines of the grid, on paper and when enlarged
    if (!plot->has_lines)
        series->style->line.dash = OV_LINE_NONE;
    if (!plot->has_markers) {
        // The automatic choice is turned off as well, so that the shape set next is the one that
        // counts.
        series->style->marker.auto_shape = false;
        ov_marker_set_shape(series->style->marker.marker_object.get(), OV_MARKER_NONE);
    }
}

static GType series_get_type()
{
    static const GType type = object_class_register<XYSeries, XYSeriesFields, OvgSeriesClass>(
        "OvgXYSeries", ovg_series_get_type(), [](OvgSeriesClass *klass) {
            klass->element_type = styled_point_get_type();
            klass->parent_changed = new_series_look;
            klass->populate_editor = populate_editor;
            klass->update = [](OvgObject *obj) {
                // Numeric X values can limit the points, while at categories only Y does: 3 X
                // values and 5 Y values make 3 points or 5. The plot is asked only when all is the
                // larger, since otherwise its answer changes nothing.
                const size_t placed = Points(series_of(obj), false).size(), all = Points(series_of(obj), true).size();
                series_updated(series_of(obj),
                               placed < all && stands_at_categories(series_of(obj)->plot) ? all : placed);
            };
            object_class_properties<XYSeries>(
                klass, {error_bar<&XYSeriesFields::x_errors, X_VALUES, X_ERRORS_UP>("x-errors"),
                        error_bar<&XYSeriesFields::y_errors, Y_VALUES, Y_ERRORS_UP>("y-errors")});
        });
    return type;
}

// ---- The plot

static GType view_get_type()
{
    static const GType type = object_class_derive<XYView, OvgPlotViewClass>(
        "OvgXYView", ovg_plot_view_get_type(), [](OvgPlotViewClass *klass) { klass->render = render; });
    return type;
}

GType xy_plot_get_type()
{
    static const GType type = object_class_register<XYPlot, XYPlotFields, OvgPlotClass>(
        "OvgXYPlot", ovg_plot_get_type(), [](OvgPlotClass *klass) {
            klass->view_type = view_get_type();
            klass->type_name = [](const OvgObject *) { return N_("PlotXY"); };
            // The count is taken from the array, so a new dimension needs just its entry there and
            // in the enum.
            klass->desc = {1, G_MAXINT, OVG_STYLE_LINE | OVG_STYLE_MARKER, unsigned(std::size(dimensions)), dimensions};
            klass->series_type = series_get_type();
            klass->axis_set_pref = [](const OvgPlot *) { return OVG_AXIS_SET_XY; };
            klass->axis_set_is_valid = [](const OvgPlot *, OvgAxisSet set) { return set == OVG_AXIS_SET_XY; };
            klass->axis_set_assign = [](OvgPlot *, OvgAxisSet set) { return set == OVG_AXIS_SET_XY; };
            klass->axis_get_bounds = axis_get_bounds;
            using P = Property<XYPlot>;
            object_class_properties<XYPlot>(
                klass,
                {P::field<&XYPlotFields::has_lines>(persistent(property_boolean("default-style-has-lines", true))),
                 P::field<&XYPlotFields::has_markers>(
                     persistent(property_boolean("default-style-has-markers", true)))});
        });
    return type;
}
