// What people do to a list of which a filter hides a row, and to whole columns and rows.

#include "core/command/cmd_cell.h"
#include "core/command/cmd_fill.h"
#include "core/command/cmd_group.h"
#include "core/command/cmd_hide.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_merge.h"
#include "core/command/cmd_sort.h"
#include "core/command/command.h"
#include "core/command/name_box.h"
#include "core/command/question.h"
#include "core/file/xml_format.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/copied_reads.h"
#include "core/sheet/filter.h"
#include "core/sheet/merge.h"
#include "core/sheet/sort.h"
#include "core/style/hyperlink.h"
#include "core/value/cell_name.h"
#include "support/command_input.h"

#include <gtest/gtest.h>

#include <sstream>

namespace
{
// Shared ground for the List tests: the filter covers A1:D4 and keeps "pear" in column A, so row 3
// (fig, 2, 20) is hidden while rows 2 and 4 are seen. The total in C5 lies outside the filtered
// range and reads C2:C4, hidden row included, which makes it 60.
struct List : testing::Test {
    List()
    {
        const Range list = area("A1:D4");
        qdl_filter_set_condition(qdl_filter_new(book.sheet(), &list), 0,
                                 qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_string("pear")), true);
    }
    // Joins the values with single blanks, so an empty cell shows as two blanks in a row or as one
    // at the end. Empty cells at the start leave no trace, because the blank is added only once
    // something has been collected: an empty C3 followed by 10 gives "10".
    std::string cells(const char *places) const // "C1 C2"
    {
        std::string values;
        std::istringstream in(places);
        for (std::string place; in >> place;)
            values += (values.empty() ? "" : " ") + book.value(place.c_str());
        return values;
    }
    std::string selection() const { return selection_to_string(wb_control_cur_sheet_view(book.wbc), false); }

    // As a member it is built before the constructor's body runs, so the filter finds the cells
    // already filled in. Of the two sheets, "Other" starts empty and serves as a place to paste
    // to.
    TestBook book{"[Sheet1]\nItem | Qty | Price | Stock\npear | 1 | 10 | 1000\nfig | 2 | 20 | 1000\npear | 3 | 30 | "
                  "1000\n | | =sum(C2:C4)\n[Other]\n\n\n"};
};

// Answers no when installed as command_ask, so a command that asks leaves the cells as they were,
// and one that needs no answer goes through. The pointer is global: each test sets it back to
// nullptr, or the tests after it would be refused too. With nullptr a command goes ahead.
bool refuse(WorkbookControl *, const char *)
{
    return false;
}
} // namespace

TEST_F(List, CopiesDownWhatIsSeenAbove)
{
    // The row above C4 is hidden, so the copy comes from C2 and C4 turns from 30 into 10, not 20.
    select(book, {"C4"});
    (void)cmd_copyrel(book.wbc, 0, -1, "");
    EXPECT_EQ(cells("C2 C3 C4"), "10 20 10");
    select(book, {"C2"});
    // The repeat works from the new selection: C2 now takes the heading above it.
    command_repeat(book.wbc);
    EXPECT_EQ(cells("C2 C3 C4"), "Price 20 10");
}

