// The pointer and the keys of the display itself, for tests in which focus, grabs, drags or drops matter. The display server
// then does what it does for a person, and what no event that a test makes up brings along: it moves the focus, tells who was
// left and entered, and offers drops.
//
//     Hands hands; // before anything opens a display: it gets one of its own, with a window manager
//     RealWindow window("1 | 2");
//     window.drag("A1", "B2"); // with these hands, as everything that is done to the window while they are there
//     hands.click(button);
//
// QUADREL_WATCH=0.3 shows the windows of all tests on the display of whoever starts them, and waits so many seconds after
// each step.

#pragma once

#include <gtk/gtk.h>

#include <functional>

struct _XDisplay;

class Hands {
public:
    Hands();
    ~Hands();
    Hands(const Hands &) = delete;
    static Hands *current; // or null

    // Over a part of a widget: from its left and its top edge, in pixels; negative ones from the right and the bottom edge.
    void point(GtkWidget *widget, double x, double y);
    void point(GtkWidget *widget); // its middle
    void point_in(GdkWindow *window, double x, double y);

    void nudge(int dx, int dy); // from where it is, at once

    void press(int button = 1); // waits where a second press would make a double click
    void release(int button = 1);
    void click(int button = 1);
    void click(GtkWidget *widget);
    void double_click();

    void hold(unsigned modifiers); // Shift, Control and Alt, until the next call
    void key(guint keyval, unsigned modifiers = 0);
    void type(const char *text);       // "\n" is Enter, "\t" Tab
    void type_ahead(const char *text); // the same, before the program has looked at the first letter

    void settle(); // until the program has done all that follows from this
    bool wait_for(const std::function<bool()> &holds);

private:
    GdkPoint place() const; // of the pointer, on the screen
    void press_apart();
    void strike_button(int button, int times);
    void strike(guint keyval, unsigned modifiers = 0);

    _XDisplay *display;
    struct {
        int x, y;
        gint64 time;
    } last_press = {};
    unsigned held = 0;
};

void let_watch(); // waits while somebody watches
