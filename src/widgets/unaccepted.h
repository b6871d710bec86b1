// What a dialog holds until the person accepts it is something to lose: closing the window behind asks first, and may take it
// along.

#pragma once

#include <gtk/gtk.h>

#include <functional>

void dialog_guard(GtkWindow *dialog, std::function<bool()> has_changes);
void dialog_guard_text(GtkWindow *dialog, GtkTextView *text);
void dialog_guard_fields(GtkWindow *dialog); // what is typed and chosen in it from now on

GtkWindow *dialog_with_changes(GtkWindow *parent); // one over this window; or null
void dialog_accept(GtkWindow *dialog);             // does what it is for; it stays, and says why, when it can't
