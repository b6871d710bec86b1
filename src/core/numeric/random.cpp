/*
 * Draws random numbers from many distributions, all made from the uniform ones of random_01().
 * Those come from the system, or from a seeded generator when an environment variable holds a key,
 * and then the same calls in the same order repeat the same results. Variates are made by
 * inverting the cumulative distribution, by rejection, or by combining simpler variates. The
 * generator, the byte buffer and a spare normal variate live in static variables, so each draw
 * affects later ones.
 */
#include "core/numeric/random.h"

#include "core/numeric/distribution.h"
#include "core/numeric/special.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <string_view>
#include <unistd.h>

static const double pi = 3.14159265358979323846;

namespace
{
// The generator MT19937, seeded with the bytes of a text: a library's own seeding gives other numbers.
class Twister {
public:
    explicit Twister(std::string_view key)
    {
        if (key.empty())
            key = std::string_view("", 1); // one word of 0
        state[0] = 19650218;
        for (int i = 1; i < size; ++i)
            state[i] = 1812433253u * mixed(i) + i;
        int i = 1;
        // Index 0 is skipped and takes a copy of the last word instead, because mixed(1) reads it.
        const auto wrap = [&] {
            if (++i == size) {
                state[0] = state[size - 1];
                i = 1;
            }
        };
        // At least 624 steps reach the whole state with a short key, whose bytes repeat; a longer
        // key gets one step for each byte.
        for (size_t k = 0, steps = std::max(size_t(size), key.size()); k < steps; ++k, wrap()) {
            const size_t j = k % key.size();
            state[i] = (state[i] ^ mixed(i) * 1664525u) + uint8_t(key[j]) + uint32_t(j);
        }
        for (int k = 1; k < size; ++k, wrap())
            state[i] = (state[i] ^ mixed(i) * 1566083941u) - i;
        // Only the top bit of this word enters the recurrence. Setting it keeps the state from
        // being all zeros, which the generator could not leave.
        state[0] = 0x80000000;
    }

    uint32_t next()
    {
        if (used == size) {
            // Works in place: later words build on ones already renewed in this pass, as the
            // recurrence demands, so the order matters.
            for (int i = 0; i < size; ++i) {
                const uint32_t y = (state[i] & 0x80000000) | (state[(i + 1) % size] & 0x7fffffff);
                state[i] = state[(i + 397) % size] ^ y >> 1 ^ (y & 1 ? 0x9908b0df : 0);
            }
            used = 0;
        }
        uint32_t y = state[used++];
        y ^= y >> 11;
        y ^= y << 7 & 0x9d2c5680;
        y ^= y << 15 & 0xefc60000;
        return y ^ y >> 18;
    }

private:
    static const int size = 624;
    uint32_t mixed(int i) const { return state[i - 1] ^ state[i - 1] >> 30; }

    uint32_t state[size];
    int used = size;
};
} // namespace

static double seeded_number(Twister &twister)
{
    // 27 and 26 bits make a whole number below 2^53, so the result is exact and below 1. Swapping
    // the two calls would change the numbers that a seed gives.
    const uint32_t high = twister.next() >> 5, low = twister.next() >> 6;
    return (high * 67108864.0 + low) * 0x1p-53;
}

// From the entropy device, and once that has failed from the C library's generator.
static double system_number()
{
    static const char device[] = "/dev/urandom";
    static int fd = open(device, O_RDONLY | O_CLOEXEC);
    static uint8_t buffer[256];
    static ssize_t left = 0, end = 0;

    // One read serves up to 32 numbers. Fewer than 8 leftover bytes are dropped, and a short or
    // failed read closes the device for good.
    if (fd >= 0 && left < 8) {
        left = end = read(fd, buffer, sizeof buffer);
        if (end < 8) {
            g_warning("Reading from %s failed; reverting to pseudo-random.", device);
            close(fd);
            fd = -1;
        }
    }
    double number = 0;
    if (fd >= 0) {
        // The bytes are digits in base 256 behind the point; the one added last weighs most.
        for (int i = 0; i < 8; ++i)
            number = (number + buffer[end - left--]) / 256;
    } else {
        number = random();
        // The second call supplies the digits below the first one's 31 bits.
        number = (number + random() * 0x1p-31) * 0x1p-31;
    }
    return std::min(number, 1 - 0x1p-53); // rounding may have reached 1
}

