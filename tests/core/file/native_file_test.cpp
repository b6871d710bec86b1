/*
 * Sends workbooks through the native XML format and back, and checks what arrives. A test builds a
 * book or writes XML by hand, turns it into bytes with saved() or document(), and reads those
 * through Opened, which keeps the workbook together with the error message. Where nothing may get
 * lost, a snapshot compares the contents, and saving once more must give the same text; text_of()
 * unpacks both sides for that. Further tests read old, odd and damaged input, and the clipboard
 * form, which carries ranges between workbooks.
 */
#include "core/command/cmd_filter_rows.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_sheet.h"
#include "core/command/cmd_workbook.h"
#include "core/file/open_save.h"
#include "core/file/xml_cell.h"
#include "core/file/xml_format.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/prefs/prefs.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/filter.h"
#include "core/sheet/merge.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/print_info.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/scenario.h"
#include "core/sheet/solver_param.h"
#include "core/style/hyperlink.h"
#include "core/workbook/selection.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/summary.h"
#include "core/workbook/workbook.h"
#include "office/uri.h"
#include "support/comma_locale.h"
#include "support/fuzz.h"
#include "support/recording_context.h"
#include "support/scratch_folder.h"
#include "support/test_book.h"

#include <gmock/gmock.h>
#include <gsf/gsf-input-gzip.h>
#include <gsf/gsf-input-memory.h>
#include <gsf/gsf-output-memory.h>

using testing::ElementsAre;
using testing::HasSubstr;

// The name matters as well as the contents, since its extension helps to decide whether the result
// is plain XML or compressed.
static std::string saved(const WorkbookView *wbv, const char *name = "book.quadrel")
{
    const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(recording_context_new().get())));
    const Ref output(gsf_output_memory_new());
    gsf_output_set_name(output.get(), name);
    quadrel_xml_write_workbook(nullptr, ioc.get(), wbv, output.get());
    EXPECT_FALSE(quadrel_io_error_occurred(ioc.get()));
    gsf_output_close(output.get());
    auto *memory = GSF_OUTPUT_MEMORY(output.get());
    // The bytes belong to the output, which goes away on return, so they are copied into the
    // string here.
    return {reinterpret_cast<const char *>(gsf_output_memory_get_bytes(memory)), size_t(gsf_output_size(output.get()))};
}

// The input gets a copy of its own, so it may outlive the string it was made from.
static Ref<GsfInput> input_of(const std::string &data)
{
    return Ref(gsf_input_memory_new_clone(reinterpret_cast<const guint8 *>(data.data()), gsf_off_t(data.size())));
}

// Gives an empty string where the data isn't gzip or can't be unpacked, so a failed save shows up
// as a text that doesn't match.
static std::string text_of(const std::string &compressed)
{
    const Ref input(gsf_input_gzip_new(input_of(compressed).get(), nullptr));
    const size_t size = input ? size_t(gsf_input_size(input.get())) : 0;
    const guint8 *data = size ? gsf_input_read(input.get(), size, nullptr) : nullptr;
    return data ? std::string(reinterpret_cast<const char *>(data), size) : "";
}

namespace
{
// A workbook as it was opened, with what the person was told.
struct Opened {
    // Failure and message are taken over before the context goes away. The recalculation comes
    // last, so that tests can look at results as well as at formulas.
    explicit Opened(const std::string &data)
    {
        core_start();
        const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(recording_context_new().get())));
        wbv = workbook_view_new(nullptr);
        wb = wb_view_workbook(wbv);
        quadrel_xml_read_workbook(nullptr, nullptr, ioc.get(), wbv, input_of(data).get());
        failed = quadrel_io_error_occurred(ioc.get());
        message = ioc->info ? error_text(ioc->info.get()) : "";
        workbook_recalc(wb);
    }
    ~Opened()
    {
        wb->file_format_level = FILE_FL_NEW; // else it joins the recent files
        workbook_unref(wb);
    }

    // Looks at the first sheet only, so it must not be called where opening left the workbook
    // without sheets.
    Cell *cell(int col, int row) const { return sheet_cell_get(wb->sheets.front(), col, row); }

    // The destructor gives up the workbook alone; the view isn't released separately.
    WorkbookView *wbv;
    Workbook *wb;
    bool failed;
    std::string message;
};
} // namespace

// A document of one sheet, in the namespace of a version.
static std::string document(const std::string &sheet, const char *uri = "http://www.quadrel.example/v10.dtd")
{
    return std::string("<?xml version=\"1.0\" encoding=\"UTF-8\"?><q:Workbook xmlns:q=\"") + uri +
           "\"><q:Sheets><q:Sheet><q:Name>One</q:Name>" + sheet + "</q:Sheet></q:Sheets></q:Workbook>";
}

