#include "support/real_window.h"

#include "core/formula/reference_text.h"
#include "core/workbook/selection.h"
#include "gui/grid_canvas.h"
#include "gui/scrolling.h"

RealWindow::RealWindow(const char *text) : book(text)
{
    EXPECT_TRUE(gtk_init_check(nullptr, nullptr));
    wbcg = workbook_control_gui_new(workbook_view_new(book.wb), nullptr);
    settle();
}

RealWindow::~RealWindow()
{
    if (wbcg_is_editing(wbcg))
        wbcg_edit_finish(wbcg, WBC_EDIT_REJECT);
}

void RealWindow::settle()
{
    for (int quiet = 0; quiet < 3; quiet = g_main_context_iteration(nullptr, false) ? 0 : quiet + 1)
        if (quiet)
            g_usleep(2000);
}

void RealWindow::key(guint keyval, unsigned state)
{
    GdkWindow *window = gtk_widget_get_window(wbcg->toplevel);
    GdkSeat *seat = gdk_display_get_default_seat(gdk_window_get_display(window));
    GdkKeymapKey *keys = nullptr;
    int count = 0;
    gdk_keymap_get_entries_for_keyval(gdk_keymap_get_for_display(gdk_window_get_display(window)), keyval, &keys,
                                      &count);
    for (const GdkEventType type : {GDK_KEY_PRESS, GDK_KEY_RELEASE}) {
        GdkEvent *event = gdk_event_new(type);
        event->key.window = GDK_WINDOW(g_object_ref(window));
        event->key.send_event = true;
        event->key.keyval = keyval;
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
}

void RealWindow::type(const char *text)
{
    for (const char *c = text; *c; c = g_utf8_next_char(c))
        key(*c == '\n' ? GDK_KEY_Return : *c == '\t' ? GDK_KEY_Tab : gdk_unicode_to_keyval(g_utf8_get_char(c)));
    settle();
}

static void send(const WorkbookControlGUI *wbcg, GdkEventType type, const char *cell, unsigned state, int button,
                 double part = 0.5)
{
    SheetControlGUI *scg = wbcg_cur_scg(wbcg);
    CellPos pos;
    EXPECT_TRUE(cellpos_parse(cell, &pos, true));
    QdlCanvas *gcanvas = scg_pane(scg, 0);
    scg_each_pane(scg, [&](QdlPane *pane) {
        const Range seen = {pane->gcanvas->top_left, pane->gcanvas->last_partial};
        if (range_contains(&seen, pos.col, pos.row))
            gcanvas = pane->gcanvas;
    });
    const double x = scg_colrow_distance_get(scg, true, 0, pos.col) +
                     scg_colrow_distance_get(scg, true, pos.col, pos.col + 1) * part;
    const double y = scg_colrow_distance_get(scg, false, 0, pos.row) +
                     scg_colrow_distance_get(scg, false, pos.row, pos.row + 1) * part;

    GdkEvent *event = gdk_event_new(type);
    event->any.window = GDK_WINDOW(g_object_ref(gtk_layout_get_bin_window(gcanvas)));
    gdk_event_set_device(event, gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
    if (type == GDK_MOTION_NOTIFY) {
        event->motion.x = x;
        event->motion.y = y;
        event->motion.state = state;
    } else {
        event->button.x = x;
        event->button.y = y;
        event->button.state = state;
        event->button.button = guint(button);
    }
    gtk_widget_event(GTK_WIDGET(gcanvas), event);
    gdk_event_free(event);
}

void RealWindow::press(const char *cell, unsigned state, int button)
{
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
    send(wbcg, GDK_MOTION_NOTIFY, from, 0, 0, 1);
    send(wbcg, GDK_BUTTON_PRESS, from, 0, 1, 1);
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
