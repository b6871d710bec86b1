// The statistics module: the table of its functions.

#include "core/plugin/module.h"

static Value *average(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    return float_range_function(argc, argv, ei, range_average,
                                COLLECT_IGNORE_STRINGS | COLLECT_IGNORE_BOOLS | COLLECT_IGNORE_BLANKS, ERROR_DIV0);
}

G_BEGIN_DECLS

QDL_MODULE_HEADER;

G_MODULE_EXPORT extern const QdlFuncDescriptor stat_functions[];
const QdlFuncDescriptor stat_functions[] = {
    {"average", nullptr, "number,number,", nullptr, nullptr, average},
    {},
};

G_END_DECLS
