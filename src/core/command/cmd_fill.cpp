/*
 * Empties a range and fills it anew, either by continuing a series from a base block or by copying
 * one cell into the selected one, in a form that can be undone. The cmd_ functions work out the
 * ranges and hand a command to command_push_undo; its redo calls fill_anew, which saves what was
 * there, clears, runs the command's own filling step and puts the old content back if that step is
 * refused. Undo goes through the same put_back. The shared state is the Refill: a run fills it,
 * and a successful put_back empties its content.
 */
#include "core/command/cmd_fill.h"

#include "base/text.h"
#include "core/command/command.h"
#include "core/command/kept_weight.h"
#include "core/formula/recalc.h"
#include "core/io/cmd_context.h"
#include "core/sheet/autofill.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_sizes.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/autofit.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet_copy.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/select_range.h"

#include <glib/gi18n-lib.h>

#include <functional>

namespace
{
// What both commands do: one range is emptied and filled anew.
struct Refill {
    Range range;
    OwnedRegion content; // as it was
    ObjectChanges objects;
};
} // namespace

// Brings the saved cells back first and only then moves the objects from where the fill left them
// to where they were. On refusal the saved content is kept and the objects aren't touched.
static Outcome put_back(Refill &refill, Sheet *sheet, WorkbookControl *wbc)
{
    if (refused(cellregion_restore(refill.content.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc))))
        return Outcome::REFUSED;
    refill.content.reset();
    object_places_change(sheet, refill.objects.after, refill.objects.before);
    return Outcome::DONE;
}

// `seen`: the parts of the range that get something.
static Outcome fill_anew(Refill &refill, Sheet *sheet, const std::vector<Range> &seen, WorkbookControl *wbc,
                         const std::function<Outcome()> &fill)
{
    // Must come before the clearing. It covers the whole range, also the rows that a filter hides,
    // although only the seen parts are cleared below.
    refill.content.reset(cellregion_save(sheet, &refill.range));
    refill.objects.before = object_places(sheet);
    // With rows 5 to 9 as the range and row 7 hidden by a filter, rows 5 to 6 and 8 to 9 are
    // emptied and row 7 keeps its content.
    for (const auto &[start, end] : seen)
        sheet_clear_region(sheet, start.col, start.row, end.col, end.row,
                           CLEAR_VALUES | CLEAR_NO_ARRAY_CHECK | CLEAR_RECALC_DEPS | CLEAR_MERGES,
                           QDL_CMD_CONTEXT(wbc));
    const Outcome outcome = fill();
    // Taken even after a refusal, since put_back needs both lists to move the objects back.
    refill.objects.after = object_places(sheet);
    // The caller learns why the fill was refused; the outcome of putting things back is dropped.
    if (refused(outcome)) {
        (void)put_back(refill, sheet, wbc);
        return outcome;
    }
    sheet_region_queue_recalc(sheet, &refill.range);
    sheet_autofit(sheet, &refill.range);
    sheet_range_calc_spans(sheet, &refill.range, SPAN_UPDATE_SPANS | SPAN_UPDATE_RENDER);
    sheet_flag_status_update_range(sheet, &refill.range);
    return Outcome::DONE;
}

// ---- Continuing a series

namespace
{
struct CmdAutofill : QdlCommand {
    Refill refill;
    Range whole; // the base block and what is filled
    // Undo needs these to select the base block alone, and repeat to tell how far the fill went
    // beyond it.
    int w, h;    // of the base block
    bool default_increment, inverse;
    ColRowIndexList rows; // that a filter didn't hide when it first ran

