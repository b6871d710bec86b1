// The page of the view windows that the database program opens, and the options of one of them.

#include "base/own.h"
#include "builder/dialogs.h"

static const subtable *subtable_of(const misc_s *view)
{
    // Null when no subtable has that name.
    return find_name(current_file->subtables, view->subtable);
}

// The bindings of a view window: it is bound to those whose rows are selected

static void show_bindings(GtkWidget *list, const misc_s *edited)
{
    // A binding holds names and not a row: `value` is the subtable, `key` the kind. Both have to
    // match, so two views of the same subtable and kind are selected together.
    std::vector<ListRow> rows;
    for (const auto &view : current_file->misc)
        rows.push_back({{view->subtable, view->view_as}});
    list_fill(list, rows, -1);
    GtkTreeSelection *selection = gtk_tree_view_get_selection(GTK_TREE_VIEW(list));
    for (size_t i = 0; i < rows.size(); ++i)
        for (const TextPair &bound : edited->bind_to)
            if (same_name(bound.value, rows[i].texts[0]) && same_name(bound.key, rows[i].texts[1])) {
                const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_path_new_from_indices(int(i), -1));
                gtk_tree_selection_select_path(selection, path.get());
            }
}

static void bindings_selected(GtkWidget *list, misc_s *edited)
{
    if (gtk_widget_in_destruction(list)) // then nothing is selected any more
        return;
    // The bindings are built anew from the selection, so those of unselected rows drop out. Row i
    // stands for misc[i], because show_bindings() adds one row for each view in the same order;
    // the two loops have to stay alike.
    edited->bind_to.clear();
    GtkTreeSelection *selection = gtk_tree_view_get_selection(GTK_TREE_VIEW(list));
    for (size_t i = 0; i < current_file->misc.size(); ++i) {
        const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_path_new_from_indices(int(i), -1));
        if (gtk_tree_selection_path_is_selected(selection, path.get()))
            edited->bind_to.push_back({current_file->misc[i]->subtable, current_file->misc[i]->view_as});
    }
    mark_changed();
}

// A click selects a row or unselects it and leaves the others alone.
static gboolean binding_clicked(GtkWidget *list, GdkEventButton *event)
{
    GtkTreeView *view = GTK_TREE_VIEW(list);
    GtkTreePath *at = nullptr;
    if (event->type != GDK_BUTTON_PRESS)
        return true; // the second press of a double click comes as a press of its own, too
    // Clicks with other buttons, on the column headings or below the last row are left to GTK.
    // `at` is set only when a row was hit, and then has to be freed.
    if (event->button != GDK_BUTTON_PRIMARY || event->window != gtk_tree_view_get_bin_window(view) ||
        !gtk_tree_view_get_path_at_pos(view, int(event->x), int(event->y), &at, nullptr, nullptr, nullptr))
        return false;
    const Owned<GtkTreePath, gtk_tree_path_free> path(at);
    GtkTreeSelection *selection = gtk_tree_view_get_selection(view);
    if (gtk_tree_selection_path_is_selected(selection, at))
        gtk_tree_selection_unselect_path(selection, at);
    else
        gtk_tree_selection_select_path(selection, at);
    // Keeps the tree view's own handler from running, which would select this row and unselect the
    // others.
    return true;
}

// The keys that move the cursor leave the selection alone, and Space changes the row at the cursor: what a list of many
// does while Ctrl is held.
static gboolean binding_key_pressed(GtkWidget *, GdkEventKey *event)
{
    static constexpr guint keys[] = {GDK_KEY_Up,   GDK_KEY_Down, GDK_KEY_Page_Up, GDK_KEY_Page_Down,
                                     GDK_KEY_Home, GDK_KEY_End,  GDK_KEY_space};
    if (std::ranges::count(keys, event->keyval))
        event->state |= GDK_CONTROL_MASK;
    // The tree view's own handler runs after this one and sees the event with Ctrl added;
    // returning true would stop the key altogether.
    return false;
}

static GtkWidget *bindings_new(misc_s *edited)
{
    GtkWidget *list = list_new({"Subtable", "View as"});
    GtkTreeSelection *selection = gtk_tree_view_get_selection(GTK_TREE_VIEW(list));
    gtk_tree_selection_set_mode(selection, GTK_SELECTION_MULTIPLE);
    // Clicks and keys only alter the selection, and both end in this signal, so the list writes to
    // bind_to in one place.
    on(selection, "changed", [=] { bindings_selected(list, edited); });
    g_signal_connect(list, "button-press-event", G_CALLBACK(binding_clicked), nullptr);
    g_signal_connect(list, "key-press-event", G_CALLBACK(binding_key_pressed), nullptr);
    add_update(list, [=] { show_bindings(list, edited); });
    return list;
}

// The options of a view window

static GtkWidget *subtable_choice_new(misc_s *edited)
{
    GtkWidget *choice = choice_new();
    // The record is changed before the other widgets are updated, as kind_choice_new() then has to
    // look up the kinds of the new subtable. This choice is left out because it already shows the
    // new text.
    on(choice, "changed", [=] {
        edited->subtable = choice_text(choice);
        mark_changed();
        update_all_except(choice);
    });
    add_update(choice, [=] {
        // A view without a subtable gets the first one. While there are no subtables its name
        // stays empty.
        if (edited->subtable.empty() && !current_file->subtables.empty())
            edited->subtable = current_file->subtables.front()->name;
        choice_fill(choice, names_of(current_file->subtables), edited->subtable);
    });
    return choice;
}

