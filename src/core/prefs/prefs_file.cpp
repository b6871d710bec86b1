/*
 * A GSettings backend that keeps its values in a key file. Reads are answered from a copy in
 * memory; a change goes into that copy and into the list of unsaved ones, and an idle handler
 * writes the file soon after. Before writing, the file is read again and the unsaved changes are
 * laid over it, so that what others wrote meanwhile to other keys is kept. A monitor takes up
 * changes from outside in the same way and tells the listeners.
 */
#include "core/prefs/prefs_file.h"

#include "base/file_successor.h"
#include "base/object.h"
#include "base/own.h"

#define G_SETTINGS_ENABLE_BACKEND
#include <gio/gio.h>
#include <gio/gsettingsbackend.h>

#include <map>
#include <optional>

using KeyFile = Owned<GKeyFile, g_key_file_unref>;

namespace
{
struct PrefsFileFields {
    std::string path;
    KeyFile keys;                                              // as the file has them, with the changes
    std::map<std::string, std::optional<std::string>> unsaved; // none: to be removed
    Ref<GFileMonitor> monitor;
    guint saving = 0; // the idle handler, or 0
};
struct PrefsFile : GSettingsBackend, PrefsFileFields {};
struct PrefsFileClass : GSettingsBackendClass {};

// "/apps/quadrel/core/xml/level" stands in the group "apps/quadrel/core/xml".
struct Place {
    // The key has to begin with a slash and contain a further one: "/a/b" gives the group "a" and
    // the name "b".
    explicit Place(const std::string &key)
        : group(key.substr(1, key.rfind('/') - 1)), name(key.substr(key.rfind('/') + 1))
    {
    }
    std::string group, name;
};
} // namespace

static void put(GKeyFile *keys, const std::string &key, const std::optional<std::string> &value)
{
    const Place place(key);
    // The value is set raw, without the escaping of key file strings, and prefs_file_read fetches
    // it raw as well. Removing a key that isn't there is an error that may be ignored.
    if (value)
        g_key_file_set_value(keys, place.group.c_str(), place.name.c_str(), value->c_str());
    else
        g_key_file_remove_key(keys, place.group.c_str(), place.name.c_str(), nullptr);
}

// As the file is now. What was changed here and isn't saved yet holds.
static void load(PrefsFile *prefs)
{
    prefs->keys.reset(g_key_file_new());
    // A missing file is no failure: the copy just starts empty. Comments are kept because save
    // writes this same copy back.
    g_key_file_load_from_file(prefs->keys.get(), prefs->path.c_str(), G_KEY_FILE_KEEP_COMMENTS, nullptr);
    for (const auto &[key, value] : prefs->unsaved)
        put(prefs->keys.get(), key, value);
}

static void save(PrefsFile *prefs)
{
    // A direct call may come while the idle handler is waiting, which would then have nothing to
    // do. Called from the handler itself, this finds 0.
    if (prefs->saving)
        g_source_remove(std::exchange(prefs->saving, 0));
    if (prefs->unsaved.empty())
        return;
    // Without this fresh read, the older copy would undo what another program has written since.
    load(prefs);
    const OwnedText folder(g_path_get_dirname(prefs->path.c_str()));
    g_mkdir_with_parents(folder.get(), 0700);
    gsize length;
    const OwnedText text(g_key_file_to_data(prefs->keys.get(), &length, nullptr));
    GError *err = nullptr;
    // The changes are forgotten only after a success. After a failure they stay, and the next
    // change or sync tries again.
    if (file_replace(prefs->path.c_str(), {text.get(), length}, &err)) {
        prefs->unsaved.clear();
        return;
    }
    const OwnedGError error(err); // the next time, perhaps
    g_warning("The preferences weren't saved in %s: %s", prefs->path.c_str(), error->message);
}

static void change(PrefsFile *prefs, const char *key, std::optional<std::string> value)
{
    // Into the copy at once, so that a read sees the new value before the file has it. This comes
    // before the move, which empties the value.
    put(prefs->keys.get(), key, value);
    prefs->unsaved[key] = std::move(value);
    // Several changes in a row share one handler and thus one write.
    if (!prefs->saving)
        prefs->saving = g_idle_add(
            [](void *prefs) -> gboolean {
                static_cast<PrefsFile *>(prefs)->saving = 0;
                save(static_cast<PrefsFile *>(prefs));
                return G_SOURCE_REMOVE;
            },
            prefs);
}

