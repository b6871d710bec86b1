/*
 * Copies cell ranges into regions that stand apart from their sheet, pastes them, and checks what
 * arrives: values, formulas with their references, styles, comments, array formulas and error
 * messages. Books are built from short texts in which a bar separates columns and a line break
 * separates rows. Most tests go through one helper that copies, pastes and recalculates in a
 * single step. Those that must change something between copying and pasting, or that use two
 * workbooks, call the clipboard functions themselves. Results are read in two ways, as the formula
 * that was entered and as the value it gives, because a paste can get one right and the other
 * wrong.
 */
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/sheet_edit.h"
#include "core/style/style_font.h"
#include "core/style/validation.h"
#include "core/workbook/workbook.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// Turns a size into a range whose end is inclusive, hence the minus one: area(5, 5, 3, 4) runs
// from column 5, row 5 to column 7, row 8, which is F6:H9.
static Range area(int col, int row, int cols, int rows)
{
    return {{col, row}, {col + cols - 1, row + rows - 1}};
}

// Copies from the sheet's first cells and pastes.
static bool paste(TestBook &book, const Range &from, const Range &to, PasteFlags flags)
{
    const OwnedRegion copy(clipboard_copy_range(book.sheet(), &from));
    const PasteTarget pt = {book.sheet(), to, flags};
    // The result is true when the paste was refused. The recalculation follows in either case, so
    // callers can read computed values at once.
    const bool failed = refused(clipboard_paste_region(copy.get(), &pt, QDL_CMD_CONTEXT(book.wbc)));
    workbook_recalc(book.wb);
    return failed;
}

TEST(CellRegions, FillTheTargetInWholeTiles)
{
    // A target must be a whole multiple of the source in both directions. Two columns fill four
    // twice, but two rows don't fill three, so the message names the rows. Transposing swaps the
    // source's sides before the comparison: 2 by 3 fits a target of 3 by 2. At the right edge, ten
    // columns from 246 end at 255, the last one, while ten from 250 would need column 259.
    struct {
        Range from, to;
        PasteFlags flags;
        const char *error; // null: it fits
    } const cases[] = {
        {area(0, 0, 1, 1), area(5, 5, 3, 4), PASTE_CONTENT, nullptr},
        {area(0, 0, 2, 2), area(5, 5, 4, 3), PASTE_CONTENT, "selected rows, 3"},
        {area(0, 0, 2, 2), area(5, 5, 1, 3), PASTE_CONTENT, "selected columns, 1"},
        {area(0, 0, 2, 3), area(5, 5, 3, 2), PASTE_CONTENT | PASTE_TRANSPOSE, nullptr},
        {area(0, 0, 10, 1), area(246, 0, 10, 1), PASTE_CONTENT, nullptr},
        {area(0, 0, 10, 1), area(250, 0, 10, 1), PASTE_CONTENT, "beyond the sheet"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.error ? c.error : "fits");
        // Each case gets a new book, so the error count below comes from this one paste.
        TestBook book("1 | 2\n3 | 4\n5 | 6");
        EXPECT_EQ(paste(book, c.from, c.to, c.flags), c.error != nullptr);
        EXPECT_EQ(book.wbc->errors.size(), c.error ? 1u : 0u);
        EXPECT_TRUE(!c.error || book.wbc->errors.front().find(c.error) != std::string::npos);
    }
    TestBook book("1 | 2\n3 | 4\n5 | 6");
    paste(book, area(0, 0, 2, 3), area(5, 5, 3, 2), PASTE_CONTENT | PASTE_TRANSPOSE);
    // The 6 stands in column 1, row 2 of the source. Turned, that is column 2, row 1 of the
    // target, which starts at column 5, row 5, so it arrives at column 7, row 6: H7.
    EXPECT_EQ(book.value("H7"), "6");
}

