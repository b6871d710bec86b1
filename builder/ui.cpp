/*
 * Keeps open windows in step with the description and builds their widgets. A person's action
 * reaches a handler connected by on, which may change a record and ask for updates; run_updates
 * then calls the registered refresh functions through quietly. While quiet is above zero, the
 * wrapper that on installed drops signals, so setting a control does not look like a person's
 * change. Lists and choices are filled from the description's texts, converted by shown_text on
 * the way to the screen. Rows are identified by number, and a choice keeps the unconverted texts
 * beside it.
 */
#include "builder/ui.h"

#include "base/own.h"

#include <libintl.h>

GtkWidget *main_window;

// Refreshing

namespace
{

// Setting widget to null marks the entry as dead for loops that still hold it in a copied vector.
struct Update {
    GtkWidget *widget; // null once it was removed
    std::function<void()> refresh;
};

} // namespace

// Shared with the loops that run over them, because a refresh may remove entries.
static std::vector<std::shared_ptr<Update>> updates;
// A count and not a flag, because refreshes nest: choice_fill calls quietly inside a refresh, 1
// becomes 2 and then 1 again, and the handlers still rest.
static int quiet; // how many refreshes are going on

void add_update(GtkWidget *widget, std::function<void()> refresh)
{
    updates.push_back(std::make_shared<Update>(widget, std::move(refresh)));
    // GTK passes the dying widget as the first argument, which is all that remove_update takes.
    g_signal_connect(widget, "destroy", G_CALLBACK(remove_update), nullptr);
}

void remove_update(GtkWidget *widget)
{
    // The comma expression clears the pointer and yields true, so a running loop skips the entry
    // that is erased here.
    std::erase_if(updates, [&](auto &update) { return update->widget == widget && (update->widget = nullptr, true); });
}

template <class Condition>
static void run_updates(Condition wanted)
{
    // Runs over a copy, since refreshes may change the vector. An entry added meanwhile waits for
    // the next run, and the shared pointer keeps a function alive even when it destroys its own
    // widget.
    for (const auto &update : std::vector(updates))
        // A window that is closing has nothing to show any more, and its record may be gone.
        if (update->widget && wanted(update->widget) &&
            !gtk_widget_in_destruction(gtk_widget_get_toplevel(update->widget)))
            quietly(update->refresh);
}

void widget_update(GtkWidget *widget)
{
    run_updates([&](GtkWidget *other) { return other == widget; });
}

void update_all()
{
    run_updates([](GtkWidget *) { return true; });
}

void update_all_except(GtkWidget *widget)
{
    run_updates([&](GtkWidget *other) { return other != widget; });
}

void mark_changed()
{
    current_file->changed = true;
}

void on(gpointer object, const char *signal, std::function<void()> run)
{
    using Handler = std::function<void()>;
    // With G_CONNECT_SWAPPED the handler comes first among the arguments, so this function of one
    // parameter also fits signals that send more; the rest is ignored.
    const auto call = +[](Handler *handler) {
        if (!quiet)
            (*handler)();
    };
    const auto release = +[](void *handler, GClosure *) { delete static_cast<Handler *>(handler); };
    // The closure owns the function on the heap and frees it through release when the signal is
    // disconnected or the object goes.
    g_signal_connect_data(object, signal, G_CALLBACK(call), new Handler(std::move(run)), release, G_CONNECT_SWAPPED);
}

void quietly(const std::function<void()> &set)
{
    ++quiet;
    set();
    --quiet;
}

const char *translated(const char *text)
{
    // gettext answers an empty text with the header of the catalogue, so that case is returned
    // unchanged.
    return *text ? gettext(text) : text;
}

std::string shown_text(std::string_view text)
{
    if (g_utf8_validate(text.data(), gssize(text.size()), nullptr))
        return std::string(text);
    // Latin-1 gives every byte a meaning, so old texts can be converted whatever they hold: a lone
    // byte E9 becomes an e with an acute accent.
    const auto length = gssize(text.size());
    return OwnedText(g_convert(text.data(), length, "UTF-8", "ISO-8859-1", nullptr, nullptr, nullptr)).get();
}

// Windows

GtkWidget *window_new(const char *title)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_title(GTK_WINDOW(window), translated(title));
    gtk_container_set_border_width(GTK_CONTAINER(window), 5);
    return window;
}

int screen_width()
{
    GdkRectangle screen;
    // Measures the first monitor in application pixels: 1200 device pixels at a scale of 2 count
    // as 600.
    gdk_monitor_get_geometry(gdk_display_get_monitor(gdk_display_get_default(), 0), &screen);
    return screen.width;
}

