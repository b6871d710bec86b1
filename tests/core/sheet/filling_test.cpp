/*
 * Checks that cells which a sheet keeps as filled pages, without a record for each, can't be told
 * from cells that do have records. The first test runs a list of edits through two workbooks side
 * by side, gives records to the cells of only one of them, and compares their snapshots, cell
 * counts and extents after each edit, its undo and its redo. The other two search and compute over
 * large fillings and look at the number of filled pages, so that they also fail where the results
 * are right but the pages have been broken up.
 */
#include "core/command/cmd_cell.h"
#include "core/command/cmd_filter_rows.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_merge.h"
#include "core/command/cmd_move_cells.h"
#include "core/command/cmd_paste.h"
#include "core/command/cmd_sheet.h"
#include "core/command/cmd_sort.h"
#include "core/command/command.h"
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "core/formula/rewrite.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/search.h"
#include "core/sheet/sort.h"
#include "core/sheet/text_span.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "support/area.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <sstream>

// The region is copied and pasted within the book's one current sheet, and freed on return by its
// owner. A refused paste is a failure here, since the later steps would otherwise compare two
// sheets in which nothing had happened.
static void copy(const TestBook &book, const char *from, const char *to, PasteFlags flags = PASTE_ALL)
{
    const Range source = area(from);
    const OwnedRegion region(clipboard_copy_range(book.sheet(), &source));
    const PasteTarget pt = {book.sheet(), area(to), flags};
    EXPECT_FALSE(refused(cmd_paste_copy(book.wbc, &pt, region.get())));
}

// The commands for setting a text and for clearing take their cells from the view's selection, so
// the steps that use them come through here first.
static void select(const TestBook &book, const char *text)
{
    sv_go_to(wb_control_cur_sheet_view(book.wbc), area(text));
}

// Snapshots are long, so the tests compare this result with an empty string, and a failure prints
// just one pair of lines: "1\n2" and "1\n3" give "2 / 3". The loop goes on until both streams have
// failed, not just the shorter one.
static std::string first_difference(const std::string &a, const std::string &b)
{
    std::istringstream lines_a(a), lines_b(b);
    for (std::string line_a, line_b; lines_a || lines_b;) {
        std::getline(lines_a, line_a);
        std::getline(lines_b, line_b);
        if (line_a != line_b)
            return line_a + " / " + line_b;
    }
    return "";
}

