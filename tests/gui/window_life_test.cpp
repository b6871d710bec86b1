// A window's sheets, its files, and what is asked before something would be lost.

#include "base/toolkit_start.h"
#include "core/command/cmd_insert_delete.h"
#include "core/file/open_save.h"
#include "core/sheet/filling.h"
#include "core/workbook/application.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/workbook.h"
#include "gui/closing.h"
#include "gui/file_dialogs.h"
#include "gui/file_ending.h"
#include "gui/sheet_control_gui.h"
#include "gui/sheet_tabs.h"
#include "gui/splash.h"
#include "office/uri.h"
#include "support/answer_next.h"
#include "support/main_loop.h"
#include "support/private_display.h"
#include "support/real_window.h"
#include "support/scratch_folder.h"
#include "widgets/editable_label.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <ranges>
#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

// Walks the pages until there is none, and puts a space behind each name: sheets A and B give "A B
// ".
static std::string tabs(const WorkbookControlGUI *wbcg)
{
    std::string names;
    const SheetControlGUI *scg;
    for (int page = 0; (scg = wbcg_page_scg(wbcg, page)); ++page)
        names += editable_label_get_text(reinterpret_cast<const EditableLabel *>(scg->label)) + std::string(" ");
    return names;
}

// A sheet that moves to the right lands behind its target, one that moves to the left lands before
// it. A onto C turns A B C D into B C A D; D onto C then gives B D C A.
TEST(SheetTabs, StandAsTheSheetsDo)
{
    RealWindow window("[A]\n1\n[B]\n2\n[C]\n3\n[D]\n4");
    WorkbookControlGUI *wbcg = window.wbcg;
    wbcg_move_sheet_onto(wbcg, window.book.sheet("A"), window.book.sheet("C"));
    EXPECT_EQ(tabs(wbcg), "B C A D ");
    wbcg_move_sheet_onto(wbcg, window.book.sheet("D"), window.book.sheet("C"));
    EXPECT_EQ(tabs(wbcg), "B D C A ");
    wb_view_sheet_focus(wbcg->wb_view, window.book.sheet("D"));
    // The new sheet goes before the one in focus. D stands at index 1, so the new sheet is found
    // there afterwards.
    wbcg_insert_sheet(wbcg);
    const std::string added = window.book.wb->sheets[1]->name_unquoted;
    EXPECT_EQ(tabs(wbcg), "B " + added + " D C A ");

    // A sheet that goes takes the text that is being typed into it along.
    SheetControlGUI *scg;
    wb_view_sheet_focus(wbcg->wb_view, window.book.sheet("C"));
    wbcg_sheet_to_page_index(wbcg, window.book.sheet("C"), &scg);
    // Starts an edit in C that is still open when the sheet is deleted.
    window.type("=1");
    scg_delete_sheet_if_possible(scg);
    window.settle();
    EXPECT_FALSE(wbcg_is_editing(wbcg));
    EXPECT_EQ(tabs(wbcg), "B " + added + " D A ");
}

// Has no expectations of its own: what counts is that the window can be taken down while the
// clipboard still holds a copy from a sheet that is no longer in front.
TEST(Window, ClosesWithACopyOfItsSecondSheet)
{
    RealWindow window("[A]\n1\n[B]\n2");
    wb_view_sheet_focus(window.wbcg->wb_view, window.book.sheet("B"));
    const Range copied = {{0, 0}, {0, 0}};
    qdl_app_clipboard_cut_copy(window.wbcg, false, window.view(), &copied, true);
    wb_view_sheet_focus(window.wbcg->wb_view, window.book.sheet("A"));
}

static WorkbookControlGUI *open_window()
{
    core_start();
    // ASSERT_TRUE would need a function that returns nothing, so a failure here is noted and the
    // function goes on.
    EXPECT_TRUE(gtk_init_check(nullptr, nullptr));
    WorkbookControlGUI *wbcg = workbook_control_gui_new(nullptr, workbook_new_with_sheets(1));
    run_pending();
    return wbcg;
}

