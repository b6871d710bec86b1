/*
 * Tests two things besides looks that a style can carry, a validation rule and a hyperlink. A rule
 * is built from text, put into a style and applied to cells; the tests then evaluate contents and
 * look at the message shown, or run commands and read the rule back as text from the cell that
 * holds it. A hyperlink gets a target, is activated, and shows its effect in a file written by a
 * script, in the selection or in the last error. Several tests undo their commands and expect the
 * texts or the snapshot from before.
 */
#include "base/text.h"
#include "core/command/cmd_filter_rows.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_move_cells.h"
#include "core/command/cmd_paste.h"
#include "core/command/cmd_sheet.h"
#include "core/command/command.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/formula/rewrite.h"
#include "core/style/hyperlink.h"
#include "core/style/sheet_style.h"
#include "core/style/validation.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "support/comma_locale.h"
#include "support/main_loop.h"
#include "support/scratch_folder.h"
#include "support/test_book.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

// The limits are parsed as seen from A1, so B1 means one column to the right of whatever cell the
// rule ends up in. A null text gives a null expression. Callers that apply the style to a sheet
// release it from its owner, as the sheet takes it over.
static OwnedStyle with_rule(const TestBook &book, ValidationType type, ValidationOp op, const char *first,
                            const char *second, const char *msg = nullptr)
{
    ParsePos pp;
    parse_pos_init(&pp, book.wb, book.sheet(), 0, 0);
    const auto parse = [&](const char *text) { return text ? qdl_expr_parse_str_simple(text, &pp) : nullptr; };
    OwnedStyle style(mstyle_new());
    mstyle_set_validation(style.get(), validation_new(VALIDATION_STYLE_STOP, type, op, nullptr, msg, parse(first),
                                                      parse(second), false, false));
    return style;
}

