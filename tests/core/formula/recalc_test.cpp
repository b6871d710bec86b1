/*
 * Changes small workbooks and compares the values, the number of cells still marked, and the lists
 * of who reads whom. A change marks its readers, directly and through others; workbook_recalc then
 * evaluates what is marked and may leave no mark behind. With automatic recalculation off, marks
 * pile up until something reads the cells or recalculates. The Dependents tests look at the links
 * themselves: those from the formula, and those added during an evaluation, which last until the
 * next one.
 */
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "core/sheet/cell_store.h"
#include "core/workbook/selection.h"
#include "core/workbook/sheet_control.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <random>

static int marked(const TestBook &book)
{
    int count = 0;
    for (Dependent *dep : sheet_dependents(book.sheet()))
        count += dependent_needs_recalc(dep);
    return count;
}

TEST(Recalculation, ReachesWhoeverReadsAChangedCell)
{
    TestBook book("1 | =A1*2 | =B1+1 | =SUM(A1:C1)\n7 | =A2");
    cell_set_value(book.cell("A1"), value_new_int(5));
    cell_queue_recalc(book.cell("A1"));
    EXPECT_EQ(marked(book), 3); // a constant isn't marked itself, and A2 has other readers
    workbook_recalc(book.wb);
    EXPECT_EQ(marked(book), 0);
    EXPECT_EQ(book.value("C1"), "11");
    // 5 + 10 + 11: D1 has to wait for B1 and C1, though it reads A1 directly as well.
    EXPECT_EQ(book.value("D1"), "26");

    const Range region = {{0, 0}, {0, 9}};
    sheet_region_queue_recalc(book.sheet(), &region);
    EXPECT_EQ(marked(book), 4);
    workbook_recalc(book.wb);
    book.type("D1", "");
    book.type("C1", "3");
    EXPECT_EQ(book.value("C1"), "3");
}

