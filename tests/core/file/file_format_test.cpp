/*
 * Checks how openers and savers are registered, ordered and looked up, and what becomes of a file
 * when it is probed, opened or saved. The registries belong to the whole process, so the tests
 * that fill them skip themselves when something is registered already and take out what they put
 * in. The tests of probing, opening and saving call their own openers and savers directly, without
 * registering them. Saving goes to real files in a scratch folder, where both the contents and the
 * message shown are compared.
 */
#include "core/file/file_format.h"
#include "core/workbook/workbook.h"
#include "office/uri.h"
#include "support/recording_context.h"
#include "support/scratch_folder.h"
#include "support/test_book.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

TEST(FileFormats, OpenersAreAskedByPriorityThenAge)
{
    if (!get_file_openers().empty())
        GTEST_SKIP() << "those of the program are there already";
    std::vector<Ref<QdlFileOpener>> openers;
    for (int priority : {50, 0, 50, 100}) {
        openers.emplace_back(qdl_file_opener_new("same", "", nullptr, nullptr));
        qdl_file_opener_register(openers.back().get(), priority);
    }
    // The priorities were 50, 0, 50, 100 in order of registration. The highest comes first and
    // equals keep their order, which gives the indexes 3, 0, 2, 1.
    EXPECT_THAT(get_file_openers(),
                ElementsAre(openers[3].get(), openers[0].get(), openers[2].get(), openers[1].get()));
    // An id leads to a single opener. Removing another opener of the same id leaves that entry
    // alone, while removing the one it leads to empties it, though two more called "same" are
    // still registered.
    qdl_file_opener_unregister(openers[0].get());
    EXPECT_EQ(qdl_file_opener_for_id("same"), openers[3].get());
    qdl_file_opener_unregister(openers[3].get());
    EXPECT_EQ(qdl_file_opener_for_id("same"), nullptr);
    EXPECT_THAT(get_file_openers(), ElementsAre(openers[2].get(), openers[1].get()));
    qdl_file_opener_unregister(openers[1].get());
    qdl_file_opener_unregister(openers[2].get());
}

TEST(FileFormats, SaverIsFoundByWhatIsKnownOfIt)
{
    if (!get_file_savers().empty())
        GTEST_SKIP() << "those of the program are there already";
    const auto saver = [](const char *id, const char *extension) {
        // With a null id or extension a saver can still be registered and listed, but there is
        // nothing to find it by.
        return Ref(qdl_file_saver_new(id, extension, "", FILE_FL_AUTO, nullptr));
    };
    const Ref a = saver("a", "txt"), b = saver("b", "txt"), c = saver(nullptr, nullptr);
    EXPECT_EQ(qdl_file_saver_get_default(), nullptr);
    qdl_file_saver_register_as_default(a.get(), 30);
    qdl_file_saver_register_as_default(b.get(), 30);
    qdl_file_saver_register(c.get());
    // Of equal priority, the saver registered later comes first here, the reverse of the openers.
    // It is also the default, until its removal hands that back to the one before.
    EXPECT_THAT(get_file_savers(), ElementsAre(c.get(), b.get(), a.get()));
    EXPECT_EQ(qdl_file_saver_get_default(), b.get());
    EXPECT_EQ(qdl_file_saver_for_id("a"), a.get());
    // The extension is what follows the dot in the last part of the path. In "/x.txt/z" the only
    // dot belongs to the folder, so no saver is found.
    EXPECT_EQ(qdl_file_saver_for_file_name("/x.y/z.txt"), b.get());
    EXPECT_EQ(qdl_file_saver_for_file_name("/x.txt/z"), nullptr);
    EXPECT_EQ(qdl_file_saver_for_mime_type("text/plain"), nullptr);
    qdl_file_saver_unregister(b.get());
    EXPECT_EQ(qdl_file_saver_get_default(), a.get());
    qdl_file_saver_unregister(a.get());
    qdl_file_saver_unregister(c.get());
}

TEST(FileFormats, ProbeLeavesTheInputAtItsStart)
{
    // FALSE leaves the bytes to the caller, as a string literal must not be freed.
    const Ref input(gsf_input_memory_new(reinterpret_cast<const guint8 *>("abc"), 3, FALSE));
    const Ref opener(qdl_file_opener_new(
        "x", "", [](QdlFileOpener *, GsfInput *in, ProbeLevel) { return *gsf_input_read(in, 1, nullptr) == 'a'; },
        nullptr));
    // The probe reads one byte each time. Without a return to the start, the second round would
    // see 'b' and fail.
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(qdl_file_opener_probe(opener.get(), input.get(), FILE_PROBE_CONTENT));
    EXPECT_EQ(gsf_input_tell(input.get()), 0);
}

