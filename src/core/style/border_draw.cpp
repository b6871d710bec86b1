/*
 * Draws the lines around a row of cells and the diagonals of single cells. For each line the code
 * looks at those that meet it at both corners and shifts its ends, so that real borders join and
 * grid lines stay clear of them. A pen collects the segments of one border into one path and
 * strokes it when the border changes or the pen is destroyed. The caller's cairo state is saved
 * and restored around this.
 */
#include "core/style/border_draw.h"

#include <algorithm>

namespace
{

// Draws lines along whole units: a line from 2 to 5 covers four pixels. Lines of one border that follow each other go
// out together.
class BorderPen {
public:
    // The caller's antialiasing is noted here, because take() changes the setting later.
    BorderPen(cairo_t *cr, const RGB16 *ink) : cr(cr), ink(ink), antialias(cairo_get_antialias(cr))
    {
        cairo_save(cr);
        cairo_new_path(cr);
        cairo_set_line_cap(cr, CAIRO_LINE_CAP_BUTT);
    }
    ~BorderPen()
    {
        // The last lines are still waiting in the path; they must be stroked before the restore
        // brings back the caller's colour and width.
        cairo_stroke(cr);
        cairo_restore(cr);
    }
    BorderPen(const BorderPen &) = delete;

    void horizontal(const StyleBorder *border, double x1, double x2, double y)
    {
        // take() must come before the new segment is added, since it may stroke the path collected
        // so far.
        const double middle = take(border, CAIRO_ANTIALIAS_NONE) + y;
        cairo_move_to(cr, x1, middle);
        // With butt caps the line ends exactly at its end point, so one more unit is needed to
        // cover the last pixel.
        cairo_line_to(cr, x2 + 1, middle);
    }
    void vertical(const StyleBorder *border, double x, double y1, double y2)
    {
        const double middle = take(border, CAIRO_ANTIALIAS_NONE) + x;
        cairo_move_to(cr, middle, y1);
        cairo_line_to(cr, middle, y2 + 1);
    }
    void diagonal(const StyleBorder *border, double x1, double y1, double x2, double y2)
    {
        take(border, CAIRO_ANTIALIAS_DEFAULT);
        // Half a unit leads through the middle of the corner pixels. The place that take() returns
        // is for straight lines only.
        cairo_move_to(cr, x1 + 0.5, y1 + 0.5);
        cairo_line_to(cr, x2 + 0.5, y2 + 0.5);
    }

private:
    // The place of the border's middle: a wide line begins before its pixel.
    double take(const StyleBorder *border, cairo_antialias_t usual)
    {
        const int width = std::max(border->width, 1);
        // Comparing pointers is enough, as equal borders share a record. The old path is stroked
        // first, while its colour, width and dashes are still set.
        if (border != taken) {
            cairo_stroke(cr);
            taken = border;
            rgb16_set_source(ink ? *ink : border->color->color, cr);
            style_border_set_gc_dash(cr, border->line_type);
            cairo_set_antialias(cr, antialias == CAIRO_ANTIALIAS_DEFAULT ? usual : antialias);
        }
        // Width 1 gives 0.5, the middle of the pixel. Width 2 with a margin of 1 gives 0, so it
        // covers the pixel before as well; width 3 gives 0.5 again and covers one on each side.
        // For a double line the callers have already moved each stroke by one.
        return width / 2.0 - (border->line_type == STYLE_BORDER_DOUBLE ? 0 : border->begin_margin);
    }

    cairo_t *cr;
    const RGB16 *ink; // or null
    const cairo_antialias_t antialias;
    const StyleBorder *taken = nullptr;
};

// A line as its neighbours at a corner see it: where there is none, it takes no room.
struct Meeting {
    // A null line is not drawn at all, while the empty border is drawn as a grid line; neither
    // counts as present.
    explicit Meeting(const StyleBorder *line)
        : line(line), present(line && line->line_type != STYLE_BORDER_NONE), begin(present ? line->begin_margin : 0),
          end(present ? line->end_margin : 0), is_double(present && line->line_type == STYLE_BORDER_DOUBLE)
    {
    }
    const StyleBorder *line;
    bool present;
    int begin, end;
    bool is_double;
};

// How far a line starts and stops beside its two corners.
struct Offsets {
    int start, end;
};

} // namespace

// The lines above and below a double line's middle, or left and right of it, for a horizontal one. `before` and `after`
// are the crossing lines on that side at its start and its end, the others those on its other side.
static Offsets double_top(const Meeting &before, const Meeting &other_before, const Meeting &after,
                          const Meeting &other_after)
{
    // If the crossing line on this side is double, the stroke stops at its nearer stroke, +1 at
    // the start. If there is none here but a double one on the other side, the stroke starts at -1
    // and so closes the outer corner.
    return {before.present ? (before.is_double ? before.end : -before.begin) : -other_before.begin,
            after.present ? (after.is_double ? -after.begin : after.end) : other_after.end};
}

