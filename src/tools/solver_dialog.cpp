/*
 * Lets the user set up a linear programme in a dialog, solves it and reports the outcome, with the
 * sheet's solver parameters as the stored model. dialog_solver builds the fields, fills them from
 * those parameters and then connects the signals. The rows of the constraint list point into
 * `constraints`, and the list, not that vector, says which constraints count. In solve,
 * read_parameters checks and stores the fields, solver works on the sheet, and report shows the
 * result. Runs that find an optimum leave the replaced cells in `before`, from which the
 * destructor makes one command or restores the old contents.
 */
#include "base/text.h"
#include "core/command/cmd_what_if.h"
#include "core/command/command.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/sheet_update.h"
#include "core/value/cell_name.h"
#include "core/workbook/hidden_sheet.h"
#include "core/workbook/workbook.h"
#include "dialogs/window_dialog.h"
#include "tools/busy.h"
#include "tools/entry_range.h"
#include "core/sheet/replaced_cells.h"
#include "tools/solver.h"
#include "tools/tools.h"
#include "widgets/dialog.h"
#include "widgets/fields.h"
#include "widgets/unaccepted.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <tuple>

namespace
{

enum ConstraintColumn { TEXT, NUMBER }; // the number is its place in `constraints`

struct SolverDialog : WindowDialog {
    // Null until build_fields has made them, so nothing that reads the fields may run before that.
    QdlExprEntry *target = nullptr, *inputs = nullptr, *left = nullptr, *right = nullptr;
    // Once show_parameters has filled it, entries are only appended. Changing or removing a row
    // leaves the old entry in place, because the other rows hold their numbers as places in this
    // vector.
    std::vector<SolverConstraint> constraints; // all that were ever listed
    std::vector<ReplacedCells> before;         // what each run that found a solution replaced, the newest first
    // Cleared by cancel alone, so closing the dialog in another way keeps the solution.
    bool keeps_change = true;

    ~SolverDialog() override;
    void show_parameters();
    void show_message(GtkMessageType type, const std::string &text);

    void model_changed();
    void constraint_edited();
    void row_selected();
    void add();
    void change();
    void remove();
    bool take_typed();

    void solve();
    void cancel();

    GtkTreeView *list() const { return GTK_TREE_VIEW(widget("constraint_list")); }
    GtkListStore *store() const { return GTK_LIST_STORE(gtk_tree_view_get_model(list())); }
    bool selected(GtkTreeIter *iter) const
    {
        return gtk_tree_selection_get_selected(gtk_tree_view_get_selection(list()), nullptr, iter);
    }
    int model() const
    {
        // The result is cast to SolverModelType and compared with its values, so the buttons must
        // be named in the order of that enum.
        return quadrel_glade_group_value(layout.get(), {"lp_model_button", "qp_model_button", "nlp_model_button"});
    }
    SolverConstraintType type() const
    {
        // The rows of the menu must stand in the order of SolverConstraintType. With no row active
        // GTK answers -1, which is why build_fields selects one before anything asks.
        return SolverConstraintType(gtk_combo_box_get_active(GTK_COMBO_BOX(widget("type_menu"))));
    }
    std::optional<SolverConstraint> typed_constraint() const;
    std::vector<SolverConstraint> listed_constraints() const;
    void store_constraint(GtkTreeIter *iter);
    bool read_parameters();
    void read_options();
    void keep_model();
    // Set after the dialog has been filled and again in each run whose parameters were accepted.
    void guard_model()
    {
        dialog_guard_fields(window(), [this] { keep_model(); });
    }
    void report(const SolverResults &results, const std::string &error);
    void put_back(const std::vector<OwnedRegion> &contents);
};

// The rows of lp_algorithm and qp_algorithm.
constexpr struct {
    // Shown translated, and read_options finds the chosen engine by comparing the translated text.
    // Two engines of one model therefore need names that differ in every language.
    const char *name;
    int algorithm;
    SolverModelType model;
} engines[] = {{N_("Simplex (LP Solve 5.0)"), 0, SOLVER_LP},
               {N_("Revised Simplex (GLPK 4.5)"), 1, SOLVER_LP},
               {N_("< Not available >"), 2, SOLVER_QP}};

// clang-format off
constexpr std::pair<const char *, bool SolverParameters::*> switches[] = {
    {"non_neg_button", &SolverParameters::assume_non_negative},
    {"all_int_button", &SolverParameters::assume_discrete},
    {"autoscale_button", &SolverParameters::automatic_scaling},
    {"answer", &SolverParameters::answer_report},
    {"sensitivity", &SolverParameters::sensitivity_report},
    {"limits", &SolverParameters::limits_report},
    {"performance", &SolverParameters::performance_report},
    {"program", &SolverParameters::program_report},
    {"optimal_scenario", &SolverParameters::add_scenario},
};
// clang-format on

} // namespace

