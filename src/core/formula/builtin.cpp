#include "core/base/places.h"
#include "core/formula/collect.h"
#include "core/formula/function.h"
#include "core/numeric/range_stat.h"

static constexpr CollectFlags plain_numbers = COLLECT_IGNORE_STRINGS | COLLECT_IGNORE_BOOLS | COLLECT_IGNORE_BLANKS;

static Value *quadrel_sum(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    return float_range_function(argc, argv, ei, range_sum, plain_numbers, ERROR_VALUE);
}

static Value *quadrel_version(FunctionEvalInfo *, const Value *const *)
{
    return value_new_string(QUADREL_VERSION);
}

static QdlFuncGroup *mathematics, *own;

void func_builtin_init()
{
    mathematics = qdl_func_group_fetch("Mathematics");
    QdlFuncDescriptor sum = {"sum", nullptr, "number,number,"};
    sum.fn_nodes = quadrel_sum;
    sum.flags = QDL_FUNC_AUTO_FIRST;
    qdl_func_add(mathematics, &sum);
    own = qdl_func_group_fetch("Quadrel");
    QdlFuncDescriptor version = {"quadrel_version", "", ""};
    version.fn_args = quadrel_version;
    qdl_func_add(own, &version);
}

void func_builtin_shutdown()
{
    for (QdlFuncGroup *group : {mathematics, own})
        for (QdlFunc *func : std::vector(group->functions))
            qdl_func_free(func);
}
