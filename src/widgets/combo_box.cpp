/*
 * Shows contents below a combo, or in a window of their own once they are torn off. There is just
 * one set of contents, inside `popup`, and it moves between `toplevel` and `tearoff_window`;
 * `torn_off` tells where it belongs, and the visibility of `toplevel` whether it is popped down.
 * Opening places and shows that window, sets the buttons and takes the grab. Closing goes through
 * close_all, which also offers the contents to the handlers of "pop_down_done", or hands borrowed
 * contents back to the torn-off window. A combo needs ov_combo_box_construct before it can open.
 */
#include "widgets/combo_box.h"

#include "base/text.h"
#include "widgets/compact.h"
#include "widgets/pop_up.h"

#include <algorithm>

static constexpr auto parent_class = object_parent_class<OvComboBox, GtkWidgetClass>;
static guint pop_down_done;
static const char combo_key[] = "combo"; // by which `popup` knows its combo

// ---- The strip that tears off

static gboolean draw_strip(GtkWidget *strip, cairo_t *cr, void *)
{
    const int width = gtk_widget_get_allocated_width(strip), height = gtk_widget_get_allocated_height(strip);
    const GtkStateFlags state = gtk_widget_get_state_flags(strip);
    GdkRGBA color;
    gtk_style_context_get_color(gtk_widget_get_style_context(strip), state, &color);
    if (state & GTK_STATE_FLAG_PRELIGHT) {
        cairo_set_source_rgba(cr, color.red, color.green, color.blue, 0.15);
        cairo_paint(cr);
    }
    gdk_cairo_set_source_rgba(cr, &color);
    cairo_set_line_width(cr, 1);
    const double dash = 5;
    cairo_set_dash(cr, &dash, 1, 0);
    // The height is halved as an integer, and the half pixel then centres the line on a row of
    // pixels: for a height of 9 that is 4 + 0.5, so the line fills one row sharply.
    cairo_move_to(cr, 3, height / 2 + 0.5);
    cairo_line_to(cr, width - 3, height / 2 + 0.5);
    cairo_stroke(cr);
    return true;
}

static gboolean strip_crossed(GtkWidget *strip, const GdkEventCrossing *event, void *)
{
    // Only this flag changes, the others stay; draw_strip reads it to tint the strip under the
    // pointer.
    if (event->type == GDK_ENTER_NOTIFY)
        gtk_widget_set_state_flags(strip, GTK_STATE_FLAG_PRELIGHT, false);
    else
        gtk_widget_unset_state_flags(strip, GTK_STATE_FLAG_PRELIGHT);
    return false;
}

static GtkWidget *strip_new()
{
    GtkWidget *strip = gtk_drawing_area_new();
    gtk_widget_set_size_request(strip, -1, 9);
    // A drawing area hears of neither pointer nor buttons unless it asks for these events.
    gtk_widget_add_events(strip, GDK_ENTER_NOTIFY_MASK | GDK_LEAVE_NOTIFY_MASK | GDK_BUTTON_PRESS_MASK |
                                     GDK_BUTTON_RELEASE_MASK);
    g_signal_connect(strip, "draw", G_CALLBACK(draw_strip), nullptr);
    g_signal_connect(strip, "enter-notify-event", G_CALLBACK(strip_crossed), nullptr);
    g_signal_connect(strip, "leave-notify-event", G_CALLBACK(strip_crossed), nullptr);
    return strip;
}

// ---- The two windows and what moves between them

static bool is_popped_down(const OvComboBox *combo)
{
    // After `destroy` the pointer is null, so a combo that is gone counts as closed.
    return combo->toplevel && gtk_widget_get_visible(combo->toplevel.get());
}

static void set_arrow_state(OvComboBox *combo, bool active)
{
    // GTK treats setting a toggle button like a click, which would bring us back to `toggle`. The
    // flag makes `toggle` return at once, and derived classes can ask for it through
    // _ov_combo_is_updating. The calls must not nest, as the inner one would clear the flag too
    // early.
    g_return_if_fail(!combo->updating_buttons);
    combo->updating_buttons = true;
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(combo->arrow_button), active);
    if (GTK_IS_TOGGLE_BUTTON(combo->display_widget))
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(combo->display_widget), active);
    combo->updating_buttons = false;
}

