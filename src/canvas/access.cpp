/*
 * Shows the canvas and its items to screen readers and the like, through ATK. The canvas's
 * accessible has the root item as its one child; accessibles of items come from a factory in ATK's
 * registry, and lead back through their parents to the canvas. An accessible can outlive what it
 * describes, so the methods look the widget or item up on each call and answer for a missing one.
 * canvas_item_accessible_register has to run before an item's accessible is first asked for, or
 * ATK makes one that does nothing.
 */
#include "canvas/access.h"

#include "canvas/canvas.h"
#include "canvas/geometry.h"

#include <gtk/gtk-a11y.h>

// The canvas

namespace
{
// These add no data, but the registration needs instance and class types that begin with the
// parent's layout.
struct CanvasAccessibleFields {};
struct CanvasAccessible : GtkContainerAccessible, CanvasAccessibleFields {};
struct CanvasAccessibleClass : GtkContainerAccessibleClass {};
} // namespace

static OvCanvas *canvas_of(AtkObject *accessible)
{
    return reinterpret_cast<OvCanvas *>(gtk_accessible_get_widget(GTK_ACCESSIBLE(accessible)));
}

static void canvas_accessible_initialize(AtkObject *accessible, void *widget)
{
    object_parent_class<CanvasAccessible, AtkObjectClass>()->initialize(accessible, widget);
    // Scrolling either way changes what can be seen without changing an item, so it is announced
    // here. Connecting with the accessible as object ends the handler when the accessible goes.
    for (GtkAdjustment *adjustment : {gtk_scrollable_get_hadjustment(GTK_SCROLLABLE(widget)),
                                      gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(widget))})
        g_signal_connect_object(adjustment, "value_changed", G_CALLBACK(+[](AtkObject *accessible) {
                                    g_signal_emit_by_name(accessible, "visible_data_changed");
                                }),
                                accessible, G_CONNECT_SWAPPED);
    atk_object_set_role(accessible, ATK_ROLE_LAYERED_PANE);
}

static int canvas_accessible_get_n_children(AtkObject *accessible)
{
    OvCanvas *canvas = canvas_of(accessible);
    return canvas && canvas->root;
}

static AtkObject *canvas_accessible_ref_child(AtkObject *accessible, int i)
{
    // The count is 0 for a destroyed widget as well as for a missing root, so canvas_of can't be
    // null below. ATK's lookup lends its reference, while the caller of ref_child owns one, hence
    // the g_object_ref.
    if (i != 0 || canvas_accessible_get_n_children(accessible) == 0)
        return nullptr;
    AtkObject *child = atk_gobject_accessible_for_object(G_OBJECT(canvas_of(accessible)->root));
    return ATK_OBJECT(g_object_ref(child));
}

GType canvas_accessible_get_type()
{
    static const GType type = object_class_register<CanvasAccessible, CanvasAccessibleFields, CanvasAccessibleClass>(
        "OvCanvasAccessibility", GTK_TYPE_CONTAINER_ACCESSIBLE, [](CanvasAccessibleClass *klass) {
            auto *atk_class = ATK_OBJECT_CLASS(klass);
            atk_class->initialize = canvas_accessible_initialize;
            atk_class->get_n_children = canvas_accessible_get_n_children;
            atk_class->ref_child = canvas_accessible_ref_child;
        });
    return type;
}

// Its items

namespace
{
struct ItemAccessibleFields {};
struct ItemAccessible : AtkGObjectAccessible, ItemAccessibleFields {};
struct ItemAccessibleClass : AtkGObjectAccessibleClass {};
} // namespace

// Null when the item is gone.
static OvCanvasItem *item_of(void *accessible)
{
    // The link turns null when the object goes. The flag covers the time before, when an item is
    // destroyed but somebody still holds a reference to it.
    GObject *object = atk_gobject_accessible_get_object(ATK_GOBJECT_ACCESSIBLE(accessible));
    auto *item = reinterpret_cast<OvCanvasItem *>(object);
    return item && !(item->item_state & OV_CANVAS_ITEM_DESTROYED) ? item : nullptr;
}

