/*
 * Finds where a rendered text stands in its cell and paints it with Pango and cairo. cell_draw
 * turns pixels into Pango units, asks cell_calc_layout for the place and colour, clips to the cell
 * and has the lines drawn one by one through cell_each_line. cell_calc_layout is more than a
 * query: it may put marks, repeated copies, new wrapping or wider line spacing into the layout.
 * The flags numeric_overflow, hfilled and vfilled in the rendered value record this, so that
 * repeated drawing doesn't do it again.
 */
#include "core/sheet/cell_draw.h"

#include "core/sheet/cell.h"
#include "core/sheet/colrow.h"

#include <pango/pangocairo.h>

#include <algorithm>
#include <cstring>

// Keeps the string of marks short for a very long text: 2000 bytes become 512 marks.
static constexpr size_t MOST_MARKS = 512;

// The pixels before a text. A cell on no sheet, as previews have it, stands in a usual column and row.
static int margin_left(const Cell *cell)
{
    const ColRowInfo *col = cell_col_info(cell);
    // The extra pixel is the one that usable() takes off for the grid line.
    return (col ? int(col->margin_a) : 2) + 1;
}

static int margin_top(const Cell *cell)
{
    const ColRowInfo *row = cell_row_info(cell);
    return (row ? int(row->margin_a) : 0) + 1;
}

// A number that was cut off would be read as another number.
static void replace_by_marks(RenderedValue *rv)
{
    // One mark for each byte of the text: "1234.5" becomes six.
    const std::string marks(std::min(strlen(rendered_value_get_text(rv)), MOST_MARKS), '#');
    pango_layout_set_text(rv->layout.get(), marks.c_str(), int(marks.size()));
    // numeric_overflow stops a second replacement, and hfilled keeps fill_width from repeating the
    // marks.
    rv->variable_width = rv->numeric_overflow = rv->hfilled = true;
}

static void fill_width(RenderedValue *rv, int available)
{
    const int natural = rv->layout_natural_width;
    // At least two copies must fit, and a text without width would lead to a division by zero.
    // With 100 available and a natural width of 30, the loop adds two copies to the first, which
    // makes three.
    if (!rv->hfilled && natural > 0 && available >= 2 * natural) {
        const std::string text = rendered_value_get_text(rv);
        std::string copies = text;
        for (int n = available / natural; n > 1; --n)
            copies += "\u200b" + text; // no visible space, but a place to break
        pango_layout_set_text(rv->layout.get(), copies.c_str(), int(copies.size()));
    }
    rv->hfilled = true;
}

static void spread_lines(RenderedValue *rv, int height)
{
    const int lines = pango_layout_get_line_count(rv->layout.get());
    if (!rv->vfilled && rv->layout_natural_height < height && lines > 1) {
        // The rest is shared among the gaps between lines: a height of 100, a text of 60 and 3
        // lines give 40 / 2 = 20 for each. A single line has no gap to divide by.
        pango_layout_set_spacing(rv->layout.get(), (height - rv->layout_natural_height) / (lines - 1));
        rendered_value_remeasure(rv);
    }
    // Set also when nothing was spread, so a later call with another height leaves the lines
    // alone.
    rv->vfilled = true;
}

static int horizontal_offset(RenderedValue *rv, int indent, int width, int h_center)
{
    const int available = width - indent, natural = rv->layout_natural_width;
    if (rv->wrap_text) {
        // To Pango a width of -1 means no wrapping at all, so an indent wider than the cell gives
        // 0 instead.
        const int wrap_width = std::max(available, 0);
        if (pango_layout_get_width(rv->layout.get()) != wrap_width)
            rendered_value_wrap(rv, wrap_width);
        return 0;
    }
    switch (rv->effective_halign) {
    case HALIGN_LEFT:
        return 0;
    case HALIGN_RIGHT:
        // Negative for a text wider than its room, which then sticks out to the left.
        return available - natural;
    case HALIGN_CENTER:
        // With a width of 100, no indent and a text of 40 this is 50 - 20 = 30. The left indent is
        // added by the caller.
        return (h_center == -1 ? width / 2 : h_center) + (-indent - natural) / 2;
    case HALIGN_FILL:
        fill_width(rv, available);
        return 0;
    case HALIGN_CENTER_ACROSS_SELECTION:
        return (available - natural) / 2;
    default:
        g_warning("Unhandled horizontal alignment.");
        return 0;
    }
}

static int vertical_offset(RenderedValue *rv, int height)
{
    // A text taller than the cell begins at its top, whatever the alignment.
    const int rest = std::max(height - rv->layout_natural_height, 0);
    switch (rv->effective_valign) {
    case VALIGN_TOP:
        return 0;
    case VALIGN_BOTTOM:
        return rest;
    case VALIGN_CENTER:
        return rest / 2;
    case VALIGN_JUSTIFY:
        spread_lines(rv, height);
        return 0;
    default:
        g_warning("Unhandled vertical alignment.");
        return 0;
    }
}

