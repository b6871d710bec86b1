/*
 * Lets a person choose a range and the columns or rows to sort it by, then hands the sort to
 * cmd_sort. The range text is parsed into a SortTable, and the list on screen is drawn from the
 * key vector: edits change the vector first and then redraw through show_keys(). Dragging goes the
 * other way, since GTK moves the rows and the vector is read back from them. On opening, the
 * fields are filled before their own signals are connected, so the first updates are called by
 * hand.
 */
#include "base/text.h"
#include "core/command/cmd_sort.h"
#include "core/formula/range_text.h"
#include "core/prefs/prefs.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sort.h"
#include "core/value/cell_name.h"
#include "core/workbook/selection.h"
#include "dialogs/window_dialog.h"
#include "tools/sort_keys.h"
#include "tools/tools.h"
#include "widgets/cell_renderers.h"
#include "widgets/fields.h"
#include "widgets/popup_menu.h"
#include "widgets/tree_rows.h"

#include <gdk/gdkkeysyms.h>
#include <glib/gi18n-lib.h>

#include <algorithm>

namespace
{

struct Key {
    int index; // of the column or row on the sheet
    bool descending, case_sensitive;

    bool operator==(const Key &) const = default;
};

struct SortDialog : WindowDialog {
    QdlExprEntry *range = nullptr, *added = nullptr;
    // Starts without a value so that the first range_changed() sees a difference even when the
    // entry is empty.
    std::optional<std::string> range_text; // as it was read last
    std::optional<SortTable> table;        // none while the entry holds no range
    std::vector<Key> keys;                 // the most important one first
    std::vector<Key> proposed;             // as the dialog began with them
    bool updating = false;                 // the dialog itself changes its fields
    bool has_chosen_header = false;        // a person said whether there is one

    void range_changed();
    void table_changed();
    void header_changed();
    void selection_changed();
    void add_typed()
    {
        if (take_typed())
            qdl_expr_entry_grab_focus(added, false); // for the next one
    }
    void accept();
    void clear();
    void remove();
    void move_up() { move(-1); }
    void move_down() { move(1); }
    void rows_were_dragged();

    void move(int by);
    void add(int index);
    bool has_typed() const { return *qdl_expr_entry_get_text(added); }
    std::vector<int> typed_keys() const; // none when nothing in the table is meant
    bool take_typed();                   // false then
    bool has(int index) const { return std::ranges::find(keys, index, &Key::index) != keys.end(); }
    void show_keys(int selected);
    void update_ok();
    void popup_menu(const GdkEvent *event);
    void fill_menu(GtkMenuShell *menu, int first, int last);
    int selected() const { return tree_selection_get_row(gtk_tree_view_get_selection(view())); }
    GtkTreeView *view() const { return GTK_TREE_VIEW(widget("sort_list")); }
};

// The order must match the types given to gtk_list_store_new in build_list(). PLACE is not
// displayed: it holds the position of the row's key in keys, which is how a dragged row finds its
// key again.
enum Column { HEADER, NAME, DESCENDING, ARROW, CASE, PLACE, COLUMN_COUNT };

} // namespace

// ---- The list

static Ref<GdkPixbuf> arrow(GtkWidget *widget, bool descending)
{
    const Ref info(gtk_icon_theme_lookup_icon(
        gtk_icon_theme_get_default(), descending ? "view-sort-descending-symbolic" : "view-sort-ascending-symbolic", 16,
        GtkIconLookupFlags(0)));
    return Ref(info ? gtk_icon_info_load_symbolic_for_context(info.get(), gtk_widget_get_style_context(widget), nullptr,
                                                              nullptr)
                    : nullptr);
}

