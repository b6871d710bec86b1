#include "core/command/cmd_shuffle.h"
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
    const auto type =
        ShuffleType(quadrel_glade_group_value(layout.get(), {"shuffle_cols", "shuffle_rows", "shuffle_area"}));
    const auto shuffling = std::make_shared<DataShuffling>(data_shuffling(input.sheet, input.range, type));
    if (!refused(cmd_data_shuffle(
            wbcg, [shuffling](WorkbookControl *) { data_shuffling_redo(shuffling.get()); }, input.sheet, input.range)))
        close();
}

void dialog_shuffle(WorkbookControlGUI *wbcg)
{
    auto *dialog = dialog_tool_new<ShuffleDialog>(wbcg, wb_control_cur_sheet(wbcg),
                                                  {"shuffle-dialog", "shuffle.ui", "Shuffling", "sect-data-modify"},
                                                  QDL_EE_SINGLE_RANGE);
    if (!dialog)
        return;
    // What can change places: the columns of a single column can't.
    if (const Range *selected = selection_first_range(wb_control_cur_sheet_view(wbcg), nullptr, nullptr))
        dialog->set_active(range_width(selected) == 1    ? "shuffle_rows"
                           : range_height(selected) == 1 ? "shuffle_cols"
                                                         : "shuffle_area",
                           true);
    dialog->tool_load_selection(false);
}