// The item's place in the window of the canvas.
static GdkRectangle item_rectangle(OvCanvasItem *item)
{
    double x1, y1, x2, y2;
    int scroll_x, scroll_y;
    ov_canvas_item_get_bounds(item, &x1, &y1, &x2, &y2);
    ov_canvas_item_i2w(item, &x1, &y1);
    ov_canvas_item_i2w(item, &x2, &y2);
    ov_canvas_w2c_rect_d(item->canvas, &x1, &y1, &x2, &y2);
    ov_canvas_get_scroll_offsets(item->canvas, &scroll_x, &scroll_y);
    // Rounds outwards so that pixels covered in part belong to the item: from 10.3 to 20.2 it
    // begins at 10 and is 21 - 10 = 11 wide. Scrolling moves the place and leaves the size alone.
    const int left = pixel_cut(std::floor(x1)), top = pixel_cut(std::floor(y1));
    return {left - scroll_x, top - scroll_y, pixel_cut(std::ceil(x2)) - left, pixel_cut(std::ceil(y2)) - top};
}

static bool is_showing(const OvCanvasItem *item, const GdkRectangle &place)
{
    GdkWindow *window = gtk_widget_get_window(GTK_WIDGET(item->canvas));
    // Without a window, before the canvas is realized, nothing shows. Touching an edge is enough:
    // in a window 400 wide, an item at x = 400 still counts, one at 401 doesn't.
    return window && place.x + place.width >= 0 && place.y + place.height >= 0 &&
           place.x <= gdk_window_get_width(window) && place.y <= gdk_window_get_height(window);
}

static AtkStateSet *item_accessible_ref_state_set(AtkObject *accessible)
{
    AtkStateSet *states = object_parent_class<ItemAccessible, AtkObjectClass>()->ref_state_set(accessible);
    OvCanvasItem *item = item_of(accessible);
    if (!item) {
        atk_state_set_add_state(states, ATK_STATE_DEFUNCT);
        return states;
    }
    // An item that is scrolled out of sight stays VISIBLE and loses only SHOWING.
    if (item->item_state & OV_CANVAS_ITEM_VISIBLE) {
        atk_state_set_add_state(states, ATK_STATE_VISIBLE);
        if (is_showing(item, item_rectangle(item)))
            atk_state_set_add_state(states, ATK_STATE_SHOWING);
    }
    if (gtk_widget_get_can_focus(GTK_WIDGET(item->canvas))) {
        atk_state_set_add_state(states, ATK_STATE_FOCUSABLE);
        if (item->canvas->focus_item == item)
            atk_state_set_add_state(states, ATK_STATE_FOCUSED);
    }
    return states;
}

static AtkObject *item_accessible_get_parent(AtkObject *accessible)
{
    const OvCanvasItem *item = item_of(accessible);
    if (!item)
        return nullptr;
    // Has to mirror canvas_accessible_ref_child: the root has no parent item, so the canvas's
    // accessible stands above it.
    return item->parent ? atk_gobject_accessible_for_object(G_OBJECT(item->parent))
                        : gtk_widget_get_accessible(GTK_WIDGET(item->canvas));
}

static void component_get_extents(AtkComponent *component, int *x, int *y, int *width, int *height, AtkCoordType from)
{
    OvCanvasItem *item = item_of(component);
    if (!item)
        return;
    const GdkRectangle place = item_rectangle(item);
    *width = place.width;
    *height = place.height;
    *x = *y = G_MININT;
    // Out of sight, the size is still told, but the position stays G_MININT, ATK's sign for a
    // component that isn't showing. Past this test the canvas is known to have a window.
    if (!is_showing(item, place))
        return;
    GdkWindow *window = gtk_widget_get_window(GTK_WIDGET(item->canvas));
    int window_x, window_y, top_x = 0, top_y = 0;
    gdk_window_get_origin(window, &window_x, &window_y);
    // For ATK_XY_SCREEN the top stays 0. With the canvas at 300 on the screen, its toplevel at 200
    // and the item at 15, x is 315 on the screen and 115 in the window.
    if (from == ATK_XY_WINDOW)
        gdk_window_get_origin(gdk_window_get_toplevel(window), &top_x, &top_y);
    *x = place.x + window_x - top_x;
    *y = place.y + window_y - top_y;
}

