// Which program has which place in the button box. Nothing here draws: the panel makes the buttons that are missing
// after each change, and a button goes away by itself when its group loses its place.
//
// A group is a launcher or the windows of one program. The first seven groups, or as many as the screen has room for, have
// a class slot each. When there are more, the last slot belongs to the Other button, and the groups without a slot stand in
// the overflow list, which then holds two or more. Groups move up when one goes. A launcher stays for the whole run, with
// and without windows.

#pragma once

#include "base/own.h"

#include <gdk-pixbuf/gdk-pixbuf.h>

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

typedef struct _GtkWidget GtkWidget;
void panel_button_destroy(GtkWidget *button); // in button.cpp

struct ButtonGroup;

struct WindowRecord {
    gulong xid;
    gulong leader; // the window itself when it has none
    std::string wm_class;
    std::string name;                 // short, for a button
    std::vector<std::string> program; // its command; empty when it isn't known
    Ref<GdkPixbuf> icon;
    ButtonGroup *group = nullptr;
};

struct ButtonGroup {
    int slot = -1;                       // -1: it stands in the overflow list
    std::optional<std::string> wm_class; // of its first window, or what the launcher's description says
    std::vector<std::string> exec;       // the launcher's command, or the program of the first window
    bool launcher = false;
    std::string label; // a launcher's; a group of windows is labelled after its first one
    Ref<GdkPixbuf> icon;
    std::vector<WindowRecord *> windows;           // in the order in which they appeared
    Owned<GtkWidget, panel_button_destroy> button; // only while it has a slot
};

struct Slots {
    static constexpr int most = 7;

    int count = most; // at least one
    std::array<ButtonGroup *, most> class_slot = {};
    bool other = false;                  // the Other button holds the last slot
    std::vector<ButtonGroup *> overflow; // in the order in which they lost their place
    std::vector<std::unique_ptr<ButtonGroup>> groups;
    std::vector<std::unique_ptr<WindowRecord>> windows;

    int last() const { return count - 1; }
};

// Null when there are as many launchers as there may be slots; one more is dropped.
ButtonGroup *slots_add_launcher(Slots &slots, ButtonGroup launcher);

// Puts a new window into its group: that of its class, else of its program, else of its leader, else one of its own.
void slots_add_window(Slots &slots, WindowRecord window);

// Forgets a window, which may be unknown. Its group may go with it.
void delete_window_record(Slots &slots, gulong xid);

// The window to raise on a click: the one behind the active window, or the first when that is the last or a stranger.
gulong group_next_window(const ButtonGroup &group, gulong active);
