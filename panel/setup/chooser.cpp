/*
 * Builds a dialog in which the user picks the programs for the button box and puts them in order.
 * One list is filled from the desktop files, the other from the saved launcher list, by copying
 * the matching rows of the first. Adding, removing and dragging change only the second list in
 * memory. OK writes its entries from top to bottom and then signals the running panels to read
 * them again. The state shared by the callbacks belongs to the dialog and goes with it.
 */
#include "panel/setup/chooser.h"

#include "base/own.h"
#include "panel/tvl/desktop_file.h"
#include "panel/tvl/popups.h"

#include <algorithm>
#include <string>

// Checked when a program is added, not when the saved list is loaded. The error message in
// add_clicked spells the number out, so both must change together.
static constexpr size_t most_buttons = 6;
static constexpr int icon_size = 24;

namespace
{
// The order must match the column types given to gtk_list_store_new in make_list. The entry isn't
// displayed; it is what identifies a row and what gets saved.
enum Column { COLUMN_ENTRY, COLUMN_NAME, COLUMN_ICON }; // the desktop file without ".desktop", and what it says

struct Chooser {
    GtkWidget *dialog;
    GtkTreeView *available, *selected;
    std::string dragged; // the entry of the row that is on its way
};
} // namespace

// The store is borrowed from its view, so callers must not release it.
static GtkListStore *rows(GtkTreeView *list)
{
    return GTK_LIST_STORE(gtk_tree_view_get_model(list));
}

static std::string entry_of(GtkListStore *store, GtkTreeIter *row)
{
    char *entry = nullptr;
    gtk_tree_model_get(GTK_TREE_MODEL(store), row, COLUMN_ENTRY, &entry, -1);
    // The model hands out a copy of the text. The temporary owner frees it after the returned
    // string has been built.
    return OwnedText(entry).get();
}

static std::vector<std::string> entries(GtkListStore *store)
{
    std::vector<std::string> entries;
    GtkTreeIter row;
    for (bool more = gtk_tree_model_get_iter_first(GTK_TREE_MODEL(store), &row); more;
         more = gtk_tree_model_iter_next(GTK_TREE_MODEL(store), &row))
        entries.push_back(entry_of(store, &row));
    return entries;
}

static void append_copy(GtkListStore *to, GtkListStore *from, GtkTreeIter *row)
{
    char *entry = nullptr, *name = nullptr;
    GdkPixbuf *icon = nullptr;
    // Reading gives copies of the texts and a new reference to the icon. The new row takes its
    // own, so those held here are released on return.
    gtk_tree_model_get(GTK_TREE_MODEL(from), row, COLUMN_ENTRY, &entry, COLUMN_NAME, &name, COLUMN_ICON, &icon, -1);
    const OwnedText owned_entry(entry), owned_name(name);
    const Ref owned_icon(icon);
    gtk_list_store_insert_with_values(to, nullptr, -1, COLUMN_ENTRY, entry, COLUMN_NAME, name, COLUMN_ICON, icon, -1);
}

static void fill_available(GtkListStore *store)
{
    const std::string folder = tvl_applications_dir();
    const Owned<GDir, g_dir_close> directory(g_dir_open(folder.c_str(), 0, nullptr));
    // If the folder can't be opened, the loop ends at once and the list stays empty.
    while (const char *entry = directory ? g_dir_read_name(directory.get()) : nullptr) {
        if (entry[0] == '.')
            continue;
        const std::string path = tvl_desktop_file_path(entry);
        std::string error;
        const std::optional<DesktopFile> file = tvl_desktop_file_load(path.c_str(), error);
        if (!file) {
            g_printerr("Couldn't load \"%s\": %s\n", path.c_str(), error.c_str());
            continue;
        }
        if (file->type != "Application")
            continue;
        // "calc.desktop" becomes "calc", the form in which the launcher list names a program.
        // Without ".desktop" in it, the name stays whole.
        const std::string name = std::string(entry).substr(0, std::string_view(entry).find(".desktop"));
        // A program without a usable icon still gets a row, only with no picture.
        const std::optional<std::string> picture = file->icon ? tvl_icon_file(file->icon->c_str()) : std::nullopt;
        const Ref icon(picture ? gdk_pixbuf_new_from_file_at_size(picture->c_str(), icon_size, icon_size, nullptr)
                               : nullptr);
        gtk_list_store_insert_with_values(store, nullptr, -1, COLUMN_ENTRY, name.c_str(), COLUMN_NAME,
                                          file->name ? file->name->c_str() : nullptr, COLUMN_ICON, icon.get(), -1);
    }
}

static void fill_selected(GtkListStore *selected, GtkListStore *available)
{
    // The names are collected in row order, so the index of a match is also its row number. Saved
    // names that aren't available are left out, and the saved order is kept.
    const std::vector<std::string> known = entries(available);
    for (const std::string &name : tvl_launcher_list_read()) {
        auto found = std::ranges::find(known, name);
        GtkTreeIter row;
        if (found != known.end() &&
            gtk_tree_model_iter_nth_child(GTK_TREE_MODEL(available), &row, nullptr, found - known.begin()))
            append_copy(selected, available, &row);
    }
}

