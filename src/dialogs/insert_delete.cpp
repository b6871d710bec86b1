// The twins that make room for the selected block of cells, or close its gap.

#include "core/command/cmd_colrow.h"
#include "core/command/paste.h"
#include "core/workbook/selection.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"

#include <glib/gi18n-lib.h>

namespace
{

struct Twin {
    const char *command_name;
    WindowDialogKind dialog;
    bool (*change_cols)(WorkbookControl *wbc, Sheet *sheet, int start, int count);
    bool (*change_rows)(WorkbookControl *wbc, Sheet *sheet, int start, int count);
    bool deletes;
};

struct InsertDeleteDialog : WindowDialog {
    const Twin *twin = nullptr;
    Range range = {};

    void accept();
};

const Twin insertion = {N_("Insert"), {"insert-cells-dialog", "insert-cells.ui", "Insert_cells", "sect-data-insert"},
                        cmd_insert_cols, cmd_insert_rows, false};
const Twin deletion = {N_("Delete"), {"delete-cells-dialog", "delete-cells.ui", "Delete_cells", "sect-data-delete"},
                       cmd_delete_cols, cmd_delete_rows, true};

} // namespace

void InsertDeleteDialog::accept()
{
    const auto [start, end] = range;
    const int cols = range_width(&range), rows = range_height(&range);
    WorkbookControlGUI *window = wbcg;
    const Twin &twin = *this->twin;
    Sheet *sheet = this->sheet;
    const int choice = quadrel_glade_group_value(layout.get(), {"radio_0", "radio_1", "radio_2", "radio_3"});
    close();
    switch (choice) {
    case 0:
        cmd_shift_rows(window, sheet, twin.deletes ? end.col + 1 : start.col, start.row, end.row, twin.deletes ? -cols : cols);
        break;
    case 1:
        cmd_shift_cols(window, sheet, start.col, end.col, twin.deletes ? end.row + 1 : start.row, twin.deletes ? -rows : rows);
        break;
    case 2: twin.change_rows(window, sheet, start.row, rows); break;
    default: twin.change_cols(window, sheet, start.col, cols);
    }
}

static void open(WorkbookControlGUI *wbcg, const Twin &twin)
{
    g_return_if_fail(wbcg != nullptr);
    const SheetView *sv = wb_control_cur_sheet_view(wbcg);
    const Range *range = selection_first_range(sv, QDL_CMD_CONTEXT(wbcg), _(twin.command_name));
    if (!range)
        return;
    if (range_is_full(range, false)) {
        twin.change_cols(wbcg, sv_sheet(sv), range->start.col, range_width(range));
        return;
    }
    if (range_is_full(range, true)) {
        twin.change_rows(wbcg, sv_sheet(sv), range->start.row, range_height(range));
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
    dialog->set_active(likely, true);
    dialog->clicked<&InsertDeleteDialog::accept>("ok_button");
    dialog->show();
    gtk_widget_grab_focus(dialog->widget(likely));
}

void dialog_insert_cells(WorkbookControlGUI *wbcg) { open(wbcg, insertion); }
void dialog_delete_cells(WorkbookControlGUI *wbcg) { open(wbcg, deletion); }
