// Controls that are on or off: the checkbox, the toggle button, which is one drawn as a button, and the radio button.
//
// The link of a checkbox is a cell that has TRUE or FALSE. Radio buttons that are linked to the same cell exclude each other:
// each has a number, and the one whose number stands in the cell is on.

#pragma once

#include "objects/control.h"

GType sheet_widget_checkbox_get_type();
GType sheet_widget_toggle_button_get_type();
GType sheet_widget_radio_button_get_type();

inline void sheet_widget_checkbox_set_label(SheetObject *so, const char *text)
{
    control_set_label(so, text);
}
inline void sheet_widget_radio_button_set_label(SheetObject *so, const char *text)
{
    control_set_label(so, text);
}
void sheet_widget_checkbox_set_link(SheetObject *so, QdlExpr *link); // null: none

// The radio button's number.
int control_radio_number_get(const SheetObject *so);
void control_radio_number_set(SheetObject *so, int number);
// It takes the next one when another button of its sheet has it for the same cell.
void control_radio_number_keep_apart(SheetObject *so);
