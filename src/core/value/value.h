// Values: what a cell holds, what an expression gives, what a function takes and returns.
//
// A value has one owner, who gives it back with value_release; value_dup makes another. A string or an error holds a
// shared text, so equal texts are equal pointers, and an error is the standard error whose shared text it holds. There is
// one empty value for everybody; it never carries a number format. Numbers are always finite.
//
// Included by modules: plain C.

#pragma once

#include "base/shared_text.h"
#include "core/value/position.h"
#include "core/value/range.h"

G_BEGIN_DECLS

typedef struct StyleFormat StyleFormat;
typedef struct QdlDateConventions QdlDateConventions;

// These numbers stand in files, too.
typedef enum ValueType {
    VALUE_EMPTY = 10,
    VALUE_BOOLEAN = 20,
    VALUE_INTEGER = 30,
    VALUE_FLOAT = 40,
    VALUE_ERROR = 50,
    VALUE_STRING = 60,
    VALUE_CELLRANGE = 70,
    VALUE_ARRAY = 80
} ValueType;
static inline bool value_type_is_number(ValueType type)
{
    return type == VALUE_INTEGER || type == VALUE_FLOAT;
}

// Of a text, in bytes. Formulas that would give a longer one give #VALUE!, and text files that hold one aren't opened.
enum { VALUE_LONGEST_TEXT = 16 << 20 };

// An element of an array: a plain number, or a value that the array owns, or null. An array's `types` tell which.
typedef union ArrayElement {
    double number;
    Value *value;
} ArrayElement;

// Memory is taken only for the member in use: copy values with value_dup, never by assignment.
struct Value {
    ValueType type;
    StyleFormat *fmt; // the format that goes with the value, or null; a reference of its own
    union {
        int v_bool; // 0 or not
        int v_int;
        double v_float;
        struct {
            QdlString *mesg;
            EvalPos src; // where it arose; set by value_error_set_pos alone
        } v_err;
        QdlString *v_str;
        RangeRef v_range;
        struct {
            int x, y;               // columns and rows
            ArrayElement *elements; // read with value_area_get_x_y, or as core/value/array.h says
            unsigned char *types;   // VALUE_BOOLEAN, VALUE_INTEGER or VALUE_FLOAT for a plain number, otherwise 0
        } v_array;
    };
};
// Formulas reckon with truth values, too. False for null.
static inline bool value_is_numeric(const Value *v)
{
    return v && (value_type_is_number(v->type) || v->type == VALUE_BOOLEAN);
}

// In the order of their numbers. The last one also stands for every error with a text of its own.
typedef enum StandardError {
    ERROR_NULL,
    ERROR_DIV0,
    ERROR_VALUE,
    ERROR_REF,
    ERROR_NAME,
    ERROR_NUM,
    ERROR_NA,
    ERROR_RECALC,
    ERROR_UNKNOWN
} StandardError;

typedef enum ValueCompareResult {
    VALUE_COMPARE_EQUAL,
    VALUE_COMPARE_LESS,
    VALUE_COMPARE_GREATER,
    VALUE_COMPARE_MISMATCH
} ValueCompareResult;

// Which cells of a range are visited; 0 is every position.
typedef enum CellWalkFlags {
    CELL_WALK_ALL = 0,
    CELL_WALK_EXISTING = 1 << 0,
    CELL_WALK_SKIP_EMPTY = 1 << 1, // together with CELL_WALK_EXISTING
    CELL_WALK_SKIP_HIDDEN = 1 << 2,
    CELL_WALK_SKIP_FILTERED = 1 << 3,
    CELL_WALK_LOOK = 1 << 4 // the cells are only looked at: neither changed nor kept
} CellWalkFlags;

extern const Value *const value_zero;    // the integer 0; never released
extern Value *const value_terminate_err; // what a callback returns to stop a walk; never released

// Making. Every result belongs to the caller.
Value *value_new_empty(void);
Value *value_new_bool(bool b);
Value *value_new_int(int i);
Value *value_new_float(double d); // #NUM! when it is not finite
Value *value_new_error(const EvalPos *pos, const char *text);
Value *value_new_error_str(const EvalPos *pos, QdlString *text);
Value *value_new_error_std(const EvalPos *pos, StandardError error);
Value *value_new_error_NULL(const EvalPos *pos);
Value *value_new_error_DIV0(const EvalPos *pos);
Value *value_new_error_VALUE(const EvalPos *pos);
Value *value_new_error_REF(const EvalPos *pos);
Value *value_new_error_NAME(const EvalPos *pos);
Value *value_new_error_NUM(const EvalPos *pos);
Value *value_new_error_NA(const EvalPos *pos);
Value *value_new_error_RECALC(const EvalPos *pos);
Value *value_new_string(const char *text);
Value *value_new_string_nocopy(char *text);   // takes over the text
Value *value_new_string_str(QdlString *text); // takes over the reference
Value *value_new_cellrange_unsafe(const CellRef *a, const CellRef *b);
// With the corners in order, as seen from a cell.
Value *value_new_cellrange(const CellRef *a, const CellRef *b, int eval_col, int eval_row);
Value *value_new_cellrange_r(Sheet *sheet, const Range *range);
Value *value_new_array(int cols, int rows);          // of zeros
Value *value_new_array_empty(int cols, int rows);    // of nulls
Value *value_new_array_non_init(int cols, int rows); // for callers that set every element

// Reads the text of a value of a known kind; null when it doesn't fit. `translated`: in the user's language.
Value *value_new_from_string(ValueType type, const char *text, StyleFormat *fmt, bool translated);

void value_release(Value *v);
Value *value_dup(const Value *v); // null gives null
void value_set_fmt(Value *v, StyleFormat *fmt);
Value *value_error_set_pos(Value *err, const EvalPos *pos);
const char *value_error_name(StandardError error, bool translated);
StandardError value_error_classify(const Value *v);

// Comparing. `value_equal` and `value_hash` serve tables: same kind, same contents.
bool value_equal(const Value *a, const Value *b);
guint value_hash(const Value *v);
// The order in which a person expects numbers, texts and booleans.
ValueCompareResult value_compare(const Value *a, const Value *b, bool case_sensitive);
// For sorting pointers to values: errors come after everything else.
int value_cmp(const void *a, const void *b);
int value_cmp_reverse(const void *a, const void *b);
// How far two results of an iteration are apart; the largest double when they can't be compared.
double value_diff(const Value *a, const Value *b);

// Reading. Null counts as empty.
bool value_get_as_bool(const Value *v, bool *err); // `err` may be null
bool value_get_as_checked_bool(const Value *v);
int value_get_as_int(const Value *v);
double value_get_as_float(const Value *v);
char *value_get_as_string(const Value *v); // for g_free
// Valid until the second following call.
const char *value_peek_string(const Value *v);
const RangeRef *value_get_rangeref(const Value *v);

void value_array_set(Value *array, int col, int row, Value *v); // takes over `v`
void value_array_resize(Value *v, int width, int height);

void value_dump(const Value *v);
void value_init(void);
void value_shutdown(void);

G_END_DECLS

#ifdef __cplusplus
#include "base/flags.h"

#include <string>

FLAG_OPERATORS(CellWalkFlags)

struct QdlExprConventions;

using OwnedValue = Owned<Value, value_release>;

// Appends the value's text as the conventions want it.
void value_get_as_gstring(const Value *v, std::string &target, const QdlExprConventions *convs);
#endif