// The same steps in two workbooks: in one the pasted columns stay fillings for as long as nobody asks for their cells, in the
// other each cell has a record at once.
TEST(Filling, IsLikeSingleCellsInAllThatPeopleDo)
{
    // The order matters: a step works on the sheet as the earlier ones left it. The first makes
    // the fillings in A to C, the copied block needs them as its source, and the moved block takes
    // what was pasted at G65100.
    const struct {
        const char *name;
        std::function<void(const TestBook &)> run;
    } steps[] = {
        {"a row pasted down to the sheet's end", [](auto &book) { copy(book, "A1:C1", "A64400:C65536"); }},
        {"formulas",
         [](auto &book) {
             // These read the fillings in different ways: by whole columns, by ranges that begin
             // inside them, by a single cell, and by a lookup. They stay in the sheet, so the
             // later steps have to keep their results right as well.
             const char *const formulas[] = {"=SUM(A:A)",
                                             "=COUNTIF(B:B,\"a*\")",
                                             "=A65400*2",
                                             "=COUNT(A:C)",
                                             "=SUBTOTAL(9,A65200:A65536)",
                                             "=MATCH(7,A65000:A65536,0)",
                                             "=COUNTA(A:IV)",
                                             "=SUMPRODUCT(A65200:A65536,A65200:A65536)"};
             // The formulas go down column E in their order, the first into E1 and the eighth into
             // E8, clear of the pasted columns A to C.
             for (int row = 1; const char *formula : formulas)
                 const_cast<TestBook &>(book).type(("E" + std::to_string(row++)).c_str(), formula);
         }},
        {"typing into the middle", [](auto &book) { const_cast<TestBook &>(book).type("A65300", "9"); }},
        {"one text for many cells",
         [](auto &book) {
             select(book, "B65200:C65500");
             EXPECT_FALSE(refused(cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "all", false)));
         }},
        {"deleted rows", [](auto &book) { (void)cmd_delete_rows(book.wbc, book.sheet(), 65250, 3); }},
        {"inserted rows", [](auto &book) { (void)cmd_insert_rows(book.wbc, book.sheet(), 65400, 2); }},
        {"an inserted column", [](auto &book) { (void)cmd_insert_cols(book.wbc, book.sheet(), 1, 1); }},
        {"a deleted column", [](auto &book) { (void)cmd_delete_cols(book.wbc, book.sheet(), 1, 1); }},
        {"sorting",
         [](auto &book) {
             (void)cmd_sort(book.wbc, {book.sheet(), area("A65180:C65500"), {{0, true, false}}, true, false});
         }},
        {"filling again over it", [](auto &book) { copy(book, "B1", "A64400:B65536"); }},
        {"a copied block", [](auto &book) { copy(book, "A65140:C65536", "G65100"); }},
        {"a sum with what is there",
         [](auto &book) { copy(book, "A1", "G65100:G65536", PASTE_CONTENT | PASTE_OPER_ADD); }},
        {"a turned block", [](auto &book) { copy(book, "A65300:C65440", "K3", PASTE_CONTENT | PASTE_TRANSPOSE); }},
        {"merged cells",
         [](auto &book) { (void)cmd_merge_cells(book.wbc, book.sheet(), {area("A65350:B65352")}, false); }},
        {"a moved block",
         [](auto &book) {
             // The offsets are added to the origin: 10 columns on and 7 rows up take G65100:H65500
             // to Q65093:R65493.
             const QdlExprRelocateInfo info = {.origin = area("G65100:H65500"),
                                               .origin_sheet = book.sheet(),
                                               .target_sheet = book.sheet(),
                                               .col_offset = 10,
                                               .row_offset = -7};
             (void)cmd_paste_cut(book.wbc, &info, false, nullptr);
         }},
        {"cleared cells",
         [](auto &book) {
             select(book, "C65200:C65536");
             (void)cmd_selection_clear(book.wbc, CLEAR_VALUES);
         }},
        {"rows that a filter hides",
         [](auto &book) {
             (void)cmd_filter_rows(book.wbc, book.sheet(), 64800, 64820, {64800, 64805, 64811});
         }},
        {"rows deleted between them", [](auto &book) { (void)cmd_delete_rows(book.wbc, book.sheet(), 64800, 21); }},
        {"a copied sheet", [](auto &book) { (void)cmd_clone_sheet(book.wbc, book.sheet()); }},
    };

    TestBook filled("7 | a long text that needs the room of several columns | "),
        single("7 | a long text that needs the room of several columns | ");
    // Only the second book gets records before the comparison. To do the same to the first would
    // make both alike and leave nothing to test.
    const auto compare = [&](const std::string &when) {
        // One step copies the sheet, so this goes over the sheets there are now, not just the
        // first.
        for (const Sheet *sheet : single.wb->sheets)
            sheet_give_records(sheet, whole_sheet);
        EXPECT_EQ(first_difference(snapshot(filled.wb), snapshot(single.wb)), "") << when;
        for (size_t i = 0; i < filled.wb->sheets.size(); ++i) {
            const Sheet *a = filled.wb->sheets[i], *b = single.wb->sheets[i];
            // The count of cells has to include those in filled pages, or it would fall short of
            // the book in which they all have records.
            EXPECT_EQ(a->cells.count, b->cells.count) << when;
            const Range extent = sheet_get_extent(a, true), other = sheet_get_extent(b, true);
            EXPECT_TRUE(range_equal(&extent, &other)) << when;
        }
    };
    const auto both = [&](void (*change)(WorkbookControl *)) {
        change(filled.wbc);
        change(single.wbc);
    };
    // A step is done, undone and redone, which leaves it in force for the next one. Both books are
    // compared after each of the three.
    for (const auto &[name, run] : steps) {
        run(filled);
        run(single);
        compare(name);
        // Without this the test could pass with a first book that had quietly turned all its
        // fillings into records.
        EXPECT_GT(filled.sheet()->cells.filled_pages, 0u) << name;
        both(command_undo);
        compare(std::string(name) + ", undone");
        both(command_redo);
        compare(std::string(name) + ", redone");
    }
    // Columns A to U, rows 65101 to 65536: the lower end of the sheet, read here through the
    // clipboard's text instead of a snapshot.
    const Range all = {{0, 65100}, {20, 65535}};
    const auto as_text = [&](const TestBook &book) {
        const OwnedRegion region(clipboard_copy_range(book.sheet(), &all));
        return *cellregion_to_string(region.get());
    };
    EXPECT_EQ(first_difference(as_text(filled), as_text(single)), "");

    // The filter is put on both books directly, not by a command. The undos below therefore run
    // with its rows still hidden, and don't take it away.
    for (const TestBook *book : {&filled, &single}) {
        const Range table = area("A65140:C65536");
        qdl_filter_set_condition(qdl_filter_new(book->sheet(), &table), 0,
                                 qdl_filter_condition_new_single(FILTER_OP_GT, value_new_int(8)), true);
        // SUBTOTAL leaves out rows that a filter hides, so the formulas are worked out again
        // before the books are compared.
        sheet_update(book->sheet());
        workbook_recalc(book->wb);
    }
    compare("filtered");
    for (size_t i = 0; i < std::size(steps); ++i)
        both(command_undo);
    compare("all undone");
}

