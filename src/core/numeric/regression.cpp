/*
 * Fits by least squares through the normal equations: regression() turns the numbers into Wide
 * columns, sums up their products, has matrix_solve find the coefficients and, if the caller wants
 * statistics, lets stat_fill derive them from the same columns and products. The linear,
 * exponential and logarithmic fits differ only in the functions that convert the numbers on the
 * way in and the coefficients on the way out. A RegressionStat owns three arrays and may be used
 * for several fits, since each valid call clears it first. The determinant and the inverse at the
 * end copy plain rows into a Matrix for the same matrix code.
 */
#include "core/numeric/regression.h"

#include "base/memory.h"
#include "core/numeric/matrix.h"

#include <algorithm>

// Frees the arrays and zeroes the rest, so that clearing twice, or destroying after clearing,
// frees nothing twice.
static void stat_clear(RegressionStat *stat)
{
    g_free(stat->std_errors);
    g_free(stat->t_values);
    g_free(stat->x_means);
    *stat = {};
}

RegressionStat *regression_stat_new(void)
{
    // Must be zeroed: the first fit clears the struct before filling it and would otherwise free
    // random pointers.
    return g_new0(RegressionStat, 1);
}

void regression_stat_destroy(RegressionStat *regression_stat)
{
    g_return_if_fail(regression_stat != NULL);
    stat_clear(regression_stat);
    g_free(regression_stat);
}

static Wide product_sum(const Column &xs, const Column &ys)
{
    return wide_sum(int(xs.size()), [&](int i) { return xs[i] * ys[i]; });
}

// `products` holds the sums of products of each two predictors, `res` the coefficients. Returns `status`, or a worse one
// when there are no standard errors.
static RegressionStatus stat_fill(RegressionStat *stat, const std::vector<Column> &xss, const Column &ys, bool affine,
                                  const Matrix &products, const Column &res, RegressionStatus status)
{
    // Here `dim` counts the column of ones as well, unlike the `dim` of regression().
    const int dim = int(xss.size()), n = int(ys.size());
    const Wide y_mean = wide_mean(ys.data(), n), y_squares = product_sum(ys, ys);
    // With a constant in the fit, the variation is measured from the mean of y, without one from
    // 0.
    const Wide total = !affine ? y_squares : wide_sum(n, [&](int i) { return (ys[i] - y_mean) * (ys[i] - y_mean); });
    Wide residual = wide_sum(n, [&](int i) {
        Wide rest = ys[i];
        for (int k = 0; k < dim; k++)
            rest -= res[k] * xss[k][i];
        return rest * rest;
    });
    // A fit that misses each y by less than a double can tell is perfect.
    if (n == dim || residual.high <= y_squares.high * 0x1p-102)
        residual = 0;
    // When y does not vary at all, nothing is left to explain, and the fit counts as perfect.
    const Wide unexplained = total.high == 0 ? 0 : residual / total;

    // The constant takes no degree of freedom from the regression. With 2 predictors, a constant
    // and 10 rows, `dim` is 3, which gives 2 for the regression, 7 for the residual and 9 in
    // total.
    stat->df_regression = affine ? dim - 1 : dim;
    stat->df_residual = n - dim;
    stat->df_total = stat->df_regression + stat->df_residual;
    const auto per_degree = [](const Wide &x, int degrees) { return degrees == 0 ? 0 : double(x / degrees); };

    stat->ss_regression = double(total - residual);
    stat->ss_residual = double(residual);
    stat->ss_total = double(total);
    stat->ms_regression = per_degree(total - residual, stat->df_regression);
    stat->ms_residual = per_degree(residual, stat->df_residual);
    stat->residual_variance = stat->ms_residual;
    stat->r_squared = double(1 - unexplained);
    // The division is sound because n == dim has set the residual to 0 above: whenever something
    // is unexplained, df_residual is at least 1.
    stat->adj_r_squared = unexplained.high == 0 ? 1 : double(1 - unexplained * (n - 1) / stat->df_residual);
    stat->f_statistic = unexplained.high == 0
                            ? HUGE_VAL
                            : double((1 - unexplained) / stat->df_regression / unexplained * stat->df_residual);
    stat->y_mean = double(y_mean);
    stat->y_stddev = std::sqrt(double(total / n));

    stat->std_errors = g_new0(double, dim);
    stat->t_values = g_new0(double, dim);
    stat->x_means = g_new0(double, dim);
    // Decomposed here because matrix_solve passes back only the solution, while the standard
    // errors need the inverse.
    const Decomposition d = matrix_decompose(products, COMPUTED_BITS);
    if (!regression_has_result(d.status))
        status = d.status;
    for (int i = 0; i < dim; i++) {
        stat->x_means[i] = double(wide_mean(xss[i].data(), n));
        if (regression_has_result(d.status)) {
            // The variance of coefficient i is the residual variance times element i of the
            // inverse's diagonal. In exact arithmetic that element is positive, so a negative one
            // means that rounding has swamped the matrix; the standard error then stays 0.
            const double factor = matrix_inverse_column(d, i)[i].high;
            if (factor < 0)
                status = REGRESSION_TOO_SINGULAR;
            else
                stat->std_errors[i] = std::sqrt(stat->residual_variance * factor);
        }
        // Also the outcome of a perfect fit, whose standard errors are 0.
        stat->t_values[i] = stat->std_errors[i] == 0 ? HUGE_VAL : double(res[i] / stat->std_errors[i]);
    }
    return status;
}

static Wide same(double x)
{
    return x;
}
static double same_back(const Wide &x)
{
    return double(x);
}

static Wide logarithm(double x)
{
    return wide_log(x);
}

