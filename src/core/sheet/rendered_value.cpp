/*
 * Turns a cell's value into text and lays it out with Pango. The text is the formula itself,
 * nothing for a hidden zero, or the value in the style's format; a General style gives way to the
 * format that came with the value. rendered_value_new puts it in a record from a pool, aligns and
 * measures it, and shortens a number that is wider than its column. Those steps read the indents
 * and sizes stored in the record, so their order matters. The pool has to exist before the first
 * rendering and outlive the last one.
 */
#include "core/sheet/rendered_value.h"

#include "base/record_pool.h"
#include "base/seen_text.h"
#include "base/text.h"
#include "core/format/format_list.h"
#include "core/format/format_render.h"
#include "core/format/quantity.h"
#include "core/format/recognise.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/merge.h"
#include "core/style/style_font.h"
#include "core/workbook/protection.h"
#include "core/workbook/workbook.h"

#include <algorithm>
#include <cmath>
#include <new>

// Null outside the time between rendered_value_init and rendered_value_shutdown.
static QdlMemChunk *pool;

void rendered_value_init()
{
    pool = qdl_mem_chunk_new("rendered value pool", sizeof(RenderedValue), 16384 - 128);
}

void rendered_value_shutdown()
{
    // The texts of leaked records can be printed only while the pool still holds them, so this
    // comes before its destruction.
    qdl_mem_chunk_foreach_leak(
        pool,
        [](void *record, void *) {
            g_printerr("Leaking rendered value at %p [%s].\n", record,
                       rendered_value_get_text(static_cast<RenderedValue *>(record)));
        },
        nullptr);
    qdl_mem_chunk_destroy(pool, false);
    pool = nullptr;
}

// ---- The text

static double zoom_of(const Cell *cell)
{
    // A cell on no sheet counts as shown at 100 %.
    return cell->base.sheet ? cell->base.sheet->last_zoom_factor_used : 1;
}

// Whether a result is written as a plain number where it has no room for the look of what it is made of, since nobody has chosen
// that. Such a share, day or time would be read as something else.
static bool gives_up_look(const Cell *cell, const QdlStyle *style)
{
    // A format chosen in the style is kept, whatever room there is. Only a formula's number under
    // General goes on, and then the format that came with its value decides.
    if (!cell_has_expr(cell) || !cell_is_number(cell) || !style_format_is_general(mstyle_get_format(style)))
        return false;
    switch (quantity_of(cell->value->fmt, nullptr).kind) {
    case QuantityKind::NUMBER:
    case QuantityKind::AMOUNT:
    case QuantityKind::FRACTION:
    case QuantityKind::OTHER:
        return true;
    default:
        return false;
    }
}

// `variable_width`: it is a number that is written as the column's width allows.
static std::string text_of_value(const Cell *cell, const QdlStyle *style, bool &variable_width, StyleColor **color)
{
    // This way out leaves `variable_width` as the caller set it.
    if (!mstyle_is_element_set(style, MSTYLE_FORMAT)) {
        g_warning("No format: serious error");
        return "";
    }
    const Value *value = cell->value;
    const StyleFormat *format = mstyle_get_format(style);
    if (style_format_is_general(format))
        format = value->fmt;
    // The -1 asks for the text without a limit on its length. Cutting it down to the column is
    // left to shorten, which needs the measured layout.
    variable_width = (cell_is_number(cell) && format_is_plain_for(format, value)) || gives_up_look(cell, style);
    return format_value(format, value, color, -1, cell_date_conv(cell));
}

bool cell_shows_formula(const Cell *cell)
{
    // A cell that hides its formula shows its result even while the sheet displays formulas.
    return cell_has_expr(cell) && cell->base.sheet && cell->base.sheet->display_formulas && !cell_hides_formula(cell);
}