// ---- What happened

void SolverDialog::show_message(GtkMessageType type, const std::string &text)
{
    gtk_info_bar_set_message_type(GTK_INFO_BAR(widget("message")), type);
    gtk_label_set_text(GTK_LABEL(widget("message_text")), text.c_str());
    // An empty text hides the bar, which is how solve and model_changed clear an earlier message.
    set_shown("message", !text.empty());
}

// ---- Constraints

// None while the fields don't make one.
std::optional<SolverConstraint> SolverDialog::typed_constraint() const
{
    // The left side sets the size, and a right side must match it and be a single row or column.
    // A1:A3 against C1:C3 gives 3 rows and 1 column; A1:B2 against C1:D2 gives none, though A1:B2
    // alone will do for Int or Bool.
    const std::optional<GlobalRange> l = entry_range(left, sheet);
    if (!l)
        return {};
    const Range &cells = l->range;
    SolverConstraint c = {cells.start, {0, 0}, range_height(&cells), range_width(&cells), type(), {}};
    if (solver_has_right_side(c.type)) {
        const std::optional<GlobalRange> r = entry_range(right, sheet);
        if (!r || (c.rows > 1 && c.cols > 1) || range_height(&r->range) != c.rows || range_width(&r->range) != c.cols)
            return {};
        c.rhs = r->range.start;
    }
    // The columns go before the rows here, the other way round than in the initializer above.
    c.str = write_constraint_str(c.lhs.col, c.lhs.row, c.rhs.col, c.rhs.row, c.type, c.cols, c.rows);
    return c;
}

std::vector<SolverConstraint> SolverDialog::listed_constraints() const
{
    // Walking the rows rather than `constraints` leaves out entries that were replaced or removed,
    // and gives the order the user sees.
    std::vector<SolverConstraint> listed;
    GtkTreeModel *rows = GTK_TREE_MODEL(store());
    GtkTreeIter iter;
    for (bool more = gtk_tree_model_get_iter_first(rows, &iter); more; more = gtk_tree_model_iter_next(rows, &iter)) {
        int number;
        gtk_tree_model_get(rows, &iter, NUMBER, &number, -1);
        listed.push_back(constraints[size_t(number)]);
    }
    return listed;
}

void SolverDialog::constraint_edited()
{
    GtkTreeIter iter;
    const bool can_add = typed_constraint().has_value(), is_selected = selected(&iter);
    if (can_add)
        field_complain(GTK_WIDGET(right), nullptr); // the other side may have been changed to fit
    gtk_widget_set_sensitive(widget("add_button"), can_add);
    gtk_widget_set_sensitive(widget("change_button"), can_add && is_selected);
    gtk_widget_set_sensitive(widget("delete_button"), is_selected);
    // Int and Bool have no right side. Text left in the disabled field does no harm to the
    // constraint, since typed_constraint doesn't read it for these types.
    for (GtkWidget *part : {GTK_WIDGET(right), widget("rhs_label")})
        gtk_widget_set_sensitive(part, solver_has_right_side(type()));
}

void SolverDialog::row_selected()
{
    if (GtkTreeIter iter; selected(&iter)) {
        int number;
        gtk_tree_model_get(GTK_TREE_MODEL(store()), &iter, NUMBER, &number, -1);
        const SolverConstraint c = constraints[size_t(number)];
        const auto cells = [&](const CellPos &start) {
            // The stored sizes count cells, hence the -1: 3 rows and 1 column from B2 end at B4.
            const Range range = {start, {start.col + c.cols - 1, start.row + c.rows - 1}};
            return range_name(&range);
        };
        qdl_expr_entry_load_from_text(left, cells(c.lhs));
        qdl_expr_entry_load_from_text(right, solver_has_right_side(c.type) ? cells(c.rhs) : "");
        gtk_combo_box_set_active(GTK_COMBO_BOX(widget("type_menu")), c.type);
    }
    // Needed without a selection, too: the buttons for changing and deleting must then become
    // insensitive.
    constraint_edited();
}

