// The page of the tables, the editor of one table, and the editor of one field.

#include "builder/dialogs.h"
#include "builder/translation_panel.h"

// Fields

static GtkWidget *multimedia_button_new(field *edited)
{
    // The stored text is compared without regard to letter case. No TYPE, or one other than
    // "image", shows the first entry of multimedia_types; "image" shows the second, so the order
    // of that list matters here.
    const char *type = prop_get(edited->properties, "TYPE");
    const bool image = type && g_ascii_strcasecmp(type, "image") == 0;
    GtkWidget *label = label_new("");
    label_show(label, multimedia_types[image]);
    GtkWidget *arrow = gtk_image_new_from_icon_name("pan-down-symbolic", GTK_ICON_SIZE_BUTTON);
    gtk_widget_set_hexpand(label, true);
    GtkWidget *menu = gtk_menu_new();
    // The handlers keep the pointer `name` itself, which is fine because the texts belong to a
    // constant global list.
    for (const char *name : multimedia_types) {
        GtkWidget *item = gtk_menu_item_new_with_label(name);
        on(item, "activate", [=] {
            prop_set(edited->properties, "TYPE", name);
            label_show(label, name);
            mark_changed();
        });
        gtk_menu_shell_append(GTK_MENU_SHELL(menu), item);
    }
    // The menu is a popup and not a child of the button, so showing the editor's window doesn't
    // show its items.
    gtk_widget_show_all(menu);

    GtkWidget *button = gtk_menu_button_new();
    // A new menu button comes with an arrow image inside. It can hold a single child, so that one
    // has to go before the row with label and arrow fits in.
    gtk_container_remove(GTK_CONTAINER(button), gtk_bin_get_child(GTK_BIN(button)));
    gtk_container_add(GTK_CONTAINER(button), row(5, {label, arrow}));
    gtk_menu_button_set_popup(GTK_MENU_BUTTON(button), menu);
    // This sets the state for the type at opening; the handler in edit_field keeps it right when
    // the type changes.
    gtk_widget_set_sensitive(button, edited->type == FIELD_MULTIMEDIA);
    return button;
}

// The handler keeps the pointer `name`, so callers must pass a text that lasts, such as a literal.
static GtkWidget *property_entry_new(field *edited, const char *name)
{
    const char *value = prop_get(edited->properties, name);
    // A property without a value and one with an empty value look the same here.
    GtkWidget *entry = entry_new(value ? value : "");
    gtk_entry_set_width_chars(GTK_ENTRY(entry), 9); // the whole editor fits on the palmtop's screen
    // Connected after the entry got its text, so that opening the editor doesn't count as a
    // change. It runs on each edit of the text, and clearing the entry passes an empty text, not
    // null.
    on(entry, "changed", [=] {
        prop_set(edited->properties, name, gtk_entry_get_text(GTK_ENTRY(entry)));
        mark_changed();
    });
    return entry;
}

static void edit_field(field *edited)
{
    GtkWidget *window = editor_new(edited->window, "Field: ", edited->name);
    if (!window)
        return;
    // Made before the type choice, whose handler switches it on and off.
    GtkWidget *multimedia = multimedia_button_new(edited);
    GtkWidget *type = choice_new();
    on(type, "changed", [=] {
        // Starts out as if the type were unknown: the text goes to `other_type`, and `type` falls
        // back to FIELD_STRING, which doesn't count then. "Record Persons" matches no label and
        // stays like that.
        edited->type = FIELD_STRING;
        edited->other_type = choice_text(type);
        for (size_t code = 0; code < field_types.size(); ++code)
            if (edited->other_type == field_types[code].label) {
                // The place in field_types is the value of the enum, so both must keep the same
                // order. The label at place 5 gives FIELD_BOOLEAN.
                edited->type = field_type(code);
                edited->other_type.clear();
                break;
            }
        gtk_widget_set_sensitive(multimedia, edited->type == FIELD_MULTIMEDIA);
        mark_changed();
    });
    std::vector<std::string> labels;
    for (const vocabulary &word : field_types)
        labels.push_back(word.label);
    // An unknown type isn't among the labels, so its own text is passed as the current choice.
    choice_fill(type, labels, edited->other_type.empty() ? labels[edited->type] : edited->other_type);

    GtkWidget *multimedia_label = label_new("Multimedia file type");
    gtk_label_set_line_wrap(GTK_LABEL(multimedia_label), true);
    // clang-format off
    GtkWidget *misc = column(3, {
        label_new("Type"), type,
        label_new("Format"), property_entry_new(edited, "FORMAT"),
        label_new("Default value"), property_entry_new(edited, "DEFAULT"),
        multimedia_label, multimedia,
        close_button_new(window),
    });
    // clang-format on
    GtkWidget *translations = row(5, {translation_panel_new(TRANSLATED_NAMES, edited->i18n),
                                      translation_panel_new(DESCRIPTIONS, edited->descriptions)});
    GtkWidget *all = row(5, {translations, grouped("Misc", misc)});
    // GTK gives hidden widgets no size, so everything has to be shown before its width is asked
    // for below.
    gtk_widget_show_all(all);
    int width;
    // This is the minimum width; the natural one isn't asked for. If at least 700 pixels are
    // needed on a screen of 640, the two translation panels go below each other.
    gtk_widget_get_preferred_width(all, &width, nullptr);
    if (width > screen_width()) {
        gtk_orientable_set_orientation(GTK_ORIENTABLE(translations), GTK_ORIENTATION_VERTICAL);
        gtk_window_set_default_size(GTK_WINDOW(window), 1, -1); // as narrow as it gets
    }
    gtk_container_add(GTK_CONTAINER(window), all);
    gtk_widget_show_all(window);
}

