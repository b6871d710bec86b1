// What the sort dialog offers as keys: the columns of a range whose rows are sorted, or its rows.

#pragma once

#include "core/value/range.h"

#include <optional>
#include <string>
#include <vector>

struct SortTable {
    Sheet *sheet = nullptr;
    Range range = {};
    bool is_cols = true; // keys are columns: rows change places
    bool has_header = false;

    int first() const { return is_cols ? range.start.col : range.start.row; }
    int last() const { return is_cols ? range.end.col : range.end.row; }
    std::vector<int> keys(int first, int last) const; // among these: the rows that a filter hides are none
    int lines() const;                                // that would be sorted
    int heading_lines() const;                        // that it seems to begin with
    Range body() const;
};

std::string sort_key_header(const SortTable &table, int index); // the text of its heading cell
// The key with such a heading, in any letter case. None when there are several, or the table has no headings.
std::optional<int> sort_key_headed(const SortTable &table, const char *text);
std::string sort_key_name(const SortTable &table, int index, bool with_header); // "Column B", "Name (Column B)"

// Keys in their order, as a menu shows them: many of them stand in submenus.
struct SortKeyMenu {
    int first, last; // equal: a key itself
};
std::vector<SortKeyMenu> sort_key_menu(const std::vector<int> &keys);
