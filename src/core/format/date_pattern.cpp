/*
 * Makes a regular expression from a date or time format, so that a typed text can be matched and
 * its parts captured. format_pattern is the entrance: it builds on first use, keeps the result in
 * the format and builds anew once the locale has changed. PatternBuilder reads the format piece by
 * piece, appends to the expression and notes a kind for each capturing group. A piece that can't
 * be typed or doesn't belong to a date ends the build, and the format then has no pattern.
 */
#include "core/format/date_pattern.h"

#include "core/format/calendar_names.h"
#include "core/format/format_parts.h"
#include "core/format/format_reader.h"

#include <algorithm>
#include <set>

void format_pattern_free(FormatPattern *pattern)
{
    delete pattern;
}

namespace
{

// The n-th capturing group belongs to the n-th entry of pattern.kinds. A group without a kind has
// to be written with "(?:", or the captures behind it are taken for something else.
class PatternBuilder {
public:
    PatternBuilder(const char *format, FormatPattern &pattern) : reader(format), text(pattern.text), pattern(pattern) {}
    bool build();

private:
    bool take(const FormatPiece &piece);
    bool date_or_time(const FormatPiece &piece);
    void capture(const std::string &group, CaptureKind kind);
    void loosen_blank(const char *dot);
    void names(CalendarNames list, CaptureKind kind);
    void quote(std::string_view part);

