// The grammar of formulas, and its scanner.
//
// The scanner asks the conventions how references, numbers and separators are written. What a rule builds belongs to the
// parser until a larger node takes it over, so that a formula that fails leaves nothing behind: bison destroys what
// stands on its own stack, and qdl_expr_parse_str what waits in `waiting`.
%require "3.8"
%define api.pure full
%define api.value.type union
%parse-param {ParserState *state}
%lex-param {ParserState *state}
%code requires {
#include "core/formula/parser.h"

struct QdlExpr;
struct ParserState;

// A bare word, where it stands in the text.
struct Word {
    const char *text;
    int length;
};

struct ArraySize {
    int cols, rows; // the first row's columns
    bool ragged;    // another row has more or fewer
};
}
%code {
#include "base/text.h"
#include "core/format/format.h"
#include "core/format/recognise.h"
#include "core/formula/expr.h"
#include "core/formula/function.h"
#include "core/formula/name.h"
#include "core/formula/reference_text.h"
#include "core/sheet/sheet.h"
#include "core/value/array.h"
#include "core/workbook/absent_sheet.h"
#include "core/workbook/application.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <charconv>
#include <climits>
#include <cmath>
#include <cstring>

// Long formulas leave the stack flat; it grows with what is nested. What is deeper than this is refused, so that
// whoever walks a tree may recurse but for its left side.
#define YYMAXDEPTH 2000

struct ParserState {
    const char *start, *ptr;
    const ParsePos *pos;
    QdlExprParseFlags flags;
    const QdlExprConventions *convs;
    ParseError *error;
    const char *decimal_point;
    char arg_sep, array_col_sep;
    bool in_array = false;
    bool invalid = false; // the grammar refuses the text
    const char *token = start; // the latest one
    ParseFault fault = {};     // what is wrong with the first that doesn't fit
    bool failed = false;  // an error was reported; the first one counts
};

// Arguments, members and elements whose list isn't closed yet; each list above those around it.
static std::vector<QdlExpr *> waiting;

static int yylex(YYSTYPE *token, ParserState *state);

static int characters(const char *from, const char *to)
{
    return int(g_utf8_strlen(from, to - from));
}

static void note_fault(ParserState *state, const char *begin, const char *end, std::string text)
{
    if (state->fault.text.empty())
        state->fault = {std::move(text), characters(state->start, begin), characters(state->start, end)};
}

// `explain` finds out which kind of error it is.
static void yyerror(ParserState *state, const char *)
{
    state->invalid = true;
    const char *end = state->ptr;
    while (end > state->token && g_ascii_isspace(end[-1])) // what follows was skipped with it
        --end;
    if (end == state->token && *end) // the blank before it
        end = g_utf8_next_char(end);
    if (end == state->token)
        note_fault(state, state->token, end, _("Something is missing at the end of the formula."));
    else
        note_fault(state, state->token, end, text_printf(_("\"%s\" can't stand here."), std::string(state->token, end).c_str()));
}

// An error whose text ends at `end` and is that many characters long.
static void report(ParserState *state, ParseErrorCode code, const char *end, int length, std::string message)
{
    if (state->failed)
        return;
    state->failed = true;
    if (!state->error)
        return;
    const int end_char = characters(state->start, end);
    *state->error = {code, std::move(message), std::max(end_char - length, 0), end_char};
}

// ---- Nodes. Each function takes over what it is given, and answers null after an error.

static QdlExpr *text_constant(const Word &word)
{
    return qdl_expr_new_constant(value_new_string_nocopy(g_strndup(word.text, word.length)));
}

static const char *text_of(const QdlExpr *constant)
{
    return constant->constant->v_str->str;
}

static bool negate(QdlExpr *expr)
{
    if (expr->oper != QDL_EXPR_OP_CONSTANT)
        return false;
    Value *v = expr->constant;
    if (v->type == VALUE_INTEGER)
        v->v_int = -v->v_int; // the scanner reads no smallest integer
    else if (v->type == VALUE_FLOAT)
        v->v_float = 0 - v->v_float; // a zero gets no sign
    else
        return false;
    return true;
}

static std::span<QdlExpr *const> last_waiting(int count)
{
    return {waiting.data() + waiting.size() - count, size_t(count)};
}

static QdlExpr *build_call(ParserState *state, const Word &word, int argc)
{
    const std::string name(word.text, word.length);
    const QdlExprFunctionBuilder *builder = &state->convs->unknown_function;
    const auto renamed = state->convs->function_rename.find(name);
    if (renamed != state->convs->function_rename.end()) {
        builder = &renamed->second;
    } else if (QdlFunc *func = qdl_func_lookup(name.c_str(), state->pos->wb)) {
        QdlExpr *call = qdl_expr_new_funcall(func, last_waiting(argc));
        waiting.resize(waiting.size() - argc);
        return call;
    }
    if (!*builder) {
        note_fault(state, word.text, word.text + word.length, text_printf(_("There is no function \"%s\"."), name.c_str()));
        return nullptr;
    }
    const auto given = last_waiting(argc);
    std::vector<QdlExpr *> args(given.begin(), given.end());
    waiting.resize(waiting.size() - argc);
    QdlExpr *call = (*builder)(name.c_str(), args, state->convs);
    for (QdlExpr *left : args)
        qdl_expr_unref(left);
    return call;
}

static QdlExpr *build_logical(const char *name, std::initializer_list<QdlExpr *> args)
{
    if (QdlFunc *func = qdl_func_lookup(name, nullptr))
        return qdl_expr_new_funcall(func, {args.begin(), args.size()});
    for (QdlExpr *arg : args)
        qdl_expr_unref(arg);
    return nullptr;
}

static QdlExpr *not_a_reference(ParserState *state)
{
    report(state, PERR_SET_CONTAINS_NON_RANGE, state->ptr, 0, _("All entries in the set must be references"));
    return nullptr;
}

// What was deleted, and what nobody has defined yet, may stand where cells belong.
static bool may_be_reference(const QdlExpr *expr)
{
    return qdl_expr_is_rangeref(expr) || qdl_expr_is_err(expr, ERROR_REF) ||
           (expr->oper == QDL_EXPR_OP_NAME && expr->name.named_expr->is_placeholder);
}

static QdlExpr *build_intersection(ParserState *state, QdlExpr *left, QdlExpr *right)
{
    OwnedExpr a(left), b(right);
    if (!may_be_reference(left) || !may_be_reference(right))
        return not_a_reference(state);
    return qdl_expr_new_binary(a.release(), QDL_EXPR_OP_INTERSECT, b.release());
}

// A range with a function at one end or at both.
static QdlExpr *build_range(ParserState *state, QdlExpr *left, QdlExpr *right)
{
    OwnedExpr a(left), b(right);
    for (const QdlExpr *end : {left, right})
        if (end->oper != QDL_EXPR_OP_FUNCALL && (end->oper != QDL_EXPR_OP_CELLREF || end->ref.sheet)) {
            report(state, PERR_UNEXPECTED_TOKEN, state->ptr, 0, _("Constructed ranges use simple references"));
            return nullptr;
        }
    return qdl_expr_new_binary(a.release(), QDL_EXPR_OP_RANGE_CTOR, b.release());
}

// What stands in parentheses: an expression, or a set of references.
static QdlExpr *build_group(ParserState *state, int count)
{
    if (count == 0) {
        report(state, PERR_INVALID_EMPTY, state->ptr, 2, _("() is an invalid expression"));
        return nullptr;
    }
    const auto members = last_waiting(count);
    for (const QdlExpr *member : members)
        if (count > 1 && !may_be_reference(member))
            return not_a_reference(state);
    QdlExpr *group = count == 1 ? members[0] : qdl_expr_new_set(members);
    waiting.resize(waiting.size() - count);
    return group;
}

static QdlExpr *build_array(ParserState *state, const ArraySize &size)
{
    if (size.cols == 0) {
        report(state, PERR_INVALID_EMPTY, state->ptr, 0, _("An array must have at least 1 element"));
        return nullptr;
    }
    if (size.ragged) {
        report(state, PERR_ARRAY_NOT_RECTANGULAR, state->ptr, 0, _("Arrays must be rectangular"));
        return nullptr;
    }
    Value *array = value_new_array_empty(size.cols, size.rows);
    const auto elements = last_waiting(size.cols * size.rows);
    for (int i = 0; i < int(elements.size()); ++i) {
        value_array_put(array, i % size.cols, i / size.cols, value_dup(elements[i]->constant));
        qdl_expr_unref(elements[i]);
    }
    waiting.resize(waiting.size() - elements.size());
    return qdl_expr_new_constant(array);
}

// A text in an array means what it would mean in a cell.
static QdlExpr *build_element(QdlExpr *text)
{
    if (Value *v = format_match_simple(text_of(text))) {
        qdl_expr_unref(text);
        return qdl_expr_new_constant(v);
    }
    return text;
}

static QdlExpr *build_negative_element(ParserState *state, QdlExpr *element)
{
    if (negate(element))
        return element;
    qdl_expr_unref(element);
    report(state, PERR_INVALID_EXPRESSION, state->ptr, 0, _("Only numbers can have a sign"));
    return nullptr;
}

// A word by itself: a constant, a name, or a name that somebody may still define.
static QdlExpr *build_word(ParserState *state, const Word &word)
{
    const std::string text(word.text, word.length);
    if (Value *v = format_match_simple(text.c_str()))
        return qdl_expr_new_constant(v);
    QdlNamedExpr *nexpr = expr_name_lookup(state->pos, text.c_str());
    if (!nexpr && state->flags & QDL_EXPR_PARSE_NAMES_AS_STRINGS)
        return text_constant(word);
    if (!nexpr)
        nexpr = expr_name_fetch(state->pos, text.c_str());
    return nexpr ? qdl_expr_new_name(nexpr, nullptr, nullptr) : nullptr;
}

// A name behind the sheet, or else the workbook, in which it is looked up.
static QdlExpr *build_scoped_name(ParserState *state, Sheet *sheet, const char *uri, const Word &word)
{
    const std::string name(word.text, word.length);
    const ParsePos scope = {state->pos->eval, sheet, sheet ? sheet->workbook : nullptr};
    const Workbook *reader = state->pos->wb;
    const bool may_come = sheet && workbook_is_being_read(reader);
    QdlNamedExpr *nexpr = !sheet              ? linked_name_fetch(uri, name.c_str(), reader)
                          : !IS_SHEET(sheet) ? absent_sheet_name_fetch(sheet, name.c_str())
                          : may_come          ? expr_name_fetch(&scope, name.c_str())
                                              : expr_name_lookup(&scope, name.c_str());
    if (nexpr)
        return qdl_expr_new_name(nexpr, sheet, sheet ? nullptr : nexpr->pos.wb);
    report(state, PERR_UNKNOWN_NAME, state->ptr, characters(word.text, word.text + word.length),
           sheet ? text_printf(_("Name '%s' does not exist in sheet '%s'"), name.c_str(), sheet->name_unquoted.c_str())
                 : text_printf(_("Name '%s' does not exist in workbook '%s'"), name.c_str(), uri));
    return nullptr;
}

// Without a URI in the workbook itself.
static Sheet *find_sheet(ParserState *state, const char *uri, QdlExpr *name)
{
    OwnedExpr given(name);
    const char *text = text_of(name);
    const Workbook *wb = uri ? qdl_app_workbook_get_by_name(uri) : state->pos->wb;
    Sheet *sheet = nullptr;
    if (wb && *text == '$' && state->convs->dollar_sheet_names)
        sheet = workbook_sheet_by_name(wb, text + 1);
    if (!sheet && *text)
        sheet = uri ? linked_sheet_fetch(uri, text, state->pos->wb) : wb ? workbook_sheet_by_name(wb, text) : nullptr;
    const char last = state->ptr - state->start > 1 ? state->ptr[-2] : 0;
    const int quotes = last == '\'' || last == '"' ? 2 : 0;
    if (!sheet)
        report(state, PERR_UNKNOWN_SHEET, state->ptr - 1, int(g_utf8_strlen(text, -1)) + quotes,
               text_printf(_("Unknown sheet '%s'"), text));
    return sheet;
}

// bison doesn't destroy the parts of a rule that ends the parse; the functions above have done it.
#define BUILD(target, node)                                                                                            \
    if (!((target) = (node)))                                                                                          \
    YYABORT
}
%destructor { qdl_expr_unref($$); } <QdlExpr *>

