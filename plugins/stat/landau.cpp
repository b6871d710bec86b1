/*
 * Computes the density of the Landau distribution piece by piece: rising limits split the line,
 * and the first stretch whose end lies above x supplies the formula. The tables hold rational
 * approximations for x from -5.5 up to 300, and closed expressions cover what lies beyond on both
 * sides. Since the tests run in rising order, a table entry needs only its upper end.
 */
#include "handlers.h"

#include <cmath>

namespace statistics
{

// A rational approximation on a stretch of the line; both polynomials begin with their constant.
struct Approximation {
    double end;
    double p[5], q[5];

    double operator()(double u) const
    {
        // Horner's scheme, from the highest coefficient down: p = {1, 2, 3, 0, 0} at u = 2 takes
        // above through 0, 0, 3, 8 and 17.
        double above = 0, below = 0;
        for (int i = 4; i >= 0; --i) {
            above = above * u + p[i];
            below = below * u + q[i];
        }
        return above / below;
    }
};

static const Approximation lower_tail = {
    -1,
    {0.4259894875, -0.1249762550, 0.03984243700, -0.006298287635, 0.001511162253},
    {1, -0.3388260629, 0.09594393323, -0.01608042283, 0.003778942063},
};
static const Approximation middle[] = {
    {1,
     {0.1788541609, 0.1173957403, 0.01488850518, -0.001394989411, 0.0001283617211},
     {1, 0.7428795082, 0.3153932961, 0.06694219548, 0.008790609714}},
    {5,
     {0.1788544503, 0.09359161662, 0.006325387654, 0.00006611667319, -0.000002031049101},
     {1, 0.6097809921, 0.2560616665, 0.04746722384, 0.006957301675}},
};
static const Approximation upper_tail[] = {
    // in 1/x
    {12,
     {0.9874054407, 118.6723273, 849.2794360, -743.7792444, 427.0262186},
     {1, 106.8615961, 337.6496214, 2016.712389, 1597.063511}},
    {50,
     {1.003675074, 167.5702434, 4789.711289, 21217.86767, -22324.94910},
     {1, 156.9424537, 3745.310488, 9834.698876, 66924.28357}},
    {300,
     {1.000827619, 664.9143136, 62972.92665, 475554.6998, -5743609.109},
     {1, 651.4101098, 56974.73333, 165917.4725, -2815759.939}},
};

double landau_density(double x)
{
    if (x < -5.5) {
        // Far below 0, u underflows to 0 and the formula would become 0 / 0. The limit, reached
        // near x = -24, returns 0 before that.
        const double u = std::exp(x + 1);
        return u < 1e-10
                   ? 0
                   : 0.3989422803 * std::exp(-1 / u) / std::sqrt(u) * (1 + (0.04166666667 - 0.01996527778 * u) * u);
    }
    if (x < lower_tail.end) {
        const double u = std::exp(-x - 1);
        return std::exp(-u) * std::sqrt(u) * lower_tail(x);
    }
    for (const Approximation &stretch : middle)
        if (x < stretch.end)
            return stretch(x);
    // x is at least 5 here, so 1 / x is harmless: x = 10 takes the first entry and gives
    // stretch(0.1) / 100.
    for (const Approximation &stretch : upper_tail)
        if (x < stretch.end)
            return stretch(1 / x) / (x * x);
    // A NaN fails each comparison above and also ends here, where it stays a NaN.
    const double u = 1 / (x - x * std::log(x) / (x + 1));
    return u * u * (1 + (-1.845568670 - 4.284640743 * u) * u);
}

} // namespace statistics
