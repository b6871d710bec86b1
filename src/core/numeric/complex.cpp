/*
 * Does arithmetic on pairs of doubles, and turns them into text and back. Products and quotients
 * are worked out here with care for rounding and range, while the exponential, logarithm, root and
 * trigonometric functions go to std::complex through std_from and put. Results are mostly stored
 * by complex_init once both parts are known, which is what lets `dst` be an operand.
 */
#include "core/numeric/complex.h"

#include "base/text.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <complex>
#include <cstdlib>
#include <string>

using StdComplex = std::complex<double>;

static StdComplex std_from(const complex *z)
{
    return {z->re, z->im};
}

static void put(complex *dst, const StdComplex &z)
{
    complex_init(dst, z.real(), z.imag());
}

// Takes both parts by value, so they are computed before the first store. complex_mul(&z, &z, b)
// relies on this.
void complex_init(complex *dst, double re, double im)
{
    dst->re = re;
    dst->im = im;
}

void complex_real(complex *dst, double re)
{
    complex_init(dst, re, 0);
}

bool complex_real_p(const complex *z)
{
    return z->im == 0;
}

bool complex_zero_p(const complex *z)
{
    return z->re == 0 && z->im == 0;
}

double complex_mod(const complex *z)
{
    return std::hypot(z->re, z->im);
}

double complex_angle(const complex *z)
{
    // The angle lies between -pi and pi.
    return std::atan2(z->im, z->re);
}

void complex_to_polar(double *mod, double *angle, const complex *z)
{
    *mod = complex_mod(z);
    *angle = complex_angle(z);
}

void complex_from_polar(complex *dst, double mod, double angle)
{
    complex_init(dst, mod * std::cos(angle), mod * std::sin(angle));
}

void complex_conj(complex *dst, const complex *z)
{
    complex_init(dst, z->re, -z->im);
}

void complex_scale_real(complex *z, double f)
{
    z->re *= f;
    z->im *= f;
}

void complex_add(complex *dst, const complex *a, const complex *b)
{
    complex_init(dst, a->re + b->re, a->im + b->im);
}

void complex_sub(complex *dst, const complex *a, const complex *b)
{
    complex_init(dst, a->re - b->re, a->im - b->im);
}

// a * b + c * d, exact to the last digits even where the products all but cancel out.
static double products_sum(double a, double b, double c, double d)
{
    // fma rounds only once, so `sum` lacks just the rounding error of c * d.
    const double product = c * d, sum = std::fma(a, b, product);
    // The second fma yields that error exactly and adds it back. For an infinite product it would
    // be infinity minus infinity and spoil the sum with NaN, so it is left out.
    return std::isfinite(product) ? sum + std::fma(c, d, -product) : sum;
}

void complex_mul(complex *dst, const complex *a, const complex *b)
{
    complex_init(dst, products_sum(a->re, b->re, -a->im, b->im), products_sum(a->re, b->im, a->im, b->re));
}

void complex_div(complex *dst, const complex *a, const complex *b)
{
    // Both are brought near 1 by a power of 2 first: the squares of large or small numbers would leave a double's range.
    int exponent;
    // Gives the exponent that brings the larger part of `b` to between 0.5 and 1. For 3+4i it is
    // 3, since 4 = 0.5 * 2^3, and `y` becomes 0.375+0.5i.
    std::frexp(std::max(std::fabs(b->re), std::fabs(b->im)), &exponent);
    const auto scaled = [=](double x) { return std::ldexp(x, -exponent); };
    // Both operands get the same factor, so the quotient doesn't change.
    const complex x = {scaled(a->re), scaled(a->im)}, y = {scaled(b->re), scaled(b->im)};
    const double square = y.re * y.re + y.im * y.im;
    // Multiplies by the conjugate of `y`: 1+2i over 3+4i gives 0.171875 / 0.390625 = 0.44 and
    // 0.03125 / 0.390625 = 0.08. A zero divisor leads to NaN in both parts.
    complex_init(dst, products_sum(x.re, y.re, x.im, y.im) / square, products_sum(x.im, y.re, -x.re, y.im) / square);
}