GtkWidget *editor_new(RecordWindow &window, const char *what, const std::string &name)
{
    if (window.get()) {
        gtk_window_present(GTK_WINDOW(window.get()));
        return nullptr;
    }
    GtkWidget *editor = window_new("");
    const auto key_pressed = +[](GtkWindow *editor, GdkEventKey *event) -> gboolean {
        // Asks for closing as the title bar does, rather than destroying the window at once.
        if (event->keyval == GDK_KEY_Escape)
            gtk_window_close(editor);
        return event->keyval == GDK_KEY_Escape;
    };
    g_signal_connect_after(editor, "key-press-event", G_CALLBACK(key_pressed), nullptr); // unless a field wants it
    // Set before the renaming, because editor_rename finds the window through it.
    window.set(editor);
    editor_rename(window, what, name);
    return editor;
}

// No space is put between the two parts, so what has to end with its own. The name is not
// translated.
void editor_rename(const RecordWindow &window, const char *what, const std::string &name)
{
    if (window.get())
        gtk_window_set_title(GTK_WINDOW(window.get()), (translated(what) + shown_text(name)).c_str());
}

// Widgets

static GtkWidget *box_new(GtkOrientation orientation, int spacing, const std::vector<GtkWidget *> &widgets)
{
    GtkWidget *box = gtk_box_new(orientation, spacing);
    for (GtkWidget *widget : widgets)
        gtk_container_add(GTK_CONTAINER(box), widget);
    return box;
}

GtkWidget *column(int spacing, const std::vector<GtkWidget *> &widgets)
{
    return box_new(GTK_ORIENTATION_VERTICAL, spacing, widgets);
}

GtkWidget *row(int spacing, const std::vector<GtkWidget *> &widgets)
{
    return box_new(GTK_ORIENTATION_HORIZONTAL, spacing, widgets);
}

GtkWidget *even_row(int spacing, const std::vector<GtkWidget *> &widgets)
{
    GtkWidget *box = row(spacing, widgets);
    gtk_box_set_homogeneous(GTK_BOX(box), true);
    return box;
}

GtkWidget *grouped(const char *title, GtkWidget *inside)
{
    if (!title) {
        // Without a heading the contents get a margin of 12 on all sides and are returned
        // themselves; with one they are just indented at the start.
        for (const char *margin : {"margin-start", "margin-end", "margin-top", "margin-bottom"})
            g_object_set(inside, margin, 12, nullptr);
        return inside;
    }
    GtkWidget *heading = label_new(title);
    const Owned<PangoAttrList, pango_attr_list_unref> bold(pango_attr_list_new());
    pango_attr_list_insert(bold.get(), pango_attr_weight_new(PANGO_WEIGHT_BOLD));
    gtk_label_set_attributes(GTK_LABEL(heading), bold.get());
    gtk_widget_set_margin_start(inside, 12);
    return column(6, {heading, inside});
}

GtkWidget *scrolled(GtkWidget *inside, int width, int height)
{
    GtkWidget *scroller = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scroller), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_overlay_scrolling(GTK_SCROLLED_WINDOW(scroller), false); // a finger must hit the bar
    gtk_scrolled_window_set_shadow_type(GTK_SCROLLED_WINDOW(scroller), GTK_SHADOW_IN);
    gtk_widget_set_size_request(scroller, width, height);
    gtk_widget_set_hexpand(scroller, true);
    gtk_widget_set_vexpand(scroller, true);
    gtk_container_add(GTK_CONTAINER(scroller), inside);
    return scroller;
}

GtkWidget *label_new(const char *text)
{
    GtkWidget *label = gtk_label_new(translated(text));
    gtk_label_set_xalign(GTK_LABEL(label), 0);
    return label;
}

static constexpr int WIDEST_NAME = 30; // characters; the rest of a longer one is dots

void label_show(GtkWidget *label, std::string_view name)
{
    gtk_label_set_ellipsize(GTK_LABEL(label), PANGO_ELLIPSIZE_END);
    gtk_label_set_max_width_chars(GTK_LABEL(label), WIDEST_NAME);
    gtk_label_set_text(GTK_LABEL(label), shown_text(name).c_str());
}

GtkWidget *icon_label(const char *icon, const char *text)
{
    GtkWidget *box = row(6, {});
    gtk_container_set_border_width(GTK_CONTAINER(box), 2);
    if (icon) {
        const std::string name = std::string(icon) + "-symbolic"; // drawn in the colour of the text
        gtk_container_add(GTK_CONTAINER(box), gtk_image_new_from_icon_name(name.c_str(), GTK_ICON_SIZE_MENU));
    } else {
        gtk_widget_set_halign(box, GTK_ALIGN_CENTER);
    }
    if (text)
        gtk_container_add(GTK_CONTAINER(box), gtk_label_new_with_mnemonic(translated(text)));
    gtk_widget_show_all(box);
    return box;
}

