#include "core/format/recognise.h"

#include "base/text.h"
#include "core/format/calendar_names.h"
#include "core/format/format_list.h"
#include "core/format/format_parts.h"
#include "core/format/format_reader.h"
#include "core/format/format_render.h"
#include "core/value/date.h"
#include "office/regex.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cfloat>
#include <climits>
#include <cmath>
#include <cstring>
#include <ctime>
#include <map>

namespace
{
// What a group of a pattern captures.
enum CaptureKind : uint8_t {
    CAPTURE_DAY_NAME,
    CAPTURE_DAY,
    CAPTURE_MONTH_NAME,
    CAPTURE_MONTH_ABBREV,
    CAPTURE_MONTH,
    CAPTURE_YEAR4,
    CAPTURE_YEAR2,
    CAPTURE_HOUR,
    CAPTURE_MINUTE,
    CAPTURE_SECOND,
    CAPTURE_AMPM,
    CAPTURE_INTEGER,
    CAPTURE_DECIMALS,
    CAPTURE_TEXT,
    CAPTURE_TOTAL_HOURS,
    CAPTURE_TOTAL_MINUTES,
    CAPTURE_TOTAL_SECONDS,
    CAPTURE_NUMERATOR,
    CAPTURE_DENOMINATOR
};
} // namespace

struct FormatPattern {
    std::string text;               // empty when the format can't be read back
    std::vector<CaptureKind> kinds; // one for each group
    bool percent = false;
    OwnedFormat with_short_year; // of a date with day, month and a year of four digits: the same with two; else null
    OvRegexp regexp;
    unsigned generation = 0; // of the locale whose separators and names it holds
};

void format_pattern_free(FormatPattern *pattern)
{
    delete pattern;
}

// Texts from other programs have no-break and narrow ones where people type an ordinary one.
static constexpr std::string_view SPACES[] = {" ", "\u00a0", "\u2009", "\u202f"};
static constexpr const char *SPACE = "[ \u00a0\u2009\u202f]"; // the same in a pattern

// Between groups of digits. Keyboards have neither the narrow spaces nor the apostrophe that some locales write there.
static const std::vector<std::string> &thousand_separators()
{
    static const std::vector<std::string> alike[] = {{" ", "\u00a0", "\u2009", "\u202f"}, {"'", "\u2019"}},
                                          austrian = {" ", "\u00a0", "\u2009", "\u202f", "."};
    static std::vector<std::string> only;
    const std::string &own = format_get_thousand();
    if (format_get_decimal() == "," && own != "." && format_is_german())
        return austrian;
    for (const std::vector<std::string> &group : alike)
        if (std::ranges::count(group, own))
            return group;
    return only = {own};
}

// ---- From the codes of a format to the pattern that reads it

namespace
{

class PatternBuilder {
public:
    PatternBuilder(const char *format, FormatPattern &pattern) : reader(format), text(pattern.text), pattern(pattern) {}
    bool build();

private:
    bool take(const FormatPiece &piece);
    bool date_or_time(const FormatPiece &piece);
    bool number(bool grouped, bool decimals);
    bool digits(const FormatPiece &first);
    void slash(const FormatPiece &piece);
    void capture(const std::string &group, CaptureKind kind);
    void names(CalendarNames list, CaptureKind kind);
    void quote(const std::string &part);