// As the frame's button does.
static bool close_window(WorkbookControlGUI *wbcg)
{
    // The weak pointer turns null when the widget is destroyed. So the result is true if the
    // window went and false if a question kept it; the answer to such a question has to be
    // arranged before the call.
    const Weak<GtkWidget> window(wbcg->toplevel);
    gtk_window_close(wbcg_toplevel(wbcg));
    run_pending();
    return !window;
}

// Two refusals in a row show that the first leaves nothing behind that would keep the second
// question from being asked.
TEST(Closing, AsksEachTimeUntilTheChangesAreLetGo)
{
    WorkbookControlGUI *wbcg = open_window();
    workbook_set_dirty(wb_control_workbook(wbcg), true);
    for (int i = 0; i < 2; ++i) {
        answer_next(GTK_RESPONSE_CANCEL);
        EXPECT_FALSE(close_window(wbcg));
    }
    answer_next(GTK_RESPONSE_NO);
    EXPECT_TRUE(close_window(wbcg));
    EXPECT_TRUE(qdl_app_workbook_list().empty());
}

// Two windows show one workbook, first through a shared view, then through a view each. The first
// window closes without a question although there are changes, since the second still shows them;
// closing the second would lose them, so that one asks.
TEST(Closing, AsksWhenTheLastWindowOfAWorkbookGoes)
{
    use_private_display(); // there is one clipboard
    for (const bool has_own_view : {false, true}) {
        WorkbookControlGUI *first = open_window();
        Workbook *wb = wb_control_workbook(first);
        WorkbookControlGUI *second = workbook_control_gui_new(has_own_view ? nullptr : first->wb_view, wb);
        const Range copied = {{0, 0}, {0, 0}};
        qdl_app_clipboard_cut_copy(first, false, wb_control_cur_sheet_view(first), &copied, true);
        workbook_set_dirty(wb, true);
        EXPECT_TRUE(close_window(first));
        // With a shared view this is the view that both had; with separate views the first
        // window's view must have gone along with it.
        EXPECT_EQ(wb->wb_views, std::vector{second->wb_view});
        EXPECT_FALSE(qdl_app_clipboard_is_empty());
        answer_next(GTK_RESPONSE_CANCEL);
        EXPECT_FALSE(close_window(second));
        answer_next(GTK_RESPONSE_NO);
        EXPECT_TRUE(close_window(second));
        EXPECT_TRUE(qdl_app_workbook_list().empty());
        EXPECT_FALSE(qdl_app_clipboard_is_empty()); // what was copied can still be pasted elsewhere
        // The next round must begin with an empty clipboard, or its checks would pass on this
        // round's copy.
        qdl_app_clipboard_clear(true);
    }
}

// The first workbook is unchanged and the other three are dirty. A quit that is refused halfway
// must leave all four open and still dirty, also the one whose changes were already given up.
TEST(Quit, EndsAllWindowsOrNone)
{
    // Lies outside GTK's own responses, which run from -1 to -11, so it can't be taken for one of
    // them.
    enum { DISCARD_ALL = -1001 };
    std::vector<WorkbookControlGUI *> windows;
    for (int i = 0; i < 4; ++i)
        windows.push_back(open_window());
    for (int i = 1; i < 4; ++i)
        workbook_set_dirty(wb_control_workbook(windows[size_t(i)]), true);

    answer_next(GTK_RESPONSE_NO); // one is given up, and kept after all, since the next one is
    // wbcg_quit comes back when its questions are settled, so the second answer has to be arranged
    // by a timer that runs meanwhile. The delay leaves time for the first question to be answered.
    g_timeout_add(
        200, [](void *) -> gboolean { return answer_next(GTK_RESPONSE_CANCEL), G_SOURCE_REMOVE; }, nullptr);
    EXPECT_EQ(wbcg_quit(windows.front()), Outcome::REFUSED);
    // Ends the test on failure, because the lines below use the window pointers, which would
    // dangle if a workbook had gone.
    ASSERT_EQ(qdl_app_workbook_list().size(), 4U);
    // Leaves out the first window, which was not made dirty.
    EXPECT_TRUE(std::ranges::all_of(windows | std::views::drop(1), [](const WorkbookControlGUI *wbcg) {
        return workbook_is_dirty(wb_control_workbook(wbcg));
    }));

    // One answer settles all three changed workbooks, so no second one is arranged.
    answer_next(DISCARD_ALL);
    EXPECT_EQ(wbcg_quit(windows.front()), Outcome::DONE);
    EXPECT_TRUE(qdl_app_workbook_list().empty());
}

