/*
 * Checks how file names, command line arguments and URIs turn into each other, and how files are
 * opened and saved through URIs. Names are brought into one form, so that a file has one address.
 * Saving goes through an output that replaces the old file only when it is closed without an
 * error. Tests that need real files work in a scratch folder of their own.
 */
#include "office/uri.h"

#include "base/own.h"
#include "support/scratch_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

using testing::ElementsAre;

static std::string current_directory()
{
    return OwnedText(g_get_current_dir()).get();
}

TEST(Uri, LeadsFromAFileNameAndBack)
{
    EXPECT_EQ(ov_filename_to_uri("/a//b/./c"), "file:///a/b/c");
    // Empty steps and single dots go, but .. stays: if b were a link, b/.. wouldn't be /a.
    EXPECT_EQ(ov_filename_to_uri("/a/.//./b/../c."), "file:///a/b/../c.");
    EXPECT_EQ(ov_filename_to_uri("x.quadrel"), ov_filename_to_uri((current_directory() + "/x.quadrel").c_str()));
    // Names are bytes and needn't be UTF-8, as the lone \xe9 shows.
    for (const char *name : {"/a b/100%/#1?.xml", "/caf\xe9", "/größe\n", "/a:b"})
        EXPECT_EQ(ov_filename_from_uri(ov_filename_to_uri(name)->c_str()), name);
    EXPECT_EQ(ov_filename_from_uri("file://localhost/a"), "/a");
    // Refused are another host, another scheme, a slash hidden inside a name, and a plain path.
    for (const char *uri : {"file://elsewhere/a", "http://localhost/a", "file:///a%2Fb", "/a"})
        EXPECT_EQ(ov_filename_from_uri(uri), std::nullopt) << uri;
}

TEST(Uri, ComesFromWhatIsTypedOnACommandLine)
{
    const ScratchFolder folder;
    // The working directory belongs to the whole process and is put back at the end. The checks in
    // between use EXPECT, since a failed ASSERT would return early and leave later tests in the
    // scratch folder.
    const std::filesystem::path here = std::filesystem::current_path();
    std::filesystem::current_path(folder.path.string());
    folder.write("a:b.quadrel", "");
    // The name looks like a URI with the scheme a, but an existing file takes precedence.
    EXPECT_EQ(ov_shell_arg_to_uri("a:b.quadrel"), ov_filename_to_uri((folder / "a:b.quadrel").c_str()));
    EXPECT_EQ(ov_shell_arg_to_uri("new 1.quadrel"), ov_filename_to_uri((folder / "new 1.quadrel").c_str()));
    EXPECT_EQ(ov_shell_arg_to_uri("sftp://host/a%20b"), "sftp://host/a%20b");
    std::filesystem::current_path(here);
}

TEST(Uri, IsOneForEachFile)
{
    const ScratchFolder folder;
    std::filesystem::create_directories(folder.path / "shop/old");
    std::filesystem::create_directory(folder.path / "orders");
    std::filesystem::create_directory_symlink(folder.path / "shop/old", folder.path / "orders/link");
    const auto address = ov_filename_to_uri((folder / "shop/x.quadrel").c_str());
    EXPECT_EQ(ov_filename_to_uri((folder / "orders/../shop/x.quadrel").c_str()), address);
    // link leads to shop/old, so link/.. is shop. Cutting the text instead would give
    // orders/x.quadrel, another file.
    EXPECT_EQ(ov_filename_to_uri((folder / "orders/link/../x.quadrel").c_str()), address);
}

TEST(Uri, IsShownAsNameAndFolder)
{
    // The brief folder drops the scheme of local files only. Parts that hide a slash (%2F), aren't
    // UTF-8 (%E9) or have a broken escape (%zz) give nothing rather than a misleading name.
    struct {
        const char *uri;
        std::optional<std::string> name, folder, brief;
    } const cases[] = {
        {"file:///home/user/my%20x.quadrel", "my x.quadrel", "file:///home/user", "/home/user"},
        {"FILE:///h%C3%B6me/x", "x", "FILE:///höme", "/höme"},
        {"file:///x", "x", "file:///", "/"},
        {"sftp://host/a/x", "x", "sftp://host/a", "sftp://host/a"},
        {"file:///a%2Fb/c%2Fd", {}, {}, {}},
        {"file:///%E9/%E9", {}, {}, {}},
        {"file:///%zz/100%", {}, {}, {}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.uri);
        EXPECT_EQ(ov_basename_from_uri(c.uri), c.name);
        EXPECT_EQ(ov_dirname_from_uri(c.uri, false), c.folder);
        EXPECT_EQ(ov_dirname_from_uri(c.uri, true), c.brief);
    }
}

TEST(Uri, ListIsSplitByLines)
{
    // Only a # at the very start of a line makes it a comment, so the indented #yy is kept. Blanks
    // around an entry are cut, and z, a single character, isn't listed.
    EXPECT_THAT(ov_file_split_uris("#x\r\n\r\n #yy\r\nz\n\tfile:///a \r"), ElementsAre("#yy", "file:///a"));
    EXPECT_THAT(ov_file_split_uris("file:///a b \t\r\nfile:///c\n"), ElementsAre("file:///a b", "file:///c"));
    EXPECT_THAT(ov_file_split_uris(""), ElementsAre());
}

