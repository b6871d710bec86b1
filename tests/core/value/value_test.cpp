/*
 * Checks how cell values compare, sort, turn into text and back, and behave as arrays and cell
 * ranges. Most expectations are strings made by text(), so one comparison covers type and content
 * of a whole array or walk. OwnedValue releases what a test creates, except elements handed to an
 * array, which belong to it from then on. core_start() or a TestBook comes before the first value
 * is made.
 */
#include "base/text.h"
#include "core/format/format.h"
#include "core/formula/value_area.h"
#include "core/value/value.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cfloat>
#include <cmath>

static std::string text(const Value *v)
{
    // The string is copied into the result before the temporary owner frees it.
    return OwnedText(value_get_as_string(v)).get();
}

TEST(Value, ComparesAsAPersonExpects)
{
    core_start();
    const auto number = [](double d) { return OwnedValue(value_new_float(d)); };
    const auto string = [](const char *s) { return OwnedValue(value_new_string(s)); };
    const OwnedValue five = number(5), yes(value_new_bool(true)), na(value_new_error_NA(nullptr)),
                     na2(value_new_error_NA(nullptr)), abc = string("abc"), ABC = string("ABC"), none = string(""),
                     text5 = string("5"), int5(value_new_int(5)), zero(value_new_int(0));
    // Numbers come before strings and strings before booleans, with no conversion: 5 is less than
    // the text "5". Null and empty values equal both "" and 0. Two errors don't compare even if
    // they read the same, but an error equals itself, the very same object.
    const struct {
        const Value *a, *b;
        ValueCompareResult result;
    } cases[] = {
        {five.get(), text5.get(), VALUE_COMPARE_LESS},        {yes.get(), five.get(), VALUE_COMPARE_GREATER},
        {yes.get(), abc.get(), VALUE_COMPARE_GREATER},        {nullptr, none.get(), VALUE_COMPARE_EQUAL},
        {value_new_empty(), zero.get(), VALUE_COMPARE_EQUAL}, {abc.get(), ABC.get(), VALUE_COMPARE_EQUAL},
        {na.get(), na2.get(), VALUE_COMPARE_MISMATCH},        {na.get(), na.get(), VALUE_COMPARE_EQUAL},
        {int5.get(), five.get(), VALUE_COMPARE_EQUAL},        {five.get(), na.get(), VALUE_COMPARE_MISMATCH},
    };
    for (const auto &c : cases)
        EXPECT_EQ(value_compare(c.a, c.b, false), c.result) << text(c.a) << " with " << text(c.b);
    EXPECT_NE(value_compare(abc.get(), ABC.get(), true), VALUE_COMPARE_EQUAL);
}

TEST(Value, SortsEveryMixtureInOneOrder)
{
    core_start();
    std::vector<OwnedValue> owned;
    for (Value *v : {value_new_error_REF(nullptr), value_new_bool(false), value_new_string("b"), value_new_int(5),
                     value_new_string(""), value_new_float(-1.5), value_new_error_NA(nullptr), value_new_bool(true)})
        owned.emplace_back(v);
    // These pointers only borrow: owned keeps the values alive, and the empty one is shared and
    // must not be released.
    std::vector<const Value *> values = {value_new_empty()};
    for (const OwnedValue &v : owned)
        values.push_back(v.get());
    // Starting from every rotation shows that the order doesn't depend on how the values came in.
    for (size_t turn = 0; turn < values.size(); ++turn) {
        std::rotate(values.begin(), values.begin() + 1, values.end());
        std::vector<const Value *> sorted = values;
        qsort(sorted.data(), sorted.size(), sizeof sorted[0], value_cmp);
        std::string order;
        for (const Value *v : sorted)
            order += v->type == VALUE_ERROR ? "error " : "<" + text(v) + "> ";
        // The first blank is the empty value, which sorts as 0 between -1.5 and 5; the second is
        // the empty string, ahead of "b". Errors are written without their names because their
        // order among themselves is left open.
        EXPECT_EQ(order, "<-1.5> <> <5> <> <b> <FALSE> <TRUE> error error ");
    }
}

TEST(Value, MeasuresHowFarResultsAreApart)
{
    core_start();
    const OwnedValue big(value_new_int(INT_MAX)), minus(value_new_int(-1)), half(value_new_float(-0.5)),
        a(value_new_string("a")), A(value_new_string("A")), no(value_new_bool(false));
    // INT_MAX + 1 doesn't fit an int, so the subtraction has to be done in double.
    EXPECT_EQ(value_diff(big.get(), minus.get()), 2147483648.0);
    EXPECT_EQ(value_diff(minus.get(), half.get()), 0.5);
    // Values without a distance are DBL_MAX apart. Case matters here, unlike in a value_compare
    // that ignores it.
    EXPECT_EQ(value_diff(a.get(), A.get()), DBL_MAX);
    EXPECT_EQ(value_diff(no.get(), minus.get()), DBL_MAX);
}

TEST(Value, ReadsAsText)
{
    core_start();
    const struct {
        Value *value;
        const char *text;
        // clang-format off
    } cases[] = {
        {value_new_float(0.1 + 0.2), "0.3"},
        {value_new_float(1e21), "1e+21"},
        {value_new_float(HUGE_VAL), "#NUM!"},
        {value_new_error(nullptr, "say \"no\""), "#\"say \\\"no\\\"\""},
        {value_new_error_DIV0(nullptr), "#DIV/0!"},
    };
    // clang-format on
    for (const auto &c : cases)
        EXPECT_EQ(text(OwnedValue(c.value).get()), c.text);

    const OwnedValue array(value_new_array(2, 2));
    value_array_set(array.get(), 1, 0, value_new_string("x\"y"));
    value_array_set(array.get(), 0, 1, value_new_bool(true));
    // Positions are column, then row; commas part columns and semicolons rows. Elements never set
    // read as 0.
    EXPECT_EQ(text(array.get()), "{0,\"x\\\"y\";TRUE,0}");
    // Going from 2 x 2 to 3 x 1 drops the second row with its TRUE and fills the new column with
    // 0.
    value_array_resize(array.get(), 3, 1);
    EXPECT_EQ(text(array.get()), "{0,\"x\\\"y\",0}");
}

