// The page of the subtables, the editor of one subtable, that of one field that it shows, and its translated names.

#include "builder/dialogs.h"
#include "builder/translation_panel.h"

#include <unordered_set>
#include <utility>

// Shown fields

static void change_alias(GtkWidget *label, subfield *edited)
{
    // The handler holds plain pointers to the label and the subfield, so both must still exist
    // when the new alias arrives. `name` stays as it is, since it says which field of the table is
    // meant.
    const auto change = [=](const std::string &alias) {
        edited->alias = alias;
        label_show(label, alias);
        editor_rename(edited->window, "Subfield: ", alias);
        mark_changed();
        update_all();
    };
    name_dialog(label, "Change", "Enter alias of table", edited->alias, change, ALIAS_NAME);
}

// Needs a subfield that already stands in the subtable's list. For a subtable that shows every
// field, edit_subtable gets one from look_at_field first.
static void edit_subfield(subfield *edited)
{
    GtkWidget *window = editor_new(edited->window, "Subfield: ", edited->alias);
    if (!window)
        return;
    GtkWidget *alias = label_new("");
    label_show(alias, edited->alias);
    // clang-format off
    GtkWidget *misc = column(5, {
        label_new("Alias"), alias,
        button_new("document-edit", "Change alias", [=] { change_alias(alias, edited); }),
        close_button_new(window),
    });
    // clang-format on
    gtk_container_add(GTK_CONTAINER(window),
                      row(5, {translation_panel_new(TRANSLATED_NAMES, edited->i18n), grouped("Misc", misc)}));
    gtk_widget_show_all(window);
}

// The editor of a subtable

namespace
{

// Handlers capture this by value, so it holds plain pointers and every copy refers to the same
// record and widgets. It has to be filled in completely before the first handler is connected,
// because a copy doesn't see later changes.
struct SubtableEditor {
    subtable *edited;
    GtkWidget *window;
    GtkWidget *shown;     // the fields that the subtable shows
    GtkWidget *available; // those of its table that it doesn't
    GtkWidget *table_choice;
};

} // namespace

// The table that a subtable shows. One that is not there any more gives way to the first.
static table *shown_table(subtable *edited)
{
    // Looking a table up can change the description. If a subtable names "Trips" and there are
    // only "Places" and "People", it shows "Places" from now on and the file counts as changed.
    // The result is null when there are no tables at all, so callers check it.
    if (table *found = find_name(current_file->tables, edited->table))
        return found;
    if (current_file->tables.empty())
        return nullptr;
    edited->table = current_file->tables.front()->name;
    mark_changed();
    return current_file->tables.front().get();
}

// Works for fields and subfields alike, as both have a `name`. Folding everything once makes each
// later test a single lookup, but whoever tests a name must fold it too.
static std::unordered_set<std::string> folded_names(const auto &records)
{
    std::unordered_set<std::string> names;
    for (const auto &record : records)
        names.insert(name_folded(record->name));
    return names;
}

// The names come in the order of the table, and add_selected relies on that to turn a row number
// back into a name. With the fields Name, Born and Died and a subfield "born", the result is Name,
// Died.
static std::vector<std::string> available_fields(subtable *edited)
{
    std::vector<std::string> names;
    // In this state `subfields` holds just those that were looked at, so comparing with it would
    // offer fields that are shown already.
    if (edited->has_every_field)
        return names;
    const auto shown = folded_names(edited->subfields);
    if (const table *table = shown_table(edited))
        for (const auto &field : table->fields)
            if (!shown.contains(name_folded(field->name)))
                names.push_back(field->name);
    return names;
}

