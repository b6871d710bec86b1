// What can be undone and redone: the records in a workbook's two lists, and what its windows show of them. How commands
// are made and run is told in command/command.h.
//
// What changes two workbooks stands in the lists of both, and either one's window undoes it: first whatever came later in the
// other, so that each workbook goes back by the way it came. When the workbook of its sheet forgets such a command, only what
// remains of it stays with the other. What one of them can no longer redo, the other can't either.

#pragma once

#include "base/outcome.h"
#include "core/sheet/colrow.h"
#include "core/sheet/filter.h"
#include "core/sheet/kept_links.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

struct Sheet;
struct Workbook;
struct WorkbookControl;

enum CellGuard {
    GUARD_LOCKED = 1, // the locked cells of a protected sheet stay as they are
    GUARD_ARRAYS = 2, // an array formula changes as a whole
    GUARD_CELLS = 3,  // both: of a merged region a part may change, which holds nothing
    GUARD_WHOLE = 6,  // an array formula or a merged region changes as a whole
    GUARD_ALL = 7
};

// What becomes of the rows among them that a filter hides.
enum FilteredRows {
    FILTERED_LEFT_OUT, // they stay as they are
    FILTERED_REFUSED,  // the command makes no sense while there are any
    FILTERED_INCLUDED  // they go with what stands around them
};

// Cells that a command changes, and what it must not do to them.
struct ChangedCells {
    Sheet *sheet;
    std::vector<Range> ranges; // as they were asked for
    CellGuard guard = GUARD_ALL;
    FilteredRows filtered = FILTERED_LEFT_OUT;
    std::optional<Range> moving; // what lies in here may be cut: it goes away by itself
    // What it changes. The engine fills these, once, before the first run.
    std::vector<ColRowIndexList> rows = {}; // of each range
    std::vector<Range> seen = {};           // all of it; with a cell that is merged over hidden rows these come, too
};

// A command is a class with its fields as members: see command/cmd_merge.cpp.
struct QdlCommand {
    Sheet *sheet = nullptr;       // that it changes; null for what concerns the workbook
    Sheet *other_sheet = nullptr; // one of another workbook that it changes, too
    Sheet *shown = nullptr;       // before it ran
    int size = 1;                 // what it weighs in the undo budget, beside what it keeps
    std::string descriptor;       // in the undo and redo lists
    std::vector<ChangedCells> changed_cells;
    bool brings_styles = false; // with other cells; on a protected sheet these can be filled in afterwards as before
    std::vector<GlobalRange> unlocked; // therefore, after it was run; its undo finds them as it has left them
    std::optional<size_t> before;      // past moves when it was last run or undone, until the other one cancels it out
    // Of the changed cells, before it was last run or undone: the engine gives them back at the next step.
    std::optional<KeptLinks> links;
    std::vector<QdlFilterNeighbour> filter_neighbours; // of that time, too
    bool filters_differ = false; // one was set since it first ran, and saw other cells than the next step leaves
    std::function<void(WorkbookControl *)> again; // what Repeat does in place of `repeat`: see command_repeat_by

    virtual ~QdlCommand() = default;
    virtual size_t kept() const { return 0; } // cells, and what else there may be many of: command/kept_weight.h
    // The ranges that it changes, without what a filter hid when it first ran. It keeps no others.
    const std::vector<Range> &seen() const { return changed_cells.front().seen; }
    virtual Outcome redo(WorkbookControl *wbc) = 0; // its first run, too
    virtual Outcome undo(WorkbookControl *wbc) = 0;
    // After an undo or redo, when filters have judged the cells.
    virtual void lead_cursor(WorkbookControl *wbc, bool is_undo) {}
    // The same again, on what is selected now, as a new command.
    virtual void repeat(WorkbookControl *wbc) const {}
    // Brings back what it took from the other workbook, and nothing else; null when there is nothing.
    virtual std::shared_ptr<QdlCommand> part_of_other_workbook() { return nullptr; }
};
using CommandList = std::vector<std::shared_ptr<QdlCommand>>; // the newest first

// While one stands, a command changes the workbook. Undoing all of them since it was saved leaves nothing to save; after
// any other change there is.
class UndoableChange {
public:
    explicit UndoableChange(Workbook *wb);
    ~UndoableChange();
    UndoableChange(const UndoableChange &) = delete;

private:
    Workbook *wb;
    bool was_undoable;
};

// The sheet of this workbook that a command changes; null for what concerns the workbook.
Sheet *command_sheet_in(const QdlCommand *cmd, const Workbook *wb);
// The other workbook that it changes, or null.
Workbook *command_other_workbook(const QdlCommand *cmd, const Workbook *wb);

// Forgets the oldest commands of a list, all but so many. Its windows aren't told.
void workbook_forget_commands(Workbook *wb, bool is_undo, size_t kept = 0);

// Somebody has set a filter: when an earlier command is undone or redone, filters look at the cells anew.
void workbook_note_filter(const Workbook *wb);

void command_setup_combos(WorkbookControl *wbc); // shows both lists anew
void command_show_labels(const Workbook *wb, WorkbookControl *wbc);

// The place of a command in the undo or redo list, from 1; 0 when it isn't there.
int workbook_find_command(Workbook *wb, bool is_undo, const QdlCommand *cmd);
