/*
 * Asks for a period or a sample size and for the number of samples, then runs the sampling engine.
 * The periodic button decides which of two fields counts, and size_field() makes that choice for
 * both obstacle() and run(), so the field that is checked is also the one that is read.
 */
#include "tools/sampling.h"
#include "tools/tool_dialog.h"
#include "tools/tools.h"

#include <glib/gi18n-lib.h>

namespace
{
struct SamplingDialog : ToolDialogState {
    const char *size_field() const { return is_active("periodic-button") ? "period-entry" : "random-entry"; }
    const char *obstacle() override;
    void run() override;
    void show_fields();
};
} // namespace

void SamplingDialog::show_fields()
{
    const bool is_periodic = is_active("periodic-button");
    for (const char *id : {"period-label", "period-entry"})
        set_shown(id, is_periodic);
    for (const char *id : {"random-label", "random-entry"})
        set_shown(id, !is_periodic);
    // The other field counts now, so what was in order before the switch may be an obstacle after
    // it, and the reverse.
    update_sensitivity();
}

const char *SamplingDialog::obstacle()
{
    if (const char *text = input_obstacle())
        return text;
    // A count of 0 stands for an entry that cannot be used, which also keeps the engine from
    // dividing by 0.
    if (!count(size_field()))
        return is_active("periodic-button") ? _("The period should be a positive integer.")
                                            : _("The sample size should be a positive integer.");
    if (!count("number-entry"))
        return _("The number of samples should be a positive integer.");
    return output_obstacle();
}

void SamplingDialog::run()
{
    auto specs = std::make_shared<SamplingToolSpecs>();
    read_input(*specs);
    specs->periodic = is_active("periodic-button");
    // The same member of the specs takes either number; `periodic` tells the engine how to read
    // it.
    specs->size = count(size_field());
    specs->number = count("number-entry");
    (void)run_engine(specs, analysis_tool_sampling_engine);
}

void dialog_sampling_tool(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    auto *dialog = dialog_tool_new<SamplingDialog>(
        wbcg, sheet, {"analysistools-sampling-dialog", "sampling.ui", "Sampling", "sect-analysis-statistical"});
    if (!dialog)
        return;
    dialog->on<&SamplingDialog::show_fields>(dialog->widget("periodic-button"), "toggled");
    for (const char *id : {"period-entry", "random-entry", "number-entry"})
        dialog->updates_on(id, "changed");
    // "toggled" comes only with a change, so the fields for the initial choice are set by hand.
    dialog->show_fields();
    qdl_dao_set_put(dialog->gdao, false, false);
    dialog->tool_load_selection(true);
}
