#include "core/numeric/regression.h"
#include "core/numeric/wide.h"

#include <algorithm>
#include <vector>

namespace
{
struct Points {
    std::vector<double> xs;
    std::vector<double> ys; // as distances from their mean
    Wide y_mean;
    double sign; // 1 when c is sought below all xs, -1 when above
    double edge; // the x on that side: the closest to c
};

struct Curve {
    double a, b, c;
    double residual; // the sum of squares
};
} // namespace

// The best y = a + b ln(sign (x - c)) for a given c.
static Curve curve_at(const Points &points, double c)
{
    const int n = int(points.xs.size());
    const auto sum = [n](const auto &term) { return wide_sum(n, term); };

    // Logarithms as distances from that of the edge: when c is far away, only these tell them apart.
    std::vector<double> logs(n);
    for (int i = 0; i < n; i++)
        logs[i] = std::log1p((points.xs[i] - points.edge) / (points.edge - c));
    const Wide log_mean = sum([&](int i) { return logs[i]; }) / n;
    for (double &log : logs)
        log = double(log - log_mean);

    const Wide b = sum([&](int i) { return logs[i] * points.ys[i]; }) / sum([&](int i) { return logs[i] * logs[i]; });
    const Wide a = points.y_mean - b * (std::log(points.sign * (points.edge - c)) + log_mean);
    const double slope(b);
    const Wide residual = sum([&](int i) {
        const double rest = slope * logs[i] - points.ys[i];
        return rest * rest;
    });
    return {double(a), slope, c, double(residual)};
}

RegressionStatus logarithmic_fit(const double *xs, const double *ys, int n, double *res)
{
    g_return_val_if_fail(n > 2, REGRESSION_INVALID_DIMENSIONS);

    struct {
        double min_x, max_x, min_y, max_y;
    } const point_cloud_measures = {*std::min_element(xs, xs + n), *std::max_element(xs, xs + n),
                                    *std::min_element(ys, ys + n), *std::max_element(ys, ys + n)};
    g_return_val_if_fail(((point_cloud_measures.min_y != point_cloud_measures.max_y) &&
                          (point_cloud_measures.min_x != point_cloud_measures.max_x)),
                         REGRESSION_INVALID_DATA);
    const auto [min_x, max_x, min_y, max_y] = point_cloud_measures;
    const auto has_more = [n](const double *numbers, double min, double max) {
        return std::any_of(numbers, numbers + n, [=](double x) { return x != min && x != max; });
    };
    const bool more_2_y = has_more(ys, min_y, max_y), more_2_x = has_more(xs, min_x, max_x);
    g_return_val_if_fail(more_2_y, REGRESSION_INVALID_DATA);
    g_return_val_if_fail(more_2_x, REGRESSION_INVALID_DATA);

    const double range = max_x - min_x, far = 100 * range;
    if (!std::isfinite(far))
        return REGRESSION_INVALID_DATA;

    Points points;
    points.xs.assign(xs, xs + n);
    points.y_mean = wide_mean(ys, n);
    std::transform(ys, ys + n, std::back_inserter(points.ys), [&](double y) { return double(y - points.y_mean); });

    // Far away the curve is all but a straight line. When it still gets better there, there is no best c on that side.
    const auto choose_side = [&](double sign) {
        points.sign = sign;
        points.edge = sign > 0 ? min_x : max_x;
        const double c = points.edge - sign * far;
        return curve_at(points, c - sign * 0.05 * range).residual > curve_at(points, c).residual;
    };
    if (!choose_side(1) && !choose_side(-1))
        return REGRESSION_INVALID_DATA;
    const double sign = points.sign;

    // c is sought on a decimal grid, from the edge of the data up to `far` away from it.
    const int digits = 6 - int(std::floor(std::log10(range)));
    const double accuracy = std::pow(10, -digits), per_unit = std::pow(10, digits);
    const auto on_grid = [=](double c, double (*to_whole)(double)) {
        return digits > 0 ? to_whole(c * per_unit) / per_unit : to_whole(c / accuracy) * accuracy;
    };
    const double start = sign * on_grid(sign * points.edge, std::floor), end = start - sign * far;
    if (!(curve_at(points, start - 2 * sign * accuracy).residual < curve_at(points, start - sign * accuracy).residual))
        return REGRESSION_INVALID_DATA; // the closer to the data, the better

    double step = far / 2;
    Curve best = curve_at(points, end + sign * step);
    while (step > accuracy) {
        step /= 2;
        Curve next = curve_at(points, best.c + sign * step);
        if (!(next.residual <= best.residual))
            next = curve_at(points, best.c - sign * step);
        if (next.residual <= best.residual)
            best = next;
    }
    best = curve_at(points, on_grid(best.c, std::round));
    if (!std::isfinite(best.residual) || sign * (best.c - end) < 1.1 * accuracy)
        return REGRESSION_INVALID_DATA;

    const double result[] = {sign, best.a, best.b, best.c, best.residual};
    std::copy(std::begin(result), std::end(result), res);
    return REGRESSION_OK;
}
