// Combos as a person uses them: with the mouse and the keys, and where their windows stand.

#include "support/main_loop.h"
#include "support/private_display.h"
#include "widgets/pixmap_combo.h"
#include "widgets/selectors.h"
#include "widgets/text_combo.h"
#include "widgets/tree_rows.h"

#include <gtest/gtest.h>

namespace
{
// Gives each test a window of its own on a private display. A test puts one combo into it with
// show(), drives the combo with send() or with GTK's own calls, and then compares the popup and
// the arrow button, which have to agree about being open or closed.
class Combo : public testing::Test {
protected:
    Combo()
    {
        use_private_display(); // only one window can hold the pointer
        gtk_init(nullptr, nullptr);
        window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    }
    ~Combo() override
    {
        gtk_widget_destroy(window);
        // Lets work that the destruction has queued run now rather than in the next test.
        run_until_quiet();
    }

    // The window holds a single child, so a second call needs the first widget to be destroyed
    // before. T has to be the widget's real type, as the cast checks nothing. The loop runs so
    // that the widget has its window and its size when the caller gets it.
    template <class T>
    T *show(GtkWidget *widget, int x = 0, int y = 0)
    {
        gtk_container_add(GTK_CONTAINER(window), widget);
        gtk_window_move(GTK_WINDOW(window), x, y);
        gtk_widget_show_all(window);
        run_until_quiet();
        return reinterpret_cast<T *>(widget);
    }

    // Emits the signal on the widget itself, past GTK's own delivery of events, and returns
    // whether a handler took the event. Types other than a key or button press are sent as a
    // button release. The widget must be realized, as the event needs its window.
    static bool send(GtkWidget *widget, GdkEventType type, guint key = 0)
    {
        // Lives on the stack and isn't given to gdk_event_free, so the window in it needs no
        // reference of its own.
        GdkEvent event = {};
        event.type = type;
        event.any.window = gtk_widget_get_window(widget);
        if (type == GDK_KEY_PRESS) {
            event.key.keyval = key;
            GdkKeymapKey *keys = nullptr;
            int count = 0;
            // GTK's key bindings go by the hardware keycode as well as by the key value. The first
            // key that gives the value is taken; without one, the keycode stays 0.
            gdk_keymap_get_entries_for_keyval(gdk_keymap_get_for_display(gtk_widget_get_display(widget)), key, &keys,
                                              &count);
            event.key.hardware_keycode = count > 0 ? guint16(keys->keycode) : 0;
            g_free(keys);
        } else {
            event.button.button = 1;
        }
        gboolean handled = false;
        g_signal_emit_by_name(widget,
                              type == GDK_KEY_PRESS      ? "key-press-event"
                              : type == GDK_BUTTON_PRESS ? "button-press-event"
                                                         : "button-release-event",
                              &event, &handled);
        run_until_quiet();
        return handled;
    }
    static bool is_open(const OvComboBox *combo) { return gtk_widget_get_visible(combo->toplevel.get()); }
    static bool is_arrow_down(const OvComboBox *combo)
    {
        return gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(combo->arrow_button));
    }

    // As a member it is there before the constructor's body runs and goes after the destructor's
    // body, so the window is destroyed while the display still exists.
    PrivateDisplay display; // an open combo takes the pointer from all other windows
    GtkWidget *window;
};
} // namespace

TEST_F(Combo, OpensAndClosesWithItsArrow)
{
    auto *combo = show<OvComboBox>(ov_pattern_selector(OV_COLOR_BLACK, OV_COLOR_WHITE, OV_PATTERN_SOLID));
    // The second round shows that closing leaves nothing behind that would keep the combo from
    // opening again.
    for (int i = 0; i < 2; ++i) {
        EXPECT_TRUE(send(combo->arrow_button, GDK_BUTTON_PRESS));
        EXPECT_TRUE(is_open(combo) && is_arrow_down(combo));
        EXPECT_TRUE(send(combo->arrow_button, GDK_BUTTON_PRESS));
        EXPECT_FALSE(is_open(combo) || is_arrow_down(combo));
    }
    for (const bool open : {true, false}) {
        gtk_button_clicked(GTK_BUTTON(combo->arrow_button)); // as a finger does
        EXPECT_TRUE(is_open(combo) == open && is_arrow_down(combo) == open);
    }
    gtk_widget_mnemonic_activate(GTK_WIDGET(combo), false);
    EXPECT_TRUE(is_open(combo));
    // A key that means nothing to the popup has to be reported as not handled, while Escape is
    // taken and closes it.
    EXPECT_FALSE(send(combo->toplevel.get(), GDK_KEY_PRESS, GDK_KEY_a));
    EXPECT_TRUE(send(combo->toplevel.get(), GDK_KEY_PRESS, GDK_KEY_Escape));
    EXPECT_FALSE(is_open(combo));
}