TEST_F(List, WholeColumnsArePastedWhateverIsHidden)
{
    // Pasting from the list closes the gap: rows 1, 2 and 4 arrive as rows 1, 2 and 3. Pasting
    // into the list steps over the hidden row: a, b and c land in C1, C2 and C4, C3 keeps its 20,
    // and the blank that follows c replaces the total in C5.
    const struct {
        const char *from, *to;
        bool from_list;
        const char *places, *expected;
    } cases[] = {
        {"C1:C65536", "Other!B1:B65536", true, "Other!B1 Other!B2 Other!B3", "Price 10 30"},
        {"C1:C65536", "Other!B3", true, "Other!B3 Other!B4 Other!B5", "Price 10 30"},
        {"A1:IV65536", "Other!A1:IV65536", true, "Other!A2 Other!D3", "pear 1000"},
        {"Other!A1:A65536", "C1:C65536", false, "C1 C2 C3 C4 C5", "a b 20 c "},
    };
    for (const auto &c : cases) {
        book.type("Other!A1", "a");
        book.type("Other!A2", "b");
        book.type("Other!A3", "c");
        // Splits "Other!B3" at the exclamation mark into sheet and range; a text without one means
        // Sheet1.
        const auto place = [&](const char *text) {
            const char *mark = strchr(text, '!');
            return std::pair(book.sheet(mark ? "Other" : "Sheet1"), area(mark ? mark + 1 : text));
        };
        const auto [source, from] = place(c.from);
        const auto [target, to] = place(c.to);
        // Taken after a, b and c are typed, so that a single undo has to bring back just this
        // state.
        const std::string before = snapshot(book.wb);
        const OwnedRegion copied(clipboard_copy_range(source, &from));
        const PasteTarget pt = {target, to, PASTE_ALL};
        EXPECT_EQ(cmd_paste_copy(book.wbc, &pt, copied.get()), Outcome::DONE) << c.from << " to " << c.to;
        EXPECT_EQ(cells(c.places), c.expected) << c.from << " to " << c.to;
        command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before);
    }
}

TEST(ListTotal, ReadsTheCopiesThoughTheFirstRowIsHidden)
{
    // In the first case row 2 is hidden and the copy starts at A3, so the sum's first cell is not
    // among the copied ones. The three 20s land in A2:A4 and the total in A6. Merely shifting the
    // formula up one row, from A7 to A6, would give A1:A4 and count the 99 that stands there. In
    // the second case rows 2 and 4 are hidden, and two copies remain in A2:A3.
    const struct {
        const char *rows, *place, *total;
    } cases[] = {{"10\n20\n20\n20", "Other!A6", "=sum(A2:A4)"}, {"10\n20\n10\n20", "Other!A5", "=sum(A2:A3)"}};
    for (const auto &[rows, place, total] : cases) {
        TestBook book(("[Sheet1]\nkm\n" + std::string(rows) + "\n\n=sum(A2:A5)\n[Other]\n99").c_str());
        const Range list = area("A1:A5"), copied = area("A3:A7");
        qdl_filter_set_condition(qdl_filter_new(book.sheet(), &list), 0,
                                 qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_int(20)), true);
        const OwnedRegion region(clipboard_copy_range(book.sheet(), &copied));
        const PasteTarget to = {book.sheet("Other"), area("A2"), PASTE_ALL};
        ASSERT_EQ(cmd_paste_copy(book.wbc, &to, region.get()), Outcome::DONE);
        EXPECT_EQ(book.entered(place), total);
    }
}

TEST_F(List, ItsChartReadsTheCopiesThoughTheLastRowIsHidden)
{
    // Row 3 is the last of the copied rows and hidden, so two rows are copied and what was read
    // from B1:B3 is found in B1:B2.
    const Range copied = area("A1:H3"), read = area("B1:B3");
    const OwnedRegion region(clipboard_copy_range(book.sheet(), &copied));
    const std::optional<Range> copies = copied_cells(region.get(), read);
    ASSERT_TRUE(copies);
    EXPECT_STREQ(range_name(&*copies), "B1:B2");
}

