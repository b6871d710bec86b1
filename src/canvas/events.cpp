/*
 * Turns GTK's pointer, key and focus events into "event" signals on items. Pointer events first
 * pass through the pick, which remembers where the pointer is, finds the item there and sends
 * leave and enter events when it changes; a release is the exception and is delivered before the
 * pick. Delivery then applies the grab, converts a copy of the event to world coordinates and
 * climbs from the item through its groups until one answers. Picking and delivery share
 * pointer_item, grab_item and pointer_state, so the order of the steps in each handler matters.
 */
#include "canvas/events.h"

#include "canvas/geometry.h"

// Tested against an event's state to tell whether a button is held.
static constexpr unsigned any_button =
    GDK_BUTTON1_MASK | GDK_BUTTON2_MASK | GDK_BUTTON3_MASK | GDK_BUTTON4_MASK | GDK_BUTTON5_MASK;

static OvCanvas *as_canvas(GtkWidget *widget)
{
    return reinterpret_cast<OvCanvas *>(widget);
}

static constexpr auto parent_class = object_parent_class<OvCanvas, GtkWidgetClass>;

// The mask that must have been asked for in a grab; 0 for events that no grab lets through.
static int mask_of(GdkEventType type)
{
    switch (type) {
    case GDK_MOTION_NOTIFY:
        return GDK_POINTER_MOTION_MASK;
    case GDK_BUTTON_PRESS:
    case GDK_2BUTTON_PRESS:
    case GDK_3BUTTON_PRESS:
        return GDK_BUTTON_PRESS_MASK;
    case GDK_BUTTON_RELEASE:
        return GDK_BUTTON_RELEASE_MASK;
    case GDK_KEY_PRESS:
        return GDK_KEY_PRESS_MASK;
    case GDK_KEY_RELEASE:
        return GDK_KEY_RELEASE_MASK;
    case GDK_ENTER_NOTIFY:
        return GDK_ENTER_NOTIFY_MASK;
    case GDK_LEAVE_NOTIFY:
        return GDK_LEAVE_NOTIFY_MASK;
    default:
        return 0;
    }
}

// Converts in place, so it may run only once on an event. Key and focus events have no position
// and stay as they are.
static void to_world(const OvCanvas *canvas, GdkEvent *event)
{
    switch (event->type) {
    case GDK_MOTION_NOTIFY:
        ov_canvas_window_to_world(canvas, event->motion.x, event->motion.y, &event->motion.x, &event->motion.y);
        break;
    case GDK_BUTTON_PRESS:
    case GDK_2BUTTON_PRESS:
    case GDK_3BUTTON_PRESS:
    case GDK_BUTTON_RELEASE:
        ov_canvas_window_to_world(canvas, event->button.x, event->button.y, &event->button.x, &event->button.y);
        break;
    case GDK_ENTER_NOTIFY:
    case GDK_LEAVE_NOTIFY:
        ov_canvas_window_to_world(canvas, event->crossing.x, event->crossing.y, &event->crossing.x, &event->crossing.y);
        break;
    default:
        break;
    }
}

bool ov_canvas_deliver_event(OvCanvas *canvas, const GdkEvent *event)
{
    // Without windows there is nothing to deliver. The caller sees the event as unanswered.
    if (!gtk_widget_get_realized(GTK_WIDGET(canvas)))
        return false;
    const GdkEventType type = event->type;
    // Under a grab an event passes only if its kind was asked for and the pointer's item lies
    // within the grabbing one. Focus changes have no mask here, so a grab holds them back.
    if (canvas->grab_item && (!(canvas->grab_event_mask & mask_of(type)) ||
                              !ov_canvas_item_is_descendant(canvas->pointer_item, canvas->grab_item)))
        return false;

    // Keys fall to the item under the pointer when no item has the focus.
    const bool for_focus = type == GDK_KEY_PRESS || type == GDK_KEY_RELEASE || type == GDK_FOCUS_CHANGE;
    auto receiver =
        Ref<OvCanvasItem>::share(for_focus && canvas->focus_item ? canvas->focus_item : canvas->pointer_item);
    // Handlers get a copy in world coordinates. The original keeps its window pixels, which a pick
    // after the delivery still needs.
    Owned<GdkEvent, gdk_event_free> sent(gdk_event_copy(event));
    to_world(canvas, sent.get());
    gboolean answered = FALSE;
    // The reference keeps the item alive through its handlers, which may destroy it. Its parent is
    // read only afterwards, and the old reference is held until the parent's is taken.
    while (receiver && !answered) {
        g_signal_emit_by_name(receiver.get(), "event", sent.get(), &answered);
        receiver = Ref<OvCanvasItem>::share(receiver->parent);
    }
    return answered;
}

