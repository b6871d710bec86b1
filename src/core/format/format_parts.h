// What the sources of number formats share: the names in dates, colours and rich text.

#pragma once

#include <pango/pango.h>

#include <string>
#include <string_view>

// The name of a section's colour in the other notation, or null when it names none. Any letter case.
const char *format_color_translate(std::string_view name, bool to_localized);

// The three letters that name the locale's currency in all the world, or an empty text.
std::string format_currency_code();

// How the country writes a date, as strftime has it.
const char *format_home_date();

// Rich text as the bracket groups behind the "@" of a format text, and back. What can't be read is left out.
void qdl_format_parse_markup(PangoAttrList *list, const char *str);
std::string format_markup_text(PangoAttrList *markup);

// Texts from other programs have no-break and narrow ones where people type an ordinary one.
inline constexpr std::string_view SPACES[] = {" ", "\u00a0", "\u2009", "\u202f"};
std::string_view without_spaces_around(std::string_view text);
