#include "core/command/cmd_format.h"

#include "core/base/text.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_sizes.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/sheet_update.h"
#include "core/style/autoformat.h"
#include "core/style/sheet_style.h"
#include "core/workbook/selection.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <array>

// ---- Looks as they were

namespace
{
struct OldLooks {
    CellPos pos; // the corner from which the styles are counted
    StyleList styles;
    ColRowSizes col_widths, row_heights;
};
} // namespace

// A border also changes the cell on its other side.
static Range with_neighbours(const Range &range)
{
    return {{std::max(range.start.col - 1, 0), std::max(range.start.row - 1, 0)},
            {std::min(range.end.col + 1, SHEET_MAX_COLS - 1), std::min(range.end.row + 1, SHEET_MAX_ROWS - 1)}};
}

static std::vector<OldLooks> save_looks(const Sheet *sheet, const std::vector<Range> &ranges, bool has_borders)
{
    std::vector<OldLooks> old;
    for (const Range &range : ranges) {
        const Range block = has_borders ? with_neighbours(range) : range;
        old.push_back({block.start, sheet_style_get_list(sheet, &block),
                       colrow_sizes_save(sheet, true, range.start.col, range.end.col),
                       colrow_sizes_save(sheet, false, range.start.row, range.end.row)});
    }
    return old;
}

static void restore_looks(Sheet *sheet, const std::vector<Range> &ranges, const std::vector<OldLooks> &old)
{
    for (size_t i = 0; i < ranges.size(); ++i) {
        const Range &range = ranges[i];
        sheet_range_calc_spans(sheet, &range, sheet_style_set_list(sheet, &old[i].pos, false, old[i].styles));
        colrow_sizes_restore(sheet, old[i].col_widths);
        colrow_sizes_restore(sheet, old[i].row_heights);
        sheet_flag_format_update_range(sheet, &range);
    }
    sheet_redraw_all(sheet, false);
}

// ---- A style and borders

namespace
{
struct CmdFormatFields {
    std::vector<Range> selection;
    std::vector<OldLooks> old_looks;
    OwnedStyle new_style; // or null
    bool has_borders = false;
    std::array<OwnedBorder, STYLE_BORDER_EDGE_MAX> borders;
};
} // namespace

static bool cmd_format_undo(QdlCommand *, WorkbookControl *);
static bool cmd_format_redo(QdlCommand *, WorkbookControl *);
static void cmd_format_repeat(const QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdFormat, cmd_format_undo, cmd_format_redo, cmd_format_repeat)

static std::array<StyleBorder *, STYLE_BORDER_EDGE_MAX> borders_of(const CmdFormat *me)
{
    std::array<StyleBorder *, STYLE_BORDER_EDGE_MAX> borders;
    std::ranges::transform(me->borders, borders.begin(), [](const OwnedBorder &border) { return border.get(); });
    return borders;
}

static bool cmd_format_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdFormat *>(cmd);
    for (const Range &range : me->selection) {
        if (me->has_borders)
            sheet_style_apply_border(me->sheet, &range, borders_of(me).data());
        if (me->new_style) {
            sheet_apply_style(me->sheet, &range, mstyle_ref(me->new_style.get()));
            if (required_updates_for_style(me->new_style.get()) & SPAN_UPDATE_RERENDER)
                sheet_cols_widen_for_numbers(me->sheet, &range);
        }
        sheet_flag_format_update_range(me->sheet, &range);
    }
    sheet_redraw_all(me->sheet, false);
    return false;
}

static bool cmd_format_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdFormat *>(cmd);
    restore_looks(me->sheet, me->selection, me->old_looks);
    return false;
}

static void cmd_format_repeat(const QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<const CmdFormat *>(cmd);
    const auto borders = borders_of(me);
    for (StyleBorder *border : borders)
        if (border)
            style_border_ref(border);
    cmd_selection_format(wbc, me->new_style ? mstyle_ref(me->new_style.get()) : nullptr,
                         me->has_borders ? borders.data() : nullptr, nullptr);
}

bool cmd_selection_format(WorkbookControl *wbc, QdlStyle *style, StyleBorder *const *borders, const char *opt_name)
{
    auto *me = CmdFormat_new();
    me->new_style.reset(style);
    me->has_borders = borders;
    for (size_t i = 0; borders && i < me->borders.size(); ++i)
        me->borders[i].reset(borders[i]);

    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    me->sheet = sv_sheet(sv);
    me->selection = selection_get_ranges(sv, false);
    me->title = _("Changing Format");
    me->changed_cells = {{me->sheet, me->selection, GUARD_LOCKED}};
    me->old_looks = save_looks(me->sheet, me->selection, me->has_borders);
    for (const OldLooks &old : me->old_looks)
        me->size += int(old.styles.size());
    me->descriptor = opt_name ? opt_name
                              : text_printf(_("Changing format of %s"),
                                            cmd_range_list_to_string_utility(me->sheet, me->selection).c_str());
    return command_push_undo(wbc, me);
}

// ---- Autoformat

namespace
{
struct CmdAutoFormatFields {
    std::vector<Range> selection;
    std::vector<OldLooks> old_looks;
    OwnedTemplate ft;
};
} // namespace

static bool cmd_autoformat_undo(QdlCommand *, WorkbookControl *);
static bool cmd_autoformat_redo(QdlCommand *, WorkbookControl *);
static void cmd_autoformat_repeat(const QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdAutoFormat, cmd_autoformat_undo, cmd_autoformat_redo, cmd_autoformat_repeat)

static bool cmd_autoformat_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdAutoFormat *>(cmd);
    format_template_apply_to_sheet_regions(me->ft.get(), me->sheet, me->selection);
    for (const Range &range : me->selection)
        sheet_cols_widen_for_numbers(me->sheet, &range);
    return false;
}

static bool cmd_autoformat_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdAutoFormat *>(cmd);
    restore_looks(me->sheet, me->selection, me->old_looks);
    return false;
}

static void cmd_autoformat_repeat(const QdlCommand *cmd, WorkbookControl *wbc)
{
    cmd_selection_autoformat(wbc, format_template_clone(static_cast<const CmdAutoFormat *>(cmd)->ft.get()));
}

bool cmd_selection_autoformat(WorkbookControl *wbc, FormatTemplate *ft)
{
    OwnedTemplate owned(ft);
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    const std::vector<Range> selection = selection_get_ranges(sv, false);
    if (!format_template_check_valid(ft, selection, QDL_CMD_CONTEXT(wbc)))
        return true;
    auto *me = CmdAutoFormat_new();
    me->sheet = sv_sheet(sv);
    me->selection = selection;
    me->title = _("Changing Format");
    me->changed_cells = {{me->sheet, selection, GUARD_LOCKED}};
    me->ft = std::move(owned);
    me->old_looks = save_looks(me->sheet, selection, true);
    me->descriptor =
        text_printf(_("Autoformatting %s"), cmd_range_list_to_string_utility(me->sheet, selection).c_str());
    return command_push_undo(wbc, me);
}
