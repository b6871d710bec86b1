/*
 * Turns a rough step in days into one that people count in: round_time for parts of a day,
 * round_months for longer ones, with month_starts listing the dates. shortest_time gives the least
 * step a format can show, in seconds.
 */
#include "charts/time_steps.h"

#include "core/format/format_reader.h"

#include <algorithm>
#include <cmath>

double shortest_time(const OvFormat *fmt)
{
    if (!fmt || !style_format_is_date_or_time(fmt))
        return 0;
    double shortest = 24 * 60 * 60;
    FormatReader reader(fmt->sections.front().format.c_str());
    for (FormatPiece piece = reader.next(); piece.kind != FormatPieceKind::END; piece = reader.next())
        if (piece.kind == FormatPieceKind::HOUR)
            shortest = std::min(shortest, 60. * 60);
        else if (piece.kind == FormatPieceKind::MINUTE)
            shortest = std::min(shortest, 60.);
        else if (piece.kind == FormatPieceKind::SECOND)
            shortest = std::pow(10, -piece.decimals);
    return shortest;
}

double round_time(double step, double shortest)
{
    static constexpr int steps[] = {1,   2,   5,    10,   15,   30,    60,    120,   300,
                                    600, 900, 1800, 3600, 7200, 10800, 21600, 43200, 86400};
    constexpr double day = 24 * 60 * 60;
    // A step of 0.01 days is 864 s; 80% of it is 691.2 s, so 900 s is chosen. The table ends at a
    // day, so `step` may be at most 1.25.
    const double least = std::max(shortest, 0.8 * step * day) * (1 - 1e-9); // tenths have no exact numbers
    double unit = 1;
    while (unit > least)
        unit /= 10;
    return *std::ranges::find_if(steps, [&](int time) { return time * unit >= least; }) * unit / day;
}

int round_months(double step)
{
    // Zero means that months don't suit. A step of 100 days needs at least 70, so it becomes 3
    // months (91.2).
    if (step >= 20)
        for (const int months : {1, 2, 3, 6, 12, 24, 60, 120, 240, 600, 1200})
            if (months * 30.4 >= 0.7 * step)
                return months;
    return 0;
}

std::vector<int> month_starts(double min, double max, int months, const QdlDateConventions *conv)
{
    constexpr int last_day = 2900000; // before the year 10000
    if (!(min >= 1 && max <= last_day))
        return {};
    GDate date;
    datetime_serial_to_g(&date, int(min) == 60 ? 59 : int(min), conv); // the 60th day never was
    int month = g_date_get_year(&date) * 12 + g_date_get_month(&date) - 1;
    // Back to a multiple of `months`, which must not be 0: with 3, May starts from April. The
    // first date may thus precede `min`, and the last reaches `max`.
    month -= month % months;
    std::vector<int> starts;
    do {
        g_date_set_dmy(&date, 1, GDateMonth(month % 12 + 1), GDateYear(month / 12));
        starts.push_back(datetime_g_to_serial(&date, conv));
        month += months;
    } while (starts.back() < max);
    return starts;
}