void SolverDialog::store_constraint(GtkTreeIter *iter)
{
    // The fields must make a constraint here, as the result is dereferenced untested. add tests
    // it, take_typed has done so before calling change, and the change button is sensitive only
    // while there is one.
    constraints.push_back(*typed_constraint());
    // The new entry is the last one, so with three entries before, the row gets number 3. In a
    // change the row moves on to the new entry and its old one is no longer listed.
    gtk_list_store_set(store(), iter, TEXT, constraints.back().str.c_str(), NUMBER, int(constraints.size()) - 1, -1);
}

void SolverDialog::add()
{
    // Enter in either field also leads here, whatever the state of the add button, so the test
    // can't be left to constraint_edited.
    if (!typed_constraint() || entry_is_elsewhere(left, sheet) || entry_is_elsewhere(right, sheet))
        return;
    GtkTreeIter iter;
    gtk_list_store_append(store(), &iter);
    store_constraint(&iter);
    // This sets off row_selected, which loads the fields again from the stored constraint.
    // take_typed then finds it in the list and doesn't add it twice.
    gtk_tree_selection_select_iter(gtk_tree_view_get_selection(list()), &iter);
}

void SolverDialog::change()
{
    if (GtkTreeIter iter; selected(&iter) && !entry_is_elsewhere(left, sheet) && !entry_is_elsewhere(right, sheet))
        store_constraint(&iter);
}

void SolverDialog::remove()
{
    if (GtkTreeIter iter; selected(&iter)) {
        qdl_expr_entry_load_from_text(left, ""); // else the constraint would count as typed
        qdl_expr_entry_load_from_text(right, "");
        gtk_list_store_remove(store(), &iter);
    }
}

// A constraint that was typed and not added counts, too. It takes the place of the selected one where that has the same cells and
// either the same kind or the same limit. False after saying what it lacks.
bool SolverDialog::take_typed()
{
    // For Int and Bool the right field doesn't count, so text left in it neither makes a
    // constraint nor asks for a complaint.
    const bool has_right = solver_has_right_side(type());
    if (qdl_expr_entry_is_blank(left) && (!has_right || qdl_expr_entry_is_blank(right)))
        return true;
    const std::optional<SolverConstraint> typed = typed_constraint();
    if (!typed) {
        // The left field gets the complaint unless it holds a range. With A1:A3 on the left and
        // C1:C2 on the right, the right one gets it.
        const bool is_right = entry_range(left, sheet) && has_right;
        field_complain(GTK_WIDGET(qdl_expr_entry_get_entry(is_right ? right : left)),
                       is_right ? _("Choose as many cells as on the left side, or clear both fields.")
                                : _("Choose the cells of this constraint, or clear its fields."));
        return false;
    }
    if (entry_is_elsewhere(left, sheet) || (has_right && entry_is_elsewhere(right, sheet)))
        return false;
    // Selecting a row copies it into the fields, so a selection that wasn't edited ends here
    // without a change.
    const std::vector<SolverConstraint> listed = listed_constraints();
    if (std::ranges::count(listed, *typed))
        return true;
    GtkTreeIter iter;
    // Stays -1 without a selection, and the typed constraint is then added.
    int number = -1;
    if (selected(&iter))
        gtk_tree_model_get(GTK_TREE_MODEL(store()), &iter, NUMBER, &number, -1);
    // With A1:A3 <= C1:C3 selected, both A1:A3 >= C1:C3 and A1:A3 <= D1:D3 take its place. A1:A3
    // >= D1:D3 differs in kind and limit and becomes a row of its own.
    const auto replaces = [&](const SolverConstraint &c) {
        return std::tie(c.lhs, c.cols, c.rows) == std::tie(typed->lhs, typed->cols, typed->rows) &&
               (c.type == typed->type || (has_right && solver_has_right_side(c.type) && c.rhs == typed->rhs));
    };
    number >= 0 && replaces(constraints[size_t(number)]) ? change() : add();
    return true;
}

// ---- Options

