/*
 * Checks how a sheet keeps its cells: walking over a range, creating and removing cells, measuring
 * the used area, and telling the states of a single cell apart. The tests on walking share a
 * helper that writes the visited places into one string, so order and omissions show up in a
 * single comparison. A cell can exist without holding anything, and much here depends on keeping
 * that apart from a place where no cell exists. Array formulas and copies are checked for what
 * ties a cell to its neighbours and to its sheet.
 */
#include "base/text.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// The places that a walk visits, in order; those without a cell in parentheses.
static std::string walk(Sheet *sheet, CellWalkFlags flags, const Range &r)
{
    std::string places;
    sheet_foreach_cell_in_range(sheet, flags, r.start.col, r.start.row, r.end.col, r.end.row,
                                [&](Sheet *, int col, int row, Cell *cell) -> Value * {
                                    const std::string name = cell_coord_name(col, row);
                                    places += (places.empty() ? "" : " ") + (cell ? name : "(" + name + ")");
                                    // Returning null lets the walk go on to the next place.
                                    return nullptr;
                                });
    return places;
}

TEST(CellWalk, GoesRowByRowAndSeesWhatTheFlagsAskFor)
{
    TestBook book("1 | | 3\n\n4 | 5 | 6\n7");
    Sheet *sheet = book.sheet();
    sheet_cell_fetch(sheet, 1, 0); // empty
    // Column B is hidden and row 4 is filtered out, so the two skipping flags have different
    // effects: skipping hidden places drops both, skipping filtered ones drops row 4 alone.
    colrow_set_visibility(sheet, true, false, 1, 1);
    rows_set_filtered(sheet, 3, 3, true, true);
    const Range all = {{0, 0}, {2, 3}};
    // The second case gives the corners in reverse and must visit the same places in the same
    // order. In the last one row 5 has no cells, and its places are reported in parentheses, B5
    // among them.
    const struct {
        CellWalkFlags flags;
        Range range;
        const char *places;
    } cases[] = {
        {CELL_WALK_ALL, {{0, 0}, {2, 1}}, "A1 B1 C1 (A2) (B2) (C2)"},
        {CELL_WALK_ALL, {{2, 1}, {0, 0}}, "A1 B1 C1 (A2) (B2) (C2)"},
        {CELL_WALK_EXISTING, all, "A1 B1 C1 A3 B3 C3 A4"},
        {CELL_WALK_EXISTING | CELL_WALK_SKIP_EMPTY, all, "A1 C1 A3 B3 C3 A4"},
        {CELL_WALK_EXISTING | CELL_WALK_SKIP_HIDDEN, all, "A1 C1 A3 C3"},
        {CELL_WALK_EXISTING | CELL_WALK_SKIP_FILTERED, all, "A1 B1 C1 A3 B3 C3"},
        {CELL_WALK_SKIP_HIDDEN, {{0, 2}, {2, 4}}, "A3 C3 (A5) (B5) (C5)"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(walk(sheet, c.flags, c.range), c.places) << c.flags;
}

TEST(CellWalk, VisitsAFormulaThatIsNotYetComputed)
{
    TestBook book("1");
    Sheet *sheet = book.sheet();
    const ParsePos pos = {{0, 1}, sheet, book.wb};
    Cell *cell = sheet_cell_fetch(sheet, 0, 1);
    cell_set_expr(cell, OwnedExpr(qdl_expr_parse_str_simple("A1", &pos)).get());
    // The formula is queued but not calculated, so the cell has no result yet. A walk that judged
    // emptiness by the value alone would pass over A2.
    cell_queue_recalc(cell);
    EXPECT_EQ(walk(sheet, CELL_WALK_EXISTING | CELL_WALK_SKIP_EMPTY, {{0, 0}, {255, 65535}}), "A1 A2");
}

TEST(CellWalk, MayRemoveTheCellItIsGiven)
{
    TestBook book("1 | 2 | 3\n4 | =A1");
    Sheet *sheet = book.sheet();
    // A sixth cell far below the other five makes the walk cross a long stretch without cells
    // after its earlier finds have been removed.
    sheet_cell_set_value(sheet_cell_fetch(sheet, 2, 200), value_new_int(1));
    int count = 0;
    sheet_foreach_cell_in_range(sheet, CELL_WALK_EXISTING, 0, 0, 255, 65535,
                                [&](Sheet *, int, int, Cell *cell) -> Value * {
                                    ++count;
                                    // The cell is gone when the callback returns, so the walk must
                                    // not look at it again to find the next one. A1 goes before
                                    // B2, whose formula refers to it.
                                    sheet_cell_remove(sheet, cell, false);
                                    return nullptr;
                                });
    EXPECT_EQ(count, 6);
    EXPECT_EQ(sheet->cells.count, 0u);
}

TEST(CellStore, RefusesPlacesOutsideTheSheet)
{
    TestBook book;
    for (const CellPos pos : {CellPos{256, 0}, CellPos{0, 65536}, CellPos{-1, 0}, CellPos{0, -1}}) {
        // The message has to be announced before the call that causes it. The check after the call
        // fails if it didn't come.
        g_test_expect_message(nullptr, G_LOG_LEVEL_CRITICAL, "*assertion*failed*");
        EXPECT_EQ(sheet_cell_new(book.sheet(), pos.col, pos.row), nullptr);
        g_test_assert_expected_messages();
    }
    // Indices count from zero, so 255 and 65535 are the last column and row, and both are still
    // allowed.
    EXPECT_TRUE(sheet_cell_new(book.sheet(), 255, 65535));
}

TEST(CellStore, MeasuresTheUsedArea)
{
    // A value in the last column is expected to give the whole row, A5:IV5, and one in the last
    // row the whole column. Elsewhere the range is just the cell: column 2, row 4 is C5.
    const struct {
        CellPos value;
        const char *extent;
    } cases[] = {{{2, 4}, "C5"}, {{255, 4}, "A5:IV5"}, {{253, 65535}, "IT1:IT65536"}};
    for (const auto &c : cases) {
        TestBook book;
        sheet_cell_fetch(book.sheet(), 9, 9); // empty: it doesn't count
        sheet_cell_set_value(sheet_cell_fetch(book.sheet(), c.value.col, c.value.row), value_new_int(1));
        const Range extent = sheet_get_extent(book.sheet(), false);
        EXPECT_STREQ(range_name(&extent), c.extent);
    }
    TestBook book;
    // Even a sheet without cells has an extent, the single cell A1, and not an empty or inverted
    // range.
    Range extent = sheet_get_extent(book.sheet(), false);
    EXPECT_STREQ(range_name(&extent), "A1");

    // A text may reach over cells that don't exist, and so does a merged region.
    sheet_cell_set_text(sheet_cell_fetch(book.sheet(), 1, 1), "a text that needs more than one column", nullptr);
    const Range merged = {{0, 0}, {0, 4}};
    sheet_merge_add(book.sheet(), &merged, false, nullptr);
    sheet_cell_set_text(sheet_cell_fetch(book.sheet(), 0, 0), "corner", nullptr);
    extent = sheet_get_extent(book.sheet(), false);
    EXPECT_STREQ(range_name(&extent), "A1:B2");
    // With true, the extent takes in what reaches beyond the cells: the text in B2 runs past
    // column 1, and the merged A1:A5 ends at row index 4. With false, it ended at B2.
    extent = sheet_get_extent(book.sheet(), true);
    EXPECT_GT(extent.end.col, 1);
    EXPECT_EQ(extent.end.row, 4);
}

TEST(Cell, TellsEmptyBlankAndZero)
{
    TestBook book;
    Cell *cell = sheet_cell_fetch(book.sheet(), 0, 0);
    // An empty string is blank but not empty. Numbers count as zero below 1e-10 in size, and that
    // limit itself no longer does, with either sign. False counts as a number and as zero, while
    // an error is none of the four.
    const struct {
        Value *value;
        bool empty, blank, zero, number;
    } cases[] = {
        {value_new_empty(), true, true, false, false},
        {value_new_string(""), false, true, false, false},
        {value_new_float(1e-11), false, false, true, true},
        {value_new_float(1e-10), false, false, false, true},
        {value_new_float(-1e-10), false, false, false, true},
        {value_new_bool(false), false, false, true, true},
        {value_new_error_NA(nullptr), false, false, false, false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.value->type);
        cell_set_value(cell, c.value);
        EXPECT_EQ(cell_is_empty(cell), c.empty);
        EXPECT_EQ(cell_is_blank(cell), c.blank);
        EXPECT_EQ(cell_is_zero(cell), c.zero);
        EXPECT_EQ(cell_is_number(cell), c.number);
    }
}

TEST(Cell, BelongsToItsArrayFormula)
{
    TestBook book("1 | 2");
    Sheet *sheet = book.sheet();
    const ParsePos pos = {{1, 1}, sheet, book.wb};
    cell_set_array_formula(sheet, 1, 1, 2, 2, qdl_expr_parse_str_simple("$A$1+1", &pos));
    std::string parts;
    sheet_each_cell(sheet, {{1, 1}, {2, 2}}, [&](const Cell *cell) {
        const QdlExpr *part = cell_is_array(cell);
        // Each cell knows its offset from the corner and the size of the whole, so B2:C3 gives
        // offsets 0,0 to 1,1. The formula itself is held by the corner alone.
        parts += text_printf("%d,%d of %dx%d%s ", part->array.x, part->array.y, part->array.cols, part->array.rows,
                             part->array.corner_expr ? " with the formula" : "");
        EXPECT_TRUE(cell_is_partial_array(cell) && dependent_is_linked(&cell->base));
    });
    EXPECT_EQ(parts, "0,0 of 2x2 with the formula 1,0 of 2x2 0,1 of 2x2 1,1 of 2x2 ");

    // One message is announced for each of the two writes below. Both must be turned down, since
    // changing C3 by itself would break the array.
    g_test_expect_message(nullptr, G_LOG_LEVEL_CRITICAL, "*!cell_is_partial_array*");
    g_test_expect_message(nullptr, G_LOG_LEVEL_CRITICAL, "*!cell_is_partial_array*");
    sheet_cell_set_text(book.cell("C3"), "5", nullptr);
    cell_set_value(book.cell("C3"), value_new_empty());
    g_test_assert_expected_messages();
    EXPECT_TRUE(cell_is_array(book.cell("C3")));

    // An array of one cell has no other parts, so it doesn't count as partial.
    cell_set_array_formula(sheet, 4, 4, 4, 4, qdl_expr_parse_str_simple("$A$1", &pos));
    EXPECT_FALSE(cell_is_partial_array(book.cell("E5")));
}

TEST(Cell, CopiesStandAlone)
{
    TestBook book("1 | =A1+1");
    const Cell *cell = book.cell("B1");
    // The copy belongs to no sheet that would free it, so the test owns it and destroys it itself.
    const Owned<Cell, cell_destroy> copy(cell_copy(cell));
    EXPECT_TRUE(dependent_is_linked(&cell->base));
    EXPECT_FALSE(dependent_is_linked(&copy->base));
    EXPECT_EQ(copy->base.sheet, nullptr);
    // The pointers must differ and the contents agree: with a shared value, destroying the copy
    // would damage the original.
    EXPECT_NE(copy->value, cell->value);
    EXPECT_TRUE(value_equal(copy->value, cell->value));
}
