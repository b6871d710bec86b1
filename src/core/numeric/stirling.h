// What Stirling's formula leaves out, which is all that binomial, gamma and beta probabilities need of the factorials:
// their large parts cancel on paper, so that no digits are lost computing them.

#pragma once

// log(n!) - log(sqrt(2 pi n) (n/e)^n), for any n > 0; 0 for n = 0, where the formula has no value.
double stirling_error(double n);

// The derivative of `logfbit` of that order, which is 1, 3, 5 or 7, at x > -1.
double logfbit_derivative(double x, int order);

// 1/i + x/(i + d) + x^2/(i + 2d) + ..., for x < 1.
double log_continued_fraction(double x, double i, double d);
