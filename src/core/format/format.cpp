/*
 * Finds the record of a format by its canonical text, creates it when the text is new, and keeps
 * the few formats that other code borrows. A typed text is delocalized before the lookup; a new
 * one gets its family from cell_format_classify and its conditions, colours and flags from
 * read_sections. Holders count references, and the last release takes the record out of the table.
 * The named colours have to be set up by format_color_init before a format that uses one is read,
 * since sections take references to them.
 */
#include "core/format/format.h"

#include "base/text.h"
#include "core/format/format_list.h"
#include "core/format/format_parts.h"
#include "core/format/format_reader.h"
#include "core/format/quantity.h"
#include "core/format/recognise.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstring>
#include <string_view>
#include <unordered_map>

// Each key views the characters of its record's `format`, so that string must not change while the
// entry exists.
static std::unordered_map<std::string_view, StyleFormat *> formats; // by the records' own texts; they aren't owned

// ---- Colours that a section can name

static struct {
    const char *name;
    std::vector<std::string_view>
        words; // as people type it where the program speaks English to them, in folded letters
    OwnedColor color;
} colors[] = {
    {N_("Black"), {"schwarz", "noir", "nero", "negro", "preto", "zwart", "czarny", "svart"}, {}},
    {N_("Blue"), {"blau", "bleu", "blu", "azul", "blauw", "niebieski", "blå"}, {}},
    {N_("Cyan"), {"zyan", "ciano", "cian", "cyaan", "błękitny"}, {}},
    {N_("Green"), {"grün", "vert", "verde", "groen", "zielony", "grön"}, {}},
    {N_("Magenta"), {}, {}},
    {N_("Red"), {"rot", "rouge", "rosso", "rojo", "vermelho", "rood", "czerwony", "röd"}, {}},
    {N_("White"), {"weiss", "blanc", "bianco", "blanco", "branco", "wit", "biały", "vit"}, {}},
    {N_("Yellow"), {"gelb", "jaune", "giallo", "amarillo", "amarelo", "geel", "żółty", "gul"}, {}},
};

void format_color_init()
{
    for (auto &c : colors)
        c.color.reset(style_color_new_name(c.name));
}

void format_color_shutdown()
{
    for (auto &c : colors)
        c.color.reset();
}

static StyleColor *color_named(std::string_view name)
{
    for (const auto &c : colors)
        if (qdl_ascii_strcase_equal(name, c.name))
            return c.color.get();
    return nullptr;
}

// Towards the localized name only the English one is accepted. The other way the translated name
// is tried first, then the words of other languages. Null means that no colour has this name.
const char *format_color_translate(std::string_view name, bool to_localized)
{
    for (const auto &c : colors)
        if (qdl_ascii_strcase_equal(name, to_localized ? c.name : _(c.name)))
            return to_localized ? _(c.name) : c.name;
    if (to_localized)
        return nullptr;
    // Folding also turns "Weiß" into "weiss", which is how the table has it.
    const OwnedText word(g_utf8_casefold(name.data(), gssize(name.size())));
    for (const auto &c : colors)
        if (std::ranges::find(c.words, word.get()) != c.words.end())
            return c.name;
    return nullptr;
}

// ---- Sections

// "<=5" and its like. What is no number compares with 0.
static void read_condition(std::string_view group, FormatSection &section)
{
    // The signs of two characters come before those of one; otherwise "<=5" would be taken as "<"
    // followed by "=5", which reads as 0.
    static const struct {
        const char *sign;
        FormatRestriction kind;
    } signs[] = {{"<=", RESTRICT_LTE}, {"<>", RESTRICT_NE}, {"<", RESTRICT_LT},
                 {">=", RESTRICT_GTE}, {">", RESTRICT_GT},  {"=", RESTRICT_EQ}};
    for (const auto &s : signs) {
        if (!group.starts_with(s.sign))
            continue;
        const std::string number(group.substr(strlen(s.sign)));
        errno = 0;
        const double value = g_ascii_strtod(number.c_str(), nullptr);
        section.restriction_type = s.kind;
        section.restriction_value = errno == ERANGE && std::isinf(value) ? 0 : value;
        // "[<0]" and "[<=-5]" admit only negative numbers, so the section's own text can say that
        // they are negative. "[<=0]" admits 0 as well and doesn't count.
        section.suppress_minus |= (s.kind == RESTRICT_LT && section.restriction_value <= 0) ||
                                  (s.kind == RESTRICT_LTE && section.restriction_value < 0);
        return;
    }
}

