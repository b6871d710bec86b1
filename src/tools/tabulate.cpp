/*
 * Fills new sheets with the result of one cell for combinations of input values. The real input
 * cells are the working place: do_tabulation() saves their values, the writer for the chosen mode
 * turns the inputs into axes, and a loop of compute() and next() sets a combination, evaluates the
 * result and moves on. The indices in the axes are the state shared by this loop and the code that
 * places the results. At the end the saved values go back and the workbook is recalculated.
 */
#include "tools/tabulate.h"

#include "core/format/format_render.h"
#include "core/formula/recalc.h"
#include "core/numeric/noise.h"
#include "core/sheet/autofit.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/sheet_update.h"
#include "core/style/sheet_style.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_control.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

namespace
{

Value *with_format(Value *v, const OwnedFormat &format)
{
    if (!style_format_is_general(format.get()))
        value_set_fmt(v, format.get());
    return v;
}

struct Axis {
    EvalPos cell;
    double first, step;
    int count, index;
    OwnedFormat format;

    // Reckoned from first instead of adding step to the previous value, so rounding errors do not
    // pile up. The caller owns the new value.
    Value *value(int i) const { return with_format(value_new_float(sum_without_noise(first, i * step)), format); }
};

struct Tabulation {
    Workbook *wb;
    EvalPos result;
    OwnedFormat result_format;
    std::vector<Axis> axes;
    std::vector<Sheet *> sheets; // the new ones

    Value *compute() const;
    bool next();
};

} // namespace

int tabulation_count(const TabulatedInput &input)
{
    // From 0 to 10 by 2.5 there are 4 steps and so 5 values. The limit is applied while the number
    // is still a double, since a tiny step could give more than an int holds.
    return int(std::min(whole_steps((input.maximum - input.minimum) / input.step) + 1, double(SHEET_MAX_ROWS)));
}

static OwnedFormat format_of(const EvalPos &cell)
{
    return OwnedFormat(cell_get_format_of_series(sheet_cell_fetch(cell.sheet, cell.eval.col, cell.eval.row)));
}

static Axis axis_of(const TabulatedInput &input, int most)
{
    return {input.cell, input.minimum, input.step, std::min(tabulation_count(input), most), 0, format_of(input.cell)};
}

static Sheet *add_sheet(Workbook *wb, const std::string &name)
{
    Sheet *sheet = sheet_new(wb, workbook_sheet_get_free_name(wb, name.c_str(), false, false).c_str());
    workbook_sheet_attach(wb, sheet, nullptr);
    return sheet;
}

// The result for the current combination. Nothing else is evaluated.
Value *Tabulation::compute() const
{
    for (const Axis &axis : axes)
        sheet_cell_set_value(sheet_cell_fetch(axis.cell.sheet, axis.cell.eval.col, axis.cell.eval.row),
                             axis.value(axis.index));
    Cell *cell = sheet_cell_fetch(result.sheet, result.eval.col, result.eval.row);
    cell_bring_up_to_date(cell);
    // The cell keeps its own value and the caller owns the copy; a cell without one gives a
    // #VALUE! error.
    return with_format(cell->value ? value_dup(cell->value) : value_new_error_VALUE(nullptr), result_format);
}

// Turns to the next combination; false after the last one.
bool Tabulation::next()
{
    // The last axis turns fastest, like the last wheel of a counter: counts 2 and 3 give (0,0),
    // (0,1), (0,2), (1,0), (1,1), (1,2). After that the indices are back at 0 and the loop falls
    // through.
    for (auto axis = axes.rbegin(); axis != axes.rend(); ++axis) {
        if (++axis->index < axis->count)
            return true;
        axis->index = 0;
    }
    return false;
}

static void put(Sheet *sheet, int col, int row, Value *v)
{
    sheet_cell_set_value(sheet_cell_fetch(sheet, col, row), v);
}

// ---- As a table

static void draw_heading_line(Sheet *sheet, const Range &cells, StyleBorderLocation side)
{
    const OwnedBorder line(
        style_border_fetch(STYLE_BORDER_MEDIUM, style_color_black(), style_border_get_orientation(side)));
    StyleBorder *borders[STYLE_BORDER_EDGE_MAX] = {};
    borders[side] = line.get();
    sheet_style_apply_border(sheet, &cells, borders);
}

static void write_headings(const Tabulation &tabulation, Sheet *sheet)
{
    // The first axis runs down column 0 and the second across row 0, both from 1 on, so the corner
    // stays empty. There must be at least one axis.
    const Axis &down = tabulation.axes[0];
    for (int i = 0; i < down.count; ++i)
        put(sheet, 0, i + 1, down.value(i));
    int last_col = 1;
    if (tabulation.axes.size() > 1) {
        const Axis &across = tabulation.axes[1];
        for (int i = 0; i < across.count; ++i)
            put(sheet, i + 1, 0, across.value(i));
        last_col = across.count;
    }
    draw_heading_line(sheet, {{0, 0}, {last_col, 0}}, STYLE_BORDER_BOTTOM);
    draw_heading_line(sheet, {{0, 0}, {0, down.count}}, STYLE_BORDER_RIGHT);
}

