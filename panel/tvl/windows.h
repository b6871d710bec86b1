// Other programs' windows, by their X ids. A window may go at any time: its answers are then those of a window that
// has nothing.

#pragma once

#include <gdk-pixbuf/gdk-pixbuf.h>
#include <glib-object.h>

#include <optional>
#include <string>
#include <vector>

gulong tvl_root_window();
gulong tvl_atom(const char *name);

// The windows that the window manager looks after, in the order in which they appeared.
std::vector<gulong> tvl_get_client_windows();

// The first item of a property that holds 32-bit items (atoms, windows, numbers), 0 when the window doesn't have it.
gulong tvl_get_window_property(gulong window, const char *property);

std::optional<std::string> tvl_get_wm_class(gulong window);
gulong tvl_get_wm_leader(gulong window); // 0 when it has none
std::optional<std::string> tvl_get_window_name(gulong window);
std::optional<std::string> tvl_get_window_icon_name(gulong window);

// Its largest icon, or null. The caller owns the reference.
GdkPixbuf *tvl_get_window_icon(gulong window);

bool tvl_window_is_transient(gulong window);         // it belongs to another window
bool tvl_window_is_override_redirect(gulong window); // the window manager leaves it alone

// The command of its program, as the window says it. Empty when it doesn't: most say their process instead.
std::vector<std::string> tvl_get_wm_command(gulong window);

// Sends a message to the root window, as programs ask the window manager for something.
void tvl_send_root_message(const char *type, gulong window, long first_word, long event_mask);

// Follows those windows. Sends "window-added", "window-removed" and "window-renamed", each with a window's id. A window
// that changes its class, as office programs do when a document is there, is removed and added.
struct TvlWindowListFields {
    std::vector<gulong> clients;
};
struct TvlWindowList : GObject, TvlWindowListFields {};
struct TvlWindowListClass : GObjectClass {};

GType tvl_window_list_get_type();
TvlWindowList *tvl_window_list_new(); // the caller owns the reference
const std::vector<gulong> &tvl_window_list_get_clients(const TvlWindowList *list);
