// What the dialogs for the width of columns and the height of rows decide.

#pragma once

#include "core/workbook/sheet_view.h"

struct SelectedSize {
    double points;   // of the first selected column or row
    bool is_default; // nobody has set the size of any of them, and none has another one for what it holds
    bool is_common;  // all have that of the first one
};
SelectedSize selected_size(SheetView *sv, bool is_cols);

int size_in_pixels(double points, double zoom, double dpi);