// A copied formula reads the copies of what it read, though they stand closer together, or have hidden rows between them.
TEST_F(List, CopiedFormulasReadTheCopies)
{
    book.type("D2", "=C2/C$5");
    book.type("D4", "=C4/$C$5");
    book.type("E2", "=B2");
    book.type("E3", "=E2+B3");
    book.type("E4", "=E3+B4");
    book.type("E5", "=Other!A5*C5");
    book.type("F4", "=$B$3*C4");
    book.type("G2", "=sum(C2:C4)");
    book.type("H4", "=sum(C$2:C4)");
    book.type("G4", "=B4-B3");
    book.type("Other!A5", "2");
    book.type("Other!H1", "1");
    book.type("Other!H2", "=H1*2");
    book.type("Other!H3", "=H2*$H$1");
    book.type("Other!H4", "=sum(H1:H3)");
    // Rows 1, 2, 4 and 5 of the list become 1 to 4 on the other sheet, so the total's C2:C4
    // becomes C2:C3. A formula whose source has no copy may keep its value instead: E4 reads the
    // hidden E3 and arrives as 6, that is 1+2+3. F4 arrives as 60 where column B is copied without
    // its hidden B3, but keeps $B$3 where column B is left out. Transposing turns the fixed row of
    // C$5 into the fixed column of $D1.
    const struct {
        const char *from, *to;
        PasteFlags flags;
        const char *places, *expected;
    } cases[] = {
        {"A1:E5", "Other!A1", PASTE_ALL, "D2 D3 C4 E3", "=C2/C$4 =C3/$C$4 =sum(C2:C3) 6"},
        {"A1:E5", "Other!A1", PASTE_ALL, "E4", "=Other!A5*C4"},
        {"A1:IV65536", "Other!A1:IV65536", PASTE_ALL, "D3 C4", "=C3/$C$4 =sum(C2:C3)"},
        {"A2:F5", "Other!B8", PASTE_ALL, "D10 E9 G9", "=sum(D8:D9) =D9/$C$4 60"},
        {"C2:G5", "Other!B8", PASTE_ALL, "F8", "60"},
        {"C2:H5", "Other!B2", PASTE_ALL, "G3", "=sum(B$2:B3)"},
        {"C2:F5", "Other!B8", PASTE_ALL, "C9 E9", "=B9/$C$4 =$B$3*B9"},
        {"C2:D5", "F8", PASTE_ALL, "F10 G8 G9", "=sum(F8:F9) =F8/F$5 =F9/$C$5"},
        {"A4:E5", "Other!A1", PASTE_ALL, "E1", "6"},
        {"G2:G5", "H2", PASTE_ALL, "H4", "=C4-C3"},
        {"A1:F5", "F1", PASTE_ALL, "H5 I4 K4", "=sum(H2:H4) =H4/$C$5 =$B$3*H4"},
        {"C1:D5", "Other!A1", PASTE_ALL | PASTE_TRANSPOSE, "D1 B2 C2", "=sum(B1:C1) =B1/$D1 =C1/$C$4"},
        {"A3:C5", "A3", PASTE_ALL, "C5", "=sum(C2:C4)"}, // onto itself
        {"A3:E5", "F3", PASTE_ALL, "J4", "6"},           // beside itself
        {"Other!H1:H4", "F1", PASTE_ALL, "F2 F4 F5", "=F1*2 =F2*$H$1 =sum(F1:F4)"},
        {"Other!H2:H4", "F2", PASTE_ALL, "F2 F4 F5", "=F1*2 =F2*$H$1 =sum(F1:F4)"},
    };
    for (const bool by_other_program : {false, true})
        for (const auto &c : cases) {
            const auto place = [&](const char *text) {
                const char *mark = strchr(text, '!');
                return std::pair(book.sheet(mark ? "Other" : "Sheet1"), area(mark ? mark + 1 : text));
            };
            const auto [source, from] = place(c.from);
            const auto [target, to] = place(c.to);
            if (by_other_program && (source == target || strstr(c.expected, "Other!")))
                continue; // which doesn't know the sheet
            OwnedRegion copied(clipboard_copy_range(source, &from));
            // Sends the region through XML and back, so the paste has to find the same formulas
            // from what was written there.
            if (by_other_program)
                copied.reset(xml_cellregion_read(QDL_CMD_CONTEXT(book.wbc), target,
                                                 *xml_cellregion_write(QDL_CMD_CONTEXT(book.wbc), copied.get())));
            const std::string before = snapshot(book.wb);
            const PasteTarget pt = {target, to, c.flags};
            ASSERT_EQ(cmd_paste_copy(book.wbc, &pt, copied.get()), Outcome::DONE);
            std::string entered;
            // Compares what was entered, not the results, as a wrong reference could still give
            // the right number. Names without a sheet are looked up on the target sheet.
            std::istringstream in(c.places);
            for (std::string name; in >> name;)
                entered += (entered.empty() ? "" : " ") + book.entered((target->name_unquoted + "!" + name).c_str());
            EXPECT_EQ(entered, c.expected) << c.from << " to " << c.to << (by_other_program ? " elsewhere" : "");
            command_undo(book.wbc);
            EXPECT_EQ(snapshot(book.wb), before);
        }
}

