// The rendered form of a cell: its text, laid out in its font and colour. It belongs to the cell.

#pragma once

#include "base/own.h"
#include "core/style/style.h"
#include "core/value/date.h"

#include <optional>
#include <string>

struct RenderedValue {
    Ref<PangoLayout> layout;
    int layout_natural_width, layout_natural_height; // Pango units
    int room;                                        // what cell_text_room was; -1: written for any width
    uint16_t indent_left, indent_right;              // pixels
    RGB16 color;
    uint8_t effective_halign, effective_valign;
    float longest_word;        // against its line, that is not broken; 0: none ever is
    bool variable_width : 1;   // the text depends on the column's width
    bool numeric_overflow : 1; // it didn't fit and was replaced by #
    bool hfilled : 1;          // repeated to fill the cell
    bool vfilled : 1;          // its lines were spread over the height
    bool wrap_text : 1;
    bool display_formula : 1;
};

// `in_color` false: for a page in black and white, where a number that is negative by its colour alone needs a minus.
RenderedValue *rendered_value_new(Cell *cell, const QdlStyle *style, bool allow_variable_width, PangoContext *context,
                                  bool in_color = true);
void rendered_value_destroy(RenderedValue *rv);
using OwnedRendered = Owned<RenderedValue, rendered_value_destroy>;
// Whether the cell has one, and it suits the width of its column: nobody has to tell cells of new widths.
bool cell_is_rendered(const Cell *cell);
// The pixels that a text has in its column or merged region; -1 for a cell on no sheet.
int cell_text_room(const Cell *cell);
RenderedValue *rendered_value_recontext(const RenderedValue *rv, PangoContext *context);
void rendered_value_remeasure(RenderedValue *rv);
void rendered_value_wrap(RenderedValue *rv, int width); // makes lines of this width, in Pango units
const char *rendered_value_get_text(const RenderedValue *rv);

// To the nearest pixel; halves away from zero.
constexpr int pango_to_pixels(int units)
{
    return (units + (units < 0 ? -PANGO_SCALE : PANGO_SCALE) / 2) / PANGO_SCALE;
}

// Whether that is what its sheet shows of it, in place of the result.
bool cell_shows_formula(const Cell *cell);
// In a column that is wide enough; the second one as if the cell had another style.
std::string cell_get_shown_text(const Cell *cell);
std::string cell_get_shown_text(const Cell *cell, const QdlStyle *style);
// The same for other programs. Few of them read a number that has narrow blanks between its thousands.
std::string cell_get_text_for_others(const Cell *cell, const QdlStyle *style);
// What the cell calls something: a column of a table, a series, a chart. Its text as people see it, also where the column is
// too narrow for it or the sheet shows formulas; "" for null.
std::string cell_get_label(Cell *cell);
// The same for a value that stands in no cell. `format` null: the value's own.
std::string value_get_label(const Value *value, const StyleFormat *format, const QdlDateConventions *date_conv);
RGB16 cell_get_render_color(Cell *cell);
int cell_rendered_width(const Cell *cell); // pixels; 0 when the cell isn't rendered
int cell_rendered_height(const Cell *cell);
int cell_rendered_offset(const Cell *cell);

void rendered_value_init();
void rendered_value_shutdown();
