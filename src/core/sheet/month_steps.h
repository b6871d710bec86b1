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
// Days without their year are each in the nearest one: in December "31 Mar" lies a year ahead of the "30 Jun" that follows it. Brings
// the previous one into the year in which the next one follows it.
void day_join_year(GDate *previous, const GDate &next);
// So many steps later; false, and no change, where there is no such day.
bool month_steps_add(GDate *day, const MonthSteps &steps, int count);