TEST(CellRegions, RefuseLinksToAWorkbookThatIsClosed)
{
    TestBook book("1");
    const Range a1 = area(0, 0, 1, 1);
    // Declared outside the block so that the region outlives the workbook it was copied from. At
    // the closing brace that workbook is gone, and a link would have nothing to point to.
    OwnedRegion copy;
    {
        const TestBook other("2");
        copy.reset(clipboard_copy_range(other.sheet(), &a1));
    }
    const PasteTarget pt = {book.sheet(), a1, PASTE_LINK};
    EXPECT_TRUE(refused(clipboard_paste_region(copy.get(), &pt, QDL_CMD_CONTEXT(book.wbc))));
    // A refused paste leaves the target as it was. The other book's 2 must not turn up here as a
    // plain value either.
    EXPECT_EQ(book.value("A1"), "1");
}

// A name goes along only where its cells do.
TEST(CellRegions, ReadTheCopiesOfNamedCells)
{
    // The formulas use the names before these are defined below, so the book needs the
    // recalculation that follows. In a single cell, a name for a column of cells stands for the
    // one in the formula's own row: C3 is 3*20 = 60.
    TestBook shop("[Shop]\nqty | price\n2 | 10 | =qty*price | =qty/sum(qty)\n3 | 20 | =qty*price\n5 | 30 | =qty*price\n"
                  "[Summary]");
    ParsePos scope;
    parse_pos_init(&scope, shop.wb, nullptr, 0, 0);
    for (const auto &[name, cells] : {std::pair("qty", "Shop!$A$2:$A$4"), {"price", "Shop!$B$2:$B$4"}})
        expr_name_add(&scope, name, qdl_expr_parse_str_simple(cells, &scope), nullptr, true);
    workbook_recalc(shop.wb);
    const TestBook other;
    // The copied formulas must refer to the pasted cells and no longer to the names. One row
    // lower, C3 is the copy of C2, so it reads 2*10 = 20, and D3 is 2/(2+3+5) = 0.2. With some
    // rows, D6 is the copy of C3, 3*20 = 60. Turned, the same C3 arrives at B3, and the column
    // anchors have become row anchors.
    const struct {
        const char *what;
        Range from;
        CellPos to;
        PasteFlags flags;
        const char *place, *formula, *value;
    } cases[] = {
        {"a row lower", area(0, 0, 4, 4), {0, 1}, PASTE_ALL, "C3", "=$A3*$B3", "20"},
        {"all of a column", area(0, 0, 4, 4), {0, 1}, PASTE_ALL, "D3", "=$A3/sum($A$3:$A$5)", "0.2"},
        {"some rows", area(0, 2, 3, 2), {1, 5}, PASTE_ALL, "D6", "=$B6*$C6", "60"},
        {"turned", area(0, 1, 4, 3), {0, 0}, PASTE_ALL | PASTE_TRANSPOSE, "B3", "=B$1*B$2", "60"},
    };
    // The same must hold in another workbook, which doesn't have the names, and on another sheet
    // of the same workbook, which does. The cases are pasted over each other on each sheet, so
    // every one is checked before the next.
    for (Sheet *sheet : {other.sheet(), shop.sheet("Summary")})
        for (const auto &c : cases) {
            SCOPED_TRACE(c.what);
            const OwnedRegion copy(clipboard_copy_range(shop.sheet(), &c.from));
            // Both ends are inclusive, so each difference is a size less one. For the turned case
            // A2:D4 gives 3 and 2, which change places and make the target A1:C4.
            const Range to = {c.to,
                              {c.to.col + (c.flags & PASTE_TRANSPOSE ? c.from.end.row - c.from.start.row
                                                                     : c.from.end.col - c.from.start.col),
                               c.to.row + (c.flags & PASTE_TRANSPOSE ? c.from.end.col - c.from.start.col
                                                                     : c.from.end.row - c.from.start.row)}};
            const PasteTarget pt = {sheet, to, c.flags};
            ASSERT_FALSE(refused(clipboard_paste_region(copy.get(), &pt, nullptr)));
            workbook_recalc(sheet->workbook);
            const TestBook &book = sheet == other.sheet() ? other : shop;
            // Shop is the first sheet of its book, so places on Summary need the sheet's name in
            // front.
            const std::string place = (sheet == other.sheet() ? "" : "Summary!") + std::string(c.place);
            EXPECT_EQ(book.entered(place.c_str()), c.formula);
            EXPECT_EQ(book.value(place.c_str()), c.value);
        }
}