void ov_canvas_deliver_focus_change(OvCanvas *canvas, bool in)
{
    Owned<GdkEvent, gdk_event_free> event(gdk_event_new(GDK_FOCUS_CHANGE));
    // The event owns a reference to its window, which gdk_event_free gives back.
    if (GdkWindow *window = gtk_layout_get_bin_window(canvas))
        event->focus_change.window = static_cast<GdkWindow *>(g_object_ref(window));
    event->focus_change.in = in;
    ov_canvas_deliver_event(canvas, event.get());
}

namespace
{
// Where and how the pointer was, from an event that tells it.
struct Sighting {
    double x, y, x_root, y_root;
    guint32 time;
    GdkModifierType state;
};
} // namespace

static Sighting sighting(const GdkEvent *event)
{
    // The zeros remain for whatever the event doesn't tell.
    Sighting seen = {};
    gdk_event_get_coords(event, &seen.x, &seen.y);
    gdk_event_get_root_coords(event, &seen.x_root, &seen.y_root);
    gdk_event_get_state(event, &seen.state);
    seen.time = gdk_event_get_time(event);
    return seen;
}

// Into a new event, from the one that shows it.
template <class Part>
static void put_pointer(Part &part, const GdkEvent *event)
{
    // Works for the motion, button and crossing parts alike, since they name these fields the
    // same. The position stays in the window's pixels; only the delivery converts it.
    const Sighting seen = sighting(event);
    if (event->any.window)
        part.window = static_cast<GdkWindow *>(g_object_ref(event->any.window));
    part.time = seen.time;
    part.x = seen.x;
    part.y = seen.y;
    part.x_root = seen.x_root;
    part.y_root = seen.y_root;
    part.state = seen.state;
}

// The pointer's coming or going, as the event shows it.
static GdkEvent *crossing_event(GdkEventType type, GdkNotifyType detail, const GdkEvent *event)
{
    GdkEvent *crossing = gdk_event_new(type);
    put_pointer(crossing->crossing, event);
    crossing->crossing.send_event = event->any.send_event;
    crossing->crossing.mode = GDK_CROSSING_NORMAL;
    crossing->crossing.detail = detail;
    if (GdkDevice *device = gdk_event_get_device(event))
        gdk_event_set_device(crossing, device);
    return crossing;
}

// Reads the crossing fields of last_pick_event without looking at its type, which holds because
// the pick stores nothing but crossing events there. The new event is a separate one, so a handler
// that causes another pick can't free it.
static bool deliver_crossing(OvCanvas *canvas, GdkEventType type)
{
    const GdkEvent *last = canvas->last_pick_event.get();
    Owned<GdkEvent, gdk_event_free> event(crossing_event(type, GDK_NOTIFY_ANCESTOR, last));
    event->crossing.mode = last->crossing.mode;
    event->crossing.focus = last->crossing.focus;
    return ov_canvas_deliver_event(canvas, event.get());
}

static OvCanvasItem *item_at_pointer(OvCanvas *canvas)
{
    const GdkEvent *event = canvas->last_pick_event.get();
    // After a leave event the pointer is over no item, whatever position the event gives.
    if (event->type == GDK_LEAVE_NOTIFY || !(canvas->root->item_state & OV_CANVAS_ITEM_MAPPED))
        return nullptr;
    const Sighting seen = sighting(event);
    // To the nearest pixel, 10.6 becoming 11, and from that pixel back to the world, so that both
    // positions given to the items mean the same point.
    const int cx = pixel_cut(seen.x + 0.5), cy = pixel_cut(seen.y + 0.5);
    double x, y;
    ov_canvas_c2w(canvas, cx, cy, &x, &y);
    OvCanvasItem *item = nullptr;
    ov_canvas_item_invoke_point(canvas->root, x, y, cx, cy, &item);
    return item;
}

