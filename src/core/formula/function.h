// The registry of worksheet functions: every function that a formula can name, filed in groups for the dialogs.
//
// A function is found in any ASCII letter case. One that a plugin offers begins as a stub, whose real definition is
// loaded when somebody needs more than its name; every question below loads it. Expression nodes and the tools hold uses
// of the functions they call: a function in use isn't freed, and tells its provider of its first and last use.

#pragma once

#include "core/formula/descriptor.h"

#include <optional>
#include <string>
#include <vector>

struct QdlExprConventions;
struct QdlFuncGroup;
struct Symbol;

enum QdlFuncType { QDL_FUNC_TYPE_ARGS, QDL_FUNC_TYPE_NODES, QDL_FUNC_TYPE_STUB };

// Fills the descriptor of a stub's function; false when it can't.
using QdlFuncLoader = bool (*)(QdlFunc *func, QdlFuncDescriptor *desc);

struct QdlFunc {
    std::string name;
    std::string arg_names;
    const char *help = nullptr;
    QdlFuncType fn_type = QDL_FUNC_TYPE_STUB;
    QdlFuncArgsHandler fn_args = nullptr;
    QdlFuncNodesHandler fn_nodes = nullptr;
    QdlFuncLoader loader = nullptr;
    int min_args = 0, max_args = 0;
    std::string arg_types; // one letter for each of `max_args` arguments
    QdlFuncGroup *fn_group = nullptr;
    QdlFuncLinker linker = nullptr;
    QdlFuncUnlinker unlinker = nullptr;
    QdlFuncRefNotify ref_notify = nullptr;
    QdlFuncImplStatus impl_status = QDL_FUNC_IMPL_EXISTS;
    QdlFuncTestStatus test_status = QDL_FUNC_TEST_UNKNOWN;
    QdlFuncFlags flags = {};
    int ref_count = 0;           // uses
    QdlFunc *provider = nullptr; // of a placeholder's name; one in use holds a use of it
    Symbol *symbol = nullptr;    // under which the registry finds it; null for one that a workbook keeps
    void *user_data = nullptr;
};

struct QdlFuncGroup {
    SharedText internal_name, display_name;
    bool has_translation = false;
    std::vector<QdlFunc *> functions; // newest first
};

void functions_init();
void functions_shutdown();

// The group of that internal name, made when there is none. `display` may be null.
QdlFuncGroup *qdl_func_group_fetch(const char *name);
QdlFuncGroup *qdl_func_group_fetch_with_translation(const char *name, const char *display);
QdlFuncGroup *qdl_func_group_get_nth(int n); // in the order of the display names; null behind the last
void qdl_func_group_add_func(QdlFuncGroup *group, QdlFunc *func);

// Null when the descriptor is refused.
QdlFunc *qdl_func_add(QdlFuncGroup *group, const QdlFuncDescriptor *desc);
QdlFunc *qdl_func_add_stub(QdlFuncGroup *group, const char *name, QdlFuncLoader loader, QdlFuncRefNotify ref_notify);
void qdl_func_load_stub(QdlFunc *func);
// A function that gives #NAME?, for a name that nobody provides; in `wb` alone when that is given.
QdlFunc *qdl_func_add_placeholder(Workbook *wb, const char *name, const char *type);
// For conventions that accept such names: the call of a new placeholder.
QdlExpr *qdl_func_placeholder_factory(const char *name, std::vector<QdlExpr *> &args, const QdlExprConventions *convs);
// The function that a call means now: a placeholder stands for whoever has come to provide its name since.
QdlFunc *qdl_func_provided(QdlFunc *func);
void qdl_func_find_providers();    // for placeholders, after functions have come
bool qdl_func_is_any_unknown();    // whether a formula calls a placeholder
void qdl_func_free(QdlFunc *func); // refused while it is in use; an older one of the name is found again

QdlFunc *qdl_func_lookup(const char *name, const Workbook *wb); // `wb` may be null
std::vector<QdlFunc *> qdl_func_get_all();                      // that every workbook finds, in no order
void qdl_func_ref(QdlFunc *func);
void qdl_func_unref(QdlFunc *func);

void *qdl_func_get_user_data(const QdlFunc *func);
void qdl_func_set_user_data(QdlFunc *func, void *data);
const char *qdl_func_get_name(const QdlFunc *func);

// What the dialogs ask.
void function_def_count_args(QdlFunc *func, int *min, int *max);
char function_def_get_arg_type(QdlFunc *func, int arg_idx);
const char *function_def_get_arg_type_string(QdlFunc *func, int arg_idx);
std::optional<std::string> function_def_get_arg_name(QdlFunc *func, int arg_idx);

// A help text cut into its sections: token names and texts in turn.
struct TokenizedHelp {
    std::vector<std::string> sections;
    bool translated = false;
};
TokenizedHelp tokenized_help_new(QdlFunc *func);
const char *tokenized_help_find(const TokenizedHelp &help, const char *token);

// The built-in functions: sum, product and the program's version.
void func_builtin_init();
void func_builtin_shutdown();
// Writes the help texts of all functions (1), or a table of what is built and tested (0).
void function_dump_defs(const char *filename, int dump_type);
