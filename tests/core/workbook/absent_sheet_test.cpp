// References between workbooks: they outlast that one of them is closed, in whatever order files are opened.

#include "core/command/cmd_cell.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_move_cells.h"
#include "core/command/cmd_paste.h"
#include "core/command/cmd_sheet.h"
#include "core/command/command.h"
#include "core/file/file_format.h"
#include "core/file/open_save.h"
#include "core/file/xml_format.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/formula/past_moves.h"
#include "core/formula/recalc.h"
#include "core/formula/relocate.h"
#include "core/style/sheet_style.h"
#include "core/style/validation.h"
#include "core/workbook/application.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "office/uri.h"
#include "support/command_input.h"
#include "support/recording_context.h"
#include "support/scratch_folder.h"
#include "support/test_book.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>

namespace
{
// A workbook as it was opened from a file.
struct OpenedBook : TestBook {
    // The base has already made an empty workbook by the time this body runs. It is given up
    // first, and wb, wbv and wbc are then pointed at the loaded one, so the helpers inherited from
    // TestBook work on the file's contents.
    explicit OpenedBook(const std::string &uri)
    {
        workbook_unref(wb);
        const auto cc = recording_context_new();
        const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(cc.get())));
        wbv = wb_view_new_from_uri(uri.c_str(), nullptr, ioc.get(), nullptr);
        // A file that loads with warnings fails here, where the cause is plain, and not later
        // through an odd cell value.
        EXPECT_FALSE(quadrel_io_warning_occurred(ioc.get()));
        wb = wb_view_workbook(wbv);
        wbc = recording_control_new();
        wb_view_attach_control(wbv, wbc);
    }
};

class Links : public testing::Test {
protected:
    // Runs after the locals of a test are gone, so it reaches whatever is still in the
    // application's list by then. Books that close earlier have had their level set back by save()
    // or open().
    ~Links() override
    {
        for (Workbook *wb : qdl_app_workbook_list())
            wb->file_format_level = FILE_FL_NEW; // else it joins the recent files
    }
    std::string uri(const char *name) const { return *ov_filename_to_uri((folder / name).c_str()); }
    void save(const TestBook &book, const char *name)
    {
        const auto cc = recording_context_new();
        EXPECT_TRUE(
            wb_view_save_as(book.wbv, qdl_file_saver_get_default(), uri(name).c_str(), QDL_CMD_CONTEXT(cc.get())));
        // Set back at once, because a test may close the book long before the fixture's destructor
        // runs.
        book.wb->file_format_level = FILE_FL_NEW;
    }
    // The workbook is open as long as the returned pointer lives. Tests close it by reset() or by
    // leaving a block, and open(name)->value(...) closes it again at the end of that statement.
    std::unique_ptr<OpenedBook> open(const char *name)
    {
        auto book = std::make_unique<OpenedBook>(uri(name));
        book->wb->file_format_level = FILE_FL_NEW;
        return book;
    }
    // "=[file:///...]rest*2"
    std::string formula(const char *rest) const { return "=[" + uri(prices) + "]" + rest; }

    ScratchFolder folder;
    // The space, apostrophe, accented letter and brackets are there on purpose: formulas built
    // from this name also check that such characters survive both the URI and the brackets of a
    // reference.
    static constexpr const char *prices = "Prix d'été [1].quadrel", *orders = "orders.quadrel";
};
} // namespace

// The reader gets a reference of each form while the source is open, then lives through the source
// closing, reopening, changing and closing again. Afterwards the same is done with files, in both
// orders of opening.
TEST_F(Links, OutlastThatTheOtherWorkbookIsClosed)
{
    TestBook reader;
    {
        TestBook book("[My prices]\n1 | 2 | 5\n3 | 4\n[B]\n10\n[C]\n20");
        // A null sheet makes a name that belongs to the whole workbook, a sheet makes one that
        // belongs to that sheet. The formulas below reach the first as "rate" and the second as
        // "B!own".
        const ParsePos scope = {{0, 0}, nullptr, book.wb}, sheet_scope = {{0, 0}, book.sheet("B"), book.wb};
        expr_name_add(&scope, "rate", qdl_expr_new_constant(value_new_int(7)), nullptr, true);
        expr_name_add(&sheet_scope, "own", qdl_expr_new_constant(value_new_int(8)), nullptr, true);
        save(book, prices);
        const ParsePos here = {{0, 0}, nullptr, reader.wb};
        // The reader's own names hold links too, so A7 reaches the other workbook by way of a
        // name: far is 4 and through is 7, which gives 11. The + 1 skips the "=", which the
        // expression parser isn't given.
        for (const auto &[name, text] : {std::pair("far", "'My prices'!$B$2"), {"through", "rate"}})
            expr_name_add(&here, name, qdl_expr_parse_str_simple(formula(text).c_str() + 1, &here), nullptr, true);
        const char *formulas[] = {"'My prices'!B1*2", "'My prices'!A1:B2", "'My prices':C!A1", "rate", "B!own",
                                  "B!$1:$1"};
        // Rows 2, 3, 4 and 6 are wrapped in sum(), so that an area, a span of sheets and a whole
        // row come down to one value. A2 is 1+2+3+4 = 10, as the 5 in C1 lies outside A1:B2, and
        // A3 is 1+10+20 = 31 over three sheets.
        for (int i = 0; i < 6; ++i)
            reader.type(("A" + std::to_string(i + 1)).c_str(),
                        i % 2 || i == 2 ? ("=sum(" + formula(formulas[i]).substr(1) + ")").c_str()
                                        : formula(formulas[i]).c_str());
        reader.type("A7", "=far+through");
        // Positions are column before row, counted from 0, so this is C1:D2. The array formula
        // lays A1:B2 of the source over it, and C1 shows 1 and D2 shows 4.
        const Range array = {{2, 0}, {3, 1}};
        const ParsePos corner = {array.start, reader.sheet(), reader.wb};
        cell_set_array_formula(reader.sheet(), 2, 0, 3, 1,
                               qdl_expr_parse_str_simple(formula("'My prices'!A1:B2").c_str() + 1, &corner));
        workbook_recalc(reader.wb);
        save(reader, orders);
    }
    // Taken after the source has closed, so it holds the broken state. The same text is expected
    // again below, once the source has been opened, edited and closed a second time.
    const std::string closed = snapshot(reader.wb);
    const auto results = [](const TestBook &book) {
        std::string all;
        for (const char *place : {"A1", "A2", "A3", "A4", "A5", "A6", "A7", "C1", "D2"})
            all += book.value(place) + " ";
        return all;
    };
    const std::string all_gone = "#REF! #REF! #REF! #REF! #REF! #REF! #REF! #REF! #REF! ";
    const std::string all_there = "4 10 31 7 8 10 11 1 4 ";
    EXPECT_EQ(results(reader), all_gone);
    EXPECT_EQ(reader.entered("A1"), formula("'My prices'!B1*2"));
    EXPECT_EQ(reader.entered("A5"), formula("B!own"));
    // The values have turned to #REF!, but the formulas still have the text that was saved, so
    // closing a source doesn't count as a change to its reader.
    EXPECT_FALSE(workbook_is_dirty(reader.wb));
    // This file is written while the links are broken, orders while they worked. The loop below
    // expects the same of both, so nothing may be lost by saving in the broken state.
    save(reader, "saved.quadrel");
    {
        const auto again = open(prices);
        EXPECT_EQ(results(reader), all_there);
        again->type("B1", "3");
        EXPECT_EQ(reader.value("A1"), "6");
        EXPECT_FALSE(workbook_is_dirty(reader.wb));
    }
    EXPECT_EQ(snapshot(reader.wb), closed);

    // Files, in either order.
    for (const char *name : {orders, "saved.quadrel"}) {
        const auto first = open(name);
        EXPECT_EQ(results(*first), all_gone);
        EXPECT_EQ(first->entered("A3"), reader.entered("A3"));
        const auto second = open(prices);
        EXPECT_EQ(results(*first), all_there);
        // The order turned round: the source is open already when this second copy of the reader
        // is loaded, so its links have to be found during loading and not when the source arrives.
        EXPECT_EQ(results(*open(name)), all_there);
        EXPECT_FALSE(workbook_is_dirty(first->wb));
    }
}

