#include "core/command/cmd_move_cells.h"

#include "base/text.h"
#include "core/command/command.h"
#include "core/command/kept_weight.h"
#include "core/command/question.h"
#include "core/command/tool_places.h"
#include "core/formula/recalc.h"
#include "core/formula/relocate.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/sheet/autofit.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_shift.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet_copy.h"
#include "core/sheet/sheet_edit.h"
#include "core/sheet/sheet_update.h"
#include "core/value/cell_name.h"
#include "core/workbook/kept_sheets.h"
#include "core/workbook/select_range.h"
#include "core/workbook/workbook.h"
#include "office/uri.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <unordered_set>

namespace
{
// What remains of a move into another workbook that is closed by now.
struct CmdTakeAway : QdlCommand {
    OwnedRegion taken;
    Range place;
    ObjectChanges objects;
    OwnedRelocationUndo references; // of this workbook

    size_t kept() const override { return kept_weight(taken, objects, references); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};

struct CmdPasteCut : QdlCommand {
    QdlExprRelocateInfo info;
    std::optional<ColRowShift> shift; // where others come in or go away beside the cells
    std::optional<Range> emptied;     // before the cells arrive in a part of it
    std::vector<OwnedRegion> overwritten;
    OwnedRelocationUndo references; // to the cells, as they were
    OwnedRelocationUndo broken_by_undo;
    RangeSizes sizes;      // where the cells arrive
    ColRowSizes rows_left; // where they were
    OwnedRegion orphan;    // the moved cells, while the sheet from which they came is gone
    OwnedRegion taken;     // the same as they were, if that is in another workbook
    struct {
        std::string uri, stamp; // of its file, if that has the cells; else empty
        std::string name;
    } other_file;
    ObjectChanges origin_objects, target_objects;
    ToolChanges tools, origin_tools;
    std::vector<QdlFilterLoss> filters; // whose rows go away

    size_t kept() const override
    {
        return kept_weight(overwritten, references, orphan, taken, origin_objects, target_objects);
    }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    std::shared_ptr<QdlCommand> part_of_other_workbook() override;
};
} // namespace

Outcome CmdTakeAway::redo(WorkbookControl *wbc)
{
    dependents_exchange(references, sheet->workbook);
    sheet_clear_region(sheet, place.start.col, place.start.row, place.end.col, place.end.row,
                       CLEAR_VALUES | CLEAR_FORMATS | CLEAR_MERGES | CLEAR_NO_ARRAY_CHECK | CLEAR_RECALC_DEPS,
                       QDL_CMD_CONTEXT(wbc));
    object_places_change(sheet, objects.before, objects.after);
    return Outcome::DONE;
}

Outcome CmdTakeAway::undo(WorkbookControl *wbc)
{
    select_range(wbc, sheet, place);
    if (refused(cellregion_restore(taken.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc))))
        return Outcome::REFUSED;
    object_places_change(sheet, objects.after, objects.before);
    dependents_exchange(references, sheet->workbook); // also of the objects that are back
    return Outcome::DONE;
}

std::shared_ptr<QdlCommand> CmdPasteCut::part_of_other_workbook()
{
    if (!taken)
        return nullptr;
    auto rest = std::make_shared<CmdTakeAway>();
    rest->sheet = info.origin_sheet;
    rest->descriptor = descriptor;
    rest->changed_cells = {{info.origin_sheet, {info.origin}, GUARD_ALL, FILTERED_INCLUDED}};
    rest->taken = std::move(taken);
    rest->place = info.origin;
    rest->objects = std::move(origin_objects);
    rest->references = relocation_undo_of_partner(references);
    return rest;
}

static ColRowIndex cols_of(const Range &cells)
{
    return {cells.start.col, cells.end.col};
}

static Range destination_of(const QdlExprRelocateInfo &info)
{
    Range destination = info.origin;
    range_translate(&destination, info.col_offset, info.row_offset);
    return destination;
}

static QdlExprRelocateInfo way_back(const QdlExprRelocateInfo &info)
{
    return {.origin = destination_of(info),
            .origin_sheet = info.target_sheet,
            .target_sheet = info.origin_sheet,
            .col_offset = -info.col_offset,
            .row_offset = -info.row_offset,
            .is_return = true};
}

