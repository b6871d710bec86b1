#include "core/formula/function.h"

#include "core/base/symbol_table.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <climits>
#include <cstring>

static SymbolTable *table;
static std::vector<std::unique_ptr<QdlFuncGroup>> groups; // by display name

void functions_init()
{
    table = symbol_table_new();
    func_builtin_init();
}

void functions_shutdown()
{
    func_builtin_shutdown();
    symbol_table_destroy(table);
    table = nullptr;
}

QdlFuncGroup *qdl_func_group_fetch(const char *name)
{
    for (auto &group : groups)
        if (strcmp(group->internal_name.c_str(), name) == 0)
            return group.get();
    auto group = std::make_unique<QdlFuncGroup>();
    group->internal_name = SharedText(name);
    group->display_name = SharedText(_(name));
    auto place = std::find_if(groups.begin(), groups.end(), [&](const auto &other) {
        return g_utf8_collate(other->display_name.c_str(), group->display_name.c_str()) > 0;
    });
    return groups.insert(place, std::move(group))->get();
}

void qdl_func_group_add_func(QdlFuncGroup *group, QdlFunc *func)
{
    func->fn_group = group;
    group->functions.insert(group->functions.begin(), func);
}

static bool take_definition(QdlFunc *func, const QdlFuncDescriptor *desc)
{
    func->arg_names = desc->arg_names ? desc->arg_names : "";
    func->help = desc->help ? *desc->help : nullptr;
    func->linker = desc->linker;
    func->unlinker = desc->unlinker;
    func->flags = desc->flags;
    func->impl_status = desc->impl_status;
    func->test_status = desc->test_status;
    func->fn_args = desc->fn_args;
    func->fn_nodes = desc->fn_nodes;
    if (!desc->fn_args) {
        func->fn_type = QDL_FUNC_TYPE_NODES;
        func->max_args = INT_MAX;
        return desc->fn_nodes;
    }
    func->fn_type = QDL_FUNC_TYPE_ARGS;
    const std::string letters = desc->arg_spec;
    func->min_args = int(std::min(letters.rfind('|'), letters.size()));
    func->arg_types = letters;
    std::erase(func->arg_types, '|');
    func->max_args = int(func->arg_types.size());
    return true;
}

static QdlFunc *enter(QdlFuncGroup *group, QdlFunc *func)
{
    qdl_func_group_add_func(group, func);
    symbol_install(table, func->name.c_str(), 0, func);
    return func;
}

QdlFunc *qdl_func_add(QdlFuncGroup *group, const QdlFuncDescriptor *desc)
{
    auto func = std::make_unique<QdlFunc>();
    func->name = desc->name;
    func->ref_notify = desc->ref_notify;
    if (!take_definition(func.get(), desc))
        return nullptr;
    return enter(group, func.release());
}

QdlFunc *qdl_func_add_stub(QdlFuncGroup *group, const char *name, QdlFuncLoader loader, QdlFuncRefNotify ref_notify)
{
    auto *func = new QdlFunc;
    func->name = name;
    func->loader = loader;
    func->ref_notify = ref_notify;
    return enter(group, func);
}

void qdl_func_load_stub(QdlFunc *func)
{
    g_return_if_fail(func->fn_type == QDL_FUNC_TYPE_STUB);
    QdlFuncDescriptor desc = {};
    if (func->loader(func, &desc))
        take_definition(func, &desc);
}

void qdl_func_free(QdlFunc *func)
{
    g_return_if_fail(func->ref_count == 0);
    std::erase(func->fn_group->functions, func);
    if (func->fn_group->functions.empty())
        std::erase_if(groups, [&](const auto &group) { return group.get() == func->fn_group; });
    symbol_unref(symbol_lookup(table, func->name.c_str()));
    delete func;
}

QdlFunc *qdl_func_lookup(const char *name, const Workbook *)
{
    const Symbol *symbol = symbol_lookup(table, name);
    return symbol ? static_cast<QdlFunc *>(symbol->data) : nullptr;
}

void qdl_func_ref(QdlFunc *func)
{
    if (++func->ref_count == 1 && func->ref_notify)
        func->ref_notify(func, 1);
}

void qdl_func_unref(QdlFunc *func)
{
    g_return_if_fail(func->ref_count > 0);
    if (--func->ref_count == 0 && func->ref_notify)
        func->ref_notify(func, 0);
}

void *qdl_func_get_user_data(const QdlFunc *func)
{
    return func->user_data;
}

void qdl_func_set_user_data(QdlFunc *func, void *data)
{
    func->user_data = data;
}

const char *qdl_func_get_name(const QdlFunc *func)
{
    return func->name.c_str();
}