static void add_clicked(GtkButton *, Chooser *chooser)
{
    GtkTreeIter row;
    if (!gtk_tree_selection_get_selected(gtk_tree_view_get_selection(chooser->available), nullptr, &row))
        return;
    const std::vector<std::string> chosen = entries(rows(chooser->selected));
    // Rows are compared by entry, so two programs with the same displayed name can both be chosen.
    // drag_ended relies on an entry being there only once. The limit is tested before adding: with
    // five chosen a sixth goes in, with six the next is refused.
    if (std::ranges::count(chosen, entry_of(rows(chooser->available), &row)))
        tvl_error_box(GTK_WINDOW(chooser->dialog), "This application is already selected");
    else if (chosen.size() >= most_buttons)
        tvl_error_box(GTK_WINDOW(chooser->dialog), "No more than six buttons may be defined");
    else
        append_copy(rows(chooser->selected), rows(chooser->available), &row);
}

// A row that is dragged becomes a new one at its new place: that one stays selected.
static void drag_began(GtkWidget *, GdkDragContext *, Chooser *chooser)
{
    GtkTreeIter row;
    // Cleared first, so that a drag without a selected row can't bring back the entry of an
    // earlier one.
    chooser->dragged.clear();
    if (gtk_tree_selection_get_selected(gtk_tree_view_get_selection(chooser->selected), nullptr, &row))
        chooser->dragged = entry_of(rows(chooser->selected), &row);
}

static void drag_ended(GtkWidget *, GdkDragContext *, Chooser *chooser)
{
    // The row is looked up by its entry because the old row is gone after the move. An entry found
    // at index 2 gives the path "2", and the cursor is set there. If it isn't found, the selection
    // is left as it is.
    const std::vector<std::string> names = entries(rows(chooser->selected));
    const auto place = std::ranges::find(names, chooser->dragged);
    if (place == names.end())
        return;
    const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_path_new_from_indices(int(place - names.begin()), -1));
    gtk_tree_view_set_cursor(chooser->selected, path.get(), nullptr, false);
}

static void remove_clicked(GtkButton *, Chooser *chooser)
{
    GtkTreeIter row;
    if (gtk_tree_selection_get_selected(gtk_tree_view_get_selection(chooser->selected), nullptr, &row))
        gtk_list_store_remove(rows(chooser->selected), &row);
}

// The panel's main program answers SIGHUP by starting over, which reads the saved list again. The
// result is ignored, because it is no error when no panel is running; the complaint that killall
// prints then is discarded.
static void tell_running_panels()
{
    const char *command[] = {"killall", "-HUP", "padrow", nullptr};
    g_spawn_sync(nullptr, const_cast<char **>(command), nullptr,
                 GSpawnFlags(G_SPAWN_SEARCH_PATH | G_SPAWN_STDERR_TO_DEV_NULL), nullptr, nullptr, nullptr, nullptr,
                 nullptr, nullptr);
}

static void responded(GtkDialog *dialog, int response, Chooser *chooser)
{
    if (response == GTK_RESPONSE_OK) {
        std::string error;
        // Saving comes before the signal, or the panels would read the old list. On failure the
        // dialog stays open with the selection intact, and no panel is told.
        if (!tvl_launcher_list_write(entries(rows(chooser->selected)), error)) {
            tvl_error_box(GTK_WINDOW(dialog), ("Your selection could not be saved.\n\n" + error).c_str());
            return;
        }
        tell_running_panels();
    }
    // Reached after a successful save and for any other response, such as Cancel, which drops the
    // changes. Destroying the dialog also frees the chooser.
    gtk_widget_destroy(GTK_WIDGET(dialog));
}

static void selection_changed(GtkTreeSelection *selection, GtkWidget *button)
{
    gtk_widget_set_sensitive(button, gtk_tree_selection_get_selected(selection, nullptr, nullptr));
}

