/*
 * Gathers the numbers or texts that arguments hold and applies functions to them, sparing work
 * when many formulas ask about the same long ranges. Filling a `NumberList` takes long ranges as
 * parts of shared kept numbers and reads everything else into its own collector. A reduction then
 * tries a quick way built on the kept numbers, next an answer kept for the same question, and last
 * the function itself on the joined numbers. Questions about order begin with plain scans and turn
 * to sorted numbers once they are repeated. Texts are read anew for each call.
 */
#include "core/formula/collect.h"

#include "core/formula/area.h"
#include "core/formula/call.h"
#include "core/formula/expr.h"
#include "core/formula/kept_numbers.h"
#include "core/numeric/noise.h"
#include "core/numeric/range_stat.h"
#include "core/workbook/workbook.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <optional>

// ---- Lists of numbers

struct NumberList {
    struct Part {                          // in the order of the arguments
        std::shared_ptr<KeptNumbers> kept; // null: among its own
        // Half-open, an index into the kept numbers or into `own.numbers`. A part in the list
        // holds at least one number.
        int from, to;
    };

    NumberList(const EvalPos *ep, CollectFlags flags) : own(ep, flags) {}
    Value *add(const EvalPos *ep, const Value *value);
    void add_own();

    std::vector<Part> parts; // empty when all are its own
    NumberCollector own;
    int own_in_parts = 0;
    std::vector<double> joined; // the numbers of several parts, once they were asked for
    std::optional<OrderedNumbers> in_order;
    int times_asked = 0;
};

static const double *numbers_in(const NumberList &list, const NumberList::Part &part)
{
    return (part.kept ? part.kept->data() : list.own.numbers.data()) + part.from;
}

// What was collected since the last part.
void NumberList::add_own()
{
    // With 3 of 5 own numbers covered, this adds the part from 3 to 5 and sets `own_in_parts` to
    // 5.
    if (const int count = int(own.numbers.size()); own_in_parts < count)
        parts.push_back({nullptr, std::exchange(own_in_parts, count), count});
}

Value *NumberList::add(const EvalPos *ep, const Value *value)
{
    constexpr int LONG = 64; // rows; below that, reading takes no time
    if (value->type == VALUE_CELLRANGE && !rangeref_is_gone(value->v_range)) {
        Sheet *sheet, *last_sheet;
        Range range;
        rangeref_normalize(&value->v_range, ep, &sheet, &last_sheet, &range);
        // Kept numbers are for one valid sheet; without them, or for a range over several sheets,
        // the values are read in the ordinary way.
        if (sheet == last_sheet && IS_SHEET(sheet) && range_height(&range) >= LONG)
            if (KeptRange kept = kept_range(ep, sheet, range, own.flags); kept.numbers) {
                if (kept.error)
                    return value_dup(kept.error);
                // First the numbers read so far, or they would end up behind the range: 5, a long
                // range and 7 give an own part 0 to 1, the kept part, and an own part 1 to 2.
                add_own();
                if (kept.from < kept.to)
                    parts.push_back({std::move(kept.numbers), kept.from, kept.to});
                return nullptr;
            }
    }
    return own.read(ep, value);
}

// `read(list)` adds to the list, and gives the error that ended it, or null.
template <class Read>
static bool fill(NumberList &list, Value **error, Read &&read)
{
    *error = read();
    // The error is dropped and the list counts as filled, with what was read before it.
    if (*error && list.own.flags & COLLECT_PASS_ERRORS) {
        value_release(*error);
        *error = nullptr;
    }
    // Numbers read after the last kept range still need a part. Without kept ranges `parts` stays
    // empty, and the functions below use `own.numbers` directly.
    if (!list.parts.empty())
        list.add_own();
    return !*error;
}

static bool fill(NumberList &list, int argc, QdlExpr *const *argv, const EvalPos *ep, Value **error)
{
    return fill(list, error, [&] {
        return function_each_argument(ep, argc, argv, collect_walk_flags(list.own.flags),
                                      [&](const Value *value) { return list.add(ep, value); });
    });
}

