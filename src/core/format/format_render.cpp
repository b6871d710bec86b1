/*
 * Writes a value as text the way a number format asks for it. format_value_gstring() picks the
 * section that fits the value; a plain one goes to the general functions, another to a
 * SectionRenderer, which walks through the pieces of a FormatReader and appends to the target.
 * Digit placeholders are only counted in a DigitPlan at first, and render_number() writes the
 * digits once something must stand behind them. Dates and times share one Clock, worked out when
 * first needed. A negative number that would show nothing but zeros is rendered again as 0 or as
 * its positive.
 */
#include "core/format/format_render.h"

#include "core/format/calendar_names.h"
#include "core/format/format_reader.h"
#include "core/numeric/special.h"
#include "core/value/array.h"
#include "core/value/date.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <array>
#include <cfloat>
#include <charconv>
#include <climits>
#include <cmath>
#include <cstring>
#include <optional>

static constexpr double PRECISION_LIMIT = 1e16; // whole numbers above it have no certain last digit
static constexpr int MOST_DIGITS = 16;
static constexpr int LAST_DATE = 2958465; // the end of the year 9999

template <class... Args>
static void append(std::string &target, const char *format, Args... args)
{
    char text[512];
    const int length = snprintf(text, sizeof text, format, args...);
    target.append(text, size_t(std::clamp(length, 0, int(sizeof text) - 1)));
}

// A whole number, with zeros before it up to `width` digits.
static void append_int(std::string &target, int64_t value, int width = 0)
{
    char text[24];
    const size_t length = size_t(std::to_chars(text, std::end(text), value).ptr - text);
    if (int(length) < width)
        target.append(size_t(width) - length, '0');
    target.append(text, length);
}

// As "%.*g" does it, several times faster, but that halves are rounded up as people do it: 2461378.5 to 2461379. Many of them lie a
// little below what was typed.
static void append_shortest(std::string &target, double value, int precision)
{
    constexpr int ALL_DIGITS = 15;
    // One step away from zero lifts a tie over the half, where to_chars() would go to the even
    // digit. With 15 digits or more the value is written as it is.
    if (precision < ALL_DIGITS)
        value = std::nextafter(value, std::copysign(HUGE_VAL, value));
    char text[64];
    const char *end =
        std::to_chars(text, std::end(text), value, std::chars_format::general, precision < 0 ? 6 : precision).ptr;
    const std::string_view written(text, size_t(end - text));
    const size_t point = written.find('.');
    target += written.substr(0, point);
    if (point != std::string_view::npos)
        target.append(format_get_decimal()) += written.substr(point + 1);
}

// ---- The general format

static void format_general_int(std::string &target, int v, int width)
{
    const bool limited = width > 0 && v != 0;
    width -= v < 0;
    // If the digits don't fit, 5 of the width go to the point and an exponent such as "e+07":
    // 12345678 in 7 becomes "1.2e+07".
    if (!limited || std::ceil(std::log10(std::fabs(v))) <= width)
        append_int(target, v);
    else
        append_shortest(target, v, width - 5);
}

static void format_general_float(std::string &target, double v, double width)
{
    // Whole numbers in the range of int go the exact way, and 0 with them, so the logarithm below
    // is never taken of 0.
    if (v >= INT_MIN && v <= INT_MAX && v == std::floor(v))
        return format_general_int(target, int(v), int(width));
    if (width < 0)
        return append_shortest(target, v, 15);
    if (v < 0)
        --width;
    const double l = std::log10(std::fabs(v));
    // Leaves a place for the decimal point: a width of 8 gives 7 digits, while 8.5 gives 8.
    int prec = std::max(0, int(std::floor(width - 0.4)));
    // An exponent takes the room of four digits, and of one more for each digit after its second.
    if (l > 0) {
        // 1234567.8 in a width of 6 has 7 whole digits but room for 5, so an exponent is used and
        // 1 digit is left: "1e+06".
        int e = int(std::ceil(l));
        if (e > prec)
            for (prec -= 4; e > 99; e /= 10)
                --prec;
    } else {
        int e = int(std::floor(l));
        // The first digit other than 0 would lie outside a narrow column, so only 0 or 1 is shown:
        // 0.05 in a width of 3 is "0".
        if (width < 5 && -e >= prec) {
            target += std::fabs(v) < 0.5 ? "0" : v < 0 ? "-1" : "1"; // half a day isn't none
            return;
        }
        // From 0.0001 up the number is written without an exponent, and the zeros behind the point
        // cost digits: 0.0123456789 in a width of 8 has 7 - 2 = 5 of them left, "0.012346".
        if (e >= -4)
            prec += e;
        else
            for (prec -= 4; e <= -100; e /= 10)
                --prec;
    }
    append_shortest(target, v, std::clamp(prec, 1, 15));
}