%token <Word> WORD
%token <QdlExpr *> QUOTED_STRING CONSTANT RANGEREF
%token <const char *> WORKBOOK "workbook in brackets"
%token GTE ">=" LTE "<=" NE "<>" AND OR NOT
%token SEPARATOR SHEET_SEP RANGE_SEP
%token ARRAY_COL ARRAY_ROW

%nterm <QdlExpr *> exp cellref function text element
%nterm <Sheet *> sheetref
%nterm <int> args arg_list row elements
%nterm <ArraySize> rows

%left '=' '<' '>' GTE LTE NE
%left '&'
%left '+' '-'
%left '*' '/'
%right '^'
%precedence '%'
%precedence SIGN NOT
%left AND OR
%left ' '
%%
line: expressions
    | error

expressions: exp                       { waiting.push_back($1); }
    | expressions SEPARATOR exp        { waiting.push_back($3); }

exp: CONSTANT
    | QUOTED_STRING
    | cellref
    | function
    | WORD                             { BUILD($$, build_word(state, $1)); }
    | sheetref WORD                    { BUILD($$, build_scoped_name(state, $1, nullptr, $2)); }
    | WORKBOOK WORD                    { BUILD($$, build_scoped_name(state, nullptr, $1, $2)); }
    | exp '+' exp                      { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_ADD, $3); }
    | exp '-' exp                      { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_SUB, $3); }
    | exp '*' exp                      { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_MULT, $3); }
    | exp '/' exp                      { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_DIV, $3); }
    | exp '^' exp                      { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_EXP, $3); }
    | exp '&' exp                      { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_CAT, $3); }
    | exp '=' exp                      { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_EQUAL, $3); }
    | exp '<' exp                      { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_LT, $3); }
    | exp '>' exp                      { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_GT, $3); }
    | exp GTE exp                      { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_GTE, $3); }
    | exp LTE exp                      { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_LTE, $3); }
    | exp NE exp                       { $$ = qdl_expr_new_binary($1, QDL_EXPR_OP_NOT_EQUAL, $3); }
    | exp AND exp                      { BUILD($$, build_logical("AND", {$1, $3})); }
    | exp OR exp                       { BUILD($$, build_logical("OR", {$1, $3})); }
    | exp ' ' exp                      { BUILD($$, build_intersection(state, $1, $3)); }
    | '-' exp %prec SIGN               { $$ = negate($2) ? $2 : qdl_expr_new_unary(QDL_EXPR_OP_UNARY_NEG, $2); }
    | '+' exp %prec SIGN               { $$ = qdl_expr_new_unary(QDL_EXPR_OP_UNARY_PLUS, $2); }
    | NOT exp                          { BUILD($$, build_logical("NOT", {$2})); }
    | exp '%'                          { $$ = qdl_expr_new_unary(QDL_EXPR_OP_PERCENTAGE, $1); }
    | '(' args ')'                     { BUILD($$, build_group(state, $2)); }
    | '{' rows '}'                     { BUILD($$, build_array(state, $2)); }

