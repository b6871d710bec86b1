#include "core/value/value.h"

#include "core/base/record_pool.h"
#include "core/base/text.h"
#include "core/formula/print.h"
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "core/numeric/special.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/sheet.h"
#include "core/style/format.h"
#include "core/style/recognise.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <cerrno>
#include <climits>
#include <cmath>
#include <cstring>
#include <limits>

static constexpr double largest = std::numeric_limits<double>::max();

// ---- Constants and storage

static struct {
    const char *name;
    const char *translated;
    QdlString *text; // of the translated name
} standard_errors[] = {{N_("#NULL!")}, {N_("#DIV/0!")}, {N_("#VALUE!")},  {N_("#REF!")},     {N_("#NAME?")},
                       {N_("#NUM!")},  {N_("#N/A")},    {N_("#RECALC!")}, {N_("#UNKNOWN!")}};

static Value empty_value = {VALUE_EMPTY, nullptr, {}};
static const Value zero = {VALUE_INTEGER, nullptr, {}};
static Value terminate = {VALUE_ERROR, nullptr, {}};
const Value *const value_zero = &zero;
Value *const value_terminate_err = &terminate;

static QdlMemChunk *int_pool, *float_pool, *error_pool, *string_pool, *range_pool, *array_pool;

// Bytes of a value of which only one member is used.
#define SIZE_WITH(member) (offsetof(Value, member) + sizeof(Value::member))

static const struct {
    QdlMemChunk **pool;
    const char *name;
    size_t size;
} pools[] = {
    {&int_pool, "value int/bool pool", SIZE_WITH(v_int)},  {&float_pool, "value float pool", SIZE_WITH(v_float)},
    {&error_pool, "value error pool", SIZE_WITH(v_err)},   {&string_pool, "value string pool", SIZE_WITH(v_str)},
    {&range_pool, "value range pool", SIZE_WITH(v_range)}, {&array_pool, "value array pool", SIZE_WITH(v_array)},
};

void value_init()
{
    for (auto &error : standard_errors) {
        error.translated = _(error.name);
        error.text = qdl_string_get(error.translated);
    }
    for (const auto &p : pools)
        *p.pool = qdl_mem_chunk_new(p.name, p.size, 16 * 1024);
}

void value_shutdown()
{
    for (auto &error : standard_errors) {
        qdl_string_unref(error.text);
        error.text = nullptr;
    }
    for (const auto &p : pools) {
        qdl_mem_chunk_destroy(*p.pool, false);
        *p.pool = nullptr;
    }
}

static Value *value_alloc(QdlMemChunk *pool, ValueType type)
{
    auto *v = static_cast<Value *>(qdl_mem_chunk_alloc(pool));
    v->type = type;
    v->fmt = nullptr;
    return v;
}

// ---- Making

Value *value_new_empty()
{
    return &empty_value;
}

Value *value_new_bool(bool b)
{
    Value *v = value_alloc(int_pool, VALUE_BOOLEAN);
    v->v_bool = b;
    return v;
}

Value *value_new_int(int i)
{
    Value *v = value_alloc(int_pool, VALUE_INTEGER);
    v->v_int = i;
    return v;
}

Value *value_new_float(double d)
{
    if (!std::isfinite(d))
        return value_new_error_NUM(nullptr);
    Value *v = value_alloc(float_pool, VALUE_FLOAT);
    v->v_float = d;
    return v;
}

Value *value_new_error(const EvalPos *, const char *text)
{
    Value *v = value_alloc(error_pool, VALUE_ERROR);
    v->v_err = {qdl_string_get(text), {}};
    return v;
}

Value *value_new_error_str(const EvalPos *, QdlString *text)
{
    Value *v = value_alloc(error_pool, VALUE_ERROR);
    v->v_err = {qdl_string_ref(text), {}};
    return v;
}

Value *value_new_error_std(const EvalPos *pos, StandardError error)
{
    g_return_val_if_fail(unsigned(error) < G_N_ELEMENTS(standard_errors), nullptr);
    return value_new_error_str(pos, standard_errors[error].text);
}

