/*
 * Functions are found by name through one symbol table and listed for the dialogs in groups sorted
 * by display name. A function that a workbook keeps stays out of the table and is found through
 * that workbook. A stub is filled in place by its loader, so pointers to it stay good.
 * Placeholders stand for unknown names and pass their use on to a real function once one is
 * installed under the name. functions_init has to run first, since the table is null until then.
 */
#include "core/formula/function.h"

#include "base/symbol_table.h"
#include "core/format/format.h"
#include "core/formula/expr.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <climits>
#include <cstring>

static constexpr int FUNCTION_SYMBOL = 0;

static SymbolTable *table;
static std::vector<std::unique_ptr<QdlFuncGroup>> groups; // by display name
static QdlFuncGroup *unknown_functions;                   // null until there is one

void functions_init()
{
    table = symbol_table_new();
    func_builtin_init();
}

// The loop goes over a copy, because qdl_func_free takes each function out of the original list
// and drops the group with its last one.
void functions_shutdown()
{
    // One that is still called is left for the report about leaked expressions.
    if (unknown_functions)
        for (QdlFunc *func : std::vector(unknown_functions->functions))
            if (func->ref_count == 0)
                qdl_func_free(func);
    func_builtin_shutdown();
    // Last, since qdl_func_free still releases symbols and looks names up in the table.
    symbol_table_destroy(std::exchange(table, nullptr));
}

std::vector<QdlFunc *> qdl_func_get_all()
{
    std::vector<QdlFunc *> functions;
    for (const auto &[name, symbol] : table->symbols)
        if (symbol->type == FUNCTION_SYMBOL)
            functions.push_back(static_cast<QdlFunc *>(symbol->data));
    return functions;
}

// ---- Groups

static QdlFuncGroup *enter_group(std::unique_ptr<QdlFuncGroup> group)
{
    // The new group goes before the first one that sorts behind it: with Date and Math there,
    // Logic lands before Math. Later insertions move only the owning pointers, so the returned one
    // stays good.
    const auto place = std::find_if(groups.begin(), groups.end(), [&](const auto &other) {
        return g_utf8_collate(other->display_name.c_str(), group->display_name.c_str()) > 0;
    });
    return groups.insert(place, std::move(group))->get();
}

QdlFuncGroup *qdl_func_group_fetch_with_translation(const char *name, const char *display)
{
    g_return_val_if_fail(name != nullptr, nullptr);
    const auto found = std::find_if(groups.begin(), groups.end(),
                                    [&](const auto &group) { return strcmp(group->internal_name.c_str(), name) == 0; });
    if (found == groups.end())
        return enter_group(std::make_unique<QdlFuncGroup>(
            QdlFuncGroup{SharedText(name), SharedText(display ? display : name), display != nullptr, {}}));
    // Compares pointers: gettext returns its very argument when it has no translation, and then
    // there is nothing to rename to.
    if (!display || display == name || (*found)->has_translation)
        return found->get();
    // The display name decides the place, so the group is taken out, renamed and entered anew. The
    // object stays the same, and its functions' fn_group pointers stay good.
    std::unique_ptr<QdlFuncGroup> group = std::move(*found);
    groups.erase(found);
    group->display_name = SharedText(display);
    group->has_translation = true;
    return enter_group(std::move(group));
}

QdlFuncGroup *qdl_func_group_fetch(const char *name)
{
    g_return_val_if_fail(name != nullptr, nullptr);
    return qdl_func_group_fetch_with_translation(name, _(name));
}

QdlFuncGroup *qdl_func_group_get_nth(int n)
{
    return n >= 0 && n < int(groups.size()) ? groups[n].get() : nullptr;
}

void qdl_func_group_add_func(QdlFuncGroup *group, QdlFunc *func)
{
    g_return_if_fail(group != nullptr);
    g_return_if_fail(func != nullptr);
    func->fn_group = group;
    // In front, so that uncover meets the newest function of a group first.
    group->functions.insert(group->functions.begin(), func);
}