// Redraws the whole list from keys, then selects the given row; a number outside the list, such as
// -1, or 0 with no keys, selects nothing. The rows read *table, which works because
// table_changed() empties keys whenever it drops the table.
void SortDialog::show_keys(int selected)
{
    updating = true;
    auto *store = GTK_LIST_STORE(gtk_tree_view_get_model(view()));
    // Clearing emits row-deleted for the rows as they go. Without the flag, rows_were_dragged()
    // would take the half-emptied list for a new order and overwrite keys.
    gtk_list_store_clear(store);
    for (size_t i = 0; i < keys.size(); ++i)
        gtk_list_store_insert_with_values(store, nullptr, -1, HEADER, sort_key_header(*table, keys[i].index).c_str(),
                                          NAME, sort_key_name(*table, keys[i].index, false).c_str(), DESCENDING,
                                          keys[i].descending, ARROW, arrow(dialog, keys[i].descending).get(), CASE,
                                          keys[i].case_sensitive, PLACE, int(i), -1);
    updating = false;
    if (selected >= 0 && selected < int(keys.size()))
        tree_view_select_row(view(), selected);
    // Called directly because signals were ignored during the refill, and the buttons also depend
    // on how many keys there are.
    selection_changed();
    update_ok();
}

void SortDialog::selection_changed()
{
    if (updating)
        return;
    const int at = selected();
    gtk_widget_set_sensitive(widget("up_button"), at > 0);
    gtk_widget_set_sensitive(widget("down_button"), at >= 0 && at < int(keys.size()) - 1);
    gtk_widget_set_sensitive(widget("delete_button"), at >= 0);
    gtk_widget_set_sensitive(widget("clear_button"), !keys.empty());
}

void SortDialog::update_ok()
{
    gtk_widget_set_sensitive(widget("add_button"), bool(table));
    // Text still waiting in the entry counts as a key, since accept() takes it in first. A single
    // line has no order to change. The table is tested before lines() is asked.
    gtk_widget_set_sensitive(widget("ok_button"), table && (!keys.empty() || has_typed()) && table->lines() > 1);
}

void SortDialog::move(int by)
{
    const int at = selected(), to = at + by;
    if (at < 0 || to < 0 || to >= int(keys.size()))
        return;
    std::swap(keys[size_t(at)], keys[size_t(to)]);
    show_keys(to);
}

void SortDialog::remove()
{
    const int at = selected();
    if (at < 0)
        return;
    keys.erase(keys.begin() + at);
    // Selects the key that moves up into the gap, or the new last one: of three keys, removing row
    // 2 gives min(2, 1) = 1, and removing an only key gives -1, no selection.
    show_keys(std::min(at, int(keys.size()) - 1));
}

void SortDialog::clear()
{
    keys.clear();
    show_keys(-1);
}

// GTK carries out a drag by inserting a copy of the row and then deleting the original, so
// row-deleted marks the moment when the list is complete in its new order.
void SortDialog::rows_were_dragged()
{
    if (updating)
        return;
    std::vector<Key> moved;
    GtkTreeIter iter;
    GtkTreeModel *model = gtk_tree_view_get_model(view());
    for (bool more = gtk_tree_model_get_iter_first(model, &iter); more; more = gtk_tree_model_iter_next(model, &iter)) {
        int place;
        gtk_tree_model_get(model, &iter, PLACE, &place, -1);
        // PLACE still tells the old position: if the last of A, B, C was dragged to the top, the
        // rows read 2, 0, 1 and moved becomes C, A, B. The old vector must stay untouched until
        // the loop ends.
        moved.push_back(keys[size_t(place)]);
        // Renumbered at once, or the next drag would look up keys by outdated positions.
        gtk_list_store_set(GTK_LIST_STORE(model), &iter, PLACE, int(moved.size()) - 1, -1);
    }
    keys = std::move(moved);
    selection_changed();
}

// ---- Adding keys

void SortDialog::add(int index)
{
    if (!has(index))
        keys.push_back({index, !qdl_app_prefs->sort_default_ascending, qdl_app_prefs->sort_default_by_case});
}

