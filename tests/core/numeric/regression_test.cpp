/*
 * Fits straight lines, exponentials, logarithms and a model given as a function to points with
 * known answers, and checks coefficients, statistics and status codes; the last test does the same
 * for determinants and inverses of matrices. The three fits with several x columns have the same
 * signature, so they go through fit(), which prepares their arguments and marks the result before
 * the call. A RegressionStat is made anew for a table or a case, owned by OwnedStat, and may be
 * left out with nullptr. The curve and model fits and the matrix functions are called directly
 * with plain arrays.
 */
#include "core/numeric/regression.h"

#include "base/own.h"
#include "support/digits.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

using Numbers = std::vector<double>;
using OwnedStat = Owned<RegressionStat, regression_stat_destroy>;
using Regression = decltype(&linear_regression);

// Calls a regression with one pointer for each column of xss. In res, place 0 is for the constant
// and place i + 1 for the coefficient of xss[i], so it is one longer than xss. The marker -12345
// lets a test see whether a failed fit wrote anything. The pointers lead into xss and are good for
// the length of the call.
static RegressionStatus fit(Regression regression, const std::vector<Numbers> &xss, const Numbers &ys, bool affine,
                            Numbers *res, RegressionStat *stat)
{
    std::vector<const double *> columns;
    for (const Numbers &xs : xss)
        columns.push_back(xs.data());
    res->assign(xss.size() + 1, -12345);
    return regression(columns.data(), int(xss.size()), ys.data(), int(ys.size()), affine, res->data(), stat);
}

// Years vary by a thousandth of their size, which costs a fit with plain doubles half of its digits.
TEST(Regression, IsExact)
{
    // Eight points and two columns: 5 degrees of freedom are left with a constant and 6 without
    // one.
    const std::vector<Numbers> xss = {{2000, 2001, 2002, 2003, 2004, 2005, 2006, 2007},
                                      {3.1, 2.9, 4.4, 5.0, 3.7, 6.1, 5.2, 4.8}};
    const Numbers ys = {1.25, 1.5, 1.125, 2.75, 2.5, 4.25, 4.0, 5.5};
    struct {
        const char *name;
        Regression regression;
        // Without a constant res[0] is still filled: 0 for a line, and 1 for an exponential, whose
        // result is res[0] * res[1]^x1 * res[2]^x2, so that a factor of 1 changes nothing.
        bool affine;
        // std_errors lists just the coefficients that were fitted, three with a constant and two
        // without.
        Numbers res, std_errors;
        // With a constant ss_total is taken around the mean of y, 17.794921875 here, and without
        // one around zero, 83.203125. The exponential fits take their sums from ln(y), hence 2.51
        // and 9.01.
        double r_squared, f_statistic, ss_residual, ss_total;
    } const cases[] = {
        {"linear",
         linear_regression,
         true,
         {-1169.991355140187, 0.58522196261682249, 0.081483644859812921},
         {285.00919092504229, 0.14275759250075915, 0.31770637868002986},
         0.88439403124701885,
         19.125181008965266,
         2.0571991822429908,
         17.794921875},
        {"linear through the origin",
         linear_regression,
         false,
         {0, -0.00080871930279590532, 1.018269293079421},
         {0.00095146307488315135, 0.42184577172863735},
         0.89194250293360229,
         24.76299730648583,
         8.9907214356026218,
         83.203125},
        {"exponential",
         exponential_regression,
         true,
         {3.8326717495294408e-184, 1.2350747248993878, 1.054074295439129},
         {111.05114787286348, 0.055624151850405591, 0.12379129923647645},
         0.87559241331752784,
         17.595237490465893,
         0.31232353848229891,
         2.5104862718657841},
        {"exponential without a factor",
         exponential_regression,
         false,
         {1, 0.99959190425242834, 1.4781845874066948},
         {0.00034987932778006036, 0.15512437522328704},
         0.86510378745040436,
         19.239319720685462,
         1.2157582680234497,
         9.0125456085467687},
        {"logarithmic",
         logarithmic_regression,
         true,
         {-9218.7430179939538, 1212.9309642754349, 0.077419869222718953},
         {2266.9536508593148, 298.37747251887106, 1.3955817203767371},
         0.88276706640375753,
         18.825065604944732,
         2.0861508945221975,
         17.794921875},
    };
    const OwnedStat stat(regression_stat_new());
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        Numbers res;
        // The statistics below are worth comparing only after a successful fit, so a failure ends
        // the test.
        ASSERT_EQ(fit(c.regression, xss, ys, c.affine, &res, stat.get()), REGRESSION_OK);
        for (size_t i = 0; i < res.size(); i++)
            EXPECT_DIGITS(res[i], c.res[i]);
        // The number of fitted coefficients; 8 - free is what remains for the residual.
        const size_t free = c.std_errors.size();
        for (size_t i = 0; i < free; i++) {
            EXPECT_DIGITS(stat->std_errors[i], c.std_errors[i]);
            // A t value is the coefficient divided by its standard error, so this product gives
            // the coefficient back. For an exponential fit that is the logarithm of the number in
            // res, so it goes through exp before the comparison.
            const double coefficient = stat->t_values[i] * c.std_errors[i];
            // The index skips a constant that wasn't fitted: with free = 2, i = 0 belongs to
            // res[1], with free = 3 to res[0].
            EXPECT_DIGITS(c.regression == exponential_regression ? std::exp(coefficient) : coefficient,
                          c.res[i + 3 - free]);
        }
        EXPECT_DIGITS(stat->r_squared, c.r_squared);
        EXPECT_DIGITS(stat->f_statistic, c.f_statistic);
        EXPECT_DIGITS(stat->ss_residual, c.ss_residual);
        EXPECT_DIGITS(stat->ss_total, c.ss_total);
        EXPECT_DIGITS(stat->ss_regression, c.ss_total - c.ss_residual);
        // Counts the x columns and not the constant, so it is 2 in all the cases.
        EXPECT_EQ(stat->df_regression, 2);
        EXPECT_EQ(stat->df_residual, int(8 - free));
        EXPECT_DIGITS(stat->residual_variance, c.ss_residual / double(8 - free));
        // The 7 is the number of points less one, and it stays so without a constant. For the
        // first case this is 1 - 0.1156 * 7 / 5 = 0.838.
        EXPECT_DIGITS(stat->adj_r_squared, 1 - (1 - c.r_squared) * 7 / double(8 - free));
    }
}