TEST(Validation, SaysWhatIsWrongWithA1)
{
    // A message names the comparison that failed: between 1 and 10, the content 0 fails against 1
    // and 11 against 10, and where that range is forbidden, 5 is told that it isn't above 10. Text
    // length counts characters, which gives Köln 4. In a list, green accepts Green, but blank
    // cells don't accept 0. A limit or list that can't be evaluated, such as #REF! or a removed
    // name, lets the content pass.
    const struct {
        ValidationType type;
        ValidationOp op;
        const char *first, *second, *typed;
        const char *message; // null: the content is fine
    } cases[] = {
        {VALIDATION_TYPE_AS_INT, VALIDATION_OP_BETWEEN, "1", "10", "5", nullptr},
        {VALIDATION_TYPE_AS_INT, VALIDATION_OP_BETWEEN, "1", "10", "11", "11<=10 is not true."},
        {VALIDATION_TYPE_AS_INT, VALIDATION_OP_BETWEEN, "1", "10", "0", "0>=1 is not true."},
        {VALIDATION_TYPE_AS_INT, VALIDATION_OP_BETWEEN, "1", "10", "2.5", "'2.5' is not an integer"},
        {VALIDATION_TYPE_AS_INT, VALIDATION_OP_BETWEEN, "1", "10", "many", "'many' is not a number"},
        {VALIDATION_TYPE_AS_DATE, VALIDATION_OP_GT, "1", nullptr, "soon", "'soon' is not a valid date"},
        {VALIDATION_TYPE_AS_NUMBER, VALIDATION_OP_GT, "1", nullptr, "#N/A", "'#N/A' is an error"},
        {VALIDATION_TYPE_AS_INT, VALIDATION_OP_NOT_BETWEEN, "1", "10", "5", "5>10 is not true."},
        {VALIDATION_TYPE_AS_INT, VALIDATION_OP_NOT_BETWEEN, "1", "10", "0", nullptr},
        {VALIDATION_TYPE_AS_INT, VALIDATION_OP_NOT_BETWEEN, "1", "10", "11", nullptr},
        {VALIDATION_TYPE_AS_NUMBER, VALIDATION_OP_LT, "B1", nullptr, "3", "3<B1 is not true."},
        {VALIDATION_TYPE_AS_NUMBER, VALIDATION_OP_LT, "B1", nullptr, "=B1-1", nullptr},
        {VALIDATION_TYPE_TEXT_LENGTH, VALIDATION_OP_EQUAL, "4", nullptr, "Köln", nullptr},
        {VALIDATION_TYPE_IN_LIST, VALIDATION_OP_NONE, nullptr, nullptr, "anything", nullptr},
        {VALIDATION_TYPE_IN_LIST, VALIDATION_OP_NONE, "$B$1:$C$9", nullptr, "3", nullptr},
        {VALIDATION_TYPE_IN_LIST, VALIDATION_OP_NONE, "#REF!", nullptr, "whatever the sheet held that is gone",
         nullptr},
        {VALIDATION_TYPE_IN_LIST, VALIDATION_OP_NONE, "removed_name", nullptr, "what the name had listed", nullptr},
        {VALIDATION_TYPE_AS_NUMBER, VALIDATION_OP_LT, "#REF!", nullptr, "3", nullptr},
        {VALIDATION_TYPE_IN_LIST, VALIDATION_OP_NONE, "{\"red\",\"green\"}", nullptr, "Green", nullptr},
        {VALIDATION_TYPE_IN_LIST, VALIDATION_OP_NONE, "$B$1:$C$9", nullptr, "0",
         "'0' is not in the list of allowed values"},
        {VALIDATION_TYPE_CUSTOM, VALIDATION_OP_NONE, "A1=B1", nullptr, "7", "A1=B1 is not true."},
        {VALIDATION_TYPE_ANY, VALIDATION_OP_NONE, nullptr, nullptr, "", "Cell A1 is not permitted to be blank"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.typed);
        // A1 is empty and B1 holds 3, so =B1-1 gives 2 and keeps below the limit B1. An empty text
        // in the table leaves A1 blank.
        TestBook book("| 3");
        if (*c.typed)
            sheet_cell_set_text(sheet_cell_fetch(book.sheet(), 0, 0), c.typed, nullptr);
        const OwnedStyle style = with_rule(book, c.type, c.op, c.first, c.second);
        const CellPos a1 = {0, 0};
        bool asked = false;
        const ValidationStatus status = validation_eval(book.wbc, style.get(), book.sheet(), &a1, &asked);
        EXPECT_EQ(status, c.message ? VALIDATION_STATUS_INVALID_DISCARD : VALIDATION_STATUS_VALID);
        EXPECT_EQ(asked, c.message != nullptr);
        if (c.message) {
            EXPECT_EQ(book.wbc->calls.back(),
                      text_printf("validation_msg 1 \"Quadrel: Validation\" \"%s\"", c.message));
        }
    }
}

TEST(Validation, ATypedTextIsTheEntryOfTheListThatReadsSo)
{
    const TestBook book("");
    const Range a1 = {{0, 0}, {0, 0}};
    sheet_style_apply_range(
        book.sheet(), &a1,
        with_rule(book, VALIDATION_TYPE_IN_LIST, VALIDATION_OP_NONE, "{\"cod\",\"Cod\",\"Hake\",\"2/14\",8}", nullptr)
            .release());
    // An entry with the same letters wins over one that differs in case, so Cod isn't turned into
    // cod although that comes first. The listed text 2/14 gets an apostrophe, which keeps it a
    // text when it is entered; the 8 of the list is a number and stays bare. What isn't listed
    // comes back as typed.
    const std::pair<const char *, const char *> cases[] = {
        {"hake", "Hake"}, {"Cod", "Cod"}, {"2/14", "'2/14"}, {"8", "8"}, {"eel", "eel"}};
    for (const auto &[typed, stored] : cases)
        EXPECT_EQ(validation_listed_text(book.sheet(), {0, 0}, typed), stored);
}