double random_01()
{
    // Read once, at the first call; later changes of the environment have no effect.
    static const char *const seed = g_getenv("QUADREL_PRNG_SEED");
    if (!seed)
        return system_number();
    static Twister twister = [] {
        g_warning("Using pseudo-random numbers.");
        return Twister(seed);
    }();
    return seeded_number(twister);
}

// For logarithms and negative powers, which are infinite at 0.
static double random_above_0()
{
    double u;
    do
        u = random_01();
    while (u == 0);
    return u;
}

double random_normal()
{
    // The polar method makes two at a time.
    static bool has_saved = false;
    static double saved;
    // Every second call returns the spare and draws no uniform numbers.
    if (has_saved) {
        has_saved = false;
        return saved;
    }
    double x, y, square;
    // Points outside the unit circle, about a fifth of them, are redrawn, as is the centre, where
    // the logarithm is infinite.
    do {
        x = 2 * random_01() - 1;
        y = 2 * random_01() - 1;
        square = x * x + y * y;
    } while (square > 1 || square == 0);
    const double scale = std::sqrt(-2 * std::log(square) / square);
    saved = y * scale;
    has_saved = true;
    return x * scale;
}

double random_lognormal(double zeta, double sigma)
{
    return std::exp(sigma * random_normal() + zeta);
}

double random_gaussian_tail(double a, double sigma)
{
    const double s = a / sigma;
    if (std::isnan(s))
        return qdl_nan;
    double x;
    // Plain retrying is cheap here: even at s = 1 about one normal variate in six passes. Further
    // out it would take ever longer, so the code below draws beyond s directly and rejects few.
    if (s < 1) {
        do
            x = random_normal();
        while (x < s);
        return x * sigma;
    }
    double u;
    do {
        u = random_01();
        x = std::hypot(s, std::sqrt(-2 * std::log(random_above_0())));
    } while (x * u > s);
    return x * sigma;
}

double random_exponential(double b)
{
    return -b * std::log(random_01());
}

// The sum of `n` exponential variates of mean 1.
static double random_gamma_whole(double n)
{
    if (n <= 11) {
        double product;
        // One logarithm of the product replaces a sum of logarithms. A factor of 0 would make the
        // result infinite, so the product is drawn again.
        do {
            product = 1;
            for (int i = 0; i < n; ++i)
                product *= random_01();
        } while (product == 0);
        return -std::log(product);
    }
    // Rejection from a Cauchy variate stretched by s and centred on n - 1, where the gamma density
    // peaks. Its values up to 0 are outside the range and redrawn.
    const double s = std::sqrt(2 * n - 1);
    double x, y;
    do {
        do {
            y = std::tan(pi * random_01());
            x = s * y + n - 1;
        } while (x <= 0);
    } while (random_01() > (1 + y * y) * std::exp((n - 1) * log1pmx(s * y / (n - 1))));
    return x;
}

// For 0 < a < 1.
static double random_gamma_fraction(double a)
{
    // The share of proposals below 1, about 0.845 for a = 0.5. Those follow the power x^(a - 1)
    // and are thinned by exp(-x); those above 1 follow the exponential and are thinned by the
    // power.
    const double p = G_E / (a + G_E);
    double x, q;
    do {
        const double u = random_01(), v = random_above_0();
        if (u < p) {
            x = std::pow(v, 1 / a);
            q = std::exp(-x);
        } else {
            x = 1 - std::log(v);
            q = std::pow(x, a - 1);
        }
    } while (random_01() >= q);
    return x;
}

double random_gamma(double a, double b)
{
    if (!(a > 0) || std::isinf(a))
        return qdl_nan;
    const double whole = std::floor(a);
    if (a == whole)
        return b * random_gamma_whole(whole);
    if (whole == 0)
        return b * random_gamma_fraction(a);
    // Gamma variates of equal scale add up in their shape: 2.5 is a whole part of 2 and a fraction
    // of 0.5. A statement of its own fixes which part draws first.
    const double sum = random_gamma_whole(whole);
    return b * (sum + random_gamma_fraction(a - whole));
}

