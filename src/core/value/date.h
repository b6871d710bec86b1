// Dates as numbers of days, and the ways in which finance counts days.
//
// A cell holds a date as a raw serial: whole days, with the time of day as the fraction. A serial is the whole days
// alone. In the 1900 system serial 1 is 1900-01-01 and serial 60 the 29th of February 1900, a day that never was; in the
// 1904 system serial 0 is 1904-01-01. Where conventions may be null, null means the 1900 system.
//
// Dates given to these functions are valid, unless said otherwise. Dates that they fill are cleared, and so not valid,
// when there is no such date: callers test with g_date_valid.
//
// Included by modules: plain C.

#pragma once

#include <glib.h>

#include <stdbool.h>
#include <time.h>

G_BEGIN_DECLS

typedef struct Value Value;

typedef struct QdlDateConventions {
    bool use_1904;
} QdlDateConventions;

int qdl_date_convention_base(const QdlDateConventions *conv); // 1900 or 1904

// Serials and dates.
int datetime_g_to_serial(const GDate *date, const QdlDateConventions *conv);
void datetime_serial_to_g(GDate *res, int serial, const QdlDateConventions *conv);
int datetime_serial_shift(const QdlDateConventions *from, const QdlDateConventions *to); // to be added for the same day
int datetime_serial_raw_to_serial(double raw);  // half a second before midnight is the next day
int datetime_serial_raw_to_seconds(double raw); // since midnight

// Serials and the computer's time, read as local time.
double datetime_timet_to_serial_raw(time_t t, const QdlDateConventions *conv);
int datetime_timet_to_serial(time_t t, const QdlDateConventions *conv);
int datetime_timet_to_seconds(time_t t);
time_t datetime_serial_to_timet(int serial, const QdlDateConventions *conv); // midnight; -1 when there is none

// Serials from values: numbers, and texts in which a person would see a number or a date. All others give 0.
double datetime_value_to_serial_raw(const Value *v, const QdlDateConventions *conv);
int datetime_value_to_serial(const Value *v, const QdlDateConventions *conv);
int datetime_value_to_seconds(const Value *v);
bool datetime_value_to_g(GDate *res, const Value *v, const QdlDateConventions *conv); // false for serial 0

// Whole days, months and years from the first date to the second; negative when the second is earlier.
int datetime_g_days_between(const GDate *date1, const GDate *date2);
int datetime_g_months_between(const GDate *date1, const GDate *date2);
int datetime_g_years_between(const GDate *date1, const GDate *date2);

// So many whole months later, or earlier. The 31st becomes the last day of a shorter month. False, and no change, beyond the
// years 1900 to 9999.
bool datetime_g_add_months(GDate *date, double months);

// With the first two methods, week 1 begins with the year's first Sunday or Monday, and the days before it are week 0.
#define WEEKNUM_METHOD_SUNDAY 1
#define WEEKNUM_METHOD_MONDAY 2
#define WEEKNUM_METHOD_ISO 150
int datetime_weeknum(const GDate *date, int method); // -1 for an unknown method
int datetime_isoweeknum(const GDate *date);

// Day-count bases. Those with months of 30 days differ in what they do with the last days of a month.
//
//     0  30/360, US: a start at the end of February counts as the 30th (so for any other number)
//     1  actual/actual        2  actual/360        3  actual/365
//     4  30/360, European: the 31st counts as the 30th
//     5  as 4, but an end on the 31st counts as the 1st of the next month
//     6  as 0, and an end at the end of February counts as the 30th, too
int days_between_basis(const GDate *from, const GDate *to, int basis); // negative when `to` is earlier
// The days of the year in which the date lies; -1 for a basis above 4, or when basis 1 gets no date. Only basis 1 reads
// the value.
int annual_year_basis(const Value *date, int basis, const QdlDateConventions *conv);
double yearfrac(const GDate *from, const GDate *to, int basis); // never negative for the bases up to 4

// Coupons are paid each 12/freq months back from maturity; freq is 1, 2 or 4, and settlement not after maturity.
typedef struct QdlCouponConvention {
    int freq;
    int basis;
    bool eom; // a bond that matures on the last day of a month pays on last days
} QdlCouponConvention;

// The last coupon date up to settlement, or with `next` the one after it.
void coup_cd(GDate *res, const GDate *settlement, const GDate *maturity, int freq, bool eom, bool next);
double coupdays(const GDate *settlement, const GDate *maturity, const QdlCouponConvention *conv); // of the whole period
double coupdaybs(const GDate *settlement, const GDate *maturity, const QdlCouponConvention *conv);  // up to settlement
double coupdaysnc(const GDate *settlement, const GDate *maturity, const QdlCouponConvention *conv); // from settlement

G_END_DECLS