static double exponential(const Wide &x)
{
    // The exponential of high + low is exp(high) * exp(low), and for so small a low part exp(low)
    // is 1 + low.
    return std::exp(x.high) * (1 + x.low);
}

// A linear fit of the numbers as `of_x` and `of_y` give them; numbers for which these have no result are invalid.
static RegressionStatus regression(const double *const *xss, int dim, const double *ys, int n, bool affine, double *res,
                                   RegressionStat *stat, Wide (*of_x)(double), Wide (*of_y)(double),
                                   double (*of_result)(const Wide &))
{
    // These two checks come before the statistics are cleared, so a call that fails them leaves
    // `stat` as it was. Later failures leave it empty, not with the figures of an earlier fit.
    g_return_val_if_fail(dim >= 1, REGRESSION_INVALID_DIMENSIONS);
    g_return_val_if_fail(n >= 1, REGRESSION_INVALID_DIMENSIONS);
    if (stat)
        stat_clear(stat);

    constexpr uint64_t FEW_BYTES = 4 << 20;
    // Room for the predictors, the column of ones and y. The factors are widened to 64 bits first,
    // as their product can exceed an int. Small fits skip the question about memory.
    if (const uint64_t size = sizeof(Wide) * uint64_t(n) * uint64_t(dim + 2);
        size > FEW_BYTES && !memory_suffices(size))
        return REGRESSION_INVALID_DIMENSIONS;

    std::vector<Column> columns;
    // The constant is treated as the coefficient of a predictor that is 1 in each row. It comes
    // first, so its coefficient lands in res[0].
    if (affine)
        columns.emplace_back(n, 1);
    for (int i = 0; i < dim; i++)
        std::transform(xss[i], xss[i] + n, columns.emplace_back(n).begin(), of_x);
    Column y_column(n);
    std::transform(ys, ys + n, y_column.begin(), of_y);

    const auto is_finite = [](const Column &numbers) {
        return std::all_of(numbers.begin(), numbers.end(), [](const Wide &x) { return std::isfinite(x.high); });
    };
    const int count = int(columns.size());
    if (!is_finite(y_column) || !std::all_of(columns.begin(), columns.end(), is_finite))
        return REGRESSION_INVALID_DATA;
    if (count > n)
        return REGRESSION_NOT_ENOUGH_DATA; // known before the products, for which thousands of predictors have no room

    Matrix products(count, Column(count));
    Column y_products(count), solution;
    for (int i = 0; i < count; i++) {
        y_products[i] = product_sum(columns[i], y_column);
        // The matrix is symmetric, so each sum is computed once and stored twice: 6 sums for 3
        // columns instead of 9.
        for (int j = 0; j <= i; j++)
            products[i][j] = products[j][i] = product_sum(columns[i], columns[j]);
    }
    // Finite numbers can still have products beyond the range, such as 1e200 squared.
    if (!is_finite(y_products) || !std::all_of(products.begin(), products.end(), is_finite))
        return REGRESSION_INVALID_DATA;

    const RegressionStatus status = matrix_solve(products, y_products, &solution);
    // Some statuses other than full success still come with coefficients. For those without, `res`
    // stays untouched.
    if (!regression_has_result(status))
        return status;
    // `res` needs dim + 1 places even without a constant; the first then gets the converted 0,
    // which is 0 for a linear fit and 1, the neutral factor, for an exponential one. The next line
    // overwrites it if there is a constant.
    res[0] = of_result(0);
    std::transform(solution.begin(), solution.end(), res + (affine ? 0 : 1), of_result);
    // The statistics get the solution before conversion, so those of an exponential fit describe
    // the logarithms of y.
    return stat ? stat_fill(stat, columns, y_column, affine, products, solution, status) : status;
}

RegressionStatus linear_regression(const double *const *xss, int dim, const double *ys, int n, bool affine, double *res,
                                   RegressionStat *stat)
{
    return regression(xss, dim, ys, n, affine, res, stat, same, same, same_back);
}

RegressionStatus exponential_regression(const double *const *xss, int dim, const double *ys, int n, bool affine,
                                        double *res, RegressionStat *stat)
{
    // Fits ln y = ln b + x ln m and converts the coefficients back, so y = 3 * 2^x gives 3 and 2.
    return regression(xss, dim, ys, n, affine, res, stat, same, logarithm, exponential);
}

RegressionStatus logarithmic_regression(const double *const *xss, int dim, const double *ys, int n, bool affine,
                                        double *res, RegressionStat *stat)
{
    // Only the predictors become logarithms, so the coefficients need no conversion: y = b + m ln
    // x.
    return regression(xss, dim, ys, n, affine, res, stat, logarithm, same, same_back);
}

static Matrix matrix_from(const double *const *rows, int n)
{
    Matrix result;
    for (int i = 0; i < n; i++)
        result.emplace_back(rows[i], rows[i] + n);
    return result;
}

double matrix_determinant(const double *const *A, int n)
{
    // The inner call goes to the overload that takes a Matrix.
    return n > 0 ? double(matrix_determinant(matrix_from(A, n))) : 0;
}

bool matrix_invert(double *const *A, int n)
{
    if (n <= 0)
        return false;
    // Works on a copy, so that `A` can be overwritten column by column below, and is unchanged
    // when there is no inverse.
    const Decomposition d = matrix_decompose(matrix_from(A, n), GIVEN_BITS);
    if (!regression_has_result(d.status))
        return false;
    for (int i = 0; i < n; i++) {
        // Column i of the inverse fills column i of `A`, across the rows.
        const Column column = matrix_inverse_column(d, i);
        for (int row = 0; row < n; row++)
            A[row][i] = double(column[row]);
    }
    return true;
}
