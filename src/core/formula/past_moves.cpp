/*
 * Keeps a timed history of cell moves, sheet deletions and renamings by workbook, so that
 * references from other files can be carried from the state at one time to the state at another.
 * The note functions append records, and undo gives the undone ones an end time. `MovesBetween`
 * compares two times and lists the steps that lead from one to the other; its methods apply them
 * to formulas, names and validation rules, or list the sheets concerned. Writing a file notes when
 * it was written, and `past_moves_follow` starts from such times to bring a reader's references up
 * to date.
 */
#include "core/formula/past_moves.h"

#include "base/text.h"
#include "core/formula/dep_container.h"
#include "core/formula/name.h"
#include "core/formula/recalc.h"
#include "core/formula/relocate.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_shift.h"
#include "core/style/validation_relocate.h"
#include "core/workbook/absent_sheet.h"
#include "core/workbook/application.h"
#include "core/workbook/workbook.h"
#include "office/uri.h"

#include <algorithm>
#include <ranges>

namespace
{
struct PastMoves {
    std::vector<PastMove> moves;
    std::unordered_map<std::string, int64_t> places;  // its URIs, and since when other files can mean it by them
    std::unordered_map<std::string, int64_t> readers; // files with references to it, and when they were written
};
} // namespace

static std::unordered_map<const Workbook *, PastMoves> past;
static std::unordered_map<std::string, int64_t> written; // when files were, by their stamps

static int64_t now()
{
    // Times are strictly increasing, even when two events fall into one microsecond or the clock
    // is set back: after 1000, a clock that says 990 gives 1001. Otherwise a move and a file
    // written right after it could not be put in order.
    static int64_t latest;
    return latest = std::max(latest + 1, g_get_real_time());
}

void past_move_note(const QdlExprRelocateInfo &move, const QdlExprRelocateInfo &back, uint64_t change)
{
    if (back.origin_sheet->workbook != back.target_sheet->workbook) // the other workbook keeps the cells
        return;
    const auto copy = [](const ColRowShift *shift) {
        return shift ? std::make_shared<const ColRowShift>(*shift) : nullptr;
    };
    PastMove &noted = past[back.origin_sheet->workbook].moves.emplace_back(PastMove{.move = move,
                                                                                    .back = back,
                                                                                    .shift = copy(move.shift),
                                                                                    .shift_back = copy(back.shift),
                                                                                    .change = change,
                                                                                    .made = now()});
    // The record outlives the caller's shifts, so it points to its own copies. These lie on the
    // heap and keep their address when the vector grows and moves its records.
    noted.move.shift = noted.shift.get();
    noted.back.shift = noted.shift_back.get();
    // True when some cell with content goes to a lower column or row, as when those below a gap
    // move up. `broken_by` reads it later, when the cells have already moved, so it must be found
    // out now.
    if (move.shift)
        noted.move.closes_up = sheet_has_cell(move.origin_sheet, move.origin, [&](const Cell *cell) {
            return (cell_has_expr(cell) || !cell_is_empty(cell)) &&
                   move.shift->offset(move.shift->is_cols ? cell->pos.col : cell->pos.row) < 0;
        });
}

const PastMove *past_move_of(const Workbook *wb, uint64_t change)
{
    const auto known = past.find(wb);
    if (known == past.end())
        return nullptr;
    // A record without an origin sheet is a deletion or a renaming, and counts as no move. The
    // result points into the vector: the next note may invalidate it.
    const auto found = std::ranges::find(known->second.moves, change, &PastMove::change);
    return found == known->second.moves.end() || !found->move.origin_sheet ? nullptr : &*found;
}

void past_deletion_note(Sheet *sheet, uint64_t change)
{
    // Neither a move nor an old name is set, which is how `deleted_sheets` tells a deletion from
    // the other records.
    past[sheet->workbook].moves.push_back({.change = change, .sheet = sheet, .made = now()});
}