TEST(NativeFile, AWorkbookComesBackAsItWent)
{
    TestBook book("[First]\n1 | 2.5 | =A1+B1 | =Second!A1\n=A1*2\n\n[Second]\n7 | R&D <x> | TRUE\n");
    Sheet *first = book.sheet("First"), *second = book.sheet("Second");
    ParsePos pp;
    parse_pos_init_sheet(&pp, second);
    expr_name_add(&pp, "foo", qdl_expr_parse_str_simple("Second!$A$1*2", &pp), nullptr, true);
    book.type("First!E1", "=Second!foo");
    // The name stands for Second!$A$1*2, and that cell holds 7.
    EXPECT_EQ(book.value("First!E1"), "14");

    sheet_col_set_size_pts(first, 0, 20, true);
    sheet_col_set_size_pts(first, 1, 20, true);
    colrow_set_visibility(first, false, false, 3, 5);
    const Range block = {{1, 3}, {2, 4}}, array = {{4, 4}, {6, 5}};
    sheet_merge_add(first, &block, false, nullptr);
    // The array fills E5:G6, three columns by two rows, just the shape of {1,2.5,3;4,5,6} and of
    // A1:C2.
    cell_set_array_formula(first, array.start.col, array.start.row, array.end.col, array.end.row,
                           qdl_expr_parse_str_simple("$A$1:$C$2*{1,2.5,3;4,5,6}", &pp));
    // Texts that look like something else, and one that no file can hold.
    const char *texts[] = {"=1+2", "007", "TRUE", "  ", "R&D <x> \"&#65;\"", "a\r\nb\tc", "", "\xc3\xa4\xe2\x82\xac"};
    for (size_t i = 0; i < std::size(texts); ++i)
        cell_set_value(sheet_cell_fetch(first, int(i), 10), value_new_string(texts[i]));
    // 0.30000000000000004 and 123456789012345678 show whether enough digits are written, and 1e100
    // and -1.5e-7 whether exponents survive.
    const double numbers[] = {0.30000000000000004, 1e100, -1.5e-7, 123456789012345678., 0.1, -0.0, 100000};
    for (size_t i = 0; i < std::size(numbers); ++i)
        cell_set_value(sheet_cell_fetch(first, int(i), 11), value_new_float(numbers[i]));
    cell_set_value(sheet_cell_fetch(first, 8, 11), value_new_error_std(nullptr, ERROR_DIV0));
    // The two numbers in brackets differ by about 5.6e-17. If the formula were saved with fewer
    // digits they could become equal, and the result would drop from about 1e292 to 0.
    book.type("First!H13", "=1.7976931348623157E308*(0.30000000000000004-0.3)");
    // This format belongs to the value itself, not to the style of its cell, so it has to be saved
    // with the value.
    Value *date = value_new_int(40000);
    value_set_fmt(date, style_format_default_date());
    cell_set_value(sheet_cell_fetch(first, 9, 11), date);
    Value *with_unit = value_new_float(2.5);
    value_set_fmt(with_unit, OwnedFormat(style_format_new_XL("0.0 \"R&D <&amp;>\"", false)).get());
    cell_set_value(sheet_cell_fetch(first, 10, 11), with_unit);

    QdlStyle *style = mstyle_new_default();
    mstyle_set_font_bold(style, true);
    mstyle_set_font_size(style, 14.5);
    mstyle_set_format_text(style, "#,##0.00;[Red]-0");
    mstyle_set_align_h(style, HALIGN_RIGHT);
    // The parts of a colour go up to 0xffff. If only the upper 8 bits were written, 1 and 2 would
    // both come back as 0.
    mstyle_set_color(style, MSTYLE_COLOR_BACK, style_color_new(1, 2, 0xffff));
    mstyle_set_border(style, MSTYLE_BORDER_REV_DIAGONAL,
                      style_border_fetch(STYLE_BORDER_DOUBLE, style_color_black(), STYLE_BORDER_DIAGONAL));
    const Range styled = {{1, 1}, {3, 8}};
    sheet_style_set_range(first, &styled, style);

    second->hide_grid = true;
    second->visibility = false;
    sheet_set_tab_color(second, style_color_new(0xffff, 0, 0), nullptr);
    sheet_set_zoom_factor(second, 1.25, false, false);
    workbook_set_1904(book.wb, true);
    workbook_iteration_tolerance(book.wb, 1e-7);
    workbook_autorecalc_enable(book.wb, false);
    summary_info_add(workbook_metadata(book.wb), summary_item_new_string("Title", "Sums & <parts>"));
    SheetView *sv = sheet_get_view(first, book.wbv);
    sv_selection_add_range(sv, 2, 2, 2, 2, 4, 4);
    // The scrolling part begins at column 1 and row 2, counted from 0, so column A and the first
    // two rows stay in place.
    const CellPos frozen = {0, 0}, unfrozen = {1, 2};
    sv_freeze_panes(sv, &frozen, &unfrozen);
    // Automatic recalculation was turned off above, so the results are brought up to date by hand
    // before they are saved and compared.
    workbook_recalc_all(book.wb);

    const std::string file = saved(book.wbv);
    const Opened again(file);
    EXPECT_EQ(again.message, "");
    EXPECT_EQ(snapshot(again.wb), snapshot(book.wb));
    EXPECT_FALSE(again.wb->sheets[1]->visibility);
    EXPECT_EQ(again.wb->iteration.tolerance, 1e-7);
    // Compared exactly, since a number that is merely close would mean that digits were lost in
    // the file.
    for (size_t i = 0; i < std::size(numbers); ++i)
        EXPECT_EQ(again.cell(int(i), 11)->value->v_float, numbers[i]);
    // The texts are compared after unpacking, so that only the XML counts and not how it was
    // compressed.
    EXPECT_EQ(text_of(saved(again.wbv)), text_of(file));
}

TEST(NativeFile, HasTheFrozenPanesOfTheFirstWindowWhereTheOtherHasNone)
{
    const TestBook book("1");
    const CellPos top = {0, 0}, below = {0, 1};
    sv_freeze_panes(sheet_get_view(book.sheet(), book.wbv), &top, &below);
    // The view that is saved is a second one without frozen panes. Those of the first must take
    // their place, with row 1 fixed and the rest scrolling from row 2.
    const Opened again(saved(workbook_view_new(book.wb)));
    EXPECT_EQ(sheet_get_view(again.wb->sheets[0], again.wbv)->unfrozen_top_left, below);
}

TEST(NativeFile, KeepsLongColumnsOfOneConstantOnceWhenReadAndWritten)
{
    const TestBook book;
    Sheet *sheet = book.sheet();
    sheet_fill(sheet, {{0, 0}, {1, 299}}, OwnedValue(value_new_int(7)).get());
    const std::string file = saved(book.wbv);
    const Opened again(file);
    // A page covers 128 rows. Each of the two columns has 300 cells, which fill two pages and
    // leave 44 over, so four pages are filled in all, both before saving and after reading.
    EXPECT_EQ(sheet->cells.filled_pages, 4u);
    EXPECT_EQ(again.wb->sheets[0]->cells.filled_pages, 4u);
    EXPECT_EQ(snapshot(again.wb), snapshot(book.wb));
    EXPECT_EQ(text_of(saved(again.wbv)), text_of(file));
}

TEST(NativeFile, NeedsNoMemoryForTheCellsOfLongColumnsOfOneConstant)
{
    CellRecords cells;
    for (int row = 0; row < 300; ++row)
        for (int col = 0; col < 3; ++col) {
            CellElement cell = {col, row, VALUE_FLOAT};
            cell.content = col == 1 && row == 200 ? "8" : "7";
            cell.expr_id = col == 2 && row == 5;
            cells.add(cell);
        }
    // A page of 128 rows needs no cells of its own if it holds one constant throughout. Column 0
    // has two such pages; column 1 loses its second to the 8 in row 200, and column 2 its first to
    // the formula in row 5. That makes four pages, and 900 - 512 = 388 cells remain.
    EXPECT_EQ(xml_count_unfilled(cells), 900u - 4 * 128);
}

TEST(NativeFile, DoesNotShowHowAWorkbookCameAbout)
{
    const auto file = [](const std::vector<Range> &bold) {
        TestBook book("1");
        for (const Range &r : bold) {
            QdlStyle *style = mstyle_new_default();
            mstyle_set_font_bold(style, true);
            sheet_style_set_range(book.sheet(), &r, style);
        }
        return text_of(saved(book.wbv));
    };
    const std::string at_once = file({{{1, 2}, {100, 400}}});
    // The first three ranges fit together without a gap into columns 1 to 100 and rows 2 to 400,
    // and the fourth lies inside them. The same area in one piece or in four must give the same
    // text.
    EXPECT_EQ(at_once, file({{{40, 2}, {100, 9}}, {{1, 2}, {39, 400}}, {{40, 10}, {100, 400}}, {{7, 7}, {8, 8}}}));
    // One more row has to show, or the texts could be equal merely because the style isn't written
    // at all.
    EXPECT_NE(at_once, file({{{1, 2}, {100, 401}}}));
}

// Others read how a computed price looks in its cell's style. Here it follows the formula again.
TEST(NativeFile, TellsOthersHowResultsLook)
{
    TestBook book;
    for (const auto &[place, text] : {std::pair("A1", "$5"), {"A2", "=A1*2"}, {"A3", "=A2*2"}, {"B1", "8"}})
        book.type(place, text);
    const std::string file = saved(book.wbv);
    std::string older = text_of(file); // which has them without saying so
    // The region is A2:A3, the cells whose look comes from their formulas. A1 isn't in it, as its
    // format was typed in.
    EXPECT_NE(older.find("startCol=\"0\" startRow=\"1\" endCol=\"0\" endRow=\"2\""), std::string::npos);
    // Takes out each occurrence of both marks, which leaves the same styles without a word on
    // where they came from.
    for (const std::string mark : {" TellsResults=\"true\"", " OfResults=\"true\""})
        for (size_t at; (at = older.find(mark)) != std::string::npos;)
            older.erase(at, mark.size());
    for (const std::string &text : {file, older}) {
        const Opened again(text);
        // A1 is $5, so A2 is 10 and A3 is 20, shown as money because A1 is.
        EXPECT_EQ(cell_get_rendered_text(again.cell(0, 2)), "$20.00");
        sheet_cell_set_text(again.cell(0, 1), "=B1*2", nullptr);
        workbook_recalc(again.wb);
        // B1 is a plain 8, so A3 is now 32 without a currency. Had the look in the file been taken
        // for the cell's own style, it would show "$32.00".
        EXPECT_EQ(cell_get_rendered_text(again.cell(0, 2)), "32");
    }
}