OvCanvasItem *ov_canvas_get_item_at(OvCanvas *canvas, double x, double y)
{
    g_return_val_if_fail(OV_IS_CANVAS(canvas), nullptr);
    int cx, cy;
    ov_canvas_w2c(canvas, x, y, &cx, &cy);
    OvCanvasItem *item = nullptr; // the groups only report what is within the tolerance
    ov_canvas_item_invoke_point(canvas->root, x, y, cx, cy, &item);
    return item;
}

// Stores where the pointer is and moves pointer_item to the item found there. The result tells
// whether the last crossing event sent was answered. An update pass calls it with the stored event
// itself, to look again at the same place after items have moved.
bool ov_canvas_pick_current_item(OvCanvas *canvas, const GdkEvent *event)
{
    // What comes because a window appeared below the pointer may not tell of the button.
    const bool button_down = canvas->grab_item || canvas->pointer_state & any_button;
    if (!button_down)
        canvas->pointer_left_grab = false;

    // The stored event needs no copy of itself. A motion or button event is kept as an enter event
    // at its position, so that a later pick can be made from it.
    if (event != canvas->last_pick_event.get()) {
        const bool crossing = event->type == GDK_ENTER_NOTIFY || event->type == GDK_LEAVE_NOTIFY;
        canvas->last_pick_event.reset(crossing ? gdk_event_copy(event)
                                               : crossing_event(GDK_ENTER_NOTIFY, GDK_NOTIFY_NONLINEAR, event));
    }
    // A leave handler may lead back here. The new position has been stored by then, but a second
    // change of items within the first would mix up their events.
    if (canvas->repicking || !canvas->root)
        return false;

    canvas->picked_item = item_at_pointer(canvas);
    // Nothing to tell when the item is the same, unless it was told that the pointer left while a
    // button was held: then its return must be announced.
    if (canvas->picked_item == canvas->pointer_item && !canvas->pointer_left_grab)
        return false;

    bool answered = false;
    // An example: a button goes down in item A and the pointer is dragged to B. A gets one leave
    // event and stays pointer_item; further motions over B send no crossing; back over A, A gets
    // an enter event.
    if (canvas->pointer_item && !canvas->pointer_left_grab) {
        canvas->repicking = true;
        answered = deliver_crossing(canvas, GDK_LEAVE_NOTIFY);
        canvas->repicking = false;
    }
    // While a button is held, its item keeps the pointer, although it was told that it is outside.
    if (canvas->picked_item != canvas->pointer_item && button_down) {
        canvas->pointer_left_grab = true;
        return answered;
    }
    canvas->pointer_left_grab = false;
    // Taken from the canvas again rather than from a local copy, because the leave handlers have
    // run since the pick.
    canvas->pointer_item = canvas->picked_item;
    if (canvas->pointer_item)
        answered = deliver_crossing(canvas, GDK_ENTER_NOTIFY);
    return answered;
}

// Events of other windows, such as those of child widgets, have coordinates that don't count from
// the canvas's pixels.
static bool of_bin_window(OvCanvas *canvas, const GdkEvent *event)
{
    return event->any.window == gtk_layout_get_bin_window(canvas);
}

static gboolean button_event(GtkWidget *widget, GdkEventButton *event)
{
    OvCanvas *canvas = as_canvas(widget);
    auto *any = reinterpret_cast<GdkEvent *>(event);
    // While an item holds the pointer, button events of other windows are let in as well, so that
    // the release reaches it.
    if (!canvas->grab_item && !of_bin_window(canvas, any))
        return FALSE;
    // Button 3 gives GDK_BUTTON1_MASK << 2, which is GDK_BUTTON3_MASK. Other buttons than 1 to 5
    // have no bit here, and the 0 leaves the state unchanged.
    const unsigned mask = event->button >= 1 && event->button <= 5 ? GDK_BUTTON1_MASK << (event->button - 1) : 0;

    canvas->pointer_state = event->state;
    // A press tells the state from before it. The pick thus sees the button still up and may move
    // to the item under the pointer, which then receives the press; only after that does the
    // button count as held.
    if (event->type != GDK_BUTTON_RELEASE) {
        ov_canvas_pick_current_item(canvas, any);
        canvas->pointer_state ^= mask;
        return ov_canvas_deliver_event(canvas, any);
    }
    // Delivered before the pick, so that the release goes to the item that kept the pointer, even
    // if the pointer is now over another.
    const bool answered = ov_canvas_deliver_event(canvas, any);
    // The state is that before the release. The pick that follows must see the button up.
    event->state ^= mask;
    canvas->pointer_state = event->state;
    ov_canvas_pick_current_item(canvas, any);
    // The event belongs to GTK, which may pass it on, so its state is put back.
    event->state ^= mask;
    return answered;
}

