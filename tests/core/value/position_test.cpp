/*
 * Checks how references become positions on a sheet of 256 columns and 65536 rows, and which sheet
 * or workbook applies when one is left out.
 */
#include "core/formula/eval_pos.h"
#include "core/value/range.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// A reference that leaves the sheet comes back in on the other side.
TEST(Positions, WrapAroundAtTheEdges)
{
    const EvalPos here = {{1, 65534}, nullptr, nullptr};
    // Relative offsets are added to the cell and wrapped: column 1 - 3 = -2 becomes 254, row 65534
    // + 5 = 65539 becomes 3.
    struct {
        CellRef ref;
        int col, row;
    } const cases[] = {
        {{nullptr, -3, 5, true, true}, 254, 3},
        {{nullptr, 7, 9, false, false}, 7, 9},
        {{nullptr, 255, -65535, true, true}, 0, 65535},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(cellref_get_abs_col(&c.ref, &here), c.col);
        EXPECT_EQ(cellref_get_abs_row(&c.ref, &here), c.row);
    }
}

TEST(Positions, TakeTheSheetThatIsNotWritten)
{
    TestBook book("[One]\n[Two]"), other;
    ParsePos pos = {};
    EXPECT_EQ(parse_pos_init(&pos, nullptr, nullptr, 1, 1), nullptr);
    // The sheet's own workbook wins over the one passed in.
    EXPECT_EQ(parse_pos_init(&pos, other.wb, book.sheet("Two"), 1, 1)->wb, book.wb);

    const EvalPos here = {{0, 0}, book.sheet("One"), nullptr};
    for (Sheet *written : {static_cast<Sheet *>(nullptr), book.sheet("Two")}) {
        // The second corner names no sheet and must follow the first, even to Two, rather than
        // fall back on the evaluating cell's sheet.
        const RangeRef ref = {{written, 1, 4, false, false}, {nullptr, 0, 0, false, false}}; // B5:A1
        Sheet *first, *last;
        Range range;
        rangeref_normalize(&ref, &here, &first, &last, &range);
        EXPECT_STREQ(range_name(&range), "A1:B5");
        EXPECT_EQ(first, written ? written : here.sheet);
        EXPECT_EQ(last, first);
    }
}
