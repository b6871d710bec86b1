/*
 * Remembers, for each workbook, the moves, deletions and renamings of sheets since it was last
 * saved, so that others can be taken back to the saved state when the changes are thrown away. The
 * notes lie in one map in the order in which they were made. ThrownMoves takes a workbook's notes
 * out of it and works through them from the latest to the earliest.
 */
#include "core/formula/unsaved_moves.h"

#include "core/formula/dep_container.h"
#include "core/formula/name.h"
#include "core/sheet/colrow_shift.h"
#include "core/style/validation_relocate.h"
#include "core/workbook/absent_sheet.h"
#include "core/workbook/application.h"
#include "core/workbook/workbook.h"

#include <algorithm>

namespace
{
struct UnsavedMoves {
    std::vector<PastMove> moves;
    uint64_t saved = 0;
    bool missed_some = false; // of other workbooks
};
} // namespace

static std::unordered_map<const Workbook *, UnsavedMoves> unsaved;

void unsaved_move_note(const QdlExprRelocateInfo &back, uint64_t change)
{
    if (back.origin_sheet->workbook != back.target_sheet->workbook) // the other workbook keeps the cells
        return;
    // The note needs a shift of its own, since the caller's may not last. It lies on the heap, so
    // the pointer in `back` stays right when the vector grows or is reversed.
    auto shift = back.shift ? std::make_shared<const ColRowShift>(*back.shift) : nullptr;
    auto &past = unsaved[back.origin_sheet->workbook].moves.emplace_back(back, std::move(shift), change, nullptr, "");
    past.back.shift = past.shift.get();
}

void unsaved_deletion_note(Sheet *sheet, uint64_t change)
{
    unsaved[sheet->workbook].moves.push_back({{}, nullptr, change, sheet, {}});
}

// The old name must not be empty: by the name alone deleted_sheets and saved_names tell a renaming
// from a deletion.
void unsaved_name_note(Sheet *sheet, const char *old_name)
{
    unsaved[sheet->workbook].moves.push_back({{}, nullptr, 0, sheet, old_name});
}

// The new number is unique among all workbooks, so marks taken earlier no longer fit, even if as
// many moves are noted again.
void unsaved_moves_forget(const Workbook *wb)
{
    static uint64_t latest;
    UnsavedMoves &now = unsaved[wb];
    now.moves.clear();
    now.saved = ++latest;
}

void unsaved_moves_note_reader(const Workbook *wb)
{
    // The right side is evaluated first, so an entry for `wb` is added only after the walk through
    // the map.
    unsaved[wb].missed_some = std::ranges::any_of(unsaved, [wb](const auto &known) {
        return !known.second.moves.empty() && workbook_is_read_by(known.first, wb);
    });
}

bool unsaved_moves_were_missed(const Workbook *wb)
{
    const auto found = unsaved.find(wb);
    return found != unsaved.end() && found->second.missed_some;
}

UnsavedMark unsaved_moves_mark(const Workbook *wb)
{
    const UnsavedMoves &now = unsaved[wb];
    return {now.saved, now.moves.size()};
}

// With a mark of two moves and five noted now, the last three go. After a save in between, or with
// fewer moves than marked, nothing is changed and the result is false.
bool unsaved_moves_return(const Workbook *wb, const UnsavedMark &mark)
{
    UnsavedMoves &now = unsaved[wb];
    if (now.saved != mark.saved || now.moves.size() < mark.noted)
        return false;
    now.moves.erase(now.moves.begin() + long(mark.noted), now.moves.end());
    return true;
}

ThrownMoves::ThrownMoves(const Workbook *wb) : wb(wb)
{
    if (const auto found = unsaved.extract(wb))
        moves = std::move(found.mapped().moves);
    std::ranges::reverse(moves);
}

std::vector<Dependent *> ThrownMoves::broken() const
{
    std::vector<Dependent *> broken;
    for (const PastMove &past : moves)
        for (Dependent *dep : dependents_to_repair(past.change))
            broken.push_back(dep);
    return broken;
}

// Undoes one change after another, each on the result of the one before: if two rows and then
// three came in above A5, A10 becomes A7 and then A5. The repair comes after the way back, because
// a repaired reference is already as it was before the move and must not be moved again. Null
// means that nothing changed.
OwnedExpr ThrownMoves::before(const QdlExpr *expr, QdlExprRewriteKind kind, const EvalPos &pos) const
{
    OwnedExpr earlier;
    for (const PastMove &past : moves) {
        const QdlExprRewriteInfo back = {.kind = kind, .pos = pos, .relocate = past.back};
        const QdlExprRewriteInfo repair = {.kind = QDL_EXPR_REWRITE_REPAIR, .change = past.change};
        for (const QdlExprRewriteInfo *info : {&back, &repair})
            if (info == &repair || past.back.origin_sheet)
                if (OwnedExpr rewritten(qdl_expr_rewrite(earlier ? earlier.get() : expr, info)); rewritten)
                    earlier = std::move(rewritten);
    }
    return earlier;
}

void ThrownMoves::take_back(Dependent *dep) const
{
    EvalPos pos;
    eval_pos_init_dep(&pos, dep);
    const OwnedExpr earlier = before(dep->expression, QDL_EXPR_REWRITE_RELOCATE, pos);
    if (!earlier)
        return;
    dependent_set_expr(dep, earlier.get());
    if (!dependent_is_copy(dep))
        sheet_set_dirty(dep->sheet, true);
}

// Names in the workbook that is thrown away are left alone. Validations are changed in place, so
// they go through the moves here, in the same order as in before().
void ThrownMoves::take_back_names_and_rules() const
{
    if (moves.empty())
        return;
    each_name([&](QdlNamedExpr *nexpr) {
        if (nexpr->pos.wb == wb)
            return;
        const EvalPos pos = {nexpr->pos.eval, nexpr->pos.sheet, nullptr};
        if (OwnedExpr earlier = before(nexpr->expr, QDL_EXPR_REWRITE_RELOCATE_NAME, pos))
            expr_name_set_expr(nexpr, earlier.release());
    });
    for (const PastMove &past : moves) {
        if (past.back.origin_sheet)
            validations_relocate(past.back, nullptr, wb);
        validations_repair({.kind = QDL_EXPR_REWRITE_REPAIR, .change = past.change});
    }
}

// A sheet noted twice is listed once, and one that is a sheet now is left out.
std::vector<Sheet *> ThrownMoves::deleted_sheets() const
{
    std::vector<Sheet *> deleted;
    for (const PastMove &past : moves)
        if (past.sheet && past.name.empty() && !IS_SHEET(past.sheet) &&
            std::ranges::find(deleted, past.sheet) == deleted.end())
            deleted.push_back(past.sheet);
    return deleted;
}

// A sheet renamed from A to B to C gives B, then A, so whoever applies them in turn ends with the
// saved name.
std::vector<std::pair<Sheet *, std::string>> ThrownMoves::saved_names() const
{
    std::vector<std::pair<Sheet *, std::string>> names; // the earliest last
    for (const PastMove &past : moves)
        if (!past.name.empty())
            names.emplace_back(past.sheet, past.name);
    return names;
}
