// A small grid of cells that belong to no sheet, painted as a sheet's are: the samples in dialogs about formats. Its first
// column and row begin where the group does.
//
// Every cell shows "default-value" in the "default-style", unless a class that derives from this says otherwise. Properties,
// which can only be written: "render-gridlines"; "default-col-width" and "default-row-height", in pixels; "default-style"
// (QdlStyle, which gets a reference); "default-value" (Value, taken over).

#pragma once

#include "canvas/item.h"
#include "core/style/style.h"
#include "core/value/value.h"

struct PreviewGridFields {
    unsigned default_col_width = 64, default_row_height = 17;
    OwnedStyle default_style{mstyle_new_default()};
    OwnedValue default_value{value_new_empty()};
    bool gridlines = false;
};
struct PreviewGrid : OvCanvasGroup, PreviewGridFields {};

// An operation that is left out, or that gives nothing, leaves the default.
struct PreviewGridClass : OvCanvasGroupClass {
    int (*get_col_width)(PreviewGrid *pg, int col); // in pixels
    int (*get_row_height)(PreviewGrid *pg, int row);
    QdlStyle *(*get_style)(PreviewGrid *pg, int col, int row); // lent until all is painted
    Value *(*get_value)(PreviewGrid *pg, int col, int row);    // for the grid to release
};

GType preview_grid_get_type();
