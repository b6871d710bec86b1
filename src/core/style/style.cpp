/*
 * Builds, merges, compares and hashes cell styles. A style is a record from a pool with one slot
 * per element, and a slot is unset, in conflict or filled; a partial style simply has unset slots.
 * The setters go through one function that also drops the cached font and text attributes when a
 * font element changes. A record counts its holders and, apart from that, the places of a sheet
 * that use it, and all those places together own one reference. The pool has to be made before the
 * first style and goes last, when it lists the styles that are still alive.
 */
#include "core/style/style.h"

#include "base/record_pool.h"
#include "base/shared_text.h"
#include "base/text.h"
#include "core/format/format.h"
#include "core/formula/eval.h"
#include "core/prefs/prefs.h"
#include "core/sheet/cell.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/sheet.h"
#include "core/style/hyperlink.h"
#include "core/style/input_msg.h"
#include "core/style/sheet_style.h"
#include "core/style/style_font.h"
#include "core/style/validation.h"
#include "core/value/array.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdio>
#include <variant>

// Indexed by element. A position that gets no name here stays null, and the names are printed with
// %s, so a new element needs its line here too.
const std::array<const char *, MSTYLE_ELEMENT_MAX> mstyle_names = [] {
    std::array<const char *, MSTYLE_ELEMENT_MAX> names = {};
    names[MSTYLE_ELEMENT_UNSET] = "--UnSet--";
    names[MSTYLE_ELEMENT_CONFLICT] = "--Conflict--";
    names[MSTYLE_COLOR_BACK] = "Color.Back";
    names[MSTYLE_COLOR_PATTERN] = "Color.Pattern";
    names[MSTYLE_BORDER_TOP] = "Border.Top";
    names[MSTYLE_BORDER_BOTTOM] = "Border.Bottom";
    names[MSTYLE_BORDER_LEFT] = "Border.Left";
    names[MSTYLE_BORDER_RIGHT] = "Border.Right";
    names[MSTYLE_BORDER_REV_DIAGONAL] = "Border.RevDiagonal";
    names[MSTYLE_BORDER_DIAGONAL] = "Border.Diagonal";
    names[MSTYLE_PATTERN] = "Pattern";
    names[MSTYLE_ELEMENT_MAX_BLANK] = "--MaxBlank--";
    names[MSTYLE_COLOR_FORE] = "Color.Fore";
    names[MSTYLE_FONT_NAME] = "Font.Name";
    names[MSTYLE_FONT_BOLD] = "Font.Bold";
    names[MSTYLE_FONT_ITALIC] = "Font.Italic";
    names[MSTYLE_FONT_UNDERLINE] = "Font.Underline";
    names[MSTYLE_FONT_STRIKETHROUGH] = "Font.Strikethrough";
    names[MSTYLE_FONT_SIZE] = "Font.Size";
    names[MSTYLE_FORMAT] = "Format";
    names[MSTYLE_ALIGN_V] = "Align.v";
    names[MSTYLE_ALIGN_H] = "Align.h";
    names[MSTYLE_INDENT] = "Indent";
    names[MSTYLE_ROTATION] = "Rotation";
    names[MSTYLE_WRAP_TEXT] = "WrapText";
    names[MSTYLE_SHRINK_TO_FIT] = "ShrinkToFit";
    names[MSTYLE_CONTENT_LOCKED] = "Content.Locked";
    names[MSTYLE_CONTENT_HIDDEN] = "Content.Hidden";
    names[MSTYLE_VALIDATION] = "Validation";
    names[MSTYLE_HLINK] = "Hyper Link";
    names[MSTYLE_INPUT_MSG] = "Input Msg";
    return names;
}();

namespace
{

using ColorRef = Counted<StyleColor, style_color_ref, style_color_unref>;
using BorderRef = Counted<StyleBorder, style_border_ref, style_border_unref>;
using FormatRef = Counted<StyleFormat, style_format_ref, style_format_unref>;
using ValidationRef = Counted<Validation, validation_ref, validation_unref>;
using FontRef = Counted<StyleFont, style_font_ref, style_font_unref>;
using AttrsRef = Counted<PangoAttrList, pango_attr_list_ref, pango_attr_list_unref>;

// Says nothing about the element: a merge lets the base show through. It is the first alternative
// of the variant below, so the slots of a new style start out like this.
struct Unset {
    bool operator==(const Unset &) const = default;
};
// Left by mstyle_compare() where the styles it went through disagree. Like Unset it carries no
// value, but in a merge it does replace what the base has.
struct Conflict {
    bool operator==(const Conflict &) const = default;
};

// Numbers, flags and choices are an int. Copying an element takes a reference of its own.
using Element = std::variant<Unset, Conflict, int, float, SharedText, ColorRef, BorderRef, FormatRef, ValidationRef,
                             Ref<QdlHLink>, Ref<QdlInputMsg>>;

// What was made from the elements for one zoom.
template <class Made>
struct ForZoom {
    // Null until somebody asks for it, and that is tested before the zoom, so the initial zoom of
    // 0 is never taken for a match.
    Made made;
    double zoom = 0;
};

} // namespace

// The two counts are separate: ref_count is for whoever holds a pointer, link_count for the
// sheet's storage. The links share a single reference, which mstyle_unlink() gives back with the
// last of them.
struct QdlStyle {
    int ref_count = 1;
    int link_count = 0; // places of the sheet's storage that hold it
    Sheet *linked_sheet = nullptr;
    std::array<Element, MSTYLE_ELEMENT_MAX> elements;
    // Both caches are mutable because they are filled by getters that take a const style. They
    // derive from the elements, so a change to a font element must go through put(), which empties
    // them.
    mutable ForZoom<FontRef> font;
    mutable ForZoom<AttrsRef> attrs;
};

// Null before mstyle_init() and after mstyle_shutdown(); no style can be made or freed then.
static QdlMemChunk *pool;

