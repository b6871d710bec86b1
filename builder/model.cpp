/*
 * Holds the open description and the word lists, and keeps the names within a description in step.
 * Records refer to one another by name and not by pointer, so a rename or removal has to be
 * carried to the places that hold the name, which the functions in the second half do. They
 * compare with same_name(), which ignores case. Lists own their records through pointers, so a
 * reference to a record stays valid while its list grows or is put in another order.
 */
#include "builder/model.h"

#include "base/own.h"
#include "base/text.h"

// Null until main_window_new() puts the first description in place.
std::unique_ptr<file_s> current_file;

// clang-format off
std::vector<vocabulary> field_types = {
    {"String", "String"},
    {"Strings", "Strings"},
    {"Integer", "Integer"},
    {"Real", "Real"},
    {"Date", "Date"},
    {"Boolean", "Boolean"},
    {"Multimedia", "Multimedia"},
    {"Decimal", "Decimal"},
    {"File", "File name"},
};
// clang-format on
std::vector<vocabulary> data_formats = {
    {"dabri", "Dabri"},
    {"csv", "Comma separated values"},
};
// Mustn't be empty: the constructor of subtable takes the first entry as the kind of a new
// subtable.
std::vector<vocabulary> view_kinds = {
    {"list", "List"},
    {"form", "Form"},
};
const std::vector<const char *> locale_codes = {"",   "ca", "cs", "da", "de", "es", "fi", "fr", "ga",
                                                "hr", "hu", "it", "ja", "ko", "nl", "no", "pl", "pt",
                                                "ro", "ru", "sk", "sl", "sr", "sv", "tr"};
const std::vector<const char *> multimedia_types = {"sound", "image"};

subtable::subtable() : viewable_as{view_kinds.front().key} {}

void RecordWindow::set(void *opened)
{
    // Closing the former window first leaves a record with one window at most.
    close();
    window = static_cast<GObject *>(opened);
}

void RecordWindow::close()
{
    // `window` is emptied before the dispose, so a handler that calls close() again meanwhile
    // finds nothing to do. A window that is already gone gives null and is skipped.
    if (const Weak<GObject> closing = std::exchange(window, {}))
        g_object_run_dispose(closing.get());
}

static auto find_property(auto &properties, const char *name)
{
    return std::find_if(properties.begin(), properties.end(), [&](const property &p) { return p.name == name; });
}

void prop_set(property_list &properties, const char *name, const char *value)
{
    const auto found = find_property(properties, name);
    if (found == properties.end())
        properties.push_back({name, optional_text(value)});
    else if (value)
        found->value = value;
    else
        properties.erase(found);
}

const char *prop_get(const property_list &properties, const char *name)
{
    // Null stands for a missing property as well as for one without a value. The pointer belongs
    // to the list and holds only until that property changes.
    const auto found = find_property(properties, name);
    return found != properties.end() && found->value ? found->value->c_str() : nullptr;
}

std::string_view trimmed(std::string_view text)
{
    const char *const space = " \t\n\v\f\r";
    const size_t begin = text.find_first_not_of(space);
    // The result points into `text`, which has to outlive it. For " ab " the first letter is at 1
    // and the last at 2, so 2 + 1 - 1 = 2 characters remain; blanks alone give an empty view.
    return begin == text.npos ? std::string_view() : text.substr(begin, text.find_last_not_of(space) + 1 - begin);
}

std::string name_folded(std::string_view name)
{
    std::string folded(name);
    for (char &c : folded)
        c = g_ascii_tolower(c);
    const auto length = gssize(name.size());
    const bool ascii = std::all_of(name.begin(), name.end(), [](char c) { return (c & 0x80) == 0; });
    // Text that isn't valid UTF-8 keeps the folding of its ASCII letters from above, so it can
    // still be compared.
    if (!ascii && g_utf8_validate(name.data(), length, nullptr))
        folded = text_casefold(name);
    return folded;
}

bool same_name(std::string_view a, std::string_view b)
{
    // Equal spellings are settled without making two folded copies.
    return a == b || name_folded(a) == name_folded(b);
}

subfield &look_at_field(subtable &subtable, const std::string &name)
{
    if (subfield *known = find_name(subtable.subfields, name))
        return *known;
    // The list may move its pointers as it grows, but not the record, so the returned reference
    // stays valid.
    subfield &added = *subtable.subfields.emplace_back(std::make_unique<subfield>());
    added.name = added.alias = name;
    return added;
}

