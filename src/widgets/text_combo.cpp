/*
 * Joins an entry with a list of texts that opens below it. A row chosen by pointer or key goes
 * through row_chosen(), and typed text through entry_activated(). Both ask the handlers whether
 * they take it, while ov_combo_text_set_text() sets a text without asking. The list's selection
 * counts as a choice as soon as it changes, so code that merely moves it does so within quietly().
 * `taken` remembers the text last settled, by which ov_combo_text_finish() knows whether something
 * typed still waits. Handlers may destroy the combo, hence the references held and the checks of
 * `toplevel` after asking.
 */
#include "widgets/text_combo.h"

#include "widgets/pop_up.h"
#include "widgets/tree_rows.h"

#include <algorithm>
#include <cstring>

constexpr int MOST_ROWS_SHOWN = 20;

static GtkTreeSelection *selection_of(const OvComboText *combo)
{
    return gtk_tree_view_get_selection(GTK_TREE_VIEW(combo->list));
}

static std::string text_at(GtkTreeModel *model, GtkTreeIter *iter)
{
    char *text;
    gtk_tree_model_get(model, iter, 0, &text, -1);
    return OwnedText(text).get();
}

static GtkTreeModel *model_of(const OvComboText *combo)
{
    return gtk_tree_view_get_model(GTK_TREE_VIEW(combo->list));
}

static bool is_equal(const char *row, const char *text)
{
    return strcmp(row, text) == 0;
}

static void row_chosen(GtkTreeSelection *selection, OvComboText *combo);

// Changes the selection without choosing.
template <class Change>
static auto quietly(OvComboText *combo, Change &&change)
{
    GtkTreeSelection *selection = selection_of(combo);
    // Finds the handler by function and data, so both must be those that constructed() connects.
    // Blocks are counted, and calls may be nested.
    g_signal_handlers_block_by_func(selection, reinterpret_cast<gpointer>(row_chosen), combo);
    // The change has to return something, even if its caller has no use for it, because the value
    // is kept until the handler is unblocked.
    const auto result = change(selection);
    g_signal_handlers_unblock_by_func(selection, reinterpret_cast<gpointer>(row_chosen), combo);
    return result;
}

// Selects the first row that matches, or none, and gives its text.
static std::optional<std::string> select_match(OvComboText *combo, const char *text, OvComboTextStart start)
{
    GtkTreeModel *model = model_of(combo);
    GtkTreeIter iter;
    bool found = false;
    // Goes from the iterator's row to the end, and leaves the iterator on the row that matches.
    const auto search = [&](bool has_row) {
        while (has_row && !(found = combo->cmp_func(text_at(model, &iter).c_str(), text)))
            has_row = gtk_tree_model_iter_next(model, &iter);
    };
    // Of the rows 10, 12, 10 with the first one selected, a search for 10 gives row 0 with
    // OV_COMBO_TEXT_CURRENT. A start behind the selected row gives row 2.
    if (start != OV_COMBO_TEXT_FROM_TOP && gtk_tree_selection_get_selected(selection_of(combo), nullptr, &iter))
        search(start == OV_COMBO_TEXT_CURRENT || gtk_tree_model_iter_next(model, &iter));
    // Nothing from the start on, or no start: the search begins again at the top and so reaches
    // the rows above as well.
    if (!found)
        search(gtk_tree_model_get_iter_first(model, &iter));

    return quietly(combo, [&](GtkTreeSelection *selection) -> std::optional<std::string> {
        // Comes first, so that a text without a row leaves nothing selected.
        gtk_tree_selection_unselect_all(selection);
        if (!found)
            return std::nullopt;
        const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_model_get_path(model, &iter));
        // Moves the cursor along with the selection, so that the arrows go on from this row.
        gtk_tree_view_set_cursor(GTK_TREE_VIEW(combo->list), path.get(), nullptr, false);
        gtk_tree_view_scroll_to_cell(GTK_TREE_VIEW(combo->list), path.get(), nullptr, false, 0, 0);
        return text_at(model, &iter);
    });
}

// Without a handler the answer is yes.
template <class Slot>
static bool ask(OvComboText *combo, const char *signal, Slot slot, const void *what)
{
    const guint id = g_signal_lookup(signal, ov_combo_text_get_type());
    gboolean answer = true;
    // Without handlers, g_signal_emit() would set the answer to false, the default of its type.
    // The yes from above survives because nothing is emitted then.
    if (object_class<OvComboTextClass>(combo)->*slot || g_signal_has_handler_pending(combo, id, 0, true))
        g_signal_emit(combo, id, 0, what, &answer);
    return answer;
}

