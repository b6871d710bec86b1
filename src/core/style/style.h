// Styles: sets of elements that say how cells look and behave.
//
// A partial style sets some elements and is merged over what is there; a complete one sets all. A style that a sheet uses
// is linked to it: the sheet's table then has one record for each distinct style, which doesn't change any more. Setters
// take over references to colours, borders, validation, links and messages; getters lend theirs.

#pragma once

#include "base/own.h"
#include "core/sheet/sheet_update.h"
#include "core/style/border.h"

#include <pango/pango.h>

#include <array>
#include <string>

struct QdlHLink;
struct QdlInputMsg;
struct QdlStyle;
struct StyleFont;
struct Validation;
typedef struct Cell Cell;
typedef struct Sheet Sheet;
typedef struct StyleFormat StyleFormat;

enum MStyleElementType {
    MSTYLE_ELEMENT_UNSET,
    MSTYLE_ELEMENT_CONFLICT,
    MSTYLE_COLOR_BACK,
    MSTYLE_COLOR_PATTERN,
    MSTYLE_BORDER_TOP,
    MSTYLE_BORDER_BOTTOM,
    MSTYLE_BORDER_LEFT,
    MSTYLE_BORDER_RIGHT,
    MSTYLE_BORDER_REV_DIAGONAL,
    MSTYLE_BORDER_DIAGONAL,
    MSTYLE_PATTERN,
    MSTYLE_ELEMENT_MAX_BLANK, // those before it show in empty cells
    MSTYLE_COLOR_FORE,
    MSTYLE_FONT_NAME,
    MSTYLE_FONT_BOLD,
    MSTYLE_FONT_ITALIC,
    MSTYLE_FONT_UNDERLINE,
    MSTYLE_FONT_STRIKETHROUGH,
    MSTYLE_FONT_SIZE,
    MSTYLE_FORMAT,
    MSTYLE_ALIGN_V,
    MSTYLE_ALIGN_H,
    MSTYLE_INDENT,
    MSTYLE_ROTATION,
    MSTYLE_WRAP_TEXT,
    MSTYLE_SHRINK_TO_FIT,
    MSTYLE_CONTENT_LOCKED,
    MSTYLE_CONTENT_HIDDEN,
    MSTYLE_VALIDATION,
    MSTYLE_HLINK,
    MSTYLE_INPUT_MSG,
    MSTYLE_ELEMENT_MAX
};
extern const std::array<const char *, MSTYLE_ELEMENT_MAX> mstyle_names;

enum StyleHAlignFlags {
    HALIGN_GENERAL = 0x01, // as suits the value
    HALIGN_LEFT = 0x02,
    HALIGN_RIGHT = 0x04,
    HALIGN_CENTER = 0x08,
    HALIGN_FILL = 0x10,
    HALIGN_JUSTIFY = 0x20,
    HALIGN_CENTER_ACROSS_SELECTION = 0x40
};
enum StyleVAlignFlags { VALIGN_TOP = 1, VALIGN_BOTTOM = 2, VALIGN_CENTER = 4, VALIGN_JUSTIFY = 8 };
enum StyleUnderlineType { UNDERLINE_NONE, UNDERLINE_SINGLE, UNDERLINE_DOUBLE };

constexpr int QUADREL_SHEET_PATTERNS = 25;

QdlStyle *mstyle_new();                                // nothing set
QdlStyle *mstyle_new_default();                        // complete
QdlStyle *mstyle_new_with_format(StyleFormat *format); // nothing else set
QdlStyle *mstyle_copy(const QdlStyle *style);
QdlStyle *mstyle_copy_merge(const QdlStyle *base, const QdlStyle *overlay);
QdlStyle *mstyle_ref(const QdlStyle *style);
void mstyle_unref(QdlStyle *style);
using OwnedStyle = Owned<QdlStyle, mstyle_unref>;
using StyleRef = Counted<QdlStyle, mstyle_ref, mstyle_unref>;

bool mstyle_is_element_set(const QdlStyle *style, MStyleElementType t);
bool mstyle_is_element_conflict(const QdlStyle *style, MStyleElementType t);
void mstyle_unset_element(QdlStyle *style, MStyleElementType t);
void mstyle_replace_element(const QdlStyle *src, QdlStyle *dst, MStyleElementType t);
bool mstyle_empty(const QdlStyle *style);
bool mstyle_verify(const QdlStyle *style);
bool mstyle_visible_in_blank(const QdlStyle *style);