static std::string text_of_cell(const Cell *cell, const QdlStyle *style, bool &variable_width, StyleColor **color)
{
    // Formulas come first: =A1-A1 is written out although the sheet hides zeros. Neither this
    // return nor the next sets `variable_width`, so a caller that reads it has to start it at
    // false.
    if (cell_shows_formula(cell))
        return cell_get_entered_text(cell);
    if (cell->base.sheet && cell->base.sheet->hide_zero && cell_is_zero(cell))
        return "";
    return text_of_value(cell, style, variable_width, color);
}

std::string cell_get_shown_text(const Cell *cell, const QdlStyle *style)
{
    // Needs no starting value, as nothing here reads it.
    bool variable_width;
    return text_of_cell(cell, style, variable_width, nullptr);
}

std::string cell_get_shown_text(const Cell *cell)
{
    return cell_get_shown_text(cell, cell_get_mstyle(cell));
}

std::string cell_get_text_for_others(const Cell *cell, const QdlStyle *style)
{
    static constexpr std::string_view narrow = "\u202f", usual = "\u00a0";
    std::string text = cell_get_shown_text(cell, style);
    // `at` stays put after a replacement, because the blank put in can't match again. Text keeps
    // its narrow blanks; only numbers are changed.
    for (size_t at = 0; cell_is_number(cell) && (at = text.find(narrow, at)) != text.npos;)
        text.replace(at, narrow.size(), usual);
    return text;
}

// ---- Labels

std::string value_get_label(const Value *value, const StyleFormat *format, const QdlDateConventions *date_conv)
{
    if (!value)
        return "";
    if (!format || style_format_is_general(format))
        format = value->fmt;
    // A third has as many digits as in a column of the usual width. What counts or names something keeps them all.
    const bool is_fraction = value->type == VALUE_FLOAT && std::fabs(value->v_float) < 1e9;
    // Ten limits the characters, -1 doesn't. So 1/3 in a plain format is cut to ten, while
    // 2,000,000,000 or a value with a look of its own is not.
    return format_value(format, value, nullptr, is_fraction && format_is_plain_for(format, value) ? 10 : -1, date_conv);
}

std::string cell_get_label(Cell *cell)
{
    if (!cell)
        return "";
    // The value is read directly below, so a formula that waits for calculation has to be
    // calculated first.
    cell_bring_up_to_date(cell);
    return value_get_label(cell->value, cell_get_format(cell), cell_date_conv(cell));
}

// ---- Rendering

// Rich text over the style's own look, at the same zoom.
static void merge_markup(PangoAttrList *attrs, PangoAttrList *markup, double zoom)
{
    // The markup belongs to the cell's value and has to keep its unzoomed sizes for the next
    // rendering, so a copy is changed.
    PangoAttrList *zoomed = pango_attr_list_copy(markup);
    // The filter serves as a loop: returning false leaves each attribute in the list. A size of
    // 10240 at zoom 1.5 becomes 15360 in place.
    pango_attr_list_filter(
        zoomed,
        [](PangoAttribute *attr, void *zoom) -> gboolean {
            if (attr->klass->type == PANGO_ATTR_SIZE) {
                int &size = reinterpret_cast<PangoAttrSize *>(attr)->size;
                size = int(size * *static_cast<double *>(zoom));
            }
            return false;
        },
        &zoom);
    // With position and length 0 no attribute in `attrs` is shifted; the markup is laid over them
    // and wins where both set the same thing.
    pango_attr_list_splice(attrs, zoomed, 0, 0);
    pango_attr_list_unref(zoomed);
}

int cell_text_room(const Cell *cell)
{
    const ColRowInfo *col = cell_col_info(cell);
    if (!col)
        return -1;
    const Sheet *sheet = cell->base.sheet;
    const Range *merged = sheet_merge_is_corner(sheet, &cell->pos);
    // The end of the distance is exclusive, hence the column after the last merged one.
    const int width = merged ? sheet_colrow_get_distance_pixels(sheet, true, merged->start.col, merged->end.col + 1)
                             : col->size_pixels;
    // A column of 64 pixels with margins of 2 and 2 leaves 59. One narrower than its margins gives
    // 0, not a negative number, as -1 means that there is no column.
    return std::max(width - int(col->margin_a + col->margin_b) - 1, 0);
}