Value *value_new_error_NULL(const EvalPos *pos) { return value_new_error_std(pos, ERROR_NULL); }
Value *value_new_error_DIV0(const EvalPos *pos) { return value_new_error_std(pos, ERROR_DIV0); }
Value *value_new_error_VALUE(const EvalPos *pos) { return value_new_error_std(pos, ERROR_VALUE); }
Value *value_new_error_REF(const EvalPos *pos) { return value_new_error_std(pos, ERROR_REF); }
Value *value_new_error_NAME(const EvalPos *pos) { return value_new_error_std(pos, ERROR_NAME); }
Value *value_new_error_NUM(const EvalPos *pos) { return value_new_error_std(pos, ERROR_NUM); }
Value *value_new_error_NA(const EvalPos *pos) { return value_new_error_std(pos, ERROR_NA); }
Value *value_new_error_RECALC(const EvalPos *pos) { return value_new_error_std(pos, ERROR_RECALC); }

Value *value_error_set_pos(Value *err, const EvalPos *pos)
{
    g_return_val_if_fail(err != nullptr, nullptr);
    g_return_val_if_fail(err->type == VALUE_ERROR, nullptr);
    err->v_err.src = *pos;
    return err;
}

const char *value_error_name(StandardError error, bool translated)
{
    g_return_val_if_fail(unsigned(error) < G_N_ELEMENTS(standard_errors), nullptr);
    return translated ? standard_errors[error].translated : standard_errors[error].name;
}

StandardError value_error_classify(const Value *v)
{
    g_return_val_if_fail(v != nullptr, ERROR_UNKNOWN);
    if (v->type == VALUE_ERROR)
        for (int i = 0; i < ERROR_UNKNOWN; ++i)
            if (standard_errors[i].text == v->v_err.mesg)
                return StandardError(i);
    return ERROR_UNKNOWN;
}

Value *value_new_string(const char *text)
{
    return value_new_string_str(qdl_string_get(text));
}

Value *value_new_string_nocopy(char *text)
{
    return value_new_string_str(qdl_string_get_nocopy(text));
}

Value *value_new_string_str(QdlString *text)
{
    Value *v = value_alloc(string_pool, VALUE_STRING);
    v->v_str = text;
    return v;
}

Value *value_new_cellrange_unsafe(const CellRef *a, const CellRef *b)
{
    Value *v = value_alloc(range_pool, VALUE_CELLRANGE);
    v->v_range = {*a, *b};
    return v;
}

// Exchanges one coordinate of two corners when the first, brought into the frame of the second, lies behind it.
static void order(int &a, bool &a_relative, int &b, bool &b_relative, int eval)
{
    const int seen = a_relative == b_relative ? a : a_relative ? a + eval : a - eval;
    if (b < seen) {
        std::swap(a, b);
        std::swap(a_relative, b_relative);
    }
}

Value *value_new_cellrange(const CellRef *a, const CellRef *b, int eval_col, int eval_row)
{
    Value *v = value_new_cellrange_unsafe(a, b);
    CellRef &first = v->v_range.a, &second = v->v_range.b;
    order(first.col, first.col_relative, second.col, second.col_relative, eval_col);
    order(first.row, first.row_relative, second.row, second.row_relative, eval_row);
    return v;
}

Value *value_new_cellrange_r(Sheet *sheet, const Range *range)
{
    CellRef a, b;
    cellref_init(&a, sheet, range->start.col, range->start.row, false);
    cellref_init(&b, sheet, range->end.col, range->end.row, false);
    return value_new_cellrange_unsafe(&a, &b);
}

Value *value_new_array_non_init(int cols, int rows)
{
    Value *v = value_alloc(array_pool, VALUE_ARRAY);
    v->v_array = {cols, rows, g_new0(Value **, cols)};
    return v;
}

Value *value_new_array_empty(int cols, int rows)
{
    Value *v = value_new_array_non_init(cols, rows);
    for (int col = 0; col < cols; ++col)
        v->v_array.vals[col] = g_new0(Value *, rows);
    return v;
}

