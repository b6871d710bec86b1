/*
 * Exercises the canvas through a small item class, the probe, which counts its updates and appends
 * its events to one string shared by the tests. A typical test builds a CanvasWindow, adds probes,
 * lets the window settle so that boxes are computed, then moves, clicks or scrolls and compares
 * text: boxes, repainted areas or the event log. Reading the log also empties it, so tests read it
 * once before the step they check to drop earlier events. Tests that grab the pointer or count
 * frames run on a private display.
 */
#include "base/property.h"
#include "canvas/canvas.h"
#include "support/canvas_window.h"
#include "support/main_loop.h"
#include "support/private_display.h"

#include <gtest/gtest.h>

// An item of 10 by 10 units that writes down what happens to it.
static std::string happened;

namespace
{
struct ProbeFields {
    const char *name = "";
    double x = 0, y = 0;
    int updates = 0;
    OvCanvasUpdateFlags last_flags = OvCanvasUpdateFlags(0);
};
struct Probe : OvCanvasItem, ProbeFields {};
struct ProbeClass : OvCanvasItemClass {};
} // namespace

static GType probe_get_type()
{
    static const GType type = object_class_register<Probe, ProbeFields, ProbeClass>(
        "Probe", ov_canvas_item_get_type(), [](ProbeClass *klass) {
            klass->update = [](OvCanvasItem *item, double dx, double dy, OvCanvasUpdateFlags flags) {
                auto *probe = static_cast<Probe *>(item);
                // The parent's update runs first; the probe then sets its own box on top of that.
                object_parent_class<Probe, OvCanvasItemClass>()->update(item, dx, dy, flags);
                ++probe->updates;
                probe->last_flags = flags;
                int cx, cy;
                // dx and dy are the summed offsets of the groups above, so a probe at 0,0 in a
                // group at 100,100 gets its corner at world 100,100. The size is scaled
                // separately, giving 20 pixels at 2 pixels per unit.
                ov_canvas_w2c(item->canvas, probe->x + dx, probe->y + dy, &cx, &cy);
                const int size = int(10 * item->canvas->pixels_per_unit);
                ov_canvas_update_bbox(item, cx, cy, cx + size, cy + size);
            };
            klass->translate = [](OvCanvasItem *item, double dx, double dy) {
                static_cast<Probe *>(item)->x += dx;
                static_cast<Probe *>(item)->y += dy;
            };
            // These bounds are in the parent group's units, without the dx and dy that update
            // adds.
            klass->bounds = [](OvCanvasItem *item, double *x1, double *y1, double *x2, double *y2) {
                auto *probe = static_cast<Probe *>(item);
                *x1 = probe->x, *y1 = probe->y, *x2 = probe->x + 10, *y2 = probe->y + 10;
            };
            klass->point = [](OvCanvasItem *item, double x, double y, int, int, OvCanvasItem **actual) {
                auto *probe = static_cast<Probe *>(item);
                *actual = item;
                // The distance is the largest overshoot past one of the four sides, or 0 inside.
                // For a probe at x 5, the point x 18 gives 18 - 5 - 10 = 3.
                return std::max({probe->x - x, x - probe->x - 10, probe->y - y, y - probe->y - 10, 0.0});
            };
            klass->event = [](OvCanvasItem *item, GdkEvent *event) -> gboolean {
                // at() throws for a type that is not in this map, so a new kind of event that
                // reaches a probe needs an entry here. Focus changes are handled before the
                // lookup, since one type stands for both focus and blur.
                const std::map<GdkEventType, const char *> names = {
                    {GDK_ENTER_NOTIFY, "enter"},     {GDK_LEAVE_NOTIFY, "leave"}, {GDK_MOTION_NOTIFY, "motion"},
                    {GDK_BUTTON_RELEASE, "release"}, {GDK_BUTTON_PRESS, "press"}, {GDK_KEY_PRESS, "key"}};
                happened += static_cast<Probe *>(item)->name;
                happened += event->type == GDK_FOCUS_CHANGE ? event->focus_change.in ? " focus" : " blur"
                                                            : std::string(" ") + names.at(event->type);
                happened += "; ";
                // FALSE leaves the event unanswered, so it goes on to the groups above the probe.
                return FALSE;
            };
            // Setting px or py requests an update, so a changed position reaches the box with the
            // next update pass.
            object_class_properties<Probe>(klass,
                                           {Property<Probe>::field<&ProbeFields::x>(property_double("px")),
                                            Property<Probe>::field<&ProbeFields::y>(property_double("py"))},
                                           [](Probe *probe) { ov_canvas_item_request_update(probe); });
        });
    return type;
}