GtkWidget *button_new(const char *icon, const char *text, std::function<void()> clicked)
{
    GtkWidget *button = gtk_button_new();
    gtk_container_add(GTK_CONTAINER(button), icon_label(icon, text));
    on(button, "clicked", std::move(clicked));
    return button;
}

GtkWidget *close_button_new(GtkWidget *window)
{
    GtkWidget *button = button_new("window-close", "_Close", [window] { gtk_widget_destroy(window); });
    // Expanding claims the height that is left over, and aligning to the end puts the button at
    // the bottom of it.
    gtk_widget_set_vexpand(button, true);
    gtk_widget_set_valign(button, GTK_ALIGN_END);
    return button;
}

GtkWidget *entry_new(const char *text)
{
    GtkWidget *entry = gtk_entry_new();
    g_object_set(entry, "truncate-multiline", true, nullptr);
    entry_show(entry, text);
    return entry;
}

void entry_show(GtkWidget *entry, std::string_view text)
{
    // Compared in its shown form, because the entry holds that: a Latin-1 text would otherwise
    // differ at each refresh.
    const std::string shown = shown_text(text);
    if (shown != gtk_entry_get_text(GTK_ENTRY(entry))) // setting it would move the cursor
        gtk_entry_set_text(GTK_ENTRY(entry), shown.c_str());
}

GtkWidget *text_new(bool editable)
{
    GtkWidget *view = gtk_text_view_new();
    gtk_text_view_set_editable(GTK_TEXT_VIEW(view), editable);
    gtk_text_view_set_monospace(GTK_TEXT_VIEW(view), true);
    gtk_text_view_set_wrap_mode(GTK_TEXT_VIEW(view), GTK_WRAP_WORD_CHAR);
    return view;
}

void text_show(GtkWidget *view, std::string_view text)
{
    gtk_text_buffer_set_text(gtk_text_view_get_buffer(GTK_TEXT_VIEW(view)), shown_text(text).c_str(), -1);
}

std::string text_typed(GtkWidget *view)
{
    GtkTextBuffer *buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(view));
    GtkTextIter begin, end;
    gtk_text_buffer_get_bounds(buffer, &begin, &end);
    return OwnedText(gtk_text_buffer_get_text(buffer, &begin, &end, true)).get();
}

// Lists

GtkWidget *list_with_options(const char *title, GtkWidget *list, const std::vector<GtkWidget *> &buttons)
{
    const int width = screen_width() < 600 ? 130 : 200; // it takes what room there is; large letters leave little
    return row(18, {grouped(title, scrolled(list, width, 100)), grouped("Options", column(5, buttons))});
}

GtkWidget *list_new(const std::vector<const char *> &titles)
{
    // One column for each text, and the background of the row.
    const int background = int(titles.size());
    // With two titles the store has columns 0 and 1 for the texts and 2 for the background.
    std::vector<GType> types(titles.size() + 1, G_TYPE_STRING);
    const Ref store(gtk_list_store_newv(int(types.size()), types.data()));
    GtkWidget *list = gtk_tree_view_new_with_model(GTK_TREE_MODEL(store.get()));
    gtk_tree_view_set_headers_visible(GTK_TREE_VIEW(list), titles[0] != nullptr);
    gtk_tree_selection_set_mode(gtk_tree_view_get_selection(GTK_TREE_VIEW(list)), GTK_SELECTION_BROWSE);
    for (size_t i = 0; i < titles.size(); ++i) {
        GtkCellRenderer *cell = gtk_cell_renderer_text_new();
        if (i == 0)
            g_object_set(cell, "ellipsize", PANGO_ELLIPSIZE_END, "max-width-chars", WIDEST_NAME, nullptr);
        // Binds the cell to the store: text i comes from column i, and a null background leaves
        // the row plain.
        GtkTreeViewColumn *column = gtk_tree_view_column_new_with_attributes(
            titles[i] ? translated(titles[i]) : "", cell, "text", int(i), "cell-background", background, nullptr);
        gtk_tree_view_column_set_expand(column, i == 0);
        gtk_tree_view_column_set_min_width(column, i ? -1 : 72); // four columns fit beside buttons on 480 pixels
        gtk_tree_view_append_column(GTK_TREE_VIEW(list), column);
    }
    return list;
}

// #ffcccc on white; in a dark theme it stays dark enough for the text.
static const char pale_red[] = "rgba(255,0,0,0.2)";

