/*
 * Runs the advanced filter from a dialog, and separately clears all filtering from a sheet. In the
 * dialog, obstacle names the first thing that prevents a run, and run hands the entries to
 * advanced_filter and turns its result into closing or a message. filter_show_all needs no dialog:
 * it drops the conditions of the sheet's filters, then shows the rows.
 */
#include "core/formula/recalc.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sheet_update.h"
#include "tools/advanced_filter.h"
#include "tools/tool_dialog.h"
#include "tools/tools.h"

#include <glib/gi18n-lib.h>

namespace
{
struct AdvancedFilterDialog : ToolDialogState {
    const char *obstacle() override;
    void run() override;
};
} // namespace

const char *AdvancedFilterDialog::obstacle()
{
    // The restriction on the list range follows the in-place button, so it is set again at each
    // check, before the entry is judged.
    const bool in_place = gtk_toggle_button_get_active(gdao->inplace);
    qdl_expr_entry_set_flags(input_entry, in_place ? QDL_EE_OWN_WORKBOOK : QdlExprEntryFlags(0), QDL_EE_OWN_WORKBOOK);
    const char *text = range_obstacle(input_entry, _("The list range is invalid."));
    if (!text)
        text = range_obstacle(input_entry_2, _("The criteria range is invalid."));
    return text ? text : qdl_dao_is_ready(gdao) ? nullptr : _("The output range is invalid.");
}

void AdvancedFilterDialog::run()
{
    // Both ranges are dereferenced without a test, so obstacle must have returned null first.
    switch (advanced_filter(wbcg, parse_output(), *range_in(input_entry), *range_in(input_entry_2),
                            is_active("unique-button"))) {
    // Only success closes the dialog; after any other result it stays open with its entries.
    case FILTER_DONE:
        close();
        break;
    case FILTER_INVALID_CRITERIA:
        error_in_entry(input_entry_2, _("The given criteria are invalid."));
        break;
    case FILTER_NO_RECORDS:
        error_in_entry(input_entry_2, _("No matching records were found."));
        break;
    case FILTER_OVERLAP:
        complain_of_overlap();
        break;
    case FILTER_REFUSED:
        break;
    }
}

void dialog_advanced_filter(WorkbookControlGUI *wbcg)
{
    auto *dialog = dialog_tool_new<AdvancedFilterDialog>(
        wbcg, wbcg_cur_sheet(wbcg), {"advanced-filter-dialog", "advanced-filter.ui", "Filter", "sect-data-modify"},
        QDL_EE_SINGLE_RANGE);
    if (!dialog)
        return;
    qdl_dao_set_inplace(dialog->gdao, _("Filter _in-place"));
    qdl_dao_set_put(dialog->gdao, false, false);
    dialog->tool_load_selection(false);
}

// ---- The end of all filters

void filter_show_all(Sheet *sheet)
{
    // Has to be asked before the rows are shown, since no row would be marked as filtered
    // afterwards. It decides whether the sheet becomes dirty.
    const bool hides =
        colrow_foreach(sheet->rows, 0, SHEET_MAX_ROWS - 1, [](const ColRowInfo *row) { return row->filtered; });
    for (QdlFilter *filter : sheet->filters)
        for (unsigned i = unsigned(filter->fields.size()); i-- > 0;)
            qdl_filter_set_condition(filter, i, nullptr, false);
    if (hides)
        sheet_set_dirty(sheet, true);
    rows_set_filtered(sheet, 0, SHEET_MAX_ROWS - 1, false, false);
    sheet_filtered_rows_changed(sheet, 0, SHEET_MAX_ROWS - 1);
    // Recalculation follows the change of the rows, so that it works from their new state.
    workbooks_recalc();
    sheet->has_filtered_rows = false;
    sheet->priv.filters_changed = true;
    sheet_redraw_all(sheet, true);
    sheet_update(sheet);
}