static int component_get_mdi_zorder(AtkComponent *component)
{
    OvCanvasItem *item = item_of(component);
    if (!item)
        return -1;
    // Only the root may be without a parent. Another such item has no siblings to be ordered
    // among, and gives -1 with a logged warning.
    g_return_val_if_fail(item->parent || item->canvas->root == item, -1);
    return ov_canvas_item_get_position(item);
}

static gboolean component_grab_focus(AtkComponent *component)
{
    OvCanvasItem *item = item_of(component);
    if (!item)
        return FALSE;
    ov_canvas_item_grab_focus(item);
    GtkWidget *top = gtk_widget_get_toplevel(GTK_WIDGET(item->canvas));
    // gtk_widget_get_toplevel returns the topmost ancestor even if that is no window, as for a
    // canvas not yet placed in one, so the cast needs this test.
    if (gtk_widget_is_toplevel(top))
        gtk_window_present(GTK_WINDOW(top));
    return TRUE;
}

static guint component_add_focus_handler(AtkComponent *component, AtkFocusHandler handler)
{
    const GSignalMatchType same = GSignalMatchType(G_SIGNAL_MATCH_ID | G_SIGNAL_MATCH_FUNC);
    const guint signal = g_signal_lookup("focus-event", ATK_TYPE_OBJECT);
    // Only the signal and the function are compared, as the mask says; the other arguments are
    // ignored. A handler that is already connected gives 0, which is no valid id, so it never runs
    // twice for one event.
    if (g_signal_handler_find(component, same, signal, 0, nullptr, reinterpret_cast<void *>(handler), nullptr))
        return 0;
    return g_signal_connect(component, "focus-event", G_CALLBACK(handler), nullptr);
}

static void component_fill(AtkComponentIface *iface)
{
    iface->add_focus_handler = component_add_focus_handler;
    iface->remove_focus_handler = [](AtkComponent *component, guint id) { g_signal_handler_disconnect(component, id); };
    iface->get_extents = component_get_extents;
    iface->get_layer = [](AtkComponent *) { return ATK_LAYER_MDI; };
    iface->get_mdi_zorder = component_get_mdi_zorder;
    iface->grab_focus = component_grab_focus;
}

GType canvas_item_accessible_get_type()
{
    // The interface is added in the same initializer as the type, so nobody gets the type without
    // it and it is added just once.
    static const GType type = [] {
        const GType made = object_class_register<ItemAccessible, ItemAccessibleFields, ItemAccessibleClass>(
            "OvCanvasItemAccessibility", ATK_TYPE_GOBJECT_ACCESSIBLE, [](ItemAccessibleClass *klass) {
                ATK_OBJECT_CLASS(klass)->ref_state_set = item_accessible_ref_state_set;
                ATK_OBJECT_CLASS(klass)->get_parent = item_accessible_get_parent;
            });
        object_class_implement<AtkComponentIface>(made, ATK_TYPE_COMPONENT, component_fill);
        return made;
    }();
    return type;
}

namespace
{
struct ItemFactoryFields {};
struct ItemFactory : AtkObjectFactory, ItemFactoryFields {};
struct ItemFactoryClass : AtkObjectFactoryClass {};
} // namespace

void canvas_item_accessible_register()
{
    const GType factory = object_class_register<ItemFactory, ItemFactoryFields, ItemFactoryClass>(
        "OvCanvasItemAccessibilityFactory", ATK_TYPE_OBJECT_FACTORY, [](ItemFactoryClass *klass) {
            klass->get_accessible_type = canvas_item_accessible_get_type;
            klass->create_accessible = [](GObject *item) {
                auto *accessible = ATK_OBJECT(g_object_new(canvas_item_accessible_get_type(), nullptr));
                // Ties the accessible to its item; item_of finds nothing before that. The role
                // follows, so that the initialization can't replace it.
                atk_object_initialize(accessible, item);
                if (OV_IS_CANVAS_GROUP(item))
                    atk_object_set_role(accessible, ATK_ROLE_PANEL); // as containers have it
                return accessible;
            };
        });
    // The registry also searches a type's ancestors, so this serves the types derived from the
    // item, groups among them, unless they have a factory of their own.
    atk_registry_set_factory_type(atk_get_default_registry(), ov_canvas_item_get_type(), factory);
}