// ---- Definitions

static void set_args(QdlFunc *func, QdlFuncArgsHandler handler, const std::string &letters)
{
    func->fn_type = QDL_FUNC_TYPE_ARGS;
    func->fn_args = handler;
    // The index of the bar is the number of required arguments before it: ff|bs gives a minimum of
    // 2 and, with the bar erased, a maximum of 4. Without a bar npos becomes -1, and all arguments
    // are required.
    func->min_args = int(letters.rfind('|'));
    func->arg_types = letters;
    std::erase(func->arg_types, '|');
    func->max_args = int(func->arg_types.size());
    if (func->min_args < 0)
        func->min_args = func->max_args;
}

static void set_nodes(QdlFunc *func, QdlFuncNodesHandler handler)
{
    func->fn_type = QDL_FUNC_TYPE_NODES;
    func->fn_nodes = handler;
    func->min_args = 0;
    func->max_args = INT_MAX;
}

// All that a descriptor says but the name and who is told of the function's use.
static bool take_definition(QdlFunc *func, const QdlFuncDescriptor *desc)
{
    const char *letters = desc->arg_spec ? desc->arg_spec : "";
    if (desc->fn_args) {
        static const char *const valid_tokens = "fsbraAES?|";
        // Checked before anything is written, so a refused descriptor leaves the function as it
        // was.
        g_return_val_if_fail(strspn(letters, valid_tokens) == strlen(letters), false);
        set_args(func, desc->fn_args, letters);
    } else {
        if (*letters)
            g_warning("Arg spec for node function -- why?");
        set_nodes(func, desc->fn_nodes);
    }
    func->arg_names = desc->arg_names ? desc->arg_names : "";
    // Only the pointer is kept, so the text has to outlive the function.
    func->help = desc->help ? *desc->help : nullptr;
    func->linker = desc->linker;
    func->unlinker = desc->unlinker;
    func->flags = desc->flags;
    func->impl_status = desc->impl_status;
    func->test_status = desc->test_status;
    return true;
}

static void install(QdlFunc *func)
{
    // A placeholder gives up its symbol but stays in its group, where uncover can find it again.
    // The pointer is cleared so that qdl_func_free doesn't release the symbol a second time.
    if (const Symbol *taken = symbol_lookup(table, func->name.c_str()))
        if (auto *other = static_cast<QdlFunc *>(taken->data); other->flags & QDL_FUNC_PLACEHOLDER)
            symbol_unref(std::exchange(other->symbol, nullptr)); // it has waited for this one
    func->symbol = symbol_install(table, func->name.c_str(), FUNCTION_SYMBOL, func);
}

// After a function has gone: one that it had hidden is found again, a real one before a placeholder.
static void uncover(const char *name)
{
    QdlFunc *hidden = nullptr;
    // The first real function met wins; a placeholder is taken only while no real one has turned
    // up. The function that has gone must have left its group already, or it would be found here.
    for (const auto &group : groups)
        for (QdlFunc *func : group->functions)
            if (!(func->flags & QDL_FUNC_WORKBOOK_LOCAL) && qdl_ascii_strcase_equal(func->name.c_str(), name) &&
                (!hidden || hidden->flags & QDL_FUNC_PLACEHOLDER))
                hidden = func;
    if (!hidden)
        return;
    if (hidden->symbol)
        symbol_unref(hidden->symbol);
    install(hidden);
}

QdlFunc *qdl_func_add(QdlFuncGroup *group, const QdlFuncDescriptor *desc)
{
    g_return_val_if_fail(group != nullptr, nullptr);
    g_return_val_if_fail(desc != nullptr, nullptr);
    if (!desc->fn_args && !desc->fn_nodes) {
        g_warning("Invalid function has neither args nor nodes handler");
        return nullptr;
    }
    auto func = std::make_unique<QdlFunc>();
    // Set here and not in take_definition, because a stub keeps the name and notifier it was added
    // with when it is loaded.
    func->name = desc->name;
    func->ref_notify = desc->ref_notify;
    if (!take_definition(func.get(), desc))
        return nullptr;
    qdl_func_group_add_func(group, func.get());
    if (!(func->flags & QDL_FUNC_WORKBOOK_LOCAL))
        install(func.get());
    return func.release();
}

