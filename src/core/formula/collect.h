// Gathering the numbers or texts that the arguments of a function hold.
//
// Included by modules: plain C. The numeric functions return 0 on success.

#pragma once

#include "core/formula/descriptor.h"

G_BEGIN_DECLS

// What becomes of a value that is no number. Without a flag for its kind it gives #VALUE!; a blank counts as 0.
typedef enum CollectFlags {
    COLLECT_IGNORE_STRINGS = 0x1,
    COLLECT_ZERO_STRINGS = 0x2,
    COLLECT_IGNORE_BOOLS = 0x10,
    COLLECT_BOOLS_AS_NUMBERS = 0x20,
    COLLECT_IGNORE_ERRORS = 0x100,
    COLLECT_ZERO_ERRORS = 0x200,
    COLLECT_IGNORE_BLANKS = 0x1000,
    COLLECT_IGNORE_SUBTOTALS = 0x2000, // and rows that a filter hides
    COLLECT_STRINGS_AS_DATES = 0x4000,
    COLLECT_KEEP_PLACES = 0x8000, // what is ignored is a NaN in its place
    // An error is treated as the flags for errors say. Otherwise the first one ends the collection.
    COLLECT_PASS_ERRORS = 0x10000
} CollectFlags;

// They may give up to MOST_RESULTS numbers.
typedef int (*float_range_function_t)(const double *xs, int n, double *result);
typedef int (*float_range_function2_t)(const double *xs, const double *ys, int n, double *result);
enum { MOST_RESULTS = 4 };
typedef int (*string_range_function_t)(const char *const *texts, int n, char **result); // the result is for g_free

// The numbers, for g_free; null with `error` set when there is an error among them. `missing`, which may be null,
// receives the positions of skipped values in ascending order, for g_array_unref; the numbers then hold a 0 for each.
double *collect_floats(int argc, QdlExpr *const *argv, const EvalPos *ep, CollectFlags flags, int *n, Value **error,
                       GArray **missing);
double *collect_floats_value(const Value *value, const EvalPos *ep, CollectFlags flags, int *n, Value **error);

// Collects, computes, and gives the result or the standard error `func_error`.
Value *float_range_function(int argc, QdlExpr *const *argv, FunctionEvalInfo *ei, float_range_function_t func,
                            CollectFlags flags, StandardError func_error);
// For paired samples: a value that one of them skips is left out of both.
Value *float_range_function2(const Value *value0, const Value *value1, FunctionEvalInfo *ei,
                             float_range_function2_t func, CollectFlags flags, StandardError func_error);
Value *string_range_function(int argc, QdlExpr *const *argv, FunctionEvalInfo *ei, string_range_function_t func,
                             CollectFlags flags, StandardError func_error);

// The numbers that some arguments hold. Those of a long range, and what was found out about them, are kept while a workbook is
// recalculated: each formula of a column may ask about a whole column, or about one row more than the formula above.
struct NumberList;
typedef struct NumberList NumberList;

// Null when there is an error among them.
NumberList *number_list_of_arguments(int argc, QdlExpr *const *argv, const EvalPos *ep, CollectFlags flags,
                                     Value **error);
NumberList *number_list_of_value(const Value *value, const EvalPos *ep, CollectFlags flags, Value **error);
void number_list_free(NumberList *list);

int number_list_count(const NumberList *list);
const double *number_list_peek(NumberList *list); // in their order, until something is evaluated
double number_list_take_last(NumberList *list);   // from a list that isn't empty

// What a function of numbers gives, which depends on nothing else. `results` has room for MOST_RESULTS.
int number_list_reduce(NumberList *list, float_range_function_t func, double *results);
// For lists of one length, with COLLECT_KEEP_PLACES: the function gets the pairs of which both are numbers.
int number_lists_reduce(NumberList *xs, NumberList *ys, float_range_function2_t func, double *results);

// The numbers in order of size.
int number_list_count_below(NumberList *list, double x);
int number_list_count_up_to(NumberList *list, double x);              // with those equal to it
double number_list_at(NumberList *list, int place);                   // from 0, the smallest
int number_list_fractile(NumberList *list, double f, double *result); // as range_fractile_inter

G_END_DECLS

#ifdef __cplusplus
FLAG_OPERATORS(CollectFlags)
#endif
