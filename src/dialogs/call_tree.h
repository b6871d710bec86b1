// A function call while a person fills it in: a tree of arguments, of which each is a text or a call with arguments of its own.
//
// Functions that take any number of arguments always have an empty one at the end. After every change the texts of all calls
// are made anew, and the whole formula can be shown with the part that was just edited.

#pragma once

#include "base/own.h"
#include "core/formula/function.h"

#include <memory>
#include <string>
#include <vector>

struct QdlExpr;

struct CallNode {
    CallNode *parent = nullptr;                          // null in the outermost call
    std::string text;                                    // what was typed, or how the call reads
    std::string name, type;                              // of the argument
    Counted<QdlFunc, qdl_func_ref, qdl_func_unref> func; // null in a plain argument
    int min_args = 0, max_args = 0;                      // of the function; G_MAXINT: any number
    std::vector<std::unique_ptr<CallNode>> args;
};

void call_node_set_text(CallNode *node, const char *text);  // makes it a plain argument
void call_node_set_function(CallNode *node, QdlFunc *func); // what stood in its arguments stays there
void call_node_set_expr(CallNode *node, const QdlExpr *expr, const ParsePos *pp);

// The text of the outermost call, and where in it that of `edited` stands, in characters.
struct CallText {
    std::string text;
    int start, length;
};
CallText call_text(CallNode *root, const CallNode *edited);
