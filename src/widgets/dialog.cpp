/*
 * Places dialogs over their parents, runs them, and builds the common ones: notices, questions,
 * trees of errors and the way to the help viewer. quadrel_set_transient does the placing and
 * connects the shared key handlers; the non-modal, keyed and modal ways all pass through it when
 * there is a parent. They differ in what Escape does and in who ends the dialog:
 * quadrel_dialog_run destroys it, a file chooser stays with its caller, and a non-modal one lives
 * until it is closed or its parent goes. Messages also carry a small record of the user's typing,
 * so that keys meant for something else don't answer them.
 */
#include "widgets/dialog.h"

#include "base/own.h"
#include "base/places.h"
#include "base/text.h"
#include "core/format/format.h"
#include "widgets/dialog_layout.h"
#include "widgets/keys_ahead.h"
#include "widgets/pop_up.h"
#include "widgets/screen_fit.h"
#include "widgets/stock_image.h"

#include <gdk/gdkkeysyms.h>
#include <gdk/gdkx.h>
#include <glib/gi18n-lib.h>

#include <algorithm>

// ---- Escape, and the place on the screen

// Runs `action` when Escape is pressed and nothing inside the window has a use for it, such as an open list.
static void on_escape(GtkWindow *window, void (*action)(GtkWindow *))
{
    if (GTK_IS_DIALOG(window)) {
        // A dialog's own Escape acts as if its frame's button had been pressed.
        const auto close = [](GtkWindow *dialog, gpointer function) {
            // Stopped first, because the action may destroy the dialog. Without this GTK's default
            // handler would go on to close the dialog in its own way, as if by its frame.
            g_signal_stop_emission_by_name(dialog, "close");
            reinterpret_cast<void (*)(GtkWindow *)>(function)(dialog);
        };
        g_signal_connect(window, "close", G_CALLBACK(+close), reinterpret_cast<gpointer>(action));
        return;
    }
    const auto key = [](GtkWindow *window, GdkEventKey *event, gpointer function) -> gboolean {
        if (event->keyval != GDK_KEY_Escape)
            return false;
        reinterpret_cast<void (*)(GtkWindow *)>(function)(window);
        return true;
    };
    // Connected after the default handler, which offers the key to the focused widget and stops
    // the emission if it was used. So this one sees an Escape that is left over.
    g_signal_connect_after(window, "key-press-event", G_CALLBACK(+key), reinterpret_cast<gpointer>(action));
}

void keypad_writes_decimals(GtkWindow *window)
{
    // Rewrites the event in place and lets it go on, so the focused widget receives the decimal
    // sign of the current format as if it had been typed. With a decimal comma, the keypad's point
    // arrives as GDK_KEY_comma.
    const auto key = [](GtkWindow *, GdkEventKey *event) -> gboolean {
        if (event->keyval == GDK_KEY_KP_Decimal)
            event->keyval = gdk_unicode_to_keyval(g_utf8_get_char(format_get_decimal().c_str()));
        return false;
    };
    g_signal_connect(window, "key-press-event", G_CALLBACK(+key), nullptr);
}

// Ctrl+PageUp and Ctrl+PageDown turn the pages wherever the keyboard is: a spin button would take them for its least and greatest
// number.
static gboolean turn_page(GtkWindow *window, GdkEventKey *event, gpointer)
{
    const bool back = event->keyval == GDK_KEY_Page_Up || event->keyval == GDK_KEY_KP_Page_Up,
               on = event->keyval == GDK_KEY_Page_Down || event->keyval == GDK_KEY_KP_Page_Down;
    // Climbs from the focused widget to the nearest notebook that shows its tabs. One with hidden
    // tabs is passed over, since its pages aren't the user's to turn.
    GtkWidget *pages = gtk_window_get_focus(window);
    while (pages && !(GTK_IS_NOTEBOOK(pages) && gtk_notebook_get_show_tabs(GTK_NOTEBOOK(pages))))
        pages = gtk_widget_get_parent(pages);
    // Control has to be the only modifier, but Caps Lock and Num Lock don't count, as the default
    // mask leaves them out.
    if (!pages || !(back || on) || (event->state & gtk_accelerator_get_default_mod_mask()) != GDK_CONTROL_MASK)
        return false;
    // The signal returns a value, so it needs a place to put it. The key counts as used even when
    // there was no further page; otherwise it would reach the spin button after all.
    gboolean is_turned;
    g_signal_emit_by_name(pages, "change-current-page", on ? 1 : -1, &is_turned);
    return true;
}

