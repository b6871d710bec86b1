/*
 * Checks how day serials, GDate, time_t and cell values convert into one another, and the day
 * counts, year fractions and coupon dates that build on them. Each test walks a table of literal
 * cases: date() makes the input and shown() turns results into text, so that an invalid date
 * compares like any other. Null conventions mean the 1900 base.
 */
#include "core/value/date.h"
#include "core/value/value.h"
#include "support/digits.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <climits>

static const QdlDateConventions from_1904 = {true};

static GDate date(int year, int month, int day)
{
    GDate result;
    g_date_clear(&result, 1);
    g_date_set_dmy(&result, GDateDay(day), GDateMonth(month), GDateYear(year));
    return result;
}

static std::string shown(const GDate &date)
{
    // This text stays for an invalid date, which g_date_strftime must not be given.
    char text[20] = "none";
    if (g_date_valid(&date))
        g_date_strftime(text, sizeof text, "%Y-%m-%d", &date);
    return text;
}

TEST(Dates, AreSerials)
{
    // From 1900, serial 59 is February 28 and 61 is March 1, so 60 has no date of its own and is
    // tried apart below. From 1904 there is no such gap: 31 days of January and 29 of February
    // make 60 March 1. -693594 is the first day a GDate can hold.
    struct {
        int serial;
        const QdlDateConventions *conv;
        GDate date;
    } const cases[] = {
        {0, nullptr, date(1899, 12, 31)},  {1, nullptr, date(1900, 1, 1)},     {59, nullptr, date(1900, 2, 28)},
        {61, nullptr, date(1900, 3, 1)},   {38353, nullptr, date(2005, 1, 1)}, {-693594, nullptr, date(1, 1, 1)},
        {0, &from_1904, date(1904, 1, 1)}, {60, &from_1904, date(1904, 3, 1)}, {-1, &from_1904, date(1903, 12, 31)},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(shown(c.date));
        EXPECT_EQ(datetime_g_to_serial(&c.date, c.conv), c.serial);
        GDate back;
        datetime_serial_to_g(&back, c.serial, c.conv);
        EXPECT_EQ(shown(back), shown(c.date));
    }
    GDate back;
    datetime_serial_to_g(&back, 60, nullptr); // the day that never was
    EXPECT_EQ(shown(back), "1900-02-28");
    for (int outside : {-693595, INT_MIN, INT_MAX}) {
        datetime_serial_to_g(&back, outside, nullptr);
        EXPECT_EQ(shown(back), "none");
    }
    EXPECT_EQ(qdl_date_convention_base(&from_1904), 1904);
    EXPECT_EQ(qdl_date_convention_base(nullptr), 1900);
}

TEST(Dates, HaveATimeOfDay)
{
    // Day and seconds have to round together: 0.99999999 is 86399.999 seconds, which is midnight
    // of serial 1, not second 86400 of serial 0. Negative serials go down to the day before, so
    // -0.25 is day -1 with 0.75 * 86400 = 64800 seconds gone.
    struct {
        double raw;
        int serial, seconds;
    } const cases[] = {
        {38000.75, 38000, 64800}, {0.99999999, 1, 0},  {38000 + 45296 / 86400.0, 38000, 45296},
        {-0.25, -1, 64800},       {1e300, INT_MAX, 0}, {NAN, INT_MIN, 0},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.raw);
        EXPECT_EQ(datetime_serial_raw_to_serial(c.raw), c.serial);
        EXPECT_EQ(datetime_serial_raw_to_seconds(c.raw), c.seconds);
    }

    const time_t midnight = datetime_serial_to_timet(38353, nullptr);
    EXPECT_EQ(datetime_timet_to_serial_raw(midnight + 6 * 3600, nullptr), 38353.25);
    // The day's last second still belongs to it. 1904-01-01 is serial 1462 when counted from 1900.
    EXPECT_EQ(datetime_timet_to_serial(midnight + 86399, &from_1904), 38353 - 1462);
    EXPECT_EQ(datetime_timet_to_seconds(midnight + 45296), 45296);
    EXPECT_EQ(datetime_serial_to_timet(INT_MAX, nullptr), -1);
}