// ---- Digits by a section's placeholders

namespace
{
// What the placeholders add up to. The counts of spaces include the zeros as well as the question
// marks, so "0.0?#" has right_req 1, right_spaces 2 and right_optional 2, and left_spaces exceeds
// left_req only if a "?" was met before the point.
struct DigitPlan {
    int right_optional = 0, right_spaces = 0, right_req = 0;
    int left_spaces = 0, left_req = 0;
    double divisor = 1; // 1000 for each comma behind the digits
    bool rendered = false, decimal_seen = false, group_thousands = false, has_fraction = false;
    int left_places = 0; // before the decimal point, of any kind
    struct Text {
        int place; // how many of them stand before it
        std::string_view text;
    };
    std::vector<Text> left_texts; // between them, as in "000-00-0000"
};
} // namespace

// The digits of a whole number, from the last to the first, with the separators and texts between them.
static int append_whole(std::string &target, double whole, const DigitPlan &plan)
{
    char reversed[1024]; // 309 digits, with separators of up to four bytes
    int length = 0, digits = 0;
    const std::string &separator = format_get_thousand();
    const auto put_text = [&](std::string_view text) {
        for (size_t i = text.size(); i-- > 0 && length < int(sizeof reversed) - 1;)
            reversed[length++] = text[i];
    };
    const auto put = [&](char digit) {
        if (plan.group_thousands && digits > 0 && digits % 3 == 0)
            put_text(separator);
        // Places are counted from the right here. "000-00-0000" has 9 of them and hyphens behind
        // the 3rd and 5th, so these go in once 4 and 6 digits are there: "123-45-6789".
        for (size_t i = plan.left_texts.size(); i-- > 0;)
            if (plan.left_places - plan.left_texts[i].place == digits)
                put_text(plan.left_texts[i].text);
        if (length < int(sizeof reversed))
            reversed[length++] = digit;
        ++digits;
    };
    // Digits beyond the limit become zeros, which also brings the number into the range of
    // int64_t: 2e17 gives two zeros and leaves 2e15.
    for (; whole > PRECISION_LIMIT; whole /= 10)
        put('0');
    if (whole >= 1)
        for (auto rest = int64_t(std::round(whole)); rest > 0; rest /= 10)
            put(char('0' + rest % 10));
    // Taken before zeros are added below, as render_number() counts these digits against
    // MOST_DIGITS.
    const int significant = digits;

    // With texts between the places the zeros must go through put(), which sets the texts in: 12
    // by "000-00-0000" becomes "000-00-0012".
    if (!plan.left_texts.empty()) {
        while (digits < plan.left_req)
            put('0');
    } else if (plan.left_req > digits) {
        target.append(size_t(std::max(0, plan.left_spaces - plan.left_req)), ' ');
        target.append(size_t(plan.left_req - digits), '0');
    }
    while (length > 0)
        target += reversed[--length];
    return significant;
}