// The window manager gives no focus to a window that opens below a combo, so its widgets wouldn't show theirs.
static void send_focus_change(GtkWidget *window, bool in)
{
    const Owned<GdkEvent, gdk_event_free> event(gdk_event_new(GDK_FOCUS_CHANGE));
    // gdk_event_free drops a reference to the window of the event, so the event needs one of its
    // own.
    event->focus_change.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(window)));
    event->focus_change.in = in;
    gtk_widget_send_focus_change(window, event.get());
}

// The only way in which that window goes, so that no grab outlives it.
static void hide_toplevel(OvComboBox *combo)
{
    if (!is_popped_down(combo))
        return;
    GtkWidget *window = combo->toplevel.get();
    // The window is still on the screen here: the focus event needs its GdkWindow, and the grab is
    // given back before the window vanishes.
    send_focus_change(window, false);
    pop_up_ungrab(window);
    gtk_widget_hide(window);
    combo->opening_press.reset();
}

static void follow_combo(GtkWidget *window, OvComboBox *combo)
{
    // Looked up each time, since the combo may have moved to another window. When it is in none,
    // GTK returns the topmost widget instead, hence the test.
    GtkWidget *owner = gtk_widget_get_toplevel(GTK_WIDGET(combo));
    gtk_window_set_transient_for(GTK_WINDOW(window), GTK_IS_WINDOW(owner) ? GTK_WINDOW(owner) : nullptr);
}

static void move_contents(OvComboBox *combo, GtkWidget *window)
{
    // Removing the contents drops the reference of their parent, which may be the last one; this
    // one carries them over to the new window.
    const auto popup = Ref<GtkWidget>::share(combo->popup);
    gtk_container_remove(GTK_CONTAINER(gtk_widget_get_parent(popup.get())), popup.get());
    // A window holds one child, so a picture left by borrow_contents has to make room.
    if (GtkWidget *picture = gtk_bin_get_child(GTK_BIN(window)))
        gtk_widget_destroy(picture);
    gtk_container_add(GTK_CONTAINER(window), popup.get());
}

// Brings torn-off contents below the combo; their own window goes on showing a picture of them.
static void borrow_contents(OvComboBox *combo)
{
    GtkWidget *popup = combo->popup;
    // The picture must be drawn before the contents move, while they still have their size and
    // window. The surface is measured in device pixels: contents of 200 by 100 at a scale of 2
    // need 400 by 200.
    const Owned<cairo_surface_t, cairo_surface_destroy> surface(gdk_window_create_similar_image_surface(
        gtk_widget_get_window(popup), CAIRO_FORMAT_ARGB32,
        gtk_widget_get_allocated_width(popup) * gtk_widget_get_scale_factor(popup),
        gtk_widget_get_allocated_height(popup) * gtk_widget_get_scale_factor(popup),
        gtk_widget_get_scale_factor(popup)));
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(surface.get()));
    gtk_widget_draw(popup, cr.get());

    move_contents(combo, combo->toplevel.get());
    GtkWidget *picture = gtk_image_new_from_surface(surface.get());
    gtk_container_add(GTK_CONTAINER(combo->tearoff_window.get()), picture);
    gtk_widget_show(picture);
}

static gboolean key_pressed(GtkWidget *, const GdkEventKey *event, OvComboBox *combo);
static gboolean tearoff_window_closed(GtkWidget *, GdkEvent *, OvComboBox *combo);

static void show_torn_off(OvComboBox *combo, bool place)
{
    // The window is made when it is first needed and then kept; it takes the title that the combo
    // has at that moment.
    if (!combo->tearoff_window) {
        GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        combo->tearoff_window = Ref<GtkWidget>::share(window);
        if (combo->title)
            gtk_window_set_title(GTK_WINDOW(window), combo->title->c_str());
        g_signal_connect(window, "key-press-event", G_CALLBACK(key_pressed), combo);
        g_signal_connect(window, "delete-event", G_CALLBACK(tearoff_window_closed), combo);
    }
    GtkWidget *window = combo->tearoff_window.get();
    // Gives back the grab before the contents leave the window that holds it.
    hide_toplevel(combo);
    follow_combo(window, combo);
    move_contents(combo, window);
    // Just torn off, the window appears where the contents were. When borrowed contents return, it
    // stays where the user has put it.
    if (place) {
        const GdkPoint pos = ov_combo_box_get_pos(combo);
        gtk_window_move(GTK_WINDOW(window), pos.x, pos.y);
    }
    gtk_widget_show(window);
}

