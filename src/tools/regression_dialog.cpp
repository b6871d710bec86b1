/*
 * Collects the variables, the confidence level and the choice of a constant, and runs the
 * regression with them. The opening function sets the defaults. obstacle() names the first thing
 * that is wrong with the fields, and run() fills the specs, in which the engine also leaves the
 * reason when it refuses.
 */
#include "tools/regression_tool.h"
#include "tools/tool_dialog.h"
#include "tools/tools.h"

#include <glib/gi18n-lib.h>

namespace
{
struct RegressionDialog : ToolDialogState {
    const char *obstacle() override;
    void run() override;
};
} // namespace

const char *RegressionDialog::obstacle()
{
    if (const char *text = input_obstacle())
        return text;
    if (const char *text = range_obstacle(input_entry_2, _("The range of the dependent variable is invalid.")))
        return text;
    if (!is_fraction("confidence-entry"))
        return _("The confidence level should be between 0 and 1.");
    return output_obstacle();
}

void RegressionDialog::run()
{
    auto specs = std::make_shared<RegressionToolSpecs>();
    read_input(*specs);
    // Dereferenced without a test, so this relies on obstacle() having turned down an invalid
    // range.
    specs->y_input = *range_in(input_entry_2);
    // The field holds the confidence level and the engine wants the rest: 0.95 gives an alpha of
    // 0.05.
    specs->alpha = 1 - number("confidence-entry");
    specs->intercept = !is_active("intercept-button");
    // `err` is 0 when sizes and fit were fine but the output could not be adjusted; then nothing
    // is added here.
    if (!refused(run_engine(specs, analysis_tool_regression_engine)))
        return;
    if (specs->err == 2) // it has said why
        qdl_expr_entry_grab_focus(input_entry, true);
    else if (specs->err)
        error_in_entry(input_entry, _(regression_size_err));
}

void dialog_regression_tool(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    auto *dialog = dialog_tool_new<RegressionDialog>(
        wbcg, sheet, {"analysistools-regression-dialog", "regression.ui", "Regression", "sect-analysis-statistical"});
    if (!dialog)
        return;
    dialog->fraction_field("confidence-entry", 0.95);
    qdl_dao_set_put(dialog->gdao, false, false);
    dialog->tool_load_selection(true);
}