TEST(Validation, LimitsAreTypedAsTheCountryWritesThem)
{
    const TestBook book;
    // Lives to the end of the test, because both reading and showing a limit depend on the
    // country.
    const SessionIn germany("de_DE");
    ParsePos pp;
    parse_pos_init(&pp, book.wb, book.sheet(), 0, 0);
    // Days are counted, with the time as a fraction: 24.12.2026 is 357 days after 46023, and half
    // past twelve adds 12.5 / 24. In a number the dot groups thousands and the comma starts the
    // decimals, so 1.234,5 is 1234.5. A date may be typed with slashes or as its plain number and
    // is still shown with dots.
    const struct {
        ValidationType type;
        const char *typed;
        double limit; // 0: an expression
        const char *shown;
    } cases[] = {
        {VALIDATION_TYPE_AS_DATE, "01.01.2026", 46023, "01.01.2026"},
        {VALIDATION_TYPE_AS_DATE, "1/1/2026", 46023, "01.01.2026"},
        {VALIDATION_TYPE_AS_DATE, "46023", 46023, "01.01.2026"},
        {VALIDATION_TYPE_AS_DATE, "24.12.2026 12:30", 46380 + 12.5 / 24, "24.12.2026 12:30"},
        {VALIDATION_TYPE_AS_TIME, "08:00", 8 / 24., "08:00"},
        {VALIDATION_TYPE_AS_TIME, "08:00:30", 28830 / 86400., "8:00:30"},
        {VALIDATION_TYPE_AS_TIME, "48:00", 2, "48:00"},
        {VALIDATION_TYPE_AS_NUMBER, "1.234,5", 1234.5, "1234,5"},
        {VALIDATION_TYPE_AS_NUMBER, "1/2", 0, nullptr}, // a half
        {VALIDATION_TYPE_AS_DATE, "=A1/2", 0, nullptr},
        {VALIDATION_TYPE_IN_LIST, "12", 0, nullptr},
    };
    for (const auto &c : cases) {
        const OwnedExpr limit(validation_limit_typed(c.type, c.typed, &pp));
        ASSERT_EQ(bool(limit), c.limit != 0) << c.typed;
        if (!limit)
            continue;
        EXPECT_DOUBLE_EQ(value_get_as_float(qdl_expr_get_constant(limit.get())), c.limit);
        const std::string shown = validation_limit_as_text(c.type, limit.get(), &pp);
        EXPECT_EQ(shown, c.shown) << c.typed;
        // What is shown must read back as the same number, or a limit would change by being shown
        // and taken over again.
        const OwnedExpr again(validation_limit_typed(c.type, shown.c_str(), &pp));
        EXPECT_DOUBLE_EQ(value_get_as_float(qdl_expr_get_constant(again.get())), c.limit) << shown;
    }

    const OwnedStyle style(mstyle_new());
    mstyle_set_validation(style.get(),
                          validation_new(VALIDATION_STYLE_STOP, VALIDATION_TYPE_AS_DATE, VALIDATION_OP_LTE, nullptr,
                                         nullptr, validation_limit_typed(VALIDATION_TYPE_AS_DATE, "31.12.2026", &pp),
                                         nullptr, false, false));
    // One day above the limit. Both sides of the message have to appear as dates, not as the
    // numbers that are compared.
    sheet_cell_set_text(sheet_cell_fetch(book.sheet(), 0, 0), "1.1.2027", nullptr);
    const CellPos a1 = {0, 0};
    validation_eval(book.wbc, style.get(), book.sheet(), &a1, nullptr);
    EXPECT_THAT(book.wbc->calls.back(), testing::HasSubstr("01.01.2027<=31.12.2026 is not true."));
}

TEST(Validation, ShowsItsOwnMessage)
{
    TestBook book("12");
    const CellPos a1 = {0, 0};
    const OwnedStyle style =
        with_rule(book, VALIDATION_TYPE_AS_INT, VALIDATION_OP_LT, "10", nullptr, "A digit, please");
    validation_eval(book.wbc, style.get(), book.sheet(), &a1, nullptr);
    EXPECT_EQ(book.wbc->calls.back(), "validation_msg 1 \"Quadrel: Validation\" \"A digit, please\"");
}

