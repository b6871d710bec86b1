/*
 * Registers a tiny file format, an opener and a saver that put four fixed bytes before the text of
 * the first cell, and sends workbooks through the program's open and save calls with it. The
 * OpenSave fixture holds that format, a scratch folder and a context that records messages, so a
 * test can compare the bytes on disk, the dirty flag, the URI and the errors after one operation.
 * Two tests use the CSV saver instead, to learn when a text file holds enough of a workbook for it
 * to count as saved.
 */
#include "core/file/open_save.h"
#include "core/sheet/comment.h"
#include "core/sheet/entered_text.h"
#include "core/sheet/rendered_value.h"
#include "core/style/sheet_style.h"
#include "core/workbook/application.h"
#include "core/workbook/recent_files.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "office/uri.h"
#include "support/recording_context.h"
#include "support/scratch_folder.h"
#include "support/test_book.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sys/resource.h>

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

// A format whose files begin with "TEST"; the rest is the text of the first cell.
static void read_test_file(QdlFileOpener *, const char *, IOContext *ioc, WorkbookView *wbv, GsfInput *input)
{
    std::string text(size_t(gsf_input_size(input)), 0);
    gsf_input_read(input, text.size(), reinterpret_cast<guint8 *>(text.data()));
    Sheet *sheet = workbook_sheet_add(wb_view_workbook(wbv), nullptr, false);
    // The four bytes of the mark are skipped, so "TESTfirst" puts "first" into A1.
    sheet_cell_set_text(sheet_cell_fetch(sheet, 0, 0), text.c_str() + 4, nullptr);
    // The error comes after the sheet was added and filled, so whoever opens the file has to drop
    // a workbook that is already partly built. RefusesWhatItCannotRead counts the workbooks to see
    // that.
    if (text.ends_with("damaged"))
        quadrel_io_error_string(ioc, "The file is damaged.");
}

static void write_test_file(QdlFileSaver *, IOContext *ioc, const WorkbookView *wbv, GsfOutput *output)
{
    const Cell *cell = sheet_cell_get(workbook_sheet_by_index(wb_view_workbook(wbv), 0), 0, 0);
    const std::string text = "TEST" + cell_get_entered_text(cell);
    if (!gsf_output_write(output, text.size(), reinterpret_cast<const guint8 *>(text.data())))
        quadrel_io_error_string(ioc, "It can't be written.");
    // The bytes have gone out by now without trouble, so the error in the context alone has to
    // make the save fail.
    if (text.ends_with("half"))
        quadrel_io_error_string(ioc, "Only half of it was written.");
}

namespace
{
class OpenSave : public testing::Test {
protected:
    OpenSave()
    {
        qdl_file_opener_register(opener.get(), 100);
        qdl_file_saver_register_as_default(saver.get(), 100);
    }
    // The body runs before the members are released, so both objects still exist while they are
    // unregistered. Without it the format would stay registered for the next test.
    ~OpenSave() override
    {
        qdl_file_opener_unregister(opener.get());
        qdl_file_saver_unregister(saver.get());
    }
    std::string uri(const char *name) const { return *ov_filename_to_uri((folder / name).c_str()); }
    // Gives null when opening fails, after the messages went to cc->errors. Otherwise the caller
    // has to release the workbook with workbook_unref.
    WorkbookView *open(const char *name)
    {
        const Ref<IOContext> ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(cc.get())));
        WorkbookView *wbv = wb_view_new_from_uri(uri(name).c_str(), nullptr, ioc.get(), nullptr);
        if (quadrel_io_error_occurred(ioc.get()))
            quadrel_io_error_display(ioc.get());
        return wbv;
    }

    TestBook book{"first"};
    ScratchFolder folder;
    Ref<RecordingContext> cc = recording_context_new();
    Ref<QdlFileOpener> opener{qdl_file_opener_new(
        "test", "",
        [](QdlFileOpener *, GsfInput *input, ProbeLevel level) {
            if (level == FILE_PROBE_FILE_NAME)
                return bool(g_str_has_suffix(gsf_input_name(input), ".test"));
            // With fewer than four bytes to read the result is null, so a very short file is
            // simply not of this format.
            const guint8 *start = gsf_input_read(input, 4, nullptr);
            return start && !memcmp(start, "TEST", 4);
        },
        read_test_file)};
    Ref<QdlFileSaver> saver{qdl_file_saver_new("test", "test", "", FILE_FL_AUTO, write_test_file)};
};
} // namespace

