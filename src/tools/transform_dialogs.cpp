/*
 * Opens the dialogs for moving averages, exponential smoothing, ranks and Fourier series, and
 * turns their entries into parameters for the engines. Each public function names its window and
 * calls open, which builds the dialog, proposes a value where there is one and loads the
 * selection. In a dialog, obstacle tells what keeps it from running, while run reads the widgets
 * afresh into new specs and hands these to the engine.
 */
#include "tools/tool_dialog.h"
#include "tools/tools.h"
#include "tools/transforms.h"

#include <glib/gi18n-lib.h>

#include <optional>

template <class Dialog>
static void open(WorkbookControlGUI *wbcg, Sheet *sheet, const WindowDialogKind &kind,
                 const char *number_entry = nullptr, std::optional<double> proposed = {})
{
    auto *dialog = dialog_tool_new<Dialog>(wbcg, sheet, kind);
    // Without a new dialog there is nothing left to prepare.
    if (!dialog)
        return;
    // Comes before the entry is watched, so that filling it in doesn't count as a change. A
    // proposed value needs the name of its entry with it.
    if (proposed) // as the country writes it
        float_to_entry(GTK_ENTRY(dialog->widget(number_entry)), *proposed);
    if (number_entry)
        dialog->updates_on(number_entry, "changed");
    qdl_dao_set_put(dialog->gdao, false, false);
    dialog->tool_load_selection(true);
}

namespace
{

struct AverageDialog : ToolDialogState {
    int interval(bool update) const
    {
        int number;
        entry_to_int(GTK_ENTRY(widget("interval-entry")), &number, update);
        return number;
    }
    const char *obstacle() override
    {
        // The first complaint wins: the input, then the interval, then the output. Null means that
        // nothing is in the way.
        const char *text = input_obstacle();
        return text                  ? text
               : interval(false) < 1 ? _("The interval must be a whole number of at least 1.")
                                     : output_obstacle();
    }
    void run() override
    {
        // The engine receives the specs as an untyped pointer and casts them back, so the type
        // made here must be the one it expects.
        auto specs = std::make_shared<MovingAverageToolSpecs>();
        read_input(*specs);
        specs->interval = interval(true);
        specs->std_errors = is_active("std_errors_button");
        (void)run_engine(specs, analysis_tool_moving_average_engine);
    }
};

struct SmoothingDialog : ToolDialogState {
    double damping(bool update) const // -1: no number
    {
        double number;
        // A true result means that the text is no number; -1 lies outside the allowed range, so
        // that obstacle refuses it with the same message.
        return entry_to_float_with_format(GTK_ENTRY(widget("damping-fact-entry")), &number, update, nullptr) ? -1
                                                                                                             : number;
    }
    const char *obstacle() override
    {
        const char *text = input_obstacle();
        const double factor = damping(false);
        return text                       ? text
               : factor < 0 || factor > 1 ? _("The damping factor must lie between 0 and 1.")
                                          : output_obstacle();
    }
    void run() override
    {
        auto specs = std::make_shared<ExpSmoothingToolSpecs>();
        read_input(*specs);
        specs->damp_fact = damping(true);
        specs->std_errors = is_active("std_errors_button");
        (void)run_engine(specs, analysis_tool_exponential_smoothing_engine);
    }
};

// Has no number of its own to check, so the inherited obstacle serves, as in the Fourier dialog.
struct RankingDialog : ToolDialogState {
    void run() override
    {
        auto specs = std::make_shared<RankingToolSpecs>();
        read_input(*specs);
        specs->av_ties = is_active("rank_button");
        (void)run_engine(specs, analysis_tool_ranking_engine);
    }
};

struct FourierDialog : ToolDialogState {
    void run() override
    {
        auto specs = std::make_shared<FourierToolSpecs>();
        read_input(*specs);
        specs->inverse = is_active("inverse_button");
        (void)run_engine(specs, analysis_tool_fourier_engine);
    }
};

} // namespace

void dialog_average_tool(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    open<AverageDialog>(
        wbcg, sheet,
        {"analysistools-moving-average-dialog", "moving-averages.ui", "MovAverages", "sect-analysis-statistical"},
        "interval-entry");
}

void dialog_exp_smoothing_tool(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    open<SmoothingDialog>(
        wbcg, sheet,
        {"analysistools-exp-smoothing-dialog", "exp-smoothing.ui", "ExpSmoothing", "sect-analysis-statistical"},
        "damping-fact-entry", 0.2);
}

void dialog_ranking_tool(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    open<RankingDialog>(
        wbcg, sheet,
        {"analysistools-rank-percentile-dialog", "rank.ui", "RankPercentile", "sect-analysis-statistical"});
}

void dialog_fourier_tool(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    open<FourierDialog>(
        wbcg, sheet,
        {"analysistools-fourier-dialog", "fourier-analysis.ui", "FourierAnalysis", "sect-analysis-statistical"});
}