// Reads one section up to its end. Colours and conditions before its text are no part of it.
static void read_section(FormatReader &reader, FormatSection &section)
{
    // Where the section's text starts: at the first piece that wasn't consumed. A condition behind
    // it takes effect too, but stays in the text.
    const char *begin = nullptr;
    bool shows_number = false;
    for (FormatPiece piece; (piece = reader.next()).kind != FormatPieceKind::END;) {
        bool consumed = false;
        shows_number |= piece.kind == FormatPieceKind::DIGITS || piece.kind == FormatPieceKind::GENERAL ||
                        piece.kind == FormatPieceKind::VALUE || piece.kind == FormatPieceKind::EXPONENT ||
                        piece.elapsed;
        switch (piece.kind) {
        case FormatPieceKind::CONDITION:
            read_condition(piece.inside, section);
            consumed = true;
            break;
        case FormatPieceKind::COLOR:
            // Only the first colour with a known name is taken; a second one or an unknown name
            // stays in the text.
            if (StyleColor *color = section.color ? nullptr : color_named(piece.inside)) {
                section.color.reset(style_color_ref(color));
                consumed = true;
            }
            break;
        case FormatPieceKind::SLASH:
            section.has_fraction |= !piece.inside.empty();
            break;
        case FormatPieceKind::YEAR:
        case FormatPieceKind::MONTH:
        case FormatPieceKind::DAY:
            section.has_date = true;
            break;
        case FormatPieceKind::SECOND:
            if (section.second_decimals == 0)
                section.second_decimals = piece.decimals;
            [[fallthrough]];
        case FormatPieceKind::HOUR:
        case FormatPieceKind::MINUTE:
            section.has_time = true;
            section.elapsed_time |= piece.elapsed && piece.inside.size() == 1;
            break;
        case FormatPieceKind::HALF_OF_DAY:
            section.want_am_pm |= piece.all.size() > 1;
            break;
        default:
            break;
        }
        if (!begin && !consumed)
            begin = piece.all.data();
    }
    // "[Red]" alone shows the number as General in red, while a wholly empty section keeps its
    // empty text.
    if (begin)
        section.format.assign(begin, reader.place());
    else if (section.color || section.restriction_type != RESTRICT_NONE)
        section.format = "General";
    section.suppress_minus |= section.has_date || section.want_am_pm || // there are no days before the first one
                              !(shows_number || section.has_time);
}

static std::vector<FormatSection> read_sections(const char *text)
{
    std::vector<FormatSection> sections;
    FormatReader reader(text);
    // The loop reads before it asks for another section, so an empty text still gives one and
    // front() is valid.
    do
        read_section(reader, sections.emplace_back());
    while (reader.next_section());
    // With three sections zero belongs to the third, so "0;-0" is split into >=0 and <0, but
    // "0;-0;0" into >0, <0 and =0. A fourth is for texts, and further ones get no condition.
    const FormatRestriction usual[] = {sections.size() >= 3 ? RESTRICT_GT : RESTRICT_GTE, RESTRICT_LT, RESTRICT_EQ,
                                       RESTRICT_TEXT};
    for (size_t i = 0; i < sections.size(); ++i) {
        // Has to be noted before the usual restriction is filled in, after which written and
        // implied ones look alike.
        sections[i].has_condition = sections[i].restriction_type != RESTRICT_NONE;
        if (!sections[i].has_condition && i < std::size(usual))
            sections[i].restriction_type = usual[i];
    }
    // The second section says itself how negative numbers look, unless the first one's condition leaves others to it as well.
    if (sections.size() > 1 && !sections[1].has_condition) {
        const FormatSection &first = sections[0];
        sections[1].suppress_minus |=
            (first.restriction_type == RESTRICT_GT || first.restriction_type == RESTRICT_GTE) &&
            first.restriction_value == 0;
        if (sections[1].suppress_minus && sections[1].format == "-General") // the plain number has its sign
            sections[1].format = "General";
    }
    return sections;
}