// Rebuilds all three widgets from the record. The rows must keep the order of the records, because
// the handlers turn a row number back into a record or a name.
static void refresh_editor(const SubtableEditor &editor)
{
    // Asks for the same row number again after refilling. When row 2 was removed, that is the
    // field that followed it. No selection is a negative number and becomes G_MAXINT, which lies
    // past every real row.
    const auto selected_or_last = [](GtkWidget *list) {
        const int selected = list_selected(list);
        return selected < 0 ? G_MAXINT : selected;
    };
    const table *table = shown_table(editor.edited);
    if (!table) {
        list_fill(editor.shown, std::vector<ListRow>(), -1);
        list_fill(editor.available, std::vector<ListRow>(), -1);
        return;
    }
    // Takes the name from the table and not from the subtable, because the two may differ in
    // letter case.
    choice_fill(editor.table_choice, names_of(current_file->tables), table->name);
    list_fill(editor.available, available_fields(editor.edited), selected_or_last(editor.available));

    // Subfields outlast the fields they name, for instance after a field was deleted or another
    // table was chosen. Rows for such subfields get true as their second value; rows made from the
    // table itself can't be missing there.
    const auto existing = folded_names(table->fields);
    std::vector<ListRow> rows;
    if (editor.edited->has_every_field)
        for (const auto &field : table->fields)
            rows.push_back({{field->name}, false});
    else
        for (const auto &subfield : editor.edited->subfields)
            rows.push_back({{subfield->name}, !existing.contains(name_folded(subfield->name))});
    list_fill(editor.shown, rows, selected_or_last(editor.shown));
}

// To be called after the record was changed, since the refresh reads it again.
static void editor_changed(const SubtableEditor &editor)
{
    mark_changed();
    widget_update(editor.window);
}

static void move_subfield(const SubtableEditor &editor, int places)
{
    // Without a selection `from` is -1, and one place down would give 0, which looks valid; hence
    // the test of `from` itself. With three rows, moving row 2 down gives 3 and stops at the last
    // test.
    const int from = list_selected(editor.shown), to = from + places;
    // Counts the rows, not `subfields`, which may hold fewer than the list shows as long as the
    // subtable has every field.
    const int count = gtk_tree_model_iter_n_children(gtk_tree_view_get_model(GTK_TREE_VIEW(editor.shown)), nullptr);
    if (from < 0 || to < 0 || to >= count)
        return;
    // Must come before the swap: until the subtable has a list of its own, the row numbers don't
    // fit `subfields`.
    list_every_field(*current_file, *editor.edited);
    std::swap(editor.edited->subfields[from], editor.edited->subfields[to]);
    // The refresh keeps the row that is selected at that moment, so the selection has to follow
    // the field first.
    list_select(editor.shown, to);
    editor_changed(editor);
}

// Appends without looking for duplicates. The callers see to that: add_all empties the list first,
// and add_selected picks from the fields that aren't shown.
static void show_field(subtable *edited, const std::string &name)
{
    subfield &added = *edited->subfields.emplace_back(std::make_unique<subfield>());
    added.name = added.alias = name;
}

static void remove_all(const SubtableEditor &editor)
{
    // Cleared before the records go, because an empty list means "no field" only without this
    // flag.
    editor.edited->has_every_field = false;
    // The exchange leaves the list empty before the old records are freed at the end of the
    // statement. Their windows close then, and a refresh set off by that finds no record that is
    // half gone.
    std::exchange(editor.edited->subfields, {});
    editor_changed(editor);
}

// Gives the subtable a written-out list in the order of the table instead of setting
// `has_every_field`. The subfields are made anew, so earlier aliases and translations are dropped.
// Without a table it returns before anything is cleared.
static void add_all(const SubtableEditor &editor)
{
    const table *table = shown_table(editor.edited);
    if (!table)
        return;
    editor.edited->has_every_field = false;
    std::exchange(editor.edited->subfields, {});
    for (const auto &field : table->fields)
        show_field(editor.edited, field->name);
    editor_changed(editor);
}

static void remove_selected(const SubtableEditor &editor)
{
    // Tested before list_every_field, so that a press with nothing selected doesn't turn "every
    // field" into a list of its own.
    if (list_selected(editor.shown) < 0)
        return;
    list_every_field(*current_file, *editor.edited);
    // selected_record looks in `subfields`, which is why the full list had to be made first. The
    // record that take_record returns is dropped here, which frees it and closes its window.
    take_record(editor.edited->subfields, selected_record(editor.shown, editor.edited->subfields));
    editor_changed(editor);
}

static void add_selected(const SubtableEditor &editor)
{
    const std::vector<std::string> available = available_fields(editor.edited);
    // No selection is negative and becomes a huge number as size_t, so the one comparison below
    // covers it as well as an empty list.
    const auto selected = size_t(list_selected(editor.available));
    if (selected >= available.size())
        return;
    show_field(editor.edited, available[selected]);
    editor_changed(editor);
}