TEST(Dates, AreReadFromValues)
{
    core_start();
    // As a value, 0 gives no date, though datetime_serial_to_g turns serial 0 into 1899-12-31.
    // Unreadable text, errors and null also read as 0.
    struct {
        Value *value;
        double raw;
        std::string date;
        int year_length;
    } const cases[] = {
        {value_new_float(38000.75), 38000.75, "2004-01-14", 366},
        {value_new_int(38353), 38353, "2005-01-01", 365},
        {value_new_bool(true), 1, "1900-01-01", 365},
        {value_new_string("38353.5"), 38353.5, "2005-01-01", 365},
        {value_new_string("no date"), 0, "none", -1},
        {value_new_error_NA(nullptr), 0, "none", -1},
        {value_new_int(0), 0, "none", -1},
        {value_new_int(-1000000), -1000000, "none", -1},
        {nullptr, 0, "none", -1},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.date + " from " + std::to_string(c.raw));
        const OwnedValue value(c.value);
        EXPECT_EQ(datetime_value_to_serial_raw(c.value, nullptr), c.raw);
        EXPECT_EQ(datetime_value_to_serial(c.value, nullptr), std::floor(c.raw));
        EXPECT_EQ(datetime_value_to_seconds(c.value), (c.raw - std::floor(c.raw)) * 86400);
        GDate read;
        g_date_clear(&read, 1);
        EXPECT_EQ(datetime_value_to_g(&read, c.value, nullptr), c.date != "none");
        EXPECT_EQ(shown(read), c.date);
        EXPECT_EQ(annual_year_basis(c.value, 1, nullptr), c.year_length);
        // Basis 3 has a fixed year, so it answers even for values without a date, unlike basis 1.
        EXPECT_EQ(annual_year_basis(c.value, 3, nullptr), 365);
        EXPECT_EQ(annual_year_basis(c.value, 5, nullptr), -1);
    }
}

TEST(Dates, AreCountedApart)
{
    // A month counts once its day is reached: 2004-02-29 to 2006-02-28 is 24 - 1 = 23 months,
    // hence 1 year. Backwards, -13 months is cut to -1 year, not -2.
    struct {
        GDate from, to;
        int days, months, years;
    } const cases[] = {
        {date(2005, 1, 31), date(2005, 2, 28), 28, 0, 0},
        {date(2005, 1, 15), date(2005, 3, 15), 59, 2, 0},
        {date(2004, 2, 29), date(2006, 2, 28), 730, 23, 1},
        {date(2005, 3, 15), date(2004, 2, 15), -394, -13, -1},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(shown(c.from) + " to " + shown(c.to));
        EXPECT_EQ(datetime_g_days_between(&c.from, &c.to), c.days);
        EXPECT_EQ(datetime_g_months_between(&c.from, &c.to), c.months);
        EXPECT_EQ(datetime_g_years_between(&c.from, &c.to), c.years);
    }
}

TEST(Dates, LieInWeeks)
{
    // 2005-01-01 is a Saturday. Days before the year's first Sunday or Monday lie in week 0, but
    // ISO puts them in week 53 of 2004, and Monday 2003-12-29 in week 1 of 2004.
    struct {
        GDate date;
        int sunday, monday, iso;
    } const cases[] = {
        {date(2005, 1, 1), 0, 0, 53},    {date(2005, 1, 2), 1, 0, 53},     {date(2005, 1, 3), 1, 1, 1},
        {date(2003, 12, 29), 52, 52, 1}, {date(2004, 12, 31), 52, 52, 53},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(shown(c.date));
        EXPECT_EQ(datetime_weeknum(&c.date, WEEKNUM_METHOD_SUNDAY), c.sunday);
        EXPECT_EQ(datetime_weeknum(&c.date, WEEKNUM_METHOD_MONDAY), c.monday);
        EXPECT_EQ(datetime_weeknum(&c.date, WEEKNUM_METHOD_ISO), c.iso);
        EXPECT_EQ(datetime_weeknum(&c.date, 3), -1);
    }
}

TEST(DayCounts, FollowTheirBasis)
{
    struct {
        GDate from, to;
        // Bases 1, 2 and 3 count real days, the others months of 30 days with different month
        // ends. From 2004-02-29 to 2004-03-31, basis 0 moves both days to the 30th and gets 30,
        // basis 4 moves only the 31st and gets 31, and basis 5 makes it April 1 and gets 60 - 28 =
        // 32.
        int days[7]; // for the bases 0 to 6
    } const cases[] = {
        {date(2004, 2, 29), date(2004, 3, 31), {30, 31, 31, 31, 31, 32, 30}},
        {date(2004, 1, 31), date(2004, 2, 29), {29, 29, 29, 29, 29, 29, 30}},
        {date(2003, 2, 28), date(2004, 2, 29), {359, 366, 366, 366, 361, 361, 360}},
        {date(2005, 1, 30), date(2005, 3, 31), {60, 60, 60, 60, 60, 61, 60}},
        {date(2005, 1, 29), date(2005, 3, 31), {62, 61, 61, 61, 61, 62, 62}},
    };
    for (const auto &c : cases)
        for (int basis = 0; basis < 7; basis++) {
            SCOPED_TRACE(shown(c.from) + " to " + shown(c.to) + ", basis " + std::to_string(basis));
            EXPECT_EQ(days_between_basis(&c.from, &c.to, basis), c.days[basis]);
            // Month-end rules treat the two dates differently, so they must go by which is
            // earlier, not by argument order.
            EXPECT_EQ(days_between_basis(&c.to, &c.from, basis), -c.days[basis]);
        }
}

