#include "core/format/format.h"

#include "base/text.h"
#include "core/format/format_list.h"
#include "core/format/format_parts.h"
#include "core/format/recognise.h"

#include <glib/gi18n-lib.h>

#include <cerrno>
#include <cmath>
#include <cstring>
#include <string_view>
#include <unordered_map>

static std::unordered_map<std::string_view, StyleFormat *> formats; // by the records' own texts; they aren't owned

// ---- Colours that a section can name

static struct {
    const char *name;
    OwnedColor color;
} colors[] = {{N_("Black"), {}},   {N_("Blue"), {}}, {N_("Cyan"), {}},  {N_("Green"), {}},
              {N_("Magenta"), {}}, {N_("Red"), {}},  {N_("White"), {}}, {N_("Yellow"), {}}};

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

const char *format_color_translate(std::string_view name, bool to_localized)
{
    for (const auto &c : colors)
        if (qdl_ascii_strcase_equal(name, to_localized ? c.name : _(c.name)))
            return to_localized ? _(c.name) : c.name;
    return nullptr;
}

// ---- Sections

// "<=5" and its like. What is no number compares with 0.
static bool read_condition(std::string_view group, FormatSection &section)
{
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
        section.suppress_minus |= (s.kind == RESTRICT_LT && section.restriction_value <= 0) ||
                                  (s.kind == RESTRICT_LTE && section.restriction_value < 0);
        return true;
    }
    return false;
}

bool format_group_is_elapsed(std::string_view group)
{
    const char first = group.empty() ? 0 : g_ascii_tolower(group[0]);
    if (first != 'h' && first != 'm' && first != 's')
        return false;
    for (const char c : group)
        if (g_ascii_tolower(c) != first)
            return false;
    return true;
}

static const char *behind_run(const char *p)
{
    const char letter = g_ascii_tolower(*p);
    while (g_ascii_tolower(*p) == letter)
        ++p;
    return p;
}

// The next code, as format_next_date_code gives it; `p` moves to where it stands.
static char find_date_code(const char *&p)
{
    for (; *p && *p != ';'; ++p) {
        if (*p == '"') {
            p = strchr(p + 1, '"');
            if (!p)
                return 0;
        } else if (*p == '\\' || *p == '_' || *p == '*') {
            if (!*++p)
                return 0;
        } else if (*p == '[') {
            const char *end = strchr(p, ']');
            if (!end)
                return 0;
            if (format_group_is_elapsed(std::string_view(p + 1, size_t(end - p - 1))))
                return g_ascii_tolower(*++p);
            p = end;
        } else if (strchr("ymdhsap", g_ascii_tolower(*p))) {
            return g_ascii_tolower(*p);
        }
    }
    return 0;
}

char format_next_date_code(const char *p)
{
    return find_date_code(p);
}

bool format_m_is_minutes(int run, char before, const char *behind)
{
    return run < 3 && (before == 'h' || format_next_date_code(behind) == 's');
}

// Says whether the section shows a day, a time or both.
static void read_date_codes(FormatSection &section)
{
    if (section.format.find("General") != std::string::npos)
        return;
    const char *p = section.format.c_str();
    char before = 0;
    while (const char code = find_date_code(p)) {
        const bool elapsed = p > section.format.c_str() && p[-1] == '[';
        const char *behind = behind_run(p);
        if (elapsed || code == 'h' || code == 's' ||
            (code == 'm' && format_m_is_minutes(int(behind - p), before, behind)))
            section.has_time = true;
        else if (code != 'a' && code != 'p')
            section.has_date = true;
        before = code;
        p = behind;
    }
}

// Reads one section and returns the place of the semicolon or the end behind it. Quoted text and bracket groups say
// nothing about dates, but a semicolon ends a section even between quotes.
static const char *read_section(const char *p, FormatSection &section)
{
    const char *begin = nullptr;
    bool quoted = false;
    while (*p && *p != ';') {
        const char *at = p;
        bool consumed = false;
        if (quoted || *p == '"') {
            quoted ^= *p++ == '"';
        } else if (*p == '[') {
            const char *end = p + 1;
            while (*end && *end != ']')
                end += *end == '\\' && end[1] ? 2 : 1;
            const std::string_view group(p + 1, size_t(end - p - 1));
            if (read_condition(group, section)) {
                consumed = true;
            } else if (format_group_is_elapsed(group)) {
                section.elapsed_time |= group.size() == 1;
            } else if (StyleColor * color; !group.starts_with('$') && !section.color && (color = color_named(group))) {
                section.color.reset(style_color_ref(color));
                consumed = true;
            }
            p = *end ? end + 1 : end;
        } else if (*p == '/' && (p[1] == '?' || g_ascii_isdigit(p[1]))) {
            section.has_fraction = true;
            p += 2;
        } else if (*p == '\\') {
            p += p[1] ? 2 : 1;
        } else {
            const char c = g_ascii_tolower(*p++);
            section.want_am_pm |= (c == 'a' || c == 'p') && g_ascii_tolower(*p) == 'm';
            section.want_am_pm |= c == 'a' && *p == '/' && g_ascii_tolower(p[1]) == 'p';
        }
        if (!begin && !consumed)
            begin = at;
    }
    if (begin)
        section.format.assign(begin, p);
    else if (section.color || section.restriction_type != RESTRICT_NONE)
        section.format = "General";
    read_date_codes(section);
    section.suppress_minus |= section.has_date; // there are no days before the first one
    return p;
}