    size_t kept() const override { return kept_weight(refill.content, refill.objects); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void repeat(WorkbookControl *wbc) const override;
};
} // namespace

Outcome CmdAutofill::redo(WorkbookControl *wbc)
{
    // These are the upper left and lower right corners of the whole block. An inverse fill passes
    // them in the opposite order, so that it starts at the lower right.
    const auto &[base, end] = whole;
    const Outcome outcome = fill_anew(refill, sheet, seen(), wbc, [&] {
        if (inverse)
            sheet_autofill(sheet, default_increment, end.col, end.row, w, h, base.col, base.row, &rows);
        else
            sheet_autofill(sheet, default_increment, base.col, base.row, w, h, end.col, end.row, &rows);
        return Outcome::DONE;
    });
    if (outcome == Outcome::DONE)
        select_range(wbc, sheet, whole);
    return outcome;
}

Outcome CmdAutofill::undo(WorkbookControl *wbc)
{
    if (refused(put_back(refill, sheet, wbc)))
        return Outcome::REFUSED;
    const auto &[first, last] = whole;
    // For an inverse fill the base block sits at the lower right. If the whole block ends at row
    // 10 and h is 3, the base starts at row 10 - 3 + 1 = 8 and rows 8 to 10 are selected.
    const CellPos start = inverse ? CellPos{last.col - w + 1, last.row - h + 1} : first;
    select_range(wbc, sheet, {start, {start.col + w - 1, start.row + h - 1}});
    return Outcome::DONE;
}

void CmdAutofill::repeat(WorkbookControl *wbc) const
{
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    const Range *selected = selection_first_range(sv, QDL_CMD_CONTEXT(wbc), _("Autofill"));
    if (!selected)
        return;
    // As far beyond the selection as the last time beyond its base, and to the same side. Of the rows those seen count.
    Range next = *selected;
    // A block wider than its base was filled sideways. With a base of 2 columns in a block of 5,
    // cols is 3: the new block ends 3 columns right of the selection, or starts 3 columns left of
    // it when inverse. Equal widths mean a fill up or down.
    if (const int cols = range_width(&whole) - w; cols > 0) {
        (inverse ? next.start.col : next.end.col) += inverse ? -cols : cols;
    } else {
        int rows = 0;
        for (const Range &part : seen())
            rows += range_height(&part);
        // If 4 seen rows were filled last time, the block now ends at the fourth seen row below
        // the selection. If no row is found, the block stays as large as the selection, and
        // cmd_autofill returns with nothing to do.
        const ColRowIndexList beyond = sheet_rows_seen_from(sv_sheet(sv), next.end.row + 1, rows);
        if (inverse)
            next.start.row -= rows;
        else if (!beyond.empty())
            next.end.row = beyond.back().last;
    }
    (void)cmd_autofill(wbc, sv_sheet(sv), default_increment, next.start.col, next.start.row, range_width(selected),
                       range_height(selected), next.end.col, next.end.row, inverse);
}

Outcome cmd_autofill(WorkbookControl *wbc, Sheet *sheet, bool default_increment, int base_col, int base_row, int w,
                     int h, int end_col, int end_row, bool inverse)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    // Decides the direction: a block just as wide as its base is filled up or down, any other
    // sideways. If the height matches too, there is nothing to fill and no command is made.
    const bool full_width = base_col + w - 1 == end_col;
    if (full_width && base_row + h - 1 == end_row)
        return Outcome::DONE;
    // The block parts into the base, from which the series are read, and what they are continued over.
    const Range whole = {{base_col, base_row}, {end_col, end_row}};
    Range filled = whole, base = whole;
    // With h = 2 and a block from row 1 to row 6, the base is rows 1 to 2 and rows 3 to 6 are
    // filled. Inverse, rows 1 to 4 are filled and the base is rows 5 to 6.
    if (full_width) {
        (inverse ? filled.end.row : base.end.row) = inverse ? end_row - h : base_row + h - 1;
        (inverse ? base.start.row : filled.start.row) = inverse ? end_row - h + 1 : base_row + h;
    } else {
        (inverse ? filled.end.col : base.end.col) = inverse ? end_col - w : base_col + w - 1;
        (inverse ? base.start.col : filled.start.col) = inverse ? end_col - w + 1 : base_col + w;
    }
    // Moving by nothing doesn't change the range; the call only tells whether it lies within the
    // sheet.
    if (!range_valid(&filled) || range_translate(&filled, 0, 0))
        return Outcome::REFUSED;
    auto cmd = std::make_unique<CmdAutofill>();
    cmd->sheet = sheet;
    cmd->brings_styles = true;
    cmd->changed_cells = {{sheet, {filled}}, {sheet, {base}, GUARD_WHOLE, FILTERED_INCLUDED}};
    cmd->refill.range = filled;
    cmd->whole = whole;
    cmd->w = w;
    cmd->h = h;
    cmd->default_increment = default_increment;
    cmd->inverse = inverse;
    // Taken once, over base and filled part together, so that a later redo works with the same
    // rows even if the filter has changed since.
    cmd->rows = sheet_rows_seen(sheet, whole.start.row, whole.end.row);
    cmd->descriptor = text_printf(_("Autofilling %s"), range_name(&filled));
    return command_push_undo(wbc, std::move(cmd));
}

