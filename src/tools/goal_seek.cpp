/*
 * Searches for a root by collecting points on both sides of zero in a shared SeekData and
 * narrowing the gap between them. The searches pass their evaluated points through record(), so
 * even one that fails may leave a bracket for goal_seek_bisection() to finish. Candidates that
 * were only approached, not hit exactly, must pass is_root(), which turns down poles and jumps.
 * goal_seek() runs the cheap searches first, then looks at ordinary numbers on separate data, and
 * draws random points last.
 */
#include "tools/goal_seek.h"

#include "core/numeric/noise.h"
#include "core/numeric/random.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

// True for a root.
static bool record(SeekData *data, double x, double y)
{
    // A NaN would fail both sign tests and be taken for a root, so f must answer SEEK_ERROR
    // instead of delivering one.
    if (y > 0) {
        // Once the other side is known, nearness to it in x decides, whatever the size of y, so
        // the bracket only shrinks. With xneg = 0 and xpos = 10, a positive point at 4 is taken
        // even if its y is larger. Until then the smaller y wins.
        const bool better =
            !data->havexpos ||
            (data->havexneg ? std::abs(x - data->xneg) < std::abs(data->xpos - data->xneg) : y < data->ypos);
        if (better) {
            data->xpos = x;
            data->ypos = y;
            data->havexpos = true;
        }
        return false;
    }
    if (y < 0) {
        const bool better =
            !data->havexneg ||
            (data->havexpos ? std::abs(x - data->xpos) < std::abs(data->xneg - data->xpos) : y > data->yneg);
        if (better) {
            data->xneg = x;
            data->yneg = y;
            data->havexneg = true;
        }
        return false;
    }
    data->root = x;
    return true;
}

static bool is_outside(const SeekData *data, double x)
{
    // Written as a negation so that NaN, for which every comparison is false, counts as outside.
    return !(x >= data->xmin && x <= data->xmax);
}

static bool is_bracketed(const SeekData *data)
{
    return data->havexpos && data->havexneg;
}

// The bounds are tested first, so f is never asked about a point outside. SEEK_ERROR may also mean
// that the point was recorded but is no root.
SeekStatus goal_seek_point(const SeekFunction &f, SeekData *data, double x)
{
    double y;
    return !is_outside(data, x) && f(x, &y) == SEEK_OK && record(data, x, y) ? SEEK_OK : SEEK_ERROR;
}

// Towards a root the values shrink, on both sides. Towards a pole they grow, and at a jump they stay as they are.
static bool is_root(const SeekFunction &f, const SeekData *data, double x)
{
    double value, outside;
    if (f(x, &value) != SEEK_OK)
        return false;
    // At x = 5 and a precision of 1e-10 the neighbours are 5e-7 away. The floor of 1e-6 keeps them
    // apart from x near 0.
    const double distance = 1000 * data->precision * std::max(std::abs(x), 1e-6);
    // One neighbour with less than twice the value is enough to refuse. At a jump from -1 to 1 the
    // neighbours give 1, which is less than 2. An exact zero passes, as nothing is below 0.
    for (const double other : {x - distance, x + distance})
        if (!is_outside(data, other) && f(other, &outside) == SEEK_OK && std::abs(outside) < 2 * std::abs(value))
            return false;
    return true;
}

static SeekStatus estimate_slope(const SeekFunction &f, const SeekData *data, double x, double step, double *slope)
{
    // At a bound the slope is taken from one side only, so f isn't called beyond it.
    const double left = x - step < data->xmin ? x : x - step, right = x + step > data->xmax ? x : x + step;
    double at_left, at_right;
    // Both ends coincide when the step is too small to change x, and the division below would
    // fail.
    if (left == right || f(left, &at_left) != SEEK_OK || f(right, &at_right) != SEEK_OK)
        return SEEK_ERROR;
    *slope = (at_right - at_left) / (right - left);
    return std::isfinite(*slope) ? SEEK_OK : SEEK_ERROR;
}