TEST_F(List, CutRowsTakeTheirFormulasToAnotherProgram)
{
    book.type("E2", "=C2*B2");
    book.type("E4", "=C4*B4");
    book.type("F4", "=C4*$C$5");
    book.type("G2", "=sum(D:D)");
    book.type("G4", "=sum(D$2:D$9)");
    // The heading would stay behind in column D; once it is gone, the column holds nothing but the
    // cells of the cut rows.
    book.type("D1", "");
    const Range rows = area("A2:G4");
    const OwnedRegion seen(clipboard_copy_range(book.sheet(), &rows));
    // Marks the copied region as one that is cut, without going through the clipboard.
    seen->leaves = true;
    const TestBook archive;
    const OwnedRegion arriving(xml_cellregion_read(QDL_CMD_CONTEXT(archive.wbc), archive.sheet(),
                                                   *xml_cellregion_write(QDL_CMD_CONTEXT(book.wbc), seen.get())));
    const PasteTarget pt = {archive.sheet(), area("A1"), PASTE_ALL};
    ASSERT_EQ(cmd_paste_copy(archive.wbc, &pt, arriving.get()), Outcome::DONE);
    EXPECT_EQ(archive.entered("E1") + archive.entered("E2"), "=C1*B1=C2*B2");
    // F4 is 30*60. Row 5 is not among the rows that go, so the value comes instead of the formula.
    EXPECT_EQ(archive.entered("F2"), "1800") << "the total stays behind";
    EXPECT_EQ(archive.entered("G1"), "=sum(D:D)") << "nothing else stands in that column";
    // D2:D9 reaches below the cut rows, so the formula gives way to its value, three times 1000.
    EXPECT_EQ(archive.entered("G2"), "3000") << "these rows would be others";
}

TEST_F(List, AColumnIsMovedWithItsHiddenCells)
{
    const std::string before = snapshot(book.wb);
    cut(book, "C1:C65536");
    paste(book, "F1");
    // The hidden 20 has moved to F3, and C3 is empty, which leaves no trace at the start of the
    // text.
    EXPECT_EQ(cells("C3 F2 F3 F4 F5"), "10 20 30 60");
    command_undo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), before);
    command_ask = refuse;
    // Five cells, unlike a whole column, raise a question here; as it is refused, the hidden D3
    // keeps its 1000.
    cut(book, "C1:C5");
    paste(book, "D1"); // where something is hidden, too
    command_ask = nullptr;
    EXPECT_EQ(cells("D3"), "1000");
}

TEST_F(List, CutCellsAreThoseThatWereSeen)
{
    cut(book, "C2:C4");
    paste(book, "D2");
    // The hidden cells take no part on either side: C3 keeps 20 and D3 keeps 1000, while C2 and C4
    // are emptied into D2 and D4.
    EXPECT_EQ(cells("C2 C3 C4 D2 D3 D4"), "20  10 1000 30");
    command_undo(book.wbc);
    cut(book, "C2:C4");
    // Taking the condition away shows row 3 again. The cut was made of the seen cells, so it ends;
    // the sort below ends one as well, since it may put other rows in the place of the cut one.
    qdl_filter_set_condition(book.sheet()->filters.front(), 0, nullptr, true);
    EXPECT_FALSE(qdl_app_clipboard_is_cut());
    cut(book, "A2:D2");
    SortData order = {book.sheet(), area("A2:D4"), {{1, true, false}}, true, false};
    sort_contents(&order);
    EXPECT_FALSE(qdl_app_clipboard_is_cut());
}