// Works on a link whose file exists but isn't open: it is typed, entered again from its own text,
// moved by an inserted row, overwritten and brought back by undo, with the source open in one case
// and closed in the other.
TEST_F(Links, AreTypedCopiedMovedAndUndoneWhileTheyAreBroken)
{
    TestBook reader("9");
    {
        TestBook book("1\n2\n3");
        save(book, prices);
    }
    reader.type("B1", formula("Sheet1!A1").c_str());
    EXPECT_EQ(reader.value("B1"), "#REF!");
    reader.type("B1", reader.entered("B1").c_str());
    EXPECT_EQ(reader.entered("B1"), formula("Sheet1!A1"));
    cmd_insert_rows(reader.wbc, reader.sheet(), 0, 1);
    EXPECT_EQ(reader.entered("B2"), formula("Sheet1!A1"));
    reader.type("B2", "gone");
    {
        const auto book = open(prices);
        // The link was overwritten while the source was closed and is brought back while it is
        // open. Undo must join it to the workbook that is there now, not restore the #REF! it
        // showed before.
        command_undo(reader.wbc);
        EXPECT_EQ(reader.value("B2"), "1");
        cmd_insert_rows(book->wbc, book->sheet(), 0, 1);
        EXPECT_EQ(reader.entered("B2"), formula("Sheet1!A2"));
        EXPECT_TRUE(workbook_is_dirty(reader.wb)) << "it has another text now";
        command_undo(book->wbc);
        EXPECT_EQ(reader.entered("B2"), formula("Sheet1!A1"));
        // The opposite case: a working link is overwritten, the source closes at the end of this
        // block, and undo then has to bring back a link to a workbook that no longer exists in
        // memory.
        reader.type("B2", "gone again");
    }
    command_undo(reader.wbc);
    EXPECT_EQ(reader.value("B2") + reader.entered("B2"), "#REF!" + formula("Sheet1!A1"));

    // What can't be meant stays a mistake.
    for (const char *text : {"=[nowhere]Sheet1!A1", "=[file:///x.quadrel]A1"}) {
        // The first text gives no URI, the second gives a cell without its sheet. Both stay in the
        // cell as plain text, whereas a well-formed link to a closed file is taken as a formula
        // that shows #REF!.
        reader.type("C1", text);
        EXPECT_EQ(reader.value("C1"), text);
    }
}

// The link begins with the URI of a workbook that was never saved. It must then follow the first
// save, a change of the sheet's name and an inserted row, also in a second copy of the reader
// loaded from an older file.
TEST_F(Links, FollowAWorkbookToItsNewPlaceAndSheetsToTheirNewNames)
{
    TestBook reader, book("5\n6");
    reader.type("A1", ("=[" + std::string(workbook_get_uri(book.wb)) + "]Sheet1!A1").c_str());
    save(reader, orders);
    save(book, prices);
    EXPECT_EQ(reader.entered("A1"), formula("Sheet1!A1"));
    EXPECT_TRUE(workbook_is_dirty(reader.wb)) << "its file names a workbook that never was";
    save(reader, orders);
    cmd_rename_sheet(book.wbc, book.sheet(), nullptr, "New");
    EXPECT_EQ(reader.entered("A1"), formula("New!A1"));
    EXPECT_TRUE(workbook_is_dirty(reader.wb));

    // The file on the disk still refers to the old name.
    cmd_insert_rows(book.wbc, book.sheet(), 0, 1);
    // orders was written when the cell was Sheet1!A1. Since then the sheet was renamed and a row
    // put above, so the loaded copy has to come out as New!A2 and still show 5.
    const auto old = open(orders);
    EXPECT_EQ(old->value("A1") + old->entered("A1"), "5" + formula("New!A2"));
    cmd_rename_sheet(book.wbc, book.sheet(), nullptr, "Sheet1");
    EXPECT_EQ(old->value("A1") + old->entered("A1"), "5" + formula("Sheet1!A2"));

    // A cell that reads it was moved, and the workbook in which it stood is closed: undo has kept it.
    {
        // The formula goes from this book to D4 of the other by cut and paste, and this book
        // closes right after. The next rename shows whether D4 is still kept up to date.
        TestBook left("1");
        left.type("A1", formula("Sheet1!A2").c_str());
        cut(left, "A1");
        paste(*old, "D4");
    }
    cmd_rename_sheet(book.wbc, book.sheet(), nullptr, "Again");
    EXPECT_EQ(old->entered("D4"), formula("Again!A2"));
    // In the first round A2 goes to C5 and back. In the second B3 is laid over A2, which takes
    // away the cell D4 reads until the undo. D4 must read A2 again after both.
    for (const char *from : {"A2", "B3"}) { // the cell itself, and another one over it
        cut(book, from);
        paste(book, from == std::string("A2") ? "C5" : "A2");
        command_undo(book.wbc);
    }
    EXPECT_EQ(old->entered("D4"), formula("Again!A2"));
    // The link typed next asks for Sheet1, so the sheet needs that name before the book takes the
    // place of other.quadrel.
    cmd_rename_sheet(book.wbc, book.sheet(), nullptr, "Sheet1");

    // Another workbook takes the place of one that isn't open.
    old->type("B1", ("=[" + uri("other.quadrel") + "]Sheet1!A3").c_str());
    EXPECT_EQ(old->value("B1"), "#REF!");
    // Saving under the name that was missing is enough, nothing has to be opened. The inserted row
    // has put the 6 in A3, which B1 reads.
    save(book, "other.quadrel");
    EXPECT_EQ(old->value("B1"), "6");
}

