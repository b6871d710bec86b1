#include "core/command/cmd_fill.h"

#include "core/base/text.h"
#include "core/command/object_changes.h"
#include "core/formula/recalc.h"
#include "core/io/cmd_context.h"
#include "core/sheet/autofill.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/sheet_copy.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/select_range.h"

#include <glib/gi18n-lib.h>

#include <functional>

namespace
{
// What both commands do: one range is emptied and filled anew.
struct Filling {
    Range range;
    OwnedRegion content; // as it was
    ObjectChanges objects;
};
} // namespace

static bool put_back(Filling &filling, Sheet *sheet, WorkbookControl *wbc)
{
    if (cellregion_restore(filling.content.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc)))
        return true;
    filling.content.reset();
    object_places_change(sheet, filling.objects.after, filling.objects.before);
    return false;
}

static bool fill_anew(Filling &filling, Sheet *sheet, WorkbookControl *wbc, const std::function<bool()> &fill)
{
    const auto &[start, end] = filling.range;
    filling.content.reset(cellregion_save(sheet, &filling.range));
    filling.objects.before = object_places(sheet);
    sheet_clear_region(sheet, start.col, start.row, end.col, end.row,
                       CLEAR_VALUES | CLEAR_NO_ARRAY_CHECK | CLEAR_RECALC_DEPS | CLEAR_MERGES, QDL_CMD_CONTEXT(wbc));
    const bool failed = fill();
    filling.objects.after = object_places(sheet);
    if (failed) {
        put_back(filling, sheet, wbc);
        return true;
    }
    sheet_region_queue_recalc(sheet, &filling.range);
    sheet_cols_widen_for_numbers(sheet, &filling.range);
    sheet_range_calc_spans(sheet, &filling.range, SPAN_UPDATE_SPANS | SPAN_UPDATE_RENDER);
    sheet_flag_status_update_range(sheet, &filling.range);
    return false;
}

// ---- Continuing a series

namespace
{
struct CmdAutofillFields {
    Filling filling;
    Range whole; // the base block and what is filled
    int w, h;    // of the base block
    bool default_increment, inverse;
};
} // namespace

static bool cmd_autofill_undo(QdlCommand *, WorkbookControl *);
static bool cmd_autofill_redo(QdlCommand *, WorkbookControl *);
static void cmd_autofill_repeat(const QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdAutofill, cmd_autofill_undo, cmd_autofill_redo, cmd_autofill_repeat)

static bool cmd_autofill_redo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdAutofill *>(cmd);
    const auto &[base, end] = me->whole;
    const bool failed = fill_anew(me->filling, me->sheet, wbc, [&] {
        if (me->size == 1)
            me->size += 1 + int(me->filling.content->content.size() + me->filling.content->styles.size());
        if (me->inverse)
            sheet_autofill(me->sheet, me->default_increment, end.col, end.row, me->w, me->h, base.col, base.row);
        else
            sheet_autofill(me->sheet, me->default_increment, base.col, base.row, me->w, me->h, end.col, end.row);
        return false;
    });
    if (!failed)
        select_range(wbc, me->sheet, me->whole);
    return failed;
}

static bool cmd_autofill_undo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdAutofill *>(cmd);
    if (put_back(me->filling, me->sheet, wbc))
        return true;
    const auto &[first, last] = me->whole;
    const CellPos start = me->inverse ? CellPos{last.col - me->w + 1, last.row - me->h + 1} : first;
    select_range(wbc, me->sheet, {start, {start.col + me->w - 1, start.row + me->h - 1}});
    return false;
}

static void cmd_autofill_repeat(const QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<const CmdAutofill *>(cmd);
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    const Range *selected = selection_first_range(sv, QDL_CMD_CONTEXT(wbc), _("Autofill"));
    if (!selected)
        return;
    // As far beyond the selection as the last time beyond its base, and to the same side.
    const int cols = range_width(&me->whole) - me->w, rows = range_height(&me->whole) - me->h;
    Range whole = *selected;
    if (me->inverse)
        whole.start = {whole.start.col - cols, whole.start.row - rows};
    else
        whole.end = {whole.end.col + cols, whole.end.row + rows};
    cmd_autofill(wbc, sv_sheet(sv), me->default_increment, whole.start.col, whole.start.row, range_width(selected),
                 range_height(selected), whole.end.col, whole.end.row, me->inverse);
}

