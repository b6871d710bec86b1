// What the sources of number formats share: the names in dates, colours and rich text.

#pragma once

#include <pango/pango.h>

#include <string>
#include <string_view>

// To be translated. The short names carry a star, which tells translators what they are and isn't shown.
extern const char *const weekday_names[7], *const short_weekday_names[7]; // from Sunday on
extern const char *const month_names[12], *const short_month_names[12];
inline const char *without_star(const char *name)
{
    return *name == '*' ? name + 1 : name;
}

// The name of a section's colour in the other notation, or null when it names none. Any letter case.
const char *format_color_translate(std::string_view name, bool to_localized);

// The three letters that name the locale's currency in all the world, or an empty text.
std::string format_currency_code();

// Whether the text between brackets asks for elapsed time: "h", "mm".
bool format_group_is_elapsed(std::string_view group);

// The next letter of a date or time in a section's text, in lower case, one of "ymdhsap"; 0 when there is none. What stands
// between quotes or is written with a backslash is none.
char format_next_date_code(const char *p);

// Whether a run of m means minutes: right behind an hour or right before seconds. `before`: the code before it, or 0;
// `behind`: the text behind the run.
bool format_m_is_minutes(int run, char before, const char *behind);

// Rich text as the bracket groups behind the "@" of a format text, and back. What can't be read is left out.
void qdl_format_parse_markup(PangoAttrList *list, const char *str);
std::string format_markup_text(PangoAttrList *markup);