void SolverDialog::model_changed()
{
    auto *combo = GTK_COMBO_BOX_TEXT(widget("algorithm_combo"));
    gtk_combo_box_text_remove_all(combo);
    for (const auto &engine : engines)
        if (engine.model == model())
            gtk_combo_box_text_append_text(combo, _(engine.name));
    // Each change of the model goes back to the first engine in its list. For SOLVER_NLP the table
    // has none, so the combo stays empty.
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo), 0);
    // Other models can be described and kept, but a run can be started for a linear one only.
    gtk_widget_set_sensitive(widget("solve_button"), model() == SOLVER_LP);
    show_message(GTK_MESSAGE_INFO, model() == SOLVER_QP
                                       ? _("Looking for a subject for your thesis? Maybe you would like to write "
                                           "a QP solver for Quadrel?")
                                       : "");
}

void SolverDialog::show_parameters()
{
    const SolverParameters &params = *sheet->solver_parameters;
    const std::optional<Range> cells = solver_input_range(sheet);
    // A stored text that gives no range is shown as it stands, so that the user can correct it.
    qdl_expr_entry_load_from_text(inputs, cells ? range_name(&*cells) : params.input_entry_str.c_str());
    // A negative column stands for no target, and the field then stays empty.
    if (params.target_cell.col >= 0)
        qdl_expr_entry_load_from_text(target, cell_coord_name(params.target_cell.col, params.target_cell.row));
    // For SOLVER_EQUAL_TO no button is set, so the one that is active in the layout stays. The
    // same goes for SOLVER_NLP below.
    if (params.problem_type != SOLVER_EQUAL_TO)
        set_active(params.problem_type == SOLVER_MAXIMIZE ? "max_button" : "min_button", true);
    if (params.model_type != SOLVER_NLP)
        set_active(params.model_type == SOLVER_LP ? "lp_model_button" : "qp_model_button", true);
    for (const auto &[id, option] : switches)
        set_active(id, params.*option);
    gtk_entry_set_text(GTK_ENTRY(widget("scenario_name_entry")), params.scenario_name.c_str());
    constraints = params.constraints;
    // The rows are appended in order, so at first each row's number equals its position. Later
    // changes and removals end that, and code must go by NUMBER.
    for (size_t i = 0; i < constraints.size(); ++i)
        gtk_list_store_insert_with_values(store(), nullptr, -1, TEXT, constraints[i].str.c_str(), NUMBER, int(i), -1);
}

void SolverDialog::read_options()
{
    SolverParameters &params = *sheet->solver_parameters;
    // The value is cast to SolverProblemType, so the order of these names must be that of the
    // enum.
    params.problem_type =
        SolverProblemType(quadrel_glade_group_value(layout.get(), {"min_button", "max_button", "equal_to_button"}));
    params.model_type = SolverModelType(model());
    // Null when the combo is empty. g_strcmp0 accepts that, no engine matches, and
    // params.algorithm keeps its value.
    const OwnedText chosen(gtk_combo_box_text_get_active_text(GTK_COMBO_BOX_TEXT(widget("algorithm_combo"))));
    for (const auto &engine : engines)
        if (engine.model == params.model_type && g_strcmp0(_(engine.name), chosen.get()) == 0)
            params.algorithm = engine.algorithm;
    for (const auto &[id, option] : switches)
        params.*option = is_active(id);
    params.max_iter = gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(widget("max_iter_entry")));
    params.max_time_sec = gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(widget("max_time_entry")));
    params.scenario_name = text("scenario_name_entry");
    // No field stands for this report, so each reading turns it off.
    params.dual_program_report = false;
}

// ---- Solving

