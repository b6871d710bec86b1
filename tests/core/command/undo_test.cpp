// Every command: what was there comes back exactly, and so does what the command did.

#include "core/command/cmd_analysis.h"
#include "core/command/cmd_cell.h"
#include "core/command/cmd_colrow_size.h"
#include "core/command/cmd_fill.h"
#include "core/command/cmd_format.h"
#include "core/command/cmd_group.h"
#include "core/command/cmd_hide.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_merge.h"
#include "core/command/cmd_move_cells.h"
#include "core/command/cmd_object_delete.h"
#include "core/command/cmd_object_move.h"
#include "core/command/cmd_object_raise.h"
#include "core/command/cmd_replace.h"
#include "core/command/cmd_sheet.h"
#include "core/command/cmd_sort.h"
#include "core/command/cmd_workbook.h"
#include "core/command/command.h"
#include "core/formula/parser.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/filter.h"
#include "core/sheet/sort.h"
#include "core/value/cell_name.h"
#include "core/workbook/workbook.h"
#include "support/command_input.h"
#include "support/every_command.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>
#include <sstream>

// Runs commands on a filled workbook and compares its whole contents, written out as text, before
// and after undo and redo. Commands are first taken one at a time, each on a fresh book, then
// strung together at random, with one text kept for each entry in the undo list. The last tests
// check that an analysis tool which fails, is refused or writes elsewhere leaves neither changes
// nor undo entries. Throughout, the newest entry is at the front of undo_commands, and the next
// one to redo at the front of redo_commands.
TEST(Undo, BringsBackWhatWasThere)
{
    for (const EveryCommand &command : every_command()) {
        SCOPED_TRACE(command.what);
        TestBook book(command_contents);
        fill_for_commands(book);
        const std::string before = snapshot(book.wb);
        // Cleared so that the flag read after the run comes from the command alone. It is cleared
        // again before undo, which must mark the workbook exactly when the command did.
        workbook_set_dirty(book.wb, false);
        command.run(book);
        const bool is_to_be_saved = workbook_is_dirty(book.wb);
        // One action has to be one entry, or the single undo below would take back only a part of
        // it.
        ASSERT_EQ(book.wb->undo_commands.size(), 1u) << testing::PrintToString(book.wbc->errors);
        EXPECT_EQ(book.wb->undo_commands.front()->descriptor, command.what);
        const std::string after = snapshot(book.wb);
        // A command that did nothing would pass all the comparisons below.
        EXPECT_NE(after, before);

        workbook_set_dirty(book.wb, false);
        command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before);
        EXPECT_EQ(workbook_is_dirty(book.wb), is_to_be_saved);
        command_redo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), after);
        // Undoes the redone command, to show that redo has stored afresh what undo needs.
        command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before);
    }
}

// Without the results of formulas: what comes out of a circle depends on where it began.
static std::string contents_of(const TestBook &book)
{
    std::istringstream facts(snapshot(book.wb));
    std::string text;
    // A line with " =" is taken for a formula and cut at its last " -> ", so "x =A1+1 -> 8" is
    // kept as "x =A1+1". Without an arrow rfind gives npos and the line stays whole.
    for (std::string fact; std::getline(facts, fact);)
        if (fact.find(" QdlFilterField ") == std::string::npos) // the buttons come back with their filter, in any order
            text += (fact.find(" =") == std::string::npos ? fact : fact.substr(0, fact.rfind(" -> "))) + "\n";
    return text;
}

