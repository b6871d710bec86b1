/*
 * Checks what a canvas and its items tell assistive technology through ATK. Each test builds a
 * canvas in a window, fetches the accessible of an item or of the canvas, and compares its
 * extents, states or place in the tree with what the canvas shows.
 */
#include "canvas/shape.h"
#include "support/canvas_window.h"

#include <gtest/gtest.h>

TEST(CanvasAccess, TellsWhereItemsAreOnTheScreen)
{
    CanvasWindow seen;
    OvCanvasItem *group = ov_canvas_item_new(seen.root, ov_canvas_group_get_type(), "x", 100.0, "y", 50.0, nullptr);
    OvCanvasItem *item = ov_canvas_item_new(static_cast<OvCanvasGroup *>(group), ov_canvas_rect_get_type(), "x1", 10.0,
                                            "y1", 10.0, "x2", 30.0, "y2", 20.0, nullptr);
    seen.settle();
    // This reference outlives the item, so the defunct state can still be read after the item is
    // destroyed.
    const auto held = Ref<AtkObject>::share(atk_gobject_accessible_for_object(G_OBJECT(item)));
    AtkObject *accessible = held.get();
    const auto extents = [&](AtkCoordType from) {
        int x, y, width, height;
        atk_component_get_extents(ATK_COMPONENT(accessible), &x, &y, &width, &height, from);
        return std::tuple(x, y, width, height);
    };
    const auto has = [&](AtkStateType state) {
        Ref states(atk_object_ref_state_set(accessible));
        return bool(atk_state_set_contains_state(states.get(), state));
    };
    int window_x, window_y;
    gdk_window_get_origin(gtk_widget_get_window(seen.window), &window_x, &window_y);
    // The group's offset adds to the rectangle's corner: 100 + 10 and 50 + 10, with a size of 30 -
    // 10 by 20 - 10.
    EXPECT_EQ(extents(ATK_XY_WINDOW), std::tuple(110, 60, 20, 10));
    EXPECT_EQ(extents(ATK_XY_SCREEN), std::tuple(window_x + 110, window_y + 60, 20, 10));
    EXPECT_TRUE(has(ATK_STATE_SHOWING));
    EXPECT_FALSE(has(ATK_STATE_FOCUSED));
    EXPECT_TRUE(atk_component_grab_focus(ATK_COMPONENT(accessible)));
    EXPECT_TRUE(has(ATK_STATE_FOCUSED));

    ov_canvas_scroll_to(seen.canvas, 0, 500);
    // Scrolled 500 down, the item at y 60 is out of view. Its position becomes G_MININT while its
    // size stays.
    EXPECT_EQ(extents(ATK_XY_SCREEN), std::tuple(G_MININT, G_MININT, 20, 10));
    EXPECT_FALSE(has(ATK_STATE_SHOWING));
    ov_canvas_item_destroy(item);
    EXPECT_TRUE(has(ATK_STATE_DEFUNCT));
}

TEST(CanvasAccess, ShowsTheRootGroupAsTheOnlyChild)
{
    CanvasWindow seen;
    AtkObject *accessible = gtk_widget_get_accessible(GTK_WIDGET(seen.canvas));
    EXPECT_EQ(atk_object_get_role(accessible), ATK_ROLE_LAYERED_PANE);
    EXPECT_EQ(atk_object_get_n_accessible_children(accessible), 1);
    Ref root(atk_object_ref_accessible_child(accessible, 0));
    EXPECT_EQ(root.get(), atk_gobject_accessible_for_object(G_OBJECT(seen.root)));
    EXPECT_EQ(atk_object_get_role(root.get()), ATK_ROLE_PANEL);
    EXPECT_EQ(atk_object_get_parent(root.get()), accessible);
    // An index past the last child gives null.
    EXPECT_EQ(atk_object_ref_accessible_child(accessible, 1), nullptr);
}
