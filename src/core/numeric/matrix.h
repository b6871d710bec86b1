// Square matrices of Wide numbers, taken apart so that equations can be solved with them.

#pragma once

#include "core/numeric/regression.h"
#include "core/numeric/wide.h"

#include <vector>

using Column = std::vector<Wide>;
using Matrix = std::vector<Column>; // rows

// A lower and an upper triangle whose product is the matrix, its rows first scaled and then exchanged.
struct Decomposition {
    Matrix triangles;
    std::vector<int> order;    // of the rows
    std::vector<double> scale; // of each row, before the exchange: a power of 2 by which it was divided
    Wide determinant;          // 0 for a singular matrix
    RegressionStatus status;   // how close to singular the matrix is
};

// How many binary digits the elements of a matrix are worth. A matrix that costs too many of them is as good as singular.
constexpr double GIVEN_BITS = 53, COMPUTED_BITS = 106; // read from doubles; sums of Wide products

// The triangles serve when the status allows a result.
Decomposition matrix_decompose(Matrix a, double bits);
Column matrix_inverse_column(const Decomposition &d, int i);

Wide matrix_determinant(const Matrix &a);

// Finds x with a x = b, where the elements are computed ones. `x` is left alone when the status allows no result.
RegressionStatus matrix_solve(const Matrix &a, const Column &b, Column *x);

// Whether the status comes with a result.
bool regression_has_result(RegressionStatus status);
