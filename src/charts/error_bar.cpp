/*
 * Works out how far error bars reach, draws them, and writes and reads their settings.
 * ovg_error_bar_get_bounds turns the error data of a point into two lengths in the units of the
 * value, where -1 means nothing to draw; ovg_error_bar_get_minmax applies it to all points to find
 * the range. Drawing gets such lengths from its caller and doesn't look at the data. Files hold
 * only what differs from a newly made bar, so the defaults used when making, saving and loading
 * have to agree.
 */
#include "charts/error_bar.h"

#include "charts/xml_out.h"
#include "core/io/xml_node.h"

#include <cmath>

// A bar with these values is saved without the attributes, so they must equal what a new bar gets:
// the width in OvgErrorBarFields and the line width set in `constructed`.
static const float usual_width = 5, usual_line_width = 1;

// The position in each table is the value of the enum, for writing as well as reading. The null
// entries are the defaults of a new bar, which is why leaving them out loses nothing.
static const char *const type_names[] = {nullptr, "absolute", "relative", "percent"}; // none isn't written
static const char *const display_names[] = {"none", "positive", "negative", nullptr}; // nor both

// ---- Asking

OvgErrorBar *ovg_error_bar_dup(const OvgErrorBar *src)
{
    g_return_val_if_fail(IS_OVG_ERROR_BAR(src), nullptr);
    auto *bar = static_cast<OvgErrorBar *>(g_object_new(ovg_error_bar_get_type(), nullptr));
    static_cast<OvgErrorBarFields &>(*bar) = *src;
    // The line above made both bars share one style. The copy gets its own, or a change of colour
    // in one would show in the other.
    bar->style = Ref(ovg_style_dup(src->style.get()));
    return bar;
}

bool ovg_error_bar_is_visible(const OvgErrorBar *bar)
{
    return bar && bar->type != OVG_ERROR_BAR_NONE && bar->display != OVG_ERROR_BAR_NO_SIDE;
}

static OvDataVector *vector_of(const OvgErrorBar *bar, int dim)
{
    // A dimension that is empty or holds something other than a vector gives null, which callers
    // treat as no errors.
    OvData *data = ovg_dataset_get_dim(OVG_DATASET_CONST(bar->series), dim);
    return IS_OV_DATA_VECTOR(data) ? static_cast<OvDataVector *>(data) : nullptr;
}

// One error may be given for all points.
static double error_at(OvDataVector *errors, int index)
{
    // With the errors {2}, every point gets 2; with {2, 3}, point 2 is past the end and gets -1.
    const int len = errors ? ov_data_vector_get_len(errors) : 0;
    if (len == 1)
        index = 0;
    return index < len ? ov_data_vector_get_value(errors, unsigned(index)) : -1;
}

bool ovg_error_bar_get_bounds(const OvgErrorBar *bar, int index, double *minus, double *plus)
{
    *minus = *plus = -1;
    // Both results are already -1 here, so a caller that ignores the return value still finds
    // nothing to draw.
    g_return_val_if_fail(IS_OVG_ERROR_BAR(bar), false);
    if (bar->type == OVG_ERROR_BAR_NONE || !bar->series || !ovg_series_is_valid(bar->series))
        return false;
    OvDataVector *values = vector_of(bar, bar->values_dim);
    if (!values || index < 0 || index >= ov_data_vector_get_len(values))
        return false;
    const double value = ov_data_vector_get_value(values, unsigned(index));
    if (!std::isfinite(value))
        return false;
    OvDataVector *above = vector_of(bar, bar->errors_dim), *below = vector_of(bar, bar->errors_dim + 1);
    // Without data of their own, the errors downwards are those upwards, which makes the bar
    // symmetric.
    const bool is_below = below && ov_data_vector_get_len(below) > 0;
    *plus = error_at(above, index);
    *minus = is_below ? error_at(below, index) : *plus;
    // Gives the factor from an error to a length. For the value 200, a percent error of 5 gives 5
    // * 200 / 100 = 10; if the errors' format ends in "%", the number behind "5%" is 0.05 and 0.05
    // * 200 gives the same 10. The absolute value keeps lengths positive for negative values.
    const auto unit = [&](OvDataVector *errors) {
        const OvFormat *format = errors ? ov_data_preferred_fmt(reinterpret_cast<const OvData *>(errors)) : nullptr;
        const bool is_part =
            bar->type == OVG_ERROR_BAR_RELATIVE || (format && ov_format_as_XL(format, false).ends_with('%')); // "10%"
        return bar->type == OVG_ERROR_BAR_ABSOLUTE ? 1 : is_part ? std::fabs(value) : std::fabs(value) / 100;
    };
    // Each side is scaled by the format of the vector it came from. Errors that are NaN, infinite,
    // zero or negative become -1.
    for (const auto &[error, errors] : {std::pair(minus, is_below ? below : above), {plus, above}})
        *error = std::isfinite(*error) && *error > 0 ? *error * unit(errors) : -1;
    // True says that the point has a usable value; both lengths may still be -1.
    return true;
}

