/*
 * Checks the state that belongs to a workbook, a sheet view or the whole application: the mark for
 * unsaved changes, the summary, the notice about open windows, frozen panes and the list of recent
 * files. Changes are made through the public functions and then looked for in the title, in
 * signals or in the stored values. Where notices arrive through the main loop, the test has to run
 * it first.
 */
#include "core/prefs/prefs_store.h"
#include "core/workbook/application.h"
#include "core/workbook/recent_files.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/summary.h"
#include "core/workbook/workbook.h"
#include "support/main_loop.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

TEST(Workbook, ShowsInItsTitleThatItChanged)
{
    TestBook book("1");
    workbook_set_uri(book.wb, "file:///tmp/My%20sums.quadrel");
    workbook_set_dirty(book.wb, false);
    book.wbc->calls.clear();
    workbook_set_dirty(book.wb, true);
    workbook_set_dirty(book.wb, true);
    // Setting the mark twice gives one message. The star stands for the change, and %20 is shown
    // as a space.
    EXPECT_EQ(book.wbc->calls, std::vector<std::string>{"update_title \"*My sums.quadrel\""});
    workbook_set_dirty(book.wb, false);
    workbook_add_summary_info(book.wb, summary_item_new_string("title", "Sums"));
    EXPECT_TRUE(workbook_is_dirty(book.wb));
    workbook_set_dirty(book.wb, false);
    // Setting the value it already has is no change.
    workbook_iteration_enabled(book.wb, book.wb->iteration.enabled);
    EXPECT_FALSE(workbook_is_dirty(book.wb));
    workbook_autorecalc_enable(book.wb, false); // files keep it
    EXPECT_TRUE(workbook_is_dirty(book.wb));
}

TEST(Workbook, TellsNobodyWhereItsProgramIs)
{
    g_set_prgname("/home/ann/bin/quadrel");
    // The summary is filled while the name holds a path, and must keep the last part alone. The
    // name is put back before the check.
    const TestBook book;
    g_set_prgname("quadrel");
    EXPECT_EQ(summary_item_as_text_by_name("application", book.wb->summary_info.get()), "quadrel");
}

TEST(Workbook, TellsOfAllItsChangesOnce)
{
    core_start();
    int notices = 0;
    const gulong handler =
        g_signal_connect_swapped(qdl_app_get_app(), "window-list-changed", G_CALLBACK(+[](int *n) { ++*n; }), &notices);
    {
        // Both books come and go before the main loop runs, so their notices have to be gathered
        // into one.
        TestBook one, two;
        workbook_set_uri(two.wb, "file:///tmp/two.quadrel");
    }
    run_for(0.3);
    EXPECT_EQ(notices, 1);
    g_signal_handler_disconnect(qdl_app_get_app(), handler);
}

TEST(SheetView, FreezesAndThawsItsPanes)
{
    TestBook book;
    SheetView *sv = wb_view_cur_sheet_view(book.wbv);
    const auto freeze = [&](CellPos frozen, CellPos unfrozen) { sv_freeze_panes(sv, &frozen, &unfrozen); };
    // Both corners are in column 2, so no columns are frozen and the column becomes 0. Rows 0 to 4
    // remain.
    freeze({2, 0}, {2, 5});
    EXPECT_EQ(sv->frozen_top_left, (CellPos{0, 0}));
    EXPECT_EQ(sv->unfrozen_top_left, (CellPos{0, 5}));
    freeze({0, 0}, {250, 5});
    // Ten columns inserted at 3 move the split from 250 to 260.
    sv_panes_insdel_colrow(sv, true, true, 3, 10);
    EXPECT_FALSE(sv_is_frozen(sv)) << "the split was pushed off the sheet";
    freeze({1, 0}, {4, 0});
    // Columns 1 to 3 are deleted. The split would move from 4 to 1, where nothing would stay
    // frozen, so it stops at 2.
    sv_panes_insdel_colrow(sv, true, false, 1, 3);
    EXPECT_EQ(sv->unfrozen_top_left.col, 2);
}

TEST(RecentFiles, KeepThoseOfOtherRunningPrograms)
{
    core_start();
    qdl_app_history_add("file:///ours");
    int told = 0;
    const Connection connection(qdl_app_get_app(), "notify::file-history-list",
                                G_CALLBACK(+[](GObject *, GParamSpec *, int *count) { ++*count; }), &told);
    // Writing to the store directly stands for another running program. The next addition must
    // build on this list and not on the one remembered from before.
    ov_conf_set_str_list("/apps/quadrel/core/file/history/files", {"file:///theirs", "file:///ours"});
    ASSERT_TRUE(run_until([&] { return told; })); // the menus follow
    EXPECT_EQ(qdl_app_history_get_list(false).front(), "file:///theirs");
    qdl_app_history_add("file:///new");
    EXPECT_EQ(qdl_app_history_get_list(false),
              (std::vector<std::string>{"file:///new", "file:///theirs", "file:///ours"}));
}