// False, after saying why, when there is nothing to solve.
bool SolverDialog::read_parameters()
{
    // Answers false so that a check can show its message and leave in one statement.
    const auto refuse = [&](const std::string &text) {
        show_message(GTK_MESSAGE_ERROR, text);
        return false;
    };
    const std::optional<GlobalRange> aim = entry_range(target, sheet), cells = entry_range(inputs, sheet);
    if (!aim || !cells)
        return refuse(_("You have not specified a problem to be solved"));
    if (entry_is_elsewhere(target, sheet) || entry_is_elsewhere(inputs, sheet))
        return false;
    SolverParameters &params = *sheet->solver_parameters;
    // Stored before the later checks, so a refusal further down still leaves the new inputs and
    // target in the parameters. solve relies on them when it asks for the input range.
    params.input_entry_str = range_name(&cells->range);
    // Of a larger range only the first cell is the target: B2:B5 means B2. An empty cell and one
    // without a number are refused next.
    params.target_cell = aim->range.start;
    if (const Cell *cell = sheet_cell_get(sheet, params.target_cell.col, params.target_cell.row);
        !cell || !cell_is_number(cell))
        return refuse(_("Target cell should contain a formula."));
    read_options();
    // Has to come before the list is read, as it may add or replace a row.
    if (!take_typed())
        return false;
    std::vector<SolverConstraint> listed = listed_constraints();
    // Int and Bool restrict the inputs themselves, so all their cells must lie among them. With
    // inputs A1:A3, A2:A3 passes and A3:A4 is refused. Comparisons may be about any cells.
    for (const SolverConstraint &c : listed)
        if (const Range l = {c.lhs, {c.lhs.col + c.cols - 1, c.lhs.row + c.rows - 1}};
            !solver_has_right_side(c.type) && !range_contained(&l, &cells->range))
            return refuse(text_printf(_("Constraint `%s' is for a cell that is not an input cell."), c.str.c_str()));
    // Until here a refusal leaves the stored constraints as they were. An empty list is stored
    // first and refused after that.
    params.constraints = std::move(listed);
    if (params.constraints.empty())
        return refuse(_("No constraints defined for the problem."));
    // The run writes into the input cells, so these checks must pass before it starts.
    return !cmd_check_range_locked(sheet, &cells->range, wbcg) && range_is_all_seen(wbcg, sheet, cells->range);
}

// As far as it can be read, for another time.
void SolverDialog::keep_model()
{
    SolverParameters &params = *sheet->solver_parameters;
    // The parameters hold no sheet for these ranges, so one that names another sheet is dropped
    // and the value stored earlier stays. A range without a sheet counts as on this one.
    const auto here = [&](QdlExprEntry *entry) {
        std::optional<GlobalRange> cells = entry_range(entry, sheet);
        return cells && cells->sheet && cells->sheet != sheet ? std::nullopt : cells;
    };
    if (const auto cells = here(inputs))
        params.input_entry_str = range_name(&cells->range);
    if (const auto aim = here(target))
        params.target_cell = aim->range.start;
    read_options();
    (void)take_typed();
    // Read after take_typed, so that a complete constraint still in the fields is kept. One that
    // is incomplete is left out, and closing goes on.
    params.constraints = listed_constraints();
    sheet_set_dirty(sheet, true);
    close();
}

void SolverDialog::solve()
{
    wbcg_set_entry(wbcg, nullptr);
    show_message(GTK_MESSAGE_INFO, "");
    if (!read_parameters())
        return;
    guard_model();
    // Stands when the solver fails without giving a reason. report also shows it for a status that
    // has no text of its own.
    std::string error = _("Unknown error.");
    const std::optional<Range> cells = solver_input_range(sheet);
    // Must be saved before the run, which overwrites these cells with the solution.
    OwnedRegion replaced(cellregion_save(sheet, &*cells));
    std::unique_ptr<SolverResults> results;
    {
        // The block ends the busy state before the sheet is redrawn and a message is shown.
        Busy busy(wbcg);
        // The progress is the share of the allowed time that has passed: 15 seconds of 60 give
        // 0.25.
        results = solver(wbcg, sheet, &error, [&] { busy(busy.seconds() / sheet->solver_parameters->max_time_sec); });
    }
    sheet_update(sheet);
    if (!results) {
        show_message(GTK_MESSAGE_ERROR, error);
        return;
    }
    // Without an optimum the cells hold their old contents again, so there is nothing to undo and
    // the saved region is dropped.
    if (results->status == SOLVER_OPTIMAL)
        before.insert(before.begin(), ReplacedCells(std::move(replaced)));
    // One success is enough: a later run that fails leaves `before` filled and the button
    // sensitive.
    gtk_widget_set_sensitive(widget("close_button"), !before.empty());
    report(*results, error);
}

