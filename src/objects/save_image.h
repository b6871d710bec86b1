// "Save as image", which the menus of charts and pictures offer: it asks for a file and a format, has the object write itself
// there, and says what went wrong. A file that was there before is replaced only by a whole one.

#pragma once

#include "core/sheet/sheet_object.h"

#include <gdk-pixbuf/gdk-pixbuf.h>
#include <gsf/gsf.h>

#include <functional>
#include <optional>
#include <string>
#include <vector>

// A way to write pictures: "png", its description, and the extension of its files, which is empty when it has none.
struct ImageFormat {
    std::string name, description, extension;
    bool has_pixbuf_saver; // any picture can be written in it
};

// Those that people know: "png", "jpeg", "svg", "emf" and "wmf", in this order.
const std::vector<ImageFormat> &image_formats();
const ImageFormat *image_format_find(const char *name); // null when it is none of them

// Puts the row into an object's menu, after the first one.
void image_save_add_row(std::vector<SheetObjectAction> &actions, void (*func)(SheetObject *so, SheetControl *sc));

// Writes in the chosen format; false when it failed, for a reason that `err` may say. The output is closed afterwards.
using ImageWriter = std::function<bool(const ImageFormat &format, GsfOutput *output, GError **err)>;
void image_save(SheetControl *sc, const std::vector<ImageFormat> &formats, const ImageWriter &write);

// For writers, with a format that has a saver.
bool image_save_pixbuf(GdkPixbuf *picture, const ImageFormat &format, GsfOutput *output, GError **err);

// Asks for the URI and the format, an index; none when the person thought better of it. The windows' floor fills it in.
extern std::optional<std::string> (*image_save_ask)(SheetControl *sc, const std::vector<ImageFormat> &formats,
                                                    int *format);
