/*
 * Typed text passes a chain of readers, and the first that answers decides: the apostrophe and the
 * text cell, the cell's own format, booleans and errors, numbers, and at last dates. A value
 * handed out belongs to the caller, and null leaves the text a text. Dates are read from tables
 * that depend on the locale, so format_match_init has to run first, and a TypingLocale with a name
 * has them rebuilt at both its ends.
 */
#include "core/format/recognise.h"

#include "base/text.h"
#include "core/format/format_list.h"
#include "core/format/format_parts.h"
#include "core/format/format_render.h"
#include "core/format/typed_date.h"
#include "core/format/typed_digits.h"
#include "core/format/typed_number.h"

#include <bit>
#include <cstring>

void format_match_init()
{
    currency_date_format_init();
    typed_dates_init();
}

void format_match_finish()
{
    typed_dates_finish();
    currency_date_format_shutdown();
}

static void follow_locale()
{
    // Building only adds to the table of date formats: unless it is cleared first, those of the
    // old locale stay in front and win.
    format_match_finish();
    format_match_init();
}

TypingLocale::TypingLocale(const char *name)
{
    if (!name)
        return;
    scope.emplace(name);
    follow_locale();
}

TypingLocale::~TypingLocale()
{
    if (!scope)
        return;
    // The old locale must be back before the tables are rebuilt; left to itself, the member would
    // go only after this body.
    scope.reset();
    follow_locale();
}

// No number takes more characters; a text of a million of them isn't worth the search.
static constexpr size_t LONGEST_NUMBER = 1000;

// TRUE and #N/A
static Value *named_value(const char *text)
{
    for (const bool b : {true, false})
        if (qdl_ascii_strcase_equal(text, format_boolean(b)))
            return value_new_bool(b);
    if (*text == '#')
        for (int error = ERROR_NULL; error < ERROR_UNKNOWN; ++error)
            if (!strcmp(text, value_error_name(StandardError(error), true)))
                return value_new_error_std(nullptr, StandardError(error));
    return nullptr;
}

Value *format_match_simple(const char *text)
{
    Value *value = named_value(text);
    return value ? value : read_plain_number(text);
}

Value *format_match(const char *text, StyleFormat *cur_fmt, const QdlDateConventions *date_conv)
{
    if (!*text)
        return value_new_empty();
    if (*text == '\'')
        return value_new_string(text + 1);
    if (cur_fmt && cur_fmt->family == FMT_TEXT)
        return value_new_string(text);
    const std::string_view typed = text;
    // Newlines at the end go first, then the spaces. Of newlines alone nothing is left, as npos +
    // 1 is 0.
    const std::string bare(without_spaces_around(typed.substr(0, typed.find_last_not_of('\n') + 1)));
    if (exceeds_numbers(bare) || is_telephone(bare))
        return nullptr;
    if (bare.size() > LONGEST_NUMBER)
        return read_plain_number(bare);
    constexpr size_t SHORTEST_TELEPHONE = 8; // "01" is the first one where "000" is wanted
    // In a cell of "00000", "012345" is too long and stays a text, while "01" goes on to be read.
    // With ten zeros, "01234567" stays a text, too.
    const bool is_other_code =               // than those there, whose number of digits it would get
        cur_fmt && bare.size() > 1 && bare[0] == '0' && are_digits(bare) && is_digits_format(cur_fmt) &&
        (bare.size() > cur_fmt->format.size() ||
         (bare.size() < cur_fmt->format.size() && bare.size() >= SHORTEST_TELEPHONE));
    if (is_other_code)
        return nullptr;
    if (cur_fmt) {
        if (Value *value = read_date_in_format(cur_fmt, bare.c_str(), date_conv))
            return value;
        if (Value *value = read_text_in_format(bare, cur_fmt))
            return value;
    }
    if (Value *value = named_value(bare.c_str()))
        return value;
    if (bare.find_first_of("0123456789") == std::string::npos) // what follows reads some digit
        return nullptr;
    Value *value = read_number(bare, cur_fmt);
    // Where the cell has a format of its own, a number read without one goes out without one.
    if (value && !value->fmt && (!cur_fmt || style_format_is_general(cur_fmt)))
        value_set_fmt(value, digits_format(bare).get());
    return value ? value : read_date(bare.c_str(), date_conv);
}

Value *format_match_number(const char *text, StyleFormat *cur_fmt, const QdlDateConventions *date_conv)
{
    Value *value = format_match(text, cur_fmt, date_conv);
    // Texts, errors and the empty value that "" gives are released here and become null.
    if (value && value->type != VALUE_FLOAT && value->type != VALUE_INTEGER && value->type != VALUE_BOOLEAN) {
        value_release(value);
        return nullptr;
    }
    return value;
}

// Alone, their short forms are something else.
static bool is_minutes_or_fraction(StyleFormat *format)
{
    return format && (format->family == FMT_FRACTION || format_begins_with_minutes(format));
}

StyleFormat *format_for_text(const char *text, StyleFormat *own, StyleFormat *look, const QdlDateConventions *date_conv)
{
    if (!style_format_is_general(own) || !is_minutes_or_fraction(look))
        return own;
    const auto read = [&](StyleFormat *format) { return OwnedValue(format_match_number(text, format, date_conv)); };
    const OwnedValue alone = read(own), like_others = read(look);
    // Minutes or a fraction that the text gives by itself need no look, and one that can't read it
    // so is no help.
    if ((alone && is_minutes_or_fraction(alone->fmt)) || !like_others || !is_minutes_or_fraction(like_others->fmt))
        return own;
    if (look->family != FMT_FRACTION)
        return look;
    // 12/28 isn't meant as 3/7, but 10/16 is an inch's part.
    const std::string_view typed = without_spaces_around(text);
    const int lower = atoi(&typed[typed.find_last_of('/') + 1]);
    // 16 has a single bit set and 10/16 is 0.625, so that passes. 28 has three bits, and 24/16 is
    // 1.5: such texts must come out as typed.
    const bool is_part = std::has_single_bit(unsigned(lower)) && value_get_as_float(like_others.get()) < 1;
    const std::string shown = format_value(like_others->fmt, like_others.get(), nullptr, -1, date_conv);
    return is_part || typed == without_spaces_around(shown) ? look : own;
}