// A rule for what may be typed, and a file that can't be read.
TEST_F(Links, LiveInRulesAndOutlastAFailedOpening)
{
    TestBook reader("2");
    const CellPos pos = {0, 0};
    const Range cell = {pos, pos};
    // Tests what A1 holds at the moment of the call against the rule of its style, so a call after
    // typing judges the new value.
    const auto check = [&] {
        bool showed;
        return validation_eval(reader.wbc, sheet_style_get(reader.sheet(), 0, 0), reader.sheet(), &pos, &showed);
    };
    {
        TestBook book("1\n2");
        save(book, prices);
        const ParsePos pp = {pos, reader.sheet(), reader.wb};
        QdlStyle *style = mstyle_new();
        mstyle_set_validation(style, validation_new(VALIDATION_STYLE_STOP, VALIDATION_TYPE_IN_LIST, VALIDATION_OP_NONE,
                                                    nullptr, nullptr,
                                                    qdl_expr_parse_str_simple(formula("Sheet1!A1:A2").c_str() + 1, &pp),
                                                    nullptr, true, true));
        sheet_apply_style(reader.sheet(), &cell, style);
        EXPECT_EQ(check(), VALIDATION_STATUS_VALID);
        reader.type("B1", formula("Sheet1!A2").c_str());
    }
    reader.type("A1", "3");
    EXPECT_EQ(check(), VALIDATION_STATUS_VALID); // nobody knows

    // The good contents are kept and replaced with XML that breaks off in the middle. Opening
    // gives null, and the attempt must not harm the links that were waiting for this very file.
    const std::string file = folder.read(prices);
    folder.write(prices, "<?xml version=\"1.0\"?><Workbook><nonsense");
    const auto cc = recording_context_new();
    const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(cc.get())));
    EXPECT_EQ(wb_view_new_from_uri(uri(prices).c_str(), nullptr, ioc.get(), nullptr), nullptr);
    EXPECT_EQ(reader.entered("B1"), formula("Sheet1!A2"));

    folder.write(prices, file);
    const auto book = open(prices);
    // The list can be read again and holds 1 and 2, so the 3 that passed while the source was
    // closed is now turned down. The stop style makes that a discard.
    EXPECT_EQ(check(), VALIDATION_STATUS_INVALID_DISCARD);
    reader.type("A1", "2");
    EXPECT_EQ(check(), VALIDATION_STATUS_VALID);
    EXPECT_EQ(reader.value("B1"), "2");
}

// Two ways for a link to have no target: a name removed while a formula still reads it, and a span
// of sheets whose first sheet doesn't exist yet.
TEST_F(Links, OutlastRemovedNamesAndFindSheetsAtEitherEnd)
{
    TestBook reader;
    const ParsePos here = {{0, 0}, reader.sheet(), reader.wb};
    // The sheet has a name of its own, so the duplicate made further down has a name to copy
    // besides the link in A1.
    expr_name_add(&here, "own", qdl_expr_new_constant(value_new_int(1)), nullptr, true);
    {
        TestBook book("[Other]\n1\n[Two]\n2\n[Three]\n3");
        const ParsePos scope = {{0, 0}, nullptr, book.wb};
        QdlNamedExpr *rate = expr_name_add(&scope, "rate", qdl_expr_new_constant(value_new_int(7)), nullptr, true);
        save(book, prices);
        reader.type("A1", formula("rate").c_str());
        // The name goes while A1 reads it, and its workbook closes straight after. Duplicating the
        // sheet must then still cope with the link, and the copy shows #REF! as well.
        expr_name_remove(rate);
    }
    (void)cmd_clone_sheet(reader.wbc, reader.sheet());
    EXPECT_EQ(reader.value("Sheet1(2)!A1"), "#REF!");

    const std::string sum = "=sum(" + formula("One:Three!A1").substr(1) + ")";
    reader.type("A2", sum.c_str());
    const auto book = open(prices);
    // The source types a link to itself for a sheet called One, which it doesn't have: its sheets
    // are Other, Two and Three.
    book->type("B1", sum.c_str());
    EXPECT_EQ(book->entered("B1"), sum) << "without the place nobody could read it again";
    EXPECT_EQ(reader.value("A2"), "#REF!");
    (void)cmd_rename_sheet(book->wbc, book->sheet(), "Other", "One");
    EXPECT_EQ(reader.value("A2"), "6");
    // Once Other is called One, the span is found and gives 1+2+3 = 6. The link is now known to
    // lead into its own workbook, so its text has no place in front any more.
    EXPECT_EQ(book->value("B1") + book->entered("B1"), "6=sum(One:Three!A1)");
}

