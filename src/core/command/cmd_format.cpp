/*
 * Changes styles, number formats and borders of the selected cells, or lays a format template over
 * them, and can undo either. Both commands save the looks of the seen ranges at their first redo
 * and hand them to restore_looks on undo. The plain format command also serves changes of decimals
 * or separators: it then looks up cells that hold another kind of quantity and gives them formats
 * of their own after the common style. Both keep their style, borders or template for later runs,
 * so whatever takes over a reference is given an extra one or a clone.
 */
#include "core/command/cmd_format.h"

#include "base/text.h"
#include "core/command/command.h"
#include "core/command/kept_weight.h"
#include "core/format/quantity.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_sizes.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/autofit.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet_update.h"
#include "core/style/autoformat.h"
#include "core/style/sheet_style.h"
#include "core/workbook/selection.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <array>
#include <unordered_map>

// ---- Looks as they were

namespace
{
struct OldLooks {
    CellPos pos; // the corner from which the styles are counted
    StyleList styles;
    RangeSizes sizes;

    // Lets kept_weight add up a whole vector of these.
    friend size_t weight_of(const OldLooks &old) { return kept_weight(old.styles, old.sizes); }
};
} // namespace

// A border also changes the cell on its other side.
static Range with_neighbours(const Range &range)
{
    // Clamped to the sheet: columns 0 to 1 and rows 0 to 1 become 0 to 2 each, as there is nothing
    // left of or above the first cell.
    return {{std::max(range.start.col - 1, 0), std::max(range.start.row - 1, 0)},
            {std::min(range.end.col + 1, SHEET_MAX_COLS - 1), std::min(range.end.row + 1, SHEET_MAX_ROWS - 1)}};
}

static std::vector<OldLooks> save_looks(const Sheet *sheet, const std::vector<Range> &ranges, bool has_borders)
{
    std::vector<OldLooks> old;
    for (const Range &range : ranges) {
        const Range block = has_borders ? with_neighbours(range) : range;
        // The start of the block is stored, not that of the range: with borders the two differ by
        // a row and a column, and the styles would otherwise be put back shifted. Sizes are saved
        // for the range alone.
        old.push_back({block.start, sheet_style_get_list(sheet, &block), range_sizes_save(sheet, range)});
    }
    return old;
}

static void restore_looks(Sheet *sheet, const std::vector<Range> &ranges, const std::vector<OldLooks> &old)
{
    // Entries are matched by position, so `ranges` must be the same list, in the same order, as
    // the one given to save_looks.
    for (size_t i = 0; i < ranges.size(); ++i) {
        const Range &range = ranges[i];
        // The styles are put back first, as an argument of the outer call; what that returns tells
        // which spans to work out again.
        sheet_range_calc_spans(sheet, &range, sheet_style_set_list(sheet, &old[i].pos, false, old[i].styles));
        range_sizes_restore(sheet, old[i].sizes);
        sheet_flag_format_update_range(sheet, &range);
    }
    sheet_redraw_all(sheet, false);
}

// ---- A style and borders

namespace
{
struct CmdFormat : QdlCommand {
    std::vector<OldLooks> old_looks;
    OwnedStyle new_style;                  // or null
    OwnedFormat format_before;             // of the cursor's cell, where only decimals or separators change
    std::vector<StyleRegion> other_things; // which keep formats of their own then
    bool has_borders = false;
    std::array<OwnedBorder, STYLE_BORDER_EDGE_MAX> borders;

