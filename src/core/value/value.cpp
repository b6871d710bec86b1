/*
 * Makes, copies and releases the values that cells and formulas work with. Each kind comes from a
 * pool of its own size, set up by value_init, and value_release picks the pool by the type, so a
 * value's type must not change to one of another pool. Strings and formats are shared by counted
 * references, while arrays own their elements. An array element is either a bare number with a
 * nonzero type, or type 0 and a pointer to a value; the functions on arrays move elements between
 * these two forms. GrowingArray adds checks of memory for arrays whose size isn't known to be
 * harmless.
 */
#include "core/value/array.h"

#include "base/memory.h"
#include "base/record_pool.h"
#include "base/text.h"
#include "core/format/format.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cmath>
#include <cstring>

// ---- Constants and storage

static struct {
    // The place in the table is the StandardError number, so the order here must match that of the
    // enumeration.
    const char *name;
    // Set in value_init, since a translation can be looked up only at run time; N_ merely marks
    // the name.
    const char *translated;
    // value_error_classify recognises a standard error by the address of this string, not by its
    // letters.
    QdlString *text; // of the translated name
} standard_errors[] = {{N_("#NULL!")}, {N_("#DIV/0!")}, {N_("#VALUE!")},  {N_("#REF!")},    {N_("#NAME?")},
                       {N_("#NUM!")},  {N_("#N/A")},    {N_("#RECALC!")}, {N_("#UNKNOWN!")}};

// One object stands for all empty values. value_release doesn't free it and value_set_fmt leaves
// it alone, so callers can treat it like any other value.
static Value empty_value = {VALUE_EMPTY, nullptr, {}};
static const Value zero = {VALUE_INTEGER, nullptr, {}};
// Known by its address, not its contents; it comes from no pool, so value_release refuses to free
// it.
static Value terminate = {VALUE_ERROR, nullptr, {}};
const Value *const value_zero = &zero;
Value *const value_terminate_err = &terminate;

static QdlMemChunk *int_pool, *float_pool, *error_pool, *string_pool, *range_pool, *array_pool;

// Bytes of a value of which only one member is used.
#define SIZE_WITH(member) (offsetof(Value, member) + sizeof(Value::member))

// Pooled values are shorter than a full Value. Copying one by assigning the whole struct would
// read past its end, so dup_contents copies by member. Booleans and integers share a pool.
static const struct {
    QdlMemChunk **pool;
    const char *name;
    size_t size;
} pools[] = {
    {&int_pool, "value int/bool pool", SIZE_WITH(v_int)},  {&float_pool, "value float pool", SIZE_WITH(v_float)},
    {&error_pool, "value error pool", SIZE_WITH(v_err)},   {&string_pool, "value string pool", SIZE_WITH(v_str)},
    {&range_pool, "value range pool", SIZE_WITH(v_range)}, {&array_pool, "value array pool", SIZE_WITH(v_array)},
};

// Must run before any value is made, as the pools are null until then. Standard errors also need
// their texts from here.
void value_init()
{
    for (auto &error : standard_errors) {
        error.translated = _(error.name);
        error.text = qdl_string_get(error.translated);
    }
    for (const auto &p : pools)
        *p.pool = qdl_mem_chunk_new(p.name, p.size, 16 * 1024);
}

// Drops the table's own references and clears the pointers, so that value_init can fill them
// again.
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

static size_t element_count(const Value *array)
{
    // Widened before multiplying: 65536 by 65536 elements would overflow an int.
    return size_t(array->v_array.x) * size_t(array->v_array.y);
}

// Sets only what all kinds have in common; the caller must fill the member that belongs to the
// type.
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
    // Infinities and NaN never become a float value, so a caller must be ready for #NUM! where it
    // expected a number, as after 1e308 * 10.
    if (!std::isfinite(d))
        return value_new_error_NUM(nullptr);
    Value *v = value_alloc(float_pool, VALUE_FLOAT);
    v->v_float = d;
    return v;
}