TEST(FileFormats, WorkbookIsNamedAfterTheFileThatIsRead)
{
    const ScratchFolder folder;
    const TestBook book;
    const Ref shown = recording_context_new();
    const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(shown.get())));
    const Ref opener(qdl_file_opener_new("x", "", nullptr, nullptr));
    // A blank and a '#' have to be escaped in a URI, and the lone byte e9 is no valid UTF-8, so a
    // name that is treated as text on its way would come out changed.
    for (const char *name : {"a b#1", "caf\xe9"}) {
        const auto uri = ov_filename_to_uri(folder.write(name, "").c_str());
        const Ref input(ov_file_open(uri->c_str(), nullptr));
        qdl_file_opener_open(opener.get(), nullptr, ioc.get(), book.wbv, input.get());
        EXPECT_EQ(workbook_get_uri(book.wb), *uri);
    }
    EXPECT_TRUE(quadrel_io_error_occurred(ioc.get())); // this opener can't read
}

TEST(FileFormats, OldFileOutlivesARefusedOrBrokenSave)
{
    const QdlFileSaveFunc write = [](QdlFileSaver *, IOContext *, const WorkbookView *, GsfOutput *output) {
        gsf_output_write(output, 3, reinterpret_cast<const guint8 *>("new"));
    };
    // Writes some bytes before it reports the error, so a save that goes straight into the old
    // file would leave "hal" there.
    const QdlFileSaveFunc give_up = [](QdlFileSaver *, IOContext *ioc, const WorkbookView *, GsfOutput *output) {
        gsf_output_write(output, 3, reinterpret_cast<const guint8 *>("hal"));
        quadrel_io_error_string(ioc, "gave up");
    };
    struct {
        const char *what;
        QdlFileSaveFunc save;
        bool overwrite, exists;
        // "then" is what the file holds afterwards. A null "error" means that no message is shown,
        // which is not the same as success: the last case fails without one.
        const char *then, *error;
    } const cases[] = {
        {"may replace", write, true, true, "new", nullptr},
        {"may not replace", write, false, true, "old",
         "Saving over old files of this type is disabled for safety. (You can turn this safety feature off by editing "
         "appropriate plugin.xml file.)"},
        {"nothing to replace", write, false, false, "new", nullptr},
        {"gives up half-way", give_up, true, true, "old", "gave up"},
        {"cannot save", nullptr, true, true, "old", nullptr},
    };
    for (const char *name : {"a b#1", "caf\xe9"})
        for (const auto &c : cases) {
            SCOPED_TRACE(c.what);
            const ScratchFolder folder;
            if (c.exists)
                folder.write(name, "old");
            const Ref shown = recording_context_new();
            const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(shown.get())));
            const Ref saver(qdl_file_saver_new("x", "x", "", FILE_FL_AUTO, c.save));
            qdl_file_saver_set_overwrite_files(saver.get(), c.overwrite);
            const Ref output(ov_file_create(ov_filename_to_uri((folder / name).c_str())->c_str(), nullptr));
            // The name is that of a folder which exists. A search for an old file by this name,
            // rather than by where the output goes, could refuse even the case with nothing to
            // replace.
            gsf_output_set_name(output.get(), folder.path.c_str()); // a copy that is sent has the name of its original

            qdl_file_saver_save(saver.get(), ioc.get(), nullptr, output.get());
            gsf_output_close(output.get());

            EXPECT_EQ(folder.read(name), c.then);
            // Success is told by the contents: each case that doesn't end with "new" must have
            // reported an error.
            EXPECT_EQ(quadrel_io_error_occurred(ioc.get()), c.then != std::string("new"));
            quadrel_io_error_display(ioc.get());
            EXPECT_EQ(shown->errors.empty() ? "" : shown->errors[0], c.error ? c.error : "");
        }
}

TEST(FileFormats, MissingExtensionIsAdded)
{
    // The dot in "a.b/c" belongs to the folder, so ".txt" is added. Case doesn't matter, a
    // different extension is reported but left in place, and a null or empty one asks for nothing.
    struct {
        const char *extension, *uri, *then;
        bool right;
    } const cases[] = {
        {"txt", "file:///a.b/c", "file:///a.b/c.txt", true},
        {"txt", "file:///c.TXT", "file:///c.TXT", true},
        {"txt", "file:///c.csv", "file:///c.csv", false},
        {nullptr, "file:///c.csv", "file:///c.csv", true},
        {"", "file:///c", "file:///c", true},
    };
    for (const auto &c : cases) {
        std::string uri;
        EXPECT_EQ(qdl_vrfy_uri_ext(c.extension, c.uri, &uri), c.right) << c.uri;
        EXPECT_EQ(uri, c.then);
    }
}
