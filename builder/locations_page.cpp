// The page of the data locations, the window of one table's locations, and the options of one location.

#include "builder/dialogs.h"

#include <cstring>

// The options of a location

static void show_format(GtkWidget *combo, const location *edited)
{
    // A location without FORMAT shows the first entry of data_formats, so that list can't be
    // empty. A key outside the list shows as empty text.
    const char *format = prop_get(edited->properties, "FORMAT");
    const char *shown = ""; // for a format that nobody here knows
    for (const vocabulary &word : data_formats)
        if (strcmp(word.key, format ? format : data_formats.front().key) == 0)
            shown = word.label;
    entry_show(gtk_bin_get_child(GTK_BIN(combo)), shown);
}

static void format_typed(GtkWidget *combo, location *edited)
{
    const char *typed = gtk_entry_get_text(GTK_ENTRY(gtk_bin_get_child(GTK_BIN(combo))));
    // "changed" comes with typing as well as with a pick from the list, so the text may be half a
    // label. Only an exact label sets FORMAT; other text gives up a FORMAT that was there.
    const auto found = std::find_if(data_formats.begin(), data_formats.end(),
                                    [=](const vocabulary &word) { return strcmp(word.label, typed) == 0; });
    if (found != data_formats.end())
        prop_set(edited->properties, "FORMAT", found->key);
    else if (prop_get(edited->properties, "FORMAT"))
        prop_set(edited->properties, "FORMAT", nullptr);
    mark_changed();
}

static void show_minutes(GtkWidget *spin, const location *edited)
{
    const char *reread = prop_get(edited->properties, "REREAD");
    // Text that is no number parses to 0, a negative number is raised to 0, and a huge one stops
    // at G_MAXINT before the cast. So "abc" and "-5" show 0, and "90" shows 90.
    const int minutes = reread ? int(std::clamp<gint64>(g_ascii_strtoll(reread, nullptr, 10), 0, G_MAXINT)) : 0;
    // The range goes first: a spin button cuts a value to its range, so 90 would become 60 if it
    // were set before the range had grown to 0..90.
    gtk_spin_button_set_range(GTK_SPIN_BUTTON(spin), 0, std::max(60, minutes)); // files may hold more than an hour
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(spin), minutes);
}

// The handlers keep `edited` as a bare pointer, so the location must outlive the window. It sits
// behind a unique_ptr and so keeps its address while the vector around it grows.
static void edit_location(location *edited)
{
    GtkWidget *window = editor_new(edited->window, "Edit", "");
    if (!window)
        return;
    GtkWidget *path = entry_new("");
    on(path, "changed", [=] {
        edited->path = gtk_entry_get_text(GTK_ENTRY(path));
        mark_changed();
    });
    GtkWidget *format = gtk_combo_box_text_new_with_entry();
    g_object_set(gtk_bin_get_child(GTK_BIN(format)), "truncate-multiline", true, nullptr);
    for (const vocabulary &word : data_formats)
        gtk_combo_box_text_append_text(GTK_COMBO_BOX_TEXT(format), word.label);
    on(format, "changed", [=] { format_typed(format, edited); });
    GtkWidget *read_only = gtk_check_button_new_with_label(translated("Read-only"));
    on(read_only, "toggled", [=] {
        const bool active = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(read_only));
        // Clearing the box writes FALSE and doesn't drop the property. The update below takes YES,
        // in upper or lower case, as set, and any other value or none as clear.
        prop_set(edited->properties, "READONLY", active ? "YES" : "FALSE");
        mark_changed();
    });
    GtkWidget *reread = gtk_spin_button_new_with_range(0, 60, 1);
    gtk_spin_button_set_numeric(GTK_SPIN_BUTTON(reread), true);
    on(reread, "value-changed", [=] {
        const int minutes = gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(reread));
        prop_set(edited->properties, "REREAD", std::to_string(minutes).c_str());
        mark_changed();
    });
    g_signal_connect(window, "destroy", G_CALLBACK(update_all), nullptr); // the path may be new

    gtk_widget_set_hexpand(path, true);
    // clang-format off
    gtk_container_add(GTK_CONTAINER(window), row(5, {
        grouped("location options", column(3, {label_new("Path"), path, label_new("Format"), format})),
        grouped("Options", column(3, {read_only, label_new("Reread [minutes]"), reread, close_button_new(window)})),
    }));
    // clang-format on
    add_update(window, [=] {
        entry_show(path, edited->path);
        show_format(format, edited);
        const char *value = prop_get(edited->properties, "READONLY");
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(read_only), value && g_ascii_strcasecmp(value, "YES") == 0);
        show_minutes(reread, edited);
    });
    widget_update(window);
    gtk_widget_show_all(window);
}

