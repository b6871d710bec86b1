/*
 * Carries what the windows of the analysis tools share, from building the fields to running the
 * engine. dialog_tool_init loads the layout, adds the entries and the output panel where the
 * layout has a place for them, and connects the signals; tool_load_selection then fills the fields
 * and shows the window. Changes lead to update_sensitivity, which asks obstacle and switches the
 * buttons and the warning. OK and Apply go through accept, which asks once more, to the tool's own
 * run and from there to run_engine.
 */
#include "tools/tool_dialog.h"

#include "core/formula/range_text.h"
#include "core/workbook/selection.h"
#include "tools/tool_table.h"
#include "widgets/dialog.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>

// Answers null when the layout lacks the label, which is how a tool does without a second range.
// The rest of the code takes a null entry to mean that there is none.
static QdlExprEntry *add_entry(ToolDialogState *state, const char *label_id, QdlExprEntryFlags flags)
{
    GtkWidget *label = layout_widget(state->layout.get(), label_id);
    if (!label)
        return nullptr;
    GtkWidget *entry = qdl_expr_entry_new(state->wbcg, true);
    QdlExprEntry *gee = QDL_EXPR_ENTRY(entry);
    qdl_expr_entry_set_flags(gee, flags, QDL_EE_MASK);
    gtk_widget_set_hexpand(entry, true);
    gtk_grid_attach_next_to(GTK_GRID(gtk_widget_get_parent(label)), entry, label, GTK_POS_RIGHT, 1, 1);
    GtkWidget *text = GTK_WIDGET(qdl_expr_entry_get_entry(gee));
    gtk_label_set_mnemonic_widget(GTK_LABEL(label), text);
    qdl_setup_label_atk(label, text);
    quadrel_editable_enters(state->window(), text);
    // The order counts. The entry is marked as touched first, since range_obstacle has no words
    // for an untouched one. The labels are proposed before the update, because
    // tool_input_complaint depends on whether they are switched on.
    const auto changed = [](const QdlExprEntry *entry, ToolDialogState *state) {
        state->touched.insert(entry);
        if (entry == state->input_entry)
            state->propose_labels();
        state->update_sensitivity();
    };
    g_signal_connect_after(gee, "changed", G_CALLBACK(+changed), state);
    return gee;
}

static QdlDao *add_output(ToolDialogState *state)
{
    GtkWidget *box = layout_widget(state->layout.get(), "dao");
    if (!box)
        return nullptr;
    GtkWidget *panel = qdl_dao_new(state->wbcg, nullptr);
    gtk_box_pack_start(GTK_BOX(box), panel, true, true, 0);
    // Swapped, so the handler gets the state as its first argument and can leave out the panel.
    g_signal_connect_data(panel, "readiness-changed",
                          G_CALLBACK(+[](ToolDialogState *state) { state->update_sensitivity(); }), state, nullptr,
                          GConnectFlags(G_CONNECT_AFTER | G_CONNECT_SWAPPED));
    quadrel_editable_enters(state->window(), panel);
    return QDL_DAO(panel);
}

// The button is toggled by propose_labels as well, and is_proposing tells the two apart. Once
// somebody has chosen, has_chosen_labels stays true as long as the dialog lives.
static void labels_toggled(ToolDialogState *state)
{
    state->has_chosen_labels = state->has_chosen_labels || !state->is_proposing;
}

bool dialog_tool_init(ToolDialogState *state, WorkbookControlGUI *wbcg, Sheet *sheet, const WindowDialogKind &kind,
                      QdlExprEntryFlags flags)
{
    if (!window_dialog_load(state, wbcg, kind))
        return false;
    state->ends_with(sheet);
    state->input_entry = add_entry(state, "var1-label", flags);
    state->input_entry_2 = add_entry(state, "var2-label", QDL_EE_SINGLE_RANGE);
    state->gdao = add_output(state);
    state->clicked<&ToolDialogState::accept>("ok_button");
    if (layout_widget(state->layout.get(), "apply_button"))
        state->clicked<&ToolDialogState::apply>("apply_button");
    for (const char *id : {"labels_button", "grouped_by_row", "grouped_by_col", "grouped_by_area"})
        if (layout_widget(state->layout.get(), id))
            state->updates_on(id, "toggled");
    // Another grouping looks for labels along another edge, so the guess is made anew. If that
    // flips "labels_button", the button's own signal brings update_sensitivity round again; it
    // does no harm that the grouping's update was connected earlier.
    for (const char *id : {"grouped_by_row", "grouped_by_col", "grouped_by_area"})
        if (layout_widget(state->layout.get(), id))
            state->on<&ToolDialogState::propose_labels>(state->widget(id), "toggled");
    if (GtkWidget *labels = layout_widget(state->layout.get(), "labels_button"))
        g_signal_connect_swapped(labels, "toggled", G_CALLBACK(labels_toggled), state);
    return true;
}

