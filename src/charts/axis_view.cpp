/*
 * Works out how much room an axis needs around the plots and draws its line, ticks and labels, or
 * the spokes of a radar chart. For X and Y axes both jobs choose the labels with the same
 * function, which leaves out or shortens those that would meet. The padding request has to come
 * before drawing: it stores in the view how wide category names may be and whether labels lie
 * beside the ticks, and drawing reads both. Drawing pushes the axis's style, hands over to the
 * code for straight or radial axes and pops the style again.
 */
#include "charts/axis_view.h"

#include "charts/chart.h"
#include "charts/grid.h"
#include "charts/renderer.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <unordered_set>

static OvgAxis *axis_of(const OvgView *view)
{
    return static_cast<OvgAxis *>(view->model);
}

static double line_width(const OvgView *view)
{
    return ovg_renderer_line_size(view->renderer, axis_of(view)->style->line.width);
}

static double along(const OvgAxis *axis, OvgViewRequisition size)
{
    return axis->type == OVG_AXIS_X ? size.w : size.h;
}

static double across(const OvgAxis *axis, OvgViewRequisition size)
{
    return axis->type == OVG_AXIS_X ? size.h : size.w;
}

// Categories may lie between the ticks.
static bool between_ticks(const OvgAxis *axis)
{
    return axis->discrete && !axis->ticks_centered;
}

// Whether labels of that length have room between the ticks. The axis may still lose some of its length to the others.
static bool fit_between_ticks(const OvgAxis *axis, double label_length, double length)
{
    double min, max;
    // With bounds 12 apart, a length of 600 leaves 50 for each category, and labels shorter than
    // 30 fit. The bounds are read only after the call has said that there are any.
    return between_ticks(axis) && ovg_axis_get_bounds(axis, &min, &max) && label_length < 0.6 * length / (max - min);
}

// From points, across the axis.
static double tick_length(const OvgView *view, double pts)
{
    return axis_of(view)->type == OVG_AXIS_X ? ovg_renderer_pt2r_y(view->renderer, pts)
                                             : ovg_renderer_pt2r_x(view->renderer, pts);
}

// ---- Labels

namespace
{
struct ShownLabel {
    std::string text;
    double place; // of its middle, on the map
    OvgViewRequisition size;
};
} // namespace

// Whether a label touches the one before it.
static bool meet(const OvgAxis *axis, const std::vector<ShownLabel> &labels, double spacing)
{
    const auto touch = [=](const ShownLabel &a, const ShownLabel &b) {
        // Two labels 40 and 20 long with a spacing of 5 touch when their middles are 35 or less
        // apart. Places may also fall from one label to the next, hence the absolute value.
        return std::fabs(a.place - b.place) <= (along(axis, a.size) + along(axis, b.size)) / 2 + spacing;
    };
    // Only neighbours are compared, so the labels must come in the order of their places. One
    // label or none can't meet anything, which in the end stops the search in shown_labels().
    return std::ranges::adjacent_find(labels, touch) != labels.end();
}

