/*
 * Works out the automatic bounds of an axis, its ticks with their labels, and where a value lies
 * on the page. There is one OvgAxisScale each for categories, linear numbers and logarithms, and
 * axis_scale_of picks the one that the ticks and the map go through. A scale's bounds function
 * fills an array indexed by OvgAxisElem, and its tick function asks ovg_axis_get_entry for the
 * steps. Labels get a format under which neighbouring ticks read differently where one is found,
 * and the text of a bound is written and read under one format.
 */
#include "charts/axis_scale.h"

#include "charts/series.h"
#include "charts/time_steps.h"
#include "core/format/format_list.h"
#include "core/format/format_reader.h"
#include "core/format/recognise.h"
#include "core/format/typed_date.h"
#include "core/sheet/entered_text.h"
#include "office/maths.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>
#include <unordered_set>

// Beyond it nobody could tell them apart.
static const double most_ticks = 1000;

// Counts from 1 to just below 1001 pass: 1000 does, 1001 doesn't. Tick functions ask before they
// size a vector or start a loop, so a tiny step gives no ticks instead of millions.
static bool is_tick_count(double count) // also false for NaN
{
    return count >= 1 && count - 1 < most_ticks;
}

// ---- Labels

// Dates count as in the workbook that the data comes from.
const QdlDateConventions *ovg_axis_get_date_conv(const OvgAxis *axis)
{
    // The first element whose data knows a convention decides for the whole axis, even if a later
    // series has another.
    for (const OvgPlot *plot : axis->contributors)
        for (const OvgSeries *series : ovg_plot_get_series(plot))
            for (const OvgDatasetElement &elem : series->values)
                if (const QdlDateConventions *conv = elem.data ? ov_data_date_conv(elem.data.get()) : nullptr)
                    return conv;
    return nullptr;
}

// A general format counts as none.
static bool is_chosen(const OvFormat *fmt)
{
    return fmt && !style_format_is_general(fmt);
}

// What comes from the plot isn't tested, so the result may be null or general.
const OvFormat *ovg_axis_get_format(const OvgAxis *axis)
{
    return is_chosen(axis->user_format.get()) ? axis->user_format.get() : axis->plot_format.get();
}

// Whether each label says its own value, and not one beside it. What can't be read back only has to differ from all others.
static bool tells_apart(const OvFormat *fmt, const std::vector<double> &values, const QdlDateConventions *conv,
                        bool exactly)
{
    // The values must not be empty, as the first and last are read at once.
    std::unordered_set<std::string> texts;
    const bool is_one_day = values[0] == 0 && values.back() == 1 && !style_format_is_date(fmt);
    for (const double value : values) {
        if (is_one_day && value == 1) // from midnight to midnight both ends read alike
            continue;
        const std::string text = ov_format_value(fmt, value, conv);
        // In steps of 0.2 up to 2 the format "0" writes both 0 and 0.2 as "0", and fails here.
        if (!texts.insert(text).second)
            return false;
        // Different texts can still be wrong: 0, 1.5 and 3 under "0" read 0, 2 and 3, but the 2 is
        // half a unit off. The tolerance grows with the span of the ticks.
        const OwnedValue read(exactly ? format_match_number(text.c_str(), const_cast<OvFormat *>(fmt), conv) : nullptr);
        if (read && std::fabs(value_get_as_float(read.get()) - value) > 1e-9 * std::fabs(values.back() - values[0]))
            return false;
    }
    return true;
}

// The same format, whose hours run on past the day: "h:mm" as "[h]:mm". Null when it says which day it is, or which half of it.
static CountedFormat with_all_hours(const OvFormat *fmt)
{
    std::string text;
    // Only the first section is rewritten; any others are left out of the new format.
    FormatReader reader(fmt->sections.front().format.c_str());
    for (FormatPiece piece = reader.next(); piece.kind != FormatPieceKind::END; piece = reader.next()) {
        using enum FormatPieceKind;
        if (piece.kind == DAY || piece.kind == MONTH || piece.kind == YEAR || piece.kind == HALF_OF_DAY)
            return {};
        const std::string all(piece.all);
        // Hours that already run on are copied as they stand, so the brackets aren't doubled.
        text += piece.kind == HOUR && !piece.elapsed ? "[" + all + "]" : all;
    }
    return CountedFormat(ov_format_new_from_XL(text.c_str(), false));
}