// ---- What is missing

const char *ToolDialogState::input_obstacle() const
{
    AnalysisToolSpecs specs;
    read_input(specs);
    return tool_input_complaint(specs);
}

const char *ToolDialogState::range_obstacle(QdlExprEntry *entry, const char *text) const
{
    // Both texts keep the tool from running, as neither is null; "" merely does so without a
    // warning.
    return range_in(entry) ? nullptr : touched.contains(entry) ? text : "";
}

const char *ToolDialogState::output_obstacle() const
{
    return gdao && !qdl_dao_is_ready(gdao) ? _("The output specification is invalid.") : nullptr;
}

const char *ToolDialogState::obstacle()
{
    // The output is asked about only when the input gives null: "" is an obstacle too and ends the
    // search.
    const char *text = input_obstacle();
    return text ? text : output_obstacle();
}

// Formulas can't leave out what a filter hides.
const char *ToolDialogState::output_note() const
{
    // Concerns the case in which tool_adjust_formulas turns formulas off: they were asked for, but
    // a filter hides rows in one of the ranges.
    AnalysisOutput output;
    if (!gdao || !qdl_dao_get_data(gdao, &output) || !output.put_formulas)
        return nullptr;
    for (QdlExprEntry *entry : {input_entry, input_entry_2})
        if (entry &&
            std::ranges::any_of(tool_input(qdl_expr_entry_parse_as_list(entry, sheet), sheet), tool_has_filtered_rows))
            return _("A filter hides rows of the input. The results stay as they are now, as values.");
    return nullptr;
}

// An obstacle greys the buttons even while it has no words to show. Its words wait until the
// window is visible, whereas a note appears without greying anything.
void ToolDialogState::update_sensitivity()
{
    const char *text = obstacle();
    const char *words = !text ? output_note() : gtk_widget_get_visible(dialog) ? text : nullptr;
    const bool warns = words && *words;
    gtk_label_set_text(GTK_LABEL(widget("warnings")), warns ? words : "");
    set_shown("warnings", warns); // words that aren't there take no room
    for (const char *id : {"ok_button", "apply_button"})
        if (GtkWidget *button = layout_widget(layout.get(), id))
            gtk_widget_set_sensitive(button, !text);
}

// ---- Reading and running

void ToolDialogState::read_input(AnalysisToolSpecs &specs) const
{
    specs.input = tool_input(input(), sheet);
    // The number goes into group_by unchanged, so the order of these names has to agree with the
    // GROUP_BY constants. A negative one leaves group_by as it was.
    const int group = quadrel_glade_group_value(layout.get(), {"grouped_by_row", "grouped_by_col", "grouped_by_area"});
    if (group >= 0)
        specs.group_by = group;
    specs.labels = layout_widget(layout.get(), "labels_button") && is_active("labels_button");
}

std::optional<GlobalRange> ToolDialogState::range_in(QdlExprEntry *entry) const
{
    // Because tool_input filters the list, a range across several sheets counts as none. Two
    // ranges give nothing, just as none does.
    const std::vector<GlobalRange> ranges = tool_input(qdl_expr_entry_parse_as_list(entry, sheet), sheet);
    return ranges.size() == 1 ? std::optional(ranges.front()) : std::nullopt;
}

void ToolDialogState::fraction_field(const char *id, double value)
{
    auto *spin = GTK_SPIN_BUTTON(widget(id));
    gtk_spin_button_configure(spin, gtk_adjustment_new(value, 0, 1, 0.01, 0.1, 0), 0, 6);
    // It takes what every other field takes, "5%" too, and shows no more digits than there are.
    g_signal_connect(spin, "input", G_CALLBACK(+[](GtkEntry *entry, double *number) -> int {
                         // TRUE tells GTK that the number has been set; FALSE would make it read
                         // the text by itself.
                         return entry_to_float_with_format(entry, number, false, nullptr) ? GTK_INPUT_ERROR : TRUE;
                     }),
                     nullptr);
    g_signal_connect(spin, "output", G_CALLBACK(+[](GtkSpinButton *spin) -> gboolean {
                         float_to_entry(GTK_ENTRY(spin),
                                        gtk_adjustment_get_value(gtk_spin_button_get_adjustment(spin)));
                         // Answering true keeps GTK from writing its own text with six digits, so
                         // 0.05 doesn't turn into 0.050000.
                         return true;
                     }),
                     nullptr);
    // Set again now that the output handler is connected, so that the first text comes from it
    // too.
    gtk_spin_button_set_value(spin, value);
    gtk_entry_set_width_chars(GTK_ENTRY(spin), 6);
    updates_on(id, "changed");
}

double ToolDialogState::number(const char *id) const
{
    double number;
    return entry_to_float_with_format(GTK_ENTRY(widget(id)), &number, false, nullptr) ? NAN : number;
}

