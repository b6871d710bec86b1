#include "core/format/format_render.h"

#include "core/format/format_parts.h"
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

const char *const weekday_names[7] = {N_("Sunday"),   N_("Monday"), N_("Tuesday"), N_("Wednesday"),
                                      N_("Thursday"), N_("Friday"), N_("Saturday")};
const char *const short_weekday_names[7] = {N_("*Sun"), N_("*Mon"), N_("*Tue"), N_("*Wed"),
                                            N_("*Thu"), N_("*Fri"), N_("*Sat")};
const char *const month_names[12] = {N_("January"),   N_("February"), N_("March"),    N_("April"),
                                     N_("May"),       N_("June"),     N_("July"),     N_("August"),
                                     N_("September"), N_("October"),  N_("November"), N_("December")};
const char *const short_month_names[12] = {N_("*Jan"), N_("*Feb"), N_("*Mar"), N_("*Apr"), N_("*May"), N_("*Jun"),
                                           N_("*Jul"), N_("*Aug"), N_("*Sep"), N_("*Oct"), N_("*Nov"), N_("*Dec")};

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

// As "%.*g" does it, several times faster.
static void append_shortest(std::string &target, double value, int precision)
{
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
    if (!limited || std::ceil(std::log10(std::fabs(v))) <= width)
        append_int(target, v);
    else
        append_shortest(target, v, width - 5);
}