TEST_F(List, LinksLeadToNoHiddenRow)
{
    const Ref<QdlHLink> link(static_cast<QdlHLink *>(g_object_new(qdl_hlink_cur_wb_get_type(), nullptr)));
    select(book, {"D1"});
    qdl_hlink_set_target(link.get(), "A3");
    EXPECT_FALSE(qdl_hlink_activate(link.get(), book.wbc));
    EXPECT_EQ(selection(), "$D$1");
    // One seen row within the range is enough for the link to work.
    qdl_hlink_set_target(link.get(), "A3:A4");
    EXPECT_TRUE(qdl_hlink_activate(link.get(), book.wbc));
    EXPECT_FALSE(wb_control_parse_and_jump(book.wbc, "A3"));
}

TEST_F(List, HidingTakesTheCursorAlong)
{
    select(book, {"A7:IV9"});
    (void)cmd_selection_group(book.wbc, false, true);
    select(book, {"F8"});
    // Rows count from 0, so 9 is row 10, just below the group of rows 7 to 9. The first click
    // folds the group and pushes the cursor from F8 to F10; the second unfolds it, and the cursor
    // stays.
    const auto click = [&] { (void)cmd_selection_outline_change(book.wbc, false, 9, 0); };
    click();
    EXPECT_EQ(selection(), "$F$10");
    click();
    EXPECT_EQ(selection(), "$F$10");
    select(book, {"F1:F65536"});
    (void)cmd_selection_colrow_hide(book.wbc, true, false);
    EXPECT_EQ(selection(), "$G$1");
}

TEST_F(List, AHeadingBelowAMergedTitleIsItsOwnColumn)
{
    const Range title = area("F1:I2");
    book.type("F1", "title");
    book.type("I5", "x");
    sheet_merge_add(book.sheet(), &title, false, nullptr);
    select(book, {"I1:I65536"});
    EXPECT_EQ(selection(), "$I$1:$I$65536");
    // Counted from 0, this is I4: I1 and I2 belong to the merged title, and the row after them is
    // not seen.
    EXPECT_EQ(wb_control_cur_sheet_view(book.wbc)->edit_pos, (CellPos{8, 3})); // the third row is hidden
    const std::string before = snapshot(book.wb);
    EXPECT_EQ(cmd_delete_cols(book.wbc, book.sheet(), 8, 1), Outcome::REFUSED);
    (void)cmd_selection_clear(book.wbc, CLEAR_VALUES | CLEAR_FORMATS | CLEAR_COMMENTS);
    EXPECT_EQ(cells("F1 I5"), "title ");
    command_undo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), before);
    select(book, {"A2:IV2"});
    EXPECT_EQ(selection(), "$A$2:$IV$2");
}

TEST_F(List, MergingAsksAlsoWhenItIsRepeated)
{
    // These two cells are empty, so nothing is lost by the first merge. Repeated on A1:D1 it would
    // drop three headings, and therefore has to ask anew.
    select(book, {"F1:G1"});
    (void)cmd_merge_cells(book.wbc, book.sheet(), {area("F1:G1")}, false);
    select(book, {"A1:D1"});
    command_ask = refuse;
    command_repeat(book.wbc);
    command_ask = nullptr;
    EXPECT_EQ(cells("A1 B1 C1 D1"), "Item Qty Price Stock");
    command_repeat(book.wbc);
    EXPECT_EQ(cells("A1 B1 C1 D1"), "Item   ");
}

