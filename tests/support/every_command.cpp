/*
 * Keeps a table of commands, each a title with a function that carries the command out on a
 * workbook. The functions name fixed cells, so they fit the texts in command_contents together
 * with what fill_for_commands adds: fill the book first, then run an entry. Helpers turn written
 * places into selections, clipboard contents and values. For the analysis command there is a small
 * tool of its own, list_engine, which run_tool starts with a chosen kind of output. Whoever
 * changes the contents or the filling must look through the entries that use those cells.
 */
#include "support/every_command.h"

#include "core/command/cmd_cell.h"
#include "core/command/cmd_colrow_size.h"
#include "core/command/cmd_comment.h"
#include "core/command/cmd_fill.h"
#include "core/command/cmd_fill_template.h"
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
#include "core/command/cmd_shuffle.h"
#include "core/command/cmd_sort.h"
#include "core/command/cmd_what_if.h"
#include "core/command/cmd_workbook.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/io/cmd_context.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/merge.h"
#include "core/sheet/print_info.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/sort.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/summary.h"
#include "core/workbook/workbook.h"
#include "support/command_input.h"

// Either part can be left out: a null style or null borders goes to the command in its place.
void format(TestBook &book, bool has_style, bool has_borders)
{
    QdlStyle *style = has_style ? mstyle_new() : nullptr;
    if (style)
        mstyle_set_font_italic(style, true);
    StyleBorder *borders[STYLE_BORDER_EDGE_MAX] = {};
    // Fetched in either case, so the reference is given back below when the command is not to get
    // the borders.
    borders[STYLE_BORDER_BOTTOM] = style_border_fetch(STYLE_BORDER_THIN, style_color_black(), STYLE_BORDER_HORIZONTAL);
    if (!has_borders)
        style_border_unref(borders[STYLE_BORDER_BOTTOM]);
    cmd_selection_format(book.wbc, style, has_borders ? borders : nullptr, nullptr);
}

// Looked up anew at the time of the call, because the commands on objects want the object and not
// its cell.
static SheetObject *comment_at(const TestBook &book, const char *place)
{
    const CellPos pos = area(place).start;
    return cell_has_comment_pos(book.sheet(), &pos);
}

// An empty text is passed on as it is; that is how the entry "Clearing comment of Data!B1" is
// made.
void comment(TestBook &book, const char *place, const char *text)
{
    const CellPos pos = area(place).start;
    cmd_set_comment(book.wbc, book.sheet(), &pos, text);
}

// A small analysis tool: three wide columns of texts, with a comment, over whatever was there.
static Outcome list_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step, std::string *descriptor)
{
    // The output's place travels from step to step in dao. Steps that are not listed have nothing
    // to do here and report success.
    switch (step) {
    case ENGINE_STEP_SIZE_OUTPUT:
        // Must agree with the + 2 in the formatting step and with the nine cells of the computing
        // step.
        dao->cols = dao->rows = 3;
        return Outcome::DONE;
    case ENGINE_STEP_DESCRIBE:
        *descriptor = "Listing";
        return Outcome::DONE;
    case ENGINE_STEP_PREPARE_OUTPUT:
        // A new sheet joins the workbook of the control, a new workbook is made with one sheet to
        // write on. For the other two kinds run_tool has already set the sheet.
        if (dao->kind == DAO_NEW_SHEET || dao->kind == DAO_NEW_WORKBOOK)
            dao->sheet = workbook_sheet_add(dao->kind == DAO_NEW_SHEET ? wb_control_workbook(dao->wbc) : workbook_new(),
                                            nullptr, false);
        return Outcome::DONE;
    case ENGINE_STEP_FORMAT_OUTPUT: {
        // The end is inclusive: a start at B1, column 1 and row 0, gives B1:D3.
        const Range r = {{dao->start_col, dao->start_row}, {dao->start_col + 2, dao->start_row + 2}};
        // Asked before anything is cleared, so that a refusal leaves the cells as they were. From
        // A4 the range is A4:C6, which holds the merged A4:C5 whole and so does not split it.
        if (sheet_range_splits_region(dao->sheet, &r, nullptr, QDL_CMD_CONTEXT(dao->wbc)))
            return Outcome::REFUSED;
        // Merges go as well; otherwise the texts written from A4 on would land in cells that A4:C5
        // covers.
        sheet_clear_region(dao->sheet, r.start.col, r.start.row, r.end.col, r.end.row,
                           CLEAR_VALUES | CLEAR_FORMATS | CLEAR_COMMENTS | CLEAR_MERGES | CLEAR_RECALC_DEPS, nullptr);
        return Outcome::DONE;
    }
    case ENGINE_STEP_COMPUTE: {
        // Runs row by row: i = 5 gives the third column of the second row.
        for (int i = 0; i < 9; ++i)
            sheet_cell_set_text(sheet_cell_fetch(dao->sheet, dao->start_col + i % 3, dao->start_row + i / 3),
                                "a text that needs a wide column", nullptr);
        const CellPos corner = {dao->start_col, dao->start_row};
        cell_set_comment(dao->sheet, &corner, nullptr, "made by a tool");
        // The answer comes after the texts and the comment have been written, so a failing run has
        // already changed the sheet.
        return done_if(!*static_cast<bool *>(specs)); // whether it fails
    }
    default:
        return Outcome::DONE;
    }
}