// The format of the cells may have too few decimals for the steps between them, and that of the first one too few hours.
static CountedFormat format_for(const OvgAxis *axis, const std::vector<double> &values)
{
    CountedFormat given = CountedFormat::share(const_cast<OvFormat *>(ovg_axis_get_format(axis)));
    // A person's own format is kept even if labels then read alike. From here on there is a
    // format, and at least two values, which the code below relies on.
    if (!is_chosen(given.get()) || is_chosen(axis->user_format.get()) || values.size() < 2)
        return given;
    // One is a whole day. A tick at 1.5 reads 12:00 under "h:mm", just like that at 0.5, but 36:00
    // under "[h]:mm".
    if (given->family == FMT_TIME && values[0] < 1 && values.back() >= 1)
        if (const CountedFormat all_hours = with_all_hours(given.get()))
            given = all_hours;
    if (OwnedFormat longer = format_with_hours(given.get(), values.back()))
        given = CountedFormat(longer.release());
    // One added decimal is passed over for money, so whole units with steps of 0.5 go on to two
    // decimals and read 0.50.
    const bool is_money = given->family == FMT_CURRENCY || given->family == FMT_ACCOUNTING;
    const QdlDateConventions *conv = ovg_axis_get_date_conv(axis);
    // The first round wants labels that read back as their values, the second only labels that
    // differ. Either tries the given format and then up to six more decimals, and stops early when
    // no further decimal can be added.
    for (const bool exactly : {true, false}) { // numbers in thousands say something else when they are read
        CountedFormat fmt = given;
        for (int more = 0; fmt && more <= 6; ++more, fmt = CountedFormat(format_add_decimal(fmt.get())))
            if (tells_apart(fmt.get(), values, conv, exactly) &&
                !(is_money && more == 1)) // there are no tenths of money
                return fmt;
    }
    // Nothing has told the ticks apart, and more decimals are no help, so plain numbers keep their
    // format.
    if (!style_format_is_date_or_time(given.get()))
        return given;
    // The cells show less than the axis needs: only the months of several years, or the hours of several days.
    return CountedFormat::share(values[1] - values[0] < 1 ? style_format_default_date_time()
                                                          : ov_format_default_date());
}

static void label_ticks(const OvgAxis *axis, std::vector<OvgAxisTick> &ticks)
{
    if (!axis->major_tick_labeled)
        return;
    // The positions are gathered first because the format depends on all of them together.
    std::vector<double> values;
    for (const OvgAxisTick &tick : ticks)
        if (tick.kind == OVG_AXIS_TICK_MAJOR)
            values.push_back(tick.position);
    const CountedFormat fmt = format_for(axis, values);
    for (OvgAxisTick &tick : ticks)
        if (tick.kind == OVG_AXIS_TICK_MAJOR)
            tick.label = ov_format_value(fmt.get(), tick.position, ovg_axis_get_date_conv(axis));
}

// ---- What people write for a bound

static CountedFormat format_of_entry(const OvgAxis *axis, OvgAxisElem elem)
{
    const bool is_step = elem == AXIS_ELEM_MAJOR_TICK || elem == AXIS_ELEM_MINOR_TICK;
    const bool is_count = axis->discrete || (is_step && axis->scale == &axis_scales[1]); // of categories, or decades
    const OvFormat *fmt = is_count ? nullptr : ovg_axis_get_format(axis);
    if (fmt && is_step && style_format_is_date_or_time(fmt)) { // no day, but a number of them, or hours
        // In seconds. A step of a quarter of a day under a format of hours and minutes reads 6:00,
        // and one of 30 days under a plain date format reads 30, not a day in January.
        const double shortest = shortest_time(fmt);
        return CountedFormat(ov_format_new_from_XL(shortest < 60      ? "[h]:mm:ss"
                                                   : shortest <= 3600 ? "[h]:mm"
                                                                      : "General",
                                                   false));
    }
    return CountedFormat::share(fmt ? const_cast<OvFormat *>(fmt) : ov_format_general());
}