// The editor of a table

static void insert_field(GtkWidget *list, table *edited)
{
    name_dialog(list, "Question", "Enter Name of new field", "", [=](const std::string &name) {
        if (!name_is_free(edited->fields, name)) {
            message_box("Cannot add the field because the name is used already.", "Warning");
            return;
        }
        auto added = std::make_unique<field>();
        added->name = name;
        // Read when the name arrives, so the place is that of the selection then, not of the one
        // when the dialog opened.
        const int selected = list_selected(list);
        // The new field goes before the selected one, or to the end without a selection. With A,
        // B, C and B selected (row 1), adding X gives A, X, B, C, and B is then row 2.
        const auto place = selected < 0 ? edited->fields.end() : edited->fields.begin() + selected;
        edited->fields.insert(place, std::move(added));
        // The selection stays on its field, so that the next one comes after this one.
        list_fill(list, names_of(edited->fields), selected < 0 ? -1 : selected + 1);
        mark_changed();
        update_all();
    });
}

static void delete_field(GtkWidget *list, table *edited)
{
    const int selected = list_selected(list);
    // With nothing selected take_record finds no match and returns null. Otherwise the field is
    // out of the list already when the result is dropped at the end of the condition, which frees
    // it and closes its windows.
    if (!take_record(edited->fields, selected_record(list, edited->fields)))
        return;
    // The same row number now belongs to the field that followed the deleted one.
    list_fill(list, names_of(edited->fields), selected);
    mark_changed();
    update_all();
}

static void rename_field(GtkWidget *list, table *edited)
{
    field *renamed = selected_record(list, edited->fields);
    if (!renamed)
        return;
    const auto rename = [=](const std::string &name) {
        if (!name_is_free(edited->fields, name)) {
            message_box("Cannot rename the field because the name is used already.", "Warning");
            return;
        }
        // Needs the old name, so it comes before the assignment. The table's name goes along
        // because fields of different tables may share a name.
        rename_field_refs(*current_file, edited->name, renamed->name, name);
        renamed->name = name;
        editor_rename(renamed->window, "Field: ", name);
        list_fill(list, names_of(edited->fields), list_selected(list));
        mark_changed();
        update_all();
    };
    // Closes the dialog together with the field, since `rename` holds a pointer to it.
    renamed->dialog.set(name_dialog(list, "Question", "Enter Name of new field", renamed->name, rename));
}

// Works on the rows and the records with the same numbers, because this list shows exactly the
// fields of the table. With three fields, moving row 0 up gives -1 and moving row 2 down gives 3;
// both do nothing.
static void move_field(GtkWidget *list, table *edited, int places)
{
    const int from = list_selected(list), to = from + places;
    if (from < 0 || to < 0 || to >= int(edited->fields.size()))
        return;
    // Only the owning pointers change places. The fields keep their addresses, so editors that are
    // open on them stay valid.
    std::swap(edited->fields[from], edited->fields[to]);
    list_fill(list, names_of(edited->fields), to);
    mark_changed();
    update_all();
}

static void change_alias(GtkWidget *label, table *edited)
{
    const auto change = [=](const std::string &alias) {
        // Any number of tables may do without one.
        const auto has_it = [&](const auto &table) { return !alias.empty() && table->alias == alias; };
        // Looks through the tables of the whole description. A table without an alias differs from
        // every text, so it doesn't stand in the way.
        if (std::any_of(current_file->tables.begin(), current_file->tables.end(), has_it)) {
            message_box("Alias is used already.", "Cannot use alias");
            return;
        }
        edited->alias = alias;
        label_show(label, alias);
        mark_changed();
        update_all();
    };
    name_dialog(label, "Change", "Enter alias of table", edited->alias.value_or(""), change, ALIAS_NAME);
}