// Expects as many texts in a row as list_new had titles, because the background goes into the
// column after the last text.
void list_fill(GtkWidget *list, const std::vector<ListRow> &rows, int selected)
{
    // Rows are changed in place, so that the list stays where it was scrolled to.
    GtkTreeModel *model = gtk_tree_view_get_model(GTK_TREE_VIEW(list));
    GtkListStore *store = GTK_LIST_STORE(model);
    GtkTreeIter iter;
    // exists tells whether iter stands on an old row. With one old row and three new ones, the
    // first is overwritten and two are appended; with three old and one new, the loop at the end
    // removes two.
    bool exists = gtk_tree_model_get_iter_first(model, &iter);
    for (const ListRow &row : rows) {
        if (!exists)
            gtk_list_store_append(store, &iter);
        for (size_t i = 0; i < row.texts.size(); ++i)
            gtk_list_store_set(store, &iter, int(i), shown_text(row.texts[i]).c_str(), -1);
        gtk_list_store_set(store, &iter, int(row.texts.size()), row.marked ? pale_red : nullptr, -1);
        exists = exists && gtk_tree_model_iter_next(model, &iter);
    }
    while (exists)
        exists = gtk_list_store_remove(store, &iter);

    // Asking for row 5 of 3 gives 2, and an empty list gives -1, which clears the selection.
    selected = std::min(selected, int(rows.size()) - 1);
    if (selected < 0)
        gtk_tree_selection_unselect_all(gtk_tree_view_get_selection(GTK_TREE_VIEW(list)));
    else
        list_select(list, selected);
}

void list_select(GtkWidget *list, int row)
{
    const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_path_new_from_indices(row, -1));
    gtk_tree_view_set_cursor(GTK_TREE_VIEW(list), path.get(), nullptr, false); // scrolls no further than needed
}

void list_fill(GtkWidget *list, const std::vector<std::string> &names, int selected)
{
    std::vector<ListRow> rows;
    for (const std::string &name : names)
        rows.push_back({{name}});
    list_fill(list, rows, selected);
}

int list_selected(GtkWidget *list)
{
    GtkTreeModel *model;
    GtkTreeIter iter;
    if (!gtk_tree_selection_get_selected(gtk_tree_view_get_selection(GTK_TREE_VIEW(list)), &model, &iter))
        return -1;
    const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_model_get_path(model, &iter));
    // The list is flat, so the path has one number, which is the row.
    return gtk_tree_path_get_indices(path.get())[0];
}

// Choices

using Texts = std::vector<std::string>; // of the rows, as the description has them

// The combo box holds converted texts, from which the originals cannot be told, so these are kept
// apart. The choice must come from choice_new, which attaches them.
static Texts &choice_texts(GtkWidget *choice)
{
    return *static_cast<Texts *>(g_object_get_data(G_OBJECT(choice), "texts"));
}

GtkWidget *choice_new()
{
    GtkWidget *choice = gtk_combo_box_text_new();
    const Owned<GList, g_list_free> cells(gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(choice)));
    g_object_set(cells->data, "ellipsize", PANGO_ELLIPSIZE_END, "max-width-chars", WIDEST_NAME, nullptr);
    const auto release = [](void *texts) { delete static_cast<Texts *>(texts); };
    g_object_set_data_full(G_OBJECT(choice), "texts", new Texts, release);
    return choice;
}

std::string choice_text(GtkWidget *choice)
{
    const Texts &texts = choice_texts(choice);
    // Nothing chosen is -1, which as size_t exceeds the size of the vector and so yields an empty
    // text.
    const auto active = size_t(gtk_combo_box_get_active(GTK_COMBO_BOX(choice)));
    return active < texts.size() ? texts[active] : "";
}

void choice_fill(GtkWidget *choice, const std::vector<std::string> &texts, const std::string &current)
{
    Texts rows = texts;
    auto active = std::find(rows.begin(), rows.end(), current);
    // A current text that is missing goes to the end: for c beside a and b the rows become a, b, c
    // and the index 2. An empty one that is missing selects nothing.
    if (active == rows.end() && !current.empty())
        active = rows.insert(active, current);
    // Worked out before rows is moved away below.
    const int index = active == rows.end() ? -1 : int(active - rows.begin());
    quietly([&] {
        // Unchanged rows are left alone, and the comparison uses the original texts, as the
        // converted ones may coincide.
        if (rows != choice_texts(choice)) {
            gtk_combo_box_text_remove_all(GTK_COMBO_BOX_TEXT(choice));
            for (const std::string &text : rows)
                gtk_combo_box_text_append_text(GTK_COMBO_BOX_TEXT(choice), shown_text(text).c_str());
            choice_texts(choice) = std::move(rows);
        }
        gtk_combo_box_set_active(GTK_COMBO_BOX(choice), index);
    });
}