static double unzoomed_text_room(const Cell *cell)
{
    const ColRowInfo *col = cell_col_info(cell);
    const int around = col ? int(col->margin_a + col->margin_b) + 1 : 0;
    // Margins don't grow with the zoom, so they are added before the division and taken off after
    // it. At zoom 2, a room of 123 with 5 around it gives 128 / 2 - 5 = 59.
    return (cell_text_room(cell) + around) / zoom_of(cell) - around;
}

// Whether a shorter text still says what the cell's look does: without its cents, 1474.50 would be another amount. But a seventh
// of 12,500,000 is rounded anyway.
static bool says_the_same(const Cell *cell, const std::string &text)
{
    constexpr int CENTS = 2;
    StyleFormat *look = cell_get_format(cell);
    // A plain number promises no fixed decimals, so any shorter form will do.
    if (format_is_plain_for(look, cell->value))
        return true;
    const Quantity quantity = quantity_of(look, nullptr);
    const double number = value_get_as_float(cell->value), cents = number * 100;
    const bool is_whole_cents = std::fabs(cents - std::round(cents)) <= 1e-9 * std::fabs(cents);
    // Lets a number through that has fractions of a cent and a format that demands no decimals.
    // The tolerance is relative, since 100 times a float is rarely exact.
    if (quantity.kind == QuantityKind::NUMBER && quantity.format && quantity.least == 0 && !is_whole_cents)
        return true;
    const OwnedValue seen(format_match_number(text.c_str(), nullptr, nullptr));
    // The text is read back and compared with the number. With two decimals the limit is 0.00501,
    // so 1474.5 passes for 1474.50 but 1475 doesn't; with none it is 0.501, so 1475 passes. The
    // bit over one half lets exact halves through. Text that can't be read as a number fails.
    const double least = std::pow(10, -std::min(quantity.most, CENTS));
    return seen && std::fabs(value_get_as_float(seen.get()) - number) < 0.501 * least;
}

// A number that is too long for its room is written with as many digits as fit.
static void shorten(RenderedValue *rv, const Cell *cell, const QdlStyle *style, PangoContext *context)
{
    // In Pango units, like the natural width. The indents must have been set by align before this.
    const int room = (rv->room - rv->indent_left - rv->indent_right) * PANGO_SCALE;
    if (rv->layout_natural_width <= room)
        return;
    // The first try is an estimate: 50 pixels and digits of 7 give 7 + 2 = 9 characters, then one
    // fewer each time. Digits count as at least one pixel, so a font without a width can't divide
    // by zero.
    const OwnedFont font(mstyle_get_font(style, context, zoom_of(cell)));
    // The point and the sign are narrower than a digit.
    for (int characters = int(room / std::max(font->approx_width.pixels.digit, 1.0) / PANGO_SCALE) + 2;
         characters > 0 && rv->layout_natural_width > room; --characters) {
        const std::string text =
            format_value(style_format_general(), cell->value, nullptr, characters, cell_date_conv(cell));
        // This text has been measured already and was too wide.
        if (text == rendered_value_get_text(rv))
            continue;
        // The layout keeps the last text that passed, although it is still too wide.
        if (!says_the_same(cell, text))
            return;
        pango_layout_set_text(rv->layout.get(), text.c_str(), int(text.size()));
        rendered_value_remeasure(rv);
    }
}

static uint16_t indent_of(const Cell *cell, const QdlStyle *style, PangoContext *context)
{
    const int indent = mstyle_is_element_set(style, MSTYLE_INDENT) ? mstyle_get_indent(style) : 0;
    if (indent == 0)
        return 0;
    const OwnedFont font(mstyle_get_font(style, context, zoom_of(cell)));
    // An indent of 3 with digits of 7 pixels is 21. The clamp keeps the result within the 16 bits
    // of the field.
    return uint16_t(std::clamp(indent * font->approx_width.pixels.digit, 0.0, 65535.0));
}

