// The grammar of formulas.
%require "3.8"
%define api.pure full
%define api.value.type union
%parse-param {ParserState *state}
%lex-param {ParserState *state}
%code requires {
struct QdlExpr;
struct ParserState;
}
%code {
#include "core/formula/expr.h"
#include "core/formula/function.h"
#include "core/formula/parser.h"
#include "core/formula/reference_text.h"
#include "core/style/format.h"
#include "core/style/recognise.h"

#include <cstring>

#define YYMAXDEPTH 1000000

struct ParserState {
    const char *start, *ptr;
    const ParsePos *pos;
    const QdlExprConventions *convs;
    char arg_sep;
    std::vector<std::vector<QdlExpr *>> arguments; // of the calls that are open
    QdlExpr *result = nullptr;
};

static int yylex(YYSTYPE *token, ParserState *state);
static void yyerror(ParserState *, const char *) {}

static QdlExpr *call(ParserState *state, QdlExpr *word)
{
    QdlFunc *func = qdl_func_lookup(word->constant->v_str->str, state->pos->wb);
    std::vector<QdlExpr *> args = std::move(state->arguments.back());
    state->arguments.pop_back();
    qdl_expr_unref(word);
    if (func)
        return qdl_expr_new_funcall(func, std::move(args));
    for (QdlExpr *arg : args)
        qdl_expr_unref(arg);
    return nullptr;
}
}
%destructor { if ($$) qdl_expr_unref($$); } <QdlExpr *>

%token <QdlExpr *> WORD OPERAND
%token SEPARATOR
%nterm <QdlExpr *> exp
%left '+' '-'
%left '*' '/'
%right '^'
%%
line: exp { state->result = $1; }
exp: OPERAND
   | exp '+' exp { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_ADD, $3); }
   | exp '-' exp { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_SUB, $3); }
   | exp '*' exp { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_MULT, $3); }
   | exp '/' exp { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_DIV, $3); }
   | exp '^' exp { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_EXP, $3); }
   | '(' exp ')' { $$ = $2; }
   | WORD '(' { state->arguments.emplace_back(); } arguments ')' {
         $$ = call(state, $1);
         if (!$$)
             YYABORT;
     }
arguments: %empty | some
some: exp { state->arguments.back().push_back($1); }
    | some SEPARATOR exp { state->arguments.back().push_back($3); }
%%
static int yylex(YYSTYPE *token, ParserState *state)
{
    while (g_ascii_isspace(*state->ptr))
        ++state->ptr;
    const char *start = state->ptr;
    if (!*start)
        return 0;
    if (*start == state->arg_sep) {
        ++state->ptr;
        return SEPARATOR;
    }
    RangeRef ref;
    if (const char *end = state->convs->ref_parser(&ref, start, state->pos); end != start) {
        state->ptr = end;
        token->OPERAND = cellref_equal(&ref.a, &ref.b)
                             ? qdl_expr_new_cellref(&ref.a)
                             : qdl_expr_new_constant(value_new_cellrange_unsafe(&ref.a, &ref.b));
        return OPERAND;
    }
    if (g_ascii_isdigit(*start)) {
        char *end;
        const double d = strtod(start, &end);
        state->ptr = end;
        const bool whole = strcspn(start, ".eE") >= size_t(end - start) && d <= G_MAXINT;
        token->OPERAND = qdl_expr_new_constant(whole ? value_new_int(int(d)) : value_new_float(d));
        return OPERAND;
    }
    if (g_ascii_isalpha(*start) || *start == '_') {
        while (g_ascii_isalnum(*state->ptr) || *state->ptr == '_' || *state->ptr == '.')
            ++state->ptr;
        token->WORD = qdl_expr_new_constant(value_new_string_nocopy(g_strndup(start, state->ptr - start)));
        return WORD;
    }
    return *state->ptr++;
}

QdlExpr *qdl_expr_parse_str(const char *text, const ParsePos *pp, QdlExprParseFlags, const QdlExprConventions *convs,
                            ParseError *error)
{
    ParserState state = {text, text, pp, convs, convs->argument_sep_semicolon ? ';' : format_get_arg_sep(), {}};
    const bool failed = yyparse(&state);
    for (auto &arguments : state.arguments)
        for (QdlExpr *argument : arguments)
            qdl_expr_unref(argument);
    if (!failed)
        return state.result;
    if (error)
        error->code = PERR_INVALID_EXPRESSION;
    return nullptr;
}

QdlExpr *qdl_expr_parse_str_simple(const char *text, const ParsePos *pp)
{
    return qdl_expr_parse_str(text, pp, QDL_EXPR_PARSE_DEFAULT, qdl_expr_conventions_default, nullptr);
}
