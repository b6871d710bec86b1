/*
 * Works out which columns or rows of a range can serve as sort keys, how they are labelled and how
 * a long run of them folds into menu groups. Keys are indices on the sheet, and is_cols decides
 * which coordinate they mean. Heading texts come from the first row or column of the range.
 */
#include "tools/sort_keys.h"

#include "base/text.h"
#include "core/formula/range_text.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sort.h"
#include "core/value/cell_name.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>

std::vector<int> SortTable::keys(int first, int last) const
{
    std::vector<int> keys;
    for (const auto &[start, end] : is_cols ? ColRowIndexList{{first, last}} : sheet_rows_seen(sheet, first, last))
        for (int index = start; index <= end; ++index)
            keys.push_back(index);
    return keys;
}

int SortTable::lines() const
{
    const SortData sorted = {sheet, body(), {}, is_cols, true};
    return sort_data_length(&sorted);
}

int SortTable::heading_lines() const
{
    return is_cols ? sort_heading_rows(sheet, range) : range_heading_lines(sheet, range, false);
}

Range SortTable::body() const
{
    Range body = range;
    // A heading that a person declares counts even where none is recognised: with columns as keys,
    // B2:D10 and heading_lines() of 0 still start at B3.
    if (has_header)
        (is_cols ? body.start.row : body.start.col) += std::max(1, heading_lines());
    return body;
}

std::string sort_key_header(const SortTable &table, int index)
{
    return cell_get_label(table.is_cols ? sheet_cell_get(table.sheet, index, table.range.start.row)
                                        : sheet_cell_get(table.sheet, table.range.start.col, index));
}

std::optional<int> sort_key_headed(const SortTable &table, const char *text)
{
    // Empty text would match a key whose heading cell is blank.
    if (!table.has_header || !*text)
        return {};
    std::vector<int> keys = table.keys(table.first(), table.last());
    std::erase_if(
        keys, [&](int index) { return qdl_utf8_collate_casefold(sort_key_header(table, index).c_str(), text) != 0; });
    return keys.size() == 1 ? std::optional(keys.front()) : std::nullopt;
}

std::string sort_key_name(const SortTable &table, int index, bool with_header)
{
    const std::string name =
        table.is_cols ? text_printf(_("Column %s"), col_name(index)) : text_printf(_("Row %s"), row_name(index));
    const std::string header = with_header && table.has_header ? sort_key_header(table, index) : "";
    return header.empty() ? name : text_printf("%s (%s)", header.c_str(), name.c_str());
}

std::vector<SortKeyMenu> sort_key_menu(const std::vector<int> &keys)
{
    const size_t count = keys.size();
    // Up to 20 keys stand by themselves; more are grouped into at most 20 rows. For 100 keys the
    // size is max(5, 10) = 10, ten groups of ten; for 1000 it is max(50, 31) = 50, twenty groups.
    const size_t size = count <= 20 ? 1 : std::max((count + 19) / 20, size_t(std::sqrt(count + 19)));
    std::vector<SortKeyMenu> menu;
    for (size_t start = 0; start < count; start += size)
        menu.push_back({keys[start], keys[std::min(start + size, count) - 1]});
    return menu;
}