SeekStatus goal_seek_newton(const SeekFunction &f, const SeekFunction &derivative, SeekData *data, double x0)
{
    double x = x0;
    for (int i = 0; i < 20; ++i) {
        double y, slope;
        if (is_outside(data, x) || f(x, &y) != SEEK_OK)
            return SEEK_ERROR;
        if (record(data, x, y))
            return SEEK_OK;
        const double width = is_bracketed(data) ? std::abs(data->xpos - data->xneg) : data->xmax - data->xmin;
        // The step follows the size of x. Near 0, where that would vanish, it comes from the width
        // and is at most 1e-4.
        const double step = std::abs(x) < 1e-10 ? std::min(width, 100.0) / 1000000 : std::abs(x) / 1000000;
        if ((derivative ? derivative(x, &slope) : estimate_slope(f, data, x, step, &slope)) != SEEK_OK || slope == 0)
            return SEEK_ERROR;
        const double next = x - 1.000001 * y / slope; // a little too far, so that the root is passed
        // The equality is tested first because with both at 0 the quotient would be 0 / 0 and
        // never count as standing still.
        const bool stands = next == x || std::abs(next - x) / (std::abs(x) + std::abs(next)) < data->precision / 2;
        x = next;
        if (stands) {
            data->root = x;
            return is_root(f, data, x) ? SEEK_OK : SEEK_ERROR;
        }
    }
    return SEEK_ERROR;
}

// Where one more step of the bracketing search looks; NaN to leave it out.
static double next_trial(const SeekFunction &f, SeekData *data, int i, double width, int *newton_steps)
{
    const double middle = (data->xpos + data->xneg) / 2;
    // Each round of four takes Ridders' point, the middle, a Newton step and the middle again, so
    // halving goes on even where the cleverer steps fail.
    if (i % 4 == 0) { // Ridders' method
        double y;
        if (f(middle, &y) != SEEK_OK)
            return NAN;
        if (y == 0)
            return middle;
        // ypos and yneg differ in sign, so the root's argument is a sum and the point stays within
        // the bracket. With 2x - 2 between 0 and 4, the middle 2 gives y = 2 and s = sqrt(4 + 12)
        // = 4, so the trial is 2 + (2 - 4) * 2 / 4 = 1, the root.
        const double s = std::sqrt(y * y - data->ypos * data->yneg);
        return s == 0 ? NAN : middle + (middle - data->xpos) * y / s;
    }
    if (i % 4 != 2 || width > 0.1)
        return middle;
    double x = middle, y, slope;
    // Newton steps start in turn from the positive end, the middle, the negative end and the
    // middle.
    switch ((*newton_steps)++ % 4) {
    case 0:
        x = data->xpos;
        y = data->ypos;
        break;
    case 2:
        x = data->xneg;
        y = data->yneg;
        break;
    default:
        if (f(x, &y) != SEEK_OK)
            return NAN;
    }
    if (estimate_slope(f, data, x, std::abs(data->xpos - data->xneg) / 1000000, &slope) != SEEK_OK || slope == 0)
        return NAN;
    const double trial = x - 1.01 * y / slope;
    const auto [low, high] = std::minmax(data->xpos, data->xneg);
    // A step that leaves the bracket would gain nothing, so it is dropped.
    return trial < low || trial > high ? NAN : trial;
}

