/*
 * Shows a text in a label and swaps that for an entry while it is edited, both in one box inside
 * an event box. A double click or a call starts the editing; Enter, losing the focus or a press
 * elsewhere finishes it, and Escape drops it. Every such end goes through stop_editing and then
 * sends "edit_finished", with the new text or with null when nothing changed; a handler that
 * answers true refuses the text. While is_editing is set, the entry holds a GTK grab, and the
 * stored text stays the old one until the new one is accepted.
 */
#include "widgets/editable_label.h"

#include "base/text.h"
#include "widgets/compact.h"
#include "widgets/entry_width.h"
#include "widgets/images.h"
#include "widgets/waiting_events.h"

static constexpr auto parent_class = object_parent_class<EditableLabel, GtkWidgetClass>;

static void set_pointer(EditableLabel *el)
{
    qdl_widget_set_cursor_type(GTK_WIDGET(el), el->is_editing ? GDK_XTERM : GDK_HAND2);
}

// ---- Editing

static void stop_editing(EditableLabel *el)
{
    // The flag is cleared first because hiding the entry can take its focus away, which calls left
    // and through it editable_label_finish_editing. That finds the flag down and does nothing, so
    // the end is told once. A repeated call is harmless for the same reason.
    if (!std::exchange(el->is_editing, false))
        return;
    gtk_grab_remove(el->entry.get());
    gtk_widget_hide(el->entry.get());
    gtk_widget_show(el->label.get());
    set_pointer(el);
}

static bool is_refused(EditableLabel *el, const char *text)
{
    // Stays false when nobody is connected, so the text is then accepted. With several handlers
    // the last one decides.
    gboolean refused = false;
    g_signal_emit_by_name(el, "edit_finished", text, &refused);
    return refused;
}

// The label shows the old text while the new one is looked at: who refuses it may say so in a dialog.
bool editable_label_finish_editing(EditableLabel *el)
{
    // False means that the new text was refused. The editing is over in that case too, and the old
    // text stays.
    g_return_val_if_fail(IS_EDITABLE_LABEL(el), true);
    if (!el->is_editing)
        return true;
    const auto kept = Ref<EditableLabel>::share(el); // whoever is told may destroy the label
    // Both are copied, since the entry and the stored text may change while handlers run.
    const std::string before = editable_label_get_text(el), text = gtk_entry_get_text(GTK_ENTRY(el->entry.get()));
    stop_editing(el);
    if (text == before) {
        // Null tells the listeners that the editing ended without a change. Their answer doesn't
        // matter here.
        is_refused(el, nullptr);
        return true;
    }
    if (is_refused(el, text.c_str()))
        return false;
    // A handler may have destroyed the label or set a text itself. If "Costs" was typed over
    // "Sheet1" and the handler made it "Costs 2", the text no longer equals `before` and isn't
    // overwritten; if it is still "Sheet1", it becomes "Costs" here.
    if (el->label && before == editable_label_get_text(el))
        editable_label_set_text(el, text.c_str());
    return true;
}

static gboolean key_pressed(GtkWidget *, const GdkEventKey *event, EditableLabel *el)
{
    if (event->keyval != GDK_KEY_Escape)
        return false;
    const auto kept = Ref<EditableLabel>::share(el);
    // What was typed stays behind in the hidden entry; the next start fills it afresh.
    stop_editing(el);
    is_refused(el, nullptr);
    return true;
}

// The button went up while a message was open, which has taken that event.
static void release_too(const GdkEventButton *press)
{
    const OwnedEvent release(gdk_event_copy(reinterpret_cast<const GdkEvent *>(press)));
    GdkDevice *pointer = gdk_event_get_device(release.get());
    double x, y;
    GdkModifierType state;
    gdk_window_get_device_position_double(press->window, pointer, &x, &y, &state);
    // The mask moves with the button: 1 gives GDK_BUTTON1_MASK, 3 gives it shifted by two, which
    // is GDK_BUTTON3_MASK. If the button is still down, the real release is yet to come and none
    // is made up.
    if (state & (GDK_BUTTON1_MASK << (press->button - 1)))
        return;
    release->type = GDK_BUTTON_RELEASE;
    // The state of a release event tells how things were just before it, so the button still
    // counts as down.
    release->button.state |= GDK_BUTTON1_MASK << (press->button - 1);
    gtk_main_do_event(release.get());
}

