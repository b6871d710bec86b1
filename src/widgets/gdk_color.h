// The colours of documents as those of GDK, which know no transparency.

#pragma once

#include "office/color.h"

#include <gdk/gdk.h>

GdkColor ov_color_to_gdk(OvColor color);
OvColor ov_color_from_gdk(const GdkColor &color); // opaque