// A null validation, hyperlink, input message or border still counts as set: it says that there is
// none, and in a merge it overrides the one in the base.
static bool is_set(const Element &element)
{
    return !std::holds_alternative<Unset>(element) && !std::holds_alternative<Conflict>(element);
}

static bool is_color(MStyleElementType t)
{
    return t == MSTYLE_COLOR_BACK || t == MSTYLE_COLOR_PATTERN || t == MSTYLE_COLOR_FORE;
}

// Relies on the six border elements standing together in the enum, with top first and diagonal
// last. The loops over borders rely on it too.
static bool is_border(MStyleElementType t)
{
    return t >= MSTYLE_BORDER_TOP && t <= MSTYLE_BORDER_DIAGONAL;
}

// ---- Life

static QdlStyle *new_record(const QdlStyle &content)
{
    // The record is constructed in memory of the pool, so it ends with an explicit destructor call
    // and qdl_mem_chunk_free(), not with delete. The copy includes the counts of `content`; the
    // caller has to put them right.
    return new (qdl_mem_chunk_alloc(pool)) QdlStyle(content);
}

QdlStyle *mstyle_new()
{
    return new_record({});
}

// The caller keeps its own reference to the format.
QdlStyle *mstyle_new_with_format(StyleFormat *format)
{
    QdlStyle *style = mstyle_new();
    mstyle_set_format(style, format);
    return style;
}

// Fills each real element, so the result is a complete style: any getter can be called on it, and
// it can serve as the base of a merge. The preferences must be loaded by then.
QdlStyle *mstyle_new_default()
{
    QdlStyle *style = mstyle_new();
    mstyle_set_font_name(style, qdl_app_prefs->defaultfont_name.c_str());
    mstyle_set_font_size(style, qdl_app_prefs->defaultfont_size);
    mstyle_set_font_bold(style, qdl_app_prefs->defaultfont_bold);
    mstyle_set_font_italic(style, qdl_app_prefs->defaultfont_italic);
    mstyle_set_format_text(style, "General");
    mstyle_set_align_v(style, VALIGN_BOTTOM);
    mstyle_set_align_h(style, HALIGN_GENERAL);
    mstyle_set_indent(style, 0);
    mstyle_set_rotation(style, 0);
    mstyle_set_wrap_text(style, false);
    mstyle_set_shrink_to_fit(style, false);
    mstyle_set_content_locked(style, true);
    mstyle_set_content_hidden(style, false);
    mstyle_set_font_uline(style, UNDERLINE_NONE);
    mstyle_set_font_strike(style, false);
    // These three nulls are values, not gaps: they make the elements set, with the meaning of
    // none.
    mstyle_set_hlink(style, nullptr);
    mstyle_set_input_msg(style, nullptr);
    mstyle_set_validation(style, nullptr);
    mstyle_set_color(style, MSTYLE_COLOR_FORE, style_color_black());
    mstyle_set_color(style, MSTYLE_COLOR_BACK, style_color_white());
    mstyle_set_color(style, MSTYLE_COLOR_PATTERN, style_color_black());
    // Each of the six slots takes over a reference, so the shared empty border is referenced anew
    // on each turn.
    for (int t = MSTYLE_BORDER_TOP; t <= MSTYLE_BORDER_DIAGONAL; ++t)
        mstyle_set_border(style, MStyleElementType(t), style_border_ref(style_border_none()));
    mstyle_set_pattern(style, 0);
    return style;
}

QdlStyle *mstyle_copy(const QdlStyle *style)
{
    g_return_val_if_fail(style != nullptr, nullptr);
    QdlStyle *copy = new_record(*style);
    // The copy construction brought along the elements, with references of their own, and the
    // caches, which remain right for equal elements. The counts and the sheet belong to the
    // original, so the copy starts with one holder and no links.
    copy->ref_count = 1;
    copy->link_count = 0;
    copy->linked_sheet = nullptr;
    return copy;
}

// Works slot by slot: the overlay wins unless its slot is unset. With a base of bold and size 10
// and an overlay of just size 12, the result is bold and size 12. Both arguments stay as they are
// and the caller keeps its references to them; the result is a new reference.
QdlStyle *mstyle_copy_merge(const QdlStyle *base, const QdlStyle *overlay)
{
    g_return_val_if_fail(base != nullptr, nullptr);
    g_return_val_if_fail(overlay != nullptr, nullptr);
    QdlStyle *merged = mstyle_new();
    for (size_t t = 0; t < merged->elements.size(); ++t)
        merged->elements[t] = (std::holds_alternative<Unset>(overlay->elements[t]) ? base : overlay)->elements[t];
    return merged;
}

QdlStyle *mstyle_ref(const QdlStyle *style)
{
    g_return_val_if_fail(style != nullptr, nullptr);
    g_return_val_if_fail(style->ref_count > 0, nullptr);
    // The count is bookkeeping and not part of the style's content, so a const style can be shared
    // as well.
    auto *counted = const_cast<QdlStyle *>(style);
    ++counted->ref_count;
    return counted;
}

void mstyle_unref(QdlStyle *style)
{
    g_return_if_fail(style != nullptr);
    g_return_if_fail(style->ref_count > 0);
    if (--style->ref_count > 0)
        return;
    // The links own a reference, so a count of zero with links left means that somebody gave back
    // one too many. The record is then reported and not freed, since the sheet still points to it.
    g_return_if_fail(style->link_count == 0);
    g_return_if_fail(style->linked_sheet == nullptr);
    style->~QdlStyle();
    qdl_mem_chunk_free(pool, style);
}

// ---- Elements

