/*
 * Compares values for three uses, each with its own idea of sameness. Tables use value_equal and
 * value_hash, which keep kinds apart and descend into arrays through value_array_peek. Formulas
 * use value_compare, which lets an empty value stand for 0, FALSE or a text without characters.
 * Sorting puts sort_rank in front of value_compare, because that function has no order for errors,
 * ranges and arrays. Iterations use value_diff, which follows the same pairing of kinds but gives
 * a distance.
 */
#include "core/value/array.h"

#include "base/text.h"

#include <cmath>
#include <limits>

static constexpr double largest = std::numeric_limits<double>::max();

bool value_equal(const Value *a, const Value *b)
{
    // The integer 1 and the float 1.0 are different here, though value_compare calls them equal.
    if (a->type != b->type)
        return false;
    switch (a->type) {
    case VALUE_EMPTY:
        return true;
    case VALUE_BOOLEAN:
        // The flag is true for any number but 0, so the negations make 1 and 2 the same truth.
        return !a->v_bool == !b->v_bool;
    case VALUE_INTEGER:
        return a->v_int == b->v_int;
    case VALUE_FLOAT:
        return a->v_float == b->v_float;
    case VALUE_ERROR:
        // Where the error arose is left out: the same error from two cells is equal.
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
                // Each side needs room of its own, since a plain number has no Value in the array
                // and is handed out through this one.
                Value numbers[2];
                const Value *left = value_array_peek(a, col, row, &numbers[0]),
                            *right = value_array_peek(b, col, row, &numbers[1]);
                // Two nulls pass as the same pointer; a null against a value makes the arrays
                // differ.
                if (left != right && (!left || !right || !value_equal(left, right)))
                    return false;
            }
        return true;
    }
    g_return_val_if_reached(false);
}

// Values that value_equal calls equal must hash alike, so whatever it ignores, such as an error's
// position, must stay out of here too.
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
        // The mantissa is below 1, so the product stays below 2^31 and fits. For 1.0 it is 0.5
        // with exponent 1, which gives 0x40000001 before the sign is mixed in.
        const double mantissa = std::frexp(std::fabs(v->v_float), &exponent);
        const guint hash = guint(mantissa * 2147483648.0) ^ guint(exponent);
        // The test counts -0.0 as not negative, so it hashes like 0.0, to which it is equal.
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
        // Only the diagonal is hashed, to keep big arrays cheap: with 3 columns and 2 rows, the
        // elements (0,0) and (1,1). Arrays that differ elsewhere collide and are told apart by
        // value_equal.
        for (int i = 0; i < v->v_array.x && i < v->v_array.y; ++i) {
            hash *= 5;
            Value number;
            if (const Value *element = value_array_peek(v, i, i, &number))
                hash ^= value_hash(element);
        }
        return hash;
    }
    }
    g_return_val_if_reached(0);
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
    return compared(case_sensitive ? qdl_utf8_collate(a->v_str->str, b->v_str->str)
                                   : qdl_utf8_collate_casefold(a->v_str->str, b->v_str->str),
                    0);
}

ValueCompareResult value_compare(const Value *a, const Value *b, bool case_sensitive)
{
    if (a == b)
        return VALUE_COMPARE_EQUAL;
    // From here on a null is the shared empty value, so the code below needs no null checks.
    if (!a)
        a = value_new_empty();
    if (!b)
        b = value_new_empty();

    // Numbers come before texts and texts before booleans, whatever they contain: 5 < "1" < FALSE.
    if (a->type == VALUE_STRING) {
        if (b->type == VALUE_STRING)
            return compare_texts(a, b, case_sensitive);
        if (b->type == VALUE_BOOLEAN)
            return VALUE_COMPARE_LESS;
        if (b->type == VALUE_EMPTY)
            return *a->v_str->str ? VALUE_COMPARE_GREATER : VALUE_COMPARE_EQUAL;
        return value_type_is_number(b->type) ? VALUE_COMPARE_GREATER : VALUE_COMPARE_MISMATCH;
    }
    if (b->type == VALUE_STRING) {
        if (a->type == VALUE_BOOLEAN)
            return VALUE_COMPARE_GREATER;
        if (a->type == VALUE_EMPTY)
            return *b->v_str->str ? VALUE_COMPARE_LESS : VALUE_COMPARE_EQUAL;
        return value_type_is_number(a->type) ? VALUE_COMPARE_LESS : VALUE_COMPARE_MISMATCH;
    }
    if (a->type == VALUE_BOOLEAN && value_type_is_number(b->type))
        return VALUE_COMPARE_GREATER;
    if (b->type == VALUE_BOOLEAN && value_type_is_number(a->type))
        return VALUE_COMPARE_LESS;

    // The kinds' numbers rise from empty to float, so the larger one says how to read both sides.
    // Empty against the integer 5 is read as 0 against 5 and is less. Errors, ranges and arrays
    // end in the mismatch.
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
        // These numbers start at 50, far above the ranks given here, so errors, ranges and arrays
        // come last. A null can't get here, as it was ranked as empty.
        return v->type;
    }
}

static int compare_for_sort(const Value *a, const Value *b)
{
    if (const int order = sort_rank(a) - sort_rank(b))
        return order;
    const ValueCompareResult result = value_compare(a, b, true);
    // A mismatch gives 0, so two errors tie.
    return result == VALUE_COMPARE_LESS ? -1 : result == VALUE_COMPARE_GREATER;
}

int value_cmp(const void *a, const void *b)
{
    return compare_for_sort(*static_cast<Value *const *>(a), *static_cast<Value *const *>(b));
}

int value_cmp_reverse(const void *a, const void *b)
{
    // Swapping turns the whole order round, so errors come first.
    return value_cmp(b, a);
}

double value_diff(const Value *a, const Value *b)
{
    if (a == b)
        return 0;
    if (!a)
        a = value_new_empty();
    if (!b)
        b = value_new_empty();

    if (a->type == VALUE_STRING || b->type == VALUE_STRING) {
        const Value *text = a->type == VALUE_STRING ? a : b, *other = text == a ? b : a;
        if (other->type == VALUE_EMPTY)
            return *text->v_str->str ? largest : 0;
        // Texts have no distance: they collate as equal or are as far apart as can be.
        if (other->type == VALUE_STRING)
            return qdl_utf8_collate(a->v_str->str, b->v_str->str) == 0 ? 0 : largest;
        return largest;
    }
    if ((a->type == VALUE_BOOLEAN && value_type_is_number(b->type)) ||
        (b->type == VALUE_BOOLEAN && value_type_is_number(a->type)))
        return largest;

    switch (std::max(a->type, b->type)) {
    case VALUE_EMPTY:
        return 0;
    case VALUE_BOOLEAN:
        return value_get_as_bool(a, nullptr) == value_get_as_bool(b, nullptr) ? 0 : largest;
    case VALUE_INTEGER:
    case VALUE_FLOAT:
        // Taken as doubles, the difference of two far integers can't overflow. Empty counts as 0,
        // so it is 0.25 away from 0.25.
        return std::fabs(value_get_as_float(a) - value_get_as_float(b));
    default:
        return largest;
    }
}