    size_t kept() const override { return kept_weight(old_looks); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void repeat(WorkbookControl *wbc) const override;

    std::array<StyleBorder *, STYLE_BORDER_EDGE_MAX> borrowed_borders() const;
    void apply_borders() const;
    std::vector<StyleRegion> find_other_things() const;
};
} // namespace

// Bare pointers without references of their own; they are good only as long as the command holds
// the borders.
std::array<StyleBorder *, STYLE_BORDER_EDGE_MAX> CmdFormat::borrowed_borders() const
{
    std::array<StyleBorder *, STYLE_BORDER_EDGE_MAX> borrowed;
    std::ranges::transform(borders, borrowed.begin(), [](const OwnedBorder &border) { return border.get(); });
    return borrowed;
}

// What surrounds a selection surrounds what is seen of it.
void CmdFormat::apply_borders() const
{
    const auto given = borrowed_borders();
    // rows[i] lists the runs of seen rows in ranges[i].
    const ChangedCells &cells = changed_cells.front();
    for (size_t i = 0; i < cells.ranges.size(); ++i) {
        const Range &range = cells.ranges[i];
        const ColRowIndexList &rows = cells.rows[i];
        for (const auto &[first, last] : rows) {
            // With rows 1 to 9 and row 5 hidden, the runs are 1 to 4 and 6 to 9. Row 1 gets the
            // top border and row 9 the bottom one; the edges at rows 4 and 6 get the inner
            // horizontal border, as if the runs touched. A single run keeps all its edges as
            // given.
            auto edges = given;
            if (first != rows.front().first)
                edges[STYLE_BORDER_TOP] = given[STYLE_BORDER_HORIZ];
            if (last != rows.back().last)
                edges[STYLE_BORDER_BOTTOM] = given[STYLE_BORDER_HORIZ];
            const Range part = {{range.start.col, first}, {range.end.col, last}};
            sheet_style_apply_border(sheet, &part, edges.data());
        }
    }
}

std::vector<StyleRegion> CmdFormat::find_other_things() const
{
    // Needs new_style, which cmd_selection_change_format sets together with format_before.
    StyleFormat *after = mstyle_get_format(new_style.get());
    std::unordered_map<StyleFormat *, OwnedStyle> styles; // by the cells' own format; null: these aren't other things
    const auto style_for = [&](StyleFormat *own) {
        // Each format is judged once. Its entry starts as null and stays so if the format is the
        // same quantity as the new one; otherwise it gets a style with its own format, adjusted by
        // the step from format_before to `after`.
        const auto [place, is_new] = styles.try_emplace(own);
        if (is_new && !quantity_is_same(own, after)) {
            const OwnedFormat following(format_follow_neighbour(own, format_before.get(), after));
            place->second.reset(mstyle_new_with_format(following.get()));
        }
        return place->second.get();
    };
    std::vector<StyleRegion> found;
    std::unordered_map<int, size_t> last_in_column;
    const auto add = [&](StyleFormat *own, const Range &range) {
        QdlStyle *style = style_for(own);
        if (!style)
            return;
        size_t &last = last_in_column[range.start.col];
        if (last < found.size() && found[last].style.get() == style && range_width(&range) == 1 &&
            found[last].range.end == CellPos{range.start.col, range.start.row - 1}) {
            found[last].range.end.row = range.end.row;
            return;
        }
        last = found.size();
        // Each region holds a reference of its own, because the map of styles is gone once this
        // returns.
        found.push_back({range, OwnedStyle(mstyle_ref(style))});
    };
    for (const Range &range : seen())
        sheet_style_each_piece(sheet, &range, [&](const QdlStyle *style, const Range &piece) {
            Range inside;
            // A piece of one style may reach beyond the range; only the common part may be
            // changed.
            if (!range_intersection(&inside, &range, &piece))
                return;
            // A format set in the style holds for the piece as a whole, so it is added without
            // looking at the cells.
            if (StyleFormat *own = mstyle_get_format(style); !style_format_is_general(own))
                add(own, inside);
            else // typed dates and such show formats that nobody has chosen
                sheet_look_at_cells(sheet, inside, [&](const Cell *cell) {
                    // Under a general style the format can differ from cell to cell, so these are
                    // added one by one. Text and empty cells are passed over.
                    if (cell_is_number(cell))
                        add(cell_get_format(cell), {cell->pos, cell->pos});
                });
        });
    return found;
}

Outcome CmdFormat::redo(WorkbookControl *)
{
    // Only at the first run. Both are read from the sheet as it was, so they must come before
    // anything is applied; a redo after an undo finds the same state and uses them again.
    if (old_looks.empty()) {
        old_looks = save_looks(sheet, seen(), has_borders);
        if (format_before)
            other_things = find_other_things();
    }
    if (has_borders)
        apply_borders();
    // The command keeps its own reference and gives away a new one for each range, so the style is
    // still there for the next redo.
    if (new_style)
        for (const Range &range : seen())
            sheet_apply_style(sheet, &range, mstyle_ref(new_style.get()));
    // Must follow the common style, which has just overwritten the formats of these cells too.
    for (const auto &[range, style] : other_things)
        sheet_apply_style(sheet, &range, mstyle_ref(style.get()));
    for (const Range &range : seen()) {
        // A style that doesn't call for rendering the cells again leaves the column widths alone.
        if (new_style && required_updates_for_style(new_style.get()) & SPAN_UPDATE_RERENDER)
            sheet_cols_widen_for_numbers(sheet, &range);
        sheet_flag_format_update_range(sheet, &range);
    }
    sheet_redraw_all(sheet, false);
    return Outcome::DONE;
}

Outcome CmdFormat::undo(WorkbookControl *)
{
    restore_looks(sheet, seen(), old_looks);
    return Outcome::DONE;
}

void CmdFormat::repeat(WorkbookControl *wbc) const
{
    // Goes back through the function that compares formats, so that other quantities are looked
    // for in the new selection instead of reusing the regions found in the old one.
    if (format_before) {
        (void)cmd_selection_change_format(wbc, format_before.get(), mstyle_get_format(new_style.get()), nullptr);
        return;
    }
    const auto given = borrowed_borders(); // each is taken over
    for (StyleBorder *border : given)
        if (border)
            style_border_ref(border);
    (void)cmd_selection_format(wbc, new_style ? mstyle_ref(new_style.get()) : nullptr,
                               has_borders ? given.data() : nullptr, nullptr);
}

static Outcome push_format(WorkbookControl *wbc, std::unique_ptr<CmdFormat> cmd, const char *opt_name)
{
    // The sheet and the selection are read here, at the time of the call, which is why a repeated
    // command acts on what is selected then.
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    cmd->sheet = sv_sheet(sv);
    const std::vector<Range> selection = selection_get_ranges(sv, false);
    cmd->changed_cells = {{cmd->sheet, selection, GUARD_LOCKED}};
    cmd->descriptor = opt_name ? opt_name
                               : text_printf(_("Changing format of %s"),
                                             cmd_range_list_to_string_utility(cmd->sheet, selection).c_str());
    return command_push_undo(wbc, std::move(cmd));
}

Outcome cmd_selection_format(WorkbookControl *wbc, QdlStyle *style, StyleBorder *const *borders, const char *opt_name)
{
    auto cmd = std::make_unique<CmdFormat>();
    cmd->new_style.reset(style);
    // An array counts even if all its borders are null. Without an array the loop below doesn't
    // run.
    cmd->has_borders = borders;
    for (size_t i = 0; borders && i < cmd->borders.size(); ++i)
        cmd->borders[i].reset(borders[i]);
    return push_format(wbc, std::move(cmd), opt_name);
}

Outcome cmd_selection_change_format(WorkbookControl *wbc, StyleFormat *before, StyleFormat *after, const char *opt_name)
{
    auto cmd = std::make_unique<CmdFormat>();
    cmd->new_style.reset(mstyle_new_with_format(after));
    // `before` is only borrowed from the caller, so the command takes a reference of its own.
    cmd->format_before.reset(style_format_ref(before));
    return push_format(wbc, std::move(cmd), opt_name);
}

// ---- Autoformat

namespace
{
struct CmdAutoFormat : QdlCommand {
    std::vector<OldLooks> old_looks;
    OwnedTemplate ft;