static bool fill(NumberList &list, const Value *value, const EvalPos *ep, Value **error)
{
    return fill(list, error, [&] { return value->type == VALUE_EMPTY ? nullptr : list.add(ep, value); });
}

NumberList *number_list_of_arguments(int argc, QdlExpr *const *argv, const EvalPos *ep, CollectFlags flags,
                                     Value **error)
{
    auto list = std::make_unique<NumberList>(ep, flags);
    return fill(*list, argc, argv, ep, error) ? list.release() : nullptr;
}

NumberList *number_list_of_value(const Value *value, const EvalPos *ep, CollectFlags flags, Value **error)
{
    auto list = std::make_unique<NumberList>(ep, flags);
    return fill(*list, value, ep, error) ? list.release() : nullptr;
}

void number_list_free(NumberList *list)
{
    delete list;
}

int number_list_count(const NumberList *list)
{
    if (list->parts.empty())
        return int(list->own.numbers.size());
    int count = 0;
    for (const NumberList::Part &part : list->parts)
        count += part.to - part.from;
    return count;
}

const double *number_list_peek(NumberList *list)
{
    if (list->parts.empty())
        return list->own.numbers.data();
    if (list->parts.size() == 1)
        return numbers_in(*list, list->parts[0]);
    // No part is empty, so an empty `joined` means that it wasn't built yet. It isn't extended
    // later, so the list has to be complete by now.
    if (list->joined.empty())
        for (const NumberList::Part &part : list->parts) {
            const double *first = numbers_in(*list, part);
            list->joined.insert(list->joined.end(), first, first + (part.to - part.from));
        }
    return list->joined.data();
}

double number_list_take_last(NumberList *list)
{
    // Both were built with the number that goes away.
    list->joined.clear();
    list->in_order.reset();
    NumberCollector &own = list->own;
    if (list->parts.empty()) {
        const double last = own.numbers.back();
        own.numbers.pop_back();
        return last;
    }
    NumberList::Part &part = list->parts.back();
    const double last = numbers_in(*list, part)[part.to - part.from - 1];
    // Kept numbers may be shared with other lists, so there just the end of the part moves; an own
    // number is really removed.
    if (!part.kept)
        own.numbers.pop_back();
    // Keeps parts from being empty. When the last part goes, `own.numbers` is empty too, and the
    // list counts 0.
    if (--part.to == part.from)
        list->parts.pop_back();
    return last;
}

// ---- What is found out about them

// Adds what tells the list from every other one. False when none of it is kept, or when it has too many numbers of its own.
static bool describe(const NumberList &list, KeptQuestion &question)
{
    constexpr int FEW = 8;
    if (list.parts.empty() || list.own.numbers.size() > FEW)
        return false;
    // Kept numbers are told by id and stretch, own ones by their stretch here and by their bits
    // below. A kept part 0 to 100 followed by the number 7 gives five entries: the id, 100, 0, 1
    // and the bits of 7.
    for (const NumberList::Part &part : list.parts) {
        question.push_back(part.kept ? part.kept->id() : 0);
        question.push_back(uint64_t(part.from) << 32 | unsigned(part.to));
    }
    for (const double x : list.own.numbers)
        question.push_back(std::bit_cast<uint64_t>(x));
    return true;
}

static bool is_asked_often(const NumberList &list)
{
    return std::ranges::any_of(list.parts, [](const auto &part) { return part.kept && part.kept->is_asked_often(); });
}

// Ways that begin with what is known of the kept numbers. False: it has to be computed in the ordinary way. The list isn't
// empty.
using QuickWay = bool(NumberList &list, double *result);

// The total, shared out among so many.
static bool quick_share(NumberList &list, int count, double *result)
{
    // The sum stays in `Wide` until after the division, so the total is rounded to double once.
    Wide total;
    double magnitudes = 0;
    for (const NumberList::Part &part : list.parts) {
        const double *xs = numbers_in(list, part);
        const int n = part.to - part.from;
        Wide sum;
        double sizes;
        if (!part.kept) {
            sum = wide_sum(n, [xs](int i) { return xs[i]; });
            sizes = sum_of_magnitudes(xs, n);
        } else if (!part.kept->sum(part.from, part.to, &sum, &sizes)) {
            return false;
        }
        total += sum;
        magnitudes += sizes;
    }
    *result = total_without_noise(double(total / count), magnitudes / count);
    // An infinite or undefined total is left to the function itself.
    return std::isfinite(total.high);
}