    FormatReader reader;
    std::string &text;
    FormatPattern &pattern;
    FormatPiece before; // the piece that is taken
    bool hour_seen = false;
};

constexpr const char *ONE_OR_TWO = "([0-9][0-9]?)", *SIGNED = "([-+]?[0-9]+)";

void PatternBuilder::capture(const std::string &group, CaptureKind kind)
{
    text += group;
    pattern.kinds.push_back(kind);
}

// In English as well: files have them.
void PatternBuilder::names(CalendarNames list, CaptureKind kind)
{
    text += '(';
    for (int i = 0; i < calendar_names_count(list); ++i) {
        const std::string &own = calendar_name(list, i);
        const char *english = calendar_name_in_english(list, i);
        quadrel_regexp_quote(text, own.c_str());
        text += '|';
        if (own != english)
            (text += english) += '|';
    }
    text.back() = ')';
    pattern.kinds.push_back(kind);
}

void PatternBuilder::quote(const std::string &part)
{
    for (const char *p = part.c_str(); *p;) {
        if (*p == ' ') {
            text += SPACE;
            ++p;
        } else {
            p = quadrel_regexp_quote1(text, p);
        }
    }
}

// Numbers in two places can't be read as one.
bool PatternBuilder::number(bool grouped, bool decimals)
{
    const bool is_numerator = reader.peek().kind == FormatPieceKind::SLASH;
    if (!is_numerator && std::ranges::count(pattern.kinds, CAPTURE_INTEGER))
        return false;
    std::string whole = SIGNED;
    if (grouped) {
        whole = "([-+]?[0-9]+(?:(?:";
        for (const std::string &separator : thousand_separators()) {
            quadrel_regexp_quote(whole, separator.c_str());
            whole += '|';
        }
        whole.back() = ')';
        whole += "[0-9]{3})*)";
    }
    capture(whole, is_numerator ? CAPTURE_NUMERATOR : CAPTURE_INTEGER);
    if (decimals) {
        std::string group = "?(";
        quadrel_regexp_quote(group, format_get_decimal().c_str());
        capture(group + "[0-9]+(?:[Ee][-+]?[0-9]+)?)", CAPTURE_DECIMALS);
    }
    return true;
}

bool PatternBuilder::digits(const FormatPiece &first)
{
    bool grouped = false, decimals = first.kind == FormatPieceKind::POINT;
    for (;; reader.next()) {
        const FormatPieceKind kind = reader.peek().kind;
        grouped |= kind == FormatPieceKind::COMMAS;
        decimals |= kind == FormatPieceKind::POINT;
        if (kind != FormatPieceKind::DIGITS && kind != FormatPieceKind::POINT && kind != FormatPieceKind::COMMAS &&
            kind != FormatPieceKind::EXPONENT)
            return number(grouped, decimals);
    }
}

void PatternBuilder::slash(const FormatPiece &piece)
{
    text += '/';
    if (!std::ranges::count(pattern.kinds, CAPTURE_NUMERATOR))
        return;
    const std::string whole = std::string("^") + SIGNED;
    if (text.starts_with(whole + SPACE)) // the whole number may be missing
        text.replace(whole.size() - 1, 1 + strlen(SPACE), std::string(SPACE) + "+|)");
    capture("([0-9]+) *", CAPTURE_DENOMINATOR);
    reader.skip(piece.inside);
}

bool PatternBuilder::date_or_time(const FormatPiece &piece)
{
    const size_t run = piece.inside.size();
    switch (piece.kind) {
    case FormatPieceKind::YEAR:
        if (run == 4)
            capture("([0-9][0-9][0-9][0-9])", CAPTURE_YEAR4);
        else if (before.all == ".") // "1.2.3" is the number of a chapter
            capture("([0-9][0-9])", CAPTURE_YEAR2);
        else
            capture(ONE_OR_TWO, CAPTURE_YEAR2);
        return true;
    case FormatPieceKind::MONTH:
        if (run < 3)
            capture(ONE_OR_TWO, CAPTURE_MONTH);
        else if (run == 3)
            names(SHORT_MONTH_NAMES, CAPTURE_MONTH_ABBREV);
        else if (run == 4)
            names(MONTH_NAMES, CAPTURE_MONTH_NAME);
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
        capture(piece.elapsed ? SIGNED : ONE_OR_TWO, piece.elapsed ? CAPTURE_TOTAL_HOURS : CAPTURE_HOUR);
        hour_seen = true;
        return true;
    case FormatPieceKind::MINUTE:
        capture(piece.elapsed ? SIGNED : ONE_OR_TWO,
                piece.elapsed && !hour_seen ? CAPTURE_TOTAL_MINUTES : CAPTURE_MINUTE);
        return true;
    case FormatPieceKind::SECOND:
        capture(piece.elapsed ? SIGNED : ONE_OR_TWO, piece.elapsed ? CAPTURE_TOTAL_SECONDS : CAPTURE_SECOND);
        if (piece.decimals > 0) {
            std::string group = "(";
            quadrel_regexp_quote(group, format_get_decimal().c_str());
            capture(group + "[0-9]+)", CAPTURE_DECIMALS);
        }
        return true;
    case FormatPieceKind::HALF_OF_DAY:
        if (g_ascii_tolower(piece.inside[0]) == 'a')
            capture("([Aa]|[Pp])[Mm]?", CAPTURE_AMPM);
        return true;
    default:
        g_return_val_if_reached(false);
    }
}

bool PatternBuilder::take(const FormatPiece &piece)
{
    switch (piece.kind) {
    case FormatPieceKind::DIGITS:
    case FormatPieceKind::POINT:
        return digits(piece);
    case FormatPieceKind::GENERAL:
        if (!number(false, true))
            return false;
        text += '?';
        return true;
    case FormatPieceKind::PERCENT:
        if (before.all != " ") // many countries write "50 %"
            (text += SPACE) += '?';
        text += '%';
        pattern.percent = true;
        return true;
    case FormatPieceKind::SLASH:
        slash(piece);
        return true;
    case FormatPieceKind::VALUE:
        capture("(.*)", CAPTURE_TEXT);
        return true;
    case FormatPieceKind::TEXT: {
        quote(std::string(piece.inside));
        const auto is_symbol = [](const FormatPiece &neighbour) {
            return neighbour.all.starts_with('"') || neighbour.kind == FormatPieceKind::CURRENCY ||
                   neighbour.kind == FormatPieceKind::PERCENT;
        };
        if (piece.all == " " && (is_symbol(before) || is_symbol(reader.peek()))) // "12\u20ac" is as good as "12 \u20ac"
            text += '?';
        return piece.all[0] != '"' || (piece.all.size() > 1 && piece.all.back() == '"');
    }
    case FormatPieceKind::BLANK:
        text += "[ ]?";
        return true;
    case FormatPieceKind::FILL:
        if (!piece.inside.empty()) {
            text += "(?:";
            quote(std::string(piece.inside));
            text += ")*";
        }
        return true;
    case FormatPieceKind::CURRENCY:
        quote(std::string(piece.inside));
        return true;
    case FormatPieceKind::CONDITION:
    case FormatPieceKind::COLOR:
        return false; // can't be typed
    case FormatPieceKind::COMMAS:
    case FormatPieceKind::EXPONENT:
    case FormatPieceKind::UNKNOWN:
    case FormatPieceKind::END:
        quote(std::string(piece.all));
        return true;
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
    text = "^";
    for (FormatPiece piece; (piece = reader.next()).kind != FormatPieceKind::END; before = piece)
        if (!take(piece))
            return false;
    text += '$';
    return true;
}

} // namespace

static bool compile(OvRegexp *regexp, const char *what, const std::string &text)
{
    const OvRegError error = ov_regcomp(regexp, text.c_str(), OV_REG_ICASE);
    if (error == OV_REG_NOERROR)
        return true;
    g_warning("expression [%s] produced [%s]", what, text.c_str());
    g_printerr("%s\n", ov_regerror(error, regexp).c_str());
    return false;
}

// The pattern of a format for the locale of now, or null when it has none.
static FormatPattern *pattern_of(StyleFormat *fmt)
{
    if (fmt->family == FMT_GENERAL || fmt->family == FMT_MARKUP)
        return nullptr;
    if (!fmt->pattern || fmt->pattern->generation != format_locale_generation()) {
        fmt->pattern.reset(new FormatPattern);
        fmt->pattern->generation = format_locale_generation();
        if (!PatternBuilder(fmt->format.c_str(), *fmt->pattern).build())
            fmt->pattern->text.clear();
        const std::vector<CaptureKind> &kinds = fmt->pattern->kinds;
        if (const size_t year = fmt->format.find("yyyy"); year != std::string::npos &&
                                                          std::ranges::count(kinds, CAPTURE_DAY) &&
                                                          std::ranges::count(kinds, CAPTURE_MONTH))
            fmt->pattern->with_short_year.reset(
                style_format_new_XL(std::string(fmt->format).erase(year, 2).c_str(), false));
    }
    return fmt->pattern->text.empty() ? nullptr : fmt->pattern.get();
}

// ---- From what was captured to a value

namespace
{

struct Reader {
    const QdlDateConventions *date_conv;
    std::optional<int> day, month, year, short_year;
    std::optional<double> hours, minutes, seconds;
    double number = 0, numerator = 0;
    bool number_seen = false, percent = false, negative = false, am = false, pm = false;
    bool total_hours = false, total_minutes = false, total_seconds = false;

