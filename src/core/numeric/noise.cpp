#include "core/numeric/noise.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <optional>

// None when it would take more digits.
static std::optional<double> shortest_decimal(double x, double noise, int most_digits)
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
    return std::nullopt;
}

double without_noise(double x, double noise, int most_digits)
{
    return shortest_decimal(x, noise, most_digits).value_or(x);
}

double without_rounding(double x, double noise)
{
    constexpr double FAR = 1000; // times the noise lie between the candidates: hardly one is met by chance
    const double gap = FAR * noise;
    const double digits = std::floor(std::log10(std::abs(x))) - std::ceil(std::log10(gap)) + 1;
    if (const auto decimal = shortest_decimal(x, noise, int(std::clamp(digits, 0., 15.))))
        return *decimal;
    constexpr int SECONDS = 86400; // of a day
    // As they are read when somebody types them: a moment is a day and a time, 36 hours are their seconds.
    const double days = std::abs(x) < 1000 ? 0 : std::trunc(x);
    const double time = days + std::round((x - days) * SECONDS) / SECONDS;
    return gap * SECONDS <= 1 && std::abs(time - x) <= noise ? time : x;
}

double sum_without_noise(double start, double change)
{
    if (change == 0) // a copy stays one
        return start;
    return without_rounding(start + change, rounding_noise * std::max(std::abs(start), std::abs(change)));
}
