/*
 * Reads values as truth values, whole numbers, floating ones and text. The number readers report
 * no failure to the caller: what has no number gives 0, while value_get_as_bool can tell through
 * its second argument. All text but that of value_dump comes from value_get_as_gstring, which
 * calls array_as_text for an array and is called back for its elements. value_get_as_string and
 * value_peek_string put the default conventions in front of it and differ in who owns the result.
 */
#include "core/value/array.h"

#include "base/text.h"
#include "core/format/format.h"
#include "core/format/typed_digits.h"
#include "core/numeric/special.h"
#include "core/value/cell_name.h"
#include "core/value/conventions.h"

#include <climits>
#include <cmath>

// Starts as null and must be set before value_get_as_string or value_peek_string has to write out
// a value, because value_get_as_gstring looks into it at once.
QdlExprConventions *qdl_expr_conventions_default;

bool value_get_as_bool(const Value *v, bool *err)
{
    bool ignored;
    if (!err)
        err = &ignored;
    *err = false;
    if (!v)
        return false;
    switch (v->type) {
    case VALUE_EMPTY:
        return false;
    case VALUE_BOOLEAN:
        return v->v_bool;
    case VALUE_INTEGER:
        return v->v_int;
    case VALUE_FLOAT:
        return v->v_float != 0;
    case VALUE_STRING:
        // Any text with a character in it is true, "0" and "FALSE" included.
        return *v->v_str->str;
    case VALUE_ERROR:
    case VALUE_CELLRANGE:
    case VALUE_ARRAY:
        // These have no truth value: the result is false, and only the error flag tells it from a
        // real FALSE.
        break;
    default:
        g_warning("Unhandled value in value_get_boolean.");
    }
    *err = true;
    return false;
}

bool value_get_as_checked_bool(const Value *v)
{
    bool err;
    const bool result = value_get_as_bool(v, &err);
    // For callers that know the value has a truth value; otherwise GLib logs a critical message
    // and the result is false.
    g_return_val_if_fail(!err, false);
    return result;
}

int value_get_as_int(const Value *v)
{
    if (!v)
        return 0;
    // Converting a double that is out of an int's range is undefined in C++, so it is limited
    // first: 3e9 becomes 2147483647.
    const auto limited = [](double d) { return int(std::clamp(d, double(INT_MIN), double(INT_MAX))); };
    switch (v->type) {
    case VALUE_EMPTY:
    case VALUE_ERROR:
    case VALUE_ARRAY:
        return 0;
    case VALUE_BOOLEAN:
        return v->v_bool ? 1 : 0;
    case VALUE_INTEGER:
        return v->v_int;
    case VALUE_FLOAT:
        return limited(quadrel_fake_trunc(v->v_float));
    case VALUE_STRING:
        // Reads the digits at the beginning: "12abc" gives 12 and "abc" gives 0. A long can be
        // wider than an int, hence the limit.
        return limited(double(strtol(v->v_str->str, nullptr, 10)));
    case VALUE_CELLRANGE:
        g_warning("Getting range as a int: what to do?");
        return 0;
    }
    g_warning("value_get_as_int unknown type.");
    return 0;
}

double value_get_as_float(const Value *v)
{
    if (!v)
        return 0;
    switch (v->type) {
    case VALUE_EMPTY:
    case VALUE_ERROR:
    case VALUE_ARRAY:
        return 0;
    case VALUE_BOOLEAN:
        return v->v_bool ? 1 : 0;
    case VALUE_INTEGER:
        return v->v_int;
    case VALUE_FLOAT:
        return v->v_float;
    case VALUE_STRING:
        // Unlike the reader for whole numbers this one takes fractions and exponents, with the
        // decimal mark of the current locale.
        return strtod(v->v_str->str, nullptr);
    case VALUE_CELLRANGE:
        g_warning("Getting range as a double: what to do?");
        return 0;
    }
    g_warning("value_get_as_float type error.");
    return 0;
}

// Elements and rows are parted by what the parser reads as such: "," or a backslash, and ";".
static void array_as_text(const Value *v, std::string &target, const QdlExprConventions *convs)
{
    target += '{';
    for (int row = 0; row < v->v_array.y; ++row)
        for (int col = 0; col < v->v_array.x; ++col) {
            // A column separator stands before each element but the first of its row, and a
            // semicolon before each row but the first: two rows of two give {1,2;3,4}.
            if (col)
                target += convs->array_col_sep_comma ? ',' : format_get_col_sep();
            else if (row)
                target += ';';
            Value number;
            const Value *element = value_array_peek(v, col, row, &number);
            // Texts are escaped so that a separator inside one isn't taken for the end of the
            // element. A null element adds nothing between its separators.
            if (element && element->type == VALUE_STRING)
                qdl_strescape(target, element->v_str->str);
            else
                value_get_as_gstring(element, target, convs);
        }
    target += '}';
}

