/*
 * Drives a main window from a test, through Hands if there are any and otherwise with made-up GDK
 * events. For the mouse, spot_on turns a cell's name into a canvas and a point on it, and send
 * delivers the event there or leaves it to send_with. Clicks and drags are put together from
 * press, move and release. Release and type settle at their end, but key, point, press and move
 * don't, so a test that reads the window after one of those calls settle first.
 */
#include "support/real_window.h"

#include "base/own.h"
#include "core/formula/reference_text.h"
#include "core/workbook/selection.h"
#include "gui/grid_canvas.h"
#include "gui/scrolling.h"
#include "support/hands.h"
#include "support/main_loop.h"

#include <gtest/gtest.h>

RealWindow::RealWindow(const char *text) : book(text)
{
    EXPECT_TRUE(gtk_init_check(nullptr, nullptr));
    wbcg = workbook_control_gui_new(workbook_view_new(book.wb), nullptr);
    settle();
    if (Hands::current) {
        // Real keys go to the window that has the focus, and the window manager gives it that only
        // some time after it is shown.
        EXPECT_TRUE(Hands::current->wait_for([&] { return gtk_window_is_active(GTK_WINDOW(wbcg->toplevel)); }));
    }
}

RealWindow::~RealWindow()
{
    // An edit that a test left open is thrown away here, while the book still exists: members are
    // destroyed only after this body.
    if (wbcg_is_editing(wbcg))
        wbcg_edit_finish(wbcg, WBC_EDIT_REJECT);
}

void RealWindow::settle()
{
    if (Hands::current)
        return Hands::current->settle();
    run_until_quiet(0.003);

    // What changed its size is laid out with the window's next frame, and can't be drawn before.
    const auto clock = Ref<GdkFrameClock>::share(wbcg->toplevel ? gtk_widget_get_frame_clock(wbcg->toplevel) : nullptr);
    // A window without a toplevel or not yet realized has no frame clock, and so no frame to wait
    // for.
    if (!clock)
        return;
    bool is_painted = false;
    static constexpr auto painted = +[](GdkFrameClock *, bool *is_painted) { *is_painted = true; };
    const gulong handler = g_signal_connect(clock.get(), "after-paint", G_CALLBACK(painted), &is_painted);
    gdk_frame_clock_request_phase(clock.get(), GDK_FRAME_CLOCK_PHASE_AFTER_PAINT);
    run_until([&] { return is_painted; }, 0.2); // nobody paints a hidden window
    // The handler holds the address of a local variable. If the wait ran out, a later frame would
    // write there after the return. The shared reference keeps the clock alive for this call even
    // if the window went away meanwhile.
    g_signal_handler_disconnect(clock.get(), handler);
    run_until_quiet(0.003);
}

void RealWindow::key(guint keyval, unsigned state)
{
    if (Hands::current) {
        Hands::current->key(keyval, state);
        return;
    }
    GdkWindow *window = gtk_widget_get_window(wbcg->toplevel);
    GdkSeat *seat = gdk_display_get_default_seat(gdk_window_get_display(window));
    GdkKeymapKey *keys = nullptr;
    int count = 0;
    // Some handlers look at the hardware key and not at the keyval, so the first key that yields
    // it is filled in. If the keyboard has none, count stays 0 and the event carries the keyval
    // alone.
    gdk_keymap_get_entries_for_keyval(gdk_keymap_get_for_display(gdk_window_get_display(window)), keyval, &keys,
                                      &count);
    for (const GdkEventType type : {GDK_KEY_PRESS, GDK_KEY_RELEASE}) {
        GdkEvent *event = gdk_event_new(type);
        // The event owns a reference to its window, which gdk_event_free gives back; without this
        // one the window would lose a reference with each event.
        event->key.window = GDK_WINDOW(g_object_ref(window));
        event->key.send_event = true;
        event->key.keyval = keyval;
        // This is just what the caller gave: a capital letter doesn't bring Shift along.
        event->key.state = state;
        if (count > 0) {
            event->key.hardware_keycode = guint16(keys[0].keycode);
            event->key.group = guint8(keys[0].group);
        }
        gdk_event_set_device(event, gdk_seat_get_keyboard(seat));
        gtk_main_do_event(event);
        gdk_event_free(event);
    }
    g_free(keys);
    let_watch();
}

void RealWindow::type(const char *text)
{
    // Steps by whole UTF-8 characters. Comparing single bytes with "\n" and "\t" is still right,
    // because ASCII bytes don't occur inside longer characters.
    for (const char *c = text; *c; c = g_utf8_next_char(c))
        key(*c == '\n' ? GDK_KEY_Return : *c == '\t' ? GDK_KEY_Tab : gdk_unicode_to_keyval(g_utf8_get_char(c)));
    settle();
}

namespace
{
struct Spot {
    QdlCanvas *gcanvas;
    double x, y; // in its drawing window
};
} // namespace

