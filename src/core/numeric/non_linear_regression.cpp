/*
 * Fits the parameters of a model to measured points by damped least squares, the
 * Levenberg-Marquardt method. At the current parameters look_around() fills the matrix of slope
 * products and the descent vector; each round solves the damped system for a step and tries it.
 * Accepted steps go to `par` at once, so a later failure leaves the last accepted ones there,
 * while `chi` and `errors` are written only on success.
 */
#include "core/numeric/matrix.h"
#include "core/numeric/regression.h"

#include <algorithm>

RegressionStatus non_linear_regression(RegressionFunction f, const double *const *xvecs, double *par, const double *ys,
                                       const double *sigmas, int x_dim, int p_dim, double *chi, double *errors)
{
    RegressionStatus status = REGRESSION_OK; // of the model, once it fails
    const auto weight = [=](int k) { return sigmas ? 1 / sigmas[k] : 1; };
    const auto model = [&](const std::vector<double> &params) {
        std::vector<double> values(x_dim);
        // After a failure the remaining values stay 0, so check `status` before using what depends
        // on them.
        for (int k = 0; k < x_dim && status == REGRESSION_OK; k++) {
            status = f(xvecs[k], params.data(), &values[k]);
            values[k] *= weight(k);
        }
        return values;
    };
    const auto chi_squared = [&](const std::vector<double> &values) {
        return double(wide_sum(x_dim, [&](int k) {
            const Wide rest = Wide(ys[k]) * weight(k) - values[k];
            return rest * rest;
        }));
    };

    std::vector<double> params(par, par + p_dim);
    Matrix slopes_products(p_dim, Column(p_dim));
    Column descent(p_dim); // half the slope of chi squared, downwards
    const auto look_around = [&] {
        std::vector<std::vector<double>> slopes;
        for (int i = 0; i < p_dim; i++) {
            std::vector<double> beside = params;
            beside[i] = params[i] + 0.01;
            std::vector<double> above = model(beside);
            beside[i] = params[i] - 0.01;
            const std::vector<double> below = model(beside);
            // Halved central difference: for chi squared p * p at p = 3 it is (8.9401 - 9.0601) /
            // 0.04 = -3.
            descent[i] = (chi_squared(below) - chi_squared(above)) / 0.04;
            for (int k = 0; k < x_dim; k++)
                above[k] = (above[k] - below[k]) / 0.02;
            slopes.push_back(std::move(above));
            // Only slopes up to i exist yet; symmetry fills the other half.
            for (int j = 0; j <= i; j++)
                slopes_products[i][j] = slopes_products[j][i] =
                    wide_sum(x_dim, [&](int k) { return Wide(slopes[i][k]) * slopes[j][k]; });
        }
    };

    double now = chi_squared(model(params)), damping = 0.001;
    if (status == REGRESSION_OK && !std::isfinite(now))
        return REGRESSION_INVALID_DATA;
    look_around();
    for (int round = 0; round < 200 && status == REGRESSION_OK; round++) {
        Matrix damped = slopes_products;
        // More damping means a shorter step, turned towards plain descent.
        for (int i = 0; i < p_dim; i++)
            damped[i][i] *= 1 + damping;
        Column step;
        if (const RegressionStatus solved = matrix_solve(damped, descent, &step))
            return solved;
        std::vector<double> candidate = params;
        for (int i = 0; i < p_dim; i++)
            candidate[i] += double(step[i]);
        const double then = chi_squared(model(candidate));
        if (status != REGRESSION_OK)
            break;
        // Negated so that a NaN is refused too. The parameters have not moved, so the slopes still
        // hold for the next try.
        if (!(then <= now + 0.005)) {
            damping *= 10;
            continue;
        }
        const bool arrived = std::fabs(now - then) < 0.01;
        params = std::move(candidate);
        std::copy(params.begin(), params.end(), par);
        now = then;
        damping /= 10;
        look_around();
        if (arrived)
            break;
    }
    if (status != REGRESSION_OK)
        return status;

    *chi = now;
    // A parameter without influence on the model has slope 0 and gets -1 instead of a division by
    // 0.
    for (int i = 0; i < p_dim; i++) {
        const double square = double(slopes_products[i][i]);
        errors[i] = square == 0 ? -1 : 1 / std::sqrt(square);
    }
    return REGRESSION_OK;
}