// The file is replaced by a different workbook with names of the same text. Links to names must
// take the values of the newcomer, and one it doesn't define stays #REF! until it does.
TEST_F(Links, FindTheNamesOfAWorkbookThatTakesThePlace)
{
    const auto define = [](const TestBook &book, Sheet *sheet, const char *name, int value) {
        const ParsePos scope = {{0, 0}, sheet, book.wb};
        expr_name_add(&scope, name, qdl_expr_new_constant(value_new_int(value)), nullptr, true);
    };
    TestBook reader;
    {
        TestBook book("1");
        define(book, nullptr, "rate", 7);
        define(book, nullptr, "later", 8);
        define(book, book.sheet(), "own", 9);
        save(book, prices);
        const ParsePos here = {{0, 0}, nullptr, reader.wb};
        expr_name_add(&here, "through", qdl_expr_parse_str_simple(formula("rate").c_str() + 1, &here), nullptr, true);
        reader.type("A1", formula("rate*2").c_str());
        reader.type("B1", formula("Sheet1!own").c_str());
        reader.type("C1", formula("later").c_str());
        reader.type("D1", "=through");
    }
    const auto results = [&] {
        return reader.value("A1") + " " + reader.value("B1") + " " + reader.value("C1") + " " + reader.value("D1");
    };
    const std::string closed = snapshot(reader.wb);
    EXPECT_EQ(results(), "#REF! #REF! #REF! #REF!");
    // The new workbook has rate 70 and own 90 but no later, so the four cells show 140, 90, #REF!
    // and 70. In the second round it is built afresh without later, which is why C1 must be broken
    // once more.
    for (const int round : {1, 2}) { // the second time, names of two closed workbooks wait at one place
        TestBook other("1");
        define(other, nullptr, "rate", 70);
        define(other, other.sheet(), "own", 90);
        save(other, prices);
        EXPECT_EQ(results(), "140 90 #REF! 70") << round;
        define(other, nullptr, "later", 80);
        // The name was added directly and not by a command, so the reader is recalculated by hand
        // before its values are read.
        workbook_recalc(reader.wb);
        EXPECT_EQ(results(), "140 90 80 70") << round;
        EXPECT_EQ(reader.entered("A1") + reader.entered("B1"), formula("rate*2") + formula("Sheet1!own"));
        // Saved again, now with later. That is why the last opening below finds 80 in C1.
        save(other, prices);
    }
    EXPECT_EQ(snapshot(reader.wb), closed);
    const auto again = open(prices);
    EXPECT_EQ(results(), "140 90 80 70");
}

// What is thrown away never happened for readers either.
TEST_F(Links, ReadTheSavedCellsWhenChangesAreThrownAway)
{
    {
        TestBook book("[List]\n3\n5\n7\n[Gone]\n9\n[Old]\n11");
        save(book, prices);
    }
    TestBook reader;
    {
        const auto book = open(prices);
        const char *const cells[] = {"List!A2", "List!A3", "Gone!A1", "Old!A1", "List!A1"};
        for (int i = 0; i < 5; ++i)
            reader.type(("A" + std::to_string(i + 1)).c_str(), formula(cells[i]).c_str());
        const ParsePos scope = {{0, 0}, nullptr, reader.wb};
        expr_name_add(&scope, "gone", qdl_expr_parse_str_simple(formula("Gone!$A$1").c_str() + 1, &scope), nullptr,
                      true);
        reader.type("A6", "=gone");
        save(reader, orders);
        // List was 3, 5, 7. The new first row moves them to A2, A3 and A4, the next line deletes
        // the row with the 7, and the one after it the row with the 3, which is undone. That
        // leaves A1 reading List!A3 with the value 5, and A2 broken.
        cmd_insert_rows(book->wbc, book->sheet(), 0, 1);
        cmd_delete_rows(book->wbc, book->sheet(), 3, 1);
        cmd_delete_rows(book->wbc, book->sheet(), 1, 1);
        command_undo(book->wbc);
        SheetReorganisation change;
        change.sheets.push_back({.place = 1, .is_deleted = true});
        (void)cmd_reorganize_sheets(book->wbc, std::move(change));
        (void)cmd_rename_sheet(book->wbc, book->sheet("Old"), "Old", "New");
        EXPECT_EQ(reader.value("A1") + reader.value("A2") + reader.value("A3") + reader.value("A4"), "5#REF!#REF!11");
        EXPECT_EQ(reader.entered("A1"), formula("List!A3"));
        // Forgets what the control was told so far, so the edit line looked for below can only
        // come from closing the source without saving.
        reader.wbc->calls.clear();
    }
    // The inserted row was never saved, so the text goes back to the cell as the file has it. This
    // happens on closing, before the file is opened again.
    EXPECT_EQ(reader.entered("A1"), formula("List!A2"));
    EXPECT_TRUE(reader.wbc->was_told("edit_line_set \"" + formula("List!A2") + "\""));
    const auto again = open(prices);
    EXPECT_EQ(reader.value("A1") + " " + reader.value("A2") + " " + reader.value("A3") + " " + reader.value("A4"),
              "5 7 9 11");
    EXPECT_EQ(reader.value("A5"), "3"); // its deletion had been undone
    EXPECT_EQ(reader.value("A6"), "9");
}

// A span loses its first sheet by a change that is thrown away. Without Jan the sum is 10+100 =
// 110. After reopening, Jan and its original A1 count again, and the sum is 111.
TEST_F(Links, OverSeveralSheetsComeBackWithTheFirstOne)
{
    auto book = std::make_unique<TestBook>("[Jan]\n1\n[Feb]\n10\n[Mar]\n100");
    save(*book, prices);
    TestBook reader;
    reader.type("A1", ("=sum(" + formula("Jan:Mar!A1").substr(1) + ")").c_str());
    cmd_insert_rows(book->wbc, book->sheet(), 0, 1);
    SheetReorganisation change;
    change.sheets.push_back({.place = 0, .is_deleted = true});
    (void)cmd_reorganize_sheets(book->wbc, std::move(change));
    EXPECT_EQ(reader.value("A1"), "110");
    book.reset();
    const auto again = open(prices);
    EXPECT_EQ(reader.value("A1"), "111");
}

