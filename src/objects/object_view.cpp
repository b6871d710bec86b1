/*
 * Joins sheet objects to the canvas items that show them. A view and its canvas item are one and
 * the same pointer under two types, so the shared view operations act straight on the item. Two
 * further functions reach into graphs and form controls for the core, which gets them as function
 * pointers from `object_views_init`.
 */
#include "objects/object_view.h"

#include "core/sheet/copied_reads.h"
#include "objects/chart_data.h"
#include "objects/comment_view.h"
#include "objects/control.h"
#include "objects/drawing.h"
#include "objects/filter_view.h"
#include "objects/graph_object.h"
#include "objects/image_object.h"

static OvCanvasItem *item_of(SheetObjectView *view)
{
    return reinterpret_cast<OvCanvasItem *>(view);
}

// Items are ordered only among those of one parent group, so a view whose neighbour lies in
// another group is refused and nothing moves.
static bool put_below(SheetObjectView *view, SheetObjectView *above)
{
    if (above && item_of(view)->parent != item_of(above)->parent)
        return false;
    ov_canvas_item_send_behind(item_of(view), above ? item_of(above) : nullptr);
    return true;
}

void object_view_fill(SheetObjectViewIface *operations)
{
    operations->destroy = [](SheetObjectView *view) { ov_canvas_item_destroy(item_of(view)); };
    operations->put_below = put_below;
}

static void bounds_changed(SheetObject *, SheetObjectView *view)
{
    if (ObjectPane *pane = object_view_pane(view)) // not yet while the view is being made
        pane->place(view);
}

SheetObjectView *object_view_follow(OvCanvasItem *item, SheetObject *so)
{
    // The handler goes when either the object or the item is finalized, so nobody has to
    // disconnect it. The item arrives in `bounds_changed` as its view.
    g_signal_connect_object(so, "bounds-changed", G_CALLBACK(bounds_changed), item, GConnectFlags(0));
    return reinterpret_cast<SheetObjectView *>(item);
}

static std::vector<Dependent *> dependents_of(const SheetObject *so)
{
    std::vector<Dependent *> dependents;
    if (IS_SHEET_OBJECT_GRAPH(so)) {
        for (OvData *data : ovg_graph_get_data(sheet_object_graph_get_ovg(so)))
            if (Dependent *dep = qdl_ov_data_get_dependent(data))
                dependents.push_back(dep);
    } else if (object_is_a(so, sheet_object_widget_get_type())) {
        // These pointers lead into the control's own links, so they hold only as long as those
        // links stay where they are.
        for (ControlLink &link : control_of(so)->links)
            dependents.push_back(&link.dep);
    }
    return dependents;
}

static void keep_values(SheetObject *so, Dependent *dep)
{
    if (!IS_SHEET_OBJECT_GRAPH(so))
        return;
    const OvgGraph *graph = sheet_object_graph_get_ovg(so);
    // The search goes on after a match, so whatever data shares this dependent is kept too.
    for (OvData *data : ovg_graph_get_data(graph))
        if (qdl_ov_data_get_dependent(data) == dep)
            qdl_ov_data_keep_values(graph, data);
}

void object_views_init()
{
    sheet_object_dependents = dependents_of;
    sheet_object_keep_values = keep_values;
    comment_view_init();
    filter_view_init();
    sheet_object_graph_init();
    for (const auto get_type :
         {qdl_so_line_get_type, qdl_so_filled_get_type, qdl_so_polygon_get_type, sheet_object_image_get_type})
        get_type(); // files and menus name them
    sheet_object_widget_register();
}
