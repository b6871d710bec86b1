/*
 * Keeps named sets of values for ranges of cells, writes them into the sheet on request, and lets
 * them follow when the cells move. A sheet's list holds raw pointers, so whoever takes a scenario
 * out has to free it or put it into another list. Values run row by row beside the range: null
 * leaves a cell alone, while an empty value clears it. Showing a scenario hands back what it
 * replaced, which the next call needs to bring the old contents back first.
 */
#include "core/sheet/scenario.h"

#include "base/text.h"
#include "core/format/quantity.h"
#include "core/formula/recalc.h"
#include "core/formula/rewrite.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/sheet_copy.h"
#include "core/sheet/sheet_update.h"

#include <algorithm>

Scenario *scenario_by_name(const ScenarioList &scenarios, const char *name, bool *all_deleted)
{
    Scenario *found = nullptr;
    bool others_deleted = true;
    // The loop doesn't stop at a match, because the marks of the others are wanted, too. Without
    // any others the answer is true. A marked scenario is still found by its name.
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

// When "Opt" is taken, tries "Opt [1]", "Opt [2]" and so on. Marked scenarios still hold their
// names.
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
            // A blank cell gets an empty value rather than null, so that showing the scenario
            // clears it again.
            values.emplace_back(value ? value_dup(value) : value_new_empty());
        }
    return values;
}

// Builds the scenario from what the cells hold now, but doesn't list it: it is the caller's until
// scenario_add. Its name may come out numbered.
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

std::vector<OwnedValue> scenario_values_copy(const std::vector<OwnedValue> &values)
{
    std::vector<OwnedValue> copies;
    for (const OwnedValue &value : values)
        copies.emplace_back(value ? value_dup(value.get()) : nullptr);
    return copies;
}

Scenario *scenario_copy(const Scenario *s, Sheet *new_sheet)
{
    g_return_val_if_fail(s != nullptr, nullptr);
    // The name is taken over as it is. Neither the mark nor `former_name` goes along.
    auto *copy = new Scenario{new_sheet, s->name, s->comment, s->cell_sel_str, s->range};
    copy->changing_cells = scenario_values_copy(s->changing_cells);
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
        // It leaves the list first, which would otherwise keep a pointer to freed memory.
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
        // Read before the scenario is freed, as the answer is needed afterwards.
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
    // A copy, because the cell takes over what it is given while the scenario keeps its own value
    // for the next time.
    OwnedValue copy(value_dup(value));
    if (!copy->fmt)
        value_take_place(copy.get(), sheet_cell_get_value(sheet, col, row));
    return copy;
}

static void write_values(const Scenario *s)
{
    const auto &[start, end] = s->range;
    auto value = s->changing_cells.begin();
    for (int row = start.row; row <= end.row; ++row)
        for (int col = start.col; col <= end.col && value != s->changing_cells.end(); ++col, ++value) {
            // The loop header moves `value` on, so a cell that is left alone still uses up its
            // place.
            if (!*value)
                continue;
            if ((*value)->type == VALUE_EMPTY)
                sheet_clear_region(s->sheet, col, row, col, row, CLEAR_VALUES | CLEAR_NO_RESPAN, nullptr);
            else
                sheet_cell_set_value(sheet_cell_fetch(s->sheet, col, row),
                                     formatted_value(s->sheet, col, row, value->get()).release());
        }
}

OwnedRegion scenario_show(const Scenario *show, OwnedRegion restore)
{
    OwnedRegion replaced;
    // The old contents come back before anything is saved. Where a cell held 5 and the last
    // scenario wrote 7, the new result then holds 5 again, not 7.
    if (restore)
        (void)cellregion_restore(restore.get(), PASTE_CONTENT, nullptr);
    if (show && !show->changing_cells.empty()) {
        replaced.reset(cellregion_save(show->sheet, &show->range));
        write_values(show);
    }
    // Without `show`, the sheet that was restored is the one to recalculate and redraw.
    if (Sheet *shown = show ? show->sheet : restore ? restore->origin_sheet : nullptr) {
        workbook_recalc(shown->workbook);
        workbooks_recalc(); // others may read the cells
        sheet_redraw_all(shown, false);
    }
    return replaced;
}

// ---- Following the cells

void scenario_place(Scenario *s, const Range &range, std::vector<OwnedValue> values)
{
    s->range = range;
    // Has to ask `values` before the next line moves them away.
    s->cell_sel_str = values.empty() ? "" : range_name(&range);
    s->changing_cells = std::move(values);
}