// What stood to the left of a cell then stands above it.
TEST(CellRegions, TurnWhatTheirCellsReferTo)
{
    TestBook book("2 | 3 | =A1*B1 | =SUM(A1:C1) | =$A$1 | =$A1+A$1");
    const CellPos b1 = {1, 0};
    cell_set_comment(book.sheet(), &b1, nullptr, "three");
    // A1:F1 lands on A3:A8. A5 multiplies A3 by A4, 2*3 = 6. An anchor on one axis moves to the
    // other, so $A1 becomes A$3 and A$1 becomes $A3, but a reference anchored on both axes stays
    // $A$1.
    paste(book, area(0, 0, 6, 1), area(0, 2, 1, 6), PASTE_ALL | PASTE_TRANSPOSE);
    EXPECT_EQ(book.value("A5"), "6");
    EXPECT_EQ(book.entered("A6"), "=sum(A3:A5)");
    EXPECT_EQ(book.entered("A7"), "=$A$1");
    EXPECT_EQ(book.entered("A8"), "=A$3+$A3");
    const CellPos a4 = {0, 3};
    // The comment follows its cell: B1 is the second cell of the row and becomes the second of the
    // column, A4.
    EXPECT_NE(cell_has_comment_pos(book.sheet(), &a4), nullptr);
    // D1 sums the three cells to its left, which turn into the three above. B3 has just two rows
    // above it, so the range falls off the sheet.
    paste(book, area(3, 0, 1, 1), area(1, 2, 1, 1), PASTE_ALL | PASTE_TRANSPOSE); // there is too little above it
    EXPECT_EQ(book.entered("B3"), "=sum(#REF!)");
    // F1 refers to A1, five columns away. Five rows above B3 there is nothing, and the partly
    // anchored references are lost as well.
    paste(book, area(5, 0, 1, 1), area(1, 2, 1, 1), PASTE_ALL | PASTE_TRANSPOSE);
    EXPECT_EQ(book.entered("B3"), "=#REF!+#REF!");
    book.type("C5", "1");
    paste(book, area(0, 0, 3, 1), area(2, 2, 1, 3), PASTE_ALL | PASTE_TRANSPOSE | PASTE_OPER_ADD);
    // When a formula is added to a constant, the result is a formula with the old content as its
    // first operand.
    EXPECT_EQ(book.entered("C5"), "=1+C3*C4");
}

TEST(CellRegions, TurnLinesAndRulesWithTheirCells)
{
    TestBook book("1 | 2");
    Sheet *sheet = book.sheet();
    QdlStyle *look = mstyle_new();
    mstyle_set_border(look, MSTYLE_BORDER_BOTTOM,
                      style_border_fetch(STYLE_BORDER_THICK, style_color_black(), STYLE_BORDER_HORIZONTAL));
    // The position matters: "B1" parsed at A1 is kept as "one to the right", which is what turning
    // has to change.
    const ParsePos pp = {{0, 0}, sheet, book.wb};
    mstyle_set_validation(look, validation_new(VALIDATION_STYLE_STOP, VALIDATION_TYPE_AS_NUMBER, VALIDATION_OP_LT, "",
                                               "", qdl_expr_parse_str_simple("B1", &pp), nullptr, true, true));
    const Range a1 = area(0, 0, 1, 1);
    sheet_style_apply_range(sheet, &a1, look);
    paste(book, area(0, 0, 2, 1), area(3, 3, 1, 2), PASTE_ALL | PASTE_TRANSPOSE);

    // The line at the bottom must move to the right side rather than be copied there, so both
    // sides are checked.
    const QdlStyle *turned = sheet_style_get(sheet, 3, 3);
    EXPECT_EQ(mstyle_get_border(turned, MSTYLE_BORDER_RIGHT)->line_type, STYLE_BORDER_THICK);
    EXPECT_EQ(mstyle_get_border(turned, MSTYLE_BORDER_BOTTOM)->line_type, STYLE_BORDER_NONE);
    // The rule is written out as seen from D4. One to the right has become one below, hence D5.
    const ParsePos d4 = {{3, 3}, sheet, book.wb};
    EXPECT_EQ(qdl_expr_as_string(mstyle_get_validation(turned)->expr[0].get(), &d4, qdl_expr_conventions_default),
              "D5");
}

