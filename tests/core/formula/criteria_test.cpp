/*
 * Checks how a criterion such as ">=10" becomes a comparison function with an operand, and how a
 * block of criteria picks rows from a table. The first test calls the parsed function on single
 * values. The second parses a criteria block against the table's headings, then runs the resulting
 * alternatives over the rows of the sheet.
 */
#include "core/formula/criteria.h"
#include "core/formula/reference_text.h"
#include "core/workbook/workbook.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <cstring>

// The text is read as seen from the top left cell of the book's sheet.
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
    // Text isn't turned into a number, so "11" fails >=10, while TRUE passes >0. Words are
    // compared whole and without regard to case.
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
        {"<>abc", value_new_error_NA(nullptr), true},
        {"<>#N/A", value_new_error_NA(nullptr), false},
        {"#N/A", value_new_error_NA(nullptr), true},
        {"=", value_new_empty(), true},
        {"<>", value_new_empty(), false},
        {"<>5", value_new_empty(), true},
        {"<5", value_new_empty(), false},
    };
    for (const auto &c : cases) {
        const OwnedValue text(value_new_string(c.criterion)), v(c.value);
        const Criterion criterion = parse_criteria(text.get(), workbook_date_conv(book.wb));
        EXPECT_EQ(criterion.fun(v.get(), criterion.x.get()), c.meets)
            << c.criterion << " " << value_peek_string(v.get());
        // An empty value meets "=" and "<>5" but not "<5", so a walk that skipped empty cells
        // would miss matches for the first two.
        EXPECT_EQ(criterion.iter_flags == CELL_WALK_ALL,
                  g_str_has_prefix(c.criterion, "<>") || !strcmp(c.criterion, "="));
    }
}

TEST(Criteria, FindTheRowsOfATable)
{
    // A table that doesn't begin in the first column, and criteria beside it.
    TestBook book(" | | Name | 1 | 2026 | 1/5/2026 | | 1 | name | | 2026 | 1/5/2026 | 2 | 7\n"
                  " | | Ann | 30 | 5 | | | >=20 | | | 5 | <> | 10 | 1\n"
                  " | | Bob | 10 | | x | | | bob\n"
                  " | | Cid | 15\n"
                  " | | Ann | 30 | 5\n"
                  " | | Eve | | 6");
    const EvalPos pos = {{0, 0}, book.sheet(), nullptr};
    const OwnedValue table = range(book, "C1:F6");
    // A heading goes before a column number: the 1 in H1 means column D, which is headed 1, not
    // the table's first column. The 2 in M1 heads nothing, so it counts to the second column,
    // again D, where 10 finds Bob.
    const struct {
        const char *criteria;
        bool unique;
        const char *rows;
    } cases[] = {
        {"H1:H2", false, "Ann Ann "},      // a heading that is a number; Eve's cell is empty
        {"H1:H2", true, "Ann "},           // the second one reads the same
        {"H1:I3", false, "Ann Bob Ann "},  // two alternatives
        {"H1:J2", true, "Ann "},           // a column without a name asks for nothing
        {"K1:K2", false, "Ann Ann "},      // a year
        {"L1:L2", false, "Bob "},          // a day
        {"M1:M2", false, "Bob "},          // no heading: the second column
        {"N1:N2", false, "no such field"}, // nor so many columns
    };
    for (const auto &c : cases) {
        // The criteria range is a temporary that ends with this statement, so the alternatives
        // must not depend on it.
        const auto alternatives = parse_database_criteria(&pos, table.get(), range(book, c.criteria).get());
        std::string rows = alternatives ? "" : "no such field";
        // Columns and rows count from 0: 2, 1, 5, 5 is C2:F6, the table without its headings.
        if (alternatives)
            for (const int row : find_rows_that_match(book.sheet(), 2, 1, 5, 5, *alternatives, c.unique))
                rows += book.value(cell_coord_name(2, row)) + " ";
        EXPECT_EQ(rows, c.rows) << c.criteria;
    }
}