// The button went up over a dialog that came while it was held, and which told nobody here.
static void end_lost_grab(OvCanvas *canvas, const GdkEvent *event)
{
    // It isn't known which button the grabbing item waits for, so releases are made up one by one
    // until the grab ends. They go straight to delivery, without a pick.
    for (guint button = 1; canvas->grab_item && button <= 3; ++button) {
        Owned<GdkEvent, gdk_event_free> release(gdk_event_new(GDK_BUTTON_RELEASE));
        put_pointer(release->button, event);
        release->button.button = button;
        gdk_event_set_device(release.get(), gdk_event_get_device(event));
        ov_canvas_deliver_event(canvas, release.get());
    }
}

static gboolean motion_event(GtkWidget *widget, GdkEventMotion *event)
{
    OvCanvas *canvas = as_canvas(widget);
    auto *any = reinterpret_cast<GdkEvent *>(event);
    if (!of_bin_window(canvas, any))
        return FALSE;
    // The toolkit keeps a motion over the window's edge back until the next event. The canvas may have scrolled since.
    ov_canvas_screen_to_window(canvas, event->x_root, event->y_root, &event->x, &event->y);
    // A grab without a held button has missed its release. It is ended before the pick, which
    // would otherwise take the grab as a sign that a button is still down.
    if (canvas->grab_item && !(event->state & any_button))
        end_lost_grab(canvas, any);
    canvas->pointer_state = event->state;
    ov_canvas_pick_current_item(canvas, any);
    return ov_canvas_deliver_event(canvas, any);
}

static gboolean crossing_event_handler(GtkWidget *widget, GdkEventCrossing *event)
{
    OvCanvas *canvas = as_canvas(widget);
    auto *any = reinterpret_cast<GdkEvent *>(event);
    if (!of_bin_window(canvas, any))
        return FALSE;
    canvas->pointer_state = event->state;
    // The pick alone sends crossing events to items. GTK's own event isn't delivered, as it
    // concerns the window and not an item.
    const gboolean answered = ov_canvas_pick_current_item(canvas, any);
    // The toolkit tells of a stride over the window's edge by this event alone: whoever drags hears where the pointer is now.
    if (canvas->grab_item && event->mode == GDK_CROSSING_NORMAL && event->state & any_button) {
        Owned<GdkEvent, gdk_event_free> motion(gdk_event_new(GDK_MOTION_NOTIFY));
        put_pointer(motion->motion, any);
        gdk_event_set_device(motion.get(), gdk_event_get_device(any));
        ov_canvas_deliver_event(canvas, motion.get());
    }
    return answered;
}

static gboolean focus_event(GtkWidget *widget, GdkEventFocus *event)
{
    OvCanvas *canvas = as_canvas(widget);
    // Without a focus item the delivery would fall back on the item under the pointer, which has
    // no part in the focus.
    return canvas->focus_item && ov_canvas_deliver_event(canvas, reinterpret_cast<GdkEvent *>(event));
}

// Called while the canvas's class is filled. Each pair of events shares a handler that tells them
// apart by type where it has to.
void ov_canvas_class_fill_events(GtkWidgetClass *klass)
{
    klass->button_press_event = klass->button_release_event = button_event;
    klass->motion_notify_event = motion_event;
    klass->enter_notify_event = klass->leave_notify_event = crossing_event_handler;
    klass->focus_in_event = klass->focus_out_event = focus_event;
    // Items come first. A key that none of them answers goes to the parent class, so that its key
    // bindings still work.
    klass->key_press_event = [](GtkWidget *widget, GdkEventKey *event) -> gboolean {
        return ov_canvas_deliver_event(as_canvas(widget), reinterpret_cast<GdkEvent *>(event)) ||
               parent_class()->key_press_event(widget, event);
    };
    klass->key_release_event = [](GtkWidget *widget, GdkEventKey *event) -> gboolean {
        return ov_canvas_deliver_event(as_canvas(widget), reinterpret_cast<GdkEvent *>(event)) ||
               parent_class()->key_release_event(widget, event);
    };
}