TEST(CellRegions, PasteResultsThatLookAsTheyDid)
{
    // Column C gets no format of its own. Its formulas take the look of a currency or a time from
    // their operands, and a pasted constant has to keep that look without the formula.
    TestBook book("$2.50 | 3\n20:00 | 7:30");
    book.type("C1", "=A1*B1");
    book.type("C2", "=A2+B2");
    paste(book, area(2, 0, 1, 2), area(3, 0, 1, 2), PASTE_AS_VALUE);
    paste(book, area(2, 0, 1, 1), area(4, 0, 1, 2), PASTE_AS_VALUE); // one over several
    const std::pair<const char *, const char *> places[] = {{"D1", "C1"}, {"D2", "C2"}, {"E1", "C1"}, {"E2", "C1"}};
    for (const auto &[to, from] : places)
        EXPECT_EQ(cell_get_rendered_text(book.cell(to)), cell_get_rendered_text(book.cell(from))) << to;
    EXPECT_EQ(cell_get_rendered_text(book.cell("D1")), "$7.50");

    const Range results = area(2, 0, 1, 2);
    // Copying and pasting are separate here because the originals change in between. The paste
    // must show results and formats as they were when copied, so it is compared with column D,
    // pasted earlier, and not with the altered column C.
    const OwnedRegion copy(clipboard_copy_range(book.sheet(), &results));
    book.type("C1", "");
    book.type("A2", "5"); // no longer a time
    const PasteTarget target = {book.sheet(), area(5, 0, 1, 2), PASTE_AS_VALUE};
    (void)clipboard_paste_region(copy.get(), &target, QDL_CMD_CONTEXT(book.wbc));
    for (const auto &[to, from] : {std::pair("F1", "D1"), std::pair("F2", "D2")})
        EXPECT_EQ(cell_get_rendered_text(book.cell(to)), cell_get_rendered_text(book.cell(from))) << to;
}

TEST(CellRegions, KeepDatesInWorkbooksThatCountThemFromAnotherYear)
{
    // March 4, 2005 is day 38415 when counting from 1900 but 36953 when counting from 1904, 1462
    // less. The date's number therefore has to change to show the same day, while the plain 38415
    // beside it and the time, half a day, must stay as they are.
    TestBook book("3/4/2005 | 38415 | 12:00"), other;
    workbook_set_1904(other.wb, true);
    const Range cells = area(0, 0, 3, 1);
    const OwnedRegion copy(clipboard_copy_range(book.sheet(), &cells));
    const PasteTarget pt = {other.sheet(), cells, PASTE_ALL};
    const auto shown = [](const TestBook &wb) {
        return cell_get_rendered_text(wb.cell("A1")) + " " + wb.value("B1") + " " +
               cell_get_rendered_text(wb.cell("C1"));
    };
    const std::string before = shown(book);
    EXPECT_FALSE(refused(clipboard_paste_region(copy.get(), &pt, QDL_CMD_CONTEXT(other.wbc))));
    EXPECT_EQ(shown(other), before);

    // Moving the cells between the workbooks takes another route than the clipboard but has to
    // make the same correction.
    const QdlExprRelocateInfo cut = {.origin = cells, .origin_sheet = book.sheet(), .target_sheet = other.sheet()};
    OwnedRelocationUndo undo;
    sheet_move_range(&cut, nullptr, &undo, QDL_CMD_CONTEXT(other.wbc));
    EXPECT_EQ(shown(other), before);
}

