/*
 * Turns ranges of cells into vectors of numbers for tools that calculate by themselves, together
 * with a label and formats for the results. One walk over a range gathers all of this; places
 * without a number are either left out or kept as a 0 that is listed in `missing`. The list
 * functions do the same for a tool's variables, in their order.
 */
#include "tools/data_set.h"

#include "core/format/quantity.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/rows_seen.h"

#include <algorithm>
#include <cmath>
#include <numeric>

DataSet data_set_read(const GlobalRange &r, MissingNumbers missing, bool has_label, std::string name)
{
    DataSet set;
    set.label = std::move(name);
    const size_t width = range_width(&r.range), first = has_label;
    if (missing == KEEP_MISSING) {
        // NAN marks the places that no number has reached; the last loop turns the marks that are
        // left into 0 and lists them.
        set.values.assign(width * range_height(&r.range) - first, NAN);
        set.places.resize(set.values.size());
        std::iota(set.places.begin(), set.places.end(), 0);
    }
    Quantity quantity;
    const StyleFormat *last_format = nullptr;
    int hidden = 0, last_row = r.range.start.row - 1; // by a filter, so far; whole samples keep the places of these
    sheet_look_at_cells(r.sheet, r.range, [&](Cell *cell) {
        // Catches up on all rows since the previous cell, so a filtered row counts once, however
        // many cells it has.
        for (; last_row < cell->pos.row; ++last_row)
            hidden += missing == SKIP_MISSING && sheet_row_is_filtered(r.sheet, last_row + 1);
        if (sheet_row_is_filtered(r.sheet, cell->pos.row))
            return;
        cell_bring_up_to_date(cell);
        // In a range of two columns from row 10 on, with row 11 filtered, the first cell of row 12
        // gets 2 * (12 - 1 - 10) = 2 when gaps are skipped, but 4 when they are kept.
        const size_t place = width * (cell->pos.row - hidden - r.range.start.row) + cell->pos.col - r.range.start.col;
        if (place < first) {
            if (std::string text = cell_get_label(cell); !text.empty())
                set.label = std::move(text);
            return;
        }
        if (!cell_is_number(cell))
            return;
        StyleFormat *format = cell_get_format(cell);
        if (!set.format && !style_format_is_general(format))
            set.format = SharedFormat(style_format_ref(format));
        // A run of cells with one particular format needs only one look; under the general format
        // each value is looked at.
        if (format != last_format || style_format_is_general(format))
            quantity = quantity_result(QuantityOperation::ALIKE, quantity, quantity_of(format, cell->value));
        last_format = format;
        if (missing == KEEP_MISSING) {
            set.values[place - first] = value_get_as_float(cell->value);
        } else {
            set.values.push_back(value_get_as_float(cell->value));
            set.places.push_back(int(place - first));
        }
    });
    set.mean_format = SharedFormat(quantity_format(quantity));
    set.distance_format = SharedFormat(quantity_format(quantity_result(QuantityOperation::TOTAL, quantity, quantity)));
    for (size_t i = 0; missing == KEEP_MISSING && i < set.values.size(); ++i)
        if (std::isnan(set.values[i])) { // no cell holds one
            set.values[i] = 0;
            set.missing.push_back(int(i));
        }
    return set;
}

void dao_set_format_of(AnalysisOutput *dao, int col1, int row1, int col2, int row2, const SharedFormat &format)
{
    if (format)
        dao_set_format(dao, col1, row1, col2, row2, format.get());
}

std::vector<DataSet> data_set_list_read(const AnalysisToolSpecs &specs, MissingNumbers missing)
{
    std::vector<DataSet> sets;
    for (size_t i = 0; i < specs.variables.size(); ++i)
        sets.push_back(data_set_read(specs.variables[i], missing, specs.labels,
                                     tool_variable_name(specs.group_by, specs.numbers[i])));
    return sets;
}

bool data_set_list_has_missing(const std::vector<DataSet> &sets)
{
    // Sets that were read with SKIP_MISSING list no gaps, so they answer false here.
    return std::ranges::any_of(sets, [](const DataSet &set) { return !set.missing.empty(); });
}
