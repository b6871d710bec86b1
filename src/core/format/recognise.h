// What typed text means: a number, a date, an amount of money, a boolean, an error, or none of these.

#pragma once

#include "core/format/format.h"
#include "core/format/locale_scope.h"
#include "core/value/value.h"

#include <optional>

// A value with the format in which it was typed; null when the text is only a text. `cur_fmt`, the cell's format, is tried
// first and may be null.
Value *format_match(const char *text, StyleFormat *cur_fmt, const QdlDateConventions *date_conv);
Value *format_match_number(const char *text, StyleFormat *cur_fmt, const QdlDateConventions *date_conv);
// The format for these where a cell has the format `own`, and a value that looks like `look`, which may be null, stands there: unless
// the cell has a format of its own, "12:02" over "11:45.3" is minutes, and "3/4" over "1 1/2" no day. One of both, borrowed.
StyleFormat *format_for_text(const char *text, StyleFormat *own, StyleFormat *look,
                             const QdlDateConventions *date_conv);
// Booleans, standard errors and plain numbers alone.
Value *format_match_simple(const char *text);

void format_match_init();
void format_match_finish();

// While this lives, typed texts mean what they do in another locale: there 3/4/2005 may be a day in April. Null: as before.
class TypingLocale {
public:
    explicit TypingLocale(const char *name);
    ~TypingLocale();
    TypingLocale(const TypingLocale &) = delete;

private:
    std::optional<LocaleScope> scope;
};
