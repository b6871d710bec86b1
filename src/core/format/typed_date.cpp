#include "core/format/typed_date.h"

#include "base/text.h"
#include "core/format/calendar_names.h"
#include "core/format/captured_date.h"
#include "core/format/format_list.h"
#include "core/format/format_render.h"
#include "core/value/date.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <ranges>

static bool compile(OvRegexp *regexp, const char *what, const std::string &text)
{
    const OvRegError error = ov_regcomp(regexp, text.c_str(), OV_REG_ICASE);
    if (error == OV_REG_NOERROR)
        return true;
    g_warning("expression [%s] produced [%s]", what, text.c_str());
    g_printerr("%s\n", ov_regerror(error, regexp).c_str());
    return false;
}

static Value *read_by(StyleFormat *fmt, const char *text, const QdlDateConventions *date_conv)
{
    FormatPattern *pattern = format_pattern(fmt);
    if (!pattern)
        return nullptr;
    if (!pattern->regexp.pattern && !compile(&pattern->regexp, fmt->format.c_str(), pattern->text)) {
        pattern->text.clear();
        return nullptr;
    }
    std::array<OvRegmatch, 40> groups;
    if (ov_regexec(&pattern->regexp, text, groups.size(), groups.data()) != OV_REG_NOERROR)
        return nullptr;
    CapturedDate date;
    for (size_t i = 0; i < pattern->kinds.size() && i + 1 < groups.size(); ++i)
        if (const OvRegmatch &group = groups[i + 1];
            !date.take(pattern->kinds[i], std::string(text + group.start, text + group.end)))
            return nullptr;
    Value *value = date.result(date_conv);
    if (value)
        value_set_fmt(value, fmt);
    return value;
}

bool format_begins_with_minutes(StyleFormat *format)
{
    const FormatPattern *pattern = format_pattern(format);
    return pattern && !pattern->kinds.empty() &&
           (pattern->kinds.front() == CAPTURE_MINUTE || pattern->kinds.front() == CAPTURE_TOTAL_MINUTES);
}

bool format_is_of_stopwatch(StyleFormat *format)
{
    return format_begins_with_minutes(format) || format->format.find("ss.") != format->format.npos;
}

OwnedFormat format_with_hours(const StyleFormat *format, double time)
{
    constexpr double HOUR = 1. / 24;
    const bool hides_hours = format->format.starts_with("mm:ss") && std::fabs(time) >= HOUR;
    return OwnedFormat(hides_hours ? style_format_new_XL(("h:" + format->format).c_str(), false) : nullptr);
}

void value_show_hours(Value *value)
{
    if (value->fmt && value_type_is_number(value->type))
        if (const OwnedFormat longer = format_with_hours(value->fmt, value_get_as_float(value)))
            value_set_fmt(value, longer.get());
}

