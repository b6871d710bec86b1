/*
 * Replaces a file by writing a complete successor under a temporary name and then renaming it over
 * the old one. `file_replace` runs the whole sequence: `begin` finds the place and opens a locked
 * temporary file, the caller writes to its descriptor, and `take_place` syncs and renames, or
 * copies when a rename isn't possible. The lock is what tells a file being written from a
 * leftover, so it is held until the descriptor closes. A successor destroyed before it took its
 * place removes its temporary file.
 */
#include "base/file_successor.h"

#include "base/own.h"

#include <glib/gi18n-lib.h>
#include <glib/gstdio.h>

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

// Creation and clean-up share this mark: an unlocked file whose name starts with it gets deleted,
// so nothing lasting may be named this way.
constexpr char PREFIX[] = ".unfinished-save-";

static void set_error(GError **err, int code)
{
    g_set_error_literal(err, G_FILE_ERROR, g_file_error_from_errno(code), g_strerror(code));
}

bool file_is_regular(const char *path, GError **err)
{
    struct stat state;
    const bool is_known = stat(path, &state) == 0;
    // A missing file counts as regular, so that a new one can be created there.
    if (is_known ? S_ISREG(state.st_mode) : errno == ENOENT)
        return true;
    if (!is_known) // there may be a file all the same
        set_error(err, errno);
    else if (S_ISDIR(state.st_mode))
        set_error(err, EISDIR);
    else
        g_set_error_literal(err, G_FILE_ERROR, G_FILE_ERROR_INVAL, _("It isn't a regular file."));
    return false;
}

std::string file_stamp(GFile *file)
{
    const Ref<GFileInfo> info(g_file_query_info(file, G_FILE_ATTRIBUTE_ETAG_VALUE "," G_FILE_ATTRIBUTE_STANDARD_SIZE,
                                                G_FILE_QUERY_INFO_NONE, nullptr, nullptr));
    const char *tag = info ? g_file_info_get_etag(info.get()) : nullptr;
    // The size tells apart two states that carry the same tag, as in "tag/120" and "tag/125".
    return tag ? std::string(tag) + "/" + std::to_string(g_file_info_get_size(info.get())) : "";
}

// Where a path leads when its last part is a symbolic link, also to a file that doesn't exist yet.
static std::string followed(std::string path)
{
    // A rename onto a link would replace the link itself, hence the search for its target. The
    // limit ends circles of links; `stat` then reports what is left.
    for (int links = 0; links < 40; ++links) {
        const OwnedText target(g_file_read_link(path.c_str(), nullptr));
        if (!target)
            break;
        const OwnedText folder(g_path_get_dirname(path.c_str()));
        // A relative target counts from the link's folder: "/a/b" pointing to "../c" becomes
        // "/a/../c".
        path = g_path_is_absolute(target.get()) ? target.get() : std::string(folder.get()) + "/" + target.get();
    }
    return path;
}