TEST(Validation, FollowsTheCellsToWhichItRefers)
{
    // Each change acts on one column or row at or near the list $C$1:$C$2: a column before it
    // moves it, its own column takes it along, a row between its two cells widens it, and a column
    // behind it leaves it alone.
    const struct {
        Outcome (*change)(WorkbookControl *wbc, Sheet *sheet, int first, int count);
        int first;
        const char *list;
    } cases[] = {
        {cmd_insert_cols, 1, "$D$1:$D$2"}, {cmd_delete_cols, 1, "$B$1:$B$2"}, {cmd_delete_cols, 2, "#REF!"},
        {cmd_insert_rows, 1, "$C$1:$C$3"}, {cmd_insert_cols, 3, "$C$1:$C$2"},
    };
    for (const auto &c : cases) {
        TestBook book("x | | x\ny | | y");
        Sheet *sheet = book.sheet();
        const Range a1_a2 = {{0, 0}, {0, 1}};
        sheet_style_apply_range(
            sheet, &a1_a2,
            with_rule(book, VALIDATION_TYPE_IN_LIST, VALIDATION_OP_NONE, "$C$1:$C$2", nullptr).release());
        const std::string before = snapshot(book.wb);
        const auto list = [&] {
            ParsePos pp;
            parse_pos_init(&pp, book.wb, sheet, 0, 0);
            const Validation *rule = mstyle_get_validation(sheet_style_get(sheet, 0, 0));
            return qdl_expr_as_string(rule->expr[0].get(), &pp, qdl_expr_conventions_default);
        };
        (void)c.change(book.wbc, sheet, c.first, 1);
        EXPECT_EQ(list(), c.list);
        command_undo(book.wbc);
        EXPECT_EQ(list(), "$C$1:$C$2");
        EXPECT_EQ(snapshot(book.wb), before) << c.list;
    }
}

TEST(Validation, ReadsWhatItReadWhenItsRowGoesToAnotherSheetAndBack)
{
    const char *const members = "[Members]\nAnn |\nBob |\nCid |\n[Gone]";
    TestBook book(members), other, next_year(members);
    for (const TestBook *named : {&book, &next_year}) {
        const ParsePos scope = {{0, 0}, nullptr, named->wb};
        expr_name_add(&scope, "people", qdl_expr_parse_str_simple("Members!$A$1:$A$3", &scope), nullptr, true);
    }
    const Range b = {{1, 0}, {1, 2}};
    const auto list = [](Sheet *sheet, int row) {
        const ParsePos pp = {{1, row}, sheet, sheet->workbook};
        const Validation *rule = mstyle_get_validation(sheet_style_get(sheet, 1, row));
        return qdl_expr_as_string(rule->expr[0].get(), &pp, qdl_expr_conventions_default);
    };
    // The rule as parsed in A1 and as B2 shows it: one column and one row further, B1 becomes C2,
    // B$1 keeps its row, and names and absolute references don't change.
    for (const auto &[rule, of_bob] : {std::pair("people", "people"),
                                       {"B1", "C2"},
                                       {"B$1", "C$1"},
                                       {"$A$1:$A$3", "$A$1:$A$3"},
                                       {"$A$1", "$A$1"}}) { // as A1 sees it
        sheet_style_apply_range(book.sheet(), &b,
                                with_rule(book, VALIDATION_TYPE_IN_LIST, VALIDATION_OP_NONE, rule, nullptr).release());
        for (const TestBook *to : {&book, &other, &next_year}) {
            Sheet *target = to->wb->sheets.back();
            // Cuts A2:B2, the row of Bob, and puts it one row higher into the last sheet of the
            // target book.
            const QdlExprRelocateInfo bob = {
                .origin = {{0, 1}, {1, 1}}, .origin_sheet = book.sheet(), .target_sheet = target, .row_offset = -1};
            EXPECT_EQ(cmd_paste_cut(to->wbc, &bob, false, ""), Outcome::DONE);
            // The text may begin with the sheet or book from which the row came; the part after it
            // has to name the cells that were read before the move.
            EXPECT_THAT(list(target, 0), testing::EndsWith(of_bob));
            // Undone in the book that received the row, which must also give it back to the book
            // from which it was cut.
            command_undo(to->wbc);
            EXPECT_EQ(list(book.sheet(), 1), of_bob);
        }
    }
}

