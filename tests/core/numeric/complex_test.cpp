/*
 * Checks complex numbers as text and in arithmetic. Texts are parsed and, if valid, written again,
 * which need not give the same spelling. The functions are compared with known results, chosen
 * partly where the plain formulas lose digits or overflow. Results are written over an argument,
 * as the functions must allow.
 */
#include "core/numeric/complex.h"

#include "base/own.h"
#include "support/digits.h"

#include <gtest/gtest.h>

TEST(Complex, ReadsAndWritesTexts)
{
    // Rows with nothing but a text leave the last field null, which marks them as refused. A
    // number without an imaginary part gets the unit i.
    struct {
        const char *text;
        double re, im;
        char unit;
        const char *written; // null for a text that is no complex number
    } const cases[] = {
        {"3+4i", 3, 4, 'i', "3+4i"},
        {"1+i", 1, 1, 'i', "1+i"},
        {"1-j", 1, -1, 'j', "1-j"},
        {"i", 0, 1, 'i', "i"},
        {"-i", 0, -1, 'i', "-i"},
        {"+j", 0, 1, 'j', "j"},
        {"-2.5j", 0, -2.5, 'j', "-2.5j"},
        {"-1.5e3-0.25i", -1500, -0.25, 'i', "-1500-0.25i"},
        {"4", 4, 0, 'i', "4"},
        {"0", 0, 0, 'i', "0"},
        {"1+2"},
        {"1+2ii"},
        {"1+2-i"},
        {"2-ij"},
        {"2+3+i"},
        {"i2"},
        {""},
        {"+"},
        {"x"},
        {"1e999i"},
        {"1+1e999i"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.text);
        complex z;
        char unit = 0;
        ASSERT_EQ(complex_from_string(&z, c.text, &unit), c.written ? 0 : -1);
        // After a refused text there is no number to compare or to write.
        if (!c.written)
            continue;
        EXPECT_EQ(z.re, c.re);
        EXPECT_EQ(z.im, c.im);
        EXPECT_EQ(unit, c.unit);
        EXPECT_STREQ(OwnedText(complex_to_string(&z, "%g", "%g", unit)).get(), c.written);
    }
    const complex z = {0, 1000};
    // The format already puts a plus sign before the imaginary part, so none may be added. The
    // real part is 0 and is left out.
    EXPECT_STREQ(OwnedText(complex_to_string(&z, "%+.1f", "%+.1f", 'i')).get(), "+1000.0i");
}

TEST(Complex, Computes)
{
    using Unary = void (*)(complex *, const complex *);
    // Close to the unit circle, 1 + 1e-20 is rounded to 1, yet the logarithm has to keep its real
    // part of 5e-21. For the tangent at 800 the hyperbolic functions exceed the range of a double,
    // though the quotient is about i.
    struct {
        const char *name;
        Unary function;
        complex z, result;
    } const unary[] = {
        {"exp", complex_exp, {1, 2}, {-1.1312043837568136, 2.4717266720048189}},
        {"ln", complex_ln, {3, -4}, {1.6094379124341004, -0.92729521800161223}},
        {"ln, close to the unit circle", complex_ln, {1, 1e-10}, {5.0000000000000004e-21, 1.0e-10}},
        {"sin", complex_sin, {1, 2}, {3.1657785132161681, 1.9596010414216059}},
        {"cos", complex_cos, {1, 2}, {2.0327230070196655, -3.0518977991518001}},
        {"tan", complex_tan, {1, 2}, {0.03381282607989669, 1.0147936161466336}},
        {"tan, far from the real axis", complex_tan, {1, 800}, {0, 1.0}},
        {"sqrt", complex_sqrt, {3, -4.5}, {2.0504056809807156, -1.0973438187723991}},
        {"sqrt of a negative number", complex_sqrt, {-4, 0}, {0.0, 2.0}},
    };
    for (const auto &c : unary) {
        SCOPED_TRACE(c.name);
        complex z = c.z;
        // Argument and result are the same object, so a function that stored the real part before
        // it had read both would compute with a wrong number.
        c.function(&z, &z);
        EXPECT_DIGITS(z.re, c.result.re);
        EXPECT_DIGITS(z.im, c.result.im);
    }

    using Binary = void (*)(complex *, const complex *, const complex *);
    // In the almost real product the imaginary part is 1 - 1e16 + 1e16. A double cannot hold 1e16
    // + 1, so separately rounded products would lose the 1. In the divisions, the square of 1e200
    // overflows and that of 1e-200 becomes 0, although both quotients are ordinary numbers.
    struct {
        const char *name;
        Binary function;
        complex a, b, result;
    } const binary[] = {
        {"mul", complex_mul, {1, 2}, {3, 4}, {-5, 10}},
        {"mul, almost real", complex_mul, {1e8 + 1, 1e8}, {1e8, -1e8 + 1}, {20000000000000000.0, 1.0}},
        {"div", complex_div, {6, 8}, {3, 4}, {2, 0}},
        {"div by a large number", complex_div, {1e11, 0}, {1e200, 1e200}, {5e-190, -5e-190}},
        {"div by a small number", complex_div, {1e-200, 0}, {1e-200, 1e-200}, {0.5, -0.5}},
        {"pow of real numbers", complex_pow, {2, 0}, {0.5, 0}, {1.4142135623730951, 0}},
        {"pow", complex_pow, {1, 2}, {3, 4}, {0.12900959407446689, 0.033924092905170127}},
    };
    for (const auto &c : binary) {
        SCOPED_TRACE(c.name);
        complex z = c.a;
        c.function(&z, &z, &c.b);
        EXPECT_DIGITS(z.re, c.result.re);
        EXPECT_DIGITS(z.im, c.result.im);
    }

    // A negative base stays real, and so has no broken power; a trace of an imaginary part changes that.
    complex z, base = {-8, 0};
    const complex third = {1 / 3.0, 0};
    complex_pow(&z, &base, &third);
    EXPECT_TRUE(std::isnan(z.re));
    // Now the base counts as complex and the principal root is taken: 2 at an angle of 60 degrees,
    // whose real part is 1.
    base.im = 1e-300;
    complex_pow(&z, &base, &third);
    EXPECT_DIGITS(z.re, 1);
}
