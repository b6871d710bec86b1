/*
 * Marks each cell comment with a small red triangle on the sheet's canvas and turns mouse events
 * on it into pop-up calls on the pane. comment_view_init must run first: it puts new_view into the
 * comment class, and new_view creates the polygon and connects its events. From then on set_bounds
 * places or hides the mark, and destroy removes it. The pane that holds the view is also the
 * handler's user data.
 */
#include "objects/comment_view.h"

#include "canvas/canvas.h"
#include "canvas/polygon.h"
#include "core/sheet/comment.h"
#include "objects/object_view.h"

// Starts out null; until it is set, a double click on a mark is consumed without effect.
void (*comment_view_edit)(SheetControl *sc, const CellPos *pos);

namespace
{
struct CommentCanvasView : OvCanvasPolygon {};
struct CommentCanvasViewClass : OvCanvasPolygonClass {};
} // namespace

static QdlComment *comment_of(const SheetObjectView *view)
{
    return static_cast<QdlComment *>(sheet_object_view_get_so(view));
}

// The object's own rectangle is a mere point: the mark has the same size at every zoom.
static void set_bounds(SheetObjectView *view, const double *, bool visible)
{
    auto *item = reinterpret_cast<OvCanvasItem *>(view);
    // A hidden mark keeps its old points, as they are worked out afresh when it is next shown.
    if (!visible) {
        ov_canvas_item_hide(item);
        return;
    }
    const ObjectPane *pane = object_view_pane(view);
    const Range &cells = *sheet_object_get_range(comment_of(view));
    const double right = pane->distance(true, 0, cells.end.col + 1), top = pane->distance(false, 0, cells.start.row);
    // A right-angled triangle in the top right corner of the range: with right 100 and top 40 the
    // corners are (94,41), (100,41) and (100,47).
    std::vector<double> corners = {right - 6, top + 1, right, top + 1, right, top + 7};
    for (size_t i = 0; i < corners.size(); i += 2) {
        // The order matters: window pixels become world coordinates first, then the item's own,
        // which the points property expects.
        ov_canvas_window_to_world(item->canvas, corners[i], corners[i + 1], &corners[i], &corners[i + 1]);
        ov_canvas_item_w2i(item, &corners[i], &corners[i + 1]);
    }
    const Owned<OvCanvasPoints, ov_canvas_points_free> points(ov_canvas_points_from(corners));
    ov_canvas_item_set(item, "points", points.get(), nullptr);
    ov_canvas_item_show(item);
}

// The pop-up goes with the view: it must not outlive the comment.
static void destroy(SheetObjectView *view)
{
    // Must come before the item is destroyed, since the pane and the comment are looked up through
    // the view.
    object_view_pane(view)->comment_unselect(comment_of(view));
    ov_canvas_item_destroy(reinterpret_cast<OvCanvasItem *>(view));
}

static void show_arrow(OvCanvasItem *item)
{
    const Ref cursor(gdk_cursor_new_for_display(gtk_widget_get_display(GTK_WIDGET(item->canvas)), GDK_ARROW));
    gdk_window_set_cursor(gtk_layout_get_bin_window(GTK_LAYOUT(item->canvas)), cursor.get());
}

static gboolean handle_event(OvCanvasItem *item, const GdkEvent *event, ObjectPane *pane)
{
    QdlComment *cc = comment_of(reinterpret_cast<SheetObjectView *>(item));
    switch (event->type) {
    case GDK_ENTER_NOTIFY:
        show_arrow(item);
        pane->comment_select(cc);
        return true;
    case GDK_LEAVE_NOTIFY:
        pane->comment_unselect(cc);
        return true;
    case GDK_BUTTON_RELEASE:
        // Releases of other buttons are passed on unhandled.
        if (event->button.button != 1)
            return false;
        pane->comment_display(cc);
        return true;
    case GDK_2BUTTON_PRESS:
        if (comment_view_edit)
            comment_view_edit(pane->control, &sheet_object_get_range(cc)->start);
        return true;
    default:
        return false;
    }
}

static GType comment_canvas_view_get_type()
{
    // Static because a type name can be registered only once per process.
    static const GType type =
        object_view_class<set_bounds, destroy>(object_class_derive<CommentCanvasView, CommentCanvasViewClass>(
            "CommentCanvasView", ov_canvas_polygon_get_type(), nullptr));
    return type;
}

static SheetObjectView *new_view(SheetObject *so, void *container)
{
    auto *pane = static_cast<ObjectPane *>(container);
    OvCanvasItem *item =
        ov_canvas_item_new(pane->grid_group, comment_canvas_view_get_type(), "fill_color", "red", nullptr);
    g_signal_connect(item, "event", G_CALLBACK(handle_event), pane);
    return object_view_follow(item, so);
}

void comment_view_init()
{
    // The class reference is never given back, so the class stays loaded with this pointer in it.
    static_cast<SheetObjectClass *>(g_type_class_ref(cell_comment_get_type()))->new_view = new_view;
}