static void format_general_float(std::string &target, double v, double width)
{
    if (v >= INT_MIN && v <= INT_MAX && v == std::floor(v))
        return format_general_int(target, int(v), int(width));
    if (width < 0)
        return append_shortest(target, v, 15);
    if (v < 0)
        --width;
    const double l = std::log10(std::fabs(v));
    int prec = std::max(0, int(std::floor(width - 0.4)));
    // An exponent takes the room of four digits, and of one more for each digit after its second.
    if (l > 0) {
        int e = int(std::ceil(l));
        if (e > prec)
            for (prec -= 4; e > 99; e /= 10)
                --prec;
    } else {
        int e = int(std::floor(l));
        if (width < 5 && -e >= prec) {
            target += '0';
            return;
        }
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
struct DigitPlan {
    int right_optional = 0, right_spaces = 0, right_req = 0;
    int left_spaces = 0, left_req = 0;
    double divisor = 1; // 1000 for each comma behind the digits
    bool rendered = false, decimal_seen = false, group_thousands = false, has_fraction = false;
};
} // namespace

// The digits of a whole number, from the last to the first, with the separators between them.
static int append_whole(std::string &target, double whole, const DigitPlan &plan)
{
    char reversed[1024]; // 309 digits, with separators of up to four bytes
    int length = 0, digits = 0;
    const std::string &separator = format_get_thousand();
    const auto put = [&](char digit) {
        if (plan.group_thousands && digits > 0 && digits % 3 == 0)
            for (size_t i = separator.size(); i-- > 0 && length < int(sizeof reversed) - 1;)
                reversed[length++] = separator[i];
        if (length < int(sizeof reversed))
            reversed[length++] = digit;
        ++digits;
    };
    for (; whole > PRECISION_LIMIT; whole /= 10)
        put('0');
    if (whole >= 1)
        for (auto rest = int64_t(whole); rest > 0; rest /= 10)
            put(char('0' + rest % 10));

    if (plan.left_req > digits) {
        target.append(size_t(std::max(0, plan.left_spaces - plan.left_req)), ' ');
        target.append(size_t(plan.left_req - digits), '0');
    }
    while (length > 0)
        target += reversed[--length];
    return digits;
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
    if (!plan.has_fraction)
        number += decimals < halves.size() ? halves[decimals] : 0;
    // The largest number has no next one, and its percentage doesn't fit.
    number = std::min(quadrel_add_epsilon(number), DBL_MAX);

    double whole;
    double rest = std::modf(number, &whole);
    int digits = append_whole(target, whole, plan);
    if (plan.decimal_seen)
        target += format_get_decimal();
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

class SectionRenderer {
public:
    SectionRenderer(std::string &target, double number, int width, const FormatSection &section,
                    const QdlDateConventions *date_conv)
        : target(target), start(target.size()), number(number), width(width), section(section), date_conv(date_conv)
    {
    }

    void render(bool with_minus);

private:
    void render_pending();
    void general();
    void literal(std::string_view text);
    void comma();
    bool point();
    void exponent(char letter);
    void bracket();
    void fraction();
    bool date_or_time(char letter);
    void day(int run);
    void month_or_minute(int run);
    void half_of_day(char letter);
    void seconds_fraction();
    void elapsed(char unit);
    const Clock &clock();
    int run_of(char letter);
    bool next_is(const char *letters) const { return *p && strchr(letters, *p); }

    std::string &target;
    const size_t start;
    std::optional<size_t> whole_end; // of the digits before a fraction
    double number;
    const int width;
    const FormatSection &section;
    const QdlDateConventions *date_conv;
    const char *p = nullptr;
    DigitPlan plan;
    bool can_render = false; // a digit placeholder was met
    char last_code = 0;      // of a date or time, in lower case
    bool elapsed_open = false, elapsed_done = false, clock_known = false, no_date = false;
    Clock time = {1900, 1, 1, 0, 0, 0, 0, 0};
    int second_decimals = 0;
    std::string fill;
    size_t fill_place = 0;
};

void SectionRenderer::render_pending()
{
    if (!can_render || plan.rendered)
        return;
    plan.rendered = true;
    render_number(target, number / plan.divisor, plan);
    whole_end = target.size();
}

// The number itself, among other texts: "General" and "@".
void SectionRenderer::general()
{
    render_pending();
    format_general_float(target, number, -1);
}

void SectionRenderer::literal(std::string_view text)
{
    render_pending();
    target += text;
}

// Behind digits, commas ask for separators; at the end of the digits they also divide by a thousand each. Elsewhere they are
// only commas.
void SectionRenderer::comma()
{
    if (!can_render || plan.rendered)
        return literal(",");
    plan.group_thousands = true;
    int count = 1;
    for (; *p == ','; ++p)
        ++count;
    if (!next_is("0#?"))
        plan.divisor = std::pow(1000.0, count);
}

// Whether it is the decimal point, and not a full stop as in a date.
bool SectionRenderer::point()
{
    if (next_is("0#?"))
        return can_render = plan.decimal_seen = true;
    if (!can_render || plan.rendered)
        return false;
    return plan.decimal_seen = true;
}

void SectionRenderer::exponent(char letter)
{
    const int precision = plan.right_optional + plan.right_req;
    append(target, letter == 'E' ? "%.*E" : "%.*e", precision, number);
}

void SectionRenderer::bracket()
{
    const char *end = strchr(p, ']');
    if (!end)
        end = p + strlen(p);
    const std::string_view group(p, size_t(end - p));
    if (group.starts_with('$')) { // a currency and the locale it is from
        if (const std::string_view symbol = group.substr(1, group.find('-') - 1); !symbol.empty())
            literal(symbol);
    } else if (format_group_is_elapsed(group)) {
        elapsed_open = !elapsed_done;
        return; // its letters are read as usual
    }
    p = *end ? end + 1 : end;
}

void SectionRenderer::fraction()
{
    int k = 0;
    double denominator = 0, numerator = 0;
    double whole;
    const double part = std::modf(number, &whole);
    if (*p == '?') {
        for (; *p == '?'; ++p)
            k = std::min(k + 1, 9);
        int num, denom;
        continued_fraction(part, int(std::pow(10, k)), &num, &denom);
        numerator = num;
        denominator = denom;
    } else {
        const char *digits = p;
        while (g_ascii_isdigit(*p))
            ++p;
        k = int(p - digits);
        denominator = k > 0 && k <= 9 ? atoi(std::string(digits, p).c_str()) : 0;
        numerator = std::trunc(part * denominator + 0.5);
        if (denominator <= 0)
            p = digits;
    }
    if (denominator <= 0)
        return literal("/");
    if (!plan.rendered) {
        numerator += whole * denominator;
        plan.rendered = true;
    }
    if (numerator > 0)
        append(target, "%*.0f/%-*.0f", plan.left_spaces, numerator, k, denominator);
    else
        target.append(size_t(plan.left_spaces + k + 1), ' ');
    if (numerator == 0 && whole == 0 && whole_end && (*whole_end == start || !g_ascii_isdigit(target[*whole_end - 1])))
        target.insert(*whole_end, "0");
}

// ---- Dates and times

// How many zeros follow the seconds as in "ss.00": the time is then shown to that fraction and the second isn't
// rounded.
static int decimals_of_seconds(const std::string &format)
{
    for (size_t i = format.find('.'); i != std::string::npos; i = format.find('.', i + 1)) {
        const size_t end = format.find_first_not_of('0', i + 1);
        const size_t count = std::min(end, format.size()) - i - 1;
        const size_t before = format.find_last_not_of(']', i - 1);
        if (i > 0 && count > 0 && before != std::string::npos && strchr("sS", format[before]))
            return int(std::min<size_t>(count, 9));
    }
    return 0;
}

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
    if (second_decimals > 0) {
        const auto unit = int64_t(std::pow(10, second_decimals));
        double days;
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

// Whether the codes ask for seconds; a letter in a text doesn't.
static bool asks_for_seconds(const char *codes)
{
    for (const char *p = codes; *p; p = g_utf8_next_char(p)) {
        if (*p == 's' || *p == 'S')
            return true;
        if (*p == '"')
            p = strchr(p + 1, '"');
        else if (strchr("\\_*", *p))
            ++p;
        if (!p || !*p)
            return false;
    }
    return false;
}

// Time that runs on past the day: "[h]:mm". What follows shows the rest.
void SectionRenderer::elapsed(char unit)
{
    elapsed_open = false;
    elapsed_done = clock_known = true;
    const auto shown_unit = int64_t(std::pow(10, second_decimals)),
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
    time.fraction = ticks % ticks_per_second * shown_unit / ticks_per_second;
    if (unit == 'h') {
        append_int(target, seconds / 3600);
    } else if (unit == 'm') {
        append(target, "%.0f", asks_for_seconds(p) ? double(seconds / 60) : quadrel_fake_round(number * 24 * 60));
    } else {
        append(target, "%.0f", second_decimals ? double(seconds) : quadrel_fake_round(number * 24 * 3600));
    }
}

// Counts the letters at and before `p` that are alike in any case.
int SectionRenderer::run_of(char letter)
{
    int run = 1;
    for (; g_ascii_tolower(*p) == letter; ++p)
        ++run;
    return run;
}

void SectionRenderer::day(int run)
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
        target += without_star(_(short_weekday_names[t.weekday]));
        break;
    default:
        target += _(weekday_names[t.weekday]);
        break;
    }
}

void SectionRenderer::month_or_minute(int run)
{
    const Clock &t = clock();
    if (format_m_is_minutes(run, last_code, p)) {
        append_int(target, t.minute, run);
        return;
    }
    const char *short_name = without_star(_(short_month_names[t.month - 1]));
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
        target.append(short_name, size_t(g_utf8_next_char(short_name) - short_name));
        break;
    default:
        target += _(month_names[t.month - 1]);
        break;
    }
}