// What is discarded never happened for the file that is saved with it.
TEST(Quit, SavesReferencesToCellsAsTheOtherFileHasThem)
{
    const ScratchFolder folder;
    const std::string prices = *ov_filename_to_uri((folder / "prices.quadrel").c_str()),
                      orders = *ov_filename_to_uri((folder / "orders.quadrel").c_str());
    {
        // These books live in a block of their own, so they are gone before the files are opened
        // in windows.
        TestBook book("fig | 1\nplum | 2\nkiwi | 3"), reader;
        ASSERT_TRUE(wb_view_save_as(book.wbv, qdl_file_saver_get_default(), prices.c_str(), QDL_CMD_CONTEXT(book.wbc)));
        // B3 holds kiwi's 3. This is the number that must come back at the end.
        reader.type("A1", ("=[" + prices + "]Sheet1!B3").c_str());
        ASSERT_TRUE(
            wb_view_save_as(reader.wbv, qdl_file_saver_get_default(), orders.c_str(), QDL_CMD_CONTEXT(reader.wbc)));
    }
    // Reads the file into a fresh window, which takes it over as nothing was done in it yet.
    const auto open = [](const std::string &uri) {
        WorkbookControlGUI *wbcg = open_window();
        EXPECT_TRUE(gui_file_read(wbcg, uri.c_str(), nullptr, nullptr));
        return wbcg;
    };
    // Takes the cell without a check, so A1 of the current sheet must be filled.
    const auto price = [](WorkbookControlGUI *wbcg) {
        return std::string(value_peek_string(sheet_cell_get(wb_control_cur_sheet(wbcg), 0, 0)->value));
    };
    for (const bool is_read_late : {false, true}) { // then it names the cells as the other file has them already
        WorkbookControlGUI *book = open(prices), *reader = is_read_late ? nullptr : open(orders);
        // Puts a row before the second one, which moves kiwi's number from B3 to B4 in memory but
        // not in the file. A reader that is already open follows to B4; one that is read
        // afterwards still says B3.
        cmd_insert_rows(book, wb_control_cur_sheet(book), 1, 1);
        if (is_read_late)
            reader = open(orders);
        workbook_set_dirty(wb_control_workbook(reader), true);
        // The first answer gives up the inserted row, the later one saves the reader. The saved
        // formula has to say B3 in both rounds, because the prices on disk never got the row.
        answer_next(GTK_RESPONSE_NO);
        g_timeout_add(
            200, [](void *) -> gboolean { return answer_next(GTK_RESPONSE_YES), G_SOURCE_REMOVE; }, nullptr);
        EXPECT_EQ(wbcg_quit(reader), Outcome::DONE);
        EXPECT_TRUE(qdl_app_workbook_list().empty());

        // Both come from disk again. A formula that had been saved with B4 would now point below
        // the data and not give 3.
        book = open(prices), reader = open(orders);
        EXPECT_EQ(price(reader), "3") << is_read_late;
        wbcg_close_all();
    }
}