// The original List is deleted and its duplicate takes over the name before saving. After
// reopening, the link must find the sheet the file has under that name, although an earlier sheet
// of the same name was deleted in the same session.
TEST_F(Links, ReadTheSheetThatWasSavedInPlaceOfADeletedOne)
{
    auto book = std::make_unique<TestBook>("[List]\n5");
    save(*book, prices);
    TestBook reader;
    (void)cmd_clone_sheet(book->wbc, book->sheet());
    SheetReorganisation change;
    change.sheets.push_back({.place = 0, .is_deleted = true});
    (void)cmd_reorganize_sheets(book->wbc, std::move(change));
    (void)cmd_rename_sheet(book->wbc, book->sheet(), nullptr, "List");
    save(*book, prices);
    reader.type("A1", formula("List!A1").c_str());
    book.reset();
    EXPECT_EQ(reader.value("A1"), "#REF!");
    const auto opened = open(prices);
    EXPECT_EQ(reader.value("A1"), "5");
}

// A formula that was moved to the workbook whose name it reads.
TEST_F(Links, ToTheirOwnWorkbookGoWithItsFile)
{
    {
        TestBook book("1");
        const ParsePos scope = {{0, 0}, nullptr, book.wb};
        expr_name_add(&scope, "rate", qdl_expr_new_constant(value_new_int(7)), nullptr, true);
        save(book, prices);
        // The book is called prices at this point, so the formula names its own workbook. Saving
        // under another name must take the link along, otherwise the copy would read the old file.
        book.type("A1", formula("rate*2").c_str());
        save(book, "copy.quadrel");
    }
    const auto copy = open("copy.quadrel");
    // Text and value run together here: "=rate*2" followed by 14.
    EXPECT_EQ(copy->entered("A1") + copy->value("A1"), "=rate*214");

    // It is named where the sheet has a name of the same text.
    const ParsePos scope = {{0, 0}, copy->sheet(), copy->wb};
    // The sheet's own rate is 3 and would win over the workbook's 7 if the link were written as a
    // bare name. The value has to stay 14, and 6 would show that the wrong name was read.
    expr_name_add(&scope, "rate", qdl_expr_new_constant(value_new_int(3)), nullptr, true);
    copy->type("A1", ("=[" + uri("copy.quadrel") + "]rate*2").c_str());
    save(*copy, "other.quadrel");
    // Copied on the disk, so the program had no chance to adapt the file to its new name. A link
    // to its own workbook must be recognised without comparing the place.
    std::filesystem::copy_file(folder / "other.quadrel", folder / "renamed.quadrel");
    for (const char *name : {"other.quadrel", "renamed.quadrel"})
        EXPECT_EQ(open(name)->value("A1"), "14") << name;
}

TEST_F(Links, ToNamesStayTheSameOnADuplicatedSheet)
{
    {
        TestBook book;
        const ParsePos scope = {{0, 0}, nullptr, book.wb};
        expr_name_add(&scope, "rate", qdl_expr_new_constant(value_new_int(7)), nullptr, true);
        save(book, prices);
    }
    TestBook month(" | 5");
    month.type("A1", formula("rate*B1").c_str());
    const ParsePos scope = {{0, 0}, nullptr, month.wb};
    expr_name_add(&scope, "hours", qdl_expr_parse_str_simple("Sheet1!$B$1", &scope), nullptr, true);
    const auto book = open(prices);
    (void)cmd_clone_sheet(month.wbc, month.sheet());
    // The duplicate must read its own B1 and the source's rate: 6*7 = 42. A result of 35 would
    // mean that it still reads the 5 on the first sheet.
    month.type("Sheet1(2)!B1", "6");
    EXPECT_EQ(month.value("Sheet1(2)!A1"), "42");
}

// Each run calls its first new workbook the same, and people save under that name.
TEST_F(Links, OfANewWorkbookLeadToTheFileThatHasItsFirstName)
{
    {
        TestBook book("5");
        save(book, prices);
    }
    {
        TestBook summary("7");
        // Gives a new workbook the URI of the file without loading or saving anything, so two open
        // workbooks share one URI and only book was read from the file.
        workbook_set_uri(summary.wb, uri(prices).c_str());
        const auto book = open(prices);
        summary.type("A2", formula("Sheet1!A1").c_str());
        save(summary, orders);
    }
    TestBook next("[Sheet1]\n9\n[Two]");
    workbook_set_uri(next.wb, uri(prices).c_str());
    const auto reader = open(orders);
    // Changing the sheets of the new workbook is a moment when waiting links might be tried again.
    // A2 must not settle for it: 9 would show that it did.
    cmd_rename_sheet(next.wbc, workbook_sheet_by_index(next.wb, 1), nullptr, "Three");
    EXPECT_EQ(reader->value("A2"), "#REF!");
    const auto book = open(prices);
    EXPECT_EQ(reader->value("A2"), "5");
    TestBook newest("9");
    workbook_set_uri(newest.wb, uri(prices).c_str());
    EXPECT_EQ(open(orders)->value("A2"), "5");
}

// "Book2" may be a file that was opened first.
TEST_F(Links, TellNewWorkbooksFromOpenFiles)
{
    int number = 0;
    const TestBook book;
    // The number depends on how many new workbooks this process has made, so it is read from the
    // name and not assumed.
    ASSERT_EQ(sscanf(book.wb->basename->c_str(), "Book%d", &number), 1);
    workbook_set_uri(book.wb, uri(("Book" + std::to_string(number + 1) + ".quadrel").c_str()).c_str());
    // Counting on by one would give the new workbook the name that was just taken.
    EXPECT_NE(TestBook().wb->basename, book.wb->basename);
}

// "=thanks" may come from a text file.
TEST_F(Links, LeadToDefinedNamesAlone)
{
    TestBook source("=thanks\n=thanks&\"!\"\n=rate"), target;
    const ParsePos there = {{0, 0}, nullptr, source.wb}, here = {{0, 0}, nullptr, target.wb};
    expr_name_add(&there, "rate", qdl_expr_new_constant(value_new_int(7)), nullptr, true);
    save(source, prices);
    const Range cells = {{0, 0}, {0, 2}};
    const OwnedRegion copied(clipboard_copy_range(source.sheet(), &cells));
    const PasteTarget pt = {target.sheet(), cells, PASTE_CONTENT};
    (void)cmd_paste_copy(target.wbc, &pt, copied.get());
    EXPECT_EQ(target.entered("A1") + target.value("A1") + target.entered("A3"), "=thanks#NAME?" + formula("rate"));
    expr_name_add(&here, "thanks", qdl_expr_new_constant(value_new_string("Merci")), nullptr, true);
    workbook_recalc(target.wb);
    EXPECT_EQ(target.value("A2"), "Merci!");
}