TEST_F(Combo, StaysOnTheScreen)
{
    const int width = gdk_screen_width(), height = gdk_screen_height();
    // Leaves 60 by 30 pixels to the corner of the screen, too little for the popup below.
    auto *combo = show<OvComboBox>(ov_pattern_selector(OV_COLOR_BLACK, OV_COLOR_WHITE, OV_PATTERN_SOLID), width - 60,
                                   height - 30);
    ov_combo_box_popup_display(combo);
    run_until_quiet();
    int x, y;
    gdk_window_get_origin(gtk_widget_get_window(combo->toplevel.get()), &x, &y);
    // The popup is pushed back just as far as needed, so its edges meet those of the screen: on a
    // screen 1000 wide, a popup of 200 has to start at 800.
    EXPECT_EQ(x + gtk_widget_get_allocated_width(combo->toplevel.get()), width);
    EXPECT_EQ(y + gtk_widget_get_allocated_height(combo->toplevel.get()), height);
}

TEST_F(Combo, ContentsCanBeTornOff)
{
    auto *combo = show<OvComboBox>(ov_gradient_selector(OV_COLOR_BLACK, OV_COLOR_WHITE));
    ov_combo_box_set_title(combo, "Gradients");
    ov_combo_box_popup_display(combo);
    // The contents move to a window of their own when the button is released, and the popup
    // closes.
    send(combo->tearable, GDK_BUTTON_RELEASE);
    GtkWidget *torn_off = combo->tearoff_window.get();
    ASSERT_TRUE(torn_off && gtk_widget_get_visible(torn_off));
    EXPECT_STREQ(gtk_window_get_title(GTK_WINDOW(torn_off)), "Gradients");
    EXPECT_FALSE(is_open(combo) || is_arrow_down(combo));
    // There is one set of contents, which moves between the two windows; the toplevel above it
    // tells where it is now.
    EXPECT_EQ(gtk_widget_get_toplevel(combo->popup), torn_off);

    ov_combo_box_popup_display(combo); // the other window shows a picture of them meanwhile
    run_until_quiet();
    EXPECT_TRUE(is_open(combo) && gtk_widget_get_visible(torn_off));
    EXPECT_EQ(gtk_widget_get_toplevel(combo->popup), combo->toplevel.get());
    // Closing the popup gives the contents back to the torn-off window instead of leaving them in
    // the hidden one.
    ov_combo_box_popup_hide(combo);
    EXPECT_EQ(gtk_widget_get_toplevel(combo->popup), torn_off);
    gtk_button_clicked(GTK_BUTTON(combo->display_widget)); // which chooses what it shows
    // A click switches a toggle button on, so the combo has to switch it off again to make it
    // behave like a plain button.
    EXPECT_FALSE(gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(combo->display_widget)));

    send(torn_off, GDK_KEY_PRESS, GDK_KEY_Escape);
    EXPECT_FALSE(combo->torn_off || gtk_widget_get_visible(torn_off) || is_open(combo));
}

TEST_F(Combo, PicturesAreChosenInTheGrid)
{
    auto *combo = show<OvComboPixmaps>(ov_marker_selector(OV_COLOR_BLACK, OV_COLOR_WHITE, OV_MARKER_SQUARE));
    std::string chosen;
    g_signal_connect(combo, "changed", G_CALLBACK(+[](OvComboPixmaps *, int id, std::string *chosen) {
                         *chosen += std::to_string(id) + " ";
                     }),
                     &chosen);
    ov_combo_box_popup_display(combo);
    // The pictures start in row 1 of the grid, four in a row, so column 1 in row 2 is (2 - 1) * 4
    // + 1 = 5.
    send(gtk_grid_get_child_at(GTK_GRID(combo->grid), 1, 2), GDK_BUTTON_RELEASE);
    EXPECT_EQ(chosen, "5 ") << "the sixth, in the second row of four";
    EXPECT_FALSE(is_open(combo));
    // The preview chooses the current picture once more, and this is announced although the
    // selection stays the same.
    gtk_button_clicked(GTK_BUTTON(combo->preview_button));
    EXPECT_EQ(chosen, "5 5 ");
    EXPECT_FALSE(gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(combo->preview_button)));
    ov_combo_box_popup_display(combo);
    EXPECT_TRUE(send(gtk_grid_get_child_at(GTK_GRID(combo->grid), 0, 1), GDK_KEY_PRESS, GDK_KEY_space));
    // Selecting from code succeeds without a "changed" signal: the 0 at the end of the expected
    // text comes from the space key on the first picture.
    EXPECT_TRUE(ov_combo_pixmaps_select_id(combo, OV_MARKER_CIRCLE));
    EXPECT_EQ(ov_combo_pixmaps_get_selected(combo, nullptr), OV_MARKER_CIRCLE);
    EXPECT_EQ(chosen, "5 5 0 ");
}