static bool quick_sum(NumberList &list, double *result)
{
    return quick_share(list, 1, result);
}

static bool quick_average(NumberList &list, double *result)
{
    return quick_share(list, number_list_count(&list), result);
}

// The number at a place from the smallest, or from the largest.
template <bool is_largest>
static bool quick_extreme(NumberList &list, double *result)
{
    *result = is_largest ? -HUGE_VAL : HUGE_VAL;
    for (const NumberList::Part &part : list.parts) {
        const double *xs = numbers_in(list, part);
        const int n = part.to - part.from;
        double x;
        // In kept numbers the extreme stands at an end of their order, place 0 or n - 1; own ones
        // are scanned. The larger or smaller of the parts wins, such as 9 of 7 and 9 for the
        // largest.
        if (part.kept)
            x = part.kept->ordered(part.from, part.to).at(is_largest ? n - 1 : 0);
        else
            (is_largest ? range_max : range_min)(xs, n, &x);
        *result = is_largest ? std::max(*result, x) : std::min(*result, x);
    }
    return true;
}

static bool quick_median(NumberList &list, double *result)
{
    return number_list_fractile(&list, 0.5, result) == 0;
}

static QuickWay *quick_way(float_range_function_t func)
{
    // The two functions named `_or_zero` share the way of their counterparts; since quick ways are
    // tried for n > 0 alone, an empty list stays with the function itself.
    static const struct {
        float_range_function_t func;
        QuickWay *way;
    } ways[] = {
        {range_sum, quick_sum},
        {range_average, quick_average},
        {range_max, quick_extreme<true>},
        {range_max_or_zero, quick_extreme<true>},
        {range_min, quick_extreme<false>},
        {range_min_or_zero, quick_extreme<false>},
        {range_median_inter, quick_median},
    };
    for (const auto &row : ways)
        if (row.func == func)
            return row.way;
    return nullptr;
}

static int take_answer(const KeptAnswer &answer, double *results)
{
    // Copies the whole array, so `results` needs its full room even if the function gives one
    // number.
    std::ranges::copy(answer.results, results);
    return answer.status;
}

int number_list_reduce(NumberList *list, float_range_function_t func, double *results)
{
    const int n = number_list_count(list);
    if (n > 0 && is_asked_often(*list))
        if (QuickWay *way = quick_way(func); way && way(*list, results))
            return 0;
    // The function's address comes first, so that the sum and the maximum of one list are
    // different questions.
    KeptQuestion question = {std::bit_cast<uintptr_t>(func)};
    if (!describe(*list, question))
        return func(number_list_peek(list), n, results);
    if (const KeptAnswer *known = kept_answer(question))
        return take_answer(*known, results);
    // Tells the kept numbers of a question whose answer wasn't known yet; a repeated one was
    // answered above and doesn't get here.
    for (const NumberList::Part &part : list->parts)
        if (part.kept)
            part.kept->asked_anew();
    KeptAnswer answer = {};
    // The status is kept with the results, so a failure is remembered as well.
    answer.status = func(number_list_peek(list), n, answer.results);
    kept_answer_add(std::move(question), answer);
    return take_answer(answer, results);
}