// The box stands for whether the key is in `viewable_as`, whatever its letter case. The handler
// refers to that very vector, so the subtable has to outlive the button.
static GtkWidget *view_kind_button_new(subtable *edited, const vocabulary &kind)
{
    const auto is_this = [key = kind.key](const std::string &other) { return same_name(other, key); };
    auto &kinds = edited->viewable_as;
    GtkWidget *button = gtk_check_button_new_with_label(kind.label);
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(button), std::any_of(kinds.begin(), kinds.end(), is_this));
    on(button, "toggled", [=, &kinds, key = kind.key] {
        const auto found = std::find_if(kinds.begin(), kinds.end(), is_this);
        if (gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(button))) {
            if (found == kinds.end())
                kinds.push_back(key);
        } else if (kinds.size() == 1) { // a subtable that can't be viewed has no use
            // Ticking the box again would emit "toggled" once more, hence quietly. The return
            // leaves the file unmarked, as the kinds are the same as before.
            quietly([=] { gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(button), true); });
            return;
        } else if (found != kinds.end()) {
            kinds.erase(found);
        }
        mark_changed();
        update_all();
    });
    return button;
}

static void edit_subtable(subtable *edited)
{
    // Done before the boxes are made, so that the box of the default kind starts ticked and there
    // is a last kind for them to protect.
    if (edited->viewable_as.empty())
        edited->viewable_as.push_back(view_kinds.front().key);
    GtkWidget *window = editor_new(edited->window, "Subtable: ", edited->name);
    if (!window)
        return;
    const SubtableEditor editor = {edited, window, list_new({nullptr}), list_new({nullptr}), choice_new()};
    // The fields are listed while the subtable still names its old table; afterwards "every field"
    // would mean those of the new one. The old subfields stay, and the refresh marks those that
    // the new table lacks.
    on(editor.table_choice, "changed", [=] {
        list_every_field(*current_file, *edited);
        edited->table = choice_text(editor.table_choice);
        editor_changed(editor);
    });
    const auto edit_selected = [=] {
        const table *table = shown_table(edited);
        if (!table)
            return;
        // The rows stand for subfields or for fields of the table, depending on how refresh_editor
        // filled the list, so the record is looked up in the matching one.
        if (!edited->has_every_field) {
            if (subfield *selected = selected_record(editor.shown, edited->subfields))
                edit_subfield(selected);
        } else if (const field *selected = selected_record(editor.shown, table->fields)) {
            // Gets a subfield to edit without giving up "every field", which list_every_field
            // would do.
            edit_subfield(&look_at_field(*edited, selected->name));
        }
    };
    on(editor.shown, "row-activated", edit_selected);

    // The lambdas capture nothing and so convert to plain function pointers. The arrows fit the
    // layout: shown fields on the left, available ones on the right.
    static const struct {
        const char *icon, *tip;
        void (*action)(const SubtableEditor &);
    } moves[] = {
        {"go-up", "Move the field up", [](const SubtableEditor &editor) { move_subfield(editor, -1); }},
        {"go-down", "Move the field down", [](const SubtableEditor &editor) { move_subfield(editor, 1); }},
        {"go-last", "Show no field", remove_all},
        {"go-first", "Show all fields", add_all},
        {"go-next", "Remove the field", remove_selected},
        {"go-previous", "Show the field", add_selected},
    };
    GtkWidget *buttons = column(2, {});
    for (const auto &move : moves) {
        GtkWidget *button = button_new(move.icon, nullptr, [=] { move.action(editor); });
        // These buttons have no label, so the tip is the only text that explains them.
        gtk_widget_set_tooltip_text(button, translated(move.tip));
        gtk_container_add(GTK_CONTAINER(buttons), button);
    }
    gtk_widget_set_valign(buttons, GTK_ALIGN_CENTER);

    GtkWidget *kinds = column(3, {});
    for (const vocabulary &kind : view_kinds)
        gtk_container_add(GTK_CONTAINER(kinds), view_kind_button_new(edited, kind));
    gtk_widget_set_hexpand(editor.table_choice, true);
    // clang-format off
    gtk_container_add(GTK_CONTAINER(window), column(5, {
        grouped("Fields", row(5, {scrolled(editor.shown, 150, 100), buttons, scrolled(editor.available, 150, 100)})),
        row(5, {label_new("Table"), editor.table_choice}),
        grouped("Options", kinds),
        even_row(5, {button_new("document-edit", "_Edit field", edit_selected), close_button_new(window)}),
    }));
    // clang-format on
    add_update(window, [=] { refresh_editor(editor); });
    // Fills the lists and the table choice for the first time; until here they are empty.
    widget_update(window);
    gtk_widget_show_all(window);
}