void past_name_note(Sheet *sheet, const char *new_name)
{
    // The old name is read from the sheet itself, so this must be called before the sheet takes
    // its new one.
    past[sheet->workbook].moves.push_back(
        {.sheet = sheet, .old_name = sheet->name_unquoted.c_str(), .new_name = new_name, .made = now()});
}

void past_moves_file_written(const Workbook *wb)
{
    const int64_t time = written[wb->file_stamp] = now();
    // Only the first time for a URI is kept. Saving again must not make it later, since other
    // files may have referred to this place since then.
    past[wb].places.try_emplace(wb->uri.value_or(""), time);
    for (const Workbook *read : qdl_app_workbook_list())
        if (read != wb && wb->uri && std::ranges::count(workbook_readers(read), wb))
            past[read].readers[*wb->uri] = time;
}

static int64_t file_time(const Workbook *wb)
{
    const bool is_being_read = wb->file_stamp.empty() && wb->uri;
    const auto known = written.find(is_being_read ? ov_file_stamp(wb->uri->c_str()) : wb->file_stamp);
    // Without a file the time is 0, which is before every record: seen from there, all moves still
    // in force are yet to be done.
    return known != written.end() ? known->second : wb->uri ? ov_file_time(wb->uri->c_str()) : 0;
}

size_t past_moves_count(const Workbook *wb)
{
    return past[wb].moves.size();
}

void past_moves_undo(const Workbook *wb, size_t begin, size_t end)
{
    std::vector<PastMove> &moves = past[wb].moves;
    if (moves.size() < end) // it was opened again since
        return;
    // Records from `end` on vanish as if they had never been. Those from `begin` to `end` stay,
    // because a file written while they were in force still reflects them.
    moves.erase(moves.begin() + long(end), moves.end());
    const int64_t time = now();
    for (size_t i = end; i-- > begin;)
        if (moves[i].undone == INT64_MAX) {
            // INT64_MAX means still in force, so a record that was undone before keeps its earlier
            // time. References that broke only when a reader followed this move later are repaired
            // here, once, as the mark is cleared.
            moves[i].undone = time;
            if (std::exchange(moves[i].breaks_late, false))
                references_repair(moves[i].change, wb);
        }
}

void past_moves_forget(const Workbook *wb)
{
    // The key is an address, which a later workbook may get again; it would then inherit this
    // history. `written` can stay, because it goes by file stamps.
    past.erase(wb);
}

std::string past_moves_follower(const Workbook *wb, PlacesOfCells places)
{
    const int64_t end = places == PLACES_NOW ? now() : file_time(wb);
    const auto is_open = [](const std::string &uri) {
        return std::ranges::find(qdl_app_workbook_list(), uri, &Workbook::uri) != qdl_app_workbook_list().end();
    };
    // Open readers are passed over. With several closed ones that qualify, which of them is named
    // depends on the order of the map.
    for (const auto &[uri, time] : past[wb].readers)
        if (!is_open(uri) && MovesBetween(wb, time, end).takes_back())
            return ov_basename_from_uri(uri.c_str()).value_or(uri);
    return "";
}

// What undo has taken back was done last, so the states at any two times have a common beginning.
MovesBetween::MovesBetween(const Workbook *wb, int64_t from, int64_t to) : wb(wb)
{
    // A move is in force from `made` up to but not including `undone`. Say A is made at 10, B at
    // 20 and undone at 30, C at 40. From 25 to 50, B is taken back and then C is done; A holds at
    // both times and gives no step. The steps point into the history, so nothing may be noted
    // while they are in use.
    const auto holds = [](const PastMove &move, int64_t time) { return move.made <= time && time < move.undone; };
    std::vector<PastMove> &moves = past[wb].moves;
    for (PastMove &move : std::views::reverse(moves))
        if (holds(move, from) && !holds(move, to))
            steps.push_back({&move, true});
    for (PastMove &move : moves)
        if (!holds(move, from) && holds(move, to))
            steps.push_back({&move, false});
}

