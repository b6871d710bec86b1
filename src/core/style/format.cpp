/*
 * Keeps one shared, counted object for each format text, so that comparing two formats means
 * comparing pointers. The general format is held from init to shutdown and is null outside that
 * time. The separators for arguments and columns are derived from the locale's decimal point.
 */
#include "core/style/format.h"

#include <clocale>
#include <unordered_map>

static std::unordered_map<std::string, StyleFormat *> formats;
static StyleFormat *general;

struct FormatPattern {};

void format_pattern_free(FormatPattern *pattern)
{
    delete pattern;
}

void number_format_init()
{
    general = style_format_new_XL("General", false);
}

void number_format_shutdown()
{
    style_format_unref(general);
    general = nullptr;
}

StyleFormat *style_format_new_XL(const char *descriptor, bool)
{
    // A new text gets a null slot here, which is filled below.
    StyleFormat *&format = formats[descriptor];
    if (format)
        return style_format_ref(format);
    format = new StyleFormat;
    format->format = descriptor;
    format->family = FMT_GENERAL;
    return format;
}

StyleFormat *style_format_ref(StyleFormat *fmt)
{
    ++fmt->ref_count;
    return fmt;
}

void style_format_unref(StyleFormat *fmt)
{
    if (--fmt->ref_count > 0)
        return;
    // Must come before the delete, as the key is read from the object itself.
    formats.erase(fmt->format);
    delete fmt;
}

StyleFormat *style_format_general()
{
    return general;
}

const std::string &format_get_decimal()
{
    // Read once, at the first call; a later change of locale has no effect.
    static const std::string decimal = localeconv()->decimal_point;
    return decimal;
}

char format_get_arg_sep()
{
    // With a decimal comma, "1,2" would read as one number, so arguments need another separator.
    return format_get_decimal() == "," ? ';' : ',';
}

char format_get_col_sep()
{
    return format_get_decimal() == "," ? '\\' : ',';
}

const char *format_boolean(bool b)
{
    return b ? "TRUE" : "FALSE";
}

bool style_format_equal(const StyleFormat *a, const StyleFormat *b)
{
    return a == b;
}