TEST(NativeFile, SharedAndArrayFormulasAreWrittenOnce)
{
    TestBook book("1\n2\n3");
    const ParsePos pp = {{1, 0}, book.sheet(), book.wb};
    const ParsePos array_pos = {{2, 0}, book.sheet(), book.wb};
    // One expression is put into three cells. Its reference is relative, so from B1, B2 and B3 it
    // reads the cell to the left of each.
    const OwnedExpr expr(qdl_expr_parse_str_simple("A1*2", &pp));
    for (int row = 0; row < 3; ++row)
        cell_set_expr(sheet_cell_fetch(book.sheet(), 1, row), expr.get());
    cell_set_array_formula(book.sheet(), 2, 0, 3, 1, qdl_expr_parse_str_simple("A1:B2", &array_pos));
    const std::string text = text_of(saved(book.wbv));
    // The first cell of a shared formula carries text and number, the later ones just the number.
    // An array formula stands in its corner with its size, and its other cells are written empty.
    EXPECT_THAT(text, HasSubstr("Col=\"1\" Row=\"0\" ExprID=\"1\">=A1*2<"));
    EXPECT_THAT(text, HasSubstr("Col=\"1\" Row=\"2\" ExprID=\"1\"/>"));
    EXPECT_THAT(text, HasSubstr("Col=\"2\" Row=\"0\" Rows=\"2\" Cols=\"2\">=A1:B2<"));
    EXPECT_THAT(text, HasSubstr("Col=\"3\" Row=\"1\"/>"));
    const Opened again(text);
    EXPECT_EQ(value_get_as_float(again.cell(1, 2)->value), 6);
    // The same pointer, not merely an equal formula: the cells must share one expression again
    // after reading.
    EXPECT_EQ(again.cell(1, 0)->base.expression, again.cell(1, 2)->base.expression);
    // D2 is the lower right cell of the array A1:B2, so it shows B2, which is 2*2.
    EXPECT_EQ(value_get_as_float(again.cell(3, 1)->value), 4);
}

TEST(NativeFile, OldVersionsAreRead)
{
    core_start();
    // What they don't have yet is no fault.
    const GLogLevelFlags before = g_log_set_always_fatal(GLogLevelFlags(G_LOG_LEVEL_CRITICAL | G_LOG_FATAL_MASK));
    // Each version puts the contents elsewhere: straight in the cell, in a Content element, or
    // with the array's size in the text or in attributes. In the last case the text inside the
    // Comment counts as contents, so "a" and "b" make "ab".
    static constexpr struct {
        const char *uri, *cell, *text;
    } cases[] = {
        {"http://quadrel.example/quadrel/", "<q:Cell Col='1' Row='0'>=A1\nB2</q:Cell>", "=A1"},
        {"http://quadrel.example/quadrel/v2",
         "<q:Cell Col='1' Row='0'><q:Content>={A1*2}(1,1)[0][0]</q:Content></q:Cell>", "=A1*2"},
        {"http://quadrel.example/quadrel/v3",
         "<q:Cell Col='1' Row='0'><q:Content Rows='1' Cols='1'>=A1+1</q:Content></q:Cell>", "=A1+1"},
        {"http://quadrel.example/quadrel/v4",
         "<q:Cell Col='1' Row='0' ValueType='60'><q:Content>=x</q:Content></q:Cell>", "=x"},
        {"http://www.quadrel.example/v9.dtd", "<q:Cell Col='1' Row='0'>12.5</q:Cell>", "12.5"},
        {"http://www.quadrel.example/v10.dtd",
         "<q:Cell Col='1' Row='0' ValueType='60'>a<q:Comment>b</q:Comment></q:Cell>", "ab"},
    };
    for (const auto &[uri, cell, text] : cases) {
        const Opened opened(document(std::string("<q:Cells>") + cell + "</q:Cells>", uri));
        ASSERT_NE(opened.cell(1, 0), nullptr) << cell;
        EXPECT_THAT(cell_get_entered_text(opened.cell(1, 0)), HasSubstr(text)) << cell;
    }
    g_log_set_always_fatal(before);
}

TEST(NativeFile, CellsOfOldFilesKeepWhatTheyHaveBesideContents)
{
    // The line breaks and blanks around these elements must not become contents, or A1 would hold
    // text instead of nothing.
    const std::string beside = "\n  <q:Style Format='0.00'/>\n  <q:Comment>note</q:Comment>\n";
    const Opened opened(
        document("<q:Cells>\n <q:Cell Col='0' Row='0'>" + beside +
                     "</q:Cell>\n"
                     " <q:Cell Col='1' Row='0' Rows='1' Cols='2'><q:Content>={1,2}</q:Content></q:Cell>\n"
                     " <q:Cell Col='2' Row='0'>" +
                     beside + "<q:Content>7</q:Content></q:Cell>\n</q:Cells>",
                 "http://quadrel.example/quadrel/v5"));
    // A1 has a style and a comment but no contents. C1 brings a 7, yet it also lies in the array
    // {1,2} that begins in B1, and the array wins: its second value is shown as "2.00" in the
    // cell's own format.
    for (const auto &[col, value] : {std::pair(0, ""), std::pair(2, "2.00")}) {
        const CellPos pos = {col, 0};
        const Cell *cell = opened.cell(col, 0);
        EXPECT_EQ(cell_get_rendered_text(const_cast<Cell *>(cell)), value);
        EXPECT_EQ(style_format_as_XL(mstyle_get_format(cell_get_mstyle(cell)), false), "0.00");
        EXPECT_NE(cell_has_comment_pos(opened.wb->sheets.front(), &pos), nullptr);
    }
}

TEST(NativeFile, ConstraintsOfTheSolverMayStandSideBySide)
{
    // Constraints can also be nested, each within the one before. Written side by side, as here,
    // both have to be kept, even though they are equal.
    const std::string first = "<q:Constr Lcol='1' Lrow='0' Rcol='2' Rrow='0' Type='1'/>";
    const Opened opened(document("<q:Solver TargetCol='0' TargetRow='0'>" + first + first + "</q:Solver>"));
    EXPECT_EQ(opened.wb->sheets.front()->solver_parameters->constraints.size(), 2u);
}