// "AM/PM", "am/pm", "A/P": each half is shown in its half of the day.
void SectionRenderer::half_of_day(char letter)
{
    const bool first_half = clock().hour < 12, is_first = letter == 'A' || letter == 'a';
    const bool shown = first_half == is_first;
    if (shown)
        target += letter;
    if (next_is("Mm")) {
        if (shown)
            target += *p;
        ++p;
        if (is_first && *p == '/')
            ++p;
    } else if (is_first && *p && (shown || *p == '/')) {
        p = g_utf8_next_char(p);
    }
}

void SectionRenderer::seconds_fraction()
{
    if (second_decimals == 0 || *p != '.' || p[1] != '0')
        return;
    target += format_get_decimal();
    append_int(target, time.fraction, second_decimals);
    for (++p; *p == '0';)
        ++p;
}

bool SectionRenderer::date_or_time(char letter)
{
    const char unit = g_ascii_tolower(letter);
    switch (unit) {
    case 'y':
        if (!g_ascii_strncasecmp(p, "yyy", 3)) {
            append_int(target, clock().year, 4);
            p += 3;
        } else if (next_is("yY")) {
            append_int(target, clock().year % 100, 2);
            ++p;
        } else {
            target += 'y';
        }
        return true;
    case 'd': {
        int run = 1;
        for (; run < 4 && next_is("dD"); ++p)
            ++run;
        day(run);
        return true;
    }
    case 'h':
    case 'm':
    case 's': {
        const int run = run_of(unit);
        if (*p == ']')
            ++p;
        if (elapsed_open) {
            elapsed(unit);
        } else if (unit == 'h') {
            const int hour = clock().hour;
            append_int(target, section.want_am_pm || run > 2 ? (hour + 11) % 12 + 1 : hour, std::min(run, 2));
        } else if (unit == 'm') {
            month_or_minute(run);
        } else {
            append_int(target, clock().second, run);
        }
        if (unit == 's')
            seconds_fraction();
        return true;
    }
    case 'a':
    case 'p':
        half_of_day(letter);
        return true;
    }
    return false;
}

