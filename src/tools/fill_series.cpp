/*
 * Fills a row or column with a linear, growth or date series. The sizing step computes all terms
 * and, for a column in a chosen range, the runs of rows that are not hidden; both are kept in the
 * specs, and the later steps rely on them. Clearing and writing then go run by run through
 * each_part, so hidden rows in between stay as they are.
 */
#include "tools/fill_series.h"

#include "core/numeric/noise.h"
#include "core/sheet/rows_seen.h"
#include "core/style/sheet_style.h"
#include "core/value/date.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_control.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>

// ---- Numbers

// How many terms lie between the start and the stop, so many steps apart. A term that misses the stop by rounding alone counts.
static int count_terms(double steps)
{
    // From 1 to 10 by 2 gives 4.5 steps, hence 5 terms, ending at 9. A step of 0 gives no finite
    // number and a stop on the wrong side a negative one; both leave just the start. Clamping
    // comes before the conversion, as a huge double wouldn't fit an int.
    return std::isfinite(steps) ? int(std::clamp(whole_steps(steps) + 1, 1.0, double(SHEET_MAX_ROWS))) : 1;
}

static std::vector<double> number_series(const FillSeriesSpecs &specs, int length)
{
    const bool grows = specs.type == SERIES_GROWTH;
    // Growth is measured in logarithms, which makes it even steps: from 1 to 100 in three terms,
    // half the distance is log(10), so the middle term is 10.
    const double stop = specs.stop.value_or(specs.start),
                 distance = grows ? std::log(stop / specs.start) : stop - specs.start;
    const double step = specs.step.value_or(0);
    // Step and stop together settle the number of terms, whatever the size of the area; this is
    // how a single cell can grow to a whole series.
    if (specs.step && specs.stop)
        length = count_terms(distance / (grows ? std::log(step) : step));
    // Each term is computed from the start, so that rounding doesn't add up.
    std::vector<double> terms = {specs.start};
    for (int i = 1; i < length; ++i) {
        // The loop runs only for a length of 2 or more, so this never divides by 0, and the last
        // term gets the full distance.
        const double part = distance * i / (length - 1); // without a step
        if (grows) {
            const double factor = specs.step ? std::pow(step, i) : std::exp(part), term = specs.start * factor;
            // The tolerance widens with the exponent. A negative factor has no logarithm; std::max
            // then returns its first argument, so 1.0 has to stay in front of the NAN.
            const double noise = rounding_noise * std::max(1.0, std::abs(std::log(factor)));
            terms.push_back(without_rounding(term, noise * std::abs(term)));
        } else {
            terms.push_back(sum_without_noise(specs.start, specs.step ? i * step : part));
        }
    }
    return terms;
}

// ---- Dates

enum { LAST_DATE = 2958465 }; // the end of the year 9999

// False beyond the calendar.
static bool move_date(GDate *date, SeriesDateUnit unit, double units)
{
    if (unit != SERIES_WEEKDAY)
        return datetime_g_add_months(date, units * (unit == SERIES_YEAR ? 12 : 1));
    // Expects a date from Monday to Friday. Friday plus 1 gives floor((5 - 1 + 1) / 5) = 1
    // weekend, so 3 days on to Monday; Monday minus 1 gives floor(-1 / 5) = -1, so 3 days back to
    // Friday.
    const double weekends = std::floor((g_date_get_weekday(date) - 1 + units) / 5);
    const double day = g_date_get_julian(date) + units + 2 * weekends;
    // Keeps the number valid for GDate and for the conversion; the exact end of the calendar is
    // checked by date_series.
    if (day < 1 || day > 2 * LAST_DATE)
        return false;
    g_date_set_julian(date, guint32(day));
    return true;
}

// Goes the way the series runs: a Saturday becomes Monday when counting up and Friday when
// counting down. The first term can thus differ from the start that was given.
static void leave_weekend(GDate *date, bool forward)
{
    while (g_date_get_weekday(date) > G_DATE_FRIDAY)
        forward ? g_date_add_days(date, 1) : g_date_subtract_days(date, 1);
}

// All dates are counted from the start: after the 31st of January and the last of February comes the 31st of March.
static std::vector<double> date_series(const FillSeriesSpecs &specs, int length, const QdlDateConventions *conv)
{
    const double step = std::floor(specs.step.value_or(1) + 0.5);
    // Written as a negation so that NAN ends up here as well.
    if (!(specs.start >= 0 && specs.start < double(LAST_DATE) + 1)) // no day of the calendar
        return {specs.start};
    const int serial = datetime_serial_raw_to_serial(specs.start);
    // A step of 0 would repeat the same date until the limit is reached.
    if (step == 0 || serial > LAST_DATE)
        return {double(serial)};
    GDate start;
    datetime_serial_to_g(&start, serial, conv);
    if (specs.date_unit == SERIES_WEEKDAY)
        leave_weekend(&start, step > 0);
    std::vector<double> terms = {double(datetime_g_to_serial(&start, conv))};
    // With a stop, the length of the area doesn't matter and only the sheet's limit holds; the
    // start itself is kept even if it lies beyond the stop.
    while (int(terms.size()) < (specs.stop ? SHEET_MAX_ROWS : length)) {
        GDate date = start;
        if (!move_date(&date, specs.date_unit, step * double(terms.size())))
            break;
        const int term = datetime_g_to_serial(&date, conv);
        if (term < 0 || term > LAST_DATE || (specs.stop && (step > 0 ? term > *specs.stop : term < *specs.stop)))
            break;
        terms.push_back(term);
    }
    return terms;
}