Value *value_new_error(const EvalPos *, const char *text)
{
    Value *v = value_alloc(error_pool, VALUE_ERROR);
    // The position given is not used: the source starts out empty, and value_error_set_pos fills
    // it.
    v->v_err = {qdl_string_get(text), {}};
    return v;
}

Value *value_new_error_str(const EvalPos *, QdlString *text)
{
    Value *v = value_alloc(error_pool, VALUE_ERROR);
    // Takes a reference of its own, so the caller keeps the one it holds; value_new_string_str
    // does the opposite.
    v->v_err = {qdl_string_ref(text), {}};
    return v;
}

Value *value_new_error_std(const EvalPos *pos, StandardError error)
{
    // As unsigned, a negative number becomes a huge one, so one comparison covers both ends.
    g_return_val_if_fail(unsigned(error) < G_N_ELEMENTS(standard_errors), nullptr);
    return value_new_error_str(pos, standard_errors[error].text);
}

Value *value_new_error_NULL(const EvalPos *pos)
{
    return value_new_error_std(pos, ERROR_NULL);
}
Value *value_new_error_DIV0(const EvalPos *pos)
{
    return value_new_error_std(pos, ERROR_DIV0);
}
Value *value_new_error_VALUE(const EvalPos *pos)
{
    return value_new_error_std(pos, ERROR_VALUE);
}
Value *value_new_error_REF(const EvalPos *pos)
{
    return value_new_error_std(pos, ERROR_REF);
}
Value *value_new_error_NAME(const EvalPos *pos)
{
    return value_new_error_std(pos, ERROR_NAME);
}
Value *value_new_error_NUM(const EvalPos *pos)
{
    return value_new_error_std(pos, ERROR_NUM);
}
Value *value_new_error_NA(const EvalPos *pos)
{
    return value_new_error_std(pos, ERROR_NA);
}
Value *value_new_error_RECALC(const EvalPos *pos)
{
    return value_new_error_std(pos, ERROR_RECALC);
}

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

// Searches the names before ERROR_UNKNOWN. A message of the user's own, a value that is no error
// and #UNKNOWN! itself therefore all give ERROR_UNKNOWN.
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

// Takes over the caller's reference, which value_release gives back later. To keep using the
// string, take another reference first, as dup_contents does.
Value *value_new_string_str(QdlString *text)
{
    Value *v = value_alloc(string_pool, VALUE_STRING);
    v->v_str = text;
    return v;
}

// Keeps the corners as given, even out of order; value_new_cellrange sorts them.
Value *value_new_cellrange_unsafe(const CellRef *a, const CellRef *b)
{
    Value *v = value_alloc(range_pool, VALUE_CELLRANGE);
    v->v_range = {*a, *b};
    return v;
}