// Offers the keys between first and last that are not chosen yet. When there are many, items open
// submenus, which this same method fills with a narrower span.
void SortDialog::fill_menu(GtkMenuShell *menu, int first, int last)
{
    std::vector<int> left = table->keys(first, last);
    std::erase_if(left, [&](int index) { return has(index); });
    const std::vector<SortKeyMenu> rows = sort_key_menu(left);
    for (const auto &[from, to] : rows) {
        std::string label = sort_key_name(*table, from, true);
        if (from != to)
            label = text_printf(_("%s to %s"), sort_key_name(*table, from, false).c_str(),
                                sort_key_name(*table, to, false).c_str());
        GtkWidget *item = gtk_menu_item_new_with_label(label.c_str());
        g_object_set_data(G_OBJECT(item), "first", GINT_TO_POINTER(from));
        g_object_set_data(G_OBJECT(item), "last", GINT_TO_POINTER(to));
        gtk_menu_shell_append(menu, item);
        if (from == to) {
            static constexpr auto chosen = +[](GtkWidget *item, SortDialog *dialog) {
                dialog->add(GPOINTER_TO_INT(g_object_get_data(G_OBJECT(item), "first")));
                if (dialog->typed_keys().empty()) // the menu had asked what it means
                    qdl_expr_entry_load_from_text(dialog->added, "");
                dialog->show_keys(int(dialog->keys.size()) - 1);
            };
            g_signal_connect(item, "activate", G_CALLBACK(chosen), this);
        } else {
            // Filled when it is about to open: there may be as many rows as a sheet has.
            static constexpr auto selected = +[](GtkWidget *item, SortDialog *dialog) {
                auto *submenu = GTK_MENU_SHELL(gtk_menu_item_get_submenu(GTK_MENU_ITEM(item)));
                // The signal comes again whenever the item is selected anew, so a submenu that has
                // items was filled before.
                if (const Owned<GList, g_list_free> rows(gtk_container_get_children(GTK_CONTAINER(submenu))); rows)
                    return;
                dialog->fill_menu(submenu, GPOINTER_TO_INT(g_object_get_data(G_OBJECT(item), "first")),
                                  GPOINTER_TO_INT(g_object_get_data(G_OBJECT(item), "last")));
                gtk_widget_show_all(GTK_WIDGET(submenu));
            };
            gtk_menu_item_set_submenu(GTK_MENU_ITEM(item), gtk_menu_new());
            g_signal_connect(item, "select", G_CALLBACK(selected), this);
        }
    }
    if (rows.empty()) {
        GtkWidget *none =
            gtk_menu_item_new_with_label(table->is_cols ? _("no available column") : _("no available row"));
        gtk_widget_set_sensitive(none, false);
        gtk_menu_shell_append(menu, none);
    }
}

void SortDialog::popup_menu(const GdkEvent *event)
{
    if (!table)
        return;
    GtkWidget *menu = gtk_menu_new();
    fill_menu(GTK_MENU_SHELL(menu), table->first(), table->last());
    gtk_widget_show_all(menu);
    gtk_menu_attach_to_widget(GTK_MENU(menu), widget("add_button"), nullptr); // it ends with the dialog
    quadrel_popup_menu(GTK_MENU(menu), event);
}

// A column or row of the table; otherwise a heading; otherwise cells or a name, which may stand for anything. Of a
// whole sheet, "ID" is a column far beyond the list, too: one without a heading gives way to the heading that reads so.
std::vector<int> SortDialog::typed_keys() const
{
    const OwnedText text(g_strstrip(g_strdup(qdl_expr_entry_get_text(added))));
    int index;
    bool relative;
    const char *end = (table->is_cols ? col_parse : row_parse)(text.get(), &index, &relative);
    const std::optional<int> headed = sort_key_headed(*table, text.get());
    // In a table over columns B to D, C names a key directly, while F falls outside and is tried
    // as a heading next. Asking keys() instead of returning the index leaves out a row that a
    // filter hides.
    if (end && !*end && index >= table->first() && index <= table->last() &&
        (!headed || !sort_key_header(*table, index).empty()))
        return table->keys(index, index);
    if (headed)
        return {*headed};
    const OwnedValue value(qdl_expr_entry_parse_as_value(added, table->sheet));
    const Sheet *named = value ? value->v_range.a.sheet : nullptr;
    Range cells;
    // range_init_value fills cells inside this condition, so the tests must stay in this order.
    // Another sheet, or cells wholly outside the table, mean no key.
    if (!value || (named && named != table->sheet) ||
        !range_overlap(range_normalize(range_init_value(&cells, value.get())), &table->range))
        return {};
    // Cells that reach beyond the table are cut to it: with table B2:D10 and columns as keys,
    // C5:F7 becomes C5:D7 and gives columns C and D.
    range_intersection(&cells, &cells, &table->range);
    return table->is_cols ? table->keys(cells.start.col, cells.end.col) : table->keys(cells.start.row, cells.end.row);
}