TEST(Value, AnArrayKeepsItsElementsAsTheyWere)
{
    core_start();
    const OwnedFormat date(style_format_new_XL("yyyy-mm-dd", false));
    Value *day = value_new_int(3);
    value_set_fmt(day, date.get());
    const OwnedValue array(value_new_array(2, 2));
    value_array_set(array.get(), 0, 0, value_new_float(1.5));
    value_array_set(array.get(), 1, 0, day);
    value_array_set(array.get(), 1, 1, value_new_error_NA(nullptr));
    const OwnedValue copy(value_dup(array.get()));
    EXPECT_TRUE(value_equal(copy.get(), array.get()));
    EXPECT_EQ(value_hash(copy.get()), value_hash(array.get()));

    // All four are fetched before the first is used, so a later fetch must not spoil an earlier
    // pointer. An array needs no evaluation position, hence the null.
    const Value *elements[] = {
        value_area_get_x_y(copy.get(), 0, 0, nullptr), value_area_get_x_y(copy.get(), 1, 0, nullptr),
        value_area_get_x_y(copy.get(), 0, 1, nullptr), value_area_get_x_y(copy.get(), 1, 1, nullptr)};
    EXPECT_EQ(elements[0]->type, VALUE_FLOAT);
    EXPECT_EQ(elements[1]->fmt, date.get());
    // The day reads as 3 in spite of its date format, which this text leaves out.
    EXPECT_EQ(text(elements[0]) + text(elements[1]) + text(elements[2]) + text(elements[3]), "1.530#N/A");
    // Reading the elements must not change what the array is equal to.
    EXPECT_TRUE(value_equal(copy.get(), array.get()));
}

TEST(Value, IsReadFromItsFileText)
{
    core_start();
    // The whole text has to fit the type, so "12x" and INT_MAX + 1 are refused. Beyond the range
    // of a double, 1e999 is refused but 1e-400 becomes 0. An error in its quoted form is unquoted
    // on reading; otherwise it would come back quoted twice.
    const struct {
        ValueType type;
        const char *text, *result;
    } cases[] = {
        {VALUE_INTEGER, "12", "12"},
        {VALUE_INTEGER, "12x", "refused"},
        {VALUE_INTEGER, "2147483648", "refused"},
        {VALUE_FLOAT, "1.5", "1.5"},
        {VALUE_FLOAT, "", "refused"},
        {VALUE_FLOAT, "1e999", "refused"},
        {VALUE_FLOAT, "1e-400", "0"},
        {VALUE_BOOLEAN, "true", "TRUE"},
        {VALUE_BOOLEAN, "yes", "refused"},
        {VALUE_ERROR, "#DIV/0!", "#DIV/0!"},
        {VALUE_ERROR, "odd", "#\"odd\""},
        {VALUE_STRING, "12", "12"},
        {VALUE_ERROR, "#\"o\\\"d\"", "#\"o\\\"d\""},
    };
    for (const auto &c : cases) {
        const OwnedValue v(value_new_from_string(c.type, c.text, nullptr, false));
        EXPECT_EQ(v ? text(v.get()) : "refused", c.result) << c.text;
    }
}

TEST(Value, TheSharedEmptyOneNeverTakesAFormat)
{
    core_start();
    const OwnedFormat date(style_format_new_XL("yyyy-mm-dd", false));
    // There is one empty value for everybody, so a format set on it would show up in all empty
    // ones.
    value_set_fmt(value_new_empty(), date.get());
    EXPECT_EQ(value_new_empty()->fmt, nullptr);
}

TEST(Value, IsARectangleSeenFromItsCell)
{
    TestBook book("\n\n | | | 1 | 2\n | | | 3 | =D3+D4");
    // Both corners are relative: from C3, one column right is D3, and two columns right and one
    // row down is E4.
    const CellRef a = {nullptr, 1, 0, true, true}, b = {nullptr, 2, 1, true, true};
    const OwnedValue area(value_new_cellrange(&a, &b, 2, 2));
    const EvalPos c3 = {{2, 2}, book.sheet(), nullptr};
    EXPECT_EQ(value_area_get_width(area.get(), &c3), 2);
    EXPECT_EQ(text(value_area_get_x_y(area.get(), 1, 1, &c3)), "4");
    const OwnedValue wide(value_new_cellrange(&b, &a, 2, 2)); // the corners are put in order
    EXPECT_EQ(text(value_area_get_x_y(wide.get(), 0, 0, &c3)), "1");

    std::string seen;
    const OwnedValue array(value_new_array(2, 2));
    for (const Value *v : {array.get(), area.get()})
        value_area_foreach(
            v, &c3, CELL_WALK_ALL,
            [](const Value *element, const EvalPos *, int x, int y, void *seen) -> Value * {
                *static_cast<std::string *>(seen) += text_printf("%d,%d=%s ", x, y, text(element).c_str());
                // Null lets the walk go on to the next element.
                return nullptr;
            },
            &seen);
    // An array is walked from its last element back, column by column, but cells row by row from
    // the top left. Both count x and y from their own corner, so D3 is 0,0.
    EXPECT_EQ(seen, "1,1=0 1,0=0 0,1=0 0,0=0 0,0=1 1,0=2 0,1=3 1,1=4 ");
}
