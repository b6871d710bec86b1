#include "widgets/pictures.h"

#include "core/base/own.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// A picture in which something can be seen: not one colour all over.
static bool shows_something(const GdkPixbuf *picture)
{
    const guint8 *pixels = gdk_pixbuf_read_pixels(picture);
    const size_t size = gdk_pixbuf_get_byte_length(picture);
    const size_t channels = size_t(gdk_pixbuf_get_n_channels(picture));
    return !std::equal(pixels + channels, pixels + size, pixels);
}

TEST(Pictures, AreDrawnByName)
{
    core_start();
    for (const char *name : {"cursor_cross", "gp_bricks", "gp_625grey", "line_pattern_slant", "line_pattern_double",
                             "inside_border", "quadrel_splash"}) {
        const GdkPixbuf *picture = qdl_app_get_pixbuf(name);
        ASSERT_TRUE(picture) << name;
        EXPECT_TRUE(shows_something(picture)) << name;
        EXPECT_EQ(qdl_app_get_pixbuf(name), picture);
    }
    EXPECT_EQ(qdl_app_get_pixbuf("no_such_picture"), nullptr);
    pictures_shutdown();
}

TEST(Pictures, StockIconsHaveTheirSizes)
{
    ASSERT_TRUE(gtk_init_check(nullptr, nullptr));
    stock_icons_init();
    for (const char *id : {"Quadrel_ColumnAdd", "Quadrel_CommentEdit", "Quadrel_BorderTop_n_ThickBottom"}) {
        GtkIconSet *icon = gtk_icon_factory_lookup_default(id);
        ASSERT_TRUE(icon) << id;
        GtkStyleContext *style = gtk_style_context_new();
        const Ref picture(gtk_icon_set_render_icon_pixbuf(icon, style, GTK_ICON_SIZE_MENU));
        EXPECT_EQ(gdk_pixbuf_get_width(picture.get()), 16) << id;
        EXPECT_TRUE(shows_something(picture.get())) << id;
        g_object_unref(style);
    }
}
