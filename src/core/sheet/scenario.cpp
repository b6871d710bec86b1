#include "core/sheet/scenario.h"

#include "base/text.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/sheet_copy.h"
#include "core/sheet/sheet_update.h"

#include <algorithm>

Scenario *scenario_by_name(const ScenarioList &scenarios, const char *name, bool *all_deleted)
{
    Scenario *found = nullptr;
    bool others_deleted = true;
    for (Scenario *s : scenarios)
        if (s->name == name)
            found = s;
        else
            others_deleted &= s->marked_deleted;
    if (all_deleted)
        *all_deleted = others_deleted;
    return found;
}

// "Opt" after "Opt [3]": what a number is put behind.
static std::string base_name(const std::string &name)
{
    if (name.size() < 2 || name.back() != ']')
        return name;
    const size_t bracket = name.find_last_not_of("0123456789", name.size() - 2);
    return bracket != std::string::npos && name[bracket] == '[' ? name.substr(0, bracket) : name;
}

static std::string free_name(const ScenarioList &scenarios, const char *name)
{
    if (!scenario_by_name(scenarios, name, nullptr))
        return name;
    const std::string base = base_name(name);
    for (int n = 1; n < 10000; ++n)
        if (std::string numbered = text_printf("%s [%d]", base.c_str(), n);
            !scenario_by_name(scenarios, numbered.c_str(), nullptr))
            return numbered;
    return name;
}

static std::vector<OwnedValue> current_values(const Sheet *sheet, const Range &range)
{
    std::vector<OwnedValue> values;
    for (int row = range.start.row; row <= range.end.row; ++row)
        for (int col = range.start.col; col <= range.end.col; ++col) {
            const Value *value = sheet_cell_get_value(sheet, col, row);
            values.emplace_back(value ? value_dup(value) : value_new_empty());
        }
    return values;
}

bool scenario_add_new(const char *name, const Value *changing_cells, const char *cell_sel_str, const char *comment,
                      Sheet *sheet, Scenario **new_scenario)
{
    g_return_val_if_fail(IS_SHEET(sheet), false);
    g_return_val_if_fail(new_scenario != nullptr, false);
    auto *s = new Scenario{sheet, free_name(sheet->scenarios, name), comment, cell_sel_str};
    range_init_value(&s->range, changing_cells);
    s->changing_cells = current_values(sheet, s->range);
    sheet_redraw_all(sheet, true);
    *new_scenario = s;
    return sheet_find_record(sheet, s->range, cell_has_expr) != nullptr;
}

void scenario_add(Sheet *sheet, Scenario *scenario)
{
    sheet->scenarios.push_back(scenario);
}

Scenario *scenario_copy(const Scenario *s, Sheet *new_sheet)
{
    g_return_val_if_fail(s != nullptr, nullptr);
    auto *copy = new Scenario{new_sheet, s->name, s->comment, s->cell_sel_str, s->range};
    for (const OwnedValue &value : s->changing_cells)
        copy->changing_cells.emplace_back(value_dup(value.get()));
    return copy;
}

ScenarioList scenario_copy_all(const ScenarioList &list, Sheet *new_sheet)
{
    ScenarioList copies;
    for (const Scenario *s : list)
        copies.push_back(scenario_copy(s, new_sheet));
    return copies;
}

void scenario_free(Scenario *s)
{
    delete s;
}

void scenario_free_all(ScenarioList &list)
{
    for (Scenario *s : list)
        scenario_free(s);
    list.clear();
}

void scenario_delete(ScenarioList &scenarios, const char *name)
{
    if (Scenario *s = scenario_by_name(scenarios, name, nullptr)) {
        std::erase(scenarios, s);
        scenario_free(s);
    }
}

bool scenario_mark_deleted(const ScenarioList &scenarios, const char *name)
{
    bool all_deleted;
    if (Scenario *s = scenario_by_name(scenarios, name, &all_deleted))
        s->marked_deleted = true;
    return all_deleted;
}

void scenario_recover_all(const ScenarioList &scenarios)
{
    for (Scenario *s : scenarios)
        s->marked_deleted = false;
}

void scenario_manager_ok(Sheet *sheet)
{
    const auto deleted = std::erase_if(sheet->scenarios, [](Scenario *s) {
        const bool is_deleted = s->marked_deleted;
        if (is_deleted)
            scenario_free(s);
        return is_deleted;
    });
    if (deleted)
        sheet_set_dirty(sheet, true);
    sheet_redraw_all(sheet, true);
}

// What came from a file has no format of its own: it looks like what stood there.
static OwnedValue formatted_value(const Sheet *sheet, int col, int row, const Value *value)
{
    OwnedValue copy(value_dup(value));
    if (const Value *current = sheet_cell_get_value(sheet, col, row);
        current && current->fmt && !copy->fmt && value_type_is_number(copy->type))
        value_set_fmt(copy.get(), current->fmt);
    return copy;
}

static void write_values(const Scenario *s)
{
    const auto &[start, end] = s->range;
    std::vector<std::pair<CellPos, OwnedValue>> contents;
    auto value = s->changing_cells.begin();
    for (int row = start.row; row <= end.row; ++row)
        for (int col = start.col; col <= end.col && value != s->changing_cells.end(); ++col, ++value)
            if ((*value)->type != VALUE_EMPTY)
                contents.emplace_back(CellPos{col, row}, formatted_value(s->sheet, col, row, value->get()));
    sheet_clear_region(s->sheet, start.col, start.row, end.col, end.row, CLEAR_VALUES | CLEAR_NO_RESPAN, nullptr);
    for (auto &[pos, content] : contents)
        sheet_cell_set_value(sheet_cell_fetch(s->sheet, pos.col, pos.row), content.release());
}

OwnedRegion scenario_show(const Scenario *show, OwnedRegion restore)
{
    OwnedRegion replaced;
    if (restore)
        (void)cellregion_restore(restore.get(), PASTE_CONTENT, nullptr);
    if (show) {
        replaced.reset(cellregion_save(show->sheet, &show->range));
        write_values(show);
    }
    if (Sheet *shown = show ? show->sheet : restore ? restore->origin_sheet : nullptr) {
        workbook_recalc(shown->workbook);
        sheet_redraw_all(shown, false);
    }
    return replaced;
}

// ---- Following the cells

static void place(Scenario *s, const Range &range)
{
    s->range = range;
    s->cell_sel_str = range_name(&range);
}

// A scenario keeps its size, and so all its values: where its cells are gone, or pushed off the sheet, it takes those
// beside them.
void scenario_shift(const ScenarioList &list, bool is_cols, int first, int count)
{
    for (Scenario *s : list) {
        Range range = s->range;
        int &start = is_cols ? range.start.col : range.start.row, &end = is_cols ? range.end.col : range.end.row;
        if (start < first)
            continue;
        const int size = end - start, limit = colrow_count(is_cols);
        start = std::min(std::max(start + count, first), limit - 1 - size);
        end = start + size;
        place(s, range);
    }
}

void scenario_move_range(ScenarioList &list, const Range *origin, int col_offset, int row_offset)
{
    for (Scenario *s : list)
        if (Range range = s->range; range == *origin && !range_translate(&range, col_offset, row_offset))
            place(s, range);
}