// Has its window in `props_window`, apart from the one of edit_subtable, so each can be open
// without replacing the other.
static void edit_translations(subtable *edited)
{
    GtkWidget *window = editor_new(edited->props_window, "Subtable properties: ", edited->name);
    if (!window)
        return;
    gtk_container_add(GTK_CONTAINER(window), row(5, {translation_panel_new(TRANSLATED_NAMES, edited->i18n),
                                                     grouped("Misc", close_button_new(window))}));
    gtk_widget_show_all(window);
}

// The page

static void add_subtable(GtkWidget *list)
{
    if (current_file->tables.empty()) {
        message_box("There aren't any tables defined, you need\nthem before subtables can be made.", "Warning");
        return;
    }
    name_dialog(list, "Question", "Enter Name of new subtable", "", [=](const std::string &name) {
        if (!name_is_free(current_file->subtables, name)) {
            message_box("Cannot add the subtable because the name is used already.", "Warning");
            return;
        }
        subtable &added = *current_file->subtables.emplace_back(std::make_unique<subtable>());
        added.name = name;
        // A table of the same name is the likely one: a new subtable "Persons" shows the table
        // "persons", if there is one, and otherwise the first table.
        added.table = find_name(current_file->tables, name) ? name : current_file->tables.front()->name;
        mark_changed();
        update_all();
        // The new row exists only once update_all has refilled the list. The subtable was
        // appended, so it is the last.
        list_select(list, int(current_file->subtables.size()) - 1);
    });
}

static void delete_subtable(GtkWidget *list)
{
    subtable *deleted = selected_record(list, current_file->subtables);
    if (!deleted)
        return;
    // Other records refer to the subtable by name, so this needs the name while the record is
    // still there.
    forget_subtable(*current_file, deleted->name);
    take_record(current_file->subtables, deleted);
    mark_changed();
    update_all();
}

static void rename_subtable(GtkWidget *list)
{
    subtable *renamed = selected_record(list, current_file->subtables);
    if (!renamed)
        return;
    const auto rename = [=](const std::string &name) {
        if (!name_is_free(current_file->subtables, name)) {
            message_box("Cannot rename the subtable because the name is used already.", "Warning");
            return;
        }
        // Must run before the assignment below, since it finds the references by the old name.
        rename_subtable_refs(*current_file, renamed->name, name);
        renamed->name = name;
        editor_rename(renamed->window, "Subtable: ", name);
        editor_rename(renamed->props_window, "Subtable properties: ", name);
        mark_changed();
        update_all();
    };
    // Tied to the record, the dialog closes when the subtable is freed, so `rename` isn't left
    // with a dangling pointer.
    renamed->dialog.set(name_dialog(list, "Rename", "Enter Name of subtable", renamed->name, rename));
}

GtkWidget *subtables_page_new()
{
    GtkWidget *list = list_new({nullptr});
    // With nothing selected the number is -1, which becomes 0, the first row.
    add_update(list, [=] { list_fill(list, names_of(current_file->subtables), std::max(0, list_selected(list))); });
    // Makes a handler that looks up the selected subtable when it runs, not when the page is
    // built, because the records and even the open description may have been replaced by then.
    const auto with_selected = [=](void (*edit)(subtable *)) {
        return [=] {
            if (subtable *selected = selected_record(list, current_file->subtables))
                edit(selected);
        };
    };
    on(list, "row-activated", with_selected(edit_subtable));
    // clang-format off
    return list_with_options("Subtables", list, {
        button_new("list-add", "Add Subtable", [=] { add_subtable(list); }),
        button_new("edit-delete", "_Delete Subtable", [=] { delete_subtable(list); }),
        button_new("insert-text", "Rename Subtable", [=] { rename_subtable(list); }),
        button_new("document-edit", "_Edit Subtable", with_selected(edit_subtable)),
        button_new("preferences-desktop-locale", "Edit i18n", with_selected(edit_translations)),
    });
    // clang-format on
}