static void edit_table(table *edited)
{
    GtkWidget *window = editor_new(edited->window, "Table: ", edited->name);
    if (!window)
        return;
    GtkWidget *alias = label_new("");
    // No alias and an empty one are shown alike.
    label_show(alias, edited->alias.value_or(""));
    gtk_widget_set_hexpand(alias, true);
    GtkWidget *list = list_new({nullptr});
    // This list isn't registered with add_update, unlike the one on the page. So each handler that
    // changes the fields has to fill it again itself before the row numbers are used once more.
    list_fill(list, names_of(edited->fields), -1);
    // Shared by the activated row and the button. The selected field is looked up at each run, as
    // fields may have come, gone or moved since.
    const auto edit_selected = [=] {
        if (field *selected = selected_record(list, edited->fields)) {
            mark_changed();
            edit_field(selected);
        }
    };
    on(list, "row-activated", edit_selected);

    GtkWidget *change = button_new("document-edit", "Change", [=] { change_alias(alias, edited); });
    // clang-format off
    GtkWidget *fields = list_with_options("Fields", list, {
        button_new("list-add", "_Insert field", [=] { insert_field(list, edited); }),
        button_new("edit-delete", "_Delete field", [=] { delete_field(list, edited); }),
        button_new("insert-text", "_Rename field", [=] { rename_field(list, edited); }),
        even_row(5, {
            button_new("go-up", "Up", [=] { move_field(list, edited, -1); }),
            button_new("go-down", "Down", [=] { move_field(list, edited, 1); }),
        }),
        button_new("document-edit", "_Edit field", edit_selected),
        close_button_new(window),
    });
    // clang-format on
    gtk_container_add(GTK_CONTAINER(window), column(5, {grouped("Alias", row(5, {alias, change})), fields}));
    gtk_widget_show_all(window);
}

// The page

static void add_table(GtkWidget *list)
{
    name_dialog(list, "Question", "Enter Name of new table", "", [=](const std::string &name) {
        if (!name_is_free(current_file->tables, name)) {
            message_box("Cannot add the table because the name is used already.", "Warning");
            return;
        }
        // emplace_back returns the new entry, so the table has its name before any list is
        // refreshed.
        current_file->tables.emplace_back(std::make_unique<table>())->name = name;
        mark_changed();
        update_all();
        // Comes after update_all, because the row of the new table doesn't exist before.
        list_select(list, int(current_file->tables.size()) - 1);
    });
}

static void delete_table(GtkWidget *list)
{
    table *deleted = selected_record(list, current_file->tables);
    if (!deleted)
        return;
    // Finds the locations by the table's name, so it runs while the table still exists. Subtables
    // that show the table stay; shown_table gives them another one when they are next edited.
    forget_table_locations(*current_file, deleted->name);
    // Freeing the table frees its fields too, so the editors open on them close along with its
    // own.
    take_record(current_file->tables, deleted);
    mark_changed();
    update_all();
}

static void rename_table(GtkWidget *list)
{
    table *renamed = selected_record(list, current_file->tables);
    if (!renamed)
        return;
    const auto rename = [=](const std::string &name) {
        if (!name_is_free(current_file->tables, name)) {
            message_box("Cannot rename the table because the name is used already.", "Warning");
            return;
        }
        // Looks for references by the old name, which the assignment below overwrites.
        rename_table_refs(*current_file, renamed->name, name);
        renamed->name = name;
        editor_rename(renamed->window, "Table: ", name);
        mark_changed();
        update_all();
    };
    // The dialog belongs to the table from here on and goes when the table is freed, along with
    // the pointer in `rename`.
    renamed->dialog.set(name_dialog(list, "Rename", "Enter Name of table", renamed->name, rename));
}

GtkWidget *tables_page_new()
{
    GtkWidget *list = list_new({nullptr});
    // Reads current_file at each update, so the page also follows when another description is put
    // in its place. Without a selection it asks for the first row.
    add_update(list, [=] { list_fill(list, names_of(current_file->tables), std::max(0, list_selected(list))); });
    const auto edit_selected = [=] {
        if (table *selected = selected_record(list, current_file->tables))
            edit_table(selected);
    };
    on(list, "row-activated", edit_selected);
    // clang-format off
    return list_with_options("Tables", list, {
        button_new("list-add", "Add Table", [=] { add_table(list); }),
        button_new("edit-delete", "_Delete Table", [=] { delete_table(list); }),
        button_new("insert-text", "Rename Table", [=] { rename_table(list); }),
        button_new("document-edit", "_Edit Table", edit_selected),
    });
    // clang-format on
}