static void set_torn_off(OvComboBox *combo, bool torn_off)
{
    if (combo->torn_off == torn_off)
        return;
    combo->torn_off = torn_off;
    if (torn_off) {
        // `torn_off` is already set here, and show_torn_off closes the window below the combo
        // itself; only the buttons are left to reset.
        show_torn_off(combo, true);
        set_arrow_state(combo, false);
    } else {
        gtk_widget_hide(combo->tearoff_window.get());
        // The contents go back below the combo, where ov_combo_box_popup_display expects them when
        // nothing is torn off.
        move_contents(combo, combo->toplevel.get());
    }
}

// Closes both windows. Does nothing when whoever was told of a choice has destroyed the combo.
static void close_all(OvComboBox *combo)
{
    if (!combo->toplevel)
        return;
    // Handlers of the signal may drop the last other reference; this one keeps the memory valid
    // until the end of the function.
    const auto kept = Ref<OvComboBox>::share(combo);
    hide_toplevel(combo);
    set_torn_off(combo, false);
    if (const auto contents = Ref<GtkWidget>::share(combo->popdown_container)) {
        gboolean taken = false;
        g_signal_emit(combo, pop_down_done, 0, contents.get(), &taken);
        // `destroy` empties `toplevel`, so null here means that a handler has destroyed the combo
        // and its buttons must not be touched.
        if (!combo->toplevel)
            return;
        // A handler that returns true takes the contents over. They are removed if the handler
        // hasn't moved them already, and the combo, now without contents, refuses to open.
        if (taken) {
            if (gtk_widget_is_ancestor(contents.get(), combo->popup))
                gtk_container_remove(GTK_CONTAINER(gtk_widget_get_parent(contents.get())), contents.get());
            combo->popdown_container = nullptr;
        }
    }
    set_arrow_state(combo, false);
}

// ---- What the user does

static gboolean strip_released(GtkWidget *, const GdkEventButton *event, OvComboBox *combo)
{
    // A release that doesn't count as a choice is swallowed, so that the press that opened the
    // contents can't tear them off as well.
    if (!ov_combo_box_release_chooses(combo, event))
        return true;
    // The strip works both ways: on contents that are torn off it closes everything.
    if (combo->torn_off)
        close_all(combo);
    else
        set_torn_off(combo, true);
    return true;
}

static gboolean key_pressed(GtkWidget *, const GdkEventKey *event, OvComboBox *combo)
{
    if (event->keyval != GDK_KEY_Escape)
        return false;
    close_all(combo);
    return true;
}

static gboolean tearoff_window_closed(GtkWidget *, GdkEvent *, OvComboBox *combo)
{
    close_all(combo);
    // Keeps GTK from destroying the window, which is only hidden and used again.
    return true;
}

// The grab brings every press here that no widget of the window has taken, wherever it was.
static gboolean toplevel_pressed(GtkWidget *window, GdkEvent *event, OvComboBox *combo)
{
    // Serves presses and touches alike. A press inside goes on to GTK; one outside closes the
    // contents, or sends them back to their own window if they are torn off.
    const bool is_outside = pop_up_pressed_outside(window, event);
    if (is_outside)
        ov_combo_box_popup_hide(combo);
    return is_outside;
}

static gboolean toplevel_released(GtkWidget *, GdkEventButton *, OvComboBox *combo)
{
    // After the first release that arrives here the opening press is over and no longer bears on
    // later ones.
    combo->opening_press.reset();
    return false;
}

static void toggle(OvComboBox *combo)
{
    // The buttons also report when set_arrow_state changes them; without this test, opening the
    // combo would close it again.
    if (combo->updating_buttons)
        return;
    // Closes the torn-off window as well, unlike ov_combo_box_popup_hide.
    if (is_popped_down(combo))
        close_all(combo);
    else
        ov_combo_box_popup_display(combo);
}

// The arrow goes down when the contents open, not because it is pressed.
static gboolean arrow_pressed(GtkWidget *, const GdkEventButton *event, OvComboBox *combo)
{
    if (event->type != GDK_BUTTON_PRESS) // a double click comes after its two presses
        return true;
    toggle(combo);
    // The same press may have closed the combo, or opening may have failed; only a press that did
    // open it is remembered, in coordinates of the screen.
    if (is_popped_down(combo))
        combo->opening_press = {int(event->x_root), int(event->y_root)};
    return true;
}