static Spot spot_on(const WorkbookControlGUI *wbcg, const char *cell, double across, double down)
{
    SheetControlGUI *scg = wbcg_cur_scg(wbcg);
    CellPos pos;
    EXPECT_TRUE(cellpos_parse(cell, &pos, true));
    // Pane 0 stands in when no pane shows the cell. Otherwise it is the pane whose visible range,
    // partly visible cells included, contains it; this matters when a sheet is split into several.
    QdlCanvas *gcanvas = scg_pane(scg, 0);
    scg_each_pane(scg, [&](QdlPane *pane) {
        const Range seen = {pane->gcanvas->top_left, pane->gcanvas->last_partial};
        if (range_contains(&seen, pos.col, pos.row))
            gcanvas = pane->gcanvas;
    });
    // Measures from the start of the sheet and adds a part of the cell's own size: if all columns
    // are 64 wide, the middle of B is 64 + 64 * 0.5 = 96.
    const auto place = [&](bool is_cols, int index, double part) {
        return scg_colrow_distance_get(scg, is_cols, 0, index) +
               scg_colrow_distance_get(scg, is_cols, index, index + 1) * part;
    };
    return {gcanvas, place(true, pos.col, across), place(false, pos.row, down)};
}

static void send_with(Hands &hands, const Spot &spot, GdkEventType type, unsigned state, int button)
{
    // Only the modifier keys are passed on. The button bits in the state are left out, as the
    // display server knows which buttons are down.
    hands.hold(state & (GDK_SHIFT_MASK | GDK_CONTROL_MASK | GDK_MOD1_MASK));
    if (type == GDK_MOTION_NOTIFY)
        hands.point_in(gtk_layout_get_bin_window(spot.gcanvas), spot.x, spot.y);
    else if (type == GDK_BUTTON_PRESS)
        hands.press(button);
    else
        hands.release(button);
    // The keys stay down from the press through the moves, and a release is what ends the gesture
    // and lets them go.
    if (type == GDK_BUTTON_RELEASE)
        hands.hold(0);
}

static void send(const WorkbookControlGUI *wbcg, GdkEventType type, const char *cell, unsigned state, int button,
                 double across = 0.5, double down = 0.5)
{
    const Spot spot = spot_on(wbcg, cell, across, down);
    if (Hands::current) {
        send_with(*Hands::current, spot, type, state, button);
        return;
    }
    GdkEvent *event = gdk_event_new(type);
    event->any.window = GDK_WINDOW(g_object_ref(gtk_layout_get_bin_window(spot.gcanvas)));
    gdk_event_set_device(event, gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
    int left, top;
    // Root coordinates are the window's origin plus the spot: with the origin at 100,50, the spot
    // 96,8 is at 196,58 on the screen.
    gdk_window_get_origin(event->any.window, &left, &top);
    if (type == GDK_MOTION_NOTIFY) {
        event->motion.x = spot.x;
        event->motion.y = spot.y;
        event->motion.x_root = left + spot.x;
        event->motion.y_root = top + spot.y;
        event->motion.state = state;
    } else {
        event->button.x = spot.x;
        event->button.y = spot.y;
        event->button.x_root = left + spot.x;
        event->button.y_root = top + spot.y;
        event->button.state = state;
        event->button.button = guint(button);
    }
    // Goes straight to the canvas, past the grabs that gtk_main_do_event would respect.
    gtk_widget_event(GTK_WIDGET(spot.gcanvas), event);
    gdk_event_free(event);
    let_watch();
}

void RealWindow::point(const char *cell, double across, double down)
{
    send(wbcg, GDK_MOTION_NOTIFY, cell, 0, 0, across, down);
}

void RealWindow::press(const char *cell, unsigned state, int button)
{
    // The pointer has to be there first, as a person's would be: what lies under it may be worked
    // out from motion.
    send(wbcg, GDK_MOTION_NOTIFY, cell, state, button);
    send(wbcg, GDK_BUTTON_PRESS, cell, state, button);
}

void RealWindow::move(const char *cell, unsigned state)
{
    send(wbcg, GDK_MOTION_NOTIFY, cell, state, 0);
}

void RealWindow::release(const char *cell, unsigned state, int button)
{
    send(wbcg, GDK_BUTTON_RELEASE, cell, state, button);
    settle();
}

void RealWindow::click(const char *cell, unsigned state, int button)
{
    press(cell, state, button);
    // The state of a release still contains its own button. Shifting the mask of button 1 gives
    // the others: by 2 for button 3, which is GDK_BUTTON3_MASK.
    release(cell, state | (GDK_BUTTON1_MASK << (button - 1)), button);
}

void RealWindow::drag(const char *from, const char *to, unsigned state)
{
    press(from, state);
    move(to, state | GDK_BUTTON1_MASK);
    release(to, state | GDK_BUTTON1_MASK);
}

void RealWindow::drag_handle(const char *from, const char *to)
{
    settle(); // the handle goes where the selection is when that is painted
    // 1, 1 is the lower right corner of the cell, so `from` has to be the last cell of the
    // selection.
    send(wbcg, GDK_MOTION_NOTIFY, from, 0, 0, 1, 1);
    send(wbcg, GDK_BUTTON_PRESS, from, 0, 1, 1, 1);
    move(to); // the drag begins
    move(to);
    release(to);
}

std::string RealWindow::selection() const
{
    return selection_to_string(view(), false);
}

std::string RealWindow::edit_line() const
{
    return gtk_entry_get_text(wbcg_get_entry(wbcg));
}
