/*
 * Keeps the former contents of overwritten cells, so that they can be put back even after the
 * cells have moved. Each record stands in a shared list while it lives and pairs a saved region
 * with a range that follows its cells. Taking hands the region over once, at its present place, or
 * gives null if the range is lost, resized or on another sheet. AcceptedContents puts the old
 * contents in for its lifetime, then brings back what it found.
 */
#include "core/sheet/replaced_cells.h"

#include "core/formula/recalc.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/sheet.h"

#include <ranges>

std::vector<ReplacedCells::Record *> ReplacedCells::all;

static Range range_of(const CellRegion &region)
{
    const CellPos &base = region.base;
    return {base, {base.col + region.cols - 1, base.row + region.rows - 1}};
}

ReplacedCells::Record::Record(OwnedRegion saved)
    : saved(std::move(saved)), cells(std::make_unique<FollowedRange>(this->saved->origin_sheet, range_of(*this->saved)))
{
    // Records are listed in order of creation, which the loops below rely on.
    all.push_back(this);
}

ReplacedCells::Record::~Record()
{
    std::erase(all, this);
}

OwnedRegion ReplacedCells::Record::take()
{
    const auto place = saved ? cells->get() : std::nullopt;
    if (!place || place->sheet != saved->origin_sheet || range_width(&place->range) != saved->cols ||
        range_height(&place->range) != saved->rows)
        return nullptr;
    const CellPos &now = place->range.start;
    // The saved sizes have positions of their own: if the cells went from column 2 to 5, these
    // shift by 3 too.
    saved->sizes.cols.first += now.col - saved->base.col;
    saved->sizes.rows.first += now.row - saved->base.row;
    saved->base = now;
    return std::move(saved);
}

ReplacedCells::ReplacedCells(OwnedRegion saved) : record(std::make_unique<Record>(std::move(saved))) {}

OwnedRegion ReplacedCells::take()
{
    return record->take();
}

std::vector<OwnedRegion> replaced_cells_take(std::vector<ReplacedCells> &all)
{
    std::vector<OwnedRegion> present;
    for (ReplacedCells &cells : std::exchange(all, {}))
        if (OwnedRegion region = cells.take())
            present.push_back(std::move(region));
    return present;
}

void replaced_cells_put_back(const Sheet *sheet)
{
    // Newest first: where regions overlap, the oldest contents are written last and stay.
    for (ReplacedCells::Record *record : ReplacedCells::all | std::views::reverse)
        if (record->saved && record->saved->origin_sheet == sheet)
            if (const OwnedRegion region = record->take())
                (void)cellregion_restore(region.get(), PASTE_CONTENT, nullptr);
}

AcceptedContents::AcceptedContents(Workbook *wb) : wb(wb)
{
    for (ReplacedCells::Record *record : ReplacedCells::all | std::views::reverse) {
        OwnedRegion region = record->take();
        if (!region)
            continue;
        if (region->origin_sheet->workbook == wb) {
            const Range range = range_of(*region);
            // Put in front, so that the destructor undoes the latest restore first.
            tried.emplace(tried.begin(), cellregion_save(region->origin_sheet, &range));
            (void)cellregion_restore(region.get(), PASTE_CONTENT, nullptr);
        }
        // take() emptied the record; with its region back it can be used again.
        record->saved = std::move(region);
    }
    if (!tried.empty())
        workbook_recalc(wb);
}

AcceptedContents::~AcceptedContents()
{
    for (const OwnedRegion &region : tried)
        (void)cellregion_restore(region.get(), PASTE_CONTENT, nullptr);
    if (!tried.empty())
        workbook_recalc(wb);
}