void ovg_error_bar_get_minmax(const OvgErrorBar *bar, double *min, double *max)
{
    *min = DBL_MAX;
    *max = -DBL_MAX;
    g_return_if_fail(IS_OVG_ERROR_BAR(bar));
    // Without values the result stays an empty range, with the minimum above the maximum, which
    // changes nothing when it is merged with others.
    OvDataVector *values = bar->series && ovg_series_is_valid(bar->series) ? vector_of(bar, bar->values_dim) : nullptr;
    if (!values)
        return;
    const int len = ov_data_vector_get_len(values);
    // Starts from the bare values, so that points without errors count too.
    ov_data_vector_get_minmax(values, min, max);
    for (int i = 0; i < len; ++i) {
        double minus, plus;
        if (!ovg_error_bar_get_bounds(bar, i, &minus, &plus))
            continue;
        // A missing side is -1 and is raised to 0: the value 10 with -1 down and 3 up spans 10 to
        // 13.
        const double value = ov_data_vector_get_value(values, unsigned(i));
        *min = std::min(*min, value - std::max(minus, 0.0));
        *max = std::max(*max, value + std::max(plus, 0.0));
    }
}

// ---- Drawing

void ovg_error_bar_render(const OvgErrorBar *bar, OvgRenderer *renderer, const OvgAxisMap *x_map,
                          const OvgAxisMap *y_map, double x, double y, double minus, double plus, bool horizontal)
{
    g_return_if_fail(IS_OVG_ERROR_BAR(bar));
    // The sides are bits, so OVG_ERROR_BAR_BOTH passes both tests.
    const bool has_plus = plus > 0 && bar->display & OVG_ERROR_BAR_POSITIVE;
    const bool has_minus = minus > 0 && bar->display & OVG_ERROR_BAR_NEGATIVE;
    if (!has_plus && !has_minus)
        return;
    // From here on everything is reckoned along the bar and across it, and one code serves both
    // directions.
    const OvgAxisMap *along = horizontal ? x_map : y_map, *across = horizontal ? y_map : x_map;
    const double value = horizontal ? x : y;
    // A side that isn't drawn ends at the point itself.
    const double end = ovg_axis_map_to_canvas(along, has_plus ? value + plus : value);
    double start = ovg_axis_map_to_canvas(along, has_minus ? value - minus : value);
    // A logarithmic axis has no place for zero and what lies below: the bar leaves it at its low end.
    if (std::fabs(start) == DBL_MAX) {
        // From the value to ten times the value is one decade on such an axis; the start is put a
        // thousand decades the other way. With the point at 300 and the next decade at 250, it
        // becomes 300 + 1000 * 50 = 50300. The sign follows the direction of the axis.
        const double place = ovg_axis_map_to_canvas(along, value);
        start = place + 1000 * (place - ovg_axis_map_to_canvas(along, 10 * value));
    }
    const double middle = ovg_axis_map_to_canvas(across, horizontal ? y : x);

    const auto pt2r_along = horizontal ? ovg_renderer_pt2r_x : ovg_renderer_pt2r_y;
    const auto pt2r_across = horizontal ? ovg_renderer_pt2r_y : ovg_renderer_pt2r_x;
    const double half = pt2r_across(renderer, bar->width) / 2;
    OvgPath path;
    // Takes places as along and across, and swaps them for a vertical bar. Each call begins a new
    // piece of the path.
    const auto add_line = [&](double along1, double across1, double along2, double across2) {
        horizontal ? path.move_to(along1, across1) : path.move_to(across1, along1);
        horizontal ? path.line_to(along2, across2) : path.line_to(across2, along2);
    };
    add_line(end, middle, start, middle);
    // Caps no longer than the line is wide wouldn't stand out and are left out. At the usual 5 and
    // 1 points, with equal scales both ways, they are drawn.
    if (2 * half > pt2r_along(renderer, bar->style->line.width)) {
        if (has_plus)
            add_line(end, middle - half, end, middle + half);
        if (has_minus)
            add_line(start, middle - half, start, middle + half);
    }
    ovg_renderer_push_style(renderer, bar->style.get());
    ovg_renderer_draw_sharp_path(renderer, path);
    ovg_renderer_pop_style(renderer);
}

