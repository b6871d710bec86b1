// The functions of the module, by the file in which they are.
//
// Those over lists get their arguments unevaluated; the others get checked values, null for each that wasn't given.

#pragma once

#include "core/plugin/module.h"

#include <vector>

namespace statistics
{

using ArgsFunction = Value *(FunctionEvalInfo *ei, const Value *const *args);
using NodesFunction = Value *(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv);

// What counts among the arguments: numbers alone, or also texts as 0 and booleans as 0 and 1.
constexpr CollectFlags NUMBERS = COLLECT_IGNORE_STRINGS | COLLECT_IGNORE_BOOLS | COLLECT_IGNORE_BLANKS;
constexpr CollectFlags ALL_VALUES = COLLECT_ZERO_STRINGS | COLLECT_BOOLS_AS_NUMBERS | COLLECT_IGNORE_BLANKS;
// The same for coordinates of points, which belong together.
constexpr CollectFlags POINTS = NUMBERS | COLLECT_KEEP_PLACES;
// For the places of fitted values, where a blank is a 0.
constexpr CollectFlags PLACES = COLLECT_IGNORE_STRINGS | COLLECT_IGNORE_BOOLS;

// Numbers and booleans, whatever else stands there.
constexpr CollectFlags NUMERIC = COLLECT_IGNORE_STRINGS | COLLECT_BOOLS_AS_NUMBERS | COLLECT_IGNORE_BLANKS;
constexpr CollectFlags PAST_ERRORS = COLLECT_IGNORE_ERRORS | COLLECT_PASS_ERRORS;

// A worksheet function that reduces all its numbers to one.
template <float_range_function_t function, CollectFlags flags, StandardError error>
Value *collected(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    return float_range_function(argc, argv, ei, function, flags, error);
}

// The same for two samples that belong together. A pair of which one isn't a number is left out.
template <float_range_function2_t function>
Value *paired(FunctionEvalInfo *ei, const Value *const *args)
{
    return float_range_function2(args[0], args[1], ei, function, NUMBERS, ERROR_VALUE);
}

using OwnedNumbers = Owned<NumberList, number_list_free>;

// A copy of the numbers of an argument. False when there is an error among them, which `error` then is.
bool numbers_of(const Value *value, FunctionEvalInfo *ei, CollectFlags flags, std::vector<double> &numbers,
                Value **error);

// The same for values that belong to points: what isn't a number keeps its place, as a NaN, until the points that lack a
// value are left out. The lists are equally long.
bool coordinates_of(const Value *value, FunctionEvalInfo *ei, std::vector<double> &numbers, Value **error);
void leave_out_incomplete(const std::vector<std::vector<double> *> &coordinates);

// descriptive.cpp
int trimmed_mean(const double *xs, int n, double *res); // the last number is the fraction
NodesFunction count, counta, cronbach, large, small, subtotal, ztest;

// distributions.cpp
ArgsFunction bernoulli, betadist, betainv, binomdist, cauchy, chidist, chiinv, confidence, critbinom, expondist, fdist,
    finv, fisher, fisherinv, gammadist, gammainv, gammaln, hypgeomdist, loginv, lognormdist, negbinomdist, normdist,
    norminv, normsdist, normsinv, permut, poisson, standardize, tdist, tinv, weibull, exppowdist, geomdist, landau,
    laplace, logistic, pareto, rayleigh, rayleightail;
double landau_density(double x); // landau.cpp

// samples.cpp
ArgsFunction chitest, differences, frequency, ftest, percentile, percentrank, prob, quartile, rank, ssmedian, steyx,
    ttest;

// regression.cpp
ArgsFunction forecast, growth, intercept, linest, logest, logfit, logreg, slope, trend;

} // namespace statistics
