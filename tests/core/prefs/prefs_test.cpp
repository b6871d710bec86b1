/*
 * Checks the preferences on two layers: the fields of qdl_app_prefs with their qdl_gconf_set_
 * functions, and the ov_conf_ functions that reach the same store by key. A test starts the core,
 * writes through one layer and reads the result at once, after restart() has loaded the store
 * again, or once the main loop has run. Warnings have to be announced through expect_warnings()
 * before the call that logs them and are asserted afterwards. The last test needs a process in
 * which the store is not open yet, because it picks the place of the store through the
 * environment.
 */
#include "base/own.h"
#include "base/places.h"
#include "core/prefs/prefs.h"
#include "core/prefs/prefs_store.h"
#include "core/sheet/print_info.h"
#include "core/style/style.h"
#include "core/workbook/application.h"
#include "support/main_loop.h"
#include "support/scratch_folder.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// Reads everything again, as the next start does.
static void restart()
{
    // The fields are filled by the init, so a value changed in the store behind them shows only
    // after this pair of calls. With false all is read before the call returns; with true a part
    // waits for the main loop.
    qdl_conf_shutdown();
    qdl_conf_init(false);
}

// GLib compares the patterns, in which * stands for any text, with the messages in the order given
// here. The list therefore has to follow the order of logging.
static void expect_warnings(std::initializer_list<const char *> patterns)
{
    for (const char *pattern : patterns)
        g_test_expect_message(nullptr, G_LOG_LEVEL_WARNING, pattern);
}

TEST(Preferences, AnEmptyStoreGivesTheDefaults)
{
    core_start();
    EXPECT_EQ(qdl_app_prefs->defaultfont_name, "Albany");
    EXPECT_EQ(qdl_app_prefs->defaultfont_size, 10);
    EXPECT_EQ(qdl_app_prefs->workbook_n_sheet, 3);
    // The comparison is exact, and 0.6 as a double is another number than 0.6f.
    EXPECT_EQ(qdl_app_prefs->gui_window_x, 0.6f);
    EXPECT_EQ(qdl_app_prefs->printsetup_margin_top.points, 120);
    EXPECT_EQ(qdl_app_prefs->xml_compression_level, 9);
    EXPECT_EQ(qdl_app_prefs->autoformat_sys_dir, qdl_sys_data_dir("autoformat-templates"));
    EXPECT_EQ(qdl_app_prefs->printsetup_hf_font_name, "Albany");
}

TEST(Preferences, WhatIsReadLaterHasItsDefaultsUntilThen)
{
    core_start();
    qdl_gconf_set_undo_size(5000);
    qdl_conf_shutdown();
    // The stored 5000 must not show yet: until the main loop runs, the field holds the default of
    // 100000.
    qdl_conf_init(true);
    EXPECT_EQ(qdl_app_prefs->undo_size, 100000);
    EXPECT_TRUE(run_until([] { return qdl_app_prefs->undo_size == 5000; }));
}