// ---- Copying a neighbour

namespace
{
struct CmdCopyRel : QdlCommand {
    Refill refill;
    int dx, dy; // towards the source
    // Found when the command is made; redo doesn't search for it again.
    Range source;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void repeat(WorkbookControl *wbc) const override;
};
} // namespace

Outcome CmdCopyRel::redo(WorkbookControl *wbc)
{
    const Outcome outcome = fill_anew(refill, sheet, seen(), wbc, [&] {
        // Saved anew at each run, so a redo copies the source as it is at that moment. The region
        // is needed only until the paste is done.
        const OwnedRegion copy(cellregion_save(sheet, &source));
        const PasteTarget pt = {sheet, refill.range, PASTE_CONTENT | PASTE_FORMATS};
        return clipboard_paste_region(copy.get(), &pt, QDL_CMD_CONTEXT(wbc));
    });
    if (outcome == Outcome::DONE)
        select_range(wbc, sheet, refill.range);
    return outcome;
}

Outcome CmdCopyRel::undo(WorkbookControl *wbc)
{
    if (refused(put_back(refill, sheet, wbc)))
        return Outcome::REFUSED;
    select_range(wbc, sheet, refill.range);
    return Outcome::DONE;
}

// Passes on the direction rather than the source, so the neighbour is looked for again from the
// cell that is selected now.
void CmdCopyRel::repeat(WorkbookControl *wbc) const
{
    (void)cmd_copyrel(wbc, dx, dy, descriptor.c_str());
}

Outcome cmd_copyrel(WorkbookControl *wbc, int dx, int dy, const char *name)
{
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    // Null unless a single cell is selected; then nothing happens, and it doesn't count as a
    // refusal.
    const CellPos *selected = sv_is_singleton_selected(sv);
    if (!selected)
        return Outcome::DONE;
    const Range target = {*selected, *selected};
    Range source = target;
    do { // up to the next one that a filter doesn't hide
        // With dy = -1, a selected cell in row 5 and row 4 hidden by a filter, the source is in
        // row 3. Running off the sheet ends the search without a command. With dy = 0 one step is
        // enough, as the row stays the same.
        if (range_translate(&source, dx, dy))
            return Outcome::DONE;
    } while (dy && sheet_row_is_filtered(sv_sheet(sv), source.start.row));
    auto cmd = std::make_unique<CmdCopyRel>();
    cmd->sheet = sv_sheet(sv);
    cmd->source = source;
    cmd->brings_styles = true;
    cmd->changed_cells = {{cmd->sheet, {target}, GUARD_ALL, FILTERED_INCLUDED},
                          {cmd->sheet, {source}, GUARD_WHOLE, FILTERED_INCLUDED}};
    cmd->refill.range = target;
    cmd->dx = dx;
    cmd->dy = dy;
    cmd->descriptor = name;
    return command_push_undo(wbc, std::move(cmd));
}