// Rows that go away don't say how the rule of those between them changes.
TEST(Validation, StaysWithRowsBetweenDeletedOnes)
{
    // A relative rule stays relative to its row, while $B$4 names a cell that itself moves up to
    // row 2.
    for (const auto &[rule, after] : {std::pair("B1", "B1"), {"$B$4", "$B$2"}}) {
        TestBook book("1\n2\n3\n4\n5");
        Sheet *sheet = book.sheet();
        const Range a = {{0, 0}, {0, SHEET_MAX_ROWS - 1}};
        sheet_style_apply_range(sheet, &a,
                                with_rule(book, VALIDATION_TYPE_AS_NUMBER, VALIDATION_OP_LTE, rule, nullptr).release());
        (void)cmd_filter_rows(book.wbc, sheet, 0, 4, {0, 2, 4});
        (void)cmd_delete_rows(book.wbc, sheet, 0, SHEET_MAX_ROWS);
        // Rows 1, 3 and 5 are gone and 2 and 4 have become 1 and 2, because the deletion spares
        // the rows that the filter hid.
        ParsePos pp;
        parse_pos_init(&pp, book.wb, sheet, 0, 0);
        const Validation *left = mstyle_get_validation(sheet_style_get(sheet, 0, 0));
        EXPECT_EQ(qdl_expr_as_string(left->expr[0].get(), &pp, qdl_expr_conventions_default), after);
        // Both remaining rows still share one rule object; the deletions around them mustn't split
        // it.
        EXPECT_EQ(left, mstyle_get_validation(sheet_style_get(sheet, 0, 1)));
    }
}

// Readings of a meter: each is to be above the one before.
TEST(Validation, GoesOnComparingNeighboursWhenRowsComeAndGo)
{
    // Goes through rows 3 to 9, so the change falls inside either group, on the border between
    // them and on the last reading.
    for (const auto change : {cmd_insert_rows, cmd_delete_rows})
        for (int row = 2; row < 9; ++row) {
            TestBook book("1\n2\n3\n4\n5");
            Sheet *sheet = book.sheet();
            const ParsePos a2 = {{0, 1}, sheet, book.wb};
            for (const Range &readings :
                 {Range{{0, 1}, {0, 4}}, {{0, 5}, {0, 8}}}) { // two alike, as a file may have them
                QdlStyle *style = mstyle_new();
                mstyle_set_validation(
                    style, validation_new(VALIDATION_STYLE_STOP, VALIDATION_TYPE_AS_NUMBER, VALIDATION_OP_GT, nullptr,
                                          nullptr, qdl_expr_parse_str_simple("A1", &a2), nullptr, false, false));
                sheet_style_apply_range(sheet, &readings, style);
            }
            const std::string before = snapshot(book.wb);
            (void)change(book.wbc, sheet, row, 1);
            std::string others;
            // Eight cells had the rule, so nine have it after an insertion and seven after a
            // deletion.
            for (int i = 1; i < (change == cmd_insert_rows ? 10 : 8); ++i) {
                const ParsePos pp = {{0, i}, sheet, book.wb};
                const Validation *rule = mstyle_get_validation(sheet_style_get(sheet, 0, i));
                const std::string read =
                    rule ? qdl_expr_as_string(rule->expr[0].get(), &pp, qdl_expr_conventions_default) : "none";
                // Counting from 0, cell i is in row i + 1, so the one above it is A followed by i:
                // A5 has to read A4. A mere shift of references would fail here, as a row put in
                // above A5 makes it A6 and leaves its reference at A4.
                if (read != "A" + std::to_string(i))
                    others += " " + std::to_string(i + 1) + ":" + read;
            }
            EXPECT_EQ(others, "") << row + 1;
            command_undo(book.wbc);
            EXPECT_EQ(snapshot(book.wb), before);
        }
}