double random_chisq(double nu)
{
    return 2 * random_gamma(nu / 2, 1);
}

double random_tdist(double nu)
{
    // The rejection below divides by nu / 2 - 1 and needs nu above 2; this quotient follows the
    // definition and has no such limit.
    if (nu <= 2) {
        const double normal = random_normal();
        return normal / std::sqrt(random_chisq(nu) / nu);
    }
    double y, z, exponential;
    do {
        y = random_normal();
        exponential = random_exponential(1 / (nu / 2 - 1));
        z = y * y / (nu - 2);
    } while (1 - z < 0 || std::exp(-exponential - z) > 1 - z);
    return y / std::sqrt((1 - 2 / nu) * (1 - z));
}

double random_fdist(double nu1, double nu2)
{
    const double y1 = random_gamma(nu1 / 2, 2), y2 = random_gamma(nu2 / 2, 2);
    return (y1 * nu2) / (y2 * nu1);
}

double random_beta(double a, double b)
{
    const double x = random_gamma(a, 1), y = random_gamma(b, 1);
    if (x + y == 0) // both too small for a number: the result is next to one of its ends
        return random_01() < a / (a + b) ? 1 : 0;
    return x / (x + y);
}

double random_cauchy(double a)
{
    double u;
    // The tangent has its pole at 0.5. Larger u give the negative half of the distribution.
    do
        u = random_01();
    while (u == 0.5);
    return a * std::tan(pi * u);
}

double random_weibull(double a, double b)
{
    return a * std::pow(-std::log(random_above_0()), 1 / b);
}

double random_laplace(double a)
{
    // The sign of v chooses the side and its magnitude the distance, so one uniform number does
    // for both.
    double v;
    do
        v = 2 * random_01() - 1;
    while (v == 0);
    return v < 0 ? a * std::log(-v) : -a * std::log(v);
}

double random_laplace_pdf(double x, double a)
{
    return std::exp(-std::fabs(x) / a) / (2 * a);
}

double random_logistic(double a)
{
    const double u = random_above_0(); // never 1
    return a * std::log(u / (1 - u));
}

double random_rayleigh(double sigma)
{
    return sigma * std::sqrt(-2 * std::log(random_above_0()));
}

double random_rayleigh_tail(double a, double sigma)
{
    // The logarithm is not positive, so the root does not fall below the magnitude of a.
    return std::sqrt(a * a - 2 * sigma * sigma * std::log(random_above_0()));
}

double random_pareto(double a, double b)
{
    return b * std::pow(random_above_0(), -1 / a);
}

double random_gumbel1(double a, double b)
{
    return (std::log(b) - std::log(-std::log(random_above_0()))) / a;
}

double random_gumbel2(double a, double b)
{
    return std::pow(-b / std::log(random_above_0()), 1 / a);
}

double random_exppow(double a, double b)
{
    if (!(b > 0))
        return qdl_nan;
    if (b < 1) {
        // The gamma variate gives the magnitude raised to b, and u only the sign.
        const double u = random_01(), x = a * std::pow(random_gamma(1 / b, 1), 1 / b);
        return u > 0.5 ? x : -x;
    }
    if (b == 1)
        return random_laplace(a);
    const double sigma = M_SQRT1_2; // of the normal distribution that b = 2 gives, at scale 1
    if (b == 2)
        return a * sigma * random_normal();
    // Rejection from a distribution that lies above this one. The scale has no part in it.
    double x, ratio;
    // The constants keep the ratio from exceeding 1: as b nears 2, the quotient of the densities
    // peaks at |x| = 1/2 with about 1.4489.
    do {
        if (b < 2) {
            x = random_laplace(1);
            ratio = random_exppow_pdf(x, 1, b) / (1.4489 * random_laplace_pdf(x, 1));
        } else {
            x = sigma * random_normal();
            ratio = random_exppow_pdf(x, 1, b) / (2.4091 * dnorm(x, 0, sigma, false));
        }
    } while (random_01() > ratio);
    return a * x;
}