// The place is read only for output into the book's own sheet; for a new sheet or workbook it may
// be null. The caller gets the shared dao back and can see from it where the output went.
std::shared_ptr<AnalysisOutput> run_tool(TestBook &book, AnalysisOutputKind kind, const char *place, bool fails)
{
    auto dao = std::make_shared<AnalysisOutput>();
    dao->kind = kind;
    if (kind == DAO_RANGE || kind == DAO_IN_PLACE) {
        dao->sheet = book.sheet();
        dao->start_col = area(place).start.col;
        dao->start_row = area(place).start.row;
    }
    // The flag arrives in list_engine as the untyped specs and is cast to bool there, so the two
    // types must change together.
    cmd_analysis_tool(book.wbc, dao, std::make_shared<bool>(fails), list_engine);
    return dao;
}

// Swaps what was entered and not the results. The first text is kept in a string of its own, since
// its cell is overwritten before the other cell receives it.
static void exchange(Sheet *sheet, const char *one, const char *other)
{
    Cell *a = sheet_cell_fetch(sheet, area(one).start.col, area(one).start.row);
    Cell *b = sheet_cell_fetch(sheet, area(other).start.col, area(other).start.row);
    const std::string text = cell_get_entered_text(a);
    sheet_cell_set_text(a, cell_get_entered_text(b).c_str(), nullptr);
    sheet_cell_set_text(b, text.c_str(), nullptr);
}

