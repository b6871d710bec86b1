#include "core/formula/collect.h"

#include "core/formula/call.h"

#include <vector>

namespace {
struct Collector {
    CollectFlags flags;
    std::vector<double> numbers;
};
} // namespace

static Value *collect(const EvalPos *ep, const Value *value, void *closure)
{
    auto *collector = static_cast<Collector *>(closure);
    if (!value || value->type == VALUE_EMPTY) {
        if (!(collector->flags & COLLECT_IGNORE_BLANKS))
            collector->numbers.push_back(0);
        return nullptr;
    }
    if (value->type == VALUE_STRING)
        return collector->flags & COLLECT_IGNORE_STRINGS ? nullptr : value_new_error_VALUE(ep);
    if (value->type == VALUE_BOOLEAN && collector->flags & COLLECT_IGNORE_BOOLS)
        return nullptr;
    collector->numbers.push_back(value_get_as_float(value));
    return nullptr;
}

double *collect_floats(int argc, QdlExpr *const *argv, const EvalPos *ep, CollectFlags flags, int *n, Value **error,
                       GArray **)
{
    Collector collector = {flags, {}};
    const CellWalkFlags walk =
        flags & COLLECT_IGNORE_BLANKS ? CELL_WALK_EXISTING | CELL_WALK_SKIP_EMPTY : CELL_WALK_ALL;
    if (Value *failure = function_iterate_argument_values(ep, collect, &collector, argc, argv, true, walk)) {
        *error = failure;
        return nullptr;
    }
    *n = int(collector.numbers.size());
    auto *numbers = g_new(double, collector.numbers.size() + 1);
    std::copy(collector.numbers.begin(), collector.numbers.end(), numbers);
    return numbers;
}

Value *float_range_function(int argc, QdlExpr *const *argv, FunctionEvalInfo *ei, float_range_function_t func,
                            CollectFlags flags, StandardError func_error)
{
    int n;
    Value *error = nullptr;
    double *numbers = collect_floats(argc, argv, ei->pos, flags, &n, &error, nullptr);
    if (!numbers)
        return error;
    double result;
    const bool failed = func(numbers, n, &result);
    g_free(numbers);
    return failed ? value_new_error_std(ei->pos, func_error) : value_new_float(result);
}