SeekStatus goal_seek_bisection(const SeekFunction &f, SeekData *data)
{
    if (!is_bracketed(data))
        return SEEK_ERROR;
    const auto relative_width = [&] {
        // Ends at 1.9 and 2.1 give 0.2 / 4 = 0.05. While the ends lie on different sides of x = 0
        // the result is 1.
        return std::abs(data->xpos - data->xneg) / (std::abs(data->xpos) + std::abs(data->xneg));
    };
    double width = relative_width();
    int newton_steps = 0;
    for (int i = 0; i < 160; ++i) {
        const double x = next_trial(f, data, i, width, &newton_steps);
        double y;
        // A trial left out still uses up one of the 160 rounds, so the loop ends even if f rarely
        // has a value.
        if (std::isnan(x) || f(x, &y) != SEEK_OK)
            continue;
        if (record(data, x, y))
            return SEEK_OK;
        width = relative_width();
        if (width >= data->precision)
            continue;
        const struct {
            double x, distance;
        } ends[] = {{x, std::abs(y)}, {data->xneg, -data->yneg}, {data->xpos, data->ypos}};
        const auto *best = std::ranges::min_element(ends, {}, [](const auto &end) { return end.distance; });
        data->root = best->x;
        // A bracket also closes in on a pole or a jump, since the sign changes there too.
        return is_root(f, data, best->x) ? SEEK_OK : SEEK_ERROR;
    }
    return SEEK_ERROR;
}

template <class Draw>
static SeekStatus trawl(const SeekFunction &f, SeekData *data, int points, Draw draw)
{
    // Stops as soon as there is a bracket and still answers SEEK_ERROR: the caller has to go on
    // with the bisection.
    for (int i = 0; i < points && !is_bracketed(data); ++i)
        if (goal_seek_point(f, data, draw()) == SEEK_OK)
            return SEEK_OK;
    return SEEK_ERROR;
}

SeekStatus goal_seek_trawl_uniformly(const SeekFunction &f, SeekData *data, double low, double high, int points)
{
    if (low > high || low < data->xmin || high > data->xmax)
        return SEEK_ERROR;
    return trawl(f, data, points, [&] { return low + (high - low) * random_01(); });
}

SeekStatus goal_seek_trawl_normally(const SeekFunction &f, SeekData *data, double mu, double sigma, int points)
{
    if (!(sigma > 0) || is_outside(data, mu))
        return SEEK_ERROR;
    // Draws beyond the bounds count as points, but goal_seek_point() turns them down without
    // calling f.
    return trawl(f, data, points, [&] { return mu + sigma * random_normal(); });
}

// Where a function only touches zero, as the highest profit does, no sign tells. It lies between `low` and `high`.
static SeekStatus seek_touch(const SeekFunction &f, SeekData *data, double low, double high)
{
    const double part = (3 - std::sqrt(5)) / 2; // the golden section
    const auto size_at = [&](double x) {
        double y;
        // A place without a value counts as infinitely high, so the search moves away from it.
        return f(x, &y) == SEEK_OK ? std::abs(y) : HUGE_VAL;
    };
    double left = low + part * (high - low), right = high - part * (high - low);
    double at_left = size_at(left), at_right = size_at(right);
    for (int i = 0; i < 80 && left < right; ++i)
        if (at_left <= at_right) {
            // One inner point is used again, so each round needs a single new value. From 0 to 10
            // the points are 3.82 and 6.18; if the left is lower, `high` becomes 6.18, `right`
            // 3.82 and the new `left` 2.36.
            high = std::exchange(right, left);
            at_right = at_left;
            at_left = size_at(left = low + part * (high - low));
        } else {
            low = std::exchange(left, right);
            at_left = at_right;
            at_right = size_at(right = high - part * (high - low));
        }
    // Around the place nothing changes for eight digits: a short number is as good.
    const double found = at_left <= at_right ? left : right;
    // A valley that stays above zero is refused here: the lowest point of x² + 1 has neighbours of
    // about 1, less than twice its own value.
    for (const double x : {without_noise(found, 1e-7 * std::abs(found)), found})
        if (is_root(f, data, x)) {
            data->root = x;
            return SEEK_OK;
        }
    return SEEK_ERROR;
}

