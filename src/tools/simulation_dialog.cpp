/*
 * Asks for the ranges, rounds and limits of a risk simulation, runs it, and shows its results in
 * the dialog. run() builds a new SimulationRun from the entries and passes it to
 * simulation_tool(); on success it becomes `shown`, from which show_facts() and show_round() fill
 * the views. The two buttons then page through the rounds of `shown`, so they must stay
 * insensitive until there is one.
 */
#include "base/text.h"
#include "core/sheet/sheet.h"
#include "tools/busy.h"
#include "tools/simulation.h"
#include "tools/tool_dialog.h"
#include "tools/tools.h"

#include <glib/gi18n-lib.h>

namespace
{
struct SimulationDialog : ToolDialogState {
    std::shared_ptr<SimulationRun> shown; // null until a run has succeeded
    int round = 0;                        // that is shown, from the first one

    const char *obstacle() override;
    void run() override;
    // Neither this nor next() tests the bounds: show_round() makes the buttons insensitive at the
    // first and the last round.
    void previous() { show_round(round - 1); }
    void next() { show_round(round + 1); }

    void show_facts(double seconds);
    void show_round(int number);
    double number(const char *id) const { return gtk_spin_button_get_value(GTK_SPIN_BUTTON(widget(id))); }
};
} // namespace

const char *SimulationDialog::obstacle()
{
    const char *text = range_obstacle(input_entry, _("The input variable range is invalid."));
    if (!text)
        text = range_obstacle(input_entry_2, _("The output variable range is invalid."));
    return text ? text : qdl_dao_is_ready(gdao) ? nullptr : _("The output range is invalid.");
}

// ---- Results

void SimulationDialog::show_facts(double seconds)
{
    const int inputs = range_width(&shown->inputs.range) * range_height(&shown->inputs.range);
    std::string date;
    dao_append_date(date);
    date.pop_back(); // the end of the line
    const std::pair<const char *, std::string> facts[] = {
        {_("Simulations"), std::to_string(shown->round_count())},
        {_("Iterations"), std::to_string(shown->iterations)},
        {_("# Input variables"), std::to_string(inputs)},
        {_("# Output variables"), std::to_string(int(shown->names.size()) - inputs)},
        {_("Runtime"), text_printf("%.2g", seconds)},
        {_("Run on"), date},
    };
    const Ref store(gtk_list_store_new(2, G_TYPE_STRING, G_TYPE_STRING));
    for (const auto &[name, value] : facts)
        gtk_list_store_insert_with_values(store.get(), nullptr, -1, 0, name, 1, value.c_str(), -1);
    // The view takes a reference of its own, so the list lives on when `store` is gone.
    gtk_tree_view_set_model(GTK_TREE_VIEW(widget("last-run-view")), GTK_TREE_MODEL(store.get()));
}

// A text and what fills its column, counted in letters.
static std::string padded(const std::string &text, int width)
{
    // Letters are counted, not bytes, so that accents don't shift the columns: "Größe" has 5
    // letters in 7 bytes and gets 15 spaces for a width of 20. A longer text isn't cut; without
    // the 0 its negative difference would become a huge size.
    return text + std::string(size_t(std::max(0l, width - g_utf8_strlen(text.c_str(), -1))), ' ');
}