MovesBetween MovesBetween::now_and_file(const Workbook *wb)
{
    // The way leads backwards in time here: what was done since the file was written and still
    // holds is taken back, latest first.
    return MovesBetween(wb, now(), file_time(wb));
}

BrokenReferences broken_by(const PastMove &past)
{
    return {.change = past.change, .back = &past.back, .keep_places = !past.move.closes_up};
}

OwnedExpr MovesBetween::rewritten(const QdlExpr *expr, QdlExprRewriteKind kind, const EvalPos &pos) const
{
    OwnedExpr latest;
    const auto rewrite = [&](const QdlExprRewriteInfo &request) {
        // Each step works on the result of the one before. Null from a rewrite means no change, so
        // the whole gives null when no step changed anything.
        if (OwnedExpr next(qdl_expr_rewrite(latest ? latest.get() : expr, &request)); next)
            latest = std::move(next);
    };
    for (const auto &[past, is_back] : steps) {
        BrokenReferences broken = broken_by(*past);
        if (past->move.origin_sheet && is_back)
            rewrite({.kind = kind, .pos = pos, .relocate = past->back});
        else if (past->move.origin_sheet)
            rewrite({.kind = kind, .pos = pos, .relocate = past->move, .broken = &broken});
        // Moving the references back doesn't restore those that the change had turned into errors;
        // they are repaired by its number. For a deleted sheet this is the only rewrite.
        if (is_back)
            rewrite({.kind = QDL_EXPR_REWRITE_REPAIR, .change = past->change});
        // Marks the record itself, so that `past_moves_undo` knows that references broke after the
        // move was made.
        past->breaks_late |= broken.any;
    }
    return latest;
}

void MovesBetween::take(Dependent *dep) const
{
    EvalPos pos;
    eval_pos_init_dep(&pos, dep);
    const OwnedExpr expr = rewritten(dep->expression, QDL_EXPR_REWRITE_RELOCATE, pos);
    // Steps can cancel each other out, so the result may be a new tree that equals the old one.
    // Then nothing is set and the workbook isn't marked as changed.
    if (!expr || qdl_expr_equal(expr.get(), dep->expression))
        return;
    dependent_set_expr(dep, expr.get());
    if (dependent_is_copy(dep))
        return;
    sheet_set_dirty(dep->sheet, true);
    dep->sheet->workbook->has_followed = true;
}

void MovesBetween::take_names_and_rules(const Workbook *reader) const
{
    // With a reader only that workbook is concerned; with null it is every one except the workbook
    // whose cells moved.
    const auto is_concerned = [&](const Workbook *other) { return reader ? other == reader : other != wb; };
    if (steps.empty())
        return;
    each_name([&](QdlNamedExpr *nexpr) {
        if (!is_concerned(nexpr->pos.wb))
            return;
        const EvalPos pos = {nexpr->pos.eval, nexpr->pos.sheet, nullptr};
        OwnedExpr expr = rewritten(nexpr->expr, QDL_EXPR_REWRITE_RELOCATE_NAME, pos);
        if (!expr || qdl_expr_equal(expr.get(), nexpr->expr))
            return;
        expr_name_set_expr(nexpr, expr.release());
        // Inactive names are rewritten too, but don't make a workbook dirty. A name of the whole
        // workbook has no sheet, so the first one is marked for it.
        if (nexpr->active)
            sheet_set_dirty(nexpr->pos.sheet ? nexpr->pos.sheet : nexpr->pos.wb->sheets.front(), true);
        nexpr->pos.wb->has_followed |= nexpr->active;
    });
    for (const auto &[past, is_back] : steps) {
        BrokenReferences broken = broken_by(*past);
        for (const Workbook *other : qdl_app_workbook_list())
            if (past->move.origin_sheet && is_concerned(other))
                validations_follow(other, is_back ? past->back : past->move, is_back ? nullptr : &broken);
        if (is_back)
            validations_repair({.kind = QDL_EXPR_REWRITE_REPAIR, .change = past->change});
        past->breaks_late |= broken.any;
    }
}