// Appends and never clears the target, which lets array_as_text build its text piece by piece.
void value_get_as_gstring(const Value *v, std::string &target, const QdlExprConventions *convs)
{
    if (!v)
        return;
    const bool is_for_people = !convs->decimal_sep_dot; // who write "01067" into a letter with its zero
    // If the format has no digits to offer, the number is written the plain way below.
    if (is_for_people && v->fmt && value_type_is_number(v->type))
        if (const std::string digits = digits_text(v->fmt, v); !digits.empty()) {
            target += digits;
            return;
        }
    switch (v->type) {
    case VALUE_EMPTY:
        return;
    case VALUE_BOOLEAN:
        target += convs->output_translated ? format_boolean(v->v_bool) : v->v_bool ? "TRUE" : "FALSE";
        return;
    case VALUE_INTEGER:
        target += std::to_string(v->v_int);
        return;
    case VALUE_FLOAT:
        if (convs->decimal_sep_dot) {
            char text[G_ASCII_DTOSTR_BUF_SIZE];
            // Fifteen digits keep 0.1 as 0.1. The sum of 0.1 and 0.2 would become 0.3, which reads
            // back as another number, so it gets seventeen: 0.30000000000000004.
            g_ascii_formatd(text, sizeof text, "%.15g", v->v_float);
            if (g_ascii_strtod(text, nullptr) != v->v_float) // a file gives back what it got
                g_ascii_formatd(text, sizeof text, "%.17g", v->v_float);
            target += text;
        } else {
            // What people see stays rounded to 15 digits, even if it no longer reads back exactly.
            target += text_printf("%.15g", v->v_float);
        }
        return;
    case VALUE_ERROR:
        if (const StandardError error = value_error_classify(v); error != ERROR_UNKNOWN) {
            target += value_error_name(error, convs->output_translated);
        } else {
            // An error with a text of its own is marked by the sign in front and escaped.
            target += '#';
            qdl_strescape(target, v->v_err.mesg->str);
        }
        return;
    case VALUE_STRING:
        target += v->v_str->str;
        return;
    case VALUE_CELLRANGE: {
        Range range;
        range_init_value(&range, v);
        target += OwnedText(global_range_name(v->v_range.a.sheet, &range)).get();
        return;
    }
    case VALUE_ARRAY:
        return array_as_text(v, target, convs);
    }
    g_return_if_reached();
}

char *value_get_as_string(const Value *v)
{
    std::string text;
    value_get_as_gstring(v, text, qdl_expr_conventions_default);
    // The copy outlives the buffer. A null value gives a text without characters, not a null
    // pointer.
    return g_strdup(text.c_str());
}

const char *value_peek_string(const Value *v)
{
    g_return_val_if_fail(v, "");
    if (v->type == VALUE_STRING)
        return v->v_str->str;
    // The bare message, neither translated nor marked as value_get_as_gstring would do it. Like a
    // string's text it belongs to the value and uses up no buffer.
    if (v->type == VALUE_ERROR)
        return v->v_err.mesg->str;
    // Two buffers take turns, so two results can stand in one call: the first call fills kept[1],
    // the second kept[0], and the third overwrites kept[1]. Being static, they mustn't be used
    // from several threads at once.
    static std::string kept[2];
    static int next = 0;
    next = !next;
    kept[next].clear();
    value_get_as_gstring(v, kept[next], qdl_expr_conventions_default);
    return kept[next].c_str();
}

const RangeRef *value_get_rangeref(const Value *v)
{
    g_return_val_if_fail(v->type == VALUE_CELLRANGE, nullptr);
    // Points into the value itself, so it is good only as long as the value lives.
    return &v->v_range;
}

static void dump_corner(const CellRef &ref)
{
    if (ref.sheet)
        printf("%s:", sheet_quoted_name(ref.sheet));
    else
        printf("%p :", static_cast<void *>(ref.sheet));
    // A dollar sign marks a part that isn't relative, as in $A1.
    printf("%s%s", ref.col_relative ? "" : "$", col_name(ref.col));
    printf("%s%s", ref.row_relative ? "" : "$", row_name(ref.row));
}

// Writes to standard output. The value mustn't be null, which is why null elements of an array are
// passed over below.
void value_dump(const Value *v)
{
    switch (v->type) {
    case VALUE_EMPTY:
        printf("EMPTY\n");
        break;
    case VALUE_BOOLEAN:
        printf("BOOLEAN: %s\n", format_boolean(v->v_bool));
        break;
    case VALUE_INTEGER:
        printf("NUM: %d\n", v->v_int);
        break;
    case VALUE_FLOAT:
        printf("Float: %f\n", v->v_float);
        break;
    case VALUE_ERROR:
        printf("ERROR: %s\n", v->v_err.mesg->str);
        break;
    case VALUE_STRING:
        printf("STRING: %s\n", v->v_str->str);
        break;
    case VALUE_CELLRANGE:
        printf("CellRange\n");
        dump_corner(v->v_range.a);
        dump_corner(v->v_range.b);
        break;
    case VALUE_ARRAY:
        printf("Array: { ");
        for (int row = 0; row < v->v_array.y; ++row)
            for (int col = 0; col < v->v_array.x; ++col) {
                Value number;
                if (const Value *element = value_array_peek(v, col, row, &number))
                    value_dump(element);
            }
        printf("}\n");
        break;
    default:
        printf("Unhandled item type\n");
    }
}