static void put(QdlStyle *style, MStyleElementType t, Element element)
{
    g_return_if_fail(style != nullptr);
    // The element came by value, so it holds its own reference before the old content of the slot
    // is let go. That makes it fine to put an element back into the style it came from.
    style->elements[t] = std::move(element);
    // The range has to cover underline and strikethrough as well as name, bold, italic and size,
    // because the cached attributes contain them. Colours are in neither cache and need no reset.
    if (t >= MSTYLE_FONT_NAME && t <= MSTYLE_FONT_SIZE) {
        style->font = {};
        style->attrs = {};
    }
}

bool mstyle_is_element_set(const QdlStyle *style, MStyleElementType t)
{
    g_return_val_if_fail(style != nullptr, false);
    g_return_val_if_fail(t > 0 && t < MSTYLE_ELEMENT_MAX, false);
    return is_set(style->elements[t]);
}

bool mstyle_is_element_conflict(const QdlStyle *style, MStyleElementType t)
{
    g_return_val_if_fail(style != nullptr, false);
    g_return_val_if_fail(t > 0 && t < MSTYLE_ELEMENT_MAX, false);
    return std::holds_alternative<Conflict>(style->elements[t]);
}

void mstyle_unset_element(QdlStyle *style, MStyleElementType t)
{
    g_return_if_fail(t > 0 && t < MSTYLE_ELEMENT_MAX);
    put(style, t, Unset());
}

void mstyle_replace_element(const QdlStyle *src, QdlStyle *dst, MStyleElementType t)
{
    g_return_if_fail(src != nullptr);
    g_return_if_fail(t > 0 && t < MSTYLE_ELEMENT_MAX);
    // Copies the slot in whatever state it is, so an unset or conflicting element in `src` makes
    // the one in `dst` unset or conflicting too.
    put(dst, t, src->elements[t]);
}

// A conflict counts as content here, although mstyle_is_element_set() says false for it.
bool mstyle_empty(const QdlStyle *style)
{
    g_return_val_if_fail(style != nullptr, false);
    for (const Element &element : style->elements)
        if (!std::holds_alternative<Unset>(element))
            return false;
    return true;
}

// For styles that are about to be used on cells: conflicts belong only in the result of a
// comparison. Unset elements pass, so this doesn't prove that a style is complete.
bool mstyle_verify(const QdlStyle *style)
{
    g_return_val_if_fail(style != nullptr, false);
    for (const Element &element : style->elements)
        g_return_val_if_fail(!std::holds_alternative<Conflict>(element), false);
    return true;
}

bool mstyle_visible_in_blank(const QdlStyle *style)
{
    g_return_val_if_fail(style != nullptr, false);
    // Pattern 0 paints nothing, so a background colour alone doesn't make a blank cell visible.
    // Reading with get_if lets partial styles through without a complaint.
    if (const int *pattern = std::get_if<int>(&style->elements[MSTYLE_PATTERN]); pattern && *pattern > 0)
        return true;
    for (int t = MSTYLE_BORDER_TOP; t <= MSTYLE_BORDER_DIAGONAL; ++t)
        if (const auto *border = std::get_if<BorderRef>(&style->elements[t]);
            border && *border && style_border_visible_in_blank(border->get()))
            return true;
    return false;
}

// The elements that are a number, a flag or a choice.
#define NUMBER_ELEMENT(element, Type, getter, setter)                        \
    void setter(QdlStyle *style, Type content)                               \
    {                                                                        \
        put(style, element, int(content));                                   \
    }                                                                        \
    Type getter(const QdlStyle *style)                                       \
    {                                                                        \
        g_return_val_if_fail(mstyle_is_element_set(style, element), Type()); \
        return Type(std::get<int>(style->elements[element]));                \
    }

// Each line makes a setter and a getter. Flags and enums are cast to int on the way in, because
// int is the alternative that the getter asks std::get for. When the element is unset or in
// conflict, the getter logs a critical message and returns false or the zero value of its type.
NUMBER_ELEMENT(MSTYLE_FONT_BOLD, bool, mstyle_get_font_bold, mstyle_set_font_bold)
NUMBER_ELEMENT(MSTYLE_FONT_ITALIC, bool, mstyle_get_font_italic, mstyle_set_font_italic)
NUMBER_ELEMENT(MSTYLE_FONT_UNDERLINE, StyleUnderlineType, mstyle_get_font_uline, mstyle_set_font_uline)
NUMBER_ELEMENT(MSTYLE_FONT_STRIKETHROUGH, bool, mstyle_get_font_strike, mstyle_set_font_strike)
NUMBER_ELEMENT(MSTYLE_ALIGN_V, StyleVAlignFlags, mstyle_get_align_v, mstyle_set_align_v)
NUMBER_ELEMENT(MSTYLE_ALIGN_H, StyleHAlignFlags, mstyle_get_align_h, mstyle_set_align_h)
NUMBER_ELEMENT(MSTYLE_INDENT, int, mstyle_get_indent, mstyle_set_indent)
NUMBER_ELEMENT(MSTYLE_ROTATION, int, mstyle_get_rotation, mstyle_set_rotation)
NUMBER_ELEMENT(MSTYLE_WRAP_TEXT, bool, mstyle_get_wrap_text, mstyle_set_wrap_text)
NUMBER_ELEMENT(MSTYLE_SHRINK_TO_FIT, bool, mstyle_get_shrink_to_fit, mstyle_set_shrink_to_fit)
NUMBER_ELEMENT(MSTYLE_CONTENT_LOCKED, bool, mstyle_get_content_locked, mstyle_set_content_locked)
NUMBER_ELEMENT(MSTYLE_CONTENT_HIDDEN, bool, mstyle_get_content_hidden, mstyle_set_content_hidden)

void mstyle_set_pattern(QdlStyle *style, int pattern)
{
    // Both ends are allowed: 0 is no pattern and QUADREL_SHEET_PATTERNS is the last one.
    g_return_if_fail(pattern >= 0);
    g_return_if_fail(pattern <= QUADREL_SHEET_PATTERNS);
    put(style, MSTYLE_PATTERN, pattern);
}

