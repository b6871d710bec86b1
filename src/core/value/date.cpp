/*
 * Converts between calendar dates, serial day numbers with the time as their fraction, and time_t,
 * and measures spans between dates by the day count rules of bonds. Values and times become a raw
 * serial first, which is then split into whole days and seconds with the same rounding. A day out
 * of range comes back as a cleared GDate, which g_date_valid tells apart. The coupon functions
 * find the coupon dates around the settlement with coup_cd, then count days from or to them.
 */
#include "core/value/date.h"

#include "core/format/recognise.h"
#include "core/value/value.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdint>

static const double seconds_per_day = 86400;

// Day numbers count from 0001-01-01, which is 1.
static int64_t day_number(int year, int month, int day)
{
    GDate date;
    g_date_clear(&date, 1);
    g_date_set_dmy(&date, GDateDay(day), GDateMonth(month), GDateYear(year));
    return g_date_get_julian(&date);
}

static bool uses_1904(const QdlDateConventions *conv)
{
    return conv && conv->use_1904;
}

// The day with serial 0.
static int64_t first_day(const QdlDateConventions *conv)
{
    // With 1900, serial 1 is 1900-01-01, so 0 is the day before; with 1904, serial 0 is 1904-01-01
    // itself.
    static const int64_t base_1900 = day_number(1900, 1, 1) - 1, base_1904 = day_number(1904, 1, 1);
    return uses_1904(conv) ? base_1904 : base_1900;
}

int qdl_date_convention_base(const QdlDateConventions *conv)
{
    g_return_val_if_fail(conv != NULL, 1900);
    return conv->use_1904 ? 1904 : 1900;
}

int datetime_g_to_serial(const GDate *date, const QdlDateConventions *conv)
{
    const int serial = int(g_date_get_julian(date) - first_day(conv));
    // The 1900 system counts a 29 February 1900 that never was: 28 February is 59, and 1 March,
    // really the 60th day, becomes 61.
    return !uses_1904(conv) && serial > 59 ? serial + 1 : serial;
}

void datetime_serial_to_g(GDate *res, int serial, const QdlDateConventions *conv)
{
    static const int64_t last_day = day_number(G_MAXUINT16, 12, 31);
    // In 64 bits, as a serial near INT_MAX would overflow an int here.
    int64_t day = first_day(conv) + serial;
    // Takes the extra day out again: 61 becomes the 60th day, 1 March. Serial 60 has no date of
    // its own and lands on 28 February, as 59 does.
    if (!uses_1904(conv) && serial >= 60) {
        if (serial == 60)
            g_warning("Request for date 19000229.");
        day--;
    }
    g_date_clear(res, 1);
    if (day >= 1 && day <= last_day)
        g_date_set_julian(res, guint32(day));
}

int datetime_serial_shift(const QdlDateConventions *from, const QdlDateConventions *to)
{
    const bool leaves_1904 = from && from->use_1904, enters_1904 = to && to->use_1904;
    // 1904-01-01 is 0 in one system and 1462 in the other, so a serial grows by that when it
    // leaves 1904 and shrinks when it enters. A null convention counts as 1900.
    return 1462 * (leaves_1904 - enters_1904);
}

int datetime_serial_raw_to_serial(double raw)
{
    // Half a second is added before the floor, so that a time just short of midnight belongs to
    // the next day.
    const double serial = std::floor(raw + 0.5 / seconds_per_day);
    // Clamped, since converting a double beyond int is undefined. NaN fails both comparisons and
    // gives INT_MIN.
    return serial >= INT_MAX ? INT_MAX : serial > INT_MIN ? int(serial) : INT_MIN;
}

int datetime_serial_raw_to_seconds(double raw)
{
    // The same half second as for the day keeps the two in step: 1.999999 is day 2 with 0 seconds,
    // not day 1 with 86400.
    const double rounded = raw + 0.5 / seconds_per_day;
    return std::isfinite(rounded) ? int((rounded - std::floor(rounded)) * seconds_per_day) : 0;
}

