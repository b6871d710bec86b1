// Days that follow each other by months: the same day of several months, or the last of each.

#pragma once

#include <glib.h>

#include <optional>
#include <vector>

struct MonthSteps {
    int months = 0; // from one to the next
    bool at_ends = false;
};

// None where the last two of these days follow each other by days.
std::optional<MonthSteps> month_steps(const std::vector<GDate> &days);
// So many steps later; false, and no change, where there is no such day.
bool month_steps_add(GDate *day, const MonthSteps &steps, int count);