Value *value_new_array(int cols, int rows)
{
    Value *v = value_new_array_empty(cols, rows);
    for (int col = 0; col < cols; ++col)
        for (int row = 0; row < rows; ++row)
            v->v_array.vals[col][row] = value_new_int(0);
    return v;
}

static bool read_bool(const char *text, bool translated, bool *result)
{
    for (bool b : {true, false}) {
        const char *name = translated ? format_boolean(b) : b ? "TRUE" : "FALSE";
        if (g_ascii_strcasecmp(text, name) == 0) {
            *result = b;
            return true;
        }
    }
    return false;
}

Value *value_new_from_string(ValueType type, const char *text, StyleFormat *fmt, bool translated)
{
    Value *v = nullptr;
    char *end = nullptr;
    errno = 0;
    switch (type) {
    case VALUE_EMPTY:
        return value_new_empty();
    case VALUE_BOOLEAN:
        if (bool b; read_bool(text, translated, &b))
            v = value_new_bool(b);
        break;
    case VALUE_INTEGER: {
        const long i = strtol(text, &end, 10);
        if (end != text && !*end && errno != ERANGE && i >= INT_MIN && i <= INT_MAX)
            v = value_new_int(int(i));
        break;
    }
    case VALUE_FLOAT: {
        const double d = translated ? strtod(text, &end) : g_ascii_strtod(text, &end);
        if (end != text && !*end && (errno != ERANGE || std::fabs(d) < 1)) // a number too small is no error
            v = value_new_float(d);
        break;
    }
    case VALUE_ERROR:
        for (int i = 0; !translated && !v && i <= ERROR_UNKNOWN; ++i)
            if (strcmp(text, standard_errors[i].name) == 0)
                v = value_new_error_std(nullptr, StandardError(i));
        if (!v)
            v = value_new_error(nullptr, text);
        break;
    case VALUE_STRING:
        v = value_new_string(text);
        break;
    default:
        g_warning("value_new_from_string problem.");
        return nullptr;
    }
    if (v)
        value_set_fmt(v, fmt);
    return v;
}

// ---- Release and copy

static void array_free(Value ***vals, int cols, int rows)
{
    for (int col = 0; col < cols; ++col) {
        for (int row = 0; vals[col] && row < rows; ++row)
            if (vals[col][row])
                value_release(vals[col][row]);
        g_free(vals[col]);
    }
    g_free(vals);
}

void value_release(Value *v)
{
    g_return_if_fail(v != nullptr);
    if (v->fmt)
        style_format_unref(v->fmt);
    switch (v->type) {
    case VALUE_EMPTY:
        return;
    case VALUE_BOOLEAN:
    case VALUE_INTEGER:
        return qdl_mem_chunk_free(int_pool, v);
    case VALUE_FLOAT:
        return qdl_mem_chunk_free(float_pool, v);
    case VALUE_ERROR:
        if (v == value_terminate_err) {
            g_warning("Someone freed VALUE_TERMINATE -- shame on them.");
            return;
        }
        qdl_string_unref(v->v_err.mesg);
        return qdl_mem_chunk_free(error_pool, v);
    case VALUE_STRING:
        qdl_string_unref(v->v_str);
        return qdl_mem_chunk_free(string_pool, v);
    case VALUE_CELLRANGE:
        return qdl_mem_chunk_free(range_pool, v);
    case VALUE_ARRAY:
        array_free(v->v_array.vals, v->v_array.x, v->v_array.y);
        return qdl_mem_chunk_free(array_pool, v);
    }
    g_warning("value_release problem.");
}