// As Cancel does, which may have something to undo.
static void cancel_window(GtkWindow *window)
{
    if (GTK_IS_DIALOG(window)) {
        // The button is found by its buildable name, not by its response or label. If there is
        // one, its click handler decides what happens to the window; destroying it here is left
        // for windows without such a button.
        const Owned<GList, g_list_free> buttons(
            gtk_container_get_children(GTK_CONTAINER(gtk_dialog_get_action_area(GTK_DIALOG(window)))));
        for (GList *link = buttons.get(); link; link = link->next)
            if (GtkWidget *button = GTK_WIDGET(link->data);
                GTK_IS_BUTTON(button) && !g_strcmp0(gtk_buildable_get_name(GTK_BUILDABLE(button)), "cancel_button"))
                return gtk_button_clicked(GTK_BUTTON(button));
    }
    gtk_widget_destroy(GTK_WIDGET(window));
}

namespace
{
// A text is no answer to a message, nor is the Enter that ends it. One that comes between the cells that somebody fills takes no
// key at all until it has been seen for half a second without one. Who begins the first text there after a longer pause has read
// it, and means no other cell; who has typed on before looks at the paper.
struct Unread {
    // is_seen is set by the first drawing. in_text holds while a run of text lasts, is_typed_on
    // from the first text onwards, and is_read once that first text came late enough. `since` is
    // the time of the first drawing, and later that of the last key that was held back.
    bool is_between_cells, is_seen = false, in_text = false, is_read = false, is_typed_on = false;
    guint32 since = 0; // in milliseconds, on the display's clock
};
} // namespace

static gboolean message_seen(GtkWidget *message, cairo_t *, Unread *unread)
{
    // Only the first drawing asks the X server for the time, which costs a round trip. The
    // server's clock is needed because key events carry its time, and the two are subtracted.
    if (!std::exchange(unread->is_seen, true))
        unread->since = gdk_x11_get_server_time(gtk_widget_get_window(message));
    return false;
}

static gboolean typed_into_message(GtkWidget *message, GdkEventKey *event, Unread *unread)
{
    // Shortcuts and mnemonics with Ctrl or Alt, and Escape, are deliberate, so they work at once.
    if (event->is_modifier || event->state & (GDK_CONTROL_MASK | GDK_MOD1_MASK) || event->keyval == GDK_KEY_Escape)
        return false;
    const bool is_letter = begins_text(event->keyval);
    // The unsigned difference survives the clock's wrap: from 4294967290 to 10 it is 16. As an int
    // it turns negative for a key that was pressed before the message was drawn.
    const int later = int(event->time - unread->since); // the clock begins anew after some weeks
    // Between cells, each key held back starts the half second anew. Drawn at 1000, the message
    // refuses Enter at 1300 and again at 1700, only 400 later, but takes it at 2300.
    const bool may_be_read = !unread->is_between_cells || (unread->is_seen && later > 500);
    if (!is_letter && !unread->in_text && may_be_read)
        return false;
    // Has to come before is_typed_on is updated, as only the first text can count. Drawn at 1000,
    // a text begun at 2600 marks the message as read; one begun at 2400 doesn't, and no later text
    // can make up for it.
    if (unread->is_seen && !unread->is_typed_on && later > 1500)
        unread->is_read = true;
    // An event older than the drawing must not move the time back, which would shorten the wait.
    if (later > 0)
        unread->since = event->time;
    // A space continues a text, though it may not begin one. Any other key that begins no text
    // ends it, and is itself still held back: the Enter after a word closes nothing, the next one
    // may.
    unread->in_text = is_letter || (unread->in_text && event->keyval == GDK_KEY_space);
    unread->is_typed_on |= unread->in_text;
    // Until the message counts as read, the key goes to keep_key; afterwards it is dropped with
    // just the bell.
    if (!unread->is_read)
        keep_key(event);
    gtk_widget_error_bell(message);
    return true;
}

static void toplevel_mapped(GtkWindow *window, GtkWidget *toplevel)
{
    // A window that isn't shown yet keeps the handler for the next time its parent is mapped. Once
    // presented it lets go, so later mappings of the parent don't raise it again.
    if (!gtk_widget_get_mapped(GTK_WIDGET(window)))
        return;
    gtk_window_present(window);
    g_signal_handlers_disconnect_by_data(toplevel, window);
}

