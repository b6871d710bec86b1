#include "core/formula/collect.h"

#include "base/memory.h"
#include "core/formula/call.h"
#include "core/formula/expr.h"
#include "core/value/date.h"
#include "core/workbook/workbook.h"

#include <algorithm>
#include <climits>
#include <functional>

namespace
{
// What becomes of a value that is none of what is collected, by the flags for its kind.
enum Treatment { REFUSED, SKIPPED, COUNTED };
} // namespace

static Treatment treatment(CollectFlags flags, CollectFlags ignore, CollectFlags count)
{
    return flags & ignore ? SKIPPED : flags & count ? COUNTED : REFUSED;
}

static CellWalkFlags walk_flags(CollectFlags flags)
{
    CellWalkFlags walk = CELL_WALK_ALL;
    if (flags & COLLECT_IGNORE_BLANKS)
        walk |= CELL_WALK_EXISTING | CELL_WALK_SKIP_EMPTY;
    if (flags & COLLECT_IGNORE_SUBTOTALS)
        walk |= CELL_WALK_SKIP_FILTERED;
    return walk;
}

// ---- Numbers

namespace
{
struct Numbers {
    CollectFlags flags;
    const QdlDateConventions *date_conv;
    GArray *missing; // positions of skipped values, which then have a 0 among the numbers; or null
    int count = 0, room = 20;
    double *numbers = static_cast<double *>(g_malloc_n(room, sizeof(double))); // for g_free

    // False when the machine lacks the memory for more. What is made of the numbers takes some, too.
    bool add(double number)
    {
        constexpr int FEW = 1 << 20;
        if (count == room) {
            if (room > INT_MAX / 2 || (room > FEW && !memory_suffices(3 * sizeof(double) * uint64_t(room))))
                return false;
            numbers = g_renew(double, numbers, room *= 2);
        }
        numbers[count++] = number;
        return true;
    }
    bool skip()
    {
        if (!missing)
            return true;
        g_array_append_val(missing, count);
        return add(0);
    }
};
} // namespace

static Value *collect_number(const EvalPos *ep, const Value *value, void *closure)
{
    auto *all = static_cast<Numbers *>(closure);
    const CollectFlags flags = all->flags;
    Treatment what = COUNTED;
    double number = 0;
    switch (value ? value->type : VALUE_EMPTY) {
    case VALUE_EMPTY:
        what = flags & COLLECT_IGNORE_BLANKS ? SKIPPED : COUNTED;
        break;
    case VALUE_BOOLEAN:
        what = treatment(flags, COLLECT_IGNORE_BOOLS, COLLECT_BOOLS_AS_NUMBERS);
        number = value_get_as_float(value);
        break;
    case VALUE_INTEGER:
    case VALUE_FLOAT:
        number = value_get_as_float(value);
        break;
    case VALUE_STRING:
        if (flags & COLLECT_STRINGS_AS_DATES) {
            number = datetime_value_to_serial(value, all->date_conv);
            what = number == 0 ? REFUSED : COUNTED;
        } else {
            what = treatment(flags, COLLECT_IGNORE_STRINGS, COLLECT_ZERO_STRINGS);
        }
        break;
    case VALUE_ERROR:
    case VALUE_CELLRANGE:
    case VALUE_ARRAY:
        what = treatment(flags, COLLECT_IGNORE_ERRORS, COLLECT_ZERO_ERRORS);
        break;
    default:
        g_warning("Trouble in callback_function_collect. (%d)", value->type);
        what = SKIPPED;
    }
    if (what == REFUSED)
        return value_new_error_VALUE(ep);
    return (what == SKIPPED ? all->skip() : all->add(number)) ? nullptr : value_new_error_NUM(ep);
}

// `walk(numbers, flags)` visits the values, and gives the error that it ended with, or null.
template <class Walk>
static double *collected(const EvalPos *ep, CollectFlags flags, int *n, Value **error, GArray **missing, Walk &&walk)
{
    Numbers all = {flags, ep->sheet ? workbook_date_conv(ep->sheet->workbook) : nullptr,
                   missing ? g_array_new(false, false, sizeof(int)) : nullptr};
    // A blank that isn't visited has no position.
    const CollectFlags visited = missing ? flags & ~COLLECT_IGNORE_BLANKS : flags;
    *error = walk(&all, walk_flags(visited));
    if (*error) {
        g_free(all.numbers);
        if (missing)
            g_array_unref(all.missing);
        g_assert((*error)->type == VALUE_ERROR);
        return nullptr;
    }
    *n = all.count;
    if (missing)
        *missing = all.missing;
    return all.numbers;
}

