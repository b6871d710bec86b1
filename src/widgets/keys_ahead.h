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
bool begins_text(guint key);  // the same, but for a space, which presses buttons

// A message may come between the cells that somebody fills without looking up. One that opens while this is there takes no key
// until it has been seen for half a second without one, and what is typed on into it is kept. Of several the last one keeps.
class KeptKeys {
public:
    explicit KeptKeys(std::vector<OwnedEvent> &keys);
    ~KeptKeys();
    KeptKeys(const KeptKeys &) = delete;
};
bool keys_are_kept();
void keep_key(const GdkEventKey *event); // if they are
// Whoever corrects a text types it into the message first, looks up, and types it once more: this one isn't meant for the next
// cell. Who has typed on copies a list, in which the next entry may well read the same.
void drop_kept_word(std::vector<OwnedEvent> &keys, const std::string &word);
// Before what is typed next. Only what holds a text is brought: who has pressed "n" or Enter twice meant the message. True if
// it was.
bool bring_kept_keys(GtkWindow *window, std::vector<OwnedEvent> &keys);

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