// Exchanges one coordinate of two corners when the first, brought into the frame of the second, lies behind it.
static void order(int &a, bool &a_relative, int &b, bool &b_relative, int eval)
{
    // Two corners of the same kind compare directly. Otherwise a is converted: with a at absolute
    // column 5, b at offset 2 and eval 1, a is seen as offset 4. As 2 < 4 they swap, flags
    // included, and the range runs from offset 2, column 3, to absolute column 5.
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
    // Columns and rows are sorted apart, so a corner may end up with one relative part from each
    // reference. The sheets stay where they are.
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

// Zeroed memory gives each element type 0 and a null pointer, so the array can be released before
// it has been filled.
Value *value_new_array_empty(int cols, int rows)
{
    const size_t count = size_t(cols) * size_t(rows);
    Value *v = value_alloc(array_pool, VALUE_ARRAY);
    v->v_array = {cols, rows, g_new0(ArrayElement, count), g_new0(unsigned char, count)};
    return v;
}

Value *value_new_array_non_init(int cols, int rows)
{
    return value_new_array_empty(cols, rows);
}

Value *value_new_array(int cols, int rows)
{
    Value *v = value_new_array_empty(cols, rows);
    // A nonzero type turns the zeroed elements into the number 0, without a value being allocated
    // for each.
    std::fill_n(v->v_array.types, element_count(v), VALUE_INTEGER);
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

// Reads text strictly: trailing characters or no digits at all give null, so "12 " is no integer.
// An error type accepts any text, as its message. With `translated`, booleans and decimal signs
// follow the user's language; without it they have the fixed form.
Value *value_new_from_string(ValueType type, const char *text, StyleFormat *fmt, bool translated)
{
    Value *v = nullptr;
    char *end = nullptr;
    // The conversions set errno on failure but don't clear it on success, so an old ERANGE would
    // reject a good number.
    errno = 0;
    switch (type) {
    case VALUE_EMPTY:
        // Returns at once: the shared empty value takes no format.
        return value_new_empty();
    case VALUE_BOOLEAN:
        if (bool b; read_bool(text, translated, &b))
            v = value_new_bool(b);
        break;
    case VALUE_INTEGER: {
        const long i = strtol(text, &end, 10);
        // Where long has 64 bits, 3000000000 is read without ERANGE, so the limits of int are
        // checked as well.
        if (end != text && !*end && errno != ERANGE && i >= INT_MIN && i <= INT_MAX)
            v = value_new_int(int(i));
        break;
    }
    case VALUE_FLOAT: {
        const double d = translated ? strtod(text, &end) : g_ascii_strtod(text, &end);
        // ERANGE is reported both for overflow, where the result is huge, and for underflow, where
        // it is near 0; the size tells them apart. The text "inf" passes this test and then
        // becomes #NUM! in value_new_float.
        if (end != text && !*end && (errno != ERANGE || std::fabs(d) < 1)) // a number too small is no error
            v = value_new_float(d);
        break;
    }
    case VALUE_ERROR:
        // Going through the table gives the error the shared text by which value_error_classify
        // knows it.
        for (int i = 0; !translated && !v && i <= ERROR_UNKNOWN; ++i)
            if (strcmp(text, standard_errors[i].name) == 0)
                v = value_new_error_std(nullptr, StandardError(i));
        // Messages of other errors stand in quotes, as they are written. Old files have them without.
        if (std::string message; !v && text[0] == '#' && text[1] == '"')
            if (const char *rest = qdl_strunescape(message, text + 1); rest && !*rest)
                v = value_new_error(nullptr, message.c_str());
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
        // A nonzero type means that the element's bytes are a number; only elements of type 0 can
        // hold a value to release.
        for (size_t i = 0; i < element_count(v); ++i)
            if (!v->v_array.types[i] && v->v_array.elements[i].value)
                value_release(v->v_array.elements[i].value);
        g_free(v->v_array.elements);
        g_free(v->v_array.types);
        return qdl_mem_chunk_free(array_pool, v);
    }
    g_warning("value_release problem.");
}

// Copies all but the format, which value_dup adds. Arrays are copied in depth, strings are shared,
// and the copy of an error has no source position.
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
        std::copy_n(v->v_array.types, element_count(v), copy->v_array.types);
        for (size_t i = 0; i < element_count(v); ++i) {
            const ArrayElement &element = v->v_array.elements[i];
            // The type decides which member of the element is meaningful. An element without a
            // value stays null, as value_dup passes null through.
            if (v->v_array.types[i])
                copy->v_array.elements[i].number = element.number;
            else
                copy->v_array.elements[i].value = value_dup(element.value);
        }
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
    // A format on the shared empty value would show up wherever an empty value is used.
    if (v == &empty_value || v->fmt == fmt)
        return;
    // The value holds its own reference, so the caller keeps the one it came with. Null takes the
    // format away.
    if (fmt)
        style_format_ref(fmt);
    if (v->fmt)
        style_format_unref(v->fmt);
    v->fmt = fmt;
}

// ---- Elements of an array

const Value *value_array_get(const Value *array, int col, int row)
{
    const size_t place = value_array_place(array, col, row);
    ArrayElement &element = array->v_array.elements[place];
    // Reading changes the array despite the const: a bare number is replaced by an allocated
    // value, because the caller wants a pointer that lasts. The array owns it, so the caller must
    // not release it. Where a passing look is enough, value_array_peek saves this allocation.
    if (array->v_array.types[place]) {
        Value number;
        element.value = value_dup(value_array_peek(array, col, row, &number));
        array->v_array.types[place] = 0;
    }
    return element.value;
}

// Takes over v, which may be null. The caller must not touch v afterwards, since a plain number is
// unpacked and released at once.
void value_array_put(Value *array, int col, int row, Value *v)
{
    // A number with a format must stay a whole value, as a bare element has no room for the
    // format. An int fits into a double exactly.
    if (v && !v->fmt && value_is_numeric(v)) {
        value_array_put_number(array, col, row, v->type, value_get_as_float(v));
        value_release(v);
    } else {
        // Type 0 goes in first to mark the element as holding a pointer; then v is stored there.
        value_array_put_number(array, col, row, ValueType(0), 0);
        array->v_array.elements[value_array_place(array, col, row)].value = v;
    }
}

// The checked form of value_array_put. When a check fails, v is not taken over and still belongs
// to the caller.
void value_array_set(Value *array, int col, int row, Value *v)
{
    g_return_if_fail(v);
    g_return_if_fail(array->type == VALUE_ARRAY);
    g_return_if_fail(col >= 0);
    g_return_if_fail(row >= 0);
    g_return_if_fail(array->v_array.y > row);
    g_return_if_fail(array->v_array.x > col);
    value_array_put(array, col, row, v);
}

// The value keeps its address and format. Going from 3 by 2 to 2 by 4 moves 4 elements, releases 2
// and adds 4 that are the integer 0.
void value_array_resize(Value *v, int width, int height)
{
    g_return_if_fail(v);
    g_return_if_fail(v->type == VALUE_ARRAY);
    Value *resized = value_new_array(width, height);
    for (int row = 0; row < std::min(height, v->v_array.y); ++row)
        for (int col = 0; col < std::min(width, v->v_array.x); ++col) {
            const size_t from = value_array_place(v, col, row), to = value_array_place(resized, col, row);
            // Swapping moves ownership without copying: the old array is left with plain zeros
            // here, so releasing it frees only the elements that were cut off.
            std::swap(v->v_array.elements[from], resized->v_array.elements[to]);
            std::swap(v->v_array.types[from], resized->v_array.types[to]);
        }
    // Only the contents change places, so `resized` now holds the old storage and takes it along
    // when released.
    std::swap(v->v_array, resized->v_array);
    value_release(resized);
}

// ---- Arrays of any size

constexpr size_t FEW_BYTES = 4 << 20; // which every machine has

GrowingArray::GrowingArray(int cols, int rows)
{
    // One element costs its own size and a byte for its type. In 64 bits the product can't wrap
    // where size_t is smaller.
    const uint64_t size = uint64_t(cols) * uint64_t(rows) * (sizeof(ArrayElement) + 1);
    // Small arrays skip the question about memory. When memory doesn't suffice the array stays
    // null, which callers must test before the first put.
    if (size <= FEW_BYTES || memory_suffices(size))
        array.reset(value_new_array_empty(cols, rows));
}

// Needs an array that is still there, and may end without one: test it after each put. v is taken
// over in either case.
void GrowingArray::put(int col, int row, Value *v)
{
    value_array_put(array.get(), col, row, v);
    // Must come before v is looked at again: a nonzero type means that v was unpacked and already
    // released. Such numbers, and null, need no memory beyond the array.
    if (!v || array->v_array.types[value_array_place(array.get(), col, row)])
        return;
    // An estimate of what was added since the last check; nothing is subtracted when an element is
    // replaced.
    unchecked += sizeof(Value) + (v->type == VALUE_STRING ? strlen(v->v_str->str) : 0);
    if (unchecked <= FEW_BYTES)
        return;
    // Asked only once more than 4 MiB have piled up, not for every value. If the answer is no, the
    // whole array is given up, not just the last element.
    if (!memory_suffices(unchecked))
        array.reset();
    unchecked = 0;
}