// Whatever a person does one after the other: undone to the beginning, redone to the end, and undone again. What is refused
// changes nothing.
static void lead_back_through_any_history(bool has_filter)
{
    // The seed is fixed and the standard lays down the numbers of mt19937, so a failure can be met
    // again. The library's distributions would not give the same draws everywhere.
    std::mt19937 random(3);
    // Draws from 0 to n - 1; n must be above 0.
    const auto below = [&](int n) { return int(random() % unsigned(n)); };
    // Starts within A1:F9 and is 1 to most cells wide and high. The small field makes the steps
    // overlap and disturb each other.
    const auto any_area = [&](int most) {
        const CellPos start = {below(6), below(9)};
        return Range{start, {start.col + below(most), start.row + below(most)}};
    };
    const char *const texts[] = {"=A1+B2", "=$A1+B$2", "=SUM(A1:C4)", "text", "17", "=Other!A1", "=total", ""};
    const SheetClearFlags clearings[] = {CLEAR_VALUES, CLEAR_FORMATS, CLEAR_COMMENTS,
                                         CLEAR_VALUES | CLEAR_FORMATS | CLEAR_COMMENTS};
    // PASTE_ALL stands here twice to be drawn twice as often.
    const PasteFlags pastings[] = {PASTE_ALL,
                                   PASTE_ALL,
                                   PASTE_CONTENT | PASTE_TRANSPOSE,
                                   PASTE_AS_VALUE,
                                   PASTE_COMMENTS,
                                   PASTE_CONTENT | PASTE_OPER_ADD,
                                   PASTE_CONTENT | PASTE_OPER_ADD | PASTE_TRANSPOSE,
                                   PASTE_LINK,
                                   PASTE_FORMATS,
                                   PASTE_ALL | PASTE_SKIP_BLANKS,
                                   PASTE_ALL | PASTE_TRANSPOSE};

    TestBook book(command_contents);
    fill_for_commands(book);
    if (has_filter) {
        const Range table = area("A1:C7");
        // Set without a command, so the filter belongs to the starting state and is never undone.
        // Later steps then have to cope with hidden rows.
        qdl_filter_set_condition(qdl_filter_new(book.sheet(), &table), 0,
                                 qdl_filter_condition_new_single(FILTER_OP_NOT_EQUAL, value_new_int(5)), true);
    }
    // states[n] is the contents after n commands, and states[0] the start.
    std::vector<std::string> states = {contents_of(book)};
    for (int step = 0; step < 400; ++step) {
        const std::vector<Sheet *> &sheets = book.wb->sheets;
        // Takes the first sheet at least half the time, so that changes pile up there, and any
        // sheet otherwise.
        Sheet *sheet = sheets[size_t(below(2) ? below(int(sheets.size())) : 0)];
        // The focus comes before the selection, because the selection commands below work on
        // whatever sheet is in view.
        wb_view_sheet_focus(book.wbv, sheet);
        const Range range = any_area(3);
        const std::string name = range_name(&range);
        select(book, {name.c_str()});
        const std::string corner = cellpos_as_string(&wb_control_cur_sheet_view(book.wbc)->edit_pos);
        // Cases 0 and 1 share a body, as do 11 and 20, which makes typing and inserting or
        // deleting twice as likely as other steps.
        switch (below(23)) {
        case 0:
        case 1:
            book.type((sheet->name_unquoted + "!" + corner).c_str(), texts[below(std::size(texts))]);
            break;
        case 2:
            cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), texts[below(std::size(texts))], below(2));
            break;
        case 3:
            cmd_selection_clear(book.wbc, clearings[below(std::size(clearings))]);
            break;
        case 4:
            format(book, below(2), below(2));
            break;
        case 5:
            below(2) ? refused(cmd_merge_cells(book.wbc, sheet, {range}, below(2)))
                     : refused(cmd_unmerge_cells(book.wbc, sheet, {range}));
            break;
        case 6:
            copy(book, range_name(&range));
            paste(book, corner.c_str(), pastings[below(std::size(pastings))]);
            break;
        case 7: {
            const Range from = any_area(4);
            // No step deletes or renames a sheet, so Data and Other can be asked for by name. The
            // source is on the sheet in view, so the paste may go to another sheet or overlap its
            // own source.
            const PasteTarget pt = {book.sheet(below(4) ? "Data" : "Other"), {range.start, range.start}, PASTE_ALL};
            (below(2) ? cut : copy)(book, range_name(&from));
            cmd_paste(book.wbc, &pt);
            break;
        }
        case 8:
            comment(book, corner.c_str(), below(3) ? "note" : "");
            break;
        case 9:
            // The shift is -1, 0 or 1 columns, so it includes a move to nowhere and one off the
            // left edge. The other branch copies from the row above, which row 0 does not have.
            below(2) ? refused(cmd_shift_rows(book.wbc, sheet, range.start.col, range.start.row, range.end.row,
                                              below(3) - 1))
                     : refused(cmd_copyrel(book.wbc, 0, -1, "Copy down"));
            break;
        case 11:
        case 20: {
            const auto change = below(2) ? (below(2) ? cmd_insert_cols : cmd_insert_rows)
                                         : (below(2) ? cmd_delete_cols : cmd_delete_rows);
            change(book.wbc, book.sheet(below(3) ? "Data" : "Other"), below(5), 1 + below(2));
            break;
        }
        case 21: {
            // Two by two cells, of which only two are filled; "to" has the same size. The region
            // is handed to the command and not released here.
            CellRegion *region = cellregion_new(nullptr);
            region->cols = region->rows = 2;
            region->content.push_back({1, 0, nullptr, "=3*3"});
            region->content.push_back({0, 1, nullptr, "abc"});
            const Range to = {range.start, {range.start.col + 1, range.start.row + 1}};
            cmd_text_to_columns(book.wbc, &range, sheet, &to, book.sheet(below(2) ? "Other" : "Data"), region);
            break;
        }
        case 12:
            cmd_sort(book.wbc, {sheet, range, {{0, bool(below(2)), false}}, bool(below(2)), false});
            break;
        case 13:
            cmd_search_replace(book.wbc, sheet, below(2) ? request("A1", "B2") : request("7", "8"));
            break;
        case 14:
            run_tool(book, DAO_RANGE, corner.c_str());
            break;
        case 15:
            below(2) ? refused(cmd_selection_colrow_hide(book.wbc, below(2), below(2)))
                     : refused(cmd_selection_group(book.wbc, below(2), below(2)));
            break;
        case 16:
            below(2) ? refused(cmd_selection_outline_change(book.wbc, below(2), below(8), below(3)))
                     : refused(cmd_global_outline_change(book.wbc, below(2), below(3)));
            break;
        case 17:
            // The column numbers of the range serve for rows as well, and the size is -30, 0 or
            // 30.
            cmd_resize_colrow(book.wbc, sheet, below(2), {{range.start.col, range.end.col}}, below(3) * 30 - 30);
            break;
        case 18: {
            // below() cannot draw from 0 objects, as it would divide by zero.
            if (sheet->sheet_objects.empty())
                break;
            SheetObject *so = sheet->sheet_objects[size_t(below(int(sheet->sheet_objects.size())))];
            if (!IS_CELL_COMMENT(so)) // a filter's button, which nobody can select
                break;
            SheetObjectAnchor anchor;
            // A single cell. The move further down is left out if that cell already has a comment.
            anchor.cell_bound = {range.start, range.start};
            if (below(2))
                below(2) ? refused(cmd_objects_delete(book.wbc, {so}, nullptr))
                         : refused(cmd_object_raise(book.wbc, {so}, CmdObjectRaiseSelector(below(4))));
            else if (!cell_has_comment_pos(sheet, &range.start))
                cmd_objects_move(book.wbc, {so}, {anchor}, false, "Move Object");
            break;
        }
        case 19: {
            ParsePos pp;
            parse_pos_init(&pp, book.wb, nullptr, 0, 0);
            const char *meaning = below(2) ? "Data!$A$1:$C$3" : "Data!$B$2";
            below(2) ? refused(cmd_define_name(book.wbc, "total", &pp, qdl_expr_parse_str_simple(meaning, &pp)))
                     : refused(cmd_colrow_std_size(book.wbc, sheet, below(2), 20 + below(30)));
            break;
        }
        case 22: { // later steps change what it has made
            // Stops at five sheets, so that the book and its snapshots do not keep growing.
            if (sheets.size() == 5)
                break;
            SheetReorganisation change;
            change.sheets.push_back({-1}); // one that comes in
            below(2)   ? refused(cmd_clone_sheet(book.wbc, sheet))
            : below(2) ? refused(cmd_reorganize_sheets(book.wbc, std::move(change)))
                       : run_tool(book, DAO_NEW_SHEET, nullptr)->done;
            break;
        }
        case 10: { // over twice the range, in any direction
            const bool down = below(2), inverse = below(2);
            // Down from A1:B2, h is 2 and the fill ends at B4: the range itself and as much again.
            const int w = range_width(&range), h = range_height(&range);
            cmd_autofill(book.wbc, sheet, below(2), range.start.col, range.start.row, w, h,
                         range.end.col + (down ? 0 : w), range.end.row + (down ? h : 0), inverse);
            break;
        }
        }
        // A recorded command makes the undo list as long as states, which is otherwise one longer.
        // With 3 commands done there are 4 states; a fourth command brings the list to 4, and its
        // state is added. A step without an entry must have left the contents as they were.
        if (book.wb->undo_commands.size() == states.size())
            states.push_back(contents_of(book));
        else
            ASSERT_EQ(contents_of(book), states.back()) << testing::PrintToString(book.wbc->errors);
        ASSERT_EQ(book.wb->undo_commands.size() + 1, states.size());
        if (states.size() == 100)
            break; // no more are kept
    }
    // Guards against a run in which so many steps are refused that little is tested.
    ASSERT_GT(states.size(), 50u);

    // Moves one step to the neighbouring state. With 5 commands done, 4 means undo and 6 means
    // redo; a state further off would not be reached.
    const auto go = [&](size_t to) {
        const bool is_undo = to < book.wb->undo_commands.size();
        // Read before the step, which takes the entry off the front of its list.
        const std::string what = (is_undo ? book.wb->undo_commands : book.wb->redo_commands).front()->descriptor;
        is_undo ? command_undo(book.wbc) : command_redo(book.wbc);
        EXPECT_EQ(contents_of(book), states[to])
            << (is_undo ? "Undo " : "Redo ") << what << testing::PrintToString(book.wbc->errors);
        // Returned so that the caller can stop at the first difference. A fatal ASSERT cannot be
        // used in a function that returns a value.
        return contents_of(book) == states[to];
    };
    for (int round = 0; round < 2; ++round) {
        // The test comes before the decrement takes effect, so the first state asked for is the
        // last but one, and the unsigned index ends at 0 without wrapping.
        for (size_t to = states.size() - 1; to-- > 0;)
            ASSERT_TRUE(go(to));
        for (size_t to = 1; to < states.size(); ++to)
            ASSERT_TRUE(go(to));
    }
}