static Probe *probe_new(OvCanvasGroup *group, double x, double y, const char *name = "")
{
    auto *probe = static_cast<Probe *>(ov_canvas_item_new(group, probe_get_type(), "px", x, "py", y, nullptr));
    // The name is not a property and is set only after construction; anything logged earlier would
    // carry an empty name. Only the pointer is kept, so the text must outlive the probe, as a
    // literal does.
    probe->name = name;
    return probe;
}

static OvCanvasGroup *group_new(OvCanvasGroup *parent, double x, double y)
{
    return static_cast<OvCanvasGroup *>(
        ov_canvas_item_new(parent, ov_canvas_group_get_type(), "x", x, "y", y, nullptr));
}

static std::string happening()
{
    // Returns the log and leaves it empty in one step, so the next call tells only of what came
    // after this one.
    return std::exchange(happened, "");
}

TEST(CanvasItems, KeepTheirOrder)
{
    CanvasWindow seen;
    // Each case starts from A, B, C, listed from bottom to top, and "then" is the order expected
    // afterwards. Counts larger than the number of siblings stop at the end of the list, sending
    // behind a sibling means directly below it, and sending behind null puts the item on top.
    struct {
        const char *what;
        void (*change)(OvCanvasItem *a, OvCanvasItem *b, OvCanvasItem *c);
        const char *then;
    } const cases[] = {
        {"lower one, then raise another", [](auto, auto, auto c) { ov_canvas_item_lower(c, 1); }, "ACB"},
        {"after the top one went down, the top is the top",
         [](auto a, auto, auto c) { ov_canvas_item_lower(c, 1), ov_canvas_item_raise_to_top(a); }, "CBA"},
        {"raise beyond the top", [](auto a, auto, auto) { ov_canvas_item_raise(a, 1073741823); }, "BCA"},
        {"lower beyond the bottom", [](auto, auto, auto c) { ov_canvas_item_lower(c, 1073741824); }, "CAB"},
        {"raise by one", [](auto a, auto, auto) { ov_canvas_item_raise(a, 1); }, "BAC"},
        {"behind a sibling further up", [](auto a, auto, auto c) { ov_canvas_item_send_behind(a, c); }, "BAC"},
        {"behind a sibling further down", [](auto a, auto, auto c) { ov_canvas_item_send_behind(c, a); }, "CAB"},
        {"behind the one directly above", [](auto a, auto b, auto) { ov_canvas_item_send_behind(a, b); }, "ABC"},
        {"behind nothing", [](auto a, auto, auto) { ov_canvas_item_send_behind(a, nullptr); }, "BCA"},
        {"take one out", [](auto, auto b, auto) { ov_canvas_item_destroy(b); }, "AC"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        // A fresh group for each case keeps the changes of one case out of the next.
        OvCanvasGroup *group = group_new(seen.root, 0, 0);
        Probe *items[] = {probe_new(group, 0, 0, "A"), probe_new(group, 0, 0, "B"), probe_new(group, 0, 0, "C")};
        c.change(items[0], items[1], items[2]);
        std::string up, down;
        for (OvCanvasItem *item = group->first_child; item; item = item->next_sibling)
            up += static_cast<Probe *>(item)->name;
        // The second walk follows the backward links and inserts at the front, so both strings
        // read from bottom to top. A change that mends only one direction of the links makes them
        // differ.
        for (OvCanvasItem *item = group->last_child; item; item = item->previous_sibling)
            down.insert(0, static_cast<Probe *>(item)->name);
        EXPECT_EQ(up, c.then);
        EXPECT_EQ(down, c.then);
    }
}

TEST(CanvasItems, StandWhereTheirGroupsPutThem)
{
    CanvasWindow seen;
    OvCanvasGroup *outer = group_new(seen.root, 10, 20), *inner = group_new(outer, 5, -5);
    double x = 1, y = 2;
    // Both group offsets add up: 1 + 5 + 10 = 16 and 2 - 5 + 20 = 17. The next conversion, for the
    // inner group itself, applies only the outer offset and gives 11 and 22.
    ov_canvas_item_i2w(probe_new(inner, 0, 0), &x, &y);
    EXPECT_EQ(std::pair(x, y), std::pair(16.0, 17.0));
    x = 1, y = 2;
    ov_canvas_item_i2w(inner, &x, &y);
    EXPECT_EQ(std::pair(x, y), std::pair(11.0, 22.0)) << "a group's own offset is for its children";

    OvCanvasGroup *group = group_new(seen.root, 10, 0);
    probe_new(group, 0, 0);
    ov_canvas_item_hide(probe_new(group, 100, 0));
    seen.settle();
    // The hidden probe reaches 10 + 100 + 10 = 120 on the right, and the stored box includes it.
    EXPECT_EQ(box_of(group), "10,0,120,10") << "hidden children count";
    // The arguments are left, top, right and bottom, so y receives the right edge here: 10 + 10 =
    // 20.
    ov_canvas_item_get_bounds(group, &x, nullptr, &y, nullptr);
    EXPECT_EQ(std::pair(x, y), std::pair(10.0, 20.0)) << "hidden children don't count";
}

TEST(CanvasItems, AreUpdatedOnceForAllRequests)
{
    CanvasWindow seen;
    Probe *moved = probe_new(seen.root, 0, 0), *still = probe_new(seen.root, 50, 50);
    seen.settle();
    // Settling has already updated both probes, so the counters start again from zero.
    moved->updates = still->updates = 0;
    ov_canvas_item_move(moved, 5, 0);
    ov_canvas_item_move(moved, 5, 0);
    EXPECT_EQ(moved->updates, 0);
    // Drops the repaints noted so far, so that the last check sees only what the update itself
    // causes.
    seen.repaints();
    // Runs the pending update at once, without waiting for the main loop.
    ov_canvas_update_now(seen.canvas);
    EXPECT_EQ(moved->updates, 1);
    EXPECT_TRUE(moved->last_flags & OV_CANVAS_UPDATE_DEEP);
    EXPECT_EQ(still->updates, 0);
    // The area joins the old box, 0 to 10, and the new one, 10 to 20, with one pixel more at the
    // right and bottom.
    EXPECT_EQ(seen.repaints(), "0,0,21,11");
}

TEST(CanvasItems, AreUpdatedInANewGroupEvenWhenOneWasDueBefore)
{
    CanvasWindow seen;
    OvCanvasGroup *hidden = group_new(seen.root, 100, 100);
    ov_canvas_item_hide(hidden);
    Probe *item = probe_new(seen.root, 0, 0);
    seen.settle();
    // The item is already due for an update when it changes groups, so its new group must come to
    // know of it as well. Otherwise the box would stay at the old place, 0,0.
    ov_canvas_item_request_update(item);
    ov_canvas_item_reparent(item, hidden);
    seen.settle();
    EXPECT_EQ(box_of(item), "100,100,110,110");
    // A further move checks that later requests still get through, even though the new group is
    // hidden.
    ov_canvas_item_move(item, 1, 0);
    seen.settle();
    EXPECT_EQ(box_of(item), "101,100,111,110");
}

TEST(CanvasItems, RepaintTheirPlaceWhenTheyComeAndGo)
{
    CanvasWindow seen;
    Probe *item = probe_new(seen.root, 20, 20);
    // This second item gives the raise below a sibling to pass; alone, the first item would have
    // nowhere to go.
    probe_new(seen.root, 100, 100);
    seen.settle();
    // The box is 20,20,30,30, and the repainted area is one pixel larger at the right and bottom.
    const char *place = "20,20,31,31";
    seen.repaints();
    ov_canvas_item_hide(item);
    EXPECT_EQ(seen.repaints(), place);
    // Hiding an item that is hidden already changes nothing, so nothing is repainted.
    ov_canvas_item_hide(item);
    EXPECT_EQ(seen.repaints(), "");
    ov_canvas_item_show(item);
    EXPECT_EQ(seen.repaints(), place);
    ov_canvas_item_lower_to_bottom(item);
    EXPECT_EQ(seen.repaints(), "") << "it is there already";
    ov_canvas_item_raise(item, 1);
    EXPECT_EQ(seen.repaints(), place);
    ov_canvas_item_destroy(item);
    EXPECT_EQ(seen.repaints(), place);
}

TEST(CanvasItems, GoWithTheirGroupAndTheirCanvas)
{
    // These references are declared outside the window's scope, so the items' state can still be
    // read once the group and the canvas are gone.
    Ref<Probe> in_group, in_root;
    {
        CanvasWindow seen;
        OvCanvasGroup *group = group_new(seen.root, 0, 0);
        in_group = Ref<Probe>::share(probe_new(group, 0, 0, "A"));
        in_root = Ref<Probe>::share(probe_new(seen.root, 0, 0, "B"));
        ov_canvas_item_grab_focus(in_group.get());
        seen.motion(5, 5);
        ov_canvas_item_destroy(group);
        EXPECT_TRUE(in_group->item_state & OV_CANVAS_ITEM_DESTROYED);
        // The focused item went with its group, and the canvas must not keep pointing at it.
        EXPECT_FALSE(seen.canvas->focus_item);
    }
    EXPECT_TRUE(in_root->item_state & OV_CANVAS_ITEM_DESTROYED);
    ov_canvas_item_request_update(in_root.get()); // a late notice of something that the item showed
    // Empties the log of what the teardown left, so it does not run into a later test.
    happening();
}

TEST(CanvasEvents, TellWhatThePointerDoes)
{
    CanvasWindow seen;
    probe_new(seen.root, 0, 0, "A");
    probe_new(seen.root, 50, 0, "B");
    seen.settle();
    happening();
    const unsigned held = GDK_BUTTON1_MASK;
    seen.motion(5, 5);
    EXPECT_EQ(happening(), "A enter; A motion; ");
    seen.press(5, 5);
    // While the button is down, the pressed item keeps getting the motion even outside its box,
    // and B hears nothing although the pointer is over it.
    seen.motion(55, 5, held);
    EXPECT_EQ(happening(), "A press; A leave; A motion; ");
    seen.motion(6, 5, held);
    EXPECT_EQ(happening(), "A enter; A motion; ");
    seen.motion(55, 5, held);
    seen.release(55, 5);
    // A gets a second leave: the first came when the pointer left its box with the button held,
    // this one when the release lets the canvas move on to B.
    EXPECT_EQ(happening(), "A leave; A motion; A release; A leave; B enter; ");
}

TEST(CanvasEvents, GoUpTheGroupsUntilOneAnswers)
{
    CanvasWindow seen;
    OvCanvasGroup *group = group_new(seen.root, 10, 10);
    probe_new(group, 0, 0, "A");
    ov_canvas_set_pixels_per_unit(seen.canvas, 2);
    seen.settle();
    GdkPoint place = {};
    // Returning TRUE answers the event, so the handler on the root group must not run; it would
    // fail the test. The last event to arrive is the motion, whose position stays in place.
    g_signal_connect(group, "event", G_CALLBACK(+[](OvCanvasItem *, GdkEvent *event, GdkPoint *place) -> gboolean {
                         place->x = event->motion.x;
                         place->y = event->motion.y;
                         return TRUE;
                     }),
                     &place);
    g_signal_connect(seen.root, "event", G_CALLBACK(+[] { ADD_FAILURE(); }), nullptr);
    // At 2 pixels per unit, pixel 30,24 is world 15,12, which lies in the probe's world box from
    // 10 to 20.
    seen.motion(30, 24);
    EXPECT_EQ(std::pair(place.x, place.y), std::pair(15, 12)) << "in the world's units";
    happening();
}

TEST(CanvasEvents, AGrabTakesAllOfItsKindsAndNoOthers)
{
    PrivateDisplay display; // there is one pointer
    CanvasWindow seen;
    Probe *a = probe_new(seen.root, 0, 0, "A");
    probe_new(seen.root, 50, 0, "B");
    seen.settle();
    // Only releases are asked for. The motion below is over A but is not logged, while the release
    // reaches A without an enter before it.
    ASSERT_EQ(ov_canvas_item_grab(a, GDK_BUTTON_RELEASE_MASK, nullptr, GDK_CURRENT_TIME), GDK_GRAB_SUCCESS);
    EXPECT_EQ(ov_canvas_item_grab(a, GDK_BUTTON_RELEASE_MASK, nullptr, 0), GDK_GRAB_ALREADY_GRABBED);
    happening();
    seen.motion(5, 5, GDK_BUTTON1_MASK);
    seen.release(5, 5);
    EXPECT_EQ(happening(), "A release; ");
    // Destroying the item that holds the grab must end the grab; otherwise B would not hear the
    // next motion.
    ov_canvas_item_destroy(a);
    EXPECT_FALSE(seen.canvas->grab_item);
    seen.motion(55, 5);
    EXPECT_EQ(happening(), "B enter; B motion; ");
}

TEST(CanvasEvents, AGrabEndsWhenTheButtonWentUpElsewhere)
{
    PrivateDisplay display;
    CanvasWindow seen;
    Probe *a = probe_new(seen.root, 0, 0, "A");
    probe_new(seen.root, 50, 0, "B");
    seen.settle();
    seen.motion(5, 5);
    seen.press(5, 5);
    ov_canvas_item_grab(a, GdkEventMask(GDK_POINTER_MOTION_MASK | GDK_BUTTON_RELEASE_MASK), nullptr, GDK_CURRENT_TIME);
    g_signal_connect(a, "event", G_CALLBACK(+[](OvCanvasItem *item, const GdkEvent *event) -> gboolean {
                         // The release that ends the grab must carry the button's number, since
                         // the handler lets go only for button 1.
                         if (event->type == GDK_BUTTON_RELEASE && event->button.button == 1)
                             ov_canvas_item_ungrab(item, GDK_CURRENT_TIME);
                         return FALSE;
                     }),
                     nullptr);
    happening();
    // This motion says that no button is held, although the release was never seen. The canvas
    // therefore gives A a release first; its handler drops the grab, and then the same motion
    // passes to B as usual.
    seen.motion(55, 5); // a dialog came, and had the pointer until now
    EXPECT_FALSE(seen.canvas->grab_item);
    EXPECT_EQ(happening(), "A release; A leave; B enter; B motion; ");
}

TEST(CanvasEvents, KeysGoToTheFocusedItem)
{
    CanvasWindow seen;
    Probe *a = probe_new(seen.root, 0, 0, "A"), *b = probe_new(seen.root, 50, 0, "B");
    seen.settle();
    ov_canvas_item_grab_focus(a);
    happening();
    ov_canvas_item_grab_focus(b);
    EXPECT_EQ(happening(), "A blur; B focus; ");
    // The pointer now rests on A while B has the focus, so the key shows that focus decides and
    // not the pointer.
    seen.motion(5, 5);
    happening();
    Owned<GdkEvent, gdk_event_free> key(gdk_event_new(GDK_KEY_PRESS));
    // Freeing the event also drops a reference to its window, so the event needs one of its own.
    key->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(seen.window)));
    gtk_widget_event(GTK_WIDGET(seen.canvas), key.get());
    EXPECT_EQ(happening(), "B key; ");
}