static GtkWidget *kind_choice_new(misc_s *edited)
{
    GtkWidget *choice = choice_new();
    on(choice, "changed", [=] {
        edited->view_as = choice_text(choice);
        // Bindings name a view by subtable and kind, so those to this subtable have to take on the
        // new kind, or they would no longer match the view.
        rebind_view(*current_file, edited->subtable, edited->view_as);
        mark_changed();
        update_all_except(choice);
    });
    add_update(choice, [=] {
        // Looked up at each update, since the subtable of the view or its kinds may have changed
        // meanwhile.
        const subtable *subtable = subtable_of(edited);
        const std::vector<std::string> kinds = subtable ? subtable->viewable_as : std::vector<std::string>();
        auto current = std::find_if(kinds.begin(), kinds.end(),
                                    [=](const std::string &kind) { return same_name(kind, edited->view_as); });
        // The subtable doesn't offer this kind: when a view shown as list moves to a subtable with
        // only form, view_as becomes form, and that counts as a change. Without any kinds the old
        // text is kept and shown.
        if (current == kinds.end() && !kinds.empty()) {
            current = kinds.begin();
            edited->view_as = *current;
            mark_changed();
        }
        // Passes the spelling of the subtable, as same_name() also matches when only the case
        // differs.
        choice_fill(choice, kinds, current == kinds.end() ? edited->view_as : *current);
    });
    return choice;
}

static GtkWidget *main_button_new(misc_s *edited)
{
    GtkWidget *button = gtk_check_button_new_with_label(translated("Main view"));
    on(button, "toggled", [=] {
        // The mark is taken from all views before this one gets it, so no two views are main.
        for (auto &view : current_file->misc)
            view->main = false;
        edited->main = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(button));
        // The button of the main view can't be pressed, so the mark isn't taken away here with no
        // other view to get it; it moves when the button of another view is pressed.
        gtk_widget_set_sensitive(button, !edited->main);
        update_all_except(button);
        mark_changed();
    });
    add_update(button, [=] {
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(button), edited->main);
        gtk_widget_set_sensitive(button, !edited->main);
    });
    return button;
}

static GtkWidget *visible_button_new(misc_s *edited)
{
    GtkWidget *button = gtk_check_button_new_with_label(translated("Visible"));
    // Set before the handler is connected, so showing the present state doesn't mark a change.
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(button), edited->visible);
    on(button, "toggled", [=] {
        edited->visible = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(button));
        mark_changed();
    });
    return button;
}

static void edit_view(misc_s *edited)
{
    // The handlers made below hold the bare `edited` pointer, so the window is kept in the record
    // and mustn't outlive it.
    GtkWidget *window = editor_new(edited->window, "Edit", "");
    if (!window)
        return;
    // clang-format off
    GtkWidget *view = column(3, {
        label_new("Subtable"), subtable_choice_new(edited),
        label_new("View as"), kind_choice_new(edited),
    });
    // clang-format on
    gtk_widget_set_hexpand(view, true);
    GtkWidget *options = column(3, {main_button_new(edited), visible_button_new(edited), close_button_new(window)});
    // clang-format off
    gtk_container_add(GTK_CONTAINER(window), column(5, {
        row(18, {grouped("View options", view), grouped("Options", options)}),
        grouped("Bind window to (use with care)", scrolled(bindings_new(edited), 200, 100)),
    }));
    // clang-format on
    g_signal_connect(window, "destroy", G_CALLBACK(update_all), nullptr);
    // Fills the choices and the list of bindings, which are still empty at this point.
    update_all();
    gtk_widget_show_all(window);
}

// The page

static void add_view(GtkWidget *list)
{
    if (current_file->subtables.empty()) {
        message_box("No subtables defined, please define one first", "Warning");
        return;
    }
    const subtable &first = *current_file->subtables.front();
    misc_s &added = *current_file->misc.emplace_back(std::make_unique<misc_s>());
    // Holds for the first view only, so a description gets a main view without a choice by a
    // person.
    added.main = current_file->misc.size() == 1;
    added.subtable = first.name;
    if (!first.viewable_as.empty())
        added.view_as = first.viewable_as.front();
    // The list needs its new row before that can be selected: with three views it is row 2.
    update_all();
    list_select(list, int(current_file->misc.size()) - 1);
    mark_changed();
}

static void delete_view(GtkWidget *list)
{
    misc_s *deleted = selected_record(list, current_file->misc);
    if (!deleted)
        return;
    // Comes first, because the names are read from the record that the next line frees. Bindings
    // in other views would otherwise name a view that is gone.
    unbind_view(*current_file, deleted->subtable, deleted->view_as);
    // The record is handed back and not kept, so it is freed here, before the update walks the
    // list.
    take_record(current_file->misc, deleted);
    update_all();
    mark_changed();
}

GtkWidget *misc_page_new()
{
    GtkWidget *list = list_new({"Subtable", "View as", "Main", "Visible"});
    add_update(list, [=] {
        const auto yes_or_no = [](bool yes) { return std::string(translated(yes ? "Yes" : "No")); };
        std::vector<ListRow> rows;
        for (const auto &view : current_file->misc)
            rows.push_back({{view->subtable, view->view_as, yes_or_no(view->main), yes_or_no(view->visible)}});
        // The selected row is read before the list is refilled and kept by its number; a negative
        // answer, for no selection, becomes row 0.
        list_fill(list, rows, std::max(0, list_selected(list)));
    });
    // Shared by the button and by activating a row; without a selected record it does nothing.
    const auto edit_selected = [=] {
        if (misc_s *selected = selected_record(list, current_file->misc))
            edit_view(selected);
    };
    on(list, "row-activated", edit_selected);
    // clang-format off
    return list_with_options("Views", list, {
        button_new("list-add", "Add View", [=] { add_view(list); }),
        button_new("edit-delete", "_Delete View", [=] { delete_view(list); }),
        button_new("document-edit", "_Edit View", edit_selected),
    });
    // clang-format on
}