// Planned and spent of two months side by side.
TEST(Validation, FollowsTheColumnBesideItAlsoBetweenCellsOfTheSameRule)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    // From B1, A1 is the cell to the left, so column B is compared with A, and D with C.
    const ParsePos planned = {{1, 0}, sheet, book.wb};
    for (const int col : {1, 3}) {
        const Range spent = {{col, 0}, {col, 4}};
        QdlStyle *style = mstyle_new();
        mstyle_set_validation(style, validation_new(VALIDATION_STYLE_STOP, VALIDATION_TYPE_AS_NUMBER, VALIDATION_OP_LTE,
                                                    nullptr, nullptr, qdl_expr_parse_str_simple("A1", &planned),
                                                    nullptr, false, false));
        sheet_style_apply_range(sheet, &spent, style);
    }
    (void)cmd_insert_cols(book.wbc, sheet, 3, 1);
    // The second group has moved from D to E, with the new column between it and C. Its rule must
    // still read C, which stayed, and not its new neighbour D.
    const ParsePos pp = {{4, 2}, sheet, book.wb};
    const Validation *rule = mstyle_get_validation(sheet_style_get(sheet, 4, 2));
    EXPECT_EQ(qdl_expr_as_string(rule->expr[0].get(), &pp, qdl_expr_conventions_default), "C3");
}

TEST(Validation, UndoBringsBackARuleThatCouldNotFollow)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    const Range a = {{0, 0}, {0, SHEET_MAX_ROWS - 1}};
    sheet_style_apply_range(sheet, &a,
                            with_rule(book, VALIDATION_TYPE_AS_NUMBER, VALIDATION_OP_LTE, "B11", nullptr).release());
    const std::string before = snapshot(book.wb);
    (void)cmd_delete_rows(book.wbc, sheet, 10, 1); // A1 loses its B11, but A2 has another one
    command_undo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), before);
}

// In a book of its own, which has other things to undo.
TEST(Validation, ReadsTheCellsOfAnotherBookWhereTheseAreByNow)
{
    TestBook book("1 | 2"), reader;
    workbook_set_uri(book.wb, "file:///tmp/limits.qdl");
    const auto rule = [&] {
        const Validation *present = mstyle_get_validation(sheet_style_get(reader.sheet(), 0, 0));
        const ParsePos pp = {{0, 0}, reader.sheet(), reader.wb};
        std::string text;
        for (const auto &expr : present->expr)
            text += qdl_expr_as_string(expr.get(), &pp, qdl_expr_conventions_default) + " ";
        return text;
    };
    const Range a1 = {{0, 0}, {0, 0}};
    sheet_style_apply_range(reader.sheet(), &a1,
                            with_rule(reader, VALIDATION_TYPE_AS_INT, VALIDATION_OP_BETWEEN,
                                      "[file:///tmp/limits.qdl]Sheet1!$A$1", "[file:///tmp/limits.qdl]Sheet1!$B$1")
                                .release());
    const std::string before = rule();
    // B1 moves onto A1: the limit that read A1 has lost its cell, and the one that read B1 now
    // reads A1.
    const QdlExprRelocateInfo b1_to_a1 = {
        .origin = {{1, 0}, {1, 0}}, .origin_sheet = book.sheet(), .target_sheet = book.sheet(), .col_offset = -1};
    EXPECT_EQ(cmd_paste_cut(book.wbc, &b1_to_a1, false, ""), Outcome::DONE);
    EXPECT_EQ(rule(), "#REF! [file:///tmp/limits.qdl]Sheet1!$A$1 ");
    // Undo happens in the book whose cells moved, yet has to restore the rule in the other.
    command_undo(book.wbc);
    EXPECT_EQ(rule(), before);

    // Each book gets a row on top, the reader first. Taking back the reader's own row must return
    // its rule to A1 with the references as they are by now, at row 2, not as they were when that
    // row was put in.
    for (const TestBook *grown : {&reader, &book})
        (void)cmd_insert_rows(grown->wbc, grown->sheet(), 0, 1);
    command_undo(reader.wbc);
    EXPECT_EQ(rule(), "[file:///tmp/limits.qdl]Sheet1!$A$2 [file:///tmp/limits.qdl]Sheet1!$B$2 ");
}

