/*
 * Draws the plot area's background and the lines at an axis's ticks, each through a view class
 * whose render function reads the model object behind the view. The background is one styled
 * rectangle. A line object finds its axis and chart through its parents, takes the ticks of its
 * own kind, and draws straight lines for X and Y axes or rings for radial ones. The two model
 * classes name their view type and initial style when the class is set up.
 */
#include "charts/grid.h"

#include "base/property.h"
#include "charts/axis.h"
#include "charts/chart.h"
#include "charts/renderer.h"
#include "charts/theme.h"

#include <cmath>
#include <numbers>

// ---- The background

static void render_grid(OvgView *view, const OvgViewAllocation *bbox)
{
    const auto *grid = static_cast<const OvgGrid *>(view->model);
    const OvgViewAllocation &area = view->allocation;
    const double right = area.x + area.w, bottom = area.y + area.h;
    ovg_renderer_push_style(view->renderer, grid->style.get());
    ovg_renderer_draw_sharp_polygon(view->renderer,
                                    {{{area.x, area.y, true},
                                      {area.x, bottom, false},
                                      {right, bottom, false},
                                      {right, area.y, false},
                                      {area.x, area.y, false}}},
                                    false);
    ovg_renderer_pop_style(view->renderer);
    // The base render comes last, so that whatever it draws lies over the background. Peeking is
    // enough, because a derived class keeps its parent class alive.
    static_cast<OvgViewClass *>(g_type_class_peek(ovg_view_get_type()))->render(view, bbox);
}

namespace
{
struct OvgGridView : OvgView {};
} // namespace

static GType grid_view_get_type()
{
    static const GType type = object_class_derive<OvgGridView, OvgViewClass>(
        "OvgGridView", ovg_view_get_type(), [](OvgViewClass *klass) { klass->render = render_grid; });
    return type;
}

GType ovg_grid_get_type()
{
    static const GType type =
        object_class_derive<OvgGrid, OvgGridClass>("OvgGrid", ovg_styled_object_get_type(), [](OvgGridClass *klass) {
            klass->view_type = grid_view_get_type();
            klass->init_style = [](OvgStyledObject *obj, OvgStyle *style) {
                // Only the parts that the rectangle in render_grid can show are active.
                style->active_parts = OVG_STYLE_OUTLINE | OVG_STYLE_FILL;
                ovg_theme_fillin_style(ovg_object_get_theme(obj), style, obj, 0, false);
            };
        });
    return type;
}

// ---- The lines at an axis's ticks

bool ovg_grid_line_is_minor(const OvgGridLine *line)
{
    g_return_val_if_fail(IS_OVG_GRID_LINE(line), false);
    return line->is_minor;
}

// Around the centre, through all spokes.
static void render_rings(OvgRenderer *renderer, OvgAxis *axis, const OvgChart *chart, const OvgViewAllocation &area,
                         const std::vector<double> &values)
{
    // The upper bound of the circular axis, rounded, is the number of spokes. Without such an axis
    // it stays 0 and no ring is drawn.
    const std::vector<OvgAxis *> circular = ovg_chart_get_axis(chart, OVG_AXIS_CIRCULAR);
    double min = 0, max = 0;
    if (!circular.empty())
        ovg_axis_get_bounds(circular[0], &min, &max);
    const double spokes = std::rint(max);
    // Fewer than three spokes enclose no area. Written this way round, the test also turns away
    // NaN.
    if (!(spokes > 2))
        return;
    const double cx = area.x + area.w / 2, cy = area.y + area.h / 2;
    // The map runs from 0 at the centre to half the shorter side, so that the axis fits into the
    // area both ways.
    const OwnedAxisMap map(ovg_axis_map_new(axis, 0, std::min(area.w, area.h) / 2));
    for (const double value : values) {
        const double radius = ovg_axis_map_to_canvas(map.get(), value);
        OvgPath ring;
        ring.move_to(cx, cy - radius);
        // Goes clockwise from the top, as y grows downwards. With 4 spokes the angles are 0, pi/2,
        // pi and 3pi/2: right, bottom, left and the top again, which closes the ring.
        for (int k = 1; k <= spokes; ++k) {
            const double angle = (2 * k / spokes - 0.5) * std::numbers::pi;
            ring.line_to(cx + radius * std::cos(angle), cy + radius * std::sin(angle));
        }
        ovg_renderer_draw_path(renderer, ring);
    }
}

