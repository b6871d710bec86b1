/*
 * Cuts the text of a number format into pieces. next() has read() take one piece by its first
 * characters, then settles by what came before and what follows whether an m means a month or a
 * minute. bracket() and date_or_time() finish the pieces that need more than one look. `begin` and
 * `p` enclose the piece being read, and pieces are views into the text, so nothing is copied. A
 * section ends with END, where the reader stays until next_section() takes it over the semicolon.
 */
#include "core/format/format_reader.h"

#include <glib.h>

#include <algorithm>
#include <cstring>

using enum FormatPieceKind;

static FormatPieceKind unit_of(char letter)
{
    switch (g_ascii_tolower(letter)) {
    case 'y':
        return YEAR;
    case 'm':
        return MONTH;
    case 'd':
        return DAY;
    case 'h':
        return HOUR;
    case 's':
        return SECOND;
    case 'a':
    case 'p':
        return HALF_OF_DAY;
    default:
        return UNKNOWN;
    }
}

static bool is_unit(FormatPieceKind kind)
{
    // Rests on the order of the enumeration, where the parts of dates and times come last.
    return kind >= YEAR;
}

static const char *behind_run(const char *p, int most)
{
    const char letter = g_ascii_tolower(*p);
    for (; most > 0 && g_ascii_tolower(*p) == letter; --most)
        ++p;
    return p;
}

// What was read, without that many characters at its ends.
FormatPiece FormatReader::taken(FormatPieceKind kind, size_t before, size_t behind) const
{
    const std::string_view all(begin, size_t(p - begin));
    return {kind, all, all.substr(before, all.size() - before - behind)};
}

bool FormatReader::is_separator(std::string_view separator) const
{
    if (*p != separator[0] || strncmp(p, separator.data(), separator.size()) != 0)
        return false;
    const char behind = p[separator.size()];
    // Digits before it are enough, as in "0.", and so is a placeholder right behind it, as in
    // ".00".
    return among_digits || (behind && strchr("0#?", behind));
}

FormatPiece FormatReader::date_or_time(FormatPieceKind kind, const char *letters, const char *letters_end)
{
    int decimals = 0;
    if (kind == SECOND) { // whose decimals are also typed with a point where numbers have a comma
        const bool has_own = !strncmp(p, separators.decimal.data(), separators.decimal.size());
        // A point without zeros behind it isn't taken and stays for the next piece. "ss.00" gives
        // 2 decimals; more than 9 zeros are all taken but count as 9.
        const size_t point = has_own ? separators.decimal.size() : *p == '.';
        if (const size_t zeros = point ? strspn(p + point, "0") : 0; zeros > 0) {
            p += point + zeros;
            decimals = int(std::min<size_t>(zeros, 9));
        }
    }
    FormatPiece piece = taken(kind);
    piece.inside = {letters, size_t(letters_end - letters)};
    piece.decimals = decimals;
    return piece;
}

FormatPiece FormatReader::bracket()
{
    const char *end = ++p;
    // A backslash hides the character behind it, so "\]" doesn't close the group. Without a
    // closing bracket the group runs to the end of the text.
    while (*end && *end != ']')
        end += *end == '\\' && end[1] ? 2 : 1;
    const std::string_view group(p, size_t(end - p));
    p = *end ? end + 1 : end;

    // A run of one letter alone is elapsed time: "[mm]" is, while "[Magenta]" has other letters
    // behind its m and is a colour.
    if (const char first = group.empty() ? 0 : g_ascii_tolower(group[0]);
        first && strchr("hms", first) && behind_run(group.data(), int(group.size())) == end) {
        FormatPiece piece = date_or_time(first == 'm' ? MINUTE : unit_of(first), group.data(), end);
        piece.elapsed = true;
        return piece;
    }
    FormatPiece piece = taken(group.starts_with('$')                      ? CURRENCY
                              : !group.empty() && strchr("<>=", group[0]) ? CONDITION
                                                                          : COLOR);
    // Of "$€-407" this leaves "€" and of "$-407" nothing. Without a hyphen the count is huge and
    // substr() takes all the rest.
    piece.inside = piece.kind == CURRENCY ? group.substr(1, group.find('-') - 1) : group;
    return piece;
}

