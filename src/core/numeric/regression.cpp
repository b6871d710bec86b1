#include "core/numeric/regression.h"

#include "core/numeric/wide.h"

#include <algorithm>
#include <cfloat>
#include <numeric>
#include <vector>

using Column = std::vector<Wide>;
using Matrix = std::vector<Column>; // rows

// What a subtraction leaves below this part of its operands is rounding error: the data had their digits before it.
static const double noise = 0x1p-90;

static Matrix matrix_from(const double *const *rows, int n)
{
    Matrix result;
    for (int i = 0; i < n; i++)
        result.emplace_back(rows[i], rows[i] + n);
    return result;
}

static Wide determinant_of_two(const Matrix &a)
{
    const Wide product = a[0][0] * a[1][1], determinant = product - a[1][0] * a[0][1];
    return std::fabs(determinant.high) <= std::fabs(product.high) * noise ? 0 : determinant;
}

// A matrix taken apart into a lower and an upper triangle, its rows first scaled and then exchanged.
struct Decomposition {
    Matrix triangles;
    std::vector<int> order;    // of the rows
    std::vector<double> scale; // of each row, before the exchange: a power of 2 by which it was divided
    Wide determinant;          // 0 for a singular matrix
    RegressionStatus status;
};

static Decomposition decompose(Matrix a)
{
    const int n = int(a.size());
    Decomposition result;
    result.status = REGRESSION_SINGULAR;

    Wide determinant = 1;
    for (Column &row : a) {
        double largest = 0;
        for (const Wide &x : row)
            largest = std::max(largest, std::fabs(x.high));
        if (largest == 0)
            return result;
        int exponent;
        std::frexp(std::sqrt(largest), &exponent);
        const double scale = std::ldexp(1, exponent);
        for (Wide &x : row)
            x = {x.high / scale, x.low / scale};
        determinant *= scale;
        result.scale.push_back(scale);
    }
    result.order.resize(n);
    std::iota(result.order.begin(), result.order.end(), 0);

    // How large the numbers were of which an element is the sum.
    std::vector<std::vector<double>> sizes(n);
    for (int row = 0; row < n; row++)
        for (const Wide &x : a[row])
            sizes[row].push_back(std::fabs(x.high));

    double largest_pivot = 0, smallest_pivot = DBL_MAX;
    for (int i = 0; i < n; i++) {
        int best = i;
        for (int row = i; row < n; row++) {
            if (std::fabs(a[row][i].high) <= sizes[row][i] * noise)
                a[row][i] = 0;
            if (std::fabs(a[row][i].high) > std::fabs(a[best][i].high))
                best = row;
        }
        const double pivot = std::fabs(a[best][i].high);
        if (pivot == 0)
            return result;
        largest_pivot = std::max(largest_pivot, pivot);
        smallest_pivot = std::min(smallest_pivot, pivot);
        if (best != i) {
            std::swap(a[i], a[best]);
            std::swap(sizes[i], sizes[best]);
            std::swap(result.order[i], result.order[best]);
            determinant = -determinant;
        }
        determinant *= a[i][i];
        for (int row = i + 1; row < n; row++) {
            a[row][i] /= a[i][i];
            for (int column = i + 1; column < n; column++) {
                const Wide part = a[row][i] * a[i][column];
                a[row][column] -= part;
                sizes[row][column] += std::fabs(part.high);
            }
        }
    }
    result.triangles = std::move(a);
    result.determinant = determinant;

    const double lost_bits = std::log2(largest_pivot) - std::log2(smallest_pivot);
    result.status = lost_bits > 39.75 ? REGRESSION_TOO_SINGULAR
                  : lost_bits > 26.5  ? REGRESSION_NEARLY_SINGULAR
                                      : REGRESSION_OK;
    return result;
}

static bool has_result(RegressionStatus status)
{
    return status == REGRESSION_OK || status == REGRESSION_NEARLY_SINGULAR;
}

