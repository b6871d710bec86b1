// The dialogs of the analysis tools, which all ask alike: for one or two ranges, for what the tool wants to know, and for
// where the results go.
//
//     struct CorrelationDialog : ToolDialogState {
//         void run() override
//         {
//             auto specs = std::make_shared<AnalysisToolSpecs>();
//             read_input(*specs);
//             ... and the tool's own fields ...
//             if (refused(run_engine(specs, analysis_tool_correlation_engine))) // otherwise the dialog is gone
//                 error_in_entry(input_entry, ...);
//         }
//     };
//     void dialog_correlation_tool(WorkbookControlGUI *wbcg, Sheet *sheet)
//     {
//         auto *dialog = dialog_tool_new<CorrelationDialog>(wbcg, sheet, {"correlation-dialog", "correlation.ui", ...});
//         if (dialog)
//             dialog->tool_load_selection(true);
//     }
//
// Its layout has the parts that it needs by these names: the grid "input-table" with the label "var1-label" in its first row,
// which gets the entry for the input; the label "var2-label", in any grid, for a second range; the box "dao" for the panel of
// outputs; "ok_button" and perhaps "apply_button"; and the label "warnings", which says what keeps the tool from running. The
// buttons "labels_button" and "grouped_by_row", "grouped_by_col" and "grouped_by_area" say how the input is to be read.

#pragma once

#include "core/command/cmd_analysis.h"
#include "dialogs/window_dialog.h"
#include "tools/tool_table.h"
#include "widgets/fields.h"
#include "widgets/output_selector.h"

#include <set>

struct ToolDialogState : WindowDialog {
    QdlExprEntry *input_entry = nullptr, *input_entry_2 = nullptr;
    QdlDao *gdao = nullptr;

    // What the person must still do before the tool can run, translated; null: nothing; "": what anybody sees. It is asked after
    // every change of the ranges and the output; a tool that has more fields connects them to update_sensitivity. What is
    // missing when the dialog opens isn't held against anybody.
    virtual const char *obstacle();
    const char *output_note() const; // what nobody would expect of the results, translated, or null
    virtual void run() = 0;          // OK or Apply was pressed
    void update_sensitivity();
    void updates_on(const char *id, const char *signal)
    {
        on<&ToolDialogState::update_sensitivity>(widget(id), signal);
    }

    const char *input_obstacle() const; // about the first range alone
    // `text` where the entry holds no single range; "" as long as nobody has touched it.
    const char *range_obstacle(QdlExprEntry *entry, const char *text) const;
    const char *output_obstacle() const;
    std::vector<OwnedValue> input() const { return qdl_expr_entry_parse_as_list(input_entry, sheet); }
    void read_input(AnalysisToolSpecs &specs) const;                // and how it is grouped
    std::optional<GlobalRange> range_in(QdlExprEntry *entry) const; // where it asks for a single range

    // Numbers in fields.
    void fraction_field(const char *id, double value); // makes a spin button ask for a number between 0 and 1
    double number(const char *id) const;               // NaN when it isn't one
    bool is_fraction(const char *id) const;            // strictly between 0 and 1
    int count(const char *id) const;                   // from 1 up to the rows of a sheet; 0 when it isn't

    // Runs the engine and, but for Apply, closes the dialog. Refused: the dialog is still there, and what is wrong was told by
    // the engine, or stands in `specs`.
    Outcome run_engine(const std::shared_ptr<void> &specs, AnalysisEngine engine);
    std::shared_ptr<AnalysisOutput> parse_output() const;
    void error_in_entry(QdlExprEntry *entry, const char *text) const;
    void complain_of_overlap() const; // of results and input

    // Shows the dialog, with what is selected as the input and the output's place.
    void tool_load_selection(bool allow_multiple);
    virtual bool seems_labelled(const GlobalRange &input) const;
    void propose_labels();              // "labels_button" follows the input until somebody has pressed it
    void dialog_tool_preset_to_range(); // the results go where the selection is

    void accept(); // runs it, unless something keeps it from running by now
    void apply();
    bool stays_open = false;
    bool is_proposing = false, has_chosen_labels = false;
    std::set<const QdlExprEntry *> touched;
};

// False when there is nothing more to do, as window_dialog_load.
bool dialog_tool_init(ToolDialogState *state, WorkbookControlGUI *wbcg, Sheet *sheet, const WindowDialogKind &kind,
                      QdlExprEntryFlags flags);

// `flags`: of the first entry.
template <class Dialog>
Dialog *dialog_tool_new(WorkbookControlGUI *wbcg, Sheet *sheet, const WindowDialogKind &kind,
                        QdlExprEntryFlags flags = QdlExprEntryFlags(0))
{
    auto state = std::make_unique<Dialog>();
    return dialog_tool_init(state.get(), wbcg, sheet, kind, flags) ? state.release() : nullptr;
}