int mstyle_get_pattern(const QdlStyle *style)
{
    g_return_val_if_fail(mstyle_is_element_set(style, MSTYLE_PATTERN), 0);
    return std::get<int>(style->elements[MSTYLE_PATTERN]);
}

void mstyle_set_color(QdlStyle *style, MStyleElementType t, StyleColor *col)
{
    g_return_if_fail(col != nullptr);
    // Takes over the caller's reference before the element is checked, so that it is also released
    // when `t` turns out not to be a colour.
    ColorRef color(col);
    if (!is_color(t))
        g_warning("Not a color element");
    else
        put(style, t, std::move(color));
}

// The returned colour is borrowed: the reference stays with the style, and a caller who wants to
// keep the colour needs one of its own.
StyleColor *mstyle_get_color(const QdlStyle *style, MStyleElementType t)
{
    g_return_val_if_fail(mstyle_is_element_set(style, t), nullptr);
    if (is_color(t))
        return std::get<ColorRef>(style->elements[t]).get();
    g_warning("Not a color element");
    return nullptr;
}

void mstyle_set_border(QdlStyle *style, MStyleElementType t, StyleBorder *border)
{
    // Takes over the reference, also when `t` is refused. A null border is accepted and makes the
    // element set but blank.
    BorderRef own(border);
    if (!is_border(t))
        g_warning("Not a border element");
    else
        put(style, t, std::move(own));
}

StyleBorder *mstyle_get_border(const QdlStyle *style, MStyleElementType t)
{
    g_return_val_if_fail(style != nullptr, nullptr);
    if (!is_border(t)) {
        g_warning("Not a border element");
        return nullptr;
    }
    // Unlike the other getters this one makes no complaint about a missing element: null stands
    // for unset, for a conflict and for a blank border alike.
    const auto *border = std::get_if<BorderRef>(&style->elements[t]);
    return border ? border->get() : nullptr;
}

void mstyle_set_font_name(QdlStyle *style, const char *name)
{
    g_return_if_fail(name != nullptr);
    put(style, MSTYLE_FONT_NAME, SharedText(name));
}

const char *mstyle_get_font_name(const QdlStyle *style)
{
    g_return_val_if_fail(mstyle_is_element_set(style, MSTYLE_FONT_NAME), nullptr);
    return std::get<SharedText>(style->elements[MSTYLE_FONT_NAME]).c_str();
}

void mstyle_set_font_size(QdlStyle *style, double size)
{
    g_return_if_fail(size >= 1.);
    // Kept as a float, so a size can come back slightly changed: 10.1 returns as about 10.1000004,
    // while 10.5 is exact. Comparing and hashing both use the float.
    put(style, MSTYLE_FONT_SIZE, float(size));
}

double mstyle_get_font_size(const QdlStyle *style)
{
    g_return_val_if_fail(mstyle_is_element_set(style, MSTYLE_FONT_SIZE), 12.0);
    return std::get<float>(style->elements[MSTYLE_FONT_SIZE]);
}

void mstyle_set_format(QdlStyle *style, StyleFormat *format)
{
    g_return_if_fail(format != nullptr);
    // Takes a further reference and leaves the caller's alone, unlike the setters for colours,
    // borders and validations.
    put(style, MSTYLE_FORMAT, FormatRef::share(format));
}

void mstyle_set_format_text(QdlStyle *style, const char *format)
{
    g_return_if_fail(format != nullptr);
    // The format made from the text is new here, so its reference goes straight to the element.
    put(style, MSTYLE_FORMAT, FormatRef(style_format_new_XL(format, false)));
}

StyleFormat *mstyle_get_format(const QdlStyle *style)
{
    g_return_val_if_fail(mstyle_is_element_set(style, MSTYLE_FORMAT), nullptr);
    return std::get<FormatRef>(style->elements[MSTYLE_FORMAT]).get();
}

// Takes over the reference. Null is allowed and means that the cell has no validation.
void mstyle_set_validation(QdlStyle *style, Validation *v)
{
    put(style, MSTYLE_VALIDATION, ValidationRef(v));
}

Validation *mstyle_get_validation(const QdlStyle *style)
{
    // Null can mean that there is no validation or, with a critical message, that the element
    // isn't set. A caller with a partial style should ask mstyle_is_element_set() first.
    g_return_val_if_fail(mstyle_is_element_set(style, MSTYLE_VALIDATION), nullptr);
    return std::get<ValidationRef>(style->elements[MSTYLE_VALIDATION]).get();
}

void mstyle_set_hlink(QdlStyle *style, QdlHLink *link)
{
    put(style, MSTYLE_HLINK, Ref(link));
}

QdlHLink *mstyle_get_hlink(const QdlStyle *style)
{
    g_return_val_if_fail(mstyle_is_element_set(style, MSTYLE_HLINK), nullptr);
    return std::get<Ref<QdlHLink>>(style->elements[MSTYLE_HLINK]).get();
}

void mstyle_set_input_msg(QdlStyle *style, QdlInputMsg *msg)
{
    put(style, MSTYLE_INPUT_MSG, Ref(msg));
}

QdlInputMsg *mstyle_get_input_msg(const QdlStyle *style)
{
    g_return_val_if_fail(mstyle_is_element_set(style, MSTYLE_INPUT_MSG), nullptr);
    return std::get<Ref<QdlInputMsg>>(style->elements[MSTYLE_INPUT_MSG]).get();
}

// Justified text has to be broken into lines, so either alignment turns wrapping on even when the
// flag is off. All three elements should be set, as the getters complain otherwise.
bool mstyle_get_effective_wrap_text(const QdlStyle *style)
{
    return mstyle_get_wrap_text(style) || mstyle_get_align_v(style) == VALIGN_JUSTIFY ||
           mstyle_get_align_h(style) == HALIGN_JUSTIFY;
}

