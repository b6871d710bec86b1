// The main window, and what happens to the description as a whole: new, open, save, preview, run.
//
// Whatever would throw away unsaved changes asks first, and then goes on from the answer: at once, after a successful
// save, or never.

#pragma once

#include "builder/ui.h"

// Makes the main window with an empty description. It ends the main loop when a person exits.
GtkWidget *main_window_new();

// Replaces the description without a question.
void open_file(const char *path);

// A text that was dropped on the window: the address of a local file, which is opened after the question.
void open_dropped(const char *text);