static void align(RenderedValue *rv, const Cell *cell, const QdlStyle *style, PangoContext *context)
{
    // At most one indent is set here, and the other stays 0 from the record's creation. shorten
    // and longest_whole_word subtract both, so this has to run before them.
    PangoLayout *layout = rv->layout.get();
    pango_layout_set_alignment(layout, PANGO_ALIGN_LEFT);
    switch (rv->effective_halign) {
    case HALIGN_LEFT:
        rv->indent_left = indent_of(cell, style, context);
        break;
    case HALIGN_RIGHT:
        rv->indent_right = indent_of(cell, style, context);
        pango_layout_set_alignment(layout, PANGO_ALIGN_RIGHT);
        break;
    case HALIGN_CENTER:
    case HALIGN_CENTER_ACROSS_SELECTION:
        pango_layout_set_alignment(layout, PANGO_ALIGN_CENTER);
        break;
    case HALIGN_FILL:
        // Line breaks in the text no longer start new lines, so that it can be repeated along one
        // line.
        pango_layout_set_single_paragraph_mode(layout, true);
        break;
    case HALIGN_JUSTIFY:
        pango_layout_set_justify(layout, true);
        break;
    default:
        g_warning("Line justification style not supported.");
    }
}

constexpr float LONGEST_WORD = 1.05F; // the fonts of paper measure a little wider

static double width_of(std::string_view word, const QdlStyle *style, PangoContext *context, double zoom)
{
    // The layout gets no width, so the word stays in one line. The result is in Pango units.
    const Ref layout(pango_layout_new(context));
    const Owned<PangoAttrList, pango_attr_list_unref> attrs(mstyle_get_pango_attrs(style, context, zoom));
    pango_layout_set_attributes(layout.get(), attrs.get());
    pango_layout_set_text(layout.get(), word.data(), int(word.size()));
    int width;
    pango_layout_get_size(layout.get(), &width, nullptr);
    return width;
}

static std::string_view longest_word_in(std::string_view text)
{
    std::string_view longest;
    for (size_t begin = 0; (begin = text.find_first_not_of(" \n", begin)) != text.npos;) {
        // For the last word the search finds nothing, and substr cuts the huge length down to the
        // end of the text.
        const std::string_view word = text.substr(begin, text.find_first_of(" \n", begin) - begin);
        begin += word.size();
        // Compares bytes, not drawn widths; of equally long words the first stays. The result
        // points into `text` and lives no longer than it.
        if (word.size() > longest.size())
            longest = word;
    }
    return longest;
}

// A word is broken where it is at 100 %, and there alone: a row has room for its lines at every zoom. Letters take whole pixels and
// margins stay as wide, so the same word is longer against its line at one zoom than at another.
static float longest_whole_word(const RenderedValue *rv, const Cell *cell, const QdlStyle *style, PangoContext *context)
{
    const double zoom = zoom_of(cell), indent = rv->indent_left + rv->indent_right;
    const double room = cell_text_room(cell) - indent, unzoomed_room = unzoomed_text_room(cell) - indent / zoom;
    // Nothing to adjust at 100 %, without room, or where the whole text is clearly shorter than
    // its line.
    if (zoom == 1 || room <= 0 || unzoomed_room <= 0 || rv->layout_natural_width < 0.8 * room * PANGO_SCALE)
        return LONGEST_WORD;
    const std::string_view word = longest_word_in(rendered_value_get_text(rv));
    const double unzoomed = width_of(word, style, context, 1) / unzoomed_room;
    // Scales the limit by how much more of its line the word takes at this zoom. With 1.04 of the
    // line at 100 % and 1.07 here, it becomes 1.05 * 1.07 / 1.04, about 1.08, so the word stays
    // whole at both.
    return unzoomed > 0 ? float(LONGEST_WORD * width_of(word, style, context, zoom) / room / unzoomed) : LONGEST_WORD;
}

