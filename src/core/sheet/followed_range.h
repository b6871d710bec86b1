// A range that somebody remembers while its sheet may change: the cell that a person types into, what a dialog will change.
//
// It goes where its cells go, as a reference in a formula does, also onto another sheet; sorting takes a single cell along.
// While its cells are gone it has no place, and whoever undoes the deletion gives it back.

#pragma once

#include "core/formula/rewrite.h"

#include <functional>
#include <memory>
#include <optional>
#include <vector>

class FollowedRange {
public:
    // `moved` is called after each command that took the range elsewhere, or away, or renamed its sheet. It may end this record.
    FollowedRange(Sheet *sheet, const Range &range, std::function<void()> moved = {});
    ~FollowedRange();
    FollowedRange(const FollowedRange &) = delete;

    std::optional<GlobalRange> get() const; // none: the cells are gone, or their sheet

private:
    struct Step {
        QdlExprRelocateInfo move;
        std::shared_ptr<const ColRowShift> shift; // that of the move, which ends with its command
        OwnedExpr before;
    };
    OwnedExpr place;
    std::vector<Step> steps; // that changed the place, the latest last: an undo takes them back
    std::function<void()> moved;
    bool has_moved = false;

    // `shift`: a copy of that of the move, for all who follow it.
    void follow(const QdlExprRelocateInfo &move, const std::vector<Range> &lost,
                const std::shared_ptr<const ColRowShift> &shift = {});
    void set(OwnedExpr place);
    static bool takes_back(const QdlExprRelocateInfo &move, const Step &step);

    friend void followed_ranges_relocate(const QdlExprRelocateInfo &move, const std::vector<Range> &lost);
    friend void followed_ranges_rearrange(Sheet *sheet, const Range &range,
                                          const std::function<CellPos(CellPos)> &place);
    friend void followed_ranges_rename(const Sheet *sheet);
    friend void followed_ranges_tell();
};

// ---- For those who move cells, whether a command is done or undone

// `lost`: what was deleted or overwritten on the target sheet before the cells arrived.
void followed_ranges_relocate(const QdlExprRelocateInfo &move, const std::vector<Range> &lost);
void followed_ranges_rearrange(Sheet *sheet, const Range &range, const std::function<CellPos(CellPos)> &place);
void followed_ranges_rename(const Sheet *sheet); // its cells have another name, which is told as a move is
void followed_ranges_tell();                     // after the command