TEST_F(OpenSave, SavedWorkbookComesBackClean)
{
    // "%", "#" and "?" have meanings of their own in a URI, and the blank and "€" must be escaped.
    // If "%20" were taken for an escaped blank, another file name would come out.
    const char *name = "a b%20€#?.test";
    ASSERT_TRUE(wb_view_save_as(book.wbv, saver.get(), uri(name).c_str(), QDL_CMD_CONTEXT(cc.get())));
    EXPECT_FALSE(workbook_is_dirty(book.wb));
    EXPECT_EQ(workbook_get_uri(book.wb), uri(name));
    EXPECT_THAT(qdl_app_history_get_list(true), Contains(uri(name))); // at once: the power may go
    WorkbookView *wbv = open(name);
    ASSERT_TRUE(wbv);
    Workbook *wb = wb_view_workbook(wbv);
    EXPECT_FALSE(workbook_is_dirty(wb));
    EXPECT_STREQ(value_peek_string(sheet_cell_get(workbook_sheet_by_index(wb, 0), 0, 0)->value), "first");
    workbook_unref(wb);
}

TEST_F(OpenSave, RefusesWhatItCannotRead)
{
    // The length 7 keeps the zero byte and the four letters behind it; without it the string would
    // end after "no".
    folder.write("plain.test", std::string("no\0text", 7)); // a text would be read as one
    // The name lacks the ending .test, so the format has to be found by its content.
    folder.write("damaged.other", "TESTdamaged");
    const size_t books = qdl_app_workbook_list().size();
    for (const char *name : {"plain.test", "damaged.other", "missing.test"})
        EXPECT_EQ(open(name), nullptr) << name;
    EXPECT_EQ(qdl_app_workbook_list().size(), books);
    ASSERT_EQ(cc->errors.size(), 3u);
    EXPECT_THAT(cc->errors[0], testing::ContainsRegex("plain.test .Unsupported file format."));
    EXPECT_THAT(cc->errors[1], testing::ContainsRegex("damaged.other .The file is damaged."));
    EXPECT_THAT(cc->errors[2], testing::HasSubstr("missing.test can't be opened: No such file or directory"));
}

