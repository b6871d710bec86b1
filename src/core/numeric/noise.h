// The last digits of computed numbers are noise: 5.99999999999999 means 6, and 18.000000000000004 means 18.

#pragma once

#include <cmath>
#include <limits>

// How far a sum or a product of a few numbers may be off, for each unit of the largest of them.
constexpr double rounding_noise = 4 * std::numeric_limits<double>::epsilon();

// As one would work it out by hand: 0.1 + 0.2 is 0.3, and an hour after 9:00 it is 10:00.
double sum_without_noise(double start, double change);

// The same of many numbers, whose magnitudes add up to `size`.
double total_without_noise(double total, double size);

// The same of two numbers that were multiplied or divided.
double product_without_noise(double product);

// What x is meant to be, when no more than `noise` parts it from a short decimal number or a time of whole seconds, or
// milliseconds where it is known so well. Other numbers, such as a seventh, have no better form than their own.
double without_rounding(double x, double noise);

// The shortest decimal number that lies within `noise` of x; x itself when that would take more digits.
double without_noise(double x, double noise, int most_digits = 15);

// How many whole steps fit into a distance that was divided by one: four of 0.5% from 10% to 12%.
inline double whole_steps(double quotient)
{
    return std::floor(quotient + 1e-9);
}