static void render_number(std::string &target, double number, const DigitPlan &plan)
{
    static const auto halves = [] { // of the last digit that is shown
        std::array<double, 32> table;
        for (size_t i = 0; i < table.size(); ++i)
            table[i] = 5 * std::pow(10, -double(i) - 1);
        return table;
    }();
    const size_t decimals = size_t(plan.right_optional + plan.right_req);
    if (number != std::floor(number)) { // of a long whole number it would change the last digit
        // With half of the last place added, cutting the digits off rounds the number: 2.347 at
        // two decimals becomes 2.352 and shows "2.35". Before a fraction the whole part must stay:
        // 2.75 would turn into 3.
        if (!plan.has_fraction)
            number += decimals < halves.size() ? halves[decimals] : 0;
        number = quadrel_add_epsilon(number);
    }
    number = std::min(number, DBL_MAX); // the percentage of the largest one doesn't fit

    double whole;
    double rest = std::modf(number, &whole);
    const size_t begin = target.size();
    int digits = append_whole(target, whole, plan);
    const size_t whole_end = target.size();
    if (plan.decimal_seen)
        target += format_get_decimal();
    // Takes one digit off the front of `rest`. Once 16 digits are out, whole ones included, zeros
    // follow, as a double has no more to give.
    const auto next_digit = [&] {
        rest *= 10;
        const int digit = int(rest);
        rest -= digit;
        return digits++ < MOST_DIGITS ? char('0' + digit) : '0';
    };
    for (int i = 0; i < plan.right_req; ++i)
        target += next_digit();

    const size_t required_end = target.size();
    for (int i = 0; i < plan.right_optional; ++i)
        target += next_digit();
    while (target.size() > required_end && target.back() == '0')
        target.pop_back();
    const bool may_lack_decimals = plan.right_optional > 0 && plan.right_spaces == 0; // "0.##" but not "0." or "0.??"
    // right_spaces counts zeros too, so a format with a required decimal never comes to this cut
    // and loses none. The point stays if nothing stands before it.
    if (may_lack_decimals && target.size() == required_end && whole_end > begin)
        return target.resize(whole_end); // "59", not "59."
    const int spaces = plan.right_spaces - plan.right_req - int(target.size() - required_end);
    target.append(size_t(std::max(0, spaces)), ' ');
}

// ---- One section's text, code by code

namespace
{

struct Clock {
    int year, month, day, weekday; // Sunday is 0
    int hour, minute, second;
    int64_t fraction; // of the second, in the digits that the section shows
};

// Renders one number by one section, once: the reader runs on and the number is changed on the
// way. It keeps references to the target and the section, so both must outlive it; text that the
// target already holds is left alone.
class SectionRenderer {
public:
    SectionRenderer(std::string &target, double number, int width, const FormatSection &section,
                    const QdlDateConventions *date_conv)
        : target(target), start(target.size()), number(number), width(width), section(section), date_conv(date_conv),
          reader(section.format.c_str())
    {
    }

    void render();
    // Of a number other than 0 not one digit but zeros could be shown: what is left of a difference by rounding, mostly.
    bool shows_zeros_alone() const { return zeros && !others && !no_date; }

private:
    void render_pending();
    void look_at_digits(size_t from);
    void general();
    void literal(std::string_view text);
    void commas(const FormatPiece &piece);
    void digits(std::string_view places);
    void point();
    void exponent(char letter);
    void round_to_whole();
    void fraction(const FormatPiece &piece);
    void date_or_time(const FormatPiece &piece);
    void day(size_t run);
    void month(size_t run);
    void elapsed(FormatPieceKind unit);
    const Clock &clock();
    FormatPieceKind what_follows() const;
    bool before_digits() const { return reader.peek().kind == FormatPieceKind::DIGITS; }