// The locations of a table

static void edit_locations(tlocation *edited)
{
    GtkWidget *window = editor_new(edited->window, "Locations", "");
    if (!window)
        return;
    GtkWidget *table = choice_new();
    on(table, "changed", [=] {
        edited->table = choice_text(table);
        mark_changed();
        // The page lists the blocks by table name, so it has to follow; this window shows the
        // choice already.
        update_all_except(window);
    });
    GtkWidget *list = list_new({nullptr});
    const auto changed = [=] {
        widget_update(window);
        mark_changed();
    };
    const auto edit_selected = [=] {
        if (location *selected = selected_record(list, edited->locations))
            edit_location(selected);
    };
    on(list, "row-activated", edit_selected);
    GtkWidget *add = button_new("list-add", "_Add location", [=] {
        edited->locations.emplace_back(std::make_unique<location>())->path = "~/.dabri/";
        changed();
        // The new location is the last, so after three others its row is 3. That row exists only
        // once changed() has refilled the list, hence the order.
        list_select(list, int(edited->locations.size()) - 1);
    });
    GtkWidget *remove = button_new("edit-delete", "_Delete location", [=] {
        if (take_record(edited->locations, selected_record(list, edited->locations)))
            changed();
    });
    GtkWidget *edit = button_new("document-edit", "_Edit location", edit_selected);

    // clang-format off
    gtk_container_add(GTK_CONTAINER(window), row(5, {
        grouped("Locations", column(5, {table, scrolled(list, 200, 100)})),
        grouped("Options", column(5, {add, remove, edit, close_button_new(window)})),
    }));
    // clang-format on
    add_update(window, [=] {
        std::vector<std::string> paths;
        for (const auto &location : edited->locations)
            paths.push_back(location->path);
        // The row selected before the refill is handed on, so the selection stays in place; a
        // negative one becomes row 0.
        list_fill(list, paths, std::max(0, list_selected(list)));
        std::vector<std::string> tables = names_of(current_file->tables);
        // A block without a table gets the first one, written straight into the record. "others"
        // is added after this test and so can't become the default: with no tables defined, the
        // name stays empty.
        if (edited->table.empty() && !tables.empty())
            edited->table = tables.front();
        tables.push_back("others");
        choice_fill(table, tables, edited->table);
    });
    widget_update(window);
    gtk_widget_show_all(window);
}

// The page

GtkWidget *locations_page_new()
{
    GtkWidget *list = list_new({nullptr});
    // The page has no window of its own here, so the update hangs on the list. current_file is
    // looked up at each run, not captured.
    add_update(list, [=] {
        std::vector<std::string> tables;
        for (const auto &block : current_file->tlocs)
            tables.push_back(block->table);
        list_fill(list, tables, std::max(0, list_selected(list)));
    });
    const auto changed = [=] {
        widget_update(list);
        mark_changed();
    };
    const auto edit_selected = [=] {
        if (tlocation *selected = selected_record(list, current_file->tlocs))
            edit_locations(selected);
    };
    on(list, "row-activated", edit_selected);
    GtkWidget *add = button_new("list-add", "Add location", [=] {
        // A new block starts with the name of the first table, and front() of an empty vector is
        // undefined, so this is checked before anything is added.
        if (current_file->tables.empty()) {
            message_box("No tables defined, please define one first", "Warning");
            return;
        }
        tlocation &added = *current_file->tlocs.emplace_back(std::make_unique<tlocation>());
        added.table = current_file->tables.front()->name;
        changed();
        list_select(list, int(current_file->tlocs.size()) - 1);
    });
    GtkWidget *remove = button_new("edit-delete", "_Delete location", [=] {
        // Takes out the whole block of a table, with the locations in it, not a single location.
        if (take_record(current_file->tlocs, selected_record(list, current_file->tlocs)))
            changed();
    });
    GtkWidget *edit = button_new("document-edit", "_Edit location", edit_selected);
    return list_with_options("Tables", list, {add, remove, edit});
}
