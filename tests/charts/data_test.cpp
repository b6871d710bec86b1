/*
 * Checks chart data that holds fixed numbers or texts: how it is parsed, compared, measured and
 * written back. Each test starts the core first and keeps its data in Ref, so nothing is released
 * by hand. The vector calls need the vector type, which vector_of supplies by an unchecked cast.
 */
#include "charts/data.h"

#include "base/own.h"
#include "support/test_book.h"

#include <cmath>
#include <limits>

#include <gtest/gtest.h>

static OvDataVector *vector_of(const Ref<OvData> &data)
{
    return static_cast<OvDataVector *>(data.get());
}

TEST(ConstantData, NumbersReadWholeTextsAndKeepAllDigits)
{
    core_start();
    const Ref data(ov_data_scalar_val_new(7));
    // One object takes all the texts in turn, so a refused text shows by the value it leaves
    // standing: "3x", "" and "1e999" leave the -2500 of the second entry. The order of the entries
    // therefore matters.
    for (const auto &[text, value] : {std::pair("3", 3.0),
                                      {"-2.5e3", -2500.0},
                                      {"3x", -2500.0},
                                      {"", -2500.0},
                                      {"1e999", -2500.0},
                                      {"1234567.25", 1234567.25}}) {
        ov_data_from_str(data.get(), text);
        EXPECT_EQ(ov_data_scalar_get_value(static_cast<OvDataScalar *>(data.get())), value) << text;
    }
    EXPECT_EQ(ov_data_as_str(data.get()), "1234567.25");
}

TEST(ConstantData, AreEqualWhenOfOneKindAndContent)
{
    core_start();
    const Ref a(ov_data_scalar_str_new("1")), b(ov_data_scalar_str_new("1")), c(ov_data_scalar_val_new(1));
    EXPECT_TRUE(ov_data_eq(a.get(), b.get()));
    EXPECT_FALSE(ov_data_eq(a.get(), c.get()));
}

TEST(ConstantData, RangesSkipWhatIsNoNumber)
{
    core_start();
    // The vector reads this array in place, as the change of values[2] below shows, so the array
    // has to outlive it.
    double values[] = {3, std::nan(""), -1};
    const Ref some(ov_data_vector_val_new(values, 3)), none(ov_data_vector_val_new(values, 0));
    double min, max;
    ov_data_vector_get_minmax(vector_of(some), &min, &max);
    EXPECT_EQ(std::pair(min, max), std::pair(-1.0, 3.0));
    ov_data_vector_get_minmax(vector_of(none), &min, &max);
    // Without numbers the range stays inside out, minimum above maximum, which tells it from a
    // real one.
    const double largest = std::numeric_limits<double>::max();
    EXPECT_EQ(std::pair(min, max), std::pair(largest, -largest));

    values[2] = -4; // seen once the data says so
    ov_data_emit_changed(some.get());
    ov_data_vector_get_minmax(vector_of(some), &min, &max);
    EXPECT_EQ(min, -4);
}

TEST(ConstantData, VectorsComeBackFromTheirTexts)
{
    core_start();
    const double values[] = {0.1, 1e300, -7};
    const char *const texts[] = {"a \"b\"", "", "ü\\"};
    for (const auto &data : {Ref(ov_data_vector_val_new(values, 3)), Ref(ov_data_vector_str_new(texts, 3))}) {
        // An empty object of the same type, so one loop body covers numbers and texts.
        const Ref copy(static_cast<OvData *>(g_object_new(G_OBJECT_TYPE(data.get()), nullptr)));
        ASSERT_TRUE(ov_data_from_str(copy.get(), ov_data_as_str(data.get()).c_str()));
        ASSERT_EQ(ov_data_vector_get_len(vector_of(copy)), 3);
        ASSERT_EQ(ov_data_vector_get_len(vector_of(data)), 3);
        for (unsigned i = 0; i < 3; ++i)
            EXPECT_EQ(ov_data_vector_get_str(vector_of(copy), i), ov_data_vector_get_str(vector_of(data), i));
    }
}