double *collect_floats(int argc, QdlExpr *const *argv, const EvalPos *ep, CollectFlags flags, int *n, Value **error,
                       GArray **missing)
{
    return collected(ep, flags, n, error, missing, [&](Numbers *all, CellWalkFlags walk) {
        return function_iterate_argument_values(ep, collect_number, all, argc, argv, true, walk);
    });
}

// For callers that have a value in place of an argument.
static double *collect_from_value(const Value *value, const EvalPos *ep, CollectFlags flags, int *n, Value **error,
                                  GArray **missing)
{
    return collected(ep, flags, n, error, missing, [&](Numbers *all, CellWalkFlags walk) -> Value * {
        if (value->type == VALUE_EMPTY) // no argument
            return nullptr;
        return function_iterate_do_value(ep, collect_number, all, value, true, walk);
    });
}

double *collect_floats_value(const Value *value, const EvalPos *ep, CollectFlags flags, int *n, Value **error)
{
    return collect_from_value(value, ep, flags, n, error, nullptr);
}

// ---- Functions of numbers

using OwnedNumbers = Owned<double, g_free>;
using OwnedPositions = Owned<GArray, g_array_unref>;

// A collection that didn't come to its end: the marker that a callback stopped it is no result.
static Value *collection_error(Value *error)
{
    return error == value_terminate_err ? nullptr : error;
}

Value *float_range_function(int argc, QdlExpr *const *argv, FunctionEvalInfo *ei, float_range_function_t func,
                            CollectFlags flags, StandardError func_error)
{
    int n;
    Value *error;
    const OwnedNumbers numbers(collect_floats(argc, argv, ei->pos, flags, &n, &error, nullptr));
    if (!numbers)
        return collection_error(error);
    double result;
    return func(numbers.get(), n, &result) ? value_new_error_std(ei->pos, func_error) : value_new_float(result);
}

Value *float_range_function2(const Value *value0, const Value *value1, FunctionEvalInfo *ei,
                             float_range_function2_t func, CollectFlags flags, StandardError func_error)
{
    const Value *const values[] = {value0, value1};
    OwnedNumbers numbers[2];
    int counts[2];
    std::vector<int> skipped; // in either of them
    for (int i : {0, 1}) {
        Value *error;
        GArray *missing = nullptr;
        numbers[i].reset(collect_from_value(values[i], ei->pos, flags, &counts[i], &error, &missing));
        if (!numbers[i])
            return collection_error(error);
        const OwnedPositions positions(missing);
        const int *first = reinterpret_cast<const int *>(missing->data);
        skipped.insert(skipped.end(), first, first + missing->len);
    }
    if (counts[0] != counts[1] || counts[0] == 0)
        return value_new_error_std(ei->pos, func_error);

    std::ranges::sort(skipped);
    int n = 0;
    for (int i = 0; i < counts[0]; ++i) {
        if (std::ranges::binary_search(skipped, i))
            continue;
        for (const OwnedNumbers &sample : numbers)
            sample.get()[n] = sample.get()[i];
        ++n;
    }
    double result;
    return func(numbers[0].get(), numbers[1].get(), n, &result) ? value_new_error_std(ei->pos, func_error)
                                                                : value_new_float(result);
}

// ---- Functions of texts

namespace
{
struct Texts {
    CollectFlags flags;
    std::vector<OwnedText> texts;
};
} // namespace

static Value *collect_text(const EvalPos *ep, const Value *value, void *closure)
{
    auto *all = static_cast<Texts *>(closure);
    Treatment what = COUNTED;
    if (!value)
        what = all->flags & COLLECT_IGNORE_BLANKS ? SKIPPED : COUNTED;
    else if (value->type == VALUE_ERROR)
        what = treatment(all->flags, COLLECT_IGNORE_ERRORS, COLLECT_ZERO_ERRORS);
    if (what == REFUSED)
        return value_new_error_VALUE(ep);
    if (what == COUNTED)
        all->texts.emplace_back(value && value->type != VALUE_ERROR ? value_get_as_string(value) : g_strdup(""));
    return nullptr;
}

Value *string_range_function(int argc, QdlExpr *const *argv, FunctionEvalInfo *ei, string_range_function_t func,
                             CollectFlags flags, StandardError func_error)
{
    Texts all = {flags, {}};
    if (Value *error = function_iterate_argument_values(ei->pos, collect_text, &all, argc, argv, true,
                                                        walk_flags(flags & COLLECT_IGNORE_BLANKS)))
        return collection_error(error);
    if (all.texts.empty())
        return nullptr;
    std::vector<const char *> texts;
    for (const OwnedText &text : all.texts)
        texts.push_back(text.get());
    char *result = nullptr;
    if (func(texts.data(), int(texts.size()), &result)) {
        g_free(result);
        return value_new_error_std(ei->pos, func_error);
    }
    return value_new_string_nocopy(result);
}