TEST_F(OpenSave, FailedSaveLeavesTheOldFile)
{
    QdlCmdContext *context = QDL_CMD_CONTEXT(cc.get());
    ASSERT_TRUE(wb_view_save_as(book.wbv, saver.get(), uri("b.test").c_str(), context));
    sheet_cell_set_text(book.cell("A1"), "half", nullptr);
    EXPECT_FALSE(wb_view_save(book.wbv, context));

    // With the mark this makes 100004 bytes, far more than the limit of 1000 set below.
    sheet_cell_set_text(book.cell("A1"), std::string(100000, 'x').c_str(), nullptr);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // Only the soft limit is lowered, since a process without privileges can't raise its hard
    // limit again. A write past the limit also sends SIGXFSZ, which ends a process that doesn't
    // ignore it.
    const rlimit full = {1000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_FALSE(wb_view_save(book.wbv, context));
    // The limit holds for the whole process, so it is lifted before anything else is written.
    setrlimit(RLIMIT_FSIZE, &before);

    EXPECT_TRUE(workbook_is_dirty(book.wb));
    ASSERT_EQ(cc->errors.size(), 2u);
    EXPECT_THAT(cc->errors[1], testing::HasSubstr("b.test wasn't saved: File too large"));
    EXPECT_THAT(cc->errors[1], testing::HasSubstr("choose File, Save As"));
    EXPECT_EQ(folder.read("b.test"), "TESTfirst");
    // One entry is left, b.test itself: a failed save leaves no temporary file beside it.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder / ""), {}), 1);
}

TEST_F(OpenSave, ExportChangesNothingOfTheWorkbook)
{
    const Ref exporter(qdl_file_saver_new("export", "txt", "", FILE_FL_WRITE_ONLY, write_test_file));
    sheet_cell_set_text(book.cell("A1"), "second", nullptr);
    const std::string name = workbook_get_uri(book.wb);
    EXPECT_TRUE(wb_view_save_as(book.wbv, exporter.get(), uri("c.txt").c_str(), QDL_CMD_CONTEXT(cc.get())));
    EXPECT_EQ(folder.read("c.txt"), "TESTsecond");
    EXPECT_TRUE(workbook_is_dirty(book.wb));
    EXPECT_EQ(workbook_get_uri(book.wb), name);
    EXPECT_EQ(book.wb->file_format_level, FILE_FL_NEW);
    EXPECT_THAT(cc->errors, IsEmpty());
    // One false and then one true: what is switched off for the save is switched on again once it
    // ends.
    EXPECT_THAT(cc->sensitive, ElementsAre(false, true));
}

TEST_F(OpenSave, ExportOverItsOwnFileLeavesTheRestToBeSaved)
{
    QdlCmdContext *context = QDL_CMD_CONTEXT(cc.get());
    QdlFileSaver *csv = qdl_file_saver_for_id("Quadrel_stf:stf_csv");
    // A CSV file says everything about "1" but keeps only the result of "=1+1". So the second
    // round has to leave the workbook dirty, although its own file was just written.
    for (const char *text : {"1", "=1+1"}) {
        sheet_cell_set_text(book.cell("A1"), text, nullptr);
        ASSERT_TRUE(wb_view_save_as(book.wbv, saver.get(), uri("e.test").c_str(), context));
        ASSERT_TRUE(wb_view_save_as(book.wbv, csv, uri("e.test").c_str(), context));
        EXPECT_EQ(workbook_is_dirty(book.wb), *text == '=') << text;
    }
}

TEST(TextFile, LeavesNothingToSaveWhenItHasEverything)
{
    const struct {
        const char *cells;
        bool bold, comment, has_all;
    } cases[] = {{"1 | 2026-12-24\n01067 | 1,250", false, false, true},
                 {"$4.50", false, false, false}, // of which 4.5 is left
                 {"1\n=A1+1", false, false, false},
                 {"1", true, false, false},
                 {"1", false, true, false},
                 {"[First]\n1\n[Second]", false, false, true},
                 {"[First]\n1\n[Second]\n2", false, false, false}};
    const Range first = {{0, 0}, {0, 0}};
    const ScratchFolder folder;
    const std::string uri = *ov_filename_to_uri((folder / "a.csv").c_str());
    const Ref<RecordingContext> cc = recording_context_new();
    for (const auto &[cells, bold, comment, has_all] : cases) {
        TestBook book(cells);
        if (bold) {
            QdlStyle *style = mstyle_new();
            mstyle_set_font_bold(style, true);
            sheet_style_apply_range(book.sheet(), &first, style);
        }
        if (comment)
            cell_set_comment(book.sheet(), &first.start, nullptr, "why");
        // Set by hand, so that a flag found cleared afterwards can only come from the save.
        workbook_set_dirty(book.wb, true);
        QdlFileSaver *csv = qdl_file_saver_for_id("Quadrel_stf:stf_csv");
        ASSERT_TRUE(wb_view_save_as(book.wbv, csv, uri.c_str(), QDL_CMD_CONTEXT(cc.get())));
        EXPECT_EQ(workbook_is_dirty(book.wb), !has_all) << cells;
    }
}

TEST_F(OpenSave, KnowsWhoChangedItsFile)
{
    const Ref exporter(qdl_file_saver_new("export", "txt", "", FILE_FL_WRITE_ONLY, write_test_file));
    folder.write("d.test", "TESTfirst");
    WorkbookView *wbv = open("d.test");
    ASSERT_TRUE(wbv);
    Workbook *wb = wb_view_workbook(wbv);
    sheet_cell_set_text(sheet_cell_get(workbook_sheet_by_index(wb, 0), 0, 0), "a longer text", nullptr);
    // The export replaces the workbook's own file with a longer one. The state has to stay SAME,
    // because this program wrote it; the next write goes past the program and has to count as a
    // change.
    EXPECT_TRUE(wb_view_save_as(wbv, exporter.get(), uri("d.test").c_str(), QDL_CMD_CONTEXT(cc.get())));
    EXPECT_EQ(workbook_file_state(wb), WORKBOOK_FILE_SAME);
    folder.write("d.test", "TESTsomebody else's");
    EXPECT_EQ(workbook_file_state(wb), WORKBOOK_FILE_CHANGED);
    std::filesystem::remove(folder / "d.test");
    EXPECT_EQ(workbook_file_state(wb), WORKBOOK_FILE_GONE);
    workbook_unref(wb);
}
