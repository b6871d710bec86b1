/*
 * Sets linear gradients as cairo's source and draws a sample of each direction. A direction's
 * number is taken apart: divided by four it gives the axis, and the remainder tells whether the
 * colours are swapped and whether the gradient is mirrored. The table of names, the enum and this
 * arithmetic therefore have to keep the same order.
 */
#include "office/gradient.h"

#include <cstring>

static const char *const names[OV_GRADIENT_MAX] = {
    "n-s",   "s-n",   "n-s-mirrored",   "s-n-mirrored",   "w-e",   "e-w",   "w-e-mirrored",   "e-w-mirrored",
    "nw-se", "se-nw", "nw-se-mirrored", "se-nw-mirrored", "ne-sw", "sw-ne", "sw-ne-mirrored", "ne-sw-mirrored",
};

// A number outside the enum gives "pattern", which isn't in the table and so reads back as the
// first direction.
const char *ov_gradient_dir_as_str(OvGradientDirection direction)
{
    return 0 <= direction && direction < OV_GRADIENT_MAX ? names[direction] : "pattern";
}

OvGradientDirection ov_gradient_dir_from_str(const char *name)
{
    g_return_val_if_fail(name != nullptr, OV_GRADIENT_N_TO_S);
    for (int direction = 0; direction < OV_GRADIENT_MAX; ++direction)
        if (strcmp(names[direction], name) == 0)
            return OvGradientDirection(direction);
    return OV_GRADIENT_N_TO_S;
}

void ov_gradient_set_source(OvGradientDirection direction, OvColor start, OvColor end, double x0, double y0, double x1,
                            double y1, cairo_t *cr)
{
    g_return_if_fail(0 <= direction && direction < OV_GRADIENT_MAX);
    // For example, direction 5, "e-w", is group 1 and variant 1: horizontal, with the colours
    // swapped.
    const int group = direction / 4, variant = direction % 4;
    const bool mirrored = variant >= 2;

    // The colour at (x, y) follows a * (x - from) + b * (y - y0), which goes from 0 to 1 across the box. Each term of a
    // diagonal gives half of it. A box without extent counts as one unit wide.
    const double dx = x1 - x0 == 0 ? 1 : x1 - x0, dy = y1 - y0 == 0 ? 1 : y1 - y0;
    double a = 0, b = 0, from = x0;
    switch (group) {
    case 0:
        b = 1 / dy;
        break;
    case 1:
        a = 1 / dx;
        break;
    case 2:
        a = 0.5 / dx;
        b = 0.5 / dy;
        break;
    // This diagonal starts at the right edge, so x counts backwards from x1.
    default:
        a = -0.5 / dx;
        b = 0.5 / dy;
        from = x1;
    }
    // Twice the slope reaches the end colour halfway across; the reflection below then leads back
    // to the start colour.
    if (mirrored) {
        a *= 2;
        b *= 2;
    }
    // The line runs along (a, b) to the point where the formula gives 1. In a box of 40 by 20, a =
    // 0.0125 and b = 0.025, so the offset is (16, 32), and the far corner gets 0.5 + 0.5 = 1.
    const double length = a * a + b * b;
    const Owned<cairo_pattern_t, cairo_pattern_destroy> gradient(
        cairo_pattern_create_linear(from, y0, from + a / length, y0 + b / length));

    if (variant % 2)
        std::swap(start, end);
    const auto stop = [&](double offset, OvColor color) {
        cairo_pattern_add_color_stop_rgba(gradient.get(), offset, ov_color_red(color) / 255.0,
                                          ov_color_green(color) / 255.0, ov_color_blue(color) / 255.0,
                                          ov_color_alpha(color) / 255.0);
    };
    stop(0, start);
    stop(1, end);
    cairo_pattern_set_extend(gradient.get(), mirrored ? CAIRO_EXTEND_REFLECT : CAIRO_EXTEND_PAD);
    // Cairo takes its own reference, so ours may go at the end of the function.
    cairo_set_source(cr, gradient.get());
}

OvSwatchList ov_gradient_swatches(OvColor start, OvColor end, int scale)
{
    OvSwatchList list{4, {}};
    for (int direction = 0; direction < OV_GRADIENT_MAX; ++direction) {
        Ref picture(ov_picture_new(
            20, 20,
            [&](cairo_t *cr) {
                ov_gradient_set_source(OvGradientDirection(direction), start, end, 0, 0, 20, 20, cr);
                cairo_paint(cr);
            },
            scale));
        list.swatches.push_back({std::move(picture), direction, std::nullopt});
    }
    return list;
}