bool SortDialog::take_typed()
{
    if (!table)
        return false;
    const std::vector<int> typed = typed_keys();
    if (typed.empty()) {
        const Owned<GdkEvent, gdk_event_free> event(gtk_get_current_event());
        popup_menu(event.get());
        return false;
    }
    if (keys == proposed) // whoever says by what to sort has no use for the proposal
        keys.clear();
    // Otherwise a typed key could be lost: with column A proposed, typing A makes keys equal to
    // the proposal again, and typing B next would throw A away.
    proposed.clear();
    for (const int index : typed)
        add(index);
    qdl_expr_entry_load_from_text(added, "");
    show_keys(int(keys.size()) - 1);
    return true;
}

// ---- The range

void SortDialog::table_changed()
{
    Sheet *shown = wbcg_cur_sheet(wbcg);
    const OwnedValue value(qdl_expr_entry_parse_as_value(range, shown));
    // Keys hold indices chosen for the old table, so they go with it and a new proposal is made
    // below.
    table.reset();
    keys.clear();
    Range r;
    if (value && range_init_value(&r, value.get())) {
        range_normalize(&r);
        Sheet *named = value->v_range.a.sheet;
        table = {named ? named : shown, r, !is_active("cell_sort_row_rb"), is_active("cell_sort_header_check")};
        if (table->is_cols)
            table->range = sort_table(table->sheet, r);
        std::vector<int> first = table->keys(table->first(), table->last());
        // Only ever shortens the list: with a preference of 3, five columns give three keys and
        // two columns give two. A negative preference counts as 0.
        first.resize(std::min(first.size(), size_t(std::max(0, qdl_app_prefs->sort_dialog_max_initial_clauses))));
        for (const int index : first)
            add(index);
    }
    ends_with(table ? table->sheet : shown);
    proposed = keys;
    show_keys(0);
    if (!table || has_chosen_header)
        return;
    // What looks like a heading stays where it is, until a person says otherwise.
    set_active("cell_sort_header_check", table->heading_lines() > 0);
    // The toggle above can run header_changed(), which passes the state on to the table but also
    // records a person's choice; this was only a guess.
    has_chosen_header = false;
}

void SortDialog::range_changed()
{
    if (const std::string text = qdl_expr_entry_get_text(range); std::exchange(range_text, text) == text)
        return; // the keys stay as a person has chosen them
    table_changed();
}

void SortDialog::header_changed()
{
    // The keys stay as they are, since a heading changes only where body() begins. That does
    // change lines(), so OK has to be judged again at the end.
    const bool has_header = is_active("cell_sort_header_check");
    has_chosen_header = true;
    if (table)
        table->has_header = has_header;
    gtk_tree_view_column_set_visible(gtk_tree_view_get_column(view(), 0), has_header);
    update_ok();
}

void SortDialog::accept()
{
    if (has_typed() && !take_typed())
        return;
    SortData data = {table->sheet, table->body(), {}, table->is_cols, is_active("retain_format_button")};
    // Clauses count from the start of the table, while keys hold sheet indices: in columns C to F,
    // a key on column E becomes 4 - 2 = 2.
    for (const Key &key : keys)
        data.clauses.push_back({key.index - table->first(), key.descending, key.case_sensitive});
    // The window and the data are in locals by now, so nothing here reads the dialog after
    // close().
    WorkbookControlGUI *window = wbcg;
    close();
    (void)cmd_sort(window, std::move(data));
}

