/*
 * Makes a new sheet from a template range for each row of data and writes that row's values into
 * the template's fields. cmd_merge_data takes over the ranges, settles which rows count through
 * merge_data_rows and refuses to split array formulas before it pushes the command. The first redo
 * builds the sheets one by one: it pastes the template, redirects its formulas and then lets
 * fill_field overwrite the fields. Undo takes the sheets away, and a later redo brings those same
 * sheets back instead of building them again.
 */
#include "core/command/cmd_fill_template.h"

#include "base/text.h"
#include "core/command/colrow_changes.h"
#include "core/command/command.h"
#include "core/format/format.h"
#include "core/formula/recalc.h"
#include "core/formula/rewrite.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/autofit.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/print_info.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet_object.h"
#include "core/workbook/kept_sheets.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "core/workbook/workbook_view.h"

#include <glib/gi18n-lib.h>

namespace
{
struct CmdFillTemplate : QdlCommand {
    OwnedValue merge_zone;
    std::vector<OwnedValue> merge_fields, merge_data;
    // Holds the new sheets beyond an undo, for redo to bring back.
    KeptSheets made;
    // rows[field][number] is the row from which that field of the sheet with that number is
    // filled. Settled when the command is made, so later filtering doesn't change it.
    std::vector<std::vector<int>> rows; // of each field's data

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;

    void fill_field(const OwnedValue &field, const OwnedValue &data, int row, Sheet *copy) const;
};
} // namespace

// The value must hold a range reference; the pointer isn't tested.
static Range range_of(const OwnedValue &value)
{
    const RangeRef *ref = value_get_rangeref(value.get());
    return {{ref->a.col, ref->a.row}, {ref->b.col, ref->b.row}};
}

// A reference that names no sheet means the one given as `otherwise`, here the command's own.
static Sheet *sheet_of(const OwnedValue &value, Sheet *otherwise)
{
    Sheet *named = value_get_rangeref(value.get())->a.sheet;
    return named ? named : otherwise;
}

std::vector<std::vector<int>> merge_data_rows(Sheet *sheet, const std::vector<OwnedValue> &merge_data)
{
    const auto first_row = [](const OwnedValue &data) { return range_of(data).start.row; };
    // With no columns the test isn't called, so merge_data[0] isn't read, and the result is an
    // empty list.
    const bool begin_together =
        std::ranges::all_of(merge_data, [&](const auto &data) { return first_row(data) == first_row(merge_data[0]); });
    std::vector<std::vector<int>> rows;
    for (const OwnedValue &data : merge_data) {
        const Range range = range_of(data);
        std::vector<int> &column = rows.emplace_back();
        for (int row = range.start.row; row <= range.end.row; ++row) {
            // Suppose A2:A5 and C2:C5 with row 3 hidden: they begin together, so both give 2, 4,
            // 5. If the second were C10:C13 on that sheet, the first would still give 2, 4, 5 and
            // the second 10 to 13, each looking only at its own rows. Columns are told apart by
            // address, so the same range given twice is still two columns.
            const auto hides = [&](const OwnedValue &other) {
                return (begin_together || &other == &data) && sheet_row_is_filtered(sheet_of(other, sheet), row);
            };
            if (std::ranges::none_of(merge_data, hides))
                column.push_back(row);
        }
    }
    return rows;
}

void CmdFillTemplate::fill_field(const OwnedValue &field, const OwnedValue &data, int row, Sheet *copy) const
{
    // Only the first cell of the field is written, and only the first column of the data is read.
    const CellPos at = range_of(field).start;
    Cell *source = sheet_cell_get(sheet_of(data, sheet), range_of(data).start.col, row);
    // Without a data cell the field is emptied, or what the template holds there would stay on the
    // new sheet. A field that has no cell either is left so.
    if (!source) {
        if (Cell *cell = sheet_cell_get(copy, at.col, at.row))
            sheet_cell_set_value(cell, value_new_empty());
        return;
    }
    // A formula in the data may still await recalculation; its value must be current before it is
    // copied.
    cell_bring_up_to_date(source);
    // A copy, so that setting the format below leaves the data cell's own value alone.
    Value *value = value_dup(source->value);
    if (StyleFormat *format = cell_get_format(source); cell_is_number(source) && !style_format_is_general(format))
        value_set_fmt(value, format); // a day stays a day
    sheet_cell_set_value(sheet_cell_fetch(copy, at.col, at.row), value);
}

// Formulas read what was copied with them. The rest, such as a rate beside the template, is where it was.
static void read_rest_from(Sheet *source, const Range &zone, Sheet *copy)
{
    QdlExprRewriteInfo move = {.kind = QDL_EXPR_REWRITE_RELOCATE,
                               .relocate = {.origin = zone, .origin_sheet = source, .target_sheet = copy}};
    sheet_each_cell(copy, zone, [&](Cell *cell) {
        if (!cell_has_expr(cell))
            return;
        // The formula is read as if it still stood at the same position on the template's sheet,
        // from where its references are then redirected.
        move.pos = {cell->pos, source, nullptr};
        const OwnedExpr expr(qdl_expr_rewrite(cell->base.expression, &move));
        // Nothing to rewrite: the pasted formula stays.
        if (!expr)
            return;
        // The new formula must be linked before it can follow changes in the cells it reads, and
        // queued so that its value gets computed.
        dependent_set_expr(&cell->base, expr.get());
        dependent_link(&cell->base);
        dependent_queue_recalc(&cell->base);
    });
}

