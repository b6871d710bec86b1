// Statistics of a plain list of numbers: each function reduces `n` numbers, or `n` pairs, to one.
//
// All return 0 with the result in `*res`, or 1 when the list has no such statistic; `*res` is then left alone. The
// lists stay with the caller and are changed only by the functions named `_nonconst`, which may sort them.
//
// "pop" takes the numbers for the whole population, "est" for a sample from which the population's figure is estimated.
//
// Included by modules: plain C.

#pragma once

#include <glib.h>

G_BEGIN_DECLS

// Sums. An empty list sums up to 0, and its product is 1.
int range_count(const double *xs, int n, double *res);
int range_sum(const double *xs, int n, double *res);
double sum_of_magnitudes(const double *xs, int n);
int range_sumsq(const double *xs, int n, double *res);
int range_hypot(const double *xs, int n, double *res);           // the root of the sum of squares
int range_product(const double *xs, int n, double *res);         // steps beyond the range of a double do no harm
int range_product_or_zero(const double *xs, int n, double *res); // 0 for an empty list, as worksheets have it
// (k1 + k2 + ...)! / (k1! k2! ...) of the whole parts; none when a number is negative.
int range_multinomial(const double *xs, int n, double *res);

// Means. An empty list has none; the last two want every number above 0.
int range_average(const double *xs, int n, double *res);
int range_harmonic_mean(const double *xs, int n, double *res);
int range_geometric_mean(const double *xs, int n, double *res);

int range_min(const double *xs, int n, double *res);
int range_max(const double *xs, int n, double *res);
int range_min_or_zero(const double *xs, int n, double *res); // 0 for an empty list, as worksheets have it
int range_max_or_zero(const double *xs, int n, double *res);
int range_minabs(const double *xs, int n, double *res);
int range_maxabs(const double *xs, int n, double *res);

// How far the numbers lie from their mean.
int range_avedev(const double *xs, int n, double *res); // the mean distance
int range_devsq(const double *xs, int n, double *res);  // the sum of squares; 0 for an empty list
int range_var_pop(const double *xs, int n, double *res);
int range_var_est(const double *xs, int n, double *res);
int range_stddev_pop(const double *xs, int n, double *res);
int range_stddev_est(const double *xs, int n, double *res);

// Shape. None when all numbers are equal, or when there are too few for an estimate: 3 for skewness, 4 for kurtosis.
// The kurtosis is that above a normal distribution's.
int range_skew_pop(const double *xs, int n, double *res);
int range_skew_est(const double *xs, int n, double *res);
int range_kurtosis_m3_pop(const double *xs, int n, double *res);
int range_kurtosis_m3_est(const double *xs, int n, double *res);

// Order. `f` runs from 0, the smallest number, to 1, the largest; between two numbers it interpolates. `k` counts
// from 0, the smallest.
int range_fractile_inter(const double *xs, int n, double *res, double f);
int range_fractile_inter_nonconst(double *xs, int n, double *res, double f);
int range_median_inter(const double *xs, int n, double *res);
int range_median_inter_nonconst(double *xs, int n, double *res);
int range_min_k(const double *xs, int n, double *res, int k);
int range_min_k_nonconst(double *xs, int n, double *res, int k);
// The most frequent number; of several, the one that was first to reach that count. None when no number comes twice.
int range_mode(const double *xs, int n, double *res);

// Pairs. The correlations want both lists to vary.
int range_covar(const double *xs, const double *ys, int n, double *res);
int range_correl_pop(const double *xs, const double *ys, int n, double *res);
int range_correl_est(const double *xs, const double *ys, int n, double *res);
int range_rsq_pop(const double *xs, const double *ys, int n, double *res);
int range_rsq_est(const double *xs, const double *ys, int n, double *res);

// All texts in their order as one new text, for g_free.
int range_concatenate(const char *const *texts, int n, char **res);

G_END_DECLS
