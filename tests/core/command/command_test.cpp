/*
 * Drives the command history of a workbook and checks what it keeps, what it tells the windows and
 * whether the workbook counts as changed. Hand-made commands with a chosen size and outcome go
 * through push() where only the history matters, and real edits are used where cells or sheets
 * have to change. The control that belongs to the book records what it is told as strings in
 * calls, so a test clears or searches that list to learn what a window would show.
 */
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_sheet.h"
#include "core/command/command.h"
#include "core/formula/reference_text.h"
#include "core/prefs/prefs.h"
#include "core/sheet/sheet.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "support/command_input.h"

#include <gtest/gtest.h>

namespace
{
// A command that changes nothing but says that it did.
struct TestCommand : QdlCommand {
    // Can be changed after the push, which lets a command that was accepted refuse its undo later.
    Outcome outcome = Outcome::DONE;

    Outcome redo(WorkbookControl *) override { return outcome; }
    Outcome undo(WorkbookControl *) override { return outcome; }
};
} // namespace

// The size is what the history weighs when it drops old commands. The outcome chosen here also
// becomes the result of the push, so a refusal can be tested without a real edit.
static Outcome push(TestBook &book, const char *descriptor, int size = 1, Outcome outcome = Outcome::DONE)
{
    auto cmd = std::make_unique<TestCommand>();
    cmd->sheet = book.sheet();
    cmd->size = size;
    cmd->descriptor = descriptor;
    cmd->outcome = outcome;
    return command_push_undo(book.wbc, std::move(cmd));
}

// Goes from front to back, and the front holds the latest command: "one" and then "three" give
// "three one ". An empty list gives an empty string.
static std::string labels(const CommandList &list)
{
    std::string text;
    for (const auto &cmd : list)
        text += cmd->descriptor + " ";
    return text;
}

TEST(Commands, KeepAsManyAsThePreferencesAllow)
{
    // The comma makes core_start() run before the pointer is read. The cast is needed because the
    // preferences are only offered as const.
    auto *prefs = const_cast<QdlAppPrefs *>((core_start(), qdl_app_prefs));
    struct {
        std::vector<int> sizes; // the oldest first
        int most;
        size_t kept;
    } const cases[] = {
        {{1000, 1000, 10000, 100000}, 100, 3},
        {{10001, 100000}, 100, 1},
        {{30000, 30000, 30000, 30000}, 100, 3},
        {{1, 1, 1, 1, 1}, 3, 3},
        {{1, 1}, 0, 0},
    };
    // Beside a later command of 100000, one of 10000 stays and one of 10001 goes. Of four with
    // 30000 the oldest goes, although the number allowed is far from reached.
    for (const auto &c : cases) {
        SCOPED_TRACE(testing::PrintToString(c.sizes));
        TestBook book;
        prefs->undo_maxnum = c.most;
        for (int size : c.sizes)
            push(book, "c", size);
        EXPECT_EQ(book.wb->undo_commands.size(), c.kept);
        // Windows are told of a cut only if something fell off; "yes" stands for the undo list.
        if (c.kept < c.sizes.size()) {
            EXPECT_TRUE(book.wbc->was_told("undo_redo_truncate " + std::to_string(c.kept) + " yes"));
        }
    }
    // The preferences are shared by the whole process, and the last case has left a limit of 0,
    // with which later tests would keep no history.
    prefs->undo_maxnum = 100;
}

TEST(Commands, MoveBetweenTheListsAndWindowsFollow)
{
    TestBook book;
    push(book, "one");
    push(book, "two");
    command_undo(book.wbc);
    EXPECT_EQ(labels(book.wb->undo_commands) + "| " + labels(book.wb->redo_commands), "one | two ");
    EXPECT_EQ(book.wbc->calls.back(), "undo_redo_labels \"one\" \"two\"");

    // A command that is refused leaves the history alone, and one that runs ends what could be redone.
    EXPECT_EQ(push(book, "refused", 1, Outcome::REFUSED), Outcome::REFUSED);
    // Had the refused command counted as run, "two" would be gone from here.
    EXPECT_EQ(labels(book.wb->redo_commands), "two ");
    command_redo(book.wbc);
    command_undo(book.wbc);
    EXPECT_EQ(push(book, "three"), Outcome::DONE);
    EXPECT_EQ(labels(book.wb->undo_commands) + "| " + labels(book.wb->redo_commands), "three one | ");

    // A command that can't be undone now stays where it is.
    static_cast<TestCommand &>(*book.wb->undo_commands.front()).outcome = Outcome::REFUSED;
    command_undo(book.wbc);
    EXPECT_EQ(labels(book.wb->undo_commands), "three one ");

    book.wbc->calls.clear();
    // The lists are emptied and filled anew with the oldest command first, and the labels follow
    // at the end, with a bare none for the empty redo list.
    command_setup_combos(book.wbc);
    EXPECT_EQ(book.wbc->calls, (std::vector<std::string>{"undo_redo_truncate 0 yes", "undo_redo_push yes \"one\"",
                                                         "undo_redo_push yes \"three\"", "undo_redo_truncate 0 no",
                                                         "undo_redo_labels \"three\" none"}));
}