QdlFunc *qdl_func_add_stub(QdlFuncGroup *group, const char *name, QdlFuncLoader loader, QdlFuncRefNotify ref_notify)
{
    g_return_val_if_fail(name != nullptr, nullptr);
    g_return_val_if_fail(loader != nullptr, nullptr);
    auto *func = new QdlFunc;
    func->name = name;
    func->loader = loader;
    func->ref_notify = ref_notify;
    if (group)
        qdl_func_group_add_func(group, func);
    install(func);
    return func;
}

static Value *not_available(FunctionEvalInfo *ei, int, QdlExpr *const *)
{
    return value_new_error(ei->pos, _("Function implementation not available."));
}

void qdl_func_load_stub(QdlFunc *func)
{
    g_return_if_fail(func != nullptr);
    g_return_if_fail(func->fn_type == QDL_FUNC_TYPE_STUB);
    QdlFuncDescriptor desc = {};
    if (!func->loader(func, &desc)) {
        // The stub becomes a function that takes any arguments and gives an error. Its type has
        // changed, so the loader isn't asked again.
        set_nodes(func, not_available);
        func->arg_names.clear();
        func->linker = nullptr;
        func->unlinker = nullptr;
    } else if (!desc.fn_args && !desc.fn_nodes) {
        g_warning("Invalid function descriptor with no function");
    } else {
        take_definition(func, &desc);
    }
}

static void load(QdlFunc *func)
{
    if (func->fn_type == QDL_FUNC_TYPE_STUB)
        qdl_func_load_stub(func);
}

void qdl_func_free(QdlFunc *func)
{
    g_return_if_fail(func != nullptr);
    g_return_if_fail(func->ref_count == 0);
    if (QdlFuncGroup *group = func->fn_group) {
        // Out of the group first, or uncover would find the function that is going.
        std::erase(group->functions, func);
        // An empty group goes with its last function, so pointers to it end here. With
        // unknown_functions cleared, the next placeholder makes a new group.
        if (group->functions.empty()) {
            if (group == unknown_functions)
                unknown_functions = nullptr;
            std::erase_if(groups, [&](const auto &other) { return other.get() == group; });
        }
    }
    // Deletes the function on each way out below, after uncover has used its name.
    const std::unique_ptr<QdlFunc> gone(func);
    if (!func->symbol)
        return;
    // Read before the release, after which the symbol may be gone. Where another function holds
    // the name, nothing has to be uncovered.
    const bool was_found = func->symbol->st;
    symbol_unref(func->symbol);
    if (was_found)
        uncover(func->name.c_str());
}

// ---- Names that nobody provides

static Value *unknown_name(FunctionEvalInfo *ei, int, QdlExpr *const *)
{
    return value_new_error_NAME(ei->pos);
}

QdlFunc *qdl_func_add_placeholder(Workbook *wb, const char *name, const char *type)
{
    const QdlFunc *func = qdl_func_lookup(name, wb);
    g_return_val_if_fail(func == nullptr, nullptr);
    if (!unknown_functions)
        unknown_functions = qdl_func_group_fetch("Unknown Function");
    QdlFuncDescriptor desc = {name, nullptr, "..."};
    desc.fn_nodes = unknown_name;
    desc.flags = QDL_FUNC_PLACEHOLDER;
    // A workbook's placeholder stays out of the table and goes into that workbook's own list, so
    // other workbooks don't find the name.
    if (wb)
        desc.flags |= QDL_FUNC_WORKBOOK_LOCAL;
    else
        g_warning("Unknown %sfunction : %s", type, name);
    QdlFunc *placeholder = qdl_func_add(unknown_functions, &desc);
    if (wb)
        wb->local_placeholders.emplace(name, placeholder);
    return placeholder;
}