TEST(Canvas, FindsTheTopmostItemWithinTheTolerance)
{
    CanvasWindow seen;
    // The two overlap from x 5 to 10, where the later one lies on top. Point 7 is in both, point 2
    // only in the lower one.
    Probe *below = probe_new(seen.root, 0, 0), *above = probe_new(seen.root, 5, 0);
    seen.settle();
    EXPECT_EQ(ov_canvas_get_item_at(seen.canvas, 7, 5), above);
    EXPECT_EQ(ov_canvas_get_item_at(seen.canvas, 2, 5), below);
    EXPECT_EQ(ov_canvas_get_item_at(seen.canvas, 18, 5), nullptr);
    seen.canvas->pick_tolerance = 3;
    // Point 18 is 3 units past the right edge at 15, just within the tolerance; point 19 is 4
    // units away and misses.
    EXPECT_EQ(ov_canvas_get_item_at(seen.canvas, 18, 5), above);
    EXPECT_EQ(ov_canvas_get_item_at(seen.canvas, 19, 5), nullptr);
}

static std::string view(OvCanvas *canvas)
{
    int cx, cy;
    guint width, height;
    ov_canvas_get_scroll_offsets(canvas, &cx, &cy);
    gtk_layout_get_size(canvas, &width, &height);
    return std::to_string(cx) + "," + std::to_string(cy) + " of " + std::to_string(width) + "x" +
           std::to_string(height) + " from " + std::to_string(canvas->centre_dx) + "," +
           std::to_string(canvas->centre_dy);
}

