// The styles of a sheet's cells: every position has one, and uniform areas cost next to nothing.

#pragma once

#include "base/flags.h"
#include "core/sheet/sheet_update.h"
#include "core/style/style.h"

#include <array>
#include <functional>
#include <vector>

class ColRowShift;
struct QdlExprRelocateInfo;

// A rectangle of one style.
struct StyleRegion {
    Range range;
    OwnedStyle style;
};
using StyleList = std::vector<StyleRegion>; // in no particular order

void sheet_style_init(Sheet *sheet);
void sheet_style_shutdown(Sheet *sheet);

const QdlStyle *sheet_style_get(const Sheet *sheet, int col, int row);
QdlStyle *sheet_style_default(const Sheet *sheet); // with a reference

// These take over the style. A complete one replaces what is there; a partial one is merged over it.
void sheet_style_set_pos(Sheet *sheet, int col, int row, QdlStyle *style);
void sheet_style_set_range(Sheet *sheet, const Range *range, QdlStyle *style);
void sheet_style_apply_range(Sheet *sheet, const Range *range, QdlStyle *pstyle);
void sheet_style_apply_border(Sheet *sheet, const Range *range, StyleBorder *const *borders); // by StyleBorderLocation

// The sheet's own record of a complete style, linked for the caller; takes over the reference.
QdlStyle *sheet_style_find(Sheet *sheet, QdlStyle *style);
void sheet_style_unlink(Sheet *sheet, QdlStyle *style);
void sheet_style_foreach(const Sheet *sheet, const std::function<void(QdlStyle *)> &func);

// Calls `func` with each style that is used in the range and a rectangle full of it, which may reach beyond the range.
// The rectangles don't overlap; those above others come first, and those to the left of others. Null: the whole sheet.
void sheet_style_each_piece(const Sheet *sheet, const Range *range,
                            const std::function<void(const QdlStyle *, const Range &)> &func);

// Positions count from the range's corner; null: the whole sheet.
StyleList sheet_style_get_list(const Sheet *sheet, const Range *range);
StyleList sheet_style_get_validation_list(const Sheet *sheet, const Range *range);
// What the caller must then bring up to date.
SpanUpdateFlags sheet_style_set_list(Sheet *sheet, const CellPos *corner, bool transpose, const StyleList &list);
const QdlStyle *style_list_get_style(const StyleList &list, const CellPos *pos); // or null

void sheet_style_relocate(const QdlExprRelocateInfo *rinfo);
void sheet_style_shift(Sheet *sheet, const ColRowShift &shift);

StyleColor *sheet_style_get_auto_pattern_color(const Sheet *sheet);               // with a reference
void sheet_style_set_auto_pattern_color(Sheet *sheet, StyleColor *pattern_color); // takes over the reference
void sheet_style_update_grid_color(const Sheet *sheet);
