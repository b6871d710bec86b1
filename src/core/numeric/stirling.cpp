#include "core/numeric/stirling.h"

#include "core/numeric/special.h"

#include <cmath>
#include <iterator>

// The coefficients of 1/z, -1/z^3, 1/z^5, ... The last two differ from the series' own, which makes up for the terms
// that follow: from 7 on the sum is right to the last digit.
static const double series[] = {
    1 / 12.0,
    1 / 360.0,
    1 / 1260.0,
    1 / 1680.0,
    1 / 1188.0,
    691 / 360360.0,
    1 / 156.0,
    0.35068606896459315 / 12,
    1.6769998201671115 / 12,
};
static const double series_start = 7;

// The errors at 0, 1/2, 1, ... 15.
static const double half_integers[] = {
    0,
    0.15342640972002736,
    0.08106146679532726,
    0.05481412105191765,
    0.0413406959554093,
    0.03316287351993629,
    0.02767792568499834,
    0.023746163656297496,
    0.020790672103765093,
    0.018488450532673187,
    0.016644691189821193,
    0.015134973221917378,
    0.013876128823070748,
    0.012810465242920227,
    0.01189670994589177,
    0.011104559758206917,
    0.010411265261972096,
    0.009799416126158804,
    0.009255462182712733,
    0.008768700134139386,
    0.00833056343336287,
    0.00793411456431402,
    0.007573675487951841,
    0.007244554301320383,
    0.00694284010720953,
    0.006665247032707682,
    0.006408994188004207,
    0.006171712263039458,
    0.0059513701127588475,
    0.0057462165130101155,
    0.005554733551962801,
};

double log_continued_fraction(double x, double i, double d)
{
    // Numerators and denominators of two neighbouring approximants; only their ratio counts.
    double a1 = 1, b1 = i, a2 = i + d, b2 = i * (i + d) - i * i * x;
    double odd = i, even = 0; // whose squares are the partial numerators in turn
    double top = i + d;
    while (std::fabs(a2 * b1 - a1 * b2) > 1e-15 * std::fabs(b1 * b2)) {
        even += d;
        top += d;
        a1 = top * a2 - even * even * x * a1;
        b1 = top * b2 - even * even * x * b1;
        odd += d;
        top += d;
        a2 = top * a1 - odd * odd * x * a2;
        b2 = top * b1 - odd * odd * x * b2;
        if (std::fabs(b2) > 0x1p100) {
            a1 *= 0x1p-100;
            b1 *= 0x1p-100;
            a2 *= 0x1p-100;
            b2 *= 0x1p-100;
        }
    }
    return a2 / b2;
}

// stirling_error(n) - stirling_error(n + 1) = (n + 1/2) log(1 + 1/n) - 1
static double difference(double n)
{
    if (n < 0.5)
        return (n + 0.5) * (std::log1p(n) - std::log(n)) - 1;
    const double y = 1 / ((2 * n + 1) * (2 * n + 1));
    return y * log_continued_fraction(y, 3, 2);
}

double stirling_error(double n)
{
    if (n <= 15 && 2 * n == std::floor(2 * n))
        return half_integers[int(2 * n)];
    double sum = 0;
    for (; n < series_start; ++n)
        sum += difference(n);
    const double y = 1 / (n * n);
    double tail = 0;
    for (int k = std::size(series) - 1; k >= 0; --k)
        tail = series[k] - y * tail;
    return sum + tail / n;
}

// The derivatives of `difference`, whose second is (1/n - 1/(n + 1))^2 / 2.
static double difference_derivative(double n, int order)
{
    const double u = 1 / n, v = 1 / (n + 1);
    if (order == 1)
        return std::log1p(u) - (u + v) / 2;
    const double factorial = fact(order - 2);
    return factorial * (std::pow(u, order - 1) - std::pow(v, order - 1) -
                        (order - 1) * (std::pow(u, order) + std::pow(v, order)) / 2);
}

double logfbit_derivative(double x, int order)
{
    double n = x + 1, sum = 0;
    for (; n < series_start; ++n)
        sum += difference_derivative(n, order);
    double power = std::pow(n, -1 - order);
    for (size_t k = 0; k < std::size(series); ++k) {
        double factor = k % 2 ? series[k] : -series[k]; // every order here is odd
        for (int i = 0; i < order; ++i)
            factor *= 2 * k + 1 + i;
        sum += factor * power;
        power /= n * n;
    }
    return sum;
}