// All labels, or every second, third and so on, so that none meets the next. `map`: onto the axis's length.
static std::vector<ShownLabel> shown_labels(const OvgView *view, const OvgAxisMap *map, double length)
{
    const OvgAxis *axis = axis_of(view);
    OvgRenderer *renderer = view->renderer;
    std::vector<const OvgAxisTick *> labeled;
    for (const OvgAxisTick &tick : axis->ticks)
        if (tick.label)
            labeled.push_back(&tick);
    if (labeled.empty())
        return {};

    const bool is_x = axis->type == OVG_AXIS_X, are_names = axis->discrete && is_x;
    const OvgViewRequisition digit = ovg_renderer_measure_text(renderer, "0");
    const double spacing = is_x ? digit.w : 0, least = std::max(along(axis, digit) + spacing, 1.0);
    const auto every = [&](size_t step) {
        std::vector<std::string> names;
        for (size_t i = 0; i < labeled.size(); i += step)
            names.push_back(*labeled[i]->label);
        // Names on a Y axis are cut to the width that the padding request has stored. As many must
        // come back, in the same order, since the index leads back to the tick below.
        if (axis->discrete && !is_x) // they leave half of the chart to the plots
            names = ovg_renderer_fit_names(renderer, names, static_cast<const OvgAxisView *>(view)->label_room);
        std::vector<ShownLabel> shown;
        for (size_t i = 0; i < names.size(); ++i) {
            const OvgViewRequisition size = ovg_renderer_measure_text(renderer, names[i].c_str());
            shown.push_back({std::move(names[i]), ovg_axis_map_to_canvas(map, labeled[i * step]->position), size});
        }
        return shown;
    };
    const auto cut = [renderer](std::vector<ShownLabel> &labels, double room) {
        std::vector<std::string> names;
        for (const ShownLabel &label : labels)
            names.push_back(label.text);
        names = ovg_renderer_fit_names(renderer, names, room);
        for (size_t i = 0; i < labels.size(); ++i)
            labels[i].size = ovg_renderer_measure_text(renderer, (labels[i].text = names[i]).c_str());
    };
    // Compares how many different texts there are before and after shortening. If "Northern" and
    // "Northeast" both became "North", two would turn into one and the answer is no. Names that
    // were equal from the start do no harm.
    const auto differ_by_beginnings = [renderer](const std::vector<ShownLabel> &labels, double room) {
        std::unordered_set<std::string> whole, beginnings;
        for (const ShownLabel &label : labels) {
            whole.insert(label.text);
            beginnings.insert(ovg_renderer_fit_text(renderer, label.text, room));
        }
        return whole.size() == beginnings.size();
    };
    // Who reads "Week 3" and "Week 5" knows the one between them. Nobody can guess a name.
    const bool are_numbered = std::ranges::any_of(
        labeled, [](const OvgAxisTick *tick) { return tick->label->find_first_of("0123456789") != std::string::npos; });
    // A first guess that spares measuring thousands of labels, as if each were just one digit
    // long. With 1000 labels, 10 for each and a length of 500 it starts at 20. If the length is
    // next to nothing, the step equals the number of labels, which leaves one.
    size_t step = size_t(std::max(1.0, double(labeled.size()) * least / std::max(length, least)));
    std::vector<ShownLabel> shown = every(step);
    while (meet(axis, shown, spacing)) {
        // A pair has met, so there are at least two labels here. Names are cut if more than eight
        // digits fit between the first two and either the shortened names still differ as much or
        // the next step would leave just one. Numbered names are skipped for longer: of 12,
        // cutting may begin at step 4, which shows the first, fifth and ninth.
        const double room = std::fabs(shown[1].place - shown[0].place) - spacing;
        // Three names with dots behind them say more than one that is whole, if there is room for the letters by which they differ.
        if (are_names && (!are_numbered || step >= labeled.size() / 3) && room > 8 * digit.w &&
            (step + 1 >= labeled.size() || differ_by_beginnings(shown, room))) {
            cut(shown, room);
            break;
        }
        // This ends at the latest when the step reaches the number of labels and only the first is
        // left.
        shown = every(++step);
    }
    if (are_names && shown.size() == 1)
        cut(shown, length);
    return shown;
}

// ---- The room it needs

namespace
{
// How much shorter an axis of that length must be for its outermost labels not to stick out beyond its ends. The lowest
// label lies at the fraction `low` and reaches `low_half` to either side, the highest likewise.
struct Insets {
    // The start is the left end of an X axis and the lower end of a Y axis.
    double start = 0, end = 0;
};
} // namespace

// The shortened axis has the length rest = length - start - end. Two conditions must hold: start +
// low * rest = low_half, and start + high * rest = length - high_half. With a length of 200,
// labels at 0.1 and 0.9 and halves of 40 and 30, rest is 162.5, start 23.75 and end 13.75.
static Insets label_insets(double length, double low, double low_half, double high, double high_half)
{
    // Solves the first condition with no inset at the end: a label at 0 that reaches 30 needs 30.
    // One at 1 doesn't move when the start does, and would divide by zero.
    const auto start_alone = [&] { return low < 1 ? std::max((low_half - low * length) / (1 - low), 0.0) : 0; };
    const auto end_alone = [&] { return high > 0 ? std::max(length - (length - high_half) / high, 0.0) : 0; };
    if (low == high) // its own side is the nearer one
        return low < 0.5 ? Insets{start_alone(), 0} : Insets{0, end_alone()};
    const double start = (high * low_half + low * (high_half - length)) / (high - low);
    const double end = length - ((high - 1) * low_half + (low - 1) * (high_half - length)) / (high - low);
    // Zero or less means that this end has room to spare. It must not lengthen the axis, so the
    // other end is then solved again on its own.
    if (start > 0 && end > 0)
        return {start, end};
    return start > 0 ? Insets{start_alone(), 0} : Insets{0, end_alone()};
}