// ---- Over the parent

void quadrel_set_transient(GtkWindow *toplevel, GtkWindow *window)
{
    g_return_if_fail(GTK_IS_WINDOW(toplevel));
    g_return_if_fail(GTK_IS_WINDOW(window));
    // A window that is already on the screen keeps the size it has.
    if (!gtk_widget_get_visible(GTK_WIDGET(window)))
        dialog_fit_screen(window);
    keypad_writes_decimals(window);
    g_signal_connect(window, "key-press-event", G_CALLBACK(turn_page), nullptr);
    gtk_window_set_transient_for(window, toplevel);
    gtk_window_set_position(window, GTK_WIN_POS_CENTER_ON_PARENT);
    dialog_follow_keys(window);
    // Over a parent that isn't on the screen yet, the window is presented as soon as the parent
    // appears. The connection ends with the window, so the parent can't call on one that is gone.
    if (!gtk_widget_get_mapped(GTK_WIDGET(toplevel)))
        g_signal_connect_object(toplevel, "map", G_CALLBACK(toplevel_mapped), window,
                                GConnectFlags(G_CONNECT_AFTER | G_CONNECT_SWAPPED));
}

void quadrel_non_modal_dialog(GtkWindow *toplevel, GtkWindow *dialog)
{
    quadrel_set_transient(toplevel, dialog);
    gtk_window_set_destroy_with_parent(dialog, true);
    // Escape stands for the Cancel button here, as no gtk_dialog_run waits for a response.
    on_escape(dialog, cancel_window);
}

// ---- Running

static void other_has_turn(GtkWindow *other, GParamSpec *, GtkWindow *dialog)
{
    // The property changes both ways; only the gain of the focus matters.
    if (gtk_window_is_active(other))
        gtk_window_present(dialog);
}

// Who clicks another dialog or workbook brings that to the front, though this one holds all clicks: it comes before it again.
static int run_in_front(GtkDialog *dialog)
{
    std::vector<Connection> others;
    // The list is taken once, before the run. Windows opened later, such as a message over this
    // dialog, aren't in it and so may stay in front. Only the list is freed, as it holds no
    // references to the windows.
    const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
    for (const GList *link = windows.get(); link; link = link->next)
        if (link->data != dialog)
            others.emplace_back(link->data, "notify::is-active", G_CALLBACK(other_has_turn), dialog);
    return gtk_dialog_run(dialog);
}

// Takes the dialog over: it is destroyed before the response is returned, so whatever the caller
// needs from its widgets has to be read in handlers during the run. The parent may be null; the
// dialog then has no place over a window.
int quadrel_dialog_run(GtkWindow *parent, GtkDialog *dialog)
{
    g_return_val_if_fail(GTK_IS_DIALOG(dialog), -1);
    dialog_fit_buttons(dialog);
    if (parent) {
        g_return_val_if_fail(GTK_IS_WINDOW(parent), -1);
        quadrel_set_transient(parent, GTK_WINDOW(dialog));
        gtk_window_set_destroy_with_parent(GTK_WINDOW(dialog), true);
    }
    on_escape(GTK_WINDOW(dialog),
              [](GtkWindow *window) { gtk_dialog_response(GTK_DIALOG(window), GTK_RESPONSE_CANCEL); });
    // The reference keeps the object valid for the calls below when the parent's end destroys the
    // dialog during the run.
    const Ref held = Ref<GtkDialog>::share(dialog); // it may end with its parent
    int response;
    // Responses from 0 up belong to buttons that do their work in a handler and leave the dialog
    // open, so it runs again. GTK's own are negative and end it: OK is -5, Cancel -6, and -1 comes
    // when the dialog was destroyed meanwhile.
    do {
        response = run_in_front(dialog);
    } while (response >= 0);
    gtk_widget_destroy(GTK_WIDGET(dialog));
    return response;
}

// True only when OK was pressed and there is a location to use. Unlike quadrel_dialog_run it
// leaves the chooser alive, so the caller can read the choice and must destroy it.
bool quadrel_dialog_file_selection(GtkWindow *parent, GtkFileChooser *chooser)
{
    g_return_val_if_fail(GTK_IS_FILE_CHOOSER(chooser) && GTK_IS_DIALOG(chooser), false);
    if (parent)
        quadrel_set_transient(parent, GTK_WINDOW(chooser));
    if (run_in_front(GTK_DIALOG(chooser)) != GTK_RESPONSE_OK)
        return false;
    const OwnedText uri(gtk_file_chooser_get_uri(chooser));
    return bool(uri);
}