// Each value stays with its cell. `place`: where that is now; none when it is gone.
static void follow_cells(Scenario *s, const std::function<std::optional<CellPos>(CellPos)> &place)
{
    std::vector<std::pair<CellPos, OwnedValue *>> cells;
    // Starts inside out, so that the first cell found sets all four edges.
    Range now = {{SHEET_MAX_COLS, SHEET_MAX_ROWS}, {-1, -1}};
    bool is_same = true;
    auto value = s->changing_cells.begin();
    for (int row = s->range.start.row; row <= s->range.end.row; ++row)
        for (int col = s->range.start.col; col <= s->range.end.col && value != s->changing_cells.end();
             ++col, ++value) {
            if (!*value)
                continue;
            const std::optional<CellPos> pos = place({col, row});
            // A cell that is gone equals no position, so its loss counts as a change, too.
            is_same &= pos == CellPos{col, row};
            if (!pos)
                continue;
            now = {{std::min(now.start.col, pos->col), std::min(now.start.row, pos->row)},
                   {std::max(now.end.col, pos->col), std::max(now.end.row, pos->row)}};
            // This points into `changing_cells`, which therefore has to stay as it is until the
            // values are moved out below.
            cells.push_back({*pos, &*value});
        }
    if (is_same)
        return;
    if (cells.empty())
        return scenario_place(s, s->range, {});
    const size_t cols = size_t(range_width(&now)), count = cols * size_t(range_height(&now));
    if (count > SHEET_MAX_ROWS) // torn apart: it stays where it was
        return;
    // Places that no cell claims stay null. When a row comes in between values in rows 0 and 1,
    // they land in 0 and 2, with null for row 1.
    std::vector<OwnedValue> values(count);
    for (const auto &[pos, moved] : cells)
        values[size_t(pos.row - now.start.row) * cols + size_t(pos.col - now.start.col)] = std::move(*moved);
    scenario_place(s, now, std::move(values));
}

// Takes a scenario along only if its whole range lay in what was moved and can be shifted as far;
// otherwise it stays behind unchanged.
static void leave_for(Sheet *target, Scenario *s, const QdlExprRelocateInfo &move)
{
    Range range = s->range;
    if (s->changing_cells.empty() || !range_contained(&range, &move.origin) ||
        range_translate(&range, move.col_offset, move.row_offset))
        return;
    std::erase(s->sheet->scenarios, s);
    // The name from before comes first: "Opt" becomes "Opt [1]" where "Opt" is taken, and is "Opt"
    // again on a later sheet where that is free.
    const std::string wanted = s->former_name.empty() ? s->name : s->former_name;
    s->name = free_name(target->scenarios, wanted.c_str());
    s->former_name = s->name == wanted ? "" : wanted;
    s->sheet = target;
    target->scenarios.push_back(s);
    scenario_place(s, range, std::move(s->changing_cells));
}

void scenarios_relocate(const QdlExprRelocateInfo &move, const std::vector<Range> &overwritten)
{
    const auto is_overwritten = [&](CellPos pos) {
        return std::ranges::any_of(overwritten, [&](const Range &r) { return range_contains(&r, pos.col, pos.row); });
    };
    const bool stays = move.origin_sheet == move.target_sheet;
    // The target's own scenarios go first: those that arrive would lie in the overwritten cells
    // themselves and lose their values.
    for (Scenario *s : move.target_sheet->scenarios)
        follow_cells(s, [&](CellPos pos) -> std::optional<CellPos> {
            if (is_overwritten(pos))
                return {};
            const auto moved = stays ? relocated_range(move, {pos, pos}) : Range{pos, pos};
            return moved ? std::optional(moved->start) : std::nullopt;
        });
    // Walks over a copy of the list, since leave_for erases from the original.
    if (!stays && IS_SHEET(move.origin_sheet))
        for (Scenario *s : ScenarioList(move.origin_sheet->scenarios))
            leave_for(move.target_sheet, s, move);
}

void scenarios_rearrange(Sheet *sheet, const Range &range, const std::function<CellPos(CellPos)> &place)
{
    // `place` is asked about cells within the range; the others keep their positions, so a
    // scenario may be partly moved.
    for (Scenario *s : sheet->scenarios)
        follow_cells(s, [&](CellPos pos) -> std::optional<CellPos> {
            return range_contains(&range, pos.col, pos.row) ? place(pos) : pos;
        });
}