TEST_F(List, SortingSomeOfItsColumnsAsksFirst)
{
    for (const auto &[cell, text] :
         {std::pair("F1", "b"), {"F2", "a"}, {"G1", "1"}, {"G2", "2"}, {"I1", "b"}, {"I2", "a"}, {"J9", "c"}})
        book.type(cell, text);
    for (const auto &[cell, text] : {std::pair("L2", "b"), {"L3", "a"}, {"M1", "Paid"}, {"N1", "Phone"}, {"N2", "1"}})
        book.type(cell, text);
    command_ask = refuse;
    for (const char *range : {"F1:F2", "G1:G2", "G1:H2", "F1:G2", "I1:I9", "L2:L3"})
        (void)cmd_sort(book.wbc, {book.sheet(), area(range), {{0, range[0] == 'G', false}}, true, false});
    command_ask = nullptr;
    EXPECT_EQ(cells("F1 F2 G1 G2 I1 I2"), "a b 2 1 a b"); // the table as a whole, and what stands alone
    EXPECT_EQ(cells("L2 L3"), "b a");                     // nothing is "Paid" as yet, but the table goes on
}

namespace
{
// Each row's cells, once a list of two columns was sorted by the first one.
std::string sorted(const char *list)
{
    // Sorts the whole extent of the first sheet in ascending order; further sheets in the text are
    // there to read from it or be read. Here a blank precedes each cell but the first, so empty
    // cells show as extra blanks.
    TestBook book(list);
    const Range all = sheet_get_extent(book.sheet(), false);
    (void)cmd_sort(book.wbc, {book.sheet(), all, {{0, false, false}}, true, false});
    std::string cells;
    for (int row = 0; row <= all.end.row; ++row)
        for (int col = 0; col < 2; ++col)
            cells += (row + col ? " " : "") + book.value(cell_coord_name(col, row));
    return cells;
}
} // namespace

TEST(Sorting, LeavesTheTotalsBelowAList)
{
    // By name alone, Sum and Tax would come before Zoe. Both stay below: Sum reads the rows above
    // it, and Tax reads Sum.
    EXPECT_EQ(sorted("Zoe | 10\nAnna | 30\nBen | 20\nSum | =sum(B1:B3)\nTax | =B4*0.5"),
              "Anna 30 Ben 20 Zoe 10 Sum 60 Tax 30");
    EXPECT_EQ(sorted("Zoe | 10\nBen | 20\n\nSum | =sum(B1:B2)"), "Ben 20 Zoe 10   Sum 30");
}

TEST(Sorting, OfAHeadingAloneFindsNoRows)
{
    TestBook book("Name\nZoe\nBen");
    // The end lies above the start: this is the empty range left when a single selected row is
    // taken as the heading. The sort reports one error and moves nothing.
    const Range below_heading = {{0, 1}, {0, 0}};
    (void)cmd_sort(book.wbc, {book.sheet(), below_heading, {{0, false, false}}, true, false});
    EXPECT_EQ(book.value("A1") + book.value("A2"), "NameZoe");
    EXPECT_EQ(book.wbc->errors.size(), 1u);
}

TEST(Sorting, OfAColumnGoesOnBesideItsTotalAlone)
{
    command_ask = refuse;
    // A sum over the whole column is the same in any order, so the sort goes on. In the second
    // list B1 also reads A1 by itself and would then stand beside another number, so the refusal
    // leaves 2 on top.
    for (const auto &[list, first] : {std::pair("2 | =sum(A1:A50)\n1", "1"), {"2 | =A1/sum(A$1:A$2)\n1", "2"}}) {
        TestBook book(list);
        (void)cmd_sort(book.wbc, {book.sheet(), area("A1:A2"), {{0, false, false}}, true, false});
        EXPECT_EQ(book.value("A1"), first);
    }
    command_ask = nullptr;
}