    bool take(CaptureKind kind, const std::string &text);
    Value *result() const;

private:
    bool take_integer(const char *p);
    bool take_decimals(const std::string &text);
    bool date(int &serial) const;
};

int month_named(const std::string &text, CalendarNames list)
{
    const auto folded = [](const char *name) { return std::string(OwnedText(g_utf8_casefold(name, -1)).get()); };
    const std::string wanted = folded(text.c_str());
    for (int i = 0; i < 12; ++i)
        for (const char *name : {calendar_name_in_english(list, i), calendar_name(list, i).c_str()})
            if (folded(name) == wanted)
                return i + 1;
    return 0;
}

// Groups of digits with separators between them.
bool Reader::take_integer(const char *p)
{
    if (!*p)
        return true;
    if (seconds) // "1:234.5" is no time, and not the 4 in it either
        return false;
    if (*p == '-' || *p == '+')
        negative |= *p++ == '-';
    const std::vector<std::string> &separators = thousand_separators();
    for (bool is_first = true;;) {
        if (number > DBL_MAX / 1000)
            return false;
        char *end;
        errno = 0;
        const unsigned long long group = strtoull(p, &end, 10);
        if (errno == ERANGE)
            return false;
        if (end == p)
            break;
        number = number * 1000 + double(group);
        const auto separator = std::ranges::find_if(
            separators, [&](const std::string &text) { return g_str_has_prefix(end, text.c_str()); });
        if (separator == separators.end())
            break;
        // "0,125" and "1234,567" have decimals, in another country's writing.
        if (is_first && (*p == '0' || end - p > 3))
            return false;
        is_first = false;
        p = end + separator->size();
    }
    if (negative)
        number = -number;
    return number_seen = true;
}

bool Reader::take_decimals(const std::string &text)
{
    const std::string &decimal = format_get_decimal();
    if (!text.starts_with(decimal))
        return true;
    const std::string digits = "." + text.substr(decimal.size());
    if (seconds) {
        *seconds += g_ascii_strtod(digits.c_str(), nullptr);
        return true;
    }
    // Read as one text, per cent and all: 4 and 0.81 added up aren't the number nearest to 4.81.
    const size_t e = digits.find_first_of("eE");
    const long written = e == std::string::npos ? 0 : strtol(digits.c_str() + e + 1, nullptr, 10);
    const long exponent = std::clamp(written, -9999L, 9999L) - (percent ? 2 : 0);
    const std::string all = text_printf("%.0f%se%ld", std::fabs(number), digits.substr(0, e).c_str(), exponent);
    number = g_ascii_strtod(all.c_str(), nullptr) * (negative ? -1 : 1);
    percent = false;
    return number_seen = true;
}

bool Reader::take(CaptureKind kind, const std::string &text)
{
    const int integer = int(std::clamp<long>(strtol(text.c_str(), nullptr, 10), -INT_MAX, INT_MAX));
    switch (kind) {
    case CAPTURE_DAY_NAME:
        return true;
    case CAPTURE_DAY:
        day = integer;
        return true;
    case CAPTURE_MONTH:
        month = integer;
        return true;
    case CAPTURE_YEAR4:
        year = integer;
        return true;
    case CAPTURE_YEAR2:
        short_year = integer;
        return true;
    case CAPTURE_NUMERATOR:
        numerator = g_ascii_strtod(text.c_str(), nullptr);
        return true;
    case CAPTURE_MONTH_NAME:
        month = month_named(text, MONTH_NAMES);
        return *month > 0;
    case CAPTURE_MONTH_ABBREV:
        month = month_named(text, SHORT_MONTH_NAMES);
        return *month > 0;
    case CAPTURE_TOTAL_HOURS:
    case CAPTURE_TOTAL_MINUTES:
    case CAPTURE_TOTAL_SECONDS:
        negative |= text.starts_with('-');
        (kind == CAPTURE_TOTAL_HOURS     ? total_hours
         : kind == CAPTURE_TOTAL_MINUTES ? total_minutes
                                         : total_seconds) = true;
        (kind == CAPTURE_TOTAL_HOURS ? hours : kind == CAPTURE_TOTAL_MINUTES ? minutes : seconds) = std::abs(integer);
        return true;
    case CAPTURE_HOUR:
        hours = std::abs(integer);
        return true;
    case CAPTURE_MINUTE:
        minutes = std::abs(integer);
        return true;
    case CAPTURE_SECOND:
        seconds = std::abs(integer);
        return true;
    case CAPTURE_AMPM:
        (text.starts_with('P') || text.starts_with('p') ? pm : am) = true;
        return true;
    case CAPTURE_INTEGER:
        return take_integer(text.c_str());
    case CAPTURE_DECIMALS:
        return take_decimals(text);
    case CAPTURE_DENOMINATOR: {
        const double denominator = g_ascii_strtod(text.c_str(), nullptr);
        if (denominator <= 0 || (negative && numerator < 0))
            return false;
        number += (negative ? -numerator : numerator) / denominator;
        return number_seen = true;
    }
    case CAPTURE_TEXT:
        break; // read before
    }
    return true;
}

// The serial of the day, with today's day, month and year where none is given. A month without a year is the nearest
// one.
bool Reader::date(int &serial) const
{
    serial = 0;
    if (!year && !short_year && !month && !day)
        return true;
    const time_t now = time(nullptr);
    struct tm today;
    localtime_r(&now, &today);
    const int this_year = today.tm_year + 1900, this_month = today.tm_mon + 1;

    int y = this_year;
    if (year) {
        y = *year;
    } else if (short_year) {
        const int first = this_year - 75;
        y = first + (*short_year - first % 100 + 100) % 100;
    } else if (month) {
        const int ahead = *month - this_month;
        y += ahead < -6 ? 1 : ahead > 5 ? -1 : 0;
    }
    const int m = month.value_or(this_month);
    int d = day.value_or(today.tm_mday);
    if (!day && g_date_valid_month(GDateMonth(m)) && y > 0) // "Feb-05" is a month on the 31st as well
        d = std::min(d, int(g_date_get_days_in_month(GDateMonth(m), GDateYear(y))));
    if (y < 1900 || !g_date_valid_dmy(GDateDay(std::min(d, 255)), GDateMonth(m), GDateYear(y)))
        return false;
    GDate date;
    g_date_clear(&date, 1);
    g_date_set_dmy(&date, GDateDay(d), GDateMonth(m), GDateYear(y));
    serial = datetime_g_to_serial(&date, date_conv);
    return serial >= 0; // days before the workbook's first one can't be shown
}

Value *Reader::result() const
{
    if (number_seen) {
        const double value = percent ? number / 100 : number; // times 0.01 isn't 0.35 for 35
        return std::isfinite(value) ? value_new_float(value) : nullptr;
    }
    int serial;
    if (!date(serial))
        return nullptr;
    const bool has_time = hours || minutes || seconds;
    if (!has_time && !year && !short_year && !month && !day) // "Mon" names no day
        return nullptr;
    if (!has_time)
        return value_new_int(serial);

    double h = hours.value_or(0);
    const double m = minutes.value_or(0), s = seconds.value_or(0);
    if (!total_hours) {
        if (pm && h < 12)
            h += 12;
        else if (am && h == 12)
            h = 0;
    }
    if ((h > 23 && !total_hours) || (m > 59 && !total_minutes) || (s >= 60 && !total_seconds))
        return nullptr;
    if (h == 0 && m == 0 && s == 0)
        return value_new_int(serial);
    const double time = serial + (h * 3600 + m * 60 + s) / 86400;
    return value_new_float(negative ? -time : time);
}

} // namespace

static Value *read_by(StyleFormat *fmt, const char *text, const QdlDateConventions *date_conv)
{
    FormatPattern *pattern = pattern_of(fmt);
    if (!pattern || (!pattern->regexp.pattern && !compile(&pattern->regexp, fmt->format.c_str(), pattern->text))) {
        if (pattern)
            pattern->text.clear();
        return nullptr;
    }
    std::array<OvRegmatch, 40> groups;
    if (ov_regexec(&pattern->regexp, text, groups.size(), groups.data()) != OV_REG_NOERROR)
        return nullptr;

    Reader reader;
    reader.date_conv = date_conv;
    reader.percent = pattern->percent;
    for (size_t i = 0; i < pattern->kinds.size() && i + 1 < groups.size(); ++i) {
        const OvRegmatch &group = groups[i + 1];
        const std::string part = group.start < 0 ? "" : std::string(text + group.start, text + group.end);
        if (pattern->kinds[i] == CAPTURE_TEXT) {
            Value *value = value_new_string(part.c_str());
            value_set_fmt(value, fmt);
            return value;
        }
        if (!reader.take(pattern->kinds[i], part))
            return nullptr;
    }
    Value *value = reader.result();
    if (value)
        value_set_fmt(value, fmt);
    return value;
}

// ---- The built-in formats, tried in order

namespace
{
struct Matcher {
    OwnedFormat format;
    std::vector<OwnedFormat> alike; // dates that read the same texts, but show other ones: "yyyy-mm-d" and "yyyy-mm-dd"
};
} // namespace

static std::vector<Matcher> matchers;

// What is written besides what people are offered: by other programs, in America, and by other countries.
static constexpr const char *foreign_formats[] = {"yyyy-mm-dd hh:mm", "yyyy-mm-dd hh:mm:ss",
                                                  "[h]:mm:ss.000",    "yyyy-mm-dd hh:mm:ss.000",
                                                  "#,##0%",           "#,##0.00%"},
                            *american_formats[] = {"mmmm d, yyyy",        "mmm d, yyyy",       "d mmm yyyy",
                                                   "m/d/yyyy h:mm AM/PM", "m/d/yy h:mm AM/PM", "m/d/yyyy h:mm:ss AM/PM",
                                                   "m/d/yyyy h:mm:ss"},
                            *other_formats[] = {"d-mmm-yyyy", "d-mmm-yy", "d mmm yyyy", "dd.mm.yyyy"};

// All of them in one pattern: most texts fit none, and for the others it tells which is the first that fits.
static struct {
    OvRegexp regexp;
    unsigned generation;
    std::vector<size_t> ends; // the empty group at the end of each one's pattern; 0 where there is no pattern
    std::vector<OvRegmatch> groups;
} any;

void format_match_init()
{
    currency_date_format_init();
    std::map<std::string, size_t> known;
    for (int family = FMT_GENERAL; family < FMT_TEXT; ++family) {
        for (const std::string &text : cell_formats(FormatFamily(family))) {
            OwnedFormat fmt(style_format_new_XL(text.c_str(), false));
            const FormatPattern *pattern = pattern_of(fmt.get());
            if (!pattern)
                continue;
            const auto [place, is_new] = known.try_emplace(pattern->text, matchers.size());
            if (is_new) {
                matchers.push_back({std::move(fmt), {}});
            } else if (Matcher &matcher = matchers[place->second];
                       style_format_is_date_or_time(fmt.get()) &&
                       pattern->kinds == pattern_of(matcher.format.get())->kinds) {
                // After 2026-03-30 comes 2026-04-06: where the year comes first, all have two digits.
                if (text == "yyyy-mm-dd" || text == "yyyy/mm/dd")
                    std::swap(fmt, matcher.format);
                matcher.alike.push_back(std::move(fmt));
            }
        }
    }
    const auto add = [](const std::string &text) {
        matchers.push_back({OwnedFormat(style_format_new_XL(text.c_str(), false)), {}});
    };
    std::ranges::for_each(foreign_formats, add);
    if (const HomeFormats &home = cell_formats_home(); home.date.empty()) {
        std::ranges::for_each(american_formats, add);
    } else {
        std::ranges::for_each(other_formats, add);
        const std::string time = home.time.empty() ? "h:mm" : home.time;
        add(home.date + " " + time + ":ss");
        if (const size_t year = home.date.find("yyyy"); year != std::string::npos)
            for (const char *seconds : {"", ":ss"})
                add(std::string(home.date).erase(year, 2) + " " + time + seconds);
    }
}

void format_match_finish()
{
    matchers.clear();
    ov_regfree(&any.regexp);
    currency_date_format_shutdown();
}

static void follow_locale()
{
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
    scope.reset();
    follow_locale();
}

static void combine_matchers()
{
    std::string all;
    size_t groups = 0;
    any.ends.clear();
    for (const Matcher &matcher : matchers) {
        const FormatPattern *pattern = pattern_of(matcher.format.get());
        any.ends.push_back(pattern ? groups += pattern->kinds.size() + 1 : 0);
        if (pattern)
            all += (all.empty() ? "" : "|") + pattern->text + "()";
    }
    any.groups.resize(groups + 1);
    any.generation = format_locale_generation();
    compile(&any.regexp, "built-in formats", all);
}

// The place of the first matcher whose pattern fits, or behind the last.
static size_t first_matcher(const char *text)
{
    if (!any.regexp.pattern || any.generation != format_locale_generation())
        combine_matchers();
    if (ov_regexec(&any.regexp, text, any.groups.size(), any.groups.data()) != OV_REG_NOERROR)
        return matchers.size();
    return size_t(std::find_if(any.ends.begin(), any.ends.end(),
                               [](size_t end) { return end > 0 && any.groups[end].start >= 0; }) -
                  any.ends.begin());
}

// "120/80" and "13/14" are no numbers; "1 1/2" is one.
static bool lacks_whole_number(const char *fraction)
{
    const char *slash = strchr(fraction, '/'), *space = strchr(fraction, ' ');
    return slash && (!space || space > slash);
}

static Value *read_by(const Matcher &matcher, const char *text, const QdlDateConventions *date_conv)
{
    if (matcher.format->family == FMT_FRACTION && lacks_whole_number(text))
        return nullptr;
    Value *value = read_by(matcher.format.get(), text, date_conv);
    if (!value || matcher.alike.empty())
        return value;
    const auto shows_text = [&](const OwnedFormat &format) {
        return format_value(format.get(), value, nullptr, -1, date_conv) == text;
    };
    if (!shows_text(matcher.format))
        if (const auto exact = std::ranges::find_if(matcher.alike, shows_text); exact != matcher.alike.end())
            value_set_fmt(value, exact->get());
    return value;
}

// ---- Reading what was typed

// No number takes more characters; a text of a million of them isn't worth the search.
static constexpr size_t LONGEST_NUMBER = 1000;

static bool only_spaces(const char *p)
{
    return !p[strspn(p, " ")];
}

Value *format_match_simple(const char *text)
{
    for (const bool b : {true, false})
        if (qdl_ascii_strcase_equal(text, format_boolean(b)))
            return value_new_bool(b);
    if (*text == '#') {
        for (int error = ERROR_NULL; error < ERROR_UNKNOWN; ++error)
            if (!strcmp(text, value_error_name(StandardError(error), true)))
                return value_new_error_std(nullptr, StandardError(error));
        return nullptr;
    }
    if (g_ascii_isalpha(*text))
        return nullptr;

    if (strpbrk(text, "xX")) // the library reads "0x1F"
        return nullptr;

    char *end;
    errno = 0;
    const long integer = strtol(text, &end, 10);
    if (end != text && errno != ERANGE && integer >= INT_MIN && integer <= INT_MAX && only_spaces(end))
        return value_new_int(int(integer));
    const double number = strtod(text, &end);
    if (end != text && std::isfinite(number) && only_spaces(end))
        return value_new_float(number);
    return nullptr;
}

// In the order that the cell has, also with a short year.
static Value *read_by_cell(StyleFormat *format, const char *text, const QdlDateConventions *date_conv)
{
    if (Value *value = read_by(format, text, date_conv))
        return value;
    const FormatPattern *pattern = pattern_of(format);
    Value *value =
        pattern && pattern->with_short_year ? read_by(pattern->with_short_year.get(), text, date_conv) : nullptr;
    if (value)
        value_set_fmt(value, format);
    return value;
}

// Whether a format shows numbers alone, so that "1/2" in such a cell is a half, and no day.
static bool is_for_numbers(StyleFormat *format)
{
    const FormatPattern *pattern = pattern_of(format);
    return pattern && !style_format_is_date_or_time(format) &&
           std::ranges::any_of(pattern->kinds,
                               [](CaptureKind kind) { return kind == CAPTURE_INTEGER || kind == CAPTURE_NUMERATOR; });
}

// "-$4.00" and "($4.00)" are how amounts are shown; `text` is what they have besides the sign or the brackets. Null when it is
// no amount; a plain number is one only where `may_be_plain`.
static Value *negative_money(const char *text, StyleFormat *cur_fmt, const QdlDateConventions *date_conv,
                             bool may_be_plain)
{
    if (strchr("-+'(", *text))
        return nullptr;
    const OwnedValue amount(format_match(text, cur_fmt, date_conv));
    if (!amount || (!amount->fmt && !may_be_plain) || (amount->fmt && style_format_is_date_or_time(amount->fmt)) ||
        (amount->type != VALUE_INTEGER && amount->type != VALUE_FLOAT))
        return nullptr;
    Value *value = value_new_float(-value_get_as_float(amount.get()));
    value_set_fmt(value, amount->fmt);
    return value;
}

static Value *bracketed_money(const std::string &text, StyleFormat *cur_fmt, const QdlDateConventions *date_conv)
{
    if (text.size() < 3 || text.front() != '(' || text.back() != ')')
        return nullptr;
    // "(12.50)" is an amount; "(7)" may number a paragraph, but not in a cell that is formatted for numbers.
    const bool may_be_plain =
        text.find(format_get_decimal()) != std::string::npos || (cur_fmt && is_for_numbers(cur_fmt));
    Value *value = negative_money(text.substr(1, text.size() - 2).c_str(), cur_fmt, date_conv, may_be_plain);
    if (value) // by the format that shows it as it was typed
        for (const FormatFamily family : {FMT_NUMBER, FMT_CURRENCY})
            for (const std::string &format : cell_formats(family))
                if (const OwnedFormat shown(style_format_new_XL(format.c_str(), false));
                    format.find('(') != std::string::npos &&
                    format_value(shown.get(), value, nullptr, -1, date_conv) == text) {
                    value_set_fmt(value, shown.get());
                    return value;
                }
    return value;
}

static std::string_view without_spaces_around(std::string_view text)
{
    for (const std::string_view space : SPACES) {
        while (text.starts_with(space))
            text.remove_prefix(space.size());
        while (text.ends_with(space))
            text.remove_suffix(space.size());
    }
    return text;
}

// "5 kg" and "1,234.5kg" in a cell that shows "5.00 kg": with the texts around its number, however that is written. Null also
// where the cell shows another number than it holds, such as thousands.
static Value *number_with_unit(std::string_view text, StyleFormat *format, const QdlDateConventions *date_conv)
{
    std::string before, behind;
    bool number_seen = false;
    FormatReader reader(format->format.c_str());
    for (FormatPiece piece; (piece = reader.next()).kind != FormatPieceKind::END;) {
        switch (piece.kind) {
        case FormatPieceKind::COMMAS:
            if (reader.peek().kind != FormatPieceKind::DIGITS)
                return nullptr;
            [[fallthrough]];
        case FormatPieceKind::DIGITS:
        case FormatPieceKind::POINT:
        case FormatPieceKind::GENERAL:
            if (!behind.empty())
                return nullptr;
            number_seen = true;
            break;
        case FormatPieceKind::TEXT:
        case FormatPieceKind::CURRENCY:
            (number_seen ? behind : before) += piece.inside;
            break;
        case FormatPieceKind::BLANK:
        case FormatPieceKind::FILL:
        case FormatPieceKind::COLOR:
            break;
        default:
            return nullptr;
        }
    }
    const std::string_view first = without_spaces_around(before), last = without_spaces_around(behind);
    text = without_spaces_around(text);
    if (!number_seen || (first.empty() && last.empty()) || text.size() <= first.size() + last.size() ||
        !text.starts_with(first) || !text.ends_with(last))
        return nullptr;
    text = text.substr(first.size(), text.size() - first.size() - last.size());
    OwnedValue value(format_match(std::string(without_spaces_around(text)).c_str(), nullptr, date_conv));
    if (!value || !value_type_is_number(value->type) || (value->fmt && value->fmt->family != FMT_NUMBER))
        return nullptr;
    value_set_fmt(value.get(), format);
    return value.release();
}

// "\u20ac 12" and "1.234,56 EUR" where people write "12 \u20ac": the country's own money, however it is written, shown as usual.
static Value *home_money(const char *text, const QdlDateConventions *date_conv)
{
    std::string_view amount = text;
    const auto takes = [&](std::string_view part, bool at_begin) {
        if (part.empty() || amount.size() <= part.size() ||
            !qdl_ascii_strcase_equal(amount.substr(at_begin ? 0 : amount.size() - part.size(), part.size()), part))
            return false;
        amount = at_begin ? amount.substr(part.size()) : amount.substr(0, amount.size() - part.size());
        return true;
    };
    const std::string &symbol = format_get_currency(nullptr, nullptr), code = format_currency_code();
    for (const bool at_begin : {true, false}) {
        const bool is_letters = g_ascii_isalpha(symbol[0]) && takes(symbol, at_begin);
        if (!is_letters && !takes(symbol, at_begin) && !takes(code, at_begin))
            continue;
        const size_t length = amount.size();
        while (std::ranges::any_of(SPACES, [&](std::string_view space) { return takes(space, at_begin); }))
            ;
        if (is_letters && amount.size() == length) // "2R" is no two rand
            return nullptr;
        const std::string number(amount);
        OwnedValue value(format_match(number.c_str(), nullptr, date_conv));
        if (!value || (value->type != VALUE_INTEGER && value->type != VALUE_FLOAT) ||
            (value->fmt && value->fmt->family != FMT_NUMBER))
            return nullptr;
        const bool has_decimals = number.find(format_get_decimal()) != std::string::npos;
        const OwnedFormat shown(style_format_new_XL(cell_formats(FMT_CURRENCY)[has_decimals ? 3 : 0].c_str(), false));
        value_set_fmt(value.get(), shown.get());
        return value.release();
    }
    return nullptr;
}

static Value *read_as_number(const char *text, StyleFormat *cur_fmt, const QdlDateConventions *date_conv)
{
    for (const std::string &fraction : cell_formats(FMT_FRACTION)) {
        const OwnedFormat format(style_format_new_XL(fraction.c_str(), false));
        if (Value *value = read_by(format.get(), text, date_conv)) {
            value_set_fmt(value, cur_fmt);
            return value;
        }
    }
    return nullptr;
}

Value *format_match(const char *text, StyleFormat *cur_fmt, const QdlDateConventions *date_conv)
{
    if (!*text)
        return value_new_empty();
    if (*text == '\'')
        return value_new_string(text + 1);
    if (cur_fmt && cur_fmt->family == FMT_TEXT)
        return value_new_string(text);
    const bool is_short = strnlen(text, LONGEST_NUMBER + 1) <= LONGEST_NUMBER;
    if (cur_fmt && is_short)
        if (Value *value = read_by_cell(cur_fmt, text, date_conv))
            return value;
    if (Value *value = format_match_simple(text))
        return value;
    if (!is_short || !strpbrk(text, "0123456789")) // what follows reads some digit
        return nullptr;
    if (cur_fmt)
        if (Value *value = number_with_unit(text, cur_fmt, date_conv))
            return value;
    if (cur_fmt && strchr(text, '/') && is_for_numbers(cur_fmt))
        if (Value *value = read_as_number(text, cur_fmt, date_conv))
            return value;
    for (size_t i = first_matcher(text); i < matchers.size(); ++i)
        if (Value *value = read_by(matchers[i], text, date_conv))
            return value;
    if (Value *value = home_money(text, date_conv))
        return value;
    return *text == '-'   ? negative_money(text + 1, cur_fmt, date_conv, false)
           : *text == '(' ? bracketed_money(text, cur_fmt, date_conv)
                          : nullptr;
}

Value *format_match_number(const char *text, StyleFormat *cur_fmt, const QdlDateConventions *date_conv)
{
    Value *value = format_match(text, cur_fmt, date_conv);
    if (value && value->type != VALUE_FLOAT && value->type != VALUE_INTEGER && value->type != VALUE_BOOLEAN) {
        value_release(value);
        return nullptr;
    }
    return value;
}
