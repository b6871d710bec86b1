// What densities, cumulative probabilities and quantiles have in common. Only this folder includes it.

#pragma once

#include "core/numeric/special.h"

#include <cmath>

template <class... Number>
bool any_nan(Number... numbers)
{
    return (std::isnan(numbers) || ...);
}

// The density where nothing can happen.
inline double zero_density(bool log)
{
    return log ? qdl_ninf : 0;
}

// The probability of a tail at the bottom of what can happen, and at its top.
inline double bottom_probability(bool lower, bool log)
{
    return lower ? (log ? qdl_ninf : 0) : (log ? 0 : 1);
}

inline double top_probability(bool lower, bool log)
{
    return bottom_probability(!lower, log);
}

// From one tail, or its logarithm, to the wanted form of the same tail or of the other. Give the smaller tail.
inline double from_tail(double tail, bool same, bool log)
{
    if (same)
        return log ? std::log(tail) : tail;
    return log ? std::log1p(-tail) : 1 - tail;
}

inline double from_log_tail(double log_tail, bool same, bool log)
{
    if (same)
        return log ? log_tail : std::exp(log_tail);
    return log ? swap_log_tail(log_tail) : -std::expm1(log_tail);
}

// Discrete distributions forgive a whole number an error of 1e-7.
inline double whole_below(double x)
{
    return std::floor(x + 1e-7);
}

inline bool is_whole(double x)
{
    return std::fabs(x - whole_below(x)) <= 1e-7;
}

// How far so many successes lie above the mean of as many trials, to the last digit. The smaller of p and q is exact.
double binomial_excess(double successes, double failures, double p, double q);

// The probability of so many successes and failures, whose probabilities are p and q = 1 - p; the counts need not be
// whole.
double binomial_density_raw(double successes, double failures, double p, double q, bool log);

// exp(-lambda) lambda^x / Gamma(x + 1)
double poisson_density_raw(double x, double lambda, bool log);