function: WORD '(' args ')'            { BUILD($$, build_call(state, $1, $3)); }

cellref: RANGEREF
    | function RANGE_SEP function      { BUILD($$, build_range(state, $1, $3)); }
    | RANGEREF RANGE_SEP function      { BUILD($$, build_range(state, $1, $3)); }
    | function RANGE_SEP RANGEREF      { BUILD($$, build_range(state, $1, $3)); }

sheetref: text SHEET_SEP               { BUILD($$, find_sheet(state, nullptr, $1)); }
    | WORKBOOK text SHEET_SEP          { BUILD($$, find_sheet(state, $1, $2)); }

text: WORD                             { $$ = text_constant($1); }
    | QUOTED_STRING

// Where there is a separator, there is an argument on both sides of it, an empty one if need be.
args: %empty                           { $$ = 0; }
    | exp                              { waiting.push_back($1); $$ = 1; }
    | arg_list
arg_list: arg SEPARATOR arg            { $$ = 2; }
    | arg_list SEPARATOR arg           { $$ = $1 + 1; }
arg: %empty                            { waiting.push_back(qdl_expr_new_constant(value_new_empty())); }
    | exp                              { waiting.push_back($1); }

rows: row                              { $$ = {$1, 1, false}; }
    | rows ARRAY_ROW row               { $$ = {$1.cols, $1.rows + 1, $1.ragged || $3 != $1.cols}; }