void mstyle_set_color(QdlStyle *style, MStyleElementType t, StyleColor *col);
StyleColor *mstyle_get_color(const QdlStyle *style, MStyleElementType t);
void mstyle_set_border(QdlStyle *style, MStyleElementType t, StyleBorder *border);
StyleBorder *mstyle_get_border(const QdlStyle *style, MStyleElementType t); // null when it isn't set
void mstyle_set_pattern(QdlStyle *style, int pattern);
int mstyle_get_pattern(const QdlStyle *style);
void mstyle_set_font_name(QdlStyle *style, const char *name);
const char *mstyle_get_font_name(const QdlStyle *style);
void mstyle_set_font_bold(QdlStyle *style, bool bold);
bool mstyle_get_font_bold(const QdlStyle *style);
void mstyle_set_font_italic(QdlStyle *style, bool italic);
bool mstyle_get_font_italic(const QdlStyle *style);
void mstyle_set_font_uline(QdlStyle *style, StyleUnderlineType underline);
StyleUnderlineType mstyle_get_font_uline(const QdlStyle *style);
void mstyle_set_font_strike(QdlStyle *style, bool strikethrough);
bool mstyle_get_font_strike(const QdlStyle *style);
void mstyle_set_font_size(QdlStyle *style, double size);
double mstyle_get_font_size(const QdlStyle *style);
void mstyle_set_format(QdlStyle *style, StyleFormat *format); // with a reference of its own
void mstyle_set_format_text(QdlStyle *style, const char *format);
StyleFormat *mstyle_get_format(const QdlStyle *style);
void mstyle_set_align_h(QdlStyle *style, StyleHAlignFlags a);
StyleHAlignFlags mstyle_get_align_h(const QdlStyle *style);
void mstyle_set_align_v(QdlStyle *style, StyleVAlignFlags a);
StyleVAlignFlags mstyle_get_align_v(const QdlStyle *style);
void mstyle_set_indent(QdlStyle *style, int i);
int mstyle_get_indent(const QdlStyle *style);
void mstyle_set_rotation(QdlStyle *style, int r);
int mstyle_get_rotation(const QdlStyle *style);
void mstyle_set_wrap_text(QdlStyle *style, bool f);
bool mstyle_get_wrap_text(const QdlStyle *style);
bool mstyle_get_effective_wrap_text(const QdlStyle *style);
void mstyle_set_shrink_to_fit(QdlStyle *style, bool f);
bool mstyle_get_shrink_to_fit(const QdlStyle *style);
void mstyle_set_content_locked(QdlStyle *style, bool f);
bool mstyle_get_content_locked(const QdlStyle *style);
void mstyle_set_content_hidden(QdlStyle *style, bool f);
bool mstyle_get_content_hidden(const QdlStyle *style);
void mstyle_set_validation(QdlStyle *style, Validation *v); // null: set to none
Validation *mstyle_get_validation(const QdlStyle *style);
void mstyle_set_hlink(QdlStyle *style, QdlHLink *link);
QdlHLink *mstyle_get_hlink(const QdlStyle *style);
void mstyle_set_input_msg(QdlStyle *style, QdlInputMsg *msg);
QdlInputMsg *mstyle_get_input_msg(const QdlStyle *style);

// Equal in every element. The _XL forms leave out validation, link and input message.
bool mstyle_equal(const QdlStyle *a, const QdlStyle *b);
bool mstyle_equal_XL(const QdlStyle *a, const QdlStyle *b);
unsigned mstyle_hash(const QdlStyle *style);
unsigned mstyle_hash_XL(const QdlStyle *style);
void mstyle_compare(QdlStyle *accumulated, const QdlStyle *other); // differing elements become conflicts

// For the sheet's table alone: takes over the reference and gives a record that belongs to the sheet.
// Automatic colours become the sheet's own first, which two equal styles then share.
QdlStyle *mstyle_with_sheet_colors(QdlStyle *style, const Sheet *sheet); // takes over the reference
QdlStyle *mstyle_link_sheet(QdlStyle *style, Sheet *sheet);
void mstyle_link(QdlStyle *style);
void mstyle_link_multiple(QdlStyle *style, int count);
void mstyle_unlink(QdlStyle *style);

// With a reference for the caller.
StyleFont *mstyle_get_font(const QdlStyle *style, PangoContext *context, double zoom);
PangoAttrList *mstyle_get_pango_attrs(const QdlStyle *style, PangoContext *context, double zoom);
PangoAttrList *mstyle_generate_attrs_full(const QdlStyle *style);
void mstyle_set_from_pango_attribute(QdlStyle *style, const PangoAttribute *attr);

StyleHAlignFlags style_default_halign(const QdlStyle *style, const Cell *cell);
// What must follow when a partial style is applied to cells.
SpanUpdateFlags required_updates_for_style(const QdlStyle *style);

std::string mstyle_to_string(const QdlStyle *style);
void mstyle_dump(const QdlStyle *style);
void mstyle_init();
void mstyle_shutdown();