static std::vector<FormatSection> read_sections(const char *text)
{
    std::vector<FormatSection> sections;
    for (const char *p = text;; ++p) {
        p = read_section(p, sections.emplace_back());
        if (!*p)
            break;
    }
    const FormatRestriction usual[] = {sections.size() >= 3 ? RESTRICT_GT : RESTRICT_GTE, RESTRICT_LT, RESTRICT_EQ,
                                       RESTRICT_TEXT};
    for (size_t i = 0; i < sections.size(); ++i) {
        sections[i].has_condition = sections[i].restriction_type != RESTRICT_NONE;
        if (!sections[i].has_condition && i < std::size(usual))
            sections[i].restriction_type = usual[i];
    }
    return sections;
}

// ---- The records

StyleFormat *style_format_new_XL(const char *descriptor, bool delocalize)
{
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
    fmt->family = cell_format_classify(fmt, &fmt->family_info);
    if (fmt->family == FMT_MARKUP) {
        fmt->markup = pango_attr_list_new();
        qdl_format_parse_markup(fmt->markup, descriptor + 1);
    } else if (fmt->family != FMT_GENERAL) {
        fmt->sections = read_sections(descriptor);
    }
    formats[fmt->format] = fmt;
    return fmt;
}

StyleFormat *style_format_new_markup(PangoAttrList *markup, bool add_ref)
{
    auto *fmt = new StyleFormat;
    fmt->format = "@" + format_markup_text(markup);
    fmt->family = FMT_MARKUP;
    fmt->markup = add_ref ? pango_attr_list_ref(markup) : markup;
    if (fmt->format == "@") // none of the attributes can be written; this text is the program's text format
        return fmt;
    formats.erase(fmt->format); // the key must lie in the record that is found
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
    return a == b;
}

bool style_format_is_date(const StyleFormat *fmt)
{
    return !fmt->sections.empty() && fmt->sections.front().has_date;
}

bool style_format_is_date_or_time(const StyleFormat *fmt)
{
    return !fmt->sections.empty() && (fmt->sections.front().has_date || fmt->sections.front().has_time);
}

Value *value_shift_date(const Value *value, const StyleFormat *fmt, int days)
{
    const StyleFormat *shown_as = value->fmt && style_format_is_general(fmt) ? value->fmt : fmt;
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
enum { GENERAL, DATE, TIME, DATE_TIME, PERCENTAGE, MONEY, DEFAULT_COUNT };
} // namespace

static OwnedFormat defaults[DEFAULT_COUNT];

static StyleFormat *shared(int which)
{
    static const struct {
        FormatFamily family;
        size_t element;
    } places[] = {{FMT_GENERAL, 0}, {FMT_DATE, 0},       {FMT_TIME, 0},
                  {FMT_TIME, 4},    {FMT_PERCENTAGE, 1}, {FMT_CURRENCY, 2}};
    if (!defaults[which])
        defaults[which].reset(
            style_format_new_XL(cell_formats(places[which].family)[places[which].element].c_str(), false));
    return defaults[which].get();
}

StyleFormat *style_format_general()
{
    return shared(GENERAL);
}
StyleFormat *style_format_default_date()
{
    return shared(DATE);
}
StyleFormat *style_format_default_time()
{
    return shared(TIME);
}
StyleFormat *style_format_default_date_time()
{
    return shared(DATE_TIME);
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
    for (auto &format : defaults)
        format.reset();
    for (const auto &[text, fmt] : formats)
        g_printerr("Leaking qdl-format at %p [%s].\n", static_cast<void *>(fmt), fmt->format.c_str());
    formats.clear();
}
