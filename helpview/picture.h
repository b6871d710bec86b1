// A picture of a page. Only its size is read until it is drawn, and then no more pixels than are shown.

#pragma once

#include "base/own.h"

#include <gdk-pixbuf/gdk-pixbuf.h>

#include <string>

struct Picture {
    explicit Picture(const std::string &file);

    // With at least so many pixels, as far as the file has them; null when it can't be read.
    GdkPixbuf *decoded(double needed_width, double needed_height);

    int width = 0, height = 0; // 0 when it can't be shown

private:
    std::string file;
    Ref<GdkPixbuf> pixels;
    int shrink = 0; // how much smaller `pixels` are; 0 before they were decoded
};
