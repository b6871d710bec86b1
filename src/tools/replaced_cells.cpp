/*
 * Keeps saved cell contents together with a range that follows the cells, and moves the contents
 * to where the cells are when they are taken back.
 */
#include "tools/replaced_cells.h"

static Range range_of(const CellRegion &region)
{
    const CellPos &base = region.base;
    return {base, {base.col + region.cols - 1, base.row + region.rows - 1}};
}

// `saved` is declared before `cells` and so is set first; the parameter is empty by then, hence
// `this->saved`.
ReplacedCells::ReplacedCells(OwnedRegion saved)
    : saved(std::move(saved)), cells(std::make_unique<FollowedRange>(this->saved->origin_sheet, range_of(*this->saved)))
{
}

// To be called once, as success gives the contents away.
OwnedRegion ReplacedCells::take()
{
    const auto place = cells->get();
    if (!place || place->sheet != saved->origin_sheet || range_width(&place->range) != saved->cols ||
        range_height(&place->range) != saved->rows)
        return nullptr;
    const CellPos &now = place->range.start;
    // The offsets need the old base, so it is replaced last: a base moved from row 4 to 7 adds 3.
    saved->sizes.cols.first += now.col - saved->base.col;
    saved->sizes.rows.first += now.row - saved->base.row;
    saved->base = now;
    return std::move(saved);
}

std::vector<OwnedRegion> replaced_cells_take(std::vector<ReplacedCells> &all)
{
    std::vector<OwnedRegion> present;
    for (ReplacedCells &cells : std::exchange(all, {}))
        if (OwnedRegion region = cells.take())
            present.push_back(std::move(region));
    return present;
}