// ---- Comparing

// All automatic colours are alike: which one a style has depends on its sheet.
static bool element_equal(const Element &a, const Element &b)
{
    // The colours are dereferenced without a test for null, which holds because mstyle_set_color()
    // refuses null.
    const auto *color_a = std::get_if<ColorRef>(&a), *color_b = std::get_if<ColorRef>(&b);
    return a == b || (color_a && color_b && (*color_a)->is_auto && (*color_b)->is_auto);
}

// Must give equal numbers for whatever element_equal() calls equal. The reverse isn't needed:
// unset, conflict and the number 0 all give 0, and the comparison tells them apart.
static uint64_t element_hash(const Element &element)
{
    if (const int *number = std::get_if<int>(&element))
        return unsigned(*number);
    // Cuts off the fraction: size 10 gives 970 and 10.5 gives 1018. Sizes very close to each other
    // may share a number, which costs no more than a comparison.
    if (const float *size = std::get_if<float>(&element))
        return uint64_t(*size * 97);
    // Automatic colours of different sheets are separate records but compare as equal, so their
    // address must not enter the hash.
    if (const auto *color = std::get_if<ColorRef>(&element); color && (*color)->is_auto)
        return 0;
    return std::visit(
        [](const auto &record) -> uint64_t {
            // Records count by their address, so a hash is good for this run of the program only
            // and must not be stored. Alternatives without a get() add nothing.
            if constexpr (requires { record.get(); })
                return reinterpret_cast<uintptr_t>(record.get());
            else
                return 0;
        },
        element);
}

static unsigned hash(const QdlStyle *style, int end)
{
    g_return_val_if_fail(style != nullptr, 0);
    uint64_t h = 0;
    // Begins after the marker positions and leaves out `end` itself. The rotation makes the order
    // matter, so the same content in two different elements doesn't cancel out. The multiplication
    // carries low bits upwards, which is why the upper half is returned: if a lone element hashes
    // to 1, h becomes 0x9e3779b97f4a7c15 and the result is 0x9e3779b9.
    for (int t = MSTYLE_COLOR_BACK; t < end; ++t)
        h = (std::rotl(h, 7) ^ element_hash(style->elements[t])) * 0x9e3779b97f4a7c15;
    return unsigned(h >> 32);
}

static bool equal(const QdlStyle *a, const QdlStyle *b, int end)
{
    g_return_val_if_fail(a != nullptr, false);
    g_return_val_if_fail(b != nullptr, false);
    if (a == b)
        return true;
    for (int t = MSTYLE_COLOR_BACK; t < end; ++t) {
        const Element &in_a = a->elements[t], &in_b = b->elements[t];
        if (!element_equal(in_a, in_b)) {
            // Warns only when one side is in conflict and the other has a value. Unset against
            // conflict is merely unequal, and two conflicts are equal and don't get here.
            if (std::holds_alternative<Conflict>(in_a) ? is_set(in_b)
                                                       : std::holds_alternative<Conflict>(in_b) && is_set(in_a))
                g_warning("%s mismatched types.", mstyle_names[t]);
            return false;
        }
    }
    return true;
}

bool mstyle_equal(const QdlStyle *a, const QdlStyle *b)
{
    return equal(a, b, MSTYLE_ELEMENT_MAX);
}

// Stops before MSTYLE_VALIDATION, so styles that differ only in that element or later ones are
// equal here. The order of the enum decides what is left out.
bool mstyle_equal_XL(const QdlStyle *a, const QdlStyle *b)
{
    return equal(a, b, MSTYLE_VALIDATION);
}

// Goes with mstyle_equal(). A style that serves as a key in a hash table mustn't change its
// elements while it is in there.
unsigned mstyle_hash(const QdlStyle *style)
{
    return hash(style, MSTYLE_ELEMENT_MAX);
}

// Goes with mstyle_equal_XL() and needs the same end: with mstyle_hash(), two styles that differ
// only in their validation would be equal but land in different places.
unsigned mstyle_hash_XL(const QdlStyle *style)
{
    return hash(style, MSTYLE_VALIDATION);
}

// For people: cells that were read from a file, or came back from another workbook, may have a record each for one rule.
static bool says_the_same(const Element &a, const Element &b)
{
    // Two nulls are already equal by element_equal(); a null against a real rule is a difference.
    const auto *rule_a = std::get_if<ValidationRef>(&a), *rule_b = std::get_if<ValidationRef>(&b);
    return element_equal(a, b) ||
           (rule_a && rule_b && *rule_a && *rule_b && validation_equal(rule_a->get(), rule_b->get()));
}

// Folds one more style into the running result, for showing what a selection has in common. Sizes
// 10, 10 and 12 leave 10, 10 and then a conflict, and a further 10 doesn't undo that. Start with
// an empty style or with a copy of the first one, since `accumulated` is changed in place.
void mstyle_compare(QdlStyle *accumulated, const QdlStyle *other)
{
    g_return_if_fail(accumulated != nullptr);
    g_return_if_fail(other != nullptr);
    for (int t = MSTYLE_COLOR_BACK; t < MSTYLE_ELEMENT_MAX; ++t) {
        const Element &mine = accumulated->elements[t], &theirs = other->elements[t];
        // A style that has no value for the element has no say, and a conflict is final.
        if (!is_set(theirs) || std::holds_alternative<Conflict>(mine))
            continue;
        // Conflicts were skipped above, so this means unset: the first value to come along is
        // taken over.
        if (!is_set(mine))
            put(accumulated, MStyleElementType(t), theirs);
        else if (!says_the_same(mine, theirs))
            put(accumulated, MStyleElementType(t), Conflict());
    }
}

// ---- Links to a sheet