// The edit line shows the text of A1. It has to be told anew when the source gets its first file
// or its sheet another name, though nobody touched the reader.
TEST_F(Links, AreShownWithPresentNames)
{
    TestBook reader, book("5");
    reader.type("A1", ("=[" + std::string(workbook_get_uri(book.wb)) + "]Sheet1!A1").c_str());
    reader.wbc->calls.clear();
    save(book, prices);
    EXPECT_TRUE(reader.wbc->was_told("edit_line_set \"" + formula("Sheet1!A1") + "\""));
    (void)cmd_rename_sheet(book.wbc, book.sheet(), "Sheet1", "List");
    EXPECT_TRUE(reader.wbc->was_told("edit_line_set \"" + formula("List!A1") + "\""));
}

TEST_F(Links, AreFoundWhereBothFilesHaveMovedOrWereCopied)
{
    {
        TestBook book("5"), reader;
        save(book, prices);
        reader.type("A1", formula("Sheet1!A1").c_str());
        save(reader, orders);
    }
    // Puts a copy into a subfolder and returns its path relative to the scratch folder, as uri()
    // wants it. create_directory does nothing if the folder is there, so several files can go to
    // the same one.
    const auto copy = [this](const char *name, const char *to) {
        std::filesystem::create_directory(folder.path / to);
        std::filesystem::copy_file(folder.path / name, folder.path / to / name);
        return std::string(to) + "/" + name;
    };
    {
        const std::string next_prices = copy(prices, "next"), next_orders = copy(orders, "next");
        const auto book = open(prices);
        book->type("A1", "6");
        const auto reader = open(orders), next_reader = open(next_orders.c_str()), next = open(next_prices.c_str());
        // The home copy of prices was changed to 6 in memory, while the one in next still has 5. A
        // reader prefers the copy beside it.
        EXPECT_EQ(reader->value("A1") + next_reader->value("A1"), "65"); // each its own
        // This folder has no prices of its own, so the reader falls back on the place its file
        // names and finds the 6 there.
        EXPECT_EQ(open(copy(orders, "alone").c_str())->value("A1"), "6");
        // Nor does a copy that got the name of what it reads read itself.
        const std::string renamed = std::string("alone/") + prices;
        std::filesystem::copy_file(folder.path / orders, folder.path / renamed);
        EXPECT_EQ(open(renamed.c_str())->value("A1"), "6");
    }
    const std::string names[] = {copy(prices, "new"), copy(orders, "new")};
    for (const char *name : {prices, orders})
        std::filesystem::remove(folder.path / name);
    // With the originals gone, the moved files have to find each other whichever is opened first.
    // names[0] is the source, so in the first round the reader is the second one opened.
    for (const int first : {0, 1}) {
        const auto one = open(names[first].c_str()), other = open(names[1 - first].c_str());
        EXPECT_EQ((first ? one : other)->value("A1"), "5") << first;
    }
}

TEST_F(Links, FindWhatWasSentAlongByMail)
{
    std::filesystem::create_directory(folder.path / "inbox");
    {
        TestBook book("5"), reader;
        save(book, prices);
        reader.type("A1", formula("Sheet1!A1").c_str());
        save(reader, orders);
        const Ref copy(ov_file_create(uri("inbox/orders.quadrel").c_str(), nullptr));
        gsf_output_set_name(copy.get(),
                            workbook_get_uri(reader.wb)); // where it belongs, though it is written elsewhere
        const auto cc = recording_context_new();
        const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(cc.get())));
        quadrel_xml_write_workbook(nullptr, ioc.get(), reader.wbv, copy.get());
        gsf_output_close(copy.get());
    }
    std::filesystem::copy_file(folder.path / prices, folder.path / "inbox" / prices);
    // Both copies of the source are open, with 6 at home and 5 in the inbox. The 5 expected below
    // shows that the reader takes its neighbour, although its file names the home folder.
    const auto home = open(prices), sent = open((std::string("inbox/") + prices).c_str());
    home->type("A1", "6");
    EXPECT_EQ(open("inbox/orders.quadrel")->value("A1"), "5");
}

// This year's accounts begin with the balance of last year's, which have the same name in another folder.
TEST_F(Links, ToAFileThatIsGoneDontReadAnotherOneOfItsName)
{
    for (const char *name : {"2025", "2026", "card"})
        std::filesystem::create_directory(folder.path / name);
    {
        TestBook last("5"), accounts("7"), report;
        save(last, "2025/accounts.quadrel");
        save(accounts, "2026/accounts.quadrel");
        const std::string before = "=[" + uri("2025/accounts.quadrel") + "]Sheet1!A1";
        accounts.type("B1", before.c_str());
        save(accounts, "2026/accounts.quadrel");
        report.type("A1", before.c_str());
        save(report, "2026/alone.quadrel");
        report.type("B1", ("=[" + uri("2026/accounts.quadrel") + "]Sheet1!A1").c_str());
        save(report, "2026/report.quadrel");
    }
    std::filesystem::remove_all(folder.path / "2025");
    for (const char *place : {"2026/", "card/"}) {
        const auto accounts = open((place + std::string("accounts.quadrel")).c_str()),
                   report = open((place + std::string("report.quadrel")).c_str());
        EXPECT_EQ(accounts->value("B1"), "#REF!") << place;
        EXPECT_EQ(report->value("A1") + report->value("B1"), "#REF!7") << place;
        // Done in the first round because the second one opens the copies in card. There the
        // report must still find the accounts beside it for B1 and leave A1 broken.
        if (place[0] == '2') {
            EXPECT_EQ(open("2026/alone.quadrel")->value("A1"), "#REF!");
            for (const char *name : {"accounts.quadrel", "report.quadrel"})
                std::filesystem::copy_file(folder.path / "2026" / name, folder.path / "card" / name);
        }
    }
}