// ---- Choosing

static void row_chosen(GtkTreeSelection *selection, OvComboText *combo)
{
    const auto kept = Ref<OvComboText>::share(combo); // whoever is asked may destroy the combo
    // Tells list_released() that the press has led to a choice already, so the release doesn't
    // make a second one.
    combo->press_chose = true;
    combo->typed.forget(); // a list that was torn off stays open
    GtkTreeModel *model;
    GtkTreeIter iter;
    // A selection that became empty counts as the choice of an empty text.
    const std::string text = gtk_tree_selection_get_selected(selection, &model, &iter) ? text_at(model, &iter) : "";
    const std::string before = gtk_entry_get_text(GTK_ENTRY(combo->entry));
    // First, since whoever is asked may put another one there.
    gtk_entry_set_text(GTK_ENTRY(combo->entry), text.c_str());
    // "selection_changed" is asked first. A no there means that the handler has dealt with the
    // row: "entry_changed" isn't asked, and the text stays. After a yes, the answer to
    // "entry_changed" decides.
    const bool takes = !ask(combo, "selection_changed", &OvComboTextClass::selection_changed, selection) ||
                       ask(combo, "entry_changed", &OvComboTextClass::entry_changed, text.c_str());
    // A refused text gives way to the one before, unless a handler has put in its own. With "10"
    // in the entry and "12" refused, "10" comes back, but an "11" set by the handler stays. A null
    // toplevel means that the combo was destroyed, and its entry must not be touched.
    if (!takes && combo->toplevel && text == gtk_entry_get_text(GTK_ENTRY(combo->entry)))
        gtk_entry_set_text(GTK_ENTRY(combo->entry), before.c_str());
    if (combo->toplevel)
        combo->taken = gtk_entry_get_text(GTK_ENTRY(combo->entry));
    ov_combo_box_popup_hide(combo);
}

static gboolean list_pressed(GtkWidget *, GdkEventButton *, OvComboText *combo)
{
    // GTK selects a row between press and release, so the flag has to be cleared before that.
    combo->press_chose = false;
    return false;
}

// The selection says nothing when the row was selected before, or when the button was pressed outside the list.
static gboolean list_released(GtkWidget *list, const GdkEventButton *event, OvComboText *combo)
{
    auto *tree = GTK_TREE_VIEW(list);
    GtkTreePath *found;
    // The flag is read and cleared in one step. Where it was set, "changed" has done the work.
    // Events of other windows, such as the one of the headers, have coordinates that don't fit the
    // rows.
    if (!ov_combo_box_release_chooses(combo, event) || std::exchange(combo->press_chose, false) ||
        event->window != gtk_tree_view_get_bin_window(tree) ||
        !gtk_tree_view_get_path_at_pos(tree, int(event->x), int(event->y), &found, nullptr, nullptr, nullptr))
        return false;
    const Owned<GtkTreePath, gtk_tree_path_free> path(found);
    // A row that is selected already causes no "changed", so the choice is made directly. For
    // another row, setting the cursor selects it, and "changed" calls row_chosen(). Therefore this
    // isn't done quietly.
    if (gtk_tree_selection_path_is_selected(selection_of(combo), found))
        row_chosen(selection_of(combo), combo);
    else
        gtk_tree_view_set_cursor(tree, found, nullptr, false);
    return true;
}

static void entry_activated(GtkEntry *entry, OvComboText *combo);

// Whether what was typed into the list means the selected row. Of a font the beginning is enough, but 2 is no 20 where the entry
// takes a 2.
static bool means_row(const OvComboText *combo)
{
    const std::string &typed = combo->typed.text();
    GtkTreeModel *model;
    GtkTreeIter iter;
    if (!gtk_tree_selection_get_selected(selection_of(combo), &model, &iter))
        return false;
    const std::string row = text_at(model, &iter);
    // The row is meant when the entry can't be typed into, or when the text begins with no digit.
    // A number has to be the row's whole number: "7" doesn't mean "75%", since a digit follows,
    // but "75" does. If the row ends there, the character behind it is a null, which is no digit
    // either.
    return !gtk_widget_get_can_focus(combo->entry) || !g_ascii_isdigit(typed[0]) ||
           (row.starts_with(typed) && !g_ascii_isdigit(row[typed.size()])); // "75" is 75%
}

