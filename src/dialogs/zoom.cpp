/*
 * Sets one zoom for several sheets at a time. dialog_zoom lists the workbook's sheets, selects the
 * one it was given and shows that sheet's zoom as a preset or a custom percentage. A preset button
 * only writes its number into the percent field; accept() reads that field alone and runs one
 * command for the chosen sheets.
 */
#include "core/command/cmd_workbook.h"
#include "core/sheet/sheet.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "dialogs/window_dialog.h"
#include "widgets/fields.h"
#include "widgets/tree_rows.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

namespace
{

struct ZoomDialog : WindowDialog {
    GtkTreeView *list() const { return GTK_TREE_VIEW(widget("sheet_list")); }
    GtkSpinButton *percent() const { return GTK_SPIN_BUTTON(widget("zoom")); }
    std::vector<Sheet *> chosen_sheets() const;
    void preset_chosen();
    void accept();
};

enum Column { NAME, SHEET, COLUMN_COUNT };

const struct {
    const char *button;
    int percent;
} presets[] = {{"radio_200", 200}, {"radio_100", 100}, {"radio_75", 75}, {"radio_50", 50}, {"radio_25", 25}};

} // namespace

void ZoomDialog::preset_chosen()
{
    // Switching presets tells both of the button that goes off and of the one that goes on; the
    // active one decides. With radio_custom none matches, and the number stays.
    for (const auto &[button, value] : presets)
        if (is_active(button))
            gtk_spin_button_set_value(percent(), value);
}

// Those that are still there.
std::vector<Sheet *> ZoomDialog::chosen_sheets() const
{
    const std::vector<Sheet *> &all = wb_control_workbook(wbcg)->sheets;
    std::vector<Sheet *> chosen;
    GtkTreeModel *model = gtk_tree_view_get_model(list());
    GtkTreeIter row;
    for (bool more = gtk_tree_model_get_iter_first(model, &row); more; more = gtk_tree_model_iter_next(model, &row)) {
        Sheet *sheet;
        // The row may hold a sheet that was deleted since the list was filled, so the pointer is
        // only compared, not followed.
        gtk_tree_model_get(model, &row, SHEET, &sheet, -1);
        if (gtk_tree_selection_iter_is_selected(gtk_tree_view_get_selection(list()), &row) &&
            std::ranges::count(all, sheet))
            chosen.push_back(sheet);
    }
    return chosen;
}

void ZoomDialog::accept()
{
    // With no sheet left to zoom, the dialog closes without a command. 75 in the field becomes a
    // factor of 0.75.
    if (const std::vector<Sheet *> sheets = chosen_sheets(); !sheets.empty())
        (void)cmd_zoom(wbcg, sheets, gtk_spin_button_get_value(percent()) / 100);
    close();
}

static void fill_list(GtkTreeView *list, const Workbook *wb, const Sheet *current)
{
    const Ref store(gtk_list_store_new(COLUMN_COUNT, G_TYPE_STRING, G_TYPE_POINTER));
    for (Sheet *sheet : wb->sheets)
        gtk_list_store_insert_with_values(store.get(), nullptr, -1, NAME, sheet->name_unquoted.c_str(), SHEET, sheet,
                                          -1);
    gtk_tree_view_set_model(list, GTK_TREE_MODEL(store.get()));
    tree_view_add_name_column(list, _("Name"), NAME, 100);
    gtk_tree_selection_set_mode(gtk_tree_view_get_selection(list), GTK_SELECTION_MULTIPLE);
    // Rows stand in the order of the workbook's sheets, so the index is the row.
    tree_view_select_row(list, current->index_in_wb);
}

void dialog_zoom(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    g_return_if_fail(sheet != nullptr);
    auto *dialog =
        window_dialog_new<ZoomDialog>(wbcg, {"zoom-dialog", "dialog-zoom.ui", "Zoom", "sect-worksheets-viewing"});
    if (!dialog)
        return;
    fill_list(dialog->list(), wb_control_workbook(wbcg), sheet);

    // Rounds to whole percent: 0.75 gives 75 and its preset, 1.5 gives 150, which has none, and
    // radio_custom is taken.
    const int now = int(sheet->last_zoom_factor_used * 100 + 0.5);
    const auto preset = std::ranges::find(presets, now, [](const auto &preset) { return preset.percent; });
    GtkWidget *chosen = dialog->widget(preset == std::end(presets) ? "radio_custom" : preset->button);
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(chosen), true);
    gtk_spin_button_set_value(dialog->percent(), now);
    // Connected after the first values are set, so that filling the dialog doesn't call
    // preset_chosen.
    for (const auto &[button, value] : presets)
        dialog->on<&ZoomDialog::preset_chosen>(dialog->widget(button), "toggled");
    dialog->clicked<&ZoomDialog::accept>("ok_button");
    dialog->show();
    gtk_widget_grab_focus(chosen);
    qdl_link_button_and_entry(GTK_TOGGLE_BUTTON(dialog->widget("radio_custom")), GTK_WIDGET(dialog->percent()));
}