// ---- One dialog of a kind

// The parent knows its dialogs by their keys; a dialog that ends takes itself out.
static std::string data_key(const char *key)
{
    return std::string("KeyedDialog ") + key;
}

void quadrel_keyed_dialog(GtkWindow *parent, GtkWindow *dialog, const char *key)
{
    g_return_if_fail(GTK_IS_WINDOW(parent));
    g_return_if_fail(GTK_IS_WINDOW(dialog));
    g_return_if_fail(key != nullptr);
    quadrel_non_modal_dialog(parent, dialog);
    // The parent owns the entry, not the dialog. Storing another under the same key deletes the
    // old entry, but doesn't close the dialog it pointed to.
    g_object_set_data_full(G_OBJECT(parent), data_key(key).c_str(), new Weak(dialog),
                           [](gpointer entry) { delete static_cast<Weak<GtkWindow> *>(entry); });
}

GtkWindow *quadrel_dialog_raise_if_exists(GtkWindow *parent, const char *key)
{
    g_return_val_if_fail(GTK_IS_WINDOW(parent), nullptr);
    g_return_val_if_fail(key != nullptr, nullptr);
    // No entry means that no such dialog was opened from this parent; an empty one, that it has
    // ended. Either way the caller has to make a new one.
    const auto *entry = static_cast<Weak<GtkWindow> *>(g_object_get_data(G_OBJECT(parent), data_key(key).c_str()));
    if (!entry || !*entry)
        return nullptr;
    if (gtk_widget_get_visible(GTK_WIDGET(entry->get()))) { // it may be waiting for another one
        gtk_window_present(entry->get());
        window_take_keys(entry->get());
    }
    // A hidden dialog is returned too, though it wasn't raised, so the caller doesn't make a
    // second.
    return entry->get();
}

// ---- Messages

// A dialog with the icon of the message's kind beside its contents.
static GtkWidget *message_dialog(GtkWindow *parent, GtkDialogFlags flags, GtkMessageType type, GtkWidget *contents)
{
    // N_ only marks the titles for translation; the chosen one is translated where the dialog is
    // made. An unknown type keeps these first values.
    const char *icon = "gtk-dialog-info", *title = N_("Information");
    switch (type) {
    case GTK_MESSAGE_INFO:
        break;
    case GTK_MESSAGE_WARNING:
        icon = "gtk-dialog-warning", title = N_("Warning");
        break;
    case GTK_MESSAGE_QUESTION:
        icon = "gtk-dialog-question", title = N_("Question");
        break;
    case GTK_MESSAGE_ERROR:
        icon = "gtk-dialog-error", title = N_("Error");
        break;
    default:
        g_warning("Unknown GtkMessageType %d", type);
    }
    GtkWidget *dialog = gtk_dialog_new_with_buttons(_(title), parent, flags, nullptr, nullptr);
    GtkWidget *image = stock_image_new(icon, GTK_ICON_SIZE_DIALOG);
    gtk_widget_set_valign(image, GTK_ALIGN_START);
    GtkWidget *row = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 12);
    gtk_box_pack_start(GTK_BOX(row), image, false, true, 0);
    gtk_box_pack_start(GTK_BOX(row), contents, true, true, 0);
    gtk_box_pack_start(GTK_BOX(gtk_dialog_get_content_area(GTK_DIALOG(dialog))), row, true, true, 0);
    dialog_dress(dialog);
    const auto release = [](gpointer unread, GClosure *) { delete static_cast<Unread *>(unread); };
    // Whether keys are being kept is asked once, when the message is made. The key handler's
    // closure owns the record and deletes it; the drawing handler only borrows it.
    auto *unread = new Unread{.is_between_cells = keys_are_kept()};
    // Connected before quadrel_set_transient adds its handlers, and handlers run in that order: a
    // key that is held back here reaches neither them nor the default button.
    g_signal_connect_data(dialog, "key-press-event", G_CALLBACK(typed_into_message), unread, release, GConnectFlags(0));
    g_signal_connect(dialog, "draw", G_CALLBACK(message_seen), unread);
    // Only the row is shown. The dialog stays hidden so that the caller can add buttons and place
    // it first.
    gtk_widget_show_all(row);
    return dialog;
}

