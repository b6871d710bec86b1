/*
 * Builds the modal windows in which a person reads a message, picks an answer or types a text.
 * These functions return once the window is shown, so what was chosen arrives later through
 * callbacks. dialog_new() makes the bare window; show_box(), show_entries() or report_box() fills
 * and shows it. Buttons that give an answer go through answer(), which runs the callback and then
 * destroys the window. What is typed into name_dialog() must pass check_name() before its caller
 * gets it.
 */
#include "builder/dialogs.h"

#include "base/own.h"

#include <cstring>

// A modal window over the one that `parent` is in, or over the main window.
static GtkWidget *dialog_new(GtkWidget *parent, const char *title, void (*escape)(GtkWindow *) = gtk_window_close)
{
    GtkWidget *dialog = window_new(title);
    gtk_window_set_type_hint(GTK_WINDOW(dialog), GDK_WINDOW_TYPE_HINT_DIALOG);
    gtk_window_set_modal(GTK_WINDOW(dialog), true);
    gtk_window_set_position(GTK_WINDOW(dialog), GTK_WIN_POS_CENTER_ON_PARENT);
    if (parent) {
        gtk_window_set_transient_for(GTK_WINDOW(dialog), GTK_WINDOW(gtk_widget_get_toplevel(parent)));
        gtk_window_set_destroy_with_parent(GTK_WINDOW(dialog), true);
    } else if (main_window) {
        gtk_window_set_transient_for(GTK_WINDOW(dialog), GTK_WINDOW(main_window));
    }
    const auto key_pressed = +[](GtkWidget *window, GdkEventKey *event, void *escape) -> gboolean {
        if (event->keyval != GDK_KEY_Escape)
            return false;
        reinterpret_cast<void (*)(GtkWindow *)>(escape)(GTK_WINDOW(window));
        return true;
    };
    g_signal_connect(dialog, "key-press-event", G_CALLBACK(key_pressed), reinterpret_cast<void *>(escape));
    return dialog;
}

static void answer(GtkWidget *dialog, const std::function<void()> &action)
{
    const auto held = Ref<GtkWidget>::share(dialog); // the action may close it already
    // The action comes first because the callbacks of the entry dialogs read their text from
    // widgets that the next line destroys.
    action();
    gtk_widget_destroy(dialog);
}

static GtkWidget *dialog_button(const char *icon, const char *text, std::function<void()> clicked)
{
    GtkWidget *button = button_new(icon, text, std::move(clicked));
    gtk_widget_set_halign(gtk_bin_get_child(GTK_BIN(button)), GTK_ALIGN_CENTER);
    gtk_widget_set_size_request(button, 100, 30);
    return button;
}

// A window that says something above a row of buttons, one of which has the focus.
static void show_box(GtkWidget *box, const char *icon, const char *text, const std::vector<GtkWidget *> &buttons,
                     size_t focused = 0)
{
    GtkWidget *label = label_new(text);
    gtk_label_set_line_wrap(GTK_LABEL(label), true);
    gtk_label_set_max_width_chars(GTK_LABEL(label), 60);
    GtkWidget *image = gtk_image_new_from_icon_name(icon, GTK_ICON_SIZE_DIALOG);
    gtk_image_set_pixel_size(GTK_IMAGE(image), 32);
    GtkWidget *message = row(10, {image, label});
    GtkWidget *answers = even_row(10, buttons);
    gtk_widget_set_halign(answers, GTK_ALIGN_CENTER);
    gtk_container_add(GTK_CONTAINER(box), grouped(nullptr, column(10, {message, answers})));
    gtk_window_set_resizable(GTK_WINDOW(box), false);
    // Done once the buttons are inside the window, which is what keeps the focus. `focused` is an
    // index into `buttons`, so the row can't be empty.
    gtk_widget_grab_focus(buttons[focused]);
    gtk_widget_show_all(box);
}

void message_box(const char *text, const char *title)
{
    // Only its button and Escape close it: the frame's button is refused.
    GtkWidget *box = dialog_new(nullptr, title, [](GtkWindow *box) { gtk_widget_destroy(GTK_WIDGET(box)); });
    // gtk_true() reports the event as handled, which stops GTK from destroying the window.
    // gtk_window_close() sends this event too and would be refused as well, so Escape calls
    // gtk_widget_destroy() instead.
    g_signal_connect(box, "delete-event", G_CALLBACK(gtk_true), nullptr);
    show_box(box, "help-about-symbolic", text,
             {dialog_button("object-select", "Ok", [box] { gtk_widget_destroy(box); })});
}

void question_box(const char *text, const char *title, std::function<void()> yes, std::function<void()> no,
                  std::function<void()> cancel, Answer usual)
{
    GtkWidget *box = dialog_new(nullptr, title);
    // The buttons stand in the order of Answer, whose value show_box() takes as an index:
    // ANSWER_NO is 1 and focuses the second. Change both together.
    show_box(box, "dialog-question-symbolic", text,
             {dialog_button("object-select", "Yes", [=] { answer(box, yes); }),
              dialog_button("window-close", "No", [=] { answer(box, no); }),
              dialog_button("process-stop", "Cancel", [=] { answer(box, cancel); })},
             usual);
}

