/*
 * Reads and writes preferences by path through the GSettings library. A path is taken apart into a
 * Key, which finds its folder's settings object in `folders` or opens it on first use; readers and
 * writers then check the key's type before they touch the value. Changes run the other way: an
 * open folder's signal gathers key names in `changed`, and one idle handler passes them to
 * `monitors`. This state is global and without a lock, so it belongs to one thread.
 * ov_conf_shutdown empties it, and folders are then opened afresh on demand.
 */
#include "core/prefs/prefs_store.h"

#include "base/own.h"
#include "base/text.h"
#include "core/format/format.h"
#include "core/format/recognise.h"
#include "core/prefs/prefs_file.h"

#define G_SETTINGS_ENABLE_BACKEND
#include <gio/gio.h>
#include <gio/gsettingsbackend.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <set>

using SchemaRef = Counted<GSettingsSchema, g_settings_schema_ref, g_settings_schema_unref>;
using SchemaKeyRef = Counted<GSettingsSchemaKey, g_settings_schema_key_ref, g_settings_schema_key_unref>;
using Variant = Counted<GVariant, g_variant_ref, g_variant_unref>;

// A key needs a folder below this: "/apps/x" has its last slash at 5, short of the root's length
// of 6, and Key takes it as not installed.
static constexpr std::string_view root = "/apps/";

// ---- Monitors

namespace
{
struct Monitor {
    std::string key;
    std::function<void(const char *key)> call;
};
} // namespace

static std::map<unsigned, Monitor> monitors;
static std::set<std::string> changed; // keys that the monitors are still to be told of
static guint telling;                 // the idle handler that tells them, or 0

// Monitors may come and go while they are told.
static gboolean tell_monitors(gpointer)
{
    // Cleared before any monitor runs: a change that a call makes then schedules a new round, and
    // goes into the emptied `changed`, not into the set being walked here.
    telling = 0;
    const std::set<std::string> keys = std::exchange(changed, {});
    std::vector<unsigned> ids;
    for (const auto &[id, monitor] : monitors)
        ids.push_back(id);
    for (const std::string &key : keys)
        for (const unsigned id : ids) {
            // Looked up afresh, since an earlier call may have removed it. One that is added
            // during the round isn't in `ids` and waits for the next.
            const auto found = monitors.find(id);
            if (found == monitors.end())
                continue;
            // A copy, because a monitor may remove itself, which would destroy the function while
            // it runs.
            const Monitor monitor = found->second;
            // The slash keeps to whole names: "/apps/quadrel/core" hears of
            // "/apps/quadrel/core/xml" but not of "/apps/quadrel/core-x". A monitor's key is thus
            // given without a slash at its end.
            if (key.starts_with(monitor.key) && (key.size() == monitor.key.size() || key[monitor.key.size()] == '/'))
                monitor.call(key.c_str());
        }
    return G_SOURCE_REMOVE;
}

// ---- Folders and keys

namespace
{
// The signal handler holds a bare pointer to the schema. Members are destroyed in reverse order,
// so the settings are let go first and the schema after them.
struct Folder {
    SchemaRef schema;
    Ref<GSettings> settings;
};
} // namespace

// open_folder hands out pointers to these entries, and Key borrows the settings. Adding a folder
// doesn't move the others, but clearing the map in ov_conf_shutdown ends them all.
static std::map<std::string, Folder> folders; // by schema

// Where the preferences are kept; null is the desktop's own store. That one can't write without the session's bus, and
// would forget everything at the end: a file of the user's then takes its place.
static Ref<GSettingsBackend> open_backend()
{
    if (g_getenv("GSETTINGS_BACKEND"))
        return {};
    if (const Ref bus(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr)); bus)
        return {};
    return Ref(prefs_file_new(std::string(g_get_user_config_dir()) + "/quadrel/preferences"));
}

static GSettingsBackend *backend()
{
    static const Ref<GSettingsBackend> opened = open_backend();
    return opened.get();
}