TEST(Preferences, SettersKeepWhatMakesSenseAndItIsThereAfterARestart)
{
    core_start();
    // The first three values lie outside what is accepted and are moved to the nearest bound: 0
    // becomes 1, -3 becomes 0 and 300 becomes 250.
    qdl_gconf_set_undo_size(0);
    qdl_gconf_set_xml_compression(-3);
    qdl_gconf_set_gui_resolution_h(300);
    qdl_gconf_set_gui_zoom(1.5);
    qdl_gconf_set_show_sheet_name(false);
    qdl_gconf_set_printer_header("a", "", "c");
    qdl_gconf_set_print_tb_margins({40}, {50});
    // The byte \xff makes the second name invalid UTF-8. It alone is dropped, and the others keep
    // their order.
    qdl_gconf_set_file_history_files({"file:///b", "file:///\xff", "file:///a"});
    // Only boldness is set in this style, so the font's name has to stay at its default.
    const OwnedStyle bold(mstyle_new());
    mstyle_set_font_bold(bold.get(), true);
    qdl_gconf_set_hf_font(bold.get());

    // The first pass sees what the setters left in memory, the second what was read back from the
    // store.
    for (const char *when : {"at once", "after a restart"}) {
        SCOPED_TRACE(when);
        EXPECT_EQ(qdl_app_prefs->undo_size, 1);
        EXPECT_EQ(qdl_app_prefs->xml_compression_level, 0);
        EXPECT_EQ(qdl_app_prefs->gui_screen_horizontaldpi, 250);
        EXPECT_EQ(qdl_app_prefs->gui_window_zoom, 1.5f);
        EXPECT_EQ(qdl_app_prefs->gui_window_y, 0.6f);
        EXPECT_FALSE(qdl_app_prefs->undo_show_sheet_name);
        EXPECT_EQ(qdl_app_prefs->printsetup_header, (std::vector<std::string>{"a", "", "c"}));
        EXPECT_EQ(qdl_app_prefs->printsetup_margin_bottom.points, 50);
        EXPECT_TRUE(qdl_app_prefs->printsetup_hf_font_bold);
        EXPECT_EQ(qdl_app_prefs->printsetup_hf_font_name, "Albany");
        restart();
    }
    EXPECT_EQ(qdl_app_prefs->file_history_files, (std::vector<std::string>{"file:///b", "file:///a"}));
}

TEST(Preferences, AValueOutsideItsBoundsCountsAsUnset)
{
    core_start();
    ov_conf_set_int("/apps/quadrel/core/file/history/n", 30);
    // The first warning names the refused value and the second the default taken instead. Both
    // come during restart(), so they are announced before it.
    expect_warnings({"Invalid value '30' for /apps/quadrel/core/file/history/n.*", "Using default value '4'"});
    restart();
    g_test_assert_expected_messages();
    EXPECT_EQ(qdl_app_prefs->file_history_n, 4);

    const char *const zoom = "/apps/quadrel/core/gui/window/zoom";
    // Pairs of the stored value and the one read. Both bounds belong to the range, so 0.1 and 1
    // are kept, while 1.01 gives the default 0.5 and is the one case with warnings.
    static const double cases[][2] = {{0.1, 0.1}, {1, 1}, {1.01, 0.5}};
    for (const auto &[stored, read] : cases) {
        ov_conf_set_double(zoom, stored);
        if (stored != read)
            expect_warnings({"Invalid value '1.01' for *", "Using default value '0.5'"});
        EXPECT_EQ(ov_conf_load_double(zoom, 0.1, 1, 0.5), read);
    }
    g_test_assert_expected_messages();
}

TEST(PreferenceStore, KeysThatAreMissingOrOfAnotherTypeGiveTheDefault)
{
    core_start();
    // The first two warnings belong to the text key read as a number, the last two to the key that
    // does not exist.
    expect_warnings({"Expected `2' got `1' for key *", "Using default value '7'", "Unable to load key *",
                     "Using default value 'true'"});
    EXPECT_EQ(ov_conf_load_int("/apps/quadrel/core/defaultfont/name", 0, 9, 7), 7);
    EXPECT_TRUE(ov_conf_load_bool("/apps/quadrel/no/such-key", true));
    g_test_assert_expected_messages();
    ov_conf_set_int("/apps/quadrel/no/such-key", 1);
    ov_conf_set_int("/apps/quadrel/undo/show_sheet_name", 1);
    EXPECT_EQ(ov_conf_get_int("elsewhere"), 0);
    EXPECT_EQ(ov_conf_get_value_as_str("/apps/quadrel/no/such-key"), "ERROR FIXME");
    EXPECT_EQ(ov_conf_load_string("/apps/quadrel/printsetup/repeat-top"), std::nullopt);
}

