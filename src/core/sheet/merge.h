// Merged regions: rectangles that show the contents of their top-left cell, the corner. No two overlap.

#pragma once

#include "base/outcome.h"
#include "core/value/range.h"

struct MergedRegions;
struct QdlCmdContext;
struct QdlExprRelocateInfo;

// `clear`: the covered cells lose their contents.
Outcome sheet_merge_add(Sheet *sheet, const Range *r, bool clear, QdlCmdContext *cc);
Outcome sheet_merge_remove(Sheet *sheet, const Range *r);

// The regions stay with the sheet and are valid until the next change.
const Range *sheet_merge_contains_pos(const Sheet *sheet, const CellPos *pos); // or null
const Range *sheet_merge_is_corner(const Sheet *sheet, const CellPos *pos);    // or null
std::vector<Range> sheet_merge_get_overlap(const Sheet *sheet, const Range *range);
std::vector<Range> sheet_merge_get_all(const Sheet *sheet); // lower rows first, then from left to right
void sheet_merge_get_adjacent(const Sheet *sheet, const CellPos *pos, const Range **left, const Range **right);
void sheet_merge_find_container(const Sheet *sheet,
                                Range *target); // grown until it cuts none; whole columns and rows stay

void sheet_merge_relocate(const QdlExprRelocateInfo *ri);