double datetime_timet_to_serial_raw(time_t t, const QdlDateConventions *conv)
{
    struct tm now;
    // A time that has no local date, or a year that GDate can't hold, gives 0.
    if (!localtime_r(&t, &now) || now.tm_year + 1900 < 1 || now.tm_year + 1900 > G_MAXUINT16)
        return 0;
    GDate date;
    g_date_clear(&date, 1);
    g_date_set_dmy(&date, GDateDay(now.tm_mday), GDateMonth(now.tm_mon + 1), GDateYear(now.tm_year + 1900));
    return datetime_g_to_serial(&date, conv) + (now.tm_hour * 3600 + now.tm_min * 60 + now.tm_sec) / seconds_per_day;
}

int datetime_timet_to_serial(time_t t, const QdlDateConventions *conv)
{
    return datetime_serial_raw_to_serial(datetime_timet_to_serial_raw(t, conv));
}

int datetime_timet_to_seconds(time_t t)
{
    // A convention shifts whole days alone, so null will do for the time of day.
    return datetime_serial_raw_to_seconds(datetime_timet_to_serial_raw(t, nullptr));
}

time_t datetime_serial_to_timet(int serial, const QdlDateConventions *conv)
{
    GDate date;
    datetime_serial_to_g(&date, serial, conv);
    if (!g_date_valid(&date))
        return -1;
    struct tm midnight;
    g_date_to_struct_tm(&date, &midnight);
    return mktime(&midnight);
}

// Text counts as the number or date that it reads as; null and text that can't be read give 0.
double datetime_value_to_serial_raw(const Value *v, const QdlDateConventions *conv)
{
    if (!v)
        return 0;
    if (value_is_numeric(v))
        return value_get_as_float(v);
    const OwnedValue number(format_match_number(value_peek_string(v), nullptr, conv));
    return number ? value_get_as_float(number.get()) : 0;
}

int datetime_value_to_serial(const Value *v, const QdlDateConventions *conv)
{
    return datetime_serial_raw_to_serial(datetime_value_to_serial_raw(v, conv));
}

int datetime_value_to_seconds(const Value *v)
{
    return datetime_serial_raw_to_seconds(datetime_value_to_serial_raw(v, nullptr));
}

bool datetime_value_to_g(GDate *res, const Value *v, const QdlDateConventions *conv)
{
    const int serial = datetime_value_to_serial(v, conv);
    // Null and unreadable text arrive here as 0 too, so that serial is refused, with `res` left
    // untouched.
    if (serial == 0)
        return false;
    datetime_serial_to_g(res, serial, conv);
    return g_date_valid(res);
}

int datetime_g_days_between(const GDate *date1, const GDate *date2)
{
    g_return_val_if_fail(g_date_valid(date1), 0);
    g_return_val_if_fail(g_date_valid(date2), 0);
    return g_date_days_between(date1, date2);
}

int datetime_g_months_between(const GDate *date1, const GDate *date2)
{
    g_return_val_if_fail(g_date_valid(date1), 0);
    g_return_val_if_fail(g_date_valid(date2), 0);
    // A month counts once its day is reached: 31 January to 28 February is 1 - 1 = 0.
    return 12 * (g_date_get_year(date2) - g_date_get_year(date1)) +
           (g_date_get_month(date2) - g_date_get_month(date1)) -
           (g_date_get_day(date2) < g_date_get_day(date1) ? 1 : 0);
}

int datetime_g_years_between(const GDate *date1, const GDate *date2)
{
    return datetime_g_months_between(date1, date2) / 12;
}

bool datetime_g_add_months(GDate *date, double months)
{
    const double month = g_date_get_year(date) * 12 + int(g_date_get_month(date)) - 1 + months;
    // Written as a negation so that NaN fails too. The date is still unchanged then.
    if (!(month >= 1900 * 12 && month < 10000 * 12))
        return false;
    // Months are counted from year 0, and a fraction is dropped. 31 January 2023 plus 1 is 2023 *
    // 12 + 1 = 24277, thus year 2023 and month 1 + 1 = 2; the day is cut to 28.
    const auto new_year = GDateYear(month / 12);
    const auto new_month = GDateMonth(int(month) % 12 + 1);
    g_date_set_dmy(date, std::min(g_date_get_day(date), g_date_get_days_in_month(new_month, new_year)), new_month,
                   new_year);
    return true;
}

