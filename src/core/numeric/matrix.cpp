/*
 * Solves linear systems and finds determinants and columns of inverses in Wide arithmetic.
 * Matrices above two rows are scaled and split into two triangles with row exchanges; substitute
 * then uses the stored triangles, order and scales for one right-hand side at a time. One or two
 * rows are handled by direct formulas. Check the status before using a decomposition, because a
 * singular one returns early without its triangles.
 */
#include "core/numeric/matrix.h"

#include <algorithm>
#include <cfloat>
#include <numeric>

// What a subtraction leaves below this part of its operands is rounding error: the data had their digits before it.
static const double noise = 0x1p-90;

Decomposition matrix_decompose(Matrix a, double bits)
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
        // The scale is the power of two just above the square root of the largest element, so
        // dividing normally changes no digits. For 100 the root 10 gives 16, and the element
        // becomes 6.25.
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
            // Compared with the size of what was subtracted, such a remainder carries no
            // information. Left in place it could serve as a pivot and make a singular matrix look
            // solvable.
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
            // The multiplier stays in the place of the eliminated element, forming the lower
            // triangle. Its diagonal of ones is not stored, and later row swaps move it along.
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
    // The spread of the pivots estimates the bits lost. With bits = 100, more than 50 lost is
    // nearly singular and more than 75 too singular.
    result.status = lost_bits > bits * 3 / 4 ? REGRESSION_TOO_SINGULAR
                    : lost_bits > bits / 2   ? REGRESSION_NEARLY_SINGULAR
                                             : REGRESSION_OK;
    return result;
}

bool regression_has_result(RegressionStatus status)
{
    return status == REGRESSION_OK || status == REGRESSION_NEARLY_SINGULAR;
}

static Column substitute(const Decomposition &d, const Column &b)
{
    const int n = int(b.size());
    Column x(n);
    for (int i = 0; i < n; i++) {
        // The scales were stored by original row, before any exchange, so both b and scale are
        // looked up through `order`.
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

Column matrix_inverse_column(const Decomposition &d, int i)
{
    Column unit(d.order.size());
    unit[i] = 1;
    return substitute(d, unit);
}

Wide matrix_determinant(const Matrix &a)
{
    if (a.size() == 1)
        return a[0][0];
    if (a.size() > 2)
        return matrix_decompose(a, COMPUTED_BITS).determinant;
    // The difference counts as 0 when it is lost in the rounding of the product, so matrix_solve
    // can test for exactly 0.
    const Wide product = a[0][0] * a[1][1], determinant = product - a[1][0] * a[0][1];
    return std::fabs(determinant.high) <= std::fabs(product.high) * noise ? 0 : determinant;
}

RegressionStatus matrix_solve(const Matrix &a, const Column &b, Column *x)
{
    if (a.empty())
        return REGRESSION_NOT_ENOUGH_DATA;
    if (a.size() > 2) {
        const Decomposition d = matrix_decompose(a, COMPUTED_BITS);
        // x is written only when there is a usable result; otherwise the caller's column stays as
        // it was.
        if (regression_has_result(d.status))
            *x = substitute(d, b);
        return d.status;
    }
    const Wide determinant = matrix_determinant(a);
    if (determinant.high == 0)
        return REGRESSION_SINGULAR;
    if (a.size() == 1)
        *x = {b[0] / determinant};
    else
        *x = {(a[1][1] * b[0] - a[0][1] * b[1]) / determinant, (a[0][0] * b[1] - a[1][0] * b[0]) / determinant};
    return REGRESSION_OK;
}
