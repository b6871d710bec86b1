// The twins that make room for the selected block of cells, or close its gap.

#include "core/command/cmd_cell.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_move_cells.h"
#include "core/workbook/select_range.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"

#include <glib/gi18n-lib.h>

namespace
{

// What differs between inserting and deleting. Both run through the same open(), accept() and
// shift(), which look up their commands, texts and direction here.
struct Twin {
    const char *command_name;
    WindowDialogKind dialog;
    Outcome (*change_cols)(WorkbookControl *wbc, Sheet *sheet, int start, int count);
    Outcome (*change_rows)(WorkbookControl *wbc, Sheet *sheet, int start, int count);
    bool deletes;
};

struct InsertDeleteDialog : WindowDialog {
    const Twin *twin = nullptr;
    // A copy of the selected block, so that selecting something else while the dialog is open
    // doesn't change what is moved.
    Range range = {};

    void accept();
};

const Twin insertion = {N_("Insert"),
                        {"insert-cells-dialog", "insert-cells.ui", "Insert_cells", "sect-data-insert"},
                        cmd_insert_cols,
                        cmd_insert_rows_seen,
                        false};
const Twin deletion = {N_("Delete"),
                       {"delete-cells-dialog", "delete-cells.ui", "Delete_cells", "sect-data-delete"},
                       cmd_delete_cols,
                       cmd_delete_rows,
                       true};

} // namespace

// Moves the block and what is behind it aside, or what is behind it over the block. At the sheet's edge nothing is behind
// it, and the block is emptied.
static void shift(WorkbookControlGUI *wbcg, Sheet *sheet, const Range &block, bool across, bool deletes)
{
    const auto &[start, end] = block;
    // Take columns 1 to 2 moved across. Inserting shifts everything from column 1 by +2. Deleting
    // shifts what begins at column 3 by -2, so that it lands on the block.
    const int size = across ? range_width(&block) : range_height(&block), by = deletes ? -size : size;
    if (across ? end.col == SHEET_MAX_COLS - 1 : end.row == SHEET_MAX_ROWS - 1) {
        // The clearing command works on the current selection of the current sheet, so the block's
        // sheet is brought to the front and the block selected first.
        wb_view_sheet_focus(wbcg->wb_view, sheet);
        select_range(wbcg, sheet, block);
        sv_update(wb_control_cur_sheet_view(wbcg)); // clearing may be refused
        (void)cmd_selection_clear(wbcg, CLEAR_VALUES | CLEAR_FORMATS | CLEAR_COMMENTS);
    } else if (across) {
        (void)cmd_shift_rows(wbcg, sheet, deletes ? end.col + 1 : start.col, start.row, end.row, by);
    } else {
        (void)cmd_shift_cols(wbcg, sheet, start.col, end.col, deletes ? end.row + 1 : start.row, by);
    }
}

void InsertDeleteDialog::accept()
{
    // The choice and all members are read before close(), and the commands afterwards use only
    // these copies.
    const Range block = range;
    WorkbookControlGUI *window = wbcg;
    const Twin &twin = *this->twin;
    Sheet *sheet = this->sheet;
    const int choice = quadrel_glade_group_value(layout.get(), {"radio_0", "radio_1", "radio_2", "radio_3"});
    close();
    // 0 shifts cells sideways and 1 shifts them up or down, both within the block's own rows or
    // columns. 2 changes whole rows, and any other value whole columns.
    switch (choice) {
    case 0:
        shift(window, sheet, block, true, twin.deletes);
        break;
    case 1:
        shift(window, sheet, block, false, twin.deletes);
        break;
    case 2:
        (void)twin.change_rows(window, sheet, block.start.row, range_height(&block));
        break;
    default:
        (void)twin.change_cols(window, sheet, block.start.col, range_width(&block));
    }
}

static void open(WorkbookControlGUI *wbcg, const Twin &twin)
{
    g_return_if_fail(wbcg != nullptr);
    const SheetView *sv = wb_control_cur_sheet_view(wbcg);
    const Range *range = selection_first_range(sv, QDL_CMD_CONTEXT(wbcg), _(twin.command_name));
    if (!range)
        return;
    // Whole columns or rows leave nothing to ask, so the command runs at once. Columns are tested
    // first: a selection that is full both ways is treated as columns.
    if (range_is_full(range, false)) {
        (void)twin.change_cols(wbcg, sv_sheet(sv), range->start.col, range_width(range));
        return;
    }
    if (range_is_full(range, true)) {
        (void)twin.change_rows(wbcg, sv_sheet(sv), range->start.row, range_height(range));
        return;
    }
    auto *dialog = window_dialog_new<InsertDeleteDialog>(wbcg, twin.dialog);
    if (!dialog)
        return;
    dialog->twin = &twin;
    dialog->range = *range;
    dialog->ends_with(sv_sheet(sv));
    // Along the shorter way, fewer cells move.
    const char *likely = range_width(range) >= range_height(range) ? "radio_1" : "radio_0";
    // A block 3 columns wide and 1 row high suggests radio_1, the shift up or down, and so does a
    // square one. A block higher than it is wide suggests radio_0.
    dialog->set_active(likely, true);
    dialog->clicked<&InsertDeleteDialog::accept>("ok_button");
    dialog->show();
    gtk_widget_grab_focus(dialog->widget(likely));
}

void dialog_insert_cells(WorkbookControlGUI *wbcg)
{
    open(wbcg, insertion);
}
void dialog_delete_cells(WorkbookControlGUI *wbcg)
{
    open(wbcg, deletion);
}
