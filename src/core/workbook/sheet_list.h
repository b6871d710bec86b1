// The sheets of a workbook: finding them, and adding, removing, moving and renaming them.

#pragma once

#include "base/outcome.h"
#include "core/format/style_color.h"
#include "core/value/position.h"

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

struct QdlCmdContext;

int workbook_sheet_count(const Workbook *wb);
Sheet *workbook_sheet_by_index(const Workbook *wb, int i);           // or null
Sheet *workbook_sheet_by_name(const Workbook *wb, const char *name); // in any letter case; or null
std::string workbook_sheet_get_free_name(const Workbook *wb, const char *base, bool always_suffix, bool handle_counter);

void workbook_sheet_attach(Workbook *wb, Sheet *new_sheet, const Sheet *insert_after); // null: at the end
void workbook_sheet_attach_at(Workbook *wb, Sheet *new_sheet, int place); // or at the end, if that comes first
void workbook_sheet_detach(Workbook *wb, Sheet *sheet, bool recalc);      // and destroys it
// Takes it out of the list and all windows; `leave` says what becomes of it, while nobody reads several sheets at once.
// Answers whether another one is shown.
bool workbook_sheet_leave(Sheet *sheet, const std::function<void()> &leave);
Sheet *workbook_sheet_add(Workbook *wb, const Sheet *insert_after, bool make_dirty);
void workbook_sheet_delete(Sheet *sheet);
bool workbook_sheet_move(Sheet *sheet, int direction);
bool workbook_sheet_hide_controls(Workbook *wb, Sheet *sheet);
void workbook_sheet_unhide_controls(Workbook *wb, Sheet *sheet);

// Several sheets at once.
Outcome workbook_sheet_reorder(Workbook *wb, const std::vector<Sheet *> &new_order);
Outcome workbook_sheet_reorder_by_idx(Workbook *wb, const std::vector<int> &new_order);

struct SheetTabColors {
    OwnedColor back, text; // null: the usual ones
};

// What is to happen to one sheet. What isn't said stays as it is.
struct SheetChange {
    int place; // -1: a sheet that comes in
    bool is_deleted = false;
    std::optional<std::string> name = {}; // a sheet that comes in gets a free one, when there is none
    std::optional<SheetTabColors> colors = {};
    std::optional<bool> is_protected = {}, is_visible = {};
};

// Whether the names are good once all of it has happened. If not, the person has been told why.
bool workbook_sheet_rename_check(const Workbook *wb, std::span<const SheetChange> changes, QdlCmdContext *cc);
// Each does its part of the changes, and passes over places where no sheet stands yet.
void workbook_sheet_rename(Workbook *wb, std::span<const SheetChange> changes);
void workbook_sheet_recolor(const Workbook *wb, std::span<const SheetChange> changes);
void workbook_sheet_change_visibility(const Workbook *wb, std::span<const SheetChange> changes);
void workbook_sheet_change_protection(const Workbook *wb, std::span<const SheetChange> changes);