row: %empty                            { $$ = 0; }
    | elements
    | elements ARRAY_COL
elements: element                      { waiting.push_back($1); $$ = 1; }
    | elements ARRAY_COL element       { waiting.push_back($3); $$ = $1 + 1; }
element: CONSTANT
    | '-' CONSTANT                     { BUILD($$, build_negative_element(state, $2)); }
    | text                             { $$ = build_element($1); }
%%
// ---- The scanner

static const char *skip_space(const char *p)
{
    while (*p == ' ' || (*p && g_unichar_isspace(g_utf8_get_char(p))))
        p = g_utf8_next_char(p);
    return p;
}

static const char *starts_with(const char *text, const char *prefix)
{
    const size_t length = strlen(prefix);
    return strncmp(text, prefix, length) == 0 ? text + length : nullptr;
}

// A token behind which blanks mean nothing.
static int token_before_space(ParserState *state, const char *end, int token)
{
    state->ptr = skip_space(end);
    return token;
}

static int constant_token(YYSTYPE *token, ParserState *state, const char *end, Value *v)
{
    state->ptr = end;
    token->CONSTANT = qdl_expr_new_constant(v);
    return CONSTANT;
}

static int invalid_token(ParserState *state, const char *end, ParseErrorCode code, int length, const char *message)
{
    state->ptr = end;
    report(state, code, end, length, message);
    return YYUNDEF;
}

