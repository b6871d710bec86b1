/*
 * Checks that pictures and stock icons can be found by name and are not blank. Both tests pass
 * what they load to shows_something, which looks at the bytes alone. The picture test starts the
 * core and ends by shutting the pictures down, while the icon test needs GTK running and sets the
 * data folder before stock_icons_init.
 */
#include "widgets/pictures.h"

#include "base/own.h"
#include "base/places.h"
#include "support/folders.h"
#include "support/test_book.h"
#include "widgets/stock_image.h"

#include <gtest/gtest.h>

// A picture in which something can be seen: not one colour all over.
static bool shows_something(const GdkPixbuf *picture)
{
    const guint8 *pixels = gdk_pixbuf_read_pixels(picture);
    const size_t size = gdk_pixbuf_get_byte_length(picture);
    const size_t channels = size_t(gdk_pixbuf_get_n_channels(picture));
    // Compares the data with itself moved on by one pixel. With 3 channels byte 3 is held against
    // byte 0, byte 4 against byte 1 and so on, so one difference is enough.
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
        // Asking again must give the same object, not a second drawing.
        EXPECT_EQ(qdl_app_get_pixbuf(name), picture);
    }
    EXPECT_EQ(qdl_app_get_pixbuf("no_such_picture"), nullptr);
    pictures_shutdown();
}

TEST(Icons, AreThereForEveryStockId)
{
    ASSERT_TRUE(gtk_init_check(nullptr, nullptr));
    quadrel_data_dir = source_path("data");
    stock_icons_init();
    for (const char *id : {"gtk-undo", "Quadrel_ColumnAdd", "Quadrel_BorderTop_n_ThickBottom", "Quadrel_Visible"}) {
        const char *name = stock_icon_name(id);
        ASSERT_TRUE(name) << id;
        const Ref icon(gtk_icon_theme_lookup_icon(gtk_icon_theme_get_default(), name, 16, GTK_ICON_LOOKUP_FORCE_SIZE));
        ASSERT_TRUE(icon) << name;
        // GTK recolours symbolic icons to suit the theme, which it does not do for ordinary ones.
        EXPECT_TRUE(gtk_icon_info_is_symbolic(icon.get())) << name;
        const Ref picture(gtk_icon_info_load_icon(icon.get(), nullptr));
        EXPECT_TRUE(shows_something(picture.get())) << name;
    }
    EXPECT_EQ(stock_icon_name("Quadrel_NoSuchThing"), nullptr);
}