static Column substitute(const Decomposition &d, const Column &b)
{
    const int n = int(b.size());
    Column x(n);
    for (int i = 0; i < n; i++) {
        x[i] = b[d.order[i]] / d.scale[d.order[i]];
        for (int j = 0; j < i; j++)
            x[i] -= d.triangles[i][j] * x[j];
    }
    for (int i = n - 1; i >= 0; i--) {
        for (int j = i + 1; j < n; j++)
            x[i] -= d.triangles[i][j] * x[j];
        x[i] /= d.triangles[i][i];
    }
    return x;
}

// Column i of the inverse.
static Column inverse_column(const Decomposition &d, int i)
{
    Column unit(d.order.size());
    unit[i] = 1;
    return substitute(d, unit);
}

static RegressionStatus linear_solve(const Matrix &a, const Column &b, Column *res)
{
    if (a.empty())
        return REGRESSION_NOT_ENOUGH_DATA;
    if (a.size() <= 2) {
        const Wide determinant = a.size() == 1 ? a[0][0] : determinant_of_two(a);
        if (determinant.high == 0)
            return REGRESSION_SINGULAR;
        if (a.size() == 1)
            *res = {b[0] / determinant};
        else
            *res = {(a[1][1] * b[0] - a[0][1] * b[1]) / determinant, (a[0][0] * b[1] - a[1][0] * b[0]) / determinant};
        return REGRESSION_OK;
    }
    const Decomposition d = decompose(a);
    if (has_result(d.status))
        *res = substitute(d, b);
    return d.status;
}

double matrix_determinant(const double *const *A, int n)
{
    if (n <= 0)
        return 0;
    if (n == 1)
        return A[0][0];
    const Matrix a = matrix_from(A, n);
    return double(n == 2 ? determinant_of_two(a) : decompose(a).determinant);
}

bool matrix_invert(double *const *A, int n)
{
    if (n <= 0)
        return false;
    const Decomposition d = decompose(matrix_from(A, n));
    if (!has_result(d.status))
        return false;
    for (int i = 0; i < n; i++) {
        const Column column = inverse_column(d, i);
        for (int row = 0; row < n; row++)
            A[row][i] = double(column[row]);
    }
    return true;
}

static void stat_clear(RegressionStat *stat)
{
    g_free(stat->std_errors);
    g_free(stat->t_values);
    g_free(stat->x_means);
    *stat = {};
}

RegressionStat *regression_stat_new(void)
{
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
    const int dim = int(xss.size()), n = int(ys.size());
    const Wide y_mean = wide_mean(ys.data(), n), y_squares = product_sum(ys, ys);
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
    const Wide unexplained = total.high == 0 ? 0 : residual / total;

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
    stat->adj_r_squared = unexplained.high == 0 ? 1 : double(1 - unexplained * (n - 1) / stat->df_residual);
    stat->f_statistic = unexplained.high == 0 ? HUGE_VAL
                      : double((1 - unexplained) / stat->df_regression / unexplained * stat->df_residual);
    stat->y_mean = double(y_mean);
    stat->y_stddev = std::sqrt(double(total / n));

    stat->std_errors = g_new0(double, dim);
    stat->t_values = g_new0(double, dim);
    stat->x_means = g_new0(double, dim);
    const Decomposition d = decompose(products);
    if (!has_result(d.status))
        status = d.status;
    for (int i = 0; i < dim; i++) {
        stat->x_means[i] = double(wide_mean(xss[i].data(), n));
        if (has_result(d.status)) {
            const double factor = inverse_column(d, i)[i].high;
            if (factor < 0)
                status = REGRESSION_TOO_SINGULAR;
            else
                stat->std_errors[i] = std::sqrt(stat->residual_variance * factor);
        }
        stat->t_values[i] = stat->std_errors[i] == 0 ? HUGE_VAL : double(res[i] / stat->std_errors[i]);
    }
    return status;
}

static Wide same(double x) { return x; }
static double same_back(const Wide &x) { return double(x); }

static Wide logarithm(double x)
{
    const long double log = std::log((long double)x); // has some more digits on many machines
    const double high = double(log);
    return {high, double(log - high)};
}

static double exponential(const Wide &x) { return std::exp(x.high) * (1 + x.low); }