// ---- The records

StyleFormat *style_format_new_XL(const char *descriptor, bool delocalize)
{
    // Declared out here because `descriptor` may point into it until the end of the function.
    std::string canonical;
    if (!descriptor) {
        g_warning("Invalid format descriptor string, using General");
        descriptor = "General";
    } else if (delocalize) {
        canonical = style_format_delocalize(descriptor);
        descriptor = canonical.c_str();
    }
    if (auto known = formats.find(descriptor); known != formats.end())
        return style_format_ref(known->second);

    auto *fmt = new StyleFormat;
    fmt->format = descriptor;
    // General and markup formats get no sections, which is why the tests for dates ask for an
    // empty list first.
    fmt->family = cell_format_classify(fmt, &fmt->family_info);
    if (fmt->family == FMT_MARKUP) {
        fmt->markup = pango_attr_list_new();
        qdl_format_parse_markup(fmt->markup, descriptor + 1);
    } else if (fmt->family != FMT_GENERAL) {
        fmt->sections = read_sections(descriptor);
    }
    // The key has to view the record's own string and not `descriptor`, whose characters belong to
    // the caller or to `canonical`.
    formats[fmt->format] = fmt;
    return fmt;
}

// Without `add_ref` the caller's reference to the attributes passes to the record.
StyleFormat *style_format_new_markup(PangoAttrList *markup, bool add_ref)
{
    auto *fmt = new StyleFormat;
    fmt->format = "@" + format_markup_text(markup);
    fmt->family = FMT_MARKUP;
    fmt->markup = add_ref ? pango_attr_list_ref(markup) : markup;
    if (fmt->format == "@") // none of the attributes can be written; this text is the program's text format
        return fmt;
    formats.erase(fmt->format); // the key must lie in the record that is found
    // A record that had this text before stays valid for its holders; it just isn't found by the
    // text any more.
    formats[fmt->format] = fmt;
    return fmt;
}

StyleFormat *style_format_ref(StyleFormat *fmt)
{
    g_return_val_if_fail(fmt != nullptr, nullptr);
    ++fmt->ref_count;
    return fmt;
}

void style_format_unref(StyleFormat *fmt)
{
    if (!fmt)
        return;
    g_return_if_fail(fmt->ref_count > 0);
    if (--fmt->ref_count > 0)
        return;
    // The table may hold a different record for this text, put there by style_format_new_markup.
    // Only the record's own entry is removed, and before the delete, since its key lies in the
    // record.
    if (auto known = formats.find(fmt->format); known != formats.end() && known->second == fmt)
        formats.erase(known);
    if (fmt->markup)
        pango_attr_list_unref(fmt->markup);
    delete fmt;
}

bool style_format_equal(const StyleFormat *a, const StyleFormat *b)
{
    g_return_val_if_fail(a != nullptr, false);
    g_return_val_if_fail(b != nullptr, false);
    // style_format_new_XL gives the same record for the same text, so the pointers tell.
    return a == b;
}

bool style_format_is_date(const StyleFormat *fmt)
{
    // The first section decides for the whole format.
    return !fmt->sections.empty() && fmt->sections.front().has_date;
}

bool style_format_lacks_year(const StyleFormat *fmt)
{
    return style_format_is_date(fmt) && fmt->format.find('y') == std::string::npos;
}

