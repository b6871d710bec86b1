/*
 * Keeps a tree of views in step with a tree of chart objects, lays it out and draws it. A view
 * comes to life once it has both model and renderer: it then makes views for the model's children,
 * which take the renderer from it, and connects to the model's signals. Changes mark views as
 * invalid and ask the renderer for an update; ovg_view_update_sizes lays out again what is marked.
 * Layout goes from the outside in: decoration first, then strips for the children at the sides,
 * then the residual, which a graph divides into a grid for its charts.
 */
#include "charts/view.h"

#include "base/property.h"
#include "charts/chart.h"
#include "charts/outlined_view.h"
#include "charts/renderer.h"

#include <unordered_map>

static OvgViewClass *class_of(const OvgView *view)
{
    return object_class<OvgViewClass>(view);
}

// ---- Following the model

OvgObject *ovg_view_get_model(const OvgView *view)
{
    g_return_val_if_fail(IS_OVG_VIEW(view), nullptr);
    return view->model;
}

// Views of what is no longer a child leave the list, and go when their reference does.
static void follow_order(OvgView *view)
{
    // Filled before the list is cleared, so that each view can be found again by its model. A
    // child of the model that has no view is passed over.
    std::unordered_map<const OvgObject *, OvgView *> views;
    for (OvgView *child_view : view->children)
        views.emplace(child_view->model, child_view);
    view->children.clear();
    for (const OvgObject *child : view->model->children)
        if (const auto found = views.find(child); found != views.end())
            view->children.push_back(found->second);
}

// The new view puts itself at the end of the list in set_parent; follow_order then moves it to the
// place that its model has among the children.
static void child_added(OvgObject *, OvgObject *child, OvgView *view)
{
    ovg_object_new_view(child, view);
    follow_order(view);
    ovg_view_queue_resize(view);
}

static void child_removed(OvgObject *model, OvgObject *child, OvgView *view)
{
    ovg_view_queue_resize(view);
    for (OvgView *child_view : view->children)
        if (child_view->model == child) {
            // When this was the last reference, end erases the view from the very list that is
            // walked here, so the loop must not go on.
            g_object_unref(child_view);
            return;
        }
    // An object whose class names no view type has no view to lose; only for the others is a
    // missing one reported.
    if (object_class<OvgObjectClass>(child)->view_type)
        g_warning("%s (%p) saw %s(%p) being removed from %s(%p) for which I didn't have a child",
                  G_OBJECT_TYPE_NAME(view), static_cast<void *>(view), G_OBJECT_TYPE_NAME(child),
                  static_cast<void *>(child), G_OBJECT_TYPE_NAME(model), static_cast<void *>(model));
}

static void changed(OvgObject *, gboolean size, OvgView *view)
{
    if (size)
        ovg_view_queue_resize(view);
    else
        ovg_view_queue_redraw(view);
}

static void reordered(OvgObject *, OvgView *view)
{
    follow_order(view);
}

// The setters below call this in whatever order the properties arrive, and it acts only in the
// call that completes the pair of model and renderer. `was_complete` is the state before that
// setter's change; it keeps child views and connections from being made twice.
static void attach_if_complete(OvgView *view, bool was_complete)
{
    if (was_complete || !view->model || !view->renderer)
        return;
    // Children that are there already get their views here; later ones are announced by the
    // signals connected next.
    for (OvgObject *child : ovg_object_get_children(view->model))
        ovg_object_new_view(child, view);
    view->notices[0] = Connection(view->model, "child-added", G_CALLBACK(child_added), view);
    view->notices[1] = Connection(view->model, "child-removed", G_CALLBACK(child_removed), view);
    view->notices[2] = Connection(view->model, "changed", G_CALLBACK(changed), view);
    view->notices[3] = Connection(view->model, "children-reordered", G_CALLBACK(reordered), view);
    // Comes last, so that the class finds child views and connections in place.
    if (class_of(view)->model_attached)
        class_of(view)->model_attached(view);
}

static void set_parent(OvgView *view, const GValue *value)
{
    g_return_if_fail(view->parent == nullptr);
    view->parent = static_cast<OvgView *>(g_value_get_object(value));
    if (!view->parent)
        return;
    // Taken before the renderer is passed down, since that assignment may be what completes the
    // view.
    const bool was_complete = view->model && view->renderer;
    view->renderer = view->parent->renderer;
    // No reference is added, although child_removed and end drop one: the list takes over the one
    // that the view was created with.
    view->parent->children.push_back(view);
    attach_if_complete(view, was_complete);
}

