// The sheets of a workbook: finding them, and adding, removing, moving and renaming them.

#pragma once

#include "base/outcome.h"
#include "core/value/position.h"

#include <optional>
#include <string>
#include <vector>

struct QdlCmdContext;
struct StyleColor;

int workbook_sheet_count(const Workbook *wb);
Sheet *workbook_sheet_by_index(const Workbook *wb, int i);           // or null
Sheet *workbook_sheet_by_name(const Workbook *wb, const char *name); // in any letter case; or null
std::string workbook_sheet_get_free_name(const Workbook *wb, const char *base, bool always_suffix, bool handle_counter);

void workbook_sheet_attach(Workbook *wb, Sheet *new_sheet, const Sheet *insert_after); // null: at the end
void workbook_sheet_detach(Workbook *wb, Sheet *sheet, bool recalc);                   // and destroys it
Sheet *workbook_sheet_add(Workbook *wb, const Sheet *insert_after, bool make_dirty);
void workbook_sheet_delete(Sheet *sheet);
bool workbook_sheet_move(Sheet *sheet, int direction);
bool workbook_sheet_hide_controls(Workbook *wb, Sheet *sheet);
void workbook_sheet_unhide_controls(Workbook *wb, Sheet *sheet);

// Changes of several sheets at once; lists that belong together have the same length. An index of -1 stands for a sheet
// that isn't there yet and is passed over. The check answers whether the names are good.
Outcome workbook_sheet_reorder(Workbook *wb, const std::vector<Sheet *> &new_order);
Outcome workbook_sheet_reorder_by_idx(Workbook *wb, const std::vector<int> &new_order);
bool workbook_sheet_rename_check(Workbook *wb, const std::vector<int> &sheet_indices,
                                 const std::vector<std::optional<std::string>> &new_names,
                                 const std::vector<int> &deleted_indices, QdlCmdContext *cc);
Outcome workbook_sheet_rename(Workbook *wb, const std::vector<int> &sheet_indices,
                              const std::vector<std::optional<std::string>> &new_names, QdlCmdContext *cc);
Outcome workbook_sheet_recolor(Workbook *wb, const std::vector<int> &sheet_indices,
                               const std::vector<StyleColor *> &fore, const std::vector<StyleColor *> &back);
Outcome workbook_sheet_change_visibility(Workbook *wb, const std::vector<int> &sheet_indices,
                                         const std::vector<bool> &visibility);
Outcome workbook_sheet_change_protection(Workbook *wb, const std::vector<int> &sheet_indices,
                                         const std::vector<bool> &locks);
