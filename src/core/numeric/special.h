// Special functions, and the small numeric helpers that worksheet functions share.
//
// Nothing here keeps state or fails: what is undefined is `qdl_nan`, what is too large an infinity. Modules call these
// functions.

#pragma once

#include <glib.h>

G_BEGIN_DECLS

// What the whole numeric library returns for results that are infinite or don't exist.
extern const double qdl_pinf;
extern const double qdl_ninf;
extern const double qdl_nan;

// Part of the core's start-up: ends the program when this machine's infinities and NaN don't behave as such.
void mathfunc_init(void);

// Rounding that forgives decimal fractions their last bit: 2.9999999999999996 counts as 3. The nudges move a number by
// one unit in the 53rd bit of its mantissa, away from zero or towards it.
double quadrel_add_epsilon(double x);
double quadrel_sub_epsilon(double x);
double quadrel_fake_floor(double x);
double quadrel_fake_ceil(double x);
double quadrel_fake_round(double x); // halves away from zero
double quadrel_fake_trunc(double x);

// Towards zero, forgiving nothing.
double qdl_trunc(double x);

// Logarithms that keep their digits near 0 and 1.
double swap_log_tail(double lp);    // log(1 - exp(lp)): from the logarithm of one tail to that of the other
double log1pmx(double x);           // log(1 + x) - x
double lgamma1p(double a);          // log(Gamma(1 + a))
double logfbit(double x);           // log(x!) - log(sqrt(2 pi)) - (x + 1/2) log(x + 1) + (x + 1)
double pow1p(double x, double y);   // (1 + x)^y
double pow1pm1(double x, double y); // (1 + x)^y - 1

// The beta function; `lbeta3` gives the logarithm of its magnitude, and its sign as 1 or -1.
double beta(double a, double b);
double lbeta3(double a, double b, int *sign);

// Modified Bessel functions of the first and the second kind, of any real order, for x >= 0. With `expo` 1 they are
// plain; with 2 they are scaled by exp(-x) and exp(x), which keeps them finite for large x.
double bessel_i(double x, double alpha, int expo);
double bessel_k(double x, double alpha, int expo);

// Whole numbers: n!, n! / (k! (n - k)!), n! / (n - k)!, and the greatest common divisor.
double fact(int n);
double combin(int n, int k);
double permut(int n, int k);
int gcd(int a, int b);

double gpow2(int n);
double gpow10(int n);

// C = A B, all three stored column after column: A has `rows` times `n` entries, B `n` times `cols`.
void mmult(const double *A, const double *B, int n, int rows, int cols, double *C);

// The fraction nearest to `val` whose denominator is at most `max_denom`, by continued fractions; and for `val` within
// [0, 1] by bisecting in the tree of fractions, which stops at an error of 0.00001.
void continued_fraction(double val, int max_denom, int *num, int *denom);
void stern_brocot(float val, int max_denom, int *num, int *denom);

G_END_DECLS