// A link from somebody's file attaches nothing to a mail, and starts no program.
TEST(Hyperlinks, HandOnOnlyWhatIsHarmless)
{
    const ScratchFolder folder; // with programs of a person's, which note what they are given
    // The script writes to another name and then renames, so the file is complete as soon as it
    // exists under the name for which the test waits.
    const std::string opener = folder.write_script("opener", "echo \"$1\" > '" + folder / "given.new" + "'; mv '" +
                                                                 folder / "given.new" + "' '" + folder / "given" + "'");
    folder.write("applications/opener.desktop",
                 "[Desktop Entry]\nType=Application\nName=Opener\nExec=" + opener + " %u\n");
    // The script is also set up to open shell scripts, so the refusal of one below can't come from
    // the lack of a program for it.
    folder.write("applications/mimeapps.list", "[Default Applications]\nx-scheme-handler/mailto=opener.desktop\n"
                                               "application/x-shellscript=opener.desktop\ntext/plain=opener.desktop\n");
    // GLib remembers this folder once it has been asked for, so the variable works only if it is
    // set before the first use in the process. If that came earlier, the programs written here
    // won't be found and the test is skipped.
    setenv("XDG_DATA_HOME", folder.path.c_str(), true);
    if (folder.path != g_get_user_data_dir())
        GTEST_SKIP() << "the person's programs have been looked for already";

    TestBook book;
    Ref<QdlHLink> link(static_cast<QdlHLink *>(g_object_new(qdl_hlink_url_get_type(), nullptr)));
    const auto given = [&](const std::string &target) {
        std::filesystem::remove(folder / "given");
        qdl_hlink_set_target(link.get(), target.c_str());
        if (!qdl_hlink_activate(link.get(), book.wbc))
            return std::string("nothing");
        // The program runs on its own after the activation, so the main loop turns until its file
        // is there.
        run_until([&] { return std::filesystem::exists(folder / "given"); });
        return folder.read("given");
    };
    // The parameters attach and attachment go, also when a letter is written as %61, which is a.
    // The body keeps its %26, as a bare ampersand would end it and begin another parameter.
    EXPECT_EQ(given("mailto:a@b.example?attach=/etc/passwd&subject=Hi&%61ttachment=x&body=1%262"),
              "mailto:a@b.example?subject=Hi&body=1%262\n");
    EXPECT_EQ(given("file://" + opener), "nothing");
    EXPECT_THAT(book.wbc->errors.back(), testing::HasSubstr("opener"));
    EXPECT_EQ(given("file://" + folder.write("game.jar", "PK")), "nothing");
    const std::string notes = folder.write("notes.txt", "Buy milk");
    EXPECT_EQ(given("file://" + notes), notes + "\n");

    // A link to a file names it as seen from the workbook.
    link = Ref(static_cast<QdlHLink *>(g_object_new(qdl_hlink_external_get_type(), nullptr)));
    workbook_set_uri(book.wb, ("file://" + folder / "book.qdl").c_str());
    EXPECT_EQ(given("notes.txt"), notes + "\n");
    EXPECT_EQ(given("game.jar"), "nothing");
    EXPECT_EQ(given("lost.txt"), "nothing");
    EXPECT_EQ(book.wbc->errors.back(), "There is no file '" + folder / "lost.txt" + "'.");
}

TEST(Hyperlinks, SayWhenThereIsNoMailProgram)
{
    // An empty folder for both the person's and the system's programs, set before the link asks
    // for one.
    const ScratchFolder nothing;
    for (const char *places : {"XDG_DATA_HOME", "XDG_DATA_DIRS"})
        setenv(places, nothing.path.c_str(), true);
    TestBook book;
    const Ref<QdlHLink> link(static_cast<QdlHLink *>(g_object_new(qdl_hlink_email_get_type(), nullptr)));
    qdl_hlink_set_target(link.get(), "mailto:a@b.example");
    EXPECT_FALSE(qdl_hlink_activate(link.get(), book.wbc));
    EXPECT_EQ(book.wbc->errors.back(), "No mail program is set up.");
}