static Value *dup_contents(const Value *v)
{
    switch (v->type) {
    case VALUE_EMPTY:
        return value_new_empty();
    case VALUE_BOOLEAN:
        return value_new_bool(v->v_bool);
    case VALUE_INTEGER:
        return value_new_int(v->v_int);
    case VALUE_FLOAT:
        return value_new_float(v->v_float);
    case VALUE_ERROR:
        return value_new_error_str(nullptr, v->v_err.mesg);
    case VALUE_STRING:
        return value_new_string_str(qdl_string_ref(v->v_str));
    case VALUE_CELLRANGE:
        return value_new_cellrange_unsafe(&v->v_range.a, &v->v_range.b);
    case VALUE_ARRAY: {
        Value *copy = value_new_array_empty(v->v_array.x, v->v_array.y);
        for (int col = 0; col < v->v_array.x; ++col)
            for (int row = 0; row < v->v_array.y; ++row)
                copy->v_array.vals[col][row] = value_dup(v->v_array.vals[col][row]);
        return copy;
    }
    }
    g_warning("value_dup problem.");
    return value_new_empty();
}

Value *value_dup(const Value *v)
{
    if (!v)
        return nullptr;
    Value *copy = dup_contents(v);
    if (v->fmt)
        value_set_fmt(copy, v->fmt);
    return copy;
}

void value_set_fmt(Value *v, StyleFormat *fmt)
{
    if (v == &empty_value || v->fmt == fmt)
        return;
    if (fmt)
        style_format_ref(fmt);
    if (v->fmt)
        style_format_unref(v->fmt);
    v->fmt = fmt;
}

// ---- Comparing

bool value_equal(const Value *a, const Value *b)
{
    if (a->type != b->type)
        return false;
    switch (a->type) {
    case VALUE_EMPTY:
        return true;
    case VALUE_BOOLEAN:
        return !a->v_bool == !b->v_bool;
    case VALUE_INTEGER:
        return a->v_int == b->v_int;
    case VALUE_FLOAT:
        return a->v_float == b->v_float;
    case VALUE_ERROR:
        return a->v_err.mesg == b->v_err.mesg;
    case VALUE_STRING:
        return a->v_str == b->v_str;
    case VALUE_CELLRANGE:
        return rangeref_equal(&a->v_range, &b->v_range);
    case VALUE_ARRAY:
        if (a->v_array.x != b->v_array.x || a->v_array.y != b->v_array.y)
            return false;
        for (int row = 0; row < a->v_array.y; ++row)
            for (int col = 0; col < a->v_array.x; ++col) {
                const Value *left = a->v_array.vals[col][row], *right = b->v_array.vals[col][row];
                if (left != right && (!left || !right || !value_equal(left, right)))
                    return false;
            }
        return true;
    }
    g_return_val_if_reached(false);
}

guint value_hash(const Value *v)
{
    switch (v->type) {
    case VALUE_EMPTY:
        return 42;
    case VALUE_BOOLEAN:
        return v->v_bool ? 0x0555aaaa : 0x0aaa5555;
    case VALUE_INTEGER:
        return guint(v->v_int);
    case VALUE_FLOAT: {
        int exponent;
        const double mantissa = std::frexp(std::fabs(v->v_float), &exponent);
        const guint hash = guint(mantissa * 2147483648.0) ^ guint(exponent);
        return v->v_float >= 0 ? hash ^ 0x55555555 : hash;
    }
    case VALUE_ERROR:
        return g_str_hash(v->v_err.mesg->str);
    case VALUE_STRING:
        return g_str_hash(v->v_str->str);
    case VALUE_CELLRANGE:
        return cellref_hash(&v->v_range.a) * 3 ^ cellref_hash(&v->v_range.b);
    case VALUE_ARRAY: {
        guint hash = guint(v->v_array.x) * 257 ^ guint(v->v_array.y + 42);
        for (int i = 0; i < v->v_array.x && i < v->v_array.y; ++i) {
            hash *= 5;
            if (const Value *element = v->v_array.vals[i][i])
                hash ^= value_hash(element);
        }
        return hash;
    }
    }
    g_return_val_if_reached(0);
}

static bool is_number(ValueType type)
{
    return type == VALUE_INTEGER || type == VALUE_FLOAT;
}

template <class T>
static ValueCompareResult compared(const T &a, const T &b)
{
    return a == b ? VALUE_COMPARE_EQUAL : a < b ? VALUE_COMPARE_LESS : VALUE_COMPARE_GREATER;
}

