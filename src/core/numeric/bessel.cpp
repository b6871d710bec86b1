// Both Bessel functions are integrals of a bell-shaped curve: the path of integration leads through the point where the
// integrand is steepest across and flattest along. Summing such a curve at equal steps is exact to the last digit with
// a few dozen terms, whatever the order and the argument.

#include "core/numeric/special.h"

#include <cmath>

static const double pi = 3.14159265358979323846;

namespace
{
// For order nu: x sinh(w) = nu and x cosh(w) = s at the summit, and the value there is exp(+-(s - nu w)).
struct Summit {
    double nu, s, w;
    double rest; // s - nu, which a subtraction would lose
};
} // namespace

static Summit summit_of(double x, double nu)
{
    const double s = std::hypot(x, nu);
    return {nu, s, std::asinh(nu / x), x * (x / (s + nu))};
}

// s - nu w, or with it - x when scaled.
static double log_summit(const Summit &at, double x, bool scaled)
{
    return (scaled ? at.nu * (at.nu / (at.s + x)) : at.s) - at.nu * at.w;
}

// u - sin(u) with `sign` 1 and sinh(u) - u with -1, for |u| < 1.
static double cubic_part(double u, int sign)
{
    const double y = -sign * u * u;
    return u * u * u / 6 *
           (1 + y / 20 * (1 + y / 42 * (1 + y / 72 * (1 + y / 110 * (1 + y / 156 * (1 + y / 210 * (1 + y / 272)))))));
}

static double k_integrand(const Summit &at, double u)
{
    double exponent;
    if (std::fabs(u) < 1) {
        const double half = std::sinh(u / 2);
        exponent = 2 * at.s * half * half + at.nu * cubic_part(u, -1);
    } else {
        exponent = (at.s + at.nu) / 2 * std::expm1(u) + at.rest / 2 * std::expm1(-u) - at.nu * u;
    }
    return std::exp(-exponent);
}

static double bessel_k_core(double x, double nu, bool scaled)
{
    const Summit at = summit_of(x, nu);
    const double step = std::fmin(0.15, 0.5 / std::sqrt(at.s));
    double sum = k_integrand(at, 0);
    for (int side = -1; side <= 1; side += 2)
        for (double u = side * step, term = 1; term > sum * 1e-18; u += side * step)
            sum += term = k_integrand(at, u);
    return std::exp(-log_summit(at, x, scaled)) * sum * step / 2;
}

static double bessel_i_core(double x, double nu, bool scaled)
{
    const Summit at = summit_of(x, nu);
    if (at.s < 25) { // the power series, all of whose terms are positive
        double term = 1, sum = 1;
        for (int k = 1; term > sum * 1e-17; ++k)
            sum += term *= x / 2 / k * (x / 2 / (nu + k));
        return std::exp(nu * std::log(x / 2) - std::lgamma(nu + 1) - (scaled ? x : 0)) * sum;
    }
    const double step = 0.6 / std::sqrt(at.s);
    double sum = 0.5, decay = 0;
    for (double u = step; u < pi && decay < 40; u += step) {
        const double half = std::sin(u / 2);
        decay = 2 * at.s * half * half;
        sum += std::exp(-decay) * std::cos(at.nu * (u < 1 ? cubic_part(u, 1) : u - std::sin(u)));
    }
    return std::exp(log_summit(at, x, scaled)) * sum * step / pi;
}

double bessel_k(double x, double alpha, int expo)
{
    if (std::isnan(x) || std::isnan(alpha) || x < 0)
        return qdl_nan;
    if (x == 0 || std::isinf(alpha))
        return qdl_pinf;
    if (std::isinf(x))
        return 0;
    return bessel_k_core(x, std::fabs(alpha), expo == 2);
}

double bessel_i(double x, double alpha, int expo)
{
    const bool scaled = expo == 2;
    if (std::isnan(x) || std::isnan(alpha) || x < 0)
        return qdl_nan;
    if (alpha < 0) {
        const double turn = std::fmod(-alpha, 2), sine = turn == std::floor(turn) ? 0 : std::sin(pi * turn);
        const double mirrored = bessel_i(x, -alpha, expo);
        return sine == 0 ? mirrored
                         : mirrored + bessel_k(x, -alpha, expo) * 2 / pi * sine * (scaled ? std::exp(-2 * x) : 1);
    }
    if (x == 0 || std::isinf(alpha))
        return alpha == 0 ? 1 : 0;
    if (std::isinf(x))
        return scaled ? 0 : qdl_pinf;
    return bessel_i_core(x, alpha, scaled);
}
