/*
 * Adds SUM, PRODUCT and QUADREL_VERSION to the functions that formulas can call. A static table
 * pairs each descriptor with the name of its group; func_builtin_init registers the rows in order
 * and keeps the handles, and func_builtin_shutdown frees them. The two numeric functions receive
 * unevaluated expressions and leave the walk over them to float_range_function, which gets the
 * calculation as a parameter.
 */
#include "base/places.h"
#include "core/formula/collect.h"
#include "core/formula/function.h"
#include "core/numeric/range_stat.h"

// Shared by both, so that SUM and PRODUCT leave out the same kinds of values.
static constexpr CollectFlags plain_numbers = COLLECT_IGNORE_STRINGS | COLLECT_IGNORE_BOOLS | COLLECT_IGNORE_BLANKS;

static Value *quadrel_sum(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    return float_range_function(argc, argv, ei, range_sum, plain_numbers, ERROR_VALUE);
}

static Value *quadrel_product(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    // The variant with zero matters when nothing is left to multiply: the help promises 0 there,
    // not the mathematical 1.
    return float_range_function(argc, argv, ei, range_product_or_zero, plain_numbers, ERROR_VALUE);
}

static Value *quadrel_version(FunctionEvalInfo *, const Value *const *)
{
    return value_new_string(QUADREL_VERSION);
}

static const char *const help_sum =
    "@FUNCTION=SUM\n"
    "@SYNTAX=SUM(value1, value2, ...)\n"
    "@DESCRIPTION=SUM computes the sum of all the values and cells referenced in the argument list.\n\n"
    "* Texts, truth values and empty cells are left out, as in other spreadsheets.\n"
    "@EXAMPLES=\n"
    "Let us assume that the cells A1, A2, ..., A5 contain numbers 11, 15, 17, 21, and 43.  Then\n"
    "SUM(A1:A5) equals 107.\n\n"
    "@SEEALSO=AVERAGE, COUNT";

static const char *const help_product =
    "@FUNCTION=PRODUCT\n"
    "@SYNTAX=PRODUCT(value1, value2, ...)\n"
    "@DESCRIPTION=PRODUCT returns the product of all the values and cells referenced in the argument list.\n\n"
    "* Empty cells are left out, as in other spreadsheets.  In particular, this means that if all cells are empty, the "
    "result will be 0.\n\n"
    "@EXAMPLES=\n"
    "PRODUCT(2,5,9) equals 90.\n\n"
    "@SEEALSO=SUM, COUNT, G_PRODUCT";

static const char *const help_version = "@FUNCTION=QUADREL_VERSION\n"
                                        "@SYNTAX=QUADREL_VERSION()\n"
                                        "@DESCRIPTION=QUADREL_VERSION returns the version of quadrel as a string.\n"
                                        "@EXAMPLES=\n"
                                        "QUADREL_VERSION().\n\n"
                                        "@SEEALSO=";

// Functions under fn_nodes get expressions, those under fn_args get values. The help texts are
// given by the address of their pointer, so these must be static variables too.
static const struct {
    const char *group;
    QdlFuncDescriptor descriptor;
} functions[] = {
    {"Mathematics",
     {.name = "sum",
      .arg_names = "number,number,",
      .help = &help_sum,
      .fn_nodes = quadrel_sum,
      .flags = QDL_FUNC_AUTO_FIRST,
      .impl_status = QDL_FUNC_IMPL_COMPLETE,
      .test_status = QDL_FUNC_TEST_BASIC}},
    {"Mathematics",
     {.name = "product",
      .arg_names = "number,number,",
      .help = &help_product,
      .fn_nodes = quadrel_product,
      .impl_status = QDL_FUNC_IMPL_COMPLETE,
      .test_status = QDL_FUNC_TEST_BASIC}},
    {"Quadrel",
     {.name = "quadrel_version",
      .arg_spec = "",
      .arg_names = "",
      .help = &help_version,
      .fn_args = quadrel_version,
      .impl_status = QDL_FUNC_IMPL_UNIQUE_TO_QUADREL,
      .test_status = QDL_FUNC_TEST_EXHAUSTIVE}},
};

static std::vector<QdlFunc *> registered;

void func_builtin_init()
{
    // Bound by reference on purpose: &descriptor then points into the static table, whereas a copy
    // would be gone after its round.
    for (const auto &[group, descriptor] : functions)
        registered.push_back(qdl_func_add(qdl_func_group_fetch(group), &descriptor));
}

void func_builtin_shutdown()
{
    // The exchange empties the list before anything is freed, so a second shutdown finds nothing
    // to free and a later init starts afresh.
    for (QdlFunc *func : std::exchange(registered, {}))
        qdl_func_free(func);
}