// The settings library ends the program when a schema or a key is missing: both are looked up first.
static const Folder *open_folder(const std::string &id)
{
    const auto known = folders.find(id);
    if (known != folders.end())
        return &known->second;
    GSettingsSchemaSource *source = g_settings_schema_source_get_default();
    SchemaRef schema(source ? g_settings_schema_source_lookup(source, id.c_str(), true) : nullptr);
    // A schema without a fixed path can't be opened unless one is given with it, and none is given
    // here. It yields null like a missing schema, and neither is remembered.
    if (!schema || !g_settings_schema_get_path(schema.get()))
        return nullptr;
    Ref<GSettings> settings(g_settings_new_full(schema.get(), backend(), nullptr));
    // Notes the name and returns, so that monitors run outside the write that caused the signal. A
    // schema's path ends in a slash, so path and key join into the form that monitors compare.
    g_signal_connect(settings.get(), "changed", G_CALLBACK(+[](GSettings *, const char *key, GSettingsSchema *schema) {
                         changed.insert(std::string(g_settings_schema_get_path(schema)) + key);
                         if (!telling)
                             telling = g_idle_add(tell_monitors, nullptr);
                     }),
                     schema.get());
    // Changes are told only of keys that were read since the handler is there.
    const Owned<char *, g_strfreev> keys(g_settings_schema_list_keys(schema.get()));
    for (char **key = keys.get(); *key; ++key)
        Variant(g_settings_get_value(settings.get(), *key));
    return &folders.emplace(id, Folder{std::move(schema), std::move(settings)}).first->second;
}

static std::string name_in_store(std::string text)
{
    std::replace(text.begin(), text.end(), '_', '-');
    return text;
}

namespace
{
struct Key {
    GSettings *settings = nullptr; // null: not installed
    std::string name;
    SchemaKeyRef schema;

    explicit Key(std::string_view path)
    {
        const size_t slash = path.rfind('/');
        if (!path.starts_with(root) || slash < root.size())
            return;
        std::string id(path.substr(root.size(), slash - root.size()));
        std::replace(id.begin(), id.end(), '/', '.');
        name = name_in_store(std::string(path.substr(slash + 1)));
        const Folder *folder = open_folder(id);
        if (!folder || !g_settings_schema_has_key(folder->schema.get(), name.c_str()))
            return;
        settings = folder->settings.get();
        schema = SchemaKeyRef(g_settings_schema_get_key(folder->schema.get(), name.c_str()));
    }
    explicit operator bool() const { return settings; }
    // False for a key that isn't installed as well, so a caller who asks this needs no other test.
    // Types must be equal: nothing is converted between "i" and "d".
    bool holds(const GVariantType *type) const
    {
        return settings && g_variant_type_equal(g_settings_schema_key_get_value_type(schema.get()), type);
    }
    Variant value() const { return Variant(g_settings_get_value(settings, name.c_str())); }
};
} // namespace

// ---- Reading

// The numbers by which messages call the types.
static int type_number(const GVariantType *type)
{
    switch (*g_variant_type_peek_string(type)) {
    case 's':
        return 1;
    case 'i':
        return 2;
    case 'd':
        return 3;
    case 'b':
        return 4;
    default:
        return 6;
    }
}

static Variant load(const char *path, const GVariantType *type)
{
    const Key key(path);
    if (!key) {
        g_warning("Unable to load key '%s'", path);
        return {};
    }
    // Comes after the test for a missing key, because the message reads the type from key.schema.
    if (!key.holds(type)) {
        g_warning("Expected `%d' got `%d' for key %s", type_number(type),
                  type_number(g_settings_schema_key_get_value_type(key.schema.get())), path);
        return {};
    }
    return key.value();
}

bool ov_conf_load_bool(const char *key, bool default_val)
{
    if (const Variant value = load(key, G_VARIANT_TYPE_BOOLEAN))
        return g_variant_get_boolean(value.get());
    g_warning("Using default value '%s'", default_val ? "true" : "false");
    return default_val;
}

