// What a provider of worksheet functions hands over: a table of descriptors, ended by one whose name is null.
//
// A function either takes checked argument values (`fn_args` with `arg_spec`) or its unevaluated arguments (`fn_nodes`).
// The letters of `arg_spec`, one for each argument; those after a "|" are optional:
//     f number   s text   b boolean   r range of cells   A area   E scalar or error   S scalar   ? any
//
// Where a formula hands over an area for a scalar, an array formula above all, the handler is called for each of its cells in turn.
// Only `r`, `A` and `?` get the area itself.
//
// Included by modules: plain C.

#pragma once

#include "core/value/value.h"

G_BEGIN_DECLS

typedef struct QdlExpr QdlExpr;
typedef struct QdlFunc QdlFunc;

// What every handler is told about its call.
typedef struct FunctionEvalInfo {
    const EvalPos *pos;
    const QdlExpr *func_call;
} FunctionEvalInfo;

typedef enum QdlFuncFlags {
    QDL_FUNC_PLACEHOLDER = 0x08,
    QDL_FUNC_WORKBOOK_LOCAL = 0x20,
    // The number format that suits the result.
    QDL_FUNC_AUTO_MONETARY = 0x100,
    QDL_FUNC_AUTO_DATE = 0x200,
    QDL_FUNC_AUTO_TIME = 0x300,
    QDL_FUNC_AUTO_PERCENT = 0x400,
    QDL_FUNC_AUTO_FIRST = 0x500,  // that of the first argument
    QDL_FUNC_AUTO_SECOND = 0x600, // that of the second
    QDL_FUNC_AUTO_UNITLESS = 0x700,
    QDL_FUNC_AUTO_MASK = 0x700
} QdlFuncFlags;

typedef enum QdlFuncImplStatus {
    QDL_FUNC_IMPL_EXISTS,
    QDL_FUNC_IMPL_UNIMPLEMENTED,
    QDL_FUNC_IMPL_SUBSET,
    QDL_FUNC_IMPL_COMPLETE,
    QDL_FUNC_IMPL_SUPERSET,
    QDL_FUNC_IMPL_SUBSET_WITH_EXTENSIONS,
    QDL_FUNC_IMPL_UNDER_DEVELOPMENT,
    QDL_FUNC_IMPL_UNIQUE_TO_QUADREL
} QdlFuncImplStatus;

typedef enum QdlFuncTestStatus {
    QDL_FUNC_TEST_UNKNOWN,
    QDL_FUNC_TEST_NO_TESTSUITE,
    QDL_FUNC_TEST_BASIC,
    QDL_FUNC_TEST_EXHAUSTIVE,
    QDL_FUNC_TEST_UNDER_DEVELOPMENT
} QdlFuncTestStatus;

// `args` has a slot for each possible argument, null for those not given. The result belongs to the caller; the
// arguments stay with theirs.
typedef Value *(*QdlFuncArgsHandler)(FunctionEvalInfo *ei, const Value *const *args);
typedef Value *(*QdlFuncNodesHandler)(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv);
// Called when a formula that uses the function begins or ends to depend on others; `link` returns DependentFlags.
typedef int (*QdlFuncLinker)(FunctionEvalInfo *ei);
typedef void (*QdlFuncUnlinker)(FunctionEvalInfo *ei);
// Told 1 when the function gets its first use and 0 when it loses its last.
typedef void (*QdlFuncRefNotify)(QdlFunc *func, int refs);

typedef struct QdlFuncDescriptor {
    const char *name;
    const char *arg_spec;
    const char *arg_names;   // separated by ","
    const char *const *help; // sections "@TOKEN=text"; the text may be null
    QdlFuncArgsHandler fn_args;
    QdlFuncNodesHandler fn_nodes;
    QdlFuncLinker linker;
    QdlFuncUnlinker unlinker;
    QdlFuncRefNotify ref_notify;
    QdlFuncFlags flags;
    QdlFuncImplStatus impl_status;
    QdlFuncTestStatus test_status;
} QdlFuncDescriptor;

G_END_DECLS

#ifdef __cplusplus
FLAG_OPERATORS(QdlFuncFlags)
#endif