TEST(Canvas, KeepsItsPlaceWhenZoomOrRegionChange)
{
    CanvasWindow seen(200, 200);
    ov_canvas_scroll_to(seen.canvas, 400, 2000);
    // The region is 1000 high and the window 200, so scrolling down stops at 1000 - 200 = 800.
    EXPECT_EQ(view(seen.canvas), "400,800 of 1000x1000 from 0,0");
    ov_canvas_set_pixels_per_unit(seen.canvas, 2);
    // The middle was at 400 + 100 and 800 + 100. Doubled, that is 1000 and 1800, and taking off
    // half the window again gives 900 and 1700.
    EXPECT_EQ(view(seen.canvas), "900,1700 of 2000x2000 from 0,0") << "the middle stays in the middle";
    ov_canvas_set_pixels_per_unit(seen.canvas, 1);
    ov_canvas_scroll_to(seen.canvas, 300, -5);
    ov_canvas_set_scroll_region(seen.canvas, 100, 0, 1100, 1000);
    // World x 300 was at the left edge. The region now starts at 100, so the same place has the
    // offset 300 - 100 = 200.
    EXPECT_EQ(view(seen.canvas), "200,0 of 1000x1000 from 0,0") << "the corner stays in the corner";
    EXPECT_EQ(gtk_adjustment_get_page_increment(gtk_scrollable_get_hadjustment(GTK_SCROLLABLE(seen.canvas))), 100);
}