// A linear fit of the numbers as `of_x` and `of_y` give them; numbers for which these have no result are invalid.
static RegressionStatus regression(const double *const *xss, int dim, const double *ys, int n, bool affine, double *res,
                                   RegressionStat *stat, Wide (*of_x)(double), Wide (*of_y)(double),
                                   double (*of_result)(const Wide &))
{
    g_return_val_if_fail(dim >= 1, REGRESSION_INVALID_DIMENSIONS);
    g_return_val_if_fail(n >= 1, REGRESSION_INVALID_DIMENSIONS);
    if (stat)
        stat_clear(stat);

    std::vector<Column> columns;
    if (affine)
        columns.emplace_back(n, 1);
    for (int i = 0; i < dim; i++)
        std::transform(xss[i], xss[i] + n, columns.emplace_back(n).begin(), of_x);
    Column y_column(n);
    std::transform(ys, ys + n, y_column.begin(), of_y);

    const int count = int(columns.size());
    Matrix products(count, Column(count));
    Column y_products(count), solution;
    for (int i = 0; i < count; i++) {
        y_products[i] = product_sum(columns[i], y_column);
        for (int j = 0; j <= i; j++)
            products[i][j] = products[j][i] = product_sum(columns[i], columns[j]);
    }
    const auto is_finite = [](const Column &numbers) {
        return std::all_of(numbers.begin(), numbers.end(), [](const Wide &x) { return std::isfinite(x.high); });
    };
    if (!is_finite(y_products) || !std::all_of(products.begin(), products.end(), is_finite))
        return REGRESSION_INVALID_DATA;
    if (count > n)
        return REGRESSION_NOT_ENOUGH_DATA;

    const RegressionStatus status = linear_solve(products, y_products, &solution);
    if (!has_result(status))
        return status;
    res[0] = of_result(0);
    std::transform(solution.begin(), solution.end(), res + (affine ? 0 : 1), of_result);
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
    return regression(xss, dim, ys, n, affine, res, stat, same, logarithm, exponential);
}

RegressionStatus logarithmic_regression(const double *const *xss, int dim, const double *ys, int n, bool affine,
                                        double *res, RegressionStat *stat)
{
    return regression(xss, dim, ys, n, affine, res, stat, logarithm, same, same_back);
}

// The best y = a + b ln(sign (x - c)) for given sign and c.
struct LogarithmicCurve {
    double a, b, c, residual;
};

// `edge` is the x that comes closest to c: logarithms are taken as distances from its own, which keeps their differences
// exact when c is far away.
static LogarithmicCurve logarithmic_curve(const double *xs, const double *ys, int n, double sign, double edge, double c)
{
    const Wide edge_log = std::log(sign * (edge - c));
    std::vector<double> logs(n);
    std::transform(xs, xs + n, logs.begin(), [=](double x) { return std::log1p((x - edge) / (edge - c)); });
    const Wide log_mean = wide_mean(logs.data(), n), y_mean = wide_mean(ys, n);
    const Wide squares = wide_sum(n, [&](int i) { return (logs[i] - log_mean) * (logs[i] - log_mean); });
    const Wide b = wide_sum(n, [&](int i) { return (logs[i] - log_mean) * (ys[i] - y_mean); }) / squares;
    const Wide residual = wide_sum(n, [&](int i) {
        const Wide rest = y_mean + b * (logs[i] - log_mean) - ys[i];
        return rest * rest;
    });
    return {double(y_mean - b * (edge_log + log_mean)), double(b), c, double(residual)};
}