TEST(Commands, NameWhatTheyChangeInFewCharacters)
{
    TestBook book;
    const Sheet *sheet = book.sheet();
    const auto named = [&](const std::vector<Range> &ranges) {
        return cmd_range_list_to_string_utility(sheet, ranges);
    };
    // The second range is left out as a whole, and the dots tell that there was more.
    EXPECT_EQ(named({area("A1:B2"), area("C3:D4")}), "Sheet1!A1:B2...");
    EXPECT_EQ(named({area("A1:IV100")}), "Sheet1!A1:IV100");
    sheet_rename(book.sheet(), "Größenübersicht"); // never cut inside a character
    EXPECT_TRUE(g_utf8_validate(named({area("A1")}).c_str(), -1, nullptr));

    bool was_cut;
    // The line break after ten characters ends the text before the limit of 15 does, and that
    // counts as cut.
    EXPECT_EQ(cmd_descriptor_text_cut("über alles\nund mehr", 15, &was_cut), "über alles");
    EXPECT_TRUE(was_cut);
    // Four characters, but five bytes in UTF-8: the limit counts characters.
    EXPECT_EQ(cmd_descriptor_text_cut("über", 4, &was_cut), "über");
    EXPECT_FALSE(was_cut);
}

// The title tells of every change of a saved workbook, whatever changed.
TEST(Commands, MarkTheTitleOfASavedWorkbook)
{
    // clang-format off
    const std::pair<const char *, void (*)(TestBook &book)> changes[] = {
        {"a copied sheet", [](TestBook &book) { cmd_clone_sheet(book.wbc, book.sheet()); }},
        {"undo", [](TestBook &book) { command_undo(book.wbc); }},
        {"redo", [](TestBook &book) { command_redo(book.wbc); }},
        {"a typed text", [](TestBook &book) { book.type("A1", "2"); }},
        {"a deleted sheet", [](TestBook &book) { workbook_sheet_delete(book.wb->sheets.back()); }},
    };
    // clang-format on
    TestBook book("1");
    // The order matters: undo and redo act on the copied sheet, and the redo leaves two sheets, so
    // that one remains after the last change.
    for (const auto &[what, change] : changes) {
        SCOPED_TRACE(what);
        workbook_set_dirty(book.wb, false);
        book.wbc->calls.clear();
        change(book);
        std::string title;
        for (const std::string &call : book.wbc->calls)
            if (call.starts_with("update_title"))
                title = call;
        // The last title told is the one that counts. If none was told, the empty string fails
        // here as well.
        EXPECT_TRUE(title.starts_with("update_title \"*")) << title;
    }
}

// "+" types something, "<" and ">" undo and redo, "s" saves, "c" changes what no undo brings back, and "x" is refused.
TEST(Commands, LeadBackToWhatWasSaved)
{
    // What counts is the place in the history and not the contents: "+s<++" ends with the saved
    // "2" in A1 and is still changed, because the new command has dropped the saved state from the
    // redo list. A refused command drops nothing, so "+sx<>" finds its way back.
    for (const auto &[steps, is_dirty] : {std::pair("", false),
                                          {"+", true},
                                          {"+<", false},
                                          {"++<", true},
                                          {"++<<>", true},
                                          {"+s<", true},
                                          {"+s<>", false},
                                          {"+s<+<", true},
                                          {"+s<++", true},
                                          {"+c<", true},
                                          {"c+<", true},
                                          {"+cs+<", false},
                                          {"x", false},
                                          {"+sx<>", false},
                                          {"+x", true}}) {
        SCOPED_TRACE(steps);
        TestBook book("1");
        workbook_set_dirty(book.wb, false);
        for (const char *step = steps; *step; ++step)
            switch (*step) {
            case '+':
                book.type("A1", "2");
                break;
            case '<':
                command_undo(book.wbc);
                break;
            case '>':
                command_redo(book.wbc);
                break;
            case 's':
                workbook_set_dirty(book.wb, false);
                break;
            case 'x':
                // Two columns don't fit into three, so this paste is refused.
                copy(book, "A1:B1");
                paste(book, "A2:C2");
                break;
            default:
                workbook_iteration_max_number(book.wb, book.wb->iteration.max_number + 1);
            }
        EXPECT_EQ(workbook_is_dirty(book.wb), is_dirty);
    }
}

TEST(Commands, BringOtherOpenWorkbooksUpToDate)
{
    TestBook reader;
    {
        TestBook book("1 | 5");
        workbook_set_uri(book.wb, "file:///a/B.quadrel");
        reader.type("A1", "=[file:///a/B.quadrel]Sheet1!B1*2");
        EXPECT_EQ(reader.value("A1"), "10");
        book.type("B1", "7");
        EXPECT_EQ(reader.value("A1"), "14");
        // B1 becomes B2, and the formula in the other workbook has to follow it to go on showing
        // 14.
        cmd_insert_rows(book.wbc, book.sheet(), 0, 1);
        EXPECT_EQ(reader.value("A1"), "14");
    }
    EXPECT_EQ(reader.value("A1"), "#REF!"); // the other one is closed
}
