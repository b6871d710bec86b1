// Commands: every change of a workbook's contents that a person can undo.
//
// A command is a small class that is made by its cmd_ function, which runs it and puts it on the workbook's undo list. Where
// that is refused, the window has been told why, and nothing has changed. A command keeps what undo needs; cells
// come and go, so it remembers places, never cells.
//
// The lists belong to the workbook (workbook/undo_list.h), and this module alone fills them. It tells every window about
// each change, so that their lists and labels match. Of the older commands only so many are kept as the preferences allow.
//
// A command says which cells it changes (`changed_cells`). The engine takes out of them what a filter hides, and the command
// changes what is left, `seen()`. Before each run the engine asks whether it may: no command checks by itself whether it would
// change locked cells or cut an array formula or a merged region.
//
// What most commands need for undo stands in cell_region.h (contents, looks and merges of a range) and object_changes.h
// (what floats over the sheet).

#pragma once

#include "core/value/range.h"
#include "core/workbook/undo_list.h"
#include "core/workbook/workbook_control.h"

#include <string>
#include <vector>

// Runs a new command and puts it on the undo list.
Outcome command_push_undo(WorkbookControl *wbc, std::shared_ptr<QdlCommand> cmd);
// The same for a command that has already run. What was undone can then no longer be redone.
void command_register_undo(WorkbookControl *wbc, std::shared_ptr<QdlCommand> cmd);

// The newest command of the control's workbook; there must be one.
void command_undo(WorkbookControl *wbc);
void command_redo(WorkbookControl *wbc);
void command_repeat(WorkbookControl *wbc);
// Of the newest command, where what was done depended on the cells: Repeat does it again with those selected then.
void command_repeat_by(const WorkbookControl *wbc, std::function<void(WorkbookControl *)> again);
void command_take_back(WorkbookControl *wbc); // undoes the newest command for good: it can't be redone

// Deletes a sheet that a dialog made before it was given up. The redo list is emptied: it may refer to the sheet.
bool command_undo_sheet_delete(Sheet *sheet);
// What follows every run: all open workbooks are brought up to date, and the windows turn to the sheet. Without a sheet the
// command has marked by itself what it changed.
void update_after_action(Sheet *sheet, WorkbookControl *wbc);

// For descriptors. Lists are cut to the width that the preferences give.
std::string cmd_range_name(const Sheet *sheet, const Range *range);
std::string cmd_cell_pos_name_utility(const Sheet *sheet, const CellPos *pos);
std::string cmd_range_list_to_string_utility(const Sheet *sheet, const std::vector<Range> &ranges);
std::string cmd_range_to_str_utility(const Sheet *sheet, const Range *range);
std::string cmd_list_text_cut(const std::string &text);
// The first line, and of that so many characters.
std::string cmd_descriptor_text_cut(const char *text, int max_width, bool *was_cut);

// For cells that would arrive where no sheet is.
Outcome command_refuse_beyond_sheet(WorkbookControl *wbc, const std::string &descriptor);

// True, after saying so, when a locked cell of a protected sheet would change. For what knows its cells only as it runs.
bool cmd_check_range_locked(const Sheet *sheet, const Range *range, WorkbookControl *wbc);