bool style_format_lacks_day(const StyleFormat *fmt)
{
    return style_format_is_date(fmt) && fmt->format.find('d') == std::string::npos;
}

bool style_format_is_date_or_time(const StyleFormat *fmt)
{
    return !fmt->sections.empty() && (fmt->sections.front().has_date || fmt->sections.front().has_time);
}

Value *value_shift_date(const Value *value, const StyleFormat *fmt, int days)
{
    // Under a General format the value's own one decides whether a day is shown.
    const StyleFormat *shown_as = value->fmt && style_format_is_general(fmt) ? value->fmt : fmt;
    // A shift of 0, a format without a date and a value that is no number all give an unchanged
    // copy, so the caller owns the result in every case.
    if (!days || !style_format_is_date(shown_as) || (value->type != VALUE_INTEGER && value->type != VALUE_FLOAT))
        return value_dup(value);
    Value *shifted =
        value->type == VALUE_INTEGER ? value_new_int(value->v_int + days) : value_new_float(value->v_float + days);
    value_set_fmt(shifted, value->fmt);
    return shifted;
}

// ---- The formats that everybody shares

namespace
{
// Index into both `defaults` and the rows of `places`, so the order has to be the same there.
enum { GENERAL, DATE, TIME, DATE_TIME, PERCENTAGE, MONEY, DEFAULT_COUNT };
} // namespace

static OwnedFormat defaults[DEFAULT_COUNT];

// The lists follow the locale. Who borrowed a format before may still use it.
static std::vector<OwnedFormat> former_defaults;

static StyleFormat *shared(int which, const std::string &home = {})
{
    static const struct {
        FormatFamily family;
        // Position in the family's list from cell_formats: time 4 is a date with a time,
        // percentage 1 is "0.00%", and currency 2 has no decimals and shows negative amounts red
        // in parentheses.
        size_t element;
    } places[] = {{FMT_GENERAL, 0}, {FMT_DATE, 0},       {FMT_TIME, 0},
                  {FMT_TIME, 4},    {FMT_PERCENTAGE, 1}, {FMT_CURRENCY, 2}};
    OwnedFormat &format = defaults[which];
    if (format && which == GENERAL)
        return format.get();
    const std::string &text = home.empty() ? cell_formats(places[which].family)[places[which].element] : home;
    // A change of the locale shows as a different text. The old format goes to former_defaults
    // only if it isn't there yet, so switching to and fro doesn't make that list grow each time.
    if (!format || format->format != text) {
        if (format && !std::ranges::count(former_defaults, format))
            former_defaults.push_back(std::move(format));
        format.reset(style_format_new_XL(text.c_str(), false));
    }
    return format.get();
}

StyleFormat *style_format_general()
{
    return shared(GENERAL);
}
StyleFormat *style_format_default_date()
{
    return shared(DATE, cell_formats_home().date);
}
StyleFormat *style_format_default_time()
{
    return shared(TIME, cell_formats_home().time);
}
StyleFormat *style_format_default_date_time()
{
    const HomeFormats &home = cell_formats_home();
    // Unless both halves are known, the empty text makes `shared` fall back on the built-in list.
    return shared(DATE_TIME, home.date.empty() || home.time.empty() ? "" : home.date + " " + home.time);
}
StyleFormat *style_format_default_percentage()
{
    return shared(PERCENTAGE);
}
StyleFormat *style_format_default_money()
{
    return shared(MONEY);
}

void number_format_init() {}

void number_format_shutdown()
{
    quantity_shutdown();
    // The shared formats have to be released before the table is searched, or they would be
    // reported as leaks themselves.
    for (auto &format : defaults)
        format.reset();
    former_defaults.clear();
    for (const auto &[text, fmt] : formats)
        g_printerr("Leaking qdl-format at %p [%s].\n", static_cast<void *>(fmt), fmt->format.c_str());
    formats.clear();
}