// ---- The engine

static void size_output(AnalysisOutput *dao, FillSeriesSpecs &specs)
{
    const bool passes_over = dao->kind == DAO_RANGE && !specs.is_cols;
    dao->passes_over_hidden = passes_over;
    const int first = dao->start_row;
    // Terms are counted in rows that can be seen, so a chosen range of 10 rows with 3 hidden has a
    // length of 7.
    const int length = specs.is_cols ? dao->cols
                       : passes_over ? rows_count(sheet_rows_seen(dao->sheet, first, first + dao->rows - 1))
                                     : dao->rows;
    const bool is_calendar = specs.type == SERIES_DATE && specs.date_unit != SERIES_DAY;
    specs.terms = is_calendar ? date_series(specs, length, workbook_date_conv(wb_control_workbook(dao->wbc)))
                              : number_series(specs, length);
    const int count = int(specs.terms.size());
    if (passes_over)
        specs.rows = sheet_rows_seen_from(dao->sheet, first, count);
    // The height includes the hidden rows in between: 4 terms from row 5 on, with rows 7 and 8
    // hidden, end in row 10 and need 10 - 5 + 1 = 6 rows.
    dao_adjust(dao, specs.is_cols ? count : 1,
               specs.is_cols        ? 1
               : specs.rows.empty() ? count
                                    : specs.rows.back().last - first + 1);
}

// `act(part, term)` for each part of the output that has no hidden rows, and the first of its terms.
template <class Act>
static Outcome each_part(const AnalysisOutput *dao, const FillSeriesSpecs &specs, Act &&act)
{
    if (specs.rows.empty())
        return act(*dao, 0);
    int term = 0;
    for (const auto &[first, last] : specs.rows) {
        AnalysisOutput part = *dao;
        part.start_row = first;
        // The area may have been cut to less than the runs cover, so the last run is cut to its
        // end, and runs that begin below it are passed over.
        part.rows = std::min(last, dao->start_row + dao->rows - 1) - first + 1;
        if (part.rows > 0 && refused(act(part, term)))
            return Outcome::REFUSED;
        term += last - first + 1;
    }
    return Outcome::DONE;
}

// How the terms are shown, or null: like the first cell, if that was prepared for such numbers.
static StyleFormat *format_of(const AnalysisOutput &dao, const FillSeriesSpecs &specs)
{
    StyleFormat *format = specs.format.get();
    if (specs.type == SERIES_DATE && !(format && style_format_is_date(format)))
        format = style_format_default_date();
    StyleFormat *prepared = mstyle_get_format(sheet_style_get(dao.sheet, dao.start_col, dao.start_row));
    const bool is_prepared = !style_format_is_general(prepared) && prepared->family != FMT_TEXT;
    // A date, a time of day and a plain number are told apart, so a cell prepared for times
    // doesn't lend its look to dates.
    const auto kind = [](const StyleFormat *look) {
        return std::pair(style_format_is_date(look), style_format_is_date_or_time(look));
    };
    return format && is_prepared && kind(prepared) == kind(format) ? prepared : format;
}

static Outcome write_terms(AnalysisOutput *part, const FillSeriesSpecs &specs, int first)
{
    StyleFormat *format = format_of(*part, specs);
    const int count = std::min(int(specs.terms.size()) - first, specs.is_cols ? part->cols : part->rows);
    for (int i = 0; i < count; ++i)
        dao_set_cell_float(part, specs.is_cols ? i : 0, specs.is_cols ? 0 : i, specs.terms[first + i]);
    // The numbers have to stand there first, as dao_set_format is meant for those. The whole part
    // gets the format, even cells behind the last term.
    if (format)
        dao_set_format(part, 0, 0, part->cols - 1, part->rows - 1, format);
    return Outcome::DONE;
}

Outcome fill_series_engine(AnalysisOutput *dao, void *data, AnalysisEngineStep step, std::string *descriptor)
{
    auto &specs = *static_cast<FillSeriesSpecs *>(data);
    const char *name = _("Fill Series");
    // Has to come before dao_common_step, which would answer this step for the area as a whole,
    // hidden rows included.
    if (step == ENGINE_STEP_FORMAT_OUTPUT)
        return each_part(dao, specs, [&](AnalysisOutput part, int) { return dao_format_output(&part); });
    if (const auto result = dao_common_step(dao, step, descriptor, N_("Fill Series (%s)"), name))
        return *result;
    if (step == ENGINE_STEP_SIZE_OUTPUT) {
        size_output(dao, specs);
        return Outcome::DONE;
    }
    return each_part(dao, specs, [&](AnalysisOutput part, int first) { return write_terms(&part, specs, first); });
}