static void set_model(OvgView *view, const GValue *value)
{
    g_return_if_fail(view->model == nullptr);
    const bool was_complete = view->model && view->renderer;
    view->model = static_cast<OvgObject *>(g_value_get_object(value));
    attach_if_complete(view, was_complete);
}

static void set_renderer(OvgGraphView *view, const GValue *value)
{
    g_return_if_fail(view->renderer == nullptr);
    const bool was_complete = view->model && view->renderer;
    view->renderer = static_cast<OvgRenderer *>(g_value_get_object(value));
    attach_if_complete(view, was_complete);
}

static void end(OvgView *view)
{
    if (view->parent)
        std::erase(view->parent->children, view);
    for (OvgView *child : view->children) {
        // Without this, the child's own end would erase it from the list that is being walked. A
        // child that is still referenced elsewhere lives on without a parent.
        child->parent = nullptr;
        g_object_unref(child);
    }
}

// ---- What is due

void ovg_view_queue_redraw(OvgView *view)
{
    g_return_if_fail(IS_OVG_VIEW(view));
    g_return_if_fail(view->renderer != nullptr);
    ovg_renderer_request_update(view->renderer);
}

// A new size may change the layout of everything above, so the ancestors are marked, too. The walk
// stops at the first one already marked and relies on those above it being marked as well: if a
// chart is invalid, a resize of its legend marks only the legend.
void ovg_view_queue_resize(OvgView *view)
{
    ovg_view_queue_redraw(view);
    view->allocation_valid = false;
    for (OvgView *above = view->parent; above && above->allocation_valid; above = above->parent)
        above->allocation_valid = false;
}

// An invalid view is laid out again in its last area, and its class passes new areas on to the
// children. If only the children are in doubt, each is asked in turn and the view keeps its own
// layout. A call during a layout of the same view is refused and answers true.
bool ovg_view_update_sizes(OvgView *view)
{
    g_return_val_if_fail(IS_OVG_VIEW(view), true);
    g_return_val_if_fail(!view->being_updated, true);
    if (!view->allocation_valid) {
        const OvgViewAllocation allocation = view->allocation;
        ovg_view_size_allocate(view, &allocation);
        return true;
    }
    if (view->child_allocations_valid)
        return false;
    view->being_updated = true;
    for (OvgView *child : view->children)
        ovg_view_update_sizes(child);
    view->being_updated = false;
    view->child_allocations_valid = true;
    return true;
}

// ---- Layout

// Between what stands at a side and the rest.
static const double side_gap_pts = 4;

// The class function adds to a requisition that starts at zero. A class without one asks for 1 by
// 1.
OvgViewRequisition ovg_view_size_request(OvgView *view)
{
    g_return_val_if_fail(IS_OVG_VIEW(view), OvgViewRequisition());
    if (!class_of(view)->size_request)
        return {1, 1};
    OvgViewRequisition req;
    class_of(view)->size_request(view, &req);
    return req;
}

// Whether a child stands at a side. Others are its parent's, and an unknown place is nobody's.
static bool at_side(const OvgView *view, const OvgView *child)
{
    const OvgObjectPos pos = child->model->position;
    // Tested first, so a manual position is refused even if it has compass bits as well.
    if (pos & OVG_POS_MANUAL)
        g_warning("manual is not supported yet");
    else if (pos & OVG_POS_COMPASS)
        return true;
    else if (pos != OVG_POS_SPECIAL)
        g_warning("unexpected position %x for child %p of %p", unsigned(pos), static_cast<const void *>(child),
                  static_cast<const void *>(view));
    return false;
}

// Goes through the children backwards, because allocate_sides cuts strips from the outside in and
// sizes add up from the inside out. With a gap of 4, contents of 10 by 10, a title on top (100
// wide, 20 high) and then a legend at the right (50 wide, 80 high), the legend makes it 64 by 80
// and the title 100 by 104. Forwards, the height would end at 80, and the legend would be left
// with 56.
void ovg_view_size_child_request(OvgView *view, OvgViewRequisition *req)
{
    g_return_if_fail(IS_OVG_VIEW(view));
    const double pad_h = ovg_renderer_pt2r_y(view->renderer, side_gap_pts);
    const double pad_w = ovg_renderer_pt2r_x(view->renderer, side_gap_pts);
    for (auto child = view->children.rbegin(); child != view->children.rend(); ++child) {
        if (!at_side(view, *child))
            continue;
        const OvgViewRequisition size = ovg_view_size_request(*child);
        const OvgObjectPos pos = (*child)->model->position;
        // Across its side a child needs only the greater of both sizes; along it, its size and a
        // gap are added. One in a corner adds to both, and an empty one takes no gap.
        if (!(pos & (OVG_POS_NORTH | OVG_POS_SOUTH)))
            req->h = std::max(req->h, size.h);
        else if (size.h > 0)
            req->h += size.h + pad_h;
        if (!(pos & (OVG_POS_EAST | OVG_POS_WEST)))
            req->w = std::max(req->w, size.w);
        else if (size.w > 0)
            req->w += size.w + pad_w;
    }
}