// The functions capture nothing, so they turn into plain pointers and the table can be constant.
// Columns and rows given as numbers count from 0, with the number of them after the first: 3 and
// 253 delete columns 3 to 255, which are D to IV, and 2 and 1 insert one row before row 3.
static constexpr EveryCommand commands[] = {
    {"Typing \"30\" in Data!A2", [](TestBook &book) { book.type("A2", "30"); }},
    {"Typing \"5\" in Data!D2", [](TestBook &book) { book.type("D2", "5"); }}, // only a comment was there
    {"Typing \"=A1*100\" in Data!C1", [](TestBook &book) { book.type("C1", "=A1*100"); }},
    {"Typing \"=A1\"",
     [](TestBook &book) {
         select(book, {"A2:B3", "E1"});
         cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "=A1", false);
     }},
    {"Typing \"=A1:A2*2\"",
     [](TestBook &book) {
         // Two cells are selected for a formula over two cells. Unlike in the entry before, the
         // last argument is true.
         select(book, {"E1:E2"});
         cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "=A1:A2*2", true);
     }},
    {"Clearing contents in Data!C2, Dat...",
     [](TestBook &book) {
         // Selected in the order in which the title lists them; the title is cut short in the
         // second area.
         select(book, {"C2", "A1:B1"});
         cmd_selection_clear(book.wbc, CLEAR_VALUES);
     }},
    {"Clearing all in Data!A1:D2",
     [](TestBook &book) {
         // Takes in the comments at B1 and D2 and the upper row of the bold B2:C3, so the three
         // kinds of clearing each have something to clear.
         select(book, {"A1:D2"});
         cmd_selection_clear(book.wbc, CLEAR_VALUES | CLEAR_FORMATS | CLEAR_COMMENTS);
     }},
    {"Changing format of Data!B1:C3",
     [](TestBook &book) {
         // Only part of this is bold beforehand: B2:C3 is, B1:C1 is not.
         select(book, {"B1:C3"});
         format(book, true, true);
     }},
    {"Merge and Center Data!A1:D2",
     [](TestBook &book) { cmd_merge_cells(book.wbc, book.sheet(), {area("A1:D2")}, true); }},
    {"Merging Data!A4:D6", [](TestBook &book) { cmd_merge_cells(book.wbc, book.sheet(), {area("A4:D6")}, false); }},
    {"Unmerging Data!A4:A5", [](TestBook &book) { cmd_unmerge_cells(book.wbc, book.sheet(), {area("A4:A5")}); }},
    {"Pasting into B6",
     [](TestBook &book) {
         // Four columns and two rows from B6 reach E7, over the formula and comment in B6 and the
         // 7 in C6.
         copy(book, "A1:D2");
         paste(book, "B6");
     }},
    {"Pasting into D2", // a comment over a comment
     [](TestBook &book) {
         copy(book, "B1");
         paste(book, "D2", PASTE_COMMENTS);
     }},
    {"Pasting into A1:C2",
     [](TestBook &book) {
         // One cell is the source for six. A7 holds 100, so adding turns the 12 in A1 into 112.
         copy(book, "A7");
         paste(book, "A1:C2", PASTE_CONTENT | PASTE_OPER_ADD);
     }},
    {"Moving Data!A1:B2",
     [](TestBook &book) {
         // Source and target overlap: the cells land on B2:C3, and B2 belongs to both.
         cut(book, "A1:B2");
         paste(book, "B2");
     }},
    {"Moving Data!A1:D2",
     [](TestBook &book) {
         cut(book, "A1:D2");
         // Built by hand because paste() stays on book.sheet(). The formulas on Other refer to the
         // cells that move, and two of them stand in the target, B1:E2.
         const PasteTarget pt = {book.sheet("Other"), area("B1"), PASTE_ALL};
         cmd_paste(book.wbc, &pt);
     }},
    {"Shift rows 1:2", [](TestBook &book) { cmd_shift_rows(book.wbc, book.sheet(), 1, 0, 1, 3); }},
    {"Shift column D", [](TestBook &book) { cmd_shift_cols(book.wbc, book.sheet(), 3, 3, 0, 2); }},
    {"Copy down",
     [](TestBook &book) {
         // The offset points at the source: no column aside and one row up, so C3 is filled from
         // C2.
         select(book, {"C3"});
         cmd_copyrel(book.wbc, 0, -1, "Copy down");
     }},
    {"Autofilling A3:C4",
     [](TestBook &book) { cmd_autofill(book.wbc, book.sheet("Other"), true, 0, 0, 3, 2, 2, 3, false); }},
    {"Text (Data!A1) to Columns (Data!A1:B1)",
     [](TestBook &book) {
         // The region is two cells wide but has content only for the second, column 1 of row 0,
         // which is B1 in the target.
         CellRegion *region = cellregion_new(nullptr);
         region->cols = 2;
         region->rows = 1;
         region->content.push_back({1, 0, nullptr, "=3*3"});
         const Range source = area("A1"), target = area("A1:B1");
         cmd_text_to_columns(book.wbc, &source, book.sheet(), &target, book.sheet(), region);
     }},
    {"Setting comment of Data!A1", [](TestBook &book) { comment(book, "A1", "why?"); }},
    {"Setting comment of Data!B1", [](TestBook &book) { comment(book, "B1", "now"); }},
    {"Clearing comment of Data!B1", [](TestBook &book) { comment(book, "B1", ""); }},
    {"Delete Object", [](TestBook &book) { cmd_objects_delete(book.wbc, {comment_at(book, "B1")}, nullptr); }},
    {"Move Object",
     [](TestBook &book) {
         // Objects and anchors are lists that go together, here one of each.
         SheetObjectAnchor anchor;
         anchor.cell_bound = area("F5:G6");
         cmd_objects_move(book.wbc, {comment_at(book, "B1")}, {anchor}, false, "Move Object");
     }},
    {"Push Object to the Back",
     [](TestBook &book) {
         // The list must not be empty; the three comments from fill_for_commands see to that.
         cmd_object_raise(book.wbc, {book.sheet()->sheet_objects.front()}, CMD_OBJECT_PUSH_TO_BACK);
     }},
    {"Inserting 2 columns before B", [](TestBook &book) { cmd_insert_cols(book.wbc, book.sheet(), 1, 2); }},
    {"Inserting 1 row before 3", [](TestBook &book) { cmd_insert_rows(book.wbc, book.sheet(), 2, 1); }},
    {"Deleting columns A:C", [](TestBook &book) { cmd_delete_cols(book.wbc, book.sheet(), 0, 3); }},
    {"Deleting rows 1:2", [](TestBook &book) { cmd_delete_rows(book.wbc, book.sheet(), 0, 2); }},
    {"Deleting columns D:IV", [](TestBook &book) { cmd_delete_cols(book.wbc, book.sheet(), 3, 253); }},
    {"Inserting 65533 rows before 4", [](TestBook &book) { cmd_insert_rows(book.wbc, book.sheet(), 3, 65533); }},
    {"Setting width of columns A, C, E, G, ... to 50 pixels",
     [](TestBook &book) {
         // Six ranges of one column each, A to K with gaps, are more than the title lists.
         cmd_resize_colrow(book.wbc, book.sheet(), true, {{0, 0}, {2, 2}, {4, 4}, {6, 6}, {8, 8}, {10, 10}}, 50);
     }},
    {"Setting default height of rows to 20.00pts",
     [](TestBook &book) { cmd_colrow_std_size(book.wbc, book.sheet(), false, 20); }},
    {"Hide rows",
     [](TestBook &book) {
         // The first flag chooses columns over rows, the second showing over hiding.
         select(book, {"A2:A3"});
         cmd_selection_colrow_hide(book.wbc, false, false);
     }},
    {"Unhide columns",
     [](TestBook &book) {
         // Column F, in the middle, is the one that fill_for_commands has hidden.
         select(book, {"E1:G1"});
         cmd_selection_colrow_hide(book.wbc, true, true);
     }},
    {"Group columns B:C",
     [](TestBook &book) {
         // The area has rows and columns; the first flag makes the columns count.
         select(book, {"B1:C3"});
         cmd_selection_group(book.wbc, true, true);
     }},
    {"Ungroup rows 8:9", // selected with the row that has the button
     [](TestBook &book) {
         select(book, {"A8:A10"});
         cmd_selection_group(book.wbc, false, false);
     }},
    {"Collapse rows", [](TestBook &book) { cmd_selection_outline_change(book.wbc, false, 9, 0); }},
    {"Show row outline 0", [](TestBook &book) { cmd_global_outline_change(book.wbc, false, 0); }},
    {"Sorting A1:D2",
     [](TestBook &book) {
         cmd_sort(book.wbc, {book.sheet(), area("A1:D2"), {{0, false, false}}, true, false});
     }},
    {"Search and Replace", [](TestBook &book) { cmd_search_replace(book.wbc, book.sheet(), request("A2", "A1")); }},
    {"Merging data into Data!A1:C2",
     [](TestBook &book) {
         // Fields and data belong together by index. A6:A7 offers two records for the field A1, a
         // blank one and 100.
         std::vector<OwnedValue> fields, data;
         fields.push_back(cells(book, "A1"));
         data.push_back(cells(book, "A6:A7"));
         cmd_merge_data(book.wbc, book.sheet(), cells(book, "A1:C2"), std::move(fields), std::move(data));
     }},
    {"Goal Seek (Data!A1)",
     [](TestBook &book) { cmd_goal_seek(book.wbc, book.cell("A1"), nullptr, value_new_int(3)); }},
    {"Solver",
     [](TestBook &book) {
         // Two runs over cells of which one is common: the older contents count.
         std::vector<OwnedRegion> before(2);
         const Range first = area("A1:A2"), second = area("A2:B2");
         // The list runs from the newest run to the oldest, so what is saved first goes to index
         // 1. It has A2 as 5, the later one has it as 1, and the sheet ends with 2: the 5 must
         // win.
         before[1].reset(cellregion_save(book.sheet(), &first));
         sheet_cell_set_value(book.cell("A2"), value_new_int(1));
         before[0].reset(cellregion_save(book.sheet(), &second));
         sheet_cell_set_value(book.cell("A2"), value_new_int(2));
         cmd_solver(book.wbc, book.sheet(), before);
     }},
    {"Shuffle Data",
     [](TestBook &book) {
         // The function does the exchange and the second argument describes it: A1:A2 in the order
         // 1, 0. The two must tell the same.
         cmd_data_shuffle(book.wbc, [&](WorkbookControl *) { exchange(book.sheet(), "A1", "A2"); },
                          {book.sheet(), {{0, 0}, {0, 1}}, true, {1, 0}});
     }},
    {"Tabulating Dependencies",
     [](TestBook &book) {
         // Braces are evaluated from left to right, so the indexes come in the order in which the
         // sheets were added.
         cmd_tabulate(book.wbc, [](WorkbookControl *wbc) {
             Workbook *wb = wb_control_workbook(wbc);
             return std::vector{workbook_sheet_add(wb, nullptr, false)->index_in_wb,
                                workbook_sheet_add(wb, nullptr, false)->index_in_wb};
         });
     }},
    {"Scenario Show",
     [](TestBook &book) {
         const std::unique_ptr<Scenario> best(scenario(book, "A1:A2"));
         // Without another value the scenario would show what is there already; now A1 goes from
         // 12 to 77.
         best->changing_cells[0].reset(value_new_int(77));
         // As if nothing had been shown yet: the undo is what was there.
         std::vector<OwnedRegion> before;
         before.push_back(scenario_show(best.get(), nullptr));
         cmd_scenario_mngr(book.wbc, book.sheet(), before);
     }},
    {"Listing", [](TestBook &book) { run_tool(book, DAO_NEW_SHEET, nullptr); }},
    {"Listing", [](TestBook &book) { run_tool(book, DAO_RANGE, "B1"); }},
    {"Listing", [](TestBook &book) { run_tool(book, DAO_IN_PLACE, "A4"); }}, // over merged cells
    {"Duplicating Data", [](TestBook &book) { cmd_clone_sheet(book.wbc, book.sheet()); }},
    {"Renaming Sheets", [](TestBook &book) { cmd_rename_sheet(book.wbc, nullptr, "Data", "Facts"); }},
    {"Delete a sheet",
     [](TestBook &book) {
         // Place 0 is Data, to which the formulas on Other refer.
         SheetReorganisation change;
         change.sheets.push_back({.place = 0, .is_deleted = true});
         cmd_reorganize_sheets(book.wbc, std::move(change));
     }},
    {"Zoom Data, Other to 150%", [](TestBook &book) { cmd_zoom(book.wbc, book.wb->sheets, 1.5); }},
    {"Changing summary info",
     [](TestBook &book) {
         // One item replaces the title "Old", the other is new.
         cmd_change_summary(book.wbc, {summary_item_new_string("title", "New"), summary_item_new_string("note", "x")});
     }},
    {"Page Setup For All Sheets",
     [](TestBook &book) {
         // No sheet is given, which stands for all of them. Data has a header of its own by then,
         // so the sheets differ beforehand.
         PrintInformation pi;
         pi.orientation = PRINT_LANDSCAPE;
         cmd_print_setup(book.wbc, nullptr, &pi);
     }},
    {"Define Name half",
     [](TestBook &book) {
         // Without a sheet the position belongs to the workbook as a whole. The expression uses
         // the name total, which must exist by now.
         ParsePos pp;
         parse_pos_init(&pp, book.wb, nullptr, 0, 0);
         cmd_define_name(book.wbc, "half", &pp, qdl_expr_parse_str_simple("total/2", &pp));
     }},
    {"Update Name total",
     [](TestBook &book) {
         // The name exists already, for Data!$A$1:$B$2, which makes this an update and not a
         // definition.
         ParsePos pp;
         parse_pos_init(&pp, book.wb, nullptr, 0, 0);
         cmd_define_name(book.wbc, "total", &pp, qdl_expr_parse_str_simple("Data!$A$7", &pp));
     }},
};

