/*
 * Tests the text, picture and widget items of the canvas inside a real window. A test makes an
 * item under the window's root, changes properties or the zoom, and then compares its box, painted
 * colours, picking or GTK state with numbers worked out by hand. Positions on the canvas and
 * colours are read after settle(), because they follow from an update that a property change only
 * asks for. Zoomed expectations come from canvas units times pixels per unit, except where a
 * property keeps a size in pixels.
 */
#include "canvas/pixbuf.h"
#include "canvas/text.h"
#include "canvas/widget.h"
#include "support/canvas_window.h"

#include <gtest/gtest.h>

TEST(CanvasText, StandsAroundItsPoint)
{
    CanvasWindow seen;
    auto *text = static_cast<OvCanvasText *>(
        ov_canvas_item_new(seen.root, ov_canvas_text_get_type(), "text", "Total", "x", 100.0, "y", 100.0, nullptr));
    int width, height;
    // The comma operator runs settle() before text->layout is read, so the size comes from the
    // layout that the canvas has finished.
    pango_layout_get_pixel_size((seen.settle(), text->layout.get()), &width, &height);
    // x and y are the top left corner expected when the point 100, 100 is at the anchor. The
    // halves are whole numbers: a text 31 wide and centred begins at 100 - 15 = 85.
    struct {
        GtkAnchorType anchor;
        int x, y;
    } const cases[] = {
        {GTK_ANCHOR_CENTER, 100 - width / 2, 100 - height / 2},
        {GTK_ANCHOR_SOUTH_EAST, 100 - width, 100 - height},
        {GTK_ANCHOR_SOUTH, 100 - width / 2, 100 - height},
        {GTK_ANCHOR_NORTH_WEST, 100, 100},
    };
    for (const auto &c : cases) {
        ov_canvas_item_set(text, "anchor", c.anchor, nullptr);
        seen.settle();
        EXPECT_EQ(std::pair(text->cx, text->cy), std::pair(c.x, c.y)) << c.anchor;
    }
    ov_canvas_set_pixels_per_unit(seen.canvas, 2);
    seen.settle();
    // The loop ended with the north-west anchor, so the corner is the point itself, 100 * 2 = 200,
    // whatever the size of the text.
    EXPECT_EQ(std::pair(text->cx, text->cy), std::pair(200, 200));
    int zoomed_width;
    pango_layout_get_pixel_size(text->layout.get(), &zoomed_width, nullptr);
    EXPECT_EQ(zoomed_width, width) << "the zoom leaves its size alone";
}

TEST(CanvasText, PaintsNothingOutsideItsClip)
{
    CanvasWindow seen;
    // Full block characters leave no gaps between strokes, so a pixel inside the clip is red
    // wherever the text reaches it.
    auto *text = ov_canvas_item_new(seen.root, ov_canvas_text_get_type(), "text", "\u2588\u2588\u2588\u2588", "anchor",
                                    GTK_ANCHOR_NORTH_WEST, "fill_color", "red", "clip", TRUE, "clip_width", 5.0,
                                    "clip_height", 5.0, "font", "DejaVu Sans 30", nullptr);
    ov_canvas_set_pixels_per_unit(seen.canvas, 2);
    ov_canvas_scroll_to(seen.canvas, 0, 0);
    seen.settle();
    // The clip is given in canvas units: 5 * 2 pixels per unit gives a box of 10 by 10, although
    // the text is far larger.
    EXPECT_EQ(box_of(text), "0,0,10,10");
    ov_canvas_item_set(text, "y_offset", -10.0, nullptr);
    seen.settle();
    // The offset moves the text up but leaves the clip in place: 8, 8 is still inside it and red,
    // while 12, 8 is past its right edge at 10.
    EXPECT_EQ(seen.colour(8, 8), 0xFF0000u);
    EXPECT_NE(seen.colour(12, 8), 0xFF0000u);
}