// Enter behind what was typed into the list. What the list doesn't have is meant for the entry.
static void typed_chosen(OvComboText *combo)
{
    if (means_row(combo))
        return row_chosen(selection_of(combo), combo);
    const std::string typed = combo->typed.text();
    const auto kept = Ref<OvComboText>::share(combo);
    ov_combo_box_popup_hide(combo);
    // An entry that can't have the focus takes no free text, so what was typed is dropped.
    if (!gtk_widget_get_can_focus(combo->entry))
        return;
    gtk_entry_set_text(GTK_ENTRY(combo->entry), typed.c_str());
    // From here on it is the same as Enter in the entry, handlers included.
    entry_activated(GTK_ENTRY(combo->entry), combo);
}

// Keys walk the list, or name a row; Enter or space chooses.
static gboolean list_key_pressed(GtkWidget *list, GdkEventKey *event, OvComboText *combo)
{
    // Moving through the rows mustn't choose them, so typed keys are handled quietly. If the text
    // typed so far doesn't mean the row that was found, the row loses its mark. Enter then hands
    // the text to the entry.
    if (quietly(combo, [&](GtkTreeSelection *selection) {
            const bool takes = combo->typed.takes(GTK_TREE_VIEW(list), event);
            if (takes && combo->typed.is_begun() && !means_row(combo))
                gtk_tree_selection_unselect_all(selection);
            return takes;
        }))
        return true;
    if (!pop_up_key_chooses(event)) {
        combo->typed.forget();
        // The list's own key handler is called directly here, so that the arrows move the
        // selection without choosing.
        return quietly(combo,
                       [&](GtkTreeSelection *) { return GTK_WIDGET_GET_CLASS(list)->key_press_event(list, event); });
    }
    // What was typed goes before the selection, because the selected row may be just a near match.
    if (combo->typed.is_begun())
        typed_chosen(combo);
    else if (gtk_tree_selection_count_selected_rows(selection_of(combo)) > 0)
        row_chosen(selection_of(combo), combo);
    else { // what the entry says isn't in the list
        ov_combo_box_popup_hide(combo);
        // Asks about the entry's text if it hasn't been taken yet.
        ov_combo_text_finish(combo);
    }
    return true;
}

// Without this, the arrows would lead from the entry to whatever is near by.
static gboolean entry_key_pressed(GtkWidget *, const GdkEventKey *event, OvComboText *combo)
{
    // Down opens the list. Up does nothing, but is held back as well.
    const bool is_down = event->keyval == GDK_KEY_Down || event->keyval == GDK_KEY_KP_Down;
    if (is_down)
        ov_combo_box_popup_display(combo);
    return is_down || event->keyval == GDK_KEY_Up || event->keyval == GDK_KEY_KP_Up;
}

static void entry_activated(GtkEntry *entry, OvComboText *combo)
{
    const auto kept = Ref<OvComboText>::share(combo);
    // Copied, as a handler may change the entry while it is asked.
    const std::string typed = gtk_entry_get_text(entry);
    // After a no, the typed text stays in the entry and `taken` stays as it was, so
    // ov_combo_text_finish() asks again if the two differ.
    if (!ask(combo, "entry_changed", &OvComboTextClass::entry_changed, typed.c_str()) || !combo->toplevel)
        return;
    const std::string text = gtk_entry_get_text(entry); // whoever was asked may have corrected it
    // Searching from the selected row on keeps that row if several match. This also settles the
    // text as taken.
    ov_combo_text_set_text(combo, text.c_str(), OV_COMBO_TEXT_CURRENT);
}

bool ov_combo_text_set_text(OvComboText *combo, const char *text, OvComboTextStart start)
{
    g_return_val_if_fail(IS_OV_COMBO_TEXT(combo), false);
    g_return_val_if_fail(text != nullptr, false);
    // The entry gets the row's own text, which can differ from the given one if cmp_func is less
    // strict than is_equal(). Without a match it gets the text as given, and the result is false.
    const std::optional<std::string> row = select_match(combo, text, start);
    gtk_entry_set_text(GTK_ENTRY(combo->entry), row ? row->c_str() : text);
    combo->taken = gtk_entry_get_text(GTK_ENTRY(combo->entry));
    return row.has_value();
}

