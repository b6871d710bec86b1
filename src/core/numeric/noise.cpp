#include "core/numeric/noise.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <numbers>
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

// As std::round does, for numbers far below 2^63, and faster.
static double nearest_whole(double x)
{
    return double(int64_t(x + std::copysign(0.5, x)));
}

double without_rounding(double x, double noise)
{
    constexpr double MOST = 0x1p53; // from there on all are whole numbers
    if (!(std::abs(x) < MOST) || x == double(int64_t(x)))
        return x;
    if (std::abs(x) <= noise)
        return 0;
    constexpr double FAR = 1000; // times the noise lie between the candidates: hardly one is met by chance
    static constexpr double POWERS[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11,
                                        1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22}; // exactly
    const double gap = FAR * noise;
    const int exponent = int(std::bit_cast<uint64_t>(gap) >> 52) - 1023; // 2^exponent <= gap
    const int decimals = int(-(exponent + 1) * std::numbers::ln2 / std::numbers::ln10);
    if (exponent < 0 && decimals < std::ssize(POWERS)) {
        const double decimal = nearest_whole(x * POWERS[decimals]) / POWERS[decimals];
        if (std::abs(decimal - x) <= noise)
            return decimal;
    }
    constexpr double SECONDS = 86400, MILLISECONDS = 1000 * SECONDS;        // of a day
    const double parts = gap * MILLISECONDS <= 10 ? MILLISECONDS : SECONDS; // also of the days of this century
    if (gap * SECONDS > 1)
        return x;
    // As they are read when somebody types them: a moment is a day and a time, 36 hours are their seconds.
    const double days = std::abs(x) < 1000 ? 0 : double(int64_t(x));
    const double time = days + nearest_whole((x - days) * parts) / parts;
    return std::abs(time - x) <= noise ? time : x;
}

double sum_without_noise(double start, double change)
{
    if (change == 0) // a copy stays one
        return start;
    return without_rounding(start + change, rounding_noise * std::max(std::abs(start), std::abs(change)));
}

double product_without_noise(double product)
{
    return total_without_noise(product, 2 * std::abs(product));
}

double total_without_noise(double total, double size)
{
    return without_rounding(total, std::numeric_limits<double>::epsilon() * size);
}