    FormatReader reader;
    std::string &text;
    FormatPattern &pattern;
    FormatPiece before; // the piece that is taken
    bool hour_seen = false;
};

constexpr const char *SPACE = "[ \u00a0\u2009\u202f]"; // keyboards have the first alone
constexpr const char *ONE_OR_TWO = "([0-9][0-9]?)", *SIGNED = "([-+]?[0-9]+)";

void PatternBuilder::capture(const std::string &group, CaptureKind kind)
{
    text += group;
    pattern.kinds.push_back(kind);
}

// Behind a dot, beside the name of a month, people leave it out.
void PatternBuilder::loosen_blank(const char *dot)
{
    // `dot` is how the dot stands in the expression so far. The lookbehind lets the blank go just
    // where a dot was typed: "5.Jan" matches, "5Jan" doesn't.
    if (const std::string blank = SPACE; text.ends_with(dot + blank))
        text.replace(text.size() - blank.size(), blank.size(), "(?:" + blank + "|(?<=\\.))");
}

// In English as well: files have them.
void PatternBuilder::names(CalendarNames list, CaptureKind kind)
{
    text += '(';
    for (int i = 0; i < calendar_names_count(list); ++i) {
        // A set, as the locale's name and the English one may be the same.
        std::set<std::string> ways = {calendar_name(list, i), calendar_name_in_english(list, i)};
        if (list == MONTH_NAMES || list == SHORT_MONTH_NAMES)
            ways.insert(calendar_name(names_alone(list), i));
        // An empty one is left out: as an alternative it would match where no month is written.
        if (const char *in_use = short_month_in_use(i); list == SHORT_MONTH_NAMES && *in_use)
            ways.insert(in_use);
        if (list == WEEKDAY_NAMES)
            ways.insert(weekday_besides(i));
        // A copy, since its dot may be taken off. The dot is allowed again behind the group, so
        // "Dez" and "Dez." both match and the capture has none.
        for (std::string way : ways) {
            if (list == SHORT_MONTH_NAMES && way.ends_with('.'))
                way.pop_back();
            quadrel_regexp_quote(text, way.c_str());
            text += '|';
        }
    }
    // The last '|' becomes the closing bracket; with seven or twelve names there is one.
    text.back() = ')';
    if (list == SHORT_MONTH_NAMES)
        text += "\\.?"; // "24. Dez. 2026"
    pattern.kinds.push_back(kind);
}

void PatternBuilder::quote(std::string_view part)
{
    // A copy that ends in a null byte, which the loop needs and a string_view doesn't promise.
    const std::string all(part);
    for (const char *p = all.c_str(); *p;) {
        if (*p == ' ') {
            text += SPACE;
            ++p;
        } else {
            p = quadrel_regexp_quote1(text, p);
        }
    }
}

bool PatternBuilder::date_or_time(const FormatPiece &piece)
{
    const size_t run = piece.inside.size();
    // With nothing captured yet, a kind that isn't a month's name.
    const CaptureKind last = pattern.kinds.empty() ? CAPTURE_DAY : pattern.kinds.back();
    const bool is_behind_name = last == CAPTURE_MONTH_NAME || last == CAPTURE_MONTH_ABBREV;
    switch (piece.kind) {
    case FormatPieceKind::YEAR:
        if (std::ranges::count(pattern.kinds, CAPTURE_DAY))
            loosen_blank("\\.?"); // "5.Jan.27"
        if (run == 4)
            capture("([0-9][0-9][0-9][0-9])", CAPTURE_YEAR4);
        else if (before.all == "." || before.all == " " || (before.all == "/" && is_behind_name))
            // "1.2.3" is the number of a chapter, "May 5" a day, and "SET/7" an invoice
            capture("([0-9][0-9])", CAPTURE_YEAR2);
        else
            capture(ONE_OR_TWO, CAPTURE_YEAR2);
        return true;
    case FormatPieceKind::MONTH:
        if (run > 2)
            loosen_blank("\\."); // "5.Januar 2027"
        if (run < 3)
            capture(ONE_OR_TWO, CAPTURE_MONTH);
        else if (run == 3)
            names(SHORT_MONTH_NAMES, CAPTURE_MONTH_ABBREV);
        else if (run == 4)
            names(MONTH_NAMES, CAPTURE_MONTH_NAME);
        // With five letters or more nothing has been captured, and the whole format is refused.
        return run <= 4; // a first letter doesn't tell the month
    case FormatPieceKind::DAY:
        if (run < 3)
            capture(ONE_OR_TWO, CAPTURE_DAY);
        else if (run == 3)
            names(SHORT_WEEKDAY_NAMES, CAPTURE_DAY_NAME);
        else
            names(WEEKDAY_NAMES, CAPTURE_DAY_NAME);
        return true;
    case FormatPieceKind::HOUR:
        // A total may have a sign and more than two digits, such as "-100"; an hour of the day has
        // one or two digits.
        capture(piece.elapsed ? SIGNED : ONE_OR_TWO, piece.elapsed ? CAPTURE_TOTAL_HOURS : CAPTURE_HOUR);
        hour_seen = true;
        return true;
    case FormatPieceKind::MINUTE:
        // Behind an hour, minutes are a part of that hour even if they are marked as elapsed, and
        // CapturedDate::result refuses 75 of them. Without an hour the same 75 are a total and
        // pass.
        capture(piece.elapsed ? SIGNED : ONE_OR_TWO,
                piece.elapsed && !hour_seen ? CAPTURE_TOTAL_MINUTES : CAPTURE_MINUTE);
        return true;
    case FormatPieceKind::SECOND:
        capture(piece.elapsed ? SIGNED : ONE_OR_TWO, piece.elapsed ? CAPTURE_TOTAL_SECONDS : CAPTURE_SECOND);
        // The decimals are a group of their own with the decimal sign in it, which
        // CapturedDate::take cuts off. At least one digit has to follow.
        if (piece.decimals > 0) {
            std::string group = "(";
            quadrel_regexp_quote(group, format_get_decimal().c_str());
            capture(group + "[0-9]+)", CAPTURE_DECIMALS);
        }
        return true;
    case FormatPieceKind::HALF_OF_DAY:
        if (text.ends_with(SPACE))
            text += '?';                             // "7:30pm"
        // Once minutes are captured, the "m" may be left out, as in "7:30 p".
        if (g_ascii_tolower(piece.inside[0]) == 'a') // "7 a" may be a house
            capture(std::ranges::count(pattern.kinds, CAPTURE_MINUTE) ? "([Aa]|[Pp])[Mm]?" : "([Aa]|[Pp])[Mm]",
                    CAPTURE_AMPM);
        return true;
    default:
        g_return_val_if_reached(false);
    }
}

bool PatternBuilder::take(const FormatPiece &piece)
{
    switch (piece.kind) {
    case FormatPieceKind::SLASH:
        text += '/';
        return true;
    case FormatPieceKind::TEXT:
    case FormatPieceKind::CURRENCY:
        quote(piece.inside);
        // A quoted text has to be closed. The size is asked as well, because a lone quotation mark
        // is the first and the last character at once.
        return piece.all[0] != '"' || (piece.all.size() > 1 && piece.all.back() == '"');
    case FormatPieceKind::BLANK:
        text += "[ ]?";
        return true;
    case FormatPieceKind::FILL:
        // Any number of times, or not at all. The group doesn't capture, as it has no kind.
        text += "(?:";
        quote(piece.inside);
        text += ")*";
        return true;
    case FormatPieceKind::COMMAS:
    case FormatPieceKind::EXPONENT:
    case FormatPieceKind::UNKNOWN:
    case FormatPieceKind::END:
        quote(piece.all);
        return true;
    case FormatPieceKind::DIGITS:
    case FormatPieceKind::POINT:
    case FormatPieceKind::GENERAL:
    case FormatPieceKind::PERCENT:
    case FormatPieceKind::VALUE:
    case FormatPieceKind::CONDITION:
    case FormatPieceKind::COLOR:
        return false; // not in a day or time, or can't be typed
    case FormatPieceKind::YEAR:
    case FormatPieceKind::MONTH:
    case FormatPieceKind::DAY:
    case FormatPieceKind::HOUR:
    case FormatPieceKind::MINUTE:
    case FormatPieceKind::SECOND:
    case FormatPieceKind::HALF_OF_DAY:
        return date_or_time(piece);
    }
    return false;
}

bool PatternBuilder::build()
{
    // The anchors at both ends make the whole text match, so a date inside a sentence isn't taken
    // for one.
    text = "^";
    // `before` moves on after a piece is taken, so date_or_time finds the one in front of it
    // there.
    for (FormatPiece piece; (piece = reader.next()).kind != FormatPieceKind::END; before = piece)
        if (!take(piece))
            return false;
    text += '$';
    return true;
}

} // namespace

