// Writing expressions, and the conventions for it.

#pragma once

#include "core/formula/eval_pos.h"
#include "core/value/conventions.h"

QdlExprConventions *qdl_expr_conventions_new(); // reads nothing yet, writes in the default way
void qdl_expr_conventions_free(QdlExprConventions *convs);
void parse_util_init();
void parse_util_shutdown();

// "[uri]", in front of what lies in another workbook.
void append_workbook(std::string &out, const char *uri);
// The URI of an open workbook for a text that stands at `pp`: its own gets another place when it is saved there.
const char *place_to_write(const Workbook *wb, const ParsePos *pp, const QdlExprConventions *convs);
extern int workbooks_named; // how often that has happened: whoever writes a file learns whether it has links
// The text as seen from a position.
std::string qdl_expr_as_string(const QdlExpr *expr, const ParsePos *pp, const QdlExprConventions *convs);
void qdl_expr_as_gstring(std::string &target, const QdlExpr *expr, const ParsePos *pp, const QdlExprConventions *convs);