TEST(DayCounts, GiveFractionsOfAYear)
{
    // Basis 1 divides several years by their mean length, (366 + 365 + 365) / 3 for 2000 to 2002.
    // In the shorter spans here, a February 29 makes it 366, even as the last day: 242 / 365
    // becomes 243 / 366. Swapped dates still give a positive fraction.
    struct {
        GDate from, to;
        int basis;
        double years;
    } const cases[] = {
        {date(2000, 1, 1), date(2001, 1, 1), 1, 1},
        {date(2000, 1, 1), date(2002, 1, 1), 1, 731 / (365 + 1 / 3.0)},
        {date(2003, 7, 1), date(2004, 2, 28), 1, 242 / 365.0},
        {date(2003, 7, 1), date(2004, 2, 29), 1, 243 / 366.0},
        {date(2000, 3, 1), date(2000, 1, 1), 1, 60 / 366.0},
        {date(2000, 1, 1), date(2000, 7, 1), 0, 0.5},
        {date(2000, 1, 1), date(2000, 7, 1), 2, 182 / 360.0},
        {date(2000, 1, 1), date(2000, 7, 1), 3, 182 / 365.0},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(shown(c.from) + " to " + shown(c.to) + ", basis " + std::to_string(c.basis));
        EXPECT_DIGITS(yearfrac(&c.from, &c.to, c.basis), c.years);
    }
}

TEST(Coupons, ArePaidBackFromMaturity)
{
    // Coupons lie 12 / freq months apart, with the day cut to fit the month: August 31 leads back
    // to May 31 and February 28. With eom, a maturity at a month's end keeps them at month ends,
    // so 2007-02-28 gives 2004-02-29, but 2007-02-27 is unaffected. In the last row the previous
    // coupon would fall in year 0, which GDate lacks.
    struct {
        GDate settlement, maturity;
        int freq;
        bool eom;
        const char *previous, *next;
    } const cases[] = {
        {date(2005, 3, 10), date(2008, 11, 15), 2, false, "2004-11-15", "2005-05-15"},
        {date(2005, 5, 15), date(2008, 11, 15), 2, false, "2005-05-15", "2005-11-15"},
        {date(2005, 12, 20), date(2006, 1, 15), 4, false, "2005-10-15", "2006-01-15"},
        {date(2005, 3, 10), date(2005, 8, 31), 4, false, "2005-02-28", "2005-05-31"},
        {date(2004, 3, 10), date(2007, 2, 28), 4, false, "2004-02-28", "2004-05-28"},
        {date(2004, 3, 10), date(2007, 2, 28), 4, true, "2004-02-29", "2004-05-31"},
        {date(2004, 3, 10), date(2007, 2, 27), 4, true, "2004-02-27", "2004-05-27"},
        {date(1, 1, 5), date(1, 2, 1), 1, false, "none", "1-02-01"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(shown(c.settlement) + " of " + shown(c.maturity));
        GDate coupon;
        coup_cd(&coupon, &c.settlement, &c.maturity, c.freq, c.eom, false);
        EXPECT_EQ(shown(coupon), c.previous);
        coup_cd(&coupon, &c.settlement, &c.maturity, c.freq, c.eom, true);
        EXPECT_EQ(shown(coupon), c.next);
    }

    const GDate settlement = date(2005, 3, 10), maturity = date(2008, 11, 15);
    // The three figures need not add up: half-yearly with basis 3, the period is 365 / 2 = 182.5,
    // yet 115 + 66 = 181 days lie between the coupons.
    struct {
        int freq, basis;
        double period, before, after;
    } const counts[] = {
        {4, 0, 90, 25, 65}, {2, 3, 182.5, 115, 66}, {2, 1, 181, 115, 66}, {2, 6, 181, 115, 65}, {1, 2, 360, 115, 250},
    };
    for (const auto &c : counts) {
        SCOPED_TRACE("frequency " + std::to_string(c.freq) + ", basis " + std::to_string(c.basis));
        const QdlCouponConvention conv = {c.freq, c.basis, false};
        EXPECT_EQ(coupdays(&settlement, &maturity, &conv), c.period);
        EXPECT_EQ(coupdaybs(&settlement, &maturity, &conv), c.before);
        EXPECT_EQ(coupdaysnc(&settlement, &maturity, &conv), c.after);
    }
}