    std::string &target;
    const size_t start;
    std::optional<size_t> whole_end; // of the digits before a fraction
    double number;
    const int width;
    const FormatSection &section;
    const QdlDateConventions *date_conv;
    FormatReader reader;
    DigitPlan plan;
    bool can_render = false; // a digit placeholder was met
    bool elapsed_done = false, clock_known = false, no_date = false;
    bool zeros = false, others = false; // among the digits that the number has given
    // Stays at this date when there is none to show, so month() can look up a name even then.
    Clock time = {1900, 1, 1, 0, 0, 0, 0, 0};
    std::string fill;
    size_t fill_place = 0;
};

void SectionRenderer::render_pending()
{
    // Called before a text is written, it keeps digits and texts in order; once the digits are
    // out, further calls do nothing.
    if (!can_render || plan.rendered)
        return;
    plan.rendered = true;
    const size_t begin = target.size();
    render_number(target, number / plan.divisor, plan);
    look_at_digits(begin);
    whole_end = target.size();
}

void SectionRenderer::look_at_digits(size_t from)
{
    // `zeros` means that digits were looked at; `others` that one of them wasn't 0, and it stays
    // set.
    zeros = true;
    others |= target.find_first_of("123456789", from) != std::string::npos;
}

// The number itself, among other texts: "General" and "@".
void SectionRenderer::general()
{
    render_pending();
    // No width here: the column's limit holds only for a number that stands alone.
    format_general_float(target, number, -1);
    others = true;
}

// Between the places of a whole number's digits it waits for them.
void SectionRenderer::literal(std::string_view text)
{
    const FormatPieceKind next = can_render && !plan.rendered ? what_follows() : FormatPieceKind::END;
    // The digits are about to be written ahead of the percent sign, so the number is multiplied
    // now; render() sees that they are rendered and doesn't do it twice.
    if (next == FormatPieceKind::PERCENT) // "0.0 %"
        number *= 100;
    // The text waits in the plan as a view, which is good as long as the section's format lives.
    // In "# ?/?" it doesn't wait: there the blank ends the whole number.
    if (next == FormatPieceKind::DIGITS && !plan.decimal_seen && !plan.has_fraction) {
        plan.left_texts.push_back({plan.left_places, text});
        return;
    }
    render_pending();
    target += text;
}

// Behind nothing but texts.
FormatPieceKind SectionRenderer::what_follows() const
{
    FormatReader ahead = reader;
    FormatPieceKind kind;
    do
        kind = ahead.next().kind;
    while (kind == FormatPieceKind::TEXT || kind == FormatPieceKind::BLANK);
    return kind;
}

// Behind digits, commas ask for separators; at the end of the digits they also divide by a thousand each. Elsewhere they are
// only commas.
void SectionRenderer::commas(const FormatPiece &piece)
{
    if (!can_render || plan.rendered)
        return literal(piece.all);
    plan.group_thousands = true;
    // In "#,##0," the first comma stands before digits and only groups, the second divides by
    // 1000. "0,," makes 12 of 12345678.
    if (!before_digits())
        plan.divisor = std::pow(1000.0, piece.all.size());
}

void SectionRenderer::point()
{
    if (before_digits())
        can_render = plan.decimal_seen = true;
    else if (can_render && !plan.rendered)
        plan.decimal_seen = true;
    else
        literal(".");
}

void SectionRenderer::exponent(char letter)
{
    const int precision = plan.right_optional + plan.right_req;
    if (precision < MOST_DIGITS - 2)
        number = quadrel_add_epsilon(number); // 1.005 is rounded as people do it, like everywhere
    // printf gives one digit before the point whatever the format has there: 12345 by "0.00E+00"
    // is "1.23E+04".
    append(target, letter == 'E' ? "%.*E" : "%.*e", precision, number);
    others = true;
}

// The part of a number behind its whole one, as the denominator's place in the format wants it. No denominator: 0.
static std::pair<double, double> fraction_of(double part, std::string_view place)
{
    if (place.starts_with('?')) {
        int numerator, denominator;
        continued_fraction(part, int(std::pow(10, std::min<size_t>(place.size(), 9))), &numerator, &denominator);
        return {numerator, denominator};
    }
    const double denominator = place.size() <= 9 ? atoi(std::string(place).c_str()) : 0;
    // 0.3 in sixteenths is 4.8 and becomes 5. With no digits behind the slash atoi() gives 0,
    // which stands for no denominator.
    return {std::trunc(part * denominator + 0.5), denominator};
}

// 1.999 is "2", not "1 1/1".
void SectionRenderer::round_to_whole()
{
    // Looks for the denominator ahead of time, as the whole digits are written before the fraction
    // is reached. 1.99 in sixteenths would be "1 16/16" and becomes 2.
    FormatReader ahead = reader;
    FormatPiece piece;
    do
        piece = ahead.next();
    while (piece.kind != FormatPieceKind::END && piece.kind != FormatPieceKind::SLASH);
    double whole;
    const auto [numerator, denominator] = fraction_of(std::modf(number, &whole), piece.inside);
    if (denominator > 0 && numerator == denominator)
        number = whole + 1;
}

void SectionRenderer::fraction(const FormatPiece &piece)
{
    double whole;
    auto [numerator, denominator] = fraction_of(std::modf(number, &whole), piece.inside);
    if (denominator <= 0)
        return literal("/");
    reader.skip(piece.inside);
    // The whole part hasn't been shown, so it goes into the numerator: 2.5 by "?/?" is "5/2".
    // Marking the plan as rendered keeps render_pending() from writing the number again.
    if (!plan.rendered) {
        numerator += whole * denominator;
        plan.rendered = true;
    }
    const int k = int(std::min<size_t>(piece.inside.size(), 9));
    // Numerator to the right and denominator to the left keep the slashes in line; without a
    // fraction as many blanks take their room.
    if (numerator > 0)
        append(target, "%*.0f/%-*.0f", plan.left_spaces, numerator, k, denominator);
    else
        target.append(size_t(plan.left_spaces + k + 1), ' ');
    // 0 by "# ?/?" has given no digit at all so far, so a 0 is put where the whole number ends.
    // The test for `start` comes first, as there may be no character before it.
    if (numerator == 0 && whole == 0 && whole_end && (*whole_end == start || !g_ascii_isdigit(target[*whole_end - 1])))
        target.insert(*whole_end, "0");
    zeros = true;
    others |= numerator > 0;
}

// ---- Dates and times

const Clock &SectionRenderer::clock()
{
    if (clock_known)
        return time;
    clock_known = true;
    if (number >= LAST_DATE + 1.0) {
        no_date = true;
        return time;
    }
    int serial = datetime_serial_raw_to_serial(number), seconds = datetime_serial_raw_to_seconds(number);
    if (section.second_decimals > 0) { // the second isn't rounded
        const auto unit = int64_t(std::pow(10, section.second_decimals));
        double days;
        // May come to a full day: at two decimals 8640000 ticks carry 1 into the serial and leave
        // 0 seconds.
        const auto ticks = int64_t(quadrel_fake_round(std::modf(number, &days) * 86400 * double(unit)));
        serial = int(days) + int(ticks / unit / 86400);
        seconds = int(ticks / unit % 86400);
        time.fraction = ticks % unit;
    }
    GDate date;
    datetime_serial_to_g(&date, serial, date_conv);
    if (!g_date_valid(&date)) {
        no_date = true;
        return time;
    }
    time.year = g_date_get_year(&date);
    time.month = g_date_get_month(&date);
    time.day = g_date_get_day(&date);
    time.weekday = g_date_get_weekday(&date) % 7;
    time.hour = seconds / 3600;
    time.minute = seconds / 60 % 60;
    time.second = seconds % 60;
    return time;
}

static bool asks_for_seconds(FormatReader reader)
{
    FormatPieceKind kind;
    do
        kind = reader.next().kind;
    while (kind != FormatPieceKind::END && kind != FormatPieceKind::SECOND);
    return kind == FormatPieceKind::SECOND;
}

// Time that runs on past the day: "[h]:mm". What follows shows the rest.
void SectionRenderer::elapsed(FormatPieceKind unit)
{
    // From here on clock() returns what is set below, and further brackets in the section are read
    // as plain parts: in "[h]:[mm]" the minutes run to 59 only.
    elapsed_done = clock_known = true;
    // At least hundredths, even where none are shown: 1.996 seconds round to 2, while 1.99 are cut
    // to 1.
    const auto shown_unit = int64_t(std::pow(10, section.second_decimals)),
               ticks_per_second = std::max<int64_t>(100, shown_unit);
    if (number >= 1e8) {
        no_date = true;
        return;
    }
    double days;
    const double part = std::modf(number, &days);
    const auto ticks = int64_t(quadrel_fake_round(part * 86400 * double(ticks_per_second)));
    const int64_t seconds = int64_t(days) * 86400 + ticks / ticks_per_second;
    time.hour = int(seconds / 3600 % 24);
    time.minute = int(seconds / 60 % 60);
    time.second = int(seconds % 60);
    // From ticks to the digits that are shown: 37 hundredths at one decimal are 37 * 10 / 100 = 3.
    time.fraction = ticks % ticks_per_second * shown_unit / ticks_per_second;
    if (unit == FormatPieceKind::HOUR) {
        append_int(target, seconds / 3600);
    } else if (unit == FormatPieceKind::MINUTE) {
        // Minutes are cut when seconds follow and rounded when they don't: 1.75 minutes are "1" in
        // "[m]:ss" and "2" in "[m]".
        append(target, "%.0f", asks_for_seconds(reader) ? double(seconds / 60) : quadrel_fake_round(number * 24 * 60));
    } else {
        append(target, "%.0f", section.second_decimals ? double(seconds) : quadrel_fake_round(number * 24 * 3600));
    }
}

void SectionRenderer::day(size_t run)
{
    const Clock &t = clock();
    switch (run) {
    case 1:
        append_int(target, t.day);
        break;
    case 2:
        append_int(target, t.day, 2);
        break;
    case 3:
        target += calendar_name(SHORT_WEEKDAY_NAMES, t.weekday);
        break;
    default:
        target += calendar_name(WEEKDAY_NAMES, t.weekday);
        break;
    }
}

static const std::string &month_name(CalendarNames list, int which, const FormatSection &section)
{
    // Some languages have another form of the name behind a day's number. It is taken if the
    // section shows the day as a number anywhere, before the month or after it.
    const std::string &behind_day = calendar_name(list, which), &alone = calendar_name(names_alone(list), which);
    if (alone == behind_day)
        return alone;
    FormatReader reader(section.format.c_str());
    for (FormatPiece piece; (piece = reader.next()).kind != FormatPieceKind::END;)
        if (piece.kind == FormatPieceKind::DAY && piece.inside.size() < 3)
            return behind_day;
    return alone;
}

void SectionRenderer::month(size_t run)
{
    const Clock &t = clock();
    const std::string &short_name = month_name(SHORT_MONTH_NAMES, t.month - 1, section);
    switch (run) {
    case 1:
        append_int(target, t.month);
        break;
    case 2:
        append_int(target, t.month, 2);
        break;
    case 3:
        target += short_name;
        break;
    case 5:
        target.append(short_name, 0, size_t(g_utf8_next_char(short_name.c_str()) - short_name.c_str()));
        break;
    default:
        target += month_name(MONTH_NAMES, t.month - 1, section);
        break;
    }
}

void SectionRenderer::date_or_time(const FormatPiece &piece)
{
    const size_t run = piece.inside.size(), begin = target.size();
    if (piece.elapsed && !elapsed_done) {
        elapsed(piece.kind);
    } else {
        switch (piece.kind) {
        case FormatPieceKind::YEAR:
            if (run == 1)
                target += 'y';
            else
                append_int(target, run == 4 ? clock().year : clock().year % 100, int(run));
            break;
        case FormatPieceKind::MONTH:
            month(run);
            break;
        case FormatPieceKind::DAY:
            day(run);
            break;
        case FormatPieceKind::HOUR: {
            const int hour = clock().hour;
            // Turns 0 into 12 and 13 into 1, while 12 stays.
            append_int(target, section.want_am_pm || run > 2 ? (hour + 11) % 12 + 1 : hour, std::min(int(run), 2));
            break;
        }
        case FormatPieceKind::MINUTE:
            append_int(target, clock().minute, int(run));
            break;
        case FormatPieceKind::SECOND:
            append_int(target, clock().second, int(run));
            break;
        case FormatPieceKind::HALF_OF_DAY: // each is shown in its own half
            // At 15:00 the piece "AM" is left out and "PM" is shown, in the letter case of the
            // format.
            if ((clock().hour < 12) == (g_ascii_tolower(piece.inside[0]) == 'a'))
                target += piece.inside;
            break;
        default:
            g_return_if_reached();
        }
    }
    // `fraction` is counted in units of section.second_decimals places, so it is padded to that:
    // 0.05 seconds at two decimals are 5 and give "05".
    if (piece.decimals > 0) {
        target += format_get_decimal();
        append_int(target, time.fraction, section.second_decimals);
    }
    look_at_digits(begin);
}

void SectionRenderer::digits(std::string_view places)
{
    int required = 0, spaces = 0;
    for (const char c : places) {
        required += c == '0';
        spaces += c != '#';
    }
    const int count = int(places.size());
    if (plan.decimal_seen) {
        plan.right_req += required;
        plan.right_spaces += spaces;
        plan.right_optional += count - required;
    } else {
        plan.left_req += required;
        plan.left_spaces += spaces;
        plan.left_places += count;
    }
    can_render = true;
}

void SectionRenderer::render()
{
    // All that follows counts on a number of 0 or more, so the sign is written first. A negative
    // date or time of half a second or more ends as an error value.
    if (number < 0) {
        if (!section.suppress_minus)
            target += '-';
        number = -number;
        no_date = (section.has_date || section.want_am_pm) && number * 86400 >= 0.5; // less is a rounding error
    }
    plan.has_fraction = section.has_fraction;
    if (section.has_fraction)
        round_to_whole();

    for (FormatPiece piece; (piece = reader.next()).kind != FormatPieceKind::END;) {
        switch (piece.kind) {
        case FormatPieceKind::DIGITS:
            digits(piece.all);
            break;
        case FormatPieceKind::POINT:
            point();
            break;
        case FormatPieceKind::COMMAS:
            commas(piece);
            break;
        case FormatPieceKind::PERCENT:
            if (!plan.rendered)
                number *= 100;
            if (can_render)
                render_pending();
            can_render = true;
            target += piece.all;
            break;
        case FormatPieceKind::EXPONENT:
            exponent(piece.all[0]);
            // The exponent has written the whole number, and going on would end in
            // render_pending() writing it again.
            return;
        case FormatPieceKind::SLASH:
            // True once a "?" was met; in "dd/mm" the slash is only a text.
            if (can_render && plan.left_spaces > plan.left_req)
                fraction(piece);
            else
                literal(piece.all);
            break;
        case FormatPieceKind::GENERAL:
        case FormatPieceKind::VALUE:
            general();
            break;
        case FormatPieceKind::TEXT:
            literal(piece.inside);
            break;
        case FormatPieceKind::CURRENCY:
            if (!piece.inside.empty())
                literal(piece.inside);
            break;
        case FormatPieceKind::BLANK:
            literal(" ");
            break;
        case FormatPieceKind::FILL:
            if (!piece.inside.empty()) {
                render_pending();
                fill = piece.inside;
                fill_place = target.size();
            }
            break;
        case FormatPieceKind::CONDITION:
        case FormatPieceKind::COLOR:
        case FormatPieceKind::UNKNOWN:
        case FormatPieceKind::END:
            break;
        case FormatPieceKind::YEAR:
        case FormatPieceKind::MONTH:
        case FormatPieceKind::DAY:
        case FormatPieceKind::HOUR:
        case FormatPieceKind::MINUTE:
        case FormatPieceKind::SECOND:
        case FormatPieceKind::HALF_OF_DAY:
            date_or_time(piece);
            break;
        }
    }
    if (no_date) {
        target.resize(start);
        target += value_error_name(ERROR_VALUE, true);
        return;
    }
    render_pending();
    std::string filling;
    // One copy of the character for each place that the text, counted in bytes, leaves of the
    // width. A negative width gives none.
    for (int room = width - int(target.size() - start); !fill.empty() && room > 0; --room)
        filling += fill;
    target.insert(fill.empty() ? target.size() : fill_place, filling);
}

} // namespace