TEST(Filling, StaysOneWhenItIsSearched)
{
    const TestBook book;
    // A1:A256 with one value: 256 cells at 128 to a page make the 2 pages expected below.
    // Searching must find each cell without giving it a record.
    sheet_fill(book.sheet(), {{0, 0}, {0, 255}}, OwnedValue(value_new_int(7)).get());
    SearchReplace sr;
    sr.search_text = "7";
    sr.search_other_values = true;
    EXPECT_FALSE(search_replace_verify(sr, false));
    EXPECT_EQ(search_filter_matching(sr, search_collect_cells(sr, book.sheet())).size(), 256u);
    EXPECT_EQ(book.sheet()->cells.filled_pages, 2u);
}

// The limit goes to the collecting of candidates, so a search through a full column can stop after
// a few places. The names come in the order of the search, each followed by a space.
static std::string matches(const SearchReplace &sr, const Sheet *sheet, size_t most)
{
    std::string places;
    for (const SearchFilterResult &match : search_filter_matching(sr, search_collect_candidates(sr, sheet, most)))
        places += cellpos_as_string(&match.ep.eval) + std::string(" ");
    return places;
}

TEST(Filling, IsSearchedAndComputedWithAsOne)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    sheet_fill(sheet, {{0, 0}, {4, 65535}}, OwnedValue(value_new_int(7)).get());
    const size_t pages = sheet->cells.filled_pages;

    SearchReplace sr;
    sr.search_text = "7";
    sr.search_other_values = true;
    ASSERT_FALSE(search_replace_verify(sr, false));
    // Without by_row the search goes down the column first. With it, further on, it goes along the
    // row: C2 D2 E2, then C3.
    EXPECT_EQ(matches(sr, sheet, 3), "A1 A2 A3 ");
    EXPECT_EQ(search_count_filled_matches(sr, sheet), pages * 128);
    sr.by_row = true;
    sr.scope = SRS_RANGE;
    sr.curr_sheet = sheet;
    sr.range_text = "C2:E65536";
    EXPECT_EQ(matches(sr, sheet, 4), "C2 D2 E2 C3 ");
    sr.search_text = "8";
    // The search is verified again because its text has changed.
    ASSERT_FALSE(search_replace_verify(sr, false));
    EXPECT_EQ(matches(sr, sheet, 4), "");

    sheet_cell_set_text(sheet_cell_fetch(sheet, 1, 0), "text", nullptr); // its page has cells of its own from now on
    // The block is added to itself, so 7 becomes 14, while the text in B1 stays as it is.
    copy(book, "A1:E65536", "A1:E65536", PASTE_CONTENT | PASTE_OPER_ADD);
    EXPECT_EQ(book.value("A1") + " " + book.value("B1") + " " + book.value("B2") + " " + book.value("E65536"),
              "14 text 14 14");
    // A1 holds 14 by now. Taken from the other fourteens it leaves 0, and in column F, where an
    // empty cell counts as 0, it leaves -14.
    copy(book, "A1", "A1:F65536", PASTE_CONTENT | PASTE_OPER_SUBTRACT);
    EXPECT_EQ(book.value("A1") + " " + book.value("E65536") + " " + book.value("F9"), "0 0 -14");
    // One undo for the subtraction and one for the addition bring back the sevens and the text. F9
    // is empty again and adds nothing to the joined string.
    command_undo(book.wbc);
    command_undo(book.wbc);
    EXPECT_EQ(book.value("B1") + book.value("B2") + book.value("E65536") + book.value("F9"), "text77");
    // The few single cells touched above may cost up to three pages. The two pastes over the whole
    // columns must not cost more.
    EXPECT_GE(sheet->cells.filled_pages, pages - 3);
}