// Takes over the reference, and gives a record that nobody else holds.
static QdlStyle *sole_record(QdlStyle *style)
{
    if (style->ref_count == 1)
        return style;
    // Gives back the caller's reference at the end of the function, after the copy is made. The
    // others who hold the record keep it unchanged.
    const OwnedStyle shared(style);
    return mstyle_copy(style);
}

// Takes over the reference and returns the style to use from then on, which may be another record.
// Automatic colours that belong to a different sheet, in the pattern and the borders, are
// exchanged for this sheet's; if there are none, the same record comes back.
QdlStyle *mstyle_with_sheet_colors(QdlStyle *style, const Sheet *sheet)
{
    const ColorRef sheet_color(sheet_style_get_auto_pattern_color(sheet));
    const auto is_foreign = [&](StyleColor *color) { return color->is_auto && color != sheet_color.get(); };
    const auto replace = [&](int t, Element element) {
        // Copies on the first write only: after that the record has one holder, and further
        // replacements go into it directly. The outer `style` changes with it, so pointers into
        // the old record must not be used after a replacement.
        style = sole_record(style);
        put(style, MStyleElementType(t), std::move(element));
    };

    const auto *pattern = std::get_if<ColorRef>(&style->elements[MSTYLE_COLOR_PATTERN]);
    if (pattern && is_foreign(pattern->get()))
        replace(MSTYLE_COLOR_PATTERN, sheet_color);
    for (int t = MSTYLE_BORDER_TOP; t <= MSTYLE_BORDER_DIAGONAL; ++t) {
        // Read through `style` on each turn, because an earlier replacement may have moved on to a
        // new record.
        const StyleBorder *border = mstyle_get_border(style, MStyleElementType(t));
        // A border without a line shows no colour, so the shared empty one is left in place. For
        // the others the slot number gives the location: the borders must stand in the same order
        // in both enums, with the top at 0.
        if (border && border->line_type != STYLE_BORDER_NONE && is_foreign(border->color))
            replace(t, BorderRef(style_border_fetch(
                           border->line_type, style_color_ref(sheet_color.get()),
                           style_border_get_orientation(StyleBorderLocation(t - MSTYLE_BORDER_TOP)))));
    }
    return style;
}

QdlStyle *mstyle_link_sheet(QdlStyle *style, Sheet *sheet)
{
    g_return_val_if_fail(style != nullptr, nullptr);
    // The sheet and the number of links are stored in the record itself, so it can't be shared
    // with holders outside: another one of them might link it to a different sheet. A copy has no
    // links, which is what the checks below expect.
    style = sole_record(mstyle_with_sheet_colors(style, sheet));
    g_return_val_if_fail(style->link_count == 0, style);
    g_return_val_if_fail(style->linked_sheet == nullptr, style);
    style->linked_sheet = sheet;
    // The caller's reference now belongs to the links, and the caller holds the first of these.
    style->link_count = 1;
    return style;
}

void mstyle_link(QdlStyle *style)
{
    mstyle_link_multiple(style, 1);
}

void mstyle_link_multiple(QdlStyle *style, int count)
{
    // Only a record that a sheet already has can get more links; the first comes from
    // mstyle_link_sheet(). The reference count doesn't change: one link and 3 more make 4, and the
    // fourth mstyle_unlink() gives back the one reference.
    g_return_if_fail(style->link_count > 0);
    style->link_count += count;
}

void mstyle_unlink(QdlStyle *style)
{
    g_return_if_fail(style->link_count > 0);
    if (--style->link_count > 0)
        return;
    // The order matters. The sheet has to forget the record while it still exists and still names
    // its sheet; then linked_sheet must be null, or mstyle_unref() refuses to free the record. If
    // somebody else holds a reference, the style lives on without a sheet and can be linked again.
    sheet_style_unlink(style->linked_sheet, style);
    style->linked_sheet = nullptr;
    mstyle_unref(style);
}

// ---- Fonts and text attributes

StyleFont *mstyle_get_font(const QdlStyle *style, PangoContext *context, double zoom)
{
    g_return_val_if_fail(style != nullptr, nullptr);
    ForZoom<FontRef> &cached = style->font;
    // One zoom is remembered at a time, so asking for two zooms in turn makes the font anew each
    // time.
    if (!cached.made || cached.zoom != zoom) {
        // Partial styles are welcome here: an element that is unset or in conflict gets the
        // fallback below, and bold and italic count as off.
        const auto set = [&](MStyleElementType t) { return is_set(style->elements[t]); };
        cached = {FontRef(style_font_new(context, set(MSTYLE_FONT_NAME) ? mstyle_get_font_name(style) : "Albany",
                                         set(MSTYLE_FONT_SIZE) ? mstyle_get_font_size(style) : 10.0, zoom,
                                         set(MSTYLE_FONT_BOLD) && mstyle_get_font_bold(style),
                                         set(MSTYLE_FONT_ITALIC) && mstyle_get_font_italic(style))),
                  zoom};
    }
    // The caller gets a reference of its own and has to release it. The cached one can go at the
    // next change of a font element or of the zoom.
    return style_font_ref(cached.made.get());
}

PangoAttrList *mstyle_get_pango_attrs(const QdlStyle *style, PangoContext *context, double zoom)
{
    g_return_val_if_fail(style != nullptr, nullptr);
    ForZoom<AttrsRef> &cached = style->attrs;
    if (!cached.made || cached.zoom != zoom) {
        cached = {AttrsRef(pango_attr_list_new()), zoom};
        PangoAttrList *attrs = cached.made.get();
        // Underline and strikethrough have to be set, unlike the elements of the font. The cast
        // requires StyleUnderlineType to use Pango's numbers.
        if (const StyleUnderlineType underline = mstyle_get_font_uline(style); underline != UNDERLINE_NONE)
            pango_attr_list_insert(attrs, pango_attr_underline_new(PangoUnderline(underline)));
        if (mstyle_get_font_strike(style))
            pango_attr_list_insert(attrs, pango_attr_strikethrough_new(true));
        // Pango copies the description into the attribute, so the font can be released at the end
        // of this block.
        const OwnedFont font(mstyle_get_font(style, context, zoom));
        pango_attr_list_insert(attrs, pango_attr_font_desc_new(font->font_descr));
    }
    // The list is the cached one with one more reference, so a caller who wants to add attributes
    // must copy it first.
    return pango_attr_list_ref(cached.made.get());
}