RenderedValue *rendered_value_new(Cell *cell, const QdlStyle *style, bool allow_variable_width, PangoContext *context,
                                  bool in_color)
{
    g_return_val_if_fail(cell != nullptr, nullptr);
    g_return_val_if_fail(cell->value != nullptr, nullptr);
    g_return_val_if_fail(context != nullptr, nullptr);
    if (cell->base.flags & CELL_EXPR_PENDING)
        cell_bring_up_to_date(cell);

    // The braces set every field to zero, which later steps rely on for the indents and
    // `longest_word`.
    auto *rv = new (qdl_mem_chunk_alloc(pool)) RenderedValue{};
    rv->display_formula = cell_shows_formula(cell);
    StyleColor *section_color = nullptr;
    bool variable_width = false;
    const std::string whole_text = text_of_cell(cell, style, variable_width, in_color ? &section_color : nullptr);
    // `text` is only a view, so `whole_text` has to live until the layout has copied it.
    const std::string_view text = text_that_can_be_seen(whole_text, mstyle_get_font_size(style) * zoom_of(cell));
    const OwnedColor color(section_color);

    rv->variable_width = variable_width;
    rv->wrap_text = mstyle_get_effective_wrap_text(style);
    rv->effective_halign = uint8_t(style_default_halign(style, cell));
    rv->effective_valign = uint8_t(mstyle_get_align_v(style));
    // A colour from the number format goes before that of the style.
    rv->color = (color ? color.get() : mstyle_get_color(style, MSTYLE_COLOR_FORE))->color;

    rv->layout = Ref(pango_layout_new(context));
    pango_layout_set_text(rv->layout.get(), text.data(), int(text.size()));
    PangoAttrList *attrs = mstyle_get_pango_attrs(style, context, zoom_of(cell));
    if (cell->value->fmt && cell->value->fmt->family == FMT_MARKUP) {
        // The markup goes into a copy, so that the list got from the style stays as it is.
        PangoAttrList *merged = pango_attr_list_copy(attrs);
        merge_markup(merged, cell->value->fmt->markup, zoom_of(cell));
        pango_attr_list_unref(std::exchange(attrs, merged));
    }
    pango_layout_set_attributes(rv->layout.get(), attrs);
    pango_attr_list_unref(attrs);
    align(rv, cell, style, context);
    rendered_value_remeasure(rv);
    // Numbers keep 0 here, so rendered_value_wrap never breaks them within.
    if (rv->wrap_text && (cell->value->type == VALUE_STRING || rv->display_formula))
        rv->longest_word = longest_whole_word(rv, cell, style, context);
    // The -1 also keeps shorten away, as there is no width to fit.
    rv->room = allow_variable_width ? cell_text_room(cell) : -1;
    if (variable_width && rv->room >= 0)
        shorten(rv, cell, style, context);
    return rv;
}

bool cell_is_rendered(const Cell *cell)
{
    const RenderedValue *rv = cell->rendered_value;
    // A text that depends on the width suits only the room it was written for. One written for any
    // width has -1 there and so doesn't count for a cell in a column.
    return rv && ((!rv->variable_width && !rv->hfilled) || rv->room == cell_text_room(cell));
}

void rendered_value_destroy(RenderedValue *rv)
{
    // The record was built in place in pool memory, so the destructor is called by hand; it
    // releases the layout.
    rv->~RenderedValue();
    qdl_mem_chunk_free(pool, rv);
}