// When the points lie on the line, the residual has to count as zero, also where it is only the
// rounding of the points, as in 0.1 + 0.3. A leftover of some 1e-17 would make the F statistic
// huge but finite, and the checks for HUGE_VAL would fail. On the level line ss_total vanishes as
// well, and r_squared still has to be 1 and not 0 / 0.
TEST(Regression, KnowsAPerfectFit)
{
    const Numbers xs = {1, 2, 3, 4};
    struct {
        const char *what;
        Numbers ys, res;
    } const cases[] = {
        {"a line", {3, 5, 7, 9}, {1, 2}},
        {"a line but for the rounding of its points", {0.1 + 0.3, 0.2 + 0.3, 0.3 + 0.3, 0.4 + 0.3}, {0.3, 0.1}},
        {"a level line", {0.1, 0.1, 0.1, 0.1}, {0.1, 0}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        const OwnedStat stat(regression_stat_new());
        Numbers res;
        EXPECT_EQ(fit(linear_regression, {xs}, c.ys, true, &res, stat.get()), REGRESSION_OK);
        EXPECT_DIGITS(res[0], c.res[0]);
        EXPECT_DIGITS(res[1], c.res[1]);
        EXPECT_EQ(stat->r_squared, 1);
        EXPECT_EQ(stat->adj_r_squared, 1);
        EXPECT_EQ(stat->f_statistic, HUGE_VAL);
        EXPECT_EQ(stat->std_errors[1], 0);
        // Also for the level line, where both the slope and its error are 0 and a plain division
        // would give NaN.
        EXPECT_EQ(stat->t_values[1], HUGE_VAL);
    }
}

// Each case has to give its own status and leave res as fit() marked it. An exact dependence, such
// as a third column that is the sum of the first two (1 + 3 = 4, 2 + 7 = 9), is told from columns
// that differ by a mere 1e-12. The statistics are left out, so nullptr has to be accepted on these
// ways out.
TEST(Regression, SaysWhyThereIsNoFit)
{
    const Numbers ys = {1, 2, 4, 3, 6};
    struct {
        const char *what;
        Regression regression;
        // One point can't settle the two coefficients of a line. The squares of 1e200 would be
        // 1e400, which a double can't hold, so such data is refused as invalid.
        std::vector<Numbers> xss;
        Numbers ys;
        RegressionStatus status;
    } const cases[] = {
        {"fewer points than coefficients", linear_regression, {{1}}, {2}, REGRESSION_NOT_ENOUGH_DATA},
        {"an x that never changes", linear_regression, {{0.1, 0.1, 0.1, 0.1, 0.1}}, ys, REGRESSION_SINGULAR},
        {"the same x twice", linear_regression, {{1, 2, 3, 4, 5}, {1, 2, 3, 4, 5}}, ys, REGRESSION_SINGULAR},
        {"an x that is the sum of two others",
         linear_regression,
         {{1, 2, 3, 4, 5}, {3, 7, 1, 2, 9}, {4, 9, 4, 6, 14}},
         ys,
         REGRESSION_SINGULAR},
        {"two x that are almost the same",
         linear_regression,
         {{1, 2, 3, 4, 5}, {1, 2, 3, 4, 5 + 1e-12}},
         ys,
         REGRESSION_TOO_SINGULAR},
        {"the logarithm of y = 0", exponential_regression, {{1, 2, 3}}, {1, 0, 3}, REGRESSION_INVALID_DATA},
        {"the logarithm of x < 0", logarithmic_regression, {{1, -2, 3}}, {1, 2, 3}, REGRESSION_INVALID_DATA},
        {"squares beyond a double", linear_regression, {{1e200, 2e200, 3e200}}, {1, 2, 3}, REGRESSION_INVALID_DATA},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        Numbers res;
        EXPECT_EQ(fit(c.regression, c.xss, c.ys, true, &res, nullptr), c.status);
        // Holds for the place of the constant, too: res is one longer than the columns.
        EXPECT_THAT(res, testing::Each(-12345));
    }
    // Close enough for a warning: the result is there.
    Numbers res;
    // The last x differs by 1e-8, ten thousand times the 1e-12 that is refused above, and here res
    // is written in spite of the status.
    EXPECT_EQ(fit(exponential_regression, {{1, 2, 3, 4, 5}, {1, 2, 3, 4, 5 + 1e-8}}, ys, true, &res, nullptr),
              REGRESSION_NEARLY_SINGULAR);
    EXPECT_GT(res[0], 0);
}

// Readings a second apart, as days since 1900.
TEST(Regression, MeasuresHowWellSecondsFit)
{
    // A second is 1 / 86400 of a day, about 1.16e-5, beside an x of 45000.5, so the columns for x
    // and for the constant are almost proportional. Ten readings span far less than 600 and are
    // the harder case.
    for (const int count : {10, 600}) {
        Numbers xs, ys, res;
        for (int i = 0; i < count; i++) {
            xs.push_back(45000.5 + i / 86400.0);
            // Gives 0, 2, 2, 4, 4, 6: one per second with a zigzag on top. For ten readings the
            // slope is 1 + 2.5 / 82.5 = 1.03 and r_squared 0.973, both within the 0.05 allowed.
            ys.push_back(i + i % 2);
        }
        const OwnedStat stat(regression_stat_new());
        // Compares the statuses as numbers, so that the warning passes as well as a clean fit.
        // This depends on the place of REGRESSION_NEARLY_SINGULAR in the enum.
        EXPECT_LE(fit(linear_regression, {xs}, ys, true, &res, stat.get()), REGRESSION_NEARLY_SINGULAR);
        // The slope is per day, so it is divided by the seconds of a day.
        EXPECT_NEAR(res[1] / 86400, 1, 0.05);
        EXPECT_NEAR(stat->r_squared, 1, 0.05);
    }
}

TEST(Regression, FitsLogarithmicCurves)
{
    // Points on y = a + b * ln(sign * (x - c)). The sign must make the argument positive for x
    // from 1 to 6: with c = -1 it is 1 and x = 1 gives ln(2), with c = 8 it is -1 and x = 6 gives
    // ln(2).
    const auto curve = [](double a, double b, double sign, double c) {
        Numbers ys;
        for (int x = 1; x <= 6; x++)
            ys.push_back(a + b * std::log(sign * (x - c)));
        return ys;
    };
    const Numbers xs = {1, 2, 3, 4, 5, 6};
    struct {
        const char *what;
        Numbers ys;
        RegressionStatus status;
        // In the order sign, a, b, c and a last number that is 0 when the points lie on the curve.
        // Empty where no fit is expected, so that the loop over it compares nothing.
        Numbers res;
    } const cases[] = {
        {"beginning left of the data", curve(1, 2, 1, -1), REGRESSION_OK, {1, 1, 2, -1, 0}},
        {"ending right of the data", curve(1, 2, -1, 8), REGRESSION_OK, {-1, 1, 2, 8, 0}},
        {"far away", curve(-3, 5, 1, -100.25), REGRESSION_OK, {1, -3, 5, -100.25, 0}},
        {"a straight line", xs, REGRESSION_INVALID_DATA, {}},
        {"all y the same", {2, 2, 2, 2, 2, 2}, REGRESSION_INVALID_DATA, {}},
        {"only two different y", {1, 1, 1, 2, 2, 2}, REGRESSION_INVALID_DATA, {}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        // logarithmic_fit writes five numbers.
        Numbers res(5);
        ASSERT_EQ(logarithmic_fit(xs.data(), c.ys.data(), 6, res.data()), c.status);
        for (size_t i = 0; i < c.res.size(); i++)
            EXPECT_NEAR(res[i], c.res[i], 1e-12);
    }
}

TEST(Regression, ImprovesTheParametersOfAModel)
{
    const Numbers xs = {0, 1, 2, 3, 4, 5};
    Numbers ys;
    std::vector<const double *> points;
    // The reference matters: &x has to be the address inside xs. With a copy the pointers would
    // dangle after each round.
    for (const double &x : xs) {
        points.push_back(&x);
        ys.push_back(100 * std::exp(-0.5 * x));
    }
    // The model y = params[0] * exp(-params[1] * x). It can refuse parameters by its status, and
    // it does so for a negative rate.
    const RegressionFunction decay = [](const double *x, const double *params, double *y) {
        *y = params[0] * std::exp(-params[1] * *x);
        return params[1] < 0 ? REGRESSION_INVALID_DATA : REGRESSION_OK;
    };
    const Numbers sigmas(6, 0.1);
    // params holds the first guess on the way in and the result on the way out: from 60 and 0.3 to
    // 100 and 0.5.
    double params[] = {60, 0.3}, errors[2], chi;
    ASSERT_EQ(non_linear_regression(decay, points.data(), params, ys.data(), sigmas.data(), 6, 2, &chi, errors),
              REGRESSION_OK);
    EXPECT_NEAR(params[0], 100, 0.05);
    EXPECT_NEAR(params[1], 0.5, 0.001);
    EXPECT_LT(chi, 0.1);
    // The derivative by params[0] is exp(-0.5 * x), its square exp(-x). Over all whole x these add
    // up to 1 / (1 - exp(-1)) = 1.582, so the error is 0.1 / sqrt(1.582) = 0.0795. Six points
    // reach 1.578, a difference far below 0.001.
    EXPECT_NEAR(errors[0], 0.1 / std::sqrt(1 / (1 - std::exp(-1))), 0.001); // of the sum of exp(-x)

    // The model refuses this rate, and its status has to come back to the caller. This call also
    // passes no sigmas.
    params[1] = -1;
    EXPECT_EQ(non_linear_regression(decay, points.data(), params, ys.data(), nullptr, 6, 2, &chi, errors),
              REGRESSION_INVALID_DATA);
}

// The functions take an array of row pointers, and matrix_invert writes the inverse over the rows.
// In the case with a zero at its corner, elimination can't begin with the first row, so rows have
// to be exchanged without losing the sign of the determinant, 1 * 2 * 4 = 8.
TEST(Matrix, HasItsDeterminantAndItsInverse)
{
    using Rows = std::vector<Numbers>;
    struct {
        const char *what;
        Rows rows;
        double determinant;
        Rows inverse; // none for a singular matrix
    } const cases[] = {
        {"one", {{4}}, 4, {{0.25}}},
        {"two", {{1, 2}, {3, 4}}, -2, {{-2, 1}, {1.5, -0.5}}},
        {"diagonal", {{2, 0, 0}, {0, 3, 0}, {0, 0, 4}}, 24, {{0.5, 0, 0}, {0, 1 / 3.0, 0}, {0, 0, 0.25}}},
        {"with a zero at its corner", {{0, 1, 0}, {0, 0, 2}, {4, 0, 0}}, 8, {{0, 0, 0.25}, {1, 0, 0}, {0, 0.5, 0}}},
        {"of fractions",
         {{1, 0.5, 0.3}, {0.5, 0.3, 0.2}, {0.3, 0.2, 0.1}},
         -0.0020000000000000012,
         {{4.999999999999999, -4.9999999999999963, -5.0000000000000032},
          {-4.9999999999999963, -5.0000000000000032, 24.999999999999994},
          {-5.0000000000000032, 24.999999999999994, -24.99999999999998}}},
        {"singular", {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}, 0, {}},
        {"singular by rounded numbers", {{0.1, 0.3, 0.7}, {0.2, 0.6, 1.4}, {5, 1, 3}}, 0, {}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        // A copy, because the inverse replaces it and the cases are const.
        Rows rows = c.rows;
        std::vector<double *> pointers;
        for (Numbers &row : rows)
            pointers.push_back(row.data());
        const int n = int(rows.size());
        // Must leave the rows as they are, since the inversion after it works on the same ones.
        EXPECT_DIGITS(matrix_determinant(pointers.data(), n), c.determinant);
        ASSERT_EQ(matrix_invert(pointers.data(), n), !c.inverse.empty());
        // A singular matrix has to come out of the failed inversion unchanged.
        const Rows &expected = c.inverse.empty() ? c.rows : c.inverse;
        for (int i = 0; i < n; i++)
            for (int j = 0; j < n; j++)
                EXPECT_DIGITS(rows[i][j], expected[i][j]);
    }
}