// Whether a blank before this character says nothing: no operand can begin with it.
static bool blank_means_nothing(const ParserState *state, const char *p)
{
    if (*p == state->arg_sep || *p == '}' || (state->in_array && (*p == state->array_col_sep || *p == ';')))
        return true;
    switch (g_utf8_get_char(p)) {
    case 0: case '"': case '#': case '%': case '&': case '\'': case ')': case '*': case '+': case '-': case '/':
    case '<': case '=': case '>': case '^':
    case 0x00AC: case 0x2215: case 0x2227: case 0x2228: case 0x2260: case 0x2264: case 0x2265:
        return true;
    default:
        return false;
    }
}

// Behind a blank, a quoted sheet's name and an error value may be the second operand of an intersection.
static bool begins_second_operand(const ParserState *state, const char *blank, const char *p)
{
    if (blank == state->start || strchr("(,;{+-*/^&=<>", blank[-1]))
        return false;
    if (*p == '#')
        return true;
    std::string name;
    const char *end = *p == '\'' ? qdl_strunescape(name, p) : nullptr;
    return end && *end == '!';
}

static int scan_reference(YYSTYPE *token, ParserState *state, const char *end, RangeRef ref)
{
    const ParsePos *pos = state->pos;
    state->ptr = end;
    for (CellRef *corner : {&ref.a, &ref.b}) {
        if (corner->col_relative && state->flags & QDL_EXPR_PARSE_ABS_COLS) {
            corner->col += pos->eval.col;
            corner->col_relative = false;
        }
        if (corner->row_relative && state->flags & QDL_EXPR_PARSE_ABS_ROWS) {
            corner->row += pos->eval.row;
            corner->row_relative = false;
        }
    }
    if (!ref.a.sheet && state->flags & QDL_EXPR_PARSE_NEED_SHEET) {
        if (!pos->sheet)
            return invalid_token(state, end, PERR_SHEET_IS_REQUIRED, 0, _("Sheet name is required"));
        ref.a.sheet = pos->sheet;
    }
    CellRef second = ref.b;
    if (!second.sheet)
        second.sheet = ref.a.sheet;
    token->RANGEREF = cellref_equal(&ref.a, &second) ? qdl_expr_new_cellref(&ref.a)
                                                     : qdl_expr_new_constant(value_new_cellrange_unsafe(&ref.a, &ref.b));
    return RANGEREF;
}

static int scan_number(YYSTYPE *token, ParserState *state, const char *start)
{
    const char *end = start + strspn(start, "0123456789");
    const bool exponent = *end == 'e' || *end == 'E';
    if (!exponent && !starts_with(end, state->decimal_point)) {
        int i;
        if (std::from_chars(start, end, i).ec == std::errc())
            return constant_token(token, state, end, value_new_int(i));
    }
    char *stop;
    const double d = *state->decimal_point == '.' ? g_ascii_strtod(start, &stop) : strtod(start, &stop);
    if (std::isinf(d))
        return invalid_token(state, stop, PERR_OUT_OF_RANGE, exponent ? 0 : int(stop - start),
                             _("The number is out of range"));
    return constant_token(token, state, stop, value_new_float(d));
}