std::string axis_entry_text(const OvgAxis *axis, OvgAxisElem elem, double value)
{
    // No number to show: the entry stays empty for infinities, NaN and the largest double of
    // either sign.
    if (!std::isfinite(value) || std::fabs(value) == DBL_MAX)
        return "";
    // Steps that were added up have lost something in the last digits.
    char digits[G_ASCII_DTOSTR_BUF_SIZE];
    // Fifteen digits turn 0.30000000000000004 back into 0.3. The ASCII functions write and read a
    // point whatever the locale, so the two calls agree.
    g_ascii_formatd(digits, sizeof digits, "%.15g", value);
    const OwnedValue rounded(value_new_float(g_ascii_strtod(digits, nullptr)));
    const CountedFormat fmt = format_of_entry(axis, elem);
    value_set_fmt(rounded.get(), fmt.get());
    return number_get_entered_text(rounded.get(), fmt.get(), ovg_axis_get_date_conv(axis));
}

// Uses the format that axis_entry_text writes with, so its text comes back as the same kind of
// number. Gives nullopt for what can't be read.
std::optional<double> axis_entry_read(const OvgAxis *axis, OvgAxisElem elem, const char *text)
{
    const OwnedValue read(format_match_number(text, format_of_entry(axis, elem).get(), ovg_axis_get_date_conv(axis)));
    return read ? std::optional(value_get_as_float(read.get())) : std::nullopt;
}

// ---- Categories

static void discrete_bounds(const OvgAxis *, double min, double max, double auto_values[])
{
    // Aims at some twenty labels: a span of 50 gives ceil(51 / 20) = 3, one of 20 still gives 1.
    const double span = max - min;
    auto_values[AXIS_ELEM_MIN] = min;
    auto_values[AXIS_ELEM_MAX] = max;
    auto_values[AXIS_ELEM_MAJOR_TICK] = auto_values[AXIS_ELEM_MINOR_TICK] = span > 20 ? std::ceil((span + 1) / 20) : 1;
    auto_values[AXIS_ELEM_CROSS_POINT] = 1;
}

// The second step is that of the labels.
static std::vector<OvgAxisTick> discrete_ticks(const OvgAxis *axis, double min, double max)
{
    // An entry below 1, or NaN, becomes 1, as the loop takes remainders by these steps. The upper
    // limit keeps the cast in range.
    const auto step = [axis](OvgAxisElem elem) {
        const double entry = std::rint(ovg_axis_get_entry(axis, elem, nullptr));
        return entry >= 1 ? unsigned(std::min(entry, double(G_MAXINT))) : 1;
    };
    const unsigned major = step(AXIS_ELEM_MAJOR_TICK), label_step = step(AXIS_ELEM_MINOR_TICK);
    // Off centre, ticks lie between categories and there is one more of them: from -0.5 to 3.5
    // five marks, at -0.5 to 3.5, enclose four categories.
    const double count = std::rint(max - min) + (axis->ticks_centered ? 0 : 1);
    if (!(count >= 1 && count < G_MAXINT))
        return {};
    const int n_labels = axis->labels ? ov_data_vector_get_len(axis->labels.get()) : 0;
    std::vector<OvgAxisTick> ticks(static_cast<size_t>(count));
    for (unsigned i = 0; i < ticks.size(); ++i) {
        ticks[i] = {double(i), i % major == 0 ? OVG_AXIS_TICK_MAJOR : OVG_AXIS_TICK_MINOR, std::nullopt};
        if (!axis->ticks_centered)
            ticks[i].mark = i - 0.5;
        // The range begins at or after 0, so a mark at -0.5 would lie before it.
        if (i == 0 && min >= 0 && !axis->ticks_centered)
            ticks[i].kind = OVG_AXIS_TICK_NONE;
        // With a range that begins below 0 the last tick merely closes the last category and has
        // none of its own to name.
        if (!axis->major_tick_labeled || i % label_step != 0 || (min < 0 && i + 1 == ticks.size()))
            continue;
        // Without label data the categories are numbered from 1. Where the data is shorter than
        // the axis, the rest stay unlabelled.
        if (!axis->labels)
            ticks[i].label = std::to_string(i + 1);
        else if (int(i) < n_labels)
            ticks[i].label = ov_data_vector_get_str(axis->labels.get(), i);
    }
    return ticks;
}