TEST(Canvas, CentresASmallRegionWhenAsked)
{
    CanvasWindow seen(300, 200);
    ov_canvas_set_scroll_region(seen.canvas, 0, 0, 100, 100);
    EXPECT_EQ(view(seen.canvas), "0,0 of 100x100 from 0,0");
    ov_canvas_set_center_scroll_region(seen.canvas, true);
    // The layout grows to the window's size, and the spare room is split evenly: (300 - 100) / 2 =
    // 100 and (200 - 100) / 2 = 50.
    EXPECT_EQ(view(seen.canvas), "0,0 of 300x200 from 100,50");
    int cx, cy;
    ov_canvas_w2c(seen.canvas, 2.5, -2.5, &cx, &cy);
    // 2.5 + 100 = 102.5 becomes 103 and -2.5 + 50 = 47.5 becomes 48. Rounding halves away from
    // zero before adding the offset would give 47 for the second.
    EXPECT_EQ(std::pair(cx, cy), std::pair(103, 48)) << "halves go up";
    ov_canvas_set_center_scroll_region(seen.canvas, false);
    EXPECT_EQ(view(seen.canvas), "0,0 of 100x100 from 0,0");
}

TEST(Canvas, PaintsWhatAnUpdateChangesInTheSameFrame)
{
    PrivateDisplay display; // where no other window comes and goes
    CanvasWindow seen;
    Probe *item = probe_new(seen.root, 0, 0);
    seen.settle();
    std::string painted;
    const auto note = [](GtkWidget *, cairo_t *cr, std::string *painted) -> gboolean {
        GdkRectangle area;
        gdk_cairo_get_clip_rectangle(cr, &area);
        *painted += std::to_string(area.width) + "x" + std::to_string(area.height) + " ";
        // FALSE lets the canvas go on with its own drawing.
        return FALSE;
    };
    g_signal_connect(seen.canvas, "draw", G_CALLBACK(+note), &painted);
    ov_canvas_item_move(item, 50, 0);
    ov_canvas_request_redraw(seen.canvas, 0, 90, 10, 100); // the frame that this asks for comes before the idle pass
    run_until([&] { return !painted.empty(); });
    // Leaves time for a second frame, which would add another entry to the text and so fail the
    // check.
    run_until_quiet();
    // The clip's bounds span the moved item's old and new places, 0 to 61 across, and the
    // requested strip down to 100. Had the update come after the frame, the strip would have been
    // painted alone first.
    EXPECT_EQ(painted, "61x100 ");
}

TEST(Canvas, ResolvesColours)
{
    CanvasWindow seen;
    GdkColor colour = {1, 2, 3, 4};
    EXPECT_FALSE(ov_canvas_get_color(seen.canvas, "nosuch", &colour));
    // An unknown name leaves the caller's colour as it was.
    EXPECT_EQ(colour.red, 2);
    EXPECT_TRUE(ov_canvas_get_color(seen.canvas, "#80ff00", &colour));
    EXPECT_EQ(colour.pixel, 0x80FF00u);
    // The pixel packs the three bytes as red, green, blue. Each channel has 16 bits, and the byte
    // 0x80 is repeated to fill them.
    EXPECT_EQ(colour.red, 0x8080);
}
