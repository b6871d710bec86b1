#include "tools/sort_keys.h"

#include "base/text.h"
#include "core/formula/range_text.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/rendered_value.h"
#include "core/value/cell_name.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>

int SortTable::lines() const
{
    const Range sorted = body();
    return is_cols ? range_height(&sorted) : range_width(&sorted);
}

Range SortTable::body() const
{
    Range body = range;
    if (has_header)
        (is_cols ? body.start.row : body.start.col) += std::max(1, range_heading_lines(sheet, range, is_cols));
    return body;
}

std::string sort_key_header(const SortTable &table, int index)
{
    const Cell *cell = table.is_cols ? sheet_cell_get(table.sheet, index, table.range.start.row)
                                     : sheet_cell_get(table.sheet, table.range.start.col, index);
    return cell ? cell_get_rendered_text(const_cast<Cell *>(cell)) : "";
}

std::string sort_key_name(const SortTable &table, int index, bool with_header)
{
    const std::string name =
        table.is_cols ? text_printf(_("Column %s"), col_name(index)) : text_printf(_("Row %s"), row_name(index));
    const std::string header = with_header && table.has_header ? sort_key_header(table, index) : "";
    return header.empty() ? name : text_printf("%s (%s)", header.c_str(), name.c_str());
}

std::vector<SortKeyMenu> sort_key_menu(const std::vector<int> &chosen, int first, int last, bool is_submenu)
{
    const auto is_free = [&](int index) { return std::ranges::find(chosen, index) == chosen.end(); };
    const int count = last - first + 1;
    std::vector<SortKeyMenu> menu;
    if (count - (is_submenu ? 0 : int(chosen.size())) <= 20) {
        for (int index = first; index <= last; ++index)
            if (is_free(index))
                menu.push_back({index, index});
        return menu;
    }
    const int size = std::max((count + 19) / 20, int(std::sqrt(count + 19)));
    for (int start = first; start <= last; start += size) {
        const int end = std::min(start + size - 1, last);
        for (int index = start; index <= end; ++index)
            if (is_free(index)) {
                menu.push_back({start, end});
                break;
            }
    }
    return menu;
}