// Kept out of axis_scales, so the editor doesn't offer it; axis_scale_of takes it for a discrete
// axis.
const OvgAxisScale axis_scale_discrete = {"Discrete",    [](double value) { return value; }, 0, 1, discrete_bounds,
                                          discrete_ticks};

// ---- Numbers

// Over many days the ticks lie on the first days of months, unless a person has fixed how far apart they are: so many months for
// a step of about that length, or 0.
static int months_apart(const OvgAxis *axis, double step)
{
    // What the entries are doesn't matter here, just whether they are fixed.
    bool has_major, has_minor;
    (void)ovg_axis_get_entry(axis, AXIS_ELEM_MAJOR_TICK, &has_major);
    (void)ovg_axis_get_entry(axis, AXIS_ELEM_MINOR_TICK, &has_minor);
    const OvFormat *fmt = ovg_axis_get_format(axis);
    return !has_major && !has_minor && fmt && style_format_is_date(fmt) ? round_months(step) : 0;
}

// Major steps of 24 months get yearly ticks between them, those of 12 or fewer get monthly ones.
static int months_between_minor_ticks(int months)
{
    return months > 12 ? 12 : 1;
}

// Writes nothing when it returns false, and linear_bounds then goes on with even steps.
static bool month_bounds(const OvgAxis *axis, double step, double min, double max, double auto_values[])
{
    const int months = months_apart(axis, step);
    const std::vector<int> starts =
        months ? month_starts(min, max, months, ovg_axis_get_date_conv(axis)) : std::vector<int>();
    if (starts.empty())
        return false;
    // An average month of 30.4375 days: three months are stored as 91 days. linear_ticks hands
    // that number to months_apart again, which has to arrive at the same three months.
    constexpr double month = 365.25 / 12;
    auto_values[AXIS_ELEM_MIN] = starts.front();
    auto_values[AXIS_ELEM_MAX] = starts.back();
    auto_values[AXIS_ELEM_MAJOR_TICK] = std::rint(months * month);
    auto_values[AXIS_ELEM_MINOR_TICK] = std::rint(months_between_minor_ticks(months) * month);
    return true;
}

static std::vector<OvgAxisTick> month_ticks(const OvgAxis *axis, int months, double min, double max)
{
    const QdlDateConventions *conv = ovg_axis_get_date_conv(axis);
    // Must be in ascending order, as the binary search below needs it.
    const std::vector<int> major = month_starts(min, max, months, conv);
    std::vector<OvgAxisTick> ticks;
    // The starts may reach past the bounds, above all past those a person has fixed, so they are
    // filtered.
    for (const int day : month_starts(min, max, months_between_minor_ticks(months), conv))
        if (min <= day && day <= max)
            ticks.push_back({double(day),
                             std::ranges::binary_search(major, day) ? OVG_AXIS_TICK_MAJOR : OVG_AXIS_TICK_MINOR,
                             std::nullopt});
    label_ticks(axis, ticks);
    return ticks;
}

// Between two years there is nothing.
static bool stands_at_whole_numbers(const OvgAxis *axis)
{
    // Stays false on other axes than X and where no series has numbers for its places. A single
    // fraction in any series settles it; NaN is passed over.
    bool found = false;
    for (const OvgPlot *plot : axis->contributors)
        for (const OvgSeries *series : plot->series)
            for (unsigned dim = 0; axis->type == OVG_AXIS_X && dim < plot->desc.num_dim; ++dim) {
                // The values of a series are shifted by one against the dimensions of its plot.
                OvData *data = series->values[dim + 1].data.get();
                if (plot->desc.dim[dim].val_type != OVG_DIM_INDEX || !IS_OV_DATA_VECTOR(data) ||
                    object_is_a(data, ov_data_vector_str_get_type()))
                    continue;
                auto *places = static_cast<OvDataVector *>(data);
                const int count = ov_data_vector_get_len(places);
                const double *values = count > 0 ? ov_data_vector_get_values(places) : nullptr;
                if (!values ||
                    std::any_of(values, values + count, [](double x) { return x != std::floor(x) && !std::isnan(x); }))
                    return false;
                found = true;
            }
    return found;
}

