/*
 * Builds a new sheet with a row for each changing or result cell and a column for each scenario
 * that is not marked as deleted. Changing cells are written from the stored values, without
 * touching the source sheet. Results have to be computed, so write_results() shows the scenarios
 * one after the other and reads the cells in between. Each writing function returns the row after
 * its last one, where the next block begins.
 */
#include "tools/scenario_summary.h"

#include "core/format/style_color.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/sheet.h"
#include "tools/dao.h"

#include <glib/gi18n-lib.h>

#include <map>

// The names of changing and result cells stand in column 0, what they hold now in column 1, and each scenario has a column after
// that. The first changing cell is in row 3.
constexpr int FIRST_SCENARIO = 2, FIRST_CELL = 3;

static void set_colors(AnalysisOutput *dao, const Range &r, const RGB16 &fore, const RGB16 &back)
{
    dao_set_colors(dao, r.start.col, r.start.row, r.end.col, r.end.row,
                   style_color_new(fore.red, fore.green, fore.blue), style_color_new(back.red, back.green, back.blue));
}

// Column 1 gets what the cell holds at this moment, so this must run while no scenario is shown.
static void write_name(AnalysisOutput *dao, int row, Sheet *sheet, const CellPos &pos)
{
    dao_set_cell(dao, 0, row, dao_find_name(sheet, pos.col, pos.row).c_str());
    dao_copy_cell(dao, 1, row, sheet, pos);
}

// A row for each cell, also when scenarios share it. Answers the row after the last one.
static int write_changing_cells(AnalysisOutput *dao, Sheet *sheet, const ScenarioList &scenarios)
{
    std::map<std::pair<int, int>, int> rows;
    for (size_t i = 0; i < scenarios.size(); ++i) {
        const Scenario *s = scenarios[i];
        const int col = FIRST_SCENARIO + int(i);
        dao_set_cell(dao, col, 1, s->name.c_str());
        // The values are stored row by row, so the iterator moves along with the cells, also past
        // an empty one that is skipped.
        auto value = s->changing_cells.begin();
        for (int y = s->range.start.row; y <= s->range.end.row; ++y)
            for (int x = s->range.start.col; x <= s->range.end.col && value != s->changing_cells.end(); ++x, ++value) {
                if (!*value)
                    continue;
                // The number of rows is taken before the insertion: the first cell gets row 3, the
                // next new one row 4. A cell known from an earlier scenario keeps its row, and
                // only its value is added in the new column.
                const auto [known, is_new] = rows.try_emplace({x, y}, FIRST_CELL + int(rows.size()));
                const int row = known->second;
                if (is_new)
                    write_name(dao, row, sheet, {x, y});
                dao_copy_value(dao, col, row, value->get(), sheet, {x, y});
                set_colors(dao, {{col, row}, {col, row}}, gs_black, gs_light_gray);
            }
    }
    return FIRST_CELL + int(rows.size());
}

// The cells of the ranges, column by column; only as far as their sheets are filled.
static std::vector<EvalPos> result_cells(Sheet *sheet, const std::vector<OwnedValue> &results)
{
    std::vector<EvalPos> cells;
    for (const OwnedValue &value : results) {
        GlobalRange range;
        if (!value_to_global_range(value.get(), &range))
            continue;
        Sheet *its_sheet = range.sheet ? range.sheet : sheet;
        const Range filled = sheet_get_extent_of_cells(its_sheet);
        Range &r = range.range;
        range_normalize(&r);
        // A single cell is kept even outside the filled part. A larger range is cut down in place,
        // or left out when it has no filled part: rows 0 to 999 of a sheet filled down to row 9
        // give ten cells for each column.
        if (!range_is_singleton(&r) && !(range_overlap(&r, &filled) && range_intersection(&r, &r, &filled)))
            continue;
        for (int col = r.start.col; col <= r.end.col; ++col)
            for (int row = r.start.row; row <= r.end.row; ++row)
                cells.push_back({{col, row}, its_sheet});
    }
    return cells;
}

static int write_results(AnalysisOutput *dao, const ScenarioList &scenarios, const std::vector<EvalPos> &cells, int row)
{
    dao_set_cell(dao, 0, row++, _("Result Cells:"));
    // Names and current values are written before the first scenario changes anything.
    for (size_t i = 0; i < cells.size(); ++i)
        write_name(dao, row + int(i), cells[i].sheet, cells[i].eval);
    OwnedRegion replaced;
    for (size_t s = 0; s < scenarios.size(); ++s) {
        // Each call hands over what the previous scenario replaced and receives what this one
        // replaces, so the source sheet never holds two scenarios at once.
        replaced = scenario_show(scenarios[s], std::move(replaced));
        for (size_t i = 0; i < cells.size(); ++i)
            dao_copy_cell(dao, FIRST_SCENARIO + int(s), row + int(i), cells[i].sheet, cells[i].eval);
    }
    // Puts back what the last scenario replaced. Leaving this out would leave its values in the
    // source sheet.
    scenario_show(nullptr, std::move(replaced));
    return row + int(cells.size());
}

Sheet *scenario_summary(WorkbookControl *wbc, Sheet *sheet, const std::vector<OwnedValue> &results)
{
    ScenarioList scenarios;
    for (Scenario *s : sheet->scenarios)
        if (!s->marked_deleted)
            scenarios.push_back(s);
    // With three scenarios this is column 4; with none it is column 1, that of the current values.
    const int last_col = FIRST_SCENARIO + int(scenarios.size()) - 1;

    AnalysisOutput dao;
    dao.wbc = wbc;
    dao_prepare_output(&dao, _("Scenario Summary"));
    dao_set_cell(&dao, 1, 1, _("Current Values"));
    dao_set_cell(&dao, 0, 2, _("Changing Cells:"));
    int end = write_changing_cells(&dao, sheet, scenarios);
    dao_set_align(&dao, 0, FIRST_CELL, 0, end - 1, HALIGN_RIGHT, VALIGN_BOTTOM);
    if (const std::vector<EvalPos> cells = result_cells(sheet, results); !cells.empty()) {
        // Skips the row of the "Result Cells:" heading, so only the names below it are aligned to
        // the right.
        const int first = end + 1;
        end = write_results(&dao, scenarios, cells, end);
        dao_set_align(&dao, 0, first, 0, end - 1, HALIGN_RIGHT, VALIGN_BOTTOM);
    }
    dao_set_bold(&dao, 0, 0, 0, end - 1);
    dao_autofit_columns(&dao);
    // Written after the columns have been fitted, so that the long title does not widen the column
    // of names.
    dao_set_cell(&dao, 0, 0, _("Scenario Summary"));
    set_colors(&dao, {{0, 0}, {last_col, 1}}, gs_white, gs_dark_gray);
    set_colors(&dao, {{0, 2}, {0, end - 1}}, gs_black, gs_light_gray);
    dao_set_align(&dao, 1, 1, last_col, 1, HALIGN_RIGHT, VALIGN_BOTTOM);
    return dao.sheet;
}
