/*
 * Converts lengths between paper units by way of points and finds units by name; the table must
 * keep the order of PrintUnitKind, which indexes it.
 */
#include "office/print_unit.h"

#include <glib.h>

static const struct {
    const char *abbreviation, *abbreviations, *name, *names;
    double points;
} units[] = {
    {"Pt", "Pts", "Point", "Points", 1},
    {"mm", "mms", "Millimeter", "Millimeters", 72 / 25.4},
    {"cm", "cms", "Centimeter", "Centimeters", 72 / 2.54},
    {"In", "Ins", "Inch", "Inches", 72},
};

std::optional<PrintUnitKind> unit_name_to_unit(const char *name)
{
    g_return_val_if_fail(name != nullptr, std::nullopt);
    for (const PrintUnitKind unit : {PRINT_UNIT_POINT, PRINT_UNIT_MM, PRINT_UNIT_CM, PRINT_UNIT_INCH}) {
        const auto &[abbreviation, abbreviations, full, plural, points] = units[unit];
        // Singular, plural and short forms count in any letter case: "INCHES" gives the inch.
        for (const char *known : {abbreviation, abbreviations, full, plural})
            if (!g_ascii_strcasecmp(name, known))
                return unit;
    }
    return std::nullopt;
}

const char *unit_name(PrintUnitKind unit)
{
    return units[unit].abbreviation;
}

double unit_convert(double value, PrintUnitKind from, PrintUnitKind to)
{
    // One inch in centimeters: 1 * 72 / (72 / 2.54) = 2.54.
    return value * units[from].points / units[to].points;
}
