// Probability distributions: densities (d...), cumulative probabilities (p...) and quantiles (q...).
//
// Every function is pure. Parameters that make no distribution, and probabilities outside [0, 1], give `qdl_nan`; a NaN
// among the arguments comes through. Scales are scales, not rates. The flags:
//   log_density  the natural logarithm of the density is wanted
//   lower        the probability is P[X <= x]; otherwise it is P[X > x]
//   log_prob     the probability is given, or wanted, as its natural logarithm
// Results are right to 13 digits, with one exception: gamma, chi-square and Poisson probabilities for shapes above
// 10,000 and x within 1 % of the shape are an approximation, with 7 digits near the mean and fewer in the tails. Ask
// for the tail that is small, or for logarithms: 1 minus the other tail has lost its digits.
//
// Discrete densities are 0 between the whole numbers, and most of them warn there; within 1e-7 of one they take it.

#pragma once

#include <glib.h>

G_BEGIN_DECLS

double dnorm(double x, double mu, double sigma, gboolean log_density);
double pnorm(double x, double mu, double sigma, gboolean lower, gboolean log_prob);
double qnorm(double p, double mu, double sigma, gboolean lower, gboolean log_prob);

// The logarithm is normal. At x <= 0 the result is 0, whatever the flags.
double plnorm(double x, double logmean, double logsd, gboolean lower, gboolean log_prob);
double qlnorm(double p, double logmean, double logsd, gboolean lower, gboolean log_prob);

double dweibull(double x, double shape, double scale, gboolean log_density);
double pweibull(double x, double shape, double scale, gboolean lower, gboolean log_prob);

double dexp(double x, double scale, gboolean log_density);
double pexp(double x, double scale, gboolean lower, gboolean log_prob);

double dcauchy(double x, double location, double scale, gboolean log_density);
double pcauchy(double x, double location, double scale, gboolean lower, gboolean log_prob);

double dgamma(double x, double shape, double scale, gboolean log_density);
double pgamma(double x, double alpha, double scale, gboolean lower, gboolean log_prob);
double qgamma(double p, double alpha, double scale, gboolean lower, gboolean log_prob);

double pchisq(double x, double df, gboolean lower, gboolean log_prob);
double qchisq(double p, double df, gboolean lower, gboolean log_prob);

double dbeta(double x, double a, double b, gboolean log_density);
double pbeta(double x, double a, double b, gboolean lower, gboolean log_prob);
double qbeta(double p, double a, double b, gboolean lower, gboolean log_prob);

// Student's t.
double dt(double x, double n, gboolean log_density);
double pt(double x, double n, gboolean lower, gboolean log_prob);
double qt(double p, double n, gboolean lower, gboolean log_prob); // n >= 1

double pf(double x, double df1, double df2, gboolean lower, gboolean log_prob);
double qf(double p, double df1, double df2, gboolean lower, gboolean log_prob);

// Successes among n trials.
double dbinom(double x, double n, double p, gboolean log_density);
double pbinom(double x, double n, double p, gboolean lower, gboolean log_prob);
double qbinom(double p, double n, double pr, gboolean lower, gboolean log_prob);

// Failures before the n-th success; n need not be whole.
double dnbinom(double x, double n, double p, gboolean log_density);
double pnbinom(double x, double n, double p, gboolean lower, gboolean log_prob);
double qnbinom(double p, double n, double pr, gboolean lower, gboolean log_prob);

// Failures before the first success.
double dgeom(double x, double p, gboolean log_density);
double pgeom(double x, double p, gboolean lower, gboolean log_prob);

double dpois(double x, double lambda, gboolean log_density);
double ppois(double x, double lambda, gboolean lower, gboolean log_prob);
double qpois(double p, double lambda, gboolean lower, gboolean log_prob);

// White items among n drawn from r white and b black ones.
double dhyper(double x, double r, double b, double n, gboolean log_density);
double phyper(double x, double r, double b, double n, gboolean lower, gboolean log_prob);

G_END_DECLS