GtkWidget *quadrel_message_dialog_new(GtkWindow *parent, GtkDialogFlags flags, GtkMessageType type, const char *primary,
                                      const char *secondary)
{
    std::string markup;
    // Both texts are escaped, since a "<" or "&" in a file's name would make the markup invalid
    // and the label would stay empty.
    if (primary)
        markup = "<b>" + std::string(OwnedText(g_markup_escape_text(primary, -1)).get()) + "</b>";
    if (primary && secondary)
        markup += "\n\n";
    if (secondary)
        markup += OwnedText(g_markup_escape_text(secondary, -1)).get();
    GtkWidget *label = gtk_label_new(nullptr);
    gtk_label_set_markup(GTK_LABEL(label), markup.c_str());
    gtk_label_set_line_wrap(GTK_LABEL(label), true);
    gtk_label_set_line_wrap_mode(GTK_LABEL(label), PANGO_WRAP_WORD_CHAR); // a file's name may be one long word
    gtk_label_set_max_width_chars(GTK_LABEL(label), 50);
    gtk_label_set_yalign(GTK_LABEL(label), 0);
    GtkWidget *dialog = message_dialog(parent, flags, type, label);
    gtk_window_set_resizable(GTK_WINDOW(dialog), false);
    // One that the screen had to narrow would be half empty: it stays as high as its narrowest lines would make it.
    constexpr int frame_width = 8, fewest = 20;
    const auto is_too_wide = [&] {
        int width;
        gtk_widget_get_preferred_width(dialog, nullptr, &width);
        return width > monitor_of(dialog).width - frame_width;
    };
    // Starts at 50 characters and takes off one at a time until the natural width fits, or 20 are
    // reached. On a monitor 640 wide the dialog may take 632.
    for (int letters = gtk_label_get_max_width_chars(GTK_LABEL(label)); letters > fewest && is_too_wide();)
        gtk_label_set_max_width_chars(GTK_LABEL(label), --letters);
    return dialog;
}

static GtkWidget *notice_new(GtkWindow *parent, GtkMessageType type, const char *text)
{
    GtkWidget *dialog = quadrel_message_dialog_new(parent, GTK_DIALOG_DESTROY_WITH_PARENT, type, nullptr, text);
    gtk_dialog_add_button(GTK_DIALOG(dialog), _("_OK"), GTK_RESPONSE_OK);
    gtk_dialog_set_default_response(GTK_DIALOG(dialog), GTK_RESPONSE_OK);
    return dialog;
}

void quadrel_notice(GtkWindow *parent, GtkMessageType type, const char *text)
{
    quadrel_dialog_run(parent, GTK_DIALOG(notice_new(parent, type, text)));
}

// Disconnects by function, as the slot's address isn't known here. The notice would otherwise
// write null into the slot while it is destroyed with the parent, when that memory may be gone.
static void forget_slot(GtkWidget *notice)
{
    g_signal_handlers_disconnect_matched(notice, G_SIGNAL_MATCH_FUNC, 0, 0, nullptr,
                                         reinterpret_cast<gpointer>(gtk_widget_destroyed), nullptr);
}

// Keeps at most one notice per slot. Destroying the old one clears the slot through its "destroy"
// handler, and any response to the new one does the same. The slot must outlive the notice, or
// else lie with the parent. The notice is made without a parent, which it gets only after
// forget_slot is connected.
void quadrel_notice_nonmodal(GtkWindow *parent, GtkWidget **slot, GtkMessageType type, const char *text)
{
    if (*slot)
        gtk_widget_destroy(*slot);
    *slot = notice_new(nullptr, type, text);
    g_signal_connect(*slot, "response", G_CALLBACK(gtk_widget_destroy), nullptr);
    g_signal_connect(*slot, "destroy", G_CALLBACK(gtk_widget_destroyed), slot);
    if (parent) {
        // The slot usually lies in the parent's own record, which is gone when the parent takes the notice along. So this
        // stands before the window becomes transient.
        g_signal_connect_object(parent, "destroy", G_CALLBACK(forget_slot), *slot, G_CONNECT_SWAPPED);
        quadrel_non_modal_dialog(parent, GTK_WINDOW(*slot));
    }
    gtk_widget_show(*slot);
}

