// Protected sheets: by themselves, or because a window of their workbook is protected. What locked cells mean for commands says
// command/command.h.

#pragma once

struct Cell;
struct Sheet;
struct Workbook;

// Also when it is another window that is protected.
bool sheet_is_protected(const Sheet *sheet);

// Whether nobody is to see the cell's formula: its style is "Hidden", and the sheet is protected. Its result is seen.
bool cell_hides_formula(const Cell *cell);

// To be called by whoever has protected sheets or freed them: formulas go out of sight, or come back.
void workbook_protection_changed(const Workbook *wb);
