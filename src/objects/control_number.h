// Controls for a whole number between two others: scrollbar, spin button and slider. Their link is a cell that has the
// number: moving the control writes it there.

#pragma once

#include "objects/control.h"

// What the dialog asks for.
struct ControlNumbers {
    double min = 0, max = 99, inc = 1, page = 10;
};

GType sheet_widget_adjustment_get_type(); // of all three; abstract
GType sheet_widget_scrollbar_get_type();
GType sheet_widget_spinbutton_get_type();
GType sheet_widget_slider_get_type();

// Without a link the old one stays.
void sheet_widget_adjustment_set_details(SheetObject *so, QdlExpr *link, int value, int min, int max, int inc,
                                         int page);

ControlNumbers control_numbers_get(const SheetObject *so);
void control_numbers_set(SheetObject *so, const ControlNumbers &numbers);