bool quadrel_dialog_question_yes_no(GtkWindow *parent, const char *text, bool default_yes)
{
    GtkWidget *dialog =
        quadrel_message_dialog_new(parent, GTK_DIALOG_DESTROY_WITH_PARENT, GTK_MESSAGE_QUESTION, nullptr, text);
    gtk_dialog_add_buttons(GTK_DIALOG(dialog), _("_No"), GTK_RESPONSE_NO, _("_Yes"), GTK_RESPONSE_YES, nullptr);
    gtk_dialog_set_default_response(GTK_DIALOG(dialog), default_yes ? GTK_RESPONSE_YES : GTK_RESPONSE_NO);
    // Escape, the frame's button and the end of the parent all count as No, whatever the default
    // is.
    return quadrel_dialog_run(parent, GTK_DIALOG(dialog)) == GTK_RESPONSE_YES;
}

GtkWidget *quadrel_button_new_with_stock_image(const char *text, const char *stock_id)
{
    GtkWidget *button = gtk_button_new_with_mnemonic(text);
    if (GtkWidget *image = stock_id ? stock_image_new(stock_id, GTK_ICON_SIZE_BUTTON) : nullptr)
        gtk_button_set_image(GTK_BUTTON(button), image); // seen where the desktop wants icons on buttons
    return button;
}

GtkWidget *quadrel_dialog_add_button(GtkDialog *dialog, const char *text, const char *stock_id, int response)
{
    g_return_val_if_fail(GTK_IS_DIALOG(dialog), nullptr);
    g_return_val_if_fail(text != nullptr, nullptr);
    GtkWidget *button = quadrel_button_new_with_stock_image(text, stock_id);
    // Without this the button couldn't be made the dialog's default one, which Enter presses.
    gtk_widget_set_can_default(button, true);
    gtk_widget_show(button);
    // With a response of 0 or more, quadrel_dialog_run keeps the dialog open after a click.
    gtk_dialog_add_action_widget(dialog, button, response);
    return button;
}

// ---- Trees of messages

enum { DEEPEST_TAG = 8, INDENT = 12 };

// Writes the error's own line, then its details one level deeper, so each message stands right
// above what explains it. Levels beyond 8 are still written, but share the last tag: depth 10 is
// indented by 96 pixels, as depth 8 is.
static void append_errors(GtkTextBuffer *buffer, const ErrorInfo *error, int depth)
{
    // Fetched anew in each call, because every insertion makes older iterators invalid.
    GtkTextIter end;
    gtk_text_buffer_get_end_iter(buffer, &end);
    const char *several = error->severity == QDL_WARNING ? _("Multiple warnings") : _("Multiple errors");
    const std::string line = error->msg.value_or(several) + "\n";
    gtk_text_buffer_insert_with_tags_by_name(buffer, &end, line.c_str(), -1,
                                             text_printf("errorinfotag%i", std::min(depth, int(DEEPEST_TAG))).c_str(),
                                             nullptr);
    for (const OwnedError &detail : error->details)
        append_errors(buffer, detail.get(), depth + 1);
}

