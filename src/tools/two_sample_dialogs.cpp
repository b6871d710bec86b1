/*
 * Two dialogs gather two ranges, their options and an output place, and start one of the engines
 * that compare two samples. obstacle() names what is still wrong with the fields, read() turns the
 * fields into specs, and run() passes these to an engine. In the dialog for means the buttons
 * decide between four engines and which fields are shown. open() comes last, once signals are
 * connected and a test is preset.
 */
#include "core/workbook/selection.h"
#include "tools/tool_dialog.h"
#include "tools/tools.h"
#include "tools/two_sample_tests.h"
#include "widgets/dialog.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>

namespace
{
// What both dialogs ask for.
struct TwoSampleDialog : ToolDialogState {
    const char *obstacle() override;
    std::shared_ptr<TwoSampleSpecs> read() const;
    void open();
    void load_samples();
};

struct VarianceTestDialog : TwoSampleDialog {
    void run() override { (void)run_engine(read(), analysis_tool_ftest_engine); }
};

struct MeanTestsDialog : TwoSampleDialog {
    const char *obstacle() override;
    void run() override;
    void preset(TTestType test);
    void show_fields(); // that the chosen test needs
    void keep_size();
    TTestType test() const;
};
} // namespace

const char *TwoSampleDialog::obstacle()
{
    const char *const complaints[] = {_("The range of variable 1 is invalid."),
                                      _("The range of variable 2 is invalid.")};
    for (const int i : {0, 1}) {
        QdlExprEntry *entry = i ? input_entry_2 : input_entry;
        if (const char *text = range_obstacle(entry, complaints[i]))
            return text;
        // Labels take the first cell of a range, so a single cell would leave two_sample_values()
        // no values.
        if (is_active("labels_button") && range_is_singleton(&range_in(entry)->range))
            return _("There are no values beside the labels.");
    }
    if (!is_fraction("one_alpha"))
        return _("The alpha value should be a number between 0 and 1.");
    return output_obstacle();
}

// Follows both range pointers without a test, so obstacle() must have accepted the entries before.
std::shared_ptr<TwoSampleSpecs> TwoSampleDialog::read() const
{
    auto specs = std::make_shared<TwoSampleSpecs>();
    specs->variables = {*range_in(input_entry), *range_in(input_entry_2)};
    specs->labels = is_active("labels_button");
    specs->alpha = number("one_alpha");
    return specs;
}

// load_samples() comes last, so that two samples found in the selection replace what
// tool_load_selection() put into the entries.
void TwoSampleDialog::open()
{
    fraction_field("one_alpha", 0.05);
    qdl_dao_set_put(gdao, true, true);
    tool_load_selection(false);
    load_samples();
}

// Two selected columns, or ranges, are one sample each.
void TwoSampleDialog::load_samples()
{
    std::vector<Range> samples;
    selection_foreach_range(wb_control_cur_sheet_view(wbcg), true, [&](SheetView *, const Range *r) {
        samples.push_back(*r);
        return true;
    });
    // A1:B10 becomes A1:A10 and B1:B10, and A1:J2 becomes A1:J1 and A2:J2. A block of 2 by 2 could
    // be meant either way and stays whole.
    if (samples.size() == 1) {
        const Range both = samples.front();
        if (range_width(&both) == 2 && range_height(&both) > 2)
            samples = {{both.start, {both.start.col, both.end.row}}, {{both.end.col, both.start.row}, both.end}};
        else if (range_height(&both) == 2 && range_width(&both) > 2)
            samples = {{both.start, {both.end.col, both.start.row}}, {{both.start.col, both.end.row}, both.end}};
    }
    if (samples.size() != 2)
        return;
    qdl_expr_entry_load_from_range(input_entry, sheet, &samples[0]);
    qdl_expr_entry_load_from_range(input_entry_2, sheet, &samples[1]);
}

void dialog_ftest_tool(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    auto *dialog = dialog_tool_new<VarianceTestDialog>(
        wbcg, sheet, {"analysistools-ftest-dialog", "variance-tests.ui", "VarianceTests", "sect-analysis-statistical"},
        QDL_EE_SINGLE_RANGE);
    if (dialog)
        dialog->open();
}

// ---- Tests of means

TTestType MeanTestsDialog::test() const
{
    // The order matters, as hidden buttons keep their state: a paired test is paired even while
    // known-button is still active behind it.
    return is_active("paired-button")  ? TTEST_PAIRED
           : is_active("known-button") ? TTEST_ZTEST
           : is_active("equal-button") ? TTEST_UNPAIRED_EQUALVARIANCES
                                       : TTEST_UNPAIRED_UNEQUALVARIANCES;
}