TEST(CanvasText, TakesMarkupAndUnsetsWhatWasSet)
{
    CanvasWindow seen;
    auto *text = static_cast<OvCanvasText *>(
        ov_canvas_item_new(seen.root, ov_canvas_text_get_type(), "markup", "a <b>b</b> &amp; c", nullptr));
    // The tags are gone and the entity is decoded, so the item keeps the plain text that is shown.
    EXPECT_EQ(text->text, "a b & c");
    // The markup below has an unclosed tag and logs a warning. Capturing stderr lets the test look
    // for it.
    testing::internal::CaptureStderr();
    ov_canvas_item_set(text, "markup", "<b>open", nullptr);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("Failed to set cell text from markup"), std::string::npos);
    // Markup that fails to parse leaves no text, rather than the text from before.
    EXPECT_FALSE(text->text);

    // Asks for the width through the property and without settling, so the item has to have its
    // new width as soon as a property is set.
    const auto width = [&] {
        double width;
        g_object_get(text, "text_width", &width, nullptr);
        return width;
    };
    ov_canvas_item_set(text, "text", "WWWWWWWW", nullptr);
    const double plain = width();
    // A property is paired with the switch that says whether it counts. Setting the property turns
    // the switch on, and turning the switch off must bring back exactly the plain width.
    const char *const switches[][2] = {{"weight", "weight_set"}, {"size", "size_set"}};
    for (const auto &[name, set] : switches) {
        // The name is compared as a std::string, since comparing two char pointers would compare
        // addresses. The size is in Pango units, hence 40 * PANGO_SCALE, and 700 is a bold weight.
        ov_canvas_item_set(text, name, name == std::string("size") ? 40 * PANGO_SCALE : 700, nullptr);
        EXPECT_GT(width(), plain) << name;
        ov_canvas_item_set(text, set, FALSE, nullptr);
        EXPECT_EQ(width(), plain) << name;
    }
    ov_canvas_item_set(text, "scale", 2.0, nullptr);
    EXPECT_GT(width(), 1.5 * plain);
    // With the scale off again, the text breaks at its space into two lines of four letters. The
    // wider line is about half of the eight letters in plain, so 0.7 tells it from an unbroken
    // line.
    ov_canvas_item_set(text, "scale_set", FALSE, "wrap_width", plain / 2, "text", "WWWW WWWW", nullptr);
    EXPECT_LT(width(), 0.7 * plain);
}

// Opaque on the left, transparent on the right.
static Ref<GdkPixbuf> half_picture(int width, int height)
{
    Ref picture(gdk_pixbuf_new(GDK_COLORSPACE_RGB, TRUE, 8, width, height));
    // A new pixbuf has undefined pixels, so both halves must be filled. The colour is in RGBA
    // order: opaque green.
    gdk_pixbuf_fill(picture.get(), 0x00FF00FF);
    // The sub-pixbuf shares its pixels with the picture, so clearing it clears the right half of
    // the picture itself. Its width of width - width / 2 takes in the last column when the width
    // is odd.
    Ref right(gdk_pixbuf_new_subpixbuf(picture.get(), width / 2, 0, width - width / 2, height));
    gdk_pixbuf_fill(right.get(), 0);
    return picture;
}

TEST(CanvasPixbuf, ScalesWithTheZoomOrKeepsItsPixels)
{
    CanvasWindow seen;
    const Ref<GdkPixbuf> image = half_picture(32, 16);
    auto *picture = static_cast<OvCanvasPixbuf *>(ov_canvas_item_new(seen.root, ov_canvas_pixbuf_get_type(), "pixbuf",
                                                                     image.get(), "x", 10.3, "y", 20.0, nullptr));
    seen.settle();
    // The box is rounded outwards to whole pixels: 10.3 + 32 = 42.3, so it runs from 10 to 43.
    EXPECT_EQ(box_of(picture), "10,20,43,36");
    ov_canvas_item_set(picture, "x", 10.0, nullptr);
    ov_canvas_set_pixels_per_unit(seen.canvas, 2);
    ov_canvas_scroll_to(seen.canvas, 0, 0);
    seen.settle();
    // Place and size both double: 10 * 2 = 20 and 20 + 32 * 2 = 84 across, 20 * 2 = 40 and 40 + 16
    // * 2 = 72 down.
    EXPECT_EQ(box_of(picture), "20,40,84,72");
    EXPECT_EQ(seen.colour(50, 70), 0x00FF00u);
    // The opaque half ends at 20 + 32 = 52. Pixel 54 is in the transparent half and must look like
    // pixel 100, which is outside the picture.
    EXPECT_EQ(seen.colour(54, 70), seen.colour(100, 70));
    // The place still follows the zoom but the size doesn't, so the box ends at 20 + 32 = 52 and
    // 40 + 16 = 56.
    ov_canvas_item_set(picture, "width_in_pixels", TRUE, "height_in_pixels", TRUE, nullptr);
    seen.settle();
    EXPECT_EQ(box_of(picture), "20,40,52,56");
}

