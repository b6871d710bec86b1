/*
 * Opens the dialogs for correlation and covariance, which differ only in their window's
 * description and in the engine that open() stores. PairDialog::run() reads the input into fresh
 * parameters and passes them to that engine.
 */
#include "tools/correlation.h"
#include "tools/tool_dialog.h"
#include "tools/tools.h"

#include <glib/gi18n-lib.h>

namespace
{
struct PairDialog : ToolDialogState {
    AnalysisEngine engine = nullptr;
    void run() override;
};
} // namespace

void PairDialog::run()
{
    auto specs = std::make_shared<AnalysisToolSpecs>();
    read_input(*specs);
    // A refusal without err has another cause than the sizes of the variables, so the input field
    // isn't blamed for it.
    if (refused(run_engine(specs, engine)) && specs->err)
        error_in_entry(input_entry, tool_size_complaint(specs->err).c_str());
}

static void open(WorkbookControlGUI *wbcg, Sheet *sheet, const WindowDialogKind &kind, AnalysisEngine engine)
{
    auto *dialog = dialog_tool_new<PairDialog>(wbcg, sheet, kind);
    if (!dialog)
        return;
    // Must be set before the user can start the tool, as run() calls whatever stands here.
    dialog->engine = engine;
    qdl_dao_set_put(dialog->gdao, true, true);
    dialog->tool_load_selection(true);
}

void dialog_correlation_tool(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    open(wbcg, sheet,
         {"analysistools-correlation-dialog", "correlation.ui", "Correlation", "sect-analysis-statistical"},
         analysis_tool_correlation_engine);
}

void dialog_covariance_tool(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    open(wbcg, sheet, {"analysistools-covariance-dialog", "covariance.ui", "Covariance", "sect-analysis-statistical"},
         analysis_tool_covariance_engine);
}