TEST(NativeFile, WhatIsNoWorkbookOrDamagedIsRefused)
{
    TestBook book("1 | text | =A1");
    const std::string file = saved(book.wbv), text = text_of(file);
    const struct {
        std::string data;
        const char *message;
    } cases[] = {
        {"", "The file is empty."},
        {"hello", "The file is not a Quadrel Workbook file"},
        {"<Workbook xmlns='http://other.example/'/>", "The file is not a Quadrel Workbook file"},
        {text.substr(0, text.size() / 2), "damaged"},
        {file.substr(0, file.size() / 2), "damaged"},
        {"<!DOCTYPE Workbook [<!ENTITY a 'aaaa'><!ENTITY b '&a;&a;'>]>" + text.substr(text.find('\n')),
         "a document type"},
        {"<Workbook xmlns='http://www.quadrel.example/v10.dtd'/>", "The file has no sheets."},
    };
    // Nesting is accepted where a sheet's own scenarios or constraints form a chain. These look
    // similar but stand in the wrong place or repeat the wrong element, so they have to be
    // stopped.
    static constexpr const char *no_chains[][2] = {{"<q:Objects>", "<q:Scenario>"}, // only sheets have some
                                                   {"<q:Objects><q:X><q:Sheet><q:Scenarios>", "<q:Scenario>"},
                                                   {"<q:Solver><q:Constr/>", "<q:Solver>"}};
    for (const auto &[place, element] : no_chains) {
        std::string deep = place;
        // Nothing is closed, so the parser keeps going deeper. With 60000 levels, a reader that
        // calls itself for each one could run out of stack.
        for (int i = 0; i < 60000; ++i)
            deep += element;
        EXPECT_THAT(Opened(document(deep)).message, HasSubstr("too deep")) << place;
    }
    // A gzip stream ends with four bytes of checksum and four of length. The sixth byte from the
    // end is part of the checksum, so everything can still be unpacked and only the checksum
    // disagrees.
    std::string altered = file; // its checksum tells
    altered[altered.size() - 6] ^= 1;
    const Opened damaged(altered);
    EXPECT_THAT(damaged.message, HasSubstr("may be wrong"));
    EXPECT_EQ(damaged.wb->file_format_level, FILE_FL_NEW); // Save asks for a name
    // Unlike the file with the wrong checksum, these must fail outright and leave no half-read
    // sheet behind.
    for (const auto &[data, message] : cases) {
        const Opened opened(data);
        EXPECT_TRUE(opened.failed) << data.substr(0, 60);
        EXPECT_THAT(opened.message, HasSubstr(message));
        EXPECT_TRUE(opened.wb->sheets.empty());
    }
}

TEST(NativeFile, ItemsThatMakeNoSenseAreSkipped)
{
    // Bad entries stand next to good ones here, and each must be dropped or limited by itself
    // without keeping the rest from being read.
    const Opened opened(document(
        "<q:Styles><q:StyleRegion startCol='-5' startRow='0' endCol='999' endRow='3'><q:Style HAlign='77' Shade='999' "
        "Format=''><q:Font Unit='-3' Underline='9'/><q:HyperLink type='QdlHLink' "
        "target='x'/></q:Style></q:StyleRegion></q:Styles>"
        "<q:Cols DefaultSizePts='-1'><q:ColInfo No='300' Unit='3'/><q:ColInfo No='250' Unit='30' "
        "Count='99999'/></q:Cols><q:Rows DefaultSizePts='99999'><q:RowInfo No='9' Unit='5000'/>"
        "<q:RowInfo No='10' Unit='99999' Count='65536'/></q:Rows>"
        "<q:Cells><q:Cell Col='300' Row='0' ValueType='40'>1</q:Cell><q:Cell Col='0' Row='-1'>1</q:Cell>"
        "<q:Cell Col='0' Row='0' ExprID='0'/><q:Cell Col='0' Row='1' ExprID='99'/><q:Cell Col='0' Row='2' ExprID='-4'/>"
        "<q:Cell Col='0' Row='3' Rows='70000' Cols='256'>=1</q:Cell><q:Cell Col='0' Row='4' "
        "ValueType='20'>maybe</q:Cell>"
        "<q:Cell Col='0' Row='5' ValueType='40'>3</q:Cell><q:Cell Col='0' Row='6' "
        "ValueType='30'>12345678901</q:Cell></q:Cells>"
        "<q:MergedRegions><q:Merge>A8:B9</q:Merge><q:Merge>B9:C10</q:Merge></q:MergedRegions>"));
    EXPECT_FALSE(opened.failed) << opened.message;
    EXPECT_THAT(opened.message, HasSubstr("1 cell has no place on a sheet, which ends at IV65536"));
    // Rows 1 to 5 hold expression numbers that no formula was given for, an array with more rows
    // than a sheet has, and a truth value that reads "maybe". None of them leaves anything in its
    // cell.
    for (int row = 0; row < 5; ++row)
        EXPECT_TRUE(cell_is_empty(opened.cell(0, row))) << row;
    EXPECT_EQ(value_get_as_float(opened.cell(0, 5)->value), 3);
    // Too large for a 32-bit integer, and still it must arrive as the number that was written.
    EXPECT_EQ(value_get_as_float(opened.cell(0, 6)->value), 12345678901);
    // Both areas contain B9, and merged areas may not overlap, so one of them is left out.
    EXPECT_EQ(sheet_merge_get_all(opened.wb->sheets.front()).size(), 1u);
    // The entry starts at column 250 and claims 99999 columns. It has to end at the sheet's last
    // one, 255, which gets the size all the same.
    EXPECT_EQ(sheet_col_get_info(opened.wb->sheets.front(), 255)->size_pts, 30);
    EXPECT_EQ(sheet_row_get_info(opened.wb->sheets.front(), 9)->size_pts, 5000); // somebody may need that
    sheet_set_zoom_factor(opened.wb->sheets.front(), 5, false, false);
    // Tens of thousands of very high rows at five times the size make a huge sum. If it ran over,
    // it would turn up here as a negative or far too small distance.
    EXPECT_GT(sheet_colrow_get_distance_pixels(opened.wb->sheets.front(), false, 0, SHEET_MAX_ROWS), SHEET_MAX_ROWS);
}

TEST(NativeFile, SheetsOfOneNameKeepTheirContents)
{
    std::string text = document("<q:Cells><q:Cell Col='0' Row='0' ValueType='30'>1</q:Cell></q:Cells>");
    // The '>' in the first search keeps it from stopping at "<q:Sheets>". What is copied runs up
    // to the end tag of the list, so the book gets the same sheet twice, with the same name.
    const size_t start = text.find("<q:Sheet>"), end = text.find("</q:Sheets>");
    text.insert(end, text.substr(start, end - start));
    const Opened opened(text);
    ASSERT_EQ(opened.wb->sheets.size(), 2u);
    for (const Sheet *sheet : opened.wb->sheets)
        EXPECT_EQ(sheet->cells.count, 1u);
}

TEST(NativeFile, CharactersThatXmlCannotHoldAreLeftOut)
{
    TestBook book;
    // XML allows neither the control character 1 nor U+FFFF, and the last byte begins a UTF-8
    // character that never ends. The literal is split because "\x01b" would be read as a single
    // escape.
    cell_set_value(sheet_cell_fetch(book.sheet(), 0, 0), value_new_string("a\x01"
                                                                          "b\xef\xbf\xbf\xef"));
    const Opened again(saved(book.wbv));
    EXPECT_STREQ(value_peek_string(again.cell(0, 0)->value), "ab");
}

TEST(NativeFile, OnlyPlainNamesAreSavedPlain)
{
    TestBook book("1");
    // The settings are shared by the whole process and are const to others, so the level is
    // changed through a cast and put back after the loop.
    auto *prefs = const_cast<QdlAppPrefs *>(qdl_app_prefs);
    static constexpr struct {
        const char *name;
        int level;
        bool is_plain;
    } cases[] = {{"book.xml", 0, true},
                 {"book.XML", 0, true},
                 {"book.quadrel", 0, false},
                 {"book", 0, false},
                 {"book.xml", 9, false}};
    const int level_before = prefs->xml_compression_level;
    for (const auto &[name, level, is_plain] : cases) {
        prefs->xml_compression_level = level;
        // Plain text needs both the extension .xml, in upper or lower case, and level 0. Otherwise
        // the file begins with 1f 8b, the mark of gzip, even where the level is 0.
        EXPECT_EQ(saved(book.wbv, name).substr(0, 2), is_plain ? "<?" : "\x1f\x8b") << name;
    }
    prefs->xml_compression_level = level_before;
}

