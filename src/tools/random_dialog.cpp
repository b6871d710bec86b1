/*
 * Lets the user choose a distribution, its parameters and the size of the block to fill with
 * random numbers. The chosen row of the combo box is an index into random_distributions(), and
 * that entry decides which fields are shown, how they are read and which values pass. parameters()
 * serves both the check while typing and the final run, so the two agree on what is valid. Naming
 * an output range sets the number of columns and rows as well.
 */
#include "core/workbook/selection.h"
#include "tools/random_numbers.h"
#include "tools/tool_dialog.h"
#include "tools/tools.h"

#include <glib/gi18n-lib.h>

namespace
{
struct RandomDialog : ToolDialogState {
    void run() override;
    const char *obstacle() override;
    void distribution_changed();
    void follow_range();
    void show_parameter(const char *label_id, GtkWidget *field, const char *text) const;

    int number(const char *id, bool update) const; // 0: none
    // The distribution that is chosen, with its parameters; null while one of them is missing or wrong.
    std::shared_ptr<RandomToolSpecs> parameters(bool update) const;

    GtkWidget *table_entry = nullptr; // for a parameter that is a range
};
} // namespace

// A failed reading becomes 0, so the callers catch unreadable text and too small a number with the
// same test for less than 1.
int RandomDialog::number(const char *id, bool update) const
{
    int number;
    return entry_to_int(GTK_ENTRY(widget(id)), &number, update) ? 0 : number;
}

std::shared_ptr<RandomToolSpecs> RandomDialog::parameters(bool update) const
{
    auto specs = std::make_shared<RandomToolSpecs>();
    const int row = gtk_combo_box_get_active(GTK_COMBO_BOX(widget("distribution_combo")));
    // A row must be active, as it is used as an index unchecked. The dialog selects row 0 when it
    // is built.
    const RandomDistribution &distribution = random_distributions()[row];
    // The pointer stays good, since the list is static and isn't changed after it is built.
    specs->distribution = &distribution;
    const auto is_missing = [&](const char *id, double &number) {
        return entry_to_float_with_format(GTK_ENTRY(widget(id)), &number, update, nullptr);
    };
    // The range takes the place of the first number; `par1` then stays 0 and isn't used for
    // drawing.
    if (distribution.par1_is_range) {
        const auto table = range_in(QDL_EXPR_ENTRY(table_entry));
        if (!table)
            return nullptr;
        specs->table = *table;
    } else if (distribution.par1_label && is_missing("par1_entry", specs->par1)) {
        return nullptr;
    }
    // An unreadable count arrives as 0 and is turned down by the test for at least 1 below.
    if (distribution.par2_is_count)
        specs->par2 = number("par2_entry", update);
    else if (distribution.par2_label && is_missing("par2_entry", specs->par2))
        return nullptr;
    // Parameters that the distribution doesn't have are passed as 0. A binomial with p = 0.5 and 0
    // trials gets past accepts() but fails on the count.
    const bool fits =
        distribution.accepts(specs->par1, specs->par2) && (!distribution.par2_is_count || specs->par2 >= 1);
    return fits ? specs : nullptr;
}

const char *RandomDialog::obstacle()
{
    // Rows and columns are checked first, then the parameters, then the output; the first
    // complaint is the one shown.
    if (number("vars_entry", false) < 1 || number("count_entry", false) < 1)
        return _("There must be at least one variable, and one number for it.");
    return parameters(false) ? output_obstacle() : _("The distribution needs other parameters.");
}

void RandomDialog::run()
{
    // Relies on obstacle() having passed these entries, because parameters() answers null for bad
    // ones and the result is used at once.
    const auto specs = parameters(true);
    specs->variables = number("vars_entry", false);
    specs->count = number("count_entry", false);
    (void)run_engine(specs, tool_random_engine);
}

void RandomDialog::show_parameter(const char *label_id, GtkWidget *field, const char *text) const
{
    GtkLabel *label = GTK_LABEL(widget(label_id));
    // The list holds texts that are only marked for translation, so they are translated here.
    // Without a text the label is emptied and its field hidden.
    gtk_label_set_text_with_mnemonic(label, text ? _(text) : "");
    // The key in the label has to lead to something that can be typed in, which for a range field
    // is its inner entry.
    gtk_label_set_mnemonic_widget(
        label, IS_QDL_EXPR_ENTRY(field) ? GTK_WIDGET(qdl_expr_entry_get_entry(QDL_EXPR_ENTRY(field))) : field);
    gtk_widget_set_visible(field, text != nullptr);
}