static gboolean mnemonic_activate(GtkWidget *widget, gboolean)
{
    toggle(reinterpret_cast<OvComboBox *>(widget));
    return true;
}

static void arrow_state_changed(GtkWidget *arrow, GtkStateFlags, OvComboBox *combo)
{
    // The arrow is made before there is a display widget, and `destroy` clears that pointer. In
    // between, both light up together when the pointer is over the arrow.
    if (!combo->display_widget)
        return;
    if (gtk_widget_get_state_flags(arrow) & GTK_STATE_FLAG_PRELIGHT)
        gtk_widget_set_state_flags(combo->display_widget, GTK_STATE_FLAG_PRELIGHT, false);
    else
        gtk_widget_unset_state_flags(combo->display_widget, GTK_STATE_FLAG_PRELIGHT);
}

// ---- The class

static void set_pointer(GtkWidget *popup, void *)
{
    // The class handler of "realize" runs before this one, so the window exists by now. It is made
    // anew whenever the contents are realized in another window, and the cursor is then set again.
    const Ref pointer(gdk_cursor_new_for_display(gtk_widget_get_display(popup), GDK_TOP_LEFT_ARROW));
    gdk_window_set_cursor(gtk_widget_get_window(popup), pointer.get());
}

static void constructed(GObject *object)
{
    G_OBJECT_CLASS(parent_class())->constructed(object);
    auto *combo = reinterpret_cast<OvComboBox *>(object);

    GtkWidget *arrow = combo->arrow_button = gtk_toggle_button_new();
    gtk_button_set_relief(GTK_BUTTON(arrow), GTK_RELIEF_NONE);
    gtk_widget_set_can_focus(arrow, false);
    widget_add_css(arrow, "button.toggle.flat { min-width: 14px; padding-left: 1px; padding-right: 1px; }");
    gtk_container_add(GTK_CONTAINER(arrow), gtk_image_new_from_icon_name("pan-down-symbolic", GTK_ICON_SIZE_BUTTON));
    gtk_box_pack_end(GTK_BOX(combo), arrow, false, false, 0);
    gtk_widget_show_all(arrow);
    g_signal_connect(arrow, "button-press-event", G_CALLBACK(arrow_pressed), combo);
    g_signal_connect_swapped(arrow, "clicked", G_CALLBACK(toggle), combo); // by a finger
    g_signal_connect(arrow, "state-flags-changed", G_CALLBACK(arrow_state_changed), combo);

    GtkWidget *window = gtk_window_new(GTK_WINDOW_POPUP);
    // GTK has a reference of its own to each toplevel window; this one keeps the pointer valid
    // until `destroy` gives it up.
    combo->toplevel = Ref<GtkWidget>::share(window);
    gtk_window_set_resizable(GTK_WINDOW(window), false); // it is always as large as its contents ask for
    g_signal_connect(window, "button-press-event", G_CALLBACK(toplevel_pressed), combo);
    g_signal_connect(window, "touch-event", G_CALLBACK(toplevel_pressed), combo);
    g_signal_connect(window, "button-release-event", G_CALLBACK(toplevel_released), combo);
    g_signal_connect(window, "key-press-event", G_CALLBACK(key_pressed), combo);

    combo->popup = gtk_event_box_new();
    // The parents of the contents end at their window and never reach the combo, so the way back
    // is noted on `popup`, which takes it along when it moves.
    g_object_set_data(G_OBJECT(combo->popup), combo_key, combo);
    g_signal_connect(combo->popup, "realize", G_CALLBACK(set_pointer), nullptr);
    gtk_container_add(GTK_CONTAINER(window), combo->popup);
}

static void destroy(GtkWidget *widget)
{
    auto *combo = reinterpret_cast<OvComboBox *>(widget);
    // Must come while `toplevel` is still set, or the combo would count as closed and the grab
    // would stay.
    hide_toplevel(combo);
    // Each pointer is emptied before its window is destroyed, so that whatever runs meanwhile
    // finds it null. GTK can call `destroy` more than once; a second run finds no windows.
    for (Ref<GtkWidget> *window : {&combo->toplevel, &combo->tearoff_window})
        if (const Ref<GtkWidget> gone = std::exchange(*window, {}))
            gtk_widget_destroy(gone.get());
    combo->popdown_container = combo->display_widget = nullptr;
    combo->torn_off = false;
    parent_class()->destroy(widget);
}