void ov_combo_text_finish(OvComboText *combo)
{
    g_return_if_fail(IS_OV_COMBO_TEXT(combo));
    if (combo->taken != gtk_entry_get_text(GTK_ENTRY(combo->entry)))
        entry_activated(GTK_ENTRY(combo->entry), combo);
}

// ---- The list's window

// As high as the rows ask for, but not more than a screen holds, and as wide as the entry at least.
static void fit_list(OvComboBox *base, const GdkRectangle *monitor)
{
    auto *combo = static_cast<OvComboText *>(base);
    // Left from an earlier opening, these would spoil the first release or the first key.
    combo->press_chose = false;
    combo->typed.forget();
    const int border = int(gtk_container_get_border_width(GTK_CONTAINER(combo->scroll)));
    const int rows = gtk_tree_model_iter_n_children(model_of(combo), nullptr);
    GtkRequisition list;
    gtk_widget_get_preferred_size(combo->list, nullptr, &list);
    // GTK measures the rows of a tree view little by little, and a long list may at first ask for
    // too little. The height of one row times their number is the lower limit.
    list.height = std::max(list.height, rows * tree_view_row_height(GTK_TREE_VIEW(combo->list)));
    int height = list.height;
    if (rows > 0 && list.height > 0) {
        // Counts the rows that fit. 50 rows of 24 pixels are 1200 high; on a monitor of 1080
        // without a border, 1064 * 50 / 1200 gives 44, cut to 20, and the height becomes 480. With
        // 10 rows the result would also be 480, but the list's own 240 limits it. An empty list is
        // left out, as it would mean dividing by 0.
        const int fit = std::min((monitor->height - 2 * border - 16) * rows / list.height, MOST_ROWS_SHOWN);
        height = std::min(list.height * fit / rows, list.height);
    }
    const bool scrolls = height < list.height;
    int bar = 0;
    // The bar takes room beside the rows, so its width is added where the list scrolls.
    if (scrolls)
        gtk_widget_get_preferred_width(gtk_scrolled_window_get_vscrollbar(GTK_SCROLLED_WINDOW(combo->scroll)), nullptr,
                                       &bar);
    height += 2 * border + 4;
    const int width = std::max(list.width + bar, gtk_widget_get_allocated_width(combo->entry) + 2 * border);
    // Leaves 20 pixels of the monitor free in either direction, however long the texts or wide the
    // entry.
    gtk_widget_set_size_request(combo->scroll, std::min(width, monitor->width - 20),
                                std::min(height, monitor->height - 20));

    // The list shows what the entry says: keys may have left another row selected. Without a cursor it would select its first
    // row when it gets the focus.
    const bool has_match =
        bool(select_match(combo, gtk_entry_get_text(GTK_ENTRY(combo->entry)), OV_COMBO_TEXT_CURRENT));
    // Taking the focus may select a row, which must neither count as a choice nor stay when the
    // entry's text has no row.
    quietly(combo, [&](GtkTreeSelection *selection) {
        gtk_widget_grab_focus(combo->list);
        if (!has_match)
            gtk_tree_selection_unselect_all(selection);
        return has_match;
    });
}

static void constructed(GObject *object)
{
    object_parent_class<OvComboText, GObjectClass>()->constructed(object);
    auto *combo = reinterpret_cast<OvComboText *>(object);
    // Stands until ov_combo_text_new() puts in another one, which it can do because this runs
    // within g_object_new().
    combo->cmp_func = is_equal;
    combo->entry = gtk_entry_new();
    // The tree view holds its own reference, so the store goes when ov_combo_text_set_items() puts
    // another in its place.
    const Ref store(gtk_list_store_new(1, G_TYPE_STRING));
    combo->list = gtk_tree_view_new_with_model(GTK_TREE_MODEL(store.get()));
    gtk_tree_view_set_headers_visible(GTK_TREE_VIEW(combo->list), false);
    // Typed letters are for combo->typed, and GTK's search field would take them away.
    gtk_tree_view_set_enable_search(GTK_TREE_VIEW(combo->list), false);
    gtk_tree_view_append_column(
        GTK_TREE_VIEW(combo->list),
        gtk_tree_view_column_new_with_attributes(nullptr, gtk_cell_renderer_text_new(), "text", 0, nullptr));
    combo->scroll = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(combo->scroll), GTK_POLICY_NEVER, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_overlay_scrolling(GTK_SCROLLED_WINDOW(combo->scroll), false);
    gtk_container_add(GTK_CONTAINER(combo->scroll), combo->list);
    // The selection object belongs to the view and not to the model, so this connection outlasts a
    // change of the items.
    g_signal_connect(selection_of(combo), "changed", G_CALLBACK(row_chosen), combo);
    g_signal_connect(combo->list, "button-press-event", G_CALLBACK(list_pressed), combo);
    g_signal_connect(combo->list, "button-release-event", G_CALLBACK(list_released), combo);
    g_signal_connect(combo->list, "key-press-event", G_CALLBACK(list_key_pressed), combo);
    g_signal_connect(combo->entry, "activate", G_CALLBACK(entry_activated), combo);
    g_signal_connect(combo->entry, "key-press-event", G_CALLBACK(entry_key_pressed), combo);
    gtk_widget_show(combo->entry);
    ov_combo_box_construct(combo, combo->entry, combo->scroll);
}

