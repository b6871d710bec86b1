#include "base/text.h"
#include "core/format/format.h"
#include "core/format/format_parts.h"
#include "core/format/locale_scope.h"

#include <glib/gi18n-lib.h>

#include <clocale>
#include <cstring>
#include <langinfo.h>

// ---- What the locale says, read when it is first asked for

static struct {
    bool loaded;
    std::string decimal, thousand, currency;
    bool currency_precedes, currency_space;
} info;

static std::optional<bool> month_first;
static const char *boolean_texts[2];
static unsigned generation;

static std::string converted(const char *text, const char *what, const char *otherwise)
{
    if (!text || !*text)
        return otherwise;
    const OwnedText utf8(g_locale_to_utf8(text, -1, nullptr, nullptr, nullptr));
    if (utf8)
        return utf8.get();
    g_warning("Failed to convert locale's %s \"%s\" to UTF-8.", what, text);
    return otherwise;
}

static void load()
{
    if (info.loaded)
        return;
    info.loaded = true;
    const lconv *locale = localeconv();

    info.decimal = converted(locale->decimal_point, "decimal separator", ".");
    if (g_utf8_strlen(info.decimal.c_str(), -1) != 1)
        g_warning("Decimal separator is not a single character.");

    const char *usual = info.decimal[0] == ',' ? "." : ",";
    info.thousand = converted(locale->mon_thousands_sep, "monetary thousands separator", usual);
    if (g_utf8_strlen(info.thousand.c_str(), -1) != 1)
        g_warning("Monetary thousands separator is not a single character.");
    if (info.thousand == info.decimal) {
        info.thousand = usual;
        g_warning("Monetary thousands separator is the same as the decimal separator; converting '%s' to '%s'",
                  info.decimal.c_str(), info.thousand.c_str());
    }

    info.currency = converted(locale->currency_symbol, "currency symbol", "$");
    info.currency_precedes = locale->p_cs_precedes != 0;
    info.currency_space = locale->p_sep_by_space == 1;
}

const std::string &format_get_decimal()
{
    load();
    return info.decimal;
}

const std::string &format_get_thousand()
{
    load();
    return info.thousand;
}

const std::string &format_get_currency(bool *precedes, bool *space_sep)
{
    load();
    if (precedes)
        *precedes = info.currency_precedes;
    if (space_sep)
        *space_sep = info.currency_space;
    return info.currency;
}

std::string format_currency_code()
{
    return std::string(localeconv()->int_curr_symbol).substr(0, 3); // the fourth character parts it from the number
}

char format_get_arg_sep()
{
    return format_get_decimal()[0] == ',' ? ';' : ',';
}

char format_get_col_sep()
{
    return format_get_decimal()[0] == ',' ? '\\' : ',';
}

bool format_month_before_day()
{
    if (!month_first) {
        const char *order = nl_langinfo(D_FMT);
        const char *letter = order ? strpbrk(order, "dDmM") : nullptr;
        month_first = !letter || g_ascii_tolower(*letter) == 'm';
    }
    return *month_first;
}

const char *format_boolean(bool b)
{
    if (!boolean_texts[0]) {
        boolean_texts[0] = _("FALSE");
        boolean_texts[1] = _("TRUE");
    }
    return boolean_texts[b];
}

void qdl_set_untranslated_bools()
{
    boolean_texts[0] = "FALSE";
    boolean_texts[1] = "TRUE";
}

static void forget()
{
    boolean_texts[0] = boolean_texts[1] = nullptr;
    month_first.reset();
    info.loaded = false;
    ++generation;
}

const char *qdl_setlocale(int category, const char *locale)
{
    forget();
    return setlocale(category, locale);
}

unsigned format_locale_generation()
{
    return generation;
}

// ---- Another locale for a while

// Many systems have a locale only under its longer name.
static locale_t open_locale(const char *name, int mask)
{
    const locale_t rest = mask == LC_ALL_MASK ? nullptr : duplocale(LC_GLOBAL_LOCALE);
    locale_t locale = newlocale(mask, name, rest);
    if (!locale)
        locale = newlocale(mask, (std::string(name) + ".UTF-8").c_str(), rest);
    if (!locale && rest)
        freelocale(rest);
    return locale;
}

bool locale_is_installed(const char *name)
{
    const locale_t locale = open_locale(name, LC_ALL_MASK);
    if (locale)
        freelocale(locale);
    return locale;
}

LocaleScope::LocaleScope(const char *name, int mask)
{
    if (!name || !(locale = open_locale(name, mask)))
        return;
    before = uselocale(locale);
    forget();
}

