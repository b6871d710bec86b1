/*
 * Lets a test read what was drawn: script_of runs the drawing on a cairo script surface that
 * writes ASCII into a string, and texts picks the shown texts and their places out of such a
 * string.
 */
#include "support/paper.h"

#include "base/own.h"
#include "base/text.h"

#include <cairo-script.h>
#include <gtest/gtest.h>

#include <cmath>
#include <sstream>

std::string script_of(const std::function<void(cairo_t *)> &draw)
{
    std::string script;
    const Owned<cairo_device_t, cairo_device_destroy> device(cairo_script_create_for_stream(
        [](void *text, const unsigned char *data, unsigned length) {
            static_cast<std::string *>(text)->append(reinterpret_cast<const char *>(data), length);
            return CAIRO_STATUS_SUCCESS;
        },
        &script));
    cairo_script_set_mode(device.get(), CAIRO_SCRIPT_MODE_ASCII);
    const Owned<cairo_surface_t, cairo_surface_destroy> surface(
        cairo_script_surface_create(device.get(), CAIRO_CONTENT_COLOR_ALPHA, 7000, 842));
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(surface.get()));
    draw(cr.get());
    EXPECT_EQ(cairo_status(cr.get()), CAIRO_STATUS_SUCCESS);
    // What cairo still holds back has to reach the string before it is returned; the owners let go
    // only after that.
    cairo_surface_finish(surface.get());
    cairo_device_finish(device.get());
    return script;
}

std::string texts(const std::string &script)
{
    std::string result;
    std::istringstream lines(script);
    for (std::string line; std::getline(lines, line);) {
        // The last match counts, since a text may itself contain ") [". In "(one) [24.6 131.2" it
        // is at 4, so the text is the 3 characters after the bracket, and floor gives "one@24,131"
        // where rounding would give 25.
        const size_t end = line.rfind(") [");
        double x, y;
        if (line.starts_with('(') && end != line.npos && sscanf(line.c_str() + end, ") [%lf %lf", &x, &y) == 2)
            result += text_printf("%s%s@%.0f,%.0f", result.empty() ? "" : " ", line.substr(1, end - 1).c_str(),
                                  std::floor(x), std::floor(y));
    }
    return result;
}