std::span<const EveryCommand> every_command()
{
    // A view of the static table, valid as long as the program runs.
    return commands;
}

// Expects the texts to be in place. Several entries rest on details here, as noted below.
void fill_for_commands(TestBook &book)
{
    Sheet *sheet = book.sheet();
    // The entries that merge A4:D6 and unmerge A4:A5 meet this area, one around it and one within
    // it.
    const Range merged = area("A4:C5"), bold = area("B2:C3");
    sheet_merge_add(sheet, &merged, false, nullptr);
    QdlStyle *style = mstyle_new();
    mstyle_set_font_bold(style, true);
    sheet_apply_style(sheet, &bold, style);
    // D2, B1 and B6, as column and row from 0. Only B6 has contents beneath its comment.
    const CellPos blank = {3, 1}, missing = {1, 0}, filled = {1, 5};
    cell_set_comment(sheet, &blank, "Ann", "only a comment");
    cell_set_comment(sheet, &missing, "Bob", "over nothing");
    cell_set_comment(sheet, &filled, nullptr, "far");
    // Rows 8 and 9 form the group; row 10, index 9, is the one that "Collapse rows" names.
    const Range group = area("A8:A9");
    sheet_colrow_group_ungroup(sheet, &group, false, true);
    colrow_set_visibility(sheet, true, false, 5, 5);
    // Differs from the 150% that the zoom entry sets.
    sheet_set_zoom_factor(sheet, 1.25, false, true);
    sheet_set_tab_color(sheet, style_color_new_i8(200, 0, 0), nullptr);
    sheet->print_info->header.left_format = "&[TAB]";
    workbook_add_summary_info(book.wb, summary_item_new_string("title", "Old"));
    ParsePos pp;
    parse_pos_init(&pp, book.wb, nullptr, 0, 0);
    expr_name_add(&pp, "total", qdl_expr_parse_str_simple("Data!$A$1:$B$2", &pp), nullptr, true);
    // Comes last, so that the formulas have their results before a command runs.
    workbook_recalc(book.wb);
}