// Asks in the order of test(): paired, known, equal. It stops where the answer is settled, so a
// z-test leaves equal-button and unequal-button as they were.
void MeanTestsDialog::preset(TTestType test)
{
    set_active(test == TTEST_PAIRED ? "paired-button" : "unpaired-button", true);
    if (test == TTEST_PAIRED)
        return;
    set_active(test == TTEST_ZTEST ? "known-button" : "unknown-button", true);
    if (test != TTEST_ZTEST)
        set_active(test == TTEST_UNPAIRED_EQUALVARIANCES ? "equal-button" : "unequal-button", true);
}

void MeanTestsDialog::show_fields()
{
    const TTestType chosen = test();
    const auto show = [&](bool shown, std::initializer_list<const char *> ids) {
        for (const char *id : ids)
            set_shown(id, shown);
    };
    show(chosen != TTEST_PAIRED, {"varianceknown-label", "known-button", "unknown-button"});
    show(chosen != TTEST_PAIRED && chosen != TTEST_ZTEST, {"varianceequal-label", "equal-button", "unequal-button"});
    show(chosen == TTEST_ZTEST, {"var1_variance-label", "var1-variance", "var2_variance-label", "var2-variance"});
    update_sensitivity();
}

// The dialog stays as it is while fields come and go.
void MeanTestsDialog::keep_size()
{
    GtkWidget *table = widget("options-table");
    gtk_widget_show_all(table);
    GtkRequisition size = {0, 0};
    // Unequal variances need the same fields as equal ones, so three tests cover the layouts.
    // show_fields() is called here because "toggled" comes only when a button changes, and the
    // first preset may find its button active already.
    for (const TTestType test : {TTEST_PAIRED, TTEST_UNPAIRED_EQUALVARIANCES, TTEST_ZTEST}) {
        preset(test);
        show_fields();
        GtkRequisition needed;
        gtk_widget_get_preferred_size(table, nullptr, &needed);
        size = {std::max(size.width, needed.width), std::max(size.height, needed.height)};
    }
    // Set after the loop, since a request would count in the sizes measured there. It is a
    // minimum, so hiding fields later doesn't shrink the table.
    gtk_widget_set_size_request(table, size.width, size.height);
}

const char *MeanTestsDialog::obstacle()
{
    if (std::isnan(number("meandiff")))
        return _("The difference of the means should be a number.");
    return TwoSampleDialog::obstacle();
}

void MeanTestsDialog::run()
{
    const std::shared_ptr<TwoSampleSpecs> specs = read();
    specs->mean_diff = number("meandiff");
    const char *const fields[] = {"var1-variance", "var2-variance"};
    const char *const complaints[] = {_("Please enter a valid\npopulation variance for variable 1."),
                                      _("Please enter a valid\npopulation variance for variable 2.")};
    for (const int i : {0, 1}) {
        specs->known_variances[i] = number(fields[i]);
        // Written as a negation so that NaN is refused too; it would pass a test for <= 0. The
        // other tests ignore these two numbers.
        if (test() == TTEST_ZTEST && !(specs->known_variances[i] > 0)) {
            field_complain(widget(fields[i]), complaints[i]);
            return;
        }
    }
    // In the order of TTestType from TTEST_PAIRED on: paired, equal, unequal, z. A change to
    // either order must be made in both.
    const AnalysisEngine engines[] = {analysis_tool_ttest_paired_engine, analysis_tool_ttest_eqvar_engine,
                                      analysis_tool_ttest_neqvar_engine, analysis_tool_ztest_engine};
    (void)run_engine(specs, engines[test() - TTEST_PAIRED]);
}

void dialog_ttest_tool(WorkbookControlGUI *wbcg, Sheet *sheet, TTestType test)
{
    static const char KEY[] = "analysistools-ttest-dialog";
    if (GtkWindow *open = quadrel_dialog_raise_if_exists(wbcg_toplevel(wbcg), KEY)) {
        static_cast<MeanTestsDialog *>(g_object_get_data(G_OBJECT(open), KEY))->preset(test);
        return;
    }
    auto *dialog = dialog_tool_new<MeanTestsDialog>(
        wbcg, sheet, {KEY, "mean-tests.ui", "MeanTests", "sect-analysis-statistical"}, QDL_EE_SINGLE_RANGE);
    if (!dialog)
        return;
    // Lets a later call find the dialog from its window. The window doesn't own it, as no destroy
    // function is given.
    g_object_set_data(G_OBJECT(dialog->dialog), KEY, dialog);
    // One button of each pair is enough, because "toggled" comes both when it is set and when it
    // is released.
    for (const char *id : {"paired-button", "known-button", "equal-button"})
        dialog->on<&MeanTestsDialog::show_fields>(dialog->widget(id), "toggled");
    dialog->updates_on("meandiff", "changed");
    // keep_size() leaves the z-test chosen, so the wanted test is preset after it. The handlers
    // must be connected by then, for preset() itself doesn't update the fields.
    dialog->keep_size();
    dialog->preset(test);
    dialog->open();
}
