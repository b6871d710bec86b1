// What stood in cells before a tool wrote into them, kept until its dialog ends. Another window may insert or delete rows
// meanwhile: it belongs where the cells are then.

#pragma once

#include "core/sheet/cell_region.h"
#include "core/sheet/followed_range.h"

#include <memory>

class ReplacedCells {
public:
    explicit ReplacedCells(OwnedRegion saved); // by cellregion_save

    OwnedRegion take(); // to be put back; null when the cells have left their sheet, even in part

private:
    OwnedRegion saved;
    std::unique_ptr<FollowedRange> cells;
};

// Those that can be put back, in the same order.
std::vector<OwnedRegion> replaced_cells_take(std::vector<ReplacedCells> &all);