int datetime_weeknum(const GDate *date, int method)
{
    g_return_val_if_fail(g_date_valid(date), -1);
    switch (method) {
    case WEEKNUM_METHOD_SUNDAY:
        return int(g_date_get_sunday_week_of_year(date));
    case WEEKNUM_METHOD_MONDAY:
        return int(g_date_get_monday_week_of_year(date));
    case WEEKNUM_METHOD_ISO:
        return datetime_isoweeknum(date);
    }
    return -1;
}

int datetime_isoweeknum(const GDate *date)
{
    g_return_val_if_fail(g_date_valid(date), -1);
    return int(g_date_get_iso8601_week_of_year(date));
}

static bool ends_february(const GDate *date)
{
    return g_date_get_month(date) == G_DATE_FEBRUARY && g_date_is_last_of_month(date);
}

int days_between_basis(const GDate *from, const GDate *to, int basis)
{
    // From here on `from` is not the later one, and the result is the same either way but for its
    // sign.
    if (g_date_compare(from, to) > 0)
        return -days_between_basis(to, from, basis);
    if (basis >= 1 && basis <= 3)
        return g_date_days_between(from, to);

    // The other bases take each month as 30 days and differ in how they treat its end. From 28
    // February to 31 March 2023, basis 0 gives 30 + 30 - 30 = 30, basis 4 gives 30 + 30 - 28 = 32
    // and basis 5 gives 60 + 1 - 28 = 33.
    int from_day = g_date_get_day(from), to_day = g_date_get_day(to);
    int months = 12 * (g_date_get_year(to) - g_date_get_year(from)) + g_date_get_month(to) - g_date_get_month(from);
    switch (basis) {
    case 4:
        to_day = std::min(to_day, 30);
        break;
    case 5:
        if (to_day == 31) {
            to_day = 1;
            months++;
        }
        break;
    default:
        if (ends_february(from))
            from_day = 30;
        if (basis == 6 && ends_february(to))
            to_day = 30;
        // Must come after the February rule, which may have raised `from_day` to 30. A 31st stays
        // when the start lies before the 30th.
        if (to_day == 31 && from_day > 29)
            to_day = 30;
    }
    return 30 * months + to_day - std::min(from_day, 30);
}

// The length that a basis gives to every year; none, as -1, for actual days and for unknown bases.
static int year_length(int basis)
{
    switch (basis) {
    case 0:
    case 2:
    case 4:
        return 360;
    case 3:
        return 365;
    }
    return -1;
}

int annual_year_basis(const Value *date, int basis, const QdlDateConventions *conv)
{
    // The date matters for basis 1 alone; elsewhere it isn't even read.
    if (basis != 1)
        return year_length(basis);
    GDate day;
    if (!datetime_value_to_g(&day, date, conv))
        return -1;
    return g_date_is_leap_year(g_date_get_year(&day)) ? 366 : 365;
}

double yearfrac(const GDate *from, const GDate *to, int basis)
{
    int days = days_between_basis(from, to, basis);
    // The order of the dates doesn't matter to the fraction, but the code below needs the earlier
    // one first.
    if (days < 0) {
        std::swap(from, to);
        days = -days;
    }
    if (basis != 1)
        return days / double(year_length(basis));

    const int from_year = g_date_get_year(from), to_year = g_date_get_year(to);
    GDate year_later = *from;
    g_date_add_years(&year_later, 1);
    // Beyond one year, the divisor is the mean length of all calendar years touched. 2019-07-01 to
    // 2021-01-01 is 550 days over 1096 / 3, about 1.505.
    if (g_date_compare(to, &year_later) > 0) {
        const int years = to_year - from_year + 1;
        return days / (double(day_number(to_year + 1, 1, 1) - day_number(from_year, 1, 1)) / years);
    }
    // Up to one year, it is 366 if the start lies in January or February of a leap year, or the
    // end on its 60th day, 29 February, or later.
    const bool has_leap_day =
        (g_date_is_leap_year(GDateYear(from_year)) && g_date_get_month(from) <= G_DATE_FEBRUARY) ||
        (g_date_is_leap_year(GDateYear(to_year)) && g_date_get_day_of_year(to) > 31 + 28);
    return days / (has_leap_day ? 366.0 : 365.0);
}