// #N/A and its like, #"any text", and whatever else ends in "?" or "!".
static int scan_error(YYSTYPE *token, ParserState *state, const char *start)
{
    if (start[1] == '"') {
        std::string text;
        const char *end = qdl_strunescape(text, start + 1);
        if (!end) {
            end = start + strlen(start);
            return invalid_token(state, end, PERR_MISSING_CLOSING_QUOTE, characters(start + 1, end),
                                 _("Could not find matching closing quote"));
        }
        return constant_token(token, state, skip_space(end), value_new_error(nullptr, text.c_str()));
    }
    const char *longest = nullptr;
    StandardError error = ERROR_UNKNOWN;
    for (int i = 0; i <= ERROR_UNKNOWN; ++i)
        for (bool translated : {false, true})
            if (const char *end = starts_with(start, value_error_name(StandardError(i), translated)); end > longest) {
                longest = end;
                error = StandardError(i);
            }
    if (longest)
        return constant_token(token, state, longest, value_new_error_std(nullptr, error));
    const char *p = start + 1;
    for (; *p && !g_unichar_isspace(g_utf8_get_char(p)); p = g_utf8_next_char(p))
        if (*p == '?' || *p == '!')
            return constant_token(token, state, p + 1,
                                  value_new_error(nullptr, std::string(start, p + 1).c_str()));
    return invalid_token(state, p, PERR_UNEXPECTED_TOKEN, characters(start, p), _("Improperly formatted error token"));
}

static int quoted_token(YYSTYPE *token, ParserState *state, const char *end, const std::string &text)
{
    token->QUOTED_STRING = qdl_expr_new_constant(value_new_string(text.c_str()));
    return token_before_space(state, end, QUOTED_STRING);
}

static int scan_quoted(YYSTYPE *token, ParserState *state, const char *start)
{
    std::string text;
    if (const char *end = qdl_strunescape(text, start))
        return quoted_token(token, state, end, text);
    const char *end = start + strlen(start);
    return invalid_token(state, end, PERR_MISSING_CLOSING_QUOTE, characters(start, end),
                         _("Could not find matching closing quote"));
}

static const struct {
    const char *text;
    char character;
} entities[] = {{"&amp;", '&'}, {"&lt;", '<'}, {"&gt;", '>'}, {"&quot;", '"'}, {"&apos;", '\''}};

// A text between two equal entities; a doubled one inside stands for the character itself.
static int scan_entity_quoted(YYSTYPE *token, ParserState *state, const char *start, const char *quote)
{
    std::string text;
    for (const char *p = start; *p;) {
        if (const char *end = starts_with(p, quote); end && !starts_with(end, quote))
            return quoted_token(token, state, end, text);
        else if (end)
            p = end; // of the two, the second is read below
        char character = *p;
        const char *next = p + 1;
        for (const auto &entity : entities)
            if (const char *end = starts_with(p, entity.text)) {
                character = entity.character;
                next = end;
            }
        text += character;
        p = next;
    }
    state->ptr = start + strlen(start);
    report(state, PERR_MISSING_CLOSING_QUOTE, start, 1, _("Could not find matching closing quote"));
    return YYUNDEF;
}

// Operators and quotes in a text in which they were written for XML; 0 when there is none.
static int scan_entity(YYSTYPE *token, ParserState *state, const char *start)
{
    for (const auto &entity : entities) {
        const char *end = starts_with(start, entity.text);
        if (!end)
            continue;
        switch (entity.character) {
        case '<':
            if (*end == '=')
                return token_before_space(state, end + 1, LTE);
            if (const char *other = starts_with(end, "&gt;"))
                return token_before_space(state, other, NE);
            break;
        case '>':
            if (*end == '=')
                return token_before_space(state, end + 1, GTE);
            break;
        case '"':
        case '\'':
            return scan_entity_quoted(token, state, end, entity.text);
        }
        return token_before_space(state, end, entity.character);
    }
    return 0;
}

