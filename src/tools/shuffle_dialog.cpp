/*
 * Lets the user choose a range and what in it to shuffle, and runs the shuffling as a command. On
 * opening, dialog_shuffle() proposes a range from the selection; obstacle() tests the entry that
 * run() later reads without a check of its own.
 */
#include "core/formula/range_text.h"
#include "core/sheet/sort.h"
#include "core/workbook/selection.h"
#include "tools/shuffle.h"
#include "tools/tool_dialog.h"
#include "tools/tools.h"

#include <glib/gi18n-lib.h>

namespace
{
struct ShuffleDialog : ToolDialogState {
    void run() override;
    const char *obstacle() override { return range_in(input_entry) ? nullptr : _("The input range is invalid."); }
};
} // namespace

void ShuffleDialog::run()
{
    const GlobalRange input = *range_in(input_entry);
    // The names stand in the order of ShuffleType, because the group's value is cast to it.
    const auto type =
        ShuffleType(quadrel_glade_group_value(layout.get(), {"shuffle_cols", "shuffle_rows", "shuffle_area"}));
    if (!refused(data_shuffling_run(wbcg, data_shuffling(input.sheet, input.range, type))))
        close();
}

void dialog_shuffle(WorkbookControlGUI *wbcg)
{
    auto *dialog = dialog_tool_new<ShuffleDialog>(wbcg, wb_control_cur_sheet(wbcg),
                                                  {"shuffle-dialog", "shuffle.ui", "Shuffling", "sect-data-modify"},
                                                  QDL_EE_SINGLE_RANGE | QDL_EE_OWN_WORKBOOK);
    if (!dialog)
        return;
    dialog->tool_load_selection(false);
    const Range *selected = selection_first_range(wb_control_cur_sheet_view(wbcg), nullptr, nullptr);
    if (!selected)
        return;
    // What belongs together stays together, between its headings and its totals.
    Range rows = tool_filled_part({{dialog->sheet, *selected}}).front().range;
    // In a single row only the columns can change places.
    dialog->set_active(range_height(&rows) == 1 ? "shuffle_cols" : "shuffle_rows", true);
    rows = sort_table(dialog->sheet, rows);
    // The headings are cut off first, since the search for the totals begins at the new first row.
    rows.start.row += sort_heading_rows(dialog->sheet, rows);
    rows.end.row = last_row_above_totals(dialog->sheet, rows, rows.start.row);
    qdl_expr_entry_load_from_range(dialog->input_entry, dialog->sheet, &rows);
}
