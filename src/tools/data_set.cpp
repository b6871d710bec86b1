#include "tools/data_set.h"

#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/rendered_value.h"

#include <algorithm>
#include <cmath>
#include <numeric>

DataSet data_set_read(const GlobalRange &r, MissingNumbers missing, bool has_label, std::string name)
{
    DataSet set;
    set.label = std::move(name);
    const size_t width = range_width(&r.range), first = has_label;
    if (missing == KEEP_MISSING) {
        set.values.assign(width * range_height(&r.range) - first, NAN);
        set.places.resize(set.values.size());
        std::iota(set.places.begin(), set.places.end(), 0);
    }
    sheet_look_at_cells(r.sheet, r.range, [&](Cell *cell) {
        cell_bring_up_to_date(cell);
        const size_t place = width * (cell->pos.row - r.range.start.row) + cell->pos.col - r.range.start.col;
        if (place < first) {
            if (std::string text = cell_get_label(cell); !text.empty())
                set.label = std::move(text);
        } else if (!cell_is_number(cell)) {
            return;
        } else if (missing == KEEP_MISSING) {
            set.values[place - first] = value_get_as_float(cell->value);
        } else {
            set.values.push_back(value_get_as_float(cell->value));
            set.places.push_back(int(place - first));
        }
    });
    for (size_t i = 0; missing == KEEP_MISSING && i < set.values.size(); ++i)
        if (std::isnan(set.values[i])) { // no cell holds one
            set.values[i] = 0;
            set.missing.push_back(int(i));
        }
    return set;
}

std::vector<DataSet> data_set_list_read(const std::vector<GlobalRange> &ranges, int group_by, MissingNumbers missing,
                                        bool has_labels)
{
    std::vector<DataSet> sets;
    for (const GlobalRange &r : ranges)
        sets.push_back(data_set_read(r, missing, has_labels, tool_variable_name(group_by, int(sets.size()) + 1)));
    return sets;
}

bool data_set_list_has_missing(const std::vector<DataSet> &sets)
{
    return std::ranges::any_of(sets, [](const DataSet &set) { return !set.missing.empty(); });
}