// A circular reference is never an error: it goes on from the values of before.
TEST(Recalculation, GoesOnFromTheLastValuesInACircle)
{
    // The first circle settles at 2, where A1 = A1/2 + 1. With iteration it stops at 2 - 2^-11,
    // then at 2 - 2^-13; without, each recalculation is one round: 0 + 1 = 1, then 1/2 + 1 = 1.5.
    // A cell that reads itself makes two rounds with iteration: 1 and 1.5, then 1.75 and 1.875.
    // =A1+1 settles nowhere and still has to stop.
    struct {
        const char *a1, *b1;
        int start;
        bool iterates;
        const char *after_one, *after_two;
    } const cases[] = {
        {"=B1+1", "=A1/2", 0, true, "1.99951171875", "1.9998779296875"},
        {"=B1+1", "=A1/2", 0, false, "1", "1.5"},
        {"=A1+1", "0", 0, true, "2", "4"},
        {"=A1+1", "0", 0, false, "1", "2"},
        {"=A1/2+1", "0", 0, true, "1.5", "1.875"},
        {"=A1/2+1", "0", 2, true, "2", "2"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(std::string(c.a1) + (c.iterates ? " with iteration" : ""));
        TestBook book;
        book.wb->iteration.enabled = c.iterates;
        sheet_cell_set_text(sheet_cell_fetch(book.sheet(), 0, 0), c.a1, nullptr);
        sheet_cell_set_text(sheet_cell_fetch(book.sheet(), 1, 0), c.b1, nullptr);
        // These values go in beneath the formulas, as the ones from which the circle starts.
        cell_assign_value(book.cell("A1"), value_new_int(c.start));
        cell_assign_value(book.cell("B1"), value_new_int(0));
        workbook_recalc(book.wb);
        EXPECT_EQ(book.value("A1"), c.after_one);
        workbook_queue_all_recalc(book.wb);
        workbook_recalc(book.wb);
        EXPECT_EQ(book.value("A1"), c.after_two);
    }
}

TEST(Recalculation, LetsCirclesThatMeetAgree)
{
    TestBook book("1000");
    for (const auto &[place, text] :
         {std::pair("A4", "=A1+A2+A3"), std::pair("A2", "=A4*2%"), std::pair("A3", "=A4*3%")})
        book.type(place, text);
    // A4 = 1000 + 0.05 * A4, hence 1000 / 0.95, about 1052.63. Both circles run through A4, so
    // neither may rest on a value of A4 that the other has changed since.
    EXPECT_NEAR(value_get_as_float(book.cell("A4")->value), 1000 / 0.95, 0.01);

    // A1 reads A450, and the 449 cells below A1 add 1 to the one above them, so a trip around the
    // circle comes back with 449 more.
    std::string balance = "=A450\n"; // it never agrees, nor fits into the recursion
    for (int row = 1; row < 450; ++row)
        balance += "=SUM(A" + std::to_string(row) + ",1)\n";
    const TestBook slip(balance.c_str());
    EXPECT_EQ(marked(slip), 0);
}

// With manual recalculation a cell may be drawn, and so evaluated, long before the others.
TEST(Recalculation, HearsOfChangesAfterACellWasDrawn)
{
    TestBook book("1\n2\n3");
    workbook_autorecalc_enable(book.wb, false);
    book.type("B1", "=SUM(A1:A3)");
    book.type("A1", "10");
    // B1 is evaluated here as 10 + 2 + 3 = 15 and loses its mark. The change of A2 has to mark it
    // anew, or it would stay at 15.
    cell_render_value(book.cell("B1"), true);
    book.type("A2", "20");
    workbook_recalc(book.wb);
    EXPECT_EQ(book.value("B1"), "33");
}

namespace
{
struct GridFields {
    int painted = 0;
};
struct Grid : SheetControl, GridFields {};
} // namespace

// With manual recalculation, what is read is worked out all the same: its cell must show what others have calculated with.
TEST(Recalculation, PaintsWhatWasReadInTheMeantime)
{
    const GType type = object_class_register<Grid, GridFields, SheetControlClass>(
        "CountingGrid", sheet_control_get_type(), [](SheetControlClass *klass) {
            // Captures nothing, as a function pointer requires; the count is reached through the
            // control that is passed in.
            klass->redraw_all = [](SheetControl *sc, bool) { ++static_cast<Grid *>(sc)->painted; };
        });
    TestBook book("1 | =A1*2");
    auto *grid = static_cast<Grid *>(g_object_new(type, nullptr));
    sv_attach_control(wb_view_cur_sheet_view(book.wbv), grid); // which takes it over
    grid->wbc = book.wbc;
    workbook_autorecalc_enable(book.wb, false);
    const auto paints = [&](const auto &reader) {
        // The new A1 marks B1 without evaluating it. The count is set to 0 after that, so that
        // paints caused by the change itself don't pass for those of the reader.
        sheet_cell_set_text(book.cell("A1"), "5", nullptr);
        grid->painted = 0;
        reader();
        return grid->painted > 0;
    };
    EXPECT_TRUE(paints([&] {
        sheet_cell_set_text(sheet_cell_fetch(book.sheet(), 2, 0), "=B1+1", nullptr);
        // C1 needs B1, which is worked out on the way as 5 * 2 = 10 and has to be painted, too.
        cell_bring_up_to_date(book.cell("C1"));
        workbooks_recalc();
    }));
    EXPECT_EQ(book.value("C1"), "11");
    EXPECT_TRUE(paints([&] {
        const CellPos b1 = {1, 0};
        sv_selection_set(wb_view_cur_sheet_view(book.wbv), &b1, 1, 0, 1, 0);
        wb_view_auto_expr_recalc(book.wbv);
    }));
    EXPECT_EQ(book.wbv->auto_expr_value_as_string, "Sum=10");
}

// Each cell of a full column reads the next one, so the first needs all the others.
TEST(Recalculation, HoldsChainsOfAnyLength)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    const int last = SHEET_MAX_ROWS - 1;
    sheet_cell_set_text(sheet_cell_fetch(sheet, 0, last), "1", nullptr);
    for (int row = 0; row < last; ++row) {
        CellRef next, one;
        // An offset of one row down, so the same expression suits each row.
        cellref_init(&next, nullptr, 0, 1, true);
        cellref_init(&one, nullptr, 1, 0, true);
        const OwnedExpr expr(
            qdl_expr_new_binary(qdl_expr_new_cellref(&next), QDL_EXPR_OP_ADD, qdl_expr_new_constant(value_new_int(1))));
        cell_set_expr(sheet_cell_fetch(sheet, 0, row), expr.get());
    }
    workbook_queue_all_recalc(book.wb);
    workbook_recalc(book.wb);
    // Row r shows 65537 - r: 65536 in A1, and 5537 in A60000.
    EXPECT_EQ(book.value("A1"), "65536");
    EXPECT_EQ(book.value("A60000"), "5537");
    EXPECT_EQ(marked(book), 0);

    book.type("A65536", "=A1"); // now it is a circle
    EXPECT_EQ(marked(book), 0);
    book.type("A65536", "11");
    EXPECT_EQ(book.value("A1"), "65546");
}