static void fill_class(OvComboBoxClass *klass)
{
    G_OBJECT_CLASS(klass)->constructed = constructed;
    GTK_WIDGET_CLASS(klass)->destroy = destroy;
    GTK_WIDGET_CLASS(klass)->mnemonic_activate = mnemonic_activate;
    // There is no accumulator, so with several handlers the answer of the last one counts.
    pop_down_done = g_signal_new("pop_down_done", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr,
                                 nullptr, G_TYPE_BOOLEAN, 1, GTK_TYPE_WIDGET);
}

GType ov_combo_box_get_type()
{
    static const GType type =
        object_class_register<OvComboBox, OvComboBoxFields, OvComboBoxClass>("OvComboBox", GTK_TYPE_BOX, fill_class);
    return type;
}

// ---- What derived classes and owners call

void ov_combo_box_construct(OvComboBox *combo, GtkWidget *display_widget, GtkWidget *popdown_container)
{
    g_return_if_fail(IS_OV_COMBO_BOX(combo));
    g_return_if_fail(GTK_IS_WIDGET(display_widget));
    GtkWidget *box = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0), *frame = gtk_frame_new(nullptr);
    // The strip and the contents share a box inside a frame, so that the strip moves along and can
    // also close the torn-off window.
    combo->tearable = strip_new();
    g_signal_connect(combo->tearable, "button-release-event", G_CALLBACK(strip_released), combo);
    combo->popdown_container = popdown_container;
    gtk_box_pack_start(GTK_BOX(box), combo->tearable, false, false, 0);
    gtk_box_pack_start(GTK_BOX(box), popdown_container, true, true, 0);
    gtk_frame_set_shadow_type(GTK_FRAME(frame), GTK_SHADOW_OUT);
    gtk_container_add(GTK_CONTAINER(frame), box);
    gtk_container_add(GTK_CONTAINER(combo->popup), frame);
    gtk_widget_show_all(combo->popup);
    ov_combo_box_set_relief(combo, GTK_RELIEF_NORMAL); // the display widget keeps its own
    ov_combo_box_set_display(combo, display_widget);
}

void ov_combo_box_set_display(OvComboBox *combo, GtkWidget *display_widget)
{
    g_return_if_fail(IS_OV_COMBO_BOX(combo));
    g_return_if_fail(GTK_IS_WIDGET(display_widget));
    if (combo->display_widget == display_widget)
        return;
    // The container's reference to the old widget goes here; who wants to use it again must hold
    // one.
    if (combo->display_widget)
        gtk_container_remove(GTK_CONTAINER(combo), combo->display_widget);
    combo->display_widget = display_widget;
    gtk_box_pack_start(GTK_BOX(combo), display_widget, true, true, 0);
}

OvComboBox *ov_combo_box_around(GtkWidget *widget)
{
    // Climbs from a widget inside the contents up to `popup`, so it works in either window. The
    // answer is null for a widget outside, and for null itself.
    for (; widget; widget = gtk_widget_get_parent(widget))
        if (void *combo = g_object_get_data(G_OBJECT(widget), combo_key))
            return static_cast<OvComboBox *>(combo);
    return nullptr;
}

GdkPoint ov_combo_box_get_pos(OvComboBox *combo)
{
    g_return_val_if_fail(IS_OV_COMBO_BOX(combo) && gtk_widget_get_realized(GTK_WIDGET(combo)), GdkPoint{});
    GdkPoint pos;
    GtkAllocation place;
    gtk_widget_get_allocation(GTK_WIDGET(combo), &place);
    // A box has no window of its own, so its place is relative to the window of a parent, and that
    // is the one asked. Adding the height gives the lower edge.
    gdk_window_get_root_coords(gtk_widget_get_window(GTK_WIDGET(combo)), place.x, place.y + place.height, &pos.x,
                               &pos.y);
    GtkRequisition size;
    gtk_widget_get_preferred_size(combo->popup, nullptr, &size);
    const GdkRectangle monitor = monitor_of(GTK_WIDGET(combo));
    // Moves the contents left or up when they would leave the monitor: with the lower edge at 900,
    // contents 300 high and a monitor that ends at 1080, they start at 780.
    return {std::min(pos.x, monitor.x + monitor.width - size.width),
            std::min(pos.y, monitor.y + monitor.height - size.height)};
}