void SolverDialog::report(const SolverResults &results, const std::string &error)
{
    const SolverParameters &params = *sheet->solver_parameters;
    // The performance and program reports are also made when no optimum was found, unless the
    // status ends in the default case. The other three need a solution.
    SolverReports wanted = SolverReports(0);
    if (params.performance_report)
        wanted |= REPORT_PERFORMANCE;
    if (params.program_report)
        wanted |= REPORT_PROGRAM;
    GtkMessageType kind = GTK_MESSAGE_ERROR;
    std::string text = error;
    switch (results.status) {
    case SOLVER_OPTIMAL:
        kind = GTK_MESSAGE_INFO;
        text = _("Solver found an optimal solution.  All constraints and optimality conditions are satisfied.\n");
        // Cuts the line ends that the translated text brings along, as the bar would show them as
        // empty lines. For "Done.\n" the last other character is at 4, so 5 are kept.
        text.resize(text.find_last_not_of('\n') + 1);
        // Only the message depends on `ilp`. The flags for the two reports are set below all the
        // same, and leaving them out is up to solver_reports.
        if (results.ilp && (params.sensitivity_report || params.limits_report))
            text +=
                "\n" + std::string(_("Neither sensitivity nor limits report are meaningful if the program has integer "
                                     "constraints.  These reports will not be created."));
        if (params.answer_report)
            wanted |= REPORT_ANSWER;
        if (params.sensitivity_report)
            wanted |= REPORT_SENSITIVITY;
        if (params.limits_report)
            wanted |= REPORT_LIMITS;
        break;
    case SOLVER_UNBOUNDED:
        kind = GTK_MESSAGE_WARNING;
        text = _("The Target Cell value specified does not converge!  The program is unbounded.");
        break;
    case SOLVER_INFEASIBLE:
        kind = GTK_MESSAGE_WARNING;
        text = _("A feasible solution could not be found.  All specified constraints cannot be met simultaneously. ");
        break;
    case SOLVER_MAX_ITER:
        text = _("The maximum number of iterations exceeded. The optimal value could not be found.");
        break;
    case SOLVER_MAX_TIME:
        text = _(solver_max_time_err);
        break;
    default:
        // Also takes back the performance and program reports chosen above. The text stays what
        // the solver gave in `error`.
        wanted = SolverReports(0);
    }
    // A failed report turns the message into an error but keeps the outcome in its first line. It
    // doesn't stop the scenario from being added.
    if (const char *problem = solver_reports(wbcg, sheet, results, wanted)) {
        kind = GTK_MESSAGE_ERROR;
        text = text + "\n" + problem;
    }
    show_message(kind, text);
    if (results.status != SOLVER_OPTIMAL || !params.add_scenario)
        return;
    // Done after the run, while the input cells hold the solution that the scenario is named for.
    const OwnedValue cells(qdl_expr_entry_parse_as_value(inputs, sheet));
    Scenario *scenario = nullptr;
    scenario_add_new(params.scenario_name.c_str(), cells.get(), params.input_entry_str.c_str(),
                     _("Optimal solution created by solver.\n"), sheet, &scenario);
    scenario_add(sheet, scenario);
}

// ---- The end

void SolverDialog::put_back(const std::vector<OwnedRegion> &contents)
{
    // Where regions overlap, the last one restored wins, so the oldest must come last. If A1 held
    // 1 before the first run and 5 before the second, restoring 5 and then 1 brings back the
    // start.
    for (const OwnedRegion &region : contents)
        (void)cellregion_restore(region.get(), PASTE_CONTENT, QDL_CMD_CONTEXT(wbcg));
    // Follows the last region, so that formulas are computed from the restored inputs and not from
    // a mixture.
    workbook_recalc(sheet->workbook);
    workbooks_recalc();
    sheet_update(sheet);
}

void SolverDialog::cancel()
{
    // Must come before closing, since the destructor reads it to choose between keeping and
    // restoring.
    keeps_change = false;
    close();
}

// What was found stays, as one step that can be undone.
SolverDialog::~SolverDialog()
{
    // Nothing happens when no run found a solution or the sheet is gone. After a cancel cmd_solver
    // isn't called at all; otherwise it is tried, and the old contents come back only if it is
    // refused.
    if (const std::vector<OwnedRegion> replaced = replaced_cells_take(before);
        !replaced.empty() && IS_SHEET(sheet) && (!keeps_change || refused(cmd_solver(wbcg, sheet, replaced))))
        put_back(replaced);
}

static QdlExprEntry *add_entry(SolverDialog *dialog, const char *grid, int col, int row)
{
    GtkWidget *entry = qdl_expr_entry_new(dialog->wbcg, true);
    // A sheet name may be typed, which is why the readers of these entries check for ranges on
    // another sheet.
    qdl_expr_entry_set_flags(QDL_EXPR_ENTRY(entry), QDL_EE_SINGLE_RANGE | QDL_EE_SHEET_OPTIONAL, QDL_EE_MASK);
    gtk_widget_set_hexpand(entry, true);
    gtk_entry_set_width_chars(qdl_expr_entry_get_entry(QDL_EXPR_ENTRY(entry)), 8);
    gtk_grid_attach(GTK_GRID(dialog->widget(grid)), entry, col, row, 1, 1);
    return QDL_EXPR_ENTRY(entry);
}