static void linear_bounds(const OvgAxis *axis, double min, double max, double auto_values[])
{
    const double shortest = shortest_time(ovg_axis_get_format(axis));
    double range = std::fabs(max - min);
    // All data at one place: 5 gives 0 to 5, -5 gives -5 to 0, and 0 gives 0 to 1. Otherwise the
    // logarithm of the range below would have nothing to work on.
    if (ov_sub_epsilon(range) <= 0) {
        if (shortest == 24 * 60 * 60) { // a single day stands between two others
            --min;
            ++max;
        } else if (max > 0)
            min = 0;
        else if (min < 0)
            max = 0;
        else {
            min = 0;
            max = 1;
        }
        range = std::fabs(max - min);
    }
    // The power of ten in the range, then made coarser or finer: 47 keeps 10, 12 gets 2, 25 gets 5
    // and 90 gets 20.
    double step = std::pow(10, ov_fake_floor(std::log10(range)));
    const double steps = range / step;
    if (steps < 1.6)
        step /= 5;
    else if (steps < 3)
        step /= 2;
    else if (steps > 8)
        step *= 2;
    // A decimal part of a day is no time people count in: 0.2 would be 4 hours and 48 minutes.
    if (shortest > 0 && step < 1)
        step = round_time(step, shortest);
    const bool is_finest = step <= 1 && stands_at_whole_numbers(axis);
    if (is_finest)
        step = 1;
    if (month_bounds(axis, step, min, max, auto_values))
        return;

    // A bound that the data just touches goes a step further.
    const auto beyond = [step](double value, double towards) {
        // The nudge is added to the mantissa, so it fits the size of the value. A maximum of 50
        // with step 10 becomes slightly more than 5 steps, and the bound 60.
        int exponent;
        const double mantissa = std::frexp(value / step, &exponent);
        return std::ldexp(mantissa + towards * std::numeric_limits<double>::epsilon(), exponent);
    };
    double lower = step * std::floor(beyond(min, -1)), upper = step * std::ceil(beyond(max, 1));
    // Data that starts less than about ten steps from zero gets zero as its bound: 12 to 58 starts
    // at 0, but 1200 to 1250 at 1190. The second half takes back a step that went below zero
    // though no data does. The upper bound mirrors this.
    if ((lower > 0 && lower < 10 * step) || (lower < 0 && min >= 0))
        lower = 0;
    if ((upper < 0 && upper > -10 * step) || (upper > 0 && max <= 0))
        upper = 0;
    auto_values[AXIS_ELEM_MIN] = lower;
    auto_values[AXIS_ELEM_MAX] = upper;
    auto_values[AXIS_ELEM_MAJOR_TICK] = step;
    // Five minor steps to a major one, except where nothing can stand between whole numbers.
    auto_values[AXIS_ELEM_MINOR_TICK] = is_finest ? step : step / 5;
}

static std::vector<OvgAxisTick> linear_ticks(const OvgAxis *axis, double min, double max)
{
    const double major = ovg_axis_get_entry(axis, AXIS_ELEM_MAJOR_TICK, nullptr);
    if (const int months = months_apart(axis, major))
        if (const std::vector<OvgAxisTick> ticks = month_ticks(axis, months, min, max); !ticks.empty())
            return ticks;
    // A minor step is held to the major one at most, which keeps the ratio below at 1 or more. The
    // lambda sees later changes to it and is called again once it has been adjusted.
    double minor = std::min(ovg_axis_get_entry(axis, AXIS_ELEM_MINOR_TICK, nullptr), major);
    // The last tick lies on the upper bound, whatever the divisions have lost.
    const auto count_of = [&] { return std::floor((max - min) / minor + 1 + 1e-9); };
    // A minor step of 0 makes the count infinite or NaN and ends here.
    if (!is_tick_count(count_of()))
        return {};
    // Steps of 10 and 3 give a ratio of 3, and the minor step becomes 3.33, so that every third
    // tick meets a major one.
    const double ratio = std::rint(major / minor); // the minor steps of a major one
    minor = major / ratio;

    std::vector<OvgAxisTick> ticks(static_cast<size_t>(count_of()));
    for (size_t i = 0; i < ticks.size(); ++i) {
        // Multiplied out from the lower bound, so rounding errors don't add up. What is left near
        // zero, such as 5.6e-17 for -0.3 + 3 * 0.1, is made exactly 0 or its label would show it.
        double position = min + double(i) * minor;
        if (std::fabs(position) < minor / 1e10)
            position = 0;
        // Counted from the lower bound, not from zero: with a minimum of 3 and a step of 10, major
        // ticks lie at 3, 13 and 23.
        const bool is_major = std::rint(std::fmod(double(i), ratio)) == 0;
        ticks[i] = {position, is_major ? OVG_AXIS_TICK_MAJOR : OVG_AXIS_TICK_MINOR, std::nullopt};
    }
    label_ticks(axis, ticks);
    return ticks;
}

