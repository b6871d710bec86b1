/*
 * Divides a chart's area among its axes, plots and grid, and draws them in layers. size_allocate
 * lets the outlined parent lay out first and works on the residual that this leaves. For X and Y
 * axes, allocate_axes cuts strips off it and returns the inner rectangle, which the plots and the
 * grid then get and which is kept as plot_area. render reads that rectangle back to decide whether
 * the specially positioned children can be drawn, so a layout has to come before a drawing.
 */
#include "charts/axis_view.h"
#include "charts/chart.h"
#include "charts/grid.h"
#include "charts/outlined_view.h"

static bool is_axis(const OvgView *view)
{
    return view->model->position == OVG_POS_SPECIAL && IS_OVG_AXIS(view->model);
}

static OvgAxis *axis_of(const OvgView *view)
{
    return static_cast<OvgAxis *>(view->model);
}

// The axes take strips around the plots, and along them some room for the halves of their outermost labels.
static OvgViewAllocation allocate_axes(OvgView *view)
{
    const OvgViewAllocation outer = view->residual;
    OvgViewAllocation inner = outer;
    for (OvgView *child : view->children) {
        if (!is_axis(child))
            continue;
        const OvgAxis *axis = axis_of(child);
        const OvgViewRequisition req = ovg_view_size_request(child);
        if (axis->type == OVG_AXIS_X && req.h > 0) {
            inner.h -= req.h;
            // The vertical coordinate grows downwards, so an axis at the high end lies on top and
            // moves the origin too. With y 0, h 100 and a request of 20 it leaves y 20 and h 80,
            // while one at the low end leaves y 0 and h 80.
            if (axis->pos == OVG_AXIS_AT_HIGH)
                inner.y += req.h;
        } else if (axis->type == OVG_AXIS_Y && req.w > 0) {
            inner.w -= req.w;
            // Here it is the low end, on the left, that moves the origin.
            if (axis->pos == OVG_AXIS_AT_LOW)
                inner.x += req.w;
        }
    }
    // The labels beside the vertical axes leave the horizontal ones less room than the chart has.
    OvgViewPadding padding;
    // The order matters: the widths that the Y axes ask for are in the padding by the time that
    // the room for the X axes is worked out.
    for (const OvgAxisType type : {OVG_AXIS_Y, OVG_AXIS_X}) {
        OvgViewAllocation room = inner;
        room.w -= padding.wl + padding.wr;
        for (OvgView *child : view->children) {
            if (!is_axis(child) || axis_of(child)->type != type)
                continue;
            const OvgViewPadding own = ovg_axis_view_padding_request(child, &room);
            // The largest wish on each side wins, as the margins of several axes may overlap: 5
            // and 8 make 8, not 13. The values go by position, so their order has to be that of
            // OvgViewPadding.
            padding = {std::max(padding.wr, own.wr), std::max(padding.hb, own.hb), std::max(padding.wl, own.wl),
                       std::max(padding.ht, own.ht)};
        }
    }
    inner.x += padding.wl;
    inner.y += padding.ht;
    inner.w -= padding.wl + padding.wr;
    inner.h -= padding.ht + padding.hb;
    for (OvgView *child : view->children) {
        if (!is_axis(child))
            continue;
        // Across its direction an axis gets the chart's whole extent, and along it just that of
        // the plots, so that its ends meet theirs.
        OvgViewAllocation place = outer;
        if (axis_of(child)->type == OVG_AXIS_X) {
            place.x = inner.x;
            place.w = inner.w;
        } else if (axis_of(child)->type == OVG_AXIS_Y) {
            place.y = inner.y;
            place.h = inner.h;
        } else
            continue;
        ovg_view_size_allocate(child, &place);
    }
    return inner;
}

static void size_allocate(OvgView *view, const OvgViewAllocation *allocation)
{
    outlined_view_size_allocate(view, allocation);
    const auto *chart = static_cast<OvgChart *>(view->model);
    OvgViewAllocation area = view->residual;
    switch (chart->axis_set) {
    case OVG_AXIS_SET_UNKNOWN:
        // This leaves plot_area as it was, which is why render tests the axis set and not the size
        // alone.
        return;
    case OVG_AXIS_SET_NONE:
        break;
    case OVG_AXIS_SET_RADAR:
        // Radar axes take no strips: they share one area with the plots.
        for (OvgView *child : view->children)
            if (IS_OVG_AXIS(child->model))
                ovg_view_size_allocate(child, &area);
        break;
    case OVG_AXIS_SET_XY:
        area = allocate_axes(view);
        break;
    default:
        g_warning("only have layout engine for xy, radar, and none currently");
        return;
    }
    for (OvgView *child : view->children)
        if (child->model->position == OVG_POS_SPECIAL && (IS_OVG_PLOT(child->model) || child->model == chart->grid))
            ovg_view_size_allocate(child, &area);
    static_cast<OvgChartView *>(view)->plot_area = area;
}

static void render_grid_lines(const OvgView *axis_view, bool minor, const OvgViewAllocation *bbox)
{
    for (OvgView *child : axis_view->children)
        if (IS_OVG_GRID_LINE(child->model) && ovg_grid_line_is_minor(static_cast<OvgGridLine *>(child->model)) == minor)
            ovg_view_render(child, bbox);
}

// The lines of all axes lie below the axes and the plots, and the minor ones below the major ones.
static void render(OvgView *view, const OvgViewAllocation *bbox)
{
    outlined_view_render(view, bbox);
    // Without a plot there is no plot area. Axes may stand there even so, if the plot's module is missing. And titles,
    // legend and labels may leave nothing of a small chart.
    const OvgViewAllocation &area = *ovg_chart_view_get_plot_area(view);
    const bool has_area =
        static_cast<OvgChart *>(view->model)->axis_set != OVG_AXIS_SET_UNKNOWN && area.w > 0 && area.h > 0;
    bool lines_drawn = false;
    for (OvgView *child : view->children) {
        if (!has_area && child->model->position == OVG_POS_SPECIAL)
            continue;
        // The first axis among the children sets off the lines of all axes, in two rounds, minor
        // before major. The flag has to be tested after the class: the other way round, a title in
        // front would use it up and no lines would be drawn.
        if (IS_OVG_AXIS(child->model) && !std::exchange(lines_drawn, true))
            for (const bool minor : {true, false})
                for (const OvgView *axis_view : view->children)
                    if (IS_OVG_AXIS(axis_view->model))
                        render_grid_lines(axis_view, minor, bbox);
        ovg_view_render(child, bbox);
    }
}

GType ovg_chart_view_get_type()
{
    static const GType type = object_class_register<OvgChartView, OvgChartViewFields, OvgChartViewClass>(
        "OvgChartView", ovg_outlined_view_get_type(), [](OvgChartViewClass *klass) {
            klass->clip = true;
            // render calls outlined_view_render itself.
            klass->call_parent_render = false;
            klass->size_allocate = size_allocate;
            klass->render = render;
        });
    return type;
}

const OvgViewAllocation *ovg_chart_view_get_plot_area(const OvgView *view)
{
    g_return_val_if_fail(IS_OVG_CHART_VIEW(view), nullptr);
    // Points into the view: it shows later layouts too, and is valid no longer than the view.
    return &static_cast<const OvgChartView *>(view)->plot_area;
}