TEST(Sorting, AsksBeforeAFormulaReadsOtherRowsThanNow)
{
    command_ask = refuse;
    EXPECT_EQ(sorted("Zoe | 10\nBen | 20\nHalf | =sum(B1:B2)\nAnna | 30"), "Zoe 10 Ben 20 Half 30 Anna 30");
    EXPECT_EQ(sorted("3 | =A1\n1 | =B1+A2\n2 | =B2+A3"), "3 3 1 4 2 6"); // a balance, which begins with the first row
    // Others that read some of the rows.
    EXPECT_EQ(sorted("[Prices]\nPear | 2\nFig | 3\n[Order]\n4 | =A1*Prices!B1"), "Pear 2 Fig 3");
    EXPECT_EQ(sorted("3\n2\n1\n=sum(A1:A2)"), "3  2  1  5 ");
    // What stays behind, on this sheet or another one.
    EXPECT_EQ(sorted("2 | =$A$1*2\n1 | =$A$2*2"), "2 4 1 2");
    EXPECT_EQ(sorted("4 | =A1/A$1\n2 | =A2/A$1"), "4 1 2 0.5"); // compared with the first month
    EXPECT_EQ(sorted("[List]\nb | 1\na | 2\n[Notes]\n=List!A1 | tall\n=List!A2 | small"), "b 1 a 2");
    EXPECT_EQ(sorted("[List]\nb | 1\na | 2\n[Names]\nBob\nAnn\n[Both]\n=Names!A1 | =List!B1\n=Names!A2 | =List!B2"),
              "b 1 a 2");
    // The others go on to read the same, or are meant to depend on their places.
    EXPECT_EQ(sorted("[List]\nMay | =Data!A1\nApril | =Data!A2\n[Data]\n7\n8"), "April 8 May 7");
    EXPECT_EQ(sorted("[List]\nb | 1\na | 2\n[Copy]\nName | In\n=List!A1 | =List!B1\n=List!A2 | =List!B2"), "a 2 b 1");
    // Fig stays first, so Prices!B1 is still 3 and the order reads the same price as before;
    // above, Fig would have taken Pear's place.
    EXPECT_EQ(sorted("[Prices]\nFig | 3\nPlum | 1\nPear | 2\n[Order]\n4 | =A1*Prices!B1"), "Fig 3 Pear 2 Plum 1");
    // The sum takes in all three rows and stays 4 in any order, so each share moves along with its
    // number.
    EXPECT_EQ(sorted("2 | =A1/sum(A$1:A$3)\n1\n1 | =A3/sum(A$1:A$3)"), "1  1 0.25 2 0.5");
    // Every row has the same kind of running sum, so the totals are built up anew in the new
    // order: 1, 3, 6.
    EXPECT_EQ(sorted("3 | =sum(A$1:A1)\n1 | =sum(A$1:A2)\n2 | =sum(A$1:A3)"), "1 1 2 3 3 6");
    EXPECT_EQ(sorted("3 | =A1*2\n1 | 5"), "1 5 3 6");
    command_ask = nullptr;
}

TEST(Sorting, AsksAlsoWhereAnotherListOrAnArrayFormulaReadsItsRows)
{
    TestBook book("[List]\nb | 1 | =B1*B5\na | 2 | =B2*B6\n\nPrices\nb | 3\na | 4\n[Total]\n\n");
    // Returns the first name of each of the two lists: "bb" means that neither has moved, and "ba"
    // that the lower one was sorted.
    const auto sort = [&](const char *range) {
        (void)cmd_sort(book.wbc, {book.sheet(), area(range), {{0, false, false}}, true, false});
        return book.value("A1") + book.value("A5");
    };
    command_ask = refuse;
    EXPECT_EQ(sort("A1:C2"), "bb"); // each has its price in the list below
    book.type("C1", "");
    book.type("C2", "");
    // The formula is entered at the selection of the sheet in view, so the view has to change to
    // "Total" first and back to the list afterwards.
    wb_view_sheet_focus(book.wbv, book.sheet("Total"));
    (void)cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "=sum(List!B1*List!B5)", true);
    EXPECT_EQ(sort("A1:B2"), "bb");
    wb_view_sheet_focus(book.wbv, book.sheet());
    select(book, {"B7"});
    (void)cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "=sum(B5:B6*2)", true);
    EXPECT_EQ(sort("A5:B7"), "bb");
    command_ask = nullptr;
    EXPECT_EQ(sort("A5:B7"), "ba"); // the total, an array formula as well, stays below
    // (3+4)*2, the same in either order of the two prices.
    EXPECT_EQ(book.value("B7"), "14");
}