// ---- Opening

static gboolean list_key(GtkWidget *, GdkEventKey *event, SortDialog *dialog)
{
    const bool control = event->state & GDK_CONTROL_MASK;
    // With Control the key moves, otherwise the selection does, stopping at the ends. The test for
    // an empty list is needed because std::clamp is undefined when its upper bound, then -1, lies
    // below the lower. Returning true keeps the tree view from handling the key as well.
    const auto step = [&](int by) {
        if (control)
            dialog->move(by);
        else if (!dialog->keys.empty())
            dialog->show_keys(std::clamp(dialog->selected() + by, 0, int(dialog->keys.size()) - 1));
        return true;
    };
    switch (event->keyval) {
    case GDK_KEY_Up:
    case GDK_KEY_KP_Up:
        return step(-1);
    case GDK_KEY_Down:
    case GDK_KEY_KP_Down:
        return step(1);
    case GDK_KEY_Delete:
    case GDK_KEY_KP_Delete:
        dialog->remove();
        return true;
    default:
        return false;
    }
}

static gboolean list_pressed(GtkWidget *, GdkEventButton *event, SortDialog *dialog)
{
    if (event->button != 3)
        return false;
    dialog->popup_menu(reinterpret_cast<GdkEvent *>(event));
    return true;
}

template <bool Key::*flag>
static void add_toggle(SortDialog *dialog, GtkCellRenderer *renderer)
{
    static constexpr auto toggled = +[](void *, const char *path, SortDialog *dialog) {
        // In a flat list the path is just the row number, and rows stand in the order of keys, so
        // it indexes keys directly. The store changes only through show_keys(), which also renews
        // the arrow.
        const int row = atoi(path);
        dialog->keys[size_t(row)].*flag ^= true;
        dialog->show_keys(row);
    };
    g_signal_connect(renderer, "toggled", G_CALLBACK(toggled), dialog);
}

static void build_list(SortDialog *dialog)
{
    const Ref store(gtk_list_store_new(COLUMN_COUNT, G_TYPE_STRING, G_TYPE_STRING, G_TYPE_BOOLEAN, GDK_TYPE_PIXBUF,
                                       G_TYPE_BOOLEAN, G_TYPE_INT));
    GtkTreeView *view = dialog->view();
    gtk_tree_view_set_model(view, GTK_TREE_MODEL(store.get()));
    gtk_tree_view_set_reorderable(view, true);
    gtk_tree_selection_set_mode(gtk_tree_view_get_selection(view), GTK_SELECTION_BROWSE);
    const auto append = [&](const char *title, GtkCellRenderer *renderer, const char *attribute, int column) {
        GtkTreeViewColumn *added =
            gtk_tree_view_column_new_with_attributes(title, renderer, attribute, column, nullptr);
        gtk_tree_view_append_column(view, added);
        return added;
    };
    // header_changed() shows and hides this one as column 0, so it has to be appended first.
    append(_("Header"), gtk_cell_renderer_text_new(), "text", HEADER);
    gtk_tree_view_column_set_expand(append(_("Row/Column"), gtk_cell_renderer_text_new(), "text", NAME), true);
    GtkCellRenderer *direction = quadrel_cell_renderer_toggle_new(), *by_case = gtk_cell_renderer_toggle_new();
    gtk_tree_view_column_add_attribute(append("", direction, "active", DESCENDING), direction, "pixbuf", ARROW);
    append(_("Case Sensitive"), by_case, "active", CASE);
    add_toggle<&Key::descending>(dialog, direction);
    add_toggle<&Key::case_sensitive>(dialog, by_case);
    g_signal_connect(view, "key-press-event", G_CALLBACK(list_key), dialog);
    g_signal_connect(view, "button-press-event", G_CALLBACK(list_pressed), dialog);
    dialog->on<&SortDialog::rows_were_dragged>(store.get(), "row-deleted");
    dialog->on<&SortDialog::selection_changed>(gtk_tree_view_get_selection(view), "changed");
}