TEST(CellRegions, PasteWhatTheFlagsSay)
{
    // From A1:A4 over C1:C4, which has a text in its second and a formula in its third cell.
    const char *contents = "4 |  | 10\n=A1+1 |  | x\n5 |  | =A1\n |  | 9";
    // Pasted as content, =A1+1 moves two columns and becomes =C1+1, and the blank A4 wipes out the
    // 9 unless blanks are skipped. Subtracting gives 10-4 = 6, leaves the text x alone, and takes
    // a blank as nothing, so the 9 stays. In the third cell 4-5 = -1 is stored as a number when
    // pasting values, but as =A1-5 when pasting content. A link to a blank cell shows 0.
    struct {
        PasteFlags flags;
        std::vector<std::string> entered, values;
    } const cases[] = {
        {PASTE_CONTENT, {"4", "=C1+1", "5", ""}, {"4", "5", "5", ""}},
        {PASTE_AS_VALUE, {"4", "5", "5", ""}, {"4", "5", "5", ""}},
        {PASTE_CONTENT | PASTE_SKIP_BLANKS, {"4", "=C1+1", "5", "9"}, {"4", "5", "5", "9"}},
        {PASTE_AS_VALUE | PASTE_OPER_SUBTRACT, {"6", "x", "-1", "9"}, {"6", "x", "-1", "9"}},
        {PASTE_CONTENT | PASTE_OPER_SUBTRACT, {"6", "x", "=A1-5", "9"}, {"6", "x", "-1", "9"}},
        {PASTE_LINK, {"=$A$1", "=$A$2", "=$A$3", "=$A$4"}, {"4", "5", "5", "0"}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(int(c.flags));
        TestBook book(contents);
        EXPECT_FALSE(paste(book, area(0, 0, 1, 4), area(2, 0, 1, 4), c.flags));
        // Takes the reading method as a pointer to member, so the same four cells can be read as
        // entered and as computed.
        const auto column = [&](std::string (TestBook::*read)(const char *) const) {
            return std::vector{(book.*read)("C1"), (book.*read)("C2"), (book.*read)("C3"), (book.*read)("C4")};
        };
        EXPECT_EQ(column(&TestBook::entered), c.entered);
        EXPECT_EQ(column(&TestBook::value), c.values);
    }
}

TEST(CellRegions, LinksToAWholeColumnEndWhereItDoes)
{
    TestBook book("4\n\n5");
    EXPECT_FALSE(paste(book, area(0, 0, 1, SHEET_MAX_ROWS), area(2, 0, 1, SHEET_MAX_ROWS), PASTE_LINK));
    // Row 2 is blank but lies above the last used row, so it gets a link. Row 4 lies below it and
    // gets none, which keeps the column from filling up with links to the sheet's end.
    EXPECT_EQ(book.entered("C2") + book.entered("C3") + book.entered("C4"), "=$A$2=$A$3");
}

TEST(CellRegions, AddingBlanksToBlanksGivesBlanks)
{
    TestBook book("1 | 2\n");
    book.type("A2", "5");
    // Typing and clearing leaves an empty cell in A2, which is another case than no cell at all.
    // B1 becomes 2+1 = 3, and B2 must stay blank instead of showing 0.
    book.type("A2", ""); // the cell remains
    paste(book, area(0, 0, 1, 2), area(1, 0, 1, 2), PASTE_AS_VALUE | PASTE_OPER_ADD);
    EXPECT_EQ(book.value("B1") + book.value("B2"), "3");
}

TEST(CellRegions, PartOfAnArrayFormulaIsPastedByValue)
{
    TestBook book("1 | 2");
    ParsePos pp;
    parse_pos_init(&pp, nullptr, book.sheet(), 0, 1);
    // The array fills A2:B2 with 10 and 20. B2 alone can't be pasted as content, since a part has
    // no meaning without the rest, but its value can.
    cell_set_array_formula(book.sheet(), 0, 1, 1, 1, qdl_expr_parse_str_simple("A1:B1*10", &pp));
    workbook_recalc(book.wb);
    EXPECT_TRUE(paste(book, area(1, 1, 1, 1), area(4, 4, 1, 1), PASTE_CONTENT));
    EXPECT_EQ(book.wbc->errors.size(), 1u);
    EXPECT_FALSE(paste(book, area(1, 1, 1, 1), area(4, 4, 1, 1), PASTE_AS_VALUE));
    EXPECT_EQ(book.value("E5"), book.value("B2"));
    EXPECT_FALSE(paste(book, area(0, 1, 2, 1), area(4, 6, 2, 1), PASTE_CONTENT));
    // Copied whole, the array arrives as an array: F7 is its second cell.
    EXPECT_TRUE(cell_is_partial_array(book.cell("F7")));
}

// What another program sends may say anything.
TEST(CellRegions, IgnoreWhatLiesOutsideTheirOwnSize)
{
    TestBook book("kept | kept");
    CellRegion *region = cellregion_new(nullptr);
    const OwnedRegion owned(region);
    // The region claims one column and one row. The first two cells, most of the style's range and
    // half of the merged range lie outside that, and just the cell at 0, 0 may be used.
    region->cols = region->rows = 1;
    region->content.push_back({-1, 0, nullptr, "bad"});
    region->content.push_back({1, 0, nullptr, "bad"});
    region->content.push_back({0, 0, nullptr, "=1+1"});
    QdlStyle *bold = mstyle_new_default();
    mstyle_set_font_bold(bold, true);
    region->styles.push_back({{{-1, 0}, {300, 0}}, OwnedStyle(bold)});
    region->merged.push_back({{0, 0}, {1, 0}});
    const PasteTarget pt = {book.sheet(), area(0, 0, 1, 1), PASTE_ALL};
    EXPECT_FALSE(refused(clipboard_paste_region(region, &pt, QDL_CMD_CONTEXT(book.wbc))));
    workbook_recalc(book.wb);
    // B1 keeps its text, so neither a stray cell nor the merge has reached it. The 2 shows that
    // the text "=1+1" was parsed as a formula.
    EXPECT_EQ(book.value("A1") + book.value("B1"), "2kept");
    EXPECT_TRUE(mstyle_get_font_bold(sheet_style_get(book.sheet(), 0, 0)));
    EXPECT_FALSE(mstyle_get_font_bold(sheet_style_get(book.sheet(), 1, 0)));
}

TEST(CellRegions, AsText)
{
    TestBook book("0.5 |  | =A1*2\n | x");
    QdlStyle *percent = mstyle_new();
    mstyle_set_format_text(percent, "0.0%");
    const Range a1 = area(0, 0, 1, 1), all = area(0, 0, 3, 2);
    sheet_apply_style(book.sheet(), &a1, percent);
    const OwnedRegion region(clipboard_copy_range(book.sheet(), &all));
    // Columns are separated by tabs and rows by line breaks, with none after the last row. Empty
    // places keep their tabs, so the columns still line up.
    EXPECT_EQ(cellregion_to_string(region.get()), "50.0%\t\t100.0%\n\tx\t");
    // The region itself isn't changed here: the setting is read from the source sheet when the
    // text is made.
    book.sheet()->display_formulas = true;
    EXPECT_EQ(cellregion_to_string(region.get()), "50.0%\t\t=A1*2\n\tx\t");
    const Range whole = {{1, 0}, {SHEET_MAX_COLS - 1, SHEET_MAX_ROWS - 1}}; // with nothing in most of it
    const OwnedRegion columns(clipboard_copy_range(book.sheet(), &whole));
    // The text stops at the last used row and column, C2, instead of running on with tabs and line
    // breaks for the whole sheet.
    EXPECT_EQ(cellregion_to_string(columns.get()), "\t=A1*2\nx\t");
}