// What only some conventions know; 0 when there is none of it.
static int scan_by_convention(YYSTYPE *token, ParserState *state, const char *p)
{
    const QdlExprConventions *convs = state->convs;
    switch (*p) {
    case '&':
        return convs->decode_xml_entities ? scan_entity(token, state, p) : 0;
    case ':':
        if (convs->range_sep_colon)
            return token_before_space(state, p + 1, RANGE_SEP);
        return convs->sheet_sep_colon ? token_before_space(state, p + 1, SHEET_SEP) : 0;
    case '!':
        return convs->sheet_sep_exclamation ? token_before_space(state, p + 1, SHEET_SEP) : 0;
    case '.':
        return convs->range_sep_dotdot && p[1] == '.' ? token_before_space(state, p + 2, RANGE_SEP) : 0;
    case '#':
        if (convs->logical_words)
            for (const auto &[word, code] : {std::pair{"#NOT#", NOT}, {"#AND#", AND}, {"#OR#", OR}})
                if (const char *end = starts_with(p, word))
                    return token_before_space(state, end, code);
        return 0;
    default:
        return 0;
    }
}

static int scan_operator(ParserState *state, const char *p)
{
    const gunichar c = g_utf8_get_char(p);
    state->ptr = g_utf8_next_char(p);
    switch (c) {
    case '<':
        if (p[1] == '=')
            return token_before_space(state, p + 2, LTE);
        return p[1] == '>' ? token_before_space(state, p + 2, NE) : token_before_space(state, p + 1, '<');
    case '>':
        return p[1] == '=' ? token_before_space(state, p + 2, GTE) : token_before_space(state, p + 1, '>');
    case '%': case '&': case '(': case '*': case '+': case '-': case '/': case '=': case '^':
        return token_before_space(state, p + 1, int(c));
    case '{':
        state->in_array = true;
        return '{';
    case '}':
        state->in_array = false;
        return '}';
    case 0x2212: return '-';
    case 0x2215: return '/';
    case 0x00AC: return NOT;
    case 0x2227: return AND;
    case 0x2228: return OR;
    case 0x2260: return NE;
    case 0x2264: return LTE;
    case 0x2265: return GTE;
    default:
        return c < 0x80 ? int(c) : int(YYUNDEF);
    }
}

static int yylex(YYSTYPE *token, ParserState *state)
{
    if (state->failed)
        return YYEOF;
    const char *p = skip_space(state->ptr);
    const char *blank = p != state->ptr ? state->ptr : nullptr;
    state->ptr = state->token = p;
    if (blank && !state->convs->ignore_whitespace && (!blank_means_nothing(state, p) || begins_second_operand(state, blank, p)))
        return ' ';
    if (!*p)
        return YYEOF;
    if (int found = scan_by_convention(token, state, p))
        return found;
    if (state->in_array && (*p == state->array_col_sep || *p == ';')) {
        state->ptr = skip_space(p + 1);
        return *p == ';' ? ARRAY_ROW : ARRAY_COL;
    }
    if (*p == state->arg_sep)
        return token_before_space(state, p + 1, SEPARATOR);
    RangeRef ref;
    const char *end = state->convs->ref_parser(&ref, p, state->pos);
    if (end != p && *end != '_' && !text_is_in_word(end)) // unlike the name Q1Sales
        return scan_reference(token, state, end, ref);
    const char *fraction = starts_with(p, state->decimal_point);
    if (g_ascii_isdigit(*p) || (fraction && g_ascii_isdigit(*fraction)))
        return scan_number(token, state, p);
    if (*p == '#')
        return scan_error(token, state, p);
    if (*p == '"' || *p == '\'')
        return scan_quoted(token, state, p);
    if (*p == '[') {
        std::string name;
        if (const char *end = workbookref_parse(p, &name)) {
            state->ptr = end;
            const std::string uri = linked_workbook_uri(name, state->pos->wb);
            token->WORKBOOK = g_intern_string(uri.c_str());
            if (strstr(uri.c_str(), "://") || workbook_is_being_read(state->pos->wb) ||
                qdl_app_workbook_get_by_name(uri.c_str()))
                return WORKBOOK;
            report(state, PERR_UNKNOWN_WORKBOOK, end - 1, int(g_utf8_strlen(name.c_str(), -1)),
                   text_printf(_("Unknown workbook '%s'"), name.c_str()));
            return YYUNDEF;
        }
    }
    const auto is_letter = [](const char *at) { return g_unichar_isalpha(g_utf8_get_char(at)) || *at == '$' || *at == '_'; };
    if (is_letter(p)) {
        const char *end = p;
        while (*end && (is_letter(end) || text_is_in_word(end) ||
                        (*end == '.' && state->convs->dots_in_names)))
            end = g_utf8_next_char(end);
        token->WORD = {p, int(end - p)};
        state->ptr = end;
        if (const char *behind = skip_space(end); // "SUM (A1:B1)"; but names may be intersected with what is in brackets
            *behind == '(' && qdl_func_lookup(std::string(p, end).c_str(), state->pos->wb))
            state->ptr = behind;
        return WORD;
    }
    return scan_operator(state, p);
}

