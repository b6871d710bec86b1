// The description of a personal database: its tables with their fields, the subtables that show them, where the data
// lies, and which view windows the database program opens.
//
// A description owns everything below it. Records refer to each other by name, so whoever renames or removes one calls
// the matching operation here. Lists are in the order of the file, and a record stays at its address until it is freed.
// Whatever takes a record out of a list does so before the record is freed, because freeing closes its windows, and
// closing a window may refresh those that show the list.
//
// Texts are kept byte by byte as typed or read: old files may not be UTF-8. Names are the same when they differ only in
// letter case, also where one refers to another.
//
// The database program knows more than the builder. What a file holds beside the rest stays with its record, in
// `other_lines`: whole lines as they were read.

#pragma once

#include "base/own.h"

#include <algorithm>
#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// One window on a record. It closes when the record is freed, and is forgotten when it is closed first. It stands last
// in its record, so that it closes while the rest is still whole.
class RecordWindow {
public:
    RecordWindow() = default;
    RecordWindow(const RecordWindow &) = delete;
    ~RecordWindow() { close(); }

    void set(void *opened); // closes the one before
    void close();
    void *get() const { return window.get(); }

private:
    Weak<GObject> window; // an object whose dispose closes it
};

template <class T>
using Records = std::vector<std::unique_ptr<T>>;

// A text with its locale code, or a view window: the name of its subtable with its view kind.
struct TextPair {
    std::string value, key;
};

struct property {
    std::string name;
    std::optional<std::string> value; // without one it reads like a property that isn't there
};
using property_list = std::vector<property>;

enum field_type {
    FIELD_STRING,
    FIELD_STRINGS,
    FIELD_INTEGER,
    FIELD_REAL,
    FIELD_DATE,
    FIELD_BOOLEAN,
    FIELD_MULTIMEDIA,
    FIELD_DECIMAL,
    FIELD_FILE,
};

struct field {
    std::string name;
    property_list properties; // FORMAT, DEFAULT, and for multimedia fields TYPE
    std::vector<TextPair> i18n, descriptions;
    field_type type = FIELD_STRING;
    std::string remarks;    // the lines before it
    std::string other_type; // one that the builder doesn't know, such as "Record Persons"; it counts, not `type`
    std::string other_lines;
    RecordWindow dialog, window;
};

struct table {
    std::string name;
    std::string remarks; // the lines before it
    std::optional<std::string> alias;
    Records<field> fields;
    RecordWindow dialog, window;
};

struct subfield {
    std::string alias; // the name under which the subtable shows the field
    std::string name;
    std::vector<TextPair> i18n, descriptions;
    std::string remarks, other_lines;
    RecordWindow window;
};

struct subtable {
    subtable();

    std::string name;
    std::string table;
    std::vector<std::string> viewable_as; // keys of view kinds; a new subtable has the first one
    bool has_every_field = false;         // of its table; `subfields` are only those that somebody has looked at then
    Records<subfield> subfields;
    std::vector<TextPair> i18n, descriptions;
    std::string remarks, other_lines;
    RecordWindow dialog, props_window, window;
};

struct location {
    std::string path;
    property_list properties; // FORMAT, REREAD in minutes, and READONLY: "YES" or "FALSE"
    std::string remarks, other_lines;
    RecordWindow window;
};

struct tlocation {
    std::string table; // or "others": every table without a block of its own
    std::string remarks;
    Records<location> locations;
    RecordWindow window;
};

struct misc_s {
    std::string subtable;
    std::string view_as;
    std::vector<TextPair> bind_to;
    bool visible = true; // at start-up
    bool main = false;
    std::string other_lines;
    RecordWindow window;
};

struct file_s {
    std::optional<std::string> name; // the path; none until it was read or saved
    std::string stamp;               // of its file when it was read or saved: see base/file_successor.h
    Records<table> tables;
    Records<subtable> subtables;
    Records<misc_s> misc;
    Records<tlocation> tlocs;
    std::string actions, plugins_options;     // lines that the database program reads and the builder only carries
    std::array<std::string, 6> remarks;       // what stands before each known section, and within one at no record
    std::optional<std::string> typed_actions; // meant to replace the actions, and not committed yet
    bool changed = false;                     // since it was made, read or saved
    RecordWindow preview;
};

// The open description. There always is one: to free it is to put another in its place.
extern std::unique_ptr<file_s> current_file;

// What the database program knows by a key, with the label that people see. Labels are translated once at start-up.
struct vocabulary {
    const char *key;
    const char *label;
};
extern std::vector<vocabulary> field_types;          // in the order of field_type
extern std::vector<vocabulary> data_formats;         // the native one first
extern std::vector<vocabulary> view_kinds;           // the default one first
extern const std::vector<const char *> locale_codes; // the empty one first
extern const std::vector<const char *> multimedia_types;

// Properties; their names are compared exactly.
// To set one to null removes it, or adds it without a value when it was not there.
void prop_set(property_list &properties, const char *name, const char *value);
const char *prop_get(const property_list &properties, const char *name); // null when there is no value

// Without the white space around it, which a description file doesn't keep.
std::string_view trimmed(std::string_view text);

// A name as it is compared: names are the same when these are equal.
std::string name_folded(std::string_view name);
bool same_name(std::string_view a, std::string_view b);

template <class T>
T *find_name(const Records<T> &records, std::string_view name)
{
    const std::string folded = name_folded(name);
    auto found =
        std::find_if(records.begin(), records.end(), [&](auto &record) { return name_folded(record->name) == folded; });
    return found == records.end() ? nullptr : found->get();
}
template <class T>
bool name_is_free(const Records<T> &records, std::string_view name)
{
    return !find_name(records, name);
}

// Takes a record out of its list. To drop the result is to free the record.
template <class T>
std::unique_ptr<T> take_record(Records<T> &records, const T *record)
{
    auto found = std::find_if(records.begin(), records.end(), [&](auto &held) { return held.get() == record; });
    if (found == records.end())
        return nullptr;
    std::unique_ptr<T> taken = std::move(*found);
    records.erase(found);
    return taken;
}

// From now on the subtable has a list of its own, which can be changed.
void list_every_field(const file_s &file, subtable &subtable);
// One of its fields, to be looked at. Only when it is changed does the subtable have more to say than "every field".
subfield &look_at_field(subtable &subtable, const std::string &name);
bool is_as_in_table(const subfield &subfield);

// After a record got a new name, or a view window another kind.
void rename_table_refs(file_s &file, const std::string &old_name, const std::string &new_name);
void rename_subtable_refs(file_s &file, const std::string &old_name, const std::string &new_name);
void rename_field_refs(file_s &file, const std::string &table, const std::string &old_name,
                       const std::string &new_name);
void rebind_view(file_s &file, const std::string &subtable, const std::string &view_kind);

// Before a record goes away. Subtables and their subfields stay when their table or field goes.
void unbind_view(file_s &file, const std::string &subtable, const std::string &view_kind);
void forget_subtable(file_s &file, const std::string &subtable); // hands on the main window if it was one
void forget_table_locations(file_s &file, const std::string &table);