// What each change brings up to date is what a complete recalculation finds.
TEST(Recalculation, MissesNobodyThroughRandomChanges)
{
    std::mt19937 random(11);
    const auto upto = [&](int n) { return int(random() % n); };
    TestBook book;
    Sheet *sheet = book.sheet();
    for (int step = 0; step < 3000; ++step) {
        const int col = upto(6), row = upto(40);
        Cell *cell = sheet_cell_fetch(sheet, col, row);
        // Formulas read only rows above their own, so that there is no circle.
        const int above = row ? upto(row) : 0;
        // Rows count from 0 here and from 1 in names, so "F" + row is the row just above the cell:
        // with row = 5 the cell stands in row 6 and the sum ends at F5.
        const std::string place = cell_coord_name(upto(6), above);
        std::string text = std::to_string(upto(100));
        if (row && upto(3))
            text = upto(2) ? "=" + place + "-A" + std::to_string(above + 1)
                           : "=SUM(" + place + ":F" + std::to_string(row) + ")/16";
        sheet_cell_set_text(cell, text.c_str(), nullptr);
        // In about a third of the steps the marks pile up, so that later changes meet cells that
        // are already marked.
        if (upto(3))
            workbook_recalc(book.wb);
        if (step % 50)
            continue;
        workbook_recalc(book.wb);
        // If a change failed to mark a reader, its old value is in this snapshot, and the complete
        // recalculation replaces it before the second one.
        const std::string found = snapshot(book.wb);
        workbook_queue_all_recalc(book.wb);
        workbook_recalc(book.wb);
        ASSERT_EQ(snapshot(book.wb), found) << step;
    }
}

TEST(Dependents, TellWhoReadsACell)
{
    TestBook book("1 | =A1 | =A1+A1 | =SUM(A1:A9)");
    const auto readers = [&] {
        std::string names;
        for (Dependent *dep : cell_collect_deps(book.cell("A1")))
            names += std::string(cell_name(reinterpret_cast<Cell *>(dep))) + " ";
        return names;
    };
    // Only the length is compared, so the order is left open. C1 reads A1 twice but is listed
    // once, or there would be 12 characters.
    EXPECT_EQ(readers().size(), strlen("B1 C1 D1 "));
    book.type("C1", "2");
    book.type("D1", "=B1");
    EXPECT_EQ(readers(), "B1 ");
    book.type("B1", "=C1");
    EXPECT_EQ(readers(), "");
}