// A press elsewhere ends the editing, and then does what it would have done.
static gboolean pressed(GtkWidget *entry, GdkEvent *event, EditableLabel *el)
{
    if (event->type != GDK_BUTTON_PRESS && event->type != GDK_TOUCH_BEGIN)
        return false;
    void *owner = nullptr;
    // The grab brings presses on other widgets here as well. A GDK window's user data is the
    // widget it belongs to, which tells them from presses in the entry; those go on to the entry
    // as usual.
    gdk_window_get_user_data(event->any.window, &owner);
    if (owner == entry)
        return false;
    // Must come before the event is sent again: it ends the grab, without which the press would
    // arrive here once more. It is also the last use of `el`, which a handler may have destroyed.
    const bool was_told = !editable_label_finish_editing(el);
    gtk_main_do_event(event);
    if (was_told && event->type == GDK_BUTTON_PRESS)
        release_too(&event->button);
    // The press has been delivered by the call above, so it stops here.
    return true;
}

static gboolean left(GtkWidget *entry, GdkEvent *, EditableLabel *el)
{
    // Opening the entry's own context menu takes the focus as well, but the editing has to go on
    // for it to be of use. The menu holds the grab then and is attached to the entry.
    GtkWidget *has_keys = gtk_grab_get_current();
    const bool is_own_menu = GTK_IS_MENU(has_keys) && gtk_menu_get_attach_widget(GTK_MENU(has_keys)) == entry;
    if (!is_own_menu) // which copies and pastes
        editable_label_finish_editing(el);
    // The entry needs the event for itself, too.
    return false;
}

static void text_changed(GtkWidget *entry, void *)
{
    // Runs at each change, also when the editing starts and the entry is filled, so the entry is
    // as wide as its text from the beginning.
    entry_set_text_width(entry, text_width(entry, text_shortened(gtk_entry_get_text(GTK_ENTRY(entry))).c_str()));
}

// Most labels are never edited.
static void make_entry(EditableLabel *el)
{
    // Made at the first editing and kept for later ones.
    GtkWidget *entry = gtk_entry_new();
    el->entry = entry;
    gtk_box_pack_start(GTK_BOX(gtk_bin_get_child(GTK_BIN(el))), entry, true, true, 0);
    // Otherwise a gtk_widget_show_all on the window would show the entry beside the label.
    gtk_widget_set_no_show_all(entry, true);
    gtk_entry_set_input_hints(GTK_ENTRY(entry), GTK_INPUT_HINT_NO_EMOJI); // their list would take the keyboard
    widget_add_css(entry, "entry { padding: 0 1px; min-height: 0; }");    // the tab stays as high as it is
    g_signal_connect(entry, "changed", G_CALLBACK(text_changed), nullptr);
    g_signal_connect_swapped(entry, "activate", G_CALLBACK(editable_label_finish_editing), el);
    g_signal_connect(entry, "focus-out-event", G_CALLBACK(left), el);
    g_signal_connect(entry, "key-press-event", G_CALLBACK(key_pressed), el);
    g_signal_connect(entry, "button-press-event", G_CALLBACK(pressed), el);
    g_signal_connect(entry, "touch-event", G_CALLBACK(pressed), el);
}

void editable_label_start_editing(EditableLabel *el)
{
    g_return_if_fail(IS_EDITABLE_LABEL(el));
    if (el->is_editing || !gtk_widget_is_visible(GTK_WIDGET(el))) // nobody could see who takes the keys
        return;
    if (!el->entry)
        make_entry(el);
    // Takes the whole stored text; the label may show less of it.
    gtk_entry_set_text(GTK_ENTRY(el->entry.get()), editable_label_get_text(el));
    gtk_widget_hide(el->label.get());
    gtk_widget_show(el->entry.get());
    el->is_editing = true;
    set_pointer(el);
    // Comes after the entry is shown, since a hidden widget can't take the focus.
    gtk_widget_grab_focus(el->entry.get()); // selects it all
    gtk_grab_add(el->entry.get());          // presses elsewhere come here, too
}

// ---- The class

static gboolean button_press(GtkWidget *widget, GdkEventButton *event)
{
    if (event->type == GDK_2BUTTON_PRESS && event->button == GDK_BUTTON_PRIMARY)
        editable_label_start_editing(reinterpret_cast<EditableLabel *>(widget));
    return false;
}

static void realize(GtkWidget *widget)
{
    parent_class()->realize(widget);
    // The pointer's shape belongs to the GDK window, which exists once the parent class has
    // realized the widget.
    set_pointer(reinterpret_cast<EditableLabel *>(widget));
}