// The same file is open twice, and the reader is joined to the first copy. When that one closes,
// it must move over to the second, whose unsaved 6 it then shows, and not break.
TEST_F(Links, ReadAnotherCopyOfTheFileWhenTheirsCloses)
{
    {
        TestBook book("5");
        save(book, prices);
    }
    TestBook reader;
    auto first = open(prices);
    reader.type("A1", formula("Sheet1!A1").c_str());
    const auto second = open(prices);
    second->type("A1", "6");
    first.reset();
    EXPECT_EQ(reader.value("A1"), "6");
}

// Whoever opens a workbook sees it as if it had been open all the time.
TEST_F(Links, OfAFileFollowWhatHasMovedSinceItWasWritten)
{
    const Range rule = {{0, 0}, {0, 0}};
    {
        TestBook book("fig | 1\nplum | 2\nkiwi | 3\npear | 4"), reader("2");
        save(book, prices);
        const ParsePos here = {{0, 0}, reader.sheet(), reader.wb}, scope = {{0, 0}, nullptr, reader.wb};
        const auto parse = [&](const char *text, const ParsePos &pos) {
            return qdl_expr_parse_str_simple(formula(text).c_str() + 1, &pos);
        };
        expr_name_add(&scope, "kiwi", parse("Sheet1!$B$3", scope), nullptr, true);
        QdlStyle *style = mstyle_new();
        mstyle_set_validation(style, validation_new(VALIDATION_STYLE_STOP, VALIDATION_TYPE_IN_LIST, VALIDATION_OP_NONE,
                                                    nullptr, nullptr, parse("Sheet1!B2", here), nullptr, true, true));
        sheet_apply_style(reader.sheet(), &rule, style);
        reader.type("B1", formula("Sheet1!B1").c_str());
        reader.type("B2", formula("Sheet1!B2").c_str());
        reader.type("B3", "=kiwi");
        reader.type("B4", ("=sum(" + formula("Sheet1!B2:B4").substr(1) + ")").c_str());
        save(reader, orders);
    }
    // The four cells and the list rule in one text, so a rule that lost its cell shows up along
    // with the values.
    const auto results = [&](const TestBook &reader) {
        const CellPos pos = {0, 0};
        bool showed;
        const bool is_valid = validation_eval(reader.wbc, sheet_style_get(reader.sheet(), 0, 0), reader.sheet(), &pos,
                                              &showed) == VALIDATION_STATUS_VALID;
        return reader.value("B1") + " " + reader.value("B2") + " " + reader.value("B3") + " " + reader.value("B4") +
               (is_valid ? " valid" : " wrong");
    };
    const std::string read = folder.read(prices), reading = folder.read(orders);
    for (const char *then :
         {"discard", "undo", "save, undo", "save", "save reader", "save reader, undo", "save, undo, open"}) {
        SCOPED_TRACE(then);
        // Both files are put back first, since most of the endings overwrite one or the other.
        folder.write(prices, read);
        folder.write(orders, reading);
        auto book = open(prices);
        // Fig, plum, kiwi and pear stand in rows 1 to 4. Two rows come in below fig, then fig's
        // row goes, then a column comes in on the left. The numbers 2, 3 and 4 end up in C3:C5,
        // and the cell with the 1 is gone, which gives "#REF! 2 3 9".
        cmd_insert_rows(book->wbc, book->sheet(), 1, 2);
        cmd_delete_rows(book->wbc, book->sheet(), 0, 1);
        cmd_insert_cols(book->wbc, book->sheet(), 0, 1);
        auto reader = open(orders);
        EXPECT_EQ(results(*reader), "#REF! 2 3 9 valid");
        EXPECT_TRUE(workbook_is_dirty(reader->wb)) << "once the other one is saved, the file is out of date";
        const std::string end = then;
        // Asked before the plain "save", which these endings begin with as well.
        if (end.starts_with("save reader")) {
            save(*reader, orders);
            reader.reset();
            if (end.ends_with("undo"))
                for (int i = 0; i < 3; ++i)
                    command_undo(book->wbc);
            reader = open(orders);
            // The reader's file was written after fig's row had gone, so B1 stays #REF! even when
            // the undos bring that row back. The other links are led back to their old cells,
            // which makes the reader differ from its file.
            EXPECT_EQ(results(*reader), "#REF! 2 3 9 valid");
            EXPECT_EQ(workbook_is_dirty(reader->wb), end.ends_with("undo"));
            continue;
        }
        if (end.ends_with("open")) {
            reader.reset();
            save(*book, prices);
            for (int i = 0; i < 3; ++i)
                command_undo(book->wbc);
            reader = open(orders);
            // The reader's file still has the original cells, while the source's file has the
            // moved ones. What counts is the source as it stands in memory after the three undos,
            // so B1 works again.
            EXPECT_EQ(results(*reader), "1 2 3 9 valid");
            continue;
        }
        if (end.starts_with("save"))
            save(*book, prices);
        if (end.ends_with("undo")) {
            for (int i = 0; i < 3; ++i)
                command_undo(book->wbc);
            EXPECT_EQ(results(*reader), "1 2 3 9 valid");
        }
        if (end == "save, undo")
            save(*book, prices);
        book.reset();
        book = open(prices);
        // Only a source saved with its changes keeps them for the reader. In the other endings
        // that get here, the file has the original rows again or still has them.
        EXPECT_EQ(results(*reader), end == "save" ? "#REF! 2 3 9 valid" : "1 2 3 9 valid");
    }
}

// The reader is loaded while the sheet exists only in the source's undo list. Undo has to bring
// the sheet back for links that weren't there when it was deleted, and redo has to take it away
// again.
TEST_F(Links, OfAFileThatIsOpenedWhileTheirSheetIsAwayFindItWhenItComesBack)
{
    TestBook book("[List]\n5\n[Notes]"), reader;
    save(book, prices);
    reader.type("A1", (formula("List!A1") + "*2").c_str());
    save(reader, orders);
    SheetReorganisation change;
    change.sheets.push_back({.place = 0, .is_deleted = true});
    (void)cmd_reorganize_sheets(book.wbc, std::move(change));
    const auto opened = open(orders);
    EXPECT_EQ(opened->value("A1"), "#REF!");
    command_undo(book.wbc);
    EXPECT_EQ(opened->value("A1"), "10");
    command_redo(book.wbc);
    EXPECT_EQ(opened->value("A1"), "#REF!");
}

