/*
 * Turns typed text into a value by trying readings in a fixed order: empty, quoted text, boolean,
 * integer, then floating point.
 */
#include "core/style/recognise.h"

#include <charconv>
#include <cmath>
#include <cstring>

Value *format_match_simple(const char *text)
{
    if (Value *v = value_new_from_string(VALUE_BOOLEAN, text, nullptr, true))
        return v;
    if (Value *v = value_new_from_string(VALUE_INTEGER, text, nullptr, false))
        return v;
    char *end;
    const double d = strtod(text, &end);
    // The whole text must be a finite number: "12x" stops at the x and "1e999" overflows to
    // infinity, so both give null.
    return end != text && !*end && std::isfinite(d) ? value_new_float(d) : nullptr;
}

Value *format_match(const char *text, StyleFormat *, const QdlDateConventions *)
{
    if (!*text)
        return value_new_empty();
    if (*text == '\'')
        return value_new_string(text + 1);
    return format_match_simple(text);
}

Value *format_match_number(const char *text, StyleFormat *cur_fmt, const QdlDateConventions *date_conv)
{
    Value *v = format_match(text, cur_fmt, date_conv);
    if (v && (v->type == VALUE_INTEGER || v->type == VALUE_FLOAT || v->type == VALUE_BOOLEAN))
        return v;
    // The caller gets null, so a value of another type is released here.
    if (v)
        value_release(v);
    return nullptr;
}