TEST(NativeFile, IsTheFormatInWhichTheProgramSavesByItself)
{
    TestBook book("1 | =A1+1");
    const ScratchFolder folder;
    // The name has no extension, so on opening the format has to be recognised by the contents.
    const auto uri = ov_filename_to_uri((folder / "book").c_str());
    const Ref cc = recording_context_new();
    EXPECT_TRUE(wb_view_save_as(book.wbv, qdl_file_saver_get_default(), uri->c_str(), QDL_CMD_CONTEXT(cc.get())));
    const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(cc.get())));
    WorkbookView *again = wb_view_new_from_uri(uri->c_str(), nullptr, ioc.get(), nullptr);
    ASSERT_NE(again, nullptr);
    Workbook *wb = wb_view_workbook(again);
    EXPECT_EQ(value_get_as_float(sheet_cell_get_value(wb->sheets.front(), 1, 0)), 2);
    // A file that was read without damage may be saved again in place, unlike the one with the
    // wrong checksum, which counts as new.
    EXPECT_EQ(wb->file_format_level, FILE_FL_AUTO);
    EXPECT_EQ(workbook_get_file_saver(wb), qdl_file_saver_for_file_name("x.quadrel")); // whatever the default is then
    EXPECT_FALSE(workbook_is_dirty(wb));
    workbook_unref(wb);
    EXPECT_THAT(cc->errors, ElementsAre());
}

TEST(NativeFile, IsKnownByNameAndByContent)
{
    TestBook book("1");
    const std::string compressed = saved(book.wbv);
    // A name or the contents alone may be enough. "book.gz" says nothing by its name, so it has to
    // be unpacked, while an empty file counts as ours only under a name of ours. In the last case
    // a byte that is no UTF-8, with no encoding given, must not hinder recognition.
    const struct {
        const char *name;
        std::string data;
        bool by_name, by_content;
    } cases[] = {
        {"book.XML.GZ", "text", true, false},
        {"book.gz", compressed, false, true},
        {"book.Quadrel", text_of(compressed), true, true},
        {"data.bin", "<Sheet/>", false, false},
        {"cut.quadrel", "", true, true},
        {"empty.csv", "", false, false},
        {"old.xml", "<?xml version=\"1.0\"?><!-- \xe4 --><qdm:Workbook xmlns:qdm='x'>", true, true},
    };
    for (const auto &[name, data, by_name, by_content] : cases) {
        const Ref input = input_of(data);
        gsf_input_set_name(input.get(), name);
        EXPECT_EQ(quadrel_xml_probe(nullptr, input.get(), FILE_PROBE_FILE_NAME), by_name) << name;
        EXPECT_EQ(quadrel_xml_probe(nullptr, input.get(), FILE_PROBE_CONTENT), by_content) << name;
    }
}

TEST(NativeFile, FilesWithoutAnEncodingHoldBytesAsNumbers)
{
    std::string text = document("<q:Cells><q:Cell Col='0' Row='0' ValueType='60'>&#195;&#169;&#65;</q:Cell></q:Cells>");
    // Replaces everything before the first element, so that the declaration no longer names an
    // encoding.
    text.replace(0, text.find("<q:"), "<?xml version=\"1.0\"?>");
    // g_get_charset() tells whether the locale uses UTF-8. If it doesn't, one that does is set,
    // since the bytes are expected to come out as UTF-8.
    if (!g_get_charset(nullptr))
        setlocale(LC_CTYPE, "C.UTF-8");
    // The numbers 195 and 169 are the bytes c3 a9, one letter in UTF-8, and not two characters of
    // their own. The literal is split because the A would otherwise be read as part of the escape.
    EXPECT_STREQ(value_peek_string(Opened(text).cell(0, 0)->value), "\xc3\xa9"
                                                                    "A");
}

// In a locale of commas, which no file may show.
TEST(NativeFile, LinksAndRulesOfCellsComeBack)
{
    TestBook book("[First]\n1\n[Second]\n2");
    const CommaLocale locale;
    Sheet *first = book.sheet();
    ParsePos pp;
    parse_pos_init(&pp, book.wb, first, 1, 1);
    // Typed the way this locale has it, with a semicolon between the arguments and a comma in the
    // number. The file must have "sum(A1,1.5)", and the result is 1 + 1.5 = 2.5.
    book.type("A2", "=sum(A1;1,5)");
    QdlStyle *style = mstyle_new_default();
    mstyle_set_font_size(style, 10.5);
    auto *link = static_cast<QdlHLink *>(g_object_new(qdl_hlink_url_get_type(), nullptr));
    qdl_hlink_set_target(link, "http://quadrel.example/?a=1&b=2");
    qdl_hlink_set_tip(link, "a tip");
    mstyle_set_hlink(style, link);
    mstyle_set_validation(style, validation_new(VALIDATION_STYLE_STOP, VALIDATION_TYPE_AS_INT, VALIDATION_OP_BETWEEN,
                                                "No", "1 < x", qdl_expr_parse_str_simple("A2+1", &pp),
                                                qdl_expr_parse_str_simple("Second!A1", &pp), true, false));
    sheet_style_set_pos(first, 1, 1, style);

    const std::string text = text_of(saved(book.wbv));
    EXPECT_THAT(text, HasSubstr(">=sum(A1,1.5)<"));
    const Opened again(text);
    EXPECT_EQ(value_get_as_float(again.cell(0, 1)->value), 2.5);
    EXPECT_EQ(text_of(saved(again.wbv)), text);
    const QdlStyle *read = sheet_style_get(again.wb->sheets.front(), 1, 1);
    EXPECT_EQ(mstyle_get_font_size(read), 10.5);
    EXPECT_STREQ(qdl_hlink_get_tip(mstyle_get_hlink(read)), "a tip");
    const Validation *rule = mstyle_get_validation(read);
    // This limit refers to the sheet Second, which comes after the one with the rule, so reading
    // it must not depend on that sheet being complete.
    EXPECT_TRUE(rule->expr[1]);
    // One column to the left, not 255 to the right, where no cell could follow.
    EXPECT_TRUE(qdl_expr_equal(rule->expr[0].get(), mstyle_get_validation(style)->expr[0].get()));
}

TEST(NativeFile, CellsThatLookDifferentStillHaveOneRule)
{
    const TestBook book("[First]\n1\n2\n3");
    Sheet *sheet = book.sheet();
    const auto set_rule = [&](const Range &range, int least) {
        // Starts without any settings, so that applying it changes the rule and leaves everything
        // else in the range as it is.
        QdlStyle *style = mstyle_new();
        mstyle_set_validation(style,
                              validation_new(VALIDATION_STYLE_STOP, VALIDATION_TYPE_AS_INT, VALIDATION_OP_GTE, "", "",
                                             qdl_expr_new_constant(value_new_int(least)), nullptr, true, false));
        sheet_style_apply_range(sheet, &range, style);
    };
    set_rule({{0, 0}, {0, 1}}, 1);
    set_rule({{0, 2}, {0, 2}}, 2);
    const Range second = {{0, 1}, {0, 1}};
    QdlStyle *bold = mstyle_new();
    mstyle_set_font_bold(bold, true);
    // Bold in A2 alone splits the range of the first rule into two styles, which are saved apart
    // although they share the rule.
    sheet_style_apply_range(sheet, &second, bold);

    const Opened again(saved(book.wbv));
    const auto style = [&](int row) { return sheet_style_get(again.wb->sheets.front(), 0, row); };
    const OwnedStyle common(mstyle_copy(style(0)));
    // Each comparison marks in "common" what differs. A1 and A2 differ in bold but not in their
    // rule; A3 has a limit of 2 instead of 1, so after it the rule is marked too, which shows that
    // the comparison does notice rules.
    mstyle_compare(common.get(), style(1));
    EXPECT_TRUE(mstyle_is_element_conflict(common.get(), MSTYLE_FONT_BOLD));
    EXPECT_TRUE(mstyle_is_element_set(common.get(), MSTYLE_VALIDATION));
    mstyle_compare(common.get(), style(2));
    EXPECT_TRUE(mstyle_is_element_conflict(common.get(), MSTYLE_VALIDATION));
}

