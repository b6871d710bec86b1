// Calling worksheet functions, and walking over the values of their arguments.
//
// Included by modules: plain C.

#pragma once

#include "core/formula/descriptor.h"
#include "core/formula/eval_pos.h"
#include "core/formula/value_area.h"

G_BEGIN_DECLS

// Calls a function of that name with values that the caller keeps; null when a precondition fails.
Value *function_call_with_values(const EvalPos *ep, const char *fn_name, int argc, const Value *const *values);
Value *function_def_call_with_values(const EvalPos *ep, QdlFunc *func, int argc, const Value *const *values);

// Gets each value that the arguments hold, cell by cell; null for a missing cell. A result ends the walk. An element of an
// array is valid during the call alone.
typedef Value *(*FunctionIterateCB)(const EvalPos *ep, const Value *value, void *closure);
// `strict`: the first error value ends the walk and is returned.
Value *function_iterate_argument_values(const EvalPos *ep, FunctionIterateCB callback, void *closure, int argc,
                                        QdlExpr *const *argv, bool strict, CellWalkFlags flags);
Value *function_iterate_do_value(const EvalPos *ep, FunctionIterateCB callback, void *closure, const Value *value,
                                 bool strict, CellWalkFlags flags);

G_END_DECLS

#ifdef __cplusplus
#include "core/formula/eval.h"

#include <functional>

// Gives the value of each argument that the walks above would go over. A result ends it.
Value *function_each_argument(const EvalPos *ep, int argc, QdlExpr *const *argv, CellWalkFlags flags,
                              const std::function<Value *(const Value *value)> &take);

// Evaluates the call of `ei`: checks, converts and spreads the arguments as the function asks.
Value *function_call_with_list(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv, QdlExprEvalFlags flags);
#endif