FormatPattern *format_pattern(StyleFormat *fmt)
{
    // The names and the decimal sign come from the locale, so a pattern is good for one
    // generation.
    if (!fmt->pattern || fmt->pattern->generation != format_locale_generation()) {
        fmt->pattern.reset(new FormatPattern);
        fmt->pattern->generation = format_locale_generation();
        // A failure is kept as an empty text: the next call returns null without another build.
        // This also drops what a build that broke off has left in the text.
        if (!style_format_is_date_or_time(fmt) || !PatternBuilder(fmt->format.c_str(), *fmt->pattern).build())
            fmt->pattern->text.clear();
        const std::vector<CaptureKind> &kinds = fmt->pattern->kinds;
        // "d/m/yyyy" gets a companion "d/m/yy", as two of the four letters are erased. It takes a
        // day and a month in digits; a month's name has another kind and doesn't count.
        if (const size_t year = fmt->format.find("yyyy"); year != std::string::npos &&
                                                          std::ranges::count(kinds, CAPTURE_DAY) &&
                                                          std::ranges::count(kinds, CAPTURE_MONTH))
            fmt->pattern->with_short_year.reset(
                style_format_new_XL(std::string(fmt->format).erase(year, 2).c_str(), false));
    }
    return fmt->pattern->text.empty() ? nullptr : fmt->pattern.get();
}