TEST(NativeFile, SettingsAndObjectsOfASheetComeBack)
{
    TestBook book("name | n\na | 1\nb | 2\nc | 3\n | =3+3");
    Sheet *sheet = book.sheet();
    PrintInformation *pi = sheet->print_info.get();
    pi->margins.top = {150, PRINT_UNIT_MM};
    pi->margins.left = 12.5;
    pi->scaling.type = PRINT_SCALE_FIT_PAGES;
    pi->scaling.dim = {2, 3};
    pi->print_comments = true;
    pi->repeat_top = {true, {{0, 0}, {255, 1}}};
    pi->orientation = PRINT_PORTRAIT_REVERSED;
    pi->header = {"&[TAB]", "a\tb", "\"<&>\""};
    pi->paper = "A4";

    const Range table = {{0, 0}, {1, 3}}, other = {{3, 0}, {4, 3}}; // the row below the first isn't its own
    QdlFilter *filter = qdl_filter_new(sheet, &table);
    qdl_filter_set_condition(filter, 0, qdl_filter_condition_new_single(FILTER_OP_NON_BLANKS, nullptr), false);
    Value *price = value_new_float(5);
    value_set_fmt(price, style_format_default_money());
    // Two conditions on one column, above 5 as money and not equal to "x", so the file has to keep
    // both operators, both values and the format of the first.
    qdl_filter_set_condition(
        filter, 1,
        qdl_filter_condition_new_double(FILTER_OP_GT, price, false, FILTER_OP_NOT_EQUAL, value_new_string("x")), false);
    qdl_filter_set_condition(qdl_filter_new(sheet, &other), 0, qdl_filter_condition_new_bucket(false, false, 5), false);

    // Deeper in each other than a parser allows by itself.
    SolverParameters *solver = sheet->solver_parameters.get();
    solver->target_cell = {1, 1};
    solver->input_entry_str = "B2:B3";
    solver->scenario_name = "R&D";
    // A chain of 1200 constraints and one of 1200 scenarios. The types go round in fives, so
    // constraint 4 is of the last one, which is checked below.
    for (int i = 0; i < 1200; ++i) {
        solver->constraints.push_back({{1, i}, {2, i}, 1, 1, SolverConstraintType(i % 5), {}});
        auto *scenario = new Scenario{sheet, std::to_string(i), "", "Renamed!A1:B1", {{0, 0}, {1, 0}}};
        scenario->changing_cells.emplace_back(value_new_string("a:b"));
        scenario->changing_cells.emplace_back(value_new_float(i));
        scenario_add(sheet, scenario);
    }
    const CellPos first = {0, 1}, second = {1, 2};
    cell_set_comment(sheet, &first, nullptr, "one\ntwo");
    cell_set_comment(sheet, &second, "me", "three");

    std::string text = text_of(saved(book.wbv));
    // An object of a class that only another build has.
    const std::string unknown =
        "<qdm:FutureObject Size=\"3\" ObjectBound=\"C3:D4\" ObjectOffset=\"0 0 0 0\" "
        "ObjectAnchorType=\"16 16 16 16\" Direction=\"17\">\n          <qdm:Part>a &amp; b</qdm:Part>\n"
        "        </qdm:FutureObject>";
    // Six characters before the end tag is where its indentation starts, so the object becomes the
    // last in the list, on lines of its own. It must come back letter for letter, or the texts
    // below would differ.
    text.insert(text.find("</qdm:Objects>") - 6, "        " + unknown + "\n");
    // In this format Value0 holds the kind of the value and ValueType0 the value itself, here the
    // 5 of the price. Reader and writer have to agree on that.
    EXPECT_THAT(text, HasSubstr("Op0=\"gt\" Value0=\"40\" ValueType0=\"5\""));
    EXPECT_THAT(text, HasSubstr("<qdm:orientation reversed=\"1\">portrait<"));

    const Opened again(text);
    EXPECT_EQ(again.message, "");
    EXPECT_EQ(text_of(saved(again.wbv)), text);
    const Sheet *read = again.wb->sheets.front();
    EXPECT_EQ(read->solver_parameters->constraints.size(), 1200u);
    EXPECT_EQ(read->solver_parameters->constraints[4].type, SOLVER_BOOL);
    EXPECT_EQ(read->solver_parameters->scenario_name, "R&D");
    ASSERT_EQ(read->scenarios.size(), 1200u);
    EXPECT_STREQ(value_peek_string(read->scenarios[299]->changing_cells[0].get()), "a:b");
    EXPECT_EQ(read->print_info->header, pi->header);
    EXPECT_EQ(read->print_info->orientation, PRINT_PORTRAIT_REVERSED);
    // After reading, the filter that was created second stands at the front of the list, and the
    // one with the price at the back.
    EXPECT_EQ(qdl_filter_get_condition(read->filters.front(), 0)->op[0], FILTER_OP_BOTTOM_N_PERCENT);
    EXPECT_EQ(qdl_filter_get_condition(read->filters.back(), 1)->value[0]->fmt, style_format_default_money());
    EXPECT_NE(cell_has_comment_pos(read, &first), nullptr);
}

TEST(NativeFile, RowsOfAnAdvancedFilterComeBackAsThose)
{
    TestBook book("name\na\nb\nc\nd");
    // Row 8 is outside the list that is filtered next, and it must stay hidden without being
    // counted as filtered.
    colrow_set_visibility(book.sheet(), false, false, 7, 7); // by hand
    (void)cmd_filter_rows(book.wbc, book.sheet(), 1, 4, {1, 3});
    const std::string text = text_of(saved(book.wbv));
    const Opened again(text);
    const Sheet *read = again.wb->sheets.front();
    EXPECT_TRUE(read->has_filtered_rows); // "Show All" shows them
    std::string filtered;
    for (int row = 0; row < 9; ++row)
        filtered += sheet_row_is_filtered(read, row) ? 'x' : '.';
    // The list covers rows 1 to 4, counted from 0, and 1 and 3 are the ones that stay. So 2 and 4
    // are filtered, and row 7, which is hidden by hand, shows no mark.
    EXPECT_EQ(filtered, "..x.x....");
    EXPECT_TRUE(sheet_row_is_hidden(read, 7));
    EXPECT_EQ(text_of(saved(again.wbv)), text);
}