static void render_line(OvgView *view, const OvgViewAllocation *)
{
    const auto *line = static_cast<const OvgGridLine *>(view->model);
    // The views are nested like the models: line, axis, chart. The view two levels up is therefore
    // taken for the chart's, whose plot area bounds the lines.
    g_return_if_fail(IS_OVG_AXIS(line->parent));
    auto *axis = static_cast<OvgAxis *>(line->parent);
    g_return_if_fail(IS_OVG_CHART(axis->parent));
    g_return_if_fail(view->parent != nullptr);
    g_return_if_fail(view->parent->parent != nullptr);
    const OvgViewAllocation &area = *ovg_chart_view_get_plot_area(view->parent->parent);
    OvgRenderer *renderer = view->renderer;

    std::vector<double> values;
    for (const OvgAxisTick &tick : ovg_axis_get_ticks(axis))
        if (tick.kind == (line->is_minor ? OVG_AXIS_TICK_MINOR : OVG_AXIS_TICK_MAJOR))
            values.push_back(tick.mark);
    // Returns before the style is pushed, so that push and pop stay paired.
    if (values.empty() || ovg_renderer_line_size(renderer, line->style->line.width) <= 0)
        return;

    ovg_renderer_push_style(renderer, line->style.get());
    const bool is_x = axis->type == OVG_AXIS_X;
    if (axis->type == OVG_AXIS_RADIAL)
        render_rings(renderer, axis, static_cast<OvgChart *>(axis->parent), area, values);
    else if (is_x || axis->type == OVG_AXIS_Y) {
        // The Y map starts at the bottom and has a negative length, so that it runs upwards: with
        // y = 10 and h = 200, from 210 to 10.
        const OwnedAxisMap map(is_x ? ovg_axis_map_new(axis, area.x, area.w)
                                    : ovg_axis_map_new(axis, area.y + area.h, -area.h));
        // Far from any place, so that the first line is drawn.
        double last = -DBL_MAX;
        for (const double value : values) {
            const double place = ovg_axis_map_to_canvas(map.get(), value);
            // The distance is to the last line drawn, not to the last value: places 10, 10.4, 10.8
            // and 11.2 give lines at 10 and 11.2. It is absolute because places can fall as values
            // grow, as on a Y axis.
            if (std::fabs(place - last) < 1) // an axis may have tens of thousands of categories
                continue;
            last = place;
            OvgPath path;
            is_x ? path.move_to(place, area.y) : path.move_to(area.x, place);
            is_x ? path.line_to(place, area.y + area.h) : path.line_to(area.x + area.w, place);
            ovg_renderer_draw_sharp_path(renderer, path);
        }
    }
    ovg_renderer_pop_style(renderer);
}

namespace
{
struct OvgGridLineView : OvgView {};
} // namespace

static GType line_view_get_type()
{
    static const GType type = object_class_derive<OvgGridLineView, OvgViewClass>(
        "OvgGridLineView", ovg_view_get_type(), [](OvgViewClass *klass) { klass->render = render_line; });
    return type;
}

GType ovg_grid_line_get_type()
{
    static const GType type = object_class_register<OvgGridLine, OvgGridLineFields, OvgGridLineClass>(
        "OvgGridLine", ovg_styled_object_get_type(), [](OvgGridLineClass *klass) {
            klass->view_type = line_view_get_type();
            klass->init_style = [](OvgStyledObject *obj, OvgStyle *style) {
                style->active_parts = OVG_STYLE_LINE;
                ovg_theme_fillin_style(ovg_object_get_theme(obj), style, obj, 0, false);
            };
            // render_line picks its ticks by is_minor, so a change of it has to be announced.
            object_class_properties<OvgGridLine>(
                klass, {Property<OvgGridLine>::field<&OvgGridLineFields::is_minor>(property_boolean("is_minor"))},
                [](OvgGridLine *line) { ovg_object_emit_changed(line, false); });
        });
    return type;
}