static void tabulate_visually(Tabulation &tabulation, const TabulationSpecs &specs,
                              const std::function<void(double)> &progress)
{
    std::vector<Axis> &axes = tabulation.axes;
    // One row and one column go to the headings, hence the limits one below the sheet's size. The
    // third input gets a sheet for each value.
    for (const TabulatedInput &input : specs.inputs)
        axes.push_back(axis_of(input, axes.empty()       ? SHEET_MAX_ROWS - 1
                                      : axes.size() == 1 ? SHEET_MAX_COLS - 1
                                                         : SHEET_MAX_ROWS));
    // The others have no place in the table, which shows what their last values give.
    for (size_t i = 3; i < axes.size(); ++i) {
        // This must come before count is set to 1: starting at 1 by 2 with 4 values, first becomes
        // 1 + 3 * 2 = 7, which index 0 then gives.
        axes[i].first += (axes[i].count - 1) * axes[i].step;
        axes[i].count = 1;
    }
    if (axes.size() > 2)
        for (int i = 0; i < axes[2].count; ++i) {
            const OwnedValue value(axes[2].value(i));
            tabulation.sheets.push_back(
                add_sheet(tabulation.wb, format_value(axes[2].format.get(), value.get(), nullptr, -1,
                                                      workbook_date_conv(tabulation.wb))));
        }
    else
        tabulation.sheets.push_back(add_sheet(tabulation.wb, _("Tabulation")));
    for (Sheet *sheet : tabulation.sheets)
        write_headings(tabulation, sheet);
    do {
        put(tabulation.sheets[axes.size() > 2 ? size_t(axes[2].index) : 0], axes.size() > 1 ? axes[1].index + 1 : 1,
            axes[0].index + 1, tabulation.compute());
        // With 4 rows and 5 columns, row 1 and column 2 give (1 + 0.4) / 4 = 0.35. The sheets turn
        // fastest and are left out.
        progress((axes[0].index + (axes.size() > 1 ? double(axes[1].index) / axes[1].count : 0)) / axes[0].count);
    } while (tabulation.next());
}

// ---- As coordinates

static void list_coordinates(Tabulation &tabulation, const TabulationSpecs &specs,
                             const std::function<void(double)> &progress)
{
    // A double, because the product of several counts can exceed an int. The list itself ends at
    // SHEET_MAX_ROWS rows, even if combinations remain.
    double combinations = 1;
    for (const TabulatedInput &input : specs.inputs) {
        tabulation.axes.push_back(axis_of(input, SHEET_MAX_ROWS));
        combinations *= tabulation.axes.back().count;
    }
    Sheet *sheet = add_sheet(tabulation.wb, _("Tabulation"));
    tabulation.sheets.push_back(sheet);
    int row = 0;
    do {
        int col = 0;
        for (const Axis &axis : tabulation.axes)
            put(sheet, col++, row, axis.value(axis.index));
        put(sheet, col, row, tabulation.compute());
        progress(row / std::min(combinations, double(SHEET_MAX_ROWS)));
    } while (++row < SHEET_MAX_ROWS && tabulation.next());
}

std::vector<int> do_tabulation(WorkbookControl *wbc, const TabulationSpecs &specs,
                               const std::function<void(double)> &progress)
{
    Tabulation tabulation = {wb_control_workbook(wbc), specs.result, format_of(specs.result), {}, {}};
    // Copies, since the run overwrites the cells; a cell without a value is remembered as an empty
    // one.
    std::vector<OwnedValue> before;
    for (const TabulatedInput &input : specs.inputs) {
        const Value *value = sheet_cell_get_value(input.cell.sheet, input.cell.eval.col, input.cell.eval.row);
        before.emplace_back(value ? value_dup(value) : value_new_empty());
    }
    (specs.mode == TABULATION_VISUAL ? tabulate_visually : list_coordinates)(tabulation, specs, progress);
    for (size_t i = 0; i < before.size(); ++i)
        put(specs.inputs[i].cell.sheet, specs.inputs[i].cell.eval.col, specs.inputs[i].cell.eval.row,
            before[i].release());
    // Has to follow the loop above, so that cells depending on the inputs are reckoned from the
    // restored values and not from the last combination.
    workbook_recalc(tabulation.wb);
    std::vector<int> indices;
    for (Sheet *sheet : tabulation.sheets) {
        const Range cells = sheet_get_extent_of_cells(sheet);
        sheet_cols_widen_for_numbers(sheet, &cells);
        // Inserting at the front puts the sheet added last first.
        indices.insert(indices.begin(), sheet->index_in_wb);
    }
    return indices;
}