static ValueCompareResult compare_texts(const Value *a, const Value *b, bool case_sensitive)
{
    if (a->v_str == b->v_str)
        return VALUE_COMPARE_EQUAL;
    return compared(case_sensitive ? g_utf8_collate(a->v_str->str, b->v_str->str)
                                   : qdl_utf8_collate_casefold(a->v_str->str, b->v_str->str),
                    0);
}

ValueCompareResult value_compare(const Value *a, const Value *b, bool case_sensitive)
{
    if (a == b)
        return VALUE_COMPARE_EQUAL;
    if (!a)
        a = &empty_value;
    if (!b)
        b = &empty_value;

    if (a->type == VALUE_STRING) {
        if (b->type == VALUE_STRING)
            return compare_texts(a, b, case_sensitive);
        if (b->type == VALUE_BOOLEAN)
            return VALUE_COMPARE_LESS;
        if (b->type == VALUE_EMPTY)
            return *a->v_str->str ? VALUE_COMPARE_GREATER : VALUE_COMPARE_EQUAL;
        return is_number(b->type) ? VALUE_COMPARE_GREATER : VALUE_COMPARE_MISMATCH;
    }
    if (b->type == VALUE_STRING) {
        if (a->type == VALUE_BOOLEAN)
            return VALUE_COMPARE_GREATER;
        if (a->type == VALUE_EMPTY)
            return *b->v_str->str ? VALUE_COMPARE_LESS : VALUE_COMPARE_EQUAL;
        return is_number(a->type) ? VALUE_COMPARE_LESS : VALUE_COMPARE_MISMATCH;
    }
    if (a->type == VALUE_BOOLEAN && is_number(b->type))
        return VALUE_COMPARE_GREATER;
    if (b->type == VALUE_BOOLEAN && is_number(a->type))
        return VALUE_COMPARE_LESS;

    switch (std::max(a->type, b->type)) {
    case VALUE_EMPTY:
        return VALUE_COMPARE_EQUAL;
    case VALUE_BOOLEAN:
        return compared(value_get_as_bool(a, nullptr), value_get_as_bool(b, nullptr));
    case VALUE_INTEGER:
        return compared(value_get_as_int(a), value_get_as_int(b));
    case VALUE_FLOAT:
        return compared(value_get_as_float(a), value_get_as_float(b));
    default:
        return VALUE_COMPARE_MISMATCH;
    }
}

// An empty value equals 0, "" and FALSE, which differ, and errors compare with nothing: for sorting, each kind has a place.
static int sort_rank(const Value *v)
{
    switch (v ? v->type : VALUE_EMPTY) {
    case VALUE_EMPTY:
    case VALUE_INTEGER:
    case VALUE_FLOAT:
        return 0;
    case VALUE_STRING:
        return 1;
    case VALUE_BOOLEAN:
        return 2;
    default:
        return v->type;
    }
}

static int compare_for_sort(const Value *a, const Value *b)
{
    if (const int order = sort_rank(a) - sort_rank(b))
        return order;
    const ValueCompareResult result = value_compare(a, b, true);
    return result == VALUE_COMPARE_LESS ? -1 : result == VALUE_COMPARE_GREATER;
}

int value_cmp(const void *a, const void *b)
{
    return compare_for_sort(*static_cast<Value *const *>(a), *static_cast<Value *const *>(b));
}

int value_cmp_reverse(const void *a, const void *b)
{
    return value_cmp(b, a);
}