// ---- Values

static bool section_applies(const FormatSection &section, const Value *value)
{
    if (section.restriction_type == RESTRICT_NONE)
        return true;
    if (section.restriction_type == RESTRICT_TEXT)
        return value->type == VALUE_STRING || value->type == VALUE_BOOLEAN;
    if (value->type != VALUE_INTEGER && value->type != VALUE_FLOAT)
        return false;
    const double x = value->type == VALUE_INTEGER ? value->v_int : value->v_float, limit = section.restriction_value;
    switch (section.restriction_type) {
    case RESTRICT_LT:
        return x < limit;
    case RESTRICT_GT:
        return x > limit;
    case RESTRICT_EQ:
        return x == limit;
    case RESTRICT_LTE:
        return x <= limit;
    case RESTRICT_GTE:
        return x >= limit;
    case RESTRICT_NE:
        return x != limit;
    default:
        return false;
    }
}

// The section for numbers that fit none: the last ordinary one, as people write "[=1]0 day;0 days". Null where all are for
// some numbers alone: "[Red][<4]General" says nothing about 5.
static const FormatSection *section_for_others(const StyleFormat *fmt)
{
    // By their place only the first three sections can be for numbers; the fourth is for text.
    for (size_t i = std::min<size_t>(fmt->sections.size(), 3); i-- > 0;)
        if (!fmt->sections[i].has_condition)
            return &fmt->sections[i];
    return nullptr;
}