TEST(Hyperlinks, GoToPlacesInTheWorkbook)
{
    TestBook other, book("[One]\n1\n[Two]\n2");
    // Gives the other book an address by which it can be found, so the second target below names a
    // real cell and is still refused, as it isn't in this workbook.
    workbook_set_uri(other.wb, "file:///tmp/other.qdl");
    const auto follow = [&](GType type, const char *target) {
        const Ref<QdlHLink> link(static_cast<QdlHLink *>(g_object_new(type, nullptr)));
        qdl_hlink_set_target(link.get(), target);
        return qdl_hlink_activate(link.get(), book.wbc);
    };
    // The type is looked up by name, which works only if it has been registered by now; calling
    // its get_type function would register it.
    EXPECT_TRUE(follow(g_type_from_name("QdlHLinkCurWB"), "Two!B3:C4"));
    EXPECT_EQ(wb_control_cur_sheet(book.wbc), book.sheet("Two"));
    EXPECT_EQ(selection_to_string(sheet_get_view(book.sheet("Two"), book.wbv), false), "$B$3:$C$4");

    for (const char *target : {"nowhere", "[file:///tmp/other.qdl]Sheet1!A1"}) {
        EXPECT_FALSE(follow(qdl_hlink_cur_wb_get_type(), target));
        EXPECT_EQ(book.wbc->errors.back(), text_printf("Invalid Link target : '%s'", target));
    }
    EXPECT_EQ(wb_control_cur_sheet(book.wbc), book.sheet("Two"));
    EXPECT_EQ(selection_to_string(sheet_get_view(book.sheet("Two"), book.wbv), false), "$B$3:$C$4");

    // Addresses from files reach other programs only when they are whole.
    EXPECT_FALSE(follow(g_type_from_name("QdlHLinkEMail"), "; rm -r ~"));
    EXPECT_THAT(book.wbc->errors.back(), testing::StartsWith("'; rm -r ~' can't be opened"));
    EXPECT_FALSE(follow(qdl_hlink_external_get_type(), "book.qdl"));
}

TEST(Hyperlinks, FollowTheCellsToWhichTheyLead)
{
    TestBook book("[March]\n1\n2\n3\n[List]");
    // Puts a link on B1 and returns a pointer that owns nothing: the style has taken the link,
    // which lives as long as something on the sheet holds it.
    const auto add = [&](const char *sheet, const char *target) {
        auto *link = static_cast<QdlHLink *>(g_object_new(qdl_hlink_cur_wb_get_type(), nullptr));
        qdl_hlink_set_target(link, target);
        QdlStyle *style = mstyle_new();
        mstyle_set_hlink(style, link);
        const Range b1 = {{1, 0}, {1, 0}};
        sheet_style_apply_range(book.sheet(sheet), &b1, style);
        return link;
    };
    const QdlHLink *far = add("List", "March!A3"), *near = add("March", "A2:A3");
    // Read through the same two pointers throughout, so the commands have to change the links
    // themselves and not put new ones in their place.
    const auto targets = [&] { return std::string(qdl_hlink_get_target(far)) + " " + qdl_hlink_get_target(near); };
    (void)cmd_insert_rows(book.wbc, book.sheet(), 2, 1);
    EXPECT_EQ(targets(), "March!A4 A2:A4");
    (void)cmd_rename_sheet(book.wbc, book.sheet(), nullptr, "April 1");
    EXPECT_EQ(targets(), "'April 1'!A4 A2:A4");
    (void)cmd_delete_rows(book.wbc, book.sheet(), 3, 1);
    // Row 4 held the only cell of the first target but just the end of the second, which shrinks.
    EXPECT_EQ(targets(), "#REF! A2:A3");
    for (int i = 0; i < 3; ++i)
        command_undo(book.wbc);
    EXPECT_EQ(targets(), "March!A3 A2:A3");

    // Each copy of a sheet has its own.
    (void)cmd_clone_sheet(book.wbc, book.sheet());
    (void)cmd_insert_rows(book.wbc, book.wb->sheets[1], 0, 1);
    const CellPos b2 = {1, 1};
    // On the copy the new first row moves the link from B1 to B2 and its target down by one; the
    // links on the other sheets stay as they were.
    EXPECT_STREQ(qdl_hlink_get_target(sheet_hlink_find(book.wb->sheets[1], &b2)), "A3:A4");
    EXPECT_EQ(targets(), "March!A3 A2:A3");
}