TEST(CanvasPixbuf, IsPickedWhereItCanBeSeen)
{
    CanvasWindow seen;
    const Ref<GdkPixbuf> image = half_picture(32, 16);
    OvCanvasItem *picture = ov_canvas_item_new(seen.root, ov_canvas_pixbuf_get_type(), "pixbuf", image.get(), nullptr);
    seen.settle();
    EXPECT_EQ(ov_canvas_get_item_at(seen.canvas, 5, 5), picture);
    // The picture turns transparent at 16, so a point at 25 is in its box and yet finds no item.
    EXPECT_EQ(ov_canvas_get_item_at(seen.canvas, 25, 5), nullptr);
    ov_canvas_item_set(picture, "point_ignores_alpha", TRUE, nullptr);
    EXPECT_EQ(ov_canvas_get_item_at(seen.canvas, 25, 5), picture);
}

TEST(CanvasPixbuf, ScalesOnlyWhatIsSeenOfAnEnormousPicture)
{
    CanvasWindow seen;
    ov_canvas_set_scroll_region(seen.canvas, 0, 0, 1e6, 1e6);
    const Ref<GdkPixbuf> image = half_picture(4000, 3000);
    auto *picture = static_cast<OvCanvasPixbuf *>(
        ov_canvas_item_new(seen.root, ov_canvas_pixbuf_get_type(), "pixbuf", image.get(), nullptr));
    ov_canvas_set_pixels_per_unit(seen.canvas, 50);
    // The picture's 2000 opaque columns end at 2000 * 50 = 100000 pixels, so that edge is 100
    // pixels into the view. The probes stand 50 and 60 pixels to either side of it, at least one
    // source pixel away from any blending.
    ov_canvas_scroll_to(seen.canvas, 99900, 60000); // where it becomes transparent
    seen.settle();
    EXPECT_EQ(seen.colour(99950, 60100), 0x00FF00u);
    EXPECT_NE(seen.colour(100060, 60100), 0x00FF00u);
    // The whole picture at this zoom would be 200000 by 150000 pixels, 3e10 in all. The part that
    // is kept scaled must stay near the size of the view.
    EXPECT_LT(double(picture->scaled_part.width) * picture->scaled_part.height, 1e6);
}