static void draw_top(BorderPen &pen, const StyleRow &sr, int col, double x, double next_x, double y)
{
    // The neighbours reach one column beyond the cell, so `top` must be filled from start_col - 1
    // to end_col + 1, and `vertical` up to end_col + 1.
    const Meeting left(sr.vertical[col]), right(sr.vertical[col + 1]);
    const Meeting above_left(sr.above[col]), above_right(sr.above[col + 1]);
    const Meeting before(sr.top[col - 1]), after(sr.top[col + 1]);
    const Meeting own(sr.top[col]);
    if (!own.line)
        return;
    const auto draw = [&](double at, Offsets offsets) {
        pen.horizontal(own.line, x + offsets.start, next_x + offsets.end, at);
    };
    if (own.is_double) {
        draw(y - 1, double_top(above_left, left, above_right, right));
        // The lower stroke sees the same corners with the two sides exchanged.
        draw(y + 1, double_top(left, above_left, right, above_right));
    } else if (own.present)
        draw(y, {before.present ? 0 : -std::max(left.begin, above_left.begin),
                 after.present ? 0 : std::max(right.end, above_right.end)});
    else
        draw(y, {left.present         ? left.end + 1
                 : above_left.present ? above_left.end + 1
                                      : !before.line,
                 right.present         ? -(right.begin + 1)
                 : above_right.present ? -(above_right.begin + 1)
                                       : -!after.line});
}

static void draw_vertical_line(BorderPen &pen, const StyleRow &sr, int col, double x, double y1, double y2)
{
    const Meeting top_left(sr.top[col - 1]), top_right(sr.top[col]);
    const Meeting bottom_left(sr.bottom[col - 1]), bottom_right(sr.bottom[col]);
    const Meeting own(sr.vertical[col]);
    if (!own.line)
        return;
    const auto draw = [&](double at, Offsets offsets) {
        pen.vertical(own.line, at, y1 + offsets.start, y2 + offsets.end);
    };
    // Horizontal borders own the corners: a vertical line starts after the widest one above and
    // ends before the widest one below. With a thick line above, whose margin is 1, it starts at
    // y1 + 2.
    const auto past_end = [](const Meeting &line) { return line.present ? line.end + 1 : 0; };
    const auto before_begin = [](const Meeting &line) { return line.present ? line.begin + 1 : 0; };
    if (own.is_double) {
        draw(x - 1, {top_left.present ? top_left.end : -top_right.begin,
                     bottom_left.present ? -bottom_left.begin : bottom_right.end});
        draw(x + 1, {top_right.present ? top_right.end : -top_left.begin,
                     bottom_right.present ? -bottom_right.begin : bottom_left.end});
    } else if (own.present)
        draw(x, {std::max(past_end(top_right), past_end(top_left)),
                 -std::max(before_begin(bottom_right), before_begin(bottom_left))});
    else
        draw(x, {top_right.present  ? past_end(top_right)
                 : top_left.present ? past_end(top_left)
                                    : !sr.above[col],
                 bottom_right.present ? -before_begin(bottom_right) : -before_begin(bottom_left)});
}

void style_borders_row_draw(const StyleRow &sr, cairo_t *cr, double x, double y1, double y2,
                            const ByColumn<double> &col_widths, bool draw_vertical, const RGB16 *ink)
{
    BorderPen pen(cr, ink);
    for (int col = sr.start_col; col <= sr.end_col; ++col) {
        // A hidden column draws nothing and doesn't move x, so the next column starts at the same
        // place.
        if (col_widths[col] < 0)
            continue;
        const double next_x = x + col_widths[col];
        draw_top(pen, sr, col, x, next_x, y1);
        if (draw_vertical)
            draw_vertical_line(pen, sr, col, x, y1, y2);
        x = next_x;
    }
    // The right edge of the last cell belongs to the column after it.
    if (draw_vertical)
        draw_vertical_line(pen, sr, sr.end_col + 1, x, y1, y2);
}

void style_border_draw_diag(const QdlStyle *style, cairo_t *cr, double x1, double y1, double x2, double y2,
                            const RGB16 *ink)
{
    const auto line_of = [&](MStyleElementType t) {
        const StyleBorder *border = mstyle_get_border(style, t);
        // The empty border counts as no line here, so grid lines have no diagonals.
        return border && border->line_type != STYLE_BORDER_NONE ? border : nullptr;
    };
    const StyleBorder *down_line = line_of(MSTYLE_BORDER_REV_DIAGONAL), *up_line = line_of(MSTYLE_BORDER_DIAGONAL);
    if (!down_line && !up_line)
        return;
    BorderPen pen(cr, ink);
    const auto draw = [&](const StyleBorder *border, double from, double to, int down) {
        if (!border)
            return;
        if (border->line_type == STYLE_BORDER_DOUBLE) {
            // Two parallel strokes, kept within the cell. In one from 0, 0 to 20, 20 the falling
            // pair runs from 1, 3 to 17, 19 and from 3, 1 to 19, 17; `down` is -1 for the rising
            // pair, which mirrors it.
            pen.diagonal(border, x1 + 1, from + 3 * down, x2 - 3, to - down);
            pen.diagonal(border, x1 + 3, from + down, x2 - 1, to - 3 * down);
        } else
            pen.diagonal(border, x1, from, x2, to);
    };
    draw(down_line, y1, y2, 1);
    draw(up_line, y2, y1, -1);
}