// One half of the dialog: a title, a list, and the button that acts on the list's selected row.
static GtkTreeView *make_list(GtkWidget *row, const char *title, const char *name, GtkWidget *button)
{
    GtkWidget *half = gtk_box_new(GTK_ORIENTATION_VERTICAL, 6);
    GtkWidget *label = gtk_label_new(nullptr);
    const OwnedText markup(g_markup_printf_escaped("<b>%s</b>", title));
    gtk_label_set_markup(GTK_LABEL(label), markup.get());
    gtk_label_set_xalign(GTK_LABEL(label), 0);
    gtk_label_set_line_wrap(GTK_LABEL(label), true); // large letters need two lines

    // The view takes its own reference to the store, so the one held here can go at the end of the
    // function.
    const Ref store(gtk_list_store_new(3, G_TYPE_STRING, G_TYPE_STRING, GDK_TYPE_PIXBUF));
    GtkWidget *list = gtk_tree_view_new_with_model(GTK_TREE_MODEL(store.get()));
    gtk_widget_set_name(list, name);
    gtk_tree_view_set_headers_visible(GTK_TREE_VIEW(list), false);
    gtk_tree_view_insert_column_with_attributes(GTK_TREE_VIEW(list), -1, nullptr, gtk_cell_renderer_pixbuf_new(),
                                                "pixbuf", COLUMN_ICON, nullptr);
    GtkCellRenderer *text = gtk_cell_renderer_text_new();
    g_object_set(text, "ellipsize", PANGO_ELLIPSIZE_END, nullptr);
    gtk_tree_view_insert_column_with_attributes(GTK_TREE_VIEW(list), -1, nullptr, text, "text", COLUMN_NAME, nullptr);
    gtk_tree_view_set_search_column(GTK_TREE_VIEW(list), COLUMN_NAME);

    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    // The list never scrolls sideways; names that are too long are cut with an ellipsis instead.
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_NEVER, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_shadow_type(GTK_SCROLLED_WINDOW(scrolled), GTK_SHADOW_IN);
    gtk_container_add(GTK_CONTAINER(scrolled), list);

    gtk_box_pack_start(GTK_BOX(half), label, false, false, 0);
    gtk_box_pack_start(GTK_BOX(half), scrolled, true, true, 0);
    gtk_box_pack_start(GTK_BOX(half), button, false, false, 0);
    gtk_box_pack_start(GTK_BOX(row), half, true, true, 0);

    GtkTreeSelection *selection = gtk_tree_view_get_selection(GTK_TREE_VIEW(list));
    g_signal_connect(selection, "changed", G_CALLBACK(selection_changed), button);
    // The changed signal isn't sent for the initial state, so the button is disabled by hand until
    // a row is selected.
    gtk_widget_set_sensitive(button, false);
    return GTK_TREE_VIEW(list);
}

GtkWidget *launcher_chooser_new()
{
    auto *chooser = new Chooser;
    chooser->dialog = gtk_dialog_new_with_buttons("Panel buttons", nullptr, GtkDialogFlags(0), GTK_STOCK_OK,
                                                  GTK_RESPONSE_OK, GTK_STOCK_CANCEL, GTK_RESPONSE_CANCEL, nullptr);
    gtk_window_set_default_size(GTK_WINDOW(chooser->dialog), 640, 480);
    GtkWidget *buttons =
        gtk_widget_get_parent(gtk_dialog_get_widget_for_response(GTK_DIALOG(chooser->dialog), GTK_RESPONSE_OK));
    for (const char *margin : {"margin-start", "margin-end", "margin-bottom"})
        g_object_set(buttons, margin, 12, nullptr);
    // From here the dialog owns the chooser. The callbacks get it as a plain pointer, which is
    // valid for as long as the dialog exists.
    g_object_set_data_full(G_OBJECT(chooser->dialog), "chooser", chooser,
                           [](void *data) { delete static_cast<Chooser *>(data); });

    GtkWidget *row = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 12);
    gtk_box_set_homogeneous(GTK_BOX(row), true);
    gtk_container_set_border_width(GTK_CONTAINER(row), 12);
    gtk_box_pack_start(GTK_BOX(gtk_dialog_get_content_area(GTK_DIALOG(chooser->dialog))), row, true, true, 0);

    GtkWidget *add = gtk_button_new_from_stock(GTK_STOCK_ADD);
    GtkWidget *remove = gtk_button_new_from_stock(GTK_STOCK_REMOVE);
    gtk_widget_set_name(add, "add");
    gtk_widget_set_name(remove, "remove");
    chooser->available = make_list(row, "Available programs", "available", add);
    chooser->selected = make_list(row, "Selected programs", "selected", remove);
    gtk_tree_view_set_reorderable(chooser->selected, true);
    // Connected to run after the tree view's own drag handlers.
    g_signal_connect_after(chooser->selected, "drag-begin", G_CALLBACK(drag_began), chooser);
    g_signal_connect_after(chooser->selected, "drag-end", G_CALLBACK(drag_ended), chooser);
    // The order matters: the selected rows are copied from the available ones, so an empty first
    // list would leave the second empty too.
    fill_available(rows(chooser->available));
    fill_selected(rows(chooser->selected), rows(chooser->available));

    g_signal_connect(add, "clicked", G_CALLBACK(add_clicked), chooser);
    g_signal_connect(remove, "clicked", G_CALLBACK(remove_clicked), chooser);
    g_signal_connect(chooser->dialog, "response", G_CALLBACK(responded), chooser);
    // The dialog is returned without being shown; that is left to the caller, along with its
    // contents.
    return chooser->dialog;
}