QdlExpr *qdl_func_placeholder_factory(const char *name, std::vector<QdlExpr *> &args, const QdlExprConventions *)
{
    QdlFunc *func = qdl_func_add_placeholder(nullptr, name, "");
    // The call takes over the arguments and leaves the caller's vector empty; without a
    // placeholder they stay with the caller.
    return func ? qdl_expr_new_funcall(func, std::exchange(args, {})) : nullptr;
}

QdlFunc *qdl_func_provided(QdlFunc *func)
{
    if (func->provider)
        return func->provider;
    // A placeholder that still holds its name finds itself here. One that lost it, or that a
    // workbook keeps, finds what has been installed under the name since.
    const Symbol *symbol = func->flags & QDL_FUNC_PLACEHOLDER ? symbol_lookup(table, func->name.c_str()) : nullptr;
    return symbol ? static_cast<QdlFunc *>(symbol->data) : func;
}

static void find_provider(QdlFunc *placeholder)
{
    // A placeholder without uses gets no provider, which gives back the use it held. Standing for
    // itself is recorded as null too: a use of itself would keep its count from ever reaching
    // zero.
    QdlFunc *provided = placeholder->ref_count ? qdl_func_provided(placeholder) : placeholder;
    QdlFunc *before = std::exchange(placeholder->provider, provided == placeholder ? nullptr : provided);
    // The new use is taken before the old one is given back. When both are the same function with
    // one use, its count goes 1, 2, 1, and its notifier isn't told of a last use that was none.
    if (placeholder->provider)
        qdl_func_ref(placeholder->provider);
    if (before)
        qdl_func_unref(before);
}

void qdl_func_find_providers()
{
    if (unknown_functions)
        std::ranges::for_each(unknown_functions->functions, find_provider);
}

bool qdl_func_is_any_unknown()
{
    return unknown_functions && std::ranges::any_of(unknown_functions->functions, &QdlFunc::ref_count);
}

QdlFunc *qdl_func_lookup(const char *name, const Workbook *wb)
{
    // The registry comes first, so a real function wins over a workbook's placeholder of the same
    // name.
    if (const Symbol *symbol = symbol_lookup(table, name))
        return static_cast<QdlFunc *>(symbol->data);
    if (!wb)
        return nullptr;
    const auto found = wb->local_placeholders.find(name);
    return found == wb->local_placeholders.end() ? nullptr : found->second;
}

// ---- Uses

void qdl_func_ref(QdlFunc *func)
{
    g_return_if_fail(func != nullptr);
    if (++func->ref_count > 1)
        return;
    if (func->ref_notify)
        func->ref_notify(func, 1);
    // Only after the count has risen, because find_provider gives a provider only to a placeholder
    // in use.
    if (func->flags & QDL_FUNC_PLACEHOLDER)
        find_provider(func);
}

void qdl_func_unref(QdlFunc *func)
{
    g_return_if_fail(func != nullptr);
    g_return_if_fail(func->ref_count > 0);
    if (--func->ref_count > 0)
        return;
    if (func->ref_notify)
        func->ref_notify(func, 0);
    // The count is zero by now, so this gives the provider's use back.
    if (func->flags & QDL_FUNC_PLACEHOLDER)
        find_provider(func);
}

void *qdl_func_get_user_data(const QdlFunc *func)
{
    g_return_val_if_fail(func != nullptr, nullptr);
    return func->user_data;
}

void qdl_func_set_user_data(QdlFunc *func, void *data)
{
    g_return_if_fail(func != nullptr);
    func->user_data = data;
}

const char *qdl_func_get_name(const QdlFunc *func)
{
    g_return_val_if_fail(func != nullptr, nullptr);
    return func->name.c_str();
}

// ---- What the dialogs ask