OvgViewPadding ovg_axis_view_padding_request(OvgView *view, const OvgViewAllocation *bbox)
{
    g_return_val_if_fail(IS_OVG_AXIS_VIEW(view), OvgViewPadding());
    OvgAxis *axis = axis_of(view);
    if (axis->type != OVG_AXIS_X && axis->type != OVG_AXIS_Y)
        return {};

    // Has to be set before the labels are chosen, as shown_labels() reads it for category names.
    static_cast<OvgAxisView *>(view)->label_room = bbox->w / 2;
    const double length = std::max(along(axis, {bbox->w, bbox->h}), 1.0);
    // Without labels low stays above high, and no insets are asked for.
    double low = DBL_MAX, high = -DBL_MAX, low_half = 0, high_half = 0, label_size = 0, longest = 0;
    const OwnedAxisMap map(ovg_axis_map_new(axis, 0, length));
    // The text is measured under the same style with which render() draws it, so that the sizes
    // agree.
    ovg_renderer_push_style(view->renderer, axis->style.get());
    for (const ShownLabel &label : shown_labels(view, map.get(), length)) {
        const double place = label.place / length, half = along(axis, label.size) / 2;
        label_size = std::max(label_size, across(axis, label.size));
        longest = std::max(longest, 2 * half);
        if (place < low) {
            low = place;
            low_half = half;
        }
        // Not an else: a single label is both lowest and highest, which label_insets() tells by
        // low == high.
        if (place > high) {
            high = place;
            high_half = half;
        }
    }
    ovg_renderer_pop_style(view->renderer);
    Insets insets;
    if (low <= high)
        insets = label_insets(length, low, low_half, high, high_half);
    const bool beside_ticks = fit_between_ticks(axis, longest, length);
    static_cast<OvgAxisView *>(view)->beside_ticks = beside_ticks;

    const double width = line_width(view);
    const auto outside = [&](const OvgAxisTickLook &ticks) {
        return width > 0 && ticks.out ? tick_length(view, ticks.size_pts) : 0;
    };
    const double major = outside(axis->major), minor = outside(axis->minor);
    // Beside the ticks, labels share their strip and the largest counts; otherwise they begin
    // behind the major ticks. With a line of 1, labels of 12, major ticks of 5 and minor ones of 3
    // that makes 13 or 18.
    const double extent =
        width + (beside_ticks ? std::max({label_size, major, minor}) : std::max(major + label_size, minor));

    const bool at_high = axis->pos == OVG_AXIS_AT_HIGH;
    if (axis->type == OVG_AXIS_X)
        return {.wr = insets.end, .hb = at_high ? width : extent, .wl = insets.start, .ht = at_high ? extent : width};
    return {.wr = at_high ? extent : width, .hb = insets.start, .wl = at_high ? width : extent, .ht = insets.end};
}

// ---- Drawing

static bool draws(const OvgAxisTickLook &ticks)
{
    return ticks.in || ticks.out;
}

namespace
{
// Which part of a line across the axis a tick covers, from the middle of the axis.
struct TickEnds {
    double outer, inner;
};
} // namespace

static TickEnds tick_ends(const OvgView *view, const OvgAxisTickLook &ticks, double half)
{
    const double length = half + tick_length(view, ticks.size_pts);
    return {ticks.out ? length : 0, ticks.in ? -length : 0};
}

// Where the line lies that has a place of its own on the axis it crosses: a person may say one for the first axes of both
// directions. None: at the edge.
static std::optional<double> chosen_crossing(const OvgAxis *axis, const OvgViewAllocation &area)
{
    const bool is_x = axis->type == OVG_AXIS_X;
    const auto *chart = static_cast<OvgChart *>(axis->parent);
    const std::vector<OvgAxis *> alike = ovg_chart_get_axis(chart, axis->type),
                                 crossed = ovg_chart_get_axis(chart, is_x ? OVG_AXIS_Y : OVG_AXIS_X);
    // Only the first axis of its type can move, and only if there is another one to cross.
    if (crossed.empty() || alike.front() != axis)
        return {};
    OvgAxis *other = crossed.front();
    bool is_chosen = false;
    double value = ovg_axis_get_entry(other, AXIS_ELEM_CROSS_POINT, &is_chosen), min, max;
    // A value of 3 becomes 2 if the ticks are centered and otherwise 1.5, half a category lower,
    // so that the line runs between two categories.
    if (other->discrete) // categories are counted from 1
        value -= other->ticks_centered ? 1 : 1.5;
    if (!is_chosen || !ovg_axis_get_bounds(other, &min, &max) || !(min <= value && value <= max))
        return {};
    // A Y axis starts at the bottom and gets a negative length, because y grows downwards on the
    // page.
    const OwnedAxisMap map(is_x ? ovg_axis_map_new(other, area.y + area.h, -area.h)
                                : ovg_axis_map_new(other, area.x, area.w));
    return ovg_axis_map_to_canvas(map.get(), value);
}