    size_t kept() const override { return kept_weight(old_looks); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void repeat(WorkbookControl *wbc) const override;
};
} // namespace

// A template's number format is for plain numbers: days and shares, or amounts with their currency, stay what they are.
static StyleList formats_to_keep(Sheet *sheet, const std::vector<Range> &ranges)
{
    StyleList kept;
    for (const Range &range : ranges)
        sheet_look_at_cells(sheet, range, [&](const Cell *cell) {
            // Whether a cell is a plain number is judged by the format it shows, but what is kept
            // is the format in its style. A typed date under a general style thus keeps the
            // general one and goes on showing its own format.
            if (cell_is_number(cell) &&
                quantity_of(cell_get_format(cell), cell->value).kind != QuantityKind::NUMBER)
                kept.push_back({{cell->pos, cell->pos},
                                OwnedStyle(mstyle_new_with_format(mstyle_get_format(cell_get_mstyle(cell))))});
        });
    return kept;
}

Outcome CmdAutoFormat::redo(WorkbookControl *)
{
    // Neighbouring cells are always saved too, since a template may bring borders.
    if (old_looks.empty())
        old_looks = save_looks(sheet, seen(), true);
    // Read before the template is applied, which would replace these formats, and laid over it
    // again afterwards.
    const StyleList kept_formats = formats_to_keep(sheet, seen());
    const ChangedCells &cells = changed_cells.front();
    // Each range gets the template by itself, along with its seen rows, so that hidden ones are
    // passed over.
    for (size_t i = 0; i < cells.ranges.size(); ++i)
        format_template_apply_to_rows(ft.get(), sheet, cells.ranges[i].start.col, cells.ranges[i].end.col,
                                      cells.rows[i]);
    for (const auto &[range, style] : kept_formats)
        sheet_apply_style(sheet, &range, mstyle_ref(style.get()));
    for (const Range &range : seen()) {
        sheet_cols_widen_for_numbers(sheet, &range);
        sheet_flag_format_update_range(sheet, &range);
    }
    return Outcome::DONE;
}

Outcome CmdAutoFormat::undo(WorkbookControl *)
{
    restore_looks(sheet, seen(), old_looks);
    return Outcome::DONE;
}

// The callee takes over what it is given, so it gets a clone and this command keeps its template.
void CmdAutoFormat::repeat(WorkbookControl *wbc) const
{
    (void)cmd_selection_autoformat(wbc, format_template_clone(ft.get()));
}

Outcome cmd_selection_autoformat(WorkbookControl *wbc, FormatTemplate *ft)
{
    // Owned from the start, so that the template is also released when the check below refuses.
    // `ft` stays usable for that check.
    OwnedTemplate owned(ft);
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    const std::vector<Range> selection = selection_get_ranges(sv, false);
    if (!format_template_check_valid(ft, selection, QDL_CMD_CONTEXT(wbc)))
        return Outcome::REFUSED;
    auto cmd = std::make_unique<CmdAutoFormat>();
    cmd->sheet = sv_sheet(sv);
    cmd->changed_cells = {{cmd->sheet, selection, GUARD_LOCKED}};
    cmd->ft = std::move(owned);
    cmd->descriptor =
        text_printf(_("Autoformatting %s"), cmd_range_list_to_string_utility(cmd->sheet, selection).c_str());
    return command_push_undo(wbc, std::move(cmd));
}
