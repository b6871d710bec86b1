// A dialog that is as small as one of its fields, so that the sheet below it is seen while cells are picked for that field.

#pragma once

#include <gtk/gtk.h>

void dialog_roll_up(GtkWidget *field);
bool dialog_is_rolled_up(GtkWidget *dialog);
bool dialog_unroll(GtkWidget *field); // brings everything back; false when it is all there