TEST(CanvasWidget, PlacesItsWidget)
{
    CanvasWindow seen(400, 400);
    GtkWidget *area = gtk_drawing_area_new();
    gtk_widget_show(area);
    auto *item = static_cast<OvCanvasWidget *>(ov_canvas_item_new(seen.root, ov_canvas_widget_get_type(), "widget",
                                                                  area, "x", 100.0, "y", 100.0, "width", 50.0, "height",
                                                                  20.0, "anchor", GTK_ANCHOR_CENTER, nullptr));
    ov_canvas_set_pixels_per_unit(seen.canvas, 2);
    ov_canvas_scroll_to(seen.canvas, 0, 0);
    seen.settle();
    GtkAllocation place;
    gtk_widget_get_allocation(area, &place);
    // The centre is at 100 * 2 = 200 both ways and the size is 100 by 40, so the corner is at 200
    // - 50 = 150 and 200 - 20 = 180.
    EXPECT_EQ(std::tuple(place.x, place.y, place.width, place.height), std::tuple(150, 180, 100, 40));
    EXPECT_TRUE(gtk_widget_get_mapped(area));
    ov_canvas_item_hide(item);
    EXPECT_FALSE(gtk_widget_get_mapped(area));
    // A critical message from GTK now ends the program, so mapping a widget at a wrong moment
    // can't pass unnoticed. The setting holds for the whole process.
    g_log_set_always_fatal(GLogLevelFlags(G_LOG_FATAL_MASK | G_LOG_LEVEL_CRITICAL));
    gtk_widget_hide(GTK_WIDGET(seen.canvas)); // as when another page is shown
    gtk_widget_show(GTK_WIDGET(seen.canvas));
    // Mapping the canvas again must not map the widget of an item that is hidden.
    EXPECT_FALSE(gtk_widget_get_mapped(area));
    ov_canvas_item_show(item);
    EXPECT_TRUE(gtk_widget_get_mapped(area));
    ov_canvas_item_set(item, "size_pixels", TRUE, nullptr);
    seen.settle();
    // The width of 50 now counts as pixels, so the zoom of 2 no longer makes it 100.
    EXPECT_EQ(gtk_widget_get_allocated_width(area), 50);
}

TEST(CanvasWidget, LivesAndDiesWithItsWidget)
{
    CanvasWindow seen;
    // The shared reference keeps the item's memory after it has been destroyed, so its state flags
    // can still be read.
    const auto add = [&](GtkWidget *widget) {
        return Ref<OvCanvasItem>::share(
            ov_canvas_item_new(seen.root, ov_canvas_widget_get_type(), "widget", widget, nullptr));
    };
    const auto destroyed = [](const Ref<OvCanvasItem> &item) {
        return bool(item->item_state & OV_CANVAS_ITEM_DESTROYED);
    };
    GtkWidget *first = gtk_drawing_area_new();
    const auto goes_first = add(first);
    gtk_widget_destroy(first);
    EXPECT_TRUE(destroyed(goes_first));

    // Sinking the floating references makes the test an owner, so both widgets outlive their
    // removal from the canvas and can be asked for their parent.
    auto replaced = Ref(GTK_WIDGET(g_object_ref_sink(gtk_drawing_area_new())));
    auto last = Ref(GTK_WIDGET(g_object_ref_sink(gtk_drawing_area_new())));
    const auto stays = add(replaced.get());
    ov_canvas_item_set(stays.get(), "widget", last.get(), nullptr);
    EXPECT_EQ(gtk_widget_get_parent(replaced.get()), nullptr);
    // Taking the old widget out must not be mistaken for its death, which destroys the item as it
    // did above.
    EXPECT_FALSE(destroyed(stays));
    ov_canvas_item_destroy(stays.get());
    EXPECT_EQ(gtk_widget_get_parent(last.get()), nullptr);
}

TEST(CanvasWidget, MayTakeItsGroupAlongWhenItGoes)
{
    CanvasWindow seen;
    OvCanvasItem *group = ov_canvas_item_new(seen.root, ov_canvas_group_get_type(), "x", 0.0, nullptr);
    GtkWidget *area = gtk_drawing_area_new();
    gtk_widget_show(area);
    OvCanvasItem *item =
        ov_canvas_item_new(static_cast<OvCanvasGroup *>(group), ov_canvas_widget_get_type(), "widget", area, nullptr);
    // The widget must be mapped by now, or destroying the item would emit no "unmap" and the
    // handler below would not run.
    seen.settle();
    // Swapped, so the handler gets the group as its first argument. Destroying the item unmaps the
    // widget, and that destroys the group around the item while the item is still being taken
    // down.
    g_signal_connect_swapped(area, "unmap", G_CALLBACK(ov_canvas_item_destroy), group);
    ov_canvas_item_destroy(item);
    EXPECT_EQ(seen.root->first_child, nullptr);
}