bool cmd_autofill(WorkbookControl *wbc, Sheet *sheet, bool default_increment, int base_col, int base_row, int w, int h,
                  int end_col, int end_row, bool inverse)
{
    g_return_val_if_fail(IS_SHEET(sheet), true);
    const bool full_width = base_col + w - 1 == end_col;
    if (full_width && base_row + h - 1 == end_row)
        return false;
    // The block parts into the base, from which the series are read, and what they are continued over.
    const Range whole = {{base_col, base_row}, {end_col, end_row}};
    Range filled = whole, base = whole;
    if (full_width) {
        (inverse ? filled.end.row : base.end.row) = inverse ? end_row - h : base_row + h - 1;
        (inverse ? base.start.row : filled.start.row) = inverse ? end_row - h + 1 : base_row + h;
    } else {
        (inverse ? filled.end.col : base.end.col) = inverse ? end_col - w : base_col + w - 1;
        (inverse ? base.start.col : filled.start.col) = inverse ? end_col - w + 1 : base_col + w;
    }
    if (!range_valid(&filled) || range_translate(&filled, 0, 0))
        return true;
    auto *me = CmdAutofill_new();
    me->sheet = sheet;
    me->title = _("Autofill");
    me->changed_cells = {{sheet, {filled}}, {sheet, {base}, GUARD_WHOLE}};
    me->filling.range = filled;
    me->whole = whole;
    me->w = w;
    me->h = h;
    me->default_increment = default_increment;
    me->inverse = inverse;
    me->descriptor = text_printf(_("Autofilling %s"), range_name(&filled));
    return command_push_undo(wbc, me);
}

// ---- Copying a neighbour

namespace
{
struct CmdCopyRelFields {
    Filling filling;
    int dx, dy; // to the source
};
} // namespace

static bool cmd_copyrel_undo(QdlCommand *, WorkbookControl *);
static bool cmd_copyrel_redo(QdlCommand *, WorkbookControl *);
static void cmd_copyrel_repeat(const QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdCopyRel, cmd_copyrel_undo, cmd_copyrel_redo, cmd_copyrel_repeat)

static bool cmd_copyrel_redo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdCopyRel *>(cmd);
    const bool failed = fill_anew(me->filling, me->sheet, wbc, [&] {
        Range source = me->filling.range;
        range_translate(&source, me->dx, me->dy);
        const OwnedRegion copy(cellregion_save(me->sheet, &source));
        const PasteTarget pt = {me->sheet, me->filling.range, PASTE_CONTENT | PASTE_FORMATS};
        return clipboard_paste_region(copy.get(), &pt, QDL_CMD_CONTEXT(wbc));
    });
    if (!failed)
        select_range(wbc, me->sheet, me->filling.range);
    return failed;
}

static bool cmd_copyrel_undo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdCopyRel *>(cmd);
    if (put_back(me->filling, me->sheet, wbc))
        return true;
    select_range(wbc, me->sheet, me->filling.range);
    return false;
}

static void cmd_copyrel_repeat(const QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<const CmdCopyRel *>(cmd);
    cmd_copyrel(wbc, me->dx, me->dy, me->descriptor.c_str());
}

bool cmd_copyrel(WorkbookControl *wbc, int dx, int dy, const char *name)
{
    const SheetView *sv = wb_control_cur_sheet_view(wbc);
    const CellPos *selected = sv_is_singleton_selected(sv);
    if (!selected)
        return false;
    const Range target = {*selected, *selected};
    Range source = target;
    if (range_translate(&source, dx, dy))
        return false;
    auto *me = CmdCopyRel_new();
    me->sheet = sv_sheet(sv);
    me->changed_cells = {{me->sheet, {target}}, {me->sheet, {source}, GUARD_WHOLE}};
    me->filling.range = target;
    me->dx = dx;
    me->dy = dy;
    me->descriptor = name;
    return command_push_undo(wbc, me);
}