void RandomDialog::distribution_changed()
{
    const int row = gtk_combo_box_get_active(GTK_COMBO_BOX(widget("distribution_combo")));
    const RandomDistribution &distribution = random_distributions()[row];
    // The first parameter has two fields, a number and a range. The one that isn't wanted is
    // hidden here, and the other is left to show_parameter(), which hides it too if there is no
    // such parameter, as with Landau.
    gtk_widget_hide(distribution.par1_is_range ? widget("par1_entry") : table_entry);
    show_parameter("par1_label", distribution.par1_is_range ? table_entry : widget("par1_entry"),
                   distribution.par1_label);
    show_parameter("par2_label", widget("par2_entry"), distribution.par2_label);
    // The same entries may now be right or wrong: 2 will do for an exponential distribution but
    // not as the p of a Bernoulli one.
    update_sensitivity();
}

// Who names a block of cells wants all of them filled. One cell says only where the numbers begin.
void RandomDialog::follow_range()
{
    const auto output = range_in(gdao->output_entry);
    if (!output || range_is_singleton(&output->range))
        return;
    // For B2:D11 this enters 10 numbers for each of 3 variables.
    int_to_entry(GTK_ENTRY(widget("count_entry")), range_height(&output->range));
    int_to_entry(GTK_ENTRY(widget("vars_entry")), range_width(&output->range));
}

static GtkWidget *add_table_entry(RandomDialog *dialog)
{
    GtkWidget *entry = qdl_expr_entry_new(dialog->wbcg, true);
    // The table of a discrete distribution is one block of cells, so only a single range can be
    // entered.
    qdl_expr_entry_set_flags(QDL_EXPR_ENTRY(entry), QDL_EE_SINGLE_RANGE, QDL_EE_MASK);
    gtk_widget_set_hexpand(entry, true);
    gtk_grid_attach(GTK_GRID(dialog->widget("distribution_table")), entry, 1, 1, 1, 1);
    quadrel_editable_enters(dialog->window(), entry);
    dialog->on<&RandomDialog::update_sensitivity>(entry, "changed");
    return entry;
}

// Room for what the first distribution asks for, so that the dialog doesn't jump when another one is chosen.
static void keep_size(GtkWidget *widget)
{
    GtkRequisition natural;
    // The natural size becomes the least size: the widget may still grow, but it no longer shrinks
    // when fields are hidden.
    gtk_widget_get_preferred_size(widget, nullptr, &natural);
    gtk_widget_set_size_request(widget, natural.width, natural.height);
}

void dialog_random_tool(WorkbookControlGUI *wbcg, Sheet *sheet)
{
    auto *dialog = dialog_tool_new<RandomDialog>(
        wbcg, sheet, {"analysistools-random-dialog", "random-generation.ui", "Random", "sect-dataentryadv"});
    if (!dialog)
        return;
    qdl_dao_set_put(dialog->gdao, false, false);
    // Must be set before distribution_changed() or parameters() runs, as both use the field.
    dialog->table_entry = add_table_entry(dialog);
    auto *combo = GTK_COMBO_BOX_TEXT(dialog->widget("distribution_combo"));
    // The rows must keep the order of the list, because the row number is used to find the
    // distribution again.
    for (const RandomDistribution &distribution : random_distributions())
        gtk_combo_box_text_append_text(combo, _(distribution.name));
    // The handler for this combo box is connected further down, so this choice doesn't call it
    // yet.
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo), 0);
    // Connected before the preset below, so that a range entered there sets the rows and columns
    // too.
    dialog->on<&RandomDialog::follow_range>(GTK_WIDGET(dialog->gdao->output_entry), "changed");
    if (selection_first_range(wb_control_cur_sheet_view(wbcg), nullptr, nullptr))
        dialog->dialog_tool_preset_to_range();
    for (const char *id : {"par1_entry", "par2_entry", "vars_entry", "count_entry"})
        dialog->updates_on(id, "changed");
    dialog->on<&RandomDialog::distribution_changed>(combo, "changed");
    dialog->show();
    // Measured once the dialog is shown, and before distribution_changed() hides fields and
    // changes labels.
    keep_size(dialog->widget("distribution_table"));
    keep_size(dialog->widget("par1_label"));
    // Called by hand, since the first row was chosen before the handler was connected.
    dialog->distribution_changed();
}