bool ToolDialogState::is_fraction(const char *id) const
{
    // A text that is no number gives NaN, for which both comparisons are false. The ends fail as
    // well, although the spin button itself lets 0 and 1 through.
    return number(id) > 0 && number(id) < 1;
}

int ToolDialogState::count(const char *id) const
{
    int count;
    entry_to_int(GTK_ENTRY(widget(id)), &count, false);
    return count >= 1 && count <= SHEET_MAX_ROWS ? count : 0;
}

std::shared_ptr<AnalysisOutput> ToolDialogState::parse_output() const
{
    auto dao = std::make_shared<AnalysisOutput>();
    if (gdao)
        qdl_dao_get_data(gdao, dao.get());
    // The question is put over this window, so `ask` can be used only as long as the dialog lives.
    dao->ask = [this](const char *question) { return quadrel_dialog_question_yes_no(window(), question, false); };
    // Results that go in place lie on the input, so their range comes from the input entry and not
    // from the panel.
    if (dao->kind == DAO_IN_PLACE)
        if (const OwnedValue range{qdl_expr_entry_parse_as_value(input_entry, sheet)})
            dao_load_from_value(dao.get(), range.get());
    return dao;
}

Outcome ToolDialogState::run_engine(const std::shared_ptr<void> &specs, AnalysisEngine engine)
{
    const std::shared_ptr<AnalysisOutput> dao = parse_output();
    // A refusal with dao->done set is treated like a success. Otherwise the dialog stays, and an
    // overlap is pointed out at the output's entry.
    if (refused(cmd_analysis_tool(wbcg, dao, specs, engine)) && !dao->done) {
        if (dao->covers_input)
            complain_of_overlap();
        return Outcome::REFUSED;
    }
    // After close a caller must not touch the dialog any more, which is why run may go on using it
    // only after REFUSED.
    if (!stays_open)
        close();
    return Outcome::DONE;
}

// A sheet that a field names may be gone since.
void ToolDialogState::accept()
{
    update_sensitivity();
    // The button has just been set from a fresh obstacle, so its state is the answer, for Apply
    // too.
    if (gtk_widget_get_sensitive(widget("ok_button")))
        run();
}

void ToolDialogState::apply()
{
    // Holds for this one run: run_engine reads it before accept returns.
    stays_open = true;
    accept();
    stays_open = false;
}

void ToolDialogState::error_in_entry(QdlExprEntry *entry, const char *text) const
{
    field_complain(GTK_WIDGET(qdl_expr_entry_get_entry(entry)), text);
    qdl_expr_entry_grab_focus(entry, true);
}

void ToolDialogState::complain_of_overlap() const
{
    error_in_entry(gdao->output_entry, _(tool_overlap_err));
}

// ---- What is selected

bool ToolDialogState::seems_labelled(const GlobalRange &input) const
{
    // By row, the labels are looked for in the first column, otherwise in the first row; a layout
    // without the grouping buttons counts as the latter.
    const bool by_row = layout_widget(layout.get(), "grouped_by_row") && is_active("grouped_by_row");
    return range_has_header(input.sheet, &input.range, !by_row, true);
}

void ToolDialogState::propose_labels()
{
    if (has_chosen_labels || !layout_widget(layout.get(), "labels_button"))
        return;
    const std::vector<GlobalRange> parts = tool_filled_part(tool_input(input(), sheet));
    if (parts.empty())
        return;
    // set_active emits "toggled" before it returns, and labels_toggled would take the guess for
    // somebody's choice without this. One range that seems labelled is enough to switch the button
    // on.
    is_proposing = true;
    set_active("labels_button", std::ranges::any_of(parts, [&](const GlobalRange &r) { return seems_labelled(r); }));
    is_proposing = false;
}

void ToolDialogState::tool_load_selection(bool allow_multiple)
{
    SheetView *sv = wb_control_cur_sheet_view(wbcg);
    if (const Range *first = selection_first_range(sv, nullptr, nullptr)) {
        if (allow_multiple)
            qdl_expr_entry_load_from_text(input_entry, selection_to_string(sv, true).c_str());
        else
            qdl_expr_entry_load_from_range(input_entry, sheet, first);
        if (gdao)
            qdl_dao_load_range(gdao, first);
        propose_labels();
    }
    // Comes before show, so that what is missing at the start greys the buttons without a
    // reproach.
    update_sensitivity();
    show();
    qdl_expr_entry_grab_focus(input_entry, false);
}

void ToolDialogState::dialog_tool_preset_to_range()
{
    g_return_if_fail(gdao != nullptr);
    if (const Range *first = selection_first_range(wb_control_cur_sheet_view(wbcg), nullptr, nullptr))
        qdl_dao_load_range(gdao, first);
    qdl_dao_focus_output_range(gdao);
    if (GtkWidget *notebook = layout_widget(layout.get(), "notebook1"))
        gtk_notebook_set_current_page(GTK_NOTEBOOK(notebook), 0);
}