int number_lists_reduce(NumberList *xs, NumberList *ys, float_range_function2_t func, double *results)
{
    const int n = number_list_count(xs);
    // Without pairs there is nothing to compute: status 1, which `float_range_function2` turns
    // into its error.
    if (n == 0 || n != number_list_count(ys))
        return 1;
    KeptQuestion question = {std::bit_cast<uintptr_t>(func)};
    // One question holds both lists, in this order. If either can't be described, nothing is
    // looked up or kept.
    const bool is_kept = describe(*xs, question) && describe(*ys, question);
    if (const KeptAnswer *known = is_kept ? kept_answer(question) : nullptr)
        return take_answer(*known, results);

    const double *numbers[] = {number_list_peek(xs), number_list_peek(ys)};
    std::vector<double> complete[2];
    for (std::vector<double> &sample : complete)
        sample.reserve(size_t(n));
    // A NaN on either side drops the pair: 1, NaN, 3 with 4, 5, NaN leaves 1 with 4. The function
    // gets the count of whole pairs, which may be 0.
    for (int i = 0; i < n; ++i)
        if (!std::isnan(numbers[0][i]) && !std::isnan(numbers[1][i]))
            for (int k : {0, 1})
                complete[k].push_back(numbers[k][i]);
    KeptAnswer answer = {};
    answer.status = func(complete[0].data(), complete[1].data(), int(complete[0].size()), answer.results);
    if (is_kept)
        kept_answer_add(std::move(question), answer);
    return take_answer(answer, results);
}

// ---- The numbers in order of size

// Null when that isn't worth the while yet.
static const OrderedNumbers *in_order(NumberList *list)
{
    // A range on its own uses the order kept with its numbers, which other lists can use too. The
    // question is counted before the check.
    if (list->parts.size() == 1 && list->parts[0].kept) {
        const auto &[kept, from, to] = list->parts[0];
        kept->asked_anew();
        return kept->is_asked_often() ? &kept->ordered(from, to) : nullptr;
    }
    // Other lists are scanned for the first three questions and sorted at the fourth, into a copy
    // that later ones use.
    if (++list->times_asked <= 3)
        return nullptr;
    if (!list->in_order)
        list->in_order.emplace(std::span(number_list_peek(list), size_t(number_list_count(list))));
    return &*list->in_order;
}

template <class Predicate>
static int counted(NumberList *list, Predicate &&predicate)
{
    const double *first = number_list_peek(list);
    return int(std::count_if(first, first + number_list_count(list), predicate));
}

int number_list_count_below(NumberList *list, double x)
{
    // Strictly below: for 1, 2, 2, 5 and x = 2 this gives 1, and `number_list_count_up_to` gives
    // 3.
    const OrderedNumbers *ordered = in_order(list);
    return ordered ? ordered->count_below(x) : counted(list, [x](double y) { return y < x; });
}

int number_list_count_up_to(NumberList *list, double x)
{
    const OrderedNumbers *ordered = in_order(list);
    return ordered ? ordered->count_up_to(x) : counted(list, [x](double y) { return y <= x; });
}

double number_list_at(NumberList *list, int place)
{
    if (const OrderedNumbers *ordered = in_order(list))
        return ordered->at(place);
    // NaN remains unless `range_min_k` writes a result.
    double result = NAN;
    range_min_k(number_list_peek(list), number_list_count(list), &result, place);
    return result;
}

int number_list_fractile(NumberList *list, double f, double *result)
{
    const int n = number_list_count(list);
    // An empty list or a fraction outside 0 to 1, NaN included, goes to `range_fractile_inter`,
    // which gives the status for it.
    const OrderedNumbers *ordered = n > 0 && f >= 0 && f <= 1 ? in_order(list) : nullptr;
    if (!ordered)
        return range_fractile_inter(number_list_peek(list), n, result, f);
    // Two neighbours are enough. For n = 5 and f = 0.3 the place is 1.2: the numbers at 1 and 2
    // are taken, and 0.2 of the way between them. For f = 1 both are the last one, thanks to the
    // limit n - 1.
    const double place = (n - 1) * f;
    const int below = int(place);
    const double neighbours[] = {ordered->at(below), ordered->at(std::min(below + 1, n - 1))};
    return range_fractile_inter(neighbours, 2, result, place - below);
}

// ---- Collecting

// For g_free. What was left out has a 0 in its place, and its position stands in `missing`.
static double *copied(NumberList &list, int *n, GArray **missing)
{
    *n = number_list_count(&list);
    double *numbers = g_new(double, *n + 1); // which isn't null for an empty list
    std::copy_n(number_list_peek(&list), *n, numbers);
    if (missing) {
        *missing = g_array_new(false, false, sizeof(int));
        for (int i = 0; i < *n; ++i)
            if (std::isnan(numbers[i])) {
                numbers[i] = 0;
                g_array_append_val(*missing, i);
            }
    }
    return numbers;
}