double value_diff(const Value *a, const Value *b)
{
    if (a == b)
        return 0;
    if (!a)
        a = &empty_value;
    if (!b)
        b = &empty_value;

    if (a->type == VALUE_STRING || b->type == VALUE_STRING) {
        const Value *text = a->type == VALUE_STRING ? a : b, *other = text == a ? b : a;
        if (other->type == VALUE_EMPTY)
            return *text->v_str->str ? largest : 0;
        if (other->type == VALUE_STRING)
            return g_utf8_collate(a->v_str->str, b->v_str->str) == 0 ? 0 : largest;
        return largest;
    }
    if ((a->type == VALUE_BOOLEAN && is_number(b->type)) || (b->type == VALUE_BOOLEAN && is_number(a->type)))
        return largest;

    switch (std::max(a->type, b->type)) {
    case VALUE_EMPTY:
        return 0;
    case VALUE_BOOLEAN:
        return value_get_as_bool(a, nullptr) == value_get_as_bool(b, nullptr) ? 0 : largest;
    case VALUE_INTEGER:
    case VALUE_FLOAT:
        return std::fabs(value_get_as_float(a) - value_get_as_float(b));
    default:
        return largest;
    }
}

// ---- Reading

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
        return *v->v_str->str;
    case VALUE_ERROR:
    case VALUE_CELLRANGE:
    case VALUE_ARRAY:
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
    g_return_val_if_fail(!err, false);
    return result;
}

int value_get_as_int(const Value *v)
{
    if (!v)
        return 0;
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
            if (col)
                target += convs->array_col_sep_comma ? ',' : format_get_col_sep();
            else if (row)
                target += ';';
            const Value *element = v->v_array.vals[col][row];
            if (element && element->type == VALUE_STRING)
                qdl_strescape(target, element->v_str->str);
            else
                value_get_as_gstring(element, target, convs);
        }
    target += '}';
}

void value_get_as_gstring(const Value *v, std::string &target, const QdlExprConventions *convs)
{
    if (!v)
        return;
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
            target += g_ascii_formatd(text, sizeof text, "%.15g", v->v_float);
        } else {
            target += text_printf("%.15g", v->v_float);
        }
        return;
    case VALUE_ERROR:
        if (const StandardError error = value_error_classify(v); error != ERROR_UNKNOWN) {
            target += value_error_name(error, convs->output_translated);
        } else {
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
    return g_strdup(text.c_str());
}

const char *value_peek_string(const Value *v)
{
    g_return_val_if_fail(v, "");
    if (v->type == VALUE_STRING)
        return v->v_str->str;
    if (v->type == VALUE_ERROR)
        return v->v_err.mesg->str;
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
    return &v->v_range;
}

Value *value_coerce_to_number(Value *v, bool *valid, const EvalPos *pos)
{
    g_return_val_if_fail(v != nullptr, nullptr);
    *valid = false;
    if (v->type == VALUE_ERROR)
        return v;
    if (v->type == VALUE_STRING) {
        Value *number = format_match_number(v->v_str->str, nullptr, workbook_date_conv(pos->sheet->workbook));
        value_release(v);
        if (!number)
            return value_new_error_VALUE(pos);
        v = number;
    }
    if (v->type == VALUE_BOOLEAN || is_number(v->type)) {
        *valid = true;
        return v;
    }
    value_release(v);
    return value_new_error_VALUE(pos);
}

// ---- Arrays and areas

void value_array_set(Value *array, int col, int row, Value *v)
{
    g_return_if_fail(v);
    g_return_if_fail(array->type == VALUE_ARRAY);
    g_return_if_fail(col >= 0);
    g_return_if_fail(row >= 0);
    g_return_if_fail(array->v_array.y > row);
    g_return_if_fail(array->v_array.x > col);
    Value *&place = array->v_array.vals[col][row];
    if (place)
        value_release(place);
    place = v;
}

void value_array_resize(Value *v, int width, int height)
{
    g_return_if_fail(v);
    g_return_if_fail(v->type == VALUE_ARRAY);
    Value *resized = value_new_array(width, height);
    for (int col = 0; col < std::min(width, v->v_array.x); ++col)
        for (int row = 0; row < std::min(height, v->v_array.y); ++row)
            std::swap(v->v_array.vals[col][row], resized->v_array.vals[col][row]);
    std::swap(v->v_array, resized->v_array);
    value_release(resized);
}

