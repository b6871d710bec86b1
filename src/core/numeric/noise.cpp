#include "core/numeric/noise.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>

double without_noise(double x, double noise, int most_digits)
{
    if (!std::isfinite(x))
        return x;
    if (std::abs(x) <= noise)
        return 0;
    for (int digits = 1; digits <= most_digits; ++digits) {
        char text[32];
        const char *end = std::to_chars(text, std::end(text), x, std::chars_format::scientific, digits - 1).ptr;
        double shorter = x;
        std::from_chars(text, end, shorter);
        if (std::abs(shorter - x) <= noise)
            return shorter;
    }
    return x;
}

double sum_without_noise(double start, double change)
{
    if (change == 0) // a copy stays one
        return start;
    return without_noise(start + change, rounding_noise * std::max(std::abs(start), std::abs(change)));
}