// The day that many months before `date`, or the last one of a shorter month; cleared before year 1.
static void months_before(GDate *res, const GDate *date, int months, bool on_last_day)
{
    // Months since year 0, so anything under 12 lies before year 1.
    const int month = 12 * g_date_get_year(date) + g_date_get_month(date) - 1 - months;
    const int year = month / 12;
    g_date_clear(res, 1);
    if (month < 12 || year > G_MAXUINT16)
        return;
    const int last = g_date_get_days_in_month(GDateMonth(month % 12 + 1), GDateYear(year));
    const int day = on_last_day ? last : std::min<int>(g_date_get_day(date), last);
    g_date_set_dmy(res, GDateDay(day), GDateMonth(month % 12 + 1), GDateYear(year));
}

// Sets `res` to the last coupon date up to the settlement or, with `next`, to the one following
// it. It stays cleared for a bad `freq`.
void coup_cd(GDate *res, const GDate *settlement, const GDate *maturity, int freq, bool eom, bool next)
{
    g_date_clear(res, 1);
    g_return_if_fail(freq >= 1 && freq <= 12);

    const bool on_last_day = eom && g_date_is_last_of_month(maturity);
    const int years = g_date_get_year(maturity) - g_date_get_year(settlement);
    // Skips whole years that can't hold the answer: freq * (years - 1) coupons back is still the
    // year after the settlement's. For maturity in January 2025, settlement in December 2023 and
    // two coupons a year, it starts at 2; the third, July 2023, ends the loop, and the next one is
    // January 2024.
    int coupons = years > 0 ? freq * (years - 1) : years; // from the date up to maturity
    do {
        coupons++;
        // Counted from maturity each time, not from the previous coupon, so that 31 August returns
        // to the 31st after a stop at 28 February.
        months_before(res, maturity, 12 / freq * coupons, on_last_day);
    } while (g_date_valid(res) && g_date_compare(settlement, res) < 0);
    if (next)
        months_before(res, maturity, 12 / freq * (coupons - 1), on_last_day);
}

// The length of the coupon period around the settlement: nominal for the bases listed, otherwise
// counted between the two coupon dates.
double coupdays(const GDate *settlement, const GDate *maturity, const QdlCouponConvention *conv)
{
    g_return_val_if_fail(conv->freq >= 1 && conv->freq <= 12, 0);
    switch (conv->basis) {
    case 0:
    case 2:
    case 4:
    case 5:
        return 360 / conv->freq;
    case 3:
        // A floating division keeps the half day: two coupons a year give 182.5.
        return 365.0 / conv->freq;
    }
    GDate previous, next;
    coup_cd(&previous, settlement, maturity, conv->freq, conv->eom, false);
    coup_cd(&next, settlement, maturity, conv->freq, conv->eom, true);
    return datetime_g_days_between(&previous, &next);
}

// Days from the last coupon to the settlement. With maturity 2025-11-15, two coupons a year,
// settlement 2025-01-25 and basis 1, that is 71 from 2024-11-15.
double coupdaybs(const GDate *settlement, const GDate *maturity, const QdlCouponConvention *conv)
{
    GDate previous;
    coup_cd(&previous, settlement, maturity, conv->freq, conv->eom, false);
    return days_between_basis(&previous, settlement, conv->basis);
}

// Days from the settlement to the next coupon: in the same example 110 up to 2025-05-15, which
// with the 71 makes the 181 of coupdays.
double coupdaysnc(const GDate *settlement, const GDate *maturity, const QdlCouponConvention *conv)
{
    GDate next;
    coup_cd(&next, settlement, maturity, conv->freq, conv->eom, true);
    return days_between_basis(settlement, &next, conv->basis);
}