// ---- Logarithms

static void log_bounds(const OvgAxis *, double min, double max, double auto_values[])
{
    // Logarithms need positive bounds. The maximum is mended first, because the minimum is derived
    // from it, two decades below.
    if (max <= 0)
        max = 1;
    if (min <= 0)
        min = max / 100;
    if (max < min)
        max = min * 100;
    // Whole decades around the data, and at least one: 3 to 4500 gives 1 to 10000, and 100 alone
    // gives 100 to 1000.
    const double lowest = std::floor(std::log10(min));
    const double highest = std::max(std::ceil(std::log10(max)), lowest + 1);
    auto_values[AXIS_ELEM_MIN] = std::pow(10, lowest);
    auto_values[AXIS_ELEM_MAX] = std::pow(10, highest);
    // One major tick in each decade up to eight powers of ten, in every second one from nine.
    auto_values[AXIS_ELEM_MAJOR_TICK] = std::ceil((highest - lowest + 1) * 0.125); // decades
    auto_values[AXIS_ELEM_MINOR_TICK] = 8;                                         // ticks in a decade
}

static std::vector<OvgAxisTick> log_ticks(const OvgAxis *axis, double min, double max)
{
    const double major = std::rint(ovg_axis_get_entry(axis, AXIS_ELEM_MAJOR_TICK, nullptr));
    // Ticks in a decade split it into one part more: the automatic 8 give 9 parts, and so ticks at
    // 2 to 9 times the power.
    const double parts = std::rint(ovg_axis_get_entry(axis, AXIS_ELEM_MINOR_TICK, nullptr) + 1);
    const double start = std::ceil(std::log10(min));
    const double decades = std::ceil(std::ceil(std::log10(max)) - std::floor(std::log10(min)) + 1);
    // A major step of 0 would make the remainder below NaN.
    if (!(major > 0) || !is_tick_count(decades * parts))
        return {};
    // Compared a little loosely, since pow may miss a bound by its last digit.
    const auto within = [=](double value) { return ov_sub_epsilon(min) <= value && ov_sub_epsilon(value) <= max; };
    std::vector<OvgAxisTick> ticks;
    for (int decade = 0; decade < decades; ++decade) {
        const double power = std::pow(10, start + decade);
        if (within(power)) {
            // Counted from the first power within the bounds: with a step of 2 from 1 on, 1 and
            // 100 are major and 10 is minor.
            const bool is_major = std::fmod(decade, major) == 0 && axis->major_tick_labeled;
            ticks.push_back({power, is_major ? OVG_AXIS_TICK_MAJOR : OVG_AXIS_TICK_MINOR, std::nullopt});
        }
        for (int part = 1; part < parts; ++part) {
            const double value = power * (1 + 9 * part / parts);
            if (within(value))
                ticks.push_back({value, OVG_AXIS_TICK_MINOR, std::nullopt});
        }
    }
    label_ticks(axis, ticks);
    return ticks;
}

// The order matters: the first is the default, the second is recognised by its address as the
// logarithmic one. Its empty range starts at 1, as 0 has no logarithm. That it straightens with
// the natural logarithm, while bounds use base ten, cancels out in the map.
const OvgAxisScale axis_scales[2] = {
    {N_("Linear"), [](double value) { return value; }, 0, 1, linear_bounds, linear_ticks},
    {N_("Log"), [](double value) { return std::log(value); }, 1, 10, log_bounds, log_ticks}};