// Takes a strip of that thickness, and a gap beside it, from one end of a side of the remaining area.
static void cut_strip(double *start, double *length, double thickness, double gap, bool at_start, double *strip_start,
                      double *strip_length)
{
    *strip_length = std::max(thickness, 0.0);
    // Nothing to place, so the remaining area keeps its length and loses no gap either.
    if (thickness <= 0)
        return;
    *length -= thickness + gap;
    // From 0 to 100, a thickness of 20 and a gap of 4 leave 76. At the start, the strip stays at
    // 0, where the caller has put it, and the rest begins at 24; at the end, the rest stays at 0
    // and the strip begins at 76 + 4 = 80.
    if (at_start)
        *start += thickness + gap;
    else
        *strip_start = *start + *length + gap;
}

// Places a child along its strip. With 100 available and 40 wanted, it moves by 60 for the end, by
// 30 for the center and not at all otherwise; filling keeps the whole 100.
static void align(OvgObjectPos pos, double *start, double *length, double wanted)
{
    const OvgObjectPos alignment = pos & OVG_POS_ALIGN;
    if (alignment == OVG_POS_ALIGN_FILL)
        return;
    if (*length > wanted) {
        if (alignment == OVG_POS_ALIGN_END)
            *start += *length - wanted;
        else if (alignment == OVG_POS_ALIGN_CENTER)
            *start += (*length - wanted) / 2;
    }
    *length = wanted;
}

// Titles and legends get strips at the sides, one after the other; the rest is the residual.
static void allocate_sides(OvgView *view, const OvgViewAllocation *allocation)
{
    const double pad_h = ovg_renderer_pt2r_y(view->renderer, side_gap_pts);
    const double pad_w = ovg_renderer_pt2r_x(view->renderer, side_gap_pts);
    OvgViewAllocation rest = *allocation;
    for (OvgView *child : view->children) {
        if (!at_side(view, child))
            continue;
        const OvgObjectPos pos = child->model->position;
        OvgViewRequisition req = ovg_view_size_request(child);
        // No child gets more than is left, so early children in the list are served before later
        // ones.
        req.h = std::min(req.h, rest.h);
        req.w = std::min(req.w, rest.w);
        // Starts as the whole remaining area; cut_strip then narrows only the direction in which
        // the child takes a strip.
        OvgViewAllocation place = rest;
        const bool vertical = pos & (OVG_POS_NORTH | OVG_POS_SOUTH), horizontal = pos & (OVG_POS_EAST | OVG_POS_WEST);
        if (vertical)
            cut_strip(&rest.y, &rest.h, req.h, pad_h, pos & OVG_POS_NORTH, &place.y, &place.h);
        if (horizontal)
            cut_strip(&rest.x, &rest.w, req.w, pad_w, !(pos & OVG_POS_EAST), &place.x, &place.w);
        // A child in a corner has had both directions set by cut_strip, so only one at a single
        // side is aligned.
        if (vertical && !horizontal)
            align(pos, &place.x, &place.w, req.w);
        else if (horizontal && !vertical)
            align(pos, &place.y, &place.h, req.h);
        ovg_view_size_allocate(child, &place);
    }
    view->residual = rest;
}

void ovg_view_size_allocate(OvgView *view, const OvgViewAllocation *allocation)
{
    g_return_if_fail(IS_OVG_VIEW(view));
    g_return_if_fail(allocation != nullptr);
    g_return_if_fail(class_of(view)->size_allocate != nullptr);
    g_return_if_fail(!view->being_updated);
    // Refuses a second layout of this view from within its own. While the class function runs,
    // `view->allocation` still has the former area, so layout code must use its argument. Both
    // flags are set only afterwards, which also covers marks made in the meantime.
    view->being_updated = true;
    class_of(view)->size_allocate(view, allocation);
    view->being_updated = false;
    view->allocation = *allocation;
    view->allocation_valid = view->child_allocations_valid = true;
}

