// Lengths on paper, with the unit in which a person reads them.

#pragma once

#include <optional>

// In the native file these go by their names: "Pt", "mm", "cm", "In".
enum PrintUnitKind { PRINT_UNIT_POINT, PRINT_UNIT_MM, PRINT_UNIT_CM, PRINT_UNIT_INCH };

struct PrintUnit {
    double points;
    PrintUnitKind desired_display = PRINT_UNIT_POINT; // in which dialogs show it
    bool operator==(const PrintUnit &) const = default;
};

std::optional<PrintUnitKind> unit_name_to_unit(const char *name);
const char *unit_name(PrintUnitKind unit);
double unit_convert(double value, PrintUnitKind from, PrintUnitKind to);