RegressionStatus logarithmic_fit(const double *xs, const double *ys, int n, double *res)
{
    g_return_val_if_fail(n > 2, REGRESSION_INVALID_DIMENSIONS);

    struct {
        double min_x, max_x, min_y, max_y;
    } const point_cloud_measures = {*std::min_element(xs, xs + n), *std::max_element(xs, xs + n),
                                    *std::min_element(ys, ys + n), *std::max_element(ys, ys + n)};
    g_return_val_if_fail(((point_cloud_measures.min_y != point_cloud_measures.max_y) &&
                          (point_cloud_measures.min_x != point_cloud_measures.max_x)), REGRESSION_INVALID_DATA);
    const auto [min_x, max_x, min_y, max_y] = point_cloud_measures;
    const auto has_more = [n](const double *numbers, double min, double max) {
        return std::any_of(numbers, numbers + n, [=](double x) { return x != min && x != max; });
    };
    const bool more_2_y = has_more(ys, min_y, max_y), more_2_x = has_more(xs, min_x, max_x);
    g_return_val_if_fail(more_2_y, REGRESSION_INVALID_DATA);
    g_return_val_if_fail(more_2_x, REGRESSION_INVALID_DATA);

    // c is sought on a decimal grid, from the edge of the data up to `far` away from it.
    const double range = max_x - min_x, far = 100 * range;
    const int digits = 6 - int(std::floor(std::log10(range)));
    const double accuracy = std::pow(10, -digits);
    const auto on_grid = [=](double c, double (*to_whole)(double)) {
        return digits > 0 ? to_whole(c * std::pow(10, digits)) / std::pow(10, digits) : to_whole(c / accuracy) * accuracy;
    };

    double sign, edge;
    const auto curve_at = [&](double c) { return logarithmic_curve(xs, ys, n, sign, edge, c); };
    // Far away the curve is all but a straight line. When that fits best of all, there is no best c on this side.
    const auto has_best_on_side = [&](double side) {
        sign = side;
        edge = side > 0 ? min_x : max_x;
        return curve_at(edge - sign * (far + 0.05 * range)).residual > curve_at(edge - sign * far).residual;
    };
    if (!has_best_on_side(1) && !has_best_on_side(-1))
        return REGRESSION_INVALID_DATA;

    const double start = sign * on_grid(sign * edge, std::floor), end = start - sign * far;
    if (!(curve_at(start - 2 * sign * accuracy).residual < curve_at(start - sign * accuracy).residual))
        return REGRESSION_INVALID_DATA; // the closer to the data, the better

    double step = far / 2;
    LogarithmicCurve best = curve_at(end + sign * step);
    while (step > accuracy) {
        step /= 2;
        LogarithmicCurve next = curve_at(best.c + sign * step);
        if (!(next.residual <= best.residual))
            next = curve_at(best.c - sign * step);
        if (next.residual <= best.residual)
            best = next;
    }
    best = curve_at(on_grid(best.c, std::round));
    if (!std::isfinite(best.residual) || sign * (best.c - end) < 1.1 * accuracy)
        return REGRESSION_INVALID_DATA;

    const double result[] = {sign, best.a, best.b, best.c, best.residual};
    std::copy(std::begin(result), std::end(result), res);
    return REGRESSION_OK;
}

RegressionStatus non_linear_regression(RegressionFunction f, const double *const *xvecs, double *par, const double *ys,
                                       const double *sigmas, int x_dim, int p_dim, double *chi, double *errors)
{
    RegressionStatus status = REGRESSION_OK; // of the model, once it fails
    const auto weight = [=](int k) { return sigmas ? 1 / sigmas[k] : 1; };
    const auto model = [&](const std::vector<double> &params) {
        std::vector<double> values(x_dim);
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
            descent[i] = (chi_squared(below) - chi_squared(above)) / 0.04;
            for (int k = 0; k < x_dim; k++)
                above[k] = (above[k] - below[k]) / 0.02;
            slopes.push_back(std::move(above));
            for (int j = 0; j <= i; j++)
                slopes_products[i][j] = slopes_products[j][i] =
                    wide_sum(x_dim, [&](int k) { return Wide(slopes[i][k]) * slopes[j][k]; });
        }
    };

    double now = chi_squared(model(params)), damping = 0.001;
    look_around();
    for (int round = 0; round < 200 && status == REGRESSION_OK; round++) {
        Matrix damped = slopes_products;
        for (int i = 0; i < p_dim; i++)
            damped[i][i] *= 1 + damping;
        Column step;
        if (const RegressionStatus solved = linear_solve(damped, descent, &step))
            return solved;
        std::vector<double> candidate = params;
        for (int i = 0; i < p_dim; i++)
            candidate[i] += double(step[i]);
        const double then = chi_squared(model(candidate));
        if (status != REGRESSION_OK)
            break;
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
    for (int i = 0; i < p_dim; i++) {
        const double square = double(slopes_products[i][i]);
        errors[i] = square == 0 ? -1 : 1 / std::sqrt(square);
    }
    return REGRESSION_OK;
}
