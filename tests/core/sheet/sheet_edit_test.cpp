/*
 * Inserts, deletes and moves cells on small sheets and checks what becomes of formulas, values,
 * styles, merged ranges, comments and column records. A sheet is written as text, with bars
 * between cells and line ends between rows, and read back as text after the edit. An edit records
 * in an undo what dependents_unrelocate needs to restore the references. To go back, a test makes
 * the opposite edit first, then hands over the undo of the first edit, then recalculates. Columns
 * and rows count from 0, so 255 is column IV.
 */
#include "base/text.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_shift.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/merge.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/sheet_edit.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <random>

// All formulas and values as a person reads them: "A1=1 B1==A1".
static std::string contents(const TestBook &book)
{
    std::string text;
    // The expected strings rely on cells coming row by row, from left to right. In B1==A1 the
    // second equals sign is the formula's own.
    sheet_each_cell(book.sheet(), whole_sheet, [&](const Cell *cell) {
        text += (text.empty() ? "" : " ") + std::string(cell_name(cell)) + "=" + cell_get_entered_text(cell);
    });
    return text;
}

TEST(SheetEdit, MovesColumnsAndRowsWithTheirReaders)
{
    // Lines go in before pos: with pos 1 and count 2, row 2 becomes row 4 and =A2 reads =A4. In
    // the last case columns 250 to 255 are pushed past the edge, so both references end as #REF!.
    struct {
        const char *what, *before;
        bool is_cols, is_insert;
        int pos, count;
        const char *then;
    } const cases[] = {
        {"rows come in", "1 | =A2\n2 | =A1\n=A1+A2", false, true, 1, 2, "A1=1 B1==A4 A4=2 B4==A1 A5==A1+A4"},
        {"columns come in", "1 | 2 | =A1+B1", true, true, 1, 3, "A1=1 E1=2 F1==A1+E1"},
        {"rows go away", "1 | =A2\n2 | =A3\n3 | =B1", false, false, 1, 1, "A1=1 B1==#REF! A2=3 B2==B1"},
        {"the last column goes away", "1 | =IV1", true, false, 255, 1, "A1=1 B1==#REF!"},
        {"columns at the edge come in", "1 | =IV1 | =IU1", true, true, 250, 6, "A1=1 B1==#REF! C1==#REF!"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        TestBook book(c.before);
        const std::string before = snapshot(book.wb);
        OwnedRelocationUndo undo, reverse;
        auto *edit = c.is_cols     ? c.is_insert ? sheet_insert_cols : sheet_delete_cols
                     : c.is_insert ? sheet_insert_rows
                                   : sheet_delete_rows;
        EXPECT_EQ(edit(book.sheet(), c.pos, c.count, {}, &undo, nullptr), Outcome::DONE);
        EXPECT_EQ(contents(book), c.then);
        workbook_recalc(book.wb);
        // Taking back a deletion would also need the deleted cells, which the test doesn't keep.
        if (!c.is_insert)
            continue;
        auto *back = c.is_cols ? sheet_delete_cols : sheet_delete_rows;
        EXPECT_EQ(back(book.sheet(), c.pos, c.count, {}, &reverse, nullptr), Outcome::DONE);
        // The inserted lines must be out again first, so that the cells stand where the undo knew
        // them. Deleting alone can't turn #REF! back into =IV1; the undo does. What went into
        // reverse is dropped.
        dependents_unrelocate(std::move(undo));
        workbook_recalc(book.wb);
        EXPECT_EQ(snapshot(book.wb), before);
    }
}

// Runs that come or go together leave what they leave one after the other.
TEST(SheetEdit, MovesAroundSeveralRunsAtOnce)
{
    const char *const cells =
        "1 | =$A$3 | =SUM(A1:A3) | =SUM(A2:A9)\n2 | =A4 | =SUM(A5:A7) | =SUM(A:A)\n3 | =A9\n"
        "4 | =B1 | =SUM(4:5)\n5 | =A6+A8\n6 | =A7\n7 | =SUM(C6:C9) | 1 | =A10\n8\n9 | =B2 | =A1\n10 | =B9";
    for (const bool is_cols : {false, true}) {
        SCOPED_TRACE(is_cols);
        // What follows several runs moves by the sum of those before it: with rows 2, 3, 5 and 8
        // gone, row 10 becomes row 6.
        const ColRowShift deletion(is_cols, false,
                                   is_cols ? ColRowIndexList{{0, 0}, {2, 2}} : ColRowIndexList{{1, 2}, {4, 4}, {7, 7}});
        for (const ColRowShift &shift : {deletion, deletion.reverse()}) {
            SCOPED_TRACE(shift.is_insert);
            std::string results[2];
            for (const bool together : {false, true}) {
                TestBook book(cells);
                Sheet *sheet = book.sheet();
                const Range merged = {{1, 8}, {2, 9}}, bold = {{1, 3}, {2, 8}};
                sheet_merge_add(sheet, &merged, false, nullptr);
                QdlStyle *style = mstyle_new();
                mstyle_set_font_bold(style, true);
                sheet_apply_style(sheet, &bold, style);
                // When rows go, the comment on B5 goes with its row, while the one on D7 moves up.
                for (const CellPos &pos : {CellPos{1, 4}, CellPos{3, 6}})
                    cell_set_comment(sheet, &pos, nullptr, "here");
                OwnedRelocationUndo undo;
                if (together)
                    EXPECT_FALSE(refused(sheet_shift(sheet, shift, {}, &undo, nullptr)));
                else
                    shift.each_run([&](int first, int count) {
                        // The count can be negative for a deletion, so its size is used. A run
                        // includes both ends: two rows from 1 are {1, 2}. The runs must come with
                        // positions that are right after the steps before them.
                        const ColRowIndex run = {first, first + std::abs(count) - 1};
                        EXPECT_FALSE(
                            refused(sheet_shift(sheet, {is_cols, shift.is_insert, {run}}, {}, &undo, nullptr)));
                    });
                for (const CellPos &pos : {CellPos{0, 3}, CellPos{1, 5}}) { // do its readers still hear of it?
                    // A new value reaches its readers through the links that the shift left
                    // behind. A link to the old place would leave an old result in the snapshot.
                    Cell *cell = sheet_cell_fetch(sheet, pos.col, pos.row);
                    cell_set_value(cell, value_new_int(100));
                    cell_queue_recalc(cell);
                }
                workbook_recalc(book.wb);
                results[together] = snapshot(book.wb);
            }
            EXPECT_EQ(results[true], results[false]);
        }
    }
}

// Then two ranges are one, and nobody may be entered there a second time.
TEST(SheetEdit, RangesThatGrowToTheEdgeMeetWholeColumnsAndRows)
{
    for (const bool is_cols : {false, true}) {
        SCOPED_TRACE(is_cols);
        // An insertion at 1 stretches A1:IU1 to A1:IV1, which the other formula reads already and
        // can't outgrow; with rows, A1:A65535 becomes A1:A65536. The formulas stand before the
        // insertion, so they keep their places.
        TestBook book(is_cols ? "1\n=SUM(A1:IU1)\n=SUM(A1:IV1)" : "1 | =SUM(A1:A65535) | =SUM(A1:A65536)");
        Sheet *sheet = book.sheet();
        OwnedRelocationUndo undo;
        (is_cols ? sheet_insert_cols : sheet_insert_rows)(sheet, 1, 1, {}, &undo, nullptr);
        const Cell *read = book.cell("A1");
        EXPECT_EQ(cell_collect_deps(read).size(), 2u);
        for (const char *reader : is_cols ? std::array{"A2", "A3"} : std::array{"B1", "C1"})
            sheet_cell_remove(sheet, book.cell(reader), false);
        // A reader entered twice would be taken out once and leave an entry behind.
        EXPECT_TRUE(cell_collect_deps(read).empty());
    }
}

TEST(SheetEdit, KeepsTheRecordsOfColumns)
{
    TestBook book("1 | 2 | 3");
    Sheet *sheet = book.sheet();
    sheet_col_fetch(sheet, 2)->size_pts = 99;
    // Column 253 would become 256, one past the last, so this text is lost in the insertion.
    sheet_cell_set_text(sheet_cell_fetch(sheet, 253, 0), "falls off", nullptr);
    OwnedRelocationUndo undo;
    sheet_insert_cols(sheet, 1, 3, {}, &undo, nullptr);
    EXPECT_EQ(sheet_col_get(sheet, 5)->size_pts, 99);
    EXPECT_EQ(sheet_col_get(sheet, 5)->pos, 5);
    // Column 2 now lies among the inserted columns 1 to 3, which have no records yet.
    EXPECT_EQ(sheet_col_get(sheet, 2), nullptr);
    EXPECT_EQ(sheet->cols.max_used, 5);
    sheet_delete_cols(sheet, 0, 2, {}, &undo, nullptr);
    EXPECT_EQ(sheet_col_get(sheet, 3)->size_pts, 99);
    EXPECT_EQ(sheet->cols.max_used, 3);
    EXPECT_EQ(contents(book), "C1=2 D1=3");
}

// What was deleted is gone with its looks, also where nothing moves up; the rest stays.
TEST(SheetEdit, DeletesLooksWithTheCells)
{
    // In the first two cases the deletion ends at the edge, as 3 + 253 = 256, and the looks lie
    // before it. With rows 100 to 49999 deleted, 15536 rows follow, fewer than went, so moving
    // them up doesn't write over everything that must be cleared.
    const struct {
        const char *what;
        Range bold, merged;
        bool is_cols;
        int pos, count;
        bool stays;
    } cases[] = {
        {"columns up to the edge", {{0, 0}, {2, 0}}, {{0, 2}, {1, 2}}, true, 3, 253, true},
        {"rows up to the edge", {{0, 0}, {2, 0}}, {{0, 2}, {1, 2}}, false, 4, 65532, true},
        {"the last column, merged", {{255, 0}, {255, 5}}, {{255, 0}, {255, 1}}, true, 255, 1, false},
        {"more rows than follow", {{0, 100}, {9, 49999}}, {{0, 200}, {1, 201}}, false, 100, 49900, false},
        {"more columns than follow", {{100, 0}, {101, 1}}, {{100, 0}, {101, 1}}, true, 0, 200, false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        TestBook book("1");
        Sheet *sheet = book.sheet();
        const std::string plain = snapshot(book.wb);
        sheet_merge_add(sheet, &c.merged, false, nullptr);
        QdlStyle *style = mstyle_new();
        mstyle_set_font_bold(style, true);
        sheet_apply_style(sheet, &c.bold, style);
        const std::string before = snapshot(book.wb);
        OwnedRelocationUndo undo;
        (c.is_cols ? sheet_delete_cols : sheet_delete_rows)(sheet, c.pos, c.count, {}, &undo, nullptr);
        // Deleting from column 0 takes the 1 in A1 too. Typed in again, it leaves just the looks
        // to compare.
        if (c.pos == 0)
            sheet_cell_set_text(sheet_cell_fetch(sheet, 0, 0), "1", nullptr);
        EXPECT_EQ(snapshot(book.wb), c.stays ? before : plain);
    }
}

TEST(SheetEdit, RefusesToCutArrayFormulas)
{
    TestBook book("1");
    // The arrays stand at B2:D4 and IS2:IV2. Edits that would part one are refused and must change
    // nothing, while a row that goes in above both moves them whole, to B3:D5 and IS3:IV3.
    cell_set_array_formula(book.sheet(), 1, 1, 3, 3, qdl_expr_new_constant(value_new_int(1)));
    cell_set_array_formula(book.sheet(), 252, 1, 255, 1, qdl_expr_new_constant(value_new_int(1)));
    const std::string before = snapshot(book.wb);
    OwnedRelocationUndo undo;
    EXPECT_TRUE(refused(sheet_insert_cols(book.sheet(), 2, 1, {}, &undo, nullptr)));
    EXPECT_TRUE(refused(sheet_delete_rows(book.sheet(), 0, 2, {}, &undo, nullptr)));
    EXPECT_TRUE(refused(sheet_insert_cols(book.sheet(), 254, 2, {}, &undo, nullptr))); // it stands across the insertion
    EXPECT_TRUE(refused(sheet_insert_cols(book.sheet(), 10, 2, {}, &undo, nullptr)));  // half of it would fall off
    EXPECT_EQ(snapshot(book.wb), before);
    EXPECT_FALSE(refused(sheet_insert_rows(book.sheet(), 1, 1, {}, &undo, nullptr)));
    EXPECT_TRUE(cell_is_array(book.cell("D5")));
}

TEST(SheetEdit, MovesARangeOntoOtherCells)
{
    TestBook book("1 | 2 | 3\n=A1 | =B1 | =C1\n=SUM(A1:B1) | =$A$1");
    const std::string before = snapshot(book.wb);
    Sheet *sheet = book.sheet();
    OwnedRelocationUndo undo;
    // The target B1:C1 overlaps the origin and covers C1. Readers of A1 and B1 follow their cells,
    // but =C1 loses its own and becomes #REF!.
    const QdlExprRelocateInfo move = {
        .origin = {{0, 0}, {1, 0}}, .origin_sheet = sheet, .target_sheet = sheet, .col_offset = 1};
    sheet_move_range(&move, nullptr, &undo, nullptr);
    EXPECT_EQ(contents(book), "B1=1 C1=2 A2==B1 B2==C1 C2==#REF! A3==sum(B1:C1) B3==$B$1");
    workbook_recalc(book.wb);
    EXPECT_EQ(book.value("A3"), "3");

    const QdlExprRelocateInfo back = {
        .origin = {{1, 0}, {2, 0}}, .origin_sheet = sheet, .target_sheet = sheet, .col_offset = -1};
    OwnedRelocationUndo reverse;
    sheet_move_range(&back, nullptr, &reverse, nullptr);
    sheet_cell_set_text(sheet_cell_fetch(sheet, 2, 0), "3", nullptr); // the command keeps what was overwritten
    dependents_unrelocate(std::move(undo));
    workbook_recalc(book.wb);
    EXPECT_EQ(snapshot(book.wb), before);
}

TEST(SheetEdit, MovesARangeToAnotherSheet)
{
    TestBook book("[One]\n1 | =A1 | =B1\n[Two]\n | | =A1");
    Sheet *one = book.sheet("One"), *two = book.sheet("Two");
    OwnedRelocationUndo undo;
    const QdlExprRelocateInfo move = {
        .origin = {{0, 0}, {1, 0}}, .origin_sheet = one, .target_sheet = two, .col_offset = 2, .row_offset = 2};
    sheet_move_range(&move, nullptr, &undo, nullptr);
    workbook_recalc(book.wb);
    EXPECT_EQ(book.cell("One!A1"), nullptr);
    // The formula and the cell it reads moved together, so the reference needs no sheet; One!C1
    // stayed behind and must name the other one.
    EXPECT_EQ(book.cell("Two!D3")->base.expression->ref.sheet, nullptr);
    EXPECT_EQ(book.value("Two!D3"), "1");
    EXPECT_EQ(book.cell("One!C1")->base.expression->ref.sheet, two);
    // The value has to pass through Two!D3 to reach One!C1 on the other sheet.
    cell_set_value(book.cell("Two!C3"), value_new_int(8));
    cell_queue_recalc(book.cell("Two!C3"));
    workbook_recalc(book.wb);
    EXPECT_EQ(book.value("One!C1"), "8");

    // Half of it falls off the edge.
    const QdlExprRelocateInfo off = {
        .origin = {{2, 2}, {3, 2}}, .origin_sheet = two, .target_sheet = two, .col_offset = 252};
    sheet_move_range(&off, nullptr, &undo, nullptr);
    EXPECT_EQ(book.value("Two!IU3"), "8");
    // C3:D3 goes to columns 254 and 255, which are IU and IV; C1 is the third cell.
    EXPECT_EQ(two->cells.count, 3u);
}

// After each edit, what was brought up to date is what a complete recalculation finds, and the undo brings all back.
TEST(SheetEdit, ComesBackFromRandomEdits)
{
    // The fixed seed gives the same numbers on each run.
    std::mt19937 random(5);
    const auto upto = [&](int n) { return int(random() % n); };
    // References that aren't just cells nearby. They stand below what they read.
    const char *const others[] = {"=SUM(B3:B65536)",  "=SUM(A1:A65536)",    "=SUM($C2:$IV4)",
                                  "=SUM(A6:IV6)",     "=SUM(A1:C9 B2:F20)", "=SUM(zone)",
                                  "=SUM(zone A2:F3)", "=E65536+IV2",        "=zone"};
    for (int round = 0; round < 40; ++round) {
        SCOPED_TRACE(round);
        TestBook book;
        Sheet *sheet = book.sheet();
        ParsePos everywhere = {{0, 0}, nullptr, book.wb}, here;
        parse_pos_init_sheet(&here, sheet);
        expr_name_add(&everywhere, "zone", qdl_expr_parse_str_simple("$B$2:$D$5", &here), nullptr, true);
        for (const char *text : others)
            sheet_cell_set_text(sheet_cell_fetch(sheet, 10 + upto(2), 22 + upto(40)), text, nullptr);
        for (int i = 0; i < 120; ++i) {
            const int col = upto(6), row = upto(20), above = row ? upto(row) : 0;
            const char *const marks[] = {"%c%d", "$%c%d", "%c$%d", "$%c$%d"};
            std::string text = std::to_string(upto(100));
            // Row 0 has nothing above it and gets a number; elsewhere three in four are formulas
            // on average. They read strictly higher rows, so no circle arises.
            if (row && upto(4)) {
                text = "=" + text_printf(marks[upto(4)], 'A' + upto(6), above + 1);
                if (upto(2))
                    text = "=SUM(" + text.substr(1) + ":" + text_printf(marks[upto(4)], 'A' + upto(6), upto(row) + 1) +
                           ")/16";
            }
            sheet_cell_set_text(sheet_cell_fetch(sheet, col, row), text.c_str(), nullptr);
        }
        workbook_recalc(book.wb);
        const std::string before = snapshot(book.wb);
        // If an edit failed to queue a reader or linked it wrongly, queueing everything gives
        // another snapshot than the partial recalculation.
        const auto is_up_to_date = [&] {
            workbook_recalc(book.wb);
            const std::string found = snapshot(book.wb);
            workbook_queue_all_recalc(book.wb);
            workbook_recalc(book.wb);
            return snapshot(book.wb) == found;
        };

        const int pos = upto(6), count = 1 + upto(3);
        OwnedRelocationUndo undo, reverse;
        if (round % 4 == 3) {
            sheet_delete_rows(sheet, pos, count, {}, &undo, nullptr);
            EXPECT_TRUE(is_up_to_date());
            continue;
        }
        if (round % 4 == 0) {
            sheet_insert_rows(sheet, pos, count, {}, &undo, nullptr);
            EXPECT_TRUE(is_up_to_date());
            sheet_delete_rows(sheet, pos, count, {}, &reverse, nullptr);
        } else if (round % 4 == 1) {
            sheet_insert_cols(sheet, pos, count, {}, &undo, nullptr);
            EXPECT_TRUE(is_up_to_date());
            sheet_delete_cols(sheet, pos, count, {}, &reverse, nullptr);
        } else { // a block moves to where nothing is
            // The block ends at H14 at the latest, so 20 columns and 30 rows further it meets no
            // cells, not even the formulas in K and L.
            const Range block = {{pos, pos}, {pos + upto(3), pos + upto(9)}};
            const QdlExprRelocateInfo move = {
                .origin = block, .origin_sheet = sheet, .target_sheet = sheet, .col_offset = 20, .row_offset = 30};
            sheet_move_range(&move, nullptr, &undo, nullptr);
            workbook_recalc(book.wb);
            QdlExprRelocateInfo back = {.origin = block,
                                        .origin_sheet = sheet,
                                        .target_sheet = sheet,
                                        .col_offset = -move.col_offset,
                                        .row_offset = -30};
            // Now the origin is where the block went: C3 becomes W33.
            range_translate(&back.origin, move.col_offset, 30);
            sheet_move_range(&back, nullptr, &reverse, nullptr);
        }
        // =E65536+IV2 loses a cell off the edge when rows or columns come in. The opposite edit
        // can't bring the reference back, but the undo can.
        dependents_unrelocate(std::move(undo));
        EXPECT_TRUE(is_up_to_date());
        EXPECT_EQ(snapshot(book.wb), before);
    }
}
