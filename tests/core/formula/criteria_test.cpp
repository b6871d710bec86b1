#include "core/formula/criteria.h"
#include "core/formula/reference_text.h"
#include "core/workbook/workbook.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

static OwnedValue range(const TestBook &book, const char *text)
{
    const ParsePos pp = {{0, 0}, book.sheet(), book.wb};
    RangeRef ref;
    rangeref_parse(&ref, text, &pp);
    return OwnedValue(value_new_cellrange_unsafe(&ref.a, &ref.b));
}

TEST(Criteria, ReadAnOperatorAndItsOperand)
{
    TestBook book;
    const struct {
        const char *criterion;
        Value *value;
        bool meets;
    } cases[] = {
        {">=10", value_new_int(10), true},
        {">=10", value_new_int(9), false},
        {">=10", value_new_string("11"), false},
        {"<=2.5", value_new_float(2.5), true},
        {"<0", value_new_int(-1), true},
        {">0", value_new_bool(true), true},
        {"abc", value_new_string("ABC"), true},
        {"=abc", value_new_string("abcd"), false},
        {"5", value_new_int(5), true},
        {"<>abc", value_new_string("ABC"), false},
        {"<>abc", value_new_int(5), true},
        {"<>", value_new_int(5), true},
        {"<>", value_new_string(""), false},
        {"=", value_new_string(""), true},
        {"<>abc", value_new_error_NA(nullptr), false},
    };
    for (const auto &c : cases) {
        const OwnedValue text(value_new_string(c.criterion)), v(c.value);
        const Criterion criterion = parse_criteria(text.get(), workbook_date_conv(book.wb));
        EXPECT_EQ(criterion.fun(v.get(), criterion.x.get()), c.meets)
            << c.criterion << " " << value_peek_string(v.get());
        EXPECT_EQ(criterion.iter_flags == CELL_WALK_ALL, std::string(c.criterion).starts_with("<>"));
    }
}

TEST(Criteria, FindTheRowsOfATable)
{
    // A table that doesn't begin in the first column, and criteria beside it.
    TestBook book(" | | Name | Age | | Age | Name | | Height\n"
                  " | | Ann | 30 | | >=20 | | | 1\n"
                  " | | Bob | 10 | | | bob\n"
                  " | | Cid | 15\n"
                  " | | Ann | 30\n"
                  " | | Eve");
    const EvalPos pos = {{0, 0}, book.sheet(), nullptr};
    const OwnedValue table = range(book, "C1:D6");
    const auto matches = [&](const char *criteria, bool unique) {
        const auto alternatives = parse_database_criteria(&pos, table.get(), range(book, criteria).get());
        if (!alternatives)
            return std::string("no such field");
        std::string rows;
        for (const int row : find_rows_that_match(book.sheet(), 2, 1, 3, 5, *alternatives, unique))
            rows += book.value(cell_coord_name(2, row)) + " ";
        return rows;
    };
    EXPECT_EQ(matches("F1:F2", false), "Ann Ann Eve "); // an empty cell fails no condition
    EXPECT_EQ(matches("F1:F2", true), "Ann Eve ");
    EXPECT_EQ(matches("F1:G3", false), "Ann Bob Ann Eve ");
    EXPECT_EQ(matches("F1:H2", true), "Ann Eve "); // a column without a name asks for nothing
    EXPECT_EQ(matches("I1:I2", false), "no such field");
}