// ---- The parse

// Says what is wrong with a text that isn't a formula, where nothing better was found.
static void explain(ParserState *state, bool too_deep)
{
    const char *p = state->ptr;
    if (*p && !too_deep)
        return report(state, PERR_UNEXPECTED_TOKEN, g_utf8_next_char(p), 1,
                      text_printf(_("Unexpected token %s"), std::string(p, size_t(g_utf8_next_char(p) - p)).c_str()));
    std::vector<const char *> open;
    std::string ignored;
    for (const char *c = state->start; *c && !too_deep; ++c) {
        if (*c == '"' || *c == '\'') {
            const char *end = qdl_strunescape(ignored, c);
            if (!end)
                break;
            c = end - 1;
        } else if (*c == '(') {
            open.push_back(c);
        } else if (*c == ')') {
            if (open.empty())
                return report(state, PERR_MISSING_PAREN_OPEN, c + 1, 1, _("Could not find matching opening parenthesis"));
            open.pop_back();
        }
    }
    if (!open.empty())
        return report(state, PERR_MISSING_PAREN_CLOSE, open.back() + 1, 1,
                      _("Could not find matching closing parenthesis"));
    report(state, PERR_INVALID_EXPRESSION, p, characters(state->start, p), _("Invalid expression"));
}

QdlExpr *qdl_expr_parse_str(const char *text, const ParsePos *pp, QdlExprParseFlags flags,
                            const QdlExprConventions *convs, ParseError *error)
{
    g_return_val_if_fail(text != nullptr, nullptr);
    g_return_val_if_fail(convs != nullptr, nullptr);
    g_return_val_if_fail(pp != nullptr, nullptr);
    ParserState state = {text,
                         skip_space(text),
                         pp,
                         flags,
                         convs,
                         error,
                         convs->decimal_sep_dot ? "." : format_get_decimal().c_str(),
                         convs->argument_sep_semicolon ? ';' : format_get_arg_sep(),
                         convs->array_col_sep_comma ? ',' : format_get_col_sep()};
    const size_t bottom = waiting.size();
    const int outcome = yyparse(&state);
    const std::span<QdlExpr *const> found(waiting.data() + bottom, waiting.size() - bottom);
    QdlExpr *result = nullptr;
    if (outcome == 0 && !state.invalid && !state.failed) {
        if (found.size() == 1 || flags & QDL_EXPR_PARSE_MULTI) {
            result = found.size() == 1 ? found[0] : qdl_expr_new_set(found);
        } else {
            report(&state, PERR_MULTIPLE_EXPRESSIONS, state.ptr, characters(text, state.ptr),
                   _("Multiple expressions are not supported in this context"));
        }
    } else if (!state.failed) {
        explain(&state, outcome == 2);
        if (error && outcome != 2 && (error->code == PERR_INVALID_EXPRESSION || error->code == PERR_UNEXPECTED_TOKEN))
            error->fault = std::move(state.fault);
    }
    if (!result)
        for (QdlExpr *expr : found)
            qdl_expr_unref(expr);
    waiting.resize(bottom);
    return result;
}

QdlExpr *qdl_expr_parse_str_simple(const char *text, const ParsePos *pp)
{
    return qdl_expr_parse_str(text, pp, QDL_EXPR_PARSE_DEFAULT, qdl_expr_conventions_default, nullptr);
}