// The distance of two corners, of which one may be relative to `eval`.
static int distance(int a, bool a_relative, int b, bool b_relative, int eval)
{
    int d = b - a;
    if (a_relative && !b_relative)
        d -= eval;
    else if (b_relative && !a_relative)
        d += eval;
    return std::abs(d) + 1;
}

int value_area_get_width(const Value *v, const EvalPos *pos)
{
    g_return_val_if_fail(v, 0);
    if (v->type == VALUE_ARRAY)
        return v->v_array.x;
    if (v->type != VALUE_CELLRANGE)
        return 1;
    const CellRef &a = v->v_range.a, &b = v->v_range.b;
    return distance(a.col, a.col_relative, b.col, b.col_relative, pos ? pos->eval.col : 0);
}

int value_area_get_height(const Value *v, const EvalPos *pos)
{
    g_return_val_if_fail(v, 0);
    if (v->type == VALUE_ARRAY)
        return v->v_array.y;
    if (v->type != VALUE_CELLRANGE)
        return 1;
    const CellRef &a = v->v_range.a, &b = v->v_range.b;
    return distance(a.row, a.row_relative, b.row, b.row_relative, pos ? pos->eval.row : 0);
}

const Value *value_area_get_x_y(const Value *v, int x, int y, const EvalPos *pos)
{
    g_return_val_if_fail(v, nullptr);
    if (v->type == VALUE_ARRAY) {
        g_return_val_if_fail(x < v->v_array.x && y < v->v_array.y, nullptr);
        return v->v_array.vals[x][y];
    }
    if (v->type != VALUE_CELLRANGE)
        return v;

    Sheet *sheet, *last;
    Range area;
    rangeref_normalize(&v->v_range, pos, &sheet, &last, &area);
    const int col = area.start.col + x, row = area.start.row + y;
    g_return_val_if_fail(row <= area.end.row, nullptr);
    g_return_val_if_fail(col <= area.end.col, nullptr);
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    Cell *cell = sheet_cell_get(sheet, col, row);
    if (!cell)
        return nullptr;
    cell_bring_up_to_date(cell);
    return cell->value;
}

const Value *value_area_fetch_x_y(const Value *v, int x, int y, const EvalPos *pos)
{
    const Value *element = value_area_get_x_y(v, x, y, pos);
    return element && element->type != VALUE_EMPTY ? element : value_zero;
}

Value *value_area_foreach(const Value *v, const EvalPos *pos, CellWalkFlags flags, ValueAreaFunc callback,
                          void *user_data)
{
    g_return_val_if_fail(callback != nullptr, nullptr);
    if (v->type == VALUE_CELLRANGE) {
        Sheet *start_sheet, *end_sheet;
        Range area;
        rangeref_normalize(&v->v_range, pos, &start_sheet, &end_sheet, &area);
        return workbook_foreach_cell_in_range(pos, v, flags, [&](Sheet *, int col, int row, Cell *cell) {
            if (cell)
                cell_bring_up_to_date(cell);
            return callback(cell ? cell->value : nullptr, pos, col - area.start.col, row - area.start.row, user_data);
        });
    }
    if (v->type != VALUE_ARRAY)
        return callback(v, pos, 0, 0, user_data);
    for (int x = v->v_array.x; x-- > 0;)
        for (int y = v->v_array.y; y-- > 0;)
            if (Value *result = callback(v->v_array.vals[x][y], pos, x, y, user_data))
                return result;
    return nullptr;
}

static void dump_corner(const CellRef &ref)
{
    if (ref.sheet)
        printf("%s:", ref.sheet->name_unquoted.c_str());
    else
        printf("%p :", static_cast<void *>(ref.sheet));
    printf("%s%s", ref.col_relative ? "" : "$", col_name(ref.col));
    printf("%s%s", ref.row_relative ? "" : "$", row_name(ref.row));
}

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
            for (int col = 0; col < v->v_array.x; ++col)
                if (const Value *element = v->v_array.vals[col][row])
                    value_dump(element);
        printf("}\n");
        break;
    default:
        printf("Unhandled item type\n");
    }
}