Outcome CmdFillTemplate::redo(WorkbookControl *wbc)
{
    g_return_val_if_fail(merge_fields.size() == merge_data.size(), Outcome::REFUSED);
    if (made.bring_back())
        return Outcome::DONE;
    Sheet *source = sheet_of(merge_zone, sheet);
    const Range zone = range_of(merge_zone);
    // Content and sizes are read once, before the loop, and used for all the new sheets.
    const OwnedRegion contents(cellregion_save(source, &zone));
    const ColRowStateList cols = colrow_get_states(source, true, zone.start.col, zone.end.col);
    const ColRowStateList heights = colrow_get_states(source, false, zone.start.row, zone.end.row);
    // The shortest column decides: with 5 and 3 rows, 3 sheets are made. A column with no seen
    // rows gives none. There must be at least one column, which cmd_merge_data makes sure of.
    const size_t count = std::ranges::min(rows, {}, &std::vector<int>::size).size();
    for (size_t number = 0; number < count; ++number) {
        Sheet *copy = workbook_sheet_add(wb_control_workbook(wbc), nullptr, false);
        made.add(copy);
        colrow_states_restore(copy, true, zone.start.col, cols);
        colrow_states_restore(copy, false, zone.start.row, heights);
        copy->print_info.reset(print_info_dup(source->print_info.get()));
        const PasteTarget pt = {copy, zone, PASTE_CONTENT | PASTE_FORMATS | PASTE_RESTORE};
        (void)clipboard_paste_region(contents.get(), &pt, QDL_CMD_CONTEXT(wbc));
        // Needs the pasted formulas, so it follows the paste. It also comes before the fields are
        // filled, whose values replace whatever the template had there.
        read_rest_from(source, zone, copy);
        sheet_object_clone_sheet(source, copy, &zone);
        for (size_t field = 0; field < merge_fields.size(); ++field)
            fill_field(merge_fields[field], merge_data[field], rows[field][number], copy);
        // Comes last, when the values from the data are in place and may need more room than the
        // template's.
        sheet_autofit(copy, &zone);
    }
    return Outcome::DONE;
}

Outcome CmdFillTemplate::undo(WorkbookControl *)
{
    made.take_away();
    return Outcome::DONE;
}

Outcome cmd_merge_data(WorkbookControl *wbc, Sheet *sheet, OwnedValue merge_zone, std::vector<OwnedValue> merge_fields,
                       std::vector<OwnedValue> merge_data)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    g_return_val_if_fail(merge_zone != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(!merge_fields.empty(), Outcome::REFUSED);
    g_return_val_if_fail(!merge_data.empty(), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdFillTemplate>();
    cmd->sheet = sheet;
    cmd->size = 1 + int(merge_fields.size());
    // The name has to be read before merge_zone is moved into the command.
    cmd->descriptor = text_printf(_("Merging data into %s"), value_peek_string(merge_zone.get()));
    cmd->merge_zone = std::move(merge_zone);
    cmd->merge_fields = std::move(merge_fields);
    cmd->merge_data = std::move(merge_data);
    // From here on the data is reached through the command, as the argument has been moved from.
    cmd->rows = merge_data_rows(sheet, cmd->merge_data);
    // Pieces of an array formula can neither be copied nor filled.
    const auto splits_array = [&](const Range &range) {
        // The fields are cells of the template, so they are tested on its sheet too. Both lambdas
        // refer to cmd and may only be called before it is moved away below.
        return sheet_range_splits_array(sheet_of(cmd->merge_zone, sheet), &range, nullptr, QDL_CMD_CONTEXT(wbc));
    };
    const auto splits_its_array = [&](const OwnedValue &field) {
        const CellPos pos = range_of(field).start;
        return splits_array({pos, pos});
    };
    if (splits_array(range_of(cmd->merge_zone)) || std::ranges::any_of(cmd->merge_fields, splits_its_array))
        return Outcome::REFUSED;
    const Workbook *wb = wb_control_workbook(wbc);
    const int present = workbook_sheet_count(wb);
    if (refused(command_push_undo(wbc, std::move(cmd))))
        return Outcome::REFUSED;
    // With 3 sheets before, the first new one has index 3. If no row was seen, the count is
    // unchanged and the view stays where it is.
    if (workbook_sheet_count(wb) > present) // the new tabs may be out of sight, beyond the others
        wb_view_sheet_focus(wb_control_view(wbc), workbook_sheet_by_index(wb, present));
    return Outcome::DONE;
}
