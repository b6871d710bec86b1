/*
 * Checks at the start that infinity and NaN behave as such, and rounds with a small tolerance by
 * nudging a number before the plain floor or ceil.
 */
#include "office/maths.h"

#include <glib.h>

#include <cfloat>
#include <cmath>

void ov_math_init()
{
    // Read at run time, because the compiler takes it for granted.
    const volatile double pinf = ov_pinf, ninf = ov_ninf, nan = ov_nan;
    const char *wrong = !(pinf > DBL_MAX) ? "+Inf" : !(ninf < -DBL_MAX) ? "-Inf" : nan == nan ? "NaN" : nullptr;
    if (wrong)
        g_error("Failed to generate %s.  Please report at %s", wrong, QUADREL_REPORT_ADDRESS);
}

static double nudged(double x, double epsilon)
{
    if (x == 0 || !std::isfinite(x))
        return x;
    int exponent;
    // 2.9999999999999996 splits into 0.75 - 2^-53 and the exponent 2; adding 2^-52 makes it
    // 3.0000000000000004, whose floor is 3.
    const double mantissa = std::frexp(std::fabs(x), &exponent);
    return std::copysign(std::ldexp(mantissa + epsilon, exponent), x);
}

double ov_add_epsilon(double x)
{
    return nudged(x, DBL_EPSILON);
}

double ov_sub_epsilon(double x)
{
    return nudged(x, -DBL_EPSILON);
}

double ov_fake_floor(double x)
{
    return std::floor(ov_add_epsilon(x));
}

double ov_fake_ceil(double x)
{
    return std::ceil(ov_sub_epsilon(x));
}

double ov_fake_trunc(double x)
{
    // Rounds the magnitude, so that both signs behave alike: -2.9999999999999996 gives -3.
    return x >= 0 ? ov_fake_floor(x) : -ov_fake_floor(-x);
}
