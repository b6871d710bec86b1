#include "canvas/path.h"

#include "canvas/canvas.h"
#include "canvas/geometry.h"

void canvas_path(cairo_t *cr, const OvCanvasItem *item, std::span<const double> coords, double shift)
{
    double dx = 0, dy = 0;
    ov_canvas_item_i2w(item, &dx, &dy);
    cairo_new_path(cr);
    int last_x = 0, last_y = 0;
    for (size_t i = 0; i < coords.size(); i += 2) {
        int x, y;
        ov_canvas_w2c(item->canvas, coords[i] + dx, coords[i + 1] + dy, &x, &y);
        if (i == 0)
            cairo_move_to(cr, x + shift, y + shift);
        else if (x != last_x || y != last_y)
            cairo_line_to(cr, x + shift, y + shift);
        last_x = x;
        last_y = y;
    }
}

void coords_widen(std::span<const double> coords, double *x1, double *y1, double *x2, double *y2)
{
    for (size_t i = 0; i < coords.size(); i += 2) {
        *x1 = std::min(*x1, coords[i]);
        *x2 = std::max(*x2, coords[i]);
        *y1 = std::min(*y1, coords[i + 1]);
        *y2 = std::max(*y2, coords[i + 1]);
    }
}

void coords_translate(std::span<double> coords, double dx, double dy)
{
    for (size_t i = 0; i < coords.size(); i += 2) {
        coords[i] += dx;
        coords[i + 1] += dy;
    }
}

void canvas_path_update_bbox(OvCanvasItem *item, double i2w_dx, double i2w_dy)
{
    double x1, y1, x2, y2;
    ov_canvas_item_get_bounds(item, &x1, &y1, &x2, &y2);
    x1 += i2w_dx;
    x2 += i2w_dx;
    y1 += i2w_dy;
    y2 += i2w_dy;
    ov_canvas_w2c_rect_d(item->canvas, &x1, &y1, &x2, &y2);
    ov_canvas_update_bbox(item, pixel_cut(x1 - 1), pixel_cut(y1 - 1), pixel_cut(x2 + 1), pixel_cut(y2 + 1));
}