// Follows one file through a refused and an accepted overwriting, a large save, a second opening,
// and a newer version on disk. The steps build on each other: the workbook opened last in one part
// is what the next part starts with.
TEST(Files, AreNotWrittenOverWhenOthersChangedThem)
{
    const ScratchFolder folder;
    const std::string uri = *ov_filename_to_uri((folder / "R&D.quadrel").c_str());
    WorkbookControlGUI *wbcg = open_window();
    WorkbookView *wbv = wbcg->wb_view;
    ASSERT_TRUE(wb_view_save_as(wbv, qdl_file_saver_get_default(), uri.c_str(), QDL_CMD_CONTEXT(wbcg)));
    ASSERT_TRUE(gui_file_save(wbcg, wbv)); // our own writing isn't another's

    // Changes the file behind the program's back, so the next save has to ask. Cancelling must
    // leave this text, agreeing must replace it.
    folder.write("R&D.quadrel", "theirs");
    answer_next(GTK_RESPONSE_CANCEL);
    EXPECT_FALSE(gui_file_save(wbcg, wbv));
    EXPECT_EQ(folder.read("R&D.quadrel"), "theirs");
    answer_next(GTK_RESPONSE_OK);
    EXPECT_TRUE(gui_file_save(wbcg, wbv));
    EXPECT_NE(folder.read("R&D.quadrel"), "theirs");

    // A sheet that was filled by one key would take long.
    const OwnedValue seven(value_new_int(7));
    sheet_fill(wb_view_cur_sheet(wbv), whole_sheet, seven.get());
    // Kept to show that a cancelled save doesn't touch the file at all, not even with a part of
    // the new contents.
    const std::string saved = folder.read("R&D.quadrel");
    answer_next(GTK_RESPONSE_CANCEL);
    EXPECT_FALSE(gui_file_save(wbcg, wbv));
    EXPECT_EQ(folder.read("R&D.quadrel"), saved);

    // What is open already isn't opened again, also by a link; an untouched window shows what is opened from it.
    std::filesystem::create_symlink("R&D.quadrel", folder / "link.quadrel");
    const std::string link = *ov_filename_to_uri((folder / "link.quadrel").c_str());
    // The file is still open in the first window. Both readings report success but leave this
    // window's workbook without that uri, and the count stays at two.
    WorkbookControlGUI *other = open_window();
    EXPECT_TRUE(gui_file_read(other, uri.c_str(), nullptr, nullptr));
    EXPECT_TRUE(gui_file_read(other, link.c_str(), nullptr, nullptr));
    EXPECT_STRNE(workbook_get_uri(wb_control_workbook(other)), uri.c_str());
    EXPECT_EQ(qdl_app_workbook_list().size(), 2u);
    // Once the first workbook is closed, the same call does load the file, and into the window
    // that is still untouched.
    workbook_unref(wb_control_workbook(wbcg));
    EXPECT_TRUE(gui_file_read(other, uri.c_str(), nullptr, nullptr));
    EXPECT_STREQ(workbook_get_uri(wb_control_workbook(other)), uri.c_str());

    // Unless it was written elsewhere since: then it takes the place of what is shown, if that has no changes of its own.
    for (const bool has_changes : {false, true}) {
        // The copy has the same contents, so the change can't be noticed by comparing them; the
        // renaming puts another file under the old name.
        std::filesystem::copy_file(folder / "R&D.quadrel", folder / "newer.quadrel");
        std::filesystem::rename(folder / "newer.quadrel", folder / "R&D.quadrel");
        // There is exactly one workbook at this point in both rounds, so front() is the one that
        // shows the file.
        workbook_set_dirty(qdl_app_workbook_list().front(), has_changes);
        // open_window adds a second workbook. One remains if the newer file took the old one's
        // place, and two if the changed workbook was kept beside it.
        EXPECT_TRUE(gui_file_read(open_window(), uri.c_str(), nullptr, nullptr));
        EXPECT_EQ(qdl_app_workbook_list().size(), has_changes ? 2u : 1u);
    }
    // Each unref shortens the list, so it is asked for anew every time.
    while (!qdl_app_workbook_list().empty())
        workbook_unref(qdl_app_workbook_list().front());
}

namespace
{
// The path is what type_into_chooser enters; the proposal is what it found in the chooser before
// that.
struct NewName {
    std::filesystem::path path;
    std::string proposed; // before it was typed
};
} // namespace