void SimulationDialog::show_round(int number)
{
    round = number;
    // Aligned to the right in 10 letters, like the %10g of the figures below: "Min" gets 7 spaces
    // in front.
    const auto heading = [](const char *text) {
        return std::string(size_t(std::max(0l, 10 - g_utf8_strlen(text, -1))), ' ') + text;
    };
    std::string text = text_printf(_("Simulation #%d\n\n"), shown->first_round + round + 1);
    text += padded(_("Variable"), 20) + " " + heading(_("Min")) + " " + heading(_("Average")) + " " +
            heading(_("Max")) + "\n";
    for (size_t i = 0; i < shown->names.size(); ++i) {
        const SimulationStats &stats = shown->stats[size_t(round)][i];
        text +=
            padded(shown->names[i], 20) + text_printf(" %10g %10g %10g\n", stats.minimum, stats.mean, stats.maximum);
    }
    auto *view = GTK_TEXT_VIEW(widget("results-view"));
    quadrel_textview_set_text(view, text.c_str());
    GtkTextIter start, end;
    gtk_text_buffer_get_bounds(gtk_text_view_get_buffer(view), &start, &end);
    // The text has just been replaced, so the tag is applied again for each round.
    // dialog_simulation() has to create it first.
    gtk_text_buffer_apply_tag_by_name(gtk_text_view_get_buffer(view), "small", &start, &end);
    gtk_widget_set_sensitive(widget("prev-button"), round > 0);
    gtk_widget_set_sensitive(widget("next-button"), round < shown->round_count() - 1);
}

// ---- Running

void SimulationDialog::run()
{
    const std::shared_ptr<AnalysisOutput> dao = parse_output();
    // A new object for each run, so that after a failure `shown` still holds the last successful
    // results and the buttons go on working.
    auto model = std::make_shared<SimulationRun>();
    model->inputs = *range_in(input_entry);
    model->outputs = *range_in(input_entry_2);
    model->iterations = int(number("iterations"));
    // The dialog counts rounds from 1, the run from 0: the entries 1 and 3 become 0 and 2, which
    // makes three rounds.
    model->first_round = int(number("first_round")) - 1;
    model->last_round = int(number("last_round")) - 1;
    model->max_time = number("max-time");
    if (model->first_round > model->last_round) {
        field_complain(widget("last_round"), _("The last round can't come before the first one."));
        return;
    }
    const char *problem;
    double seconds;
    {
        // Ends with this block, before a message is shown, so the seconds have to be read inside
        // it.
        Busy busy(wbcg);
        // std::ref makes the calls reach this very object instead of a copy held by the
        // std::function.
        problem = simulation_tool(wbcg, dao, model, std::ref(busy));
        seconds = busy.seconds();
    }
    // Asked before `problem`, which is set in this case too but would be shown as an ordinary
    // error.
    if (dao->covers_input)
        return complain_of_overlap();
    if (problem)
        return error_in_entry(input_entry_2, problem);
    shown = std::move(model);
    show_facts(seconds);
    show_round(0);
    // GTK takes -1 for the last page.
    gtk_notebook_set_current_page(GTK_NOTEBOOK(widget("notebook")), -1);
}

// ---- Opening

void dialog_simulation(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    auto *dialog = dialog_tool_new<SimulationDialog>(
        wbcg, sheet, {"simulation-dialog", "simulation.ui", "Simulation", "sect-advanced-analysis-simulation"});
    if (!dialog)
        return;
    auto *facts = GTK_TREE_VIEW(dialog->widget("last-run-view"));
    int column = 0;
    // The column numbers are those of the list that show_facts() fills: 0 for the name, 1 for the
    // value.
    for (const char *title : {_("Name"), _("Value")})
        gtk_tree_view_append_column(facts, gtk_tree_view_column_new_with_attributes(title, gtk_cell_renderer_text_new(),
                                                                                    "text", column++, nullptr));
    gtk_tree_selection_set_mode(gtk_tree_view_get_selection(facts), GTK_SELECTION_NONE);
    gtk_text_buffer_create_tag(gtk_text_view_get_buffer(GTK_TEXT_VIEW(dialog->widget("results-view"))), "small",
                               "scale", PANGO_SCALE_SMALL, nullptr); // so that all columns are seen on a small screen
    // Before the first successful run there is no round to show; show_round() sets both buttons
    // afterwards.
    for (const char *id : {"prev-button", "next-button"})
        gtk_widget_set_sensitive(dialog->widget(id), false);
    dialog->clicked<&SimulationDialog::previous>("prev-button");
    dialog->clicked<&SimulationDialog::next>("next-button");
    qdl_dao_set_put(dialog->gdao, false, false);
    dialog->tool_load_selection(true);
}