// Looks where people's numbers are: 0, 1, 2, 5, 10 and so on up to ten figures, also below 0 and below 1, and along the
// bounds. Of several roots it finds the one nearest to `start`.
static SeekStatus look_at_ordinary_sizes(const SeekFunction &f, SeekData *data, double start)
{
    std::vector<double> places = {0};
    for (double unit = 1e-4; unit < 1e10; unit *= 10)
        for (const double digit : {1, 2, 5})
            places.insert(places.end(), {digit * unit, -digit * unit});
    for (int k = 0; k <= 20; ++k)
        places.push_back(data->xmin + k * ((data->xmax - data->xmin) / 20));
    std::erase_if(places, [&](double x) { return is_outside(data, x); });
    // The comparison of neighbours below, and std::clamp in `distance`, need ascending places.
    std::ranges::sort(places);

    struct Point {
        double x, y;
    };
    std::vector<Point> points;
    for (const double x : places) {
        Point point = {x, 0};
        if (f(x, &point.y) != SEEK_OK)
            continue;
        if (point.y == 0) {
            data->root = x;
            return SEEK_OK;
        }
        points.push_back(point);
    }
    struct Part {
        Point low, high;
    };
    std::vector<Part> brackets, valleys;
    for (size_t i = 1; i < points.size(); ++i) {
        const Point &before = points[i - 1], &here = points[i];
        if ((before.y > 0) != (here.y > 0))
            brackets.push_back({before, here});
        else if (i + 1 < points.size() && (points[i + 1].y > 0) == (here.y > 0) &&
                 std::abs(here.y) < std::abs(before.y) && std::abs(here.y) <= std::abs(points[i + 1].y))
            valleys.push_back({before, points[i + 1]});
    }
    // The distance is 0 if `start` lies inside. On a tie the part above goes first, as false sorts
    // before true: for a start of 3, 5 to 10 comes before 0 to 1.
    const auto distance = [&](const Part &part) {
        return std::pair(std::abs(std::clamp(start, part.low.x, part.high.x) - start), part.low.x < start);
    };
    std::ranges::stable_sort(brackets, {}, distance);
    std::ranges::stable_sort(valleys, {}, distance);
    for (const auto &[low, high] : brackets) {
        // A copy with an empty bracket keeps ends from other searches out, and a failure leaves
        // `data` as it was.
        SeekData bracket = *data;
        bracket.havexpos = bracket.havexneg = false;
        record(&bracket, low.x, low.y);
        record(&bracket, high.x, high.y);
        if (goal_seek_bisection(f, &bracket) == SEEK_OK) {
            data->root = bracket.root;
            return SEEK_OK;
        }
    }
    return std::ranges::any_of(
               valleys, [&](const Part &valley) { return seek_touch(f, data, valley.low.x, valley.high.x) == SEEK_OK; })
               ? SEEK_OK
               : SEEK_ERROR;
}

SeekStatus goal_seek(const SeekFunction &f, SeekData *data, double start)
{
    const double middle = (data->xmin + data->xmax) / 2, width = data->xmax - data->xmin;
    if (std::isnan(start))
        start = middle;
    // The first searches may end with a bracket around a pole. The random ones stop at any
    // bracket, so they would do nothing unless it were cleared.
    const SeekData untouched = *data;
    if (goal_seek_newton(f, nullptr, data, start) == SEEK_OK || goal_seek_bisection(f, data) == SEEK_OK ||
        look_at_ordinary_sizes(f, data, start) == SEEK_OK)
        return SEEK_OK;
    *data = untouched;
    if (goal_seek_trawl_uniformly(f, data, data->xmin, data->xmax, 100) == SEEK_OK)
        return SEEK_OK;
    const struct {
        // Around each centre the spread shrinks tenfold from width / 10 to width / 1e5, five sizes
        // in all.
        double centre;
        int points;
    } places[] = {{middle, 30}, {data->xmin, 20}, {data->xmax, 20}};
    for (const auto &[centre, points] : places)
        for (double sigma = width / 10; sigma > width / 5e5 && !is_bracketed(data); sigma /= 10)
            if (goal_seek_trawl_normally(f, data, centre, sigma, points) == SEEK_OK)
                return SEEK_OK;
    for (int k = 1; k <= 10 && !is_bracketed(data); ++k)
        if (goal_seek_newton(f, nullptr, data, data->xmin + k * width / 11) == SEEK_OK)
            return SEEK_OK;
    return goal_seek_bisection(f, data);
}
