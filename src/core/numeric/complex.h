// Complex numbers, for worksheet functions that take and give them as texts such as 3+4i.
//
// A result goes into the caller's record `dst`, which may be one of the operands. What has no result gives infinities or
// NaN.
//
// Included by modules: plain C.

#pragma once

#include <glib.h>
#include <stdbool.h>

G_BEGIN_DECLS

typedef struct complex {
    double re, im;
} complex;

void complex_init(complex *dst, double re, double im);
void complex_real(complex *dst, double re);
bool complex_real_p(const complex *z);
bool complex_zero_p(const complex *z);

double complex_mod(const complex *z);
double complex_angle(const complex *z); // in radians
void complex_to_polar(double *mod, double *angle, const complex *z);
void complex_from_polar(complex *dst, double mod, double angle);

void complex_conj(complex *dst, const complex *z);
void complex_scale_real(complex *z, double f);
void complex_add(complex *dst, const complex *a, const complex *b);
void complex_sub(complex *dst, const complex *a, const complex *b);
void complex_mul(complex *dst, const complex *a, const complex *b);
void complex_div(complex *dst, const complex *a, const complex *b);

void complex_exp(complex *dst, const complex *z);
void complex_ln(complex *dst, const complex *z);
void complex_sin(complex *dst, const complex *z);
void complex_cos(complex *dst, const complex *z);
void complex_tan(complex *dst, const complex *z);
void complex_sqrt(complex *dst, const complex *z);
// Two real numbers stay real: a negative base with a broken exponent gives NaN.
void complex_pow(complex *dst, const complex *a, const complex *b);

// The text, for g_free. Each format prints one number in the manner of printf; `unit` is 'i' or 'j'.
char *complex_to_string(const complex *z, const char *re_format, const char *im_format, char unit);
// Reads numbers in the user's locale and fills `unit` with the letter found, 'i' for a real number. Returns 0, or -1 when
// the text is no complex number.
int complex_from_string(complex *dst, const char *text, char *unit);

G_END_DECLS
