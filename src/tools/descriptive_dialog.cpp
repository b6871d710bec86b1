/*
 * Lets a person choose among the descriptive tables and starts the engine with those choices.
 * obstacle() checks the fields and gives the text of what is still in the way, or whatever
 * output_obstacle() answers at the end; run() copies the fields into fresh specs. The widgets are
 * connected before the selection is loaded as input.
 */
#include "tools/descriptive.h"
#include "tools/tool_dialog.h"
#include "tools/tools.h"

#include <glib/gi18n-lib.h>

namespace
{
struct DescriptiveDialog : ToolDialogState {
    const char *obstacle() override;
    void run() override;
};

// A table that can be chosen, and the field that belongs to it.
const struct {
    // Both obstacle() and the signal connections go through this list, but run() names each widget
    // itself, so a new table needs a change there too.
    const char *choice, *field;
} tables[] = {{"summary_stats_button", "ss_button"},
              {"mean_stats_button", "c_entry"},
              {"kth_largest_button", "l_entry"},
              {"kth_smallest_button", "s_entry"}};
} // namespace

const char *DescriptiveDialog::obstacle()
{
    bool any = false;
    for (const auto &[choice, field] : tables) {
        // This comes before the first return, so that the fields follow their buttons even while
        // the input is still incomplete.
        gtk_widget_set_sensitive(widget(field), is_active(choice));
        any = any || is_active(choice);
    }
    if (const char *text = input_obstacle())
        return text;
    if (!any)
        return _("No statistics is selected.");
    if (is_active("mean_stats_button") && !is_fraction("c_entry"))
        return _("The confidence level should be between 0 and 1.");
    if ((is_active("kth_largest_button") && !count("l_entry")) ||
        (is_active("kth_smallest_button") && !count("s_entry")))
        return _("K must be a positive integer.");
    return output_obstacle();
}

void DescriptiveDialog::run()
{
    auto specs = std::make_shared<DescriptiveToolSpecs>();
    read_input(*specs);
    specs->summary = is_active("summary_stats_button");
    specs->median_ss = is_active("ss_button");
    specs->mean_confidence = is_active("mean_stats_button");
    // Numbers are read even when their table is not chosen, and may then be unusable; the engine
    // looks at them only for chosen tables.
    specs->confidence = number("c_entry");
    specs->kth_largest = is_active("kth_largest_button");
    specs->k_largest = count("l_entry");
    specs->kth_smallest = is_active("kth_smallest_button");
    specs->k_smallest = count("s_entry");
    (void)run_engine(specs, analysis_tool_descriptive_engine);
}

void dialog_descriptive_stat_tool(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    auto *dialog = dialog_tool_new<DescriptiveDialog>(
        wbcg, sheet,
        {"analysistools-descriptive-stats-dialog", "descriptive-stats.ui", "DescStats", "sect-analysis-statistical"});
    if (!dialog)
        return;
    dialog->fraction_field("c_entry", 0.95);
    for (const auto &[choice, field] : tables)
        dialog->updates_on(choice, "toggled");
    for (const char *id : {"l_entry", "s_entry"})
        dialog->updates_on(id, "changed");
    qdl_dao_set_put(dialog->gdao, true, true);
    dialog->tool_load_selection(true);
}
