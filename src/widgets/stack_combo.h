// A button, and a list of what it can be done for: undo and redo. The pointer marks the rows from the top down to where
// it is, and so do the arrows; a click there, or Enter, chooses them all.
//
// Signal: "pop" (gpointer key), the key of the lowest chosen row. The button chooses the top one.

#pragma once

#include "widgets/combo_box.h"

enum OvStackColumn { OV_STACK_LABEL, OV_STACK_KEY }; // of its list store: a text and a pointer

struct OvComboStackFields {
    GtkWidget *image = nullptr; // in the button
    GtkWidget *list = nullptr;
    bool pressed = false; // the list was, and the button is still held
};
struct OvComboStack : OvComboBox, OvComboStackFields {};
struct OvComboStackClass : OvComboBoxClass {};
GType ov_combo_stack_get_type();

GtkWidget *ov_combo_stack_new(GtkListStore *rows, GtkWidget *image);
