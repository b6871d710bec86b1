// What is typed while a window opens or closes. Whoever opens a dialog, or answers it, goes on typing at once, while the display
// server still sends the keys to the window before. All keys of the program pass by here; those that come for the window before
// go to the next one.
//
// What opens by itself, such as a timer's question, must not take what is typed: it waits until nobody types. A message about what
// was typed can't wait; whoever types on without looking up means the cells that come next, not the message.

#pragma once

#include "widgets/waiting_events.h"

#include <gtk/gtk.h>

#include <vector>

// The window was just put on the screen or brought to the front: what is typed from now on is for it.
void window_take_keys(GtkWindow *window);

// For a dialog over its parent: it takes them when it opens, and the parent when it closes. quadrel_set_transient does this.
void dialog_follow_keys(GtkWindow *dialog);

bool somebody_types(); // or has paused for a moment only

bool gives_letter(guint key); // by itself or with the next one

// While this is there, what is typed into messages that nobody has read is kept for a window, until it is brought or forgotten.
class KeptKeys {
public:
    explicit KeptKeys(GtkWindow *window);
    ~KeptKeys();
    KeptKeys(const KeptKeys &) = delete;
};
void keep_key(const GdkEventKey *event);
void bring_kept_keys(GtkWindow *window); // before what is typed next
void forget_kept_keys(GtkWindow *window);

// While this is there, what is typed and clicked in a window waits for what was asked for before, such as a paste whose text is on
// its way. After two seconds it goes on, unless that is being done by then.
class HeldInput {
public:
    explicit HeldInput(GtkWindow *window);
    ~HeldInput() { end(); }
    HeldInput(const HeldInput &) = delete;

    void begin_work() { limit.stop(); }
    bool has_ended() const { return !window; }
    bool has_keys() const;
    void end(); // what has waited comes before what is typed next
    bool takes(GtkWindow *at, const GdkEvent *event);

private:
    Weak<GtkWindow> window;
    std::vector<OwnedEvent> events;
    Timer limit;
};
