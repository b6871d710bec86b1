// The successor of a file: it takes the old one's place, or an empty one, only when it is whole and on the disk.
//
// It is written beside its place, where a program that was ended leaves it behind; the next one in that folder removes
// it. Where the folder takes no new files it is written elsewhere, and copied over the old file once the disk has room for
// all of it.

#pragma once

#include <gio/gio.h>

#include <memory>
#include <string>
#include <string_view>

// False for folders, pipes and devices, of which the last two might keep their reader waiting for ever. True where there is
// nothing; false, too, where that can't be told.
bool file_is_regular(const char *path, GError **err);

// Puts a text in the place of what a file holds, or into a new file. False, and nothing has changed, when not all of it would
// reach the disk.
bool file_replace(const char *path, std::string_view text, GError **err);

// Another text after each change of a file, whoever made it; empty when there is none.
std::string file_stamp(GFile *file);

class FileSuccessor {
public:
    // Null when the place can't be written to, or isn't a regular file's. It may be a symbolic link, which stays.
    static std::unique_ptr<FileSuccessor> begin(const char *path, GError **err);
    ~FileSuccessor(); // without `take_place` the old file stays as it was
    FileSuccessor(const FileSuccessor &) = delete;

    int file() const { return descriptor; } // to write to
    bool take_place(GError **err);          // once, when everything was written to the descriptor

private:
    FileSuccessor() = default;
    bool copy_over() const;

    std::string place, name;
    int descriptor = -1;
    bool is_beside = true;
};