TEST(Dependents, ReadEverySheetOfTheirRange)
{
    TestBook book("[One]\n1\n[Two]\n2\n[Three]\n3\n[Four]\n4");
    // The ends are given against the order of the sheets, and Two, which lies between, is named by
    // neither.
    const CellRef first = {book.sheet("Three"), 0, 0, false, false}, last = {book.sheet("One"), 1, 1, false, false};
    const OwnedExpr range(qdl_expr_new_constant(value_new_cellrange_unsafe(&first, &last)));
    Cell *reader = sheet_cell_fetch(book.sheet("Four"), 3, 3);
    cell_set_expr(reader, range.get());
    EXPECT_TRUE(reader->base.flags & DEPENDENT_HAS_3D);
    EXPECT_TRUE(reader->base.flags & DEPENDENT_GOES_INTERSHEET);
    EXPECT_EQ(book.wb->order_dependents.size(), 1u);
    for (const char *place : {"One!A1", "Two!A1", "Three!A1"})
        EXPECT_EQ(cell_collect_deps(book.cell(place)), std::vector{&reader->base}) << place;
    EXPECT_TRUE(cell_collect_deps(book.cell("Four!A1")).empty());

    cell_set_value(reader, value_new_int(1));
    EXPECT_TRUE(book.wb->order_dependents.empty());
    EXPECT_TRUE(cell_collect_deps(book.cell("Two!A1")).empty());
}

TEST(Dependents, OfAnArrayFormulaReadByWayOfItsCorner)
{
    TestBook book("1");
    const CellRef a1 = {nullptr, 0, 0, false, false};
    // The array fills B2 to C3. B2 alone reads A1, while B3, C2 and C3 read B2.
    cell_set_array_formula(book.sheet(), 1, 1, 2, 2, qdl_expr_new_cellref(&a1));
    EXPECT_EQ(cell_collect_deps(book.cell("A1")), std::vector{&book.cell("B2")->base});
    EXPECT_EQ(cell_collect_deps(book.cell("B2")).size(), 3u);
    EXPECT_TRUE(cell_collect_deps(book.cell("C3")).empty());
}

// What an evaluation finds out by itself, as from a text that becomes a reference, lasts until the next one.
TEST(Dependents, FollowWhatTheirEvaluationRead)
{
    TestBook book("1 | 2\n=SUM(A1:A1)");
    Dependent *sum = &book.cell("A2")->base;
    const CellRef b1 = {nullptr, 1, 0, false, false}, c3 = {nullptr, 2, 2, false, false};
    const OwnedValue found(value_new_cellrange_unsafe(&b1, &c3));
    dependent_add_dynamic_dep(sum, found.get());

    cell_queue_recalc(book.cell("B1"));
    EXPECT_EQ(marked(book), 1);
    // The evaluation drops the added range, and SUM(A1:A1) doesn't find it again, so B1 has no
    // reader afterwards.
    workbook_recalc(book.wb);
    cell_queue_recalc(book.cell("B1"));
    EXPECT_EQ(marked(book), 0);

    dependent_add_dynamic_dep(sum, found.get());
    book.type("A2", "5");
    EXPECT_TRUE(cell_collect_deps(book.cell("B1")).empty());
}

TEST(Dependents, AreListedByWhatTheyRead)
{
    TestBook book("1 | =SUM(A1:A200) | =A1");
    testing::internal::CaptureStdout();
    qdl_dep_container_dump(book.sheet()->deps);
    fflush(stdout);
    // A bucket covers 128 rows, so A1:A200 is entered in two of them: rows 0 to 127 and 128 to
    // 199, counted from 0. Single cells have a table without buckets.
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "Bucket 1 (128-255): Range hash size 1: range over which cells in list depend\n"
              "\tA1:A200 <- (Sheet1!B1)\n"
              "Bucket 0 (0-127): Range hash size 1: range over which cells in list depend\n"
              "\tA1:A200 <- (Sheet1!B1)\n"
              "Single hash size 1: cell on which list of cells depend\n"
              "\tA1 <- (Sheet1!C1)\n");
}
