// What stood in cells before a tool wrote into them, kept until its dialog ends. Another window may insert or delete rows
// meanwhile: it belongs where the cells are then.
//
// What a tool tries out belongs to the workbook only once somebody accepts it: what is saved by itself has what stood there before, and
// so has a sheet that is taken away and comes back.

#pragma once

#include "core/sheet/cell_region.h"
#include "core/sheet/followed_range.h"

#include <memory>

class ReplacedCells {
public:
    explicit ReplacedCells(OwnedRegion saved); // by cellregion_save

    OwnedRegion take(); // to be put back; null when the cells have left their sheet, even in part

private:
    struct Record {
        explicit Record(OwnedRegion saved);
        ~Record();
        Record(const Record &) = delete;
        OwnedRegion take();

        OwnedRegion saved;
        std::unique_ptr<FollowedRange> cells;
    };
    std::unique_ptr<Record> record;

    static std::vector<Record *> all; // the oldest first
    friend void replaced_cells_put_back(const Sheet *sheet);
    friend class AcceptedContents;
};

// Those that can be put back, in the same order.
std::vector<OwnedRegion> replaced_cells_take(std::vector<ReplacedCells> &all);

void replaced_cells_put_back(const Sheet *sheet); // for good: the sheet leaves

// While this lives, the workbook's cells hold what was accepted.
class AcceptedContents {
public:
    explicit AcceptedContents(Workbook *wb);
    ~AcceptedContents();
    AcceptedContents(const AcceptedContents &) = delete;

private:
    Workbook *wb;
    std::vector<OwnedRegion> tried; // in the order in which it is put back
};