TEST(NativeFile, TellsWhoHidesARow)
{
    TestBook book("name\na\nb\na\nb\n\nend");
    Sheet *sheet = book.sheet();
    // The filter covers a heading and four entries. It lets "a" through, so rows 2 and 4, counted
    // from 0, are filtered.
    const Range list = {{0, 0}, {0, 4}};
    qdl_filter_set_condition(qdl_filter_new(sheet, &list), 0,
                             qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_string("a")), true);
    colrow_set_visibility(sheet, false, false, 3, 5);
    const auto hidden = [](const Sheet *in) {
        std::string rows;
        for (int row = 0; row < 7; ++row) {
            const ColRowInfo *info = sheet_row_get_info(in, row);
            // Two flags in one digit: 1 for filtered, 2 for hidden by hand and 3 for both.
            rows += info->hidden && info->filtered ? '3' : info->hidden ? '2' : info->filtered ? '1' : '.';
        }
        return rows;
    };
    // Rows 3 to 5 are also hidden by hand. Row 3 has only that, row 4 has both reasons, and row 5
    // lies below the list, so the filter has no say there.
    EXPECT_EQ(hidden(sheet), "..1232.");
    std::string text = text_of(saved(book.wbv));
    EXPECT_EQ(hidden(Opened(text).wb->sheets.front()), "..1232.");
    // Only the first occurrence of each mark is changed, which affects rows 3 and 4. Within the
    // list of a filter a plain 1 is read as filtered; row 5 keeps its 2 and stays hidden by hand.
    for (const char *mark : {"Hidden=\"2\"", "Hidden=\"3\""}) // older files have no such
        text.replace(text.find(mark), 10, "Hidden=\"1\"");
    EXPECT_EQ(hidden(Opened(text).wb->sheets.front()), "..1112.");
}

TEST(NativeFile, CellsTravelThroughTheClipboard)
{
    TestBook book("1 | 2.5 | =A1+B1 | text\n3 | 4 | =A2+B2 | 007");
    Sheet *sheet = book.sheet();
    const Range all = {{0, 0}, {5, 1}}, merged = {{0, 1}, {1, 1}};
    const ParsePos pp = {{4, 0}, sheet, book.wb};
    cell_set_array_formula(sheet, 4, 0, 5, 1, qdl_expr_parse_str_simple("A1:B2*2", &pp));
    sheet_merge_add(sheet, &merged, false, nullptr);
    // The copy takes results along with formulas, so they have to be up to date before it is made.
    workbook_recalc_all(book.wb);
    const OwnedRegion copied(clipboard_copy_range(sheet, &all));
    const auto text = xml_cellregion_write(nullptr, copied.get());
    ASSERT_TRUE(text);

    TestBook other;
    const Ref cc = recording_context_new();
    const OwnedRegion pasted(xml_cellregion_read(QDL_CMD_CONTEXT(cc.get()), other.sheet(), *text));
    ASSERT_TRUE(pasted);
    PasteTarget pt;
    paste_target_init(&pt, other.sheet(), &all, PASTE_ALL);
    EXPECT_FALSE(refused(clipboard_paste_region(pasted.get(), &pt, QDL_CMD_CONTEXT(cc.get()))));
    workbook_recalc_all(other.wb);
    for (const char *place : {"A1", "B1", "C1", "D1", "A2", "C2", "D2", "E1", "F1", "E2", "F2"})
        EXPECT_EQ(other.value(place), book.value(place)) << place;
    EXPECT_EQ(other.entered("F2"), book.entered("F2"));
    EXPECT_EQ(sheet_merge_get_all(other.sheet()).size(), 1u);

    // F1:F2 is the right half of the array in E1:F2. Part of an array can't stand by itself, so it
    // arrives as plain values, and what F6 has as its entry is the result of F2.
    const Range part = {{5, 0}, {5, 1}}; // of the array formula
    const OwnedRegion cut(clipboard_copy_range(sheet, &part));
    const OwnedRegion values(xml_cellregion_read(QDL_CMD_CONTEXT(cc.get()), other.sheet(),
                                                 xml_cellregion_write(nullptr, cut.get()).value_or("")));
    ASSERT_TRUE(values);
    const PasteTarget below = {other.sheet(), {{5, 4}, {5, 5}}, PASTE_ALL};
    EXPECT_FALSE(refused(clipboard_paste_region(values.get(), &below, QDL_CMD_CONTEXT(cc.get()))));
    EXPECT_EQ(other.entered("F6"), book.value("F2"));

    // What floats over the cells is copied without any.
    const OwnedRegion object(cellregion_new(sheet));
    cell_set_comment(sheet, &all.start, nullptr, "why");
    object->objects.push_back(sheet_object_dup(sheet->sheet_objects.front()));
    const auto alone = xml_cellregion_write(nullptr, object.get());
    const OwnedRegion read(xml_cellregion_read(QDL_CMD_CONTEXT(cc.get()), other.sheet(), alone.value_or("")));
    ASSERT_TRUE(read);
    EXPECT_EQ(read->objects.size(), 1u);
    EXPECT_FALSE(refused(clipboard_paste_region(read.get(), &pt, QDL_CMD_CONTEXT(cc.get()))));
    // Pasting a region that has objects but no cells must leave the cells in its place untouched.
    EXPECT_EQ(other.value("A1"), book.value("A1"));

    for (const char *bad :
         {"", "<a", "<Workbook/>", "<ClipboardRange Cols='999999' Rows='1' BaseCol='0' BaseRow='0'/>"})
        EXPECT_EQ(xml_cellregion_read(QDL_CMD_CONTEXT(cc.get()), other.sheet(), bad), nullptr) << bad;
    // The list must match completely, so it also shows that none of the pastes above reported
    // anything. The last text is well-formed but claims more columns than a sheet has, and is
    // turned away like an unknown format.
    EXPECT_THAT(cc->errors, ElementsAre("Unparsable xml in clipboard", "Unparsable xml in clipboard",
                                        "Clipboard is in unknown format", "Clipboard is in unknown format"));
}

// There the sheets and names of this one are missing, or others are called like them.
TEST(NativeFile, FormulasOfOtherSheetsReachAnotherProgramAsTheirResults)
{
    // C1 is 4*10 = 40, D1 is 4*(10+20) = 120 and E1 is 4*3 = 12, with the 3 coming from the name
    // "rate".
    TestBook book("[Order]\n4 | =A1*2 | =A1*Prices!A1 | =A1*sum(Prices!A1:A2) | =A1*rate | =thanks\n[Prices]\n10\n20");
    ParsePos pp;
    parse_pos_init(&pp, book.wb, nullptr, 0, 0);
    expr_name_add(&pp, "rate", qdl_expr_new_constant(value_new_int(3)), nullptr, true);
    const ParsePos array = {{6, 0}, book.sheet(), book.wb};
    cell_set_array_formula(book.sheet(), 6, 0, 6, 1, qdl_expr_parse_str_simple("Prices!A1:A2", &array));
    workbook_recalc_all(book.wb);
    sheet_col_set_size_pts(book.sheet(), 1, 99, true);
    // The range runs to the last row, which makes the columns whole ones; they then bring the
    // width of 99 with them.
    const Range columns = {{0, 0}, {6, SHEET_MAX_ROWS - 1}};
    const OwnedRegion copied(clipboard_copy_range(book.sheet(), &columns));

    // This book has sheets of the same names with other numbers. A formula that arrived as such
    // would read 7777 here, and C1 would become 31108 instead of 40.
    TestBook other("[Order]\n\n[Prices]\n7777");
    const Ref cc = recording_context_new();
    const OwnedRegion arrived(xml_cellregion_read(QDL_CMD_CONTEXT(cc.get()), other.sheet(),
                                                  xml_cellregion_write(nullptr, copied.get()).value_or("")));
    ASSERT_TRUE(arrived);
    const PasteTarget pt = {other.sheet(), columns, PASTE_ALL};
    ASSERT_FALSE(refused(clipboard_paste_region(arrived.get(), &pt, QDL_CMD_CONTEXT(cc.get()))));
    workbook_recalc_all(other.wb);
    std::string entered;
    for (const char *place : {"B1", "C1", "D1", "E1", "F1", "G1", "G2"})
        entered += other.entered(place) + " ";
    // B1 stays a formula, because it reads only its own sheet, and F1 because nobody defined its
    // name. The rest came as results, including both cells of the array.
    EXPECT_EQ(entered, "=A1*2 40 120 12 =thanks 10 20 ");
    EXPECT_EQ(sheet_col_get_info(other.sheet(), 1)->size_pts, 99) << "whole columns bring their widths";
}