TEST(Undo, LeadsBackThroughAnyHistory)
{
    // A fatal failure leaves only the called function, so the run with the filter still takes
    // place after one without it has failed.
    for (const bool has_filter : {false, true})
        lead_back_through_any_history(has_filter);
}

TEST(AnalysisTool, LeavesNothingBehindWhenItFails)
{
    for (const AnalysisOutputKind kind : {DAO_NEW_SHEET, DAO_IN_PLACE}) {
        TestBook book(command_contents);
        fill_for_commands(book);
        const std::string before = snapshot(book.wb);
        // The last argument makes the tool fail. Neither the sheet it would add nor what it would
        // write in place may remain, and there must be nothing to undo.
        EXPECT_FALSE(run_tool(book, kind, "A4", true)->done);
        EXPECT_EQ(snapshot(book.wb), before);
        EXPECT_TRUE(book.wb->undo_commands.empty());
    }
}

TEST(AnalysisTool, NewWorkbookIsNoChangeOfThisOne)
{
    TestBook book(command_contents);
    const std::string before = snapshot(book.wb);
    const auto dao = run_tool(book, DAO_NEW_WORKBOOK, nullptr);
    EXPECT_TRUE(dao->done);
    // The results must really have arrived in C3 of the new workbook, or an unchanged first book
    // would prove little.
    EXPECT_NE(sheet_cell_get(dao->sheet, 2, 2), nullptr);
    EXPECT_EQ(snapshot(book.wb), before);
    EXPECT_TRUE(book.wb->undo_commands.empty());
    // The new workbook does not belong to the TestBook, so it is released here, after the last
    // look at its sheet.
    workbook_unref(dao->sheet->workbook);
}

TEST(AnalysisTool, KeepsOffLockedCells)
{
    TestBook book(command_contents);
    book.sheet()->is_protected = true;
    const std::string before = snapshot(book.wb);
    EXPECT_FALSE(run_tool(book, DAO_RANGE, "B1")->done);
    EXPECT_EQ(snapshot(book.wb), before);
    // Only B1 was given, but the message names all of B1:D3: the whole output area is checked
    // before anything is written.
    EXPECT_THAT(book.wbc->errors, testing::Contains(testing::HasSubstr("Data!B1:D3 is locked.")));
}