TEST_F(Combo, PicturesComeUpAgainAfterAClick)
{
    auto *combo = show<OvComboPixmaps>(ov_gradient_selector(OV_COLOR_BLACK, OV_COLOR_WHITE));
    ov_combo_box_popup_display(combo);
    run_until_quiet();
    GtkWidget *picture = gtk_grid_get_child_at(GTK_GRID(combo->grid), 1, 2);
    // These events take GTK's whole way through gtk_main_do_event, unlike those from send(), so
    // the button goes through its real pressed and released states.
    for (const GdkEventType type : {GDK_BUTTON_PRESS, GDK_BUTTON_RELEASE}) {
        const Owned<GdkEvent, gdk_event_free> event(gdk_event_new(type));
        // gdk_event_free gives back a reference to the window, so the event has to own one.
        event->button.window = GDK_WINDOW(g_object_ref(gtk_button_get_event_window(GTK_BUTTON(picture))));
        event->button.x = event->button.y = 5;
        event->button.button = 1;
        gdk_event_set_device(event.get(),
                             gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
        gtk_main_do_event(event.get());
    }
    EXPECT_FALSE(is_open(combo));
    EXPECT_EQ(ov_combo_pixmaps_get_selected(combo, nullptr), 5);
    // The popup disappears in the middle of the click, and the picture must not stay drawn as
    // pressed when the popup opens the next time.
    EXPECT_FALSE(gtk_widget_get_state_flags(picture) & GTK_STATE_FLAG_ACTIVE);
}

TEST_F(Combo, MayBeDestroyedByWhoeverIsTold)
{
    auto *pictures = show<OvComboPixmaps>(ov_gradient_selector(OV_COLOR_BLACK, OV_COLOR_WHITE));
    // The combo is the first argument of the signal, so gtk_widget_destroy serves as the handler;
    // it ignores the ones that follow.
    g_signal_connect(pictures, "changed", G_CALLBACK(gtk_widget_destroy), nullptr);
    ov_combo_box_popup_display(pictures);
    send(gtk_grid_get_child_at(GTK_GRID(pictures->grid), 1, 2), GDK_BUTTON_RELEASE);
    // The popup was open when its combo went, and a grab left behind would keep input from the
    // other windows.
    EXPECT_EQ(gtk_grab_get_current(), nullptr);

    const auto destroy = +[](GtkWidget *combo, const char *) -> gboolean {
        gtk_widget_destroy(combo);
        return true;
    };
    // A text can be announced from two places, the entry and the list, and each has to survive the
    // loss of the combo during the signal.
    for (const bool typed : {false, true}) {
        auto *texts = show<OvComboText>(ov_combo_text_new(nullptr));
        ov_combo_text_add_item(texts, "one");
        g_signal_connect(texts, "entry_changed", G_CALLBACK(destroy), nullptr);
        if (typed) {
            gtk_widget_activate(texts->entry);
        } else {
            ov_combo_box_popup_display(texts);
            const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_path_new_first());
            gtk_tree_selection_select_path(gtk_tree_view_get_selection(GTK_TREE_VIEW(texts->list)), path.get());
        }
        // An empty window proves that the handler ran, and it makes room for the combo of the next
        // round.
        EXPECT_EQ(gtk_bin_get_child(GTK_BIN(window)), nullptr);
    }
}

static void fill(OvComboText *combo, int count)
{
    // Row i, counted from 0, reads (i + 1) * 10 and a percent sign: row 4 is "50%".
    for (int i = 1; i <= count; ++i)
        ov_combo_text_add_item(combo, (std::to_string(i * 10) + "%").c_str());
}

TEST_F(Combo, TextsAreFoundFromTheCurrentOneOn)
{
    auto *combo =
        show<OvComboText>(ov_combo_text_new([](const char *row, const char *text) { return row[0] == text[0]; }));
    for (const char *text : {"ape", "bee", "ant", "auk"})
        ov_combo_text_add_item(combo, text);
    // The steps build on each other, as a search starts from the row that the one before has left.
    // NEXT goes from "ape" to "ant" and "auk" and then around to "ape", while CURRENT stays on
    // "ant" because it fits already.
    const struct {
        const char *text;
        OvComboTextStart start;
        const char *shown;
    } steps[] = {{"a", OV_COMBO_TEXT_FROM_TOP, "ape"}, {"a", OV_COMBO_TEXT_NEXT, "ant"},
                 {"a", OV_COMBO_TEXT_CURRENT, "ant"},  {"a", OV_COMBO_TEXT_NEXT, "auk"},
                 {"a", OV_COMBO_TEXT_NEXT, "ape"},     {"x", OV_COMBO_TEXT_NEXT, "x"},
                 {"b", OV_COMBO_TEXT_CURRENT, "bee"},  {"a", OV_COMBO_TEXT_FROM_TOP, "ape"}};
    for (const auto &step : steps) {
        // Without a fitting row the call returns false, yet the entry shows the text. That is "x",
        // the one expected text of a single letter.
        EXPECT_EQ(ov_combo_text_set_text(combo, step.text, step.start), strlen(step.shown) > 1);
        EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(combo->entry)), step.shown);
    }
}