// The windows go first: what happens to the list then is no choice.
static void destroy(GtkWidget *widget)
{
    auto *combo = reinterpret_cast<OvComboText *>(widget);
    // GTK may run this more than once. The list is null from the second time on, and there is
    // nothing left to disconnect.
    if (combo->list)
        g_signal_handlers_disconnect_by_func(selection_of(combo), reinterpret_cast<gpointer>(row_chosen), combo);
    combo->list = nullptr;
    object_parent_class<OvComboText, GtkWidgetClass>()->destroy(widget);
}

GType ov_combo_text_get_type()
{
    static const GType type = object_class_register<OvComboText, OvComboTextFields, OvComboTextClass>(
        "OvComboText", ov_combo_box_get_type(), [](OvComboTextClass *klass) {
            G_OBJECT_CLASS(klass)->constructed = constructed;
            GTK_WIDGET_CLASS(klass)->destroy = destroy;
            klass->fit_contents = fit_list;
            const auto question = [&](const char *name, guint slot) {
                // Without an accumulator, the handler that runs last gives the answer. That is the
                // one in the class slot if it is set, since the signal is run last.
                g_signal_new(name, G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, slot, nullptr, nullptr, nullptr,
                             G_TYPE_BOOLEAN, 1, G_TYPE_POINTER);
            };
            question("selection_changed", G_STRUCT_OFFSET(OvComboTextClass, selection_changed));
            question("entry_changed", G_STRUCT_OFFSET(OvComboTextClass, entry_changed));
        });
    return type;
}

GtkWidget *ov_combo_text_new(bool (*cmp_func)(const char *row, const char *text))
{
    auto *combo = static_cast<OvComboText *>(g_object_new(ov_combo_text_get_type(), nullptr));
    // It gets the row's text first and the wanted one second. Null leaves the exact comparison in
    // place.
    if (cmp_func)
        combo->cmp_func = cmp_func;
    return GTK_WIDGET(combo);
}

GtkWidget *ov_combo_text_glade_new()
{
    return ov_combo_text_new(nullptr);
}

GtkWidget *ov_combo_text_get_entry(OvComboText *combo)
{
    g_return_val_if_fail(IS_OV_COMBO_TEXT(combo), nullptr);
    return combo->entry;
}

void ov_combo_text_add_item(OvComboText *combo, const char *label)
{
    g_return_if_fail(IS_OV_COMBO_TEXT(combo));
    g_return_if_fail(label != nullptr);
    // Goes to the end of the store in use. If that was given by ov_combo_text_set_items(), the
    // other lists that show it get the row too.
    gtk_list_store_insert_with_values(GTK_LIST_STORE(model_of(combo)), nullptr, -1, 0, label, -1);
}

void ov_combo_text_set_items(OvComboText *combo, GtkListStore *items)
{
    g_return_if_fail(IS_OV_COMBO_TEXT(combo));
    // Another model empties the selection, which would otherwise count as a choice and clear the
    // entry. The entry keeps its text, and the matching row is looked up when a text is set or the
    // list opens.
    quietly(combo, [&](GtkTreeSelection *) {
        gtk_tree_view_set_model(GTK_TREE_VIEW(combo->list), GTK_TREE_MODEL(items));
        return true;
    });
}
