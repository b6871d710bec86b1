// Numbers of some 32 digits, for sums and small matrices whose rounding errors must not show.
//
// A Wide is the sum of two doubles. It reaches as far as a double does; a result beyond that is infinite, as with doubles.

#pragma once

#include <cmath>

struct Wide {
    double high = 0; // the nearest double
    double low = 0;  // what it lacks

    Wide() = default;
    Wide(double x) : high(x) {}
    // `rest` must be the smaller one by far: a rounding error of `x`, or a correction.
    Wide(double x, double rest) : high(x + rest)
    {
        if (std::isfinite(high))
            low = rest - (high - x);
        else
            high = x;
    }
    explicit operator double() const { return high; }
};

// What x + y lost when it was rounded to `sum`.
inline double wide_sum_error(double x, double y, double sum)
{
    const double y_part = sum - x;
    return (x - (sum - y_part)) + (y - y_part);
}

inline Wide operator-(const Wide &x)
{
    Wide result;
    result.high = -x.high;
    result.low = -x.low;
    return result;
}

inline Wide operator+(const Wide &x, const Wide &y)
{
    const double high = x.high + y.high, low = x.low + y.low;
    const Wide sum(high, wide_sum_error(x.high, y.high, high) + low);
    return Wide(sum.high, sum.low + wide_sum_error(x.low, y.low, low));
}

inline Wide operator-(const Wide &x, const Wide &y)
{
    return x + -y;
}

inline Wide operator*(const Wide &x, const Wide &y)
{
    const double high = x.high * y.high;
    return Wide(high, std::fma(x.high, y.high, -high) + (x.high * y.low + x.low * y.high));
}

inline Wide operator/(const Wide &x, const Wide &y)
{
    const double first = x.high / y.high;
    if (!std::isfinite(first) || std::isinf(y.high))
        return first;
    const Wide rest = x - y * first;
    const double second = rest.high / y.high;
    return Wide(first, second) + (rest - y * second).high / y.high;
}

inline Wide &operator+=(Wide &x, const Wide &y)
{
    return x = x + y;
}
inline Wide &operator-=(Wide &x, const Wide &y)
{
    return x = x - y;
}
inline Wide &operator*=(Wide &x, const Wide &y)
{
    return x = x * y;
}
inline Wide &operator/=(Wide &x, const Wide &y)
{
    return x = x / y;
}

inline Wide wide_abs(const Wide &x)
{
    return x.high < 0 ? -x : x;
}

inline Wide wide_sqrt(const Wide &x)
{
    const double root = std::sqrt(x.high);
    if (!(root > 0) || std::isinf(root))
        return root;
    return Wide(root, (x - Wide(root) * root).high / (2 * root));
}

inline Wide wide_log(double x)
{
    if (!(x > 0) || std::isinf(x))
        return std::log(x);
    int exponent;
    double fraction = std::frexp(x, &exponent);
    if (fraction < 0.70710678118654752) { // so that nothing cancels near 1
        fraction *= 2;
        --exponent;
    }
    // The series of atanh for (fraction - 1) / (fraction + 1), of which 21 terms give all digits.
    const Wide ratio = Wide(fraction - 1) / (Wide(fraction) + 1), square = ratio * ratio;
    Wide series = 0;
    for (int i = 41; i > 0; i -= 2)
        series = series * square + Wide(1) / i;
    return Wide(0x1.62e42fefa39efp-1, 0x1.abc9e3b39803fp-56) * exponent + 2 * (ratio * series);
}

// The sum of term(0) to term(n - 1), which are Wide or double. It is as fast as a plain loop over doubles, because the
// rounding errors are gathered beside the sum.
template <class Term>
Wide wide_sum(int n, Term &&term)
{
    double sum = 0, errors = 0;
    for (int i = 0; i < n; i++) {
        const Wide x = term(i);
        const double next = sum + x.high;
        errors += wide_sum_error(sum, x.high, next) + x.low;
        sum = next;
    }
    return Wide(sum, errors);
}

// Of n > 0 numbers, which are Wide or double. Summing up the distances from the first one makes the mean of equal numbers
// exactly that number, so that all their deviations are 0.
template <class Number>
Wide wide_mean(const Number *xs, int n)
{
    const Wide first = xs[0];
    return first + wide_sum(n, [&](int i) { return xs[i] - first; }) / n;
}