double random_exppow_pdf(double x, double a, double b)
{
    return std::exp(-std::pow(std::fabs(x / a), b) - lgamma1p(1 / b)) / (2 * a);
}

// An angle within (-pi/2, pi/2), and an exponential variate above 0: what stable variates are made of.
static double random_angle()
{
    return pi * (random_above_0() - 0.5);
}

static double random_exponential_above_0()
{
    double e;
    do
        e = random_exponential(1);
    while (e == 0);
    return e;
}

double random_levy(double scale, double alpha)
{
    const double v = random_angle();
    // The general formula gives the same tangent at 1; leaving early saves the exponential
    // variate.
    if (alpha == 1)
        return scale * std::tan(v);
    const double e = random_exponential_above_0();
    // Here the cosines of the general formula cancel. The result is normal with variance 2 *
    // scale^2, not scale^2.
    if (alpha == 2)
        return scale * 2 * std::sin(v) * std::sqrt(e);
    return scale * (std::sin(alpha * v) / std::pow(std::cos(v), 1 / alpha)) *
           std::pow(std::cos((1 - alpha) * v) / e, (1 - alpha) / alpha);
}

double random_levy_skew(double scale, double alpha, double beta)
{
    if (beta == 0)
        return random_levy(scale, alpha);
    const double v = random_angle(), e = random_exponential_above_0(), half = pi / 2;
    // The tangent of half * alpha used below has its pole here, so this case has its own formula.
    // In it a scale also shifts the result, by the logarithm added at the end.
    if (alpha == 1) {
        const double bent = half + beta * v;
        const double x = (bent * std::tan(v) - beta * std::log(half * e * std::cos(v) / bent)) / half;
        return scale * (x + beta * std::log(scale) / half);
    }
    const double t = beta * std::tan(half * alpha), turned = v + std::atan(t) / alpha;
    return scale * pow1p(t * t, 1 / (2 * alpha)) * std::sin(alpha * turned) / std::pow(std::cos(v), 1 / alpha) *
           std::pow(std::cos(v - alpha * turned) / e, (1 - alpha) / alpha);
}

double random_bernoulli(double p)
{
    return random_01() > p ? 0 : 1;
}

double random_binomial(double p, int trials)
{
    // Inversion: one uniform number, taken as a cumulative probability, gives one variate. The
    // negative binomial and Poisson variates are made likewise.
    return qbinom(random_01(), trials, p, true, false);
}

double random_negbinom(double p, int failures)
{
    return qnbinom(random_01(), failures, p, true, false);
}

double random_poisson(double lambda)
{
    return qpois(random_01(), lambda, true, false);
}

double random_geometric(double p)
{
    // Counts the trials up to and including the first success: p = 0.5 and u = 0.2 give floor(2.32
    // + 1) = 3.
    return p == 1 ? 1 : std::floor(std::log(random_above_0()) / std::log1p(-p) + 1);
}

double random_logarithmic(double p)
{
    const double v = random_above_0();
    if (v >= p)
        return 1;
    const double q = -std::expm1(std::log1p(-p) * random_above_0());
    // Here log(v) / log(q) is at least 2, so the result is 3 or more: q = 0.5 and v = 0.1 give
    // floor(4.32) = 4.
    if (v <= q * q)
        return std::floor(1 + std::log(v) / std::log(q));
    return v <= q ? 2 : 1;
}

// How many of the first kind are among `t` items drawn one by one.
static unsigned first_kind_drawn(unsigned first, double total, unsigned t)
{
    unsigned drawn = 0;
    for (; t > 0 && drawn < first; --t, --total)
        if (total * random_01() < first - drawn)
            ++drawn;
    return drawn;
}

double random_hypergeometric(unsigned na, unsigned nb, unsigned t)
{
    // Widened before adding, so that two large counts cannot overflow.
    const uint64_t n = uint64_t(na) + nb;
    if (t < n / 2)
        return first_kind_drawn(na, n, t);
    // With 5 of each kind and t = 8, only 2 are drawn; if 1 of them is of the first kind, the
    // result is 4. When t exceeds n nothing stays behind, and the result is na.
    return na - first_kind_drawn(na, n, n > t ? n - t : 0); // by drawing those that stay behind
}