// The command belongs to the target sheet; what follows a change there has to be done for the other sheet, too.
static void other_sheet_changed(const QdlExprRelocateInfo &info)
{
    if (info.origin_sheet == info.target_sheet)
        return;
    sheet_set_dirty(info.target_sheet, true);
    sheet_update(info.target_sheet);
    if (!IS_SHEET(info.origin_sheet))
        return;
    sheet_set_dirty(info.origin_sheet, true);
    sheet_update(info.origin_sheet);
}

Outcome CmdPasteCut::redo(WorkbookControl *wbc)
{
    const Range destination = destination_of(info);
    const bool has_origin = IS_SHEET(info.origin_sheet);
    g_return_val_if_fail(range_is_sane(&destination), Outcome::REFUSED);
    if (!has_origin && !orphan)
        return Outcome::REFUSED;

    sizes = range_sizes_save(info.target_sheet, destination);
    for (const Range &piece : emptied ? std::vector{*emptied} : cells_overwritten(info))
        overwritten.emplace_back(cellregion_save(info.target_sheet, &piece));
    if (has_origin) {
        if (other_sheet) {
            taken.reset(cellregion_save(info.origin_sheet, &info.origin));
            const Workbook *other = info.origin_sheet->workbook;
            const bool has_cells = other->uri && !workbook_is_dirty(other);
            other_file = {has_cells ? *other->uri : "", has_cells ? other->file_stamp : "", workbook_shown_name(other)};
        }
        target_objects.before = object_places(info.target_sheet);
        tools.before = tool_places(info.target_sheet);
        origin_tools.before = tool_places(info.origin_sheet);
        origin_objects.before = object_places(info.origin_sheet);
        rows_left = colrow_sizes_save(info.origin_sheet, false, info.origin.start.row, info.origin.end.row);
        if (emptied)
            sheet_clear_region(
                info.target_sheet, emptied->start.col, emptied->start.row, emptied->end.col, emptied->end.row,
                CLEAR_VALUES | CLEAR_FORMATS | CLEAR_COMMENTS | CLEAR_MERGES | CLEAR_NO_ARRAY_CHECK | CLEAR_RECALC_DEPS,
                QDL_CMD_CONTEXT(wbc));
        const RangeSizes brought = shift ? RangeSizes() : range_sizes_to_bring(info.origin_sheet, info.origin);
        if (shift && !shift->is_cols)
            filters = sheet_filters_save(sheet, *shift, cols_of(info.origin));
        sheet_move_range(&info, shift ? &*shift : nullptr, &references, QDL_CMD_CONTEXT(wbc));
        if (shift && !shift->is_cols)
            sheet_filters_shift_cells(sheet, *shift, cols_of(info.origin));
        range_sizes_bring(info.target_sheet, brought, destination.start);
        dependents_unrelocate(std::move(broken_by_undo));
        origin_objects.after = object_places(info.origin_sheet);
        target_objects.after = object_places(info.target_sheet);
        tools.after = tool_places(info.target_sheet);
        origin_tools.after = tool_places(info.origin_sheet);
    } else {
        references = dependents_relocate(&info);
        (void)cellregion_restore(orphan.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
        orphan.reset();
        object_places_change(info.target_sheet, target_objects.before, target_objects.after);
    }
    if (has_origin)
        sheet_fit_moved(info.origin_sheet, info.origin);
    sheet_autofit(info.target_sheet, &destination);
    return Outcome::DONE;
}

// The other workbook may have forgotten this command, or have been opened anew. What it has lost since stays away.
static void forget_lost(ObjectPlaces &before, const ObjectPlaces &after, const Sheet *sheet)
{
    std::unordered_set<const SheetObject *> lost;
    for (const ObjectPlace &place : after)
        if (place.so->sheet != sheet)
            lost.insert(place.so.get());
    std::erase_if(before, [&](const ObjectPlace &place) { return lost.contains(place.so.get()); });
}

Outcome CmdPasteCut::undo(WorkbookControl *wbc)
{
    const Range destination = destination_of(info);
    const bool has_origin = IS_SHEET(info.origin_sheet);
    // The other workbook may have forgotten this command, and what was written there since.
    if (other_sheet && has_origin && !sheet_is_region_empty(info.origin_sheet, &info.origin)) {
        qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc),
                               text_printf(_("Other cells stand by now in %s of %s, from where these came. Clear them "
                                             "first."),
                                           cmd_range_name(info.origin_sheet, &info.origin).c_str(),
                                           workbook_shown_name(info.origin_sheet->workbook).c_str()));
        return Outcome::REFUSED;
    }
    if (other_sheet && !has_origin && !sheet_is_away(info.origin_sheet) &&
        (other_file.stamp.empty() || ov_file_stamp(other_file.uri.c_str()) != other_file.stamp)) {
        qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc),
                               text_printf(_("These cells came from %s, which is closed and hasn't got them any more. "
                                             "They would be lost."),
                                           other_file.name.c_str()));
        return Outcome::REFUSED;
    }
    if (other_sheet && has_origin)
        forget_lost(origin_objects.before, origin_objects.after, info.origin_sheet);
    const ToolPlaces tools_now = tool_places(info.target_sheet);
    const ToolPlaces origin_tools_now = has_origin ? tool_places(info.origin_sheet) : ToolPlaces();
    const QdlExprRelocateInfo reverse = way_back(info);
    if (has_origin) {
        const std::optional<ColRowShift> back = shift ? std::optional(shift->reverse()) : std::nullopt;
        sheet_move_range(&reverse, back ? &*back : nullptr, &broken_by_undo, QDL_CMD_CONTEXT(wbc));
        relocation_undo_keep_broken(broken_by_undo);
        if (back && !back->is_cols)
            sheet_filters_shift_cells(sheet, *back, cols_of(info.origin));
    } else { // whoever reads the cells waits for them with their sheet
        orphan.reset(cellregion_save(info.target_sheet, &destination));
        dependents_relocate(&reverse);
    }
    for (const OwnedRegion &saved : std::exchange(overwritten, {}))
        (void)cellregion_restore(saved.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
    sheet_filters_restore(sheet, filters);
    range_sizes_restore(info.target_sheet, sizes);
    if (has_origin)
        colrow_sizes_restore(info.origin_sheet, rows_left);
    object_places_change(info.target_sheet, target_objects.after, target_objects.before);
    tool_places_restore(info.target_sheet, tools, tools_now);
    if (has_origin && info.origin_sheet != info.target_sheet) {
        object_places_change(info.origin_sheet, origin_objects.after, origin_objects.before);
        tool_places_restore(info.origin_sheet, origin_tools, origin_tools_now);
    }
    dependents_unrelocate(std::move(references)); // also of the objects that are back
    sheet_flag_status_update_range(info.target_sheet, nullptr);
    return Outcome::DONE;
}