// Whoever writes a successor holds its lock, so that what can be locked was left behind.
static void remove_abandoned(const std::string &folder)
{
    const Owned<GDir, g_dir_close> entries(g_dir_open(folder.c_str(), 0, nullptr));
    while (const char *entry = entries ? g_dir_read_name(entries.get()) : nullptr) {
        if (!g_str_has_prefix(entry, PREFIX))
            continue;
        const std::string name = folder + "/" + entry;
        const int file = open(name.c_str(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
        if (file < 0)
            continue;
        // The name goes while the lock is held, so a creator waiting for this lock finds its file
        // without links and starts again.
        if (flock(file, LOCK_EX | LOCK_NB) == 0)
            unlink(name.c_str());
        close(file);
    }
}

// A new locked file, whose name is put into `name`; -1 when the folder takes none.
static int create_in(const std::string &folder, std::string *name)
{
    for (;;) {
        *name = folder + "/" + PREFIX + "XXXXXX";
        // The X's are overwritten within `name`. The umask reduces 0666, which gives a new file
        // the usual rights.
        const int file = g_mkstemp_full(name->data(), O_RDWR | O_CLOEXEC, 0666);
        struct stat state;
        // Between creation and locking, `remove_abandoned` may have deleted the file; a link count
        // of 0 shows it, and another is made. Where locking fails, the file is used without a
        // lock.
        if (file < 0 || flock(file, LOCK_EX) != 0 || fstat(file, &state) != 0 || state.st_nlink > 0)
            return file;
        close(file); // taken for an abandoned one before it was locked
    }
}

std::unique_ptr<FileSuccessor> FileSuccessor::begin(const char *path, GError **err)
{
    signal(SIGXFSZ, SIG_IGN); // a file larger than is allowed can't be written; it would end the program
    std::unique_ptr<FileSuccessor> successor(new FileSuccessor);
    successor->place = followed(path);
    if (!file_is_regular(successor->place.c_str(), err))
        return nullptr;
    struct stat old;
    const bool exists = stat(successor->place.c_str(), &old) == 0;
    if (exists && access(successor->place.c_str(), W_OK) != 0) { // a rename would not ask
        set_error(err, errno);
        return nullptr;
    }
    const std::string folder = OwnedText(g_path_get_dirname(successor->place.c_str())).get();
    remove_abandoned(folder);
    successor->descriptor = create_in(folder, &successor->name);
    // Only an existing file can be served from elsewhere, because `copy_over` opens its target
    // without creating it. Other errors, such as a full disk, end the attempt.
    if (successor->descriptor < 0 && exists && (errno == EACCES || errno == EROFS)) {
        successor->is_beside = false;
        remove_abandoned(g_get_tmp_dir());
        successor->descriptor = create_in(g_get_tmp_dir(), &successor->name);
    }
    if (successor->descriptor < 0) {
        set_error(err, errno);
        return nullptr;
    }
    if (exists) {
        // Only root can keep another owner, and only a member the group; else that group's rights end.
        if (fchown(successor->descriptor, old.st_uid, old.st_gid) != 0 &&
            fchown(successor->descriptor, -1, old.st_gid) != 0)
            old.st_mode &= ~S_IRWXG;
        // The mode comes after the owner, since a change of owner can clear the set-id bits.
        // Without the group's rights, 0664 becomes 0604.
        fchmod(successor->descriptor, old.st_mode & 07777);
    }
    return successor;
}

FileSuccessor::~FileSuccessor()
{
    if (descriptor < 0)
        return;
    // The name is empty once a rename succeeded; after a copy it is still set, and the temporary
    // file goes here.
    if (!name.empty())
        unlink(name.c_str());
    close(descriptor);
}

static bool sync_to_disk(int file)
{
    return fsync(file) == 0 || errno == EINVAL; // not every file can be synced
}

static bool copy(int from, int to)
{
    char block[64 * 1024];
    // Explicit offsets make the copy start at 0, although writing has left the descriptor's
    // position at the end. 100,000 bytes take a block of 65,536, one of 34,464, and a read of 0
    // that ends the loop.
    for (off_t done = 0;;) {
        const ssize_t count = pread(from, block, sizeof block, done);
        if (count <= 0)
            return count == 0;
        for (ssize_t written = 0; written < count;) {
            const ssize_t part = pwrite(to, block + written, size_t(count - written), done + written);
            if (part < 0)
                return false;
            written += part;
        }
        done += count;
    }
}

bool FileSuccessor::copy_over() const
{
    // Opened without truncation, so the old content stays until room for the new is reserved.
    const int target = open(place.c_str(), O_WRONLY | O_CLOEXEC);
    if (target < 0)
        return false;
    struct stat old, whole;
    int problem = fstat(target, &old) != 0 || fstat(descriptor, &whole) != 0 ? errno : 0;
    if (!problem && whole.st_size > old.st_size) {
        // This returns its error instead of setting `errno`. A failed attempt may have lengthened
        // the file, so the old size is restored.
        problem = posix_fallocate(target, 0, whole.st_size);
        if (problem && ftruncate(target, old.st_size) != 0)
            problem = errno;
    }
    // Cutting comes after copying: 6 bytes over 10 leave 4 old ones at the end, which `ftruncate`
    // removes.
    if (!problem && !(copy(descriptor, target) && ftruncate(target, whole.st_size) == 0 && sync_to_disk(target)))
        problem = errno;
    close(target);
    // `close` may change `errno`, from which `take_place` makes its error.
    errno = problem;
    return problem == 0;
}

// The new name is on the disk too.
static void sync_folder_of(const std::string &place)
{
    const int folder = open(OwnedText(g_path_get_dirname(place.c_str())).get(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0)
        return;
    // The result is ignored, as the rename has already happened.
    fsync(folder);
    close(folder);
}

bool FileSuccessor::take_place(GError **err)
{
    // The content must be on the disk before the rename, or a crash could leave the name with
    // incomplete data.
    bool is_done = sync_to_disk(descriptor);
    if (is_done && is_beside && rename(name.c_str(), place.c_str()) == 0) {
        name.clear();
        sync_folder_of(place);
    } else if (is_done) {
        // For a file beside its place, `errno` is still that of the failed rename; only a refusal
        // of permission leads to the copy.
        is_done = (!is_beside || errno == EPERM || errno == EACCES) && // folders like /tmp keep what belongs to others
                  copy_over();
    }
    if (!is_done)
        set_error(err, errno);
    return is_done;
}

bool file_replace(const char *path, std::string_view text, GError **err)
{
    const std::unique_ptr<FileSuccessor> successor = FileSuccessor::begin(path, err);
    if (!successor)
        return false;
    // A write may take only part of the text, and the rest follows in the next round. An empty
    // text skips the loop and gives an empty file.
    while (!text.empty()) {
        const ssize_t written = write(successor->file(), text.data(), text.size());
        if (written > 0) {
            text.remove_prefix(size_t(written));
        } else if (written == 0 || errno != EINTR) {
            set_error(err, errno);
            return false;
        }
    }
    return successor->take_place(err);
}