int ov_conf_load_int(const char *key, int minima, int maxima, int default_val)
{
    if (const Variant value = load(key, G_VARIANT_TYPE_INT32)) {
        const int stored = g_variant_get_int32(value.get());
        // Both bounds are allowed. With 0 to 9, a stored 9 is returned, while 12 is logged and
        // gives default_val, which isn't itself held against the bounds.
        if (stored >= minima && stored <= maxima)
            return stored;
        g_warning("Invalid value '%d' for %s.  If should be >= %d and <= %d", stored, key, minima, maxima);
    }
    g_warning("Using default value '%d'", default_val);
    return default_val;
}

double ov_conf_load_double(const char *key, double minima, double maxima, double default_val)
{
    if (const Variant value = load(key, G_VARIANT_TYPE_DOUBLE)) {
        const double stored = g_variant_get_double(value.get());
        // A stored NaN fails these comparisons and so gives the default.
        if (stored >= minima && stored <= maxima)
            return stored;
        g_warning("Invalid value '%g' for %s.  If should be >= %g and <= %g", stored, key, minima, maxima);
    }
    g_warning("Using default value '%g'", default_val);
    return default_val;
}

std::optional<std::string> ov_conf_load_string(const char *path)
{
    const Key key(path);
    if (!key.holds(G_VARIANT_TYPE_STRING))
        return std::nullopt;
    const std::string text = g_variant_get_string(key.value().get(), nullptr);
    // An empty text may be somebody's choice or the schema's default. A user value exists in the
    // first case alone, and then "" is returned.
    if (text.empty() && !Variant(g_settings_get_user_value(key.settings, key.name.c_str())))
        return std::nullopt;
    return text;
}

std::vector<std::string> ov_conf_load_str_list(const char *path)
{
    const Key key(path);
    if (!key.holds(G_VARIANT_TYPE_STRING_ARRAY))
        return {};
    const Variant value = key.value();
    gsize count;
    // The array is new, but its texts still belong to `value`: g_free releases the array alone,
    // and `value` has to live until the strings are copied.
    const Owned<const char *, g_free> texts(g_variant_get_strv(value.get(), &count));
    return {texts.get(), texts.get() + count};
}

bool ov_conf_is_set(const char *path)
{
    const Key key(path);
    return key && Variant(g_settings_get_user_value(key.settings, key.name.c_str()));
}

bool ov_conf_get_bool(const char *path)
{
    const Key key(path);
    return key.holds(G_VARIANT_TYPE_BOOLEAN) && g_variant_get_boolean(key.value().get());
}

int ov_conf_get_int(const char *path)
{
    const Key key(path);
    return key.holds(G_VARIANT_TYPE_INT32) ? g_variant_get_int32(key.value().get()) : 0;
}

double ov_conf_get_double(const char *path)
{
    const Key key(path);
    return key.holds(G_VARIANT_TYPE_DOUBLE) ? g_variant_get_double(key.value().get()) : 0;
}

// ---- Writing

static void set(const char *path, GVariant *floating)
{
    // A new variant comes with a floating reference. Taking it over here frees the value also when
    // the key is missing or of another type and nothing is written.
    const Variant value(g_variant_ref_sink(floating));
    const Key key(path);
    if (key.holds(g_variant_get_type(value.get())))
        g_settings_set_value(key.settings, key.name.c_str(), value.get());
}

void ov_conf_set_bool(const char *key, bool val)
{
    set(key, g_variant_new_boolean(val));
}

void ov_conf_set_int(const char *key, int val)
{
    set(key, g_variant_new_int32(val));
}

void ov_conf_set_double(const char *key, double val)
{
    set(key, g_variant_new_double(val));
}

void ov_conf_set_string(const char *key, const char *str)
{
    g_return_if_fail(str != nullptr);
    if (g_utf8_validate(str, -1, nullptr))
        set(key, g_variant_new_string(str));
}

void ov_conf_set_str_list(const char *key, const std::vector<std::string> &list)
{
    std::vector<const char *> texts;
    for (const std::string &text : list)
        if (g_utf8_validate(text.c_str(), -1, nullptr))
            texts.push_back(text.c_str());
    set(key, g_variant_new_strv(texts.data(), gssize(texts.size())));
}

void ov_conf_reset(const char *path)
{
    if (const Key key(path); key)
        g_settings_reset(key.settings, key.name.c_str());
}

