/*
 * Keeps remembered ranges on their cells while commands move, delete, sort or rename. Each record
 * holds its place as a reference expression, so that the formula rewriter carries it by the same
 * rules as a formula, and enters itself in one static set which the free functions walk. During a
 * command, followed_ranges_relocate, followed_ranges_rearrange and followed_ranges_rename change
 * places or mark records; followed_ranges_tell runs the callbacks of the marked ones afterwards.
 * Records also stack the steps that changed them, so that the opposite move brings back the very
 * expression from before.
 */
#include "core/sheet/followed_range.h"

#include "core/sheet/colrow_shift.h"
#include "core/sheet/sheet.h"
#include "core/value/value.h"

#include <algorithm>
#include <unordered_set>

static std::unordered_set<FollowedRange *> all; // Find follows a hundred thousand

static OwnedExpr reference_to(Sheet *sheet, const Range &range)
{
    const CellRef a = {sheet, range.start.col, range.start.row, false, false},
                  b = {sheet, range.end.col, range.end.row, false, false};
    return OwnedExpr(range_is_singleton(&range) ? qdl_expr_new_cellref(&a)
                                                : qdl_expr_new_constant(value_new_cellrange_unsafe(&a, &b)));
}

FollowedRange::FollowedRange(Sheet *sheet, const Range &range, std::function<void()> moved)
    : place(reference_to(sheet, range)), moved(std::move(moved))
{
    all.insert(this);
}

FollowedRange::~FollowedRange()
{
    all.erase(this);
}

std::optional<GlobalRange> FollowedRange::get() const
{
    // A place whose cells were deleted no longer yields a range. A sheet without `deps` counts as
    // gone as well.
    const OwnedValue range(qdl_expr_get_range(place.get()));
    GlobalRange found;
    if (!range || !value_to_global_range(range.get(), &found) || !IS_SHEET(found.sheet) || !found.sheet->deps)
        return {};
    return found;
}

void FollowedRange::set(OwnedExpr new_place)
{
    place = std::move(new_place);
    has_moved = true;
}

// ---- Moves

bool FollowedRange::takes_back(const QdlExprRelocateInfo &move, const Step &step)
{
    // An undo goes the opposite way, so the two sheets are swapped. A1:B2 moved by 3 columns
    // arrives at D1:E2; what takes it back starts at D1:E2 with a column offset of -3.
    const QdlExprRelocateInfo &earlier = step.move;
    if (move.origin_sheet != earlier.target_sheet || move.target_sheet != earlier.origin_sheet)
        return false;
    // Inserting and deleting the same columns or rows share origin and list and differ in
    // `is_insert` alone. The step's own copy is compared, since the pointer inside its kept move
    // has ended with the command.
    if (move.shift || step.shift)
        return move.shift && step.shift && move.origin == earlier.origin &&
               move.shift->is_cols == step.shift->is_cols && move.shift->is_insert != step.shift->is_insert &&
               std::ranges::equal(move.shift->list(), step.shift->list(),
                                  [](const auto &a, const auto &b) { return a.first == b.first && a.last == b.last; });
    Range arrived = earlier.origin;
    range_translate(&arrived, earlier.col_offset, earlier.row_offset);
    return move.col_offset == -earlier.col_offset && move.row_offset == -earlier.row_offset && move.origin == arrived;
}

void FollowedRange::follow(const QdlExprRelocateInfo &move, const std::vector<Range> &lost,
                           const std::shared_ptr<const ColRowShift> &shift)
{
    // Only the latest step is compared, so undo has to come in reverse order. Rewriting could not
    // revive a reference to deleted cells; the kept expression does.
    if (!steps.empty() && takes_back(move, steps.back())) {
        set(std::move(steps.back().before));
        steps.pop_back();
        return;
    }
    OwnedExpr before(qdl_expr_ref(place.get()));
    const auto rewrite = [&](const QdlExprRelocateInfo &info) {
        const QdlExprRewriteInfo request = {
            .kind = QDL_EXPR_REWRITE_RELOCATE_NAME, .pos = {{0, 0}, info.origin_sheet, nullptr}, .relocate = info};
        if (OwnedExpr followed(qdl_expr_rewrite(place.get(), &request)); followed)
            set(std::move(followed));
    };
    // What was lost goes before the cells arrive: the other way round, a range that has just come
    // to that spot would be taken for an overwritten one.
    for (const Range &range : lost)
        rewrite(relocation_off_sheet(move.target_sheet, range));
    rewrite(move);
    if (place != before || !get()) // while it is gone, too: the undo that brings it back is told from the others
        steps.push_back({move, shift, std::move(before)});
}

void followed_ranges_relocate(const QdlExprRelocateInfo &move, const std::vector<Range> &lost)
{
    // One copy serves all records, whose steps outlive the command.
    const auto shift = move.shift && !all.empty() ? std::make_shared<const ColRowShift>(*move.shift) : nullptr;
    for (FollowedRange *followed : all)
        followed->follow(move, lost, shift);
}

void followed_ranges_rearrange(Sheet *sheet, const Range &range, const std::function<CellPos(CellPos)> &place)
{
    for (FollowedRange *followed : all) {
        const auto at = followed->get();
        // Sorting may scatter a larger range, so it stays where it is. A single cell is followed
        // as a move of its own, which the undo of the sorting can take back.
        if (!at || at->sheet != sheet || !range_is_singleton(&at->range) ||
            !range_contains(&range, at->range.start.col, at->range.start.row))
            continue;
        const auto [col, row] = at->range.start;
        if (const CellPos target = place({col, row}); !(target == CellPos{col, row}))
            followed->follow({.origin = at->range,
                              .origin_sheet = sheet,
                              .target_sheet = sheet,
                              .col_offset = target.col - col,
                              .row_offset = target.row - row},
                             {});
    }
}

void followed_ranges_rename(const Sheet *sheet)
{
    for (FollowedRange *followed : all)
        if (const auto at = followed->get(); at && at->sheet == sheet)
            followed->has_moved = true;
}

void followed_ranges_tell()
{
    // A callback may make or end records, which changes the set, so the walk goes over a copy and
    // asks whether a record still exists before touching it. The mark is cleared before the call,
    // so that telling again from within doesn't repeat it.
    for (const std::vector<FollowedRange *> told(all.begin(), all.end()); FollowedRange * followed : told)
        if (all.contains(followed) && std::exchange(followed->has_moved, false) && followed->moved)
            std::function(followed->moved)(); // a copy: the record may end meanwhile
}