// ---- Drawing and pointing

void ovg_view_render(OvgView *view, const OvgViewAllocation *bbox)
{
    g_return_if_fail(IS_OVG_VIEW(view));
    g_return_if_fail(view->renderer != nullptr);
    // A strip as thick as the rest still takes its gap: 20 less 20 and a gap of 4 leaves -4. A
    // view without room for its contents is not drawn at all, and neither are its children.
    if (view->residual.w < 0 || view->residual.h < 0)
        return;
    if (class_of(view)->clip)
        ovg_renderer_clip_push(view->renderer, &view->allocation);
    class_of(view)->render(view, bbox);
    if (class_of(view)->clip)
        ovg_renderer_clip_pop(view->renderer);
}

static void render_children(OvgView *view, const OvgViewAllocation *bbox)
{
    for (OvgView *child : view->children)
        ovg_view_render(child, bbox);
}

bool ovg_view_info_at_point(OvgView *view, double x, double y, const OvgObject *cur_selection, OvgObject **obj,
                            std::string *name)
{
    g_return_val_if_fail(IS_OVG_VIEW(view), false);
    g_return_val_if_fail(view->allocation_valid && view->child_allocations_valid, false);
    const OvgViewAllocation &area = view->allocation;
    // Right and lower edges are outside, so of two areas that touch, only one has the point on
    // their border.
    if (x < area.x || x >= area.x + area.w || y < area.y || y >= area.y + area.h)
        return false;
    for (OvgView *child : view->children) // lines of the grid have no place of their own
        if (child->allocation_valid && ovg_view_info_at_point(child, x, y, cur_selection, obj, name))
            return true;
    // Reached only when no child has claimed the point. Without a function of the class, the
    // answer is the view's own model.
    if (class_of(view)->info_at_point)
        return class_of(view)->info_at_point(view, x, y, cur_selection, obj, name);
    if (obj)
        *obj = view->model;
    if (name) {
        const char *text = ovg_object_get_name(view->model);
        *name = text ? text : "";
    }
    return true;
}

// Climbs from the target to the container's model, then goes down through the views by the path it
// has noted, outermost object first. The container's own model gives an empty path and so the
// container itself. It is null when the target is not below the container, or when an object on
// the way has no view.
OvgView *ovg_view_find_child_view(OvgView *container, const OvgObject *target_model)
{
    g_return_val_if_fail(IS_OVG_VIEW(container), nullptr);
    g_return_val_if_fail(IS_OVG_OBJECT(target_model), nullptr);
    std::vector<const OvgObject *> path;
    const OvgObject *obj = target_model;
    for (; obj && obj != container->model; obj = obj->parent)
        path.push_back(obj);
    g_return_val_if_fail(obj != nullptr, nullptr);
    for (; !path.empty(); path.pop_back()) {
        const auto &views = container->children;
        const auto found =
            std::find_if(views.begin(), views.end(), [&](const OvgView *view) { return view->model == path.back(); });
        g_return_val_if_fail(found != views.end(), nullptr);
        container = *found;
    }
    return container;
}

// ---- The classes

GType ovg_view_get_type()
{
    static const GType type = object_class_register<OvgView, OvgViewFields, OvgViewClass>(
        "OvgView", G_TYPE_OBJECT,
        [](OvgViewClass *klass) {
            // The defaults for derived classes: a token size, children at the sides, and drawing
            // of nothing but the children.
            klass->size_request = [](OvgView *, OvgViewRequisition *req) { *req = {1, 1}; };
            klass->size_allocate = allocate_sides;
            klass->render = render_children;
            object_class_properties<OvgView>(klass,
                                             {{property_object("parent", ovg_view_get_type()), set_parent, nullptr},
                                              {property_object("model", ovg_object_get_type()), set_model, nullptr}});
        },
        end, G_TYPE_FLAG_ABSTRACT);
    return type;
}

// The cast is unchecked, so this is only for views whose model is an OvgStyledObject. The style
// stays the model's.
static OvgStyle *style_of(const OvgView *view)
{
    return static_cast<OvgStyledObject *>(view->model)->style.get();
}

namespace
{
// How far outline and padding reach into an outlined object, on each side.
struct Decoration {
    // `outline` counts once for each side, but `pad_x` and `pad_y` are totals for two opposite
    // sides: the layout halves them.
    double outline = 0, pad_x = 0, pad_y = 0;
};
} // namespace