// Puts the fields beside an Ok button that runs `use`. The entry among them has the focus.
static void show_entries(GtkWidget *dialog, const std::vector<GtkWidget *> &fields, GtkWidget *entry,
                         const std::function<void()> &use)
{
    // `use` is a reference, but [=] copies the function itself into the button's closure, so it
    // outlives this call.
    GtkWidget *ok = dialog_button("object-select", "Ok", [=] { answer(dialog, use); });
    gtk_widget_set_valign(ok, GTK_ALIGN_END);
    GtkWidget *left = column(3, fields);
    gtk_widget_set_hexpand(left, true);
    gtk_entry_set_width_chars(GTK_ENTRY(entry), 30);
    gtk_container_add(GTK_CONTAINER(dialog), grouped(nullptr, row(10, {left, ok})));
    gtk_widget_grab_focus(entry);
    gtk_widget_show_all(dialog);
}

GtkWidget *entry_dialog(GtkWidget *parent, const char *title, const char *prompt, const char *text,
                        std::function<void(const std::string &)> use)
{
    GtkWidget *dialog = dialog_new(parent, title);
    GtkWidget *entry = entry_new(text);
    const auto accept = [=] { use(gtk_entry_get_text(GTK_ENTRY(entry))); };
    on(entry, "activate", [=] { answer(dialog, accept); });
    show_entries(dialog, {label_new(prompt), entry}, entry, accept);
    return dialog;
}

GtkWidget *locale_dialog(GtkWidget *parent, const char *title, const char *prompt, const TextPair &pair,
                         std::function<void(const TextPair &)> use)
{
    GtkWidget *dialog = dialog_new(parent, title);
    GtkWidget *entry = entry_new(pair.value.c_str());
    GtkWidget *locale = gtk_combo_box_text_new_with_entry();
    for (const char *code : locale_codes)
        gtk_combo_box_text_append_text(GTK_COMBO_BOX_TEXT(locale), code);
    GtkWidget *code_entry = gtk_bin_get_child(GTK_BIN(locale));
    // Pasted text is cut at its first line break. A description file is read by lines, so a code
    // must fit on one.
    g_object_set(code_entry, "truncate-multiline", true, nullptr);
    entry_show(code_entry, pair.key);
    show_entries(dialog, {label_new(prompt), entry, label_new("Locale code"), locale}, entry, [=] {
        use({gtk_entry_get_text(GTK_ENTRY(entry)), gtk_entry_get_text(GTK_ENTRY(code_entry))});
    });
    return dialog;
}

int check_name(const std::string &name, NameMode mode)
{
    // In the file a colon parts a table from its alias and a field from its type, and an equals
    // sign parts a key from its value, so a name can't hold either.
    static const struct {
        const char *refused, *message;
    } rules[] = {
        {"", "Cannot use an empty string"},
        {":", "Cannot use a : in the name string"},
        {"=", "Cannot use a = in the name string"},
        {"_", "Cannot use a _ in the name string"},
    };
    for (const auto &rule : rules) {
        // strstr() finds an empty string in any text, so the first rule needs a test of its own,
        // which ALIAS_NAME switches off.
        const bool broken =
            *rule.refused ? strstr(name.c_str(), rule.refused) != nullptr : name.empty() && mode == NORMAL_NAME;
        if (broken) {
            message_box(rule.message, "Oops");
            // The position in `rules` gives the code: an empty name returns -1, "a:b" -2 and "a_b"
            // -4. The first broken rule ends the search, so "a:b=c" shows one message.
            return -1 - int(&rule - rules);
        }
    }
    return 0;
}

GtkWidget *name_dialog(GtkWidget *parent, const char *title, const char *prompt, const std::string &name,
                       std::function<void(const std::string &)> use, NameMode mode)
{
    return entry_dialog(parent, title, prompt, name.c_str(), [=](const std::string &typed) {
        // Trimmed before the check, so a name of blanks counts as empty and " Books " is used as
        // "Books".
        const std::string name(trimmed(typed));
        // answer() closes the dialog after this either way. The message about a refused name stays
        // open, as message_box() isn't given this dialog as its parent.
        if (check_name(name, mode) == 0)
            use(name);
    });
}

void report_box(const char *text, const std::string &report)
{
    GtkWidget *box = dialog_new(nullptr, "Warning");
    GtkWidget *lines = text_new(false);
    text_show(lines, report);
    GtkWidget *close = button_new("window-close", "Close", [=] { gtk_widget_destroy(box); });
    // Unlike the boxes of show_box(), this window can be resized, and a long report scrolls.
    gtk_container_add(GTK_CONTAINER(box), column(5, {label_new(text), scrolled(lines, 300, 100), close}));
    gtk_widget_grab_focus(close);
    gtk_widget_show_all(box);
}