// Runs as a timer while a save waits for its chooser. It asks to be called again until a chooser
// is the modal dialog, then types the name, confirms it and removes itself. Callers also use the
// result directly: true means that no chooser was there yet. The NewName must outlive the timer.
static gboolean type_into_chooser(void *data)
{
    auto *name = static_cast<NewName *>(data);
    GtkDialog *dialog = modal_dialog();
    if (!GTK_IS_FILE_CHOOSER(dialog))
        return G_SOURCE_CONTINUE;
    GtkFileChooser *chooser = GTK_FILE_CHOOSER(dialog);
    // Has to be read before the new name replaces it below.
    name->proposed = OwnedText(gtk_file_chooser_get_current_name(chooser)).get();
    gtk_file_chooser_set_current_folder(chooser, name->path.parent_path().c_str());
    gtk_file_chooser_set_current_name(chooser, name->path.filename().c_str());
    // The chooser changes its folder in its own time. Confirming before it reports the full path
    // could save under another folder.
    EXPECT_TRUE(run_until([&] {
        const OwnedText chosen(gtk_file_chooser_get_filename(chooser));
        return chosen && chosen.get() == name->path;
    }));
    // As Alt+S does, after a look at the types.
    gtk_widget_child_focus(gtk_file_chooser_get_extra_widget(chooser), GTK_DIR_TAB_FORWARD);
    bool is_answered = false;
    // Notes that the button really led to a response, whichever it was.
    const Connection answer(dialog, "response",
                            G_CALLBACK(+[](GtkDialog *, int, bool *is_answered) { *is_answered = true; }),
                            &is_answered);
    // Presses the button by its mnemonic instead of sending the response directly, so that a key
    // that fails to reach it is noticed.
    gtk_widget_mnemonic_activate(gtk_dialog_get_widget_for_response(dialog, GTK_RESPONSE_OK), false);
    EXPECT_TRUE(run_until([&] { return is_answered; }));
    // Without a response the caller would wait in the chooser for good, so a failed key press
    // still ends the dialog.
    if (!is_answered)
        gtk_dialog_response(dialog, GTK_RESPONSE_CANCEL);
    return G_SOURCE_REMOVE;
}

TEST(Files, AreSavedAsTheTypeThatWasTypedOrUsedLast)
{
#ifdef __SANITIZE_ADDRESS__
    const __lsan::ScopedDisabler disabler; // newer versions of GTK forget a name of every folder that a chooser shows
#endif
    ASSERT_TRUE(start_toolkit());
    const ScratchFolder folder;
    WorkbookControlGUI *wbcg = open_window();
    // Writes the same word whatever the workbook holds, so a file's contents tell which saver made
    // it.
    const Ref notes(qdl_file_saver_new("notes", "notes", "Notes", FILE_FL_WRITE_ONLY,
                                       [](QdlFileSaver *, IOContext *, const WorkbookView *, GsfOutput *output) {
                                           gsf_output_puts(output, "noted");
                                       }));
    qdl_file_saver_register(notes.get());
    // The rounds depend on their order. "April" has no ending and gets the default one;
    // "April.notes" chooses the type by its ending; "May" then gets .notes because that was used
    // last. Each proposal ends as the previous round's file did.
    const struct {
        const char *typed, *saved, *proposed;
        bool is_noted;
    } cases[] = {{"April", "April.quadrel", ".quadrel", false},
                 {"April.notes", "April.notes", "April.quadrel", true},
                 {"May", "May.notes", "April.notes", true}};
    for (const auto &[typed, saved, proposed, is_noted] : cases) {
        NewName name = {folder / typed, {}};
        // The timer must be set before the call, which doesn't return until the chooser is
        // answered; for the same reason it may point to a local name.
        g_timeout_add(20, type_into_chooser, &name);
        EXPECT_TRUE(gui_file_save_as(wbcg, wbcg->wb_view)) << typed;
        EXPECT_EQ(folder.read(saved) == "noted", is_noted) << saved;
        EXPECT_TRUE(std::filesystem::exists(folder / saved)) << saved;
        EXPECT_TRUE(name.proposed.ends_with(proposed)) << name.proposed;
    }
    // The notes lack what comes now: that is saved in a file that has everything, and so is a copy under another name.
    sheet_cell_set_text(sheet_cell_fetch(wbcg_cur_sheet(wbcg), 0, 0), "=1", nullptr);
    // Takes away what is known about the last saving, so a plain save has to ask for a name too.
    workbook_set_saveinfo(wb_control_workbook(wbcg), FILE_FL_NEW, nullptr);
    // "June" goes through a plain save, the others through saving under another name. Although
    // "June.notes" makes the notes the type used last, the copy after it must get .quadrel, unlike
    // "May" above.
    for (const char *typed : {"June", "June.notes", "copy of June"}) {
        NewName name = {folder / typed, {}};
        g_timeout_add(20, type_into_chooser, &name);
        EXPECT_TRUE((typed == std::string("June") ? gui_file_save(wbcg, wbcg->wb_view)
                                                  : gui_file_save_as(wbcg, wbcg->wb_view)));
    }
    EXPECT_TRUE(std::filesystem::exists(folder / "June.quadrel"));
    EXPECT_TRUE(std::filesystem::exists(folder / "copy of June.quadrel"));
    // The saver is known to the whole program, and later tests must not find it.
    qdl_file_saver_unregister(notes.get());
    workbook_unref(wb_control_workbook(wbcg));
}

