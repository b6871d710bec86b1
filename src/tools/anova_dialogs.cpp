/*
 * Two dialogs that collect the input for the analysis of variance, by one factor or by two. In
 * both, obstacle returns the first complaint or null, and run copies the fields into newly made
 * specs and passes them to run_engine with the matching engine. The functions at the end of each
 * section create the dialog, set its defaults and load the selection last.
 */
#include "core/formula/range_text.h"
#include "tools/anova.h"
#include "tools/tool_dialog.h"
#include "tools/tools.h"

#include <glib/gi18n-lib.h>

namespace
{
struct AnovaSingleDialog : ToolDialogState {
    const char *obstacle() override;
    void run() override;
};

struct AnovaTwoFactorDialog : ToolDialogState {
    const char *obstacle() override;
    bool seems_labelled(const GlobalRange &input) const override; // on both sides
    void run() override;
};
} // namespace

// Null means that the entry is fine, as with obstacle, so both dialogs can pass the result on.
static const char *alpha_obstacle(const ToolDialogState &dialog)
{
    return dialog.is_fraction("alpha-entry") ? nullptr : _("The alpha value should be a number between 0 and 1.");
}

// ---- One factor

const char *AnovaSingleDialog::obstacle()
{
    const char *text = input_obstacle();
    if (!text)
        text = alpha_obstacle(*this);
    return text ? text : output_obstacle();
}

void AnovaSingleDialog::run()
{
    // Shared ownership lets the specs live on after this function if the command keeps them.
    auto specs = std::make_shared<AnovaSingleToolSpecs>();
    read_input(*specs);
    specs->alpha = number("alpha-entry");
    (void)run_engine(specs, analysis_tool_anova_single_engine);
}

void dialog_anova_single_factor_tool(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    auto *dialog = dialog_tool_new<AnovaSingleDialog>(
        wbcg, sheet,
        {"analysistools-anova-single-factor-dialog", "anova-one.ui", "ANOVA", "sect-analysis-statistical"});
    if (!dialog)
        return;
    dialog->fraction_field("alpha-entry", 0.05);
    qdl_dao_set_put(dialog->gdao, true, true);
    dialog->tool_load_selection(true);
}

// ---- Two factors

const char *AnovaTwoFactorDialog::obstacle()
{
    if (!range_in(input_entry))
        return _("The input range is invalid.");
    if (const char *text = alpha_obstacle(*this))
        return text;
    // A count of zero is refused here, so run passes on a replication of at least 1.
    if (!count("replication-entry"))
        return _("The number of rows per sample should be a positive integer.");
    return output_obstacle();
}

bool AnovaTwoFactorDialog::seems_labelled(const GlobalRange &input) const
{
    // One labels setting covers both the first row and the first column, so a header on one side
    // alone isn't enough.
    return ToolDialogState::seems_labelled(input) && range_has_header(input.sheet, &input.range, false, true);
}

void AnovaTwoFactorDialog::run()
{
    auto specs = std::make_shared<AnovaTwoFactorToolSpecs>();
    // Dereferenced without a test: obstacle must have accepted the entry first.
    specs->input = *range_in(input_entry);
    specs->labels = is_active("labels_button");
    specs->alpha = number("alpha-entry");
    specs->replication = count("replication-entry");
    // The engine works on these same specs, so its error code can be read here after the run. A
    // refusal without a code gets no message from this function.
    if (refused(run_engine(specs, analysis_tool_anova_two_factor_engine)) && specs->err)
        error_in_entry(input_entry, anova_complaint(*specs).c_str());
}

void dialog_anova_two_factor_tool(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    // A single range, because the specs hold one input block whose rows and columns are the two
    // factors, not a list of variables.
    auto *dialog = dialog_tool_new<AnovaTwoFactorDialog>(
        wbcg, sheet, {"analysistools-anova-two-factor-dialog", "anova-two.ui", "ANOVA", "sect-analysis-statistical"},
        QDL_EE_SINGLE_RANGE);
    if (!dialog)
        return;
    dialog->fraction_field("alpha-entry", 0.05);
    dialog->updates_on("replication-entry", "changed");
    qdl_dao_set_put(dialog->gdao, false, false);
    dialog->tool_load_selection(false);
}
