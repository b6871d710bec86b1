/*
 * Asks for the bins and options of a histogram and runs the tool with them. Bins come either from
 * a range or from a count with optional bounds, and touching the fields of one kind switches to
 * it. While the user types, obstacle() names the first thing that is wrong; run() then fills the
 * specs, starts the engine and turns its error code into a message at the field concerned.
 */
#include "core/workbook/workbook.h"
#include "tools/histogram.h"
#include "tools/tool_dialog.h"
#include "tools/tools.h"

#include <glib/gi18n-lib.h>

namespace
{
struct HistogramDialog : ToolDialogState {
    void run() override;
    const char *obstacle() override;
    void focus_moved();
    void bin_labels_toggled() { set_active("pre_determined_button", true); }
    int bin_count(bool update) const;
    std::optional<double> bound(const char *id) const;
};
} // namespace

// obstacle() only looks and passes false for `update`; run() passes true.
int HistogramDialog::bin_count(bool update) const
{
    int count;
    entry_to_int(GTK_ENTRY(widget("n_entry")), &count, update);
    return count;
}

// An empty answer makes the engine take the least or greatest number of the data instead. The
// workbook's date conventions are passed along for entries that are written as dates.
std::optional<double> HistogramDialog::bound(const char *id) const
{
    double number;
    const bool is_missing =
        entry_to_float_with_format(GTK_ENTRY(widget(id)), &number, true, nullptr, workbook_date_conv(sheet->workbook));
    return is_missing ? std::nullopt : std::optional(number);
}

// Whoever turns to the fields of one kind of bins wants that kind.
void HistogramDialog::focus_moved()
{
    // The signal comes when focus is lost as well as gained, so each field is asked whether it has
    // the focus now.
    for (const char *id : {"n_entry", "max_entry", "min_entry"})
        if (gtk_widget_has_focus(widget(id)))
            set_active("calculated_button", true);
    if (gtk_widget_has_focus(GTK_WIDGET(qdl_expr_entry_get_entry(input_entry_2))))
        set_active("pre_determined_button", true);
}

const char *HistogramDialog::obstacle()
{
    if (const char *text = input_obstacle())
        return text;
    // Only the chosen kind of bins is judged; a bad range doesn't matter while bins are
    // calculated.
    const char *text = is_active("pre_determined_button")
                           ? range_obstacle(input_entry_2, _("The bin range is invalid."))
                       : bin_count(false) < 1 ? _("There must be at least one bin.")
                                              : nullptr;
    return text ? text : output_obstacle();
}

void HistogramDialog::run()
{
    auto specs = std::make_shared<HistogramToolSpecs>();
    read_input(*specs);
    if (is_active("pre_determined_button")) {
        specs->bin = range_in(input_entry_2);
        specs->bin_labels = is_active("labels_2_button");
    } else {
        // bound() can't tell a wrong entry from a blank one, so wrong text has to stop the run
        // here. Otherwise the bound would silently come from the data.
        for (const char *id : {"min_entry", "max_entry"})
            if (entry_is_no_number(GTK_ENTRY(widget(id)), nullptr, workbook_date_conv(sheet->workbook)))
                return;
        specs->n = bin_count(true);
        specs->max = bound("max_entry");
        specs->min = bound("min_entry");
    }
    specs->pareto = is_active("pareto-button");
    specs->percentage = is_active("percentage-button");
    specs->cumulative = is_active("cum-button");
    // The specs are shared with the engine, which leaves its reason in `err`; that is why they can
    // still be read after a refusal.
    if (!refused(run_engine(specs, analysis_tool_histogram_engine)))
        return;
    if (specs->err == HISTOGRAM_BAD_BINS)
        error_in_entry(input_entry_2, specs->bin_labels ? _("Each row must hold a name and one number.")
                                                        : _("Each row must hold one number."));
    else if (specs->err == HISTOGRAM_BAD_BOUNDS)
        field_complain(widget("max_entry"), _("The greatest value must not lie below the least one."));
}

void dialog_histogram_tool(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    auto *dialog = dialog_tool_new<HistogramDialog>(
        wbcg, sheet, {"analysistools-histogram-dialog", "histogram.ui", "Histogram", "sect-analysis-statistical"});
    if (!dialog)
        return;
    qdl_dao_set_put(dialog->gdao, false, false);
    const auto follow = [&](GtkWidget *field) {
        dialog->on<&HistogramDialog::focus_moved>(field, "notify::has-focus");
    };
    for (const char *id : {"n_entry", "max_entry", "min_entry"})
        follow(dialog->widget(id));
    // The range field is a compound widget, and the focus goes to the entry inside it.
    follow(GTK_WIDGET(qdl_expr_entry_get_entry(dialog->input_entry_2)));
    dialog->clicked<&HistogramDialog::bin_labels_toggled>("labels_2_button");
    // Another kind of bins or another count can change what obstacle() answers.
    dialog->updates_on("pre_determined_button", "toggled");
    dialog->updates_on("n_entry", "changed");
    dialog->tool_load_selection(true);
}