void ov_conf_sync()
{
    g_settings_sync(); // the desktop's own store alone
    // Without an open folder nothing was written through here, and the test spares opening the
    // backend just to save it.
    if (!folders.empty() && backend())
        prefs_file_save(backend());
}

// ---- Schemas

static std::optional<std::string> description(const char *path, const char *(*get)(GSettingsSchemaKey *))
{
    const Key key(path);
    const char *text = key ? get(key.schema.get()) : nullptr;
    return optional_text(text);
}

std::optional<std::string> ov_conf_get_short_desc(const char *key)
{
    return description(key, g_settings_schema_key_get_summary);
}

std::optional<std::string> ov_conf_get_long_desc(const char *key)
{
    return description(key, g_settings_schema_key_get_description);
}

GType ov_conf_get_type(const char *path)
{
    // A stored double is called G_TYPE_FLOAT, and the two functions below that turn values into
    // text and back compare with that.
    static const struct {
        const char *stored;
        GType type;
    } types[] = {{"s", G_TYPE_STRING}, {"i", G_TYPE_INT}, {"d", G_TYPE_FLOAT}, {"b", G_TYPE_BOOLEAN}};
    const Key key(path);
    for (const auto &row : types)
        if (key.holds(G_VARIANT_TYPE(row.stored)))
            return row.type;
    return G_TYPE_NONE;
}

std::string ov_conf_get_value_as_str(const char *key)
{
    switch (ov_conf_get_type(key)) {
    case G_TYPE_STRING:
        return ov_conf_load_string(key).value_or("");
    case G_TYPE_INT:
        return text_printf("%i", ov_conf_get_int(key));
    case G_TYPE_FLOAT:
        return text_printf("%f", ov_conf_get_double(key));
    case G_TYPE_BOOLEAN:
        return format_boolean(ov_conf_get_bool(key));
    default:
        return "ERROR FIXME";
    }
}

bool ov_conf_set_value_from_str(const char *key, const char *val_str)
{
    // Decides how val_str is read: for a string key "12" is stored as it stands, for the others it
    // goes through format_match_number, where null leaves the key alone.
    const GType type = ov_conf_get_type(key);
    if (type == G_TYPE_STRING) {
        ov_conf_set_string(key, val_str);
        return true;
    }
    if (type == G_TYPE_NONE) {
        g_warning("Unsupported gconf type in preference dialog");
        return true;
    }
    const OwnedValue value(format_match_number(val_str, nullptr, nullptr));
    if (!value)
        return true;
    if (type == G_TYPE_INT)
        ov_conf_set_int(key, value_get_as_int(value.get()));
    else if (type == G_TYPE_FLOAT)
        ov_conf_set_double(key, value_get_as_float(value.get()));
    else
        ov_conf_set_bool(key, value_get_as_bool(value.get(), nullptr));
    return true;
}

// ---- Notices

unsigned ov_conf_add_monitor(const char *key, std::function<void(const char *key)> monitor)
{
    // The first id is 1. ov_conf_shutdown doesn't set the counter back, so an id from before it
    // can't remove a later monitor.
    static unsigned last_id;
    // Only an open folder tells of its changes.
    if (GSettingsSchemaSource *source = g_settings_schema_source_get_default()) {
        char **found;
        g_settings_schema_source_list_schemas(source, true, &found, nullptr);
        const Owned<char *, g_strfreev> ids(found);
        for (char **id = ids.get(); *id; ++id)
            if (g_str_has_prefix(*id, "quadrel."))
                open_folder(*id);
    }
    monitors[++last_id] = {name_in_store(key), std::move(monitor)};
    return last_id;
}

void ov_conf_remove_monitor(unsigned monitor_id)
{
    monitors.erase(monitor_id);
}

void ov_conf_shutdown()
{
    // Comes first, because ov_conf_sync saves the file only while a folder is open.
    ov_conf_sync();
    // Otherwise the handler would still run later. Changes that weren't told yet are dropped.
    if (telling)
        g_source_remove(std::exchange(telling, 0));
    changed.clear();
    monitors.clear();
    folders.clear();
}