// An object with neither fill nor visible outline gives up no room, not even its padding.
static Decoration decoration_of(const OvgView *view)
{
    const OvgStyle *style = style_of(view);
    if (style->fill.type == OVG_FILL_STYLE_NONE && !ovg_style_is_outline_visible(style))
        return {};
    const double pad = ovg_outlined_object_get_pad(static_cast<OvgOutlinedObject *>(view->model));
    return {ovg_renderer_line_size(view->renderer, style->outline.width), ovg_renderer_pt2r_x(view->renderer, pad),
            ovg_renderer_pt2r_y(view->renderer, pad)};
}

void outlined_view_size_request(OvgView *view, OvgViewRequisition *req)
{
    const Decoration decoration = decoration_of(view);
    req->w += 2 * decoration.outline + decoration.pad_x;
    req->h += 2 * decoration.outline + decoration.pad_y;
}

// Takes from each side half the padding and one outline, which matches the request: an outline of
// 1 and a padding of 6 ask for 8 more, and 4 go at each side. The view's own area remains the full
// one, as the rectangle is drawn around it.
void outlined_view_size_allocate(OvgView *view, const OvgViewAllocation *allocation)
{
    const Decoration decoration = decoration_of(view);
    const double dx = decoration.pad_x / 2 + decoration.outline, dy = decoration.pad_y / 2 + decoration.outline;
    const OvgViewAllocation inner = {allocation->w - 2 * dx, allocation->h - 2 * dy, allocation->x + dx,
                                     allocation->y + dy};
    allocate_sides(view, &inner);
}

// The background comes first, so that the children are drawn over it, and its style is popped
// before they are.
void outlined_view_render(OvgView *view, const OvgViewAllocation *bbox)
{
    ovg_renderer_push_style(view->renderer, style_of(view));
    ovg_renderer_draw_sharp_rectangle(view->renderer, &view->allocation);
    ovg_renderer_pop_style(view->renderer);
    if (object_class<OvgOutlinedViewClass>(view)->call_parent_render)
        render_children(view, bbox);
}

GType ovg_outlined_view_get_type()
{
    static const GType type = object_class_derive<OvgOutlinedView, OvgOutlinedViewClass>(
        "OvgOutlinedView", ovg_view_get_type(),
        [](OvgOutlinedViewClass *klass) {
            klass->call_parent_render = true;
            klass->size_request = outlined_view_size_request;
            klass->size_allocate = outlined_view_size_allocate;
            klass->render = outlined_view_render;
        },
        G_TYPE_FLAG_ABSTRACT);
    return type;
}

static void graph_size_allocate(OvgView *view, const OvgViewAllocation *allocation)
{
    // Has to come first, since it sets the residual that the grid divides.
    outlined_view_size_allocate(view, allocation);
    const auto *graph = static_cast<OvgGraph *>(view->model);
    // Without columns or rows there is no grid, and the divisions below would be by zero.
    if (graph->num_cols == 0 || graph->num_rows == 0)
        return;
    const OvgViewAllocation &area = view->residual;
    const double col_w = area.w / graph->num_cols, row_h = area.h / graph->num_rows;
    for (OvgView *child : view->children) {
        unsigned x, y, cols, rows;
        if (child->model->position != OVG_POS_SPECIAL || !IS_OVG_CHART(child->model) ||
            !ovg_chart_get_position(static_cast<OvgChart *>(child->model), &x, &y, &cols, &rows))
            continue;
        // In a residual of 300 by 200 at (10, 10) with 3 columns and 2 rows, a chart at column 1,
        // row 0 that spans 2 columns and 1 row gets 200 by 100 at (110, 10).
        const OvgViewAllocation place = {cols * col_w, rows * row_h, x * col_w + area.x, y * row_h + area.y};
        ovg_view_size_allocate(child, &place);
    }
}

GType ovg_graph_view_get_type()
{
    static const GType type = object_class_derive<OvgGraphView, OvgGraphViewClass>(
        "OvgGraphView", ovg_outlined_view_get_type(), [](OvgGraphViewClass *klass) {
            klass->size_allocate = graph_size_allocate;
            // Only here can a renderer be set from outside; views below get theirs through
            // set_parent.
            object_class_properties<OvgGraphView>(
                klass, {{property_object("renderer", ovg_renderer_get_type()), set_renderer, nullptr}});
        });
    return type;
}