static void destroy(GtkWidget *widget)
{
    // Gives up the grab while the entry is still there. No "edit_finished" is sent, so what was
    // being typed is lost. Destroying may run more than once, which stop_editing bears.
    stop_editing(reinterpret_cast<EditableLabel *>(widget));
    parent_class()->destroy(widget);
}

static void constructed(GObject *object)
{
    G_OBJECT_CLASS(parent_class())->constructed(object);
    auto *el = reinterpret_cast<EditableLabel *>(object);
    GtkWidget *box = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 0), *label = gtk_label_new(nullptr);
    el->label = label;
    gtk_container_add(GTK_CONTAINER(el), box);
    gtk_box_pack_start(GTK_BOX(box), label, true, true, 0);
    gtk_widget_show(box);
    gtk_widget_show(label);
    widget_add_css(label, "label { padding: 0 2px; }");
}

GType editable_label_get_type()
{
    static const GType type = object_class_register<EditableLabel, EditableLabelFields, EditableLabelClass>(
        "EditableLabel", GTK_TYPE_EVENT_BOX, [](EditableLabelClass *klass) {
            G_OBJECT_CLASS(klass)->constructed = constructed;
            GTK_WIDGET_CLASS(klass)->realize = realize;
            GTK_WIDGET_CLASS(klass)->destroy = destroy;
            GTK_WIDGET_CLASS(klass)->button_press_event = button_press;
            // The text goes as a bare pointer, without a copy: a handler that wants to keep it
            // must copy it, and must expect null.
            g_signal_new("edit_finished", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr, nullptr,
                         G_TYPE_BOOLEAN, 1, G_TYPE_POINTER);
        });
    return type;
}

GtkWidget *editable_label_new(const char *text, const GdkColor *base_color, const GdkColor *text_color)
{
    auto *el = static_cast<EditableLabel *>(g_object_new(editable_label_get_type(), nullptr));
    editable_label_set_color(el, base_color, text_color);
    if (text)
        editable_label_set_text(el, text);
    return GTK_WIDGET(el);
}

void editable_label_set_color(EditableLabel *el, const GdkColor *base_color, const GdkColor *text_color)
{
    g_return_if_fail(IS_EDITABLE_LABEL(el));
    // Without colours there is nothing to do, unless earlier ones have to be taken back. Then the
    // rules below are loaded without any colour, and the theme's return.
    if (!base_color && !text_color && !el->colors)
        return;
    static const GdkColor black = {}, white = {0, 0xffff, 0xffff, 0xffff};
    // Weighs red, green and blue 3, 6 and 1 and compares with half of the full 10. Yellow reaches
    // 9 and gets black letters, pure blue reaches 1 and gets white ones.
    if (base_color && !text_color) // the theme's might not be seen there
        text_color = base_color->red * 3 + base_color->green * 6 + base_color->blue > 5 * 0xffff ? &black : &white;
    const auto rule = [](const char *what, const GdkColor *color) {
        // Colours have 16 bits a part and CSS takes 8, so the upper half is used: 0xffff becomes
        // ff.
        return color ? text_printf("%s: #%02x%02x%02x; ", what, color->red >> 8, color->green >> 8, color->blue >> 8)
                     : "";
    };
    if (!el->colors) {
        // One provider is kept for the label, and loading replaces its rules. A new one at each
        // call would pile up on the style.
        el->colors = Ref(gtk_css_provider_new());
        gtk_style_context_add_provider(gtk_widget_get_style_context(el->label.get()),
                                       GTK_STYLE_PROVIDER(el->colors.get()), GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
    }
    const std::string rules =
        "label { " + rule("background-color", base_color) + rule("color", text_color) + "border-radius: 3px; }";
    gtk_css_provider_load_from_data(el->colors.get(), rules.c_str(), -1, nullptr);
}

void editable_label_set_text(EditableLabel *el, const char *text)
{
    g_return_if_fail(IS_EDITABLE_LABEL(el));
    // Keeps the whole text and shows its first line, shortened: "Sales\nNorth" appears as "Sales",
    // while editing and editable_label_get_text still have both lines. `text` mustn't be null. No
    // signal is sent.
    el->text = text;
    const std::string first_line = el->text.substr(0, el->text.find_first_of("\r\n")); // a tab has room for one
    gtk_label_set_text(GTK_LABEL(el->label.get()), text_shortened(first_line).c_str());
}

const char *editable_label_get_text(const EditableLabel *el)
{
    g_return_val_if_fail(IS_EDITABLE_LABEL(el), "");
    // Points into the label's own string, so it holds until the next editable_label_set_text or
    // the label's end.
    return el->text.c_str();
}
