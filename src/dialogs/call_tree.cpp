/*
 * Edits a tree of arguments and turns it back into formula text. The setters replace what a node
 * holds, create or destroy its children to fit the function, and add an empty slot once the last
 * of any number of arguments is filled. Afterwards call_text walks the tree depth first, renews
 * the text of the calls it reaches and measures where the edited node stands.
 */
#include "dialogs/call_tree.h"

#include "base/text.h"
#include "core/format/format.h"
#include "core/formula/expr.h"
#include "core/formula/print.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

static CallNode *add_argument(CallNode *call)
{
    const int i = int(call->args.size());
    CallNode *node = call->args.emplace_back(std::make_unique<CallNode>()).get();
    node->parent = call;
    node->name = function_def_get_arg_name(call->func.get(), i).value_or("");
    if (i >= call->min_args && !node->name.empty())
        node->name = text_printf(_("[%s]"), node->name.c_str());
    node->type = function_def_get_arg_type_string(call->func.get(), i);
    // With one required argument and names "a" and "b", index 2 has no name and copies "[b]" from
    // index 1, brackets included.
    if (node->name.empty() && i > 0 && call->max_args == G_MAXINT) { // one more of the same
        node->name = call->args[size_t(i) - 1]->name;
        node->type = call->args[size_t(i) - 1]->type;
    }
    return node;
}

// The last of any number of arguments stays empty.
static void keep_empty_slot(CallNode *node)
{
    CallNode *call = node->parent;
    if (call && call->max_args == G_MAXINT && call->args.back().get() == node && !node->text.empty())
        add_argument(call);
}

void call_node_set_text(CallNode *node, const char *text)
{
    node->func = {};
    // The children are destroyed before `text` is copied, so it must not point into one of them.
    node->args.clear();
    node->text = text;
    keep_empty_slot(node);
}

void call_node_set_function(CallNode *node, QdlFunc *func)
{
    node->func = decltype(node->func)::share(func);
    function_def_count_args(func, &node->min_args, &node->max_args);
    // With one required argument and no limit, a new call gets 3 slots, and 5 that are there stay
    // 5. With a limit of 2, the other 3 are destroyed.
    const size_t count =
        node->max_args == G_MAXINT ? std::max(node->args.size(), size_t(node->min_args) + 2) : size_t(node->max_args);
    if (node->args.size() > count)
        node->args.resize(count);
    while (node->args.size() < count)
        add_argument(node);
    node->text = std::string(qdl_func_get_name(func)) + "()";
    keep_empty_slot(node);
}

void call_node_set_expr(CallNode *node, const QdlExpr *expr, const ParsePos *pp)
{
    if (expr->oper != QDL_EXPR_OP_FUNCALL) {
        call_node_set_text(node, qdl_expr_as_string(expr, pp, qdl_expr_conventions_default).c_str());
        return;
    }
    call_node_set_function(node, expr->call.func);
    for (int i = 0; i < expr->call.argc; ++i) {
        // An argument that is empty in the expression makes keep_empty_slot add nothing, so the
        // slots can run out before argc.
        while (node->args.size() <= size_t(i))
            add_argument(node);
        call_node_set_expr(node->args[size_t(i)].get(), expr->call.args[i], pp);
    }
    if (node->max_args == G_MAXINT && node->args.back()->text != "")
        add_argument(node);
}

static bool is_empty(const std::unique_ptr<CallNode> &node)
{
    return !node->func && node->text.empty();
}

// Empty arguments at the end are left out, but for the first optional one.
static size_t written_arguments(const CallNode &call)
{
    // With one required argument and the slots x, empty, empty, the count goes from 3 to 2.
    size_t count = call.args.size();
    while (count > size_t(call.min_args) + 1 && is_empty(call.args[count - 1]))
        --count;
    return count;
}

static void write_call(CallNode *node, const CallNode *edited, CallText &result)
{
    const size_t begin = result.text.size();
    if (node->func) {
        result.text += std::string(qdl_func_get_name(node->func.get())) + "(";
        for (size_t i = 0; i < written_arguments(*node); ++i) {
            if (i > 0)
                result.text += format_get_arg_sep();
            write_call(node->args[i].get(), edited, result);
        }
        result.text += ")";
        node->text = result.text.substr(begin);
    } else {
        result.text += node->text;
    }
    if (node == edited) {
        // `begin` counts bytes but `start` characters: for x in A(é,x) they are 5 and 4. The text
        // of a call was renewed above, so the length fits it.
        result.start = int(g_utf8_strlen(result.text.c_str(), gssize(begin)));
        result.length = int(g_utf8_strlen(node->text.c_str(), -1));
    }
}

CallText call_text(CallNode *root, const CallNode *edited)
{
    CallText result = {};
    write_call(root, edited ? edited : root, result);
    return result;
}