// Next week's prices stand where this week's were deleted.
TEST_F(Links, OfAClosedFileOutlastThatAListIsReplaced)
{
    {
        TestBook book("10\n20\n30"), reader;
        save(book, prices);
        reader.type("A1", (formula("Sheet1!A2") + "*2").c_str());
        reader.type("A2", ("=sum(" + formula("Sheet1!A1:A3").substr(1) + ")").c_str());
        save(reader, orders);
    }
    const auto book = open(prices);
    cmd_delete_rows(book->wbc, book->sheet(), 1, 2);
    book->type("A2", "21");
    auto reader = open(orders);
    // A2 was deleted, but nothing moved up into its place and a new 21 was typed there, so the
    // stored link reads the new cell: 21*2 = 42, and the sum is 10+21 = 31.
    EXPECT_EQ(reader->value("A1") + reader->entered("A1"), "42" + formula("Sheet1!A2") + "*2");
    EXPECT_EQ(reader->value("A2"), "31");
    save(*reader, "copy.quadrel");
    EXPECT_EQ(open("copy.quadrel")->value("A1"), "42");
    command_undo(book->wbc);
    command_undo(book->wbc);
    // Two undos take back the typed 21 and the deletion. The link has to come back to the old 20
    // without its text having changed.
    EXPECT_EQ(reader->value("A1") + reader->entered("A1"), "40" + formula("Sheet1!A2") + "*2");
}

// The counterpart of a replaced list: here other cells move into the place of the deleted one, and
// the link must break and not read whatever stands there now.
TEST_F(Links, OfAClosedFileTakeNoNeighbourForADeletedCell)
{
    {
        TestBook book("10\n20\n30\n=sum(A1:A3)"), reader;
        save(book, prices);
        for (const char *place : {"A1", "A2", "A3"})
            reader.type(place, formula(("Sheet1!" + std::string(place)).c_str()).c_str());
        save(reader, orders);
    }
    const auto book = open(prices);
    // Loads the reader afresh at each call, so the links are worked out from the stored file and
    // not carried along in memory.
    const auto results = [&] {
        const auto reader = open(orders);
        return reader->value("A2") + " " + reader->value("A3");
    };
    cmd_delete_rows(book->wbc, book->sheet(), 1, 1);
    EXPECT_EQ(results(), "#REF! 30") << "a sum would count the 30 twice";
    command_undo(book->wbc);
    cmd_delete_rows(book->wbc, book->sheet(), 2, 1);
    EXPECT_EQ(results(), "20 #REF!") << "the total has moved up";
    command_undo(book->wbc);
    // Moves A3 up by one, over A2. The cell with the 20 is overwritten, not deleted, but for a
    // stored link it is just as gone, and the link to A3 follows the 30 to its new place.
    const QdlExprRelocateInfo up = {
        .origin = {{0, 2}, {0, 2}}, .origin_sheet = book->sheet(), .target_sheet = book->sheet(), .row_offset = -1};
    (void)cmd_paste_cut(book->wbc, &up, true, nullptr);
    EXPECT_EQ(results(), "#REF! 30");
}

// A row comes in, a reader is saved and closed, and the row goes again.
TEST_F(Links, OfAClosedFileAreKnownToReadOtherCellsAfterAnUndo)
{
    TestBook book("3\n5\n7");
    save(book, prices);
    // Gives the name of a file whose links no longer fit the source, before the bar for the source
    // as it is now and behind it for the source as its file has it. An empty side means that there
    // is none.
    const auto followers = [&] {
        return past_moves_follower(book.wb, PLACES_NOW) + "|" + past_moves_follower(book.wb, PLACES_IN_FILE);
    };
    {
        TestBook reader;
        reader.type("A1", formula("Sheet1!A2").c_str());
        save(reader, orders);
        EXPECT_EQ(followers(), "|");
        cmd_insert_rows(book.wbc, book.sheet(), 1, 1);
        save(reader, orders);
    }
    EXPECT_EQ(followers(), "|" + std::string(orders)); // if the row isn't saved
    command_undo(book.wbc);
    // The reader's file says A3 because it was saved with the row in. After the undo that fits
    // neither the workbook in memory nor its file, so both sides name it.
    EXPECT_EQ(followers(), orders + std::string("|") + orders);
    const auto again = open(orders);
    // Loading leads the stored A3 back to A2, which holds the 5. Saving it then brings the file up
    // to date, and both sides are empty again.
    EXPECT_EQ(again->value("A1"), "5");
    save(*again, orders);
    EXPECT_EQ(followers(), "|");
}

TEST_F(Links, ReadTheSavedCellsAlsoWhenSomebodyElseHasWrittenTheFile)
{
    {
        TestBook book("10\n20\n30"), reader;
        save(book, prices);
        reader.type("A1", formula("Sheet1!A2").c_str());
        save(reader, orders);
    }
    const auto now = std::filesystem::file_time_type::clock::now();
    std::filesystem::last_write_time(folder / prices, now - std::chrono::hours(1)); // by an earlier run
    const auto reader = open(orders);
    {
        const auto book = open(prices);
        cmd_insert_rows(book->wbc, book->sheet(), 0, 1);
        // Makes the file look newer than the one that was opened, as if written by somebody else,
        // while the inserted row is still unsaved.
        std::filesystem::last_write_time(folder / prices, now + std::chrono::hours(1));
    }
    const auto book = open(prices);
    // The row was thrown away, so the link must be back at A2 and show 20. If it had stayed on A3,
    // it would show 30.
    EXPECT_EQ(reader->value("A1"), "20");
}

TEST_F(Links, FollowAWorkbookThatWasSavedElsewhereAndComesBack)
{
    {
        TestBook book("10\n20\n30"), reader;
        save(book, prices);
        reader.type("A1", formula("Sheet1!A2").c_str());
        save(reader, orders);
    }
    const auto book = open(prices);
    cmd_insert_rows(book->wbc, book->sheet(), 0, 1);
    // The workbook now belongs to another file that has the new row in it. Saving it as prices
    // right after must not lose track of the moves that orders, written before them, still needs.
    save(*book, "backup.quadrel");
    save(*book, prices);
    // The 20 stands in A3 now. Reading the stored A2 as it is would give 10.
    EXPECT_EQ(open(orders)->value("A1"), "20");
}
