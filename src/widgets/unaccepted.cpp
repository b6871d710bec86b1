#include "widgets/unaccepted.h"

#include "base/own.h"
#include "widgets/fields.h"
#include "widgets/rolled_dialog.h"

#include <string>

static constexpr char GUARD[] = "has-changes";

void dialog_guard(GtkWindow *dialog, std::function<bool()> has_changes)
{
    g_object_set_data_full(G_OBJECT(dialog), GUARD, new std::function(std::move(has_changes)),
                           [](gpointer guard) { delete static_cast<std::function<bool()> *>(guard); });
}

void dialog_guard_text(GtkWindow *dialog, GtkTextView *text)
{
    const auto buffer = Ref<GtkTextBuffer>::share(gtk_text_view_get_buffer(text));
    gtk_text_buffer_set_modified(buffer.get(), false);
    dialog_guard(dialog, [buffer] { return bool(gtk_text_buffer_get_modified(buffer.get())); });
}

static void add_state(GtkWidget *widget, gpointer text)
{
    std::string &state = *static_cast<std::string *>(text);
    if (GTK_IS_ENTRY(widget)) {
        state += gtk_entry_get_text(GTK_ENTRY(widget));
    } else if (GTK_IS_TEXT_VIEW(widget)) {
        state += quadrel_textview_get_text(GTK_TEXT_VIEW(widget));
    } else if (GTK_IS_TOGGLE_BUTTON(widget)) {
        state += gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(widget)) ? '1' : '0';
    } else {
        if (GTK_IS_COMBO_BOX(widget))
            state += std::to_string(gtk_combo_box_get_active(GTK_COMBO_BOX(widget)));
        if (GTK_IS_CONTAINER(widget))
            gtk_container_forall(GTK_CONTAINER(widget), add_state, text);
        return;
    }
    state += '\n';
}

void dialog_guard_fields(GtkWindow *dialog)
{
    const auto state = [dialog] {
        std::string text;
        add_state(GTK_WIDGET(dialog), &text);
        return text;
    };
    dialog_guard(dialog, [state, before = state()] { return state() != before; });
}

static bool has_changes(GtkWindow *dialog)
{
    const auto *guard = static_cast<std::function<bool()> *>(g_object_get_data(G_OBJECT(dialog), GUARD));
    return guard && (*guard)();
}

GtkWindow *dialog_with_changes(GtkWindow *parent)
{
    const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
    for (const GList *link = windows.get(); link; link = link->next) {
        auto *dialog = GTK_WINDOW(link->data);
        if (gtk_window_get_transient_for(dialog) == parent && has_changes(dialog))
            return dialog;
    }
    return nullptr;
}

void dialog_accept(GtkWindow *dialog)
{
    dialog_unroll(GTK_WIDGET(dialog));
    GtkWidget *button = gtk_window_get_default_widget(dialog);
    if (button && gtk_widget_is_sensitive(button))
        gtk_button_clicked(GTK_BUTTON(button)); // to activate it would take its time
}
