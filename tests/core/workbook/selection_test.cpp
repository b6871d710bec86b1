/*
 * Checks what a sheet view does with its selection: splitting overlapping ranges into separate
 * pieces, writing them as text and reading them back, walking the cursor through them, and summing
 * them up. Most tests build the selection with one helper, which replaces what was selected and
 * adds the given ranges in order. The cursor then stands in the last range, and the walks start
 * from there.
 */
#include "core/formula/range_text.h"
#include "core/formula/reference_text.h"
#include "core/sheet/colrow.h"
#include "core/sheet/merge.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/selection.h"
#include "support/area.h"
#include "support/comma_locale.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// The newest range comes last.
static void select(const TestBook &book, const std::vector<const char *> &ranges)
{
    SheetView *sv = wb_view_cur_sheet_view(book.wbv);
    sv_selection_reset(sv);
    for (const char *text : ranges) {
        const Range r = area(text);
        // The start corner is passed twice, and the walks below rely on the cursor standing on it:
        // the first step through A1:C3 leads to A2.
        sv_selection_add_range(sv, r.start.col, r.start.row, r.start.col, r.start.row, r.end.col, r.end.row);
    }
}

TEST(Selection, WithoutIntersectionsNoCellLiesInTwoRanges)
{
    for (const auto &ranges : std::vector<std::vector<const char *>>{{"A1:C3", "B2:D4"},
                                                                     {"B2:D4", "A1:C3"},
                                                                     {"C1:D9", "A3:H4"},
                                                                     {"A3:H4", "C1:D9"},
                                                                     {"B2:C3", "A1:D4"},
                                                                     {"A1:D4", "B2:C3"},
                                                                     {"A1:B2", "A1:B2"},
                                                                     {"A1:D4", "A2:D3"},
                                                                     {"A1:C5", "C1:E9", "B4:D6", "A2"}}) {
        TestBook book;
        select(book, ranges);
        SheetView *sv = wb_view_cur_sheet_view(book.wbv);
        const std::vector<Range> pieces = selection_get_ranges(sv, false);
        SCOPED_TRACE(selection_to_string(sv, false));
        // Nine columns and ten rows reach beyond the ranges above, which end at H4 and E9, so
        // cells outside the selection are looked at too.
        for (int col = 0; col < 9; ++col)
            for (int row = 0; row < 10; ++row) {
                int held = 0;
                for (const Range &piece : pieces)
                    held += range_contains(&piece, col, row);
                // A selected cell must lie in exactly one piece. Overlaps would give 2 and a lost
                // cell 0.
                EXPECT_EQ(held, sv_is_pos_selected(sv, col, row) ? 1 : 0) << cell_coord_name(col, row);
            }
    }
}

TEST(Selection, IsReadBackInEachCountry)
{
    TestBook book("1");
    SheetView *sv = book.sheet()->sheet_views.front();
    // A1 is selected from the start, so adding C3 makes the two ranges that are expected below.
    sv_selection_add_pos(sv, 2, 2);
    for (const bool comma : {false, true}) {
        // Text is written and read within one round, under the same locale. The optional ends with
        // the round and takes the locale object with it.
        std::optional<CommaLocale> locale;
        if (comma)
            locale.emplace();
        EXPECT_EQ(global_range_list_parse(book.sheet(), selection_to_string(sv, true).c_str()).size(), 2u);
    }
}

TEST(Selection, EnterAndTabWalkThroughTheRanges)
{
    // A merged area is one stop, named by its top left cell. With B2:C3 merged and row 2 hidden,
    // the walk still stops at B2, since row 3 of it can be seen, but passes over A2 and D2. From a
    // single cell such as B2 the walk leaves the selection: C2, D2.
    const struct {
        std::vector<const char *> ranges;
        const char *merged;
        bool horizontal;
        const char *steps;
        int hidden_row = -1;
    } cases[] = {
        {{"A1:B3"}, nullptr, false, "A3 B2 B3 A2", 0},
        {{"A1:C3"}, "B1:B2", false, "A2 A3 B1 B3 C1 C2 C3 A1"},
        {{"A1:D4"}, "B2:C3", false, "A4 B1 B2 B4 C1 C4 D1 D3", 1},
        {{"A1:C3"}, "B1:B2", true, "B1 C1 A2 C2 A3 B3 C3 A1"},
        {{"A1:B1", "D1:D2"}, nullptr, false, "D2 A1 B1 D1"},
        {{"B2"}, nullptr, true, "C2 D2"},
    };
    for (const auto &c : cases) {
        TestBook book;
        if (c.merged) {
            const Range merged = area(c.merged);
            sheet_merge_add(book.sheet(), &merged, false, nullptr);
        }
        select(book, c.ranges);
        SheetView *sv = wb_view_cur_sheet_view(book.wbv);
        // Hiding row 1 leaves the cursor on A1, which can't be seen. The first step brings it to
        // A2 and isn't written down, so the list begins with A3.
        if (c.hidden_row >= 0) {
            colrow_set_visibility(book.sheet(), false, false, c.hidden_row, c.hidden_row);
            sv_selection_walk_step(sv, true, c.horizontal); // away from it
        }
        std::string steps;
        // The length of the expected text ends the loop, so a walk that goes astray ends as well.
        // "A3 B2 B3 A2" has 11 characters and takes four steps.
        while (steps.size() < strlen(c.steps)) {
            sv_selection_walk_step(sv, true, c.horizontal);
            steps += (steps.empty() ? "" : " ") + std::string(cellpos_as_string(&sv->edit_pos));
        }
        EXPECT_EQ(steps, c.steps);
    }
}

TEST(Selection, KeepsTheCursorWhenCellsAreUnmerged)
{
    TestBook book;
    const Range merged = area("A1:C2");
    sheet_merge_add(book.sheet(), &merged, false, nullptr);
    select(book, {"B2"});
    SheetView *sv = wb_view_cur_sheet_view(book.wbv);
    // Selecting one cell of a merged area selects the whole area.
    EXPECT_EQ(sv->selections.front(), merged);
    sheet_merge_remove(book.sheet(), &merged);
    sheet_update(book.sheet());
    EXPECT_TRUE(sv_is_pos_selected(sv, sv->edit_pos.col, sv->edit_pos.row)) << cellpos_as_string(&sv->edit_pos);
}

TEST(Selection, IsSummedUpAsItsCellsAreShown)
{
    // The sum takes its format from the cells. Hours go on past 24, and $20 with $12.50 keeps the
    // cents. Two dates add up to a plain number, 46380 + 46389 = 92769.
    const char *const cases[][3] = {{"17:15", "8:30", "Sum=25:45"},  {"$2.50", "$1.25", "Sum=$3.75"},
                                    {"$20", "$12.50", "Sum=$32.50"}, {"1,200", "35.75", "Sum=1,235.75"},
                                    {"1.5", "2", "Sum=3.5"},         {"12/24/2026", "1/2/2027", "Sum=92769"}}; // no day
    for (const auto &[first, second, text] : cases) {
        TestBook book;
        book.type("A1", first);
        book.type("A2", second);
        select(book, {"A1:A2"});
        wb_view_auto_expr_recalc(book.wbv);
        EXPECT_EQ(book.wbv->auto_expr_value_as_string, text);
    }
}