// ---- Moving what is seen

namespace
{
// One after the other.
struct CmdParts : QdlCommand {
    std::vector<std::shared_ptr<QdlCommand>> parts;

    size_t kept() const override { return kept_weight(parts); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};

// What remains of a filter whose table went into another workbook that is closed by now.
struct CmdTakeFilters : QdlCommand {
    std::vector<QdlFilterLoss> taken;

    Outcome redo(WorkbookControl *) override
    {
        sheet_filters_end(sheet, taken);
        return Outcome::DONE;
    }
    Outcome undo(WorkbookControl *) override
    {
        sheet_filters_restore(sheet, taken);
        return Outcome::DONE;
    }
};

// Cells that a person moves at once, in one run or several. Filters go with their whole table.
struct CmdMoves : CmdParts {
    bool move_selection = false;
    Sheet *origin_sheet = nullptr;
    Range origin, destination;             // of all of them
    std::vector<QdlExprRelocateInfo> runs; // the moves from top to bottom
    bool parts_ranges = false;             // some rows stay, or others come between them
    struct Formula {
        CellPos pos;
        OwnedExpr expr;
    };
    std::vector<Formula> rejoined; // as the moves left them
    // The headers of filters that were on the target sheet, and don't go back with the cells.
    std::vector<CellPos> staying;
    std::vector<QdlFilterLoss> taken; // those that went along, as they were: one of the two workbooks may close