TEST_F(Combo, TextsAreOfferedBeforeTheyCount)
{
    auto *combo = show<OvComboText>(ov_combo_text_new(nullptr));
    fill(combo, 100);
    auto *entry = GTK_ENTRY(combo->entry);
    GtkTreeSelection *selection = gtk_tree_view_get_selection(GTK_TREE_VIEW(combo->list));
    const auto choose = [&](int row) {
        ov_combo_box_popup_display(combo);
        run_until_quiet();
        EXPECT_TRUE(is_open(combo)) << "opening chooses nothing";
        const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_path_new_from_indices(row, -1));
        gtk_tree_selection_select_path(selection, path.get());
        EXPECT_FALSE(is_open(combo));
    };
    ov_combo_text_set_text(combo, "600%", OV_COMBO_TEXT_FROM_TOP);
    EXPECT_TRUE(send(combo->entry, GDK_KEY_PRESS, GDK_KEY_Up)) << "it would lead elsewhere";
    EXPECT_TRUE(send(combo->entry, GDK_KEY_PRESS, GDK_KEY_Down));
    run_until_quiet();
    GtkTreePath *first = nullptr;
    ASSERT_TRUE(gtk_tree_view_get_visible_range(GTK_TREE_VIEW(combo->list), &first, nullptr));
    // 600% is row 59. With 20 rows in view, the first of them lies between 40 and 59 if that row
    // is to be seen.
    EXPECT_NEAR(gtk_tree_path_get_indices(first)[0], 50, 10) << "the chosen row is in view";
    gtk_tree_path_free(first);
    ov_combo_box_popup_hide(combo);

    choose(4);
    EXPECT_STREQ(gtk_entry_get_text(entry), "50%");
    // A hundred rows are there, but the list grows no higher than twenty, give or take 5 pixels.
    EXPECT_NEAR(gtk_widget_get_allocated_height(combo->scroll), 20 * tree_view_row_height(GTK_TREE_VIEW(combo->list)),
                5);

    gtk_entry_set_text(entry, "70%");
    gtk_widget_activate(combo->entry);
    EXPECT_EQ(gtk_tree_selection_count_selected_rows(selection), 1);
    // A handler that returns false refuses the text: the popup still closes, but the entry goes
    // back to "70%" instead of taking "10%" from row 0.
    const gulong refusing = g_signal_connect(
        combo, "entry_changed", G_CALLBACK(+[](void *, const char *) -> gboolean { return false; }), nullptr);
    choose(0);
    EXPECT_STREQ(gtk_entry_get_text(entry), "70%");
    g_signal_handler_disconnect(combo, refusing);
    choose(1);
    EXPECT_STREQ(gtk_entry_get_text(entry), "20%");
}

TEST_F(Combo, KeysWalkTheListOfTextsAndEnterChooses)
{
    auto *combo = show<OvComboText>(ov_combo_text_new(nullptr));
    fill(combo, 9);
    ov_combo_text_set_text(combo, "30%", OV_COMBO_TEXT_FROM_TOP);
    // Opens the popup, sends the keys to the list and returns the entry's text, with " still"
    // added if the popup was left open. It closes the popup at the end, so each call starts
    // afresh.
    const auto press = [&](std::initializer_list<guint> keys) {
        ov_combo_box_popup_display(combo);
        run_until_quiet();
        for (const guint key : keys)
            send(combo->list, GDK_KEY_PRESS, key);
        const bool chose = !is_open(combo);
        ov_combo_box_popup_hide(combo);
        return std::string(gtk_entry_get_text(GTK_ENTRY(combo->entry))) + (chose ? "" : " still");
    };
    EXPECT_EQ(press({GDK_KEY_Down, GDK_KEY_Down}), "30% still");
    // The walk starts at 30%, so two steps down lead to 50%. The steps of the call before, which
    // ended without Enter, don't count.
    EXPECT_EQ(press({GDK_KEY_Down, GDK_KEY_Down, GDK_KEY_Return}), "50%") << "from what the entry says";
    EXPECT_EQ(press({GDK_KEY_7, GDK_KEY_0, GDK_KEY_percent, GDK_KEY_Return}), "70%");
    EXPECT_EQ(press({GDK_KEY_8, GDK_KEY_Return}), "8") << "which isn't 80%";
}