static std::string text_of(GVariant *value)
{
    // Printed without type annotations, so the text can be parsed only with the type that the
    // reader supplies. A string has its quotes: 'Albany'.
    return OwnedText(g_variant_print(value, false)).get();
}

static GVariant *prefs_file_read(GSettingsBackend *backend, const char *key, const GVariantType *type,
                                 gboolean wants_default)
{
    const Place place(key);
    const OwnedText text(g_key_file_get_value(static_cast<PrefsFile *>(backend)->keys.get(), place.group.c_str(),
                                              place.name.c_str(), nullptr));
    // Null tells GSettings to use its default. This covers a missing key, a request for the
    // default itself and a text that doesn't parse as the type, such as a word where a number
    // belongs.
    return text && !wants_default ? g_variant_parse(type, text.get(), nullptr, nullptr, nullptr) : nullptr;
}

static gboolean prefs_file_write(GSettingsBackend *backend, const char *key, GVariant *value, void *origin)
{
    change(static_cast<PrefsFile *>(backend), key, text_of(value));
    // Told after the change, since listeners may read the key at once.
    g_settings_backend_changed(backend, key, origin);
    return true;
}

static gboolean prefs_file_write_tree(GSettingsBackend *backend, GTree *tree, void *origin)
{
    g_tree_foreach(
        tree,
        [](void *key, void *value, void *backend) -> gboolean {
            // A null value in the tree stands for a reset of that key.
            change(static_cast<PrefsFile *>(backend), static_cast<char *>(key),
                   value ? std::optional(text_of(static_cast<GVariant *>(value))) : std::nullopt);
            // True would end the walk at the first key.
            return false;
        },
        backend);
    g_settings_backend_changed_tree(backend, tree, origin);
    return true;
}

static void prefs_file_reset(GSettingsBackend *backend, const char *key, void *origin)
{
    // The removal must be remembered as an entry of its own; otherwise the next load would bring
    // the key back from the file.
    change(static_cast<PrefsFile *>(backend), key, std::nullopt);
    g_settings_backend_changed(backend, key, origin);
}

static void file_changed(GFileMonitor *, GFile *, GFile *, GFileMonitorEvent, PrefsFile *prefs)
{
    const OwnedText before(g_key_file_to_data(prefs->keys.get(), nullptr, nullptr));
    load(prefs);
    // Our own saves set off the monitor too, but then both texts are alike and nobody is told.
    // Otherwise "/" is reported, as it isn't worked out which keys differ.
    if (g_strcmp0(before.get(), OwnedText(g_key_file_to_data(prefs->keys.get(), nullptr, nullptr)).get()) != 0)
        g_settings_backend_path_changed(prefs, "/", nullptr);
}

void prefs_file_save(GSettingsBackend *prefs)
{
    save(static_cast<PrefsFile *>(prefs));
}

static GType prefs_file_get_type()
{
    static const GType type = object_class_register<PrefsFile, PrefsFileFields, PrefsFileClass>(
        "QuadrelPrefsFile", g_settings_backend_get_type(),
        [](PrefsFileClass *klass) {
            klass->read = prefs_file_read;
            klass->get_writable = [](GSettingsBackend *, const char *) -> gboolean { return true; };
            klass->write = prefs_file_write;
            klass->write_tree = prefs_file_write_tree;
            klass->reset = prefs_file_reset;
            // Writes now, without waiting for the idle handler.
            klass->sync = prefs_file_save;
        },
        save);
    return type;
}

GSettingsBackend *prefs_file_new(const std::string &path)
{
    auto *prefs = static_cast<PrefsFile *>(g_object_new(prefs_file_get_type(), nullptr));
    // The path has to be there before load, which reads from it.
    prefs->path = path;
    load(prefs);
    const Ref<GFile> file(g_file_new_for_path(path.c_str()));
    prefs->monitor = Ref(g_file_monitor_file(file.get(), G_FILE_MONITOR_NONE, nullptr, nullptr));
    // If the file can't be watched, the backend works all the same, but learns of outside changes
    // only when it saves.
    if (prefs->monitor)
        g_signal_connect_object(prefs->monitor.get(), "changed", G_CALLBACK(file_changed), prefs, GConnectFlags(0));
    return prefs;
}