// The reader is asked about first, and saved while the other workbook has no file yet.
TEST(Quit, SavesReferencesByTheNameThatTheOtherFileGets)
{
#ifdef __SANITIZE_ADDRESS__
    const __lsan::ScopedDisabler disabler; // newer versions of GTK forget a name of every folder that a chooser shows
#endif
    ASSERT_TRUE(start_toolkit());
    // In the first round both workbooks have changes and one answer saves them all. In the second
    // only the rates do, yet the orders on disk were written when the rates had no file and need
    // its name as well.
    for (const bool is_reader_saved : {false, true}) {
        const ScratchFolder folder;
        const std::string orders = *ov_filename_to_uri((folder / "orders.quadrel").c_str());
        WorkbookControlGUI *rates = open_window(), *reader = open_window();
        sheet_cell_set_text(sheet_cell_fetch(wbcg_cur_sheet(rates), 0, 0), "19", nullptr);
        // Without a file, the rates can be referred to just by the name that is shown for them.
        const std::string formula = "=[" + workbook_shown_name(wb_control_workbook(rates)) + "]Sheet1!A1*2";
        sheet_cell_set_text(sheet_cell_fetch(wbcg_cur_sheet(reader), 0, 0), formula.c_str(), nullptr);
        ASSERT_TRUE(
            wb_view_save_as(reader->wb_view, qdl_file_saver_get_default(), orders.c_str(), QDL_CMD_CONTEXT(reader)));
        workbook_set_dirty(wb_control_workbook(rates), true);
        workbook_set_dirty(wb_control_workbook(reader), !is_reader_saved);

        enum { SAVE_ALL = -1000 };
        NewName name = {folder / "rates.quadrel", {}};
        // The rates have no file yet, so this answer leads on to a chooser, which the timer below
        // fills in.
        answer_next(is_reader_saved ? int(GTK_RESPONSE_YES) : SAVE_ALL);
        g_timeout_add(20, type_into_chooser, &name);
        EXPECT_EQ(wbcg_quit(rates), Outcome::DONE);

        rates = open_window(), reader = open_window();
        EXPECT_TRUE(gui_file_read(rates, ov_filename_to_uri(name.path.c_str())->c_str(), nullptr, nullptr));
        EXPECT_TRUE(gui_file_read(reader, orders.c_str(), nullptr, nullptr));
        // 19 * 2, reached through the reference to the new file.
        EXPECT_STREQ(value_peek_string(sheet_cell_get(wb_control_cur_sheet(reader), 0, 0)->value), "38")
            << is_reader_saved;
        wbcg_close_all();
    }
}

// Agrees to whatever question is up, and cancels once the chooser is there again. It never removes
// itself, so whoever starts it must remove the source.
static gboolean agree_then_cancel(void *)
{
    if (GtkDialog *dialog = modal_dialog())
        gtk_dialog_response(dialog, GTK_IS_FILE_CHOOSER(dialog) ? GTK_RESPONSE_CANCEL : GTK_RESPONSE_OK);
    return G_SOURCE_CONTINUE;
}