PangoAttrList *mstyle_generate_attrs_full(const QdlStyle *style)
{
    // The colour is used without a test, so the style must have a foreground, and the other font
    // elements as well. No zoom is applied, and nothing is cached: the caller owns the new list.
    const RGB16 fore = mstyle_get_color(style, MSTYLE_COLOR_FORE)->color;
    PangoAttrList *attrs = pango_attr_list_new();
    // Pango wants the size in units of 1/PANGO_SCALE point: 10.5 becomes 10752. The list takes
    // over each attribute that is inserted.
    for (PangoAttribute *attribute :
         {pango_attr_family_new(mstyle_get_font_name(style)),
          pango_attr_size_new(int(mstyle_get_font_size(style) * PANGO_SCALE)),
          pango_attr_style_new(mstyle_get_font_italic(style) ? PANGO_STYLE_ITALIC : PANGO_STYLE_NORMAL),
          pango_attr_weight_new(mstyle_get_font_bold(style) ? PANGO_WEIGHT_BOLD : PANGO_WEIGHT_NORMAL),
          pango_attr_foreground_new(fore.red, fore.green, fore.blue),
          pango_attr_strikethrough_new(mstyle_get_font_strike(style)),
          pango_attr_underline_new(PangoUnderline(mstyle_get_font_uline(style)))})
        pango_attr_list_insert(attrs, attribute);
    return attrs;
}

void mstyle_set_from_pango_attribute(QdlStyle *style, const PangoAttribute *attr)
{
    const int number = reinterpret_cast<const PangoAttrInt *>(attr)->value; // for those that are one
    switch (attr->klass->type) {
    case PANGO_ATTR_FAMILY:
        mstyle_set_font_name(style, reinterpret_cast<const PangoAttrString *>(attr)->value);
        break;
    case PANGO_ATTR_STYLE:
        // Oblique text counts as not italic, as the style knows just the two cases.
        mstyle_set_font_italic(style, number == PANGO_STYLE_ITALIC);
        break;
    case PANGO_ATTR_WEIGHT:
        // Bold and anything heavier becomes bold; lighter weights, semibold among them, become
        // normal.
        mstyle_set_font_bold(style, number >= PANGO_WEIGHT_BOLD);
        break;
    case PANGO_ATTR_SIZE:
        // Undoes the scaling of mstyle_generate_attrs_full(): 10752 gives 10.5 again. A size below
        // 1 point is refused by the setter and leaves the old one.
        mstyle_set_font_size(style, double(reinterpret_cast<const PangoAttrSize *>(attr)->size) / PANGO_SCALE);
        break;
    case PANGO_ATTR_FOREGROUND:
        mstyle_set_color(style, MSTYLE_COLOR_FORE,
                         style_color_new_pango(&reinterpret_cast<const PangoAttrColor *>(attr)->color));
        break;
    case PANGO_ATTR_UNDERLINE:
        // Pango has further kinds of underline that a style can't express; they leave the element
        // as it was.
        if (number >= UNDERLINE_NONE && number <= UNDERLINE_DOUBLE)
            mstyle_set_font_uline(style, StyleUnderlineType(number));
        break;
    case PANGO_ATTR_STRIKETHROUGH:
        mstyle_set_font_strike(style, number != 0);
        break;
    default:
        break;
    }
}

// ---- What a style means for cells

StyleHAlignFlags style_default_halign(const QdlStyle *style, const Cell *cell)
{
    const StyleHAlignFlags align = mstyle_get_align_h(style);
    // A chosen alignment settles it without a look at the cell, so the cell may be null in that
    // case only.
    if (align != HALIGN_GENERAL)
        return align;
    g_return_val_if_fail(cell != nullptr, HALIGN_RIGHT);
    // The formula itself is text, whatever type its result has.
    if (cell_shows_formula(cell))
        return HALIGN_LEFT;
    const Value *value = cell->value;
    Value number;
    // An array is shown by its top left element, which may be an array again. An empty array ends
    // the loop as it is and is aligned left by the default case.
    while (value && value->type == VALUE_ARRAY && value->v_array.x > 0 && value->v_array.y > 0)
        value = value_array_peek(value, 0, 0, &number);
    // A cell without a value is treated like a number and goes to the right.
    switch (value ? value->type : VALUE_FLOAT) {
    case VALUE_FLOAT:
    case VALUE_INTEGER:
        return HALIGN_RIGHT;
    case VALUE_BOOLEAN:
    case VALUE_ERROR:
        return HALIGN_CENTER;
    default:
        return HALIGN_LEFT;
    }
}

SpanUpdateFlags required_updates_for_style(const QdlStyle *style)
{
    // Looks at set elements only, so a partial style asks for no more work than its own changes
    // need, while a complete one asks for all of it.
    const auto any_set = [&](std::initializer_list<MStyleElementType> elements) {
        return std::any_of(elements.begin(), elements.end(),
                           [&](MStyleElementType t) { return mstyle_is_element_set(style, t); });
    };
    // The costlier group is tested first, and its flags include those of the second. Bold alone
    // asks for spans, rendering and row height; a foreground colour alone for spans and rendering;
    // a background colour alone for none of them.
    if (any_set({MSTYLE_FONT_SIZE, MSTYLE_FONT_NAME, MSTYLE_FONT_BOLD, MSTYLE_FONT_ITALIC, MSTYLE_INDENT,
                 MSTYLE_WRAP_TEXT, MSTYLE_ALIGN_H, MSTYLE_ALIGN_V})) // a text may wrap elsewhere then
        return SPAN_UPDATE_SPANS | SPAN_UPDATE_RERENDER | SPAN_UPDATE_ROW_HEIGHT;
    if (any_set({MSTYLE_FORMAT, MSTYLE_FONT_STRIKETHROUGH, MSTYLE_FONT_UNDERLINE, MSTYLE_COLOR_FORE}))
        return SPAN_UPDATE_SPANS | SPAN_UPDATE_RERENDER;
    return SPAN_UPDATE_NONE;
}