    void rejoin();
    void part_again();

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    std::shared_ptr<QdlCommand> part_of_other_workbook() override;
};

struct FilterMove {
    QdlFilter *filter;
    Range place;  // where its range arrives
    int last_row; // and with it what was added to its table
};
} // namespace

Outcome CmdParts::redo(WorkbookControl *wbc)
{
    for (size_t i = 0; i < parts.size(); ++i)
        if (refused(parts[i]->redo(wbc))) {
            while (i > 0)
                (void)parts[--i]->undo(wbc);
            return Outcome::REFUSED;
        }
    return Outcome::DONE;
}

Outcome CmdParts::undo(WorkbookControl *wbc)
{
    for (size_t i = parts.size(); i-- > 0;)
        if (refused(parts[i]->undo(wbc))) {
            while (++i < parts.size())
                (void)parts[i]->redo(wbc);
            return Outcome::REFUSED;
        }
    return Outcome::DONE;
}

// Where the cells of a range are now that arrived one run after the other. None: it stayed, or all of it is hidden.
static std::optional<Range> arrived(const std::vector<QdlExprRelocateInfo> &runs, const Range &range)
{
    const auto first =
        std::ranges::find_if(runs, [&](const auto &run) { return run.origin.end.row >= range.start.row; });
    const auto end = std::ranges::find_if(runs, [&](const auto &run) { return run.origin.start.row > range.end.row; });
    if (first >= end)
        return {};
    const QdlExprRelocateInfo &last = end[-1];
    return Range{
        {range.start.col + first->col_offset, std::max(range.start.row, first->origin.start.row) + first->row_offset},
        {range.end.col + last.col_offset, std::min(range.end.row, last.origin.end.row) + last.row_offset}};
}

// A range that moves in several runs stays with what a filter hides of it. A total that was cut together with its list reads the
// cells that came along.
void CmdMoves::rejoin()
{
    if (!parts_ranges || !IS_SHEET(origin_sheet) || (origin_sheet == sheet && range_overlap(&origin, &destination)))
        return;
    const auto rejoin_cell = [&](Cell *cell) {
        if (!cell_has_expr(cell))
            return;
        const CellPos &pos = cell->pos;
        const auto successor = [&](const RangeRef &ref) -> std::optional<RangeRef> {
            const auto &[a, b] = ref;
            if ((a.sheet ? a.sheet : sheet) != origin_sheet || (b.sheet && b.sheet != a.sheet))
                return {};
            Range read;
            cellref_get_abs_pos(&a, &pos, &read.start);
            cellref_get_abs_pos(&b, &pos, &read.end);
            if (!range_valid(&read) || !range_contained(&read, &origin))
                return {};
            const std::optional<Range> now = arrived(runs, read);
            if (!now)
                return {};
            Sheet *named = origin_sheet == sheet ? a.sheet : nullptr;
            const auto seen = [&](const CellRef &corner, const CellPos &place) {
                return CellRef{corner.sheet ? named : nullptr, place.col - (corner.col_relative ? pos.col : 0),
                               place.row - (corner.row_relative ? pos.row : 0), corner.col_relative,
                               corner.row_relative};
            };
            return RangeRef{seen(a, now->start), seen(b, now->end)};
        };
        const OwnedExpr expr(qdl_expr_replace_references(cell->base.expression, successor));
        if (!expr)
            return;
        rejoined.push_back({pos, OwnedExpr(qdl_expr_ref(cell->base.expression))});
        dependent_set_expr(&cell->base, expr.get());
        dependent_link(&cell->base);
        dependent_queue_recalc(&cell->base);
    };
    for (const QdlExprRelocateInfo &run : runs)
        sheet_each_cell(sheet, destination_of(run), rejoin_cell);
}

void CmdMoves::part_again()
{
    for (const auto &[pos, expr] : std::exchange(rejoined, {}))
        if (Cell *cell = sheet_cell_get(sheet, pos.col, pos.row); cell && cell_has_expr(cell)) {
            dependent_set_expr(&cell->base, expr.get());
            dependent_link(&cell->base);
        }
}

// Before the cells move: the filters whose whole table goes along, but for those that stay.
template <class Stays>
static std::vector<FilterMove> filters_going(const std::vector<QdlExprRelocateInfo> &runs, const Range &cells,
                                             Stays &&stays)
{
    std::vector<FilterMove> going;
    for (QdlFilter *filter : sheet_filters_within(runs.front().origin_sheet, cells)) {
        const Range table = qdl_filter_table(filter);
        if (const std::optional<Range> place = arrived(runs, filter->r); place && !stays(filter))
            going.push_back({filter, *place, arrived(runs, table)->end.row});
    }
    return going;
}

static std::vector<QdlFilterLoss> saved(const std::vector<FilterMove> &filters)
{
    std::vector<QdlFilterLoss> all;
    for (const FilterMove &move : filters)
        all.push_back(qdl_filter_save(move.filter));
    return all;
}

// After the cells have moved, and with them the ends of the tables that stay. No filter goes when one would come upon another.
static void follow_cells(std::vector<FilterMove> &filters, Sheet *target)
{
    const auto is_in_the_way = [&](const QdlFilter *other) {
        return std::ranges::find(filters, other, &FilterMove::filter) == filters.end() &&
               std::ranges::any_of(
                   filters, [&](const FilterMove &move) { return qdl_filter_overlaps_range(other, &move.place); });
    };
    if (std::ranges::any_of(target->filters, is_in_the_way))
        filters.clear();
    for (const auto &[filter, place, last_row] : filters)
        qdl_filter_move(filter, target, place, last_row);
}

Outcome CmdMoves::redo(WorkbookControl *wbc)
{
    const bool has_origin = IS_SHEET(origin_sheet);
    // A filter stays with rows that are hidden: those that don't move, or its own heading, to which somebody went by its name.
    const auto stays = [&](const QdlFilter *filter) {
        int moved = 0;
        for (const QdlExprRelocateInfo &run : runs)
            if (Range part = filter->r; range_overlap(&part, &run.origin)) {
                range_intersection(&part, &part, &run.origin);
                moved += range_height(&part);
            }
        return moved < range_height(&filter->r) ||
               (filter->is_active && sheet_row_is_filtered(filter->sheet, filter->r.start.row));
    };
    std::vector<FilterMove> going = has_origin ? filters_going(runs, origin, stays) : std::vector<FilterMove>();
    std::vector<QdlFilterLoss> before = saved(going);

    if (refused(CmdParts::redo(wbc)))
        return Outcome::REFUSED;
    rejoin();
    follow_cells(going, sheet);
    staying.clear();
    for (const QdlFilter *filter : sheet->filters)
        if (std::ranges::find(going, filter, &FilterMove::filter) == going.end())
            staying.push_back(filter->r.start);
    if (!has_origin)
        sheet_filters_restore(sheet, taken);
    else
        taken = going.empty() ? std::vector<QdlFilterLoss>() : std::move(before);
    other_sheet_changed(runs.front());
    if (move_selection)
        select_range(wbc, sheet, destination);
    return Outcome::DONE;
}

Outcome CmdMoves::undo(WorkbookControl *wbc)
{
    std::vector<QdlExprRelocateInfo> back;
    std::ranges::transform(runs, std::back_inserter(back), way_back);
    std::vector<FilterMove> going = filters_going(back, destination, [&](const QdlFilter *filter) {
        return std::ranges::find(staying, filter->r.start) != staying.end();
    });

    part_again();
    if (refused(CmdParts::undo(wbc))) {
        rejoin();
        return Outcome::REFUSED;
    }
    const bool has_origin = IS_SHEET(origin_sheet);
    if (has_origin)
        follow_cells(going, origin_sheet);
    else
        sheet_filters_end(sheet, taken = saved(going));
    other_sheet_changed(runs.front());
    if (move_selection && has_origin)
        select_range(wbc, origin_sheet, origin);
    return Outcome::DONE;
}

std::shared_ptr<QdlCommand> CmdMoves::part_of_other_workbook()
{
    auto filters = std::make_shared<CmdTakeFilters>();
    filters->sheet = origin_sheet;
    filters->taken = std::move(taken);
    auto rest = std::make_shared<CmdParts>();
    rest->sheet = origin_sheet;
    rest->descriptor = descriptor;
    rest->parts.push_back(std::move(filters));
    for (const auto &move : parts)
        if (auto part = move->part_of_other_workbook()) {
            rest->changed_cells.insert(rest->changed_cells.end(), part->changed_cells.begin(),
                                       part->changed_cells.end());
            rest->parts.push_back(std::move(part));
        }
    return rest->changed_cells.empty() ? nullptr : rest;
}

// A move for each run of rows that goes on as one where a filter hides rows on the way, in an order in which none arrives upon
// another. Empty: there isn't enough room.
static std::vector<QdlExprRelocateInfo> runs_to_move(const QdlExprRelocateInfo &info)
{
    const int top = info.origin.start.row;
    ColRowIndexList from = sheet_rows_seen(info.origin_sheet, top, info.origin.end.row);
    if (from.empty()) // somebody went there by its name
        from = {{top, info.origin.end.row}};
    const ColRowIndexList to = sheet_rows_seen_from(info.target_sheet, top + info.row_offset, rows_count(from));
    if (rows_count(to) < rows_count(from))
        return {};
    std::vector<QdlExprRelocateInfo> runs;
    auto there = to.begin();
    int place = there->first;
    for (auto [first, last] : from)
        while (first <= last) {
            const int count = std::min(last - first, there->last - place) + 1;
            runs.push_back(info);
            runs.back().origin = {{info.origin.start.col, first}, {info.origin.end.col, first + count - 1}};
            runs.back().row_offset = place - first;
            first += count;
            place += count;
            if (place > there->last && ++there != to.end())
                place = there->first;
        }
    if (runs.front().row_offset > 0)
        std::ranges::reverse(runs);
    return runs;
}

static std::unique_ptr<CmdPasteCut> new_move(const QdlExprRelocateInfo &info, const ColRowShift *shift,
                                             const Range *left_out, const std::string &descriptor)
{
    auto cmd = std::make_unique<CmdPasteCut>();
    cmd->sheet = info.target_sheet;
    if (info.origin_sheet->workbook != info.target_sheet->workbook)
        cmd->other_sheet = info.origin_sheet;
    Range destination = destination_of(info);
    if (left_out) {
        range_union(&destination, &destination, left_out);
        cmd->emptied = destination;
    }
    // Moving down or up, hidden cells would come to stand beside others.
    const FilteredRows filtered = shift && !shift->is_cols ? FILTERED_REFUSED : FILTERED_INCLUDED;
    cmd->changed_cells = {{info.target_sheet, {destination}, GUARD_ALL, filtered},
                          {info.origin_sheet, {info.origin}, GUARD_ALL, filtered}};
    cmd->info = info;
    if (shift)
        cmd->shift.emplace(*shift);
    cmd->descriptor = descriptor;
    return cmd;
}

static Outcome move_runs(WorkbookControl *wbc, const std::vector<QdlExprRelocateInfo> &runs, const Range &whole,
                         const ColRowShift *shift, bool move_selection, const Range *left_out,
                         const std::string &descriptor)
{
    auto all = std::make_unique<CmdMoves>();
    all->move_selection = move_selection;
    all->origin_sheet = runs.front().origin_sheet;
    all->origin = whole;
    all->destination = destination_of(runs.front());
    all->brings_styles = true;
    for (const QdlExprRelocateInfo &run : runs) {
        Range beside = left_out ? *left_out : Range();
        if (shift && shift->is_cols)
            beside = {{beside.start.col, run.origin.start.row}, {beside.end.col, run.origin.end.row}};
        auto move = new_move(run, shift, left_out ? &beside : nullptr, descriptor);
        if (run.origin_sheet == run.target_sheet)
            move->changed_cells.front().moving = whole;
        const Range arrived = destination_of(run);
        range_union(&all->destination, &all->destination, &arrived);
        all->sheet = move->sheet;
        all->other_sheet = move->other_sheet;
        all->changed_cells.insert(all->changed_cells.end(), move->changed_cells.begin(), move->changed_cells.end());
        all->parts.push_back(std::move(move));
    }
    all->runs = runs;
    all->parts_ranges = !shift && (runs.size() > 1 || !(runs.front().origin == whole));
    std::ranges::sort(all->runs, {}, [](const QdlExprRelocateInfo &run) { return run.origin.start.row; });
    all->descriptor = descriptor;
    return command_push_undo(wbc, std::move(all));
}

// Whether the cells aren't a part of a filtered list's columns. Those that are whole, with their heading, take along what the
// filter hides: it stays hidden in its row.
static bool are_whole_columns(const Sheet *sheet, const Range &cells)
{
    const auto is_in_filter = [&](int row) { return bool(sheet_row_get_info(sheet, row)->in_filter); };
    return !is_in_filter(cells.start.row) && (cells.end.row == SHEET_MAX_ROWS - 1 || !is_in_filter(cells.end.row + 1));
}

// Whether something stands where hidden cells of theirs arrive.
static bool cover_hidden_cells(const QdlExprRelocateInfo &info)
{
    const Range destination = destination_of(info);
    return sheet_has_cell(info.target_sheet, destination, [&](const Cell *cell) {
        const auto &[col, row] = cell->pos;
        return !cell_is_empty(cell) && sheet_row_is_filtered(info.target_sheet, row) &&
               !range_contains(&info.origin, col, row);
    });
}

// `left_out`: cells beside the place where the others arrive, which are emptied with it.
static Outcome move_seen(WorkbookControl *wbc, const QdlExprRelocateInfo &info, const ColRowShift *shift,
                         bool move_selection, const Range *left_out, const std::string &title)
{
    const bool keeps_rows = !shift && info.origin_sheet == info.target_sheet && !info.row_offset &&
                            are_whole_columns(info.origin_sheet, info.origin);
    const Range destination = destination_of(info);
    if (keeps_rows && cover_hidden_cells(info) &&
        !command_may(wbc, text_printf(_("A filter hides cells of %s that hold something. Replace them?"),
                                      cmd_range_name(info.target_sheet, &destination).c_str())))
        return Outcome::REFUSED;
    std::vector<QdlExprRelocateInfo> runs = keeps_rows ? std::vector{info} : runs_to_move(info);
    if (runs.empty())
        return command_refuse_beyond_sheet(wbc, title);
    if (runs.size() == 1 && runs.front().origin == info.origin) // also to a hidden place, by its name
        runs = {info};
    return move_runs(wbc, runs, info.origin, shift, move_selection, left_out, title);
}

Outcome cmd_paste_cut(WorkbookControl *wbc, const QdlExprRelocateInfo *info, bool move_selection,
                      const char *descriptor)
{
    g_return_val_if_fail(info != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(IS_SHEET(info->origin_sheet) && IS_SHEET(info->target_sheet), Outcome::REFUSED);
    const bool stays = info->origin_sheet == info->target_sheet && info->col_offset == 0 && info->row_offset == 0;
    if (stays)
        return Outcome::REFUSED;
    const std::string title =
        descriptor ? descriptor
                   : text_printf(_("Moving %s"), cmd_range_name(info->origin_sheet, &info->origin).c_str());
    if (Range destination = info->origin; range_translate(&destination, info->col_offset, info->row_offset))
        return command_refuse_beyond_sheet(wbc, title);
    return move_seen(wbc, *info, nullptr, move_selection, nullptr, title);
}

// ---- Making room, or closing it

// `count` cells come in before the moving ones, or go away there. Near the sheet's edge fewer cells move than that. What then
// lies between them and their new place has no other.
static Outcome shift_cells(WorkbookControl *wbc, Sheet *sheet, const Range &origin, int cols, int rows,
                           const std::string &descriptor)
{
    Range destination = origin;
    // From the last column or row on none moves, nor does the first one go back.
    if ((!cols && !rows) || !range_valid(&origin) || range_translate(&destination, cols, rows))
        return Outcome::REFUSED;
    const QdlExprRelocateInfo info = {
        .origin = origin, .origin_sheet = sheet, .target_sheet = sheet, .col_offset = cols, .row_offset = rows};
    const int first = cols ? origin.start.col : origin.start.row, count = cols + rows;
    const ColRowShift shift(cols, count > 0, {{std::min(first, first + count), std::max(first, first + count) - 1}});
    const bool forward = count > 0;
    const Range &before = forward ? origin : destination, &behind = forward ? destination : origin;
    const Range between = cols ? Range{{before.end.col + 1, origin.start.row}, {behind.start.col - 1, origin.end.row}}
                               : Range{{origin.start.col, before.end.row + 1}, {origin.end.col, behind.start.row - 1}};
    const Range *left_out = range_valid(&between) ? &between : nullptr;
    return cols ? move_seen(wbc, info, &shift, false, left_out, descriptor)
                : move_runs(wbc, {info}, origin, &shift, false, left_out, descriptor);
}

Outcome cmd_shift_rows(WorkbookControl *wbc, Sheet *sheet, int col, int start_row, int end_row, int count)
{
    const Range origin = {{col, start_row}, {SHEET_MAX_COLS - 1 - std::max(count, 0), end_row}};
    return shift_cells(
        wbc, sheet, origin, count, 0,
        text_printf(start_row == end_row ? _("Shift row %s") : _("Shift rows %s"), rows_name(start_row, end_row)));
}

Outcome cmd_shift_cols(WorkbookControl *wbc, Sheet *sheet, int start_col, int end_col, int row, int count)
{
    const Range origin = {{start_col, row}, {end_col, SHEET_MAX_ROWS - 1 - std::max(count, 0)}};
    return shift_cells(wbc, sheet, origin, 0, count,
                       text_printf(start_col == end_col ? _("Shift column %s") : _("Shift columns %s"),
                                   cols_name(start_col, end_col)));
}