// Tries to save one open workbook under the file of another and agrees to every question. Even
// then the save must fail and the file must stay as it was.
TEST(Files, OfOpenWorkbooksAreNotSavedOver)
{
#ifdef __SANITIZE_ADDRESS__
    const __lsan::ScopedDisabler disabler; // newer versions of GTK forget a name of every folder that a chooser shows
#endif
    ASSERT_TRUE(start_toolkit());
    const ScratchFolder folder;
    WorkbookControlGUI *rates = open_window(), *accounts = open_window();
    const std::string uri = *ov_filename_to_uri((folder / "rates.quadrel").c_str());
    ASSERT_TRUE(wb_view_save_as(rates->wb_view, qdl_file_saver_get_default(), uri.c_str(), QDL_CMD_CONTEXT(rates)));
    const std::string saved = folder.read("rates.quadrel");
    // Makes the two workbooks differ, so that writing over the file would show in its contents.
    sheet_cell_set_text(sheet_cell_fetch(wbcg_cur_sheet(accounts), 0, 0), "12", nullptr);

    // Carries the name for the first timer and the id of the second, which is needed to stop it.
    struct {
        NewName name;
        guint answers;
    } steps = {{folder / "rates.quadrel", {}}, 0};
    g_timeout_add(
        20,
        [](void *data) -> gboolean {
            auto *at = static_cast<decltype(steps) *>(data);
            // True while the chooser isn't up yet. Once the name is confirmed, the second timer
            // takes over the answers.
            if (type_into_chooser(&at->name))
                return G_SOURCE_CONTINUE;
            at->answers = g_timeout_add(50, agree_then_cancel, nullptr);
            return G_SOURCE_REMOVE;
        },
        &steps);
    EXPECT_FALSE(gui_file_save_as(accounts, accounts->wb_view));
    // Otherwise it would go on answering the dialogs of later tests.
    g_source_remove(steps.answers);
    EXPECT_EQ(folder.read("rates.quadrel"), saved);
    workbook_unref(wb_control_workbook(accounts));
    workbook_unref(wb_control_workbook(rates));
}

// Who says no to a name corrects it.
TEST(Files, CanBeNamedAnewAfterANo)
{
#ifdef __SANITIZE_ADDRESS__
    const __lsan::ScopedDisabler disabler; // newer versions of GTK forget a name of every folder that a chooser shows
#endif
    ASSERT_TRUE(start_toolkit());
    const ScratchFolder folder;
    WorkbookControlGUI *wbcg = open_window();
    // The same correction is tried while saving a workbook and while choosing a picture's name.
    for (const bool is_picture : {false, true}) {
        // The flags say how far the exchange got: the wrong name was typed, then the question
        // about it was refused.
        struct {
            NewName wrong, right;
            bool is_typed, is_refused;
        } steps = {{folder / "letter.smith", {}}, {folder / "letter", {}}, false, false};
        // Takes at most one step per call: types "letter.smith", says no to the question that
        // follows, then types "letter" when a chooser is there again. Waiting for a dialog that
        // isn't a chooser keeps the no from hitting the chooser itself. The last step ends the
        // timer.
        g_timeout_add(
            20,
            [](void *data) -> gboolean {
                auto *at = static_cast<decltype(steps) *>(data);
                if (!at->is_typed)
                    at->is_typed = !type_into_chooser(&at->wrong);
                else if (GtkDialog *dialog = modal_dialog(); dialog && !at->is_refused && !GTK_IS_FILE_CHOOSER(dialog))
                    gtk_dialog_response(dialog, GTK_RESPONSE_NO), at->is_refused = true;
                else if (at->is_refused)
                    return type_into_chooser(&at->right);
                return G_SOURCE_CONTINUE;
            },
            &steps);
        if (is_picture) {
            int format = 0;
            // Just the resulting uri is compared here; no picture is written. PNG is the one type
            // on offer, so "letter" becomes "letter.png".
            EXPECT_EQ(gui_get_image_save_info(wbcg_toplevel(wbcg), {{"png", "PNG", "png"}}, &format),
                      ov_filename_to_uri((folder / "letter.png").c_str()));
        } else {
            EXPECT_TRUE(gui_file_save_as(wbcg, wbcg->wb_view));
            EXPECT_TRUE(std::filesystem::exists(folder / "letter.quadrel"));
        }
    }
    workbook_unref(wb_control_workbook(wbcg));
}