bool is_as_in_table(const subfield &subfield)
{
    return subfield.alias == subfield.name && subfield.i18n.empty() && subfield.descriptions.empty() &&
           subfield.other_lines.empty();
}

void list_every_field(const file_s &file, subtable &subtable)
{
    // Clears the flag while testing it, so a second call leaves the list alone.
    if (!std::exchange(subtable.has_every_field, false))
        return;
    Records<subfield> list;
    // Follows the order of the table. With fields a, b, c and an entry for b alone, a and c are
    // made and b is moved over with its settings.
    if (const table *shown = find_name(file.tables, subtable.table))
        for (const auto &field : shown->fields)
            list.push_back(take_record(subtable.subfields, &look_at_field(subtable, field->name)));
    std::swap(subtable.subfields, list); // what is left there has no field any more
}

void rename_table_refs(file_s &file, const std::string &old_name, const std::string &new_name)
{
    // In "Record Persons" the blank is at 6: what follows is compared without blanks around it,
    // and everything from 7 on is replaced. A type without a blank names no table.
    for (auto &table : file.tables)
        for (auto &field : table->fields)
            if (const size_t blank = field->other_type.find(' '); // "Record Persons"
                blank != std::string::npos &&
                same_name(trimmed(std::string_view(field->other_type).substr(blank)), old_name))
                field->other_type.replace(blank + 1, std::string::npos, new_name);
    for (auto &subtable : file.subtables)
        if (same_name(subtable->table, old_name))
            subtable->table = new_name;
    for (auto &tlocation : file.tlocs)
        if (same_name(tlocation->table, old_name))
            tlocation->table = new_name;
}

void rename_subtable_refs(file_s &file, const std::string &old_name, const std::string &new_name)
{
    for (auto &view : file.misc) {
        if (same_name(view->subtable, old_name))
            view->subtable = new_name;
        for (TextPair &bound : view->bind_to)
            if (same_name(bound.value, old_name))
                bound.value = new_name;
    }
}

void rename_field_refs(file_s &file, const std::string &table, const std::string &old_name, const std::string &new_name)
{
    for (auto &subtable : file.subtables)
        if (same_name(subtable->table, table))
            for (auto &subfield : subtable->subfields)
                if (same_name(subfield->name, old_name)) {
                    // Has to come before the name changes, as it compares with the old one. An
                    // alias equal to the name counts as not altered and follows the rename; in a
                    // list of chosen fields the alias stays.
                    if (subtable->has_every_field && subfield->alias == subfield->name)
                        subfield->alias = new_name;
                    subfield->name = new_name;
                }
}

void rebind_view(file_s &file, const std::string &subtable, const std::string &view_kind)
{
    // The former kind isn't asked for: each binding to this subtable gets the new one.
    for (auto &view : file.misc)
        for (TextPair &bound : view->bind_to)
            if (same_name(bound.value, subtable))
                bound.key = view_kind;
}

void unbind_view(file_s &file, const std::string &subtable, const std::string &view_kind)
{
    // Both names have to match, so bindings to the same subtable with another kind stay.
    for (auto &view : file.misc)
        std::erase_if(view->bind_to,
                      [&](auto &bound) { return same_name(bound.value, subtable) && same_name(bound.key, view_kind); });
}

// Takes out all records that `gone` holds for. They are freed once the list is whole again.
template <class T, class Condition>
static Records<T> take_records(Records<T> &records, Condition gone)
{
    // Both lists keep the former order. `records` holds null pointers until it is assigned again,
    // so nothing that walks it may run in between.
    Records<T> kept, taken;
    for (auto &record : records)
        (gone(*record) ? taken : kept).push_back(std::move(record));
    records = std::move(kept);
    return taken;
}

void forget_subtable(file_s &file, const std::string &subtable)
{
    for (auto &view : file.misc)
        std::erase_if(view->bind_to, [&](const TextPair &bound) { return same_name(bound.value, subtable); });
    // Keeps the records until the function ends, so their main mark can still be read and they are
    // freed only after another view has it.
    const auto gone = take_records(file.misc, [&](const misc_s &view) { return same_name(view.subtable, subtable); });
    const bool main_gone = std::any_of(gone.begin(), gone.end(), [](auto &view) { return view->main; });
    if (main_gone && !file.misc.empty())
        file.misc.front()->main = true;
}

void forget_table_locations(file_s &file, const std::string &table)
{
    // The result isn't kept, so the records are freed here, when file.tlocs is already whole.
    take_records(file.tlocs, [&](const tlocation &block) { return same_name(block.table, table); });
}