double *collect_floats(int argc, QdlExpr *const *argv, const EvalPos *ep, CollectFlags flags, int *n, Value **error,
                       GArray **missing)
{
    // Places have to be kept for `missing`: 4, an ignored text and 6 give 4, 0, 6 and the position
    // 1.
    NumberList list(ep, missing ? flags | COLLECT_KEEP_PLACES : flags);
    // On an error `n` isn't written.
    return fill(list, argc, argv, ep, error) ? copied(list, n, missing) : nullptr;
}

double *collect_floats_value(const Value *value, const EvalPos *ep, CollectFlags flags, int *n, Value **error)
{
    NumberList list(ep, flags);
    return fill(list, value, ep, error) ? copied(list, n, nullptr) : nullptr;
}

// ---- Functions of numbers

// A collection that didn't come to its end: the marker that a callback stopped it is no result.
static Value *collection_error(Value *error)
{
    return error == value_terminate_err ? nullptr : error;
}

static Value *result_of(int status, const double *results, const EvalPos *ep, StandardError error)
{
    return status ? value_new_error_std(ep, error) : value_new_float(results[0]);
}

Value *float_range_function(int argc, QdlExpr *const *argv, FunctionEvalInfo *ei, float_range_function_t func,
                            CollectFlags flags, StandardError func_error)
{
    NumberList list(ei->pos, flags);
    Value *error;
    if (!fill(list, argc, argv, ei->pos, &error))
        return collection_error(error);
    double results[MOST_RESULTS];
    return result_of(number_list_reduce(&list, func, results), results, ei->pos, func_error);
}

Value *float_range_function2(const Value *value0, const Value *value1, FunctionEvalInfo *ei,
                             float_range_function2_t func, CollectFlags flags, StandardError func_error)
{
    // Both keep their places, or a value skipped in one would shift its later numbers against the
    // other's.
    NumberList xs(ei->pos, flags | COLLECT_KEEP_PLACES), ys(ei->pos, flags | COLLECT_KEEP_PLACES);
    Value *error;
    if (!fill(xs, value0, ei->pos, &error) || !fill(ys, value1, ei->pos, &error))
        return collection_error(error);
    double results[MOST_RESULTS];
    return result_of(number_lists_reduce(&xs, &ys, func, results), results, ei->pos, func_error);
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
    Treatment what = Treatment::COUNTED;
    if (!value)
        what = all->flags & COLLECT_IGNORE_BLANKS ? Treatment::SKIPPED : Treatment::COUNTED;
    else if (value->type == VALUE_ERROR)
        what = treatment(all->flags, COLLECT_IGNORE_ERRORS, COLLECT_ZERO_ERRORS);
    if (what == Treatment::REFUSED)
        return value_new_error_VALUE(ep);
    if (what == Treatment::COUNTED)
        all->texts.emplace_back(value && value->type != VALUE_ERROR ? value_get_as_string(value) : g_strdup(""));
    return nullptr;
}

Value *string_range_function(int argc, QdlExpr *const *argv, FunctionEvalInfo *ei, string_range_function_t func,
                             CollectFlags flags, StandardError func_error)
{
    Texts all = {flags, {}};
    // Being strict, the walk ends at the first error value and returns it.
    if (Value *error = function_iterate_argument_values(ei->pos, collect_text, &all, argc, argv, true,
                                                        collect_walk_flags(flags & COLLECT_IGNORE_BLANKS)))
        return collection_error(error);
    if (all.texts.empty())
        return nullptr;
    // Pointers into `all.texts`, which owns the strings and must stay unchanged until `func` is
    // done.
    std::vector<const char *> texts;
    for (const OwnedText &text : all.texts)
        texts.push_back(text.get());
    char *result = nullptr;
    if (func(texts.data(), int(texts.size()), &result)) {
        // A failing function may have left a text as well.
        g_free(result);
        return value_new_error_std(ei->pos, func_error);
    }
    return value_new_string_nocopy(result);
}