void SectionRenderer::render(bool with_minus)
{
    if (number < 0) {
        if (with_minus && !section.suppress_minus)
            target += '-';
        number = -number;
    }
    plan.has_fraction = section.has_fraction;
    second_decimals = decimals_of_seconds(section.format);

    for (p = section.format.c_str(); *p;) {
        const char *at = p;
        p = g_utf8_next_char(p);
        switch (const char c = *at) {
        case '0':
            ++(plan.decimal_seen ? plan.right_req : plan.left_req);
            [[fallthrough]];
        case '?':
            ++(plan.decimal_seen ? plan.right_spaces : plan.left_spaces);
            plan.right_optional += plan.decimal_seen && c == '?';
            can_render = true;
            break;
        case '#':
            plan.right_optional += plan.decimal_seen;
            can_render = true;
            break;
        case '@':
            general();
            break;
        case '.':
            if (!point())
                literal({at, size_t(p - at)});
            break;
        case ',':
            comma();
            break;
        case '%':
            if (!plan.rendered)
                number *= 100;
            if (can_render)
                render_pending();
            can_render = true;
            target += c;
            break;
        case 'E':
        case 'e':
            exponent(c);
            return;
        case '"': {
            const size_t length = strcspn(p, "\"");
            literal({p, length});
            p += length + (p[length] != 0);
            break;
        }
        case '\\':
            if (*p) {
                literal({p, size_t(g_utf8_next_char(p) - p)});
                p = g_utf8_next_char(p);
            }
            break;
        case '_':
            if (*p)
                p = g_utf8_next_char(p);
            literal(" ");
            break;
        case '*':
            if (*p) {
                render_pending();
                fill.assign(p, size_t(g_utf8_next_char(p) - p));
                fill_place = target.size();
                p = g_utf8_next_char(p);
            }
            break;
        case '[':
            bracket();
            break;
        case '/':
            if (can_render && plan.left_spaces > plan.left_req)
                fraction();
            else
                literal({at, size_t(p - at)});
            break;
        default:
            if (g_str_has_prefix(at, "General")) {
                p = at + strlen("General");
                general();
            } else if (strchr(" $+-():", c) || g_str_has_prefix(at, "£") || g_str_has_prefix(at, "¥") ||
                       g_str_has_prefix(at, "€"))
                literal({at, size_t(p - at)});
            else if (date_or_time(c))
                last_code = g_ascii_tolower(c);
        }
    }
    if (no_date) {
        target.resize(start);
        target += value_error_name(ERROR_VALUE, true);
        return;
    }
    render_pending();
    std::string filling;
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

// The section for numbers that fit none: the last ordinary one, as people write "[=1]0 day;0 days".
static const FormatSection *section_for_others(const StyleFormat *fmt)
{
    for (size_t i = std::min<size_t>(fmt->sections.size(), 3); i-- > 0;)
        if (!fmt->sections[i].has_condition)
            return &fmt->sections[i];
    return fmt->sections.empty() ? nullptr : &fmt->sections.front();
}

static void render_in_section(std::string &str, const FormatSection *section, bool with_minus, double number,
                              double col_width, const QdlDateConventions *date_conv)
{
    SectionRenderer(str, number, int(col_width), *section, date_conv).render(with_minus);
}

void format_value_gstring(std::string &str, const StyleFormat *fmt, const Value *value, StyleColor **color,
                          double col_width, const QdlDateConventions *date_conv)
{
    if (color)
        *color = nullptr;
    g_return_if_fail(value != nullptr);
    if (!fmt)
        fmt = value->fmt;
    Value number;
    if (value->type == VALUE_ARRAY) {
        const bool has_any = value->v_array.x > 0 && value->v_array.y > 0;
        const Value *first = has_any ? value_array_peek(value, 0, 0, &number) : nullptr;
        value = first && first->type != VALUE_EMPTY ? first : value_zero;
    }

    const FormatSection *section = nullptr;
    bool with_minus = true;
    if (fmt) {
        for (const FormatSection &candidate : fmt->sections) {
            if (section_applies(candidate, value)) {
                section = &candidate;
                with_minus = fmt->sections.size() == 1; // otherwise the section itself says how negative numbers look
                break;
            }
        }
        if (!section && value_type_is_number(value->type))
            section = section_for_others(fmt);
    }
    if (section) {
        if (section->format.empty())
            return;
        if (color)
            *color = style_color_ref(section->color.get());
        if (section->format == "@" || section->format == "General")
            section = nullptr;
    }

    switch (value->type) {
    case VALUE_EMPTY:
        return;
    case VALUE_BOOLEAN:
        str += format_boolean(value->v_bool);
        return;
    case VALUE_INTEGER:
        if (section)
            render_in_section(str, section, with_minus, value->v_int, col_width, date_conv);
        else
            format_general_int(str, value->v_int, int(col_width));
        return;
    case VALUE_FLOAT:
        if (!std::isfinite(value->v_float))
            str += value_error_name(ERROR_VALUE, true);
        else if (section)
            render_in_section(str, section, with_minus, value->v_float, col_width, date_conv);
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
    case VALUE_ARRAY:
        str += _("ARRAY");
        return;
    }
    g_warn_if_reached();
}

std::string format_value(const StyleFormat *fmt, const Value *value, StyleColor **color, double col_width,
                         const QdlDateConventions *date_conv)
{
    std::string text;
    format_value_gstring(text, fmt, value, color, col_width, date_conv);
    return text;
}