void function_def_count_args(QdlFunc *func, int *min, int *max)
{
    g_return_if_fail(func != nullptr);
    g_return_if_fail(min != nullptr);
    g_return_if_fail(max != nullptr);
    load(func);
    *min = func->min_args;
    *max = func->max_args;
}

char function_def_get_arg_type(QdlFunc *func, int arg_idx)
{
    g_return_val_if_fail(arg_idx >= 0, '?');
    g_return_val_if_fail(func != nullptr, '?');
    load(func);
    // An index behind the last letter gets the letter for any type, and so does each argument of a
    // function that takes nodes, which has no letters.
    return arg_idx < int(func->arg_types.size()) ? func->arg_types[arg_idx] : '?';
}

const char *function_def_get_arg_type_string(QdlFunc *func, int arg_idx)
{
    switch (function_def_get_arg_type(func, arg_idx)) {
    case 'f':
        return _("Number");
    case 's':
        return _("String");
    case 'b':
        return _("Boolean");
    case 'r':
        return _("Cell Range");
    case 'A':
        return _("Area");
    case 'E':
        return _("Scalar or Error");
    case 'S':
        return _("Scalar");
    case '?':
        return _("Any");
    default:
        g_warning("Unkown arg type");
        return "Broken";
    }
}

std::optional<std::string> function_def_get_arg_name(QdlFunc *func, int arg_idx)
{
    g_return_val_if_fail(arg_idx >= 0, std::nullopt);
    g_return_val_if_fail(func != nullptr, std::nullopt);
    load(func);
    if (func->arg_names.empty())
        return std::nullopt;
    const std::string names = _(func->arg_names.c_str());
    // A list that comes back unchanged is split at commas, a translated one at the separator from
    // format_get_arg_sep.
    const char separator = names == func->arg_names ? ',' : format_get_arg_sep();
    size_t start = 0;
    for (; arg_idx > 0; --arg_idx) {
        // Without a further separator npos plus 1 wraps to 0, so the list is too short. For
        // number,digits and index 1 the comma is at 6 and the name begins at 7; substr then clips
        // the excessive length to the end.
        start = names.find(separator, start) + 1;
        if (start == 0)
            return std::nullopt;
    }
    return names.substr(start, names.find(separator, start) - start);
}

// ---- Help texts

TokenizedHelp tokenized_help_new(QdlFunc *func)
{
    TokenizedHelp help;
    g_return_val_if_fail(func != nullptr, help);
    load(func);
    if (!func->help || !*func->help)
        return help;
    const char *translation = _(func->help);
    // Compares pointers, as gettext returns its argument when it has no translation.
    help.translated = translation != func->help;

    const std::string text = translation;
    std::vector<std::string> &sections = help.sections;
    size_t start = 0; // of the name or text that is being read
    bool in_name = false;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\\') {
            i += 2;
        } else if (in_name && text[i] == '=') {
            sections.push_back(text.substr(start, i - start));
            start = i + 1;
            in_name = false;
        } else if (!in_name && text[i] == '@' && (i == 0 || text[i - 1] == '\n') && g_ascii_isupper(text[i + 1])) {
            // The text before this token ends ahead of the line break. Anything before the first
            // token is ignored. The lines @FUNCTION=SUM and @SYNTAX=SUM(a) give FUNCTION, SUM,
            // SYNTAX, SUM(a).
            if (!sections.empty())
                sections.push_back(text.substr(start, i - 1 - start));
            start = i + 1;
            in_name = true;
        }
    }
    // Closes the last text, or a name without an equals sign, which then stands alone at the end.
    if (in_name || !sections.empty())
        sections.push_back(text.substr(start));
    return help;
}

const char *tokenized_help_find(const TokenizedHelp &help, const char *token)
{
    if (help.sections.empty())
        return "Incorrect Function Description.";
    for (size_t i = 0; i + 1 < help.sections.size(); ++i)
        if (g_ascii_strcasecmp(help.sections[i].c_str(), token) == 0)
            return help.sections[i + 1].c_str();
    return "Cannot find token";
}