// ---- Files

static void save(const OvgPersist *gp, OvgXmlOut &out)
{
    const auto *bar = reinterpret_cast<const OvgErrorBar *>(gp);
    out.attribute("type", G_OBJECT_TYPE_NAME(bar));
    if (const char *name = type_names[bar->type])
        out.attribute("error_type", name);
    if (const char *name = display_names[bar->display])
        out.attribute("display", name);
    if (bar->width != usual_width)
        out.attribute("width", number_as_text(bar->width).c_str());
    if (bar->style->line.width != usual_line_width)
        out.attribute("line_width", number_as_text(bar->style->line.width).c_str());
    if (bar->style->line.color != OV_COLOR_BLACK)
        out.attribute("color", ov_color_as_str(bar->style->line.color).c_str());
}

// An unknown name leaves the value as it is.
template <class Kind>
static void read_name(const xmlNode *node, const char *attribute, const char *const names[4], Kind *kind)
{
    const std::optional<std::string> text = xml_node_get_cstr(node, attribute);
    // "percent" matches at position 3 and becomes OVG_ERROR_BAR_PERCENT. The null entry is
    // skipped, as it has no name to compare.
    for (int i = 0; text && i < 4; ++i)
        if (names[i] && *text == names[i])
            *kind = Kind(i);
}

static bool load(OvgPersist *gp, xmlNode *node)
{
    auto *bar = reinterpret_cast<OvgErrorBar *>(gp);
    read_name(node, "error_type", type_names, &bar->type);
    read_name(node, "display", display_names, &bar->display);
    double number;
    // `number` has a value only when the call succeeds. A missing attribute leaves the bar's
    // setting alone, so loading expects a newly made bar.
    if (xml_node_get_double(node, "width", &number))
        bar->width = float(number);
    if (xml_node_get_double(node, "line_width", &number))
        bar->style->line.width = float(number);
    if (const std::optional<std::string> color = xml_node_get_cstr(node, "color"))
        bar->style->line.color = ov_color_from_str(color->c_str());
    return true;
}

GType ovg_error_bar_get_type()
{
    static const GType type = [] {
        const GType made = object_class_register<OvgErrorBar, OvgErrorBarFields, OvgErrorBarClass>(
            "OvgErrorBar", G_TYPE_OBJECT, [](OvgErrorBarClass *klass) {
                klass->constructed = [](GObject *object) {
                    auto *bar = static_cast<OvgErrorBar *>(object);
                    // Each bar has a style from the start; saving, loading and drawing use it
                    // without asking.
                    bar->style = Ref(ovg_style_new());
                    bar->style->line.width = usual_line_width;
                    bar->style->line.color = OV_COLOR_BLACK;
                };
            });
        object_class_implement<OvgPersistIface>(made, ovg_persist_get_type(), [](OvgPersistIface *iface) {
            iface->dom_load = load;
            persist_save_with<save>(iface);
        });
        return made;
    }();
    return type;
}
