// What has moved in a workbook since it was saved. When a person throws that away, it never happened for readers in other
// workbooks either: their references go back to where the file has the cells.

#pragma once

#include "core/formula/rewrite.h"
#include "core/workbook/undo_list.h"

#include <memory>
#include <string>
#include <vector>

// `back` leads the cells back; `change` is the number under which broken references are repaired.
void unsaved_move_note(const QdlExprRelocateInfo &back, uint64_t change);
void unsaved_deletion_note(Sheet *sheet, uint64_t change);
void unsaved_name_note(Sheet *sheet, const char *old_name);
void unsaved_moves_forget(const Workbook *wb); // it is saved, or as it was saved

// Whoever is read from a file while workbooks that it reads have unsaved moves may name cells where they were, not where they are.
void unsaved_moves_note_reader(const Workbook *wb);
bool unsaved_moves_were_missed(const Workbook *wb);

// A command and its undo cancel out: what both moved is forgotten, for cells that went away and came back are those in the file.
UnsavedMark unsaved_moves_mark(const Workbook *wb);
bool unsaved_moves_return(const Workbook *wb, const UnsavedMark &mark); // false: it was saved since

struct PastMove {
    QdlExprRelocateInfo back; // without a sheet: nothing has moved
    std::shared_ptr<const ColRowShift> shift;
    uint64_t change;
    Sheet *sheet;     // that was deleted, or else got another name
    std::string name; // that it had; empty for a deletion
};

// For a workbook that closes: takes all that was noted.
class ThrownMoves {
public:
    explicit ThrownMoves(const Workbook *wb);

    std::vector<Dependent *> broken() const; // whose references they broke
    void take_back(Dependent *dep) const;    // which isn't linked
    void take_back_names_and_rules() const;  // of all other workbooks
    std::vector<Sheet *> deleted_sheets() const;
    std::vector<std::pair<Sheet *, std::string>> saved_names() const;

private:
    OwnedExpr before(const QdlExpr *expr, QdlExprRewriteKind kind, const EvalPos &pos) const; // null: the same

    const Workbook *wb;
    std::vector<PastMove> moves; // the latest first
};