bool cell_calc_layout(const Cell *cell, RenderedValue *rv, int y_direction, int width, int height, int h_center,
                      RGB16 *color, int *x, int *y)
{
    g_return_val_if_fail(rv != nullptr, false);
    // The colour and the place stay unset in this case.
    if (width <= 0 || height <= 0)
        return false;
    const int indent = (rv->indent_left + rv->indent_right) * PANGO_SCALE;
    // A formula that is shown as text may be cut off, as nobody would take it for another number.
    if (rv->layout_natural_width > width - indent && cell_is_number(cell) && !rv->display_formula &&
        !rv->numeric_overflow)
        replace_by_marks(rv);

    // An error is centred as long as its cell has room for it.
    const bool is_long_error = cell->value->type == VALUE_ERROR && rv->effective_halign == HALIGN_CENTER &&
                               (h_center != -1 || rv->layout_natural_width > width - indent);
    *color = rv->color;
    *x = (margin_left(cell) + rv->indent_left) * PANGO_SCALE +
         (is_long_error ? 0 : horizontal_offset(rv, indent, width, h_center));
    *y = y_direction * (margin_top(cell) * PANGO_SCALE + vertical_offset(rv, height));
    if (rv->hfilled) // for this width, which may have changed since it was rendered
        rv->room = cell_text_room(cell);
    return true;
}

// What is left between the margins and the grid line.
static int usable(const ColRowInfo *info)
{
    // A column of 64 pixels with margins of 2 on both sides leaves 64 - 4 - 1 = 59.
    return info->size_pixels - int(info->margin_a + info->margin_b) - 1;
}

// A word that has a line to itself, before the last line of its paragraph. Letters that fill a line without blanks, as in Japanese,
// are none.
static bool is_lone_word(const PangoLayoutLine *line, const char *text)
{
    const std::string_view letters(text + line->start_index, size_t(line->length));
    // For a line of blanks alone the search fails, and adding 1 to npos gives 0. A blank after the
    // word shows that the line was broken there: "word " is a lone word, "word" and "two words "
    // aren't.
    const size_t end = letters.find_last_not_of(' ') + 1;
    return end > 0 && end < letters.size() && letters.substr(0, end).find(' ') == std::string_view::npos;
}

void cell_each_line(PangoLayout *layout, const CellLineHandler &handler)
{
    const char *text = pango_layout_get_text(layout);
    const bool is_justified = pango_layout_get_justify(layout);
    bool has_lone_words = false;
    // One pass over the lines, handing on those that are lone words or those that aren't. The
    // handler therefore gets lone words after all the others, not from top to bottom.
    const auto each = [&](bool is_wanted) {
        // Each pass needs a new iterator, because changing the justification makes the layout
        // break its lines anew.
        const Owned<PangoLayoutIter, pango_layout_iter_free> place(pango_layout_get_iter(layout));
        do {
            PangoLayoutLine *line = pango_layout_iter_get_line_readonly(place.get());
            const bool is_lone = is_justified && is_lone_word(line, text);
            has_lone_words |= is_lone;
            PangoRectangle area;
            pango_layout_iter_get_line_extents(place.get(), nullptr, &area);
            if (is_lone == is_wanted)
                handler(line, area, pango_layout_iter_get_baseline(place.get()));
        } while (pango_layout_iter_next_line(place.get()));
    };
    each(false);
    if (!has_lone_words)
        return;
    pango_layout_set_justify(layout, false); // it would spread their letters over the line
    each(true);
    pango_layout_set_justify(layout, true);
}

void cell_draw_text(cairo_t *cr, PangoLayout *layout)
{
    double left, top;
    // Read once at the start, since drawing moves the current point.
    cairo_get_current_point(cr, &left, &top);
    cell_each_line(layout, [&](PangoLayoutLine *line, const PangoRectangle &area, int baseline) {
        // Pango draws a line from its baseline, so the vertical place is the baseline and not the
        // top of the area.
        cairo_move_to(cr, left + double(area.x) / PANGO_SCALE, top + double(baseline) / PANGO_SCALE);
        pango_cairo_show_layout_line(cr, line);
    });
}

void cell_draw(const Cell *cell, cairo_t *cr, int x, int y, int width, int height, int h_center)
{
    RenderedValue *rv = cell->rendered_value;
    if (width < 0)
        width = usable(cell_col_info(cell));
    if (height < 0)
        height = usable(cell_row_info(cell));
    RGB16 color;
    int text_x, text_y;
    // -1 is passed on unscaled, as it would lose its meaning when multiplied. Nothing has been
    // saved in the cairo context yet when this returns.
    if (!cell_calc_layout(cell, rv, 1, width * PANGO_SCALE, height * PANGO_SCALE,
                          h_center == -1 ? -1 : h_center * PANGO_SCALE, &color, &text_x, &text_y))
        return;

    cairo_save(cr);
    cairo_rectangle(cr, x + margin_left(cell), y + margin_top(cell), width, height);
    cairo_clip(cr);
    rgb16_set_source(color, cr);
    cairo_move_to(cr, x + pango_to_pixels(text_x), y + pango_to_pixels(text_y));
    cell_draw_text(cr, rv->layout.get());
    cairo_restore(cr);
}
