/*
 * Two dialogs for scenarios: one stores the values of some cells under a name, the other shows,
 * deletes and compares what is stored. The second works on the sheet itself while it is open.
 * `replaced` holds what the shown scenario has overwritten, deleted scenarios are only marked, and
 * new reports are remembered. run() makes these changes last; without it the destructor takes them
 * back. Actions that need the original values call put_back() first.
 */
#include "base/text.h"
#include "core/command/cmd_what_if.h"
#include "core/command/command.h"
#include "core/io/cmd_context.h"
#include "core/sheet/range_guard.h"
#include "core/workbook/hidden_sheet.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "tools/dao.h"
#include "core/sheet/replaced_cells.h"
#include "tools/scenario_summary.h"
#include "tools/tool_dialog.h"
#include "tools/tools.h"
#include "widgets/dialog.h"
#include "widgets/tree_rows.h"
#include "widgets/unaccepted.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// ---- Keeping the current values as a scenario

namespace
{
struct ScenarioAddDialog : ToolDialogState {
    const char *obstacle() override { return nullptr; } // what is wrong is said when it is tried
    void run() override;
};
} // namespace

// An empty text counts as blank too.
static bool is_blank(const std::string &text)
{
    return std::ranges::all_of(text, [](char c) { return g_ascii_isspace(c); });
}

// Each failed check returns without closing, so that the entry can be corrected. The scenario is
// created only after all of them have passed.
void ScenarioAddDialog::run()
{
    const OwnedValue cells(qdl_expr_entry_parse_as_value(input_entry, sheet));
    GlobalRange range;
    if (!cells || !value_to_global_range(cells.get(), &range)) {
        error_in_entry(input_entry, _("Invalid changing cells"));
        return;
    }
    // A range without a sheet of its own belongs to the current one.
    if (range.sheet && range.sheet != sheet) {
        error_in_entry(input_entry, _("Changing cells should be on the current sheet only."));
        return;
    }
    const std::string name = text("name_entry");
    const bool is_used = scenario_by_name(sheet->scenarios, name.c_str(), nullptr);
    if (is_used || is_blank(name)) {
        field_complain(widget("name_entry"), is_used ? _("Scenario name already used") : _("Invalid scenario name"));
        return;
    }
    const std::string comment = quadrel_textview_get_text(GTK_TEXT_VIEW(widget("comment_view")));
    Scenario *scenario;
    // The answer tells whether a formula is among the cells, and the scenario itself comes back
    // through the last argument. The warning waits until the command has run.
    const bool has_formula = scenario_add_new(name.c_str(), cells.get(), qdl_expr_entry_get_text(input_entry),
                                              comment.c_str(), sheet, &scenario);
    (void)cmd_scenario_add(wbcg, scenario, sheet);
    if (has_formula)
        quadrel_notice(
            window(), GTK_MESSAGE_WARNING,
            _("Changing cells contain at least one expression that is not just a value. Note that showing the "
              "scenario will overwrite the formula with it's current value."));
    close();
}

void dialog_scenario_add(WorkbookControlGUI *wbcg)
{
    auto *dialog = dialog_tool_new<ScenarioAddDialog>(
        wbcg, wbcg_cur_sheet(wbcg),
        {"ScenarioAdd", "scenario-add.ui", "ScenarioAdd", "sect-advanced-analysis-scenarios"}, QDL_EE_SHEET_OPTIONAL);
    if (!dialog)
        return;
    std::string comment = _("Created on ");
    dao_append_date(comment);
    quadrel_textview_set_text(GTK_TEXT_VIEW(dialog->widget("comment_view")), comment.c_str());
    dialog->tool_load_selection(true);
    dialog_guard_fields(dialog->window());
}

// ---- Showing, comparing and deleting them

namespace
{
// At most one scenario is shown at a time, and `replaced` is empty while none is. The sheets in
// `new_report_sheets` belong to the workbook and may disappear while the dialog is open.
struct ScenariosDialog : ToolDialogState {
    std::optional<ReplacedCells> replaced;  // by the scenario that is shown now
    std::vector<Sheet *> new_report_sheets; // not owned
    bool is_accepted = false;

    ~ScenariosDialog() override;
    const char *obstacle() override { return nullptr; }
    void run() override;
    void selection_changed();
    void show_scenario();
    void remove();
    void summarise();

    GtkTreeSelection *selection() const
    {
        return gtk_tree_view_get_selection(GTK_TREE_VIEW(widget("scenarios_treeview")));
    }
    Scenario *selected() const;
    // Empties `replaced` before the contents are used, so they cannot be put back twice. Null when
    // nothing is shown or when the cells can no longer be found whole.
    OwnedRegion take_replaced() { return replaced ? std::exchange(replaced, {})->take() : nullptr; }
    // Showing no scenario just returns the old contents to their cells.
    void put_back() { scenario_show(nullptr, take_replaced()); }
    void remove_reports();
    // Tells the guard of the window whether closing would lose something: a shown scenario, a new
    // report or a deletion.
    bool has_changes() const
    {
        return replaced || !new_report_sheets.empty() ||
               std::ranges::any_of(sheet->scenarios, &Scenario::marked_deleted);
    }
};
} // namespace

// The list holds only names, so the scenario is looked up anew each time and no pointer to it is
// kept. The model hands out a copy of the name, which OwnedText frees after the search.
Scenario *ScenariosDialog::selected() const
{
    GtkTreeIter iter;
    GtkTreeModel *model;
    if (!gtk_tree_selection_get_selected(selection(), &model, &iter))
        return nullptr;
    char *name;
    gtk_tree_model_get(model, &iter, 0, &name, -1);
    return scenario_by_name(sheet->scenarios, OwnedText(name).get(), nullptr);
}

