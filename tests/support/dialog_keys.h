// The keys that lead to a dialog's controls: the underlined letters.

#pragma once

#include <gtk/gtk.h>

#include <string>

// Pairs of labels in sight together that share a key, with what they say; empty when there is none.
std::string labels_with_one_key(GtkWidget *window);