RenderedValue *rendered_value_recontext(const RenderedValue *rv, PangoContext *context)
{
    // Copies the fields, then gives the copy a layout of its own, since a shared one would keep
    // the old context. The caller has to destroy the copy.
    auto *copy = new (qdl_mem_chunk_alloc(pool)) RenderedValue(*rv);
    PangoLayout *from = rv->layout.get(), *to = pango_layout_new(context);
    copy->layout = Ref(to);
    // A limit raised for a zoom goes back to 1.05; 0 stays 0.
    copy->longest_word = std::min(copy->longest_word, LONGEST_WORD);
    pango_layout_set_text(to, pango_layout_get_text(from), -1);
    pango_layout_set_alignment(to, pango_layout_get_alignment(from));
    pango_layout_set_attributes(to, pango_layout_get_attributes(from));
    pango_layout_set_single_paragraph_mode(to, pango_layout_get_single_paragraph_mode(from));
    pango_layout_set_justify(to, pango_layout_get_justify(from));
    pango_layout_set_width(to, pango_layout_get_width(from));
    pango_layout_set_spacing(to, pango_layout_get_spacing(from));
    pango_layout_set_indent(to, pango_layout_get_indent(from));
    pango_layout_set_auto_dir(to, pango_layout_get_auto_dir(from));
    // Text that stood in one line there must not break here because the fonts measure a little wider.
    if (pango_layout_get_line_count(from) > 1)
        pango_layout_set_wrap(to, pango_layout_get_wrap(from));
    else
        pango_layout_set_width(to, -1);
    // The copied sizes were measured in the other context.
    rendered_value_remeasure(copy);
    return copy;
}

void rendered_value_remeasure(RenderedValue *rv)
{
    pango_layout_get_size(rv->layout.get(), &rv->layout_natural_width, &rv->layout_natural_height);
}

void rendered_value_wrap(RenderedValue *rv, int width)
{
    pango_layout_set_width(rv->layout.get(), width);
    // Set anew each time, because an earlier call may have left the mode that breaks words.
    pango_layout_set_wrap(rv->layout.get(), PANGO_WRAP_WORD);
    rendered_value_remeasure(rv);
    // At a limit of 1.05 and a width of 100, a word of 104 sticks out and one of 106 is broken.
    if (rv->longest_word > 0 && rv->layout_natural_width > width * rv->longest_word) {
        pango_layout_set_wrap(rv->layout.get(), PANGO_WRAP_WORD_CHAR);
        // A hyphen at the break would look like one of the text.
        const Owned<PangoAttrList, pango_attr_list_unref> attrs(
            pango_attr_list_copy(pango_layout_get_attributes(rv->layout.get())));
        pango_attr_list_change(attrs.get(), pango_attr_insert_hyphens_new(false));
        pango_layout_set_attributes(rv->layout.get(), attrs.get());
        // As wide as with whole words: so wide becomes a column that is fitted.
        pango_layout_get_size(rv->layout.get(), nullptr, &rv->layout_natural_height);
    }
}

const char *rendered_value_get_text(const RenderedValue *rv)
{
    g_return_val_if_fail(rv != nullptr, "ERROR");
    // The pointer belongs to the layout and holds until its text is changed.
    return pango_layout_get_text(rv->layout.get());
}

// ---- What others ask of a cell

RGB16 cell_get_render_color(Cell *cell)
{
    g_return_val_if_fail(cell != nullptr, gs_black);
    // The colour may come from the number format, so it is known only after rendering.
    if (!cell_is_rendered(cell))
        cell_render_value(cell, true);
    return cell->rendered_value->color;
}

int cell_rendered_width(const Cell *cell)
{
    // Doesn't render the cell, and leaves out the indents, which cell_rendered_offset gives.
    return cell && cell->rendered_value ? pango_to_pixels(cell->rendered_value->layout_natural_width) : 0;
}

int cell_rendered_height(const Cell *cell)
{
    return cell && cell->rendered_value ? pango_to_pixels(cell->rendered_value->layout_natural_height) : 0;
}

int cell_rendered_offset(const Cell *cell)
{
    return cell && cell->rendered_value ? cell->rendered_value->indent_left + cell->rendered_value->indent_right : 0;
}