void complex_exp(complex *dst, const complex *z)
{
    put(dst, std::exp(std_from(z)));
}

void complex_ln(complex *dst, const complex *z)
{
    put(dst, std::log(std_from(z)));
}

void complex_sin(complex *dst, const complex *z)
{
    put(dst, std::sin(std_from(z)));
}

void complex_cos(complex *dst, const complex *z)
{
    put(dst, std::cos(std_from(z)));
}

void complex_tan(complex *dst, const complex *z)
{
    put(dst, std::tan(std_from(z)));
}

void complex_sqrt(complex *dst, const complex *z)
{
    // Of a real number's two roots the one above, also when its imaginary part is a negative zero.
    put(dst, std::sqrt(StdComplex(z->re, complex_real_p(z) ? 0 : z->im)));
}

void complex_pow(complex *dst, const complex *a, const complex *b)
{
    // Through the logarithm, (-2)^2 would pick up a tiny imaginary part from rounding.
    if (complex_real_p(a) && complex_real_p(b)) {
        complex_real(dst, std::pow(a->re, b->re));
        return;
    }
    // Otherwise a^b is exp(b ln a). The local keeps `a` and `b` intact until the end, even if
    // `dst` is one of them.
    complex exponent;
    complex_ln(&exponent, a);
    complex_mul(&exponent, &exponent, b);
    complex_exp(dst, &exponent);
}

char *complex_to_string(const complex *z, const char *re_format, const char *im_format, char unit)
{
    std::string text;
    // A zero real part is left out unless the whole number is 0, so 4i has no "0+" in front.
    if (z->re != 0 || z->im == 0)
        text = text_printf(re_format, z->re);
    if (z->im != 0) {
        // An imaginary part of 1 or -1 is written as the bare unit.
        const std::string number = std::fabs(z->im) == 1 ? "" : text_printf(im_format, z->im);
        const bool has_sign = number.starts_with('-') || number.starts_with('+');
        // The format usually prints a minus itself, so 3-4i needs nothing here, while 3+4i needs
        // the plus. For -1 the number is empty and the sign must be added, even at the start: -i.
        if (z->im == -1 || (!has_sign && !text.empty()))
            text += z->im < 0 ? '-' : '+';
        text += number + unit;
    }
    return g_strdup(text.c_str());
}

// A unit that ends the text, alone or with a sign: i, +i, -i.
static bool read_unit(const char *text, double *im, char *unit)
{
    *im = *text == '-' ? -1 : 1;
    if (*text == '-' || *text == '+')
        text++;
    // The unit must be the last character. `im` has been set by now even when this fails.
    if ((*text != 'i' && *text != 'j') || text[1] != '\0')
        return false;
    *unit = *text;
    return true;
}

// The place behind the number, or null when there is none or it is out of range.
static const char *read_number(const char *text, double *number)
{
    char *end;
    // strtod doesn't clear errno on success, so an old ERANGE would refuse a good number.
    errno = 0;
    *number = std::strtod(text, &end);
    return end == text || errno == ERANGE ? nullptr : end;
}

int complex_from_string(complex *dst, const char *text, char *unit)
{
    complex_init(dst, 0, 0);
    if (read_unit(text, &dst->im, unit))
        return 0;

    double number, one;
    const char *rest = read_number(text, &number);
    if (!rest)
        return -1;
    if (*rest == '\0') {
        complex_real(dst, number);
        *unit = 'i';
        return 0;
    }
    // A plain "4i". With a sign next, as in "3+i", the number is the real part; without this check
    // it would be read as 3i.
    if (*rest != '-' && *rest != '+' && read_unit(rest, &one, unit)) {
        complex_init(dst, 0, number);
        return 0;
    }
    dst->re = number;
    if (read_unit(rest, &dst->im, unit))
        return 0;
    // For "3+4i" strtod takes the sign along and reads "+4", leaving "i".
    rest = read_number(rest, &dst->im);
    // A further sign, as in "3+4+i", is refused, though read_unit alone would accept it.
    return rest && *rest != '-' && *rest != '+' && read_unit(rest, &one, unit) ? 0 : -1;
}
