// Least-squares fits, and the small matrices behind them.
//
// A set of predictors is an array of `dim` columns of `n` numbers each; a matrix is an array of rows. Both stay with the
// caller. Work is done with twice the digits of a double, so what a fit loses, it loses to the data and not to rounding.
//
// Included by modules: plain C.

#pragma once

#include <glib.h>
#include <stdbool.h>

G_BEGIN_DECLS

// Callers know these numbers.
typedef enum RegressionStatus {
    REGRESSION_OK = 0,
    REGRESSION_INVALID_DIMENSIONS = 1,
    REGRESSION_INVALID_DATA = 2,
    REGRESSION_NOT_ENOUGH_DATA = 3,
    REGRESSION_NEARLY_SINGULAR = 4, // there is a result: to be read with care
    REGRESSION_TOO_SINGULAR = 5,    // as good as singular: no result
    REGRESSION_SINGULAR = 6
} RegressionStatus;

// How well a fit fits. The arrays have an entry for each coefficient, the intercept's first where the fit has one.
typedef struct RegressionStat {
    double *std_errors;
    double *t_values; // +Inf where the standard error is 0
    double r_squared;
    double adj_r_squared;
    double y_stddev;    // of the population; around 0 for a fit without an intercept
    double f_statistic; // +Inf for a perfect fit
    int df_regression;
    int df_residual;
    int df_total;
    double ss_regression;
    double ss_residual;
    double ss_total;
    double ms_regression;
    double ms_residual;
    double y_mean;
    double *x_means; // 1 for the intercept
    double residual_variance;
} RegressionStat;

RegressionStat *regression_stat_new(void);
void regression_stat_destroy(RegressionStat *stat);

// These fit ys and fill `dim` + 1 results: the intercept, which is 0 when `affine` is false, then a coefficient for each
// predictor. Results are written for the statuses 0 and 4 only. `stat`, from regression_stat_new or null, is then filled
// too; it may have served before.
//
//     linear_regression        y = res[0] + res[1] x1 + res[2] x2 ...
//     exponential_regression   y = res[0] * res[1]^x1 * res[2]^x2 ...    with res[0] = 1 when not affine; every y > 0
//     logarithmic_regression   y = res[0] + res[1] ln x1 + res[2] ln x2 ...    every x > 0
//
// The statistics of an exponential fit are those of the straight fit of ln y.
RegressionStatus linear_regression(const double *const *xss, int dim, const double *ys, int n, bool affine, double *res,
                                   RegressionStat *stat);
RegressionStatus exponential_regression(const double *const *xss, int dim, const double *ys, int n, bool affine,
                                        double *res, RegressionStat *stat);
RegressionStatus logarithmic_regression(const double *const *xss, int dim, const double *ys, int n, bool affine,
                                        double *res, RegressionStat *stat);

// Fits y = a + b ln(s (x - c)), where s is 1 or -1. Fills res[5] with s, a, b, c and the sum of the squared residuals.
// Status 2 when no such curve fits best: for a straight line, or for fewer than three different x or y.
RegressionStatus logarithmic_fit(const double *xs, const double *ys, int n, double *res);

// A model computes *y from one point and the parameters. A status other than 0 ends the fit with that status.
typedef RegressionStatus (*RegressionFunction)(const double *x, const double *params, double *y);

// Improves `par`, `p_dim` parameters that begin as a first guess, until the model comes close to the `x_dim` points.
// `sigmas`, which may be null, are the standard deviations of ys. Fills *chi with the sum of the squared residuals, each
// divided by its sigma, and `errors` with the standard error of each parameter, or -1 where the model no longer heeds it.
// Slopes are taken over 0.02 of a parameter, and the fit ends once the sum changes by less than 0.01: scale the model so
// that both are little.
RegressionStatus non_linear_regression(RegressionFunction f, const double *const *xvecs, double *par, const double *ys,
                                       const double *sigmas, int x_dim, int p_dim, double *chi, double *errors);

// False when the matrix has no inverse that is worth anything; it is then left as it was.
bool matrix_invert(double *const *A, int n);
double matrix_determinant(const double *const *A, int n);

G_END_DECLS
