// A picture on a sheet. It keeps the file's bytes as they were inserted, in whatever format, and shows what can be decoded.

#pragma once

#include "core/sheet/sheet_object.h"

#include <gdk-pixbuf/gdk-pixbuf.h>

#include <optional>
#include <string>

G_BEGIN_DECLS

// Properties, to be read: "image-type", "image-data" and "pixbuf", the decoded picture without what was cropped.
GType sheet_object_image_get_type();
inline bool IS_SHEET_OBJECT_IMAGE(const void *object)
{
    return object_is_a(object, sheet_object_image_get_type());
}

// The caller owns it. An empty type, such as "png" is one, is found out from the bytes.
SheetObject *sheet_object_image_new(const char *type, GBytes *bytes);
// What is left out at each side, as fractions of the whole.
void sheet_object_image_set_crop(SheetObject *so, double left, double top, double right, double bottom);

G_END_DECLS

bool sheet_object_image_is_shown(SheetObject *so); // false: there is nothing in its bytes that can be
// Why a picture is too large for that, in a whole sentence that begins with `subject`. Only its size is read.
std::optional<std::string> sheet_object_image_refusal(SheetObject *so, const char *subject);
