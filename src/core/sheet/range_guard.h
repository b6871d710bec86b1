// Guards for changes that must not cut an array formula or a merged region, nor fill the memory. They answer true when it would
// happen, after telling the command context, which may be null. `ignore`, which may be null, is a range in which it doesn't
// matter.

#pragma once

#include "core/value/range.h"

#include <cstdint>

struct QdlCmdContext;

bool sheet_range_splits_array(const Sheet *sheet, const Range *r, const Range *ignore, QdlCmdContext *cc);
bool sheet_range_splits_region(const Sheet *sheet, const Range *r, const Range *ignore, QdlCmdContext *cc);
// Holds any part of one, cut or whole.
bool sheet_range_contains_region(const Sheet *sheet, const Range *r, QdlCmdContext *cc);

// So many new ones, and so many that will be kept as fillings: those take no memory here, but some when they are searched or
// read from a file.
bool cells_exceed_memory(uint64_t count, uint64_t filled, QdlCmdContext *cc);