// Null: the value has its plain form.
static const FormatSection *section_for(const StyleFormat *fmt, const Value *value)
{
    for (const FormatSection &candidate : fmt->sections)
        if (section_applies(candidate, value))
            return &candidate;
    return value_type_is_number(value->type) ? section_for_others(fmt) : nullptr;
}

// Whether only the section's colour tells this negative number from a positive one, as in "0;[Red]0".
static bool is_minus_a_color(const StyleFormat *fmt, const FormatSection &section, double x)
{
    if (!section.color || !section.suppress_minus || section.has_date || section.want_am_pm) // "#VALUE!" has no sign
        return false;
    // Asks which section the same number without its minus would get; only an equal text in
    // another section means that the colour makes the difference.
    Value positive;
    positive.type = VALUE_FLOAT;
    positive.v_float = -x;
    const FormatSection *other = section_for(fmt, &positive);
    return other && other != &section && other->format == section.format;
}

bool format_is_plain_for(const StyleFormat *fmt, const Value *number)
{
    const FormatSection *section = fmt ? section_for(fmt, number) : nullptr;
    return !section || section->format == "General";
}

void format_value_gstring(std::string &str, const StyleFormat *fmt, const Value *value, StyleColor **color,
                          double col_width, const QdlDateConventions *date_conv)
{
    // Set before the first return, so the caller finds a colour or null in either case.
    if (color)
        *color = nullptr;
    g_return_if_fail(value != nullptr);
    const bool was_typed_before = fmt && fmt->family == FMT_TEXT && value->fmt && value_type_is_number(value->type);
    if (!fmt || was_typed_before) // "002745" stays that when it is to be a text
        fmt = value->fmt;
    Value number;
    if (value->type == VALUE_ARRAY) {
        // An array shows its first element, and 0 if that is missing or empty.
        const bool has_any = value->v_array.x > 0 && value->v_array.y > 0;
        const Value *first = has_any ? value_array_peek(value, 0, 0, &number) : nullptr;
        value = first && first->type != VALUE_EMPTY ? first : value_zero;
    }

    const FormatSection *section = fmt ? section_for(fmt, value) : nullptr;
    if (section) {
        if (section->format.empty())
            return;
        if (color)
            *color = style_color_ref(section->color.get());
        if (section->format == "@" || section->format == "General")
            section = nullptr;
    }

    const auto show_in_section = [&](double x) {
        const size_t begin = str.size();
        SectionRenderer renderer(str, x, int(col_width), *section, date_conv);
        renderer.render();
        // 0 and above have no minus to lose, and this ends the calls made below.
        if (x >= 0)
            return;
        if (!renderer.shows_zeros_alone()) {
            // The caller can't show colours, so -5 by "0;[Red]0" gets its minus back.
            if (!color && is_minus_a_color(fmt, *section, x))
                str.insert(begin, "-");
            return;
        }
        // "0.00", not "-0.00" nor "(0.00)" in red; and like a nought where that is a number, too: "+0.00" would be a rise
        number.type = VALUE_FLOAT;
        // 0 comes first; if its section shows no 0, the positive number is tried: -0.001 by
        // "0.00;(0.00);\-" gives "-" for 0 and so ends as "0.00".
        for (const double unsigned_number : {0., -x}) {
            str.resize(begin);
            // The colour of the try before is given back, as the next call overwrites the pointer.
            if (color)
                style_color_unref(*color);
            number.v_float = unsigned_number;
            format_value_gstring(str, fmt, &number, color, col_width, date_conv);
            if (str.find('0', begin) != std::string::npos)
                return;
        }
    };
    switch (value->type) {
    case VALUE_EMPTY:
        return;
    case VALUE_BOOLEAN:
        str += format_boolean(value->v_bool);
        return;
    case VALUE_INTEGER:
        if (section)
            show_in_section(value->v_int);
        else
            format_general_int(str, value->v_int, int(col_width));
        return;
    case VALUE_FLOAT:
        if (!std::isfinite(value->v_float))
            str += value_error_name(ERROR_VALUE, true);
        else if (section)
            show_in_section(value->v_float);
        else
            format_general_float(str, value->v_float, col_width);
        return;
    case VALUE_ERROR:
        str += value->v_err.mesg->str;
        return;
    case VALUE_STRING:
        str += value->v_str->str;
        return;
    case VALUE_CELLRANGE:
        str += value_error_name(ERROR_VALUE, true);
        return;
    // Only an array within an array gets here, as the outer one was replaced by its element above.
    case VALUE_ARRAY:
        str += _("ARRAY");
        return;
    }
    g_warn_if_reached();
}

// Without `color` a negative number may get a minus that its section leaves to the colour; a
// negative width means no limit.
std::string format_value(const StyleFormat *fmt, const Value *value, StyleColor **color, double col_width,
                         const QdlDateConventions *date_conv)
{
    std::string text;
    format_value_gstring(text, fmt, value, color, col_width, date_conv);
    return text;
}