static QdlExprEntry *add_entry(SortDialog *dialog, const char *grid)
{
    GtkWidget *entry = qdl_expr_entry_new(dialog->wbcg, true);
    qdl_expr_entry_set_flags(QDL_EXPR_ENTRY(entry), QDL_EE_SINGLE_RANGE | QDL_EE_OWN_WORKBOOK, QDL_EE_MASK);
    gtk_widget_set_hexpand(entry, true);
    gtk_grid_attach(GTK_GRID(dialog->widget(grid)), entry, 1, 0, 1, 1);
    quadrel_editable_enters(dialog->window(), GTK_WIDGET(qdl_expr_entry_get_entry(QDL_EXPR_ENTRY(entry))));
    return QDL_EXPR_ENTRY(entry);
}

void dialog_cell_sort(WorkbookControlGUI *wbcg)
{
    auto *dialog =
        window_dialog_new<SortDialog>(wbcg, {"cell-sort-dialog", "cell-sort.ui", "CellSort", "sect-data-modify"});
    if (!dialog)
        return;
    // Both entries and the list must exist before range_changed() below: it reads the first entry,
    // fills the list and asks the second for typed text.
    dialog->range = add_entry(dialog, "cell_sort_options_table");
    dialog->added = add_entry(dialog, "cell_sort_spec_table");
    build_list(dialog);
    dialog->set_active("retain_format_button", qdl_app_prefs->sort_default_retain_formats);
    const Range *selection = selection_first_range(wb_control_cur_sheet_view(wbcg), nullptr, nullptr);
    const bool has_range = selection && !range_is_singleton(selection); // the cursor alone is no table
    if (has_range) {
        // Three columns by ten rows get columns as keys, five columns by three rows get rows as
        // keys; a square counts as wide.
        const int cols = range_width(selection), rows = range_height(selection);
        // Several whole rows are what a person wants in order.
        const bool is_wide = rows == 1 || (cols >= rows && !range_is_full(selection, true));
        dialog->set_active(is_wide ? "cell_sort_row_rb" : "cell_sort_col_rb", true);
        qdl_expr_entry_load_from_range(dialog->range, wbcg_cur_sheet(wbcg), selection);
    }
    // Nothing is connected to these fields yet, so both updates run by hand. header_changed()
    // comes second because it copies the guess made by range_changed() into the table; the choice
    // it records is undone right after.
    dialog->range_changed();
    dialog->header_changed();
    dialog->has_chosen_header = false;

    static constexpr auto changed = +[](void *, SortDialog *dialog) { dialog->range_changed(); };
    g_signal_connect(dialog->range, "changed", G_CALLBACK(changed), dialog);
    static constexpr auto typed = +[](void *, SortDialog *dialog) { dialog->update_ok(); };
    g_signal_connect(dialog->added, "changed", G_CALLBACK(typed), dialog);
    // Goes straight to table_changed(), since the range text is the same and range_changed() would
    // stop there. The state of this button alone decides between columns and rows, so the other
    // one needs no handler.
    dialog->on<&SortDialog::table_changed>(dialog->widget("cell_sort_row_rb"), "toggled");
    dialog->on<&SortDialog::header_changed>(dialog->widget("cell_sort_header_check"), "toggled");
    dialog->clicked<&SortDialog::move_up>("up_button");
    dialog->clicked<&SortDialog::move_down>("down_button");
    dialog->clicked<&SortDialog::remove>("delete_button");
    dialog->clicked<&SortDialog::clear>("clear_button");
    dialog->clicked<&SortDialog::add_typed>("add_button");
    dialog->clicked<&SortDialog::accept>("ok_button");
    dialog->show();
    // It had the focus for a moment.
    gtk_editable_select_region(GTK_EDITABLE(qdl_expr_entry_get_entry(dialog->range)), 0, 0);
    qdl_expr_entry_grab_focus(has_range ? dialog->added : dialog->range, false);
}