// Only the last ending is exchanged, so "report.v2.quadrel" keeps its ".v2". Without a type the
// name stays as it is.
TEST(Files, AreProposedWithTheEndingOfTheirType)
{
    EXPECT_EQ(proposed_file_name("report.v2.quadrel", "csv"), "report.v2.csv");
    EXPECT_EQ(proposed_file_name(".quadrel", nullptr), ".quadrel");

    // The first list is indexed by type; type 2 has no ending of its own.
    const FileEndings endings = {{"quadrel", "csv", "", "jpg"}, {"jpeg"}};
    // An ending counts only if the lists know it. In "v2.5" the ".5" is part of the name, so type
    // 0 gives "v2.5.quadrel". In "april.csv.quadrel" a known ending follows another one, and the
    // name as typed is "april.csv"; "v2.5.quadrel" keeps its ending, since ".5" isn't known.
    const struct {
        const char *name;
        int type;
        const char *of_type, *as_typed;
    } cases[] = {{"april.quadrel", 1, "april.csv", "april.quadrel"},
                 {"v2.5", 0, "v2.5.quadrel", "v2.5"},
                 {"april.csv.quadrel", 2, "april.csv", "april.csv"},
                 {"chart.jpeg.jpg", 3, "chart.jpeg.jpg", "chart.jpeg"},
                 {"v2.5.quadrel", 3, "v2.5.jpg", "v2.5.quadrel"}};
    for (const auto &[name, type, of_type, as_typed] : cases) {
        EXPECT_EQ(file_name_of_type(endings, name, type), of_type);
        EXPECT_EQ(file_name_as_typed(endings, name), as_typed);
    }
    // A dot makes no ending if it belongs to a folder, if digits alone follow, if a space comes
    // after it, or if nothing does.
    for (const char *name : {"file:///a.b/April", "Report%2024.12", "Dr.%20Lee", "to%20do."})
        EXPECT_FALSE(file_has_ending(name)) << name;
    EXPECT_TRUE(file_has_ending("file:///a/Report%2024.12.xls"));
    const FileEndings images = {{"png", "jpg"}, {"png", "jpeg"}};
    EXPECT_EQ(file_type_of_name(endings, "april.CSV", 0), 1); // who types it wants that type
    EXPECT_EQ(file_type_of_name(endings, "v2.5", 0), 0);
    // The other spelling leads to the type whose own ending is jpg.
    EXPECT_EQ(file_type_of_name(images, "chart.jpeg", 0), 1);
    EXPECT_EQ(file_type_of_name({{"csv", "txt"}, {"", "csv"}}, "april.csv", 1), 1); // both are meant
}

// The time so far is set against the progress. 1.2 at a quarter promises 4.8 in all, which is
// worth a splash; at half it promises 2.4, which isn't. 0.9 is too early even at a hundredth.
// Without progress, 2.5 is long enough for a single file, and 1.6 for the first of two.
TEST(Splash, ShowsWhenOpeningTakesLong)
{
    const struct {
        double elapsed;
        float progress;
        unsigned done, total;
        bool shows;
    } cases[] = {{1.2, 0.25f, 1, 1, true}, {1.2, 0.5f, 1, 1, false}, {0.9, 0.01f, 1, 1, false}, {2.3, 0, 1, 1, false},
                 {2.5, 0, 1, 1, true},     {1.4, 0, 1, 2, false},    {1.6, 0, 1, 2, true}};
    for (const auto &c : cases)
        EXPECT_EQ(splash_is_worth_it(c.elapsed, 0, c.progress, c.done, c.total), c.shows) << c.elapsed;
    // A long path loses its beginning, so that the end with the file's name can still be read: the
    // last 45 characters stay behind the dots.
    const std::string tail(45, 'x');
    EXPECT_EQ(splash_file_label("file:///home/a/" + tail), "..." + tail);
}