Value *read_date_in_format(StyleFormat *format, const char *text, const QdlDateConventions *date_conv)
{
    if (Value *value = read_by(format, text, date_conv))
        return value;
    const FormatPattern *pattern = format_pattern(format);
    Value *value =
        pattern && pattern->with_short_year ? read_by(pattern->with_short_year.get(), text, date_conv) : nullptr;
    // "28-12-26" ends with its year where people write days so, also in a cell that shows 2026-12-28.
    if (value && format->format.starts_with('y'))
        if (Value *usual = read_date(text, date_conv)) {
            value_release(value);
            value = usual;
        }
    // "6.12" lacks its last dot, but in such a cell nothing else is meant.
    if (const std::string day = text; !value && style_format_is_date(format) && std::ranges::count(day, '.') == 1)
        value = read_date((day + '.').c_str(), date_conv);
    // "26-12-07" is the 7th of December in Sweden. "12-28-26" may be a code elsewhere.
    if (std::string day = text; !value && style_format_is_date(format) && std::ranges::count(day, '-') == 2) {
        value = read_date(text, date_conv);
        std::ranges::replace(day, '-', '/');
        value = value ? value : read_date(day.c_str(), date_conv);
    }
    // "65:00" and "1:32" are minutes also where these go up to 59, or the seconds have decimals.
    if (!value && format_begins_with_minutes(format))
        value = read_by(OwnedFormat(style_format_new_XL("[mm]:ss", false)).get(), text, date_conv);
    if (value)
        value_set_fmt(value, format);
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

// What is written besides what people are offered: everywhere, where the month comes first, and elsewhere.
static constexpr const char *common_formats[] = {"yyyy-mm-dd hh:mm",
                                                 "yyyy-mm-dd hh:mm:ss",
                                                 "yyyy-mm-dd hh:mm:ss.000",
                                                 "h:mm:ss.000",
                                                 "[h]:mm:ss.000",
                                                 "h:mm:ss.000 AM/PM",
                                                 "[mm]:ss.0",
                                                 "h AM/PM",
                                                 "d mmm yyyy",
                                                 "d mmmm yyyy",
                                                 "d-mmmm-yyyy",
                                                 "d-mmmm-yy",
                                                 "d-mmmm",
                                                 "d mmm yy",
                                                 "d mmmm yy",
                                                 "d mmm",
                                                 "d mmmm",
                                                 "mmm yyyy",
                                                 "mmmm yyyy",
                                                 "mmmm d, yyyy",
                                                 "mmm d, yyyy",
                                                 "mmmm d yyyy",
                                                 "mmm d yyyy"},
                            *month_first_formats[] = {"mmmm d", "mmm d"},
                            *day_first_formats[] = {"d. mmm yyyy", "d. mmmm yyyy", "d. mmm yy", "d. mmmm yy", "d. mmm",
                                                    "d. mmmm",     "mmm yy",       "mmmm yy",   "mmmm d",     "mmm d"};
// In Portuguese and Spanish. Streets are called "25 de Abril", and tables "Dezembro de 2026".
static constexpr const char *de_formats[] = {"d \"de\" mmmm \"de\" yyyy", "d \"de\" mmm \"de\" yyyy"};
// Where the day's parts have slashes between them, "30/11/2026", the month's do, too.
static constexpr const char *slash_formats[] = {"mmm/yy", "mmm/yyyy", "mmmm/yy", "mmmm/yyyy"};

// All of them in one pattern: most texts fit none, and for the others it tells which is the first that fits.
static struct {
    OvRegexp regexp;
    unsigned generation;
    std::vector<size_t> ends; // the empty group at the end of each one's pattern; 0 where there is no pattern
    std::vector<OvRegmatch> groups;
} any;

// "06-04" is no day where people write 2027-06-04: nobody could tell which of both is the month, and "9-16" are hours.
static bool is_unclear(const std::string &format)
{
    return cell_formats_home().date.starts_with("yyyy-") && format.find('-') != std::string::npos &&
           format.find('y') == std::string::npos && format.find("mmm") == std::string::npos;
}

void typed_dates_init()
{
    std::map<std::string, size_t> known;
    for (const FormatFamily family : {FMT_DATE, FMT_TIME}) {
        for (const std::string &text : cell_formats(family)) {
            if (is_unclear(text))
                continue;
            OwnedFormat fmt(style_format_new_XL(text.c_str(), false));
            const FormatPattern *pattern = format_pattern(fmt.get());
            if (!pattern)
                continue;
            const auto [place, is_new] = known.try_emplace(pattern->text, matchers.size());
            if (is_new) {
                matchers.push_back({std::move(fmt), {}});
            } else if (Matcher &matcher = matchers[place->second];
                       pattern->kinds == format_pattern(matcher.format.get())->kinds) {
                // After 2026-03-30 comes 2026-04-06, and after 28/12/2026 04/01/2027 where the country writes its days so.
                if (text == "yyyy-mm-dd" || text == "yyyy/mm/dd" ||
                    (text.starts_with("dd") && cell_formats_home().date.starts_with("dd")))
                    std::swap(fmt, matcher.format);
                matcher.alike.push_back(std::move(fmt));
            }
        }
    }
    const auto add = [](const char *text) { matchers.push_back({OwnedFormat(style_format_new_XL(text, false)), {}}); };
    std::ranges::for_each(common_formats, add);
    if (cell_formats_home().date.empty()) // in America
        add("mm-dd-yyyy");
    else
        for (const char *text : {"dd.mm.yyyy", "dd-mm-yyyy"})
            add(text);
    if (format_month_before_day())
        std::ranges::for_each(month_first_formats, add);
    else
        std::ranges::for_each(day_first_formats, add);
    if (!format_month_before_day() && cell_formats_home().date.find('/') != std::string::npos)
        std::ranges::for_each(slash_formats, add);
    if (calendar_name(WEEKDAY_NAMES, 0) == "domingo")
        std::ranges::for_each(de_formats, add);
}

void typed_dates_finish()
{
    matchers.clear();
    ov_regfree(&any.regexp);
}

static void combine_matchers()
{
    std::string all;
    size_t groups = 0;
    any.ends.clear();
    for (const Matcher &matcher : matchers) {
        const FormatPattern *pattern = format_pattern(matcher.format.get());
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

// "5:07.25": hundredths decide a race.
static void show_typed_decimals(Value *value, std::string_view text)
{
    const std::string &format = value->fmt->format, &point = format_get_decimal();
    const size_t found = text.rfind(point);
    if (!format.ends_with("ss.0") || found == text.npos)
        return;
    const size_t decimals = std::clamp<size_t>(text.size() - found - point.size(), 1, 3);
    value_set_fmt(value,
                  OwnedFormat(style_format_new_XL((format + std::string(decimals - 1, '0')).c_str(), false)).get());
}

// Whoever typed the birthday "12/6/48" sees that it is still to come: 12/6/2048.
static void show_far_year(Value *value, const QdlDateConventions *date_conv)
{
    constexpr int FAR = 10;
    const std::string &format = value->fmt->format;
    const size_t year = format.find("yy");
    GDate day;
    if (year == format.npos || format.compare(year, 4, "yyyy") == 0 || !datetime_value_to_g(&day, value, date_conv))
        return;
    const std::string in_full = std::string(format).insert(year, "yy");
    if (g_date_get_year(&day) > present_year() + FAR)
        value_set_fmt(value, OwnedFormat(style_format_new_XL(in_full.c_str(), false)).get());
}

static Value *read_by(const Matcher &matcher, const char *text, const QdlDateConventions *date_conv)
{
    Value *value = read_by(matcher.format.get(), text, date_conv);
    if (!value)
        return nullptr;
    show_typed_decimals(value, text);
    const auto shows_text = [&](const OwnedFormat &format) {
        return format_value(format.get(), value, nullptr, -1, date_conv) == text;
    };
    if (!matcher.alike.empty() && !shows_text(matcher.format))
        if (const auto exact = std::ranges::find_if(matcher.alike, shows_text); exact != matcher.alike.end())
            value_set_fmt(value, exact->get());
    show_far_year(value, date_conv);
    return value;
}

static std::string short_name(CalendarNames names, int which)
{
    std::string name = text_casefold(calendar_name(names, which));
    if (name.ends_with('.'))
        name.pop_back();
    return name;
}

// "lun 8", "mar 9": in Italy that is a Tuesday, since the day stands before its month. "mar 24" may be a March there; in France
// that is called "mars".
static bool is_weekday(const std::string &text, const std::string &format, const Value *value)
{
    constexpr int BACK = 10, AHEAD = 2; // years that people write about
    if (format_month_before_day() || !format.starts_with("mmm") || format.find("yyyy") != format.npos)
        return false;
    const std::string word = text_casefold(text.substr(0, text.find_first_of(". ")));
    const auto is_named_so = [&](int day) { return short_name(SHORT_WEEKDAY_NAMES, day) == word; };
    if (std::ranges::none_of(std::views::iota(0, 7), is_named_so))
        return false;
    GDate then;
    if (!format.ends_with("yy") || !datetime_value_to_g(&then, value, nullptr) ||
        short_name(SHORT_MONTH_NAMES, g_date_get_month(&then) - 1) != word)
        return true;
    const int ahead = g_date_get_year(&then) - present_year();
    return ahead < -BACK || ahead > AHEAD;
}

static Value *read_one(const char *text, const QdlDateConventions *date_conv, bool needs_day = false)
{
    for (size_t i = first_matcher(text); i < matchers.size(); ++i)
        if (Value *value = read_by(matchers[i], text, date_conv)) {
            if ((!needs_day || std::ranges::count(format_pattern(value->fmt)->kinds, CAPTURE_DAY)) &&
                !is_weekday(text, matchers[i].format->format, value))
                return value;
            value_release(value);
        }
    return nullptr;
}

// Where the time behind a day begins: in "12/24 10:30" and "12/24 7 pm" at the blank before its hour.
static size_t blank_before_time(const std::string &text)
{
    size_t hour = text.find(':');
    if (hour == std::string::npos && (text.ends_with('m') || text.ends_with('M')))
        hour = text.find_last_of("0123456789");
    return hour == std::string::npos ? hour : text.rfind(' ', hour);
}

// A day in any of its forms with a time in any of its own. A month or a year has none: "12 10:30" is no moment of 2012.
static Value *read_both(const std::string &text, const QdlDateConventions *date_conv)
{
    const size_t blank = blank_before_time(text);
    if (blank == std::string::npos)
        return nullptr;
    const size_t day_end = text.find_last_not_of(' ', blank) + 1; // logs line hours up: "12/24  9:30"
    const OwnedValue day(read_one(text.substr(0, day_end).c_str(), date_conv, true)),
        time(day ? read_one(text.substr(blank + 1).c_str(), date_conv) : nullptr);
    if (!time || !style_format_is_date(day->fmt) || day->fmt->sections.front().has_time ||
        style_format_is_date(time->fmt) || time->fmt->sections.front().elapsed_time)
        return nullptr;
    const OwnedFormat both(style_format_new_XL((day->fmt->format + " " + time->fmt->format).c_str(), false));
    Value *value = value_new_float(value_get_as_float(day.get()) + value_get_as_float(time.get()));
    value_set_fmt(value, both.get());
    return value;
}

Value *read_date(const char *text, const QdlDateConventions *date_conv)
{
    Value *value = read_one(text, date_conv);
    return value ? value : read_both(text, date_conv);
}
