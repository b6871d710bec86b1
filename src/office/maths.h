// The special numbers, and rounding that forgives a decimal fraction its last bit.

#pragma once

#include <limits>

inline constexpr double ov_pinf = std::numeric_limits<double>::infinity();
inline constexpr double ov_ninf = -ov_pinf;
inline constexpr double ov_nan = std::numeric_limits<double>::quiet_NaN();

// Ends the program when this machine doesn't treat them as such.
void ov_math_init();

// Moves a number by one unit in the 53rd bit of its mantissa, away from zero or towards it. Zero, the infinities and
// NaN stay.
double ov_add_epsilon(double x);
double ov_sub_epsilon(double x);

// 2.9999999999999996 counts as 3.
double ov_fake_floor(double x);
double ov_fake_ceil(double x);
double ov_fake_trunc(double x);