static void render_straight(OvgView *view, const OvgViewAllocation &area, double half, bool line_visible)
{
    OvgAxis *axis = axis_of(view);
    OvgRenderer *renderer = view->renderer;
    const bool is_x = axis->type == OVG_AXIS_X, at_high = axis->pos == OVG_AXIS_AT_HIGH;
    const double edge = is_x ? (at_high ? area.y : area.y + area.h) : (at_high ? area.x + area.w : area.x);
    const double line = chosen_crossing(axis, area).value_or(edge); // the labels stay where no plot covers them
    // Up and left are -1, for an X axis at the top and a Y axis at the left; down and right are 1.
    const double outward = is_x == at_high ? -1 : 1;
    const auto draw_line = [&](double along1, double across1, double along2, double across2) {
        OvgPath path;
        is_x ? path.move_to(along1, across1) : path.move_to(across1, along1);
        is_x ? path.line_to(along2, across2) : path.line_to(across2, along2);
        ovg_renderer_draw_sharp_path(renderer, path);
    };
    if (line_visible) {
        // Half a line width more at both ends closes the corner where two axes meet.
        if (is_x)
            draw_line(area.x - half, line, area.x + area.w + half, line);
        else
            draw_line(area.y + area.h + half, line, area.y - half, line);
    }

    const TickEnds major = tick_ends(view, axis->major, half), minor = tick_ends(view, axis->minor, half);
    const double gap = tick_length(view, is_x ? 0 : 1);
    // Counted from the edge, not from the line, which may cross the plots. Labels begin behind
    // major ticks that point outwards, unless they lie beside them; then half a line width is
    // enough.
    const double label_line =
        edge +
        outward * ((axis->major.out && !static_cast<OvgAxisView *>(view)->beside_ticks ? major.outer : half) + gap);
    const GtkAnchorType anchor =
        is_x ? (at_high ? GTK_ANCHOR_SOUTH : GTK_ANCHOR_NORTH) : (at_high ? GTK_ANCHOR_WEST : GTK_ANCHOR_EAST);

    const OwnedAxisMap map(is_x ? ovg_axis_map_new(axis, area.x, area.w)
                                : ovg_axis_map_new(axis, area.y + area.h, -area.h));
    double last_mark = -DBL_MAX;
    for (const OvgAxisTick &tick : axis->ticks) {
        const bool is_major = tick.kind == OVG_AXIS_TICK_MAJOR;
        if (line_visible && tick.kind != OVG_AXIS_TICK_NONE && draws(is_major ? axis->major : axis->minor)) {
            // The tick is drawn at its mark, while its label stands at its position, which may
            // differ.
            const double place = ovg_axis_map_to_canvas(map.get(), tick.mark);
            // An axis may have tens of thousands of categories.
            if (std::fabs(place - last_mark) >= 1 || is_major) {
                // Minor ticks less than 1 away from the last one drawn are left out: of 20000
                // spread evenly over 500, about one in forty remains.
                const TickEnds &ends = is_major ? major : minor;
                draw_line(place, line + outward * ends.outer, place, line + outward * ends.inner);
                last_mark = place;
            }
        }
    }
    for (const ShownLabel &label : shown_labels(view, map.get(), is_x ? area.w : area.h))
        ovg_renderer_draw_text(renderer, label.text.c_str(), is_x ? label.place : label_line,
                               is_x ? label_line : label.place, anchor);
}

static bool overlap(const OvgViewAllocation &a, const OvgViewAllocation &b)
{
    return a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h;
}