TEST(PreferenceStore, ValuesAreShownAndTypedAsTexts)
{
    core_start();
    static const struct {
        const char *key, *typed, *shown;
    } cases[] = {
        {"/apps/quadrel/undo/maxnum", "12", "12"},
        {"/apps/quadrel/undo/maxnum", "abc", "12"},
        {"/apps/quadrel/core/gui/window/x", "0.5", "0.500000"},
        {"/apps/quadrel/undo/show_sheet_name", "FALSE", "FALSE"},
        {"/apps/quadrel/core/defaultfont/name", "12", "12"},
    };
    // The cases share one store and build on each other: "abc" is no number, so the 12 of the case
    // before it stays, although the call still returns true.
    for (const auto &c : cases) {
        EXPECT_TRUE(ov_conf_set_value_from_str(c.key, c.typed));
        EXPECT_EQ(ov_conf_get_value_as_str(c.key), c.shown) << c.key << " " << c.typed;
    }
    EXPECT_EQ(ov_conf_get_short_desc("/apps/quadrel/undo/maxnum"), "Number of Undo Items");
    EXPECT_EQ(ov_conf_get_long_desc("/apps/quadrel/undo/maxnum"), std::nullopt);
    EXPECT_NE(ov_conf_get_long_desc("/apps/quadrel/core/defaultfont/name"), std::nullopt);
}

TEST(PreferenceStore, MonitorsAreToldFromTheMainLoopOfWhatChangedBelowTheirKey)
{
    core_start();
    std::vector<std::string> told;
    const auto note = [&](const char *key) { told.push_back(key); };
    const unsigned folder = ov_conf_add_monitor("/apps/quadrel/core/file", note);
    const unsigned key = ov_conf_add_monitor("/apps/quadrel/undo/show_sheet_name", note);
    unsigned once = 0;
    // The callback removes its own monitor while it is being called. It captures the number by
    // reference, since that is known only after the monitor has been added.
    once = ov_conf_add_monitor("/apps/quadrel/undo/size", [&](const char *) {
        ov_conf_remove_monitor(once);
        told.push_back("once");
    });

    ov_conf_set_bool("/apps/quadrel/core/file/save/single_sheet", false);
    // Two changes of one key before the main loop runs are told once, and the key is told with
    // hyphens even though it was set with underscores.
    ov_conf_set_bool("/apps/quadrel/undo/show_sheet_name", true);
    ov_conf_set_bool("/apps/quadrel/undo/show_sheet_name", false);
    ov_conf_set_int("/apps/quadrel/undo/size", 77);
    ov_conf_set_int("/apps/quadrel/undo/maxnum", 77);
    EXPECT_TRUE(told.empty());
    run_pending();
    EXPECT_EQ(told, (std::vector<std::string>{"/apps/quadrel/core/file/save/single-sheet",
                                              "/apps/quadrel/undo/show-sheet-name", "once"}));
    ov_conf_remove_monitor(folder);
    ov_conf_remove_monitor(key);
    // Nobody may hear this: the monitor of this key removed itself during its first call.
    ov_conf_set_int("/apps/quadrel/undo/size", 78);
    ov_conf_set_bool("/apps/quadrel/core/file/save/single_sheet", true);
    run_pending();
    EXPECT_EQ(told.size(), 3u);
}

TEST(PreferenceStore, AFileKeepsThePreferencesWhereThereIsNoSessionBus)
{
    // The environment counts only while the store is being opened, so this test cannot follow
    // another one in the same process.
    if (qdl_app_get_app())
        GTEST_SKIP() << "the store is open already";
    const ScratchFolder config;
    unsetenv("GSETTINGS_BACKEND");
    setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", true);
    setenv("XDG_CONFIG_HOME", config.path.c_str(), true);
    core_start();
    qdl_gconf_set_undo_size(77);
    // Writing may still be pending, so the file is read only after this.
    ov_conf_sync();
    EXPECT_NE(config.read("quadrel/preferences").find("size=77"), std::string::npos);
}