TEST(Uri, EscapesAndBack)
{
    EXPECT_EQ(ov_url_encode("a b/c@d-e._é"), "a%20b%2Fc@d-e._%C3%A9");
    EXPECT_EQ(ov_url_decode("a%20b%2fc"), "a b/c");
    for (const char *broken : {"100%zz", "100%", "100%4"})
        EXPECT_EQ(ov_url_decode(broken), std::nullopt) << broken;
}

// Files of this machine, reached as if they were on another one.
static void register_far_files()
{
    g_vfs_register_uri_scheme(
        g_vfs_get_default(), "far",
        [](GVfs *, const char *uri, gpointer) { return g_file_new_for_path(uri + strlen("far://")); }, nullptr, nullptr,
        nullptr, nullptr, nullptr);
}

static std::string content_of(const std::string &uri)
{
    GError *err = nullptr;
    Ref input(ov_file_open(uri.c_str(), &err));
    if (!input) {
        const Owned<GError, g_error_free> error(err);
        return "failed";
    }
    EXPECT_EQ(ov_shell_arg_to_uri(gsf_input_name(input.get())), uri);
    const size_t size = gsf_input_size(input.get());
    // The bytes belong to the input, so they are copied into the string before input is released.
    return size ? std::string(reinterpret_cast<const char *>(gsf_input_read(input.get(), size, nullptr)), size) : "";
}

TEST(Uri, FileIsReplacedOnlyWhenItsSuccessorIsWhole)
{
    register_far_files();
    const ScratchFolder folder;
    for (const std::string &uri : {*ov_filename_to_uri((folder / "caf\xe9 #1").c_str()), "far://" + (folder / "x")}) {
        SCOPED_TRACE(uri);
        const auto save = [&](const std::string &content, bool fails) {
            Ref output(ov_file_create(uri.c_str(), nullptr));
            ASSERT_TRUE(output);
            ASSERT_NE(gsf_output_name(output.get()), nullptr);
            gsf_output_write(output.get(), content.size(), reinterpret_cast<const guint8 *>(content.data()));
            // Stands for a writer that fails halfway; closing must then discard the new content
            // and leave what was there before.
            if (fails)
                gsf_output_set_error(output.get(), 0, "%s", "gave up");
            EXPECT_EQ(gsf_output_close(output.get()) && !gsf_output_error(output.get()), !fails);
        };
        EXPECT_EQ(content_of(uri), "failed");
        save("first", true);
        EXPECT_EQ(content_of(uri), "failed");
        save("first", false);
        save("sec", true);
        EXPECT_EQ(content_of(uri), "first");
        // Shorter than the content it replaces: writing over the old bytes in place would leave
        // 2ndst.
        save("2nd", false);
        EXPECT_EQ(content_of(uri), "2nd");
    }
}

TEST(Uri, WhatAKilledSaveLeftIsRemovedByTheNext)
{
    const ScratchFolder folder;
    const auto create = [&](const char *name) {
        return Ref(ov_file_create(ov_filename_to_uri((folder / name).c_str())->c_str(), nullptr));
    };
    const auto count = [&] { return std::distance(std::filesystem::directory_iterator(folder.path), {}); };
    if (const pid_t child = fork(); child == 0) {
        // _exit runs no destructors, so the unfinished output stays on disk as after a kill. The
        // parent waits for the child's end before it counts.
        const Ref unfinished = create("a");
        _exit(0);
    } else {
        waitpid(child, nullptr, 0);
    }
    EXPECT_EQ(count(), 1);
    const Ref first = create("b"), second = create("c"); // neither takes the other's
    // The leftover is gone and the two files counted are the unfinished b and c. Closing them
    // keeps the count at 2, as each takes its final name.
    EXPECT_EQ(count(), 2);
    EXPECT_TRUE(gsf_output_close(first.get()));
    EXPECT_TRUE(gsf_output_close(second.get()));
    EXPECT_EQ(count(), 2);
}

TEST(Uri, FailureToOpenIsTold)
{
    const ScratchFolder folder;
    const std::string local = folder.write("x", "precious");
    ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
    ASSERT_EQ(symlink("loop", (folder / "loop").c_str()), 0); // what stands there can't be told
    // The first URI names another host but the path of a file that exists here, which must be
    // neither read nor overwritten. Opening the pipe in the ordinary way would wait for a partner
    // at its other end, so it has to be refused beforehand.
    for (const std::string &uri :
         {"file://elsewhere" + local, std::string("nowhere://host/x"), "file://" + folder.path.string(),
          "file://" + (folder / "none/x"), "file://" + (folder / "pipe"), "file://" + (folder / "loop")}) {
        SCOPED_TRACE(uri);
        GError *err = nullptr;
        EXPECT_EQ(ov_file_open(uri.c_str(), &err), nullptr);
        EXPECT_NE(err, nullptr);
        EXPECT_EQ(ov_file_create(uri.c_str(), &err), nullptr); // clears the old error first
        EXPECT_NE(err, nullptr);
        g_clear_error(&err);
    }
    EXPECT_EQ(folder.read("x"), "precious");
}