std::vector<Dependent *> MovesBetween::repaired() const
{
    std::vector<Dependent *> repaired;
    for (const auto &[past, is_back] : steps)
        if (is_back)
            for (Dependent *dep : dependents_to_repair(past->change))
                repaired.push_back(dep);
    return repaired;
}

std::vector<Sheet *> MovesBetween::deleted_sheets() const
{
    std::vector<Sheet *> deleted;
    for (const auto &[past, is_back] : steps)
        if (is_back && past->sheet && past->old_name.empty() && !IS_SHEET(past->sheet) &&
            std::ranges::find(deleted, past->sheet) == deleted.end())
            deleted.push_back(past->sheet);
    return deleted;
}

std::vector<std::pair<Sheet *, std::string>> MovesBetween::names() const
{
    std::vector<std::pair<Sheet *, std::string>> names;
    // The pairs come in the order of the steps, so the last one for a sheet has its name at the
    // end of the way. For A renamed to B and then to C, going back gives B, then A.
    for (const auto &[past, is_back] : steps)
        if (!past->old_name.empty())
            names.emplace_back(past->sheet, is_back ? past->old_name : past->new_name);
    return names;
}

// As of when a reader's file refers to a workbook.
static int64_t time_of_references(const Workbook *reader, const Workbook *wb)
{
    const auto &places = past[wb].places;
    const auto place = places.find(wb->uri.value_or(""));
    // A reference can't be older than the place it names: with a reader's file of 150 and a place
    // known since 200, the result is 200. For an unknown place it is now, which leaves no moves to
    // follow.
    return place == places.end() ? now() : std::max(file_time(reader), place->second);
}

Sheet *past_sheet_by_name(const Workbook *wb, const char *name, const Workbook *reader)
{
    Sheet *found = nullptr;
    // The last state counts: a sheet found by one name is dropped when a later step gives it
    // another. If January became February and then March, a file from before both finds it as
    // January, not as February. A sheet that was never renamed isn't found here.
    for (const auto &[sheet, old_name] : MovesBetween(wb, now(), time_of_references(reader, wb)).names())
        if (text_casefold(old_name) == text_casefold(name))
            found = sheet;
        else if (found == sheet)
            found = nullptr;
    return found && IS_SHEET(found) ? found : nullptr;
}

void past_moves_follow(Workbook *reader)
{
    // The time 0 says that other files may have referred to this place at any time before. An
    // entry that is already there stays.
    past[reader].places.try_emplace(reader->uri.value_or(""), 0);
    written.try_emplace(reader->file_stamp, file_time(reader)); // somebody else may write that file later
    for (const Workbook *wb : qdl_app_workbook_list()) {
        const MovesBetween way(wb, time_of_references(reader, wb), now());
        if (wb == reader || way.empty())
            continue;
        const auto names = way.names();
        way.take_names_and_rules(reader);
        for (const Sheet *sheet : reader->sheets)
            for (Dependent *dep : sheet_dependents(sheet)) {
                if (dep->flags & DEPENDENT_GOES_INTERBOOK) {
                    way.take(dep);
                    for (const Sheet *read_sheet : qdl_expr_referenced_sheets(dep->expression))
                        if (std::ranges::count(names, read_sheet, &std::pair<Sheet *, std::string>::first))
                            sheet_set_dirty(dep->sheet, true); // the file has its old name
                }
                // This is for all dependents of the reader's sheets, also those that stay within
                // their workbook: without a link, one wouldn't be told when the cells it reads
                // change.
                if (!dependent_is_linked(dep)) {
                    dependent_link(dep);
                    dependent_queue_recalc(dep);
                }
            }
    }
    // This also covers sheets that were merely renamed, where no expression changed and `take`
    // didn't set the flag.
    reader->has_followed = workbook_is_dirty(reader);
}
