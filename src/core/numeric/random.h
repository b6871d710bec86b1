// Random numbers: one uniform source, and variates of many distributions drawn from it.
//
// The source is the system's entropy device. With the environment variable QUADREL_PRNG_SEED set, to any text, the
// whole process draws from a generator seeded with that text, and every run gives the same numbers. The choice is made
// at the first draw. Call these functions from the main thread only.

#pragma once

#include <glib.h>

G_BEGIN_DECLS

// Uniform within [0, 1).
double random_01(void);

double random_normal(void); // mean 0, standard deviation 1
double random_lognormal(double zeta, double sigma);
double random_gaussian_tail(double a, double sigma); // a normal variate, given that it is at least `a`
double random_exponential(double b);                 // mean b
double random_gamma(double a, double b);             // shape a, scale b
double random_chisq(double nu);
double random_tdist(double nu);
double random_fdist(double nu1, double nu2);
double random_beta(double a, double b);
double random_cauchy(double a);
double random_weibull(double a, double b); // scale a, shape b
double random_laplace(double a);
double random_logistic(double a);
double random_rayleigh(double sigma);
double random_rayleigh_tail(double a, double sigma); // a Rayleigh variate, given that it is at least `a`
double random_pareto(double a, double b);            // exponent a, smallest value b
double random_gumbel1(double a, double b);
double random_gumbel2(double a, double b);
double random_exppow(double a, double b);
double random_landau(void);
double random_levy(double scale, double alpha); // stable, 0 < alpha <= 2
double random_levy_skew(double scale, double alpha, double beta);

double random_bernoulli(double p);
double random_binomial(double p, int trials);
double random_negbinom(double p, int failures);
double random_geometric(double p); // 1, 2, ...: the trial that succeeds
double random_poisson(double lambda);
double random_logarithmic(double p);
double random_hypergeometric(unsigned na, unsigned nb, unsigned t); // of the first kind, among t drawn

// Two densities that their generators need, for the worksheet.
double random_laplace_pdf(double x, double a);
double random_exppow_pdf(double x, double a, double b);

G_END_DECLS