// ---- What all have in common

const OvgAxisScale *axis_scale_of(const OvgAxis *axis)
{
    // Being discrete outweighs any scale that is set.
    return axis->discrete ? &axis_scale_discrete : axis->scale ? axis->scale : &axis_scales[0];
}

// Whether the axis has a range that its scale can show.
static bool get_range(const OvgAxis *axis, double *min, double *max)
{
    // A minimum of 0 or less on a logarithmic axis gives an infinity or NaN here, and so no range.
    return ovg_axis_get_bounds(axis, min, max) && std::isfinite(axis_scale_of(axis)->straighten(*min));
}

std::vector<OvgAxisTick> axis_make_ticks(const OvgAxis *axis)
{
    if (axis->contributors.empty()) // it says nothing about any plot
        return {};
    const OvgAxisScale *scale = axis_scale_of(axis);
    double min, max;
    // The map falls back on the same empty range, so these two marks lie at its ends.
    if (!get_range(axis, &min, &max))
        return {{scale->empty_min, OVG_AXIS_TICK_MAJOR, "##"}, {scale->empty_max, OVG_AXIS_TICK_MAJOR, "##"}};
    return scale->make_ticks(axis, min, max);
}

// Scale and range are those of the moment it was made, and later changes to them need a new map.
// Whether the axis is inverted is asked anew each time, for which the map holds a reference to the
// axis.
struct OvgAxisMap {
    Ref<OvgAxis> axis;
    const OvgAxisScale *scale;
    bool valid, positive_only;
    double min, max; // straightened
    double a, b;     // from there to the page
};

OvgAxisMap *ovg_axis_map_new(OvgAxis *axis, double offset, double length)
{
    g_return_val_if_fail(IS_OVG_AXIS(axis), nullptr);
    const OvgAxisScale *scale = axis_scale_of(axis);
    double min, max;
    const bool valid = get_range(axis, &min, &max);
    if (!valid) {
        min = scale->empty_min;
        max = scale->empty_max;
    }
    // From here on both are straightened. Four centred categories from 0 to 4 have their ticks at
    // 0 to 3, so the maximum drops to 3; a single one keeps its width, or the division would be by
    // zero.
    min = scale->straighten(min);
    max = scale->straighten(max);
    // Categories on their ticks begin and end at the ends of the axis.
    if (valid && axis->discrete && axis->ticks_centered && max - min > 1)
        max -= 1;
    // For 5 to 10 on 200 units from 50, a is 40 and b is -150: 5 lands at 50 and 10 at 250.
    const double a = length / (max - min);
    return new OvgAxisMap{Ref<OvgAxis>::share(axis), scale, valid, scale == &axis_scales[1], min, max, a,
                          offset - a * min};
}

void ovg_axis_map_free(OvgAxisMap *map)
{
    delete map;
}

// False means that the empty range of the scale stands in for a real one.
bool ovg_axis_map_is_valid(const OvgAxisMap *map)
{
    g_return_val_if_fail(map != nullptr, false);
    return map->valid;
}

double ovg_axis_map(const OvgAxisMap *map, double value)
{
    g_return_val_if_fail(map != nullptr, -1);
    // On a logarithmic axis from 1 to 1000, 10 lies at a third, or at two thirds when inverted.
    // Values outside the range give less than 0 or more than 1.
    const double fraction = (map->scale->straighten(value) - map->min) / (map->max - map->min);
    return map->axis->inverted ? 1 - fraction : fraction;
}

double ovg_axis_map_to_canvas(const OvgAxisMap *map, double value)
{
    g_return_val_if_fail(map != nullptr, 0);
    const bool inverted = map->axis->inverted;
    // Nothing at or below zero has a logarithm; it is put far off the page with a finite number,
    // so no infinity or NaN gets into the drawing.
    if (map->positive_only && value <= 0)
        return inverted ? -DBL_MAX : DBL_MAX;
    const double place = map->scale->straighten(value);
    // Mirrored within the straightened range: from 0 to 10, a 2 goes where 8 would be.
    return (inverted ? map->min + map->max - place : place) * map->a + map->b;
}