static void build_fields(SolverDialog *dialog)
{
    dialog->target = add_entry(dialog, "parameter_table", 1, 0);
    dialog->inputs = add_entry(dialog, "parameter_table", 1, 2);
    dialog->left = add_entry(dialog, "edit-table", 0, 1);
    dialog->right = add_entry(dialog, "edit-table", 2, 1);
    const std::pair<const char *, QdlExprEntry *> labels[] = {{"target_label", dialog->target},
                                                              {"inputs_label", dialog->inputs},
                                                              {"lhs_label", dialog->left},
                                                              {"rhs_label", dialog->right}};
    for (const auto &[label, entry] : labels) {
        GtkWidget *field = GTK_WIDGET(qdl_expr_entry_get_entry(entry));
        gtk_label_set_mnemonic_widget(GTK_LABEL(dialog->widget(label)), field);
        qdl_setup_label_atk(dialog->widget(label), field);
    }
    // The two constraint fields are left out, because Enter in them adds the constraint.
    for (QdlExprEntry *entry : {dialog->target, dialog->inputs})
        quadrel_editable_enters(dialog->window(), GTK_WIDGET(qdl_expr_entry_get_entry(entry)));
    gtk_combo_box_set_active(GTK_COMBO_BOX(dialog->widget("type_menu")), SOLVER_LE);
    // The types must follow ConstraintColumn: the text first, then the number. The view takes its
    // own reference to the store, so this one may end with the function.
    const Ref store(gtk_list_store_new(2, G_TYPE_STRING, G_TYPE_INT));
    gtk_tree_view_set_model(dialog->list(), GTK_TREE_MODEL(store.get()));
    gtk_tree_view_append_column(
        dialog->list(), gtk_tree_view_column_new_with_attributes(_("Subject to the Constraints:"),
                                                                 gtk_cell_renderer_text_new(), "text", TEXT, nullptr));
}

void dialog_solver(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    auto *dialog = window_dialog_new<SolverDialog>(
        wbcg, {"solver-dialog", "solver.ui", "Solver", "sect-advanced-analysis-solver"});
    if (!dialog)
        return;
    dialog->ends_with(sheet);
    // The order matters: build_fields makes the entries and the store that show_parameters fills,
    // and model_changed reads the model button set there. No signal is connected yet, so the last
    // two are called by hand.
    build_fields(dialog);
    dialog->show_parameters();
    dialog->model_changed();
    dialog->constraint_edited();

    for (const char *id : {"lp_model_button", "qp_model_button", "nlp_model_button"})
        dialog->clicked<&SolverDialog::model_changed>(id);
    for (QdlExprEntry *entry : {dialog->left, dialog->right}) {
        dialog->on<&SolverDialog::constraint_edited>(entry, "changed");
        dialog->on<&SolverDialog::add>(entry, "activate");
    }
    dialog->on<&SolverDialog::constraint_edited>(dialog->widget("type_menu"), "changed");
    dialog->on<&SolverDialog::row_selected>(gtk_tree_view_get_selection(dialog->list()), "changed");
    dialog->clicked<&SolverDialog::add>("add_button");
    dialog->clicked<&SolverDialog::change>("change_button");
    dialog->clicked<&SolverDialog::remove>("delete_button");
    // Takes off the handler that destroys the dialog at once. Being connected earlier, it would
    // run before cancel could clear keeps_change, and the solution would stay in the sheet.
    g_signal_handlers_disconnect_by_func(dialog->widget("cancel_button"), reinterpret_cast<void *>(gtk_widget_destroy),
                                         dialog->dialog);
    dialog->clicked<&SolverDialog::cancel>("cancel_button");
    dialog->clicked<&SolverDialog::solve>("solve_button");
    // There is no solution to keep yet; solve enables the button after the first one.
    gtk_widget_set_sensitive(dialog->widget("close_button"), false);
    dialog->show();
    dialog->guard_model();
    qdl_expr_entry_grab_focus(dialog->target, true);
}