// ---- For people who look for faults

static std::string element_to_string(const QdlStyle *style, MStyleElementType t)
{
    const char *name = mstyle_names[t];
    const auto color = [&](const char *what) {
        const RGB16 c = mstyle_get_color(style, t)->color;
        return text_printf("\t%s col %hx:%hx:%hx\n", what, c.red, c.green, c.blue);
    };
    const auto flag = [](bool on, const char *what) { return text_printf("\t%s%s\n", on ? "" : "not ", what); };
    // Has to come before the getters, which would complain about a conflict and return a
    // substitute.
    if (mstyle_is_element_conflict(style, t))
        return text_printf("\t%s\n", mstyle_names[MSTYLE_ELEMENT_CONFLICT]);
    if (is_border(t)) {
        const StyleBorder *border = mstyle_get_border(style, t);
        return border ? text_printf("\t%s %d\n", name, border->line_type) : text_printf("\t%s blank\n", name);
    }
    // Indexed by StyleUnderlineType, so the order must follow that enum.
    static const char *const underlines[] = {"not", "single", "double"};
    switch (t) {
    case MSTYLE_COLOR_BACK:
        return color("background");
    case MSTYLE_COLOR_PATTERN:
        return color("pattern");
    case MSTYLE_COLOR_FORE:
        return color("foregnd");
    case MSTYLE_PATTERN:
        return text_printf("\tpattern %d\n", mstyle_get_pattern(style));
    case MSTYLE_FONT_NAME:
        return text_printf("\tname '%s'\n", mstyle_get_font_name(style));
    case MSTYLE_FONT_BOLD:
        return flag(mstyle_get_font_bold(style), "bold");
    case MSTYLE_FONT_ITALIC:
        return flag(mstyle_get_font_italic(style), "italic");
    case MSTYLE_FONT_STRIKETHROUGH:
        return flag(mstyle_get_font_strike(style), "strikethrough");
    case MSTYLE_FONT_UNDERLINE:
        return text_printf("\t%s underline\n", underlines[mstyle_get_font_uline(style)]);
    case MSTYLE_FONT_SIZE:
        return text_printf("\tsize %f\n", mstyle_get_font_size(style));
    case MSTYLE_FORMAT:
        return text_printf("\tformat '%s'\n", style_format_as_XL(mstyle_get_format(style), true).c_str());
    case MSTYLE_ALIGN_V:
        return text_printf("\tvalign %d\n", mstyle_get_align_v(style));
    case MSTYLE_ALIGN_H:
        return text_printf("\thalign %d\n", mstyle_get_align_h(style));
    case MSTYLE_INDENT:
        return text_printf("\tindent %d\n", mstyle_get_indent(style));
    case MSTYLE_ROTATION:
        return text_printf("\trotation %d\n", mstyle_get_rotation(style));
    case MSTYLE_WRAP_TEXT:
        return text_printf("\twrap text %d\n", mstyle_get_wrap_text(style));
    case MSTYLE_SHRINK_TO_FIT:
        return text_printf("\tshrink to fit %d\n", mstyle_get_shrink_to_fit(style));
    case MSTYLE_CONTENT_LOCKED:
        return text_printf("\tlocked %d\n", mstyle_get_content_locked(style));
    case MSTYLE_CONTENT_HIDDEN:
        return text_printf("\thidden %d\n", mstyle_get_content_hidden(style));
    case MSTYLE_VALIDATION:
        return text_printf("\tvalidation %p\n", static_cast<void *>(mstyle_get_validation(style)));
    case MSTYLE_HLINK:
        return text_printf("\thlink %p\n", static_cast<void *>(mstyle_get_hlink(style)));
    case MSTYLE_INPUT_MSG:
        return text_printf("\tinput msg %p\n", static_cast<void *>(mstyle_get_input_msg(style)));
    default:
        return "";
    }
}

std::string mstyle_to_string(const QdlStyle *style)
{
    g_return_val_if_fail(style != nullptr, "(null)");
    std::string text = "Elements : ";
    // Starts at 0, so the marker positions are listed as well. They normally show as a dot, like
    // any unset element, which keeps the position of a line equal to the number of its element.
    for (int t = 0; t < MSTYLE_ELEMENT_MAX; ++t)
        text += std::holds_alternative<Unset>(style->elements[t])
                    ? ".\n"
                    : element_to_string(style, MStyleElementType(t)) + " ";
    return text;
}

void mstyle_dump(const QdlStyle *style)
{
    fprintf(stderr, "Style Refs %d\n%s\n", style->ref_count, mstyle_to_string(style).c_str());
}

void mstyle_init()
{
    // Must run before the first style is made, since new_record() takes its memory from here.
    pool = qdl_mem_chunk_new("mstyle pool", sizeof(QdlStyle), 16256);
}

void mstyle_shutdown()
{
    // Each style that is left is printed in full, which reads its colours, format and other
    // records. So this has to run while those still exist, and after everybody has given back
    // their styles.
    qdl_mem_chunk_foreach_leak(
        pool,
        [](void *record, void *) {
            fprintf(stderr, "Leaking mstyle at %p.\n", record);
            mstyle_dump(static_cast<QdlStyle *>(record));
        },
        nullptr);
    qdl_mem_chunk_destroy(pool, false);
    pool = nullptr;
}
