// What a dialog holds until the person accepts it is something to lose: closing the window behind asks first, and may take it
// along.
//
// A dialog has such a guard when it stores what stands in its fields, in the workbook or in the preferences. One that does
// something with what is there already, such as finding, sorting or analysing, holds nothing.

#pragma once

#include <gtk/gtk.h>

#include <functional>

// `accept`: stores them, and closes the dialog; none: its default button does.
void dialog_guard(GtkWindow *dialog, std::function<bool()> has_changes, std::function<void()> accept = {});
void dialog_guard_text(GtkWindow *dialog, GtkTextView *text);
// What is typed and chosen in it from now on.
void dialog_guard_fields(GtkWindow *dialog, std::function<void()> accept = {});

GtkWindow *dialog_with_changes(GtkWindow *parent); // one over this window, or over another dialog there; or null
void dialog_accept(GtkWindow *dialog);             // stores them; the dialog stays, and says why, when it can't
