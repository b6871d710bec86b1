/*
 * Divides the texts of one column into several, which are put to its right. The visible rows are
 * joined into one text, a line for each, which goes through the import wizard and is parsed into a
 * region of cells. As line and row have to match, the same visible rows are counted again to place
 * the result. Before anything is replaced the person is asked, and the change itself is made by
 * one command.
 */
#include "core/command/text_to_columns.h"

#include "base/text.h"
#include "core/command/cmd_paste.h"
#include "core/command/question.h"
#include "core/file/text_format.h"
#include "core/format/format_render.h"
#include "core/formula/print.h"
#include "core/io/refusal.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/rows_seen.h"
#include "core/workbook/protection.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// A formula gives its own text, unless it is hidden; then, as for typed cells, the value is taken,
// in its own format if it has one.
static std::string text_of(const Cell *cell)
{
    if (cell_has_expr(cell) && !cell_hides_formula(cell)) {
        ParsePos pos;
        parse_pos_init_cell(&pos, cell);
        return qdl_expr_as_string(cell->base.expression, &pos, qdl_expr_conventions_default);
    }
    if (!cell->value)
        return "";
    if (cell->value->fmt)
        return format_value(cell->value->fmt, cell->value, nullptr, -1, workbook_date_conv(cell->base.sheet->workbook));
    return OwnedText(value_get_as_string(cell->value)).get();
}

void stf_text_to_columns(WorkbookControl *wbc, QdlCmdContext *cc)
{
    SheetView *sv = wb_control_cur_sheet_view(wbc);
    Sheet *sheet = sv_sheet(sv);
    const Range *selected = selection_first_range(sv, cc, _("Text to Columns"));
    if (!selected)
        return;
    // Copied, as it is still needed after the wizard has returned.
    const Range source = *selected;
    if (range_width(&source) > 1) {
        return qdl_cmd_context_refuse(
            cc, text_printf(_("Only one column can be divided at a time, not %d."), range_width(&source)));
    }
    const auto ask = stf_get_wizards().import;
    if (!ask)
        return;
    std::string data;
    for (const auto &[first, last] : sheet_rows_seen(sheet, source.start.row, source.end.row))
        for (int row = first; row <= last; ++row) {
            // A missing cell still gives an empty line, or all later texts would move up beside
            // the wrong rows.
            const Cell *cell = sheet_cell_get(sheet, source.start.col, row);
            std::string text = cell ? text_of(cell) : "";
            // One line, one row.
            std::ranges::replace_if(
                text, [](char c) { return c == '\n' || c == '\r'; }, ' ');
            data += text + "\n";
        }
    // A column is selected as a whole: beside the rows below its texts may stand something else.
    data.erase(data.find_last_not_of('\n') + 1);
    // A column of empty texts consists of line ends only; none of it is left after the erasing
    // above, and it ends here too.
    if (data.empty())
        return qdl_cmd_context_error_import(cc, _("There is no data to convert"));
    const std::optional<StfImport> import =
        ask(QDL_CMD_CONTEXT(wbc), nullptr, false, nullptr, _("Text to Columns"), data);
    // Cancelled in the wizard: nothing has been changed yet.
    if (!import)
        return;
    import->parseoptions->quotes_end_with_line = true;
    // Each beside its own text.
    const int first = sheet_rows_seen_from(sheet, source.start.row, import->lines_before + 1).back().last;
    // The lines skipped in the wizard are counted in visible rows. From row 2 with row 3 hidden
    // and 2 lines skipped, the rows seen are 2, 4 and 5, so the result begins in row 5.
    Range target = {{source.start.col + 1, first}, {}};
    OwnedRegion region(stf_parse_region(import->parseoptions.get(), import->text, sheet, target.start));
    bool fits = false;
    if (region) {
        stf_dialog_result_attach_formats_to_cr(*import, region.get());
        const ColRowIndexList rows = sheet_rows_seen_from(sheet, target.start.row, region->rows);
        // Near the end of the sheet there may be fewer visible rows than the region needs, and
        // then it doesn't fit. Only when it fits does the target get its end, the last of those
        // rows; hidden ones between are spanned but not counted.
        fits = rows_count(rows) == region->rows && target.start.col + region->cols <= SHEET_MAX_COLS;
        if (fits)
            target.end = {target.start.col + region->cols - 1, rows.back().last};
    }
    const auto is_empty = [&](const Range &part) { return sheet_is_region_empty(sheet, &part); };
    // Only visible cells are checked for contents. A "no" ends it quietly, without the error
    // below.
    if (fits && !std::ranges::all_of(sheet_ranges_seen(sheet, {target}), is_empty) &&
        !command_may(wbc, text_printf(_("Something stands in %s already. Replace it?"), range_name(&target))))
        return;
    // `fits` comes first: without it the target has no end and there may be no region. release()
    // hands the region over to the command.
    if (!fits || refused(cmd_text_to_columns(wbc, &source, sheet, &target, sheet, region.release())))
        qdl_cmd_context_error_import(cc, _("Error while trying to parse data into sheet"));
}