static void render_radial(OvgView *view, const OvgViewAllocation &area, double half, bool line_visible)
{
    OvgAxis *axis = axis_of(view);
    OvgRenderer *renderer = view->renderer;
    const std::vector<OvgAxis *> circular =
        ovg_chart_get_axis(static_cast<OvgChart *>(view->parent->model), OVG_AXIS_CIRCULAR);
    g_return_if_fail(!circular.empty());
    double min, max;
    ovg_axis_get_bounds(circular[0], &min, &max);
    // The upper bound of the circular axis gives the number of spokes: 5 makes five, 72 degrees
    // apart.
    const double spokes = std::rint(max);
    const double cx = area.x + area.w / 2, cy = area.y + area.h / 2;
    const double radius = std::min(view->allocation.w, view->allocation.h) / 2;
    const double major = ovg_renderer_pt2r_x(renderer, axis->major.size_pts);
    const double minor = ovg_renderer_pt2r_x(renderer, axis->minor.size_pts);

    const OwnedAxisMap map(ovg_axis_map_new(axis, 0, radius));
    OvgViewAllocation last_box;
    for (int i = 0; i < spokes; ++i) {
        const double angle = 2 * std::numbers::pi * i / spokes;
        // For the first spoke this is (0, -1), and across is (1, 0). The others follow clockwise.
        const double dx = std::sin(angle), dy = -std::cos(angle); // outward
        const double nx = -dy, ny = dx;                           // across, to the spoke's right
        if (line_visible) {
            OvgPath spoke;
            spoke.move_to(cx, cy);
            spoke.line_to(cx + radius * dx, cy + radius * dy);
            ovg_renderer_draw_path(renderer, spoke);
        }
        for (const OvgAxisTick &tick : axis->ticks) {
            const double distance = ovg_axis_map_to_canvas(map.get(), tick.position);
            const double x = cx + distance * dx, y = cy + distance * dy;
            const bool is_major = tick.kind == OVG_AXIS_TICK_MAJOR;
            const OvgAxisTickLook &ticks = is_major ? axis->major : axis->minor;
            if (line_visible && tick.kind != OVG_AXIS_TICK_NONE && draws(ticks)) {
                const double length = (is_major ? major : minor) + half;
                // Seen from the centre, outer ticks go to the left of the spoke and inner ones to
                // its right.
                const double from = ticks.out ? -length : 0, to = ticks.in ? length : 0;
                OvgPath mark;
                mark.move_to(x + from * nx, y + from * ny);
                mark.line_to(x + to * nx, y + to * ny);
                ovg_renderer_draw_path(renderer, mark);
            }
            // Labels stand to the right of the first spoke, which points up.
            if (i > 0 || !tick.label || ovg_axis_map(map.get(), tick.position) < 0.1)
                continue;
            // Only ticks of the first spoke get here, without those that map below 0.1, where the
            // spokes run together.
            const OvgViewRequisition size = ovg_renderer_measure_text(renderer, tick.label->c_str());
            const double aside = size.w / 2 + major + half;
            // In this struct the size comes before the place, which is the upper left corner. The
            // text below is drawn around its centre instead.
            const OvgViewAllocation box = {size.w, size.h, x + aside - size.w / 2, y - size.h / 2};
            if (overlap(box, last_box))
                continue;
            ovg_renderer_draw_text(renderer, tick.label->c_str(), x + aside, y, GTK_ANCHOR_CENTER);
            last_box = box;
        }
    }
}

static void render(OvgView *view, const OvgViewAllocation *bbox)
{
    for (OvgView *child : view->children)
        if (!IS_OVG_GRID_LINE(child->model)) // the chart draws these, below all axes
            ovg_view_render(child, bbox);
    OvgAxis *axis = axis_of(view);
    g_return_if_fail(axis->pos != OVG_AXIS_IN_MIDDLE);
    g_return_if_fail(view->parent != nullptr);
    const OvgViewAllocation *area = ovg_chart_view_get_plot_area(view->parent);
    g_return_if_fail(area != nullptr);

    ovg_renderer_push_style(view->renderer, axis->style.get());
    const double half = line_width(view) / 2;
    // Ticks and spokes vanish together with the line, but the labels are still drawn.
    const bool line_visible = ovg_style_is_line_visible(axis->style.get());
    if (axis->type == OVG_AXIS_X || axis->type == OVG_AXIS_Y)
        render_straight(view, *area, half, line_visible);
    else if (axis->type == OVG_AXIS_RADIAL)
        render_radial(view, *area, half, line_visible);
    ovg_renderer_pop_style(view->renderer);
}

GType ovg_axis_view_get_type()
{
    static const GType type = object_class_register<OvgAxisView, OvgAxisViewFields, OvgAxisViewClass>(
        "OvgAxisView", ovg_view_get_type(), [](OvgAxisViewClass *klass) {
            klass->size_request = ovg_view_size_child_request;
            klass->render = render;
        });
    return type;
}
