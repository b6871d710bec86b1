// The sheets of a workbook as the sheet manager lists them, and what its changes amount to.

#pragma once

#include "core/command/cmd_sheet.h"

#include <optional>
#include <string>
#include <vector>

struct SheetRow {
    Sheet *sheet = nullptr; // null: to be added
    bool is_locked = false, is_visible = true, is_deleted = false;
    std::string name;                              // today; empty for a new one
    std::string new_name;                          // empty: the name stays
    std::optional<uint32_t> tab_color, text_color; // 0xRRGGBBAA; none for the usual ones
};

SheetRow sheet_row(Sheet *sheet);
std::string sheet_rows_free_name(const std::vector<SheetRow> &rows); // "Sheet4", where none of them has it or gets it

// What has to be done to the workbook. Otherwise the reason, for the person, why these rows can't be.
std::optional<std::string> sheet_rows_changes(const std::vector<SheetRow> &rows, size_t sheets_in_workbook,
                                              SheetReorganisation &change);
bool sheet_reorganisation_is_empty(const SheetReorganisation &change);