LocaleScope::~LocaleScope()
{
    if (!locale)
        return;
    uselocale(before);
    freelocale(locale);
    forget();
}

// ---- Format texts as a person sees and types them

namespace
{
// Tells a number's own separators from commas and full stops that are only characters, as in "dd.mm.yyyy".
class DigitTracker {
public:
    bool is_separator(const char *behind) const { return among_digits || is_digit(*behind); }
    void pass(char c) { among_digits = is_digit(c); }

private:
    static bool is_digit(char c) { return c == '#' || c == '?' || g_ascii_isdigit(c); }
    bool among_digits = false;
};
} // namespace

// A currency, with the locale it is from, is a name: its characters stay as they are.
static const char *copy_currency(const char *p, std::string &result)
{
    const char *end = strchr(p, ']');
    end = end ? end + 1 : p + strlen(p);
    result.append(p, end);
    return end;
}

// The colour in brackets at `p`, which stands behind the '[', or the bracket alone. Returns the place behind it.
static const char *convert_bracket(const char *p, bool to_localized, std::string &result)
{
    result += '[';
    const char *end = strchr(p, ']');
    const char *color = end ? format_color_translate(std::string_view(p, size_t(end - p)), to_localized) : nullptr;
    if (!color || (to_localized && strchr("shm", *p)))
        return p;
    result.append(color).append("]");
    return end + 1;
}

static const char *copy_quoted(const char *p, std::string &result)
{
    const char *end = strchr(p + 1, '"');
    end = end ? end + 1 : p + strlen(p);
    result.append(p, end);
    return end;
}

static const char *copy_char(const char *p, std::string &result)
{
    const char *next = *p ? g_utf8_next_char(p) : p;
    result.append(p, next);
    return next;
}

std::string style_format_str_as_XL(const char *text, bool localized)
{
    g_return_val_if_fail(text != nullptr, localized ? _("General") : "General");
    if (!localized)
        return text;
    if (!strcmp(text, "General"))
        return _("General");

    const std::string &decimal = format_get_decimal(), &thousand = format_get_thousand();
    std::string result;
    DigitTracker digits;
    for (const char *p = text; *p;) {
        const char first = *p;
        if (first == '.' || first == ',') {
            if (digits.is_separator(++p))
                result += first == '.' ? decimal : thousand;
            else
                result += first;
            continue;
        }
        if (first == '"') {
            p = copy_quoted(p, result);
        } else if (g_str_has_prefix(p, "[$")) {
            p = copy_currency(p, result);
        } else if (first == '[') {
            p = convert_bracket(p + 1, true, result);
        } else if (first == '\\') {
            result += first;
            p = copy_char(p + 1, result);
        } else {
            if (g_str_has_prefix(p, decimal.c_str()) || g_str_has_prefix(p, thousand.c_str()))
                result += '\\';
            p = copy_char(p, result);
        }
        digits.pass(first);
    }
    return result;
}

std::string style_format_as_XL(const StyleFormat *fmt, bool localized)
{
    g_return_val_if_fail(fmt != nullptr, localized ? _("General") : "General");
    return style_format_str_as_XL(fmt->format.c_str(), localized);
}

std::string style_format_delocalize(const char *descriptor_string)
{
    g_return_val_if_fail(descriptor_string != nullptr, "");
    if (!strcmp(descriptor_string, _("General")))
        return "General";

    const std::string &decimal = format_get_decimal(), &thousand = format_get_thousand();
    std::string result;
    DigitTracker digits;
    for (const char *p = descriptor_string; *p;) {
        const bool is_decimal = g_str_has_prefix(p, decimal.c_str());
        if (is_decimal || g_str_has_prefix(p, thousand.c_str())) {
            const char *behind = p + (is_decimal ? decimal : thousand).size();
            if (digits.is_separator(behind))
                result += is_decimal ? '.' : ',';
            else
                result.append(p, behind);
            p = behind;
            continue;
        }
        const char first = *p;
        if (first == '"') {
            p = copy_quoted(p, result);
        } else if (g_str_has_prefix(p, "[$")) {
            p = copy_currency(p, result);
        } else if (first == '[') {
            p = convert_bracket(p + 1, false, result);
        } else if (*p == '\\') {
            // The separators of other locales need no backslash there; "." and "," need theirs in the canonical text.
            const char *next = p + 1;
            const bool only_local =
                *next != '.' && *next != ',' &&
                (g_str_has_prefix(next, decimal.c_str()) || g_str_has_prefix(next, thousand.c_str()));
            if (!only_local)
                result += '\\';
            p = copy_char(next, result);
        } else {
            p = copy_char(p, result);
        }
        digits.pass(first);
    }
    return result;
}