// One piece, in which every m is a month.
FormatPiece FormatReader::read()
{
    begin = p;
    if (!*p || *p == ';')
        return {};
    if (is_separator(separators.decimal)) {
        p += separators.decimal.size();
        return taken(POINT);
    }
    if (is_separator(separators.thousand)) {
        while (!strncmp(p, separators.thousand.data(), separators.thousand.size()))
            p += separators.thousand.size();
        return taken(COMMAS);
    }
    switch (*p) {
    case '0':
    case '#':
    case '?':
        while (*p == '0' || *p == '#' || *p == '?')
            ++p;
        return taken(DIGITS);
    case '%':
        ++p;
        return taken(PERCENT);
    case 'E':
    case 'e':
        ++p;
        p += *p == '+' || *p == '-';
        p += strspn(p, "0#");
        return taken(EXPONENT);
    case '/': {
        ++p;
        FormatPiece piece = taken(SLASH);
        piece.inside = {p, *p == '?' ? strspn(p, "?") : strspn(p, "0123456789")};
        return piece;
    }
    case '@':
        ++p;
        return taken(VALUE);
    case '"': {
        ++p;
        const bool closed = strchr(p, '"');
        p += strcspn(p, closed ? "\"" : ";");
        p += closed;
        return taken(TEXT, 1, closed);
    }
    case '\\':
    case '_':
    case '*':
        // Only a backslash can take a semicolon; behind "_" or "*" it still ends the section. At
        // the end of the text p stays on the null character.
        if (*++p && (*begin == '\\' || *p != ';'))
            p = g_utf8_next_char(p);
        return taken(*begin == '\\' ? TEXT : *begin == '_' ? BLANK : FILL, 1);
    case '[':
        return bracket();
    }
    if (g_str_has_prefix(p, "General")) {
        p += strlen("General");
        return taken(GENERAL);
    }
    switch (const FormatPieceKind kind = unit_of(*p)) {
    case UNKNOWN:
        break;
    case YEAR:
        p = behind_run(p, 4);
        if (p - begin == 3)
            --p;
        return date_or_time(kind, begin, p);
    case HALF_OF_DAY: {
        const bool is_first = g_ascii_tolower(*p++) == 'a';
        p += g_ascii_tolower(*p) == 'm';
        const char *letters_end = p;
        // The slash goes to `all` but not to `inside`; the "PM" behind it is the next piece.
        p += is_first && *p == '/' && g_ascii_tolower(p[1]) == 'p';
        return date_or_time(kind, begin, letters_end);
    }
    default:
        p = behind_run(p, kind == DAY ? 4 : G_MAXINT);
        return date_or_time(kind, begin, p);
    }
    p = g_utf8_next_char(p);
    const std::string_view character(begin, size_t(p - begin));
    const bool is_shown = (character.size() == 1 && strchr(" $+-():.,", *begin)) || character == "£" ||
                          character == "¥" || character == "€";
    return taken(is_shown ? TEXT : UNKNOWN);
}

bool FormatReader::seconds_follow() const
{
    // Works on a copy, so the reader itself stays in place. It calls read() and not next(), which
    // would come back here for each m.
    FormatReader ahead = *this;
    FormatPieceKind kind;
    do
        kind = ahead.read().kind;
    while (kind != END && !is_unit(kind));
    return kind == SECOND;
}

FormatPiece FormatReader::next()
{
    FormatPiece piece = read();
    // Set only after read(), which needs to know what stood before this piece.
    among_digits = piece.kind == DIGITS || piece.kind == POINT || piece.kind == COMMAS;
    // Right behind an hour or right before seconds
    if (piece.kind == MONTH && piece.inside.size() < 3 && (last_unit == HOUR || seconds_follow()))
        piece.kind = MINUTE;
    if (is_unit(piece.kind))
        last_unit = piece.kind;
    return piece;
}

bool FormatReader::next_section()
{
    if (*p != ';')
        return false;
    ++p;
    // What stood in the section before must not make an m a minute or a point a decimal one here.
    among_digits = false;
    last_unit = END;
    return true;
}