TEST(NativeFile, TakesAnyInput)
{
    TestBook book("[A]\n1 | x | =A1+B!A1 | =sum(A1:B2)\n[B]\n2.5 | TRUE");
    Sheet *sheet = book.sheet();
    const Range merged = {{0, 3}, {1, 4}}, table = {{0, 0}, {1, 2}};
    sheet_merge_add(sheet, &merged, false, nullptr);
    qdl_filter_set_condition(qdl_filter_new(sheet, &table), 0, qdl_filter_condition_new_bucket(true, true, 5), false);
    sheet->solver_parameters->constraints.push_back({{1, 1}, {2, 1}, 1, 1, SOLVER_GE, {}});
    auto *scenario = new Scenario{sheet, "s", "", "A1", {}};
    scenario->changing_cells.emplace_back(value_new_int(1));
    scenario_add(sheet, scenario);
    cell_set_comment(sheet, &merged.start, "me", "note");
    const CellPos frozen = {0, 0}, unfrozen = {1, 1};
    sv_freeze_panes(sheet_get_view(sheet, book.wbv), &frozen, &unfrozen);
    // The constant has no references, so a position with nothing filled in is enough to parse it.
    cell_set_array_formula(sheet, 4, 0, 5, 1,
                           qdl_expr_parse_str_simple("{1,2;3,4}", std::make_unique<ParsePos>().get()));
    const OwnedRegion region(clipboard_copy_range(sheet, &merged));

    // A version 5 document has its contents and styles inside the cells, a path that the freshly
    // saved text doesn't take.
    const std::string old =
        document("<q:Rows DefaultSizePts='12'><q:RowInfo No='0' Unit='12' Count='3'/></q:Rows>"
                 "<q:Cells><q:Cell Col='0' Row='0'><q:Content>=1+2</q:Content><q:Style Shade='1'/></q:Cell></q:Cells>",
                 "http://quadrel.example/quadrel/v5");
    const Ref cc = recording_context_new();
    // Three starting texts: a current file, an old one and a clipboard range. The function expects
    // no particular result, since changed input may well be refused; it only has to get through
    // each text.
    fuzz({text_of(saved(book.wbv)), old, *xml_cellregion_write(nullptr, region.get())}, [&](const std::string &input) {
        // A fresh book each time, so that what one input pasted can't affect the next.
        const TestBook other("1 | =A1\n2");
        if (const OwnedRegion copied(xml_cellregion_read(QDL_CMD_CONTEXT(cc.get()), other.sheet(), input)); copied) {
            const Range corner = {{1, 1}, {1, 1}};
            PasteTarget pt;
            paste_target_init(&pt, other.sheet(), &corner, PASTE_ALL);
            // The answer is ignored, because a refusal is as good as a paste here. Recalculating
            // and taking a snapshot afterwards then visit whatever did arrive.
            clipboard_paste_region(copied.get(), &pt, QDL_CMD_CONTEXT(cc.get()));
            workbook_recalc_all(other.wb);
            snapshot(other.wb);
        }
        const Opened opened(input);
        // What could be opened is also written again, as odd contents may cause trouble only then.
        // Without sheets there is nothing to write.
        if (!opened.failed && !opened.wb->sheets.empty())
            saved(opened.wbv);
    });
}

// They may use each other across scopes, and whatever can't be read stays for whoever mends it.
TEST(NativeFile, NamesOfAllScopesAreThereBeforeAnyIsRead)
{
    TestBook book("[One]\n1 | 10\n2 | 20\n[Two]");
    const auto define = [&](const char *sheet, const char *name, const char *text) {
        // Without a sheet the name is defined for the whole workbook, otherwise for that sheet
        // alone.
        const ParsePos pp = {{0, 0}, sheet ? book.sheet(sheet) : nullptr, book.wb};
        cmd_define_name(book.wbc, name, &pp, qdl_expr_parse_str_simple(text, &pp));
    };
    define(nullptr, "west", "One!$A$1:$A$2");
    define(nullptr, "zone", "One!$B$1:$B$2");
    define(nullptr, "area", "SUM((west,zone))");
    define(nullptr, "price", "100");
    define("Two", "price", "5");
    define("Two", "gross", "price*2");
    // On Two the name "price" is 5 and hides the 100 of the workbook, so gross is 10. West adds up
    // to 3 and zone to 30, which makes area 33 and the total 43.
    define(nullptr, "all", "Two!gross+area");
    book.type("Two!A1", "=gross");
    book.type("Two!A2", "=all");
    const std::string file = saved(book.wbv), text = text_of(file);
    const Opened again(file);
    EXPECT_EQ(again.message, "");
    EXPECT_EQ(snapshot(again.wb), snapshot(book.wb));
    EXPECT_THAT(snapshot(again.wb), HasSubstr("43"));
    EXPECT_EQ(text_of(saved(again.wbv)), text);

    std::string damaged = text;
    // The file has the function in lower case although it was typed in capitals, so that is what
    // has to be searched for.
    const std::string good = "sum((west,zone))", bad = "sum((west,";
    const size_t at = damaged.find(good);
    ASSERT_NE(at, std::string::npos) << text;
    damaged.replace(at, good.size(), bad);
    const Opened warned(damaged);
    EXPECT_THAT(warned.message, HasSubstr("area"));
    // The unreadable text is written back as it was and not dropped, and the warning above names
    // "area", so somebody can find and mend it.
    EXPECT_THAT(text_of(saved(warned.wbv)), HasSubstr(">" + bad + "<"));
}

// What remains of references to deleted cells, and of names that nobody defined, is still a formula.
TEST(NativeFile, BrokenFormulasStayFormulas)
{
    TestBook book("[One]\n1 | 2 | 3\n4 | 5 | 6\n7 | 8 | 9\n10\n[Two]\n1 | 2 | 3");
    // Commas and blanks between references join or intersect them, and "later" is a name that
    // nobody defined. The formulas stand in the first two rows, so the deletion below takes away
    // none of them.
    for (const auto &[place, formula] : {std::pair("F1", "=SUM((A1,A3))"),
                                         {"F2", "=SUM(A1:A4 A3:B3)"},
                                         {"G1", "=SUM(A3:C3)"},
                                         {"G2", "=SUM(Two!A1:B1 Two!B1:C1)"},
                                         {"H1", "=later+1"}})
        book.type(place, formula);
    // Deletes one row at index 2, the third. A1:A4 shrinks to A1:A3, while A3, A3:B3 and A3:C3
    // lose all their cells and become #REF!.
    cmd_delete_rows(book.wbc, book.sheet("One"), 2, 1);
    // The new name has a blank in it, so from now on the formulas must quote it to be readable
    // again.
    cmd_rename_sheet(book.wbc, book.sheet("Two"), nullptr, "My data");
    ASSERT_EQ(book.entered("F1") + book.entered("F2") + book.entered("G1") + book.entered("G2"),
              "=sum((A1,#REF!))=sum(A1:A3 #REF!)=sum(#REF!)=sum('My data'!A1:B1 'My data'!B1:C1)");
    const Opened again(saved(book.wbv));
    // The file must hold #REF! in a form that is parsed as part of a formula. If one of them came
    // back as mere text, the snapshots would differ.
    EXPECT_EQ(snapshot(again.wb), snapshot(book.wb));
}