void ov_combo_box_popup_display(OvComboBox *combo)
{
    g_return_if_fail(IS_OV_COMBO_BOX(combo));
    g_return_if_fail(combo->popdown_container != nullptr);
    g_return_if_fail(gtk_widget_get_realized(GTK_WIDGET(combo)));
    if (is_popped_down(combo))
        return;
    // Comes before the measuring below, which needs the contents in the window that will show
    // them.
    if (combo->torn_off)
        borrow_contents(combo);

    GtkWidget *window = combo->toplevel.get();
    follow_combo(window, combo);
    // A derived class may adapt its contents to the monitor. That has to happen before the
    // position is computed, since this depends on their size.
    if (const auto fit = object_class<OvComboBoxClass>(combo)->fit_contents) {
        const GdkRectangle monitor = monitor_of(GTK_WIDGET(combo));
        fit(combo, &monitor);
    }
    const GdkPoint pos = ov_combo_box_get_pos(combo);
    gtk_window_move(GTK_WINDOW(window), pos.x, pos.y);
    gtk_widget_show(window);
    gtk_widget_grab_focus(window);
    send_focus_change(window, true);
    set_arrow_state(combo, true);
    // Without the grab a press elsewhere would go unnoticed and the window would stay open, so it
    // is closed at once. The buttons are already set, and hiding resets them.
    if (!pop_up_grab(window))
        ov_combo_box_popup_hide(combo);
}

void ov_combo_box_popup_hide(OvComboBox *combo)
{
    g_return_if_fail(IS_OV_COMBO_BOX(combo));
    if (!combo->torn_off) {
        close_all(combo);
    } else {
        // Torn-off contents were only borrowed: they return to their window, which stays open, and
        // "pop_down_done" is not emitted.
        if (is_popped_down(combo))
            show_torn_off(combo, false);
        set_arrow_state(combo, false); // also of a display that was only clicked
    }
}

bool ov_combo_box_release_chooses(OvComboBox *combo, const GdkEventButton *release)
{
    return pop_up_release_chooses(GTK_WIDGET(combo), &combo->opening_press, release);
}

void ov_combo_box_set_tearable(OvComboBox *combo, bool tearable)
{
    g_return_if_fail(IS_OV_COMBO_BOX(combo));
    // Brings the contents back first, so that they aren't left in their own window without the
    // strip.
    if (!tearable)
        set_torn_off(combo, false);
    gtk_widget_set_visible(combo->tearable, tearable);
}

void ov_combo_box_set_relief(OvComboBox *combo, GtkReliefStyle relief)
{
    g_return_if_fail(IS_OV_COMBO_BOX(combo));
    gtk_button_set_relief(GTK_BUTTON(combo->arrow_button), relief);
    // Also false for null, as during construction, when there is no display widget yet.
    if (GTK_IS_BUTTON(combo->display_widget))
        gtk_button_set_relief(GTK_BUTTON(combo->display_widget), relief);
}

void ov_combo_box_set_tooltip(OvComboBox *combo, const char *text)
{
    g_return_if_fail(IS_OV_COMBO_BOX(combo));
    gtk_widget_set_tooltip_text(combo->display_widget, text);
    gtk_widget_set_tooltip_text(combo->arrow_button, text);
}

void ov_combo_box_set_title(OvComboBox *combo, const char *title)
{
    g_return_if_fail(IS_OV_COMBO_BOX(combo));
    combo->title = optional_text(title);
    // The method is optional; a derived class uses it to learn of the new title, which may be
    // null.
    if (const auto set_title = object_class<OvComboBoxClass>(combo)->set_title)
        set_title(combo, title);
}

const char *ov_combo_box_get_title(const OvComboBox *combo)
{
    g_return_val_if_fail(IS_OV_COMBO_BOX(combo), nullptr);
    return combo->title ? combo->title->c_str() : nullptr;
}

bool _ov_combo_is_updating(const OvComboBox *combo)
{
    g_return_val_if_fail(IS_OV_COMBO_BOX(combo), false);
    // True only while set_arrow_state runs, so a handler of the display widget can tell a change
    // by the program from a click.
    return combo->updating_buttons;
}
