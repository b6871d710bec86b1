// What has moved in the open workbooks, and when. References of other workbooks go along these times:
// - A file names cells where they were when it was written. Whoever opens it goes on to where they are now. In place of those that
//   were deleted it reads what stands there, for people replace lists by new ones, but not a neighbour that has moved up.
// - When a person throws a workbook's changes away, they never happened for its readers either: these go back to where its file
//   has the cells.

#pragma once

#include "core/formula/rewrite.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// `back` is the reverse of the move; `change` is the number under which broken references are repaired.
void past_move_note(const QdlExprRelocateInfo &move, const QdlExprRelocateInfo &back, uint64_t change);
const struct PastMove *past_move_of(const Workbook *wb, uint64_t change); // null: it isn't known, or no cells moved
void past_deletion_note(Sheet *sheet, uint64_t change);
void past_name_note(Sheet *sheet, const char *new_name); // before it gets that
void past_moves_file_written(const Workbook *wb); // where others may have read another file until it first came there

// A command and its undo cancel out, for cells that went away and came back are those in the file. The first one was noted from
// `begin` on, the other one from `end` on.
size_t past_moves_count(const Workbook *wb);
void past_moves_undo(const Workbook *wb, size_t begin, size_t end);

// For a reader that is being read: the sheet that had this name when its file was written, and has another one by now; or null.
Sheet *past_sheet_by_name(const Workbook *wb, const char *name, const Workbook *reader);
void past_moves_follow(Workbook *reader);   // which was opened from its file just now
void past_moves_forget(const Workbook *wb); // it closes
// A workbook that was saved and closed while cells stood elsewhere than they do now, or than the file has them: it would read others.
// "": none.
enum PlacesOfCells { PLACES_NOW, PLACES_IN_FILE };
std::string past_moves_follower(const Workbook *wb, PlacesOfCells places);

struct PastMove {
    QdlExprRelocateInfo move = {}, back = {}; // without a sheet: nothing has moved
    std::shared_ptr<const ColRowShift> shift = {}, shift_back = {};
    uint64_t change = 0;
    Sheet *sheet = nullptr;                   // that was deleted, or else got another name
    std::string old_name = {}, new_name = {}; // empty for a deletion
    int64_t made = 0, undone = INT64_MAX;
    bool breaks_late = false; // references of a workbook that was opened afterwards
};

BrokenReferences broken_by(const PastMove &past); // what it breaks in a workbook that is opened later

// The way of others' references to a workbook from one time to another.
class MovesBetween {
public:
    MovesBetween(const Workbook *wb, int64_t from, int64_t to);
    static MovesBetween now_and_file(const Workbook *wb); // back to when this was written

    bool empty() const { return steps.empty(); }
    bool takes_back() const { return std::ranges::any_of(steps, &Step::is_back); }
    void take(Dependent *dep) const; // which is unlinked when its references change
    // Of one workbook, or of all others when it is null.
    void take_names_and_rules(const Workbook *reader) const;
    std::vector<Dependent *> repaired() const;                  // whose references are whole again at the end
    std::vector<Sheet *> deleted_sheets() const;                // which are there again
    std::vector<std::pair<Sheet *, std::string>> names() const; // that sheets get; the last one of each holds

private:
    struct Step {
        PastMove *past;
        bool is_back;
    };
    OwnedExpr rewritten(const QdlExpr *expr, QdlExprRewriteKind kind, const EvalPos &pos) const; // null: the same

    const Workbook *wb;
    std::vector<Step> steps;
};
