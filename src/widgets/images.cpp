/*
 * Finds pictures by name, loads them, and makes pictures and pointers to measure. The loaders
 * share one rule for paths, so each takes a bare name or an absolute path. Tiling works out the
 * cuts along each side separately and copies every combination of them.
 */
#include "widgets/images.h"

#include "base/places.h"
#include "widgets/pictures.h"

#include <algorithm>
#include <vector>

std::string quadrel_icondir(const char *name)
{
    return *name == '/' ? name : qdl_sys_data_dir("icons") + "/" + name;
}

GtkWidget *quadrel_load_image(const char *name)
{
    const std::string path = quadrel_icondir(name);
    // GTK would show a broken-image icon for a missing file instead of returning null.
    if (!g_file_test(path.c_str(), G_FILE_TEST_EXISTS))
        return nullptr;
    GtkWidget *image = gtk_image_new_from_file(path.c_str());
    gtk_widget_show(image);
    return image;
}

Ref<GdkPixbuf> quadrel_load_pixbuf(const char *name, int scale)
{
    const std::string path = quadrel_icondir(name);
    int width, height;
    // When the size can't be read, loading is still tried, and gives null if that fails too.
    if (scale == 1 || !gdk_pixbuf_get_file_info(path.c_str(), &width, &height))
        return Ref(gdk_pixbuf_new_from_file(path.c_str(), nullptr));
    return Ref(gdk_pixbuf_new_from_file_at_size(path.c_str(), width * scale, height * scale, nullptr));
}

// ---- Made to fit

namespace
{
// Where the copies lie along one side: `from` in the tile, `to` in the result.
struct Strip {
    int from, to, length;
};
} // namespace

// What whole tiles leave over is split between both ends, the odd pixel going to the front. A tile
// of 10 on a length of 35 leaves 5: the tile's last 3 pixels, three whole tiles from 3, then its
// first 2 at 33. End strips may have length 0.
static std::vector<Strip> strips(int tile, int length)
{
    const int rest = length % tile, leading = (rest + 1) / 2;
    std::vector<Strip> strips = {{tile - leading, 0, leading}};
    int at = leading;
    for (; at + tile <= length; at += tile)
        strips.push_back({0, at, tile});
    strips.push_back({0, at, length - at});
    return strips;
}

Ref<GdkPixbuf> qdl_pixbuf_tile(const GdkPixbuf *tile, int width, int height)
{
    // The new pixels are not cleared, so the strips must cover the whole area.
    Ref result(gdk_pixbuf_new(gdk_pixbuf_get_colorspace(tile), gdk_pixbuf_get_has_alpha(tile),
                              gdk_pixbuf_get_bits_per_sample(tile), width, height));
    for (const Strip &y : strips(gdk_pixbuf_get_height(tile), height))
        for (const Strip &x : strips(gdk_pixbuf_get_width(tile), width))
            if (x.length > 0 && y.length > 0)
                gdk_pixbuf_copy_area(tile, x.from, y.from, x.length, y.length, result.get(), x.to, y.to);
    return result;
}

Ref<GdkPixbuf> qdl_pixbuf_intelligent_scale(GdkPixbuf *picture, int width, int height)
{
    const gint64 pw = gdk_pixbuf_get_width(picture), ph = gdk_pixbuf_get_height(picture);
    if (pw <= width && ph <= height)
        return Ref<GdkPixbuf>::share(picture);
    // The side that is too long by the larger factor decides: 400 x 200 into 100 x 100 compares
    // 40000 with 20000 and becomes 100 x 50. The 64-bit sides keep the products from overflowing.
    if (height * pw > width * ph)
        height = int(width * ph / pw);
    else
        width = int(height * pw / ph);
    return Ref(gdk_pixbuf_scale_simple(picture, std::max(width, 1), std::max(height, 1), GDK_INTERP_BILINEAR));
}

// ---- Pointers

void qdl_widget_set_cursor(GtkWidget *widget, GdkCursor *cursor)
{
    if (GdkWindow *window = gtk_widget_get_window(widget))
        gdk_window_set_cursor(window, cursor);
}

void qdl_widget_set_cursor_type(GtkWidget *widget, GdkCursorType type)
{
    const Ref cursor(gdk_cursor_new_for_display(gtk_widget_get_display(widget), type));
    qdl_widget_set_cursor(widget, cursor.get());
}

Ref<GdkCursor> qdl_fat_cross_cursor(GdkDisplay *display)
{
    // The pointer's hot spot is at 17, 17, which must lie inside the picture.
    return Ref(gdk_cursor_new_from_pixbuf(display, qdl_app_get_pixbuf("cursor_cross"), 17, 17));
}