// Also runs with nothing selected; then both buttons are disabled and the fields are cleared.
void ScenariosDialog::selection_changed()
{
    const Scenario *scenario = selected();
    gtk_widget_set_sensitive(widget("show_button"), scenario && !scenario->changing_cells.empty());
    gtk_widget_set_sensitive(widget("delete_button"), scenario != nullptr);
    gtk_entry_set_text(GTK_ENTRY(widget("changing_cells_entry")), scenario ? scenario->cell_sel_str.c_str() : "");
    quadrel_textview_set_text(GTK_TEXT_VIEW(widget("comment_view")), scenario ? scenario->comment.c_str() : "");
}

void ScenariosDialog::show_scenario()
{
    const Scenario *scenario = selected();
    if (scenario && scenario->changing_cells.empty()) // they went away in another window
        return selection_changed();
    // All checks come before take_replaced(), so a refusal leaves the scenario shown so far in
    // place. Otherwise scenario_show() gets the old contents along with the new scenario, and what
    // it returns is kept: after A and then B, `replaced` still holds what stood there before
    // either.
    if (scenario && !cmd_check_range_locked(sheet, &scenario->range, wbcg) &&
        range_is_all_seen(wbcg, sheet, scenario->range) &&
        !sheet_range_splits_array(sheet, &scenario->range, nullptr, QDL_CMD_CONTEXT(wbcg)))
        replaced.emplace(scenario_show(scenario, take_replaced()));
}

void ScenariosDialog::remove()
{
    const Scenario *scenario = selected();
    if (!scenario)
        return;
    // The shown values may be those of the scenario that is about to go, so the cells get their
    // own contents back first.
    put_back();
    // Only marked, so that the destructor can bring it back with scenario_recover_all().
    const bool was_last = scenario_mark_deleted(sheet->scenarios, scenario->name.c_str());
    GtkTreeIter iter;
    GtkTreeModel *model;
    if (gtk_tree_selection_get_selected(selection(), &model, &iter))
        gtk_list_store_remove(GTK_LIST_STORE(model), &iter);
    if (was_last)
        gtk_widget_set_sensitive(widget("summary_button"), false);
}

// The report has a column for the current values, so a shown scenario must be taken off before it
// is made. This happens even when the results entry then turns out to be invalid.
void ScenariosDialog::summarise()
{
    put_back();
    const std::vector<OwnedValue> results = input();
    if (results.empty()) {
        error_in_entry(input_entry, _("Results entry did not contain valid cell names."));
        return;
    }
    // Remembered so that the sheet can be removed again if the dialog is not accepted.
    new_report_sheets.push_back(scenario_summary(wbcg, sheet, results));
}

// What is shown stays, as one step that can be undone.
void ScenariosDialog::run()
{
    if (OwnedRegion contents = take_replaced()) {
        std::vector<OwnedRegion> before;
        before.push_back(std::move(contents));
        // The command gets the contents from before the scenario. If it is refused, the same
        // contents are put back, and the rest of the dialog's changes are still accepted.
        if (refused(cmd_scenario_mngr(wbcg, sheet, before)))
            scenario_show(nullptr, std::move(before.front()));
    }
    scenario_manager_ok(sheet);
    // Must be set before close(), because the destructor undoes everything while it is false.
    is_accepted = true;
    close();
}

void ScenariosDialog::remove_reports()
{
    // A reference to the list of the workbook, searched afresh for each report, so it takes
    // account of sheets removed in earlier rounds.
    const std::vector<Sheet *> &sheets = wb_control_workbook(wbcg)->sheets;
    for (Sheet *report : new_report_sheets)
        if (std::ranges::find(sheets, report) != sheets.end()) { // another window may have deleted it
            // Leaves the report before deleting it, so that the window is not showing a sheet that
            // goes away.
            if (wb_control_cur_sheet(wbcg) == report)
                wb_control_sheet_focus(wbcg, sheet);
            command_undo_sheet_delete(report);
        }
}

// However the dialog ends, nothing has happened unless it was accepted.
ScenariosDialog::~ScenariosDialog()
{
    // Without its sheet there is nothing left to restore, and after acceptance nothing may be.
    if (!sheet || !IS_SHEET(sheet) || is_accepted)
        return;
    put_back();
    remove_reports();
    scenario_recover_all(sheet->scenarios);
}

// The names go into the column that selected() reads back, so the two must agree on it.
static void list_scenarios(ScenariosDialog *dialog)
{
    std::vector<std::string> names;
    for (const Scenario *s : dialog->sheet->scenarios)
        names.push_back(s->name);
    tree_view_set_texts(GTK_TREE_VIEW(dialog->widget("scenarios_treeview")), names, _("Name"));
}

void dialog_scenarios(WorkbookControlGUI *wbcg)
{
    auto *dialog = dialog_tool_new<ScenariosDialog>(
        wbcg, wbcg_cur_sheet(wbcg),
        {"Scenarios", "scenario-manager.ui", "Scenarios", "sect-advanced-analysis-scenarios"});
    if (!dialog)
        return;
    // The list is filled before the signal is connected, so filling it does not call
    // selection_changed(); the call further down sets the first state of the buttons.
    list_scenarios(dialog);
    gtk_widget_set_sensitive(dialog->widget("summary_button"), !dialog->sheet->scenarios.empty());
    dialog->on<&ScenariosDialog::selection_changed>(dialog->selection(), "changed");
    dialog->clicked<&ScenariosDialog::show_scenario>("show_button");
    dialog->clicked<&ScenariosDialog::remove>("delete_button");
    dialog->clicked<&ScenariosDialog::summarise>("summary_button");
    dialog->selection_changed();
    dialog_guard(dialog->window(), [dialog] { return dialog->has_changes(); });
    dialog->show();
}
