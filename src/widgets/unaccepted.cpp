/*
 * Ties to a dialog a function that tells whether it holds changes and, optionally, one that stores
 * them. The changes are found by a text buffer's modified flag or by comparing the fields with an
 * earlier snapshot. Others then search the dialogs over a window for one with changes, and accept
 * it.
 */
#include "widgets/unaccepted.h"

#include "base/own.h"
#include "widgets/fields.h"
#include "widgets/rolled_dialog.h"

#include <string>

static constexpr char GUARD[] = "unaccepted";

namespace
{
struct Guard {
    std::function<bool()> has_changes;
    std::function<void()> accept;
};
} // namespace

void dialog_guard(GtkWindow *dialog, std::function<bool()> has_changes, std::function<void()> accept)
{
    // A dialog has one guard: setting another deletes the first, and the last is deleted with the
    // dialog.
    g_object_set_data_full(G_OBJECT(dialog), GUARD, new Guard{std::move(has_changes), std::move(accept)},
                           [](gpointer guard) { delete static_cast<Guard *>(guard); });
}

void dialog_guard_text(GtkWindow *dialog, GtkTextView *text)
{
    const auto buffer = Ref<GtkTextBuffer>::share(gtk_text_view_get_buffer(text));
    // What the buffer holds now counts as unchanged, so the text has to be filled in before.
    gtk_text_buffer_set_modified(buffer.get(), false);
    dialog_guard(dialog, [buffer] { return bool(gtk_text_buffer_get_modified(buffer.get())); });
}

// The texts of a list's rows.
static void add_rows(GtkTreeModel *rows, std::string &state)
{
    GtkTreeIter iter;
    for (bool more = rows && gtk_tree_model_get_iter_first(rows, &iter); more;
         more = gtk_tree_model_iter_next(rows, &iter))
        for (int column = 0; column < gtk_tree_model_get_n_columns(rows); ++column) {
            if (gtk_tree_model_get_column_type(rows, column) != G_TYPE_STRING)
                continue;
            char *text;
            gtk_tree_model_get(rows, &iter, column, &text, -1);
            const OwnedText owned(text);
            state += text ? text : "";
            // The line end keeps neighbours apart: "ab" and "" differ from "a" and "b". A null
            // text counts as an empty one.
            state += '\n';
        }
}

static void add_state(GtkWidget *widget, gpointer text)
{
    std::string &state = *static_cast<std::string *>(text);
    // Text views, toggle buttons and tree views are containers too, so they are tested before the
    // branch that descends into children.
    if (GTK_IS_ENTRY(widget)) {
        state += gtk_entry_get_text(GTK_ENTRY(widget));
    } else if (GTK_IS_TEXT_VIEW(widget)) {
        state += quadrel_textview_get_text(GTK_TEXT_VIEW(widget));
    } else if (GTK_IS_TOGGLE_BUTTON(widget)) {
        state += gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(widget)) ? '1' : '0';
    } else if (GTK_IS_TREE_VIEW(widget)) {
        add_rows(gtk_tree_view_get_model(GTK_TREE_VIEW(widget)), state);
    } else {
        // No return after this: a combo box is a container as well, and the entry inside it may
        // hold a text that no row has.
        if (GTK_IS_COMBO_BOX(widget))
            state += std::to_string(gtk_combo_box_get_active(GTK_COMBO_BOX(widget)));
        if (GTK_IS_CONTAINER(widget))
            gtk_container_forall(GTK_CONTAINER(widget), add_state, text);
        return;
    }
    state += '\n';
}

void dialog_guard_fields(GtkWindow *dialog, std::function<void()> accept)
{
    const auto state = [dialog] {
        std::string text;
        add_state(GTK_WIDGET(dialog), &text);
        return text;
    };
    dialog_guard(
        dialog, [state, before = state()] { return state() != before; }, std::move(accept));
}

static const Guard *guard_of(GtkWindow *dialog)
{
    return static_cast<const Guard *>(g_object_get_data(G_OBJECT(dialog), GUARD));
}

GtkWindow *dialog_with_changes(GtkWindow *parent)
{
    const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
    for (const GList *link = windows.get(); link; link = link->next) {
        auto *dialog = GTK_WINDOW(link->data);
        if (gtk_window_get_transient_for(dialog) != parent)
            continue;
        // Looks deeper before asking this dialog, so one without a guard doesn't hide a changed
        // one above it. If A stands over the window and B over A, both changed, B is the answer.
        if (GtkWindow *above = dialog_with_changes(dialog)) // whose text goes into this one
            return above;
        if (const Guard *guard = guard_of(dialog); guard && guard->has_changes())
            return dialog;
    }
    return nullptr;
}

void dialog_accept(GtkWindow *dialog)
{
    if (const Guard *guard = guard_of(dialog); guard && guard->accept)
        return std::function(guard->accept)(); // the guard ends with the dialog
    dialog_unroll(GTK_WIDGET(dialog));
    GtkWidget *button = gtk_window_get_default_widget(dialog);
    // With the button insensitive nothing is stored, and the dialog stays open.
    if (button && gtk_widget_is_sensitive(button))
        gtk_button_clicked(GTK_BUTTON(button)); // to activate it would take its time
}