GtkWidget *quadrel_error_info_dialog_new(const ErrorInfo *error)
{
    g_return_val_if_fail(error != nullptr, nullptr);
    GtkWidget *view = gtk_text_view_new();
    gtk_text_view_set_wrap_mode(GTK_TEXT_VIEW(view), GTK_WRAP_WORD);
    gtk_text_view_set_editable(GTK_TEXT_VIEW(view), false);
    gtk_text_view_set_cursor_visible(GTK_TEXT_VIEW(view), false);
    gtk_text_view_set_pixels_below_lines(GTK_TEXT_VIEW(view),
                                         gtk_text_view_get_pixels_inside_wrap(GTK_TEXT_VIEW(view)) + 3);
    GtkTextBuffer *buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(view));
    // Without a message of its own, the top line is only "Multiple errors" or the like, so the
    // first real messages below it are bold as well.
    const int bold_levels = error->msg ? 1 : 2;
    for (int level = 0; level <= DEEPEST_TAG; ++level)
        gtk_text_buffer_create_tag(buffer, text_printf("errorinfotag%i", level).c_str(), "left-margin", INDENT * level,
                                   "right-margin", INDENT * level, "weight",
                                   level < bold_levels ? PANGO_WEIGHT_BOLD : PANGO_WEIGHT_NORMAL, nullptr);
    // The tags have to exist by now, as the lines look them up by name.
    append_errors(buffer, error, 0);

    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_shadow_type(GTK_SCROLLED_WINDOW(scrolled), GTK_SHADOW_ETCHED_IN);
    gtk_scrolled_window_set_min_content_width(GTK_SCROLLED_WINDOW(scrolled), 300); // on a small screen
    gtk_scrolled_window_set_min_content_height(GTK_SCROLLED_WINDOW(scrolled), 100);
    gtk_container_add(GTK_CONTAINER(scrolled), view);
    GtkWidget *dialog =
        message_dialog(nullptr, GTK_DIALOG_DESTROY_WITH_PARENT,
                       error->severity <= QDL_WARNING ? GTK_MESSAGE_WARNING : GTK_MESSAGE_ERROR, scrolled);
    const GdkRectangle screen = monitor_of(dialog);
    // Both measures come from the monitor's width: at 1920 the dialog asks for 640 by 480.
    gtk_widget_set_size_request(dialog, screen.width / 3, screen.width / 4);
    gtk_dialog_add_button(GTK_DIALOG(dialog), _("_Close"), GTK_RESPONSE_CLOSE);
    gtk_dialog_set_default_response(GTK_DIALOG(dialog), GTK_RESPONSE_CLOSE);
    return dialog;
}

void quadrel_error_info_dialog_show(GtkWindow *parent, const ErrorInfo *error)
{
    quadrel_dialog_run(parent, GTK_DIALOG(quadrel_error_info_dialog_new(error)));
}

// ---- Help

// The viewer stands beside this program, also where nothing is installed.
static std::string help_viewer()
{
    const OwnedText self(g_file_read_link("/proc/self/exe", nullptr));
    const OwnedText folder(g_path_get_dirname(self ? self.get() : ""));
    const std::string beside = std::string(folder.get()) + "/helpview";
    // The bare name is left to the search in PATH, which quadrel_help_display asks for when it
    // starts the viewer.
    return g_file_test(beside.c_str(), G_FILE_TEST_IS_EXECUTABLE) ? beside : "helpview";
}

// True means that the viewer was started, not that it found the page; on failure `error` is set.
// The link is an anchor within the one help page, and an empty one opens the page at its top.
bool quadrel_help_display(const char *link, GError **error)
{
    g_return_val_if_fail(link != nullptr, false);
    std::string viewer = help_viewer(), page = qdl_help_file("quadrel.html");
    if (*link)
        page += std::string("#") + link;
    // These point into the two local strings, which therefore have to last until the call below
    // returns.
    char *arguments[] = {viewer.data(), page.data(), nullptr};
    return g_spawn_async(nullptr, arguments, nullptr, G_SPAWN_SEARCH_PATH, nullptr, nullptr, nullptr, error);
}

static void open_help(GtkWidget *widget, const char *link)
{
    GError *failure = nullptr;
    if (quadrel_help_display(link, &failure))
        return;
    // Takes over the error, which is freed after the notice has been closed.
    const OwnedGError error(failure);
    quadrel_notice(GTK_WINDOW(gtk_widget_get_toplevel(widget)), GTK_MESSAGE_ERROR,
                   text_printf(_("The help viewer can't be opened: %s"), error->message).c_str());
}

static void connect_help(GtkWidget *widget, const char *signal, const char *link)
{
    // The closure has its own copy of the link and frees it with the handler, so the caller's text
    // needn't last. The signal must pass nothing between the widget and the data, as open_help
    // takes just these two.
    g_signal_connect_data(
        widget, signal, G_CALLBACK(open_help), g_strdup(link), [](gpointer text, GClosure *) { g_free(text); },
        GConnectFlags(0));
}

void quadrel_init_help_button(GtkWidget *button, const char *link)
{
    // The button has to stand in its box already. In a button box it moves to the secondary group,
    // apart from the buttons that answer the dialog; elsewhere it stays where it is.
    GtkWidget *box = gtk_widget_get_parent(button);
    if (GTK_IS_BUTTON_BOX(box))
        gtk_button_box_set_child_secondary(GTK_BUTTON_BOX(box), button, true);
    connect_help(button, "clicked", link);
}

void quadrel_pbox_init_help(GtkWidget *dialog, const char *link)
{
    connect_help(dialog, "help", link);
}
